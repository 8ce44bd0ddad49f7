// The carrier's replies to what the customs service asks, demands and detains:
//
//     openResponse(query);                        in words; the reply is made unless there is one
//     openAcknowledgement(notice);                the same for a detention notice or a release voucher
//     replyByNew(query, "EMCM01", this);          by a manifest that is begun for it
//     replyByExisting(query, {"EMCM01", {umr}});  by one that is there
//
// Each tells the user why it can't be.
#pragma once

#include "vexo_comm/vexo_common.h"

class QWidget;

// Customs correct a message by another one under its reference: the one that holds.
Row newest(const QString &table, const Where &received);

// The items of the notice that an acknowledgement is to name, when it doesn't yet.
Fields itemsSince(const Row &receipt);

void openResponse(const MessageKey &question);
void openAcknowledgement(const MessageKey &notice);
// True when the reply is open now.
bool replyByNew(const MessageKey &question, const QString &messageType, QWidget *parent);
bool replyByExisting(const MessageKey &question, const MessageKey &reply);

// Writes into a manifest or an empty-container message what it answers, and takes its validation back.
void linkReply(const MessageKey &reply, const MessageKey &question);
