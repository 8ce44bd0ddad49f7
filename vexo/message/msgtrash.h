// Outbox and trash: what lies in them, and taking it out again. All of it works without the explorer's window.
#pragma once

#include "vexo_comm/vexo_common.h"

// Flags the message as deleted and files it in the trash; a signature is removed first. False when that failed, which the
// user has been told.
bool DelMsgFromMsgFolder(const MessageKey &message);

// These take the entry's number in the message log. Failures are told to the user.
bool RestoreMsgFromTrashBox(int UR);
void PhyDel_Msg(const QVariantList &URs); // for good, by the hundred: each hundred whole or not at all
void Delete_Outbox(int UR); // removes the signature of an outgoing message; throws Error

// The same for a message that may or may not have been put in the outbox.
void removeSignature(const MessageKey &message);
// Takes out what was signed before and is replaced in this transaction.
void withdrawFromOutbox(Transaction &transaction, const MessageKey &message);
void takeOutOfTrash(const MessageKey &message);
