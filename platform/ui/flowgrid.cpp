#include "platform/ui/flowgrid.h"

#include <QWidget>
#include <cmath>

FlowGrid::~FlowGrid()
{
    while (QLayoutItem *item = takeAt(0))
        delete item; // layouts own their items
}

void FlowGrid::add(QWidget *widget, int twelfths)
{
    addWidget(widget);
    m_cells.last().span = qBound(1, twelfths, 12);
}

QSize FlowGrid::minimumSize() const
{
    int unit = 0;
    for (const Cell &cell : m_cells)
        if (!cell.item->isEmpty())
            unit = qMax(unit, cell.item->minimumSize().width() / cell.span);
    const QMargins margins = contentsMargins();
    const int width = qMin(unit * 12, 600) + margins.left() + margins.right();
    const int given = parentWidget() ? parentWidget()->width() : geometry().width();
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
    for (const Cell &cell : m_cells) {
        if (cell.item->isEmpty())
            continue;
        // A large font may need more of the row than the field asks for.
        const int span = qMin(12, qMax(cell.span, int(std::ceil((cell.item->minimumSize().width() + gap) / unit))));
        if (used + span > 12) {
            y += height + gap;
            used = height = 0;
        }
        const int left = int(unit * used), width = int(unit * (used + span)) - left - gap;
        const int wanted = cell.item->hasHeightForWidth() ? cell.item->heightForWidth(width) : cell.item->sizeHint().height();
        if (move)
            cell.item->setGeometry(QRect(area.x() + left, y, width, wanted));
        height = qMax(height, wanted);
        used += span;
    }
    return y + height - area.y() + contentsMargins().top() + contentsMargins().bottom();
}
