/*
 * Drives the manifest editor as a user would and compares what its pages show with what the
 * database then holds. The fixture stores manifest U and its outline; a test opens the window,
 * moves between nodes, types, saves or deletes, and often plays a colleague by writing to the
 * tables directly. The current user is shared state in data.user, and the open window is reached
 * through the global frmCargoManifest. Modal dialogs block the call that opens them, so a zero
 * timer that answers them must be set up before that call. The tests at the end need no window:
 * they feed headers and field texts to the rules for sections, fields and ports.
 */
#include "commkit/CustDialogs.h"
#include "platform/data/records.h"
#include "platform/ui/groupbox.h"
#include "platform/ui/reveal.h"
#include "tests/support/database.h"
#include "vexo/bills/pagerules.h"
#include "vexo/manifest/cargomanifest.h"
#include "vexo/manifest/vexo_batch_update.h"
#include "vexo/manifest/vexo_main.h"
#include "vexo/outline/listpage.h"
#include "vexo/outline/records.h"
#include "vexo/window/findingsmodel.h"
#include "vexo/window/page.h"
#include "vexo/window/vexo_log_vmcm.h"
#include "vexo_comm/questions.h"

#include <QAction>
#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QScopeGuard>
#include <QTableView>
#include <QTest>
#include <QTimer>
#include <QTreeView>

namespace {

// A path alternates records and the folders below them: item1 reads as bill 3, its folder 0,
// consignment 1, its folder 0, cargo item 1. So item1.parent() is the folder of items,
// item1.cut(4) the consignment and item1.cut(3) the folder of consignments.
const NodePath general {General}, bills {Master}, bill3 {Master, 3}, item1 {Master, 3, 0, 1, 0, 1};

// The three bill references differ in case and in where "AB" stands, which the searches rely on.
// Bill 3 alone has a consignment and a cargo item; bills 1 and 2 serve where a record without
// anything below it is needed.
class EditorTest : public DatabaseTest
{
protected:
    EditorTest()
    {
        // The global points at a member of the fixture, so the destructor has to clear it before
        // that member is gone.
        aVexo_common = &common;
        insertData("M_CM",
            {{"UMR", "U"}, {"SID", "S"}, {"VERSION", 1}, {"STATEMENT", "1"}, {"TXPRT_MODE", "1"}, {"IO_BOUND", "I"},
                {"MASTER_SEQ", 4}});
        // MASTER_SEQ, CON_SEQ and CARGO_SEQ hold the next id to be given out: a bill added to this
        // manifest becomes 4, a consignment added to bill 3 becomes 2.
        insertRows("M_MASTER", {"UMR", "MASTER_ID", "MASTER_REF", "CON_SEQ"},
            {{"U", 1, "AB1", 1}, {"U", 2, "ab12", 1}, {"U", 3, "XAB", 2}});
        insertData("M_CNSGNT", {{"UMR", "U"}, {"MASTER_ID", 3}, {"CON_ID", 1}, {"CARGO_SEQ", 2}});
        insertData("M_CARGO", {{"UMR", "U"}, {"MASTER_ID", 3}, {"CON_ID", 1}, {"CARGO_ID", 1}, {"GOOD_DESC", "A_1"}});
        BuildManifestTree("U");
    }
    ~EditorTest() override
    {
        // The window goes while aVexo_common still points at a live object. If a test has closed
        // it already, the pointer is null and the delete does nothing.
        delete frmCargoManifest;
        aVexo_common = nullptr;
    }
    // LOCK_USR is a list in which a semicolon closes each name, as in "U1;XU1;". An empty text
    // means that nobody is there.
    QString usersOn(const NodePath &node) { return selectRow("M_TREE", outlineRow(key, node)).text("LOCK_USR"); }
    QString usersOfManifest() { return selectRow("M_CM", key.where()).text("LOCK_USR"); }
    // A colleague has the manifest open at another workstation, and stands on that node.
    void enterElsewhere(const QString &user, const NodePath &node)
    {
        // A colleague's presence takes three things: his lock, his name on the manifest and his
        // name on the node. The manifest's list is appended to, since the window under test may
        // have entered its own user already, while the node's list is replaced.
        lockElsewhere(user);
        updateData("M_CM", {{"LOCK_USR", usersOfManifest() + user + ";"}}, key.where());
        updateData("M_TREE", {{"LOCK_USR", user + ";"}}, outlineRow(key, node));
    }
    // Clicks are answered from the event loop.
    void click(const NodePath &node)
    {
        auto *tree = frmCargoManifest->findChild<OutlineView *>("VSTree");
        tree->setCurrentIndex(static_cast<OutlineModel *>(tree->model())->find(node));
        QCoreApplication::processEvents();
    }
    static void acceptNextDialog()
    {
        // Has to be called directly before what opens the dialog. The timer fires in the dialog's
        // own event loop; if events were processed earlier, there would be no modal widget to
        // accept.
        QTimer::singleShot(0, [] { static_cast<QDialog *>(QApplication::activeModalWidget())->accept(); });
    }
    void chooseStatement(Qt::Key step)
    {
        // The arrow key moves the statement one entry up or down from the present one, and Return
        // on the OK button then accepts. An ASSERT inside the lambda leaves just the lambda, not
        // the test.
        QTimer::singleShot(0, [step] {
            auto *settings = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            ASSERT_TRUE(settings);
            QTest::keyClick(settings->findChild<QComboBox *>("cmbxStatement"), step);
            QTest::keyClick(settings->findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok), Qt::Key_Return);
        });
        // Works from the General page, which owns this action. The trigger returns once the dialog
        // is closed, so callers can read the database right afterwards.
        page().findChild<QAction *>("actnGeneralAdvanced")->trigger();
    }
    // What customs read of as changed.
    QString marked()
    {
        // Gives table name and last key column of the marked records, such as "M_MASTER1
        // M_CARGO2". The ids above are left out, so the text doesn't tell which bill a cargo item
        // belongs to.
        QStringList records;
        for (const char *table : {"M_MASTER", "M_CNSGNT", "M_CARGO"})
            for (const Row row : selectRows(table, key.where().is("AMEND", true)))
                records << table + row.text(Catalogue::instance().table(table).key.last());
        return records.join(' ');
    }
    template <class T = RecordPage>
    T &page()
    {
        // The window must be open on a page of type T, as the cast result is used unchecked. The
        // reference is good until the window moves to another page, so tests ask for it anew after
        // a move.
        return *qobject_cast<T *>(frmCargoManifest->page());
    }
    void type(const char *control, const QString &text)
    {
        // The keys go to the control itself and are added to what it holds. To replace a text,
        // select it first.
        QWidget *field = page().form().control(control);
        field->setFocus();
        QTest::keyClicks(field, text);
    }

    // Must outlive the window, which is why the destructor deletes the window in its body, before
    // members are destroyed.
    TVexo_common common;
    const MessageKey key {"EMCM01", {"U"}};
};

}

TEST_F(EditorTest, WhoIsFirstOnANodeEditsIt)
{
    lockElsewhere("U1"); // both are logged in
    lockElsewhere("XU1");
    TfrmCargoManifest *first = openCargoManifest("U");
    EXPECT_EQ(usersOfManifest(), "U1;");
    data.user = "XU1"; // ends like the other one
    TfrmCargoManifest second("U");
    EXPECT_EQ(usersOfManifest(), "U1;XU1;");
    EXPECT_EQ(usersOn(general), "U1;XU1;");
    EXPECT_TRUE(second.isReadOnly());
    EXPECT_FALSE(first->isReadOnly());

    // A window acts for whoever data.user names at that moment, so the user is switched before
    // each step. Taking U1 out of "U1;XU1;" must leave "XU1;": searching for the bare text "U1;"
    // would also hit the end of the other name.
    data.user = "U1";
    EXPECT_TRUE(first->moveTo(bill3));
    EXPECT_EQ(usersOn(general), "XU1;");
    EXPECT_EQ(usersOn(bill3), "U1;");

    data.user = "XU1";
    // This window lives on the stack, so Qt must not delete it when it closes.
    second.setAttribute(Qt::WA_DeleteOnClose, false);
    EXPECT_TRUE(second.close());
    EXPECT_EQ(usersOfManifest(), "U1;");
    data.user = "U1";
    // Closing a window that deletes itself merely schedules the deletion for the event loop, so
    // the object can still be called on the next line. It must then refuse to move, or it would
    // put its user's mark back on a node that nobody would clear.
    EXPECT_TRUE(first->close());
    EXPECT_FALSE(first->moveTo(bill3)); // by a click that came with the last one
    EXPECT_EQ(usersOfManifest(), "");
    EXPECT_EQ(usersOn(bill3), "");
    EXPECT_TRUE(frmCargoManifest.isNull());
}

// Each keeps its own edits: the rows of a page are its own.
TEST_F(EditorTest, TwoManifestsStandSideBySide)
{
    insertData("M_CM", {{"UMR", "V"}, {"SID", "S"}, {"VERSION", 1}, {"STATEMENT", "1"}, {"TXPRT_MODE", "1"}, {"IO_BOUND", "I"}});
    BuildManifestTree("V");
    TfrmCargoManifest first("U"), second("V");
    // The fixture's page() knows one window only, so the pages are taken from the editor passed
    // in. Both headers are edited before either is saved: if they shared rows, the second text
    // would end up in both manifests.
    const auto header = [](TfrmCargoManifest &editor) { return qobject_cast<RecordPage *>(editor.page()); };
    header(first)->form().enter("wRefNo", "ONE");
    header(second)->form().enter("wRefNo", "TWO");
    EXPECT_TRUE(header(first)->save());
    EXPECT_TRUE(header(second)->save());
    EXPECT_EQ(selectRow("M_CM", {{"UMR", "U"}}).text("MFT_REF_NO"), "ONE");
    EXPECT_EQ(selectRow("M_CM", {{"UMR", "V"}}).text("MFT_REF_NO"), "TWO");
}

TEST_F(EditorTest, BillsAreAddedAndDeletedBesideAColleague)
{
    enterElsewhere("XU1", bills);
    TfrmCargoManifest *editor = openCargoManifest("U");
    // A list may be worked in by several users at once. The colleague's mark on the node of the
    // bills doesn't make it read-only, whereas the same mark on a single bill would, as the next
    // test shows.
    EXPECT_TRUE(editor->moveTo(bills));
    EXPECT_FALSE(editor->isReadOnly());
    EXPECT_TRUE(editor->page()->findChild<QAction *>("actnMasterDelete")->isEnabled());
}

TEST_F(EditorTest, APageOpensWhenTheColleagueHasLeft)
{
    // The colleague is there first, so the page opens read-only although the user's own mark is
    // set as well.
    enterElsewhere("XU1", bill3);
    TfrmCargoManifest *editor = openCargoManifest("U");
    EXPECT_TRUE(editor->moveTo(bill3));
    EXPECT_TRUE(editor->isReadOnly());
    // What remains when XU1 has left: this user's mark, which was set when he opened the page to
    // read.
    updateData("M_TREE", {{"LOCK_USR", "U1;"}}, outlineRow(key, bill3));
    data.rights = [](const QString &, Right) { return false; }; // withdrawn: nobody hears of it before he asks for something
    EXPECT_TRUE(QTest::qWaitForWindowActive(editor));
    QCoreApplication::processEvents();
    EXPECT_TRUE(editor->isReadOnly());
    {
        // Without the right, coming back to the window leaves the page read-only. The reason is
        // given when the user asks for something, here a validation.
        const MessageAnswers answers;
        editor->validate();
        EXPECT_EQ(answers.messages(), QStringList("You have no right to open messages of this company."));
    }
    data.rights = [](const QString &, Right) { return true; };
    // The window is active already, so no real activation would follow. The event is sent by hand,
    // and the queue is then emptied because the page isn't looked at again before that.
    QEvent back(QEvent::ActivationChange);
    QCoreApplication::sendEvent(editor, &back);
    QCoreApplication::processEvents();
    EXPECT_FALSE(editor->isReadOnly());
}

// A program that was killed leaves its user's marks behind, and so does a commit whose answer got lost.
TEST_F(EditorTest, MarksOfUsersWhoAreGoneKeepNobodyOut)
{
    // LOST still holds a lock and a mark on the node but isn't named on the manifest. KILLED is
    // named on both, but holds no lock. Neither counts as present, since a mark needs the lock and
    // the manifest's entry to back it.
    lockElsewhere("LOST");
    updateData("M_TREE", {{"LOCK_USR", "LOST;"}}, outlineRow(key, bill3)); // the manifest isn't open there any more
    TfrmCargoManifest *editor = openCargoManifest("U");
    // Written after opening, so U1 has to be part of the text: it replaces the mark that the
    // window has just set.
    updateData("M_CM", {{"LOCK_USR", "KILLED;U1;"}}, key.where());
    updateData("M_TREE", {{"LOCK_USR", "KILLED;"}}, outlineRow(key, {Containers}));
    for (const NodePath &node : {bill3, NodePath {Containers}}) {
        EXPECT_TRUE(editor->moveTo(node));
        EXPECT_FALSE(editor->isReadOnly());
        // Entering a node clears out the stale names too, instead of adding U1 behind them. The
        // manifest's own list loses KILLED in the same way.
        EXPECT_EQ(usersOn(node), "U1;");
    }
    EXPECT_EQ(usersOfManifest(), "U1;");
}

