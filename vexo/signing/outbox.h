// Files a signed message in the outbox: its status, its line in the message log, and the file that is sent.
#pragma once

#include "vexo_comm/messagetypes.h"

#include <QDateTime>

struct SignedMessage
{
    MessageKey message;
    QString company;
    QString reference; // interchange control reference
    int sequence = 0; // message sequence number
    QDateTime declared;
    QString signer;
    QString receiver; // mail address
    QString file; // the encrypted message
    int status = 0; // as it was when the message was read
};

// All of it or nothing; throws Error, also when the message was changed or sent since it was read. What the outbox held of
// it before is replaced. The file itself is the caller's.
void fileInOutbox(const SignedMessage &message);

// "MVE4B050000042": the year's last digit, the month as 1 to C, the day, and the company's counter.
QString interchangeReference(const QDate &date, int number);
// Takes the company's next reference; empty when none could be issued. A number is never used twice, whatever becomes of
// its message.
QString GetICRNo(const QString &company);

// The part of a company's id before the gateway's own mail domain; empty when it is of another one. Without a domain of its
// own the gateway knows companies by their whole id.
QString mailbox(const QString &address);
