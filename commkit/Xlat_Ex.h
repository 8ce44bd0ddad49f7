// Writes EDIFACT: a map file says which segments a message has, a list of names and values fills them.
#pragma once

#include "platform/data/error.h"

#include <memory>
#include <string>
#include <QByteArray>
#include <QStringList>
#include <vector>

// The character set's letter (the A of UNOA) and the service characters. Sets A, Y and C have fixed separators.
struct EdiSyntax
{
    char charSet = 'A';
    char component = ':', data = '+', release = '?', repetition = '*', segment = '\'';
};

// A message's data: lines of a name, "=" and a value. Names compare without regard to case; the first of equals counts.
class FlatList
{
public:
    // A line break in a value becomes a blank, so that no value can forge a line.
    void put(std::string_view name, QStringView value);
    std::string_view value(std::string_view name) const; // empty when there is none

    bool isEmpty() const { return m_text.empty(); }
    void clear();

    // The lines as a file holds them, in the order written: UTF-8 with a byte-order mark, ended by CR LF.
    QByteArray toFile() const;
    static FlatList fromFile(const QByteArray &content);

private:
    struct Line
    {
        quint64 hash;
        size_t from, equals, end;
    };
    std::string m_text;
    mutable std::vector<Line> m_lines; // ordered by hash once they have been asked for
    mutable bool m_ordered = true;
};

// A map file, read when it is first used. One item a line, in sections that begin with "[NAME]" and end with an empty line:
//
//     R C 99=RFF+%REFQLFR[R]%:%REFNO[R]%'      up to 99 times, counted by R, only with data (M: also without)
//     P C 11=1NA                               the segments of section [1NA]
//     - M 1=@ASSNCODE@BODY                     section [BODY] of the map that the value of ASSNCODE names
class EdiMap
{
public:
    explicit EdiMap(const QString &file);
    EdiMap(const QString &name, const QStringList &folders); // NAME.MAP of the first folder that has one
    explicit EdiMap(const QStringList &lines);
    EdiMap included(const QString &name) const; // from the same folders

    struct Section;
    const Section *section(const QByteArray &name) const; // upper case; null when there is none

private:
    struct Sections;
    QString m_file;
    QStringList m_folders, m_lines;
    mutable std::shared_ptr<const Sections> m_sections;
};

// A fault in a map, with the line's number and text.
class ETransError : public Error
{
public:
    enum Code { OpenPlaceholder = 0x2005, OpenInclude = 0x2006 };
    ETransError(Code code, int line, const QString &map) : Error({}), code(code), line(line), map(map) { }
    Code code;
    int line;
    QString map;
};

// Appends the translation of `lines` to `out`. Returns what a UNT written next would count, without what `out` held before.
int EncodeEDI_EX(const EdiSyntax &syntax, const EdiMap &map, const FlatList &lines, QByteArray &out);
// The same with files; the EDI file is written when the translation is complete.
void EncodeEDI(const EdiSyntax &syntax, const QString &mapFile, const QString &flatFile, const QString &ediFile);

// The other way: writes the lines from which the map would have made this interchange. What was read before a failure is kept.
void DecodeEDI(const EdiSyntax &syntax, const QString &mapFile, const QString &flatFile, const QString &ediFile);
extern QString sProcess; // the decoder's present step, for error texts
