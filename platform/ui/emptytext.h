// What an empty list says, in place of its rows.
#pragma once

class QAbstractScrollArea;
class QString;

void paintEmptyText(QAbstractScrollArea &list, const QString &text); // from the list's paintEvent
