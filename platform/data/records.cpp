/*
 * Turns indented text into a tree of rows and writes that tree to the database. The parser walks
 * the lines with one shared position and hangs each row below the one it is indented under; the
 * outermost rows hang on a root without a table. Writing goes from parent to child: a row
 * completes its key from the values handed down, numbers its children, is updated or else
 * inserted, and hands its own values on. A transaction is committed only after the last row, so
 * the order of the steps within it matters but no half tree is committed.
 */
#include "platform/data/records.h"

#include <QFile>
#include <QRegularExpression>

namespace {

// "today", "today+3" or "today-14 09:30"; anything else is left to the column's type.
QVariant valueOf(const QString &text, Type type)
{
    // "today-14 09:30" captures "-14" and "09:30". For "today" alone both captures are empty:
    // toInt() then gives 0 days and the time becomes midnight.
    static const QRegularExpression counted("\\Atoday([+-]\\d+)?(?: (\\d\\d:\\d\\d))?\\z");
    if (type == Type::DateTime)
        if (const auto match = counted.match(text); match.hasMatch())
            return clockTime(QDate::currentDate().addDays(match.captured(1).toInt()),
                match.captured(2).isEmpty() ? QTime(0, 0) : QTime::fromString(match.captured(2), "HH:mm"));
    return valueFromText(QString(text).replace("\\n", "\n"), type);
}

// Runs the work and puts the line's number in front of an Error's text. The return type `auto`
// would copy a returned reference, so the work hands back a pointer where the object itself is
// meant.
template <typename Work>
auto inLine(int line, Work work)
{
    try {
        return work();
    } catch (const Error &error) {
        throw Error(QStringLiteral("Line %1: %2").arg(line).arg(error.text()));
    }
}

struct Parser
{
    QStringList lines;
    // The line to be read next, counted from 0; messages count from 1. All levels of the recursion
    // share it.
    int at = 0;

    // A tab leads to the next eighth column, as on a terminal.
    static int indent(const QString &line)
    {
        int width = 0;
        for (const QChar c : line) {
            if (c != ' ' && c != '\t')
                break;
            // A tab fills up to the next multiple of 8: behind two blanks it adds 8 - 2 % 8 = 6
            // and leads to 8, at 8 it adds 8 and leads to 16.
            width += c == ' ' ? 1 : 8 - width % 8;
        }
        return width;
    }

    // Goes to the next line that says something. False when that stands no further in than `outer`, or when there is none.
    bool findLine(int outer)
    {
        // The line found isn't consumed. When it stands too far out for this row, each outer level
        // asks again with its own indentation until one takes it.
        for (; at < lines.size(); ++at)
            if (const QString line = lines.at(at).trimmed(); !line.isEmpty() && line.at(0) != '#')
                return indent(lines.at(at)) > outer;
        return false;
    }

