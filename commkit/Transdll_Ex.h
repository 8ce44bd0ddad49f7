// The door to the EDIFACT encoder and decoder: a failure comes back as a code and a text, never as an exception.
#pragma once

#include "commkit/Xlat_Ex.h"

#include <functional>

// Messages are made by ToEDI_EX; the two that work on files are for other modules.
// 0 for success, 0x2005 and 0x2006 (without a text) for faults in the map, 0x2000 for everything else.
int ToEDI(const EdiSyntax &syntax, const QString &mapFile, const QString &flatFile, const QString &ediFile, QString &errorText);
int ToEDI_EX(
    const EdiSyntax &syntax, const EdiMap &map, const FlatList &lines, QByteArray &stream, QString &errorText, int &segmentCount);
int FromEDI(const EdiSyntax &syntax, const QString &mapFile, const QString &flatFile, const QString &ediFile, QString &errorText);

// A site's own translation library, told of every translation before it starts. Neither its result nor its failure counts.
extern std::function<void(const EdiSyntax &syntax, const EdiMap &map, const FlatList &lines)> Flat2EDI_EX;
