// The windows with a single page: deletions of bills and their like.

#include "commkit/CustDialogs.h"
#include "tests/support/database.h"
#include "vexo/window/msgopen.h"
#include "vexo/window/page.h"

#include <QAction>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>

namespace {

// Sets up one stored message with two bills and drives its window as a user would, by keys, clicks
// and named controls. The tests then read the tables again, so that what they check is what was
// stored and not only what the page shows.
class DeletionOfBills : public DatabaseTest
{
protected:
    DeletionOfBills()
    {
        // The windows find the common object through this global pointer, so it has to be set
        // before a test opens one.
        aVexo_common = &common;
        // The value that insertData returns completes the key. Until then key.values is empty and
        // where() would not lead to this message.
        key.values << insertData("DELTA_CM",
            {{"MSG_ID", "EMDL01"}, {"SID", "S"}, {"UMR", "6M07CLZI100028"}, {"VERSION", 2}, {"SEQUENCE", 1}, {"TXPRT_MODE", "1"},
                {"STATUS", 2}});
        // Bill 1 is B and bill 2 is A, so the numbers and the alphabet disagree, and a test can
        // tell which order was used. Only A has a remark.
        insertRows("DELTA_MASTER", {"ID", "MASTER_ID", "MASTER_REF", "AMEND_IND", "REMARKS"},
            {{key.values.first(), 1, "B", "D"}, {key.values.first(), 2, "A", "D", "Shut out"}});
    }
    ~DeletionOfBills() override
    {
        // A window that a failed test left open has to go while the common object is still set.
        // After a normal close openWindow returns null, and deleting that does nothing.
        delete openWindow("EMDL01");
        aVexo_common = nullptr;
    }
    // Looks the window up at each call, so it follows a window that was closed and opened again.
    // The window must be open, as null is not checked here.
    RecordPage &page() { return *static_cast<RecordPage *>(openWindow("EMDL01")->page()); }
    Row header() { return selectRow("DELTA_CM", key.where()); }
    // Gives each stored bill as number, reference and amendment mark in one word: bill 1 with
    // reference B and mark D becomes "1BD".
    QStringList storedBills()
    {
        QStringList bills;
        for (const Row bill : selectRows("DELTA_MASTER", key.where()))
            bills << bill.text("MASTER_ID") + bill.text("MASTER_REF") + bill.text("AMEND_IND");
        return bills;
    }
    // Adds a bill the way the keyboard does: the reference, then Return. An empty reference sends
    // Return alone. Whether a bill was really added is left to the caller to check.
    void add(const QString &reference)
    {
        QWidget *entry = page().form().control("edtMasterRef");
        QTest::keyClicks(entry, reference);
        QTest::keyClick(entry, Qt::Key_Return);
    }

    TVexo_common common;
    MessageKey key {"EMDL01", {}};
};

}

