// Frees messages that this program has locked for itself, whatever happens meanwhile.
#pragma once

#include "platform/data/release.h"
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
    ~MessageLock() { release({m_message}); }

    static void release(const QList<MessageKey> &messages)
    {
        ::release([=] { aVexo_common->FreeTotalLocks(messages); });
    }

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
    ~MessageLocks() { release(); }

    bool contains(const MessageKey &message) const { return m_held.contains(message); }
    void release(const MessageKey &message) // before the others
    {
        if (m_held.removeOne(message))
            MessageLock::release({message});
    }
    void release()
    {
        if (!m_held.isEmpty())
            MessageLock::release(std::exchange(m_held, {}));
    }

private:
    QList<MessageKey> m_held;
};
