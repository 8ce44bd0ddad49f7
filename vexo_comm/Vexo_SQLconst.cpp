/*
 * Turns short definitions from a resource file into SQL text, which is returned and not run. A
 * definition is either a quoted statement, taken as it stands, or a rule with a table and key
 * columns, from which statement() builds the SQL with the help of the catalogue. The definitions
 * are read once, the SQL is built anew on each call.
 */
#include "vexo_comm/Vexo_SQLconst.h"
#include "commkit/common.h"
#include "platform/data/catalogue.h"

#include <QFile>

namespace {

QString conditions(const QStringList &keys, bool formatted)
{
    QStringList parts;
    // Keys A and B give "A = :A AND B = :B" for binding, or "A = %s AND B = %s" for formatText().
    for (const QString &key : keys)
        parts << key + " = " + (formatted ? "%s" : ":" + key);
    return parts.join(" AND ");
}

// "INSERT INTO ... (columns) " and "SELECT ... FROM ...".
std::pair<QString, QString> historyCopy(const Table &table)
{
    const QString key = table.messageKey();
    // The first column and VERSION are taken out because the key and the version are put in front
    // by hand. INSERT and SELECT must keep the same order of columns.
    QStringList columns = table.names().mid(1);
    columns.removeAll("VERSION");
    const bool manifest = key == "UMR";
    return {"INSERT INTO " + table.name + "_HISTORY (" + key + ", VERSION, " + columns.join(", ") + ") ",
        "SELECT " + key + (manifest ? ", %D, " : ", %s, ") + columns.join(", ") + " FROM " + table.name + " WHERE " + key
            + (manifest ? " = :UMR" : " = %s")};
}

std::pair<QString, QString> manifestCopy(const Table &table)
{
    QStringList values {":NUMR"};
    // The column's copy rule decides its value: empty takes the old one, "null" gives NULL, and
    // other text goes in as SQL. The first column gets :NUMR instead.
    for (const Column &column : table.columns.mid(1))
        values << (column.copy.isEmpty() ? column.name : column.copy == "null" ? "NULL" : column.copy);
    return {"INSERT INTO " + table.name + " (" + table.names().join(", ") + ") ",
        "SELECT " + values.join(", ") + " FROM " + table.name + " WHERE UMR = :OUMR" + (table.has("L0") ? " AND L0 <> :L0" : "")};
}

QString statement(const QString &definition)
{
    if (definition.startsWith('"'))
        return definition.mid(1, definition.size() - 2);
    const QStringList words = definition.split(' ');
    const QString &rule = words.first();
    const Table &table = Catalogue::instance().table(words.value(1));
    const QString &name = table.name;
    const QStringList keys = words.mid(2);
    if (rule == "select" || rule == "format")
        return "SELECT * FROM " + name + " WHERE " + conditions(keys, rule == "format");
    if (rule == "count")
        return "SELECT COUNT(*) AS RECCOUNT FROM " + name + " WHERE " + conditions(keys, false);
    if (rule == "delete")
        return "DELETE FROM " + name + " WHERE " + conditions(keys, false);
    const auto [insert, select] = rule.startsWith("history") ? historyCopy(table) : manifestCopy(table);
    // A rule ending in 1 gives the INSERT half, one ending in 2 the SELECT half, and another the
    // whole statement.
    return rule.endsWith('1') ? insert : rule.endsWith('2') ? select : insert + select;
}

QHash<int, QString> readDefinitions()
{
    QHash<int, QString> definitions;
    QFile file(":/data/statements.txt");
    // A line that doesn't start with a number gives 0 and is skipped. Of two lines with the same
    // number the later one holds.
    if (file.open(QIODevice::ReadOnly))
        for (const QString &line : QString::fromUtf8(file.readAll()).split('\n'))
            if (const int id = line.section(' ', 0, 0).toInt())
                definitions.insert(id, line.section(' ', 1));
    return definitions;
}

}

QString GetVexoResString(int id)
{
    static const QHash<int, QString> definitions = readDefinitions();
    return definitions.contains(id) ? statement(definitions.value(id)) : QString();
}

QString GetVexoResString(int id, const QVariantList &arguments)
{
    return formatText(GetVexoResString(id), arguments);
}
