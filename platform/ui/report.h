// Paper: a report appends rows of boxes in ordinary loops, pages break by themselves, and the same pages are seen, printed
// and saved. Lengths are pixels of 1/96 inch.
//
//     void printVoucher(Report &out, const Row &voucher, const Rows &equipment)
//     {
//         out.section(numberedPages()); // of commkit/preview.h
//         out.row({{texts("UMR"), voucher.text("UMR")}, {texts("GODOWN"), voucher.text("GODOWN"), 2}}); // 1/3 and 2/3
//         if (!equipment.isEmpty())
//             out.heading(texts("EQUIPMENT"));
//         for (const Row one : equipment)
//             out.row({{texts("CONTAINER_NO"), one.text("CONTAINER_NO")}, {texts("SEAL_NO"), one.text("SEAL_NO")}});
//     }
#pragma once

#include <QMarginsF>
#include <QSizeF>
#include <QStringList>
#include <functional>
#include <memory>

class QPagedPaintDevice;
class QPainter;

class Report
{
public:
    enum Look : unsigned {
        Plain = 0,
        Bold = 1,
        Underlined = 2,
        Heading = 4, // 12 points and bold; all else has 10
        Title = 8, // 14 points and bold
        ToRight = 16,
        Centred = 32,
        Open = 64, // without a box
        Shaded = 128,
        Blank = 256, // on lines, to write on or under the text
        Tick = 512, // a small box before the text
        Ticked = 1024,
    };
    struct Cell
    {
        QString caption, text; // the caption above, in bold; both wrap
        double width = 1; // share of the row; 0: as wide as its text, if the others leave that much
        unsigned look = Plain;
    };
    using Band = std::function<void(Report &band, int page)>;
    struct Section
    {
        Band header, footer; // on each of its pages
        int firstPage = 1;
    };

    explicit Report(const QString &title, bool landscape = false, const QMarginsF &millimetres = {10.16, 12.7, 10.16, 12.7});
    ~Report();
    void section(const Section &section); // begins a page, unless the last one is still empty, and numbers anew
    void row(const QList<Cell> &cells); // as high as its highest cell; what doesn't fit on a page goes on overleaf
    void headingRow(const QList<Cell> &cells); // a row that stays with the one that follows
    void heading(const QString &text, unsigned look = Heading);
    void gap(double height);
    void rule(); // across the page
    // In a frame of their own, as the consignments of a bill. `overleaf` stands above them on each page where they go on.
    void nest(const std::function<void()> &rows, const QString &overleaf = {});

    const QString &title() const;
    int pages() const;
    QSizeF paper() const;
    QStringList texts() const; // of each page, one a line
    void paint(QPainter &painter, int page) const; // pages count from 1
    // Backwards when `last` comes before `first`; `last` 0 is the end. False: `next` said stop, or the device failed.
    bool print(QPagedPaintDevice &device, int first = 1, int last = 0, const std::function<bool(int page)> &next = {}) const;

private:
    struct Pages;
    std::unique_ptr<Pages> m_pages;
};
