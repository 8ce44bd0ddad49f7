// Brings certificates and keys into the key folder, and lists them in CA_INFO and SIGN_KEY.
#pragma once

#include "platform/service/security.h"

#include <functional>

// An authority whose certificates are trusted from now on, under the code that the customs service knows it by ("DS").
void installAuthority(const QByteArray &certificate, const QString &code);

// These need the certificate of their authority to be there already.
KeyEntry installSigningKey(const QByteArray &pkcs12, const QString &passPhrase, const QString &company);
QString installCustoms(const QByteArray &certificate); // all messages are encrypted for it; returns its distinguished name

// Finds out which of the three a file holds; `name` is an authority's code or a company's id. Asks before another holder takes
// the place of the customs service or of an authority. Keys are taken from those who may change companies, certificates from
// those who may change the options or, without a login, from the data folder's owner.
InstalledKey installKeyFile(const QString &path, const QString &name, const std::function<QString()> &askPassPhrase);
