// Moving messages into the archive and back, and starting manifests as copies.

#include "commkit/CustDialogs.h"
#include "commkit/schedule.h"
#include "commkit/searchbox.h"
#include "platform/data/archive.h"
#include "platform/data/records.h"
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
    // This body runs before the members are destroyed, so the global pointer is cleared while
    // `common` still exists.
    ~ArchiveTest() override { aVexo_common = nullptr; }

    // Two containers each; old ones are a year past.
    MessageKey addManifest(const char *umr, const Fields &fields = {}, int days = 365)
    {
        insertData("M_CM",
            {{"UMR", umr}, {"SID", "S1"}, {"STATUS", 3}, {"CREATEDUID", "U1"}, {"SHIP_DATE", CurrentDT().addDays(-days)}});
        // The caller's fields come in an update, because a column such as STATUS would otherwise
        // stand twice in the INSERT. SID is repeated so that the update isn't empty when no fields
        // are given.
        updateData("M_CM", Fields {{"SID", "S1"}} + fields, {{"UMR", umr}});
        insertRows("M_CNTNR", {"UMR", "CNTNR_NO"}, {{umr, "C1"}, {umr, "C2"}});
        return {"EMCM01", {umr}};
    }
    // Returns one line for each type of which something moved, so an empty list means that nothing
    // was due.
    QStringList archive()
    {
        QStringList lines;
        EXPECT_TRUE(archiveNow([&](const QString &line) { lines << line; }));
        return lines;
    }
    static Rows archived(const QString &table)
    {
        // Looks unused, but has to live until the read is done, which takes its table from
        // ARCHIVE.
        const Archive archive;
        return Connection::instance().read("SELECT * FROM ARCHIVE." + table, {}, {table});
    }
    // Restores everything the archive holds of a type and returns what failed; an empty list is
    // success.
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
    // The first three are to go; each of the others has one thing that keeps it, named by its UMR.
    addManifest("OLD1", {{"VERSION", 2}});
    addManifest("OLD2");
    common.recordTransmission(addManifest("ANSWERED"));
    addManifest("SENT", {{"STATUS", 15}});
    // SHIP_DATE is a year past here, but the change 100 days ago counts as well and keeps it.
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
    // Seven manifests stayed and three went, with two containers each: 14 here and 6 in the
    // archive.
    EXPECT_EQ(countRows("M_CNTNR"), 14);
    EXPECT_EQ(countRows("M_CM_HISTORY"), 0);
    EXPECT_EQ(archived("M_CNTNR").size(), 6);
    EXPECT_EQ(archived("M_CM_HISTORY").size(), 1);
    EXPECT_EQ(archived("M_CM").first().text("ARCHIVED_DB"), "ARCHIVE");
    // A number stays taken while its manifest is in the archive, or a new one could clash with it
    // on its return.
    EXPECT_TRUE(common.IsUMRUsed("OLD1"));

    // An interrupted run has copied but not deleted.
    addManifest("OLD1", {{"VERSION", 2}});
    EXPECT_EQ(archive().size(), 1);
    // The copy in the archive is replaced, not doubled: still three manifests, and the next run
    // finds nothing to do.
    EXPECT_EQ(archived("M_CM").size(), 3);
    EXPECT_EQ(archive(), QStringList());
}

TEST_F(ArchiveTest, OneFaultyMessageKeepsNoOtherBack)
{
    addManifest("A1");
    addManifest("A2");
    // Hits the step after copying, when the details are deleted. Each move must then be undone as
    // a whole, so both manifests stay in M_CM and no line is reported.
    refuse("DELETE", "M_CNTNR");
    bool tried = false;
    EXPECT_FALSE(archiveNow([&](const QString &) { tried = true; }));
    EXPECT_FALSE(tried);
    EXPECT_EQ(countRows("M_CM"), 2);
    allow("M_CNTNR");
    EXPECT_EQ(archive().size(), 1);
    EXPECT_EQ(countRows("M_CM"), 0);
}

