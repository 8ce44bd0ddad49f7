// What the manifest answers: the customs service's messages, and the carrier's response to each item of a query.
#pragma once

#include "vexo/window/page.h"

// Messages that the manifest answers.
class ReferencesPage : public EditorPage
{
    Q_OBJECT
public:
    explicit ReferencesPage(MessageWindow &editor);
    void load(const NodePath &node) override;
    QString count() const override;
    bool isShared() const override { return true; }

private:
    void open();
    void remove();
    DataSet m_rows;
    Grid *m_grid;
};

// Items of one query.
class QueryPage : public EditorPage
{
    Q_OBJECT
public:
    explicit QueryPage(MessageWindow &editor);
    void load(const NodePath &node) override;

private:
    void open();
    DataSet m_rows;
    Grid *m_grid;
};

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
    QWidget *focusField(const QString &control) override;

private:
    void applyReadOnly(bool readOnly) override;
    DataSet m_item, m_response;
    Form *m_question, *m_answer;
};
