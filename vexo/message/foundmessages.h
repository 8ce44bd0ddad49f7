// A table of messages that a search has found elsewhere than in their list, in four lines each.
//
//     auto *found = named("wdbgrdRestoreVexo", new FoundMessages);
//     found->setMessages(messageType("EMCM01"), rows);
//     for (const Row &header : found->selected())
#pragma once

#include "platform/ui/grid.h"
#include "vexo_comm/vexo_common.h"

class FoundMessages : public RowsView
{
    Q_OBJECT
public:
    explicit FoundMessages(QWidget *parent = nullptr);
    void setMessages(const MessageType &type, const Rows &rows); // the first one is selected
    QList<Row> selected() const;

private:
    class Model;
    Model *m_found;
};
