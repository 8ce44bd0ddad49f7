// Work that takes long is done beside the window: by a process of this program, for the same user. It ends with its owner, as if
// killed, and whoever does that work next goes on.
#pragma once

#include <QStringList>
#include <functional>

class QObject;

// Returns the process, which is gone when it has ended. The command is one of the program's own, without a screen. `done` gets all
// that it has written, also when it couldn't start.
QObject *runBesides(
    QObject *owner, const QString &user, const QStringList &command, const std::function<void(const QString &output)> &done);
