// Lets a process that a window has started work for its user, who isn't asked for a password again.
#pragma once

#include <QString>

// For the process's standard input. It counts for a minute.
QString loginPass(const QString &user);
// In the process: from now on it is this user's, and speaks his language. Throws Error for a pass that doesn't count.
void enterWith(const QString &pass);
