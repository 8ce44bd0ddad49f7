/*
 * Turns the text of tables.txt, built into the program, into the tables and columns that other
 * code looks up by name. The first call of instance() reads it all, and a mistake found there is
 * thrown as an Error. read() takes the lines in order, adds the history tables, then indexes each
 * table and only at the end resolves aliases. After that table(), family() and link() just look
 * things up, and the order of the tables in the file decides what the last two return.
 */
#include "platform/data/catalogue.h"
#include "platform/data/error.h"

#include <QFile>
#include <QRegularExpression>

namespace {

const QHash<QString, Type> types {{"text", Type::Text}, {"int", Type::Integer}, {"num", Type::Number}, {"real", Type::Real},
    {"bool", Type::Boolean}, {"date", Type::DateTime}, {"identity", Type::Identity}};

// "CR_ADDR1..4 text(35) key copy=null" gives four columns.
QList<Column> columnsOf(const QStringList &words)
{
    // The prefix is matched lazily so that the first number keeps all its digits: "LINE10..12"
    // gives LINE10, LINE11 and LINE12, where a greedy match would take "LINE1" as the prefix and
    // count from 0.
    static const QRegularExpression range("^(\\w*?)(\\d+)\\.\\.(\\d+)$"), form("^(\\w+)(?:\\((\\d+)\\))?(?:=(.*))?$");
    Column column;
    const auto type = form.match(words.value(1));
    if (!types.contains(type.captured(1)))
        throw Error("tables.txt: unknown type in " + words.join(' '));
    column.type = types.value(type.captured(1));
    column.width = type.captured(2).toInt();
    if (type.hasCaptured(3))
        column.fallback = column.type == Type::Text ? QVariant(type.captured(3)) : type.captured(3).toInt();
    for (const QString &word : words.mid(2)) {
        if (word == "key")
            column.key = true;
        else if (word == "names")
            column.names = true;
        else if (word.startsWith("copy="))
            column.copy = word.mid(5);
        else if (word.startsWith("next="))
            column.counter = word.mid(5);
        else if (word == "index")
            column.index = Column::LookUp;
        else if (word == "search")
            column.index = Column::Search;
        else
            throw Error("tables.txt: unknown word in " + words.join(' '));
    }
    // A default makes a column required just as being in the key does.
    column.required = column.key || column.fallback.isValid();
    QList<Column> columns;
    const auto span = range.match(words.first());
    if (!span.hasMatch()) {
        column.name = words.first();
        return {column};
    }
    for (int n = span.captured(2).toInt(); n <= span.captured(3).toInt(); ++n) {
        column.name = span.captured(1) + QString::number(n);
        columns << column;
    }
    return columns;
}

// Expects a table that index() hasn't seen yet, since the key is gathered there from the columns'
// flags. With VERSION in the key, a history can hold several states of one row.
Table historyOf(const Table &table)
{
    Table history = table;
    history.name += "_HISTORY";
    history.family = "history";
    history.history = false;
    Column version {.name = "VERSION", .type = Type::Integer, .key = true, .required = true};
    history.columns.removeIf([](const Column &column) { return column.name == "VERSION"; });
    history.columns.insert(1, version);
    for (Column &column : history.columns)
        column.index = Column::None;
    // The history repeats the number of the live row, so the database mustn't hand out a new one.
    if (history.columns.first().type == Type::Identity)
        history.columns.first().type = Type::Integer;
    return history;
}

}

const Column &Table::column(ColumnName name) const
{
    const int at = indexOf(name);
    if (at < 0)
        throw Error(QStringLiteral("Table %1 lacks a column that was asked for.").arg(this->name));
    return columns.at(at);
}

QStringList Table::names() const
{
    QStringList names;
    for (const Column &column : columns)
        names << column.name;
    return names;
}

