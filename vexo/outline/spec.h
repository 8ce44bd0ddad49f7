// What makes an editor with an outline: the tables of its levels, its pages and its lists.
#pragma once

#include "commkit/searchbox.h"
#include "vexo/window/node.h"
#include "vexo/window/spec.h"

class EditorPage;
class MessageWindow;

// Records that a user adds and deletes, from the outermost inwards. Numbers, counters and the tables below a record come
// from the catalogue.
struct LevelSpec
{
    const char *table; // "MASTER", also in its text keys: SYS_INSERT_MASTER
    const char *folder; // caption of the outline node that holds the records
    const char *record; // text key of what one of them is called
    QString (*caption)(const Row &record); // as the outline stores it
    const char *unique = ""; // column that no two of them share
};

// A further command of a list, actn<actions><verb>; its text is CAP_<VERB> of the editor's texts.
struct ListCommand
{
    const char *verb, *icon;
    void (*run)(MessageWindow &editor);
};

// What a list does with rows that aren't records. Each function answers the key of the row to show then; none: nothing changed.
struct RowActions
{
    std::optional<QString> (*add)(MessageWindow &editor) = nullptr;
    std::optional<QString> (*open)(MessageWindow &editor, const QString &key) = nullptr;
    bool (*remove)(MessageWindow &editor, const QStringList &keys) = nullptr; // asks first
};

// A page that lists records or rows.
struct ListSpec
{
    const char *name;
    const char *grid, *find, *reset, *close; // object names
    int section, depth;
    const char *table;
    const char *actions; // actn<actions>Add
    const char *count; // text key of "%s ..." in the status line
    const char *hint; // text key of what an empty list says
    std::span<const GridColumn> columns;
    std::span<const Criterion> criteria;
    std::span<const Join> joins = {};
    RowActions rows = {};
    Where (*where)(const MessageWindow &editor, const NodePath &node) = nullptr; // of rows that aren't the message's: M_GQRMKS
    bool shared = false; // several users may work on it at once
    std::span<const ListCommand> commands = {};
    bool wrap = false; // long texts take several lines
};

// A page that no table describes.
struct OtherPage
{
    const char *name;
    int section, depth;
    EditorPage *(*make)(MessageWindow &editor);
};

struct EditorSpec
{
    int section; // of the outline that holds the records
    // Several users edit at once, each the node that they are on. Otherwise the first one has the message to themselves.
    bool sideBySide;
    const Texts &texts;
    std::span<const LevelSpec> levels;
    std::span<const RecordSpec> records;
    std::span<const ListSpec> lists;
    std::span<const OtherPage> others;
};
