#include "platform/data/archive.h"
#include "platform/data/connection.h"
#include "platform/data/schema.h"

#include <QFileInfo>

#include <sys/stat.h>
#include <tuple>
#include <unistd.h>

namespace {

int users = 0; // of the attached file

QString file()
{
    return Archive::fileBeside(Connection::instance().file());
}

// While the file is attached, every change of the database would lock it too.
void leave()
{
    if (--users || Connection::instance().isServer())
        return;
    try {
        Connection::instance().run("DETACH DATABASE ARCHIVE");
    } catch (const Error &error) {
        qWarning("The archive stays open: %s", error.what());
    }
}

}

QString Archive::fileBeside(const QString &database)
{
    return QFileInfo(database).absolutePath() + "/archive.db";
}

bool Archive::exists()
{
    Connection &db = Connection::instance();
    return db.isServer() ? !db.read("SELECT 1 FROM information_schema.schemata WHERE schema_name = 'archive'").isEmpty()
                         : QFile::exists(file());
}

Archive::Archive()
{
    Connection &db = Connection::instance();
    if (users++)
        return;
    try {
        if (db.isServer()) {
            db.run("CREATE SCHEMA IF NOT EXISTS ARCHIVE");
        } else {
            const bool isNew = !exists();
            db.run("ATTACH DATABASE ? AS ARCHIVE", {file()});
            struct stat live;
            if (isNew && stat(QFile::encodeName(db.file()).constData(), &live) == 0) { // for whoever may write the database
                std::ignore = chown(QFile::encodeName(file()).constData(), live.st_uid, live.st_gid); // only root can
                chmod(QFile::encodeName(file()).constData(), live.st_mode);
            }
            // What is copied there is deleted here, so a power failure must not bring its journal back.
            db.run("PRAGMA ARCHIVE.synchronous = EXTRA");
        }
        createSchema(db, name);
        // Each manifest says which archive holds it. There is one.
        if (db.read("SELECT * FROM ARCHIVE.M_CM LIMIT 0").indexOf("ARCHIVED_DB") < 0)
            for (const char *column : {"ARCHIVED_DB", "ARCHIVED_DBNAME"})
                db.run(QStringLiteral("ALTER TABLE ARCHIVE.M_CM ADD COLUMN %1 TEXT DEFAULT '%2'").arg(column, name));
    } catch (...) {
        leave();
        throw;
    }
}

Archive::~Archive()
{
    leave();
}
