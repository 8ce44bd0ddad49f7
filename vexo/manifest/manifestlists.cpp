/*
 * Describes the searchable lists of the manifest editor as data: table, columns, criteria and the
 * names of the controls. Bills and terminal operators are spelled out here, while the six others
 * come in ready-made. Bills are read through joins, since some of their criteria look at
 * consignments and documents; terminal operators get their rows from a function instead.
 */
#include "vexo/bills/billeditor.h"
#include "vexo/bills/references.h"
#include "vexo/manifest/cargomanifest.h"
#include "vexo/manifest/vexo_main.h"

namespace {

// The eight spare columns are the ones that billJoins fetches from consignments and documents, so
// the two tables have to change together. The second join builds on the first, and CON_ID carries
// its table's name there because M_SD has a column of that name too.
constexpr GridColumn billColumns[] = {
    {"MASTER_REF", "CAP_MASTER_REF", 30},
    {"CONSOLIDATION", "CONSOLIDATION_DISPLAYLABEL", 22, "CONSOLIDATION"},
    {"PART_SHIPMENT", "PART_SHIPMENT_DISPLAYLABEL", 19, "PART_SHIPMENT"},
    {"TRAFFIC", "TRAFFIC_DISPLAYLABEL", 22},
    spare("CON_ID", "CON_ID_DISPLAYLABEL", 16),
    spare("HSE_REF1", "HSE_REF1_DISPLAYLABEL", 30),
    spare("HSE_REF2", "HSE_REF2_DISPLAYLABEL", 30),
    spare("HSE_REF3", "HSE_REF3_DISPLAYLABEL", 30),
    spare("HSE_REF4", "HSE_REF4_DISPLAYLABEL", 30),
    spare("HSE_REF5", "HSE_REF5_DISPLAYLABEL", 30),
    spare("CARGO_ID", "CARGO_ID_DISPLAYLABEL", 11),
    spare("DOC_REF", "DOC_REF_DISPLAYLABEL", 30),
};
// A bill is also found by what lies below it: house references, and documents of its cargo.
constexpr Join billJoins[] = {
    {"M_CNSGNT", "M_MASTER", "UMR,MASTER_ID", "M_CNSGNT.CON_ID, HSE_REF1, HSE_REF2, HSE_REF3, HSE_REF4, HSE_REF5"},
    {"M_SD", "M_CNSGNT", "UMR,MASTER_ID,CON_ID", "CARGO_ID, DOC_REF"},
};
// Five columns behind one search field, so the user need not know which of them holds the
// reference.
constexpr char houseReferences[] = "M_CNSGNT.HSE_REF1,M_CNSGNT.HSE_REF2,M_CNSGNT.HSE_REF3,M_CNSGNT.HSE_REF4,M_CNSGNT.HSE_REF5";
constexpr Criterion billCriteria[] = {
    {"edtSMRef", "CAP_MASTER_REF", "MASTER_REF"},
    {"cmbxConsolidation", "CONSOLIDATION_DISPLAYLABEL", "CONSOLIDATION", Find::Code, "CONSOLIDATION"},
    {"edtHouseRef", "CAP_HOUSE_REF", houseReferences, Find::Loose},
    {"edtLicRefNo", "DOC_REF_DISPLAYLABEL", "M_SD.DOC_REF", Find::Loose},
};

// The cast is unchecked: this list belongs in a window that is a TfrmCargoManifest and in no
// other.
constexpr ListCommand billCommands[] = {
    {"BatchUpdate", "validated", [](MessageWindow &manifest) { static_cast<TfrmCargoManifest &>(manifest).updateDocuments(); }},
};

constexpr GridColumn terminalColumns[] = {
    {"TERMINAL_NAME", "TERMINAL_NAME_DISPLAYLABEL", 35},
    {"TERMINAL_EDI_ADDR", "TERMINAL_EDI_ADDR_DISPLAYLABEL", 25},
    {"TERMINAL_TEL", "TERMINAL_TEL_DISPLAYLABEL", 15},
    {"TERMINAL_PAGER", "TERMINAL_PAGER_DISPLAYLABEL", 15},
};
// The captions are those of the grid's columns, so a search field and its column read alike.
constexpr Criterion terminalCriteria[] = {
    {"edtTSTerminal", "TERMINAL_NAME_DISPLAYLABEL", "TERMINAL_NAME"},
    {"edtTSPhone", "TERMINAL_TEL_DISPLAYLABEL", "TERMINAL_TEL"},
    {"edtTSEDIAddr", "TERMINAL_EDI_ADDR_DISPLAYLABEL", "TERMINAL_EDI_ADDR"},
};

// clang-format off
const ListSpec lists[] = {
    {.name = "Master", .grid = "wgMSearch", .find = "btbtnMSSearch", .reset = "btBtnMSReset",
        .close = "spdbtnMSClose", .section = Master, .depth = 0, .table = "MASTER", .actions = "Master", .count = "CAP_MASTER_COUNT",
        .hint = "HINT_NO_BILLS", .columns = billColumns, .criteria = billCriteria, .joins = billJoins, .shared = true, .commands = billCommands},
    consignmentList,
    cargoList,
    {.name = "Terminal Operator", .grid = "wdbgridTOSearch", .find = "btbtnTSSearch", .reset = "btBtnTSReset",
        .close = "spdbtnTSClose", .section = TerminalOperator, .depth = 0, .table = "TRMNL", .actions = "Terminal", .count = "CAP_TERMINAL_COUNT",
        .hint = "HINT_NO_TERMINALS", .columns = terminalColumns, .criteria = terminalCriteria, .rows = entryRows<EntryList::TerminalOperators>},
    containerList,
    forwarderList,
    referenceList,
    queryItemList,
};
// clang-format on

}

// A view that owns nothing; the array behind it has to last as long as the program does.
const std::span<const ListSpec> manifestLists = lists;
