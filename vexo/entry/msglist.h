// The messages of one type as a list: read in one query, sorted in memory, named by their keys.
#pragma once

#include "vexo/message/cells.h"
#include "vexo/message/msgsearch.h"

class MessageList : public CellModel
{
    Q_OBJECT
public:
    using CellModel::CellModel;

    // At most `limit` rows, the first in that order; 0 = all. False: the list shows exactly these rows already.
    bool open(const ListType &list, const QString &sort, Qt::SortOrder order, const MessageSearch &search = {}, int limit = 0);
    const ListType *layout() const { return m_list; } // none before that
    bool isWhole() const { return m_whole; } // or did the limit leave messages out?
    const QString &messageType() const { return m_type; }
    const MessageSearch &search() const { return m_search; }
    const Rows &messages() const { return m_rows; } // in the order of the query
    int messageCount() const; // a search may list one several times

    Row message(int row) const { return m_rows.at(m_order.at(row)); }
    MessageKey key(int row) const { return MessageKey::of(m_type, message(row)); }
    QString id(int row) const { return idOf(row, m_keyFields); } // the key's text, for looking through many
    QString rowId(int row) const { return idOf(row, m_rowFields); } // a search may list a message for each of its bills
    Cell cell(const QModelIndex &index) const override;
    int columnOf(const QString &field) const; // -1 when the list doesn't have it
    bool hasValues(int column) const { return m_fields.value(column, -1) >= 0; } // did the query read this column?

    bool hasTexts(int column) const; // in any row

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(m_order.size()); }
    int columnCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(m_fields.size()); }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    void sort(int column, Qt::SortOrder order) override;

private:
    void arrange(int column, Qt::SortOrder order);
    QString idOf(int row, const QList<int> &fields) const;

    QString m_type;
    MessageSearch m_search;
    const ListType *m_list = nullptr;
    Rows m_rows;
    QString m_queried; // the order in which they were read
    bool m_whole = true;
    QStringList m_searched; // columns, where messages stand in lines
    QList<int> m_fields; // position of each column in the rows, or -1
    QList<int> m_keyFields, m_rowFields; // what tells messages apart, and rows
    std::vector<int> m_order; // rows as they are shown
};
