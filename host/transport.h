// The ends of the road to the customs service. The service provider's program carries the messages; it takes what is to be
// sent from a folder, and gives back in files what was answered and asked:
//
//     sendOutbox("/srv/gateway/out", print);
//     receiveFile("/srv/gateway/in/0042.txt", print);
//
// Either may be killed at any moment and started again: no message is lost, and none counts twice.
#pragma once

#include <functional>

class QString;

using Output = std::function<void(const QString &line)>; // one for each message

// Moves the outbox's signed files to the folder, each whole, and marks their messages as sent. Both return false when there
// was a message that couldn't be handled; the others were.
bool sendOutbox(const QString &folder, const Output &report);

// Takes in rows in the form of writeRecords(), and of these received messages alone: M_GQUERY, M_MD, M_OMA, M_DN and M_RV
// with the rows below them, and answers to what was sent:
//
//     MSG_LOG
//       SID            HARBOURLINE
//       ICR            MVE6CM0000012         the interchange that is answered
//       RESPONSE_TYPE  ACK                   or SE, AE: errors of syntax or content; UD: not delivered
//       M_ACK
//         ICR          G2600000500
//         ACK_DESC     Accepted
bool receiveFile(const QString &path, const Output &report);
