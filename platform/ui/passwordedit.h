// A password that can be entered, but not read: dots stand for a stored one while nothing is typed. Backspace on the dots erases
// it, unless it was meant for what was typed there just before.
//
//     password->setStored(!row.isNull("POP3PWD"));
//     ...
//     if (password->isTouched())
//         row.setText("POP3PWD", encrypted(password->text())); // it was erased, or there is a new one
#pragma once

#include <QKeyEvent>
#include <QLineEdit>

class PasswordEdit : public QLineEdit
{
public:
    explicit PasswordEdit(QWidget *parent = nullptr) : QLineEdit(parent)
    {
        setEchoMode(Password);
        connect(this, &QLineEdit::textEdited, this, [this] { m_isTyping = true; });
    }
    void setStored(bool stored)
    {
        clear();
        setPlaceholderText(stored ? QString(8, QChar(0x2022)) : QString());
        m_isErased = m_isTyping = false;
    }
    bool isTouched() const { return m_isErased || hasText(); }
    bool isFilled() const { return hasText() || !placeholderText().isEmpty(); }

protected:
    void keyPressEvent(QKeyEvent *event) override
    {
        const bool erases = event->key() == Qt::Key_Backspace || event->key() == Qt::Key_Delete;
        if (erases && !isReadOnly() && !m_isTyping && text().isEmpty() && !placeholderText().isEmpty()) {
            m_isErased = true;
            setPlaceholderText({});
            emit textEdited({});
        }
        QLineEdit::keyPressEvent(event);
    }
    void focusOutEvent(QFocusEvent *event) override
    {
        m_isTyping = false;
        QLineEdit::focusOutEvent(event);
    }

private:
    bool hasText() const { return !text().trimmed().isEmpty(); } // blanks are no password
    bool m_isErased = false;
    bool m_isTyping = false; // something was typed since the user came here
};
