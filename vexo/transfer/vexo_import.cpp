#include "vexo/transfer/vexo_import.h"

#include "commkit/guard.h"
#include "vexo/transfer/besides.h"
#include "vexo/transfer/importqueue.h"
#include "vexo_comm/messagelock.h"
#include "vximp/VXImp_Init.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QProgressBar>
#include <QStringEncoder>
#include <QThread>

ImportSteps importSteps;

namespace {

const Texts texts("vexo_import.lng");

// One file's way from the queue to a manifest that is valid and, on request, signed.
class Run
{
public:
    Run(const QString &file, const QString &user, bool sign) : m_file(file), m_user(user), m_sign(sign) { }

    // NotNow: another workstation has it, or its writer. PutOff: what it needs is away, so it waits for the next run.
    enum class Outcome { Done, Failed, NotNow, PutOff };
    Outcome start();
    const QString &umr() const { return m_umr; }
    const QString &reason() const { return m_reason; }
    const QStringList &failures() const { return m_failures; } // to be shown when someone is there

private:
    void import();
    void takeUp(const Row &entry);
    void validate();
    void sign();
    Outcome signLeft(const Row &entry);
    void fail(const QString &reason) { m_reason += (m_reason.isEmpty() ? "" : "\n\r") + reason; }
    void leave(const QString &reason) // customs don't get the manifest before somebody has seen to it
    {
        fail(reason);
        m_failures << reason;
    }
    void report(const QString &text, const char *category = "IMPORT") const
    {
        Host::instance().data->log(text, "VEXO", category, false);
    }
    QString logFile() const { return ImportPath + QFileInfo(m_umr).fileName() + ".log"; } // not where "../x" leads
    void writeLog(QString log) const;

