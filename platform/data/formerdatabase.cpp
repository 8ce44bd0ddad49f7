/*
 * Moves the rows of an SQLite file and its attached archive into the connected PostgreSQL
 * database. The constructor prepares both files and locks them; the lock lasts until the
 * connection closes. Then copy() creates the server's tables and fills them one by one within a
 * single transaction, live rows first. The inserts name tables without a schema, so the search
 * path decides whether live or archive tables receive them. setAside() belongs after a copy that
 * succeeded.
 */
#include "platform/data/formerdatabase.h"
#include "platform/data/archive.h"
#include "platform/data/routines.h"
#include "platform/data/schema.h"

#include <QFileInfo>

namespace {

Connection &server()
{
    return Connection::instance();
}

// Columns of an archive's own stay out.
void copyRows(Connection &former, const QString &place, const Table &table)
{
    // Pages by rowid instead of OFFSET, so memory stays bounded and each portion starts where the
    // last ended: 12000 rows come as 5000, 5000 and 2000, and an empty fourth read ends the loop.
    const QString portion = "SELECT rowid AS PLACE, * FROM " + place + table.name + " WHERE rowid > ? ORDER BY rowid LIMIT 5000";
    QVariant last = 0;
    for (;;) {
        const Rows rows = former.read(portion, {last}, {table.name});
        if (rows.isEmpty())
            return;
        QStringList columns;
        for (const QString &name : rows.names())
            if (table.has(name))
                columns << name;
        QList<QVariantList> values;
        for (const Row row : rows) {
            values << QVariantList();
            for (const QString &column : columns)
                values.last() << row.value(column);
        }
        insertRows(table.name, columns, values);
        last = rows.at(rows.size() - 1).value("PLACE");
    }
}

// A number that was given once isn't given again, though its row is gone: the archive may hold it.
void countOn(Connection &former, const Table &table)
{
    const Column &number = table.columns.first();
    if (number.type != Type::Identity)
        return;
    // SQLite keeps the highest number ever given here, even when its row is deleted. With 57
    // stored, setval makes the server continue at 58. A zero is filtered out because a sequence
    // that starts at 1 refuses it.
    const Row last = former.read("SELECT seq FROM sqlite_sequence WHERE name = ? AND seq > 0", {table.name}).first();
    if (last.exists())
        server().run(QStringLiteral("SELECT setval(pg_get_serial_sequence('%1', '%2'), %3)")
                         .arg(table.name.toLower(), number.name.toLower(), last.text(0)));
}

int copyTables(Connection &former, const QString &place)
{
    QSet<QString> stored;
    for (const Row row : former.read("SELECT name FROM " + place + "sqlite_master WHERE type = 'table'"))
        stored << row.text(0);
    int copied = 0;
    for (const Table *table : Catalogue::instance().tables()) {
        if (!stored.contains(table->name))
            continue;
        try {
            copyRows(former, place, *table);
            const int rows = former.read("SELECT COUNT(*) AS N FROM " + place + table->name).first().toInt("N");
            // The target tables start empty, so the counts must be equal; the throw is caught
            // below, which adds the table's name.
            if (countRows(table->name) != rows)
                throw Error("Some of its rows are missing.");
            copied += rows;
            if (place.isEmpty())
                countOn(former, *table);
        } catch (const Error &error) {
            throw Error(QStringLiteral("The table %1 can't be copied. %2").arg(place + table->name, error.text()));
        }
    }
    return copied;
}

}

FormerDatabase::FormerDatabase(const QString &file) : m_file(file), m_archive(Archive::fileBeside(file))
{
    try {
        m_connection.openFile(file);
        // Must precede BEGIN EXCLUSIVE, as SQLite can't leave WAL mode inside a transaction.
        m_connection.run("PRAGMA journal_mode = DELETE"); // folds the log in, unless somebody else has the file open
        if (QFile::exists(m_archive))
            m_connection.run("ATTACH DATABASE ? AS ARCHIVE", {m_archive});
        else
            m_archive.clear();
        if (!isEmpty()) // an older program may have written it
            createSchema(m_connection);
        if (!m_archive.isEmpty())
            createSchema(m_connection, Archive::name);
        m_connection.run("BEGIN EXCLUSIVE");
    } catch (...) {
        // The destructor doesn't run when a constructor throws, so the connection is closed here.
        m_connection.close();
        throw;
    }
}

FormerDatabase::~FormerDatabase()
{
    m_connection.close();
}

FormerDatabase::Copied FormerDatabase::copy()
{
    Transaction t;
    // Any result other than the full number of catalogue tables refuses the copy before a row is
    // written.
    if (createSchema(server()) != Catalogue::instance().tables().size())
        throw Error("The server's database has other tables already. Name an empty one.");
    Copied copied {copyTables(m_connection, {}), 0};
    if (!m_archive.isEmpty()) {
        const Archive archive;
        // Puts the archive's schema first, so that the unqualified names in copyRows() and
        // countRows() mean its tables. The last argument, true, limits the setting to this
        // transaction.
        server().run("SELECT set_config('search_path', 'archive, ' || current_setting('search_path'), true)");
        copied.archived = copyTables(m_connection, QString(Archive::name) + ".");
        server().run("SET LOCAL search_path = DEFAULT");
    }
    t.commit();
    return copied;
}

QString FormerDatabase::setAside()
{
    // Taken once, so that both files get the same time in their names. A file that can't be
    // renamed keeps its name, and that name is returned.
    const QString now = QDateTime::currentDateTime().toString("yyyyMMdd-HHmmss");
    const auto rename = [&](const QString &file) {
        const QFileInfo info(file);
        const QString name = info.dir().filePath(info.completeBaseName() + "-until-" + now + ".db");
        return QFile::rename(file, name) ? name : file;
    };
    if (!m_archive.isEmpty())
        rename(m_archive);
    return rename(m_file);
}
