#include "commkit/captions.h"
#include "commkit/common.h"

#include <QAbstractButton>
#include <QAction>
#include <QGroupBox>
#include <QLabel>
#include <QTabWidget>

namespace {

void setCaption(QObject *object, const QString &text)
{
    if (auto *action = qobject_cast<QAction *>(object))
        action->setText(text);
    else if (auto *button = qobject_cast<QAbstractButton *>(object))
        button->setText(text);
    else if (auto *label = qobject_cast<QLabel *>(object))
        label->setText(text);
    else if (auto *box = qobject_cast<QGroupBox *>(object))
        box->setTitle(text);
    else if (auto *widget = qobject_cast<QWidget *>(object)) {
        widget->setWindowTitle(text); // docks and menus show it too
        for (QWidget *up = widget->parentWidget(); up; up = up->parentWidget())
            if (auto *tabs = qobject_cast<QTabWidget *>(up)) {
                if (const int page = tabs->indexOf(widget); page >= 0)
                    tabs->setTabText(page, text);
                break;
            }
    }
}

void setHint(QObject *object, const QString &text)
{
    if (auto *action = qobject_cast<QAction *>(object))
        action->setToolTip(text);
    else if (auto *widget = qobject_cast<QWidget *>(object))
        widget->setToolTip(text);
}

}

void applyCaptions(QWidget *window, const QString &form)
{
    const QString file = form + ".cap";
    QObjectList objects = window->findChildren<QObject *>();
    objects.prepend(window);
    for (QObject *object : objects) {
        if (object->objectName().isEmpty())
            continue;
        if (const QString text = Lang_XLat(gsUserLang, file, object->objectName()); !text.isEmpty())
            setCaption(object, text);
        if (const QString hint = Lang_XLat(gsUserLang, file, object->objectName() + ".hint"); !hint.isEmpty())
            setHint(object, hint);
    }
}

void applyCaptions(QWidget *window)
{
    applyCaptions(window, window->objectName());
}
