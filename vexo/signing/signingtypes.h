// What differs between the six outgoing message types when they are signed and filed, and how texts name a message.
#pragma once

#include "vexo_comm/messagetypes.h"

// A message's line in the outbox.
struct OutboxTexts
{
    QString subject, details;
};

struct SigningType
{
    const char *code;
    const char *counted[2]; // tables whose rows each make a step of the progress
    const char *inUse; // what the user is told when someone else has the message,
    const char *inUseBy; // and the columns that the text names
    const char *subject; // names the message in a mail,
    const char *subjectBy; // by these columns
    const char *related, *reference; // columns that the message log keeps as UXR and REF_NO
    bool staysSent; // keeps its sent bit when it is signed again
    bool declares; // stores the declaration date
    OutboxTexts (*outboxTexts)(const MessageKey &message, const Row &header);
};

const SigningType &signingType(const QString &code); // throws Error for any other type

QString lockedText(const MessageKey &message, const Row &header);
// "Cargo manifest 4M0ABC1210001": for the user, the system log (`language` gsSysLang) or, always in English, the mail.
QString messageSubject(const MessageKey &message, const Row &header, const QString &language);
QString mailSubject(const MessageKey &message, const Row &header);
