/*
 * Tests a search box whose fields are described by a table of criteria. What is filled in becomes
 * a WHERE clause with bound values, and a criterion on another table brings in a join. The fixture
 * puts three ships and three containers into the database, and found() runs the finished query, so
 * the tests judge the rows found and not the SQL text.
 */
#include "commkit/searchbox.h"
#include "platform/ui/dateedit.h"
#include "tests/support/database.h"

#include <QDialog>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>
#include <QVBoxLayout>

namespace {

constexpr Criterion criteria[] = {
    {"value", "", "MFT_REF_NO"},
    {"loose", "", "MFT_REF_NO", Find::Loose},
    {"date", "", "SHIP_DATE", Find::Range},
    {"code", "", "DUPLICATE", Find::Code, "YES_NO"},
    {"user", "", "MODIFIEDUID", Find::Loose, "USERS"},
    {"any", "", "VESSEL_NAME,CALL_SIGN"},
    {"sized", "", "LENGTH(VESSEL_NAME) = 3", Find::Condition, "ONE"},
    {"container", "", "M_CNTNR.CNTNR_NO", Find::Loose},
};
constexpr Join joins[] = {{"M_CNTNR", "M_CM", "UMR", "M_CNTNR.CNTNR_NO"}};

class SearchBoxTest : public DatabaseTest
{
protected:
    const QHash<QString, CodeList> lists {
        {"YES_NO", {{"True", "Yes"}, {"False", "No"}}}, {"USERS", {{"U1", "U1"}}}, {"ONE", {{"1", "one"}}}};
    SearchBox box {{.criteria = criteria, .table = "M_CM", .everywhere = true}, [](const char *key) { return QString(key); },
        [this](const QString &list) { return lists.value(list); }};

    SearchBoxTest()
    {
        // A lies in the last minute of one day and B at the first moment of the next, which tests
        // both ends of a date range. C is empty wherever a search might miss it.
        insertRows("M_CM", {"UMR", "MFT_REF_NO", "SHIP_DATE", "DUPLICATE", "MODIFIEDUID", "VESSEL_NAME", "CALL_SIGN"},
            {{"A", "V1", QDateTime({2026, 12, 24}, {23, 59}), true, "U1", "Sea", "VRXX"},
                {"B", "v12", QDateTime({2026, 12, 25}, {0, 0}), false, "U2", "Sea_1", "SEA"}, {"C", {}, {}, false, {}, {}, {}}});
        insertRows("M_CNTNR", {"UMR", "CNTNR_NO"}, {{"A", "ABCU1"}, {"A", "ABCU2"}, {"B", "XABC"}});
    }
    // Returns the UMR of each row in order. A ship comes once per container when the containers
    // are joined, so "A A B" means two hits for A.
    QString found() const
    {
        const Search search = box.search();
        const Joined others = joined(joins, search);
        QStringList umrs;
        for (const Row row :
            db.read("SELECT M_CM.UMR" + others.columns + " FROM M_CM" + others.tables + search.where.clause() + " ORDER BY 1",
                search.where.values()))
            umrs << row.text("UMR");
        return umrs.join(' ');
    }
};

TEST_F(SearchBoxTest, WhatIsFilledInDecides)
{
    struct Case
    {
        const char *control, *text, *found;
    };
    // Upper and lower case are the same: "V1*" finds V1 and v12. A lone "*" wants some value in an
    // exact field, so C is left out, but a loose field lets C in. dateTo covers its whole day, so
    // 20261224 still finds A at 23:59. U2 is not in the list of users and is searched for all the
    // same.
    constexpr Case cases[] {{"value", "v1", "A"}, {"value", "V1*", "A B"}, {"value", "*", "A B"}, {"value", "*2", "B"},
        {"loose", "*", "A B C"}, {"dateFrom", "2026/12/25", "B"}, {"dateTo", "20261224", "A"}, {"dateTo", "99991231", "A B"},
        {"code", "True", "A"}, {"code", "False", "B C"}, {"user", "U2", "B"}, {"any", "sea", "A B"}, {"any", "Sea_*", "B"},
        {"sized", "1", "A"}, {"container", "abcu1", "A"}, {"container", "*ABC*", "A A B"}, {"container", "*", "A A B C"}};
    for (const Case &one : cases) {
        box.setText(one.control, one.text);
        EXPECT_EQ(found(), one.found) << one.control << " " << one.text;
        box.reset();
    }
    // An empty box finds each ship once: without a container criterion there is no join to repeat
    // A.
    EXPECT_EQ(found(), "A B C");
    // There is no month 13. The mistake surfaces when the search is put together, before any query
    // runs.
    box.setText("dateFrom", "2026/13/1");
    EXPECT_THROW(box.search(), Error);
    EXPECT_TRUE(box.findChild<DateEdit *>("dateFrom") && box.findChild<DateEdit *>("dateTo")); // with a calendar
}

TEST_F(SearchBoxTest, EnterSearchesAndLeavesTheDialogAlone)
{
    QDialog dialog;
    QVBoxLayout layout(&dialog);
    QPushButton restore;
    int searches = 0, restored = 0;
    QObject::connect(&box, &SearchBox::asked, [&] { ++searches; });
    QObject::connect(&restore, &QPushButton::clicked, [&] { ++restored; });
    layout.addWidget(&box);
    layout.addWidget(&restore);
    // Return in a field of a dialog normally presses the default button. The box has to keep the
    // key to itself.
    restore.setDefault(true);
    dialog.show();
    QTest::keyClick(box.findChild<QLineEdit *>("value"), Qt::Key_Return);
    EXPECT_EQ(searches, 1);
    EXPECT_EQ(restored, 0);
    // The layout made the dialog the parent of the box. The box is a member of the fixture, so it
    // must be taken out before the dialog deletes its children.
    box.setParent(nullptr);
}

TEST_F(SearchBoxTest, EnterInAnotherFieldDoesNotSearch)
{
    QDialog dialog;
    QVBoxLayout layout(&dialog);
    QLineEdit other;
    int searches = 0;
    QObject::connect(&box, &SearchBox::asked, [&] { ++searches; });
    layout.addWidget(&box);
    layout.addWidget(&other);
    dialog.show();
    // Buttons in a dialog are autoDefault unless told otherwise, so Return in a foreign field
    // could press the box's search button. It may do so only when that button has the focus.
    QTest::keyClick(&other, Qt::Key_Return);
    EXPECT_EQ(searches, 0);
    auto *search = box.findChild<QPushButton *>();
    search->setFocus();
    QTest::keyClick(search, Qt::Key_Return);
    EXPECT_EQ(searches, 1);
    // Taken back from the dialog, which would otherwise delete a member of the fixture.
    box.setParent(nullptr);
}

}
