/*
 * Drives a Form, its bindings and the cells of a Grid with simulated Qt events, and compares what
 * the user sees with what the DataSet holds. A key or a paste goes to a control, whose Binding
 * applies the line rules and writes to the current row; flush() then settles what is unfinished,
 * or throws an Error that keeps a save from going on. In a Grid the open cell takes the place of
 * the bound field. Tests that depend on the focus activate the page first and wait for it, because
 * QApplication::focusWidget() is null until a window is active.
 */
#include "platform/ui/dateedit.h"
#include "platform/ui/form.h"
#include "platform/ui/groupbox.h"
#include "platform/ui/passwordedit.h"
#include "platform/ui/wheel.h"
#include "tests/support/database.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QCalendarWidget>
#include <QClipboard>
#include <QComboBox>
#include <QDialog>
#include <QDropEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QSignalSpy>
#include <QSpinBox>
#include <QStandardItemModel>
#include <QTableView>
#include <QTest>
#include <QToolButton>
#include <QToolTip>
#include <QWheelEvent>

namespace {

// The tests lean on these numbers: wRefNo ends at 12 characters, wLastPort at 5, and mCargoDesc
// wraps at 70. The order counts too, as one test builds a dialog from just the first two entries.
constexpr FieldSpec fields[] = {
    {.control = "gpbxVoyage", .kind = FieldKind::Group},
    {.control = "wRefNo", .column = "MFT_REF_NO", .maxLength = 12, .label = "lblMR", .mark = "lblMD_ManifestRef"},
    {.control = "wLastPort", .column = "LST_PORT", .maxLength = 5, .upperCase = true, .button = "spdbtnLastPort"},
    {.control = "wShipDate", .column = "SHIP_DATE", .kind = FieldKind::Date},
    {.control = "dbchxEstimate", .column = "ACTEST", .kind = FieldKind::Check, .items = "E,A"},
    {.control = "wdblkpcmbxLastCountry", .column = "LST_COUNTRY", .kind = FieldKind::Lookup, .list = "COUNTRY"},
    {.control = "wVersion", .column = "VERSION"},
    {.control = "gpbxRemarks", .kind = FieldKind::Group},
    {.control = "mCargoDesc", .column = "EMPTY_WAGON", .kind = FieldKind::Memo, .span = 12, .wrap = 70},
    {.control = "dbmGlobal", .column = "REMARKS", .kind = FieldKind::Memo, .span = 12, .maxLength = 350},
    {.control = "gpbxFree", .kind = FieldKind::Group},
    {.control = "edtFree", .maxLength = 4, .upperCase = true, .ascii = true},
    {.control = "datFree", .kind = FieldKind::Date},
    {.control = "edtSecret", .kind = FieldKind::Password, .maxLength = 50},
};

// Gives each test a row "U" that is open in data, a page that is shown, and a form over both. What
// the form reports as edited is gathered by control name.
class FormTest : public DatabaseTest
{
protected:
    FormTest()
    {
        // Two of the values break the specs: the reference has 20 characters where 12 are allowed,
        // and ZZ isn't in the code list.
        insertData("M_CM", {{"UMR", "U"}, {"MFT_REF_NO", "A LONG AIR REFERENCE"}, {"ACTEST", "E"}, {"LST_COUNTRY", "ZZ"}});
        data.open("M_CM", {{"UMR", "U"}});
        QObject::connect(&form, &Form::edited, [&](const QString &control) { edited << control; });
        page.show();
    }
    template <class T>
    T *control(const char *name)
    {
        // Null when no child has this name or when it is no T, so the class asked for must be one
        // that the control really has.
        return page.findChild<T *>(name);
    }

    // The order of these members matters: the form is built from page and data, so both must exist
    // before it and outlive it.
    DataSet data;
    QWidget page;
    // The same four codes come back whatever list is asked for. SG and SI begin with the same
    // letter, which the search by typing has to tell apart.
    Form form {&page, data, fields, [](const QString &) {
                   return CodeList {{"HK", "Hong Kong"}, {"NL", "Netherlands"}, {"SG", "Singapore"}, {"SI", "Slovenia"}};
               }};
    QStringList edited;
};

}

TEST_F(FormTest, TypingReachesTheRowAndLoadingIsNoTyping)
{
    EXPECT_EQ(form.text("wRefNo"), "A LONG AIR REFERENCE"); // longer than the limit, and uncut
    EXPECT_EQ(form.text("wdblkpcmbxLastCountry"), "ZZ"); // unknown to the list, and kept
    EXPECT_FALSE(data.isChanged());
    EXPECT_TRUE(edited.isEmpty());

    auto *port = control<QLineEdit>("wLastPort");
    // The spec asks for capitals, so small letters arrive in the row as NLRTM.
    QTest::keyClicks(port, "nlrtm");
    EXPECT_EQ(data.text("LST_PORT"), "NLRTM");
    QTest::keyClicks(port, "x"); // above the limit
    EXPECT_EQ(port->text(), "NLRTM");
    // One signal for each of the five keys that were taken, and none for the refused x.
    EXPECT_EQ(edited, QStringList(5, "wLastPort"));

    auto *reference = control<QLineEdit>("wRefNo");
    // A text that is already too long takes no further letter, but isn't cut to the limit either.
    QTest::keyClicks(reference, "X");
    EXPECT_EQ(data.text("MFT_REF_NO"), "A LONG AIR REFERENCE");
    reference->selectAll();
    // Replacing all makes room again: of these 15 characters the first 12 are kept.
    QTest::keyClicks(reference, "0123456789ABCDE");
    EXPECT_EQ(data.text("MFT_REF_NO"), "0123456789AB");
    // One step takes back all that was typed over the selection, and the loaded text returns at
    // its full length, above the limit.
    reference->undo();
    EXPECT_EQ(data.text("MFT_REF_NO"), "A LONG AIR REFERENCE");
    reference->selectAll();
    // The break and the tab between the words become one blank, and the break at the end becomes
    // nothing.
    QApplication::clipboard()->setText("BL 1\r\n\tA\n");
    reference->paste();
    EXPECT_EQ(data.text("MFT_REF_NO"), "BL 1 A");

    QTest::mouseClick(control<QWidget>("dbchxEstimate"), Qt::LeftButton, {}, {8, 8});
    EXPECT_EQ(data.text("ACTEST"), "A");
    QTest::keyClick(control<QComboBox>("wdblkpcmbxLastCountry"), Qt::Key_Delete);
    EXPECT_TRUE(data.isNull("LST_COUNTRY"));

    // Cancelling changes the row behind the form's back, and the controls have to follow it.
    data.cancelBatch();
    EXPECT_EQ(port->text(), "");
    EXPECT_EQ(form.text("dbchxEstimate"), "E");
}

TEST_F(FormTest, AHalfTypedDateStopsTheSaveAndAsksBeforeLeaving)
{
    auto *date = control<QLineEdit>("wShipDate");
    QTest::keyClicks(date, "2026/1");
    // Half a date is no value for the row, yet it counts as a change, so that nobody leaves
    // without being asked.
    EXPECT_TRUE(data.isChanged());
    EXPECT_THROW(form.flush(), Error);
    // Goes on where the text ended: 2026/1 and 2/4 make 2026/12/4, which is stored with two digits
    // for the day.
    QTest::keyClicks(date, "2/4");
    EXPECT_NO_THROW(form.flush());
    EXPECT_EQ(data.text("SHIP_DATE"), "2026/12/04");
    // Puts a time of day behind the date. Typing the same day again must not count as a change
    // because of it.
    data.setText("SHIP_DATE", "2026/12/04 06:30");
    data.updateBatch();
    date->selectAll();
    QTest::keyClick(date, Qt::Key_Delete);
    QTest::keyClicks(date, "2026/12/04"); // the same anew
    EXPECT_FALSE(data.isChanged());
    date->selectAll();
    QTest::keyClicks(date, "30/1/2026"); // begins as 2030/01/20
    // The shorter beginnings were dates and went into the row; once the text is none any more,
    // that value has to be taken out again.
    EXPECT_TRUE(data.isNull("SHIP_DATE"));
    // The Binding is a child of its line edit. Its signal left carries whether the text was whole.
    QSignalSpy left(date->findChild<Binding *>(), &Binding::left);
    data.cancelBatch();
    ASSERT_FALSE(left.isEmpty());
    EXPECT_TRUE(left.last().first().toBool()); // its caption needn't be red any more
}

TEST_F(FormTest, ADayFromTheCalendarIsStoredAsIfItWereTyped)
{
    page.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&page));
    auto *date = control<QLineEdit>("wShipDate");
    // Takes key names with blanks between them. The receiver is looked up anew for every key,
    // because a key may open or close the calendar: in "F4 5" the first goes to the field and the
    // second to the popup.
    const auto press = [](const QString &keys) {
        for (const QString &key : keys.split(' ', Qt::SkipEmptyParts)) {
            const QKeyCombination one = QKeySequence(key)[0];
            const QWidget *calendar = QApplication::activePopupWidget();
            QTest::keyClick(calendar ? calendar->focusWidget() : QApplication::focusWidget(), one.key(), one.keyboardModifiers());
        }
    };
    // These are the object names that QCalendarWidget gives its own buttons. There must be an open
    // popup.
    const auto click = [](const char *button) {
        QTest::mouseClick(QApplication::activePopupWidget()->findChild<QWidget *>(button), Qt::LeftButton);
    };
    QSignalSpy left(date->findChild<Binding *>(), &Binding::left);
    // Half a date such as 2026/1 names no day, so the calendar then offers today.
    const QString today = QDate::currentDate().toString("yyyy/MM/dd");
    // Days that a month lacks are brought down to its last one. From 2024/02/29 Ctrl+PgUp goes
    // back a year to 2023/02/28, and Up takes off a week, which gives the 21st. PgDown from 31
    // January ends on 28 February in the same way.
    const struct
    {
        const char *typed, *button, *keys;
        QString stored;
    } cases[] = {
        {"2026/01/31", "", "Right Return", "2026/02/01"},
        {"2026/01/31", "", "PgDown Return", "2026/02/28"},
        {"2024/02/29", "", "Ctrl+PgUp Up Enter", "2023/02/21"},
        {"2026/12/04", "qt_calendar_nextmonth", "Return", "2027/01/04"}, // and not the day of the former page
        {"2026/12/04", "qt_calendar_yearbutton", "2 0 3 1 Return Return", "2031/12/04"},
        {"2026/12/04", "qt_calendar_yearbutton", "Up Esc Right Return", "2027/12/05"},
        {"2026/12/04", "", "2 0 2 5 1 2 3 1", "2025/12/31"}, // who types means the field
        {"2026/12/04", "", "Backspace 7", "2026/12/07"},
        {"2026/12/04", "", "Down Esc", "2026/12/04"},
        {"2026/1", "", "Return", today},
        {"", "", "Esc", ""},
    };
    for (const auto &one : cases) {
        // Each round starts from an empty field, whatever the round before left in it.
        date->setFocus();
        date->selectAll();
        press("Del");
        QTest::keyClicks(date, one.typed);
        // Only what is told from here on counts, while the calendar opens and closes; the typing
        // before it may have said other things.
        left.clear();
        press("F4");
        ASSERT_TRUE(QApplication::activePopupWidget()) << one.typed;
        if (*one.button)
            click(one.button);
        press(one.keys);
        EXPECT_EQ(QApplication::focusWidget(), date) << one.typed << one.keys;
        EXPECT_EQ(data.text("SHIP_DATE"), one.stored) << one.typed << one.keys;
        ASSERT_FALSE(left.isEmpty()) << one.typed << one.keys;
        for (const auto &told : std::as_const(left)) // never that half a date was left, and at the end that a whole one was
            EXPECT_TRUE(told.first().toBool()) << one.typed << one.keys;
        // However many steps the calendar has added, undoing leads back to the text that was
        // typed. The second condition ends the loop if that text never comes.
        while (date->text() != one.typed && date->isUndoAvailable())
            date->undo();
        EXPECT_EQ(date->text(), one.typed);
    }
    date->selectAll();
    QTest::keyClicks(date, "2026/12/0");
    press("F4 5"); // half a date goes on
    EXPECT_EQ(date->text(), "2026/12/05");
    // Neither of the two ways to open the calendar may work in a field that can't be changed.
    form.setReadOnly(true);
    press("F4 Alt+Down");
    EXPECT_FALSE(QApplication::activePopupWidget());
}

