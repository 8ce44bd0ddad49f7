#include "host/transport.h"
#include "commkit/locks.h"
#include "host/answers.h"
#include "platform/data/archive.h"
#include "platform/data/records.h"
#include "vexo_comm/vexo_common.h"

#include <QDir>

namespace {

const Texts texts("transport.lng");
constexpr int generalStatus = 0xFF;

constexpr auto changeStatus = TVexo_common::ChangeStatus;

// What a user knows an outgoing message by.
QString nameOf(const MessageKey &message)
{
    return messageType(message.type).sharesTables() ? message.header().text("UMR") : message.values.first().toString();
}

// ---------------------------------------------------------------- sending

QByteArray contentOf(const QString &path)
{
    QByteArray content;
    if (const QString reason = readFile(path, content); !reason.isEmpty())
        throw texts.error("CANT_READ", path, reason);
    return content;
}

// Gives the copy its name at last. One from an interrupted run may be there already; another message's is left alone,
// since names come back after a year.
void release(const QString &copy, const QString &target)
{
    if (QFile::rename(copy, target))
        return;
    if (!QFile::exists(target) || contentOf(target) != contentOf(copy))
        throw texts.error("OTHER_MESSAGE", target);
    QFile::remove(copy);
}

int sentStatus(int status)
{
    status &= ~generalStatus;
    for (const TGenStatus step : {gsPrepared, gsCompleted, gsSigned, gsSent})
        status = SetGenStatus(step, status);
    return status;
}

void send(const Row &entry, const QDir &folder)
{
    const MessageKey message = MessageKey::ofLog(entry);
    const char *table = messageType(message.type).table;
    const QString name = QFileInfo(entry.text("FILENAME")).fileName(), original = WorkPath + name; // the signer's path is his own
    const QString copy = folder.filePath("." + name);
    for (const QString &left : folder.entryList({"." + name + "*"}, QDir::Files | QDir::Hidden)) // by a run that was killed
        QFile::remove(folder.filePath(left));
    const QByteArray content = contentOf(original);
    if (content.isEmpty()) // the computer went down, or a copy of the data folder broke off
        throw texts.error("EMPTY_MESSAGE", original);
    if (const QString reason = saveFile(copy, content); !reason.isEmpty())
        throw texts.error("CANT_WRITE", copy, reason);

    Transaction transaction;
    transaction.afterRollback([copy] { QFile::remove(copy); });
    const Row header = selectRow(table, message.where());
    const int status = header.toInt("STATUS");
    if (updateData("MSG_FLDR", {{"FLDR_CODE", "SENTBOX"}}, {{"UR", entry.value("UR")}, {"FLDR_CODE", "OUTBOX"}}) != 1
        || updateData(table, {{"STATUS", sentStatus(status)}}, message.where().is("STATUS", status)) != 1)
        throw texts.error("CHANGING");
    updateData("MSG_LOG", {{"TXMISSIONDT", CurrentDT()}}, {{"UR", entry.value("UR")}});
    noteAnswers(message, header, entry);
    release(copy, folder.filePath(name));
    transaction.afterCommit([original] { QFile::remove(original); });
    transaction.commit();
}

// ---------------------------------------------------------------- receiving

// What customs say of an interchange of ours. "Answers" are what we say to their questions.
struct Verdict
{
    const char *code, *text;
    TGenStatus status;
    bool validated; // the user need not look at the message before he sends it again
};
constexpr Verdict verdicts[] {
    {"ACK", "ACKNOWLEDGED", gsACK, false},
    {"SE", "SYNTAX_ERROR", gsSE, true},
    {"AE", "APPLICATION_ERROR", gsAE, false},
    {"UD", "NOT_DELIVERED", gsUndelivered, true},
};

const Verdict &verdictOf(const QString &code)
{
    for (const Verdict &verdict : verdicts)
        if (code == QLatin1String(verdict.code))
            return verdict;
    throw texts.error("RESPONSE_TYPE", code);
}

// Has the message been signed again since? Then the verdict speaks of what is history.
bool isLatest(const MessageKey &message, const Row &entry)
{
    return countRows("MSG_LOG", message.inLog().compare("UR", ">", entry.value("UR")).isNot("ICR", "")) == 0;
}

void refuse(const MessageKey &message, const Verdict &verdict, const Record &record)
{
    const char *table = messageType(message.type).table;
    const int ready = SetGenStatus(gsPrepared, verdict.validated ? SetGenStatus(gsCompleted, 0) : 0);
    QStringList reasons;
    for (const Record &receipt : record.children)
        reasons << receipt.value("ACK_DESC").toString();
    changeStatus(table, SetGenStatus(verdict.status, ready), generalStatus, message.where());
    updateData(table, {{"REFUSAL", reasons.join('\n').trimmed()}}, message.where());
}

// An acknowledgement is kept in any case, with what customs say in it or without: reports list it by its version. A refusal has none.
void keepAcknowledgement(const Record &record, const Row &entry, const Row &header, const QDateTime &when)
{
    std::vector<Record> receipts = record.children;
    if (receipts.empty() && record.value("RESPONSE_TYPE") == "ACK")
        receipts.push_back({&Catalogue::instance().table("M_ACK")});
    for (Record &receipt : receipts) {
        if (receipt.table->name != "M_ACK")
            throw texts.error("NO_PART_OF_ANSWER", receipt.table->name);
        receipt.set("RID", entry.value("SID"));
        if (!receipt.has("ICR"))
            receipt.set("ICR", entry.value("ICR"));
        receipt.set("UMR", entry.value("UXR"));
        if (header.has("VERSION"))
            receipt.set("VERSION", record.value("RESPONSE_TYPE") == "ACK" ? header.value("VERSION") : QVariant());
        if (!receipt.has("ACK_DATE"))
            receipt.set("ACK_DATE", when);
        const Where same {{"RID", receipt.value("RID")}, {"ICR", receipt.value("ICR")}};
        deleteData("M_ACK", Where(same).is("VERSION", {})); // of a message that has arrived after all
        if (countRows("M_ACK", same) == 0)
            writeRecord(receipt);
    }
}

// Who has gone on with a message that seemed undelivered goes on with an amendment. Nobody knows any more what of it customs have,
// so all of it counts as changed, and its answers go out with the next version.
void keepEdits(const MessageKey &message)
{
    const MessageType &type = messageType(message.type);
    TVexo_common::recordTransmission(message);
    deleteData(message.table("QRYDTL") + "_HISTORY", message.where().is("VERSION", message.header().toInt("VERSION") - 1));
    changeStatus(type.table, SetGenStatus(gsPrepared, 0), generalStatus, message.where());
    if (message.type == "EMCM01")
        for (const char *table : {"M_MASTER", "M_CNSGNT", "M_CARGO"})
            updateData(table, {{"AMEND", true}}, message.where());
}

// It seemed undelivered and has arrived after all. Who has gone on with it since goes on with an amendment, where it can have one.
void takeArrival(const MessageKey &message, const Row &header, const Row &entry)
{
    const MessageType &type = messageType(message.type);
    const bool edited = !IsGeneralStatus(gsUndelivered, header.toInt("STATUS"));
    updateData(type.table, {{"REFUSAL", {}}}, message.where());
    if (edited && Catalogue::instance().table(type.table).history)
        return keepEdits(message);
    noteAnswers(message, header, entry);
    if (edited)
        return;
    changeStatus(type.table, sentStatus(0), generalStatus, message.where());
    TVexo_common::recordTransmission(message);
}

// The row of the log that customs speak of.
Row entryOf(const Record &record)
{
    const QString company = record.value("SID").toString(), reference = record.value("ICR").toString();
    const Row entry = selectRow("MSG_LOG", {{"SID", company}, {"ICR", reference}});
    if (reference.isEmpty() || !entry.exists())
        throw texts.error("NOT_SENT", company, reference);
    // The run that sent it was killed before it could say so: the next one does.
    if (countRows("MSG_FLDR", {{"UR", entry.value("UR")}, {"FLDR_CODE", "OUTBOX"}}))
        throw texts.error("STILL_SENDING", reference);
    return entry;
}

QString takeVerdict(const Record &record)
{
    const Verdict &verdict = verdictOf(record.value("RESPONSE_TYPE").toString());
    const Row entry = entryOf(record);
    const QString before = entry.text("RESPONSE_TYPE");
    if (before == verdict.code)
        return texts("ANSWERED_BEFORE");
    const MessageKey message = MessageKey::ofLog(entry);
    const bool accepted = verdict.status == gsACK, latest = isLatest(message, entry);
    const bool arrives = before == "UD" && accepted && latest;
    if (!before.isEmpty() && !arrives)
        throw texts.error("ANSWERED_OTHERWISE", entry.text("ICR"), before, verdict.code);

    const QDateTime when = record.has("RESPONSE_DATE") ? record.value("RESPONSE_DATE").toDateTime() : CurrentDT();
    updateData("MSG_LOG", {{"RESPONSE_TYPE", verdict.code}, {"RESPONSE_DATE", when}}, {{"UR", entry.value("UR")}});
    const Row header = message.header();
    keepAcknowledgement(record, entry, header, when);
    if (!accepted)
        takeBackAnswers(message, entry);
    const QString outcome = texts(verdict.text, message.type, nameOf(message));
    if (arrives && header.exists())
        takeArrival(message, header, entry);
    else if (!latest || !IsGeneralStatus(gsSent, header.toInt("STATUS")))
        return texts("TOO_LATE", outcome);
    else if (accepted)
        TVexo_common::recordTransmission(message);
    else
        refuse(message, verdict, record);
    return outcome;
}

void requireFamily(const Record &record, const QString &family)
{
    for (const Record &child : record.children) {
        if (child.table->family != family)
            throw texts.error("NO_PART_OF_MESSAGE", child.table->name);
        requireFamily(child, family);
    }
}

// What is called as this detail: the question or item of its number, or a voucher's container, or wagon.
Where named(const Record &detail)
{
    Where same;
    for (const QString &column : detail.table->namedBy) {
        same.is(column, detail.value(column));
        if (!detail.value(column).toString().isEmpty())
            break;
    }
    return same;
}

// Customs correct a message by another one under its reference. Each detail that it names takes the place of the one that is
// there, with all below; the others stay, since nothing tells whether a correction is complete.
void dropCorrected(const Record &message)
{
    const Catalogue &catalogue = Catalogue::instance();
    QList<Where> again;
    for (const Record &detail : message.children)
        if (detail.table->parent == message.table->name)
            again << named(detail);
    if (again.isEmpty())
        return;
    Where corrected;
    for (const QString &column : catalogue.link(message.table->name))
        corrected.is(column, message.value(column));
    corrected.anyOf(again);
    for (const Table *table : catalogue.family(message.table->name).mid(1))
        deleteData(table->name, corrected);
}

// The last moment that a time may mean: some files name it by the day only, or by the minute.
QDateTime endOf(const QDateTime &time)
{
    const QTime clock = time.time();
    return time.addSecs(clock == QTime(0, 0) ? 24 * 60 * 60 - 1 : clock.second() == 0 ? 59 : 0);
}

// When it came, behind all that came under its reference: the newest holds. What the file says itself counts, but of two that name
// the same day the second one came later. A correction, or a voucher, needn't repeat which manifest it is about. What it adds to a
// notice is detained from then on.
void complete(const MessageType &type, Record &record)
{
    const QDateTime named = record.value("RECEIVEDDT").toDateTime();
    QDateTime came = named.isValid() ? named : CurrentDT();
    const Where same = Where().is(type.party, record.value(type.party)).is(type.reference, record.value(type.reference));
    for (const char *code : {type.code, type.partner}) {
        if (!*code)
            continue;
        for (const Row row : selectRows(messageType(code).table, same, "RECEIVEDDT DESC, ICR DESC")) {
            const QDateTime before = row.toDateTime("RECEIVEDDT");
            if (!named.isValid() || (named <= before && before <= endOf(named)))
                came = qMax(came, before.addSecs(1));
            if (record.table->has("UMR") && !record.has("UMR"))
                record.set("UMR", row.value("UMR"));
            if (!record.has("MFT_REF_NO") && (!row.has("UMR") || sameText(record.value("UMR").toString(), row.text("UMR"))))
                record.set("MFT_REF_NO", row.value("MFT_REF_NO"));
        }
    }
    record.set("RECEIVEDDT", came);
    if (record.table->name != "M_DN")
        return;
    const bool isNew = countRows("M_DN", same) == 0;
    const Rows items = selectRows("M_DNDTL", same);
    const RowIndex known(items, {"SERIALNO"});
    for (Record &item : record.children) {
        const Row before = known.first({item.value("SERIALNO")});
        item.set("ADDEDDT", before.exists() ? before.value("ADDEDDT") : isNew ? QVariant() : record.value("RECEIVEDDT"));
    }
}

QString takeMessage(const MessageType &type, Record record)
{
    requireFamily(record, record.table->family);
    for (const char *column : {"RID", "ICR", type.reference})
        if (isBlank(record.value(column).toString()))
            throw texts.error("LACKS_COLUMN", QString(column));
    const MessageKey message {type.code, {record.value("RID"), record.value("ICR")}};
    if (message.header().exists())
        return texts("RECEIVED_BEFORE");
    for (const char *ours : {"ACKSENT", "RESP_UID", "RESTOREDDT"})
        record.fields.removeIf([&](const auto &field) { return field.first == QLatin1String(ours); });
    record.set("STATUS", 0);
    record.set("DELETED", false);
    complete(type, record);

    if (*type.indicator)
        reopenAnswers(type, record);
    dropCorrected(record);
    writeRecord(record);
    const Row header = message.header();
    insertData("MSG_LOG",
        {{"SID", "GOVERNMENT"}, {"RID", header.value("RID")}, {"SRVC_ID", "VEXO"}, {"MSG_ID", type.code},
            {"ICR", header.value("ICR")}, {"REF_NO", header.value(type.logReference)},
            {"UXR", *type.logUxr ? header.value(type.logUxr) : QVariant()}});
    TVexo_common::renewGovtStatus(type, message.where());
    return texts("RECEIVED", QString(type.code), header.text(type.reference));
}

// The type of a message that customs send, if it is one.
const MessageType *receivedType(const Record &record)
{
    for (const MessageType &type : messageTypes())
        if (!type.outgoing && record.table && record.table->name == QLatin1String(type.table))
            return &type;
    return nullptr;
}

// Customs go on with what lies in the archive under the same references, so it comes back first. What they want doesn't wait for
// an archive that can't be read: its user restores the rest later.
void fetchArchived(const std::vector<Record> &records, const Output &report)
{
    QMap<QString, QList<QVariantList>> references; // by type
    for (const Record &record : records)
        if (const MessageType *type = receivedType(record))
            references[type->code] << QVariantList {record.value("RID"), record.value(type->reference)};
    if (references.isEmpty() || !Archive::exists())
        return;
    try {
        const Archive archive;
        Transaction transaction;
        for (const auto &[code, some] : references.asKeyValueRange())
            TVexo_common::restoreRelated(messageType(code), some);
        transaction.commit();
    } catch (const Error &error) {
        report(texts("NO_ARCHIVE", error.text()));
    }
}

QString take(const Record &record)
{
    if (!record.fault.isEmpty())
        throw Error(record.fault);
    if (record.table->name == "MSG_LOG")
        return takeVerdict(record);
    if (const MessageType *type = receivedType(record))
        return takeMessage(*type, record);
    throw texts.error("NO_MESSAGE", record.table->name);
}

// One program at a time: what another has just sent waits no more. No user can have this name.
Lock takeTurn()
{
    const Lock lock = Lock::take("_TRANSPORT");
    if (!lock)
        throw texts.error("BUSY");
    return lock;
}

// Each message by itself: what is wrong with one doesn't hold up the others.
template <typename Items, typename Name, typename Work>
bool forEach(const Items &items, const Output &report, Name name, Work work)
{
    bool all = true;
    for (const auto &item : items)
        try {
            report(name(item) + ": " + work(item));
        } catch (const Outage &) {
            throw; // the others would fare no better
        } catch (const Error &error) {
            report(name(item) + ": " + error.text());
            all = false;
        }
    return all;
}

}

