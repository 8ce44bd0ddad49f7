// Rows that a window edits: a cursor, pending changes, and one write that succeeds whole or leaves them pending.
//
//     DataSet bills;
//     bills.open("M_MASTER", {{"UMR", umr}});
//     bills.locate({"MASTER_ID"}, {3});
//     bills.setText("MASTER_REF", "BL0001"); // starts an edit by itself
//     bills.updateBatch(); // throws Error and keeps the edits when it fails
//
// The forms and grids of a window may share one dataset, and so its current row.
#pragma once

#include "platform/data/routines.h"

#include <QObject>
#include <functional>

class DataSet : public QObject
{
    Q_OBJECT
public:
    enum class Writes { InBatch, AtPost }; // AtPost: every post() goes to the database at once
    enum class State { Inactive, Browse, Edit, Insert };

    explicit DataSet(Writes writes = Writes::InBatch, QObject *parent = nullptr);

    // Opening drops pending edits: ask and save before. When it fails, the dataset is closed. The same query again stays on the
    // same row, by key, or on the one that took its place. Rows stay sorted.
    void open(const QString &table, const Where &where = {}, const QString &order = {});
    // The same with rows that were read already, by whoever needs them for something else too.
    void open(const QString &table, const Where &where, const QList<Row> &rows);
    // A join or partial select; changes go to `table`, whose key must be among the columns. `place` is the last part of a
    // row's key: that row is the current one then, or what took its place.
    void openSql(const QString &table, const QString &sql, const QVariantList &values = {}, const QString &place = {});
    void reload(); // the same query again
    void close();
    bool isActive() const { return m_state != State::Inactive; }
    State state() const { return m_state; }
    const Table *table() const { return m_table; }

    // Rows as the sorting shows them.
    int recordCount() const { return int(m_view.size()); }
    bool isEmpty() const { return m_view.isEmpty(); }
    int recNo() const { return m_current; } // from 0; -1 when there is no row
    void setRecNo(int row);
    void first() { setRecNo(0); }
    void last() { setRecNo(recordCount() - 1); }
    bool next(); // false at the end, where the current row stays
    bool locate(const QStringList &columns, const QVariantList &values); // a miss leaves the current row
    // Names a row for as long as the dataset is open, whatever is sorted or removed meanwhile.
    qint64 bookmark(int row = -1) const;
    bool goTo(qint64 bookmark);

    void sort(const QString &column, bool descending = false); // without a column as they were read

    // Fields of the current row, or of another row of the view.
    bool hasField(ColumnName column) const { return m_index.contains(column.hash()); }
    QVariant value(ColumnName column, int row = -1) const;
    QVariant original(ColumnName column, int row = -1) const; // as in the database
    QString text(ColumnName column, int row = -1) const;
    bool isNew(int row = -1) const; // appended and not written yet
    bool isNull(ColumnName column, int row = -1) const { return value(column, row).isNull(); }
    bool toBool(ColumnName column) const { return value(column).toBool(); }
    int toInt(ColumnName column, int row = -1) const { return value(column, row).toInt(); }
    double toDouble(ColumnName column) const { return value(column).toDouble(); }
    QDateTime toDateTime(ColumnName column) const { return value(column).toDateTime(); }
    int width(ColumnName column) const; // the most characters that the field takes; 0 = no limit
    Type fieldType(ColumnName column) const;

    // An empty text stores null, except in the key, or the column's default. Both start an edit when the row isn't being edited.
    void setValue(ColumnName column, const QVariant &value);
    void setText(ColumnName column, const QString &text); // throws Error when it isn't a value of the column
    // Keeps what the user has typed and what isn't a value yet, such as half a date. The field is empty until it is one.
    void setUnfinished(ColumnName column, const QString &typed);
    QString unfinished(ColumnName column, int row = -1) const;
    bool goToUnfinished(); // to the first row that holds such a text; false: none does
    void requireFinished(); // throws Error there

    void edit();
    void append(const Fields &fields = {});
    void post();
    void cancel(); // takes back what wasn't posted
    void remove();
    // Changes each such row as the current one, without leaving the row in which the user is typing.
    void changeWhere(const std::function<bool(int row)> &condition, const std::function<void()> &change);
    void updateBatch(); // posts, then writes everything pending in one transaction; what is unfinished refuses it
    void cancelBatch(); // takes back everything pending

    // Anything that updateBatch() would write, a mark set by touch(), or a text that isn't a value yet.
    bool isChanged() const;
    void touch();

    std::function<void()> beforePost; // may complete the row, or throw Error to refuse it

signals:
    void opened(); // rows were read
    void closed();
    void currentChanged(); // another row, or none
    void fieldChanged(const QString &column); // of the current row, by a user or by code
    void rowsChanged(); // added, removed, sorted or taken back
    void stateChanged();

private:
    enum class Pending { None, Inserted, Removed };
    struct Record
    {
        qint64 id = 0;
        QVariantList values;
        QVariantList original; // as in the database
        QHash<int, QString> unfinished; // by field
        Pending pending = Pending::None;
        bool isEdited() const { return values != original || !unfinished.isEmpty(); } // what was typed and taken back isn't
    };
    int indexOf(ColumnName column) const;
    Record &current();
    const Record *recordAt(int row) const;
    // True when it is the query whose rows are shown.
    bool setQuery(const QString &table, const QString &sql, const QVariantList &values);
    Rows read() const;
    void take(const Rows &rows, bool isSame, const QString &place = {});
    void show(qint64 wanted);
    void setState(State state);
    void put(int field, const QVariant &value, const QString &unfinished = {});
    QString updateSql(const QList<int> &fields) const;
    bool isStored(const Record &record, const QList<int> &fields) const;
    void write(QList<Record> &undo);
    void restore(const QList<Record> &undo);

    Writes m_writes;
    State m_state = State::Inactive;
    const Table *m_table = nullptr;
    QString m_sql;
    QVariantList m_values;
    QStringList m_names;
    QList<Type> m_types;
    QList<int> m_baseColumn; // the table's column behind each field, or -1
    QHash<quint64, int> m_index;
    QList<Record> m_records;
    QList<int> m_view; // positions in m_records
    int m_current = -1;
    qint64 m_nextId = 1;
    Record m_before; // the row before its edit, or the one from which a new row was begun
    QString m_sortColumn;
    int m_sortField = -1; // where these rows have it
    bool m_descending = false;
    bool m_touched = false;
    bool m_repeated = false; // a write failed: the next may find it done after all
};
