// Stored messages become interchanges. The expected ones are those that the encoder's tests have, written by hand.

#include "tests/support/database.h"
#include "tests/support/edifact.h"
#include "vexo/signing/build.h"

#include <QDir>
#include <QDirIterator>
#include <QRegularExpression>

namespace {

// 85 characters; fields hold as much of it as they can.
const QString phrase = "Cargo is stowed below deck; hatch 3 is to be opened first. Please call before 18:00. ";

// Builds interchanges from rows in a test database and compares the bytes. A test stores its rows,
// calls build() with the key of the message and sets the result against example() or a text
// written in place. The message row must carry SID=DEMO001, since build() expects that as the
// sender.
class BuildTest : public DatabaseTest
{
protected:
    BuildTest()
    {
        oVRA_SQAID = "SQ1";
        // The builder needs an entry under SYNTAX/ for the character set; the failure test shows
        // what happens to EMQR01 without one. UNOA has no small letters, so "Machine" is expected
        // as MACHINE. The Chinese name in EMCI01 needs UNOY, which is UTF-8.
        for (const char *type : {"EMCM01", "EMMA01", "EMQR01", "EMDR01"})
            data.parameters[QString("SYNTAX/") + type] = "UNOA:4";
        data.parameters["SYNTAX/EMCI01"] = "UNOY:4";
    }

    // A row from "COLUMN=value|COLUMN=value"; "#350" stands for so much of the phrase.
    QVariant store(const QString &table, const QString &values)
    {
        Fields fields;
        for (const QString &value : values.split('|')) {
            // The first = divides column from text, so a text may hold more of them, as
            // CONTACT_PERSON does further down. It cannot hold a |, for the row is split there
            // before.
            const QString column = value.section('=', 0, 0), text = value.section('=', 1);
            // "#400" is four phrases, 340 characters, and 60 of the next, ending in "first. P".
            // The 70 copies make 5950 characters, the most that can be asked for.
            const QString whole = text.startsWith('#') ? phrase.repeated(70).left(text.mid(1).toInt()) : text;
            fields << qMakePair(column, valueFromText(whole, Catalogue::instance().table(table).column(column).type));
        }
        return insertData(table, fields);
    }
    void storeAll(const QString &table, const QString &key, const QStringList &rows)
    {
        for (const QString &row : rows)
            store(table, key + "|" + row);
    }

    // The number of steps is how often the build must report progress: 15 for the message, and one
    // more for each bill and consignment it goes through. The large manifest, with 2 bills and 3
    // consignments, takes 15 + 2 + 3 = 20.
    QByteArray build(const MessageKey &message, int steps = 15)
    {
        int done = 0;
        // Reference, time and signer are fixed so that the same rows give the same bytes and can
        // be compared with a file. The time comes back in the header as 20241105:0907.
        const Interchange built = buildInterchange(message,
            {.reference = "MVE4B050000042",
                .declared = QDateTime(QDate(2024, 11, 5), QTime(9, 7)),
                .signer = {"D50001", "A1234567", "CHAN TAI MAN", "DEMO CA", "0001"},
                .progress = [&] { ++done; }});
        EXPECT_EQ(done, steps);
        EXPECT_EQ(built.sender, "DEMO001");
        EXPECT_EQ(findings(built.text), "");
        return built.text;
    }
    static QByteArray example(const QString &name)
    {
        return contentOf(QString(SOURCE_DIR) + "/tests/commkit/edifact/" + name + ".edi");
    }

