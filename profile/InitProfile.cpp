/*
 * Offers the windows and reports of this module to the rest of the program as commands of one
 * service, "ProfileMgr". A caller passes a list whose first item names the command; the whole list
 * goes on to the handler, which is why handlers count their own arguments from 1. Answers, where
 * there are any, are written through a pointer in that list.
 */
#include "commkit/schedule.h"
#include "profile/Archive.h"
#include "profile/CmpyRpt.h"
#include "profile/Company.h"
#include "profile/login.h"
#include "profile/Options.h"
#include "profile/Upgrade.h"
#include "profile/User.h"
#include "profile/UserRpt.h"

namespace {

// "LOGIN" answers through its first argument; a user and password may follow, which are then tried before anyone is asked.
void login(const QVariantList &arguments)
{
    frmLogin = new TfrmLogin;
    // The dialog opens only when no user and password were given or logIn() refused them.
    const bool done = (arguments.size() > 3 && frmLogin->logIn(arguments.at(2).toString(), arguments.at(3).toString()))
        || frmLogin->exec() == QDialog::Accepted;
    *arguments.at(1).value<bool *>() = done;
    frmLogin->deleteLater();
}

const QHash<QString, ServiceEntry> commands {
    {"LOGIN", login},
    {"NEW_CMPY", [](const QVariantList &) { CreateCmpy("C", {}); }},
    {"NEW_TP", [](const QVariantList &) { CreateCmpy("T", {}); }},
    {"CREATE_CMPY", [](const QVariantList &given) { CreateCmpy(given.value(1).toString(), given.value(2).toString()); }},
    {"NEW_USER", [](const QVariantList &) { CreateUserForm({}); }},
    {"CREATE_USER_FORM", [](const QVariantList &given) { CreateUserForm(given.value(1).toString()); }},
    {"CREATE_ARCHIVE", [](const QVariantList &) { CreateArchive(); }},
    {"GET_ARCHIVE_JOBNAME", [](const QVariantList &given) { *given.value(1).value<QString *>() = archiveJob; }},
    {"CREATE_UPGRADE", [](const QVariantList &) { CreateUpgrade(); }},
    {"CREATE_OPTIONS", [](const QVariantList &) { CreateOptions(); }},
    {"CREATE_USER_RPT", [](const QVariantList &given) { CreateUserRpt(*given.value(1).value<const Rows *>()); }},
    {"CREATE_CMPY_RPT", [](const QVariantList &given) { CreateCompanyRpt(given.value(1).toString()); }},
    {"CREATE_TP_RPT", [](const QVariantList &given) { CreateTradePartnerRpt(given.value(1).toString()); }},
};

// An unknown command finds an empty entry and does nothing. The table stands above the service
// because statics of one file are constructed in the order of their definition.
const Service service("ProfileMgr", [](const QVariantList &arguments) {
    if (const ServiceEntry command = commands.value(arguments.value(0).toString()))
        command(arguments);
});

}
