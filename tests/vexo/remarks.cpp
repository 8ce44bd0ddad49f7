/*
 * Checks the remarks that remarksOn gives about a message, read back from rows that the tests put
 * into a test database. A test fills the tables of a message type, calls the fixture's remarks()
 * and compares the joined text, then often changes rows and asks again. The steps within a test
 * build on each other, since rows stay until the test deletes them. Loops over cases therefore
 * clear or overwrite their rows first.
 */
#include "platform/data/archive.h"
#include "platform/data/messagerows.h"
#include "tests/support/database.h"
#include "vexo/signing/remarks.h"
#include "vexo_comm/questions.h"
#include "vexo_comm/vexo_common.h"

namespace {

// Values for the STATUS column. As the deletion tests below show, a deletion counts once it is
// signed, sent or acknowledged, but not while it is merely validated or after it was refused. The
// last two values differ in the bit 0x40 alone, so they are easily mixed up.
constexpr int validated = 3, isSigned = 7, isSent = 15, acknowledged = 0xC1, refused = 0x81;

class RemarksTest : public DatabaseTest
{
protected:
    // The global pointer is set in the constructor's body, when the member it points to is already
    // built.
    RemarksTest() { aVexo_common = &common; }
    // The body of a destructor runs before the members go, so the global pointer is cleared while
    // its target still exists.
    ~RemarksTest() override { aVexo_common = nullptr; }

    // Asks about a single header row, the one that selectRow finds for the type, and joins its
    // remarks with '|'. No remark gives an empty string, and two give "first|second". Where a
    // table holds several headers of a type, the expected text depends on which one is found.
    static QString remarks(const QString &type = "EMCM01")
    {
        return remarksOn(type, {selectRow(messageType(type).table, messageType(type).rows())}).first().join('|');
    }
    // Customs are told to delete these bills.
    static void deleteBills(const QStringList &bills, int status, const QDate &day)
    {
        // The new row's id ties the bills below to this deletion. Company S and manifest A1 are
        // those that the manifests in the tests use.
        const QVariant id = insertData("DELTA_CM",
            {{"MSG_ID", "EMDL01"}, {"UMR", "A1"}, {"SID", "S"}, {"STATUS", status}, {"DECLARE_DATE", clockTime(day)}});
        // The bills are numbered by their place in the list: {"bl4", "GONE"} get 1 and 2. A bill
        // listed twice would get the same number twice, because indexOf finds the first place.
        for (const QString &bill : bills)
            insertData(
                "DELTA_MASTER", {{"ID", id}, {"MASTER_ID", bills.indexOf(bill) + 1}, {"MASTER_REF", bill}, {"AMEND_IND", "D"}});
    }
    TVexo_common common;
};

}

