/*
 * Checks how the messages that customs send are shown and answered: by linking a manifest, by
 * making a new one, by a response or by an acknowledgement. The tests write the incoming rows,
 * open windows through the same functions as the program, find their widgets by object name and
 * compare the tables afterwards. Windows outlast a single step, so tests close them where the next
 * step has to start afresh. Rows changed behind an open window stand for what customs or another
 * user do meanwhile.
 */
#include "platform/data/records.h"
#include "tests/support/database.h"
#include "vexo/replies/replies.h"
#include "vexo/replies/vexo_ReplyExisting.h"
#include "vexo/window/msgopen.h"
#include "vexo/window/page.h"

#include <QAbstractButton>
#include <QAction>
#include <QCoreApplication>
#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QTableView>
#include <QTabWidget>

namespace {

class RepliesTest : public DatabaseTest
{
protected:
    TVexo_common common;
    RepliesTest()
    {
        // The global has to point to the common data before a test opens a window. The company
        // rows below are what the acknowledgement's name and number are compared with later.
        aVexo_common = &common;
        insertData("CMPY_C", {{"SID", "S1"}, {"NAME", "One Ltd"}, {"BRNO", "12345678-001"}, {"BRANCHNO", "1"}});
        insertData("CMPY_VEXO", {{"SID", "S1"}, {"CARRIER_ID", "12345678-001"}, {"ID_TYPE", "BR"}});
    }
    ~RepliesTest() override
    {
        closeMessageWindows();
        // No event loop runs at the end of a test, so objects that wait for deleteLater are
        // destroyed here. They have to go while the global pointer is still set.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        aVexo_common = nullptr;
    }

