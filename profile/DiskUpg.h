// An upgrade in a folder, such as that of a medium. Besides its program SETUP.EXE it has
//
//     UP.TXT   title, id, date and effective date (yyyymmdd), "T" when it is the server's; then its description, up to "[end]"
//     UP.SUM   what `sha256sum *` says of all these files
//     UP.SIG   the maker's signature of that list: openssl dgst -sha256 -sign key.pem -out UP.SIG UP.SUM
//
// The maker's public key is in upgrades.pem in the data folder, or where "Upgrade key" in [SECURITY] of dbsvr.ini says.
#pragma once

#include <QDate>
#include <QString>

struct UpgradeFile
{
    QString title, id, description;
    QDate made, effective;
    bool isForServer = false;
};

// All of these throw Error with what is wrong.
UpgradeFile readUpgrade(const QString &folder);
// Copies it to where all workstations find it, and checks the copy; nothing stays of one that fails. Returns the program's path
// below the folder of upgrades.
QString copyUpgrade(const QString &folder, const QString &id);
// The program's whole path, when it and all beside it are the maker's.
QString checkedProgram(const QString &path);
