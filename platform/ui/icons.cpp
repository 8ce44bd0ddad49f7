#include "platform/ui/icons.h"

#include <QFile>
#include <QGuiApplication>
#include <QHash>
#include <QPainter>
#include <QPalette>
#include <QPixmap>
#include <QRegularExpression>
#include <QSvgRenderer>

namespace {

void addDrawn(QIcon &icon, const QByteArray &drawing, QIcon::Mode mode)
{
    QSvgRenderer renderer(drawing);
    for (const int size : {16, 18, 20, 24, 32, 36, 40, 48, 64}) {
        QPixmap pixmap(size, size);
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        renderer.render(&painter);
        painter.end();
        icon.addPixmap(pixmap, mode);
    }
}

}

bool isDark()
{
    return QGuiApplication::palette().color(QPalette::Window).lightness() < 128;
}

QColor warningColour()
{
    return isDark() ? QColor(255, 128, 128) : QColor(192, 0, 0);
}

QIcon icon(const QString &name)
{
    const bool dark = isDark();
    static QHash<QString, QIcon> drawn;
    QIcon &icon = drawn[name + (dark ? "*" : "")];
    QFile file(":/data/icons/" + name + ".svg");
    if (!icon.isNull() || !file.open(QIODevice::ReadOnly))
        return icon;
    QByteArray drawing = file.readAll();
    if (dark)
        drawing.replace("#5f6b7a", "#b4bec9");
    addDrawn(icon, drawing, QIcon::Normal);
    // On a selected row the drawing takes the colour of the row's text.
    static const QRegularExpression colours("#[0-9a-f]{6}");
    addDrawn(icon,
        QString::fromUtf8(drawing).replace(colours, QGuiApplication::palette().color(QPalette::HighlightedText).name()).toUtf8(),
        QIcon::Selected);
    return icon;
}
