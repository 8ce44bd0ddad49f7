#include "vexo/manifest/vexo_main.h"
#include "commkit/captions.h"
#include "platform/ui/icons.h"
#include "vexo/bills/references.h"
#include "vexo/manifest/cargomanifest.h"
#include "vexo/manifest/declaration.h"
#include "vexo/outline/listpage.h"
#include "vexo/outline/records.h"
#include "vexo/reports/covers.h"
#include "vexo/reports/vexo_RptSelect.h"
#include "vexo/window/msgopen.h"

#include <QAction>
#include <QHBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QToolBar>
#include <QToolButton>

QPointer<TfrmCargoManifest> frmCargoManifest;

namespace {

const Texts texts("vexo_main.lng");
const WindowType window("EMCM01", [](const MessageKey &message, QWidget *parent) {
    frmCargoManifest = new TfrmCargoManifest(message.values.first().toString(), parent);
    QObject::connect(frmCargoManifest, &MessageWindow::left, [] { frmCargoManifest = nullptr; });
    return frmCargoManifest;
});

// Sections and folders are named by their place: their stored captions are in the language of whoever made the manifest.
constexpr const char *sectionNames[] = {"", "TREE_CAP_GENERAL", "TREE_CAP_MASTER", "TREE_CAP_TERMINAL", "TREE_CAP_DSH",
    "TREE_CAP_DSL", "TREE_CAP_CNTR", "TREE_CAP_FWDR", "TREE_CAP_REF", "TREE_CAP_DECL"};

}

TfrmCargoManifest::TfrmCargoManifest(const QString &umr, QWidget *parent)
    : ManifestEditor(cargoManifest, {"EMCM01", {umr}}, parent)
{
    setObjectName("frmCargoManifest");
    command("tlbtnExport", "export", [this] { Export(); });
    command("tlbtnImport", "imported", [this] { Import(); });

    auto *printed = new QMenu(this);
    for (const auto &[name, report] :
        {std::pair {"CargoManifest1", &SelectReport}, {"SupportingCover1", &CreateRptSDCover}, {"FaxCover1", &CreateRptFaxCover}})
        connect(
            named(name, printed->addAction(QString())), &QAction::triggered, this, [this, report = report] { print(report); });
    auto *button = qobject_cast<QToolButton *>(tlbrMain->widgetForAction(findChild<QAction *>("tlbtnPrint")));
    button->setMenu(printed);
    button->setPopupMode(QToolButton::MenuButtonPopup);

    auto *line = new QHBoxLayout(pnlGeneral);
    line->setContentsMargins(2, 0, 2, 2);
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
    line->addStretch();
    applyCaptions(this);
    setWindowTitle(texts("CAP_FORM", umr));
    readSections(selectRow("M_CM", message().where()));
    start();
    statusChanged();
}

void TfrmCargoManifest::showHeader(const Row &manifest)
{
    const auto show = [this](const char *name, const QString &text) { findChild<QLabel *>(name)->setText(text); };
    show("dbtxtCRName", manifest.text("CR_NAME"));
    show("dbtxtUMR", umr());
    show("lblMsgFunc", texts(isAmendment() ? "CAP_AMENDMENT" : "CAP_FRESH"));
    show("lblFStatement", aVexo_common->GetStatementText(manifest.text("STATEMENT")));
}

bool TfrmCargoManifest::isAmendment() const
{
    return aVexo_common->SetMsgFunction("EMCM01", umr()) == 4;
}

Fields TfrmCargoManifest::statusColumns(bool validating) const
{
    return {{"MSG_FUNC", aVexo_common->SetMsgFunction("EMCM01", umr())}, {"VALIDATING", validating}, {"DUPLICATE", false}};
}

// Stores are declared for some voyages only, references exist where the manifest answers something.
void TfrmCargoManifest::readSections(const Row &manifest)
{
    m_stores = storeSections(manifest);
    m_hasReferences = countRows("M_REF", message().where());
    const std::tuple<bool, Section, const char *> wanted[] = {{m_stores.held, StoresHeld, "Dutiable Stores Held"},
        {m_stores.loaded, StoresLoad, "Dutiable Stores Load"}, {m_hasReferences, ReferenceDetails, "Reference Details"}};
    for (const auto &[shown, section, caption] : wanted)
        if (shown && !countRows("M_TREE", outlineRow(message(), {section})))
            insertData("M_TREE", {{"UMR", umr()}, {"L0", section}, {"CAPTION", caption}, {"ICON", 5}});
}

