#include "vexo/transfer/importqueue.h"

#include "commkit/CustDialogs.h"
#include "platform/data/routines.h"
#include "vexo/message/msgstate.h"
#include "vexo/transfer/vexo_import.h"
#include "vexo_comm/vexo_common.h"
#include "vximp/VXImp_Init.h"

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
    for (const Row row : selectRows("IMPORT_Q", Where(where).is("SRVC_ID", "VEXO"), importOrder))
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
        const Lock lock = importLock();
        const Row row = lock ? selectRow("IMPORT_Q", {{"FLATFILE", file}, {"STATUS", importRunning}}) : Row();
        if (!row.exists())
            continue; // another process is at it, or has just finished
        aVexo_common->ReleaseAbandonedLocks(); // it may have died with the manifest
        if (QFile::exists(file) || !row.text("UMR").isEmpty())
            updateData("IMPORT_Q", {{"STATUS", importWaiting}}, {{"FLATFILE", file}, {"STATUS", importRunning}});
        else
            settleImport(file, QFile::exists(failed) ? failed : QFileInfo(file).fileName(), texts("INTERRUPTED"));
    }
    for (const Row &row : ownRows(Where {{"UMR", ""}}.in("STATUS", {importReady, importWaiting})))
        if (!QFile::exists(row.text("FLATFILE")))
            deleteData("IMPORT_Q", {{"FLATFILE", row.text("FLATFILE")}});
}

// A file that waits then has another place among the others; one that has failed may be corrected.
bool isWrittenAnew(const Row &entry, const QFileInfo &file)
{
    const QString path = entry.text("FLATFILE");
    const int status = entry.toInt("STATUS");
    if (status == importRunning || entry.text("WRITTEN") == timeOf(file) || QFileInfo(path).fileName() != file.fileName())
        return false; // the last is Q.xml beside q.xml, which waits until that one's row is gone
    // What is stored already goes on from there, and isn't stored twice because its file could not be removed.
    return entry.text("UMR").isEmpty() || (status == importFailed && fingerprint(path) != entry.text("CONTENT"));
}

void record(const QString &path, const QString &written, const QDateTime &found, const Row &before)
{
    try {
        if (before.exists()) // as it was read: another workstation may have got on with it
            deleteData(
                "IMPORT_Q", {{"FLATFILE", path}, {"STATUS", before.value("STATUS")}, {"WRITTEN", before.value("WRITTEN")}});
        insertData("IMPORT_Q",
            {{"FLATFILE", path}, {"PREPARE_DATE", found}, {"WRITTEN", written}, {"SRVC_ID", "VEXO"}, {"MSG_ID", "EMCM01"},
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

Lock importLock()
{
    return Lock::take("_IMPORT", 1); // no user has such a name, under which his login would be locked
}

QString timeOf(const QFileInfo &file)
{
    return inUtc(file.lastModified());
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

bool UpdateImportQ()
{
    if (ImportPath.isEmpty() || !QDir(ImportPath).exists())
        return true;
    recoverQueue();
    const QFileInfoList found =
        QDir(ImportPath).entryInfoList({"*.xml"}, QDir::Files | QDir::Hidden | QDir::NoSymLinks, QDir::Name);
    const RowIndex known(selectRows("IMPORT_Q", {}, {}, "FLATFILE, STATUS, WRITTEN, UMR, CONTENT"), {"FLATFILE"});
    const QDateTime now = CurrentDT();
    bool all = true;
    for (const QFileInfo &file : found) {
        const QString path = ImportPath + file.fileName();
        const Row entry = known.first({path});
        if (path.size() > longestPath)
            refuseName(path);
        else if ((entry.exists() && !isWrittenAnew(entry, file)) || !QFile(path).open(QIODevice::ReadOnly))
            continue;
        else if (isBeingWritten(file))
            all = false;
        else
            record(path, timeOf(file), now, entry);
    }
    return all;
}

void settleImport(const QString &file, const QString &remains, const QString &reason, ImportStatus status, const QString &asOf)
{
    const QString name = remains.isEmpty() ? file : remains; // without an error folder it stays where it is
    Fields fields {{"FLATFILE", name}, {"STATUS", status}, {"SRVC_ID", "VEXO"}, {"MSG_ID", "EMCM01"}, {"COMPU_NAME", CompuName},
        {"REMARKS", reason.left(longestRemark)}};
    if (status == importUnsigned)
        fields << qMakePair(QStringLiteral("WRITTEN"), QVariant(asOf));
    Transaction transaction;
    if (!sameText(name, file))
        deleteData("IMPORT_Q", {{"FLATFILE", name}}); // an older failure of the same name
    if (updateData("IMPORT_Q", fields, {{"FLATFILE", file}}) == 0)
        insertData("IMPORT_Q", fields);
    transaction.commit();
}

QVariantList leftToSign()
{
    const MessageType &type = messageType("EMCM01");
    const Rows entries =
        selectRows("IMPORT_Q", Where {{"SRVC_ID", "VEXO"}, {"STATUS", importUnsigned}}.isNot("WRITTEN", ""), importOrder);
    QList<MessageKey> messages;
    for (const Row entry : entries)
        messages << MessageKey {type.code, {entry.value("UMR")}};
    const QList<Row> headers = headersNow(messages);
    QVariantList files;
    for (int i = 0; i < entries.size(); ++i) {
        const MessageState state = MessageState::of(type, headers[i]);
        const bool isAsItCame = state.header.text("MODIFIEDDT") == entries[i].text("WRITTEN");
        if (isAsItCame && !state.isSigned() && !refusal(Act::Sign, type, state))
            files << entries[i].value("FLATFILE");
    }
    return files;
}

void DeleteImportMsg(const QString &file)
{
    try {
        const Row row = selectRow("IMPORT_Q", {{"FLATFILE", file}});
        const int status = row.toInt("STATUS");
        const bool exists = QFile::exists(file);
        if (!row.exists())
            return;
        if (status == importFailed || status == importUnsigned || (status == importRunning && !exists)) {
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
