#include "vexo/outline/editor.h"
#include "commkit/locks.h"
#include "vexo/outline/records.h"
#include "vexo/window/page.h"

#include <QApplication>
#include <QCloseEvent>
#include <QLabel>
#include <QPointer>
#include <QScopedValueRollback>
#include <QSplitter>
#include <QStackedWidget>
#include <QStatusBar>
#include <QToolBar>
#include <QVBoxLayout>

namespace {
const Texts words("vexo_editor.lng");
}

ManifestEditor::ManifestEditor(const EditorSpec &spec, const MessageKey &message, QWidget *parent)
    : QMainWindow(parent, Qt::Window), m_spec(spec), m_message(message)
{
    setAttribute(Qt::WA_DeleteOnClose);
    tlbrMain = addToolBar(QString());
    tlbrMain->setObjectName("tlbrMain");
    tlbrMain->setMovable(false);
    tlbrMain->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);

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
    status->setObjectName("stsbrVexo");
    m_nodeText = new QLabel(status);
    m_countText = new QLabel(status);
    status->addWidget(m_nodeText, 1);
    status->addPermanentWidget(m_countText);

    connect(VSTree, &OutlineView::moveAsked, this, &ManifestEditor::moveTo);
    connect(VSTree, &QTreeView::collapsed, this, &ManifestEditor::stayInSight, Qt::QueuedConnection);
    resize(1240, 720);
}