TEST_F(EditorTest, TextInAnOpenCellIsAskedFor)
{
    insertData("M_SD", {{"UMR", "U"}, {"MASTER_ID", 3}, {"CON_ID", 1}, {"CARGO_ID", 1}, {"SD_ID", 1}, {"DOC_REF", "D1"}});
    TfrmCargoManifest *editor = openCargoManifest("U");
    editor->moveTo(item1);
    Grid *documents = page().form().grid("wdbgrdSD");
    // Typing goes to QApplication::focusWidget(), which exists only while a window of the program
    // is active.
    EXPECT_TRUE(QTest::qWaitForWindowActive(editor));
    documents->setFocus();
    // Opens the cell's editor, and D2 takes the place of D1 in it. The cell is never left, so
    // closing has to collect the text from the open editor, or it would see no change and ask
    // nothing.
    documents->edit(documents->model().index(0, 0));
    QTest::keyClicks(QApplication::focusWidget(), "D2");
    MessageAnswers answers {mrYes};
    EXPECT_TRUE(editor->close());
    EXPECT_EQ(answers.messages().size(), 1);
    EXPECT_EQ(selectRow("M_SD", key.where()).text("DOC_REF"), "D2");
}

TEST_F(EditorTest, ACellThatIsSavedInBetweenIsTypedOn)
{
    TfrmCargoManifest *editor = openCargoManifest("U");
    editor->moveTo(item1);
    EXPECT_TRUE(QTest::qWaitForWindowActive(editor));
    // Each part is typed and then saved with the cell still open. The second document starts with
    // a save of an empty row, which must not use up an id, and "INV " has to keep its trailing
    // space so that typing on gives "INV 12" under id 2.
    for (const QStringList &parts : {QStringList {"D1"}, QStringList {"", "INV ", "12"}}) {
        QTest::mouseClick(page().findChild<QWidget *>("btbtnSDAdd"), Qt::LeftButton);
        for (const QString &typed : parts) {
            QTest::keyClicks(QApplication::focusWidget(), typed);
            page().findChildren<QAction *>(QRegularExpression("Save$")).first()->trigger();
        }
    }
    EXPECT_EQ(selectRow("M_SD", key.where().is("SD_ID", 1)).text("DOC_REF"), "D1");
    EXPECT_EQ(selectRow("M_SD", key.where().is("SD_ID", 2)).text("DOC_REF"), "INV 12");
}

TEST_F(EditorTest, ABranchThatAColleagueHasEnteredStays)
{
    // The mark is on the cargo item, two levels below the bill that is to go. Deleting a bill
    // therefore has to look through its whole branch.
    updateData("M_TREE", {{"LOCK_USR", "XU1;"}}, outlineRow(key, item1));
    // The deletion runs inside a transaction that is never committed, since it is expected to
    // fail.
    const Transaction aborted;
    EXPECT_THROW(deleteRecords(cargoManifest, key, {}, {3}), Error);
}

// A record that can't be read must not show the one before it, which would then be changed in its place.
TEST_F(EditorTest, ARecordThatCannotBeReadIsNotShown)
{
    TfrmCargoManifest *editor = openCargoManifest("U");
    editor->moveTo(bill3);
    // Takes the bill's row but leaves its line in the outline, so the node can still be asked for.
    // Afterwards there is no page at all, and the user gets on by moving to a record that can be
    // read.
    deleteData("M_MASTER", {{"UMR", "U"}, {"MASTER_ID", 1}});
    MessageAnswers answers {mrOk};
    EXPECT_FALSE(editor->moveTo({Master, 1}));
    EXPECT_EQ(answers.messages().size(), 1);
    EXPECT_FALSE(editor->page());
    EXPECT_TRUE(editor->moveTo(bill3));
    EXPECT_EQ(page().form().text("wdbedtMRefer"), "XAB");
}

TEST_F(EditorTest, ThePageNeverBelongsToAHiddenNode)
{
    openCargoManifest("U");
    auto *tree = frmCargoManifest->findChild<OutlineView *>("VSTree");
    // The tests know these actions by position: the third expands the outline and the last one
    // collapses it.
    tree->actions().at(2)->trigger(); // expands all
    EXPECT_TRUE(tree->isExpanded(static_cast<OutlineModel *>(tree->model())->find(item1.parent())));
    frmCargoManifest->moveTo(item1);
    type("dbmShipMarks", "N");
    // Returns whether the branch around the current node is open afterwards. The events have to
    // run first, because the outline reacts to the collapse from the event loop.
    const auto collapseAll = [&] {
        tree->actions().last()->trigger();
        QCoreApplication::processEvents();
        return tree->isExpanded(tree->currentIndex().parent());
    };
    // The typed N makes leaving the page ask about saving. Cancel keeps the item and reopens its
    // branch; No drops the edit and moves to the node of the bills, the nearest one still visible
    // in a collapsed outline.
    MessageAnswers answers {mrCancel, mrNo};
    EXPECT_TRUE(collapseAll()); // the user stays, so the branch is open again
    EXPECT_EQ(frmCargoManifest->node(), item1);
    collapseAll();
    EXPECT_EQ(frmCargoManifest->node(), bills);
    EXPECT_EQ(usersOn(bills), "U1;");
}

TEST_F(EditorTest, AFailedSaveKeepsTheEditsAndTheNode)
{
    openCargoManifest("U")->moveTo(item1);
    type("dbmShipMarks", "NO MARKS");
    // The new document and the changed marks are saved together. With updates of M_CARGO refused,
    // neither may remain, so M_SD is expected to be empty afterwards.
    DataSet &documents = *page().form().grid("wdbgrdSD")->rows();
    documents.append({{"DOC_REF", "D1"}});
    refuse("UPDATE", "M_CARGO");
    data.entries.clear();
    MessageAnswers answers {mrYes};
    click(general);
    EXPECT_EQ(answers.messages().size(), 2); // the question, and one error
    EXPECT_EQ(frmCargoManifest->node(), item1);
    EXPECT_EQ(countRows("M_SD", key.where()), 0);
    ASSERT_EQ(data.entries.size(), 1);
    EXPECT_TRUE(data.entries.first().contains("FAILED"));

    // The page still holds the edits, so saving again is enough. The document gets id 1 and SD_SEQ
    // becomes 2, which shows that the failed attempt used up no number.
    allow("M_CARGO");
    EXPECT_TRUE(frmCargoManifest->page()->save());
    EXPECT_EQ(selectRow("M_SD", key.where()).toInt("SD_ID"), 1);
    const Row cargo = selectRow("M_CARGO", key.where());
    EXPECT_EQ(cargo.toInt("SD_SEQ"), 2);
    EXPECT_EQ(cargo.text("MARKS_NOS"), "NO MARKS");
}

TEST_F(EditorTest, TheSaveQuestionIsHeeded)
{
    openCargoManifest("U")->moveTo(bill3);
    type("wTraffic", "T");
    {
        // Cancel has to hold for a move to another node as well as for closing: node, text and the
        // user's mark on the manifest stay.
        MessageAnswers answers {mrCancel};
        click(bills);
        EXPECT_EQ(frmCargoManifest->node(), bill3);
        EXPECT_EQ(page().form().text("wTraffic"), "T");
        EXPECT_FALSE(frmCargoManifest->close());
        EXPECT_EQ(usersOfManifest(), "U1;");
    }
    {
        QList<TMsgDlgButtons> offered;
        // Replaces the responder for this block to record which buttons are offered, and puts the
        // former one back at its end. Closing offers Cancel, the exit button just Yes and No; an
        // answer of cancel leaves the typed text in place after both.
        const QScopedValueRollback<decltype(messageResponder)> asked(
            messageResponder, [&](const QString &, TMsgDlgButtons buttons) {
                offered << buttons;
                return mrCancel;
            });
        frmCargoManifest->close(); // at its title bar, or with the program
        frmCargoManifest->findChild<QAction *>("tlbtnExit")->trigger();
        EXPECT_EQ(offered, QList<TMsgDlgButtons>({mbYesNoCancel, mbYesNo}));
        EXPECT_EQ(page().form().text("wTraffic"), "T");
    }
    // No discards the edit, so the move succeeds and the column in the database is still null.
    MessageAnswers answers {mrNo};
    click(bills);
    EXPECT_EQ(frmCargoManifest->node(), bills);
    EXPECT_TRUE(selectRow("M_MASTER", {{"UMR", "U"}, {"MASTER_ID", 3}}).isNull("TRAFFIC"));
}

TEST_F(EditorTest, ASaveTakesTheValidationBack)
{
    updateData("M_CM", {{"STATUS", 482}, {"VALIDATING", true}}, key.where());
    openCargoManifest("U")->moveTo(bill3);
    // A save without changes writes nothing, so the status 482 stays. One changed field is enough
    // to bring the status down to 257 and to end a validation that is under way.
    EXPECT_TRUE(page().save()); // nothing has changed
    EXPECT_EQ(selectRow("M_CM", key.where()).toInt("STATUS"), 482);
    page().form().enter("wTraffic", "T");
    EXPECT_TRUE(page().save());
    const Row manifest = selectRow("M_CM", key.where());
    EXPECT_EQ(manifest.toInt("STATUS"), 257); // queried, prepared
    EXPECT_FALSE(manifest.toBool("VALIDATING"));
}

TEST_F(EditorTest, RecordsAreAddedAtEveryLevelAndDeletedWithWhatIsBelow)
{
    // Adding must not trust the counter. For bill 3 it says 1, which is taken, so the new
    // consignment becomes 2 and the counter goes on to 3.
    updateData("M_MASTER", {{"CON_SEQ", 1}}, {{"UMR", "U"}, {"MASTER_ID", 3}}); // lags behind: consignment 1 exists
    TfrmCargoManifest *editor = openCargoManifest("U");
    editor->moveTo({Master, 1});
    // The argument is the level: 0 a bill, 1 a consignment, 2 a cargo item. The record goes below
    // the one the user stands on, and the editor moves to it, so that the next call can add one
    // level further down.
    EXPECT_TRUE(editor->addRecord(1));
    EXPECT_EQ(editor->node(), (NodePath {Master, 1, 0, 1}));
    EXPECT_TRUE(editor->addRecord(2));
    EXPECT_EQ(editor->node(), (NodePath {Master, 1, 0, 1, 0, 1}));
    type("mCargoDesc", "TOYS");
    EXPECT_TRUE(page().save());
    editor->moveTo(bill3);
    EXPECT_TRUE(editor->addRecord(1));
    EXPECT_EQ(editor->node(), (NodePath {Master, 3, 0, 2}));
    EXPECT_EQ(selectRow("M_MASTER", {{"UMR", "U"}, {"MASTER_ID", 3}}).toInt("CON_SEQ"), 3);

    // The outline's line can't be written, so the whole addition has to be undone, including the
    // step of CON_SEQ. That is why the next consignment becomes 3 and not 4.
    refuse("INSERT", "M_TREE");
    {
        MessageAnswers answers {mrOk};
        EXPECT_FALSE(editor->addRecord(1));
    }
    allow("M_TREE");
    EXPECT_TRUE(editor->addRecord(1)); // the refused one left no gap
    EXPECT_EQ(editor->node(), (NodePath {Master, 3, 0, 3}));

    // Bill 1 now has a consignment and a cargo item. That deleting the bill fails when rows of
    // M_CARGO can't be deleted shows that the deletion reaches down to them.
    refuse("DELETE", "M_CARGO");
    const Transaction aborted;
    EXPECT_THROW(deleteRecords(cargoManifest, key, {}, {1}), Error);
}

// Nobody need type anything more into it.
TEST_F(EditorTest, WhatAnAmendmentAddsIsMarked)
{
    // One bill is added in each case, starting at id 4, so the second case makes bill 5 and the
    // fourth bill 7. Marks are expected from version 2 on; with statement 2 they also need
    // STATEIISENT to be set.
    const struct
    {
        int version;
        const char *statement;
        bool secondSent;
        const char *marked;
    } cases[] {{1, "1", false, ""}, {2, "1", false, "M_MASTER5 M_CNSGNT1 M_CARGO1"}, {2, "2", false, ""},
        {2, "2", true, "M_MASTER7 M_CNSGNT1 M_CARGO1"}};
    for (const auto &one : cases) {
        // Set before the window opens, so that it starts out with the header of this case.
        updateData(
            "M_CM", {{"VERSION", one.version}, {"STATEMENT", one.statement}, {"STATEIISENT", one.secondSent}}, key.where());
        TfrmCargoManifest *editor = openCargoManifest("U");
        EXPECT_TRUE(editor->moveTo(bills));
        // Adding a bill asks for its reference in a dialog, while the two levels below need none.
        // The number of bills in the text keeps the references distinct from case to case.
        QTimer::singleShot(0, [&] {
            auto *dialog = static_cast<QDialog *>(QApplication::activeModalWidget());
            dialog->findChild<QLineEdit *>("edtMasterRef")->setText(QStringLiteral("NEW%1").arg(countRows("M_MASTER")));
            dialog->accept();
        });
        for (int level = 0; level < 3; ++level)
            EXPECT_TRUE(editor->addRecord(level));
        EXPECT_EQ(marked(), one.marked);
        // The next case opens a window of its own and must find no marks from this one, as
        // marked() looks at the whole manifest.
        delete editor;
        common.clearAmendments(key.where());
    }
}

