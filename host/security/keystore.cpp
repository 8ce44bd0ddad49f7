/*
 * Opens signing keys, signs with them and encrypts mail for receivers, with files that rows of
 * SIGN_KEY and CA_INFO name. A KeyEntry leads open() to its row, the row to a PKCS#12 file and the
 * pass phrase to the key inside; the RsaKey that results signs without file or phrase. For
 * encrypt() a distinguished name leads through certificateOf() to the newest certificate that
 * distrust() lets pass, and receiverValidity() gives the dates of that same one. The store keeps
 * no key or certificate between calls.
 */
#include "host/security/keystore.h"
#include "host/security/installkeys.h"
#include "commkit/common.h"
#include "host/security/openssl.h"
#include "platform/data/routines.h"

#include <QFile>
#include <QFileInfo>

namespace {

const Texts texts("security.lng");

// Certificates of receivers are listed under a third code, RECEIVE, which no purpose yields, so
// keys() leaves them out.
const char *purposeCode(KeyPurpose purpose)
{
    return purpose == KeyPurpose::Signing ? "SIGN" : "CONF";
}

// The tables name files of the key folder; a path in them is ignored.
QByteArray readFile(const QString &name)
{
    // "../old/a.p12" becomes a.p12 in the key folder.
    const QString path = KeyStore::folder() + QFileInfo(name).fileName();
    QFile file(path);
    if (name.isEmpty() || !file.open(QIODevice::ReadOnly))
        throw texts.error("ERR_NO_FILE", path);
    return file.readAll();
}

// The result is never null: a file that is neither PEM nor DER throws.
Certificate certificateIn(const QString &file)
{
    Certificate certificate = readCertificate(readFile(file));
    if (!certificate)
        throw texts.error("ERR_NO_CERTIFICATE", file);
    return certificate;
}

// Owns the key but copies the names out of the certificate, which may be freed once the
// constructor returns; open() relies on that.
class RsaKey : public OpenedKey
{
public:
    RsaKey(PrivateKey key, const X509 *certificate) : m_key(std::move(key))
    {
        const X509_NAME *subject = X509_get_subject_name(certificate), *issuer = X509_get_issuer_name(certificate);
        m_data = {.name = nameEntry(subject, NID_commonName),
            .authenticationId = nameEntry(subject, NID_userId),
            .subscriber = nameEntry(subject, NID_serialNumber),
            .issuer = nameText(issuer),
            .issuerOrganisation = nameEntry(issuer, NID_organizationName)};
    }

    const CertificateData &certificate() const override { return m_data; }

    QString sign(const QByteArray &bytes) const override
    {
        const Owned<EVP_MD_CTX, EVP_MD_CTX_free> context(EVP_MD_CTX_new());
        // The size is an upper limit that EVP_DigestSign() replaces by the real one. A 2048-bit
        // key gives 256 bytes, so sign() returns 512 hex digits. No padding is chosen, which for
        // RSA means PKCS#1 v1.5.
        QByteArray signature(EVP_PKEY_get_size(m_key.get()), 0);
        size_t size = size_t(signature.size());
        require(EVP_DigestSignInit(context.get(), nullptr, EVP_sha256(), nullptr, m_key.get()) == 1
            && EVP_DigestSign(context.get(), reinterpret_cast<unsigned char *>(signature.data()), &size,
                   reinterpret_cast<const unsigned char *>(bytes.constData()), size_t(bytes.size()))
                == 1);
        return QString::fromLatin1(signature.left(qsizetype(size)).toHex().toUpper());
    }

private:
    PrivateKey m_key;
    CertificateData m_data;
};

// Returns nothing for a wrong pass phrase and throws for a missing or damaged file. The
// certificate lies inside the PKCS#12 file, so a missing VALID_UNTIL can be filled in only after
// the phrase has fitted; opens() may therefore write to the table too.
std::optional<KeyPair> openFile(const KeyEntry &entry, const QString &passPhrase)
{
    const Where same {{"CAID", entry.authority}, {"SERIALNO", entry.serialNumber}, {"PURPOSE", purposeCode(entry.purpose)},
        {"SID", entry.company}};
    const Row row = selectRow("SIGN_KEY", same);
    std::optional<KeyPair> pair = readKey(readFile(row.text("FILENAME")), passPhrase);
    if (pair && row.isNull("VALID_UNTIL")) // a former version has installed it
        updateData("SIGN_KEY", {{"VALID_UNTIL", dateOf(X509_get0_notAfter(pair->certificate.get()))}}, same);
    return pair;
}

// Why the certificate can't be trusted; nothing when it can. The authorities of CA_INFO alone count, not what the system
// trusts besides.
const char *distrust(X509 *certificate)
{
    // A new store is empty, and no default paths are loaded into it. It takes its own reference to
    // each certificate added, so the temporary ones may go.
    const Owned<X509_STORE, X509_STORE_free> store(X509_STORE_new());
    for (const Row authority : selectRows("CA_INFO"))
        if (!authority.text("FILENAME").isEmpty())
            X509_STORE_add_cert(store.get(), certificateIn(authority.text("FILENAME")).get());
    const Owned<X509_STORE_CTX, X509_STORE_CTX_free> context(X509_STORE_CTX_new());
    require(X509_STORE_CTX_init(context.get(), store.get(), certificate, nullptr) == 1);
    // Lets the chain end at an intermediate authority listed in CA_INFO; otherwise it would have
    // to reach a self-signed root.
    X509_STORE_CTX_set_flags(context.get(), X509_V_FLAG_PARTIAL_CHAIN);
    // The reason is a constant text inside OpenSSL, so the pointer outlives the context.
    return X509_verify_cert(context.get()) == 1 ? nullptr
                                                : X509_verify_cert_error_string(X509_STORE_CTX_get_error(context.get()));
}

// A receiver has several certificates while he changes to a new one: of those that can be trusted today the newest counts.
Certificate certificateOf(const QString &receiver)
{
    Certificate newest;
    // Stays as it is when no certificate bears the name; otherwise the last reason for distrust
    // replaces it.
    QString problem = texts("ERR_NO_RECEIVER", receiver);
    for (const Row row : selectRows("SIGN_KEY", {{"DN", receiver}})) {
        if (row.text("PURPOSE") != "RECEIVE")
            throw texts.error("ERR_OWN_KEY", receiver);
        Certificate candidate = certificateIn(row.text("FILENAME"));
        // The name in the file decides, not the row's DN: a file that belongs to somebody else is
        // passed over.
        if (nameText(X509_get_subject_name(candidate.get())) != receiver)
            continue;
        // The trust check includes the dates. Of two valid ones from January and June, June's
        // wins; one that starts tomorrow fails here, so the present one stays in use until then.
        if (const char *reason = distrust(candidate.get()))
            problem = texts("ERR_NOT_TRUSTED", receiver, QString::fromLatin1(reason));
        else if (!newest || ASN1_TIME_compare(X509_get0_notBefore(candidate.get()), X509_get0_notBefore(newest.get())) > 0)
            newest = std::move(candidate);
    }
    if (!newest)
        throw Error(problem);
    return newest;
}

// A value can't start another header.
QByteArray header(const char *name, QString value)
{
    value.replace('\r', ' ').replace('\n', ' ');
    // Anything beyond printable ASCII makes the whole value an encoded word: "Zoë" becomes
    // =?UTF-8?B?Wm/Dqw==?=.
    const bool plain = std::all_of(value.begin(), value.end(), [](QChar c) { return c >= ' ' && c <= '~'; });
    return name + QByteArray(": ") + (plain ? value.toLatin1() : "=?UTF-8?B?" + value.toUtf8().toBase64() + "?=") + "\r\n";
}

}

