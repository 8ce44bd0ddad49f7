#include "commkit/locks.h"
#include "commkit/common.h"

#include <QCursor>
#include <QDir>
#include <QFile>
#include <QGuiApplication>
#include <QHash>
#include <QScopeGuard>
#include <QThread>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

// The kernel drops a flock() when its holder ends, whatever ended it. Deleting an open file succeeds here, so a file
// is only ever removed by whoever holds its lock.
struct Lock::File
{
    QString path;
    int descriptor = -1;
    std::shared_ptr<const int> folder = {};
    ~File();
    bool take();
    bool isThere() const;
    void renew();
};

namespace {

const Texts texts("common.lng");
const QString maintenance = "_ovra"; // a name for people to type: it keeps its small letters

QHash<QString, std::weak_ptr<void>> &heldHere()
{
    static QHash<QString, std::weak_ptr<void>> locks;
    return locks;
}

// Others find the same file or folder under this path.
bool isAt(int descriptor, const QString &path)
{
    struct stat mine = {}, there = {};
    return fstat(descriptor, &mine) == 0 && lstat(QFile::encodeName(path).constData(), &there) == 0 && mine.st_ino == there.st_ino
        && mine.st_dev == there.st_dev;
}

// With its "/", behind which a link is followed.
QString folderOf(const QString &file)
{
    return file.left(file.lastIndexOf('/') + 1);
}

// Open as long as a lock was taken in it: no other folder gets its number meanwhile.
std::shared_ptr<const int> openFolder(const QString &path)
{
    static std::weak_ptr<const int> last; // all locks lie in one
    std::shared_ptr<const int> folder = last.lock();
    if (!folder || !isAt(*folder, path)) {
        folder = {
            new int(open(QFile::encodeName(path).constData(), O_PATH | O_DIRECTORY | O_CLOEXEC)), [](const int *descriptor) {
                close(*descriptor);
                delete descriptor;
            }};
        last = folder;
    }
    return folder;
}

}

// False when others find another file under the name, or none: the holder may have removed this one between our opening and our
// locking it, and a copy may have taken the data folder's place since.
bool Lock::File::isThere() const
{
    return isAt(descriptor, path);
}

// False when somebody else holds it. Whatever else stands in the way isn't a colleague's doing.
bool Lock::File::take()
{
    const QByteArray name = QFile::encodeName(path);
    const auto fail = [&](int reason) {
        if (descriptor >= 0)
            close(descriptor);
        descriptor = -1;
        throw texts.error("ERR_LOCK_FILE", path, QString::fromLocal8Bit(strerror(reason)));
    };
    descriptor = open(name.constData(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0660);
    if (descriptor < 0)
        fail(errno);
    fchmod(descriptor, 0660); // one that is left behind must open for every user of the folder
    const bool locked = flock(descriptor, LOCK_EX | LOCK_NB) == 0;
    if (!locked && errno != EWOULDBLOCK)
        fail(errno);
    if (locked && isThere())
        return true;
    close(descriptor);
    descriptor = -1;
    return false;
}

// Whoever finds a lost lock free removes its file. One that lies in a copy of the folder belongs to those who work there.
void Lock::File::renew()
{
    if (flock(descriptor, LOCK_EX | LOCK_NB) < 0 || isThere() || !isAt(*folder, folderOf(path)))
        return;
    if (File again {path}; again.take())
        std::swap(descriptor, again.descriptor);
}

Lock::File::~File()
{
    if (descriptor < 0)
        return;
    if (isThere())
        QFile::remove(path);
    close(descriptor);
}

// Names hold keys that were typed or came from outside; what isn't a letter, digit, "_" or "-" is written as its code.
QString lockFilePath(const QString &name)
{
    if (name == maintenance)
        return ServerBasePath + "Temp/" + name + ".lck";
    QString file;
    for (const QChar c : name.toUpper()) {
        if ((c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == '-')
            file += c;
        else
            file += QString("%%1").arg(uint(c.unicode()), 4, 16, QChar('0')).replace("%%", "%");
    }
    return ServerBasePath + "Temp/" + file + ".lck";
}

Lock Lock::take(const QString &name, int tries)
{
    const QString path = lockFilePath(name);
    Lock lock;
    if (const auto held = heldHere().value(path).lock()) {
        lock.m_file = std::static_pointer_cast<File>(held);
        return lock;
    }
    makeFolder(ServerBasePath + "Temp");
    auto file = std::make_shared<File>();
    file->path = path;
    file->folder = openFolder(folderOf(path));
    const bool waits = tries > 1 && qobject_cast<QGuiApplication *>(QCoreApplication::instance());
    if (waits)
        QGuiApplication::setOverrideCursor(Qt::WaitCursor);
    const auto done = qScopeGuard([&] {
        if (waits)
            QGuiApplication::restoreOverrideCursor();
    });
    for (int i = 0; i < tries && !lock; ++i) {
        if (file->take())
            lock.m_file = file;
        else if (i + 1 < tries)
            QThread::msleep(200);
    }
    if (lock)
        heldHere()[path] = std::static_pointer_cast<void>(lock.m_file);
    return lock;
}

void Lock::renewAll()
{
    try {
        for (const std::weak_ptr<void> &held : std::as_const(heldHere()))
            if (const auto file = std::static_pointer_cast<File>(held.lock()))
                file->renew();
    } catch (const Error &) { // the folder is away: the next time
    }
}

bool SetConcurrentRight(const QString &name, Lock &lock)
{
    if (!lock)
        lock = Lock::take(name);
    return bool(lock);
}

bool isClosedForService()
{
    const QString marker = lockFilePath(maintenance);
    const int descriptor = open(QFile::encodeName(marker).constData(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC);
    if (descriptor < 0)
        return false;
    const bool isHeld = flock(descriptor, LOCK_SH | LOCK_NB) < 0;
    if (!isHeld)
        QFile::remove(marker); // left over
    close(descriptor);
    return isHeld;
}
