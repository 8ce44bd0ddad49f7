// Makes keys and certificates on the spot, for the demo and for tests.
#pragma once

#include "platform/service/security.h"

#include <memory>

// A certificate authority of its own, registered in CA_INFO; what it issues is registered in SIGN_KEY.
class KeyIssuer {
public:
    explicit KeyIssuer(const QString &authority = "DS", const QString &name = "Demo Certification Authority");
    ~KeyIssuer();

    // A signing key under a pass phrase. It is valid until so many days from now.
    KeyEntry signingKey(const QString &company, const QString &holder, const QString &passPhrase, int days = 3650);

    // Someone to encrypt for; returns the certificate's distinguished name. His private key lies beside the certificate,
    // under the same name with ".key", so that a reader can open what he was sent.
    QString receiver(const QString &name, int days = 3650);

private:
    struct Authority;
    std::unique_ptr<Authority> m_authority;
};

// All that the demo's company needs to sign and send: its key, also for signing unattended, and the customs service's address
// and certificate. Its CMPY row must be there.
KeyEntry issueDemoKeys(const QString &company, const QString &holder, const QString &passPhrase);
