// Signing: validated messages become signed, encrypted interchanges in the outbox.
#pragma once

#include "vexo_comm/messagetypes.h"

class QWidget;

struct SignResult
{
    enum Outcome { Signed, Failed, Skipped };
    MessageKey message;
    Outcome outcome = Skipped;
    QString reason; // why it failed or was left out, in the user's language
};

// Asks for the pass phrases, signs with progress and a way to cancel, and tells the result. Returns when all is done, and
// never throws. The messages must have passed the caller's checks (validated, not sent, right to sign).
//
// Each message's TOTALLOCK is taken here, and released on every path: callers don't set it. A message that anyone has open
// is left out, so an editor saves and removes its user from LOCK_USR before it calls.
QList<SignResult> signMessages(const QList<MessageKey> &messages, QWidget *parent);

// Signs without asking anything, with the key and pass phrase stored for the message's company (SIGNCA, SIGNSN, SIGNPWD).
SignResult signUnattended(const MessageKey &message);
