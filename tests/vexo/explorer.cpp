#include "commkit/CustDialogs.h"
#include "commkit/offered.h"
#include "commkit/sectionlist.h"
#include "host/datamanager.h"
#include "tests/support/database.h"
#include "vexo/entry/messagegrid.h"
#include "vexo/entry/summary.h"
#include "vexo/entry/vexo_AdvProp.h"
#include "vexo/entry/vexo_openform.h"
#include "vexo/entry/vexo_searchform.h"
#include "vexo/message/msgsubject.h"
#include "vexo/message/msgtrash.h"
#include "vexo/window/msgopen.h"
#include "vexo/window/newmessage.h"

#include <QAbstractItemView>
#include <QAction>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QFile>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QScrollBar>
#include <QSignalSpy>
#include <QSpinBox>
#include <QStringDecoder>
#include <QTimer>

namespace {

// The main window, as far as the explorer sees it.
class TestExplorer : public Explorer
{
public:
    Commands commands;
    QString status;
    void setStatusText(int, const QString &text) override { status = text; }
    void setEnabledCommands(Commands enabled, const Reasons &) override { commands = enabled; }
    void setPrintEnabled(bool) override { }
    void setMenuItem(const QString &, bool, bool) override { }
    void locate(const QString &) override { }
    QWidget *pane() const override { return nullptr; }
    QWidget *window() const override { return nullptr; }
};

class ExplorerTest : public DatabaseTest
{
protected:
    TVexo_common common;
    TestExplorer host;
    ExplorerTest()
    {
        aVexo_common = &common;
        Host::instance().explorer = &host;
    }
    ~ExplorerTest() override { aVexo_common = nullptr; }