TEST_F(RemarksTest, StoresThatAreNotSent)
{
    // These are pieces of the remarks, looked for with contains(), so the rest of the wording may
    // change without breaking the test.
    const QString held = "stores held were entered", loaded = "stores loaded were entered",
                  untyped = "rows without a commodity type";
    // Neighbouring cases mostly differ in one value, so a failing index points to the rule that
    // broke. The first case holds 5 of BEER undeclared and gets the remark; with heldDeclared set
    // it gets none. For loaded stores without a type, the untyped remark comes when loading is
    // declared, and the loaded remark when it isn't.
    struct
    {
        const char *statement, *mode, *bound;
        bool heldDeclared, loadedDeclared;
        const char *status, *type;
        int quantity;
        const char *permit;
        QString remark;
    } cases[] {
        {"2", "1", "O", false, false, "S", "BEER", 5, "", held},
        {"2", "4", "I", false, true, "S", "BEER", 5, "", held},
        {"2", "1", "O", false, false, "S", "BEER", 0, "", ""}, // a row that each manifest has
        {"2", "1", "O", false, false, "S", "BEER", 0, "P1", held},
        {"2", "1", "O", true, false, "S", "BEER", 5, "", ""},
        {"1", "1", "O", false, false, "S", "BEER", 5, "", ""}, // customs don't ask for them yet
        {"2", "2", "O", false, false, "S", "BEER", 5, "", ""},
        {"2", "8", "O", true, false, "E", "BEER", 5, "P1", loaded},
        {"2", "1", "O", true, false, "E", "BEER", 0, "", loaded},
        {"2", "1", "I", true, false, "E", "BEER", 5, "P1", ""}, // there is no page to declare them on
        {"2", "1", "O", false, true, "E", "BEER", 5, "P1", ""},
        {"2", "1", "O", false, true, "E", "", 5, "P1", untyped},
        {"2", "1", "O", true, true, "E", "", 0, "P1", untyped},
        {"2", "1", "O", true, false, "E", "", 5, "", loaded},
    };
    for (const auto &one : cases) {
        // The distance from the start of the array is the index of the case, which a failure then
        // prints.
        SCOPED_TRACE(&one - cases);
        // remarks() looks at one manifest, so the rows of the case before have to go first.
        deleteData("M_STRDTL", {});
        deleteData("M_CM", {});
        insertData("M_CM",
            {{"UMR", "A1"}, {"STATEMENT", one.statement}, {"TXPRT_MODE", one.mode}, {"IO_BOUND", one.bound},
                {"STORE_HELD_DECLARE", one.heldDeclared}, {"STORE_LOAD_DECLARE", one.loadedDeclared}});
        insertData("M_STRDTL",
            {{"UMR", "A1"}, {"CLASS", "L"}, {"STRDTL_ID", 1}, {"GOOD_STATUS", one.status}, {"TYPE_CODE", one.type},
                {"QTY", one.quantity}, {"PERMIT", one.permit}});
        // Any text contains the empty string, so the check with contains() proves nothing for a
        // case without a remark. Comparing the emptiness of both covers those cases.
        EXPECT_EQ(remarks().isEmpty(), one.remark.isEmpty()) << remarks().toStdString();
        EXPECT_TRUE(remarks().contains(one.remark)) << remarks().toStdString();
    }
}

TEST_F(RemarksTest, BillsThatWereTakenBack)
{
    const QDate day(2026, 12, 1);
    const QString again = "Bills that a deletion has taken back are declared again: ";
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S"}, {"VERSION", 2}, {"STATUS", validated}});
    // Version 1 went out on this day. The deletions below are dated a day before or after it,
    // which decides whether they still hold.
    insertData("M_CM_HISTORY", {{"UMR", "A1"}, {"VERSION", 1}, {"DECLARE_DATE", clockTime(day)}});
    for (int bill = 1; bill <= 30; ++bill)
        for (const char *table : {"M_MASTER", "M_MASTER_HISTORY"}) {
            Fields fields {{"UMR", "A1"}, {"MASTER_ID", bill}, {"MASTER_REF", QStringLiteral("BL%1").arg(bill)}};
            // The loop variable is a plain C string, and == between two of those would compare
            // addresses. The wrapper compares the text. A row of the history needs the version it
            // belongs to, while the current table has none.
            if (table == QLatin1String("M_MASTER_HISTORY"))
                fields << qMakePair(QString("VERSION"), QVariant(1));
            insertData(table, fields);
        }
    // None of these three deletions takes a bill back: the first hasn't been signed, the second
    // was refused and the third is older than the declaration of version 1.
    deleteBills({"BL1"}, validated, day.addDays(1));
    deleteBills({"BL2"}, refused, day.addDays(1));
    deleteBills({"BL3"}, acknowledged, day.addDays(-1)); // customs got it anew since
    EXPECT_EQ(remarks(), "");
    // Bills are matched without regard to case, and the remark spells them as the manifest does,
    // BL4. GONE isn't in the manifest, so it can't be declared again and isn't named.
    deleteBills({"bl4", "GONE"}, acknowledged, day.addDays(1));
    deleteBills({"BL5"}, isSent, day.addDays(1));
    deleteBills({"BL6"}, isSigned, day.addDays(1));
    EXPECT_EQ(remarks(), again + "BL4, BL5, BL6");
    QStringList many;
    for (int bill = 7; bill <= 30; ++bill)
        many << QStringLiteral("BL%1").arg(bill);
    // With BL4 to BL6 from before and these 24, 27 bills are declared again. The remark names the
    // first ten, BL4 to BL13, and counts the other 17.
    deleteBills(many, acknowledged, day.addDays(1));
    EXPECT_EQ(remarks(), again + "BL4, BL5, BL6, BL7, BL8, BL9, BL10, BL11, BL12, BL13 and 17 more");

    // Empty containers tell customs of a bill's deletion themselves.
    const QVariant id = insertData("DELTA_CM", {{"MSG_ID", "EMMT01"}, {"UMR", "A1"}, {"SID", "S"}, {"VERSION", 2}});
    // BL4 is marked D here, so this message deletes it itself and doesn't declare it again. BL5 is
    // marked A and was deleted before, so it is named.
    insertRows("DELTA_MASTER", {"ID", "MASTER_ID", "MASTER_REF", "AMEND_IND"}, {{id, 1, "BL4", "D"}, {id, 2, "BL5", "A"}});
    EXPECT_EQ(remarks("EMMT01"), again + "BL5");
}

