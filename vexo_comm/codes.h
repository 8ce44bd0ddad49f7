// Code lists and places in the user's language. Each is read once; what is missing is looked for again after some seconds,
// as the site may still be loading it.
//
//     codeList("PACKAGE")                    for a drop-down
//     codeText("MeasureCode:GW", "KGM")      "Kilogram": the rows of a table whose first key column is GW
#pragma once

#include "platform/data/rows.h"
#include "platform/ui/field.h"

CodeList codeList(const QString &list);
CodeList voyageCodes(const QString &list); // STATEMENT, TXPRT_MODE or IO_BOUND, which no table lists
QString codeText(const QString &list, const QString &code); // empty when it isn't listed
void forgetCodes(); // the database is another one
// The codes of some rows. Neighbours with the same code are one, whose text names them all.
CodeList codesFrom(const Rows &rows, const QString &code = "CODE", const QString &text = "DESCRIPTION");

// A port or, for air transport, an airport; one that isn't listed gives no row.
Row portOf(const QString &code, bool air);
void readPorts(const QStringList &codes, bool air); // at once, for work that asks for many
// What a code for the place of cargo handling stands for: one place, or several.
QStringList handlingPlaces(const QString &code);

// As they are printed. A place without a code is XXXXX, or XXXX, and described by hand.
QString countryText(const QString &code); // "Singapore (SG)"
QString portText(const QString &code, const QString &description, const QString &country, bool air); // "Shanghai - China (CN)"
QString handlingText(const QString &code, const QString &description);
