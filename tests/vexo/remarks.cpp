#include "tests/support/database.h"
#include "vexo/signing/remarks.h"
#include "vexo_comm/vexo_common.h"

namespace {

constexpr int validated = 3, isSigned = 7, isSent = 15, acknowledged = 0xC1, refused = 0x81;

class RemarksTest : public DatabaseTest
{
protected:
    RemarksTest() { aVexo_common = &common; }
    ~RemarksTest() override { aVexo_common = nullptr; }

    static QString remarks(const QString &type = "EMCM01")
    {
        return remarksOn(type, {selectRow(messageType(type).table, messageType(type).rows())}).first().join('|');
    }
    // Customs are told to delete these bills.
    static void deleteBills(const QStringList &bills, int status, const QDate &day)
    {
        const QVariant id = insertData("DELTA_CM",
            {{"MSG_ID", "EMDL01"}, {"UMR", "A1"}, {"SID", "S"}, {"STATUS", status}, {"DECLARE_DATE", clockTime(day)}});
        for (const QString &bill : bills)
            insertData(
                "DELTA_MASTER", {{"ID", id}, {"MASTER_ID", bills.indexOf(bill) + 1}, {"MASTER_REF", bill}, {"AMEND_IND", "D"}});
    }
    TVexo_common common;
};

}

TEST_F(RemarksTest, StoresThatAreNotSent)
{
    const QString held = "stores held were entered", loaded = "stores loaded were entered",
                  untyped = "rows without a commodity type";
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
        SCOPED_TRACE(&one - cases);
        deleteData("M_STRDTL", {});
        deleteData("M_CM", {});
        insertData("M_CM",
            {{"UMR", "A1"}, {"STATEMENT", one.statement}, {"TXPRT_MODE", one.mode}, {"IO_BOUND", one.bound},
                {"STORE_HELD_DECLARE", one.heldDeclared}, {"STORE_LOAD_DECLARE", one.loadedDeclared}});
        insertData("M_STRDTL",
            {{"UMR", "A1"}, {"CLASS", "L"}, {"STRDTL_ID", 1}, {"GOOD_STATUS", one.status}, {"TYPE_CODE", one.type},
                {"QTY", one.quantity}, {"PERMIT", one.permit}});
        EXPECT_EQ(remarks().isEmpty(), one.remark.isEmpty()) << remarks().toStdString();
        EXPECT_TRUE(remarks().contains(one.remark)) << remarks().toStdString();
    }
}

TEST_F(RemarksTest, BillsThatWereTakenBack)
{
    const QDate day(2026, 12, 1);
    const QString again = "Bills that a deletion has taken back are declared again: ";
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S"}, {"VERSION", 2}, {"STATUS", validated}});
    insertData("M_CM_HISTORY", {{"UMR", "A1"}, {"VERSION", 1}, {"DECLARE_DATE", clockTime(day)}});
    for (int bill = 1; bill <= 30; ++bill)
        for (const char *table : {"M_MASTER", "M_MASTER_HISTORY"}) {
            Fields fields {{"UMR", "A1"}, {"MASTER_ID", bill}, {"MASTER_REF", QStringLiteral("BL%1").arg(bill)}};
            if (table == QLatin1String("M_MASTER_HISTORY"))
                fields << qMakePair(QString("VERSION"), QVariant(1));
            insertData(table, fields);
        }
    deleteBills({"BL1"}, validated, day.addDays(1));
    deleteBills({"BL2"}, refused, day.addDays(1));
    deleteBills({"BL3"}, acknowledged, day.addDays(-1)); // customs got it anew since
    EXPECT_EQ(remarks(), "");
    deleteBills({"bl4", "GONE"}, acknowledged, day.addDays(1));
    deleteBills({"BL5"}, isSent, day.addDays(1));
    deleteBills({"BL6"}, isSigned, day.addDays(1));
    EXPECT_EQ(remarks(), again + "BL4, BL5, BL6");
    QStringList many;
    for (int bill = 7; bill <= 30; ++bill)
        many << QStringLiteral("BL%1").arg(bill);
    deleteBills(many, acknowledged, day.addDays(1));
    EXPECT_EQ(remarks(), again + "BL4, BL5, BL6, BL7, BL8, BL9, BL10, BL11, BL12, BL13 and 17 more");

    // Empty containers tell customs of a bill's deletion themselves.
    const QVariant id = insertData("DELTA_CM", {{"MSG_ID", "EMMT01"}, {"UMR", "A1"}, {"SID", "S"}, {"VERSION", 2}});
    insertRows("DELTA_MASTER", {"ID", "MASTER_ID", "MASTER_REF", "AMEND_IND"}, {{id, 1, "BL4", "D"}, {id, 2, "BL5", "A"}});
    EXPECT_EQ(remarks("EMMT01"), again + "BL5");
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
        answer(2, "Pears", "REMARKS What of 2?\n");
        EXPECT_EQ(remarks(one.type), "1 of 3 questions answered.");
        answer(1, "Plums", "REMARKS What was 1?\n");
        answer(3, response ? "Peaches" : " ", "");
        const QString changed = "Customs have changed what they ask, and the answer is older: Item 1";
        if (response) {
            EXPECT_EQ(remarks(one.type), changed);
            continue;
        }
        EXPECT_EQ(remarks(one.type), "2 of 3 questions answered.|" + changed);
        updateData(one.table, {{"OUTDATED", "Plums"}}, {{"QUERY_ITEMNO", 1}});
        EXPECT_TRUE(remarks(one.type).endsWith(changed)); // the other answer is new
        updateData(one.table, {{"OUTDATED", "Pears"}}, {{"QUERY_ITEMNO", 2}});
        EXPECT_TRUE(
            remarks(one.type).endsWith("|The query stays open: what was answered is as it was before customs changed it."));
        updateData(one.table, {{"OUTDATED", {}}}, {});
        refer("Q2");
        EXPECT_EQ(remarks(one.type),
            "Query Q1: 2 of 3 questions answered.|Query Q1: " + changed + "|Query Q2: 0 of 3 questions answered.");
        updateData("M_GQUERY", {{"STATUS", esReplied}}, {{"ICR", "Q1"}}); // the next version names it, too
        EXPECT_EQ(remarks(one.type), "0 of 3 questions answered.");
        updateData("M_GQUERY", {{"STATUS", 0}}, {{"ICR", "Q1"}});
    }
}

TEST_F(RemarksTest, ItemsThatCustomsAddToANotice)
{
    for (const char *item : {"001", "002"})
        insertData("M_DNDTL", {{"RID", "S"}, {"DN_REFNO", "D1"}, {"SERIALNO", item}});
    insertData("M_ACK_DR", {{"REF_NO", "D1"}, {"SID", "S"}, {"DN_SERIALS", "001\n"}});
    EXPECT_TRUE(remarks("EMDR01").contains(": 002. "));
    updateData("M_ACK_DR", {{"DN_SERIALS", "001\n002\n"}}, {});
    EXPECT_EQ(remarks("EMDR01"), "");
}
