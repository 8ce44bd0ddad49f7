// A text of several lines that can be edited. One that is stored as a single line is typed, pasted and copied as such, though it
// may be shown in lines of a given length.
#pragma once

#include <QPlainTextEdit>

class Memo : public QPlainTextEdit
{
    Q_OBJECT
public:
    enum Lines { One, Several }; // as which it is stored
    explicit Memo(Lines lines, QWidget *parent = nullptr, int wrap = 0); // after so many characters; 0 = by words

    QString line() const { return toPlainText().remove('\n'); }
    void setLine(const QString &line);
    void tidy(); // takes out what the user brought in that is no part of a line, as one step when it is undone

protected:
    QMimeData *createMimeDataFromSelection() const override;
    void insertFromMimeData(const QMimeData *source) override;
    void inputMethodEvent(QInputMethodEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void timerEvent(QTimerEvent *event) override;

private:
    QString wrapped(const QString &line) const;
    void beginWord();

    const Lines m_lines;
    const int m_wrap;
    bool m_broken = false; // Enter was pressed here: what comes next is a word of its own
};
