/*
 * Holds the outline of one message as a tree that is read from its table branch by branch, and
 * shows it. In OutlineModel, read() and readAll() select rows, byParent() groups them, merge()
 * fits them into the tree and see() notes who stands where. OutlineView opens branches and has
 * them read again; its Selection turns a click into moveAsked, and the current node changes when
 * show() is called. Queued calls carry paths instead of indexes, since nodes may go meanwhile.
 */
#include "vexo/outline/outline.h"
#include "commkit/captions.h"
#include "platform/ui/icons.h"
#include "vexo_comm/outline.h"
#include "vexo_comm/vexo_common.h"

#include <QAction>
#include <QPainter>
#include <QScopedValueRollback>
#include <QStyledItemDelegate>

// One row of the outline in memory. Its parent owns it through a pointer, so its address, which
// the model indexes carry, stays the same when the list around it grows or shrinks. The root has
// no parent and stands for the invalid index.
struct OutlineModel::Node
{
    NodePath path;
    QString caption;
    int icon = recordIcon;
    bool hasChild = false, read = false;
    Node *parent = nullptr;
    // Position among the parent's children. indexOf() builds indexes from it, so merge() has to
    // renumber whenever it removes or inserts.
    int row = 0;
    Nodes children {};
};

OutlineModel::OutlineModel(const QString &table, const Where &message, Display display, QObject *parent)
    : QAbstractItemModel(parent), m_table(table), m_message(message), m_display(std::move(display)), m_root(new Node)
{
    m_root->hasChild = true;
    fetchMore({});
}

OutlineModel::~OutlineModel() = default;

// ---- Finding nodes

OutlineModel::Node *OutlineModel::nodeOf(const QModelIndex &index) const
{
    return index.isValid() ? static_cast<Node *>(index.internalPointer()) : m_root.get();
}

QModelIndex OutlineModel::indexOf(const Node *node) const
{
    return !node || node == m_root.get() ? QModelIndex() : createIndex(node->row, 0, node);
}

NodePath OutlineModel::path(const QModelIndex &index) const
{
    return nodeOf(index)->path;
}

// Follows the path number by number with a binary search on each level, which needs the children
// in ascending order. It doesn't read the table: null means that the node isn't in memory. An
// empty path gives the root.
OutlineModel::Node *OutlineModel::known(const NodePath &path) const
{
    Node *node = m_root.get();
    for (int depth = 0; node && depth <= path.depth(); ++depth) {
        const auto &children = node->children;
        const auto child = std::lower_bound(children.begin(), children.end(), path[depth],
            [](const auto &one, int number) { return one->path.number() < number; });
        node = child != children.end() && (*child)->path.number() == path[depth] ? child->get() : nullptr;
    }
    return node;
}

QModelIndex OutlineModel::shown(const NodePath &path) const
{
    return indexOf(known(path));
}

// Reads all unread branches on the way with one query. Example: for 3, 5, 2 with just the top
// level in memory, 3 can be fetched and is noted, then 3, 5 too, although it isn't known yet. If 3
// is missing from a top level that was read, nothing has been noted and the search ends without a
// query.
QModelIndex OutlineModel::find(const NodePath &path)
{
    QList<NodePath> unread;
    for (int depth = 0; depth <= path.depth() && !known(path); ++depth) {
        const Node *above = known(path.cut(depth));
        if (!above && unread.isEmpty())
            return {};
        if (!above || canFetchMore(indexOf(above)))
            unread << path.cut(depth);
    }
    read(unread);
    return shown(path);
}

// ---- Reading

Where OutlineModel::childrenOf(const NodePath &parent) const
{
    // Example: children of 3, 5 have 3 and 5 in the first two columns, at least 0 in the third and
    // -1 in the fourth. The condition on the third leaves out the parent's own row, the one on the
    // fourth all deeper rows.
    Where children = m_message;
    const int depth = parent.depth();
    for (int i = 0; i <= depth; ++i)
        children.is(levelColumns[i], parent[i]);
    if (depth < 0) // named one by one, so that the key leads to them past all records
        children.in(levelColumns[0], {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12});
    else
        children.compare(levelColumns[depth + 1], ">=", 0);
    if (depth + 2 < 6)
        children.is(levelColumns[depth + 2], -1);
    return children;
}

