#include "platform/data/connection.h"

#include <QCollator>
#include <QRegularExpression>
#include <QSqlDriver>
#include <QSqlError>
#include <sqlite3.h>

Connection &Connection::instance()
{
    static Connection connection;
    return connection;
}

// What the database says, without its "ERROR:" and what else it and the driver add.
static QString reason(const QSqlError &error)
{
    static const QRegularExpression label("^[A-Z]+: +");
    const QString text = error.databaseText().trimmed().section('\n', 0, 0).remove(label);
    return text.isEmpty() ? error.text() : text;
}

// True when the same may succeed later. PostgreSQL's codes have five characters, and none when the connection is gone.
static bool isOutage(const QString &code)
{
    if (code.size() == 5) // connection, resources, intervention, system, read-only, deadlock, lock
        return QStringList {"08", "53", "57", "58", "25", "40", "55"}.contains(code.left(2));
    static const QSet<int> outages {5, 6, 7, 8, 10, 13, 14, 15}; // busy, locked, memory, read-only, disk, full, can't open
    return code.isEmpty() || outages.contains(code.toInt() & 0xff);
}

[[noreturn]] static void fail(const QSqlError &error, const QString &sql = {})
{
    static const QStringList twins {"23505", "1555", "2067"}; // PostgreSQL's code and SQLite's
    if (twins.contains(error.nativeErrorCode())) {
        const Error twin = userError("TWIN", {});
        throw Error(twin.text(), reason(error) + "\n" + sql, twin.log());
    }
    const bool outage = isOutage(error.nativeErrorCode());
    const Error said = sql.isEmpty() ? Error(reason(error)) : userError(outage ? "CANT_NOW" : "REFUSED", reason(error));
    if (outage)
        throw Outage(said.text(), sql, said.log());
    throw Error(said.text(), sql, said.log());
}

void Connection::open()
{
    if (!m_database.open()) {
        const QSqlError error = m_database.lastError();
        hangUp();
        fail(error);
    }
}

// Orders texts as people expect them: accented letters beside the plain ones.
static int compareForPeople(void *, int length, const void *text, int otherLength, const void *other)
{
    static const QCollator order = [] {
        QCollator collator(QLocale::English);
        collator.setCaseSensitivity(Qt::CaseInsensitive);
        return collator;
    }();
    return order.compare(QString::fromUtf8(static_cast<const char *>(text), length),
        QString::fromUtf8(static_cast<const char *>(other), otherLength));
}

// LIKE knows the letter cases of ASCII alone, and most texts have no other letters.
static void foldCase(sqlite3_context *context, int, sqlite3_value **values)
{
    const auto *bytes = reinterpret_cast<const char *>(sqlite3_value_text(*values));
    const QByteArrayView text(bytes, sqlite3_value_bytes(*values));
    if (std::all_of(text.begin(), text.end(), [](char c) { return !(c & 0x80); }))
        return sqlite3_result_value(context, *values);
    const QByteArray folded = QString::fromUtf8(text).toLower().toUtf8();
    sqlite3_result_text(context, folded.constData(), int(folded.size()), SQLITE_TRANSIENT);
}

// Each has a name of its own among Qt's.
static QSqlDatabase newDatabase(const char *driver, const Connection *owner)
{
    return QSqlDatabase::addDatabase(driver, QStringLiteral("ovra%1").arg(quintptr(owner)));
}

static sqlite3 *handleOf(const QSqlDatabase &database)
{
    return *static_cast<sqlite3 *const *>(database.driver()->handle().constData());
}

// The open file isn't the one any more that the next start will find.
static bool hasMoved(const QSqlDatabase &file)
{
    int moved = 0;
    sqlite3_file_control(handleOf(file), nullptr, SQLITE_FCNTL_HAS_MOVED, &moved);
    return moved;
}

