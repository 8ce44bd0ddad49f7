// What customs ask, demand and detain counts as answered for as long as an answer to it stands.
#pragma once

#include "platform/data/records.h"
#include "vexo_comm/messagetypes.h"

// The interchange has reached customs; `entry` is its row of the log.
void noteAnswers(const MessageKey &message, const Row &header, const Row &entry);
// They have refused it, or never got it.
void takeBackAnswers(const MessageKey &message, const Row &entry);
// They are about to ask this, perhaps not for the first time.
void reopenAnswers(const MessageType &type, const Record &question);
