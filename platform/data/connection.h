// The program's one database connection, and the scope in which changes belong together.
#pragma once

#include "platform/data/error.h"
#include "platform/data/rows.h"

#include <QCache>
#include <QDeadlineTimer>
#include <QSqlDatabase>
#include <QSqlQuery>
#include <functional>
#include <optional>

class Connection
{
public:
    static Connection &instance();

    struct Server
    {
        QString host;
        int port = 5432;
        QString user, password, database;
        QString certificate; // a file: the server must prove that it is the one whose certificate this authority signed
        bool encrypted = true; // to any other machine than this one
    };
    void openFile(const QString &path); // SQLite
    void openServer(const Server &server, int patience = 10); // PostgreSQL; seconds
    void close();
    bool isOpen() const { return m_database.isOpen(); }
    bool isServer() const { return m_server.has_value(); }
    // It has an order for names: a server only with ICU, and with a database in Unicode.
    bool sortsNames() const { return m_sortsNames; }
    // The server was just found away: until some seconds have passed every statement fails at once.
    bool isAway() const { return !isOpen() && !m_pause.hasExpired(); }
    bool isInTransaction() const { return m_depth > 0; } // what runs by itself waits for its end
    QString file() const { return m_database.databaseName(); } // of SQLite

    // Runs one statement with its values bound to the "?" and returns the number of rows that it changed; throws Error with
    // the driver's text. A statement is prepared once and kept, so that a loop costs one trip to the server for each turn.
    // Outside a transaction, a server that was away is connected to anew: what a user has typed meanwhile can still be saved.
    int run(const QString &sql, const QVariantList &values = {});
    // Reads a query whole. Columns get their declared types from the tables named, else from the driver.
    Rows read(const QString &sql, const QVariantList &values = {}, const QStringList &tables = {});

    int statements() const { return m_statements; } // sent so far: what a loop must not raise

private:
    friend class Transaction;
    void open();
    void hangUp();
    bool reconnect();
    void requireOpen();
    QSqlQuery &execute(const QString &sql, const QVariantList &values);
    QSqlDatabase m_database;
    QCache<QString, QSqlQuery> m_kept {500};
    std::optional<Server> m_server;
    QDeadlineTimer m_pause; // between two attempts to connect again
    int m_depth = 0, m_statements = 0;
    bool m_sortsNames = true;
    struct Hook
    {
        int depth;
        std::function<void()> run;
    };
    QList<Hook> m_commitHooks, m_rollbackHooks;
};

// Everything between its construction and commit() happens whole or not at all: without commit() it rolls back.
// An inner transaction is a savepoint: its failure leaves the outer one usable. Never hold one while a dialog waits.
//
//     Transaction t;
//     updateData(...); insertData(...);
//     t.afterCommit([=] { QFile::remove(file); });
//     t.commit();
class Transaction
{
public:
    // One that can only fail together with the one around it needs no savepoint, which costs two trips to the server.
    enum Kind { Whole, PartOfAnother };
    explicit Transaction(Connection &connection = Connection::instance(), Kind kind = Whole);
    ~Transaction();
    Transaction(const Transaction &) = delete;
    Transaction &operator=(const Transaction &) = delete;

    void commit();
    void rollback();
    // Runs when the outermost transaction has committed: the place for deleting files and refreshing windows.
    void afterCommit(std::function<void()> hook);
    // Runs when this transaction, or one around it, was undone.
    void afterRollback(std::function<void()> hook);

private:
    Connection &m_connection;
    const bool m_part;
    const int m_depth;
    bool m_open = true;
};
