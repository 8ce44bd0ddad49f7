// Frees messages that this program has locked for itself, whatever happens meanwhile.
#pragma once

#include "vexo_comm/vexo_common.h"

//     if (!aVexo_common->TakeTotalLock(message))
//         ... someone else has it
//     const MessageLock lock(message);
class MessageLock
{
public:
    explicit MessageLock(const MessageKey &message) : m_message(message) { }
    MessageLock(const MessageLock &) = delete;
    MessageLock &operator=(const MessageLock &) = delete;
    ~MessageLock() { aVexo_common->FreeTotalLocks({m_message}); }

private:
    MessageKey m_message;
};

// Locks as many messages of one type as it can.
class MessageLocks
{
public:
    explicit MessageLocks(const QList<MessageKey> &messages, bool refuseWhenOpen = true)
        : m_held(aVexo_common->TakeTotalLocks(messages, refuseWhenOpen))
    { }
    MessageLocks(const MessageLocks &) = delete;
    MessageLocks &operator=(const MessageLocks &) = delete;
    ~MessageLocks() { freeAll(); }

    bool contains(const MessageKey &message) const { return m_held.contains(message); }
    void free(const MessageKey &message) // before the others
    {
        if (m_held.removeOne(message))
            aVexo_common->FreeTotalLocks({message});
    }
    void freeAll()
    {
        if (!m_held.isEmpty())
            aVexo_common->FreeTotalLocks(std::exchange(m_held, {}));
    }

private:
    QList<MessageKey> m_held;
};
