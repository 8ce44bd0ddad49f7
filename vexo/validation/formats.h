// The formats that customs ask of a field: pictures, value lists, and the characters that a text may hold.
#pragma once

#include <QStringList>

// Does the value fit the picture? Fit for a check on each keystroke. The pictures:
//
//     9(13)v99         a number with up to 13 digits before the point and 2 behind it; an empty one fits
//     NNNNNNNN-NNN     business registration number and branch
//     N                holds a letter or digit
//     HHMM, YYMMDD, CCYYMMDD, XXXXX (a location of the lists in "portcode"),
//     MREFNO, AIR_MREFNO, AIR_MREF, NON_AIR_MREF (references), ChkLoCase (holds a small letter)
//
// Any other picture is a mask with "*", "?" and "[a-z]", compared without regard to letter case.
bool MatchFormat(const QString &value, const QString &picture);

// One of the choices exactly. An empty value is right where the occurrence is "O" or "C", wrong where it is "M".
bool MatchChoices(char occurrence, const QString &value, const QStringList &choices);

// Each returns what is wrong with the text's characters, as a message to put behind the field's name; empty when clean.
QString ChkEnglish(const QString &text);
QString ChkUnicode(const QString &text); // the characters that "vexo_char.map" allows
QString ChkContactNo(const QString &text); // telephone, fax and pager numbers

bool ValidChar(QChar c);
// Reads "vexo_char.map" again: the site's own beside the program, else the one that came with it.
void readCharacterMap();

QString removeLFCR(QString text); // line breaks as blanks
