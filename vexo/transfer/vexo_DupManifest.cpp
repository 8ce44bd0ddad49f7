/*
 * Copies manifests of one SID to newly taken references and reports the outcome. DupManifest hands
 * its single reference to duplicateManifests, which lets copyManifests do the work and turns an
 * Error from it into a log entry, a message box and an empty list. The checks and the taking of
 * references come before the transaction, so a refused call has written no copies.
 */
#include "vexo/transfer/vexo_DupManifest.h"
#include "platform/data/messagerows.h"
#include "vexo/window/newmessage.h"
#include "vexo_comm/action.h"
#include "vexo_comm/outline.h"

namespace {

const Texts texts("vexo_DupManifest.lng");

QStringList copyManifests(const QString &SID, const QStringList &UMRs)
{
    if (!Host::instance().data->accessAllowed("VEXO", SID, Right::OpenOrCreate))
        throw texts.error("ERR_NO_RIGHT");
    // Held until the function returns, so past the commit: references are taken and used under the
    // same lock.
    const Lock lock = Lock::take(messageType("EMCM01").creationLock);
    if (!lock)
        throw texts.error("ERR_GET_RIGHT");
    const Row company = selectRow("CMPY_C", {{"SID", SID}});
    if (company.text("SID") != SID)
        throw texts.error("ERR_WRONG_PROFILE", SID);
    const QVariantList there =
        selectRows("M_CM", Where {{"SID", SID}}.in("UMR", QVariantList(UMRs.begin(), UMRs.end())), {}, "UMR").values("UMR");
    // Pairs each old reference with its new one in the order of UMRs, the order in which the
    // copies are returned.
    QList<std::pair<QVariant, QVariant>> keys;
    QStringList copies;
    for (const QString &UMR : UMRs) {
        if (!there.contains(UMR))
            throw texts.error("ERR_FIND_OLD_REC", UMR);
        copies << takeReference(company); // it stays taken when copying fails
        keys << std::pair(UMR, copies.last());
    }
    const QString user = aVexo_common->GetUsrID();
    const QDateTime now = CurrentDT();
    Transaction transaction;
    duplicateMessages("M_CM", keys,
        {{"STATUS", SetGenStatus(gsPrepared, 0)}, {"CREATEDUID", user}, {"CREATEDDT", now}, {"MODIFIEDUID", user},
            {"MODIFIEDDT", now}});
    deleteData("M_TREE",
        Where {{"L0", ReferenceDetails}}.in("UMR", QVariantList(copies.begin(), copies.end()))); // the references aren't copied
    transaction.commit();
    return copies;
}

}

QStringList duplicateManifests(const QString &SID, const QStringList &UMRs)
{
    try {
        const QStringList copies = copyManifests(SID, UMRs);
        logAction({texts, "LOG_DUP_SUCCESS", {UMRs.join(", "), copies.join(", ")}}, true);
        return copies;
    } catch (const Error &error) {
        Host::instance().data->log(texts.log("LOG_DUP_FAIL", UMRs.join(", "), error.text()), "VEXO", "OPERATION", false);
        MessageDlgC(error.text(), mtError);
        return {};
    }
}

QString DupManifest(const QString &SID, const QString &UMR)
{
    // An empty list, as after a failure, yields an empty string here.
    return duplicateManifests(SID, {UMR}).value(0);
}
