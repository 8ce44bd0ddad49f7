#include "vexo/bills/references.h"
#include "commkit/captions.h"
#include "vexo/outline/editor.h"
#include "vexo/outline/records.h"

#include <QAction>
#include <QVBoxLayout>

namespace {

const Texts texts("vexo_main.lng");

constexpr GridColumn referenceColumns[] = {
    {.column = "REF_NO", .title = "REF_NO_DISPLAYLABEL", .share = 40},
    {.column = "RESPONSE_IND", .title = "RESPONSE_IND_DISPLAYLABEL", .share = 55, .list = "RESPONSE_IND"},
};
constexpr GridColumn itemColumns[] = {
    {.column = "QUERY_ITEMNO", .title = "QUERY_ITEMNO_DISPLAYLABEL", .share = 12},
    {.column = "REMARKS", .title = "REMARKS_DISPLAYLABEL", .share = 83},
};

// clang-format off
constexpr FieldSpec questionFields[] = {
    {.control = "grpbxQuestion", .kind = FieldKind::Group},
    {.control = "dbmRemarks", .column = "REMARKS", .kind = FieldKind::Memo, .span = 12, .label = "lblQryRemarks", .rows = 6},
    {.control = "dbtxtMasterRef", .column = "MASTER_REF", .kind = FieldKind::Text, .span = 4, .label = "lblQryMasterRef"},
    {.control = "dbtxtHseRef1", .column = "HSE_REF1", .kind = FieldKind::Text, .span = 4, .label = "lblQryHseRef"},
    {.control = "dbtxtPrevQueryRefNo", .column = "PREV_QUERY_REF_NO", .kind = FieldKind::Text, .span = 2, .label = "lblPrevQuery"},
    {.control = "dbtxtPrevQueryItemNo", .column = "PREV_ITEM_NO", .kind = FieldKind::Text, .span = 2, .label = "lblPrevItem"},
};
constexpr FieldSpec answerFields[] = {
    {.control = "grpbxAnswer", .kind = FieldKind::Group},
    {.control = "dbmQryResponse", .column = "RESPONSE", .kind = FieldKind::Memo, .span = 12, .maxLength = 700, .label = "lblResponse", .rows = 8},
};
// clang-format on

QString captionOf(const MessageWindow &editor, const NodePath &node)
{
    return selectRow("M_TREE", outlineRow(editor.message(), node)).text("CAPTION");
}

CodeList codesOf(const QString &list)
{
    return list != "RESPONSE_IND" ? CodeList()
                                  : CodeList {{"Q", texts("RESPONSE_INDGETTEXT_Q")}, {"M", texts("RESPONSE_INDGETTEXT_M")},
                                      {"O", texts("RESPONSE_INDGETTEXT_O")}};
}

// The child whose caption names it: references and items are numbered in the outline by their order.
NodePath childNamed(const MessageWindow &editor, const NodePath &parent, const QString &caption)
{
    const int depth = parent.depth() + 1;
    const Row row = selectRow("M_TREE",
        outlineBranch(editor.message(), parent)
            .is("CAPTION", caption)
            .compare(levelColumns[depth], ">", 0)
            .is(levelColumns[depth + 1], -1));
    return row.exists() ? NodePath::of(row) : NodePath();
}

// Goes from a list to the node of its current row, which the column names.
void openRow(ManifestEditor &editor, const DataSet &rows, const char *column)
{
    const NodePath node = rows.isEmpty() ? NodePath() : childNamed(editor, editor.node(), rows.text(column));
    if (node.depth() > 0)
        editor.moveTo(node);
}

}

ReferencesPage::ReferencesPage(MessageWindow &editor)
    : EditorPage(editor, "Reference Details", "RefDetail"), m_grid(new Grid(this))
{
    command(
        "Edit", "open", [this] { open(); }, Always);
    command("Delete", "delete", [this] { remove(); });
    m_grid->setObjectName("wdbgrdReference");
    m_grid->setEmptyText(texts("HINT_NO_REFERENCES"));
    m_grid->setRows(
        &m_rows, referenceColumns, [](const char *key) { return texts(key); }, codesOf);
    connect(m_grid, &Grid::opened, this, &ReferencesPage::open);
    connect(m_grid, &Grid::removeRequested, this, &ReferencesPage::remove);
    m_body->addWidget(m_grid, 1);
}

void ReferencesPage::load(const NodePath &)
{
    m_rows.open("M_REF", m_editor.message().where(), "REF_NO");
}

QString ReferencesPage::count() const
{
    return texts("CAP_REF_COUNT", QString::number(m_rows.recordCount()));
}

