// Scrolling a page must not change the drop-downs and numbers that pass under the mouse: the wheel scrolls on. Installed once, in
// the application.
#pragma once

#include <QAbstractSpinBox>
#include <QComboBox>
#include <QEvent>

class WheelFilter : public QObject
{
public:
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (event->type() != QEvent::Wheel || !(qobject_cast<QComboBox *>(object) || qobject_cast<QAbstractSpinBox *>(object)))
            return false;
        event->ignore();
        return true;
    }
};