TEST_F(EditorTest, DeletingTheLastRecordTakesItsFolder)
{
    {
        // The third argument names the records above, the fourth those to delete on the level this
        // gives: first consignment 1 of bill 3, then bill 1 itself. Consignment 1 takes the
        // manifest's one cargo item with it.
        Transaction t;
        deleteRecords(cargoManifest, key, {3}, {1});
        deleteRecords(cargoManifest, key, {}, {1});
        t.commit();
    }
    EXPECT_EQ(countRows("M_CARGO", key.where()), 0);
    // The folder of consignments goes with the last of them, and bill 3 no longer claims to have
    // children. The node of the bills keeps its flag, because bills 2 and 3 are left.
    EXPECT_EQ(countRows("M_TREE", outlineBranch(key, {Master, 3, 0})), 0);
    EXPECT_FALSE(selectRow("M_TREE", outlineRow(key, bill3)).toBool("HAS_CHILD"));
    EXPECT_TRUE(selectRow("M_TREE", outlineRow(key, bills)).toBool("HAS_CHILD")) << "two bills remain";
}

TEST_F(EditorTest, AWagonIsTypedWhereContainersAreHidden)
{
    updateData("M_CM", {{"TXPRT_MODE", "2"}}, key.where());
    updateData("M_CARGO", {{"CONTAINERIZED", false}}, key.where());
    openCargoManifest("U")->moveTo(item1);
    ASSERT_TRUE(QTest::qWaitForWindowActive(frmCargoManifest));
    // The button adds a row and starts typing in it. That has to be in a column the user can see,
    // here the wagon number.
    QTest::mouseClick(page().findChild<QWidget *>("btbtnEQAdd"), Qt::LeftButton);
    ASSERT_TRUE(QApplication::focusWidget());
    // 36 characters are typed and 35 are stored, the letter in upper case: the surplus one is cut
    // off at the end.
    QTest::keyClicks(QApplication::focusWidget(), "w1" + QString(34, '7')); // one character more than a manifest file may have
    EXPECT_TRUE(page().save());
    EXPECT_EQ(selectRow("M_EQPT", key.where()).text("WAGON_NO"), "W1" + QString(33, '7'));
}

TEST_F(EditorTest, ForwardersAreLookedUpWhereNothingCanBeChanged)
{
    insertData("M_FWDR", {{"UMR", "U"}, {"FWDR_ID", "F1"}});
    updateData("M_CNSGNT", {{"FWDR1", "F1"}}, key.where());
    // The colleague has to be in the consignment before the window gets there, so that the page
    // opens read-only.
    enterElsewhere("U2", {Master, 3, 0, 1});
    openCargoManifest("U")->moveTo({Master, 3, 0, 1});
    ASSERT_TRUE(frmCargoManifest->isReadOnly());
    // Forwarder 1 is filled in, so its details can be looked up even here, in a dialog whose
    // buttons for choosing and adding are disabled. Forwarder 2 is empty and the port could only
    // be changed, so their buttons are disabled.
    page().findChild<QAbstractButton *>("spdbtnFwdr")->click();
    auto *forwarders = frmCargoManifest->findChild<QDialog *>("frmFwdrSearch");
    ASSERT_TRUE(forwarders);
    for (const char *name : {"btbtnOK", "btbtnAdd"})
        EXPECT_FALSE(forwarders->findChild<QAbstractButton *>(name)->isEnabled()) << name;
    EXPECT_FALSE(page().findChild<QAbstractButton *>("spdbtnFwdr2")->isEnabled());
    EXPECT_FALSE(page().findChild<QAbstractButton *>("spdbtnLoadPort")->isEnabled());
}

TEST_F(EditorTest, APackageTypeComesBackWithWhatDescribesIt)
{
    insertRows("PACKAGE", {"LANG_ID", "CODE", "DESCRIPTION"}, {{"en", "ST", "Sheet"}, {"en", "NF", "Not found"}});
    // The item starts with code NF and a description of its own, which differs from the text that
    // the code table has for NF.
    updateData("M_CARGO", {{"CAR_PKGTYPE", "NF"}, {"CAR_PKGDESC", "Frames"}}, {});
    TfrmCargoManifest *editor = openCargoManifest("U");
    editor->moveTo(item1);
    // Replaces a field's text by typing, closes the list of codes if that has opened one, and
    // returns the description that the page now holds.
    const auto described = [&](const char *control, const char *text) {
        static_cast<QLineEdit *>(page().form().control(control))->selectAll();
        type(control, text);
        if (auto *list = frmCargoManifest->findChild<QDialog *>("frmVexoCodeSelect"))
            list->reject();
        return page().rows().text("CAR_PKGDESC");
    };
    // On its way to STE the field holds ST, a valid code meaning Sheet. As STE isn't a code, the
    // description must be the old one in the end.
    EXPECT_EQ(described("wPackType", "STE"), "Frames"); // the word has opened a list
    EXPECT_EQ(described("wdbedtPackDesc", "Steel frames"), "Steel frames");
    // ST brings in its own description, and going back to NF restores "Steel frames", the text
    // last typed for it. Cancelling forgets this memory: after it, the description is "Frames"
    // again, as stored.
    EXPECT_EQ(described("wPackType", "ST"), "Sheet");
    EXPECT_EQ(described("wPackType", "NF"), "Steel frames");
    described("wdbedtPackDesc", "x");
    page().cancel();
    EXPECT_EQ(described("wPackType", "STE"), "Frames");
    EXPECT_EQ(pages::textOf(editor->codes("PACKAGE"), "NF"), "Other package"); // in the list of cargo items
}

TEST_F(EditorTest, ARecordThatAColleagueAddedIsFoundInTheOutline)
{
    openCargoManifest("U")->moveTo(bills);
    // Added in the database alone, so the open window doesn't know of it. The search reads the
    // list anew and finds it in the last row; opening it must also put bill 4 into the outline.
    insertRecord(cargoManifest, key, 0, {}, {{"MASTER_REF", "NEW"}});
    page<ListPage>().search();
    page<ListPage>().rows().last();
    page<ListPage>().open();
    EXPECT_EQ(frmCargoManifest->node(), (NodePath {Master, 4}));
    EXPECT_EQ(frmCargoManifest->findChild<OutlineView *>("VSTree")->currentIndex().data(), "[4] NEW");
}

TEST_F(EditorTest, ABranchThatIsOpenedShowsWhatColleaguesAddedAndWhereTheyAre)
{
    openCargoManifest("U");
    auto *tree = frmCargoManifest->findChild<OutlineView *>("VSTree");
    auto *outline = static_cast<OutlineModel *>(tree->model());
    // The users are shown behind the caption, as in "[1] AB1(XU1)". Only lines that the outline
    // has under the bills are listed, so a missing or surplus one shows up in the comparison.
    const auto shown = [&] { // captions of the bills, and who is there
        QStringList lines;
        for (int row = 0; row < outline->rowCount(outline->shown(bills)); ++row) {
            const QModelIndex bill = outline->index(row, 0, outline->shown(bills));
            lines << bill.data().toString() + bill.data(OutlineModel::UsersRole).toString();
        }
        return lines.join(", ");
    };
    // Counts the database statements that an action causes, including those sent from the event
    // loop afterwards. Expanding a branch or the whole outline may cost one, however many lines it
    // shows.
    const auto trips = [](const std::function<void()> &click) {
        const int before = Connection::instance().statements();
        click();
        QCoreApplication::processEvents();
        return Connection::instance().statements() - before;
    };
    enterElsewhere("XU1", {Master, 1});
    EXPECT_EQ(trips([&] { tree->expand(outline->shown(bills)); }), 1);
    EXPECT_EQ(shown(), "[1] AB1(XU1), [2] ab12, [3] XAB");

    // Four things change while the branch is closed: XU1 goes from bill 1 to bill 3, bill 2 is
    // deleted and bill 4 added. Opening it again has to show them all with a single statement.
    tree->collapse(outline->shown(bills));
    QCoreApplication::processEvents();
    updateData("M_TREE", {{"LOCK_USR", {}}}, outlineRow(key, {Master, 1}));
    updateData("M_TREE", {{"LOCK_USR", "XU1;"}}, outlineRow(key, bill3));
    deleteRecords(cargoManifest, key, {}, {2});
    insertRecord(cargoManifest, key, 0, {}, {{"MASTER_REF", "NEW"}});
    EXPECT_EQ(trips([&] { tree->expand(outline->shown(bills)); }), 1);
    EXPECT_EQ(shown(), "[1] AB1, [3] XAB(XU1), [4] NEW");

    // XU1 moves back while the branch stays open. A click on any of the bills must bring the names
    // up to date on both, not just add him where he is now.
    updateData("M_TREE", {{"LOCK_USR", {}}}, outlineRow(key, bill3));
    updateData("M_TREE", {{"LOCK_USR", "XU1;"}}, outlineRow(key, {Master, 1}));
    click({Master, 1});
    EXPECT_EQ(shown(), "[1] AB1(XU1), [3] XAB, [4] NEW"); // and not on two bills

    // Adds a second cargo item to consignment 1 of bill 3, which the outline hasn't shown yet.
    // Expanding everything has to fetch it too.
    insertRecord(cargoManifest, key, 2, {3, 1}, {});
    EXPECT_EQ(trips([&] { tree->findChild<QAction *>("tlbtnExpandAll")->trigger(); }), 1);
    EXPECT_TRUE(outline->shown({Master, 3, 0, 1, 0, 2}).isValid());

    // The user stands in the folder of cargo items when both items and the folder disappear.
    // Opening the branch above reveals this, and the editor then goes to the consignment, the
    // nearest node left. It does so later, hence the wait.
    click(item1.parent());
    deleteRecords(cargoManifest, key, {3, 1}, {1, 2}); // and their folder, where the user stands
    tree->collapse(outline->shown(item1.cut(3)));
    tree->expand(outline->shown(item1.cut(3)));
    EXPECT_TRUE(QTest::qWaitFor([&] { return frmCargoManifest->node() == item1.cut(4); }));
    EXPECT_EQ(tree->currentIndex(), outline->shown(item1.cut(4)));
}

// The user stands in the folder of the only one.
TEST_F(EditorTest, ARecordThatAColleagueHasDeletedLeadsToWhatIsLeftAboveIt)
{
    openCargoManifest("U")->moveTo(item1.parent());
    for (const bool inList : {false, true}) {
        // CARGO_SEQ starts at 2, so the item put back at the end of the first round gets id 2.
        // Naming both ids deletes the only item in either round.
        deleteRecords(cargoManifest, key, {3, 1}, {1, 2});
        MessageAnswers answers {mrOk};
        // A deleted record can be met by opening a row of the list or by moving to its node. Both
        // must tell the user once and lead to the consignment, since the folder of items is gone
        // as well.
        if (inList)
            page<ListPage>().open();
        else
            frmCargoManifest->moveTo(item1);
        EXPECT_EQ(answers.messages(), QStringList("Another user has deleted this record."));
        EXPECT_EQ(frmCargoManifest->node(), item1.cut(4));
        insertRecord(cargoManifest, key, 2, {3, 1}, {});
        // Makes the outline show the item that was put back and its folder, so that the next round
        // starts from the same place.
        frmCargoManifest->refresh();
        frmCargoManifest->moveTo(item1.parent());
    }
}

TEST_F(EditorTest, ARecordThatAListNamesIsOpenedInTheOutline)
{
    openCargoManifest("U");
    auto *tree = frmCargoManifest->findChild<OutlineView *>("VSTree");
    const auto isOpen = [tree](const NodePath &node) {
        return tree->isExpanded(static_cast<OutlineModel *>(tree->model())->shown(node));
    };
    // Moving to a node doesn't open it. Opening a record from the list opens the bills and bill 3,
    // but nothing below; a finding on consignment 1 then opens the folder and the consignment as
    // well.
    click(bills);
    EXPECT_FALSE(isOpen(bills));
    page<ListPage>().rows().last();
    page<ListPage>().open();
    EXPECT_TRUE(isOpen(bills) && isOpen(bill3));
    EXPECT_FALSE(isOpen(item1.cut(3)));
    EXPECT_TRUE(frmCargoManifest->showFinding({.L0 = Master, .L1 = 3, .L2 = 0, .L3 = 1}));
    EXPECT_TRUE(isOpen(item1.cut(3)) && isOpen(item1.cut(4)));
}

TEST_F(EditorTest, RecordsThatOthersWorkInStayWhenTheRestIsDeleted)
{
    openCargoManifest("U")->moveTo(bills);
    // The colleague comes in after the window has opened, and works two levels below the bill that
    // is to be deleted.
    enterElsewhere("U2", item1);
    // The caption's words about the shipment come back in the message as "not consolidated", so
    // the stored text isn't shown to the user as it is.
    updateData("M_TREE", {{"CAPTION", "[3] XAB (Non-Consolidated Shipment)"}}, outlineRow(key, bill3));
    data.entries.clear();
    MessageAnswers answers {mrOk};
    acceptNextDialog();
    // One blocked bill doesn't stop the others: bills 1 and 2 go, bill 3 stays with a message, and
    // the call still reports success.
    EXPECT_TRUE(frmCargoManifest->deleteRecords(0, {1, 2, 3}));
    EXPECT_EQ(answers.messages(), QStringList("Bill [3] XAB (not consolidated) stays: another user is working in it."));
    EXPECT_TRUE(data.entries.first().contains("1,2"));
    const Rows left = selectRows("M_MASTER", key.where());
    ASSERT_EQ(left.size(), 1);
    EXPECT_EQ(left.first().toInt("MASTER_ID"), 3);
}

