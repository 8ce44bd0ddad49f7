/*
 * Runs whole manifest files through ImportFile() and checks what comes of them: the findings and
 * the log, the rows in the database and the folder where the file ends up. The fixture writes the
 * content as m.xml into a temporary import folder, so a test supplies little more than what
 * differs from a valid header. A fresh file creates a manifest, while an amendment looks for a
 * stored one, so many tests import a fresh file first. The import leaves its row marked as deleted
 * and in validation, and finish() has to clear that before an amendment can go in.
 */
#include "platform/data/archive.h"
#include "platform/data/messagerows.h"
#include "tests/support/database.h"
#include "vexo_comm/vexo_common.h"
#include "vximp/VXImp_Init.h"

#include <QDir>
#include <QStringEncoder>

namespace {

// The constructor sets both paths anew for each test, so a test may point them elsewhere. The one
// company in CMPY_C has the SID that header() names as the carrier; for an unknown one no
// reference can be drawn.
class ImportTest : public DatabaseTest
{
protected:
    TVexo_common common;
    ImportTest()
    {
        aVexo_common = &common;
        ImportPath = folder.path() + "/in/";
        ErrPath = folder.path() + "/failed/";
        QDir().mkpath(ImportPath);
        insertData("CMPY_C", {{"SID", "ACME01"}, {"NAME", "Acme Lines"}, {"BRNO", "12345678-001"}, {"BRANCHNO", "1"}});
    }
    ~ImportTest() override { aVexo_common = nullptr; }

