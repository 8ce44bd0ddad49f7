// Shows how far a command is once it has taken longer than a moment, and lets the user stop it.
//
//     Progress progress(texts("CAP_DELETING"), entries.size());
//     for (const Row &entry : entries)
//         if (progress.step())
//             remove(entry);
//
// It lies in the front window and keeps the user's hands off everything else, but for a box that asks something. While a
// transaction is open no events are handled: then it only paints itself, and Stop counts after that.
#pragma once

#include <QElapsedTimer>
#include <QPointer>

class ProgressPanel;

class Progress
{
public:
    enum Stop { Stoppable, Unstoppable };
    Progress(const QString &text, qsizetype steps, Stop stop = Stoppable);
    ~Progress();
    bool step(qsizetype count = 1); // before each step, or before so many; false once the user has stopped it
    bool reach(qsizetype done); // the same where the work itself counts
    void tellStop() const; // after the last step: how far it came, when the user has stopped it

private:
    void paint();

    const QString m_text;
    const qsizetype m_steps;
    const Stop m_stop;
    qsizetype m_done = 0;
    bool m_stopped = false;
    QElapsedTimer m_sinceStart, m_sincePaint;
    QPointer<ProgressPanel> m_panel;
};
