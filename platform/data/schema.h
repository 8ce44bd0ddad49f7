// Makes the tables of the catalogue, and later adds what is missing.
#pragma once

class Connection;

// Returns the number of tables and columns that were added; what is there stays as it is.
int createSchema(Connection &connection);
