/*
 * Checks the main window: its tree of folders, its lists, its commands, and what it asks of the
 * module. The fixture registers a service that writes each call into asked, with the arguments
 * joined by bars, so that a test can compare whole calls such as UNDELETE_MSG|2. A test usually
 * chooses a folder with show(), which also forgets the calls made until then, triggers a command
 * and looks at asked. What the user may see and do is set in data, by hidden, rights and withheld.
 */
#include "host/mainwindow.h"
#include "commkit/CustDialogs.h"
#include "host/folderview.h"
#include "platform/data/records.h"
#include "platform/data/routines.h"
#include "tests/support/database.h"
#include "vexo/window/msgopen.h"

#include <QAction>
#include <QElapsedTimer>
#include <QLabel>
#include <QMenu>
#include <QScrollBar>
#include <QTableView>
#include <QTest>
#include <QTreeWidget>
#include <QWindow>

// The window with a module that only writes down what it is asked.
class Window : public DatabaseTest
{
protected:
    Window()
    {
        registerService("VEXO", [this](const QVariantList &arguments) {
            QStringList words;
            for (const QVariant &argument : arguments)
                words << argument.toString();
            asked << words.join('|');
        });
        // The tests refer to these messages by number, 1 to 4 from the top. The first two have
        // their own type as folder code and show up in the Trash; the others are in the Outbox,
        // where the last is hidden with its company.
        writeRecords(R"(
MSG_LOG
  SID  ACME
  RID  GOVERNMENT
  MSG_ID  EMCM01
  UXR  6M07CLZI100019
  REF_NO  V001
  MSG_FLDR
    FLDR_CODE  EMCM01
MSG_LOG
  SID  GOVERNMENT
  RID  ACME
  ICR  G1
  MSG_ID  EMQU01
  REF_NO  QY1
  MSG_FLDR
    FLDR_CODE  EMQU01
MSG_LOG
  SID  OTHER
  RID  GOVERNMENT
  MSG_ID  EMMT01
  REF_NO  7
  MSG_FLDR
    FLDR_CODE  OUTBOX
MSG_LOG
  SID  SECRET
  RID  GOVERNMENT
  MSG_ID  EMCI01
  MSG_FLDR
    FLDR_CODE  OUTBOX
)");
        data.hidden = {"SECRET"};
    }
    // The service refers to this object, so it has to go before the object does.
    ~Window() override { registerService("VEXO", {}); }

    // Takes the text shown in the tree. An unknown one changes nothing and isn't reported.
    void show(MainWindow &window, const char *node)
    {
        auto *tree = window.findChild<QTreeWidget *>("treeServices");
        for (QTreeWidgetItemIterator item(tree); *item; ++item)
            if ((*item)->text(0) == node)
                tree->setCurrentItem(*item);
        asked.clear();
    }
    // The names come in the order of this list, not of the menu, and expectations have to follow
    // it.
    QStringList enabled(const MainWindow &window)
    {
        QStringList names;
        for (const char *name : {"OPEN", "PRINT", "SIGN", "DELETE", "UNDELETE", "FIND"})
            if (window.findChild<QAction *>(QString("mntm") + name)->isEnabled())
                names << name;
        return names;
    }
    // A disabled action ignores this, so nothing reaches the module then.
    void trigger(const MainWindow &window, const char *name) { window.findChild<QAction *>(QString("mntm") + name)->trigger(); }

    QStringList asked;
};

TEST_F(Window, AsksTheModuleForTheListOfTheNodeChosen)
{
    insertData("CMPY", {{"SID", "ACME"}, {"PROFILETYPE", "C"}}); // else it is the first thing to enter
    MainWindow window;
    window.start();
    // Only the name of the command is compared here, not its arguments.
    EXPECT_EQ(asked.value(0).section('|', 0, 0), "CREATE_OPEN_FORM");
    EXPECT_EQ(asked.mid(1), QStringList("REFRESH_CLICK|EMCM01"));
    window.setEnabledCommands(Command::Open | Command::Find);
    EXPECT_EQ(enabled(window), QStringList({"OPEN", "FIND"}));

    asked.clear();
    window.locate("EMQU01"); // the module shows it already
    EXPECT_EQ(asked, QStringList());
    trigger(window, "FIND");
    EXPECT_EQ(asked, QStringList("FIND_CLICK"));
}

TEST_F(Window, DisabledCommandsSayWhatTheProgramCannotDoYet)
{
    MainWindow window;
    // The tool tip tells a command that doesn't exist yet from one that is only disabled at the
    // moment, which must not claim so.
    const auto isMissing = [&](const char *name) {
        return window.findChild<QAction *>(QString("mntm") + name)->toolTip().contains("the program can't", Qt::CaseInsensitive);
    };
    for (const char *folder : {"OUTBOX", "TRASH", "IMPORT"}) {
        window.locate(folder);
        EXPECT_FALSE(isMissing("FIND") || isMissing("OPEN")) << folder;
    }
    EXPECT_TRUE(isMissing("NewMT"));
    window.setMenuItem("mntmNewCM", true, false); // where manifests are only handed in as files
    EXPECT_FALSE(isMissing("NewCM"));
}

