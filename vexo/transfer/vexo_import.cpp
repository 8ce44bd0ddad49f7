#include "vexo/transfer/vexo_import.h"

#include "commkit/CustDialogs.h"
#include "vexo/entry/vexo_openform.h"
#include "vexo/transfer/importqueue.h"
#include "vexo_comm/vexo_common.h"
#include "vximp/VXImp_Init.h"

#include <QApplication>
#include <QDir>
#include <QPointer>
#include <QProgressBar>
#include <QSaveFile>
#include <QScopeGuard>
#include <QStringEncoder>
#include <QThread>
#include <QTimer>

ImportSteps importSteps;

namespace {

const Texts texts("vexo_import.lng");

bool running = false;

// One file's way from the queue to a manifest that is valid and, on request, signed.
class Run
{
public:
    Run(const QString &file, const QString &user, bool sign) : m_file(file), m_user(user), m_sign(sign) { }

    bool start(const Progress &progress); // true when all went well
    const QString &umr() const { return m_umr; }
    const QString &reason() const { return m_reason; }
    const QStringList &boxes() const { return m_boxes; } // to be shown when someone is there

private:
    void import(const Progress &progress);
    void validate();
    void sign();
    void fail(const QString &reason) { m_reason += (m_reason.isEmpty() ? "" : "\n\r") + reason; }
    void report(const QString &text, const char *category = "IMPORT") const
    {
        Host::instance().data->log(text, "VEXO", category, false);
    }
    void writeLog(QString log) const;

    QString m_file, m_user;
    bool m_sign;
    QString m_umr, m_sid, m_reason;
    QString m_remains; // of the file
    QStringList m_boxes;
};

void Run::import(const Progress &progress)
{
    if (!QFile(m_file).open(QIODevice::ReadOnly)) {
        report(texts.log("SYS_OPEN_ERR", m_file));
        return fail(texts("CANT_OPEN_FILE"));
    }
    updateData("IMPORT_Q", {{"STATUS", importRunning}}, {{"FLATFILE", m_file}});
    const ImportResult result = ImportFile(m_file, m_user, {}, {}, progress);
    if (QFile::exists(m_file))
        m_remains = m_file;
    else if (result.success)
        m_remains = QFileInfo(m_file).fileName();
    if (result.success) {
        m_umr = result.umr;
        m_sid = result.sid;
        return;
    }
    report(texts.log("SYS_IMPORT_SIGN_ERR", m_file));
    fail(result.errorLog);
    m_boxes << texts("SYS_IMPORT_SIGN_ERR", m_file) + "\n" + texts("MSG_REASON", faultsOf(result.errorLog, 8).join("\n"));
}

void Run::validate()
{
    TVexo_common &common = *aVexo_common;
    const QString user = common.GetUsrID();
    common.UpdateMsgVexo(m_sid, m_umr, {{"LOCK_USR", user + ";"}, {"VALIDATING", true}, {"TOTALLOCK", true}, {"DELETED", false}});
    ValidationResult verdict;
    try {
        verdict = importSteps.validate(m_umr);
    } catch (const std::exception &error) {
        verdict = {.failure = QString::fromUtf8(error.what())};
        report(texts.log("SYS_VALIDATE_FAIL", m_umr, verdict.failure), "OPERATION");
    }
    const Row manifest = selectRow("MSG_VEXO", {{"UMR", m_umr}});
    // Whoever changed the manifest meanwhile has cleared VALIDATING: what was found valid is no longer there.
    if (verdict.clean)
        updateData("MSG_VEXO", {{"STATUS", SetGenStatus(gsCompleted, manifest.toInt("STATUS"))}},
            {{"UMR", m_umr}, {"VALIDATING", true}});
    common.UpdateMsgVexo(m_sid, m_umr,
        {{"LOCK_USR", common.RemoveLockUsr(manifest.text("LOCK_USR"), user)}, {"VALIDATING", false}, {"DELETED", false},
            {"TOTALLOCK", false}});
    if (verdict.clean)
        return;
    fail((texts("IMPORT_VALIDATE", m_umr) + " " + verdict.failure).trimmed());
    writeLog(verdict.log());
    fail(texts("REFER_VALIDATE_LOG", ImportPath + m_umr + ".log"));
    report(texts.log("SYS_VALIDATE_ERR", m_umr));
    m_boxes << texts("SYS_VALIDATE_ERR", m_umr) + "\n" + texts("MSG_REASON", m_reason);
}

void Run::writeLog(QString log) const
{
    QSaveFile file(ImportPath + m_umr + ".log");
    QStringEncoder encode(QStringEncoder::Utf16LE, QStringEncoder::Flag::WriteBom);
    log.replace("\n", "\r\n");
    if (!file.open(QIODevice::WriteOnly) || file.write(encode(log)) < 0 || !file.commit())
        report(texts.log("SYS_LOG_ERR", file.fileName(), file.errorString()));
}

void Run::sign()
{
    const Row company = selectRow("CMPY_C", {{"SID", m_sid}});
    if (!Host::instance().data->accessAllowed("VEXO", m_sid, Right::Sign)) {
        report(texts.log("SYS_SIGN_RIGTH", m_umr), "SECURITY");
        m_boxes << texts("MSG_SIGN_RIGTH");
        return;
    }
    if (company.text("SIGNSN").isEmpty() || company.text("SIGNPWD").isEmpty()) {
        report(texts.log("SYS_SERIAL_PWD", m_umr), "SECURITY");
        m_boxes << texts("MSG_SERIAL_PWD");
        return;
    }
    try {
        if (const SignResult result = importSteps.sign({"EMCM01", {m_umr}}); result.outcome != SignResult::Signed)
            fail(result.reason);
    } catch (const std::exception &error) {
        const QString reason = QString::fromUtf8(error.what());
        report(texts.log("SYS_SIGN_ERR", m_umr, reason), "SECURITY");
        fail(texts("SYS_SIGN_ERR", m_umr, reason));
    }
}

bool Run::start(const Progress &progress)
{
    m_remains = failedFilePath(m_file);
    const Lock lock = importLock(m_file);
    if (!lock || running) {
        m_reason = texts("IMPORTED_ELSEWHERE");
        return false;
    }
    running = true;
    const auto done = qScopeGuard([] { running = false; });
    try {
        import(progress);
        if (!m_umr.isEmpty())
            validate();
        if (m_reason.isEmpty() && m_sign)
            sign();
    } catch (const std::exception &error) {
        fail(QString::fromUtf8(error.what()));
    }
    if (m_reason.isEmpty() && m_remains == m_file)
        fail(texts("FILE_STAYS", m_umr));
    if (m_reason.isEmpty())
        deleteData("IMPORT_Q", {{"FLATFILE", m_file}});
    else
        settleFailedImport(m_file, m_remains, m_reason);
    return m_reason.isEmpty();
}

}

