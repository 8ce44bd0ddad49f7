#include "host/transport.h"
#include "commkit/locks.h"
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

// "Acknowledged" would hide what the customs service wants now.
void changeManifest(int on, int off, const Where &manifest)
{
    const int acknowledged = SetGenStatus(gsACK, SetGenStatus(gsPrepared, 0));
    changeStatus(
        "M_CM", 0, generalStatus, Where(manifest).raw(QStringLiteral("(STATUS & %1) = %2").arg(generalStatus).arg(acknowledged)));
    changeStatus("M_CM", on, off, manifest);
}

// ---------------------------------------------------------------- what a message answers

// Marks what customs asked as answered, or takes that back.
void markAnswered(const MessageType &asked, const QString &reference, const Row &reply, bool answered)
{
    const Where question = Where().is(asked.party, reply.value("SID")).is(asked.reference, reference);
    changeStatus(asked.table, answered ? esReplied : 0, answered ? 0 : esReplied, question);
    if (QLatin1String(asked.code) != QLatin1String("EMQU01"))
        return;
    const QVariant editor = reply.value(reply.isNull("MODIFIEDUID") ? "CREATEDUID" : "MODIFIEDUID");
    updateData("M_GQUERY", {{"RESP_UID", answered ? editor : QVariant()}}, question);
    const QVariant umr = selectRow("M_GQUERY", question).value("UMR");
    const bool open = countRows("M_GQUERY",
        Where {{"RID", reply.value("SID")}, {"UMR", umr}, {"DELETED", 0}}.raw(
            QStringLiteral("(STATUS & %1) = 0").arg(esReplied)));
    changeStatus("M_CM", (answered ? esReplied : 0) | (open ? esQueried : 0), (answered ? 0 : esReplied) | (open ? 0 : esQueried),
        {{"UMR", umr}, {"SID", reply.value("SID")}});
}

// What an acknowledged version has answered before stays answered, whatever becomes of a later one.
void markReferences(const MessageKey &message, const Row &header, bool answered)
{
    const QString table = message.table("REF");
    for (const Row reference : selectRows(table, message.where())) {
        const MessageType *asked = answeredType(reference.text("RESPONSE_IND"));
        const Where before = message.where().is("REF_NO", reference.value("REF_NO"));
        if (asked && (answered || countRows(table + "_HISTORY", before) == 0))
            markAnswered(*asked, reference.text("REF_NO"), header, answered);
    }
}

// Answers go out once, with the interchange that they were signed for. Until version 1.0 nobody noted which.
void markSubmitted(const Where &answers, const QVariant &interchange, bool submitted)
{
    const bool noted = countRows("M_QRDTL", Where(answers).is("ICR", interchange));
    updateData("M_QRDTL", {{"SUBMITTED", submitted}, {"ICR", interchange}},
        Where(answers).is("SUBMITTED", !submitted).is("ICR", noted ? interchange : QVariant()));
}

// A response that was sent can be signed again for an answer that customs lack.
void reopen(const Where &response)
{
    changeStatus("M_QR", 0, generalStatus & ~SetGenStatus(gsPrepared, 0), Where(response).raw("(STATUS & 8) <> 0")); // sent
}

Where answersIn(const MessageKey &response)
{
    return response.where().isNot("QRY_RESPONSE", "");
}

void markAnswers(const MessageKey &message, const Row &header, const QVariant &interchange, bool answered)
{
    if (message.type == "EMCM01" || message.type == "EMMT01") {
        markReferences(message, header, answered);
    } else if (message.type == "EMQR01") {
        markSubmitted(answersIn(message), interchange, answered);
        const bool open = countRows("M_QRDTL", answersIn(message).is("SUBMITTED", false));
        if (open)
            reopen(message.where());
        if (const MessageType *asked = answeredType(header.text("RESPONSE_IND")))
            markAnswered(*asked, header.text("REF_NO"), header, answered && !open);
    } else if (message.type == "EMDR01") {
        const Fields sent {{"ACKSENT", answered ? interchange : QVariant()}};
        const Where notice {{"RID", header.value("SID")}, {"DN_REFNO", header.value("REF_NO")}};
        updateData("M_DN", sent, notice);
        if (!header.text("RV_SERIAL").isEmpty())
            updateData("M_RV", sent, Where(notice).is("SERIAL_NO", header.value("RV_SERIAL")));
    }
}

