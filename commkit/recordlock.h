// Holds a row for its user while it lives, for windows that one user at a time may edit: LOCK_USR names them.
//
//     const RecordLock lock("CMPY", {{"SID", company}}); // before the row is read
//     if (!lock.holder().isEmpty())
//         ... that user has it open: show it, but save nothing
//
// Messages, which several users may have open, keep a list there instead: see vexo_common.h.
#pragma once

#include "platform/data/routines.h"

class RecordLock
{
public:
    RecordLock(const QString &table, const Where &row);
    RecordLock(const RecordLock &) = delete;
    RecordLock &operator=(const RecordLock &) = delete;
    ~RecordLock();
    const QString &holder() const { return m_holder; } // empty when the row is this user's

private:
    QString m_table, m_holder;
    Where m_row;
};
