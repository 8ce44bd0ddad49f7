#include "commkit/CustDialogs.h"
#include "commkit/Popup.h"
#include "commkit/locks.h"
#include "commkit/modulepage.h"
#include "commkit/preview.h"
#include "commkit/secrets.h"
#include "platform/service/security.h"
#include "commkit/checklist.h"
#include "profile/CmpyRpt.h"
#include "profile/Company.h"
#include "profile/User.h"
#include "profile/UserRpt.h"
#include "tests/support/database.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QTabWidget>
#include <QTimer>
#include <QToolButton>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace {

// One key, which a pass phrase opens, and another once it is installed.
class Keys : public SecurityManager
{
public:
    // Until install() has run, `installed` is a default entry, so the signing list has two
    // elements from the start, the second without content. For other purposes there are no keys.
    QList<KeyEntry> keys(KeyPurpose purpose, const QString &) const override
    {
        return purpose == KeyPurpose::Signing ? QList<KeyEntry> {{"D7", "0A1B", purpose, "ACME", "CN=Grace Lam"}, installed}
                                              : QList<KeyEntry>();
    }
    std::unique_ptr<OpenedKey> open(const KeyEntry &, const QString &) override { return {}; }
    bool opens(const KeyEntry &, const QString &passPhrase) override { return passPhrase == "Sesame"; }
    InstalledKey install(const QString &, const QString &, const std::function<QString()> &) override
    {
        // The file and the pass phrase are ignored: a test sets `next` beforehand to decide what
        // the installation yields.
        installed = next;
        return {next, "Installed."};
    }
    QByteArray encrypt(const QByteArray &, const MailEnvelope &) override { return {}; }

    KeyEntry next, installed;
};

// A module's page that may refuse to be saved.
class Page : public ModulePage
{
public:
    void open(const QString &) override { }
    void save(const QString &sid) override
    {
        // The row goes in before the error is thrown, so that a test can see whether it is taken
        // back with the rest of the save.
        insertData("CMPY_VEXO", {{"SID", sid}});
        if (fails)
            throw Error("no disk");
    }
    // Static because the window makes its page through the factory below, and a test has no
    // pointer to it. The fixture resets it, since it would otherwise carry over into the next
    // test.
    static inline bool fails = false;
};
const PageType page(companyPages, "TEST", [] { return new Page; });

}

class Profiles : public DatabaseTest
{
protected:
    Profiles()
    {
        Host::instance().security = &keys;
        insertData("COUNTRY", {{"LANG_ID", "en"}, {"CODE", "HK"}, {"DESCRIPTION", "Hong Kong"}});
        insertData("CA_INFO", {{"CAID", "DS"}, {"TYPE", 1}});
        Page::fails = false;
    }
    // `keys` is a member and dies with the fixture, so the host must let go of its pointer first.
    // The body of the destructor runs before the members are destroyed.
    ~Profiles() override { Host::instance().security = nullptr; }

    static void type(const ProfileWindow &window, const char *control, const QString &text)
    {
        auto *edit = window.findChild<QLineEdit *>(control);
        // ASSERT_TRUE leaves this helper only; the calling test carries on, already marked as
        // failed.
        ASSERT_TRUE(edit) << control;
        edit->selectAll();
        edit->insert(text);
        if (text.isEmpty())
            edit->del();
    }
    // Enters a company that can be saved as it stands, so that a test can spoil one field and know
    // where a complaint comes from. The ID is typed in small letters and stored as ACME, and the
    // registration number gets its hyphen on the way: 12345678A12 becomes 12345678-A12.
    static void fill(const ProfileWindow &window)
    {
        for (const auto &[control, text] : {std::pair {"dbedtSID", "acme"}, {"dbedtName", "Acme Ltd"},
                 {"dbedtAddr1", "1 Pier Road"}, {"dbedtTel", "23456789"}, {"edtBRNo", "12345678A12"}, {"dbedtEGMSID", "ACME"},
                 {"dbedtEmail", "a@acme.example"}, {"dbedtPOP3Server", "mail.acme.example"}, {"dbedtPOP3ACName", "acme"}})
            type(window, control, text);
    }
    static QString complaint(ProfileWindow &window)
    {
        // Has to exist before accept(), which shows the messages; a question is answered with No.
        const MessageAnswers answers {mrNo};
        window.accept();
        return answers.messages().join("|");
    }