TEST_F(DeletionOfBills, TheListIsStoredInItsOrder)
{
    // An assertion and not an expectation, because page() would go through a null pointer if no
    // window had opened.
    ASSERT_TRUE(showMessage(key));
    // Opening the message for changes marks it with the user's name, and closing it below takes
    // the mark away.
    EXPECT_EQ(header().text("LOCK_USR"), "U1;");
    EXPECT_FALSE(page().isChanged());
    add("");
    EXPECT_FALSE(page().isChanged());
    // The blanks are dropped but the small letter stays: "2aD" is expected below, next to "1AD".
    add(" a ");
    add("C");
    EXPECT_TRUE(page().isChanged());
    // Rows count from 0. This one is B, the only one of A, B, a and C that is missing from the
    // stored list below.
    page().form().grid("lstbxDeletionBL")->selectRow(1);
    page().findChild<QPushButton *>("btbtnDeleteBL")->click();
    EXPECT_TRUE(page().save());
    EXPECT_FALSE(page().isChanged());
    // The save numbers the bills from 1 without gaps: A was stored as 2 and is now 1.
    EXPECT_EQ(storedBills(), QStringList({"1AD", "2aD", "3CD"})); // the validation reports what stands there twice
    EXPECT_EQ(selectRow("DELTA_MASTER", key.where()).text("REMARKS"), "Shut out"); // no field shows it
    QTest::keyClicks(page().form().control("edtMasterRef"), "E"); // typed, but not added
    EXPECT_TRUE(page().isChanged());
    // Cancelling also empties the entry field, otherwise the page would still count as changed.
    page().cancel();
    EXPECT_FALSE(page().isChanged());
    const MessageAnswers answers;
    add("HLKHH2609103, HLKHH2609104, HLKHH2609105"); // its end is missing
    EXPECT_EQ(answers.messages().size(), 1);
    // A text that is refused adds none of its references, not even the two that are complete.
    EXPECT_EQ(page().form().grid("lstbxDeletionBL")->rows()->recordCount(), 3);
    page().cancel();
    QTest::keyClicks(page().form().control("edtMasterRef"), "F");
    // F was typed without Return, yet the save takes it along as the fourth bill.
    EXPECT_TRUE(page().save());
    EXPECT_EQ(storedBills().mid(3), QStringList("4FD"));
    // The fixture stored 2, so the saved changes have set the status back.
    EXPECT_EQ(header().toInt("STATUS"), 1);
    EXPECT_TRUE(openWindow("EMDL01")->close());
    EXPECT_EQ(header().text("LOCK_USR"), "");
    EXPECT_EQ(openWindow("EMDL01"), nullptr);
}

// Nobody changes what is on its way, if it is sent but once; the others can be sent again.
TEST_F(DeletionOfBills, AChangeTakesBackWhatWasSaidOfTheMessage)
{
    insertData("M_CI", {{"SID", "S"}});
    insertData("M_QR", {{"REF_NO", "Q"}, {"SID", "S"}});
    insertData("M_ACK_DR", {{"REF_NO", "D"}, {"SID", "S"}});
    const MessageKey containers {"EMMT01", {insertData("DELTA_CM", {{"MSG_ID", "EMMT01"}, {"SID", "S"}})}};
    insertData("DELTA_TREE", {{"ID", containers.values.first()}, {"L0", 1}, {"CAPTION", "General"}, {"ICON", 5}});
    const MessageKey carrier {"EMCI01", {"S"}}, response {"EMQR01", {"Q", "S"}}, receipt {"EMDR01", {"D", "S"}};
    // The full tuple comes first because it fixes the type of the entries in bare braces after it.
    // Each expected value is what 257 leaves of the former one bit by bit: 419 and 431 become 257,
    // and 14 becomes 0.
    for (const auto &[message, before, after] : {std::tuple {key, 419, 257}, {containers, 419, 257}, {carrier, 431, 257},
             {carrier, 14, 0}, {response, 431, 257}, {receipt, 431, 257}}) {
        const QString table = messageType(message.type).table;
        // Written before the window opens, so that the window loads the status of this round.
        updateData(table, {{"STATUS", before}}, message.where());
        MessageWindow *window = showMessage(message);
        Transaction transaction;
        window->resetStatus(transaction);
        // The new status belongs to the caller's transaction, so it is committed before the row is
        // read again.
        transaction.commit();
        EXPECT_EQ(selectRow(table, message.where()).toInt("STATUS"), after) << message.type.toStdString() << " " << before;
        // The carrier's message comes twice in the list, and its second round needs a window that
        // loads the new status.
        EXPECT_TRUE(window->close());
    }
}

