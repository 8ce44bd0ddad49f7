// With the optional fields hidden, a page's rules run with each letter: none may take the field away in which somebody works.
#include "platform/data/messagerows.h"
#include "tests/support/database.h"
#include "vexo/manifest/vexo_main.h"
#include "vexo/window/msgopen.h"
#include "vexo/window/page.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTest>

namespace {

// Drives the manifest editor and message windows by keyboard and checks that a page's rules don't
// hide, close or leave a field while it is being emptied and filled. The rows go into the test
// database first, then BuildManifestTree runs, and only then is an editor opened and moved to a
// node whose page is typed into. The helpers share that path: fill gives a row values to erase,
// isOpen tells whether a field still takes typing, and typeAnew repeats the cycle for the fields
// of one page. The later tests turn to what the rules do once the focus has gone elsewhere, and to
// text typed for a field that is closed.
class TypingTest : public DatabaseTest
{
protected:
    TypingTest()
    {
        aVexo_common = &common;
        common.SetOptionalFld("EMCM01", false);
        common.SetOptionalFld("EMMT01", false);
    }
    // The body runs while common still exists, so the pointer is cleared before the member it
    // points to is destroyed.
    ~TypingTest() override
    {
        common.SetOptionalFld("EMCM01", true);
        common.SetOptionalFld("EMMT01", true);
        aVexo_common = nullptr;
    }

    // Each field of the record holds something, however odd.
    static void fill(const QString &table, Fields fields)
    {
        // What the caller gave wins. Keys, counters, lock columns and AMEND_IND are left out, and
        // so are columns of types not named below, such as dates. A text column gets "1" and a
        // numeric one 1, so that typeAnew, which passes over empty fields, finds something to
        // erase in them.
        for (const Column &column : Catalogue::instance().table(table).columns) {
            const bool given =
                std::any_of(fields.begin(), fields.end(), [&](const auto &one) { return one.first == column.name; });
            if (given || column.key || !column.counter.isEmpty() || column.name.contains("LOCK") || column.name == "AMEND_IND")
                continue;
            if (column.type == Type::Text)
                fields << qMakePair(column.name, QVariant("1"));
            else if (column.type == Type::Integer || column.type == Type::Number || column.type == Type::Real)
                fields << qMakePair(column.name, QVariant(1));
        }
        insertData(table, fields);
    }

    // A field counts as closed when it or a parent is disabled, or when it is a line or memo set
    // to read-only. For other widgets, such as lists, only the enabled state is looked at.
    static bool isOpen(const QWidget *field)
    {
        const auto *line = qobject_cast<const QLineEdit *>(field);
        const auto *memo = qobject_cast<const QPlainTextEdit *>(field);
        return field->isEnabled() && !(line && line->isReadOnly()) && !(memo && memo->isReadOnly());
    }

    // Empties each field in turn, goes on in it, and leaves it.
    static void typeAnew(RecordPage &page, const QString &where)
    {
        Form &form = page.form();
        for (const QString &name : form.controls()) {
            QWidget *field = form.control(name), *window = field->window();
            const bool isList = qobject_cast<QComboBox *>(field);
            // Asked anew for each field just before its turn, since the state may have changed
            // with the fields before it. An empty field has nothing to erase, and a check box has
            // no text to type.
            if (!form.isShown(name) || !isOpen(field) || form.text(name).isEmpty() || qobject_cast<QCheckBox *>(field))
                continue;
            // Kept before the first key: the length of the text sets the number of backspaces
            // below, and the name with the voyage tells in a failure which field it was.
            const QString text = form.text(name), at = name + " " + where;
            field->setFocus();
            if (isList) {
                QTest::keyClick(field, Qt::Key_Delete);
            } else {
                // From the end, one backspace for each character: "Toys" goes through "Toy", "To"
                // and "T" to nothing, so the rules meet each of these states and not just the
                // last. Clearing the field in one go would miss the steps between.
                QTest::keyClick(field, Qt::Key_End);
                for (qsizetype letters = text.size(); letters > 0; --letters)
                    QTest::keyClick(field, Qt::Key_Backspace);
            }
            EXPECT_EQ(form.text(name), "") << qPrintable(at);
            EXPECT_TRUE(form.isShown(name) && isOpen(field)) << qPrintable(at);
            // The window's own focus widget is compared, not the application's, because it is
            // known even for a window that was never shown or activated, as in the first test.
            EXPECT_EQ(window->focusWidget(), field) << qPrintable(at);
            // A single step down could stop on that empty line and leave the text empty, which the
            // check after it would take for a failure.
            if (isList)
                for (int step = 0; step < 2; ++step) // the list begins with an empty line
                    QTest::keyClick(field, Qt::Key_Down);
            else
                QTest::keyClicks(field, "1");
            EXPECT_NE(form.text(name), "") << qPrintable(at);
            // The record is left unsaved and the focus taken out of the field, so the next field
            // is entered from outside.
            page.cancel();
            page.setFocus();
        }
    }

    TVexo_common common;
    const MessageKey key {"EMCM01", {"U"}};
};

}

