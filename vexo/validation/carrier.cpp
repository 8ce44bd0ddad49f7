// The carrier, whose particulars stand in the manifest's head, and the terminal operators.
#include "vexo/validation/tables.h"

namespace rules {

namespace {

// The tables below are constexpr, so a rule's focus has to be built at compile time as well. Place
// and form are fixed here, and a rule adds just the control.
constexpr Focus carrierDialog(const char *control)
{
    return dialog(FieldPlace::Carrier, "frmManifestCI", control);
}
constexpr Focus terminalDialog(const char *control)
{
    return dialog(FieldPlace::TerminalOperator, "frmNewTOperator", control);
}

// A number that customs have accepted before isn't looked up again.
bool numberIsNew(const Record &record)
{
    const QString statement = record.text("STATEMENT");
    // With statement "1", version 2 gives false and the number isn't looked up, while version 1
    // gives true. An empty or unreadable version counts as new too, since toInt turns it into 0.
    return !(statement == "1" && record.text("VERSION").toInt() > 1)
        && !(statement == "2" && record.text("STATEIISENT") == "True");
}

// Just a number of type BR has the form NNNNNNNN-NNN and can be looked up. For HK, PS and TD the
// table asks only that the number be there.
constexpr Check business = of("CR_IDTYPE", is("BR"));

constexpr Rule carrier[] {
    {CM, "CR_ID", {of("CR_IDTYPE", is("HK|PS|TD"))}, blank, "1351", carrierDialog("wdbedtCarrierID")},
    {CM, "CR_ID", {business}, fitsNot("NNNNNNNN-NNN"), "1352", carrierDialog("wdbedtCarrierID")},
    {CM, "CR_ID", {business}, rejected, "1353", carrierDialog("wdbedtCarrierID"), orElse},
    {CM, "CR_ID", {}, english, "CARRIER_ID", carrierDialog("wdbedtCarrierID")},
    {CM, "CR_IDTYPE", {of("STATEMENT", is("2"))}, blank, "1370", carrierDialog("wdbcmbxIDType")},
    {CM, "CR_IDTYPE", {given}, isNot("BR|HK|PS|TD"), "1371", carrierDialog("wdbcmbxIDType")},
    {CM, "CR_IDTYPE", {}, english, "CARRIER_TYPE", carrierDialog("wdbcmbxIDType")},
    {CM, "CR_BRNO", {}, blank, "1400", carrierDialog("wdbedtBRNo")},
    {CM, "CR_BRNO", {filled}, fitsNot("NNNNNNNN-NNN"), "1401", carrierDialog("wdbedtBRNo")},
    {CM, "CR_BRNO", {filled, when(numberIsNew)}, rejected, "1402", carrierDialog("wdbedtBRNo"), orElse},
    {CM, "CR_BRNO", {}, english, "CARRIER_BRNO", carrierDialog("wdbedtBRNo")},
    {CM, "CR_NAME", {}, blank, "1420", carrierDialog("wdbedtCarrierName")},
    {CM, "CR_NAME", {filled}, unicode, "CARRIER_NAME", carrierDialog("wdbedtCarrierName")},
    {CM, "CR_ADDR1..4", {}, blank, "1430", carrierDialog("wdbedtCIAddr1")},
    {CM, "CR_ADDR1", {of("CR_ADDR1..4", filled)}, blank, "CARRIER_ADDR_MISS", carrierDialog("wdbedtCIAddr1")},
    {CM, "CR_ADDR1..4", {}, unicode, "CARRIER_ADDR", carrierDialog("wdbedtCIAddr1")},
    {CM, "CR_TEL", {}, english, "CARRIER_TEL", carrierDialog("wdbedtCarrierTel")},
    {CM, "CR_TEL", {}, contact, "CARRIER_TEL", carrierDialog("wdbedtCarrierTel")},
    {CM, "CR_FAX", {}, english, "CARRIER_FAX", carrierDialog("wdbedtCarrierFax")},
    {CM, "CR_FAX", {}, contact, "CARRIER_FAX", carrierDialog("wdbedtCarrierFax")},
    {CM, "CR_CONTACT1", {}, unicode, "1ST_CONTACT_NAME", carrierDialog("wdbedtName1")},
    {CM, "CR_CONTACT2", {}, unicode, "2ND_CONTACT_NAME", carrierDialog("wdbedtName2")},
};
// The empty column name marks a rule on the number of records, not on a field.
constexpr Rule noCarrier[] {
    {CM, "", {}, none, "1300"},
};

constexpr Rule terminal[] {
    {CM, "TERMINAL_NAME", {}, blank, "8811", terminalDialog("wdbedtTOName")},
    {CM, "TERMINAL_NAME", {}, unicode, "TRMNL_NAME", terminalDialog("wdbedtTOName")},
    {CM, "TERMINAL_ADDR1", {of("TERMINAL_ADDR1..4", filled)}, blank, "TRMNL_ADDR_MISS", terminalDialog("wdbedtTOAddr1")},
    {CM, "TERMINAL_ADDR1..4", {}, unicode, "TRMNL_ADDR", terminalDialog("wdbedtTOAddr1")},
    {CM, "TERMINAL_EDI_ADDR", {filled}, english, "TRMNL_EDI_ADDR", terminalDialog("wdbedtTOEDI")},
    {CM, "TERMINAL_TEL", {filled}, english, "TRMNL_TEL", terminalDialog("wdbedtTOTel")},
    {CM, "TERMINAL_TEL", {filled}, contact, "TRMNL_TEL", terminalDialog("wdbedtTOTel")},
    {CM, "TERMINAL_PAGER", {filled}, english, "TRMNL_PAGER", terminalDialog("wdbedtTOPager")},
    {CM, "TERMINAL_PAGER", {filled}, contact, "TRMNL_PAGER", terminalDialog("wdbedtTOPager")},
};
// Nine operators pass and a tenth is reported. There is no lower limit, so a manifest may do
// without them.
constexpr Rule terminalLimit[] {
    {CM, "", {}, moreThan(9), "TRMNL_MAX_EXCEED"},
};

}

// A const at namespace scope stays private to its file unless it was declared extern before, so a
// list added here needs its declaration in tables.h.
const RuleList carrierRules = carrier, carrierCount = noCarrier;
const RuleList terminalRules = terminal, terminalCount = terminalLimit;

}
