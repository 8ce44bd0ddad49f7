// One number changed in all of a manifest's cargo, against the bare statements that do the same.
#include "bench/ratio.h"
#include "vexo/manifest/documents.h"

// Builds 5,000 bills with two cargo items each and two documents for each item, 20,000 documents
// in all. Before each timed save, `change` loads them into `all` and gives them a new number, so
// only the writing is measured. The bare side updates the same rows one by one, by their full key.
int main(int argc, char **argv)
{
    const QApplication app(argc, argv);
    const BenchDatabase database;
    constexpr int bills = 5000;
    insertRows("M_CM", {"UMR"}, {{"U1"}});
    QList<QVariantList> masters, consignments, cargo, documents;
    for (int bill = 1; bill <= bills; ++bill) {
        masters << QVariantList {"U1", bill};
        consignments << QVariantList {"U1", bill, 1};
        for (const int item : {1, 2}) {
            // The 3 is one above the highest SD_ID that the item's documents get below.
            cargo << QVariantList {"U1", bill, 1, item, 3};
            for (const int id : {1, 2})
                documents << QVariantList {"U1", bill, 1, item, id, "LIC" + QString::number(bill)};
        }
    }
    insertRows("M_MASTER", {"UMR", "MASTER_ID"}, masters);
    insertRows("M_CNSGNT", {"UMR", "MASTER_ID", "CON_ID"}, consignments);
    insertRows("M_CARGO", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "SD_SEQ"}, cargo);
    insertRows("M_SD", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "SD_ID", "DOC_REF"}, documents);

    int run = 0;
    std::optional<CargoDocuments> all;
    const auto change = [&] {
        // Counts on through both sides, 1 to 3 here and 4 to 6 in `bare`, so no run writes a
        // number that is already stored.
        ++run;
        // Replaces the object of the run before, and must come before `save`, which uses `all`
        // without asking whether it is filled.
        all.emplace("U1");
        for (const QVariantList &item : std::as_const(cargo))
            for (const int place : {0, 1})
                all->setNumber(all->find(item[1].toInt(), 1, item[3].toInt()), place, QString::number(run));
    };
    const auto save = [&] {
        Transaction transaction;
        all->save(true);
        transaction.commit();
    };
    const auto bare = [&] {
        ++run;
        Transaction transaction;
        QSqlQuery query = bareQuery(
            "UPDATE M_SD SET DOC_REF = ? WHERE UMR = ? AND MASTER_ID = ? AND CON_ID = ? AND CARGO_ID = ? AND SD_ID = ?");
        // Elements 1 to 4 are the rest of the key; element 5, the old number, isn't needed.
        for (const QVariantList &document : std::as_const(documents))
            execute(query, {QString::number(run), "U1", document[1], document[2], document[3], document[4]});
        transaction.commit();
    };
    compare("save 20,000 changed documents", 2, save, "one UPDATE for each", bare, 3, change);
}
