// Rows written by hand: sample messages and test data in a form that a person can read and edit.
#pragma once

#include "platform/data/routines.h"

// A line with one word begins a row of that table; the lines below it, further in, are its columns and the rows that
// belong to it:
//
//     M_CM
//       UMR          6M07CLZI100019
//       SHIP_DATE    today-3 14:30
//       M_MASTER
//         MASTER_REF HKG0001
//
// A row takes over from those around it whatever of its key it doesn't name, and running numbers (MASTER_ID, CON_ID, ...)
// are given by the order. Dates may be counted from today; "\n" in a text is a line break; "#" begins a comment line.
// A row whose key is there already is changed. Everything is written in one transaction. Returns the number of rows.
int writeRecords(const QString &text);

// For those who look at the rows before they are written.
struct Record
{
    const Table *table = nullptr;
    Fields fields;
    std::vector<Record> children;
    QString fault; // see readEachRecord()

    bool has(const QString &column) const;
    QVariant value(const QString &column) const;
    void set(const QString &column, const QVariant &value);
};
std::vector<Record> readRecords(const QString &text);
// The file is in UTF-8, and named by an Error. `change` may complete its rows, or throw Error to refuse them.
int writeRecordsFile(const QString &path, void (*change)(std::vector<Record> &records) = nullptr);
QString recordsText(const QString &path); // of a file in UTF-8
int writeRecord(Record record);
// A fault costs its own row only, with all below it up to the next line without indentation: it says why there is no more.
std::vector<Record> readEachRecord(const QString &text);
