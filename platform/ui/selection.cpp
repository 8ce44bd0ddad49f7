#include "platform/ui/selection.h"

QList<int> rowsOf(const QItemSelection &selection)
{
    QList<int> rows;
    for (const QItemSelectionRange &range : selection)
        for (int row = range.top(); row <= range.bottom(); ++row)
            rows << row;
    std::sort(rows.begin(), rows.end());
    rows.erase(std::unique(rows.begin(), rows.end()), rows.end());
    return rows;
}

QItemSelection selectionOf(const QAbstractItemModel &model, const std::function<bool(int row)> &wanted)
{
    QItemSelection selection;
    const int count = model.rowCount(), last = model.columnCount() - 1;
    for (int row = 0, from = -1; row <= count; ++row) {
        const bool selected = row < count && wanted(row);
        if (selected && from < 0)
            from = row;
        if (!selected && from >= 0) {
            selection.append(QItemSelectionRange(model.index(from, 0), model.index(row - 1, last)));
            from = -1;
        }
    }
    return selection;
}
