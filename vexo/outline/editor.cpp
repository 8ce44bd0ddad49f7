#include "vexo/outline/editor.h"
#include "commkit/locks.h"
#include "vexo/outline/listpage.h"
#include "vexo/outline/records.h"

#include <QAction>
#include <QEvent>
#include <QLabel>
#include <QMenu>
#include <QScopedValueRollback>
#include <QShortcut>
#include <QSplitter>
#include <QStackedWidget>
#include <QStatusBar>
#include <QToolBar>
#include <QToolButton>
#include <QVBoxLayout>

namespace {
const Texts words("vexo_editor.lng");
}

ManifestEditor::ManifestEditor(const EditorSpec &spec, const MessageKey &message, QWidget *parent)
    : MessageWindow(message, spec.texts, parent), m_spec(spec), m_table(message.table("TREE"))
{
    auto *centre = new QWidget(this);
    auto *rows = new QVBoxLayout(centre);
    rows->setContentsMargins(6, 6, 6, 0);
    pnlGeneral = new QWidget(centre);
    pnlGeneral->setObjectName("pnlGeneral");
    rows->addWidget(pnlGeneral);
    auto *splitter = new QSplitter(centre);
    splitter->setChildrenCollapsible(false);
    rows->addWidget(splitter, 1);
    setCentralWidget(centre);

    VSTree = new OutlineView(splitter);
    VSTree->setObjectName("VSTree");
    VSTree->setMinimumWidth(180);
    ntbkManifest = new QStackedWidget(splitter);
    ntbkManifest->setObjectName("ntbkManifest");
    m_unread = new QLabel(words("CAP_UNREAD"), ntbkManifest);
    m_unread->setAlignment(Qt::AlignCenter);
    ntbkManifest->addWidget(m_unread);
    splitter->setSizes({300, 1000});
    splitter->setStretchFactor(1, 1);

    auto *status = statusBar();
    m_nodeText = new QLabel(status);
    m_countText = new QLabel(status);
    status->addWidget(m_nodeText, 1);
    status->addPermanentWidget(m_countText);

    connect(VSTree, &OutlineView::moveAsked, this, &ManifestEditor::moveTo);
    connect(VSTree, &QTreeView::collapsed, this, &ManifestEditor::stayInSight, Qt::QueuedConnection);
    connect(new QShortcut(Qt::Key_F6, this), &QShortcut::activated, this, [this] {
        if (VSTree->hasFocus() && page())
            page()->focusFirst();
        else
            VSTree->setFocus();
    });
    restoreSize({1240, 720});
}

void ManifestEditor::joinColleagues()
{
    const QString users = message().header().text("LOCK_USR");
    aVexo_common->SetLockUsr(message());
    // An interrupted run leaves its user in the message's list, and then somewhere in the outline too.
    const bool interrupted = aVexo_common->HasLockUsr(users, aVexo_common->GetUsrID());
    for (const Row row : interrupted ? selectRows(m_table, message().where().isNot("LOCK_USR", "")) : Rows())
        if (aVexo_common->HasLockUsr(row.text("LOCK_USR"), aVexo_common->GetUsrID()))
            aVexo_common->ChangeLockUsr(m_table, outlineRow(message(), NodePath::of(row)), false);
}

void ManifestEditor::start()
{
    if (m_spec.sideBySide)
        joinColleagues();
    else
        join();
    m_outline = new OutlineModel(
        m_table, message().where(), [this](const NodePath &node, const QString &caption) { return nodeText(node, caption); },
        this);
    VSTree->setModel(m_outline);
    if (const QModelIndex first = m_outline->index(0, 0); first.isValid())
        enter(m_outline->path(first));
}

void ManifestEditor::restart()
{
    m_outline->refresh();
    if (const QModelIndex first = m_outline->index(0, 0); first.isValid())
        enter(m_outline->path(first));
}

EditorPage *ManifestEditor::page() const
{
    return qobject_cast<EditorPage *>(ntbkManifest->currentWidget());
}

EditorPage *ManifestEditor::findPage(const QString &name) const
{
    return ntbkManifest->findChild<EditorPage *>(name, Qt::FindDirectChildrenOnly);
}

