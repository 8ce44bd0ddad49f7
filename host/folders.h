// The nodes of the tree whose rows the host lists itself: outbox, trash and import queue, companies, partners and users.
// Each is one FolderType.
#pragma once

#include "platform/data/rows.h"
#include "platform/service/host.h"

#include <optional>
#include <span>

struct FolderColumn
{
    const char *caption;
    int width; // in characters
    QString (*text)(const Row &entry);
};

struct FolderType
{
    const char *name; // of the node; CAP_<name> is its title
    Commands offered; // the others aren't shown
    std::span<const FolderColumn> columns;
    const char *key; // column that names an entry
    Rows (*read)();
    Commands (*enabled)(const QList<Row> &selection); // never asked without any
    void (*run)(Command command, const QList<Row> &selection);
    const char *count; // text key for the status line
    const char *details = ""; // column that is shown below the list
    QString (*empty)() = nullptr; // what an empty list says; else EMPTY_<name>
    std::optional<GeneralRight> right = {}; // that its commands need
    QString (*trouble)() = nullptr; // stands above the rows, if any; an empty list says it itself
};

constexpr Commands messageCommands = Command::Open | Command::Print | Command::Sign | Command::Delete | Command::Find;
extern const FolderType outboxFolder, trashFolder, importFolder, companiesFolder, partnersFolder, usersFolder;
const FolderType *folderType(const QString &node); // null for the nodes of a module
QString moment(const QVariant &value); // as the lists show it