TEST_F(EditorTest, TheNextDeletionTakesTheNextRow)
{
    insertRows("M_CNTNR", {"UMR", "CNTNR_NO"}, {{"U", "A"}, {"U", "B"}, {"U", "C"}});
    openCargoManifest("U")->moveTo(bills);
    QStringList questions;
    // Presses Delete in the list and accepts the dialog, keeping its question. The question names
    // the row the list stood on, which is what this test is about.
    const auto remove = [&] {
        QTimer::singleShot(0, [&] {
            auto *dialog = static_cast<QDialog *>(QApplication::activeModalWidget());
            questions << dialog->findChild<QLabel *>("lblGeneralInfo")->text();
            dialog->accept();
        });
        QTest::keyClick(&page<ListPage>().grid(), Qt::Key_Delete);
    };
    // From bill 2 the list goes on to bill 3, the one that moves up. When that is deleted too,
    // nothing follows it, so the list falls back to the row before, AB1.
    QTest::keyClick(&page<ListPage>().grid(), Qt::Key_Down);
    remove();
    remove();
    EXPECT_EQ(questions,
        QStringList({"Delete bill [2] ab12 with all its consignments and cargo?",
            "Delete bill [3] XAB with all its consignments and cargo?"}));
    EXPECT_EQ(page<ListPage>().rows().text("MASTER_REF"), "AB1");

    insertRows("M_MASTER", {"UMR", "MASTER_ID", "MASTER_REF"}, {{"U", 4, "D"}, {"U", 5, "E"}, {"U", 6, "F"}});
    BuildManifestTree("U");
    EXPECT_TRUE(frmCargoManifest->refresh());
    // Bill 5 is opened from the outline and not from the list. After its deletion the list must
    // still stand on the one behind it, bill 6 with reference F.
    frmCargoManifest->moveTo({Master, 5}); // in the outline
    acceptNextDialog();
    EXPECT_TRUE(frmCargoManifest->deleteRecord());
    EXPECT_EQ(page<ListPage>().rows().text("MASTER_REF"), "F");

    // Containers are confirmed by a plain message. B is deleted, the refresh must leave the list
    // on C, and the question for C is cancelled. Shift and Home then select A and C, so that the
    // last question speaks of two.
    frmCargoManifest->moveTo({Containers});
    Grid &containers = page<ListPage>().grid();
    QTest::keyClick(&containers, Qt::Key_Down);
    const MessageAnswers answers {mrOk, mrCancel, mrOk};
    QTest::keyClick(&containers, Qt::Key_Delete);
    EXPECT_TRUE(frmCargoManifest->refresh());
    QTest::keyClick(&containers, Qt::Key_Delete);
    QTest::keyClick(&containers, Qt::Key_Home, Qt::ShiftModifier);
    QTest::keyClick(&containers, Qt::Key_Delete);
    EXPECT_EQ(
        answers.messages(), QStringList({"Delete container B?", "Delete container C?", "Delete the selected containers (2)?"}));
    EXPECT_EQ(countRows("M_CNTNR"), 0);
}

// Though he hasn't come through the list, or has found the record by a search.
TEST_F(EditorTest, AListStandsWhereItsUserComesFrom)
{
    const auto bill = [&] { return page<ListPage>().rows().toInt("MASTER_ID"); };
    // Goes straight to bill 2, without a list having been seen. Its deletion leads to the list,
    // which stands on bill 3, the one behind.
    openCargoManifest("U")->moveTo({Master, 2});
    acceptNextDialog();
    EXPECT_TRUE(frmCargoManifest->deleteRecord());
    EXPECT_EQ(bill(), 3);
    // The list is first moved away from bill 3, and the search then leaves that bill as its one
    // row. On the way back from the bill, the search is gone and both bills are listed, with the
    // list on bill 3 instead of the first row.
    page<ListPage>().rows().first();
    page<ListPage>().findChild<QLineEdit *>("edtSMRef")->setText("XAB");
    page<ListPage>().search();
    EXPECT_EQ(page<ListPage>().rows().recordCount(), 1);
    page<ListPage>().open();
    frmCargoManifest->moveTo(bills);
    EXPECT_EQ(page<ListPage>().rows().recordCount(), 2);
    EXPECT_EQ(bill(), 3);
    // Two searches in a row find nothing, so there is no current row in between. The list has to
    // remember bill 3 across both for the moment when the search box is closed.
    for (const char *nothing : {"X", "Y"}) {
        page<ListPage>().findChild<QLineEdit *>("edtSMRef")->setText(nothing);
        page<ListPage>().search();
        EXPECT_TRUE(page<ListPage>().rows().isEmpty());
    }
    emit page<ListPage>().findChild<SearchBox *>()->closeAsked();
    EXPECT_EQ(bill(), 3);

    insertRows("M_MASTER", {"UMR", "MASTER_ID", "MASTER_REF"}, {{"U", 4, "D"}, {"U", 5, "E"}});
    BuildManifestTree("U");
    EXPECT_TRUE(frmCargoManifest->refresh());
    // The bills are now listed as 5, 4, 3, 1, so record number 1 is bill 4. The row that follows a
    // deleted one is the next in this order and not the next higher id.
    page<ListPage>().rows().sort("MASTER_ID", true);
    page<ListPage>().rows().setRecNo(1);
    page<ListPage>().open();
    acceptNextDialog();
    EXPECT_TRUE(frmCargoManifest->deleteRecord());
    EXPECT_EQ(bill(), 3); // behind 4
    // Moves the list to bill 5, so its old place can't lead to the right answer by chance.
    // Deleting bill 3 from the outline has to end on bill 1, which follows it in the sorted list.
    page<ListPage>().rows().first();
    frmCargoManifest->moveTo({Master, 3}); // in the outline
    acceptNextDialog();
    EXPECT_TRUE(frmCargoManifest->deleteRecord());
    EXPECT_EQ(bill(), 1);
}

TEST_F(EditorTest, ADeletionTakesOnlyContainersThatItLeftUnused)
{
    // The item refers to container USED in lower case, so the match must ignore case. FOR LATER
    // wasn't used by anything before either, and that is why it stays.
    insertRows("M_CNTNR", {"UMR", "CNTNR_NO"}, {{"U", "USED"}, {"U", "FOR LATER"}});
    insertData(
        "M_EQPT", {{"UMR", "U"}, {"MASTER_ID", 3}, {"CON_ID", 1}, {"CARGO_ID", 1}, {"EQPT_ID", 1}, {"CONTAINER_NO", "used"}});
    openCargoManifest("U")->moveTo(item1);
    acceptNextDialog();
    EXPECT_TRUE(frmCargoManifest->deleteRecord());
    EXPECT_EQ(countRows("M_CARGO", key.where()), 0);
    const Rows containers = selectRows("M_CNTNR", key.where());
    ASSERT_EQ(containers.size(), 1);
    EXPECT_EQ(containers.first().text("CNTNR_NO"), "FOR LATER");

    frmCargoManifest->moveTo({Master, 2});
    acceptNextDialog();
    EXPECT_TRUE(frmCargoManifest->deleteRecord());
    // Lets any move that is still queued take place, so that the check sees where the user finally
    // ends up.
    QCoreApplication::processEvents();
    EXPECT_EQ(frmCargoManifest->node(), bills); // and not the next bill
}

TEST_F(EditorTest, ABillThatLacksConsignmentsHasNoFolderToGoTo)
{
    openCargoManifest("U");
    // The position names the folder of consignments, but bill 1 has none. The user is taken to the
    // bill, where one can be added, instead of nowhere.
    EXPECT_TRUE(frmCargoManifest->showFinding({.L0 = Master, .L1 = 1, .L2 = 0}));
    EXPECT_EQ(frmCargoManifest->node(), NodePath({Master, 1}));
}

TEST_F(EditorTest, WithoutOptionalFieldsARequiredOneStays)
{
    // Turns the optional fields on again whichever way the test ends, also when an assertion
    // returns early.
    const auto shown = qScopeGuard([this] { common.SetOptionalFld("EMCM01", true); });
    common.SetOptionalFld("EMCM01", false);
    openCargoManifest("U")->moveTo({Master, 3, 0, 1});
    EXPECT_TRUE(page().form().isShown("wdbcmbxTranshipment"));
    EXPECT_FALSE(page().form().isShown("wdbedtGodown"));
    frmCargoManifest->findChild<QAction *>("tlbtnOptional")->trigger();
    EXPECT_TRUE(page().form().isShown("wdbedtGodown"));
}

TEST_F(EditorTest, Statement2HasTheActualDate)
{
    // ACTEST has to follow the statement: picking the second one turns the stored "E" into "A" in
    // the same save, and "2A" shows both columns at once.
    updateData("M_CM", {{"ACTEST", "E"}}, key.where());
    openCargoManifest("U");
    chooseStatement(Qt::Key_Down);
    const Row manifest = selectRow("M_CM", key.where());
    EXPECT_EQ(manifest.text("STATEMENT") + manifest.text("ACTEST"), "2A");
}

TEST_F(EditorTest, EnterDropsNoSettingWithoutAQuestion)
{
    openCargoManifest("U");
    // Unlike chooseStatement, this presses Return while still in the list of statements, not on
    // the OK button. The result is what the database holds once the dialog is closed.
    const auto choose = [&](Qt::Key step) {
        QTimer::singleShot(0, [step] {
            auto *settings = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            ASSERT_TRUE(settings);
            auto *statement = settings->findChild<QComboBox *>("cmbxStatement");
            QTest::keyClick(statement, step);
            QTest::keyClick(statement, Qt::Key_Return);
        });
        page().findChild<QAction *>("actnGeneralAdvanced")->trigger();
        return selectRow("M_CM", key.where()).text("STATEMENT");
    };
    // The first Return comes with nothing changed and must ask nothing. Then statement 2 is picked
    // twice: No leaves statement 1 stored, Yes stores 2.
    const MessageAnswers answers {mrNo, mrYes};
    EXPECT_EQ(choose(Qt::Key_Up), "1"); // it is the first already
    EXPECT_TRUE(answers.messages().isEmpty());
    EXPECT_EQ(choose(Qt::Key_Down), "1");
    EXPECT_EQ(choose(Qt::Key_Down), "2");
    EXPECT_EQ(answers.messages().size(), 2);
}

// Customs have statement 1. As a first statement 2 all is new; back in an amendment, customs hear of what isn't as they have it.
TEST_F(EditorTest, AnAmendmentKnowsItsChangesAgainAfterStatement2)
{
    // Four items for four cases: item 1 will get another description, item 2 will lose its
    // document, item 3 will change in its counter alone, and item 4 not at all.
    insertRows("M_CARGO", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID"}, {{"U", 3, 1, 2}, {"U", 3, 1, 3}, {"U", 3, 1, 4}});
    insertRows("M_SD", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "SD_ID", "DOC_REF"},
        {{"U", 3, 1, 2, 1, "GONE"}, {"U", 3, 1, 3, 1, "SAME"}});
    // Records what customs have from now on. Later comparisons are made against this state, so it
    // comes after the rows and before the changes.
    common.recordTransmission(key);
    openCargoManifest("U")->moveTo({Master, 1});
    // AB1 becomes ab1: a change of case alone counts as a change, and it is still found when the
    // marks are worked out again below.
    page().form().enter("wdbedtMRefer", "ab1");
    EXPECT_TRUE(page().save());
    EXPECT_EQ(marked(), "M_MASTER1");
    frmCargoManifest->moveTo(general);
    chooseStatement(Qt::Key_Down);
    EXPECT_EQ(marked(), "");
    // Changes made under statement 2, where nothing is marked. SD_SEQ is a counter of our own and
    // no news for customs, so item 3 stays unmarked; consignment 7 is marked because customs don't
    // know it.
    updateData("M_CARGO", {{"GOOD_DESC", "Other"}, {"SD_SEQ", 5}}, key.where().is("CARGO_ID", 1));
    updateData("M_CARGO", {{"SD_SEQ", 5}}, key.where().is("CARGO_ID", 3));
    deleteData("M_SD", key.where().is("CARGO_ID", 2));
    insertData("M_CNSGNT", {{"UMR", "U"}, {"MASTER_ID", 2}, {"CON_ID", 7}});
    chooseStatement(Qt::Key_Up);
    EXPECT_EQ(marked(), "M_MASTER1 M_CNSGNT7 M_CARGO1 M_CARGO2");
}

// An advice that a colleague answers makes a first statement 2 of an amendment that is open here.
TEST_F(EditorTest, AnAmendmentThatAColleagueHasTurnedMarksNothing)
{
    common.recordTransmission(key);
    openCargoManifest("U")->moveTo({Master, 1});
    // The window was opened under statement 1 and isn't told of either change. Each save has to go
    // by the statement that the database holds at that time: no mark under 2, a mark on bill 1
    // under 1.
    for (const auto &[statement, marks] : {std::pair("2", ""), {"1", "M_MASTER1"}}) {
        updateData("M_CM", {{"STATEMENT", statement}}, key.where());
        page().form().enter("wdbedtMRefer", QStringLiteral("NEW") + statement);
        EXPECT_TRUE(page().save());
        EXPECT_EQ(marked(), marks);
    }
}

