// Turns a stored message into the interchange that is then signed and sent.
#pragma once

#include "commkit/common.h"
#include "platform/service/security.h"
#include "vexo_comm/messagetypes.h"

#include <functional>

// Whose key signs: the values of the interchange's security header.
struct Signer
{
    QString keyName; // certificate authority's code and serial number
    QString authId;
    QString authName;
    QString caOrgName;
    QString srn;
};

// The values of a certificate, cut to the widths that the message allows.
Signer signerOf(const KeyEntry &key, const CertificateData &certificate);

// What an interchange says besides the message's own rows.
struct EnvelopeData
{
    QString reference; // the interchange control reference: MVE4B050000042
    QDateTime declared; // the declaration moment, used for every date in the interchange
    Signer signer;
    // Called on the way: 15 steps for the message, and one for each bill and each consignment of a manifest. A message whose
    // usual character set lacks some of its characters is built twice.
    std::function<void()> progress = [] {};
    QString debugFolder = {}; // when set, the lines of every part and their translation stay there
};

// An interchange before signing, one line without a line end:
//
//     UNB+...'UNH+...'USH+...'<body>'UST+01+3'USR+X'UNT+...'UNZ+...'
//
// What is signed reaches from "USH" to before "UST"; the signature takes the place of the X.
struct Interchange
{
    QByteArray text;
    QString sender; // the company whose message it is
    int sequence = 0; // the message sequence number that went into the interchange
    bool inParts = false; // a manifest, translated part by part: its file ends with a line break
};

// A message that could not be built. Its texts name the step that failed.
class BuildError : public Error
{
public:
    BuildError(int code, const QString &user, const QString &log) : Error(user, {}, log), code(code) { }
    int code; // never 0
};

// Reads the message's rows and builds its interchange; throws BuildError.
Interchange buildInterchange(const MessageKey &message, const EnvelopeData &envelope);
