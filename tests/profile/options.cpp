/*
 * Drives the modal options window as a user would and checks the messages, the system parameters
 * and the server's ini file that come out of a save. A test puts the starting parameters in `data`
 * and hands edit() the choices and keystrokes. edit() copies the parameters to the database, opens
 * the window, runs the work in its event loop, presses OK and returns the first message; stored()
 * then reads the outcome. As the copy is made afresh at each call, a second edit() in one test
 * starts from what the first one left.
 */
#include "commkit/common.h"
#include "commkit/CustDialogs.h"
#include "commkit/modulepage.h"
#include "profile/Options.h"
#include "tests/support/database.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QFile>
#include <QLineEdit>
#include <QTimer>

// The window is modal: each test does its work while it is open.
class Options : public DatabaseTest
{
protected:
    Options()
    {
        data.setParameter("SERVER", "SMTP_HOST", "mail.example");
        data.setParameter("SERVER", "SMTP_PORT", "25");
        data.setParameter("CONNECTION", "LEASE_LINE", "TRUE");
    }
    // Presses OK afterwards, and Cancel when that was refused. Returns what the user was told.
    QString edit(const std::function<void(QDialog &)> &work)
    {
        // A key is "SECTION/IDENT", so "SERVER/SMTP_PORT" is split into SERVER and SMTP_PORT.
        // Deleting first lets a second edit() write the same parameters again without doubling the
        // rows.
        for (const auto &[key, value] : data.parameters.asKeyValueRange()) {
            deleteData("SYSTEM_PARAM", {{"SECTION_ID", key.section('/', 0, 0)}, {"IDENT", key.section('/', 1)}});
            insertData(
                "SYSTEM_PARAM", {{"SECTION_ID", key.section('/', 0, 0)}, {"IDENT", key.section('/', 1)}, {"PARAMS", value}});
        }
        MessageAnswers answers;
        // CreateOptions() returns only when the window has closed, so the work is queued
        // beforehand. The timer of 0 ms fires in the window's own event loop, where it is the
        // active modal widget.
        QTimer::singleShot(0, [&] {
            auto &window = *qobject_cast<QDialog *>(QApplication::activeModalWidget());
            work(window);
            window.accept();
            // A refused OK leaves the window open; without the Cancel, CreateOptions() would not
            // return.
            if (window.isVisible())
                window.reject();
        });
        CreateOptions();
        return answers.messages().value(0);
    }
    static void choose(const QDialog &window, const char *control, const QString &code)
    {
        auto *box = window.findChild<QComboBox *>(control);
        box->setCurrentIndex(box->findData(code));
        // setCurrentIndex() doesn't emit activated(), which Qt keeps for a choice by the user, so
        // it is sent by hand.
        emit box->activated(box->currentIndex());
    }
    static void type(const QDialog &window, const char *control, const QString &text)
    {
        auto *edit = window.findChild<QLineEdit *>(control);
        edit->selectAll();
        edit->insert(text);
    }
    QString stored(const char *key) const { return data.parameters.value(key); }
};

TEST_F(Options, AHalfTypedDateRefusesTheSaveUntilAnotherFieldClosesIt)
{
    data.setParameter("CONNECT_SCHEDULE", "CONNECT_SCHEDULE", "3");
    data.setParameter("CONNECT_SCHEDULE", "CONNECT_AT", "01:05PM");
    // With cycle 2 the date is in use and the message has to quote it; after the change to cycle 1
    // the same text no longer counts.
    for (const char *cycle : {"2", "1"}) {
        const QString told = edit([&](QDialog &window) {
            choose(window, "cmbxCycle", "2");
            type(window, "DTPickerDate", "31/12/2026");
            choose(window, "cmbxCycle", cycle);
        });
        EXPECT_EQ(told.contains("31/12/2026"), *cycle == '2') << qPrintable(told);
    }
}

TEST_F(Options, AreStoredInTheFormThatOtherProgramsRead)
{
    data.setParameter("CONNECT_SCHEDULE", "CONNECT_SCHEDULE", "3");
    data.setParameter("CONNECT_SCHEDULE", "CONNECT_AT", "01:05PM");
    data.setParameter("CONNECT_SCHEDULE", "CONNECT_DAY", "2");
    edit([](QDialog &window) {
        // Times are shown by 24 hours and stored by 12: 01:05PM appears as 13:05, and 00:55 goes
        // back as 12:55AM.
        EXPECT_EQ(window.findChild<QLineEdit *>("edtAt")->text(), "13:05");
        type(window, "edtAt", "00:55");
        choose(window, "cmbxCycle", "3");
        // A click toggles: day 2 was stored and goes off, days 1, 3 and 7 go on, which gives
        // "1,3,7".
        for (const char *day : {"chkDay1", "chkDay2", "chkDay3", "chkDay7"})
            window.findChild<QCheckBox *>(day)->click();
        choose(window, "cmbxConnection", "PROXY");
        type(window, "edtProxy", "10.0.0.255");
    });
    EXPECT_EQ(stored("CONNECT_SCHEDULE/CONNECT_AT"), "12:55AM");
    EXPECT_EQ(stored("CONNECT_SCHEDULE/CONNECT_DAY"), "1,3,7");
    EXPECT_EQ(stored("CONNECTION/LEASE_LINE") + stored("CONNECTION/USE_PROXY") + stored("CONNECTION/PROXY_ADDR"),
        "FALSETRUE10.0.0.255");
    EXPECT_FALSE(data.parameters.contains("SYSTEM/REFRESH_INTERVAL")); // nobody touched it
    EXPECT_TRUE(data.entries.value(0).contains("CONNECT_DAY = 1,3,7"));
}

