/*
 * Checks the services that work on the message tables: drawing references, user lists and total
 * locks, status words, logged actions, transmissions and the outline of a manifest. The tests
 * insert bare rows, call a service and mostly read the rows back, so the tables are where service
 * and check meet. Two of them need a second program: they start a DISABLED_ test in another
 * process and follow its progress through the database.
 */
#include "tests/support/database.h"
#include "vexo_comm/action.h"
#include "vexo_comm/outline.h"
#include "vexo_comm/vexo_common.h"

#include <QProcess>
#include <QThread>
#include <iostream>
#include <unistd.h>

namespace {

class ServicesTest : public DatabaseTest
{
protected:
    TVexo_common common;
    // The global pointer lends out this fixture's own object. The destructor clears it before that
    // member dies, so nothing can reach a dead object through it.
    ServicesTest() { aVexo_common = &common; }
    ~ServicesTest() override { aVexo_common = nullptr; }

    // The last digit of the year opens a reference: 2026 gives "6".
    static QString year() { return QString::number(QDate::currentDate().year()).right(1); }
};

TEST_F(ServicesTest, ReferencesAreTakenOnceAndWrap)
{
    // The first eight digits of BRNO become six base-36 digits, 12345678 giving 07CLZI, followed
    // by the branch "1". The SID is asked for in another case below and must still be found.
    insertData("CMPY_C", {{"SID", "Demo01"}, {"BRNO", "12345678-001"}, {"BRANCHNO", "1"}});
    // Cuts off the year's digit in front and the check character behind.
    const auto body = [](const QString &umr) { return umr.mid(1, 12); };
    EXPECT_EQ(body(common.TakeUMR("DEMO01")), "M07CLZI10001"); // creates the settings row
    // 1679615 is 36^4 - 1, the last counter that four base-36 digits hold. The call after it
    // starts again at 0001 and leaves 2 for the next.
    updateData("CMPY_VEXO", {{"UMR_SEQ", 1679615}}, {});
    EXPECT_EQ(body(common.TakeUMR("DEMO01")), "M07CLZI1ZZZZ");
    const QString umr = common.TakeUMR("DEMO01");
    // Modulus36() gets the whole reference here, check character included, and must still come to
    // that same character.
    EXPECT_EQ(umr, year() + "M07CLZI10001" + Modulus36(umr));
    EXPECT_EQ(selectRow("CMPY_VEXO", {}).toInt("UMR_SEQ"), 2);
    EXPECT_THROW(common.TakeUMR("NOBODY"), Error);
    // A dash among the first eight characters is refused, while the "-001" behind them was fine
    // above.
    EXPECT_THROW(common.NewUMRNo("12-45678", "1", 1), Error);
    const QVariant next = selectRow("CMPY_VEXO", {{"SID", "Demo01"}}).value("UMR_SEQ");
    updateData("CMPY_C", {{"BRANCHNO", QVariant()}}, {}); // the reference would have 13 characters
    EXPECT_THROW(common.TakeUMR("DEMO01"), Error);
    // A call that fails must not use up a number.
    EXPECT_EQ(selectRow("CMPY_VEXO", {{"SID", "Demo01"}}).value("UMR_SEQ"), next);
}

TEST_F(ServicesTest, UserListsHoldWholeEntries)
{
    const MessageKey message {"EMCM01", {"A1"}};
    // "XU1" ends in "U1", so a search for mere text would take one user for the other. Entries
    // have to be compared whole, up to their semicolon.
    insertData("M_CM", {{"UMR", "A1"}, {"LOCK_USR", "XU1;"}});
    lockElsewhere("XU1");
    const auto list = [&] { return selectRow("M_CM", {}).text("LOCK_USR"); };
    common.SetLockUsr(message);
    EXPECT_EQ(list(), "XU1;U1;");
    common.SetLockUsr(message);
    EXPECT_EQ(list(), "XU1;U1;");
    EXPECT_FALSE(common.TakeTotalLock(message));
    common.ClearLockUsr(message);
    EXPECT_EQ(list(), "XU1;");
    EXPECT_TRUE(common.IsViewByOtherUsr(list()));
    EXPECT_FALSE(common.IsViewByOtherUsr("U1;"));
    // Every entry of the user goes, not just the first one found.
    EXPECT_EQ(common.RemoveLockUsr("U1;B;U1;", "U1"), "B;");
    updateData("M_CM", {{"LOCK_USR", ""}}, {});
    EXPECT_TRUE(common.TakeTotalLock(message));
    // The lock can't be taken twice, not even by the program that holds it.
    EXPECT_FALSE(common.TakeTotalLock(message));
}

TEST_F(ServicesTest, DISABLED_LockAndDie)
{
    // The DISABLED_ prefix keeps this out of a normal run; the next test starts it by name in a
    // process of its own.
    common.TakeTotalLock({"EMCM01", {"A1"}});
    std::cout << "\nlocked" << std::endl;
    // Holds the lock until the other test writes a newline.
    std::cin.get();
    // _exit() skips all destructors, so none of them can lift the lock on the way out and the row
    // keeps its flag.
    _exit(1);
}

// A message stays locked while the program lives that locked it, and no longer.
TEST_F(ServicesTest, LocksOfDeadProgramsAreLifted)
{
    insertData("M_CM", {{"UMR", "A1"}});
    insertData("M_CM", {{"UMR", "A2"}});
    // A flag without any program behind it, and in the DELTA table, which has to be covered too.
    insertData("DELTA_CM", {{"UMR", "A1"}, {"MSG_ID", "EMDL01"}, {"TOTALLOCK", true}});
    EXPECT_TRUE(common.TakeTotalLock({"EMCM01", {"A2"}}));
    const auto locked = [](const char *umr) { return selectRow("M_CM", {{"UMR", umr}}).toBool("TOTALLOCK"); };
    QProcess other;
    anotherProcess(other, "ServicesTest.DISABLED_LockAndDie");
    // The release below proves that a living holder is spared only once the other program has set
    // its flag.
    while (!locked("A1") && other.state() != QProcess::NotRunning)
        QThread::msleep(5);
    common.ReleaseAbandonedLocks();
    EXPECT_TRUE(locked("A1"));
    other.write("\n");
    ASSERT_TRUE(other.waitForFinished());
    common.ReleaseAbandonedLocks();
    EXPECT_FALSE(locked("A1"));
    EXPECT_TRUE(locked("A2"));
    EXPECT_EQ(countRows("DELTA_CM", {{"TOTALLOCK", true}}), 0);
}

// Marks one query as replied and works out the manifest's status anew, both in one transaction.
static void answerQuery(const char *icr)
{
    Transaction transaction;
    TVexo_common::ChangeStatus("M_GQUERY", esReplied, 0, {{"ICR", icr}});
    TVexo_common::renewGovtStatus(messageType("EMQU01"), {{"ICR", icr}});
    transaction.commit();
}

TEST_F(ServicesTest, DISABLED_AnswerTheOtherQuery)
{
    answerQuery("G2");
}

// If each side saw only its own answer, both would find a query open and leave the manifest at
// esQueried. The second one therefore has to wait for the first.
TEST_F(ServicesTest, NothingIsOutstandingWhenTwoAnswerTheLastQueriesAtOnce)
{
    if (!db.isServer()) // else one waits for the other from the start
        GTEST_SKIP();
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"STATUS", esQueried}});
    insertRows("M_GQUERY", {"RID", "ICR", "QUERY_REF_NO", "UMR"}, {{"S1", "G1", "Q1", "A1"}, {"S1", "G2", "Q2", "A1"}});
    QProcess other;
    Transaction transaction;
    // This runs inside the transaction opened above, so what it locks stays locked until the
    // commit below.
    answerQuery("G1");
    anotherProcess(other, "ServicesTest.DISABLED_AnswerTheOtherQuery");
    // PostgreSQL lists a session that waits for a lock here. As soon as there is one, the other
    // program is stuck behind this transaction.
    const QString waiting = "SELECT 1 FROM pg_stat_activity WHERE datname = current_database() AND wait_event_type = 'Lock'";
    while (elsewhere(waiting).isEmpty() && other.state() != QProcess::NotRunning)
        QThread::msleep(5);
    transaction.commit();
    ASSERT_TRUE(other.waitForFinished());
    EXPECT_EQ(selectRow("M_CM", {}).toInt("STATUS"), esReplied);
}

