// An upgrade in a folder, such as that of a medium. Besides its program SETUP.EXE it has
//
//     UP.TXT   title, id, date and effective date (yyyymmdd), "T" when it is the server's; then its description, up to "[end]"
//     UP.SUM   what `sha256sum *` says of all these files
//     UP.SIG   the maker's signature of that list: openssl dgst -sha256 -sign key.pem -out UP.SIG UP.SUM
//
// Once SETUP.EXE has installed it on a workstation, it writes "<title>=yes" below [DONE] into UPGRADED.INI in the program's own
// folder: until then the workstation's list offers it.
//
// The maker's public key is upgrades.pem in the program's own folder: whoever can write there could change the program itself.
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
// Copies it to where only this user can change it, and returns the copy's program when all of it is the maker's. The copy stays
// until the next one is made: its program outlives this one.
QString ownCopy(const QString &folder);
// Puts that copy where all workstations find it. Returns its program's path below the folder of upgrades: "2.0/SETUP.EXE".
QString shareUpgrade(const QString &id);
QString sharedUpgrade(const QString &name); // the folder of one: "2.0", or "2.0/1" where there were several
bool isShared(const QString &name, const QString &folder); // all files of this folder are in that one
