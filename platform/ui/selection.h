// The selected rows of a list, for lists that are read anew while thousands of their rows are selected.
#pragma once

#include <QItemSelection>
#include <functional>

class QTableView;

QList<int> rowsOf(const QItemSelection &selection); // in their order, each once
// Whole rows, neighbours as one range: Qt's selections slow down with the number of ranges.
QItemSelection selectionOf(const QAbstractItemModel &model, const std::function<bool(int row)> &wanted);

// What a user has selected in a list, and what is in sight: taken before the rows are read anew, found again by their ids.
//
//     ListPlace place(*list, [&](int row) { return idOf(row); });
//     readAgain();
//     place.restore(byUser);
class ListPlace
{
public:
    ListPlace(QTableView &list, std::function<QString(int row)> id);
    // What the user has taken away is followed by its successor. What somebody else took has none, for a key pressed now meant
    // the other, and the rows in sight stay where they are. The keyboard goes on in this column.
    void restore(bool byUser, int column = 0);

private:
    QTableView &m_list;
    std::function<QString(int row)> m_id;
    QStringList m_ids;
    QList<int> m_selected;
    int m_current, m_start; // Shift selects from there
    bool m_isCurrentSeen;
    int m_pointed; // the row under the mouse
    int m_top, m_bottom, m_left; // what is in sight
};