    // Stores a query of company S1 on manifest A1 with the given number of items, and returns the
    // key to open it with. The reference serves as ICR too, so it must differ between the queries
    // of a test. With 0 items the query asks nothing, yet can still be linked.
    static MessageKey query(const QString &reference, int items)
    {
        // The indentation nests the records: items are indented below their query and name neither
        // company nor reference themselves.
        QString text = QStringLiteral("M_GQUERY\n RID S1\n ICR %1\n QUERY_REF_NO %1\n UMR A1\n TXPRT_MODE 1\n").arg(reference);
        for (int i = 1; i <= items; ++i)
            text += QStringLiteral(" M_GQRMKS\n  QUERY_ITEMNO %1\n  REMARKS What of item %1?\n").arg(i);
        writeRecords(text);
        return {"EMQU01", {"S1", reference}};
    }
    // A field that isn't found gives the same empty string as an empty field, so an expected ""
    // doesn't prove that the field is there.
    static QString text(MessageWindow *window, const char *name)
    {
        const auto *edit = window->findChild<QLineEdit *>(name);
        return edit ? edit->text() : QString();
    }
    static QAction *command(MessageWindow *window, const char *name) { return window->findChild<QAction *>(name); }
    // Gives the nodes of the tree as "L1,L2 CAPTION". An L2 of -1 marks the node of a query
    // itself, so "2,-1 QB" is followed by its items, such as "2,1 1".
    static QStringList outline()
    {
        QStringList lines;
        for (const Row row : selectRows("M_TREE", {{"L0", 8}}))
            lines << row.text("L1") + "," + row.text("L2") + " " + row.text("CAPTION");
        return lines;
    }
};

TEST_F(RepliesTest, SiblingsAreOfOneVoyage)
{
    const QDateTime day = QDate(2026, 5, 14).startOfDay();
    const auto demand = [&](const char *number, const QVariant &vessel, bool deleted = false, const QVariant &date = {}) {
        insertData("M_MD",
            {{"RID", "S1"}, {"ICR", number}, {"DEMAND_NO", number}, {"VESSEL_ID", vessel}, {"DELETED", deleted},
                {"MFT_REF_NO", "V1"}, {"SHIP_DATE", date}});
        return MessageKey {"EMMD01", {"S1", number}};
    };
    // The first two are of one voyage, although one has no vessel id and the other an empty one.
    // The third differs in its vessel id, and the last has no date.
    const MessageKey first = demand("ABC0001", {}, false, day), second = demand("ABC1234", "", false, day),
                     third = demand("AB3", "V1", false, day), undated = demand("AB5", {});
    // What lies in the trash isn't stepped to, though its date and voyage number fit.
    demand("ABC0004", {}, true, day);
    demand("AB6", {}); // without a date it may be of any voyage
    MessageWindow *window = showMessage(first);
    // Reads the two commands as arrows: "<" if there is a message before this one, ">" if there is
    // one after it.
    const auto steps = [&] {
        return QString(command(window, "tlbtnPrevious")->isEnabled() ? "<" : "")
            + (command(window, "tlbtnNext")->isEnabled() ? ">" : "");
    };
    EXPECT_EQ(text(window, "dbtxtDemandNo"), "ABC0001");
    EXPECT_EQ(text(window, "dbtxtShipDate"), "2026/05/14");
    EXPECT_EQ(steps(), ">");
    command(window, "tlbtnNext")->trigger();
    EXPECT_EQ(window->message(), second);
    EXPECT_EQ(text(window, "dbtxtDemandNo"), "ABC1234 (reminder)");
    EXPECT_EQ(steps(), "<");
    EXPECT_EQ(data.entries.size(), 1);
    for (const MessageKey &alone : {third, undated}) {
        window = showMessage(alone);
        EXPECT_EQ(steps(), "") << alone.text().toStdString();
    }
    EXPECT_EQ(text(window, "dbtxtDemandNo"), "AB5");

    // The queries on a manifest are stepped through by their reference: Q1, Q2, Q3. Q1 belongs to
    // S2, whose messages the next line makes unreadable, so Q2 has nothing before it.
    insertRows("M_GQUERY", {"RID", "ICR", "QUERY_REF_NO", "UMR"},
        {{"S1", "1", "Q2", "A1"}, {"S2", "2", "Q1", "A1"}, {"S3", "3", "Q3", "A1"}});
    data.rights = [](const QString &company, Right) { return company != "S2"; };
    window = showMessage({"EMQU01", {"S1", "1"}});
    EXPECT_EQ(steps(), ">"); // those before it are for others to read
    insertData("M_GQUERY", {{"RID", "S3"}, {"ICR", "4"}, {"QUERY_REF_NO", "Q4"}, {"UMR", "A1"}});
    window = showMessage({"EMQU01", {"S3", "3"}});
    // The message on show is gone from the table. The step to Q4 must start from the reference
    // that the window shows, not from a row that it looks up.
    deleteData("M_GQUERY", {{"QUERY_REF_NO", "Q3"}}); // by somebody else, as it is shown
    command(window, "tlbtnNext")->trigger();
    EXPECT_EQ(window->message(), (MessageKey {"EMQU01", {"S3", "4"}}));
    window = showMessage({"EMQU01", {"S1", "1"}});
    // Q3 comes in after the window opened and sorts between Q2 and Q4. The command has to look for
    // its neighbour when it is used, or it would skip to Q4.
    insertData("M_GQUERY", {{"RID", "S3"}, {"ICR", "5"}, {"QUERY_REF_NO", "Q3"}, {"UMR", "A1"}}); // has just come in
    command(window, "tlbtnNext")->trigger();
    EXPECT_EQ(window->message(), (MessageKey {"EMQU01", {"S3", "5"}}));
}

TEST_F(RepliesTest, AManifestAnswersNineQueriesOrOneDemand)
{
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"STATEMENT", "1"}, {"TXPRT_MODE", "1"}, {"STATUS", 3}});
    const MessageKey manifest {"EMCM01", {"A1"}}, b = query("QB", 1), c = query("QC", 2);
    // Closes the windows after each try, so that none is left over from the one before.
    const auto replied = [&](const MessageKey &question) {
        const bool done = replyByExisting(question, manifest);
        closeMessageWindows();
        return done;
    };
    linkReply(manifest, query("QA", 1));
    linkReply(manifest, b);
    // Takes the first query away again with its item and its node, which leaves a gap at position
    // 1. QC must come after QB at position 3 and not fill the gap, as the outline shows.
    deleteData("M_REF", {{"REF_NO", "QA"}});
    deleteData("M_QRYDTL", {{"QUERY_REF_NO", "QA"}});
    deleteData("M_TREE", {{"L1", 1}});
    EXPECT_TRUE(replied(c));
    EXPECT_EQ(outline(), QStringList({"-1,-1 Reference Details", "2,-1 QB", "2,1 1", "3,-1 QC", "3,1 1", "3,2 2"}));
    EXPECT_EQ(countRows("M_QRYDTL"), 3);
    // Linking a query changes the manifest, so its status falls from 3 back to 1 and it has to be
    // validated again.
    EXPECT_EQ(selectRow("M_CM", {}).toInt("STATUS"), 1);

    updateData("M_CM", {{"STATUS", 3}}, {});
    EXPECT_TRUE(replied(b)); // answered before: nothing changes
    EXPECT_EQ(selectRow("M_CM", {}).toInt("STATUS"), 3);
    EXPECT_EQ(countRows("M_REF"), 2);
    writeRecords("M_GQRMKS\n RID S1\n QUERY_REF_NO QB\n QUERY_ITEMNO 2\n"); // customs add an item
    // The query is linked already, so just the new item is added: the details grow from 3 to 4,
    // while the references stay at 2.
    EXPECT_TRUE(replied(b));
    EXPECT_EQ(outline().value(3), "2,2 2");
    EXPECT_EQ(countRows("M_QRYDTL"), 4);
    EXPECT_EQ(countRows("M_REF"), 2);

    // Collects the messages to the user while it exists, so that the refusals below can be read
    // with messages().
    const MessageAnswers answers;
    insertData("M_MD", {{"RID", "S1"}, {"ICR", "D1"}, {"DEMAND_NO", "D1"}});
    EXPECT_FALSE(replied({"EMMD01", {"S1", "D1"}}));
    EXPECT_TRUE(answers.messages().last().contains("another kind"));
    // Seven more queries with QB and QC make nine. The next one is refused, and the number of
    // references stays at nine.
    for (int i = 0; i < 7; ++i)
        EXPECT_TRUE(replied(query("Q" + QString::number(i), 0)));
    EXPECT_FALSE(replied(query("Q9", 1)));
    EXPECT_TRUE(answers.messages().last().contains("nine"));
    EXPECT_EQ(countRows("M_REF"), 9);
    // This status refuses even a query that was linked long ago, so it is checked before the
    // shortcut for known queries.
    updateData("M_CM", {{"STATUS", 15}}, {});
    EXPECT_FALSE(replied(b));
    EXPECT_TRUE(answers.messages().last().contains("on its way"));
}

