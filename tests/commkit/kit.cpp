/*
 * Tests the shared helpers: language texts and codes, settings, status bits, check characters,
 * temporary names, secrets, locks and saved files. They work in the folder at ServerBasePath,
 * where tests plant language files, links and lock files of their own. Where one process in its
 * usual state can't show a behaviour, a second process holds the lock, or the file size limit or
 * umask is changed and put back before the results are checked.
 */
#include "commkit/coderows.h"
#include "commkit/common.h"
#include "commkit/locks.h"
#include "commkit/offered.h"
#include "commkit/secrets.h"
#include "commkit/sectionlist.h"
#include "platform/ui/dateedit.h"
#include "tests/support/database.h"
#include "tests/support/edifact.h"

#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QProcess>
#include <QRegularExpression>
#include <QStringEncoder>
#include <csignal>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

class KitTest : public DatabaseTest
{
protected:
    // Writes UTF-16LE without a byte order mark. A failed ASSERT leaves only this method, and the
    // test goes on.
    void writeTexts(const QString &file, const QString &content, const QString &language = "xx")
    {
        QDir().mkpath(ServerBasePath + "Lang/" + language);
        QFile out(ServerBasePath + "Lang/" + language + "/" + file);
        ASSERT_TRUE(out.open(QIODevice::WriteOnly));
        out.write(QByteArray(QStringEncoder(QStringEncoder::Utf16LE)(content)));
    }
};

TEST_F(KitTest, TextsComeFromTheFirstLineOfTheirKey)
{
    // The space in "MSG_A =x" belongs to its key, so that line doesn't match. The next one does,
    // whatever its case; its value starts after the first = and is "one=1", and the later "two" is
    // never reached.
    writeTexts("t.lng", "MSG_A =x\r\nmsg_a=one=1\r\nMSG_A=two\r\nF=%s %d\r\nP=%1:s of %0:s, 100%%");
    EXPECT_EQ(Lang_XLat("xx", "t.lng", "MSG_A"), "one=1");
    EXPECT_EQ(Lang_XLat("xx", "T.LNG", "none"), "");
    EXPECT_EQ(Lang_XLat("xx", "t.lng", "F", {"A", 3}), "A 3");
    // The number before the colon picks the argument, counted from 0: %1:s is "A" and %0:s is "B".
    EXPECT_EQ(Lang_XLat("xx", "t.lng", "P", {"B", "A"}), "A of B, 100%");
    try {
        Lang_XLat("xx", "t.lng", "F", {"A"});
        FAIL();
    } catch (const Error &error) {
        EXPECT_EQ(error.text(), "xx t.lng F entry error!");
    }
    EXPECT_EQ(Lang_XLat("../xx", "t.lng", "MSG_A"), "");
}

TEST_F(KitTest, ASiteReplacesOnlyTheTextsThatItWrites)
{
    writeTexts("login.lng", "MSG_OUT_SERVICE=Closed until noon", "en");
    EXPECT_EQ(Lang_XLat("en", "login.lng", "MSG_OUT_SERVICE"), "Closed until noon");
    EXPECT_NE(Lang_XLat("en", "login.lng", "MSG_EX_LOGIN"), "");
    EXPECT_NE(Lang_XLat("en", "common.lng", "WORD_STATUS_PREP"), "");
}

TEST_F(KitTest, WhatALanguageLacksIsEnglish)
{
    writeTexts("Common.LNG", "WORD_STATUS_PREP=xx");
    EXPECT_EQ(Lang_XLat("xx", "common.lng", "WORD_STATUS_PREP"), "xx");
    EXPECT_EQ(Lang_XLat("xx", "common.lng", "WORD_STATUS_SIGN"), "Signed");
    EXPECT_EQ(Lang_XLat("yy", "common.lng", "WORD_STATUS_SIGN"), "Signed");
    gsUserLang = "xx"; // while the system log speaks English
    const Error error = Texts("common.lng").error("WORD_STATUS_PREP");
    // The same error carries two texts: xx for the user and the English "Prepared" for the log.
    EXPECT_EQ(error.text() + error.log(), "xxPrepared");
}

TEST_F(KitTest, MonthsHaveTheirNamesInTheUsersLanguage)
{
    for (const auto &[language, december] : {std::pair {"de", "Dezember"}, {"xx", "December"}, {"en", "December"}}) {
        gsUserLang = language;
        ReadLangXML();
        EXPECT_EQ(calendarLanguage.monthName(12), december) << language;
    }
}

