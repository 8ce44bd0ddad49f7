// Shows how far a command with many steps is, and lets the user stop it. Few steps show nothing.
//
//     Progress progress(texts("CAP_DELETING"), entries.size());
//     for (const Row &entry : entries)
//         if (progress.step())
//             remove(entry);
#pragma once

#include <memory>
#include <QString>

class QProgressDialog;

class Progress
{
public:
    Progress(const QString &text, qsizetype steps);
    ~Progress();
    bool step(int count = 1); // before each step, or before so many; false once the user has stopped it

private:
    std::unique_ptr<QProgressDialog> m_dialog;
};
