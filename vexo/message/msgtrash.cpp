#include "vexo/message/msgtrash.h"
#include "commkit/progress.h"
#include "platform/data/messagerows.h"
#include "vexo/message/msgsubject.h"
#include "vexo_comm/action.h"

#include <QFileInfo>

namespace {

const Texts texts("vexo_openform.lng");

// Takes an entry of the message log out, with its folder. Of two workstations only one has it.
void takeEntry(int UR)
{
    deleteData("MSG_FLDR", {{"UR", UR}});
    if (deleteData("MSG_LOG", {{"UR", UR}}) != 1)
        throw texts.error("MSG_ENTRY_GONE");
}

// Entries filed under that folder code; the trash goes by the message's type.
Where in(const QString &folder)
{
    return Where().raw("UR IN (SELECT UR FROM MSG_FLDR WHERE FLDR_CODE = ?)", {folder});
}

Rows entriesOf(const MessageKey &message, const QString &folder)
{
    return selectRows("MSG_LOG", message.inLog().all(in(folder)));
}

Row entry(int UR)
{
    const Row row = selectRow("MSG_LOG", {{"UR", UR}});
    if (!row.exists())
        throw texts.error("MSG_ENTRY_GONE");
    return row;
}

// The entry goes with the transaction; the signed file goes when that has succeeded.
void withdraw(Transaction &transaction, const Row &entry, const QString &name)
{
    takeEntry(entry.toInt("UR"));
    // Each workstation has its own way to the data folder, and a copy of the folder has its own files.
    const QString stored = QFileInfo(entry.text("FILENAME")).fileName(), file = stored.isEmpty() ? stored : WorkPath + stored;
    transaction.afterCommit([name, file] {
        logAction({texts, "SYS_DEL_SIGNATURE", {file, name}}, file.isEmpty() || QFile::remove(file));
        logAction({texts, "SYS_DEL_OUTBOX1", {name}}, true);
    });
}

void unsign(Transaction &transaction, const MessageKey &message, const Row &entry)
{
    const MessageType &type = messageType(message.type);
    const Row row = message.header();
    const int status = row.toInt("STATUS");
    if (type.sentIsFinal && (IsGeneralStatus(gsSent, status) || IsGeneralStatus(gsMVProcessing, status)))
        throw texts.error("MSG_SENT_MEANWHILE", messageName(message.type, row));
    Fields fields {{"STATUS", ResetGenStatus(gsSigned, status)}, {"CR_SIGN_NAME", QVariant()}};
    if (message.type == "EMCM01")
        fields << qMakePair(QString("DECLARE_DATE"), QVariant());
    // Whoever sends or changes a message changes its status.
    if (updateData(type.table, fields, message.where().is("STATUS", status)) != 1 && row.exists())
        throw texts.error("MSG_ENTRY_GONE");
    if (entry.exists())
        withdraw(transaction, entry, messageName(message.type, row, true));
}

void fileInTrash(const MessageKey &message, const Row &row, bool withPartner)
{
    const MessageType &type = messageType(message.type);
    const QString party = row.text(type.party), customs = "GOVERNMENT";
    const auto column = [&](const char *name) { return *name ? row.text(name) : QString(); };
    const MessageSubject subject = subjectOf(message.type, row);
    const int UR = aVexo_common->InsertMsgLog(type.outgoing ? party : customs, type.outgoing ? customs : party, message.type,
        column(type.logUxr), column(type.logReference),
        {{"ICR", type.outgoing ? QString() : row.text("ICR")}, {"MSN", type.outgoing ? row.toInt("SEQUENCE") : 0},
            {"SUBJECT", withPartner ? texts("CAP_DN_RV") : subject.subject}, {"DETAILS", subject.details}});
    aVexo_common->InsertMsgFldr(UR, message.type, {{"DEL_USERNAME", aVexo_common->GetUsrID()}, {"DEL_DATETIME", CurrentDT()}});
}

// The message and the notice or vouchers that share its entry.
QList<MessageKey> together(const MessageKey &message)
{
    return QList<MessageKey> {message} + partnersOf(message);
}

// Deletes the messages behind these entries of the trash. One transaction for all: a hundred cost little more than one.
bool deleteForGood(const Rows &entries)
{
    QVariantList URs;
    QMap<QString, QList<MessageKey>> messages; // by type
    for (const Row entry : entries) {
        URs << entry.value("UR");
        for (const MessageKey &message : together(MessageKey::ofLog(entry)))
            messages[message.type] << message;
    }
    QStringList names;
    for (const auto &[type, keys] : messages.asKeyValueRange())
        for (const Row header : selectRows(messageType(type).table, MessageKey::anyOf(keys)))
            names << messageName(type, header, true);
    const LogEntry log {texts, "SYS_DEL_TRASH", {names.join(", ")}, "OPERATION", mtError, texts("MSG_NOTHING_CHANGED")};
    return action(log, [&](Transaction &) {
        for (const auto &[type, keys] : messages.asKeyValueRange()) {
            // What lies in its list again, or still, stays there.
            deleteMessages({messageType(type).table, MessageKey::anyOf(keys).is("DELETED", 1)});
            QList<Where> logged;
            for (const MessageKey &key : keys)
                logged << key.inLog();
            for (const Row filed : selectRows("MSG_LOG", Where().anyOf(logged).all(in(type))))
                URs << filed.value("UR");
        }
        deleteData("MSG_FLDR", Where().in("UR", URs));
        if (deleteData("MSG_LOG", Where().in("UR", URs)) == 0)
            throw texts.error("MSG_ENTRY_GONE");
    });
}

}

