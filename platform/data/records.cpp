#include "platform/data/records.h"

#include <QFile>
#include <QRegularExpression>

namespace {

// "today", "today+3" or "today-14 09:30"; anything else is left to the column's type.
QVariant valueOf(const QString &text, Type type)
{
    static const QRegularExpression counted("\\Atoday([+-]\\d+)?(?: (\\d\\d:\\d\\d))?\\z");
    if (type == Type::DateTime)
        if (const auto match = counted.match(text); match.hasMatch())
            return QDateTime(QDate::currentDate().addDays(match.captured(1).toInt()),
                match.captured(2).isEmpty() ? QTime(0, 0) : QTime::fromString(match.captured(2), "HH:mm"));
    return valueFromText(QString(text).replace("\\n", "\n"), type);
}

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
    int at = 0;

    static int indent(const QString &line)
    {
        int width = 0;
        while (width < line.size() && line.at(width) == ' ')
            ++width;
        return width;
    }

    // Reads the rows that stand further in than `outer`, and the columns of the row that owns them.
    void read(int outer, Record &owner)
    {
        static const QRegularExpression parts("\\A(\\S+)(?:\\s+(.*\\S))?\\s*\\z");
        while (at < lines.size()) {
            const QString line = lines.at(at);
            const int here = indent(line);
            if (line.trimmed().isEmpty() || line.at(here) == '#') {
                ++at;
                continue;
            }
            if (here <= outer)
                return;
            ++at;
            const auto match = parts.match(line.mid(here));
            const QString name = match.captured(1), value = match.captured(2);
            if (value.isEmpty()) {
                Record child {inLine(at, [&] { return &Catalogue::instance().table(name); })};
                read(here, child);
                owner.children.push_back(std::move(child));
            } else {
                owner.fields << inLine(at, [&] {
                    if (!owner.table)
                        throw Error(QStringLiteral("%1 stands outside of a row.").arg(name));
                    if (!owner.table->has(name))
                        throw Error(QStringLiteral("%1 has no column %2.").arg(owner.table->name, name));
                    const Column &column = owner.table->column(name);
                    return qMakePair(column.name, valueOf(value, column.type));
                });
            }
        }
    }
};

using Around = QHash<QString, QVariant>; // what a row takes over

// The highest number that the rows of a table have below their parent.
int lastNumber(const Table &table, const Around &around)
{
    Where siblings;
    for (const QString &name : table.key.mid(0, table.key.size() - 1))
        siblings.is(name, around.value(name));
    return selectRows(table.name, siblings, table.key.last() + " DESC", table.key.last()).first().toInt(table.key.last());
}

// Gives the rows below `parent` their running numbers, and the parent the next free ones.
void number(Record &parent, const Around &around, bool onlyNew)
{
    QHash<QString, int> last; // by table
    for (Record &child : parent.children) {
        const Column *own = child.table->key.isEmpty() ? nullptr : &child.table->column(child.table->key.last());
        if (!parent.table || !own || own->type != Type::Integer || own->fallback.isValid() || child.has(own->name)
            || parent.has(own->name))
            continue;
        if (onlyNew && !last.contains(child.table->name))
            last[child.table->name] = lastNumber(*child.table, around);
        const int id = ++last[child.table->name];
        child.set(own->name, id);
        if (!own->counter.isEmpty() && parent.table->has(own->counter))
            parent.set(own->counter, id + 1);
    }
}

int write(Record &record, Around around, bool onlyNew = false)
{
    int rows = 0;
    if (record.table) {
        Where key;
        QString identity;
        for (const QString &name : record.table->key) {
            if (record.table->column(name).type == Type::Identity)
                identity = name;
            else if (!record.has(name) && around.contains(name))
                record.set(name, around.value(name));
        }
        for (const auto &[name, value] : record.fields) {
            around[name] = value;
            if (record.table->key.contains(name))
                key.is(name, value);
        }
        const bool known = !record.table->key.isEmpty() && (identity.isEmpty() || record.has(identity));
        if (onlyNew && known && countRows(record.table->name, key) > 0)
            return 0;
        number(record, around, onlyNew);
        if (onlyNew || !known || updateData(record.table->name, record.fields, key) == 0) {
            const QVariant id = insertData(record.table->name, record.fields);
            if (!identity.isEmpty())
                around[identity] = id;
        }
        ++rows;
    }
    for (Record &child : record.children)
        rows += write(child, around, onlyNew);
    return rows;
}

}

bool Record::has(const QString &column) const
{
    return std::any_of(fields.begin(), fields.end(), [&](const auto &field) { return field.first == column; });
}

QVariant Record::value(const QString &column) const
{
    for (const auto &[name, value] : fields)
        if (name == column)
            return value;
    return {};
}

void Record::set(const QString &column, const QVariant &value)
{
    fields.removeIf([&](const auto &field) { return field.first == column; });
    fields << qMakePair(column, value);
}

std::vector<Record> readRecords(const QString &text)
{
    Parser parser {text.split('\n')};
    Record all;
    parser.read(-1, all);
    return std::move(all.children);
}

int insertRecord(Record record)
{
    Transaction t;
    const int rows = write(record, {}, true);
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
    return QString::fromUtf8(file.readAll());
}

int writeRecordsFile(const QString &path, void (*change)(std::vector<Record> &records))
{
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
