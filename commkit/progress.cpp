#include "commkit/progress.h"
#include "commkit/common.h"
#include "commkit/CustDialogs.h"
#include "commkit/Popup.h"
#include "platform/data/connection.h"

#include <QApplication>
#include <QFrame>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QWindow>

namespace {

const Texts texts("CustDialogs.lng");

constexpr int moment = 300, frame = 50; // milliseconds

// Where the user looks, or will look when he comes back to the program.
QWidget *frontWindow()
{
    if (QWidget *dialog = QApplication::activeModalWidget())
        return dialog;
    if (QWidget *window = dialogOwner())
        return window;
    for (QWidget *window : QApplication::topLevelWidgets())
        if (window->isVisible() && (window->windowType() == Qt::Window || window->windowType() == Qt::Dialog))
            return window;
    return nullptr;
}

}

// Part of its window and no dialog: it can be painted without handling events, and takes no focus from a field.
class ProgressPanel : public QFrame
{
public:
    ProgressPanel(const QString &text, qsizetype steps, bool stoppable, QWidget *window) : QFrame(window), m_bar(new QProgressBar)
    {
        setObjectName("pnlProgress");
        setFrameStyle(QFrame::Box | QFrame::Plain);
        setAutoFillBackground(true);
        auto *layout = new QGridLayout(this);
        layout->setContentsMargins(20, 16, 20, 16);
        layout->addWidget(new QLabel(text), 0, 0, 1, 2);
        layout->addWidget(m_bar, 1, 0);
        m_bar->setMaximum(int(steps));
        m_bar->setMinimumWidth(300);
        if (stoppable) {
            auto *stop = new QPushButton(texts("STOP"));
            stop->setObjectName("btnStop");
            stop->setFocusPolicy(Qt::NoFocus); // a command may disable the field or button that had the focus
            connect(stop, &QPushButton::clicked, this, [this] { stopped = true; });
            layout->addWidget(stop, 1, 1);
        }
        adjustSize();
        move((window->width() - width()) / 2, (window->height() - height()) / 2);
        qApp->installEventFilter(this);
        show();
    }
    void paint(qsizetype done)
    {
        m_bar->setValue(qMin(int(done), m_bar->maximum()));
        repaint();
    }
    bool stopped = false;

protected:
    bool eventFilter(QObject *target, QEvent *event) override
    {
        if (event->type() == QEvent::WindowBlocked && target == window()->windowHandle())
            hide(); // a box has opened, and takes input as it likes
        if (isHidden())
            return false;
        if (event->type() == QEvent::Close && event->spontaneous()) {
            event->ignore();
            return true;
        }
        if (event->type() == QEvent::Shortcut)
            return true;
        if (!event->isInputEvent() || !target->isWidgetType() || target == this || isAncestorOf(static_cast<QWidget *>(target)))
            return false;
        if (event->type() == QEvent::KeyPress && static_cast<QKeyEvent *>(event)->matches(QKeySequence::Cancel))
            if (auto *stop = findChild<QPushButton *>())
                stop->click();
        return true;
    }

private:
    QProgressBar *m_bar;
};

Progress::Progress(const QString &text, qsizetype steps, Stop stop) : m_text(text), m_steps(steps), m_stop(stop)
{
    m_sinceStart.start();
    m_sincePaint.start();
}

Progress::~Progress()
{
    if (m_panel && !Connection::instance().isInTransaction())
        QCoreApplication::processEvents(); // what was clicked while the window didn't answer shall not reach it now
    delete m_panel;
}

bool Progress::step(qsizetype count)
{
    if (!reach(m_done))
        return false;
    m_done += count;
    return true;
}

bool Progress::reach(qsizetype done)
{
    m_done = done;
    if (!m_stopped && m_sinceStart.elapsed() >= moment && m_sincePaint.elapsed() >= frame)
        paint();
    return !m_stopped;
}

void Progress::tellStop() const
{
    if (m_stopped)
        MessageDlgC(texts("STOPPED", m_done, m_steps), mtInformation);
}

void Progress::paint()
{
    m_sincePaint.restart();
    if (m_panel && m_panel->isHidden()) { // a box came before it, and the user has just answered
        delete m_panel;
        m_sinceStart.restart();
        return;
    }
    if (!m_panel)
        if (QWidget *window = frontWindow())
            m_panel = new ProgressPanel(m_text, m_steps, m_stop == Stoppable, window);
    if (!m_panel)
        return;
    m_panel->paint(m_done);
    if (!Connection::instance().isInTransaction())
        QCoreApplication::processEvents();
    m_stopped = m_panel && m_panel->stopped;
}