    Keys keys;
};

TEST_F(Profiles, ANewCompanyStartsWithTheUsualValuesAndIsStoredWhole)
{
    TfrmContact window("C", {});
    EXPECT_EQ(window.text("dbedtBranchNo") + " " + window.text("dbedtPOP3Port"), "0 110");
    EXPECT_TRUE(window.findChild<CheckList *>("chklstRole")->value().startsWith("10"));
    fill(window);
    type(window, "edtPOP3Pwd", "SECRET");
    EXPECT_EQ(complaint(window), "");
    const Row company = selectRow("CMPY_C", {{"SID", "ACME"}});
    EXPECT_EQ(company.text("BRNO"), "12345678-A12");
    // The password must be neither readable in the row nor lost: it differs from what was typed,
    // yet Decrypt() gives it back.
    EXPECT_NE(company.text("POP3PWD"), "SECRET");
    EXPECT_EQ(Decrypt(company.text("POP3PWD")), "SECRET");
    EXPECT_TRUE(selectRow("CMPY_ROLE", {{"SID", "ACME"}}).toBool("CARRIER"));
    EXPECT_EQ(countRows("CMPY_VEXO", {{"SID", "ACME"}}), 1);
}

TEST_F(Profiles, APasswordThatIsTakenBackAfterARefusalLeavesTheStoredOne)
{
    {
        TfrmContact window("C", {});
        fill(window);
        type(window, "edtPOP3Pwd", "OLD");
        EXPECT_EQ(complaint(window), "");
    }
    // Page::save() inserts without looking for an existing row, so the one from the first save is
    // removed before the second window saves.
    deleteData("CMPY_VEXO", {{"SID", "ACME"}});
    TfrmContact window("C", "ACME");
    type(window, "edtPOP3Pwd", "NEW");
    Page::fails = true;
    EXPECT_NE(complaint(window), "");
    Page::fails = false;
    // An emptied field means "unchanged". The save must store neither the refused NEW nor an empty
    // password, which is why the joined text at the end is the new telephone number followed by
    // OLD.
    type(window, "edtPOP3Pwd", "");
    type(window, "dbedtTel", "27654321");
    EXPECT_EQ(complaint(window), "");
    const Row company = selectRow("CMPY", {{"SID", "ACME"}});
    EXPECT_EQ(company.text("TEL") + Decrypt(company.text("POP3PWD")), "27654321OLD");
}

TEST_F(Profiles, TheFirstFaultIsNamedAndShown)
{
    // A trade partner, not a company: an ID is taken whichever type of profile holds it. "other"
    // in small letters has to collide with it too.
    insertData("CMPY", {{"SID", "OTHER"}, {"PROFILETYPE", "T"}});
    const struct
    {
        const char *control, *text, *says, *tab;
    } cases[] {
        {"dbedtSID", "", "enter the company ID", "TabGL"},
        {"dbedtSID", "other", "a profile OTHER already", "TabGL"},
        {"dbedtTel", "12!3$", "!, $", "TabGL"},
        {"edtBRNo", "12345678-1A2", "business registration number has", "TabGL"},
        {"edtBRNo", "1234567-123", "business registration number has", "TabGL"},
        {"dbedtEmail", "", "email address", "TabMA"},
        {"dbedtPOP3Port", "65536", "above 65535", "TabMA"},
        {"dbedtPOP3Port", "11o", "must be a number", "TabMA"},
        {"edtSignPwd", "Sesame", "certificate authority", "TabSign"},
    };
    for (const auto &one : cases) {
        TfrmContact window("C", {});
        fill(window);
        type(window, one.control, one.text);
        // One field of a valid form is overwritten, so the message and the tab that comes to the
        // front both belong to that field. "12!3$" has to be answered with the two characters that
        // don't fit, and 65536 is one past the highest port.
        EXPECT_TRUE(complaint(window).contains(one.says)) << one.control << " " << one.text;
        EXPECT_EQ(window.findChild<QTabWidget *>("TbPgCMPY")->currentWidget()->objectName(), one.tab) << one.control;
    }
    // OTHER is in CMPY all the while, so CMPY_C has to leave out partners for this to be 0.
    EXPECT_EQ(countRows("CMPY_C"), 0);
    TfrmContact partner("T", {});
    type(partner, "dbedtSID", "P1"); // needs nothing else
    EXPECT_EQ(complaint(partner), "");
    EXPECT_TRUE(selectRow("CMPY", {{"SID", "P1"}}).toBool("VERMSG"));
}

