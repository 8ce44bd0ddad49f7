/*
 * Converts values between drivers, typed columns and text. What a driver delivers goes through
 * typedValue(), what it is given through boundValue(); valueText() and valueFromText() do the same
 * for people and files. Null stays null on these ways, and dates end up as clock times without a
 * zone. The functions at the end define when two texts count as equal.
 */
#include "platform/data/value.h"
#include "platform/data/error.h"

#include <QLocale>
#include <cmath>

QString decimalText(double number)
{
    if (!std::isfinite(number))
        return {};
    if (number == 0)
        return QStringLiteral("0");
    // 15 significant digits are what a double holds for certain; more would show its rounding.
    const int whole = int(QString::number(std::trunc(std::fabs(number)), 'f', 0).size());
    // The digits before the point use up part of the 15: 1234.5 has four, so it is written with 11
    // decimals and then cut back to "1234.5". From 15 digits on, no decimals are left.
    QString text = QString::number(number, 'f', qBound(0, 15 - whole, 15));
    // Without a point the zeros at the end count: 100 must not become 1.
    if (text.contains('.')) {
        while (text.endsWith('0'))
            text.chop(1);
        if (text.endsWith('.'))
            text.chop(1);
    }
    return text;
}

QString valueText(const QVariant &value, Type type)
{
    if (value.isNull())
        return {};
    switch (type) {
    case Type::Boolean:
        return value.toBool() ? QStringLiteral("True") : QStringLiteral("False");
    case Type::Number:
    case Type::Real:
        return decimalText(value.toDouble());
    case Type::DateTime: {
        // The value may still be a driver's text, so it is typed first. Midnight counts as no
        // time.
        const QDateTime moment = typedValue(value, type).toDateTime();
        return moment.toString(moment.time() == QTime(0, 0) ? "yyyy/MM/dd" : "yyyy/MM/dd HH:mm:ss");
    }
    default:
        return value.toString();
    }
}

QVariant valueFromText(const QString &text, Type type)
{
    // Text keeps its blanks, so it is handled before the stripping; a text of blanks alone is null
    // for the other types only.
    if (type == Type::Text)
        return text.isEmpty() ? QVariant() : QVariant(text);
    const QString clean = strip(text);
    if (clean.isEmpty())
        return {};
    bool ok = true;
    QVariant value;
    switch (type) {
    case Type::Integer:
    case Type::Identity:
        value = clean.toLongLong(&ok);
        break;
    case Type::Number:
    case Type::Real:
        value = QLocale::c().toDouble(clean, &ok);
        break;
    case Type::Boolean:
        value = sameText(clean, "True") || clean == "1" || clean == "-1";
        // False must be spelled out as well; anything else, such as "2", is refused instead of
        // being read as false.
        ok = value.toBool() || sameText(clean, "False") || clean == "0";
        break;
    case Type::DateTime: {
        QDateTime moment;
        for (const char *form : {"yyyy/MM/dd", "yyyy-MM-dd", "yyyyMMdd"})
            if (!moment.isValid())
                moment = clockTime(QDate::fromString(clean, form));
        // With "Z" added, a text without a zone is read as UTC, not as local time. One that has
        // its own fails that way and is read as it stands in the second round.
        for (const char *zone : {"Z", ""}) // it may name its own
            if (!moment.isValid())
                moment = QDateTime::fromString(QString(clean).replace('/', '-') + zone, Qt::ISODate);
        ok = moment.isValid();
        // Only the clock's reading is kept: 10:00 at +02:00 stays 10:00 and isn't converted.
        value = clockTime(moment.date(), moment.time());
        break;
    }
    case Type::Text:
        break;
    }
    if (!ok)
        throw userError("NOT_VALID", clean);
    return value;
}

QVariant typedValue(const QVariant &raw, Type type)
{
    if (raw.isNull())
        return {};
    switch (type) {
    case Type::Boolean:
        return raw.toBool();
    case Type::Integer:
    case Type::Identity:
        return raw.toLongLong();
    case Type::Number:
    case Type::Real:
        return raw.toDouble();
    case Type::DateTime: {
        // A plain date has no time to give; QDateTime then takes midnight.
        if (raw.typeId() != QMetaType::QString)
            return clockTime(raw.toDate(), raw.toTime());
        const QDateTime moment = QDateTime::fromString(raw.toString(), Qt::ISODate);
        return clockTime(moment.date(), moment.time());
    }
    case Type::Text:
        return raw.typeId() == QMetaType::QString ? raw : QVariant(raw.toString());
    }
    return raw;
}

QVariant boundValue(const QVariant &value)
{
    switch (value.typeId()) {
    case QMetaType::Bool:
        return value.toInt();
    case QMetaType::QDate:
    case QMetaType::QDateTime: {
        const QDateTime moment = typedValue(value, Type::DateTime).toDateTime();
        // An invalid date is bound as null. Fractions of a second are dropped.
        return moment.isValid() ? QVariant(moment.toString("yyyy-MM-ddTHH:mm:ss")) : QVariant(QMetaType::fromType<QString>());
    }
    case QMetaType::UnknownType:
        return QVariant(QMetaType::fromType<QString>());
    default:
        return value;
    }
}

QString withoutTrailingBlanks(const QString &text)
{
    qsizetype end = text.size();
    while (end > 0 && text.at(end - 1) == ' ')
        --end;
    return text.left(end);
}

QString foldKey(const QString &text)
{
    return withoutTrailingBlanks(text).toCaseFolded();
}

bool sameText(const QString &a, const QString &b)
{
    // The plain comparison spares the folded copies in the common case; the second finds "ab "
    // equal to "AB".
    return a.compare(b, Qt::CaseInsensitive) == 0 || foldKey(a) == foldKey(b);
}

QString strip(const QString &text)
{
    qsizetype from = 0, end = text.size();
    while (from < end && text.at(from).unicode() <= ' ')
        ++from;
    while (end > from && text.at(end - 1).unicode() <= ' ')
        --end;
    return text.mid(from, end - from);
}
