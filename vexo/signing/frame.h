// An interchange in the making: the envelope that all messages have, and the translation of their lines.
#pragma once

#include "commkit/Transdll_Ex.h"
#include "vexo/signing/build.h"
#include "vexo/signing/lines.h"

#include <map>

struct Outgoing;

class Frame
{
public:
    // Without a character set it is the one that the system's parameters give this type of message.
    Frame(const Outgoing &type, const MessageKey &message, const EnvelopeData &envelope, const QString &charSet = {});

    const MessageKey &message;
    const EnvelopeData &envelope;
    Lines lines;

    // Names what comes next by the key of its text: a failure is told with it.
    void step(const char *key) { m_step = key; }
    [[noreturn]] void stop(); // the step failed, there is no more to say

    void open(const Row &header); // before the body
    void close(); // after it
    // Manifests are translated in parts as they are written, so that no list grows with them: each part has a map of its own.
    // Other messages are translated whole by close().
    void translate(int part);

    Interchange finished() const;
    bool isDeclaredRightly() const; // its character set has every character that it holds
    BuildError failure(const QString &reason) const;
    void keepForDebugging() const;

private:
    void translate(const QString &map);
    void progress(int steps) const;
    BuildError failure(int code, const QString &user, const QString &log) const;

    const Outgoing &m_type;
    const QString m_charSet;
    const char *m_step = "ERR_GETDATA";
    EdiSyntax m_syntax;
    std::map<QString, EdiMap> m_maps;
    Interchange m_interchange;
    int m_segments = 0; // from UNH on
    QByteArray m_written; // all lines, kept for debugging
};

// What one message says between its security header and its signature.
void writeManifest(Frame &frame); // also empty containers and deletions of bills
void writeQueryResponse(Frame &frame);
void writeAcknowledgement(Frame &frame);
void writeCarrierInformation(Frame &frame);
