/*
 * Files a signed message as one transaction: an earlier copy that wasn't sent is withdrawn, the
 * message's row gets its new status, and a log line with its outbox entry is added. What differs
 * by type comes mostly from signingType and messageType. The reference is issued before that, as
 * filing takes it ready-made and puts it in the log line and the message id.
 */
#include "vexo/signing/outbox.h"
#include "platform/service/commands.h"
#include "vexo/message/msgtrash.h"
#include "vexo/signing/signingtypes.h"
#include "vexo_comm/vexo_common.h"

namespace {

const Texts texts("vexo_SignMsg.lng");
// The most that the seven digits in interchangeReference hold; a larger number would lengthen the
// reference beyond its 14 characters.
constexpr int lastNumber = 9999999;

int signedStatus(int status, bool staysSent)
{
    if (!staysSent)
        status = ResetGenStatus(gsSent, status);
    return SetGenStatus(gsSigned, ResetGenStatus(gsACK, ResetGenStatus(gsUndelivered, status)));
}

}

void fileInOutbox(const SignedMessage &filed)
{
    const SigningType &type = signingType(filed.message.type);
    const char *table = messageType(filed.message.type).table;
    const auto column = [](const Row &row, const char *name) { return *name ? row.text(name) : QString(); };

    Fields changes {{"CR_SIGN_NAME", filed.signer}, {"STATUS", signedStatus(filed.status, type.staysSent)}, {"REFUSAL", {}}};
    if (type.declares)
        changes << qMakePair(QStringLiteral("DECLARE_DATE"), QVariant(filed.declared));

    Transaction transaction;
    // Signed but not sent: the former copy goes first. If the update below then finds a changed
    // status, the error comes before the commit.
    if (IsGeneralStatus(gsSigned, filed.status) && !IsGeneralStatus(gsSent, filed.status))
        withdrawFromOutbox(transaction, filed.message);
    // Whoever changes or sends a message changes its status.
    if (updateData(table, changes, filed.message.where().is("STATUS", filed.status)) != 1)
        throw texts.error("MSG_CHANGED");
    if (filed.message.type == "EMQR01") // the answers that it brings
        updateData("M_QRDTL", {{"ICR", filed.reference}}, filed.message.where().is("SUBMITTED", false));
    if (filed.message.type == "EMCM01") // whoever was to sign it sees that it is done
        deleteData("IMPORT_Q", filed.message.where().is("STATUS", importUnsigned));
    const Row header = filed.message.header();

    const OutboxTexts line = type.outboxTexts(filed.message, header);
    const int entry = aVexo_common->InsertMsgLog(filed.company, "GOVERNMENT", filed.message.type, column(header, type.related),
        column(header, type.reference),
        {{"ICR", filed.reference}, {"MSN", filed.sequence}, {"FILENAME", filed.file}, {"EMAILTO", filed.receiver},
            {"SUBJECT", line.subject}, {"DETAILS", line.details},
            {"MESSAGE_ID", filed.reference + "." + mailbox(filed.company) + "@" + sSMTPHost}});
    aVexo_common->InsertMsgFldr(entry, "OUTBOX");
    transaction.commit();
}

QString interchangeReference(const QDate &date, int number)
{
    return QStringLiteral("MVE%1%2%3%4")
        .arg(date.year() % 10)
        .arg(mod36(date.month()), date.toString("dd"))
        .arg(number, 7, 10, QChar('0'));
}

QString GetICRNo(const QString &company)
{
    try {
        const int number = nextNumber("CMPY_C", {{"SID", company}}, "ICR_SEQ", lastNumber);
        const QString reference = interchangeReference(QDate::currentDate(), number);
        // The year gives one digit only, so number 42 on 5 November makes MVE4B050000042 in 2024
        // and in 2034; a reference that the log has already comes back empty.
        return countRows("MSG_LOG", {{"SID", company}, {"ICR", reference}}) ? QString() : reference;
    } catch (const Error &error) {
        Host::instance().data->log(texts.log("LOG_ERR_DUP_ICR", error.log()), "VEXO", "SECURITY", false);
        return {};
    }
}

QString mailbox(const QString &address)
{
    const QString domain = Host::instance().data->parameter("SERVER", "MAIL_DOMAIN");
    // Without a domain the position is the whole length, so left() keeps everything.
    const qsizetype at = domain.isEmpty() ? address.size() : address.indexOf(domain);
    return at < 0 ? QString() : address.left(at);
}
