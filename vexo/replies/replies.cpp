#include "vexo/replies/replies.h"
#include "commkit/guard.h"
#include "commkit/locks.h"
#include "vexo/message/msgstate.h"
#include "vexo/message/msgsubject.h"
#include "vexo/message/msgtrash.h"
#include "vexo/outline/records.h"
#include "vexo/window/messagewindow.h"
#include "vexo/window/msgopen.h"
#include "vexo/window/newmessage.h"
#include "vexo/window/vexo_NewManifest.h"
#include "vexo_comm/action.h"
#include "vexo_comm/outline.h"

namespace {

const Texts texts("vexo_replies.lng");
constexpr int mostQueries = 9; // that one message answers

// A query, a demand or an advice, and what a manifest that answers it takes over.
struct Question
{
    explicit Question(const MessageKey &message)
        : type(messageType(message.type)), header(message.header()), reference(header.text(type.reference)),
          company(header.text(type.party))
    {
        if (!header.exists())
            throw texts.error("MSG_QUESTION_GONE");
    }
    const MessageType &type;
    Row header;
    QString reference, company;
    bool isQuery() const { return QLatin1String(type.indicator) == QLatin1String("Q"); }
};

struct Voyage
{
    const char *type, *shipDate, *qualifier; // columns
    const char *statement; // of the new manifest
    bool withTime;
};
constexpr Voyage voyages[] {
    {"EMQU01", "SHIP_DATE", "", "1", true},
    {"EMMD01", "SHIP_DATE", "SHIP_DATE_QLFR", "1", false},
    {"EMOA01", "SHIP_DT", "DATE_QLFR", "2", true},
};

Fields voyageOf(const Question &question)
{
    const Voyage &voyage = *std::find_if(std::begin(voyages), std::end(voyages),
        [&](const Voyage &one) { return QLatin1String(one.type) == QLatin1String(question.type.code); });
    QVariant date = question.header.value(voyage.shipDate);
    if (!voyage.withTime && !date.isNull())
        date = date.toDateTime().date().startOfDay();
    Fields fields {{"STATEMENT", voyage.statement}, {"SHIP_DATE", date}};
    for (const char *column : {"TXPRT_MODE", "IO_BOUND", "MFT_REF_NO", "VESSEL_ID", "VESSEL_NAME", "CALL_SIGN"})
        if (question.header.has(column))
            fields << qMakePair(QString(column), question.header.value(column));
    if (*voyage.qualifier) {
        const QString qualifier = question.header.text(voyage.qualifier);
        fields << qMakePair(QString("ACTEST"),
            QVariant(qualifier == "132" || qualifier == "133"  ? "E"
                    : qualifier == "178" || qualifier == "186" ? "A"
                                                               : ""));
    }
    return fields;
}

// ---------------------------------------------------------------- replies in words

// Under one lock, so that two workstations don't begin it both.
MessageWindow *openReply(const MessageKey &reply, const QString &company, const Fields &fields)
{
    if (IsMsgAlreadyOpen(reply.type, reply))
        return nullptr;
    const MessageType &type = messageType(reply.type);
    const Lock lock = Lock::take(type.lock + reply.text());
    if (!lock)
        throw texts.error("ERR_REPLY_LOCKED", reply.text());
    const Row there = reply.header();
    if (there.toBool("DELETED"))
        throw texts.error("ERR_MSG_IN_TRASH", reply.text());
    if (there.exists())
        return openMessage(reply);
    return openNewMessage(createMessage(reply.type, company, Fields {{"REF_NO", reply.values.first()}} + fields));
}

// ---------------------------------------------------------------- replies by a manifest

// The query and its items get a place in the outline; other references stand in the section's list alone.
void insertQuery(const MessageKey &reply, const QString &reference)
{
    const QString key = messageType(reply.type).key;
    const NodePath section {ReferenceDetails};
    const int last = selectRows(reply.table("TREE"), outlineBranch(reply, section), "L1 DESC", "L1").first().toInt("L1");
    const NodePath query = section.child(qMax(last, 0) + 1);
    insertNode(reply, query, reference, true);
    setHasChild(reply, section, true);
    for (const Row item : selectRows("M_GQRMKS", {{"QUERY_REF_NO", reference}}, "QUERY_ITEMNO")) {
        const int number = item.toInt("QUERY_ITEMNO");
        insertData(reply.table("QRYDTL"), {{key, reply.values.first()}, {"QUERY_REF_NO", reference}, {"QUERY_ITEMNO", number}});
        insertNode(reply, query.child(number), QString::number(number), false);
    }
}

// An advice asks for the second statement, which takes the place of the first.
void resetHeader(const MessageKey &reply, const Question &question)
{
    const MessageType &type = messageType(reply.type);
    const Row header = reply.header();
    Fields fields {{"STATUS", statusAfterChange(type, header.toInt("STATUS"))}};
    if (reply.type == "EMCM01") {
        const bool turns = QLatin1String(question.type.indicator) == QLatin1String("O") && header.text("STATEMENT") == "1";
        if (turns && !header.toBool("STATEIISENT"))
            for (const char *table : {"M_MASTER", "M_CNSGNT", "M_CARGO"})
                updateData(table, {{"AMEND", false}}, reply.where().is("AMEND", true));
        if (turns)
            fields << qMakePair(QString("STATEMENT"), QVariant("2"));
        fields << qMakePair(QString("MSG_FUNC"),
            QVariant(turns ? QString("9") : QString::number(aVexo_common->SetMsgFunction(reply.type, reply.text()))));
    }
    updateData(type.table, fields, reply.where());
}

bool answers(const MessageKey &reply, const Question &question)
{
    return countRows(
        reply.table("REF"), reply.where().is("REF_NO", question.reference).is("RESPONSE_IND", QString(question.type.indicator)));
}

// A message answers up to nine queries, or one demand or advice.
QString refusalToLink(const MessageKey &reply, const Question &question)
{
    const Rows references = selectRows(reply.table("REF"), reply.where());
    if (references.isEmpty() || answers(reply, question))
        return {};
    const RowIndex byIndicator(references, {"RESPONSE_IND"});
    if (byIndicator.find({"Q"}).isEmpty())
        return texts(references[0].text("RESPONSE_IND") == QLatin1String(question.type.indicator) ? "MSG_TWICE" : "MSG_DIFF");
    if (!question.isQuery())
        return texts("MSG_DIFF");
    return references.size() < mostQueries ? QString() : texts("MSG_OVER9");
}

}

