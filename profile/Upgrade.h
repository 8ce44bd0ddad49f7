// The upgrades that are at hand, and new ones from a folder. One is started only when all its files are the maker's and the main
// window has closed.
#pragma once

#include <QString>

void CreateUpgrade();
void upgradeFrom(const QString &folder); // asks, copies it for all workstations, and starts it
