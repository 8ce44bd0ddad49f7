// The security manager as the modules see it: keys, certificates, signatures and encryption.
#pragma once

#include <memory>
#include <QByteArray>
#include <QList>
#include <QString>

enum class KeyPurpose { Signing, Confidentiality };

// A key that the security manager knows. Its certificate authority and serial number name it.
struct KeyEntry
{
    QString authority; // "DS"
    QString serialNumber;
    KeyPurpose purpose = KeyPurpose::Signing;
    QString company; // whose key it is
    QString subject; // the certificate's distinguished name

    QString name() const { return authority + serialNumber; }
    bool operator==(const KeyEntry &other) const = default;
};

// What a message says about the certificate behind its signature.
struct CertificateData
{
    QString name; // of the holder
    QString authenticationId;
    QString subscriber; // the holder's registration with the authority
    QString issuer; // distinguished name of the certificate authority
    QString issuerOrganisation;
};

// A key opened with its pass phrase, which is not kept. Its memory is wiped with this object.
class OpenedKey
{
public:
    virtual ~OpenedKey() = default;
    virtual const CertificateData &certificate() const = 0;
    virtual QString sign(const QByteArray &bytes) const = 0; // RSA over SHA-256, as upper-case hexadecimal digits
};

// The outside of an encrypted message.
struct MailEnvelope
{
    QString receiver; // the certificate's distinguished name, to the letter
    QString from, to; // mail addresses
    QString subject;
    QString tag; // names the message to the gateway
};

// Everything that fails throws Error with a text for the user.
class SecurityManager
{
public:
    virtual ~SecurityManager() = default;
    virtual QList<KeyEntry> keys(KeyPurpose purpose, const QString &company = {}) const = 0; // of all companies when empty
    virtual std::unique_ptr<OpenedKey> open(const KeyEntry &key, const QString &passPhrase) = 0;
    virtual bool opens(const KeyEntry &key, const QString &passPhrase) = 0; // false: the pass phrase is wrong
    // The content as an S/MIME message that the receiver alone can read. His certificate must be trusted and valid.
    virtual QByteArray encrypt(const QByteArray &content, const MailEnvelope &envelope) = 0;
};
