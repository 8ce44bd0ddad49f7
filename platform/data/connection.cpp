#include "platform/data/connection.h"

Connection &Connection::instance()
{
    static Connection connection;
    return connection;
}

// What the database says, without what the driver adds.
static QString reason(const QSqlError &error)
{
    const QString text = error.databaseText().trimmed();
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
    if (isOutage(error.nativeErrorCode()))
        throw Outage(reason(error), sql);
    throw Error(reason(error), sql);
}

void Connection::open()
{
    if (!m_database.open()) {
        const QSqlError error = m_database.lastError();
        close();
        fail(error);
    }
}

void Connection::openFile(const QString &path)
{
    close();
    m_server = false;
    m_database = QSqlDatabase::addDatabase("QSQLITE", "ovra");
    m_database.setDatabaseName(path);
    m_database.setConnectOptions("QSQLITE_BUSY_TIMEOUT=10000");
    open();
    for (const char *pragma : {"journal_mode = WAL", "synchronous = NORMAL", "foreign_keys = OFF"})
        run(QStringLiteral("PRAGMA ") + pragma);
}

void Connection::openServer(const Server &server)
{
    close();
    m_server = true;
    m_database = QSqlDatabase::addDatabase("QPSQL", "ovra");
    m_database.setHostName(server.host);
    m_database.setPort(server.port);
    m_database.setUserName(server.user);
    m_database.setPassword(server.password);
    m_database.setDatabaseName(server.database);
    m_database.setConnectOptions("application_name=ovra;connect_timeout=10");
    open();
    run("SET client_min_messages = warning");
}

// True when the connection had ended and is there again.
bool Connection::reconnect(const QSqlError &error)
{
    const bool ended = !isOpen() || error.nativeErrorCode().startsWith("57P"); // the server says so before it hangs up
    if (!m_server || m_depth > 0 || !m_database.isValid() || !ended)
        return false;
    m_database.close();
    return m_database.open() && QSqlQuery(m_database).exec("SET client_min_messages = warning");
}

void Connection::requireOpen()
{
    if (!isOpen() && !reconnect())
        throw Outage(m_server ? QStringLiteral("The database server doesn't answer. What you have typed is still here: try again "
                                               "when the server is back.")
                              : QStringLiteral("The database isn't open."));
}

void Connection::close()
{
    m_depth = 0;
    m_commitHooks.clear();
    m_rollbackHooks.clear();
    if (!m_database.isValid())
        return;
    m_database.close();
    m_database = {};
    QSqlDatabase::removeDatabase("ovra");
}

QSqlQuery Connection::prepare(const QString &sql)
{
    requireOpen();
    QSqlQuery query(m_database);
    ++m_statements;
    query.setForwardOnly(true);
    if (query.prepare(sql))
        return query;
    if (reconnect(query.lastError()))
        return prepare(sql);
    fail(query.lastError(), sql);
}

void Connection::execute(QSqlQuery &query, const QVariantList &values)
{
    for (int i = 0; i < values.size(); ++i)
        query.bindValue(i, boundValue(values.at(i)));
    if (!query.exec())
        fail(query.lastError(), query.lastQuery());
}

QSqlQuery Connection::run(const QString &sql, const QVariantList &values)
{
    if (!values.isEmpty()) {
        QSqlQuery query = prepare(sql);
        execute(query, values);
        return query;
    }
    requireOpen();
    QSqlQuery query(m_database);
    ++m_statements;
    query.setForwardOnly(true);
    if (query.exec(sql))
        return query;
    // Only what changes nothing may be tried twice.
    if ((sql.startsWith("SELECT") || sql.startsWith("BEGIN")) && reconnect(query.lastError()))
        return run(sql);
    fail(query.lastError(), sql);
}

Rows Connection::read(const QString &sql, const QVariantList &values, const QStringList &tables)
{
    QSqlQuery query = run(sql, values);
    return Rows(query, tables);
}

Transaction::Transaction(Connection &connection) : m_connection(connection), m_depth(connection.m_depth + 1)
{
    if (m_depth > 1)
        connection.run(QStringLiteral("SAVEPOINT level%1").arg(m_depth));
    else // SQLite: a writer that waits at its start can't fail half way with "database is locked"
        connection.run(connection.isServer() ? "BEGIN" : "BEGIN IMMEDIATE");
    connection.m_depth = m_depth;
}

Transaction::~Transaction()
{
    if (!m_open)
        return;
    try {
        rollback();
    } catch (const Error &) {
        // The connection is gone, and the transaction with it.
    }
}

void Transaction::commit()
{
    Q_ASSERT(m_open && m_connection.m_depth == m_depth);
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
    m_connection.m_depth = m_depth - 1;
    QList<Connection::Hook> undone;
    for (const Connection::Hook &hook : m_connection.m_rollbackHooks)
        if (hook.depth >= m_depth)
            undone.prepend(hook);
    const auto mine = [this](const Connection::Hook &hook) { return hook.depth >= m_depth; };
    m_connection.m_rollbackHooks.removeIf(mine);
    m_connection.m_commitHooks.removeIf(mine);
    for (const Connection::Hook &hook : undone)
        hook.run();
    if (m_depth > 1) {
        m_connection.run(QStringLiteral("ROLLBACK TO SAVEPOINT level%1").arg(m_depth));
        m_connection.run(QStringLiteral("RELEASE SAVEPOINT level%1").arg(m_depth));
    } else if (m_connection.isOpen()) {
        m_connection.run("ROLLBACK");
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
