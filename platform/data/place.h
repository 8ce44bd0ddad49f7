// Where a list stands after its rows were read.
#pragma once

#include "platform/data/dataset.h"

// On the row whose key ends with `wanted`, or without that on the one where the user stood. When it is gone, on what took its
// place: the next row that is left of those listed before, else the last one in front of it. Where `before` lacks it, or is null
// since other rows were listed, its number tells which is next. -1: there is no place to keep.
int placeIn(const Rows &rows, const Table &table, const QString &wanted, const DataSet *before);
