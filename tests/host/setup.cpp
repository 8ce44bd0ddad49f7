/*
 * Sets up installations and checks that they stay usable: filling and upgrading the database,
 * opening a data folder, creating users, taking in setup files and keeping the settings of a
 * server. The upgrade tests alter rows or take back the recorded data version, then call
 * setUpDatabase() again to see what a later run changes. The connection is a single shared one, so
 * tests that open a folder a second time close it first. Tests about files write a text, hand it
 * to the function in question and look at the file or the tables afterwards.
 */
#include "commkit/common.h"
#include "commkit/locks.h"
#include "commkit/secrets.h"
#include "host/datafolder.h"
#include "host/datamanager.h"
#include "host/demo.h"
#include "host/seed.h"
#include "host/setupfiles.h"
#include "platform/data/routines.h"
#include "tests/support/database.h"
#include "vexo/validation/validation.h"
#include "vexo_comm/vexo_common.h"

#include <QDir>
#include <QFile>
#include <QProcess>
#include <QRegularExpression>

#include <sys/stat.h>

using Installation = DatabaseTest;

namespace {

// A failed ASSERT_TRUE ends this function and not the test that called it, which goes on with the
// failure recorded. A second call for the same path replaces the content.
void write(const QString &path, const QString &text)
{
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(text.toUtf8());
}

// A file that can't be opened gives an empty text, so a check that something is absent needs
// another one beside it for something that is present.
QString read(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

// Removes the two parameters that record how far the data has come, so that the next
// setUpDatabase() goes through the upgrade steps again, on the rows that the test has prepared.
void comeFromVersion1()
{
    deleteData("SYSTEM_PARAM", Where().in("IDENT", {"DATA_VERSION", "UPGRADE_STEPS"}));
}

}

TEST_F(Installation, ASecondRunAddsWhatIsMissingAndCorrectsWhatAnEarlierVersionShipped)
{
    if (db.isServer())
        db.run("DROP SCHEMA public CASCADE; CREATE SCHEMA public"); // as a new database is
    EXPECT_FALSE(isUpToDate());
    // The result counts the reference rows that were added or put right: more than 500 in a new
    // database and 3 after the edits below. What an upgrade step changes in manifests isn't
    // counted, hence the 0 in between.
    EXPECT_GT(setUpDatabase(), 500);
    EXPECT_TRUE(isUpToDate());
    // A first version has nothing to amend, so the upgrade takes this AMEND mark away. That is why
    // 5 marks are expected below and not 6.
    insertData("M_CM", {{"UMR", "NEW"}, {"VERSION", 1}, {"STATEMENT", "1"}, {"STATUS", 1}});
    insertData("M_MASTER", {{"UMR", "NEW"}, {"MASTER_ID", 1}, {"AMEND", true}});
    // Amendments with an added bill: begun, sent, refused for their syntax or what they say, not delivered; and two acknowledged.
    for (const int status : {1, 15, 67, 129, 35, 193, 0x100}) {
        const QString umr = QString::number(status);
        insertData("M_CM", {{"UMR", umr}, {"VERSION", 2}, {"STATEMENT", "1"}, {"STATUS", status}});
        // The history of version 1 holds bill 1 alone, so bill 2 is what version 2 adds. The
        // upgrade has to mark it in the five amendments that are still open, and to leave it
        // unmarked for 193 and 0x100.
        insertData("M_CM_HISTORY", {{"UMR", umr}, {"VERSION", 1}});
        insertRows("M_MASTER", {"UMR", "MASTER_ID"}, {{umr, 1}, {umr, 2}});
        insertData("M_MASTER_HISTORY", {{"UMR", umr}, {"VERSION", 1}, {"MASTER_ID", 1}});
    }
    comeFromVersion1();
    EXPECT_EQ(setUpDatabase(), 0);
    EXPECT_EQ(selectRow("M_CM", {}).text("COMM_AGREE"), "ENG");
    EXPECT_EQ(
        selectRows("M_MASTER", {{"AMEND", true}, {"MASTER_ID", 2}}).values("UMR"), QVariantList({"1", "129", "15", "35", "67"}));
    EXPECT_EQ(countRows("M_MASTER", {{"AMEND", true}}), 5);

    // Of these five edits the next run takes back three: SGSIN returns, and the faulty names of
    // QAHMD and SIN, which were once shipped, are replaced. What the site typed for HKHKG and MAN
    // stays.
    updateData("PORT", {{"LOCATION", "Our own name"}}, {{"PORT", "HKHKG"}});
    deleteData("PORT", {{"PORT", "SGSIN"}});
    // PERSONALIZED doesn't protect a text that is known as a shipped mistake: the name is replaced
    // and the mark stays.
    updateData("PORT", {{"LOCATION", "BGN/PCGN1956 - HAMAD"}, {"PERSONALIZED", true}}, {{"PORT", "QAHMD"}});
    updateData("IATA", {{"LOCATION", "Sinop"}, {"COUNTRY", "BR"}}, {{"PORT", "SIN"}});
    updateData("IATA", {{"LOCATION", "MANAS INTERNATIONAL"}, {"COUNTRY", "KG"}}, {{"PORT", "MAN"}}); // typed by the site
    EXPECT_EQ(setUpDatabase(), 3);
    const auto place = [](const char *table, const char *code) {
        const Row row = selectRow(table, {{"PORT", code}});
        return row.text("LOCATION") + " " + row.text("COUNTRY");
    };
    EXPECT_EQ(place("PORT", "HKHKG"), "Our own name HK");
    EXPECT_EQ(place("PORT", "SGSIN"), "Singapore SG");
    EXPECT_EQ(place("PORT", "QAHMD"), "Hamad QA");
    EXPECT_TRUE(selectRow("PORT", {{"PORT", "QAHMD"}}).toBool("PERSONALIZED"));
    EXPECT_EQ(place("IATA", "SIN"), "Singapore SG");
    EXPECT_EQ(place("IATA", "MAN"), "MANAS INTERNATIONAL KG");
}

// Nobody has to open the options for that.
// Customs have asked twice: an answer to their first question says nothing to the second one, which is about another manifest.
TEST_F(Installation, AnUpgradeKnowsWhichAnswersStand)
{
    setUpDatabase();
    const QDateTime asked(QDate(2026, 1, 2), {}), answered = asked.addDays(1), askedAgain = asked.addDays(2);
    // Q1 was asked twice, as G1 about A1 and as G2 about A2, and Q3 once, as G3. All three count
    // as replied; the upgrade has to find out by which answer, and notes its ICR in ACKSENT.
    insertRows("M_GQUERY", {"RID", "ICR", "QUERY_REF_NO", "UMR", "STATUS", "RECEIVEDDT"},
        {{"S1", "G1", "Q1", "A1", esReplied, asked}, {"S1", "G2", "Q1", "A2", esReplied, askedAgain},
            {"S1", "G3", "Q3", "A1", esReplied, asked}});
    // I1 lies between G1 and G2, both in the log and by its date, so it answers G1 and not G2. For
    // Q3 the answer I3 was acknowledged already, so no ICR is noted for G3, although I4 followed.
    insertRows("MSG_LOG", {"SID", "RID", "MSG_ID", "REF_NO", "ICR", "TXMISSIONDT", "RESPONSE_TYPE"},
        {{"GOVERNMENT", "S1", "EMQU01", "Q1", "G1", QVariant(), QVariant()},
            {"S1", QVariant(), "EMQR01", "Q1", "I1", answered, QVariant()},
            {"S1", QVariant(), "EMQR01", "Q3", "I3", answered, "ACK"},
            {"S1", QVariant(), "EMQR01", "Q3", "I4", answered, QVariant()},
            {"GOVERNMENT", "S1", "EMQU01", "Q1", "G2", QVariant(), QVariant()}});
    // The response still names A1 and has status 3, as it was before the second question. The
    // upgrade moves it to A2 and sets it back to 1.
    insertData(
        "M_QR", {{"REF_NO", "Q1"}, {"SID", "S1"}, {"UMR", "A1"}, {"RESPONSE_IND", "Q"}, {"STATUS", 3}, {"MODIFIEDDT", answered}});
    comeFromVersion1();
    setUpDatabase();
    EXPECT_EQ(selectRow("M_GQUERY", {{"ICR", "G1"}}).text("ACKSENT"), "I1");
    EXPECT_EQ(selectRow("M_GQUERY", {{"ICR", "G2"}}).text("ACKSENT"), "");
    EXPECT_EQ(selectRow("M_GQUERY", {{"ICR", "G3"}}).text("ACKSENT"), ""); // nobody can refuse it any more
    const Row response = selectRow("M_QR", {{"REF_NO", "Q1"}});
    EXPECT_EQ(response.text("UMR"), "A2");
    EXPECT_EQ(response.toInt("STATUS"), 1); // to be looked at again
}

TEST_F(Installation, AnUpgradeKnowsThatAVoucherReleasesItsItemAlone)
{
    setUpDatabase();
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"STATUS", esReleased}});
    insertData("M_DN", {{"RID", "S1"}, {"ICR", "G1"}, {"DN_REFNO", "D1"}, {"UMR", "A1"}});
    // The notice has two items and the voucher below names 001 alone, so 002 is still detained.
    // The stored status says released, and the upgrade has to turn it into both states together.
    insertRows("M_DNDTL", {"RID", "DN_REFNO", "SERIALNO"}, {{"S1", "D1", "001"}, {"S1", "D1", "002"}});
    insertData("M_RV",
        {{"RID", "S1"}, {"ICR", "G2"}, {"DN_REFNO", "D1"}, {"SERIAL_NO", "R1"}, {"RELEASE_TYPE", "T"}, {"DN_SERIAL_NO", "001"}});
    HostData().setParameter("SYSTEM", "DATA_VERSION", "1");
    HostData().setParameter("SYSTEM", "UPGRADE_STEPS", "5");
    setUpDatabase();
    EXPECT_EQ(selectRow("M_CM", {}).toInt("STATUS"), esDetained | esReleased);
}

