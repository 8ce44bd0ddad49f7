/*
 * Keeps the installation's settings and does the small conversions and file work that modules
 * share. The general-status functions share one table of masks, and the base-36 functions one
 * string in which a digit's position is its value. New files and folders take their group access
 * from the folder around them. saveFile() and GetTemporaryFile() both go through create(), which
 * refuses a name already taken, so that two programs can't get the same file.
 */
#include "commkit/common.h"
#include "platform/data/error.h"
#include "platform/data/value.h"

#include <QDir>
#include <QFile>
#include <QUuid>

#include <cmath>
#include <cstdio>
#include <fcntl.h>
#include <sys/stat.h>
#include <tuple>
#include <unistd.h>

QString ProgramPath, ServerPath, ServerBasePath, LocalPath, WorkPath, Local_Version, CompuName, oVRA_SQAID, sSMTPHost;
bool IsGateway = false;
QString sLoginID;

bool IsStatus(int value, int pattern, int mask)
{
    return (value & mask) == pattern;
}

namespace {

// `mask` is the whole field and `value` what it holds in this state, so 0xC0 in the last field is
// ACK and not SE or AE as well.
struct StatusBits
{
    int mask, value;
    const char *text;
};
// In the order of TGenStatus. Two fields of two bits hold one state each.
constexpr StatusBits statusBits[] {
    {0x01, 0x01, "WORD_STATUS_PREP"},
    {0x02, 0x02, "WORD_STATUS_VALID"},
    {0x04, 0x04, "WORD_STATUS_SIGN"},
    {0x08, 0x08, "WORD_STATUS_SEND"},
    {0x30, 0x10, "WORD_STATUS_MVPROC"},
    {0x30, 0x20, "WORD_STATUS_UD"},
    {0xC0, 0x40, "WORD_STATUS_SE"},
    {0xC0, 0x80, "WORD_STATUS_AE"},
    {0xC0, 0xC0, "WORD_STATUS_ACK"},
};

const QString digits = QStringLiteral("0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ");

}

bool IsGeneralStatus(TGenStatus status, int value)
{
    return IsStatus(value, statusBits[status].value, statusBits[status].mask);
}

// The field is emptied first: SE on a value of 0x80 gives 0x40, where a plain OR would give 0xC0,
// which is ACK.
int SetGenStatus(TGenStatus status, int value)
{
    return (value & ~statusBits[status].mask) | statusBits[status].value;
}

// Clears the whole field, so resetting SE takes away AE or ACK too.
int ResetGenStatus(TGenStatus status, int value)
{
    return value & ~statusBits[status].mask;
}

QString GetGenStatusKey(int value)
{
    // Goes from the top down: 0x4F has the first four states and SE, and SE is found first.
    for (int status = gsACK; status >= gsPrepared; --status)
        if (IsGeneralStatus(TGenStatus(status), value))
            return statusBits[status].text;
    return {};
}

QString GetGenStatusDesc(int value)
{
    static const Texts texts("common.lng");
    const QString key = GetGenStatusKey(value);
    return key.isEmpty() ? QString() : texts(key);
}

int Get36(QChar digit)
{
    return int(digits.indexOf(digit));
}

// Digits come from the low end: 36 gives "10". Zero gives "0", and so does a negative number.
QString mod36(qint64 number)
{
    QString text;
    for (number = qMax<qint64>(0, number); text.isEmpty() || number > 0; number /= 36)
        text.prepend(digits.at(number % 36));
    return text;
}

QString base36(qint64 number, int width)
{
    return mod36(number).rightJustified(width, '0');
}

double Value36(const QString &text)
{
    double value = 0;
    for (const QChar digit : text)
        value = value * 36 + Get36(digit);
    return value;
}

// The first 13 characters count, weighted 1 and 7 in turn; what is no base-36 digit adds nothing.
// "AB" sums to 10 + 77 = 87, 87 % 36 is 15, and 36 - 15 = 21 gives "L". The outer remainder turns
// 36 into 0.
QChar Modulus36(const QString &text)
{
    int sum = 0;
    for (int i = 0; i < qMin<qsizetype>(13, text.size()); ++i)
        if (const int value = Get36(text.at(i)); value > 0)
            sum += value * (i % 2 ? 7 : 1);
    return digits.at((36 - sum % 36) % 36);
}

