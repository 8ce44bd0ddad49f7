// Asks the user for a file.
//
// The usual dialogs open the files that they list, to see what kind each one is. Closing such a file gives up every lock
// that this process holds on it: a look into the data folder would cost an open database its locks, and with them the
// changes made since. This dialog judges by the name alone.
#pragma once

#include <QString>

class QWidget;

// Empty when the user cancels. The filter reads "Manifest files (*.xml)".
QString askForFile(QWidget *parent, const QString &title, const QString &folder, const QString &filter);
// The same for a file to write, which gets the filter's ending; the user is asked before one that exists is replaced.
QString askForNewFile(QWidget *parent, const QString &title, const QString &folder, const QString &name, const QString &filter);
QString askForFolder(QWidget *parent, const QString &title, const QString &folder);
