// What importing and exporting a large manifest cost above writing and reading its rows.

#include "bench/program.h"
#include "vexo/transfer/manifestwriter.h"
#include "vexo_comm/vexo_common.h"
#include "vximp/VXImp_Init.h"

#include <QFile>

namespace {

// They multiply to 10,000 consignments and 20,000 items. The title of the import comparison spells
// these totals out, so it has to change along with them.
constexpr int bills = 1000, consignments = 10, items = 2; // of each one above

QByteArray manifestFile()
{
    QString text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n<Manifest>\r\n<Header manifestRefNo=\"V1\" ioBound=\"I\" "
                   "transportMode=\"1\" "
                   "statement=\"2\" submissionType=\"F\" carrier=\"ACME01\" >\r\n<TransportDtls vesselName=\"STAR\" "
                   "actualArrivalDate=\"20260305\" />\r\n</Header>\r\n<BillLads>\r\n";
    for (int bill = 0; bill < bills; ++bill) {
        text +=
            QStringLiteral("<Master amended=\"N\" masterRefNo=\"BL%1\" consolidated=\"Y\" partShipment=\"N\" >\r\n").arg(bill);
        for (int con = 0; con < consignments; ++con) {
            // XML allows no bare ampersand in an attribute, so the one in the shipper's name is
            // turned into an entity once the numbers are filled in.
            text +=
                QStringLiteral("<Consign amended=\"N\" hseRef1=\"H%1-%2\" fwdr1=\"F1\" cnorName=\"SHIPPER & CO\" "
                               "cnorAddrLine1=\"1 PIER ROAD\" cnorCntyCode=\"CN\" cneeName=\"BUYER LTD\" "
                               "cneeAddrLine1=\"2 HARBOUR STREET\" cneeCntyCode=\"HK\" loadPortCode=\"CNSHA\" "
                               "receiptPortCode=\"CNSHA\" dischrgPortCode=\"HKHKG\" transhipment=\"N\" qty=\"5\" wgt=\"1200\" "
                               "wgtUnit=\"KGM\" >\r\n")
                    .arg(bill)
                    .arg(con)
                    .replace(" & ", " &amp; ");
            // The bill's number is padded to seven digits, so bill 42 gives TEST0000042. All
            // twenty items of a bill name that same container.
            for (int item = 0; item < items; ++item)
                text += QStringLiteral("<Cargo amended=\"N\" cntrized=\"Y\" gdsDesc=\"TOYS AND GAMES, PLASTIC\" pkgType=\"CT\" "
                                       "noOfPkgs=\"12\" marksNos=\"N/M\" wgt=\"600\" wgtUnit=\"KGM\" >\r\n"
                                       "<Eqt cntrNo=\"TEST%1\" />\r\n</Cargo>\r\n")
                            .arg(bill, 7, 10, QChar('0'));
            text += "</Consign>\r\n";
        }
        text += "</Master>\r\n";
    }
    return (text + "</BillLads>\r\n</Manifest>").toUtf8();
}

// Peak memory of the process in bytes; writing 5 to clear_refs sets the mark back.
qint64 memory(const char *field)
{
    // The field is matched as the start of a line, and the kernel counts in kB: "VmHWM: 2048 kB"
    // gives 2048 * 1024 = 2,097,152 bytes. VmRSS is what the process holds now, VmHWM the most it
    // has held.
    QFile status("/proc/self/status");
    if (status.open(QIODevice::ReadOnly))
        for (const QByteArray &line : status.readAll().split('\n'))
            if (line.startsWith(field))
                return line.simplified().split(' ').value(1).toLongLong() * 1024;
    return 0;
}

}

int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    const BenchProgram program;
    // The SID is the carrier that manifestFile names in the header.
    insertData("CMPY_C", {{"SID", "ACME01"}, {"BRNO", "12345678-001"}, {"BRANCHNO", "1"}});

    const QByteArray xml = manifestFile();
    const QTemporaryDir folder;
    const QString path = folder.filePath("m.xml");
    // Writes the whole file anew, here for the first import and later on behalf of compare, which
    // gets it as its last argument. A short write throws, so no import is timed on part of a file.
    const auto drop = [&] {
        QFile file(path);
        if (!file.open(QIODevice::WriteOnly) || file.write(xml) != xml.size())
            throw Error(file.errorString());
    };
    drop();
    // The peak is set back after the XML is built: its UTF-16 text took about twice the bytes of
    // the file, and that would otherwise count as the import's.
    QFile marks("/proc/self/clear_refs");
    if (marks.open(QIODevice::WriteOnly))
        marks.write("5");
    marks.close();
    // The XML in memory is already part of this figure, so the growth leaves it out.
    const qint64 before = memory("VmRSS");
    ImportResult result = ImportFile(path, "U1");
    // A peak 40 MB above the start for a file of 8 MB gives 5.0. The exit code at the end accepts
    // up to 10.
    const double growth = double(memory("VmHWM") - before) / xml.size();
    std::printf("%s, %.1f MB, memory %.1f times the file\n", result.success ? "imported" : qPrintable(result.errorLog),
        xml.size() / 1e6, growth);
    if (!result.success)
        return 1;

    // The same rows, in the columns that hold something.
    struct Stored
    {
        QString sql;
        QList<QVariantList> rows;
    };
    QList<Stored> stored;
    for (const Table *table : Catalogue::instance().family("M_CM")) {
        const Rows rows = selectRows(table->name, {{"UMR", result.umr}});
        QList<int> columns;
        // A column stays if at least one row has a value in it. The break leaves only the loop
        // over the rows, so each column is listed once.
        for (int i = 0; i < table->columns.size(); ++i)
            for (const Row row : rows)
                if (!row.value(i).isNull()) {
                    columns << i;
                    break;
                }
        QStringList names, places;
        for (const int i : columns) {
            names << table->columns[i].name;
            places << "?";
        }
        Stored one {"INSERT INTO " + table->name + " (" + names.join(", ") + ") VALUES (" + places.join(", ") + ")", {}};
        for (const Row row : rows) {
            QVariantList values;
            for (const int i : columns)
                values << row.value(i);
            one.rows << values;
        }
        // A table without rows has kept no columns either, and an INSERT with empty lists isn't
        // valid SQL.
        if (!one.rows.isEmpty())
            stored << one;
    }

    int round = 0;
    compare(
        "import 1,000 bills, 10,000 consignments, 20,000 items", 2, [&] { result = ImportFile(path, "U1"); }, "insert their rows",
        [&] {
            // Each round writes under a key of its own, X1, then X2, so its rows don't collide
            // with those of the round before.
            const QString umr = "X" + QString::number(++round);
            Transaction transaction;
            for (Stored &table : stored) {
                QSqlQuery query = bareQuery(table.sql);
                for (QVariantList &row : table.rows) {
                    // This counts on UMR being the first column of each table. It is never dropped
                    // above, because the rows were selected by its value.
                    row[0] = umr;
                    execute(query, row);
                }
            }
            transaction.commit();
        },
        3, drop);

    // Read only after the comparison, since each import in it overwrites result: the export works
    // on the manifest imported last.
    const QString umr = result.umr;
    compare(
        "export them", 3, [&] { manifestXml({umr}); }, "read their rows",
        [&] {
            for (const Table *table : Catalogue::instance().family("M_CM"))
                if (table->name != "M_TREE")
                    selectRows(table->name, {{"UMR", umr}});
        });
    return growth <= 10 ? 0 : 1;
}
