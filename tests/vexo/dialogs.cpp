/*
 * Tests the entry dialogs, the code and forwarder pickers, the party popups and two modal
 * questions by pressing their real widgets and reading the tables afterwards. DialogTest prepares
 * two messages of each type, and the picker and party fixtures build on it. A test makes a
 * DialogContext for the first message, opens a window on it, and finds the controls by object
 * name. MessageAnswers collects the messages shown meanwhile, so its count grows through a test.
 * Where a call blocks in a modal dialog, a zero timer is started first and acts from inside that
 * dialog's event loop.
 */
#include "commkit/CustDialogs.h"
#include "commkit/Popup.h"
#include "tests/support/database.h"
#include "vexo/dialogs/entrydialog.h"
#include "vexo_comm/vexo_common.h"

#include <QAbstractItemModel>
#include <QApplication>
#include <QCheckBox>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QTableView>
#include <QTabWidget>
#include <QTest>
#include <QTimer>
#include <QToolButton>

namespace {

class DialogTest : public DatabaseTest
{
protected:
    TVexo_common common;
    int resets = 0;
    // Must stay declared before the button, its child: members are destroyed in reverse order, so
    // the button leaves its parent first. The other way round the editor would delete a child that
    // isn't on the heap.
    QWidget editor;
    QToolButton button {&editor};

    DialogTest()
    {
        aVexo_common = &common;
        // Two messages per type: tests work in U1 or 7, while U2 and 8 hold rows that must not
        // count there.
        insertRows("M_CM", {"UMR"}, {{"U1"}, {"U2"}});
        insertRows("DELTA_CM", {"ID"}, {{7}, {8}});
        editor.show();
    }
    // The body runs before the members are destroyed, so the global pointer is cleared while the
    // object it points to still exists.
    ~DialogTest() override { aVexo_common = nullptr; }

