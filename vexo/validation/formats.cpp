/*
 * Checks a value against a picture or a list of choices, and names the characters that a text may
 * not hold. MatchFormat tries the fixed patterns first, then times, dates, locations and numbers,
 * and takes whatever is left as a mask. The Chk functions share offending(), which returns a
 * message, or an empty text when there is nothing to refuse. ValidChar and readCharacterMap work
 * on one character map, which is filled at its first use and kept.
 */
#include "vexo/validation/formats.h"
#include "commkit/common.h"

#include <bitset>
#include <QCoreApplication>
#include <QDate>
#include <QFile>
#include <QRegularExpression>

namespace {

const Texts texts("vexo_validator.lng");

// Takes the ten ASCII digits only, where QChar::isDigit would also accept those of other scripts.
bool isDigit(QChar c)
{
    return c >= '0' && c <= '9';
}

bool isTime(const QString &value)
{
    return value.size() == 4 && std::all_of(value.begin(), value.end(), isDigit) && value.left(2).toInt() < 24
        && value.mid(2).toInt() < 60;
}

bool isDate(const QString &value, const QString &picture)
{
    if (value.size() != picture.size())
        return false;
    // Two-digit years below 50 belong to this century: "491231" is read as 2049 and "500101" as
    // 1950. Letters turn into 0 here, but QDate refuses them afterwards.
    const QString century = picture == "YYMMDD" ? (value.left(2).toInt() < 50 ? "20" : "19") : "";
    return QDate::fromString(century + value, "yyyyMMdd").isValid();
}

// The value names the file to look in, so only two plain characters may do that.
bool isLocation(const QString &value)
{
    static const QRegularExpression code("\\A[A-Za-z0-9]{2}");
    if (value.size() != 5 || !code.match(value).hasMatch())
        return false;
    QFile file(QCoreApplication::applicationDirPath() + "/portcode/" + value.left(2) + ".PRT");
    // Without a list for these two characters only "XXXXX" passes; where a list exists, the value
    // must begin one of its lines, in the same letter case.
    if (!file.open(QIODevice::ReadOnly))
        return value == "XXXXX";
    while (!file.atEnd())
        if (QString::fromUtf8(file.readLine()).left(5) == value)
            return true;
    return false;
}

// "9(13)v99" allows 13 digits, a point and 2 digits, with a sign before them.
struct NumberPicture
{
    int whole = -1, decimals = 0; // whole is -1 when it is no picture of a number

    explicit NumberPicture(const QString &picture)
    {
        const qsizetype bracket = picture.indexOf(")v9");
        bool ok = picture.startsWith("9(") && bracket > 2;
        const int digits = ok ? picture.mid(2, bracket - 2).toInt(&ok) : 0;
        // In "9(13)v99" the bracket is at 4 and the size is 8, which leaves 2 decimals. The next
        // test counts the nines outside the brackets, less the leading one, to make sure that
        // nothing but nines follows the "v".
        decimals = int(picture.size() - bracket - 2);
        if (ok && picture.count('9') - picture.mid(2, bracket - 2).count('9') - 1 == decimals)
            whole = digits;
    }
    // "-12.5" has its point at 3, so 2 digits stand before it and 1 behind. Without a point the
    // count behind is -1, which always fits. A lone sign fits too, as it must while the user is
    // still typing.
    bool fits(const QString &value) const
    {
        const qsizetype start = value.startsWith('+') || value.startsWith('-') ? 1 : 0;
        qsizetype point = value.indexOf('.');
        if (point < 0)
            point = value.size();
        for (qsizetype i = start; i < value.size(); ++i)
            if (i != point && !isDigit(value.at(i)))
                return false;
        return point - start <= whole && value.size() - point - 1 <= decimals;
    }
};

bool fitsMask(const QString &value, const QString &mask)
{
    QString pattern;
    for (qsizetype i = 0; i < mask.size(); ++i) {
        const QChar c = mask.at(i);
        // The search starts two places on, so a set holds at least one character; a "[" that is
        // never closed stands for itself.
        const qsizetype end = c == '[' ? mask.indexOf(']', i + 2) : -1;
        if (end > 0) {
            // Escaping comes before "!" becomes "^", or the negation would be escaped as well:
            // "[!a-z]" must end as "[^a-z]".
            QString set = mask.mid(i + 1, end - i - 1).replace('\\', "\\\\").replace('^', "\\^");
            if (set.startsWith('!'))
                set[0] = '^';
            pattern += '[' + set + ']';
            i = end;
        } else {
            pattern += c == '*' ? ".*" : c == '?' ? "." : QRegularExpression::escape(QString(c));
        }
    }
    const QRegularExpression whole(
        "\\A(?:" + pattern + ")\\z", QRegularExpression::CaseInsensitiveOption | QRegularExpression::DotMatchesEverythingOption);
    return whole.match(value).hasMatch();
}

// The characters of "vexo_char.map": a code of four hexadecimal digits a line, or a range such as 0020-007E.
struct CharacterMap
{
    std::bitset<0x10000> allowed;