TEST_F(FormTest, TheSecondClickOnADayMeansNothingBelowTheCalendar)
{
    page.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&page));
    auto *date = control<QLineEdit>("wShipDate");
    auto *tick = control<QWidget>("dbchxEstimate");
    date->setFocus();
    QTest::keyClicks(date, "2026/12/04");
    QTest::keyClick(date, Qt::Key_F4);
    auto *days = QApplication::activePopupWidget()->findChild<QTableView *>();
    // Which day stands in this cell isn't asked; the checks want just another day of the same
    // month.
    QTest::mouseClick(days->viewport(), Qt::LeftButton, {}, days->visualRect(days->model()->index(1, 1)).center());
    EXPECT_EQ(data.text("SHIP_DATE").left(8), "2026/12/");
    EXPECT_NE(data.text("SHIP_DATE"), "2026/12/04");
    EXPECT_FALSE(QApplication::activePopupWidget());
    // The first click below the closed calendar belongs to a double click on the day and is
    // swallowed, so ACTEST stays E. The next one counts and makes it A.
    for (const char *ticked : {"E", "A"}) {
        // Sent to the window and not to the tick box itself, so that it takes the way of a click
        // by the user, whatever lies there.
        QTest::mouseClick(page.windowHandle(), Qt::LeftButton, {}, tick->mapTo(&page, QPoint(8, 8)));
        EXPECT_EQ(data.text("ACTEST"), ticked);
    }
}

TEST_F(FormTest, UndoingBringsNothingBackThatWasTypedIntoAnotherRecord)
{
    insertData("M_CM", {{"UMR", "V"}});
    auto *port = control<QLineEdit>("wLastPort");
    auto *remarks = control<QPlainTextEdit>("dbmGlobal");
    // Both fields are empty again afterwards, as they were at the start, but now have something
    // that can be undone.
    for (QWidget *field : {static_cast<QWidget *>(port), static_cast<QWidget *>(remarks)}) {
        QTest::keyClicks(field, "NL");
        QTest::keyClick(field, Qt::Key_Backspace);
        QTest::keyClick(field, Qt::Key_Backspace);
    }
    // Loads V into the same controls. Had the undo steps of U survived, the two calls below would
    // write its NL into V.
    data.open("M_CM", {{"UMR", "V"}});
    port->undo();
    remarks->undo();
    EXPECT_FALSE(data.isChanged()) << qPrintable(port->text() + remarks->toPlainText());
}

TEST_F(FormTest, AControlWithoutAColumnKeepsItsOwnText)
{
    form.setText("edtFree", "A1");
    control<QLineEdit>("edtFree")->end(false);
    // Refused, since edtFree takes ASCII alone. Had it become a 1, the text would end as A11B; so
    // there is room for B and C, and d is one too many.
    control<QLineEdit>("edtFree")->insert(QString(QChar(0xFF11))); // a digit of a Chinese keyboard
    QTest::keyClicks(control<QLineEdit>("edtFree"), "bcd");
    EXPECT_EQ(form.text("edtFree"), "A1BC");
    EXPECT_FALSE(edited.isEmpty());
    data.reload(); // another row, or the same anew
    EXPECT_EQ(form.text("edtFree"), "A1BC");
    EXPECT_FALSE(data.isChanged());
    // This field has no column, yet a text that is no date holds up flush() all the same.
    QTest::keyClicks(control<QLineEdit>("datFree"), "2026/13/41");
    EXPECT_THROW(form.flush(), Error);
}

TEST_F(FormTest, AStoredPasswordIsReplacedOrEmptiedButNeverShown)
{
    auto *secret = dynamic_cast<PasswordEdit *>(form.control("edtSecret"));
    // Says that there is a password without handing it over: the field counts as filled, while its
    // text stays empty.
    secret->setStored(true);
    EXPECT_TRUE(secret->isFilled() && !secret->isTouched() && secret->text().isEmpty());
    // On an untouched field the first Backspace means the stored password and empties it at once.
    QTest::keyClick(secret, Qt::Key_Backspace);
    EXPECT_TRUE(!secret->isFilled() && secret->isTouched());
    EXPECT_EQ(edited, QStringList("edtSecret"));
    secret->setStored(true);
    QTest::keyClicks(secret, "new");
    EXPECT_EQ(form.text("edtSecret"), "new");
    EXPECT_TRUE(secret->isTouched());
    // The three letters go, and the stored password is there again. The two further strokes must
    // not be taken for the wish to delete it as well.
    for (int i = 0; i < 5; ++i) // more often than there are letters
        QTest::keyClick(secret, Qt::Key_Backspace);
    EXPECT_TRUE(secret->isFilled() && !secret->isTouched());
    QTest::keyClick(secret, Qt::Key_Space);
    EXPECT_FALSE(secret->isTouched());
    QTest::keyClick(secret, Qt::Key_Backspace);
    // Leaving the field ends that protection: the Delete that follows means the stored password
    // again.
    QFocusEvent leaving(QEvent::FocusOut);
    QApplication::sendEvent(secret, &leaving);
    QTest::keyClick(secret, Qt::Key_Delete);
    EXPECT_TRUE(!secret->isFilled() && secret->isTouched());
}

TEST_F(FormTest, AMemoStaysOneLineAndCountsInsteadOfCutting)
{
    auto *memo = control<QPlainTextEdit>("dbmGlobal");
    // Enter becomes a blank only where none stands yet and something is ahead of it. "on" gets
    // one, the empty lines get none, and "e " keeps the blank it was typed with.
    for (const char *line : {"", "on", "", "e "}) { // Enter parts words, and adds nothing else
        QTest::keyClicks(memo, line);
        QTest::keyClick(memo, Qt::Key_Return);
    }
    EXPECT_EQ(data.text("REMARKS"), "on e ");
    // The blank that Enter makes is held back until something follows. "on e" is stored without
    // it, and the character committed below comes behind it.
    QTest::keyClick(memo, Qt::Key_Backspace);
    QTest::keyClick(memo, Qt::Key_Return);
    EXPECT_EQ(data.text("REMARKS"), "on e");
    // Text from an input method arrives as an event of its own and not as keys, so the blank that
    // is waiting has to be put ahead of it there, too.
    QInputMethodEvent written;
    written.setCommitString(QString::fromUtf8("\u4e00"));
    QCoreApplication::sendEvent(memo, &written);
    EXPECT_EQ(data.text("REMARKS"), QString::fromUtf8("on e \u4e00"));
    QTest::keyClick(memo, Qt::Key_Return);
    memo->selectAll();
    QTest::keyClicks(memo, "one"); // in place of all, without a blank ahead
    QTest::keyClick(memo, Qt::Key_Return);
    // The tab at the start and the blank that is waiting from Enter make one blank together, not
    // two.
    QApplication::clipboard()->setText("\ttwo\nthree" + QString(400, 'x'));
    memo->paste();
    // "one two three" has 13 characters, and 400 more make 413. That is above the limit of 350,
    // but a memo keeps them all.
    EXPECT_EQ(data.text("REMARKS"), "one two three" + QString(400, 'x'));
    EXPECT_EQ(memo->textCursor().position(), 413);
    memo->selectAll();
    // The break behind 10 and the one ahead of 20 belong to different pastes and still make a
    // single blank. The last break stores nothing.
    for (const char *line : {"10\r\n", "\n20 drums\n"}) { // a spreadsheet's cells, one above the other
        QApplication::clipboard()->setText(line);
        memo->paste();
    }
    EXPECT_EQ(data.text("REMARKS"), "10 20 drums");
    // Pasting nothing must not bring out the blank that is still waiting, nor empty the memo.
    QApplication::clipboard()->clear();
    memo->paste();
    EXPECT_EQ(data.text("REMARKS"), "10 20 drums");
    // Return has a handling of its own in a memo, so it is tried besides a letter.
    memo->setReadOnly(true); // a colleague is working there
    QTest::keyClick(memo, Qt::Key_Return);
    QTest::keyClicks(memo, "x");
    EXPECT_EQ(data.text("REMARKS"), "10 20 drums");
}