bool sendOutbox(const QString &folder, const Output &report)
{
    if (!QDir(folder).exists())
        throw texts.error("NO_FOLDER", folder);
    const Lock turn = takeTurn();
    const Rows waiting = selectRows("MSG_LOG", Where().raw("UR IN (SELECT UR FROM MSG_FLDR WHERE FLDR_CODE = 'OUTBOX')"), "UR");
    const auto name = [](const Row &entry) { return entry.text("MSG_ID") + " " + nameOf(MessageKey::ofLog(entry)); };
    return forEach(waiting, report, name, [&](const Row &entry) {
        send(entry, QDir(folder));
        return texts("SENT");
    });
}

bool receiveFile(const QString &path, const Output &report)
{
    const Lock turn = takeTurn();
    std::vector<Record> records;
    try {
        records = readEachRecord(recordsText(path));
        if (records.empty())
            throw texts.error("EMPTY_FILE", path);
    } catch (const Error &error) {
        report(error.text());
        return false;
    }
    const auto name = [&](const Record &record) {
        return record.table ? path + ": " + record.table->name + " " + record.value("ICR").toString() : path;
    };
    fetchArchived(records, report);
    return forEach(records, report, name, [](const Record &record) {
        Transaction transaction;
        const QString outcome = take(record);
        transaction.commit();
        return outcome;
    });
}
