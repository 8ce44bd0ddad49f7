#include "commkit/readingtime.h"

#include <QKeyEvent>
#include <QWidget>
#include <QWindow>

ReadingTime::ReadingTime(QWidget *window) : QObject(window)
{
    // In small steps: while the program is busy they don't add up, and what was pressed meanwhile is still to come.
    m_tick.setInterval(50);
    connect(&m_tick, &QTimer::timeout, this, [this] {
        if (++m_ticks == 8)
            m_tick.stop();
    });
    window->winId(); // makes its handle, to which the desktop sends what is pressed
    window->windowHandle()->installEventFilter(this);
    window->installEventFilter(this);
    window->update();
}

void ReadingTime::begin()
{
    m_ticks = 0;
    m_tick.start();
}

bool ReadingTime::isTooEarly(const QEvent &event)
{
    const bool waits = !m_seen || m_tick.isActive();
    if (event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonDblClick)
        return waits;
    m_keyHeld = m_keyHeld && (waits || static_cast<const QKeyEvent &>(event).isAutoRepeat());
    return waits || m_keyHeld;
}

bool ReadingTime::eventFilter(QObject *object, QEvent *event)
{
    switch (event->type()) {
    case QEvent::Paint:
        if (!std::exchange(m_seen, true))
            begin();
        return false;
    case QEvent::ShortcutOverride:
    case QEvent::KeyPress:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        if (object->isWidgetType() || !isTooEarly(*event))
            return false;
        begin();
        event->accept(); // else a shortcut takes it
        return true;
    default:
        return false;
    }
}
