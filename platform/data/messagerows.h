// All rows of a message: its header's, its details' and the history of both. They follow from tables.txt: what the details' key
// has in common with the header is their link to it.
//
//     copyMessages({"M_CM", {{"UMR", umr}}}, {}, {.version = 2}); // into the history
//     copyMessages({"M_GQUERY", message.where()}, {.archive = "ARCHIVE"}, {}); // out of an archive
//     deleteMessages({"M_CM", Where().in("UMR", many)});
#pragma once

#include "platform/data/routines.h"

// Messages of one type: the table of their headers, and which of them, by the header's key.
struct Messages
{
    QString header;
    Where which;
};

// Where a message's rows lie: among the live ones, in the history under a version, or in an archive.
struct Space
{
    int version = 0; // above 0: history
    QString archive; // name of an attached archive
};

struct MessagePart
{
    const Table *table;
    Where rows;
};
// Each table that holds rows of these messages and what finds them there: the header first, then its details, then the
// history of both. Under a version, the tables that have a history.
QList<MessagePart> partsOf(const Messages &messages, const Space &space = {});

// Copies the messages whole, one at a time or by the hundred, with a few statements for each table. What `to` holds of them
// is replaced, but nothing that customs have corrected gives way to what the archive has of it.
void copyMessages(const Messages &messages, const Space &from, const Space &to);

// Returns how many there were; a condition beside the key keeps some. Details that another message of the table shares stay.
int deleteMessages(const Messages &messages, const Space &space = {});

// Copies live messages under new keys, which stand behind their own, as the catalogue's copy rules say; `parameters` fill them.
// Tables marked copy=skip stay out.
void duplicateMessages(
    const QString &header, const QList<std::pair<QVariant, QVariant>> &keys, const QHash<QString, QVariant> &parameters);
