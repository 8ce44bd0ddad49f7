/*
 * Checks what the window of advanced properties does to a message: which status bits move
 * together, what is logged, what is refused, and what becomes of amendment marks and submitted
 * answers. Rows are put into the tables directly, controls are found by name and clicked, and
 * apply() writes the change, which is then read back. A window works from the header row it was
 * given, so a table that changes meanwhile leaves it outdated, and one test relies on that.
 * CreateAdvProp() blocks until its window closes, so the work on it is queued beforehand.
 */
#include "commkit/CustDialogs.h"
#include "tests/vexo/explorer.h"
#include "vexo/entry/vexo_AdvProp.h"

#include <QApplication>
#include <QCheckBox>
#include <QSpinBox>
#include <QTimer>

namespace {

TEST_F(ExplorerTest, AStatusBringsAndTakesOthersAlong)
{
    struct Case
    {
        const char *panel;
        int before, after;
    };
    // Taking away completed (0x02) from 0x0F takes 0x04 and 0x08 along and leaves 0x01. Setting
    // sent on 0x80 clears that bit and sets the four lowest, 0x0F. Released adds 0x400 to 0x203
    // and keeps detained, 0x200, but drops 0x02, which gives 0x601.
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
        // Runs inside the window's event loop. `work` is captured by reference, which holds
        // because CreateAdvProp() below returns after the window has closed.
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
    // The lock with their id makes U2 count as logged in, so the entry in LOCK_USR isn't an
    // abandoned one.
    lockElsewhere("U2");
    window([](TfrmAdvProp &properties) {
        properties.findChild<QCheckBox *>("pnlCompleted")->click();
        auto *version = properties.findChild<QSpinBox *>("wwDBSpinVersion");
        // Depending on the locale, a point or comma can separate thousands; skipping it would turn
        // 3.5 into 35.
        for (const char *typed : {"3.5", "3,5"}) {
            version->selectAll();
            QTest::keyClicks(version, typed);
            QTest::keyClick(version, Qt::Key_Return);
            EXPECT_EQ(version->text(), "3"); // not 35
        }
    });
    const Row log = selectRow("M_LOGST", {});
    // Clicking pnlCompleted took 0x02 from status 3. Both changes go into one entry of the log.
    EXPECT_EQ(log.text("REMARKS"), "Advanced properties: version from 1 to 3; status from 3 to 1");
    EXPECT_EQ(log.text("SEQ_NO") + log.text("MSG_FUNC") + log.text("UID"), "29U1");
    EXPECT_EQ(selectRow("M_CM", {}).text("LOCK_USR"), "U2;"); // nobody's lock is lost by the way

    // One click turns whatever lock there is: the first removes U2's entry, the next sets
    // TOTALLOCK, the third takes that away.
    const auto turnLock = [](TfrmAdvProp &properties) { properties.findChild<QCheckBox *>("chkLockFld")->click(); };
    window(turnLock);
    EXPECT_EQ(selectRow("M_CM", {}).text("LOCK_USR"), "");
    window(turnLock);
    // This clears up after users who are gone, but a lock set by hand belongs to nobody's session
    // and must survive it.
    common.ReleaseAbandonedLocks();
    EXPECT_TRUE(selectRow("M_CM", {}).toBool("TOTALLOCK")); // it lasts
    EXPECT_FALSE(common.TakeTotalLock(message, false));
    window(turnLock);
    EXPECT_FALSE(selectRow("M_CM", {}).toBool("TOTALLOCK"));

    // Keeps the header as it is now, so that the changes below happen behind the window's back.
    TfrmAdvProp late(message, selectRow("M_CM", message.where()), nullptr);
    late.findChild<QCheckBox *>("pnlSigned")->click();
    // One answer for each of the two refusals.
    const MessageAnswers answers({mrOk, mrOk});
    data.rights = [](const QString &, Right) { return false; }; // withdrawn meanwhile
    EXPECT_FALSE(late.apply());
    // Given back first, so that the second refusal can come from the changed status alone.
    data.rights = [](const QString &, Right) { return true; };
    // If apply() wrote the status it had worked out from the old header, this 15 would be lost.
    updateData("M_CM", {{"STATUS", 15}}, message.where());
    EXPECT_FALSE(late.apply());
    EXPECT_EQ(selectRow("M_CM", {}).toInt("STATUS"), 15);
}

TEST_F(ExplorerTest, AResponseThatWasNotSentBringsItsAnswersWhenItIsSignedAgain)
{
    insertData("M_QR", {{"REF_NO", "Q1"}, {"SID", "S1"}, {"RESPONSE_IND", "Q"}, {"STATUS", 15}});
    const MessageKey message {"EMQR01", {"Q1", "S1"}};
    // Two responses were logged, A and then B. Item 1 went out with A and stays submitted; item 2
    // belongs to B, the latest, and is opened again.
    for (const char *interchange : {"A", "B"})
        common.InsertMsgLog("S1", "GOVERNMENT", "EMQR01", "", "Q1", {{"ICR", interchange}});
    insertRows("M_QRDTL", {"REF_NO", "SID", "QUERY_ITEMNO", "SUBMITTED", "ICR"},
        {{"Q1", "S1", 1, true, "A"}, {"Q1", "S1", 2, true, "B"}});
    TfrmAdvProp properties(message, message.header(), nullptr);
    properties.findChild<QCheckBox *>("pnlSigned")->click();
    EXPECT_TRUE(properties.apply());
    EXPECT_EQ(selectRows("M_QRDTL", {{"SUBMITTED", false}}).values("QUERY_ITEMNO"), QVariantList({2}));
}

TEST_F(ExplorerTest, TheLogNamesEmptyContainersByWhatUsersKnow)
{
    // The key is a number that the database assigns. Users never see it, so the log must name SID,
    // UMR and version instead.
    const QVariant id = insertData("DELTA_CM", {{"MSG_ID", "EMMT01"}, {"SID", "S1"}, {"UMR", "A1"}, {"STATUS", 3}});
    const MessageKey message {"EMMT01", {id}};
    TfrmAdvProp properties(message, message.header(), nullptr);
    properties.findChild<QCheckBox *>("pnlSigned")->click();
    EXPECT_TRUE(properties.apply());
    // The name of the lock is made of the type and the key. While another workstation holds it the
    // window doesn't open, and the failed attempt is logged too.
    lockElsewhere("_ADVP_EMMT01_" + id.toString());
    EXPECT_THROW(CreateAdvProp(message, nullptr), Error);
    const QString name = "Empty Container Message: S1, UMR A1 version 1";
    EXPECT_EQ(data.entries.value(0), "OPERATION SUCCESS Change the advanced properties of " + name);
    EXPECT_EQ(data.entries.value(1),
        "OPERATION FAILED Open the advanced properties of " + name
            + " failed: Somebody else is changing the advanced properties of this message.");
}

// Of a new manifest nothing may be marked, and back in an amendment customs hear of its changes again.
TEST_F(ExplorerTest, AnotherVersionMarksAnew)
{
    insertData("M_CM", {{"UMR", "A"}, {"VERSION", 1}, {"STATEMENT", "1"}});
    insertRows("M_MASTER", {"UMR", "MASTER_ID", "MASTER_REF"}, {{"A", 1, "ONE"}, {"A", 2, "TWO"}});
    insertData("M_QRYDTL", {{"UMR", "A"}, {"QUERY_REF_NO", "Q1"}, {"QUERY_ITEMNO", 1}, {"RESPONSE", "Nine"}});
    const MessageKey message {"EMCM01", {"A"}};
    // Applies a version in a fresh window and returns the message function and the marked bills,
    // such as "4:NEW" when bill NEW alone is marked.
    const auto choose = [&](int version) {
        TfrmAdvProp properties(message, message.header(), nullptr);
        properties.findChild<QSpinBox *>("wwDBSpinVersion")->setValue(version);
        EXPECT_TRUE(properties.apply());
        QString marked = message.header().text("MSG_FUNC") + ":";
        for (const Row bill : selectRows("M_MASTER", {{"AMEND", true}}))
            marked += bill.text("MASTER_REF");
        return marked;
    };
    EXPECT_EQ(choose(2), "4:"); // only the user says that customs have it
    EXPECT_EQ(countRows("M_QRYDTL_HISTORY"), 0); // an answer that was begun is still to be given
    updateData("M_MASTER", {{"MASTER_REF", "OTHER"}}, {{"MASTER_ID", 1}});
    // Marks the bills that differ from what customs are taken to have. That was settled with the
    // change to version 2, so only bill 1, renamed since, is marked.
    common.renewAmendments(message.header(), 4);
    EXPECT_EQ(selectRows("M_MASTER", {{"AMEND", true}}).values("MASTER_REF"), QVariantList({"OTHER"}));
    choose(1);
    // From here on customs have OTHER and TWO. Version 1 then clears the mark on NEW, and version
    // 2 finds it again by comparing; OTHER is unchanged and stays unmarked.
    common.recordTransmission(message);
    updateData("M_MASTER", {{"MASTER_REF", "NEW"}, {"AMEND", true}}, {{"MASTER_ID", 2}});
    EXPECT_EQ(choose(1), "9:");
    EXPECT_EQ(choose(2), "4:NEW");
}

TEST_F(ExplorerTest, WhatIsAcknowledgedByHandIsWhatCustomsHave)
{
    insertData("M_CM", {{"UMR", "A"}, {"VERSION", 2}, {"STATEMENT", "1"}, {"STATUS", 15}});
    insertRows("M_MASTER", {"UMR", "MASTER_ID", "MASTER_REF", "AMEND"}, {{"A", 1, "ONE", true}, {"A", 2, "TWO", false}});
    const MessageKey message {"EMCM01", {"A"}};
    TfrmAdvProp properties(message, message.header(), nullptr);
    properties.findChild<QSpinBox *>("wwDBSpinVersion")->setValue(3);
    // Going from version 2 to 3 leaves the mark on bill 1, since customs haven't acknowledged that
    // change.
    EXPECT_TRUE(properties.apply());
    EXPECT_EQ(countRows("M_MASTER", {{"AMEND", true}}), 1);
    // The same window applies a second time, so its own first change must not look like somebody
    // else's.
    properties.findChild<QCheckBox *>("pnlAck")->click();
    EXPECT_TRUE(properties.apply());
    EXPECT_EQ(countRows("M_MASTER", {{"AMEND", true}}), 0);
    updateData("M_MASTER", {{"MASTER_REF", "NEW"}}, {{"MASTER_ID", 2}});
    // Bill 1 isn't marked again: the acknowledgement has made its content the state to compare
    // with.
    common.renewAmendments(message.header(), 4);
    EXPECT_EQ(selectRow("M_MASTER", {{"AMEND", true}}).text("MASTER_REF"), "NEW");
    EXPECT_EQ(countRows("M_MASTER", {{"AMEND", true}}), 1);
}

}
