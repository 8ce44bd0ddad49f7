#include "commkit/CustDialogs.h"
#include "commkit/offered.h"
#include "host/datamanager.h"
#include "tests/vexo/explorer.h"
#include "vexo/entry/messagegrid.h"
#include "vexo/entry/summary.h"
#include "vexo/entry/vexo_openform.h"
#include "vexo/entry/vexo_searchform.h"
#include "vexo/window/msgopen.h"
#include "vexo/window/newmessage.h"
#include "vexo_comm/outline.h"

#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTimer>

namespace {

TEST_F(ExplorerTest, NewManifestsTakeTheNextReferences)
{
    insertData("CMPY_C", {{"SID", "BRNO"}, {"BRNO", "12345678-001"}, {"BRANCHNO", "1"}, {"CITY", "Port City"}});
    // 1679615 is 36^4 - 1, which is ZZZZ in base 36 and the last number of four places. The next
    // one starts again at 0001, not 0000, so the counter then stands at 2.
    insertData("CMPY_VEXO", {{"SID", "BRNO"}, {"UMR_SEQ", 1679615}});
    const Fields choices {{"STATEMENT", "1"}, {"TXPRT_MODE", "1"}, {"IO_BOUND", "I"}};
    const auto reference = [](const QString &body) {
        // The last digit of the year comes first and a check character last: in 2031 the text is
        // 1M07CLZI1ZZZZ and one more character. 7CLZI is 12345678, the first part of BRNO, in base
        // 36.
        const QString umr = QString::number(QDate::currentDate().year()).right(1) + body;
        return umr + Modulus36(umr);
    };
    EXPECT_EQ(createMessage("EMCM01", "BRNO", choices).text(), reference("M07CLZI1ZZZZ"));
    const MessageKey second = createMessage("EMCM01", "BRNO", choices);
    EXPECT_EQ(second.text(), reference("M07CLZI10001"));
    EXPECT_EQ(selectRow("CMPY_VEXO", {}).toInt("UMR_SEQ"), 2);

    const Row header = selectRow("M_CM", second.where());
    const QHash<QString, QString> expected {{"VERSION", "1"}, {"SEQUENCE", "0"}, {"STATUS", "1"}, {"MSG_FUNC", "9"},
        {"APP_TYPE", "785"}, {"MASTER_SEQ", "1"}, {"CR_ADDR4", "Port City"}, {"IO_BOUND", "I"}, {"DELETED", "False"}};
    for (auto one = expected.begin(); one != expected.end(); ++one)
        EXPECT_EQ(header.text(one.key()), one.value()) << qPrintable(one.key());

    // A refusal for lack of rights comes without a change to the counter, so no reference is lost.
    data.rights = [](const QString &, Right) { return false; };
    EXPECT_THROW(createMessage("EMCM01", "BRNO", choices), Error);
    EXPECT_EQ(selectRow("CMPY_VEXO", {}).toInt("UMR_SEQ"), 2);
}

TEST_F(ExplorerTest, OutlinesLeaveOutWhatTheMessageCannotHave)
{
    insertData("CMPY_C", {{"SID", "BRNO"}, {"BRNO", "12345678-001"}, {"BRANCHNO", "1"}});
    // Nine sections are on offer; type and choices decide which are copied. The manifest drops 8,
    // the EMMT01 message of mode 2 keeps 1, 2, 6 and 7.
    for (int section = 1; section <= 9; ++section)
        insertData("TREE_SETUP", {{"L0", section}, {"CAPTION", QString::number(section)}});
    const auto sections = [](const char *table) {
        QString list;
        for (const Row row : selectRows(table))
            list += row.text("L0");
        return list;
    };
    createMessage("EMCM01", "BRNO", {});
    EXPECT_EQ(sections("M_TREE"), "12345679");
    createMessage("EMMT01", "BRNO", {{"TXPRT_MODE", "2"}});
    EXPECT_EQ(sections("DELTA_TREE"), "1267");
}

TEST_F(ExplorerTest, OtherModulesAskByCommand)
{
    for (const char *company : {"ACME", "BOLT", "BOLT2", "CORA"})
        insertData("CMPY_VEXO", {{"SID", company}});
    // Names are compared whole and without regard to case: bolt removes BOLT but not BOLT2. The
    // comma at the end names no further company.
    callService("VEXO", {"DELETE_CMPY", "ACME,bolt,"});
    EXPECT_EQ(selectRows("CMPY_VEXO").values("SID"), QVariantList({"BOLT2", "CORA"}));
    bool restores = false;
    callService("VEXO", {"NEED_RESTORE", QVariant::fromValue(&restores)});
    EXPECT_TRUE(restores);
}

TEST_F(ExplorerTest, TheCarrierInformationThatACompanyHasIsShownInItsList)
{
    insertData("CMPY_C", {{"SID", "S"}, {"NAME", "One Ltd"}});
    insertData("M_CI", {{"SID", "S"}});
    TfrmOpenVexoMsg explorer;
    // Asks for a new EMCI01 while S already has one: the list must move to that one, and only
    // mrYes opens its window. Windows are closed at the end, so that the next run finds none left
    // over.
    const auto start = [&explorer](int answer) {
        const MessageAnswers answers {answer};
        QTimer::singleShot(0, [] { static_cast<QDialog *>(QApplication::activeModalWidget())->accept(); });
        explorer.newMessage("EMCI01");
        EXPECT_EQ(explorer.selected(), QList({MessageKey {"EMCI01", {"S"}}}));
        EXPECT_EQ(openWindow("EMCI01") != nullptr, answer == mrYes);
        closeMessageWindows();
    };
    for (const int answer : {mrYes, mrNo}) {
        explorer.showMessages("EMCM01");
        start(answer);
    }
    // An open search that has asked for nothing may stay. Once T has been asked for, S would be
    // missing from the list, so newMessage() has to end the search.
    explorer.find();
    start(mrNo);
    EXPECT_TRUE(dckfrmSearch);
    dckfrmSearch->setText("edtCISID", "T");
    emit dckfrmSearch->asked();
    start(mrNo);
    EXPECT_FALSE(dckfrmSearch); // it would hide what was asked for
}

TEST_F(ExplorerTest, CommandsFollowTheSelection)
{
    struct Case
    {
        const char *type;
        QList<int> statuses;
        const char *users, *commands, *whyNotSign = "";
    };
    // Status 1 takes Sign away. Status 15 leaves a manifest only Print and Find, but an EMQR01
    // keeps Open and Delete. Other users in the message leave Open and Print. A second selected
    // row takes Open away, and for manifests Print as well.
    for (const Case &one : {
             Case {"EMCM01", {3}, "", "OPEN;PRINT;SIGN;DELETE;FIND;"},
             Case {"EMCM01", {1}, "", "OPEN;PRINT;DELETE;FIND;", "isn't validated"},
             Case {"EMCM01", {15}, "", "PRINT;FIND;", "sent already"},
             Case {"EMQR01", {15}, "", "OPEN;PRINT;DELETE;FIND;"},
             Case {"EMCM01", {3}, "U2;U3;", "OPEN;PRINT;FIND;", "while it is in use by U2, U3"},
             Case {"EMCM01", {3, 3}, "", "SIGN;DELETE;FIND;"},
             Case {"EMQU01", {1, 1}, "", "PRINT;DELETE;FIND;", "nothing to sign"},
             Case {"EMCM01", {}, "", ""},
         }) {
        const MessageType &type = messageType(one.type);
        const Table &table = Catalogue::instance().table(type.table);
        QList<QVariantList> values;
        for (const int status : one.statuses) {
            values << QVariantList(table.columns.size());
            values.last()[table.indexOf("STATUS")] = status;
            if (type.outgoing)
                values.last()[table.indexOf("LOCK_USR")] = one.users;
        }
        const Rows rows(table, values);
        QList<Row> selected;
        for (const Row row : rows)
            selected << row;
        Reasons reasons;
        EXPECT_EQ(ExplorerBtnToString(commandsFor(type, selected, reasons)), one.commands) << one.type;
        EXPECT_TRUE(reasons[Command::Sign].contains(one.whyNotSign)) << qPrintable(reasons[Command::Sign]);
    }
}

TEST_F(ExplorerTest, ManifestsTravelAsFilesWhenNothingStandsInTheWay)
{
    // Export looks at 0x02 and the higher bits, loading at 0x04: 0x01 lacks 0x02 and can't leave,
    // whereas 0xC1 lacks it too and can. Use by others and deletion stand in the way of both.
    const struct
    {
        MessageState state;
        const char *whyNotExport, *whyNotLoad; // nothing: allowed
    } cases[] {
        {{.status = 0x01}, "MSG_INCOMPLETE2", ""}, {{.status = 0x03}, "", ""},
        {{.inUse = true, .status = 0x03}, "MSG_LOCKED2", "MSG_LOCKED3"},
        {{.deleted = true, .status = 0x03}, "MSG_DELETED3", "MSG_DELETED3"},
        {{.status = 0x07}, "", "MSG_LOAD_SIGNED"}, // what was signed must not change
        {{.status = 0xC1}, "", ""}, // acknowledged
    };
    for (const auto &[state, whyNotExport, whyNotLoad] : cases) {
        for (const auto &[act, expected] : {std::pair {Act::Export, whyNotExport}, {Act::Load, whyNotLoad}}) {
            const Refusal *reason = refusal(act, messageType("EMCM01"), state);
            EXPECT_STREQ(reason ? reason->key : "", expected) << state.status;
        }
    }
}

TEST_F(ExplorerTest, RightsAreReadOnceForAClickAndAnewForTheNext)
{
    HostData users;
    Host::instance().data = &users;
    sLoginID = "U1";
    insertData("USR_RIGHT", {{"UID", "U1"}, {"SID", "SID1"}, {"SRVC_ID", "VEXO"}, {"ACCESSRIGHT", "111"}});
    QList<QVariantList> rows;
    for (int i = 0; i < 300; ++i)
        rows << QVariantList {QString::number(i), QString("SID%1").arg(i % 2), 3};
    insertRows("M_CM", {"UMR", "SID", "STATUS"}, rows);
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMCM01");
    const auto click = [&] { // returns what it has asked the database
        const int before = db.statements();
        // Each click gets a run of the event loop to itself, since rights that were read may serve
        // for one click only. The timer is queued before exec(), and exit() ends the loop once the
        // selection is made.
        QTimer::singleShot(0, [&] {
            explorer.SelectAllRecord();
            qApp->exit();
        });
        qApp->exec();
        return db.statements() - before;
    };
    // One statement for 300 rows of two companies, not one for each row or company.
    EXPECT_EQ(click(), 1);
    EXPECT_EQ(explorer.selected().size(), 300);
    EXPECT_TRUE(host.commands.testFlag(Command::Delete));
    EXPECT_FALSE(host.commands.testFlag(Command::Open));

    // Lets the second SelectAllRecord() change the selection again. Only the middle digit of the
    // rights differs then, and Delete goes with it.
    explorer.findChild<MessageGrid *>()->clearSelection();
    updateData("USR_RIGHT", {{"ACCESSRIGHT", "101"}}, {});
    EXPECT_EQ(click(), 1);
    EXPECT_FALSE(host.commands.testFlag(Command::Delete));
    sLoginID.clear();
}

TEST_F(ExplorerTest, WhatIsLeftAfterStopIsToldAndStaysSelected)
{
    insertData("CMPY_C", {{"SID", "S1"}, {"BRNO", "12345678-001"}, {"BRANCHNO", "1"}});
    QList<QVariantList> rows;
    for (int i = 0; i < 60; ++i)
        rows << QVariantList {QString::number(1000 + i), "S1"};
    insertRows("M_CM", {"UMR", "SID"}, rows);
    TfrmOpenVexoMsg explorer;
    explorer.show();
    explorer.showMessages("EMCM01");
    explorer.SelectAllRecord();
    int asked = 0;
    data.rights = [&](const QString &, Right) {
        // The sleep blocks this thread, so the timer can't fire during it. The click on btnStop
        // comes when duplicateSelected() next handles events.
        if (++asked == 61) // each was looked at, and the first are being copied
            QTest::qSleep(400);
        return true;
    };
    QTimer user;
    user.callOnTimeout([&] {
        if (auto *stop = explorer.findChild<QPushButton *>("btnStop"))
            stop->click();
    });
    user.start(0);
    const MessageAnswers answers;
    explorer.duplicateSelected();
    // 20 copies were made before the run ended: the table holds 60 + 20 rows, and the 60 - 20 that
    // weren't copied are still selected for another try.
    EXPECT_THAT(answers.messages().join("|").toStdString(), testing::HasSubstr("20 of 60"));
    EXPECT_EQ(countRows("M_CM"), 80);
    EXPECT_EQ(explorer.selected().size(), 40);
}

TEST_F(ExplorerTest, AContainerThatWasSearchedForIsOpened)
{
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"MODIFIEDUID", "U1"}});
    insertData("M_MASTER", {{"UMR", "A1"}, {"MASTER_ID", 1}, {"MASTER_REF", "B1"}});
    insertRows("M_CNTNR", {"UMR", "CNTNR_NO"}, {{"A1", "ABCU1"}, {"A1", "ABCU2"}});
    BuildManifestTree("A1");
    TfrmOpenVexoMsg explorer;
    explorer.show();
    explorer.showMessages("EMCM01");
    explorer.find();
    // Both conditions are set: ABCU2 picks the second container, and B* matches the bill B1.
    for (const auto &[field, text] : {std::pair {"edtCntnrNo", "ABCU2"}, {"edtMasterRef", "B*"}})
        explorer.findChild<QLineEdit *>(field)->setText(text);
    explorer.findChild<QAbstractButton *>("btbtnFind")->click();
    explorer.SelectAllRecord();
    QString shown;
    // openSelected() waits for the container's modal dialog, so the look at it is queued
    // beforehand and ends with reject(). A failing ASSERT_TRUE leaves only the lambda; shown then
    // stays blank and the comparison below fails as well.
    QTimer::singleShot(0, [&] {
        auto *container = qobject_cast<QDialog *>(QApplication::activeModalWidget());
        ASSERT_TRUE(container);
        shown = container->findChild<QLineEdit *>("wCntnrNo")->text();
        container->reject();
    });
    explorer.openSelected();
    EXPECT_EQ(shown, "ABCU2");
    openWindow("EMCM01")->close();
}