TEST_F(Installation, AFolderGoesThroughEachStepOnce)
{
    setUpDatabase();
    insertData("M_CM", {{"UMR", "A1"}});
    // The version is set back but UPGRADE_STEPS stays, so the step that fills COMM_AGREE isn't
    // repeated for a manifest entered after it. Once both parameters are gone, the step runs again
    // and writes ENG.
    HostData().setParameter("SYSTEM", "DATA_VERSION", "1");
    setUpDatabase();
    EXPECT_EQ(selectRow("M_CM", {}).text("COMM_AGREE"), "");
    comeFromVersion1();
    setUpDatabase();
    EXPECT_EQ(selectRow("M_CM", {}).text("COMM_AGREE"), "ENG");
}

TEST_F(Installation, HoldsWhatTheServiceProvidersProgramReads)
{
    setUpDatabase();
    // The first pair is spelled out because the type of the list is deduced from it; the pairs in
    // plain braces are then converted to that type.
    for (const auto &[section, ident] :
        {std::pair {"CONNECTION", "LEASE_LINE"}, {"CONNECTION", "USE_PROXY"}, {"CONNECT_SCHEDULE", "CONNECT_SCHEDULE"},
            {"CONNECT_SCHEDULE", "CONNECT_CYCLE"}, {"CONNECT_SCHEDULE", "ACTION_AFTER_CONNECT"}, {"SERVER", "SMTP_HOST"},
            {"SERVER", "SMTP_PORT"}, {"SECURITY", "GB_VERIFY"}})
        EXPECT_NE(HostData().parameter(section, ident), "") << section << " " << ident;
}

