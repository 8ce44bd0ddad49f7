/*
 * Reads an upgrade's description, checks its files and passes them on to the other workstations.
 * ownCopy() copies the folder into this user's cache and checks that copy against the signed list;
 * shareUpgrade() then takes its files from the same cache folder, so an ownCopy() has to come
 * before it. isShared() runs the same check on a shared folder, but turns a failure into false
 * where the other functions throw Error.
 */
#include "profile/DiskUpg.h"
#include "commkit/common.h"
#include "commkit/secrets.h"
#include "platform/data/error.h"

#include <QCryptographicHash>
#include <QDir>
#include <QRegularExpression>
#include <QStandardPaths>

namespace {

const Texts texts("DiskUpg.lng");
constexpr char program[] = "SETUP.EXE";

QByteArray contentOf(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        throw texts.error("MSG_NO_FILE", path);
    return file.readAll();
}

QByteArray publicKey()
{
    const QString path = ProgramPath + "upgrades.pem";
    if (!QFile::exists(path))
        throw texts.error("MSG_NO_KEY", path);
    return contentOf(path);
}

QString ownFolder()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + "/ovra-upgrade";
}

void copyFiles(const QDir &from, const QDir &to)
{
    for (const QString &name : from.entryList(QDir::Files | QDir::Hidden)) {
        QFile original(from.filePath(name));
        if (!original.copy(to.filePath(name)))
            throw texts.error("MSG_CANT_CP", name, original.errorString());
        shareWithGroup(to.filePath(name)); // as far as the folder is shared
    }
}

// Every file but the signature itself is in the signed list, and is what the list says.
void checkFiles(const QDir &folder)
{
    const QByteArray list = contentOf(folder.filePath("UP.SUM"));
    if (!isSignedBy(publicKey(), list, contentOf(folder.filePath("UP.SIG"))))
        throw texts.error("MSG_SIGNATURE");
    QHash<QString, QByteArray> sums;
    // Each line is cut at its first space: the sum stands before it, and the name begins two
    // characters on, because sha256sum puts a space or an asterisk in between. Lines without a
    // space, such as the empty last one, are skipped.
    for (const QByteArray &line : list.split('\n'))
        if (const qsizetype space = line.indexOf(' '); space > 0)
            sums[QString::fromUtf8(line.mid(space + 2))] = line.left(space).toLower();
    for (const QString &name : folder.entryList(QDir::Files | QDir::Hidden | QDir::System)) {
        if (name == "UP.SUM" || name == "UP.SIG")
            continue;
        // A file that the list lacks gets an empty sum, which equals no hash, so an added file
        // fails like a changed one.
        if (sums.value(name) != QCryptographicHash::hash(contentOf(folder.filePath(name)), QCryptographicHash::Sha256).toHex())
            throw texts.error("MSG_CHANGED", name);
    }
}

}

UpgradeFile readUpgrade(const QString &folder)
{
    const QStringList lines = QString::fromUtf8(contentOf(folder + "/UP.TXT")).remove('\r').split('\n');
    const auto date = [&](int line) { return QDate::fromString(lines.value(line).trimmed(), "yyyyMMdd"); };
    UpgradeFile upgrade {lines.value(0), lines.value(1), {}, date(2), date(3), lines.value(4).trimmed() == "T"};
    if (!upgrade.effective.isValid())
        throw texts.error("MSG_INVALID_EFF_DT");
    if (!upgrade.made.isValid())
        throw texts.error("MSG_INVALID_F_DT");
    const qsizetype end = lines.indexOf("[end]", 5);
    upgrade.description = lines.mid(5, end < 0 ? -1 : end - 5).join('\n').trimmed();
    return upgrade;
}

QString ownCopy(const QString &folder)
{
    QDir own(ownFolder());
    // mkdir() fails on a folder that is still there, so the old copy has to go first.
    own.removeRecursively();
    QDir().mkpath(QFileInfo(own.path()).path());
    if (!QDir().mkdir(own.path(), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner))
        throw texts.error("MSG_CANT_FD", own.path());
    copyFiles(folder, own);
    // The copy is checked, not its source, so a medium that changes meanwhile makes no difference
    // to what is run.
    checkFiles(own);
    const QString path = own.filePath(program);
    if (!QFileInfo(path).isFile())
        throw texts.error("MSG_NO_FILE", path);
    QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner); // media lose it
    return path;
}

bool isShared(const QString &name, const QString &folder)
{
    try {
        const QDir shared(sharedUpgrade(name));
        checkFiles(shared);
        // Comparing the two lists is enough here, since checkFiles() has just held the shared
        // files against theirs.
        return shared.exists(program) && contentOf(shared.filePath("UP.SUM")) == contentOf(folder + "/UP.SUM");
    } catch (const Error &) {
        return false;
    }
}

QString shareUpgrade(const QString &id)
{
    const QString wanted = sharedUpgrade(id), folder = CreateUpgradePath(id);
    if (folder.isEmpty())
        throw texts.error("MSG_CANT_FD", wanted);
    try {
        copyFiles(ownFolder(), folder);
    } catch (const Error &) {
        QDir(folder).removeRecursively();
        throw;
    }
    return QDir(ServerBasePath + "UPGRADE").relativeFilePath(folder) + "/" + program;
}

QString sharedUpgrade(const QString &name)
{
    // A name cannot begin with a dot, which keeps the path below UPGRADE: "2.0/1" matches, "../x"
    // does not.
    static const QRegularExpression plain("\\A[A-Za-z0-9_-][A-Za-z0-9_.-]*(/\\d+)?\\z");
    if (!plain.match(name).hasMatch())
        throw texts.error("MSG_INVALID_ID", name);
    return ServerBasePath + "UPGRADE/" + name;
}