TEST_F(ExplorerTest, AnInterruptedRunKeepsNothingOpen)
{
    insertData("M_CM", {{"UMR", "A1"}, {"LOCK_USR", "U2;U1;"}});
    insertRows("M_TREE", {"UMR", "L0", "CAPTION", "LOCK_USR"}, {{"A1", 1, "General", "U1;"}, {"A1", 2, "Master", "U2;"}});
    lockElsewhere("U2");
    // With true even U1, the user of these tests, is taken for a leftover of an earlier run, while
    // U2 holds a real lock and is kept. In the next test, without this call, U1 stays.
    common.ReleaseAbandonedLocks(true);
    EXPECT_EQ(manifest().text("LOCK_USR"), "U2;");
    EXPECT_EQ(countRows("M_TREE", {{"LOCK_USR", "U2;"}}), 1);
    EXPECT_EQ(countRows("M_TREE", {{"LOCK_USR", "U1;"}}), 0);
}

TEST_F(ExplorerTest, AKilledProgramKeepsNobodyWaiting)
{
    // DEAD holds no lock and is struck out when the list is shown, in the outline too. U2's lock
    // is held elsewhere, U1 is this user, and both stay. TOTALLOCK without a holder is cleared as
    // well.
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"LOCK_USR", "DEAD;U2;U1;"}, {"TOTALLOCK", true}});
    insertRows("M_TREE", {"UMR", "L0", "CAPTION", "LOCK_USR"}, {{"A1", 1, "General", "DEAD;"}, {"A1", 2, "Master", "U1;"}});
    lockElsewhere("U2");
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMCM01");
    EXPECT_EQ(manifest().text("LOCK_USR"), "U2;U1;");
    EXPECT_FALSE(manifest().toBool("TOTALLOCK"));
    EXPECT_EQ(countRows("M_TREE", {{"LOCK_USR", "U1;"}}), 1);
    EXPECT_EQ(countRows("M_TREE", {{"LOCK_USR", "DEAD;"}}), 0);

    updateData("M_CM", {{"LOCK_USR", "DEAD;"}}, {});
    // The name of a dead user doesn't prevent the total lock; once that is taken, SetLockUsr()
    // throws instead of entering a user.
    EXPECT_TRUE(common.TakeTotalLock({"EMCM01", {"A1"}}));
    EXPECT_THROW(common.SetLockUsr({"EMCM01", {"A1"}}), Error); // whoever opens it at that moment comes too late
    EXPECT_EQ(manifest().text("LOCK_USR"), "");
}