    static Row manifest() { return selectRow("M_CM", {}); }
    static bool trash(const MessageKey &message)
    {
        Refusals refusals;
        return DelMsgFromMsgFolder({message}, refusals) && refusals.isEmpty();
    }
};

TEST_F(ExplorerTest, NewManifestsTakeTheNextReferences)
{
    insertData("CMPY_C", {{"SID", "BRNO"}, {"BRNO", "12345678-001"}, {"BRANCHNO", "1"}, {"CITY", "Port City"}});
    insertData("CMPY_VEXO", {{"SID", "BRNO"}, {"UMR_SEQ", 1679615}});
    const Fields choices {{"STATEMENT", "1"}, {"TXPRT_MODE", "1"}, {"IO_BOUND", "I"}};
    const auto reference = [](const QString &body) {
        const QString umr = QString::number(QDate::currentDate().year()).right(1) + body;
        return umr + Modulus36(umr);
    };
    EXPECT_EQ(createMessage("EMCM01", "BRNO", choices).text(), reference("M07CLZI1ZZZZ"));
    const MessageKey second = createMessage("EMCM01", "BRNO", choices);
    EXPECT_EQ(second.text(), reference("M07CLZI10001"));
    EXPECT_EQ(selectRow("CMPY_VEXO", {}).toInt("UMR_SEQ"), 2);

    const Row header = selectRow("M_CM", second.where());
    const QHash<QString, QString> expected {{"VERSION", "1"}, {"SEQUENCE", "0"}, {"STATUS", "1"}, {"MSG_FUNC", "9"},
        {"APP_TYPE", "785"}, {"MASTER_SEQ", "1"}, {"CR_ADDR4", "Port City"}, {"IO_BOUND", "I"}, {"DELETED", "False"}};
    for (auto one = expected.begin(); one != expected.end(); ++one)
        EXPECT_EQ(header.text(one.key()), one.value()) << qPrintable(one.key());

    data.rights = [](const QString &, Right) { return false; };
    EXPECT_THROW(createMessage("EMCM01", "BRNO", choices), Error);
    EXPECT_EQ(selectRow("CMPY_VEXO", {}).toInt("UMR_SEQ"), 2);
}

TEST_F(ExplorerTest, OutlinesLeaveOutWhatTheMessageCannotHave)
{
    insertData("CMPY_C", {{"SID", "BRNO"}, {"BRNO", "12345678-001"}, {"BRANCHNO", "1"}});
    for (int section = 1; section <= 9; ++section)
        insertData("TREE_SETUP", {{"L0", section}, {"CAPTION", QString::number(section)}});
    const auto sections = [](const char *table) {
        QString list;
        for (const Row row : selectRows(table))
            list += row.text("L0");
        return list;
    };
    createMessage("EMCM01", "BRNO", {});
    EXPECT_EQ(sections("M_TREE"), "12345679");
    createMessage("EMMT01", "BRNO", {{"TXPRT_MODE", "2"}});
    EXPECT_EQ(sections("DELTA_TREE"), "1267");
}

TEST_F(ExplorerTest, CommandsFollowTheSelection)
{
    struct Case
    {
        const char *type;
        QList<int> statuses;
        const char *users, *commands, *whyNotSign = "";
    };
    for (const Case &one : {
             Case {"EMCM01", {3}, "", "OPEN;PRINT;SIGN;DELETE;FIND;"},
             Case {"EMCM01", {1}, "", "OPEN;PRINT;DELETE;FIND;", "isn't validated"},
             Case {"EMCM01", {15}, "", "PRINT;FIND;", "sent already"},
             Case {"EMQR01", {15}, "", "OPEN;PRINT;DELETE;FIND;"},
             Case {"EMCM01", {3}, "U2;", "OPEN;PRINT;FIND;", "while it is open"},
             Case {"EMCM01", {3, 3}, "", "SIGN;DELETE;FIND;"},
             Case {"EMQU01", {1, 1}, "", "PRINT;DELETE;FIND;", "nothing to sign"},
             Case {"EMCM01", {}, "", ""},
         }) {
        const MessageType &type = messageType(one.type);
        const Table &table = Catalogue::instance().table(type.table);
        QList<QVariantList> values;
        for (const int status : one.statuses) {
            values << QVariantList(table.columns.size());
            values.last()[table.indexOf("STATUS")] = status;
            if (type.outgoing)
                values.last()[table.indexOf("LOCK_USR")] = one.users;
        }
        const Rows rows(table, values);
        QList<Row> selected;
        for (const Row row : rows)
            selected << row;
        Reasons reasons;
        EXPECT_EQ(ExplorerBtnToString(commandsFor(type, selected, reasons)), one.commands) << one.type;
        EXPECT_TRUE(reasons[Command::Sign].contains(one.whyNotSign)) << qPrintable(reasons[Command::Sign]);
    }
}

TEST_F(ExplorerTest, ManifestsTravelAsFilesWhenNothingStandsInTheWay)
{
    const struct
    {
        MessageState state;
        const char *whyNotExport, *whyNotLoad; // nothing: allowed
    } cases[] {
        {{.status = 0x01}, "MSG_INCOMPLETE2", ""}, {{.status = 0x03}, "", ""},
        {{.inUse = true, .status = 0x03}, "MSG_LOCKED2", "MSG_LOCKED3"},
        {{.deleted = true, .status = 0x03}, "MSG_DELETED3", "MSG_DELETED3"},
        {{.status = 0x07}, "", "MSG_LOAD_SIGNED"}, // what was signed must not change
        {{.status = 0xC1}, "", ""}, // acknowledged
    };
    for (const auto &[state, whyNotExport, whyNotLoad] : cases) {
        for (const auto &[act, expected] : {std::pair {Act::Export, whyNotExport}, {Act::Load, whyNotLoad}}) {
            const Refusal *reason = refusal(act, messageType("EMCM01"), state);
            EXPECT_STREQ(reason ? reason->key : "", expected) << state.status;
        }
    }
}

TEST_F(ExplorerTest, RightsAreReadOnceForAClickAndAnewForTheNext)
{
    HostData users;
    Host::instance().data = &users;
    sLoginID = "U1";
    insertData("USR_RIGHT", {{"UID", "U1"}, {"SID", "SID1"}, {"SRVC_ID", "VEXO"}, {"ACCESSRIGHT", "111"}});
    QList<QVariantList> rows;
    for (int i = 0; i < 300; ++i)
        rows << QVariantList {QString::number(i), QString("SID%1").arg(i % 2), 3};
    insertRows("M_CM", {"UMR", "SID", "STATUS"}, rows);
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMCM01");
    const auto click = [&] { // returns what it has asked the database
        const int before = db.statements();
        QTimer::singleShot(0, [&] {
            explorer.SelectAllRecord();
            qApp->exit();
        });
        qApp->exec();
        return db.statements() - before;
    };
    EXPECT_EQ(click(), 1);
    EXPECT_EQ(explorer.selected().size(), 300);
    EXPECT_TRUE(host.commands.testFlag(Command::Delete));
    EXPECT_FALSE(host.commands.testFlag(Command::Open));

    explorer.findChild<MessageGrid *>()->clearSelection();
    updateData("USR_RIGHT", {{"ACCESSRIGHT", "101"}}, {});
    EXPECT_EQ(click(), 1);
    EXPECT_FALSE(host.commands.testFlag(Command::Delete));
    sLoginID.clear();
}

TEST_F(ExplorerTest, TheTrashGivesAMessageBack)
{
    QDir().mkpath(WorkPath);
    QFile file(WorkPath + "signed.edi"), original(folder.filePath("signed.edi")); // this folder is a copy of that
    for (QFile *one : {&file, &original}) {
        ASSERT_TRUE(one->open(QIODevice::WriteOnly));
        one->close();
    }
    const QDateTime now = CurrentDT();
    insertData("M_CM",
        {{"UMR", "A1"}, {"SID", "S1"}, {"MFT_REF_NO", "V7"}, {"STATUS", 7}, {"CR_SIGN_NAME", "X"}, {"DECLARE_DATE", now}});
    const int outbox = common.InsertMsgLog("S1", "GOVERNMENT", "EMCM01", "A1", "V7", {{"FILENAME", original.fileName()}});
    common.InsertMsgFldr(outbox, "OUTBOX");
    const MessageKey message {"EMCM01", {"A1"}};

    // A failure leaves everything as it was.
    refuse("INSERT", "MSG_FLDR");
    {
        const MessageAnswers answers;
        EXPECT_FALSE(trash(message));
        EXPECT_EQ(answers.messages().size(), 1);
    }
    allow("MSG_FLDR");
    EXPECT_EQ(manifest().toInt("STATUS"), 7);
    EXPECT_FALSE(manifest().toBool("DELETED"));
    EXPECT_EQ(manifest().text("CR_SIGN_NAME"), "X");
    EXPECT_TRUE(file.exists());
    EXPECT_EQ(countRows("MSG_LOG"), 1);

    EXPECT_TRUE(trash(message));
    EXPECT_FALSE(file.exists());
    EXPECT_TRUE(original.exists());
    EXPECT_EQ(manifest().toInt("STATUS"), 3);
    EXPECT_TRUE(manifest().toBool("DELETED"));
    EXPECT_EQ(manifest().text("CR_SIGN_NAME"), "");
    EXPECT_TRUE(manifest().isNull("DECLARE_DATE"));
    const Row entry = selectRow("MSG_LOG", {});
    EXPECT_EQ(countRows("MSG_LOG"), 1);
    EXPECT_NE(entry.toInt("UR"), outbox);
    EXPECT_EQ(entry.text("RID"), "GOVERNMENT");
    EXPECT_EQ(entry.text("UXR"), "A1");
    EXPECT_EQ(entry.text("REF_NO"), "V7");
    EXPECT_EQ(selectRow("MSG_FLDR", {}).text("FLDR_CODE"), "EMCM01");
    EXPECT_EQ(selectRow("MSG_FLDR", {}).text("DEL_USERNAME"), "U1");

    const QVariantList open {"DIRECT_OPEN_MSG", entry.value("UR"), "", "S1", "A1", "GOVERNMENT", "EMCM01", 0, "V7", "EMCM01"};
    {
        const MessageAnswers answers {mrNo};
        callService("VEXO", open);
        EXPECT_EQ(answers.messages().size(), 1);
        EXPECT_TRUE(manifest().toBool("DELETED"));
    }
    callService("VEXO", {"UNDELETE_MSG", entry.value("UR")});
    EXPECT_FALSE(manifest().toBool("DELETED"));
    EXPECT_EQ(manifest().toInt("STATUS"), 3);
    EXPECT_EQ(countRows("MSG_LOG") + countRows("MSG_FLDR"), 0);
    EXPECT_TRUE(data.entries.filter("FAILED").size() == 1) << qPrintable(data.entries.join("\n"));
}

TEST_F(ExplorerTest, OneMessageThatStaysDoesNotKeepTheOthers)
{
    insertRows(
        "M_CM", {"UMR", "SID", "STATUS"}, {{"A1", "S1", 3}, {"A2", "S1", 3}, {"A3", "S1", 3}, {"A4", "S1", 3}, {"A5", "S1", 3}});
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMCM01");
    explorer.SelectAllRecord();
    refuse("INSERT", "MSG_FLDR");
    {
        const MessageAnswers answers;
        explorer.deleteSelected();
        EXPECT_EQ(answers.messages().size(), 2); // the question and one failure, not five
        EXPECT_EQ(countRows("M_CM", {{"DELETED", 0}}), 5);
    }
    allow("MSG_FLDR");
    updateData("M_CM", {{"LOCK_USR", "U2;"}}, {{"UMR", "A2"}}); // the list doesn't know yet
    lockElsewhere("U2");
    const MessageAnswers answers;
    explorer.deleteSelected();
    EXPECT_EQ(answers.messages().size(), 2) << qPrintable(answers.messages().join("|"));
    EXPECT_EQ(explorer.selected(), QList<MessageKey>({{"EMCM01", {"A2"}}}));
    EXPECT_EQ(countRows("MSG_FLDR"), 4);
    const qsizetype logged = data.entries.size();
    explorer.deleteSelected(); // nothing happens, and the log doesn't claim otherwise
    EXPECT_EQ(data.entries.size(), logged);
}

// What is done with many messages asks no more often than what is done with a few.
TEST_F(ExplorerTest, AHundredMessagesCostHardlyMoreThanOne)
{
    QList<QVariantList> rows;
    for (int i = 0; i < 100; ++i)
        rows << QVariantList {QString::number(1000 + i), "S1", 7};
    insertRows("M_CM", {"UMR", "SID", "STATUS"}, rows);
    for (const QVariantList &row : std::as_const(rows))
        common.InsertMsgFldr(common.InsertMsgLog("S1", "GOVERNMENT", "EMCM01", row.first().toString(), ""), "OUTBOX");
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMCM01");
    explorer.SelectAllRecord();
    const MessageAnswers answers;
    const int before = db.statements();
    explorer.deleteSelected();
    EXPECT_EQ(countRows("M_CM", {{"DELETED", 1}, {"STATUS", 3}}), 100);
    EXPECT_TRUE(RestoreMsgFromTrashBox(selectRows("MSG_LOG").values("UR")));
    EXPECT_EQ(countRows("M_CM", {{"DELETED", 0}}), 100);
    EXPECT_EQ(countRows("MSG_LOG") + countRows("MSG_FLDR"), 0);
    EXPECT_LT(db.statements() - before, 60);
}

TEST_F(ExplorerTest, ThousandsOfVouchersGoTogether)
{
    QList<QVariantList> vouchers;
    for (int i = 0; i < 1500; ++i)
        vouchers << QVariantList {"R", QString::number(i), "DN" + QString::number(i % 700)}; // far from the others of its notice
    insertRows("M_RV", {"RID", "ICR", "DN_REFNO"}, vouchers);
    insertData("M_DN", {{"RID", "R"}, {"ICR", "1"}, {"DN_REFNO", "dn1"}});
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMRV01");
    explorer.SelectAllRecord();
    const MessageAnswers answers;
    explorer.deleteSelected();
    EXPECT_EQ(answers.messages().size(), 1) << qPrintable(answers.messages().join("|")); // none was deleted already
    EXPECT_EQ(countRows("M_RV", {{"DELETED", 1}}) + countRows("M_DN", {{"DELETED", 1}}), 1501);
    EXPECT_EQ(countRows("MSG_FLDR"), 700);
}

TEST_F(ExplorerTest, WhatIsLeftAfterStopIsToldAndStaysSelected)
{
    insertData("CMPY_C", {{"SID", "S1"}, {"BRNO", "12345678-001"}, {"BRANCHNO", "1"}});
    QList<QVariantList> rows;
    for (int i = 0; i < 60; ++i)
        rows << QVariantList {QString::number(1000 + i), "S1"};
    insertRows("M_CM", {"UMR", "SID"}, rows);
    TfrmOpenVexoMsg explorer;
    explorer.show();
    explorer.showMessages("EMCM01");
    explorer.SelectAllRecord();
    int asked = 0;
    data.rights = [&](const QString &, Right) {
        if (++asked == 61) // each was looked at, and the first are being copied
            QTest::qSleep(400);
        return true;
    };
    QTimer user;
    user.callOnTimeout([&] {
        if (auto *stop = explorer.findChild<QPushButton *>("btnStop"))
            stop->click();
    });
    user.start(0);
    const MessageAnswers answers;
    explorer.duplicateSelected();
    EXPECT_THAT(answers.messages().join("|").toStdString(), testing::HasSubstr("20 of 60"));
    EXPECT_EQ(countRows("M_CM"), 80);
    EXPECT_EQ(explorer.selected().size(), 40);
}

TEST_F(ExplorerTest, AnInterruptedRunKeepsNothingOpen)
{
    insertData("M_CM", {{"UMR", "A1"}, {"LOCK_USR", "U2;U1;"}});
    insertRows("M_TREE", {"UMR", "L0", "CAPTION", "LOCK_USR"}, {{"A1", 1, "General", "U1;"}, {"A1", 2, "Master", "U2;"}});
    lockElsewhere("U2");
    common.ReleaseAbandonedLocks(true);
    EXPECT_EQ(manifest().text("LOCK_USR"), "U2;");
    EXPECT_EQ(countRows("M_TREE", {{"LOCK_USR", "U2;"}}), 1);
    EXPECT_EQ(countRows("M_TREE", {{"LOCK_USR", "U1;"}}), 0);
}

TEST_F(ExplorerTest, AKilledProgramKeepsNobodyWaiting)
{
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"LOCK_USR", "DEAD;U2;U1;"}, {"TOTALLOCK", true}});
    insertRows("M_TREE", {"UMR", "L0", "CAPTION", "LOCK_USR"}, {{"A1", 1, "General", "DEAD;"}, {"A1", 2, "Master", "U1;"}});
    lockElsewhere("U2");
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMCM01");
    EXPECT_EQ(manifest().text("LOCK_USR"), "U2;U1;");
    EXPECT_FALSE(manifest().toBool("TOTALLOCK"));
    EXPECT_EQ(countRows("M_TREE", {{"LOCK_USR", "U1;"}}), 1);
    EXPECT_EQ(countRows("M_TREE", {{"LOCK_USR", "DEAD;"}}), 0);

    updateData("M_CM", {{"LOCK_USR", "DEAD;"}}, {});
    EXPECT_TRUE(common.TakeTotalLock({"EMCM01", {"A1"}}));
    EXPECT_THROW(common.SetLockUsr({"EMCM01", {"A1"}}), Error); // whoever opens it at that moment comes too late
    EXPECT_EQ(manifest().text("LOCK_USR"), "");
}