TEST_F(ServicesTest, StatusWordsHaveTextAndIcon)
{
    // The first three words differ only in bits 4 to 7 (E, 2, 0), so these decide between the
    // icons.
    EXPECT_EQ(common.GetStatusIcoIndex(0x2EF), 14);
    EXPECT_EQ(common.GetStatusIcoIndex(0x22F), 12);
    EXPECT_EQ(common.GetStatusIcoIndex(0x20F), 10);
    EXPECT_EQ(common.GetTrackingStatusDesc(0x20F), "Sent");
    // 0x600 has the bits 0x200 and 0x400 set together, and the pair has a text of its own.
    EXPECT_EQ(common.GetStatusIcoIndex(0x600), 8);
    EXPECT_EQ(common.GetTrackingStatusDesc(0x600), "Partly released");
}

TEST_F(ServicesTest, AnActionHappensWholeAndIsLogged)
{
    const Texts texts("vexo_common.lng");
    insertData("M_CM", {{"UMR", "A1"}});
    EXPECT_TRUE(action({texts, "SYS_LOG_DESC", {"Saved", "A1"}}, [](Transaction &) { updateData("M_CM", {{"STATUS", 3}}, {}); }));
    const MessageAnswers answers;
    EXPECT_FALSE(action({texts, "SYS_LOG_DESC", {"Saved", "A1"}}, [](Transaction &) {
        // The exception has to take this update back: STATUS stays 3, yet the failure is still
        // logged with its reason.
        updateData("M_CM", {{"STATUS", 7}}, {});
        throw Error("no reason");
    }));
    EXPECT_EQ(selectRow("M_CM", {}).toInt("STATUS"), 3);
    EXPECT_EQ(answers.messages(), QStringList("no reason"));
    EXPECT_EQ(data.entries, QStringList({"OPERATION SUCCESS Saved: A1", "OPERATION FAILED Saved: A1: no reason"}));
}