// What got lost goes out again after a save; a response doesn't, as its answers aren't sent twice.
TEST_F(DeletionOfBills, SavedWithoutAChangeSomeMessagesCanBeSentAgain)
{
    insertData("M_CI", {{"SID", "S"}});
    insertData("M_QR", {{"REF_NO", "Q"}, {"SID", "S"}});
    insertData("M_ACK_DR", {{"REF_NO", "D"}, {"SID", "S"}});
    const MessageAnswers answers {mrOk};
    // Each one starts with 15. The first number is the status after the save, the second the count
    // of log entries the save may write, which is one for EMCI01 and none for the others.
    for (const auto &[message, after, logged] : {std::tuple {MessageKey {"EMCI01", {"S"}}, 1, 1},
             {MessageKey {"EMDR01", {"D", "S"}}, 1, 0}, {MessageKey {"EMQR01", {"Q", "S"}}, 15, 0}, {key, 15, 0}}) {
        updateData(messageType(message.type).table, {{"STATUS", 15}}, message.where());
        MessageWindow *window = showMessage(message);
        // Cleared after the opening, so that only what leaving and saving write is counted.
        data.entries.clear();
        EXPECT_TRUE(window->leavePage());
        EXPECT_EQ(message.header().toInt("STATUS"), 15) << "looking changes nothing: " << message.type.toStdString();
        EXPECT_TRUE(window->page()->save());
        EXPECT_EQ(message.header().toInt("STATUS"), after) << message.type.toStdString();
        EXPECT_EQ(data.entries.size(), logged) << message.type.toStdString();
        EXPECT_TRUE(window->close());
    }
    // Neither leaving the page nor the save without a change may ask or report something.
    EXPECT_EQ(answers.messages(), QStringList());
}

// Whether the statement is chosen here, or the message came with an estimated date.
TEST_F(DeletionOfBills, Statement2HasNoEstimatedDate)
{
    // Both rounds start with an estimated date. In the second the message already has statement 2,
    // which by itself doesn't hide the field when the message is opened.
    for (const char *stored : {"1", "2"}) {
        updateData("DELTA_CM", {{"STATEMENT", stored}, {"ACTEST", "E"}}, key.where());
        showMessage(key);
        EXPECT_TRUE(page().form().isShown("dbchxEstimate"));
        // Goes through statement 2 back to 1, as the arrow keys do in a list. The E must survive
        // that.
        page().form().enter("wdbcmbxStatement", "2");
        page().form().enter("wdbcmbxStatement", "1");
        EXPECT_TRUE(page().form().isShown("dbchxEstimate"));
        EXPECT_EQ(page().form().text("dbchxEstimate"), "E") << "to pass by the second statement is not to choose it";
        page().form().enter("wdbcmbxStatement", "2");
        // In the second round the statement is back at its stored value, so the reference provides
        // something to save. It differs per round, as V1 is already stored when the second begins.
        page().form().enter("wRefNo", QString("V") + stored);
        // With 1 stored, choosing 2 is a change and hides the field at once. With 2 stored nothing
        // differs from the message, so the field stays until the save.
        EXPECT_EQ(page().form().isShown("dbchxEstimate"), *stored == '2');
        EXPECT_TRUE(page().save());
        // The save turns E into A where statement 2 remains, in both rounds.
        EXPECT_EQ(header().text("ACTEST"), "A");
        EXPECT_FALSE(page().form().isShown("dbchxEstimate")) << stored;
        // The order matters: the field is shown under statement 1, gets its E there, and only then
        // is statement 2 chosen.
        for (const auto &[control, value] :
            {std::pair {"wdbcmbxStatement", "1"}, {"dbchxEstimate", "E"}, {"wdbcmbxStatement", "2"}})
            page().form().enter(control, value);
        EXPECT_FALSE(page().form().isShown("dbchxEstimate")) << "estimated after the save";
        // Drops the last entries, so that closing has no change left to deal with.
        page().cancel();
        EXPECT_TRUE(openWindow("EMDL01")->close());
    }
}