TEST_F(ExplorerTest, OpeningHeedsTheMessagesState)
{
    const auto add = [](const char *umr, int status, const Fields &fields = {}) {
        insertData("M_CM", Fields {{"UMR", umr}, {"SID", "S1"}, {"TXPRT_MODE", "1"}, {"STATUS", status}} + fields);
        return MessageKey {"EMCM01", {umr}};
    };
    const auto refused = [](const MessageKey &message) {
        const MessageAnswers answers {mrNo};
        EXPECT_EQ(openMessage(message), nullptr);
        return answers.messages().join("|");
    };
    const MessageKey signedOne = add("A1", 7), other = add("A2", 3);
    // A1 is signed and lies in the OUTBOX, so opening it has to undo both: after Yes, bit 0x04 is
    // gone from its 7 and the log entry is deleted. After No the status stays 7.
    common.InsertMsgFldr(common.InsertMsgLog("S1", "GOVERNMENT", "EMCM01", "A1", ""), "OUTBOX");
    EXPECT_TRUE(refused(add("A3", 15)).contains("on its way"));
    // The flag in the table alone would be taken for a leftover; the lock held elsewhere makes it
    // count.
    lockElsewhere("M_CM_TOTAL_A4");
    EXPECT_TRUE(refused(add("A4", 3, {{"TOTALLOCK", true}})).contains("locked"));
    EXPECT_TRUE(refused({"EMCM01", {"GONE"}}).contains("UMR : GONE"));
    EXPECT_TRUE(refused({"EMQR01", {"Q1", "S1"}}).contains(" : Q1)"));
    EXPECT_TRUE(refused(add("A5", 3, {{"DELETED", true}})).contains("deleted"));
    EXPECT_TRUE(refused(signedOne).contains("signature"));
    EXPECT_EQ(selectRow("M_CM", signedOne.where()).toInt("STATUS"), 7);
    data.rights = [](const QString &, Right right) { return right != Right::OpenOrCreate; };
    EXPECT_TRUE(refused(other).contains("no right"));
    data.rights = [](const QString &, Right) { return true; };

    const MessageAnswers answers {mrYes};
    QPointer<QWidget> window = openMessage(signedOne);
    ASSERT_TRUE(window);
    EXPECT_EQ(selectRow("M_CM", signedOne.where()).toInt("STATUS") & 4, 0);
    EXPECT_EQ(countRows("MSG_LOG"), 0);
    EXPECT_EQ(openMessage(other), nullptr); // the window still shows the first one
    EXPECT_TRUE(answers.messages().last().contains("working on another"));
    closeMessageWindows();
    // The closed window is waiting for its deferred deletion, and no event loop runs here to carry
    // it out. The posted deletions are sent by hand, after which the QPointer is null.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_FALSE(window);
}

