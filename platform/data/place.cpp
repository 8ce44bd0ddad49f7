#include "platform/data/place.h"

#include <algorithm>

namespace {

// The current row, if it is that one: a search may list a record several times.
int findIn(const DataSet &before, const QString &column, const QString &wanted)
{
    const auto isThere = [&](int row) { return sameText(before.text(column, row), wanted); };
    if (before.isEmpty() || wanted.isEmpty() || isThere(before.recNo()))
        return before.recNo();
    for (int row = 0; row < before.recordCount(); ++row)
        if (isThere(row))
            return row;
    return -1;
}

// Where the row stands now. A join may have several with its key: then the one that has stayed as it was.
int sameRowIn(const Rows &rows, const QList<ColumnName> &key, const DataSet &before, int row)
{
    QVariantList values;
    for (const QString &column : rows.names()) // an upgrade may have added one meanwhile
        values << (before.hasField(column) ? before.original(column, row) : QVariant());
    const auto agrees = [&](const Row &one, int field) { return one.value(field) == values.at(field); };
    QList<int> fields;
    for (const ColumnName &column : key)
        fields << rows.indexOf(column);
    int place = -1;
    for (int at = 0; at < rows.size(); ++at) {
        const Row one = rows.at(at);
        if (!std::all_of(fields.begin(), fields.end(), [&](int field) { return agrees(one, field); }))
            continue;
        int same = 0;
        while (same < values.size() && agrees(one, same))
            ++same;
        if (same == values.size())
            return at;
        if (place < 0)
            place = at;
    }
    return place;
}

// The row with that number, else the next one or the last: they are read in this order. Behind a text the first one is next.
int numberIn(const Rows &rows, const QString &column, const QString &wanted)
{
    const int field = rows.indexOf(column);
    int next = 0;
    for (int at = 0; at < rows.size(); ++at) {
        const QVariant &value = rows.at(at).value(field);
        if (sameText(value.toString(), wanted))
            return at;
        if (value.toInt() < wanted.toInt())
            next = at + 1;
    }
    return qMin(next, rows.size() - 1);
}

}

int placeIn(const Rows &rows, const Table &table, const QString &wanted, const DataSet *before)
{
    const QString own = table.key.value(table.key.size() - 1);
    const int stood = before ? findIn(*before, own, wanted) : -1;
    if (rows.isEmpty() || (stood < 0 && wanted.isEmpty()))
        return -1;
    if (stood < 0)
        return numberIn(rows, own, wanted);
    QList<ColumnName> key;
    for (const QString &column : table.key)
        if (before->hasField(column))
            key << column;
    int place = sameRowIn(rows, key, *before, stood);
    if (place >= 0)
        return place;

    const RowIndex left(rows, key); // takes half as long as reading them: only for a row that is gone
    const auto find = [&](int row) {
        QVariantList values;
        for (const ColumnName &column : key)
            values << before->value(column, row);
        return left.find(values).value(0, -1);
    };
    for (int row = stood; row < before->recordCount() && place < 0; ++row)
        place = find(row);
    for (int row = stood - 1; row >= 0 && place < 0; --row)
        place = find(row);
    return place;
}
