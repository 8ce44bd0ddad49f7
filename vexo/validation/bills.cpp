// Bills of lading, and how much a manifest may hold.
#include "vexo/validation/tables.h"

namespace rules {

namespace {

// For CM the indicator is corrected in a dialog of its own; the MT rule points to a control on the
// form instead.
constexpr Focus consolidation = dialog(FieldPlace::Consolidation, "frmChgVexoKey", "cmbxConsolid_Ind");

// The limit itself is allowed: 30000 pass, 30001 don't.
constexpr Rule consignments[] {
    {CM | MT, "", {}, moreThan(30000), {"CNSGNT_MAX_EXCEED", limit}},
};
constexpr Rule cargo[] {
    {CM | MT, "", {}, moreThan(30000), {"CARGO_MAX_EXCEED", limit}},
};

// At least one bill is needed in every message these rules serve. The upper limit depends on the
// message: 9999 for CM, 99 for Delta.
constexpr Rule count[] {
    {All, "", {}, none, "2800"},
    {CM, "", {}, moreThan(9999), {"MASTER_MAX_EXCEED", limit}},
    {Delta, "", {}, moreThan(99), {"MASTER_MAX_EXCEED", limit}},
};

// No rule here has orElse, so each is judged alone and a bill can be reported twice for one field:
// two bills with the MASTER_ID "0" get both 2851 and 2852. Where one report is enough, the
// condition `filled` keeps blank values away from the later rule. PART_SHIPMENT is allowed only
// with mode 4, TRAFFIC only with 1 or 8. CM marks changes in AMEND with True or False, Delta in
// AMEND_IND with I, D or A.
constexpr Rule bill[] {
    {CM | MT, "REMARKS", {}, lineFeed, "MASTER_RMK_ENTER", at("dbmMstrRemarks")},
    {CM | MT, "REMARKS", {}, longerThan(350), "MASTER_RMK_LENGTH_EXCEED", at("dbmMstrRemarks")},
    {MA, "REMARKS", {}, lineFeed, "DEL_BL_RMK_ENTER"},
    {MA, "REMARKS", {}, longerThan(350), "DEL_BL_RMK_LENGTH_EXCEED"},
    {All, "MASTER_ID", {}, blank, "2850"},
    {All, "MASTER_ID", {filled}, is("0"), "2851"},
    {All, "MASTER_ID", {filled}, duplicate("MASTER_ID"), "2852"},
    {All, "MASTER_ID", {}, english, "MASTER_ITEM_NO", {}, inSection},
    {All, "MASTER_REF", {}, blank, {"MANDATORY", billReference}, at("wdbedtMRefer")},
    {All, "MASTER_REF", {filled, air}, fitsNot("MREFNO"), "2901", at("wdbedtMRefer")},
    {All, "MASTER_REF", {}, duplicate("MASTER_REF"), "2902", at("wdbedtMRefer")},
    {CM, "MASTER_REF", {}, unicode, "MASTER_REF_NO", at("wdbedtMRefer")},
    {Delta, "MASTER_REF", {}, unicode, "BL_NO"},
    {CM, "CONSOLIDATION", {given}, isNot("True|False"), "2953", consolidation},
    {MT, "CONSOLIDATION", {given}, isNot("True|False"), "2953", at("wdbcmbxConsolidationInd")},
    {CM, "CONSOLIDATION", {filled}, english, "CONSOLID_IND", consolidation, inSection},
    {CM | MT, "PART_SHIPMENT", {filled}, isNot("True|False"), "3001", at("wdbcmbxPartShipment")},
    {All, "PART_SHIPMENT", {of("TXPRT_MODE", isNot("4"))}, filled, "3002", at("wdbcmbxPartShipment")},
    {CM, "PART_SHIPMENT", {filled}, english, "PART_SHIP_IND", at("wdbcmbxPartShipment"), inSection},
    {All, "TRAFFIC", {of("TXPRT_MODE", isNot("1|8"))}, filled, "3501", at("wTraffic")},
    {All, "TRAFFIC", {}, unicode, "TRAFFIC", at("wTraffic")},
    {All, "REMARKS", {}, unicode, "MASTER_RMK", at("dbmMstrRemarks")},
    {CM, "AMEND", {}, blank, "3540"},
    {CM, "AMEND", {filled}, isNot("True|False"), "3541"},
    {CM, "AMEND", {of("MSG_FUNC", is("9"))}, isNot("False"), "3543"},
    {CM, "AMEND", {}, english, "MASTER_AMEND_IND"},
    {Delta, "AMEND_IND", {}, blank, "3540"},
    {Delta, "AMEND_IND", {filled}, isNot("I|D|A"), "3541"},
};

}

const RuleList consignmentTotal = consignments, cargoTotal = cargo, billCount = count, billRules = bill;

// Supplies the caption that the MANDATORY text for MASTER_REF is filled with, so the user reads
// the name the reference has for this mode: "4" gives MASTER_AIR_WB_NO, "1" and "8" share
// MASTER_BL_NO.
QVariantList billReference(const Record &record, const Rule &)
{
    static const QHash<QString, QString> captions {
        {"1", "MASTER_BL_NO"}, {"8", "MASTER_BL_NO"}, {"2", "MASTER_CARGO_RCPT_NO"}, {"4", "MASTER_AIR_WB_NO"}};
    // Used for a mode that the map lacks, a blank one included.
    const char *other = record.run.who == CM ? "MASTER_REF_NO" : "MASTER_BL_NO";
    return {record.run.say(captions.value(record.text("TXPRT_MODE"), other))};
}

}
