#include "platform/ui/lineinput.h"
#include "platform/data/error.h"

#include <QDropEvent>
#include <QHelpEvent>
#include <QSignalBlocker>
#include <QToolTip>

LineInput::LineInput(QLineEdit &edit, bool repeats) : Input(edit, repeats), m_edit(edit)
{
    connect(&edit, &QLineEdit::textEdited, this, [this] {
        if (m_edit.hasSelectedText() && !m_edit.isRedoAvailable())
            m_edit.deselect(); // Qt leaves a wrong selection when something is done again
        takeLine();
    });
    connect(&edit, &QLineEdit::textChanged, this, [this] { m_before = m_edit.text(); });
    connect(&edit, &QLineEdit::cursorPositionChanged, this, [this] { m_cut.clear(); });
    edit.installEventFilter(this);
}

void LineInput::display(const QString &text)
{
    m_before = text;
    m_cut.clear();
    if (m_edit.text() == text)
        return;
    m_edit.setText(text);
    m_edit.setCursorPosition(0);
}

void LineInput::enter(const QString &text)
{
    const QSignalBlocker quiet(m_edit);
    display(text);
    m_before = lastText();
    takeLine();
}

void LineInput::takeBack(const QString &text)
{
    m_edit.setText(text);
    m_edit.selectAll(); // the next word replaces it
}

void LineInput::catchUp()
{
    if (m_edit.isReadOnly() || m_edit.text() == lastText())
        return;
    m_before = lastText();
    takeLine();
}

void LineInput::forgetEdits()
{
    const QSignalBlocker quiet(m_edit);
    const int caret = m_edit.cursorPosition();
    m_edit.setText(m_edit.text());
    m_edit.setCursorPosition(caret);
}

// A window without any focus has just lost it to a command that may yet be called off.
bool LineInput::isTyping() const
{
    const QWidget *typing = m_edit.window()->focusWidget();
    return !typing || typing == &m_edit;
}

void LineInput::takeLine()
{
    const QSignalBlocker quiet(m_edit);
    const QString text = applyRules();
    m_before = text;
    take(text);
}

// A number that was pasted or typed over the one with which it begins looks as if it went on behind that.
bool LineInput::isReplaced()
{
    const bool isTypedBehind = m_edit.text().size() == m_before.size() + 1;
    if (!m_rules.isNumber() || m_before.isEmpty() || !m_edit.text().startsWith(m_before) || isTypedBehind)
        return false;
    m_edit.undo();
    const bool wasSelected = m_edit.selectedText() == m_before;
    while (m_edit.isRedoAvailable())
        m_edit.redo();
    m_edit.deselect(); // Qt leaves a wrong selection then
    return wasSelected;
}

QString LineInput::applyRules()
{
    const QString before = m_before, raw = m_edit.text();
    if (m_edit.isRedoAvailable()) { // the user has undone something: that stood there before, however long
        if (m_edit.cursorPosition() > raw.size()) // Qt can leave it there
            m_edit.end(false);
        emit cutOff(nullptr);
        return raw;
    }
    const QString kept = isReplaced() ? QString() : before; // and typed on behind it
    TypedLine line = m_rules.cleaned(kept, {raw, m_edit.cursorPosition(), m_cut});
    if (m_rules.exceeds(line.text, before)) {
        emit exceeded();
        if (m_edit.text() != raw) // taken back
            return m_edit.text();
    }
    line = m_rules.taken(before, line);
    if (line.text == before && kept != before)
        line.caret = -1; // what is pasted next replaces it, too
    m_cut = line.cut;
    if (line.isCutOff || m_rules.bringsEnd(kept, line))
        emit cutOff(line.isCutOff ? line.refusal : nullptr);
    if (line.refusal)
        tell(userError(line.refusal, {}).text());
    replace(line.text);
    if (line.text != raw && line.caret >= 0)
        m_edit.setCursorPosition(line.caret);
    return line.text;
}

// What the user did and what becomes of it are one step when it is undone.
void LineInput::replace(const QString &text)
{
    if (m_edit.text() != text)
        m_edit.undo();
    const QString undone = m_edit.text();
    if (undone == text)
        return;
    auto [from, behind] = sharedEnds(undone, text);
    if (m_edit.selectionStart() >= 0) { // undoing will select it again
        from = qMin(from, m_edit.selectionStart());
        behind = qBound(0, int(undone.size()) - m_edit.selectionEnd(), behind);
    }
    m_edit.setSelection(from, int(undone.size()) - behind - from);
    m_edit.insert(text.mid(from, text.size() - behind - from));
}

bool LineInput::eventFilter(QObject *, QEvent *event)
{
    const auto *key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event) : nullptr;
    // What is typed behind a refused point ends in another field, and with these keys even where nothing is left to delete.
    if ((key && (key->key() == Qt::Key_Backspace || key->key() == Qt::Key_Delete))
        || (event->type() == QEvent::FocusOut && !isTyping()))
        m_cut.clear();
    if (key && key->key() == Qt::Key_Comma && key->modifiers().testFlag(Qt::KeypadModifier) && m_rules.isNumber()) {
        if (!m_edit.isReadOnly()) // many keypads have a comma where others have the decimal point
            m_edit.insert(".");
        return true;
    }
    if (event->type() == QEvent::ToolTip && m_edit.echoMode() == QLineEdit::Normal
        && m_edit.fontMetrics().horizontalAdvance(m_edit.text()) > m_edit.contentsRect().width() - 8) {
        // A text that is longer than its field shows whole.
        QToolTip::showText(static_cast<QHelpEvent *>(event)->globalPos(), Qt::convertFromPlainText(m_edit.text()), &m_edit);
        return true;
    }
    if (event->type() == QEvent::Drop) { // stays where it came from, too: the field may take only a part of it
        m_edit.event(event);
        static_cast<QDropEvent *>(event)->setDropAction(Qt::CopyAction);
        return true;
    }
    return false;
}
