// Moving messages into the archive and back, and starting manifests as copies.

#include "commkit/CustDialogs.h"
#include "commkit/schedule.h"
#include "commkit/searchbox.h"
#include "platform/data/archive.h"
#include "tests/support/database.h"
#include "vexo/transfer/archivejob.h"
#include "vexo/transfer/archiving.h"
#include "vexo/transfer/vexo_DupManifest.h"
#include "vexo/transfer/vexo_Restore.h"
#include "vexo_comm/vexo_common.h"

#include <QListWidget>
#include <QPushButton>
#include <QTableView>

namespace {

class ArchiveTest : public DatabaseTest
{
protected:
    ArchiveTest() { aVexo_common = &common; }
    ~ArchiveTest() override { aVexo_common = nullptr; }

    // Two containers each; old ones are a year past.
    MessageKey addManifest(const char *umr, const Fields &fields = {}, int days = 365)
    {
        insertData("M_CM",
            {{"UMR", umr}, {"SID", "S1"}, {"STATUS", 3}, {"CREATEDUID", "U1"}, {"SHIP_DATE", CurrentDT().addDays(-days)}});
        updateData("M_CM", Fields {{"SID", "S1"}} + fields, {{"UMR", umr}});
        insertRows("M_CNTNR", {"UMR", "CNTNR_NO"}, {{umr, "C1"}, {umr, "C2"}});
        return {"EMCM01", {umr}};
    }
    QStringList archive()
    {
        QStringList lines;
        EXPECT_TRUE(archiveNow([&](const QString &line) { lines << line; }));
        return lines;
    }
    static Rows archived(const QString &table)
    {
        const Archive archive;
        return Connection::instance().read("SELECT * FROM ARCHIVE." + table, {}, {table});
    }
    static QStringList restore(const char *type, const QString &table)
    {
        QList<Row> rows;
        for (const Row row : archived(table))
            rows << row;
        return restoreMessages(messageType(type), rows);
    }

