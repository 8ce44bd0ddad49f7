/*
 * Reads messages with one query and shows them through an index vector, so that sorting reorders
 * m_order and leaves m_rows in query order. open() fetches, compares with what is shown and, if
 * anything differs, rebuilds the field positions inside a model reset and calls arrange(). sort()
 * calls the same arrange() later without another query, then moves the persistent indexes along.
 * Row numbers from views go through m_order before they reach m_rows, while m_fields turns a
 * column into a position in the row.
 */
#include "vexo/entry/msglist.h"
#include "vexo/message/subjectcells.h"

#include <algorithm>
#include <numeric>

namespace {

// Sorts by values that are taken out of the rows once, not at every comparison.
template <typename Value, typename Take>
void sortBy(std::vector<int> &order, bool descending, Take take)
{
    std::vector<Value> values(order.size());
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = take(int(i));
    // Descending swaps the operands instead of reversing the result, so equal values stay equal
    // and keep the order of the query in both directions.
    std::stable_sort(
        order.begin(), order.end(), [&](int a, int b) { return descending ? values[b] < values[a] : values[a] < values[b]; });
}

}

bool MessageList::open(const ListType &list, const QString &sort, Qt::SortOrder order, const MessageSearch &search, int limit)
{
    const QString chosen = sort + (order == Qt::DescendingOrder ? " DESC" : "");
    // The list's own order is appended as a tie-breaker. It stands alone when no sort is asked for
    // or when the sort asked for is the same.
    const QString queried = sort.isEmpty() || chosen == list.order ? QString(list.order) : chosen + ", " + list.order;
    const MessageType &type = ::messageType(list.code);
    Rows rows = findMessages(type, search, queried, limit);
    // Rows read before the locks were released still show them, so they are read again.
    if (type.outgoing && aVexo_common->ReleaseAbandonedLocks(type, rows))
        rows = findMessages(type, search, queried, limit);
    // A full page counts as cut off: with a limit of 100, 99 rows are whole and exactly 100 are
    // not.
    m_whole = !limit || rows.size() < limit;
    // Compared before the reset, which would cost the views their selection. The list is compared
    // by address and its pointer is kept, so it has to outlive the model.
    if (&list == m_list && search == m_search && queried == m_queried && rows == m_rows)
        return false;
    beginResetModel();
    m_type = list.code;
    m_search = search;
    m_list = &list;
    m_rows = std::move(rows);
    m_queried = queried;
    m_searched.clear();
    if (&list == &subjectType(list.code)) // the others have columns for it
        for (const QString &column : search.fields.columns)
            m_searched << column.section('.', -1);
    m_fields.clear();
    for (const ListColumn &column : list.columns)
        m_fields << m_rows.indexOf(column.field);
    m_keyFields.clear();
    for (const QString &column : QString(type.key).split(','))
        m_keyFields << m_rows.indexOf(column);
    // Where the query has part columns, they join the key, so two rows of one message get
    // different row ids but the same id().
    m_rowFields = m_keyFields;
    for (const QString &column : QString(partColumns).split(", "))
        if (const int field = m_rows.indexOf(column); field >= 0)
            m_rowFields << field;
    arrange(columnOf(sort), order);
    endResetModel();
    return true;
}

int MessageList::columnOf(const QString &field) const
{
    for (int column = 0; column < columnCount(); ++column)
        if (sameText(field, m_list->columns.at(column).field))
            return column;
    return -1;
}

bool MessageList::hasTexts(int column) const
{
    for (int row = 0; hasValues(column) && row < m_rows.size(); ++row)
        if (!m_rows.at(row).text(m_fields.at(column)).isEmpty())
            return true;
    return false;
}

QString MessageList::idOf(int row, const QList<int> &fields) const
{
    const Row shown = message(row);
    QString id = shown.value(fields.first()).toString();
    for (const int field : fields.mid(1))
        id += ";" + shown.value(field).toString();
    return id;
}

int MessageList::messageCount() const
{
    if (m_rowFields == m_keyFields)
        return rowCount();
    QSet<QString> messages;
    for (int row = 0; row < rowCount(); ++row)
        messages << id(row);
    return int(messages.size());
}

Cell MessageList::cell(const QModelIndex &index) const
{
    const int field = m_fields.at(index.column());
    if (field < 0)
        return {};
    const Row row = message(index.row());
    Cell cell = m_list->columns.at(index.column()).show(row, field);
    if (index.column() == subjectColumn && !m_searched.isEmpty())
        addFound(cell, m_type, row, m_searched);
    return cell;
}

QVariant MessageList::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || section >= m_fields.size())
        return {};
    const ListColumn &column = m_list->columns.at(section);
    if (role == Qt::DisplayRole)
        return columnCaption(m_type, column);
    if (role == Qt::ToolTipRole || role == Qt::AccessibleTextRole)
        return columnName(m_type, column);
    if (role == Qt::InitialSortOrderRole)
        return int(Qt::DescendingOrder); // the latest first
    return role == Qt::TextAlignmentRole ? QVariant(int(Qt::AlignLeft | Qt::AlignVCenter)) : QVariant();
}

void MessageList::arrange(int column, Qt::SortOrder order)
{
    m_order.resize(m_rows.size());
    std::iota(m_order.begin(), m_order.end(), 0);
    const int field = column < 0 ? -1 : m_fields.at(column);
    const bool descending = order == Qt::DescendingOrder;
    // Without a usable column the query order stands. The shortcut needs a query sorted by this
    // one column descending; a query with a tie-breaker appended is sorted again here, with the
    // same ties.
    if (field < 0 || (descending && m_queried == m_rows.names().at(field) + " DESC"))
        return; // the database has sorted them
    if (m_rows.type(field) == Type::Text)
        sortBy<QString>(m_order, descending, [&](int row) { return foldKey(m_rows.at(row).value(field).toString()); });
    else if (m_rows.type(field) == Type::DateTime)
        sortBy<qint64>(m_order, descending, [&](int row) {
            // A missing date gets the lowest number: first when ascending, last when descending.
            const QVariant &value = m_rows.at(row).value(field);
            return value.isNull() ? std::numeric_limits<qint64>::min() : value.toDateTime().toMSecsSinceEpoch();
        });
    else
        sortBy<double>(m_order, descending, [&](int row) { return m_rows.at(row).value(field).toDouble(); });
}

void MessageList::sort(int column, Qt::SortOrder order)
{
    if (!m_list)
        return;
    emit layoutAboutToBeChanged({}, VerticalSortHint);
    const std::vector<int> before = m_order;
    arrange(column, order);
    // Selected and current rows move along.
    std::vector<int> place(m_order.size());
    // `before` leads from an old place to the row, `place` from the row to its new place. If the
    // order goes from 0,1,2 to 2,0,1, place becomes 1,2,0 and a selection on the first line moves
    // to the second.
    for (size_t i = 0; i < m_order.size(); ++i)
        place[m_order[i]] = int(i);
    const QModelIndexList from = persistentIndexList();
    QModelIndexList to;
    for (const QModelIndex &one : from)
        to << index(place[before[one.row()]], one.column());
    changePersistentIndexList(from, to);
    emit layoutChanged({}, VerticalSortHint);
}