TEST_F(Window, TheTrashGivesBackAndDeletesForGood)
{
    MainWindow window;
    show(window, "Trash");
    auto *list = window.folders()->list();
    ASSERT_EQ(list->model()->rowCount(), 2);
    EXPECT_EQ(enabled(window), QStringList({"OPEN", "DELETE", "UNDELETE"}));
    window.setEnabledCommands(Command::Sign); // from the module's own list, which isn't shown
    EXPECT_EQ(enabled(window), QStringList({"OPEN", "DELETE", "UNDELETE"}));

    trigger(window, "UNDELETE");
    // The first row is chosen on opening the folder. It is message 2, as the newest is on top.
    EXPECT_EQ(asked, QStringList("UNDELETE_MSG|2"));
    asked.clear();
    list->selectAll();
    // With two rows chosen, opening is no longer offered, but the other two commands are.
    EXPECT_EQ(enabled(window), QStringList({"DELETE", "UNDELETE"}));
    {
        MessageAnswers answers {mrNo};
        trigger(window, "DELETE");
        EXPECT_EQ(asked, QStringList());
    }
    MessageAnswers answers {mrYes};
    trigger(window, "DELETE");
    // One question and one call for both messages. The refusal above had sent nothing.
    EXPECT_EQ(asked, QStringList("DELETE_TRASH_MSG|2|1"));

    data.rights = [](const QString &, Right right) { return right != Right::Delete; };
    list->selectRow(0);
    EXPECT_EQ(enabled(window), QStringList()); // opening takes it out, too
}

TEST_F(Window, ACommandWhoseRightWasWithdrawnSaysSo)
{
    MainWindow window;
    show(window, "Trash");
    // Withdrawn after the menu was set up, so the command is still enabled and has to check the
    // right itself when triggered.
    data.rights = [](const QString &, Right) { return false; };
    const MessageAnswers answers;
    trigger(window, "UNDELETE");
    EXPECT_EQ(asked, QStringList());
    ASSERT_EQ(answers.messages().size(), 1);
    EXPECT_TRUE(answers.messages().first().contains("no right"));
    // The refusal also brings the menu up to date.
    EXPECT_EQ(enabled(window), QStringList());
}

TEST_F(Window, AFolderStaysWhereItIsWhenItIsReadAgain)
{
    // Two hundred more rows, enough for a list that can be scrolled well past its first page.
    for (int i = 100; i < 300; ++i) {
        insertData("MSG_LOG", {{"SID", "ACME"}, {"RID", "GOVERNMENT"}, {"MSG_ID", "EMCM01"}, {"UXR", QString::number(i)}});
        insertData(
            "MSG_FLDR", {{"UR", selectRow("MSG_LOG", {{"UXR", QString::number(i)}}).value("UR")}, {"FLDR_CODE", "EMCM01"}});
    }
    MainWindow window;
    // Small enough for both scroll bars to have a range; otherwise the values set below would be
    // cut down.
    window.resize(700, 500);
    window.show();
    show(window, "Trash");
    auto *list = window.folders()->list();
    list->verticalScrollBar()->setValue(120);
    list->horizontalScrollBar()->setValue(30);
    window.folders()->refresh();
    EXPECT_EQ(list->verticalScrollBar()->value(), 120);
    EXPECT_EQ(list->horizontalScrollBar()->value(), 30);
    // The first row is still the current one though it is out of sight, so restoring it must not
    // scroll back to it.
    EXPECT_EQ(list->currentIndex().row(), 0);
}

TEST_F(Window, ListsFollowOthersUnlessTheUserIsBusy)
{
    data.parameters["SYSTEM/REFRESH_INTERVAL"] = "10";
    MainWindow window;
    show(window, "Cargo Manifest");
    QTRY_VERIFY(asked.contains("FOLLOW_OTHERS"));
    // Waits for five intervals of 10 ms and tells whether the module was asked anything meanwhile.
    const auto asksWhile = [this] {
        asked.clear();
        QTest::qWait(50);
        return !asked.isEmpty();
    };
    {
        // While a transaction is open, lists are not read again.
        const Transaction transaction;
        EXPECT_FALSE(asksWhile());
    }
    QMenu menu;
    menu.popup({});
    EXPECT_FALSE(asksWhile());
    menu.close();

    // The call is noted before it fails, which shows that the window goes on asking. The error
    // itself is not shown.
    registerService("VEXO", [this](const QVariantList &) {
        asked << "";
        throw Error("The server is away.");
    });
    const MessageAnswers answers;
    EXPECT_TRUE(asksWhile());
    EXPECT_EQ(answers.messages(), QStringList()); // who presses F5 hears of it
}