TEST_F(Installation, AFaultyFileInsertsNothingAndIsNamed)
{
    // The third line lacks its LOCATION. The second is complete and could be inserted by itself,
    // so the count of 0 shows that a file goes in whole or not at all. The table is empty
    // beforehand because this test doesn't call setUpDatabase().
    const QString file = folder.filePath("PORT.tsv");
    write(file, "LANG_ID\tPORT\tLOCATION\nen\tXXAAA\tNowhere\nen\tXXBBB\n");
    try {
        insertSeed({file});
        FAIL();
    } catch (const Error &error) {
        EXPECT_TRUE(error.text().contains("PORT.tsv, line 3")) << error.what();
    }
    EXPECT_EQ(countRows("PORT"), 0);
}

TEST_F(Installation, AnEmptyFolderBecomesAnInstallation)
{
    // Neither "new" nor "home" is there yet: openDataFolder() has to make the whole path.
    const QString home = folder.filePath("new/home");
    openDataFolder(home);
    EXPECT_FALSE(isUpToDate());
    setUpDatabase();
    EXPECT_FALSE(hasUsers());
    createUser("ANNA", "SECRET1");

    Connection::instance().close();
    openDataFolder(home);
    EXPECT_TRUE(hasUsers() && isUpToDate());
    // The permissions of the key file and of the folder are joined, so one bit for other users on
    // either of them fails the check.
    EXPECT_FALSE((QFile::permissions(home + "/ovra.key") | QFile::permissions(home)) & QFile::ReadOther);
}

