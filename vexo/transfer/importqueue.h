// What the queue's list and its runs share.
#pragma once

#include "commkit/locks.h"
#include "platform/service/commands.h"

#include <QFileInfo>

bool isUnattended(); // nobody sits at this workstation: no boxes
void showImportFailure(const QString &text); // to whoever does, without disturbing him

// Held while files are imported: workstations that share the folder don't meet, and no file overtakes an earlier one.
Lock importLock();
QString timeOf(const QFileInfo &file); // when it was written; all workstations find the same, wherever their clocks stand
bool isBeingWritten(const QFileInfo &file); // someone has it open, or it has no end yet and may still grow

// The row of a file that failed says why, and names what remains: the file in the error folder, the name of an imported
// one, or the file itself when it could not be taken away. The latter's row keeps it from being taken up again until someone
// has written it anew. Of a manifest that somebody else has to sign, `asOf` is its MODIFIEDDT: as long as it stays so, that
// needs nobody's hand.
void settleImport(const QString &file, const QString &remains, const QString &reason, ImportStatus status = importFailed,
    const QString &asOf = {});
