/*
 * Collects what is wrong with a file and tests single values. A fault is worded for the user and
 * for the system log at once, and arguments stay in the language they belong to. Findings::add
 * fills keys, error log and system log, note the error log alone; the keys decide whether there
 * are findings at all.
 */
#include "vximp/findings.h"

namespace {

const Texts texts("VXImp_Common.lng");
constexpr int mostFindings = 1000, longestLog = 1000000, mostCharacters = 20;

}

Wording worded(const Texts &unit, const QString &key, const QList<Wording> &arguments)
{
    QVariantList user, log;
    for (const Wording &argument : arguments) {
        user << argument.user;
        log << argument.log;
    }
    return {unit.in(gsUserLang, key, user), unit.in(gsSysLang, key, log)};
}

Findings::Findings()
{
    static const Texts heading("VXImp_Init.lng");
    // faultsOf knows the heading by the "=" at its end.
    m_errorLog = heading("FFILE_ERROR") + "\n" + QString(21, '=');
}

void Findings::add(const QString &key, const Wording &text)
{
    m_keys << key;
    Host::instance().data->log(text.log, "VEXO", "IMPORT", false);
    note(text.user);
}

void Findings::note(const QString &text)
{
    m_errorLog += "\n\r" + text;
}

bool Findings::isFull() const
{
    return m_keys.size() >= mostFindings || m_errorLog.size() > longestLog;
}

Wording tooLong(int most)
{
    return worded(texts, "INVALID_LENGTH", {QString::number(most)});
}

Wording refusedCharacters(const QString &number)
{
    QStringList refused;
    for (const QChar c : number) {
        if (!isTelephoneCharacter(c))
            refused << nameOf(c);
        if (refused.size() == mostCharacters)
            break;
    }
    return refused.isEmpty() ? Wording() : worded(texts, "ERR_INVALID_CHAR") + Wording(refused.join(", "));
}

bool isDigits(const QString &value)
{
    // True for an empty string, too. ASCII digits alone pass, unlike with QChar::isDigit.
    return std::all_of(value.begin(), value.end(), [](QChar c) { return c >= '0' && c <= '9'; });
}

bool fitsDecimal(const QString &value, int whole, int decimals)
{
    // With whole = 3 and decimals = 2, "-123.45" and ".5" pass; "1234" is too long and "." has no
    // digit. Without a point, left(-1) gives the whole string; a second point fails isDigits.
    const QString number = value.startsWith('+') || value.startsWith('-') ? value.mid(1) : value;
    const qsizetype point = number.indexOf('.');
    const QString before = number.left(point), after = point < 0 ? QString() : number.mid(point + 1);
    return before.size() <= whole && after.size() <= decimals && isDigits(before) && isDigits(after)
        && before.size() + after.size() > 0;
}

QDate fileDate(const QString &value)
{
    // "2024/01/31 12:00" becomes "20240131": what follows the date is cut off.
    return QDate::fromString(QString(value).remove('/').left(8), "yyyyMMdd");
}

QString ordinal(int number)
{
    // 112 / 10 % 10 is 1, a teen, hence "112th"; 22 gives 2 there and ends in "nd".
    const int last = number % 10;
    const bool teen = number / 10 % 10 == 1;
    return QString::number(number) + (teen || last == 0 || last > 3 ? "th" : last == 1 ? "st" : last == 2 ? "nd" : "rd");
}
