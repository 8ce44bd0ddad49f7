#include "vexo/manifest/cargomanifest.h"
#include "vexo/manifest/vexo_main.h"

#include <QLineEdit>

namespace {

// Of numbered columns, and of those that only a search brings, the list shows what is filled.
constexpr GridColumn spare(const char *column, const char *title, int share)
{
    return {.column = column, .title = title, .share = share, .spare = true};
}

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
constexpr char houseReferences[] = "M_CNSGNT.HSE_REF1,M_CNSGNT.HSE_REF2,M_CNSGNT.HSE_REF3,M_CNSGNT.HSE_REF4,M_CNSGNT.HSE_REF5";
constexpr Criterion billCriteria[] = {
    {"edtSMRef", "CAP_MASTER_REF", "MASTER_REF"},
    {"cmbxConsolidation", "CONSOLIDATION_DISPLAYLABEL", "CONSOLIDATION", Find::Code, "CONSOLIDATION"},
    {"edtHouseRef", "CAP_HOUSE_REF", houseReferences, Find::Loose},
    {"edtLicRefNo", "DOC_REF_DISPLAYLABEL", "M_SD.DOC_REF", Find::Loose},
};

constexpr ListCommand billCommands[] = {
    {"BatchUpdate", "validated", [](MessageWindow &manifest) { static_cast<TfrmCargoManifest &>(manifest).updateDocuments(); }},
};

constexpr GridColumn consignmentColumns[] = {
    {"CON_ID", "CNSGNT_CON_ID_DISPLAYLABEL", 6},
    {"CNOR_NAME", "CNOR_NAME_DISPLAYLABEL", 22},
    {"CNEE_NAME", "CNEE_NAME_DISPLAYLABEL", 22},
    {"HSE_REF1", "CAP_1ST_HOUSE_REF", 20},
    {"FWDR1", "FWDR1_DISPLAYLABEL", 20},
    spare("HSE_REF2", "CAP_2ND_HOUSE_REF", 20),
    spare("FWDR2", "FWDR2_DISPLAYLABEL", 20),
    spare("HSE_REF3", "CAP_3RD_HOUSE_REF", 20),
    spare("FWDR3", "FWDR3_DISPLAYLABEL", 20),
    spare("HSE_REF4", "CAP_4TH_HOUSE_REF", 20),
    spare("FWDR4", "FWDR4_DISPLAYLABEL", 20),
    spare("HSE_REF5", "CAP_5TH_HOUSE_REF", 20),
    spare("FWDR5", "FWDR5_DISPLAYLABEL", 20),
};
constexpr Criterion consignmentCriteria[] = {
    {"edtCSHse", "CAP_HOUSE_REF", "HSE_REF1,HSE_REF2,HSE_REF3,HSE_REF4,HSE_REF5"},
    {"edtCSFwdrID", "FWDR_ID_DISPLAYLABEL", "FWDR1,FWDR2,FWDR3,FWDR4,FWDR5"},
    {"edtCSConsignor", "CNOR_NAME_DISPLAYLABEL", "CNOR_NAME"},
    {"edtConsignee", "CNEE_NAME_DISPLAYLABEL", "CNEE_NAME"},
};

constexpr GridColumn cargoColumns[] = {
    {"CARGO_ID", "CARGO_ID_DISPLAYLABEL", 6},
    {"GOOD_DESC", "GOOD_DESC_DISPLAYLABEL", 34},
    {"CONTAINERIZED", "CONTAINERIZED_DISPLAYLABEL", 16, "CONTAINERIZED"},
    {"MARKS_NOS", "MARKS_NOS_DISPLAYLABEL", 26},
    {"CAR_PKGTYPE", "CAR_PKGTYPE_DISPLAYLABEL", 18, "PACKAGE"},
};
void pickPackage(QAbstractButton *button, QWidget *field)
{
    auto *edit = static_cast<QLineEdit *>(field);
    edit->setFocus();
    pickCode(button, CodeTable::Packages, edit->text(), [edit](const QString &code) { edit->setText(code); });
}
constexpr Criterion cargoCriteria[] = {
    {"edtGSGoodsDesc", "GOOD_DESC_DISPLAYLABEL", "GOOD_DESC"},
    {"edtGSMarkNo", "MARKS_NOS_DISPLAYLABEL", "MARKS_NOS"},
    {.control = "edtPackType",
        .caption = "CAR_PKGTYPE_DISPLAYLABEL",
        .columns = "CAR_PKGTYPE",
        .button = "spdbtnPackTypeSearch",
        .press = pickPackage},
    {"cmbxGSContainerized", "CONTAINERIZED_DISPLAYLABEL", "CONTAINERIZED", Find::Code, "CONTAINERIZED"},
};

constexpr GridColumn terminalColumns[] = {
    {"TERMINAL_NAME", "TERMINAL_NAME_DISPLAYLABEL", 35},
    {"TERMINAL_EDI_ADDR", "TERMINAL_EDI_ADDR_DISPLAYLABEL", 25},
    {"TERMINAL_TEL", "TERMINAL_TEL_DISPLAYLABEL", 15},
    {"TERMINAL_PAGER", "TERMINAL_PAGER_DISPLAYLABEL", 15},
};
constexpr Criterion terminalCriteria[] = {
    {"edtTSTerminal", "TERMINAL_NAME_DISPLAYLABEL", "TERMINAL_NAME"},
    {"edtTSPhone", "TERMINAL_TEL_DISPLAYLABEL", "TERMINAL_TEL"},
    {"edtTSEDIAddr", "TERMINAL_EDI_ADDR_DISPLAYLABEL", "TERMINAL_EDI_ADDR"},
};

constexpr GridColumn containerColumns[] = {
    {"CNTNR_NO", "CNTNR_NO_DISPLAYLABEL", 25},
    {"CNTNR_TYPE", "CNTNR_TYPE_DISPLAYLABEL", 15, "CNTNR_TYPE"},
    {"SEAL_NO", "SEAL_NO_DISPLAYLABEL", 20},
    {"EMPTY", "EMPTY_DISPLAYLABEL", 15, "EMPTY"},
    {"REFRIGERATOR", "REFRIGERATOR_DISPLAYLABEL", 15, "REFRIGERATOR"},
};
constexpr Criterion containerCriteria[] = {
    {"edtNSContainer", "CNTNR_NO_DISPLAYLABEL", "CNTNR_NO"},
    {"edtNSSeal", "SEAL_NO_DISPLAYLABEL", "SEAL_NO"},
    {"cmbxNSContainerType", "CNTNR_TYPE_DISPLAYLABEL", "CNTNR_TYPE", Find::Code, "CNTNR_TYPE"},
    {"cmbxNSRefrigerator", "REFRIGERATOR_DISPLAYLABEL", "REFRIGERATOR", Find::Code, "REFRIGERATOR"},
    {"cmbxNSEmpty", "EMPTY_DISPLAYLABEL", "EMPTY", Find::Code, "EMPTY"},
    {"cmbxNSAdvOpt", "CAP_USE", unusedContainers, Find::Condition, "UNUSED"},
};

constexpr GridColumn forwarderColumns[] = {
    {"FWDR_ID", "FWDR_ID_DISPLAYLABEL", 30},
    {"FWDR_NAME", "FWDR_NAME_DISPLAYLABEL", 35},
    {"FWDR_BRNO", "FWDR_BRNO_DISPLAYLABEL", 15},
    {"FWDR_TEL", "FWDR_TEL_DISPLAYLABEL", 15},
};
constexpr Criterion forwarderCriteria[] = {
    {"edtFSFwdrID", "FWDR_ID_DISPLAYLABEL", "FWDR_ID"},
    {"edtFSFwdrName", "FWDR_NAME_DISPLAYLABEL", "FWDR_NAME"},
    {"cmbxFSAdvOpt", "CAP_USE", unusedForwarders, Find::Condition, "UNUSED"},
};

// clang-format off
constexpr ListSpec lists[] = {
    {.name = "Master", .grid = "wgMSearch", .find = "btbtnMSSearch", .reset = "btBtnMSReset",
        .section = Master, .depth = 0, .level = 0, .table = "M_MASTER", .actions = "Master", .count = "CAP_MASTER_COUNT",
        .hint = "HINT_NO_BILLS", .columns = billColumns, .criteria = billCriteria, .joins = billJoins, .shared = true, .commands = billCommands},
    {.name = "Consignment", .grid = "wdbgrdCNSearch", .find = "btbtnCSSearch", .reset = "btBtnCNReset",
        .section = Master, .depth = 2, .level = 1, .table = "M_CNSGNT", .actions = "Consignment", .count = "CAP_CNSGNT_COUNT",
        .hint = "HINT_NO_CONSIGNMENTS", .columns = consignmentColumns, .criteria = consignmentCriteria, .shared = true},
    {.name = "Cargo", .grid = "wdbgrdSCargo", .find = "btbtnGSSearch", .reset = "btBtnCargoReset",
        .section = Master, .depth = 4, .level = 2, .table = "M_CARGO", .actions = "Cargo", .count = "CAP_CARGO_COUNT",
        .hint = "HINT_NO_CARGO", .columns = cargoColumns, .criteria = cargoCriteria, .shared = true},
    {.name = "Terminal Operator", .grid = "wdbgridTOSearch", .find = "btbtnTSSearch", .reset = "btBtnTSReset",
        .section = TerminalOperator, .depth = 0, .level = -1, .entries = EntryList::TerminalOperators, .table = "M_TRMNL",
        .actions = "Terminal", .count = "CAP_TERMINAL_COUNT", .hint = "HINT_NO_TERMINALS", .columns = terminalColumns, .criteria = terminalCriteria},
    {.name = "Container", .grid = "wgrdCntnrSearch", .find = "btbtnNSSearch", .reset = "btBtnNSReset",
        .section = Containers, .depth = 0, .level = -1, .entries = EntryList::Containers, .table = "M_CNTNR",
        .actions = "Container", .count = "CAP_CNTR_COUNT", .hint = "HINT_NO_CONTAINERS", .columns = containerColumns, .criteria = containerCriteria},
    {.name = "Forwarder", .grid = "wgrdFwdrSearch", .find = "btbtnFSSearch", .reset = "btBtnFSReset",
        .section = Forwarders, .depth = 0, .level = -1, .entries = EntryList::Forwarders, .table = "M_FWDR",
        .actions = "Forwarder", .count = "CAP_FWDR_COUNT", .hint = "HINT_NO_FORWARDERS", .columns = forwarderColumns, .criteria = forwarderCriteria},
};
// clang-format on

}

const std::span<const ListSpec> manifestLists = lists;