TEST_F(Options, ALateSaveKeepsWhatAColleagueHasChanged)
{
    data.setParameter("CONNECT_SCHEDULE", "CONNECT_SCHEDULE", "3");
    data.setParameter("CONNECT_SCHEDULE", "CONNECT_AT", "01:05PM");
    data.setParameter("CONNECT_SCHEDULE", "CONNECT_CYCLE", "3");
    data.setParameter("CONNECT_SCHEDULE", "CONNECT_DAY", "1,2");
    edit([this](QDialog &window) {
        // Runs when the window already shows days 1 and 2. The user's change is applied to the
        // current value: "1,2,5" without 1 is "2,5", whereas writing back the window's own days
        // would lose the 5. Port 26 survives likewise, as just the host is typed.
        data.setParameter("CONNECT_SCHEDULE", "CONNECT_DAY", "1,2,5");
        data.setParameter("SERVER", "SMTP_PORT", "26");
        window.findChild<QCheckBox *>("chkDay1")->click();
        type(window, "edtSMTP", "other.example");
    });
    EXPECT_EQ(stored("CONNECT_SCHEDULE/CONNECT_DAY"), "2,5");
    EXPECT_EQ(stored("SERVER/SMTP_HOST") + stored("SERVER/SMTP_PORT"), "other.example26");
}

TEST_F(Options, WhatBreaksARuleIsRefusedWhole)
{
    const struct
    {
        const char *control, *text, *says;
    } cases[] {{"edtSMTPPort", "65536", "above 65535"}, {"edtSMTPPort", "2x", "must be a number"},
        {"dtStartTime", "25:00", "hour and minute"}};
    // A valid host is typed before each fault, so the check at the end of the test shows that no
    // part of a refused form was stored.
    for (const auto &one : cases)
        EXPECT_TRUE(edit([&](QDialog &window) {
            type(window, "edtSMTP", "other.example");
            type(window, one.control, one.text);
        }).contains(one.says))
            << one.text;
    EXPECT_TRUE(edit([&](QDialog &window) {
        choose(window, "cmbxConnection", "PROXY");
        type(window, "edtProxy", "10.0.0.256");
    }).contains("10.0.0.256"));
    EXPECT_TRUE(edit([&](QDialog &window) { choose(window, "cmbxSchedule", "2"); }).contains("minutes"));
    EXPECT_EQ(stored("SERVER/SMTP_HOST"), "mail.example");
}

TEST_F(Options, TheServerFileKeepsWhatElseItHolds)
{
    const QString path = ServerPath + "dbsvr.ini";
    EXPECT_EQ(saveFile(path, "[DB]\nPassword=secret\n"), "");
    edit([](QDialog &window) { type(window, "dtStartTime", "06:00"); });
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QString text = QString::fromUtf8(file.readAll());
    // A time is written as a fraction of a day: 6 of 24 hours is 0.25.
    EXPECT_TRUE(text.contains("Password=secret") && text.contains("STARTTIME=0.25"));
    EXPECT_FALSE(text.contains("SYS_LANG"));
}

TEST_F(Options, SayWhichCompaniesHaveNoKeyWhenImportsAreToBeSigned)
{
    for (const char *id : {"ACME", "BOLT"})
        insertData("CMPY", {{"SID", id}, {"NAME", id}, {"PROFILETYPE", "C"}, {"SIGNCA", "DS"}, {"SIGNSN", "1"}});
    // BOLT now has all three values, ACME lacks the last. endsWith() also rules out that BOLT is
    // listed after it.
    updateData("CMPY", {{"SIGNPWD", "secret"}}, {{"SID", "BOLT"}});
    const QString told = edit([](QDialog &window) { window.findChild<QCheckBox *>("chkAutoSign")->click(); });
    EXPECT_TRUE(told.endsWith("No key is named yet for: ACME")) << qPrintable(told);
}

TEST_F(Options, AreForThoseWhoMayChangeThem)
{
    const QString refusal = edit([this](QDialog &window) {
        type(window, "edtSMTP", "other.example");
        // The right goes while the window is open, so the save has to ask for it again.
        data.withheld = {GeneralRight::Options};
    });
    EXPECT_TRUE(refusal.contains("You have no right to do this"));
    EXPECT_EQ(stored("SERVER/SMTP_HOST"), "mail.example");
    // No timer is queued here, so the error must come before a window opens: nothing would close
    // it.
    EXPECT_THROW(CreateOptions(), Error);
}
