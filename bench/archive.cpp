// What moving messages into the archive, or deleting them for good, costs above one bare statement for each table.

#include "bench/program.h"
#include "platform/data/archive.h"
#include "platform/data/messagerows.h"
#include "vexo/message/msgtrash.h"
#include "vexo/transfer/archivejob.h"
#include "vexo_comm/vexo_common.h"

namespace {

// Times archiving and permanent deletion against bare statements, on manifests stored in batches
// that a leading letter tells apart. Batches C to E are used up by the bare archiving, one in a
// run, batch Z is stored anew before each run of archiveNow, and batch A supplies the manifests
// that go through the trash. The runs consume their data, so the number of runs and the number of
// batches belong together.
constexpr int manifests = 1000, consignments = 10;

void store(const char *first, const QDateTime &shipped)
{
    QList<QVariantList> headers, bills, rows, containers;
    for (int i = 0; i < manifests; ++i) {
        // Six digits, as in A000042, make text order equal number order; the ranges in the bare
        // statements rely on that.
        const QString umr = first + QString::number(i).rightJustified(6, '0');
        headers << QVariantList {umr, "S1", 3, shipped};
        bills << QVariantList {umr, 1, "BILL"};
        for (int n = 1; n <= consignments; ++n) {
            rows << QVariantList {umr, 1, n, "HOUSE " + QString::number(n), "SHIPPER", "1 PIER ROAD", "BUYER"};
            containers << QVariantList {umr, "ABCU" + QString::number(n)};
        }
    }
    Transaction transaction;
    insertRows("M_CM", {"UMR", "SID", "STATUS", "SHIP_DATE"}, headers);
    insertRows("M_MASTER", {"UMR", "MASTER_ID", "MASTER_REF"}, bills);
    insertRows("M_CNSGNT", {"UMR", "MASTER_ID", "CON_ID", "HSE_REF1", "CNOR_NAME", "CNOR_ADDR1", "CNEE_NAME"}, rows);
    insertRows("M_CNTNR", {"UMR", "CNTNR_NO"}, containers);
    transaction.commit();
}

}

int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    const BenchProgram program;
    const QDateTime now = QDateTime::currentDateTime();
    for (const char *first : {"A", "B", "C", "D", "E"})
        store(first, now);

    Connection &db = Connection::instance();
    db.run("ANALYZE"); // as a server does by itself
    QList<const Table *> tables;
    for (const MessagePart &part : partsOf({"M_CM", {{"UMR", "A000000"}}}))
        tables << part.table;
    // Moves on by one letter in each bare run: three runs take C, D and E. A fourth would look for
    // F, which isn't stored.
    char first = 'C';
    compare(
        "archive 1,000 manifests", 3, [] { archiveNow([](const QString &) {}); }, "one statement for each table",
        [&] {
            // Held for its lifetime only, over both passes that touch ARCHIVE.
            const Archive archive;
            // Completes the start of a statement with one batch's range: for 'C' that is UMR >=
            // 'C' AND UMR < 'D'. The copies are committed before the second pass deletes their
            // sources.
            const auto forEach = [&](auto statement) {
                Transaction transaction;
                for (const Table *table : tables)
                    db.run(statement(*table) + " FROM " + table->name + " WHERE UMR >= ? AND UMR < ?",
                        {QString(QChar(first)), QString(QChar(first + 1))});
                transaction.commit();
            };
            // Naming the columns on both sides makes the copy independent of their order in the
            // archive's table.
            forEach([](const Table &table) {
                const QString columns = table.names().join(", ");
                return "INSERT INTO ARCHIVE." + table.name + " (" + columns + ") SELECT " + columns;
            });
            forEach([](const Table &) { return QString("DELETE"); });
            ++first;
        },
        3, [&] { store("Z", now.addYears(-1)); });
    compare(
        "delete 100 manifests for good", 8, // they leave the trash and enter the log, too
        [] {
            QVariantList entries;
            for (const Row entry : selectRows("MSG_LOG"))
                entries << entry.value("UR");
            PhyDel_Msg(entries);
        },
        "one statement for each table",
        [&] {
            Transaction transaction;
            for (const Table *table : tables)
                db.run("DELETE FROM " + table->name + " WHERE UMR >= 'B0001' AND UMR < 'B0002'");
        },
        3,
        [] {
            // Static, so that it goes on from run to run: A000000 to A000099, then the next
            // hundred. No manifest is sent to the trash twice.
            static int next = 0;
            QList<MessageKey> some;
            for (int i = 0; i < 100; ++i)
                some << MessageKey {"EMCM01", {"A" + QString::number(next++).rightJustified(6, '0')}};
            Refusals refusals;
            DelMsgFromMsgFolder(some, refusals);
        });
}
