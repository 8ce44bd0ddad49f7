#include "platform/ui/typedtext.h"
#include "platform/data/value.h"

static int fullYear(int year)
{
    return year < 50 ? year + 2000 : year < 100 ? year + 1900 : year;
}

QDate dateFromText(const QString &text, const QDate &today)
{
    static const QRegularExpression form("^\\s*(\\d{4}|\\d{2})([/.-]?)(\\d{1,2})\\2(\\d{1,2})\\s*$");
    const auto match = form.match(text);
    if (!match.hasMatch() || (match.captured(2).isEmpty() && strip(text).size() != 8))
        return {};
    const int first = match.captured(1).toInt(), month = match.captured(3).toInt(), last = match.captured(4).toInt();
    const QDate date(fullYear(first), month, last);
    const bool hasShortYear = match.capturedLength(1) == 2 && match.capturedLength(4) == 2;
    const QDate dayFirst = hasShortYear ? QDate(fullYear(last), month, first) : QDate();
    return dayFirst.isValid() && qAbs(today.daysTo(dayFirst)) < qAbs(today.daysTo(date)) ? QDate() : date;
}

QTime timeFromText(const QString &text)
{
    static const QRegularExpression form("^\\s*(\\d{1,2}):(\\d\\d)\\s*([AP]M)?\\s*$", QRegularExpression::CaseInsensitiveOption);
    const auto match = form.match(text);
    const int hour = match.captured(1).toInt(), minute = match.captured(2).toInt();
    if (!match.hasMatch() || (match.hasCaptured(3) && (hour < 1 || hour > 12)))
        return {};
    if (!match.hasCaptured(3))
        return QTime(hour, minute);
    return QTime(hour % 12 + (sameText(match.captured(3), "PM") ? 12 : 0), minute);
}

QString storable(const QString &text)
{
    static const QRegularExpression unseen("\\p{Cf}");
    QString whole = text;
    if (!text.isValidUtf16() || text.contains(QChar(0))) {
        whole.clear();
        for (const uint c : text.toUcs4()) // a half becomes a replacement character
            if (c && c != QChar::ReplacementCharacter)
                whole += QChar::fromUcs4(c);
    }
    return whole.remove(unseen);
}

QString singleLine(const QString &text)
{
    static const QRegularExpression breaks("\\s*[\\r\\n\\t\\x{2028}\\x{2029}]\\s*");
    QString line = storable(text);
    return line.contains(breaks) ? line.replace(breaks, " ").trimmed() : line;
}

QRegularExpression pictureExpression(const QString &picture)
{
    static const QRegularExpression form("^(u?)9\\((\\d+)\\)(?:v(9+))?$");
    const auto match = form.match(picture);
    if (!match.hasMatch())
        return {};
    const qsizetype decimals = match.captured(3).size();
    return QRegularExpression(QStringLiteral("^%1\\d{0,%2}%3$")
                                  .arg(match.captured(1).isEmpty() ? "[+-]?" : "", match.captured(2),
                                      decimals ? QStringLiteral("(\\.\\d{0,%1})?").arg(decimals) : QString()));
}

QString padded(const QString &number, const char *picture)
{
    const qsizetype decimals = QString(picture).section('v', 1).size();
    if (!decimals || number.isEmpty())
        return number;
    const QString whole = number.section('.', 0, 0), fraction = number.section('.', 1);
    return whole + "." + fraction.leftJustified(decimals, '0');
}

std::pair<int, int> sharedEnds(const QString &a, const QString &b)
{
    const auto [from, to] = std::mismatch(a.begin(), a.end(), b.begin(), b.end());
    const auto end = std::mismatch(a.rbegin(), std::reverse_iterator(from), b.rbegin(), std::reverse_iterator(to)).first;
    return {int(from - a.begin()) - (from != a.begin() && from[-1].isHighSurrogate()),
        int(end - a.rbegin()) - (end != a.rbegin() && end[-1].isLowSurrogate())};
}

bool LineRules::exceeds(const QString &text, const QString &before) const
{
    return limit && text.size() > qMax(qsizetype(limit), before.size());
}

// "18250.000" is 18250, while a whole number's "250.000" may be more.
QString LineRules::withoutZeros(const QString &number) const
{
    static const QRegularExpression decimal("^[+-]?(\\d+|\\d{1,3}(,\\d{3})+)\\.\\d+$"), zeros("\\.?0+$");
    return decimal.match(number).hasMatch() && !mayGroup(number) ? QString(number).remove(zeros) : number;
}

static QString withoutCommas(const QString &number)
{
    static const QRegularExpression grouped("^[+-]?[1-9]\\d{0,2}(,\\d{3})+(\\.\\d*)?$");
    return grouped.match(number).hasMatch() ? QString(number).remove(',') : number;
}

// As one line. Blanks around what was pasted neither spoil a number nor push out the end of a text. A number that was pasted over
// another one loses the commas and last zeros for which there is no room; typed ones stay, as digits may follow.
TypedLine LineRules::cleaned(const QString &before, const TypedLine &line) const
{
    const QString rest = line.text.mid(line.caret);
    const QString behind = before.endsWith(rest) ? rest : QString(); // else the program has set it
    QString now = singleLine(line.text.chopped(behind.size()));
    const int from = sharedEnds(before.chopped(behind.size()), now).first;
    const QString tight = now.trimmed();
    if (tight.size() > from && (isNumber() || exceeds(now + behind, before)))
        now = tight;
    const bool replaces = isNumber() && behind.isEmpty() && now.size() > from + 1 && (before.isEmpty() || before.size() > from);
    if (replaces && (!fits(now) || exceeds(now, before)))
        now = withoutZeros(now);
    if (const QString bare = withoutCommas(now); replaces && exceeds(now, before) && fits(bare) && !exceeds(bare, before))
        now = bare;
    return {now + behind, int(now.size()), line.cut};
}

