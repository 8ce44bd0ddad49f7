/*
 * Drives the import queue from a file in ImportPath to a manifest in M_CM. A scan turns files into
 * rows of IMPORT_Q, and a run takes the rows up one after the other; a row goes once its file is
 * done, or stays with a status that tells why it didn't get through. The fixture puts its own
 * validation and signing into the global importSteps, so a test chooses the verdict or throws out
 * of a step to break a run off. The outcome is read from the reported lines, the queue rows, the
 * manifests and the files left on disk.
 */
#include "commkit/CustDialogs.h"
#include "platform/data/messagerows.h"
#include "tests/support/database.h"
#include "vexo/message/msgtrash.h"
#include "vexo/transfer/vexo_import.h"
#include "vexo_comm/vexo_common.h"
#include "vximp/VXImp_Init.h"

#include <QDir>

namespace {

class ImportQueueTest : public DatabaseTest
{
protected:
    TVexo_common common;
    // Read anew at each call of the validation step, so a test can change it between two runs.
    ValidationResult verdict {.clean = true};
    // Empty lets the signing step succeed; another text makes it fail with that text as the
    // reason.
    QString signFailure;
    // What the latest runQueue reported, since each run clears it first.
    QStringList lines;
    const MessageAnswers boxes;

    ImportQueueTest()
    {
        // The global points into this fixture, so the destructor has to clear it before the member
        // goes.
        aVexo_common = &common;
        ImportPath = folder.path() + "/in/";
        ErrPath = folder.path() + "/failed/";
        QDir().mkpath(ImportPath);
        // The company that the carrier ACME01 in a file leads to; NOBODY leads to none and fails.
        // It has no SIGNSN or SIGNPWD, so tests that want a signature add them.
        insertData("CMPY_C", {{"SID", "ACME01"}, {"BRNO", "12345678-001"}, {"BRANCHNO", "1"}});
        importSteps.validate = [this](const QString &) { return verdict; };
        importSteps.sign = [this](const MessageKey &message) {
            return SignResult {message, signFailure.isEmpty() ? SignResult::Signed : SignResult::Failed, signFailure};
        };
    }
    ~ImportQueueTest() override
    {
        // The steps are global and hold a pointer to this fixture. Resetting them also takes back
        // what a test did to patience and longestWait.
        importSteps = {};
        aVexo_common = nullptr;
    }