TEST_F(DeletionOfBills, ADoubleClickRemovesOneBill)
{
    ASSERT_TRUE(showMessage(key));
    Grid &bills = *page().form().grid("lstbxDeletionBL");
    for (const char *reference : {"C", "D", "E"})
        add(reference);
    // Five: the two of the fixture and the three just added.
    const int before = bills.rows()->recordCount();
    bills.selectRow(1);
    auto *remove = page().findChild<QPushButton *>("btbtnDeleteBL");
    QTest::mouseClick(remove, Qt::LeftButton);
    // Goes on directly after the single click, like an impatient user. The first click took the
    // marked bill and left none marked, so these clicks find nothing to remove.
    QTest::mouseDClick(remove, Qt::LeftButton);
    QTest::keyClick(&bills, Qt::Key_Delete); // nor do the keys go on with what nobody has marked
    EXPECT_EQ(bills.rows()->recordCount(), before - 1);
    bills.selectRow(0);
    // With a row marked the key does remove it, so the key press before this failed only for want
    // of a mark.
    QTest::keyClick(&bills, Qt::Key_Delete);
    EXPECT_EQ(bills.rows()->recordCount(), before - 2);

    // A save marks none either, and keeps the one that is marked.
    EXPECT_TRUE(page().save());
    QTest::keyClick(&bills, Qt::Key_Delete);
    EXPECT_EQ(bills.rows()->recordCount(), before - 2);
    bills.selectRow(2);
    // Of A to E, B and A are gone. Row 2 of C, D and E is E.
    const QString marked = bills.rows()->text("MASTER_REF");
    add("AA"); // it will stand before them
    // Adding AA has moved the current row, so the bill that was marked is made current again
    // before the save.
    bills.rows()->locate({"MASTER_REF"}, {marked});
    EXPECT_TRUE(page().save());
    EXPECT_EQ(bills.rows()->text("MASTER_REF"), marked);
    // AA now stands first and pushes E from row 2 to row 3. If nothing were selected, value(0)
    // would give an invalid index with row -1 instead of a crash.
    EXPECT_EQ(bills.selectionModel()->selectedRows().value(0).row(), 3);
}

TEST_F(DeletionOfBills, AFindingSelectsItsBill)
{
    // The line break in the remark of bill 2, which is A, gives the validation something to
    // report.
    updateData("DELTA_MASTER", {{"REMARKS", "two\nlines"}}, key.where().is("MASTER_ID", 2));
    ASSERT_TRUE(showMessage(key));
    Grid &bills = *page().form().grid("lstbxDeletionBL");
    // Taken once and kept through the changes below, so the positions have to lead to the right
    // bill even when its number is another.
    const QList<Finding> findings = validateMessage(key).findings;
    const auto chosen = [&] {
        // Starts on another row, so that the right bill at the end proves that the finding has
        // moved the selection.
        bills.selectRow(1);
        for (const Finding &finding : findings)
            if (finding.text.contains("line"))
                openWindow("EMDL01")->showFinding(finding.position);
        return bills.rows()->text("MASTER_REF");
    };
    EXPECT_EQ(chosen(), "A");
    add("C");
    EXPECT_TRUE(page().save()); // numbers them anew
    // The save has made bill 2 into bill 1, and the old finding still leads to A.
    EXPECT_EQ(chosen(), "A");
    // A is still selected from the call before, so it is A that goes.
    page().findChild<QPushButton *>("btbtnDeleteBL")->click();
    const MessageAnswers answers;
    // B and C are left and row 1 is C. The finding has no bill any more, so the selection stays
    // where the lambda put it.
    EXPECT_EQ(chosen(), "C");
    EXPECT_EQ(answers.messages().value(0), QString("What this line leads to is no longer in the message."));
}

TEST_F(DeletionOfBills, TheSecondUserReads)
{
    // The mark in the row and the lock held by the other workstation go together here: the message
    // is in use by U2 at this moment.
    updateData("DELTA_CM", {{"LOCK_USR", "U2;"}}, key.where());
    lockElsewhere("U2");
    ASSERT_TRUE(showMessage(key));
    EXPECT_TRUE(openWindow("EMDL01")->isReadOnly());
    // The keys reach a page that is only read, so nothing may arrive in the list.
    add("X");
    EXPECT_FALSE(page().isChanged());
    for (const char *command : {"tlbtnValidate", "tlbtnSend", "actnDeletionBLSave"})
        EXPECT_FALSE(openWindow("EMDL01")->findChild<QAction *>(command)->isEnabled()) << command;
    EXPECT_TRUE(openWindow("EMDL01")->close());
    // Closing takes away only one's own mark, never that of the user who is at work.
    EXPECT_EQ(header().text("LOCK_USR"), "U2;");
}

