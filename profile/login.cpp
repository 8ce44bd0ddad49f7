/*
 * Asks for user, password and language and logs the user in. Each attempt passes the same gates in
 * order: a user id is there, the login succeeds, the service is open, and the lock for this user
 * is obtained. A failed gate shows a message and leaves the window open. Only after the last one
 * are the shared login id and language set and the texts read again. logIn() fills the fields and
 * takes the same path without anyone typing.
 */
#include "profile/login.h"
#include "commkit/captions.h"
#include "commkit/common.h"
#include "commkit/CustDialogs.h"
#include "commkit/secrets.h"
#include "platform/ui/binding.h"
#include "profile/languages.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSettings>

QPointer<TfrmLogin> frmLogin;
Lock loginLock;

namespace {

const Texts texts("login.lng");

QLineEdit *upperCaseEdit(const char *name, QWidget *parent)
{
    auto *edit = named(name, new QLineEdit(parent));
    new Binding(edit, {.maxLength = longestPassword, .upperCase = true});
    return edit;
}

}

TfrmLogin::TfrmLogin(QWidget *parent) : QDialog(parent)
{
    setObjectName("frmLogin");
    edtUser = upperCaseEdit("edtUser", this);
    edtPswd = upperCaseEdit("edtPswd", this);
    edtPswd->setEchoMode(QLineEdit::Password);
    chkGateway = named("chkGateway", new QCheckBox(this));
    ComboBox1 = named("ComboBox1", new QComboBox(this));
    // The first entry carries an empty code, which btnLoginClick() takes to mean the language of
    // the user's profile.
    ComboBox1->addItem(texts("CAP_DEFAULT"), QString());
    for (const CodeItem &language : languages())
        ComboBox1->addItem(language.text, language.code);
    auto *lblVersion = named("lblVersion", new QLabel(texts("CAP_VERSION", Local_Version), this));
    lblVersion->setEnabled(false);
    auto *title = named("lblTitle", new QLabel(this));
    QFont large = title->font();
    large.setPointSizeF(large.pointSizeF() * 1.5);
    large.setBold(true);
    title->setFont(large);

    btnLogin = named("btnLogin", new QPushButton(this));
    btnLogin->setDefault(true);
    btnExit = named("btnExit", new QPushButton(this));
    auto *buttons = new QDialogButtonBox(this);
    buttons->addButton(btnLogin, QDialogButtonBox::AcceptRole);
    buttons->addButton(btnExit, QDialogButtonBox::RejectRole);
    connect(btnLogin, &QPushButton::clicked, this, &TfrmLogin::btnLoginClick);
    connect(btnExit, &QPushButton::clicked, this, &QDialog::reject);

    auto *form = new QFormLayout(this);
    form->setContentsMargins(28, 24, 28, 20);
    form->setVerticalSpacing(10);
    const auto row = [&](const char *name, QWidget *field) {
        auto *label = named(name, new QLabel(this));
        label->setBuddy(field);
        form->addRow(label, field);
    };
    form->addRow(title);
    form->addRow(lblVersion);
    row("lblUser", edtUser);
    row("lblPswd", edtPswd);
    form->addRow(QString(), chkGateway);
    row("lblLanguage", ComboBox1);
    form->addRow(buttons);
    applyCaptions(this);
    setMinimumWidth(400);

    // The last user and gateway choice are put back; with a user id there, the focus goes straight
    // to the password.
    const QSettings settings;
    edtUser->setText(settings.value("LOGIN").toString());
    chkGateway->setChecked(settings.value("GATEWAY").toBool());
    (edtUser->text().trimmed().isEmpty() ? edtUser : edtPswd)->setFocus();
}

bool TfrmLogin::logIn(const QString &user, const QString &password)
{
    edtUser->setText(user.toUpper());
    edtPswd->setText(password);
    btnLoginClick();
    // The button's handler returns nothing, so success is read from the dialog's result, which
    // accept() sets on the last line of the handler.
    return result() == Accepted;
}

void TfrmLogin::btnLoginClick()
{
    // A lock held from an earlier login is given up first, so that it can't stand in the way of
    // this one.
    loginLock.release();
    // The trimmed id goes back into the field, so what is seen, checked and remembered is the same
    // text; an id of spaces counts as blank.
    const QString user = edtUser->text().trimmed();
    edtUser->setText(user);
    edtPswd->setText(edtPswd->text().trimmed());
    if (user.isEmpty()) {
        ShowMessageC(texts.log("MSG_BLANK_UID"));
        edtUser->setFocus();
        return;
    }
    DataManager &data = *Host::instance().data;
    if (!data.login(user, edtPswd->text(), chkGateway->isChecked())) {
        ShowMessageC(texts.log("MSG_INVALID_LOGIN"));
        edtPswd->selectAll();
        edtPswd->setFocus();
        return;
    }
    if (isClosedForService()) {
        MessageDlgC(texts("MSG_OUT_SERVICE"), mtWarning);
        return;
    }
    // Taken only after the password was accepted and the service found open, so a failed attempt
    // never holds the user's lock.
    if (!SetConcurrentRight(user, loginLock)) {
        MessageDlgC(texts("MSG_EX_LOGIN"), mtWarning);
        return;
    }
    if (isVisible()) { // what nobody typed is nothing to remember
        QSettings settings;
        settings.setValue("LOGIN", user);
        settings.setValue("GATEWAY", chkGateway->isChecked());
    }
    // Set only now that nothing can refuse any more; other windows compare against this id to
    // recognise the user's own profile.
    sLoginID = user;
    gsUserLang = ComboBox1->currentData().toString();
    // Leaving the default reads the language from the profile and writes nothing. An explicit
    // choice goes the other way and is stored in the profile, so it also holds for the next login.
    if (gsUserLang.isEmpty())
        gsUserLang = languageOf(selectRow("USR", {{"UID", user}}).text("USR_CUST"));
    else
        data.setUserLanguage(user, gsUserLang);
    // Must follow the choice of gsUserLang, so that the texts are read in the new language before
    // accept() closes the window.
    ReadLangXML();
    accept();
}
