// What the customs rules cost above reading the manifest.

#include "bench/ratio.h"
#include "vexo/validation/validation.h"
#include "vexo_comm/vexo_common.h"

int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    const BenchDatabase database;
    TVexo_common common;
    // The global points to a local object, which therefore has to outlive the validations below.
    aVexo_common = &common;
    gsUserLang = gsSysLang = "en";

    // The code tables hold the values that the rows below use, CNSHA, CT, 001, KGM and MTQ, under
    // the language set just above.
    insertData("PORT", {{"LANG_ID", "en"}, {"PORT", "CNSHA"}});
    insertData("PACKAGE", {{"LANG_ID", "en"}, {"CODE", "CT"}});
    insertData("DECLARATION", {{"LANG_ID", "en"}, {"DECLARE_CODE", "001"}});
    insertRows("MeasureCode", {"LANG_ID", "CODE", "UNIT"}, {{"en", "GW", "KGM"}, {"en", "GV", "MTQ"}});

    // Together 30,000 consignments with one cargo item each, the number that the comparison's
    // title gives.
    constexpr int bills = 30, consignments = 1000; // of each bill
    QList<QVariantList> billRows, consignmentRows, cargoRows;
    for (int bill = 1; bill <= bills; ++bill) {
        billRows << QVariantList {"A1", bill, "BL" + QString::number(bill), false, false};
        // The numbers start again at 1 under each bill, so a consignment is told apart only by
        // UMR, bill and number together.
        for (int id = 1; id <= consignments; ++id) {
            consignmentRows << QVariantList {
                "A1", bill, id, "SHIPPER", "1 PIER ROAD", "BUYER", "2 PIER ROAD", "CNSHA", "CNSHA", false, false};
            cargoRows << QVariantList {"A1", bill, id, 1, "TOYS", false, "N/M", "CT", 10, 100, "KGM", 2, "MTQ", false};
        }
    }
    insertData("M_CM",
        {{"UMR", "A1"}, {"STATEMENT", "1"}, {"APP_TYPE", "785"}, {"MSG_FUNC", "9"}, {"COMM_AGREE", "ENG"},
            {"CR_BRNO", "12345678-001"}, {"CR_NAME", "DEMO LINE"}, {"CR_ADDR1", "1 PIER ROAD"}, {"MFT_REF_NO", "V001"},
            {"TXPRT_MODE", "1"}, {"VESSEL_ID", "9123456"}, {"IO_BOUND", "I"}, {"SHIP_DATE", QDate::currentDate()},
            {"ACTEST", "A"}, {"DECLARE_CODE", "001"}});
    insertRows("M_MASTER", {"UMR", "MASTER_ID", "MASTER_REF", "CONSOLIDATION", "AMEND"}, billRows);
    insertRows("M_CNSGNT",
        {"UMR", "MASTER_ID", "CON_ID", "CNOR_NAME", "CNOR_ADDR1", "CNEE_NAME", "CNEE_ADDR1", "LOAD_PORT", "REP_PORT",
            "TXSHIPMENT", "AMEND"},
        consignmentRows);
    insertRows("M_CARGO",
        {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "GOOD_DESC", "CONTAINERIZED", "MARKS_NOS", "CAR_PKGTYPE", "CAR_PKG", "CAR_WGT",
            "CAR_WGTUNIT", "CAR_VOL", "CAR_VOLUNIT", "AMEND"},
        cargoRows);

    ValidationResult result;
    // The counter has been running since before this point, so only the difference belongs to the
    // validation. It is taken around a single run, ahead of the comparison, whose many runs would
    // add to it.
    const int before = Connection::instance().statements();
    result = validateMessage({"EMCM01", {"A1"}});
    const int statements = Connection::instance().statements() - before;
    // The log is cut to 500 characters, as a fault repeated in 30,000 consignments would flood the
    // output.
    std::printf("%s, %d statements\n%s", result.clean ? "clean" : "NOT CLEAN", statements,
        qPrintable(result.failure + result.log().left(500)));

    compare(
        "validate 30,000 consignments", 3,
        [&] {
            result = validateMessage({"EMCM01", {"A1"}});
        },
        "read their rows",
        [] {
            for (const char *table : {"M_CM", "M_MASTER", "M_CNSGNT", "M_CARGO"})
                selectRows(table, {{"UMR", "A1"}});
        });
    // The limit catches queries made row by row: one for each consignment would already come to
    // 30,000 statements. The result is that of the latest validation, since the timed runs assign
    // to it too.
    return result.clean && statements < 100 ? 0 : 1;
}
