/*
 * Lists the references of a message and the items of each query, and provides the page where the
 * carrier answers one item. The outline joins them: a node's caption is the reference or item
 * number, so childNamed leads from a list row to its node, and captionOf from a node back to the
 * rows. Questions are read with the header's SID, answers with the message's own key. Saving an
 * answer or removing references also resets the status of the message, in the same action.
 */
#include "vexo/bills/references.h"
#include "commkit/captions.h"
#include "vexo/outline/editor.h"
#include "vexo/outline/records.h"
#include "vexo_comm/questions.h"

#include <QVBoxLayout>

namespace {

constexpr GridColumn referenceColumns[] = {
    {.column = "REF_NO", .title = "REF_NO_DISPLAYLABEL", .share = 40},
    {.column = "RESPONSE_IND", .title = "RESPONSE_IND_DISPLAYLABEL", .share = 55, .list = "RESPONSE_IND"},
};
constexpr Criterion referenceCriteria[] = {
    {"edtRSRefNo", "REF_NO_DISPLAYLABEL", "REF_NO"},
    {"cmbxResponseInd", "RESPONSE_IND_DISPLAYLABEL", "RESPONSE_IND", Find::Code, "RESPONSE_IND"},
};
constexpr GridColumn itemColumns[] = {
    {.column = "QUERY_ITEMNO", .title = "QUERY_ITEMNO_DISPLAYLABEL", .share = 12},
    {.column = "REMARKS", .title = "REMARKS_DISPLAYLABEL", .share = 83},
};
constexpr Criterion itemCriteria[] = {
    {"edtQSQueryItem", "QUERY_ITEMNO_DISPLAYLABEL", "QUERY_ITEMNO", Find::Code},
    {"edtQSRemarks", "REMARKS_DISPLAYLABEL", "REMARKS"},
};

// clang-format off
constexpr FieldSpec questionFields[] = {
    {.control = "grpbxQuestion", .kind = FieldKind::Group},
    {.control = "dbmRemarks", .column = "REMARKS", .kind = FieldKind::Memo, .span = 12, .label = "lblQryRemarks", .rows = 6},
    {.control = "dbtxtMasterRef", .column = "MASTER_REF", .kind = FieldKind::Text, .span = 4, .label = "lblQryMasterRef"},
    {.control = "dbtxtHseRef1", .column = "HSE_REF1", .kind = FieldKind::Text, .span = 4, .label = "lblQryHseRef"},
    {.control = "dbtxtHseRef2", .column = "HSE_REF2", .kind = FieldKind::Text, .span = 4, .label = "lblQryHseRef2"},
    {.control = "dbtxtHseRef3", .column = "HSE_REF3", .kind = FieldKind::Text, .span = 4, .label = "lblQryHseRef3"},
    {.control = "dbtxtHseRef4", .column = "HSE_REF4", .kind = FieldKind::Text, .span = 4, .label = "lblQryHseRef4"},
    {.control = "dbtxtHseRef5", .column = "HSE_REF5", .kind = FieldKind::Text, .span = 4, .label = "lblQryHseRef5"},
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
    return selectRow(editor.message().table("TREE"), outlineRow(editor.message(), node)).text("CAPTION");
}

// The child whose caption names it: references and items are numbered in the outline by their order.
NodePath childNamed(const MessageWindow &editor, const NodePath &parent, const QString &caption)
{
    // A deeper node can carry the same caption. So the level right below the parent must be set
    // and the one after it must be -1. levelColumns is read up to two places past the parent's
    // depth, so the parent needs that much room below it.
    const int depth = parent.depth() + 1;
    const Row row = selectRow(editor.message().table("TREE"),
        outlineBranch(editor.message(), parent)
            .is("CAPTION", caption)
            .compare(levelColumns[depth], ">", 0)
            .is(levelColumns[depth + 1], -1));
    // An empty path says that nothing was found; callers test for it with depth() > 0.
    return row.exists() ? NodePath::of(row) : NodePath();
}

// Goes to the node that the key of a row names.
std::optional<QString> goTo(MessageWindow &editor, const QString &key)
{
    // Both lists open their rows through this function, so they may only be shown by a
    // ManifestEditor.
    auto &outline = static_cast<ManifestEditor &>(editor);
    if (const NodePath node = childNamed(editor, outline.node(), key); node.depth() > 0 && outline.goTo(node))
        outline.page()->focusFirst();
    return {};
}

// The customs service's own rows stay; only what the message answers goes.
bool removeReferences(MessageWindow &editor, const QStringList &references)
{
    const Texts &texts = editor.texts;
    const QString word = texts(references.size() == 1 ? "MSG_REF_DETAIL" : "MSG_REF_DETAILS");
    if (MessageDlgC(texts("MSG_DEL_REF", word, references.join(", ")), mtConfirmation, mbOKCancel) != mrOk)
        return false;
    const MessageKey &message = editor.message();
    // The references become a single argument: A and B are asked about as "A, B" and logged as
    // "A,B".
    const QVariantList arguments = QVariantList {references.join(",")} + editor.logArguments();
    return action({texts, "SYS_DEL_REF", arguments}, [&](Transaction &t) {
        for (const QString &reference : references) {
            if (const NodePath node = childNamed(editor, {ReferenceDetails}, reference); node.depth() > 0) {
                // Checked before any row of this reference is deleted. The throw also ends the
                // loop, so later references and resetStatus aren't reached.
                if (isInUse(message, outlineBranch(message, node)))
                    throw texts.error("MSG_CANT_DEL_REF", word);
                deleteData(message.table("TREE"), outlineBranch(message, node));
            }
            // These rows go even when the outline has no node for the reference.
            deleteData(message.table("QRYDTL"), message.where().is("QUERY_REF_NO", reference));
            deleteData(message.table("REF"), message.where().is("REF_NO", reference));
        }
        editor.resetStatus(t);
    });
}

Where itemsOfQuery(const MessageWindow &editor, const NodePath &node)
{
    // The service's own rows carry the header's SID as RID instead of the message's key. The node
    // has to be that of the query, not of an item, which is why load passes the parent.
    return {{"RID", editor.header().value("SID")}, {"QUERY_REF_NO", captionOf(editor, node)}};
}

}

