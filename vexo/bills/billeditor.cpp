/*
 * Supplies what a manifest editor needs when its message holds bills: header labels, captions for
 * the outline, words for codes, and the way from a faulty field to the control that edits it. The
 * constructor creates labels by object name, and showHeader() later fills them by the same names.
 * Texts that name the document take the transport mode from the stored header and go through
 * documentName(). furtherSections() counts the references and leaves the answer in a member, on
 * which nodeText() relies.
 */
#include "vexo/bills/billeditor.h"
#include "platform/ui/reveal.h"
#include "vexo/bills/references.h"
#include "vexo/outline/listpage.h"
#include "vexo_comm/codes.h"

#include <QAction>
#include <QHBoxLayout>
#include <QLabel>
#include <QTimer>

namespace {

const Texts texts("vexo_main.lng");

// Codes that a column holds and no table lists.
struct Word
{
    // The list's name as columns give it, the value as stored, and the key of its text in the
    // language file.
    const char *list, *code, *key;
};
// Rows of one list come out in the order they stand here. A list named here is never looked up by
// codeList(), so it must have all its codes in this table.
constexpr Word codeWords[] = {
    {"CONSOLIDATION", "True", "CAP_CONSOLIDATED"},
    {"CONSOLIDATION", "False", "CAP_NON_CONSOLIDATED"},
    {"PART_SHIPMENT", "True", "CAP_PART"},
    {"PART_SHIPMENT", "False", "CAP_NON_PART"},
    {"CONTAINERIZED", "True", "CONTAINERIZEDGETTEXT_TRUE"},
    {"CONTAINERIZED", "False", "CONTAINERIZEDGETTEXT_FALSE"},
    {"CNTNR_TYPE", "1", "CNTNR_TYPE_1"},
    {"CNTNR_TYPE", "2", "CNTNR_TYPE_2"},
    {"CNTNR_TYPE", "3", "CNTNR_TYPE_3"},
    {"CNTNR_TYPE", "4", "CNTNR_TYPE_4"},
    {"EMPTY", "True", "EMPTY_TRUE"},
    {"EMPTY", "False", "EMPTY_FALSE"},
    {"REFRIGERATOR", "True", "REFRIGERATOR_TRUE"},
    {"REFRIGERATOR", "False", "REFRIGERATOR_FALSE"},
    {"UNUSED", "1", "CAP_UNUSED"},
    {"RESPONSE_IND", "Q", "RESPONSE_INDGETTEXT_Q"},
    {"RESPONSE_IND", "M", "RESPONSE_INDGETTEXT_M"},
    {"RESPONSE_IND", "O", "RESPONSE_INDGETTEXT_O"},
    {"AMEND_IND", "I", "CAP_AMENDIND_I"},
    {"AMEND_IND", "A", "CAP_AMENDIND_A"},
    {"AMEND_IND", "D", "CAP_AMENDIND_D"},
};

// Sections and folders are named by their place: their stored captions are in the language of whoever made the manifest.
constexpr const char *sectionNames[] = {"", "TREE_CAP_GENERAL", "TREE_CAP_MASTER", "TREE_CAP_TERMINAL", "TREE_CAP_DSH",
    "TREE_CAP_DSL", "TREE_CAP_CNTR", "TREE_CAP_FWDR", "TREE_CAP_REF", "TREE_CAP_DECL"};

}

CodeList billCodes(const QString &list)
{
    CodeList codes;
    for (const Word &word : codeWords)
        if (list == QLatin1String(word.list))
            codes << CodeItem {word.code, texts(word.key)};
    // These three share one kind of table: "GW" is asked for as "MeasureCode:GW", while a name
    // such as "PACKAGE" goes to codeList() unchanged.
    const bool units = list == "BW" || list == "GW" || list == "GV"; // of a consignment's weight, of gross weight, of volume
    if (codes.isEmpty())
        codes = codeList(units ? "MeasureCode:" + list : list);
    if (list == "PACKAGE")
        for (CodeItem &package : codes)
            if (package.code == "9G" || package.code == "NF") // neither says what it is
                package.text = texts("9G_NG_DESC");
    return codes;
}

// Chooses among four text keys by mode; the first and the last are the same, so two of the choices
// share the bill of lading's name.
QString documentName(const QString &transportMode, bool house)
{
    if (house)
        return texts(
            byVehicle(transportMode, "CAP_HOUSE_BL", "CAP_HOUSE_CARGO_RECEIPT", "CAP_HOUSE_AIR_WAYBILL", "CAP_HOUSE_BL"));
    return texts(byVehicle(transportMode, "CAP_BL", "CAP_CARGO_RECEIPT", "CAP_AIR_WAYBILL", "CAP_BL"));
}

