// Opens messages in the editors and viewers of their types.
#pragma once

#include "vexo_comm/vexo_common.h"

class QWidget;

// The one window that shows messages of a type.
struct MessageWindow
{
    const char *type;
    QWidget *(*window)(); // none while it isn't open
    MessageKey (*shown)(); // the message in it
    void (*open)(const MessageKey &message, bool isNew); // loads the message and shows the window
};
bool canOpen(const QString &messageType); // is there a window for it?

// Brings the type's window forward when there is one, and says so when it shows another message than the one wanted.
bool IsMsgAlreadyOpen(const QString &messageType, const MessageKey &wanted = {});

// Opens the message unless its state, a missing right or the user forbids it; he is told why. The window, or none.
QWidget *openMessage(const MessageKey &message);
QWidget *openNewMessage(const MessageKey &message);
void closeMessageWindows();