    DialogContext context(const QString &type = "EMCM01")
    {
        // The key's type follows the message type: text U1 for EMCM01, number 7 otherwise. The
        // callback captures the fixture and counts its calls in resets, so a context must not
        // outlive the fixture.
        return {&editor, {type, {type == "EMCM01" ? QVariant("U1") : QVariant(7)}}, false, [this](Transaction &) { ++resets; }};
    }
    // Replaces the field's text by key events, so that limits on typing apply as they do for a
    // user. An empty text just leaves the field empty. The assertion ends only this helper, not
    // the test that called it.
    static void enter(QWidget &window, const char *name, const QString &text)
    {
        auto *edit = window.findChild<QLineEdit *>(name);
        ASSERT_TRUE(edit) << name;
        edit->selectAll();
        edit->del();
        QTest::keyClicks(edit, text);
    }
    static void click(QWidget &window, const char *name)
    {
        auto *press = window.findChild<QPushButton *>(name);
        ASSERT_TRUE(press) << name;
        // click() does nothing on a disabled button, so without this check a test would go on as
        // if it had been pressed.
        ASSERT_TRUE(press->isEnabled()) << name;
        press->click();
    }
    // Gives one column of the matching rows in the order of selectRows, which need not be the
    // order of insertion: an operator Own stored before Baker is expected after it.
    static QStringList column(const QString &table, const char *name, const Where &where = {})
    {
        QStringList texts;
        for (const Row row : selectRows(table, where))
            texts << row.text(name);
        return texts;
    }
    // The role is the name of a flag column in CMPY_ROLE. The city is what tests look for later in
    // the fourth address line, as a sign that a profile was copied.
    void company(const QString &sid, const QString &name, const char *role)
    {
        insertData("CMPY", {{"SID", sid}, {"NAME", name}, {"CITY", "Rotterdam"}, {"TEL", "010"}, {"PROFILETYPE", "C"}});
        insertData("CMPY_ROLE", {{"SID", sid}, {role, true}});
    }
};

// Every list in both message types: a key is required, and new to the message.
TEST_F(DialogTest, KeysAreRequiredAndNewToTheMessage)
{
    // Two types times three lists, less the one skipped, give five rounds. They share one
    // database, so each round relies on its own table being empty at the start.
    for (const QString type : {"EMCM01", "EMMT01"})
        for (const EntryList list : {EntryList::Containers, EntryList::Forwarders, EntryList::TerminalOperators}) {
            const EntryListSpec &spec = entryListSpec(list);
            if (type == "EMMT01" && list == EntryList::TerminalOperators)
                continue; // an empty-container message has none
            SCOPED_TRACE(spec.form + (" " + type.toStdString()));
            const DialogContext here = context(type);
            const QString table = here.table(spec.table);
            MessageKey other = here.message;
            other.values = {type == "EMCM01" ? QVariant("U2") : QVariant(8)};
            const QString keyColumn = Catalogue::instance().table(table).messageKey();
            // The same key under the other message: a check for duplicates that forgot the message
            // would refuse ABC below.
            insertData(table, {{keyColumn, other.values.first()}, {spec.key, "ABC"}});

            MessageAnswers answers;
            EntryDialog dialog(here, list, EntryDialog::Mode::Add);
            dialog.show();
            // The key is still empty, so OK must give a message, keep the dialog open and report
            // no saved key.
            dialog.accept();
            EXPECT_EQ(answers.messages().size(), 1);
            EXPECT_TRUE(dialog.isVisible());
            EXPECT_FALSE(dialog.savedKey());

            enter(dialog, spec.keyControl, "ABC"); // another message's key is free
            click(dialog, "btbtnMore");
            EXPECT_EQ(answers.messages().size(), 1);
            EXPECT_EQ(dialog.findChild<QLineEdit *>(spec.keyControl)->text(), ""); // ready for the next one
            // ABC was stored by the button before, and lower case doesn't make it a new key.
            enter(dialog, spec.keyControl, "abc");
            dialog.accept();
            EXPECT_EQ(answers.messages().size(), 2);
            EXPECT_TRUE(dialog.isVisible());
            enter(dialog, spec.keyControl, "DEF");
            dialog.accept();
            EXPECT_FALSE(dialog.isVisible());
            EXPECT_EQ(dialog.savedKey(), "DEF");
            EXPECT_EQ(column(table, spec.key, here.message.where()), QStringList({"ABC", "DEF"}));

            // A stored row may keep its key, and not take another's.
            EntryDialog again(here, list, EntryDialog::Mode::Edit, "DEF");
            again.show();
            enter(again, spec.keyControl, "ABC");
            again.accept();
            EXPECT_EQ(answers.messages().size(), 3);
            // DEF is in the table already, but as this very row, so it is no duplicate.
            enter(again, spec.keyControl, "DEF");
            again.accept();
            EXPECT_FALSE(again.isVisible());
            // On a list of strings contains() compares whole entries, so this looks for a message
            // without text, not for a part of one.
            EXPECT_FALSE(answers.messages().contains(""));
        }
}

TEST_F(DialogTest, AFailedSaveKeepsWhatWasTyped)
{
    company("C1", "Able", "FORWARDER");
    // Makes the insert fail after the dialog's own checks have passed, with one typed forwarder
    // and one chosen profile waiting to be saved.
    refuse("INSERT", "M_FWDR");
    MessageAnswers answers;
    EntryDialog dialog(context(), EntryList::Forwarders, EntryDialog::Mode::Add);
    dialog.show();
    enter(dialog, "wFwdrID", "F1");
    enter(dialog, "wFwdrName", "First");
    click(dialog, "IncAllBtn");
    // The log is emptied before each attempt, so that the expected entries are those of this OK
    // alone.
    data.entries.clear();
    dialog.accept();
    EXPECT_TRUE(dialog.isVisible());
    EXPECT_EQ(answers.messages().size(), 1);
    ASSERT_EQ(data.entries.size(), 1);
    EXPECT_TRUE(data.entries.first().startsWith("OPERATION FAILED Add a forwarder in Cargo Manifest (UMR: U1) failed: "));
    EXPECT_EQ(countRows("M_FWDR"), 0);

    allow("M_FWDR");
    data.entries.clear();
    // Nothing is typed or chosen again: F1 and the chosen profile C1 must both have survived the
    // failure. The log names the typed one first, although the table lists C1 before F1.
    dialog.accept();
    EXPECT_FALSE(dialog.isVisible());
    EXPECT_EQ(column("M_FWDR", "FWDR_ID"), QStringList({"C1", "F1"}));
    EXPECT_EQ(selectRow("M_FWDR", {{"FWDR_ID", "F1"}}).text("FWDR_NAME"), "First");
    EXPECT_EQ(data.entries,
        QStringList({"OPERATION SUCCESS Add forwarder F1 in Cargo Manifest (UMR: U1)",
            "OPERATION SUCCESS Copy forwarder C1 from its company profile to Cargo Manifest (UMR: U1)"}));
}

TEST_F(DialogTest, ProfilesAreCopiedById)
{
    company("C1", "Able", "FORWARDER");
    company("C2", "Able", "FORWARDER");
    company("C3", "Baker", "FORWARDER");
    company("C4", "Known", "FORWARDER");
    company("C5", "No forwarder", "CONSIGNEE");
    insertData("M_FWDR", {{"UMR", "U1"}, {"FWDR_ID", "K"}, {"FWDR_NAME", "Known"}});

    EntryDialog dialog(context(), EntryList::Forwarders, EntryDialog::Mode::Add);
    dialog.show();
    auto *available = dialog.findChild<QListWidget *>("srclist");
    ASSERT_EQ(available->count(), 3); // both of the same name; neither the known one nor another role
    // The list marks its first company by itself. Left marked, C1 would be included along with C2
    // and the test couldn't tell which of the two Ables was chosen first.
    available->clearSelection();
    available->item(1)->setSelected(true);
    click(dialog, "IncludeBtn");
    click(dialog, "IncAllBtn");
    dialog.accept();
    // The second company was chosen first, and a name gives one row.
    EXPECT_EQ(column("M_FWDR", "FWDR_ID"), QStringList({"C2", "C3", "K"}));
    EXPECT_EQ(selectRow("M_FWDR", {{"FWDR_ID", "C2"}}).text("FWDR_ADDR4"), "Rotterdam");

    company("C6", "Zed", "FORWARDER");
    EntryDialog another(context(), EntryList::Forwarders, EntryDialog::Mode::ProfilesOnly);
    another.show();
    // In this mode Enter in the list is enough to copy the marked profile. Only C6 is new by name:
    // C1 shares the name Able with the stored C2.
    QTest::keyClick(another.findChild<QListWidget *>("srclist"), Qt::Key_Return);
    EXPECT_EQ(column("M_FWDR", "FWDR_ID"), QStringList({"C2", "C3", "C6", "K"}));
}

// The list marks its first company by itself: who only looks at the profiles doesn't mean it.
TEST_F(DialogTest, OkAddsNoCompanyThatNobodyChose)
{
    company("C1", "Able", "TERMINAL_OPERATOR");
    company("C2", "Baker", "TERMINAL_OPERATOR");
    // One way through the dialog: text typed on the first page, buttons pressed, a row marked on
    // the second page, and the names stored after OK.
    struct Case
    {
        const char *typed;
        QStringList clicks; // before OK on the page with the profiles
        int marked; // by the user; -1: none
        QStringList stored;
    };
    // With Own typed and not yet saved, a company that is only marked isn't added, whether the
    // list or the user marked it. Once the other button has saved Own, the user's mark on row 1
    // adds Baker, but the list's own mark adds nothing. Including Able and taking it out again
    // stores nothing. With nothing typed or pressed at all, the mark on Able does count, and an
    // explicit include adds it beside Own.
    for (const Case &one : QList<Case> {{"Own", {}, -1, {"Own"}}, {"Own", {}, 1, {"Own"}}, {"Own", {"btbtnMore"}, -1, {"Own"}},
             {"Own", {"btbtnMore"}, 1, {"Baker", "Own"}}, {"", {"IncludeBtn", "ExAllBtn"}, -1, {}}, {"", {}, -1, {"Able"}},
             {"Own", {"IncludeBtn"}, -1, {"Able", "Own"}}}) {
        // The cases share one table, so the rows of the one before must go first.
        deleteData("M_TRMNL", {{"UMR", "U1"}});
        MessageAnswers answers;
        EntryDialog dialog(context(), EntryList::TerminalOperators, EntryDialog::Mode::Add);
        dialog.show();
        enter(dialog, "wdbedtTOName", one.typed);
        for (const QString &press : one.clicks)
            click(dialog, press.toLatin1());
        dialog.findChild<QTabWidget *>("pgcntrlNOperator")->setCurrentIndex(1);
        if (one.marked >= 0)
            dialog.findChild<QListWidget *>("srclist")->setCurrentRow(one.marked);
        dialog.accept();
        EXPECT_EQ(column("M_TRMNL", "TERMINAL_NAME"), one.stored)
            << one.typed << one.clicks.join(' ').toStdString() << one.marked;
    }
}

// Profiles hold longer texts than a message may carry, and need no name.
TEST_F(DialogTest, ProfilesFitTheRowsTheyFill)
{
    const QString name(40, 'N');
    company("C1", name, "TERMINAL_OPERATOR");
    company("C2", "", "TERMINAL_OPERATOR");
    // The first round copies both profiles; the second expects none on offer. The stored name has
    // 35 of the 40 characters, so comparing full names would offer C1 again. C2, without a name,
    // must be recognised too.
    for (const int offered : {2, 0}) {
        EntryDialog dialog(context(), EntryList::TerminalOperators, EntryDialog::Mode::Add);
        dialog.show();
        EXPECT_EQ(dialog.findChild<QListWidget *>("srclist")->count(), offered);
        if (!offered)
            break;
        click(dialog, "IncAllBtn");
        dialog.accept();
        EXPECT_FALSE(dialog.isVisible());
    }
    EXPECT_EQ(column("M_TRMNL", "TERMINAL_NAME"), QStringList({"", name.left(35)}));
    // The company's SID lands in this column, which tells the row without a name apart.
    EXPECT_EQ(column("M_TRMNL", "TERMINAL_EDI_ADDR"), QStringList({"C2", "C1"}));
}

TEST_F(DialogTest, EnterPressesTheButtonThatHasTheFocus)
{
    EntryDialog dialog(context(), EntryList::Containers, EntryDialog::Mode::Add);
    dialog.show();
    // Keyboard focus is only given within the active window, so setFocus() below depends on this.
    QApplication::setActiveWindow(&dialog);
    auto *number = dialog.findChild<QLineEdit *>("wCntnrNo"), *seal = dialog.findChild<QLineEdit *>("wSealNo");
    QTest::keyClicks(number, "A1");
    auto *more = dialog.findChild<QPushButton *>("btbtnMore");
    more->setFocus();
    // Enter on this button saves A1 and clears the form for another entry. In an ordinary field,
    // as with the seal below, Enter means OK: it saves A2 and closes.
    QTest::keyClick(more, Qt::Key_Return);
    EXPECT_TRUE(dialog.isVisible());
    EXPECT_EQ(number->text(), "");
    QTest::keyClicks(number, "A2");
    seal->setFocus();
    QTest::keyClick(seal, Qt::Key_Return);
    EXPECT_FALSE(dialog.isVisible());
    EXPECT_EQ(column("M_CNTNR", "CNTNR_NO"), QStringList({"A1", "A2"}));
}

TEST_F(DialogTest, WhoOnlyLooksWritesNothing)
{
    insertData("M_CNTNR", {{"UMR", "U1"}, {"CNTNR_NO", "ABCU1"}, {"VOL_TEU", 1.5}});
    DialogContext reading = context();
    for (const bool readOnly : {false, true}) {
        reading.readOnly = readOnly;
        // editEntry() doesn't return until its dialog is closed, so the checks are queued
        // beforehand. They end with OK on unchanged fields, which must count as no edit in both
        // rounds.
        QTimer::singleShot(0, [readOnly] {
            auto *dialog = QApplication::activeModalWidget();
            ASSERT_TRUE(dialog);
            EXPECT_EQ(dialog->findChild<QLineEdit *>("wCntnrNo")->isReadOnly(), readOnly);
            EXPECT_EQ(dialog->findChild<QLineEdit *>("wVol")->text(), "1.50");
            EXPECT_NE(dialog->findChild<QPushButton *>("btbtnMore")->isEnabled(), readOnly);
            static_cast<QDialog *>(dialog)->accept();
        });
        EXPECT_FALSE(editEntry(reading, EntryList::Containers, "ABCU1"));
    }
    // The context is still read-only from the last round, so nothing may be deleted, logged or
    // reset.
    EXPECT_FALSE(deleteEntries(reading, EntryList::Containers, {"ABCU1"}));
    EXPECT_EQ(resets, 0);
    EXPECT_EQ(countRows("M_CNTNR"), 1);
    EXPECT_TRUE(data.entries.isEmpty());

    MessageAnswers answers;
    EXPECT_TRUE(deleteEntries(context(), EntryList::Containers, {"ABCU1"}));
    EXPECT_EQ(resets, 1);
    EXPECT_EQ(data.entries, QStringList("OPERATION SUCCESS Delete containers ABCU1 in manifest U1"));
}

class PickerTest : public DialogTest
{
protected:
    QString taken;
    TakeCode take = [this](const QString &code) { taken = code; };