TEST_F(RemarksTest, BillsThatAnAmendmentLeavesOut)
{
    const QDate day(2026, 12, 1);
    const auto missing = [](const QString &bills) {
        return "Customs have bills that this version no longer names: " + bills
            + ". To take them back, send a Deletion of Bill of Lading.";
    };
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S"}, {"VERSION", 3}, {"STATUS", validated}});
    // Version 1 is declared on 2 December and version 2 on 3 December, as the version is added to
    // the day. The dates of the deletions are weighed against these.
    for (int version = 1; version <= 2; ++version)
        insertData("M_CM_HISTORY", {{"UMR", "A1"}, {"VERSION", version}, {"DECLARE_DATE", clockTime(day.addDays(version))}});
    const auto send = [](int version, int number, const char *bill) {
        insertData("M_MASTER_HISTORY", {{"UMR", "A1"}, {"VERSION", version}, {"MASTER_ID", number}, {"MASTER_REF", bill}});
    };
    for (const auto &[number, bill] : {std::pair(1, "BL1"), {2, "BL2"}, {3, "BL3"}, {4, "BL4"}, {5, "BL5"}, {6, "BL6"}})
        send(1, number, bill);
    // Version 2 already left out BL2 to BL5. Customs still have them from version 1, so the remark
    // has to look at each earlier version and not just at the last one.
    send(2, 1, "BL1");
    send(2, 6, "BL6");
    // BL1 is found although its case differs, and BL2 although its number went from 2 to 7, so
    // bills are matched by reference. The row without a reference names nothing, and BL3 of
    // manifest B1 doesn't count for A1. That leaves BL3 to BL6.
    insertRows(
        "M_MASTER", {"UMR", "MASTER_ID", "MASTER_REF"}, {{"A1", 1, "bl1"}, {"A1", 7, "BL2"}, {"A1", 8, {}}, {"B1", 3, "BL3"}});
    EXPECT_EQ(remarks(), missing("BL3, BL4, BL5, BL6"));
    deleteBills({"BL3"}, validated, day.addDays(5));
    deleteBills({"BL4"}, refused, day.addDays(5));
    // This deletion is of 2 December, but version 2 declared BL6 again on 3 December, so customs
    // have it still.
    deleteBills({"BL6"}, acknowledged, day.addDays(1)); // customs got it anew since
    EXPECT_EQ(remarks(), missing("BL3, BL4, BL5, BL6"));
    deleteBills({"bl3"}, isSigned, day.addDays(5));
    deleteBills({"BL4"}, acknowledged, day.addDays(5));
    EXPECT_EQ(remarks(), missing("BL5, BL6"));
    deleteBills({"BL5", "BL6"}, acknowledged, day.addDays(5));
    EXPECT_EQ(remarks(), "");
    const Messages deletions {"DELTA_CM", {{"UMR", "A1"}}};
    {
        // The deletions are copied to the archive in this block and then deleted from the live
        // tables. The remark must stay away afterwards, which shows that deletions in the archive
        // count as well; otherwise BL3 to BL6 would be named again.
        const Archive archive;
        copyMessages(deletions, {}, {.archive = Archive::name});
    }
    deleteMessages(deletions);
    EXPECT_EQ(remarks(), "");
}