// Customs refuse an interchange whose message has changed since, or was sent again. What a later one repeats stays answered.
void takeBack(const MessageKey &message, const Row &header, const Row &entry)
{
    const QVariant interchange = entry.value("ICR");
    if (message.type == "EMQR01") {
        markSubmitted(answersIn(message), interchange, false);
        const bool inWords = countRows("M_QRDTL", answersIn(message));
        const bool stands = inWords ? countRows("M_QRDTL", answersIn(message).is("SUBMITTED", false)) == 0
                                    : IsGeneralStatus(gsSent, header.toInt("STATUS"));
        if (!stands)
            markAnswers(message, header, interchange, false);
    } else if (message.type == "EMDR01") {
        for (const char *table : {"M_DN", "M_RV"})
            updateData(table, {{"ACKSENT", {}}}, {{"RID", entry.value("SID")}, {"ACKSENT", interchange}});
    }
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
    int sent = status & ~generalStatus;
    for (const TGenStatus step : {gsPrepared, gsCompleted, gsSigned, gsSent})
        sent = SetGenStatus(step, sent);
    if (updateData("MSG_FLDR", {{"FLDR_CODE", "SENTBOX"}}, {{"UR", entry.value("UR")}, {"FLDR_CODE", "OUTBOX"}}) != 1
        || updateData(table, {{"STATUS", sent}}, message.where().is("STATUS", status)) != 1)
        throw texts.error("CHANGING");
    updateData("MSG_LOG", {{"TXMISSIONDT", CurrentDT()}}, {{"UR", entry.value("UR")}});
    markAnswers(message, header, entry.value("ICR"), true);
    release(copy, folder.filePath(name));
    transaction.afterCommit([original] { QFile::remove(original); });
    transaction.commit();
}

// ---------------------------------------------------------------- receiving

struct Answer
{
    const char *code, *text;
    TGenStatus status;
    bool validated; // the user need not look at the message before he sends it again
};
constexpr Answer answers[] {
    {"ACK", "ACKNOWLEDGED", gsACK, false},
    {"SE", "SYNTAX_ERROR", gsSE, true},
    {"AE", "APPLICATION_ERROR", gsAE, false},
    {"UD", "NOT_DELIVERED", gsUndelivered, true},
};

const Answer &answerOf(const QString &code)
{
    for (const Answer &answer : answers)
        if (code == QLatin1String(answer.code))
            return answer;
    throw texts.error("RESPONSE_TYPE", code);
}

// Has the message been signed again since? Then the answer speaks of what is history.
bool isLatest(const MessageKey &message, const Row &entry)
{
    return countRows("MSG_LOG", message.inLog().compare("UR", ">", entry.value("UR")).isNot("ICR", "")) == 0;
}

void refuse(const MessageKey &message, const Row &header, const QVariant &interchange, const Answer &answer)
{
    int status = SetGenStatus(gsPrepared, header.toInt("STATUS") & ~generalStatus);
    if (answer.validated)
        status = SetGenStatus(gsCompleted, status);
    updateData(messageType(message.type).table, {{"STATUS", SetGenStatus(answer.status, status)}}, message.where());
    markAnswers(message, header, interchange, false);
}

// An acknowledgement is kept in any case, with what customs say in it or without: reports list it.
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
            receipt.set("VERSION", header.value("VERSION"));
        if (!receipt.has("ACK_DATE"))
            receipt.set("ACK_DATE", when);
        if (countRows("M_ACK", {{"RID", receipt.value("RID")}, {"ICR", receipt.value("ICR")}}) == 0)
            writeRecord(receipt);
    }
}

