#include "platform/data/rows.h"
#include "platform/data/error.h"

#include <QSqlField>
#include <QSqlQuery>
#include <QSqlRecord>

namespace {

const QVariant nothing;

Type inferred(const QSqlField &field)
{
    switch (field.metaType().id()) {
    case QMetaType::Int:
    case QMetaType::LongLong: return Type::Integer;
    case QMetaType::Double: return Type::Real;
    case QMetaType::Bool: return Type::Boolean;
    case QMetaType::QDateTime:
    case QMetaType::QDate: return Type::DateTime;
    default: return Type::Text;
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

const QVariant &Row::value(int column) const
{
    return m_data ? m_data->cells[m_at + column] : nothing;
}

QString Row::text(int column) const
{
    return m_data ? valueText(m_data->cells[m_at + column], m_data->types.at(column)) : QString();
}

Rows::Rows(QSqlQuery &query, const QStringList &tables) : m_data(std::make_shared<Row::Data>())
{
    const QSqlRecord record = query.record();
    const int width = record.count();
    for (int i = 0; i < width; ++i) {
        const QSqlField field = record.field(i);
        Type type = inferred(field);
        for (const QString &name : tables)
            if (const Table &table = Catalogue::instance().table(name); table.has(field.name())) {
                type = table.column(field.name()).type;
                break;
            }
        m_data->names << field.name().toUpper();
        m_data->types << type;
        if (const quint64 hash = ColumnName(field.name()).hash(); !m_data->index.contains(hash))
            m_data->index.insert(hash, i);
    }
    while (query.next()) {
        for (int i = 0; i < width; ++i)
            m_data->cells.push_back(typedValue(query.value(i), m_data->types.at(i)));
        ++m_size;
    }
}

Rows::Rows(const Table &table, const QList<QVariantList> &rows) : m_data(std::make_shared<Row::Data>())
{
    for (const Column &column : table.columns) {
        m_data->index.insert(ColumnName(column.name).hash(), m_data->names.size());
        m_data->names << column.name;
        m_data->types << column.type;
    }
    for (const QVariantList &row : rows)
        for (qsizetype i = 0; i < m_data->names.size(); ++i)
            m_data->cells.push_back(row.value(i));
    m_size = int(rows.size());
}

Row Rows::at(int row) const
{
    Q_ASSERT(row >= 0 && row < m_size);
    return Row(m_data, size_t(row) * m_data->names.size());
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
        m_index[keyOf(values)] << i;
    }
}

QString RowIndex::keyOf(const QVariantList &values)
{
    QString key;
    for (const QVariant &value : values) {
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
