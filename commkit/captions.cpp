/*
 * Looks up texts by object name and puts them on a window's controls, then sets the order in which
 * Tab visits them. applyCaptions() goes from the general to the particular: the standard buttons
 * first, then each named object's items, caption and hint, so that a form's own file has the last
 * word. A hint comes after its caption because an action's shortcut and tip are derived from the
 * caption. orderTabs() then walks down the widget tree, with inside() listing the parts of one
 * widget at a time.
 */
#include "commkit/captions.h"
#include "commkit/common.h"
#include "platform/ui/form.h"

#include <QAbstractButton>
#include <QAction>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QLabel>
#include <QLayout>
#include <QPushButton>
#include <QSplitter>
#include <QTabWidget>
#include <QToolBar>
#include <QToolButton>

namespace {

// Buttons, labels and group boxes are widgets as well, so the plain QWidget comes last.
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
        // A page's parent is a stack inside the tab widget, hence the climb. It stops at the
        // nearest tab widget, where indexOf() gives -1 for a widget that is no page itself.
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
    // An item without a code, or a code without a line in the file, keeps the text it has.
    for (int i = 0; i < box.count(); ++i)
        if (const QString code = box.itemData(i).toString(); !code.isEmpty())
            if (const QString text = Lang_XLat(gsUserLang, file, box.objectName() + "." + code); !text.isEmpty())
                box.setItemText(i, text);
}

// OK, Cancel and Close read the same everywhere, unless a form's own file says otherwise.
void setButtons(QWidget &window)
{
    for (const auto *box : window.findChildren<QDialogButtonBox *>())
        for (const auto &[which, key] : {std::pair {QDialogButtonBox::Ok, "DLG_OK"}, {QDialogButtonBox::Cancel, "DLG_CANCEL"},
                 {QDialogButtonBox::Close, "DLG_CLOSE"}})
            if (QPushButton *button = box->button(which))
                if (const QString text = Lang_XLat(gsUserLang, "CustDialogs.lng", key); !text.isEmpty())
                    button->setText(text);
}

void setHint(QObject *object, const QString &text)
{
    auto *action = qobject_cast<QAction *>(object);
    if (!action) {
        // Without a text, a widget keeps the tip it has; an action gets one made from its caption.
        if (auto *widget = qobject_cast<QWidget *>(object); widget && !text.isEmpty())
            widget->setToolTip(text);
        return;
    }
    // A tool button underlines no letter and takes no focus: the letter works as a shortcut instead, and the tip names it.
    const QObjectList places = action->associatedObjects();
    const bool isTool = std::any_of(places.begin(), places.end(), [](QObject *at) { return qobject_cast<QToolBar *>(at); });
    // A shortcut that the action has already stays; otherwise "&Save" gives Alt+S.
    if (isTool && action->shortcut().isEmpty())
        action->setShortcut(QKeySequence::mnemonic(action->text()));
    action->setToolTip(tipOf(*action, text));
}

}

// iconText() is by default the caption without its ampersand: "&Save" with Alt+S gives "Save
// (Alt+S)".
QString tipOf(const QAction &action, const QString &text)
{
    const QString tip = text.isEmpty() ? action.iconText() : text, keys = action.shortcut().toString(QKeySequence::NativeText);
    return keys.isEmpty() ? tip : tip + " (" + keys + ")";
}

void setCommand(QAction &action, const QString &text)
{
    action.setText(text);
    action.setShortcut(QKeySequence::mnemonic(text));
    // Comes last, since it reads the text and the shortcut just set.
    action.setToolTip(tipOf(action));
}

// What lies in a widget, as it is read: layouts tell, and so do tabs and splitters.
static QWidgetList inside(const QWidget &widget)
{
    QWidgetList parts;
    // A spacer is neither widget nor layout: its null layout ends the recursion.
    const std::function<void(const QLayout *)> add = [&](const QLayout *layout) {
        for (int i = 0; layout && i < layout->count(); ++i)
            if (QWidget *part = layout->itemAt(i)->widget())
                parts << part;
            else
                add(layout->itemAt(i)->layout());
    };
    if (const auto *tabs = qobject_cast<const QTabWidget *>(&widget))
        parts << tabs->tabBar();
    if (const auto *splitter = qobject_cast<const QSplitter *>(&widget))
        for (int i = 0; i < splitter->count(); ++i)
            parts << splitter->widget(i);
    add(widget.layout());
    // Children that nothing above has listed follow in the order of children(); the others aren't
    // listed twice.
    for (QObject *child : widget.children())
        if (auto *part = qobject_cast<QWidget *>(child); part && !parts.contains(part))
            parts << part;
    return parts;
}

void orderTabs(QWidget *window)
{
    QWidget *first = nullptr, *last = nullptr;
    // Chains each widget that takes focus behind the last such one, a parent before its parts.
    const std::function<void(QWidget *)> add = [&](QWidget *widget) {
        const Qt::FocusPolicy focus = widget->focusPolicy();
        if (focus != Qt::NoFocus && !widget->focusProxy()) { // a locked field has its place too: it may open later
            if (last)
                QWidget::setTabOrder(last, widget);
            // Tool buttons and tab bars get their place in the order but not the first focus,
            // which is left for a control in the window's body.
            if (!first && focus & Qt::TabFocus && !qobject_cast<QToolButton *>(widget) && !qobject_cast<QTabBar *>(widget))
                first = widget;
            last = widget;
        }
        for (QWidget *part : inside(*widget))
            if (!part->isWindow()) // such as a panel that was taken out
                add(part);
    };
    add(window);
    if (first && window->isWindow() && !window->focusWidget())
        first->setFocus(); // unless the window chooses another one
}

void applyCaptions(QWidget *window, const QString &form)
{
    const QString file = form + ".cap";
    QObjectList objects = window->findChildren<QObject *>();
    // findChildren() leaves out the window itself.
    objects.prepend(window);
    if (const QString text = Lang_XLat(gsUserLang, "common.lng", "CAP_MANDATORY"); !text.isEmpty())
        mandatoryText = text;
    setButtons(*window);
    for (QObject *object : objects) {
        if (object->objectName().isEmpty())
            continue;
        if (auto *box = qobject_cast<QComboBox *>(object))
            setItems(*box, file);
        if (const QString text = Lang_XLat(gsUserLang, file, object->objectName()); !text.isEmpty())
            setCaption(object, text);
        setHint(object, Lang_XLat(gsUserLang, file, object->objectName() + ".hint"));
    }
    orderTabs(window);
}

void applyCaptions(QWidget *window)
{
    applyCaptions(window, window->objectName());
}