TEST_F(Profiles, APageThatFailsUndoesTheWholeSaveAndTheNextOneWorks)
{
    TfrmContact window("C", {});
    fill(window);
    Page::fails = true;
    EXPECT_TRUE(complaint(window).contains("no disk"));
    // The page fails after its own insert, so a sum of 0 shows that the rows of the window and
    // that of the page were all undone. The same window, still filled in, must then be able to
    // save.
    EXPECT_EQ(countRows("CMPY") + countRows("CMPY_ROLE") + countRows("CMPY_VEXO"), 0);
    Page::fails = false;
    EXPECT_EQ(complaint(window), "");
    // A read on the connection that saved would find the rows even without a commit, so they are
    // fetched through elsewhere().
    for (const char *table : {"CMPY", "CMPY_ROLE", "CMPY_VEXO"})
        EXPECT_EQ(elsewhere(QStringLiteral("SELECT * FROM %1").arg(table)).size(), 1) << table << ": stored for everybody";
}

TEST_F(Profiles, OneUserAtATimeChangesAProfile)
{
    insertData("CMPY", {{"SID", "ACME"}, {"PROFILETYPE", "T"}, {"LOCK_USR", "U2"}});
    const auto holder = [] { return selectRow("CMPY", {{"SID", "ACME"}}).text("LOCK_USR"); };
    // The login of U2, as another process holds it.
    QDir().mkpath(ServerBasePath + "Temp");
    // flock() belongs to the open file, not to the process, so a lock taken here also stands in
    // the way of a second open() of the file in this same program.
    const int login = open(QFile::encodeName(lockFilePath("U2")).constData(), O_RDWR | O_CREAT, 0600);
    ASSERT_EQ(flock(login, LOCK_EX), 0);
    {
        // The window is read-only in this block. When it goes at the end of it, the lock of U2
        // must stay, as the check below confirms.
        MessageAnswers answers;
        const TfrmContact window("T", "ACME");
        EXPECT_TRUE(answers.messages().value(0).startsWith("U2 has this profile open"));
        EXPECT_TRUE(window.findChild<QLineEdit *>("dbedtName")->isReadOnly());
    }
    EXPECT_EQ(holder(), "U2");
    // Closing the file gives up the flock, while LOCK_USR still says U2. Such a leftover must not
    // keep others out: the next window takes the profile over for U1.
    close(login); // the program of U2 was killed
    {
        TfrmContact window("T", "ACME");
        EXPECT_EQ(holder(), "U1");
        type(window, "dbedtName", "Acme");
        // The answers are used in turn: after No the window stays open and keeps the lock, after
        // Yes it closes, drops the typed name and clears LOCK_USR.
        MessageAnswers answers {mrNo, mrYes};
        window.reject(); // thinks better of it
        EXPECT_EQ(holder(), "U1");
        window.reject();
        EXPECT_EQ(answers.messages().size(), 2);
    }
    EXPECT_EQ(holder(), "");
    EXPECT_EQ(selectRow("CMPY", {{"SID", "ACME"}}).text("NAME"), "");
}

TEST_F(Profiles, TheSigningKeyMustOpen)
{
    insertData(
        "CMPY", {{"SID", "ACME"}, {"PROFILETYPE", "C"}, {"SIGNCA", "D7"}, {"SIGNSN", "0A1B"}, {"SIGNPWD", Encrypt("wrong")}});
    TfrmContact window("C", "ACME");
    // The row says D7, but the window shows the authority as DS, the one that CA_INFO knows; the
    // serial number is unchanged.
    EXPECT_EQ(window.text("cbxCAID") + window.text("cbxSN"), "DS0A1B");
    // Each call collects its own messages, so the second check can't be satisfied by the first.
    // The first click tries the stored pass phrase, the second the typed one, which is the one
    // that Keys accepts.
    const auto verify = [&] {
        const MessageAnswers answers;
        window.findChild<QPushButton *>("btnVerify")->click();
        return answers.messages().join("|");
    };
    EXPECT_TRUE(verify().contains("doesn't open"));
    type(window, "edtSignPwd", "Sesame");
    EXPECT_TRUE(verify().contains("opens the key"));
}

