/*
 * Builds SQL from the catalogue's tables and columns and runs it on the shared connection, in the
 * dialect of PostgreSQL or SQLite. A Where gathers conditions and their values side by side;
 * values are bound to question marks, so their order must follow that of the marks. Reading,
 * updating and deleting add the condition that the catalogue has for a table, and insertData()
 * fills it in, while insertRows() and nextNumber() work without it. Values on their way into a
 * table pass stored(), which settles how an empty text is kept.
 */
#include "platform/data/routines.h"

#include <QRegularExpression>

namespace {

Connection &db()
{
    return Connection::instance();
}

// Names come from the program, but a slip must fail here and not reach the database as SQL.
const QString &checked(const QString &name)
{
    // One word, or "*", with one table name in front at most: "T.NO" and "T.*" pass, "NO DESC"
    // doesn't. That is why orderOf() splits off the direction before it asks.
    static const QRegularExpression allowed("\\A(\\w+\\.)?(\\w+|\\*)\\z");
    if (!allowed.match(name).hasMatch())
        throw Error(QStringLiteral("'%1' is not the name of a column.").arg(name));
    return name;
}

// Both databases order alike: texts as people do, and rows without a value as the lowest. Keys stay as their index has them.
QString orderOf(const Table &table, const QString &order)
{
    // "NAME desc, NO" becomes two parts, each with its own direction; without DESC a part ascends.
    // Any other second word is ignored.
    QStringList parts;
    for (const QString &part : order.split(',', Qt::SkipEmptyParts)) {
        const QStringList words = part.simplified().split(' ');
        const bool descending = words.size() > 1 && words.at(1).compare("DESC", Qt::CaseInsensitive) == 0;
        const Column &column = table.column(checked(words.first()));
        QString sorting = column.type == Type::Text && !column.key ? peopleOrder(column.name) : column.name;
        if (descending)
            sorting += " DESC";
        // PostgreSQL takes NULL as higher than all values, SQLite as lower, so only the server has
        // to be told. A required column has no NULL and is spared the addition.
        if (db().isServer() && !column.required)
            sorting += descending ? " NULLS LAST" : " NULLS FIRST";
        parts << sorting;
    }
    return parts.join(", ");
}

QString marks(qsizetype count)
{
    return QStringList(count, "?").join(", ");
}

// "((a OR b) OR (c OR d))": SQLite refuses a thousand in a row, as each stands one level deeper than the next.
QString either(const QStringList &parts)
{
    // Needs at least one part. Each part gets brackets of its own, so an alternative with AND
    // inside stays together: three parts give "((a) OR ((b) OR (c)))". The depth grows with the
    // logarithm, about ten levels for a thousand parts.
    const qsizetype half = parts.size() / 2;
    return "(" + (half ? either(parts.mid(0, half)) + " OR " + either(parts.mid(half)) : parts.first()) + ")";
}

// Whether a search for the whole text may ask for equality, which finds it by its key on both databases. A column that users
// search for parts has another index, and numbers and dates are searched as text.
bool hasPlainText(const QString &column)
{
    // The table is what stands in front of the last dot: "T.NAME" gives T and NAME.
    const QString table = column.section('.', 0, -2);
    if (!Catalogue::instance().has(table))
        return false;
    const Column &found = Catalogue::instance().table(table).column(column.section('.', -1));
    return found.type == Type::Text && found.index != Column::Search;
}

// Key texts are stored without trailing blanks, since comparisons ignore them.
QVariant stored(const Column &column, const QVariant &value)
{
    if (column.type != Type::Text)
        return value;
    // An empty text becomes '' in a key but NULL elsewhere; is() finds both. Trailing blanks are
    // kept outside of keys: "AB " stays as it is there and becomes "AB" in a key.
    const QString text = column.key ? withoutTrailingBlanks(value.toString()) : value.toString();
    return text.isEmpty() ? (column.key ? QVariant(QString("")) : QVariant()) : QVariant(text);
}

}

QString peopleOrder(const QString &column)
{
    if (!db().isServer())
        return column + " COLLATE PEOPLE";
    return "LOWER(" + column + ")" + (db().sortsNames() ? " COLLATE \"en-x-icu\"" : ""); // four times as fast as without LOWER()
}