// He makes an amendment again of a first statement 2.
TEST_F(EditorTest, ABillThatAColleagueHasMarkedMeanwhileIsSaved)
{
    common.recordTransmission(key);
    updateData("M_CM", {{"STATEMENT", "2"}}, key.where());
    // Changed after the transmission and under statement 2, so bill 3 differs from what customs
    // have, but carries no mark when the page reads it.
    updateData("M_MASTER", {{"MASTER_REF", "NEW"}}, key.where().is("MASTER_ID", 3));
    ASSERT_TRUE(openCargoManifest("U")->moveTo(bill3));
    updateData("M_CM", {{"STATEMENT", "1"}}, key.where());
    // Marks bill 3 in the database while the open page still has the row without the mark. The
    // first save must neither fail because of that nor take the mark away, and the second must
    // work on what the first has left.
    common.renewAmendments(key.header(), 4);
    for (const char *reference : {"ONE", "TWO"}) {
        page().form().enter("wdbedtMRefer", reference);
        EXPECT_TRUE(page().save());
        EXPECT_EQ(marked(), "M_MASTER3");
    }
}

TEST_F(EditorTest, CaptionsNameTheHouseReferences)
{
    // References 1 and 3 are filled, 2 is empty. The caption keeps the empty place in between,
    // "[7] A, , C", but shows nothing for the empty ones at the end.
    insertData("M_CNSGNT", {{"UMR", "U"}, {"MASTER_ID", 3}, {"CON_ID", 7}, {"HSE_REF1", "A"}, {"HSE_REF3", "C"}});
    BuildManifestTree("U");
    openCargoManifest("U")->moveTo({Master, 3, 0, 7});
    // Fields are offered up to the last filled reference and one beyond: with the third filled,
    // the fourth is shown and the fifth isn't.
    EXPECT_TRUE(page().form().isShown("wdbedtHseRef4"));
    EXPECT_FALSE(page().form().isShown("wdbedtHseRef5"));
    // An edit that has nothing to do with the references must leave the caption as it was.
    page().form().enter("wdbedtGodown", "G");
    EXPECT_TRUE(page().save());
    EXPECT_EQ(selectRow("M_TREE", outlineRow(key, {Master, 3, 0, 7})).text("CAPTION"), "[7] A, , C");
    // With just the second reference left, the leading place stays visible as empty: "[7] , B".
    page().form().enter("wdbedtHseRef1", "");
    page().form().enter("wdbedtHseRef3", "");
    page().form().enter("wdbedtHseRef2", "B");
    EXPECT_TRUE(page().save());
    EXPECT_EQ(selectRow("M_TREE", outlineRow(key, {Master, 3, 0, 7})).text("CAPTION"), "[7] , B");
}

TEST_F(EditorTest, SearchesMatchWholeValuesUnlessAStarSaysOtherwise)
{
    openCargoManifest("U")->moveTo(bills);
    // Searches by one field and returns a column of the rows found. The field is cleared
    // afterwards without another search, so that the next call, perhaps for another field, isn't
    // narrowed by this one.
    const auto found = [this](const char *control, const QString &text, const char *column) {
        auto &list = page<ListPage>();
        list.findChild<QLineEdit *>(control)->setText(text);
        list.search();
        QStringList values;
        for (int row = 0; row < list.rows().recordCount(); ++row)
            values << list.rows().text(column, row);
        list.findChild<QLineEdit *>(control)->clear();
        return values;
    };
    // Without a star the whole reference has to match, and there is none that is just "AB". A star
    // stands for any text at its place, and case doesn't matter: "ab*" finds AB1 and ab12, "*AB"
    // finds XAB.
    EXPECT_EQ(found("edtSMRef", "AB", "MASTER_REF"), QStringList());
    EXPECT_EQ(found("edtSMRef", "ab*", "MASTER_REF"), QStringList({"AB1", "ab12"}));
    EXPECT_EQ(found("edtSMRef", "*AB", "MASTER_REF"), QStringList("XAB"));
    // A quote in the text is looked for like any other character and must not end the SQL string
    // around it.
    EXPECT_EQ(found("edtSMRef", "O'*", "MASTER_REF"), QStringList());
    // The reference is in the fourth of the columns, so a search for a house reference has to look
    // at more than the first.
    updateData("M_CNSGNT", {{"HSE_REF4", "H'1"}}, key.where());
    EXPECT_EQ(found("edtHouseRef", "h'*", "MASTER_REF"), QStringList("XAB"));
    // A lone star is no condition: the three bills are listed although none of them has a document
    // yet.
    EXPECT_EQ(found("edtLicRefNo", "*", "MASTER_REF").size(), 3);
    // Stored in reverse, D2 before D1, to show that the list sorts by number. Bill 3 gives one row
    // for each document that fits.
    insertRows("M_SD", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "SD_ID", "DOC_REF"},
        {{"U", 3, 1, 1, 1, "D2"}, {"U", 3, 1, 1, 2, "D1"}});
    EXPECT_EQ(found("edtLicRefNo", "d*", "DOC_REF"), QStringList({"D1", "D2"})); // always in this order

    // The underscore matches any single character in an SQL LIKE, so an unescaped "A_1" would also
    // find this new item AB1.
    insertData("M_CARGO", {{"UMR", "U"}, {"MASTER_ID", 3}, {"CON_ID", 1}, {"CARGO_ID", 2}, {"GOOD_DESC", "AB1"}});
    frmCargoManifest->moveTo({Master, 3, 0, 1, 0});
    EXPECT_EQ(found("edtGSGoodsDesc", "A_1", "GOOD_DESC"), QStringList("A_1"));
}

TEST_F(EditorTest, AListShowsTheRowThatItsDialogSaved)
{
    insertRows("M_CNTNR", {"UMR", "CNTNR_NO"}, {{"U", "A"}, {"U", "C"}});
    // Puts the manifest into a state in which it can be sent, so that the action is enabled before
    // the container is added.
    updateData("M_CM", {{"STATUS", SetGenStatus(gsCompleted, 0)}}, key.where());
    openCargoManifest("U")->moveTo({Containers});
    // Runs while the dialog is open. The window refuses to close then, and the typed b is stored
    // as B, which sorts between A and C, so the list must look for the row instead of taking the
    // last.
    QTimer::singleShot(0, [] {
        auto *dialog = static_cast<QDialog *>(QApplication::activeModalWidget());
        EXPECT_FALSE(frmCargoManifest->close()); // it would take the dialog with it
        QTest::keyClicks(dialog->findChild<QLineEdit *>("wCntnrNo"), "b");
        dialog->accept();
    });
    auto *send = frmCargoManifest->findChild<QAction *>("tlbtnSend");
    ASSERT_TRUE(send && send->isEnabled());
    page<ListPage>().findChild<QAction *>("actnContainerAdd")->trigger();
    EXPECT_EQ(page<ListPage>().rows().text("CNTNR_NO"), "B");
    QCoreApplication::processEvents();
    EXPECT_FALSE(send->isEnabled()); // the manifest must be validated again

    // Cancelling the dialog reads the list again as well, so the colleague's container appears.
    // The list still stays on B, where the user was.
    QTimer::singleShot(0, [] {
        insertData("M_CNTNR", {{"UMR", "U"}, {"CNTNR_NO", "D"}}); // by a colleague
        static_cast<QDialog *>(QApplication::activeModalWidget())->reject();
    });
    page<ListPage>().findChild<QAction *>("actnContainerAdd")->trigger();
    EXPECT_EQ(page<ListPage>().rows().recordCount(), 4);
    EXPECT_EQ(page<ListPage>().rows().text("CNTNR_NO"), "B");
}

TEST_F(EditorTest, NoListIsFilteredByASearchThatNobodySees)
{
    insertRows("M_CNTNR", {"UMR", "CNTNR_NO"}, {{"U", "A"}, {"U", "B"}, {"U", "C"}});
    openCargoManifest("U")->moveTo({Containers});
    auto &list = page<ListPage>();
    auto *box = list.findChild<SearchBox *>();
    auto *number = box->findChild<QLineEdit *>("edtNSContainer");
    // The keys are added to what the field holds, so opening the box has to clear it: otherwise
    // the second call would look for "BC" and find nothing.
    const auto find = [&](const QString &text) {
        list.findChild<QAction *>("actnContainerFind")->trigger();
        EXPECT_FALSE(box->isHidden());
        QTest::keyClicks(number, text);
        emit box->asked();
        return list.rows().recordCount();
    };
    EXPECT_EQ(find("B"), 1);
    EXPECT_EQ(find("C"), 1);
    // Escape hides the box and takes its filter away with it. The list then shows its three rows
    // again and stays on C, the row that the search had found.
    QTest::keyClick(number, Qt::Key_Escape);
    EXPECT_TRUE(box->isHidden());
    EXPECT_EQ(list.rows().recordCount(), 3);
    EXPECT_EQ(list.rows().text("CNTNR_NO"), "C");
    EXPECT_EQ(find("A"), 1);
    // Adds a container that the active search for A would hide. Box and filter have to go, so that
    // the new row D can be shown.
    QTimer::singleShot(0, [] {
        auto *dialog = static_cast<QDialog *>(QApplication::activeModalWidget());
        QTest::keyClicks(dialog->findChild<QLineEdit *>("wCntnrNo"), "d");
        dialog->accept();
    });
    list.findChild<QAction *>("actnContainerAdd")->trigger();
    EXPECT_TRUE(box->isHidden()); // else nobody would see what was saved
    EXPECT_EQ(list.rows().recordCount(), 4);
    EXPECT_EQ(list.rows().text("CNTNR_NO"), "D");
    EXPECT_EQ(find("A"), 1);
    // The finding opens the container's dialog, which is accepted unchanged. Before that, the list
    // must drop the search for A, or B wouldn't be among its rows.
    QTimer::singleShot(0, [] { static_cast<QDialog *>(QApplication::activeModalWidget())->accept(); });
    frmCargoManifest->showFinding({.L0 = Containers, .Action = FieldPlace::Container, .FieldName = "B"});
    EXPECT_EQ(list.rows().text("CNTNR_NO"), "B");
}

TEST_F(EditorTest, EnterBehindTheOldNumberGoesOnToTheNewOne)
{
    MessageAnswers answers {mrOk, mrNo};
    QTimer::singleShot(0, [] {
        auto *dialog = static_cast<QDialog *>(QApplication::activeModalWidget());
        // Types into one of the dialog's fields and presses Return there, which carries out the
        // field's step or goes on to the next field.
        const auto type = [dialog](const char *field, const QString &text) {
            QTest::keyClicks(dialog->findChild<QLineEdit *>(field), text);
            QTest::keyClick(dialog->findChild<QLineEdit *>(field), Qt::Key_Return);
        };
        const auto *table = dialog->findChild<QTableView *>("grid")->model();
        const auto number = [table] { return table->index(0, 4).data().toString(); };
        // Longer than the field takes, so what arrives is cut short. Such a number must not be
        // added, and the first row's cell stays empty.
        type("edtAddLicenceNo", "LICENCE-NUMBER-1234567890"); // its end is missing
        EXPECT_EQ(number(), "");
        dialog->findChild<QLineEdit *>("edtAddLicenceNo")->selectAll();
        type("edtAddLicenceNo", "A1");
        dialog->findChild<QPushButton *>("btbtnChange")->click();
        type("edtOrgLicenceNo", "a1");
        auto *save = dialog->findChild<QPushButton *>("btbtnSave");
        // Press and release are sent separately to look at the button in between. The press meets
        // a replacement that is half typed: the field for the old number stays visible and the
        // button doesn't stay down.
        QTest::mousePress(save, Qt::LeftButton); // without what was typed
        EXPECT_TRUE(dialog->findChild<QLineEdit *>("edtOrgLicenceNo")->isVisible());
        EXPECT_FALSE(save->isDown());
        QTest::mouseRelease(save, Qt::LeftButton);
        // Return on an empty new number changes nothing. With B2 in it, the replacement is made
        // although the old number was typed as "a1" and is stored as "A1".
        type("edtNewLicenceNo", "");
        EXPECT_EQ(number(), "A1");
        type("edtNewLicenceNo", "B2");
        EXPECT_EQ(number(), "B2");
        dialog->reject();
    });
    // The dialog was left without saving, so the result is false; the next two tests save and get
    // true.
    EXPECT_FALSE(updateDocuments({.message = key}, false));
}