TEST_F(RemarksTest, JourneysThatAnotherManifestDeclares)
{
    // Seven parts between bars. Empty parts have to keep their bars, because insert() below reads
    // the parts by position: the flight has neither ship name nor id, and its date is still part
    // 6.
    const QString sea = "S|1|I|V12|Aurora||2026-12-01", air = "S|4|I|V12|||2026-12-01";
    struct
    {
        // Status and version of the other manifest; the one that is asked about is validated and
        // of version 1 in each case. A validated first version isn't with customs yet, so it gives
        // no remark, while a validated second version does.
        int status, version;
        QString own, other; // company, mode, direction, number, ship by name or id, date
        // Case and time of day don't tell two journeys apart, nor does an id that one side alone
        // has when the names agree. Without names, two different ids do.
        bool same;
    } cases[] {
        {isSigned, 1, sea, sea, true},
        {isSent, 1, sea, "s|1|I|v12|AURORA||2026-12-01T08:30:00", true},
        {validated, 2, sea, "S|1|I|V12|Aurora|9074729|2026-12-01", true}, // an amendment of what customs have
        {validated, 1, sea, sea, false},
        {refused, 1, sea, sea, false},
        {isSent, 1, sea, "T|1|I|V12|Aurora||2026-12-01", false},
        {isSent, 1, sea, "S|8|I|V12|Aurora||2026-12-01", false},
        {isSent, 1, sea, "S|1|O|V12|Aurora||2026-12-01", false},
        {isSent, 1, sea, "S|1|I|V13|Aurora||2026-12-01", false},
        {isSent, 1, sea, "S|1|I|V12|Borealis||2026-12-01", false},
        {isSent, 1, sea, "S|1|I|V12|Aurora||2026-12-02", false},
        {isSent, 1, "S|1|I|V12||9074729|2026-12-01", "S|1|I|V12||9074730|2026-12-01", false},
        {isSent, 1, air, air, true},
    };
    const auto insert = [](const char *umr, const QString &journey, int status, int version) {
        const QStringList parts = journey.split('|');
        insertData("M_CM",
            {{"UMR", umr}, {"SID", parts[0]}, {"TXPRT_MODE", parts[1]}, {"IO_BOUND", parts[2]}, {"MFT_REF_NO", parts[3]},
                {"VESSEL_NAME", parts[4]}, {"VESSEL_ID", parts[5]}, {"SHIP_DATE", QDateTime::fromString(parts[6], Qt::ISODate)},
                {"STATUS", status}, {"VERSION", version}});
    };
    // The order by UMR fixes which list of remarks belongs to which manifest in the last
    // expectation: A1, B1, then C1.
    const auto headers = [] {
        QList<Row> all;
        for (const Row manifest : selectRows("M_CM", {}, "UMR"))
            all << manifest;
        return all;
    };
    const QString remark = "Another manifest declares the same voyage, train or flight: %1."
                           " What is in both is declared twice.";
    for (const auto &one : cases) {
        SCOPED_TRACE(&one - cases);
        deleteData("M_CM", {});
        insert("A1", one.own, validated, 1);
        insert("B1", one.other, one.status, one.version);
        EXPECT_EQ(remarks(), one.same ? remark.arg("B1") : "");
    }
    // Two that are signed together, and an amendment, which declares nothing anew.
    deleteData("M_CM", {});
    insert("A1", sea, validated, 1);
    insert("B1", sea, validated, 1);
    insert("C1", sea, validated, 2);
    // A1 and B1 are validated first versions, which gave no remark in the cases above. Handed over
    // together they name each other. Both name C1 too, and C1 itself, being of version 2, gets an
    // empty list.
    EXPECT_EQ(remarksOn("EMCM01", headers()), QList<QStringList>({{remark.arg("B1, C1")}, {remark.arg("A1, C1")}, {}}));
}

