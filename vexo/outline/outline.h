// The outline of an open message as a tree: branches are read when they are opened, and the current node changes only when
// the editor lets it.
#pragma once

#include "platform/data/routines.h"
#include "vexo/window/node.h"

#include <QAbstractItemModel>
#include <QTreeView>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

class OutlineModel : public QAbstractItemModel
{
    Q_OBJECT
public:
    enum Role { UsersRole = Qt::UserRole }; // who else stands on the node, as "(U1)"
    // The text that the user reads; a node without one isn't shown.
    using Display = std::function<QString(const NodePath &node, const QString &caption)>;

    // `table` holds the rows of all outlines, `message` picks one.
    OutlineModel(const QString &table, const Where &message, Display display, QObject *parent);
    ~OutlineModel() override;

    NodePath path(const QModelIndex &index) const;
    QModelIndex find(const NodePath &path); // reads the branches on the way; invalid when there is no such node
    void refresh(); // brings what was read up to date with the table
    void update(const Row &outlineRow); // the node's own texts, which the caller has read
    QString caption(const NodePath &path); // as it is stored
    // For work that wants very many branches: all are read at once, where each would take a statement of its own.
    void readAhead(const std::function<void()> &work);

    QModelIndex index(int row, int column, const QModelIndex &parent = {}) const override;
    QModelIndex parent(const QModelIndex &index) const override;
    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex & = {}) const override { return 1; }
    bool hasChildren(const QModelIndex &parent = {}) const override;
    bool canFetchMore(const QModelIndex &parent) const override;
    void fetchMore(const QModelIndex &parent) override;
    QVariant data(const QModelIndex &index, int role) const override;

private:
    struct Node;
    static void describe(Node &node, const Row &row);
    Node *nodeOf(const QModelIndex &index) const;
    QModelIndex indexOf(const Node *node) const;
    Where childrenOf(const NodePath &parent) const;
    void readAhead(const Where &rows, const std::function<void()> &work);
    std::vector<std::unique_ptr<Node>> read(const NodePath &parent) const;
    void refresh(Node *node);

    QString m_table;
    Where m_message;
    Display m_display;
    std::unique_ptr<Node> m_root;
    std::optional<QHash<NodePath, QList<Row>>> m_ahead; // children by parent
    int m_branches = 0; // read so far
};

class OutlineView : public QTreeView
{
    Q_OBJECT
public:
    explicit OutlineView(QWidget *parent = nullptr);
    void setModel(QAbstractItemModel *model) override;
    void show(const QModelIndex &index); // makes it the current node, without asking

signals:
    // The user wants to go there; nothing has moved yet. It comes from the event loop, so a question may follow.
    void moveAsked(const NodePath &node);

protected:
    void rowsAboutToBeRemoved(const QModelIndex &parent, int start, int end) override;

private:
    class Selection;
    Selection *m_selection = nullptr;
};