TEST_F(RepliesTest, AnAdviceTurnsAManifestIntoTheSecondStatement)
{
    // An amendment that went out before. Linking the advice has to make it a second statement with
    // function 9, and the AMEND mark on its bill has to go too.
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"STATEMENT", "1"}, {"MSG_FUNC", "4"}, {"VERSION", 2}, {"STATUS", 0x1C3}});
    insertData("M_MASTER", {{"UMR", "A1"}, {"MASTER_ID", 1}, {"AMEND", true}});
    insertData("M_OMA",
        {{"RID", "S1"}, {"ICR", "O1"}, {"OMA_REF", "O1"}, {"TXPRT_MODE", "8"}, {"IO_BOUND", "I"}, {"DATE_QLFR", "132"},
            {"SHIP_DT", QDateTime(QDate(2026, 5, 14), QTime(13, 45))}});
    const MessageKey advice {"EMOA01", {"S1", "O1"}};
    linkReply({"EMCM01", {"A1"}}, advice);
    const Row changed = selectRow("M_CM", {});
    EXPECT_EQ(changed.text("STATEMENT") + changed.text("MSG_FUNC"), "29");
    // Of 0x1C3 the bit 0x100 stays and the rest becomes 1, the status of a changed manifest.
    EXPECT_EQ(changed.toInt("STATUS"), 0x101);
    EXPECT_FALSE(selectRow("M_MASTER", {}).toBool("AMEND"));

    replyByNew(advice, "EMCM01", nullptr);
    const Row created = selectRow("M_CM", Where().isNot("UMR", "A1"));
    EXPECT_EQ(created.text("STATEMENT") + created.text("TXPRT_MODE") + created.text("IO_BOUND") + created.text("ACTEST"), "28IE");
    EXPECT_EQ(created.toDateTime("SHIP_DATE").time(), QTime(13, 45));
    EXPECT_EQ(countRows("M_REF", {{"UMR", created.value("UMR")}, {"REF_NO", "O1"}, {"RESPONSE_IND", "O"}}), 1);

    closeMessageWindows();
    // The same advice with the other qualifier gives A instead of E. The manifests made before
    // don't have it, so exactly one is counted.
    updateData("M_OMA", {{"DATE_QLFR", "178"}}, {});
    replyByNew(advice, "EMCM01", nullptr);
    EXPECT_EQ(countRows("M_CM", {{"ACTEST", "A"}}), 1);
}

