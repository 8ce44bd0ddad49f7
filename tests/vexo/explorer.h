// What tests of the message lists begin with: an explorer without a main window around it.
#pragma once

#include "tests/support/database.h"
#include "vexo/message/msgtrash.h"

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
