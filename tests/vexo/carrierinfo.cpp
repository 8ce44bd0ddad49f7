/*
 * Works the window for carrier information through its own controls and then looks at what reached
 * the database, the log and the focus. The fixture stores one company with one agent and opens the
 * window on them. Tests type into the agent's form, add or remove agents with the buttons and save
 * the page, after which stored() reads the row afresh. What is typed stays in the window until
 * save(), and cancel() takes it back.
 */
#include "commkit/CustDialogs.h"
#include "platform/ui/grid.h"
#include "tests/support/database.h"
#include "vexo/validation/validation.h"
#include "vexo/window/findingsmodel.h"
#include "vexo/window/msgopen.h"
#include "vexo/window/page.h"
#include "vexo/window/vexo_log_vmcm.h"

#include <QPushButton>
#include <QTest>
#include <QTreeView>

namespace {

class CarrierInformationTest : public DatabaseTest
{
protected:
    CarrierInformationTest()
    {
        aVexo_common = &common;
        insertData("M_CI", {{"SID", "S"}, {"MSG_FUNC", "9"}, {"STATUS", 3}});
        // The item is 4 rather than 1, so that an agent's number differs from its place in the
        // grid. Agents added later get 5, 6 and so on.
        insertData("M_AGENT",
            {{"SID", "S"}, {"AGENT_ITEM", 4}, {"AGENT_NAME", "A"}, {"PERMANENT_AGENT", false}, {"TXPRT_MODE", "1"},
                {"VESSEL_NAME", "STAR"}, {"START_DATE", QDate(2024, 1, 1).startOfDay()},
                {"END_DATE", QDate(2024, 12, 31).startOfDay()}});
        window.reset(showMessage({"EMCI01", {"S"}}));
        // The unique_ptr owns the window; if closing deleted it as well, it would be deleted
        // twice.
        window->setAttribute(Qt::WA_DeleteOnClose, false);
    }
    ~CarrierInformationTest() override
    {
        // The window goes first, while aVexo_common still points to something.
        window.reset();
        aVexo_common = nullptr;
    }
    RecordPage &page() { return *static_cast<RecordPage *>(window->page()); }
    // The agent has a form of its own, apart from page().form(). It is found through the parent of
    // the group box, so moving that box to another parent breaks this.
    Form &agent() { return *window->findChild<QWidget *>("grpbxAgent")->parentWidget()->findChild<Form *>(); }
    static Row stored(int item) { return selectRow("M_AGENT", {{"SID", "S"}, {"AGENT_ITEM", item}}); }