TEST_F(RepliesTest, AResponseAnswersEachItemThatWasTypedInto)
{
    openResponse(query("Q1", 2));
    MessageWindow *window = openWindow("EMQR01");
    ASSERT_TRUE(window);
    const Row created = selectRow("M_QR", {});
    // The columns in one string: reference Q1, company S1, manifest A1, then type 22, indicator Q,
    // function 9 and status 1.
    EXPECT_EQ(created.text("REF_NO") + created.text("SID") + created.text("UMR") + created.text("APP_TYPE")
            + created.text("RESPONSE_IND") + created.text("MSG_FUNC") + created.text("STATUS"),
        "Q1S1A122Q91");
    auto *answer = window->findChild<QPlainTextEdit *>("mQryResponse");
    auto *items = window->findChild<QListWidget *>("vsTree");
    EXPECT_TRUE(items->item(1)->toolTip().contains("What of item 2?"));
    items->setCurrentRow(1);
    answer->setPlainText("Peaches");
    // The typed answer has to be kept for item 2 when the selection moves. Item 1 is looked at but
    // gets no row of its own, so one row is saved for the two items.
    items->setCurrentRow(0); // looking at it answers nothing
    EXPECT_EQ(answer->toPlainText(), "");
    EXPECT_TRUE(window->page()->isChanged());
    EXPECT_TRUE(window->page()->save());
    EXPECT_EQ(countRows("M_QRDTL"), 1);
    EXPECT_EQ(selectRow("M_QRDTL", {{"QUERY_ITEMNO", 2}}).text("QRY_RESPONSE"), "Peaches");
    {
        updateData("M_QR", {{"UMR", "5M0ABCDE00001W"}}, {});
        const MessageAnswers said;
        window->validate();
        // The remarks end the text that validation shows. Here 1 of 2 is right because item 1 was
        // never typed into.
        EXPECT_TRUE(said.messages().value(0).endsWith("\n1 of 2 questions answered.")) << said.messages().join('|').toStdString();
    }

    // Customs ask in other words while he types: he reads them, and stays on his item.
    items->setCurrentRow(1);
    // The query comes again under another ICR with the same reference and a later time, and the
    // text of item 2 differs from what the window has read.
    insertData("M_GQUERY", {{"RID", "S1"}, {"ICR", "Q1B"}, {"QUERY_REF_NO", "Q1"}, {"UMR", "A1"}, {"RECEIVEDDT", CurrentDT()}});
    updateData("M_GQRMKS", {{"REMARKS", "And of item 2?"}}, {{"QUERY_ITEMNO", 2}});
    answer->setPlainText("Peaches, tinned");
    answer->moveCursor(QTextCursor::End);
    {
        const MessageAnswers said;
        window->validate();
        // Two lines of other text come first, and section() skips them so that the remarks alone
        // are compared. The answer was typed against the earlier question, so it is older although
        // it changed a moment ago.
        EXPECT_EQ(said.messages().value(1).section('\n', 2),
            "1 of 2 questions answered.\nCustoms have changed what they ask, and the answer is older: Item 2");
        // Validation reads the new question into the open page. The selected item, the text and
        // the cursor must survive that.
        EXPECT_EQ(items->currentRow(), 1);
        EXPECT_EQ(answer->toPlainText(), "Peaches, tinned");
        EXPECT_TRUE(answer->textCursor().atEnd());
        EXPECT_TRUE(items->currentItem()->toolTip().contains("And of item 2?"));
    }

    // What the user drops isn't saved with the next change; an answer that was sent is a new one when it changes.
    updateData("M_QRDTL", {{"SUBMITTED", true}, {"ICR", "I1"}}, {});
    window->reload();
    answer->setPlainText("Pears");
    // "Pears" is dropped. If the page kept it, the next save would find two changes to store.
    window->page()->cancel();
    items->setCurrentRow(1);
    answer->setPlainText("Plums");
    EXPECT_TRUE(window->page()->save());
    EXPECT_EQ(countRows("M_QRDTL"), 1);
    EXPECT_EQ(selectRow("M_QRDTL", {}).text("QRY_RESPONSE"), "Plums");
    // A changed answer loses both the mark and the number of the message it went out with;
    // otherwise it would pass for sent.
    EXPECT_FALSE(selectRow("M_QRDTL", {}).toBool("SUBMITTED"));
    EXPECT_TRUE(selectRow("M_QRDTL", {}).isNull("ICR"));

    // What a failure at the last step takes back is saved with the next try.
    items->setCurrentRow(0);
    answer->setPlainText("Cherries");
    {
        const MessageAnswers failure;
        // Makes the update of the header fail after the answer was written. The whole save has to
        // be taken back, while the page keeps "Cherries" and still counts as changed. If it
        // cleared its change mark too early, the second save would store nothing.
        refuse("UPDATE", "M_QR");
        EXPECT_FALSE(window->page()->save());
        allow("M_QR");
    }
    EXPECT_EQ(answer->toPlainText(), "Cherries");
    EXPECT_TRUE(window->page()->isChanged());
    EXPECT_TRUE(window->page()->save());
    EXPECT_EQ(selectRow("M_QRDTL", {{"QUERY_ITEMNO", 1}}).text("QRY_RESPONSE"), "Cherries");
    EXPECT_EQ(selectRow("M_QRDTL", {{"QUERY_ITEMNO", 2}}).text("QRY_RESPONSE"), "Plums");

    // With the query in the archive, what was answered can still be changed or taken back.
    closeMessageWindows();
    deleteData("M_GQUERY", {});
    deleteData("M_GQRMKS", {});
    // The key of a response has the reference first and the company second, the other way round
    // from the keys of incoming messages.
    window = showMessage({"EMQR01", {"Q1", "S1"}});
    answer = window->findChild<QPlainTextEdit *>("mQryResponse");
    EXPECT_EQ(answer->toPlainText(), "Cherries");
    // Without the query, the page lists the stored answers in a list of its own instead of the
    // tree of questions. Its second row is item 2.
    window->findChild<QListWidget *>("lstAnswered")->setCurrentRow(1);
    EXPECT_EQ(answer->toPlainText(), "Plums");
    // A blank takes the answer back: its row is deleted, not saved as an empty one.
    answer->setPlainText(" ");
    EXPECT_TRUE(window->page()->save());
    EXPECT_EQ(selectRows("M_QRDTL").size(), 1);
    EXPECT_EQ(selectRow("M_QRDTL", {}).text("QRY_RESPONSE"), "Cherries");
    deleteData("M_QRDTL", {});
    window->refresh();
    EXPECT_TRUE(answer->isReadOnly()); // there is no item to answer

    closeMessageWindows();
    query("Q1", 2);
    // The reply exists but lies in the trash. It must neither open nor be replaced by a new one,
    // so the user is told, the failure is logged and no window appears.
    updateData("M_QR", {{"DELETED", true}}, {});
    const MessageAnswers answers;
    openResponse({"EMQU01", {"S1", "Q1"}});
    EXPECT_TRUE(answers.messages().value(0).contains("trash"));
    EXPECT_EQ(data.entries.last(),
        "OPERATION FAILED Answer with Query Response: Q1: Your reply to Q1 lies in the trash. Restore it there first.");
    EXPECT_FALSE(openWindow("EMQR01"));
}

