// What it costs to find manifests by what lies in them: 100,000 of them with 1,000,000 consignments and 300,000 containers.

#include "bench/program.h"
#include "vexo/message/msgsearch.h"

namespace {

// `columns` are expressions of i, which runs from 0.
void fill(const char *table, const char *names, const char *columns, int rows)
{
    // The database makes the rows itself: for 3 rows, i runs through 0, 1 and 2. At least one row
    // is written, even for 0. The last arg() fills the lowest marker left in the text, so a
    // remainder in `columns` needs a space after its sign: "i % 3" stays as it is, but "i%3" would
    // be taken for a marker.
    Connection::instance().run(
        QStringLiteral("INSERT INTO %1 (%2) WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n "
                       "WHERE i < %4) SELECT %3 FROM n")
            .arg(table, names, columns)
            .arg(rows - 1));
}

}

// Fills six tables with generated rows, then runs one search after another through a search box
// and sets its time against listing the first 10,000 manifests without a condition. Results are
// checked only for being too few.
int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    const BenchProgram program;

    constexpr int manifests = 100000, consignments = 1000000;
    Transaction transaction;
    fill("M_CM", "UMR, SID, STATUS, MFT_REF_NO",
        "'U' || (1000000 + i), 'S' || (i % 20), CASE i % 3 WHEN 0 THEN 3 ELSE 193 END, 'V' || i", manifests);
    fill("M_MASTER", "UMR, MASTER_ID, MASTER_REF", "'U' || (1000000 + i), 1, 'BL' || (1000000 + i)", manifests);
    // Whole-number division puts ten consignments into each manifest: i = 4711 is number 1 in
    // U1000471, with HB1004711, Consignee 32977 and Consignor 4711.
    fill("M_CNSGNT", "UMR, MASTER_ID, CON_ID, HSE_REF1, CNEE_NAME, CNOR_NAME",
        "'U' || (1000000 + i / 10), 1, i % 10, 'HB' || (1000000 + i), 'Consignee ' || (i * 7 % 100003), 'Consignor ' || (i % "
        "100003)",
        consignments);
    fill("M_CARGO", "UMR, MASTER_ID, CON_ID, CARGO_ID", "'U' || (1000000 + i / 10), 1, i % 10, 1", consignments);
    fill("M_DC", "UMR, MASTER_ID, CON_ID, CARGO_ID, DC_ID, PERMIT_NO",
        "'U' || (1000000 + i / 10), 1, i % 10, 1, 1, 'P' || (1000000 + i)", consignments);
    // Three containers to a manifest: ABCU1126700 lies in U1042233.
    fill("M_CNTNR", "UMR, CNTNR_NO", "'U' || (1000000 + i / 3), 'ABCU' || (1000000 + i)", 300000);
    transaction.commit();
    Connection::instance().run("ANALYZE");

    const MessageType &type = messageType("EMCM01");
    const auto firstRows = [&] { findMessages(type, {}, "UMR DESC", 10000); };
    struct Case
    {
        const char *control, *text;
        double limit; // where the first 10,000 take 25 ms, whole values take at most 0.1 s, and patterns 0.3 s
        // The least number of hits, not of manifests: HB15000* fits HB1500000 to HB1500099, 100
        // consignments in ten manifests. Where more than 10,000 would fit, as for status 3, the
        // limit given to findMessages caps it.
        int found;
    };
    for (const Case &one : {
             Case {"edtCntnrNo", "ABCU1126700", 4, 1},
             {"edtCntnrNo", "ABCU1126*", 12, 1000},
             {"edtCntnrNo", "*12670*", 12, 13},
             {"edtHseRef", "HB1500000", 4, 1},
             {"edtHseRef", "HB15000*", 12, 100},
             {"edtHseRef", "*50000*", 12, 11},
             {"edtPermitNo", "P1500000", 4, 1},
             {"edtPermitNo", "*50000*", 12, 11},
             {"edtCneeName", "Consignee 4711", 4, 10},
             {"edtCneeName", "*4711*", 12, 200},
             {"edtMasterRef", "*0471*", 12, 100},
             {"edtCneeName", "*é47*", 12, 0},
             {"edtPermitNo", "*", 12, 10000},
             {"edtPermitNo", "P*", 12, 10000},
             {"cmbxCMStatus", "3", 12, 10000},
         }) {
        // A new box for each case, so no text is left from the one before.
        MessageSearchBox box("CM", MessageSearchBox::Lists);
        // Emptied so that a user it may start with doesn't narrow the search.
        box.setText("cmbxCMModUID", {});
        box.setText(one.control, one.text);
        int found = 0;
        const QString name = QStringLiteral("%1 %2").arg(one.control, one.text);
        compare(
            qPrintable(name), one.limit, [&] { found = findMessages(type, box.wanted(), "UMR DESC", 10000).size(); },
            "the first 10,000 manifests", firstRows);
        // Only prints a line; the remaining cases still run.
        if (found < one.found)
            std::printf("    found only %d\n", found);
    }
}