TEST_F(FormTest, AWrappedMemoStoresOneLine)
{
    auto *memo = control<QPlainTextEdit>("mCargoDesc");
    // 60 + 1 + 40 + 1 + 48 makes 150 characters, which are shown as lines of 70, 70 and 10. The
    // wrap goes by count and not by words.
    QApplication::clipboard()->setText(QString(60, 'a') + '\t' + QString(40, 'b') + '\n' + QString(48, 'c'));
    memo->paste();
    const QString stored = QString(60, 'a') + ' ' + QString(40, 'b') + ' ' + QString(48, 'c');
    EXPECT_EQ(data.text("EMPTY_WAGON"), stored);
    const QStringList lines = memo->toPlainText().split('\n');
    ASSERT_EQ(lines.size(), 3);
    EXPECT_EQ(lines.at(0).size(), 70);
    EXPECT_EQ(lines.at(2).size(), 10);
    // Copied text must lack the breaks that were put in for display, or they would come along as
    // blanks when it is pasted elsewhere.
    memo->selectAll();
    memo->copy();
    EXPECT_EQ(QApplication::clipboard()->text(), stored);

    QTextCursor cursor = memo->textCursor();
    // 70 is the end of the first shown line and 71 the start of the second. The break between them
    // takes a position in the document that the stored text doesn't have.
    cursor.setPosition(70);
    memo->setTextCursor(cursor);
    QTest::keyClicks(memo, "x");
    EXPECT_EQ(data.text("EMPTY_WAGON"), QString(stored).insert(70, 'x'));
    // The x starts the second line now, so the caret has to move past the break with it.
    EXPECT_EQ(memo->toPlainText().at(memo->textCursor().position() - 1), 'x');
    // At the start of a shown line Backspace takes the last character of the line above.
    cursor = memo->textCursor();
    cursor.setPosition(71);
    memo->setTextCursor(cursor);
    QTest::keyClick(memo, Qt::Key_Backspace);
    // The character at 69 is gone and the x has moved from 70 into its place, which is the same as
    // putting x where that character was.
    EXPECT_EQ(data.text("EMPTY_WAGON"), QString(stored).replace(69, 1, 'x'));
    // Each step back is one that the user took, however the lines have moved.
    QStringList steps;
    // Three steps are expected: the Backspace, the x and the paste. The bound of nine only keeps a
    // failing run from going on for ever.
    for (int step = 0; step < 9 && memo->document()->isUndoAvailable(); ++step) {
        memo->undo();
        steps << data.text("EMPTY_WAGON");
    }
    EXPECT_EQ(steps, QStringList({QString(stored).insert(70, 'x'), stored, QString()}));
    // After undoing everything, the first step forward is the paste as a whole, with its lines
    // wrapped again.
    memo->redo();
    EXPECT_EQ(data.text("EMPTY_WAGON"), stored);
    // No line ends in half a character.
    const QString pair = QString::fromUtf8("\xF0\xA8\x8B\xA2");
    memo->selectAll();
    // The pair takes two UTF-16 units, so with 69 letters ahead a cut at 70 would go through it.
    // The line therefore ends after 69. The null character is dropped from text and row alike.
    memo->insertPlainText(QString(69, 'a') + pair + QChar(0) + "b");
    EXPECT_EQ(memo->toPlainText(), QString(69, 'a') + '\n' + pair + "b");
    EXPECT_EQ(data.text("EMPTY_WAGON"), QString(69, 'a') + pair + "b");
}

// In some countries summer time begins at midnight.
TEST_F(FormTest, ADayWithoutMidnightIsADate)
{
    // Changes the zone of the whole process. tzset() makes the C library read the variable again;
    // without it the old zone might go on.
    const auto setZone = [](const QByteArray &zone) {
        // A null array means that TZ wasn't set before, and then it is removed instead of being
        // set to nothing.
        zone.isNull() ? qunsetenv("TZ") : qputenv("TZ", zone);
        tzset();
    };
    const QByteArray zone = qgetenv("TZ");
    setZone("Africa/Cairo");
    const QDate day(2027, 4, 30);
    // Makes sure that the zone data of this machine knows the change. Otherwise the checks below
    // would pass without testing anything.
    EXPECT_FALSE(QDateTime(day, QTime(0, 0)).isValid());
    QTest::keyClicks(control<QLineEdit>("wShipDate"), "2027/04/30");
    data.updateBatch();
    data.reload();
    EXPECT_EQ(data.text("SHIP_DATE"), "2027/04/30");
    // Four ways to name the same day, with and without a midnight that doesn't exist: a search by
    // each of them has to find the row.
    for (const QVariant &same : {QVariant(day), valueFromText("2027/04/30", Type::DateTime),
             valueFromText("2027/04/30 00:00", Type::DateTime), valueFromText("2027-04-30T00:00:00", Type::DateTime)})
        EXPECT_EQ(countRows("M_CM", {{"SHIP_DATE", same}}), 1);
    // until() includes the day that it names, so a range from this day to the same day finds the
    // row.
    EXPECT_EQ(countRows("M_CM", Where().compare("SHIP_DATE", ">=", day).until("SHIP_DATE", day)), 1);
    // The tests after this one run in the same process and need the former zone back.
    setZone(zone);
}

TEST_F(FormTest, ANumberTakesNoLetters)
{
    // The spec has neither picture nor limit: that this is a number follows from the column.
    auto *version = control<QLineEdit>("wVersion");
    version->selectAll();
    QTest::keyClicks(version, "a12.");
    EXPECT_EQ(version->text(), "12");
    form.flush();
    EXPECT_EQ(data.toInt("VERSION"), 12);
    version->selectAll();
    // Backspace must take the p and leave the 6, so that 50 behind it gives 650. Had it taken the
    // 6, the row would hold 50.
    QTest::keyClicks(version, "6p"); // a slip that is taken back takes nothing else along
    QTest::keyClick(version, Qt::Key_Backspace);
    QTest::keyClicks(version, "50kg");
    EXPECT_EQ(data.toInt("VERSION"), 650);
    version->clear();
    // The point is refused but remembered: a 5 right behind it is dropped as a decimal, and a key
    // that types nothing mustn't make the field forget that.
    QTest::keyClicks(version, "12."); // isn't 125
    QTest::keyClick(version, Qt::Key_Shift); // which some keyboards need for digits
    QTest::keyClicks(version, "5");
    EXPECT_EQ(version->text(), "12");
    version->selectAll();
    // Here the decimals are all there is. Once they are taken back with Backspace, the 7 starts a
    // number of its own.
    QTest::keyClicks(version, ".5");
    QTest::keyClick(version, Qt::Key_Backspace);
    QTest::keyClicks(version, "7");
    EXPECT_EQ(version->text(), "7");
}

TEST_F(FormTest, FieldsAndCellsStoreTheSameOfWhatIsTypedAndPasted)
{
    struct Case
    {
        const char *column, *picture;
        // 0 where the picture alone sets the bounds.
        int maxLength;
        const char *given, *typed, *pasted; // with a "!" as it stands there, and nothing is stored
    };
    // Typing loses just the key that doesn't fit, while a paste is refused as a whole: 1000000 in
    // 9(6) leaves 100000 when typed and nothing when pasted. A text such as 12.345, which may be
    // twelve thousand, stays as it stands in both.
    constexpr Case cases[] = {
        {"CAR_PKG", "9(6)", 0, "1,250", "1250", "1250"}, {"CAR_PKG", "9(6)", 0, "12.5", "12", "12"},
        {"CAR_PKG", "9(6)", 0, "11,200.5", "!11,200.5", "!11,200.5"}, {"CAR_PKG", "9(6)", 0, "1000000", "100000", ""},
        {"CAR_PKG", "9(6)", 0, "1a2", "!1a2", ""}, {"CAR_PKG", "9(6)", 0, " 1,250 ", "1250", "1250"},
        {"CAR_PKG", "9(6)", 0, "-5", "-5", "-5"}, {"CAR_WGT", "9(5)v99", 0, "1.5", "1.5", "1.5"},
        {"CAR_WGT", "9(5)v99", 0, "11,200.5", "11200.5", "11200.5"}, {"CAR_WGT", "9(5)v99", 0, "1.2.3", "1.2", ""},
        {"CAR_WGT", "9(5)v99", 0, "12.345", "!12.345", "!12.345"}, {"CAR_WGT", "", 8, "24,5", "!24,5", "!24,5"},
        {"CAR_WGT", "", 8, "1,250", "1250", "1250"}, // a number by its column
        {"CAR_WGT", "", 6, "1234567", "123456", ""}, {"CAR_WGT", "", 6, "12a", "12", ""},
        {"CAR_WGT", "9(5)v99", 0, "1,250.75 EUR", "1250.75", ""}, {"CAR_PKG", "9(6)", 0, "1.250 kg", "!1.250kg", ""},
        {"GOOD_DESC", "", 6, "1,25.7ab", "1,25.7", "1,25.7"},
        {"GOOD_DESC", "", 6, "abcde\xF0\xA8\x8B\xA2", "abcde", "abcde"}, // no half of a character
    };
    insertData("M_CARGO", {{"UMR", "U"}, {"MASTER_ID", 1}, {"CON_ID", 1}, {"CARGO_ID", 1}});
    DataSet cargo;
    // Four rounds for each case: a bound field and a grid cell, typed into and pasted into.
    for (const Case &one : cases)
        for (const auto &[cell, pasted] : {std::pair(false, false), {false, true}, {true, false}, {true, true}}) {
            if (cell && !*one.picture && one.column != QLatin1String("GOOD_DESC"))
                continue; // a number by its column alone
            // Opened anew in each round, which drops what the round before wrote, as nothing is
            // ever saved here.
            cargo.open("M_CARGO", {{"UMR", "U"}});
            const GridColumn column {.column = one.column, .title = "", .maxLength = one.maxLength, .picture = one.picture};
            QWidget window;
            Grid grid(&window);
            // Points to the bound field at first, and to the editor of the cell once a grid has
            // opened one.
            QLineEdit field(&window), *edit = &field;
            window.show();
            if (cell) {
                // The span refers to column, which has to stay alive as long as the grid uses it.
                grid.setRows(&cargo, {&column, 1}, [](const char *) { return QString(); });
                grid.setEditable(true);
                grid.editRow(0);
                edit = grid.findChild<QLineEdit *>();
            } else {
                new Binding(edit, cargo, {.column = one.column, .maxLength = one.maxLength, .picture = one.picture});
            }
            QApplication::clipboard()->setText(one.given);
            // Typing goes by code points: a character of two UTF-16 units comes in at once, as a
            // keyboard would send it, and not in halves.
            if (pasted)
                edit->paste();
            else
                for (const char32_t letter : QString(one.given).toUcs4())
                    edit->insert(QString::fromUcs4(&letter, 1));
            // Used for comparing only: the field may still show 1,250 while the value is 1250.
            // Without a picture a wide one stands in for it.
            const LineRules number {.number = pictureExpression(*one.picture ? one.picture : "9(9)v99")};
            // What stands behind the "!", and empty where there is none. "!11,200.5" thus means
            // that 11,200.5 stays in the field, the row has no value, and unfinished() returns the
            // text.
            const QString expected = pasted ? one.pasted : one.typed, kept = expected.section('!', 1);
            EXPECT_EQ(number.plain(edit->text()), kept.isEmpty() ? expected : kept) << one.given << cell << pasted;
            // An open cell is written into the row only here; a bound field has written its text
            // already.
            grid.flush();
            EXPECT_EQ(cargo.text(one.column), kept.isEmpty() ? expected : QString()) << one.given << cell << pasted;
            EXPECT_EQ(cargo.unfinished(one.column), kept) << one.given << cell << pasted;
        }
}

