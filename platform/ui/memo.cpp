#include "platform/ui/memo.h"
#include "platform/ui/typedtext.h"

#include <QKeyEvent>
#include <QMimeData>
#include <QSignalBlocker>

Memo::Memo(Lines lines, QWidget *parent, int wrap) : QPlainTextEdit(parent), m_lines(lines), m_wrap(wrap)
{
    setTabChangesFocus(true);
    if (wrap) { // the lines shown are the field's own
        setLineWrapMode(NoWrap);
        setMinimumWidth(fontMetrics().averageCharWidth() * wrap);
    }
    if (lines == One)
        connect(this, &QPlainTextEdit::textChanged, this, &Memo::tidy);
    connect(this, &QPlainTextEdit::cursorPositionChanged, this, [this] { m_broken = false; });
}

void Memo::setLine(const QString &line)
{
    if (toPlainText() != wrapped(line))
        setPlainText(wrapped(line));
}

QString Memo::wrapped(const QString &line) const
{
    if (!m_wrap)
        return line;
    QStringList lines;
    for (qsizetype at = 0; at < line.size(); at += lines.last().size()) {
        lines << line.mid(at, m_wrap);
        if (lines.last().back().isHighSurrogate() && lines.last().size() > 1)
            lines.last().chop(1);
    }
    return lines.join('\n');
}

void Memo::tidy()
{
    static const QRegularExpression breaks("[\\r\\n\\t\\x{2028}\\x{2029}]");
    const auto line = [](const QString &lines) { return storable(lines).remove(breaks); };
    const QString raw = toPlainText(), shown = wrapped(line(raw));
    if (shown == raw)
        return;
    const QSignalBlocker quiet(this);
    QTextCursor cursor = textCursor();
    const QString ahead = line(raw.left(cursor.position()));
    undo();
    const QString undone = toPlainText();
    const auto [from, behind] = sharedEnds(undone, shown); // only what differs: that is where undoing leads back to
    cursor.setPosition(from);
    cursor.setPosition(int(undone.size()) - behind, QTextCursor::KeepAnchor);
    cursor.insertText(shown.mid(from, shown.size() - behind - from));
    cursor.setPosition(int(wrapped(ahead).size()));
    setTextCursor(cursor);
}

// Enter alone adds nothing, at the end of a text least of all. What replaces a selection stands in its place.
void Memo::beginWord()
{
    const QString ahead = toPlainText().left(textCursor().position()).remove('\n');
    if (std::exchange(m_broken, false) && !isReadOnly() && !textCursor().hasSelection() && !ahead.isEmpty()
        && !ahead.back().isSpace())
        insertPlainText(" ");
}

QMimeData *Memo::createMimeDataFromSelection() const
{
    if (m_lines == Several)
        return QPlainTextEdit::createMimeDataFromSelection();
    auto *copy = new QMimeData; // a shown line may end in the middle of a word
    copy->setText(textCursor().selectedText().remove(QChar::ParagraphSeparator));
    return copy;
}

void Memo::insertFromMimeData(const QMimeData *source)
{
    if (!source->hasText()) // Qt 6.4 would crash
        return;
    if (m_lines == Several)
        return QPlainTextEdit::insertFromMimeData(source);
    static const QRegularExpression breaks("\\s*[\\r\\n\\t\\x{2028}\\x{2029}]\\s*"), last(breaks.pattern() + "$");
    QString text = source->text(); // "10" above "20 drums" isn't 1020
    if (textCursor().selectionEnd() == document()->characterCount() - 1)
        text.remove(last); // as a spreadsheet's cell ends
    if (!text.isEmpty() && !text.front().isSpace())
        beginWord();
    insertPlainText(text.replace(breaks, " "));
}

void Memo::inputMethodEvent(QInputMethodEvent *event)
{
    if (!event->preeditString().isEmpty() || !event->commitString().isEmpty())
        beginWord();
    QPlainTextEdit::inputMethodEvent(event);
}

// Qt scrolls on after text was dragged out quickly, and would drag it once more: the next click would drop it there.
void Memo::timerEvent(QTimerEvent *event)
{
    if (QGuiApplication::mouseButtons() & Qt::LeftButton)
        return QPlainTextEdit::timerEvent(event);
    QMouseEvent release(QEvent::MouseButtonRelease, {}, {}, Qt::NoButton, Qt::NoButton, Qt::NoModifier);
    mouseReleaseEvent(&release); // which ends the scrolling
}

void Memo::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key();
    QTextCursor cursor = textCursor();
    if (m_lines == One && (key == Qt::Key_Return || key == Qt::Key_Enter)) {
        m_broken = !cursor.hasSelection();
        return;
    }
    if (!event->text().isEmpty() && event->text().front().isPrint() && key != Qt::Key_Space)
        beginWord();
    const bool back = key == Qt::Key_Backspace && cursor.atBlockStart(), ahead = key == Qt::Key_Delete && cursor.atBlockEnd();
    if (m_wrap && !cursor.hasSelection() && (back || ahead)) { // takes the character beyond a shown line break
        cursor.movePosition(back ? QTextCursor::PreviousCharacter : QTextCursor::NextCharacter);
        setTextCursor(cursor);
    }
    QPlainTextEdit::keyPressEvent(event);
}
