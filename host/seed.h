// Rows that the program brings: code lists, parameters, names.
#pragma once

#include <QStringList>

QStringList seedFiles(); // those inside the program

// A file PORT.tsv holds rows of the table PORT: the first line names the columns, the fields are separated by tabs, an
// empty field is no value, "\n" in a field is a line break. A row is inserted when no row has its key; one that is there
// stays as it is, unless it holds exactly what a row of former/PORT.tsv says: there stand the texts of earlier versions, which
// are corrected. Columns that are left out there, such as the users' own choices, stay. Returns the number of rows written.
int insertSeed(const QStringList &files);
