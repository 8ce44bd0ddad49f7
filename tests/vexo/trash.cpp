/*
 * Moves messages into the trash, takes them out again and deletes them for good, and compares the
 * tables after each step. A message in the trash keeps its row with DELETED set, while an entry in
 * MSG_LOG and one in MSG_FLDR stand for it. The UR of that log entry is what restoring and final
 * deletion work with, so the tests read it after trashing. Some tests call the functions directly,
 * others go through the explorer's selection. Statements that are made to fail, locks of other
 * users and withdrawn rights show that a refused step leaves the data alone.
 */
#include "commkit/CustDialogs.h"
#include "tests/vexo/explorer.h"
#include "vexo/entry/vexo_openform.h"
#include "vexo/message/msgtrash.h"

#include <QDir>
#include <QFile>

namespace {

TEST_F(ExplorerTest, TheTrashGivesAMessageBack)
{
    QDir().mkpath(WorkPath);
    // Two files with the same name: the one in the work folder is to go with the message, while
    // the one named in the log entry has to stay.
    QFile file(WorkPath + "signed.edi"), original(folder.filePath("signed.edi")); // this folder is a copy of that
    for (QFile *one : {&file, &original}) {
        ASSERT_TRUE(one->open(QIODevice::WriteOnly));
        one->close();
    }
    const QDateTime now = CurrentDT();
    // Signed, dated and with status 7, so that it can be seen below how trashing takes all of this
    // back.
    insertData("M_CM",
        {{"UMR", "A1"}, {"SID", "S1"}, {"MFT_REF_NO", "V7"}, {"STATUS", 7}, {"CR_SIGN_NAME", "X"}, {"DECLARE_DATE", now}});
    // The returned UR is kept to tell this outbox entry from the one that the trash writes later.
    const int outbox = common.InsertMsgLog("S1", "GOVERNMENT", "EMCM01", "A1", "V7", {{"FILENAME", original.fileName()}});
    common.InsertMsgFldr(outbox, "OUTBOX");
    const MessageKey message {"EMCM01", {"A1"}};

    // A failure leaves everything as it was.
    refuse("INSERT", "MSG_FLDR");
    {
        // Collects the messages of this attempt only, and the block ends it before the next steps.
        const MessageAnswers answers;
        EXPECT_FALSE(trash(message));
        EXPECT_EQ(answers.messages().size(), 1);
    }
    allow("MSG_FLDR");
    EXPECT_EQ(manifest().toInt("STATUS"), 7);
    EXPECT_FALSE(manifest().toBool("DELETED"));
    EXPECT_EQ(manifest().text("CR_SIGN_NAME"), "X");
    EXPECT_TRUE(file.exists());
    // Still the outbox entry: what was done before the refused insert has been undone.
    EXPECT_EQ(countRows("MSG_LOG"), 1);

    EXPECT_TRUE(trash(message));
    EXPECT_FALSE(file.exists());
    EXPECT_TRUE(original.exists());
    // Status 7 falls to 3, and with it go the signature and the declaration date. A message out of
    // the trash has to be signed again.
    EXPECT_EQ(manifest().toInt("STATUS"), 3);
    EXPECT_TRUE(manifest().toBool("DELETED"));
    EXPECT_EQ(manifest().text("CR_SIGN_NAME"), "");
    EXPECT_TRUE(manifest().isNull("DECLARE_DATE"));
    const Row entry = selectRow("MSG_LOG", {});
    EXPECT_EQ(countRows("MSG_LOG"), 1);
    // There is one entry as before, but a new one: the outbox entry was replaced and not moved.
    EXPECT_NE(entry.toInt("UR"), outbox);
    EXPECT_EQ(entry.text("RID"), "GOVERNMENT");
    EXPECT_EQ(entry.text("UXR"), "A1");
    EXPECT_EQ(entry.text("REF_NO"), "V7");
    // In the trash the folder is named after the type of the message, not OUTBOX.
    EXPECT_EQ(selectRow("MSG_FLDR", {}).text("FLDR_CODE"), "EMCM01");
    EXPECT_EQ(selectRow("MSG_FLDR", {}).text("DEL_USERNAME"), "U1");

    const QVariantList open {"DIRECT_OPEN_MSG", entry.value("UR"), "", "S1", "A1", "GOVERNMENT", "EMCM01", 0, "V7", "EMCM01"};
    {
        // Opening a message that lies in the trash asks first, and after a No it stays deleted.
        const MessageAnswers answers {mrNo};
        callService("VEXO", open);
        EXPECT_EQ(answers.messages().size(), 1);
        EXPECT_TRUE(manifest().toBool("DELETED"));
    }
    callService("VEXO", {"UNDELETE_MSG", entry.value("UR")});
    EXPECT_FALSE(manifest().toBool("DELETED"));
    // Restoring takes away the mark only. The status from before the deletion does not come back.
    EXPECT_EQ(manifest().toInt("STATUS"), 3);
    // Neither count can be negative, so a sum of 0 means that both tables are empty.
    EXPECT_EQ(countRows("MSG_LOG") + countRows("MSG_FLDR"), 0);
    // The one failure is the insert refused at the beginning. All later steps must have gone
    // through.
    EXPECT_TRUE(data.entries.filter("FAILED").size() == 1) << qPrintable(data.entries.join("\n"));
}

TEST_F(ExplorerTest, OneMessageThatStaysDoesNotKeepTheOthers)
{
    insertRows(
        "M_CM", {"UMR", "SID", "STATUS"}, {{"A1", "S1", 3}, {"A2", "S1", 3}, {"A3", "S1", 3}, {"A4", "S1", 3}, {"A5", "S1", 3}});
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMCM01");
    // Selects all five before the insert is refused, so each of them would have a reason to fail.
    explorer.SelectAllRecord();
    refuse("INSERT", "MSG_FLDR");
    {
        const MessageAnswers answers;
        explorer.deleteSelected();
        EXPECT_EQ(answers.messages().size(), 2); // the question and one failure, not five
        EXPECT_EQ(countRows("M_CM", {{"DELETED", 0}}), 5);
    }
    allow("MSG_FLDR");
    // Changed behind the explorer's back after it loaded the list, so the lock has to be found
    // when deleting and not in what is shown.
    updateData("M_CM", {{"LOCK_USR", "U2;"}}, {{"UMR", "A2"}}); // the list doesn't know yet
    lockElsewhere("U2");
    const MessageAnswers answers;
    explorer.deleteSelected();
    // The question and the report on A2. The other four go without a word.
    EXPECT_EQ(answers.messages().size(), 2) << qPrintable(answers.messages().join("|"));
    // What could not be deleted stays selected, so the user sees which one it was.
    EXPECT_EQ(explorer.selected(), QList<MessageKey>({{"EMCM01", {"A2"}}}));
    EXPECT_EQ(countRows("MSG_FLDR"), 4);
    const qsizetype logged = data.entries.size();
    explorer.deleteSelected(); // nothing happens, and the log doesn't claim otherwise
    EXPECT_EQ(data.entries.size(), logged);
}

// What is done with many messages asks no more often than what is done with a few.
TEST_F(ExplorerTest, AHundredMessagesCostHardlyMoreThanOne)
{
    QList<QVariantList> rows;
    for (int i = 0; i < 100; ++i)
        rows << QVariantList {QString::number(1000 + i), "S1", 7};
    insertRows("M_CM", {"UMR", "SID", "STATUS"}, rows);
    // Gives each message an outbox entry, so that the deletion has those to clear away as well.
    for (const QVariantList &row : std::as_const(rows))
        common.InsertMsgFldr(common.InsertMsgLog("S1", "GOVERNMENT", "EMCM01", row.first().toString(), ""), "OUTBOX");
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMCM01");
    explorer.SelectAllRecord();
    const MessageAnswers answers;
    // Read after the set-up, so only deleting, restoring and the checks between them count.
    const int before = db.statements();
    explorer.deleteSelected();
    EXPECT_EQ(countRows("M_CM", {{"DELETED", 1}, {"STATUS", 3}}), 100);
    EXPECT_TRUE(RestoreMsgFromTrashBox(selectRows("MSG_LOG").values("UR")));
    EXPECT_EQ(countRows("M_CM", {{"DELETED", 0}}), 100);
    EXPECT_EQ(countRows("MSG_LOG") + countRows("MSG_FLDR"), 0);
    // A single statement per message would already make 100 for the deletion and 100 for the way
    // back, so the limit holds only if they are handled in groups. The test's own queries are
    // included.
    EXPECT_LT(db.statements() - before, 60);
}

TEST_F(ExplorerTest, ThousandsOfVouchersGoTogether)
{
    QList<QVariantList> vouchers;
    // DN1 belongs to the vouchers 1, 701 and 1401, so vouchers of one notice are far apart in the
    // list, and a deletion in portions must still bring them together.
    for (int i = 0; i < 1500; ++i)
        vouchers << QVariantList {"R", QString::number(i), "DN" + QString::number(i % 700)}; // far from the others of its notice
    insertRows("M_RV", {"RID", "ICR", "DN_REFNO"}, vouchers);
    // The notice writes its reference in small letters and has to be found as the partner of DN1
    // all the same.
    insertData("M_DN", {{"RID", "R"}, {"ICR", "1"}, {"DN_REFNO", "dn1"}});
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMRV01");
    explorer.SelectAllRecord();
    const MessageAnswers answers;
    explorer.deleteSelected();
    EXPECT_EQ(answers.messages().size(), 1) << qPrintable(answers.messages().join("|")); // none was deleted already
    // 1500 vouchers and the one notice, which was not selected but goes along with its last
    // voucher.
    EXPECT_EQ(countRows("M_RV", {{"DELETED", 1}}) + countRows("M_DN", {{"DELETED", 1}}), 1501);
    // The notice gets no entry of its own, so it can come back only through its vouchers.
    EXPECT_EQ(countRows("MSG_FLDR"), 1500);
    EXPECT_TRUE(RestoreMsgFromTrashBox(selectRows("MSG_LOG").values("UR")));
    EXPECT_EQ(countRows("M_RV", {{"DELETED", 0}}) + countRows("M_DN", {{"DELETED", 0}}), 1501);
}

TEST_F(ExplorerTest, OneWorkstationAtATimeTakesAMessageOut)
{
    const MessageKey message {"EMCM01", {"A1"}};
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"STATUS", 3}});
    ASSERT_TRUE(trash(message));
    const int UR = selectRow("MSG_LOG", {}).toInt("UR");
    // Listed again while its entry is still shown here: deleting that must not take the message along.
    updateData("M_CM", {{"DELETED", false}}, {});
    // The entry goes but the message stays, because its row is no longer marked as deleted.
    PhyDel_Msg({UR});
    EXPECT_TRUE(manifest().exists());
    EXPECT_EQ(countRows("MSG_LOG"), 0);
    const MessageAnswers answers;
    // The entry was removed just before, so there is nothing to restore, and the user is told.
    EXPECT_FALSE(RestoreMsgFromTrashBox({UR}));
    EXPECT_EQ(answers.messages().size(), 1);

    // What has been sent keeps its signature.
    updateData("M_CM", {{"STATUS", 15}, {"CR_SIGN_NAME", "X"}}, {});
    const int outbox = common.InsertMsgLog("S1", "GOVERNMENT", "EMCM01", "A1", "");
    common.InsertMsgFldr(outbox, "OUTBOX");
    // With status 15 the message may not be taken out of the outbox: the signature and the folder
    // entry stay.
    EXPECT_FALSE(Delete_Outbox({outbox}));
    EXPECT_EQ(answers.messages().size(), 2);
    EXPECT_EQ(manifest().text("CR_SIGN_NAME"), "X");
    EXPECT_EQ(countRows("MSG_FLDR"), 1);
}