    // Reads a column of the owner, or a row that belongs to it with all below.
    void readLine(Record &owner)
    {
        // The first word, then the rest without the blanks around it. A carriage return at the end
        // counts as a blank here, so it neither gets into a value nor makes a row's line look like
        // a column.
        static const QRegularExpression parts("\\A\\s*(\\S+)(?:\\s+(.*\\S))?\\s*\\z");
        const int here = indent(lines.at(at)), number = at + 1;
        const auto match = parts.match(lines.at(at++));
        const QString name = match.captured(1), value = match.captured(2);
        if (value.isEmpty()) {
            // The reference stays valid during the recursion: that adds to the child's own
            // children, not to the owner's. The child exists before its table is looked up, so an
            // unknown name leaves one without a table.
            Record &child = owner.children.emplace_back();
            child.table = inLine(number, [&] { return &Catalogue::instance().table(name); });
            while (findLine(here))
                readLine(child);
            return;
        }
        owner.fields << inLine(number, [&] {
            if (!owner.table)
                throw Error(QStringLiteral("%1 stands outside of a row.").arg(name));
            if (!owner.table->has(name))
                throw Error(QStringLiteral("%1 has no column %2.").arg(owner.table->name, name));
            const Column &column = owner.table->column(name);
            return qMakePair(column.name, valueOf(value, column.type));
        });
    }
};

using Around = QHash<QString, QVariant>; // what a row takes over

// The running number of a row whose siblings have other parents too, such as a container of a voucher that was corrected. What
// is there already keeps its number, what is new comes after all others.
int sharedNumber(const Record &child, const QString &number, const Around &around, int last)
{
    // The key without the number tells the siblings. With the child's own fields added it tells
    // whether this very row is there: then its number is used again. Otherwise, with 2 given out
    // here and 5 the highest in the table, the new one gets 6.
    Where siblings;
    for (const QString &name : child.table->key)
        if (name != number)
            siblings.is(name, around.value(name));
    Where same = siblings;
    for (const auto &[column, value] : child.fields)
        same.is(column, value);
    if (const Row known = selectRow(child.table->name, same); known.exists())
        return known.toInt(number);
    return qMax(last, selectRows(child.table->name, siblings, number + " DESC", number).first().toInt(number)) + 1;
}

// The column that counts a row among its siblings, if there is one.
const Column *runningNumber(const Record &child, const Record &parent)
{
    // Null when the last key column isn't a plain counter. If the parent names the same column,
    // the child takes the value over as part of its key instead of being counted.
    const QStringList &key = child.table->key;
    const Column *own = key.isEmpty() ? nullptr : &child.table->column(key.last());
    return own && own->type == Type::Integer && !own->fallback.isValid() && !parent.has(own->name) ? own : nullptr;
}

// Gives the rows below `parent` that have none their running numbers, and the parent the next free ones.
void number(Record &parent, const Around &around)
{
    // Numbers written by hand are collected first, wherever they stand: with one child without a
    // number followed by one with 5, the first gets 6.
    QHash<QString, int> last; // by table
    for (const Record &child : parent.children)
        if (const Column *own = runningNumber(child, parent))
            last[child.table->name] = qMax(last.value(child.table->name), child.value(own->name).toInt());
    const QStringList &above = parent.table->key;
    for (Record &child : parent.children) {
        const Column *own = runningNumber(child, parent);
        if (!own || child.has(own->name))
            continue;
        const QStringList &key = child.table->key;
        int &highest = last[child.table->name];
        // A part of the parent's key that is missing in the child's key means that rows of other
        // parents are counted in the same sequence; then the database has to be asked.
        const bool isShared = !std::all_of(above.begin(), above.end(), [&](const QString &name) { return key.contains(name); });
        const int id = isShared ? sharedNumber(child, own->name, around, highest) : highest + 1;
        highest = qMax(highest, id);
        child.set(own->name, id);
        if (!own->counter.isEmpty() && parent.table->has(own->counter))
            parent.set(own->counter, id + 1);
    }
}

// Writes the row, then all below it, and returns how many rows that were. `around` is a copy, so
// what a row adds reaches its own children but not its siblings.
int write(Record &record, Around around)
{
    const Table &table = *record.table;
    Where key;
    QString identity;
    for (const QString &name : table.key) {
        if (table.column(name).type == Type::Identity)
            identity = name;
        else if (!record.has(name) && around.contains(name))
            record.set(name, around.value(name));
        else if (!record.has(name) && !table.column(name).fallback.isValid()) // it would change all that share the rest
            throw Error(QStringLiteral("%1 has no %2.").arg(table.name, name));
    }
    for (const auto &[name, value] : record.fields) {
        around[name] = value;
        if (table.key.contains(name))
            key.is(name, value);
    }
    for (const QString &column : Catalogue::instance().link(table.name))
        if (!around.contains(column)) // what it leaves out is empty in its details too
            around[column] = "";
    // Has to come before the row is written, since it may set a counter among the row's fields.
    number(record, around);
    // Without a key nothing would narrow the update, and without its identity the row can't be
    // there yet: both are inserted at once. Otherwise an update that meets no row leads to the
    // insert.
    const bool known = !table.key.isEmpty() && (identity.isEmpty() || record.has(identity));
    if (!known || updateData(table.name, record.fields, key) == 0) {
        const QVariant id = insertData(table.name, record.fields);
        // The children need the number that the database has just given. After an update it is
        // among the row's fields and so handed down already.
        if (!identity.isEmpty())
            around[identity] = id;
    }
    int rows = 1;
    for (Record &child : record.children)
        rows += write(child, around);
    return rows;
}

}

bool Record::has(const QString &column) const
{
    return std::any_of(fields.begin(), fields.end(), [&](const auto &field) { return field.first == column; });
}

// Null for a column that isn't named as well as for one without a value; has() tells them apart.
QVariant Record::value(const QString &column) const
{
    for (const auto &[name, value] : fields)
        if (name == column)
            return value;
    return {};
}

// Replaces the column's value, so that no column is named twice in a statement. It moves to the
// end of the fields.
void Record::set(const QString &column, const QVariant &value)
{
    fields.removeIf([&](const auto &field) { return field.first == column; });
    fields << qMakePair(column, value);
}

std::vector<Record> readEachRecord(const QString &text)
{
    Parser parser {text.split('\n')};
    Record all;
    while (parser.findLine(-1)) {
        const size_t read = all.children.size();
        try {
            parser.readLine(all);
        } catch (const Error &error) {
            // A fault may come before or after the row was added. Either way exactly one record is
            // left for it, with the fault as its mark.
            all.children.resize(read + 1);
            all.children.back().fault = error.text();
            while (parser.findLine(0))
                ++parser.at;
        }
    }
    // A member isn't moved by a plain return; without this the whole tree would be copied.
    return std::move(all.children);
}

// All or nothing: the first fault is thrown, even if other rows were read well.
std::vector<Record> readRecords(const QString &text)
{
    std::vector<Record> all = readEachRecord(text);
    for (const Record &record : all)
        if (!record.fault.isEmpty())
            throw Error(record.fault);
    return all;
}

int writeRecord(Record record)
{
    Transaction t;
    const int rows = write(record, {});
    t.commit();
    return rows;
}

static int writeAll(std::vector<Record> records)
{
    Transaction t;
    int rows = 0;
    for (Record &record : records)
        rows += write(record, {});
    t.commit();
    return rows;
}

int writeRecords(const QString &text)
{
    return writeAll(readRecords(text));
}

QString recordsText(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        throw Error(QStringLiteral("%1 can't be read.").arg(path));
    const QByteArray text = file.readAll();
    // Checked first because fromUtf8() would silently put replacement characters in the place of
    // wrong bytes.
    if (!text.isValidUtf8())
        throw Error(QStringLiteral("%1 isn't written in UTF-8.").arg(path));
    return QString::fromUtf8(text);
}

int writeRecordsFile(const QString &path, void (*change)(std::vector<Record> &records))
{
    // Outside of the `try`, as its errors name the path already. `change` runs before the
    // transaction begins.
    const QString text = recordsText(path);
    try {
        std::vector<Record> records = readRecords(text);
        if (change)
            change(records);
        return writeAll(std::move(records));
    } catch (const Error &error) {
        throw Error(path + ": " + error.text());
    }
}