TEST_F(RepliesTest, AVoucherClosesTheWindowOfItsOwnNoticeAlone)
{
    // Two pairs, each a notice and a voucher with the same number. Two pages therefore mean that a
    // window has found its counterpart.
    for (const char *icr : {"1", "2"})
        for (const char *table : {"M_DN", "M_RV"})
            insertData(table, {{"RID", "S1"}, {"ICR", icr}, {"DN_REFNO", icr}});
    const auto pages = [](const MessageKey &message) {
        return showMessage(message)->findChild<QTabWidget *>("pgcntrlDNRV")->count();
    };
    EXPECT_EQ(pages({"EMDN01", {"S1", "1"}}), 2);
    EXPECT_EQ(pages({"EMRV01", {"S1", "2"}}), 2);
    EXPECT_TRUE(openWindow("EMDN01"));
    // The window of notice 1 stayed open while voucher 2 was shown. Voucher 1 belongs to the same
    // pair, and opening it closes that window.
    EXPECT_EQ(pages({"EMRV01", {"S1", "1"}}), 2);
    EXPECT_FALSE(openWindow("EMDN01"));
    updateData("M_DN", {{"DELETED", true}}, {}); // it lies in the trash
    // A notice in the trash gets no page, so the voucher stands alone.
    EXPECT_EQ(pages({"EMRV01", {"S1", "2"}}), 1);
}

