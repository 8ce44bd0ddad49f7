/*
 * Carries messages from "validated" to "in the outbox". Both kinds of run lock the messages, read
 * their headers again, drop those that can't be signed, and hand the rest one by one to
 * trySignMessage, which wraps the building, signing, encrypting and filing in signMessage. The
 * attended run gets its keys from a dialog and reports in boxes; the unattended one opens the
 * stored key and reports in the log and the result. Both hold `running` while they work, so
 * neither starts inside the other. Whatever happens to a message ends up in its SignResult.
 */
#include "vexo/signing/vexo_SignMsg.h"
#include "commkit/CustDialogs.h"
#include "commkit/guard.h"
#include "commkit/secrets.h"
#include "vexo/message/changes.h"
#include "vexo/message/msgstate.h"
#include "vexo/signing/build.h"
#include "vexo/signing/outbox.h"
#include "vexo/signing/remarks.h"
#include "vexo/signing/signature.h"
#include "vexo/signing/signdialog.h"
#include "vexo/signing/signingtypes.h"
#include "vexo_comm/messagelock.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QScopedValueRollback>

namespace {

const Texts texts("vexo_SignMsg.lng");
// The share of the bar that a message gets before countSteps adds its rows: one with 30 counted
// rows takes 20 + 30 = 50 steps.
constexpr int stepsOfMessage = 20;

// One run at a time: the event loop turns while messages are signed, and the import queue may wake up in it.
bool running = false;

void log(const QString &text, bool success, const char *category = "SECURITY")
{
    Host::instance().data->log(text, "VEXO", category, success);
}

struct Entry
{
    MessageKey message;
    Row header;
    // Points into the list of results that the run was given, so that list must not grow or be
    // replaced while entries exist.
    SignResult *result;
    int steps = stepsOfMessage; // of the progress

