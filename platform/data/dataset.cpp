/*
 * Keeps the rows of one query in memory, where they can be browsed, sorted and changed, and writes
 * the changes back. m_records holds them by ascending id, m_view lists the places of those not
 * removed in display order, and m_current is a row number in that view. Whoever takes a record out
 * of m_records must call show() afterwards, because the places behind it shift. edit() or append()
 * opens a change and sets m_before aside for cancel(), post() closes it, and updateBatch() sends
 * what differs between values and original. If the transaction is undone, restore() makes the
 * written rows pending again.
 */
#include "platform/data/dataset.h"
#include "platform/data/place.h"

#include <QPointer>
#include <algorithm>
#include <memory>

namespace {

// Most fields of most rows are null, which needs no comparing.
bool same(const QVariant &a, const QVariant &b)
{
    return a.isValid() || b.isValid() ? a == b : true;
}

}

DataSet::DataSet(Writes writes, QObject *parent) : QObject(parent), m_writes(writes) { }

void DataSet::open(const QString &table, const Where &where, const QString &order)
{
    openSql(table, selectSql(table, where, order), conditioned(table, where).values());
}

// Takes rows that are already at hand instead of asking the database. The statement is set all the
// same, so that reload() can read them later.
void DataSet::open(const QString &table, const Where &where, const QList<Row> &rows)
{
    const bool isSame = setQuery(table, selectSql(table, where, {}), conditioned(table, where).values());
    QList<QVariantList> values;
    for (const Row &row : rows) {
        values << QVariantList();
        for (const Column &column : m_table->columns)
            values.last() << row.value(column.name);
    }
    take(Rows(*m_table, values), isSame);
}

void DataSet::openSql(const QString &table, const QString &sql, const QVariantList &values, const QString &place)
{
    // Must come before read(), which uses the statement, values and table set here.
    const bool isSame = setQuery(table, sql, values);
    try {
        take(read(), isSame, place);
    } catch (const Error &) {
        close(); // the rows of the query before would be taken for those of this one
        throw;
    }
}

// Returns true when the same query is open already. take() then gets the chance to find the
// current row again among the new ones.
bool DataSet::setQuery(const QString &table, const QString &sql, const QVariantList &values)
{
    const Table *wanted = &Catalogue::instance().table(table);
    if (isActive() && m_table == wanted && m_sql == sql && m_values == values)
        return true;
    m_table = wanted;
    m_sql = sql;
    m_values = values;
    return false;
}

// Unwritten changes go with the old records. When reading fails, take() isn't reached and the old
// rows stay.
void DataSet::reload()
{
    if (m_table)
        take(read(), true);
}

void DataSet::close()
{
    if (!isActive())
        return;
    m_records.clear();
    m_view.clear();
    m_current = -1;
    m_touched = false;
    // Cleared before the signals, so that a listener that calls reload() finds nothing to read.
    m_table = nullptr;
    setState(State::Inactive);
    emit closed();
    emit currentChanged();
}

Rows DataSet::read() const
{
    return Connection::instance().read(m_sql, m_values, {m_table->name});
}

void DataSet::take(const Rows &rows, bool isSame, const QString &place)
{
    // Asked first, while the old records and the current row are still there to compare with. The
    // answer is a place in the new rows.
    const int current = placeIn(rows, *m_table, place, isSame ? this : nullptr);
    m_names = rows.names();
    m_types.clear();
    m_baseColumn.clear();
    m_index.clear();
    for (int i = 0; i < m_names.size(); ++i) {
        m_types << rows.type(i);
        // -1 marks a field that the table doesn't have, such as a count or a joined column. It is
        // shown but never written.
        m_baseColumn << m_table->indexOf(m_names.at(i));
        // When two fields have the same name, the first is the one found by it.
        if (const quint64 hash = ColumnName(m_names.at(i)).hash(); !m_index.contains(hash))
            m_index.insert(hash, i);
    }
    // The chosen order outlasts a new query. If that has no such column, the rows stay in the
    // order they were read.
    m_sortField = m_index.value(ColumnName(m_sortColumn).hash(), -1);
    m_records.clear();
    m_records.reserve(rows.size());
    for (const Row row : rows) {
        // Ids go on counting across reloads, so a bookmark from before a reload matches none of
        // the new rows.
        Record record {.id = m_nextId++};
        record.values.reserve(m_names.size());
        for (int i = 0; i < m_names.size(); ++i)
            record.values << row.value(i);
        record.original = record.values;
        m_records << std::move(record);
    }
    m_touched = false;
    m_current = -1;
    // Set without setState(), whose signal would come before the view is ready. The signal follows
    // below, even if the state was Browse before.
    m_state = State::Browse;
    // Wants no particular row: with m_current at -1 the first one becomes current, if there is
    // one.
    show(0);
    if (current >= 0)
        m_current = int(m_view.indexOf(current));
    emit stateChanged();
    emit opened();
    emit currentChanged();
}