TEST_F(RepliesTest, AnAcknowledgementTakesInALaterVoucher)
{
    writeRecords("M_DN\n RID S1\n ICR 1\n DN_REFNO D1\n M_DNDTL\n  SERIALNO A1\n M_DNDTL\n  SERIALNO A2\n");
    const MessageKey notice {"EMDN01", {"S1", "1"}};
    openAcknowledgement(notice);
    const Row created = selectRow("M_ACK_DR", {});
    // Each item is followed by a line break, the last one too, so a longer number can't be taken
    // for the start of another.
    EXPECT_EQ(created.text("DN_SERIALS"), "A1\nA2\n");
    // The columns in one string: type HAH, then the company's name and number. The voucher's
    // number is last and still empty.
    EXPECT_EQ(created.text("APP_TYPE") + created.text("CR_NAME") + created.text("CR_ID") + created.text("RV_SERIAL"),
        "HAHOne Ltd12345678-001");
    closeMessageWindows();

    updateData("M_ACK_DR", {{"STATUS", 15}}, {});
    insertData("M_RV", {{"RID", "S1"}, {"ICR", "2"}, {"DN_REFNO", "D1"}, {"SERIAL_NO", "R1"}});
    MessageWindow *window = showMessage({"EMRV01", {"S1", "2"}});
    // The window opens on the page of the message that was asked for, here the voucher. Its
    // command then puts R1 into the existing acknowledgement and sets the status back to 1.
    EXPECT_EQ(window->findChild<QTabWidget *>("pgcntrlDNRV")->currentIndex(), 1);
    command(window, "tlbtnAckToDN")->trigger();
    EXPECT_EQ(selectRow("M_ACK_DR", {}).text("RV_SERIAL"), "R1");
    EXPECT_EQ(selectRow("M_ACK_DR", {}).toInt("STATUS"), 1);
    EXPECT_EQ(openWindow("EMDR01")->findChild<QTabWidget *>("pgcntrlDNRV")->count(), 2);

    // Once it was sent, another voucher wants an acknowledgement of its own. The first one doesn't want it again.
    updateData("M_ACK_DR", {{"STATUS", 15}}, {});
    updateData("M_RV", {{"ACKSENT", "2026/05/14 13:45"}}, {});
    updateData("M_DN", {{"ACKSENT", "2026/05/14 13:45"}}, {});
    insertData("M_RV", {{"RID", "S1"}, {"ICR", "3"}, {"DN_REFNO", "D1"}, {"SERIAL_NO", "R2"}});
    // Opens the acknowledgement and gives "voucher status" of the row. A 15 means that it was left
    // as sent, a 1 that it was changed and has to go out again.
    const auto acknowledgedFrom = [&](const MessageKey &message) {
        openAcknowledgement(message);
        const Row receipt = selectRow("M_ACK_DR", {});
        return receipt.text("RV_SERIAL") + " " + receipt.text("STATUS");
    };
    // Voucher 2 is marked as acknowledged, so the row stays as it went out. Voucher 3 has no such
    // mark and takes its place, and asking from voucher 2 again doesn't put R1 back.
    EXPECT_EQ(acknowledgedFrom({"EMRV01", {"S1", "2"}}), "R1 15");
    EXPECT_EQ(acknowledgedFrom({"EMRV01", {"S1", "3"}}), "R2 1");
    EXPECT_EQ(acknowledgedFrom({"EMRV01", {"S1", "2"}}), "R2 1");
    writeRecords("M_DNDTL\n RID S1\n DN_REFNO D1\n SERIALNO A3\n");
    // Opening it from the notice takes in item A3, but keeps the voucher R2.
    EXPECT_EQ(acknowledgedFrom(notice), "R2 1");
    EXPECT_EQ(selectRow("M_ACK_DR", {}).text("DN_SERIALS"), "A1\nA2\nA3\n");

    // A corrected voucher is acknowledged anew, also from the window of its notice.
    updateData("M_ACK_DR", {{"STATUS", 15}, {"ACK_DATE", QDate(2026, 5, 14)}}, {});
    for (const char *table : {"M_DN", "M_RV"})
        updateData(table, {{"ACKSENT", "I1"}}, {});
    closeMessageWindows();
    EXPECT_EQ(acknowledgedFrom(notice), "R2 15");
    // The same voucher number comes in again without ACKSENT. That alone makes the sent
    // acknowledgement a new one, dated today instead of 14 May.
    insertData("M_RV", {{"RID", "S1"}, {"ICR", "4"}, {"DN_REFNO", "D1"}, {"SERIAL_NO", "R2"}, {"RECEIVEDDT", CurrentDT()}});
    EXPECT_EQ(acknowledgedFrom(notice), "R2 1");
    EXPECT_EQ(selectRow("M_ACK_DR", {}).toDateTime("ACK_DATE").date(), QDate::currentDate());

    // What is mended in the profile counts with the next validation, and what customs add to the notice.
    updateData("CMPY_C", {{"NAME", "Two Ltd"}}, {});
    writeRecords("M_DNDTL\n RID S1\n DN_REFNO D1\n SERIALNO A4\n");
    // Validation takes over the company's new name and item A4, because the status is still 1.
    // With status 15 further down, A5 stays out.
    openWindow("EMDR01")->validate();
    EXPECT_EQ(selectRow("M_ACK_DR", {}).text("CR_NAME"), "Two Ltd");
    EXPECT_EQ(selectRow("M_ACK_DR", {}).text("DN_SERIALS"), "A1\nA2\nA3\nA4\n");

    // What was sent stays as it went out.
    updateData("M_ACK_DR", {{"STATUS", 15}}, {});
    writeRecords("M_DNDTL\n RID S1\n DN_REFNO D1\n SERIALNO A5\n");
    openWindow("EMDR01")->validate();
    EXPECT_EQ(selectRow("M_ACK_DR", {}).text("DN_SERIALS"), "A1\nA2\nA3\nA4\n");

    // Who reads one voucher meanwhile goes on reading it.
    closeMessageWindows();
    const MessageKey first {"EMRV01", {"S1", "2"}};
    showMessage(first);
    openAcknowledgement(notice);
    EXPECT_EQ(selectRow("M_ACK_DR", {}).text("RV_SERIAL"), "R2");
    // The acknowledgement is about R2, yet the window that was showing voucher 2 must not switch
    // to the other voucher.
    EXPECT_EQ(openWindow("EMRV01")->message(), first);
}

TEST_F(RepliesTest, AResponseNamesTheManifestThatCustomsNameLast)
{
    for (int i = 1; i <= 2; ++i)
        writeRecords(QStringLiteral("M_GQUERY\n RID S1\n ICR %1\n QUERY_REF_NO Q1\n UMR A%1\n RECEIVEDDT 2026/05/1%1\n").arg(i));
    openResponse({"EMQU01", {"S1", "1"}});
    EXPECT_EQ(selectRow("M_QR", {}).text("UMR"), "A2");
}

TEST_F(RepliesTest, ACorrectedQuestionIsSeenBeforeItsAnswerIsSigned)
{
    const QString query = "M_GQUERY\n RID S1\n ICR %1\n QUERY_REF_NO Q1\n UMR A1\n RECEIVEDDT 2026/05/1%1\n";
    writeRecords(query.arg(1) + " M_GQRMKS\n  QUERY_ITEMNO 1\n  REMARKS Bags?\n");
    showMessage({"EMQU01", {"S1", "1"}});
    openResponse({"EMQU01", {"S1", "1"}});
    MessageWindow *window = openWindow("EMQR01");
    window->findChild<QPlainTextEdit *>("mQryResponse")->setPlainText("Nine");
    EXPECT_TRUE(window->page()->save());
    // The corrected query is written without items, as they hang on the reference Q1 and are there
    // already. The next line changes the wording.
    writeRecords(query.arg(2));
    updateData("M_GQRMKS", {{"REMARKS", "Boxes?"}}, {});
    window->validate();
    // Validation has to refresh the window of the query as well as the response, and leave the
    // typed answer alone.
    for (const MessageWindow *one : {window, openWindow("EMQU01")})
        EXPECT_EQ(one->findChild<QPlainTextEdit *>("dbmRemarks")->toPlainText(), "Boxes?");
    EXPECT_EQ(window->findChild<QPlainTextEdit *>("mQryResponse")->toPlainText(), "Nine");
}

