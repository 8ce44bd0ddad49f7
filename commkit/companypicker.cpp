/*
 * Builds the condition that narrows CMPY to a role, and lists the matching rows for the user to
 * choose from. Of the row that the list hands back only the SID is used.
 */
#include "commkit/companypicker.h"
#include "commkit/common.h"
#include "commkit/picklist.h"

namespace {

const Texts companyTexts("vexo_LookupForm.lng");
constexpr Criterion companyCriteria[] {{"edtCmpyID", "SID_DISPLAYLABEL", "SID", Find::Start, "", 0, false, 6},
    {"edtCmpyName", "NAME_DISPLAYLABEL", "NAME", Find::Start, "", 0, false, 6}};
constexpr GridColumn companyColumns[] {{"SID", "SID_DISPLAYLABEL", 15}, {"NAME", "NAME_DISPLAYLABEL", 55}};
constexpr PickListSpec companyList {"frmLookup", "wgrdLookup", companyCriteria, companyColumns, false};

}

Where companiesOf(const QString &role)
{
    if (role == "Company")
        return {{"PROFILETYPE", "C"}};
    // The SQL text gets the column's name from the catalogue and not the role as it was passed.
    // The inner condition's values travel with its clause.
    const Where having = Where().is(Catalogue::instance().table("CMPY_ROLE").column(role).name, true);
    return Where().raw("SID IN (SELECT SID FROM CMPY_ROLE" + having.clause() + ")", having.values());
}

void pickCompany(QAbstractButton *button, const QString &role, std::function<void(const Row &company)> take)
{
    auto *list = new PickList(
        button, companyList, companyTexts, "CMPY", [role] { return selectRows("CMPY", companiesOf(role), "NAME, SID"); },
        [take = std::move(take)](const DataSet &row) {
            // The record is read again by its SID, so the caller gets it as it is now.
            take(selectRow("CMPY", {{"SID", row.text("SID")}}));
        });
    list->open("SID", {});
}
