// A password that can be entered, but not read: dots stand for a stored one until something is typed.
//
//     password->setStored(!row.isNull("POP3PWD"));
//     ...
//     if (password->isTouched())
//         row.setText("POP3PWD", encrypted(password->text())); // Backspace has emptied it, or there is a new one
#pragma once

#include <QKeyEvent>
#include <QLineEdit>

class PasswordEdit : public QLineEdit
{
public:
    explicit PasswordEdit(QWidget *parent = nullptr) : QLineEdit(parent)
    {
        setEchoMode(Password);
        connect(this, &QLineEdit::textEdited, this, [this] { touch(); });
    }
    void setStored(bool stored)
    {
        clear();
        setPlaceholderText(stored ? QString(8, QChar(0x2022)) : QString());
        m_touched = false;
    }
    bool isTouched() const { return m_touched; }
    bool isFilled() const { return !text().isEmpty() || !placeholderText().isEmpty(); }

protected:
    void keyPressEvent(QKeyEvent *event) override
    {
        const bool erases = event->key() == Qt::Key_Backspace || event->key() == Qt::Key_Delete;
        if (erases && !isReadOnly() && !placeholderText().isEmpty()) {
            touch();
            emit textEdited({});
        }
        QLineEdit::keyPressEvent(event);
    }

private:
    void touch()
    {
        m_touched = true;
        setPlaceholderText({});
    }
    bool m_touched = false;
};