TEST_F(ServicesTest, AnAcknowledgedManifestMovesToItsNextVersion)
{
    // In 0xCF the upper half must outlive the acknowledgement; the lower half goes from F to 1,
    // which gives 0xC1.
    insertData("M_CM", {{"UMR", "A1"}, {"VERSION", 1}, {"STATUS", 0xCF}, {"STATEMENT", "2"}});
    insertData("M_MASTER", {{"UMR", "A1"}, {"MASTER_ID", 1}, {"AMEND", true}});
    common.recordTransmission({"EMCM01", {"A1"}});
    common.recordTransmission({"EMCM01", {"A1"}});
    const Row now = selectRow("M_CM", {});
    EXPECT_EQ(now.toInt("VERSION"), 3);
    EXPECT_EQ(now.toInt("STATUS"), 0xC1);
    EXPECT_TRUE(now.toBool("STATEIISENT"));
    EXPECT_EQ(common.SetMsgFunction("EMCM01", "A1"), 4);
    // Each transmission files the rows under the version it closes, here 1 and 2, with their marks
    // as they were.
    EXPECT_EQ(countRows("M_MASTER_HISTORY"), 2);
    EXPECT_TRUE(selectRow("M_MASTER_HISTORY", {{"VERSION", 1}}).toBool("AMEND"));
}

