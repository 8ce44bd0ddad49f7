// What a manifest's interchange costs above reading its rows, and whether a consignment costs more among many.

#include "bench/ratio.h"
#include "tests/support/database.h"
#include "vexo/signing/build.h"

namespace {

// Consignments as they usually are: two parties, a forwarder, four places, one cargo item in a container.
void storeManifest(const QString &umr, int consignments)
{
    // Thirty thousand consignments make 300 bills and 3,000 make 30, so both manifests keep the
    // same shape and differ in length alone.
    constexpr int perBill = 100;
    insertData("M_CM", {{"UMR", umr}, {"SID", "DEMO001"}, {"TXPRT_MODE", "1"}, {"IO_BOUND", "I"}});
    QList<QVariantList> bills, rows, items, equipment;
    for (int i = 0; i < consignments; ++i) {
        // Both numbers start at 1, and the consignment's starts again with each bill: i = 250
        // gives bill 3, number 51. The bill's own row is added when its first consignment comes
        // up.
        const int bill = i / perBill + 1, number = i % perBill + 1;
        if (number == 1)
            bills << QVariantList {umr, bill, "BILL " + QString::number(bill)};
        rows << QVariantList {umr, bill, number, "HOUSE " + QString::number(i), "FWD1", "Lion City Exporters Pte Ltd",
            "1 Pier Road", "Singapore", "SG", "Wing & Co", "18 Container Port Road", "Kwai Chung", "HK", "25550003", "SGSIN",
            "HKHKG", "HKHKG", 10, 125.5, "KGM"};
        items << QVariantList {
            umr, bill, number, 1, "Plastic toys in cartons", true, "WING 1-10", "CT", 10, 125.5, "KGM", 1.5, "MTQ"};
        // Thirty consignments in a row share a container: i = 0 to 29 name HLSU1000000, and i = 30
        // begins HLSU1000001.
        equipment << QVariantList {umr, bill, number, 1, 1, "HLSU" + QString::number(1000000 + i / 30)};
    }
    Transaction transaction;
    insertRows("M_MASTER", {"UMR", "MASTER_ID", "MASTER_REF"}, bills);
    insertRows("M_CNSGNT",
        {"UMR", "MASTER_ID", "CON_ID", "HSE_REF1", "FWDR1", "CNOR_NAME", "CNOR_ADDR1", "CNOR_ADDR2", "CNOR_COUNTRY", "CNEE_NAME",
            "CNEE_ADDR1", "CNEE_ADDR2", "CNEE_COUNTRY", "CNEE_TEL", "LOAD_PORT", "DSCRG_PORT", "DEST_PORT", "CON_PKG", "CON_WGT",
            "CON_WGTUNIT"},
        rows);
    insertRows("M_CARGO",
        {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "GOOD_DESC", "CONTAINERIZED", "MARKS_NOS", "CAR_PKGTYPE", "CAR_PKG", "CAR_WGT",
            "CAR_WGTUNIT", "CAR_VOL", "CAR_VOLUNIT"},
        items);
    insertRows("M_EQPT", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "EQPT_ID", "CONTAINER_NO"}, equipment);
    transaction.commit();
}

}

int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    const BenchDatabase database;
    TestDataManager data;
    data.parameters["SYNTAX/EMCM01"] = "UNOA:4";
    // The host is given the address of a local object, so data has to live until the last build is
    // over.
    Host::instance().data = &data;
    storeManifest("LARGE", 30000);
    storeManifest("SMALL", 3000);

    // The reference stays the same from build to build, while the time of declaration is taken
    // anew at each call.
    const auto build = [](const char *umr) {
        buildInterchange({"EMCM01", {umr}}, {.reference = "MVE4B050000042", .declared = QDateTime::currentDateTime()});
    };
    compare(
        "build the interchange of 30,000 consignments", 4, [&] { build("LARGE"); }, "read their rows",
        [] {
            // storeManifest puts nothing into the last two tables; reading them costs a query each
            // but brings no rows from it.
            for (const char *table : {"M_CM", "M_MASTER", "M_CNSGNT", "M_CARGO", "M_EQPT", "M_DC", "M_SD"})
                selectRows(table, {{"UMR", "LARGE"}});
        });
    // Both sides build 30,000 consignments in all, so a cost that grows in step with their number
    // gives a ratio near 1. Work that compares each consignment with the others would show up as a
    // higher one.
    compare(
        "30,000 consignments", 1.2, [&] { build("LARGE"); }, "ten times 3,000",
        [&] {
            for (int i = 0; i < 10; ++i)
                build("SMALL");
        });
}
