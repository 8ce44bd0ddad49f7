// Companies, trade partners and users. The profile module opens and prints them.
#include "commkit/common.h"
#include "host/folders.h"
#include "platform/data/routines.h"

namespace {

// Describes three folders as tables of columns plus functions: a reader selects the rows, forOne
// says which commands a selection allows, and a runner passes the chosen one to ProfileMgr.
// Companies and partners share columns and code, and differ by the PROFILETYPE letter given as
// template argument.
constexpr Commands profileCommands = Command::Open | Command::Print;

constexpr FolderColumn companyColumns[] {
    {"COL_COMPANY_ID", 18, [](const Row &company) { return company.text("SID"); }},
    {"COL_NAME", 40, [](const Row &company) { return company.text("NAME"); }},
    {"COL_CITY", 20, [](const Row &company) { return company.text("CITY"); }},
    {"COL_TEL", 16, [](const Row &company) { return company.text("TEL"); }},
    {"COL_EMAIL", 30, [](const Row &company) { return company.text("EMAIL"); }},
};

constexpr FolderColumn userColumns[] {
    {"COL_USER_ID", 18, [](const Row &user) { return user.text("UID"); }},
    {"COL_NAME", 40, [](const Row &user) { return user.text("NAME"); }},
    {"COL_JOB", 40, [](const Row &user) { return user.text("JOBTITLE"); }},
};

bool may(GeneralRight right)
{
    return Host::instance().data->generalAccessAllowed(right);
}

// The runners take selection.first() without a check, so they rely on this: none or several rows
// selected gives no commands.
Commands forOne(const QList<Row> &selection)
{
    return selection.size() == 1 ? profileCommands : Commands();
}

// Who doesn't manage users sees nobody else.
Rows readUsers()
{
    return selectRows("USR", may(GeneralRight::Users) ? Where() : Where({{"UID", Host::instance().data->userId()}}), "UID");
}

void runUser(Command command, const QList<Row> &selection)
{
    if (command == Command::Open)
        return callService("ProfileMgr", {"CREATE_USER_FORM", selection.first().text("UID")});
    // Print takes the same rows as the folder lists, not the selected one. The service gets a
    // pointer to this local, good only until the call returns.
    const Rows users = readUsers();
    callService("ProfileMgr", {"CREATE_USER_RPT", QVariant::fromValue(&users)});
}

template <char type>
Rows readCompanies()
{
    return selectRows("CMPY", {{"PROFILETYPE", QString(type)}}, "NAME, SID");
}

template <char type>
void runCompany(Command command, const QList<Row> &selection)
{
    const QString sid = selection.first().text("SID");
    // Open passes the letter along; Print instead picks the report by it, so 'T' gives
    // CREATE_TP_RPT.
    if (command == Command::Open)
        callService("ProfileMgr", {"CREATE_CMPY", QString(type), sid});
    else
        callService("ProfileMgr", {type == 'C' ? "CREATE_CMPY_RPT" : "CREATE_TP_RPT", sid});
}

}

const FolderType companiesFolder {"COMPANIES", profileCommands, companyColumns, "SID", readCompanies<'C'>, forOne,
    runCompany<'C'>, "CAP_COMPANY_COUNT", "", nullptr, GeneralRight::Companies};
const FolderType partnersFolder {"PARTNERS", profileCommands, companyColumns, "SID", readCompanies<'T'>, forOne, runCompany<'T'>,
    "CAP_PARTNER_COUNT", "", nullptr, GeneralRight::Partners};
// Names no right, unlike the two above: readUsers narrows the rows instead, down to the user's
// own.
const FolderType usersFolder {"USERS", profileCommands, userColumns, "UID", readUsers, forOne, runUser, "CAP_USER_COUNT"};