TEST_F(EditorTest, SavedDocumentNumbersLeaveTheKeyboardWhereItWas)
{
    insertRows("M_CARGO", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID"}, {{"U", 3, 1, 2}, {"U", 3, 1, 3}});
    const MessageAnswers answers;
    QTimer::singleShot(0, [] {
        auto *dialog = static_cast<QDialog *>(QApplication::activeModalWidget());
        auto *grid = dialog->findChild<QTableView *>("grid");
        // A cell in the middle row, so that a list that jumps to its start or end after saving
        // would be noticed.
        grid->setCurrentIndex(grid->model()->index(1, 5));
        grid->model()->setData(grid->currentIndex(), "A1");
        dialog->findChild<QPushButton *>("btbtnSave")->click();
        EXPECT_EQ(grid->currentIndex(), grid->model()->index(1, 5));
        dialog->reject();
    });
    // Saving changes the manifest, so the caller has to pass in how its status is put back. The
    // tests pass a function that does nothing, as they look at the document numbers alone.
    EXPECT_TRUE(updateDocuments({.message = key, .resetToPrepared = [](Transaction &) {}}, false));
}

TEST_F(EditorTest, EachDocumentNumberThatWasTypedIsSaved)
{
    insertRows("M_CARGO", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID"}, {{"U", 3, 1, 2}, {"U", 3, 1, 3}});
    const MessageAnswers answers {mrNo, mrOk, mrYes};
    QTimer::singleShot(0, [] {
        auto *dialog = static_cast<QDialog *>(QApplication::activeModalWidget());
        auto *table = dialog->findChild<QTableView *>("grid");
        auto *all = dialog->findChild<QLineEdit *>("edtAddLicenceNo");
        // The number is left in the field for all items while the user goes to the table. The
        // question this causes is answered with No, so the three rows stay as they were.
        QTest::keyClicks(all, "1"); // it was meant for one item
        table->setFocus();
        table->setCurrentIndex(table->model()->index(0, 4));
        // Return goes down one row each time, so 1, 2 and 3 land in rows of their own. The 4 has
        // no row left and must not overwrite the 3.
        for (const char *number : {"1", "2", "3", "4"}) { // one more than there are rows
            QTest::keyClicks(dialog->focusWidget(), number);
            QTest::keyClick(dialog->focusWidget(), Qt::Key_Return);
        }
        dialog->findChild<QPushButton *>("btbtnSave")->click();
        // Typed after the save and without Return, so it is still pending when the dialog is left.
        // Answered with Yes, it is added to all three items. It also has to be "ALL" and not
        // "1ALL": the number refused before is gone from the field.
        QTest::keyClicks(all, "ALL");
        dialog->reject();
    });
    EXPECT_TRUE(updateDocuments({.message = key, .resetToPrepared = [](Transaction &) {}}, false));
    QStringList numbers;
    // Sorted by item and document id, so each item's typed number comes before the ALL that was
    // added to it later.
    for (const Row document : selectRows("M_SD", key.where(), "CARGO_ID, SD_ID"))
        numbers << document.text("DOC_REF");
    EXPECT_EQ(numbers.join(' '), "1 ALL 2 ALL 3 ALL");
    EXPECT_EQ(answers.messages().first(), "Add the number 1 to all items listed (3)?");
}

TEST_F(EditorTest, AFindingOpensTheCellAtFault)
{
    updateData("M_CM", {{"TXPRT_MODE", "2"}}, key.where());
    // The first row has its wagon number, the second lacks one. The finding must lead to the
    // second, and to the wagon's column.
    insertRows("M_EQPT", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "EQPT_ID", "CONTAINER_NO", "WAGON_NO"},
        {{"U", 3, 1, 1, 1, "A", "W"}, {"U", 3, 1, 1, 2, "B", ""}});
    openCargoManifest("U");
    bool found = false;
    for (const Finding &finding : validateMessage(key).findings)
        if (finding.position.Column == "WAGON_NO") {
            found = frmCargoManifest->showFinding(finding.position);
            break;
        }
    ASSERT_TRUE(found);
    Grid &equipment = *page().form().grid("wdbgrdEQ");
    ASSERT_TRUE(equipment.isAncestorOf(frmCargoManifest->focusWidget()));
    // The X goes to whatever cell is open, and flush() takes it over from the editor into the
    // rows. "WX" is W unchanged in the first row and X in the second; in the wrong row the text
    // would come out differently.
    QTest::keyClicks(frmCargoManifest->focusWidget(), "X");
    equipment.flush();
    EXPECT_EQ(equipment.rows()->text("WAGON_NO", 0) + equipment.rows()->text("WAGON_NO", 1), "WX");
}

TEST_F(EditorTest, AFindingOpensTheDialogThatHoldsItsField)
{
    openCargoManifest("U");
    TNodePosData position {Master, 3, 0, 1};
    // Control names the field on the page that the finding belongs to, Focus the dialog behind it
    // and the field there. The page has to open that dialog for the second party.
    position.Control = "wdbedtNotify2";
    position.Action = FieldPlace::Party;
    position.Focus = {"frmNPInfo", "edtNPTel"};
    // The first party has a name, so the empty name in the dialog proves that it shows the second.
    // Notify3 is hidden for as long as the second has nothing.
    updateData("M_CNSGNT", {{"NP1_NAME", "One"}}, key.where());
    EXPECT_TRUE(frmCargoManifest->showFinding(position));
    auto *party = frmCargoManifest->findChild<QDialog *>("frmNPInfo");
    ASSERT_TRUE(party);
    EXPECT_EQ(party->findChild<QLineEdit *>("edtNPName")->text(), "");
    EXPECT_EQ(party->focusWidget(), party->findChild<QLineEdit *>("edtNPTel"));
    EXPECT_FALSE(page().form().isShown("wdbedtNotify3"));
    // A telephone number alone is enough to make this a party, and so to bring up the field for a
    // third.
    QTest::keyClicks(party->focusWidget(), "5");
    party->accept();
    EXPECT_TRUE(page().form().isShown("wdbedtNotify3")); // there is a second party now
}

// The first finding asks for another number: those below it lead to the same container.
TEST_F(EditorTest, FindingsFollowAContainerToItsNewNumber)
{
    insertRows("M_CNTNR", {"UMR", "CNTNR_NO"}, {{"U", "A"}, {"U", "C"}});
    openCargoManifest("U")->validate();
    ASSERT_TRUE(frmLogvmcm);
    // Goes to the first finding in the log that concerns this control and returns what showFinding
    // says, or false if there is none. The log is searched on each call, since its positions
    // change with the container's number.
    const auto goTo = [&](const char *control) {
        const auto *log = static_cast<FindingsModel *>(frmLogvmcm->findChild<QTreeView *>()->model());
        for (const Finding &finding : log->findings())
            if (finding.position.Focus.control == QLatin1String(control))
                return frmCargoManifest->showFinding(finding.position); // the container "A" comes first
        return false;
    };
    // Called before goTo, since the dialog blocks inside it. The timer's lambda copies both texts:
    // changeNext has returned by the time it runs, and references to its arguments would be
    // dangling.
    const auto changeNext = [&](const QString &number, const QString &other) {
        QTimer::singleShot(0, [number, other] {
            auto *dialog = static_cast<QDialog *>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            auto *edit = dialog->findChild<QLineEdit *>("wCntnrNo");
            EXPECT_EQ(edit->text(), number);
            edit->selectAll();
            QTest::keyClicks(edit, other);
            dialog->accept();
        });
    };
    MessageAnswers answers;
    // The same line of the log is followed twice. It was written for A, has to lead to B after the
    // first change and to D after the second; the dialog's old number is checked each time.
    changeNext("A", "B");
    EXPECT_TRUE(goTo("wdbcmbxRefrigerator"));
    changeNext("B", "D");
    EXPECT_TRUE(goTo("wdbcmbxRefrigerator"));
    EXPECT_EQ(answers.messages(), QStringList());

    // With the container gone, the log's line leads nowhere. The user is told so, and the call
    // still counts as handled.
    deleteData("M_CNTNR", {{"CNTNR_NO", "D"}});
    EXPECT_TRUE(goTo("wdbcmbxRefrigerator"));
    EXPECT_EQ(answers.messages(), QStringList("What this line leads to is no longer in the manifest."));
}

TEST_F(EditorTest, TheOutlineNamesWhatTheManifestHas)
{
    // This transport mode makes the bills appear as Air Waybills, and the flag adds the section
    // for stores held. Both come from the header, not from captions stored with the outline.
    updateData("M_CM", {{"TXPRT_MODE", "4"}, {"STORE_HELD_DECLARE", true}}, key.where());
    TfrmCargoManifest *editor = openCargoManifest("U");
    const auto lines = [editor] {
        const QAbstractItemModel *outline = editor->findChild<OutlineView *>("VSTree")->model();
        QStringList texts;
        for (int row = 0; row < outline->rowCount(); ++row)
            texts << outline->index(row, 0).data().toString();
        return texts.join(", ");
    };
    EXPECT_EQ(lines(), "General, Air Waybills, Terminal Operators, Dutiable Stores Held, Containers, Forwarders, Declaration");
    // The header is changed behind the window's back, so the section stays until refresh() reads
    // it again. The other sections keep their order.
    updateData("M_CM", {{"STORE_HELD_DECLARE", false}}, key.where()); // by a colleague
    editor->refresh();
    QCoreApplication::processEvents();
    EXPECT_EQ(lines(), "General, Air Waybills, Terminal Operators, Containers, Forwarders, Declaration");
}

TEST_F(EditorTest, LoadedStoresAreNumberedBehindThoseHeld)
{
    updateData("M_CM", {{"STATEMENT", "2"}, {"IO_BOUND", "O"}}, key.where());
    // Two types of class H. Opening the stores held creates a row for each, without the page
    // counting as changed by the user, and these rows take ids 1 and 2.
    insertRows("DC_TYPE", {"LANG_ID", "CLASS", "CODE", "DESCRIPTION"},
        {{gsUserLang, "H", "H1", "Fuel"}, {gsUserLang, "H", "H2", "Spirit"}});
    TfrmCargoManifest *editor = openCargoManifest("U");
    EXPECT_TRUE(editor->moveTo({StoresHeld}));
    EXPECT_FALSE(editor->page()->isChanged());
    EXPECT_EQ(countRows("M_STRDTL", key.where().is("GOOD_STATUS", "S")), 2);
    EXPECT_TRUE(editor->moveTo({StoresLoad}));
    DataSet &oil = *editor->page()->findChild<Grid *>("wgSSOil_Temp")->rows();
    // One complete row, then one with a unit alone and an empty one, neither of which may be
    // stored. The number for the first is 3, since stores held and loaded share the ids of their
    // class.
    oil.append({{"TYPE_CODE", "H2"}, {"QTY", 5}});
    oil.append({{"QTY_UNIT", "LTR"}}); // says nothing yet
    oil.append();
    // Text that can't be read as a quantity is kept beside the rows. Saving is refused because of
    // it, and the text has to be there afterwards so that the user can correct it.
    oil.setUnfinished("QTY", "24,5");
    {
        const MessageAnswers answers {mrOk};
        EXPECT_FALSE(editor->page()->save());
        EXPECT_EQ(oil.unfinished("QTY"), "24,5");
    }
    oil.setText("QTY", {}); // nor does this
    EXPECT_TRUE(editor->page()->save());
    const Rows loaded = selectRows("M_STRDTL", key.where().is("GOOD_STATUS", "E"));
    ASSERT_EQ(loaded.size(), 1);
    EXPECT_EQ(loaded.first().toInt("STRDTL_ID"), 3);
}

TEST_F(EditorTest, APermitThatAFileNamesForStoresHeldCanBeCleared)
{
    updateData("M_CM", {{"STATEMENT", "2"}, {"IO_BOUND", "O"}}, key.where());
    insertRows("DC_TYPE", {"LANG_ID", "CLASS", "CODE"}, {{gsUserLang, "H", "H1"}, {gsUserLang, "T", "T1"}});
    // A row as a file could bring it, with a permit although stores held are normally entered
    // without one.
    insertData("M_STRDTL",
        {{"UMR", "U"}, {"CLASS", "H"}, {"STRDTL_ID", 1}, {"TYPE_CODE", "H1"}, {"GOOD_STATUS", "S"}, {"PERMIT", "P1"}});
    TfrmCargoManifest *editor = openCargoManifest("U");
    // Lists a grid's visible columns in order, so that a hidden or misplaced one changes the text.
    const auto columns = [&](const char *name) {
        QStringList shown;
        const Grid *grid = editor->page()->findChild<Grid *>(name);
        for (int i = 0; i < grid->model().columnCount(); ++i)
            if (!grid->isColumnHidden(i))
                shown << grid->model().column(i).column;
        return shown.join(' ');
    };
    EXPECT_TRUE(editor->moveTo({StoresHeld}));
    // The permit's column appears in the grid that has a permit stored and stays hidden in the
    // other, where there is nothing to clear.
    EXPECT_EQ(columns("wgSOil"), "TYPE_CODE QTY_UNIT QTY PERMIT");
    EXPECT_EQ(columns("wgSTobacco"), "TYPE_CODE QTY_UNIT QTY");
    editor->page()->findChild<Grid *>("wgSOil")->rows()->setText("PERMIT", {});
    EXPECT_TRUE(editor->page()->save());
    EXPECT_EQ(countRows("M_STRDTL", Where().isNot("PERMIT", "")), 0);
    // The page has to be left and opened again: the columns are compared anew only then, and the
    // permit's is hidden now that none is left.
    EXPECT_TRUE(editor->moveTo(general) && editor->moveTo({StoresHeld}));
    EXPECT_EQ(columns("wgSOil"), "TYPE_CODE QTY_UNIT QTY");
}

TEST_F(EditorTest, ARefusedSaveLeadsToWhatIsWrong)
{
    updateData("M_CM", {{"STATEMENT", "2"}, {"IO_BOUND", "O"}}, key.where());
    insertRows("DC_TYPE", {"LANG_ID", "CLASS", "CODE"}, {{gsUserLang, "H", "H1"}, {gsUserLang, "T", "T1"}});
    TfrmCargoManifest *editor = openCargoManifest("U");
    // Low enough that the page has to scroll, so that the field at fault can be out of sight.
    editor->resize(900, 400);
    ASSERT_TRUE(QTest::qWaitForWindowActive(editor));
    // Puts the focus far from the faulty value, tries to save, and types 7 wherever the focus is
    // then. That works only if the refused save has moved the focus to the value, scrolled it into
    // view and selected it, so that the 7 replaces it.
    const auto mendAfterSave = [&](const char *elsewhere) {
        auto *field = editor->page()->findChild<QWidget *>(elsewhere);
        field->setFocus();
        reveal(field);
        const MessageAnswers answers {mrOk};
        EXPECT_FALSE(editor->page()->save());
        EXPECT_FALSE(editor->focusWidget()->visibleRegion().isEmpty()) << elsewhere;
        QTest::keyClicks(editor->focusWidget(), "7");
    };
    ASSERT_TRUE(editor->moveTo({Master, 3, 0, 1}));
    Form &form = static_cast<RecordPage *>(editor->page())->form();
    // No number in the notation that is expected here. Saving must neither accept it nor cut it
    // down to something readable.
    form.enter("wdbedtGoodValue", "48.200,00");
    mendAfterSave("dbmConsRemarks");
    EXPECT_EQ(form.text("wdbedtGoodValue"), "7");
    EXPECT_TRUE(editor->page()->save());
    // The same for two pages with grids: the faulty quantity is in the tobacco, and the user is in
    // the oil.
    for (const auto &[node, wrong, elsewhere] :
        {std::tuple(StoresHeld, "wgSTobacco", "wgSOil"), {StoresLoad, "wgSSTobacco_Temp", "wgSSOil_Temp"}}) {
        ASSERT_TRUE(editor->moveTo({node}));
        Grid *grid = editor->page()->findChild<Grid *>(wrong);
        // Stores loaded start without rows, whereas the page of stores held has made one for T1 by
        // itself.
        if (node == StoresLoad)
            grid->rows()->append({{"TYPE_CODE", "T1"}});
        grid->rows()->setUnfinished("QTY", "1.250,00");
        mendAfterSave(elsewhere);
        EXPECT_TRUE(editor->page()->save());
        EXPECT_EQ(grid->rows()->text("QTY", 0), "7") << wrong;
    }
}

TEST_F(EditorTest, TheKeyboardStaysWhereItIs)
{
    TfrmCargoManifest *editor = openCargoManifest("U");
    editor->resize(900, 800);
    ASSERT_TRUE(QTest::qWaitForWindowActive(editor));
    ASSERT_TRUE(editor->moveTo({Master, 3, 0, 1}));
    auto *field = editor->page()->findChild<QWidget *>("wdbcmbxTranshipment");
    field->setFocus();
    reveal(field);
    // The field must have the focus and be visible over its full height. The short wait lets
    // pending layout and scroll events run, as the field can still be moved by them.
    const auto isThere = [&] {
        QTest::qWait(1); // what is hidden and shown moves it later
        return editor->focusWidget() == field && field->visibleRegion().boundingRect().height() == field->height();
    };
    editor->resize(900, 350); // as the findings do
    EXPECT_TRUE(isThere());
    // Hides the optional fields and shows them again. Both times the fields above come or go, so
    // the page has to scroll along to keep this one in view.
    for (int time = 0; time < 2; ++time) {
        editor->findChild<QAction *>("tlbtnOptional")->trigger();
        EXPECT_TRUE(isThere());
    }
    // A new record is the exception: there the keyboard goes to the first field, and the page has
    // to scroll up to it.
    EXPECT_TRUE(editor->addRecord(1));
    EXPECT_FALSE(editor->focusWidget()->visibleRegion().isEmpty()); // its first field, far above

    editor->validate();
    ASSERT_TRUE(frmLogvmcm);
    // A validation started from the list of findings leaves the keyboard there, although the list
    // is filled anew.
    frmLogvmcm->setFocus();
    editor->validate(); // from there
    EXPECT_TRUE(frmLogvmcm->isAncestorOf(editor->focusWidget()));

    EXPECT_TRUE(editor->moveTo(bills));
    // F6 takes the keyboard from the outline to the page, here to the grid of its list.
    editor->findChild<OutlineView *>("VSTree")->setFocus();
    QTest::keyClick(editor, Qt::Key_F6);
    EXPECT_EQ(editor->focusWidget(), editor->page()->findChild<Grid *>());
}

TEST_F(EditorTest, AFindingPointsAtTheClassOfItsStores)
{
    updateData("M_CM", {{"STORE_LOAD_DECLARE", true}}, key.where());
    openCargoManifest("U");
    // Names the grids whose group box is marked. It relies on each grid of this page being a
    // direct child of a GroupBox.
    const auto pointedAt = [] {
        QStringList grids;
        for (Grid *grid : frmCargoManifest->page()->findChildren<Grid *>())
            if (static_cast<GroupBox *>(grid->parentWidget())->isPointedAt())
                grids << grid->objectName();
        return grids;
    };
    // The second finding has to take the mark away from the first, so that one class at most is
    // pointed at. An empty field name clears it altogether.
    for (const char *grid : {"wgSSLiquor_Temp", "wgSSTobacco_Temp"}) {
        TNodePosData position {StoresLoad};
        position.Control = grid;
        EXPECT_TRUE(frmCargoManifest->showFinding(position));
        EXPECT_EQ(pointedAt(), QStringList(grid));
    }
    frmCargoManifest->page()->focusField({});
    EXPECT_EQ(pointedAt(), QStringList());
}

TEST_F(EditorTest, TwoUsersEnterStoresAtOnce)
{
    updateData("M_CM", {{"STATEMENT", "2"}, {"IO_BOUND", "O"}}, key.where());
    insertRows("DC_TYPE", {"LANG_ID", "CLASS", "CODE", "DESCRIPTION"},
        {{gsUserLang, "H", "H1", "Fuel"}, {gsUserLang, "H", "H2", "Spirit"}});
    TfrmCargoManifest *editor = openCargoManifest("U");
    EXPECT_TRUE(editor->moveTo({StoresLoad}));
    DataSet &oil = *editor->page()->findChild<Grid *>("wgSSOil_Temp")->rows();
    // Joins id, type, permit, quantity and unit without gaps. "4H25LTR" is id 4, type H2, quantity
    // 5, unit LTR; "5P0" is id 5, no type, permit P, quantity 0 and no unit.
    const auto loaded = [this] {
        QStringList rows;
        for (const Row row : selectRows("M_STRDTL", key.where().is("GOOD_STATUS", "E")))
            rows << row.text("STRDTL_ID") + row.text("TYPE_CODE") + row.text("PERMIT") + row.text("QTY") + row.text("QTY_UNIT");
        return rows.join(" ");
    };
    oil.append({{"TYPE_CODE", "H2"}, {"QTY", 5}, {"QTY_UNIT", "LTR"}});
    // Stored from another connection while this page is open, and with the id that this page would
    // have given out next. The save must look up the ids again: its own rows become 4 and 5, and
    // the colleague's 3 stays.
    elsewhere("INSERT INTO M_STRDTL (UMR, CLASS, STRDTL_ID, TYPE_CODE, GOOD_STATUS, QTY) VALUES ('U', 'H', 3, 'OLD', 'E', 1)");
    oil.append({{"PERMIT", "P"}, {"QTY_UNIT", "LTR"}}); // of no type, so of no unit
    // Saving walks through the rows but has to bring the user back to the one he was on, here the
    // first.
    oil.first();
    EXPECT_TRUE(editor->page()->save());
    EXPECT_EQ(oil.recNo(), 0); // where typing goes on
    EXPECT_EQ(loaded(), "3OLD1 4H25LTR 5P0");

    // The customs service has withdrawn the colleague's type.
    EXPECT_TRUE(editor->moveTo(general));
    // OLD isn't among the types of class H, so the page asks about it when it is opened the next
    // time. Yes removes the row, and the ids of the others close up to 3 and 4.
    const MessageAnswers answers {mrYes};
    EXPECT_TRUE(editor->moveTo({StoresLoad}));
    EXPECT_EQ(answers.messages().size(), 1);
    EXPECT_EQ(loaded(), "3H25LTR 4P0");
}

// The window's mark was taken away, or got lost while the computer slept.
TEST_F(EditorTest, WhatWasSignedMeanwhileStaysAsItIs)
{
    openCargoManifest("U");
    lockElsewhere("U2");
    // Typed once and kept for the whole loop: a refused save has to leave the edit on the page, so
    // that the last case can still store it.
    page().form().enter("wRefNo", "NEW");
    struct Case
    {
        int status;
        const char *refusal, *users = "";
        bool deleted = false;
    };
    // The order matters: four cases in which the save must be refused, then one in which nobody's
    // mark is left. That last one succeeds and sets this user's mark again, on the manifest and on
    // the node.
    for (const Case &one : {Case {7, "signed or sent"}, {15, "signed or sent"}, {1, "deleted or archived", "", true},
             {1, "Somebody else works on this", "U2;"}, {1, ""}}) {
        const bool saved = !*one.refusal;
        updateData("M_CM", {{"STATUS", one.status}, {"LOCK_USR", one.users}, {"DELETED", one.deleted}}, key.where());
        updateData("M_TREE", {{"LOCK_USR", one.users}}, outlineRow(key, general));
        const MessageAnswers answers {mrOk};
        EXPECT_EQ(page().save(), saved);
        // In the last case the refusal is empty, and any text contains an empty one, so this check
        // has no effect there.
        EXPECT_TRUE(answers.messages().join("").contains(one.refusal)) << qPrintable(answers.messages().join(""));
        EXPECT_EQ(page().isChanged(), !saved);
        const Row stored = selectRow("M_CM", key.where());
        EXPECT_EQ(stored.toInt("STATUS"), one.status);
        EXPECT_EQ(stored.text("MFT_REF_NO") == "NEW", saved);
        // A refused save touches no marks: the colleague's stay, and this user's aren't added to
        // them.
        for (const QString &users : {stored.text("LOCK_USR"), usersOn(general)})
            EXPECT_EQ(users, saved ? "U1;" : one.users);
    }

    // The window still believes it may edit. Validating has to read the status from the database
    // first and must not overwrite the 7 with a result of its own.
    updateData("M_CM", {{"STATUS", 7}}, key.where());
    const MessageAnswers answers;
    frmCargoManifest->validate();
    EXPECT_TRUE(answers.messages().join("").contains("signed or sent"));
    EXPECT_EQ(selectRow("M_CM", key.where()).toInt("STATUS"), 7);
    for (const int status : {7, 0xC1}) { // until customs have acknowledged it
        updateData("M_CM", {{"STATUS", status}}, key.where());
        EXPECT_TRUE(frmCargoManifest->refresh());
        EXPECT_EQ(frmCargoManifest->isReadOnly(), status == 7);
    }
    // Being the first in the list isn't enough for signing: it concerns the whole manifest, so any
    // other user in it is in the way and is named.
    updateData("M_CM", {{"STATUS", 3}, {"LOCK_USR", "U1;U2;"}}, key.where());
    frmCargoManifest->sign();
    EXPECT_TRUE(answers.messages().last().startsWith("This message is in use by U2."));

    // A colleague has taken over the page to which the user comes back, and the next one.
    const auto takeOver = [&](const NodePath &node) {
        // Leaves U2 as the only one on the manifest and on the node, as if this user's marks had
        // been lost before the colleague came.
        updateData("M_CM", {{"LOCK_USR", "U2;"}}, key.where());
        updateData("M_TREE", {{"LOCK_USR", "U2;"}}, outlineRow(key, node));
    };
    const auto marks = [&](const NodePath &node) { return usersOfManifest() + " " + usersOn(node); };
    // The validation is refused and leaves the marks alone. Only the refresh enters the user
    // again, behind U2, and the page becomes read-only since U2 was first.
    takeOver(general);
    frmCargoManifest->validate();
    EXPECT_TRUE(answers.messages().last().startsWith("Somebody else works on this"));
    EXPECT_EQ(marks(general), "U2; U2;");
    EXPECT_TRUE(frmCargoManifest->refresh());
    EXPECT_TRUE(frmCargoManifest->isReadOnly());
    EXPECT_EQ(marks(general), "U2;U1; U2;U1;");
    // The same on the way to another node: the user comes in second, reads, and takes just his own
    // name away when the window closes.
    takeOver(bill3);
    EXPECT_TRUE(frmCargoManifest->moveTo(bill3));
    EXPECT_TRUE(frmCargoManifest->isReadOnly());
    EXPECT_TRUE(frmCargoManifest->close());
    EXPECT_EQ(marks(bill3), "U2; U2;");
}

TEST_F(EditorTest, AnEmptyRowThatIsDeletedLeavesTheUserAtTheEnd)
{
    insertRows("M_EQPT", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "EQPT_ID", "CONTAINER_NO"},
        {{"U", 3, 1, 1, 1, "A"}, {"U", 3, 1, 1, 2, "B"}, {"U", 3, 1, 1, 3, "C"}});
    openCargoManifest("U");
    EXPECT_TRUE(frmCargoManifest->moveTo(item1));
    // The buttons work on the grid with the keyboard in it, which takes an active window.
    frmCargoManifest->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(frmCargoManifest));
    const DataSet &rows = *page().form().grid("wdbgrdEQ")->rows();
    EXPECT_EQ(rows.recNo(), 0);
    // Add appends a fourth row and goes to it; Delete drops it again without a question. The list
    // should then be on the new last row, number 2, and not back on row 0 where it was before.
    for (const char *button : {"btbtnEQAdd", "btbtnEQDelete"})
        page().findChild<QPushButton *>(button)->click();
    EXPECT_EQ(rows.recordCount(), 3);
    EXPECT_EQ(rows.recNo(), 2);
}

