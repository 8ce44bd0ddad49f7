// Reading and writing tables by key or condition. Table and column names come from the catalogue, values are bound.
//
//     const Rows bills = selectRows("M_MASTER", {{"UMR", umr}});
//     updateData("M_CM", {{"STATUS", status}}, {{"UMR", umr}});
#pragma once

#include "platform/data/connection.h"

using Fields = QList<QPair<QString, QVariant>>; // column and new value

// What a user's search text may use: "*" stands for any characters, "?" for one where a screen says so.
enum class Wildcards { None, Star, StarAndQuestion };
QString likePattern(const QString &userText, Wildcards wildcards = Wildcards::Star);

// Conditions joined by AND. An empty text equals null; a column may carry its table's alias ("B.UMR").
class Where
{
public:
    Where() = default;
    Where(std::initializer_list<std::pair<const char *, QVariant>> equal);

    Where &is(const QString &column, const QVariant &value);
    Where &isNot(const QString &column, const QVariant &value); // leaves nulls out
    Where &compare(const QString &column, const char *operation, const QVariant &value); // "<", ">=", ...
    Where &until(const QString &column, const QDate &day); // to its end
    Where &like(const QString &column, const QString &pattern); // a likePattern()
    Where &in(const QString &column, const QVariantList &values);
    Where &in(const QStringList &columns, const QList<QVariantList> &rows); // each has a value for each column
    Where &notIn(const QString &column, const QVariantList &values); // keeps nulls
    Where &anyOf(const QList<Where> &alternatives); // joined by OR
    Where &all(const Where &others);
    // A condition written out by the program, such as a join; never text from outside.
    Where &raw(const QString &sql, const QVariantList &values = {});

    bool isEmpty() const { return m_sql.isEmpty(); }
    const QString &sql() const { return m_sql; }
    const QVariantList &values() const { return m_values; }
    QString clause() const { return m_sql.isEmpty() ? QString() : " WHERE " + m_sql; }
    bool operator==(const Where &) const = default;

private:
    QString m_sql;
    QVariantList m_values;
};

// One value for every "?" of a condition.
inline QVariantList everyMark(const char *sql, const QVariant &value)
{
    return QVariantList(QByteArrayView(sql).count('?'), value);
}

// Sorts a text column of a statement as people do: accented letters beside the plain ones.
QString peopleOrder(const QString &column);

// Rows in the order named ("UMR DESC, SID"), else in key order.
Rows selectRows(const QString &table, const Where &where = {}, const QString &order = {}, const QString &columns = "*");
Row selectRow(const QString &table, const Where &where); // the first, or one that doesn't exist
// Inside a transaction: nobody else changes these rows until it ends.
Rows lockRows(const QString &table, const Where &where, const QString &columns = "*");
int countRows(const QString &table, const Where &where = {});

QVariant insertData(const QString &table, const Fields &fields); // the identity value, if the table has one
int updateData(const QString &table, const Fields &fields, const Where &where); // the number of rows changed
Row updateRow(const QString &table, const Fields &fields, const Where &where); // the same for one row: as it is then, or none
int deleteData(const QString &table, const Where &where);
void insertRows(const QString &table, const QStringList &columns, const QList<QVariantList> &rows); // by the hundred

// A row that was written with its number must not get a twin: PostgreSQL counts on from where it was.
void skipNumbersInUse(const Table &table);

// Takes the next number of a counter column in one step; after `last` it starts again at 1.
int nextNumber(const QString &table, const Where &where, const QString &column, int last = 0);

// The statement behind selectRows, for datasets and joins. Its values are those of conditioned(): a second name's own condition
// joins every search by it.
Where conditioned(const QString &table, const Where &where);
QString selectSql(const QString &table, const Where &where, const QString &order, const QString &columns = "*");
