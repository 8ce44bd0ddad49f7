/*
 * Looks for manifest files by timer and hands them to the module one by one. `m_done` is the gate:
 * work() clears it before the call and does nothing until it is true again. The progress bar,
 * visible while a file runs, tells a later look that `imported` is still to be sent.
 */
#include "host/importqueue.h"
#include "commkit/common.h"
#include "platform/data/routines.h"
#include "platform/service/commands.h"

#include <QProgressBar>

namespace {

constexpr int idle = 20000, busy = 500; // milliseconds between two looks

// The next file; else one whose manifest was left for this user to sign.
QString nextFile(bool sign)
{
    QVariantList files = selectRows("IMPORT_Q", {{"SRVC_ID", "VEXO"}, {"STATUS", importWaiting}}, importOrder).values("FLATFILE");
    // The module fills `files` through the pointer.
    if (files.isEmpty() && sign)
        callService("VEXO", {"LEFT_TO_SIGN", QVariant::fromValue(&files)});
    return files.value(0).toString();
}

}

ImportQueue::ImportQueue(QProgressBar *progress) : QObject(progress), m_progress(progress)
{
    progress->hide();
    connect(&m_timer, &QTimer::timeout, this, &ImportQueue::work);
    m_timer.start(idle);
}

void ImportQueue::work()
{
    if (!m_done || !hasService("VEXO"))
        return;
    if (!m_progress->isHidden()) { // until now
        m_progress->hide();
        emit imported();
    }
    m_timer.setInterval(idle);
    try {
        const DataManager &data = *Host::instance().data;
        if (!isSwitchedOn(data.parameter("AUTOMATION", "AUTOIMPORT")))
            return;
        callService("VEXO", {"UPDATE_QUEUE"});
        const bool sign = sameText(data.parameter("AUTOMATION", "AUTOSIGN"), "TRUE");
        // `m_last` is emptied at each look, so a file that comes up twice in a row is skipped once
        // and tried again 20 seconds later.
        const QString file = nextFile(sign), last = std::exchange(m_last, {});
        if (file.isEmpty() || file == last) // was put off
            return;
        m_last = file;
        // Before the call, which may finish the file at once.
        m_done = false;
        callService("VEXO", ImportCommand {file, data.userId(), &m_done, sign, m_progress}.pack());
        m_progress->setVisible(!m_done);
        m_timer.setInterval(busy);
    } catch (const Error &error) {
        m_done = true;
        qWarning("Import: %s", error.what()); // nobody is there to read a box
    }
}
