// The security manager as the modules see it: keys, certificates, signatures and encryption.
#pragma once

#include <memory>
#include <QByteArray>
#include <QDate>
#include <QList>
#include <QStringList>
#include <functional>
#include <optional>

enum class KeyPurpose { Signing, Confidentiality };

// A key that the security manager knows. Its certificate authority and serial number name it.
struct KeyEntry
{
    QString authority; // "DS"
    QString serialNumber;
    KeyPurpose purpose = KeyPurpose::Signing;
    QString company; // whose key it is
    QString subject; // the certificate's distinguished name
    QDate until; // its last day; null: not known before the key is opened again, as a former version didn't note it

    QString name() const { return authority + serialNumber; }
    QString holder() const; // their name, or the subject when it has none
    bool isExpired() const { return until.isValid() && until < QDate::currentDate(); }
    bool operator==(const KeyEntry &other) const = default;
};

// Keys of some authorities are registered under the code of their series; a company's settings name the authority.
QStringList keyCodes(const QString &authority); // "DS" stands for DS, D4 and D7
QString authorityOf(const QString &keyCode);

struct InstalledKey
{
    KeyEntry key; // without a company when nothing signs with it: a certificate, or a key that isn't valid yet
    QString done; // what was done, in the user's words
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

// The key that a company's settings name. Several companies may have it: its own copy comes first.
QList<KeyEntry> copiesOf(
    const QList<KeyEntry> &keys, const QString &company, const QString &authority, const QString &serialNumber);

// Everything that fails throws Error with a text for the user.
class SecurityManager
{
public:
    virtual ~SecurityManager() = default;
    // Of all companies when none is named; those that share a key stand together.
    virtual QList<KeyEntry> keys(KeyPurpose purpose, const QString &company = {}) const = 0;
    // The key that a company's settings name. Several companies may have it, each under a pass phrase of its own: its own copy
    // is tried first, then the others'. When none opens, it is the first one all the same, which says why.
    std::optional<KeyEntry> signingKey(
        const QString &company, const QString &authority, const QString &serialNumber, const QString &passPhrase);
    // Whose key that is; empty when there is none. Only his renewed one takes its place by itself.
    QString signer(const QString &company, const QString &authority, const QString &serialNumber) const;
    virtual std::unique_ptr<OpenedKey> open(const KeyEntry &key, const QString &passPhrase) = 0;
    virtual bool opens(const KeyEntry &key, const QString &passPhrase) = 0; // false: the pass phrase is wrong
    bool isOpenedBy(const KeyEntry &key, const QString &passPhrase); // the same; false also when its file is damaged, or gone
    // Installs a company's signing key, the certificate of the customs service, or that of an authority, whichever the file
    // holds. `name` is the company's id or the authority's code.
    virtual InstalledKey install(const QString &file, const QString &name, const std::function<QString()> &askPassPhrase) = 0;
    // The content as an S/MIME message that the receiver alone can read. His certificate must be trusted and valid.
    virtual QByteArray encrypt(const QByteArray &content, const MailEnvelope &envelope) = 0;
};