// What is missing from a folder that was in use can't be made anew.
TEST_F(Installation, AFolderThatLostSomethingIsNamedAndLeftAlone)
{
    const QString home = folder.filePath("home");
    QDir().mkdir(home); // as a user makes it: others may look inside
    // Sets the mode outright, since the one that mkdir() gives depends on the umask of whoever
    // runs the test. The folder stays readable for others, so the files in it have to be closed
    // one by one.
    ASSERT_EQ(chmod(qPrintable(home), 0755), 0);
    // Opens the folder as a new program would and gives "ready", or the text of the error up to
    // its first colon. With renew the folder opens in spite of what it has lost.
    const auto start = [&](bool renew = false) {
        Connection::instance().close();
        try {
            openDataFolder(home, renew);
            return QString("ready");
        } catch (const Error &error) {
            return error.text().section(':', 0, 0);
        }
    };
    EXPECT_EQ(start(), "ready");
    setUpDatabase();
    EXPECT_EQ(start(), "ready");
    EXPECT_FALSE(QFile::permissions(home + "/ovra.db") & QFile::ReadOther);
    EXPECT_FALSE(QFile::permissions(home + "/Work") & QFile::ReadOther);

    const QString key = home + "/ovra.key", kept = key + ".kept";
    ASSERT_TRUE(QFile::rename(key, kept));
    EXPECT_TRUE(start().startsWith("This data folder has lost its key file"));
    // A refused start must not leave a new key behind: the next one would find it and go on, while
    // what was encrypted with the lost key stays unreadable.
    EXPECT_FALSE(QFile::exists(key));
    // The folder opens without its key, but no new one is written: QFile::rename() doesn't replace
    // an existing file, so the next line would fail if there were one.
    EXPECT_EQ(start(true), "ready");
    ASSERT_TRUE(QFile::rename(kept, key));

    Connection::instance().close();
    // A file of 0 bytes counts as lost just like the missing one further down.
    ASSERT_TRUE(QFile::resize(home + "/ovra.db", 0));
    EXPECT_EQ(start(), "This data folder has lost its database");
    ASSERT_TRUE(QFile::remove(home + "/ovra.db"));
    EXPECT_EQ(start(), "This data folder has lost its database");
    EXPECT_EQ(start(true), "ready");
}

TEST_F(Installation, SharedFoldersStayShared)
{
    const QString shared = folder.filePath("shared");
    QDir().mkdir(shared);
    // The leading 2 is the set-group-ID bit, by which new entries belong to the group of the
    // folder. The folders made below it have to carry the bit on and let the group write, while
    // other users get nothing: 02770.
    ASSERT_EQ(chmod(qPrintable(shared), 02775), 0);
    ASSERT_TRUE(makeFolder(shared + "/Import/Failed/20260101/"));
    for (const char *part : {"/Import", "/Import/Failed/20260101"}) {
        struct stat made;
        ASSERT_EQ(stat(qPrintable(shared + part), &made), 0);
        EXPECT_EQ(made.st_mode & 07777, 02770u) << part;
    }
}