TEST_F(ExplorerTest, ARightThatIsWithdrawnMeanwhileChangesNoFolder)
{
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"STATUS", 3}});
    insertData("M_CM", {{"UMR", "A2"}, {"SID", "S1"}, {"STATUS", 7}});
    ASSERT_TRUE(trash({"EMCM01", {"A1"}}));
    const QVariant deleted = selectRow("MSG_LOG", {}).value("UR");
    const int outbox = common.InsertMsgLog("S1", "GOVERNMENT", "EMCM01", "A2", "");
    common.InsertMsgFldr(outbox, "OUTBOX");
    // Set after the entries were made, as trashing needs the right too. From here on only opening
    // and creating are allowed.
    data.rights = [](const QString &, Right right) { return right == Right::OpenOrCreate; };
    const MessageAnswers answers;
    EXPECT_FALSE(RestoreMsgFromTrashBox({deleted}));
    EXPECT_FALSE(PhyDel_Msg({deleted}));
    EXPECT_FALSE(Delete_Outbox({outbox}));
    // Each of the three calls reports the missing right itself and doesn't rely on a check made
    // earlier.
    EXPECT_EQ(answers.messages().filter("no longer have the right").size(), 3);
    // The trash entry of A1 and the outbox entry of A2 are both untouched.
    EXPECT_EQ(countRows("MSG_FLDR"), 2);
    EXPECT_EQ(countRows("M_CM", {{"DELETED", true}}), 1);
}

