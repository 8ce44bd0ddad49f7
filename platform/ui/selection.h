// The selected rows of a list, for lists that are read anew while thousands of their rows are selected.
#pragma once

#include <QItemSelection>
#include <functional>

QList<int> rowsOf(const QItemSelection &selection); // in their order, each once
// Whole rows, neighbours as one range: Qt's selections slow down with the number of ranges.
QItemSelection selectionOf(const QAbstractItemModel &model, const std::function<bool(int row)> &wanted);