TEST_F(ExplorerTest, TheSummaryCountsWhatIsDueOfTheCompaniesThatShow)
{
    // SHIP_DATE is this day plus the given days: -1 and -2 fall under lblCMDue1, 0 under
    // lblCMDue2, 1 and 2 under lblCMDue3, and 3 is too far off to count.
    const QDate due = QDate::currentDate().addDays(-14);
    int umr = 0;
    const auto manifest = [&](int days, const char *company = "S1", int status = gsPrepared, int version = 1) {
        insertData("M_CM",
            {{"UMR", ++umr}, {"SID", company}, {"SHIP_DATE", due.addDays(days).startOfDay()}, {"MSG_FUNC", "9"},
                {"VERSION", version}, {"STATUS", SetGenStatus(TGenStatus(status), 1)}});
    };
    for (const int days : {-1, -2, 0, 1, 2, 3})
        manifest(days);
    // Each of these would raise lblCMDue1 above 2 if it counted: one has the status gsACK, one is
    // of version 2, one belongs to a hidden company.
    manifest(-1, "S1", gsACK);
    manifest(-1, "S1", gsPrepared, 2);
    manifest(-1, "S2");
    for (const char *company : {"S1", "S2"}) {
        insertData("M_QR", {{"REF_NO", company}, {"SID", company}});
        insertData("M_DN", {{"RID", company}, {"ICR", "1"}});
        insertData("M_RV", {{"RID", company}, {"ICR", "1"}, {"ACKSENT", "Y"}});
    }
    data.hidden = {"S2"};
    SummaryPage page;
    page.refresh();
    for (const auto &[label, count] :
        {std::pair {"lblCMDue1", 2}, {"lblCMDue2", 1}, {"lblCMDue3", 2}, {"lblQRDesc1", 1}, {"lblDRDesc1", 1}}) {
        const QString text = page.findChild<QLabel *>(label)->text();
        EXPECT_TRUE(text.contains(QRegularExpression("\\b" + QString::number(count) + "\\b"))) << qPrintable(text);
    }
}

