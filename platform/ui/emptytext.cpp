#include "platform/ui/emptytext.h"

#include <QAbstractScrollArea>
#include <QPainter>

void paintEmptyText(QAbstractScrollArea &list, const QString &text)
{
    QPainter painter(list.viewport());
    painter.setPen(list.palette().color(QPalette::PlaceholderText));
    painter.drawText(list.viewport()->rect().adjusted(40, 0, -40, 0), Qt::AlignCenter | Qt::TextWordWrap, text);
}
