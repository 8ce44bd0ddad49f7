// What the data layer costs above bare SQL.

#include "bench/ratio.h"
#include "platform/data/dataset.h"
#include "platform/data/messagerows.h"

// Stores one manifest, A1, with 100,000 consignments, then times reading them, writing changes to
// a tenth of them, and copying the whole manifest. The copies get UMRs of their own, so A1 keeps
// its size throughout.
int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    const BenchDatabase database;
    Connection &db = Connection::instance();

    QList<QVariantList> rows;
    // Gives 1,000 bills of 100 consignments with unique keys: i = 12345 becomes bill 124,
    // consignment 46.
    for (int i = 0; i < 100000; ++i)
        rows << QVariantList {
            "A1", i / 100 + 1, i % 100 + 1, "HOUSE " + QString::number(i), "SHIPPER", "1 PIER ROAD", "BUYER", 12.5};
    insertData("M_CM", {{"UMR", "A1"}});
    insertRows("M_CNSGNT", {"UMR", "MASTER_ID", "CON_ID", "HSE_REF1", "CNOR_NAME", "CNOR_ADDR1", "CNEE_NAME", "CON_WGT"}, rows);

    compare(
        "read 100,000 consignments into Rows", 1.5,
        [] {
            selectRows("M_CNSGNT", {{"UMR", "A1"}});
        },
        "loop over the query",
        [&] {
            QSqlQuery query = bareQuery("SELECT * FROM M_CNSGNT WHERE UMR = ? ORDER BY UMR, MASTER_ID, CON_ID");
            execute(query, {"A1"});
            // Fetching each column's value makes the bare loop pay for the values, not just for
            // stepping through rows.
            const int width = Catalogue::instance().table("M_CNSGNT").columns.size();
            while (query.next())
                for (int i = 0; i < width; ++i)
                    query.value(i);
        });

    // Raised by both sides, so that a row gets another number than it had and there is something
    // to write.
    int round = 0;
    DataSet set;
    // Bills 1 to 100 with 100 consignments each are the 10,000 rows.
    set.open("M_CNSGNT", Where {{"UMR", "A1"}}.compare("MASTER_ID", "<=", 100));
    compare(
        "write 10,000 changed rows with updateBatch", 1.5, [&] { set.updateBatch(); }, "prepared updates",
        [&] {
            ++round;
            Transaction transaction;
            QSqlQuery query = bareQuery("UPDATE M_CNSGNT SET CON_WGT = ? WHERE UMR = ? AND MASTER_ID = ? AND CON_ID = ?");
            for (int i = 0; i < 10000; ++i)
                execute(query, {round * 100 + i, "A1", i / 100 + 1, i % 100 + 1});
            transaction.commit();
        },
        3,
        [&] {
            ++round;
            for (int row = 0; row < set.recordCount(); ++row) {
                set.setRecNo(row);
                set.setValue("CON_WGT", round * 100 + row);
            }
        });

    // Shared by both sides: the copies are C1 to C3, then D4 to D6, and no key comes twice.
    int copy = 0;
    compare(
        "copy a manifest with 100,000 rows", 1.5,
        [&] {
            duplicateMessages("M_CM", {{"A1", "C" + QString::number(++copy)}}, {});
        },
        "one INSERT ... SELECT",
        [&] {
            // Leaves out the first column, which must be UMR, because the copy binds a new value
            // for it.
            const QString columns = Catalogue::instance().table("M_CNSGNT").names().mid(1).join(", ");
            db.run("INSERT INTO M_CNSGNT (UMR, " + columns + ") SELECT ?, " + columns + " FROM M_CNSGNT WHERE UMR = ?",
                {"D" + QString::number(++copy), "A1"});
        });
}
