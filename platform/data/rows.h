// Rows read once and never changed: what validation, signing, reports, export and import work on.
#pragma once

#include "platform/data/catalogue.h"

#include <QDateTime>
#include <memory>
#include <vector>

class QSqlQuery;

// One row of Rows; it keeps its rows alive. Columns are named without regard to case; an unknown one throws Error.
class Row
{
public:
    Row() = default; // no row: every column reads as null
    bool exists() const { return bool(m_data); }

    const QVariant &value(ColumnName column) const { return value(indexOf(column)); }
    bool isNull(ColumnName column) const { return value(column).isNull(); }
    QString text(ColumnName column) const { return text(indexOf(column)); }
    bool toBool(ColumnName column) const { return value(column).toBool(); }
    int toInt(ColumnName column) const { return value(column).toInt(); }
    double toDouble(ColumnName column) const { return value(column).toDouble(); }
    QDateTime toDateTime(ColumnName column) const { return value(column).toDateTime(); }

    bool has(ColumnName column) const { return m_data && m_data->index.contains(column.hash()); }

    // The same by position, for loops that look a column up once.
    int indexOf(ColumnName column) const;
    const QVariant &value(int column) const;
    QString text(int column) const;

private:
    friend class Rows;
    // Most columns of most rows are null: only values are kept, and for each row the bits of the columns that have one.
    struct Data
    {
        QStringList names;
        QList<Type> types;
        QHash<quint64, int> index;
        int words = 0; // of 64 columns each
        std::vector<quint64> filled; // words for each row
        std::vector<size_t> starts; // each row's first value
        std::vector<QVariant> values;

        void addColumn(const QString &name, Type type);
        void addRow();
        void addValue(int column, const QVariant &value);
        const QVariant &value(size_t row, int column) const;
    };
    Row(std::shared_ptr<const Data> data, size_t row) : m_data(std::move(data)), m_row(row) { }
    std::shared_ptr<const Data> m_data;
    size_t m_row = 0;
};

class Rows
{
public:
    Rows() = default;
    Rows(QSqlQuery &query, const QStringList &tables);
    // Rows made in memory, for tests and imports that build them.
    Rows(const Table &table, const QList<QVariantList> &rows);

    int size() const { return m_size; }
    bool isEmpty() const { return m_size == 0; }
    Row at(int row) const;
    Row operator[](int row) const { return at(row); }
    Row first() const { return m_size ? at(0) : Row(); }
    int indexOf(ColumnName column) const; // -1 when there is none
    QVariantList values(ColumnName column) const; // of each row
    QStringList names() const { return m_data ? m_data->names : QStringList(); }
    bool operator==(const Rows &other) const; // the same columns and values in the same order
    Type type(int column) const { return m_data->types.at(column); }

    struct Iterator
    {
        const Rows *rows;
        int at;
        Row operator*() const { return rows->at(at); }
        Iterator &operator++() { return ++at, *this; }
        bool operator!=(const Iterator &other) const { return at != other.at; }
    };
    Iterator begin() const { return {this, 0}; }
    Iterator end() const { return {this, m_size}; }

private:
    std::shared_ptr<Row::Data> m_data;
    int m_size = 0;
};

// Finds rows by the values of some columns, compared as the databases do. Built once, asked often:
//
//     const RowIndex cargo(rows, {"MASTER_ID", "CON_ID"});
//     for (int i : cargo.find({masterId, conId})) ...
class RowIndex
{
public:
    RowIndex() = default;
    RowIndex(const Rows &rows, const QList<ColumnName> &columns);
    const QList<int> &find(const QVariantList &values) const;
    Row first(const QVariantList &values) const;

private:
    static QString keyOf(const QVariantList &values);
    Rows m_rows;
    QHash<QString, QList<int>> m_index;
};