// Rebuilds the view and stays on the wanted row, or on the one that took its place.
void DataSet::show(qint64 wanted)
{
    const int before = m_current;
    m_view.clear();
    for (int i = 0; i < m_records.size(); ++i)
        if (m_records.at(i).pending != Pending::Removed)
            m_view << i;
    if (m_sortField >= 0)
        std::stable_sort(m_view.begin(), m_view.end(), [this](int a, int b) {
            // Swapping the two, rather than negating the result, keeps equal rows equal, so that
            // they stay in the order of m_records when descending too.
            if (m_descending)
                std::swap(a, b);
            const QVariant &left = m_records.at(a).values.at(m_sortField), &right = m_records.at(b).values.at(m_sortField);
            if (m_types.at(m_sortField) == Type::Text)
                return left.toString().compare(right.toString(), Qt::CaseInsensitive) < 0;
            if (left.isNull() || right.isNull()) // Qt doesn't compare them: they come first, as empty texts do
                return !right.isNull();
            return QVariant::compare(left, right) == QPartialOrdering::Less;
        });
    // Keeps the row number within the view. When the last of five rows goes, 4 becomes 3; when one
    // in the middle goes, the number stays and the next row moves up to it.
    m_current = m_view.isEmpty() ? -1 : qBound(0, before, int(m_view.size()) - 1);
    for (int row = 0; row < m_view.size(); ++row)
        if (m_records.at(m_view.at(row)).id == wanted)
            m_current = row;
}

// An empty column name brings back the order of m_records, in which the rows were read and added.
void DataSet::sort(const QString &column, bool descending)
{
    m_sortColumn = column;
    const int before = std::exchange(m_sortField, column.isEmpty() ? -1 : indexOf(column));
    if (before < 0 && m_sortField < 0)
        return;
    m_descending = descending;
    show(bookmark());
    emit rowsChanged();
}

void DataSet::setRecNo(int row)
{
    // A row out of range is ignored without an error.
    if (row < 0 || row >= recordCount() || row == m_current)
        return;
    // Leaving a row posts it. If that throws, the row stays current.
    if (m_state != State::Browse)
        post();
    // post() runs beforePost and may rebuild the view, so the number is limited again to the rows
    // there are now.
    m_current = qMin(row, recordCount() - 1);
    emit currentChanged();
}

bool DataSet::next()
{
    if (m_current + 1 >= recordCount())
        return false;
    setRecNo(m_current + 1);
    return true;
}

// Goes to the first match from the top, comparing as texts. A value missing from the list counts
// as an empty text, and an unknown column throws before the search starts.
bool DataSet::locate(const QStringList &columns, const QVariantList &values)
{
    QList<int> fields;
    for (const QString &column : columns)
        fields << indexOf(column);
    for (int row = 0; row < recordCount(); ++row) {
        const Record &record = m_records.at(m_view.at(row));
        bool same = true;
        for (int i = 0; same && i < fields.size(); ++i)
            same = sameText(record.values.at(fields.at(i)).toString(), values.value(i).toString());
        if (same) {
            setRecNo(row);
            return true;
        }
    }
    return false;
}

// The id of the row, which stays the same when sorting or removing changes row numbers; 0 when
// there is no row.
qint64 DataSet::bookmark(int row) const
{
    const Record *record = recordAt(row);
    return record ? record->id : 0;
}

bool DataSet::goTo(qint64 bookmark)
{
    for (int row = 0; row < recordCount(); ++row)
        if (m_records.at(m_view.at(row)).id == bookmark) {
            setRecNo(row);
            return true;
        }
    return false;
}

