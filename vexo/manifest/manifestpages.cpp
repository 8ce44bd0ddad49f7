/*
 * Describes the record pages of the manifest as data: the header's fields, rules and commands in
 * full, and the pages for bill, consignment and cargo taken ready-made. The rules are functions of
 * what is filled in, so one field decides about others. On an ocean voyage with nothing filled,
 * call sign, vessel name and vessel ID are all shown and mandatory. Entering the ID hides the
 * other two and frees them; entering the call sign hides the ID, while the name stays mandatory.
 * Each of the three stays shown once it has content, so stored values do not drop out of sight.
 */
#include "vexo/bills/pagerules.h"
#include "vexo/manifest/cargomanifest.h"

using namespace pages;

namespace {

// ---- Header

constexpr PortFields headerPorts[] = {
    {"wLastPort", "wdblkpcmbxLastCountry", "edtLastCountry", "wdbedtLstPortDesc", "edtLastPortDesc", never},
    {"wNextPort", "wdblkpcmbxNextCountry", "edtNextCountry", "wdbedtNxtPortDesc", "edtNextPortDesc", never},
};
// clang-format off
constexpr FieldSpec headerFields[] = {
    {.control = "gpbxVoyage", .kind = FieldKind::Group},
    {.control = "wRefNo", .column = "MFT_REF_NO", .maxLength = 12, .label = "lblMR", .mark = "lblMD_ManifestRef"},
    {.control = "wShipDate", .column = "SHIP_DATE", .kind = FieldKind::Date, .label = "lblTime", .mark = "lblMD_Shipdate"},
    {.control = "dbchxEstimate", .column = "ACTEST", .kind = FieldKind::Check, .span = 2, .items = "E,A"},
    {.control = "lblFTxtprtMode", .kind = FieldKind::Text, .span = 2, .label = "lblTxprtMode"},
    {.control = "lblFIOBound", .kind = FieldKind::Text, .span = 2, .label = "lblIOBound"},
    {.control = "gpbxVesselInfo", .kind = FieldKind::Group},
    {.control = "wdbedtCallSign", .column = "CALL_SIGN", .label = "lblCallSign", .mark = "lblMD_CallSign"},
    {.control = "wdbedtVesselName", .column = "VESSEL_NAME", .label = "lblVessel", .mark = "lblMD_VesselName"},
    {.control = "wdbedtVesselID", .column = "VESSEL_ID", .label = "lblID", .mark = "lblMD_VesselID"},
    {.control = "dblkpcmbxVType", .column = "VESSEL_TYPE", .kind = FieldKind::Lookup, .list = "VESSEL_TYPE", .label = "lblType"},
    {.control = "grpbxPortcall", .kind = FieldKind::Group},
    {.control = "wLastPort", .column = "LST_PORT", .upperCase = true, .label = "lblLastPort", .button = "spdbtnLastPort"},
    {.control = "wdblkpcmbxLastCountry", .column = "LST_COUNTRY", .kind = FieldKind::Lookup, .list = "COUNTRY", .label = "lblLastCountry", .mark = "lblMD_LastCountry"},
    {.control = "edtLastCountry", .kind = FieldKind::Text, .label = "lblLastCountry"},
    {.control = "wdbedtLstPortDesc", .column = "LST_PORT_DESC", .span = 6, .maxLength = 35, .label = "lblLastPortDesc", .mark = "lblMD_LastPortDesc"},
    {.control = "edtLastPortDesc", .kind = FieldKind::Text, .span = 6, .label = "lblLastPortDesc"},
    {.control = "wNextPort", .column = "NXT_PORT", .upperCase = true, .label = "lblNextPort", .button = "spdbtnNextPort"},
    {.control = "wdblkpcmbxNextCountry", .column = "NXT_COUNTRY", .kind = FieldKind::Lookup, .list = "COUNTRY", .label = "lblNextCountry", .mark = "lblMD_NextCountry"},
    {.control = "edtNextCountry", .kind = FieldKind::Text, .label = "lblNextCountry"},
    {.control = "wdbedtNxtPortDesc", .column = "NXT_PORT_DESC", .span = 6, .maxLength = 35, .label = "lblNextPortDesc", .mark = "lblMD_NextPortDesc"},
    {.control = "edtNextPortDesc", .kind = FieldKind::Text, .span = 6, .label = "lblNextPortDesc"},
    {.control = "grpbxRemarks", .kind = FieldKind::Group},
    {.control = "dbmGlobal", .column = "REMARKS", .kind = FieldKind::Memo, .span = 12, .label = "lblGlobal", .rows = 3},
    {.control = "dbmEmptyWagon", .column = "EMPTY_WAGON", .kind = FieldKind::Memo, .span = 12, .label = "lblEmptyWagon", .rows = 3},
};

// A ship is known by its number, or by call sign and name.
constexpr FieldRule headerRules[] = {
    {.control = "wRefNo", .mandatory = always},
    {.control = "wShipDate", .mandatory = always},
    // Statement 2 always has the actual date; a tick from elsewhere can be taken away.
    {.control = "dbchxEstimate", .shown = [](const Facts &f) { return !f.headerIs("STATEMENT", {"2"}) || f.text("dbchxEstimate") == "E"; }},
    {.control = "wdbedtCallSign",
        .shown = [](const Facts &f) { return f.filled("wdbedtCallSign") || f.filled("wdbedtVesselName") || (ocean(f) && !f.filled("wdbedtVesselID")); },
        .mandatory = [](const Facts &f) { return ocean(f) && !f.filled("wdbedtVesselID"); }},
    {.control = "wdbedtVesselName",
        .shown = [](const Facts &f) { return f.filled("wdbedtCallSign") || f.filled("wdbedtVesselName") || (ocean(f) && !f.filled("wdbedtVesselID")); },
        .mandatory = [](const Facts &f) { return ocean(f) && !f.filled("wdbedtVesselID"); }},
    {.control = "wdbedtVesselID",
        .shown = [](const Facts &f) { return f.filled("wdbedtVesselID") || (ocean(f) && !f.filled("wdbedtCallSign") && !f.filled("wdbedtVesselName")); },
        .mandatory = [](const Facts &f) { return ocean(f) && !f.filled("wdbedtCallSign") && !f.filled("wdbedtVesselName"); }},
    {.control = "dblkpcmbxVType", .shown = [](const Facts &f) { return f.filled("dblkpcmbxVType") || (ocean(f) && f.optional); }},
    {.control = "dbmGlobal", .optional = "dbmGlobal"},
    {.control = "dbmEmptyWagon", .shown = [](const Facts &f) { return rail(f) || f.filled("dbmEmptyWagon"); }},
};
// clang-format on

void arrangeHeader(RecordPage &page)
{
    // Mode of transport and direction are text fields without a column, so their wording is put in
    // here from the codes in the header. Country and port description exist twice under one label,
    // once to enter and once as plain text; headerPorts names both of each pair for arrangePorts.
    // The tables are linked by control names alone, so a field renamed in headerFields has to be
    // renamed in headerPorts and headerRules too.
    const Row &header = page.facts().header;
    page.form().setText("lblFTxtprtMode", aVexo_common->GetTxprtText(header.text("TXPRT_MODE")));
    page.form().setText("lblFIOBound", aVexo_common->GetIOBoundText(header.text("IO_BOUND")));
    nameVoyage(page);
    arrangePorts(page, headerPorts);
}

// The settings dialog changes what the rules above build on: a switch to statement 2 hides
// dbchxEstimate when it reads A, but leaves it in view when it reads E.
constexpr CommandSpec headerCommands[] = {
    {"EditCarrierInformation", "CI", editCarrier},
    {"Advanced", "settings", editSettings},
};
constexpr CommandSpec billCommands[] = {{"Advanced", "settings", editConsolidation}};

// Takes the page by value, so the shared description keeps its own commands and only the copy gets
// these. They replace what the page had and are not added to it. The span stores no commands
// itself: the array passed must last as long as the page, as billCommands does.
RecordSpec with(RecordSpec page, std::span<const CommandSpec> commands)
{
    page.commands = commands;
    return page;
}

// clang-format off
const RecordSpec records[] = {
    {.name = "General", .section = General, .depth = 0, .alert = "ALERT_GENERAL", .log = "SYS_SAVE_GENERAL",
        .fields = headerFields, .rules = headerRules, .commands = headerCommands, .arrange = arrangeHeader, .saving = dropEstimate, .button = pickPort},
    with(billPage, billCommands),
    consignmentPage,
    cargoPage,
};
// clang-format on

}

// Holds only the address and length of the array, which are fixed before any initialization code
// runs, so cargoManifest can take it in another file whatever the order in which the files are
// initialized.
const std::span<const RecordSpec> manifestRecords = records;
