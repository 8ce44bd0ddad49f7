// What the class offers to other modules, and nothing in this program calls.
#include "vexo_comm/vexo_common.h"

void TVexo_common::UpdateMsgFldr(int UR, const QString &folder, const Fields &fields)
{
    updateData("MSG_FLDR", fields, {{"UR", UR}, {"FLDR_CODE", folder}});
}

void TVexo_common::DeleteMsgFldr(int UR, const QString &folder)
{
    deleteData("MSG_FLDR", {{"UR", UR}, {"FLDR_CODE", folder}});
}

QString TVexo_common::GetRefKey(const QString &msgType, const QString &SID, const QString &UMR, const QString &refNo) const
{
    if (msgType == "EMCM01")
        return UMR;
    if (msgType == "EMCI01")
        return SID;
    return msgType == "EMMT01" || msgType == "EMDL01" ? QString() : refNo;
}

QString TVexo_common::GetEMMADetailsFromURNo(int UR, bool sysLang) const
{
    const Row entry = selectRow("MSG_LOG", {{"UR", UR}});
    return GetEMMADetailsFromDataSet(selectRow("DELTA_CM", {{"ID", entry.text("REF_NO").toInt()}}), sysLang);
}