TEST_F(ArchiveTest, WhatIsChangedDuringTheRunStays)
{
    for (const char *umr : {"A1", "A2"})
        addManifest(umr);
    ArchiveRun run(1);
    EXPECT_TRUE(run.next());
    // The first step has moved one manifest, so this reaches only the other. It was due when the
    // run began, but must be judged again before it moves.
    updateData("M_CM", {{"MODIFIEDDT", CurrentDT()}}, {});
    while (run.next()) { }
    EXPECT_EQ(countRows("M_CM"), 1);
}

TEST_F(ArchiveTest, DetailsStayWhileACorrectionNeedsThem)
{
    const QDateTime old = CurrentDT().addDays(-365);
    insertData("M_GQUERY", {{"RID", "R1"}, {"ICR", "1"}, {"QUERY_REF_NO", "D1"}, {"STATUS", esReplied}, {"RECEIVEDDT", old}});
    // The same query, received again with a new ICR. The remarks below carry no ICR, so both
    // receipts share them.
    insertData("M_GQUERY", {{"RID", "R1"}, {"ICR", "2"}, {"QUERY_REF_NO", "D1"}, {"RECEIVEDDT", CurrentDT()}});
    insertRows("M_GQRMKS", {"RID", "QUERY_REF_NO", "QUERY_ITEMNO"}, {{"R1", "D1", "1"}, {"R1", "D1", "2"}});
    insertData("M_ACK", {{"RID", "R1"}, {"ICR", "1"}, {"ACK_DATE", old}});
    insertData("M_CI", {{"SID", "S1"}, {"MODIFIEDDT", old}});
    insertData("M_AGENT", {{"SID", "S1"}, {"AGENT_ITEM", 1}});
    insertData("DELTA_CM", {{"MSG_ID", "EMMT01"}, {"MODIFIEDDT", old}});
    // One line each for the query, the acknowledgement, the company information and the empty
    // container message.
    EXPECT_EQ(archive().size(), 4);
    EXPECT_EQ(countRows("M_GQUERY"), 1);
    // The recent receipt still needs the remarks, so they are copied to the archive but not
    // deleted here.
    EXPECT_EQ(countRows("M_GQRMKS"), 2);
    EXPECT_EQ(archived("M_GQRMKS").size(), 2);
    updateData("M_GQRMKS", {{"REMARKS", "Corrected"}}, {});
    EXPECT_EQ(restore("EMQU01", "M_GQUERY"), QStringList()); // what it brings is older
    EXPECT_EQ(countRows("M_GQUERY"), 2);
    EXPECT_EQ(countRows("M_GQRMKS", {{"REMARKS", "Corrected"}}), 2);
    deleteData("M_GQUERY", {{"ICR", "1"}});
    EXPECT_EQ(countRows("M_ACK"), 0);
    EXPECT_EQ(countRows("M_CI"), 1); // the company's own data stays, and is copied once
    EXPECT_EQ(archive(), QStringList());
    // Unlike the remarks of a query, the agents aren't merged: restoring replaces them, so item 2
    // gives way to item 1.
    updateData("M_AGENT", {{"AGENT_ITEM", 2}}, {});
    EXPECT_EQ(restore("EMCI01", "M_CI"), QStringList()); // whole, as it was
    EXPECT_EQ(selectRows("M_AGENT").values("AGENT_ITEM"), QVariantList({1}));
    EXPECT_EQ(restore("AK", "M_ACK"), QStringList());
    EXPECT_EQ(countRows("M_ACK"), 1);

    // A new message never gets the number of one that came back.
    const int id = archived("DELTA_CM").first().toInt("ID");
    EXPECT_EQ(restore("EMMT01", "DELTA_CM"), QStringList());
    // The table was emptied by archiving, so counting on from the highest number present could
    // have given out the old one again.
    EXPECT_GT(insertData("DELTA_CM", {{"MSG_ID", "EMMT01"}}).toInt(), id);
}