TEST_F(RemarksTest, PartiesWithoutAName)
{
    const QString remark = "A consignee or notify party without a name isn't sent. Bill and consignment: ";
    for (const char *type : {"EMCM01", "EMMT01"}) {
        SCOPED_TRACE(type);
        const MessageType &message = messageType(type);
        // Types that share a table are told apart by MSG_ID; a type with tables of its own has
        // APP_TYPE instead.
        const QVariant id =
            insertData(message.table, {{"UMR", "A1"}, {"SID", "S"}, {message.sharesTables() ? "MSG_ID" : "APP_TYPE", type}});
        // Bills and consignments hang on the generated id in shared tables, and on the manifest's
        // reference otherwise.
        const QVariant own = message.sharesTables() ? id : "A1";
        insertData(message.tableOf("MASTER"), {{message.key, own}, {"MASTER_ID", 1}, {"MASTER_REF", "BL1"}});
        const auto add = [&](int number, const Fields &fields) {
            insertData(message.tableOf("CNSGNT"), Fields {{message.key, own}, {"MASTER_ID", 1}, {"CON_ID", number}} + fields);
        };
        // A telephone number of one blank counts as empty, so the second notify party isn't taken
        // for one whose name was forgotten.
        add(1, {{"NP1_NAME", "Ann"}, {"NP1_TEL", "123"}, {"NP2_TEL", " "}});
        EXPECT_EQ(remarks(type), "");
        add(2, {{"NP1_NAME", "Ann"}, {"NP3_TEL", "123"}});
        // A name of one blank counts as no name, and a second address line is enough to show that
        // a consignee was meant. Consignment 1 is complete and stays out of the remark.
        add(3, {{"CNEE_NAME", " "}, {"CNEE_ADDR2", "Pier 3"}});
        EXPECT_EQ(remarks(type), remark + "BL1 [2], BL1 [3]");
    }
    insertData("M_CI", {{"SID", "S"}, {"CR_CONTACT1", "Ann"}, {"CR_TEL1", "123"}});
    EXPECT_EQ(remarks("EMCI01"), "");
    updateData("M_CI", {{"CR_TEL2", "123"}}, {});
    EXPECT_EQ(remarks("EMCI01"), "The second contact person has no name and isn't sent.");
}

TEST_F(RemarksTest, AnotherCompanyAtTheFormerAddress)
{
    for (const auto &[type, key] : {std::pair {"EMCM01", Fields {{"UMR", "A1"}}}, {"EMMT01", Fields {{"ID", 1}}}}) {
        const MessageType &own = messageType(type);
        const QString consignments = own.tableOf("CNSGNT");
        // What customs have is version 1 in the history, and the header below stands at version 2,
        // so the current party is compared with this one.
        const Fields sent {{"VERSION", 1}},
            party {{"MASTER_ID", 1}, {"CON_ID", 1}, {"CNEE_NAME", "Sun"}, {"CNEE_ADDR1", "1 Road"}, {"CNEE_BRNO", "12"},
                {"NP1_NAME", "Ann"}, {"NP1_COUNTRY", "HK"}};
        insertData(own.table, key + Fields {{"VERSION", 2}} + (own.sharesTables() ? Fields {{"MSG_ID", type}} : Fields()));
        insertData(consignments, key + party);
        insertData(consignments + "_HISTORY", key + party + sent);
        // The first case changes the case of the name alone. The second changes name, address and
        // number, which makes it another party altogether. In the last two the name is new while
        // the address or the number stayed, and the remark gives the new name with the old one in
        // brackets.
        for (const auto &[name, address, number, remark] : {std::tuple {"SUN", "1 Road", "12", ""}, {"Lucky", "2 Road", "", ""},
                 {"Lucky", "1 Road", "34", "Lucky (Sun)"}, {"Lucky", "2 Road", "12", "Lucky (Sun)"}}) {
            // The notify party is renamed as well, but shares no more than its country with the
            // former one. It must not turn up in the remark.
            updateData(
                consignments, {{"CNEE_NAME", name}, {"CNEE_ADDR1", address}, {"CNEE_BRNO", number}, {"NP1_NAME", name}}, {});
            // Cuts out what stands between the first ": " and the next full stop. Without a remark
            // both cuts give an empty string.
            EXPECT_EQ(remarks(type).section(": ", 1).section('.', 0, 0), remark) << type;
        }
    }
}

