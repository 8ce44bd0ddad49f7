/*
 * Keeps the cut text of a cell with the reason, and builds from both what a view shows.
 */
#include "platform/ui/cutcells.h"
#include "platform/ui/icons.h"

void CutCells::set(Cell cell, const QString &text, const QString &reason)
{
    if (reason.isEmpty())
        m_cells.remove(cell);
    else
        m_cells[cell] = {text, reason};
}

QVariant CutCells::data(Cell cell, const QString &text, int role) const
{
    const auto found = m_cells.find(cell);
    // The entry stays when the text differs, so the mark returns with the old text.
    if (found == m_cells.end() || found->first() != text)
        return {};
    return role == Qt::DisplayRole   ? "! " + text
        : role == Qt::ToolTipRole    ? QVariant(found->last())
        : role == Qt::ForegroundRole ? QVariant(warningColour())
                                     : QVariant();
}
