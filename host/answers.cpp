#include "host/answers.h"
#include "vexo_comm/questions.h"
#include "vexo_comm/vexo_common.h"

namespace {

constexpr auto changeStatus = TVexo_common::ChangeStatus;

// Messages of customs, of one type.
struct Received
{
    const MessageType &type;
    Where rows;
};

// The reference itself and those that it reminds of: the fourth character counts the reminders.
QVariantList remindedOf(const QString &reference)
{
    QVariantList references {reference};
    const char reminder = reference.size() > 3 ? reference.at(3).toLatin1() : 0;
    for (char earlier = '0'; earlier < reminder; ++earlier)
        references << QString(reference).replace(3, 1, QChar(earlier));
    return references;
}

// The references that a manifest, or empty containers, answer. Each version repeats the answers of those before it, which say
// nothing to a question that customs have changed since.
Rows answeredReferences(const MessageKey &message, int version)
{
    const QString key = messageType(message.type).key, reference = message.table("REF"), answer = message.table("QRYDTL");
    const QString isNew =
        "RESPONSE_IND <> 'Q' OR EXISTS (SELECT 1 FROM %1 A WHERE A.%2 = %3.%2 AND A.QUERY_REF_NO = REF_NO"
        " AND A.RESPONSE <> COALESCE(A.OUTDATED, '') AND NOT EXISTS (SELECT 1 FROM %1_HISTORY B WHERE B.%2 = A.%2"
        " AND B.QUERY_REF_NO = A.QUERY_REF_NO AND B.QUERY_ITEMNO = A.QUERY_ITEMNO AND B.VERSION = ?"
        " AND B.RESPONSE = A.RESPONSE))";
    return selectRows(reference, message.where().raw("(" + isNew.arg(answer, key, reference) + ")", {version - 1}));
}

// An acknowledgement names the items of the notice. What customs have added since is still to be acknowledged.
Where acknowledgedNotice(const Row &receipt)
{
    Where notice {{"RID", receipt.value("SID")}, {"DN_REFNO", receipt.value("REF_NO")}};
    const QStringList named = receipt.text("DN_SERIALS").split('\n');
    const Where missing = Where()
                              .notIn("ITEM.SERIALNO", QVariantList(named.begin(), named.end()))
                              .raw("ITEM.RID = M_DN.RID AND ITEM.DN_REFNO = M_DN.DN_REFNO"
                                   " AND COALESCE(ITEM.ADDEDDT, M_DN.RECEIVEDDT) <= M_DN.RECEIVEDDT");
    return notice.raw("NOT EXISTS (SELECT 1 FROM M_DNDTL ITEM" + missing.clause() + ")", missing.values());
}

std::vector<Received> answeredBy(const MessageKey &message, const Row &header)
{
    std::vector<Received> answered;
    if (message.type == "EMDR01") {
        answered.push_back({messageType("EMDN01"), acknowledgedNotice(header)});
        if (!header.text("RV_SERIAL").isEmpty())
            answered.push_back({messageType("EMRV01"),
                {{"RID", header.value("SID")}, {"DN_REFNO", header.value("REF_NO")}, {"SERIAL_NO", header.value("RV_SERIAL")}}});
    } else if (message.type == "EMCM01" || message.type == "EMMT01" || message.type == "EMQR01") {
        const Rows references =
            message.type == "EMQR01" ? selectRows("M_QR", message.where()) : answeredReferences(message, header.toInt("VERSION"));
        QMap<QString, QVariantList> answers; // by what they answer
        for (const Row reference : references)
            answers[reference.text("RESPONSE_IND")] += remindedOf(reference.text("REF_NO"));
        for (const auto &[indicator, some] : answers.asKeyValueRange())
            if (const MessageType *type = answeredType(indicator))
                answered.push_back({*type, Where {{"RID", header.value("SID")}}.in(type->reference, some)});
    }
    return answered;
}

// The response can be signed again once it was validated again. What waits in the outbox goes out all the same.
void reopen(const Where &response)
{
    const int completed = SetGenStatus(gsCompleted, 0);
    changeStatus("M_QR", 0, completed, Where(response).raw("(STATUS & 12) = 4")); // signed, not sent
    changeStatus("M_QR", 0, 0xFF & ~SetGenStatus(gsPrepared, 0),
        Where(response).raw("(STATUS & 10) <> 0 AND (STATUS & 12) <> 4")); // validated or sent
}

// Answers in words go out once, with the interchange that they were signed for. Until version 1.0 nobody noted which. The response
// can be signed again for one that customs lack.
void markSubmitted(const MessageKey &response, const Row &entry, bool submitted)
{
    const QVariant interchange = entry.value("ICR");
    const Where answers = response.where().isNot("QRY_RESPONSE", "");
    const bool noted = !entry.text("RESPONSE_TYPE").isEmpty() || countRows("M_QRDTL", Where(answers).is("ICR", interchange));
    updateData("M_QRDTL", {{"SUBMITTED", submitted}, {"ICR", interchange}},
        Where(answers).is("SUBMITTED", !submitted).is("ICR", noted ? interchange : QVariant()));
    if (countRows("M_QRDTL", Where(answers).is("SUBMITTED", false)))
        reopen(response.where().raw("(STATUS & 8) <> 0")); // sent
}

// The interchanges that answer a message of customs stand in its ACKSENT, a comma between them, and "-" for an answer that a user
// knows of. So what one has achieved isn't taken back with another.
QStringList answersTo(const Row &message)
{
    const QString answers = message.text("ACKSENT");
    if (answers.isEmpty())
        return message.toInt("STATUS") & esReplied ? QStringList {"-"} : QStringList();
    return answers.split(',');
}

// What has an answer is replied; what is left without one is open again. Its manifest tells so.
void changeAnswers(const MessageType &type, const Where &which, const std::function<void(QStringList &)> &change)
{
    QList<MessageKey> messages;
    QMap<QString, QList<MessageKey>> alike; // by what answers them from now on
    for (const Row message : lockRows(type.table, which)) {
        QStringList answers = answersTo(message);
        change(answers);
        messages << MessageKey::of(type.code, message);
        alike[answers.join(',')] << messages.last();
    }
    for (const auto &[answers, some] : alike.asKeyValueRange()) {
        const bool open = answers.isEmpty();
        Fields fields {{"ACKSENT", answers}};
        if (open && Catalogue::instance().table(type.table).has("RESP_UID"))
            fields << qMakePair("RESP_UID", QVariant());
        updateData(type.table, fields, MessageKey::anyOf(some));
        if (*type.indicator) // notices and vouchers are acknowledged, not replied to
            changeStatus(type.table, open ? 0 : esReplied, open ? esReplied : 0, MessageKey::anyOf(some));
    }
    if (*type.indicator && !messages.isEmpty())
        TVexo_common::renewGovtStatus(type, MessageKey::anyOf(messages));
}

// An interchange answers nothing that came after it was signed.
Where cameBefore(const Row &entry, const MessageType &type)
{
    const QString received = "SELECT MIN(UR) FROM MSG_LOG L WHERE L.SID = 'GOVERNMENT' AND L.RID = %1.RID AND L.ICR = %1.ICR";
    return Where().raw("COALESCE((" + received.arg(type.table) + "), 0) < ?", {entry.value("UR")});
}

}

