/*
 * Opens or begins the carrier's reply to a customs message and records in it what it answers. Each
 * call first reads the customs message into a Question, which throws when the message is gone.
 * Replies in words pass through openReply, which keeps one reply per reference and company;
 * replies by a manifest are tied to the question by linkReply, which writes reference, outline,
 * query items and header in one transaction. The functions that open windows run their work inside
 * guarded, while linkReply leaves its errors to the caller.
 */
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
        // Past this point the header is known to exist, so the rest may read its columns
        // unchecked.
        if (!header.exists())
            throw texts.error("MSG_QUESTION_GONE");
        // With an empty indicator the header stays the one that was opened; otherwise the newest
        // under the same reference and company replaces it.
        if (*type.indicator) // customs may have corrected it since
            header = newest(type.table, Where().is(type.party, company).is(type.reference, reference));
    }
    // The order of these members matters: reference and company are read through type and header,
    // and C++ initialises members as they are declared.
    const MessageType &type;
    Row header;
    QString reference, company;
    bool isQuery() const { return QLatin1String(type.indicator) == QLatin1String("Q"); }
    Where items() const { return {{"RID", company}, {"QUERY_REF_NO", reference}}; }
};

// Where each type of question keeps its ship date, and what a manifest begun for it starts with. A
// question of EMOA01, for example, is read from SHIP_DT and DATE_QLFR and begins with statement 2,
// the other two with statement 1.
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

// The keys of the result are columns of the new manifest, so a date read from SHIP_DT comes out as
// SHIP_DATE.
Fields voyageOf(const Question &question)
{
    // The row found is used at once, so the question must be of a type listed in voyages; another
    // type that EMCM01 is to answer needs a row there first.
    const Voyage &voyage = *std::find_if(std::begin(voyages), std::end(voyages),
        [&](const Voyage &one) { return QLatin1String(one.type) == QLatin1String(question.type.code); });
    QVariant date = question.header.value(voyage.shipDate);
    if (!voyage.withTime && !date.isNull())
        date = clockTime(date.toDate());
    Fields fields {{"STATEMENT", voyage.statement}, {"SHIP_DATE", date}};
    // The types don't all have these columns; one that is missing is left out instead of being
    // passed on empty.
    for (const char *column : {"TXPRT_MODE", "IO_BOUND", "MFT_REF_NO", "VESSEL_ID", "VESSEL_NAME", "CALL_SIGN"})
        if (question.header.has(column))
            fields << qMakePair(QString(column), question.header.value(column));
    // A type without a qualifier column, such as EMQU01, gives no ACTEST at all.
    if (*voyage.qualifier) {
        const char *certainty = byDateQualifier(question.header.text(voyage.qualifier), "E", "E", "A", "A", "");
        fields << qMakePair(QString("ACTEST"), QVariant(certainty));
    }
    return fields;
}

// ---------------------------------------------------------------- replies in words

// Under one lock, so that two workstations don't begin it both.
MessageWindow *openReply(const QString &messageType, const Question &question, const Fields &fields)
{
    const MessageKey reply {messageType, {question.reference, question.company}};
    if (IsMsgAlreadyOpen(reply.type, reply))
        return openWindow(reply);
    // Declared outside the try block so that the lock is held until the function returns, also
    // while the message is created or opened below.
    Lock lock;
    Row there;
    try {
        lock = Lock::take(::messageType(messageType).lock + question.reference);
        if (!lock)
            throw texts.error("ERR_REPLY_LOCKED", question.reference);
        there = reply.header();
        // A reply in the trash still occupies the key made of reference and company, so the user
        // is told of it and no second one is begun.
        if (there.toBool("DELETED"))
            throw texts.error("ERR_MSG_IN_TRASH", question.reference);
    } catch (const Error &error) {
        const LogEntry entry {texts, "LOG_REPLY_EXISTING", {aVexo_common->GetMsgName(messageType, true), question.reference}};
        logAction(entry, false, error.log());
        MessageDlgC(error.text(), mtWarning);
        return nullptr;
    }
    // The given fields serve a new reply only; one that exists is opened as it stands.
    if (there.exists())
        return openMessage(reply);
    return openNewMessage(createMessage(messageType, question.company, Fields {{"REF_NO", question.reference}} + fields));
}

// ---------------------------------------------------------------- replies by a manifest

Where itemsOf(const MessageKey &reply, const QString &query)
{
    return reply.where().is("QUERY_REF_NO", query);
}

// The query's place in the outline. Other references stand in the section's list alone.
NodePath placeOfQuery(const MessageKey &reply, const QString &reference)
{
    // Returns the node whose caption is the reference, or adds one after the last. The rows come
    // with the highest L1 first, so with queries at 1 and 3 the new one gets 4, and the gap at 2
    // stays.
    const NodePath section {ReferenceDetails};
    const Rows queries =
        selectRows(reply.table("TREE"), outlineBranch(reply, section).is("L2", -1).compare("L1", ">", 0), "L1 DESC");
    for (const Row row : queries)
        if (row.text("CAPTION") == reference)
            return NodePath::of(row);
    const NodePath query = section.child(queries.first().toInt("L1") + 1);
    insertNode(reply, query, reference, true);
    setHasChild(reply, section, true);
    return query;
}