TEST_F(FormTest, AnEmptiedNumberThatIsNeverMissingHasItsDefault)
{
    auto *version = control<QLineEdit>("wVersion");
    page.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&page));
    data.setText("VERSION", "7");
    version->setFocus();
    version->selectAll();
    QTest::keyClick(version, Qt::Key_Delete);
    // While the user is still in the field it may be empty, as a new number is probably on its
    // way.
    EXPECT_EQ(version->text(), "");
    form.flush(); // as a save does
    EXPECT_EQ(version->text(), "1");
    QTest::keyClicks(version, "2");
    // Field and row joined, so both have to be 2. The default put in by flush() is replaced by the
    // key; typed behind it, the 2 would make 12.
    EXPECT_EQ(version->text() + data.text("VERSION"), "22");
    QTest::keyClick(version, Qt::Key_Backspace);
    // Leaving the field puts the default in as well, without a save.
    control<QLineEdit>("wRefNo")->setFocus();
    EXPECT_EQ(version->text() + data.text("VERSION"), "11");
}

// Where it isn't taken, the old one would go out: the field says so until the user is there again.
TEST_F(FormTest, APastedNumberTakesThePlaceOfTheOldOne)
{
    insertData("M_CARGO", {{"UMR", "U"}, {"MASTER_ID", 1}, {"CON_ID", 1}, {"CARGO_ID", 1}});
    DataSet cargo;
    cargo.open("M_CARGO", {{"UMR", "U"}});
    QLineEdit edit(&page);
    const Binding binding(&edit, cargo, {.column = "CAR_WGT"});
    struct Case
    {
        const char *before, *pasted, *stored;
        // The caret stands at the end and nothing is selected. 41.00 behind 18250 would make
        // 1825041.00, so it is refused.
        bool behind = false;
    };
    for (const Case &one : {Case {"2900", "18250.000", "18250"}, {"1", "18250.000", "18250"}, {"18250", "18250.500", "18250.5"},
             {"2900", "1,825,041.00", "1825041"}, {"2900", "1.50000000", "1.5"}, {"2900", "118250.25", "2900"},
             {"41", "18 041", "41"}, {"1.5", "100000000", "1.5"}, {"18250", "41.00", "18250", true}}) {
        cargo.setText("CAR_WGT", one.before);
        edit.selectAll();
        if (one.behind)
            edit.end(false);
        QApplication::clipboard()->setText(one.pasted);
        edit.paste();
        EXPECT_EQ(cargo.text("CAR_WGT"), one.stored) << one.pasted;
        // The row keeps its old number exactly where the paste was refused, and then the binding
        // must not count as whole. That works because no case pastes the value that is there
        // already.
        EXPECT_EQ(binding.isWhole(), strcmp(one.before, one.stored) != 0) << one.pasted;
    }
    for (const char *before : {"1", "2900"}) { // the next one replaces it, too
        cargo.setText("CAR_WGT", before);
        edit.selectAll();
        // The first paste is refused and leaves the old number. The second comes without selecting
        // anything again, and still must replace that number instead of joining it.
        for (const char *pasted : {"118250.25", "18250"}) {
            QApplication::clipboard()->setText(pasted);
            edit.paste();
        }
        EXPECT_EQ(cargo.text("CAR_WGT"), "18250") << before;
        EXPECT_TRUE(binding.isWhole()) << before;
        edit.selectAll();
        QApplication::clipboard()->setText("118250.25");
        edit.paste();
        EXPECT_FALSE(binding.isWhole()) << before;
        // Typing puts an end to the refusal, too: the first key takes the place of the old number,
        // and the field is whole again.
        QTest::keyClicks(&edit, "18250.75");
        EXPECT_EQ(cargo.text("CAR_WGT"), "18250.75") << before;
        EXPECT_TRUE(binding.isWhole()) << before;
    }
    // Nothing was here before the refused paste, as 18250.5 has five digits ahead of the point and
    // four are allowed. The 12 then starts from an empty field.
    QLineEdit volume(&page);
    const Binding teu(&volume, cargo, {.column = "CAR_VOLTEU", .picture = "9(4)v99"});
    QApplication::clipboard()->setText("18250.5");
    volume.paste();
    QTest::keyClicks(&volume, "12");
    EXPECT_EQ(cargo.text("CAR_VOLTEU"), "12");
}

// "24,5" may be 24.5, and half a date none at all: whoever typed it finds it again, and no save passes by it.
TEST_F(FormTest, WhatIsNoValueStaysInItsRowUnstored)
{
    insertData("M_CM", {{"UMR", "V"}, {"VERSION", 3}});
    // Both records, sorted by UMR: first() leads to U, last() to V.
    data.open("M_CM", Where(), QString("UMR"));
    page.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&page));
    // Replaces the text of a field and moves on to wRefNo, so that all that happens on leaving has
    // happened. What it returns can differ from what was typed: 1,250 comes back as 1250.
    const auto type = [&](const char *name, const char *text) {
        auto *field = control<QLineEdit>(name);
        field->setFocus();
        field->selectAll();
        QTest::keyClicks(field, text);
        EXPECT_EQ(field->text(), text);
        control<QLineEdit>("wRefNo")->setFocus();
        return field->text();
    };
    control<QLineEdit>("wVersion")->setFocus();
    QTest::keyClicks(control<QLineEdit>("wVersion"), "12.5");
    data.last();
    // V holds 3, and the caret stands ahead of it, so the key gives 73. A field that still
    // remembered the point refused in U would have dropped the 7.
    QTest::keyClicks(control<QLineEdit>("wVersion"), "7"); // and not behind the refused point
    EXPECT_EQ(data.text("VERSION"), "73");
    // Takes back the changes of both records, so that U starts with its stored number again.
    data.cancelBatch();
    data.first();
    EXPECT_EQ(type("wVersion", "1,250"), "1250");
    EXPECT_EQ(data.toInt("VERSION"), 1250);
    data.updateBatch();

    for (const auto &[name, column, typed] : {std::tuple {"wVersion", "VERSION", "24,5"}, {"wShipDate", "SHIP_DATE", "2026/1"}}) {
        const QString stored = form.text(name);
        EXPECT_EQ(type(name, typed), typed);
        // The old value must not stay behind in the row, since a save would then send it out in
        // place of what was typed.
        EXPECT_TRUE(data.isNull(column));
        EXPECT_TRUE(data.isChanged());
        EXPECT_THROW(form.flush(), Error);
        // A number is selected to be typed anew, while half a date keeps its caret so that it can
        // be finished.
        EXPECT_EQ(control<QLineEdit>(name)->selectedText(), column == QString("VERSION") ? typed : "");
        data.last();
        EXPECT_NE(form.text(name), typed);
        // The trouble is in U while V is shown. The save fails and goes back to U, where the typed
        // text is found again.
        EXPECT_THROW(data.updateBatch(), Error);
        EXPECT_EQ(form.text(name), typed);
        data.last();
        // flush() has to find it from V as well, although the fields of V are in order, and puts
        // the focus on the field.
        EXPECT_THROW(form.flush(), Error); // and leads to the field
        EXPECT_EQ(form.text(name), typed);
        EXPECT_EQ(page.focusWidget(), control<QLineEdit>(name));
        data.cancelBatch();
        EXPECT_EQ(form.text(name), stored);
        EXPECT_FALSE(data.isChanged());
    }

    // The second column is there for Tab to move into, which closes the first cell.
    constexpr GridColumn columns[] = {
        {.column = "VERSION", .title = "", .picture = "9(4)"}, {.column = "CALL_SIGN", .title = ""}};
    Grid grid(&page);
    grid.setRows(&data, columns, [](const char *) { return QString(); });
    grid.setEditable(true);
    // The cell of U as the user sees it, with the "! " of a text that is no value.
    const auto shown = [&] { return grid.model().index(0, 0).data().toString(); };
    grid.editRow(0);
    QTest::keyClicks(grid.findChild<QLineEdit *>(), "1.250,00");
    QTest::keyClick(grid.findChild<QLineEdit *>(), Qt::Key_Tab);
    EXPECT_EQ(shown(), "! 1.250,00");
    data.last();
    EXPECT_THROW(data.updateBatch(), Error);
    grid.editRow(0);
    // The mark belongs to the display alone; the editor gets the text as it was typed.
    EXPECT_EQ(grid.findChild<QLineEdit *>()->text(), "1.250,00");
    grid.flush();
    EXPECT_EQ(shown(), "! 1.250,00");
    grid.editRow(1);
    // finish() is called from the row of V, fails because of U and opens the cell there. The keys
    // that follow replace its text, which is why shown() has 1300.
    grid.keepTyping([&] { EXPECT_THROW(grid.finish(), Error); });
    QTest::keyClicks(page.focusWidget(), "1300");
    grid.flush();
    EXPECT_EQ(shown(), "1300");
    // Back to what was saved further up, not to the number with which the test began.
    data.cancelBatch();
    EXPECT_EQ(shown(), "1250");

    type("datFree", "2026/1");
    EXPECT_THROW(form.flush(), Error);
    control<QLineEdit>("wRefNo")->setFocus();
    // Locking empties the field, and flush() has nothing left to refuse.
    form.setLocked("datFree", true); // nobody could mend it
    EXPECT_NO_THROW(form.flush());
    EXPECT_EQ(form.text("datFree"), "");
}

TEST_F(FormTest, TheCommaOfTheKeypadIsThePoint)
{
    // Where the text is a number, even a whole one, this key gives a point. Without a picture it
    // stays a comma.
    for (const auto &[picture, shown] : {std::pair {"9(5)v99", "1,250.5"}, {"9(5)", "1,250.5"}, {"", "1,250,5"}}) {
        QLineEdit edit;
        // A binding without a row: the line rules apply, but nothing is stored.
        new Binding(&edit, {.picture = picture});
        QTest::keyClicks(&edit, "1,250");
        QTest::keyClick(&edit, Qt::Key_Comma, Qt::KeypadModifier);
        QTest::keyClicks(&edit, "5");
        EXPECT_EQ(edit.text(), shown);
    }
}