BillEditor::BillEditor(const EditorSpec &spec, const MessageKey &message, QWidget *parent) : ManifestEditor(spec, message, parent)
{
    auto *line = new QHBoxLayout(pnlGeneral);
    line->setContentsMargins(2, 0, 2, 2);
    // Each pair is the caption's object name and the value's. showHeader() finds the values by
    // these names and does not test for null, so a value label renamed here must be renamed there
    // too.
    for (const auto &[label, text] : {std::pair {"lblFrom", "dbtxtCRName"}, {"lblUMR", "dbtxtUMR"}, {"lblFunction", "lblMsgFunc"},
             {"lblSubmitTo", "lblFStatement"}}) {
        auto *caption = new QLabel(pnlGeneral);
        caption->setObjectName(label);
        auto *value = new QLabel(pnlGeneral);
        value->setObjectName(text);
        value->setTextInteractionFlags(Qt::TextSelectableByMouse);
        QFont bold = value->font();
        bold.setBold(true);
        value->setFont(bold);
        line->addWidget(caption);
        line->addWidget(value);
        line->addSpacing(20);
    }
    auto *last = findChild<QLabel *>("lblFStatement"); // in a large font it takes two lines rather than a wider window
    last->setWordWrap(true);
    // The other labels keep stretch 0, so spare width goes to the statement, which needs it most.
    line->setStretchFactor(last, 1);
    tlbtnOptional = command("tlbtnOptional", "fields", [this] { showOptionalFields(tlbtnOptional->isChecked()); });
    tlbtnOptional->setCheckable(true);
    tlbtnOptional->setChecked(aVexo_common->GetOptionalFld(message.type));
    m_last = tlbtnOptional;
}

// By now the button shows the new state. If the page can't be left, the button is put back, so
// that it still agrees with the stored setting. The setting is stored before reload(), so whatever
// reads it during the reload gets the new value.
void BillEditor::showOptionalFields(bool show)
{
    if (!leavePage())
        return tlbtnOptional->setChecked(!show);
    aVexo_common->SetOptionalFld(message().type, show);
    reload();
    // The focus widget is looked up when the event loop runs again, not now. With the editor as
    // context, the call is dropped if the editor is destroyed first.
    QTimer::singleShot(0, this, [this] { reveal(focusWidget()); }); // where it stands when the others have their places
}

QList<ManifestEditor::FurtherSection> BillEditor::furtherSections()
{
    // Kept for nodeText(), which gives the section no text while this is false. The count must
    // therefore be taken before the outline is named.
    m_hasReferences = countRows(message().table("REF"), message().where());
    return m_hasReferences ? QList<FurtherSection> {{ReferenceDetails, "Reference Details"}} : QList<FurtherSection>();
}

// Customs may have changed what they ask: nobody is to sign without having seen that.
void BillEditor::validated()
{
    // Only the references are read again; with another section open, the page stays as it is.
    if (node().section() == ReferenceDetails)
        reload();
}

void BillEditor::showHeader()
{
    const Row &stored = header();
    const auto show = [this](const char *name, const QString &text) { findChild<QLabel *>(name)->setText(text); };
    show("dbtxtCRName", stored.has("CR_NAME") ? stored.text("CR_NAME") : aVexo_common->GetCmpyName(stored.text("SID")));
    show("dbtxtUMR", stored.text("UMR"));
    // Either sign is enough: the editor's own state, or function "4" in the stored header.
    show("lblMsgFunc", texts(isAmendment() || stored.text("MSG_FUNC") == "4" ? "CAP_AMENDMENT" : "CAP_FRESH"));
    show("lblFStatement", aVexo_common->GetStatementText(stored.text("STATEMENT")));
    ManifestEditor::showHeader();
}

CodeList BillEditor::codes(const QString &list) const
{
    return billCodes(list);
}

// Some captions name the document, which depends on the mode of transport.
QString BillEditor::title(const char *key) const
{
    // "CAP_2ND_HOUSE_REF" is completed with the plain document name, but "HSE_REF2" with that of a
    // house document. The mode is read at each call, so a changed header shows in the next title
    // asked for.
    const QString name = key, mode = header().text("TXPRT_MODE");
    if (name == "CAP_MASTER_REF" || name == "CAP_HOUSE_REF" || (name.startsWith("CAP_") && name.endsWith("_HOUSE_REF")))
        return texts(name, documentName(mode));
    if (name.startsWith("HSE_REF"))
        return texts(name, documentName(mode, true));
    return texts(name);
}

