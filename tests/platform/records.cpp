/*
 * Tests writeRecords(), which turns indented text into rows: a table's name begins a row, and
 * deeper lines give its fields or the rows below it. Rows below take over the keys of those above
 * and number themselves, and the result is the count of rows written. A faulty text is reported
 * with its line and stores nothing.
 */
#include "platform/data/records.h"
#include "platform/data/routines.h"
#include "tests/support/database.h"

using Records = DatabaseTest;

TEST_F(Records, NumbersRowsAndHandsKeysDown)
{
    EXPECT_EQ(writeRecords(R"(
# a manifest
M_CM
  UMR         6M07CLZI100019
  SHIP_DATE   today-3 14:30
  M_MASTER
    MASTER_REF  A
    M_CNSGNT
      CNEE_ADDR1  1 Pier Road,   Hong Kong
  M_MASTER
    MASTER_REF  B
    REMARKS     first line\nsecond line
    M_CNSGNT
      M_CARGO
        GOOD_DESC  Toys
      M_CARGO
        GOOD_DESC  Tools
DELTA_CM
  MSG_ID  EMMT01
  DELTA_MASTER
    MASTER_REF  C
)"),
        9);
    const Row manifest = selectRow("M_CM", {{"UMR", "6M07CLZI100019"}});
    // The header keeps the next free number: two bills were numbered 1 and 2, so 3 follows.
    // CARGO_SEQ works the same way.
    EXPECT_EQ(manifest.toInt("MASTER_SEQ"), 3);
    EXPECT_EQ(manifest.toDateTime("SHIP_DATE"), clockTime(QDate::currentDate().addDays(-3), QTime(14, 30)));
    const Row second = selectRow("M_MASTER", {{"MASTER_REF", "B"}});
    EXPECT_EQ(second.toInt("MASTER_ID"), 2);
    EXPECT_EQ(second.text("REMARKS"), "first line\nsecond line");
    EXPECT_EQ(selectRow("M_CNSGNT", {{"MASTER_ID", 1}}).text("CNEE_ADDR1"), "1 Pier Road,   Hong Kong");
    EXPECT_EQ(selectRow("M_CNSGNT", {{"MASTER_ID", 2}}).toInt("CARGO_SEQ"), 3);
    EXPECT_EQ(selectRow("M_CARGO", {{"GOOD_DESC", "Tools"}}).toInt("CARGO_ID"), 2);
    EXPECT_EQ(selectRow("DELTA_MASTER", {{"MASTER_REF", "C"}}).toInt("ID"), selectRow("DELTA_CM", {}).toInt("ID"));

    // The first remark has no number and the second claims 1 for itself, so the first has to get
    // another.
    writeRecords("M_GQUERY\n RID S1\n ICR 1\n QUERY_REF_NO Q1\n M_GQRMKS\n  REMARKS Whose?\n M_GQRMKS\n  QUERY_ITEMNO 1\n");
    EXPECT_EQ(countRows("M_GQRMKS"), 2); // neither takes the other's number

    // A tab must count as deeper than the two blanks before M_MASTER, or MASTER_REF would not
    // belong to it.
    writeRecords("M_CM\n\tUMR\tTABS\n  M_MASTER\n\tMASTER_REF\tD\n\tM_CNSGNT\n\t\tCNEE_ADDR1\t1 Pier Road\n");
    EXPECT_EQ(selectRow("M_MASTER", {{"UMR", "TABS"}}).text("MASTER_REF"), "D");
    EXPECT_EQ(countRows("M_CNSGNT", {{"UMR", "TABS"}}), 1);
}

TEST_F(Records, ChangesARowThatIsThereAndWritesNothingAfterAFault)
{
    writeRecords("CMPY\n  SID  A\n  NAME  Old\n  CITY  Hong Kong");
    writeRecords("CMPY\n  SID  A\n  NAME  New");
    EXPECT_EQ(selectRow("CMPY", {{"SID", "A"}}).text("NAME"), "New");
    EXPECT_EQ(selectRow("CMPY", {{"SID", "A"}}).text("CITY"), "Hong Kong");

    // The first three texts begin with a valid row B, which must not remain when a later line
    // fails. The line is to be named exactly once in the message.
    for (const auto &[text, fault] :
        {std::pair("CMPY\n  SID  B\nCMPY\n  SIZE  3", "Line 4"), {"CMPY\n  SID  B\nNOTABLE\n  A  1", "Line 3"},
            {"CMPY\n  SID  B\n  ICR_SEQ  many", "Line 3"}, {"SID  B", "Line 1"}}) {
        try {
            writeRecords(text);
            ADD_FAILURE() << text;
        } catch (const Error &error) {
            EXPECT_TRUE(error.text().startsWith(fault) && error.text().count("Line") == 1) << error.what();
        }
        EXPECT_EQ(countRows("CMPY"), 1);
    }
}