int DataSet::indexOf(ColumnName column) const
{
    const int at = m_index.value(column.hash(), -1);
    if (at < 0)
        throw Error(isActive() ? QStringLiteral("A field was asked for that %1 doesn't have.").arg(m_table->name)
                               : QStringLiteral("The dataset isn't open."));
    return at;
}

// A negative row means the current one. The pointer holds only until m_records changes.
const DataSet::Record *DataSet::recordAt(int row) const
{
    if (row < 0)
        row = m_current;
    return row >= 0 && row < recordCount() ? &m_records.at(m_view.at(row)) : nullptr;
}

DataSet::Record &DataSet::current()
{
    if (m_current < 0)
        throw Error(QStringLiteral("There is no row to change."));
    return m_records[m_view.at(m_current)];
}

// An unknown column throws even when there is no row; a missing row gives an invalid value.
QVariant DataSet::value(ColumnName column, int row) const
{
    const int field = indexOf(column);
    const Record *record = recordAt(row);
    return record ? record->values.at(field) : QVariant();
}

// What the database held when the row was read or last written. For a new row these are the
// defaults it started with.
QVariant DataSet::original(ColumnName column, int row) const
{
    const int field = indexOf(column);
    const Record *record = recordAt(row);
    return record ? record->original.at(field) : QVariant();
}

QString DataSet::text(ColumnName column, int row) const
{
    return valueText(value(column, row), m_types.at(indexOf(column)));
}

bool DataSet::isNew(int row) const
{
    const Record *record = recordAt(row);
    return record && record->pending == Pending::Inserted;
}

Type DataSet::fieldType(ColumnName column) const
{
    return m_types.at(indexOf(column));
}

// 0, which means no limit, also for a field that the table doesn't have.
int DataSet::width(ColumnName column) const
{
    const int base = m_baseColumn.at(indexOf(column));
    return base < 0 ? 0 : m_table->columns.at(base).width;
}

// The one way by which values enter a row. It opens an edit even if the value turns out to be the
// same, and throws when there is no row.
void DataSet::put(int field, const QVariant &value, const QString &unfinished)
{
    edit();
    const int base = m_baseColumn.at(field);
    const bool key = base >= 0 && m_table->columns.at(base).key;
    QVariant stored = value;
    // An empty text becomes null, except in a key: there it stays an empty text, because "KEY = ?"
    // finds no null.
    if (m_types.at(field) == Type::Text && value.toString().isEmpty())
        stored = key ? QVariant(QString("")) : QVariant();
    if (stored.isNull() && unfinished.isEmpty() && base >= 0) // what is never missing has its default
        stored = typedValue(m_table->columns.at(base).fallback, m_types.at(field));
    Record &record = current();
    QVariant &held = record.values[field];
    // A null can compare equal to a value such as 0, so being null is compared as well. A listener
    // that sets the same value again ends here, without another signal.
    if (held == stored && held.isNull() == stored.isNull() && record.unfinished.value(field) == unfinished)
        return;
    held = stored;
    if (unfinished.isEmpty())
        record.unfinished.remove(field);
    else
        record.unfinished.insert(field, unfinished);
    emit fieldChanged(m_names.at(field));
}

void DataSet::setValue(ColumnName column, const QVariant &value)
{
    const int field = indexOf(column);
    put(field, typedValue(value, m_types.at(field)));
}

void DataSet::setText(ColumnName column, const QString &text)
{
    const int field = indexOf(column);
    put(field, valueFromText(text, m_types.at(field)));
}

// Keeps a text that isn't a value yet beside a null value. requireFinished() refuses to write the
// row until a proper value replaces it.
void DataSet::setUnfinished(ColumnName column, const QString &typed)
{
    put(indexOf(column), {}, typed);
}

QString DataSet::unfinished(ColumnName column, int row) const
{
    const int field = indexOf(column);
    const Record *record = recordAt(row);
    return record ? record->unfinished.value(field) : QString();
}

bool DataSet::goToUnfinished()
{
    for (int row = 0; row < recordCount(); ++row)
        if (!m_records.at(m_view.at(row)).unfinished.isEmpty()) {
            setRecNo(row);
            return true;
        }
    return false;
}

