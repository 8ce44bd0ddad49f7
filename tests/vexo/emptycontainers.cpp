/*
 * Drives the editor of an EMMT01 message and checks the rows that it leaves in the database. The
 * fixture stores one header and four outline rows; a test then adds bills through the window or
 * straight into the tables, saves or deletes, and reads the tables again. The window opens at the
 * first call of editor(), so what it is to find from the start has to be written before that.
 */
#include "commkit/CustDialogs.h"
#include "tests/support/database.h"
#include "vexo/editors/vexo_mtcontainer.h"
#include "vexo/outline/listpage.h"
#include "vexo/outline/records.h"
#include "vexo/window/msgopen.h"

#include <QAction>
#include <QApplication>
#include <QLineEdit>
#include <QRegularExpression>
#include <QTimer>

namespace {

class EmptyContainers : public DatabaseTest
{
protected:
    EmptyContainers()
    {
        aVexo_common = &common;
        const QVariant id = insertData("DELTA_CM",
            {{"MSG_ID", "EMMT01"}, {"SID", "S"}, {"VERSION", 2}, {"SEQUENCE", 1}, {"STATEMENT", "1"}, {"TXPRT_MODE", "1"},
                {"IO_BOUND", "I"}, {"STATUS", 3}});
        key.values << id;
        for (const Section section : {General, Master, Containers, Forwarders})
            insertData("DELTA_TREE", {{"ID", id}, {"L0", section}, {"CAPTION", "x"}, {"ICON", 5}});
    }
    ~EmptyContainers() override
    {
        // The window goes first, while aVexo_common still leads to a living object; common itself
        // is destroyed only after this body has run.
        delete frmEmptyContainer;
        aVexo_common = nullptr;
    }
    // Stored before the window opens: a bill with a consignment and a cargo item.
    int addBill(const char *reference, const char *mark)
    {
        const EditorSpec &spec = editor().spec();
        const NodePath bill = insertRecord(spec, key, 0, {}, {{"MASTER_REF", reference}, {"AMEND_IND", mark}});
        const NodePath consignment = insertRecord(spec, key, 1, bill.records(), {{"HSE_REF1", "H1"}});
        insertRecord(spec, key, 2, consignment.records(), {{"GOOD_DESC", "Boxes"}});
        // Asking editor() for the spec has already opened the window, so it has to read the new
        // rows in.
        editor().refresh();
        return bill[1];
    }
    TfrmEmptyContainer &editor()
    {
        if (!frmEmptyContainer)
            showMessage(key);
        return *frmEmptyContainer;
    }
    // Only for use while a record's page is shown: the cast gives null for a page of another
    // class, and the result is dereferenced at once.
    RecordPage &page() { return *qobject_cast<RecordPage *>(editor().page()); }
    // The dialog that asks for a new bill's reference.
    void enterBill(const QString &reference)
    {
        // Queued before addRecord(), because that call doesn't return while the modal dialog is
        // up; the timer fires in the dialog's own event loop.
        QTimer::singleShot(0, [reference] {
            auto *dialog = static_cast<QDialog *>(QApplication::activeModalWidget());
            dialog->findChild<QLineEdit *>("edtMasterRef")->setText(reference);
            dialog->accept();
        });
        EXPECT_TRUE(editor().addRecord(0));
    }
    Row header() { return selectRow("DELTA_CM", key.where()); }
    QString caption(const NodePath &node) { return selectRow("DELTA_TREE", outlineRow(key, node)).text("CAPTION"); }

    TVexo_common common;
    MessageKey key {"EMMT01", {}};
};

}

