#include "vexo/outline/outline.h"
#include "vexo_comm/vexo_common.h"

#include <QAction>
#include <QPainter>
#include <QScopeGuard>
#include <QStyledItemDelegate>

struct OutlineModel::Node
{
    NodePath path;
    QString caption, users;
    bool hasChild = false, read = false;
    Node *parent = nullptr;
    int row = 0;
    std::vector<std::unique_ptr<Node>> children {};
};

OutlineModel::OutlineModel(const QString &table, const Where &message, Display display, QObject *parent)
    : QAbstractItemModel(parent), m_table(table), m_message(message), m_display(std::move(display)), m_root(new Node)
{
    m_root->hasChild = true;
    fetchMore({});
}

OutlineModel::~OutlineModel() = default;

Where OutlineModel::childrenOf(const NodePath &parent) const
{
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

void OutlineModel::readAhead(const std::function<void()> &work)
{
    readAhead(m_message, work);
}

void OutlineModel::readAhead(const Where &rows, const std::function<void()> &work)
{
    const auto forget = qScopeGuard([this] { m_ahead.reset(); });
    QHash<NodePath, QList<Row>> children;
    for (const Row row : selectRows(m_table, rows))
        children[NodePath::of(row).parent()] << row;
    m_ahead = std::move(children);
    work();
}

void OutlineModel::describe(Node &node, const Row &row)
{
    const QString first = aVexo_common->GetLockUsr(row.text("LOCK_USR"));
    node.users = first.isEmpty() || sameText(first, aVexo_common->GetUsrID()) ? QString() : "(" + first + ")";
    node.caption = row.text("CAPTION");
    node.hasChild = row.toBool("HAS_CHILD");
}

std::vector<std::unique_ptr<OutlineModel::Node>> OutlineModel::read(const NodePath &parent) const
{
    std::vector<std::unique_ptr<Node>> nodes;
    QList<Row> rows;
    if (m_ahead && m_ahead->contains(parent))
        rows = m_ahead->value(parent);
    else
        for (const Row row : selectRows(m_table, childrenOf(parent)))
            rows << row;
    for (const Row &row : rows) {
        auto node = std::make_unique<Node>();
        node->path = parent.child(row.toInt(levelColumns[parent.depth() + 1]));
        describe(*node, row);
        if (!m_display(node->path, node->caption).isNull())
            nodes.push_back(std::move(node));
    }
    return nodes;
}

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

QModelIndex OutlineModel::find(const NodePath &path)
{
    QModelIndex at;
    for (int depth = 0; depth <= path.depth(); ++depth) {
        if (canFetchMore(at) && depth < path.depth() && !m_ahead) { // several branches, in one statement
            QList<Where> missing;
            for (int level = depth; level <= path.depth(); ++level)
                missing << childrenOf(path.cut(level));
            QModelIndex found;
            readAhead(Where().anyOf(missing), [&] { found = find(path); });
            return found;
        }
        if (canFetchMore(at))
            fetchMore(at);
        const auto &children = nodeOf(at)->children;
        const auto child = std::lower_bound(children.begin(), children.end(), path[depth],
            [](const auto &node, int number) { return node->path.number() < number; });
        if (child == children.end() || (*child)->path.number() != path[depth])
            return {};
        at = indexOf(child->get());
    }
    return at;
}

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
    Node *node = nodeOf(parent);
    auto children = read(node->path);
    node->read = true;
    ++m_branches;
    if (children.empty())
        return;
    for (size_t i = 0; i < children.size(); ++i) {
        children[i]->parent = node;
        children[i]->row = int(i);
    }
    beginInsertRows(parent, 0, int(children.size()) - 1);
    node->children = std::move(children);
    endInsertRows();
}

void OutlineModel::refresh()
{
    if (m_branches > 1000)
        readAhead([this] { refresh(m_root.get()); });
    else
        refresh(m_root.get());
}

void OutlineModel::update(const Row &outlineRow)
{
    const QModelIndex index = outlineRow.exists() ? find(NodePath::of(outlineRow)) : QModelIndex();
    if (!index.isValid())
        return;
    describe(*nodeOf(index), outlineRow);
    emit dataChanged(index, index);
}

QString OutlineModel::caption(const NodePath &path)
{
    return nodeOf(find(path))->caption;
}

