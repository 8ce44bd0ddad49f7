/*
 * Tries out the installation of an upgrade from a medium: a folder with a description, a program,
 * a list of checksums and its signature. The fixture prepares a valid medium and a key pair of its
 * own; a test changes files, signs again where the change is to be accepted, and calls upgrade(),
 * which runs upgradeFrom() and hands back the last message shown. The results show in the shared
 * UPGRADE folder, the UPGRADE table, and the file "started" that the program leaves in the cache.
 * What was installed here is kept in QSettings, which outlasts a single test.
 */
#include "commkit/common.h"
#include "commkit/CustDialogs.h"
#include "platform/data/routines.h"
#include "profile/DiskUpg.h"
#include "profile/Upgrade.h"
#include "tests/support/database.h"

#include <QApplication>
#include <QCryptographicHash>
#include <QDialog>
#include <QDir>
#include <QListWidget>
#include <QProcess>
#include <QSettings>
#include <QTest>
#include <QTimer>

#include <sys/stat.h>

class Upgrades : public DatabaseTest
{
protected:
    Upgrades()
    {
        QDir().mkpath(medium());
        run("openssl", {"genrsa", "-out", folder.filePath("maker.key"), "2048"});
        // Ends with a slash, because file names are appended to it directly.
        ProgramPath = folder.filePath("program/");
        QDir().mkpath(ProgramPath);
        run("openssl", {"rsa", "-in", folder.filePath("maker.key"), "-pubout", "-out", ProgramPath + "upgrades.pem"});
        // Qt takes the user's cache folder from this variable, so copies made there vanish with
        // the test's folder.
        qputenv("XDG_CACHE_HOME", folder.filePath("cache").toUtf8());
        // Title, id, two dates of which the second is the day it may be installed from, a letter,
        // then the description up to [end].
        write("UP.TXT", "Version 2\n2.0\n20260101\n20260102\nT\nMore of everything.\n[end]\nnot this\n");
        // The path of "started" is relative, so the file also shows in which folder the program
        // was run.
        write("SETUP.EXE", "#!/bin/sh\ntouch started\n");
        sign();
    }
    // The settings belong to the whole test process: without this, the next test would find
    // Version 2 marked as started here.
    ~Upgrades() override { QSettings().remove("Upgrades"); }

    QString medium() const { return folder.filePath("medium"); }
    // ASSERT_EQ returns from the function it stands in, which must therefore be void; the calling
    // test goes on after a failure.
    void write(const char *name, const QByteArray &content) { ASSERT_EQ(saveFile(medium() + "/" + name, content), ""); }
    void run(const QString &program, const QStringList &arguments) { ASSERT_EQ(QProcess::execute(program, arguments), 0); }
    void sign()
    {
        // Both go first, or sha256sum * would list them. The new list is written outside the
        // folder and moved in when complete, so it can't name itself.
        QFile::remove(medium() + "/UP.SUM");
        QFile::remove(medium() + "/UP.SIG");
        run("sh", {"-c", "cd " + medium() + " && sha256sum * > ../sums && mv ../sums UP.SUM"});
        // Signs the list alone; the other files are covered through their checksums in it.
        run("openssl",
            {"dgst", "-sha256", "-sign", folder.filePath("maker.key"), "-out", medium() + "/UP.SIG", medium() + "/UP.SUM"});
    }
    QStringList copies() const { return QDir(ServerBasePath + "UPGRADE").entryList(QDir::AllEntries | QDir::NoDotAndDotDot); }
    QString upgrade()
    {
        // Must exist before upgradeFrom(), to catch its messages. last() needs at least one, so
        // success has to show a message as well.
        const MessageAnswers answers;
        upgradeFrom(medium());
        return answers.messages().last();
    }
};

TEST_F(Upgrades, ASignedOneIsCopiedRegisteredAndStarted)
{
    data.withheld = {GeneralRight::Upgrades}; // since the window was opened
    EXPECT_TRUE(upgrade().contains("You have no right to do this"));
    EXPECT_EQ(copies(), QStringList());
    data.withheld.clear();
    upgrade();
    // The program runs by itself after upgrade() has returned, so its trace has to be waited for.
    EXPECT_TRUE(QTest::qWaitFor([this] { return QFile::exists(folder.filePath("cache/ovra-upgrade/started")); }));
    const Row row = selectRow("UPGRADE", {{"TITLE", "Version 2"}});
    EXPECT_EQ(row.text("DESCRIPTION") + row.text("PATH"), "More of everything.2.0/SETUP.EXE");
    EXPECT_TRUE(upgrade().contains("in the list already"));
}

