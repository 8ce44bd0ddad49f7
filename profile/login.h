// The login window: the first one that the program shows.
#pragma once

#include "commkit/locks.h"

#include <QDialog>
#include <QPointer>

class QCheckBox;
class QComboBox;
class QLineEdit;
class QPushButton;

// Closes with Accepted when the user is logged in: sLoginID and the languages are set then.
class TfrmLogin : public QDialog
{
public:
    explicit TfrmLogin(QWidget *parent = nullptr);

    // The same as typing both and pressing Login; the window needn't be shown.
    bool logIn(const QString &user, const QString &password);

private:
    void btnLoginClick();
    QLineEdit *edtUser, *edtPswd;
    QCheckBox *chkGateway;
    QComboBox *ComboBox1; // holds language codes; an empty one is the language of the user's profile
    QPushButton *btnLogin, *btnExit;
};

extern QPointer<TfrmLogin> frmLogin;
extern Lock loginLock; // holds the user's id while he is logged in
