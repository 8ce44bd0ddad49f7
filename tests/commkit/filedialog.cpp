/*
 * Checks that askForFile() leaves the process's file locks alone. POSIX drops all fcntl locks that
 * a process has on a file when it closes any descriptor of that file, so a dialog that merely
 * opened and closed what it lists would lose them. The test locks a file, lets the dialog list the
 * folder, and asks isLocked() before and after.
 */
#include "commkit/filedialog.h"

#include <QApplication>
#include <QFileDialog>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

#include <gtest/gtest.h>

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// As another process sees it.
bool isLocked(const QByteArray &path)
{
    // F_GETLK doesn't report the caller's own locks. A forked child doesn't inherit them, so it
    // sees them as another process would.
    const pid_t child = fork();
    if (child == 0) {
        struct flock lock
        {
            .l_type = F_WRLCK
        };
        const int file = open(path.constData(), O_RDWR);
        _exit(file >= 0 && fcntl(file, F_GETLK, &lock) == 0 && lock.l_type != F_UNLCK ? 1 : 0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    return WEXITSTATUS(status) == 1;
}

TEST(FileDialogTest, LookingIntoAFolderKeepsTheLocksOnItsFiles)
{
    const QTemporaryDir folder;
    const QByteArray path = folder.filePath("data.db").toUtf8();
    const int file = open(path.constData(), O_RDWR | O_CREAT, 0600);
    ASSERT_EQ(write(file, "SQLite format 3", 16), 16);
    struct flock lock
    {
        .l_type = F_WRLCK
    };
    ASSERT_EQ(fcntl(file, F_SETLK, &lock), 0);
    ASSERT_TRUE(isLocked(path));

    QTimer::singleShot(0, qApp, [] {
        auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog);
        QTest::qWait(300); // until the folder has been listed
        dialog->reject();
    });
    EXPECT_EQ(askForFile(nullptr, "Open", folder.path(), "All files (*)"), "");
    EXPECT_TRUE(isLocked(path));
    close(file);
}

}
