// What may be done with a message in which state, and by whom.
#pragma once

#include "commkit/CustDialogs.h"
#include "vexo_comm/vexo_common.h"

struct MessageState
{
    bool deleted = false; // or gone
    bool totalLock = false;
    bool inUse = false; // open in somebody's editor
    int status = 0;
    QString party;
    Row header;

    // It waits in the outbox: a change takes its signature away.
    bool isSigned() const { return IsGeneralStatus(gsSigned, status) && !IsGeneralStatus(gsSent, status); }

    static MessageState of(const MessageType &type, const Row &header); // stored or listed
    // As it is in the database. Who is about to open it has it open nowhere, whatever an interrupted run has left.
    static MessageState now(const MessageKey &message, bool opening = false);
};

// Messages of one type as they are stored now, in that order, read together; one that is gone doesn't exist. What killed
// programs left locked is free again.
QList<Row> headersNow(const QList<MessageKey> &messages, bool opening = false);

enum class Act { Open, Delete, Sign, Export, Load, Duplicate, Print };

// Why not: a text of vexo_openform.lng, and the box that tells it.
struct Refusal
{
    const char *key;
    TMsgDlgType box;
};
const Refusal *refusal(Act act, const MessageType &type, const MessageState &state);

QString userNames(const QString &list); // "U1, U2"
// "in use by U1, U2", or "locked" when nobody in this list has the message open.
QString whoHasIt(const QString &users);

// With which of many messages something may be done, and one box that says why not with the others.
class Refusals
{
public:
    QList<Row> allowed(Act act, const QList<MessageKey> &messages); // their headers, as they are stored now
    bool isEmpty() const { return m_reasons.isEmpty(); }
    void tell() const;

private:
    QStringList m_reasons;
    TMsgDlgType m_box = mtInformation;
};

// Why a message can't be opened; empty when it can.
QString refusalToOpen(const MessageKey &message);
// Opening it would neither be refused nor take a signature away.
bool opensAtOnce(const MessageKey &message);
// Why a message can't be signed, its locks aside; empty when it can.
QString refusalToSign(const MessageKey &message);
QString refusalToSign(const MessageKey &message, const Row &header);

// Throws Error when a right is gone that a window or a question began with.
void requireRight(const QString &company, Right right);

// Validated, or as customs have it: while they want something of an acknowledged manifest, it has their status alone.
bool isExportable(int status);

// Customs have acknowledged it, and it has no next version: nobody may change it any more.
bool isConcluded(const QString &messageType, int status);

// It waits in the outbox, or customs have it: what is written into it now would be in no interchange.
bool isHandedOver(const MessageType &type, const MessageState &state);

// A change takes back the validation and whatever the customs service said of the last transmission. Of messages that are
// sent but once it stays known that they were.
int statusAfterChange(const MessageType &type, int status);

// Why not with all of them: the first obstacle among the messages listed. Empty when nothing stands in the way.
QString reasonAgainst(Act act, const MessageType &type, const QList<Row> &listed);

// The main window's commands for the messages selected; `reasons` says why it isn't the others.
Commands commandsFor(const MessageType &type, const QList<Row> &selected, Reasons &reasons);