TEST_F(ExplorerTest, ANoticeAndItsVoucherStayTogether)
{
    insertData("M_DN", {{"RID", "R"}, {"ICR", "1"}, {"DN_REFNO", "D1"}});
    insertData("M_RV", {{"RID", "R"}, {"ICR", "1"}, {"DN_REFNO", "D1"}});
    insertData("M_RV", {{"RID", "R"}, {"ICR", "2"}, {"DN_REFNO", "D1"}}); // came with another interchange
    insertData("M_RVEQPT", {{"RID", "R"}, {"SERIAL_NO", ""}, {"DN_REFNO", "D1"}, {"ID", 1}});
    // Puts both counts in one number, notices as tens and vouchers as units: 12 is one notice with
    // two vouchers.
    const auto deleted = [] { return countRows("M_DN", {{"DELETED", 1}}) * 10 + countRows("M_RV", {{"DELETED", 1}}); };
    const MessageKey notice {"EMDN01", {"R", "1"}};
    EXPECT_TRUE(trash(notice));
    // Both vouchers go, also the one with another ICR, as they share the reference D1 with the
    // notice.
    EXPECT_EQ(deleted(), 12);
    // One entry stands for all three rows, so restoring or deleting it acts on the whole group.
    EXPECT_EQ(countRows("MSG_LOG"), 1);
    RestoreMsgFromTrashBox({selectRow("MSG_LOG", {}).value("UR")});
    EXPECT_EQ(deleted(), 0);
    EXPECT_TRUE(trash(notice));
    PhyDel_Msg({selectRow("MSG_LOG", {}).value("UR")});
    EXPECT_EQ(countRows("M_DN"), 0);
    // What belongs to the vouchers in M_RVEQPT goes as well, or it would remain without an owner.
    EXPECT_EQ(countRows("M_RV") + countRows("M_RVEQPT"), 0);
    EXPECT_EQ(countRows("MSG_LOG"), 0);
}

