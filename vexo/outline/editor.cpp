/*
 * Edits one message as a tree of nodes beside a stack of pages, one page for each kind of node.
 * start joins the message, reads the outline and enters the first node; later moves go through
 * moveTo, which leaves the page first, then enter, which moves the user's mark, then loadPage,
 * which fills the page. m_node is the node that all of them work on, m_users says who is on it,
 * and m_readOnly follows from both and from the header. With sideBySide set, users are marked on
 * single nodes, so that several can work in one message; otherwise the mark is the message's own.
 * Changes to records run in one action each, and the outline is read again afterwards.
 */
#include "vexo/outline/editor.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/guard.h"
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
#include <QVBoxLayout>

namespace {
// These are the same for every editor, while texts come from the spec.
const Texts words("vexo_editor.lng");
}

// Builds the widgets only. The outline's model is made by readOutline, so nothing that needs
// m_outline may run before start.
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

    auto *pnlTreeView = named("pnlTreeView", new QWidget(splitter));
    pnlTreeView->setMinimumWidth(180);
    auto *outline = new QVBoxLayout(pnlTreeView);
    outline->setContentsMargins(0, 0, 0, 0);
    outline->setSpacing(0);
    auto *tlbrVSTree = named("tlbrVSTree", new QToolBar(pnlTreeView));
    // Made before the toolbar is filled, since the toolbar shows the tree's own actions.
    VSTree = named("VSTree", new OutlineView(pnlTreeView));
    tlbrVSTree->addActions(VSTree->actions());
    outline->addWidget(tlbrVSTree);
    outline->addWidget(VSTree, 1);
    ntbkManifest = new QStackedWidget(splitter);
    ntbkManifest->setObjectName("ntbkManifest");
    m_unread = new QLabel(words("CAP_UNREAD"), ntbkManifest);
    m_unread->setAlignment(Qt::AlignCenter);
    // The first widget of the stack is its current one, so this label shows until a page is
    // loaded. It is no EditorPage, and page() returns null meanwhile.
    ntbkManifest->addWidget(m_unread);
    // The tree gets 50 average characters but at most 400 pixels: 7 pixels each give 350, 9 would
    // give 450 and are cut. When the window grows, the page takes the rest.
    splitter->setSizes({qMin(fontMetrics().averageCharWidth() * 50, 400), 1000});
    splitter->setStretchFactor(1, 1);

    auto *status = statusBar();
    m_nodeText = new QLabel(status);
    m_countText = new QLabel(status);
    status->addWidget(m_nodeText, 1);
    status->addPermanentWidget(m_countText);

    connect(VSTree, &OutlineView::moveAsked, this, &ManifestEditor::moveTo);
    // Queued, so that the tree has finished closing the branch before the move changes the current
    // node.
    connect(VSTree, &QTreeView::collapsed, this, &ManifestEditor::stayInSight, Qt::QueuedConnection);
    connect(new QShortcut(Qt::Key_F6, this), &QShortcut::activated, this, [this] {
        if (VSTree->hasFocus() && page())
            page()->focusFirst();
        else
            VSTree->setFocus();
    });
    restoreSize({1240, 720});
}

void ManifestEditor::start()
{
    // The order matters: join provides the header, readOutline the model, and showFirst needs
    // both.
    join();
    readOutline();
    showFirst();
}

void ManifestEditor::join()
{
    // Side by side, the user is entered for the message here, and on the node only when enter
    // reaches it.
    if (m_spec.sideBySide)
        m_header = aVexo_common->SetLockUsr(message());
    else
        MessageWindow::join();
}

bool ManifestEditor::takeMark()
{
    if (!m_spec.sideBySide)
        return MessageWindow::takeMark();
    // The result isn't needed here, but the call renews m_users, on which isTaken below depends.
    moveUser({}, m_node); // first, as whoever leaves it at this moment does
    // A message that is locked as a whole matches no row; then the mark can't be had, whatever the
    // node says.
    const Where free = message().where().is("TOTALLOCK", 0);
    if (!aVexo_common->MoveLockUsr(messageType(message().type).table, {}, free).first().exists())
        return false;
    // Fails only if the window could edit and somebody else was first on a page that isn't shared.
    // After a failed load m_readOnly is true, so page() isn't used while it is null.
    return m_readOnly || !isTaken() || page()->isShared();
}

