/*
 * Packs the result of a query, or rows built in memory, into one store that the rows handed out
 * share and keep alive. Filling has a fixed order: first the columns, then for each row addRow()
 * and its values, as addValue() writes to the row begun last. Reading goes from a column's name to
 * its position and from there, by counting bits, to its value. RowIndex adds a search over such
 * rows, from the text of their key values to their numbers.
 */
#include "platform/data/rows.h"
#include "platform/data/error.h"

#include <QSqlField>
#include <QSqlQuery>
#include <QSqlRecord>
#include <bit>

namespace {

// Values are returned by reference, so a null needs an object that outlives the call.
const QVariant nothing;

Type inferred(const QSqlField &field)
{
    switch (field.metaType().id()) {
    case QMetaType::Int:
    case QMetaType::LongLong:
        return Type::Integer;
    case QMetaType::Double:
        return Type::Real;
    case QMetaType::Bool:
        return Type::Boolean;
    case QMetaType::QDateTime:
    case QMetaType::QDate:
        return Type::DateTime;
    default:
        return Type::Text;
    }
}

}

int Row::indexOf(ColumnName column) const
{
    if (!m_data)
        return -1;
    const auto found = m_data->index.constFind(column.hash());
    if (found == m_data->index.constEnd())
        throw Error("A column was asked for that the rows don't have: " + m_data->names.join(", "));
    return *found;
}

void Row::Data::addColumn(const QString &name, Type type)
{
    // When a join yields two columns of one name, the name leads to the first; the second is
    // reached by position only.
    if (const quint64 hash = ColumnName(name).hash(); !index.contains(hash))
        index.insert(hash, int(names.size()));
    names << name.toUpper();
    types << type;
    // Rounded up: 64 columns take one word, 65 take two. Every row is laid out with this width, so
    // no column may be added after the first row.
    words = int(names.size() + 63) / 64;
}

void Row::Data::addRow()
{
    starts.push_back(values.size());
    filled.resize(filled.size() + words);
}

// Values of a row come in the order of their columns.
void Row::Data::addValue(int column, const QVariant &value)
{
    if (value.isNull())
        return;
    // The last row's words are at the end: with two words a row, column 70 is bit 6 of the last
    // one.
    filled[filled.size() - words + column / 64] |= 1ull << column % 64;
    values.push_back(typedValue(value, types.at(column)));
}

const QVariant &Row::Data::value(size_t row, int column) const
{
    const quint64 *bits = &filled[row * words];
    const quint64 mine = 1ull << column % 64;
    if (!(bits[column / 64] & mine))
        return nothing;
    // The set bits before a column tell how many values precede its own. With columns 0, 2 and 5
    // filled, column 5 has two before it, so its value is at starts[row] + 2.
    size_t at = starts[row] + std::popcount(bits[column / 64] & (mine - 1));
    for (int word = 0; word < column / 64; ++word)
        at += std::popcount(bits[word]);
    return values[at];
}

const QVariant &Row::value(int column) const
{
    return m_data ? m_data->value(m_row, column) : nothing;
}

QString Row::text(int column) const
{
    return m_data ? valueText(value(column), m_data->types.at(column)) : QString();
}

Rows::Rows(QSqlQuery &query, const QStringList &tables) : m_data(std::make_shared<Row::Data>())
{
    const QSqlRecord record = query.record();
    const int width = record.count();
    for (int i = 0; i < width; ++i) {
        const QSqlField field = record.field(i);
        // The driver's type is only a fallback: the first of the tables that has a column of this
        // name decides, so the order of `tables` matters when several do.
        Type type = inferred(field);
        for (const QString &name : tables)
            if (const Table &table = Catalogue::instance().table(name); table.has(field.name())) {
                type = table.column(field.name()).type;
                break;
            }
        m_data->addColumn(field.name(), type);
    }
    for (; query.next(); ++m_size) {
        m_data->addRow();
        for (int i = 0; i < width; ++i)
            m_data->addValue(i, query.value(i));
    }
}

Rows::Rows(const Table &table, const QList<QVariantList> &rows) : m_data(std::make_shared<Row::Data>())
{
    for (const Column &column : table.columns)
        m_data->addColumn(column.name, column.type);
    for (const QVariantList &row : rows) {
        m_data->addRow();
        // A row may be shorter than the table; the columns it leaves out have no bit set and read
        // as null.
        for (int i = 0; i < row.size(); ++i)
            m_data->addValue(i, row.at(i));
    }
    m_size = int(rows.size());
}

Row Rows::at(int row) const
{
    Q_ASSERT(row >= 0 && row < m_size);
    return Row(m_data, size_t(row));
}

bool Rows::operator==(const Rows &other) const
{
    // The bits must be compared too, as equal values may belong to different columns. The starts
    // follow from the bits. Without rows there may be no store at all, hence the test of m_size
    // first.
    return m_size == other.m_size && names() == other.names()
        && (!m_size || (m_data->filled == other.m_data->filled && m_data->values == other.m_data->values));
}

QVariantList Rows::values(ColumnName column) const
{
    QVariantList values;
    for (const Row row : *this)
        values << row.value(column);
    return values;
}

int Rows::indexOf(ColumnName column) const
{
    return m_data ? m_data->index.value(column.hash(), -1) : -1;
}

RowIndex::RowIndex(const Rows &rows, const QList<ColumnName> &columns) : m_rows(rows)
{
    if (rows.isEmpty())
        return;
    QList<int> positions;
    for (const ColumnName &column : columns)
        positions << rows.first().indexOf(column);
    for (int i = 0; i < rows.size(); ++i) {
        const Row row = rows.at(i);
        QVariantList values;
        for (int position : positions)
            values << row.value(position);
        // Row numbers are added in ascending order, so first() returns the earliest match.
        m_index[keyOf(values)] << i;
    }
}

QString RowIndex::keyOf(const QVariantList &values)
{
    QString key;
    for (const QVariant &value : values) {
        // The mark after each part keeps "A", "BC" apart from "AB", "C". A null gives an empty
        // part and so matches an empty text.
        key += value.typeId() == QMetaType::QString ? foldKey(value.toString()) : value.toString();
        key += QChar(1);
    }
    return key;
}

const QList<int> &RowIndex::find(const QVariantList &values) const
{
    static const QList<int> none;
    const auto found = m_index.constFind(keyOf(values));
    return found == m_index.constEnd() ? none : *found;
}

Row RowIndex::first(const QVariantList &values) const
{
    const QList<int> &found = find(values);
    return found.isEmpty() ? Row() : m_rows.at(found.first());
}
