/*
 * Gives different controls one way to exchange text. show() puts a text in silently, enter() puts
 * it in as if typed, and changes the user makes in a memo or tick box reach take() through the
 * control's signals. take() compares with the text last shown or taken and emits typed() if it
 * differs, or in any case where m_repeats is set.
 */
#include "platform/ui/input.h"
#include "platform/data/value.h"
#include "platform/ui/field.h"
#include "platform/ui/lineinput.h"
#include "platform/ui/listinput.h"
#include "platform/ui/memo.h"

#include <QCheckBox>
#include <QSignalBlocker>
#include <QToolTip>

namespace {

class MemoInput : public Input
{
public:
    explicit MemoInput(Memo &memo) : Input(memo), m_memo(memo)
    {
        connect(&memo, &Memo::textChanged, this, [this] { take(text()); });
    }
    QString text() const override { return m_memo.line(); }
    // With its signals on, the memo would call take() through textChanged before tidy() is done.
    // The text is read back at the end, so that what is reported is what the memo then holds, not
    // the argument.
    void enter(const QString &text) override
    {
        const QSignalBlocker quiet(m_memo);
        display(text);
        m_memo.tidy();
        take(this->text());
    }
    void setReadOnly(bool readOnly) override { m_memo.setReadOnly(readOnly); }
    void forgetEdits() override { m_memo.document()->clearUndoRedoStacks(); }

protected:
    void display(const QString &text) override { m_memo.setLine(text); }

private:
    Memo &m_memo;
};

class TickInput : public Input
{
public:
    TickInput(QCheckBox &tick, const QString &values) : Input(tick, true), m_tick(tick), m_values(values.split(','))
    {
        connect(&tick, &QCheckBox::clicked, this, [this] { take(text()); });
    }
    // With "True,False" a ticked box gives "True"; if there is only one value, an unticked box
    // gives an empty text.
    QString text() const override { return m_values.value(m_tick.isChecked() ? 0 : 1); }

protected:
    void display(const QString &text) override { m_tick.setChecked(sameText(text, m_values.first())); }

private:
    QCheckBox &m_tick;
    const QStringList m_values; // ticked, not ticked
};

}

Input *Input::of(QWidget *control, const FieldSpec &spec)
{
    if (auto *edit = qobject_cast<QLineEdit *>(control))
        return new LineInput(*edit, spec.kind == FieldKind::Password);
    if (auto *memo = qobject_cast<Memo *>(control))
        return new MemoInput(*memo);
    if (auto *list = qobject_cast<QComboBox *>(control))
        return new ListInput(*list, !spec.chosen);
    // A control that is none of the above must be a QCheckBox, as the static_cast checks nothing.
    return new TickInput(*static_cast<QCheckBox *>(control), *spec.items ? spec.items : "True,False");
}

void Input::show(const QString &text)
{
    const QSignalBlocker quiet(m_control);
    m_taken = text;
    display(text);
}

void Input::enter(const QString &text)
{
    const QSignalBlocker quiet(m_control);
    display(text);
    take(text);
}

void Input::take(const QString &text)
{
    if (text == m_taken && !m_repeats)
        return;
    // This mutes the control, not typed(): what a receiver changes in the control doesn't come
    // back as typing.
    const QSignalBlocker quiet(m_control);
    m_taken = text;
    emit typed(text);
}

void Input::tell(const QString &text) const
{
    QToolTip::showText(m_control.mapToGlobal(QPoint(0, m_control.height() / 2)), text, &m_control);
}