// Customs have corrected a message since it was archived: what the correction doesn't name stays as it was.
TEST_F(ArchiveTest, ACorrectionReplacesTheDetailsThatItNames)
{
    // `first` arrives a year ago, `corrected` today, and `both` must be left. In the first case
    // item 1 turns from Boxes? into Crates?, and item 2, which the correction doesn't name, stays.
    // "-" stands for a column without a value: W3 has no container number that a correction could
    // name, so it stays.
    const struct
    {
        const char *type, *header, *reference, *detail;
        QStringList columns, first, corrected, both;
    } cases[] {
        {"EMQU01", "M_GQUERY", "QUERY_REF_NO Q1\n STATUS 4096", "M_GQRMKS", {"QUERY_ITEMNO", "REMARKS"}, {"1 Boxes?", "2 Whose?"},
            {"1 Crates?"}, {"1 Crates?", "2 Whose?"}},
        {"EMDN01", "M_DN", "DN_REFNO D1", "M_DNDTL", {"SERIALNO", "OWNER"}, {"1 ANN", "2 BOB"}, {"2 EVE"}, {"1 ANN", "2 EVE"}},
        {"EMRV01", "M_RV", "DN_REFNO D2\n SERIAL_NO V1", "M_RVEQPT", {"CONTAINER_NO", "WAGON_NO"}, {"C1 W1", "C2 W2", "- W3"},
            {"C2 W4"}, {"- W3", "C1 W1", "C2 W4"}},
    };
    for (const auto &one : cases) {
        SCOPED_TRACE(one.type);
        // Writes a message in the text form of writeRecords(): the table at the margin, its fields
        // and the detail tables one blank in, the fields of a detail two.
        const auto receive = [&](int number, int daysAgo, const QStringList &details) {
            QString text = QStringLiteral("%1\n RID R1\n ICR %2\n RECEIVEDDT today-%3\n %4\n")
                               .arg(one.header, QString::number(number), QString::number(daysAgo), one.reference);
            for (const QString &detail : details) {
                text += QStringLiteral(" %1\n").arg(one.detail);
                // Takes the i-th word for the i-th column, so a value can't contain a blank. A "-"
                // is left out and its column stays null.
                for (int i = 0; i < one.columns.size(); ++i)
                    if (const QString value = detail.section(' ', i, i); value != "-")
                        text += "  " + one.columns.at(i) + " " + value + "\n";
            }
            writeRecords(text);
        };
        const auto listed = [&](const Rows &rows) {
            QStringList details;
            for (const Row row : rows)
                details << (row.isNull(one.columns[0]) ? "-" : row.text(one.columns[0])) + " " + row.text(one.columns[1]);
            // Sorted, so that the order in which the database returns the details doesn't matter.
            details.sort();
            return details;
        };
        receive(1, 365, one.first);
        EXPECT_EQ(archive().size(), 1);
        receive(2, 0, one.corrected);
        // The older message comes back under a newer correction, so where both have a detail the
        // one already here must win.
        EXPECT_EQ(restore(one.type, one.header), QStringList());
        EXPECT_EQ(listed(selectRows(one.detail)), one.both);

        for (const char *table : {one.header, one.detail})
            deleteData(table, {});
        // Now the other way round: the correction itself is archived, onto the first message that
        // the archive still holds. This time the newer details come from here and replace those in
        // the archive.
        receive(3, 365, one.corrected);
        EXPECT_EQ(archive().size(), 1);
        EXPECT_EQ(listed(archived(one.detail)), one.both);
        EXPECT_EQ(countRows(one.detail), 0);
    }
}

