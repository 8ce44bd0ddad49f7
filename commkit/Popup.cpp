#include "commkit/Popup.h"

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QMetaProperty>
#include <QMouseEvent>
#include <QScreen>
#include <QStyleOptionFrame>
#include <QStylePainter>
#include <QTimer>

QString popupValue(const QString &value, TDataStyle style)
{
    const qsizetype bar = value.indexOf('|');
    if (bar < 0 || style == shNone)
        return value;
    return style == shGetLong ? value.left(bar) : value.mid(bar + 1);
}

QPoint popupPosition(QPoint corner, int anchorHeight, QSize popup, QRect screen)
{
    int x = corner.x(), y = corner.y();
    if (x + popup.width() > screen.right() + 1) {
        x -= popup.width();
        if (x <= screen.left())
            x = screen.right() + 1 - popup.width();
    }
    if (y + popup.height() > screen.bottom() + 1) {
        y += anchorHeight - popup.height();
        if (y <= screen.top())
            y = screen.bottom() + 1 - popup.height();
    }
    return {qMax(x, screen.left()), qMax(y, screen.top())};
}

// The window itself, or the one from which a pop-up has dropped down.
static QWidget *ownerOf(QWidget *window)
{
    while (qobject_cast<TPopForm *>(window))
        window = window->parentWidget() ? window->parentWidget()->window() : nullptr;
    return window;
}

QWidget *dialogOwner()
{
    return ownerOf(QApplication::activeWindow());
}

void bringForward(QWidget *window)
{
    window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
    window->show();
    window->raise();
    window->activateWindow();
}

// Whether a window is the other one, or was opened by it.
static bool isOf(const QWidget *window, const QWidget *other)
{
    while (window && window != other)
        window = window->parentWidget() ? window->parentWidget()->window() : nullptr;
    return window;
}

TPopForm::TPopForm(QWidget *owner) : QDialog(owner, Qt::Tool | Qt::FramelessWindowHint)
{
    setAttribute(Qt::WA_DeleteOnClose);
}

void TPopForm::SetSpeedButton(QAbstractButton *button)
{
    m_button = button;
    if (!button)
        return;
    m_anchor = button;
    button->setCheckable(true);
}

void TPopForm::SetSourceControl(QWidget *control)
{
    m_source = control;
    if (control)
        m_anchor = control;
}

void TPopForm::Show()
{
    QString text;
    if (m_source) {
        text = m_source->metaObject()->userProperty().read(m_source).toString();
        m_source->setFocus();
    }
    DoSetFormData(text);
    if (m_button)
        m_button->setChecked(true);
    place();
    qApp->installEventFilter(this);
    show();
    toFront();
}

void TPopForm::toFront()
{
    m_awaited = !isActiveWindow();
    activateWindow();
}

void TPopForm::place()
{
    adjustSize();
    if (!m_anchor)
        return;
    const QPoint corner = m_anchor->mapToGlobal(QPoint(m_anchor->width(), 0));
    move(popupPosition(corner, m_anchor->height(), size(), m_anchor->screen()->availableGeometry()));
}

void TPopForm::done(int result)
{
    if (result == Accepted) {
        QString text;
        DoGetFormData(text);
        if (m_source) {
            m_source->metaObject()->userProperty().write(m_source, text);
            auto *combo = qobject_cast<QComboBox *>(m_source);
            if (auto *edit = combo ? combo->lineEdit() : qobject_cast<QLineEdit *>(m_source))
                edit->selectAll();
        }
    }
    if (m_button)
        m_button->setChecked(false);
    // Else the window manager picks the window that comes next, and a pop-up around this one would close too.
    if (isVisible() && (isActiveWindow() || m_awaited) && parentWidget())
        parentWidget()->window()->activateWindow();
    QDialog::done(result);
}

void TPopForm::DoSetFormData(QString &text)
{
    if (OnSetFormData)
        OnSetFormData(text);
    m_value = text;
}

void TPopForm::DoGetFormData(QString &text)
{
    m_value = popupValue(m_value, DataStyle);
    text = m_value;
    if (OnGetFormData)
        OnGetFormData(text);
}

bool TPopForm::event(QEvent *event)
{
    if (event->type() == QEvent::WindowBlocked)
        m_waiting = m_elsewhere || isOf(QApplication::activeWindow(), this);
    if (event->type() == QEvent::Close && event->spontaneous() && isChanged()) { // Alt+F4 means the window below
        event->ignore();
        QTimer::singleShot(0, this, &TPopForm::tryToLeave);
        return true;
    }
    if (event->type() == QEvent::WindowUnblocked) {
        m_waiting = false;
        if (isVisible() && !isCovered())
            toFront(); // the dialog that it had opened is closed
    }
    return QDialog::event(event);
}

