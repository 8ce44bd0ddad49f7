/*
 * Hashes and checks passwords with scrypt, encrypts texts with AES-256-GCM and checks SHA-256
 * signatures against a public key. The cipher's key lies in the file at keyPath: setKeyFile()
 * comes first, then createKeyFile() if there may be none yet, then Encrypt() and Decrypt(), which
 * read it anew on each call unless the text is empty.
 */
#include "commkit/secrets.h"
#include "commkit/common.h"
#include "platform/data/error.h"

#include <QByteArray>
#include <QFile>

#include <memory>
#include <openssl/crypto.h>
#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/rand.h>

namespace {

const Texts texts("common.lng");
QString keyPath;

QByteArray randomBytes(int count)
{
    QByteArray bytes(count, 0);
    if (RAND_bytes(reinterpret_cast<unsigned char *>(bytes.data()), count) != 1)
        throw Error(QStringLiteral("The system gives no random numbers."));
    return bytes;
}

QByteArray key()
{
    QFile file(keyPath);
    // A file that can't be opened counts as empty and fails the check of the length like a damaged
    // one; AES-256 needs exactly 32 bytes.
    const QByteArray bytes = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    if (bytes.size() != 32)
        throw texts.error("MSG_NO_KEY_FILE", keyPath);
    return bytes;
}

// As people mean it: trimmed, in capitals.
QString plainPassword(const QString &password)
{
    return password.trimmed().toUpper();
}

// Parameters travel with the hash, so that they can grow later.
QByteArray scrypt(const QString &password, const QByteArray &salt, quint64 n, quint64 r, quint64 p)
{
    const QByteArray secret = plainPassword(password).toUtf8();
    QByteArray hash(32, 0);
    // scrypt takes about 128 * n * r bytes: with 16384 and 8 that is 16 MiB. The limit, 256 MiB,
    // leaves room for larger parameters, and beyond it the call fails.
    if (EVP_PBE_scrypt(secret.constData(), size_t(secret.size()), reinterpret_cast<const unsigned char *>(salt.constData()),
            size_t(salt.size()), n, r, p, 256ull << 20, reinterpret_cast<unsigned char *>(hash.data()), 32)
        != 1)
        throw Error(QStringLiteral("The password can't be hashed."));
    return hash;
}

constexpr int nonceSize = 12, tagSize = 16;

auto *bytesOf(QByteArray &array)
{
    return reinterpret_cast<unsigned char *>(array.data());
}

auto *bytesOf(const QByteArray &array)
{
    return reinterpret_cast<const unsigned char *>(array.constData());
}

}

bool isSamePassword(const QString &one, const QString &other)
{
    return plainPassword(one) == plainPassword(other);
}

QString hashPassword(const QString &password)
{
    if (plainPassword(password).isEmpty())
        throw texts.error("MSG_EMPTY_PASSWORD");
    if (password.trimmed().size() > longestPassword)
        throw texts.error("MSG_LONG_PASSWORD", longestPassword);
    // A new salt each time gives the same password another hash, so two hashes can't be compared
    // with each other, only a password with a hash by verifyPassword().
    const QByteArray salt = randomBytes(16);
    // The numbers in the text must be those passed to scrypt(), because verifyPassword() goes by
    // the text alone. Base64 has no "$", so splitting there always gives six parts.
    return QStringLiteral("scrypt$16384$8$1$%1$%2")
        .arg(QString::fromLatin1(salt.toBase64()), QString::fromLatin1(scrypt(password, salt, 16384, 8, 1).toBase64()));
}

bool verifyPassword(const QString &password, const QString &hash)
{
    const QStringList parts = hash.split('$');
    if (parts.size() != 6 || parts.first() != "scrypt")
        return false;
    const QByteArray stored = QByteArray::fromBase64(parts.at(5).toLatin1());
    const QByteArray mine = scrypt(password, QByteArray::fromBase64(parts.at(4).toLatin1()), parts.at(1).toULongLong(),
        parts.at(2).toULongLong(), parts.at(3).toULongLong());
    // CRYPTO_memcmp reads the same count from both, hence the sizes first: a damaged text may
    // decode to fewer than 32 bytes. Its time doesn't tell where they differ.
    return stored.size() == mine.size() && CRYPTO_memcmp(stored.constData(), mine.constData(), size_t(mine.size())) == 0;
}