// Wherever somebody is by now, or was.
QList<Where> OutlineModel::places() const
{
    // A node whose users have all left has an empty LOCK_USR, so the first condition misses it.
    // The loop asks for each node in m_users by its numbers, to let see() clear it.
    QList<Where> places {Where(m_message).isNot("LOCK_USR", "")};
    for (const NodePath &path : m_users.keys())
        places << childrenOf(path.parent()).is(levelColumns[path.depth()], path.number());
    return places;
}

// One query serves all branches. Rows that come through others and have no parent among the
// branches are used just for see(). Above 50 branches the whole message is selected, which covers
// others as well.
void OutlineModel::read(const QList<NodePath> &branches, QList<Where> others)
{
    if (branches.isEmpty())
        return;
    const bool all = branches.size() > 50; // more conditions would take longer
    for (const NodePath &branch : all ? QList<NodePath>() : branches)
        others << childrenOf(branch);
    const Rows rows = selectRows(m_table, all ? m_message : Where().anyOf(others));
    const Children children = byParent(rows);
    // With the outer branch merged first, known() finds an inner one that came with the same
    // query. A branch without rows gets an empty list, so merge() removes its children.
    for (const NodePath &branch : branches) // the outer ones first
        if (Node *node = known(branch))
            merge(*node, children.value(branch));
    see(rows);
}

OutlineModel::Children OutlineModel::byParent(const Rows &rows)
{
    Children children;
    for (const Row row : rows)
        children[NodePath::of(row).parent()] << row;
    return children;
}

void OutlineModel::refresh()
{
    QList<NodePath> branches;
    const std::function<void(const Node &)> add = [&](const Node &node) {
        if (node.read)
            branches << node.path;
        for (const auto &child : node.children)
            add(*child);
    };
    add(*m_root);
    refresh(branches);
}

void OutlineModel::refresh(const QList<NodePath> &branches)
{
    read(branches, places());
}

// Loads a whole subtree with one query. The children are walked after merge() has put them in, so
// the recursion also reaches nodes that were unknown before.
void OutlineModel::readAll(const NodePath &branch)
{
    Where below = m_message;
    for (int i = 0; i <= branch.depth(); ++i)
        below.is(levelColumns[i], branch[i]);
    const Rows rows = selectRows(m_table, Where().anyOf(places() << below));
    const Children children = byParent(rows);
    const std::function<void(Node &)> add = [&](Node &node) {
        merge(node, children.value(node.path));
        for (const auto &child : node.children)
            add(*child);
    };
    if (Node *node = known(branch))
        add(*node);
    see(rows);
}

void OutlineModel::update(const Row &outlineRow)
{
    if (!outlineRow.exists())
        return;
    const NodePath path = NodePath::of(outlineRow);
    if (Node *node = known(path)) {
        describe(*node, outlineRow);
        emit dataChanged(indexOf(node), indexOf(node));
    }
    see(path, outlineRow.text("LOCK_USR"));
}

void OutlineModel::describe(Node &node, const Row &row)
{
    node.caption = row.text("CAPTION");
    node.icon = row.toInt("ICON");
    node.hasChild = row.toBool("HAS_CHILD");
}

// Both lists are ordered by number: what is missing goes, what is new comes, the rest takes the table's texts.
void OutlineModel::merge(Node &node, const QList<Row> &rows)
{
    // Example: old 1, 2, 4 and new 2, 3, 4. Node 1 is removed, 2 matches, 3 is inserted before 4,
    // then 4 matches. Nodes that match keep their object and with it their subtree, so what is
    // open below them stays open.
    Nodes now, &old = node.children;
    for (const Row &row : rows) {
        auto child = std::make_unique<Node>();
        child->path = NodePath::of(row);
        child->parent = &node;
        describe(*child, row);
        if (!m_display(child->path, child->caption).isNull())
            now.push_back(std::move(child));
    }
    const QModelIndex parent = indexOf(&node);
    // INT_MAX stands for the end of a list. What is left of the old list is then smaller and gets
    // removed, what is left of the new one gets inserted, and with both at the end neither inner
    // loop runs.
    const auto number = [](const Nodes &nodes, size_t at) { return at < nodes.size() ? nodes[at]->path.number() : INT_MAX; };
    const auto renumber = [&old](size_t from) {
        for (size_t i = from; i < old.size(); ++i)
            old[i]->row = int(i);
    };
    for (size_t at = 0, next = 0; at < old.size() || next < now.size();) {
        size_t gone = at, come = next;
        while (number(old, gone) < number(now, next))
            ++gone;
        if (gone > at) {
            beginRemoveRows(parent, int(at), int(gone) - 1);
            old.erase(old.begin() + long(at), old.begin() + long(gone));
            renumber(at);
            endRemoveRows();
        }
        while (number(now, come) < number(old, at))
            ++come;
        if (come > next) {
            const size_t end = at + come - next;
            beginInsertRows(parent, int(at), int(end) - 1);
            old.insert(old.begin() + long(at), std::make_move_iterator(now.begin() + long(next)),
                std::make_move_iterator(now.begin() + long(come)));
            renumber(at);
            endInsertRows();
            at = end;
            next = come;
        }
        if (at < old.size() && number(old, at) == number(now, next)) {
            Node &same = *old[at++];
            const Node &fresh = *now[next++];
            const bool changed = same.caption != fresh.caption || same.hasChild != fresh.hasChild;
            same.caption = fresh.caption;
            same.hasChild = fresh.hasChild;
            if (changed)
                emit dataChanged(indexOf(&same), indexOf(&same));
        }
    }
    node.read = !old.empty(); // an empty branch is read again when it gets children
    // A branch whose children are all gone or hidden can't be opened any more, and canFetchMore()
    // stays false until a row sets hasChild again. The root keeps the flag, so an empty outline
    // can still be read.
    node.hasChild = node.read || &node == m_root.get();
}

