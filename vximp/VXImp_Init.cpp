/*
 * Takes a manifest file from disk to the stored manifest and then clears the file away. ImportFile
 * checks the name, has import read, match, lock and store, turns refusals into findings, and at
 * last deletes the file or moves it to the error folder. The fingerprint taken while reading goes
 * along the whole way, so that a file which has replaced the one read is left alone. ImportPath
 * and ErrPath say where files may be cleared away and where refused ones go; the INITPATH command
 * sets both, and an import uses them as last set.
 */
#include "vximp/VXImp_Init.h"

#include "commkit/guard.h"
#include "vexo_comm/messagelock.h"
#include "vximp/manifeststore.h"

#include <QDir>
#include <QFileInfo>
#include <QProgressBar>

#include <cstdio>
#include <optional>

namespace {

const Texts texts("VXImp_Init.lng");
constexpr int longestFault = 500; // in a box

// At least one character must stand before the extension: "A.XML" has the 5 required and "[A.XML]"
// the 7, while ".XML" alone is refused. Case doesn't matter.
bool IsImportFileName(const QString &name)
{
    const QString upper = name.toUpper();
    return (upper.size() >= 7 && upper.startsWith('[') && upper.endsWith(".XML]"))
        || (upper.size() >= 5 && upper.endsWith(".XML"));
}

bool isAnother(const QString &path, const QString &content)
{
    // Empty content means that nothing was read, so there is nothing to compare; an unreadable or
    // vanished file has an empty fingerprint. Neither counts as another file.
    const QString now = content.isEmpty() ? QString() : fingerprint(path);
    return !now.isEmpty() && now != content;
}

// The stored manifest that the file replaces: none for a new one.
Row replacedManifest(const ManifestFile &file)
{
    // The user's choice goes before what the file says. Without one, chosen is an empty row, which
    // import takes as a new manifest.
    if (file.chosen.exists() || file.submissionType != "A")
        return file.chosen;
    const Rows found = file.matches();
    if (found.isEmpty())
        throw ImportRefusal {"CM_NOT_FOUND", worded(texts, "CM_NOT_FOUND", {file.path})};
    if (found.size() > 1)
        throw ImportRefusal {"MULTIPLE_CM",
            worded(texts, "MULTIPLE_CM", {file.path}) + Wording(QStringLiteral("\r\n")) + ShowMatchInfo(file.keys(), found)};
    lockForAmendment(found.first(), file.path, file.written);
    return found.first();
}

// Reading has to come first: it fills the submission type and the keys that replacedManifest goes
// by, and a finding ends the import before storeManifest runs.
void import(ManifestFile &file, const QString &user, Findings &findings, const ImportProgress &progress, ImportResult &result)
{
    static const Texts reading("VXImp_Import_vx.lng");
    // Reading and storing get half of the bar each: 80 percent of storing shows as 50 + 80 / 2 =
    // 90.
    const auto part = [&](int from) {
        return progress ? ImportProgress([=](int percent) { progress(from + percent / 2); }) : ImportProgress();
    };
    readManifestFile(file, findings, part(0));
    if (!findings.isEmpty())
        throw ImportRefusal {"FILE_ERR", worded(reading, "FILE_ERR", {file.path})};

    const Row replaced = replacedManifest(file);
    // Declared out here so that the lock lasts until the function ends, past storing.
    std::optional<MessageLock> lock;
    if (replaced.exists() && !file.chosen.exists()) // else it is the user's
        lock.emplace(MessageKey {"EMCM01", {replaced.text("UMR")}});
    // Set before storing, so that the caller learns the sender even when storing is refused.
    result.sid = file.keys().sid;
    try {
        result.umr = storeManifest(file, replaced, user, part(50));
        result.success = true; // whatever happens to the log
    } catch (const ImportRefusal &refusal) {
        // Keeps the key and words the reason anew together with the file's path, in both
        // languages.
        throw ImportRefusal {refusal.key(), worded(reading, "UPDATE_ERR", {file.path, {refusal.text(), refusal.log()}})};
    }
    const char *key = replaced.exists() ? "SYS_IMPORT_AMEND" : "SYS_IMPORT_FRESH";
    Host::instance().data->log(texts.log(key, file.name, result.umr), "VEXO", "IMPORT", true);
}

}

QStringList faultsOf(const QString &errorLog, int most)
{
    // Findings::note puts "\n\r" before each fault, so the first piece is the heading with its row
    // of "=".
    QStringList faults = errorLog.split("\n\r");
    if (faults.first().endsWith("===="))
        faults.removeFirst();
    if (!most)
        return faults;
    for (QString &fault : faults)
        if (fault.size() > longestFault)
            fault = fault.left(longestFault) + "...";
    // With 12 faults and most = 10 the list gets 11 entries: ten faults and a line that counts the
    // other 2.
    if (const int more = int(faults.size()) - most; more > 0)
        faults = faults.mid(0, most) << texts("MORE_FAULTS", more);
    return faults;
}

QString failedFilePath(const QString &path)
{
    // ErrPath ends with a slash, see folder(). The day is taken at each call, so a path asked for
    // after midnight isn't where yesterday's file went.
    return ErrPath.isEmpty() ? QString() : ErrPath + QDate::currentDate().toString("yyyyMMdd") + "/" + QFileInfo(path).fileName();
}