// Leaves the unfinished row current, so that the user stands where the error is. Anything but a
// date counts as a number.
void DataSet::requireFinished()
{
    if (!goToUnfinished())
        return;
    const auto text = current().unfinished.constBegin();
    throw userError(m_types.at(text.key()) == Type::DateTime ? "NO_DATE" : "NO_NUMBER", text.value());
}

void DataSet::setState(State state)
{
    if (m_state == state)
        return;
    m_state = state;
    emit stateChanged();
}

void DataSet::edit()
{
    if (m_state == State::Edit || m_state == State::Insert)
        return;
    // The copy is made once for each edit. Further changes before post() leave it alone, so
    // cancel() undoes them together.
    m_before = current();
    setState(State::Edit);
}

void DataSet::append(const Fields &fields)
{
    if (!isActive())
        throw Error(QStringLiteral("The dataset isn't open."));
    if (m_state != State::Browse)
        post();
    Record record {.id = m_nextId++, .pending = Pending::Inserted};
    for (int i = 0; i < m_names.size(); ++i) {
        const int base = m_baseColumn.at(i);
        record.values << (base < 0 ? QVariant() : typedValue(m_table->columns.at(base).fallback, m_types.at(i)));
    }
    record.original = record.values;
    // The row to return to if the new one is cancelled. The setValue() calls below don't replace
    // it, since edit() does nothing in Insert.
    m_before = isEmpty() ? Record() : current();
    m_records << record;
    m_view << int(m_records.size()) - 1; // the last one, until the next post sorts it
    m_current = recordCount() - 1;
    setState(State::Insert);
    emit rowsChanged();
    emit currentChanged();
    // Set last, when the new row is current and listeners know of it, so that each value is
    // announced for the right row.
    for (const auto &[column, value] : fields)
        setValue(column, value);
}

void DataSet::post()
{
    if (m_state != State::Edit && m_state != State::Insert)
        return;
    // Runs while the edit is still open: it can set further values, or throw to keep the row from
    // being posted.
    if (beforePost)
        beforePost();
    const qint64 place = current().id;
    const State before = m_state;
    // Must come before updateBatch(), which calls post() itself and would otherwise go round
    // without end.
    setState(State::Browse);
    if (m_writes == Writes::AtPost) {
        try {
            updateBatch();
        } catch (const Error &) {
            // The edit is open again with m_before untouched, so the user can correct the row or
            // cancel.
            setState(before);
            throw;
        }
    }
    if (m_sortField >= 0) {
        show(place);
        emit rowsChanged();
    }
}

// Undoes the open edit alone. What earlier posts changed in the row stays pending.
void DataSet::cancel()
{
    if (m_state != State::Edit && m_state != State::Insert)
        return;
    if (m_state == State::Edit) {
        current().values = m_before.values;
        current().unfinished = m_before.unfinished;
    } else {
        m_records.removeAt(m_view.at(m_current));
    }
    setState(State::Browse);
    show(m_before.id);
    emit rowsChanged();
    emit currentChanged();
}

void DataSet::remove()
{
    if (m_state == State::Insert) {
        m_before = {}; // what takes its place is the current row, as behind others
        return cancel();
    }
    if (m_state == State::Edit)
        cancel();
    Record &record = current();
    // A row that the database never had is simply dropped. Others are only marked and leave the
    // view; write() deletes them later.
    if (record.pending == Pending::Inserted)
        m_records.removeAt(m_view.at(m_current));
    else
        record.pending = Pending::Removed;
    show(0);
    if (m_writes == Writes::AtPost)
        updateBatch();
    emit rowsChanged();
    emit currentChanged();
}

void DataSet::changeWhere(const std::function<bool(int row)> &condition, const std::function<void()> &change)
{
    // Ids are collected before the first change, because a change can sort the view anew and so
    // shift the row numbers.
    QList<qint64> rows;
    for (int row = 0; row < recordCount(); ++row)
        if (condition(row))
            rows << bookmark(row);
    if (rows.isEmpty())
        return;
    const qint64 place = bookmark();
    {
        // One set of signals at the end stands for those of each row. Moving on to the next row
        // posts the one before.
        const QSignalBlocker quiet(this);
        for (const qint64 row : rows) {
            goTo(row);
            change();
        }
        goTo(place);
    }
    // If the last row changed is also the one to return to, goTo() doesn't post it, and the state
    // is still Edit.
    emit stateChanged();
    emit rowsChanged();
    emit currentChanged();
}