TEST_F(FormTest, BlanksAroundATextAreNotStored)
{
    page.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&page));
    auto *reference = control<QLineEdit>("wRefNo"), *port = control<QLineEdit>("wLastPort");
    reference->setFocus();
    reference->selectAll();
    QTest::keyClicks(reference, "Sun ");
    EXPECT_EQ(data.text("MFT_REF_NO"), "Sun");
    EXPECT_EQ(form.text("wRefNo"), "Sun");
    // Saving and reloading must leave the blank in the field although the row lacks it. Otherwise
    // Toys would make it SunToys.
    form.flush();
    data.updateBatch();
    data.reload();
    QTest::keyClicks(reference, "Toys");
    EXPECT_EQ(data.text("MFT_REF_NO"), "Sun Toys");
    // A blank that nothing follows goes from the field when the focus does.
    QTest::keyClicks(reference, " ");
    port->setFocus();
    EXPECT_EQ(reference->text(), "Sun Toys");
    form.flush();
    data.updateBatch();
    // Field and row differ by this blank, but there is nothing to save.
    QTest::keyClicks(reference, " ");
    EXPECT_FALSE(data.isChanged());

    // Pasted into a full field, they push nothing out and open no search.
    struct Case
    {
        const char *before, *pasted, *after;
        // Where the paste goes in; -1 selects all of the text instead.
        int caret;
    };
    // Of " D " between AB and C the blank ahead stays and the one behind goes: AB DC has five
    // characters, and with both there would be six. Blanks at the end never count as too much, but
    // the XY of the last case do.
    for (const Case &one : {Case {"NLRTM", " NLRTM ", "NLRTM", -1}, {"ABCE", "D\r\n", "ABCDE", 3}, {"ABC", " D ", "AB DC", 2},
             {"ABCE", "DXY\t", "ABCDE", 3}}) {
        int searches = 0;
        // Refers to a local of this round, so it has to be disconnected before the round ends.
        const auto searched = QObject::connect(&form, &Form::buttonClicked, [&] { ++searches; });
        form.enter("wLastPort", one.before);
        port->setCursorPosition(qMax(0, one.caret));
        if (one.caret < 0)
            port->selectAll();
        QApplication::clipboard()->setText(one.pasted);
        port->paste();
        EXPECT_EQ(data.text("LST_PORT"), one.after) << one.pasted;
        // True for the last case alone, where real letters are left over: there one search opens,
        // elsewhere none.
        EXPECT_EQ(searches, one.pasted[1] == 'X') << one.pasted;
        QObject::disconnect(searched);
    }
}

TEST_F(FormTest, TypingGoesOnWhereItWasAfterALookIntoAnotherWindow)
{
    constexpr GridColumn columns[] = {{"DOC_REF", "", 10}};
    insertData("M_SD", {{"UMR", "U"}, {"MASTER_ID", 1}, {"CON_ID", 1}, {"CARGO_ID", 1}, {"SD_ID", 1}, {"DOC_REF", "D1"}});
    DataSet documents;
    documents.open("M_SD", {{"UMR", "U"}});
    Grid grid(&page);
    grid.setRows(&documents, columns, [](const char *) { return QString(); });
    grid.setEditable(true);
    grid.show();
    QWidget other;
    other.show();
    // ASSERT_TRUE returns from this lambda only, which therefore has to return void.
    const auto show = [](QWidget &window) {
        window.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    };
    const auto type = [](const char *text) { QTest::keyClicks(QApplication::focusWidget(), text); };
    show(page);
    documents.append();
    grid.editRow(1);
    // Whenever the window loses the focus, the text goes into the row without its blank at the
    // end. The cell still keeps that blank, so 17 makes HLSU 17 and not HLSU17.
    for (const char *part : {"", "HLSU ", "17"}) {
        type(part);
        show(other);
        EXPECT_EQ(documents.text("DOC_REF", 1), QString(part).isEmpty() ? "" : part[0] == 'H' ? "HLSU" : "HLSU 17");
        show(page);
    }
    // The changes of window have stored parts of the text, but they don't end the typing: one
    // Escape drops it all.
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Escape); // takes all of it back, and the new row with it
    // Lets what Escape has put off run before the rows are counted.
    QCoreApplication::processEvents();
    EXPECT_EQ(documents.recordCount(), 1);
    EXPECT_EQ(documents.text("DOC_REF"), "D1");

    grid.editRow(0);
    type("E5");
    show(other);
    // The focus was given to another field while the page was in the background. On return the
    // cell must not claim it again, yet E5 is kept.
    control<QLineEdit>("wRefNo")->setFocus(); // as a finding does
    show(page);
    EXPECT_FALSE(grid.findChild<QLineEdit *>() && grid.findChild<QLineEdit *>()->isVisible());
    EXPECT_EQ(documents.text("DOC_REF"), "E5");

    auto *version = control<QLineEdit>("wVersion");
    version->setFocus();
    version->selectAll();
    type("12.");
    show(other);
    show(page);
    type("5"); // still behind the refused point
    EXPECT_EQ(version->text(), "12");
    version->selectAll();
    // With Alt the key is no text, so neither does it replace the selected number nor is the digit
    // taken.
    QTest::keyClick(version, Qt::Key_3, Qt::AltModifier); // a command
    EXPECT_EQ(version->text(), "12");
    // A sign alone is no number. flush() replaces it, and the 7 then takes the place of what was
    // put in.
    type("-");
    form.flush(); // makes a number of it
    type("7");
    EXPECT_EQ(version->text(), "7");
}

TEST_F(FormTest, WhatIsDraggedIntoAFieldStaysWhereItCameFrom)
{
    auto *port = control<QLineEdit>("wLastPort");
    QMimeData text;
    // Six characters for a field of five, so the last one can't be taken.
    text.setText("NLRTM1");
    // A drop comes after an enter in every drag. Both copy and move are offered here, as a text
    // field does with its own selection.
    QDragEnterEvent enter(QPoint(2, 2), Qt::CopyAction | Qt::MoveAction, &text, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(port, &enter);
    QDropEvent drop(QPointF(2, 2), Qt::CopyAction | Qt::MoveAction, &text, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(port, &drop);
    EXPECT_EQ(data.text("LST_PORT"), "NLRTM");
    EXPECT_TRUE(drop.isAccepted());
    // With a move the source would delete its text, of which only five characters have arrived.
    EXPECT_EQ(drop.dropAction(), Qt::CopyAction);
}

TEST_F(FormTest, AFindingPointsAtWhatNamesItsField)
{
    const auto *remarks = static_cast<GroupBox *>(control<QWidget>("gpbxRemarks"));
    // A label names its field, a tick box carries its own caption, and a memo without a label
    // leaves it to its group box.
    for (const auto &[field, named] : {std::pair {"wRefNo", "lblMR"}, {"dbchxEstimate", "dbchxEstimate"}, {"dbmGlobal", ""}}) {
        form.markFinding(field);
        for (const char *caption : {"lblMR", "dbchxEstimate"})
            EXPECT_EQ(control<QWidget>(caption)->font().bold(), caption == QLatin1String(named)) << field;
        // An empty name stands for the group box, which is pointed at in that case alone.
        EXPECT_EQ(remarks->isPointedAt(), !*named) << field;
    }
    form.markFinding({});
    EXPECT_FALSE(remarks->isPointedAt());
}

TEST_F(FormTest, AFieldSaysThatAnEndIsMissingUntilTheUserIsInItAgain)
{
    auto *reference = control<QLineEdit>("wRefNo"), *port = control<QLineEdit>("wLastPort");
    const auto *caption = control<QWidget>("lblMR");
    page.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&page));
    reference->setFocus();
    reference->selectAll();
    // 16 characters for 12 places: the last four digits are lost, and what is left still looks
    // like a number.
    QTest::keyClicks(reference, "+86 21 6888 1234");
    port->setFocus();
    EXPECT_TRUE(caption->font().bold());
    // This is a warning and no error, so a save on the open page may go on.
    EXPECT_NO_THROW(form.flush());
    // A visit to the field is enough to show that the user has seen it, even without a change.
    reference->setFocus();
    port->setFocus();
    EXPECT_FALSE(caption->font().bold());
    reference->setFocus();
    reference->selectAll();
    QTest::keyClicks(reference, "+86 21 6888 1234");
    // A correction in the middle leaves the text as short as before, so the warning has to come
    // back on leaving.
    reference->setCursorPosition(5);
    QTest::keyClick(reference, Qt::Key_Backspace);
    QTest::keyClicks(reference, "0"); // the end is still missing
    port->setFocus();
    EXPECT_TRUE(caption->font().bold());
    reference->setFocus();
    reference->selectAll();
    QTest::keyClicks(reference, "+86 21 6888 1234");
    // Here the user works at the very end, and the text is what they want: no warning any more.
    QTest::keyClick(reference, Qt::Key_Backspace);
    port->setFocus();
    EXPECT_FALSE(caption->font().bold());
    reference->setFocus();
    reference->selectAll();
    QTest::keyClicks(reference, "+86 21 6888 1234");
    port->setFocus();
    // A caption that is still bold from the last entry has to go, since the text now comes from
    // the database.
    data.reload();
    EXPECT_FALSE(caption->font().bold());

    constexpr GridColumn columns[] = {{.column = "CALL_SIGN", .title = "", .maxLength = 4}, {.column = "VERSION", .title = ""}};
    Grid grid(&page);
    grid.setRows(&data, columns, [](const char *) { return QString(); });
    grid.setEditable(true);
    grid.editRow(0);
    // The cell takes four letters, so the E is lost. The mark stands in the display and not in the
    // value.
    QTest::keyClicks(page.focusWidget(), "ABCDE");
    QTest::keyClick(page.focusWidget(), Qt::Key_Tab);
    const QModelIndex cell = grid.model().index(0, 0);
    EXPECT_EQ(cell.data(), "! ABCD");
    EXPECT_FALSE(cell.data(Qt::ToolTipRole).toString().isEmpty());
    EXPECT_EQ(data.text("CALL_SIGN"), "ABCD");
    // Opening the cell again counts as having seen it, and closing it leaves no mark.
    grid.editRow(0);
    grid.flush();
    EXPECT_EQ(cell.data(), "ABCD");

    // The warning of a dialog would vanish with it, so the first flush() throws to show it. The
    // second goes through, as the user has been told.
    QDialog dialog; // closes with its marks
    Form last(&dialog, data, {fields, 2});
    auto *field = static_cast<QLineEdit *>(last.control("wRefNo"));
    // The dialog shows the same row, whose reference would otherwise leave no room for the typing.
    field->clear();
    QTest::keyClicks(field, "+86 21 6888 1234");
    EXPECT_THROW(last.flush(), Error);
    EXPECT_NO_THROW(last.flush());
}