void ManifestEditor::restart()
{
    closeFindings();
    // Read here, so that showFirst may tell loadPage that the header is fresh.
    m_header = message().header();
    readOutline();
    showFirst();
}

void ManifestEditor::showFirst()
{
    // Uses enter and not moveTo, which would do nothing if the first node is the current one
    // already, and would try to leave its page.
    if (const QModelIndex first = m_outline->index(0, 0); first.isValid())
        enter(m_outline->path(first), true);
    showHeader();
}

void ManifestEditor::readOutline()
{
    const QList<FurtherSection> sections = furtherSections();
    if (m_outline) {
        m_outline->refresh();
    } else {
        // The model asks the window for the words of each node, so the window has to outlive it;
        // as its child it does.
        const auto text = [this](const NodePath &node, const QString &caption) { return nodeText(node, caption); };
        m_outline = new OutlineModel(m_table, message().where(), text, this);
        VSTree->setModel(m_outline);
        connect(m_outline, &OutlineModel::rowsRemoved, this, &ManifestEditor::stayInSight, Qt::QueuedConnection);
    }
    bool added = false;
    // Sections that the message should have but the table lacks are added now. The model knows
    // them only after the second refresh, which is left out when nothing was added.
    for (const FurtherSection &section : sections)
        if (!m_outline->find({section.number}).isValid()) {
            insertNode(message(), {section.number}, section.caption, true);
            added = true;
        }
    if (added)
        m_outline->refresh();
}

EditorPage *ManifestEditor::page() const
{
    // Null while the label for unread nodes is shown; callers have to check.
    return qobject_cast<EditorPage *>(ntbkManifest->currentWidget());
}

EditorPage *ManifestEditor::findPage(const QString &name) const
{
    // Finds a page by its object name, which has to be the name in its spec. Only direct children
    // count, so a field of the same name inside a page isn't taken for one.
    return ntbkManifest->findChild<EditorPage *>(name, Qt::FindDirectChildrenOnly);
}

// Each page is made when it is first shown.
EditorPage *ManifestEditor::pageFor(const NodePath &node)
{
    // One page serves all nodes of the same section and depth: two records of one list share it,
    // and load fills it anew. Records are looked through first, then lists, then the others, and
    // the first match wins. Null if no spec fits, which loadPage reports.
    EditorPage *shown = nullptr;
    const auto look = [&](const auto &specs, const auto &make) {
        for (const auto &spec : specs)
            if (!shown && spec.section == node.section() && spec.depth == node.depth()) {
                shown = findPage(spec.name);
                if (!shown) {
                    shown = make(spec);
                    ntbkManifest->addWidget(shown);
                    orderTabs(this);
                }
            }
    };
    look(m_spec.records, [this](const RecordSpec &spec) { return new RecordPage(*this, spec); });
    look(m_spec.lists, [this](const ListSpec &spec) { return new ListPage(*this, spec); });
    look(m_spec.others, [this](const OtherPage &spec) { return spec.make(*this); });
    return shown;
}

// ---- Moving

bool ManifestEditor::moveTo(const NodePath &node)
{
    // Leaving a page can open a box, and while it waits, queued calls such as stayInSight arrive.
    // They are turned away instead of starting a second move within the first.
    if (m_busy)
        return false;
    const QScopedValueRollback moving(m_busy, true);
    // Nothing is loaded again, so edits on the current page stay as they are.
    if (node == m_node)
        return true;
    return leavePage() && enter(node);
}

bool ManifestEditor::goTo(const NodePath &record)
{
    // The branch is opened first, so that its nodes have been read before the move. If that fails,
    // the move isn't tried.
    return guarded([&] { VSTree->open(record); }) && moveTo(record);
}

// The current node, or what is left above it: a folder goes with the last record in it.
NodePath ManifestEditor::nodeLeft()
{
    // Stops at the section even if that is gone too; reload then looks for another one.
    NodePath node = m_node;
    while (node.depth() > 0 && !m_outline->find(node).isValid())
        node = node.parent();
    return node;
}

