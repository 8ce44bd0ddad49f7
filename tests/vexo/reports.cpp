// What is printed, read from the pages that the preview gets.

#include "commkit/CustDialogs.h"
#include "commkit/preview.h"
#include "platform/data/archive.h"
#include "platform/data/messagerows.h"
#include "tests/support/database.h"
#include "vexo/reports/activity.h"
#include "vexo/reports/covers.h"
#include "vexo/reports/vexo_mainRpt.h"
#include "vexo/reports/vexo_RptSelect.h"
#include "vexo_comm/codes.h"
#include "vexo_comm/vexo_common.h"

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QTimer>

namespace {

// Tests the printed reports by the text of their pages. The fixture sets a previewer that keeps
// the page texts, so a test fills tables, asks for a report and compares what it finds in pages.
// print() goes past the previewer: it calls printManifest on a report of its own and leaves the
// texts in the same member. Where a report first opens a dialog, a timer queued before the call
// answers it from within the dialog's own event loop. pages keeps the last report until another
// replaces it, so a test that expects nothing to be printed clears it first.
class ReportsTest : public DatabaseTest
{
protected:
    TVexo_common common;
    QStringList pages; // of the last report
    ReportsTest()
    {
        aVexo_common = &common;
        // Set anew for each test, since one of them switches to Portuguese.
        gsUserLang = "en";
        // The lambda holds this, so it may be called only while the fixture lives; the destructor
        // takes it away again.
        previewer = [this](const Report &report) { pages = report.texts(); };
    }
    ~ReportsTest() override
    {
        // Both globals point into this object. They are cleared here because the body of a
        // destructor runs before the members are destroyed.
        previewer = nullptr;
        aVexo_common = nullptr;
    }

