// A text of several lines that can be edited. One that is stored as a single line is pasted and copied as such.
#pragma once

#include <QMimeData>
#include <QPlainTextEdit>
#include <QRegularExpression>

class Memo : public QPlainTextEdit
{
public:
    enum Lines { One, Several }; // as which it is stored
    explicit Memo(Lines lines, QWidget *parent = nullptr) : QPlainTextEdit(parent), m_lines(lines) { }

protected:
    QMimeData *createMimeDataFromSelection() const override
    {
        if (m_lines == Several)
            return QPlainTextEdit::createMimeDataFromSelection();
        auto *copy = new QMimeData; // a shown line may end in the middle of a word
        copy->setText(textCursor().selectedText().remove(QChar::ParagraphSeparator));
        return copy;
    }
    void insertFromMimeData(const QMimeData *source) override
    {
        if (!source->hasText()) // Qt 6.4 would crash
            return;
        if (m_lines == Several)
            return QPlainTextEdit::insertFromMimeData(source);
        static const QRegularExpression breaks("\\s*[\\r\\n\\t\\x{2028}\\x{2029}]\\s*"), last(breaks.pattern() + "$");
        QString text = source->text(); // "10" above "20 drums" isn't 1020
        if (textCursor().selectionEnd() == document()->characterCount() - 1)
            text.remove(last); // as a spreadsheet's cell ends
        insertPlainText(text.replace(breaks, " "));
    }

private:
    const Lines m_lines;
};