void OutlineModel::see(const Rows &rows)
{
    for (const Row row : rows)
        see(NodePath::of(row), row.text("LOCK_USR"));
}

// Everybody stands on one node: whoever is seen here has left the one before.
void OutlineModel::see(const NodePath &path, const QString &users)
{
    if (users == m_users.value(path))
        return;
    const auto set = [this](const NodePath &node, const QString &list) {
        if (list.isEmpty())
            m_users.remove(node);
        else
            m_users[node] = list;
        if (const QModelIndex index = shown(node); index.isValid())
            emit dataChanged(index, index);
    };
    // keys() is a copy, so set() may change m_users meanwhile. The list is looked up anew for each
    // user, because an earlier one may have been taken out of it. Example: A and B are on 3, then
    // the row of 3, 1 names B; 3 keeps A.
    for (const NodePath &former : m_users.keys())
        for (const QString &user : users.split(';', Qt::SkipEmptyParts))
            if (const QString list = m_users.value(former); aVexo_common->HasLockUsr(list, user))
                set(former, aVexo_common->RemoveLockUsr(list, user));
    set(path, users);
}

QString OutlineModel::caption(const NodePath &path)
{
    return nodeOf(find(path))->caption;
}

// ---- What a view asks for

QModelIndex OutlineModel::index(int row, int column, const QModelIndex &parent) const
{
    const Node *node = nodeOf(parent);
    return column == 0 && row >= 0 && row < int(node->children.size()) ? indexOf(node->children[size_t(row)].get())
                                                                       : QModelIndex();
}

QModelIndex OutlineModel::parent(const QModelIndex &index) const
{
    return index.isValid() ? indexOf(nodeOf(index)->parent) : QModelIndex();
}

int OutlineModel::rowCount(const QModelIndex &parent) const
{
    return int(nodeOf(parent)->children.size());
}

bool OutlineModel::hasChildren(const QModelIndex &parent) const
{
    const Node *node = nodeOf(parent);
    return node->read ? !node->children.empty() : node->hasChild;
}

bool OutlineModel::canFetchMore(const QModelIndex &parent) const
{
    const Node *node = nodeOf(parent);
    return node->hasChild && !node->read;
}

void OutlineModel::fetchMore(const QModelIndex &parent)
{
    // Remembered for branchOpened(), which needn't read again what was fetched for the opening
    // itself.
    m_fetched = path(parent);
    read({m_fetched});
}

bool OutlineModel::wasFetched(const QModelIndex &index)
{
    // Asking uses up the mark, so a later opening of the same branch is read anew.
    return std::exchange(m_fetched, {}) == path(index);
}

QVariant OutlineModel::data(const QModelIndex &index, int role) const
{
    const Node *node = nodeOf(index);
    if (!index.isValid())
        return {};
    switch (role) {
    case Qt::DisplayRole:
        return m_display(node->path, node->caption);
    case CaptionRole:
        return node->caption;
    case Qt::DecorationRole:
        return icon(node->icon == folderIcon ? "folder" : "message");
    case Qt::ToolTipRole:
        return data(index, Qt::DisplayRole).toString() + " " + data(index, UsersRole).toString();
    case Qt::AccessibleTextRole:
        return data(index, Qt::ToolTipRole);
    case UsersRole: {
        const QString first = aVexo_common->GetLockUsr(m_users.value(node->path));
        return first.isEmpty() || sameText(first, aVexo_common->GetUsrID()) ? QString() : "(" + first + ")";
    }
    default:
        return {};
    }
}

