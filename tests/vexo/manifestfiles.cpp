/*
 * Takes manifests out to XML and back in. manifestXml turns the rows of one manifest into a file's
 * text, the export window writes such files to ExportPath, and ImportFile and loadFromFile read
 * them into a new manifest or into the one at hand. The tests compare the text byte by byte, send
 * each attribute out and in again, and check that total locks are released whether an export or a
 * load succeeds, fails or is given up. aVexo_common must point to the fixture's object while they
 * run.
 */
#include "commkit/CustDialogs.h"
#include "tests/support/database.h"
#include "vexo/transfer/vexo_export.h"
#include "vexo/transfer/vexo_manualImport.h"
#include "vexo_comm/vexo_common.h"
#include "vximp/VXImp_Init.h"

#include <QApplication>
#include <QDir>
#include <QLineEdit>
#include <QTimer>

namespace {

class ManifestFilesTest : public DatabaseTest
{
protected:
    TVexo_common common;
    ManifestFilesTest() { aVexo_common = &common; }
    // The object goes with the fixture, so the global must not point to it any longer.
    ~ManifestFilesTest() override { aVexo_common = nullptr; }

    // Stores manifest A1 with values that are awkward to export: characters that need escaping, a
    // small "i" that comes out as "I", and remarks made of blanks.
    static void fill()
    {
        const QDate day(2010, 3, 5);
        insertData("M_CM",
            {{"UMR", "A1"}, {"MFT_REF_NO", "V & 12"}, {"IO_BOUND", "i"}, {"TXPRT_MODE", "1"}, {"STATEMENT", "2"},
                {"SID", "ACME01"}, {"VESSEL_NAME", "\"Star\""}, {"ACTEST", "E"}, {"SHIP_DATE", day.startOfDay()},
                {"LST_PORT", "CNSHA"}, {"REMARKS", "a<b"}, {"MODIFIEDUID", "U1"}});
        insertData("M_STRDTL",
            {{"UMR", "A1"}, {"CLASS", "H"}, {"STRDTL_ID", 1}, {"GOOD_STATUS", "S"}, {"TYPE_CODE", "H1"}, {"QTY", 2.5}});
        insertData("M_MASTER",
            {{"UMR", "A1"}, {"MASTER_ID", 1}, {"AMEND", false}, {"MASTER_REF", "BL1"}, {"PART_SHIPMENT", true},
                {"REMARKS", "   "}});
        insertData("M_CNSGNT", {{"UMR", "A1"}, {"MASTER_ID", 1}, {"CON_ID", 1}, {"HSE_REF1", "H1"}, {"CNOR_NAME", "O'Neil"}});
        insertData("M_CARGO",
            {{"UMR", "A1"}, {"MASTER_ID", 1}, {"CON_ID", 1}, {"CARGO_ID", 1}, {"AMEND", true}, {"CONTAINERIZED", true},
                {"GOOD_DESC", "TOYS"}, {"CAR_PKG", 12}});
        // The first row has no container number or other content, so the export writes one Eqt
        // element for the two rows.
        insertRows("M_EQPT", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "EQPT_ID", "CONTAINER_NO"},
            {{"A1", 1, 1, 1, 1, {}}, {"A1", 1, 1, 1, 2, "TEST1234567"}});
    }
};

TEST_F(ManifestFilesTest, AnExportIsExactToTheByte)
{
    fill();
    QByteArray expected = R"(<?xml version="1.0" encoding="UTF-8" standalone="no"?>
<!-- Cargo Manifest XML generated on 05 Mar 2010 14:03:09 PM-->
<Manifest>
<Header manifestRefNo="V &amp; 12" ioBound="I" transportMode="1" statement="2" submissionType="F" carrier="ACME01" >
<TransportDtls vesselName="&quot;Star&quot;" estimateArrivalDate="20100305" codeOfLastPort="CNSHA" />
<GlobalRemarks content="a&lt;b" />
<Declaration>
<declarationCode></declarationCode>
</Declaration>
</Header>
<Stores>
<StoreProvision>
<DcType typeCode="H1" qty="2.5" />
</StoreProvision>
</Stores>
<BillLads>
<Master amended="N" masterRefNo="BL1" partShipment="Y" remarks="   " >
<Consign amended="N" hseRef1="H1" cnorName="O&apos;Neil" >
<Cargo amended="N" cntrized="Y" gdsDesc="TOYS" noOfPkgs="12" >
<Eqt cntrNo="TEST1234567" />
</Cargo>
</Consign>
</Master>
</BillLads>
<OVRAInfo>
<responsibleUser>U1</responsibleUser>
</OVRAInfo>
</Manifest>)";
    // The literal has bare line feeds, while the export ends its lines with CR and LF.
    expected.replace("\n", "\r\n");
    const QDateTime written(QDate(2010, 3, 5), QTime(14, 3, 9));
    EXPECT_EQ(manifestXml({"A1", {}, written}), expected);

    // The second field lists the parts to leave out; the empty list above kept them all.
    const Parts all {
        Part::References, Part::Documents, Part::Permits, Part::Stores, Part::HouseBills, Part::Remarks, Part::Terminals};
    expected.replace("<GlobalRemarks content=\"a&lt;b\" />\r\n", "");
    // Cuts from "<Stores>" up to "<BillLads>", which itself stays.
    expected.remove(expected.indexOf("<Stores>"), expected.indexOf("<BillLads>") - expected.indexOf("<Stores>"));
    // Without house bills the Consign element stays and loses just its hseRef1. The remarks of the
    // master go too, along with the GlobalRemarks.
    expected.replace(" remarks=\"   \"", "").replace(" hseRef1=\"H1\"", "");
    EXPECT_EQ(manifestXml({"A1", all, written}), expected);
    EXPECT_THROW(manifestXml({"B1"}), Error);
}

