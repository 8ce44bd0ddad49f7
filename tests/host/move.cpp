/*
 * Moves a data folder from its local database file to a database server, the archive included, and
 * checks what arrives and what stays behind. The fixture fills the local file, puts one manifest
 * into the archive and names an emptied server in dbsvr.ini. start() then opens the folder as a
 * program would, with or without the move, and gives back the text it ended with. One test follows
 * a move that succeeds; the other puts one obstacle after another in its way. Both need a server
 * and are skipped without one.
 */
#include "commkit/secrets.h"
#include "host/datafolder.h"
#include "platform/data/archive.h"
#include "platform/data/messagerows.h"
#include "tests/support/database.h"

#include <QDir>
#include <QFile>

namespace {

// A folder that was used at one workstation: a new dbsvr.ini names the test's server, which has no tables yet.
class Move : public DatabaseTest
{
protected:
    void SetUp() override
    {
        if (!db.isServer())
            GTEST_SKIP();
        db.run("DROP SCHEMA public CASCADE; CREATE SCHEMA public");
        // Asked while db is still connected to the server: from openFile() on it works on the
        // folder's own file.
        const QString database = db.read("SELECT current_database()").first().text(0);
        const QStringList place = qEnvironmentVariable("OVRA_TEST_SERVER").split(':');
        db.openFile(folder.filePath("ovra.db"));
        setUpDatabase();
        insertData("CMPY_C", {{"SID", "LINE"}, {"NAME", "Łódź Line"}, {"SIGNPWD", Encrypt("secret")}});
        for (const char *umr : {"OLD", "NEW"}) {
            insertData(
                "M_CM", {{"UMR", umr}, {"SHIP_DATE", QDateTime({2026, 3, 1}, {14, 30})}, {"REMARKS", "two\nlines; 'quoted'"}});
            insertRows("M_MASTER", {"UMR", "MASTER_ID", "CONSOLIDATION"}, {{umr, 1, true}, {umr, 2, QVariant()}});
        }
        {
            // OLD goes into the archive with its two bills, so 1 row of M_CM and 2 of M_MASTER
            // make the "3 of the archive" that the first test looks for.
            const Archive archive;
            copyMessages({"M_CM", {{"UMR", "OLD"}}}, {}, {.archive = Archive::name});
            deleteMessages({"M_CM", {{"UMR", "OLD"}}});
        }
        // No row remains, but the next number must be above 41 after the move too. Counting on
        // from the highest row present would give a number out twice.
        insertData("MSG_LOG", {{"UR", 41}});
        deleteData("MSG_LOG", {{"UR", 41}}); // its number was given out
        QFile settings(folder.filePath("dbsvr.ini"));
        ASSERT_TRUE(settings.open(QIODevice::WriteOnly));
        settings.write(QString("[DB]\nIP address=%1\nPort=%2\nUser=postgres\nDatabase=%3\n")
                           .arg(place.first(), place.last(), database)
                           .toUtf8());
    }

    // What a start says, and what `setup` does.
    QString start(bool setup)
    {
        // The test's own connection to ovra.db would be in the way of the move, as the case of the
        // colleague shows.
        db.close();
        QString said;
        try {
            openDataFolder(folder.path(), setup);
            // Each line replaces the one before, so a move that succeeds gives back its last line,
            // a plain start an empty text and a failure the text of its Error.
            if (setup)
                moveToServer([&](const QString &line) { said = line; });
            return said;
        } catch (const Error &error) {
            return error.text();
        }
    }
};

}

TEST_F(Move, TakesAllRowsAlongAndCountsOn)
{
    // Gives one text for each table of the catalogue: its name, then its rows. It reads through
    // the current connection, so the same call shows the file before the move and the server after
    // it.
    const auto content = [] {
        QStringList tables;
        for (const Table *table : Catalogue::instance().tables()) {
            QStringList rows;
            for (const Row row : selectRows(table->name)) {
                rows << QString();
                for (const QString &column : table->names())
                    rows.last() += row.text(column) + "|";
            }
            rows.sort(); // each database has its own order of letters
            tables << table->name + "\n" + rows.join('\n');
        }
        return tables;
    };
    const QStringList before = content();
    EXPECT_THAT(start(false).toStdString(), testing::HasSubstr("Run \"ovra setup\""));
    EXPECT_THAT(start(true).toStdString(), testing::HasSubstr("and 3 of the archive"));
    ASSERT_TRUE(db.isServer());
    EXPECT_EQ(content(), before);
    EXPECT_EQ(db.read("SELECT * FROM ARCHIVE.M_MASTER").size(), 2);
    EXPECT_GT(insertData("MSG_LOG", {{"SID", "LINE"}}).toInt(), 41);
    EXPECT_FALSE(QFile::exists(folder.filePath("ovra.db")) || QFile::exists(folder.filePath("archive.db")));
    EXPECT_EQ(QDir(folder.path()).entryList({"*-until-*.db"}).size(), 2);
    EXPECT_EQ(start(false), "");
    EXPECT_TRUE(isUpToDate());

    db.run("DROP SCHEMA public CASCADE; CREATE SCHEMA public"); // a backup is on its way back
    // The start reports the empty server and creates no tables in it, as these would be in the way
    // of the backup.
    EXPECT_THAT(start(false).toStdString(), testing::HasSubstr("is empty"));
    EXPECT_EQ(db.read("SELECT 1 FROM information_schema.tables WHERE table_schema = 'public'").size(), 0);
}

// Whatever is in the way costs no row on either side.
TEST_F(Move, WhatCantMoveWholeStays)
{
    const auto refused = [this](const char *reason) {
        EXPECT_THAT(start(true).toStdString(), testing::HasSubstr(reason));
        EXPECT_TRUE(QFile::exists(folder.filePath("ovra.db")));
        EXPECT_EQ(db.read("SELECT 1 FROM information_schema.tables WHERE table_name = 'm_cm'").size(), 0) << reason;
    };
    Connection colleague;
    colleague.openFile(folder.filePath("ovra.db"));
    refused("while a program works with it");
    colleague.close();

    ASSERT_TRUE(QFile::rename(folder.filePath("ovra.key"), folder.filePath("kept.key")));
    refused("key file");
    // A newly made key is refused like a missing one, so the check goes beyond whether the file
    // exists.
    createKeyFile();
    refused("key file");
    ASSERT_TRUE(
        QFile::remove(folder.filePath("ovra.key")) && QFile::rename(folder.filePath("kept.key"), folder.filePath("ovra.key")));

    // The folder that this one was copied from.
    const QTemporaryDir home;
    const QString original = home.filePath("ovra/");
    ASSERT_TRUE(QDir().mkdir(original));
    for (const char *name : {"ovra.db", "ovra.key"})
        ASSERT_TRUE(QFile::copy(folder.filePath(name), original + name));
    // The copy now lies where the user's data directory is looked up. The variable has to go again
    // afterwards, or the later cases would be refused for this reason instead of their own.
    qputenv("XDG_DATA_HOME", home.path().toUtf8());
    refused("the same references");
    qunsetenv("XDG_DATA_HOME");

    Connection damaged;
    damaged.openFile(folder.filePath("ovra.db"));
    damaged.run("INSERT INTO M_CM (UMR) VALUES ('é'), ('É')"); // one text for a server
    damaged.close();
    refused("The table M_CM");

    // A table without rows is enough for a refusal. The damaged rows are still in the file, so the
    // server has to be looked at before the copying starts, or the message would name M_CM again.
    db.run("CREATE TABLE SYSTEM_PARAM (SECTION_ID TEXT)");
    refused("has data of its own");
}
