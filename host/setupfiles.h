// What `ovra setup` takes from files: companies, partners, users, import folders, in the form of writeRecords().
#pragma once

#include <QStringList>

// All or nothing. Passwords stand in the files as they are typed, and are stored hashed or encrypted.
void writeSetupFiles(const QStringList &files);

// Without a login only the owner of the data folder, and root, decide who else gets in.
bool isOwner();
void requireOwner(); // throws Error for everybody else