// "650kg" is 650, while "65o" may be 650, too.
QString LineRules::plain(const QString &text) const
{
    static const QRegularExpression unit("(?<=[\\d.])(?![oOI]+$)[^\\d\\s.,]\\D*$");
    if (!isNumber() || fits(text))
        return text;
    const QString plain = withoutZeros(withoutCommas(QString(text).remove(unit)));
    return fits(plain) && !exceeds(plain, {}) ? plain : text;
}

bool LineRules::mayGroup(const QString &text) const
{
    static const QRegularExpression points("^[+-]?[1-9]\\d{0,2}(\\.\\d{3})+(\\.\\d{0,2})?$");
    return !fits(text) && points.match(text).hasMatch() && fits(QString(text).remove('.'));
}

bool LineRules::isUnclear(const QString &text) const
{
    static const QRegularExpression commas("^[+-]?[\\d.]*,[\\d.,]*$");
    return mayGroup(text) || (!fits(text) && commas.match(text).hasMatch());
}

// "12.5" is 12, never 125: a refused point takes along what is typed behind it. With "1.250,00" it comes back. A pasted "1.250 kg"
// isn't 1: only decimals go with their point.
TypedLine LineRules::withoutPoint(TypedLine line, int from) const
{
    static const QRegularExpression decimals("^\\.\\d*$");
    const QString cut = std::exchange(line.cut, {}), whole = QString(line.text).insert(from, cut);
    if (isUnclear(whole)) {
        line.text = whole;
        line.caret += int(cut.size());
        return line;
    }
    const int point = cut.isEmpty() ? int(line.text.indexOf('.', from)) : from;
    const auto isRefused = [&] {
        return decimals.match(line.text.mid(point, line.caret - point)).hasMatch()
            && !fits(line.text.left(point + 1) + line.text.mid(line.caret));
    };
    if (point >= 0 && point < line.caret && (!cut.isEmpty() || isRefused())) {
        line.cut = cut + line.text.mid(point, line.caret - point);
        line.text.remove(point, line.caret - point);
        line.caret = point;
    }
    return line;
}

// A letter behind a digit stands where it was typed, and what follows it does, too: "6p50" is neither 650 nor 6050. So does one in
// front that looks like a digit: "l250" isn't 250. Blanks and "'" group thousands.
bool LineRules::goesOn(const QString &text) const
{
    static const QRegularExpression form("^[+-]?([\\d.,]*\\d[\\d.,]*[^\\d\\s.,'\u2019]|[lIoO])");
    return isNumber() && form.match(text).hasMatch();
}

// A correction in the middle doesn't, nor do a number's decimals and unit behind digits that it didn't take.
bool LineRules::bringsEnd(const QString &before, const TypedLine &line) const
{
    const auto [from, behind] = sharedEnds(before, line.text);
    const bool isInside = behind && line.caret < line.text.size(), isBehind = isNumber() && from && from == before.size();
    return line.text != before && !isInside && !isBehind;
}

// Above the limit a text loses the end of what was typed or pasted. A number takes all of it or nothing.
TypedLine LineRules::taken(const QString &before, TypedLine line) const
{
    const QString old = before.chopped(line.text.size() - line.caret);
    const int from = sharedEnds(old, line.text.left(line.caret)).first;
    const QString piece = line.text.mid(from, line.caret - from);
    if (upperCase && line.text.toUpper().size() == line.text.size())
        line.text = line.text.toUpper();
    const QString typed = line.text;
    if (old.size() > from)
        line.cut.clear();
    if (line.cut.isEmpty() && (piece.size() == 1 || goesOn(before)) && goesOn(line.text)) {
        if (!piece.isEmpty() && fits(plain(line.text)))
            line.refusal = "NOT_TAKEN"; // goes when the user leaves the field
        return line;
    }
    if (isNumber())
        line = withoutPoint(line, from);
    if (isUnclear(line.text))
        return line;

    const bool foreign = ascii && std::any_of(piece.begin(), piece.end(), [](QChar c) { return c.unicode() > 127; });
    const bool refused = foreign || (isNumber() && exceeds(line.text, before))
        || (!fits(line.text) && (!piece.isEmpty() || fits(before))); // of a stored one that doesn't fit, digits can be deleted
    if (refused || line.text != typed) {
        static const QRegularExpression digits("^\\.?\\d+(\\.\\d+)?$"), digit("\\p{Nd}"), noLoss("^\\.0*$");
        const bool whole = !line.cut.isEmpty() && !fits("0."), tooMany = isNumber() && digits.match(piece).hasMatch();
        line.refusal = whole ? "NO_DECIMALS" : tooMany ? "TOO_MANY_DIGITS" : "NOT_TAKEN";
        const QString lost = whole && !refused ? line.cut : before.left(from).contains('.') ? '.' + piece : piece;
        line.isCutOff = isNumber() && (whole || piece.contains(digit)) && !noLoss.match(lost).hasMatch();
    }
    if (refused)
        return {before, from < old.size() ? -1 : from, {}, line.refusal, line.isCutOff};
    if (exceeds(line.text, before)) {
        int end = line.caret - int(line.text.size() - qMax(qsizetype(limit), before.size()));
        if (end > 0 && line.text.at(end - 1).isHighSurrogate())
            --end;
        if (!line.text.mid(end, line.caret - end).trimmed().isEmpty()) {
            line.refusal = "TOO_LONG";
            line.isCutOff = true;
        }
        line.text.remove(end, line.caret - end);
        line.caret = end;
    }
    return line;
}
