// The frame of every command that changes something: one transaction, one log entry, one error box.
//
//     return action("VEXO", {texts, "SYS_SAVE_MASTER", {masterId, umr}}, [&](Transaction &t) {
//         bills.updateBatch();
//         resetToPrepared(t, umr);
//     });
#pragma once

#include "commkit/common.h"
#include "commkit/CustDialogs.h"
#include "platform/data/connection.h"

struct LogEntry
{
    const Texts &texts;
    QString key; // of the text in the system's language; a failure takes key + "_FAIL" with the reason as last argument
    QVariantList arguments;
    QString category = "OPERATION";
    TMsgDlgType box = mtError;
    QString failure; // what the box says before the reason; may be empty
};

// Commits and logs SUCCESS; or rolls back, logs FAILED, shows the error once and returns false. `service` is the module's
// name in the system log.
bool action(const QString &service, const LogEntry &entry, const std::function<void(Transaction &)> &work);
void logAction(const QString &service, const LogEntry &entry, bool success, const QString &reason = {});
