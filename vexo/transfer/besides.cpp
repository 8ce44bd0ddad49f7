/*
 * Runs the program at `ovra` with its output gathered until it ends, then hands that to `done`
 * once on the owner's event loop.
 */
#include "vexo/transfer/besides.h"

#include "commkit/common.h"
#include "commkit/loginpass.h"

#include <QCoreApplication>
#include <QProcess>

namespace {

class Process : public QProcess
{
public:
    using QProcess::QProcess;
    ~Process() override
    {
        // Without this the wait below would still emit finished, and `done` would run while its
        // owner is being destroyed.
        disconnect(); // whoever waited for it ends, too
        kill();
        waitForFinished();
    }
};

}

QObject *runBesides(
    QObject *owner, const QString &user, const QStringList &command, const std::function<void(const QString &output)> &done)
{
    const QString pass = loginPass(user);
    auto *process = new Process(owner);
    process->setProcessChannelMode(QProcess::ForwardedErrorChannel);
    const auto finish = [process, done] {
        process->deleteLater();
        done(QString::fromUtf8(process->readAllStandardOutput()));
    };
    // A crash emits errorOccurred and then finished, a failed start only the former, so `done`
    // runs once either way.
    QObject::connect(process, &QProcess::finished, process, finish);
    QObject::connect(process, &QProcess::errorOccurred, process, [process, finish](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart) {
            qWarning("%s", qPrintable(process->errorString()));
            finish();
        }
    });
    process->start(QCoreApplication::applicationDirPath() + "/ovra", QStringList {"--home", ServerBasePath} + command);
    // Arguments show in the process list, standard input doesn't.
    process->write(pass.toLatin1() + '\n');
    process->closeWriteChannel();
    return process;
}