bool DelMsgFromMsgFolder(const MessageKey &message)
{
    const Row row = message.header();
    const QList<MessageKey> messages = together(message);
    const QString name = messageName(message.type, row, true);
    const LogEntry log {texts, messages.size() > 1 ? "SYS_DEL_DN_RV1" : "SYS_DEL", {name}, "OPERATION", mtError,
        texts("MSG_NOT_TRASHED", messageName(message.type, row))};
    return action(log, [&](Transaction &transaction) {
        if (const Row signedEntry = entriesOf(message, "OUTBOX").first(); signedEntry.exists())
            unsign(transaction, message, signedEntry);
        fileInTrash(message, row, messages.size() > 1);
        // Somebody may have opened it since the user's list was read.
        Where untouched = message.where().is("DELETED", 0);
        if (messageType(message.type).outgoing)
            untouched.is("TOTALLOCK", 0).is("LOCK_USR", "");
        if (updateData(messageType(message.type).table, {{"DELETED", true}}, untouched) != 1)
            throw texts.error("MSG_CANT_DEL", messageName(message.type, row));
        for (const MessageKey &partner : messages.mid(1))
            updateData(messageType(partner.type).table, {{"DELETED", true}}, partner.where());
    });
}

bool RestoreMsgFromTrashBox(int UR)
{
    const Row row = selectRow("MSG_LOG", {{"UR", UR}});
    const MessageKey message = row.exists() ? MessageKey::ofLog(row) : MessageKey();
    const QString name = row.exists() ? messageName(message.type, message.header(), true) : QString();
    return action({texts, "SYS_UNDEL", {name}, "OPERATION", mtWarning, texts("MSG_NOTHING_CHANGED")}, [&](Transaction &) {
        takeEntry(UR);
        for (const MessageKey &one : together(message)) {
            if (updateData(messageType(one.type).table, {{"DELETED", false}}, one.where()) == 0)
                throw texts.error("MSG_ENTRY_GONE");
            takeOutOfTrash(one);
        }
    });
}

void PhyDel_Msg(const QVariantList &URs)
{
    constexpr int atOnce = 100;
    Progress progress(texts("CAP_DELETING_TRASH"), URs.size());
    for (qsizetype from = 0; from < URs.size() && progress.step(atOnce); from += atOnce)
        if (!deleteForGood(selectRows("MSG_LOG", Where().in("UR", URs.mid(from, atOnce)))))
            return;
}

void Delete_Outbox(int UR)
{
    const Row row = entry(UR);
    if (!messageType(row.text("MSG_ID")).outgoing)
        return;
    Transaction transaction;
    unsign(transaction, MessageKey::ofLog(row), row);
    transaction.commit();
}

void removeSignature(const MessageKey &message)
{
    Transaction transaction;
    unsign(transaction, message, entriesOf(message, "OUTBOX").first());
    transaction.commit();
}

void withdrawFromOutbox(Transaction &transaction, const MessageKey &message)
{
    for (const Row filed : entriesOf(message, "OUTBOX"))
        withdraw(transaction, filed, messageName(message.type, message.header(), true));
}

void takeOutOfTrash(const MessageKey &message)
{
    for (const Row filed : entriesOf(message, message.type))
        takeEntry(filed.toInt("UR"));
}
