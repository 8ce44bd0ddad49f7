// Moves messages that have grown old into the archive, and brings them back from there.
#pragma once

#include "vexo_comm/messagetypes.h"

#include <QDateTime>

// Goes through all types of messages, some at a time: copied first, then deleted here. What an interrupted run has left
// in both places the next one takes up. What was changed or restored lately stays, and what is locked, open, in the outbox or the
// trash, or waits for an answer.
//
//     ArchiveRun run(250);
//     while (run.next())
//         ; // others have a turn here
class ArchiveRun
{
public:
    explicit ArchiveRun(int atOnce); // what is older than the days in ARCHIVE/RETENTION
    bool next(); // false when all is done
    const QStringList &results() const { return m_results; } // a line for each type that had old messages
    bool isComplete() const { return m_complete; } // nothing failed

private:
    QList<MessageKey> findOld(const Where &among = {}) const;
    void finishType();

    const int m_atOnce;
    const QDateTime m_before;
    QList<MessageType> m_types; // still to come
    QList<MessageKey> m_old; // of the first of them
    int m_moved = 0;
    QStringList m_results;
    bool m_complete = true;
};

// Brings archived messages back, each whole or not at all, in the place of what is here under its key unless that has changed since
// it came back. Says of each that it couldn't bring back why not; the archive stays as it is.
QStringList restoreMessages(const MessageType &type, const QList<Row> &archived);
