#include "host/datafolder.h"
#include "commkit/common.h"
#include "commkit/locks.h"
#include "commkit/secrets.h"
#include "commkit/sectionlist.h"
#include "host/datamanager.h"
#include "host/seed.h"
#include "host/upgrade/steps.h"
#include "platform/data/routines.h"
#include "platform/data/schema.h"
#include "platform/data/formerdatabase.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QSysInfo>

namespace {

const Texts texts("ovra.lng");

TSectionList readSettings(const QString &file)
{
    // Without it he would work in a database of his own.
    if (QFile settings(file); settings.exists() && !settings.open(QIODevice::ReadOnly))
        throw Error(QStringLiteral("%1 can't be read. Ask to be made a member of the file's group.").arg(file));
    return TSectionList::ofFile(file);
}

constexpr QLatin1String encrypted("encrypted:");

// A value that was encrypted, or one that was typed in.
QString clearText(const QString &value)
{
    if (value.startsWith(encrypted))
        return Decrypt(value.mid(encrypted.size()));
    try { // without that mark until version 1.0
        return value.isEmpty() ? QString() : Decrypt(value);
    } catch (const Error &) {
        return value;
    }
}

// Changes with every table, column, seed row and upgrade step that a new version of the program brings.
QString dataVersion()
{
    QCryptographicHash hash(QCryptographicHash::Sha256);
    hash.addData(QByteArray::number(upgradeSteps()));
    for (const QString &path : QStringList(":/data/tables.txt") + seedFiles())
        if (QFile file(path); file.open(QIODevice::ReadOnly))
            hash.addData(&file);
    return QString::fromLatin1(hash.result().toHex().left(16));
}

void openDatabase(const QString &file, const QString &settings)
{
    const auto server = serverSettings(settings);
    try {
        if (server)
            return Connection::instance().openServer(*server);
        const Lock alone = Lock::take("_SETUP"); // a database can't be begun twice at once
        if (QFile empty(file); empty.open(QIODevice::WriteOnly | QIODevice::NewOnly))
            shareWithGroup(file);
        Connection::instance().openFile(file);
    } catch (const Error &error) {
        const bool isOutage = dynamic_cast<const Outage *>(&error);
        const QString advice = server ? texts("ERR_SERVER", server->database, server->host, settings)
            : isOutage                ? texts("ERR_DATABASE_BUSY", file)
                                      : texts("ERR_DATABASE", file);
        throw Error(advice + "\n" + error.text());
    }
}

// Asks the catalogue: a server refuses all that follows in a transaction once a table wasn't there to be read.
bool hasTables()
{
    Connection &db = Connection::instance();
    return !db.read(db.isServer() ? "SELECT 1 WHERE to_regclass('SYSTEM_PARAM') IS NOT NULL"
                                  : "SELECT 1 FROM sqlite_master WHERE name = 'SYSTEM_PARAM'")
                .isEmpty();
}

// A new folder has neither tables nor a key: else something is lost. A server's tables are made by `ovra setup` alone, since a
// copy of them may be on its way back.
QString lossOf(const QString &database, const QString &key)
{
    if (hasTables())
        return QFile::exists(key) ? QString() : texts("ERR_KEY_LOST", key);
    if (Connection::instance().isServer())
        return QFile::exists(database) ? texts("ERR_NOT_MOVED", database)
                                       : texts("ERR_SERVER_EMPTY", ServerBasePath + "dbsvr.ini");
    return QFile::exists(key) ? texts("ERR_DATABASE_LOST", database) : QString();
}

void refuseLoss(const QString &database, const QString &key)
{
    if (lossOf(database, key).isEmpty())
        return;
    const Transaction others; // a program that sets the folder up at this moment brings both
    if (const QString loss = lossOf(database, key); !loss.isEmpty())
        throw Error(loss);
}

// Whoever sets up a copy of his own folder would go on with both, which give out the same references.
void requireOnlyCopy()
{
    const QDir usual(usualDataFolder()), moving(ServerBasePath);
    QByteArray key, same;
    if (usual.canonicalPath() != moving.canonicalPath() && usual.exists("ovra.db")
        && readFile(usual.filePath("ovra.key"), key).isEmpty() && readFile(moving.filePath("ovra.key"), same).isEmpty()
        && key == same)
        throw texts.error("ERR_MOVE_COPY", usual.path(), moving.path());
}

// Secrets move as they are stored: the key must be the one that opens them.
void requireKey(FormerDatabase &former)
{
    const Rows secrets = former.read("SELECT SIGNPWD FROM CMPY WHERE SIGNPWD <> '' UNION SELECT POP3PWD FROM CMPY"
                                     " WHERE POP3PWD <> '' UNION SELECT PWD FROM SIGN_KEY WHERE PWD <> ''");
    for (const Row secret : secrets)
        try {
            Decrypt(secret.text(0));
            return;
        } catch (const Error &) {
            // Others may have been entered again since the key was lost.
        }
    if (!secrets.isEmpty())
        throw texts.error("ERR_MOVE_KEY");
}

}

QString usualDataFolder()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/ovra";
}