// clang-format off
constinit const ListSpec referenceList {.name = "Reference Details", .grid = "wdbgrdReference", .find = "btbtnRSSearch", .reset = "btBtnRSReset",
    .close = "spdbtnRSClose", .section = ReferenceDetails, .depth = 0, .table = "REF", .actions = "RefDetail", .count = "CAP_REF_COUNT",
    .hint = "HINT_NO_REFERENCES", .columns = referenceColumns, .criteria = referenceCriteria,
    .rows = {.open = goTo, .remove = removeReferences}, .shared = true};
// There is no remove function, unlike in referenceList: items can be opened but not deleted here.
constinit const ListSpec queryItemList {.name = "GovQuery", .grid = "wdbgrdGovtQry", .find = "btbtnQSSearch", .reset = "btBtnGSReset",
    .close = "spdbtnQClose", .section = ReferenceDetails, .depth = 1, .table = "M_GQRMKS", .actions = "GovQuery", .count = "CAP_ITEM_COUNT",
    .hint = "HINT_NO_ITEMS", .columns = itemColumns, .criteria = itemCriteria,
    .rows = {.open = goTo}, .where = itemsOfQuery, .shared = true, .wrap = true};
// clang-format on

QueryItemPage::QueryItemPage(MessageWindow &editor) : EditorPage(editor, "GovQueryItem", "GovQueryItem")
{
    addSaveAndCancel();
    auto *sheet = new QWidget(this);
    m_question = new Form(sheet, m_item, questionFields);
    // Stays locked, because applyReadOnly switches only the answer.
    m_question->setReadOnly(true);
    m_answer = new Form(sheet, m_response, answerFields);
    // Both forms must exist by now, as they give the sheet its layout.
    static_cast<QVBoxLayout *>(sheet->layout())->addStretch();
    m_body->addWidget(sheet, 1);
    applyCaptions(this, editor.objectName());
    watch(m_response);
}

void QueryItemPage::load(const NodePath &node)
{
    const QString reference = captionOf(m_editor, node.parent()), item = captionOf(m_editor, node);
    const Where query = itemsOfQuery(m_editor, node.parent());
    // Where a query has several rows, the one received last counts, and among equal dates the
    // first in descending ICR. save hands it to questionOf.
    m_query = selectRows("M_GQUERY", query, "RECEIVEDDT DESC, ICR DESC").first();
    // toInt turns the caption "3" into 3, and one that isn't a number into 0.
    m_item.open("M_GQRMKS", Where(query).is("QUERY_ITEMNO", item.toInt()));
    m_response.open(m_editor.message().table("QRYDTL"),
        m_editor.message().where().is("QUERY_REF_NO", reference).is("QUERY_ITEMNO", item.toInt()));
    // Set both ways, because the page can be loaded again: a field hidden for one item has to come
    // back for the next.
    for (const FieldSpec &field : questionFields)
        if (field.kind == FieldKind::Text)
            m_question->setShown(field.control, !m_question->text(field.control).isEmpty());
}

bool QueryItemPage::save()
{
    // isChanged looks at the dataset, so what is still in the fields has to reach it first.
    m_answer->flush();
    if (!isChanged())
        return true;
    const QVariantList item {m_response.text("QUERY_REF_NO"), m_response.text("QUERY_ITEMNO")};
    const bool done = action({m_editor.texts, "SYS_SAV_GQ_RESPONSE", item + m_editor.logArguments()}, [this](Transaction &t) {
        // The question is stored beside the answer, in the same row and the same action.
        m_response.setText("QUESTION", questionOf(m_query, m_item));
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
    return m_editor.texts("ALERT_GOVQUERYITEM");
}

QWidget *QueryItemPage::focusField(const QString &control)
{
    // Only the answer form is searched: for a control it doesn't hold the result is null and the
    // focus stays where it is.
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
