/*
 * Drives the first of the company pages as a user would and compares what it shows with what lands
 * in the CMPY_VEXO row. Each test opens the page, edits through its child widgets, saves under a
 * key and reads the database again. The fixture's stored() reads the row, not the widget, so it
 * also shows a value that the page left alone.
 */
#include "commkit/fieldrules.h"
#include "commkit/modulepage.h"
#include "commkit/preview.h"
#include "tests/support/database.h"

#include <QComboBox>
#include <QLineEdit>
#include <QSignalSpy>
#include <QSpinBox>
#include <QTabWidget>
#include <QTest>

class CompanyPage : public DatabaseTest
{
protected:
    CompanyPage() { pages = addPages(companyPages, &tabs); }
    ModulePage &page() { return *pages.first(); }
    QSpinBox &sequence() { return *page().findChild<QSpinBox *>("edtUMRSeq"); }
    int stored() { return selectRow("CMPY_VEXO", {{"SID", "ACME"}}).toInt("UMR_SEQ"); }

    QTabWidget tabs;
    QList<ModulePage *> pages;
};

TEST_F(CompanyPage, TheManifestNumberIsWrittenOnlyWhenTheUserChangesIt)
{
    // Four base-36 digits end at 36^4 - 1 = 1679615, shown as ZZZZ.
    insertData("CMPY_VEXO", {{"SID", "ACME"}, {"UMR_SEQ", 36 * 36 * 36 * 36 - 1}});
    page().open("ACME");
    EXPECT_EQ(sequence().text(), "ZZZZ");
    updateData("CMPY_VEXO", {{"UMR_SEQ", 7}}, {{"SID", "ACME"}}); // a colleague takes one meanwhile
    const QSignalSpy changes(&page(), &ModulePage::changed);
    QTest::keyClick(&sequence(), Qt::Key_Return);
    EXPECT_EQ(changes.count(), 0);
    page().findChild<QLineEdit *>("wedtContact1")->insert("Grace Lam");
    // The page still shows ZZZZ, so writing every field here would overwrite the colleague's 7.
    page().save("ACME");
    EXPECT_EQ(stored(), 7);
    EXPECT_EQ(selectRow("CMPY_VEXO", {{"SID", "ACME"}}).text("CONTACT1"), "Grace Lam");
    updateData("CMPY_VEXO", {{"UMR_SEQ", 36 * 36 * 36 * 36 - 1}}, {{"SID", "ACME"}});
    page().open("ACME");
    QTest::keyClick(&sequence(), Qt::Key_Up);
    EXPECT_EQ(sequence().text(), "0001");
    // Stepping up goes from ZZZZ round to 0001, but stepping down stops at 0001.
    sequence().stepDown();
    EXPECT_EQ(sequence().text(), "0001");
    sequence().stepUp();
    page().save("ACME");
    EXPECT_EQ(stored(), 2);
}

TEST_F(CompanyPage, ANewCompanyGetsItsRowAndTheCarriersNumberIsChecked)
{
    page().open("");
    auto *type = page().findChild<QComboBox *>("wdbcmbxCRIDType");
    auto *number = page().findChild<QLineEdit *>("wdbedtCRID");
    const auto choose = [&](const char *code) {
        type->setCurrentIndex(type->findData(code));
        // Setting the index from code doesn't emit activated(), so the signal is sent by hand.
        emit type->activated(type->currentIndex());
    };
    choose("BR");
    number->insert("1234567-A123");
    EXPECT_THROW(page().validate(), Error);
    choose("PS");
    EXPECT_NO_THROW(page().validate());
    page().save("ACME");
    EXPECT_EQ(stored(), 1);

    QStringList printed;
    Report report("Company");
    printParts(report, "ACME");
    EXPECT_TRUE(report.texts().join('\n').contains("Passport"));
}
