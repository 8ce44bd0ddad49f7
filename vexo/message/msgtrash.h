// Outbox and trash: what lies in them, and taking it out again. All of it works without the explorer's window.
#pragma once

#include "vexo/message/msgstate.h"

// All of these change messages by the hundred: each hundred whole or not at all. One that is refused keeps no other back.
// Failures are told to the user, and end the command: then they return false.

// Flags messages of one type as deleted and files them in the trash; signatures are removed first.
bool DelMsgFromMsgFolder(const QList<MessageKey> &messages, Refusals &refused);

// These take entries by their numbers in the message log.
bool RestoreMsgFromTrashBox(const QVariantList &URs);
bool PhyDel_Msg(const QVariantList &URs); // for good
bool Delete_Outbox(const QVariantList &URs); // removes the signatures of outgoing messages

// Removes the signature of a message that may or may not have been put in the outbox; throws Error.
void removeSignature(const MessageKey &message);
// Takes out what was signed before and is replaced in this transaction.
void withdrawFromOutbox(Transaction &transaction, const MessageKey &message);
void takeOutOfTrash(const MessageKey &message);
