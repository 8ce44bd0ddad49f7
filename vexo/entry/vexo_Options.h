// What the options window shows of this module: the ports that its lists offer, and how manifest files go in and out.
#pragma once

#include <QString>

// A text without "*" is the whole name. Else what stands before the first and after the last star begins and ends the name, and
// what stands between two stars is somewhere in it.
bool matchesPattern(const QString &name, const QString &pattern);
