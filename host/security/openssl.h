// OpenSSL's objects with an owner, and its errors as ours.
#pragma once

#include "platform/data/error.h"

#include <QDate>

#include <memory>
#include <optional>
#include <openssl/cms.h>
#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/pkcs12.h>
#include <openssl/x509v3.h>

template <typename T, auto release>
struct Releaser
{
    void operator()(T *object) const { release(object); }
};
template <typename T, auto release>
using Owned = std::unique_ptr<T, Releaser<T, release>>;

using Bio = Owned<BIO, BIO_free_all>;
using PrivateKey = Owned<EVP_PKEY, EVP_PKEY_free>;
using Certificate = Owned<X509, X509_free>;
using Pkcs12 = Owned<PKCS12, PKCS12_free>;

inline Bio readingBio(const QByteArray &bytes)
{
    return Bio(BIO_new_mem_buf(bytes.constData(), int(bytes.size())));
}

inline QByteArray contentOf(BIO *bio)
{
    char *data = nullptr;
    const long size = BIO_get_mem_data(bio, &data);
    return {data, size};
}

// For calls that can fail only for want of memory or through a mistake of ours.
inline void require(bool worked)
{
    if (!worked)
        throw Error(QString::fromLatin1(ERR_reason_error_string(ERR_get_error())));
}

// A distinguished name as the tables hold it: "CN=...,O=...,C=...".
QString nameText(const X509_NAME *name);
QString nameEntry(const X509_NAME *name, int kind); // one of its parts: NID_commonName, ...

QDate dateOf(const ASN1_TIME *time); // here, not in Greenwich

Certificate readCertificate(const QByteArray &bytes); // PEM or DER; null when it is neither

struct KeyPair
{
    PrivateKey key;
    Certificate certificate;
};
// From a PKCS#12 file; nothing when the pass phrase is wrong. Throws Error when it is no such file, or damaged.
std::optional<KeyPair> readKey(const QByteArray &bytes, const QString &passPhrase);