// Whatever has changed in it: a query's answers go out once each.
TEST_F(RepliesTest, ADemandOrAnAdviceGetsItsAnswerWithEachResponse)
{
    insertData("M_MD", {{"RID", "S1"}, {"ICR", "1"}, {"DEMAND_NO", "D1"}});
    insertData("M_OMA", {{"RID", "S1"}, {"ICR", "2"}, {"OMA_REF", "O1"}});
    writeRecords("M_GQUERY\n RID S1\n ICR 3\n QUERY_REF_NO Q1\n M_GQRMKS\n  QUERY_ITEMNO 1\n  REMARKS Why?\n");
    // The flag tells what becomes of a sent answer when something else in the response changes,
    // here the telephone number. For a demand or an advice it is to be sent again, so SUBMITTED is
    // cleared. For a query it stays set.
    for (const auto &[question, sentOnce] : {std::pair(MessageKey {"EMMD01", {"S1", "1"}}, false),
             {MessageKey {"EMOA01", {"S1", "2"}}, false}, {MessageKey {"EMQU01", {"S1", "3"}}, true}}) {
        openResponse(question);
        MessageWindow *window = openWindow("EMQR01");
        window->findChild<QPlainTextEdit *>("mQryResponse")->setPlainText("By post");
        EXPECT_TRUE(window->page()->save());
        updateData("M_QRDTL", {{"SUBMITTED", true}}, {});
        window->reload();
        window->findChild<QLineEdit *>("wdbedtTelNo")->setText("23456789");
        EXPECT_TRUE(window->page()->save());
        EXPECT_EQ(selectRow("M_QRDTL", window->message().where()).toBool("SUBMITTED"), sentOnce);
        closeMessageWindows();
    }
}

// Customs acknowledge or refuse an earlier response while the next answer is typed.
TEST_F(RepliesTest, WhatIsTypedMeanwhileIsStillToBeSent)
{
    insertData("M_MD", {{"RID", "S1"}, {"ICR", "1"}, {"DEMAND_NO", "D1"}});
    for (const MessageKey &question : {query("Q1", 1), MessageKey {"EMMD01", {"S1", "1"}}})
        for (const bool submitted : {false, true}) {
            openResponse(question);
            MessageWindow *window = openWindow("EMQR01");
            auto *answer = window->findChild<QPlainTextEdit *>("mQryResponse");
            answer->setPlainText("Nine");
            EXPECT_TRUE(window->page()->save());
            const Where stored = window->message().where();
            updateData("M_QRDTL", {{"SUBMITTED", submitted}, {"ICR", "I1"}}, stored);
            window->reload();
            answer->setPlainText("Ten");
            // The row now differs from what the page read at its reload. The save must write
            // SUBMITTED and ICR whatever the page remembers of them. If it wrote just what differs
            // from its own copy, the mark set here would stay and "Ten" would never go out.
            updateData("M_QRDTL", {{"SUBMITTED", !submitted}}, stored);
            const MessageAnswers said;
            EXPECT_TRUE(window->page()->save()) << said.messages().join('|').toStdString();
            const Row now = selectRow("M_QRDTL", stored);
            EXPECT_EQ(now.text("QRY_RESPONSE"), "Ten");
            EXPECT_FALSE(now.toBool("SUBMITTED")) << question.type.toStdString();
            EXPECT_TRUE(now.isNull("ICR"));
            window->page()->cancel();
            closeMessageWindows();
        }
}