TEST_F(ExplorerTest, OneWorkstationAtATimeTakesAMessageOut)
{
    const MessageKey message {"EMCM01", {"A1"}};
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"STATUS", 3}});
    ASSERT_TRUE(trash(message));
    const int UR = selectRow("MSG_LOG", {}).toInt("UR");
    // Listed again while its entry is still shown here: deleting that must not take the message along.
    updateData("M_CM", {{"DELETED", false}}, {});
    PhyDel_Msg({UR});
    EXPECT_TRUE(manifest().exists());
    EXPECT_EQ(countRows("MSG_LOG"), 0);
    const MessageAnswers answers;
    EXPECT_FALSE(RestoreMsgFromTrashBox({UR}));
    EXPECT_EQ(answers.messages().size(), 1);

    // What has been sent keeps its signature.
    updateData("M_CM", {{"STATUS", 15}, {"CR_SIGN_NAME", "X"}}, {});
    const int outbox = common.InsertMsgLog("S1", "GOVERNMENT", "EMCM01", "A1", "");
    common.InsertMsgFldr(outbox, "OUTBOX");
    EXPECT_FALSE(Delete_Outbox({outbox}));
    EXPECT_EQ(answers.messages().size(), 2);
    EXPECT_EQ(manifest().text("CR_SIGN_NAME"), "X");
    EXPECT_EQ(countRows("MSG_FLDR"), 1);
}

TEST_F(ExplorerTest, ARightThatIsWithdrawnMeanwhileChangesNoFolder)
{
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"STATUS", 3}});
    insertData("M_CM", {{"UMR", "A2"}, {"SID", "S1"}, {"STATUS", 7}});
    ASSERT_TRUE(trash({"EMCM01", {"A1"}}));
    const QVariant deleted = selectRow("MSG_LOG", {}).value("UR");
    const int outbox = common.InsertMsgLog("S1", "GOVERNMENT", "EMCM01", "A2", "");
    common.InsertMsgFldr(outbox, "OUTBOX");
    data.rights = [](const QString &, Right right) { return right == Right::OpenOrCreate; };
    const MessageAnswers answers;
    EXPECT_FALSE(RestoreMsgFromTrashBox({deleted}));
    EXPECT_FALSE(PhyDel_Msg({deleted}));
    EXPECT_FALSE(Delete_Outbox({outbox}));
    EXPECT_EQ(answers.messages().filter("no longer have the right").size(), 3);
    EXPECT_EQ(countRows("MSG_FLDR"), 2);
    EXPECT_EQ(countRows("M_CM", {{"DELETED", true}}), 1);
}