    // Finds an open picker below the editor by its object name. It returns a value, so it can't
    // use an ASSERT; a missing window is reported and comes back as null.
    QDialog *list(const char *name)
    {
        auto *found = editor.findChild<QDialog *>(name);
        EXPECT_TRUE(found) << name;
        return found;
    }
    // Reads the model behind the table, so the column is the model's: ports have their code in 2,
    // forwarders in 0.
    static QStringList codes(QDialog *list, int column)
    {
        QStringList codes;
        const QAbstractItemModel *model = list->findChild<QTableView *>()->model();
        for (int row = 0; row < model->rowCount(); ++row)
            codes << model->index(row, column).data().toString();
        return codes;
    }
};

TEST_F(PickerTest, PortsAreFoundByWildcards)
{
    // HKXXX isn't personalised, HKHKG exists in two languages, and HKB in zh alone.
    insertRows("PORT", {"LANG_ID", "PORT", "LOCATION", "PERSONALIZED"},
        {{"en", "HKHKG", "Hong Kong", true}, {"en", "HKA", "O'Brien", true}, {"en", "NLRTM", "Rotterdam", true},
            {"en", "HKXXX", "Not ours", false}, {"zh", "HKHKG", "-", true}, {"zh", "HKB", "Only there", true}});
    pickCode(&button, CodeTable::Ports, "nlrtm", take);
    QDialog *ports = list("frmVexoCodeSelect");
    EXPECT_EQ(ports->findChild<QTableView *>()->currentIndex().row(), 2); // on the field's code, whatever its case
    struct Case
    {
        const char *name, *code;
        QStringList found;
    };
    // With no search only the personalised English ports are listed. A code finds HKB as well, and
    // HKHKG just once. Text matches from the beginning, so hk finds HKHKG, while HK? stands for
    // exactly three characters in HKA and HKB. The star in *ter lets the match begin inside
    // Rotterdam. An apostrophe and a percent sign are plain characters: O'* finds O'Brien, and %
    // finds nothing.
    for (const Case &one : QList<Case> {{"", "", {"HKHKG", "HKA", "NLRTM"}}, {"", "hk", {"HKHKG", "HKA", "HKB"}},
             {"", "HK?", {"HKA", "HKB"}}, {"O'*", "", {"HKA"}}, {"*ter", "", {"NLRTM"}}, {"%", "", {}}}) {
        enter(*ports, "edtLocation", one.name);
        enter(*ports, "edtPortCode", one.code);
        click(*ports, "btnSearch");
        EXPECT_EQ(codes(ports, 2), one.found) << one.name << " " << one.code;
    }
}

// What is typed where a code belongs, how it goes on in the list, and which port the keys behind it take.
TEST_F(PickerTest, APortIsTakenForTheWholeNameOrNotAtAll)
{
    // The names are chosen to collide: two Londons, a Santiago that begins a longer name, Saint
    // John with and without a hyphen, and the code GRAND, which is also the first word of Grand
    // Haven.
    insertRows("PORT", {"LANG_ID", "PORT", "LOCATION"},
        {{"en", "BRSAO", "Sao Paulo"}, {"en", "CALOD", "London"}, {"en", "CASJB", "Saint-John"}, {"en", "CLSCL", "Santiago"},
            {"en", "CUSCU", "Santiago de Cuba"}, {"en", "DEFFO", "Frankfurt/Oder"}, {"en", "DEFRA", "Frankfurt am Main"},
            {"en", "CNHQ1", "Shanghai Hongqiao"}, {"en", "CNPV1", "Shanghai Pudong"}, {"en", "DKCPH", "Kobenhavn"},
            {"en", "FIHEL", "Helsinki"}, {"en", "GBLON", "London"}, {"en", "GRAND", "Andros"}, {"en", "DEGGE", "Gro\u00df-Gerau"},
            {"en", "IDJKT", "Jakarta, Java"}, {"en", "IDJPU", "Jakarta Pusat"},
            {"en", "RULED", "Saint Petersburg (ex Leningrad)"}, {"en", "SEHEL", "Helsingborg"}, {"en", "USGHN", "Grand Haven"},
            {"en", "USJHH", "Saint John"}, {"en", "USPIE", "Saint Petersburg"}});
    // The field's text opens the list, more is typed into its search line, then the keys follow.
    // The last two members are the code taken and the search text still shown, empty if the list
    // has closed.
    struct Case
    {
        const char *field, *more;
        QList<Qt::Key> keys;
        const char *taken, *shown;
    };
    // In this test the name hides the fixture's enter(), so the text is typed by keyClicks
    // instead.
    const Qt::Key down = Qt::Key_Down, enter = Qt::Key_Return;
    // Enter takes a port if the name fits just one: Santiago gives CLSCL despite Santiago de Cuba,
    // and Jakarta gives Jakarta, Java. Accents, case and line breaks don't matter. Two Londons, or
    // a mere beginning such as Shanghai, give nothing until a row is marked: two presses of Down
    // reach GBLON, the second London. A code counts when the field holds it whole, as in fihel
    // with blanks around it, but not when it is completed in the search line, as with dkcph.
    for (const Case &one : QList<Case> {{"HELSIn", "ki", {enter}, "FIHEL", ""}, {"JAKARt", "a", {enter}, "IDJKT", ""},
             {"Sa\u0303o Pa", "ulo", {enter}, "BRSAO", ""}, {"K\u00d8BENh", "avn", {enter}, "DKCPH", ""},
             {"LONDOn", "", {enter}, "", "london"}, {"LONDOn", "", {down, down, enter}, "GBLON", ""},
             {"SAINT ", "Petersburg", {enter}, "", "saint Petersburg"}, {"SAINT ", "Pe", {enter}, "", "saint Pe"},
             {"SAINT PETERSBURG (", "", {enter}, "RULED", ""}, {"FRANKf", "urt", {enter}, "", "frankfurt"},
             {"SANTIa", "go", {enter}, "CLSCL", ""}, {"SHANGh", "ai", {enter}, "", "shanghai"},
             {"HELSIn", "kx", {down, enter}, "", "helsinkx"}, {"HNOG K", "ong", {enter, down, enter}, "", "hnog kong"},
             {" fihel ", "", {enter}, "FIHEL", ""}, {"  DKCp", "h", {enter}, "", "  dkcph"},
             {"GRAND ", "Haven", {enter}, "USGHN", ""}, {"GRAND ", "", {enter}, "USGHN", ""},
             {"SAINT ", "John", {enter}, "", "saint John"}, {"GRO\u00df-", "Gerau", {enter}, "DEGGE", ""},
             {"JAKARTA,\nJava\n", "", {enter}, "IDJKT", ""}}) {
        taken.clear();
        pickCode(&button, CodeTable::Ports, one.field, take);
        const QPointer<QDialog> ports = list("frmVexoCodeSelect");
        auto *name = ports->findChild<QLineEdit *>("edtLocation");
        QTest::keyClicks(name, one.more);
        for (const Qt::Key key : one.keys)
            QTest::keyClick(name, key);
        EXPECT_EQ(taken, one.taken) << one.field << one.more;
        EXPECT_EQ(ports->isVisible() ? name->text() : "", one.shown);
        // Deleted at once so that the next round's search by object name can't find this list
        // again.
        delete ports;
    }
}

TEST_F(PickerTest, ForwardersOfTheMessageAreOffered)
{
    // AB belongs to message 8 and must never be offered for message 7.
    insertRows("DELTA_FWDR", {"ID", "FWDR_ID"}, {{7, "AXCX"}, {7, "XA"}, {8, "AB"}});
    DialogContext reading = context("EMMT01");
    pickForwarder(&button, reading, "x", take);
    QDialog *forwarders = list("frmFwdrSearch");
    EXPECT_EQ(codes(forwarders, 0), QStringList({"AXCX", "XA"}));
    // Each question mark stands for one character, so AXCX fits and XA doesn't.
    enter(*forwarders, "edtFwdrID", "A?C?");
    click(*forwarders, "btnSearch");
    EXPECT_EQ(codes(forwarders, 0), QStringList("AXCX"));
    enter(*forwarders, "edtFwdrID", "none");
    click(*forwarders, "btnSearch");
    EXPECT_FALSE(forwarders->findChild<QPushButton *>("btbtnOK")->isEnabled());
    click(*forwarders, "btnReset");
    // After the reset all rows are back, and OK without a choice takes the first of them.
    forwarders->accept();
    EXPECT_EQ(taken, "AXCX");
}

// What the field holds and how many are listed then; Enter takes the one that is marked.
TEST_F(PickerTest, HalfAForwarderIdMeansNoOtherForwarder)
{
    insertRows("M_FWDR", {"UMR", "FWDR_ID", "FWDR_NAME"},
        {{"U1", "SEABRIDGE", "Blue Ocean"}, {"U1", "SEAWAY", "Seven Oceans"}, {"U1", "OCN", "Sea Lines"},
            {"U1", "SEA2", "Ocean"}});
    struct Case
    {
        const char *field;
        int listed;
        const char *taken;
    };
    // The start of an id only moves the mark, and all four stay listed: SEA marks SEA2, seab marks
    // SEABRIDGE. SEA L begins no id but the name Sea Lines, so the list shrinks to OCN. An empty
    // field marks the first row, OCN. NONE fits nothing, so no row is marked and Enter takes
    // nothing.
    for (const Case &one : {Case {"SEA", 4, "SEA2"}, {"seab", 4, "SEABRIDGE"}, {" OCN ", 4, "OCN"}, {"SEA L", 1, "OCN"},
             {"", 4, "OCN"}, {"NONE", 4, ""}}) {
        taken.clear();
        pickForwarder(&button, context(), one.field, take);
        const QPointer<QDialog> forwarders = list("frmFwdrSearch");
        EXPECT_EQ(codes(forwarders, 0).size(), one.listed) << one.field;
        QTest::keyClick(forwarders->findChild<QLineEdit *>("edtFwdrID"), Qt::Key_Return);
        EXPECT_EQ(taken, one.taken) << one.field;
        delete forwarders;
    }
}

// Gives the popups a consignment whose consignee has a name and nothing else. A company profile
// has the same name, so the rest can be filled in from it.
class PartyTest : public DialogTest
{
protected:
    DataSet consignment;

