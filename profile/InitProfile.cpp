#include "platform/service/host.h"
#include "profile/login.h"

namespace {

// "LOGIN" answers through its first argument; a user and password may follow, which are then tried before anyone is asked.
void login(const QVariantList &arguments)
{
    frmLogin = new TfrmLogin;
    const bool done = (arguments.size() > 3 && frmLogin->logIn(arguments.at(2).toString(), arguments.at(3).toString()))
        || frmLogin->exec() == QDialog::Accepted;
    *arguments.at(1).value<bool *>() = done;
    frmLogin->deleteLater();
}

const QHash<QString, ServiceEntry> commands {
    {"LOGIN", login},
};

const Service service("ProfileMgr", [](const QVariantList &arguments) {
    if (const ServiceEntry command = commands.value(arguments.value(0).toString()))
        command(arguments);
});

}
