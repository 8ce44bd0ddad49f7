/*
 * Checks logging in, users' rights and the log against a test database. The fixture puts its own
 * HostData into the host and creates one user, ANNA; a test then logs her in through host.login or
 * the login window, or just sets sLoginID. Two globals carry state from call to call: sLoginID
 * says whose rights are asked for, and loginLock holds the lock of the user logged in. The
 * destructor resets both, so that the next test starts with nobody logged in.
 */
#include "host/datamanager.h"
#include "commkit/common.h"
#include "commkit/CustDialogs.h"
#include "commkit/secrets.h"
#include "host/datafolder.h"
#include "profile/login.h"
#include "tests/support/database.h"

#include <QComboBox>
#include <QDir>
#include <QFile>
#include <QTimer>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

class Users : public DatabaseTest
{
protected:
    Users()
    {
        Host::instance().data = &host;
        // Lower case and outer blanks are on purpose: the tests log in with "SECRET1", "secret1"
        // and " secret1", and find the user as ANNA.
        createUser("anna", " Secret1 ");
    }
    ~Users() override
    {
        loginLock.release();
        sLoginID.clear();
    }
    HostData host;
};

TEST_F(Users, TheFirstUserMayDoEverythingAndHisPasswordIsNowhere)
{
    const Row anna = selectRow("USR", {{"UID", "ANNA"}});
    // Compared without regard to case, since a password kept in upper case would be just as
    // readable.
    EXPECT_FALSE(anna.text("PWD").contains("secret1", Qt::CaseInsensitive));
    sLoginID = "ANNA";
    for (const int right : {1, 2, 3, 4, 5})
        EXPECT_TRUE(host.generalAccessAllowed(GeneralRight(right)));
    // Refused are an empty ID, one with a hyphen, a blank password, and "Anna", which is ANNA
    // again once case is ignored. The count below shows that no refused user left a row.
    for (const auto &[id, password] : {std::pair("", "x"), {"a-b", "x"}, {"BEN", "  "}, {"Anna", "x"}})
        EXPECT_THROW(createUser(id, password), Error) << id;
    EXPECT_EQ(countRows("USR"), 1);
}

TEST_F(Users, OnlyTheRightPasswordLogsIn)
{
    EXPECT_TRUE(host.login("ANNA", "SECRET1", true));
    EXPECT_TRUE(IsGateway);
    EXPECT_TRUE(host.login("anna", "secret1", false));
    EXPECT_FALSE(IsGateway);
    // The failing calls pass true, yet IsGateway is still false at the end: a failed login doesn't
    // touch it.
    EXPECT_FALSE(host.login("ANNA", "SECRET2", true));
    EXPECT_FALSE(host.login("ANNA", "", true));
    EXPECT_FALSE(host.login("BEN", "SECRET1", true));
    EXPECT_FALSE(host.login("", "", true));
    EXPECT_FALSE(IsGateway);
}

TEST_F(Users, TheLoginWindowSaysWhatIsWrong)
{
    TfrmLogin window;
    MessageAnswers answers;
    EXPECT_FALSE(window.logIn(" ", "SECRET1"));
    EXPECT_FALSE(window.logIn("ANNA", "wrong"));
    EXPECT_EQ(sLoginID, "");
    EXPECT_TRUE(window.logIn("anna ", " secret1"));
    // Two messages for three attempts: the successful one says nothing. Its ID and password carry
    // blanks, which are cut off.
    EXPECT_EQ(answers.messages(), QStringList({"Please enter your user ID.", "The user ID or the password is wrong."}));
    EXPECT_EQ(sLoginID, "ANNA");
}

TEST_F(Users, TheDefaultLanguageIsTheOneOfTheProfile)
{
    QDir().mkpath(ServerBasePath + "Lang/pt");
    const auto language = [](const char *chosen) {
        // The lock of the previous login has to go first, or ANNA would be refused as logged in
        // already.
        loginLock.release();
        TfrmLogin window;
        auto *list = window.findChild<QComboBox *>("ComboBox1");
        list->setCurrentIndex(list->findData(chosen));
        EXPECT_TRUE(window.logIn("ANNA", "SECRET1"));
        // Returns the language the login chose and puts the system's back, so that one call can't
        // influence the next.
        return std::exchange(gsUserLang, gsSysLang);
    };
    EXPECT_EQ(language(""), "en");
    host.setUserLanguage("ANNA", "pt");
    EXPECT_EQ(language(""), "pt");
    // A language chosen in the window beats the profile and is stored there: the default that
    // follows gives "en", no longer "pt".
    EXPECT_EQ(language("en"), "en");
    EXPECT_EQ(language(""), "en");
}

TEST_F(Users, AUserWhoIsLoggedInElsewhereIsRefused)
{
    // What another process does: its own descriptor, its own lock.
    QDir().mkpath(ServerBasePath + "Temp");
    // An flock lock belongs to the open file, not to the process, so a second open here conflicts
    // just as another program's would.
    const int other = open(QFile::encodeName(lockFilePath("ANNA")).constData(), O_RDWR | O_CREAT, 0600);
    ASSERT_EQ(flock(other, LOCK_EX), 0);
    TfrmLogin window;
    {
        MessageAnswers answers;
        EXPECT_FALSE(window.logIn("ANNA", "SECRET1"));
        ASSERT_EQ(answers.messages().size(), 1);
        EXPECT_TRUE(answers.messages().first().startsWith("This user is logged in"));
    }
    // Closing the descriptor drops the lock. The file stays, but only the lock counts.
    close(other);
    EXPECT_TRUE(window.logIn("ANNA", "SECRET1"));
}