TEST_F(KitTest, CodesThatALanguageLacksAreEnglish)
{
    // The fallback works code by code: xx has its own H 1, Ron, but no L 1, so Beer comes from
    // English. T 1 exists in yy alone and shows up in no other language.
    insertRows("DC_TYPE", {"LANG_ID", "CLASS", "CODE", "DESCRIPTION"},
        {{"en", "H", "1", "Rum"}, {"en", "L", "1", "Beer"}, {"xx", "H", "1", "Ron"}, {"yy", "T", "1", "Tabac"}});
    const auto texts = [](const char *language, const Where &where = {}) {
        gsUserLang = language;
        QStringList list;
        for (const Row row : codeRows("DC_TYPE", where))
            list << row.text("DESCRIPTION");
        list.sort();
        return list.join(' ');
    };
    EXPECT_EQ(texts("xx"), "Beer Ron");
    EXPECT_EQ(texts("xx", {{"CLASS", "L"}}), "Beer");
    EXPECT_EQ(texts("zz"), "Beer Rum");
    EXPECT_EQ(texts("en"), "Beer Rum");
}

TEST_F(KitTest, SettingsTextKeepsItsOrder)
{
    const QString text = "[a]\r\nx=1\r\nx=2\r\n\r\ny=3\r\n[B]\r\nz=9\r\n";
    TSectionList list(text);
    // Of two lines with the same key the last one counts. Section names match in either case, but
    // keys don't: X isn't x and gives the default.
    EXPECT_EQ(list.ReadString("A", "x", ""), "2");
    EXPECT_EQ(list.ReadString("a", "X", "d"), "d");
    // A new key goes to the end of its section, before [B], and the blank line and the double x
    // stay.
    list.WriteString("a", "q", "7");
    EXPECT_EQ(list.text(), "[a]\r\nx=1\r\nx=2\r\n\r\ny=3\r\nq=7\r\n[B]\r\nz=9\r\n");
    list.SetText(text);
    // Replaces the whole section: the old [a] goes, and the new one stands at the end, spelled as
    // given here.
    list.WriteSection("A", {"m=1"});
    EXPECT_EQ(list.text(), "[B]\r\nz=9\r\n[A]\r\nm=1\r\n");
}

TEST_F(KitTest, StatusFieldsHoldOneStateEach)
{
    int word = 0;
    for (TGenStatus status : {gsPrepared, gsCompleted, gsSigned, gsSent, gsMVProcessing})
        word = SetGenStatus(status, word);
    EXPECT_EQ(word, 0x1F);
    // Undelivered takes the place of processing, 0x10 giving way to 0x20, while the four low bits
    // stay. SE, AE and ACK likewise share the bits 0xC0, as 0x40, 0x80 and 0xC0.
    EXPECT_EQ(word = SetGenStatus(gsUndelivered, word), 0x2F);
    EXPECT_EQ(word = SetGenStatus(gsSE, word), 0x6F);
    EXPECT_EQ(word = SetGenStatus(gsAE, word), 0xAF);
    EXPECT_EQ(word = SetGenStatus(gsACK, word), 0xEF);
    // In 0xEF the bit 0x40 is set, yet the state is ACK: the two bits have to be compared
    // together.
    EXPECT_FALSE(IsGeneralStatus(gsSE, word));
    // Clears both bits of the field, not just 0x40, and leaves the foreign bit: 0x2EF becomes
    // 0x22F.
    EXPECT_EQ(ResetGenStatus(gsSE, word | 0x200), 0x22F);
}

TEST_F(KitTest, NumbersAndCheckCharacters)
{
    EXPECT_EQ(mod36(0), "0");
    // 35 * 36 + 35 = 1295, the highest number with two digits.
    EXPECT_EQ(mod36(1295), "ZZ");
    EXPECT_EQ(Value36("ZZ"), 1295);
    EXPECT_EQ(Modulus36("1000000000000"), 'Z');
    // The same 1 one place further on gives T instead of Z, so the place of a character counts
    // too.
    EXPECT_EQ(Modulus36("0100000000000"), 'T');
    EXPECT_EQ(Modulus11("0000000000000"), 'B');
    EXPECT_EQ(Modulus11("6M07CLZI10001"), '3');
    EXPECT_EQ(Modulus36("6M07CLZI10001"), '9');
}

