// The data folder: its paths, the database that it names, its key file, and setting all of it up.
#pragma once

#include "platform/data/connection.h"

#include <functional>
#include <optional>

QString usualDataFolder(); // ~/.local/share/ovra

// Sets the paths that every module reads and opens the folder's database, making what a new folder lacks. One that has lost
// its database or its key file isn't new: without `renew` it is left alone, and the Error says what to put back. The same goes
// for one whose messages didn't move to its new server yet, and for a server without tables.
//   ovra.db      the embedded database, unless dbsvr.ini names a server
//   dbsvr.ini    section DB: "IP address", "Port", "User", "Password", "Database"; section SECURITY: "Key file"
//   ovra.key     encrypts the passwords that must be read back, unless "Key file" names another one
//   Lang/ Temp/ Work/  a site's own texts, locks, and messages while they are built
//   Import/ Export/    manifest files, unless the table SERVICES names other folders
void openDataFolder(const QString &path, bool renew = false);

// The server of a dbsvr.ini; none when it has no section DB. A password that was typed into it is encrypted at the next start:
// protectServerSettings() does so and leaves the file to its owner and group.
std::optional<Connection::Server> serverSettings(const QString &file);
void protectServerSettings(const QString &file);

// Creates or extends the tables, inserts the seed rows that are missing, corrects those of earlier versions, and makes the key
// file of a new folder. Returns how much was added or corrected.
int setUpDatabase();
// When the folder has a database of its own and now names a server without tables, all of it moves there. Its files stay under
// another name. `say` hears what is done.
void moveToServer(const std::function<void(const QString &)> &say);
bool isUpToDate(); // the database has all that this program brings

bool hasUsers(); // who have a password: the others can't log in
void createUser(const QString &id, const QString &password); // with every general right; throws Error for a bad id or password
void setPassword(const QString &id, const QString &password); // creates the user when there is none
