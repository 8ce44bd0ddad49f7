/*
 * Finds the stored or archived manifests that agree with a file's keys, words those keys for the
 * user, and decides whether a file may mark items as amended and replace a stored manifest. Both
 * searches share one routine, which narrows by exact keys in the database and compares references
 * and vessels in code. lockForAmendment() works on a row found earlier, so it tests again, once it
 * holds the lock, that the row is still as it was.
 */
#include "vximp/matching.h"
#include "platform/data/archive.h"

#include <array>

namespace {

const Texts texts("VXImp_FileUpdate.lng");

// Those of M_CM or, with a schema's name before it, of the archive.
Rows matching(const MatchKeys &keys, const QString &table, Where where)
{
    const auto read = [&](const Where &which, const char *columns) {
        return Connection::instance().read(
            "SELECT " + QString(columns) + " FROM " + table + which.clause() + " ORDER BY UMR", which.values(), {"M_CM"});
    };
    where.all({{"TXPRT_MODE", keys.txprtMode}, {"IO_BOUND", keys.ioBound}, {"SID", keys.sid}});
    where.compare("SHIP_DATE", ">=", keys.shipDate).until("SHIP_DATE", keys.shipDate);
    // In whatever letter case, and with whatever blanks around it that an earlier version has stored: databases tell them apart.
    const QString vessel = strip(keys.vesselName);
    // Two reads: a narrow one whose texts are compared here, then the full rows of those that
    // agree.
    QVariantList same;
    for (const Row manifest : read(where, "UMR, MFT_REF_NO, VESSEL_NAME, VESSEL_ID")) {
        const auto is = [&](const char *column, const QString &text) {
            return sameText(strip(manifest.text(column)), strip(text));
        };
        // The name decides when the file has one, even if the IDs differ. Without a name the ID
        // decides, and a blank ID agrees only with a blank one.
        if (is("MFT_REF_NO", keys.mftRefNo)
            && (!keys.hasVessel() || (vessel.isEmpty() ? is("VESSEL_ID", keys.vesselID) : is("VESSEL_NAME", vessel))))
            same << manifest.value("UMR");
    }
    return read(Where().in("UMR", same), "*");
}

}

bool MatchKeys::complete() const
{
    // The vessel is not asked for, even for ships.
    return !sid.isEmpty() && !mftRefNo.isEmpty() && !ioBound.isEmpty() && !txprtMode.isEmpty() && shipDate.isValid();
}

Rows matchingManifests(const MatchKeys &keys, bool inTrash)
{
    // Incomplete keys find nothing rather than too much. The trash and the live manifests are
    // never searched together.
    return keys.complete() ? matching(keys, "M_CM", {{"DELETED", inTrash}}) : Rows();
}

Rows archivedManifests(const MatchKeys &keys)
{
    try {
        if (!keys.complete() || !Archive::exists())
            return {};
        const Archive archive;
        return matching(keys, QStringLiteral("%1.M_CM").arg(Archive::name), {});
    } catch (const Error &) { // the file is refused all the same
        // An empty result therefore doesn't prove that the archive holds no such manifest.
        return {};
    }
}

Wording ShowMatchInfo(const MatchKeys &keys, const Rows &found)
{
    const QString &mode = keys.txprtMode;
    const char *reference = byVehicle(mode, "M_VOYAGE", "M_TRAIN", "M_FLIGHT", "M_VECHICLE");
    // Each step puts the text so far into the next one as its first argument, so the order of the
    // steps shapes the sentence.
    Wording text = worded(texts, "M_SID", {keys.sid});
    text = worded(texts, reference, {text}) + Wording(keys.mftRefNo);
    text = worded(texts, "M_TRANSPORT", {text, mode});
    text = worded(texts, "M_IO", {text, keys.ioBound});
    text = worded(texts, "M_SHIP_DT", {text, keys.shipDate.toString("yyyyMMdd")});
    if (keys.hasVessel() && !keys.vesselName.isEmpty())
        text = worded(texts, "M_VESSEL", {text, keys.vesselName});
    if (keys.hasVessel() && !keys.vesselID.isEmpty())
        text = worded(texts, "M_VESSEL_ID", {text, keys.vesselID});
    text = text + Wording(QStringLiteral(")"));
    if (found.isEmpty())
        return text;
    QStringList references;
    for (const Row manifest : found)
        references << manifest.text("UMR");
    return text + Wording(QStringLiteral("\r\n"))
        + worded(texts, "M_UMR", {QString::number(found.size()), references.join(", ")});
}