// The node being edited is never hidden in a closed branch.
void ManifestEditor::stayInSight()
{
    if (m_busy)
        return;
    // Goes all the way up, so the outermost closed branch wins: if a folder and its section are
    // both closed, the section becomes the current node.
    NodePath seen = nodeLeft();
    for (QModelIndex above = m_outline->find(seen).parent(); above.isValid(); above = above.parent())
        if (!VSTree->isExpanded(above))
            seen = m_outline->path(above);
    if (!moveTo(seen))
        VSTree->scrollTo(m_outline->find(m_node)); // opens the branch again
}

bool ManifestEditor::isTaken() const
{
    // Only the first user on the node may edit. Whoever came later finds it taken, and an empty
    // list or one's own name in front means it is free.
    const QString first = aVexo_common->GetLockUsr(m_users);
    return !first.isEmpty() && !sameText(first, aVexo_common->GetUsrID());
}

// Takes the user's mark from one node and puts it on another; a path without numbers means none.
// Returns whether the target exists, not whether it is free: that is for isTaken, from the m_users
// set here.
bool ManifestEditor::moveUser(const NodePath &from, const NodePath &to)
{
    // Without marks on nodes there is nothing to take back, and no target to look up.
    if (!m_spec.sideBySide && to.depth() < 0)
        return false;
    const auto row = [this](const NodePath &node) { return node.depth() < 0 ? Where() : outlineRow(message(), node); };
    bool there = false;
    for (const Row node :
        m_spec.sideBySide ? aVexo_common->MoveLockUsr(m_table, row(from), row(to)) : selectRows(m_table, row(to))) {
        m_outline->update(node);
        // The rows may include the node just left, whose users must not be taken for those of the
        // target.
        if (NodePath::of(node) == to) {
            m_users = node.text("LOCK_USR");
            there = true;
        }
    }
    // If the first user's lock was an abandoned one and has been released, the target is read
    // again. The first node is left out then, as its mark is gone already. This ends when nothing
    // more is released or the node is free.
    return there && isTaken() && aVexo_common->ReleaseAbandonedLocks(message()) ? moveUser({}, to) : there;
}

bool ManifestEditor::enter(const NodePath &node, bool isHeaderFresh)
{
    const char *refusal = nullptr;
    try {
        // Under the lock, so that nobody deletes the node meanwhile; it is free again before a box waits for the user.
        const Lock lock = Lock::take(messageType(message().type).lock + message().values.first().toString());
        if (!lock) {
            refusal = "MSG_SYS_BUSY1";
        } else if (!moveUser(m_node, node)) {
            // The mark may have left the old node already, so it is put back there before the
            // outline is read again.
            refusal = "MSG_RECORD_DELETED";
            moveUser({}, m_node);
            m_outline->refresh();
        }
    } catch (const Error &error) {
        MessageDlgC(error.text(), mtError);
        return false;
    }
    if (refusal) {
        MessageDlgC(texts(refusal), mtWarning);
        // The two conditions keep this from entering the same node again and again. The answer
        // stays false even if the folder could be entered, because the node that was asked for
        // wasn't reached.
        if (const NodePath above = nodeLeft(); above != m_node && above != node)
            enter(above); // the folder that is shown went with its last record
        return false;
    }
    // Only now is the move certain; until here the old page and m_node were untouched, and a
    // refusal leaves the user where he was.
    if (EditorPage *left = page())
        left->leave();
    // A list stands on the record from which the user comes, or on the one that took its place.
    if (auto *list = node != m_node && node.holds(m_node) ? qobject_cast<ListPage *>(pageFor(node)) : nullptr) {
        // One level below the list is the record in it, also when the user comes from deeper down.
        // Needs the old m_node, so it stands before the assignment.
        const NodePath record = m_node.cut(node.depth() + 2);
        list->comeFrom(record, m_outline->find(record).data(OutlineModel::CaptionRole).toString());
    }
    m_node = node;
    return loadPage(isHeaderFresh);
}

// Colleagues may have added the node since its branch was read.
QModelIndex ManifestEditor::findNode(const NodePath &node)
{
    // Reads again only if the node is missing. The index can still be invalid, if the node is
    // really gone.
    if (!m_outline->find(node).isValid())
        m_outline->refresh();
    return m_outline->find(node);
}

