#include "vexo/manifest/cargomanifest.h"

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
constexpr JoinSpec billJoins[] = {
    {"LEFT JOIN M_CNSGNT ON M_CNSGNT.UMR = M_MASTER.UMR AND M_CNSGNT.MASTER_ID = M_MASTER.MASTER_ID",
        "M_CNSGNT.CON_ID, HSE_REF1, HSE_REF2, HSE_REF3, HSE_REF4, HSE_REF5"},
    {"LEFT JOIN M_SD ON M_SD.UMR = M_CNSGNT.UMR AND M_SD.MASTER_ID = M_CNSGNT.MASTER_ID AND M_SD.CON_ID = M_CNSGNT.CON_ID",
        "CARGO_ID, DOC_REF"},
};
constexpr CriterionSpec billCriteria[] = {
    {.control = "edtSMRef", .columns = "MASTER_REF", .label = "CAP_MASTER_REF"},
    {.control = "cmbxConsolidation", .columns = "CONSOLIDATION", .label = "CONSOLIDATION_DISPLAYLABEL", .items = "True,False"},
    {.control = "edtHouseRef", .columns = "HSE_REF1,HSE_REF2,HSE_REF3,HSE_REF4,HSE_REF5", .label = "CAP_HOUSE_REF", .join = 1},
    {.control = "edtLicRefNo", .columns = "DOC_REF", .label = "DOC_REF_DISPLAYLABEL", .join = 2},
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
constexpr CriterionSpec consignmentCriteria[] = {
    {.control = "edtCSHse", .columns = "HSE_REF1,HSE_REF2,HSE_REF3,HSE_REF4,HSE_REF5", .label = "CAP_HOUSE_REF"},
    {.control = "edtCSFwdrID", .columns = "FWDR1,FWDR2,FWDR3,FWDR4,FWDR5", .label = "FWDR_ID_DISPLAYLABEL"},
    {.control = "edtCSConsignor", .columns = "CNOR_NAME", .label = "CNOR_NAME_DISPLAYLABEL"},
    {.control = "edtConsignee", .columns = "CNEE_NAME", .label = "CNEE_NAME_DISPLAYLABEL"},
};

constexpr GridColumn cargoColumns[] = {
    {"CARGO_ID", "CARGO_ID_DISPLAYLABEL", 6},
    {"GOOD_DESC", "GOOD_DESC_DISPLAYLABEL", 34},
    {"CONTAINERIZED", "CONTAINERIZED_DISPLAYLABEL", 16, "CONTAINERIZED"},
    {"MARKS_NOS", "MARKS_NOS_DISPLAYLABEL", 26},
    {"CAR_PKGTYPE", "CAR_PKGTYPE_DISPLAYLABEL", 18, "PACKAGE"},
};
// clang-format off
constexpr CriterionSpec cargoCriteria[] = {
    {.control = "edtGSGoodsDesc", .columns = "GOOD_DESC", .label = "GOOD_DESC_DISPLAYLABEL"},
    {.control = "edtGSMarkNo", .columns = "MARKS_NOS", .label = "MARKS_NOS_DISPLAYLABEL"},
    {.control = "edtPackType", .columns = "CAR_PKGTYPE", .label = "CAR_PKGTYPE_DISPLAYLABEL", .button = "spdbtnPackTypeSearch", .codes = CodeTable::Packages},
    {.control = "cmbxGSContainerized", .columns = "CONTAINERIZED", .label = "CONTAINERIZED_DISPLAYLABEL", .items = "True,False"},
};
// clang-format on

constexpr GridColumn terminalColumns[] = {
    {"TERMINAL_NAME", "TERMINAL_NAME_DISPLAYLABEL", 35},
    {"TERMINAL_EDI_ADDR", "TERMINAL_EDI_ADDR_DISPLAYLABEL", 25},
    {"TERMINAL_TEL", "TERMINAL_TEL_DISPLAYLABEL", 15},
    {"TERMINAL_PAGER", "TERMINAL_PAGER_DISPLAYLABEL", 15},
};
constexpr CriterionSpec terminalCriteria[] = {
    {.control = "edtTSTerminal", .columns = "TERMINAL_NAME", .label = "TERMINAL_NAME_DISPLAYLABEL"},
    {.control = "edtTSPhone", .columns = "TERMINAL_TEL", .label = "TERMINAL_TEL_DISPLAYLABEL"},
    {.control = "edtTSEDIAddr", .columns = "TERMINAL_EDI_ADDR", .label = "TERMINAL_EDI_ADDR_DISPLAYLABEL"},
};

constexpr GridColumn containerColumns[] = {
    {"CNTNR_NO", "CNTNR_NO_DISPLAYLABEL", 25},
    {"CNTNR_TYPE", "CNTNR_TYPE_DISPLAYLABEL", 15, "CNTNR_TYPE"},
    {"SEAL_NO", "SEAL_NO_DISPLAYLABEL", 20},
    {"EMPTY", "EMPTY_DISPLAYLABEL", 15, "EMPTY"},
    {"REFRIGERATOR", "REFRIGERATOR_DISPLAYLABEL", 15, "REFRIGERATOR"},
};
constexpr CriterionSpec containerCriteria[] = {
    {.control = "edtNSContainer", .columns = "CNTNR_NO", .label = "CNTNR_NO_DISPLAYLABEL"},
    {.control = "edtNSSeal", .columns = "SEAL_NO", .label = "SEAL_NO_DISPLAYLABEL"},
    {.control = "cmbxNSContainerType", .columns = "CNTNR_TYPE", .label = "CNTNR_TYPE_DISPLAYLABEL", .items = "1,2,3,4"},
    {.control = "cmbxNSRefrigerator", .columns = "REFRIGERATOR", .label = "REFRIGERATOR_DISPLAYLABEL", .items = "True,False"},
    {.control = "cmbxNSEmpty", .columns = "EMPTY", .label = "EMPTY_DISPLAYLABEL", .items = "True,False"},
    {.control = "cmbxNSAdvOpt", .columns = "", .label = "CAP_USE", .condition = unusedContainers},
};

constexpr GridColumn forwarderColumns[] = {
    {"FWDR_ID", "FWDR_ID_DISPLAYLABEL", 30},
    {"FWDR_NAME", "FWDR_NAME_DISPLAYLABEL", 35},
    {"FWDR_BRNO", "FWDR_BRNO_DISPLAYLABEL", 15},
    {"FWDR_TEL", "FWDR_TEL_DISPLAYLABEL", 15},
};
constexpr CriterionSpec forwarderCriteria[] = {
    {.control = "edtFSFwdrID", .columns = "FWDR_ID", .label = "FWDR_ID_DISPLAYLABEL"},
    {.control = "edtFSFwdrName", .columns = "FWDR_NAME", .label = "FWDR_NAME_DISPLAYLABEL"},
    {.control = "cmbxFSAdvOpt", .columns = "", .label = "CAP_USE", .condition = unusedForwarders},
};

// clang-format off
constexpr ListSpec lists[] = {
    {.name = "Master", .grid = "wgMSearch", .find = "btbtnMSSearch", .reset = "btBtnMSReset",
        .section = Master, .depth = 0, .level = 0, .table = "M_MASTER", .actions = "Master", .count = "CAP_MASTER_COUNT",
        .hint = "HINT_NO_BILLS", .columns = billColumns, .criteria = billCriteria, .joins = billJoins, .shared = true},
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
