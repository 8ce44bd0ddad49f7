// Imports manifest files by itself while the program is open, when the parameter AUTOMATION/AUTOIMPORT says so.
#pragma once

#include <QObject>
#include <QProgressBar>
#include <QTimer>

// Every twenty seconds the manifest module looks for new files ("UPDATE_QUEUE"); then it gets the oldest that waits, or whose
// manifest this user has to sign ("LEFT_TO_SIGN"): ImportCommand. One file runs at a time, while the user works on.
class ImportQueue : public QObject
{
    Q_OBJECT
public:
    explicit ImportQueue(QProgressBar *progress);
    void work();

signals:
    void imported(); // the lists may have changed

private:
    QTimer m_timer;
    QProgressBar *m_progress;
    QString m_last; // the file that was imported a moment ago
    bool m_done = true; // set by the module when a file is finished
};
