/*
 * Paints a centred, wrapped message on a list's viewport; each call asks for a repaint on
 * scrolling, but UniqueConnection keeps it to one connection.
 */
#include "platform/ui/emptytext.h"

#include <QAbstractScrollArea>
#include <QPainter>
#include <QScrollBar>

void paintEmptyText(QAbstractScrollArea &list, const QString &text)
{
    // Scrolling moves what is painted; this stays in the middle.
    QObject::connect(list.horizontalScrollBar(), &QScrollBar::valueChanged, list.viewport(), qOverload<>(&QWidget::update),
        Qt::UniqueConnection);
    QPainter painter(list.viewport());
    painter.setPen(list.palette().color(QPalette::PlaceholderText));
    // A viewport 300 wide leaves 220 for the text.
    painter.drawText(list.viewport()->rect().adjusted(40, 0, -40, 0), Qt::AlignCenter | Qt::TextWordWrap, text);
}