TEST_F(TypingTest, AFieldThatIsEmptiedIsTypedAnew)
{
    for (const QString voyage : {"1I1", "2O2", "4I2", "4O1"}) { // mode, direction, statement
        // "4O1" gives mode 4, outbound, statement 1. The other columns are filled in, so the rules
        // that depend on the voyage act on a full record.
        fill("M_CM", {{"UMR", "U"}, {"SID", "S"}, {"TXPRT_MODE", voyage[0]}, {"IO_BOUND", voyage[1]}, {"STATEMENT", voyage[2]}});
        fill("M_MASTER", {{"UMR", "U"}, {"MASTER_ID", 1}});
        fill("M_CNSGNT", {{"UMR", "U"}, {"MASTER_ID", 1}, {"CON_ID", 1}});
        fill("M_CARGO", {{"UMR", "U"}, {"MASTER_ID", 1}, {"CON_ID", 1}, {"CARGO_ID", 1}});
        BuildManifestTree("U");
        // Overrides the setting of the constructor for this editor. It is set before the editor is
        // made, and the sign after the voyage in a failure, + or -, tells which of the two it was.
        for (const bool optional : {true, false}) {
            common.SetOptionalFld("EMCM01", optional);
            TfrmCargoManifest editor("U");
            // A path goes down by ids: {Master, 1} is the master, {Master, 1, 0, 1} its
            // consignment 1, and {Master, 1, 0, 1, 0, 1} cargo 1 of that.
            for (const NodePath &node : {NodePath {General}, {Master, 1}, {Master, 1, 0, 1}, {Master, 1, 0, 1, 0, 1}}) {
                ASSERT_TRUE(editor.moveTo(node));
                typeAnew(*qobject_cast<RecordPage *>(editor.page()), voyage + (optional ? "+" : "-"));
            }
            editor.close();
        }
        // The next voyage inserts rows with the same UMR and ids, so this one's have to be gone
        // first.
        deleteMessages({"M_CM", key.where()});
    }
}

TEST_F(TypingTest, BehindTheUserTheRulesHold)
{
    insertData("M_CM", {{"UMR", "U"}, {"SID", "S"}, {"TXPRT_MODE", "1"}, {"IO_BOUND", "O"}, {"STATEMENT", "1"}});
    insertData("M_MASTER", {{"UMR", "U"}, {"MASTER_ID", 1}});
    // The country differs from that of the port, and the other fields hold a value, so each starts
    // out shown and open and can then be emptied.
    insertData("M_CNSGNT",
        {{"UMR", "U"}, {"MASTER_ID", 1}, {"CON_ID", 1}, {"LOAD_PORT", "SGSIN"}, {"LOAD_COUNTRY", "MY"}, {"CURRENCY", "USD"},
            {"REMARKS", "old"}, {"HSE_REF1", "old"}, {"NP1_NAME", "N"}});
    BuildManifestTree("U");
    TfrmCargoManifest editor("U");
    editor.show();
    // Typing goes to whichever widget has the focus, and the rules follow its moves, so the window
    // has to be active first.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor));
    ASSERT_TRUE(editor.moveTo({Master, 1, 0, 1}));
    RecordPage &page = *qobject_cast<RecordPage *>(editor.page());
    Form &form = page.form();
    page.focusFirst();
    QTest::keyClicks(editor.focusWidget(), "new"); // in place of what stands there
    EXPECT_EQ(form.text("wdbedtHseRef1"), "new");
    // Empties a field and saves while the focus is still in it: the field must stay open before
    // and after the save. Only then does the focus go to wConsignor, which gives the rules their
    // chance to close it. The callers check what became of it.
    const auto empty = [&](const char *control) {
        QWidget *field = form.control(control);
        field->setFocus();
        QTest::keyClick(field, Qt::Key_A, Qt::ControlModifier);
        QTest::keyClick(field, Qt::Key_Delete);
        EXPECT_TRUE(form.isShown(control) && isOpen(field)) << control;
        EXPECT_TRUE(page.save()) << control;
        EXPECT_TRUE(form.isShown(control) && isOpen(field)) << control;
        form.control("wConsignor")->setFocus();
    };
    empty("wdblkpcmbxLoadCountry"); // the port's own is shown in its place
    EXPECT_FALSE(form.isShown("wdblkpcmbxLoadCountry"));
    EXPECT_TRUE(form.isShown("edtLoadCountry"));
    empty("wdbdlpcmbxCurrency"); // of no value
    EXPECT_FALSE(isOpen(form.control("wdbdlpcmbxCurrency")));
    for (const char *control : {"dbmConsRemarks", "wdbedtNotify1", "wLoadPort"}) { // to come back is no matter
        empty(control);
        form.enter("wConsignor", control);
        EXPECT_TRUE(form.isShown(control) && isOpen(form.control(control))) << control;
    }
    EXPECT_TRUE(page.save());
    // Leaving the node and opening it again shows the record afresh. The three fields stayed open
    // after they were emptied and left, and only now are they hidden.
    EXPECT_TRUE(editor.moveTo({Master, 1}));
    EXPECT_TRUE(editor.moveTo({Master, 1, 0, 1}));
    for (const char *control : {"dbmConsRemarks", "wdbedtNotify1", "wLoadPort"})
        EXPECT_FALSE(form.isShown(control)) << control;
}