QString Encrypt(const QString &text)
{
    if (text.isEmpty())
        return {};
    const QByteArray plain = text.toUtf8(), secret = key();
    // GCM must not meet the same nonce twice under one key, so each call draws its own, and equal
    // texts come out different.
    QByteArray result = randomBytes(nonceSize);
    QByteArray cipher(plain.size(), 0), tag(tagSize, 0);
    std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    int length = 0;
    if (EVP_EncryptInit_ex(context.get(), EVP_aes_256_gcm(), nullptr, bytesOf(secret), bytesOf(std::as_const(result))) != 1
        || EVP_EncryptUpdate(context.get(), bytesOf(cipher), &length, bytesOf(plain), int(plain.size())) != 1
        || EVP_EncryptFinal_ex(context.get(), bytesOf(cipher) + length, &length) != 1
        || EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_GET_TAG, tagSize, tag.data()) != 1)
        throw Error(QStringLiteral("The text can't be encrypted."));
    // Nonce, cipher, tag: a text of five plain letters makes 12 + 5 + 16 = 33 bytes, or 44
    // characters. Decrypt() cuts by the same sizes.
    return QString::fromLatin1((result + cipher + tag).toBase64());
}

QString Decrypt(const QString &text)
{
    if (text.isEmpty())
        return {};
    const QByteArray all = QByteArray::fromBase64(text.toLatin1()), secret = key();
    const QByteArray nonce = all.left(nonceSize), cipher = all.mid(nonceSize, all.size() - nonceSize - tagSize);
    QByteArray tag = all.right(tagSize), plain(qMax<qsizetype>(1, cipher.size()), 0);
    std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    int length = 0, rest = 0;
    // The size is tested before OpenSSL gets the pieces. The final call compares the tag, and
    // until it succeeds the plain text can't be relied on, so none is returned. Another key and an
    // altered text end in the same error.
    if (all.size() < nonceSize + tagSize
        || EVP_DecryptInit_ex(context.get(), EVP_aes_256_gcm(), nullptr, bytesOf(secret), bytesOf(nonce)) != 1
        || EVP_DecryptUpdate(context.get(), bytesOf(plain), &length, bytesOf(cipher), int(cipher.size())) != 1
        || EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_SET_TAG, tagSize, tag.data()) != 1
        || EVP_DecryptFinal_ex(context.get(), bytesOf(plain) + length, &rest) != 1)
        throw texts.error("MSG_OTHER_KEY");
    return QString::fromUtf8(plain.constData(), length + rest);
}

bool isSignedBy(const QByteArray &publicKey, const QByteArray &content, const QByteArray &signature)
{
    const std::unique_ptr<BIO, decltype(&BIO_free)> pem(BIO_new_mem_buf(publicKey.constData(), int(publicKey.size())), BIO_free);
    const std::unique_ptr<EVP_PKEY, decltype(&EVP_PKEY_free)> key(
        PEM_read_bio_PUBKEY(pem.get(), nullptr, nullptr, nullptr), EVP_PKEY_free);
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    // A public key that can't be read leaves key null, and the answer is false.
    const bool valid = key && EVP_DigestVerifyInit(context.get(), nullptr, EVP_sha256(), nullptr, key.get()) == 1
        && EVP_DigestVerify(context.get(), bytesOf(signature), size_t(signature.size()), bytesOf(content), size_t(content.size()))
            == 1;
    // Failures stay in OpenSSL's error queue for this thread, where a later call could take them
    // for its own.
    ERR_clear_error();
    return valid;
}

void setKeyFile(const QString &path)
{
    keyPath = path;
}

void createKeyFile()
{
    // Never replaces a key: what was encrypted with the old one couldn't be read any more.
    if (QFile::exists(keyPath))
        return;
    if (const QString reason = saveFile(keyPath, randomBytes(32), QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup);
        !reason.isEmpty())
        throw texts.error("MSG_KEY_FILE", keyPath, reason);
}
