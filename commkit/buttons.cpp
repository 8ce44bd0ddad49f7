/*
 * Builds the button row of a dialog and adjusts how buttons take clicks and open menus.
 */
#include "commkit/buttons.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QEvent>
#include <QMenu>
#include <QPushButton>
#include <QToolBar>
#include <QToolButton>

QDialogButtonBox *okAndCancel(QDialog *dialog, const char *ok, const char *cancel)
{
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, dialog);
    okButton(buttons)->setObjectName(ok);
    okButton(buttons)->setDefault(true);
    buttons->button(QDialogButtonBox::Cancel)->setObjectName(cancel);
    QObject::connect(buttons, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    return buttons;
}

QPushButton *okButton(const QDialogButtonBox *buttons)
{
    return buttons->button(QDialogButtonBox::Ok);
}

QPushButton *addButton(QDialogButtonBox *buttons, const char *name)
{
    auto *button = buttons->addButton(QString(), QDialogButtonBox::ActionRole);
    button->setObjectName(name);
    return button;
}

// The filter swallows the event that Qt sends in place of the second press, so the button sees one
// press. The button owns the filter, which lives as long as it does.
void clickOnce(QAbstractButton *button)
{
    class Filter : public QObject
    {
    public:
        using QObject::QObject;
        bool eventFilter(QObject *, QEvent *event) override { return event->type() == QEvent::MouseButtonDblClick; }
    };
    button->installEventFilter(new Filter(button));
}

void giveMenu(QAction *action, QToolBar &bar, QMenu *menu)
{
    action->setMenu(menu);
    // The action must be in the bar already, else there is no button to find.
    auto *button = static_cast<QToolButton *>(bar.widgetForAction(action));
    button->setPopupMode(QToolButton::InstantPopup);
    // A click opens the menu by the popup mode; this serves the shortcut, which triggers the
    // action. The menu needs at least one entry, since its first is made active.
    QObject::connect(action, &QAction::triggered, menu, [menu, button] {
        menu->popup(button->mapToGlobal(QPoint(0, button->height())));
        menu->setActiveAction(menu->actions().constFirst());
    });
}
