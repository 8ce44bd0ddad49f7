/*
 * Sets up the cargo manifest's window: how it is created and found again, its commands, its extra
 * sections and the jump to a place in its outline. A static WindowType ties the type EMCM01 to a
 * function that makes the window and keeps frmCargoManifest pointing to it. The sections for
 * stores depend on the header, so m_stores remembers the state the outline was built for and is
 * compared again after a record is saved. Clean-up after a deletion works in two steps, a look
 * before and a removal after.
 */
#include "vexo/manifest/vexo_main.h"
#include "commkit/captions.h"
#include "vexo/manifest/cargomanifest.h"
#include "vexo/outline/records.h"
#include "vexo/reports/covers.h"
#include "vexo/reports/vexo_RptSelect.h"
#include "vexo/window/msgopen.h"

#include <QAction>
#include <QMenu>
#include <QToolBar>
#include <QToolButton>

QPointer<TfrmCargoManifest> frmCargoManifest;

namespace {

const Texts texts("vexo_main.lng");
const WindowType window("EMCM01", [](const MessageKey &message, QWidget *parent) {
    frmCargoManifest = new TfrmCargoManifest(message.values.first().toString(), parent);
    // The pointer is cleared as soon as the window is left; by itself a QPointer would wait for
    // the object's destruction.
    QObject::connect(frmCargoManifest, &MessageWindow::left, [] { frmCargoManifest = nullptr; });
    return frmCargoManifest;
});

}

TfrmCargoManifest::TfrmCargoManifest(const QString &umr, QWidget *parent) : BillEditor(cargoManifest, {"EMCM01", {umr}}, parent)
{
    setObjectName("frmCargoManifest");
    command("tlbtnExport", "export", [this] { Export(); });
    command("tlbtnImport", "imported", [this] { Import(); });
    const Where queries = Where {{"UMR", umr}, {"DELETED", 0}}.raw("RID = (SELECT SID FROM M_CM WHERE UMR = ?)", {umr});
    // Takes the highest version and, among equals, the one received last. Without a query for this
    // manifest the command isn't created at all.
    if (const Row query = selectRows("M_GQUERY", queries, "VERSION DESC, RECEIVEDDT DESC").first(); query.exists())
        command("tlbtnViewGQ", "queried", [this, key = MessageKey::of("EMQU01", query)] { viewQuery(key); });

    auto *printed = new QMenu(this);
    for (const auto &[name, report] :
        {std::pair {"CargoManifest1", &SelectReport}, {"SupportingCover1", &CreateRptSDCover}, {"FaxCover1", &CreateRptFaxCover}})
        connect(
            named(name, printed->addAction(QString())), &QAction::triggered, this, [this, report = report] { print(report); });
    // Needs the print action to be on the toolbar already, as the result is used without a test.
    auto *button = qobject_cast<QToolButton *>(tlbrMain->widgetForAction(findChild<QAction *>("tlbtnPrint")));
    button->setMenu(printed);
    // A click on the button still runs its own action; the arrow beside it opens the menu.
    button->setPopupMode(QToolButton::MenuButtonPopup);

    applyCaptions(this);
    // Called from this constructor, where virtual calls already reach the overrides below. During
    // the construction of BillEditor they would not.
    start();
}

// Beside the manifest the query is there to be read. Whoever replies to it opens it from its list.
void TfrmCargoManifest::viewQuery(const MessageKey &query)
{
    // A query window that shows another manifest's query stays as it is if this query is found to
    // be open already.
    const MessageWindow *shown = openWindow(query.type);
    if (shown && shown->header().text("UMR") != umr() && IsMsgAlreadyOpen(query.type, query))
        return;
    MessageWindow *viewer = showMessage(query);
    if (!viewer)
        return;
    for (const char *reply : {"tlbtnReponse", "tlbtnManifest"})
        if (auto *action = viewer->findChild<QAction *>(reply)) {
            action->setEnabled(false);
            action->setToolTip(texts("HINT_REPLY"));
        }
    // The query goes when the manifest is left. With the viewer as receiver, the connection ends
    // by itself if the query is closed first.
    connect(this, &MessageWindow::left, viewer, &QWidget::close);
}

