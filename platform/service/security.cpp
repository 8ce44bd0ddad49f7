/*
 * Finds the key that a company's settings name among the known ones and picks the copy to sign
 * with. copiesOf() filters and orders the candidates; signer() reads the holder from the first of
 * them, while signingKey() tries the pass phrase on one after the other.
 */
#include "platform/service/security.h"
#include "platform/data/error.h"
#include "platform/data/value.h"

#include <QRegularExpression>

QString KeyEntry::holder() const
{
    // A backslash takes the next character along, so "CN=Lee\, Ann" gives "Lee, Ann"; a bare comma
    // or plus ends the name.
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
    // The reverse of keyCodes(): "D7" gives "DS", and a code of no series stands for itself.
    for (const char *authority : {"DS", "DZ"})
        if (keyCodes(authority).contains(keyCode))
            return authority;
    return keyCode;
}

QList<KeyEntry> copiesOf(
    const QList<KeyEntry> &keys, const QString &company, const QString &authority, const QString &serialNumber)
{
    QList<KeyEntry> copies;
    // The company's own copies go to the front, the others keep their order behind them.
    for (const KeyEntry &key : keys)
        if (keyCodes(authority).contains(key.authority) && sameText(key.serialNumber, serialNumber))
            copies.insert(sameText(key.company, company) ? 0 : copies.size(), key);
    return copies;
}

bool SecurityManager::isOpenedBy(const KeyEntry &key, const QString &passPhrase)
{
    try {
        return opens(key, passPhrase);
    } catch (const Error &) {
        return false;
    }
}

QString SecurityManager::signer(const QString &company, const QString &authority, const QString &serialNumber) const
{
    const QList<KeyEntry> copies = copiesOf(keys(KeyPurpose::Signing), company, authority, serialNumber);
    return copies.isEmpty() ? QString() : copies.first().holder();
}

std::optional<KeyEntry> SecurityManager::signingKey(
    const QString &company, const QString &authority, const QString &serialNumber, const QString &passPhrase)
{
    const QList<KeyEntry> copies = copiesOf(keys(KeyPurpose::Signing), company, authority, serialNumber);
    if (copies.isEmpty())
        return {};
    // A single copy is returned untried, as there is nothing to choose.
    const auto opened = std::find_if(
        copies.begin(), copies.end(), [&](const KeyEntry &copy) { return copies.size() == 1 || isOpenedBy(copy, passPhrase); });
    return opened == copies.end() ? copies.first() : *opened;
}