    // Writes a small manifest into ImportPath, over an older file of that name, and returns its
    // path. Another carrier makes the import fail; "<BillLads>" as the end leaves out the closing
    // tag, so the file looks half written.
    QString drop(const QString &name, const QString &carrier = "ACME01", const QString &end = "</Manifest>")
    {
        QFile file(ImportPath + name);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(
            ("<?xml version=\"1.0\" encoding=\"UTF-8\"?><Manifest><Header manifestRefNo=\"V1\" ioBound=\"I\" transportMode=\"1\" "
             "statement=\"1\" submissionType=\"F\" carrier=\""
                + carrier + "\"/>" + end)
                .toUtf8());
        return file.fileName();
    }
    // In these tests the result is false when a file failed or had to wait, and true when there
    // was nothing to do or what was done went through.
    bool runQueue()
    {
        lines.clear();
        return runImportQueue([this](const QString &line) { lines << line; });
    }
    // As if it had been written that many seconds ago.
    static void age(const QString &name, int seconds)
    {
        // ReadWrite keeps the content; WriteOnly alone would empty the file.
        QFile file(ImportPath + name);
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        file.setFileTime(QDateTime::currentDateTime().addSecs(-seconds), QFileDevice::FileModificationTime);
    }
    // "status file" of each row, folders left out where the file lies in one of ours
    static QStringList queue()
    {
        QStringList rows;
        // As the tests use them, the numbers in front mean 1 running, 3 waiting, 4 failed and 5
        // imported but left unsigned. "4 failed/b.xml" is a file that was moved to the error
        // folder, "3 in/a.xml" one that still lies in the import folder.
        for (const Row row : selectRows("IMPORT_Q"))
            rows << row.text("STATUS") + " "
                    + row.text("FLATFILE").replace(ImportPath, "in/").replace(QFileInfo(failedFilePath("x")).path(), "failed");
        return rows;
    }
};

TEST_F(ImportQueueTest, AFileBecomesAValidManifest)
{
    // The ending counts in capitals too.
    drop("a.XML");
    drop("b.xml", "NOBODY");
    EXPECT_FALSE(runQueue());
    const Row manifest = selectRow("M_CM", {});
    EXPECT_EQ(lines.value(0), "a.XML: " + manifest.text("UMR"));
    EXPECT_TRUE(lines.value(1).startsWith("b.xml: ")) << qPrintable(lines.value(1));
    EXPECT_TRUE(lines.value(1).contains("NOBODY"));
    EXPECT_EQ(lines.size(), 2);
    // The row of a.XML went with its success; the failed one stays, and its file has moved.
    EXPECT_EQ(queue(), QStringList("4 failed/b.xml"));
    EXPECT_TRUE(IsGeneralStatus(gsCompleted, manifest.toInt("STATUS")));
    EXPECT_FALSE(manifest.toBool("DELETED") || manifest.toBool("VALIDATING") || manifest.toBool("TOTALLOCK"));
    EXPECT_EQ(manifest.text("LOCK_USR"), "");

    drop("b.xml", "NOBODY"); // the same again: still one row for it
    EXPECT_FALSE(runQueue());
    EXPECT_EQ(queue(), QStringList("4 failed/b.xml"));
    // The folder is empty now, and a failed row by itself is no reason to try again.
    EXPECT_TRUE(runQueue());

    ErrPath.clear(); // it stays where it is, and isn't taken up again
    drop("c.xml", "NOBODY");
    EXPECT_FALSE(runQueue());
    EXPECT_EQ(countRows("IMPORT_Q", {{"FLATFILE", ImportPath + "c.xml"}, {"STATUS", importFailed}}), 1);
    EXPECT_TRUE(runQueue());
    drop("c.xml", "NOONE"); // until someone corrects it
    EXPECT_FALSE(runQueue());
    EXPECT_TRUE(runQueue());
    // The corrected file comes in and its failed row goes, which leaves the row of b.xml as the
    // only one.
    drop("c.xml");
    EXPECT_TRUE(runQueue());
    EXPECT_EQ(countRows("IMPORT_Q"), 1);
    EXPECT_EQ(countRows("M_CM"), 2);
    EXPECT_TRUE(boxes.messages().isEmpty());
}

// A later one may amend the manifest of an earlier one.
TEST_F(ImportQueueTest, FilesComeInAsTheyWereWritten)
{
    // The file names in the order in which the run reported them: each line is cut at its first
    // colon.
    const auto order = [this] {
        QStringList names;
        for (const QString &line : lines)
            names << line.section(':', 0, 0);
        return names.join(' ');
    };
    drop("a-10.xml");
    drop("a-9.xml");
    drop("b.xml");
    // By age the order would be b, a-9, a-10, and by name a-10 would come first. As b.xml is
    // written again after the scan, it goes to the end: a-9, a-10, b.
    age("a-10.xml", 60);
    age("a-9.xml", 120);
    age("b.xml", 180);
    UpdateImportQ();
    drop("b.xml"); // anew, while it waits

    // None overtakes one that can't come in now.
    lockElsewhere("_IMPORT");
    // Without this the run would wait for the lock that is held elsewhere, instead of putting the
    // files off at once.
    importSteps.longestWait = {};
    EXPECT_FALSE(runQueue());
    EXPECT_EQ(order(), "a-9.xml a-10.xml b.xml");
    EXPECT_TRUE(lines.last().contains("another import")) << qPrintable(lines.last());
    // Taking up a single file directly doesn't get round the lock either.
    importQueuedFile(ImportPath + "b.xml", false);
    EXPECT_EQ(countRows("M_CM"), 0);
    EXPECT_TRUE(QFile::remove(lockFilePath("_IMPORT"))); // the other one has ended
    // The comma after the throw is there for the type: the lambda still returns a
    // ValidationResult. The outage comes when a-9.xml is already stored, hence one manifest, while
    // its file and the two behind it wait.
    importSteps.validate = [this](const QString &) { return throw Outage("away"), verdict; };
    EXPECT_FALSE(runQueue());
    EXPECT_EQ(order(), "a-9.xml a-10.xml b.xml");
    EXPECT_EQ(countRows("M_CM"), 1);

    importSteps.validate = [this](const QString &) { return verdict; };
    // The run goes on with the manifest that a-9.xml already has, so there are three in the end
    // and not four.
    EXPECT_TRUE(runQueue());
    EXPECT_EQ(order(), "a-9.xml a-10.xml b.xml");
    EXPECT_EQ(countRows("M_CM"), 3);

    // While one comes in, the next is written anew, and another one arrives.
    importSteps.longestWait = std::chrono::minutes(1);
    for (const auto &[name, seconds] : {std::pair("1.xml", 90), {"2.xml", 60}, {"3.xml", 30}}) {
        drop(name);
        age(name, seconds);
    }
    // The condition holds once, during the validation of 1.xml: 3.xml still lies there and 4.xml
    // doesn't exist yet. The new 2.xml is then younger than 3.xml and falls behind it, and the
    // same run still picks up 4.xml.
    importSteps.validate = [this](const QString &) {
        if (QFile::exists(ImportPath + "3.xml") && !QFile::exists(ImportPath + "4.xml")) {
            drop("2.xml");
            drop("4.xml");
        }
        return verdict;
    };
    EXPECT_TRUE(runQueue());
    EXPECT_EQ(order(), "1.xml 3.xml 2.xml 4.xml");
}

TEST_F(ImportQueueTest, AnInvalidManifestStaysWithItsLog)
{
    // The number is the depth of a finding: depth 1 gets one tab in front of it in the log.
    verdict = {.clean = false, .findings = {{0, "General"}, {1, "Vessel is missing"}}};
    drop("a.xml");
    EXPECT_FALSE(runQueue());
    const QString umr = selectRow("M_CM", {}).text("UMR");
    EXPECT_FALSE(IsGeneralStatus(gsCompleted, selectRow("M_CM", {}).toInt("STATUS")));
    // The manifest is stored in spite of the verdict. The row keeps the bare file name, and its
    // remarks lead to the log, which is named after the UMR.
    EXPECT_EQ(queue(), QStringList("4 a.xml"));
    EXPECT_TRUE(selectRow("IMPORT_Q", {}).text("REMARKS").contains(ImportPath + umr + ".log"));
    QFile log(ImportPath + umr + ".log");
    ASSERT_TRUE(log.open(QIODevice::ReadOnly));
    const QByteArray bytes = log.readAll();
    // FF FE is the byte order mark of little-endian UTF-16. The comparison skips these two bytes
    // and halves the rest to get the number of code units.
    EXPECT_EQ(bytes.left(2), QByteArray("\xff\xfe"));
    EXPECT_EQ(QString::fromUtf16(reinterpret_cast<const char16_t *>(bytes.constData() + 2), (bytes.size() - 2) / 2),
        "General\r\n\tVessel is missing\r\n");
}

TEST_F(ImportQueueTest, AManifestChangedMeanwhileIsNotMarkedAsValid)
{
    // VALIDATING is set while the step runs. Clearing it from inside plays someone who changes the
    // manifest meanwhile; the clean verdict then no longer belongs to what is stored and must not
    // complete it.
    importSteps.validate = [this](const QString &) {
        updateData("M_CM", {{"VALIDATING", false}}, {});
        return verdict;
    };
    drop("a.xml");
    EXPECT_TRUE(runQueue());
    EXPECT_FALSE(IsGeneralStatus(gsCompleted, selectRow("M_CM", {}).toInt("STATUS")));
    EXPECT_FALSE(selectRow("M_CM", {}).toBool("TOTALLOCK"));
}

TEST_F(ImportQueueTest, SigningFollowsOnRequest)
{
    data.parameters["AUTOMATION/AUTOSIGN"] = "TRUE";
    signFailure = "The card is gone.";
    drop("a.xml");
    EXPECT_TRUE(runQueue()); // without a key in the profile it stays unsigned
    EXPECT_TRUE(lines.value(0).endsWith("has no signing key or password.")) << qPrintable(lines.value(0));
    EXPECT_EQ(data.entries.filter("SECURITY FAILED").size(), 1);
    // With a key and a password the signing step is reached, and its failure counts against the
    // file: the run returns false and the row stays as failed.
    updateData("CMPY_C", {{"SIGNSN", "12"}, {"SIGNPWD", "x"}}, {});
    drop("b.xml");
    EXPECT_FALSE(runQueue());
    EXPECT_EQ(lines, QStringList("b.xml: The card is gone."));
    EXPECT_EQ(queue(), QStringList("4 b.xml"));
}

TEST_F(ImportQueueTest, WhoeverHasAWindowHearsOfWhatWaitsForPeople)
{
    updateData("CMPY_C", {{"SIGNSN", "12"}, {"SIGNPWD", "x"}}, {});
    signFailure = "The key has expired.";
    const QString file = drop("a.xml");
    // importQueuedFile works on a row of the queue, so the scan has to come first.
    UpdateImportQ();
    const MessageAnswers answers;
    importQueuedFile(file, true);
    EXPECT_EQ(answers.messages(), QStringList("The key has expired."));
    // Opened by a colleague before it was validated.
    lockElsewhere("U2");
    updateData("M_CM", {{"STATUS", 1}, {"LOCK_USR", "U2;"}}, {});
    // Sets the row back to waiting but gives it the UMR, as if the run had stopped after storing.
    // The import then goes on with that manifest and finds it in the hands of U2.
    updateData("IMPORT_Q", {{"FLATFILE", file}, {"STATUS", importWaiting}, {"UMR", selectRow("M_CM", {}).value("UMR")}}, {});
    importQueuedFile(file, true);
    EXPECT_TRUE(answers.messages().last().contains("someone opened it")) << qPrintable(answers.messages().join('|'));
    EXPECT_EQ(answers.messages().size(), 2);
    // The return type must be written out, since a lambda that just throws would return void.
    data.rights = [](const QString &, Right) -> bool { throw Error("The rights can't be read."); };
    drop("b.xml");
    UpdateImportQ();
    importQueuedFile(ImportPath + "b.xml", true);
    EXPECT_EQ(answers.messages().last(), "The rights can't be read.");
}

// Whose workstation takes a file up is chance: those who may sign must see what is left for them.
TEST_F(ImportQueueTest, WhatItsUserMayNotSignWaitsForOthers)
{
    // The user may do everything but sign, and the company has its key, so the right is all that
    // stands between the import and a signature.
    data.parameters["AUTOMATION/AUTOSIGN"] = "TRUE";
    data.rights = [](const QString &, Right right) { return right != Right::Sign; };
    updateData("CMPY_C", {{"SIGNSN", "12"}, {"SIGNPWD", "x"}}, {});
    for (int i = 0; i < 2; ++i) { // some systems call all their files the same
        drop("a.xml");
        EXPECT_TRUE(runQueue());
    }
    // The rows read "5 UMR/a.xml": the UMR in front keeps two files of the same name apart.
    const QStringList left = queue();
    ASSERT_EQ(left.size(), 2);
    for (const Row manifest : selectRows("M_CM")) {
        const QString umr = manifest.text("UMR");
        EXPECT_TRUE(left.contains("5 " + umr + "/a.xml")) << qPrintable(left.join('|'));
        EXPECT_TRUE(selectRow("IMPORT_Q", {{"UMR", umr}}).text("REMARKS").contains(umr + " was imported but not signed: U1"));
    }
    EXPECT_TRUE(runQueue());
    // mid(2) cuts off the status and the blank, which leaves the name that the queue knows the row
    // by.
    DeleteImportMsg(left.first().mid(2));
    EXPECT_EQ(queue(), left.mid(1));

    // The next one who may signs it, unless somebody has changed it or is at it. What fails then isn't tried again.
    EXPECT_EQ(leftToSign(), QVariantList());
    data.rights = [](const QString &, Right) { return true; };
    const Where manifest {{"UMR", selectRow("IMPORT_Q", {}).value("UMR")}};
    // Kept so that each change below can be taken back exactly.
    const Row asItCame = selectRow("M_CM", manifest);
    lockElsewhere("U2");
    // Each of the four changes alone must take the manifest off the list, and undoing it must
    // bring it back. So no change can hide behind another.
    for (const auto &[column, value] :
        Fields {{"MODIFIEDDT", CurrentDT().addDays(1)}, {"STATUS", 1}, {"LOCK_USR", "U2;"}, {"DELETED", true}}) {
        updateData("M_CM", {{column, value}}, manifest);
        EXPECT_EQ(leftToSign(), QVariantList()) << qPrintable(column);
        updateData("M_CM", {{column, asItCame.value(column)}}, manifest);
        EXPECT_EQ(leftToSign(), QVariantList {left.last().mid(2)});
    }
    signFailure = "The pass phrase is wrong.";
    // The failed signature leaves the row in the queue, but the next run reports nothing because
    // it doesn't try again by itself.
    EXPECT_FALSE(runQueue());
    EXPECT_EQ(lines, QStringList("a.xml: The pass phrase is wrong."));
    EXPECT_EQ(queue(), left.mid(1));
    EXPECT_TRUE(runQueue());
    EXPECT_EQ(lines, QStringList());
    signFailure.clear();
    // WRITTEN is set by hand to the manifest's MODIFIEDDT before the file is taken up once more;
    // now the signature succeeds and the row goes.
    updateData("IMPORT_Q", {{"WRITTEN", asItCame.text("MODIFIEDDT")}}, {});
    importQueuedFile(left.last().mid(2), true);
    EXPECT_EQ(queue(), QStringList());
}

TEST_F(ImportQueueTest, TheScanTakesWhatIsReady)
{
    const QString a = drop("a.xml"), half = drop("half.xml", "ACME01", "<BillLads>");
    drop("note.txt");
    // The row in capitals stands for a.xml, as paths are compared without regard to case. With
    // half.xml not finished and note.txt of another kind, the scan adds nothing.
    insertData("IMPORT_Q", {{"FLATFILE", a.toUpper()}, {"SRVC_ID", "VEXO"}, {"STATUS", importFailed}});
    UpdateImportQ();
    EXPECT_EQ(countRows("IMPORT_Q"), 1);

    // What a colleague's link leads to isn't copied to where he can read it.
    const QString link = ImportPath + "link.xml";
    ASSERT_TRUE(QFile::link(a, link));
    UpdateImportQ();
    EXPECT_EQ(countRows("IMPORT_Q"), 1);
    EXPECT_FALSE(moveToErrorFolder(link));
    EXPECT_TRUE(QFile::remove(link));

    // Its writer gave up: the import will say so. The time of a file server's clock doesn't count.
    QFile file(half);
    // A time one year ahead must not make the unfinished file look ready, nor keep it out for
    // good: once patience is zero, it is queued.
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    file.setFileTime(QDateTime::currentDateTime().addYears(1), QFileDevice::FileModificationTime);
    file.close();
    UpdateImportQ();
    EXPECT_EQ(queue().filter("half"), QStringList());
    importSteps.patience = {};
    UpdateImportQ();
    EXPECT_EQ(queue().filter("half"), QStringList("3 in/half.xml"));

    // After a crash the file waits again; one whose file is gone tells what has happened.
    updateData("IMPORT_Q", {{"STATUS", importRunning}}, {});
    // A running row without its file can't wait again, so the scan turns it into a failed one
    // under its bare name.
    insertData("IMPORT_Q", {{"FLATFILE", ImportPath + "gone.xml"}, {"SRVC_ID", "VEXO"}, {"STATUS", importRunning}});
    UpdateImportQ();
    EXPECT_EQ(queue().filter("half"), QStringList("3 in/half.xml"));
    EXPECT_EQ(queue().filter("gone"), QStringList("4 gone.xml"));

    // One that is written anew gives way to the others.
    const QString again = drop("again.xml");
    UpdateImportQ();
    // The file in the folder is no longer the one that was queued, and it is unfinished. ImportMsg
    // therefore reports it as done and drops the row, but leaves the file for a later scan. The
    // minute of patience keeps it from counting as given up.
    drop("again.xml", "ACME01", "<BillLads>");
    importSteps.patience = std::chrono::minutes(1);
    bool done = false;
    ImportMsg(again, "U1", nullptr, false, &done);
    EXPECT_TRUE(done);
    EXPECT_EQ(queue().filter("again"), QStringList());
    EXPECT_TRUE(QFile::exists(again));

    ImportPath.clear();
    UpdateImportQ(); // and not the current folder
    // 254 characters are still a valid file name on common file systems, yet the scan doesn't take
    // it: it ends in the error folder, with one message.
    const QString longName = QString(250, 'x') + ".xml";
    ImportPath = folder.path() + "/in/";
    drop(longName);
    UpdateImportQ();
    EXPECT_EQ(boxes.messages().size(), 1);
    EXPECT_TRUE(QFile::exists(failedFilePath(longName)));
}

TEST_F(ImportQueueTest, FilesWaitForTheirWritersAndForTheDatabase)
{
    // Without patience, nothing but the writer's open handle keeps the file out of the queue.
    importSteps.patience = {};
    QFile open(drop("a.xml"));
    ASSERT_TRUE(open.open(QIODevice::Append));
    UpdateImportQ();
    EXPECT_EQ(queue(), QStringList());
    open.close();
    UpdateImportQ();
    EXPECT_EQ(queue(), QStringList("3 in/a.xml"));

    // A database that can't be written to is no fault of the file: it waits, and comes in once
    // when writing works again.
    setReadOnly(true);
    EXPECT_FALSE(runQueue());
    EXPECT_TRUE(lines.join('|').startsWith("a.xml: waits for the next run: ")) << qPrintable(lines.join('|'));
    setReadOnly(false);
    EXPECT_TRUE(runQueue());
    EXPECT_EQ(queue(), QStringList());
    EXPECT_EQ(countRows("M_CM"), 1);
}

// Ends a run at once, as kill does: neither the manifest nor the queue is tidied up.
TEST_F(ImportQueueTest, ARunThatWasCutShortGoesOn)
{
    data.parameters["AUTOMATION/AUTOSIGN"] = "TRUE";
    updateData("CMPY_C", {{"SIGNSN", "12"}, {"SIGNPWD", "x"}}, {});
    // An int slips past handlers for the program's own errors, so the exception leaves runQueue
    // and the row stays as running.
    const auto kill = [] { throw 9; };
    const QString file = drop("a.xml");
    importSteps.validate = [&](const QString &) { return kill(), verdict; };
    EXPECT_THROW(runQueue(), int);
    EXPECT_EQ(queue(), QStringList("1 in/a.xml"));

    // What a user has thrown away meanwhile stays in the trash.
    const MessageKey imported {"EMCM01", {selectRow("M_CM", {}).value("UMR")}};
    // The broken run left its total lock on the manifest, which has to go before a user can throw
    // it away.
    common.SetTotalLock(imported, false);
    Refusals refused;
    EXPECT_TRUE(DelMsgFromMsgFolder({imported}, refused));
    EXPECT_TRUE(runQueue());
    EXPECT_TRUE(imported.header().toBool("DELETED"));
    // Clears the table so that the next part can count its manifests from zero.
    deleteMessages({"M_CM", imported.where()});

    drop("a.xml");
    importSteps.validate = [&](const QString &) { return kill(), verdict; };
    EXPECT_THROW(runQueue(), int);

    // Killed a moment earlier, it would have left the file as well; now another one has come in its place.
    drop("a.xml", "ACME01", "<BillLads/></Manifest>");
    importSteps.validate = [this](const QString &) { return verdict; };
    // This run goes on with the manifest stored before the first kill, although another file now
    // bears the name. It gets through validation and is killed at signing, so there is one
    // manifest, already complete and free of locks.
    importSteps.sign = [&](const MessageKey &message) { return kill(), SignResult {message}; };
    EXPECT_THROW(runQueue(), int);
    EXPECT_EQ(countRows("M_CM"), 1);
    const Row manifest = selectRow("M_CM", {});
    EXPECT_FALSE(manifest.toBool("DELETED") || manifest.toBool("VALIDATING") || manifest.toBool("TOTALLOCK"));
    EXPECT_TRUE(IsGeneralStatus(gsCompleted, manifest.toInt("STATUS")));

    importSteps.sign = [](const MessageKey &message) { return SignResult {message, SignResult::Signed}; };
    importSteps.longestWait = {}; // for the next look into the folder
    EXPECT_TRUE(runQueue());
    // The line names the same UMR as before, and the newer file is still there: it must not be
    // removed as if it were the imported one.
    EXPECT_EQ(lines, QStringList("a.xml: " + manifest.text("UMR")));
    EXPECT_EQ(queue(), QStringList());
    EXPECT_TRUE(QFile::exists(file));
    EXPECT_TRUE(runQueue()); // the other one
    EXPECT_EQ(countRows("M_CM"), 2);
    EXPECT_FALSE(QFile::exists(file));
}

TEST_F(ImportQueueTest, AFileReplacedWhileItIsReadIsReadAgain)
{
    drop("a.xml");
    UpdateImportQ();
    // Uses the log call as the moment between storing the manifest and removing its file, and
    // writes another file under the same name there.
    struct : TestDataManager
    {
        std::function<void()> logged;
        void log(const QString &, const QString &, const QString &, bool) override { logged(); }
    } late;
    late.logged = [this] { drop("a.xml", "NOBODY"); }; // the first is stored, and about to be removed
    Host::instance().data = &late;
    importQueuedFile(ImportPath + "a.xml", false);
    // late ends with this test, so the host must get its usual data manager back before anything
    // else uses it.
    Host::instance().data = &data;
    EXPECT_EQ(countRows("M_CM"), 1);
    EXPECT_FALSE(runQueue());
    EXPECT_EQ(queue(), QStringList("4 failed/a.xml"));
}

TEST_F(ImportQueueTest, AUserTakesFilesOut)
{
    // Makes the file the one row of the queue, with the given status, and then takes it out as a
    // user would.
    const auto row = [&](const QString &file, int status) {
        deleteData("IMPORT_Q", {});
        insertData("IMPORT_Q", {{"FLATFILE", file}, {"SRVC_ID", "VEXO"}, {"STATUS", status}});
        DeleteImportMsg(file);
    };
    const QString a = drop("a.xml");
    // A running import isn't interrupted: the user gets a message and the row stays.
    row(a, importRunning);
    EXPECT_EQ(boxes.messages().size(), 1);
    EXPECT_EQ(queue(), QStringList("1 in/a.xml"));
    // For a waiting file, the file goes at once and its row with the next scan.
    row(a, importWaiting);
    EXPECT_FALSE(QFile::exists(a));
    EXPECT_EQ(queue(), QStringList("3 in/a.xml"));
    UpdateImportQ();
    EXPECT_EQ(queue(), QStringList());
    row(a, importRunning);
    row("b.xml", importFailed);
    EXPECT_EQ(queue(), QStringList());

    // The queue names files; only those of its folder may go.
    const QString other = folder.filePath("precious.xml");
    ASSERT_TRUE(QFile::copy(drop("c.xml"), other));
    row(other, importWaiting);
    // This path begins with the import folder and still leads out of it, so comparing the
    // beginning wouldn't be enough.
    row(ImportPath + "../precious.xml", importWaiting);
    EXPECT_TRUE(QFile::exists(other));
}

// Colleagues may write to the folder and to the database.
TEST_F(ImportQueueTest, NoFileComesInFromElsewhere)
{
    const QString other = folder.filePath("precious.xml"), link = ImportPath + "a.xml";
    ASSERT_TRUE(QFile::rename(drop("a.xml"), other));
    ASSERT_TRUE(QFile::link(other, link));
    // The rows carry the real time of the file, so they can't be turned away merely because the
    // times differ.
    const QString written = inUtc(QFileInfo(other).lastModified());
    // With this UMR, a log written to ImportPath + UMR + ".log" would land outside the folder. The
    // unclean verdict below is what would call for a log.
    insertData("M_CM", {{"UMR", "../precious"}});
    insertRows("IMPORT_Q", {"FLATFILE", "SRVC_ID", "STATUS", "WRITTEN", "UMR"},
        {{other, "VEXO", importWaiting, written, QVariant()}, {link, "VEXO", importWaiting, written, QVariant()},
            {ImportPath + "../precious.xml", "VEXO", importWaiting, written, "../precious"}});
    verdict.clean = false;
    EXPECT_FALSE(runQueue());
    EXPECT_EQ(lines.filter("It is a link").size(), 1) << qPrintable(lines.join('|'));
    // The one manifest is the row inserted above; none came in.
    EXPECT_EQ(countRows("M_CM"), 1);
    EXPECT_EQ(QDir(folder.path()).entryList({"precious*"}), QStringList("precious.xml")); // no log beside it
}

TEST_F(ImportQueueTest, AFailureIsShown)
{
    const QString file = drop("a.xml", "NOBODY");
    UpdateImportQ();
    importQueuedFile(file, false);
    EXPECT_EQ(queue(), QStringList("4 failed/a.xml"));
    EXPECT_EQ(boxes.messages().size(), 1);
}

}
