// Named locks that hold workstations apart: files under <ServerBasePath>Temp, held open and locked.
//
//     const Lock lock = Lock::take("EMCM_" + umr);
//     if (!lock)
//         ... someone else has it
//
// The lock ends with its last copy, or with the process, however that ends.
#pragma once

#include <QString>
#include <memory>

class Lock
{
public:
    Lock() = default;
    // Tries for about three seconds. Within one process the same name is counted, not refused. Throws Error when the lock
    // can't be made, for which no colleague is to blame.
    static Lock take(const QString &name, int tries = 15);
    // A file server gives up the locks of a computer that sleeps, and tells nobody. Takes them again, but none in a folder's copy.
    static void renewAll();

    explicit operator bool() const { return bool(m_file); }
    void release() { m_file.reset(); }

private:
    struct File;
    std::shared_ptr<File> m_file;
};

// The same under the names that modules know.
bool SetConcurrentRight(const QString &name, Lock &lock);
QString lockFilePath(const QString &name);
// Whoever maintains the system keeps users out by holding Temp/_ovra.lck: flock Temp/_ovra.lck COMMAND
bool isClosedForService();