// Everything that the file can say, out and in again.
TEST_F(ManifestFilesTest, AnExportedManifestComesBackAsItWas)
{
    ImportPath = folder.path() + "/in/";
    ErrPath = folder.path() + "/failed/";
    QDir().mkpath(ImportPath);
    // The generated file refers to the carrier ACME01 and the type code H1, and is imported as U1,
    // so each of them gets its row first.
    insertData("CMPY_C", {{"SID", "ACME01"}, {"BRNO", "12345678-001"}, {"BRANCHNO", "1"}});
    insertData("USR", {{"UID", "U1"}});
    insertData("DC_TYPE", {{"LANG_ID", "xx"}, {"CLASS", "H"}, {"CODE", "H1"}});

    // Imports the text as a new manifest and returns its UMR. Each call writes m.xml anew.
    const auto importText = [&](const QByteArray &xml) {
        QFile file(ImportPath + "m.xml");
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(xml) == xml.size());
        file.close();
        const ImportResult result = ImportFile(file.fileName(), "U1");
        EXPECT_TRUE(result.success) << qPrintable(result.errorLog);
        return result.umr;
    };
    // A value for each attribute that passes its rule.
    const auto attributes = [](Element id) {
        QByteArray text;
        for (const ManifestAttribute &attribute : manifestElement(id).attributes) {
            const QByteArray name = attribute.name;
            // An attribute with an empty column name has no column whose type could be looked up,
            // so that is tested first.
            const bool flag = *attribute.column
                && Catalogue::instance().table(manifestElement(id).table).column(attribute.column).type == Type::Boolean;
            // The least length if there is one, else the greatest but at most 4, else 4. A limit
            // of 2 gives 2, a limit of 35 gives 4.
            const int length = attribute.length.least ? attribute.length.least
                : attribute.length.most               ? qMin(attribute.length.most, 4)
                                                      : 4;
            // Flags take the second of their two letters for amended and emptyCntr, and the first
            // otherwise. Plain text starts with characters that XML must escape, then is cut or
            // filled with x: a least length of 8 and a name ending in o give A&"<'oxx.
            QByteArray value = flag ? QByteArray(1, flagLetters(attribute)[name == "amended" || name == "emptyCntr"])
                : attribute.form.kind == ValueForm::Digits  ? "42"
                : attribute.form.kind == ValueForm::Decimal ? "12.5"
                : attribute.form.kind == ValueForm::OneOf
                ? QByteArray(1, attribute.form.letters[0])
                : ("A&\"<'" + name.right(1)).left(length).leftJustified(attribute.length.least, 'x');
            // Of the dates just actualArrivalDate gets a value; the others stay empty and are left
            // out below.
            if (attribute.form.kind == ValueForm::Date)
                value = name == "actualArrivalDate" ? "20260305" : "";
            if (attribute.form.kind == ValueForm::Telephone)
                value = "+852 12";
            if (name == "typeCode")
                value = "H1";
            if (name == "statement")
                value = "2";
            if (value.isEmpty())
                continue;
            // The ampersand must come first, or those of the other replacements would be escaped
            // again. The apostrophe can stay, as the values stand in double quotes.
            value.replace('&', "&amp;").replace('<', "&lt;").replace('"', "&quot;");
            text += " " + name + "=\"" + value + "\"";
        }
        return text;
    };
    const auto leaf = [&](Element id) { return QByteArray("<") + manifestElement(id).name + attributes(id) + "/>"; };
    const auto around = [&](Element id, const QByteArray &content) {
        const QByteArray name = manifestElement(id).name;
        return "<" + name + attributes(id) + ">" + content + "</" + name + ">";
    };
    // Two SD elements, and later two of these items in one consignment, make sure that repeated
    // elements keep their number and order.
    const QByteArray item =
        around(Element::Cargo, leaf(Element::Eqt) + leaf(Element::DC) + leaf(Element::SD) + leaf(Element::SD));
    // The rule for plain text gives the carrier the value A&"<, which is no company, so it is
    // replaced by ACME01 in the finished header.
    const QByteArray xml = "<?xml version=\"1.0\" encoding=\"UTF-8\"?><Manifest>"
        + around(Element::Header,
            leaf(Element::TransportDtls) + leaf(Element::GlobalRemarks) + leaf(Element::EmptyWagon)
                + "<declarationCode>004</declarationCode>")
              .replace("carrier=\"A&amp;&quot;&lt;\"", "carrier=\"ACME01\"")
        + around(Element::Rpse, leaf(Element::RpseDtls)) + leaf(Element::Fwdr) + leaf(Element::Cntr) + leaf(Element::Trml)
        + "<StoreProvision>" + leaf(Element::DcType) + "</StoreProvision><UnderStorePermit>" + leaf(Element::DcType)
        + "</UnderStorePermit>" + around(Element::Master, around(Element::Consign, item + item)) + "</Manifest>";

    // The first import is complete before the second begins, since declarators are initialized
    // from left to right. The second one reads what the export made of the first.
    const QString first = importText(xml), second = importText(manifestXml({first}));
    for (const Table *table : Catalogue::instance().family("M_CM")) {
        const Rows before = selectRows(table->name, {{"UMR", first}}), after = selectRows(table->name, {{"UMR", second}});
        ASSERT_EQ(before.size(), after.size()) << qPrintable(table->name);
        // The comparison starts at column 1, as the two manifests can't agree in the UMR that
        // tells them apart.
        for (int row = 0; row < before.size(); ++row)
            for (int column = 1; column < table->columns.size(); ++column) {
                if (table->columns[column].name.endsWith("EDDT"))
                    continue; // the moments of the two imports
                EXPECT_EQ(before[row].text(column), after[row].text(column))
                    << qPrintable(table->name + "." + table->columns[column].name);
            }
        // Two empty tables would compare as equal and prove nothing, so each table but these two
        // must have rows.
        EXPECT_TRUE(before.size() > 0 || table->name == "M_STORES" || table->name == "M_LOGST") << qPrintable(table->name);
    }
    // Loaded again, what customs have isn't what an amendment changes.
    updateData("M_CARGO", {{"MARKS_NOS", "two\nlines"}, {"CAR_QTYUNIT", "boxes"}, {"EMPTY_CNTNR", true}}, {{"UMR", first}});
    // Values changed in the database after the import, among them a row number that no longer
    // counts from 1. They belong to what is recorded as sent in the next step.
    updateData("M_EQPT", {{"EQPT_ID", 5}}, {{"UMR", first}});
    common.recordTransmission({"EMCM01", {first}});
    // Comes after recordTransmission, so this is the one difference from what customs have.
    updateData("M_CARGO", {{"GOOD_DESC", "Other"}}, {{"UMR", first}, {"CARGO_ID", 2}});
    QFile again(folder.filePath("again.xml"));
    EXPECT_TRUE(again.open(QIODevice::WriteOnly));
    again.write(manifestXml({first}).replace("submissionType=\"F\"", "submissionType=\"A\""));
    again.close();
    // Given a UMR, the import loads into that manifest instead of making a new one.
    EXPECT_TRUE(ImportFile(again.fileName(), "U1", first, "ACME01").success);
    for (const char *table : {"M_MASTER", "M_CNSGNT", "M_CARGO"})
        for (const Row row : selectRows(table, {{"UMR", first}, {"AMEND", true}}))
            EXPECT_EQ(row.text("GOOD_DESC"), "Other") << table;
    // Of the two cargo rows just the one with the changed description is marked, although the file
    // brought both anew.
    EXPECT_EQ(countRows("M_CARGO", {{"UMR", first}, {"AMEND", true}}), 1);

    // Nothing that an attribute holds was lost on the way.
    for (const ManifestElement &element : manifestElements())
        for (const ManifestAttribute &attribute : element.attributes)
            if (*attribute.column) {
                EXPECT_FALSE(selectRow(element.table, {{"UMR", first}}).isNull(attribute.column)) << attribute.name;
            }
}

