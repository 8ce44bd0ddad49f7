// The program's one exception: a text that can be shown to the user, the same for the system log in the language of that, and
// for the developer's eye what() adds the detail.
#pragma once

#include <QString>
#include <exception>

class Error : public std::exception
{
public:
    explicit Error(const QString &text, const QString &detail = {}, const QString &log = {})
        : m_text(text), m_log(log.isEmpty() ? text : log), m_bytes((detail.isEmpty() ? text : text + "\n" + detail).toUtf8())
    { }

    const QString &text() const { return m_text; }
    const QString &log() const { return m_log; }
    const char *what() const noexcept override { return m_bytes.constData(); }

private:
    QString m_text, m_log;
    QByteArray m_bytes;
};

// The database can't work at the moment: it is away, locked, or its disk is full. The same may succeed later.
class Outage : public Error
{
public:
    using Error::Error;
    explicit Outage(const Error &error) : Error(error) { }
};

// The few errors of this layer that are a user's business, by their key in platform.lng. It knows no languages itself: the
// next layer sets what does.
extern Error (*userError)(const char *key, const QString &argument);