void TfrmCargoManifest::statusChanged()
{
    const Row manifest = selectRow("M_CM", message().where());
    readSections(manifest);
    showHeader(manifest);
    MessageWindow::statusChanged();
}

QString TfrmCargoManifest::nodeText(const NodePath &node, const QString &caption) const
{
    if ((node.section() == StoresHeld && !m_stores.held) || (node.section() == StoresLoad && !m_stores.loaded)
        || (node.section() == ReferenceDetails && !m_hasReferences))
        return {}; // this manifest has no such section
    if (node.depth() == 0)
        return node.section() < int(std::size(sectionNames)) ? texts(sectionNames[node.section()]) : caption;
    if (node.section() == ReferenceDetails && node.depth() == 2)
        return texts("TREE_CAP_ITEM") + " " + caption;
    if (node.section() != Master)
        return caption;
    if (node.depth() == 2)
        return texts("TREE_CAP_CNSGNT");
    if (node.depth() == 4)
        return texts("TREE_CAP_CARGO");
    if (node.depth() == 5)
        return texts("TREE_CAP_ITEM") + " " + QString::number(node.number());
    for (const auto &[suffix, key] : {std::pair {"(Consolidated Shipment)", "TREE_CAP_CONSOLIDATED"},
             {"(Non-Consolidated Shipment)", "TREE_CAP_NON_CONSOLIDATED"}})
        if (caption.endsWith(QLatin1String(suffix)))
            return caption.chopped(qsizetype(strlen(suffix))) + texts(key);
    return caption;
}

CodeList TfrmCargoManifest::codes(const QString &list) const
{
    return manifestCodes(list);
}

// Some captions name the document, which depends on the mode of transport.
QString TfrmCargoManifest::title(const char *key) const
{
    const QString name = key, mode = header().text("TXPRT_MODE");
    if (name == "CAP_MASTER_REF" || name == "CAP_HOUSE_REF" || (name.startsWith("CAP_") && name.endsWith("_HOUSE_REF")))
        return texts(name, documentName(mode));
    if (name.startsWith("HSE_REF"))
        return texts(name, documentName(mode, true));
    return texts(name);
}

EditorPage *TfrmCargoManifest::makePage(const NodePath &node)
{
    const auto page = [this](const char *name, auto make) {
        EditorPage *made = findPage(name);
        return made ? made : make();
    };
    switch (node.section()) {
    case StoresHeld:
        return page("Dutiable Stores Held", [this]() -> EditorPage * { return new StoresPage(*this, StoresPage::Held); });
    case StoresLoad:
        return page("Dutiable Stores Load", [this]() -> EditorPage * { return new StoresPage(*this, StoresPage::Loaded); });
    case Declaration:
        return page("Declaration", [this]() -> EditorPage * { return new DeclarationPage(*this); });
    case ReferenceDetails:
        if (node.depth() == 0)
            return page("Reference Details", [this]() -> EditorPage * { return new ReferencesPage(*this); });
        if (node.depth() == 1)
            return page("GovQuery", [this]() -> EditorPage * { return new QueryPage(*this); });
        return page("GovQueryItem", [this]() -> EditorPage * { return new QueryItemPage(*this); });
    default:
        return nullptr;
    }
}

std::optional<Fields> TfrmCargoManifest::askNew(int level)
{
    if (level > 0)
        return Fields();
    const QString mode = header().text("TXPRT_MODE");
    const std::optional<NewBill> bill = askNewBill(dialogContext(), title("CAP_MASTER_REF"), mode == "4");
    if (!bill)
        return {};
    return Fields {{"MASTER_REF", bill->reference}, {"CONSOLIDATION", bill->consolidation}};
}