TEST_F(ArchiveTest, RestoringIsWholeOrNotAtAll)
{
    const MessageKey first = addManifest("A1");
    addManifest("A2");
    insertData("M_CNTNR", {{"UMR", "A1"}, {"CNTNR_NO", "C3"}});
    archive();
    const auto restoreAll = [] { return restore("EMCM01", "M_CM"); };
    // Only A1 has a C3, so A1 fails and A2 must come back all the same.
    refuse("INSERT", "M_CNTNR", "NEW.CNTNR_NO = 'C3'");
    EXPECT_EQ(restoreAll().size(), 1);
    // One manifest and two containers, 1 * 10 + 2. Of A1 not even the header may be left.
    EXPECT_EQ(countRows("M_CM") * 10 + countRows("M_CNTNR"), 12); // A2 alone
    allow("M_CNTNR");
    EXPECT_EQ(restoreAll(), QStringList());
    // A1 now has C2 and C3. The next attempt fails while replacing them, and afterwards these two
    // must still be there.
    deleteData("M_CNTNR", {{"UMR", "A1"}, {"CNTNR_NO", "C1"}});
    refuse("INSERT", "M_CNTNR", "NEW.CNTNR_NO = 'C3'");
    EXPECT_EQ(restoreAll().size(), 1);
    EXPECT_EQ(countRows("M_CNTNR", {{"UMR", "A1"}}), 2);
    // Nor may the failed attempt leave the manifest locked.
    EXPECT_FALSE(first.header().toBool("TOTALLOCK"));
    allow("M_CNTNR");
    // While a user has A1 open it can't be replaced; A2 isn't affected, hence a single failure.
    common.SetLockUsr(first);
    EXPECT_EQ(restoreAll().size(), 1);
    common.ClearLockUsr(first);
    EXPECT_EQ(restoreAll(), QStringList());
    EXPECT_EQ(countRows("M_CNTNR", {{"UMR", "A1"}}), 3);
    const Row back = first.header();
    EXPECT_EQ(back.toInt("STATUS"), 3);
    EXPECT_EQ(back.text("MODIFIEDUID"), "U1");
    EXPECT_FALSE(back.toBool("TOTALLOCK"));
    // Restoring copies: the archive keeps both, which is why it can be repeated.
    EXPECT_EQ(archived("M_CM").size(), 2);
}

// Edited, signed, sent or answered: it would be lost, and customs would get the message again.
TEST_F(ArchiveTest, WhatWasDoneSinceItCameBackStays)
{
    const QString old = "today-365", received = "\n RID S1\n ICR 1\n RECEIVEDDT " + old;
    // Each case is a message old and settled enough to be archived, and a change that stands for
    // work done on it after its return.
    const struct
    {
        const char *type, *table;
        QString message;
        Fields change;
    } cases[] {
        {"EMCM01", "M_CM", "UMR A1\n SID S1\n STATUS 3\n SHIP_DATE " + old, {{"STATUS", 7}}},
        {"EMMT01", "DELTA_CM", "MSG_ID EMMT01\n SID S1\n MODIFIEDDT " + old, {{"MODIFIEDDT", CurrentDT()}}},
        {"EMCI01", "M_CI", "SID S1\n MODIFIEDDT " + old, {{"MODIFIEDDT", CurrentDT()}}},
        {"EMQR01", "M_QR", "SID S1\n REF_NO 1\n MODIFIEDDT " + old, {{"STATUS", 15}}},
        {"EMQU01", "M_GQUERY", "QUERY_REF_NO Q1\n STATUS 4096" + received, {{"RESP_UID", "U2"}}},
        {"EMDN01", "M_DN", "DN_REFNO D1" + received, {{"ACKSENT", "77"}}},
        {"EMMD01", "M_MD", "DEMAND_NO 1" + received, {{"STATUS", esReplied}}},
    };
    for (const auto &one : cases) {
        SCOPED_TRACE(one.type);
        writeRecords(QString(one.table) + "\n " + one.message + "\n");
        EXPECT_EQ(archive().size(), 1);
        // Twice, because restoring over an unchanged message is allowed; only the change below
        // makes the difference.
        for (int times = 0; times < 2; ++times)
            EXPECT_EQ(restore(one.type, one.table), QStringList());
        updateData(one.table, one.change, {});
        const QStringList failures = restore(one.type, one.table);
        ASSERT_EQ(failures.size(), 1);
        EXPECT_TRUE(failures.first().endsWith("It has changed since it came back, so it stays as it is."));
        // The changed value is still there, so the refused restoration has written nothing.
        EXPECT_EQ(countRows(one.table, Where().is(one.change.first().first, one.change.first().second)), 1);
    }
    EXPECT_EQ(updateData("M_CM", {{"DELETED", true}}, {}), 1);
    // The trash is given as a reason of its own, so that the user knows where to find the
    // manifest.
    EXPECT_TRUE(restore("EMCM01", "M_CM").value(0).contains("trash"));
    EXPECT_EQ(countRows("M_CM", {{"DELETED", 1}}), 1);

    // Undoes the earlier changes, so that the entry in the outbox is the one thing left that can
    // prevent restoring.
    updateData("M_CM", {{"DELETED", false}, {"STATUS", 3}}, {}); // as it came back, but for the outbox
    common.InsertMsgFldr(common.InsertMsgLog("S1", "GOVERNMENT", "EMCM01", "A1", ""), "OUTBOX");
    EXPECT_TRUE(restore("EMCM01", "M_CM").value(0).contains("outbox"));
    EXPECT_EQ(countRows("MSG_FLDR"), 1);
}

