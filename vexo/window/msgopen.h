// Opens messages in the windows of their types. A window registers itself in its own file:
//
//     const WindowType window("EMDL01", texts, page); // a FormWindow with this page
//     const WindowType window("EMMT01", [](const MessageKey &message, QWidget *parent) { return new ...; });
#pragma once

#include "vexo/window/messagewindow.h"

struct WindowType
{
    using Make = std::function<MessageWindow *(const MessageKey &message, QWidget *parent)>;
    WindowType(const char *type, Make make);
    WindowType(const char *type, const Texts &texts, const RecordSpec &page);
};
MessageWindow *openWindow(const QString &messageType); // the one that shows a message of this type; null while none does
MessageWindow *openWindow(const MessageKey &message); // or shows just this one

// Brings the type's window forward when there is one, and says so when it shows another message than the one wanted.
bool IsMsgAlreadyOpen(const QString &messageType, const MessageKey &wanted = {});

// Opens the message unless its state, a missing right or the user forbids it; they are told why. The window, or none.
MessageWindow *openMessage(const MessageKey &message);
MessageWindow *openNewMessage(const MessageKey &message);
// Without these questions. Another message in the type's window is closed first, which its user may refuse: then null.
MessageWindow *showMessage(const MessageKey &message);
void closeMessageWindows();
