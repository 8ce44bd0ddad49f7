#include "vexo/transfer/importqueue.h"

#include "commkit/CustDialogs.h"
#include "platform/data/routines.h"
#include "vexo/transfer/vexo_import.h"
#include "vexo_comm/vexo_common.h"
#include "vximp/VXImp_Init.h"

#include <QCryptographicHash>
#include <QDir>
#include <QElapsedTimer>

#include <csignal>
#include <fcntl.h>
#include <unistd.h>

namespace {

const Texts texts("vexo_import.lng");

constexpr int longestPath = 255, longestRemark = 64000;

// Rows of files that this workstation can see.
QList<Row> ownRows(const Where &where)
{
    QList<Row> own;
    for (const Row row : selectRows("IMPORT_Q", Where(where).is("SRVC_ID", "VEXO"), "PREPARE_DATE, FLATFILE"))
        if (liesInImportFolder(row.text("FLATFILE")))
            own << row;
    return own;
}

// A file whose import was cut short by a crash waits again: for its import or, once it was stored, for what follows.
// Deleted files leave no entry.
void recoverQueue()
{
    for (const Row &running : ownRows(Where {{"STATUS", importRunning}})) {
        const QString file = running.text("FLATFILE"), failed = failedFilePath(file);
        const Lock lock = importLock(file);
        const Row row = lock ? selectRow("IMPORT_Q", {{"FLATFILE", file}, {"STATUS", importRunning}}) : Row();
        if (!row.exists())
            continue; // another process is at it, or has just finished
        aVexo_common->ReleaseAbandonedLocks(); // it may have died with the manifest
        if (QFile::exists(file) || !row.text("UMR").isEmpty())
            updateData("IMPORT_Q", {{"STATUS", importWaiting}}, {{"FLATFILE", file}, {"STATUS", importRunning}});
        else
            settleFailedImport(file, QFile::exists(failed) ? failed : QFileInfo(file).fileName(), texts("INTERRUPTED"));
    }
    for (const Row &row : ownRows(Where {{"UMR", ""}}.in("STATUS", {importReady, importWaiting})))
        if (!QFile::exists(row.text("FLATFILE")))
            deleteData("IMPORT_Q", {{"FLATFILE", row.text("FLATFILE")}});
}

void record(const QString &path)
{
    try {
        insertData("IMPORT_Q",
            {{"FLATFILE", path}, {"PREPARE_DATE", CurrentDT()}, {"SRVC_ID", "VEXO"}, {"MSG_ID", "EMCM01"},
                {"STATUS", importWaiting}, {"UID", aVexo_common->GetUsrID()}});
    } catch (const Error &) {
        if (countRows("IMPORT_Q", {{"FLATFILE", path}}) == 0)
            throw; // else another workstation was first
    }
}

// The queue has no room for such a name.
void refuseName(const QString &path)
{
    static QSet<QString> told; // one that can't be moved away is found again and again
    if (told.contains(path))
        return;
    const QString what = "Error in reading Flat File " + path,
                  reason =
                      QStringLiteral("Filename too long. The length should be less than %1").arg(longestPath - ImportPath.size());
    Host::instance().data->log(what + " Reason: " + reason, "VEXO", "IMPORT", false);
    if (!moveToErrorFolder(path))
        told << path;
    if (!isUnattended())
        showImportFailure(what + "\n\rReason: " + reason);
}

// Linux tells it of one's own files on local disks.
bool isOpenForWriting(const QString &path)
{
    const int descriptor = open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0)
        return false;
    fcntl(descriptor, F_SETSIG, SIGURG); // whoever opens the file at this moment must not end the program
    const bool isOpen = fcntl(descriptor, F_SETLEASE, F_RDLCK) < 0 && errno == EAGAIN;
    close(descriptor); // and with it the lease
    return isOpen;
}

}

bool isUnattended()
{
    return IsGateway && aVexo_common->AutoImport();
}

Lock importLock(const QString &file)
{
    // Each workstation may have its own way to the folder.
    const QByteArray name =
        QCryptographicHash::hash(QFileInfo(file).fileName().toLower().toUtf8(), QCryptographicHash::Sha1).toHex();
    return Lock::take("IMPORT_" + QString::fromLatin1(name.left(16)), 1);
}

bool isBeingWritten(const QFileInfo &file)
{
    if (isOpenForWriting(file.filePath()))
        return true;
    QFile content(file.filePath());
    if (content.open(QIODevice::ReadOnly)) {
        content.seek(qMax<qint64>(0, content.size() - 200));
        if (content.readAll().replace('\0', "").toLower().contains("</manifest>"))
            return false;
    }
    // The time is taken here, since the clock of a file server may be wrong.
    static QHash<QString, std::pair<QString, QElapsedTimer>> watched;
    auto &[before, since] = watched[file.filePath()];
    const QString now = QString::number(file.size()) + " " + file.lastModified().toString(Qt::ISODateWithMs);
    if (before != now) {
        before = now;
        since.start();
    }
    return since.elapsed() < importSteps.patience.count();
}

void UpdateImportQ()
{
    if (ImportPath.isEmpty() || !QDir(ImportPath).exists())
        return;
    recoverQueue();
    const QFileInfoList found =
        QDir(ImportPath).entryInfoList({"*.xml"}, QDir::Files | QDir::Hidden | QDir::NoSymLinks, QDir::Name);
    const RowIndex known(selectRows("IMPORT_Q", {}, {}, "FLATFILE"), {"FLATFILE"});
    for (const QFileInfo &file : found) {
        const QString path = ImportPath + file.fileName();
        if (path.size() > longestPath)
            refuseName(path);
        else if (known.find({path}).isEmpty() && QFile(path).open(QIODevice::ReadOnly) && !isBeingWritten(file))
            record(path);
    }
}

void settleFailedImport(const QString &file, const QString &remains, const QString &reason)
{
    const QString name = remains.isEmpty() ? file : remains; // without an error folder it stays where it is
    const Fields fields {{"FLATFILE", name}, {"STATUS", importFailed}, {"SRVC_ID", "VEXO"}, {"MSG_ID", "EMCM01"},
        {"COMPU_NAME", CompuName}, {"REMARKS", reason.left(longestRemark)}};
    Transaction transaction;
    if (!sameText(name, file))
        deleteData("IMPORT_Q", {{"FLATFILE", name}}); // an older failure of the same name
    if (updateData("IMPORT_Q", fields, {{"FLATFILE", file}}) == 0)
        insertData("IMPORT_Q", fields);
    transaction.commit();
}

void DeleteImportMsg(const QString &file)
{
    try {
        const Row row = selectRow("IMPORT_Q", {{"FLATFILE", file}});
        const int status = row.toInt("STATUS");
        const bool exists = QFile::exists(file);
        if (!row.exists())
            return;
        if (status == importFailed || (status == importRunning && !exists)) {
            deleteData("IMPORT_Q", {{"FLATFILE", file}});
        } else if (status == importRunning) {
            MessageDlgC(texts("MSG_PROCESSING", file), mtInformation);
        } else if ((status == importReady || status == importWaiting) && exists) {
            if (!liesInImportFolder(file) || !QFile::remove(file))
                throw texts.error("CANT_DELETE");
            Host::instance().data->log(texts.log("SYS_DEL_FILE", file), "VEXO", "IMPORT", true);
        }
    } catch (const Error &error) {
        if (!isUnattended())
            MessageDlgC(texts("MSG_DEL_ERR", file) + "\n" + texts("MSG_REASON", error.text()), mtError);
    }
}