TEST_F(EditorTest, AResponseIsKeptWithItsQueryItem)
{
    // RID is the same as the manifest's SID. The node's path ends in the number of the query item,
    // 4, below the first reference.
    insertData("M_REF", {{"UMR", "U"}, {"REF_NO", "Q9"}, {"RESPONSE_IND", "Q"}});
    insertData("M_GQRMKS", {{"RID", "S"}, {"QUERY_REF_NO", "Q9"}, {"QUERY_ITEMNO", 4}, {"REMARKS", "Why?"}});
    insertData("M_QRYDTL", {{"UMR", "U"}, {"QUERY_REF_NO", "Q9"}, {"QUERY_ITEMNO", 4}});
    BuildManifestTree("U");
    TfrmCargoManifest *editor = openCargoManifest("U");
    EXPECT_TRUE(editor->moveTo({ReferenceDetails, 1, 4}));
    auto *answer = editor->page()->findChild<QPlainTextEdit *>("dbmQryResponse");
    answer->setFocus();
    QTest::keyClicks(answer, "BECAUSE");
    EXPECT_TRUE(editor->page()->save());
    EXPECT_EQ(selectRow("M_QRYDTL", key.where()).text("RESPONSE"), "BECAUSE");

    // Customs ask in other words meanwhile: the user reads them, and types on where he was.
    updateData("M_GQRMKS", {{"REMARKS", "Why not?"}}, {});
    // Still unsaved when the question changes and the validation starts. Reading the new words
    // must not reload the answer's field, or the cursor would move and " ICE" would land in the
    // wrong place.
    QTest::keyClicks(answer, " OF");
    const MessageAnswers answers;
    editor->validate();
    EXPECT_EQ(editor->page()->findChild<QPlainTextEdit *>("dbmRemarks")->toPlainText(), "Why not?");
    QTest::keyClicks(answer, " ICE");
    EXPECT_EQ(answer->toPlainText(), "BECAUSE OF ICE");
    // Builds the text in which a question is kept with its answer, so that both sides of the
    // comparison take the same form.
    const auto asked = [](const char *words) { return questionOf(Record(), Record {.fields = {{"REMARKS", words}}}); };
    // QUESTION tells which words an answer was given to. After the validation it still has the old
    // ones, because " OF" was typed before the new ones were on screen; the save that follows
    // takes the new ones.
    EXPECT_EQ(selectRow("M_QRYDTL", key.where()).text("QUESTION"), asked("Why?"));
    EXPECT_TRUE(editor->page()->save());
    EXPECT_EQ(selectRow("M_QRYDTL", key.where()).text("QUESTION"), asked("Why not?"));
}