TEST_F(Profiles, OnlyARenewedKeySignsImportsInPlaceOfAnother)
{
    insertData("CMPY", {{"SID", "ACME"}, {"PROFILETYPE", "C"}});
    const struct
    {
        // The serial number stored before, the holder of the new key and the entry selected
        // afterwards. Without a key the new one is taken whoever holds it; 0A1B belongs to Grace
        // Lam, so a key of Bob leaves it in place and another of hers replaces it.
        const char *before, *holder, *then;
    } cases[] {{"", "Bob", "NEW  Bob"}, {"0A1B", "Bob", "0A1B  Grace Lam"}, {"0A1B", "Grace Lam", "NEW  Grace Lam"}};
    for (const auto &[before, holder, then] : cases) {
        updateData("CMPY", {{"SIGNCA", *before ? "DS" : ""}, {"SIGNSN", before}}, {});
        // The key installed in the round before would otherwise still be listed.
        keys.installed = {};
        keys.next = {"D7", "NEW", KeyPurpose::Signing, "ACME", QString("CN=") + holder};
        TfrmContact window("C", "ACME");
        const MessageAnswers answers;
        // The click below opens a modal dialog and comes back when that is closed, so the answer
        // is queued first. The path of the test program serves as a file that surely exists; Keys
        // doesn't read it.
        QTimer::singleShot(0, qApp, [] {
            auto *dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            dialog->findChild<QLineEdit *>("fileNameEdit")->setText(QCoreApplication::applicationFilePath());
            dialog->accept();
        });
        window.findChild<QPushButton *>("btnInstallKey")->click();
        EXPECT_EQ(window.findChild<QComboBox *>("cbxSN")->currentText(), then);
        // The message is due just when the old key stays, so both sides are compared instead of
        // expecting true.
        EXPECT_EQ(
            answers.messages().join("").contains("still signed with the key of Grace Lam"), QString(then).startsWith("0A1B"));
    }
}

TEST_F(Profiles, OnlyAStoredCompanyNeedsTheKeyThatSignsImports)
{
    data.setParameter("AUTOMATION", "AUTOSIGN", "TRUE");
    {
        TfrmContact window("C", {});
        fill(window);
        EXPECT_EQ(complaint(window), ""); // a key can be installed from now on
    }
    // Opens the stored company anew and changes one field. With the option on, even a new
    // telephone number is refused while the key is missing; with it off, a pass phrase without
    // authority and serial number is.
    const auto complaintOf = [](const char *control) {
        TfrmContact window("C", "ACME");
        type(window, control, "23456780");
        return complaint(window);
    };
    EXPECT_TRUE(complaintOf("dbedtTel").contains("the options say"));
    data.setParameter("AUTOMATION", "AUTOSIGN", "FALSE");
    EXPECT_TRUE(complaintOf("edtSignPwd").contains("or empty all three fields"));
}

TEST_F(Profiles, EnterInAFieldSavesNothing)
{
    TfrmContact window("T", {});
    window.show();
    type(window, "dbedtSID", "suncargo");
    QSet<QWidget *> reached;
    // Follows Return from field to field until one comes round again. This also ends the loop if
    // the focus stays put; the checks below then name the fields that weren't reached.
    while (!reached.contains(window.focusWidget())) {
        reached << window.focusWidget();
        QTest::keyClick(window.focusWidget(), Qt::Key_Return);
    }
    EXPECT_TRUE(window.isVisible());
    for (const char *control : {"dbedtSID", "dbedtName", "CmbxCountry", "chkVerMsg"})
        EXPECT_TRUE(reached.contains(window.findChild<QWidget *>(control))) << control;
    EXPECT_EQ(countRows("CMPY"), 0);
    auto *save = window.findChild<QPushButton *>("ToolButtonSaveC");
    save->setFocus();
    QTest::keyClick(save, Qt::Key_Return);
    EXPECT_FALSE(window.isVisible());
    EXPECT_EQ(countRows("CMPY"), 1);
}

