// The lists that manifests and empty-container messages share.
#include "vexo/bills/billeditor.h"

#include <QLineEdit>

namespace {

// The five columns that are not spare have shares adding up to 90, those of cargo to 100, so
// shares need not make a full hundred. Each spare reference is followed by the forwarder of the
// same number; keep the pairs together.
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
// The third value may name several columns, separated by commas. All five are given, so that a
// search is not confined to the first reference or forwarder.
constexpr Criterion consignmentCriteria[] = {
    {"edtCSHse", "CAP_HOUSE_REF", "HSE_REF1,HSE_REF2,HSE_REF3,HSE_REF4,HSE_REF5"},
    {"edtCSFwdrID", "FWDR_ID_DISPLAYLABEL", "FWDR1,FWDR2,FWDR3,FWDR4,FWDR5"},
    {"edtCSConsignor", "CNOR_NAME_DISPLAYLABEL", "CNOR_NAME"},
    {"edtConsignee", "CNEE_NAME_DISPLAYLABEL", "CNEE_NAME"},
};

// A fourth value names the code list that supplies the words. BillEditor::codes() takes
// "CONTAINERIZED" from its own table and "PACKAGE" from codeList().
constexpr GridColumn cargoColumns[] = {
    {"CARGO_ID", "CARGO_ID_DISPLAYLABEL", 6},
    {"GOOD_DESC", "GOOD_DESC_DISPLAYLABEL", 34},
    {"CONTAINERIZED", "CONTAINERIZED_DISPLAYLABEL", 16, "CONTAINERIZED"},
    {"MARKS_NOS", "MARKS_NOS_DISPLAYLABEL", 26},
    {"CAR_PKGTYPE", "CAR_PKGTYPE_DISPLAYLABEL", 18, "PACKAGE"},
};
// The cast is unchecked, so this may serve only a criterion whose field is a line edit. The text
// typed so far is handed to the picker, and the chosen code replaces it.
void pickPackage(QAbstractButton *button, QWidget *field)
{
    auto *edit = static_cast<QLineEdit *>(field);
    edit->setFocus();
    pickCode(button, CodeTable::Packages, edit->text(), [edit](const QString &code) { edit->setText(code); });
}
// The package row names its members because it skips those for the kind of search and the code
// list, which keep their defaults.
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

constexpr GridColumn containerColumns[] = {
    {"CNTNR_NO", "CNTNR_NO_DISPLAYLABEL", 25},
    {"CNTNR_TYPE", "CNTNR_TYPE_DISPLAYLABEL", 15, "CNTNR_TYPE"},
    {"SEAL_NO", "SEAL_NO_DISPLAYLABEL", 20},
    {"EMPTY", "EMPTY_DISPLAYLABEL", 15, "EMPTY"},
    {"REFRIGERATOR", "REFRIGERATOR_DISPLAYLABEL", 15, "REFRIGERATOR"},
};
// The last row holds an SQL condition in place of column names, and its list has the single code
// "1". The condition leaves out null container numbers for a reason: one null in the subquery
// would keep NOT IN from ever being true, and no container would count as unused.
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
// This condition has five "?", one for each forwarder column of a consignment, where that for
// containers has one. The UMR must be bound as many times as the condition asks.
constexpr Criterion forwarderCriteria[] = {
    {"edtFSFwdrID", "FWDR_ID_DISPLAYLABEL", "FWDR_ID"},
    {"edtFSFwdrName", "FWDR_NAME_DISPLAYLABEL", "FWDR_NAME"},
    {"cmbxFSAdvOpt", "CAP_USE", unusedForwarders, Find::Condition, "UNUSED"},
};

}

// clang-format off
constinit const ListSpec consignmentList {.name = "Consignment", .grid = "wdbgrdCNSearch", .find = "btbtnCSSearch", .reset = "btBtnCNReset",
    .close = "spdbtnCSClose", .section = Master, .depth = 2, .table = "CNSGNT", .actions = "Consignment", .count = "CAP_CNSGNT_COUNT",
    .hint = "HINT_NO_CONSIGNMENTS", .columns = consignmentColumns, .criteria = consignmentCriteria, .shared = true};
// Depth 4 is the level that nodeText() names as the cargo folder, just as the consignments' list
// stands at depth 2; a change in the outline's levels concerns both places.
constinit const ListSpec cargoList {.name = "Cargo", .grid = "wdbgrdSCargo", .find = "btbtnGSSearch", .reset = "btBtnCargoReset",
    .close = "spdbtnGSClose", .section = Master, .depth = 4, .table = "CARGO", .actions = "Cargo", .count = "CAP_CARGO_COUNT",
    .hint = "HINT_NO_CARGO", .columns = cargoColumns, .criteria = cargoCriteria, .shared = true};
// Rows are added, opened and deleted through the entry dialogs, the same ones that openDialog()
// uses for a faulty container.
constinit const ListSpec containerList {.name = "Container", .grid = "wgrdCntnrSearch", .find = "btbtnNSSearch", .reset = "btBtnNSReset",
    .close = "spdbtnNSClose", .section = Containers, .depth = 0, .table = "CNTNR", .actions = "Container", .count = "CAP_CNTR_COUNT",
    .hint = "HINT_NO_CONTAINERS", .columns = containerColumns, .criteria = containerCriteria, .rows = entryRows<EntryList::Containers>};
// A const object is local to its file unless declared extern before, so the header's declaration
// is what lets other files use these lists. Being constinit, they are ready before any start-up
// code runs.
constinit const ListSpec forwarderList {.name = "Forwarder", .grid = "wgrdFwdrSearch", .find = "btbtnFSSearch", .reset = "btBtnFSReset",
    .close = "spdbtnFSClose", .section = Forwarders, .depth = 0, .table = "FWDR", .actions = "Forwarder", .count = "CAP_FWDR_COUNT",
    .hint = "HINT_NO_FORWARDERS", .columns = forwarderColumns, .criteria = forwarderCriteria, .rows = entryRows<EntryList::Forwarders>};
// clang-format on
