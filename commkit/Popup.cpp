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

QWidget *dialogOwner()
{
    QWidget *window = QApplication::activeWindow();
    while (qobject_cast<TPopForm *>(window))
        window = window->parentWidget() ? window->parentWidget()->window() : nullptr;
    return window;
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
    m_awaited = true;
    show();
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
    if (isVisible() && isActiveWindow() && parentWidget())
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
    if (event->type() == QEvent::WindowActivate)
        m_awaited = false;
    // The next window isn't active yet. When a press on the button activates it, that press is still to come.
    if (event->type() == QEvent::WindowDeactivate && isVisible())
        QTimer::singleShot(m_button && m_button->underMouse() ? 100 : 0, this, &TPopForm::deactivated);
    if (event->type() == QEvent::WindowBlocked || event->type() == QEvent::WindowUnblocked)
        m_waiting = event->type() == QEvent::WindowBlocked && isOf(QApplication::activeWindow(), this);
    if (event->type() == QEvent::WindowUnblocked && isVisible())
        activateWindow(); // the dialog that it had opened is closed
    return QDialog::event(event);
}

// A press on the button that dropped the pop-up down takes it up again; the click must not open the next one. What a fast
// typist types before the desktop has activated the pop-up is meant for it, not for the field that opened it.
bool TPopForm::eventFilter(QObject *object, QEvent *event)
{
    if (m_awaited && isVisible() && event->type() == QEvent::KeyPress && object->isWidgetType() && parentWidget() && focusWidget()
        && static_cast<QWidget *>(object)->window() == parentWidget()->window()) {
        QCoreApplication::sendEvent(focusWidget(), event);
        return true;
    }
    const QWidget *dialog = QApplication::activeModalWidget();
    if (event->type() == QEvent::MouseButtonPress && isVisible() && object->isWidgetType() && (!dialog || isOf(this, dialog))) {
        const auto *widget = static_cast<QWidget *>(object);
        if (widget == m_button || (isChanged() && !isOf(widget->window(), this))) {
            QTimer::singleShot(0, this, &TPopForm::tryToLeave);
            return true;
        }
    }
    return QDialog::eventFilter(object, event);
}

void TPopForm::deactivated()
{
    const QWidget *active = QApplication::activeWindow();
    if (active && !isOf(active, this)) // without an active window, the user is in another program
        tryToLeave();
}

void TPopForm::tryToLeave()
{
    if (!isVisible() || m_leaving || m_waiting)
        return;
    m_leaving = true;
    if (!isChanged() || leave())
        reject();
    else
        activateWindow();
    m_leaving = false;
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