TEST_F(EmptyContainers, CountersSurviveASaveOfTheHeader)
{
    enterBill("BL1");
    EXPECT_TRUE(editor().moveTo({General}));
    // The header is saved between two bills and must not put back the MASTER_SEQ it once read: BL1
    // took 1, BL2 takes 2, and 3 is the next number.
    page().form().enter("wdbedtVesselName", "STAR");
    EXPECT_TRUE(page().save());
    // The fixture's 3 falls to 1: saving a change takes bit 0x02 away.
    EXPECT_EQ(header().toInt("STATUS"), 1);
    enterBill("BL2");
    EXPECT_EQ(header().toInt("MASTER_SEQ"), 3);
    EXPECT_EQ(caption({Master, 1}) + caption({Master, 2}), "BL1BL2");
    const Row bill = selectRow("DELTA_MASTER", key.where().is("MASTER_ID", 2));
    EXPECT_EQ(bill.text("AMEND_IND") + bill.text("CON_SEQ"), "I1");
    EXPECT_TRUE(editor().addRecord(1));
    EXPECT_TRUE(editor().addRecord(2));
    EXPECT_EQ(page().form().text("mCargoDesc"), "Empty Container");

    // A number is used up by a row that stays empty.
    updateData("DELTA_CARGO", {{"SD_SEQ", 4}}, key.where());
    EXPECT_TRUE(editor().refresh());
    DataSet &documents = *page().form().grid("wdbgrdSD")->rows();
    // With SD_SEQ at 4 the three rows take 4, 5 and 6. The blank one isn't stored, so 5 is missing
    // from the table, yet the counter goes on to 7.
    for (const char *number : {"A", "", "B"}) {
        documents.append({{"DOC_REF", number}});
        documents.post();
    }
    EXPECT_TRUE(page().save());
    EXPECT_EQ(countRows("DELTA_SD", key.where()), 2);
    EXPECT_EQ(selectRow("DELTA_SD", key.where().is("SD_ID", 4)).text("DOC_REF"), "A");
    EXPECT_EQ(selectRow("DELTA_SD", key.where().is("SD_ID", 6)).text("DOC_REF"), "B");
    EXPECT_EQ(selectRow("DELTA_CARGO", key.where()).toInt("SD_SEQ"), 7);
}

TEST_F(EmptyContainers, TheHeaderPageFollowsWhatIsChosenInIt)
{
    EXPECT_TRUE(page().form().isShown("wdbedtVesselID"));
    page().form().enter("wdbcmbxTransport", "4");
    EXPECT_FALSE(page().form().isShown("wdbedtVesselID"));
}

TEST_F(EmptyContainers, OnlyAShipsMessageMayNameNoManifest)
{
    data.setParameter("DUMMY_REF", "VEXO", "TRUE");
    updateData("DELTA_CM", {{"UMR", "XXXXXXXXXXXXXX"}}, key.where());
    editor();
    EXPECT_TRUE(page().form().isLocked("wdbedtUMRNo"));
    for (const char *mode : {"2", "4"}) {
        page().form().enter("wdbcmbxTransport", mode);
        EXPECT_FALSE(page().form().isLocked("wdbedtUMRNo")) << mode;
    }
}

// Customs must hear of a deletion, so a bill that was sent stays until then.
TEST_F(EmptyContainers, BillsThatWereSentStayMarkedAsDeleted)
{
    const int sent = addBill("OLD", "A"), added = addBill("NEW", "I"), gone = addBill("GONE", "D");
    EXPECT_TRUE(editor().moveTo({Master}));
    data.entries.clear();
    {
        const MessageAnswers answers {mrOk, mrOk};
        EXPECT_TRUE(editor().deleteRecords(0, {sent, added, gone}));
        EXPECT_EQ(answers.messages().size(), 2); // one is marked already; delete the others?
    }
    EXPECT_EQ(countRows("DELTA_MASTER", key.where()), 2);
    EXPECT_EQ(selectRow("DELTA_MASTER", key.where().is("MASTER_ID", sent)).text("AMEND_IND"), "D");
    EXPECT_EQ(caption({Master, sent}), "OLD (Deleted)");
    // Only the bill's own outline row is left; its consignment and cargo item are gone.
    EXPECT_EQ(countRows("DELTA_TREE", outlineBranch(key, {Master, sent})), 1);
    EXPECT_EQ(countRows("DELTA_TREE", outlineBranch(key, {Master, added})), 0);
    EXPECT_EQ(countRows("DELTA_CARGO", key.where()), 1); // of the bill that was left out
    EXPECT_EQ(data.entries.size(), 1);

    EXPECT_TRUE(editor().moveTo({Master, sent}));
    EXPECT_TRUE(editor().isReadOnly());
    const MessageAnswers answers {mrOk};
    EXPECT_FALSE(editor().addRecord(1));
    EXPECT_EQ(countRows("DELTA_CNSGNT", key.where().is("MASTER_ID", sent)), 0);
}