QString takeAnswer(const Record &record)
{
    const Answer &answer = answerOf(record.value("RESPONSE_TYPE").toString());
    const QString reference = record.value("ICR").toString();
    const Where interchange {{"SID", record.value("SID")}, {"ICR", reference}};
    const Row entry = selectRow("MSG_LOG", interchange);
    if (reference.isEmpty() || !entry.exists())
        throw texts.error("NOT_SENT", record.value("SID").toString(), reference);
    // The run that sent it was killed before it could say so: the next one does.
    if (countRows("MSG_FLDR", {{"UR", entry.value("UR")}, {"FLDR_CODE", "OUTBOX"}}))
        throw texts.error("STILL_SENDING", reference);
    const QDateTime when = record.has("RESPONSE_DATE") ? record.value("RESPONSE_DATE").toDateTime() : CurrentDT();
    if (updateData(
            "MSG_LOG", {{"RESPONSE_TYPE", answer.code}, {"RESPONSE_DATE", when}}, Where(interchange).is("RESPONSE_TYPE", ""))
        == 0)
        return texts("ANSWERED_BEFORE");

    const MessageKey message = MessageKey::ofLog(entry);
    const Row header = message.header();
    keepAcknowledgement(record, entry, header, when);
    const QString outcome = texts(answer.text, message.type, nameOf(message));
    if (!IsGeneralStatus(gsSent, header.toInt("STATUS")) || !isLatest(message, entry)) {
        if (answer.status != gsACK)
            takeBack(message, header, entry);
        return texts("TOO_LATE", outcome);
    }
    if (answer.status == gsACK)
        TVexo_common::recordTransmission(message);
    else
        refuse(message, header, reference, answer);
    return outcome;
}

bool isReleased(const Where &manifest)
{
    return countRows("M_DN",
               Where(manifest).raw("NOT EXISTS (SELECT 1 FROM M_RV WHERE M_RV.RID = M_DN.RID AND M_RV.DN_REFNO = M_DN.DN_REFNO "
                                   "AND M_RV.RELEASE_TYPE = 'T')"))
        == 0;
}

// What the message means for the manifest that it names.
void markManifest(const MessageType &type, const Row &header)
{
    const QString code = type.code;
    if (code == "EMMD01" || code == "EMOA01" || header.text("UMR").isEmpty())
        return;
    const Where named {{"UMR", header.value("UMR")}}, manifest = Where(named).is("SID", header.value("RID"));
    if (code == "EMQU01")
        changeManifest(esQueried, esReplied, manifest);
    else if (code == "EMDN01")
        changeManifest(esDetained, esReleased | esReplied, manifest);
    else
        changeManifest(
            esReleased, esReplied | (isReleased(Where(named).is("RID", header.value("RID"))) ? esDetained : 0), manifest);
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

// An answer to what is asked in other words now hasn't been given yet. What lies in the archive may have said anything.
void reopenAnswers(const Record &query, const Rows &before)
{
    const RowIndex asked(before, {"QUERY_ITEMNO"});
    QVariantList changed;
    for (const Record &item : query.children)
        if (const QVariant number = item.value("QUERY_ITEMNO");
            asked.first({number}).text("REMARKS") != item.value("REMARKS").toString())
            changed << number;
    if (changed.isEmpty())
        return;
    const Where response {{"REF_NO", query.value("QUERY_REF_NO")}, {"SID", query.value("RID")}};
    if (updateData("M_QRDTL", {{"SUBMITTED", false}, {"ICR", query.value("ICR")}}, Where(response).in("QUERY_ITEMNO", changed)))
        reopen(response);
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
    if (message.table->name == "M_GQUERY")
        reopenAnswers(message, selectRows("M_GQRMKS", corrected));
    for (const Table *table : catalogue.family(message.table->name).mid(1))
        deleteData(table->name, corrected);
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
    for (const char *ours : {"ACKSENT", "RESP_UID"})
        record.fields.removeIf([&](const auto &field) { return field.first == QLatin1String(ours); });
    record.set("STATUS", 0);
    record.set("DELETED", false);
    if (!record.has("RECEIVEDDT"))
        record.set("RECEIVEDDT", CurrentDT());

    dropCorrected(record);
    writeRecord(record);
    const Row header = message.header();
    insertData("MSG_LOG",
        {{"SID", "GOVERNMENT"}, {"RID", header.value("RID")}, {"SRVC_ID", "VEXO"}, {"MSG_ID", type.code},
            {"ICR", header.value("ICR")}, {"REF_NO", header.value(type.logReference)},
            {"UXR", *type.logUxr ? header.value(type.logUxr) : QVariant()}});
    markManifest(type, header);
    return texts("RECEIVED", QString(type.code), header.text(type.reference));
}

QString take(const Record &record)
{
    if (!record.fault.isEmpty())
        throw Error(record.fault);
    if (record.table->name == "MSG_LOG")
        return takeAnswer(record);
    for (const MessageType &type : messageTypes())
        if (!type.outgoing && record.table->name == QLatin1String(type.table))
            return takeMessage(type, record);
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
    return forEach(records, report, name, [](const Record &record) {
        Transaction transaction;
        const QString outcome = take(record);
        transaction.commit();
        return outcome;
    });
}