// Customs count for each of them.
TEST_F(RepliesTest, CompaniesWithTheSameNumbersReadAndAnswerTheirOwn)
{
    insertData("CMPY_C", {{"SID", "S2"}, {"NAME", "Two Ltd"}, {"BRNO", "12345678-002"}});
    // Both companies get the same ICR, query and notice numbers, so the company is all that tells
    // their rows apart. Their texts carry the company's name to show whose row was found.
    for (const char *company : {"S1", "S2"})
        writeRecords(QStringLiteral("M_GQUERY\n RID %1\n ICR 1\n QUERY_REF_NO Q1\n M_GQRMKS\n  QUERY_ITEMNO 1\n  REMARKS %1?\n"
                                    "M_DN\n RID %1\n ICR 1\n DN_REFNO D1\n M_DNDTL\n  SERIALNO 1\n  STATEMENT_RMK For %1\n")
                         .arg(company));
    const auto shown = [](MessageWindow *window, const char *note) {
        return window ? window->findChild<QPlainTextEdit *>(note)->toPlainText() : QString();
    };
    for (const char *company : {"S1", "S2"}) {
        EXPECT_EQ(shown(showMessage({"EMDN01", {company, "1"}}), "wdbrchedtFormDetails"), QString("For ") + company);
        openAcknowledgement({"EMDN01", {company, "1"}});
        openResponse({"EMQU01", {company, "1"}});
        EXPECT_EQ(shown(openWindow("EMQR01"), "dbmRemarks"), QString(company) + "?");
        openWindow("EMQR01")->findChild<QPlainTextEdit *>("mQryResponse")->setPlainText(company);
        EXPECT_TRUE(openWindow("EMQR01")->page()->save());
        EXPECT_EQ(data.entries.last(), "OPERATION SUCCESS Saved Query Response (Reference No. Q1)");
        closeMessageWindows();
    }
    EXPECT_EQ(selectRows("M_ACK_DR").values("SID"), QVariantList({"S1", "S2"}));
    EXPECT_EQ(selectRows("M_QRDTL").values("QRY_RESPONSE"), QVariantList({"S1", "S2"}));
}

TEST_F(RepliesTest, BothPagesAreSeenBeforeTheyAreAcknowledged)
{
    insertData("M_DN", {{"RID", "S1"}, {"ICR", "1"}, {"DN_REFNO", "D1"}});
    MessageWindow *window = showMessage({"EMDN01", {"S1", "1"}});
    QAction *acknowledge = command(window, "tlbtnAckToDN");
    EXPECT_FALSE(acknowledge->text().contains("Next"));
    insertData("M_RV", {{"RID", "S1"}, {"ICR", "2"}, {"DN_REFNO", "D1"}, {"SERIAL_NO", "R1"}});
    window->refresh();
    EXPECT_TRUE(acknowledge->text().contains("Next"));
    EXPECT_EQ(acknowledge->shortcut().toString(), "Alt+N");
    // With a voucher there are two pages, and the first use of the command just turns to the
    // second one. No acknowledgement is made until it is used there, when its shortcut has become
    // Alt+A.
    acknowledge->trigger();
    EXPECT_EQ(acknowledge->shortcut().toString(), "Alt+A");
    EXPECT_EQ(window->findChild<QTabWidget *>("pgcntrlDNRV")->currentIndex(), 1);
    EXPECT_EQ(countRows("M_ACK_DR"), 0);
    acknowledge->trigger();
    EXPECT_EQ(selectRow("M_ACK_DR", {}).text("RV_SERIAL"), "R1");
}

TEST_F(RepliesTest, TheListBeginsWithTheVoyageInQuestion)
{
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"TXPRT_MODE", "1"}});
    insertData("M_CM", {{"UMR", "A2"}, {"SID", "S1"}, {"TXPRT_MODE", "1"}});
    insertData("M_CM", {{"UMR", "A3"}, {"SID", "S2"}, {"TXPRT_MODE", "1"}}); // another company wasn't asked
    TfrmReplyExisting dialog(query("Q1", 1), "EMCM01");
    auto *list = dialog.findChild<QTableView *>("wdbgrdReplyExisting");
    // The list starts with the manifest that the query names, A1. The search for A* then adds A2,
    // but not A3, which belongs to another company.
    EXPECT_EQ(list->model()->rowCount(), 1);
    dialog.findChild<QLineEdit *>("edtCMUMR")->setText("A*");
    dialog.findChild<QAbstractButton *>("btbtnFind")->click();
    EXPECT_EQ(list->model()->rowCount(), 2);
    // Two rows are selected, and accept() refuses that with a message and links nothing. The
    // dialog can be used on, so the next try with one row succeeds.
    list->selectAll();
    const MessageAnswers answers;
    dialog.accept();
    EXPECT_TRUE(answers.messages().value(0).contains("one message only"));
    list->selectRow(0); // the newest reference first
    dialog.accept();
    EXPECT_EQ(selectRow("M_REF", {}).text("UMR"), "A2");
    EXPECT_EQ(dialog.result(), QDialog::Accepted);

    // Two types of message lie in the same table with the same company and manifest. The search
    // has to go by MSG_ID too, so it finds one row and not two.
    insertData("DELTA_CM", {{"MSG_ID", "EMMT01"}, {"SID", "S1"}, {"UMR", "A1"}, {"TXPRT_MODE", "1"}, {"VERSION", 2}});
    insertData("DELTA_CM", {{"MSG_ID", "EMDL01"}, {"SID", "S1"}, {"UMR", "A1"}, {"TXPRT_MODE", "1"}});
    const TfrmReplyExisting containers({"EMQU01", {"S1", "Q1"}}, "EMMT01");
    const QAbstractItemModel *found = containers.findChild<QTableView *>("wdbgrdReplyExisting")->model();
    EXPECT_EQ(found->rowCount(), 1);
    EXPECT_TRUE(found->index(0, 1).data().toString().contains("UMR : A1"));
}

}