// Makes isChanged() true without a changed row, so that updateBatch() goes through its transaction
// even with nothing to write.
void DataSet::touch()
{
    m_touched = true;
    emit stateChanged();
}

bool DataSet::isChanged() const
{
    return m_touched || std::any_of(m_records.begin(), m_records.end(), [](const Record &record) {
        return record.pending != Pending::None || record.isEdited();
    });
}

// Goes back to the state last read or written: new rows vanish, removed ones reappear, and typed
// texts that were unfinished are forgotten.
void DataSet::cancelBatch()
{
    if (!isActive())
        return;
    if (m_state != State::Browse)
        cancel();
    const qint64 place = bookmark();
    m_records.removeIf([](const Record &record) { return record.pending == Pending::Inserted; });
    for (Record &record : m_records) {
        record.values = record.original;
        record.unfinished.clear();
        record.pending = Pending::None;
    }
    m_touched = false;
    show(place);
    emit rowsChanged();
    emit currentChanged();
}

void DataSet::updateBatch()
{
    if (!isActive())
        return;
    // With Writes::AtPost this may write the batch already; then nothing is changed any more and
    // the next test returns.
    post();
    if (!isChanged())
        return;
    // Checked before the transaction starts, so that an unfinished field costs no statement.
    requireFinished();
    Transaction transaction(Connection::instance(), Transaction::PartOfAnother);
    // This one may fail or one around it: then everything written here is pending again.
    const auto undo = std::make_shared<QList<Record>>();
    // Registered before write(), so that a failure half way finds what was recorded until then.
    // The list is shared because the hook can outlive this call when an outer transaction goes on.
    // Later hooks run first, so several batches are undone from the newest to the oldest.
    transaction.afterRollback([self = QPointer(this), undo, touched = m_touched] {
        if (self && touched)
            self->touch();
        if (self)
            self->restore(*undo);
    });
    write(*undo);
    // Cleared before the commit: if that fails, the hook sets it again.
    m_touched = false;
    transaction.commit();
}

// For NAME and the key ID it gives: UPDATE T SET NAME = ? WHERE ID = ? AND NAME IS NOT DISTINCT
// FROM ?. A plain "=" would never match an old value that is null.
QString DataSet::updateSql(const QList<int> &fields) const
{
    QStringList settings, unchanged;
    for (const int i : fields) {
        settings << m_names.at(i) + " = ?";
        unchanged << " AND " + m_names.at(i) + " IS NOT DISTINCT FROM ?";
    }
    return "UPDATE " + m_table->name + " SET " + settings.join(", ") + " WHERE " + m_table->key.join(" = ? AND ") + " = ?"
        + unchanged.join("");
}

// True when the row in the database holds these fields already: the answer to a commit may have been lost on its way.
bool DataSet::isStored(const Record &record, const QList<int> &fields) const
{
    QStringList conditions;
    QVariantList values;
    for (const int i : fields) {
        conditions << m_names.at(i) + " IS NOT DISTINCT FROM ?";
        values << record.values.at(i);
    }
    for (const QString &column : m_table->key) {
        conditions << column + " = ?";
        // The present key, not the original one: if the earlier attempt did get through, the row
        // is stored under it.
        values << record.values.at(indexOf(column));
    }
    const QString sql = "SELECT COUNT(*) AS N FROM " + m_table->name + " WHERE " + conditions.join(" AND ");
    return Connection::instance().read(sql, values).first().toInt("N") == 1;
}

