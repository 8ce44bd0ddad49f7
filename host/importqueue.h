// Imports manifest files by itself while the program is open, when the parameter AUTOMATION/AUTOIMPORT says so.
#pragma once

#include <QObject>
#include <QProgressBar>
#include <QTimer>

// Every twenty seconds the manifest module looks for new files ("UPDATE_QUEUE"); then it gets the oldest that waits:
// ImportCommand. One file runs at a time.
class ImportQueue : public QObject
{
public:
    explicit ImportQueue(QProgressBar *progress);
    void work();

private:
    QTimer m_timer;
    QProgressBar *m_progress;
    QString m_last; // the file asked for last
    bool m_done = true; // set by the module when a file is finished
};