// Containers and forwarders that no bill names any more go too, unless somebody works on their list. What was entered for
// bills to come stays.
std::function<void()> TfrmCargoManifest::unusedRows()
{
    struct Kind
    {
        const char *table, *key, *condition, *log, *word;
        int section;
    };
    static constexpr Kind kinds[] = {
        {"M_FWDR", "FWDR_ID", unusedForwarders, "SYS_DEL_FWDR", "CAP_FORWARDERS", Forwarders},
        {"M_CNTNR", "CNTNR_NO", unusedContainers, "SYS_DEL_CNTR", "CAP_CONTAINERS", Containers},
    };
    const auto unused = [this](const Kind &kind) {
        QStringList keys;
        for (const Row row : selectRows(kind.table, message().where().raw(kind.condition)))
            keys << row.text(kind.key);
        return keys;
    };
    return [this, unused, before = QList {unused(kinds[0]), unused(kinds[1])}] {
        QStringList refused;
        for (int i = 0; i < 2; ++i) {
            const Kind &kind = kinds[i];
            QStringList keys = unused(kind);
            keys.removeIf([known = QSet(before[i].begin(), before[i].end())](const QString &key) { return known.contains(key); });
            if (keys.isEmpty())
                continue;
            const LogEntry entry {texts, kind.log, {keys.join(", "), umr()}};
            const Row list = selectRow("M_TREE", outlineRow(message(), {kind.section}));
            if (selectRow("M_CM", message().where()).toBool("TOTALLOCK")
                || aVexo_common->IsViewByOtherUsr(list.text("LOCK_USR"))) {
                refused << texts(kind.word);
                logAction(entry, false, texts.log("MSG_CANT_DEL_UNUSED", texts.log(kind.word)));
                continue;
            }
            action(entry, [&](Transaction &) {
                deleteData(kind.table, message().where().in(kind.key, QVariantList(keys.begin(), keys.end())));
            });
        }
        if (!refused.isEmpty())
            MessageDlgC(texts("MSG_CANT_DEL_UNUSED", refused.join(", ")), mtInformation);
    };
}

// ---- Going to places

TfrmCargoManifest *openCargoManifest(const QString &umr)
{
    return static_cast<TfrmCargoManifest *>(showMessage({"EMCM01", {umr}}));
}

void TfrmCargoManifest::LocateCMTreeItem(int masterId, int conId, int cargoId)
{
    NodePath wanted {Master};
    if (masterId > 0)
        wanted = conId <= 0 ? NodePath {Master, masterId}
            : cargoId <= 0  ? NodePath {Master, masterId, 0, conId}
                            : NodePath {Master, masterId, 0, conId, 0, cargoId};
    while (wanted.depth() > 0 && !countRows("M_TREE", outlineRow(message(), wanted)))
        wanted = wanted.parent();
    moveTo(wanted);
}

void TfrmCargoManifest::openContainer(const QString &number)
{
    if (moveTo({Containers}))
        if (auto *list = qobject_cast<ListPage *>(page()))
            list->open(number);
}

// The field lies in a dialog that its page opens.
void TfrmCargoManifest::openDialog(const TNodePosData &position)
{
    const DialogContext context = dialogContext();
    const auto edit = [&](EntryList list) {
        if (editEntry(context, list, position.FieldName))
            reload();
    };
    const auto command = [this](const char *name) {
        if (auto *action = page()->findChild<QAction *>(name); action && action->isEnabled())
            action->trigger();
    };
    const auto locate = [&](const char *grid, const char *number) {
        if (auto *rows = page()->findChild<Grid *>(grid))
            rows->rows()->locate({number}, {position.FieldName});
    };
    switch (position.Action) {
    case 1:
        return command("actnGeneralEditCarrierInformation");
    case 5:
        return command("actnGeneralAdvanced");
    case 11:
        return command("actnMasterSelectAdvanced");
    case 2:
        return edit(EntryList::Forwarders);
    case 3:
        return edit(EntryList::Containers);
    case 4:
        return edit(EntryList::TerminalOperators);
    case 21:
    case 22:
    case 23:
        if (auto *consignment = qobject_cast<RecordPage *>(page()))
            emit consignment->form().buttonClicked(position.Control);
        return;
    case 31:
        return locate("wdbgrdEQ", "EQPT_ID");
    case 32:
        return locate("wdbgrdDC", "DC_ID");
    case 33:
        return locate("wdbgrdSD", "SD_ID");
    default:
        return;
    }
}