    void read()
    {
        // Clearing first means that a map which can't be opened allows no character at all.
        allowed.reset();
        QFile site(ServerPath + "vexo_char.map"), own(":/data/vexo_char.map");
        QFile &file = !ServerPath.isEmpty() && site.exists() ? site : own;
        if (!file.open(QIODevice::ReadOnly))
            return;
        while (!file.atEnd()) {
            // A line with a single code is a range from that code to itself, as first() and last()
            // are then the same item. 0020-007E allows 95 characters.
            const QList<QByteArray> range = file.readLine().trimmed().split('-');
            bool first = false, last = false;
            const uint from = range.first().toUInt(&first, 16), to = range.last().toUInt(&last, 16);
            if (first && last)
                for (uint c = from; c <= qMin(to, 0xFFFFu); ++c)
                    allowed.set(c);
        }
    }
};

CharacterMap &characters()
{
    static CharacterMap map = [] {
        CharacterMap fresh;
        fresh.read();
        return fresh;
    }();
    return map;
}

// Lists the characters that aren't allowed, each as often as it occurs; line breaks once.
template <typename Allowed>
QString offending(const QString &text, Allowed allowed, bool nameLineBreaks = true)
{
    QStringList items;
    bool lineBreak = false;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const QChar c = text.at(i);
        if (allowed(c))
            continue;
        // The index moves on by one more, so that the second half isn't listed again.
        if (c.isHighSurrogate()) // half of a character: both are shown, or the user sees neither
            items << text.mid(i++, 2);
        else if (!nameLineBreaks || (c != '\n' && c != '\r'))
            items << nameOf(c);
        else if (!std::exchange(lineBreak, true))
            items << texts("ERR_STR_ENTER");
    }
    return items.isEmpty() ? QString() : texts("ERR_INVALID_CHAR") + items.join(", ");
}

}

bool MatchFormat(const QString &value, const QString &picture)
{
    // These must be looked up before the mask, which would compare a name such as "MREFNO" with
    // the value letter by letter.
    static const QHash<QString, QRegularExpression> patterns {
        {"NNNNNNNN-NNN", QRegularExpression("\\A\\d{8}-[A-Z0-9]\\d{2}\\z")},
        {"N", QRegularExpression("\\w")},
        {"AIR_MREFNO", QRegularExpression("\\A([A-Z0-9]{2} |[A-Z0-9] [A-Z0-9]| [A-Z0-9]{2}|[A-Z0-9]{3})-[A-Z0-9]{8}\\z")},
        {"MREFNO", QRegularExpression("\\A[A-Z0-9]{2,3}-[A-Z0-9]{8}\\z")},
        {"AIR_MREF", QRegularExpression("\\A[A-Z0-9]{3,8}\\z")},
        {"NON_AIR_MREF", QRegularExpression("\\w")},
        {"ChkLoCase", QRegularExpression("[a-z]")},
    };
    if (const auto pattern = patterns.constFind(picture); pattern != patterns.constEnd())
        return pattern->match(value).hasMatch();
    if (picture == "HHMM")
        return isTime(value);
    if (picture == "YYMMDD" || picture == "CCYYMMDD")
        return isDate(value, picture);
    if (picture == "XXXXX")
        return isLocation(value);
    if (const NumberPicture number(picture); number.whole >= 0)
        return number.fits(value);
    return fitsMask(value, picture);
}

// For an empty value the occurrence alone decides and the choices aren't consulted.
bool MatchChoices(char occurrence, const QString &value, const QStringList &choices)
{
    return value.isEmpty() ? occurrence == 'O' || occurrence == 'C' : choices.contains(value);
}

QString ChkEnglish(const QString &text)
{
    // One visible character beyond 255 is enough for a general message; only without such a one
    // are the refused characters listed singly.
    for (const QChar c : text)
        if (c.unicode() > 255 && !isUnseen(c))
            return texts("ERR_NOT_BILINGUAL");
    return offending(text, [](QChar c) {
        const ushort code = c.unicode();
        return (code >= 32 && code <= 126) || code == 9 || code == 133 || (code >= 160 && code <= 255);
    });
}

QString ChkUnicode(const QString &text)
{
    return offending(text, ValidChar);
}

QString ChkContactNo(const QString &text)
{
    return offending(text, isTelephoneCharacter, false);
}

bool ValidChar(QChar c)
{
    return characters().allowed.test(c.unicode());
}

void readCharacterMap()
{
    characters().read();
}

// Each break becomes one blank, so "\r\n" leaves two and the length stays the same.
QString removeLFCR(QString text)
{
    return text.replace('\r', ' ').replace('\n', ' ');
}
