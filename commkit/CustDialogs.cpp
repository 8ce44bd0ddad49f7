/*
 * Shows modal message boxes in the user's language and returns the button that was chosen. The
 * shorter calls work out a title or a set of buttons and hand over to MsgDlg, which lets
 * messageResponder answer if one is set, and otherwise builds a Box from the two tables and waits
 * in ask(). Buttons, Escape and the title bar all end in Box::done, which stores the result and
 * stops the loop that ask() runs. MessageAnswers installs itself as the responder and puts the
 * previous one back when it ends, so nested ones must end in reverse order.
 */
#include "commkit/CustDialogs.h"
#include "commkit/common.h"
#include "commkit/Popup.h"
#include "commkit/readingtime.h"
#include "platform/ui/icons.h"

#include <QApplication>
#include <QClipboard>
#include <QCloseEvent>
#include <QDialog>
#include <QEventLoop>
#include <QFontDatabase>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>

std::function<int(const QString &, TMsgDlgButtons)> messageResponder;

namespace {

const Texts texts("CustDialogs.lng");

struct Kind
{
    const char *key, *fallback, *icon;
};
// Indexed by TMsgDlgType, so the entries have to keep the order of that enum. An empty icon makes
// MsgDlg leave the picture out.
constexpr Kind kinds[] {
    {"DLG_WARNING", "Warning", "box-warning"},
    {"DLG_ERROR", "Error", "box-error"},
    {"DLG_INFORMATION", "Information", "box-information"},
    {"DLG_CONFIRMATION", "Confirm", "box-question"},
    {"DLG_CUSTOM", "", ""},
};

struct Button
{
    TMsgDlgBtn button;
    const char *name, *key, *fallback;
    int result;
};
// The order here is the order on screen, whatever the caller's flags look like, and the first
// button shown becomes the default: Yes for mbYesNo, OK for mbOKCancel. Help has mrNone, so it
// isn't connected and leaves the box open.
constexpr Button buttonTable[] {
    {mbYes, "Yes", "DLG_YES", "&Yes", mrYes},
    {mbNo, "No", "DLG_NO", "&No", mrNo},
    {mbOK, "OK", "DLG_OK", "OK", mrOk},
    {mbCancel, "Cancel", "DLG_CANCEL", "Cancel", mrCancel},
    {mbAbort, "Abort", "DLG_ABORT", "&Abort", mrAbort},
    {mbRetry, "Retry", "DLG_RETRY", "&Retry", mrRetry},
    {mbIgnore, "Ignore", "DLG_IGNORE", "&Ignore", mrIgnore},
    {mbAll, "All", "DLG_ALL", "&All", mrAll},
    {mbNoToAll, "NoToAll", "DLG_NO_ALL", "No To All", mrNoToAll},
    {mbYesToAll, "YestoAll", "DLG_YES_ALL", "Yes to All", mrYesToAll},
    {mbHelp, "Help", "DLG_HELP", "&Help", mrNone},
    {mbClose, "Close", "DLG_CLOSE", "Close", mrClose},
};

QString textOr(const char *key, const char *fallback)
{
    const QString text = texts(key);
    return text.isEmpty() ? QString::fromLatin1(fallback) : text;
}

// Escape presses OK when it stands without Cancel, or Cancel; otherwise the user has to choose. Closing the box at its title
// bar is Cancel, even where no button says so: whoever asked does nothing then.
class Box : public QDialog
{
public:
    using QDialog::QDialog;
    bool escapable = false;

    // It blocks other windows until the caller goes on: no key that was pressed ahead closes one that the caller still needs.
    int ask()
    {
        // Set before show(), because a window that is already visible doesn't change its modality.
        setModal(true);
        m_reading = new ReadingTime(this);
        show();
        m_loop.exec();
        return result();
    }
    // QDialog::done isn't called, as it would hide the box and free the other windows at once.
    // This way it stays up until MsgDlg destroys it.
    void done(int result) override
    {
        // A loop counts as running only until exit() is called, so a second answer that arrives
        // before ask() returns is dropped and the first one stands.
        if (!m_loop.isRunning())
            return;
        setResult(result);
        m_loop.exit();
    }

protected:
    // A button answers to its letter without Alt, too: nothing is typed here.
    void keyPressEvent(QKeyEvent *event) override
    {
        if (event->matches(QKeySequence::Copy))
            return QGuiApplication::clipboard()->setText(findChild<QLabel *>("Message")->text());
        // "&Yes" has the mnemonic Alt+Y, so a plain Y clicks it. A caption without an ampersand
        // has an empty mnemonic, which no key matches.
        if (!event->modifiers())
            for (QPushButton *button : findChildren<QPushButton *>())
                if (QKeySequence::mnemonic(button->text()) == QKeySequence(Qt::ALT | Qt::Key(event->key())))
                    return button->click();
        // Arrow keys have no text, and Space, Enter and Escape don't sort above a space, so they
        // pass without starting the time again.
        if (event->text() > " ") // typed with the eyes elsewhere: the next letter may be an answer by chance
            m_reading->begin();
        QDialog::keyPressEvent(event);
    }
    // Another program may have hidden it until now, and a click that only brings it to the front answers nothing.
    void changeEvent(QEvent *event) override
    {
        // The window can become active only after show(), but the pointer is checked because it
        // stays null until ask() sets it.
        if (event->type() == QEvent::ActivationChange && isActiveWindow() && m_reading)
            m_reading->begin();
        QDialog::changeEvent(event);
    }
    void reject() override
    {
        if (escapable)
            done(mrCancel);
    }
    void closeEvent(QCloseEvent *) override { done(mrCancel); }

private:
    QEventLoop m_loop;
    ReadingTime *m_reading = nullptr;
};

}

