#include "host/datafolder.h"
#include "commkit/common.h"
#include "commkit/locks.h"
#include "commkit/secrets.h"
#include "commkit/sectionlist.h"
#include "host/datamanager.h"
#include "host/seed.h"
#include "platform/data/routines.h"
#include "platform/data/schema.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QSysInfo>

#include <sys/stat.h>

namespace {

const Texts texts("ovra.lng");

TSectionList readSettings(const QString &file)
{
    QFile settings(file);
    if (!settings.exists())
        return TSectionList();
    if (!settings.open(QIODevice::ReadOnly)) // without it he would work in a database of his own
        throw Error(QStringLiteral("%1 can't be read. Ask to be made a member of the file's group.").arg(file));
    return TSectionList(QString::fromUtf8(settings.readAll()));
}

// A value that setup has encrypted, or one that was typed in.
QString clearText(const QString &value)
{
    try {
        return value.isEmpty() ? QString() : Decrypt(value);
    } catch (const Error &) {
        return value;
    }
}

// Changes with every table, column and seed row that a new version of the program brings.
QString dataVersion()
{
    QCryptographicHash hash(QCryptographicHash::Sha256);
    for (const QString &path : QStringList(":/data/tables.txt") + seedFiles())
        if (QFile file(path); file.open(QIODevice::ReadOnly))
            hash.addData(&file);
    return QString::fromLatin1(hash.result().toHex().left(16));
}

// What is new in a folder belongs to those who share the folder: its group may write where it may write there.
void shareLike(const QString &folder, const QString &path)
{
    struct stat around, own;
    const QByteArray name = QFile::encodeName(path);
    if (stat(QFile::encodeName(folder).constData(), &around) == 0 && stat(name.constData(), &own) == 0)
        chmod(name.constData(), S_ISDIR(own.st_mode) ? around.st_mode & 07777 : around.st_mode & 0666);
}

void openDatabase(const QDir &folder, const QString &settings)
{
    const QString file = folder.filePath("ovra.db");
    const auto server = serverSettings(settings);
    try {
        if (server)
            return Connection::instance().openServer(*server);
        if (QFile empty(file); empty.open(QIODevice::WriteOnly | QIODevice::NewOnly))
            shareLike(folder.path(), file);
        Connection::instance().openFile(file);
    } catch (const Error &error) {
        throw Error(
            (server ? QStringLiteral("The database %1 on %2 can't be opened. Check section DB of %3.\n%4")
                          .arg(server->database, server->host, settings)
                    : QStringLiteral("The database %1 can't be opened. If it is damaged, put back a copy of it.\n%2").arg(file))
                .arg(error.text()));
    }
}

}

QString usualDataFolder()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/ovra";
}

void openDataFolder(const QString &path)
{
    const QDir folder(QDir(path).absolutePath());
    if (!folder.exists() && folder.mkpath(".")) // password hashes and cargo are nobody else's business
        QFile::setPermissions(
            folder.path(), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner | QFile::ReadGroup | QFile::ExeGroup);
    if (const QFileInfo place(folder.path()); !place.isDir() || !place.isWritable())
        throw Error(QStringLiteral("The data folder %1 can't be written to. Ask for write access to it and all in it.")
                        .arg(folder.path()));
    for (const char *part : {"Lang", "Temp", "Work", "Import", "Import/Failed", "Export"})
        if (!folder.exists(part) && folder.mkdir(part))
            shareLike(folder.path(), folder.filePath(part));
    ServerPath = ServerBasePath = LocalPath = folder.path() + "/";
    WorkPath = folder.filePath("Work/");
    CompuName = QSysInfo::machineHostName();

    const QString settings = folder.filePath("dbsvr.ini");
    const QString key = folder.filePath(readSettings(settings).ReadString("SECURITY", "Key file", "ovra.key"));
    if (!QFile::exists(key)) {
        const Lock alone = Lock::take("_SETUP"); // of two workstations only one may bring its key
        createKeyFile(key);
    }
    setKeyFile(key);

    openDatabase(folder, settings);
}

std::optional<Connection::Server> serverSettings(const QString &file)
{
    const TSectionList settings = readSettings(file);
    if (!settings.hasSection("DB"))
        return {};
    const auto value = [&](const char *ident, const char *fallback) {
        const QString text = clearText(settings.ReadString("DB", ident, {}).trimmed());
        return text.isEmpty() ? QString(fallback) : text;
    };
    bool isNumber = false;
    const int port = value("Port", "5432").toInt(&isNumber);
    if (!isNumber || port < 1 || port > 65535)
        throw Error(QStringLiteral("%1: the port must be a number from 1 to 65535.").arg(file));
    return Connection::Server {
        value("IP address", "127.0.0.1"), port, value("User", ""), value("Password", ""), value("Database", "ovra")};
}

void protectServerSettings(const QString &file)
{
    TSectionList settings = readSettings(file);
    const QString password = settings.ReadString("DB", "Password", {}).trimmed();
    if (password.isEmpty() || clearText(password) != password)
        return;
    settings.WriteString("DB", "Password", Encrypt(password));
    if (!saveFile(file, settings.text().toUtf8(), QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup).isEmpty())
        throw Error(QStringLiteral("%1 can't be written, so its password stays readable.").arg(file));
}

int setUpDatabase()
{
    Transaction t; // another workstation that starts meanwhile waits for its end
    const int added = createSchema(Connection::instance()) + insertSeed(seedFiles());
    HostData().setParameter("SYSTEM", "DATA_VERSION", dataVersion());
    t.commit();
    return added;
}

bool isUpToDate()
{
    try {
        return HostData().parameter("SYSTEM", "DATA_VERSION") == dataVersion();
    } catch (const Error &) {
        return false; // no tables yet
    }
}

bool hasUsers()
{
    return countRows("USR") > 0;
}

void createUser(const QString &id, const QString &password)
{
    static const QRegularExpression valid("^[A-Z0-9]+$");
    const QString uid = id.trimmed().toUpper();
    if (!valid.match(uid).hasMatch())
        throw Error(texts("MSG_USER_ID"));
    if (password.trimmed().isEmpty())
        throw Error(texts("MSG_EMPTY_PASSWORD"));
    try {
        Transaction t;
        insertData("USR", {{"UID", uid}, {"PWD", hashPassword(password)}, {"GEN_ACC_RIGHTS", "1111"}});
        t.commit();
    } catch (const Error &) {
        if (selectRow("USR", {{"UID", uid}}).exists())
            throw Error(texts("MSG_USER_EXISTS", uid));
        throw;
    }
}