TEST_F(FormTest, HiddenFieldsCloseUpAndReadOnlyTakesNoTyping)
{
    // These two are all that the group holds, so it has to disappear with them.
    form.setShown("dbmGlobal", false);
    form.setShown("mCargoDesc", false);
    EXPECT_FALSE(form.isShown("gpbxRemarks"));
    form.setMandatory("wRefNo", true);
    EXPECT_TRUE(control<QWidget>("lblMD_ManifestRef")->isVisible());
    // The mark beside the field is for the eye; this tells a screen reader the same.
    EXPECT_EQ(control<QWidget>("wRefNo")->accessibleDescription(), mandatoryText);
    form.setReadOnly(true);
    // The binding must refuse the keys, and the search button goes as well, since it would be
    // another way to change the port.
    QTest::keyClicks(control<QLineEdit>("wLastPort"), "NL");
    EXPECT_FALSE(data.isChanged());
    EXPECT_FALSE(control<QWidget>("spdbtnLastPort")->isEnabled());
}

TEST_F(FormTest, ADropDownFindsNamesAsWellAsCodes)
{
    auto *country = control<QComboBox>("wdblkpcmbxLastCountry");
    // SI is the code of Slovenia and also the beginning of Singapore: the code wins. With sing no
    // code fits and the name is found; kong shows that any word of it will do.
    for (const auto &[typed, code] : {std::pair {"sing", "SG"}, {"SI", "SI"}, {"hong k", "HK"}, {"kong", "HK"}}) {
        // Empties the choice and ends the word, so that the letters of the next round don't join
        // those of this one.
        QTest::keyClick(country, Qt::Key_Delete);
        QTest::keyClicks(country, typed);
        EXPECT_EQ(data.text("LST_COUNTRY"), code) << typed;
    }
    QTest::keyClick(country, Qt::Key_Delete);
    // Sing would still find Singapore. As soon as no entry fits, the choice is dropped, and the
    // tip quotes the whole word.
    QTest::keyClicks(country, "Singing");
    EXPECT_EQ(data.text("LST_COUNTRY"), "");
    EXPECT_TRUE(QToolTip::text().contains("Singing"));
    country->setItemText(country->findData("HK"), "Special region"); // a caption in place of code and name
    QFocusEvent out(QEvent::FocusOut); // ends the word
    QCoreApplication::sendEvent(country, &out);
    // The caption no longer has these letters, so they are found through the code stored with the
    // entry.
    QTest::keyClicks(country, "HK");
    EXPECT_EQ(data.text("LST_COUNTRY"), "HK");
    country->setItemText(country->findData("SG"), "Island");
    page.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&page));
    country->setFocus();
    country->showPopup();
    // While the list is open it has the keyboard, so the search must work there too. Return then
    // takes the entry.
    QTest::keyClicks(country->view(), "sg");
    QTest::keyClick(country->view(), Qt::Key_Return);
    EXPECT_EQ(data.text("LST_COUNTRY"), "SG");
    QTest::keyClicks(country, "nl"); // a new word
    EXPECT_EQ(data.text("LST_COUNTRY"), "NL");
    const int last = country->count() - 1;
    // With no row to start from, Down, Up and Home go to the first entry, End and PageDown to the
    // last. X fits nothing, so Return leaves the choice empty.
    for (const auto &[key, chosen] : {std::pair(Qt::Key_Down, 0), {Qt::Key_Up, 0}, {Qt::Key_Home, 0}, {Qt::Key_End, last},
             {Qt::Key_PageDown, last}, {Qt::Key_X, -1}}) {
        country->setCurrentIndex(-1); // nothing is chosen yet
        country->showPopup();
        QTest::keyClick(country->view(), key);
        QTest::keyClick(country->view(), Qt::Key_Return);
        EXPECT_EQ(country->currentIndex(), chosen) << key;
        // The next round has to start with a closed list, whatever Return did with this one.
        country->hidePopup();
    }
}

TEST_F(FormTest, ADropDownFindsWhatTheUserSees)
{
    page.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&page));
    // Some lists show their codes, others hide them. Among ages 30 is the hidden code of "1
    // month": typing 30 must find nothing, as nobody can see it.
    const CodeList countries {{"KP", "KP  North Korea"}, {"KR", "KR  South Korea"}, {"TR", "TR  T\u00fcrkiye"},
        {"UM", "UM  United States Minor Outlying Islands"}, {"US", "US  United States"}},
        ages {{"30", "1 month"}, {"60", "2 months"}, {"120", "4 months"}, {"360", "12 months"}, {"540", "18 months"}},
        lengths {{"1", "20 ft"}, {"2", "40 ft"}, {"3", "45 ft"}, {"4", "Others"}},
        rates {{"20000", "every 20 seconds"}, {"120000", "every 2 minutes"}},
        states {{"N", "Nil cargo"}, {"C", "Shipment cancelled"}},
        kingdoms {{"GB", "GB  United Kingdom"}, {"JM", "JM  Jamaica"}, {"UA", "UA  Ukraine"}},
        currencies {{"JPY", "JPY  Yen"}, {"TWD", "TWD  New Taiwan Dollar"}},
        units {{"KGM", "KGM  Kilogram"}, {"LBR", "LBR  Pound"}};
    // A whole word goes ahead of a mere beginning: 2 means "every 2 minutes", while 20 means
    // "every 20 seconds". The same letter again steps on: u finds UM, uu US, and uuu is back at
    // UM. uk stands for the initials of United Kingdom until an r makes Ukraine of it.
    const struct
    {
        const CodeList &list;
        const char *keys, *code; // "<" is Backspace
    } cases[] = {
        {countries, "United States", "US"},
        {countries, "korea", ""},
        {countries, "south korea", "KR"},
        {countries, "kr", "KR"},
        {countries, "turkiye", "TR"},
        {countries, "minor", "UM"},
        {countries, "u", "UM"},
        {countries, "uu", "US"},
        {countries, "uuu", "UM"},
        {countries, "uu<", "UM"},
        {countries, "usx", ""},
        {countries, "usx<", "US"},
        {countries, "us<<", ""},
        {countries, "us<<<kp", "KP"},
        {ages, "1", "30"},
        {ages, "2", "60"},
        {ages, "12", "360"},
        {ages, "30", ""},
        {ages, "22", ""},
        {lengths, "2", "1"},
        {lengths, "20", "1"},
        {lengths, "4", "2"},
        {lengths, "45", "3"},
        {lengths, "3", ""},
        {rates, "2", "120000"},
        {rates, "20", "20000"},
        {states, "c", "C"},
        {kingdoms, "ja", ""}, // may be meant for Japan
        {kingdoms, "jam", "JM"},
        {kingdoms, "uk", "GB"},
        {kingdoms, "ukr", "UA"},
        {currencies, "yen", "JPY"},
        {currencies, "new", "TWD"},
        {units, "pou", "LBR"},
    };
    // Each case runs with the list closed and again with it open, and both have to end at the same
    // code.
    for (const auto &one : cases)
        for (const bool open : {false, true}) {
            QComboBox box(&page);
            // A blank entry first, with an empty code, so that no choice and a blank one both read
            // as "".
            box.addItem({}, QString(""));
            for (const CodeItem &item : one.list)
                box.addItem(item.text, item.code);
            // Owned by the box, which deletes it at the end of the round.
            auto *binding = new Binding(&box, {.kind = FieldKind::Choice});
            box.show();
            box.setFocus();
            if (open)
                box.showPopup();
            QWidget *typing = open ? static_cast<QWidget *>(box.view()) : &box;
            for (const char key : QByteArray(one.keys))
                key == '<' ? QTest::keyClick(typing, Qt::Key_Backspace) : QTest::keyClick(typing, key);
            // In the open list the keys only move the mark, and Return makes it the choice.
            if (open)
                QTest::keyClick(typing, Qt::Key_Return);
            EXPECT_EQ(binding->text(), one.code) << one.keys << open;
        }
}

TEST_F(FormTest, MoreThanACodeOpensItsSearchWithAllThatWasTyped)
{
    QStringList sought;
    // Asks for the text while the signal is being sent, which is when a search would need the
    // whole word.
    QObject::connect(&form, &Form::buttonClicked, [&](const QString &control) { sought << form.text(control); });
    auto *port = control<QLineEdit>("wLastPort");
    // A full code fits, and reaching the limit is no reason to search yet.
    QTest::keyClicks(port, "NLRTM");
    EXPECT_TRUE(sought.isEmpty());
    port->selectAll();
    QApplication::clipboard()->setText("Rotterdam");
    port->paste();
    EXPECT_EQ(sought, QStringList("Rotterdam"));
    // The search has seen all nine letters, but the row must never get more than its five.
    EXPECT_LE(data.text("LST_PORT").size(), 5);

    // A list has opened, which has the word: the field holds what was stored or saved last.
    auto *button = control<QToolButton>("spdbtnLastPort");
    // The click leaves the button checked, which here stands for a list that has opened. It is
    // unchecked before each round, as a click on a checked one would release it.
    button->setCheckable(true);
    // NLRTM is what was entered already; SGSIN is typed over it and passed on by flush(). Either
    // way that is what must return.
    for (const char *held : {"NLRTM", "SGSIN"}) {
        form.enter("wLastPort", "NLRTM");
        port->selectAll();
        QTest::keyClicks(port, held);
        form.flush();
        port->selectAll();
        button->setChecked(false);
        // Five letters still fit, and the sixth opens the list. The row must not keep the Helsi
        // that it had until then.
        QTest::keyClicks(port, "Helsin");
        EXPECT_EQ(data.text("LST_PORT"), held);
        EXPECT_EQ(port->selectedText(), held);
    }

    // In another record with the same port it is that record's.
    insertData("M_CM", {{"UMR", "V"}, {"LST_PORT", "SGSIN"}});
    data.open("M_CM");
    port->setFocus();
    form.enter("wLastPort", "NLRTM");
    port->selectAll();
    // Just typed here, while the next record has the same port stored. The text in the field
    // doesn't change with the record, so a binding that watched its text alone would bring NLRTM
    // into that record.
    QTest::keyClicks(port, "SGSIN");
    data.next();
    port->selectAll();
    button->setChecked(false);
    QTest::keyClicks(port, "Helsin");
    EXPECT_EQ(data.text("LST_PORT"), "SGSIN");
}