TEST_F(ArchiveTest, WhatCameBackStaysForAsLongAsWhatIsNew)
{
    const QDateTime old = CurrentDT().addDays(-365);
    addManifest("A1");
    insertData("M_GQUERY", {{"RID", "R"}, {"ICR", "1"}, {"STATUS", esReplied}, {"RECEIVEDDT", old}});
    EXPECT_EQ(archive().size(), 2);
    EXPECT_EQ(restore("EMCM01", "M_CM") + restore("EMQU01", "M_GQUERY"), QStringList());
    addManifest("A2");
    // A1 is as old as A2, but came back just now, so A2 moves alone.
    EXPECT_EQ(archive(), QStringList("Cargo Manifest: 1 moved to the archive"));
    EXPECT_EQ(countRows("M_CM", {{"UMR", "A1"}}) + countRows("M_GQUERY"), 2);
    // Once the return itself lies a year back, it no longer protects them.
    for (const char *table : {"M_CM", "M_GQUERY"})
        updateData(table, {{"RESTOREDDT", old}}, {});
    EXPECT_EQ(archive().size(), 2);
}

TEST_F(ArchiveTest, WhatWaitsForOurReplyStaysUntilItsLastDay)
{
    const QDate today = CurrentDT().date();
    // The same four cases for both tables, which differ in the column of the last day. Due today
    // still waits, due yesterday doesn't; a message without a date waits until it is replied to.
    for (const auto &[table, due] : {std::pair("M_GQUERY", "DUE_DATE"), {"M_OMA", "REPLY_DATE"}})
        insertRows(table, {"RID", "ICR", "RECEIVEDDT", "STATUS", due},
            {{"R", "open", today.addDays(-365), 0, today}, {"R", "replied", today.addDays(-365), esReplied, today},
                {"R", "late", today.addDays(-365), 0, today.addDays(-1)}, {"R", "undated", today.addDays(-365), 0, {}}});
    // "first" has neither a reply nor a last day, like "undated", but goes because the later
    // receipt of the same query, Q1, was replied to.
    insertRows("M_GQUERY", {"RID", "ICR", "QUERY_REF_NO", "STATUS", "RECEIVEDDT"},
        {{"R", "first", "Q1", 0, today.addDays(-365)}, {"R", "second", "Q1", esReplied, today.addDays(-364)}});
    EXPECT_EQ(archive().size(), 2);
    for (const char *table : {"M_GQUERY", "M_OMA"})
        EXPECT_EQ(selectRows(table).values("ICR"), QVariantList({"open", "undated"})) << table;
}