// Answers the question about a file that exists already; an empty name cancels.
void answerRename(const QString &name)
{
    // The dialog blocks its caller, so the answer has to be queued beforehand; the timer fires in
    // the dialog's own event loop.
    QTimer::singleShot(0, qApp, [name] {
        QWidget *dialog = QApplication::activeModalWidget();
        ASSERT_TRUE(dialog && dialog->objectName() == "frmVexo_Export_Rename");
        dialog->findChild<QLineEdit *>("edtFilename")->setText(name);
        dialog->findChild<QPushButton *>(name.isEmpty() ? "btnCancel" : "btnOK")->click();
        // A dialog left open would keep ProcessExport from returning.
        if (dialog->isVisible()) // the name was refused
            dialog->findChild<QPushButton *>("btnCancel")->click();
    });
}

TEST_F(ManifestFilesTest, TheExportWindowWritesWhatItCan)
{
    ExportPath = folder.path() + "/out/";
    fill();
    for (const char *umr : {"A2", "A3", "A4"})
        insertData("M_CM", {{"UMR", umr}, {"SID", "ACME01"}, {"TOTALLOCK", umr == QString("A3")}});
    // A3 already has its total lock, and here somebody else holds it, so the window can't take
    // that manifest.
    lockElsewhere("M_CM_TOTAL_A3");
    const auto written = [] { return QDir(ExportPath).entryList(QDir::Files).join(" "); };
    {
        TfrmVexo_Export window({"A1", "A2", "A3", "A4"}, nullptr);
        // Opening the window locks the manifests: A1, A2 and A4 now, besides A3, which was locked
        // already.
        EXPECT_EQ(countRows("M_CM", {{"TOTALLOCK", true}}), 4);
        window.ProcessExport();
        // A3 fails, and A4 behind it is still written.
        EXPECT_EQ(written(), "A1-0.xml A2-0.xml A4-0.xml");
        EXPECT_EQ(window.findChild<QLabel *>("lblFail")->text(), "1");
        EXPECT_EQ(data.entries.filter("EXPORT SUCCESS").size(), 3);
        EXPECT_EQ(data.entries.filter("EXPORT FAILED").size(), 1);
    }
    EXPECT_EQ(countRows("M_CM", {{"TOTALLOCK", true}}), 1); // the one that is someone else's

    // A2-0.xml exists by now, so each export of A2 asks for another name. Returns the number of
    // successes and the closing text in one string.
    const auto exportAgain = [&](const QString &name) {
        TfrmVexo_Export window({"A2"}, nullptr);
        answerRename(name);
        window.ProcessExport();
        return window.findChild<QLabel *>("lblSuccess")->text() + " " + window.findChild<QLabel *>("lblProcess")->text();
    };
    const MessageAnswers boxes;
    EXPECT_EQ(exportAgain(""), "0 Done. Not exported: 1");
    // A name that leads out of the folder is refused. answerRename then cancels, so the result is
    // the same as for the empty name.
    EXPECT_EQ(exportAgain("../escaped.xml"), "0 Done. Not exported: 1");
    EXPECT_EQ(exportAgain("other.xml"), "1 Done. All manifests have been processed.");
    EXPECT_EQ(written(), "A1-0.xml A2-0.xml A4-0.xml other.xml");
    EXPECT_FALSE(QFile::exists(folder.path() + "/escaped.xml"));

    {
        TfrmVexo_Export window({"A2"}, nullptr); // closed without an export
        // The window's own lock on A2 and the foreign one on A3; closing must release the first.
        EXPECT_EQ(countRows("M_CM", {{"TOTALLOCK", true}}), 2);
        window.reject();
    }
    TfrmVexo_Export window({"A2"}, nullptr);
    // The right is asked for again when the export starts, not just when the window opens.
    data.rights = [](const QString &, Right) { return false; }; // withdrawn while the window was open
    window.ProcessExport();
    EXPECT_EQ(window.findChild<QLabel *>("lblFail")->text(), "1");
    // With the right restored, the empty ExportPath is the only reason left for the second
    // failure.
    data.rights = [](const QString &, Right) { return true; };
    ExportPath.clear();
    window.ProcessExport();
    EXPECT_EQ(window.findChild<QLabel *>("lblProcess")->text(), "Done. Not exported: 1");
    // A2 is free again although its window is still open; the lock that remains is the one on A3.
    EXPECT_EQ(countRows("M_CM", {{"TOTALLOCK", true}}), 1);
}