// Weights go from the right, 2 to 10 and then 2 again: "12" sums to 2 * 2 + 1 * 3 = 7, and 11 - 7
// gives "4".
QChar Modulus11(const QString &text)
{
    int sum = 0, weight = 2;
    for (qsizetype i = qMin<qsizetype>(13, text.size()) - 1; i >= 0; --i, weight = weight == 10 ? 2 : weight + 1)
        if (const int value = Get36(text.at(i)); value > 0)
            sum += value * weight;
    return digits.at(11 - sum % 11);
}

bool isRegistrationNo(const QString &text)
{
    return ChkFormat(text, "99999999-X99");
}

bool isBranchNo(const QString &text)
{
    return text.size() == 1 && Get36(text.at(0)) >= 0;
}

bool isTelephoneCharacter(QChar c)
{
    return c == ' ' || c == '#' || (c >= '(' && c <= ';') || (c >= '@' && c <= ']') || (c >= 'a' && c <= 'z');
}

bool isUnseen(QChar c)
{
    return c.category() == QChar::Other_Format || (c.unicode() > 255 && c.isSpace());
}

QString nameOf(QChar c)
{
    return isUnseen(c) ? QStringLiteral("U+%1").arg(c.unicode(), 4, 16, QChar('0')).toUpper() : QString(c);
}

bool isSwitchedOn(const QString &parameter)
{
    return sameText(parameter, "TRUE") || parameter == "1" || parameter == "-1";
}

// In the pattern 9 stands for a digit, A for a letter, X for either, O for a character of `extra`
// and * for anything; other characters stand for themselves. The text is compared in capitals, so
// `extra` and fixed letters must be capitals too. A blank text never fits.
bool ChkFormat(const QString &text, const QString &pattern, const QString &extra)
{
    if (isBlank(text) || text.size() != pattern.size())
        return false;
    const QString upper = text.toUpper();
    for (int i = 0; i < upper.size(); ++i) {
        const QChar c = upper.at(i), wanted = pattern.at(i);
        const bool digit = c >= '0' && c <= '9', letter = c >= 'A' && c <= 'Z';
        const bool fits = wanted == '9' ? digit
            : wanted == 'A'             ? letter
            : wanted == 'X'             ? digit || letter
            : wanted == 'O'             ? extra.contains(c)
                                        : wanted == '*' || wanted == c;
        if (!fits)
            return false;
    }
    return true;
}

QDateTime CurrentDT()
{
    const QDateTime now = QDateTime::currentDateTime();
    return clockTime(now.date(), QTime(now.time().hour(), now.time().minute(), now.time().second()));
}

void shareWithGroup(const QString &path)
{
    struct stat around, own;
    const QByteArray name = QFile::encodeName(path), folder = QFile::encodeName(QFileInfo(path).path());
    if (stat(folder.constData(), &around) != 0 || lstat(name.constData(), &own) != 0)
        return;
    if (geteuid() == 0) // what root makes is for those who work there
        std::ignore = lchown(name.constData(), around.st_uid, around.st_gid);
    // The folder's rights are cut to owner and group: in a folder of mode 02775 a file gets 0660
    // and a folder 02770, whose set-group bit hands the group on.
    fchmodat(AT_FDCWD, name.constData(), around.st_mode & (S_ISDIR(own.st_mode) ? 02770 : 0660), AT_SYMLINK_NOFOLLOW);
}

bool makeFolder(const QString &path)
{
    const QString folder = QDir::cleanPath(path);
    if (QFileInfo(folder).isDir())
        return true;
    if (!makeFolder(QFileInfo(folder).path()))
        return false;
    if (!QDir().mkdir(folder))
        return QFileInfo(folder).isDir(); // another program was first
    shareWithGroup(folder);
    return true;
}

QString CreateUpgradePath(const QString &name)
{
    if (name.isEmpty() || name.startsWith('.') || name.contains('/') || !makeFolder(ServerBasePath + "UPGRADE"))
        return {};
    const QString first = ServerBasePath + "UPGRADE/" + name;
    QString folder = first;
    // mkdir() is the test as well as the making, so one caller alone gets a given folder. A
    // failure where nothing exists has another cause, and further numbers wouldn't help.
    for (int i = 1; !QDir().mkdir(folder); ++i) { // several workstations may look for one at once
        if (i > 999 || !QFileInfo::exists(folder))
            return {};
        folder = first + "/" + QString::number(i);
    }
    shareWithGroup(folder);
    return folder;
}

