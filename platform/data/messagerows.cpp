/*
 * Copies, deletes and duplicates whole messages with set-based SQL, a few statements for each
 * table. partsOf() turns a condition on headers into one condition per table, by reading the link
 * values from the header rows; the other functions build their statements from that list. It
 * therefore has to run while those headers still exist. A Space chooses the table name through
 * located() and the version condition through under(). Each changing function does its work in one
 * transaction.
 */
#include "platform/data/messagerows.h"

namespace {

Connection &db()
{
    return Connection::instance();
}

// M_CM under version 2 becomes M_CM_HISTORY; in the archive ARCHIVE it becomes ARCHIVE.M_CM.
QString located(const Table &table, const Space &space)
{
    const QString name = space.version ? table.name + "_HISTORY" : table.name;
    return space.archive.isEmpty() ? name : space.archive + "." + name;
}

Where under(const Where &rows, const Space &space)
{
    return space.version ? Where(rows).is("VERSION", space.version) : rows;
}

// Details that no message there has: one that customs have corrected shares them with its correction.
Where unshared(const Where &details, const Table &header, const Space &there)
{
    const QStringList link = Catalogue::instance().link(header.name);
    QStringList shared;
    // A single null in the subquery would keep NOT IN from ever being true, and no detail would be
    // deleted; hence the empty text for columns that may be null.
    for (const QString &column : link) // a detail's key is never null
        shared << (header.column(column).required ? column : "COALESCE(" + column + ", '')");
    // The details' condition stands in the outer statement and again in the subquery, so its
    // values are bound twice.
    return Where(details).raw("(" + link.join(", ") + ") NOT IN (SELECT " + shared.join(", ") + " FROM " + located(header, there)
            + details.clause() + ")",
        details.values());
}

void insertFrom(const QString &target, const QStringList &columns, const QStringList &sources, const QVariantList &values,
    const QString &source, const Where &rows)
{
    db().run("INSERT INTO " + target + " (" + columns.join(", ") + ") SELECT " + sources.join(", ") + " FROM " + source
            + rows.clause(),
        values + rows.values());
}

// Customs correct a message by another one under its reference, which has only the details that change. The others stay valid,
// so those that lie in the archive alone come back.
void completeFromArchive(const QList<MessagePart> &details, const Space &archive)
{
    const Table &named = *details.first().table;
    QStringList columns = Catalogue::instance().link(named.name);
    columns << (named.namedBy.size() > 1 ? "COALESCE(" + named.namedBy.join(", ") + ", '')" : named.namedBy.first());
    const QString name = columns.join(", ");
    // Every table is compared with the live rows of the first detail table. That one is filled
    // last, because once its rows were back, the rows belonging to them would seem present and be
    // left out.
    for (auto part = details.rbegin(); part != details.rend(); ++part) { // what belongs to a detail goes before it
        const auto &[table, rows] = *part;
        const Where missing =
            Where(rows).raw("(" + name + ") NOT IN (SELECT " + name + " FROM " + named.name + rows.clause() + ")", rows.values());
        QStringList sources = table->names();
        QVariantList values;
        if (const auto number = sources.indexOf("ID"); number >= 0 && table == &named) { // it began anew in the correction
            // Moves the archived numbers behind the live ones: with 3 as the highest live ID, the
            // archived 1 and 2 become 4 and 5. The subquery's values are bound before those of the
            // WHERE clause, as insertFrom() places them.
            sources[number] = "ID + (SELECT COALESCE(MAX(ID), 0) FROM " + table->name + rows.clause() + ")";
            values = rows.values();
        }
        insertFrom(table->name, table->names(), sources, values, located(*table, archive), missing);
    }
}

}

QList<MessagePart> partsOf(const Messages &messages, const Space &space)
{
    const Catalogue &catalogue = Catalogue::instance();
    const Table &header = catalogue.table(messages.header);
    const QStringList link = catalogue.link(header.name);
    const Where which = under(messages.which, space);
    // One entry for each distinct link, with its values in the order of the link's columns.
    // Details are found by these, not by the header's key.
    QList<QVariantList> links;
    for (const Row row : db().read("SELECT DISTINCT " + link.join(", ") + " FROM " + located(header, space) + which.clause(),
             which.values(), {header.name}))
        for (QVariantList &values = links.emplace_back(); values.size() < link.size();)
            values << row.value(int(values.size()));

    QList<MessagePart> parts {{&header, messages.which}}, history;
    for (const Table *table : catalogue.family(header.name)) {
        const MessagePart part {table, Where().in(link, links)};
        // Live and archived messages take all their detail tables, and below the history tables
        // without a version condition, so every version is included. Under a version, details
        // without a history are left out.
        if (table != &header && (table->history || !space.version))
            parts << part;
        if (table->history && !space.version)
            history << MessagePart {&catalogue.table(table->name + "_HISTORY"), part.rows};
    }
    return parts + history;
}