TEST_F(ManifestFilesTest, ASecondEnterStopsNoExport)
{
    ExportPath = folder.path() + "/out/";
    fill();
    insertRows("M_CM", {"UMR", "SID"}, {{"A2", "ACME01"}, {"A3", "ACME01"}});
    TfrmVexo_Export window({"A1", "A2", "A3"}, nullptr);
    window.show();
    EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
    // With the focus on this button, Return or Space would press it a second time.
    window.findChild<QPushButton *>("btnOK")->setFocus();
    // Queued before the export starts, and run when the export handles events between its files.
    // The keys go to the native window, so they take the same way as real ones.
    QTimer::singleShot(0, &window, [&] { // during the first
        for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Space})
            QTest::keyClick(window.windowHandle(), key);
    });
    window.ProcessExport();
    EXPECT_EQ(window.findChild<QLabel *>("lblSuccess")->text(), "3");
}

TEST_F(ManifestFilesTest, AFileIsLoadedIntoTheManifestAtHand)
{
    ErrPath = folder.path() + "/failed/";
    fill();
    // Matches direction, voyage and vessel to the file below, so that each case differs in what it
    // changes itself. The lock of U1 and the version must outlast every load.
    updateData(
        "M_CM", {{"IO_BOUND", "I"}, {"MFT_REF_NO", "V12"}, {"VESSEL_NAME", "Star"}, {"LOCK_USR", "U1;"}, {"VERSION", 2}}, {});
    const struct
    {
        // Replaces change by to in the file's text. boxes holds a piece of each expected message
        // in order, and answer is what each of them gets.
        const char *change, *to;
        QStringList boxes;
        int answer;
        bool loaded;
        bool withdrawn = false; // the right
    } cases[] {
        {"submissionType=\"A\"", "submissionType=\"F\"", {"Only an amendment"}, mrOk, false},
        {"acme01", "OTHER", {"another company"}, mrOk, false},
        {"V12", "V13", {"Voyage number"}, mrNo, false},
        {"Star", "Moon", {"Vessel name"}, mrNo, false},
        {"Star", "Moon", {"Vessel name", "has been replaced"}, mrYes, true},
        {"vesselName=\"Moon\"", "vesselName=\"Moon\" vesselType=\"XX\"", {"vesselType"}, mrYes, false},
        {"</Manifest>", "", {"no manifest file"}, mrOk, false},
        {"NEW", "OTHER", {"Vessel name", "no right"}, mrYes, false, true},
    };
    // The cases build on each other. The fifth loads the vessel Moon, so the sixth, with Moon in
    // its file, gets no question about the name and fails at vesselType. The last has Star again,
    // is asked about the vessel, and then finds the right withdrawn.
    for (const auto &one : cases) {
        QString xml =
            "<?xml version=\"1.0\" encoding=\"UTF-8\"?><Manifest><Header manifestRefNo=\"V12\" ioBound=\"I\" transportMode=\"1\" "
            "statement=\"2\" submissionType=\"A\" carrier=\"acme01\"><TransportDtls vesselName=\"Star\" "
            "actualArrivalDate=\"20100305\"/></Header><Master masterRefNo=\"NEW\"/></Manifest>";
        // The text that this case replaces exists only after the vessel has been renamed.
        if (QString(one.change).contains("Moon"))
            xml.replace("Star", "Moon");
        xml.replace(one.change, one.to);
        QFile file(folder.filePath("m.xml"));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(xml.toUtf8()) > 0);
        file.close();
        if (one.loaded)
            updateData("M_CM", {{"VESSEL_NAME", "Star"}}, {});
        data.rights = [&](const QString &, Right) { return !one.withdrawn; };
        const MessageAnswers answers {one.answer};
        EXPECT_EQ(loadFromFile("A1", nullptr, file.fileName()), one.loaded) << one.to;
        // The number counts as well: a refusal must not be followed by further questions.
        EXPECT_EQ(answers.messages().size(), one.boxes.size()) << qPrintable(answers.messages().join("\n"));
        for (int i = 0; i < one.boxes.size(); ++i)
            EXPECT_TRUE(answers.messages().value(i).contains(one.boxes[i])) << qPrintable(answers.messages().value(i));
        const Row manifest = selectRow("M_CM", {});
        // Checked after each case, since a refused load must leave the manifest as free as a
        // successful one.
        EXPECT_FALSE(manifest.toBool("TOTALLOCK") || manifest.toBool("DELETED") || manifest.toBool("VALIDATING"));
        EXPECT_EQ(manifest.text("LOCK_USR"), "U1;");
        EXPECT_EQ(manifest.toInt("VERSION"), 2);
    }
    // NEW came with the one load that succeeded; OTHER from the last case must not have replaced
    // it.
    EXPECT_EQ(selectRow("M_MASTER", {}).text("MASTER_REF"), "NEW");
}

}