TEST_F(ServicesTest, AnAcknowledgementHidesNothingThatCustomsWant)
{
    insertData("M_CM", {{"UMR", "A1"}});
    int version = 1;
    for (const auto &[before, after] :
        {std::pair(int(esQueried), "QU_OUTSTANDING"), {esDetained | esQueried, "DETAINED"}, {esDetained | esReplied, "DETAINED"},
            {esDetained | esReleased, "P_RELEASED"}, {esReplied, "WORD_STATUS_ACK"}, {esReleased, "WORD_STATUS_ACK"}}) {
        // The lower four bits set are the state of a message that has been sent and waits for its
        // answer.
        updateData("M_CM", {{"STATUS", before | 0x0F}}, {});
        common.recordTransmission({"EMCM01", {"A1"}});
        const Row now = selectRow("M_CM", {});
        EXPECT_EQ(common.GetTrackingStatusKey(now.toInt("STATUS")), after);
        EXPECT_EQ(now.toInt("VERSION"), ++version);
        EXPECT_EQ(common.functionOf(now), 4);
    }
}

TEST_F(ServicesTest, TheOutlineFollowsTheRows)
{
    insertData("M_CM", {{"UMR", "A1"}});
    insertRows("M_MASTER", {"UMR", "MASTER_ID", "MASTER_REF", "CONSOLIDATION"}, {{"A1", 3, "ABC", true}, {"A1", 4, "D", false}});
    insertRows("M_CNSGNT", {"UMR", "MASTER_ID", "CON_ID", "HSE_REF1", "HSE_REF3"},
        {{"A1", 3, 7, "A", "C"}, {"A1", 3, 8, "", ""}, {"A1", 4, 1, "", ""}, {"A1", 4, 2, "", ""}});
    // The items are captioned by their position but keep their CARGO_ID in L5, so 4 and 9 become
    // "Item 1" and "Item 2".
    insertRows("M_CARGO", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID"}, {{"A1", 3, 7, 4}, {"A1", 3, 7, 9}, {"A1", 4, 1, 1}});
    insertRows("M_REF", {"UMR", "REF_NO", "RESPONSE_IND"}, {{"A1", "Q1", "Q"}, {"A1", "Q2", "Q"}, {"A1", "M1", "M"}});
    // Only Q2 has a question to answer, so Q1 and M1 get no line under "Reference Details".
    insertRows("M_QRYDTL", {"UMR", "QUERY_REF_NO", "QUERY_ITEMNO"}, {{"A1", "Q2", 5}});
    BuildManifestTree("A1");
    QStringList lines;
    for (const Row row : selectRows("M_TREE"))
        lines << row.text("L0") + "," + row.text("L1") + "," + row.text("L5") + " " + row.text("CAPTION")
                + (row.toBool("HAS_CHILD") ? " +" : "");
    EXPECT_EQ(lines,
        QStringList({"1,-1,-1 General", "2,-1,-1 Master +", "2,3,-1 [3] ABC (Consolidated Shipment) +", "2,3,-1 Consignment +",
            "2,3,-1 [7] A, C +", "2,3,-1 Cargo +", "2,3,4 Item 1", "2,3,9 Item 2", "2,3,-1 [8] ",
            "2,4,-1 [4] D (Non-Consolidated Shipment) +", "2,4,-1 Consignment +", "2,4,-1 [1] +", "2,4,-1 Cargo +",
            "2,4,1 Item 1", "2,4,-1 2", "3,-1,-1 Terminal Operator", "4,-1,-1 Dutiable Stores Held",
            "5,-1,-1 Dutiable Stores Load", "6,-1,-1 Container", "7,-1,-1 Forwarder", "8,-1,-1 Reference Details +",
            "8,1,-1 Q2 +", "8,1,-1 5", "9,-1,-1 Declaration"}));
}

}