TEST_F(Installation, NobodyGetsAPasswordThatNoLoginTakes)
{
    EXPECT_THROW(createUser("ANNA", QString(51, 'x')), Error);
    // With its blanks this text has 52 characters, yet it is accepted and the 51 above aren't: the
    // blanks at both ends don't count, and 50 is the limit.
    createUser("ANNA", " " + QString(50, 'x') + " ");
    EXPECT_TRUE(hasUsers());
}

TEST_F(Installation, FilesLetUsersInAndNobodyReadsTheirPasswords)
{
    setUpDatabase();
    const QString file = folder.filePath("company.txt");
    write(file, "USR\n  UID ANNA\n  GEN_ACC_RIGHTS 11111\n");
    writeSetupFiles({file});
    EXPECT_FALSE(hasUsers()); // nobody can log in yet
    // The name is matched without regard to case, so this gives a password to the ANNA of the
    // file. Once she has one, a further createUser() for her is an error.
    createUser("anna", "first");
    EXPECT_THROW(createUser("ANNA", "other"), Error);

    write(file,
        "USR\n  UID BEN\n  PWD Secret1\n  GEN_ACC_RIGHTS 0\nCMPY\n  SID ACME\n  PROFILETYPE C\n  BRNO 12345678-001\n"
        "  POP3PWD mail\n  SIGNPWD sign\n");
    EXPECT_THROW(writeSetupFiles({file}), Error); // without a branch number it could have no manifest
    write(file, read(file) + "  BRANCHNO 1\n");
    writeSetupFiles({file});
    const QString invisible = folder.filePath("invisible.txt"); // to every list
    write(invisible, "CMPY\n  SID OTHER\n  NAME Other Ltd\n");
    EXPECT_THROW(writeSetupFiles({invisible}), Error);
    insertData("CMPY", {{"SID", "OLD"}}); // by an earlier version: it keeps nothing else out
    write(invisible, "CMPY\n  SID ACME\n  NAME Acme Ltd\n"); // what is known already needn't be repeated
    writeSetupFiles({invisible});
    const QString folders = folder.filePath("folders.txt");
    // In and In/ name the same folder, so the two settings have to be compared as paths and not as
    // texts.
    write(folders, "SERVICES\n  SRVC_ID VEXO\n  IMPORT_DIR In\n  EXPORT_DIR In/\n");
    EXPECT_THROW(writeSetupFiles({folders}), Error); // each export would come in again
    write(folders, "SERVICES\n  SRVC_ID VEXO\n  IMPORT_DIR In\n  EXPORT_DIR Out\n");
    writeSetupFiles({folders});
    const auto login = [](const char *user, const char *password) { return HostData().login(user, password, false); };
    // The file says Secret1 and secret1 is accepted, so case doesn't count in passwords either.
    EXPECT_TRUE(login("ANNA", "first") && login("BEN", "secret1"));
    const Row company = selectRow("CMPY", {{"SID", "ACME"}});
    EXPECT_EQ(Decrypt(company.text("POP3PWD")) + Decrypt(company.text("SIGNPWD")), "mailsign");
    EXPECT_FALSE((company.text("POP3PWD") + company.text("SIGNPWD")).contains(QRegularExpression("mail|sign")));

    // For a known user setPassword() changes the password and leaves the rights at 0, as the file
    // gave them. For an unknown one such as EVA it creates the user.
    setPassword("ben", "second");
    EXPECT_TRUE(login("BEN", "second"));
    EXPECT_EQ(selectRow("USR", {{"UID", "BEN"}}).text("GEN_ACC_RIGHTS"), "0");
    setPassword("EVA", "third");
    EXPECT_TRUE(login("EVA", "third"));

    const QTemporaryDir shared;
    // Inside asColleague(), where requireOwner() throws, the test still has to write rows.txt, so
    // this folder is open to everybody. The data folder is opened for reading alone.
    ASSERT_EQ(chmod(qPrintable(shared.path()), 0777), 0);
    ASSERT_EQ(chmod(qPrintable(folder.path()), 0755), 0);
    asColleague([&] {
        EXPECT_THROW(requireOwner(), Error);
        // Each table gets a file of its own, since one refused row in a common file would hide
        // that another was accepted. The error has to name the owner of the data folder, so a
        // refusal for a missing column wouldn't pass.
        for (const char *row : {"USR\n  UID CARL\n", "CA_INFO\n  CAID DS\n", "EMAILS\n  SID GOVERNMENT\n  SRVC_ID VEXO\n",
                 "SIGN_KEY\n  CAID DS\n  SERIALNO 1\n  PURPOSE RECEIVE\n", "CMPY\n  SID ACME\n  POP3PWD x\n",
                 "SERVICES\n  SRVC_ID VEXO\n  IMPORT_DIR /home/anna\n", "IMPORT_Q\n  FLATFILE /home/anna/own.xml\n",
                 "SYSTEM_PARAM\n  SECTION_ID AUTOMATION\n  IDENT AUTOSIGN\n  PARAMS TRUE\n"}) {
            write(shared.filePath("rows.txt"), row);
            try {
                writeSetupFiles({shared.filePath("rows.txt")});
                ADD_FAILURE() << row;
            } catch (const Error &error) {
                EXPECT_TRUE(error.text().contains("the owner of the data folder")) << error.what();
            }
        }
    });
    EXPECT_NO_THROW(requireOwner());
}