// ---- The view

namespace {

const Texts words("vexo_editor.lng");

// Who else works on a node stands behind its caption, in the colour of links.
class CaptionDelegate : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    // The base class draws the caption as initStyleOption() shortens it. Calling that again here
    // gives the same text, whose width tells where the users begin, 8 pixels behind it.
    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        QStyledItemDelegate::paint(painter, option, index);
        const QString users = index.data(OutlineModel::UsersRole).toString();
        if (users.isEmpty())
            return;
        QStyleOptionViewItem item = option;
        initStyleOption(&item, index);
        painter->save();
        painter->setPen(option.palette.color(option.state & QStyle::State_Selected ? QPalette::HighlightedText : QPalette::Link));
        painter->drawText(textRect(item).adjusted(item.fontMetrics.horizontalAdvance(item.text) + 8, 0, 0, 0),
            Qt::AlignVCenter | Qt::AlignLeft, users);
        painter->restore();
    }
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const QSize size = QStyledItemDelegate::sizeHint(option, index).expandedTo({0, option.fontMetrics.height() + 6});
        const QString users = index.data(OutlineModel::UsersRole).toString();
        return users.isEmpty() ? size : size + QSize(option.fontMetrics.horizontalAdvance(users) + 8, 0);
    }

protected:
    // A long caption leaves room for them.
    void initStyleOption(QStyleOptionViewItem *item, const QModelIndex &index) const override
    {
        QStyledItemDelegate::initStyleOption(item, index);
        const QString users = index.data(OutlineModel::UsersRole).toString();
        if (users.isEmpty() || !item->rect.isValid())
            return;
        // The 10 pixels are the gap of 8 before the users and 2 to spare: in 200 pixels, users of
        // 50 leave 140 for the caption.
        const int room = textRect(*item).width() - item->fontMetrics.horizontalAdvance(users) - 10;
        item->text = item->fontMetrics.elidedText(item->text, Qt::ElideRight, room);
    }

private:
    static QRect textRect(const QStyleOptionViewItem &item)
    {
        return item.widget->style()->subElementRect(QStyle::SE_ItemViewItemText, &item, item.widget);
    }
};

}

// Keeps the current node until the view is told to show another one.
class OutlineView::Selection : public QItemSelectionModel
{
public:
    Selection(QAbstractItemModel *model, OutlineView *view) : QItemSelectionModel(model, view), m_view(view) { }

    void setCurrentIndex(const QModelIndex &index, SelectionFlags command) override
    {
        if (open)
            return QItemSelectionModel::setCurrentIndex(index, command);
        if (!index.isValid() || index == currentIndex() || removing)
            return;
        const NodePath wanted = static_cast<OutlineModel *>(m_view->model())->path(index);
        // Queued, so that the view is done with the mouse or key event before anybody changes the
        // tree. The path is captured because the index may be invalid by then, and with m_view as
        // context the call is dropped if the view is gone.
        QMetaObject::invokeMethod(
            m_view, [view = m_view, wanted] { emit view->moveAsked(wanted); }, Qt::QueuedConnection);
    }
    // Ignored while open is false; otherwise a click would highlight a node that isn't the current
    // one.
    void select(const QModelIndex &index, SelectionFlags command) override
    {
        if (open)
            QItemSelectionModel::select(index, command);
    }
    void select(const QItemSelection &selection, SelectionFlags command) override
    {
        if (open)
            QItemSelectionModel::select(selection, command);
    }
    bool open = false, removing = false;

private:
    OutlineView *m_view;
};

