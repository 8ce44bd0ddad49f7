#include "vexo/transfer/archivejob.h"
#include "commkit/schedule.h"
#include "platform/data/archive.h"
#include "vexo/transfer/archiving.h"
#include "vexo_comm/vexo_common.h"

#include <QCoreApplication>
#include <QPointer>
#include <QTimer>

namespace {

const Texts texts("vexo_Restore.lng");
constexpr int many = 250, few = 5; // the few take no longer than a user waits for a click
constexpr int pause = 100; // milliseconds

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

class BackgroundRun : public QTimer
{
public:
    explicit BackgroundRun(const Lock &turn) : QTimer(qApp), m_turn(turn)
    {
        callOnTimeout([this] { work(); });
        start(pause);
    }

private:
    void work()
    {
        try {
            if (m_run.next())
                return;
            updateData("SCHEDULED_JOB", {{"LAST_RUN", CurrentDT()}}, job);
        } catch (const Error &error) { // the next minute brings the next attempt
            qWarning("Archive: %s", error.what());
        }
        stop();
        deleteLater();
    }

    const Lock m_turn;
    ArchiveRun m_run {few};
};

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
    const Archive archive; // for the whole run
    ArchiveRun run(many);
    while (run.next())
        ;
    for (const QString &line : run.results())
        tell(line);
    return run.isComplete();
}

void archiveWhenDue()
{
    static QPointer<BackgroundRun> run;
    try {
        if (run || !isDue())
            return;
        if (const Lock turn = takeTurn(); turn && isDue())
            run = new BackgroundRun(turn);
    } catch (const Error &error) { // nobody is there to read a box
        qWarning("Archive: %s", error.what());
    }
}