void noteAnswers(const MessageKey &message, const Row &header, const Row &entry)
{
    if (message.type == "EMQR01")
        markSubmitted(message, entry, true);
    const QVariant editor = header.value(header.isNull("MODIFIEDUID") ? "CREATEDUID" : "MODIFIEDUID");
    for (const auto &[type, rows] : answeredBy(message, header)) {
        const Where answered = Where(rows).all(cameBefore(entry, type));
        changeAnswers(type, answered, [&](QStringList &answers) { answers << entry.text("ICR"); });
        if (Catalogue::instance().table(type.table).has("RESP_UID"))
            updateData(type.table, {{"RESP_UID", editor}}, answered);
    }
}

// A response in words that is refused takes along what it has said before: customs lack a part of it.
void takeBackAnswers(const MessageKey &message, const Row &entry)
{
    QVariantList refused {entry.value("ICR")};
    if (message.type == "EMQR01") {
        markSubmitted(message, entry, false);
        refused = selectRows("MSG_LOG", message.inLog().compare("UR", "<=", entry.value("UR"))).values("ICR");
    }
    const Where answered =
        Where {{"RID", entry.value("SID")}}.raw("',' || ACKSENT || ',' LIKE ?", {"%," + entry.text("ICR") + ",%"});
    const auto takeBack = [&](QStringList &answers) {
        answers.removeIf([&](const QString &one) { return refused.contains(one); });
    };
    for (const MessageType &type : messageTypes())
        if (!type.outgoing)
            changeAnswers(type, answered, takeBack);
}

