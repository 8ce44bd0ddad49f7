// What is wrong with an imported file: each finding in the user's language and in the system log's.
#pragma once

#include "commkit/common.h"

// One text in two languages.
struct Wording
{
    QString user, log;
    Wording() = default;
    Wording(const QString &same) : user(same), log(same) { }
    Wording(const QString &user, const QString &log) : user(user), log(log) { }
    bool isEmpty() const { return user.isEmpty(); }
};
inline Wording operator+(const Wording &a, const Wording &b)
{
    return {a.user + b.user, a.log + b.log};
}

// A text of a unit, filled with arguments that are worded themselves.
Wording worded(const Texts &texts, const QString &key, const QList<Wording> &arguments = {});

class Findings
{
public:
    Findings();

    void add(const QString &key, const Wording &text); // into the system log and the error log
    void note(const QString &text); // into the error log alone

    bool isEmpty() const { return m_keys.isEmpty(); }
    bool isFull() const; // so many that no one would read more
    const QStringList &keys() const { return m_keys; }
    const QString &errorLog() const { return m_errorLog; } // for the user, from its heading on

private:
    QStringList m_keys;
    QString m_errorLog;
};

// ---- Tests of single values
Wording tooLong(int most); // "at most 35 characters"
Wording refusedCharacters(const QString &number); // the characters that a telephone number can't hold, or nothing
bool fitsDecimal(const QString &value, int whole, int decimals); // a sign, digits, "." and digits
bool isDigits(const QString &value);
QDate fileDate(const QString &value); // yyyymmdd, slashes don't count; invalid when it is none
QString ordinal(int number); // 1st, 2nd, 3rd, 4th, 11th
