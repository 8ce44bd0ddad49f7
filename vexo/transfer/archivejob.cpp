#include "vexo/transfer/archivejob.h"
#include "commkit/schedule.h"
#include "platform/data/archive.h"
#include "vexo/transfer/archiving.h"
#include "vexo/transfer/besides.h"
#include "vexo_comm/action.h"
#include "vexo_comm/vexo_common.h"

#include <QCoreApplication>
#include <QPointer>
#include <QThread>

#include <iostream>

namespace {

const Texts texts("vexo_Restore.lng");
constexpr int many = 250, few = 5; // messages in a step

const Where job {{"NAME", archiveJob}};

// Years ahead, a workstation's clock would archive what people are working on.
bool isClockRight()
{
    if (!Connection::instance().isServer())
        return true;
    const QDateTime server = Connection::instance().read("SELECT LOCALTIMESTAMP AS NOW").first().toDateTime("NOW");
    return qAbs(server.daysTo(CurrentDT())) <= 1;
}

bool isDue()
{
    const Row row = selectRow("SCHEDULED_JOB", job);
    const QDateTime now = CurrentDT(), last = row.toDateTime("LAST_RUN");
    // A last run in the future was written by a wrong clock, and tells nothing.
    return row.exists() && Schedule::of(row).after(last > now ? QDateTime() : last) <= now && isClockRight();
}

// Held by whoever archives, on whatever workstation.
Lock takeTurn()
{
    return Lock::take("_ARCHIVE", 1);
}

// To its end.
ArchiveRun runAll(int atOnce, int pause = 0)
{
    const Archive archive; // for the whole run
    ArchiveRun run(atOnce);
    while (run.next())
        QThread::msleep(pause);
    return run;
}

}

bool archiveNow(const std::function<void(const QString &line)> &tell)
{
    if (!Host::instance().data->generalAccessAllowed(GeneralRight::Options))
        throw texts.error("SYS_ARCHIVE_NO_RIGHT");
    if (!isClockRight())
        throw texts.error("SYS_ARCHIVE_CLOCK");
    const Lock turn = takeTurn();
    if (!turn)
        throw texts.error("SYS_ARCHIVE_RUNNING");
    const ArchiveRun run = runAll(many);
    for (const QString &line : run.results())
        tell(line);
    return run.isComplete();
}

void archiveWhenDue()
{
    static QPointer<QObject> run;
    try {
        if (!run && isDue() && takeTurn()) // only to see that nobody else is at it
            run = runBesides(qApp, aVexo_common->GetUsrID(), {"archive-due"}, [](const QString &failure) {
                static QString told;
                if (!failure.isEmpty() && failure != told) // the next minute brings the next attempt
                    logAction({texts, "SYS_ARCHIVE_DUE"}, false, failure);
                told = failure;
            });
    } catch (const Error &error) { // nobody is there to read a box, and the next minute brings the next attempt
        qWarning("Archive: %s", error.what());
    }
}

void archiveIfDue()
{
    const Lock turn = takeTurn();
    if (!turn || !isDue()) // another workstation was first
        return;
    try {
        // SQLite has one writer at a time: who saves meanwhile waits for no more than a short step, and gets a turn after each.
        if (Connection::instance().isServer())
            runAll(many);
        else
            runAll(few, 100);
        updateData("SCHEDULED_JOB", {{"LAST_RUN", CurrentDT()}}, job);
    } catch (const Error &error) { // the window that waits for this process logs it
        std::cout << error.log().toStdString() << std::flush;
    }
}