void ManifestEditor::start()
{
    const QString users = selectRow(messageType(m_message.type).table, m_message.where()).text("LOCK_USR");
    aVexo_common->SetLockUsr(m_message);
    // An interrupted run leaves its user in the message's list, and then somewhere in the outline too.
    const bool interrupted = aVexo_common->HasLockUsr(users, aVexo_common->GetUsrID());
    for (const Row row : interrupted ? selectRows(m_spec.outline, m_message.where().isNot("LOCK_USR", "")) : Rows())
        if (aVexo_common->HasLockUsr(row.text("LOCK_USR"), aVexo_common->GetUsrID()))
            aVexo_common->ChangeLockUsr(m_spec.outline, outlineRow(m_message, NodePath::of(row)), false);
    m_outline = new OutlineModel(
        m_spec.outline, m_message.where(),
        [this](const NodePath &node, const QString &caption) { return nodeText(node, caption); }, this);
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

EditorPage *ManifestEditor::pageFor(const NodePath &node)
{
    const auto shows = [&](const auto &page) { return page.section == node.section() && page.depth == node.depth(); };
    EditorPage *made = nullptr;
    if (const auto record = std::find_if(m_spec.records.begin(), m_spec.records.end(), shows); record != m_spec.records.end()) {
        if (EditorPage *page = findPage(record->name))
            return page;
        made = new RecordPage(*this, *record);
    } else if (const auto list = std::find_if(m_spec.lists.begin(), m_spec.lists.end(), shows); list != m_spec.lists.end()) {
        if (EditorPage *page = findPage(list->name))
            return page;
        made = new ListPage(*this, *list);
    } else {
        made = makePage(node);
    }
    if (made && ntbkManifest->indexOf(made) < 0)
        ntbkManifest->addWidget(made);
    return made;
}

// ---- Moving

// A command may run while a cell is still being typed: its text reaches the row when the focus leaves.
static void finishTyping(const QWidget &page)
{
    const QPointer<QWidget> typing = QApplication::focusWidget();
    if (!typing || !page.isAncestorOf(typing))
        return;
    const QPointer<QWidget> around = typing->parentWidget();
    typing->clearFocus();
    if (QWidget *next = typing && typing->isVisible() ? typing : around)
        next->setFocus();
}

bool ManifestEditor::leavePage(bool closing)
{
    EditorPage *left = page();
    if (!left)
        return true;
    finishTyping(*left);
    if (!left->isChanged())
        return true;
    const QString question = m_spec.texts("MSG_SAVE_CHANGES", left->alert());
    switch (MessageDlgC(question, mtConfirmation, closing ? mbYesNo : mbYesNoCancel)) {
    case mrYes:
        return left->save();
    case mrNo:
        left->cancel();
        return true;
    default:
        return false;
    }
}

bool ManifestEditor::moveTo(const NodePath &node)
{
    if (m_moving)
        return false;
    const QScopedValueRollback moving(m_moving, true);
    if (node == m_node)
        return true;
    return leavePage() && enter(node);
}

// The node being edited is never hidden in a closed branch.
void ManifestEditor::stayInSight()
{
    if (m_moving)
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
    Transaction transaction;
    if (from.depth() >= 0)
        aVexo_common->ChangeLockUsr(m_spec.outline, outlineRow(m_message, from), false);
    if (to.depth() >= 0)
        users = aVexo_common->ChangeLockUsr(m_spec.outline, outlineRow(m_message, to), true);
    transaction.commit();
    return users;
}

bool ManifestEditor::enter(const NodePath &node)
{
    const char *refusal = nullptr;
    try {
        // Under the lock, so that nobody deletes the node meanwhile; it is free again before a box waits for the user.
        const Lock lock = Lock::take(messageType(m_message.type).lock + m_message.values.first().toString());
        if (!lock)
            refusal = "MSG_SYS_BUSY1";
        else if (!countRows(m_spec.outline, outlineRow(m_message, node)))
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
        MessageDlgC(m_spec.texts(refusal), mtWarning);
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
    const QString first = aVexo_common->GetLockUsr(m_users);
    QString failure;
    try {
        for (const NodePath &changed : {before, m_node})
            if (changed.depth() >= 0)
                m_outline->refreshNode(changed);
        VSTree->show(findNode(m_node));
        m_header = selectRow(messageType(m_message.type).table, m_message.where());
        EditorPage *shown = pageFor(m_node);
        if (!shown)
            throw Error(m_spec.texts("MSG_NO_DATA"));
        m_readOnly = !shown->isShared() && !first.isEmpty() && !sameText(first, aVexo_common->GetUsrID());
        shown->load(m_node);
        ntbkManifest->setCurrentWidget(shown);
        shown->focusField({});
        shown->setReadOnly(m_readOnly, first);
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
        m_countText->setText(count.isEmpty() ? m_spec.texts("CAP_READONLY") : m_spec.texts("CAP_READONLY_BRACELET", count));
}

void ManifestEditor::recordSaved()
{
    m_outline->refreshNode(m_node);
    showStatus();
    statusChanged();
    statusBar()->showMessage(words("CAP_SAVED"), 3000);
}

bool ManifestEditor::refresh()
{
    if (m_moving || !leavePage())
        return false;
    reload();
    return true;
}

void ManifestEditor::reload()
{
    m_outline->refresh();
    NodePath node = m_node; // or what is left above it
    while (node.depth() > 0 && !m_outline->find(node).isValid())
        node = node.parent();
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
    if (m_readOnly && page() && sameText(aVexo_common->GetLockUsr(moveUser({}, m_node)), aVexo_common->GetUsrID()))
        refresh();
}

void ManifestEditor::changeEvent(QEvent *event)
{
    QMainWindow::changeEvent(event);
    if (event->type() == QEvent::ActivationChange && isActiveWindow() && m_readOnly)
        QMetaObject::invokeMethod(this, &ManifestEditor::lookAgain, Qt::QueuedConnection);
}

// ---- Records

QVariantList ManifestEditor::logArguments(const QVariantList &numbers) const
{
    QVariantList arguments;
    for (const QVariant &number : numbers)
        arguments << number.toString();
    return arguments
        + QVariantList {
            aVexo_common->GetMsgName(m_message.type, true), aVexo_common->GetRefKeyDesc(m_message.type, true), m_message.text()};
}

bool ManifestEditor::addRecord(int level)
{
    const QVariantList above = m_node.records().mid(0, level);
    if (m_moving || above.size() < level || !leavePage())
        return false;
    const std::optional<Fields> fields = askNew(level);
    if (!fields)
        return false;
    const QString key = QStringLiteral("SYS_INSERT_") + m_spec.levels[size_t(level)].suffix;
    LogEntry entry {m_spec.texts, key, logArguments(above + QVariantList {0})};
    NodePath node;
    const bool done = action(entry, [&](Transaction &t) {
        node = insertRecord(m_spec, m_message, level, above, *fields);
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

bool ManifestEditor::deleteRecord()
{
    const QVariantList numbers = m_node.records();
    const int level = int(numbers.size()) - 1;
    const QString suffix = m_spec.levels[size_t(level)].suffix;
    const int answer = AdvDeleteDlg(m_spec.texts("MSG_ADVDEL_" + suffix + "2"));
    if (!answer)
        return false;
    // Whoever else stands on the record or below it would lose what he is typing.
    for (const Row row : selectRows(m_spec.outline, outlineBranch(m_message, m_node).isNot("LOCK_USR", "")))
        if (aVexo_common->IsViewByOtherUsr(row.text("LOCK_USR"))) {
            const bool here = NodePath::of(row) == m_node;
            MessageDlgC(m_spec.texts("MSG_CANT_DEL_" + suffix + (here ? "4" : "3")), mtWarning);
            return false;
        }
    const std::function<void()> removeUnused = answer == 2 ? unusedRows() : nullptr;
    const bool done = action({m_spec.texts, "SYS_DEL_" + suffix, logArguments(numbers)}, [&](Transaction &t) {
        removeRecord(level, numbers);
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

bool ManifestEditor::deleteRecords(int level, const QList<int> &numbers)
{
    const LevelSpec &spec = m_spec.levels[size_t(level)];
    const QString suffix = spec.suffix;
    const int answer =
        numbers.isEmpty() ? 0 : AdvDeleteDlg(m_spec.texts("MSG_ADVDEL_" + suffix + "1", QString::number(numbers.size())));
    if (!answer)
        return false;
    const QVariantList above = m_node.records().mid(0, level);
    QStringList free, refusals;
    for (const int number : numbers) {
        const NodePath node = nodeOf(m_spec, above + QVariantList {number});
        const bool there = countRows(m_spec.outline, outlineBranch(m_message, node));
        const bool used = countRows(m_spec.outline, outlineBranch(m_message, node).isNot("LOCK_USR", ""));
        if (there && !used) {
            free << QString::number(number);
            continue;
        }
        const Row record = selectRow(spec.table, recordRow(m_message, spec.table, above + QVariantList {number}));
        refusals << m_spec.texts("MSG_CANT_DEL_" + suffix + (used ? "1" : "2"), spec.caption(record));
    }
    const std::function<void()> removeUnused = answer == 2 ? unusedRows() : nullptr;
    const bool done = !free.isEmpty()
        && action({m_spec.texts, "SYS_DEL_" + suffix, logArguments(above + QVariantList {free.join(",")})}, [&](Transaction &t) {
               for (const QString &number : free)
                   removeRecord(level, above + QVariantList {number.toInt()});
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

void ManifestEditor::removeRecord(int level, const QVariantList &numbers)
{
    ::deleteRecord(m_spec, m_message, level, numbers);
}

bool ManifestEditor::showFinding(const TNodePosData &position)
{
    NodePath node {position.L0, position.L1, position.L2, position.L3, position.L4, position.L5};
    if (node.number() == 0 && !findNode(node).isValid())
        node = node.parent(); // a record without any below it has no folder for them
    if (node != m_node && !findNode(node).isValid()) {
        MessageDlgC(m_spec.texts("MSG_NO_DATA"), mtInformation);
        return false;
    }
    if (!moveTo(node))
        return false;
    raise();
    activateWindow();
    if (page()) {
        page()->focusField({});
        if (!position.Control.isEmpty())
            page()->focusField(position.Control);
    }
    const QScopedValueRollback focus(m_focus, position.Focus);
    if (position.Action > 0)
        openDialog(position);
    return true;
}

DialogContext ManifestEditor::dialogContext()
{
    const auto reset = [this](Transaction &t) {
        resetStatus(t);
        QMetaObject::invokeMethod(this, &ManifestEditor::statusChanged, Qt::QueuedConnection); // once it is committed
    };
    return {.owner = this, .message = m_message, .readOnly = m_readOnly, .resetToPrepared = reset, .focus = m_focus};
}

// ---- Closing

void ManifestEditor::releaseUser()
{
    Transaction transaction;
    moveUser(m_node, {});
    aVexo_common->ClearLockUsr(m_message);
    transaction.commit();
    m_node = {};
}

void ManifestEditor::closeEvent(QCloseEvent *event)
{
    event->ignore();
    if (m_moving || !mayClose())
        return;
    // The end of the session closes windows below their open dialogs too.
    for (const QWidget *dialog = QApplication::activeModalWidget(); dialog; dialog = dialog->parentWidget())
        if (dialog == this)
            return;
    {
        const QScopedValueRollback moving(m_moving, true);
        if (!leavePage(true))
            return;
        try {
            releaseUser();
        } catch (const Error &error) {
            // Without its database the window could never be closed. The next opening takes the user's marks away.
            if (MessageDlgC(error.text() + "\n\n" + words("MSG_CLOSE_ANYWAY"), mtError, mbYesNo) != mrYes)
                return;
        }
    }
    closed();
    event->accept();
}