void copyMessages(const Messages &messages, const Space &from, const Space &to)
{
    QList<MessagePart> parts = partsOf(messages, from);
    const Table &header = *parts.first().table;
    if (to.version && !header.history)
        return;
    Transaction transaction;
    // The first part finds the target's header by its key, the last by the link where there is
    // one, so a message stored there under another key but the same link also counts as present.
    const Where known = Where().anyOf({under(parts.first().rows, to), under(parts.last().rows, to)}); // itself or by its link
    const bool replaces =
        !db().read("SELECT 1 FROM " + located(header, to) + known.clause() + " LIMIT 1", known.values()).isEmpty();
    const bool restores = !from.archive.isEmpty(), isCorrectable = parts.size() > 1 && !parts.at(1).table->namedBy.isEmpty();
    // Must come before the loop below, whose DELETE would remove the very archive rows that are to
    // be brought back.
    if (isCorrectable && (restores || replaces))
        completeFromArchive(parts.mid(1), restores ? from : to);
    // Only the header is left to copy; completeFromArchive() has brought the missing details and
    // histories, and live details keep precedence.
    if (isCorrectable && restores)
        parts.resize(1); // the details are here
    for (const auto &[table, rows] : parts) {
        if (to.version && !table->history)
            continue;
        QStringList columns = table->names();
        if (to.version && !table->has("VERSION"))
            columns << "VERSION";
        QStringList sources = columns;
        // Replaces the column's source by the version number, whether the live table has a VERSION
        // of its own or the column was just added.
        if (to.version)
            sources[columns.indexOf("VERSION")] = QString::number(to.version);
        const QString target = located(*table, to);
        if (const Where before = under(rows, to); replaces)
            db().run("DELETE FROM " + target + before.clause(), before.values());
        insertFrom(target, columns, sources, {}, located(*table, from), under(rows, from));
        // Rows copied among the live ones bring their numbers along instead of drawing new ones.
        if (!to.version && to.archive.isEmpty())
            skipNumbersInUse(*table);
    }
    transaction.commit();
}

int deleteMessages(const Messages &messages, const Space &space)
{
    Transaction transaction;
    // Read before the headers go, since the links come from them. The headers are deleted first so
    // that unshared() sees only those that remain, and keeps the details they still use.
    const QList<MessagePart> parts = partsOf(messages, space);
    const Where headers = under(parts.first().rows, space);
    const Table &header = *parts.first().table;
    const int deleted = db().run("DELETE FROM " + located(header, space) + headers.clause(), headers.values());
    for (const auto &[table, rows] : parts.mid(1)) {
        const Where left = unshared(under(rows, space), header, space);
        db().run("DELETE FROM " + located(*table, space) + left.clause(), left.values());
    }
    transaction.commit();
    return deleted;
}

void duplicateMessages(
    const QString &header, const QList<std::pair<QVariant, QVariant>> &keys, const QHash<QString, QVariant> &parameters)
{
    QVariantList originals, renamed;
    for (const auto &[key, newKey] : keys) {
        originals << key;
        // Old and new key alternate as the CASE expects: A to B and C to D bind as A, B, C, D for
        // WHEN ? THEN ? WHEN ? THEN ?.
        renamed << key << newKey;
    }
    Transaction transaction;
    for (const Table *table : Catalogue::instance().family(header)) {
        // The first column holds the message's key, and its copy rule decides whether the whole
        // table is skipped.
        const Column &link = table->columns.first();
        if (link.copy == "skip")
            continue;
        QStringList sources {"CASE " + link.name + QStringLiteral(" WHEN ? THEN ?").repeated(keys.size()) + " END"};
        QVariantList values = renamed;
        // Sources must follow the order of table->names(), and values the order of the question
        // marks: the CASE first, then the parameters, last the original keys.
        for (const Column &column : table->columns.mid(1)) {
            if (column.copy == ":DUMR") {
                // The new row stores the key of the row it was copied from.
                sources << link.name;
            } else if (column.copy.startsWith(':')) {
                sources << "?";
                values << parameters.value(column.copy.mid(1), column.fallback);
            } else {
                // Without a rule the column is copied as it is; null empties it, and any other
                // rule is itself the text to store.
                sources << (column.copy.isEmpty() ? column.name : column.copy == "null" ? "NULL" : "'" + column.copy + "'");
            }
        }
        insertFrom(table->name, table->names(), sources, values, table->name, Where().in(link.name, originals));
    }
    transaction.commit();
}
