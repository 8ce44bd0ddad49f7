// What people type and paste: which of it a line takes, and what it means as a date, a time or a number. All of this is text
// alone, without a control or a dataset.
#pragma once

#include <QDateTime>
#include <QRegularExpression>

// Years of two digits count from 1950; separators may be "/", "-", "." or none. Invalid when it isn't a date, or one that was
// rather written day first: "25.12.26" at the end of 2026.
QDate dateFromText(const QString &text, const QDate &today = QDate::currentDate());
QTime timeFromText(const QString &text); // "7:05", "19:05" or "07:05PM"
// Without null characters and halves of others, which no database takes, and without the marks for the direction of writing,
// for places where words may break and the like, which come along from other programs and nobody sees.
QString storable(const QString &text);
// What is pasted from a table or a letter, without its line breaks and tabs.
QString singleLine(const QString &text);
// The texts that a number picture allows, half-typed ones included.
QRegularExpression pictureExpression(const QString &picture);
// A number under a picture has at least the picture's decimals: "1.5" reads "1.50".
QString padded(const QString &number, const char *picture);
// How long the texts are that two share at their start and, behind it, at their end, without halves of characters.
std::pair<int, int> sharedEnds(const QString &a, const QString &b);

// A line into which something was typed or pasted up to the caret, and what has become of it.
struct TypedLine
{
    QString text;
    int caret = 0; // -1: where it was before, with what was selected
    QString cut; // a point that a number has just refused at the caret, with what was typed behind it
    const char *refusal = nullptr; // the text that says why not all was taken
    bool isCutOff = false; // what was refused is the end of a text, or digits
};

// What a line takes. `before` is what it held until now.
//
// A comma may group a number's thousands or stand for its point, and where decimals don't fit, a point may group thousands, too.
// So "1,250" is 1250, while "24,5", "12.345,60" and, for a whole number, "1.250" stay as they were typed and are no values. So do
// "6o50" and "6p50", for a letter between digits may stand for one of them; "650kg" is 650.
struct LineRules
{
    int limit = 0; // in characters; 0 = none
    bool upperCase = false;
    bool ascii = false;
    QRegularExpression number; // the texts from which the field's number can become; a text has none

    bool isNumber() const { return !number.pattern().isEmpty(); }
    bool exceeds(const QString &text, const QString &before) const; // it may stay as long as it was
    TypedLine cleaned(const QString &before, const TypedLine &line) const; // as one line, still with what exceeds the limit
    TypedLine taken(const QString &before, TypedLine line) const;
    bool bringsEnd(const QString &before, const TypedLine &line) const; // the user did something about an end that was missing
    bool fits(const QString &text) const { return !isNumber() || number.match(text).hasMatch(); }
    QString plain(const QString &text) const; // a number without the commas that group its thousands, and without its unit

private:
    bool goesOn(const QString &text) const;
    bool mayGroup(const QString &text) const; // by its points
    bool isUnclear(const QString &text) const;
    QString withoutZeros(const QString &number) const; // behind its point
    TypedLine withoutPoint(TypedLine line, int from) const;
};
