// What it costs to put a large manifest on pages, to show them and to write them into a PDF file.

#include "bench/program.h"
#include "platform/ui/report.h"
#include "vexo/reports/vexo_mainRpt.h"
#include "vexo_comm/vexo_common.h"

#include <QBuffer>
#include <QPainter>
#include <QPdfWriter>

namespace {

// Stores a manifest of 1,000 bills, 10,000 consignments and 20,000 cargo items, lays it out as a
// report, and times building the pages, writing them as PDF and showing the first. `build` puts a
// new Report into `report`, and `write` prints whichever is there, so a build has to come first.
// writeBare gets the texts of that same report, which gives both PDF files the same words.
constexpr int bills = 1000, consignments = 10, items = 2; // of each one above

void makeManifest()
{
    insertData("M_CM", {{"UMR", "U"}, {"TXPRT_MODE", "1"}, {"IO_BOUND", "I"}, {"STATEMENT", "2"}});
    QList<QVariantList> masters, consigned, cargo, equipment;
    for (int bill = 1; bill <= bills; ++bill) {
        masters << QVariantList {"U", bill, QStringLiteral("BL%1").arg(bill), true};
        for (int con = 1; con <= consignments; ++con) {
            consigned << QVariantList {"U", bill, con, QStringLiteral("H%1-%2").arg(bill).arg(con), "F1", "SHIPPER & CO",
                "1 PIER ROAD", "CN", QStringLiteral("BUYER %1 LTD").arg(con), "2 HARBOUR STREET", "HK", "CNSHA", "CNSHA", "HKHKG",
                false, 5, 1200, "KGM"};
            for (int item = 1; item <= items; ++item) {
                cargo << QVariantList {"U", bill, con, item, "TOYS AND GAMES, PLASTIC", true, "CT", 12, "N/M", 600, "KGM"};
                // Bill 42 gets TEST0000042, the same container for all of its items.
                equipment << QVariantList {"U", bill, con, item, 1, QStringLiteral("TEST%1").arg(bill, 7, 10, QChar('0'))};
            }
        }
    }
    insertRows("M_MASTER", {"UMR", "MASTER_ID", "MASTER_REF", "CONSOLIDATION"}, masters);
    insertRows("M_CNSGNT",
        {"UMR", "MASTER_ID", "CON_ID", "HSE_REF1", "FWDR1", "CNOR_NAME", "CNOR_ADDR1", "CNOR_COUNTRY", "CNEE_NAME", "CNEE_ADDR1",
            "CNEE_COUNTRY", "LOAD_PORT", "REP_PORT", "DSCRG_PORT", "TXSHIPMENT", "CON_PKG", "CON_WGT", "CON_WGTUNIT"},
        consigned);
    insertRows("M_CARGO",
        {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "GOOD_DESC", "CONTAINERIZED", "CAR_PKGTYPE", "CAR_PKG", "MARKS_NOS", "CAR_WGT",
            "CAR_WGTUNIT"},
        cargo);
    insertRows("M_EQPT", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "EQPT_ID", "CONTAINER_NO"}, equipment);
}

// The same texts at the same places, written with nothing but Qt.
void writeBare(const QStringList &pages)
{
    // Written into memory, as `write` does too, so the disk has no part in the ratio.
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    QPdfWriter writer(&file);
    // Declared after the writer and so destroyed before it: painting ends while the writer and its
    // buffer still exist.
    QPainter painter(&writer);
    // Lets positions and the font size count in 96ths of an inch whatever the writer's resolution:
    // at 1200 dots per inch the factor is 12.5.
    painter.scale(writer.logicalDpiX() / 96.0, writer.logicalDpiY() / 96.0);
    QFont font("Liberation Sans");
    font.setPixelSize(13);
    painter.setFont(font);
    for (qsizetype page = 0; page < pages.size(); ++page) {
        // The writer begins with a page, so a new one is needed only from the second on.
        if (page)
            writer.newPage();
        // Raised before it is used: the first line stands at 10, the third at 30.
        int y = 0;
        for (const QString &text : pages[page].split('\n'))
            painter.drawText(QPointF(40, y += 10), text);
    }
}

}

int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    const BenchProgram program;
    makeManifest();
    const ManifestPrint manifest {{"EMCM01", {"U"}}};

    std::unique_ptr<Report> report;
    const auto build = [&] {
        // Frees the report of the run before; the last one built stays for the steps below.
        report = std::make_unique<Report>("Manifest");
        printManifest(*report, manifest);
    };
    compare("build the pages of 1,000 bills, 10,000 consignments", 4 + 1, build, "read their rows", // which it does as well
        [&] {
            for (const char *level : {"CM", "MASTER", "CNSGNT", "CARGO", "DC", "SD", "EQPT"})
                manifest.rows(level);
        });
    // Only possible after the comparison above, since `report` is null until `build` has run.
    // There is one string for each page, its lines parted by line breaks.
    const QStringList texts = report->texts();
    std::printf("%d pages\n", report->pages());

    const auto write = [&] {
        QBuffer file;
        file.open(QIODevice::WriteOnly);
        QPdfWriter writer(&file);
        report->print(writer);
    };
    // A limit below 1: the report has to be written faster than its bare texts. One run each.
    compare(
        "write them into a PDF file", 0.9, write, "the texts alone, by drawText", [&] { writeBare(texts); }, 1);
    // Both sides build the report, so they differ only in painting one page or printing them all.
    // The limit allows the first page a seventh of the whole.
    compare(
        "build them and show the first", 1 / 7.0,
        [&] {
            build();
            QImage screen(800, 1130, QImage::Format_RGB32);
            QPainter painter(&screen);
            report->paint(painter, 1);
        },
        "write them all",
        [&] {
            build();
            write();
        },
        1);
}