    QString m_file, m_user;
    bool m_sign;
    QString m_umr, m_sid, m_reason;
    QString m_unsigned; // why others must sign the manifest
    QString m_asOf; // when it had last been changed then
    QString m_remains; // of the file
    QStringList m_failures;
};

void Run::import()
{
    if (!QFile(m_file).open(QIODevice::ReadOnly)) {
        report(texts.log("SYS_OPEN_ERR", m_file));
        return fail(texts("CANT_OPEN_FILE"));
    }
    const ImportResult result = ImportFile(m_file, m_user);
    if (result.newerFile || (result.success && !QFile::exists(m_file)))
        m_remains = QFileInfo(m_file).fileName();
    else if (QFile::exists(m_file))
        m_remains = m_file;
    if (result.success) {
        m_umr = result.umr;
        m_sid = result.sid;
        return;
    }
    report(texts.log("SYS_IMPORT_SIGN_ERR", m_file));
    fail(result.errorLog);
    QString failure = texts("SYS_IMPORT_SIGN_ERR", m_file) + "\n" + texts("MSG_REASON", faultsOf(result.errorLog, 8).join("\n"));
    if (m_remains != m_file && QFile::exists(m_remains)) {
        fail(texts("CORRECT_FILE", m_remains));
        failure += "\n\n" + texts("CORRECT_FILE", m_remains);
    }
    m_failures << failure;
}

// The manifest was stored by a run that was cut short, perhaps before it had removed the file.
void Run::takeUp(const Row &entry)
{
    m_umr = entry.text("UMR");
    m_sid = selectRow("MSG_VEXO", {{"UMR", m_umr}}).text("SID");
    m_remains = removeImported(m_file, entry.text("CONTENT")) ? QFileInfo(m_file).fileName() : m_file;
}

void Run::validate()
{
    TVexo_common &common = *aVexo_common;
    const MessageKey message {"EMCM01", {m_umr}};
    const Row stored = selectRow("MSG_VEXO", message.where());
    const bool removed = !stored.exists() || (stored.toBool("DELETED") && !stored.toBool("VALIDATING"));
    if (removed || IsGeneralStatus(gsCompleted, stored.toInt("STATUS")))
        return; // by a user, since a run was cut short, or the run had come that far
    if (!common.TakeTotalLock(message))
        return leave(texts("IN_USE", m_umr));
    const MessageLock lock(message);
    common.UpdateMsgVexo(m_sid, m_umr, {{"VALIDATING", true}, {"DELETED", false}});
    ValidationResult verdict;
    try {
        verdict = importSteps.validate(m_umr);
    } catch (const Outage &) {
        throw;
    } catch (const std::exception &error) {
        verdict = {.failure = textOf(error)};
        report(texts.log("SYS_VALIDATE_FAIL", m_umr, verdict.failure), "OPERATION");
    }
    // Whoever changed the manifest meanwhile has cleared VALIDATING: what was found valid is no longer there.
    Fields outcome {{"VALIDATING", false}};
    if (verdict.clean)
        outcome << qMakePair(QStringLiteral("STATUS"),
            QVariant(SetGenStatus(gsCompleted, selectRow("MSG_VEXO", message.where()).toInt("STATUS"))));
    updateData("MSG_VEXO", outcome, message.where().is("VALIDATING", true));
    if (verdict.clean)
        return;
    fail((texts("IMPORT_VALIDATE", m_umr) + " " + verdict.failure).trimmed());
    writeLog(verdict.log());
    fail(texts("REFER_VALIDATE_LOG", logFile()));
    report(texts.log("SYS_VALIDATE_ERR", m_umr));
    m_failures << texts("SYS_VALIDATE_ERR", m_umr) + "\n" + texts("MSG_REASON", m_reason);
}

void Run::writeLog(QString log) const
{
    QStringEncoder encode(QStringEncoder::Utf16LE, QStringEncoder::Flag::WriteBom);
    log.replace("\n", "\r\n");
    if (const QString reason = saveFile(logFile(), encode(log)); !reason.isEmpty())
        report(texts.log("SYS_LOG_ERR", logFile(), reason));
}

void Run::sign()
{
    const Row manifest = selectRow("MSG_VEXO", {{"UMR", m_umr}});
    const int status = manifest.toInt("STATUS");
    if (!IsGeneralStatus(gsCompleted, status) || IsGeneralStatus(gsSigned, status))
        return; // changed meanwhile, or signed by a run that was cut short
    const Row company = selectRow("CMPY_C", {{"SID", m_sid}});
    if (!Host::instance().data->accessAllowed("VEXO", m_sid, Right::Sign)) {
        report(texts.log("SYS_SIGN_RIGTH", m_umr), "SECURITY");
        m_unsigned = texts("MSG_SIGN_RIGTH", m_umr, m_user, m_sid);
        m_asOf = manifest.text("MODIFIEDDT");
        m_failures << m_unsigned;
        return;
    }
    if (company.text("SIGNSN").isEmpty() || company.text("SIGNPWD").isEmpty()) {
        report(texts.log("SYS_SERIAL_PWD", m_umr), "SECURITY");
        m_failures << texts("MSG_SERIAL_PWD", m_umr, m_sid);
        return;
    }
    try {
        if (const SignResult result = importSteps.sign({"EMCM01", {m_umr}}); result.outcome != SignResult::Signed)
            leave(result.reason);
    } catch (const std::exception &error) {
        const QString reason = textOf(error);
        report(texts.log("SYS_SIGN_ERR", m_umr, reason), "SECURITY");
        leave(texts("SYS_SIGN_ERR", m_umr, reason));
    }
}

// One that can't be signed says why, and is left to people.
Run::Outcome Run::signLeft(const Row &entry)
{
    if (!m_sign || !leftToSign().contains(m_file))
        return Outcome::NotNow;
    m_umr = entry.text("UMR");
    m_sid = selectRow("MSG_VEXO", {{"UMR", m_umr}}).text("SID");
    sign();
    if (m_reason.isEmpty())
        m_reason = m_failures.join(" ");
    if (m_reason.isEmpty())
        deleteData("IMPORT_Q", {{"FLATFILE", m_file}});
    else
        settleImport(m_file, m_file, m_reason, importUnsigned);
    return m_reason.isEmpty() ? Outcome::Done : Outcome::Failed;
}

// Gone, written anew since it was recorded, or none of the import folder's: the next look there finds what is to come in.
bool isTakenBack(const Row &entry)
{
    const QFileInfo file(entry.text("FLATFILE"));
    const bool isAsRecorded = file.exists() && timeOf(file) == entry.text("WRITTEN") && !isBeingWritten(file);
    if (!entry.text("UMR").isEmpty() || (isAsRecorded && liesInImportFolder(file.filePath())))
        return false;
    deleteData("IMPORT_Q", {{"FLATFILE", entry.value("FLATFILE")}});
    return true;
}

Run::Outcome Run::start()
{
    const Lock lock = importLock();
    // Another workstation may have had the file since it was chosen.
    const Row entry = selectRow("IMPORT_Q", {{"FLATFILE", m_file}});
    if (!lock || entry.toInt("STATUS") == importFailed || isTakenBack(entry))
        return Outcome::NotNow;
    if (entry.toInt("STATUS") == importUnsigned)
        return signLeft(entry);
    if (entry.toInt("STATUS") == importRunning)
        aVexo_common->ReleaseAbandonedLocks(); // whoever ran it is dead
    m_remains = failedFilePath(m_file);
    try {
        updateData("IMPORT_Q", {{"STATUS", importRunning}}, {{"FLATFILE", m_file}});
        if (entry.text("UMR").isEmpty())
            import();
        else
            takeUp(entry);
        if (!m_umr.isEmpty())
            validate();
        if (m_reason.isEmpty() && m_sign)
            sign();
    } catch (const Outage &outage) {
        fail(outage.text());
        try {
            updateData("IMPORT_Q", {{"STATUS", importWaiting}}, {{"FLATFILE", m_file}});
        } catch (const Error &) { // then the next look into the folder finds it half done
        }
        return Outcome::PutOff;
    } catch (const std::exception &error) {
        leave(textOf(error));
    }
    if (m_reason.isEmpty() && m_remains == m_file) {
        fail(texts("FILE_STAYS", m_umr));
        if (!m_unsigned.isEmpty())
            fail(m_unsigned);
    }
    if (!m_reason.isEmpty())
        settleImport(m_file, m_remains, m_reason);
    else if (!m_unsigned.isEmpty()) // the next file may have the same name
        settleImport(m_file, m_umr + "/" + m_remains, m_unsigned, importUnsigned, m_asOf);
    else
        deleteData("IMPORT_Q", {{"FLATFILE", m_file}});
    return m_reason.isEmpty() ? Outcome::Done : Outcome::Failed;
}

using Tell = std::function<void(const QString &file, const QString &result, bool isWell)>;

// Imports what waits. Whatever keeps a file for the next run keeps those behind it, too, as they may amend its manifest: false.
bool importInOrder(const QVariantList &waiting, QString obstacle, bool sign, const Tell &tell)
{
    for (const QVariant &name : waiting) {
        const QString file = name.toString();
        if (obstacle.isEmpty()) {
            Run run(file, aVexo_common->GetUsrID(), sign);
            const Run::Outcome outcome = run.start();
            if (outcome == Run::Outcome::Done) // perhaps unsigned, for want of a key
                tell(file, run.failures().isEmpty() ? run.umr() : run.failures().join(" "), true);
            else if (outcome == Run::Outcome::Failed)
                tell(file, faultsOf(run.reason()).join(" "), false);
            else if (outcome == Run::Outcome::PutOff)
                obstacle = texts("PUT_OFF", run.reason());
        }
        if (!obstacle.isEmpty())
            tell(file, obstacle, false);
    }
    return obstacle.isEmpty();
}

}