TEST_F(Installation, TheMaintenanceMarkerClosesTheSystem)
{
    makeFolder(folder.filePath("Temp"));
    const QString marker = folder.filePath("Temp/_ovra.lck");
    write(marker, "");
    QProcess keeper; // as the person does who maintains the system
    // flock holds the lock for as long as its command runs, and the shell waits for a line.
    // Reading "held" first makes sure that the lock is taken before the check.
    keeper.start("flock", {marker, "sh", "-c", "echo held; read line"});
    ASSERT_TRUE(keeper.waitForReadyRead());
    EXPECT_TRUE(isClosedForService());
    keeper.write("\n");
    ASSERT_TRUE(keeper.waitForFinished());
    // With the keeper gone the marker is still there, but nobody holds it. The call then gives
    // false and also removes the file, so it has to come before the check that follows.
    EXPECT_FALSE(isClosedForService());
    EXPECT_FALSE(QFile::exists(marker));
}

TEST_F(Installation, TheServerFileKeepsItsPasswordEncrypted)
{
    const QString file = folder.filePath("dbsvr.ini");
    EXPECT_FALSE(serverSettings(file));
    // A file without a [DB] section means the same as no file: there is no server.
    write(file, "[SECURITY]\nKey file=/etc/ovra.key\n");
    EXPECT_FALSE(serverSettings(file));

    // This password contains an equals sign and a blank, so a line has to be split at its first
    // equals sign and the rest kept whole.
    write(file, "[LANGUAGE]\nSYS_LANG=en\n[DB]\nIP address=10.1.2.3\nPort=5433\nUser=ovra\nPassword=p=w d\nDatabase=manifests\n");
    protectServerSettings(file);
    const QString kept = read(file);
    EXPECT_FALSE(kept.contains("p=w d"));
    EXPECT_TRUE(kept.contains("SYS_LANG=en"));
    EXPECT_FALSE(QFile::permissions(file) & (QFile::ReadOther | QFile::WriteGroup));
    // A second run must find the password encrypted already. Encrypting it again would make
    // serverSettings() give back the encrypted text as the password.
    protectServerSettings(file);
    EXPECT_EQ(read(file), kept);
    const auto server = serverSettings(file);
    ASSERT_TRUE(server);
    EXPECT_EQ(server->host + server->user + server->password + server->database, "10.1.2.3ovrap=w dmanifests");
    EXPECT_EQ(server->port, 5433);
    EXPECT_TRUE(server->encrypted);

    // Without a port 5432 is used, a certificate's name is looked up beside the settings file, and
    // TLS=No turns off the encryption that is on when nothing is said about it.
    write(file, "[DB]\nIP address=db\nCertificate=authority.pem\nTLS=No\n");
    EXPECT_EQ(serverSettings(file)->port, 5432);
    EXPECT_EQ(serverSettings(file)->certificate, folder.filePath("authority.pem"));
    EXPECT_FALSE(serverSettings(file)->encrypted);
    // Indented lines, blanks around the equals sign and, below, names in small letters are
    // understood when reading, so protectServerSettings() has to recognise them too, or the
    // password would stay in plain text.
    write(file, "  [DB]\n  IP address = db \n\tPassword = p w \n");
    protectServerSettings(file);
    EXPECT_FALSE(read(file).contains("p w"));
    EXPECT_EQ(serverSettings(file)->host + serverSettings(file)->password, "dbp w");
    write(file, "[db]\nip address=db\npassword=p w\n");
    protectServerSettings(file);
    EXPECT_FALSE(read(file).contains("p w"));
    EXPECT_EQ(serverSettings(file)->host + serverSettings(file)->password, "dbp w");
    // A port that is no number, a setting before the first section and a section without its
    // closing bracket: each is an error and doesn't count as having no server.
    for (const char *faulty : {"[DB]\nPort=many\n", "IP address=db\n", "[SECURITY]\nKey file=ovra.key\n[DB\nuser = ovra\n"}) {
        write(file, faulty); // nobody may go on in a database of his own
        EXPECT_THROW(serverSettings(file), Error) << faulty;
    }
    write(file, "#[DB]\n#IP address=db\n"); // not yet
    EXPECT_FALSE(serverSettings(file));
}

