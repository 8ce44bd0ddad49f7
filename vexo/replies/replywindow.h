// The editor of a reply in words: on its left stands what it answers, as far as that is there.
#pragma once

#include "vexo/window/messagewindow.h"

class MessagePages;

class ReplyWindow : public FormWindow
{
public:
    using Find = QList<MessageKey> (*)(const MessageKey &reply); // what it answers
    ReplyWindow(const MessageKey &reply, const RecordSpec &page, Find find, QWidget *parent);
    void reload() override;

protected:
    void validated() override;
    MessagePages *m_answered;

private:
    const Find m_find;
    QList<MessageKey> m_shown;
};