bool TfrmCargoManifest::isAmendment() const
{
    return aVexo_common->functionOf(header()) == 4;
}

Fields TfrmCargoManifest::statusColumns(const Row &stored, bool validating) const
{
    return {{"MSG_FUNC", aVexo_common->functionOf(stored)}, {"VALIDATING", validating}, {"DUPLICATE", false}};
}

// A new manifest becomes an amendment here, or the reverse, or a colleague who answers an advice has made it so.
void TfrmCargoManifest::headerChanged(const Row &changed)
{
    // Compares the incoming row with header(), so it has to run while header() still gives the
    // former function; afterwards both would agree and the amendments would not be renewed.
    if (const int function = aVexo_common->functionOf(changed); function != aVexo_common->functionOf(header()))
        TVexo_common::renewAmendments(changed, function);
}

// Stores are declared for some voyages only.
QList<ManifestEditor::FurtherSection> TfrmCargoManifest::furtherSections()
{
    // Remembered for nodeText(), which hides sections by it, and for recordSaved(), which notices
    // a difference from it.
    m_stores = storeSections(header());
    QList<FurtherSection> sections = BillEditor::furtherSections();
    if (m_stores.held)
        sections << FurtherSection {StoresHeld, "Dutiable Stores Held"};
    if (m_stores.loaded)
        sections << FurtherSection {StoresLoad, "Dutiable Stores Load"};
    return sections;
}

// What is no longer declared leaves the outline, but not while its page is still being left.
void TfrmCargoManifest::recordSaved()
{
    BillEditor::recordSaved();
    if (storeSections(header()) != m_stores)
        QMetaObject::invokeMethod(this, &TfrmCargoManifest::refresh, Qt::QueuedConnection);
}

QString TfrmCargoManifest::nodeText(const NodePath &node, const QString &caption) const
{
    if ((node.section() == StoresHeld && !m_stores.held) || (node.section() == StoresLoad && !m_stores.loaded))
        return {}; // this manifest has no such section
    return BillEditor::nodeText(node, caption);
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
        for (const Row row : selectRows(kind.table, message().where().raw(kind.condition, everyMark(kind.condition, umr()))))
            keys << row.text(kind.key);
        return keys;
    };
    // `before` is filled now, when the function is made, while `unused` is asked once more when it
    // runs.
    return [this, unused, before = QList {unused(kinds[0]), unused(kinds[1])}] {
        QStringList refused;
        // The position links a kind with its list in `before`, so a further kind needs an entry in
        // both and a higher limit here.
        for (int i = 0; i < 2; ++i) {
            const Kind &kind = kinds[i];
            QStringList keys = unused(kind);
            // If A was unused before and A and B are now, just B is removed: A may have been
            // entered for a bill to come.
            keys.removeIf([known = QSet(before[i].begin(), before[i].end())](const QString &key) { return known.contains(key); });
            if (keys.isEmpty())
                continue;
            const LogEntry entry {texts, kind.log, {keys.join(", "), umr()}};
            // A refusal is logged and concerns this kind alone; the loop goes on to the other, and
            // one message at the end names whatever was refused.
            if (message().header().toBool("TOTALLOCK") || isInUse(message(), outlineRow(message(), {kind.section}))) {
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
    // The cast rests on the function registered for EMCM01 above, which creates this class. A null
    // pointer stays null.
    return static_cast<TfrmCargoManifest *>(showMessage({"EMCM01", {umr}}));
}

void TfrmCargoManifest::LocateCMTreeItem(int masterId, int conId, int cargoId)
{
    // Ids of 0 or less mean that the place isn't given that deep: 3, 2, 0 leads to consignment 2
    // of master 3, and 0, 0, 0 to the section itself.
    NodePath wanted {Master};
    if (masterId > 0)
        wanted = conId <= 0 ? NodePath {Master, masterId}
            : cargoId <= 0  ? NodePath {Master, masterId, 0, conId}
                            : NodePath {Master, masterId, 0, conId, 0, cargoId};
    // Climbs to the nearest parent that the outline still has, for instance when the cargo of a
    // finding has been deleted since.
    while (wanted.depth() > 0 && !countRows("M_TREE", outlineRow(message(), wanted)))
        wanted = wanted.parent();
    goTo(wanted);
}