TEST_F(Upgrades, EachWorkstationInstallsItFromTheSameMediumUntilItIsDone)
{
    write("UP.TXT", "Version 2\n2.0\n20260101\n20260102\n");
    sign();
    const auto starts = [this] {
        const QString started = folder.filePath("cache/ovra-upgrade/started");
        upgrade();
        return QTest::qWaitFor([&] { return QFile::exists(started); });
    };
    // The timer is set before CreateUpgrade(), which blocks until the window closes; it fires in
    // the window's own event loop, reads the titles in their order and closes it.
    const auto listed = [] {
        QStringList titles;
        QTimer::singleShot(0, [&] {
            auto *window = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            for (const QListWidgetItem *item : window->findChild<QListWidget *>()->findItems("*", Qt::MatchWildcard))
                titles << item->text();
            window->reject();
        });
        CreateUpgrade();
        return titles.join(",");
    };
    // Correctly signed, but its interpreter doesn't exist, so the system can't run it.
    write("SETUP.EXE", "#!/nowhere\n");
    sign();
    EXPECT_TRUE(upgrade().contains("can't be started"));
    write("SETUP.EXE", "#!/bin/sh\ntouch started\n"); // the maker's next attempt
    sign();
    EXPECT_TRUE(starts());
    insertData("UPGRADE",
        {{"TITLE", "Version 3"}, {"ID", "3.0"}, {"PATH", "3.0/SETUP.EXE"}, {"EFFECTIVE_DT", QDateTime::currentDateTime()}});
    // Version 2 was started here and so comes last; once the settings are gone it counts as new
    // and comes first.
    EXPECT_EQ(listed(), "Version 3,Version 2"); // it may have been called off
    EXPECT_TRUE(starts());
    QSettings().remove("Upgrades"); // another workstation
    EXPECT_EQ(listed(), "Version 2,Version 3");
    EXPECT_TRUE(starts());
    EXPECT_EQ(copies(), QStringList("2.0"));
    // Two different contents were shared, the one that couldn't start and the next attempt, hence
    // 2.0 and 2.0/1. Installing the same content again adds no folder.
    EXPECT_EQ(QDir(sharedUpgrade("2.0")).entryList(QDir::Dirs | QDir::NoDotAndDotDot), QStringList("1"));
    EXPECT_EQ(countRows("UPGRADE"), 2);
    // A damaged shared copy doesn't stop the installation, and PATH must afterwards lead to a
    // folder that equals the medium again.
    QFile::remove(sharedUpgrade("2.0/1") + "/SETUP.EXE");
    EXPECT_TRUE(starts());
    EXPECT_TRUE(isShared(QFileInfo(selectRow("UPGRADE", {{"ID", "2.0"}}).text("PATH")).path(), medium()));

    EXPECT_EQ(saveFile(ProgramPath + "UPGRADED.INI", "[DONE]\nVersion 2=yes\n"), "");
    EXPECT_EQ(listed(), "Version 3");
    EXPECT_TRUE(upgrade().contains("installed already"));
}

TEST_F(Upgrades, NothingIsStartedOrLeftOfOneThatIsNotTheMakers)
{
    write("SETUP.EXE", "#!/bin/sh\ntouch started elsewhere\n");
    EXPECT_TRUE(upgrade().contains("SETUP.EXE isn't the one"));
    sign();
    // A file that the signed list doesn't name is refused like one that was altered.
    write("MORE.DLL", "unsigned");
    EXPECT_TRUE(upgrade().contains("MORE.DLL isn't the one"));
    write("UP.SUM", "");
    EXPECT_TRUE(upgrade().contains("isn't signed"));
    sign();
    ASSERT_TRUE(QFile::rename(ProgramPath + "upgrades.pem", ServerPath + "upgrades.pem")); // where colleagues can write
    EXPECT_TRUE(upgrade().endsWith("belongs into " + ProgramPath + "upgrades.pem."));
    EXPECT_EQ(copies(), QStringList());
    EXPECT_EQ(countRows("UPGRADE"), 0);
}

// Others can write to the shared folder, and to nothing that is started.
TEST_F(Upgrades, WhatIsStartedIsACopyThatNobodyElseCanChange)
{
    ASSERT_EQ(chmod(qPrintable(ServerBasePath), 02770), 0);
    // Comes first, because shareUpgrade() is told the id but not the medium.
    ownCopy(medium());
    const QString shared = sharedUpgrade("2.0");
    EXPECT_EQ(shareUpgrade("2.0"), "2.0/SETUP.EXE");
    EXPECT_TRUE(QFile::permissions(shared + "/SETUP.EXE") & QFile::ReadGroup);
    const QString program = ownCopy(shared);
    EXPECT_FALSE(program.startsWith(shared));
    // Without the execute right on the folder, nobody else can reach what lies in it.
    EXPECT_FALSE(QFile::permissions(QFileInfo(program).path())
        & (QFile::ReadGroup | QFile::WriteGroup | QFile::ExeGroup | QFile::ExeOther));
    ASSERT_EQ(saveFile(shared + "/SETUP.EXE", "#!/bin/sh\ntouch stolen\n"), "");
    EXPECT_THROW(ownCopy(shared), Error);
}

TEST_F(Upgrades, NamesCannotLeaveTheirFolder)
{
    for (const char *id : {"..", "../../x", "", "a/b", ".hidden"})
        EXPECT_THROW(shareUpgrade(id), Error) << id;
    ownCopy(medium());
    EXPECT_EQ(shareUpgrade("2.0"), "2.0/SETUP.EXE");
    // A name that is taken isn't overwritten: further copies get numbered folders within the
    // first.
    EXPECT_EQ(shareUpgrade("2.0"), "2.0/1/SETUP.EXE");
    EXPECT_EQ(shareUpgrade("2.0"), "2.0/2/SETUP.EXE");
    for (const char *name : {"2.0/2", "2.0"}) // without those within it
        EXPECT_TRUE(isShared(name, medium()) && QFile::exists(ownCopy(sharedUpgrade(name)))) << name;
}

TEST_F(Upgrades, ADateMustBeOneAndHaveCome)
{
    // Month 13. Nothing is signed again here, so the date has to be checked before the signature,
    // or another message would come.
    write("UP.TXT", "V\n1\n20260101\n20261302\n");
    EXPECT_TRUE(upgrade().contains("from which date"));
    write("UP.TXT", "V\n1\n20260101\n29990101\nt");
    EXPECT_TRUE(upgrade().contains("2999/01/01"));
    EXPECT_FALSE(readUpgrade(medium()).isForServer);
}