    // What stands in the box below a caption; lines are joined by "|".
    QString below(const QString &caption, int page = 1, int lines = 1) const
    {
        // Pages count from 1. A page that doesn't exist reads as empty text, so the answer is "no"
        // and the caption, which shows in the failed comparison, instead of an index out of range.
        const QStringList all = pages.value(page - 1).split('\n');
        // Compares whole lines, so the caption must be given with its colon, and the first line
        // that equals it counts.
        const qsizetype at = all.indexOf(caption);
        return at < 0 ? "no " + caption : all.mid(at + 1, lines).join('|');
    }
    QStringList print(const ManifestPrint &what)
    {
        Report report("");
        printManifest(report, what);
        // Kept in pages as well, so that below() can be used after it.
        return pages = report.texts();
    }
};

TEST_F(ReportsTest, ANoticeComesWithItsVoucherOnPagesOfTheirOwn)
{
    // DN1 gets a voucher and DN2 none; the last check prints DN2 alone.
    insertData("M_DN", {{"RID", "R"}, {"ICR", "1"}, {"DN_REFNO", "DN1"}, {"UMR", "6M0UMR"}});
    insertData("M_DN", {{"RID", "R"}, {"ICR", "2"}, {"DN_REFNO", "DN2"}});
    // Date and time lie in two columns, and the time carries a day of its own, 1899/12/30. The
    // report must take the day from the first and the hour from the second: 2026/01/05 14:30.
    insertData("M_RV",
        {{"RID", "R"}, {"ICR", "1"}, {"DN_REFNO", "DN1"}, {"SERIAL_NO", "RV1"}, {"RELEASE_DATE", QDate(2026, 1, 5).startOfDay()},
            {"RELEASE_TIME", QDateTime(QDate(1899, 12, 30), QTime(14, 30))}});
    insertData("M_RV", {{"RID", "OTHER"}, {"ICR", "1"}, {"DN_REFNO", "DN1"}}); // customs count for each company
    // Too long for one line of its box, so it is read back as two lines joined by a blank.
    const QString owner = "Golden Tools and Hardware Trading Company Limited";
    for (const char *item : {"001", "002"})
        insertData("M_DNDTL", {{"RID", "R"}, {"DN_REFNO", "DN1"}, {"SERIALNO", item}, {"OWNER", owner}});
    // Belongs to item 002, so it has to stand on the second page and not on the first.
    insertData("M_DNEQPT", {{"RID", "R"}, {"DN_REFNO", "DN1"}, {"SERIALNO", "002"}, {"ID", 1}, {"CONTAINER_NO", "ABCU1"}});

    const QString foot = "Master Detention Notice Ref. No.: DN1   UMR: 6M0UMR";
    SelectReport({{"EMDN01", {"R", "1"}}}, nullptr);
    // Two items make two pages of the notice, and the voucher is the third.
    ASSERT_EQ(pages.size(), 3);
    // Each of the three pages starts its count at 1, while the foot with the notice's reference
    // stands on the two notice pages only.
    for (int page = 1; page <= 3; ++page) {
        EXPECT_TRUE(pages[page - 1].contains("Page: 1")) << page;
        EXPECT_EQ(pages[page - 1].contains(foot), page < 3) << page;
    }
    EXPECT_EQ(below("Owner Name:", 1, 2).replace('|', ' '), owner);
    EXPECT_EQ(below("Container No.:", 2), "ABCU1");
    EXPECT_FALSE(pages[0].contains("ABCU1"));
    EXPECT_EQ(below("Release Voucher Serial No.:", 3), "RV1");

    // Asked for from the voucher's side, the same three pages come with the voucher in front.
    SelectReport({{"EMRV01", {"R", "1"}}}, nullptr);
    ASSERT_EQ(pages.size(), 3);
    EXPECT_EQ(below("Release Voucher Serial No.:", 1), "RV1");
    EXPECT_TRUE(below("Date/Time of Release:", 1, 2).replace('|', ' ').startsWith("2026/01/05 14:30 (YYYY/MM/DD hh:mm)"));
    SelectReport({{"EMDN01", {"R", "2"}}}, nullptr);
    EXPECT_EQ(pages.size(), 1);
}

TEST_F(ReportsTest, PlacesReadAsTheirListsDescribeThem)
{
    insertData("COUNTRY", {{"LANG_ID", "en"}, {"CODE", "CN"}, {"DESCRIPTION", "CHINA"}});
    insertData("PORT", {{"LANG_ID", "en"}, {"PORT", "CNSHA"}, {"LOCATION", "SHANGHAI"}, {"COUNTRY", "CN"}});
    // Its country QQ has no row in COUNTRY. The name then stays empty between the dash and the
    // bracket, which leaves two blanks in "PLACE -  (QQ)".
    insertData("PORT", {{"LANG_ID", "en"}, {"PORT", "QQAAA"}, {"LOCATION", "PLACE"}, {"COUNTRY", "QQ"}});
    // Twelve descriptions, 10 to 21, under one code. handlingText shows the first ten and puts
    // "..." for the rest.
    for (int place = 10; place < 22; ++place)
        insertData("CHL", {{"LANG_ID", "en"}, {"CODE", "CT01"}, {"DESCRIPTION", QString::number(place)}});

    EXPECT_EQ(portText("CNSHA", "", "", false), "SHANGHAI - CHINA (CN)");
    // The last argument asks for airports, where this code isn't listed; without a place and a
    // country to fall back on, nothing is left to print.
    EXPECT_EQ(portText("CNSHA", "", "", true), "");
    EXPECT_EQ(portText("QQAAA", "", "", false), "PLACE -  (QQ)");
    // A port that isn't listed gives way to the place and country passed along. The country gets
    // its name if it is known, as CN does; ZZ stays a bare code, and an empty one takes the dash
    // with it.
    EXPECT_EQ(portText("XXXXX", "DEPOT", "ZZ", false), "DEPOT - ZZ");
    EXPECT_EQ(portText("XXXXX", "DEPOT", "CN", false), "DEPOT - CHINA (CN)");
    EXPECT_EQ(portText("XXXXX", "DEPOT", "", false), "DEPOT");
    EXPECT_EQ(handlingText("CT01", ""), "10/11/12/13/14/15/16/17/18/19/...");
    EXPECT_EQ(handlingText(" XXXX ", "Field 7"), "Field 7");

    // Mode 4 looks among the airports, so the code of a seaport is printed as it stands.
    insertData("M_CM", {{"UMR", "U"}, {"TXPRT_MODE", "4"}, {"LST_PORT", "CNSHA"}});
    print({{"EMCM01", {"U"}}});
    EXPECT_EQ(below("Last Port of Call:"), "CNSHA") << "airports have a list of their own";

    EXPECT_EQ(codeText("CHL", "CT01").left(12), "10 / 11 / 12") << "each place is found by its words";

    // readPorts fetches the three codes with one statement, and the portText calls after it must
    // not add another, not even for the two codes without a row.
    const int before = db.statements();
    readPorts({"CNSHA", "NONE1", "NONE2"}, false);
    for (const char *code : {"CNSHA", "NONE1", "NONE2"})
        portText(code, "", "", false);
    EXPECT_EQ(db.statements(), before + 1) << "ports that aren't listed are remembered too";

    // The Portuguese rows go in with Doca before Cais but are expected as "Cais / Doca", so the
    // order isn't that of insertion. Quay must stay out, since the code has Portuguese words of
    // its own.
    insertRows(
        "CHL", {"LANG_ID", "CODE", "DESCRIPTION"}, {{"en", "CT02", "Quay"}, {"pt", "CT02", "Doca"}, {"pt", "CT02", "Cais"}});
    gsUserLang = "pt"; // what a language lacks comes in English
    EXPECT_EQ(codeText("CHL", "CT02"), "Cais / Doca");
    EXPECT_EQ(portText("CNSHA", "", "", false), "SHANGHAI - CHINA (CN)");
    EXPECT_EQ(handlingText("CT01", ""), "10/11/12/13/14/15/16/17/18/19/...");
}

TEST_F(ReportsTest, AManifestPrintsWholeOrOneBillNowOrAsItWasSent)
{
    const Fields key {{"UMR", "U"}};
    // Mode 2 and bound O decide the captions checked below: train and wagon instead of vessel, and
    // departure as the estimated date.
    insertData("M_CM",
        key
            + Fields {{"TXPRT_MODE", "2"}, {"IO_BOUND", "O"}, {"ACTEST", "E"}, {"STATEMENT", "1"}, {"VERSION", 2},
                {"CR_ID", "CARRIER1"}});
    insertData("M_FWDR", key + Fields {{"FWDR_ID", "FWD1"}});
    // This row is there from the start, yet the heading of the stores is printed only after
    // STORE_HELD_DECLARE is set further down.
    insertData("M_STRDTL", key + Fields {{"CLASS", "L"}, {"STRDTL_ID", 1}, {"GOOD_STATUS", "S"}, {"TYPE_CODE", "L1"}});
    for (int bill = 1; bill <= 2; ++bill) {
        const Fields of = key + Fields {{"MASTER_ID", bill}};
        insertData("M_MASTER", of + Fields {{"MASTER_REF", "SAME"}, {"CONSOLIDATION", true}});
        // Each bill carries its number in a different column, so the text tells which bill was
        // printed. It also leaves bill 1 without a notify party, while a telephone number is
        // enough for bill 2 to have one; the remark about it is therefore expected once.
        insertData("M_CNSGNT", of + Fields {{"CON_ID", 1}, {bill == 1 ? "FWDR3" : "NP2_TEL", "bill " + QString::number(bill)}});
        insertData("M_CARGO",
            of
                + Fields {{"CON_ID", 1}, {"CARGO_ID", 1},
                    {"GOOD_DESC", QString("battery operated toy trains ").repeated(5).trimmed()}});
    }
    // Version 1 has a manifest row but no bills in the history.
    insertData("M_CM_HISTORY", key + Fields {{"VERSION", 1}, {"MFT_REF_NO", "AS SENT"}});

    ManifestPrint what {{"EMCM01", {"U"}}};
    QString all = print(what).join('\n');
    EXPECT_EQ(below("Carrier ID.:"), "CARRIER1");
    EXPECT_EQ(below("3rd Forwarder ID.:"), "bill 1");
    // The description has 139 characters and breaks into two lines. It is trimmed when stored,
    // because a blank at its end would be lost in joining the lines. Both bills have the same
    // text, so it doesn't matter which row is read for the comparison.
    EXPECT_EQ(below("Goods Description:", 1, 2).replace('|', ' '), selectRow("M_CARGO", {}).text("GOOD_DESC"));
    EXPECT_TRUE(
        all.contains("Train No.:") && all.contains("Estimated Date of Departure:") && all.contains("Empty Wagon Number:"));
    EXPECT_EQ(all.count("House Reference No. is not specified."), 1);
    EXPECT_EQ(all.count("Notify Party is not specified."), 1);
    EXPECT_FALSE(all.contains("Vessel Name:") || all.contains("1st House Reference No.:") || all.contains("Dutiable Stores"));

    what.bill = 2; // found by its number, as both references are the same
    all = print(what).join('\n');
    // The forwarder hangs on the manifest and not on a bill, so it is printed with bill 2 as well.
    EXPECT_TRUE(all.contains("bill 2") && all.contains("FWD1") && !all.contains("bill 1"));
    updateData("M_CM", {{"STORE_HELD_DECLARE", true}}, {{"UMR", "U"}});
    EXPECT_TRUE(print(what).join('\n').contains("Dutiable Stores Held"));
    // Switches off both parts, although their rows are still there and the stores are still
    // declared.
    what.forwarders = what.stores = false;
    all = print(what).join('\n');
    EXPECT_FALSE(all.contains("FWD1") || all.contains("Dutiable Stores"));

    // The bill is still 2, but bills must be read from the same version as the manifest. Version 1
    // has none, so nothing of the present bills may appear.
    what.version = 1;
    print(what);
    EXPECT_TRUE(pages.join('\n').contains("AS SENT") && !pages.join('\n').contains("bill"));
}

TEST_F(ReportsTest, EachVoucherPrintsItsOwnContainers)
{
    // RV1 exists for both R and S, and DN1 has two vouchers under R. Containers are told apart
    // only by company, notice and serial number together.
    insertRows("M_RV", {"RID", "ICR", "DN_REFNO", "SERIAL_NO"},
        {{"R", "1", "DN1", "RV1"}, {"R", "2", "DN1", "RV2"}, {"S", "1", "DN1", "RV1"}});
    insertRows("M_RVEQPT", {"RID", "DN_REFNO", "SERIAL_NO", "ID", "CONTAINER_NO"},
        {{"R", "DN1", "RV1", 1, "ABCU1"}, {"R", "DN1", "RV2", 1, "ABCU2"}, {"S", "DN1", "RV1", 1, "ABCU3"}});
    SelectReport({{"EMRV01", {"R", "1"}}, {"EMRV01", {"R", "2"}}}, nullptr);
    // There are no rows in M_DN, so no notice comes along and each voucher makes one page, in the
    // order of the selection.
    ASSERT_EQ(pages.size(), 2);
    for (int page = 0; page < 2; ++page)
        EXPECT_EQ(below("Container No.:", page + 1), page ? "ABCU2" : "ABCU1");
    // Two in all: neither page shows the other's container, nor ABCU3 of company S.
    EXPECT_EQ(pages.join('\n').count("ABCU"), 2);
}

TEST_F(ReportsTest, QueriesAndAnswersPrintTogether)
{
    // Inserted with 2 before 1, so that the order of the pages can't come from the order of the
    // rows.
    for (const char *number : {"2", "1"}) {
        insertData("M_GQUERY", {{"RID", "R"}, {"ICR", number}, {"QUERY_REF_NO", QString("QRY1") + number}, {"TXPRT_MODE", "4"}});
        insertData(
            "M_GQRMKS", {{"RID", "R"}, {"QUERY_REF_NO", QString("QRY1") + number}, {"QUERY_ITEMNO", 1}, {"REMARKS", "why?"}});
    }
    // Only the third house reference is filled, so its caption must be printed without one for the
    // second.
    insertData(
        "M_GQRMKS", {{"RID", "R"}, {"QUERY_REF_NO", "QRY11"}, {"QUERY_ITEMNO", 2}, {"REMARKS", "how?"}, {"HSE_REF3", "H3"}});
    const int before = db.statements();
    SelectReport({{"EMQU01", {"R", "1"}}, {"EMQU01", {"R", "2"}}}, nullptr);
    // Two queries with three remarks cost two statements together; reading the remarks for each
    // query by itself would cost more.
    EXPECT_EQ(db.statements(), before + 2);
    ASSERT_EQ(pages.size(), 2);
    // No other column of the row marks a reminder, so the word is drawn from the reference number.
    EXPECT_EQ(below("Query Ref. No.:"), "QRY11 (Reminder)");
    EXPECT_EQ(below("3rd House Ref. No.:"), "H3");
    EXPECT_FALSE(pages[0].contains("2nd House Ref. No.:")); // there is none
    EXPECT_TRUE(pages[0].contains("Flight No.:") && pages[0].contains("how?") && !pages[1].contains("how?"));

    // A response is found by reference and then company, the other way round than a query, and its
    // company stands in SID.
    insertData("M_QR", {{"SID", "R"}, {"REF_NO", "QRY11"}, {"RESPONSE_IND", "Q"}});
    insertData("M_QRDTL", {{"SID", "R"}, {"REF_NO", "QRY11"}, {"QUERY_ITEMNO", 2}, {"QRY_RESPONSE", "so"}});
    SelectReport({{"EMQR01", {"QRY11", "R"}}}, nullptr);
    const QStringList lines = pages.first().split('\n');
    // Each question comes before its answer. Item 1 has no answer but is printed as well, hence
    // two item captions.
    EXPECT_LT(lines.indexOf("how?"), lines.indexOf("so"));
    EXPECT_EQ(lines.filter("Query Item No.").size(), 2);
    EXPECT_FALSE(lines.contains("UMR:"));

    deleteData("M_GQRMKS", {}); // archived with its query: the answers are the response's own
    SelectReport({{"EMQR01", {"QRY11", "R"}}}, nullptr);
    // Without the remark the item's caption is followed directly by the response.
    EXPECT_EQ(below("Query Item No.: 2", 1, 2), "Query Response:|so");
}

TEST_F(ReportsTest, WhatIsGoneIsNotPrinted)
{
    insertData("M_GQUERY", {{"RID", "R"}, {"ICR", "1"}, {"QUERY_REF_NO", "Q"}});
    const MessageKey query {"EMQU01", {"R", "1"}}, goneQuery {"EMQU01", {"R", "2"}}, goneManifest {"EMCM01", {"U"}};
    // The same key twice makes one page.
    SelectReport({query, query}, nullptr); // as a search by its items lists it
    EXPECT_EQ(pages.size(), 1);
    // One missing message stops the whole selection, even though the other one could be printed.
    EXPECT_THROW(SelectReport({query, goneQuery}, nullptr), Error);
    EXPECT_THROW(SelectReport({goneManifest}, nullptr), Error);
    // No timer waits here to answer a dialog, so the error has to come before the cover asks for a
    // name.
    EXPECT_THROW(CreateRptFaxCover({goneManifest}, nullptr), Error);
    EXPECT_THROW(CreateRptSDCover({goneManifest}, nullptr), Error);
}

TEST_F(ReportsTest, DeletedBillsStandInPairs)
{
    // The new row's number is the key of the message and ties the bills to it.
    const QVariant id = insertData("DELTA_CM", {{"MSG_ID", "EMDL01"}, {"TXPRT_MODE", "4"}});
    for (const int bill : {1, 2, 4}) // the third is gone
        insertData("DELTA_MASTER", {{"ID", id}, {"MASTER_ID", bill}, {"MASTER_REF", "REF" + QString::number(bill)}});
    SelectReport({{"EMDL01", {id}}}, nullptr);
    // The captions count the bills that are there: MASTER_ID 4 is printed as No. 3. The five lines
    // begin below the first caption.
    EXPECT_EQ(below("Air Waybill No. 1:", 1, 5), "REF1|Air Waybill No. 2:|REF2|Air Waybill No. 3:|REF4");
}

TEST_F(ReportsTest, AcknowledgementsCountByCompanyAndTheLastDayIsWhole)
{
    const auto day = [](int number, int hour, int minute = 0) { return QDateTime(QDate(2026, 3, number), QTime(hour, minute)); };
    insertData("CMPY", {{"SID", "X"}, {"NAME", "X Lines"}});
    int icr = 0;
    // X has midnight and ten o'clock of the 1st, Y the last minute of the 1st and midnight of the
    // 2nd. Asked for the 1st, the report must take the first three and leave the fourth.
    for (const auto &[company, when] : {std::pair {"X", day(1, 0)}, {"X", day(1, 10)}, {"Y", day(1, 23, 59)}, {"Y", day(2, 0)}}) {
        const QString umr = "U" + QString::number(++icr);
        insertData("M_CM", {{"UMR", umr}, {"VESSEL_NAME", "Star"}, {"MFT_REF_NO", "V?1"}});
        insertData("M_ACK", {{"RID", company}, {"ICR", umr}, {"UMR", umr}, {"VERSION", 1}, {"ACK_DATE", when}});
    }
    // A second acknowledgement of U1, for a newer version. It must add neither a line with the
    // vessel nor one to the sub total.
    insertData("M_ACK", {{"RID", "X"}, {"ICR", "again"}, {"UMR", "U1"}, {"VERSION", 2}, {"ACK_DATE", day(1, 12)}});
    insertData("M_CM", {{"UMR", "H1"}, {"SID", "H"}, {"VESSEL_NAME", "Star"}, {"MFT_REF_NO", "V?1"}});
    insertData("M_ACK", {{"RID", "H"}, {"ICR", "H1"}, {"UMR", "H1"}, {"VERSION", 1}, {"ACK_DATE", day(1, 10)}});
    // Company H would match by date and reference, and is left out because it is hidden.
    data.hidden = {"H"};

    const auto ask = [this](const char *from, const char *to, const char *reference) {
        // Cleared so that a report from an earlier call can't pass for this one; if none is
        // printed, the result is a single empty line.
        pages.clear();
        // Queued before the call below, which blocks until the window is closed.
        QTimer::singleShot(0, [=] {
            QWidget *window = QApplication::activeModalWidget();
            // A null pointer leaves a field as the dialog filled it, while an empty string clears
            // it.
            for (const auto &[field, text] :
                {std::pair {"dtmpkrTxnDateFrom", from}, {"dtmpkrTxnDateTo", to}, {"edtTxnManRefNo", reference}})
                if (text)
                    window->findChild<QLineEdit *>(field)->setText(text);
            window->findChild<QPushButton *>("btnTxnRptPrint")->click();
            window->close();
        });
        askTransactions(nullptr);
        return pages.value(0).split('\n');
    };
    const QStringList lines = ask("2026/03/01", "2026/03/01", "V??");
    EXPECT_EQ(lines.filter("Star").size(), 3);
    EXPECT_EQ(lines.filter("total", Qt::CaseInsensitive), QStringList({"Sub total: 2", "Sub total: 1", "Total: 3"}));
    // Y has no row in CMPY, so its code is printed in place of a name.
    EXPECT_TRUE(lines.contains("X Lines") && lines.contains("Y"));
    // Moves one acknowledgement of U1 to now; the second one stays in March.
    updateData("M_ACK", {{"ACK_DATE", CurrentDT()}}, {{"ICR", "U1"}});
    EXPECT_TRUE(ask(nullptr, nullptr, nullptr).contains("Total: 1")) << "today's are asked for by themselves";
    // Enough to run over to a second page, where the company's heading is repeated.
    for (int i = 0; i < 40; ++i)
        insertData("M_ACK", {{"RID", "X"}, {"ICR", i}, {"UMR", "U1"}, {"VERSION", 1}, {"ACK_DATE", day(5, 0)}});
    ask("2026/03/05", "2026/03/05", "");
    EXPECT_TRUE(pages.value(1).contains("X Lines (continued)"));

    MessageAnswers answers;
    // The days are the wrong way round here, and in the next call "V?" is too short for "V?1".
    // Each brings one message and no report.
    ask("2026/03/02", "2026/03/01", "");
    ask("2026/03/01", "2026/03/01", "V?");
    EXPECT_EQ(pages, QStringList());
    EXPECT_EQ(answers.messages().size(), 2);

    // Of a time that reaches back to the archive, report and box say that something is missing.
    const QString left = "What lies only in the archive isn't listed.";
    {
        const Archive archive;
        // U2 is deleted from the lists afterwards and then lies only in the archive. U3 remains in
        // both places, so its copy must not count as missing.
        copyMessages({"M_CM", {{"UMR", "U2"}}}, {}, {.archive = Archive::name});
        copyMessages({"M_ACK", {{"ICR", "U3"}}}, {}, {.archive = Archive::name}); // and came back
    }
    deleteMessages({"M_CM", {{"UMR", "U2"}}});
    ask("2026/03/01", "2026/03/01", "V?");
    EXPECT_TRUE(answers.messages().last().endsWith(left));
    EXPECT_TRUE(ask("2026/03/01", "2026/03/02", "").contains(left));
    // U2 was acknowledged on the 1st, so a report of the 2nd alone lacks nothing.
    EXPECT_FALSE(ask("2026/03/02", "2026/03/02", "").contains(left));
    insertData("M_CM", {{"UMR", "U2"}}); // it is back
    EXPECT_FALSE(ask("2026/03/01", "2026/03/02", "").contains(left));
    // With a server there is no archive file beside the database to damage.
    if (!db.isServer()) {
        QFile damaged(Archive::fileBeside(db.file()));
        ASSERT_TRUE(damaged.open(QIODevice::WriteOnly));
        damaged.write(QByteArray(9999, 'x'));
        damaged.close();
        // An archive that can't be read may hold something, so the report is still printed and
        // carries the remark.
        EXPECT_TRUE(ask("2026/03/01", "2026/03/02", "").contains(left));
    }
}

TEST_F(ReportsTest, TheAuditLogTellsOfEachManifestOnce)
{
    for (const char *umr : {"U1", "U2"}) {
        insertData("M_CM", {{"UMR", umr}, {"VESSEL_NAME", "Star"}});
        for (const char *type : {"EMCM01", "EMQR01"}) {
            // A log entry counts as sent through its row in MSG_FLDR, which refers to it by the
            // number returned here.
            const QVariant entry = insertData("MSG_LOG", {{"MSG_ID", type}, {"UXR", umr}, {"TXMISSIONDT", CurrentDT()}});
            insertData("MSG_FLDR", {{"UR", entry}, {"FLDR_CODE", "SENTBOX"}});
        }
    }
    insertData("MSG_LOG", {{"MSG_ID", "EMCM01"}, {"UXR", "U1"}, {"TXMISSIONDT", CurrentDT()}}); // not sent
    const auto print = [] {
        QTimer::singleShot(0, [] {
            QWidget *window = QApplication::activeModalWidget();
            window->findChild<QPushButton *>("btnAuditRptPrint")->click(); // today is asked for by itself
            window->close();
        });
        askAuditLog(nullptr);
    };
    print();
    const QStringList lines = pages.value(0).split('\n');
    // Four submissions, but the vessel is named once for each of the two manifests.
    EXPECT_EQ(lines.filter("Star").size(), 2);
    EXPECT_EQ(lines.count("QR"), 2);
    EXPECT_TRUE(lines.contains("Total no. of submissions: 4"));
    // The inner call runs first, as the folder row needs the number of the log entry. Forty more
    // responses carry U1 over to the next page.
    for (int i = 0; i < 40; ++i)
        insertData("MSG_FLDR",
            {{"FLDR_CODE", "SENTBOX"},
                {"UR", insertData("MSG_LOG", {{"MSG_ID", "EMQR01"}, {"UXR", "U1"}, {"TXMISSIONDT", CurrentDT()}})}});
    print();
    EXPECT_TRUE(pages.value(1).contains("U1 (continued)"));
}

// Fills the dialog that opens next, and presses a button.
void answerDialog(const QList<std::pair<const char *, const char *>> &fields, const char *button)
{
    // Runs after this function has returned, so the fields are captured by copy. Fields that
    // aren't named keep what the dialog put there, which the tests below rely on.
    QTimer::singleShot(0, [=] {
        QWidget *window = QApplication::activeModalWidget();
        for (const auto &[field, text] : fields)
            window->findChild<QLineEdit *>(field)->setText(text);
        window->findChild<QPushButton *>(button)->click();
    });
}

TEST_F(ReportsTest, CoversComeInOrderAndKeepWhoSignsThem)
{
    // B is selected before A, so sorting by key would turn the pages round.
    for (const char *umr : {"B", "A"})
        insertData("M_CM", {{"UMR", umr}, {"SID", "X"}, {"TXPRT_MODE", "2"}, {"IO_BOUND", "I"}, {"MFT_REF_NO", "T1"}});
    // Only B is acknowledged, so the date may stand on its page alone.
    insertData("M_ACK", {{"RID", "X"}, {"ICR", "1"}, {"UMR", "B"}, {"VERSION", 1}, {"ACK_DATE", QDate(2026, 3, 1).startOfDay()}});
    const QList<MessageKey> both {{"EMCM01", {"B"}}, {"EMCM01", {"A"}}};

    answerDialog({{"edtName", "P. Wong"}}, "btnOK");
    CreateRptSDCover(both, nullptr);
    ASSERT_EQ(pages.size(), 2);
    // The line breaks make sure that the letter is a line of its own and not part of some word.
    EXPECT_TRUE(pages[0].contains("\nB\n") && pages[1].contains("\nA\n")); // as they were selected
    EXPECT_TRUE(pages[0].contains("2026/03/01") && !pages[1].contains("2026/03/01"));
    EXPECT_TRUE(pages[0].contains("P. Wong") && pages[0].contains("Train No.") && !pages[0].contains("Vessel Name"));
    EXPECT_TRUE(pages[0].contains("As Per Attached List"));

    pages.clear();
    // Cancelling must neither print nor keep the name; the next cover still shows the one
    // confirmed before.
    answerDialog({{"edtName", "Nobody"}}, "btnCancel");
    CreateRptSDCover(both, nullptr);
    EXPECT_EQ(pages, QStringList());
    data.parameters["VEXO/NOATTLABEL"] = "true";
    answerDialog({{"edtPosition", "Director"}}, "btnOK"); // the name stands there already
    CreateRptSDCover({both.first()}, nullptr);
    EXPECT_TRUE(pages.value(0).contains("P. Wong") && !pages.value(0).contains("As Per Attached List"));

    answerDialog({{"edtContact", "G. Lam"}}, "btnOK");
    CreateRptFaxCover(both, nullptr);
    ASSERT_EQ(pages.size(), 2);
    EXPECT_TRUE(pages[1].contains("G. Lam") && pages[1].contains("\nA\n"));
    // The names are kept for each user, so another one doesn't find the contact entered above.
    data.user = "U2";
    answerDialog({}, "btnOK");
    CreateRptFaxCover({both.first()}, nullptr);
    EXPECT_FALSE(pages.value(0).contains("G. Lam"));
}

TEST_F(ReportsTest, TheOptionsOfferVersionsAndTheirBills)
{
    const Fields key {{"UMR", "U"}};
    insertData("M_CM", key + Fields {{"VERSION", 2}});
    insertData("M_CM_HISTORY", key + Fields {{"VERSION", 1}});
    // The references differ between the present and the sent version, so the text shows which
    // table a bill was read from.
    for (const int bill : {1, 2}) {
        insertData("M_MASTER", key + Fields {{"MASTER_ID", bill}, {"MASTER_REF", "NOW" + QString::number(bill)}});
        insertData("M_MASTER_HISTORY",
            key + Fields {{"MASTER_ID", bill}, {"VERSION", 1}, {"MASTER_REF", "SENT" + QString::number(bill)}});
    }
    QTimer::singleShot(0, [] {
        QWidget *window = QApplication::activeModalWidget();
        auto *version = window->findChild<QComboBox *>("cmbxVERSION"), *bills = window->findChild<QComboBox *>("cmbxMaster");
        EXPECT_EQ(version->count(), 2);
        EXPECT_EQ(bills->itemText(1), "NOW1");
        // Choosing another version must fill the list of bills again.
        version->setCurrentIndex(1);
        EXPECT_EQ(bills->itemText(1), "SENT2"); // the latest first
        bills->setCurrentIndex(1);
        window->findChild<QPushButton *>("tlbtnPrintCM")->click();
    });
    SelectReport({{"EMCM01", {"U"}}}, nullptr);
    // The bill chosen at place 1 has MASTER_ID 2. Taking the place in the list for the bill's
    // number would print SENT1.
    const QString all = pages.join('\n');
    EXPECT_TRUE(all.contains("SENT2") && !all.contains("SENT1") && !all.contains("NOW"));
}

}
