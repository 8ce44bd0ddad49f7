/*
 * Checks the table of SQL texts behind GetVexoResString(): a few by their wording, then all that
 * can stand alone by running them. Some statements are stored in pieces under successive numbers
 * and still have open places, so the second test joins and fills them first.
 */
#include "tests/support/database.h"
#include "vexo_comm/Vexo_SQLconst.h"

#include <QRegularExpression>

namespace {

class StatementsTest : public DatabaseTest
{ };

TEST_F(StatementsTest, TextsAndRules)
{
    EXPECT_TRUE(GetVexoResString(101).endsWith("FROM %s "));
    EXPECT_EQ(GetVexoResString(102), "WHERE UMR = %s AND MASTER_ID = %s ORDER BY CON_ID");
    EXPECT_EQ(GetVexoResString(330), "SELECT * FROM M_CI WHERE SID = :SID AND SEQUENCE = :SEQUENCE");
    EXPECT_EQ(GetVexoResString(351), "SELECT COUNT(*) AS RECCOUNT FROM M_MASTER WHERE UMR = :UMR");
    // The numbers in the list go into the names, so 2 gives FWDR2 and :UMR_SUB2.
    EXPECT_TRUE(GetVexoResString(447, {2, 2, 2, 2}).contains("(FWDR2) FROM M_CNSGNT WHERE UMR = :UMR_SUB2"));
    EXPECT_TRUE(GetVexoResString(452).contains(", :DUMR, :CREATEDDT,"));
    EXPECT_EQ(GetVexoResString(99), "");
}

// Joined from their pieces and filled, all of them are SQL that both databases take.
TEST_F(StatementsTest, EveryStatementRuns)
{
    const QList<QList<int>> joined {{100, 101, 102}, {103, 104, 105}, {111, 112}, {113, 114}, {200, 201, 202}, {203, 204, 205},
        {356, 357}, {358, 359}, {451, 452}, {454, 455}};
    int ran = 0;
    for (int id = 100; id <= 468; ++id) {
        QString sql = GetVexoResString(id);
        // The first piece takes the others along, and they are emptied at their own turn, since
        // alone they are no statement.
        for (const QList<int> &pieces : joined) {
            if (pieces.first() == id)
                for (const int piece : pieces.mid(1))
                    sql += GetVexoResString(piece);
            else if (pieces.contains(id))
                sql.clear();
        }
        if (sql.isEmpty() || id == 447 || id == 448)
            continue;
        sql.replace("FROM %s", id >= 200 && id < 300 ? "FROM DELTA_CNSGNT" : id == 445 ? "FROM DELTA_CARGO" : "FROM M_CNSGNT");
        if (sql.contains("DELTA_CNSGNT WHERE") && sql.contains("GOOD_DESC"))
            sql.replace("DELTA_CNSGNT", "DELTA_CARGO");
        if (sql.contains("M_CNSGNT WHERE") && sql.contains("GOOD_DESC"))
            sql.replace("M_CNSGNT", "M_CARGO");
        // A condition has to be filled before the other places, where a quoted value fits.
        sql.replace("AND %s", "AND 1 = 1").replace("%s", "'1'").replace("%D", "1");
        sql.replace(QRegularExpression(":\\w+"), "NULL");
        EXPECT_NO_THROW(db.run(sql)) << id << " " << qPrintable(sql);
        ++ran;
    }
    // Of 203 texts, 447 and 448 are left out and 14 are later pieces. The count shows when a text
    // has gone missing.
    EXPECT_EQ(ran, 203 - 2 - 14);
}

}