    TVexo_common common;
};

TEST_F(ArchiveTest, WhatIsOldAndSettledMoves)
{
    addManifest("OLD1", {{"VERSION", 2}});
    addManifest("OLD2");
    common.recordTransmission(addManifest("ANSWERED"));
    addManifest("SENT", {{"STATUS", 15}});
    addManifest("CHANGED", {{"MODIFIEDDT", CurrentDT().addDays(-100)}});
    addManifest("NEW", {}, 100);
    addManifest("OPEN", {{"LOCK_USR", "U2;"}});
    addManifest("LOCKED", {{"TOTALLOCK", true}});
    addManifest("TRASH", {{"DELETED", true}});
    addManifest("SIGNED", {{"STATUS", 7}});
    EXPECT_EQ(archive(), QStringList("Cargo Manifest: 3 moved to the archive"));
    QStringList left;
    for (const Row row : selectRows("M_CM"))
        left << row.text("UMR");
    EXPECT_EQ(left, QStringList({"CHANGED", "LOCKED", "NEW", "OPEN", "SENT", "SIGNED", "TRASH"}));
    EXPECT_EQ(countRows("M_CNTNR"), 14);
    EXPECT_EQ(countRows("M_CM_HISTORY"), 0);
    EXPECT_EQ(archived("M_CNTNR").size(), 6);
    EXPECT_EQ(archived("M_CM_HISTORY").size(), 1);
    EXPECT_EQ(archived("M_CM").first().text("ARCHIVED_DB"), "ARCHIVE");
    EXPECT_TRUE(common.IsUMRUsed("OLD1"));

    // An interrupted run has copied but not deleted.
    addManifest("OLD1", {{"VERSION", 2}});
    EXPECT_EQ(archive().size(), 1);
    EXPECT_EQ(archived("M_CM").size(), 3);
    EXPECT_EQ(archive(), QStringList());
}

TEST_F(ArchiveTest, OneFaultyMessageKeepsNoOtherBack)
{
    addManifest("A1");
    addManifest("A2");
    refuse("DELETE", "M_CNTNR");
    bool tried = false;
    EXPECT_FALSE(archiveNow([&](const QString &) { tried = true; }));
    EXPECT_FALSE(tried);
    EXPECT_EQ(countRows("M_CM"), 2);
    allow("M_CNTNR");
    EXPECT_EQ(archive().size(), 1);
    EXPECT_EQ(countRows("M_CM"), 0);
}

TEST_F(ArchiveTest, DetailsStayWhileACorrectionNeedsThem)
{
    const QDateTime old = CurrentDT().addDays(-365);
    insertData("M_DN", {{"RID", "R1"}, {"ICR", "1"}, {"DN_REFNO", "D1"}, {"RECEIVEDDT", old}});
    insertData("M_DN", {{"RID", "R1"}, {"ICR", "2"}, {"DN_REFNO", "D1"}, {"RECEIVEDDT", CurrentDT()}});
    insertData("M_DNDTL", {{"RID", "R1"}, {"DN_REFNO", "D1"}, {"SERIALNO", "1"}});
    insertData("M_ACK", {{"RID", "R1"}, {"ICR", "1"}, {"ACK_DATE", old}});
    insertData("M_CI", {{"SID", "S1"}, {"MODIFIEDDT", old}});
    insertData("DELTA_CM", {{"MSG_ID", "EMMT01"}, {"MODIFIEDDT", old}});
    EXPECT_EQ(archive().size(), 4);
    EXPECT_EQ(countRows("M_DN"), 1);
    EXPECT_EQ(countRows("M_DNDTL"), 1);
    EXPECT_EQ(archived("M_DNDTL").size(), 1);
    updateData("M_DNDTL", {{"OWNER", "Corrected"}}, {});
    EXPECT_EQ(restore("EMDN01", "M_DN"), QStringList()); // what it brings is older
    EXPECT_EQ(countRows("M_DN"), 2);
    EXPECT_EQ(selectRow("M_DNDTL", {}).text("OWNER"), "Corrected");
    deleteData("M_DN", {{"ICR", "1"}});
    EXPECT_EQ(countRows("M_ACK"), 0);
    EXPECT_EQ(countRows("M_CI"), 1); // the company's own data stays, and is copied once
    EXPECT_EQ(archive(), QStringList());
    EXPECT_EQ(restore("AK", "M_ACK"), QStringList());
    EXPECT_EQ(countRows("M_ACK"), 1);

    // A new message never gets the number of one that came back.
    const int id = archived("DELTA_CM").first().toInt("ID");
    EXPECT_EQ(restore("EMMT01", "DELTA_CM"), QStringList());
    EXPECT_GT(insertData("DELTA_CM", {{"MSG_ID", "EMMT01"}}).toInt(), id);
}

TEST_F(ArchiveTest, RestoringIsWholeOrNotAtAll)
{
    addManifest("A1");
    addManifest("A2");
    insertData("M_CNTNR", {{"UMR", "A1"}, {"CNTNR_NO", "C3"}});
    archive();
    const MessageKey live = addManifest("A1", {{"STATUS", 7}}); // in the outbox, and changed since
    common.InsertMsgFldr(common.InsertMsgLog("S1", "GOVERNMENT", "EMCM01", "A1", ""), "OUTBOX");
    refuse("INSERT", "M_CNTNR", "NEW.CNTNR_NO = 'C3'");
    EXPECT_EQ(restore("EMCM01", "M_CM").size(), 1);
    EXPECT_EQ(countRows("M_CNTNR", {{"UMR", "A1"}}), 2);
    EXPECT_EQ(countRows("M_CNTNR", {{"UMR", "A2"}}), 2); // is back
    EXPECT_FALSE(selectRow("M_CM", live.where()).toBool("TOTALLOCK"));
    EXPECT_EQ(countRows("MSG_FLDR"), 1);
    allow("M_CNTNR");
    common.SetLockUsr(live);
    EXPECT_EQ(restore("EMCM01", "M_CM").size(), 1);
    common.ClearLockUsr(live);
    EXPECT_EQ(restore("EMCM01", "M_CM"), QStringList());
    EXPECT_EQ(countRows("M_CNTNR", {{"UMR", "A1"}}), 3);
    const Row back = selectRow("M_CM", live.where());
    EXPECT_EQ(back.toInt("STATUS"), 3);
    EXPECT_EQ(back.text("MODIFIEDUID"), "U1");
    EXPECT_FALSE(back.toBool("TOTALLOCK"));
    EXPECT_EQ(countRows("MSG_FLDR"), 0);
    EXPECT_EQ(archived("M_CM").size(), 2);
}

TEST_F(ArchiveTest, TheWindowFindsAndRestores)
{
    addManifest("A1");
    addManifest("A2", {{"STATUS", 1}});
    addManifest("A3");
    addManifest("A4", {{"STATUS", 0x41}});
    for (const char *table : {"M_DN", "M_GQUERY"})
        insertRows(table, {"RID", "ICR", "UMR", "RECEIVEDDT"},
            {{"R", "1", "AB1", QDate(2020, 1, 1)}, {"R", "2", "ab1", QDate(2020, 1, 1)}, {"R", "3", "AB1X", QDate(2020, 1, 1)},
                {"R", "4", {}, QDate(2020, 1, 1)}});
    archive();
    TfrmVexo_Restore window(nullptr);
    auto *types = window.findChild<QListWidget *>("pgcResVEXO");
    auto *found = window.findChild<QTableView *>("wdbgrdRestoreVexo")->model();
    const auto find = [&](const char *type, const char *control, const QString &text) {
        types->setCurrentItem(types->findItems(common.GetMsgName(type), Qt::MatchExactly).value(0));
        auto *box = window.findChild<SearchBox *>();
        box->setText(control, text);
        emit box->asked();
        return found->rowCount();
    };
    EXPECT_EQ(types->count(), 12);
    EXPECT_EQ(find("EMDN01", "edtDNUMR", "AB1"), 2);
    EXPECT_EQ(find("EMDN01", "edtDNUMR", "AB1*"), 3);
    EXPECT_EQ(find("EMDN01", "edtDNUMR", "*"), 3);
    EXPECT_EQ(find("EMDN01", "edtDNUMR", ""), 4);
    EXPECT_EQ(find("EMQU01", "edtGQUMR", "*"), 4);
    EXPECT_EQ(find("AK", "edtAckUMR", ""), 0);

    auto *restore = window.findChild<QPushButton *>("btnRestore");
    EXPECT_EQ(find("EMCM01", "cmbxCMStatus", QString::number(0x200)), 0); // detained
    EXPECT_FALSE(restore->isEnabled());
    EXPECT_EQ(find("EMCM01", "cmbxCMStatus", QString::number(3)), 2);
    window.findChild<QPushButton *>("btnSelectAll")->click();
    const MessageAnswers answers {mrYes};
    refuse("INSERT", "M_CM", "NEW.UMR = 'A3'");
    restore->click();
    EXPECT_TRUE(answers.messages().last().startsWith("1 of 2 messages are back in their lists.\nNot restored: 1\n"));
    allow("M_CM");
    restore->click();
    EXPECT_EQ(answers.messages().last(), "2 of 2 messages are back in their lists.");
    EXPECT_EQ(countRows("M_CM", {{"STATUS", 3}}), 2);
    EXPECT_EQ(countRows("M_CM"), 2);
}

TEST_F(ArchiveTest, ACopyStartsAfresh)
{
    insertData("CMPY_C", {{"SID", "S1"}, {"BRNO", "12345678-001"}, {"BRANCHNO", "1"}});
    addManifest("A1", {{"STATUS", 15}, {"VERSION", 3}, {"DECLARE_DATE", CurrentDT()}});
    insertRows("M_TREE", {"UMR", "L0", "CAPTION"}, {{"A1", 2, "Master"}, {"A1", 8, "Reference Details"}});
    insertData("M_REF", {{"UMR", "A1"}, {"REF_NO", "Q1"}});
    const QString copy = DupManifest("S1", "A1");
    const Row manifest = selectRow("M_CM", {{"UMR", copy}});
    EXPECT_EQ(manifest.toInt("STATUS") * 10 + manifest.toInt("VERSION"), 11);
    EXPECT_EQ(manifest.text("DUP_UMR"), "A1");
    EXPECT_TRUE(manifest.isNull("DECLARE_DATE"));
    EXPECT_EQ(countRows("M_CNTNR", {{"UMR", copy}}), 2);
    EXPECT_EQ(countRows("M_TREE", {{"UMR", copy}}), 1);
    EXPECT_EQ(countRows("M_REF", {{"UMR", copy}}), 0);

    const MessageAnswers answers;
    refuse("INSERT", "M_CNTNR");
    EXPECT_EQ(DupManifest("S1", "A1"), "");
    EXPECT_EQ(DupManifest("s1", "A1"), "");
    EXPECT_EQ(answers.messages().size(), 2);
    EXPECT_EQ(countRows("M_CM"), 2);
    allow("M_CNTNR");
    EXPECT_EQ(duplicateManifests("S1", {"A1", "A9"}), QStringList()); // a colleague has deleted the second one
    EXPECT_TRUE(answers.messages().last().contains("A9"));
    EXPECT_NE(DupManifest("S1", "A1"), "");
}

TEST(Schedule, FindsTheNextRun)
{
    const auto after = [](const Schedule &schedule, const char *moment) {
        return schedule.after(QDateTime::fromString(moment, Qt::ISODate)).toString("yyyy-MM-dd HH:mm");
    };
    const QDateTime start(QDate(2026, 1, 1), QTime(22, 0)); // a Thursday
    EXPECT_EQ(after({Schedule::Weekly, 1, start}, "2025-06-01T00:00:00"), "2026-01-04 22:00");
    EXPECT_EQ(after({Schedule::Weekly, 1, start}, "2026-01-04T21:59:00"), "2026-01-04 22:00");
    EXPECT_EQ(after({Schedule::Weekly, 64, start}, "2026-01-03T22:00:00"), "2026-01-10 22:00");
    EXPECT_EQ(after({Schedule::Monthly, 31, start}, "2026-02-01T00:00:00"), "2026-02-28 22:00");
    EXPECT_EQ(after({Schedule::Monthly, 1, start}, "2026-02-28T22:00:00"), "2026-03-01 22:00");
}

}