bool moveToErrorFolder(const QString &path)
{
    const QString target = failedFilePath(path);
    if (target.isEmpty() || !makeFolder(QFileInfo(target).path()))
        return false;
    if (QFileInfo(target) == QFileInfo(path))
        return true;
    // Colleagues read there: nothing that a link of theirs leads to may get there, nor to where one leads.
    if (QFileInfo(path).isSymLink() || QFileInfo(QFileInfo(target).path()).isSymLink())
        return false;
    if (std::rename(QFile::encodeName(path).constData(), QFile::encodeName(target).constData()) == 0)
        return true;
    // errno is still that of the rename; another call in between could change it.
    if (errno != EXDEV) // on another drive
        return false;
    const QDateTime written = QFileInfo(path).lastModified();
    QByteArray content;
    // The source goes last, once its copy is saved. If a step fails the copy is removed instead,
    // so that the file doesn't lie in both folders.
    if (!readFile(path, content).isEmpty() || !saveFile(target, content, QFile::permissions(path)).isEmpty()
        || !QFile::remove(path)) {
        QFile::remove(target);
        return false;
    }
    if (QFile moved(target); moved.open(QIODevice::ReadOnly)) // put in again, it is no newer than it was
        moved.setFileTime(written, QFileDevice::FileModificationTime);
    return true;
}

// True also when there is nothing to remove: the file lies outside the import folder, is gone, or
// has been replaced. These tests must stand before QFile::remove, which runs when none of them
// holds.
bool removeImported(const QString &path, const QString &content)
{
    return !liesInImportFolder(path) || !QFile::exists(path) || isAnother(path, content) || QFile::remove(path);
}

ImportResult ImportFile(
    const QString &path, const QString &user, const QString &umr, const QString &sid, const ImportProgress &progress)
{
    Findings findings;
    ManifestFile file(path);
    ImportResult result;
    try {
        if (!IsImportFileName(file.name))
            throw texts.error("NO_XML", path);
        // Reference and sender count together; with either one blank, the file's own submission
        // type and keys decide.
        if (!strip(umr).isEmpty() && !strip(sid).isEmpty()) {
            result.umr = strip(umr);
            file.chosen = selectRow("M_CM", {{"UMR", result.umr}});
            if (!file.chosen.exists())
                throw ImportRefusal {"CM_NOT_FOUND", worded(texts, "CM_NOT_FOUND", {path})};
        }
        import(file, user, findings, progress, result);
    } catch (const ImportRefusal &refusal) {
        findings.add(refusal.key(), {refusal.text(), refusal.log()});
    } catch (const Outage &) {
        // Leaves before the clean-up below, so the file keeps its place for another try.
        throw;
    } catch (const std::exception &error) {
        // A note adds no key: such an error shows in errorLog but not in the result's findings.
        findings.note(textOf(error));
    }
    // Whoever reads the log must know of a file that can't leave the folder.
    result.newerFile = isAnother(path, file.content);
    // Success stands even if the file can't be deleted; the log then says so. The order matters: a
    // newer file, or one outside the import folder, must drop out before anything is moved.
    if (!result.newerFile && liesInImportFolder(path) && QFile::exists(path)
        && !(result.success ? QFile::remove(path) : moveToErrorFolder(path)))
        findings.note(texts(result.success ? "FILE_STAYS" : "REFUSED_STAYS", path));
    // Taken after the clean-up, which may have added its note.
    result.errorLog = findings.errorLog();
    result.findings = findings.keys();
    return result;
}

namespace {

QString folder(const QVariant &argument)
{
    // The slash lets failedFilePath append to the path. Empty stays empty, because that means no
    // folder; a slash alone would be the root.
    const QString path = argument.toString();
    return path.isEmpty() || path.endsWith('/') ? path : path + "/";
}

// Reference and sender go in and come out through the same pointers. A missing argument gives a
// null pointer and is passed over. When ImportFile throws Outage, none of the results is written
// back.
void importFile(const QVariantList &arguments)
{
    auto *umr = arguments.value(3).value<QString *>(), *sid = arguments.value(4).value<QString *>();
    auto *success = arguments.value(5).value<bool *>();
    auto *bar = arguments.value(6).value<QProgressBar *>();
    auto *errorLog = arguments.value(7).value<QString *>();
    const ImportResult result = ImportFile(arguments.value(1).toString(), arguments.value(2).toString(), umr ? *umr : "",
        sid ? *sid : "", bar ? ImportProgress([bar](int percent) { bar->setValue(percent); }) : ImportProgress());
    if (umr)
        *umr = result.umr;
    if (sid)
        *sid = result.sid;
    if (success)
        *success = result.success;
    if (errorLog)
        *errorLog = result.errorLog;
}

const Service service("IMPORT", [](const QVariantList &arguments) {
    const QString command = arguments.value(0).toString();
    if (command == "INITPATH") {
        ImportPath = folder(arguments.value(2));
        ErrPath = folder(arguments.value(3));
    } else if (command == "IMPORTFILE") {
        importFile(arguments);
    }
});

}