// Makes a file that wasn't there. Where a folder hands its group on, that may write to the file whatever the user's umask says.
static bool create(QFile &file)
{
    // Unbuffered, so that an error shows in write() and fsync() has everything.
    if (!file.open(QIODevice::WriteOnly | QIODevice::NewOnly | QIODevice::Unbuffered))
        return false;
    struct stat folder;
    if (stat(QFile::encodeName(QFileInfo(file).path()).constData(), &folder) != 0)
        return true;
    if (geteuid() == 0)
        std::ignore = fchown(file.handle(), folder.st_uid, folder.st_gid);
    if (folder.st_mode & S_ISGID)
        fchmod(file.handle(), folder.st_mode & 0660);
    return true;
}

QString saveFile(const QString &path, const QByteArray &content, QFile::Permissions permissions)
{
    QFile file(path + "." + QUuid::createUuid().toString(QUuid::Id128).left(6));
    const QByteArray target = QFile::encodeName(path);
    const auto keepAccess = [&] {
        struct stat before;
        if (lstat(target.constData(), &before) == 0 && S_ISREG(before.st_mode)) {
            std::ignore = fchown(file.handle(), geteuid() == 0 ? before.st_uid : uid_t(-1), before.st_gid); // members can
            fchmod(file.handle(), before.st_mode & 0777);
        }
        return !permissions || file.setPermissions(permissions);
    };
    // Only the write after one that found the disk full says why.
    const auto write = [&] {
        // `more` starts at 1 so that empty content counts as written.
        qint64 done = 0, more = 1;
        for (; done < content.size() && more > 0; done += more)
            more = file.write(content.constData() + done, content.size() - done);
        return more > 0;
    };
    const bool written = create(file) && keepAccess() && write();
    // The new file lies beside the old one, so rename() replaces it in one step. The content goes
    // to disk before that, or a crash could leave the name with an incomplete file.
    if (written && (fsync(file.handle()) == 0 || errno == EINVAL) // some network drives can't
        && rename(QFile::encodeName(file.fileName()).constData(), target.constData()) == 0)
        return {};
    // Taken before remove(), which may change the error. A file that create() couldn't open isn't
    // removed: it may be another program's.
    const QString reason = written ? qt_error_string() : file.errorString();
    if (file.isOpen())
        file.remove();
    return reason;
}

QString readFile(const QString &path, QByteArray &content)
{
    // O_NONBLOCK keeps a pipe in the file's place from holding up the open; O_NOFOLLOW makes a
    // link fail with ELOOP.
    const int descriptor = open(QFile::encodeName(path).constData(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    if (descriptor < 0)
        return errno == ELOOP ? Texts("common.lng")("MSG_IS_LINK") : qt_error_string();
    QFile file;
    file.open(descriptor, QIODevice::ReadOnly, QFile::AutoCloseHandle);
    content = file.readAll();
    return file.error() == QFile::NoError ? QString() : file.errorString();
}

// In base 36: month, day, hour, the second of the hour in three digits, the try in two.
QString GetTemporaryFile(const QString &folder, const QString &extension)
{
    makeFolder(folder);
    const QDir place(folder);
    static QString latest; // isn't given again, though its file may have moved on within the second
    for (int attempt = 1; attempt <= 1001; ++attempt) {
        const QDateTime now = QDateTime::currentDateTime();
        const QTime time = now.time();
        // On 3 May at 14:10:05 the first try joins "3", "5", "E", 605 seconds as "0GT" and "01" to
        // "35E0GT01".
        const QString name = mod36(now.date().month()) + mod36(now.date().day()) + mod36(time.hour())
            + base36(time.minute() * 60 + time.second(), 3) + base36(attempt, 2);
        // Names of one second share their first six characters, and only those are compared.
        // Before the first file `latest` is empty and nothing is skipped.
        if (name.startsWith(latest.left(6)) && name <= latest)
            continue;
        if (!place.entryList({name + ".*"}, QDir::Files).isEmpty())
            continue; // files that belong together differ in their extension only
        QFile file(place.filePath(name + extension));
        // The listing above may be out of date by now; create() decides.
        if (create(file)) {
            latest = name;
            return file.fileName();
        }
    }
    throw Texts("common.lng").error("MSG_NO_FILE", folder);
}
