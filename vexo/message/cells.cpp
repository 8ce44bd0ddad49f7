/*
 * Supplies a table's texts and paints its cells. A CellModel subclass delivers a Cell for an
 * index; data() hands its words to Qt, while CellPainter asks the model for the same Cell
 * directly, since icons, marks and the overdue text don't pass through data(). So a view must show
 * the very model that its painter was given. Size, tip and painting count with the same gap and
 * sign size and have to change together.
 */
#include "vexo/message/cells.h"
#include "platform/ui/icons.h"

#include <QAbstractItemView>
#include <QHelpEvent>
#include <QPainter>
#include <QTextLayout>
#include <QToolTip>

QVariant CellModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid() || (role != Qt::DisplayRole && role != Qt::AccessibleTextRole))
        return {};
    const Cell shown = cell(index);
    if (role == Qt::DisplayRole)
        return shown.text;
    // A screen reader can't see the signs, so it gets the tip after the text.
    return shown.tip.isEmpty() ? shown.text : (shown.text + " " + shown.tip).trimmed();
}

bool CellPainter::helpEvent(
    QHelpEvent *event, QAbstractItemView *view, const QStyleOptionViewItem &option, const QModelIndex &index)
{
    if (!index.isValid()) // below the last row
        return QStyledItemDelegate::helpEvent(event, view, option, index);
    const Cell cell = m_model->cell(index);
    QString tip = cell.tip;
    // Without a tip of its own, a cell shows its text when that needs more than the column's
    // width.
    if (tip.isEmpty() && sizeHint(option, index).width() > option.rect.width())
        tip = cell.text;
    if (!tip.isEmpty()) // a long one takes several lines
        tip = Qt::convertFromPlainText(tip, Qt::WhiteSpaceNormal);
    // An empty text hides the tip of the cell that the mouse has left.
    QToolTip::showText(event->globalPos(), tip, view);
    return true;
}

int CellPainter::rowHeight(const QFontMetrics &font, int lines)
{
    return qMax(signSize, font.height() * lines) + 2 * gap;
}

QSize CellPainter::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const Cell cell = m_model->cell(index);
    const int signs = int(cell.marks.size()) + !cell.icon.isEmpty();
    // The text counts with its widest line: one icon, one mark and 100 pixels of text need 12 + 40
    // + 100 = 152.
    return {3 * gap + signs * (signSize + gap) + option.fontMetrics.size(0, cell.text).width(), rowHeight(option.fontMetrics)};
}

// The lines of a text that flows, the last one with all that is left.
static QStringList flowing(const QString &text, const QFont &font, int width, qsizetype room)
{
    QStringList lines;
    for (const QString &paragraph : text.split('\n')) {
        QTextLayout layout(paragraph, font);
        layout.beginLayout();
        for (QTextLine line = layout.createLine(); line.isValid() && lines.size() < room; line = layout.createLine()) {
            line.setLineWidth(width);
            // Where room is 2 and the paragraph needs three lines, the second takes everything
            // from its start on, so that paint() can end it with an ellipsis.
            lines << paragraph.mid(line.textStart(), lines.size() + 1 < room ? line.textLength() : -1).trimmed();
        }
        layout.endLayout();
    }
    return lines;
}

void CellPainter::paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const Cell cell = m_model->cell(index);
    QStyleOptionViewItem item = option;
    QStyledItemDelegate::initStyleOption(&item, index);
    // Left in, the text would be drawn twice: by the style and again below.
    item.text.clear();
    item.widget->style()->drawControl(QStyle::CE_ItemViewItem, &item, painter, item.widget);
    const bool selected = item.state & QStyle::State_Selected;
    QRect line = option.rect.adjusted(gap, gap, -gap, -gap);
    // In a row for two lines or more, signs and text begin on the first line; in a lower one they
    // are centred in its height.
    if (option.rect.height() >= rowHeight(item.fontMetrics, 2))
        line.setHeight(item.fontMetrics.height());

    const auto paintSign = [&](const QString &name, int left) {
        const QRect place(left, line.center().y() - signSize / 2 + 1, signSize, signSize);
        icon(name).paint(painter, place, Qt::AlignCenter, selected ? QIcon::Selected : QIcon::Normal);
    };
    if (!cell.icon.isEmpty()) {
        paintSign(cell.icon, line.left());
        line.setLeft(line.left() + signSize + gap);
    }
    const int right = line.right();
    // Backwards from the right edge, so that the marks stand in their list's order.
    for (auto mark = cell.marks.crbegin(); mark != cell.marks.crend(); ++mark) {
        line.setRight(line.right() - signSize - gap);
        paintSign(*mark, line.right() + gap);
    }
    const QPalette::ColorGroup group = item.state & QStyle::State_Active ? QPalette::Active : QPalette::Inactive;
    // A row of 68 pixels with a font of 15 has room for (68 - 8) / 15 = 4 lines.
    const qsizetype room = qMax(1, (option.rect.height() - 2 * gap) / item.fontMetrics.height()); // the desktop's font may grow
    const QStringList lines = cell.flows ? flowing(cell.text, item.font, line.width(), room) : cell.text.split('\n');
    // A subject's reference stands at its end.
    const auto cut = lines.size() > 1 && !cell.flows ? Qt::ElideMiddle : Qt::ElideRight;
    painter->save();
    painter->setFont(item.font);
    for (const QString &text : lines.first(qMin(room, lines.size()))) {
        const bool warn = !selected && !cell.overdue.isEmpty() && text.contains(cell.overdue);
        painter->setPen(
            warn ? warningColour() : item.palette.color(group, selected ? QPalette::HighlightedText : QPalette::Text));
        painter->drawText(line, Qt::AlignLeft | Qt::AlignVCenter, item.fontMetrics.elidedText(text, cut, line.width()));
        line.translate(0, line.height());
        line.setRight(right);
    }
    painter->restore();
}
