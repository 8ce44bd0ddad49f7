/*
 * Gives each test a database, a data folder, a key file and a host of its own, on SQLite or
 * PostgreSQL as the environment says. The schema is built once per process into a template, which
 * openFresh() copies before each test; the constructor then points the global paths and the host
 * at the test, and the destructor undoes the host and closes the connection. The other methods
 * play a second workstation: another connection, a lock, a process or a colleague's user id. A
 * process started by anotherProcess() learns from the environment which database and folder to
 * join.
 */
#include "tests/support/database.h"
#include "commkit/common.h"
#include "commkit/locks.h"
#include "commkit/secrets.h"
#include "platform/data/schema.h"
#include "vexo_comm/codes.h"

#include <QCoreApplication>
#include <QFile>
#include <QProcess>
#include <QScopeGuard>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace {

const bool onServer = qEnvironmentVariable("OVRA_TEST_DATABASE") == "server";

Connection::Server server(const QString &database)
{
    // An unset variable splits into one empty part, so it fails the check for two as well.
    const QStringList place = qEnvironmentVariable("OVRA_TEST_SERVER").split(':'); // HOST:PORT
    if (place.size() != 2)
        throw Error("OVRA_TEST_SERVER names no server: run ./test, which starts one.");
    return {place.first(), place.last().toInt(), "postgres", "", database};
}

QString databaseName(const char *suffix)
{
    // The process id keeps test programs apart that use the same server side by side.
    return QStringLiteral("ovra_%1_%2").arg(QCoreApplication::applicationPid()).arg(suffix);
}

// The database of the test that started this process, if one did: see anotherProcess().
const QString joined = qEnvironmentVariable("OVRA_TEST_JOIN");

// The schema is made once for each process and copied for each test.
void openFresh(const QString &file)
{
    Connection &db = Connection::instance();
    // A joined process works on its parent's database, so it must not make, copy or drop one.
    if (!joined.isEmpty())
        return onServer ? db.openServer(server(joined)) : db.openFile(joined);
    static const QTemporaryDir templates;
    const QString original = onServer ? databaseName("template") : templates.filePath("template.db");
    static bool made = false;
    if (!made) {
        if (onServer) {
            db.openServer(server("postgres"));
            db.run("CREATE DATABASE " + original);
            db.openServer(server(original));
        } else {
            db.openFile(original);
        }
        createSchema(db);
        // Without a write-ahead log the whole database lies in one file, which QFile::copy() can
        // then take.
        if (!onServer)
            db.run("PRAGMA journal_mode = DELETE");
        // PostgreSQL copies no template that still has connections.
        db.close();
        made = true;
    }
    if (onServer) {
        // A database can't be dropped over a connection to itself, so this goes through
        // "postgres"; FORCE ends connections that the last test left behind.
        db.openServer(server("postgres"));
        db.run("DROP DATABASE IF EXISTS " + databaseName("test") + " WITH (FORCE)");
        db.run("CREATE DATABASE " + databaseName("test") + " TEMPLATE " + original + " STRATEGY = FILE_COPY");
        db.openServer(server(databaseName("test")));
    } else {
        QFile::copy(original, file);
        db.openFile(file);
        // Doesn't wait for the disk: a test's database needn't survive a power failure.
        db.run("PRAGMA synchronous = OFF");
    }
}

}

DatabaseTest::DatabaseTest()
{
    openFresh(folder.filePath("ovra.db"));
    ServerBasePath = ServerPath = LocalPath = qEnvironmentVariable("OVRA_TEST_FOLDER", folder.path() + "/");
    WorkPath = folder.path() + "/Work/";
    gsUserLang = gsSysLang = "en";
    setKeyFile(folder.filePath("ovra.key"));
    createKeyFile();
    Host::instance() = {};
    Host::instance().data = &data;
    forgetCodes();
}

DatabaseTest::~DatabaseTest()
{
    // Closing the descriptor gives up its flock().
    for (const int lock : m_locks)
        close(lock);
    // The host points to `data`, a member that is destroyed right after this body.
    Host::instance() = {};
    Connection::instance().close();
}

void DatabaseTest::asColleague(const std::function<void()> &work)
{
    if (geteuid() != 0)
        return;
    Lang_XLat(gsUserLang, "ovra.lng", {}); // he may not reach the project, where the texts lie
    ASSERT_EQ(seteuid(65534), 0);
    // Root is restored on an early return and on an exception too. That works because seteuid()
    // leaves the real user id alone.
    const auto end = qScopeGuard([] { EXPECT_EQ(seteuid(0), 0); });
    work();
}

void DatabaseTest::lockElsewhere(const QString &name)
{
    makeFolder(ServerBasePath + "Temp");
    // flock() belongs to the opened file, so this descriptor shuts out others even within this
    // process. O_CLOEXEC keeps a child process from inheriting the lock and holding it longer.
    m_locks << open(QFile::encodeName(lockFilePath(name)).constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0660);
    flock(m_locks.last(), LOCK_EX | LOCK_NB);
}

void DatabaseTest::anotherProcess(QProcess &process, const QString &test)
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("OVRA_TEST_JOIN", onServer ? databaseName("test") : folder.filePath("ovra.db"));
    environment.insert("OVRA_TEST_FOLDER", ServerBasePath);
    // With these, Google Test could assign the one chosen test to another shard and run nothing.
    for (const char *sharding : {"GTEST_TOTAL_SHARDS", "GTEST_SHARD_INDEX"})
        environment.remove(sharding);
    process.setProcessEnvironment(environment);
    process.start(QCoreApplication::applicationFilePath(), {"--gtest_also_run_disabled_tests", "--gtest_filter=" + test});
}

Rows DatabaseTest::elsewhere(const QString &sql)
{
    Connection other;
    if (onServer)
        other.openServer(server(databaseName("test")));
    else
        other.openFile(folder.filePath("ovra.db"));
    const Rows rows = other.read(sql);
    other.close();
    return rows;
}

void DatabaseTest::refuse(const QString &operation, const QString &table, const QString &when)
{
    if (onServer) {
        // PostgreSQL triggers call a function, whose body is a quoted string here, hence the
        // doubled quotes; SQLite takes the statement in the trigger itself.
        db.run("CREATE OR REPLACE FUNCTION refuse() RETURNS trigger LANGUAGE plpgsql AS "
               "'BEGIN RAISE EXCEPTION ''refused by the test''; END'");
        db.run("CREATE TRIGGER refuse_" + table + " BEFORE " + operation + " ON " + table + " FOR EACH ROW WHEN (" + when
            + ") EXECUTE FUNCTION refuse()");
    } else {
        db.run("CREATE TRIGGER refuse_" + table + " BEFORE " + operation + " ON " + table + " WHEN " + when
            + " BEGIN SELECT RAISE(ABORT, 'refused by the test'); END");
    }
}

void DatabaseTest::allow(const QString &table)
{
    // Trigger names belong to their table in PostgreSQL, so it must be named.
    db.run("DROP TRIGGER refuse_" + table + (onServer ? " ON " + table : QString()));
}

void DatabaseTest::setReadOnly(bool readOnly)
{
    db.run((onServer ? "SET default_transaction_read_only = " : "PRAGMA query_only = ") + QString(readOnly ? "on" : "off"));
}
