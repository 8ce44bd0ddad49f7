#include "vexo/message/msgtrash.h"
#include "commkit/guard.h"
#include "commkit/progress.h"
#include "platform/data/messagerows.h"
#include "platform/service/commands.h"
#include "vexo/message/msgsubject.h"
#include "vexo_comm/action.h"

#include <QFileInfo>

namespace {

const Texts texts("vexo_openform.lng");

using Messages = QMap<QString, QList<MessageKey>>; // by type

// Entries of the message log by their folder: "OUTBOX", or the message's type for the trash. They are always locked before
// messages are: of two users who do opposite things with one message, the second waits and then finds it gone. If each held
// what the other needs, the database would stop one of them.
Rows lockEntries(const Where &filed)
{
    const Rows folders = lockRows("MSG_FLDR", filed, "UR");
    return folders.isEmpty() ? Rows() : selectRows("MSG_LOG", Where().in("UR", folders.values("UR")));
}

// Those that a user has chosen.
Rows lockEntries(const Where &filed, Right right)
{
    const Rows entries = lockEntries(filed);
    if (entries.isEmpty())
        throw texts.error("MSG_ENTRY_GONE");
    for (const Row entry : entries)
        requireRight(entry.text(messageType(entry.text("MSG_ID")).party), right);
    return entries;
}

Rows lockEntries(const QList<MessageKey> &messages, const QString &folder)
{
    const Where which = MessageKey::inLog(messages);
    return lockEntries(Where {{"FLDR_CODE", folder}}.raw("UR IN (SELECT UR FROM MSG_LOG" + which.clause() + ")", which.values()));
}

void removeEntries(const Rows &entries)
{
    if (entries.isEmpty())
        return;
    const Where which = Where().in("UR", entries.values("UR"));
    deleteData("MSG_FLDR", which);
    deleteData("MSG_LOG", which);
}

// The messages behind these entries.
Messages messagesOf(const Rows &entries)
{
    Messages all;
    for (const Row entry : entries)
        all[entry.text("MSG_ID")] << MessageKey::ofLog(entry);
    return all;
}

// A notice or voucher that went along with another has no entry of its own. It comes back with any of its reference, and goes for
// good with the last one. To be called when these entries are gone.
void addPartners(Messages &messages, const Rows &entries, bool forGood = false)
{
    QList<QVariantList> references;
    QStringList types;
    for (const Row entry : entries)
        if (const MessageType &type = messageType(entry.text("MSG_ID")); *type.partner) {
            references << QVariantList {entry.value("RID"), entry.value("REF_NO")};
            types = {type.code, type.partner};
        }
    for (const QString &code : std::as_const(types)) {
        const QString table = messageType(code).table;
        const QString other = forGood
            ? QStringLiteral("L.REF_NO = %1.DN_REFNO AND L.MSG_ID IN ('%2')").arg(table, types.join("', '"))
            : QStringLiteral("L.ICR = %1.ICR AND L.MSG_ID = '%2'").arg(table, code);
        const QString inTrash = "EXISTS (SELECT 1 FROM MSG_LOG L WHERE L.RID = " + table + ".RID AND " + other
            + " AND EXISTS (SELECT 1 FROM MSG_FLDR F WHERE F.UR = L.UR AND F.FLDR_CODE = L.MSG_ID))";
        const Where alone = Where {{"DELETED", 1}}.in({"RID", "DN_REFNO"}, references).raw("NOT " + inTrash);
        for (const Row row : selectRows(table, alone))
            if (const MessageKey message = MessageKey::of(code, row); !messages[code].contains(message))
                messages[code] << message;
    }
}

// The entries go with the transaction; the signed files go when that has succeeded.
void withdraw(Transaction &transaction, const Rows &entries, const QString &names)
{
    if (entries.isEmpty())
        return;
    removeEntries(entries);
    QStringList files;
    for (const Row entry : entries) // each workstation has its own way to the data folder, and a copy of it has its own files
        if (const QString stored = QFileInfo(entry.text("FILENAME")).fileName(); !stored.isEmpty())
            files << WorkPath + stored;
    transaction.afterCommit([files, names] {
        QStringList left = files;
        left.removeIf([](const QString &file) { return QFile::remove(file); });
        logAction({texts, "SYS_DEL_SIGNATURE", {files.join(", "), names}}, left.isEmpty(), left.join(", "));
        logAction({texts, "SYS_DEL_OUTBOX1", {names}}, true);
    });
}

// Takes signatures back, and what the outbox has of these messages.
void unsign(Transaction &transaction, const Messages &messages, const Rows &entries)
{
    QStringList names;
    for (const auto &[code, keys] : messages.asKeyValueRange()) {
        const MessageType &type = messageType(code);
        QMap<int, QList<MessageKey>> alike; // by status
        for (const Row header : lockRows(type.table, MessageKey::anyOf(keys))) {
            const int status = header.toInt("STATUS");
            if (type.sentIsFinal && (IsGeneralStatus(gsSent, status) || IsGeneralStatus(gsMVProcessing, status)))
                throw texts.error("MSG_SENT_MEANWHILE", messageName(code, header));
            alike[status] << MessageKey::of(code, header);
            names << messageName(code, header, true);
        }
        for (const auto &[status, some] : alike.asKeyValueRange()) {
            Fields fields {{"STATUS", ResetGenStatus(gsSigned, status)}, {"CR_SIGN_NAME", QVariant()}};
            if (code == "EMCM01")
                fields << qMakePair(QString("DECLARE_DATE"), QVariant());
            updateData(type.table, fields, MessageKey::anyOf(some));
        }
    }
    withdraw(transaction, entries, names.join(", "));
}

// What the trash shows of a message, or of a notice and its vouchers.
QVariantList entryOf(const MessageType &type, const Row &header, bool withPartners)
{
    const QString party = header.text(type.party), customs = "GOVERNMENT";
    const auto column = [&](const char *name) { return *name ? header.text(name) : QString(); };
    const MessageSubject subject = subjectOf(type.code, header);
    return {type.outgoing ? party : customs, type.outgoing ? customs : party, "VEXO", type.code, column(type.logUxr),
        column(type.logReference), type.outgoing ? QString() : header.text("ICR"), type.outgoing ? header.toInt("SEQUENCE") : 0,
        withPartners ? texts("CAP_DN_RV") : subject.subject, subject.details};
}

void fileInTrash(const MessageType &type, const QList<QVariantList> &entries)
{
    QVariantList values;
    for (const QVariantList &entry : entries)
        for (const QVariant &value : entry)
            values << (value.toString().isEmpty() ? QVariant() : value);
    const QStringList rows(entries.size(), "(?, ?, ?, ?, ?, ?, ?, ?, ?, ?)");
    QList<QVariantList> folders;
    for (const Row entry : Connection::instance().read(
             "INSERT INTO MSG_LOG (SID, RID, SRVC_ID, MSG_ID, UXR, REF_NO, ICR, MSN, SUBJECT, DETAILS) VALUES " + rows.join(", ")
                 + " RETURNING UR",
             values))
        folders << QVariantList {entry.value("UR"), type.code, aVexo_common->GetUsrID(), CurrentDT()};
    insertRows("MSG_FLDR", {"UR", "FLDR_CODE", "DEL_USERNAME", "DEL_DATETIME"}, folders);
}

// A query in the trash wants nothing any more. Cargo stays detained whatever becomes of the notice.
int mark(const Messages &messages, bool deleted)
{
    int changed = 0;
    for (const auto &[code, keys] : messages.asKeyValueRange()) {
        const MessageType &type = messageType(code);
        const Where which = MessageKey::anyOf(keys);
        Fields changes {{"DELETED", deleted}};
        if (deleted && Catalogue::instance().table(type.table).has("VALIDATING")) // else an import that was cut short would go on
            changes << qMakePair(QStringLiteral("VALIDATING"), QVariant(false));
        changed += updateData(type.table, changes, which);
        if (*type.indicator)
            TVexo_common::renewGovtStatus(type, which);
    }
    return changed;
}

bool moveToTrash(const QList<MessageKey> &messages, Refusals &refusals)
{
    const MessageType &type = messageType(messages.first().type);
    LogEntry log {texts, "SYS_DEL", {QString()}, "OPERATION", mtError, texts("MSG_NOT_TRASHED")};
    return action(log, [&](Transaction &transaction) {
        lockEntries(messages, "OUTBOX");
        lockRows(type.table, MessageKey::anyOf(messages), type.key);
        const QList<Row> headers = refusals.allowed(Act::Delete, messages);
        if (headers.isEmpty())
            return log.key.clear();
        QList<MessageKey> ready;
        QStringList names;
        for (const Row &header : headers) {
            ready << MessageKey::of(type.code, header);
            names << messageName(type.code, header, true);
        }
        log.arguments = {names.join(", ")};
        const Rows signedOnes = lockEntries(ready, "OUTBOX");
        unsign(transaction, messagesOf(signedOnes), signedOnes);

        Messages all {{type.code, ready}};
        const Rows partners = partnersOf(ready);
        for (const Row partner : partners)
            all[type.partner] << MessageKey::of(type.partner, partner);
        if (!partners.isEmpty())
            log.key = "SYS_DEL_DN_RV1";
        const RowIndex taken(partners, {"RID", "DN_REFNO"});
        QList<QVariantList> entries;
        for (const Row &header : headers)
            entries << entryOf(
                type, header, *type.partner && taken.first({header.value("RID"), header.value("DN_REFNO")}).exists());
        mark(all, true);
        fileInTrash(type, entries);
    });
}

// Takes entries out of the trash, with any other of the same messages.
Messages takeOut(const QVariantList &URs, LogEntry &log, bool forGood)
{
    const Rows entries = lockEntries(Where().in("UR", URs), Right::Delete);
    removeEntries(entries);
    Messages messages = messagesOf(entries);
    for (const auto &[type, keys] : messages.asKeyValueRange())
        removeEntries(lockEntries(keys, type));
    addPartners(messages, entries, forGood);
    QStringList names;
    for (const auto &[type, keys] : messages.asKeyValueRange())
        for (const Row header : selectRows(messageType(type).table, MessageKey::anyOf(keys)))
            names << messageName(type, header, true);
    log.arguments = {names.join(", ")};
    return messages;
}

bool restore(const QVariantList &URs)
{
    LogEntry log {texts, "SYS_UNDEL", {QString()}, "OPERATION", mtWarning, texts("MSG_STAYS_IN_TRASH")};
    return action(log, [&](Transaction &) {
        if (!mark(takeOut(URs, log, false), false))
            throw texts.error("MSG_ENTRY_GONE");
    });
}

bool deleteForGood(const QVariantList &URs)
{
    LogEntry log {texts, "SYS_DEL_TRASH", {QString()}, "OPERATION", mtError, texts("MSG_STAYS_IN_TRASH")};
    return action(log, [&](Transaction &) {
        for (const auto &[type, keys] : takeOut(URs, log, true).asKeyValueRange()) { // what lies in its list again stays there
            deleteMessages({messageType(type).table, MessageKey::anyOf(keys).is("DELETED", 1)});
            if (type == "EMCM01") // nobody has to sign them any more
                deleteData(
                    "IMPORT_Q", MessageKey::anyOf(keys).is("STATUS", importUnsigned).raw("UMR NOT IN (SELECT UMR FROM M_CM)"));
        }
    });
}

bool removeSignatures(const QVariantList &URs)
{
    return guarded([&] {
        Transaction transaction;
        const Rows entries = lockEntries(Where {{"FLDR_CODE", "OUTBOX"}}.in("UR", URs), Right::Sign);
        unsign(transaction, messagesOf(entries), entries);
        transaction.commit();
    });
}

// One transaction for many costs little more than for one. The last answer says whether all went well.
template <typename Item, typename Change>
bool byTheHundred(const char *caption, const QList<Item> &items, Change change)
{
    constexpr int atOnce = 100;
    Progress progress(texts(caption), items.size());
    bool done = true;
    for (qsizetype from = 0; done && from < items.size() && progress.step(atOnce); from += atOnce)
        done = change(items.mid(from, atOnce));
    progress.tellStop();
    return done;
}

}

