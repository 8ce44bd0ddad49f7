// What makes the page of a record: its table, fields and rules, and the grids of rows that belong to it. Tables are named as
// "MASTER", which is M_MASTER or DELTA_MASTER: see MessageKey::table().
#pragma once

#include "commkit/fieldrules.h"
#include "vexo/dialogs/dialogs.h"
#include "vexo_comm/vexo_common.h"

#include <span>

class RecordPage;

// Names a record: the message's key and the numbers from the outermost level to its own.
Where recordRow(const MessageKey &message, const QString &table, const QVariantList &numbers);

// What a page's rules may look at.
struct Facts
{
    QString type; // of the message
    Row header;
    Row above; // the record above the page's own, where its RecordSpec wants it
    bool optional = true; // the user wants to see the optional fields
    std::function<QString(const char *control)> text;

    bool filled(const char *control) const { return !text(control).isEmpty(); }
    bool headerIs(const char *column, std::initializer_list<const char *> codes) const
    {
        const QString value = header.text(column);
        return std::any_of(codes.begin(), codes.end(), [&](const char *code) { return value == QLatin1String(code); });
    }
};

using FieldRule = RuleOf<Facts>;

// A grid of rows that belong to a record and are saved with it.
struct DetailSpec
{
    const char *grid; // its line in the field table
    const char *table;
    std::span<const GridColumn> columns;
    const char *what = ""; // text key of what one row is called
    std::span<const FieldSpec> fields = {}; // of the grid's current row, below it
    std::span<const FieldRule> rules = {}; // none hides a field, and one that a change locks is emptied
    // A plain list: its rows are typed in this field of the page, and stored by the page's `saving`.
    const char *entry = "";
    const char *buttons = ""; // object names: add, remove, remove all
    int most = 0; // rows that there can be
    const char *full = ""; // text key of why there can't be more
};

// A further command of a page, actn<page><verb>; its text is CAP_<VERB> of the editor's texts.
struct CommandSpec
{
    const char *verb, *icon;
    void (*run)(RecordPage &page);
};

// A page that shows one record.
struct RecordSpec
{
    const char *name; // of the page, and of its actions: actn<name>Save
    const char *form = ""; // object name and caption file of a window that has no other page
    int section = 0, depth = 0; // of the outline's nodes that show it
    const char *table = ""; // none: the message's header
    bool readsAbove = false; // its rules look at the record above, too
    const char *alert; // text key of what the save question calls it
    const char *log; // SYS_SAVE_...
    // Saved without a change, the message is prepared again, so that it can be sent once more: what logs this, "" for nothing.
    const char *resend = nullptr;
    std::span<const FieldSpec> fields;
    std::span<const FieldRule> rules = {};
    std::span<const DetailSpec> details = {};
    std::span<const CommandSpec> commands = {};
    bool (*closed)(const DataSet &record) = nullptr; // nobody may change it
    void (*made)(RecordPage &page) = nullptr; // once
    void (*loaded)(RecordPage &page) = nullptr; // each time a record is shown
    void (*arrange)(RecordPage &page) = nullptr; // what no rule can say: after a load and after each change
    void (*typed)(RecordPage &page, const QString &control) = nullptr; // what follows from a change that the user made
    void (*saving)(RecordPage &page, Transaction &t) = nullptr; // last touches before the rows are written
    void (*saved)(RecordPage &page, Transaction &t) = nullptr; // what else the change touches
    void (*button)(RecordPage &page, const QString &control) = nullptr; // the "..." beside a field
};
