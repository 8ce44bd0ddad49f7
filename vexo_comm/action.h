// action() as the manifest modules call it: their entries in the system log carry one name.
#pragma once

#include "commkit/action.h"

inline bool action(const LogEntry &entry, const std::function<void(Transaction &)> &work)
{
    return action("VEXO", entry, work);
}
inline void logAction(const LogEntry &entry, bool success, const QString &reason = {})
{
    logAction("VEXO", entry, success, reason);
}