// Writes removals first, so that a key may move from one row to another, then changes, then new rows.
void DataSet::write(QList<Record> &undo)
{
    Connection &db = Connection::instance();
    // The query must have read the key columns, or indexOf() throws here before anything is
    // written.
    QList<int> keyFields;
    for (const QString &column : m_table->key)
        keyFields << indexOf(column);

    const qint64 place = bookmark();
    const QString removal = "DELETE FROM " + m_table->name + " WHERE " + m_table->key.join(" = ? AND ") + " = ?";
    for (const Record &record : std::as_const(m_records)) {
        if (record.pending != Pending::Removed)
            continue;
        undo << record;
        // The original key, as the database knows the row by that even if it was edited. The
        // number of deleted rows isn't looked at, so one that is gone already is no error.
        QVariantList key;
        for (const int i : keyFields)
            key << record.original.at(i);
        db.run(removal, key);
    }

    // Only changed columns are written and compared: what others changed beside them stays.
    QHash<QList<int>, QString> updates;
    for (Record &record : m_records) {
        if (record.pending != Pending::None || !record.isEdited())
            continue;
        QList<int> changed;
        for (int i = 0; i < m_names.size(); ++i)
            if (m_baseColumn.at(i) >= 0 && !same(record.values.at(i), record.original.at(i)))
                changed << i;
        // Copied before original is overwritten below, or a rollback couldn't bring the old state
        // back.
        undo << record;
        if (!changed.isEmpty()) {
            auto update = updates.find(changed);
            if (update == updates.end())
                update = updates.insert(changed, updateSql(changed));
            // In the order of the "?" in updateSql(): new values, original key, old values. For
            // row 7 whose city goes from Rome to Oslo: Oslo, 7, Rome.
            QVariantList values;
            for (const int i : changed)
                values << record.values.at(i);
            for (const int i : keyFields)
                values << record.original.at(i);
            for (const int i : changed)
                values << record.original.at(i);
            // No row matches when somebody else changed one of these columns or removed the row,
            // but also when an earlier attempt was stored after all. isStored() tells them apart;
            // otherwise the error undoes the whole batch.
            if (db.run(*update, values) != 1 && !isStored(record, changed))
                throw userError("SOMEONE_ELSE", {});
        }
        record.original = record.values;
    }

    for (Record &record : m_records) {
        if (record.pending != Pending::Inserted)
            continue;
        Fields fields;
        QList<int> filled;
        int identity = -1;
        for (int i = 0; i < m_names.size(); ++i) {
            if (m_baseColumn.at(i) < 0)
                continue;
            const Column &column = m_table->columns.at(m_baseColumn.at(i));
            if (column.type == Type::Identity)
                identity = i;
            // Nulls are left out of the INSERT, which leaves such columns to the database.
            if (record.values.at(i).isNull())
                continue;
            fields << qMakePair(column.name, record.values.at(i));
            filled << i;
        }
        undo << record;
        // After a rollback the row may be in the database nevertheless, and a second INSERT would
        // meet its own key. With an identity column this can't be checked, since the number isn't
        // known beforehand.
        const bool stored = m_repeated && identity < 0 && isStored(record, filled);
        const QVariant number = stored ? QVariant() : insertData(m_table->name, fields);
        if (identity >= 0)
            record.values[identity] = number;
        record.original = record.values;
        record.pending = Pending::None;
    }
    // Only now, after the loops over m_records. The copies in undo can still bring these rows
    // back.
    m_records.removeIf([](const Record &record) { return record.pending == Pending::Removed; });
    m_repeated = false;
    show(place);
}

// Makes rows pending again after a rollback; what was typed since stays.
void DataSet::restore(const QList<Record> &undo)
{
    const qint64 place = bookmark();
    // Tells the next write() to look whether new rows are stored already.
    m_repeated = true;
    for (const Record &old : undo) {
        // A binary search, which relies on ids ascending in m_records; inserting at the place
        // found keeps them so.
        const auto found = std::lower_bound(
            m_records.begin(), m_records.end(), old.id, [](const Record &record, qint64 id) { return record.id < id; });
        if (found == m_records.end() || found->id != old.id) {
            m_records.insert(found, old);
            continue;
        }
        // The values stay. If Rome was written as Oslo and Bergen typed since, original is Rome
        // again, and the next update sets Bergen where the database still has Rome.
        found->original = old.original;
        found->pending = old.pending;
        for (int i = 0; i < m_names.size(); ++i) // the number that the database had given is void
            if (const int base = m_baseColumn.at(i); base >= 0 && m_table->columns.at(base).type == Type::Identity)
                found->values[i] = old.values.at(i);
    }
    show(place);
    emit rowsChanged();
    emit currentChanged();
}
