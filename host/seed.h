// Rows that the program brings: code lists, parameters, names.
#pragma once

#include <QStringList>

QStringList seedFiles(); // those inside the program

// A file PORT.tsv holds rows of the table PORT: the first line names the columns, the fields are separated by tabs, an
// empty field is no value, "\n" in a field is a line break. A row is inserted when no row has its key; one that is there
// stays as it is, whatever its other columns say. Returns the number of rows inserted.
int insertSeed(const QStringList &files);
