#include "vexo/signing/build.h"

namespace {

// Customs know the keys of some authorities under another code than the one they are registered by.
constexpr struct
{
    const char *registered, *known;
} authorities[] {{"DZ", "D5"}, {"D7", "DS"}, {"DX", "D2"}};

}

Signer signerOf(const KeyEntry &key, const CertificateData &certificate)
{
    QString authority = key.authority;
    for (const auto &[registered, known] : authorities)
        if (sameText(key.authority, registered))
            authority = known;
    return {.keyName = (authority + key.serialNumber).left(35),
        .authId = certificate.authenticationId.left(17),
        .authName = certificate.name.left(35),
        .caOrgName = certificate.issuerOrganisation.left(35),
        .srn = certificate.subscriber.left(35)};
}
