/*
 * Checks how Report breaks rows, headings and sections into pages. Most tests add content and then
 * read it back through texts(), which gives one text per page with its lines separated by
 * newlines. The last two print to a PDF writer and paint on an image instead.
 */
#include "platform/ui/report.h"

#include <gtest/gtest.h>
#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <QPdfWriter>

namespace {

void number(Report &band, int page)
{
    band.row({{{}, QStringLiteral("Page %1").arg(page), 1, Report::Open}});
}

// Pages count from 1, as they do in the printed numbers, while the list behind them counts from 0.
QStringList lines(const Report &report, int page)
{
    return report.texts().value(page - 1).split('\n');
}

}

TEST(ReportTest, APageFillsUpAndSectionsNumberAnew)
{
    Report report("Two vouchers");
    report.section({.header = number});
    report.section({.footer = number}); // in place of the first, which has no page yet
    for (int row = 0; row < 100; ++row)
        report.row({{"No.", QString::number(row)}});
    const int first = report.pages();
    // The new section starts page 5 of the report but numbers it 7. The footer's text is listed
    // ahead of the rows, so "Page 7" comes before "last".
    report.section({.footer = number, .firstPage = 7});
    report.row({{{}, "last"}});
    report.section({.footer = number}); // nothing follows: no empty page

    EXPECT_EQ(first, 4);
    EXPECT_EQ(report.pages(), 5);
    EXPECT_EQ(report.texts().join('\n').count("No."), 100);
    EXPECT_EQ(lines(report, 2).first(), "Page 2");
    EXPECT_EQ(lines(report, 5), QStringList({"Page 7", "last"}));
}

TEST(ReportTest, AHeadingStaysWithItsRowAndShortRowsStayWhole)
{
    // Thirty different starting heights let the end of a page fall before, inside and after the
    // block. Wherever it falls, both headings and the whole row must be on the last page together.
    for (int before = 20; before < 50; ++before) {
        Report report("");
        for (int row = 0; row < before; ++row)
            report.row({{{}, "x"}});
        report.heading("Consignment");
        report.nest([&] {
            report.heading("Cargo");
            report.row({{"Goods", "a\nb\nc"}, {"Marks", "d"}});
        });
        const QStringList last = lines(report, report.pages());
        EXPECT_EQ(
            last.mid(last.indexOf("Consignment")), QStringList({"Consignment", "Cargo", "Goods", "a", "b", "c", "Marks", "d"}))
            << before;
    }
}

// Bills with their consignments: a bill doesn't begin at the foot of a page, and goes on under its name.
TEST(ReportTest, WhatIsNestedGoesOnOverleafUnderItsName)
{
    for (int before = 20; before < 50; ++before) {
        Report report("");
        for (int row = 0; row < before; ++row)
            report.row({{{}, "x"}});
        for (const char *bill : {"A", "B"}) {
            report.heading(bill);
            report.headingRow({{"Remarks", "none"}});
            report.nest(
                [&] {
                    for (int consignment = 0; consignment < 30; ++consignment)
                        report.row({{{}, "goods"}});
                },
                QString(bill) + " goes on");
        }
        // Holds the bill that began last, across pages. A page that starts in the middle of it
        // must open with that bill's name and "goes on", not with a bare row.
        QString bill;
        for (const QString &page : report.texts()) {
            const QStringList lines = page.split('\n');
            const QString first = lines.first();
            EXPECT_TRUE(first == "x" || first == "A" || first == "B" || first == bill + " goes on") << before << qPrintable(page);
            for (const char *one : {"A", "B"})
                if (const qsizetype at = lines.indexOf(one); at >= 0) {
                    // The name, its heading row and at least one nested row have to share a page.
                    EXPECT_EQ(lines.mid(at + 1, 3), QStringList({"Remarks", "none", "goods"})) << before;
                    bill = one;
                }
        }
    }
}

TEST(ReportTest, ALongTextLeavesRoomForItsNeighbours)
{
    Report report("");
    const QString text = QString("delivered through electronic means ").repeated(6).trimmed();
    report.row({{{}, text, 0}, {{}, "2026/03/01"}});
    report.row({{{}, text, 0}, {{}, text, 0}, {{}, "short", 0}});
    const QStringList printed = lines(report, 1);
    // The date must be found as a line of its own, so it was neither squeezed out nor wrapped by
    // the long text beside it.
    EXPECT_TRUE(printed.contains("2026/03/01"));
    EXPECT_TRUE(printed.contains("short"));
    // The long text holds the word six times and is printed in three cells, so 18 means that
    // nothing was cut off.
    EXPECT_EQ(printed.join(' ').count("electronic"), 18);
}

