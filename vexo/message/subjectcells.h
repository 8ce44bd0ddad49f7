// Messages in up to four lines each: whose, what about, and how they stand. The archive shows them so, and lists when a user
// wants it.
#pragma once

#include "vexo/message/msgcolumns.h"

class QTableView;

QList<ListColumn> subjectColumns(const MessageType &type);
const ListType &subjectType(const QString &messageType); // the list with these columns in place of its own
constexpr int subjectColumn = 1;
// What a search has found, in a line below the subject: the columns that it names come first.
void addFound(Cell &subject, const QString &messageType, const Row &row, const QStringList &searched);
void setUpSubjects(QTableView &view); // the height of its rows, and the widths of these columns