// Each page is made when it is first shown.
EditorPage *ManifestEditor::pageFor(const NodePath &node)
{
    EditorPage *shown = nullptr;
    const auto look = [&](const auto &specs, const auto &make) {
        for (const auto &spec : specs)
            if (!shown && spec.section == node.section() && spec.depth == node.depth())
                if (shown = findPage(spec.name); !shown)
                    ntbkManifest->addWidget(shown = make(spec));
    };
    look(m_spec.records, [this](const RecordSpec &spec) { return new RecordPage(*this, spec); });
    look(m_spec.lists, [this](const ListSpec &spec) { return new ListPage(*this, spec); });
    look(m_spec.others, [this](const OtherPage &spec) { return spec.make(*this); });
    return shown;
}

// ---- Moving

bool ManifestEditor::moveTo(const NodePath &node)
{
    if (m_busy)
        return false;
    const QScopedValueRollback moving(m_busy, true);
    if (node == m_node)
        return true;
    return leavePage() && enter(node);
}

// The node being edited is never hidden in a closed branch.
void ManifestEditor::stayInSight()
{
    if (m_busy)
        return;
    QModelIndex closed;
    for (QModelIndex above = m_outline->find(m_node).parent(); above.isValid(); above = above.parent())
        if (!VSTree->isExpanded(above))
            closed = above;
    if (closed.isValid() && !moveTo(m_outline->path(closed)))
        VSTree->scrollTo(m_outline->find(m_node)); // opens the branch again
}

QString ManifestEditor::moveUser(const NodePath &from, const NodePath &to)
{
    QString users;
    if (!m_spec.sideBySide)
        return users;
    Transaction transaction;
    if (from.depth() >= 0)
        aVexo_common->ChangeLockUsr(m_table, outlineRow(message(), from), false);
    if (to.depth() >= 0)
        users = aVexo_common->ChangeLockUsr(m_table, outlineRow(message(), to), true);
    transaction.commit();
    return users;
}

bool ManifestEditor::enter(const NodePath &node)
{
    const char *refusal = nullptr;
    try {
        // Under the lock, so that nobody deletes the node meanwhile; it is free again before a box waits for the user.
        const Lock lock = Lock::take(messageType(message().type).lock + message().values.first().toString());
        if (!lock)
            refusal = "MSG_SYS_BUSY1";
        else if (!countRows(m_table, outlineRow(message(), node)))
            refusal = "MSG_RECORD_DELETED";
        else
            m_users = moveUser(m_node, node);
        if (lock && refusal)
            m_outline->refresh();
    } catch (const Error &error) {
        MessageDlgC(error.text(), mtError);
        return false;
    }
    if (refusal) {
        MessageDlgC(texts(refusal), mtWarning);
        return false;
    }
    if (EditorPage *left = page())
        left->leave();
    const NodePath before = std::exchange(m_node, node);
    return loadPage(before);
}

// Colleagues may have added the node since its branch was read.
QModelIndex ManifestEditor::findNode(const NodePath &node)
{
    if (!m_outline->find(node).isValid())
        m_outline->refresh();
    return m_outline->find(node);
}

// What can't be read isn't shown: an older record in its place would be taken for it.
bool ManifestEditor::loadPage(const NodePath &before)
{
    QString failure;
    try {
        for (const NodePath &changed : {before, m_node})
            if (changed.depth() >= 0)
                m_outline->refreshNode(changed);
        VSTree->show(findNode(m_node));
        m_header = message().header();
        EditorPage *shown = pageFor(m_node);
        if (!shown)
            throw texts.error("MSG_NO_DATA");
        const QString first = aVexo_common->GetLockUsr(m_spec.sideBySide ? m_users : m_header.text("LOCK_USR"));
        const bool taken = !first.isEmpty() && !sameText(first, aVexo_common->GetUsrID());
        m_readOnly = m_spec.sideBySide ? taken && !shown->isShared() : m_reading;
        shown->load(m_node);
        m_readOnly |= shown->isClosed();
        ntbkManifest->setCurrentWidget(shown);
        shown->focusField({});
        shown->setReadOnly(m_readOnly, whyReadOnly(first));
        showStatus();
    } catch (const Error &error) {
        failure = error.text();
    }
    if (failure.isEmpty())
        return true;
    m_readOnly = true;
    ntbkManifest->setCurrentWidget(m_unread);
    MessageDlgC(failure, mtWarning);
    return false;
}

void ManifestEditor::showStatus()
{
    m_nodeText->setText(m_outline->find(m_node).data().toString());
    const QString count = page() ? page()->count() : QString();
    if (!m_readOnly)
        m_countText->setText(count);
    else
        m_countText->setText(count.isEmpty() ? texts("CAP_READONLY") : texts("CAP_READONLY_BRACELET", count));
}

