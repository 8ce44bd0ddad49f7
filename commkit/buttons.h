// The row of buttons below a dialog, and buttons that open a menu.
#pragma once

class QAbstractButton;
class QAction;
class QDialog;
class QDialogButtonBox;
class QMenu;
class QPushButton;
class QToolBar;

// OK, the default, and Cancel.
QDialogButtonBox *okAndCancel(QDialog *dialog, const char *ok = "btbtnOK", const char *cancel = "btbtnCancel");
QPushButton *okButton(const QDialogButtonBox *buttons);
QPushButton *addButton(QDialogButtonBox *buttons, const char *name);

// A double click is one click: the second would take the next row along, which nobody has chosen.
void clickOnce(QAbstractButton *button);

// The action's button opens the menu, and so does its key.
void giveMenu(QAction *action, QToolBar &bar, QMenu *menu);