TEST_F(KitTest, TemporaryFilesAreNamedAfterTheMoment)
{
    // Base-36 digits: one each for month (up to C), day (up to V) and hour (up to N), three for
    // the second of the hour, at most 3599 or 2RZ, and then a running number, 01 or 02 here.
    static const QRegularExpression name("^[1-9A-C][1-9A-V][0-9A-N][0-2][0-9A-Z]{2}0[12]$");
    const QString flat = GetTemporaryFile(WorkPath, ".AP"), sealed = GetTemporaryFile(WorkPath, ".EDI");
    for (const QString &file : {flat, sealed})
        EXPECT_TRUE(QFile::exists(file) && name.match(QFileInfo(file).baseName()).hasMatch()) << file.toStdString();
    EXPECT_NE(QFileInfo(flat).baseName(), QFileInfo(sealed).baseName());
    QFile::remove(sealed); // sent within the second
    // A name isn't given out twice, even if its file is already gone.
    EXPECT_NE(GetTemporaryFile(WorkPath, ".EDI"), sealed);
}

TEST_F(KitTest, SecretsAreReadBackOnlyUnchanged)
{
    const QString secret = Encrypt("pass phrase");
    EXPECT_NE(secret, Encrypt("pass phrase"));
    EXPECT_EQ(Decrypt(secret), "pass phrase");
    QString changed = secret;
    // Picks a letter that surely differs from the one in this place; otherwise the text might stay
    // the same and decrypt well.
    changed[20] = changed.at(20) == 'A' ? 'B' : 'A';
    EXPECT_THROW(Decrypt(changed), Error);
    const QString hash = hashPassword(" Secret ");
    // Spaces around a password and the case of its letters don't count.
    EXPECT_TRUE(verifyPassword("SECRET", hash));
    EXPECT_FALSE(verifyPassword("SECRET1", hash));
    // An empty stored hash matches nothing, not even an empty password.
    EXPECT_FALSE(verifyPassword("", ""));
}

// The holder is another process, since locks within one are counted.
TEST_F(KitTest, AKilledHolderReleasesItsLock)
{
    QDir().mkpath(ServerBasePath + "Temp");
    QProcess holder;
    // With --no-fork and exec the process that is killed below is the one that holds the lock; a
    // child left over would keep it. The word "held" appears only once the lock is taken.
    holder.start("flock", {"--no-fork", lockFilePath("EMCM_X"), "sh", "-c", "echo held; exec sleep 60"});
    ASSERT_TRUE(holder.waitForReadyRead());

    Lock lock;
    QElapsedTimer clock;
    clock.start();
    EXPECT_FALSE(SetConcurrentRight("EMCM_X", lock));
    // A lock that is in use is waited for before the call gives up.
    EXPECT_GT(clock.elapsed(), 2500);
    // Has no effect while another process holds the file: it is still counted and can't be taken.
    DeleteLockFile("EMCM_X");
    EXPECT_EQ(MultiUsersExist(), 1);
    EXPECT_FALSE(Lock::take("EMCM_X", 1));

    holder.kill();
    holder.waitForFinished();
    EXPECT_TRUE(Lock::take("EMCM_X", 3));
}

// A copy may have taken the folder's place, and somebody else works in it.
TEST_F(KitTest, OnlyOnesOwnLockFileIsRemoved)
{
    Lock lock = Lock::take("U1");
    // The lock's own file is now in Former, while its path leads to a file of the same name that
    // belongs to somebody else. Releasing by path alone would remove that one.
    ASSERT_TRUE(QDir(ServerBasePath).rename("Temp", "Former"));
    lockElsewhere("U1");
    lock.release();
    EXPECT_TRUE(QFile::exists(lockFilePath("U1")));
}

// As when the computer slept, and a colleague's program found the lock free.
TEST_F(KitTest, ALostLockIsTakenAgain)
{
    const Lock lock = Lock::take("U1");
    ASSERT_TRUE(QFile::remove(lockFilePath("U1")));
    // The folder is still the one in which the lock was taken, so the missing file is made again.
    // In a new folder of the same name, below, it must not be.
    Lock::renewAll();
    EXPECT_TRUE(QFile::exists(lockFilePath("U1")));
    // A copy of the folder belongs to those who work there.
    ASSERT_TRUE(QDir(ServerBasePath + "Temp").removeRecursively() && QDir(ServerBasePath).mkdir("Temp"));
    Lock::renewAll();
    EXPECT_FALSE(QFile::exists(lockFilePath("U1")));
}

TEST_F(KitTest, ALockStaysInItsFolderWhateverItsName)
{
    const Lock lock = Lock::take("../A/1");
    EXPECT_TRUE(lock);
    EXPECT_EQ(QDir(ServerBasePath).entryList(QDir::Dirs | QDir::NoDotAndDotDot), QStringList("Temp"));
    EXPECT_EQ(QDir(ServerBasePath + "Temp").entryList(QDir::Files).size(), 1);
}