bool DelMsgFromMsgFolder(const QList<MessageKey> &messages, Refusals &refusals)
{
    return byTheHundred("CAP_DELETING", messages, [&](const QList<MessageKey> &some) { return moveToTrash(some, refusals); });
}

bool RestoreMsgFromTrashBox(const QVariantList &URs)
{
    return byTheHundred("CAP_RESTORING", URs, restore);
}

bool PhyDel_Msg(const QVariantList &URs)
{
    return byTheHundred("CAP_DELETING_TRASH", URs, deleteForGood);
}

bool Delete_Outbox(const QVariantList &URs)
{
    return byTheHundred("CAP_UNSIGNING", URs, removeSignatures);
}

void removeSignature(const MessageKey &message)
{
    Transaction transaction;
    unsign(transaction, {{message.type, {message}}}, lockEntries({message}, "OUTBOX"));
    transaction.commit();
}

void withdrawFromOutbox(Transaction &transaction, const MessageKey &message)
{
    if (const Rows entries = lockEntries({message}, "OUTBOX"); !entries.isEmpty())
        withdraw(transaction, entries, messageName(message.type, message.header(), true));
}

void takeOutOfTrash(const MessageKey &message)
{
    const Rows entries = lockEntries({message}, message.type);
    removeEntries(entries);
    auto messages = messagesOf(entries);
    addPartners(messages, entries);
    mark(messages, false);
}
