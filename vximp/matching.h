// Which stored manifest a file belongs to, and whether it may replace it.
#pragma once

#include "platform/data/routines.h"
#include "vexo_comm/vexo_common.h"
#include "vximp/findings.h"

// Ends an import with one more finding.
class ImportRefusal : public Error
{
public:
    ImportRefusal(const QString &key, const Wording &text) : Error(text.user, {}, text.log), m_key(key) { }
    const QString &key() const { return m_key; }

private:
    QString m_key;
};

// What a manifest is recognised by. Ocean and river manifests also by their vessel.
struct MatchKeys
{
    QString sid, mftRefNo, ioBound, txprtMode, vesselName, vesselID;
    QDate shipDate;

    bool complete() const;
    bool hasVessel() const { return isShip(txprtMode); }
};

Rows matchingManifests(const MatchKeys &keys, bool inTrash = false);
Rows archivedManifests(const MatchKeys &keys); // never begin it within a transaction
Wording ShowMatchInfo(const MatchKeys &keys, const Rows &found); // the keys, and the references found by them

// What decides whether a file may mark a bill, a consignment or a cargo item as amended.
struct Amendment
{
    QString submissionType; // "F" or "A"
    QString statement; // of the file
    Row stored; // the manifest that the file amends
};
// The reason why a mark ("Y", "N" or none) is refused; nothing when it is allowed.
Wording CheckAmend(const QString &mark, const Amendment &amendment);

QString inUtc(const QDateTime &time); // as WRITTEN of manifests and of the import queue

// Locks the stored manifest for its replacement by a file that was written then. Throws ImportRefusal when a newer one has come
// in before, or when the manifest is deleted, in use or on its way.
void lockForAmendment(const Row &stored, const QString &file, const QString &written);
