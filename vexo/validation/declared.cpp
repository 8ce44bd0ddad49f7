// Forwarders and containers: declared once for the whole message, named by its consignments and equipment.
#include "vexo/validation/tables.h"

namespace rules {

namespace {

constexpr Focus forwarderDialog(const char *control)
{
    return dialog(FieldPlace::Forwarder, "frmNewFwdr", control);
}
constexpr Focus containerDialog(const char *control)
{
    return dialog(FieldPlace::Container, "frmNewCntnr", control);
}

bool hasTrue(const Record &record, const char *table, const char *column)
{
    // One matching row in the whole table is enough, so a single consolidated bill makes the
    // entire message count as consolidated.
    return !record.run.index(table, column).find({true}).isEmpty();
}
bool consolidated(const Record &record)
{
    return hasTrue(record, "MASTER", "CONSOLIDATION");
}
bool notConsolidated(const Record &record)
{
    // A function of its own, so that when can take the opposite by name.
    return !consolidated(record);
}
bool containerized(const Record &record)
{
    return hasTrue(record, "CARGO", "CONTAINERIZED");
}
bool notContainerized(const Record &record)
{
    return !containerized(record);
}

// An empty-container message is asked by what becomes of its bill: the first one for forwarders, the first consolidated
// one for containers.
template <bool Containers, char A, char B = A>
bool billBecomes(const Record &record)
{
    const Rows &bills = record.run.rows("MASTER");
    // Looked up in both variants, but used only where Containers is true.
    const Row firstConsolidated = record.run.index("MASTER", "CONSOLIDATION").first({true});
    // If the first bill says D and the second, a consolidated one, says I, forwarders are judged
    // by D and containers by I. Without a consolidated bill both go by the first.
    const QString becomes = (Containers && firstConsolidated.exists() ? firstConsolidated : bills.first()).text("AMEND_IND");
    // Compares the whole text with a single letter, so an empty AMEND_IND matches neither. B
    // defaults to A, which lets the variant for D name its letter once.
    return becomes == QChar(A) || becomes == QChar(B);
}

// A manifest is judged by consolidation alone, MT by its bill as well. An MT with no consolidated
// bill whose first bill says D gets 3602 for even one forwarder. The upper limit holds for both:
// 9999 pass, 10000 don't.
constexpr Rule forwarderNumber[] {
    {CM, "", {when(consolidated)}, none, "3601"},
    {MT, "", {when(consolidated), when(billBecomes<false, 'I', 'A'>)}, none, "3601"},
    {MT, "", {when(notConsolidated), when(billBecomes<false, 'D'>)}, moreThan(0), "3602"},
    {CM | MT, "", {}, moreThan(9999), {"FWDR_MAX_EXCEED", limit}},
};

// Rule 3622 is the counterpart of the DeclaredForwarders check in consignments.cpp: a consignment
// may name only declared forwarders, and a declared one must be named somewhere. A change to how
// identifiers are compared has to suit both directions.
constexpr Rule forwarder[] {
    {CM | MT, "FWDR_ID", {}, blank, "3620", forwarderDialog("wFwdrID")},
    {CM | MT, "FWDR_ID", {filled}, english, "FWDR_ID", forwarderDialog("wFwdrID")},
    {CM | MT, "FWDR_ID", {}, notIn(UsedForwarders), "3622", forwarderDialog("wFwdrID")},
    {CM | MT, "FWDR_NAME", {}, blank, "3650", forwarderDialog("wFwdrName")},
    {CM | MT, "FWDR_NAME", {}, unicode, "FWDR_NAME", forwarderDialog("wFwdrName")},
    {CM | MT, "FWDR_BRNO", {filled}, fitsNot("NNNNNNNN-NNN"), "3701", forwarderDialog("wFwdrBRNo")},
    {CM, "FWDR_BRNO", {filled}, rejected, "3703", forwarderDialog("wFwdrBRNo"), orElse},
    {CM | MT, "FWDR_ADDR1..4", {}, blank, "3750", forwarderDialog("wFwdrAddr1")},
    {CM | MT, "FWDR_ADDR1", {of("FWDR_ADDR1..4", filled)}, blank, "FWDR_ADDR_MISS", forwarderDialog("wFwdrAddr1")},
    {CM | MT, "FWDR_ADDR1..4", {}, unicode, "FWDR_ADDR", forwarderDialog("wFwdrAddr1")},
    {CM | MT, "FWDR_TEL", {}, english, "FWDR_TEL", forwarderDialog("wFwdrTel")},
    {CM, "FWDR_TEL", {}, contact, "FWDR_TEL", forwarderDialog("wFwdrTel")},
};

// Built like forwarderNumber, but it turns on containerized cargo and asks the first consolidated
// bill where there is one.
constexpr Rule containerNumber[] {
    {CM, "", {when(containerized)}, none, "6701"},
    {MT, "", {when(containerized), when(billBecomes<true, 'I', 'A'>)}, none, "6701"},
    {MT, "", {when(notContainerized), when(billBecomes<true, 'D'>)}, moreThan(0), "6702"},
    {CM | MT, "", {}, moreThan(9999), "CNTNR_MAX_EXCEED"},
};

// A container must be in use, as a forwarder must. Type 4 is the one that needs a description. The
// rules for VOL_TEU go from length to sign to form, linked by orElse, so their order decides which
// message a bad volume gets: one of six characters is reported for its length, whatever else is
// wrong with it. EMPTY may be left out, REFRIGERATOR may not.
constexpr Rule container[] {
    {CM | MT, "CNTNR_NO", {}, blank, "6800", containerDialog("wCntnrNo")},
    {CM | MT, "CNTNR_NO", {filled}, english, "CNTNR_NO", containerDialog("wCntnrNo")},
    {CM | MT, "CNTNR_NO", {filled}, notIn(UsedContainers), "CNTNR_CANT_EXIST", containerDialog("wCntnrNo"), orElse},
    {CM | MT, "CNTNR_TYPE", {filled}, isNot("1|2|3|4"), "6901", containerDialog("wType")},
    {CM, "CNTNR_TYPE", {filled}, english, "CNTNR_TYPE", containerDialog("wType")},
    {CM | MT, "CNTNR_DESC", {of("CNTNR_TYPE", is("4"))}, blank, "6951", containerDialog("wDesc")},
    {CM | MT, "CNTNR_DESC", {}, unicode, "CNTNR_TYPE_DESC", containerDialog("wDesc")},
    {CM | MT, "VOL_TEU", {filled}, longerThan(5), "VOL_TEU_LENGTH_EXCEED", containerDialog("wVol")},
    {CM | MT, "VOL_TEU", {filled}, notNumberFrom(0), "VOL_TEU_NEG", containerDialog("wVol"), orElse},
    {CM | MT, "VOL_TEU", {filled}, fitsNot("9(2)v99"), {"VOL_TEU_INV", value}, containerDialog("wVol"), orElse},
    {CM, "VOL_TEU", {filled}, english, "VOL_TEU", containerDialog("wVol"), orElse},
    {MT, "VOL_TEU", {filled}, english, "VOL_TEU", containerDialog("wVol")},
    {CM | MT, "SEAL_NO", {}, english, "SEAL_NO", containerDialog("wSealNo")},
    {CM | MT, "EMPTY", {filled}, isNot("False|True"), "7201", containerDialog("wdbcmbxEmpty")},
    {CM, "EMPTY", {filled}, english, "MT_CNTNR_IND", containerDialog("wdbcmbxEmpty")},
    {CM | MT, "REFRIGERATOR", {}, blank, "7320", containerDialog("wdbcmbxRefrigerator")},
    {CM | MT, "REFRIGERATOR", {filled}, isNot("True|False"), "REF_IND_INV", containerDialog("wdbcmbxRefrigerator")},
    {CM, "REFRIGERATOR", {}, english, "REF_IND", containerDialog("wdbcmbxRefrigerator")},
};

}

// The arrays are constexpr and live as long as the program, so the lists can be used at any time
// after their own initialization.
const RuleList forwarderCount = forwarderNumber, forwarderRules = forwarder;
const RuleList containerCount = containerNumber, containerRules = container;

}
