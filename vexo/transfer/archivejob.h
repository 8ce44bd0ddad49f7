// Fills the archive: now, or by itself when it is due.
#pragma once

#include <QString>
#include <functional>

// Tells a line for each type of messages. False when some couldn't be moved.
bool archiveNow(const std::function<void(const QString &line)> &tell);

// Call it every minute. When the job's time has come, or was missed, one workstation archives, in a process of its own.
void archiveWhenDue();
void archiveIfDue(); // what it does there