namespace {

// The items of a query that customs ask for the first time, or not as they did before.
QVariantList changedItems(const Record &query, const Where &former)
{
    const Rows items = selectRows("M_GQRMKS", former);
    const RowIndex known(items, {"QUERY_ITEMNO"});
    QVariantList changed;
    for (const Record &item : query.children)
        if (const QVariant number = item.value("QUERY_ITEMNO");
            questionIn("M_GQRMKS", known.first({number})) != questionIn("M_GQRMKS", item))
            changed << number;
    return changed;
}

// Manifests and empty containers keep what stood there before the question changed, as that doesn't answer it.
void outdateAnswers(const MessageType &type, const QVariant &company, const QVariant &reference)
{
    const QString answers = type.tableOf("QRYDTL"), key = type.key;
    const Where ours = Where().raw(QStringLiteral("%1 IN (SELECT %1 FROM %2 WHERE SID = ?)").arg(key, type.table), {company});
    Connection::instance().run("UPDATE " + answers + " SET OUTDATED = RESPONSE WHERE QUERY_REF_NO = ? AND " + ours.sql(),
        QVariantList {reference} + ours.values());
    const QString answering = QStringLiteral("%1 IN (SELECT %1 FROM %2 WHERE QUERY_REF_NO = ? AND RESPONSE <> '')");
    changeStatus(type.table, 0, SetGenStatus(gsCompleted, 0),
        Where {{"SID", company}}.raw(answering.arg(key, answers), {reference}).raw("(STATUS & 8) = 0")); // not sent
}

}

// What is asked in other words now, or about something else, hasn't been answered yet. Who has an answer ready looks at it again.
// What lies in the archive may have said anything.
void reopenAnswers(const MessageType &type, const Record &question)
{
    const QVariant company = question.value("RID"), reference = question.value(type.reference);
    const Where former = Where {{"RID", company}}.is(type.reference, reference),
                response {{"REF_NO", reference}, {"SID", company}};
    const Rows before = selectRows(type.table, former, "RECEIVEDDT DESC, ICR DESC");
    const bool isOther = questionIn(type.table, before.first()) != questionIn(type.table, question); // with all its items
    Where answers = response;
    if (!isOther) {
        const QVariantList items = question.children.empty() ? QVariantList() : changedItems(question, former);
        if (items.isEmpty())
            return;
        answers.in("QUERY_ITEMNO", items);
    } else if (question.table->has("UMR")) {
        updateData("M_QR", {{"UMR", question.value("UMR")}}, Where(response).in("UMR", before.values("UMR")));
    }
    const bool outdated = updateData("M_QRDTL", {{"SUBMITTED", false}, {"ICR", question.value("ICR")}}, answers);
    // What was sent says nothing of a new item.
    reopen(isOther || outdated ? response : Where(response).raw("(STATUS & 8) = 0"));
    if (!before.isEmpty()) // a manifest may have come with its answer first
        for (const char *code : {"EMCM01", "EMMT01"})
            outdateAnswers(messageType(code), company, reference);
}