// A first line such as "Hong Kong" says little, and a manifest's file numbers consignments anew.
TEST_F(RemarksTest, PartiesWhoHaveOnlyMoved)
{
    insertData("M_CM", {{"UMR", "A1"}, {"VERSION", 2}});
    const QStringList columns {"UMR", "MASTER_ID", "CON_ID", "CNEE_NAME", "CNEE_ADDR1", "CNEE_ADDR2", "CNEE_TEL"};
    insertRows("M_CNSGNT_HISTORY", columns + QStringList("VERSION"),
        {{"A1", 1, 1, "Alpha", "HK", "1 Road", "11", 1}, {"A1", 1, 2, "Beta", "HK", "", "11", 1}});
    // Beta was consignment 2 and is now number 1, where Alpha stood with the same telephone
    // number. Comparing by number would take it for a renamed Alpha.
    insertRows("M_CNSGNT", columns, {{"A1", 1, 1, "Beta", "HK", "", "11"}});
    EXPECT_EQ(remarks(), "");
    for (const auto &[address, remark] : {std::pair {"9 Road", ""}, {"1 Road", "Dragon (Alpha)"}}) {
        // The telephone number is emptied so that the address alone decides. "HK" with "9 Road"
        // shares just the first line with Alpha, while "HK" with "1 Road" is Alpha's whole
        // address.
        updateData("M_CNSGNT", {{"CNEE_NAME", "Dragon"}, {"CNEE_ADDR2", address}, {"CNEE_TEL", ""}}, {});
        EXPECT_EQ(remarks().section(": ", 1).section('.', 0, 0), remark);
    }
}

TEST_F(RemarksTest, QuestionsWithoutAnAnswerAndChangedOnes)
{
    for (const char *query : {"Q1", "Q2"}) {
        insertData("M_GQUERY", {{"RID", "S"}, {"ICR", query}, {"QUERY_REF_NO", query}, {"STATUS", 0}});
        for (int item = 1; item <= 3; ++item)
            insertData("M_GQRMKS",
                {{"RID", "S"}, {"QUERY_REF_NO", query}, {"QUERY_ITEMNO", item},
                    {"REMARKS", QStringLiteral("What of %1?").arg(item)}});
    }
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S"}});
    const QVariant id = insertData("DELTA_CM", {{"MSG_ID", "EMMT01"}, {"SID", "S"}});
    insertData("M_QR", {{"REF_NO", "Q1"}, {"SID", "S"}, {"RESPONSE_IND", "Q"}});
    struct
    {
        const char *type, *table, *key, *text;
        QVariant own;
    } cases[] {{"EMCM01", "M_QRYDTL", "QUERY_REF_NO", "RESPONSE", "A1"},
        {"EMMT01", "DELTA_QRYDTL", "QUERY_REF_NO", "RESPONSE", id}, {"EMQR01", "M_QRDTL", "REF_NO", "QRY_RESPONSE", "S"}};
    for (const auto &one : cases) {
        SCOPED_TRACE(one.type);
        // A response names its one query in its own header, whereas the other two types list their
        // queries in a REF table. That is why refer() does nothing for it.
        const bool response = QLatin1String(one.type) == QLatin1String("EMQR01");
        const QString owner = response ? QString("SID") : messageType(one.type).key;
        const auto answer = [&](int item, const char *text, const char *question) {
            insertData(
                one.table, {{owner, one.own}, {one.key, "Q1"}, {"QUERY_ITEMNO", item}, {one.text, text}, {"QUESTION", question}});
        };
        const auto refer = [&](const char *query) {
            if (!response)
                insertData(messageType(one.type).tableOf("REF"), {{owner, one.own}, {"REF_NO", query}, {"RESPONSE_IND", "Q"}});
        };
        refer("Q1");
        answer(2, "Pears", "What of 2?");
        EXPECT_EQ(remarks(one.type), "1 of 3 questions answered.");
        // The question is stored with the answer. "What was 1?" differs from the "What of 1?" that
        // customs ask now, so this answer is older than the question.
        answer(1, "Plums", "What was 1?");
        // A blank isn't an answer, so the manifests stay at 2 of 3. The response has all three and
        // loses that remark. An empty stored question isn't reported as a changed one.
        answer(3, response ? "Peaches" : " ", "");
        const QString changed = "Customs have changed what they ask, and the answer is older: Item 1";
        if (response) {
            EXPECT_EQ(remarks(one.type), changed);
            continue;
        }
        EXPECT_EQ(remarks(one.type), "2 of 3 questions answered.|" + changed);
        // OUTDATED holds an answer as it was before the question changed. Item 1 now equals it,
        // but the query stays open only if that goes for both answers, as it does after the next
        // update.
        updateData(one.table, {{"OUTDATED", "Plums"}}, {{"QUERY_ITEMNO", 1}});
        EXPECT_TRUE(remarks(one.type).endsWith(changed)); // the other answer is new
        updateData(one.table, {{"OUTDATED", "Pears"}}, {{"QUERY_ITEMNO", 2}});
        EXPECT_TRUE(
            remarks(one.type).endsWith("|The query stays open: what was answered is as it was before customs changed it."));
        updateData(one.table, {{"OUTDATED", {}}}, {});
        // With a second query the remarks have to say which one they mean, so each gets the
        // query's number in front.
        refer("Q2");
        EXPECT_EQ(remarks(one.type),
            "Query Q1: 2 of 3 questions answered.|Query Q1: " + changed + "|Query Q2: 0 of 3 questions answered.");
        updateData("M_GQUERY", {{"STATUS", esReplied}}, {{"ICR", "Q1"}}); // the next version names it, too
        EXPECT_EQ(remarks(one.type), "0 of 3 questions answered.");
        // Both queries serve the next type too, so Q1 is opened again.
        updateData("M_GQUERY", {{"STATUS", 0}}, {{"ICR", "Q1"}});
    }
}