TEST_F(ExplorerTest, OpeningHeedsTheMessagesState)
{
    const auto add = [](const char *umr, int status, const Fields &fields = {}) {
        insertData("M_CM", Fields {{"UMR", umr}, {"SID", "S1"}, {"TXPRT_MODE", "1"}, {"STATUS", status}} + fields);
        return MessageKey {"EMCM01", {umr}};
    };
    const auto refused = [](const MessageKey &message) {
        const MessageAnswers answers {mrNo};
        EXPECT_EQ(openMessage(message), nullptr);
        return answers.messages().join("|");
    };
    const MessageKey signedOne = add("A1", 7), other = add("A2", 3);
    common.InsertMsgFldr(common.InsertMsgLog("S1", "GOVERNMENT", "EMCM01", "A1", ""), "OUTBOX");
    EXPECT_TRUE(refused(add("A3", 15)).contains("on its way"));
    lockElsewhere("M_CM_TOTAL_A4");
    EXPECT_TRUE(refused(add("A4", 3, {{"TOTALLOCK", true}})).contains("locked"));
    EXPECT_TRUE(refused({"EMCM01", {"GONE"}}).contains("UMR : GONE"));
    EXPECT_TRUE(refused({"EMQR01", {"Q1", "S1"}}).contains(" : Q1)"));
    EXPECT_TRUE(refused(add("A5", 3, {{"DELETED", true}})).contains("deleted"));
    EXPECT_TRUE(refused(signedOne).contains("signature"));
    EXPECT_EQ(selectRow("M_CM", signedOne.where()).toInt("STATUS"), 7);
    data.rights = [](const QString &, Right right) { return right != Right::OpenOrCreate; };
    EXPECT_TRUE(refused(other).contains("no right"));
    data.rights = [](const QString &, Right) { return true; };

    const MessageAnswers answers {mrYes};
    QPointer<QWidget> window = openMessage(signedOne);
    ASSERT_TRUE(window);
    EXPECT_EQ(selectRow("M_CM", signedOne.where()).toInt("STATUS") & 4, 0);
    EXPECT_EQ(countRows("MSG_LOG"), 0);
    EXPECT_EQ(openMessage(other), window.data()); // which still shows the first one
    EXPECT_TRUE(answers.messages().last().contains("working on another"));
    closeMessageWindows();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_FALSE(window);
}

TEST_F(ExplorerTest, ANoticeAndItsVoucherStayTogether)
{
    insertData("M_DN", {{"RID", "R"}, {"ICR", "1"}, {"DN_REFNO", "D1"}});
    insertData("M_RV", {{"RID", "R"}, {"ICR", "1"}, {"DN_REFNO", "D1"}});
    insertData("M_RV", {{"RID", "R"}, {"ICR", "2"}, {"DN_REFNO", "D1"}}); // came with another interchange
    insertData("M_RVEQPT", {{"RID", "R"}, {"SERIAL_NO", ""}, {"DN_REFNO", "D1"}, {"ID", 1}});
    const auto deleted = [] { return countRows("M_DN", {{"DELETED", 1}}) * 10 + countRows("M_RV", {{"DELETED", 1}}); };
    const MessageKey notice {"EMDN01", {"R", "1"}};
    EXPECT_TRUE(trash(notice));
    EXPECT_EQ(deleted(), 12);
    EXPECT_EQ(countRows("MSG_LOG"), 1);
    RestoreMsgFromTrashBox({selectRow("MSG_LOG", {}).value("UR")});
    EXPECT_EQ(deleted(), 0);
    EXPECT_TRUE(trash(notice));
    PhyDel_Msg({selectRow("MSG_LOG", {}).value("UR")});
    EXPECT_EQ(countRows("M_DN"), 0);
    EXPECT_EQ(countRows("M_RV") + countRows("M_RVEQPT"), 0);
    EXPECT_EQ(countRows("MSG_LOG"), 0);
}

TEST_F(ExplorerTest, DeletingForGoodLeavesNothing)
{
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}});
    insertData("M_MASTER", {{"UMR", "A1"}, {"MASTER_ID", 1}});
    common.recordTransmission({"EMCM01", {"A1"}});
    ASSERT_EQ(countRows("M_MASTER_HISTORY"), 1);
    EXPECT_TRUE(trash({"EMCM01", {"A1"}}));
    const int UR = selectRow("MSG_LOG", {}).toInt("UR");
    PhyDel_Msg({UR});
    for (const char *table : {"M_CM", "M_MASTER", "M_CM_HISTORY", "M_MASTER_HISTORY", "MSG_LOG", "MSG_FLDR"})
        EXPECT_EQ(countRows(table), 0) << table;
    const MessageAnswers answers;
    PhyDel_Msg({UR}); // somebody else was faster
    EXPECT_EQ(answers.messages().size(), 1);
    Refusals refusals;
    refusals.allowed(Act::Export, {{"EMCM01", {"A1"}}});
    refusals.tell();
    EXPECT_EQ(answers.messages().last(), "Cargo Manifest (UMR : A1) has been deleted.");
}

TEST_F(ExplorerTest, ColumnsAreKeptForTheUser)
{
    insertData("USR", {{"UID", "U1"}, {"USR_CUST", "[OTHER]\r\nA=1\r\n"}});
    insertData("M_QR", {{"SID", ""}, {"REF_NO", "Q1"}, {"UMR", "A1"}});
    const auto stored = [] { return TSectionList(selectRow("USR", {}).text("USR_CUST")); };
    {
        TfrmOpenVexoMsg explorer;
        explorer.showMessages("EMQR01");
        auto *columns = explorer.findChild<QMenu *>("mntmColumns");
        emit columns->aboutToShow();
        columns->findChild<QAction *>("miUMR")->trigger();
    }
    EXPECT_EQ(stored().ReadString("LANG", "UserLanguage", ""), "en");
    EXPECT_EQ(stored().ReadString("OTHER", "A", ""), "1");
    QStringList lines;
    for (const QString &line : stored().ReadSection("EMQR01"))
        lines << line.section('=', 0, 0) + "," + line.section(',', -3);
    EXPECT_EQ(lines,
        QStringList({"LOCK_USR,3,True,", "RESPONSE_IND,24,True,", "REF_NO,21,True,", "SID,21,True,", "STATUS,12,True,",
            "SHIP_STATUS,20,True,", "CONTACT_PERSON,16,True,", "UMR,18,False,"}));

    const QStringList sections = selectRow("USR", {}).text("USR_CUST").split("\n").filter("[");
    EXPECT_EQ(sections.mid(1, 4).join("").remove('\r'), "[LANG][EMCI01][EMMD01][EMOA01]");

    // A caption that holds a comma doesn't shift what follows it; a width that is no number is forgotten.
    updateData("USR", {{"USR_CUST", "[EMQR01]\r\nREF_NO=Ref, no.,30,True,ASC\r\nSID=Company,x,True,\r\n"}}, {});
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMQR01");
    const auto *grid = explorer.findChild<MessageGrid *>();
    EXPECT_TRUE(grid->isColumnShown("REF_NO"));
    EXPECT_TRUE(grid->isColumnShown("SID"));
    EXPECT_FALSE(grid->isColumnShown("UMR"));
    EXPECT_EQ(grid->horizontalHeader()->sortIndicatorOrder(), Qt::AscendingOrder);
}

