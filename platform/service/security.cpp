#include "platform/service/security.h"

#include <QRegularExpression>

QString KeyEntry::holder() const
{
    static const QRegularExpression name("(?:^|,)CN=((?:\\\\.|[^,+])*)"); // "UID=...,CN=Ann Lee"
    const auto match = name.match(subject);
    return match.hasMatch() ? match.captured(1).remove('\\') : subject;
}

QStringList keyCodes(const QString &authority)
{
    return authority == "DS" ? QStringList {"DS", "D4", "D7"}
        : authority == "DZ"  ? QStringList {"DZ", "DX"}
                             : QStringList {authority};
}

QString authorityOf(const QString &keyCode)
{
    for (const char *authority : {"DS", "DZ"})
        if (keyCodes(authority).contains(keyCode))
            return authority;
    return keyCode;
}
