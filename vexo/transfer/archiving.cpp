#include "vexo/transfer/archiving.h"
#include "platform/data/archive.h"
#include "platform/data/messagerows.h"
#include "vexo/message/msgstate.h"
#include "vexo/message/msgsubject.h"
#include "vexo/message/msgtrash.h"
#include "vexo_comm/action.h"
#include "vexo_comm/messagelock.h"

#include <optional>

namespace {

const Texts texts("vexo_Restore.lng");
const Space archived {.archive = Archive::name};

constexpr int usualRetention = 180;

// What nobody works on, and what waits neither in the outbox nor in the trash, nor for its answer, which may still come to what
// seemed undelivered. Only where a sent message is final does its status tell whether customs have answered.
Where settled(const MessageType &type)
{
    Where where = type.rows();
    if (Catalogue::instance().table(type.table).has("DELETED"))
        where.is("DELETED", 0);
    if (type.outgoing)
        where.is("TOTALLOCK", 0)
            .is("LOCK_USR", "")
            .raw("(STATUS & 48) <> 32")
            .raw(type.sentIsFinal ? "(STATUS & 12) = 0" : "((STATUS & 4) = 0 OR (STATUS & 8) <> 0)"); // 4 signed, 8 sent
    return where;
}

// The archive holds the message as it is here, apart from what coming back from there changes. No clock is asked.
QString isArchived(const MessageType &type)
{
    static const QStringList own {"RESTOREDDT", "MODIFIEDUID", "DELETED", "TOTALLOCK", "LOCK_USR"};
    const Table &table = Catalogue::instance().table(type.table);
    QStringList same;
    for (const QString &column : table.names())
        if (!own.contains(column))
            same << QStringLiteral("A.%1 %3 %2.%1") // PostgreSQL looks into an index for "=" alone
                        .arg(column, table.name, table.key.contains(column) ? "=" : "IS NOT DISTINCT FROM");
    return QStringLiteral("EXISTS (SELECT 1 FROM %1.%2 A WHERE %3)").arg(Archive::name, table.name, same.join(" AND "));
}

// Somebody may open a message while it is being copied: then it stays.
int move(const MessageType &type, const QList<MessageKey> &messages)
{
    if (messages.isEmpty())
        return 0;
    const Where which = MessageKey::anyOf(messages);
    copyMessages({type.table, which}, {}, archived);
    if (type.isOnePerCompany())
        return int(messages.size()); // a copy is kept of it, but the company goes on with its own
    return deleteMessages({type.table, Where(which).all(settled(type)).raw(isArchived(type))});
}

// What was done since a message came back stays: it was changed, signed, sent or answered. Only of a company's own data, which
// never leaves, an older version may be wanted.
void requireUnchanged(const MessageType &type, const MessageKey &message, bool inTrash)
{
    // An answer that is signed again looks as it did when it was sent.
    if (countRows("MSG_LOG", message.inLog().raw("UR IN (SELECT UR FROM MSG_FLDR WHERE FLDR_CODE = 'OUTBOX')")))
        throw texts.error("MSG_IN_OUTBOX");
    lockRows(type.table, message.where(), type.key); // who answers it at this moment has to be heard, too
    Where changed = message.where().raw("NOT " + isArchived(type));
    if (type.isOnePerCompany())
        changed.raw("RESTOREDDT IS NOT NULL");
    if (countRows(type.table, changed))
        throw texts.error(inTrash ? "MSG_CHANGED_IN_TRASH" : "MSG_CHANGED");
}

void restore(const MessageType &type, const MessageKey &message)
{
    const Row here = message.header();
    std::optional<MessageLock> lock;
    if (type.outgoing && here.exists()) {
        if (!aVexo_common->TakeTotalLock(message))
            throw texts.error("MSG_LOCKED");
        lock.emplace(message);
    }
    Transaction transaction;
    takeOutOfTrash(message);
    if (here.exists())
        requireUnchanged(type, message, here.has("DELETED") && here.toBool("DELETED"));
    copyMessages({type.table, message.where()}, archived, {});
    Fields fields {{"RESTOREDDT", CurrentDT()}};
    if (type.outgoing)
        fields << Fields {{"TOTALLOCK", false}, {"LOCK_USR", ""}};
    updateData(type.table, fields, message.where());
    if (const Row header = message.header(); header.has("MODIFIEDUID") && header.isNull("MODIFIEDUID"))
        updateData(type.table, {{"MODIFIEDUID", header.value("CREATEDUID")}}, message.where());
    transaction.commit();
}

int retention()
{
    const int days = Host::instance().data->parameter("ARCHIVE", "RETENTION").toInt();
    return days > 0 ? days : usualRetention;
}

}

