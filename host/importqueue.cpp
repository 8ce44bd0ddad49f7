#include "host/importqueue.h"
#include "commkit/common.h"
#include "commkit/CustDialogs.h"
#include "platform/data/routines.h"
#include "platform/service/commands.h"

#include <QProgressBar>

namespace {

constexpr int queued = 3;
constexpr int idle = 20000, busy = 500; // milliseconds between two looks

}

ImportQueue::ImportQueue(QProgressBar *progress) : QObject(progress), m_progress(progress)
{
    progress->hide();
    connect(&m_timer, &QTimer::timeout, this, &ImportQueue::work);
    m_timer.start(idle);
}

void ImportQueue::work()
{
    m_progress->setVisible(!m_done);
    if (!m_done || holdsImport() || !hasService("VEXO"))
        return;
    try {
        const DataManager &data = *Host::instance().data;
        if (!isSwitchedOn(data.parameter("AUTOMATION", "AUTOIMPORT")))
            return;
        callService("VEXO", {"UPDATE_QUEUE"});
        const Row next = selectRows("IMPORT_Q", {{"SRVC_ID", "VEXO"}, {"STATUS", queued}}, "PREPARE_DATE, FLATFILE").first();
        m_timer.setInterval(next.exists() && next.text("FLATFILE") != m_last ? busy : idle); // one that comes again was put off
        m_last = next.text("FLATFILE");
        if (!next.exists())
            return;
        m_done = false;
        m_progress->show();
        callService("VEXO",
            ImportCommand {next.text("FLATFILE"), data.userId(), &m_done,
                sameText(data.parameter("AUTOMATION", "AUTOSIGN"), "TRUE"), m_progress}
                .pack());
    } catch (const Error &error) {
        m_done = true;
        qWarning("Import: %s", error.what()); // nobody is there to read a box
    }
    m_progress->setVisible(!m_done);
}