// Makes the user's wildcards those of LIKE and escapes what LIKE would take for its own: "50%*"
// becomes "50\%%", a text that begins with "50%". A wildcard that isn't allowed stands for itself.
// The backslash must be the one that like() names as ESCAPE.
QString likePattern(const QString &userText, Wildcards wildcards)
{
    QString pattern;
    for (const QChar c : userText) {
        if (c == '*' && wildcards != Wildcards::None)
            pattern += '%';
        else if (c == '?' && wildcards == Wildcards::StarAndQuestion)
            pattern += '_';
        else if (c == '%' || c == '_' || c == '\\')
            pattern += QString("\\") + c;
        else
            pattern += c;
    }
    return pattern;
}

Where::Where(std::initializer_list<std::pair<const char *, QVariant>> equal)
{
    for (const auto &[column, value] : equal)
        is(column, value);
}

// Joined with AND and without brackets: an OR at the top of `sql` must bring its own, or it would
// also loosen the conditions before it. `values` needs one entry for each question mark, in their
// order.
Where &Where::raw(const QString &sql, const QVariantList &values)
{
    m_sql += (m_sql.isEmpty() ? "" : " AND ") + sql;
    m_values += values;
    return *this;
}

// A null value and an empty text ask for the same: rows where the column is NULL or ''. The cast
// lets numbers and dates be compared with '', which PostgreSQL refuses otherwise.
Where &Where::is(const QString &column, const QVariant &value)
{
    if (value.isNull() || (value.typeId() == QMetaType::QString && value.toString().isEmpty()))
        return raw(QStringLiteral("(%1 IS NULL OR CAST(%1 AS TEXT) = '')").arg(checked(column)));
    return compare(column, "=", value);
}

// With an empty value this finds the rows that have one. A row with NULL is not found in either
// case, since a comparison with NULL isn't true; notIn() does keep such rows.
Where &Where::isNot(const QString &column, const QVariant &value)
{
    if (value.isNull() || (value.typeId() == QMetaType::QString && value.toString().isEmpty()))
        return raw(QStringLiteral("CAST(%1 AS TEXT) <> ''").arg(checked(column)));
    return compare(column, "<>", value);
}

// The operator goes into the statement as it stands, so it has to be a fixed one from the program.
// A null value would match nothing: is() and isNot() handle that.
Where &Where::compare(const QString &column, const char *operation, const QVariant &value)
{
    return raw(QStringLiteral("%1 %2 ?").arg(checked(column), QLatin1String(operation)), {value});
}

Where &Where::until(const QString &column, const QDate &day)
{
    return compare(column, "<=", clockTime(day, QTime(23, 59, 59))); // the day after 9999/12/31 would be the lowest text
}

// Expects a pattern as likePattern() makes it, with backslashes as escapes. It is compared without
// regard to letter case where LIKE is used.
Where &Where::like(const QString &column, const QString &pattern)
{
    static const QRegularExpression escaped("\\\\(.)"), wildcard("[%_]");
    // SQLite knows the letter cases of ASCII alone: any character in the place of another letter finds what is to be compared.
    QString known = pattern;
    // For SQLite "Äpf%" becomes "_pf%". LIKE with that finds too much but nothing too little, and
    // FOLD() then decides with the pattern in small letters.
    if (!db().isServer())
        for (QChar &c : known)
            if (c.unicode() > 127 && c.toLower() != c.toUpper())
                c = '_';
    if (known != pattern)
        return raw(
            QStringLiteral("%1 IS NOT NULL AND %1 LIKE ? ESCAPE '\\' AND FOLD(%1) LIKE ? ESCAPE '\\'").arg(checked(column)),
            {known, pattern.toLower()});
    // Escaped characters are taken out before looking for wildcards: "50\%" leaves "50" and is
    // searched as equal to "50%", whereas "50\%%" leaves "50%" and stays a LIKE.
    if (hasPlainText(column) && !QString(pattern).remove(escaped).contains(wildcard))
        return compare(column, "=", QString(pattern).replace(escaped, "\\1"));
    // Each database has its own way to an index; a number or a date is searched as text.
    return raw(QString(db().isServer() ? "CAST(%1 AS TEXT) ILIKE ? ESCAPE '\\'" : "%1 IS NOT NULL AND %1 LIKE ? ESCAPE '\\'")
                   .arg(checked(column)),
        {pattern});
}

