// What customs have said under one reference belongs together, also when it comes back from the archive.
#include "platform/data/archive.h"
#include "platform/data/messagerows.h"
#include "vexo_comm/vexo_common.h"

// Brings messages back from the archive's tables into the live ones, once for the type's own code
// and once for its partner's, unless that is empty. The keys are collected first, and the same
// keys then pick the rows to copy and the rows to stamp with RESTOREDDT.
void TVexo_common::restoreRelated(const MessageType &type, const QList<QVariantList> &references)
{
    for (const char *code : {type.code, type.partner}) {
        if (!*code)
            continue;
        const QString table = messageType(code).table;
        // A RID and ICR that the live table already has is left out, so nothing is copied twice.
        const Where missing = Where()
                                  .in({"RID", type.reference}, references)
                                  .raw("NOT EXISTS (SELECT 1 FROM " + table + " H WHERE H.RID = A.RID AND H.ICR = A.ICR)");
        QList<MessageKey> messages;
        for (const Row row : Connection::instance().read(
                 "SELECT RID, ICR FROM ARCHIVE." + table + " A" + missing.clause(), missing.values(), {table}))
            messages << MessageKey::of(code, row);
        if (messages.isEmpty())
            continue;
        const Where which = MessageKey::anyOf(messages);
        copyMessages({table, which}, {.archive = Archive::name}, {});
        updateData(table, {{"RESTOREDDT", CurrentDT()}}, which);
    }
}
