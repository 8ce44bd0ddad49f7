// A control as its Binding sees it: it shows a text, and tells what the user makes of that. In which kind of control he does
// so matters to nobody else.
#pragma once

#include <QWidget>

struct FieldSpec;
struct LineRules;

class Input : public QObject
{
    Q_OBJECT
public:
    // Of a QLineEdit, a Memo, a QComboBox (codes as item data) or a QCheckBox. It lives as long as the control.
    static Input *of(QWidget *control, const FieldSpec &spec);

    virtual QString text() const = 0; // the code of a drop-down
    void show(const QString &text); // no user did this
    virtual void enter(const QString &text); // as if the user had typed it
    virtual void takeBack(const QString &text) { show(text); } // undoes what the user has typed: this stood there before
    virtual void setReadOnly(bool readOnly) { m_control.setEnabled(!readOnly); }

    // Where letters are typed one by one:
    virtual void setRules(const LineRules &) { }
    virtual bool isTyping() const { return false; } // also while another window is in front
    virtual bool isRewritten() const { return false; } // "12." and "26/1/5" read otherwise once they are stored
    virtual void catchUp() { } // with a text that a completer has finished
    virtual void forgetEdits() { } // what was typed until now can't be undone any more

signals:
    void typed(const QString &text); // by the user
    void cutOff(const char *reason); // what he typed isn't all there, by the key of its text; null: it is
    void exceeded(); // by the user, who typed more than it takes: it shows all of that once more

protected:
    explicit Input(QWidget &control, bool repeats = false) : QObject(&control), m_control(control), m_repeats(repeats) { }
    virtual void display(const QString &text) = 0;
    void take(const QString &text); // from the user
    void tell(const QString &text) const; // in a tip, until he goes on
    const QString &lastText() const { return m_taken; }

private:
    QWidget &m_control;
    const bool m_repeats; // tells of the same text again
    QString m_taken; // what it has told or shown last
};
