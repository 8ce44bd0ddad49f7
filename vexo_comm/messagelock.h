// Frees a message that this program has locked for itself, whatever happens meanwhile:
//
//     if (!aVexo_common->TakeTotalLock(message))
//         ... someone else has it
//     const MessageLock lock(message);
#pragma once

#include "vexo_comm/vexo_common.h"

class MessageLock
{
public:
    explicit MessageLock(const MessageKey &message) : m_message(message) { }
    MessageLock(const MessageLock &) = delete;
    MessageLock &operator=(const MessageLock &) = delete;
    ~MessageLock()
    {
        try {
            aVexo_common->SetTotalLock(m_message, false);
        } catch (const Error &error) {
            qWarning("%s stays locked: %s", qPrintable(m_message.text()), error.what());
        }
    }

private:
    MessageKey m_message;
};
