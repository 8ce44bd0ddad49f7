/*
 * Checks how CargoDocuments edits the document numbers of cargo items in memory and writes them in
 * one go. The fixture stores three items of manifest U1, a test finds items by bill, consignment
 * and cargo number, changes them by position, and compares what the object or the database then
 * holds. Saving takes place inside a transaction that the caller opens and commits.
 */
#include "tests/support/database.h"
#include "vexo/manifest/documents.h"

namespace {

// Bill 1 with one consignment and two cargo items, bill 2 with one.
class DocumentsTest : public DatabaseTest
{
protected:
    DocumentsTest()
    {
        insertRows("M_CM", {"UMR"}, {{"U1"}});
        insertRows("M_MASTER", {"UMR", "MASTER_ID"}, {{"U1", 1}, {"U1", 2}});
        insertRows("M_CNSGNT", {"UMR", "MASTER_ID", "CON_ID"}, {{"U1", 1, 1}, {"U1", 2, 1}});
        insertRows("M_CARGO", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "SD_SEQ", "AMEND"},
            {{"U1", 1, 1, 1, 7, false}, {"U1", 1, 1, 2, 1, false}, {"U1", 2, 1, 1, 3, false}});
        store(1, 1, {{2, "A"}, {5, "B"}});
        store(2, 1, {{1, "a"}, {2, "C"}});
    }
    void store(int bill, int cargo, const QList<std::pair<int, QString>> &documents)
    {
        QList<QVariantList> rows;
        for (const auto &[id, number] : documents)
            rows << QVariantList {"U1", bill, 1, cargo, id, number};
        insertRows("M_SD", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "SD_ID", "DOC_REF"}, rows);
    }
    // Sums up an item as its documents, the next free id from SD_SEQ, and whether AMEND is set:
    // "5B 7D next 8 marked" is number B under id 5 and D under id 7.
    static QString stored(int bill, int cargo)
    {
        const Where item {{"UMR", "U1"}, {"MASTER_ID", bill}, {"CON_ID", 1}, {"CARGO_ID", cargo}};
        const Row row = selectRow("M_CARGO", item);
        QStringList texts;
        for (const Row one : selectRows("M_SD", item))
            texts << one.text("SD_ID") + one.text("DOC_REF");
        return texts.join(' ') + " next " + row.text("SD_SEQ") + (row.toBool("AMEND") ? " marked" : "");
    }
};

TEST_F(DocumentsTest, ChangesAreWrittenAtOnceAndDocumentsKeepTheirIds)
{
    CargoDocuments documents("U1");
    const int first = documents.find(1, 1, 1), second = documents.find(1, 1, 2);
    EXPECT_EQ(documents.find(3, 1, 1), -1);
    // An emptied number removes its document on saving, so id 2 disappears. D takes id 7 from
    // SD_SEQ, not 6 behind the highest id in use.
    documents.setNumber(first, 0, "");
    EXPECT_TRUE(documents.add(first, "D", 10)); // behind B, not into the gap
    EXPECT_TRUE(documents.add(second, "E", 10));
    documents.replace({first, second}, "e", "F"); // the third isn't listed
    documents.replace({first, second}, "F", "G");
    EXPECT_EQ(documents.changedItems(), QStringList({"1;1;1", "1;1;2"}));
    Transaction transaction;
    documents.save(true);
    transaction.commit();
    EXPECT_EQ(stored(1, 1), "5B 7D next 8 marked");
    EXPECT_EQ(stored(1, 2), "1G next 2 marked");
    EXPECT_EQ(stored(2, 1), "1a 2C next 3");
    EXPECT_FALSE(CargoDocuments("U1").isChanged());
}

TEST_F(DocumentsTest, HiddenDocumentsCountAndAreReplacedToo)
{
    // Starts one below the limit: 98 documents, with "old" as the fiftieth, at position 49. One
    // more fits at position 98, the next is refused.
    QList<std::pair<int, QString>> many;
    for (int i = 1; i <= CargoDocuments::most - 1; ++i)
        many << std::pair(i, i == 50 ? "old" : QString::number(i));
    store(1, 2, many);
    CargoDocuments documents("U1");
    const int item = documents.find(1, 1, 2);
    documents.replace({item}, "OLD", "new");
    EXPECT_EQ(documents.number(item, 49), "new");
    EXPECT_TRUE(documents.add(item, "last", 10));
    EXPECT_EQ(documents.number(item, 98), "last");
    EXPECT_FALSE(documents.add(item, "too many", 10));
    EXPECT_EQ(documents.count(item), 99);
}

}
