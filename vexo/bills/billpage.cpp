/*
 * Sets up the page for a MASTER record, the bill at the head of a manifest. A table of fields and
 * a table of rules, matched by control name, are gathered with arrangeBill in the constant
 * billPage, so a control renamed in one must be renamed in the others. A row that has an AMEND_IND
 * field holding D counts as closed; a row without that field doesn't.
 */
#include "vexo/bills/pagerules.h"

using namespace pages;

namespace {

// clang-format off
constexpr FieldSpec billFields[] = {
    {.control = "grpbxMstrRef", .kind = FieldKind::Group},
    {.control = "wdbedtMRefer", .column = "MASTER_REF", .span = 4, .maxLength = 30, .label = "lblMRefer", .mark = "lblMD_MasterRef"},
    {.control = "lblConsolidationInd", .kind = FieldKind::Text, .span = 4, .label = "lblConsolidation"},
    {.control = "wdbcmbxConsolidationInd", .column = "CONSOLIDATION", .kind = FieldKind::Choice, .span = 4, .items = "True,False", .label = "lblConsolidation"},
    {.control = "wTraffic", .column = "TRAFFIC", .span = 4, .label = "lblTraffic"},
    {.control = "wdbcmbxPartShipment", .column = "PART_SHIPMENT", .kind = FieldKind::Choice, .span = 4, .items = "True,False", .label = "lblPartShipment"},
    {.control = "grpbxMstrRemarks", .kind = FieldKind::Group},
    {.control = "dbmMstrRemarks", .column = "REMARKS", .kind = FieldKind::Memo, .span = 12, .label = "lblMRemark", .rows = 4},
};

// The two consolidation conditions are opposites, so the text and the choice don't ask to be shown
// together. Traffic and part shipment keep asking to be shown once filled, even when neither
// transport nor the optional switch calls for them.
constexpr FieldRule billRules[] = {
    {.control = "wdbedtMRefer", .mandatory = always},
    // What consignments of a manifest ask for depends on it, so there it is changed in a dialog.
    {.control = "lblConsolidationInd", .shown = [](const Facts &f) { return !emptyContainers(f); }},
    {.control = "wdbcmbxConsolidationInd", .shown = emptyContainers},
    {.control = "wTraffic", .shown = [](const Facts &f) { return f.filled("wTraffic") || (ocean(f) && f.optional); }},
    {.control = "wdbcmbxPartShipment", .shown = [](const Facts &f) { return f.filled("wdbcmbxPartShipment") || (air(f) && f.optional); }},
    {.control = "dbmMstrRemarks", .optional = "dbmMstrRemarks"},
};
// clang-format on

void arrangeBill(RecordPage &page)
{
    page.form().setCaption("wdbedtMRefer", page.editor().title("CAP_MASTER_REF"));
    // This control has no column, so its words are worked out from the row.
    page.form().setText("lblConsolidationInd", textOf(billCodes("CONSOLIDATION"), page.rows().text("CONSOLIDATION")));
}

}

// clang-format off
constinit const RecordSpec pages::billPage {.name = "MasterSelect", .section = Master, .depth = 1, .table = "MASTER", .alert = "ALERT_MASTER", .log = "SYS_SAVE_MASTER",
    .fields = billFields, .rules = billRules, .closed = [](const DataSet &bill) { return bill.hasField("AMEND_IND") && bill.text("AMEND_IND") == "D"; },
    .arrange = arrangeBill, .saving = markAmended};
// clang-format on