// Who types from a paper doesn't look which fields his last one has closed.
TEST_F(TypingTest, WhatIsTypedForAClosedFieldLandsInNoOther)
{
    // The name of the field in which he is at the end.
    const auto type = [](Form &form, const char *from, const QStringList &texts) {
        QWidget *first = form.control(from), *window = first->window();
        window->activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(window));
        // Entered as by the Tab key, a line edit selects its whole text, so the first text
        // replaces what stands there: "9" becomes "9123456", not "99123456".
        first->setFocus(Qt::TabFocusReason);
        for (const QString &text : texts) {
            // The focus widget is asked for again with each text, because Tab may have moved on. A
            // text meant for a closed field thus goes wherever the focus really is, which is what
            // the test is about.
            QTest::keyClicks(window->focusWidget(), text);
            QTest::keyClick(window->focusWidget(), Qt::Key_Tab);
        }
        return window->focusWidget()->objectName();
    };

    // A ship is known by its number, here one that is typed over, or by call sign and name.
    const QStringList ship {"9123456", "VRAB1", "STAR"};
    // With a mode the number can be typed. The record after it has none, so there the number must
    // vanish, yet the three texts must still end at the same next field.
    const QVariant id = insertData("DELTA_CM", {{"MSG_ID", "EMDL01"}, {"SID", "S"}, {"TXPRT_MODE", "1"}, {"VESSEL_ID", "9"}});
    const QVariant withoutMode = insertData("DELTA_CM", {{"MSG_ID", "EMDL01"}, {"SID", "S"}});
    insertData("M_CI", {{"SID", "S"}});
    insertData("M_AGENT", {{"SID", "S"}, {"AGENT_ITEM", 1}, {"TXPRT_MODE", "1"}, {"VESSEL_ID", "9"}});
    insertData("M_CI", {{"SID", "T"}});
    insertData("M_AGENT", {{"SID", "T"}, {"AGENT_ITEM", 1}});
    for (const auto &[message, next, number] : {std::tuple {MessageKey {"EMDL01", {id}}, "edtMasterRef", "9123456"},
             {MessageKey {"EMDL01", {withoutMode}}, "edtMasterRef", ""},
             {MessageKey {"EMCI01", {"S"}}, "dbmAgentRemarks", "9123456"},
             {MessageKey {"EMCI01", {"T"}}, "dbmAgentRemarks", ""}}) {
        MessageWindow *window = showMessage(message);
        // A window may hold several forms, so the one that has the expected next field is picked.
        for (Form *form : window->findChildren<Form *>())
            if (form->control(next)) {
                EXPECT_EQ(type(*form, "wdbedtVesselID", ship), next);
                EXPECT_EQ(form->text("wdbedtVesselID"), number);
                EXPECT_EQ(form->text(next), "");
            }
        window->page()->cancel();
        EXPECT_TRUE(window->close());
    }

    // Bulk has no number of packages; by air, the weight does without the volume, which may be given all the same.
    insertRows("MeasureCode", {"LANG_ID", "CODE", "UNIT"}, {{"en", "GW", "KGM"}, {"en", "GV", "MTQ"}});
    insertData("M_CM", {{"UMR", "U"}, {"SID", "S"}, {"TXPRT_MODE", "4"}, {"IO_BOUND", "I"}, {"STATEMENT", "1"}});
    insertData("M_MASTER", {{"UMR", "U"}, {"MASTER_ID", 1}});
    insertData("M_CNSGNT", {{"UMR", "U"}, {"MASTER_ID", 1}, {"CON_ID", 1}});
    insertData("M_CARGO", {{"UMR", "U"}, {"MASTER_ID", 1}, {"CON_ID", 1}, {"CARGO_ID", 1}});
    BuildManifestTree("U");
    TfrmCargoManifest editor("U");
    editor.show();
    ASSERT_TRUE(editor.moveTo({Master, 1, 0, 1, 0, 1}));
    RecordPage &page = *qobject_cast<RecordPage *>(editor.page());
    for (const auto &[package, number] : {std::pair {"CT", "10"}, {"VQ", ""}}) {
        // The empty text only tabs past a field. With CT, "10" lands in the number of packages.
        // With VQ that field is closed and "10" must be dropped, while "500" still reaches the
        // weight and the focus still ends at dbmShipMarks.
        EXPECT_EQ(type(page.form(), "wPackType", {package, "", "10", "500", "KGM", "3", "MTQ", "Toys"}), "dbmShipMarks");
        for (const auto &[control, text] : {std::pair {"wdbedtNOPackage", number}, {"wdbedtGrossWeight", "500"},
                 {"wdbcmbxWgtUnit", "KGM"}, {"wdbedtGrossVolume", "3"}, {"wdbcmbxVolUnit", "MTQ"}, {"mCargoDesc", "Toys"}})
            EXPECT_EQ(page.form().text(control), text) << package << " " << control;
        page.cancel();
    }
}