TEST_F(ExplorerTest, MessagesStandInSeveralLinesWhereTheUserWantsIt)
{
    const QDate today = QDate::currentDate();
    insertData("USR", {{"UID", "U1"}});
    insertData("M_GQUERY",
        {{"RID", "R"}, {"ICR", "I1"}, {"UMR", "A1"}, {"VERSION", 2}, {"QUERY_REF_NO", "Q1"}, {"DUE_DATE", today},
            {"OFFICER_NAME", "Yip"}, {"TXPRT_MODE", "1"}, {"MFT_REF_NO", "V1"}, {"VESSEL_ID", "9"}});
    const auto choose = [](TfrmOpenVexoMsg &explorer) {
        auto *columns = explorer.findChild<QMenu *>("mntmColumns");
        emit columns->aboutToShow();
        columns->findChild<QAction *>("miInLines")->trigger();
    };
    const auto titleOf = [](TfrmOpenVexoMsg &explorer) {
        return explorer.findChild<MessageGrid *>()->model()->headerData(0, Qt::Horizontal).toString();
    };
    QString columns;
    {
        TfrmOpenVexoMsg explorer;
        explorer.showMessages("EMQU01");
        auto *grid = explorer.findChild<MessageGrid *>();
        grid->setColumnWidth(grid->list().columnOf("UMR"), 333);
        grid->showColumn("RID", false); // the place of the subject
        grid->horizontalHeader()->moveSection(5, 0);
        grid->saveLayouts();
        columns = TSectionList(selectRow("USR", {}).text("USR_CUST")).ReadSection("EMQU01").join('\n');
        choose(explorer);
        for (const int column : {0, 1, 2}) {
            EXPECT_FALSE(grid->isColumnHidden(column)) << column;
            EXPECT_EQ(grid->horizontalHeader()->visualIndex(column), column);
        }
        grid->sortByColumn(0, Qt::AscendingOrder);
        const Cell party = grid->list().cell(grid->list().index(0, 0)), query = grid->list().cell(grid->list().index(0, 1));
        EXPECT_EQ(party.text, "R\nICR: I1");
        EXPECT_EQ(query.text.count('\n'), 3) << qPrintable(query.text);
        for (const char *part : {"Q1", "A1 (Ver. 2)", "V1", "9"})
            EXPECT_TRUE(query.text.contains(part)) << part;
        EXPECT_EQ(query.overdue, today.toString("yyyy/MM/dd"));
        EXPECT_EQ(query.marks, QStringList("overdue"));
        updateData("M_GQUERY", {{"DUE_DATE", {}}, {"VERSION", 0}}, {});
        explorer.refresh();
        const Cell undated = grid->list().cell(grid->list().index(0, 1));
        EXPECT_TRUE(undated.text.contains("A1  Received")) << qPrintable(undated.text);
        EXPECT_EQ(undated.overdue.trimmed(), "Reply due:");
        EXPECT_TRUE(undated.text.contains(undated.overdue));
    }
    EXPECT_EQ(TSectionList(selectRow("USR", {}).text("USR_CUST")).ReadSection("EMQU01").join('\n'), columns);
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMMD01");
    EXPECT_NE(titleOf(explorer), "Recipient");
    explorer.showMessages("EMQU01");
    EXPECT_EQ(titleOf(explorer), "Recipient");
    choose(explorer);
    EXPECT_NE(titleOf(explorer), "Recipient");
    explorer.findChild<MessageGrid *>()->saveLayouts();
    EXPECT_EQ(TSectionList(selectRow("USR", {}).text("USR_CUST")).ReadSection("EMQU01").join('\n'), columns);
}

TEST_F(ExplorerTest, ListsLeaveOutWhatIsElsewhere)
{
    insertRows("DELTA_CM", {"MSG_ID", "SID", "UMR", "DELETED"},
        {{"EMDL01", "S1", "A1", false}, {"EMMT01", "S1", "A2", false}, {"EMDL01", "S2", "A3", false},
            {"EMDL01", "S1", "A4", true}});
    data.hidden = {"S2"};
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMDL01");
    const MessageList &list = explorer.findChild<MessageGrid *>()->list();
    ASSERT_EQ(list.rowCount(), 1);
    EXPECT_EQ(list.message(0).text("UMR"), "A1");
    EXPECT_EQ(host.status, "Messages: 1");
}

TEST_F(ExplorerTest, TheSummaryCountsWhatIsDueOfTheCompaniesThatShow)
{
    const QDate due = QDate::currentDate().addDays(-14);
    int umr = 0;
    const auto manifest = [&](int days, const char *company = "S1", int status = gsPrepared, int version = 1) {
        insertData("M_CM",
            {{"UMR", ++umr}, {"SID", company}, {"SHIP_DATE", due.addDays(days).startOfDay()}, {"MSG_FUNC", "9"},
                {"VERSION", version}, {"STATUS", SetGenStatus(TGenStatus(status), 1)}});
    };
    for (const int days : {-1, -2, 0, 1, 2, 3})
        manifest(days);
    manifest(-1, "S1", gsACK);
    manifest(-1, "S1", gsPrepared, 2);
    manifest(-1, "S2");
    for (const char *company : {"S1", "S2"}) {
        insertData("M_QR", {{"REF_NO", company}, {"SID", company}});
        insertData("M_DN", {{"RID", company}, {"ICR", "1"}});
        insertData("M_RV", {{"RID", company}, {"ICR", "1"}, {"ACKSENT", "Y"}});
    }
    data.hidden = {"S2"};
    SummaryPage page;
    page.refresh();
    for (const auto &[label, count] :
        {std::pair {"lblCMDue1", 2}, {"lblCMDue2", 1}, {"lblCMDue3", 2}, {"lblQRDesc1", 1}, {"lblDRDesc1", 1}}) {
        const QString text = page.findChild<QLabel *>(label)->text();
        EXPECT_TRUE(text.contains(QRegularExpression("\\b" + QString::number(count) + "\\b"))) << qPrintable(text);
    }
}

TEST_F(ExplorerTest, AReloadKeepsWhatWasSelected)
{
    insertRows("M_QR", {"REF_NO", "UMR", "SID"}, {{"Q1", "A"}, {"Q2", "B"}, {"Q3", "C"}, {"Q4", "D"}});
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMQR01"); // by UMR, the last first
    auto *grid = explorer.findChild<MessageGrid *>();
    EXPECT_EQ(explorer.selected(), QList<MessageKey>({{"EMQR01", {"Q4", ""}}}));
    grid->select({MessageKey {"EMQR01", {"Q2", ""}}});
    insertData("M_QR", {{"SID", ""}, {"REF_NO", "Q5"}, {"UMR", "BB"}});
    explorer.refresh();
    EXPECT_EQ(explorer.selected(), QList<MessageKey>({{"EMQR01", {"Q2", ""}}}));
    grid->sortByColumn(grid->list().columnOf("REF_NO"), Qt::AscendingOrder);
    EXPECT_EQ(explorer.selected(), QList<MessageKey>({{"EMQR01", {"Q2", ""}}}));
    auto *sort = explorer.findChild<QMenu *>("mntmSort");
    emit sort->aboutToShow();
    sort->actions().at(2)->trigger(); // the reference again, the other way round
    EXPECT_EQ(grid->list().message(0).text("REF_NO"), "Q5");
    grid->sortByColumn(grid->list().columnOf("REF_NO"), Qt::AscendingOrder);
    // Its successor takes the place of a message that has gone.
    updateData("M_QR", {{"DELETED", true}}, {{"REF_NO", "Q2"}});
    explorer.refresh();
    EXPECT_EQ(explorer.selected(), QList<MessageKey>({{"EMQR01", {"Q3", ""}}}));
    // Where somebody else took it, a key that is pressed now would reach the wrong one.
    updateData("M_QR", {{"DELETED", true}}, {{"REF_NO", "Q3"}});
    explorer.follow();
    EXPECT_EQ(explorer.selected(), QList<MessageKey>());
}

