// The search panel above a list of messages: the criteria of their type, and what can be done with what was found.
#pragma once

#include "vexo/message/msgsearch.h"

#include <QPointer>

class TdckfrmSearch : public MessageSearchBox
{
    Q_OBJECT
public:
    TdckfrmSearch(const QString &messageType, QWidget *parent);
    const QString &messageType() const { return m_type; }

signals:
    void exportAsked();

private:
    const QString m_type;
};

extern QPointer<TdckfrmSearch> dckfrmSearch;

// Writes the list as it is shown, titles first, as text that a spreadsheet opens. Throws Error and leaves the file as it was.
class MessageGrid;
void ExportSearchResult(const MessageGrid &grid, const QString &file);
// Asks where to, and says how it went.
void exportList(const MessageGrid &grid, QWidget *owner);
