// Imports one manifest file. Other modules ask by command, callService("IMPORT", {...}):
//
//     "INITPATH"    database folder, import folder, error folder
//     "IMPORTFILE"  file, user, and pointers to the reference, the sender, the success flag, the progress bar, the error log
#pragma once

#include "vximp/manifestfile.h"

struct ImportResult
{
    bool success = false;
    bool newerFile = false; // another file of that name came meanwhile: it was left for the next import
    QString umr, sid; // of the stored manifest
    QString errorLog; // everything found wrong, for the user
    QStringList findings; // the same as text keys
};

// In the import folder a stored file is deleted, and a refused one moves to the error folder; elsewhere files stay. When the
// database can't work now, that isn't the file's fault: it stays, too, and Outage is thrown. Given a manifest and its sender,
// the file takes that manifest's place. Otherwise it becomes a new one or amends the one that it names, and stays marked as deleted and
// validating: the caller clears both when he is done with it.
ImportResult ImportFile(const QString &path, const QString &user, const QString &umr = {}, const QString &sid = {},
    const ImportProgress &progress = {});

// The faults of an error log one by one, without its heading; a message box takes the first ones.
QStringList faultsOf(const QString &errorLog, int most = 0);

// <ErrPath>YYYYMMDD/<name>, where a file that failed today lies; empty without an error folder.
QString failedFilePath(const QString &path);
bool moveToErrorFolder(const QString &path);
bool removeImported(const QString &path, const QString &content); // unless another file has taken its place; false: it stays
