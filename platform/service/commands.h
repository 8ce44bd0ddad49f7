// Module commands with many arguments: whoever sends one packs it here, whoever answers unpacks it here.
//
//     callService("VEXO", OpenCommand {.entry = 17, .type = "EMCM01", .umr = "5M0..."}.pack());
//     const auto command = OpenCommand::of(arguments);
#pragma once

#include <QVariant>
#include <QWidget>

// Opens a message of the outbox or the trash, which name it by what the message log keeps.
struct OpenCommand
{
    int entry; // its number in the message log
    QString type, sid, rid, icr, umr, reference;

    QVariantList pack() const { return {"DIRECT_OPEN_MSG", entry, icr, sid, umr, rid, type, 0, reference, type}; }
    static OpenCommand of(const QVariantList &arguments)
    {
        const auto text = [&](int at) { return arguments.value(at).toString(); };
        return {arguments.value(1).toInt(), text(text(9).isEmpty() ? 6 : 9), text(3), text(5), text(2), text(4), text(8)};
    }
};

// States of a row of IMPORT_Q. Once imported or refused, a file's row goes or tells why. Nothing here writes importReady,
// but a stored queue may hold it: such a file waits, too. One whose manifest should have been signed, by somebody who may not, is
// importUnsigned until somebody else has signed that.
enum ImportStatus { importRunning = 1, importReady = 2, importWaiting = 3, importFailed = 4, importUnsigned = 5 };
constexpr const char *importOrder = "WRITTEN, FLATFILE"; // a later file may amend the manifest of an earlier one

// Imports a file of the queue while the user works on.
struct ImportCommand
{
    QString file, user;
    bool *done; // true at the end
    bool sign; // afterwards
    QWidget *progress; // a QProgressBar, which shows that it goes on

    QVariantList pack() const
    {
        return {"IMPORT_MSG", file, "", user, QVariant::fromValue(done), sign, QVariant::fromValue(progress)};
    }
    static ImportCommand of(const QVariantList &arguments)
    {
        return {arguments.value(1).toString(), arguments.value(3).toString(), arguments.value(4).value<bool *>(),
            arguments.value(5).toBool(), arguments.value(6).value<QWidget *>()};
    }
};
