// Ties one control to one column of a dataset's current row. What the user types is in the field at once. A control without a
// column keeps its text itself: fields of a form, cells of a grid, searches. All take and refuse the same.
#pragma once

#include "platform/data/dataset.h"
#include "platform/ui/field.h"

#include <QElapsedTimer>
#include <QPointer>
#include <QRegularExpression>
#include <QWidget>
#include <optional>

class QComboBox;
class QKeyEvent;
class QLineEdit;
class QPlainTextEdit;

class Binding : public QObject
{
    Q_OBJECT
public:
    // Takes QLineEdit, QPlainTextEdit, QComboBox (codes as item data), QCheckBox or QLabel. It lives as long as the control.
    Binding(QWidget *control, DataSet &data, const FieldSpec &spec);
    Binding(QWidget *control, const FieldSpec &spec); // without a column

    void load(); // shows the stored value, uncut; no rule runs
    void setText(const QString &text); // of a control without a column; no user did this
    // Finishes a text that isn't a value yet: an unfinished number becomes 0, an unfinished date throws Error.
    void flush();
    void setReadOnly(bool readOnly);
    QWidget *control() const { return m_control; }
    QString text() const; // without the blanks around what was typed or pasted; the code of a drop-down
    void enter(const QString &text); // as if the user had typed it
    void takeBack(); // it holds again what it held before the user typed

signals:
    void edited(); // by the user; the field has the new value already
    void left(bool isValue); // by the user, or half-typed text was replaced; false: what the control shows can't be stored
    void exceeded(); // by the user, who typed more than the field takes: the control shows all of it once more

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void typed(const QString &text);
    QString takeLine(QLineEdit &edit);
    QString takeMemo(QPlainTextEdit &memo);
    void tell(const QString &text); // in a tip, until the user goes on
    bool seeks(QComboBox *box, const QKeyEvent &key);
    void find(QComboBox *box, const QString &typed);
    bool isSeeking() const { return m_pause.isValid() && m_pause.elapsed() < 1500; } // after a pause a new word begins
    void catchUp(); // with a text that a completer has finished
    bool isTyping() const; // in a line; also while another window is in front
    QString stored() const; // as the control shows it
    QString bare(const QString &text) const;
    QRegularExpression numbers() const;
    bool exceeds(const QString &text, const QString &before) const;
    QString cleaned(const QString &before, const QString &text, int &caret) const;
    QString taken(const QString &before, QString text, int &caret);
    QString wrapped(const QString &text) const;
    void stepOverBreak(int key); // Backspace and Delete take the character beyond a shown line break
    void forgetEdits();
    void show(const QString &text);
    void store(const QString &text);
    void setUnfinished(bool unfinished);
    void applyReadOnly();
    bool isShownOnly() const { return m_spec.kind == FieldKind::Text || m_spec.kind == FieldKind::Note; }

    bool isFree() const { return !*m_spec.column; }

    QWidget *m_control;
    QPointer<DataSet> m_data;
    FieldSpec m_spec;
    int m_limit = 0;
    QRegularExpression m_picture;
    qint64 m_row = 0; // whose value is shown
    QString m_last; // text that was taken last
    QString m_before; // the one before the present edit, also where the program has set it
    QString m_held; // what was stored or saved before the user typed
    QString m_stored; // how the stored value reads, though the field may still show what was typed
    int m_point = -1; // where a number has just refused one
    QString m_sought; // typed into a drop-down
    int m_unsought = -1; // what it had before
    QElapsedTimer m_pause; // since then
    bool m_exceeding = false;
    bool m_unfinished = false;
    bool m_storing = false;
    bool m_readOnly = false;
    std::optional<bool> m_shownFixed;
};

// Years of two digits count from 1950; separators may be "/", "-", "." or none. Invalid when it isn't a date.
QDate dateFromText(const QString &text);
QTime timeFromText(const QString &text); // "7:05", "19:05" or "07:05PM"
// What is pasted from a table or a letter, without its line breaks and tabs.
QString singleLine(const QString &text);
// The texts that a number picture allows, half-typed ones included.
QRegularExpression pictureExpression(const QString &picture);
