// The list from which the user picks a manifest or an empty-container message to answer a query, a demand or an advice with.
// It opens with those of the voyage in question.
//
//     TfrmReplyExisting(query, "EMCM01", this).exec();
#pragma once

#include "vexo_comm/vexo_common.h"

#include <QDialog>

class FoundMessages;
class QLabel;
class SearchBox;

class TfrmReplyExisting : public QDialog
{
    Q_OBJECT
public:
    TfrmReplyExisting(const MessageKey &question, const QString &messageType, QWidget *parent = nullptr);
    void accept() override; // replies by the message chosen; the list stays when that can't be

private:
    void fillCriteria(const Row &question);
    void search();

    const MessageKey m_question;
    const QString m_type;
    SearchBox *m_search;
    FoundMessages *m_list;
    QLabel *m_count;
};