void Connection::openFile(const QString &path)
{
    close();
    m_database = newDatabase("QSQLITE", this);
    m_database.setDatabaseName(path);
    m_database.setConnectOptions("QSQLITE_BUSY_TIMEOUT=10000");
    open();
    sqlite3_create_collation(handleOf(m_database), "PEOPLE", SQLITE_UTF8, nullptr, compareForPeople);
    sqlite3_create_function(
        handleOf(m_database), "FOLD", 1, SQLITE_UTF8 | SQLITE_DETERMINISTIC, nullptr, foldCase, nullptr, nullptr);
    // What a commit reported as saved outlives a power failure.
    for (const char *pragma : {"journal_mode = WAL", "synchronous = FULL", "foreign_keys = OFF"})
        run(QStringLiteral("PRAGMA ") + pragma);
}

// Nobody waits long for a machine that has vanished, whether it is the server or a workstation that holds locks there.
static const QString keepalive = "keepalives_idle=30;keepalives_interval=5;keepalives_count=4;"
                                 "tcp_user_timeout=20000;options='-c client_min_messages=warning"
                                 " -c idle_in_transaction_session_timeout=30s -c tcp_user_timeout=20s"
                                 " -c tcp_keepalives_idle=30 -c tcp_keepalives_interval=5 -c tcp_keepalives_count=4'";

// The password goes in the clear to nobody else's machine, and to no server that can't prove that it knows it already.
static QString security(const Connection::Server &server)
{
    if (!server.certificate.isEmpty())
        return "sslmode=verify-full;sslrootcert='" + QString(server.certificate).replace('\\', "\\\\").replace('\'', "\\'") + "'";
    static const QRegularExpression thisMachine("^(localhost|127\\..*|::1|/.*|)$");
    const bool here = thisMachine.match(server.host).hasMatch();
    return server.encrypted && !here ? "sslmode=require;channel_binding=require" : "sslmode=prefer";
}

void Connection::openServer(const Server &server, int patience)
{
    close();
    m_database = newDatabase("QPSQL", this);
    m_database.setHostName(server.host);
    m_database.setPort(server.port);
    m_database.setUserName(server.user);
    m_database.setPassword(server.password);
    m_database.setDatabaseName(server.database);
    m_database.setConnectOptions(
        QStringLiteral("application_name=ovra;connect_timeout=%1;").arg(patience) + security(server) + ";" + keepalive);
    open();
    m_server = server;
    m_sortsNames = !read("SELECT 1 FROM pg_collation WHERE collname = 'en-x-icu' AND pg_collation_is_visible(oid)").isEmpty();
}

// True when the connection is there again.
bool Connection::reconnect()
{
    if (!m_server || m_depth > 0 || isAway())
        return false;
    const Server server = *m_server;
    try {
        openServer(server, 3); // somebody sits before the window
    } catch (const Error &) {
        m_server = server;
        m_pause.setRemainingTime(5000);
    }
    return isOpen();
}

void Connection::requireOpen()
{
    if (!isOpen() && !reconnect())
        throw Outage(userError(m_server ? "SERVER_AWAY" : "NOT_OPEN", {}));
}

void Connection::close()
{
    hangUp();
    m_server.reset();
    m_depth = 0;
    m_commitHooks.clear();
    m_rollbackHooks.clear();
}

void Connection::hangUp()
{
    if (m_database.isValid()) {
        const QString name = m_database.connectionName();
        m_database.close();
        m_database = {};
        QSqlDatabase::removeDatabase(name);
    }
    m_kept.clear(); // after the driver is gone, or each would take leave of the server
}

QSqlQuery &Connection::execute(const QString &sql, const QVariantList &values)
{
    requireOpen();
    // A transaction hears it at its end. A rollback must end what was begun, or others stay locked out.
    if (!m_server && (m_depth > 0 ? sql == "COMMIT" : sql != "ROLLBACK") && hasMoved(m_database))
        throw Outage(userError("ELSEWHERE", {}));
    ++m_statements;
    QSqlQuery *query = m_kept.object(sql);
    const bool known = query;
    bool understood = true;
    if (!known) {
        query = new QSqlQuery(m_database);
        query->setForwardOnly(true);
        understood = values.isEmpty() || query->prepare(sql);
        m_kept.insert(sql, query);
    }
    for (int i = 0; i < values.size(); ++i)
        query->bindValue(i, boundValue(values.at(i)));
    if (understood && (values.isEmpty() ? query->exec(sql) : query->exec()))
        return *query;

    const QSqlError error = query->lastError();
    const bool outdated = known && error.nativeErrorCode() == "0A000"; // somebody has added a column since
    if (outdated || !understood)
        m_kept.remove(sql);
    const bool refused = error.nativeErrorCode().startsWith("57P"); // the server says so before it hangs up
    // Only what can't have changed anything may be tried twice.
    const bool harmless = !understood || refused || sql.startsWith("SELECT") || sql.startsWith("BEGIN");
    if ((outdated && m_depth == 0) || ((refused || !isOpen()) && harmless && reconnect()))
        return execute(sql, values);
    if (m_server && (refused || !isOpen())) {
        const Error away = userError("SERVER_AWAY", {});
        throw Outage(away.text(), reason(error) + "\n" + sql, away.log());
    }
    fail(error, sql);
}

