// How values read as text, and how texts compare: one rule for both databases, lists, files and messages.
#pragma once

#include <QDateTime>
#include <QString>
#include <QVariant>
#include <algorithm>

enum class Type { Text, Integer, Number, Real, Boolean, DateTime, Identity };

// Text of a stored value: "True"/"False", plain decimals with "." and never an exponent,
// dates as "yyyy/MM/dd" (with time when there is one); null reads as "".
QString valueText(const QVariant &value, Type type);

// The typed value of a text that was typed or read from a file; an empty text is null. Throws Error when it doesn't fit.
QVariant valueFromText(const QString &text, Type type);

// Dates and times are stored and compared as a clock shows them, wherever it hangs. As local times they would lack an hour where
// summer time begins, in some countries the first one of the day.
inline QDateTime clockTime(const QDate &day, const QTime &time = QTime(0, 0))
{
    return {day, time, Qt::UTC};
}

// A driver's value in the column's declared type: Booleans come as integers, SQLite's dates as text.
QVariant typedValue(const QVariant &raw, Type type);

// What a driver can bind: dates as full ISO date-times, Booleans as integers.
QVariant boundValue(const QVariant &value);

// A decimal without exponent or trailing zeros, whatever the desktop's locale.
QString decimalText(double number);

// Keys compare as the databases do: letter case and trailing blanks don't count.
QString foldKey(const QString &text);
bool sameText(const QString &a, const QString &b);

QString withoutTrailingBlanks(const QString &text);
// Strips characters up to U+0020 at both ends; an ideographic space is content.
QString strip(const QString &text);
inline bool isBlank(const QString &text)
{
    return std::all_of(text.begin(), text.end(), [](QChar c) { return c.unicode() <= ' '; });
}
