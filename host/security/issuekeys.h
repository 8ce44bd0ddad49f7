// Makes keys and certificates on the spot, for the demo and for tests.
#pragma once

#include "platform/service/security.h"

#include <memory>

// A certificate authority of its own; all that it issues is installed at once.
class KeyIssuer
{
public:
    explicit KeyIssuer(const QString &code = "DS", const QString &name = "Demo Certification Authority");
    ~KeyIssuer();

    // A signing key under a pass phrase. It is valid until so many days from now, since `age` days.
    KeyEntry signingKey(const QString &company, const QString &holder, const QString &passPhrase, int days = 3650, int age = 1);

    // The customs service, for which messages are encrypted; returns its distinguished name. Its private key goes to
    // customs.key in the key folder, so that the messages can be read. The certificate is valid since `age` days.
    QString customs(const QString &name, int days = 3650, int age = 1);

private:
    struct Authority;
    std::unique_ptr<Authority> m_authority;
};

// All that the demo's company needs to sign and send: its key, also for signing unattended, and the customs service's
// certificate. Its CMPY row must be there.
KeyEntry issueDemoKeys(const QString &company, const QString &holder, const QString &passPhrase);