void requireSigningKey(const KeyPair &pair)
{
    // The customs service reads signatures of this size only.
    if (EVP_PKEY_get_base_id(pair.key.get()) != EVP_PKEY_RSA || EVP_PKEY_get_bits(pair.key.get()) != 2048)
        throw texts.error("ERR_KEY_KIND");
    // Only the end is checked here. A key whose validity has yet to begin passes, and open() turns
    // it down itself.
    if (X509_cmp_current_time(X509_get0_notAfter(pair.certificate.get())) < 0)
        throw texts.error("ERR_EXPIRED");
}

Validity receiverValidity(const QString &receiver)
{
    const Certificate certificate = certificateOf(receiver);
    return {dateOf(X509_get0_notBefore(certificate.get())), dateOf(X509_get0_notAfter(certificate.get()))};
}

QString KeyStore::folder()
{
    return ServerBasePath + "Keys/";
}

QList<KeyEntry> KeyStore::keys(KeyPurpose purpose, const QString &company) const
{
    Where where {{"PURPOSE", purposeCode(purpose)}};
    // Without a company the keys of all companies are listed.
    if (!company.isEmpty())
        where.is("SID", company);
    QList<KeyEntry> entries;
    for (const Row row : selectRows("SIGN_KEY", where))
        entries << KeyEntry {row.text("CAID"), row.text("SERIALNO"), purpose, row.text("SID"), row.text("DN"),
            row.toDateTime("VALID_UNTIL").date()};
    return entries;
}

std::unique_ptr<OpenedKey> KeyStore::open(const KeyEntry &key, const QString &passPhrase)
{
    std::optional<KeyPair> file = openFile(key, passPhrase);
    if (!file)
        throw texts.error("ERR_PASS_PHRASE");
    requireSigningKey(*file);
    if (X509_cmp_current_time(X509_get0_notBefore(file->certificate.get())) > 0)
        throw texts.error("ERR_NOT_YET_VALID");
    return std::make_unique<RsaKey>(std::move(file->key), file->certificate.get());
}

// Tells only whether the phrase fits: an expired key, or one of the wrong size, still gives true.
bool KeyStore::opens(const KeyEntry &key, const QString &passPhrase)
{
    return openFile(key, passPhrase).has_value();
}

InstalledKey KeyStore::install(const QString &file, const QString &name, const std::function<QString()> &askPassPhrase)
{
    return installKeyFile(file, name, askPassPhrase);
}

QByteArray KeyStore::encrypt(const QByteArray &content, const MailEnvelope &envelope)
{
    const Certificate receiver = certificateOf(envelope.receiver);
    // Frees the list but not its certificates, since `receiver` owns the one in it;
    // sk_X509_pop_free() would free that twice.
    const Owned<STACK_OF(X509), [](STACK_OF(X509) * list) { sk_X509_free(list); }> receivers(sk_X509_new_null());
    require(sk_X509_push(receivers.get(), receiver.get()) > 0);
    // The BIO reads straight from `content` without a copy and lives until the end of this
    // statement, by which time all is encrypted. CMS_BINARY keeps line ends as they are.
    const Owned<CMS_ContentInfo, CMS_ContentInfo_free> message(
        CMS_encrypt(receivers.get(), readingBio(content).get(), EVP_aes_256_cbc(), CMS_BINARY));
    require(bool(message));
    const Bio out(BIO_new(BIO_s_mem()));
    require(SMIME_write_CMS(out.get(), message.get(), nullptr, CMS_BINARY | CMS_CRLFEOL) == 1);
    // OpenSSL's output begins with MIME headers of its own, so these must stand directly before
    // it, with no empty line between.
    return header("From", envelope.from) + header("To", envelope.to) + header("Subject", envelope.subject)
        + header("X-Message-Tag", envelope.tag) + contentOf(out.get());
}
