/*
 * Turns OpenSSL's names, times and encoded bytes into texts, dates and owned objects. In the two
 * readers a failed attempt is normal, so they clear OpenSSL's error queue before they return or
 * throw; otherwise a later require() would report a stale reason.
 */
#include "host/security/openssl.h"
#include "commkit/common.h"

#include <openssl/provider.h>

QString nameText(const X509_NAME *name)
{
    const Bio out(BIO_new(BIO_s_mem()));
    // certificateOf() compares this text with stored names, so other flags would break the match.
    // Without ESC_MSB, letters beyond ASCII stay readable UTF-8.
    X509_NAME_print_ex(out.get(), name, 0, XN_FLAG_RFC2253 & ~ASN1_STRFLGS_ESC_MSB);
    return QString::fromUtf8(contentOf(out.get()));
}

QString nameEntry(const X509_NAME *name, int kind)
{
    const int at = X509_NAME_get_index_by_NID(name, kind, -1);
    if (at < 0)
        return {};
    unsigned char *text = nullptr;
    const int size = ASN1_STRING_to_UTF8(&text, X509_NAME_ENTRY_get_data(X509_NAME_get_entry(name, at)));
    const QString result = size < 0 ? QString() : QString::fromUtf8(reinterpret_cast<char *>(text), size);
    OPENSSL_free(text);
    return result;
}

QDate dateOf(const ASN1_TIME *time)
{
    tm parts {};
    require(ASN1_TIME_to_tm(time, &parts) == 1);
    // 23:30 UTC is already the next day at UTC+8.
    return QDateTime::fromSecsSinceEpoch(timegm(&parts)).date();
}

Certificate readCertificate(const QByteArray &bytes)
{
    Certificate certificate(PEM_read_bio_X509(readingBio(bytes).get(), nullptr, nullptr, nullptr));
    // The first attempt has used up its BIO, so DER gets a new one.
    if (!certificate)
        certificate.reset(d2i_X509_bio(readingBio(bytes).get(), nullptr));
    ERR_clear_error();
    return certificate;
}

// Many authorities still hand out keys under ciphers that OpenSSL keeps in a provider of its own.
static bool readOldCiphers()
{
    // Loading any provider by hand stops OpenSSL from loading the default one by itself, so both
    // are named.
    static const bool loaded = OSSL_PROVIDER_load(nullptr, "default") && OSSL_PROVIDER_load(nullptr, "legacy");
    return loaded;
}

std::optional<KeyPair> readKey(const QByteArray &bytes, const QString &passPhrase)
{
    static const Texts texts("security.lng");
    const Pkcs12 store(d2i_PKCS12_bio(readingBio(bytes).get(), nullptr));
    QByteArray secret = passPhrase.toUtf8();
    EVP_PKEY *key = nullptr;
    X509 *certificate = nullptr;
    // The MAC tells a wrong phrase from a damaged file.
    const bool fits = store && PKCS12_verify_mac(store.get(), secret.constData(), int(secret.size())) == 1;
    const auto parse = [&] { return PKCS12_parse(store.get(), secret.constData(), &key, &certificate, nullptr) == 1; };
    const bool read = fits && (parse() || (readOldCiphers() && parse()));
    OPENSSL_cleanse(secret.data(), size_t(secret.size()));
    ERR_clear_error();
    // Owned from here on, whichever way the function ends.
    KeyPair pair {PrivateKey(key), Certificate(certificate)};
    if (store && !fits)
        return {};
    if (!read || !key || !certificate)
        throw texts.error("ERR_DAMAGED");
    return pair;
}
