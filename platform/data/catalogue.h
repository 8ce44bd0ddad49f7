// The tables of the program, read once from data/tables.txt: names, columns, keys, families, second names.
#pragma once

#include "platform/data/value.h"

#include <QHash>
#include <QList>
#include <QStringList>
#include <deque>

// Finds a column by name without regard to case and without building texts: UMR, Umr and "umr" are one.
class ColumnName
{
public:
    ColumnName(const char *name) : m_hash(mix(name)) { }
    ColumnName(const QString &name) : m_hash(mix(name.toLatin1().constData())) { }
    quint64 hash() const { return m_hash; }

private:
    static quint64 mix(const char *name)
    {
        quint64 hash = 14695981039346656037ull;
        for (; *name; ++name)
            hash = (hash ^ quint64(*name >= 'a' && *name <= 'z' ? *name - 32 : *name)) * 1099511628211ull;
        return hash;
    }
    quint64 m_hash;
};

struct Column
{
    QString name;
    Type type = Type::Text;
    int width = 0; // the most characters that an entry field takes; 0 = no limit
    bool key = false;
    bool required = false; // NOT NULL
    bool names = false; // customs name a detail by it when they correct it
    QVariant fallback; // default in the database
    QString copy; // what a duplicated message gets: "" the value itself, "null", a constant, ":parameter"
    QString counter; // integer key parts: the parent's column with the next free number
    enum { None, LookUp, Search } index = None;
};

struct Table
{
    QString name;
    QString family;
    QString parent;
    bool history = false;
    QList<Column> columns;
    QStringList key;
    QStringList namedBy; // the columns that name a detail

    int indexOf(ColumnName name) const { return m_index.value(name.hash(), -1); }
    const Column &column(ColumnName name) const; // throws Error when there is none
    bool has(ColumnName name) const { return indexOf(name) >= 0; }
    QStringList names() const;
    const QString &messageKey() const { return key.isEmpty() ? columns.first().name : key.first(); }
    void index();

private:
    QHash<quint64, int> m_index;
};

class Catalogue
{
public:
    static const Catalogue &instance();

    // The table behind a name or second name, history tables included; throws Error for any other text.
    const Table &table(const QString &name) const;
    bool has(const QString &name) const { return m_byName.contains(name.toUpper()); }
    // A second name's fixed condition, such as PROFILETYPE = "C"; empty for most.
    QPair<QString, QString> condition(const QString &name) const { return m_conditions.value(name.toUpper()); }

    const QList<const Table *> &tables() const { return m_order; } // parents before children, history tables included
    QList<const Table *> family(const QString &table) const; // all that hold rows of the same messages: live ones, header first
    // What the header's rows and those of its details have in common: the columns of the details' key that the header has too.
    QStringList link(const QString &table) const;

private:
    Catalogue();
    void read(const QString &text);
    std::deque<Table> m_tables; // never moves its elements
    QList<const Table *> m_order;
    QHash<QString, const Table *> m_byName;
    QHash<QString, QPair<QString, QString>> m_conditions;
};
