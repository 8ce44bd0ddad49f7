// The row of buttons below a dialog.
#pragma once

class QDialog;
class QDialogButtonBox;
class QPushButton;

// OK, the default, and Cancel.
QDialogButtonBox *okAndCancel(QDialog *dialog, const char *ok = "btbtnOK", const char *cancel = "btbtnCancel");
QPushButton *okButton(const QDialogButtonBox *buttons);
QPushButton *addButton(QDialogButtonBox *buttons, const char *name);