TEST(ReportTest, AHighRowGoesOnOverleafWithoutLosingALine)
{
    QStringList text;
    for (int line = 0; line < 200; ++line)
        text << "line " + QString::number(line);
    Report report("");
    report.section({.header = number, .footer = number});
    report.nest([&] { report.row({{"Remarks", text.join('\n')}, {"Short", "one"}}); });
    EXPECT_EQ(report.pages(), 4);
    QStringList printed = report.texts().join('\n').split('\n');
    // Header and footer both print the number, hence two on each page. Labels and the short cell
    // must not be repeated overleaf. What remains after removing them has to be the 200 lines,
    // complete and in order.
    for (int page = 1; page <= 4; ++page)
        EXPECT_EQ(printed.removeAll("Page " + QString::number(page)), 2);
    for (const char *other : {"Remarks", "Short", "one"})
        EXPECT_EQ(printed.removeAll(other), 1) << other;
    EXPECT_EQ(printed, text);
}

TEST(ReportTest, TextsWrapAtWordsAndKeepTheirCharacters)
{
    const QString words = QString("battery operated toy trains ").repeated(8).trimmed(), letters = QString(300, 'm');
    // The last character lies outside the 16-bit range and takes two units in a QString. A line
    // break between the two would destroy it.
    const QString chinese = QString(QStringLiteral("\u8f2a\u8239\U0002000b")).repeated(40);
    const struct
    {
        // The joint is what a break swallows: a blank between words, and nothing within a run of
        // letters or Chinese text, which has no blanks to break at.
        QString text;
        const char *joint;
    } cases[] {{words, " "}, {letters, ""}, {chinese, ""}};
    for (const auto &one : cases) {
        Report report("");
        report.row({{{}, one.text}});
        const QStringList printed = lines(report, 1);
        EXPECT_GT(printed.size(), 1);
        EXPECT_EQ(printed.join(one.joint), one.text);
        for (const QString &line : printed)
            EXPECT_FALSE(line.back().isHighSurrogate() || line.front().isLowSurrogate());
    }
}

TEST(ReportTest, APartOfThePagesIsPrintedAndStoppedOnRequest)
{
    Report report("Pages");
    for (int page = 0; page < 5; ++page) {
        report.section({});
        report.row({{{}, "x"}});
    }
    const auto print = [&](int first, int last, int stop) {
        QBuffer file;
        file.open(QIODevice::WriteOnly);
        QPdfWriter writer(&file);
        QList<int> printed;
        // The callback gets each page's number and decides whether to go on. A stop of 0 equals no
        // page, so such a run is completed and print() returns true.
        const bool done = report.print(writer, first, last, [&](int page) {
            printed << page;
            return page != stop;
        });
        EXPECT_EQ(done, !stop);
        return printed;
    };
    // A last page of 0 means up to the end, and one beyond the end, such as 9, is cut to 5. If the
    // first is greater than the last, the pages come in reverse. The page at which printing stops
    // is still reported.
    EXPECT_EQ(print(1, 0, 0), QList<int>({1, 2, 3, 4, 5}));
    EXPECT_EQ(print(2, 3, 0), QList<int>({2, 3}));
    EXPECT_EQ(print(4, 9, 0), QList<int>({4, 5}));
    EXPECT_EQ(print(1, 0, 2), QList<int>({1, 2}));
    EXPECT_EQ(print(5, 1, 0), QList<int>({5, 4, 3, 2, 1}));
    EXPECT_EQ(print(3, 2, 0), QList<int>({3, 2}));
}

// Thin lines at a small size: each box keeps all four of its sides.
TEST(ReportTest, RulesShowAtEveryZoom)
{
    Report report("", false, {0, 0, 0, 0});
    report.row({{{}, " "}, {{}, " "}});
    for (const double zoom : {0.3, 0.7, 1.0, 1.3}) {
        QImage image((report.paper() * zoom).toSize(), QImage::Format_RGB32);
        image.fill(Qt::white);
        QPainter painter(&image);
        painter.scale(zoom, zoom);
        report.paint(painter, 1);
        painter.end();
        int dark = 0;
        for (int x = 0, before = 255; x < image.width(); ++x) {
            const int now = qGray(image.pixel(x, int(10 * zoom)));
            // Counts the steps from light to dark along one row of pixels, which is once per
            // upright line however wide it is. Starting from white lets a line at the very edge
            // count. At a zoom of 0.3 a thin line is narrower than a pixel and could fade away.
            dark += now < 128 && before >= 128;
            before = now;
        }
        EXPECT_GE(dark, 2) << zoom; // the last one may lie just outside
    }
}