    void storeManifest();
};

// Stores two bills, three consignments and four cargo items. The first consignment is nearly full
// and the others are sparse, so one build meets both. Rows hang together by UMR, MASTER_ID, CON_ID
// and CARGO_ID; a key changed in one table must be changed in those below it.
void BuildTest::storeManifest()
{
    // %1 is the prefix of a party: at("CNEE_") puts it before ADDR1 and in place of each %1,
    // giving CNEE_ADDR1=Flat 1, 2/F, then CNEE_ADDR2=3 Long Street and so on.
    const QString umr = "UMR=4M0ABC1210001K",
                  address = "ADDR1=Flat 1, 2/F|%1ADDR2=3 Long Street|%1ADDR3=Old Town|%1ADDR4=Demo City|%1COUNTRY=HK";
    const auto at = [&](const QString &party) { return party + QString(address).replace("%1", party); };
    store("M_CM",
        umr
            + "|SID=DEMO001|SEQUENCE=3|APP_TYPE=785|STATEMENT=2|VERSION=2|MSG_FUNC=4|CR_ID=12345678-000|"
              "CR_IDTYPE=BR|CR_NAME=O'Neil Lines Ltd|CR_BRNO=12345678-000|CR_CONTACT1=May Ho|CR_CONTACT2=Ann Lee|"
              "CR_ADDR1=1 Pier Road|CR_ADDR2=Dock 2|CR_ADDR3=Kowloon|CR_ADDR4=Demo City|CR_TEL=25550001|"
              "CR_FAX=25550002|REMARKS=#400|EMPTY_WAGON=#400|COMM_AGREE=AGREE1|DECLARE_CODE=002|MFT_REF_NO=V123|"
              "TXPRT_MODE=1|IO_BOUND=O|ACTEST=E|VESSEL_TYPE=CON|VESSEL_ID=9123456|VESSEL_NAME=Sea Star|"
              "CALL_SIGN=VRAB7|LST_PORT=SGSIN|NXT_PORT=XXXXX|NXT_PORT_DESC=River mouth|NXT_COUNTRY=CN|"
              "SHIP_DATE=2024/11/04|STORE_HELD_DECLARE=True|STORE_LOAD_DECLARE=True");
    storeAll("M_REF", umr, {"REF_NO=GQ78|RESPONSE_IND=Q", "REF_NO=GQ77|RESPONSE_IND=Q"});
    storeAll("M_QRYDTL", umr,
        {"QUERY_REF_NO=GQ77|QUERY_ITEMNO=1|RESPONSE=The weight is 5+5 t.", "QUERY_REF_NO=GQ77|QUERY_ITEMNO=2|RESPONSE=#800",
            "QUERY_REF_NO=GQ77|QUERY_ITEMNO=3", "QUERY_REF_NO=GQ78|QUERY_ITEMNO=1|RESPONSE=See bill MBL-2.",
            "QUERY_REF_NO=GQ00|QUERY_ITEMNO=1|RESPONSE=answers no reference of this manifest"});
    // These fill the references FWDR1 to FWDR5 of the first consignment, so both loops must run
    // over the same numbers.
    for (int n = 1; n <= 5; ++n)
        store("M_FWDR",
            umr
                + QString("|FWDR_ID=FWD%1|FWDR_NAME=Fast Forwarding %1|FWDR_BRNO=11112222-000|FWDR_ADDR1=5 Hill Road|"
                          "FWDR_ADDR2=Floor 2|FWDR_ADDR3=Block C|FWDR_ADDR4=Demo City|FWDR_TEL=25550007")
                      .arg(n));
    storeAll("M_TRMNL", umr,
        {"TERMINAL_NAME=Terminal 1|TERMINAL_ADDR1=Quay 1|TERMINAL_ADDR2=Gate 2|TERMINAL_ADDR3=Port|"
         "TERMINAL_ADDR4=Demo City|TERMINAL_EDI_ADDR=TERM1|TERMINAL_TEL=25550008|TERMINAL_PAGER=71160001",
            "TERMINAL_NAME=Terminal 2"});
    storeAll("M_CNTNR", umr,
        {"CNTNR_NO=ABCU1234567|CNTNR_TYPE=2|EMPTY=False|REFRIGERATOR=True|VOL_TEU=2|SEAL_NO=SEAL-0000012345",
            "CNTNR_NO=ABCU7654321|CNTNR_TYPE=4|CNTNR_DESC=Flat rack|EMPTY=True"});
    storeAll("M_MASTER", umr,
        {"MASTER_ID=1|MASTER_REF=MBL-1  |CONSOLIDATION=True|REMARKS=#400|PART_SHIPMENT=False|AMEND=True|TRAFFIC=BARGE",
            "MASTER_ID=2|MASTER_REF=MBL-2"});

    // The totals agree with the cargo items below: 100 + 10 packages make 110, and 12000 + 500
    // make a weight of 12500.
    QString first = "MASTER_ID=1|CON_ID=1|GOODS_VALUE=1500.5|CURRENCY=HKD|LOAD_PORT=XXXXX|LOAD_DESC=Side berth: north|"
                    "LOAD_COUNTRY=CN|REP_PORT=SGSIN|DEST_PORT=HKHKG|DSCRG_PORT=HKHKG|HDL_LOC=XXXX|HDL_LOC_DESC=Buoy 7|"
                    "CY_CFS=CFS|REMARKS=#400|PREMISE=#169|HDL_REQ=O|HDL_REQDESC=#150|FREIGHT_CHARGE=P|TXSHIPMENT=True|"
                    "CON_WGT=12500|CON_WGTUNIT=KGM|CON_PKG=110|CON_QTY=24|CON_QTYUNIT=reels of cable|GODOWN=GODOWN 4|"
                    "CNEE_NAME=Wing & Co|CNEE_BRNO=87654321-000|CNEE_TEL=25550003|CNOR_NAME=Lee+Sons|NP1_NAME=Notify One|"
                    "NP1_CONTACT=Joe Fong|NP1_TEL=25550004|NP2_NAME=Notify Two|NP2_TEL=25550005|NP3_NAME=Notify Three|"
                    "NP3_CONTACT=Amy Poon|NP3_TEL=25550006";
    for (const char *party : {"CNEE_", "CNOR_", "NP1_", "NP2_", "NP3_"})
        first += "|" + at(party);
    for (int n = 1; n <= 5; ++n)
        first += QString("|FWDR%1=FWD%1|HSE_REF%1=HBL-%1 ").arg(n);
    const QString small = "|LOAD_PORT=SGSIN|CNEE_NAME=To order|CON_PKG=1";
    storeAll("M_CNSGNT", umr, {first, "MASTER_ID=1|CON_ID=2" + small, "MASTER_ID=2|CON_ID=1" + small});

    const QString item = "MASTER_ID=1|CON_ID=1|CARGO_ID=1", machine = "|CARGO_ID=1|CAR_PKG=1|CAR_PKGTYPE=PK|GOOD_DESC=Machine";
    storeAll("M_CARGO", umr,
        {item
                + "|CAR_PKG=100|CAR_PKGTYPE=CT|CAR_PKGDESC=Carton|CAR_QTY=24|CAR_QTYUNIT=reels|CONTAINERIZED=True|"
                  "GOOD_DESC=#400|AMEND=True|CAR_VOL=30|CAR_VOLUNIT=MTQ|CAR_WGT=12000|CAR_WGTUNIT=KGM|CAR_VOLTEU=2|"
                  "MARKS_NOS=#300|ARTICLE=False|DC_TYPE=H",
            "MASTER_ID=1|CON_ID=1|CARGO_ID=3|CAR_PKG=10|CAR_PKGTYPE=PK|GOOD_DESC=Spare parts?|CAR_WGT=500|CAR_WGTUNIT=KGM",
            "MASTER_ID=1|CON_ID=2" + machine, "MASTER_ID=2|CON_ID=1" + machine});
    storeAll("M_EQPT", umr + "|" + item, {"EQPT_ID=1|CONTAINER_NO=ABCU1234567", "EQPT_ID=2|CONTAINER_NO=ABCU7654321"});
    storeAll("M_DC", umr + "|" + item, {"DC_ID=1|PERMIT_NO=P-100", "DC_ID=2|PERMIT_NO=P-101"});
    store("M_SD", umr + "|" + item + "|SD_ID=1|DOC_REF=LIC-7");
    // STRDTL_ID starts again at 1 in CLASS T, so it takes both columns to tell these rows apart.
    storeAll("M_STRDTL", umr,
        {"CLASS=L|STRDTL_ID=1|TYPE_CODE=L1|QTY=0|QTY_UNIT=LTR|GOOD_STATUS=S",
            "CLASS=L|STRDTL_ID=2|TYPE_CODE=L1|QTY=24|QTY_UNIT=LTR|GOOD_STATUS=E|PERMIT=SP-9|GOOD_DESC=Whisky",
            "CLASS=L|STRDTL_ID=3|QTY=5|GOOD_STATUS=E",
            "CLASS=T|STRDTL_ID=1|TYPE_CODE=T1|QTY=200|QTY_UNIT=STK|GOOD_STATUS=S|GOOD_DESC=Cigarettes"});
}

// The encoder's example lacks some segments that stored rows bring along, so they are added by
// replacement. If the example changes and a searched text is gone, that replacement does nothing
// and the comparison fails.
TEST_F(BuildTest, EveryFieldOfAManifestTravels)
{
    storeManifest();
    // Bills, consignments and cargo items that are stored always say whether they were amended.
    const QByteArray unchanged = "FTX+CHG++N'";
    QByteArray expected = example("manifest-large");
    expected.replace("CNI+2+MBL-2'", "CNI+2+MBL-2'RFF+ZZZ:0'GID+0'" + unchanged);
    // This reaches both small consignments, since replace() changes each place it finds. The
    // closing apostrophe keeps it from matching a longer number, such as the 110 packages of the
    // first consignment.
    expected.replace("QTY+189:1'", "QTY+189:1'GID+0'" + unchanged);
    expected.replace("FTX+AAA+++MACHINE'", "FTX+AAA+++MACHINE'" + unchanged);
    // UNT counts segments. The second bill gains 3, the two small consignments 2 each and their
    // machines 1 each: 3 + 4 + 2 = 9, and 164 + 9 = 173.
    expected.replace("UNT+164", "UNT+173");
    // PREMISE is "#169", which is two phrases without the last blank, so it ends in one full stop.
    expected.replace("BEFORE 18?:00..'", "BEFORE 18?:00.'");
    EXPECT_EQ(build({"EMCM01", {"4M0ABC1210001K"}}, 15 + 2 + 3), expected);
}

// Bill 2 is marked D, so its consignment for Nobody stays out of the message. It still counts as a
// step, which is why both builds take 15 + 2 + 2.
TEST_F(BuildTest, EmptyContainersLeaveOutWhatBelongsToDeletedBills)
{
    const QVariant id = store("DELTA_CM",
        "MSG_ID=EMMT01|SID=DEMO001|UMR=4M0ABC1210001K|SEQUENCE=4|APP_TYPE=785|STATEMENT=1|VERSION=3|"
        "MSG_FUNC=4|CR_BR=12345678-000|COMM_AGREE=AGREE1|MFT_REF_NO=V123|TXPRT_MODE=1|IO_BOUND=I|ACTEST=A|"
        "VESSEL_NAME=Sea Star|CALL_SIGN=VRAB7|SHIP_DATE=2024/11/04");
    const QString key = "ID=" + id.toString(), item = "|MASTER_ID=1|CON_ID=1|CARGO_ID=1";
    store("DELTA_REF", key + "|REF_NO=GQ77|RESPONSE_IND=Q");
    store("DELTA_QRYDTL", key + "|QUERY_REF_NO=GQ77|QUERY_ITEMNO=1|RESPONSE=Empty containers\nadded.\n");
    store("DELTA_FWDR",
        key
            + "|FWDR_ID=FWD1|FWDR_NAME=Fast Forwarding 1|FWDR_BRNO=11112222-000|FWDR_ADDR1=5 Hill Road|"
              "FWDR_ADDR2=Floor 2|FWDR_ADDR3=Block C|FWDR_ADDR4=Demo City|FWDR_TEL=25550007");
    store(
        "DELTA_CNTNR", key + "|CNTNR_NO=ABCU1234567|CNTNR_TYPE=2|EMPTY=True|REFRIGERATOR=True|VOL_TEU=2|SEAL_NO=SEAL-0000012345");
    storeAll("DELTA_MASTER", key,
        {"MASTER_ID=1|MASTER_REF=MT-1|CONSOLIDATION=False|AMEND_IND=A|TRAFFIC=BARGE", "MASTER_ID=2|MASTER_REF=MT-2|AMEND_IND=D"});
    storeAll("DELTA_CNSGNT", key,
        {"MASTER_ID=1|CON_ID=1|LOAD_PORT=SGSIN|DSCRG_PORT=HKHKG|REMARKS=Repositioning|FREIGHT_CHARGE=P|"
         "CNEE_NAME=Demo Lines|CNEE_TEL=25550001|FWDR1=FWD1|HSE_REF1=H-1|CON_PKG=1|CON_QTY=1|"
         "CON_QTYUNIT=empty container",
            "MASTER_ID=2|CON_ID=1|CNEE_NAME=Nobody"});
    store("DELTA_CARGO", key + item + "|CAR_PKG=1|CAR_PKGTYPE=CN|CONTAINERIZED=True|GOOD_DESC=Empty container|CAR_VOLTEU=2");
    store("DELTA_EQPT", key + item + "|EQPT_ID=1|CONTAINER_NO=ABCU1234567");
    EXPECT_EQ(build({"EMMT01", {id}}, 15 + 2 + 2), example("empty-containers"));

    // Without a WHERE this marks both bills, and the small d must count like D. No bill that
    // remains uses the container, the forwarder or the consignment, so EQD, NAD+AG and RFF+ZZZ:1
    // must all be gone.
    db.run("UPDATE DELTA_MASTER SET AMEND_IND = 'd'");
    const QByteArray deleted = build({"EMMT01", {id}}, 15 + 2 + 2);
    EXPECT_FALSE(deleted.contains("EQD+") || deleted.contains("NAD+AG") || deleted.contains("RFF+ZZZ:1"));
}

// The consignment under bill 1 is there to be ignored. It adds no step either: 15 and one for each
// of the 2 bills, unlike EMMT01, where consignments of deleted bills are counted.
TEST_F(BuildTest, DeletionsNameTheirBillsOnly)
{
    const QVariant id = store("DELTA_CM",
        "MSG_ID=EMDL01|SID=DEMO001|UMR=4M0ABC1210001K|SEQUENCE=4|APP_TYPE=785|STATEMENT=1|VERSION=3|"
        "MSG_FUNC=4|CR_BR=12345678-000|COMM_AGREE=AGREE1|MFT_REF_NO=V123|TXPRT_MODE=1|IO_BOUND=I|ACTEST=A|"
        "VESSEL_ID=9123456|CALL_SIGN=VRAB7|SHIP_DATE=2024/11/04");
    const QString key = "ID=" + id.toString();
    storeAll("DELTA_MASTER", key,
        {"MASTER_ID=1|MASTER_REF=MBL-1|AMEND_IND=D|REMARKS=Cancelled by shipper", "MASTER_ID=2|MASTER_REF=MBL-2|AMEND_IND=D"});
    store("DELTA_CNSGNT", key + "|MASTER_ID=1|CON_ID=1|CNEE_NAME=Nobody");
    EXPECT_EQ(build({"EMDL01", {id}}, 15 + 2), example("deletion-of-bills"));
}

TEST_F(BuildTest, AnswersAreMessagesOfOnePart)
{
    store("M_QR",
        "REF_NO=GQ77|SID=DEMO001|UMR=4M0ABC1210001K|SEQUENCE=1|APP_TYPE=22|RESPONSE_IND=Q|COMM_AGREE=AGREE1|"
        "CONTACT_PERSON=May Ho|CONTACT_TEL=25550001|DECLARE_CODE=001");
    storeAll("M_QRDTL", "REF_NO=GQ77|SID=DEMO001",
        {"QUERY_ITEMNO=1|QRY_RESPONSE=The consignee is Wing & Co.", "QUERY_ITEMNO=2|QRY_RESPONSE=Sent before|SUBMITTED=True",
            "QUERY_ITEMNO=3|QRY_RESPONSE=#800", "QUERY_ITEMNO=4"});
    EXPECT_EQ(build({"EMQR01", {"GQ77", "DEMO001"}}), example("query-response"));

    // The blank line in DN_SERIALS, between 0002 and 0003, puts an empty entry among the serials.
    store("M_ACK_DR",
        "REF_NO=DN-5|SID=DEMO001|APP_TYPE=HAH|CR_IDTYPE=BR|CR_ID=12345678-000|RV_SERIAL=RV9|"
        "CR_BRNO=12345678-000|ACK_DATE=2024/11/05|ACK_TIME=2024/11/05 09:07|CR_NAME=Demo Lines|"
        "CR_CONTACT=May Ho|CR_TEL=25550001|REMARKS=#400|DECLARE_CODE=001|DN_SERIALS=0001\r\n0002\r\n\r\n0003");
    EXPECT_EQ(build({"EMDR01", {"DN-5", "DEMO001"}}), example("acknowledgement"));
}

// The key is SID and then SEQUENCE, 2 as in the M_CI row. The agents carry no sequence and are
// tied to the company by SID alone.
TEST_F(BuildTest, CarrierInformationNamesItsAgents)
{
    store("M_CI",
        "SID=DEMO001|SEQUENCE=2|APP_TYPE=10|MSG_FUNC=9|COMM_AGREE=AGREE1|SRVC_BRCODE=Bureau|SB_CODE=BUR|"
        "CR_IDTYPE=BR|CR_ID=12345678-000|CR_BRNO=12345678-000|CR_NAME=O'Neil Lines Ltd|"
        "CR_CNAME=\u793A\u7BC4\u822A\u904B|CR_ADDR1=1 Pier Road|CR_ADDR2=Kowloon|"
        "CR_EMAIL=desk@carrier.example|CR_CONTACT1=May Ho|CR_TITLE1=Manager|CR_TEL1=25550001|"
        "CR_FAX1=25550002|CR_CONTACT2=Ann Lee|CR_TEL2=25550003|CR_FAX2=25550004|OCEAN_MODE=True|"
        "AIR_MODE=True|RIVER_MODE=True|MD_CR_CODE=M01|AA_CR_CODE=A01|CR_REMARKS=#150|DECLARE_CODE=001");
    storeAll("M_AGENT", "SID=DEMO001",
        {"AGENT_ITEM=1|AGENT_NAME=Agent B|AGENT_CONTACT_NAME=Amy Poon|AGENT_ADDR1=9 Rail Street|"
         "AGENT_TEL=25550010|TXPRT_MODE=2|IO_BOUND=O|PERMANENT_AGENT=True|START_DATE=2024/11/01|"
         "VESSEL_ID=9123456",
            "AGENT_ITEM=2|AGENT_NAME=Agent A|AGENT_CONTACT_NAME=Joe Fong|AGENT_ADDR1=7 Quay Street|"
            "AGENT_ADDR2=Demo City|AGENT_TEL=25550009|MFT_REF_NO=V123|TXPRT_MODE=1|IO_BOUND=I|"
            "PERMANENT_AGENT=False|VESSEL_ID=9123456|VESSEL_NAME=Sea Star|CALL_SIGN=VRAB7|AGENT_IDTYPE=BR|"
            "AGENT_ID=33334444-000|START_DATE=2024/11/01|END_DATE=2024/12/31|REMARKS=Only for voyage V123"});
    EXPECT_EQ(build({"EMCI01", {"DEMO001", 2}}), example("carrier-information"));
}

// A text that looks like structure must come out as text. The build first writes lines of
// KEY=value, which the failure test sees as MVE1.AP, and the line break in CONTACT_PERSON must not
// start such a line. One NAD and no GIS show that it did not.
TEST_F(BuildTest, TextsFromOutsideStayTexts)
{
    store("M_QR", "REF_NO=R1|SID=DEMO001|RESPONSE_IND=O|UMR=4M0ABC1210001K|APP_TYPE=22|CONTACT_PERSON=A\r\n1:SHIPINDICATOR=N");
    const QByteArray answer = build({"EMQR01", {"R1", "DEMO001"}});
    EXPECT_EQ(answer.count("'NAD+"), 1);
    EXPECT_FALSE(answer.contains("'GIS+")) << answer.toStdString();

    data.parameters["SYNTAX/EMDR01"] = "UNOB:4";
    store("M_ACK_DR", "REF_NO=R2|SID=DEMO001|APP_TYPE=HAH|CR_BRNO=1|CR_NAME=A'BGM+1|REMARKS=*?'USH+");
    const QByteArray receipt = build({"EMDR01", {"R2", "DEMO001"}});
    EXPECT_TRUE(receipt.contains("'NAD+CA+++A?'BGM?+1'")) << receipt.toStdString();
    EXPECT_TRUE(receipt.contains(QByteArray("'FTX+AAI+++_*___'USH_+'").replace('_', '?'))) << receipt.toStdString();
}

TEST_F(BuildTest, RowsWithNothingInThemStillTravel)
{
    store("M_CM", "UMR=BARE|SID=DEMO001");
    storeAll("M_MASTER", "UMR=BARE", {"MASTER_ID=1", "MASTER_ID=2"});
    // A text that ends a piece with a character of two units
    store("M_CNSGNT", "UMR=BARE|MASTER_ID=2|CON_ID=1|HDL_REQ=O|HDL_REQDESC=" + QString(99, 'a') + "\U00020BB7z");
    store("M_CARGO", "UMR=BARE|MASTER_ID=2|CON_ID=1|CARGO_ID=7");
    // One pass takes 15 steps, 2 bills and 1 consignment, 18 in all. The character that UNOA lacks
    // makes the builder start again with UNOY, so 36 are reported.
    const QByteArray built = build({"EMCM01", {"BARE"}}, 2 * (15 + 2 + 1)), unchanged = "FTX+CHG++N'";
    // The comparison runs from BGM to the first capital U, which leaves out the trailing segments;
    // neither the UMR nor the expected text may contain a U. The request is cut to 100 characters
    // in pieces of 70 and 30. The last character counts as one, though a QString holds it as two
    // units, and the z behind it is dropped.
    EXPECT_EQ(built.mid(built.indexOf("BGM+")).split('U').first(),
        "BGM++BARE:1'DTM+137:20241105:102'NAD+CA'TDT+20'CNI+1'RFF+ZZZ:0'GID+0'" + unchanged + "CNI+2'RFF+ZZZ:0'GID+0'" + unchanged
            + "RFF+ZZZ:1'TDT+20+++++N'GID+0'FTX+HAN+++O:" + QByteArray(70, 'a') + ":" + QByteArray(29, 'a') + "\U00020BB7'"
            + unchanged + "GID+7+::67:6++:N'" + unchanged);
    EXPECT_TRUE(built.startsWith("UNB+UNOY:4+DEMO001+GOVERNMENT+20241105:0907+MVE4B050000042+")); // UNOA lacks that character
}

TEST_F(BuildTest, FailuresSayWhatCouldNotBeBuilt)
{
    store("M_CM", "UMR=EMPTY|SID=DEMO001|TXPRT_MODE=1");
    store("M_QR", "REF_NO=R1|SID=DEMO001");
    // Returns the text of the failure, or "built" if there was none, so that an unexpected success
    // fails the comparison. The empty options also show that a build can do without progress,
    // reference and folder.
    const auto failure = [&](const MessageKey &message) {
        try {
            buildInterchange(message, {});
            return QString("built");
        } catch (const BuildError &error) {
            EXPECT_NE(error.code, 0);
            EXPECT_EQ(error.log(), error.text()); // both languages are English here
            return error.text();
        }
    };
    EXPECT_EQ(failure({"EMCM01", {"EMPTY"}}), "The message has no bill of lading");
    EXPECT_EQ(failure({"EMCM01", {"NONE"}}), "The message could not be read");
    EXPECT_EQ(failure({"EMDR01", {"NONE"}}), "Error 1. The message could not be read");
    // What had been written when it failed stays for whoever looks for the fault.
    try {
        // The files take their names from the reference. The exception is expected and dropped,
        // for what counts is that both files are there after it.
        buildInterchange({"EMCM01", {"EMPTY"}}, {.reference = "MVE1", .debugFolder = folder.path()});
    } catch (const BuildError &) { }
    EXPECT_TRUE(contentOf(folder.filePath("MVE1.AP")).startsWith("[EMCM01_1]\r\nCHARSET=UNOA\r\n"));
    EXPECT_TRUE(contentOf(folder.filePath("MVE1.EDI")).startsWith("UNB+UNOA:4+DEMO001"));
    // R1 is stored, so it is the parameter that stops this build and not a missing row.
    data.parameters.remove("SYNTAX/EMQR01");
    EXPECT_TRUE(failure({"EMQR01", {"R1", "DEMO001"}}).contains("SYNTAX"));
    // Now the query itself fails, and a reason follows the full stop; a row that is not found,
    // like NONE above, gives the sentence alone. This stands last because no manifest can be read
    // after it.
    db.run("ALTER TABLE M_MASTER RENAME TO elsewhere");
    EXPECT_TRUE(failure({"EMCM01", {"EMPTY"}}).startsWith("The message could not be read. "));
}

// Looks through the sources for literals that begin with ERR_ and wants a line for each in the
// English texts. A key put together at run time is not found this way, nor one in a subfolder,
// since the iterator does not descend.
TEST_F(BuildTest, EveryStepHasItsText)
{
    // The line break in front lets the search, which starts with a break, find a key on the first
    // line too. Searching without the break would also accept the tail of a longer name.
    const QByteArray texts = "\n" + contentOf(QString(SOURCE_DIR) + "/data/lang/en/vexo_SignMsg.lng");
    static const QRegularExpression key("\"(ERR_[A-Z0-9_]+)\"");
    int keys = 0;
    for (QDirIterator it(QString(SOURCE_DIR) + "/vexo/signing", {"*.cpp", "*.h"}); it.hasNext();)
        for (auto match = key.globalMatch(QString::fromUtf8(contentOf(it.next()))); match.hasNext(); ++keys) {
            const QByteArray name = match.next().captured(1).toUtf8();
            EXPECT_TRUE(texts.contains("\n" + name + "=")) << name.constData();
        }
    // Without this the test would pass if the folder were moved and nothing was read.
    EXPECT_GT(keys, 0);
}

}