int MsgDlg(const QString &title, const QString &message, TMsgDlgType kind, TMsgDlgButtons buttons, QWidget *about)
{
    QString text = message;
    text.replace("\n\r", "\n");
    // The responder is asked before any widget is made, and its answer goes back unchanged,
    // without the turn from Cancel to OK at the end.
    if (messageResponder)
        return messageResponder(text, buttons);

    if (about)
        bringForward(about);
    Box box(about ? about : dialogOwner()); // the desktop takes a moment to make it the active one
    box.setWindowTitle(title);
    if (QFontDatabase::hasFamily(gsLng_Font)) // else the desktop's own
        box.setFont(QFont(gsLng_Font, QApplication::font().pointSize()));
    // True for mbOK alone, false for mbOKCancel. With mbYesNo neither condition holds, and Escape
    // does nothing.
    const bool okEscapes = buttons.testFlag(mbOK) && !buttons.testFlag(mbCancel);
    box.escapable = buttons.testFlag(mbCancel) || okEscapes;

    auto *layout = new QVBoxLayout(&box);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->setSpacing(16);
    auto *top = new QHBoxLayout;
    top->setSpacing(14);
    layout->addLayout(top);
    if (*kinds[kind].icon) {
        auto *image = new QLabel;
        image->setObjectName("Image");
        image->setPixmap(icon(kinds[kind].icon).pixmap({32, 32}, box.devicePixelRatioF()));
        top->addWidget(image, 0, Qt::AlignTop);
    }
    auto *label = new QLabel(text);
    label->setObjectName("Message");
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    label->setTextInteractionFlags(Qt::TextSelectableByMouse);
    // The text wraps at half the screen at most. With 1920 pixels available the limit is 960: a
    // message that measures 90 gets the minimum of 160, one that fills the limit gets 968.
    const int widest = QGuiApplication::primaryScreen()->availableGeometry().width() / 2;
    const int natural = label->fontMetrics().boundingRect(QRect(0, 0, widest, 0), Qt::TextWordWrap, text).width();
    label->setFixedWidth(qMax(160, natural + 8));
    top->addWidget(label, 1, Qt::AlignVCenter);

    auto *row = new QHBoxLayout;
    row->addStretch();
    layout->addLayout(row);
    bool first = true;
    for (const Button &one : buttonTable) {
        if (!buttons.testFlag(one.button))
            continue;
        auto *button = new QPushButton(textOr(one.key, one.fallback));
        button->setObjectName(one.name);
        button->setDefault(first);
        if (first)
            button->setFocus();
        first = false;
        // The entry is captured by reference, which holds because it lies in the static table and
        // not in the loop.
        if (one.result != mrNone)
            QObject::connect(button, &QPushButton::clicked, &box, [&box, &one] { box.done(one.result); });
        row->addWidget(button);
    }

    QGuiApplication::setOverrideCursor(Qt::ArrowCursor); // the caller may show an hourglass
    const int result = box.ask();
    QGuiApplication::restoreOverrideCursor();
    // Escape and the title bar both report mrCancel, which a box with OK but no Cancel turns into
    // mrOk. A Yes/No box closed at its title bar still returns mrCancel, though it has no such
    // button.
    return result == mrCancel && okEscapes ? mrOk : result;
}

int MessageDlgC(const QString &message, TMsgDlgType kind, TMsgDlgButtons buttons, QWidget *about)
{
    // The title is the kind's own text, else the general one, else the application's name. The
    // table's empty fallback lets mtCustom go on to the later two.
    QString title = textOr(kinds[kind].key, kinds[kind].fallback);
    if (title.isEmpty())
        title = texts("DLG_OVRA_NAME");
    return MsgDlg(title.isEmpty() ? QApplication::applicationDisplayName() : title, message, kind, buttons, about);
}

void ShowMessageC(const QString &message)
{
    const QString title = texts("DLG_OVRA_NAME");
    MsgDlg(title.isEmpty() ? QApplication::applicationDisplayName() : title, message, mtCustom, mbOK);
}

bool Confirm(const QString &title, const QString &message)
{
    // Closing the box gives mrCancel, so it counts as a no.
    return MsgDlg(title, message, mtConfirmation, mbYesNo) == mrYes;
}

int ConfirmDlg(const QString &title, const QString &message, TMsgDlgButtons buttons)
{
    return MsgDlg(title, message, mtConfirmation, buttons);
}

MessageAnswers::MessageAnswers(std::initializer_list<int> answers) : m_previous(messageResponder), m_answers(answers)
{
    // The responder holds this object's address, so the object has to stay where it is while it is
    // installed.
    messageResponder = [this](const QString &message, TMsgDlgButtons buttons) {
        m_messages << message;
        if (m_answers.isEmpty())
            return int(buttons.testFlag(mbYes) ? mrYes : mrOk);
        // An answer is taken off only while another follows: {mrNo, mrYes} answers three boxes
        // with No, Yes, Yes.
        return m_answers.size() > 1 ? m_answers.takeFirst() : m_answers.first();
    };
}

MessageAnswers::~MessageAnswers()
{
    messageResponder = m_previous;
}