void openDataFolder(const QString &path, bool renew)
{
    // Each colleague may have a link to the folder; the database names its files for all of them.
    const QString place = QFileInfo(path).canonicalFilePath();
    const QDir folder(place.isEmpty() ? QDir(path).absolutePath() : place);
    if (!folder.exists() && folder.mkpath(".")) // password hashes and cargo are nobody else's business
        QFile::setPermissions(
            folder.path(), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner | QFile::ReadGroup | QFile::ExeGroup);
    if (const QFileInfo there(folder.path()); !there.isDir() || !there.isWritable())
        throw Error(QStringLiteral(
            "The data folder %1 can't be written to. See that its drive is there, and ask for write access to all in it.")
                        .arg(folder.path()));
    for (const char *part : {"Lang", "Temp", "Work", "Import", "Import/Failed", "Export"})
        makeFolder(folder.filePath(part));
    ServerPath = ServerBasePath = LocalPath = folder.path() + "/";
    WorkPath = folder.filePath("Work/");
    CompuName = QSysInfo::machineHostName();

    const QString settings = folder.filePath("dbsvr.ini");
    const QString key = folder.filePath(readSettings(settings).ReadString("SECURITY", "Key file", "ovra.key"));
    setKeyFile(key);
    if (QFile::exists(key))
        protectServerSettings(settings);
    const QString database = folder.filePath("ovra.db");
    openDatabase(database, settings);
    if (!renew)
        refuseLoss(database, key);
}

std::optional<Connection::Server> serverSettings(const QString &file)
{
    const TSectionList settings = readSettings(file);
    if (!settings.hasSection("DB")) {
        static const QRegularExpression ofServer("(?im)^(IP address|Port|User|Password|Database|Certificate|TLS)\\s*[=:]");
        if (settings.text().contains(ofServer)) // else everybody would go on in a database of his own
            throw texts.error("ERR_SERVER_SECTION", file);
        return {};
    }
    const auto value = [&](const char *ident, const char *fallback) {
        const QString text = clearText(settings.ReadString("DB", ident, {}));
        return text.isEmpty() ? QString(fallback) : text;
    };
    bool isNumber = false;
    const int port = value("Port", "5432").toInt(&isNumber);
    if (!isNumber || port < 1 || port > 65535)
        throw Error(QStringLiteral("%1: the port must be a number from 1 to 65535.").arg(file));
    const QString certificate = value("Certificate", "");
    return Connection::Server {value("IP address", "127.0.0.1"), port, value("User", ""), value("Password", ""),
        value("Database", "ovra"), certificate.isEmpty() ? certificate : QFileInfo(file).dir().absoluteFilePath(certificate),
        !sameText(value("TLS", "yes"), "no")};
}

void protectServerSettings(const QString &file)
{
    const QString password = readSettings(file).ReadString("DB", "Password", {});
    if (password.isEmpty() || password.startsWith(encrypted))
        return;
    const auto protect = [&](TSectionList &settings) {
        settings.WriteString("DB", "Password", encrypted + Encrypt(clearText(password)));
    };
    const QString reason = TSectionList::changeFile(file, protect, QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup);
    if (!reason.isEmpty())
        throw Error(QStringLiteral("%1 can't be written, so its password stays readable. %2").arg(file, reason));
}

int setUpDatabase()
{
    Transaction t; // another workstation that starts meanwhile waits for its end
    const int added = createSchema(Connection::instance()) + insertSeed(seedFiles());
    goThroughSteps();
    HostData().setParameter("SYSTEM", "DATA_VERSION", dataVersion());
    createKeyFile();
    protectServerSettings(ServerBasePath + "dbsvr.ini");
    t.commit();
    return added;
}

void moveToServer(const std::function<void(const QString &)> &say)
{
    const QString file = ServerBasePath + "ovra.db";
    if (!Connection::instance().isServer() || !QFile::exists(file))
        return;
    if (hasTables())
        return say(texts("MSG_NOT_MOVED", file));
    std::optional<FormerDatabase> former;
    try {
        former.emplace(file);
    } catch (const Outage &outage) {
        throw Error(texts("ERR_MOVE_BUSY", file) + "\n" + outage.text());
    }
    if (former->isEmpty())
        return;
    requireOnlyCopy();
    requireKey(*former);
    say(texts("MSG_MOVING", file));
    const auto [rows, archived] = former->copy();
    say(texts("MSG_MOVED", rows, archived, former->setAside()));
}

bool isUpToDate()
{
    return hasTables() && HostData().parameter("SYSTEM", "DATA_VERSION") == dataVersion();
}

bool hasUsers()
{
    return countRows("USR", Where().isNot("PWD", "")) > 0;
}

void setPassword(const QString &id, const QString &password)
{
    if (!hasUsers() || updateData("USR", {{"PWD", hashPassword(password)}}, {{"UID", id.trimmed()}}) == 0)
        createUser(id, password);
}

void createUser(const QString &id, const QString &password)
{
    static const QRegularExpression valid("^[A-Z0-9]+$");
    const QString uid = id.trimmed().toUpper();
    if (!valid.match(uid).hasMatch())
        throw texts.error("MSG_USER_ID");
    const Fields access {{"PWD", hashPassword(password)}, {"GEN_ACC_RIGHTS", "1111"}};
    try {
        Transaction t;
        if (updateData("USR", access, {{"UID", uid}, {"PWD", ""}}) == 0) // `ovra setup` may have taken him from a file
            insertData("USR", access + Fields {{"UID", uid}});
        t.commit();
    } catch (const Error &) {
        if (selectRow("USR", {{"UID", uid}}).exists())
            throw texts.error("MSG_USER_EXISTS", uid);
        throw;
    }
}