TEST_F(RemarksTest, AnAnswerToADemandForAnotherVoyage)
{
    for (const auto &[code, reference, indicator] : {std::tuple("EMMD01", "DEMAND_NO", "M"), {"EMOA01", "OMA_REF", "O"}}) {
        const char *table = messageType(code).table;
        const auto demand = [&](const char *icr, const char *train) {
            insertData(
                table, {{"RID", "S"}, {"ICR", icr}, {reference, "D1"}, {"MFT_REF_NO", train}, {"RECEIVEDDT", CurrentDT()}});
        };
        demand("1", "T812");
        insertData("M_QR", {{"REF_NO", "D1"}, {"SID", "S"}, {"RESPONSE_IND", indicator}});
        // The question is stored as questionIn words it for the demand at this moment. The later
        // demand has the same number but another train, so its wording no longer matches.
        insertData("M_QRDTL",
            {{"REF_NO", "D1"}, {"SID", "S"}, {"QUERY_ITEMNO", 0}, {"QRY_RESPONSE", "Cancelled"},
                {"QUESTION", questionIn(table, selectRow(table, {}))}});
        EXPECT_EQ(remarks("EMQR01"), "");
        demand("2", "T814");
        EXPECT_EQ(remarks("EMQR01"), "Customs have changed what they ask, and the answer is older: D1");
        deleteData("M_QRDTL", {}); // a reason alone
        const QDateTime asked = selectRow(table, {{"ICR", "2"}}).toDateTime("RECEIVEDDT");
        // Both demands may have been stored within the same second. Moving the first one back by a
        // minute makes the second clearly the latest.
        updateData(table, {{"RECEIVEDDT", asked.addSecs(-60)}}, {{"ICR", "1"}});
        // Without a stored question the times decide. A response changed one second before the
        // demand came in is older than it; one changed in the same second isn't.
        for (const auto &[seconds, changed] : {std::pair(-1, true), {0, false}}) {
            updateData("M_QR", {{"MODIFIEDDT", asked.addSecs(seconds)}}, {});
            EXPECT_EQ(!remarks("EMQR01").isEmpty(), changed);
        }
        deleteData(table, {}); // in the archive it may have said anything
        EXPECT_EQ(remarks("EMQR01"), "");
        // The next type uses the same number D1 and the same response tables, so the rows of this
        // round have to go.
        for (const char *response : {"M_QR", "M_QRDTL"})
            deleteData(response, {});
    }
}

TEST_F(RemarksTest, ItemsThatCustomsAddToANotice)
{
    for (const char *item : {"001", "002"})
        insertData("M_DNDTL", {{"RID", "S"}, {"DN_REFNO", "D1"}, {"SERIALNO", item}});
    insertData("M_ACK_DR", {{"REF_NO", "D1"}, {"SID", "S"}, {"DN_SERIALS", "001\n"}});
    // The mark before and after the number shows that 002 stands alone in the list, without 001,
    // which was acknowledged.
    EXPECT_TRUE(remarks("EMDR01").contains(": 002. "));
    updateData("M_ACK_DR", {{"DN_SERIALS", "001\n002\n"}}, {});
    EXPECT_EQ(remarks("EMDR01"), "");
}
