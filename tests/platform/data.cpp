/*
 * Tests reading, searching, counting, batched editing and copying of rows, and then what happens
 * when a transaction fails, a server is lost or the schema is older. Each DataTest case starts
 * from the rows that the fixture's constructor writes: one M_CM row and three M_MASTER rows, all
 * under UMR A1. The typical path is to change something through a DataSet or a free function, then
 * to look with elsewhere(), which works on a connection of its own and so sees only what was
 * committed. A Transaction that leaves its scope without commit() is rolled back, and several
 * cases use this to undo their own changes. Cases that make sense for just one kind of database
 * ask db.isServer() and skip otherwise.
 */
#include "tests/support/database.h"

#include "platform/data/messagerows.h"
#include "platform/data/release.h"
#include "platform/data/schema.h"

#include <QDir>

namespace {

class DataTest : public DatabaseTest
{
protected:
    DataTest()
    {
        insertData("M_CM", {{"UMR", "A1"}, {"SID", "Demo"}, {"STATUS", 1}, {"SHIP_DATE", QDate(2026, 3, 1)}});
        // The references differ in what a search must tell apart: upper and lower case, and an
        // underscore, which LIKE takes for any one character. CONSOLIDATION is true, false and
        // null in turn, so a condition for the empty value has exactly one row to find, the third.
        insertRows("M_MASTER", {"UMR", "MASTER_ID", "MASTER_REF", "CONSOLIDATION"},
            {{"A1", 1, "AB1", true}, {"A1", 2, "ab12", false}, {"A1", 3, "X_B", QVariant()}});
    }
};

TEST_F(DataTest, ReadsFieldsAsTheirColumnsAreDeclared)
{
    // The key is written as "a1 " and asked for as "A1" below, so neither case nor a trailing
    // blank may keep the row from being found.
    insertData("M_CNSGNT",
        {{"UMR", "a1 "}, {"MASTER_ID", 1}, {"CON_ID", 1}, {"GOODS_VALUE", 1234567890123.25}, {"CON_WGT", 100000.0},
            {"TXSHIPMENT", false}});
    const Row row = selectRow("M_CNSGNT", {{"UMR", "A1"}});
    // Amounts must come out in full, without an exponent: 1234567890123.25 has 15 digits, and a
    // conversion with six would give 1.23457e+12.
    EXPECT_EQ(row.text("GOODS_VALUE"), "1234567890123.25");
    EXPECT_EQ(row.text("CON_WGT"), "100000");
    EXPECT_EQ(row.text("TxShipment"), "False");
    EXPECT_EQ(row.text("CNOR_NAME"), "");
    EXPECT_TRUE(row.isNull("CNOR_NAME"));
    // AMEND got no value in the insert and still reads as "False", whereas CNOR_NAME stays null
    // and reads as empty text.
    EXPECT_EQ(row.text("AMEND"), "False");
    EXPECT_EQ(selectRow("MSG_VEXO", {{"UMR", "a1"}}).toDateTime("SHIP_DATE").date(), QDate(2026, 3, 1));
    EXPECT_THROW(row.text("NO_SUCH"), Error);
}

TEST(Numbers, ReadAsTheyWereEntered)
{
    // The numbers go through a double and back. 0.1 has no exact binary form and must not show its
    // error, while 1234567890123456 has 16 digits but lies below 2^53, so a double still holds it
    // exactly.
    for (const char *number :
        {"9999999999999.99", "-9999999999999.99", "999.99", "1000", "0.1", "0.01", "-0.5", "1234567890123456"})
        EXPECT_EQ(decimalText(QByteArray(number).toDouble()), number);
}

TEST_F(DataTest, FindsTextsWithoutRegardToCaseAndOnlyTheStarIsAWildcard)
{
    const auto found = [](const QString &text) {
        QStringList ids;
        for (const Row row : selectRows("M_MASTER", Where().like("MASTER_REF", likePattern(text))))
            ids << row.text("MASTER_ID");
        return ids.join(",");
    };
    // Without a star the whole text has to match, so "AB" finds neither AB1 nor ab12. "A_1" would
    // find AB1 if the underscore were passed on as a wildcard, and the quote in "O'*" must reach
    // the database as plain text instead of ending a string.
    EXPECT_EQ(found("AB"), "");
    EXPECT_EQ(found("ab*"), "1,2");
    EXPECT_EQ(found("*b"), "3");
    EXPECT_EQ(found("X_B"), "3");
    EXPECT_EQ(found("A_1"), "");
    EXPECT_EQ(found("O'*"), "");
    // SQLite's own LIKE ignores case for ASCII letters only, so capitals with accents need a test
    // of their own. The accents themselves still count: "muller*" and "möller*" find nothing.
    updateData("M_MASTER", {{"MASTER_REF", "MÜLLER É1_"}}, {{"MASTER_ID", 2}});
    for (const char *text : {"müller*", "Müller é1_", "*Ü*É*"})
        EXPECT_EQ(found(text), "2") << text;
    for (const char *text : {"muller*", "möller*", "müller é1", "müller é1x"})
        EXPECT_EQ(found(text), "") << text;
    EXPECT_EQ(selectRows("M_MASTER", Where().like("M_MASTER.MASTER_REF", likePattern("müller é1_", Wildcards::None))).size(), 1);
    updateData("M_MASTER", {{"MASTER_REF", "AB12"}}, {{"MASTER_ID", 2}});
    updateData("M_CM", {{"REMARKS", "100%\\"}}, {{"UMR", "A1"}});
    EXPECT_EQ(selectRows("M_CM", Where().like("M_CM.REMARKS", likePattern("100%\\"))).size(), 1);
    // This pattern doesn't go through likePattern, so its percent sign is a real wildcard. The
    // date is compared as text that starts with year and month.
    EXPECT_EQ(selectRows("M_CM", Where().like("SHIP_DATE", "2026-03%")).size(), 1);
    EXPECT_EQ(selectRows("M_MASTER", {{"MASTER_REF", "AB12"}}).size(), 1);
    // Empty text in a condition asks for null. Row 3 matches, and the false in row 2 must not be
    // taken for empty.
    EXPECT_EQ(selectRows("M_MASTER", Where {{"CONSOLIDATION", ""}}).size(), 1);
    // Two thousand alternatives chained one after another would exceed SQLite's default expression
    // depth of 1000. The row meets all of them and is still listed once.
    EXPECT_EQ(selectRows("M_MASTER", Where().anyOf(QList<Where>(2000, Where {{"CONSOLIDATION", ""}}))).size(), 1);
    EXPECT_EQ(selectRows("M_MASTER", {}, "MASTER_REF DESC").first().text("MASTER_ID"), "3");
    EXPECT_TRUE(selectRows("M_MASTER", {}, "CONSOLIDATION").first().isNull("CONSOLIDATION"));
    // An order is part of the statement's text and can't be bound like a value, so anything beyond
    // columns and their direction has to be refused before it is sent.
    EXPECT_THROW(selectRows("M_MASTER", {}, "MASTER_REF; DROP TABLE M_CM"), Error);
    // A1 with bill 1 exists from the constructor. The lower case "a1" is the same key, so this
    // insert is a duplicate.
    EXPECT_THROW(insertData("M_MASTER", {{"UMR", "a1"}, {"MASTER_ID", 1}}), Error);
}

TEST_F(DataTest, CountersHandOutEachNumberOnce)
{
    // The column holds the number to be handed out next. At the limit, 1679615 is still given out,
    // and then counting begins again at 1, not at 0.
    insertData("CMPY_VEXO", {{"SID", "DEMO"}, {"UMR_SEQ", 1679615}});
    EXPECT_EQ(nextNumber("CMPY_VEXO", {{"SID", "demo"}}, "UMR_SEQ", 1679615), 1679615);
    EXPECT_EQ(nextNumber("CMPY_VEXO", {{"SID", "demo"}}, "UMR_SEQ", 1679615), 1);
    EXPECT_EQ(nextNumber("CMPY_VEXO", {{"SID", "demo"}}, "UMR_SEQ", 1679615), 2);
    // Without a limit and with nothing counted yet, the first number is 1. A row that doesn't
    // exist is an error, as there is nowhere to keep the count.
    EXPECT_EQ(nextNumber("M_CM", {{"UMR", "A1"}}, "MASTER_SEQ"), 1);
    EXPECT_EQ(nextNumber("M_CM", {{"UMR", "A1"}}, "MASTER_SEQ"), 2);
    EXPECT_THROW(nextNumber("M_CM", {{"UMR", "B"}}, "MASTER_SEQ"), Error);
}

TEST_F(DataTest, ABatchIsWrittenWholeOrStaysPending)
{
    // Id and reference are joined into one text per row, so a single comparison such as "1AB1
    // 2ab12 3X_B" shows inserts, updates and deletions alike.
    const QString refs = "SELECT MASTER_ID || MASTER_REF AS R FROM M_MASTER ORDER BY MASTER_ID";
    const auto outside = [&] {
        QStringList texts;
        for (const Row row : elsewhere(refs))
            texts << row.text("R");
        return texts.join(" ");
    };
    DataSet bills;
    // Puts all three kinds of change into one batch: row 1 is edited, row 2 removed and a new row
    // appended. post() ends the editing of a row but stores nothing, so outside() still shows the
    // old rows until updateBatch().
    const auto change = [&](int number) {
        bills.first();
        bills.setText("MASTER_REF", "NEW");
        bills.locate({"MASTER_ID"}, {2});
        bills.remove();
        bills.append({{"UMR", "A1"}, {"MASTER_ID", number}, {"MASTER_REF", "NO4"}});
        bills.post();
    };
    bills.open("M_MASTER", {{"UMR", "A1"}});
    change(4);
    EXPECT_EQ(outside(), "1AB1 2ab12 3X_B");
    bills.cancelBatch();
    EXPECT_FALSE(bills.isChanged());
    EXPECT_EQ(bills.recordCount(), 3);
    EXPECT_EQ(bills.text("MASTER_REF", 0), "AB1");

    // Id 3 is taken, so the insert fails. The update of row 1 and the removal of row 2 belong to
    // the same batch and must not be stored either, yet they stay pending here. That way it is
    // enough to correct the number to 4 and save again.
    change(3);
    EXPECT_THROW(bills.updateBatch(), Error);
    EXPECT_EQ(outside(), "1AB1 2ab12 3X_B");
    EXPECT_TRUE(bills.isChanged());
    EXPECT_EQ(bills.text("MASTER_REF"), "NO4"); // still where the user was
    bills.locate({"MASTER_REF"}, {"NO4"});
    bills.setValue("MASTER_ID", 4);
    bills.updateBatch();
    EXPECT_EQ(outside(), "1NEW 3X_B 4NO4");
    EXPECT_FALSE(bills.isChanged());
    const QString stored = bills.text("MASTER_REF");
    for (const QString &text : {stored + "X", stored}) {
        bills.setText("MASTER_REF", text);
        bills.post();
        EXPECT_EQ(bills.isChanged(), text != stored); // what was taken back is no change
    }
}

TEST_F(DataTest, RowsThatAreReadAnewKeepTheirPlace)
{
    insertRows("M_MASTER", {"UMR", "MASTER_ID"}, {{"A1", 4}, {"A1", 5}});
    const Where all {{"UMR", "A1"}};
    DataSet bills;
    // Three ways to read the same rows again: reload, open with the same condition, and open with
    // rows that were fetched beforehand. Each has to keep the current row.
    const std::function<void()> ways[] {[&] { bills.reload(); }, [&] { bills.open("M_MASTER", all); },
        [&] {
            QList<Row> rows;
            for (const Row row : selectRows("M_MASTER", all))
                rows << row;
            bills.open("M_MASTER", all, rows);
        }};
    // Each case names the rows deleted meanwhile, the row the user was at and the row expected
    // afterwards. If the row is gone, the next one left takes its place, or the one before if none
    // follows: with 2, 3 and 4 gone, 3 leads to 5; with 3, 4 and 5 gone, 4 leads to 2. With no row
    // left, toInt() gives 0.
    const struct
    {
        QVariantList gone;
        int at, then;
    } cases[] {{{}, 3, 3}, {{1}, 3, 3}, {{3}, 3, 4}, {{2, 3, 4}, 3, 5}, {{5}, 5, 4}, {{3, 4, 5}, 4, 2}, {{1, 2, 3, 4, 5}, 3, 0}};
    for (const auto &read : ways)
        for (const char *sorted : {"", "MASTER_ID"})
            for (const auto &one : cases) {
                // Never committed, so the deletions of one case are undone at the end of the round
                // and the next case finds all five rows again.
                const Transaction aborted;
                bills.open("M_MASTER", all);
                bills.sort(sorted);
                bills.locate({"MASTER_ID"}, {one.at});
                // For the first case the list is empty. in() must then match no row at all, or
                // this would delete all five.
                deleteData("M_MASTER", Where(all).in("MASTER_ID", one.gone));
                read();
                EXPECT_EQ(bills.toInt("MASTER_ID"), one.then);
            }
    bills.last();
    bills.open("M_MASTER", Where(all).compare("MASTER_ID", ">", 1)); // other rows
    EXPECT_EQ(bills.recNo(), 0);

    // The place that is told counts, whatever was listed before, and however it is sorted.
    const struct
    {
        const char *listed, *told;
        // Row 3 is deleted between the two listings. If the earlier list showed it in descending
        // order, the place moves on to 2, which followed it there. If the earlier list held only
        // row 4, the same request ends at 4. A told row that still exists wins in each case, even
        // when the earlier list was empty.
        int then;
    } places[] {{"MASTER_ID > 0", "2", 2}, {"MASTER_ID > 0", "3", 2}, {"MASTER_ID = 4", "1", 1}, {"MASTER_ID = 4", "3", 4},
        {"MASTER_ID = 4", "9", 5}, {"MASTER_ID = 9", "2", 2}, {"MASTER_ID = 9", "", 5}};
    const auto list = [&](const char *condition, const QString &place) {
        bills.openSql("M_MASTER", QStringLiteral("SELECT * FROM M_MASTER WHERE %1 ORDER BY MASTER_ID").arg(condition), {}, place);
    };
    for (const auto &one : places) {
        const Transaction aborted;
        list(one.listed, {});
        bills.sort("MASTER_ID", true);
        deleteData("M_MASTER", {{"MASTER_ID", 3}});
        list("MASTER_ID > 0", one.told);
        EXPECT_EQ(bills.toInt("MASTER_ID"), one.then) << one.listed << one.told;
    }

    // A search through the levels below lists a bill once for each of its consignments.
    insertRows("M_CNSGNT", {"UMR", "MASTER_ID", "CON_ID"}, {{"A1", 5, 1}, {"A1", 5, 2}, {"A1", 5, 3}});
    // All three rows have the same UMR and MASTER_ID, so the key alone can't tell them apart.
    // After the reload the second must be current again, not the first that fits the key.
    bills.openSql("M_MASTER",
        "SELECT UMR, MASTER_ID, CON_ID FROM M_MASTER JOIN M_CNSGNT USING (UMR, MASTER_ID) WHERE MASTER_ID = 5 ORDER BY CON_ID");
    bills.setRecNo(1);
    bills.reload();
    EXPECT_EQ(bills.toInt("CON_ID"), 2);
}

TEST_F(DataTest, EmptyFieldsStandBeforeTheOthers)
{
    const QVariant none, day = clockTime(QDate(2026, 9, 30)), next = clockTime(QDate(2026, 10, 1));
    deleteData("M_CM", {});
    // The numbers 10 and 9 would change places if they were compared as text. B and D are empty in
    // every column that is sorted below.
    insertRows("M_CM", {"UMR", "MASTER_SEQ", "SHIP_DATE", "STORE_HELD_DECLARE", "MFT_REF_NO"},
        {{"A", 10, next, true, "b"}, {"B", none, none, none, none}, {"C", 9, day, false, "A"}, {"D", none, none, none, none}});
    DataSet manifests;
    manifests.open("M_CM", {}, "UMR");
    for (const char *column : {"MASTER_SEQ", "SHIP_DATE", "STORE_HELD_DECLARE", "MFT_REF_NO"})
        for (const bool descending : {false, true}) {
            // Sorting by UMR first gives rows with equal values a known order, which the next sort
            // must keep. That is why descending order is "ACBD" and not the plain reverse of
            // "BDCA": B stays before D.
            manifests.sort("UMR");
            manifests.sort(column, descending);
            QString order;
            for (int row = 0; row < manifests.recordCount(); ++row)
                order += manifests.text("UMR", row);
            EXPECT_EQ(order, descending ? "ACBD" : "BDCA") << column;
        }
}

TEST_F(DataTest, WhatCannotBeReleasedNowIsReleasedLater)
{
    QStringList released;
    bool away = true;
    // An Outage means that the work may succeed later, so it is kept. The error goes no further
    // than release(), and the caller carries on.
    release([&] {
        if (away)
            throw Outage(Error("away"));
        released << "first";
    });
    release([] { throw Error("refused"); }); // keeps no other waiting
    // This one could run at once, but "first" is still waiting and the order must hold. So nothing
    // is released until releaseRest() gets through, and then "first" comes before "second".
    release([&] { released << "second"; });
    EXPECT_THROW(releaseRest(), Outage); // before a mark is set anew
    EXPECT_EQ(released, QStringList());
    away = false;
    releaseRest();
    EXPECT_EQ(released, QStringList({"first", "second"}));
}

TEST_F(DataTest, ARollbackAroundABatchMakesItPendingAgain)
{
    // The three sets stand for an edited row, an appended row and a set without any edit that
    // touch() alone marks as changed. Each is saved inside the outer transaction, which then ends
    // without a commit.
    DataSet bills, log, marked;
    bills.open("M_MASTER", {{"UMR", "A1"}});
    log.open("MSG_LOG");
    marked.open("M_MASTER", {{"UMR", "A1"}});
    marked.touch();
    {
        Transaction outer;
        marked.updateBatch();
        EXPECT_FALSE(marked.isChanged());
        bills.setText("MASTER_REF", "NEW");
        bills.updateBatch();
        log.append({{"SID", "DEMO"}});
        log.updateBatch();
        // UR is filled in when the row is inserted. After the rollback that number belongs to no
        // stored row, so it has to be null again, and the second updateBatch() inserts the row
        // anew.
        EXPECT_GT(log.toInt("UR"), 0);
        EXPECT_FALSE(bills.isChanged());
    }
    EXPECT_TRUE(bills.isChanged());
    EXPECT_TRUE(log.isChanged());
    EXPECT_TRUE(log.isNull("UR"));
    EXPECT_TRUE(marked.isChanged()); // what the mark stands for wasn't stored either
    bills.updateBatch();
    log.updateBatch();
    EXPECT_EQ(selectRow("M_MASTER", {{"MASTER_ID", 1}}).text("MASTER_REF"), "NEW");
    EXPECT_EQ(countRows("MSG_LOG"), 1);
}

TEST_F(DataTest, WritesOnlyWhatChangedAndNoticesOthersChanges)
{
    DataSet mine;
    mine.open("M_CM", {{"UMR", "A1"}});
    // The counter moves on after the row was read here. Saving must write VESSEL_NAME alone, as
    // writing the whole row would put the old MASTER_SEQ back and hand out a number twice.
    nextNumber("M_CM", {{"UMR", "A1"}}, "MASTER_SEQ");
    mine.setText("VESSEL_NAME", "STAR");
    mine.updateBatch();
    EXPECT_EQ(selectRow("M_CM", {{"UMR", "A1"}}).toInt("MASTER_SEQ"), 2);
    updateData("M_CM", {{"VESSEL_NAME", "OTHER"}}, {{"UMR", "A1"}});
    // This set last knew the name as STAR, but OTHER is stored by now. Saving must fail instead of
    // overwriting a change that the user hasn't seen.
    mine.setText("VESSEL_NAME", "MOON");
    EXPECT_THROW(mine.updateBatch(), Error);

    mine.open("M_CM", {{"UMR", "A1"}});
    mine.setText("VERSION", "7");
    mine.updateBatch();
    for (const char *umr : {"A1", "A2"}) { // emptied, it has its default there, and so has a new row
        mine.setText("VERSION", "");
        // The first round saves the empty field and expects the default 1 in the set as well as in
        // the table. The second saves 2 on top of it, which needs the set to know the stored 1.
        // The 3 set at the end for A1 is saved along with the first batch of A2.
        for (const int version : {1, 2}) {
            mine.updateBatch();
            EXPECT_EQ(mine.toInt("VERSION"), version);
            EXPECT_EQ(selectRow("M_CM", {{"UMR", umr}}).toInt("VERSION"), version);
            mine.setValue("VERSION", version + 1);
        }
        mine.append({{"UMR", "A2"}});
    }
}

// The answer to a commit can get lost: what was reported as failed is in the database already.
TEST_F(DataTest, AWriteThatIsDoneAlreadySucceeds)
{
    DataSet bills;
    bills.open("M_MASTER", {{"UMR", "A1"}});
    bills.setText("MASTER_REF", "NEW");
    bills.append({{"UMR", "A1"}, {"MASTER_ID", 4}, {"MASTER_REF", "NO4"}});
    {
        // The rollback leaves both changes pending. The two statements below then store exactly
        // the same values from outside, which gives the state after a commit whose answer was
        // lost.
        Transaction lost;
        bills.updateBatch();
    }
    elsewhere("UPDATE M_MASTER SET MASTER_REF = 'NEW' WHERE MASTER_ID = 1");
    elsewhere("INSERT INTO M_MASTER (UMR, MASTER_ID, MASTER_REF) VALUES ('A1', 4, 'NO4')");
    EXPECT_NO_THROW(bills.updateBatch());
    EXPECT_FALSE(bills.isChanged());

    bills.setText("MASTER_REF", "MINE");
    // Every row now holds a value that is neither what was read nor what is to be written, so this
    // is a real conflict, unlike the one above.
    elsewhere("UPDATE M_MASTER SET MASTER_REF = 'THEIRS'");
    EXPECT_THROW(bills.updateBatch(), Error);
}

TEST_F(DataTest, BothDatabasesOrderAlikeAndCountOn)
{
    // PostgreSQL puts nulls last in ascending order and SQLite puts them first, and by bytes
    // "Zebra" comes before "beta". The expected "231" means null first and then letters without
    // regard to case.
    insertRows("M_MASTER", {"UMR", "MASTER_ID", "MASTER_REF"}, {{"A2", 1, "Zebra"}, {"A2", 2, QVariant()}, {"A2", 3, "beta"}});
    const auto order = [](const char *by) {
        QString ids;
        for (const Row row : selectRows("M_MASTER", {{"UMR", "A2"}}, by))
            ids += row.text("MASTER_ID");
        return ids;
    };
    EXPECT_EQ(order("MASTER_REF"), "231");
    EXPECT_EQ(order("MASTER_REF DESC"), "132");
    // In UTF-8 the bytes of Ö come after Z, so a comparison by bytes would move row 3 behind
    // Zebra.
    updateData("M_MASTER", {{"MASTER_REF", "Östersund"}}, {{"UMR", "A2"}, {"MASTER_ID", 3}});
    EXPECT_EQ(order("MASTER_REF"), "231");
    // A PostgreSQL sequence doesn't notice a number that was given explicitly. The next number
    // must still be above 7, or it would collide sooner or later.
    insertData("MSG_LOG", {{"UR", 7}, {"SID", "DEMO"}});
    EXPECT_GT(insertData("MSG_LOG", {{"SID", "DEMO"}}).toInt(), 7);
}

TEST_F(DataTest, AnInnerTransactionFailsAlone)
{
    Transaction outer;
    updateData("M_CM", {{"STATUS", 3}}, {{"UMR", "A1"}});
    // The second insert repeats a key and throws before inner.commit(), so the MSG_LOG row goes as
    // well. PostgreSQL refuses further statements after an error unless it can go back to a
    // savepoint, yet the outer transaction must still be able to commit STATUS 3.
    try {
        Transaction inner;
        insertData("MSG_LOG", {{"SID", "DEMO"}});
        insertData("M_CM", {{"UMR", "A1"}});
        inner.commit();
    } catch (const Error &) { }
    outer.commit();
    EXPECT_EQ(elsewhere("SELECT STATUS FROM M_CM").first().toInt("STATUS"), 3);
    EXPECT_EQ(countRows("MSG_LOG"), 0);
}

TEST_F(DataTest, WhatWasTypedOutlivesALostServer)
{
    if (!db.isServer())
        GTEST_SKIP();
    // Ends all connections to this database but the one that sends the statement, and so cuts off
    // the connection under test.
    const auto lose = [this] {
        elsewhere("SELECT pg_terminate_backend(pid) FROM pg_stat_activity WHERE datname = current_database()"
                  " AND pid <> pg_backend_pid()");
    };
    insertData("M_CM", {{"UMR", "U"}});
    DataSet rows;
    rows.open("M_CM", {{"UMR", "U"}});
    rows.setText("REMARKS", "TYPED");
    {
        // Within a transaction a lost connection must not be replaced silently, as the statements
        // before the loss would be missing from the new one. So the second call fails too. Once
        // the transaction has ended, updateBatch() may connect again and saves the text typed
        // before.
        Transaction t;
        lose();
        EXPECT_THROW(updateData("M_CM", {{"CR_NAME", "A"}}, {{"UMR", "U"}}), Error); // never half of it on a new connection
        EXPECT_THROW(countRows("M_CM"), Error);
    }
    rows.updateBatch();
    lose();
    EXPECT_EQ(selectRow("M_CM", {{"UMR", "U"}}).text("REMARKS"), "TYPED");
    EXPECT_TRUE(selectRow("M_CM", {{"UMR", "U"}}).isNull("CR_NAME"));
}

TEST_F(DataTest, AServerThatIsAwayIsNotWaitedForTwice)
{
    if (!db.isServer())
        GTEST_SKIP();
    // New connections are forbidden before the present ones are ended, so reconnecting fails as
    // well. The loss is noticed with the first statement, not before. The second then fails at
    // once, and the unchanged count of statements proves that nothing was sent.
    elsewhere("UPDATE pg_database SET datallowconn = false WHERE datname = current_database();"
              "SELECT pg_terminate_backend(pid) FROM pg_stat_activity WHERE datname = current_database()"
              " AND pid <> pg_backend_pid()");
    EXPECT_FALSE(db.isAway());
    EXPECT_THROW(countRows("M_CM"), Outage);
    EXPECT_TRUE(db.isAway());
    const int sent = db.statements();
    EXPECT_THROW(countRows("M_CM"), Outage);
    EXPECT_EQ(db.statements(), sent);
}

TEST_F(DataTest, NoPasswordGoesInTheClearToAnotherMachine)
{
    if (!db.isServer())
        GTEST_SKIP();
    // The server of the tests knows no encryption. By this address it is found, but not as this machine's own.
    const int port = qEnvironmentVariable("OVRA_TEST_SERVER").section(':', 1).toInt();
    // The field encrypted isn't set here and keeps its default, with which opening fails. Turning
    // it off explicitly is the one difference in the second attempt.
    Connection::Server server {"0.0.0.0", port, "postgres", "secret", "postgres"};
    EXPECT_THROW(db.openServer(server), Error);
    server.encrypted = false;
    EXPECT_NO_THROW(db.openServer(server));
}

// Nobody would find what is saved in a file that the next start doesn't open.
TEST_F(DataTest, NothingIsSavedInAFolderThatWasMoved)
{
    if (db.isServer())
        GTEST_SKIP();
    const QString place = folder.path(), moved = place + "-moved";
    const auto status = [] { return selectRow("M_CM", {{"UMR", "A1"}}).toInt("STATUS"); };
    {
        Transaction outer;
        updateData("M_CM", {{"STATUS", 2}}, {{"UMR", "A1"}});
        // On many systems an open file can still be written after its folder was renamed, so the
        // commit must check the place itself. It fails with an Outage, and STATUS 2 is not kept.
        ASSERT_TRUE(QDir().rename(place, moved));
        EXPECT_THROW(outer.commit(), Outage);
    }
    EXPECT_THROW(Transaction(), Outage);
    EXPECT_FALSE(db.isInTransaction());
    Connection next; // the program that was started in the new place
    next.openFile(moved + "/ovra.db");
    next.run("UPDATE M_CM SET STATUS = 3"); // isn't locked out
    next.close();

    // Now a file stands at the old path again, but it is a copy. That the path exists is not
    // enough: reading has to fail until the very file that was opened is back. The 3 at the end
    // was written through the other connection while the folder was away.
    ASSERT_TRUE(QDir().mkdir(place) && QFile::copy(moved + "/ovra.db", place + "/ovra.db")); // a backup
    EXPECT_THROW(status(), Outage);
    ASSERT_TRUE(QDir(place).removeRecursively() && QDir().rename(moved, place));
    EXPECT_EQ(status(), 3);
}

TEST_F(DataTest, AMessageIsCopiedToHistoryAndDuplicated)
{
    insertData("M_REF", {{"UMR", "A1"}, {"REF_NO", "Q1"}});
    updateData("M_CM", {{"VERSION", 2}, {"LOCK_USR", "U1;"}}, {{"UMR", "A1"}});
    const Messages manifest {"M_CM", {{"UMR", "A1"}}};
    // The second argument says where to copy from and the third where to, and empty braces mean
    // the current tables. Restoring below is the same call with the two exchanged.
    copyMessages(manifest, {}, {.version = 2});
    EXPECT_EQ(countRows("M_MASTER_HISTORY", {{"UMR", "A1"}, {"VERSION", 2}}), 3);
    EXPECT_EQ(selectRow("M_CM_HISTORY", {{"UMR", "A1"}}).text("SID"), "Demo");

    // Takes pairs of old and new UMR. The copy starts at version 1, names its source in DUP_UMR
    // and is not locked, although A1 is at version 2 and locked. The M_REF row stays behind, while
    // the three bills are copied.
    duplicateMessages("M_CM", {{"A1", "B2"}}, {{"STATUS", 1}, {"CREATEDDT", QDateTime::currentDateTime()}});
    const Row copy = selectRow("M_CM", {{"UMR", "B2"}});
    EXPECT_EQ(copy.toInt("VERSION"), 1);
    EXPECT_EQ(copy.text("DUP_UMR"), "A1");
    EXPECT_TRUE(copy.isNull("LOCK_USR"));
    EXPECT_EQ(copy.toDateTime("CREATEDDT").date(), QDate::currentDate());
    EXPECT_EQ(countRows("M_REF", {{"UMR", "B2"}}), 0);
    EXPECT_EQ(countRows("M_MASTER", {{"UMR", "B2"}}), 3);

    deleteData("M_MASTER", {{"UMR", "A1"}, {"MASTER_ID", 1}});
    updateData("M_CM", {{"VERSION", 3}}, {{"UMR", "A1"}});
    // Brings version 2 back over version 3, including the bill deleted in between. The result of
    // deleteMessages() counts messages, not rows: 1, although three bills and the history go with
    // it.
    copyMessages(manifest, {.version = 2}, {});
    EXPECT_EQ(selectRow("M_CM", {{"UMR", "A1"}}).toInt("VERSION"), 2);
    EXPECT_EQ(countRows("M_MASTER", {{"UMR", "A1"}}), 3);
    EXPECT_EQ(deleteMessages(manifest), 1);
    EXPECT_EQ(countRows("M_MASTER"), 3); // the duplicate's
    EXPECT_EQ(countRows("M_MASTER_HISTORY"), 0);
}

TEST_F(DataTest, TheSchemaGrowsAndKeepsWhatIsThere)
{
    EXPECT_EQ(createSchema(db), 0);
    db.run("ALTER TABLE M_CM DROP COLUMN LOCK_USR");
    db.run("DROP TABLE M_ACK");
    // The result counts the changes made, here one column and one table. With nothing to do it is
    // 0.
    EXPECT_EQ(createSchema(db), 2);
    EXPECT_EQ(selectRow("M_CM", {{"UMR", "A1"}}).text("LOCK_USR"), "");
    elsewhere("ALTER TABLE M_CM ADD COLUMN NEWER INTEGER"); // a colleague's newer program
    EXPECT_EQ(selectRow("M_CM", {{"UMR", "A1"}}).text("UMR"), "A1");
}

// As it was when notices of two companies shared their items, and a signing key belonged to one company.
TEST_F(DataTest, ALongerKeyIsFilledFromTheHeaders)
{
    db.run("DROP TABLE SIGN_KEY");
    db.run("CREATE TABLE SIGN_KEY (CAID VARCHAR(2), SERIALNO VARCHAR(9), PURPOSE VARCHAR(9), SID VARCHAR(9),"
           " PRIMARY KEY (CAID, SERIALNO, PURPOSE))");
    db.run("INSERT INTO SIGN_KEY VALUES ('DS', '1', 'RECEIVE', NULL), ('DS', '1', 'SIGN', 'S1')");
    for (const char *table : {"M_DNDTL", "M_RVEQPT", "M_QRDTL"})
        db.run(QString("DROP TABLE ") + table);
    db.run("CREATE TABLE M_DNDTL (DN_REFNO VARCHAR(9), SERIALNO VARCHAR(9), OWNER VARCHAR(9), PRIMARY KEY (DN_REFNO, SERIALNO))");
    db.run("CREATE TABLE M_RVEQPT (DN_REFNO VARCHAR(9), ID INTEGER, PRIMARY KEY (DN_REFNO, ID))");
    db.run(
        "CREATE TABLE M_QRDTL (REF_NO VARCHAR(9), QUERY_ITEMNO INTEGER, SUBMITTED INTEGER, PRIMARY KEY (REF_NO, QUERY_ITEMNO))");
    db.run("INSERT INTO M_DNDTL VALUES ('D1', '1', 'ANN')");
    db.run("INSERT INTO M_RVEQPT VALUES ('D1', 1)");
    db.run("INSERT INTO M_QRDTL VALUES ('Q1', 1, 1)");
    insertRows("M_DN", {"RID", "ICR", "DN_REFNO"}, {{"S1", "1", "D1"}, {"S1", "2", "D1"}, {"S2", "1", "D1"}, {"S3", "1", "D2"}});
    insertRows("M_RV", {"RID", "ICR", "DN_REFNO", "SERIAL_NO"}, {{"S1", "1", "D1", "R1"}, {"S1", "2", "D1", ""}});
    insertData("M_QR", {{"REF_NO", "Q1"}, {"SID", "S1"}});
    // Four tables get a longer key. A null can't be part of it, so the SID of the first SIGN_KEY
    // row becomes empty text. The item of D1 is copied for S1 and S2, once each although S1 has
    // two notices, and not for S3, whose notice is D2.
    EXPECT_EQ(createSchema(db), 4);
    EXPECT_EQ(selectRows("SIGN_KEY").values("SID"), QVariantList({"", "S1"}));
    EXPECT_EQ(selectRows("M_DNDTL", {{"OWNER", "ANN"}}).values("RID"), QVariantList({"S1", "S2"}));
    EXPECT_EQ(selectRows("M_RVEQPT").values("SERIAL_NO"), QVariantList({"", "R1"}));
    EXPECT_TRUE(selectRow("M_QRDTL", {{"SID", "S1"}}).toBool("SUBMITTED"));
    EXPECT_EQ(createSchema(db), 0);
}

TEST_F(DataTest, SearchesAndLookUpsGoThroughTheirIndexes)
{
    if (db.isServer())
        db.run("SET enable_seqscan = off"); // or it reads so small a table whole
    // Puts the values into the statement in the order of their question marks, so that it can be
    // explained as it stands; the values must not contain a question mark themselves. The plan is
    // in column 0 on PostgreSQL and in column 3 on SQLite. Upper case makes the index names
    // comparable on both.
    const auto plan = [this](const char *table, const Where &where) {
        QString sql = selectSql(table, where, {}), text;
        for (const QVariant &value : where.values())
            sql.replace(sql.indexOf('?'), 1, "'" + value.toString() + "'");
        for (const Row row : db.read((db.isServer() ? "EXPLAIN " : "EXPLAIN QUERY PLAN ") + sql))
            text += row.text(db.isServer() ? 0 : 3) + "\n";
        return text.toUpper().toStdString();
    };
    EXPECT_THAT(plan("MSG_LOG", {{"UXR", "A1"}}), testing::HasSubstr("MSG_LOG_BY_UXR"));
    EXPECT_THAT(plan("M_CM", Where().like("M_CM.UMR", "A1")), testing::HasSubstr(db.isServer() ? "M_CM_PKEY" : "UMR=?"));
    EXPECT_THAT(plan("M_CNSGNT", Where().like("HSE_REF3", "HOUSE%")), testing::HasSubstr("M_CNSGNT_BY_HSE_REF3"));
}

}