OutlineView::OutlineView(QWidget *parent) : QTreeView(parent)
{
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setItemDelegate(new CaptionDelegate(this));
    setContextMenuPolicy(Qt::ActionsContextMenu);
    const auto command = [this](const char *name, const char *picture, const char *key, const QKeySequence &keys, auto run) {
        auto *action = named(name, new QAction(icon(picture), words(key), this));
        action->setShortcut(keys);
        // The keys work just while the tree itself has the focus, so * can still be typed into a
        // field.
        action->setShortcutContext(Qt::WidgetShortcut);
        action->setToolTip(tipOf(*action));
        connect(action, &QAction::triggered, this, [this, run] {
            const QScopedValueRollback reading(m_reading, true);
            run();
        });
        addAction(action);
    };
    command("tlbtnExpand", "expand", "CAP_EXPAND", QKeySequence("*"), [this] {
        // Read with one query first; expanding would otherwise fetch branch by branch.
        outline().readAll(outline().path(currentIndex()));
        expandRecursively(currentIndex());
    });
    command("tlbtnCollapse", "collapse", "CAP_COLLAPSE", {}, [this] { collapse(currentIndex()); });
    command("tlbtnExpandAll", "expand-all", "CAP_EXPAND_ALL", QKeySequence("Ctrl++"), [this] {
        outline().readAll({});
        expandAll();
    });
    command("tlbtnCollapseAll", "collapse-all", "CAP_COLLAPSE_ALL", QKeySequence("Ctrl+-"), [this] { collapseAll(); });
    connect(this, &QTreeView::expanded, this, &OutlineView::branchOpened);
}

OutlineModel &OutlineView::outline() const
{
    return *static_cast<OutlineModel *>(model());
}

// A branch that was read before is read anew, together with what is open in it; but not while Qt is still opening it.
void OutlineView::branchOpened(const QModelIndex &index)
{
    // wasFetched() has to come first: it clears its mark, which would otherwise remain while
    // m_reading is set and make a later opening look like the first.
    if (outline().wasFetched(index) || m_reading)
        return;
    // If the node is gone when this runs, its index is invalid, no branch is collected and
    // refresh() does nothing.
    const auto read = [this, path = outline().path(index)] {
        QList<NodePath> branches;
        const std::function<void(const QModelIndex &)> add = [&](const QModelIndex &branch) {
            if (!isExpanded(branch) || !outline().hasChildren(branch))
                return;
            branches << outline().path(branch);
            for (int row = 0; row < outline().rowCount(branch); ++row)
                add(outline().index(row, 0, branch));
        };
        add(outline().shown(path));
        outline().refresh(branches);
    };
    QMetaObject::invokeMethod(this, read, Qt::QueuedConnection);
}

// Reads and opens the branches from the top down to the node itself, with one query. Open branches
// that already show the next node on the way are left alone. Example: for 3, 5, 2 with 3 open and
// showing 5, closed gets 3, 5, and also 3, 5, 2 unless that is known to have no children.
void OutlineView::open(const NodePath &node)
{
    const QScopedValueRollback reading(m_reading, true);
    QList<NodePath> closed;
    for (int depth = 1; depth <= qMin(node.depth() + 1, 5); ++depth) {
        const NodePath branch = node.cut(depth);
        const QModelIndex index = outline().shown(branch);
        const bool isEmpty = branch == node && index.isValid() && !outline().hasChildren(index);
        if (!isEmpty && !(isExpanded(index) && outline().shown(node.cut(depth + 1)).isValid()))
            closed << branch;
    }
    outline().refresh(closed);
    for (const NodePath &branch : closed)
        if (const QModelIndex index = outline().shown(branch); index.isValid() && outline().hasChildren(index))
            expand(index);
    if (const QModelIndex opened = outline().shown(node); opened.isValid())
        scrollTo(outline().index(outline().rowCount(opened) - 1, 0, opened)); // what is in it is seen too
}

void OutlineView::setModel(QAbstractItemModel *model)
{
    // The base class installs a selection model of its own, so it has to run before that one is
    // replaced. Qt leaves it to the caller to delete the old one.
    QTreeView::setModel(model);
    m_selection = new Selection(model, this);
    QItemSelectionModel *old = selectionModel();
    setSelectionModel(m_selection);
    if (old)
        old->deleteLater();
}

// The editor says where to go from a node that is gone; the user didn't ask for its neighbour.
void OutlineView::rowsAboutToBeRemoved(const QModelIndex &parent, int start, int end)
{
    // The base class may pick a neighbour as the current index here; the flag makes Selection drop
    // that instead of emitting moveAsked.
    m_selection->removing = true;
    QTreeView::rowsAboutToBeRemoved(parent, start, end);
    m_selection->removing = false;
}

void OutlineView::show(const QModelIndex &index)
{
    // scrollTo() opens closed parents, and this keeps branchOpened() from reading them anew.
    const QScopedValueRollback reading(m_reading, true);
    m_selection->open = true;
    setCurrentIndex(index);
    m_selection->select(index, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    m_selection->open = false;
    scrollTo(index);
}
