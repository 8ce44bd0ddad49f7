// Ties one control to one column of a dataset's current row. What the user types is in the field at once. A control without a
// column keeps its text itself: fields of a form, cells of a grid, searches. All take and refuse the same.
#pragma once

#include "platform/data/dataset.h"
#include "platform/ui/field.h"
#include "platform/ui/typedtext.h"

#include <QPointer>
#include <QWidget>
#include <optional>

class Input;

class Binding : public QObject
{
    Q_OBJECT
public:
    // Takes QLineEdit, Memo, QComboBox (codes as item data) or QCheckBox. It lives as long as the control.
    Binding(QWidget *control, DataSet &data, const FieldSpec &spec);
    Binding(QWidget *control, const FieldSpec &spec); // without a column

    void load(); // shows the stored value, uncut; no rule runs
    void setText(const QString &text); // of a control without a column; no user did this
    // Finishes a text that isn't a value yet: a sign or a point alone becomes 0, half a date or "24,5" throws Error.
    void flush();
    void setReadOnly(bool readOnly);
    QString text() const; // without the blanks around what was typed or pasted; the code of a drop-down
    void enter(const QString &text); // as if the user had typed it
    void takeBack(); // it holds again what it held before the user typed
    bool isUnfinished() const { return m_unfinished; } // what it shows isn't a value yet
    // Why the end of what the user typed is missing, by the key of its text, until he is here again; else null.
    const char *loss() const { return m_loss; }
    bool isWhole() const { return !m_unfinished && !m_loss; } // it shows all that was typed, and that can be stored
    void requireWhole(); // throws Error once for such a loss, before nobody can see it any more

signals:
    void edited(); // by the user; the field has the new value already
    void left(bool isWhole); // by the user, or what wasn't whole was replaced
    void exceeded(); // by the user, who typed more than the field takes: the control shows all of it once more

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    QString stored() const; // as the control shows it
    QString bare(const QString &text) const;
    void show(const QString &text);
    void hold(const QString &text); // what it shows now isn't the user's
    void store(const QString &text);
    void applyReadOnly();
    bool isFree() const { return !*m_spec.column; }
    bool isOpen() const { return m_data && m_data->isActive() && m_data->hasField(m_spec.column); }
    // A control that is being deleted is a bare widget already when it loses the focus, and a cell's text is asked for.
    bool isGone() const { return m_control->metaObject() == &QWidget::staticMetaObject; }
    bool hasRow() const { return m_data && m_data->isActive() && m_data->recNo() >= 0; }

    QWidget *m_control;
    Input &m_input;
    QPointer<DataSet> m_data;
    FieldSpec m_spec;
    LineRules m_rules;
    qint64 m_row = 0; // whose value is shown
    QString m_held; // what was stored or saved before the user typed
    QString m_stored; // how the stored value reads, though the field may still show what was typed
    bool m_exceeding = false;
    bool m_unfinished = false;
    const char *m_loss = nullptr;
    bool m_storing = false;
    bool m_readOnly = false;
    std::optional<bool> m_shownFixed;
};