TEST_F(ExplorerTest, AMessageIsMarkedAsReplied)
{
    insertData("M_MD", {{"RID", "R"}, {"ICR", "1"}, {"DEMAND_NO", "D1"}, {"STATUS", 0x102}});
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMMD01");
    const MessageAnswers answers;
    data.rights = [](const QString &, Right) { return false; };
    explorer.markReplied(true);
    EXPECT_EQ(answers.messages().size(), 1);
    EXPECT_EQ(selectRow("M_MD", {}).toInt("STATUS"), 0x102);
    data.rights = [](const QString &, Right) { return true; };
    // Marking adds 0x1000: 0x102 becomes 0x1102. Taking the mark back removes that bit and sets
    // 0x01, so the result is 0x103, not the 0x102 of the beginning.
    explorer.markReplied(true);
    EXPECT_EQ(selectRow("M_MD", {}).toInt("STATUS"), 0x1102);
    explorer.markReplied(false);
    EXPECT_EQ(selectRow("M_MD", {}).toInt("STATUS"), 0x103);

    insertRows("M_MD", {"RID", "ICR", "DEMAND_NO", "RECEIVEDDT", "STATUS", "ACKSENT"}, // customs have corrected it twice
        {{"R", "2", "D2", CurrentDT().addDays(-2), esReplied, "I1"}, {"R", "3", "D2", CurrentDT().addDays(-1), 0, ""},
            {"R", "4", "D2", CurrentDT(), 0, ""}});
    // Marks ICR 4 and lists the rows that carry the mark, 4096 being 0x1000. The other rows of D2
    // follow it; when the mark is taken back, ICR 2 keeps it, the one row with I1 in ACKSENT.
    const auto mark = [&](bool replied) {
        deleteData("M_MD", {{"ICR", "1"}});
        explorer.refresh();
        explorer.findChild<MessageGrid *>()->select({{"EMMD01", {"R", "4"}}});
        explorer.markReplied(replied);
        return selectRows("M_MD", Where().raw("STATUS >= 4096")).values("ICR");
    };
    EXPECT_EQ(mark(true), QVariantList({"2", "3", "4"}));
    EXPECT_EQ(mark(false), QVariantList({"2"}));

    // The grid still shows the row. The first call tells that it is gone and empties the list; the
    // second finds nothing to mark and stays silent, so the two messages are the refusal above and
    // this one.
    deleteData("M_MD", {}); // archived while its menu stood open
    explorer.markReplied(true);
    EXPECT_TRUE(answers.messages().last().contains("has been deleted"));
    explorer.markReplied(true); // the list is empty
    EXPECT_EQ(answers.messages().size(), 2);
}

}