// Customs may have added items since the message began to answer the query.
void insertItems(const MessageKey &reply, const Question &question)
{
    // Adds only the item numbers that the reply lacks, so rows already there keep their content
    // and a second run adds nothing.
    const QString &reference = question.reference;
    const QString key = messageType(reply.type).key;
    const NodePath query = placeOfQuery(reply, reference);
    const Rows there = selectRows(reply.table("QRYDTL"), itemsOf(reply, reference));
    const RowIndex byNumber(there, {"QUERY_ITEMNO"});
    for (const Row item : selectRows("M_GQRMKS", question.items(), "QUERY_ITEMNO")) {
        const int number = item.toInt("QUERY_ITEMNO");
        if (!byNumber.find({number}).isEmpty())
            continue;
        insertData(reply.table("QRYDTL"), {{key, reply.values.first()}, {"QUERY_REF_NO", reference}, {"QUERY_ITEMNO", number}});
        // The item's number is also its place below the query: item 3 of the query at L1 2 becomes
        // node 2, 3 of the section, with the caption "3".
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
        // Only an advice turns the statement, and only from 1. A manifest that already stands at 2
        // keeps it and gets its function from SetMsgFunction like any other.
        const bool turns = QLatin1String(question.type.indicator) == QLatin1String("O") && header.text("STATEMENT") == "1";
        // Happens while the stored header still says statement 1; the update below changes that
        // within the same transaction of linkReply.
        if (turns && !header.toBool("STATEIISENT"))
            TVexo_common::clearAmendments(reply.where());
        if (turns)
            fields << qMakePair(QString("STATEMENT"), QVariant("2"));
        fields << qMakePair(QString("MSG_FUNC"),
            QVariant(turns ? QString("9") : QString::number(aVexo_common->SetMsgFunction(reply.type, reply.text()))));
    }
    updateData(type.table, fields, reply.where());
}

// Reference and indicator must both match: a demand under the same number as a query is another
// question.
bool answers(const MessageKey &reply, const Question &question)
{
    return countRows(
        reply.table("REF"), reply.where().is("REF_NO", question.reference).is("RESPONSE_IND", QString(question.type.indicator)));
}

// Compares counts, not numbers: with 3 items copied and 5 received the reply must be linked again,
// and insertItems then finds the missing ones by number. A demand or an advice has no items to
// lack.
bool lacksItems(const MessageKey &reply, const Question &question)
{
    return question.isQuery()
        && countRows(reply.table("QRYDTL"), itemsOf(reply, question.reference)) < countRows("M_GQRMKS", question.items());
}

// A message answers up to nine queries, or one demand or advice.
QString refusalToLink(const MessageKey &reply, const Question &question)
{
    // An empty result means that the reply may be linked. That holds for one that answers nothing
    // yet, and for one that answers this question already.
    const Rows references = selectRows(reply.table("REF"), reply.where());
    if (references.isEmpty() || answers(reply, question))
        return {};
    const RowIndex byIndicator(references, {"RESPONSE_IND"});
    // Without a query among them, the reference there is a demand or an advice, which tolerates no
    // other beside it; the text only tells whether the new question is of the same kind.
    if (byIndicator.find({"Q"}).isEmpty())
        return texts(references[0].text("RESPONSE_IND") == QLatin1String(question.type.indicator) ? "MSG_TWICE" : "MSG_DIFF");
    if (!question.isQuery())
        return texts("MSG_DIFF");
    // Only queries are left here: eight references admit a ninth, nine refuse the next.
    return references.size() < mostQueries ? QString() : texts("MSG_OVER9");
}

// What came after the acknowledgement was written is acknowledged with it, or anew.
void takeIn(MessageWindow &window, const Row &voucher, bool isNew)
{
    const Row receipt = window.header();
    Fields news = itemsSince(receipt);
    // A voucher that was acknowledged before isn't taken in again, nor one whose serial number the
    // receipt already carries.
    if (voucher.exists() && voucher.text("ACKSENT").isEmpty() && receipt.text("RV_SERIAL") != voucher.text("SERIAL_NO"))
        news << qMakePair(QString("RV_SERIAL"), voucher.value("SERIAL_NO"));
    // A receipt that was sent must go out again for a corrected notice or voucher, even when
    // serials and voucher number are unchanged.
    const bool again = isNew && IsGeneralStatus(gsSent, receipt.toInt("STATUS"));
    if ((news.isEmpty() && !again) || !window.leavePage())
        return;
    // New content and status reset are committed together; the window reloads only afterwards, so
    // that it reads what was stored.
    Transaction transaction;
    updateData("M_ACK_DR", news + acknowledgedNow(), window.message().where());
    window.resetStatus(transaction);
    transaction.commit();
    window.reload();
}

}