// Both lists are ordered by number: what is missing goes, what is new comes, the rest takes the table's texts.
void OutlineModel::refresh(Node *node)
{
    auto now = read(node->path);
    auto &old = node->children;
    const QModelIndex parent = indexOf(node);
    const auto renumber = [&old](size_t from) {
        for (size_t i = from; i < old.size(); ++i)
            old[i]->row = int(i);
    };
    size_t at = 0;
    for (auto &fresh : now) {
        while (at < old.size() && old[at]->path.number() < fresh->path.number()) {
            beginRemoveRows(parent, int(at), int(at));
            old.erase(old.begin() + long(at));
            renumber(at);
            endRemoveRows();
        }
        if (at < old.size() && old[at]->path.number() == fresh->path.number()) {
            Node &same = *old[at];
            const bool changed = same.caption != fresh->caption || same.users != fresh->users || same.hasChild != fresh->hasChild;
            same.caption = fresh->caption;
            same.users = fresh->users;
            same.hasChild = fresh->hasChild;
            if (changed)
                emit dataChanged(indexOf(&same), indexOf(&same));
            if (same.read)
                refresh(&same);
        } else {
            fresh->parent = node;
            beginInsertRows(parent, int(at), int(at));
            old.insert(old.begin() + long(at), std::move(fresh));
            renumber(at);
            endInsertRows();
        }
        ++at;
    }
    if (at < old.size()) {
        beginRemoveRows(parent, int(at), int(old.size()) - 1);
        old.resize(at);
        endRemoveRows();
    }
    node->read = !old.empty(); // an empty branch is read again when it gets children
}

QVariant OutlineModel::data(const QModelIndex &index, int role) const
{
    const Node *node = nodeOf(index);
    if (!index.isValid())
        return {};
    switch (role) {
    case Qt::DisplayRole:
        return m_display(node->path, node->caption);
    case Qt::ToolTipRole:
        return data(index, Qt::DisplayRole).toString() + " " + node->users;
    case Qt::AccessibleTextRole:
        return data(index, Qt::ToolTipRole);
    case UsersRole:
        return node->users;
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

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        QStyledItemDelegate::paint(painter, option, index);
        const QString users = index.data(OutlineModel::UsersRole).toString();
        if (users.isEmpty())
            return;
        const int left = option.fontMetrics.horizontalAdvance(index.data().toString()) + 8;
        painter->save();
        painter->setPen(option.palette.color(option.state & QStyle::State_Selected ? QPalette::HighlightedText : QPalette::Link));
        painter->drawText(option.rect.adjusted(left, 0, 0, 0), Qt::AlignVCenter | Qt::AlignLeft, users);
        painter->restore();
    }
    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const QSize size = QStyledItemDelegate::sizeHint(option, index).expandedTo({0, option.fontMetrics.height() + 6});
        const QString users = index.data(OutlineModel::UsersRole).toString();
        return users.isEmpty() ? size : size + QSize(option.fontMetrics.horizontalAdvance(users) + 8, 0);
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
        QMetaObject::invokeMethod(
            m_view, [view = m_view, wanted] { emit view->moveAsked(wanted); }, Qt::QueuedConnection);
    }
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
    const auto command = [this](const char *key, const QKeySequence &keys, auto run) {
        auto *action = new QAction(words(key), this);
        action->setShortcut(keys);
        action->setShortcutContext(Qt::WidgetShortcut);
        connect(action, &QAction::triggered, this, run);
        addAction(action);
    };
    command("CAP_EXPAND", {}, [this] {
        if (currentIndex().parent().isValid())
            expandRecursively(currentIndex());
        else
            static_cast<OutlineModel *>(this->model())->readAhead([this] { expandRecursively(currentIndex()); });
    });
    command("CAP_COLLAPSE", {}, [this] { collapse(currentIndex()); });
    command("CAP_EXPAND_ALL", QKeySequence("Ctrl++"),
        [this] { static_cast<OutlineModel *>(this->model())->readAhead([this] { expandAll(); }); });
    command("CAP_COLLAPSE_ALL", QKeySequence("Ctrl+-"), &QTreeView::collapseAll);
}

void OutlineView::setModel(QAbstractItemModel *model)
{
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
    m_selection->removing = true;
    QTreeView::rowsAboutToBeRemoved(parent, start, end);
    m_selection->removing = false;
}

void OutlineView::show(const QModelIndex &index)
{
    m_selection->open = true;
    setCurrentIndex(index);
    m_selection->select(index, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    m_selection->open = false;
    scrollTo(index);
}
