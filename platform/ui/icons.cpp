/*
 * Turns SVG drawings from the program's resources into icons whose colours are settled at
 * painting, not at loading. icon() reads a drawing once and keeps it; its engine then recolours
 * the SVG by palette and mode, renders it and stores the result in Qt's pixmap cache. A change of
 * palette thus needs a repaint, but no new QIcon.
 */
#include "platform/ui/icons.h"

#include <QApplication>
#include <QFile>
#include <QIconEngine>
#include <QPainter>
#include <QPalette>
#include <QPixmapCache>
#include <QRegularExpression>
#include <QStyle>
#include <QStyleOption>
#include <QSvgRenderer>

namespace {

// Draws itself anew for each palette, so that open windows follow the desktop from light to dark.
class Drawing : public QIconEngine
{
public:
    Drawing(const QString &name, const QByteArray &svg) : m_name(name), m_svg(svg) { }
    QIconEngine *clone() const override { return new Drawing(*this); }
    void paint(QPainter *painter, const QRect &rect, QIcon::Mode mode, QIcon::State state) override
    {
        // The pixmap is asked for in device pixels: a rect of 24 px at a ratio of 2 is filled from
        // 48 px and stays sharp.
        painter->drawPixmap(rect, pixmap(rect.size() * painter->device()->devicePixelRatioF(), mode, state));
    }
    QPixmap pixmap(const QSize &size, QIcon::Mode mode, QIcon::State) override
    {
        const QColor selected = QGuiApplication::palette().color(QPalette::HighlightedText);
        // Without the palette's part in the key, a pixmap drawn for the light desktop would still
        // be found after the change to dark.
        const QString key =
            QStringLiteral("%1 %2 %3 %4 %5").arg(m_name).arg(size.width()).arg(mode).arg(isDark()).arg(selected.rgb());
        QPixmap pixmap;
        if (QPixmapCache::find(key, &pixmap))
            return pixmap;
        pixmap = QPixmap(size);
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        QSvgRenderer(coloured(mode, selected)).render(&painter);
        painter.end();
        if (mode == QIcon::Disabled) {
            QStyleOption option;
            option.palette = QGuiApplication::palette();
            pixmap = QApplication::style()->generatedIconPixmap(mode, pixmap, &option);
        }
        QPixmapCache::insert(key, pixmap);
        return pixmap;
    }

private:
    QByteArray coloured(QIcon::Mode mode, const QColor &selected) const
    {
        static const QRegularExpression colours("#[0-9a-f]{6}");
        if (mode == QIcon::Selected) // on a selected row the drawing takes the colour of the row's text
            return QString::fromUtf8(m_svg).replace(colours, selected.name()).toUtf8();
        // Only the grey is exchanged, so the accent stays. replace() changes the array it is
        // called on, hence the copy.
        return isDark() ? QByteArray(m_svg).replace("#5f6b7a", "#b4bec9") : m_svg;
    }
    QString m_name;
    QByteArray m_svg;
};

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
    static QHash<QString, QIcon> drawn;
    QIcon &icon = drawn[name];
    QFile file(":/data/icons/" + name + ".svg");
    // A name without a file keeps its empty entry, so the file is tried again at the next call.
    if (icon.isNull() && file.open(QIODevice::ReadOnly))
        icon = QIcon(new Drawing(name, file.readAll()));
    return icon;
}