    TVexo_common common;
    std::unique_ptr<MessageWindow> window;
};

TEST_F(CarrierInformationTest, AnAgentIsPermanentOrAppointedForATime)
{
    EXPECT_FALSE(page().isChanged());
    agent().enter("dbchkbxPermanent", "True");
    EXPECT_TRUE(page().save());
    EXPECT_TRUE(stored(4).toBool("PERMANENT_AGENT"));
    EXPECT_TRUE(stored(4).isNull("START_DATE"));
    EXPECT_TRUE(stored(4).isNull("END_DATE"));
    EXPECT_EQ(stored(4).text("VESSEL_NAME"), "STAR");
    EXPECT_EQ(selectRow("M_CI", {{"SID", "S"}}).toInt("STATUS"), 1); // to be validated again
    agent().enter("dbrdgrpTxprtMode", "4");
    EXPECT_TRUE(page().save());
    EXPECT_TRUE(stored(4).isNull("VESSEL_NAME")); // an aeroplane has none
}

// Backspace empties the ID before the 2 is typed, and the type must survive that moment. It is
// cleared when the ID is still empty on saving, not while typing goes on.
TEST_F(CarrierInformationTest, AnIDThatIsTypedAnewKeepsItsType)
{
    agent().enter("wdbedtAgentID", "1");
    agent().enter("wdbcmbxAgentIDType", "HK");
    QWidget *id = agent().control("wdbedtAgentID");
    id->setFocus();
    QTest::keyClick(id, Qt::Key_End);
    QTest::keyClick(id, Qt::Key_Backspace);
    QTest::keyClicks(id, "2");
    EXPECT_EQ(agent().text("wdbcmbxAgentIDType"), "HK");
    QTest::keyClick(id, Qt::Key_Backspace);
    EXPECT_TRUE(page().save());
    EXPECT_EQ(agent().text("wdbcmbxAgentIDType"), "");
}

TEST_F(CarrierInformationTest, ACommandThatLeavesNoFieldEmptiesWhatIsClosed)
{
    // Keys are used because the focus then stays in the control. The mode is already 4 while the
    // vessel's name is still STAR, hence "4STAR"; click() does not move the focus either, so the
    // command that follows has to empty the name itself.
    const auto makeAeroplane = [this] {
        QWidget *mode = agent().control("dbrdgrpTxprtMode");
        mode->setFocus();
        for (int step = 0; step < 2; ++step)
            QTest::keyClick(mode, Qt::Key_Down);
        EXPECT_EQ(agent().text("dbrdgrpTxprtMode") + agent().text("wdbedtVesselName"), "4STAR");
    };
    makeAeroplane();
    window->findChild<QPushButton *>("btbtnAgentAdd")->click();
    agent().enter("wdbedtAgentName", "B");
    EXPECT_TRUE(page().save());
    EXPECT_TRUE(stored(4).isNull("VESSEL_NAME"));
    EXPECT_TRUE(page().chooseDetail("4"));
    agent().enter("dbrdgrpTxprtMode", "1");
    agent().enter("wdbedtVesselName", "STAR");
    makeAeroplane();
    EXPECT_TRUE(page().chooseDetail("5")); // a finding in a window of its own
    EXPECT_TRUE(page().save());
    EXPECT_TRUE(stored(4).isNull("VESSEL_NAME"));
}

TEST_F(CarrierInformationTest, WhatIsTypedBehindADroppedAgentHitsNoOther)
{
    const MessageAnswers answers;
    const std::function<void()> ways[] {
        [this] { window->findChild<QPushButton *>("btbtnAgentDelete")->click(); }, [this] { page().cancel(); }};
    for (const auto &drop : ways) {
        window->findChild<QPushButton *>("btbtnAgentAdd")->click();
        agent().enter("wdbedtAgentName", "B");
        // If the focus were elsewhere, the letter typed after the drop would prove nothing.
        ASSERT_EQ(window->focusWidget(), agent().control("wdbedtAgentName"));
        drop();
        QTest::keyClicks(window->focusWidget(), "C");
        EXPECT_EQ(agent().text("wdbedtAgentName"), "A");
    }
    EXPECT_FALSE(page().isChanged());
}

TEST_F(CarrierInformationTest, ThereAreAtMostNineAgents)
{
    const MessageAnswers answers;
    auto *add = window->findChild<QPushButton *>("btbtnAgentAdd");
    // Agent A is there already, so the clicks for 2 to 9 bring the number to nine and the one for
    // 10 is refused. "10" then overwrites "9" in the ninth agent, whose item is 4 + 8 = 12.
    for (int number = 2; number <= 10; ++number) {
        add->click();
        agent().enter("wdbedtAgentName", QString::number(number));
    }
    EXPECT_EQ(answers.messages().size(), 1);
    DataSet &agents = *page().form().grid("wdbgrdAgent")->rows();
    agents.setRecNo(3);
    EXPECT_TRUE(page().save());
    EXPECT_EQ(agents.recNo(), 3); // where typing goes on
    EXPECT_EQ(countRows("M_AGENT"), 9);
    EXPECT_EQ(stored(12).text("AGENT_NAME"), "10"); // the refused click left the ninth agent to be typed into
    EXPECT_FALSE(stored(12).isNull("PERMANENT_AGENT"));
}

TEST_F(CarrierInformationTest, MarkedAgentsGoTogether)
{
    auto *add = window->findChild<QPushButton *>("btbtnAgentAdd"), *remove = window->findChild<QPushButton *>("btbtnAgentDelete");
    for (const char *name : {"B", "C"}) {
        add->click();
        agent().enter("wdbedtAgentName", name);
    }
    add->click(); // left empty
    Grid &agents = *page().form().grid("wdbgrdAgent");
    const auto names = [&] {
        QString all;
        for (int row = 0; row < agents.rows()->recordCount(); ++row)
            all += agents.rows()->text("AGENT_NAME", row) + ",";
        return all;
    };
    const auto mark = [&](std::initializer_list<int> rows) {
        agents.clearSelection();
        for (const int row : rows)
            agents.selectionModel()->select(
                agents.model().index(row, 0), QItemSelectionModel::Select | QItemSelectionModel::Rows);
    };
    // Row 3 is the empty agent. It is marked too, yet the question speaks of 2 entries; after No
    // it is still there, as the second comma at the end shows, and after Yes it goes with the
    // others.
    mark({0, 2, 3});
    const MessageAnswers answers {mrNo, mrYes};
    remove->click();
    EXPECT_EQ(names(), "A,B,C,,");
    mark({0, 2, 3});
    remove->click();
    EXPECT_EQ(names(), "B,");
    EXPECT_EQ(answers.messages(), QStringList(2, "Delete the selected entries (2)?"));
    page().cancel();
    EXPECT_EQ(names(), "A,");
}

TEST_F(CarrierInformationTest, TheLogNamesTheCompanyAndWhoActsForIt)
{
    // Yes is for the question about deleting, OK for the message that the save failed.
    const MessageAnswers answers {mrYes, mrOk};
    window->findChild<QPushButton *>("btbtnAgentDelete")->click();
    for (const char *name : {"B", "C"}) {
        window->findChild<QPushButton *>("btbtnAgentAdd")->click();
        agent().enter("wdbedtAgentName", name);
    }
    refuse("UPDATE", "M_CI");
    EXPECT_FALSE(page().save());
    allow("M_CI");
    // The failed save must log its failure alone. The agents are named by the save that succeeds,
    // so what was added and removed has to be remembered until then.
    ASSERT_EQ(data.entries.size(), 1);
    EXPECT_TRUE(data.entries.first().startsWith("OPERATION FAILED Could not save Carrier Information (Company S): "));
    // The beginning checked above is 65 characters long, so more than 70 means that a reason
    // follows it.
    EXPECT_GT(data.entries.takeFirst().size(), 70); // the reason
    EXPECT_TRUE(page().save());
    EXPECT_EQ(data.entries,
        QStringList({"OPERATION SUCCESS Added agents: B, C, to Carrier Information (Company S)",
            "OPERATION SUCCESS Removed agents: A, from Carrier Information (Company S)",
            "OPERATION SUCCESS Saved Carrier Information (Company S)"}));
}

TEST_F(CarrierInformationTest, AFindingLeadsToTheFieldOfItsAgent)
{
    insertData("M_AGENT", {{"SID", "S"}, {"AGENT_ITEM", 5}, {"AGENT_NAME", "B"}});
    // The row was inserted behind the window's back, so it has to be read again before a finding
    // can lead there.
    window->reload();
    // FieldName holds the agent's item and Control the column. The window must choose agent 5
    // first and then turn AGENT_TEL into the control wdbedtAgentTel.
    for (const Finding &finding : validateMessage({"EMCI01", {"S"}}).findings)
        if (finding.position.FieldName == "5" && finding.position.Control == "AGENT_TEL")
            window->showFinding(finding.position);
    EXPECT_EQ(agent().text("wdbedtAgentName"), "B");
    ASSERT_TRUE(window->focusWidget());
    EXPECT_EQ(window->focusWidget()->objectName(), "wdbedtAgentTel");
}

TEST_F(CarrierInformationTest, AMissingTransportModePointsAtAllOfThem)
{
    for (const Finding &finding : validateMessage({"EMCI01", {"S"}}).findings)
        if (finding.position.Control.endsWith("_MODE"))
            window->showFinding(finding.position);
    EXPECT_TRUE(window->findChild<QLabel *>("lblTxprtMode")->font().bold());
}

// The next agent gets the number of the one that is removed.
TEST_F(CarrierInformationTest, TheFindingsOfARemovedAgentLeadToNoOther)
{
    window->validate();
    // Takes the first finding about a telephone number from the log and returns whether the window
    // could go to it. The log still holds what validate() found at the start.
    const auto goTo = [&] {
        const auto *log = static_cast<FindingsModel *>(frmLogvmci->findChild<QTreeView *>()->model());
        for (const Finding &finding : log->findings())
            if (finding.position.Control == "AGENT_TEL")
                return window->showFinding(finding.position);
        return false;
    };
    agent().enter("wdbedtAgentName", "Renamed");
    EXPECT_TRUE(page().save());
    EXPECT_TRUE(goTo());
    MessageAnswers answers {mrYes};
    window->findChild<QPushButton *>("btbtnAgentDelete")->click();
    window->findChild<QPushButton *>("btbtnAgentAdd")->click();
    agent().enter("wdbedtAgentName", "B");
    // B now has the number that A had, so the number alone would lead to the wrong agent. Renaming
    // and saving A above did not break the link, but removing it must, both before and after the
    // save.
    EXPECT_FALSE(goTo());
    EXPECT_TRUE(page().save());
    EXPECT_FALSE(goTo());
    // The first message is the question about deleting; the other two come from the two refused
    // jumps.
    EXPECT_EQ(answers.messages().mid(1), QStringList(2, "What this line leads to is no longer in the message."));
}

}