// What can't be read isn't shown: an older record in its place would be taken for it.
bool ManifestEditor::loadPage(bool isHeaderFresh)
{
    QString failure;
    try {
        VSTree->show(findNode(m_node));
        EditorPage *shown = pageFor(m_node);
        if (!shown)
            throw texts.error("MSG_NO_DATA");
        // Pages that don't show the header do without another query; callers that have just read
        // it say so.
        if (shown->showsHeader() && !isHeaderFresh)
            m_header = message().header();
        // Side by side, another user in front closes this node only, and not on a shared page.
        // Otherwise m_reading holds for the whole window.
        m_readOnly = whatHappened(m_header) || (m_spec.sideBySide ? isTaken() && !shown->isShared() : m_reading);
        shown->load(m_node);
        // Asked after load, because what was loaded decides whether the page is closed. It can
        // only add to the reasons for read-only, never lift one.
        m_readOnly |= shown->isClosed();
        ntbkManifest->setCurrentWidget(shown);
        shown->focusField({});
        shown->setReadOnly(
            m_readOnly, whyReadOnly(aVexo_common->GetLockUsr(m_spec.sideBySide ? m_users : m_header.text("LOCK_USR"))));
        showStatus();
    } catch (const Error &error) {
        // Kept until the label is in place, so that the box doesn't wait in front of the earlier
        // record.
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
    // The count and the node's caption may both have changed with what was saved.
    showStatus();
    MessageWindow::recordSaved();
}

void ManifestEditor::reload()
{
    m_header = message().header();
    readOutline();
    NodePath node = nodeLeft();
    // With sections 1, 2 and 4, a lost section 2 leads to 4, the first one beyond it. With 1 and 2
    // left, a lost section 4 leads to 2, where the rows end.
    if (!m_outline->find(node).isValid()) // its whole section is gone: the next one took its place, else there is one before it
        for (int row = 0; row < m_outline->rowCount() && node.section() <= m_node.section(); ++row)
            node = m_outline->path(m_outline->index(row, 0));
    if (node != m_node) {
        // Compared before enter, which changes m_node.
        const bool isAround = node.holds(m_node);
        enter(node, true);
        if (!isAround || !qobject_cast<ListPage *>(page())) // the next key was meant for what is gone
            VSTree->setFocus();
    } else {
        moveUser({}, m_node); // whoever was first may have left
        loadPage(true);
    }
    showHeader();
}

// Whoever had the node first may have left it since.
void ManifestEditor::lookAgain()
{
    // Looks only if another user may be the reason. A window opened for reading, or a page closed
    // by its own record, wouldn't open however many leave.
    if (!m_readOnly || m_reading || !page() || page()->isClosed())
        return;
    try {
        if (moveUser({}, m_node) && !isTaken())
            refresh();
    } catch (const Error &) { // nobody asked for it; the box would bring the window back, and so the next one
    }
}

void ManifestEditor::changeEvent(QEvent *event)
{
    QMainWindow::changeEvent(event);
    // Queued, so that the window is fully active before the database is asked. A window that can
    // edit already has no need to ask.
    if (event->type() == QEvent::ActivationChange && isActiveWindow() && m_readOnly)
        QMetaObject::invokeMethod(this, &ManifestEditor::lookAgain, Qt::QueuedConnection);
}

// ---- Records

int ManifestEditor::levelOf(const char *table) const
{
    // Compares the names themselves, as equal texts may lie at different addresses. The index is
    // also the number of records above this level; -1 means that the table is none of the levels.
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
    // With three levels, a record of level 0 offers 1 and 0, and one of level 2 offers 2, 1 and 0,
    // since nothing can lie inside it.
    for (int level = qMin(own + 1, int(m_spec.levels.size()) - 1); level >= 0; --level)
        menu->addAction(texts(m_spec.levels[size_t(level)].record), this, [=, this] { addRecord(level); });
    // Has no handler of its own: the menu's entries do the adding.
    QAction *add = page.command("Add", "new", {}, EditorPage::UnlessReading);
    add->setShortcut(QKeySequence::New);
    giveMenu(add, page.bar(), menu);
    page.command("Delete", "delete", [this] { deleteRecord(); });
}

void ManifestEditor::storeCaption(const RecordPage &page, Transaction &t)
{
    if (!*page.spec().table)
        return;
    // The count of the record's numbers less one is its level, so a record must be loaded here.
    const QString caption = m_spec.levels[size_t(page.numbers().size()) - 1].caption(page.record());
    if (caption == m_outline->caption(m_node))
        return;
    const Row node = updateRow(m_table, {{"CAPTION", caption}}, outlineRow(message(), m_node));
    // The tree changes only after the commit; if the transaction fails, it still shows what the
    // table holds.
    t.afterCommit([this, node] { m_outline->update(node); });
}

bool ManifestEditor::addRecord(int level)
{
    // Adding at level 2 needs the numbers of two records above. If the current node has only one,
    // there is no place for the new record and nothing is done.
    const QVariantList above = m_node.records().mid(0, level);
    if (m_busy || above.size() < level || !leavePage())
        return false;
    std::optional<Fields> fields = askNew(level);
    if (!fields)
        return false;
    if (isAmendment()) // customs have never seen it
        *fields << qMakePair(QString("AMEND"), QVariant(true));
    const QString key = QStringLiteral("SYS_INSERT_") + m_spec.levels[size_t(level)].table;
    // The new number is known only after insertRecord, so the entry starts with 0 and gets the
    // full path inside the action.
    LogEntry entry {texts, key, logArguments(above + QVariantList {0})};
    NodePath node;
    const bool done = action(entry, [&](Transaction &t) {
        node = insertRecord(m_spec, message(), level, above, *fields);
        entry.arguments = logArguments(node.records());
        resetStatus(t);
    });
    if (!done)
        return false;
    m_outline->refresh();
    // The record exists by now; false only says that the window couldn't move to it.
    if (!moveTo(node))
        return false;
    page()->focusFirst();
    return true;
}

QString ManifestEditor::recordName(int level, int number) const
{
    const NodePath node = folderOf(m_spec, m_node.records().mid(0, level)).child(number);
    // The caption is read from the table, and the number serves as the name if the record is gone.
    const Row row = selectRow(m_table, outlineRow(message(), node));
    return nodeText(node, row.exists() ? row.text("CAPTION") : QString::number(number));
}

int ManifestEditor::askDeletion(int level, QList<int> &numbers)
{
    // One record is asked about by name, several by their count. An answer of 0 means no, and 2
    // that unused rows are to go as well.
    const QString question = QStringLiteral("MSG_ADVDEL_") + m_spec.levels[size_t(level)].table;
    return AdvDeleteDlg(numbers.size() == 1 ? texts(question + "2", recordName(level, numbers.first()))
                                            : texts(question + "1", QString::number(numbers.size())));
}

bool ManifestEditor::deleteRecord()
{
    const QVariantList numbers = m_node.records();
    // The current node has to be a record: its last number is the one to delete, those before it
    // lead there.
    const int level = int(numbers.size()) - 1;
    const QString suffix = m_spec.levels[size_t(level)].table;
    QList<int> own {numbers.last().toInt()};
    const int answer = askDeletion(level, own);
    if (!answer)
        return false;
    // Whoever else stands on the record or below it would lose what he is typing.
    if (isInUse(message(), outlineBranch(message(), m_node))) {
        // Tells the two cases apart for the message: someone on the record itself, or only below
        // it.
        const bool here = isInUse(message(), outlineRow(message(), m_node));
        MessageDlgC(texts("MSG_CANT_DEL_" + suffix + (here ? "4" : "3")), mtWarning);
        return false;
    }
    // Fetched while the record still exists, but run only after the deletion has succeeded and the
    // outline has been read again.
    const std::function<void()> removeUnused = answer == 2 ? unusedRows() : nullptr;
    const bool done = action({texts, "SYS_DEL_" + suffix, logArguments(numbers)}, [&](Transaction &t) {
        removeRecords(numbers.mid(0, level), {numbers.last()});
        resetStatus(t);
    });
    if (!done)
        return false;
    page()->cancel(); // its edits went with the record
    reload();
    if (removeUnused)
        removeUnused();
    return true;
}

bool ManifestEditor::deleteRecords(int level, QList<int> numbers)
{
    const QString suffix = m_spec.levels[size_t(level)].table;
    const int answer = numbers.isEmpty() ? 0 : askDeletion(level, numbers);
    if (!answer)
        return false;
    const QVariantList above = m_node.records().mid(0, level);
    // Done first, so that records held only by abandoned locks don't count as used below.
    aVexo_common->ReleaseAbandonedLocks(message());
    // Those that a colleague has deleted, or works in, stay as they are.
    const NodePath folder = folderOf(m_spec, above);
    // The first column holds the numbers of the records, the second those one level further in.
    // For a folder at depth 1 they are columns 2 and 3; at depth 4 both are 5, as there is no
    // deeper one.
    const QString column = levelColumns[folder.depth() + 1], inside = levelColumns[qMin(5, folder.depth() + 2)];
    const Where wanted = outlineBranch(message(), folder).in(column, QVariantList(numbers.begin(), numbers.end()));
    QHash<int, QString> there; // with their captions
    QSet<int> used;
    // The value -1 further in picks the record's own row and not those below it, so each number
    // brings its own caption. At the deepest level there is nothing to leave out.
    for (const Row row : selectRows(m_table, column == inside ? wanted : Where(wanted).is(inside, -1), {}, column + ", CAPTION"))
        there[row.toInt(column)] = row.text("CAPTION");
    // Covers the whole branch: a user anywhere below a record makes that record used.
    for (const Row row : selectRows(m_table, Where(wanted).isNot("LOCK_USR", ""), {}, column))
        used << row.toInt(column);
    QVariantList free;
    QStringList names, refusals;
    // Of 3, 5 and 8, where someone works in 5 and 8 is gone, only 3 is deleted; 5 and 8 get a line
    // each in the box, with different reasons.
    for (const int number : numbers)
        if (there.contains(number) && !used.contains(number)) {
            free << number;
            names << QString::number(number);
        } else {
            const QString name = nodeText(folder.child(number), there.value(number, QString::number(number)));
            refusals << texts("MSG_CANT_DEL_" + suffix + (used.contains(number) ? "1" : "2"), name);
        }
    const std::function<void()> removeUnused = answer == 2 ? unusedRows() : nullptr;
    // If no record is left to delete, no action is started or logged, and the result is false.
    const bool done = !free.isEmpty()
        && action({texts, "SYS_DEL_" + suffix, logArguments(above + QVariantList {names.join(",")})}, [&](Transaction &t) {
               removeRecords(above, free);
               resetStatus(t);
           });
    if (!refusals.isEmpty())
        MessageDlgC(refusals.join("\n"), mtInformation);
    // Done even if nothing was deleted, since the refusals may show that the outline is out of
    // date.
    reload();
    if (done && removeUnused)
        removeUnused();
    return done;
}

// Both ways of deleting come through here, inside their transaction. The function outside the
// class does the work; the :: is needed because the member of the same name would hide it.
void ManifestEditor::removeRecords(const QVariantList &above, const QVariantList &numbers)
{
    ::deleteRecords(m_spec, message(), above, numbers);
}

bool ManifestEditor::showFinding(const TNodePosData &position)
{
    NodePath node {position.L0, position.L1, position.L2, position.L3, position.L4, position.L5};
    // Opens the branches on the way first, so that findNode can see a node that hadn't been read.
    if (!guarded([&] { VSTree->open(node); }))
        return false;
    if (node.number() == 0 && !findNode(node).isValid())
        node = node.parent(); // a record without any below it has no folder for them
    // The current node is let through even if it can't be found, since its page is open already.
    if (node != m_node && !findNode(node).isValid()) {
        MessageDlgC(texts("MSG_NO_DATA"), mtInformation);
        return false;
    }
    if (!moveTo(node))
        return false;
    MessageWindow::showFinding(position);
    // Set only while the dialog for the finding is opened; the old value comes back on every way
    // out.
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
    // Cleared after the commit: if that throws, the window still knows on which node its mark
    // stands.
    m_node = {};
}

ManifestEditor &editorOf(const EditorPage &page)
{
    // The cast isn't checked at run time, so the page must belong to a ManifestEditor.
    return static_cast<ManifestEditor &>(page.editor());
}