TEST_F(ExplorerTest, WhatOthersDoComesIntoSight)
{
    QList<QVariantList> rows;
    for (int i = 100; i < 200; ++i)
        rows << QVariantList {QString::number(i), "S1"};
    insertRows("M_CM", {"UMR", "SID"}, rows);
    TfrmOpenVexoMsg explorer;
    explorer.resize(600, 300);
    explorer.show();
    explorer.showMessages("EMCM01");
    auto *grid = explorer.findChild<MessageGrid *>();
    QSignalSpy read(grid->model(), &QAbstractItemModel::modelReset);
    explorer.follow();
    EXPECT_EQ(read.size(), 0); // nothing is new
    insertData("M_CM", {{"UMR", "200"}, {"SID", "S1"}});
    explorer.follow();
    EXPECT_EQ(grid->verticalScrollBar()->value(), 0);
    EXPECT_EQ(explorer.selected(), QList<MessageKey>({{"EMCM01", {"199"}}}));

    grid->verticalScrollBar()->setValue(40); // who reads there stays there
    grid->selectRow(45);
    insertData("M_CM", {{"UMR", "201"}, {"SID", "S1"}});
    explorer.follow();
    EXPECT_EQ(grid->verticalScrollBar()->value(), 41);
    explorer.find();
    insertData("M_CM", {{"UMR", "202"}, {"SID", "S1"}});
    const int found = grid->list().rowCount();
    explorer.follow();
    EXPECT_EQ(grid->list().rowCount(), found);
}

TEST_F(ExplorerTest, NamesLeaveOutWhatIsEmpty)
{
    insertData("DELTA_CM", {{"MSG_ID", "EMMT01"}, {"SID", "S1"}, {"CR_BR", "87654321-000"}, {"VERSION", 2}});
    EXPECT_EQ(messageName("EMMT01", selectRow("DELTA_CM", {})), "Empty Container Message: S1, carrier 87654321-000");
    updateData("DELTA_CM",
        {{"UMR", "A1"}, {"TXPRT_MODE", "1"}, {"MFT_REF_NO", "V7"}, {"IO_BOUND", "I"},
            {"SHIP_DATE", QDate(2026, 12, 24).startOfDay()}, {"VESSEL_NAME", "Star"}},
        {});
    EXPECT_EQ(messageName("EMMT01", selectRow("DELTA_CM", {})),
        "Empty Container Message: S1, UMR A1 version 2, carrier 87654321-000, Ocean, voyage V7, Inbound, arriving 2026/12/24, "
        "vessel Star");
    insertData("M_CM", {{"UMR", "A2"}, {"DUPLICATE", true}, {"DUP_UMR", "A1"}});
    EXPECT_EQ(subjectOf("EMCM01", manifest()).subject, "Copy of cargo manifest A1   UMR: A2");
}

TEST_F(ExplorerTest, CellsSayWhatTheMessageIs)
{
    const QDateTime today = QDate::currentDate().startOfDay();
    const QString day = today.toString("yyyy/MM/dd");
    for (const char *lock : {"U2", "U3", "M_CI_TOTAL_S"})
        lockElsewhere(lock);
    insertData("M_CM",
        {{"UMR", "A1"}, {"STATEMENT", "2"}, {"MSG_FUNC", "4"}, {"SHIP_DATE", today}, {"STATUS", 0x300}, {"LOCK_USR", "U2;U3;"},
            {"IMPORT", true}, {"DUP_UMR", "A0"}});
    insertRows("M_GQUERY", {"RID", "ICR", "UMR", "VERSION", "DUE_DATE", "STATUS", "RECEIVEDDT"},
        {{"R", "1", "A1", 2, today, 0, today.addSecs(34200)}, {"R", "2", "A1", 0, today.addDays(1), 0, {}},
            {"R", "3", "A1", 0, today, esReplied, {}}});
    insertData("M_ACK_DR", {{"SID", ""}, {"REF_NO", "D1"}, {"STATUS", 7}});
    insertData("M_CI",
        {{"SID", "S"}, {"OCEAN_MODE", true}, {"AIR_MODE", true}, {"TOTALLOCK", true}, {"LOCK_USR", "U2;"},
            {"STATUS", SetGenStatus(gsSE, 3)}});
    const struct
    {
        const char *type;
        int row;
        const char *column;
        QString text;
        const char *icon, *tip = "";
    } cases[] {
        {"EMCM01", 0, "STATEMENT", "II", ""},
        {"EMCM01", 0, "MSG_FUNC", "Amendment", ""},
        {"EMCM01", 0, "SHIP_DATE", day, ""},
        {"EMCM01", 0, "STATUS", "Detained", "detained"},
        {"EMCM01", 0, "LOCK_USR", "", "in-use-many"},
        {"EMCM01", 0, "IMPORT", "", "duplicate"},
        {"EMCM01", 0, "MODIFIEDDT", "", ""},
        {"EMQU01", 0, "UMR", "A1 v.2", ""},
        {"EMQU01", 0, "DUE_DATE", day, "overdue"},
        {"EMQU01", 0, "RECEIVEDDT", day + " (09:30)", ""},
        {"EMQU01", 1, "UMR", "A1", ""},
        {"EMQU01", 1, "DUE_DATE", today.addDays(1).toString("yyyy/MM/dd"), ""},
        {"EMQU01", 2, "STATUS", "", "replied"},
        {"EMQU01", 2, "DUE_DATE", day, ""},
        {"EMDR01", 0, "ACK_DATE", " (00:00)", ""},
        {"EMDR01", 0, "STATUS", "Signed", "signed"},
        {"EMCI01", 0, "STATUS", "Syntax error", "error", "could not be read"},
        {"EMCI01", 0, "OCEAN_MODE", "Ocean, Air", ""},
        {"EMCI01", 0, "LOCK_USR", "", "locked"},
    };
    MessageList list;
    for (const auto &one : cases) {
        if (list.messageType() != one.type)
            list.open(listType(one.type), {}, Qt::AscendingOrder);
        const Cell cell = list.cell(list.index(one.row, list.columnOf(one.column)));
        EXPECT_EQ(cell.text, one.text) << one.type << " " << one.column;
        EXPECT_EQ(cell.icon, one.icon) << one.type << " " << one.column;
        EXPECT_TRUE(cell.tip.contains(one.tip)) << qPrintable(cell.tip);
    }
    list.open(listType("EMCM01"), {}, Qt::AscendingOrder);
    EXPECT_EQ(list.cell(list.index(0, list.columnOf("UMR"))).marks, QStringList({"queried", "detained"}));
}

TEST_F(ExplorerTest, EveryListNamesItsColumnsAndShowsItsCells)
{
    for (const ListType &list : listTypes()) {
        const Table &table = Catalogue::instance().table(messageType(list.code).table);
        const Rows rows(table, {QVariantList(table.columns.size())});
        for (const ListColumn &column : list.columns) {
            EXPECT_FALSE(columnName(list.code, column.field).isEmpty()) << list.code << " " << column.field;
            const int field = rows.indexOf(column.field);
            if (field >= 0) {
                EXPECT_NO_THROW(column.show(rows.at(0), field)) << list.code << " " << column.field;
            }
        }
        for (const QString &field : QString(list.menu).split(' ', Qt::SkipEmptyParts))
            EXPECT_TRUE(field == "|" || !columnName(list.code, field).isEmpty()) << list.code << " " << qPrintable(field);
    }
}

class SearchTest : public ExplorerTest
{
protected:
    TfrmOpenVexoMsg explorer;

    TdckfrmSearch &panel(const char *type)
    {
        explorer.showMessages(type);
        if (!dckfrmSearch)
            explorer.find();
        return *dckfrmSearch;
    }
    QString found(const char *type, const char *control, const QString &text, const char *column = "UMR")
    {
        TdckfrmSearch &search = panel(type);
        search.setText(search.messageType() == "EMCM01" ? "cmbxCMModUID" : "cmbxGQRespUID", {});
        search.setText(control, text);
        emit search.asked();
        QStringList values;
        for (const Row row : explorer.findChild<MessageGrid *>()->list().messages())
            values << row.text(column);
        search.reset();
        return values.join(' ');
    }
};

