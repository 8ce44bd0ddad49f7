// Makes the tables of the catalogue, and later adds what is missing. A table whose key has grown is made anew with its rows.
#pragma once

#include <QString>

class Connection;

// Returns the number of tables and columns that were added; what else is there stays as it is.
// With the name of an archive it makes the tables of messages there.
int createSchema(Connection &connection, const QString &archive = {});
