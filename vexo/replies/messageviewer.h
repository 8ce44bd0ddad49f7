// The window of a message that the customs service has sent: what it says, the messages before and after it, and the replies
// to it. A notice and the voucher that releases its cargo share one window.
#pragma once

#include "vexo/window/messagewindow.h"

class MessagePages;

class MessageViewer : public MessageWindow
{
    Q_OBJECT
public:
    MessageViewer(const MessageKey &message, QWidget *parent);

    EditorPage *page() const override { return nullptr; } // nothing here is edited
    void reload() override;
    void showCorrection(const MessageKey &message); // when it takes the place of the one shown

protected:
    MessageKey printed() const override; // what the page in front shows

private:
    void addReplies();
    void addSteps();
    QList<MessageKey> siblings() const; // of the same voyage or manifest, that the user may open
    void step(int by);
    void updateCommands();
    void acknowledge();

    MessagePages *m_pages;
    QList<MessageKey> m_siblings; // when the message was shown
    QAction *m_previous = nullptr, *m_next = nullptr, *m_acknowledge = nullptr;
    bool m_turnsPage = false; // the first click on Acknowledge shows the other page
};