TEST_F(SearchTest, ManifestsAreFoundByTheStateThatTheUserSees)
{
    insertRows("M_CM", {"UMR", "STATUS"}, {{"A", 3}, {"B", 259}, {"C", 256}, {"D", 193}});
    EXPECT_EQ(found("EMCM01", "cmbxCMStatus", "3"), "B A");
    EXPECT_EQ(found("EMCM01", "cmbxCMStatus", "256"), "C");
    EXPECT_EQ(found("EMCM01", "cmbxCMStatus", "192"), "D");
    EXPECT_EQ(found("EMCM01", "cmbxCMStatus", "512"), "");

    dckfrmSearch->setText("cmbxCMModUID", {});
    dckfrmSearch->setText("cmbxCMStatus", "3");
    emit dckfrmSearch->asked();
    updateData("M_CM", {{"STATUS", 7}}, {{"UMR", "A"}});
    explorer.refresh();
    EXPECT_EQ(host.status, "Messages: 1");
    emit dckfrmSearch->closeAsked();
    EXPECT_EQ(host.status, "Messages: 4");
}

TEST_F(SearchTest, ManifestsAreFoundByWhatLiesBelowThem)
{
    insertRows("M_CM", {"UMR"}, {{"A"}, {"B"}, {"C"}});
    insertRows("M_MASTER", {"UMR", "MASTER_ID", "MASTER_REF"}, {{"A", 1, "BL1"}, {"B", 1, "BL2"}});
    insertRows("M_CNSGNT", {"UMR", "MASTER_ID", "CON_ID", "HSE_REF4", "TXSHIPMENT"},
        {{"A", 1, 1, "H1", true}, {"B", 1, 1, "H2", false}});
    insertRows("M_CARGO", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID"}, {{"A", 1, 1, 1}, {"B", 1, 1, 1}});
    insertRows("M_DC", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "DC_ID", "PERMIT_NO"}, {{"B", 1, 1, 1, 1, "P_1"}});
    insertRows("M_CNTNR", {"UMR", "CNTNR_NO"}, {{"A", "ABCU1"}, {"A", "ABCU2"}});
    EXPECT_EQ(found("EMCM01", "edtMasterRef", "bl*"), "B A");
    EXPECT_EQ(found("EMCM01", "edtHseRef", "h1"), "A");
    EXPECT_EQ(found("EMCM01", "cmbxTranshipment", "False"), "B");
    EXPECT_EQ(found("EMCM01", "edtPermitNo", "*_*"), "B");
    EXPECT_EQ(found("EMCM01", "edtPermitNo", "*"), "C B A"); // brings in the permits, no condition
    EXPECT_EQ(found("EMCM01", "edtCntnrNo", "*U*"), "A A");
    explorer.SelectAllRecord();
    EXPECT_EQ(explorer.selected().size(), 1); // found twice, one message
    auto *grid = explorer.findChild<MessageGrid *>();
    grid->selectRow(1);
    updateData("M_CM", {{"STATUS", 3}}, {{"UMR", "A"}});
    explorer.refresh();
    EXPECT_EQ(grid->selectionModel()->selectedRows().size(), 1);
    EXPECT_EQ(grid->currentIndex().row(), 1);
    emit dckfrmSearch->closeAsked();
    EXPECT_EQ(explorer.selected(), (QList<MessageKey> {{"EMCM01", {"A"}}})); // still, among all
}

TEST_F(SearchTest, QueriesAreFoundWithoutTheirReminders)
{
    insertRows("M_GQUERY", {"RID", "ICR", "QUERY_REF_NO", "STATUS"},
        {{"R", "1", "QRY0A", 4096}, {"R", "2", "QRY1A", 4097}, {"R", "3", "QR", 4352}});
    EXPECT_EQ(found("EMQU01", "cmbxQUReminder", "1", "QUERY_REF_NO"), "QRY0A");
    EXPECT_EQ(found("EMQU01", "cmbxQUReminder", "", "QUERY_REF_NO"), "QR QRY0A QRY1A");
    EXPECT_EQ(found("EMQU01", "cmbxQUStatus", "4096", "QUERY_REF_NO"), "QRY0A QRY1A");
    EXPECT_EQ(found("EMQU01", "cmbxQUStatus", "0", "QUERY_REF_NO"), "QR");
}

TEST_F(SearchTest, EveryCriterionMakesAQuery)
{
    for (const MessageType &type : messageTypes())
        for (const auto place : {MessageSearchBox::Lists, MessageSearchBox::Archive}) {
            MessageSearchBox box(type.tag, place);
            for (const auto *edit : box.findChildren<QLineEdit *>())
                if (!edit->objectName().startsWith("qt_"))
                    box.setText(edit->objectName(), edit->placeholderText().isEmpty() ? "*A" : "2026/12/24");
            for (auto *list : box.findChildren<QComboBox *>())
                list->setCurrentIndex(list->count() - 1);
            for (const auto *label : box.findChildren<QLabel *>())
                EXPECT_FALSE(label->text().isEmpty()) << type.code;
            EXPECT_NO_THROW(findMessages(type, box.wanted(), listType(type.code).order, 10)) << type.code;
        }
}

TEST_F(SearchTest, ASearchShowsItsColumnsWithoutKeepingThem)
{
    insertRows("M_CM", {"UMR", "VESSEL_ID"}, {{"A", "V1"}});
    auto *grid = explorer.findChild<MessageGrid *>();
    panel("EMCM01").setText("cmbxCMModUID", {});
    dckfrmSearch->setText("edtCMVesselID", "V1");
    emit dckfrmSearch->asked();
    EXPECT_TRUE(grid->isColumnShown("VESSEL_ID"));
    grid->setInLines("EMCM01", true);
    explorer.refresh();
    EXPECT_EQ(grid->list().cell(grid->list().index(0, 1)).text.section('\n', 1, 1), "Vessel ID: V1");
    grid->setInLines("EMCM01", false);
    explorer.refresh();
    grid->horizontalHeader()->resizeSection(grid->list().columnOf("UMR"), 300); // the layout is kept now
    emit dckfrmSearch->closeAsked();
    EXPECT_FALSE(grid->isColumnShown("VESSEL_ID"));
}

TEST_F(SearchTest, EscapeClosesWhatWasOpenedLast)
{
    explorer.show();
    auto *states = panel("EMCM01").findChild<QComboBox *>("cmbxCMStatus");
    states->showPopup();
    QTest::keyClick(states->view(), Qt::Key_Escape);
    EXPECT_FALSE(states->view()->isVisible());
    ASSERT_TRUE(dckfrmSearch);
    QTest::keyClick(states, Qt::Key_Escape);
    EXPECT_FALSE(dckfrmSearch);
}

