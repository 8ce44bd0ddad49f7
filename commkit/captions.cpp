#include "commkit/captions.h"
#include "commkit/common.h"
#include "platform/ui/form.h"

#include <QAbstractButton>
#include <QAction>
#include <QComboBox>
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

// Drop-downs keep their codes; each item has a line of its own: "wdbcmbxPartShipment.True=Yes".
void setItems(QComboBox &box, const QString &file)
{
    for (int i = 0; i < box.count(); ++i)
        if (const QString code = box.itemData(i).toString(); !code.isEmpty())
            if (const QString text = Lang_XLat(gsUserLang, file, box.objectName() + "." + code); !text.isEmpty())
                box.setItemText(i, text);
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
    if (const QString text = Lang_XLat(gsUserLang, "common.lng", "CAP_MANDATORY"); !text.isEmpty())
        mandatoryText = text;
    for (QObject *object : objects) {
        if (object->objectName().isEmpty())
            continue;
        if (auto *box = qobject_cast<QComboBox *>(object))
            setItems(*box, file);
        if (const QString text = Lang_XLat(gsUserLang, file, object->objectName()); !text.isEmpty())
            setCaption(object, text);
        const QString hint = Lang_XLat(gsUserLang, file, object->objectName() + ".hint");
        const auto *action = qobject_cast<QAction *>(object);
        if (action && !action->shortcut().isEmpty()) // the tip names it
            setHint(object,
                (hint.isEmpty() ? action->text().remove('&') : hint) + " ("
                    + action->shortcut().toString(QKeySequence::NativeText) + ")");
        else if (!hint.isEmpty())
            setHint(object, hint);
    }
}

void applyCaptions(QWidget *window)
{
    applyCaptions(window, window->objectName());
}