    PartyTest()
    {
        insertRows("M_CNSGNT", {"UMR", "MASTER_ID", "CON_ID", "CNEE_NAME", "NP1_NAME", "NP2_NAME"},
            {{"U1", 1, 1, "Able", "One", "Two"}});
        consignment.open("M_CNSGNT", {{"UMR", "U1"}});
        company("C1", "Able", "CONSIGNEE");
    }
    TPopForm *open(Party party, const char *name)
    {
        editParty(&button, context(), party, consignment);
        return editor.findChild<TPopForm *>(name);
    }
};

TEST_F(PartyTest, FillsAConsigneeOfWhomOnlyTheNameIsKnown)
{
    TPopForm *popup = open(Party::Consignee, "frmCneeInfo");
    ASSERT_TRUE(popup);
    EXPECT_EQ(popup->findChild<QLineEdit *>("edtCneeAddr4")->text(), "Rotterdam");
    popup->reject();
    // The address from the profile is only shown; a rejected popup must not write it to the
    // consignment.
    EXPECT_FALSE(consignment.isChanged());

    // With a telephone number the consignee is more than a name, so the profile no longer fills
    // the empty address.
    consignment.setText("CNEE_TEL", "1");
    popup = open(Party::Consignee, "frmCneeInfo");
    // The rejected popup may still be a child of the editor, so the newest one of that name is
    // taken.
    EXPECT_EQ(editor.findChildren<TPopForm *>("frmCneeInfo").last()->findChild<QLineEdit *>("edtCneeAddr4")->text(), "");
}

TEST_F(PartyTest, WritesItsOwnColumnsAndAsksBeforeItLosesTyping)
{
    const QPointer<TPopForm> popup = open(Party::Notify2, "frmNPInfo");
    ASSERT_TRUE(popup);
    EXPECT_EQ(popup->findChild<QLineEdit *>("edtNPName")->text(), "Two");
    enter(*popup, "edtNPContact", "Ann");
    // Answers are used in order: the first click outside is cancelled and keeps the popup, the
    // second is confirmed, saves and closes it.
    MessageAnswers answers {mrCancel, mrYes};
    const auto clickOutside = [&] {
        QTest::mouseClick(&editor, Qt::LeftButton);
        // Lets the event loop run, since a deletion put off until then would otherwise leave the
        // pointer set.
        QTest::qWait(1);
    };
    clickOutside();
    EXPECT_TRUE(popup->isVisible());
    EXPECT_FALSE(consignment.isChanged());
    clickOutside();
    EXPECT_FALSE(popup);
    EXPECT_EQ(consignment.text("NP2_CONTACT"), "Ann");
    EXPECT_TRUE(consignment.isNull("NP1_CONTACT"));
    EXPECT_EQ(answers.messages().size(), 2);

    EXPECT_TRUE(partyHint(Party::Notify2, consignment).contains("Ann"));
    EXPECT_EQ(partyHint(Party::Consignor, consignment), "");
    // A telephone number alone gives no hint: the party needs a name.
    consignment.setText("CNEE_NAME", "");
    consignment.setText("CNEE_TEL", "1");
    EXPECT_EQ(partyHint(Party::Consignee, consignment), "");
}

TEST_F(PartyTest, EnterTakesTheCompanyThatWasChosen)
{
    const QPointer<TPopForm> popup = open(Party::Consignee, "frmCneeInfo");
    ASSERT_TRUE(popup);
    auto *lookup = popup->findChild<QPushButton *>("spdbtnLookup");
    lookup->setFocus();
    lookup->click();
    static_cast<QDialog *>(popup->findChild<TPopForm *>("frmLookup"))->accept();
    // The key goes to whichever widget has the focus after the choice, and it must close the popup
    // rather than start the lookup again.
    QTest::keyClick(popup->focusWidget(), Qt::Key_Return);
    // Closed may mean hidden or already deleted, so both are accepted.
    EXPECT_FALSE(popup && popup->isVisible());
    EXPECT_EQ(consignment.text("CNEE_ADDR4"), "Rotterdam");
}

TEST_F(DialogTest, ANewBillNeedsAReferenceOfItsOwn)
{
    insertRows("M_MASTER", {"UMR", "MASTER_ID", "MASTER_REF"}, {{"U1", 1, "BL1"}, {"U2", 1, "BL2"}});
    MessageAnswers answers;
    QTimer::singleShot(0, [] {
        auto *dialog = static_cast<QDialog *>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog);
        // Four tries in one dialog: the first three are refused with a message each, in the order
        // expected below. Blanks count as empty, the long text doesn't fit the field, and bl1
        // equals BL1 of this message. BL2 is used in U2 only, so it is accepted, without its
        // blanks.
        for (const char *reference : {"  ", "HLKHH2609103 to HLKHH2609105, 3 bills", " bl1 ", " BL2  "}) {
            enter(*dialog, "edtMasterRef", reference);
            dialog->accept();
        }
    });
    const auto bill = askNewBill(context(), "Bill of Lading No.", false);
    ASSERT_TRUE(bill);
    EXPECT_EQ(bill->reference, "BL2");
    EXPECT_TRUE(bill->consolidation.isNull());
    EXPECT_EQ(answers.messages(),
        QStringList({"The Bill of Lading No. is missing.", "This field doesn't take so many characters: the end is missing.",
            "Bill of Lading No. bl1 is in this message already."}));
}

TEST_F(DialogTest, ADeletionMayTakeUnusedRowsWithIt)
{
    // Queues what the user does and then opens the blocking question, returning its result. That
    // is 0 for Escape, 2 for Enter with the box left as it was, and 1 after the box has been
    // clicked.
    const auto answer = [](const std::function<void(QDialog &, QCheckBox &)> &act) {
        QTimer::singleShot(0, [act] {
            auto *dialog = static_cast<QDialog *>(QApplication::activeModalWidget());
            act(*dialog, *dialog->findChild<QCheckBox *>("chkAdvanceInfo"));
        });
        return AdvDeleteDlg("Delete it?");
    };
    EXPECT_EQ(answer([](QDialog &dialog, QCheckBox &) { QTest::keyClick(&dialog, Qt::Key_Escape); }), 0);
    EXPECT_EQ(answer([](QDialog &dialog, QCheckBox &) { QTest::keyClick(&dialog, Qt::Key_Return); }), 2);
    EXPECT_EQ(answer([](QDialog &dialog, QCheckBox &option) { option.click(), dialog.accept(); }), 1);
}

}
