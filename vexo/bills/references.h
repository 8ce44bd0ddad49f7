// What a message answers: the customs service's messages, and the carrier's response to each item of a query.
#pragma once

#include "vexo/outline/spec.h"
#include "vexo/window/page.h"

extern const ListSpec referenceList, queryItemList;
EditorPage *makeQueryItemPage(MessageWindow &editor);

// One item, and the response to it.
class QueryItemPage : public EditorPage
{
    Q_OBJECT
public:
    explicit QueryItemPage(MessageWindow &editor);
    void load(const NodePath &node) override;
    bool isChanged() const override { return m_response.isChanged(); }
    bool save() override;
    void cancel() override;
    QString alert() const override;
    void focusFirst() override { m_answer->focusFirst(); }
    QWidget *focusField(const QString &control) override;

private:
    void applyReadOnly(bool readOnly) override;
    Row m_query;
    DataSet m_item, m_response;
    Form *m_question, *m_answer;
};