// ICR decides between messages received at the same time. When nothing was received the row
// doesn't exist, which callers have to test.
Row newest(const QString &table, const Where &received)
{
    return selectRows(table, received, "RECEIVEDDT DESC, ICR DESC").first();
}

// One serial per line, sorted, so that two lists can be compared as plain text: items 1 and 2 give
// "1\n2\n".
static QString serialsOf(const Where &notice)
{
    QString serials;
    for (const Row detail : selectRows("M_DNDTL", notice, "SERIALNO"))
        serials += detail.text("SERIALNO") + "\n";
    return serials;
}

// Gives the whole list, not just the additions: with "1\n" stored and items 1 and 2 in the notice,
// the result is "1\n2\n". It is empty when the lists agree or the notice has no items.
Fields itemsSince(const Row &receipt)
{
    const QString serials = serialsOf({{"RID", receipt.value("SID")}, {"DN_REFNO", receipt.value("REF_NO")}});
    return serials.isEmpty() || serials == receipt.text("DN_SERIALS") ? Fields() : Fields {{"DN_SERIALS", serials}};
}

// May be run again for the same pair: section, reference and items are added only where missing,
// but the header is reset each time. It doesn't check whether the reply may take the question;
// replyByExisting asks refusalToLink for that beforehand.
void linkReply(const MessageKey &reply, const MessageKey &message)
{
    const Question question(message);
    Transaction transaction;
    if (!countRows(reply.table("TREE"), outlineRow(reply, {ReferenceDetails})))
        insertNode(reply, {ReferenceDetails}, "Reference Details", true);
    if (!answers(reply, question))
        insertData(reply.table("REF"),
            {{messageType(reply.type).key, reply.values.first()}, {"REF_NO", question.reference},
                {"RESPONSE_IND", question.type.indicator}});
    if (question.isQuery())
        insertItems(reply, question);
    resetHeader(reply, question);
    transaction.commit();
}

void openResponse(const MessageKey &message)
{
    guarded([&] {
        const Question question(message);
        openReply("EMQR01", question,
            {{"RESPONSE_IND", question.type.indicator}, {"UMR", question.isQuery() ? question.header.value("UMR") : QVariant()}});
    });
}

void openAcknowledgement(const MessageKey &message)
{
    guarded([&] {
        const Question question(message);
        const Where reference {{"RID", question.company}, {"DN_REFNO", question.reference}};
        // From a voucher, that very one is acknowledged; from a notice, the newest voucher under
        // its reference, if there is one.
        const Row voucher = message.type == "EMRV01" ? question.header : newest("M_RV", reference);
        MessageWindow *window =
            openReply("EMDR01", question, {{"DN_SERIALS", serialsOf(reference)}, {"RV_SERIAL", voucher.value("SERIAL_NO")}});
        if (!window || window->isReadOnly())
            return;
        // Either may have been corrected since.
        const Row notice = newest("M_DN", reference),
                  last = newest("M_RV", Where(reference).is("SERIAL_NO", voucher.value("SERIAL_NO")));
        const auto isNew = [](const Row &one) { return one.exists() && one.text("ACKSENT").isEmpty(); };
        // Without a voucher the search for its correction had no serial number to go by, so its
        // result counts only when there is one.
        takeIn(*window, voucher, isNew(notice) || (voucher.exists() && isNew(last)));
    });
}

bool replyByNew(const MessageKey &message, const QString &type, QWidget *parent)
{
    if (IsMsgAlreadyOpen(type))
        return false;
    // Stays false when the user cancels the dialog or an error ends the guarded part.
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
            for (const auto &choice : dialog.choices()) {
                // A choice replaces the field of the same name taken from the question, so that no
                // column is given twice.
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
        // Held until the window has been opened, so the checks below still apply when the link is
        // written.
        const Lock lock = Lock::take(type.lock + reply.text());
        if (!lock)
            throw texts.error("ERR_REPLY_LOCKED", reply.text());
        QString reason = refusalToOpen(reply);
        if (reason.isEmpty())
            reason = refusalToLink(reply, question);
        if (!reason.isEmpty())
            throw Error(reason);
        // A reply that already answers the question in full is opened untouched: signature and
        // status stay.
        if (!answers(reply, question) || lacksItems(reply, question)) {
            const Row header = reply.header();
            // Linking changes what was signed. When the user declines, nothing is written and the
            // reply isn't opened.
            if (IsGeneralStatus(gsSigned, header.toInt("STATUS"))) {
                if (MessageDlgC(texts("MSG_ASK_VOID_SGN"), mtConfirmation, mbYesNo) != mrYes)
                    return;
                removeSignature(reply);
            }
            const LogEntry entry {texts, "LOG_REPLY_EXISTING", {messageName(reply.type, header, true), question.reference}};
            // Unlike in replyByNew, a link that fails ends it here, and the message isn't opened.
            if (!action(entry, [&](Transaction &) { linkReply(reply, message); }))
                return;
        }
        opened = openMessage(reply) != nullptr;
    });
    return opened;
}