TEST_F(SearchTest, AListIsSavedAsItIsShown)
{
    insertRows("M_CM", {"UMR", "STATEMENT", "IMPORT", "LOCK_USR", "VESSEL_NAME"}, {{"A", "2", true, "U2;", "Star; \"North\""}});
    data.parameters["EXPORT_OPTION/CSV_DELIMITER"] = "59";
    explorer.showMessages("EMCM01");
    auto &grid = *explorer.findChild<MessageGrid *>();
    const QString path = folder.filePath("list.csv");
    ExportSearchResult(grid, path);
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray bytes = file.readAll();
    EXPECT_TRUE(bytes.startsWith("\xff\xfe"));
    const QStringList lines = QString(QStringDecoder(QStringDecoder::Utf16LE)(bytes)).split("\r\n");
    EXPECT_TRUE(lines.at(0).startsWith("Function;Statement;UMR;")) << qPrintable(lines.at(0));
    EXPECT_TRUE(lines.at(1).startsWith(";II;A;")) << qPrintable(lines.at(1));
    EXPECT_TRUE(lines.at(1).contains("\"Star; \"\"North\"\"\""));
    EXPECT_THROW(ExportSearchResult(grid, folder.filePath("none/list.csv")), Error);
}

TEST_F(SearchTest, AListIsSavedWhole)
{
    constexpr int more = 10001; // than a list shows at first
    QList<QVariantList> rows;
    for (int n = 0; n < more; ++n)
        rows << QVariantList {n};
    insertRows("M_CM", {"UMR"}, rows);
    ExportPath = folder.path() + "/";
    explorer.showMessages("EMCM01");
    auto *grid = explorer.findChild<MessageGrid *>();
    grid->setInLines("EMCM01", true); // which would break the file
    panel("EMCM01").setText("cmbxCMModUID", {});
    emit dckfrmSearch->asked();
    const MessageAnswers answers;
    QTimer::singleShot(0, qApp, [] {
        auto *dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
        dialog->findChild<QLineEdit *>("fileNameEdit")->setText("whole.csv");
        dialog->accept();
    });
    emit dckfrmSearch->exportAsked();
    QFile file(folder.filePath("whole.csv"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(QString(QStringDecoder(QStringDecoder::Utf16LE)(file.readAll())).count("\r\n"), 1 + more);
    EXPECT_EQ(grid->model()->columnCount(), 3); // the list itself stays so
    EXPECT_EQ(grid->list().rowCount(), more - 1);
    emit dckfrmSearch->closeAsked();
    emit explorer.findChild<QLabel *>("lblMore")->linkActivated({});
    insertData("M_CM", {{"UMR", more}});
    explorer.follow();
    EXPECT_EQ(grid->list().rowCount(), more + 1);
    ExportPath.clear();
}

TEST_F(SearchTest, AListGetsAFreeNameAndItsEnding)
{
    ExportPath = folder.filePath("out/");
    QDir().mkpath(ExportPath);
    const QString today = "CM" + QDate::currentDate().toString("yyyyMMdd");
    for (int n = 1; n <= 9; ++n)
        saveFile(ExportPath + today + "0" + QString::number(n) + ".csv", "before");
    explorer.showMessages("EMCM01");
    const MessageAnswers answers;
    for (const bool lost : {true, false}) {
        QString proposed;
        QTimer::singleShot(0, qApp, [&] {
            auto *dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            auto *name = dialog->findChild<QLineEdit *>("fileNameEdit");
            proposed = name->text();
            name->setText("report.txt");
            dialog->accept();
            if (lost)
                QDir(ExportPath).removeRecursively();
        });
        exportList(*explorer.findChild<MessageGrid *>(), &explorer);
        EXPECT_EQ(proposed, today + (lost ? "0A.csv" : "01.csv"));
        const QString file = ExportPath + "report.txt.csv";
        EXPECT_TRUE(answers.messages().last().startsWith("The list was " + QString(lost ? "not " : "") + "saved as " + file));
        EXPECT_EQ(QFile::exists(file), !lost);
    }
    ExportPath.clear();
}

TEST_F(ExplorerTest, AMessageIsMarkedAsReplied)
{
    insertData("M_MD", {{"RID", "R"}, {"ICR", "1"}, {"DEMAND_NO", "D1"}, {"STATUS", 0x102}});
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMMD01");
    data.rights = [](const QString &, Right) { return false; };
    EXPECT_THROW(explorer.markReplied(true), Error);
    data.rights = [](const QString &, Right) { return true; };
    explorer.markReplied(true);
    EXPECT_EQ(selectRow("M_MD", {}).toInt("STATUS"), 0x1102);
    explorer.markReplied(false);
    EXPECT_EQ(selectRow("M_MD", {}).toInt("STATUS"), 0x103);
}

TEST_F(ExplorerTest, AStatusBringsAndTakesOthersAlong)
{
    struct Case
    {
        const char *panel;
        int before, after;
    };
    for (const Case &one : {Case {"pnlCompleted", 0x0F, 0x01}, {"pnlCompleted", 0x01, 0x03}, {"pnlSE", 0xCF, 0x43},
             {"pnlSent", 0x80, 0x0F}, {"pnlDetained", 0x400, 0x200}, {"pnlReleased", 0x203, 0x601}, {"pnlSigned", 0x103, 0x07}})
        for (const StatusClick &click : statusClicks)
            if (click.panel == QLatin1String(one.panel)) {
                EXPECT_EQ(clicked(click, one.before), one.after) << one.panel << " " << one.before;
            }
}

TEST_F(ExplorerTest, AdvancedPropertiesLogWhatTheyChange)
{
    insertData("M_CM", {{"UMR", "A"}, {"STATUS", 3}, {"SEQUENCE", 2}, {"VERSION", 1}, {"MSG_FUNC", "4"}, {"LOCK_USR", "U2;"}});
    const MessageKey message {"EMCM01", {"A"}};
    const auto window = [&](const std::function<void(TfrmAdvProp &)> &work) {
        QTimer::singleShot(0, qApp, [&] {
            auto *properties = dynamic_cast<TfrmAdvProp *>(QApplication::activeModalWidget());
            ASSERT_TRUE(properties);
            work(*properties);
            EXPECT_TRUE(properties->apply());
            properties->reject();
        });
        const MessageAnswers answers {mrYes}; // it is locked
        CreateAdvProp(message, nullptr);
    };
    lockElsewhere("U2");
    window([](TfrmAdvProp &properties) {
        properties.findChild<QCheckBox *>("pnlCompleted")->click();
        auto *version = properties.findChild<QSpinBox *>("wwDBSpinVersion");
        version->selectAll();
        QTest::keyClicks(version, "3.5"); // 3, not 35
    });
    const Row log = selectRow("M_LOGST", {});
    EXPECT_EQ(log.text("REMARKS"), "Advanced properties: version from 1 to 3; status from 3 to 1");
    EXPECT_EQ(log.text("SEQ_NO") + log.text("MSG_FUNC") + log.text("UID"), "29U1");
    EXPECT_EQ(selectRow("M_CM", {}).text("LOCK_USR"), "U2;"); // nobody's lock is lost by the way

    const auto turnLock = [](TfrmAdvProp &properties) { properties.findChild<QCheckBox *>("chkLockFld")->click(); };
    window(turnLock);
    EXPECT_EQ(selectRow("M_CM", {}).text("LOCK_USR"), "");
    window(turnLock);
    common.ReleaseAbandonedLocks();
    EXPECT_TRUE(selectRow("M_CM", {}).toBool("TOTALLOCK")); // it lasts
    EXPECT_FALSE(common.TakeTotalLock(message, false));
    window(turnLock);
    EXPECT_FALSE(selectRow("M_CM", {}).toBool("TOTALLOCK"));

    TfrmAdvProp late(message, selectRow("M_CM", message.where()), nullptr);
    updateData("M_CM", {{"STATUS", 15}}, message.where());
    const MessageAnswers answers({mrOk});
    EXPECT_FALSE(late.apply());
    EXPECT_EQ(selectRow("M_CM", {}).toInt("STATUS"), 15);
}

}