TEST_F(Profiles, EnterInTheLastFieldOfOnesOwnProfileGoesOnToTheFirst)
{
    insertData("USR", {{"UID", "BEN"}, {"PWD", "hash"}});
    TfrmOwnUser window("BEN");
    window.show();
    auto *last = window.findChild<QWidget *>("edtVPwd");
    last->setFocus();
    QTest::keyClick(last, Qt::Key_Return);
    EXPECT_EQ(window.focusWidget(), window.findChild<QWidget *>("dbedtName"));
}

TEST_F(Profiles, DeleteLiftsAnExceptionInTheListOfExceptionsOnly)
{
    insertData("CMPY", {{"SID", "ACME"}, {"NAME", "Acme"}, {"PROFILETYPE", "C"}});
    insertData("USR", {{"UID", "BEN"}, {"PWD", "hash"}});
    insertData("USR_RIGHT", {{"UID", "BEN"}, {"SID", "ACME"}, {"SRVC_ID", "VEXO"}});
    TfrmUser window("BEN");
    window.findChild<QTabWidget *>("TbPgCMPY")->setCurrentIndex(1);
    window.show();
    // setFocus() takes effect only in an active window, and the key press depends on the focus.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    auto *companies = window.findChild<QListWidget *>("LstCmpy");
    for (QWidget *list : {window.findChild<QWidget *>("chklstGeneral"), static_cast<QWidget *>(companies)}) {
        // Checked before each key press: in the second round it shows that Delete in the general
        // list left the exception alone. The second press is in the list of exceptions and removes
        // it.
        EXPECT_EQ(companies->count(), 1);
        list->setFocus();
        QTest::keyClick(list, Qt::Key_Delete);
    }
    EXPECT_EQ(companies->count(), 0);
}

TEST_F(Profiles, RightsAreStoredByPlace)
{
    insertData("CMPY", {{"SID", "ACME01"}, {"NAME", "Acme"}, {"PROFILETYPE", "C"}});
    insertData("USR", {{"UID", "BEN"}, {"PWD", "hash"}, {"GEN_ACC_RIGHTS", "1111"}});
    TfrmUser window("BEN");
    window.findChild<QToolButton *>("btnAddCmpy")->click();
    auto *companies = window.findChild<TPopForm *>();
    // ACME01 has to be found despite the blanks, the small letters and the missing end of the ID.
    QTest::keyClicks(companies->findChild<QLineEdit *>("edtCmpyID"), " acme "); // as it may be pasted
    companies->accept();
    // A tick withholds the right: place 2 of "1111" becomes 0. The stored text has five places,
    // and the one that was lacking is filled with 1, hence "10111".
    window.findChild<CheckList *>("chklstGeneral")->item(1)->setCheckState(Qt::Checked);
    auto *service = window.findChild<QTabWidget *>("pgcRights")->widget(0);
    service->findChild<QCheckBox *>()->click();
    auto *rights = service->findChild<CheckList *>();
    EXPECT_EQ(rights->value(), "000");
    // Here too a tick stands for 0: "000" with the first item unticked is "100".
    rights->item(0)->setCheckState(Qt::Unchecked);
    EXPECT_EQ(complaint(window), "");
    const Row ben = selectRow("USR", {{"UID", "BEN"}});
    EXPECT_EQ(ben.text("GEN_ACC_RIGHTS"), "10111");
    EXPECT_EQ(ben.text("PWD"), "hash"); // nobody touched it
    EXPECT_EQ(selectRow("USR_RIGHT", {{"UID", "BEN"}}).text("ACCESSRIGHT"), "100");

    insertData("USR", {{"UID", "EVA"}, {"GEN_ACC_RIGHTS", "1111"}}); // can't log in
    // Withholds or grants the fourth right, managing users, for BEN. While EVA has no password he
    // is the last who could do it, so the tick is refused; once she has one, it is allowed.
    const auto mayManage = [](Qt::CheckState no) {
        TfrmUser window("BEN");
        window.findChild<CheckList *>("chklstGeneral")->item(3)->setCheckState(no);
        return complaint(window);
    };
    EXPECT_TRUE(mayManage(Qt::Checked).contains("Nobody could manage users any more"));
    updateData("USR", {{"PWD", "hash"}}, {{"UID", "EVA"}});
    EXPECT_EQ(mayManage(Qt::Checked), "");
}