void ManifestEditor::recordSaved()
{
    m_outline->refreshNode(m_node);
    showStatus();
    MessageWindow::recordSaved();
}

void ManifestEditor::reload()
{
    m_outline->refresh();
    NodePath node = m_node; // or what is left above it
    while (node.depth() > 0 && !m_outline->find(node).isValid())
        node = node.parent();
    if (const QModelIndex first = m_outline->index(0, 0); first.isValid() && !m_outline->find(node).isValid())
        node = m_outline->path(first); // its whole section is gone
    if (node != m_node) {
        enter(node);
        return;
    }
    m_users = moveUser({}, m_node); // whoever was first may have left
    loadPage();
}

// Whoever had the node first may have left it since.
void ManifestEditor::lookAgain()
{
    if (m_readOnly && !m_reading && page() && !page()->isClosed()
        && sameText(aVexo_common->GetLockUsr(moveUser({}, m_node)), aVexo_common->GetUsrID()))
        refresh();
}

void ManifestEditor::changeEvent(QEvent *event)
{
    QMainWindow::changeEvent(event);
    if (event->type() == QEvent::ActivationChange && isActiveWindow() && m_readOnly)
        QMetaObject::invokeMethod(this, &ManifestEditor::lookAgain, Qt::QueuedConnection);
}

// ---- Records

int ManifestEditor::levelOf(const char *table) const
{
    const auto own = std::find_if(
        m_spec.levels.begin(), m_spec.levels.end(), [&](const LevelSpec &level) { return qstrcmp(level.table, table) == 0; });
    return own == m_spec.levels.end() ? -1 : int(own - m_spec.levels.begin());
}

void ManifestEditor::addCommands(RecordPage &page)
{
    const int own = levelOf(page.spec().table);
    if (own < 0)
        return;
    // What can be added from here: one inside this record, another like it, or one like those around it.
    auto *menu = new QMenu(&page);
    for (int level = qMin(own + 1, int(m_spec.levels.size()) - 1); level >= 0; --level)
        menu->addAction(texts(m_spec.levels[size_t(level)].record), this, [=, this] { addRecord(level); });
    QAction *add = page.command("Add", "new", {}, m_reading ? EditorPage::WhenEditable : EditorPage::Always);
    add->setMenu(menu);
    add->setShortcut(QKeySequence::New);
    auto *button = static_cast<QToolButton *>(page.bar().widgetForAction(add));
    button->setPopupMode(QToolButton::InstantPopup);
    connect(add, &QAction::triggered, menu, [menu, button] {
        menu->popup(button->mapToGlobal(QPoint(0, button->height())));
        menu->setActiveAction(menu->actions().constFirst());
    });
    page.command("Delete", "delete", [this] { deleteRecord(); });
}

void ManifestEditor::storeCaption(const RecordPage &page)
{
    if (*page.spec().table)
        updateCaption(m_spec, message(), int(page.numbers().size()) - 1, page.numbers());
}

bool ManifestEditor::addRecord(int level)
{
    const QVariantList above = m_node.records().mid(0, level);
    if (m_busy || above.size() < level || !leavePage())
        return false;
    const std::optional<Fields> fields = askNew(level);
    if (!fields)
        return false;
    const QString key = QStringLiteral("SYS_INSERT_") + m_spec.levels[size_t(level)].table;
    LogEntry entry {texts, key, logArguments(above + QVariantList {0})};
    NodePath node;
    const bool done = action(entry, [&](Transaction &t) {
        node = insertRecord(m_spec, message(), level, above, *fields);
        entry.arguments = logArguments(node.records());
        resetStatus(t);
    });
    if (!done)
        return false;
    statusChanged();
    m_outline->refresh();
    if (!moveTo(node))
        return false;
    page()->focusFirst();
    return true;
}

int ManifestEditor::askDeletion(int level, QList<int> &numbers, bool shown)
{
    const QString question = QStringLiteral("MSG_ADVDEL_") + m_spec.levels[size_t(level)].table;
    return AdvDeleteDlg(shown ? texts(question + "2") : texts(question + "1", QString::number(numbers.size())));
}

