#include "platform/ui/icons.h"

#include <QFile>

QIcon icon(const QString &name)
{
    const QString path = ":/data/icons/" + name + ".svg";
    return QFile::exists(path) ? QIcon(path) : QIcon();
}