// Whether a further pop-up has dropped down from this one.
bool TPopForm::isCovered() const
{
    const auto others = findChildren<TPopForm *>();
    return std::any_of(others.begin(), others.end(), [](const TPopForm *other) { return other->isVisible(); });
}

// The one in which a command stands, be it a button or a menu's line.
static const QWidget *windowOf(const QObject *command)
{
    while (command && !command->isWidgetType())
        command = command->parent();
    return command ? static_cast<const QWidget *>(command)->window() : nullptr;
}

bool TPopForm::eventFilter(QObject *object, QEvent *event)
{
    // While a pop-up is open, the keyboard commands of the window below still work. Two with the same key only take turns in
    // getting the focus.
    if (isVisible() && event->type() == QEvent::Shortcut && !isOf(windowOf(object), this)
        && !static_cast<QShortcutEvent *>(event)->isAmbiguous())
        return isLeftBy(object, *event);
    if (isVisible() && object->isWidgetType()) {
        auto *widget = static_cast<QWidget *>(object);
        if (event->type() == QEvent::WindowDeactivate)
            m_elsewhere = !QApplication::activeWindow(); // the user is in another program
        else if (event->type() == QEvent::WindowActivate && widget->isWindow())
            activated(widget);
        else if (event->type() == QEvent::KeyPress && takesKeyOf(widget)) {
            QCoreApplication::sendEvent(focusWidget(), event);
            return true;
        } else if (event->type() == QEvent::MouseButtonPress && !isOf(widget->window(), this))
            return isLeftBy(widget, *event);
        else if (event->type() == QEvent::Close && widget != this && isOf(this, widget)) { // it would take the pop-up along
            event->setAccepted(!isLeftBy(widget, *event));
            return !event->isAccepted();
        }
    }
    return QDialog::eventFilter(object, event);
}

// Another window in front closes the pop-up. But desktops activate the window below when the user comes back from another
// program: then typing goes on in the pop-up, or in the one that covers it.
void TPopForm::activated(QWidget *window)
{
    const bool back = std::exchange(m_elsewhere, false) || m_awaited;
    m_awaited = false;
    if (isOf(window, this) || m_waiting)
        return;
    if (back && isOf(this, window) && ownerOf(window) == ownerOf(this)) {
        if (isCovered())
            return;
        m_awaited = true;
    }
    // When a press has activated the window, that press is still to come.
    QTimer::singleShot(m_awaited || (m_button && m_button->underMouse()) ? 100 : 0, this, [this] {
        const QWidget *active = QApplication::activeWindow();
        if (!active || isOf(active, this))
            return;
        if (m_awaited)
            activateWindow();
        else
            tryToLeave();
    });
}

// What a fast typist types before the desktop has activated the pop-up is meant for it, not for the window below.
bool TPopForm::takesKeyOf(const QWidget *widget) const
{
    return m_awaited && focusWidget() && widget->window() != this && isOf(this, widget->window());
}

// What a key or a press stands for, to be carried out later. A press into a field is none.
static std::function<void()> commandOf(QObject *target, const QEvent &event)
{
    if (event.type() == QEvent::Shortcut)
        return [target = QPointer(target), key = std::shared_ptr<QEvent>(event.clone())] {
            if (target)
                QCoreApplication::sendEvent(target, key.get());
        };
    if (event.type() == QEvent::Close)
        return [window = QPointer(static_cast<QWidget *>(target))] {
            if (window)
                window->close();
        };
    if (auto *button = qobject_cast<QAbstractButton *>(target))
        return [button = QPointer(button)] {
            if (button)
                button->click();
        };
    return {};
}

// By a press or a keyboard command elsewhere. A press on the button that dropped the pop-up down takes it up again; the click
// must not open the next one.
bool TPopForm::isLeftBy(QObject *target, const QEvent &event)
{
    const QWidget *dialog = QApplication::activeModalWidget();
    if (dialog && !isOf(this, dialog))
        return false;
    m_awaited = false;
    const bool isOwnButton = event.type() == QEvent::MouseButtonPress && target == m_button;
    if (!isOwnButton && !isChanged()) {
        reject();
        return false;
    }
    if (!isOwnButton)
        m_command = commandOf(target, event);
    QTimer::singleShot(0, this, &TPopForm::tryToLeave);
    return true;
}

void TPopForm::tryToLeave()
{
    if (!isVisible() || m_leaving || m_waiting)
        return;
    m_leaving = true;
    if (!isChanged() || leave())
        reject();
    m_leaving = false;
    const auto command = std::exchange(m_command, {});
    if (isVisible())
        toFront();
    else if (command)
        command();
}

void TPopForm::paintEvent(QPaintEvent *)
{
    QStylePainter painter(this);
    QStyleOptionFrame option;
    option.initFrom(this);
    option.frameShape = QFrame::StyledPanel;
    option.lineWidth = 1;
    painter.drawPrimitive(QStyle::PE_FrameMenu, option);
}
