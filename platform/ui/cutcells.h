// Cells of a table in which the end of what was typed is missing. They say so until they were open again, or hold another text.
#pragma once

#include <QHash>
#include <QVariant>

class CutCells
{
public:
    using Cell = std::pair<qint64, int>; // row and column
    bool isEmpty() const { return m_cells.isEmpty(); }
    void set(Cell cell, const QString &text, const QString &reason); // without a reason it is whole
    QVariant data(Cell cell, const QString &text, int role) const; // null: as if nothing were missing

private:
    QHash<Cell, QStringList> m_cells;
};