TEST_F(Installation, TheDemoHasMessagesOfEveryTypeAndValidManifests)
{
    setUpDatabase();
    fillDemo();
    for (const MessageType &type : messageTypes()) {
        // Message types can share DELTA_CM, so its rows are counted by their MSG_ID. Otherwise one
        // type with rows would hide another without any.
        const Where own = QString(type.table) == "DELTA_CM" ? Where {{"MSG_ID", type.code}} : Where();
        EXPECT_GT(countRows(type.table, own), 0) << type.code;
    }
    const int manifests = countRows("M_CM");
    fillDemo();
    EXPECT_EQ(countRows("M_CM"), manifests);

    // Those that say so are valid, and the one to begin with can be made so at once.
    TVexo_common common;
    // A global pointer to a local object: it is set back to null below, before common goes out of
    // scope, so that no later test finds it dangling.
    aVexo_common = &common;
    for (const Row &manifest : selectRows("M_CM")) {
        const ValidationResult result = validateMessage({"EMCM01", {manifest.text("UMR")}});
        EXPECT_TRUE(result.clean) << manifest.text("UMR").toStdString() << "\n" << result.log().toStdString();
    }
    for (const Row &message : selectRows("DELTA_CM")) {
        const ValidationResult result = validateMessage({message.text("MSG_ID"), {message.value("ID")}});
        EXPECT_TRUE(result.clean) << message.text("MSG_ID").toStdString() << "\n" << result.log().toStdString();
    }
    for (const char *type : {"EMQR01", "EMDR01", "EMCI01"})
        for (const Row message : selectRows(messageType(type).table)) {
            const ValidationResult result = validateMessage(MessageKey::of(type, message));
            EXPECT_TRUE(result.clean) << type << "\n" << result.log().toStdString();
        }
    aVexo_common = nullptr;

    // A new reference must not be one that the files use.
    sLoginID = "DEMO";
    const Row company = selectRow("CMPY_VEXO", {{"SID", "HARBOURLINE"}});
    EXPECT_GT(company.toInt("UMR_SEQ"), manifests);
    EXPECT_NE(renewDemoPassword("DEMO"), renewDemoPassword("DEMO"));
}