// Whether cargo is detained follows from all of them.
TEST_F(ArchiveTest, ANoticeAndItsVouchersGoAndComeTogether)
{
    // Drops the lowest byte and leaves the flags above it, among them detained and released.
    const auto status = [] { return selectRow("M_CM", {}).toInt("STATUS") & ~0xFF; };
    // Shipped today, so that the manifest itself stays while its notice and vouchers go.
    addManifest("A1", {{"STATUS", esReleased}}, 0);
    const Fields notice {{"RID", "S1"}, {"DN_REFNO", "D1"}, {"UMR", "A1"}, {"RECEIVEDDT", CurrentDT().addDays(-365)}};
    insertData("M_DN", notice + Fields {{"ICR", "1"}});
    insertData("M_RV", notice + Fields {{"ICR", "2"}, {"SERIAL_NO", "1"}, {"RELEASE_TYPE", "T"}});
    insertData("M_RV", notice + Fields {{"ICR", "3"}, {"SERIAL_NO", "2"}, {"RELEASE_TYPE", "P"}});
    // One recent voucher holds back the old notice and the other voucher too.
    updateData("M_RV", {{"RECEIVEDDT", CurrentDT()}}, {{"ICR", "3"}});
    EXPECT_EQ(archive(), QStringList());
    updateData("M_RV", notice, {});
    EXPECT_EQ(archive().size(), 2);
    // With no notice left to judge by, the status must not be worked out anew; the manifest stays
    // released.
    EXPECT_EQ(status(), esReleased);
    // Only the notice is asked for, and both vouchers come with it. Without them the cargo would
    // seem to be detained again.
    EXPECT_EQ(restore("EMDN01", "M_DN"), QStringList());
    EXPECT_EQ(countRows("M_RV"), 2);
    EXPECT_EQ(status(), esReleased);
    EXPECT_EQ(archive(), QStringList());
}

TEST_F(ArchiveTest, AManifestComesBackWithWhatCustomsWantOfIt)
{
    addManifest("A1", {{"STATUS", 0xC1}}); // acknowledged
    archive();
    // Arrives while the manifest is in the archive, so its status couldn't be changed then and has
    // to be brought up to date on the way back.
    insertData("M_GQUERY", {{"RID", "S1"}, {"ICR", "1"}, {"QUERY_REF_NO", "Q1"}, {"UMR", "A1"}, {"RECEIVEDDT", CurrentDT()}});
    EXPECT_EQ(restore("EMCM01", "M_CM"), QStringList());
    EXPECT_EQ(selectRow("M_CM", {}).toInt("STATUS"), esQueried);
}

TEST_F(ArchiveTest, TheJobRunsOnceWhenItIsDue)
{
    addManifest("A1");
    archiveIfDue();
    EXPECT_EQ(countRows("M_CM"), 1); // without a schedule
    // A start 30 days ago without a run since makes the job due at once.
    insertData("SCHEDULED_JOB",
        {{"NAME", archiveJob}, {"FREQ_TYPE", 8}, {"FREQ_INTERVAL", 1}, {"START_DATE", CurrentDT().addDays(-30)}});
    archiveIfDue();
    EXPECT_EQ(countRows("M_CM"), 0);
    addManifest("A2");
    // A2 is as old as A1 was, so it is the schedule that keeps it: the run just made counts as the
    // one that was due.
    archiveIfDue();
    EXPECT_EQ(countRows("M_CM"), 1);
}

