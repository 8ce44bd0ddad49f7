// The deletion of bills: the voyage of a manifest sent before, and the references of the bills that customs is to delete.
#include "vexo/editors/deltaheader.h"
#include "vexo/window/msgopen.h"

namespace {

const Texts texts("vexo_delBL.lng");

// clang-format off
constexpr FieldSpec billFields[] = {
    {.control = "grpbxDeletionBL", .kind = FieldKind::Group},
    {.control = "edtMasterRef", .span = 12, .maxLength = 30, .label = "lblMasterRef"},
    {.control = "lstbxDeletionBL", .kind = FieldKind::Grid, .span = 12, .rows = 9},
};
constexpr auto fields = join(deltaHeaderFields, billFields);
constexpr GridColumn billColumns[] = {{.column = "MASTER_REF", .title = "CAP_BILL_LIST", .fixed = true}};
constexpr DetailSpec bills[] = {
    {.grid = "lstbxDeletionBL", .table = "MASTER", .columns = billColumns, .entry = "edtMasterRef", .buttons = "btbtnAddBL,btbtnDeleteBL,btbtnDeleteAllBL"},
};
// clang-format on

// Else who types a ship's number over would write its name, which the paper has too, into the list of bills.
void keepPlaces(RecordPage &page)
{
    page.form().keepPlaces();
}

void arrange(RecordPage &page)
{
    pages::nameVoyage(page);
    page.form().setCaption("edtMasterRef", texts("CAP_MASTER_REF", documentName(page.facts().header.text("TXPRT_MODE"))));
}

// The list is stored as a whole, numbered by its order. Columns that it doesn't show stay with their references.
void save(RecordPage &page, Transaction &t)
{
    pages::dropEstimate(page, t);
    const MessageKey &message = page.editor().message();
    DataSet &list = *page.form().grid("lstbxDeletionBL")->rows();
    const QHash<QString, QVariant> same {{"ID", message.values.first()}, {"AMEND_IND", "D"}};
    const QStringList columns = list.table()->names();
    QList<QVariantList> rows;
    for (int row = 0; row < list.recordCount(); ++row) {
        QVariantList values;
        for (const QString &column : columns)
            values << (column == "MASTER_ID" ? row + 1 : same.value(column, list.value(column, row)));
        rows << values;
    }
    deleteData("DELTA_MASTER", message.where());
    insertRows("DELTA_MASTER", columns, rows);
}

const RecordSpec page {.name = "DeletionBL",
    .form = "frmDeletionBL",
    .alert = "ALERT_DL",
    .log = "LOG_SAVE_DL",
    .fields = fields,
    .rules = deltaHeaderRules,
    .details = bills,
    .made = keepPlaces,
    .loaded = loadDeltaHeader,
    .arrange = arrange,
    .saving = save,
    .button = showSender};
const WindowType window("EMDL01", texts, page);

}