Wording CheckAmend(const QString &mark, const Amendment &amendment)
{
    static const Texts reasons("VXImp_Validate.lng");
    const QString indicator = mark.toUpper(), before = amendment.stored.text("STATEMENT");
    const bool first = amendment.stored.toInt("VERSION") == 1;
    // Stays the reason for types other than "A", and for a mark such as "X" where "Y" would be
    // allowed.
    const char *reason = "AMEND_SUBMIT_TYPE";
    // With type "A", statement 1 to 2 is refused at each version, 2 to 1 only at version 1. At
    // version 3, 2 to 1 may amend.
    bool mayAmend = false;
    if (amendment.submissionType == "A") {
        if (before == "1" && amendment.statement == "2")
            reason = "AMEND_STATEMENT1";
        else if (before == "2" && amendment.statement == "1" && first)
            reason = "AMEND_STATEMENT2";
        else if (first)
            reason = "AMEND_VERSION";
        else
            mayAmend = true;
    }
    if (indicator.isEmpty() || indicator == "N" || (mayAmend && indicator == "Y"))
        return {};
    return worded(reasons, reason, {amendment.submissionType});
}

QString inUtc(const QDateTime &time)
{
    // One zone and one fixed form, so comparing the texts compares the times: 09:59:59.999Z sorts
    // before 10:00:00.000Z.
    return time.toUTC().toString(Qt::ISODateWithMs);
}

void lockForAmendment(const Row &stored, const QString &file, const QString &written)
{
    const auto refuse = [&](const char *key) { throw ImportRefusal {key, worded(texts, key, {file, stored.text("UMR")})}; };
    const QString last = stored.text("WRITTEN"); // by a clock that was ahead, if it lies in the future
    // Stored 10:00, file 09:00, now 11:00: refused. Stored 12:00 is ignored at 11:00. Equal times
    // pass.
    if (written < last && last <= inUtc(QDateTime::currentDateTime()))
        refuse("CM_NEWER");
    const int status = stored.toInt("STATUS");
    const auto sent = [&](TGenStatus one) { return IsGeneralStatus(one, status); };
    const bool onItsWay = sent(gsSigned) || sent(gsSent) || sent(gsMVProcessing);
    const MessageKey message {"EMCM01", {stored.text("UMR")}};
    // On success the lock is still held at the return; releasing it is left to the caller.
    if (!onItsWay && aVexo_common->TakeTotalLock(message)) {
        // Whoever changed the manifest before it was locked was first.
        if (countRows("M_CM", message.where().is("DELETED", false).is("STATUS", status)))
            return;
        // Released before the refusal, or the manifest would stay locked.
        aVexo_common->SetTotalLock(message, false);
    }
    // Read afresh, as the caller's row may be outdated and the reason must fit the present state.
    const Row now = selectRow("M_CM", {{"UMR", stored.text("UMR")}});
    if (now.toBool("DELETED"))
        refuse("CM_DELETED");
    if (const QStringList users = now.text("LOCK_USR").split(';', Qt::SkipEmptyParts); !users.isEmpty())
        throw ImportRefusal {"CM_LOCKED", worded(texts, "CM_OPEN", {file, stored.text("UMR"), users.join(", ")})};
    // CM_SENDING also covers a status that changed before the lock was taken.
    refuse(now.toBool("TOTALLOCK") ? "CM_LOCKED" : "CM_SENDING");
}