TEST_F(Profiles, ALoginPasswordThatIsTakenBackAfterARefusalLeavesTheStoredOne)
{
    insertData("USR", {{"UID", "BEN"}, {"PWD", "hash"}, {"GEN_ACC_RIGHTS", "1111"}});
    TfrmUser window("BEN");
    const auto save = [&](const QString &password, Qt::CheckState mayNotManage) {
        for (const char *control : {"dbedtUPwd", "edtVPwd"})
            type(window, control, password);
        window.findChild<CheckList *>("chklstGeneral")->item(3)->setCheckState(mayNotManage);
        return complaint(window);
    };
    // The refusal comes from the rights, not from the password, so NEW was acceptable and might
    // linger in the window. The later save with both fields empty must keep "hash".
    EXPECT_TRUE(save("NEW", Qt::Checked).contains("Nobody could manage users any more"));
    type(window, "dbedtName", "Ben");
    EXPECT_EQ(save("", Qt::Unchecked), "");
    const Row ben = selectRow("USR", {{"UID", "BEN"}});
    EXPECT_EQ(ben.text("NAME") + ben.text("PWD"), "Benhash");
}

TEST_F(Profiles, WhoMayNotManageUsersSeesTheirOwnProfile)
{
    for (const char *id : {"U1", "BEN"})
        insertData("USR", {{"UID", id}, {"PWD", "hash"}});
    const auto shown = [] {
        QString id;
        // CreateUserForm() is modal, so the ID is read and the window closed from its own event
        // loop. `id` outlives the call and may be captured by reference.
        QTimer::singleShot(0, [&] {
            auto *window = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            id = window->findChild<QLineEdit *>("dbedtUID")->text();
            window->reject();
        });
        CreateUserForm("BEN");
        return id;
    };
    EXPECT_EQ(shown(), "BEN");
    data.withheld = {GeneralRight::Users};
    EXPECT_EQ(shown(), "U1");
}

TEST_F(Profiles, ARightThatWasWithdrawnMeanwhileSavesNothing)
{
    insertData("CMPY", {{"SID", "ACME"}, {"PROFILETYPE", "T"}});
    for (const char *id : {"U1", "BEN"})
        insertData("USR", {{"UID", id}, {"PWD", "hash"}});
    TfrmContact partner("T", "ACME");
    TfrmUser user("BEN");
    // The same type of window for somebody else and for the user who is logged in, U1. Without the
    // right to manage users, the first is refused and the second still saves.
    TfrmOwnUser system("BEN"), own("U1");
    // All windows are open by now, so what counts is the check at the save, not the one at the
    // opening.
    data.withheld = {GeneralRight::Companies, GeneralRight::Partners, GeneralRight::Users};
    for (ProfileWindow *window : std::initializer_list<ProfileWindow *> {&partner, &user, &system, &own}) {
        type(*window, "dbedtName", "New");
        EXPECT_EQ(complaint(*window).contains("You have no right to do this"), window != &own);
    }
    EXPECT_EQ(countRows("CMPY", {{"NAME", "New"}}), 0);
    EXPECT_EQ(selectRows("USR", {{"NAME", "New"}}).values("UID"), QVariantList({"U1"}));
}