int Connection::run(const QString &sql, const QVariantList &values)
{
    QSqlQuery &query = execute(sql, values);
    const int changed = query.numRowsAffected();
    query.finish();
    return changed;
}

Rows Connection::read(const QString &sql, const QVariantList &values, const QStringList &tables)
{
    QSqlQuery &query = execute(sql, values);
    const Rows rows(query, tables);
    query.finish();
    return rows;
}

Transaction::Transaction(Connection &connection, Kind kind)
    : m_connection(connection), m_part(kind == PartOfAnother && connection.isInTransaction()),
      m_depth(connection.m_depth + (m_part ? 0 : 1))
{
    if (m_part)
        return;
    if (m_depth > 1)
        connection.run(QStringLiteral("SAVEPOINT level%1").arg(m_depth));
    else // SQLite: a writer that waits at its start can't fail half way with "database is locked"
        connection.run(connection.isServer() ? "BEGIN" : "BEGIN IMMEDIATE");
    connection.m_depth = m_depth;
}

Transaction::~Transaction()
{
    if (m_open)
        rollback();
}

void Transaction::commit()
{
    Q_ASSERT(m_open && m_connection.m_depth == m_depth);
    if (m_part) {
        m_open = false;
        return;
    }
    m_connection.run(m_depth > 1 ? QStringLiteral("RELEASE SAVEPOINT level%1").arg(m_depth) : QStringLiteral("COMMIT"));
    m_open = false;
    m_connection.m_depth = m_depth - 1;
    if (m_depth > 1) {
        for (auto *hooks : {&m_connection.m_commitHooks, &m_connection.m_rollbackHooks})
            for (Connection::Hook &hook : *hooks)
                hook.depth = qMin(hook.depth, m_depth - 1);
        return;
    }
    m_connection.m_rollbackHooks.clear();
    for (const Connection::Hook &hook : std::exchange(m_connection.m_commitHooks, {}))
        hook.run();
}

void Transaction::rollback()
{
    m_open = false;
    if (m_part)
        return;
    m_connection.m_depth = m_depth - 1;
    QList<Connection::Hook> undone;
    for (const Connection::Hook &hook : m_connection.m_rollbackHooks)
        if (hook.depth >= m_depth)
            undone.prepend(hook);
    const auto mine = [this](const Connection::Hook &hook) { return hook.depth >= m_depth; };
    m_connection.m_rollbackHooks.removeIf(mine);
    m_connection.m_commitHooks.removeIf(mine);
    try {
        if (m_depth > 1) {
            m_connection.run(QStringLiteral("ROLLBACK TO SAVEPOINT level%1").arg(m_depth));
            m_connection.run(QStringLiteral("RELEASE SAVEPOINT level%1").arg(m_depth));
        } else if (m_connection.isOpen()) {
            m_connection.run("ROLLBACK");
        }
    } catch (const Error &) {
        // The connection is gone, and the transaction with it.
    }
    for (const Connection::Hook &hook : undone) // they may read again
        try {
            hook.run();
        } catch (const Error &error) {
            qWarning("After a rollback: %s", error.what());
        }
}

void Transaction::afterCommit(std::function<void()> hook)
{
    m_connection.m_commitHooks << Connection::Hook {m_depth, std::move(hook)};
}

void Transaction::afterRollback(std::function<void()> hook)
{
    m_connection.m_rollbackHooks << Connection::Hook {m_depth, std::move(hook)};
}