void ReferencesPage::open()
{
    openRow(editorOf(*this), m_rows, "REF_NO");
}

// The customs service's own rows stay; only what the manifest answers goes.
void ReferencesPage::remove()
{
    QStringList references;
    for (const int row : m_grid->selectedRows())
        references << m_rows.text("REF_NO", row);
    const QString word = texts(references.size() == 1 ? "MSG_REF_DETAIL" : "MSG_REF_DETAILS");
    if (references.isEmpty() || m_editor.isReadOnly()
        || MessageDlgC(texts("MSG_DEL_REF", word), mtConfirmation, mbOKCancel) != mrOk)
        return;
    const MessageKey &message = m_editor.message();
    const bool done =
        action({texts, "SYS_DEL_REF", QVariantList {references.join(",")} + m_editor.logArguments()}, [&](Transaction &t) {
            for (const QString &reference : references) {
                if (const NodePath node = childNamed(m_editor, {ReferenceDetails}, reference); node.depth() > 0) {
                    if (countRows("M_TREE", outlineBranch(message, node).isNot("LOCK_USR", "")))
                        throw texts.error("MSG_CANT_DEL_REF", word);
                    deleteData("M_TREE", outlineBranch(message, node));
                }
                deleteData("M_QRYDTL", message.where().is("QUERY_REF_NO", reference));
                deleteData("M_REF", message.where().is("REF_NO", reference));
            }
            m_editor.resetStatus(t);
        });
    if (done) {
        m_editor.statusChanged();
        m_editor.reload();
    }
}

QueryPage::QueryPage(MessageWindow &editor) : EditorPage(editor, "GovQuery", "GovQuery"), m_grid(new Grid(this))
{
    command("Edit", "open", [this] { open(); });
    m_grid->setObjectName("wdbgrdGovtQry");
    m_grid->setRows(&m_rows, itemColumns, [](const char *key) { return texts(key); });
    m_grid->setWordWrap(true);
    connect(m_grid, &Grid::opened, this, &QueryPage::open);
    m_body->addWidget(m_grid, 1);
}

void QueryPage::load(const NodePath &node)
{
    m_rows.open("M_GQRMKS", {{"QUERY_REF_NO", captionOf(m_editor, node)}}, "QUERY_ITEMNO");
    m_grid->resizeRowsToContents();
}

void QueryPage::open()
{
    openRow(editorOf(*this), m_rows, "QUERY_ITEMNO");
}

QueryItemPage::QueryItemPage(MessageWindow &editor) : EditorPage(editor, "GovQueryItem", "GovQueryItem")
{
    command("Save", "save", [this] { save(); })->setShortcut(QKeySequence::Save);
    command("Cancel", "undo", [this] { cancel(); });
    auto *sheet = new QWidget(this);
    m_question = new Form(sheet, m_item, questionFields);
    m_question->setReadOnly(true);
    m_answer = new Form(sheet, m_response, answerFields);
    static_cast<QVBoxLayout *>(sheet->layout())->addStretch();
    m_body->addWidget(sheet, 1);
    applyCaptions(this, editor.objectName());
}

void QueryItemPage::load(const NodePath &node)
{
    const QString reference = captionOf(m_editor, node.parent()), item = captionOf(m_editor, node);
    m_item.open("M_GQRMKS", {{"QUERY_REF_NO", reference}, {"QUERY_ITEMNO", item.toInt()}});
    m_response.open("M_QRYDTL", m_editor.message().where().is("QUERY_REF_NO", reference).is("QUERY_ITEMNO", item.toInt()));
}

bool QueryItemPage::save()
{
    m_answer->flush();
    const QVariantList item {m_response.text("QUERY_REF_NO"), m_response.text("QUERY_ITEMNO")};
    const bool done = action({texts, "SYS_SAV_GQ_RESPONSE", item + m_editor.logArguments()}, [this](Transaction &t) {
        m_response.updateBatch();
        m_editor.resetStatus(t);
    });
    if (done)
        m_editor.recordSaved();
    return done;
}

void QueryItemPage::cancel()
{
    m_response.cancelBatch();
}

QString QueryItemPage::alert() const
{
    return texts("ALERT_GOVQUERYITEM");
}

QWidget *QueryItemPage::focusField(const QString &control)
{
    m_answer->markFinding(control);
    QWidget *field = m_answer->control(control);
    if (field)
        field->setFocus();
    return field;
}

void QueryItemPage::applyReadOnly(bool readOnly)
{
    m_answer->setReadOnly(readOnly);
}