// The order of the cases matters: special nodes come first, then whole sections, then entries by
// depth. Within Master, depth 2 is the consignments' folder, 3 a consignment, 4 the cargo folder
// and 5 an item.
QString BillEditor::nodeText(const NodePath &node, const QString &caption) const
{
    if (node.section() == ReferenceDetails && !m_hasReferences)
        return {};
    // Must precede the test for depth 0, which would give this section its fixed name whatever the
    // mode.
    if (node == NodePath {Master})
        return texts(byVehicle(
            header().text("TXPRT_MODE"), "TREE_CAP_MASTER", "TREE_CAP_RECEIPTS", "TREE_CAP_WAYBILLS", "TREE_CAP_MASTER"));
    if (node.depth() == 0)
        return node.section() < int(std::size(sectionNames)) ? texts(sectionNames[node.section()]) : caption;
    if (node.section() == ReferenceDetails && node.depth() == 2)
        return texts("TREE_CAP_ITEM") + " " + caption;
    if (node.section() != Master)
        return caption;
    if (node.depth() == 2)
        return texts("TREE_CAP_CNSGNT");
    // For node 3, "3" becomes "[3]", and " [3]" only loses its blank.
    if (node.depth() == 3) // stored with and without brackets
        return caption == QString::number(node.number()) ? "[" + caption + "]" : caption.trimmed();
    if (node.depth() == 4)
        return texts("TREE_CAP_CARGO");
    if (node.depth() == 5)
        return texts("TREE_CAP_ITEM") + " " + QString::number(node.number());
    // The opening bracket belongs to the suffix, so the non-consolidated ending can't match the
    // first pair. "X (Consolidated Shipment)" loses its last 23 characters and gets the translated
    // word after "X ".
    for (const auto &[suffix, key] : {std::pair {"(Consolidated Shipment)", "TREE_CAP_CONSOLIDATED"},
             {"(Non-Consolidated Shipment)", "TREE_CAP_NON_CONSOLIDATED"}})
        if (caption.endsWith(QLatin1String(suffix)))
            return caption.chopped(qsizetype(strlen(suffix))) + texts(key);
    return caption;
}

// An empty Fields and an empty optional differ: below the top level nothing is asked and creation
// goes on without preset fields, while a cancelled dialog returns no value at all.
std::optional<Fields> BillEditor::askNew(int level)
{
    if (level > 0)
        return Fields();
    const std::optional<NewBill> bill = askNewBill(dialogContext(), title("CAP_MASTER_REF"), header().text("TXPRT_MODE") == "4");
    if (!bill)
        return {};
    return Fields {{"MASTER_REF", bill->reference}, {"CONSOLIDATION", bill->consolidation}};
}

// The field lies in a dialog that its page opens, or in a row of the page.
void BillEditor::openDialog(const TNodePosData &position)
{
    // Does nothing if the page lacks the action or has it disabled, so a command that is not
    // available can't be forced from here.
    const auto command = [this](const char *name) {
        if (auto *action = page()->findChild<QAction *>(name); action && action->isEnabled())
            action->trigger();
    };
    const auto mark = [this](const QString &key) {
        if (auto *list = qobject_cast<ListPage *>(page()))
            list->goTo(key);
    };
    // The row is marked before the dialog opens. After saving, the key that editEntry() returns is
    // marked, not the old one, since the user may have changed it; this has to follow reload(),
    // which may replace the rows.
    const auto edit = [&](EntryList list) {
        DialogContext context = dialogContext();
        context.missing = "MSG_NO_DATA";
        mark(position.FieldName);
        if (const std::optional<QString> saved = editEntry(context, list, position.FieldName)) {
            reload();
            mark(*saved);
        }
    };
    // Here FieldName holds the row's key, not a column's name. A missing row is reported to the
    // user; a missing grid is passed over in silence.
    const auto select = [&](const char *key) {
        auto *grid = page()->findChild<Grid *>(position.Control);
        if (grid && grid->rows()->locate({key}, {position.FieldName}))
            grid->editCell(position.Column);
        else if (grid)
            MessageDlgC(texts("MSG_NO_DATA"), mtInformation);
    };
    switch (position.Action) {
    case FieldPlace::Page:
        return;
    case FieldPlace::Carrier:
        return command("actnGeneralEditCarrierInformation");
    case FieldPlace::Settings:
        return command("actnGeneralAdvanced");
    case FieldPlace::Consolidation:
        return command("actnMasterSelectAdvanced");
    case FieldPlace::Forwarder:
        return edit(EntryList::Forwarders);
    case FieldPlace::Container:
        return edit(EntryList::Containers);
    case FieldPlace::TerminalOperator:
        return edit(EntryList::TerminalOperators);
    case FieldPlace::Party:
        // Emitting the form's own signal runs the same handlers as its button would, so the
        // party's dialog needs no second way in.
        if (auto *consignment = qobject_cast<RecordPage *>(page()))
            emit consignment->form().buttonClicked(position.Control);
        return;
    case FieldPlace::Equipment:
        return select("EQPT_ID");
    case FieldPlace::Commodity:
        return select("DC_ID");
    case FieldPlace::Document:
        return select("SD_ID");
    case FieldPlace::Stores:
        return select("TYPE_CODE");
    }
}

EditorPage *makeQueryItemPage(MessageWindow &editor)
{
    return new QueryItemPage(editor);
}