bool ManifestEditor::deleteRecord()
{
    const QVariantList numbers = m_node.records();
    const int level = int(numbers.size()) - 1;
    const QString suffix = m_spec.levels[size_t(level)].table;
    QList<int> own {numbers.last().toInt()};
    const int answer = askDeletion(level, own, true);
    if (!answer)
        return false;
    aVexo_common->ReleaseAbandonedLocks(message());
    // Whoever else stands on the record or below it would lose what he is typing.
    for (const Row row : selectRows(m_table, outlineBranch(message(), m_node).isNot("LOCK_USR", "")))
        if (aVexo_common->IsViewByOtherUsr(row.text("LOCK_USR"))) {
            const bool here = NodePath::of(row) == m_node;
            MessageDlgC(texts("MSG_CANT_DEL_" + suffix + (here ? "4" : "3")), mtWarning);
            return false;
        }
    const std::function<void()> removeUnused = answer == 2 ? unusedRows() : nullptr;
    const bool done = action({texts, "SYS_DEL_" + suffix, logArguments(numbers)}, [&](Transaction &t) {
        removeRecords(numbers.mid(0, level), {numbers.last()});
        resetStatus(t);
    });
    if (!done)
        return false;
    page()->cancel(); // its edits went with the record
    statusChanged();
    reload();
    if (removeUnused)
        removeUnused();
    return true;
}

bool ManifestEditor::deleteRecords(int level, QList<int> numbers)
{
    const LevelSpec &spec = m_spec.levels[size_t(level)];
    const QString suffix = spec.table;
    const int answer = numbers.isEmpty() ? 0 : askDeletion(level, numbers, false);
    if (!answer)
        return false;
    const QVariantList above = m_node.records().mid(0, level);
    aVexo_common->ReleaseAbandonedLocks(message());
    // Those that a colleague has deleted, or works in, stay as they are.
    const NodePath folder = folderOf(m_spec, above);
    const QString column = levelColumns[folder.depth() + 1], inside = levelColumns[qMin(5, folder.depth() + 2)];
    const Where wanted = outlineBranch(message(), folder).in(column, QVariantList(numbers.begin(), numbers.end()));
    QSet<int> there, used;
    for (const Row row : selectRows(m_table, column == inside ? wanted : Where(wanted).is(inside, -1), {}, column))
        there << row.toInt(column);
    for (const Row row : selectRows(m_table, Where(wanted).isNot("LOCK_USR", ""), {}, column))
        used << row.toInt(column);
    QVariantList free;
    QStringList names, refusals;
    for (const int number : numbers)
        if (there.contains(number) && !used.contains(number)) {
            free << number;
            names << QString::number(number);
        } else {
            const QString table = message().table(spec.table);
            const Row record = selectRow(table, recordRow(message(), table, above + QVariantList {number}));
            refusals << texts("MSG_CANT_DEL_" + suffix + (used.contains(number) ? "1" : "2"), spec.caption(record));
        }
    const std::function<void()> removeUnused = answer == 2 ? unusedRows() : nullptr;
    const bool done = !free.isEmpty()
        && action({texts, "SYS_DEL_" + suffix, logArguments(above + QVariantList {names.join(",")})}, [&](Transaction &t) {
               removeRecords(above, free);
               resetStatus(t);
           });
    if (!refusals.isEmpty())
        MessageDlgC(refusals.join("\n"), mtInformation);
    if (done)
        statusChanged();
    reload();
    if (done && removeUnused)
        removeUnused();
    return done;
}

void ManifestEditor::removeRecords(const QVariantList &above, const QVariantList &numbers)
{
    ::deleteRecords(m_spec, message(), above, numbers);
}

bool ManifestEditor::showFinding(const TNodePosData &position)
{
    NodePath node {position.L0, position.L1, position.L2, position.L3, position.L4, position.L5};
    if (node.number() == 0 && !findNode(node).isValid())
        node = node.parent(); // a record without any below it has no folder for them
    if (node != m_node && !findNode(node).isValid()) {
        MessageDlgC(texts("MSG_NO_DATA"), mtInformation);
        return false;
    }
    if (!moveTo(node))
        return false;
    MessageWindow::showFinding(position);
    const QScopedValueRollback focus(m_focus, position.Focus);
    if (position.Action != FieldPlace::Page)
        openDialog(position);
    return true;
}

void ManifestEditor::releaseUser()
{
    Transaction transaction;
    moveUser(m_node, {});
    aVexo_common->ClearLockUsr(message());
    transaction.commit();
    m_node = {};
}

ManifestEditor &editorOf(const EditorPage &page)
{
    return static_cast<ManifestEditor &>(page.editor());
}
