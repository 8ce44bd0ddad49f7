/*
 * Turns Qt's selection ranges into row numbers and back, and carries selection, current row and
 * scroll position over to reread rows. The constructor notes former row numbers and an id for each
 * row. restore() asks for the ids again and maps former numbers to present ones, as a number alone
 * may mean another row by then.
 */
#include "platform/ui/selection.h"

#include <QHash>
#include <QScrollBar>
#include <QTableView>

QList<int> rowsOf(const QItemSelection &selection)
{
    QList<int> rows;
    for (const QItemSelectionRange &range : selection)
        for (int row = range.top(); row <= range.bottom(); ++row)
            rows << row;
    // Ranges can share a row, as when two separate cells of it are selected; unique() drops only
    // neighbours, hence the sort.
    std::sort(rows.begin(), rows.end());
    rows.erase(std::unique(rows.begin(), rows.end()), rows.end());
    return rows;
}

QItemSelection selectionOf(const QAbstractItemModel &model, const std::function<bool(int row)> &wanted)
{
    QItemSelection selection;
    const int count = model.rowCount(), last = model.columnCount() - 1;
    // One step past the last row counts as unwanted and closes an open range: rows 2, 3, 4 and 7
    // of 8 give 2 to 4 and, at row 8, 7 to 7.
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

ListPlace::ListPlace(QTableView &list, std::function<QString(int row)> id) : m_list(list), m_id(std::move(id))
{
    for (int row = 0; row < list.model()->rowCount(); ++row)
        m_ids << m_id(row);
    const QItemSelection selection = list.selectionModel()->selection();
    const QModelIndex current = list.currentIndex();
    m_selected = rowsOf(selection);
    m_current = m_start = current.row();
    // Shift starts at the end of the range opposite the current row: with 3 to 8 selected and 8
    // current, at 3.
    for (const QItemSelectionRange &range : selection)
        if (range.contains(current))
            m_start = m_current == range.top() ? range.bottom() : m_current == range.bottom() ? range.top() : m_current;
    const QWidget &sight = *list.viewport();
    m_isCurrentSeen = sight.rect().intersects(list.visualRect(current));
    m_pointed = sight.underMouse() ? list.rowAt(sight.mapFromGlobal(QCursor::pos()).y()) : -1;
    m_top = list.verticalScrollBar()->value();
    m_bottom = list.rowAt(sight.height() - 1);
    m_left = list.horizontalScrollBar()->value();
}

void ListPlace::restore(bool byUser, int column)
{
    const QAbstractItemModel &model = *m_list.model();
    const int count = model.rowCount(), last = int(m_ids.size()) - 1;
    QHash<QString, int> rows;
    for (int row = count - 1; row >= 0; --row) // of several the first
        rows.insert(m_id(row), row);
    const auto now = [&](int former) { return rows.value(m_ids.value(former), -1); };
    // The first that is still there on the way from one former row to another.
    const auto left = [&](int from, int to) {
        for (const int step = from <= to ? 1 : -1; now(from) < 0; from += step)
            if (from == to)
                return -1;
        return from;
    };

    std::vector<bool> selected(count);
    bool any = false;
    for (const int former : std::as_const(m_selected))
        if (const int row = now(former); row >= 0)
            any = selected[row] = true;
    int start = now(left(m_start, m_current)), current = now(left(m_current, m_start));
    if (current < 0 && count > 0 && (byUser || m_current >= 0)) {
        // The nearest row left below the first selected one takes over, else the nearest above:
        // with 4 to 9 of 0 to 9 gone, left() yields -1 downwards and 3 upwards.
        const int first = m_selected.value(0, m_current);
        start = current = qMax(0, now(qMax(left(first, last), left(first, 0))));
    }
    if (!any && byUser && current >= 0 && (m_current < 0 || !m_selected.isEmpty()))
        selected[current] = true;

    const auto mode = m_list.selectionMode();
    m_list.setSelectionMode(QAbstractItemView::NoSelection);
    m_list.setCurrentIndex(model.index(start, column)); // Shift selects from here
    m_list.setSelectionMode(mode);
    QItemSelectionModel &selection = *m_list.selectionModel();
    selection.setCurrentIndex(model.index(current, column), QItemSelectionModel::NoUpdate);
    const auto [low, high] = std::minmax(start, current);
    const auto part = [&, low = low, high = high](bool shifted) {
        return selectionOf(model, [&](int row) { return selected[row] && (row >= low && row <= high) == shifted; });
    };
    // Rows outside start and current go first, so that Shift leaves them alone: with 1 and 4 to 6
    // selected, start 4 and current 6, the second call holds just 4 to 6.
    selection.select(part(false), QItemSelectionModel::ClearAndSelect);
    selection.select(part(true), QItemSelectionModel::Select); // what the next key with Shift replaces

    m_list.doItemsLayout(); // else the list doesn't know yet how far it scrolls
    const int held = now(m_pointed) >= 0 ? m_pointed : left(m_top, last);
    // The scroll bar is taken to count rows: top 20 and pointed row 25, now at 23, give 23 - 5 =
    // 18, so the row stays under the mouse.
    const int above = held > m_bottom && m_bottom >= 0 ? 0 : held - m_top; // nothing in sight is left: the next comes first
    m_list.verticalScrollBar()->setValue(held < 0 ? m_top : now(held) - above);
    if (byUser && m_isCurrentSeen)
        m_list.scrollTo(m_list.currentIndex());
    // Comes last, as scrollTo() may have moved the list sideways, too.
    m_list.horizontalScrollBar()->setValue(m_left);
}
