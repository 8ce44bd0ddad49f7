// Rows of a table as text, a line each: for the clipboard and for files.
#pragma once

#include <QList>
#include <QString>

class QTableView;

// The columns shown, in their order, but for those without a title: they hold signs. Texts that hold the delimiter, a quote or
// a line break are quoted.
QString tableText(const QTableView &table, const QList<int> &rows, QChar delimiter, bool titles = false);

void copyRows(const QTableView &table); // the selected ones, into the clipboard
