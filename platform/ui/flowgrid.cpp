/*
 * Lays out items in rows of twelve twelfths, all through place(), which either only measures the
 * height or also sets the geometry. minimumSize() measures with it and setGeometry() moves with
 * it, so both break the rows by the same rule. Empty items take no room in either.
 */
#include "platform/ui/flowgrid.h"

#include <QWidget>
#include <cmath>

FlowGrid::~FlowGrid()
{
    while (QLayoutItem *item = takeAt(0))
        delete item; // layouts own their items
}

void FlowGrid::add(QWidget *widget, int twelfths, bool low)
{
    // addWidget() comes back through addItem(), which appends the cell that last() then finds.
    addWidget(widget);
    m_cells.last().span = qBound(1, twelfths, 12);
    m_cells.last().low = low;
}

QSize FlowGrid::minimumSize() const
{
    int unit = 0;
    // The neediest item sets the unit: 90 wide over 3 twelfths makes 30, so 360 in all.
    for (const Cell &cell : m_cells)
        if (!cell.item->isEmpty())
            unit = qMax(unit, cell.item->minimumSize().width() / cell.span);
    const QMargins margins = contentsMargins();
    const int width = qMin(unit * 12, 600) + margins.left() + margins.right();
    const QWidget *parent = parentWidget(); // before it is shown, its window may tell how wide it will be
    const int given = parent ? qMax(parent->width(), parent->window()->minimumWidth() - 48) : 0;
    return {width, place(QRect(0, 0, qMax(width, given), 0), false)};
}

void FlowGrid::setGeometry(const QRect &rect)
{
    QLayout::setGeometry(rect);
    place(rect, true);
}

int FlowGrid::place(const QRect &rect, bool move) const
{
    const QRect area = rect.marginsRemoved(contentsMargins());
    const int gap = qMax(0, spacing());
    const double unit = double(area.width() + gap) / 12;
    int y = area.y(), used = 0, height = 0;
    QList<QLayoutItem *> low; // of this row
    const auto endRow = [&] {
        // Only now is the row's height known; the exchange empties the list for the next row.
        for (QLayoutItem *item : std::exchange(low, {})) {
            QRect place = item->geometry();
            place.moveBottom(y + height - 1);
            item->setGeometry(place);
        }
    };
    for (const Cell &cell : m_cells) {
        if (cell.item->isEmpty())
            continue;
        // A large font may need more of the row than the field asks for.
        const int span = qMin(12, qMax(cell.span, int(std::ceil((cell.item->minimumSize().width() + gap) / unit))));
        if (used + span > 12) {
            endRow();
            y += height + gap;
            used = height = 0;
        }
        // With an area of 588 and a gap of 12 the unit is 50: span 3 gets 138, and the next item
        // starts at 150.
        const int left = int(unit * used), width = int(unit * (used + span)) - left - gap;
        const int wanted = cell.item->hasHeightForWidth() ? cell.item->heightForWidth(width) : cell.item->sizeHint().height();
        if (move)
            cell.item->setGeometry(QRect(area.x() + left, y, width, wanted));
        if (move && cell.low)
            low << cell.item;
        height = qMax(height, wanted);
        used += span;
    }
    endRow();
    return y + height - area.y() + contentsMargins().top() + contentsMargins().bottom();
}
