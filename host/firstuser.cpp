/*
 * Shows a modal form for a name and a password typed twice. OK closes it only after createUser()
 * went through; when the passwords differ or the user can't be created, it stays open with its
 * input. A Login with content therefore names a user who exists already.
 */
#include "host/firstuser.h"
#include "commkit/captions.h"
#include "commkit/common.h"
#include "commkit/guard.h"
#include "commkit/secrets.h"
#include "host/datafolder.h"
#include "platform/ui/binding.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

Login askFirstUser()
{
    static const Texts texts("ovra.lng");
    QDialog dialog;
    dialog.setObjectName("frmFirstUser");
    auto *form = new QFormLayout(&dialog);
    auto *intro = named("lblIntro", new QLabel);
    intro->setWordWrap(true);
    form->addRow(intro);
    // Being the caption's buddy, the edit gets the focus when a shortcut in the caption is
    // pressed.
    const auto field = [&](const char *name, const char *label) {
        auto *edit = named(name, new QLineEdit);
        new Binding(edit, {.maxLength = longestPassword});
        auto *caption = named(label, new QLabel);
        caption->setBuddy(edit);
        form->addRow(caption, edit);
        return edit;
    };
    QLineEdit *user = field("edtUser", "lblUser");
    QLineEdit *password = field("edtPswd", "lblPswd");
    QLineEdit *again = field("edtVPwd", "lblVPwd");
    password->setEchoMode(QLineEdit::Password);
    again->setEchoMode(QLineEdit::Password);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    form->addRow(buttons);
    form->setContentsMargins(24, 20, 24, 16);
    form->setVerticalSpacing(10);
    applyCaptions(&dialog);
    dialog.setMinimumWidth(420);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    // Capturing the local pointers by reference works because exec() below runs while they are
    // still in scope.
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, [&] {
        if (!isSamePassword(password->text(), again->text())) {
            MessageDlgC(texts("MSG_PASSWORDS_DIFFER"), mtError);
            again->selectAll();
            again->setFocus();
        } else if (guarded([&] { createUser(user->text(), password->text()); })) {
            dialog.accept();
        }
    });
    // The texts are read while the dialog still exists; Cancel gives a Login whose isGiven() is
    // false.
    return dialog.exec() == QDialog::Accepted ? Login {user->text(), password->text()} : Login();
}