TEST_F(Users, RightsFollowTheirCharacters)
{
    sLoginID = "ANNA";
    // The characters of ACCESSRIGHT stand for opening, deleting and signing, in this order.
    const auto grant = [](const char *company, const char *rights) {
        insertData("USR_RIGHT", {{"UID", "ANNA"}, {"SID", company}, {"SRVC_ID", "VEXO"}, {"ACCESSRIGHT", rights}});
    };
    grant("ALL", "111");
    grant("READ", "100");
    grant("SHORT", "11");
    grant("NONE", "");
    // Neither another user's row nor one for another service may count for ANNA in VEXO, so FREE
    // is a company without a row, where everything is allowed.
    insertData("USR_RIGHT", {{"UID", "BEN"}, {"SID", "FREE"}, {"SRVC_ID", "VEXO"}, {"ACCESSRIGHT", "000"}});
    insertData("USR_RIGHT", {{"UID", "ANNA"}, {"SID", "FREE"}, {"SRVC_ID", "OTHER"}, {"ACCESSRIGHT", ""}});
    const struct
    {
        const char *company;
        // A missing character refuses: "11" doesn't allow signing, and an empty string allows
        // nothing, unlike a missing row.
        bool open, remove, sign;
    } cases[] {{"FREE", true, true, true}, {"ALL", true, true, true}, {"READ", true, false, false}, {"SHORT", true, true, false},
        {"NONE", false, false, false}};
    for (const auto &one : cases) {
        EXPECT_EQ(host.accessAllowed("VEXO", one.company, Right::OpenOrCreate), one.open) << one.company;
        EXPECT_EQ(host.accessAllowed("VEXO", one.company, Right::Delete), one.remove) << one.company;
        EXPECT_EQ(host.accessAllowed("VEXO", one.company, Right::Sign), one.sign) << one.company;
    }
    EXPECT_EQ(host.hiddenCompanies("VEXO"), QVariantList({"NONE"}));

    // The only 0 is that of Partners.
    updateData("USR", {{"GEN_ACC_RIGHTS", "101"}}, {{"UID", "ANNA"}});
    EXPECT_TRUE(host.generalAccessAllowed(GeneralRight::Companies));
    EXPECT_FALSE(host.generalAccessAllowed(GeneralRight::Partners));
    EXPECT_TRUE(host.generalAccessAllowed(GeneralRight::Users)); // a right that came later
    sLoginID = "NOBODY";
    EXPECT_FALSE(host.generalAccessAllowed(GeneralRight::Companies));
}

TEST_F(Users, AWithdrawnRightCountsWhenTheEventLoopGoesOn)
{
    sLoginID = "ANNA";
    const auto maySign = [&] { return host.accessAllowed("VEXO", "S", Right::Sign); };
    const auto withdraw = [](const char *rights) { updateData("USR_RIGHT", {{"ACCESSRIGHT", rights}}, {}); };
    insertData("USR_RIGHT", {{"UID", "ANNA"}, {"SID", "S"}, {"SRVC_ID", "VEXO"}, {"ACCESSRIGHT", "111"}});
    EXPECT_TRUE(maySign());
    withdraw("110");
    EXPECT_FALSE(maySign()); // as in a command without an event loop
    withdraw("111");
    // Runs once the event loop below has started. Inside one event, a right that was read is kept.
    QTimer::singleShot(0, [&] {
        EXPECT_TRUE(maySign());
        withdraw("110");
        // The right is withdrawn by now, but the answer is still the kept one, and no statement is
        // sent for it.
        const int before = db.statements();
        EXPECT_TRUE(maySign());
        EXPECT_EQ(db.statements(), before);
        // A nested loop is enough to drop what was kept, so a right withdrawn while a dialog is
        // open counts afterwards.
        QEventLoop dialog; // the user thinks
        QTimer::singleShot(10, &dialog, &QEventLoop::quit);
        dialog.exec();
        EXPECT_FALSE(maySign());
        // Ends the outer loop; without it the test would hang.
        qApp->exit();
    });
    qApp->exec();
}

TEST_F(Users, AFailingLogDoesNotUndoWhatWasDone)
{
    sLoginID = "ANNA";
    host.log("Signed", "VEXO", "OPERATION", true);
    // From here on each insert into the log fails, so the second entry fails in the middle of the
    // transaction. The parameter set before it must still be committed.
    refuse("INSERT", "SYS_LOG");
    Transaction t;
    host.setParameter("VEXO", "X", "1");
    host.log("Signed again", "VEXO", "OPERATION", false);
    t.commit();
    EXPECT_EQ(host.parameter("VEXO", "X"), "1");
    EXPECT_EQ(host.parameter("VEXO", "Y"), "");
    const Rows log = selectRows("SYS_LOG");
    ASSERT_EQ(log.size(), 1);
    // The two columns are joined to compare them at once: ANNA and SUCCESS, the result that true
    // stands for.
    EXPECT_EQ(log[0].text("UID") + log[0].text("RESULT"), "ANNASUCCESS");
}
