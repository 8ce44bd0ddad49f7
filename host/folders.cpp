/*
 * Finds the description of a host node by its name and formats times for the lists.
 */
#include "host/folders.h"

#include <QDateTime>

const FolderType *folderType(const QString &node)
{
    for (const FolderType *type : {&outboxFolder, &trashFolder, &importFolder, &companiesFolder, &partnersFolder, &usersFolder})
        if (node == QLatin1String(type->name))
            return type;
    return nullptr;
}

// Year first, so sorting the text sorts by time.
QString moment(const QVariant &value)
{
    return value.isNull() ? QString() : value.toDateTime().toString("yyyy/MM/dd HH:mm");
}
