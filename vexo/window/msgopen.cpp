/*
 * Keeps a map from message type to the function that makes its window and to the one window open
 * for it. WindowType objects fill the map, and showMessage() makes windows from it. openMessage()
 * leads a stored message past the open window, its state, the signature question and a lock before
 * it gets there, while openNewMessage() takes only the lock. When a window emits left, its entry
 * is emptied and the lists are told.
 */
#include "vexo/window/msgopen.h"
#include "commkit/locks.h"
#include "commkit/Popup.h"
#include "vexo/message/changes.h"
#include "vexo/message/msgstate.h"
#include "vexo/message/msgsubject.h"
#include "vexo/message/msgtrash.h"
#include "vexo_comm/action.h"

#include <map>

namespace {

const Texts texts("vexo_openform.lng");

struct Kind
{
    WindowType::Make make;
    QPointer<MessageWindow> open; // the one window of this type
};

std::map<QString, Kind> &kinds()
{
    // Built on first use, because WindowType objects in other files may register before the
    // globals of this one exist. Entries are not erased and std::map keeps their addresses, which
    // the handler in showMessage() relies on.
    static std::map<QString, Kind> all; // by message type
    return all;
}

}

WindowType::WindowType(const char *type, Make make)
{
    kinds()[type] = {std::move(make), {}};
}

WindowType::WindowType(const char *type, const Texts &texts, const RecordSpec &page)
    : WindowType(type, [&](const MessageKey &message, QWidget *parent) {
          // Both texts and page are captured by reference and used at each opening, so they must
          // outlive the registration. If start() throws, the unique_ptr deletes the half-loaded
          // window.
          auto window = std::make_unique<FormWindow>(message, texts, page, parent);
          window->start();
          return window.release();
      })
{ }

MessageWindow *openWindow(const QString &messageType)
{
    return kinds()[messageType].open;
}

MessageWindow *openWindow(const MessageKey &message)
{
    MessageWindow *window = openWindow(message.type);
    return window && window->message() == message ? window : nullptr;
}

MessageWindow *showMessage(const MessageKey &message)
{
    Kind &kind = kinds()[message.type];
    // A closing window must have emitted left, or be deleted, before close() returns. Otherwise
    // kind.open is still set below, and the old window comes forward in place of a new one.
    if (kind.open && kind.open->message() != message && !kind.open->close())
        return nullptr;
    if (!kind.open) {
        Explorer *explorer = Host::instance().explorer;
        kind.open = kind.make(message, explorer ? explorer->window() : nullptr);
        // The next may open before this one is gone. Lists show who has a message open.
        QObject::connect(kind.open, &MessageWindow::left, [&kind] {
            // Emptied before the signal, so that a listener who asks openWindow() finds none.
            kind.open = nullptr;
            emit messageChanges().happened();
        });
    }
    bringForward(kind.open);
    return kind.open;
}

// True means that the type's window is taken, not that it shows `wanted`: with A open and B
// wanted, the user is warned and the answer is still true. An empty key stands for a message yet
// to be created.
bool IsMsgAlreadyOpen(const QString &messageType, const MessageKey &wanted)
{
    MessageWindow *window = openWindow(messageType);
    if (!window)
        return false;
    bringForward(window);
    if (window->message() == wanted)
        return true;
    if (::messageType(messageType).outgoing)
        MessageDlgC(texts("MSG_INPUTTING1") + "\n"
                + texts("MSG_INPUTTING2", texts(wanted.values.isEmpty() ? "CAP_CREATING" : "CAP_OPENING")),
            mtWarning, mbOK, window);
    else
        MessageDlgC(texts("MSG_VIEWING1") + "\n" + texts("MSG_VIEWING2"), mtWarning, mbOK, window);
    return true;
}

MessageWindow *openMessage(const MessageKey &message)
{
    // Null when the window shows another message; the user has been told by then.
    if (IsMsgAlreadyOpen(message.type, message))
        return openWindow(message);

    const MessageType &type = messageType(message.type);
    MessageState state = MessageState::now(message, true);
    const Row header = state.header;
    const QString name = messageName(message, header);
    const LogEntry entry {texts, "SYS_OPEN", {messageName(message, header, true)}};
    const auto refuse = [&](const QString &text, TMsgDlgType box) {
        logAction(entry, false, text);
        MessageDlgC(text, box);
        return static_cast<MessageWindow *>(nullptr);
    };
    // Reads `state` by reference, so the second call judges what was read anew under the lock.
    const auto isRefused = [&] {
        const Refusal *reason = refusal(Act::Open, type, state);
        if (reason)
            refuse(texts(reason->key, name), reason->box);
        return reason != nullptr;
    };
    try {
        if (isRefused())
            return nullptr;
        const bool breaksSignature = state.isSigned();
        if (breaksSignature
            && MessageDlgC(texts("MSG_OPEN_SIGNED1") + "\n" + texts("MSG_OPEN_SIGNED2"), mtConfirmation, mbYesNo) != mrYes)
            return nullptr;
        // Taken after the question, so that nobody is locked out while the user thinks.
        const Lock lock = Lock::take(type.lock + header.text(type.reference));
        if (!lock)
            return refuse(texts("SYS_CANT_OPEN_MSG", name), mtError);
        if (breaksSignature) {
            state = MessageState::now(message, true); // it may have been sent while the user thought
            if (isRefused())
                return nullptr;
            removeSignature(message);
        }
        MessageWindow *window = showMessage(message);
        if (window)
            logAction(entry, true);
        return window;
    } catch (const Error &error) {
        return refuse(error.text(), mtError);
    }
}

MessageWindow *openNewMessage(const MessageKey &message)
{
    const Lock lock = Lock::take(messageType(message.type).lock + message.values.first().toString());
    // The key needs at least one value, for first(). Without the lock the answer is null, and
    // nothing is said or logged here.
    return lock ? showMessage(message) : nullptr;
}

void closeMessageWindows()
{
    // The answer of close() is ignored, so a window whose user refuses stays open. Closing only
    // empties entries, which keeps the loop's iterator valid.
    for (const auto &[type, kind] : kinds())
        if (kind.open)
            kind.open->close();
}