TEST_F(Profiles, ANewUserNeedsAnIdAndAPasswordTwice)
{
    TfrmUser window({});
    type(window, "dbedtUID", "ben-1");
    EXPECT_TRUE(complaint(window).contains("\"-\""));
    type(window, "dbedtUID", "ben");
    EXPECT_TRUE(complaint(window).contains("enter a password"));
    // The second field is still empty, so the two differ. Afterwards " Secret " and "SECRET" pass
    // as equal: blanks at the ends and the case of letters don't count, and verifyPassword()
    // accepts "secret".
    type(window, "dbedtUPwd", " Secret ");
    EXPECT_TRUE(complaint(window).contains("differ"));
    type(window, "edtVPwd", "SECRET"); // for the login it is the same
    EXPECT_EQ(complaint(window), "");
    const Row ben = selectRow("USR", {{"UID", "BEN"}});
    EXPECT_TRUE(verifyPassword("secret", ben.text("PWD")));
    EXPECT_EQ(ben.text("GEN_ACC_RIGHTS"), "11111");
    EXPECT_TRUE(complaint(*std::make_unique<TfrmUser>(QString())).contains("user ID"));
}

// All texts of the database, which two users and two companies with one password leave there.
TEST_F(Profiles, EqualPasswordsCannotBeReadOrRecognised)
{
    const QString secret = "SECRET";
    for (const char *id : {"ONE", "TWO"}) {
        TfrmUser user({});
        for (const auto &[control, text] : {std::pair {"dbedtUID", QString(id)}, {"dbedtUPwd", secret}, {"edtVPwd", secret}})
            type(user, control, text);
        EXPECT_EQ(complaint(user), "");
        TfrmContact company("C", {});
        fill(company);
        // Replaces the ID from fill(), which would be the same for both companies.
        type(company, "dbedtSID", id);
        type(company, "edtPOP3Pwd", secret);
        EXPECT_EQ(complaint(company), "");
    }
    QSet<QString> stored;
    for (const char *id : {"ONE", "TWO"})
        stored << selectRow("USR", {{"UID", id}}).text("PWD") << selectRow("CMPY", {{"SID", id}}).text("POP3PWD");
    // Four different texts: equal passwords give different values between two users, between two
    // companies and across the two tables.
    EXPECT_EQ(stored.size(), 4);
    const auto steps = [](const QString &text) { // the same for a text and whatever one number makes of its characters
        QString steps;
        // XOR with one number k cancels out between neighbours, as (a^k)^(b^k) is a^b. "SECRET"
        // gives 16, 06, 11, 17, 11 in hexadecimal, plain or so disguised. The text needs two
        // characters or more: an empty result would be found in everything.
        for (int i = 1; i < text.size(); ++i)
            steps += QChar(text.at(i - 1).unicode() ^ text.at(i).unicode());
        return steps;
    };
    // Goes through all tables of the catalogue, not just the two profiles, so a copy that a save
    // leaves in another table is noticed as well.
    for (const Table *table : Catalogue::instance().tables())
        for (const Row row : selectRows(table->name))
            for (const Column &column : table->columns)
                EXPECT_FALSE(steps(row.text(column.name)).contains(steps(secret))) << qPrintable(table->name + "." + column.name);
}

TEST_F(Profiles, ReportsSayWhenTheyWerePrinted)
{
    QString printed;
    // Takes the place of the preview window and keeps the texts of the report. It refers to a
    // local variable, so it has to be reset before the test ends.
    previewer = [&](const Report &report) { printed = report.texts().join('\n'); };
    for (const char *type : {"C", "T"}) {
        insertData("CMPY", {{"SID", type}, {"NAME", "Acme"}, {"PROFILETYPE", type}});
        *type == 'C' ? CreateCompanyRpt(type) : CreateTradePartnerRpt(type);
        EXPECT_TRUE(printed.contains("Printed: " + QDate::currentDate().toString("yyyy/MM/dd"))) << type;
    }
    previewer = {};
}

TEST_F(Profiles, TheListOfUsersMasksIdentityNumbers)
{
    QStringList printed;
    previewer = [&](const Report &report) { printed = report.texts(); };
    insertData("USR", {{"UID", "BEN"}, {"HKID", "A1234567"}});
    insertData("USR", {{"UID", "EVA"}, {"HKID", "A12"}});
    CreateUserRpt(selectRows("USR"));
    previewer = {};
    const QString text = printed.join('\n');
    EXPECT_TRUE(text.contains("****4567") && text.contains("Users: 2"));
    // "A12" is the whole short number and also the start of A1234567, so this one check covers
    // both: four characters may stay readable, but a number too short for that must not appear in
    // full.
    EXPECT_FALSE(text.contains("A12"));
}