TEST_F(EditorTest, ReferencesAndQueryItemsAreFound)
{
    insertRows("M_REF", {"UMR", "REF_NO", "RESPONSE_IND"}, {{"U", "Q9", "Q"}, {"U", "D1", "M"}});
    // Two rows are decoys: one has item number 12 in another query, the other belongs to another
    // RID. Neither may appear in the list of Q9, which therefore has two rows.
    insertRows("M_GQRMKS", {"QUERY_REF_NO", "QUERY_ITEMNO", "REMARKS", "RID"},
        {{"Q9", 1, "Why?", "S"}, {"Q9", 12, "Where?", "S"}, {"Q8", 12, "Who?", "S"}, {"Q9", 2, "Ours?", "OTHER"}});
    insertRows("M_QRYDTL", {"UMR", "QUERY_REF_NO", "QUERY_ITEMNO"}, {{"U", "Q9", 1}, {"U", "Q9", 12}});
    BuildManifestTree("U");
    openCargoManifest("U")->moveTo({ReferenceDetails});
    // The third entry selects the references with indicator M, and D1 is the one that has it.
    page<ListPage>().findChild<QComboBox *>("cmbxResponseInd")->setCurrentIndex(2);
    page<ListPage>().search();
    EXPECT_EQ(page<ListPage>().rows().recordCount(), 1);
    EXPECT_EQ(page<ListPage>().rows().text("REF_NO"), "D1");
    // The path of a reference isn't known beforehand, so its node is looked up by caption.
    const Row query = selectRow("M_TREE", key.where().is("CAPTION", "Q9"));
    frmCargoManifest->moveTo(NodePath::of(query));
    EXPECT_EQ(page<ListPage>().rows().recordCount(), 2);
    page<ListPage>().findChild<QLineEdit *>("edtQSQueryItem")->setText("12");
    page<ListPage>().search();
    EXPECT_EQ(page<ListPage>().rows().text("REMARKS"), "Where?");

    const MessageAnswers answers {mrOk};
    // The list stands where the user comes from.
    page<ListPage>().open();
    // Coming back from item 12 leaves the list of items on 12, and going up from there leaves the
    // list of references on Q9, though that one was last seen on D1.
    frmCargoManifest->moveTo(NodePath::of(query));
    EXPECT_EQ(page<ListPage>().rows().text("QUERY_ITEMNO"), "12");
    frmCargoManifest->moveTo({ReferenceDetails});
    EXPECT_EQ(page<ListPage>().rows().text("REF_NO"), "Q9");
    // With its last references the whole section disappears, so the editor can't stay in it. It
    // goes on to the next section and gives the keyboard to the outline, where a further Delete
    // can't hit a list it wasn't meant for.
    page<ListPage>().grid().selectAll();
    page<ListPage>().findChild<QAction *>("actnRefDetailDelete")->trigger();
    EXPECT_EQ(answers.messages(), QStringList("Delete references D1, Q9 with your responses?"));
    EXPECT_EQ(frmCargoManifest->node(), NodePath {Declaration}); // the section behind them
    EXPECT_EQ(frmCargoManifest->focusWidget()->objectName(), "VSTree"); // the next key was meant for the list
}

// ---- Rules that need no window

static Row headerOf(const Fields &values)
{
    // Makes a header without touching the database. The values have to stand at the positions of
    // the catalogue's columns, so a list of full length is filled by index, and columns that
    // aren't named stay null.
    const Table &table = Catalogue::instance().table("M_CM");
    QVariantList header(table.columns.size());
    for (const auto &[column, value] : values)
        header[table.indexOf(column)] = value;
    return Rows(table, {header}).first();
}

TEST(ManifestRules, StoresAreDeclaredForSomeVoyages)
{
    const auto sections = [](const char *statement, const char *mode, const char *bound, bool held, bool loaded) {
        return storeSections(headerOf({{"STATEMENT", statement}, {"TXPRT_MODE", mode}, {"IO_BOUND", bound},
            {"STORE_HELD_DECLARE", held}, {"STORE_LOAD_DECLARE", loaded}}));
    };
    // Under statement 1 the header's flags decide. Under statement 2 the voyage adds to them: with
    // both flags off, mode 1 outward gives both sections, mode 8 inward the stores held, and mode
    // 2 none.
    EXPECT_EQ(sections("1", "1", "O", false, true), (StoreSections {false, true}));
    EXPECT_EQ(sections("2", "1", "O", false, false), (StoreSections {true, true}));
    EXPECT_EQ(sections("2", "8", "I", false, false), (StoreSections {true, false}));
    EXPECT_EQ(sections("2", "2", "O", false, false), (StoreSections {false, false}));
    EXPECT_EQ(sections("2", "4", "O", false, true), (StoreSections {true, true}));
}

TEST(ManifestRules, AskForWhatTheVoyageNeeds)
{
    struct Case
    {
        const char *page, *control, *mode, *bound;
        QHash<QString, QString> texts;
        bool mandatory;
    };
    // Cases come in pairs that differ in one fact. The vessel's id is needed unless there is a
    // call sign, a currency is needed once there is a value, and the gross weight is needed beside
    // a volume by mode 1 but not by mode 4.
    const Case cases[] = {
        {"General", "wdbedtVesselID", "1", "I", {}, true},
        {"General", "wdbedtVesselID", "1", "I", {{"wdbedtCallSign", "X"}}, false},
        {"General", "wdbedtVesselName", "8", "I", {{"wdbedtVesselID", "1"}}, false},
        {"General", "wdbedtVesselID", "4", "I", {}, false},
        {"ConsignmentSelect", "wConsignee", "1", "I", {}, true},
        {"ConsignmentSelect", "wConsignee", "1", "O", {}, false},
        {"ConsignmentSelect", "wDischargePort", "1", "O", {}, true},
        {"ConsignmentSelect", "wdbdlpcmbxCurrency", "1", "I", {{"wdbedtGoodValue", "5"}}, true},
        {"CargoSelect", "wdbedtGrossWeight", "4", "I", {{"wdbedtGrossVolume", "2"}}, false},
        {"CargoSelect", "wdbedtGrossWeight", "1", "I", {{"wdbedtGrossVolume", "2"}}, true},
        {"CargoSelect", "dbmShipMarks", "1", "I", {{"wPackType", "VQ"}}, false},
        {"CargoSelect", "wdbedtVolTEU", "1", "I", {{"wdbcmbxCntnrInd", "True"}}, true},
        {"CargoSelect", "wdbedtVolTEU", "2", "I", {{"wdbcmbxCntnrInd", "True"}}, false},
    };
    for (const Case &one : cases) {
        // A rule sees the page through text(), which gives an empty string for controls that the
        // case doesn't name. The lambda refers to the current case, so the facts must not be kept
        // beyond this round.
        const Facts facts {.header = headerOf({{"TXPRT_MODE", one.mode}, {"IO_BOUND", one.bound}}),
            .text = [&](const char *control) { return one.texts.value(control); }};
        // Page and control have to be spelt as in the rules, because the expectation is checked
        // for matching rules only.
        for (const RecordSpec &page : manifestRecords)
            for (const FieldRule &rule : page.rules) {
                if (QString(page.name) != one.page || QString(rule.control) != one.control)
                    continue;
                EXPECT_EQ(rule.isMandatory(facts), one.mandatory) << one.control << " mode " << one.mode << one.bound;
            }
    }
}

TEST(ManifestRules, ShowOptionalFieldsWhereTheyHelp)
{
    struct Case
    {
        const char *control, *mode;
        QHash<QString, QString> texts;
        bool optional, shown;
    };
    // A field is shown if optional fields are wanted and it makes sense for the package type, or
    // if something is filled in that it belongs to. So the quantity appears for CT with a unit
    // "BOX" even with optional fields off, but not for CT alone.
    const Case cases[] = {
        {"wdbedtQtyCargo", "1", {{"wPackType", "VQ"}}, true, true}, // in place of a number of packages
        {"wdbedtQtyCargo", "1", {{"wPackType", "CT"}}, true, false},
        {"wdbedtQtyCargo", "1", {{"wPackType", "VQ"}}, false, false},
        {"wdbedtQtyCargo", "1", {{"wPackType", "CT"}, {"wdbedtQtyUnit", "BOX"}}, false, true},
        {"wdbedtNOPackage", "1", {{"wPackType", "VQ"}}, true, false},
        {"wdbedtVolTEU", "1", {{"wdbcmbxCntnrInd", "True"}}, false, true},
        {"wdbedtVolTEU", "4", {{"wdbcmbxCntnrInd", "True"}}, false, false},
        {"wdbedtGrossVolume", "4", {{"wdbedtGrossWeight", "5"}}, false, false},
        {"wdbedtGrossVolume", "1", {{"wdbedtGrossWeight", "5"}}, false, true},
        {"dbmShipMarks", "1", {{"wPackType", "VQ"}}, false, false},
        {"wdbcmbxExemptArticle", "1", {}, false, false},
    };
    for (const Case &one : cases) {
        const Facts facts {.header = headerOf({{"TXPRT_MODE", one.mode}}),
            .optional = one.optional,
            .text = [&](const char *control) { return one.texts.value(control); }};
        // The controls of these cases belong to the cargo item, the last of the record pages.
        for (const FieldRule &rule : manifestRecords.back().rules)
            if (QString(rule.control) == one.control) {
                EXPECT_EQ(rule.isShown(facts), one.shown) << one.control << " mode " << one.mode;
            }
    }
}

TEST(ManifestRules, AnUnlistedPortIsDescribedByHand)
{
    // XXXXX is the code for a port that isn't in the list, and it switches on what is needed to
    // describe the port by hand. With the second argument set, the first two of these are off
    // again; SGSIN is a listed port.
    EXPECT_EQ(portLook("XXXXX", false, false, false), (PortLook {true, true, true, true}));
    EXPECT_EQ(portLook("XXXXX", true, false, false), (PortLook {false, false, true, true}));
    EXPECT_EQ(portLook("SGSIN", false, false, true), (PortLook {false, false, true, false}));
}

TEST(ManifestRules, RowsGrowByOne)
{
    // As many rows as reach to the last filled one, and one more to type in, but never more than
    // there are. With rows 1 and 3 of five filled, that is 4; with three of three filled, it stays
    // at 3.
    EXPECT_EQ(rowsToShow({false, false, false}), 1);
    EXPECT_EQ(rowsToShow({true, false, true, false, false}), 4);
    EXPECT_EQ(rowsToShow({true, true, true}), 3);
}