// An empty list matches no row. "1 = 0" says so, as PostgreSQL doesn't accept empty brackets after
// IN.
Where &Where::in(const QString &column, const QVariantList &values)
{
    return values.isEmpty() ? raw("1 = 0") : raw(checked(column) + " IN (" + marks(values.size()) + ")", values);
}

// A list for each value of the column that has the fewest: a database takes seconds to understand thousands of alternatives.
Where &Where::in(const QStringList &columns, const QList<QVariantList> &rows)
{
    // Here the recursion ends, as each step takes one column away. Without rows the list is empty
    // and nothing is found.
    if (columns.size() == 1 || rows.isEmpty()) {
        QVariantList values;
        for (const QVariantList &row : rows)
            values << row.first();
        const Where listed = Where().in(columns.first(), values);
        // IN doesn't find NULL, so an empty value among those listed needs is() as an alternative.
        const bool hasEmpty = std::any_of(values.begin(), values.end(), [](const auto &one) { return one.toString().isEmpty(); });
        return hasEmpty ? anyOf({listed, Where().is(columns.first(), {})}) : all(listed);
    }
    QList<QMap<QString, QList<QVariantList>>> below(columns.size()); // by each column's value, the others of its rows
    for (const QVariantList &row : rows)
        for (qsizetype i = 0; i < columns.size(); ++i)
            below[i][row.at(i).toString()] << row.mid(0, i) + row.mid(i + 1);
    // For columns A and B with the rows (1, x), (1, y) and (1, z), A has one value and B three. A
    // is chosen, which gives A = 1 AND B IN (x, y, z) instead of three alternatives. If they have
    // equally many, the first column is taken.
    const auto fewest =
        std::min_element(below.begin(), below.end(), [](const auto &a, const auto &b) { return a.size() < b.size(); });
    QStringList others = columns;
    const QString column = others.takeAt(fewest - below.begin());
    QList<Where> alternatives;
    for (const auto &[value, rest] : fewest->asKeyValueRange())
        alternatives << Where().is(column, value).in(others, rest);
    return anyOf(alternatives);
}

// An empty list excludes nothing. NULL is let through explicitly, because NOT IN alone would drop
// those rows.
Where &Where::notIn(const QString &column, const QVariantList &values)
{
    if (values.isEmpty())
        return *this;
    return raw(QStringLiteral("(%1 IS NULL OR %1 NOT IN (%2))").arg(checked(column), marks(values.size())), values);
}

// Without alternatives the condition stays as it was and narrows nothing, unlike in() with an
// empty list, which finds nothing.
Where &Where::anyOf(const QList<Where> &alternatives)
{
    QStringList parts;
    QVariantList values;
    for (const Where &alternative : alternatives) {
        parts << alternative.m_sql;
        values += alternative.m_values;
    }
    return parts.isEmpty() ? *this : raw(either(parts), values);
}

Where &Where::all(const Where &others)
{
    return others.isEmpty() ? *this : raw(others.m_sql, others.m_values);
}

Where conditioned(const QString &table, const Where &where)
{
    const auto [column, value] = Catalogue::instance().condition(table);
    return column.isEmpty() ? where : Where(where).is(column, value);
}

// The clause includes the table's own condition. Whoever runs this text must bind the values of
// conditioned(table, where), not those of `where`, or a mark may be left without its value.
QString selectSql(const QString &table, const Where &where, const QString &order, const QString &columns)
{
    const Table &base = Catalogue::instance().table(table);
    // By name even when all are wanted: a colleague's newer program may add columns while this one runs.
    QStringList names = columns == "*" ? base.names() : columns.split(',');
    for (QString &name : names)
        name = checked(name.trimmed());
    // Without a given order the rows come by their key; a table that has no key either gets no
    // ORDER BY.
    const QString sorting = orderOf(base, order.isEmpty() ? base.key.join(',') : order);
    return "SELECT " + names.join(", ") + " FROM " + base.name + conditioned(table, where).clause()
        + (sorting.isEmpty() ? QString() : " ORDER BY " + sorting);
}