void ImportMsg(const QString &file, const QString &userKey, QProgressBar *progress, bool sign, bool *done)
{
    if (const Lock lock = importLock(); !lock || isTakenBack(selectRow("IMPORT_Q", {{"FLATFILE", file}}))) {
        *done = true;
        return;
    }
    QStringList command {"import-file", file};
    if (sign)
        command << "sign";
    runBesides(progress, userKey, command, [done, isSilent = isUnattended()](const QString &failures) {
        *done = true;
        if (!isSilent)
            for (const QString &failure : failures.split(QChar(0), Qt::SkipEmptyParts))
                showImportFailure(failure);
    });
    progress->setRange(0, 0); // busy
}

void importQueuedFile(const QString &file, bool sign)
{
    importSteps.patience = {}; // the window has watched it
    Run run(file, aVexo_common->GetUsrID(), sign);
    run.start();
    for (const QString &failure : run.failures())
        showImportFailure(failure);
}

bool runImportQueue(const std::function<void(const QString &)> &print)
{
    if (ImportPath.isEmpty() || !QDir(ImportPath).exists())
        throw texts.error("NO_FOLDER", ImportPath);
    const bool sign = sameText(Host::instance().data->parameter("AUTOMATION", "AUTOSIGN"), "TRUE");
    bool allWell = true;
    const auto tell = [&](const QString &file, const QString &result, bool isWell) {
        print((QFileInfo(file).fileName() + ": " + result).simplified());
        allWell &= isWell;
    };
    // What is still being copied in, or written anew while it waits, belongs to this run.
    for (const QDeadlineTimer patience(importSteps.longestWait);; QThread::msleep(200)) {
        const Lock turn = importLock();
        if (!turn && !patience.hasExpired())
            continue;
        const bool all = UpdateImportQ();
        QVariantList waiting =
            selectRows("IMPORT_Q", Where {{"SRVC_ID", "VEXO"}}.in("STATUS", {importReady, importWaiting}), importOrder)
                .values("FLATFILE");
        if (sign && turn)
            waiting += leftToSign();
        const bool goesOn = importInOrder(waiting, turn ? QString() : texts("NO_TURN"), sign, tell);
        if (goesOn && !patience.hasExpired() && !(all && waiting.isEmpty()))
            continue;
        for (const QFileInfo &file : QDir(ImportPath).entryInfoList({"*.xml"}, QDir::Files | QDir::NoSymLinks))
            if (!file.isReadable())
                tell(file.fileName(), texts("NO_ACCESS"), false);
            else if (isBeingWritten(file))
                tell(file.fileName(), texts("STILL_WRITTEN"), true);
        return allWell;
    }
}