TEST_F(Window, NoRowMovesAwayFromUnderAMouseInUse)
{
    constexpr int interval = 400;
    data.parameters["SYSTEM/REFRESH_INTERVAL"] = QString::number(interval);
    QElapsedTimer time;
    time.start();
    MainWindow window;
    show(window, "Cargo Manifest");
    window.show();
    QTest::mouseMove(window.windowHandle(), {300, 300});
    QTRY_VERIFY(asked.contains("FOLLOW_OTHERS"));
    // Without the mouse, the first time would come after about 400 ms. The movement puts it off,
    // so more than 600 must have passed.
    EXPECT_GT(time.elapsed(), interval * 3 / 2); // the first time was put off

    asked.clear();
    // A click about every 50 ms, for three intervals: each one puts the refresh off again.
    for (time.start(); time.elapsed() < interval * 3; QTest::qWait(50)) // choosing one after the other
        QTest::mouseClick(window.windowHandle(), Qt::LeftButton, Qt::ControlModifier, {300, 300});
    EXPECT_FALSE(asked.contains("FOLLOW_OTHERS"));
}

TEST_F(Window, TheImportQueueTellsWhyAFileFailed)
{
    insertData("IMPORT_Q", {{"FLATFILE", "/in/a.xml"}, {"SRVC_ID", "VEXO"}, {"STATUS", 4}, {"REMARKS", "No carrier."}});
    MainWindow window;
    show(window, "Import Queue");
    EXPECT_EQ(window.folders()->findChild<QLabel *>("lblDetails")->text(), "No carrier.");
    EXPECT_EQ(enabled(window), QStringList("DELETE"));
    const MessageAnswers answers {mrYes};
    trigger(window, "DELETE");
    // The module deletes the entry and is then asked to bring the queue up to date.
    EXPECT_EQ(asked, QStringList({"DEL_IMP_MSG|/in/a.xml", "UPDATE_QUEUE"}));

    // A network drive goes away, and comes back.
    const auto *trouble = window.folders()->findChild<QLabel *>("lblTrouble");
    // Points the import folder to the given path, lets the view look again and tells whether it
    // reports this path as missing.
    const auto troubleIn = [&](const QString &importPath) {
        ImportPath = importPath;
        window.folders()->follow();
        return !trouble->isHidden() && trouble->text().contains(importPath + " doesn't exist");
    };
    EXPECT_TRUE(troubleIn("/gone/"));
    EXPECT_FALSE(troubleIn(folder.path()));
    EXPECT_TRUE(trouble->isHidden());
    EXPECT_TRUE(troubleIn("/gone/"));
    // The trouble concerns the import queue, so another folder must not go on showing it.
    show(window, "Outbox");
    EXPECT_TRUE(trouble->isHidden());
}

TEST_F(Window, TheOutboxOpensMessagesAndRemovesSignatures)
{
    MainWindow window;
    show(window, "Outbox");
    ASSERT_EQ(window.folders()->list()->model()->rowCount(), 1); // not that of a hidden company
    EXPECT_EQ(enabled(window), QStringList({"OPEN", "DELETE"}));
    // The yes is for the deletion. In the Outbox that removes the signature, so the module gets
    // DEL_SIGN and not an order to delete the message.
    MessageAnswers answers {mrYes};
    trigger(window, "OPEN");
    trigger(window, "DELETE");
    EXPECT_EQ(asked,
        QStringList({"DIRECT_OPEN_MSG|3||OTHER|7|GOVERNMENT|EMMT01|0|7|EMMT01", "DEL_SIGN|3"}));
}

TEST_F(Window, ProfilesAreForThoseWhoMayManageThem)
{
    insertData("CMPY", {{"SID", "ACME"}, {"PROFILETYPE", "C"}});
    for (const char *user : {"U1", "U2"})
        insertData("USR", {{"UID", user}});
    const auto rowsOf = [this](MainWindow &window, const char *node) {
        show(window, node);
        return window.folders()->list()->model()->rowCount();
    };
    MainWindow window;
    EXPECT_EQ(rowsOf(window, "Users"), 2);
    EXPECT_EQ(rowsOf(window, "Companies"), 1);
    EXPECT_EQ(enabled(window), QStringList({"OPEN", "PRINT"}));
    auto *create = window.findChild<QAction *>("mntmNEW_COMPANY");
    EXPECT_TRUE(create->isEnabled() && create->shortcut() == QKeySequence::New);

    // A second window is built after the rights are gone, so that its menus start without them.
    data.withheld = {GeneralRight::Companies, GeneralRight::Users};
    MainWindow other;
    EXPECT_EQ(rowsOf(other, "Users"), 1); // their own
    EXPECT_EQ(enabled(other), QStringList({"OPEN", "PRINT"}));
    EXPECT_EQ(rowsOf(other, "Companies"), 1);
    // The companies can still be seen, but nothing can be done with them, and the tool tip gives
    // the reason.
    EXPECT_EQ(enabled(other), QStringList());
    EXPECT_TRUE(other.findChild<QAction *>("mntmOPEN")->toolTip().contains("no right"));
    create = other.findChild<QAction *>("mntmNEW_COMPANY");
    EXPECT_TRUE(!create->isEnabled() && create->toolTip().contains("no right"));
}