TEST_F(FormTest, WhatATypedTextMakesSuperfluousKeepsItsPlace)
{
    auto *version = control<QLineEdit>("wVersion");
    const QPoint before = version->mapTo(&page, QPoint());
    // Runs with every edit, so the X below makes the port superfluous while the user is on the
    // page.
    QObject::connect(&form, &Form::edited, [&] { form.setNeeded("wLastPort", form.text("wRefNo").isEmpty()); });
    auto *reference = control<QLineEdit>("wRefNo"), *port = control<QLineEdit>("wLastPort");
    reference->selectAll();
    QTest::keyClicks(reference, "X");
    // The port is no longer needed but mustn't vanish under the user's hands: the field stays,
    // takes nothing and explains itself.
    QTest::keyClicks(port, "NL");
    EXPECT_TRUE(port->isVisible());
    EXPECT_EQ(port->text(), "");
    EXPECT_NE(QToolTip::text(), ""); // says why
    EXPECT_EQ(port->focusPolicy(), Qt::StrongFocus); // else Tab would lead past it, and "NL" into the next field
    EXPECT_EQ(version->mapTo(&page, QPoint()), before);
    // Loading is no typing, so afterwards the field may go, and the others close up.
    form.load();
    form.setNeeded("wLastPort", false);
    EXPECT_FALSE(port->isVisible());
}

TEST(WheelFilter, ScrollingChangesNothingUnderTheMouse)
{
    WheelFilter filter;
    // On the application the filter sees the events of all widgets before they do.
    qApp->installEventFilter(&filter);
    QSpinBox number;
    QComboBox list;
    list.addItems({"a", "b"});
    for (QWidget *field : QWidgetList {&number, &list}) {
        field->show();
        const QPointF middle = field->rect().center();
        QWheelEvent up(middle, field->mapToGlobal(middle), {}, {0, 120}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
        QWheelEvent down(
            middle, field->mapToGlobal(middle), {}, {0, -120}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
        // Up would raise the number to 1, and down would take the list to "b". The wheel takes
        // neither below 0, so a sum of 0 means that both stood still.
        for (QWheelEvent *event : {&up, &down, &up}) {
            QApplication::sendEvent(field, event);
            EXPECT_FALSE(event->isAccepted()); // the page around it scrolls
            EXPECT_EQ(number.value() + list.currentIndex(), 0);
        }
    }
}

TEST_F(FormTest, TabLeavesAGridBehindItsLastCell)
{
    // The second column can't be typed into, so Tab and Return have to pass over it.
    constexpr GridColumn columns[] = {{"DOC_REF", "", 10}, {.column = "CARGO_ID", .title = "", .fixed = true}};
    DataSet documents;
    documents.open("M_SD", {{"UMR", "U"}});
    Grid grid(&page);
    grid.setRows(&documents, columns, [](const char *) { return QString(); });
    grid.setEditable(true);
    // The grid only asks for a row; whoever owns the data adds it and puts the keyboard into the
    // new cell.
    QObject::connect(&grid, &Grid::appendRequested, [&] {
        documents.append();
        grid.setFocus();
        grid.edit(grid.currentIndex());
    });
    grid.show();
    page.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&page));
    // Sends all letters to the widget that has the focus at the start, so a cell must be open
    // already. Events are run at the end, since closing a cell can put work off.
    const auto type = [&](const QString &text, Qt::Key key) {
        QWidget *cell = QApplication::focusWidget();
        QTest::keyClicks(cell, text);
        QTest::keyClick(cell, key);
        QCoreApplication::processEvents();
    };
    grid.setFocus();
    type("", Qt::Key_Return); // starts the first row
    type("", Qt::Key_Escape); // which goes when nothing is typed
    EXPECT_TRUE(documents.isEmpty());
    // The D must not be lost in opening the cell: with the 0 it makes D0.
    QTest::keyClick(&grid, 'D'); // starts one, too
    type("0", Qt::Key_Return);
    EXPECT_EQ(documents.text("DOC_REF"), "D0");
    documents.remove();
    // A click into the empty grid starts a row as well.
    QTest::mouseClick(grid.viewport(), Qt::LeftButton);
    type("D1", Qt::Key_Return);
    type("", Qt::Key_Down);
    type("D2", Qt::Key_Tab);
    // The focus must be neither on the grid nor on a widget inside it, such as an editor.
    EXPECT_FALSE(grid.hasFocus() || grid.isAncestorOf(QApplication::focusWidget()));
    EXPECT_EQ(documents.text("DOC_REF", 0) + documents.text("DOC_REF", 1), "D1D2");
    grid.setFocus();
    type("", Qt::Key_Insert);
    // The row that Insert began goes again with the focus, and two are left.
    type("", Qt::Key_Tab); // nothing typed
    EXPECT_EQ(documents.recordCount(), 2);
    const QModelIndex first = grid.model().index(0, 0);
    grid.setCurrentIndex(first);
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, grid.visualRect(first).center());
    // The letter comes before a second click could, and has to open the cell itself. It is also
    // the first of the new text, E3.
    QTest::keyClick(&grid, 'E'); // at once
    type("3", Qt::Key_Tab);
    // Tab went past the fixed column into the next row, where F4 replaces D2.
    type("F4", Qt::Key_Return); // past what can't be typed into
    EXPECT_EQ(documents.text("DOC_REF", 0) + documents.text("DOC_REF", 1), "E3F4");
}

TEST_F(FormTest, TypingReplacesNoCellThatNobodyChose)
{
    constexpr GridColumn columns[] = {{"CONTAINER_NO", "", 10}, {"WAGON_NO", "", 10}};
    DataSet equipment;
    Grid grid(&page);
    grid.resize(300, 400);
    grid.setRows(&equipment, columns, [](const char *) { return QString(); });
    grid.setEditable(true);
    // The open cell is written first, or its text might be lost or land in the wrong row once
    // another one is added.
    QObject::connect(&grid, &Grid::appendRequested, [&] {
        grid.flush();
        equipment.append();
        grid.editRow(equipment.recNo());
    });
    QLineEdit field(&page);
    field.show();
    grid.show();
    page.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&page));
    const Qt::Key enter = Qt::Key_Return, add = Qt::Key_Insert;
    // Looks up the focus for every single key, because the first letter may open an editor that
    // has to get the second. No events are run in between, so nothing here may depend on work that
    // is put off.
    const auto press = [](const QString &text, Qt::Key key = Qt::Key_unknown) {
        for (const QChar letter : text)
            QTest::keyClick(QApplication::focusWidget(), letter.toLatin1());
        if (key != Qt::Key_unknown)
            QTest::keyClick(QApplication::focusWidget(), key);
    };
    const auto click = [&](const QPoint &at) { QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, at); };
    const auto clickRow = [&](int row, int column = 0) { click(grid.visualRect(grid.model().index(row, column)).center()); };
    // Inside the viewport, but below the few rows that these steps make.
    const QPoint beside(150, 300);
    // Opens a table without rows, begins each time with a row A that Enter has finished, runs the
    // steps and returns the rows as text. Nothing is saved, so the runs don't see each other.
    const auto rowsAfter = [&](const std::function<void()> &steps) {
        equipment.open("M_EQPT", {{"UMR", "U"}});
        grid.setFocus();
        press("A", enter);
        steps();
        grid.flush();
        QStringList all;
        for (int row = 0; row < equipment.recordCount(); ++row)
            all << equipment.text("CONTAINER_NO", row) + equipment.text("WAGON_NO", row);
        // Both columns of a row are joined, and a blank parts the rows. An empty row that was left
        // behind would show as one blank too many.
        return all.join(' ');
    };
    EXPECT_EQ(rowsAfter([&] { press("B", enter), press("C", enter); }), "A B C"); // as fast as a scanner types
    EXPECT_EQ(rowsAfter([&] { press("B", enter), equipment.remove(), press("C"); }), "A C");
    EXPECT_EQ(rowsAfter([&] { press("", add), press("", enter), press("B"); }), "A B");
    // Escape gives up the new row, but doesn't make A the target: B begins a row of its own.
    EXPECT_EQ(rowsAfter([&] { press("", add), press("", Qt::Key_Escape), press("B"); }), "A B");
    // Coming back with Tab chooses no cell, so C begins a row and leaves B alone.
    EXPECT_EQ(rowsAfter([&] { press("B"), field.setFocus(), grid.setFocus(Qt::TabFocusReason), press("C"); }), "A B C");
    // The click beside the rows takes back the choice of A, which would otherwise be replaced.
    EXPECT_EQ(rowsAfter([&] { clickRow(0), click(beside), press("B"); }), "A B");
    // An open cell goes on after a click that meets no other.
    EXPECT_EQ(rowsAfter([&] { press("B"), click(beside), press("C"); }), "A BC");
    EXPECT_EQ(rowsAfter([&] { clickRow(0), press("", Qt::Key_F2), click(beside), press("B"); }), "B"); // all was selected
    // Chosen ones are replaced.
    EXPECT_EQ(rowsAfter([&] { press("B"), clickRow(0), press("C"); }), "C B");
    EXPECT_EQ(rowsAfter([&] { press("B", enter), press("", Qt::Key_Up), press("C"); }), "C B");
    // Up leaves the empty row, which goes, and chooses A, which B replaces.
    EXPECT_EQ(rowsAfter([&] { press("", add), press("", Qt::Key_Up), press("B"); }), "B");
    EXPECT_EQ(rowsAfter([&] { clickRow(0), press("B", Qt::Key_Escape), press("C"); }), "C");
    // A new row that stays empty was begun at the first of three.
    for (const auto &[key, then, rows] : {std::tuple {Qt::Key_Escape, 0, "A D C"}, {Qt::Key_Up, 2, "A B C D"},
             {Qt::Key_Return, 2, "A B C D"}, {Qt::Key_Backtab, 2, "A B C D"}})
        EXPECT_EQ(rowsAfter([&] {
            // Three rows A, B and C, with the first clicked, and Insert pressed twice before the
            // key. Escape goes back to A, so Down leads to B, and D replaces it: "A D C". The
            // other keys end on C, the last row, where Down begins a fourth: "A B C D".
            press("B", enter), press("C", enter), clickRow(0), press("", add), press("", add), press("", key);
            EXPECT_EQ(equipment.recNo(), then);
            // The marked row has to be the current one, since commands go by the mark.
            EXPECT_EQ(grid.selectedRows(), QList<int> {then});
            grid.setFocus();
            press("", Qt::Key_Down), press("D");
        }),
            rows);
    EXPECT_EQ(rowsAfter([&] {
        clickRow(0);
        // The event goes to the grid, as no cell is open yet. Its letter has to open one and stay
        // there, so that F comes behind it.
        QInputMethodEvent accent;
        accent.setCommitString("E"); // what a dead key has made
        QCoreApplication::sendEvent(&grid, &accent);
        press("F");
    }),
        "EF");
    // Who is in another column stays there.
    EXPECT_EQ(rowsAfter([&] { press("", add), clickRow(1, 1), press("W"); }), "A W");
    // Does what a save may do to a grid: writes the open cell and removes rows. keepTyping() has
    // to bring the user back to where they were, even if the row has another number now.
    const auto save = [&](const std::function<bool(int row)> &drops) {
        grid.keepTyping([&] {
            grid.flush();
            equipment.changeWhere(drops, [&] { equipment.remove(); });
        });
    };
    EXPECT_EQ(rowsAfter([&] {
        // A goes while B is being typed into, so B moves up from row 1 to row 0. After Up its cell
        // is chosen but not open, and a save that drops nothing must leave it so: the 3 replaces
        // what was there.
        press("B", Qt::Key_Tab), press("1");
        save([](int row) { return row == 0; });
        press("2", enter), press("", Qt::Key_Up);
        save([](int) { return false; });
        press("3");
    }),
        "B3");
    EXPECT_EQ(rowsAfter([&] {
        // Here the save takes the very row in which the user is. W must begin a new one and not
        // land in A.
        press("", add), press("", Qt::Key_Tab);
        save([](int row) { return row == 1; });
        press("W");
    }),
        "A W");
    // An empty row that goes moves no other below the mouse.
    rowsAfter([&] {
        // With A these are 40 rows, far more than fit, so the grid has to scroll to its new row.
        for (int row = 1; row < 40; ++row)
            equipment.append({{"CONTAINER_NO", row}});
        press("", add), grid.scrollToTop(), clickRow(2), press("C");
    });
    EXPECT_EQ(equipment.text("CONTAINER_NO", 2), "C");
    rowsAfter([&] {
        for (int row = 1; row < 40; ++row)
            equipment.append({{"CONTAINER_NO", row}});
        press("", add);
        // Taken once for all three clicks. The empty row goes after the first, and if the others
        // moved then, the double click would open another cell than row 38.
        const QPoint at = grid.visualRect(grid.model().index(38, 0)).center();
        click(at), QTest::mouseDClick(grid.viewport(), Qt::LeftButton, {}, at), press("D");
    });
    EXPECT_EQ(equipment.text("CONTAINER_NO", 38), "D");
    // The second click that would open the cell doesn't come.
    EXPECT_EQ(rowsAfter([&] { clickRow(0), field.setFocus(), QTest::qWait(QApplication::doubleClickInterval() + 50); }), "A");
    EXPECT_TRUE(field.hasFocus());
}