Rows selectRows(const QString &table, const Where &where, const QString &order, const QString &columns)
{
    return db().read(selectSql(table, where, order, columns), conditioned(table, where).values(), {table});
}

// The first by key if several match. Whether there was one is told by exists() of the result.
Row selectRow(const QString &table, const Where &where)
{
    return db().read(selectSql(table, where, {}) + " LIMIT 1", conditioned(table, where).values(), {table}).first();
}

// On the server the locks last until the transaction ends, so this belongs inside one, together
// with the change it prepares.
Rows lockRows(const QString &table, const Where &where, const QString &columns)
{
    const QString sql = selectSql(table, where, {}, columns) + (db().isServer() ? " FOR UPDATE" : ""); // SQLite has one writer
    return db().read(sql, conditioned(table, where).values(), {table});
}

int countRows(const QString &table, const Where &where)
{
    const Where full = conditioned(table, where);
    const QString &name = Catalogue::instance().table(table).name;
    return db().read("SELECT COUNT(*) AS N FROM " + name + full.clause(), full.values()).first().toInt("N");
}

// A number that was given by hand doesn't move the server's sequence, which would later hand out
// the same one. If the sequence stands at 7 and a row came with 20, nextval() gives 8, the greater
// is 20, and the next row gets 21. If the highest in the table is 5, the sequence goes to 8 and
// never back. This looks for the identity in the first column only.
void skipNumbersInUse(const Table &table)
{
    const Column &number = table.columns.first();
    if (number.type == Type::Identity && db().isServer())
        db().run(QStringLiteral("SELECT setval(pg_get_serial_sequence('%1', '%2'), GREATEST(MAX(%2), nextval("
                                "pg_get_serial_sequence('%1', '%2')))) FROM %1")
                     .arg(table.name.toLower(), number.name.toLower()));
}

// Returns the number of the new row if the table has an identity column, else a null value.
QVariant insertData(const QString &table, const Fields &fields)
{
    const Table &base = Catalogue::instance().table(table);
    QStringList columns;
    QVariantList values;
    for (const auto &[name, value] : fields) {
        const Column &column = base.column(name);
        if (column.required && value.isNull() && !column.key)
            continue; // the default speaks
        columns << column.name;
        values << stored(column, value);
    }
    // The row gets the value by which conditioned() will look for it; without that it couldn't be
    // found through this table afterwards.
    if (const auto [column, value] = Catalogue::instance().condition(table); !column.isEmpty()) {
        columns << column;
        values << value;
    }
    QString sql = "INSERT INTO " + base.name + " (" + columns.join(", ") + ") VALUES (" + marks(columns.size()) + ")";
    const auto identity = std::find_if(
        base.columns.begin(), base.columns.end(), [](const Column &column) { return column.type == Type::Identity; });
    if (identity == base.columns.end()) {
        db().run(sql, values);
        return {};
    }
    const qlonglong number = db().read(sql + " RETURNING " + identity->name, values).first().value(0).toLongLong();
    if (columns.contains(identity->name))
        skipNumbersInUse(base);
    return number;
}

static std::pair<QString, QVariantList> update(const Table &base, const Fields &fields, const Where &where)
{
    QStringList settings;
    QVariantList values;
    for (const auto &[name, value] : fields) {
        const Column &column = base.column(name);
        settings << column.name + " = ?";
        values << stored(column, value);
    }
    // The values of SET stand before those of the condition, as their marks do in the statement.
    return {"UPDATE " + base.name + " SET " + settings.join(", ") + where.clause(), values + where.values()};
}

// Returns the number of rows that were changed; 0 tells a caller that there is nothing yet to
// update.
int updateData(const QString &table, const Fields &fields, const Where &where)
{
    const auto [sql, values] = update(Catalogue::instance().table(table), fields, conditioned(table, where));
    return db().run(sql, values);
}