    QString company() const { return header.text("SID"); }
    QString subject(const QString &language) const { return messageSubject(message, header, language); }
};

// Keeps the order of the results, because entriesOf pairs headers with them by position.
QList<MessageKey> messagesOf(const QList<SignResult> &results)
{
    QList<MessageKey> messages;
    for (const SignResult &result : results)
        messages << result.message;
    return messages;
}

// Those that are locked and can be signed, as they are now: a message may have changed since it was chosen. The others learn
// why not.
QList<Entry> entriesOf(QList<SignResult> &results, const MessageLocks &locks)
{
    const QList<Row> headers = headersNow(messagesOf(results));
    QList<Entry> entries;
    for (qsizetype i = 0; i < results.size(); ++i) {
        SignResult &result = results[i];
        const Row &header = headers.at(i);
        // The first reason that applies wins: a message that no longer exists has no header to
        // name a lock holder from, and refusalToSign is asked only about a message whose lock is
        // ours.
        result.reason = !header.exists()      ? texts("MSG_GONE")
            : !locks.contains(result.message) ? lockedText(result.message, header)
                                              : refusalToSign(result.message, header);
        // An empty reason is what lets a message through. The others keep the outcome Skipped that
        // they started with, now with a reason.
        if (result.reason.isEmpty())
            entries << Entry {result.message, header, &result};
    }
    return entries;
}

// For failures found in this code: they carry code 1 and the text twice, once for the user and
// once for the log.
template <typename... A>
BuildError failure(const char *key, const A &...arguments)
{
    return BuildError(1, texts(key, arguments...), texts.log(key, arguments...));
}

// ---------------------------------------------------------------- one message

bool debugMode()
{
    return Host::instance().data->parameter("DEBUG", "DEBUGMODE") != "FALSE";
}

// On the disk, before the database speaks of it.
void writeFile(const QString &path, const QByteArray &content)
{
    if (const QString reason = saveFile(path, content); !reason.isEmpty())
        throw failure("ERR_FILE_NOT_EXIST_AF_ENC", path + " (" + reason + ")");
}

// A connection that broke at the commit leaves open whether the outbox has the message.
bool mayBeFiled(const QString &company, const QString &reference)
{
    try {
        return countRows("MSG_LOG", {{"SID", company}, {"ICR", reference}}) > 0;
    } catch (const Error &) {
        // If even the question fails, the answer is yes: a file left over does less harm than an
        // outbox entry whose file is gone.
        return true;
    }
}

// The signed interchange. In debug mode what was signed, and the result, stay beside the message's file.
QByteArray signInterchange(const Interchange &interchange, const OpenedKey &key, const QString &debugBase)
{
    const QByteArray content = signedPart(interchange.text);
    if (content.isEmpty())
        throw failure("ERR_NOTHING_TO_SIGN");
    QByteArray result = withSignature(interchange.text, key.sign(content).toLatin1());
    if (result.isEmpty())
        throw failure("ERR_NO_SIGNATURE");
    // Comes after the signature is made, so these two bytes are not among those that were signed.
    if (interchange.inParts)
        result += "\r\n";
    if (!debugBase.isEmpty()) {
        writeFile(debugBase + ".D", content);
        writeFile(debugBase + ".SGN", result);
    }
    return result;
}

struct Addresses
{
    QString sender, receiver, certificate; // the receiver's, by its name
};

// What a company's messages need besides a key. Throws Error when it is missing.
Addresses addressesOf(const QString &company)
{
    const QString sender = selectRow("CMPY_C", {{"SID", company}}).text("EMAIL");
    if (isBlank(sender))
        throw failure("ERR_SENDER_EMAIL", company);
    // One row serves all companies; its CERTDN picks the certificate that the message is encrypted
    // for.
    const Row receiver = selectRow("EMAILS", {{"SID", "GOVERNMENT"}, {"SRVC_ID", "VEXO"}});
    if (receiver.text("CERTDN").isEmpty())
        throw failure("ERR_NO_CUSTOMS");
    return {sender, receiver.text("EMAIL"), receiver.text("CERTDN")};
}

// Builds, signs, encrypts and files one message; throws Error and leaves it as it was.
void signMessage(const Entry &entry, const SigningKey &key, const std::function<void()> &step)
{
    const QString company = entry.company();
    // Right and addresses come before the reference, so a company that can't send anyway fails
    // without asking for a number.
    requireRight(company, Right::Sign);
    const Addresses addresses = addressesOf(company);
    const QString reference = GetICRNo(company);
    if (reference.isEmpty())
        throw failure("ERR_GET_ICR");

    // Taken once, so that the interchange and the outbox entry bear the same time.
    const QDateTime declared = CurrentDT();
    const bool debug = debugMode();
    const CertificateData &certificate = key.key->certificate();
    const Interchange interchange = buildInterchange(entry.message,
        {.reference = reference,
            .declared = declared,
            .signer = signerOf(key.entry, certificate),
            .progress = step,
            .debugFolder = debug ? WorkPath : QString()});

    // Debug mode needs the name now, since the files beside it derive from it: for "AB12.MSG",
    // chopping four characters gives "AB12", and signInterchange writes "AB12.D" and "AB12.SGN".
    QString file = debug ? GetTemporaryFile(WorkPath, ".MSG") : QString();
    step();
    const QByteArray content = signInterchange(interchange, *key.key, debug ? file.chopped(4) : QString());
    step();
    // The signature is already inside the content, so the receiver has to decrypt first and can
    // check it then.
    const QByteArray encrypted = Host::instance().security->encrypt(content,
        {.receiver = addresses.certificate,
            .from = addresses.sender,
            .to = addresses.receiver,
            .subject = mailSubject(entry.message, entry.header),
            .tag = reference + "." + mailbox(company)});
    if (!debug) // no sooner: a run that is killed leaves nothing behind
        file = GetTemporaryFile(WorkPath, ".MSG");
    // From here on a file may lie on the disk, perhaps half written, so every failure has to pass
    // the cleanup below.
    try {
        writeFile(file, encrypted);
        step();
        try {
            fileInOutbox({.message = entry.message,
                .company = company,
                .reference = reference,
                .sequence = interchange.sequence,
                .declared = declared,
                .signer = certificate.name,
                .receiver = addresses.receiver,
                .file = file,
                .status = entry.header.toInt("STATUS")});
        } catch (const Error &error) {
            // Logged here under its own category and thrown on; the run logs it once more as a
            // failed signing.
            log(texts.log("LOG_ERROR_INS_OB", entry.subject(gsSysLang), error.log()), false, "OPER");
            throw;
        }
    } catch (...) {
        // The reference was drawn for this attempt alone, so a log row that bears it means the
        // filing went through despite the error, and the file must stay.
        if (!debug && !mayBeFiled(company, reference))
            QFile::remove(file);
        throw;
    }
}

// The same as an answer: nothing when the message is signed and filed.
std::optional<BuildError> trySignMessage(const Entry &entry, const SigningKey &key, const std::function<void()> &step)
{
    // Fills in the result and passes the error back, so that the caller can report it in its own
    // way.
    const auto failed = [&](const BuildError &error) {
        entry.result->outcome = SignResult::Failed;
        entry.result->reason = error.text();
        return error;
    };
    try {
        // Made before the signing, so that an Error from making the text can't come up once the
        // message is filed and turn it into a failed one.
        const QString success = texts.log("LOG_SIGN_SUCCESS", entry.subject(gsSysLang));
        signMessage(entry, key, step);
        entry.result->outcome = SignResult::Signed;
        log(success, true);
        return {};
    } catch (const BuildError &error) {
        // A BuildError keeps its own code; any other Error is given code 1 below.
        return failed(error);
    } catch (const Error &error) {
        return failed({1, error.text(), error.log()});
    }
}

// ---------------------------------------------------------------- a run with its user

// How long each message takes, beside the others.
void countSteps(QList<Entry> &entries)
{
    // The first entry's type decides the tables and the key column for all, so the messages of one
    // run must be of the same type.
    const MessageType &type = messageType(entries.first().message.type);
    QVariantList keys;
    for (const Entry &entry : std::as_const(entries))
        keys << entry.message.values.first();
    for (const char *table : signingType(type.code).counted) {
        if (!table)
            continue;
        const Where which = Where().in(type.key, keys);
        // One grouped query for each table, however many messages there are.
        const Rows counts = Connection::instance().read(
            QStringLiteral("SELECT %1, COUNT(*) AS N FROM %2%3 GROUP BY %1").arg(type.key, table, which.clause()), which.values(),
            {table});
        const RowIndex index(counts, {type.key});
        for (Entry &entry : entries)
            entry.steps += index.first(entry.message.values).toInt("N");
    }
}

// The companies whose keys the run needs. One that lacks something else can't sign: the user hears it before he types a pass
// phrase.
QStringList companiesOf(const QList<Entry> &entries)
{
    QStringList companies;
    for (const Entry &entry : entries) {
        const QString company = entry.company();
        // Each company is taken once whatever its case, so "abc" and "ABC" count as one.
        if (companies.contains(company, Qt::CaseInsensitive))
            continue;
        // An empty list tells runAttended to stop: one company that can't sign ends the run for
        // the others too, before any key is opened.
        if (isBlank(company) || countRows("CMPY_C", {{"SID", company}}) == 0) {
            const QString problem = isBlank(company) ? texts("STR_NO CMPY_SPECIFY") : company;
            MessageDlgC(texts("MSG_CMPY_INFO_MISS", "(" + problem + ")"), mtInformation);
            return {};
        }
        // Only the check matters here; signMessage reads the addresses again for each message.
        if (!guarded([&] { addressesOf(company); }))
            return {};
        companies << company;
    }
    return companies;
}

// Moves the bar, and lets the user press Cancel.
class BatchProgress
{
public:
    BatchProgress(SignDialog &dialog, const QList<Entry> &entries) : m_dialog(dialog)
    {
        for (const Entry &entry : entries)
            m_total += entry.steps;
        m_sinceShown.start();
    }
    void begin(const Entry &entry) // a message that failed made fewer steps than it was counted for
    {
        // Jumps to where the previous message's share ends, whether or not its steps were all
        // made.
        m_position = m_end;
        m_end += entry.steps;
        show();
    }
    void step()
    {
        // A message that makes more steps than were counted waits at its end instead of running
        // into the next one's share.
        m_position = qMin(m_position + 1, m_end);
        // Redrawing for each step would slow down a large message, so the bar moves at most about
        // every 40 ms. Cancel is noticed only then too, as show() is what lets events through.
        if (m_sinceShown.elapsed() > 40)
            show();
    }
    void finish()
    {
        m_position = m_end;
        show();
    }

private:
    void show()
    {
        // With two messages of 20 and 60 steps the total is 80, and the second begins at 100 * 20
        // / 80 = 25 percent. The total can't be zero, since there is an entry and each counts at
        // least 20.
        m_dialog.showProgress(100 * m_position / m_total);
        QCoreApplication::processEvents();
        m_sinceShown.restart();
    }
    SignDialog &m_dialog;
    int m_position = 0, m_end = 0, m_total = 0;
    QElapsedTimer m_sinceShown;
};

// Reports a failure; false when the user wants no more.
bool goesOnAfter(const BuildError &error, const Entry &entry, bool isLast)
{
    // Logged before the box opens, so the record doesn't wait for the user's answer.
    log(texts.log("LOG_SIGN_FAIL", entry.subject(gsSysLang), error.log()), false);
    const QString what =
        texts("MSG_SIGN_FAIL", entry.subject(gsUserLang)) + "\r\n" + error.text() + "\r\n" + texts("STR_ERR_CODE", error.code);
    if (isLast) {
        MessageDlgC(what, mtError);
        return true;
    }
    return MessageDlgC(what + "\r\n" + texts("MSG_ASK_PROCESS_NEXT"), mtError, mbYesNo) == mrYes;
}

void tellSummary(int messages, int done, int failed)
{
    // `messages` counts those that passed the first check, not all that were chosen: of 5, with 3
    // done and 1 failed, 1 was skipped by cancelling or for want of a key.
    const int skipped = messages - done - failed;
    QString summary = (skipped ? texts("MSG_SUM_TOTAL", messages) : texts("MSG_SUM_TOTAL_SIGN", messages)) + "\t\r\n"
        + texts("MSG_SUM_SUCCESS", done) + "\r\n" + texts("MSG_SUM_FAIL", failed);
    if (skipped)
        summary += "\r\n" + texts("MSG_SUM_SKIP", skipped);
    if (done)
        summary += "\r\n" + texts("MSG_SUM_WAITING");
    MessageDlgC(summary, mtInformation);
}

// A message may have been validated long ago, by a colleague or by an import.
void addRemarks(SignDialog &dialog, const QList<Entry> &entries)
{
    QList<Row> headers;
    for (const Entry &entry : entries)
        headers << entry.header;
    const QList<QStringList> remarks = remarksOn(entries.first().message.type, headers);
    // remarksOn answers with one list for each header, in the same order.
    for (qsizetype i = 0; i < entries.size(); ++i)
        if (!remarks.at(i).isEmpty())
            dialog.addRemarks(entries.at(i).subject(gsUserLang), remarks.at(i));
}

void runAttended(QList<SignResult> &results, QWidget *parent)
{
    // Taken before entriesOf reads the headers, so that what is checked there is what gets signed.
    MessageLocks locks(messagesOf(results));
    QList<Entry> entries = entriesOf(results, locks);
    for (const SignResult &result : std::as_const(results))
        if (!result.reason.isEmpty())
            MessageDlgC(result.reason, mtInformation);
    if (entries.isEmpty()) {
        MessageDlgC(texts("MSG_CANT_SIGN"), mtInformation);
        return;
    }
    countSteps(entries);
    const QStringList companies = companiesOf(entries);
    if (companies.isEmpty())
        return;
    const int messages = int(entries.size());
    SignDialog dialog(companies, messages, parent);
    addRemarks(dialog, entries);
    if (!dialog.openKeys())
        return;

    BatchProgress progress(dialog, entries);
    int done = 0, failed = 0;
    bool goesOn = true;
    for (const Entry &entry : std::as_const(entries)) {
        const SigningKey *key = dialog.keyOf(entry.company());
        // After Cancel or a "no" the loop still runs to its end, so that the remaining messages
        // get a reason and their locks are freed. A missing key skips only the messages of that
        // company.
        if (key && goesOn && !dialog.isCancelled()) {
            dialog.showMessage(done + failed + 1, entry.subject(gsUserLang));
            progress.begin(entry);
            const auto error = trySignMessage(entry, *key, [&] { progress.step(); });
            if (error)
                ++failed;
            else
                ++done;
            dialog.showResult(done, failed);
            if (error) {
                dialog.showFailure(entry.subject(gsUserLang), error->text());
                // Comparing addresses works because `entry` refers to the element in the list
                // itself, not to a copy.
                goesOn = goesOnAfter(*error, entry, &entry == &entries.last());
            }
        } else {
            entry.result->reason = key ? texts("SIGN_SKIPPED") : texts("SIGN_KEY_MISSING", entry.company());
            dialog.showFailure(entry.subject(gsUserLang), entry.result->reason);
        }
        // Freed one by one, so colleagues needn't wait for the whole run to get at a message that
        // is finished.
        locks.free(entry.message);
    }
    progress.finish();
    tellSummary(messages, done, failed);
    if (results.size() > 1) // the box has told the reason of a single one
        dialog.waitAfterFailures();
}

// ---------------------------------------------------------------- a run on its own

SigningKey openStoredKey(const QString &company)
{
    const Row settings = selectRow("CMPY_C", {{"SID", company}});
    const QString passPhrase = Decrypt(settings.text("SIGNPWD"));
    SecurityManager &security = *Host::instance().security;
    const auto key = security.signingKey(company, settings.text("SIGNCA"), settings.text("SIGNSN"), passPhrase);
    // Thrown outside trySignMessage, so it reaches the catch in runUnattended and is reported
    // without an error code.
    if (!key)
        throw texts.error("SIGN_KEY_MISSING", company);
    return {*key, security.open(*key, passPhrase)};
}

// Nobody is there to read them, but whoever looks for a reason later.
void logRemarks(const Entry &entry)
{
    // remarksOn takes no language, so the user's is swapped for the system's during the call; it
    // is put back on leaving, even by an exception.
    const QScopedValueRollback spoken(gsUserLang, gsSysLang);
    const QStringList remarks = remarksOn(entry.message.type, {entry.header}).first();
    for (const QString &remark : remarks)
        log(texts.log("LOG_AUTO_SIGN_REMARK", entry.message.text(), remark), true);
}

void runUnattended(QList<SignResult> &results)
{
    // Works on the first result alone, which signUnattended has put there.
    SignResult &result = results.first();
    const QString key = result.message.text();
    const auto refuse = [&](const Error &error) {
        log(texts.log("LOG_AUTO_SIGN_FAIL", key, error.log()), false);
        result.outcome = SignResult::Failed;
        result.reason = texts("MSG_AUTO_SIGN_FAIL", key, error.text());
    };
    if (running)
        return refuse(texts.error("MSG_RUNNING"));
    const QScopedValueRollback guard(running, true);
    try {
        const MessageLocks locks(messagesOf(results));
        const QList<Entry> entries = entriesOf(results, locks);
        // entriesOf has left its reason in the result; refuse wraps it in the text for automatic
        // signing and makes the outcome Failed, where an attended run leaves it Skipped.
        if (entries.isEmpty())
            return refuse(Error(result.reason));
        const SigningKey opened = openStoredKey(entries.first().company());
        logRemarks(entries.first());
        // trySignMessage has already set the outcome; here only the reason is replaced, by one
        // that names the message and the code.
        if (const auto error = trySignMessage(entries.first(), opened, [] {})) {
            log(texts.log("LOG_AUTO_SIGN_FAIL_EC", key, error->code, error->log()), false);
            result.reason = texts("MSG_AUTO_SIGN_FAIL_EC", key, error->code, error->text());
        }
    } catch (const Error &error) {
        refuse(error);
    }
}

// The list behind the run shows the new status, the outbox the new messages.
void refreshViews()
{
    emit messageChanges().happened();
    if (FolderManager *folders = Host::instance().folders)
        folders->refresh();
}

}

QList<SignResult> signMessages(const QList<MessageKey> &messages, QWidget *parent)
{
    QList<SignResult> results;
    // In the order of the messages, and Skipped from the start, so a run that breaks off leaves a
    // true outcome for those it never reached.
    for (const MessageKey &message : messages)
        results << SignResult {message, SignResult::Skipped, {}};
    if (running) {
        MessageDlgC(texts("MSG_RUNNING"), mtInformation);
        return results;
    }
    const QScopedValueRollback guard(running, true);
    guarded([&] { runAttended(results, parent); });
    if (parent) // else, as two windows close at once, the desktop may go to another program
        parent->activateWindow();
    // Done even after a run that failed or was cancelled, as some messages may have been signed
    // before. It has its own guard, so trouble with the views doesn't cost the caller the results.
    guarded(refreshViews);
    return results;
}

SignResult signUnattended(const MessageKey &message)
{
    QList<SignResult> results {{message, SignResult::Skipped, {}}};
    // A message of another type comes back Skipped, without a reason.
    if (message.type == "EMCM01") // the only type that is imported
        runUnattended(results);
    return results.first();
}