void linkReply(const MessageKey &reply, const MessageKey &message)
{
    const Question question(message);
    Transaction transaction;
    if (!countRows(reply.table("TREE"), outlineRow(reply, {ReferenceDetails})))
        insertNode(reply, {ReferenceDetails}, "Reference Details", true);
    insertData(reply.table("REF"),
        {{messageType(reply.type).key, reply.values.first()}, {"REF_NO", question.reference},
            {"RESPONSE_IND", question.type.indicator}});
    if (question.isQuery())
        insertQuery(reply, question.reference);
    resetHeader(reply, question);
    transaction.commit();
}

void openResponse(const MessageKey &message)
{
    guarded([&] {
        const Question question(message);
        openReply({"EMQR01", {question.reference}}, question.company,
            {{"RESPONSE_IND", question.type.indicator}, {"UMR", question.isQuery() ? question.header.value("UMR") : QVariant()}});
    });
}

void openAcknowledgement(const MessageKey &message)
{
    guarded([&] {
        const Question notice(message);
        const Where both {{"DN_REFNO", notice.reference}, {"RID", notice.company}};
        const QString voucher = selectRows("M_RV", both, "RECEIVEDDT DESC, ICR DESC").first().text("SERIAL_NO");
        QString serials;
        if (countRows("M_DN", both) > 0)
            for (const Row detail : selectRows("M_DNDTL", {{"DN_REFNO", notice.reference}}, "SERIALNO"))
                serials += detail.text("SERIALNO") + "\n";
        const MessageKey receipt {"EMDR01", {notice.reference}};
        MessageWindow *window = openReply(receipt, notice.company, {{"DN_SERIALS", serials}, {"RV_SERIAL", voucher}});
        // A voucher that came since is acknowledged with it, or anew.
        if (window && !window->isReadOnly() && !voucher.isEmpty() && window->header().text("RV_SERIAL").isEmpty()) {
            Transaction transaction;
            updateData("M_ACK_DR", {{"RV_SERIAL", voucher}}, receipt.where());
            window->resetStatus(transaction);
            transaction.commit();
            window->close(); // opened anew it shows the voucher too
            showMessage(receipt);
        }
    });
}

bool replyByNew(const MessageKey &message, const QString &type, QWidget *parent)
{
    if (IsMsgAlreadyOpen(type))
        return false;
    bool opened = false;
    guarded([&] {
        const Question question(message);
        QString company = question.company;
        Fields fields = type == "EMCM01" ? voyageOf(question) : Fields {{"TXPRT_MODE", question.header.value("TXPRT_MODE")}};
        if (message.type == "EMMD01") { // it doesn't say enough
            TfrmNewManifest dialog(*newMessageType(type), parent);
            dialog.preset(company, fields);
            if (dialog.exec() != QDialog::Accepted)
                return;
            company = dialog.SID();
            for (const auto &choice : dialog.choices())
                if (choice.first != "STATEMENT") {
                    fields.removeIf([&](const auto &field) { return field.first == choice.first; });
                    fields << choice;
                }
        }
        const MessageKey reply = createMessage(type, company, fields);
        const LogEntry entry {texts, "LOG_REPLY_NEW", {aVexo_common->GetMsgName(type, true), reply.text(), question.reference}};
        action(entry, [&](Transaction &) { linkReply(reply, message); }); // without the link it is a message all the same
        opened = openNewMessage(reply) != nullptr;
    });
    return opened;
}

bool replyByExisting(const MessageKey &message, const MessageKey &reply)
{
    if (IsMsgAlreadyOpen(reply.type))
        return false;
    bool opened = false;
    guarded([&] {
        const Question question(message);
        const MessageType &type = messageType(reply.type);
        const Lock lock = Lock::take(type.lock + reply.text());
        if (!lock)
            throw texts.error("ERR_REPLY_LOCKED", reply.text());
        QString reason = refusalToOpen(reply);
        if (reason.isEmpty())
            reason = refusalToLink(reply, question);
        if (!reason.isEmpty())
            throw Error(reason);
        if (!answers(reply, question)) {
            const Row header = reply.header();
            if (IsGeneralStatus(gsSigned, header.toInt("STATUS"))) {
                if (MessageDlgC(texts("MSG_ASK_VOID_SGN"), mtConfirmation, mbYesNo) != mrYes)
                    return;
                removeSignature(reply);
            }
            const LogEntry entry {texts, "LOG_REPLY_EXISTING", {messageName(reply.type, header, true), question.reference}};
            if (!action(entry, [&](Transaction &) { linkReply(reply, message); }))
                return;
        }
        opened = openMessage(reply) != nullptr;
    });
    return opened;
}