// Only a Grid gives the keyboard back to its open cell.
TEST_F(FormTest, AnotherTableClosesItsCellOnAClickBesideTheRows)
{
    // Cells are edited with the line of CellDelegate and without limits, but in a plain
    // QTableView.
    struct Delegate : CellDelegate
    {
        using CellDelegate::CellDelegate;
        QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &) const override
        {
            return line(parent, {});
        }
    };
    QStandardItemModel numbers(2, 1);
    numbers.setItem(0, new QStandardItem("1"));
    numbers.setItem(1, new QStandardItem("44"));
    QTableView table(&page);
    table.resize(300, 300);
    table.setModel(&numbers);
    table.setItemDelegate(new Delegate(&table));
    table.setEditTriggers(QAbstractItemView::AllEditTriggers);
    table.show();
    page.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&page));
    QTest::mouseClick(table.viewport(), Qt::LeftButton, {}, table.visualRect(numbers.index(0, 0)).center());
    QTest::mouseClick(table.viewport(), Qt::LeftButton, {}, QPoint(150, 250));
    // The click beside the rows has closed the cell, so the 4 opens it again in place of the 1,
    // and the 5 comes behind it. A search by key would have gone to the 44 in the second row
    // instead.
    for (const char digit : {'4', '5'})
        QTest::keyClick(QApplication::focusWidget(), digit);
    // Leaving the current cell closes its editor and writes the text into the model, which is read
    // next.
    table.setCurrentIndex({});
    EXPECT_EQ(numbers.item(0)->text() + " " + numbers.item(1)->text(), "45 44");
}

TEST_F(FormTest, AClickBesideTheRowsLeavesThemSelected)
{
    constexpr GridColumn columns[] = {{"DOC_REF", "", 10}};
    DataSet documents;
    documents.open("M_SD", {{"UMR", "U"}});
    for (const char *reference : {"D1", "D2", "D3"}) {
        documents.append();
        documents.setText("DOC_REF", reference);
    }
    Grid grid(&page);
    grid.resize(300, 300);
    grid.setRows(&documents, columns, [](const char *) { return QString(); });
    grid.show();
    // Returns how many rows are selected after the click.
    const auto click = [&](QPoint at, Qt::KeyboardModifiers keys = {}) {
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, keys, at);
        return grid.selectionModel()->selectedRows().size();
    };
    const auto row = [&](int number) { return grid.visualRect(grid.model().index(number, 0)).center(); };
    // Near the bottom edge, well below the three rows.
    const QPoint below(20, grid.viewport()->height() - 5);
    EXPECT_EQ(click(row(0)), 1);
    EXPECT_EQ(click(row(1), Qt::ShiftModifier), 2);
    // A table view drops its selection on a click into the empty area; here both rows have to
    // stay.
    EXPECT_EQ(click(below), 2);
    EXPECT_EQ(click(row(2)), 1);
    EXPECT_EQ(click(below), 1);

    // A save by Ctrl+S that refuses a row leads to that one alone.
    QTest::keyPress(page.windowHandle(), Qt::Key_Control, Qt::ControlModifier);
    documents.setRecNo(0);
    QTest::keyRelease(page.windowHandle(), Qt::Key_Control);
    EXPECT_EQ(grid.selectionModel()->selectedRows().size(), 1);

    // Nor does the current row go with the column in which it was clicked.
    constexpr GridColumn more[] = {{"DOC_REF", "", 10}, {"SD_ID", "", 10}};
    const auto show = [&](std::span<const GridColumn> shown) {
        grid.setRows(&documents, shown, [](const char *) { return QString(); });
    };
    show(more);
    // The current cell is in the second column, which the next call removes. The row has to be
    // carried over to a column that is still there.
    click(grid.visualRect(grid.model().index(1, 1)).center());
    show(columns);
    EXPECT_EQ(grid.currentIndex().row(), 1);
}

// Delete takes what is marked.
TEST_F(FormTest, AKeyThatMovesMarksTheRow)
{
    constexpr GridColumn columns[] = {{"DOC_REF", "", 10}, {"SD_ID", "", 10}};
    for (int number = 1; number <= 5; ++number)
        insertData("M_SD", {{"UMR", "U"}, {"MASTER_ID", 1}, {"CON_ID", 1}, {"CARGO_ID", 1}, {"SD_ID", number}});
    DataSet documents;
    documents.open("M_SD", {{"UMR", "U"}});
    Grid grid(&page);
    grid.setRows(&documents, columns, [](const char *) { return QString(); });
    grid.show();
    const struct
    {
        Qt::Key key;
        Qt::KeyboardModifiers with;
        // Which rows are marked after the key, starting from row 2 of 0 to 4: first where the grid
        // is only read, then where it is typed into. There End and Home move within the row unless
        // Ctrl is held, so Shift+End marks 2 alone and not 2, 3 and 4.
        QList<int> marked, markedWhereTyped;
    } cases[] {{Qt::Key_End, {}, {4}, {2}}, {Qt::Key_Home, {}, {0}, {2}}, {Qt::Key_End, Qt::ControlModifier, {4}, {4}},
        {Qt::Key_Home, Qt::ControlModifier, {0}, {0}}, {Qt::Key_Down, Qt::ControlModifier, {3}, {3}},
        {Qt::Key_Up, Qt::ShiftModifier, {1, 2}, {1, 2}}, {Qt::Key_End, Qt::ShiftModifier, {2, 3, 4}, {2}},
        {Qt::Key_End, Qt::ShiftModifier | Qt::ControlModifier, {2, 3, 4}, {2, 3, 4}}};
    for (const bool typed : {false, true})
        for (const auto &one : cases) {
            grid.setEditable(typed);
            // The click of the round before may have left a modifier pressed for Qt, and setting
            // the current row would then extend the marks.
            QTest::keyRelease(&grid, Qt::Key_Control); // and Shift
            grid.setCurrentIndex(grid.model().index(2, 0));
            QTest::keyClick(&grid, one.key, one.with);
            EXPECT_EQ(grid.selectedRows(), typed ? one.markedWhereTyped : one.marked) << typed << one.key << one.with;
        }
    grid.setCurrentIndex(grid.model().index(0, 0));
    // The row stays the current one but has no mark, and Delete would have nothing to take. The
    // key has to mark it, even without moving.
    grid.clearSelection();
    QTest::keyClick(&grid, Qt::Key_Up); // there is no row to move to
    EXPECT_TRUE(grid.selectionModel()->hasSelection());
}

TEST_F(FormTest, ATableStaysSortedUntilItIsTypedInto)
{
    insertRows("M_SD", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "SD_ID", "DOC_REF"},
        {{"U", 1, 1, 1, 1, "B"}, {"U", 1, 1, 1, 2, "C"}, {"U", 1, 1, 1, 3, "A"}});
    constexpr GridColumn columns[] = {{"DOC_REF", "", 10}};
    DataSet documents;
    Grid grid(&page);
    grid.setRows(&documents, columns, [](const char *) { return QString(); });
    const auto shown = [&] {
        QString references;
        for (int row = 0; row < grid.model().rowCount(); ++row)
            references += grid.model().index(row, 0).data().toString();
        return references;
    };
    const auto read = [&] { documents.open("M_SD", {{"UMR", "U"}}, "SD_ID"); };
    read();
    EXPECT_EQ(shown(), "BCA");
    // Sorts the grid and not the query: the next read asks for SD_ID as before, and C still comes
    // first.
    grid.sortByColumn(0, Qt::DescendingOrder);
    read();
    EXPECT_EQ(shown(), "CBA");
    // The record stays B, although C is in the top row now.
    EXPECT_EQ(documents.text("DOC_REF"), "B"); // as before
    // Makes A the current record, which has to outlast the reload together with the order.
    documents.setRecNo(2);
    documents.reload();
    grid.setEditable(false); // as it was
    EXPECT_EQ(shown(), "CBA");
    EXPECT_EQ(documents.text("DOC_REF"), "A");
    // Once it can be typed into, the grid returns to the order of the query, so that no row jumps
    // away when its text changes.
    grid.setEditable(true);
    EXPECT_EQ(shown(), "BCA");
    // A becomes D and keeps its place at the end; sorted downwards, it would have gone to the top.
    documents.setText("DOC_REF", "D");
    documents.post();
    EXPECT_EQ(shown(), "BCD");
    // Drops the unsaved D. The former sorting doesn't come back with the new rows.
    read();
    EXPECT_EQ(shown(), "BCA");
}
