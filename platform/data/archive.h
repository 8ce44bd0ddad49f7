// The archive: the tables of all messages once more, for those that have grown old. On SQLite it is a file beside the
// database, on a server a schema of it.
//
//     const Archive archive; // at hand as long as this lives; never begin it within a transaction
//     copyMessages(old, {}, {.archive = Archive::name});
#pragma once

#include <QString>

class Archive
{
public:
    static constexpr char name[] = "ARCHIVE";
    static bool exists(); // or has nothing ever been archived?
    static QString fileBeside(const QString &database); // of SQLite

    Archive(); // makes it, or adds what a new version of the program needs
    ~Archive();
    Archive(const Archive &) = delete;
    Archive &operator=(const Archive &) = delete;
};