    // Gives the header of a valid fresh file; type "A" makes it an amendment. Tests vary it by
    // replacing text, so spellings such as "V12", "Star", "estimate" and the lower-case "acme01"
    // are relied on below.
    static QString header(const QString &attributes = {}, const QString &type = "F", const QString &statement = "1")
    {
        return QStringLiteral(
            "<Header manifestRefNo=\"V12\" ioBound=\"I\" transportMode=\"1\" statement=\"%1\" submissionType=\"%2\" "
            "carrier=\"acme01\" %3><TransportDtls vesselName=\"Star\" estimateArrivalDate=\"20260305\"/></Header>")
            .arg(statement, type, attributes);
    }
    ImportResult import(const QString &content, const QString &into = {})
    {
        return importBytes(("<?xml version=\"1.0\" encoding=\"UTF-8\"?><Manifest>" + content + "</Manifest>").toUtf8(), 0, into);
    }
    // Each call writes the same m.xml again. A positive secondsAgo makes the file older and a
    // negative one puts it in the future, while "into" names the manifest that a user loads the
    // file into himself.
    ImportResult importBytes(const QByteArray &bytes, int secondsAgo = 0, const QString &into = {})
    {
        QFile file(ImportPath + "m.xml");
        if (file.open(QIODevice::WriteOnly))
            file.write(bytes);
        // The buffer has to be written out first, or closing the file would write it and set the
        // time to now.
        if (file.flush() && secondsAgo)
            file.setFileTime(QDateTime::currentDateTime().addSecs(-secondsAgo), QFileDevice::FileModificationTime);
        file.close();
        return ImportFile(file.fileName(), "U1", into, into.isEmpty() ? QString() : "ACME01");
    }
    bool inErrorFolder() const { return QFile::exists(failedFilePath("m.xml")); }
    static Row manifest() { return selectRow("M_CM", {}); }
    // As the callers do once a manifest is in.
    static void finish() { updateData("M_CM", {{"DELETED", false}, {"VALIDATING", false}}, {}); }
};

TEST_F(ImportTest, ReferencesFollowTheSendersCounter)
{
    const QString year = QString::number(QDate::currentDate().year()).right(1);
    const struct
    {
        int counter; // 0: no row yet
        const char *part;
        int next;
    } cases[] {{0, "0001", 2}, {35, "000Z", 36}, {36, "0010", 37}, {1679615, "ZZZZ", 1}, {1679616, "0001", 2}};
    // Counter 35 gives 000Z and leaves 36, which gives 0010. 1679615 is the last with four base-36
    // digits, ZZZZ, and leaves 1. 1679616 lies beyond that and is treated like 1.
    for (const auto &one : cases) {
        // The manifest of the last round has to go, as three of the cases may only get 0001 when
        // no stored manifest has it.
        deleteMessages({"M_CM", {{"UMR", manifest().text("UMR")}}});
        deleteData("CMPY_VEXO", {});
        if (one.counter)
            insertData("CMPY_VEXO", {{"SID", "ACME01"}, {"UMR_SEQ", one.counter}});
        const ImportResult result = import(header());
        const QString body = year + "M07CLZI1" + one.part;
        EXPECT_EQ(result.umr, body + Modulus36(body));
        EXPECT_EQ(result.sid, "ACME01");
        EXPECT_EQ(selectRow("CMPY_VEXO", {}).toInt("UMR_SEQ"), one.next);
    }
    updateData("CMPY_VEXO", {{"UMR_SEQ", 1}}, {}); // the reference that the last manifest has
    // The year, "M", 07CLZI and the branch fill the first nine characters, so the counter starts
    // at 9. As 0001 is taken, the import has to move on to 0002.
    EXPECT_EQ(import(header()).umr.mid(9, 4), "0002");
}

TEST_F(ImportTest, AFileWithFaultsIsRefusedWithAllOfThem)
{
    // The counter starts at a number that no default would give, so the check below can tell that
    // a refused file has drawn no reference.
    insertData("CMPY_VEXO", {{"SID", "ACME01"}, {"UMR_SEQ", 7}});
    const ImportResult result =
        import("<Header manifestRefNo=\"1234567890123\" ioBound=\"IN\" transportMode=\"12\" statement=\"1\" "
               "submissionType=\"F\" carrier=\"ACME01\"><TransportDtls/></Header>"
               "<Fwdr name=\""
            + QString(36, 'x')
            + "\" fwdrID=\"F1\" addrLine1=\"\" tel=\"12345678901234567!&#x200E;\"/>"
              "<Cntr cntrNo=\"C1\" refrigerated=\"\" volInTEU=\"123.5\"/>");
    EXPECT_FALSE(result.success);
    // One value can break two rules: transportMode "12" is both too long and no known mode, and
    // tel is too long and has two characters that aren't allowed. FILE_ERR closes the list, and
    // each of the 11 findings has its entry in the log.
    EXPECT_EQ(result.findings,
        QStringList({"HEADER_ATT_ILLEGAL", "HEADER_ATT_IOBOUND", "HEADER_ATT_TRANSPORT", "HEADER_ATT_INVALID_TRANSPORT",
            "FWDR_ATT_ILLEGAL", "FWDR_ATT_EMPTY", "FWDR_ATT_ILLEGAL", "FWDR_ATT_ILLEGAL", "CNTR_ATT_REFRIGERATED",
            "CNTR_ATT_VOLINTEU", "FILE_ERR"}));
    EXPECT_EQ(data.entries.filter("IMPORT FAILED ").size(), 11);
    EXPECT_TRUE(result.errorLog.contains("\n\rLine 1: Fwdr name: at most 35 characters are allowed.\n\r"));
    // U+200E can't be seen on a screen, so the log gives its code where it shows the "!" itself.
    EXPECT_TRUE(result.errorLog.contains("\n\rLine 1: Forwarder F1, Fwdr tel: these characters are not allowed: !, U+200E.\n\r"));
    EXPECT_EQ(selectRow("CMPY_VEXO", {}).toInt("UMR_SEQ"), 7);
    EXPECT_EQ(countRows("M_CM"), 0);
    EXPECT_TRUE(inErrorFolder());
    EXPECT_FALSE(QFile::exists(ImportPath + "m.xml"));
}

TEST_F(ImportTest, OnlyTheFilesFaultCostsTheFile)
{
    // A database that takes no writes is not the file's fault. The import throws instead of
    // returning findings and leaves the file in place, so the same file can go in later.
    setReadOnly(true);
    EXPECT_THROW(import(header()), Outage);
    EXPECT_TRUE(QFile::exists(ImportPath + "m.xml"));
    setReadOnly(false);
    EXPECT_TRUE(import(header()).success);

    // What a user picked somewhere else is his, whatever comes of it.
    QDir(folder.path()).mkdir("mine");
    const QString good = folder.filePath("mine/good.xml"), bad = folder.filePath("mine/bad.xml");
    for (const auto &[path, content] : {std::pair(good, header()), std::pair(bad, QString())}) {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(("<?xml version='1.0' encoding='UTF-8'?><Manifest>" + content + "</Manifest>").toUtf8());
        file.close();
        // The bad file has no Header at all. Even so it isn't moved to the error folder, as a file
        // from the import folder would be.
        EXPECT_EQ(ImportFile(path, "U1").success, !content.isEmpty());
        EXPECT_TRUE(QFile::exists(path));
    }
}

// The import folder may name the sender and other systems' users, but not by a link: a colleague would read what it leads to.
TEST_F(ImportTest, TheFolderNamesWhatFilesLeaveOut)
{
    // Without a carrier the file doesn't say whose it is, and "sap7" is a user of another system.
    // Both gaps are to be filled from files in the import folder.
    const QString content =
        header().remove("carrier=\"acme01\"") + "<OVRAInfo><responsibleUser>sap7</responsibleUser></OVRAInfo>";
    ASSERT_EQ(
        saveFile(folder.filePath("sender"), "acme01\r\nsecret") + saveFile(folder.filePath("users"), "x=y\nSAP7 = anna\n"), "");
    ASSERT_TRUE(QFile::link(folder.filePath("sender"), ImportPath + "default.id"));
    ASSERT_TRUE(QFile::link(folder.filePath("users"), ImportPath + "UID.ini"));
    // Both files lead to usable contents, so only the refusal to follow a link can explain this
    // finding.
    EXPECT_EQ(import(content).findings.first(), "INVALID_CARRIER");
    // Saving has to put a real file in the place of the link; writing through it would leave the
    // link, and the next import would fail again.
    EXPECT_EQ(saveFile(ImportPath + "default.id", "acme01\r\nsecret"), "");
    EXPECT_TRUE(import(content).success);
    // Only the first line of default.id counts. UID.ini is still a link here, so the user remains
    // the one who runs the import.
    EXPECT_EQ(manifest().text("SID") + manifest().text("MODIFIEDUID"), "ACME01U1");
    deleteData("M_CM", {});
    EXPECT_EQ(saveFile(ImportPath + "UID.ini", "x=y\nSAP7 = anna\n"), "");
    EXPECT_TRUE(import(content).success);
    // "sap7" finds the entry "SAP7" in spite of its case and the blanks around "=", and the name
    // arrives in capitals.
    EXPECT_EQ(manifest().text("MODIFIEDUID"), "ANNA");
}

TEST_F(ImportTest, RowsLieUnderTheirParents)
{
    // H99 is a type that the file doesn't mention; it still has to get a row, with the quantity 0.
    insertData("DC_TYPE", {{"LANG_ID", "xx"}, {"CLASS", "H"}, {"CODE", "H99"}});
    insertData("USR", {{"UID", "O'NEIL"}});
    const QString cargo =
        "<Cargo gdsDesc=\"TOYS\" qty=\"5\"><Eqt/><Eqt cntrNo=\"c1\"/><SD refNo=\"S1\"/><SD refNo=\"S2\"/><DC/></Cargo>";
    // Names of elements count in any case, as "billlads" and "MASTER" show, and "&#48;" is a zero,
    // so the code reads 004.
    const ImportResult result = import(header()
        + "<Declaration><declarationCode>0&#48;4</declarationCode>\n</Declaration>"
          "<StoreProvision><DcType typeCode=\"H01\" qty=\"2\"/><DcType typeCode=\"L01\" qty=\"3\"/><DcType "
          "typeCode=\"H02\" qty=\"4\"/>"
          "<DcType typeCode=\"X1\" qty=\"1\"/></StoreProvision>"
          "<billlads><MASTER masterRefNo=\"BL1  \" consolidated=\"y\" partShipment=\" \">"
          "<Consign cnorName=\"A\" wgt=\"12\">"
        + cargo + cargo
        + "</Consign><Consign/></MASTER><Master masterRefNo=\"BL2\"/></billlads>"
          "<OVRAInfo><responsibleUser>O&apos;Neil</responsibleUser></OVRAInfo>");
    ASSERT_TRUE(result.success) << qPrintable(result.errorLog);
    EXPECT_FALSE(inErrorFolder());

    const Row row = manifest();
    EXPECT_EQ(row.text("MSG_FUNC") + row.text("APP_TYPE") + row.text("ACTEST") + row.text("DECLARE_CODE") + row.text("CR_NAME"),
        "9785E004Acme Lines");
    EXPECT_EQ(row.toDateTime("SHIP_DATE").date(), QDate(2026, 3, 5));
    // The user named in the file must be known in USR, here with an apostrophe that has to get
    // through the SQL. CREATEDUID stays with the user who ran the import.
    EXPECT_EQ(row.text("MODIFIEDUID"), "O'NEIL");
    EXPECT_EQ(row.text("CREATEDUID"), "U1");
    // The _SEQ fields hold the next free number, not the count: two bills leave 3.
    EXPECT_EQ(row.toInt("MASTER_SEQ"), 3);
    // The manifest stays hidden as deleted until its caller has finished with it, but the import's
    // own lock is gone.
    EXPECT_TRUE(row.toBool("DELETED") && row.toBool("VALIDATING") && row.toBool("IMPORT") && !row.toBool("TOTALLOCK"));
    EXPECT_TRUE(IsGeneralStatus(gsPrepared, row.toInt("STATUS")));

    const Row bill = selectRow("M_MASTER", {});
    EXPECT_EQ(bill.text("MASTER_REF"), "BL1");
    EXPECT_TRUE(bill.toBool("CONSOLIDATION"));
    // A blank flag is stored as null, neither yes nor no.
    EXPECT_TRUE(bill.isNull("PART_SHIPMENT"));
    EXPECT_EQ(bill.toInt("CON_SEQ"), 3);
    EXPECT_EQ(selectRow("M_CNSGNT", {}).toInt("CARGO_SEQ"), 3);
    const Row item = selectRow("M_CARGO", {{"CARGO_ID", 2}});
    // The empty Eqt and DC elements leave no rows. One container, two SD and no DC therefore give
    // the next numbers 2, 3 and 1.
    EXPECT_EQ(item.text("EQPT_SEQ") + item.text("SD_SEQ") + item.text("DC_SEQ"), "231");
    EXPECT_EQ(selectRow("M_EQPT", {{"CARGO_ID", 2}}).text("CONTAINER_NO"), "C1");
    EXPECT_EQ(countRows("M_SD"), 4);

    // Numbers start again in each class, so H02 gets 2 although L01 stands between it and H01 in
    // the file.
    const Rows stores = selectRows("M_STRDTL", Where().in("TYPE_CODE", {"H01", "L01", "H02", "X1"}), "CLASS, STRDTL_ID");
    QStringList numbers;
    for (const Row store : stores)
        numbers << store.text("TYPE_CODE") + "=" + store.text("STRDTL_ID");
    EXPECT_EQ(numbers.join(" "), "H01=1 H02=2 L01=1 X1=1");
    EXPECT_EQ(selectRow("M_STRDTL", {{"TYPE_CODE", "H99"}}).text("QTY"), "0");
    EXPECT_GT(countRows("M_TREE"), 9);
}

TEST_F(ImportTest, BillsKeepTheirNumbersInAnAmendment)
{
    const ImportResult first = import(header());
    // Without this the amendment below would find a manifest marked as deleted and be refused.
    finish();
    // At version 3 customs have version 2, so the rows filed under 2 decide the numbers and those
    // under 1 don't count.
    updateData("M_CM", {{"VERSION", 3}, {"CREATEDUID", "FOUNDER"}, {"STATUS", 0xC3}}, {});
    const QVariant umr = first.umr;
    insertRows("M_MASTER_HISTORY", {"UMR", "MASTER_ID", "MASTER_REF", "VERSION"},
        {{umr, 1, "A", 2}, {umr, 2, "B", 2}, {umr, 5, "C", 2}, {umr, 9, "D", 1}});
    // "c" finds C in spite of its case and keeps 5, and A keeps 1. D is known only from version 1,
    // so it is new and gets 6, the number after the highest of version 2; MASTER_SEQ moves on to
    // 7.
    const ImportResult second = import(header({}, "A")
        + "<Master masterRefNo=\"c\"><Consign><Cargo/></Consign></Master><Master masterRefNo=\"D\" "
          "amended=\"Y\"/><Master masterRefNo=\"A\"/>");
    ASSERT_TRUE(second.success) << qPrintable(second.errorLog);
    EXPECT_EQ(second.umr, first.umr);
    const auto numbers = [] {
        QString numbers;
        for (const Row bill : selectRows("M_MASTER", {}))
            numbers += bill.text("MASTER_REF") + bill.text("MASTER_ID");
        return numbers;
    };
    EXPECT_EQ(numbers(), "A1c5D6");
    EXPECT_EQ(selectRow("M_CARGO", {}).toInt("MASTER_ID"), 5);
    const Row row = manifest();
    EXPECT_EQ(row.toInt("MASTER_SEQ"), 7);
    EXPECT_EQ(row.toInt("VERSION"), 3);
    // The upper half of 0xC3 says what came of the last version, so the amendment starts without
    // it.
    EXPECT_EQ(row.toInt("STATUS"), 1);
    EXPECT_EQ(row.text("MSG_FUNC") + row.text("CREATEDUID"), "4FOUNDER");
    EXPECT_FALSE(row.toBool("TOTALLOCK"));

    finish();
    deleteData("M_MASTER_HISTORY", {}); // as when "Acknowledged" was set by hand
    EXPECT_TRUE(
        import(header({}, "A") + "<Master masterRefNo=\"D\"/><Master masterRefNo=\"E\"/><Master masterRefNo=\"A\"/>").success);
    // With no history to go by, the stored rows give the numbers: A and D keep theirs, and E gets
    // the next one.
    EXPECT_EQ(numbers(), "A1D6E7");

    finish();
    // The bill after 9999 would need a fifth digit, so the file is refused rather than a number
    // reused.
    insertRows("M_MASTER_HISTORY", {"UMR", "MASTER_ID", "MASTER_REF", "VERSION"}, {{umr, 9999, "Z", 2}});
    EXPECT_EQ(import(header({}, "A") + "<Master masterRefNo=\"NEW\"/>").findings, QStringList("MASTER_NO_EXCEED"));
}

// Whoever prepares files may mark too little, and write one anew before customs have the last.
TEST_F(ImportTest, AnAmendmentMarksWhatCustomsLack)
{
    const auto bill = [](const QString &reference, const QString &content) {
        return "<Master masterRefNo=\"" + reference + "\">" + content + "</Master>";
    };
    // Imports an amendment and lists the records that are marked as amended, tables from the bill
    // downwards. A record is shown by its key without the UMR, so "2.1.2" is the second cargo item
    // in the first consignment of bill 2.
    const auto marked = [&](const QString &content, const QString &statement = "1", const QString &into = {}) {
        // Statement 2 goes in with an actual date, statement 1 with an estimated one.
        const QString head = header({}, "A", statement).replace("estimate", statement == "2" ? "actual" : "estimate");
        const ImportResult result = import(head + content, into);
        EXPECT_TRUE(result.success) << qPrintable(result.errorLog);
        finish();
        QStringList records;
        for (const char *table : {"M_MASTER", "M_CNSGNT", "M_CARGO"})
            for (const Row row : selectRows(table, {{"AMEND", true}})) {
                QStringList numbers;
                // The first column of each key is the UMR, which is the same in all of them.
                for (const QString &number : Catalogue::instance().table(table).key.mid(1))
                    numbers << row.text(number);
                records << numbers.join('.');
            }
        return records.join(' ');
    };
    const QString cargo = "<Cargo gdsDesc=\"TOYS\"/>", old = "<Consign>" + cargo + "</Consign>";
    const MessageKey message {"EMCM01", {import(header() + bill("A", old) + bill("B", old)).umr}};
    finish();
    // Bill C is new, but a manifest that was never transmitted has nothing to be compared with.
    EXPECT_EQ(marked(bill("A", old) + bill("C", old)), ""); // customs have nothing yet
    EXPECT_EQ(marked(bill("A", old) + bill("B", old)), "");
    common.recordTransmission(message);
    // N is new as bill 3, and so is all that lies in it. Bill B gains a second consignment, 2.2,
    // and a second item, 2.1.2; B itself and its old records are unchanged and stay unmarked.
    EXPECT_EQ(marked(bill("N", old) + bill("B", "<Consign>" + cargo + cargo + "</Consign><Consign/>") + bill("A", old)),
        "3 2.2 3.1 2.1.2 3.1.1");
    const QString other = QString(old).replace("<Consign", "<Consign hseRef1=\"H\"").replace("TOYS", "SHOES");
    // The old consignment moves from place 1 to 2 and counts as new there, though its content is
    // known to customs. Bill B loses its consignment, which leaves no record to mark.
    EXPECT_EQ(marked(bill("A", other + old) + bill("B", "")), "1.1 1.2 1.1.1 1.2.1"); // numbers are what customs compare
    const QString changed = bill("A", old).replace("<Master", "<Master amended=\"Y\"");
    // A mark set in the file is kept even where no difference can be found.
    EXPECT_EQ(marked(changed + bill("B", old)), "1");
    // The last argument loads the file into the manifest itself, as a user does. The mark that
    // bill 1 got from the last file has to be gone after that.
    EXPECT_EQ(marked(bill("A", old) + bill("B", old), "1", message.text()), "");
    EXPECT_EQ(marked(bill("A", other) + bill("B", old), "1", message.text()), "1.1 1.1.1"); // what was exported says nothing

    for (const char *function : {"9", "4"}) { // customs are to have their first statement 2
        updateData("M_CM", {{"STATEMENT", "2"}, {"MSG_FUNC", function}}, {});
        EXPECT_EQ(marked(changed, "2"), "");
    }

    // Nobody kept what customs have where a user has said so by hand.
    updateData("M_CM", {{"STATEMENT", "1"}, {"VERSION", 7}}, {});
    // The history has no version 6, so the stored rows are what the file is compared with. The
    // second round finds N already stored by the first and must still show it as marked, or
    // loading a file twice would hide the change.
    for (int time = 0; time < 2; ++time)
        EXPECT_EQ(marked(bill("N", old) + bill("A", old)), "2 2.1 2.1.1");
    // The change to A is added to the marks that N already has, again with the same result the
    // second time.
    for (int time = 0; time < 2; ++time)
        EXPECT_EQ(marked(bill("N", old) + bill("A", other)), "2 1.1 2.1 1.1.1 2.1.1");
    // The import must not fill the gap with rows of its own, as nobody knows what customs have.
    EXPECT_EQ(countRows("M_CM_HISTORY", {{"VERSION", 6}}), 0);
}

TEST_F(ImportTest, AnAmendmentFindsItsVoyageInWhateverCase)
{
    // The É needs more than the case rules of ASCII, and the "*" must stand for itself in the
    // search.
    const auto file = [](const char *type, const char *voyage, const char *vessel) {
        return header({}, type).replace("V12", voyage).replace("Star", vessel);
    };
    const ImportResult first = import(file("F", "VÉ*1", "ÉTOILE"));
    finish();
    updateData("M_CM", {{"VERSION", 2}, {"STATUS", 0xC3}}, {});
    // Only the last character differs, so a search that took "*" for any text could find the wrong
    // voyage.
    EXPECT_FALSE(import(file("A", "vé*2", "Étoile")).success);
    const ImportResult second = import(file("A", "vé*1", "Étoile"));
    EXPECT_TRUE(second.success) << qPrintable(second.errorLog);
    EXPECT_EQ(second.umr, first.umr);
}

TEST_F(ImportTest, BlanksThatFillATextUpAreNoPartOfIt)
{
    // A flag of one blank counts as not given, while the empty refrigerated="" is a fault in the
    // test of all faults.
    const auto file = [](const char *type) {
        return header({}, type).replace("V12", "V12  ").replace("Star", "Star  ").replace("acme01", "acme01  ")
            + "<Cntr cntrNo=\"C1  \" refrigerated=\" \"/><Master masterRefNo=\"A  \"><Consign cnorName=\"MILL  \"><Cargo "
              "gdsDesc=\"  TOYS  \"><Eqt cntrNo=\"C1\"/></Cargo></Consign></Master>"
              "<Trml trmlName=\"  \"/><StoreProvision><DcType typeCode=\"  \" qty=\"5\"/></StoreProvision>";
    };
    const ImportResult first = import(file("F"));
    ASSERT_TRUE(first.success) << qPrintable(first.errorLog);
    finish();
    const auto stored = [] {
        return selectRow("M_CM", {}).text("VESSEL_NAME") + "|" + selectRow("M_CNTNR", {}).text("CNTNR_NO") + "|"
            + selectRow("M_CNSGNT", {}).text("CNOR_NAME") + "|" + selectRow("M_CARGO", {}).text("GOOD_DESC") + "|";
    };
    // Blanks go at the end only; those before "TOYS" are part of the text.
    EXPECT_EQ(stored(), "Star|C1|MILL|  TOYS|");
    EXPECT_EQ(countRows("M_TRMNL"), 1); // the validation asks what it is called, and what five of them are
    EXPECT_EQ(countRows("M_STRDTL", {{"QTY", 5}}), 1);
    EXPECT_EQ(import(file("A")).umr, first.umr);
    finish();

    // Earlier versions have stored them, and customs have them so.
    updateData("M_CM", {{"VESSEL_NAME", "Star  "}, {"MFT_REF_NO", "V12  "}}, {});
    updateData("M_CNSGNT", {{"CNOR_NAME", "MILL  "}}, {});
    // Files the padded texts as what customs have, so the amendment is compared with them.
    common.recordTransmission({"EMCM01", {first.umr}});
    EXPECT_EQ(import(file("A")).umr, first.umr);
    EXPECT_EQ(stored(), "Star|C1|MILL|  TOYS|");
    // "MILL" against the filed "MILL  " is no difference, or every old manifest would be reported
    // as amended.
    EXPECT_EQ(countRows("M_CNSGNT", {{"AMEND", true}}), 0);
}

// Function 9 stands for a statement that customs don't have yet and 4 for a change to one they
// have.
TEST_F(ImportTest, TheMessageFunctionFollowsWhatCustomsHas)
{
    const struct
    {
        // Whether customs have statement 2. VERSION above 1 only tells that they have something.
        bool sent;
        int version;
        const char *stored, *file, *function, *result; // result: the new function, or why the file is refused
    } cases[] {{true, 5, "2", "2", "9", "4"}, {false, 1, "1", "2", "9", "9"}, {false, 3, "1", "1", "9", "4"},
        {false, 3, "1", "2", "4", "9"}, {false, 3, "2", "2", "9", "9"}, {false, 3, "2", "2", "4", "4"},
        {false, 3, "2", "1", "9", "NOT_ALLOW_AMEND"}};
    import(header());
    // Case by case: statement 2 was sent, so 4; nothing was sent, so 9; statement 1 was sent, so 4
    // for another 1 but 9 for the first 2. A statement 2 that is stored but not sent keeps its
    // function, 9 or 4, and there is no way back from it to 1.
    for (const auto &one : cases) {
        finish();
        updateData("M_CM",
            {{"STATEIISENT", one.sent}, {"VERSION", one.version}, {"STATEMENT", one.stored}, {"MSG_FUNC", one.function}}, {});
        const ImportResult result = import(header({}, "A", one.file).replace("estimateArrival", "actualArrival"));
        EXPECT_EQ(result.success ? manifest().text("MSG_FUNC") : result.findings.first(), one.result);
    }
}

TEST_F(ImportTest, AnAmendmentHappensWholeOrNotAtAll)
{
    const QString bill = "<Master masterRefNo=\"A\"><Consign><Cargo gdsDesc=\"%1\"/></Consign></Master>";
    import(header() + bill.arg("OLD"));
    finish();
    // The insert fails late, when the import has already begun to change the manifest. OLD can be
    // there afterwards only if all of that is undone.
    refuse("INSERT", "M_CARGO");
    const ImportResult failed = import(header({}, "A") + bill.arg("NEW"));
    EXPECT_EQ(failed.findings, QStringList("M_CARGO_ERR"));
    EXPECT_TRUE(failed.errorLog.contains("refused by the test"));
    EXPECT_EQ(selectRow("M_CARGO", {}).text("GOOD_DESC"), "OLD");
    // The failed import has to give its lock back too, and must not leave the manifest in the
    // trash.
    EXPECT_FALSE(manifest().toBool("TOTALLOCK") || manifest().toBool("DELETED"));
    allow("M_CARGO");

    // The lower four bits say that the manifest is on its way to customs, when it must not change.
    updateData("M_CM", {{"STATUS", 0x0F}}, {});
    EXPECT_EQ(import(header({}, "A") + bill.arg("NEW")).findings, QStringList("CM_SENDING"));
    updateData("M_CM", {{"STATUS", 3}, {"VALIDATING", true}}, {}); // left by a validation that found faults: nobody has it
    EXPECT_TRUE(import(header({}, "A") + bill.arg("NEW")).success);
    EXPECT_EQ(selectRow("M_CARGO", {}).text("GOOD_DESC"), "NEW");
    finish();

    updateData("M_CM", {{"LOCK_USR", "ANN;BOB;"}}, {});
    // An entry in LOCK_USR counts as long as its user holds a lock as well, so both names need one
    // here.
    lockElsewhere("ANN");
    lockElsewhere("BOB");
    const ImportResult refused = import(header({}, "A") + bill.arg("NEWER"));
    EXPECT_EQ(refused.findings, QStringList("CM_LOCKED"));
    EXPECT_TRUE(refused.errorLog.contains("in use by ANN, BOB")) << qPrintable(refused.errorLog);
    updateData("M_CM", {{"LOCK_USR", ""}}, {});

    // What someone else holds stays theirs, whether the file is at fault or not.
    updateData("M_CM", {{"TOTALLOCK", true}}, {});
    // The flag alone could be left over from a dead program. The lock under this name, held
    // elsewhere, shows that its owner lives.
    lockElsewhere("M_CM_TOTAL_" + manifest().text("UMR"));
    // Faults in the file are reported before the manifest is locked, so CM_LOCKED doesn't appear
    // here.
    EXPECT_EQ(import(header({}, "A") + bill.arg("")).findings, QStringList({"CARGO_ATT_EMPTY", "FILE_ERR"}));
    EXPECT_EQ(import(header({}, "A") + bill.arg("NEWER")).findings, QStringList("CM_LOCKED"));
    // Neither refusal may lift a lock that the import hasn't taken itself.
    EXPECT_TRUE(manifest().toBool("TOTALLOCK"));
}

TEST_F(ImportTest, AReplyThatWasBegunOutlivesAFileWithoutReferences)
{
    const QVariant umr = import(header()).umr;
    finish();
    // Gives the references, then the answers, then the number of lines in branch 8 of the outline.
    // That is one for the heading, one for each reference with questions and one for each
    // question.
    const auto load = [&](const QString &content) {
        EXPECT_TRUE(import(header({}, "A") + content).success);
        finish();
        QString rows;
        for (const Row reference : selectRows("M_REF"))
            rows += reference.text("REF_NO") + " ";
        for (const Row answer : selectRows("M_QRYDTL"))
            rows += answer.text("RESPONSE") + " ";
        return rows + QString::number(countRows("M_TREE", {{"L0", 8}}));
    };
    const auto answer = [&](const char *query, int item, const char *text) {
        insertData("M_QRYDTL", {{"UMR", umr}, {"QUERY_REF_NO", query}, {"QUERY_ITEMNO", item}, {"RESPONSE", text}});
    };
    insertRows("M_REF", {"UMR", "REF_NO", "RESPONSE_IND"}, {{umr, "Q1", "Q"}});
    answer("Q1", 1, "Sent\nonce");
    // From here on customs have Q1 and its answer. Q2 and D3 come later and are known only here.
    common.recordTransmission({"EMCM01", {umr}});
    insertRows("M_REF", {"UMR", "REF_NO", "RESPONSE_IND"}, {{umr, "Q2", "Q"}, {umr, "D3", "M"}});
    answer("Q2", 1, "Typed");
    const QString exported = "<Rpse rpseRefNo=\"q1\" rpseInd=\"Q\"><RpseDtls rpseToQryItemNo=\"1\" content=\"%1\"/></Rpse>";
    // q1 from the file takes the place of Q1, while Q2 and D3 stay. The heading, two references
    // and two questions make 5 lines; D3 has no question and adds none.
    EXPECT_EQ(load(exported.arg("Sent once")), "D3 q1 Q2 Sent once Typed 5");
    // The answer to Q1 has been sent and needn't be kept, but what was begun since then has to
    // stay.
    EXPECT_EQ(load(""), "D3 Q2 Typed 3");

    // Customs have asked again, in other words or more.
    insertRows("M_REF", {"UMR", "REF_NO", "RESPONSE_IND"}, {{umr, "Q1", "Q"}});
    // The first item is just what customs have, and the second is new, so this reply counts as
    // begun whatever the file says.
    answer("Q1", 1, "Sent\nonce");
    answer("Q1", 2, "More");
    for (const QString &content : {QString(), exported.arg("Sent once"), QString("<Rpse rpseRefNo=\"q1\" rpseInd=\"Q\"/>")})
        EXPECT_EQ(load(content), "D3 Q1 Q2 Sent\nonce More Typed 6");
    deleteData("M_QRYDTL", {{"QUERY_ITEMNO", 2}});
    updateData("M_QRYDTL", {{"RESPONSE", "Other"}}, {{"QUERY_REF_NO", "Q1"}});
    // In an XML attribute a line break is read as a blank, so "Sent once" from the file has to
    // count as equal to the stored "Sent\nonce".
    for (const char *known : {"Sent once", "Other"}) // as customs have it, or as the user has exported it
        EXPECT_EQ(load(exported.arg(known)), "D3 Q1 Q2 Other Typed 5");
    // This answer is neither the one sent nor the one typed here, so it is the file's own and
    // wins.
    EXPECT_EQ(load(exported.arg("The file's")), "D3 q1 Q2 The file's Typed 5");
    // A reference that the manifest doesn't have replaces the reply as a whole, and only the
    // heading is left in the outline.
    EXPECT_EQ(load("<Rpse rpseRefNo=\"Q4\" rpseInd=\"Q\"/>"), "Q4 1");
}

// A file that was refused may be put in again when its successor is in.
TEST_F(ImportTest, NoAmendmentGivesWayToAnOlderOne)
{
    // Imports the same amendment with a file time of so many seconds ago and gives "in" or the
    // findings.
    const auto amend = [&](int secondsAgo) {
        const ImportResult result = importBytes(
            ("<?xml version='1.0' encoding='UTF-8'?><Manifest>" + header({}, "A") + "</Manifest>").toUtf8(), secondsAgo);
        finish();
        return result.success ? "in" : result.findings.join(" ");
    };
    import(header()); // later than its amendments: it had to be corrected
    finish();
    // The fresh file is younger than this one, but only amendments are measured against each
    // other.
    EXPECT_EQ(amend(100), "in");
    EXPECT_EQ(amend(200), "CM_NEWER");
    EXPECT_TRUE(inErrorFolder());
    EXPECT_EQ(amend(50), "in");
    // /dev/shm is usually a file system of its own, where a file can't be renamed to but has to be
    // copied.
    const QTemporaryDir drive("/dev/shm/ovra-test");
    ASSERT_TRUE(drive.isValid());
    ErrPath = drive.path() + "/";
    EXPECT_EQ(amend(100), "CM_NEWER");
    // A copy made now would have the present time and could pass as the newest file when it is put
    // in again.
    EXPECT_LT(QFileInfo(failedFilePath("m.xml")).lastModified(), QDateTime::currentDateTime().addSecs(-90)); // as it was

    // What the user loads into it himself may be older, and changes nothing for the others.
    const QString file = folder.filePath("own.xml");
    ASSERT_TRUE(QFile::copy(failedFilePath("m.xml"), file));
    EXPECT_TRUE(ImportFile(file, "U1", manifest().text("UMR"), "ACME01").success);
    // The user's own load must not set the mark back: the file of 50 seconds ago still counts as
    // the newest.
    EXPECT_EQ(amend(100), "CM_NEWER");
    EXPECT_EQ(amend(-3600), "in"); // by a clock that is ahead
    // This file is an hour older than the last, but a time in the future must not shut out all
    // that come until then.
    EXPECT_EQ(amend(0), "in");
    // The same with such a time already stored in the row.
    updateData("M_CM", {{"WRITTEN", inUtc(QDateTime::currentDateTime().addSecs(3600))}}, {}); // where that clock is
    EXPECT_EQ(amend(100), "in");
}

TEST_F(ImportTest, AManifestInTheTrashMakesWayForItsSuccessor)
{
    // Refuses a fresh file for a voyage that is stored already.
    data.parameters["VEXO/REJDUPVEXO"] = "TRUE";
    const QString trashed = import(header()).umr;
    finish();
    updateData("M_CM", {{"DELETED", true}}, {});
    EXPECT_EQ(import(header({}, "A")).findings, QStringList("CM_DELETED")); // there is no other one
    // The manifest in the trash doesn't count as a duplicate, and its row stays there, so the new
    // one needs a reference of its own.
    const ImportResult successor = import(header());
    EXPECT_NE(successor.umr, trashed) << qPrintable(successor.errorLog);
    // finish() would take the first manifest out of the trash as well, so this names the successor
    // alone.
    updateData("M_CM", {{"DELETED", false}, {"VALIDATING", false}}, {{"UMR", successor.umr}});
    EXPECT_EQ(import(header({}, "A")).umr, successor.umr);
}

TEST_F(ImportTest, AnAmendmentOfAnArchivedManifestIsToldWhereThatLies)
{
    const QString umr = import(header()).umr;
    finish();
    {
        // The archive object ends with this block, so the import below has to look there by
        // itself.
        const Archive archive;
        copyMessages({"M_CM", {{"UMR", umr}}}, {}, {.archive = Archive::name});
    }
    // From here on the manifest is in the archive only, and an amendment has nothing to change.
    deleteMessages({"M_CM", {{"UMR", umr}}});
    const ImportResult refused = import(header({}, "A"));
    EXPECT_EQ(refused.findings.value(0), "AMEND_ARCHIVED");
    EXPECT_TRUE(refused.errorLog.contains("(" + umr + ")")) << qPrintable(refused.errorLog);
    // A voyage that neither place has gets another finding, so the two cases can be told apart.
    EXPECT_EQ(import(header({}, "A").replace("V12", "V13")).findings.value(0), "AMEND_NO_MATCH");
}

TEST_F(ImportTest, EveryBrokenRuleHasItsFinding)
{
    // %1 takes the attributes of a consignment or of a cargo item, so a case shows just the
    // attribute at fault.
    const QString bill = "<Master masterRefNo=\"A\"><Consign%1/></Master>",
                  item = "<Master><Consign><Cargo%1/></Consign></Master>";
    // Many rules are shown from both sides: volInTEU "12.5" passes and "." doesn't, and one H01
    // may stand in each of two lists but not twice in one. "</Manifest><Manifest>" makes a second
    // root, which is no XML, while a nested "<Manifest/>" is readable and refused as a second
    // manifest.
    const struct
    {
        QString content;
        const char *finding; // none: the file is stored
    } cases[] {
        {"<Cntr cntrNo=\"1\" volInTEU=\"12.5\"/>", ""},
        {"<Cntr cntrNo=\"1\" volInTEU=\".\"/>", "CNTR_ATT_VOLINTEU"},
        {"<Cntr cntrNo=\"1\"/><Cntr cntrNo=\"1\"/>", "REPEATED"},
        {"<Cntr cntrNo=\"1\" refrigerated=\"1\"/>", "CNTR_ATT_REFRIGERATED"},
        {"<Cntr cntrNo=\"1\" emptyCntr=\"Y\"/>", "CNTR_ATT_EMPTYCNTR"},
        {"<Cntr cntrNo=\"1\" emptyCntr=\"0\"/>", "CNTR_ATT_EMPTYCNTR"},
        {"<Cntr cntrNo=\"1\" emptyCntr=\"e\"/><Cntr cntrNo=\"2\" emptyCntr=\"\"/><Cntr cntrNo=\"3\" emptyCntr=\" \"/>", ""},
        {"<Master masterRefNo=\"A\" consolidated=\"1\"/>", "MASTER_ATT_CONSOLIDATED"},
        {"<Master masterRefNo=\"A\" partShipment=\"-\" consolidated=\"0\"/>", "MASTER_ATT_PARTSHIPMENT"},
        {"<Master masterRefNo=\"A\" amended=\"1\"/>", "MASTER_ATT_CHECKAMEND"},
        {bill.arg(" transhipment=\"T\""), "CONSIGN_ATT_TRANSHIPMENT"},
        {item.arg(" cntrized=\"1\""), "CARGO_ATT_CNTRIZED"},
        {item.arg(" exempted=\"X\""), "CARGO_ATT_EXEMPTED"},
        {item.arg(" exempted=\" \" cntrized=\"y\""), ""},
        {"<Rpse rpseRefNo=\"1\"><RpseDtls rpseToQryItemNo=\"1\"/></Rpse><Rpse rpseRefNo=\"2\"><RpseDtls "
         "rpseToQryItemNo=\"1\"/></Rpse>",
            ""},
        {bill.arg(" cnorAddrLine1=\"\""), "CONSIGN_ATT_EMPTY"},
        {bill.arg(" cneeAddrLine1=\"\" gdsVal=\"1234567890123.45\""), ""},
        {bill.arg(" wgt=\"12.5\""), "CONSIGN_ATT_FORMAT"},
        {bill.arg(" wgt=\"123456789\""), "CONSIGN_ATT_WGT"},
        {bill.arg(" amended=\"Y\""), "CONSIGN_ATT_CHECKAMEND"},
        {bill.arg(" hseRef2=\"  \" amended=\"n\""), ""},
        {item.arg(" pkgType=\"\""), "CARGO_ATT_PKGTYPE"},
        {item.arg(" volUnit=\"M3\""), ""},
        {item.arg(" volUnit=\"M\""), "CARGO_ATT_VOLUNIT"},
        {"<Cargo/>", "ELEMENT_PLACE"},
        {"<Fwdr name=\"A\"/>", "FWDR_ATT_EMPTY"},
        {"<Cntr sealNo=\"1\"/>", "CNTR_ATT_EMPTY"},
        {"<Trml tel=\"1\"/>", "TERMINAL_ATT_EMPTY"},
        {"<Rpse rpseInd=\"Q\"/>", "RPSE_ATT_EMPTY"},
        {"<Rpse rpseRefNo=\"1\"><RpseDtls content=\"A\"/></Rpse>", "REPSEDTLS_ATT_EMPTY"},
        {header().replace("V12", "V13"), "SECOND_MANIFEST"},
        {"</Manifest><Manifest>", "PARSE_ERR"},
        {"<Manifest/>", "SECOND_MANIFEST"},
        {"<StoreProvision><DcType typeCode=\"H01\" qty=\"1\"/><DcType typeCode=\"h01\" qty=\"1\"/></StoreProvision>",
            "DCTYPE_ATT_DCTYPE"},
        {"<StoreProvision><DcType typeCode=\"H01\" qty=\"1\"/></StoreProvision>"
         "<UnderStorePermit><DcType typeCode=\"H01\" qty=\"1\"/></UnderStorePermit>",
            ""},
        {"<declarationCode>0041</declarationCode>", "DECLCODE_ILLEGAL"},
        {"<TransportDtls actualArrivalDate=\"2026/02/30\"/>", "TRANSPORTDTLS_ATT_DT_FORMAT"},
        {"<TransportDtls estimateDepartureDate=\"20260305\"/>", "TRANSPORTDTLS_ATT_DT_IOBOUND"},
        {"<TransportDtls actualArrivalDate=\"20260305\" estimateArrivalDate=\"20260305\"/>", "MUTIPLE_SHIP_DT"},
    };
    insertData("DC_TYPE", {{"LANG_ID", "xx"}, {"CLASS", "H"}, {"CODE", "H01"}});
    for (const auto &one : cases) {
        const ImportResult result = import(header() + one.content);
        // Only the first finding is compared, as others may follow from it; for a stored file
        // there is none and value() gives an empty text.
        EXPECT_EQ(result.findings.value(0), one.finding) << qPrintable(one.content + result.errorLog);
        EXPECT_EQ(result.success, !*one.finding);
    }
    // Until now all manifests were still marked as deleted, and those don't count as duplicates.
    finish();
    data.parameters["VEXO/REJDUPVEXO"] = "true";
    EXPECT_EQ(import(header()).findings.value(0), "FRESH_DUPLICATED");
    EXPECT_EQ(import(header().remove("submissionType=\"F\"")).findings.value(0), "HEADER_ATT_SUBMISSIONTYPE");
    // Without its number an amendment can't say which manifest it means.
    EXPECT_EQ(import(header({}, "A").remove("manifestRefNo=\"V12\"")).findings.value(0), "AMEND_WHICH");
    EXPECT_EQ(import(header().replace("acme01", "nobody")).findings, QStringList("CANT_GET_UMR"));
}

TEST_F(ImportTest, FindingsNameTheirPlace)
{
    // The empty first consignment and first item are there to be counted: the fault has to be
    // placed in the second of each. The container number has 18 characters, one too many.
    const ImportResult result = import(header()
        + "<Master masterRefNo=\"BL7\"><Consign/><Consign hseRef1=\"H1\"><Cargo/><Cargo><Eqt "
          "cntrNo=\"123456789012345678\"/></Cargo></Consign></Master>");
    EXPECT_TRUE(result.errorLog.contains("[m.xml] Bill BL7, 2nd consignment, house bill H1, cargo item 2, Eqt cntrNo: "
                                         "at most 17 characters are allowed."))
        << qPrintable(result.errorLog);
}

TEST_F(ImportTest, HostileFilesAreRefusedClearly)
{
    // The second entity is only three times the first, so the refusal has to be for entities as
    // such and not for the size they grow to.
    QString deep, laughs = "<!DOCTYPE Manifest [<!ENTITY a \"ha\"><!ENTITY b \"&a;&a;&a;\">]>";
    for (int i = 0; i < 5000; ++i)
        deep += "<a>";
    QString manyAttributes; // an afternoon's work for a reader that compares each with each
    // One case takes just 50000 characters of this. It drops the last, perhaps broken, attribute,
    // so the file is well formed and can fail only for its length.
    for (int i = 0; i < 300000; ++i)
        manyAttributes += "a" + QString::number(i) + "='' ";
    const QString utf8 = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>";
    // An external entity in the second case points to this file. Its content must not get into the
    // log, which every case checks.
    QFile secret(folder.filePath("secret"));
    ASSERT_TRUE(secret.open(QIODevice::WriteOnly) && secret.write("SECRET") > 0);
    secret.close();
    const struct
    {
        QByteArray bytes;
        // Part of what the log must say; an empty text is found in any log. Where a line is named,
        // it has to be right in every character set.
        const char *finding, *text;
    } cases[] {
        {(utf8 + laughs + "<Manifest><Header manifestRefNo=\"&b;\"/></Manifest>").toUtf8(), "PARSE_ERR", "entities"},
        {(utf8 + "<!DOCTYPE Manifest [<!ENTITY x SYSTEM \"file://" + secret.fileName() + "\">]><Manifest>&x;</Manifest>")
                .toUtf8(),
            "PARSE_ERR", "entities"},
        {(utf8 + deep).toUtf8(), "PARSE_ERR", "nested"},
        {(utf8 + "<Manifest " + manyAttributes + "/>").toUtf8(), "PARSE_ERR", "too long"},
        {(utf8 + "<Manifest " + manyAttributes.left(50000).section(' ', 0, -2) + "/>").toUtf8(), "PARSE_ERR", "too long"},
        {(utf8 + "<Manifest><Master remarks=\"" + QString(200000, 'x') + "\"/></Manifest>").toUtf8(), "PARSE_ERR", "too long"},
        {(utf8 + "<Manifest>").toUtf8() + "\xff\xfe</Manifest>", "PARSE_ERR", "line 1"},
        {(utf8 + "<Manifest><Fwdrs>").toUtf8(), "PARSE_ERR", "line 1"},
        {(utf8 + "\n<Manifest>\n<Fwdr name=\"Marks & Spencer\"/></Manifest>").toUtf8(), "PARSE_ERR", "line 3: \"&\" must"},
        {(utf8 + "\n<Manifest>\n\n<Cargo gdsDesc=\"size < 5\"/></Manifest>").toUtf8(), "PARSE_ERR", "line 4: \"<\" must"},
        {(utf8 + "\n<Manifest>\n<Fwdr name=\"M").toUtf8() + "\xfcller\"/></Manifest>", "PARSE_ERR",
            "line 3: there are characters that don't belong to the character set UTF-8"},
        {"<?xml version='1.0' encoding='BIG5'?>\n<Manifest>\n<Fwdr name=\"\xae\xfc & Co\"/></Manifest>", "PARSE_ERR",
            "line 3: \"&\" must"},
        {"<?xml version='1.0' encoding='GBK'?>\n<Manifest>\n<Fwdr name=\"\xba\xa3 < 5\"/></Manifest>", "PARSE_ERR",
            "line 3: \"<\" must"},
        {"<?xml version='1.0' encoding='ISO-8859-1'?>\n<Manifest>\n<Fwdr name=\"M\xfcller & Co\"/></Manifest>", "PARSE_ERR",
            "line 3: \"&\" must"},
        {"<?xml version=\"1.0\"?><Manifest/>", "XML_ENCODE", "character set"},
        {utf8.toUtf8() + "<invoice/>", "NO_HEADER", "no manifest file"},
        {"<?xml version=\"1.0\" encoding=\"ASCII\"?><Manifest><Fwdr name=\"M\xfcller\"/></Manifest>", "PARSE_ERR",
            "name holds characters"},
        {utf8.toUtf8() + "<Manifest><Rpse rpseRefNo=\"1\"><RpseDtls rpseToQryItemNo=\"99999999999999999999\"/></Rpse></Manifest>",
            "REPSEDTLS_ATT_NUMBER", "9 digits"},
        {"<?xml version=\"1.0\" encoding=\"EBCDIC\"?><Manifest/>", "XML_ENCODE_SUPPORT", "EBCDIC"},
        {"", "XML_ENCODE", ""},
        {QByteArray(5000, '\0'), "XML_ENCODE", ""},
    };
    for (const auto &one : cases) {
        const ImportResult result = importBytes(one.bytes);
        EXPECT_FALSE(result.success);
        EXPECT_EQ(result.findings.value(0), one.finding) << qPrintable(result.errorLog);
        EXPECT_TRUE(result.errorLog.contains(one.text)) << qPrintable(result.errorLog.left(2000));
        EXPECT_FALSE(result.errorLog.contains("SECRET"));
        // Even a file that can't be read as XML is moved out of the import folder.
        EXPECT_TRUE(inErrorFolder());
    }
    EXPECT_EQ(countRows("M_CM"), 0);
    // A flood of faults ends somewhere, and so does one about huge values.
    const QString huge = "<Fwdr fwdrID=\"" + QString(100000, 'x') + "\" name=\"\"/>";
    // These elements hold 10 million characters between them, so the log can't quote each value in
    // full.
    EXPECT_LT(import(header() + huge.repeated(100)).errorLog.size(), 1500000);
    // Each of the 5000 elements is at fault, but the list has to stop long before that.
    EXPECT_LT(import(header() + QString("<Fwdr fwdrID=\"\"/>").repeated(5000)).findings.size(), 1100);
}

TEST_F(ImportTest, CharacterSetsArriveAsTheyWereMeant)
{
    const QString content = "<Manifest>" + header().replace("Star", QStringLiteral("\u6d77\u661f")) + "</Manifest>";
    // What a byte-order mark says counts for more than the declaration.
    for (const QByteArray &bytes : {QByteArray("\xef\xbb\xbf<?xml version='1.0' encoding='gb2312'?>") + content.toUtf8(),
             QByteArray(QStringEncoder(QStringConverter::Utf16LE)("<?xml version='1.0' encoding='UTF-16'?>" + content))}) {
        // Both files must be read by their mark: the first claims gb2312 but holds UTF-8.
        const ImportResult result = importBytes(bytes);
        EXPECT_EQ(manifest().text("VESSEL_NAME"), QStringLiteral("\u6d77\u661f")) << qPrintable(result.errorLog);
        // manifest() reads M_CM without a condition, so only one may be stored at a time.
        deleteMessages({"M_CM", {{"UMR", result.umr}}});
    }
    // Files name the smaller set and mean the larger one.
    const struct
    {
        // None of these bytes has its meaning in the set that is named. 0xE6 0x68, for instance,
        // has a second byte too low for GB2312, but GBK has a character there, and 0x80 is the
        // euro sign in Windows-1252.
        const char *name, *bytes, *text;
    } larger[] {{"BIG5", "\x91o\xb3\xbd", "\u9c02\u9b5a"}, {"gb2312", "\xe6h", "\u9395"}, {"ISO-8859-1", "\x80", "\u20ac"}};
    for (const auto &one : larger) {
        const ImportResult result = importBytes("<?xml version='1.0' encoding='" + QByteArray(one.name) + "'?><Manifest>"
            + header().toUtf8().replace("Star", one.bytes) + "</Manifest>");
        EXPECT_EQ(manifest().text("VESSEL_NAME"), QString(one.text)) << qPrintable(result.errorLog);
        deleteMessages({"M_CM", {{"UMR", result.umr}}});
    }
    for (const char *name : {"UTF-8", "UTF-16", "GBK", "BIG5", "GB2312"}) {
        QStringEncoder encode(name, QStringConverter::Flag::WriteBom);
        // Which of these sets Qt can write depends on how it was built, so a missing one should be
        // told from a failed import.
        ASSERT_TRUE(encode.isValid()) << name;
        const ImportResult result =
            importBytes(encode(QStringLiteral("<?xml version='1.0' encoding = '%1'?>").arg(name) + content));
        ASSERT_TRUE(result.success) << name << qPrintable(result.errorLog);
        EXPECT_EQ(manifest().text("VESSEL_NAME"), QStringLiteral("\u6d77\u661f")) << name;
        // Both UTF forms are stored as UNICODE, the others under the name that the file gives.
        EXPECT_EQ(manifest().text("COMM_AGREE"), QString(name).startsWith("UTF") ? "UNICODE" : name);
        deleteMessages({"M_CM", {{"UMR", result.umr}}});
    }
}

// The keys of the table aren't named in any call that the test of all texts sees.
TEST_F(ImportTest, EveryRuleHasItsText)
{
    const Texts texts("VXImp_Validate.lng");
    // Looking a text up throws when something is amiss with it. An empty key means that the table
    // has no such rule there.
    const auto check = [&](const QString &key, QVariantList arguments) {
        if (!key.isEmpty()) {
            EXPECT_NO_THROW(texts.in("en", key, arguments)) << qPrintable(key);
        }
    };
    for (const ManifestElement &element : manifestElements()) {
        check(element.emptyKey, {"a", "b"});
        for (const ManifestAttribute &attribute : element.attributes) {
            QVariantList arguments {"a", "b"};
            check(attribute.lengthKey,
                QString(attribute.lengthKey).endsWith("ILLEGAL") ? arguments + QVariantList {"c"} : arguments);
            const auto kind = attribute.form.kind;
            // Digits and OneOf make do with two arguments; each other form gets a third.
            check(attribute.formKey,
                kind == ValueForm::Digits || kind == ValueForm::OneOf ? arguments : arguments + QVariantList {"c"});
        }
    }
}

}
