// The security manager on OpenSSL: PKCS#12 keys and certificates in a folder, listed in SIGN_KEY and CA_INFO.
#pragma once

#include "platform/service/security.h"

#include <QDate>

struct KeyPair;
// Throws Error for a key that customs will never accept a signature from.
void requireSigningKey(const KeyPair &pair);

struct Validity
{
    QDate from, until;
};
Validity receiverValidity(const QString &receiver); // of the certificate that counts today; throws Error when none does

class KeyStore : public SecurityManager
{
public:
    QList<KeyEntry> keys(KeyPurpose purpose, const QString &company = {}) const override;
    std::unique_ptr<OpenedKey> open(const KeyEntry &key, const QString &passPhrase) override;
    bool opens(const KeyEntry &key, const QString &passPhrase) override;
    InstalledKey install(const QString &file, const QString &name, const std::function<QString()> &askPassPhrase) override;
    QByteArray encrypt(const QByteArray &content, const MailEnvelope &envelope) override;

    static QString folder(); // where the files lie that the tables name
};