// Two versions of a notice, a part of its cargo released, then the rest. What nobody has chosen stays, and with it its partners.
TEST_F(ExplorerTest, OtherVouchersAndCorrectionsStay)
{
    for (const char *icr : {"1", "2"}) {
        insertData("M_DN", {{"RID", "R"}, {"ICR", icr}, {"DN_REFNO", "D1"}});
        insertData("M_RV", {{"RID", "R"}, {"ICR", icr}, {"DN_REFNO", "D1"}, {"SERIAL_NO", icr}});
    }
    // Names what is not deleted by tag and ICR, notices first. At the start this is "DN1 DN2 RV1
    // RV2".
    const auto listed = [] {
        QStringList messages;
        for (const char *type : {"EMDN01", "EMRV01"})
            for (const Row row : selectRows(messageType(type).table, {{"DELETED", 0}}))
                messages << QString(messageType(type).tag) + row.text("ICR");
        return messages.join(' ');
    };
    // Finds the log entry by type and ICR, as several lie in the trash at once and each is to be
    // handled alone.
    const auto entry = [](const char *type, const char *icr) {
        return QVariantList {selectRow("MSG_LOG", {{"MSG_ID", type}, {"ICR", icr}}).value("UR")};
    };
    EXPECT_TRUE(trash({"EMDN01", {"R", "1"}}));
    // The vouchers stay because notice 2 still needs them.
    EXPECT_EQ(listed(), "DN2 RV1 RV2");
    EXPECT_TRUE(trash({"EMRV01", {"R", "1"}}));
    // Notice 2 stays as long as voucher 2 is there.
    EXPECT_EQ(listed(), "DN2 RV2");
    EXPECT_TRUE(trash({"EMRV01", {"R", "2"}})); // the last one
    // With the last voucher gone, notice 2 goes along without having been chosen.
    EXPECT_EQ(listed(), "");

    // For good, each alone: the notice that went along waits for the other voucher.
    EXPECT_TRUE(PhyDel_Msg(entry("EMDN01", "1")));
    EXPECT_TRUE(PhyDel_Msg(entry("EMRV01", "2")));
    // Notice 2 went along with voucher 2 but is not deleted with it, since voucher 1 in the trash
    // may still need it.
    EXPECT_EQ(selectRows("M_DN").values("ICR"), QVariantList {"2"});
    EXPECT_EQ(selectRows("M_RV").values("ICR"), QVariantList {"1"});
    EXPECT_TRUE(RestoreMsgFromTrashBox(entry("EMRV01", "1")));
    // Restoring voucher 1 brings notice 2 back, although it was voucher 2 that had taken it along.
    EXPECT_EQ(listed(), "DN2 RV1");
    EXPECT_TRUE(trash({"EMRV01", {"R", "1"}}));
    EXPECT_TRUE(PhyDel_Msg(entry("EMRV01", "1")));
    // Voucher 1 was the last partner, so notice 2 now goes for good with it.
    EXPECT_EQ(countRows("M_DN") + countRows("M_RV") + countRows("MSG_LOG"), 0);
}

