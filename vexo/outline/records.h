// Adds and deletes the records of a message: their rows, their numbers and their place in the outline, in one go.
#pragma once

#include "vexo/outline/spec.h"

// Names an outline row of the message.
Where outlineRow(const MessageKey &message, const NodePath &node);
// All rows of a branch, its own included.
Where outlineBranch(const MessageKey &message, const NodePath &node);

// Somebody else works in these rows of the outline.
bool isInUse(const MessageKey &message, const Where &nodes);

// Adds an outline row: a folder or a record. A section begins without children, a folder is made for its first one.
void insertNode(const MessageKey &message, const NodePath &node, const QString &caption, bool folder);
void setHasChild(const MessageKey &message, const NodePath &node, bool hasChild);

// Inserts a record below those numbered `above` and returns its node.
NodePath insertRecord(
    const EditorSpec &spec, const MessageKey &message, int level, const QVariantList &above, const Fields &fields);
// Deletes records below those numbered `above`, with everything below them. All at once: users delete hundreds.
void deleteRecords(const EditorSpec &spec, const MessageKey &message, const QVariantList &above, const QVariantList &numbers);
// The same, but the records themselves stay.
void deleteBelow(const EditorSpec &spec, const MessageKey &message, const QVariantList &above, const QVariantList &numbers);
// Writes the record's caption into the outline.
void updateCaption(const EditorSpec &spec, const MessageKey &message, int level, const QVariantList &numbers);
// The outline node of a record, and the one that holds the records below those numbered `above`.
NodePath nodeOf(const EditorSpec &spec, const QVariantList &numbers);
NodePath folderOf(const EditorSpec &spec, const QVariantList &above);
