// The editor of a reply in words: on its left stands what it answers.
#pragma once

#include "vexo/window/messagewindow.h"

class MessagePages;

class ReplyWindow : public FormWindow
{
public:
    ReplyWindow(const MessageKey &reply, const RecordSpec &page, const QList<MessageKey> &answered, QWidget *parent);
    void reload() override;

protected:
    MessagePages *m_answered; // without a page when the message is gone
};