// The page of a deleted bill is closed, so nothing may be wrong in it.
TEST_F(EmptyContainers, CustomsHearOfADeletionByTheReferenceThatTheyKnow)
{
    const int old = addBill("OLD", "I"), other = addBill("OTHER", "I");
    common.recordTransmission(key);
    updateData("DELTA_MASTER", {{"MASTER_REF", ""}, {"REMARKS", "a\nb"}, {"TRAFFIC", "BARGE"}, {"PART_SHIPMENT", true}},
        key.where().is("MASTER_ID", old));
    updateData("DELTA_MASTER", {{"REMARKS", "Shut out"}}, key.where().is("MASTER_ID", other));
    const int unknown = addBill("IMPORTED", "A");
    EXPECT_TRUE(editor().moveTo({Master}));
    const MessageAnswers answers {mrOk};
    EXPECT_TRUE(editor().deleteRecords(0, {old, other, unknown}));
    QStringList left;
    for (const Row bill : selectRows("DELTA_MASTER", key.where())) {
        left << bill.text("AMEND_IND") + " " + bill.text("MASTER_REF") + " " + bill.text("REMARKS");
        EXPECT_TRUE(bill.isNull("TRAFFIC") && bill.isNull("PART_SHIPMENT"));
    }
    // OLD gets back the reference it was sent with. Its remark of two lines is dropped, while the
    // single line of OTHER stays.
    EXPECT_EQ(left, QStringList({"D OLD ", "D OTHER Shut out", "D IMPORTED "}));
    EXPECT_EQ(caption({Master, old}), "OLD (Deleted)");
}

TEST_F(EmptyContainers, TheFirstUserHasTheMessage)
{
    addBill("BL", "I");
    EXPECT_TRUE(editor().close());
    EXPECT_EQ(header().text("LOCK_USR"), "");
    updateData("DELTA_CM", {{"LOCK_USR", "U2;"}}, key.where());
    // Stands for U2's running program; a name in LOCK_USR without such a lock is taken for a
    // leftover.
    lockElsewhere("U2");
    for (const NodePath &node : {NodePath {General}, {Master}, {Master, 1}, {Containers}}) {
        EXPECT_TRUE(editor().moveTo(node));
        EXPECT_TRUE(editor().isReadOnly());
        static const QRegularExpression changing("^actn.*(Add|Save|Delete)$");
        for (const QAction *action : editor().page()->findChildren<QAction *>(changing))
            EXPECT_FALSE(action->isEnabled()) << qPrintable(action->objectName());
    }
    updateData("DELTA_CM", {{"LOCK_USR", ""}, {"STATUS", 15}}, key.where()); // the other one has left and sent it
    EXPECT_TRUE(editor().refresh());
    // U2 is no longer in the way, but status 15 keeps the message closed too.
    EXPECT_TRUE(editor().isReadOnly());
    updateData("DELTA_CM", {{"STATUS", 1}}, key.where());
    EXPECT_TRUE(editor().refresh());
    EXPECT_FALSE(editor().isReadOnly());
    EXPECT_TRUE(editor().page()->findChild<QAction *>("actnContainerAdd")->isEnabled());
    // refresh() has also entered this user, so the next one finds the message taken.
    EXPECT_EQ(header().text("LOCK_USR"), "U1;");
}
