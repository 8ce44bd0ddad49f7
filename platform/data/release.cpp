/*
 * Keeps work in one queue and runs it in the order it came. New work is added and the queue tried
 * at once; after an Outage a timer tries again every five seconds until nothing is left.
 */
#include "platform/data/release.h"
#include "platform/data/connection.h"

#include <QCoreApplication>
#include <QTimer>

namespace {

constexpr int pause = 5000; // milliseconds between two attempts

QList<std::function<void()>> &rest()
{
    static QList<std::function<void()>> works;
    return works;
}

void tryAgain()
{
    QTimer::singleShot(pause, qApp, [] {
        const Connection &db = Connection::instance();
        try {
            if (db.isOpen() && !db.isInTransaction()) // whoever needs the server connects to it anew, not this
                releaseRest();
        } catch (const Outage &) { }
        if (!rest().isEmpty())
            tryAgain();
    });
}

}

void releaseRest()
{
    while (!rest().isEmpty()) {
        try {
            rest().first()();
        } catch (const Outage &) {
            throw;
        } catch (const Error &error) {
            qWarning("Something stays locked: %s", error.what());
        }
        // Removed only after it ran: an Outage leaves the work first in line, another Error drops
        // it with a warning.
        rest().removeFirst();
    }
}

void release(std::function<void()> work)
{
    // If something was waiting, its timer is running already and takes the new work along.
    const bool waits = !rest().isEmpty();
    rest() << std::move(work);
    try {
        releaseRest();
    } catch (const Outage &) {
        if (!waits && qApp)
            tryAgain();
    }
}