TEST_F(ExplorerTest, DeletingForGoodLeavesNothing)
{
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}});
    insertData("M_MASTER", {{"UMR", "A1"}, {"MASTER_ID", 1}});
    common.recordTransmission({"EMCM01", {"A1"}});
    // Makes sure that there is history to delete, otherwise the zeros below would prove nothing.
    ASSERT_EQ(countRows("M_MASTER_HISTORY"), 1);
    EXPECT_TRUE(trash({"EMCM01", {"A1"}}));
    const int UR = selectRow("MSG_LOG", {}).toInt("UR");
    PhyDel_Msg({UR});
    for (const char *table : {"M_CM", "M_MASTER", "M_CM_HISTORY", "M_MASTER_HISTORY", "MSG_LOG", "MSG_FLDR"})
        EXPECT_EQ(countRows(table), 0) << table;
    const MessageAnswers answers;
    // The same UR a second time: the entry is missing, which is reported and not passed over.
    PhyDel_Msg({UR}); // somebody else was faster
    EXPECT_EQ(answers.messages().size(), 1);
    Refusals refusals;
    refusals.allowed(Act::Export, {{"EMCM01", {"A1"}}});
    refusals.tell();
    // The row no longer exists, so the text has to be made from the key alone.
    EXPECT_EQ(answers.messages().last(), "Cargo Manifest (UMR : A1) has been deleted.");
}

}
