#include "vexo/transfer/vexo_DupManifest.h"
#include "platform/data/messagerows.h"
#include "vexo/window/newmessage.h"
#include "vexo_comm/action.h"
#include "vexo_comm/outline.h"

namespace {

const Texts texts("vexo_DupManifest.lng");

QString copyManifest(const QString &SID, const QString &UMR)
{
    if (!Host::instance().data->accessAllowed("VEXO", SID, Right::OpenOrCreate))
        throw texts.error("ERR_NO_RIGHT");
    const Lock lock = Lock::take(messageType("EMCM01").creationLock);
    if (!lock)
        throw texts.error("ERR_GET_RIGHT");
    const Row company = selectRow("CMPY_C", {{"SID", SID}});
    if (company.text("SID") != SID)
        throw texts.error("ERR_WRONG_PROFILE", SID);
    if (!countRows("M_CM", {{"UMR", UMR}, {"SID", SID}}))
        throw texts.error("ERR_FIND_OLD_REC", UMR);

    const QString copy = takeReference(company); // it stays taken when copying fails
    const QString user = aVexo_common->GetUsrID();
    const QDateTime now = CurrentDT();
    Transaction transaction;
    duplicateMessage("M_CM", UMR, copy,
        {{"STATUS", SetGenStatus(gsPrepared, 0)}, {"DUMR", UMR}, {"CREATEDUID", user}, {"CREATEDDT", now}, {"MODIFIEDUID", user},
            {"MODIFIEDDT", now}});
    deleteData("M_TREE", {{"UMR", copy}, {"L0", ReferenceDetails}}); // the references aren't copied
    transaction.commit();
    return copy;
}

}

QString DupManifest(const QString &SID, const QString &UMR)
{
    try {
        const QString copy = copyManifest(SID, UMR);
        logAction({texts, "LOG_DUP_SUCCESS", {UMR, copy}}, true);
        return copy;
    } catch (const Error &error) {
        Host::instance().data->log(texts.log("LOG_DUP_FAIL", UMR, error.text()), "VEXO", "OPERATION", false);
        MessageDlgC(error.text(), mtError);
        return {};
    }
}
