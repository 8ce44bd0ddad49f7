// A line of text: it keeps what its rules take of what was typed or pasted, as one step when that is undone.
#pragma once

#include "platform/ui/input.h"
#include "platform/ui/typedtext.h"

#include <QLineEdit>

class LineInput : public Input
{
public:
    explicit LineInput(QLineEdit &edit, bool repeats);

    QString text() const override { return m_edit.text(); }
    void enter(const QString &text) override;
    void takeBack(const QString &text) override;
    void setReadOnly(bool readOnly) override { m_edit.setReadOnly(readOnly); }
    void setRules(const LineRules &rules) override { m_rules = rules; }
    bool isTyping() const override;
    bool isRewritten() const override { return true; }
    void catchUp() override;
    void forgetEdits() override;

protected:
    void display(const QString &text) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void takeLine();
    QString applyRules();
    bool isReplaced();
    void replace(const QString &text);

    QLineEdit &m_edit;
    LineRules m_rules;
    QString m_before; // the text before the present edit, also where the program has set it
    QString m_cut; // a point that has just been refused here, with what was typed behind it
};