bool isImportRunning()
{
    return running;
}

// Windows repaint meanwhile, but what the user does waits.
ValidationResult validateUnattended(const QString &umr)
{
    return validateManifest(umr, [](int) {
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
        return true;
    });
}

// A dialog may hold what the import would change, and a validation must not lose its manifest.
static void whenNoDialogWaits(const std::function<void()> &work)
{
    if (QApplication::activeModalWidget())
        QTimer::singleShot(500, qApp, [work] { whenNoDialogWaits(work); });
    else
        whenValidationEnds(work);
}

void ImportMsg(const QString &file, const QString &userKey, QProgressBar *progress, bool sign, bool *done)
{
    const auto run = [=, bar = QPointer<QProgressBar>(progress)] {
        const auto finished = qScopeGuard([done] {
            if (done)
                *done = true;
        });
        try {
            Run one(file, userKey.isEmpty() ? aVexo_common->GetUsrID() : userKey, sign);
            one.start([bar](int percent) {
                if (bar)
                    bar->setValue(percent);
                QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
            });
            if (frmOpenVexoMsg && !one.umr().isEmpty())
                frmOpenVexoMsg->refresh();
            if (FolderManager *folders = Host::instance().folders)
                folders->refresh();
            if (!isUnattended())
                for (const QString &box : one.boxes())
                    MessageDlgC(box, mtError);
        } catch (const std::exception &error) {
            qWarning("Import of %s: %s", qPrintable(file), error.what());
        }
    };
    QTimer::singleShot(0, qApp, [run] { whenNoDialogWaits(run); });
}

bool runImportQueue(const std::function<void(const QString &)> &print)
{
    if (ImportPath.isEmpty() || !QDir(ImportPath).exists())
        throw Error(texts("NO_FOLDER", ImportPath));
    // A file that is just being copied in belongs to this run.
    const QDir folder(ImportPath);
    const auto isUnfinished = [&] {
        const QFileInfoList files = folder.entryInfoList({"*.xml"}, QDir::Files);
        return std::any_of(files.begin(), files.end(), isBeingWritten);
    };
    while (isUnfinished())
        QThread::msleep(200);
    UpdateImportQ();

    const bool sign = sameText(Host::instance().data->parameter("AUTOMATION", "AUTOSIGN"), "TRUE");
    bool allWell = true;
    for (const Row row :
        selectRows("IMPORT_Q", Where {{"SRVC_ID", "VEXO"}}.in("STATUS", {2, importWaiting}), "PREPARE_DATE, FLATFILE")) {
        Run run(row.text("FLATFILE"), aVexo_common->GetUsrID(), sign);
        const bool well = run.start({});
        allWell &= well;
        print(QFileInfo(row.text("FLATFILE")).fileName() + ": " + (well ? run.umr() : faultsOf(run.reason()).join(" ")));
    }
    return allWell;
}
