// The cargo manifest as the editor sees it: its levels, pages, fields, rules and lists.
#pragma once

#include "vexo/outline/spec.h"

extern const EditorSpec cargoManifest;

// Its pages, each with its rules.
extern const std::span<const RecordSpec> manifestRecords;
extern const std::span<const ListSpec> manifestLists;

// What pages keep in dialogs of their own.
void editCarrier(RecordPage &page);
void editSettings(RecordPage &page); // statement, mode of transport, direction
void editConsolidation(RecordPage &page); // of a bill
