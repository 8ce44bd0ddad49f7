// The outline of an open message as a tree: branches are read when they are opened, and the current node changes only when
// the editor lets it.
#pragma once

#include "platform/data/routines.h"
#include "vexo/window/node.h"

#include <QAbstractItemModel>
#include <QTreeView>
#include <functional>
#include <memory>
#include <vector>

class OutlineModel : public QAbstractItemModel
{
    Q_OBJECT
public:
    enum Role {
        UsersRole = Qt::UserRole, // who else stands on the node, as "(U1)"
        CaptionRole // as it is stored
    };
    // The text that the user reads; a node without one isn't shown.
    using Display = std::function<QString(const NodePath &node, const QString &caption)>;

    // `table` holds the rows of all outlines, `message` picks one.
    OutlineModel(const QString &table, const Where &message, Display display, QObject *parent);
    ~OutlineModel() override;

    NodePath path(const QModelIndex &index) const;
    QModelIndex find(const NodePath &path); // reads the branches on the way; invalid when there is no such node
    QModelIndex shown(const NodePath &path) const; // reads nothing; invalid when it wasn't read yet
    QString caption(const NodePath &path); // as it is stored

    // Each reads in one statement, and shows where colleagues are by now.
    void refresh(); // brings what was read up to date with the table
    void refresh(const QList<NodePath> &branches); // the children of these, outer branches first
    void readAll(const NodePath &branch); // with everything below it
    void update(const Row &outlineRow); // the node's own texts, which the caller has read
    bool wasFetched(const QModelIndex &index); // by the view, just now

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
    using Nodes = std::vector<std::unique_ptr<Node>>;
    using Children = QHash<NodePath, QList<Row>>; // by parent
    static void describe(Node &node, const Row &row);
    static Children byParent(const Rows &rows);
    Node *nodeOf(const QModelIndex &index) const;
    Node *known(const NodePath &path) const; // none: it wasn't read yet
    QModelIndex indexOf(const Node *node) const;
    Where childrenOf(const NodePath &parent) const;
    QList<Where> places() const;
    void read(const QList<NodePath> &branches, QList<Where> others = {});
    void merge(Node &node, const QList<Row> &children);
    void see(const Rows &rows);
    void see(const NodePath &path, const QString &users);

    QString m_table;
    Where m_message;
    Display m_display;
    std::unique_ptr<Node> m_root;
    QHash<NodePath, QString> m_users; // of each node where somebody is
    NodePath m_fetched;
};

class OutlineView : public QTreeView
{
    Q_OBJECT
public:
    explicit OutlineView(QWidget *parent = nullptr);
    void setModel(QAbstractItemModel *model) override;
    void show(const QModelIndex &index); // makes it the current node, without asking
    void open(const NodePath &node); // and the branches around it

signals:
    // The user wants to go there; nothing has moved yet. It comes from the event loop, so a question may follow.
    void moveAsked(const NodePath &node);

protected:
    void rowsAboutToBeRemoved(const QModelIndex &parent, int start, int end) override;

private:
    class Selection;
    OutlineModel &outline() const;
    void branchOpened(const QModelIndex &index);

    Selection *m_selection = nullptr;
    bool m_reading = false; // what is opened now is read by whoever opens it
};