ArchiveRun::ArchiveRun(int atOnce) : m_atOnce(atOnce), m_before(CurrentDT().addDays(-retention())), m_types(archivedTypes()) { }

QList<MessageKey> ArchiveRun::findOld(const Where &among) const
{
    const MessageType &type = m_types.first();
    Where where = settled(type).all(among).compare(type.aged, "<", m_before);
    for (const char *since : {"MODIFIEDDT", "RESTOREDDT"})
        if (Catalogue::instance().table(type.table).has(since))
            where.raw(QStringLiteral("(%1 IS NULL OR %1 < ?)").arg(since), {m_before});
    if (type.isOnePerCompany())
        where.raw("NOT " + isArchived(type));
    if (*type.due) // a question waits for our reply until its last day, unless customs have corrected it
        where.raw(QStringLiteral("((STATUS & %1) <> 0 OR %2 < ? OR EXISTS (SELECT 1 FROM %3 N WHERE N.RID = %3.RID"
                                 " AND N.%4 = %3.%4 AND N.RECEIVEDDT > %3.RECEIVEDDT))")
                      .arg(esReplied)
                      .arg(type.due, type.table, type.reference),
            {CurrentDT().date()});
    for (const char *code : {type.code, type.partner}) // a notice and its vouchers say together whether cargo is detained
        if (*type.partner)
            where.raw(QStringLiteral("NOT EXISTS (SELECT 1 FROM %1 O WHERE O.RID = %2.RID AND O.DN_REFNO = %2.DN_REFNO"
                                     " AND (O.DELETED = 1 OR O.RECEIVEDDT >= ? OR O.RESTOREDDT >= ?))")
                          .arg(messageType(code).table, type.table),
                {m_before, m_before});
    QList<MessageKey> old;
    // A correction never goes before what it corrects.
    for (const Row row : selectRows(type.table, where, type.aged, type.key))
        old << MessageKey::of(type.code, row);
    return old;
}

bool ArchiveRun::next()
{
    const Archive archive;
    for (; m_old.isEmpty(); m_types.removeFirst()) {
        if (m_types.isEmpty())
            return false;
        m_old = findOld();
        if (!m_old.isEmpty())
            break;
    }
    const MessageType &type = m_types.first();
    const QList<MessageKey> found = m_old.mid(0, m_atOnce);
    const QList<MessageKey> messages = findOld(MessageKey::anyOf(found)); // without what was changed since the run began
    m_old.remove(0, found.size());
    try {
        m_moved += move(type, messages);
    } catch (const Outage &) {
        throw;
    } catch (const Error &) { // one of them is at fault
        for (const MessageKey &message : messages)
            try {
                m_moved += move(type, {message});
            } catch (const Error &error) {
                m_complete = false;
                logAction({texts, "SYS_ARCHIVE_ONE", {messageName(message, message.header(), true)}}, false, error.text());
            }
    }
    if (m_old.isEmpty())
        finishType();
    return true;
}

void ArchiveRun::finishType()
{
    const MessageType type = m_types.takeFirst();
    if (m_moved) {
        logAction({texts, "SYS_ARCHIVE", {aVexo_common->GetMsgName(type.code, true), m_moved}}, true);
        m_results << texts("SYS_ARCHIVE", aVexo_common->GetMsgName(type.code), m_moved);
    }
    m_moved = 0;
}

QStringList restoreMessages(const MessageType &type, const QList<Row> &rows)
{
    const Archive archive;
    QStringList failures;
    QList<Row> restored;
    for (const Row &row : rows) {
        const LogEntry log {texts, "SYS_RESTORE", {messageName(type.code, row, true)}};
        try {
            if (!Host::instance().data->accessAllowed("VEXO", row.text(type.party), Right::OpenOrCreate))
                throw texts.error("MSG_NO_RIGHT");
            restore(type, MessageKey::of(type.code, row));
            restored << row;
            logAction(log, true);
        } catch (const Error &error) {
            logAction(log, false, error.text());
            failures << messageName(type.code, row) + ": " + error.text();
        }
    }
    if (restored.isEmpty() || !*type.logReference)
        return failures;
    try {
        Transaction transaction;
        QList<MessageKey> messages;
        QList<QVariantList> references;
        for (const Row &row : std::as_const(restored)) {
            messages << MessageKey::of(type.code, row);
            references << QVariantList {row.value(type.party), row.value(type.reference)};
        }
        if (!type.outgoing)
            TVexo_common::restoreRelated(type, references);
        TVexo_common::renewGovtStatus(type, MessageKey::anyOf(messages));
        transaction.commit();
    } catch (const Error &error) {
        failures << error.text();
    }
    return failures;
}