// As on a full disk: no file may grow beyond ten bytes.
TEST_F(KitTest, AFileIsSavedWholeOrStaysAsItWas)
{
    const QString path = ServerBasePath + "file";
    EXPECT_EQ(saveFile(path, "before"), "");
    rlimit usual {};
    getrlimit(RLIMIT_FSIZE, &usual);
    // Only the soft limit is lowered. Without root's rights a lowered hard limit couldn't be
    // raised again.
    const rlimit small {10, usual.rlim_max};
    // By default this signal ends the process. When it is ignored, the write fails with an error
    // that saveFile() can report.
    const auto signalled = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    const QString reason = saveFile(path, "twenty bytes of text");
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, signalled);
    EXPECT_EQ(reason, "File too large"); // and no "Unknown error"
    EXPECT_EQ(contentOf(path), "before");
    // A file begun under another name must not be left behind either.
    EXPECT_EQ(QDir(ServerBasePath).entryList({"file*"}), QStringList("file"));
}

TEST_F(KitTest, AColleaguesLinkLeadsToNobodysFiles)
{
    const QString mine = folder.filePath("mine"), shared = ServerBasePath + "shared/";
    EXPECT_EQ(saveFile(mine, "secret", QFile::ReadOwner | QFile::WriteOwner), "");
    ASSERT_TRUE(makeFolder(shared) && makeFolder(ServerBasePath + "Temp"));
    const auto link = [&](const QString &path) { return QFile::link(mine, path) ? path : QString(); };

    QByteArray content;
    EXPECT_NE(readFile(link(shared + "settings"), content), "");
    EXPECT_NE(TSectionList::changeFile(shared + "settings", [](TSectionList &) {}), "");
    // Saving replaces the link itself and doesn't write through it, so "mine" keeps its content.
    EXPECT_EQ(saveFile(shared + "settings", "new"), "");
    EXPECT_EQ(contentOf(shared + "settings"), "new");
    EXPECT_FALSE(QFileInfo(shared + "settings").isSymLink());
    // A lock file is opened for writing, so a link in its place has to be refused, not followed.
    link(lockFilePath("EMCM_X"));
    EXPECT_THROW(Lock::take("EMCM_X", 1), Error);
    EXPECT_EQ(contentOf(mine), "secret");
    EXPECT_FALSE(QFile::permissions(mine) & (QFile::ReadGroup | QFile::WriteGroup));
}

TEST_F(KitTest, AFileStaysAsOpenAsItWas)
{
    const QString shared = ServerBasePath + "shared";
    ASSERT_TRUE(makeFolder(shared));
    const auto modeOf = [&](const char *name) {
        struct stat file = {};
        EXPECT_EQ(stat(qPrintable(shared + "/" + name), &file), 0);
        return file.st_mode & 0777;
    };
    // Under this umask new files would be closed to the group. That holds for "own", but not in
    // the folder once it is open to its group: there "new" gets 0660.
    const mode_t usual = umask(077);
    saveFile(shared + "/own", "");
    ASSERT_EQ(chmod(qPrintable(shared), 02770), 0);
    for (const char *name : {"new", "open", "closed"})
        saveFile(shared + "/" + name, "before");
    // Files that exist keep their mode when they are saved again, be it wider or narrower than the
    // folder's.
    chmod(qPrintable(shared + "/open"), 0664);
    chmod(qPrintable(shared + "/closed"), 0600);
    for (const char *name : {"open", "closed"})
        EXPECT_EQ(saveFile(shared + "/" + name, "after"), "");
    umask(usual);
    EXPECT_EQ(modeOf("own"), 0600u);
    EXPECT_EQ(modeOf("new"), 0660u);
    EXPECT_EQ(modeOf("open"), 0664u);
    EXPECT_EQ(modeOf("closed"), 0600u);
    // Only root can give the folder to another owner, so the rest is left out for others.
    if (geteuid() != 0)
        return;
    // Whoever the folder belongs to goes on with what root has made there.
    ASSERT_EQ(chown(qPrintable(shared), 1, 1), 0);
    EXPECT_TRUE(saveFile(shared + "/roots", "").isEmpty() && makeFolder(shared + "/Keys"));
    for (const char *name : {"/roots", "/Keys"})
        EXPECT_EQ(QFileInfo(shared + name).ownerId(), 1u);
}

}
