#include "profile/DiskUpg.h"
#include "commkit/common.h"
#include "commkit/secrets.h"
#include "commkit/sectionlist.h"
#include "platform/data/error.h"

#include <QCryptographicHash>
#include <QDir>
#include <QRegularExpression>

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

QString upgrades()
{
    return ServerBasePath + "UPGRADE/";
}

QString publicKey()
{
    const TSectionList sections = TSectionList::ofFile(ServerPath + "dbsvr.ini");
    return QDir(ServerPath).filePath(sections.ReadString("SECURITY", "Upgrade key", "upgrades.pem"));
}

// Every file but the signature itself is in the signed list, and is what the list says.
void checkFiles(const QDir &folder)
{
    const QByteArray list = contentOf(folder.filePath("UP.SUM"));
    if (!isSignedBy(contentOf(publicKey()), list, contentOf(folder.filePath("UP.SIG"))))
        throw texts.error("MSG_SIGNATURE");
    QHash<QString, QByteArray> sums;
    for (const QByteArray &line : list.split('\n'))
        if (const qsizetype space = line.indexOf(' '); space > 0)
            sums[QString::fromUtf8(line.mid(space + 2))] = line.left(space).toLower();
    for (const QString &name : folder.entryList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot)) {
        if (name == "UP.SUM" || name == "UP.SIG")
            continue;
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

QString copyUpgrade(const QString &folder, const QString &id)
{
    static const QRegularExpression plain("\\A[A-Za-z0-9_-][A-Za-z0-9_.-]*\\z"); // it becomes a folder's name
    if (!plain.match(id).hasMatch())
        throw texts.error("MSG_INVALID_ID", id);
    QString name = id;
    for (int i = 1; QFileInfo::exists(upgrades() + name); ++i)
        name = QStringLiteral("%1-%2").arg(id).arg(i);
    if (!makeFolder(upgrades() + name))
        throw texts.error("MSG_CANT_FD", upgrades() + name);
    const QDir from(folder), to(upgrades() + name);
    try {
        for (const QString &file : from.entryList(QDir::Files | QDir::Hidden | QDir::System)) {
            QFile original(from.filePath(file));
            if (!original.copy(to.filePath(file)))
                throw texts.error("MSG_CANT_CP", file, original.errorString());
        }
        const QString path = name + "/" + program;
        checkedProgram(path);
        return path;
    } catch (const Error &) {
        QDir(to).removeRecursively();
        throw;
    }
}

QString checkedProgram(const QString &path)
{
    const QString whole = QDir::cleanPath(upgrades() + path);
    if (!whole.startsWith(QDir::cleanPath(upgrades()) + "/"))
        throw texts.error("MSG_OUTSIDE", path);
    checkFiles(QFileInfo(whole).dir());
    if (!QFileInfo(whole).isFile())
        throw texts.error("MSG_NO_FILE", whole);
    QFile::setPermissions(whole, QFile::permissions(whole) | QFile::ExeOwner | QFile::ExeUser | QFile::ExeGroup); // media lose it
    return whole;
}
