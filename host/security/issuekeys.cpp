/*
 * Makes RSA keys and X.509 certificates in memory and passes them, as PEM or PKCS#12, to the
 * install functions. The constructor makes a self-signed authority and installs its certificate
 * first, since the other installers need it to be there. signingKey() and customs() then issue
 * under that authority, whose private key stays in the KeyIssuer object and goes when it does.
 * issueDemoKeys() runs the whole sequence in one transaction and notes the signing key in the
 * company's CMPY_C row.
 */
#include "host/security/issuekeys.h"
#include "commkit/common.h"
#include "commkit/secrets.h"
#include "host/security/installkeys.h"
#include "host/security/keystore.h"
#include "host/security/openssl.h"
#include "platform/data/routines.h"

#include <QFile>
#include <QRandomGenerator>

namespace {

using NameEntries = QList<QPair<const char *, QString>>;

void addExtension(X509 *certificate, X509 *issuer, int kind, const char *value)
{
    X509V3_CTX context;
    X509V3_set_ctx(&context, issuer, certificate, nullptr, nullptr, 0);
    const Owned<X509_EXTENSION, X509_EXTENSION_free> extension(X509V3_EXT_conf_nid(nullptr, &context, kind, value));
    // X509_add_ext() appends a copy (-1 means at the end), so the extension made here is still
    // freed by its owner.
    require(extension && X509_add_ext(certificate, extension.get(), -1) == 1);
}

// A key with its certificate, signed by the issuer or, without one, by itself.
KeyPair issue(const NameEntries &name, int days, const char *usage, const KeyPair *issuer = nullptr, int age = 1)
{
    // 2048 bits is the one size that requireSigningKey() accepts.
    KeyPair issued {PrivateKey(EVP_RSA_gen(2048)), Certificate(X509_new())};
    require(issued.key && issued.certificate);
    X509 *certificate = issued.certificate.get();
    // The upper bound is excluded. The range keeps the number positive in a signed 32-bit long and
    // at eight hex digits; SIGN_KEY is searched by authority and serial number, so repeats must be
    // unlikely.
    const quint32 serial = QRandomGenerator::system()->bounded(0x10000000u, 0x7FFFFFFFu);
    X509_set_version(certificate, X509_VERSION_3);
    ASN1_INTEGER_set(X509_get_serialNumber(certificate), long(serial));
    // Both times count in seconds from now: age 1 starts the validity a day ago, age -1 starts it
    // tomorrow, and KeyStore::open() refuses such a key.
    X509_gmtime_adj(X509_getm_notBefore(certificate), -86400L * age);
    X509_gmtime_adj(X509_getm_notAfter(certificate), 86400L * days);
    X509_set_pubkey(certificate, issued.key.get());
    for (const auto &[field, value] : name)
        require(X509_NAME_add_entry_by_txt(X509_get_subject_name(certificate), field, MBSTRING_UTF8,
                    reinterpret_cast<const unsigned char *>(value.toUtf8().constData()), -1, -1, 0)
            == 1);
    // The subject must be complete by now, because a self-signed certificate copies it as its
    // issuer.
    X509 *signer = issuer ? issuer->certificate.get() : certificate;
    X509_set_issuer_name(certificate, X509_get_subject_name(signer));
    addExtension(certificate, signer, NID_basic_constraints, issuer ? "critical,CA:FALSE" : "critical,CA:TRUE");
    addExtension(certificate, signer, NID_key_usage, usage);
    // Signing comes last, as the signature covers everything set above. X509_sign() returns the
    // signature's size, hence > 0.
    require(X509_sign(certificate, (issuer ? issuer->key : issued.key).get(), EVP_sha256()) > 0);
    return issued;
}

QByteArray pem(const X509 *certificate)
{
    const Bio out(BIO_new(BIO_s_mem()));
    require(PEM_write_bio_X509(out.get(), certificate) == 1);
    return contentOf(out.get());
}

}

struct KeyIssuer::Authority
{
    KeyPair own;
};

KeyIssuer::KeyIssuer(const QString &code, const QString &name)
    : m_authority(new Authority {issue({{"CN", name}, {"O", name}}, 7300, "critical,keyCertSign,cRLSign")})
{
    installAuthority(pem(m_authority->own.certificate.get()), code);
}

// Defined here because unique_ptr can delete Authority only where the type is complete.
KeyIssuer::~KeyIssuer() = default;

KeyEntry KeyIssuer::signingKey(const QString &company, const QString &holder, const QString &passPhrase, int days, int age)
{
    const KeyPair issued = issue({{"CN", holder}, {"serialNumber", "SRN" + company}, {"UID", company.left(17)}}, days,
        "critical,digitalSignature,nonRepudiation", &m_authority->own, age);
    QByteArray secret = passPhrase.toUtf8();
    const Pkcs12 store(PKCS12_create(
        secret.constData(), holder.toUtf8().constData(), issued.key.get(), issued.certificate.get(), nullptr, 0, 0, 0, 0, 0));
    // The copy is wiped before `store` is checked, so that a failure leaves none behind either.
    OPENSSL_cleanse(secret.data(), size_t(secret.size()));
    const Bio out(BIO_new(BIO_s_mem()));
    require(store && i2d_PKCS12_bio(out.get(), store.get()) == 1);
    return installSigningKey(contentOf(out.get()), passPhrase, company);
}

QString KeyIssuer::customs(const QString &name, int days, int age)
{
    const KeyPair issued = issue({{"CN", name}}, days, "critical,keyEncipherment", &m_authority->own, age);
    // If this throws, customs.key is not touched.
    const QString subject = installCustoms(pem(issued.certificate.get()));
    const Bio out(BIO_new(BIO_s_mem()));
    // No cipher is given, so the PEM is plain and the file is opened to its owner alone.
    require(PEM_write_bio_PrivateKey(out.get(), issued.key.get(), nullptr, nullptr, 0, nullptr, nullptr) == 1);
    const QString file = KeyStore::folder() + "customs.key";
    if (const QString reason = saveFile(file, contentOf(out.get()), QFile::ReadOwner | QFile::WriteOwner); !reason.isEmpty())
        throw Error(file + ": " + reason);
    return subject;
}

KeyEntry issueDemoKeys(const QString &company, const QString &holder, const QString &passPhrase)
{
    Transaction transaction;
    KeyIssuer issuer;
    issuer.customs("Customs Manifest Office");
    const KeyEntry key = issuer.signingKey(company, holder, passPhrase);
    // Authority and serial number are what openFile() searches SIGN_KEY by.
    updateData("CMPY_C", {{"SIGNCA", key.authority}, {"SIGNSN", key.serialNumber}, {"SIGNPWD", Encrypt(passPhrase)}},
        {{"SID", company}});
    transaction.commit();
    return key;
}