// The row as the database holds it after the change. If several were changed, only the first is
// returned.
Row updateRow(const QString &table, const Fields &fields, const Where &where)
{
    const Table &base = Catalogue::instance().table(table);
    const auto [sql, values] = update(base, fields, conditioned(table, where));
    return db().read(sql + " RETURNING " + base.names().join(", "), values, {table}).first();
}

int deleteData(const QString &table, const Where &where)
{
    const Where full = conditioned(table, where);
    return db().run("DELETE FROM " + Catalogue::instance().table(table).name + full.clause(), full.values());
}

// Each row gives its cells in the order of `columns`, of which there must be at least one.
void insertRows(const QString &table, const QStringList &columns, const QList<QVariantList> &rows)
{
    if (rows.isEmpty())
        return;
    const Table &base = Catalogue::instance().table(table);
    QList<const Column *> targets;
    for (const QString &name : columns)
        targets << &base.column(name);
    const QString head = "INSERT INTO " + base.name + " (" + columns.join(", ") + ") VALUES ";
    const QString tuple = "(" + marks(columns.size()) + ")";
    // Many rows a statement: a server is far away, but SQLite looks for each value among all of them.
    const qsizetype most = qMax(1, (db().isServer() ? 30000 : 1000) / int(columns.size()));
    Transaction transaction;
    // With four columns a statement takes 30000 / 4 = 7500 rows on the server and 1000 / 4 = 250
    // on SQLite: there 600 rows go in three statements, of 250, 250 and 100. One transaction holds
    // them together.
    for (qsizetype from = 0; from < rows.size(); from += most) {
        const qsizetype count = qMin(most, rows.size() - from);
        QVariantList values;
        values.reserve(count * columns.size());
        for (qsizetype row = from; row < from + count; ++row) {
            const QVariantList &cells = rows.at(row);
            for (qsizetype i = 0; i < columns.size(); ++i) {
                // A row with fewer cells than columns counts as empty in the rest. All rows share
                // one list of columns, so an empty required one can't be left out as in
                // insertData(); its default is written instead.
                const QVariant value = i < cells.size() ? stored(*targets.at(i), cells.at(i)) : stored(*targets.at(i), {});
                values << (value.isNull() && targets.at(i)->required ? targets.at(i)->fallback : value);
            }
        }
        db().run(head + QStringList(count, tuple).join(", "), values);
    }
    transaction.commit();
}

// Takes a number and leaves the next one in the row, beginning again at 1 after `last`; 0 means no
// end. `where` should name one row, as all that match are changed and only the first is read.
int nextNumber(const QString &table, const Where &where, const QString &column, int last)
{
    const Table &base = Catalogue::instance().table(table);
    const QString &name = base.column(column).name;
    // The old value goes out, the one after it stays: both follow from what the row held, in one statement.
    const QString taken = last
        ? QStringLiteral("CASE WHEN COALESCE(%1, 1) < 1 OR %1 > %2 THEN 1 ELSE COALESCE(%1, 1) END").arg(name).arg(last)
        : QStringLiteral("CASE WHEN COALESCE(%1, 1) < 1 THEN 1 ELSE COALESCE(%1, 1) END").arg(name);
    // With `last` 999, a row that holds 5 gives 5 and keeps 6. NULL, 0 or 1000 count as 1 and
    // leave 2. 999 is given out and leaves 1.
    const QString next = last ? QStringLiteral("CASE WHEN %1 = %2 THEN 1 ELSE %1 + 1 END").arg(taken).arg(last) : taken + " + 1";
    const Row taking =
        db().read("UPDATE " + base.name + " SET " + name + " = " + next + where.clause() + " RETURNING " + name, where.values())
            .first();
    if (!taking.exists())
        throw Error(QStringLiteral("Table %1 has no row to take a number from.").arg(base.name));
    const int after = taking.toInt(column);
    // Only the new value comes back, so the one taken is the one before it. A 1 can only follow
    // `last`, since the lowest number taken is 1 and would leave 2.
    return after == 1 && last ? last : after - 1;
}
