// Taking all rows of an SQLite database, and of the archive beside it, along to the server that is connected: for a company
// that begins with one workstation and later has several. Nobody else can use the files as long as this lives.
//
//     FormerDatabase former(file);
//     const auto [rows, archived] = former.copy();
//     former.setAside();
#pragma once

#include "platform/data/connection.h"

class FormerDatabase
{
public:
    explicit FormerDatabase(const QString &file); // throws an Outage when another program has it open
    ~FormerDatabase();

    struct Copied
    {
        int rows = 0, archived = 0;
    };
    // All of it or nothing, into a database without tables; an Error names the one that can't be copied.
    Copied copy();
    // Renames the files, so that nobody takes them for those in use, and returns the name of the first.
    QString setAside();

    bool isEmpty() { return read("SELECT 1 FROM sqlite_master").isEmpty(); }
    Rows read(const QString &sql) { return m_connection.read(sql); }

private:
    Connection m_connection;
    QString m_file, m_archive;
};