// Has to run again after any change of the columns, as it stores their positions; it clears the
// old results first.
void Table::index()
{
    key.clear();
    namedBy.clear();
    m_index.clear();
    for (int i = 0; i < columns.size(); ++i) {
        m_index.insert(ColumnName(columns.at(i).name).hash(), i);
        if (columns.at(i).key)
            key << columns.at(i).name;
        if (columns.at(i).names)
            namedBy << columns.at(i).name;
    }
}

const Catalogue &Catalogue::instance()
{
    static const Catalogue catalogue;
    return catalogue;
}

Catalogue::Catalogue()
{
    QFile file(":/data/tables.txt");
    if (!file.open(QIODevice::ReadOnly))
        throw Error("The table catalogue is missing from the program.");
    read(QString::fromUtf8(file.readAll()));
}

// A column line belongs to the table begun last, so a table line must come before any of them.
void Catalogue::read(const QString &text)
{
    QList<QStringList> aliases;
    const auto named = [&](const QString &name) {
        for (Table &table : m_tables)
            if (table.name == name)
                return &table;
        throw Error("tables.txt: no table " + name);
    };
    for (const QString &line : text.split('\n')) {
        const QStringList words = line.simplified().split(' ', Qt::SkipEmptyParts);
        if (words.isEmpty() || words.first().startsWith('#'))
            continue;
        if (words.first() == "alias") {
            aliases << words;
        } else if (words.first() != "table") {
            m_tables.back().columns << columnsOf(words);
        } else {
            Table table;
            table.name = words.value(1);
            table.family = words.value(2);
            table.history = words.contains("history");
            if (const auto at = words.indexOf("of"); at > 0)
                table.parent = words.value(at + 1);
            // The model must stand further up in the file. The word after its name is skipped, and
            // the rest are columns to leave out: "like A without B C" drops B and C. UMR has
            // become ID by the time they are compared, so it is left out under that name.
            if (const auto at = words.indexOf("like"); at > 0) {
                const QStringList without = words.mid(at + 3);
                for (Column column : named(words.value(at + 1))->columns) {
                    if (column.name == "UMR")
                        column = {.name = "ID", .type = Type::Integer, .key = column.key, .required = column.key};
                    column.index = Column::None;
                    if (!without.contains(column.name))
                        table.columns << column;
                }
            }
            m_tables.push_back(table);
        }
    }
    for (size_t i = 0, live = m_tables.size(); i < live; ++i)
        if (m_tables[i].history)
            m_tables.push_back(historyOf(m_tables[i]));
    // Pointers into m_tables are kept from here on, so no table may be added later.
    for (Table &table : m_tables) {
        table.index();
        m_order << &table;
        m_byName.insert(table.name.toUpper(), &table);
    }
    // Aliases wait until now so that they may stand above their table or name a history.
    for (const QStringList &words : aliases) {
        m_byName.insert(words.value(1).toUpper(), named(words.value(2)));
        if (words.size() > 3)
            m_conditions.insert(words.value(1).toUpper(), {words.at(3).section('=', 0, 0), words.at(3).section('=', 1)});
    }
}

const Table &Catalogue::table(const QString &name) const
{
    if (const Table *table = m_byName.value(name.trimmed().toUpper()))
        return *table;
    throw Error(QStringLiteral("There is no table %1.").arg(name));
}

// Takes the name of any member, or an alias, not that of the family.
QList<const Table *> Catalogue::family(const QString &name) const
{
    const QString &family = table(name).family;
    QList<const Table *> members;
    for (const Table *table : m_order)
        if (table->family == family)
            members << table;
    return members;
}

// The columns that tie the rows of a family together: the key of its second table, less what the
// first one lacks. If that key is A, B, N and the first table has only A and B, the link is A, B.
// A table alone in its family gives its own key.
QStringList Catalogue::link(const QString &name) const
{
    const QList<const Table *> members = family(name);
    QStringList columns = members.value(1, members.first())->key;
    columns.removeIf([&](const QString &column) { return !members.first()->has(column); });
    return columns;
}
