#include "vexo/window/msgopen.h"
#include "commkit/guard.h"
#include "commkit/locks.h"
#include "vexo/entry/vexo_openform.h"
#include "vexo/manifest/vexo_main.h"
#include "vexo/message/msgstate.h"
#include "vexo/message/msgsubject.h"
#include "vexo/message/msgtrash.h"
#include "vexo_comm/action.h"

#include <QWidget>

namespace {

const Texts texts("vexo_openform.lng");

void openManifest(const MessageKey &message, bool)
{
    openCargoManifest(message.values.first().toString());
}

const QList<MessageWindow> &windows()
{
    static const QList<MessageWindow> all {
        {"EMCM01", [] { return static_cast<QWidget *>(frmCargoManifest.data()); },
            [] { return frmCargoManifest ? frmCargoManifest->message() : MessageKey(); }, openManifest},
    };
    return all;
}

const MessageWindow *windowFor(const QString &messageType)
{
    for (const MessageWindow &one : windows())
        if (messageType == QLatin1String(one.type))
            return &one;
    return nullptr;
}

void bringForward(QWidget *window)
{
    window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
    window->show();
    window->raise();
    window->activateWindow();
}

// The list shows who has a message open, and so is read again when the window has closed.
QWidget *show(const MessageWindow &one, const MessageKey &message, bool isNew)
{
    one.open(message, isNew);
    QWidget *window = one.window();
    if (window && frmOpenVexoMsg)
        QObject::connect(window, &QObject::destroyed, frmOpenVexoMsg, [] { guarded([] { frmOpenVexoMsg->refresh(); }); });
    return window;
}

}

bool canOpen(const QString &messageType)
{
    return windowFor(messageType);
}

bool IsMsgAlreadyOpen(const QString &messageType, const MessageKey &wanted)
{
    const MessageWindow *one = windowFor(messageType);
    QWidget *window = one ? one->window() : nullptr;
    if (!window)
        return false;
    bringForward(window);
    if (one->shown() == wanted)
        return true;
    if (::messageType(messageType).outgoing)
        MessageDlgC(texts("MSG_INPUTTING1") + "\n"
                + texts("MSG_INPUTTING2", texts(wanted.values.isEmpty() ? "CAP_CREATING" : "CAP_OPENING")),
            mtWarning);
    else
        MessageDlgC(texts("MSG_VIEWING1") + "\n" + texts("MSG_VIEWING2"), mtWarning);
    return true;
}

QWidget *openMessage(const MessageKey &message)
{
    const MessageWindow *one = windowFor(message.type);
    if (!one)
        throw Error(texts("MSG_NO_WINDOW", aVexo_common->GetMsgName(message.type)));
    if (IsMsgAlreadyOpen(message.type, message))
        return one->window();

    const MessageType &type = messageType(message.type);
    const Row header = selectRow(type.table, message.where());
    const QString name = header.exists() ? messageName(message.type, header) : aVexo_common->GetMsgName(message.type);
    const LogEntry entry {texts, "SYS_OPEN", {header.exists() ? messageName(message.type, header, true) : name}};
    const auto refuse = [&](const QString &text, TMsgDlgType box) {
        logAction(entry, false, text);
        MessageDlgC(text, box);
        return nullptr;
    };
    Rights rights;
    MessageState state;
    const auto isRefused = [&] {
        state = MessageState::now(message);
        const Refusal *reason = refusal(Act::Open, type, state, rights);
        if (reason)
            refuse(texts(reason->key, name), reason->box);
        return reason != nullptr;
    };
    try {
        if (isRefused())
            return nullptr;
        // A signed message that hasn't left yet may be changed, but then its signature has to go.
        const bool breaksSignature = IsGeneralStatus(gsSigned, state.status) && !IsGeneralStatus(gsSent, state.status);
        if (breaksSignature
            && MessageDlgC(texts("MSG_OPEN_SIGNED1") + "\n" + texts("MSG_OPEN_SIGNED2"), mtConfirmation, mbYesNo) != mrYes)
            return nullptr;
        const Lock lock = Lock::take(type.lock + header.text(type.reference));
        if (!lock)
            return refuse(texts("SYS_CANT_OPEN_MSG", name), mtError);
        if (breaksSignature) {
            if (isRefused()) // it may have been sent while the user thought
                return nullptr;
            removeSignature(message);
        }
        QWidget *window = show(*one, message, false);
        if (window)
            logAction(entry, true);
        return window;
    } catch (const Error &error) {
        return refuse(error.text(), mtError);
    }
}

QWidget *openNewMessage(const MessageKey &message)
{
    const MessageWindow *one = windowFor(message.type);
    const Lock lock = Lock::take(messageType(message.type).lock + message.text());
    return one && lock ? show(*one, message, true) : nullptr;
}

void closeMessageWindows()
{
    for (const MessageWindow &one : windows())
        if (QWidget *window = one.window())
            window->close();
}
