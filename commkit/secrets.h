// Passwords: logins are kept as salted slow hashes, what must be read back is encrypted under the key file.
#pragma once

#include <QString>

// Trimmed and upper-cased first, as the login does. Throws Error for one that is empty, or longer than a login takes.
constexpr int longestPassword = 50;
QString hashPassword(const QString &password);
bool verifyPassword(const QString &password, const QString &hash);
bool isSamePassword(const QString &one, const QString &other); // for the login: who types it twice may do so in small letters

// AES-256-GCM with a random nonce, as Base64. Decrypt throws Error when the text was changed or the key is another one.
QString Encrypt(const QString &text);
QString Decrypt(const QString &text);

// Whether the signature (RSA over SHA-256) of the content was made with the private key that belongs to this public one, in PEM.
bool isSignedBy(const QByteArray &publicKey, const QByteArray &content, const QByteArray &signature);

// The key file: 32 random bytes, readable by the program's group. Set its path before the first use.
void setKeyFile(const QString &path);
void createKeyFile(); // unless there is one
