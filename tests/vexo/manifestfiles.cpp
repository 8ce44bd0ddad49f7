#include "tests/support/database.h"
#include "vexo/transfer/manifestwriter.h"
#include "vexo_comm/vexo_common.h"
#include "vximp/VXImp_Init.h"

#include <QDir>

namespace {

class ManifestFilesTest : public DatabaseTest
{
protected:
    TVexo_common common;
    ManifestFilesTest() { aVexo_common = &common; }
    ~ManifestFilesTest() override { aVexo_common = nullptr; }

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
            {{"UMR", "A1"}, {"MASTER_ID", 1}, {"CON_ID", 1}, {"CARGO_ID", 1}, {"AMEND", false}, {"CONTAINERIZED", true},
                {"GOOD_DESC", "TOYS"}, {"CAR_PKG", 12}});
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
    expected.replace("\n", "\r\n");
    const QDateTime written(QDate(2010, 3, 5), QTime(14, 3, 9));
    EXPECT_EQ(manifestXml({"A1", {}, written}), expected);

    const Parts all {
        Part::References, Part::Documents, Part::Permits, Part::Stores, Part::HouseBills, Part::Remarks, Part::Terminals};
    expected.replace("<GlobalRemarks content=\"a&lt;b\" />\r\n", "");
    expected.remove(expected.indexOf("<Stores>"), expected.indexOf("<BillLads>") - expected.indexOf("<Stores>"));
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
    insertData("CMPY_C", {{"SID", "ACME01"}, {"BRNO", "12345678-001"}, {"BRANCHNO", "1"}});
    insertData("USR", {{"UID", "U1"}});
    insertData("DC_TYPE", {{"LANG_ID", "xx"}, {"CLASS", "H"}, {"CODE", "H1"}});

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
            const bool flag = *attribute.column
                && Catalogue::instance().table(manifestElement(id).table).column(attribute.column).type == Type::Boolean;
            const int length = attribute.length.least ? attribute.length.least
                : attribute.length.most               ? qMin(attribute.length.most, 4)
                                                      : 4;
            QByteArray value = flag ? QByteArray(1, flagLetters(attribute)[name == "amended" || name == "emptyCntr"])
                : attribute.form.kind == Form::Digits  ? "42"
                : attribute.form.kind == Form::Decimal ? "12.5"
                : attribute.form.kind == Form::OneOf
                ? QByteArray(1, attribute.form.letters[0])
                : ("A&\"<'" + name.right(1)).left(length).leftJustified(attribute.length.least, 'x');
            if (attribute.form.kind == Form::Date)
                value = name == "actualArrivalDate" ? "20260305" : "";
            if (attribute.form.kind == Form::Telephone)
                value = "+852 12";
            if (name == "typeCode")
                value = "H1";
            if (name == "statement")
                value = "2";
            if (value.isEmpty())
                continue;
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
    const QByteArray item =
        around(Element::Cargo, leaf(Element::Eqt) + leaf(Element::DC) + leaf(Element::SD) + leaf(Element::SD));
    const QByteArray xml = "<?xml version=\"1.0\" encoding=\"UTF-8\"?><Manifest>"
        + around(Element::Header,
            leaf(Element::TransportDtls) + leaf(Element::GlobalRemarks) + leaf(Element::EmptyWagon)
                + "<declarationCode>004</declarationCode>")
              .replace("carrier=\"A&amp;&quot;&lt;\"", "carrier=\"ACME01\"")
        + around(Element::Rpse, leaf(Element::RpseDtls)) + leaf(Element::Fwdr) + leaf(Element::Cntr) + leaf(Element::Trml)
        + "<StoreProvision>" + leaf(Element::DcType) + "</StoreProvision><UnderStorePermit>" + leaf(Element::DcType)
        + "</UnderStorePermit>" + around(Element::Master, around(Element::Consign, item + item)) + "</Manifest>";

    const QString first = importText(xml), second = importText(manifestXml({first}));
    for (const Table *table : Catalogue::instance().family("manifest")) {
        const Rows before = selectRows(table->name, {{"UMR", first}}), after = selectRows(table->name, {{"UMR", second}});
        ASSERT_EQ(before.size(), after.size()) << qPrintable(table->name);
        for (int row = 0; row < before.size(); ++row)
            for (int column = 1; column < table->columns.size(); ++column)
                EXPECT_EQ(before[row].text(column), after[row].text(column))
                    << qPrintable(table->name + "." + table->columns[column].name);
        EXPECT_TRUE(before.size() > 0 || table->name == "M_STORES" || table->name == "M_LOGST") << qPrintable(table->name);
    }
    // Nothing that an attribute holds was lost on the way.
    for (const ManifestElement &element : manifestElements())
        for (const ManifestAttribute &attribute : element.attributes)
            if (*attribute.column) {
                EXPECT_FALSE(selectRow(element.table, {{"UMR", first}}).isNull(attribute.column)) << attribute.name;
            }
}

}