TEST_F(ArchiveTest, AWrongClockArchivesNothingOnAServer)
{
    // SQLite has no clock of its own that could differ from the program's.
    if (!db.isServer())
        return;
    addManifest("A1");
    // Puts the server's local time three days off. With a clock in doubt, ages can't be relied on,
    // so the run has to stop before it moves A1.
    db.run("SET TIME ZONE INTERVAL '-72:00' HOUR TO MINUTE");
    EXPECT_THROW(archive(), Error);
    db.run("SET TIME ZONE DEFAULT");
    EXPECT_EQ(archive().size(), 1);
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
    // Queries without a reply and a last day would wait for one and never reach the archive.
    updateData("M_GQUERY", {{"STATUS", esReplied}}, {});
    archive();
    TfrmVexo_Restore window(nullptr);
    auto *types = window.findChild<QListWidget *>("pgcResVEXO");
    auto *found = window.findChild<QTableView *>("wdbgrdRestoreVexo")->model();
    // Chooses a type, fills one field, asks as the user would, and returns the number of rows
    // found.
    const auto find = [&](const char *type, const char *control, const QString &text) {
        types->setCurrentItem(types->findItems(common.GetMsgName(type), Qt::MatchExactly).value(0));
        auto *box = window.findChild<SearchBox *>();
        box->setText(control, text);
        emit box->asked();
        return found->rowCount();
    };
    EXPECT_EQ(types->count(), 12);
    // AB1 also finds ab1, as case doesn't count, and AB1* adds AB1X. A lone * leaves out the
    // notice without a UMR, while an empty field asks for nothing and finds all four.
    EXPECT_EQ(find("EMDN01", "edtDNUMR", "AB1"), 2);
    EXPECT_EQ(find("EMDN01", "edtDNUMR", "AB1*"), 3);
    EXPECT_EQ(find("EMDN01", "edtDNUMR", "*"), 3);
    EXPECT_EQ(find("EMDN01", "edtDNUMR", ""), 4);
    // For queries, * finds the one without a UMR as well.
    EXPECT_EQ(find("EMQU01", "edtGQUMR", "*"), 4);
    EXPECT_EQ(find("AK", "edtAckUMR", ""), 0);

    auto *restore = window.findChild<QPushButton *>("btnRestore");
    EXPECT_EQ(find("EMCM01", "cmbxCMStatus", QString::number(0x200)), 0); // detained
    EXPECT_FALSE(restore->isEnabled());
    // Finds A1 and A3. A2 with status 1 and A4 with 0x41 are other states, although they share the
    // lowest bit.
    EXPECT_EQ(find("EMCM01", "cmbxCMStatus", QString::number(3)), 2);
    window.findChild<QPushButton *>("btnSelectAll")->click();
    const MessageAnswers answers {mrYes};
    refuse("INSERT", "M_CM", "NEW.UMR = 'A3'");
    restore->click();
    EXPECT_TRUE(answers.messages().last().startsWith("1 of 2 messages are back in their lists.\nNot restored: 1\n"));
    allow("M_CM");
    // Clicked again without a new search, so the selection must outlast a partial failure. A1,
    // which is back already, is restored once more and counts again.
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
    // Status 1 and version 1, as 1 * 10 + 1, instead of the 15 and 3 of the original.
    EXPECT_EQ(manifest.toInt("STATUS") * 10 + manifest.toInt("VERSION"), 11);
    EXPECT_EQ(manifest.text("DUP_UMR"), "A1");
    EXPECT_TRUE(manifest.isNull("DECLARE_DATE"));
    EXPECT_EQ(countRows("M_CNTNR", {{"UMR", copy}}), 2);
    // Of the tree, "Reference Details" is left out together with the M_REF rows it leads to, which
    // belong to the original's dealings with customs.
    EXPECT_EQ(countRows("M_TREE", {{"UMR", copy}}), 1);
    EXPECT_EQ(countRows("M_REF", {{"UMR", copy}}), 0);

    const MessageAnswers answers;
    // The copy fails at its containers, so the header written before must go too: the count below
    // finds just the original and the first copy.
    refuse("INSERT", "M_CNTNR");
    EXPECT_EQ(DupManifest("S1", "A1"), "");
    EXPECT_EQ(DupManifest("s1", "A1"), "");
    EXPECT_EQ(answers.messages().size(), 2);
    EXPECT_EQ(countRows("M_CM"), 2);
    allow("M_CNTNR");
    // A1 alone could be copied, but with A9 gone no new number is returned.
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
    // The days of the week are bits, with 1 for Sunday and 64 for Saturday. From a moment before
    // the start, the search begins at the start: the first Sunday from 1 January 2026 on is the
    // 4th.
    EXPECT_EQ(after({Schedule::Weekly, 1, start}, "2025-06-01T00:00:00"), "2026-01-04 22:00");
    EXPECT_EQ(after({Schedule::Weekly, 1, start}, "2026-01-04T21:59:00"), "2026-01-04 22:00");
    // The next run is later than the given moment, not equal to it: from Saturday the 3rd at 22:00
    // it is the 10th.
    EXPECT_EQ(after({Schedule::Weekly, 64, start}, "2026-01-03T22:00:00"), "2026-01-10 22:00");
    // A month without a 31st runs on its last day instead of being left out.
    EXPECT_EQ(after({Schedule::Monthly, 31, start}, "2026-02-01T00:00:00"), "2026-02-28 22:00");
    EXPECT_EQ(after({Schedule::Monthly, 1, start}, "2026-02-28T22:00:00"), "2026-03-01 22:00");
}

}