// The first user's mark got lost while his computer slept. A save replaces the whole list.
TEST_F(DeletionOfBills, WhoeverWentOnWithItIsSafeFromTheFirstUser)
{
    ASSERT_TRUE(showMessage(key));
    lockElsewhere("U2");
    const QStringList before = storedBills();
    add("X");
    updateData("DELTA_CM", {{"LOCK_USR", "U2;"}}, key.where()); // works on it
    // The two refused saves are confirmed with OK, and mrNo remains for the refresh, which is to
    // drop the typed X.
    const MessageAnswers answers {mrOk, mrOk, mrNo};
    EXPECT_FALSE(page().save());
    // The mark is gone, so only the changed MODIFIEDUID can tell that the message is no longer the
    // one that was loaded.
    updateData("DELTA_CM", {{"LOCK_USR", ""}, {"MODIFIEDUID", "U2"}}, key.where()); // has saved something, and left
    EXPECT_FALSE(page().save());
    EXPECT_EQ(storedBills(), before);
    EXPECT_EQ(answers.messages().join("").count("Somebody else works on this"), 2);

    EXPECT_TRUE(openWindow("EMDL01")->refresh()); // without what was typed
    // The refresh has loaded the current state and set the mark again, which is why the next save
    // succeeds.
    EXPECT_EQ(header().text("LOCK_USR"), "U1;");
    add("X");
    EXPECT_TRUE(page().save());
}

// Customs have deleted the bills, and there is no next version.
TEST_F(DeletionOfBills, AnAcknowledgedOneIsOnlyRead)
{
    updateData("DELTA_CM", {{"STATUS", SetGenStatus(gsACK, 1)}}, key.where());
    ASSERT_TRUE(openMessage(key));
    EXPECT_TRUE(openWindow("EMDL01")->isReadOnly());
    for (const char *command : {"tlbtnValidate", "tlbtnSend", "actnDeletionBLSave"})
        EXPECT_FALSE(openWindow("EMDL01")->findChild<QAction *>(command)->isEnabled()) << command;
    // Opened only for reading, the message gets no mark, so it keeps nobody else out.
    EXPECT_EQ(header().text("LOCK_USR"), "");
}

TEST_F(DeletionOfBills, WhatCouldNotBeSavedIsNotSigned)
{
    updateData("DELTA_CM", {{"STATUS", 3}}, key.where());
    MessageWindow *window = showMessage(key);
    page().form().enter("wRefNo", "V1");
    // Signing has to save the typed reference first, and that is the statement which fails.
    refuse("UPDATE", "DELTA_CM");
    data.entries.clear();
    MessageAnswers answers {mrYes, mrOk};
    window->sign();
    allow("DELTA_CM");
    EXPECT_EQ(answers.messages().size(), 2); // the question, and one error
    // An assertion, as first() must not be called on an empty list.
    ASSERT_EQ(data.entries.size(), 1);
    EXPECT_TRUE(data.entries.first().contains("FAILED"));
    // The failure neither closes the window nor replaces it, and what was typed is still there to
    // be saved.
    EXPECT_EQ(openWindow("EMDL01"), window);
    EXPECT_EQ(page().form().text("wRefNo"), "V1");
    EXPECT_TRUE(page().isChanged());
    EXPECT_EQ(storedBills().size(), 2);
    EXPECT_FALSE(header().toBool("TOTALLOCK"));
    // The same page saves once the table accepts updates again, so the failure has left no state
    // behind that blocks it.
    EXPECT_TRUE(page().save());
    EXPECT_TRUE(data.entries.last().contains("V1")); // as it was saved
}
