// What makes one message editor: tables of its levels, pages, fields, rules and lists. The editor itself knows none of them.
#pragma once

#include "commkit/fieldrules.h"
#include "commkit/searchbox.h"
#include "vexo/dialogs/dialogs.h"
#include "vexo/window/node.h"
#include "vexo_comm/vexo_common.h"

#include <span>

class RecordPage;

// Records that a user adds and deletes, from the outermost inwards. Numbers, counters and the tables below a record come
// from the catalogue.
struct LevelSpec
{
    const char *table;
    const char *suffix; // of its text keys: SYS_INSERT_<suffix>
    const char *folder; // caption of the outline node that holds the records
    const char *record; // text key of what one of them is called
    QString (*caption)(const Row &record); // as the outline stores it
};

// What a page's rules may look at.
struct Facts
{
    Row header; // of the message
    Row above; // the record above the page's own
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
    const char *what; // text key of what one row is called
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
    int section, depth; // of the nodes that show it
    int level; // of the record; -1 for the message's header
    const char *alert; // text key of what the save question calls it
    const char *log; // SYS_SAVE_...
    std::span<const FieldSpec> fields;
    std::span<const FieldRule> rules;
    std::span<const DetailSpec> details = {};
    std::span<const CommandSpec> commands = {};
    void (*made)(RecordPage &page) = nullptr; // once
    void (*loaded)(RecordPage &page) = nullptr; // each time a record is shown
    void (*arrange)(RecordPage &page) = nullptr; // what no rule can say: after a load and after each change
    void (*typed)(RecordPage &page, const QString &control) = nullptr; // what follows from a change that the user made
    void (*saving)(RecordPage &page, Transaction &t) = nullptr; // last touches before the rows are written
    void (*saved)(RecordPage &page, Transaction &t) = nullptr; // what else the change touches
    void (*button)(RecordPage &page, const QString &control) = nullptr; // the "..." beside a field
};

// A page that lists records or rows.
struct ListSpec
{
    const char *name;
    const char *grid, *find, *reset; // object names
    int section, depth;
    int level; // of the records listed; -1 for rows that a dialog edits
    EntryList entries = EntryList::Containers; // that dialog
    const char *table;
    const char *actions; // actn<actions>Add
    const char *count; // text key of "%s ..." in the status line
    const char *hint; // text key of what an empty list says
    std::span<const GridColumn> columns;
    std::span<const Criterion> criteria;
    std::span<const Join> joins = {};
    bool shared = false; // several users may work on it at once
};

struct EditorSpec
{
    const char *outline; // table of the outline rows
    int section; // of the outline that holds the records
    const Texts &texts;
    std::span<const LevelSpec> levels;
    std::span<const RecordSpec> records;
    std::span<const ListSpec> lists;
};
