/*
 * Tests option pages from opening to saving: the choice of ports, the patterns that narrow it, and
 * the settings for file exchange. The fixture fills the PORT table, builds the pages into a tab
 * widget and opens the one for ports. The tests then change widgets as a user would, call
 * validate() or save(), and look at the error or at what the database holds. A page has to be
 * opened before it is changed, since open() reads the state its fields start from.
 */
#include "commkit/checklist.h"
#include "commkit/modulepage.h"
#include "tests/support/database.h"
#include "vexo/entry/vexo_Options.h"
#include "vexo_comm/vexo_common.h"

#include <QDir>
#include <QLineEdit>
#include <QPushButton>
#include <QTabWidget>
#include <QTest>

TEST(Patterns, StarsStandForAnything)
{
    for (const char *pattern : {"", "sing*", "*pore", "S*GAP*E", "S*POR*GAP*E", "*", "singapore"})
        EXPECT_TRUE(matchesPattern("SINGAPORE", pattern)) << pattern;
    // Without a star the pattern has to cover the whole text, so SINGAPOR falls short; *sing would
    // have to match its end.
    for (const char *pattern : {"SINGAPOR", "*sing", "S*X*E"})
        EXPECT_FALSE(matchesPattern("SINGAPORE", pattern)) << pattern;
}

class PortsPage : public DatabaseTest
{
protected:
    PortsPage()
    {
        for (const char *code : {"CNSHA", "HKHKG", "SGSIN", "NLRTM", "JPTYO"})
            insertData("PORT", {{"LANG_ID", "en"}, {"PORT", code}, {"LOCATION", code}, {"PERSONALIZED", code[0] == 'H'}});
        // A second row for the same port. A choice has to reach both languages, and chosen()
        // counts rows, so CNSHA counts twice.
        insertData("PORT", {{"LANG_ID", "pt"}, {"PORT", "CNSHA"}});
        for (ModulePage *one : addPages(optionPages, &tabs))
            if (one->objectName() == "frmVexoOptions")
                page = one;
        page->open({});
    }
    int chosen() { return countRows("PORT", {{"PERSONALIZED", true}}); }
    QTabWidget tabs;
    ModulePage *page = nullptr;
};

TEST_F(PortsPage, ChoosesPortsForAllLanguagesOrNoneAtAll)
{
    auto *code = page->findChild<QLineEdit *>("edtPortCode");
    code->insert("*S*");
    auto *list = page->findChild<CheckList *>("wdbgrdPort");
    for (const char *keys : {" ", "J "}) { // CNSHA, twice: no letter leads to JPTYO
        QTest::keyClicks(list, keys);
        // One character stands for one item: HKHKG first, as it was chosen already, then CNSHA.
        // The first space ticks CNSHA and the second clears it; the pattern *S* doesn't shorten
        // the value.
        EXPECT_EQ(list->value(), *keys == ' ' ? "11000" : "10000");
    }
    page->findChild<QPushButton *>("btbtnSelectAll")->click(); // CNSHA and SGSIN
    page->findChild<CheckList *>("wdbgrdPort")->item(0)->setCheckState(Qt::Unchecked); // HKHKG, by a statement of its own
    refuse("UPDATE", "PORT", "NEW.PORT = 'HKHKG'");
    EXPECT_THROW(page->save({}), Error);
    // CNSHA and SGSIN must not stay chosen when the statement for HKHKG fails; the one row left is
    // HKHKG, as at the start.
    EXPECT_EQ(chosen(), 1) << "all or nothing";
    allow("PORT");
    page->save({});
    EXPECT_EQ(chosen(), 3); // CNSHA in both languages
    page->open({});
    code->clear();
    page->findChild<CheckList *>("wdbgrdPort")->setValue("00000");
    page->save({});
    EXPECT_EQ(chosen(), 0);
    page->open({});
    // With none chosen at opening, the items stand by code: CNSHA, HKHKG, JPTYO, NLRTM, SGSIN. The
    // 0 is NLRTM.
    page->findChild<CheckList *>("wdbgrdPort")->setValue("11101");
    page->save({});
    EXPECT_EQ(chosen(), 5); // all but NLRTM
    EXPECT_EQ(countRows("PORT", {{"PORT", "NLRTM"}, {"PERSONALIZED", true}}), 0);
}

// Two workstations have the options open at once.
TEST_F(PortsPage, ALateSaveKeepsWhatAColleagueHasChanged)
{
    TVexo_common common;
    aVexo_common = &common;
    const Where customs {{"SID", "GOVERNMENT"}, {"SRVC_ID", "VEXO"}};
    insertData("EMAILS", {{"SID", "GOVERNMENT"}, {"SRVC_ID", "VEXO"}, {"EMAIL", "old@customs.example"}});
    insertData("SERVICES", {{"SRVC_ID", "VEXO"}, {"IMPORT_DIR", "In"}, {"EXPORT_DIR", "Out"}, {"ERROR_DIR", "Out"}});
    for (const char *name : {"NewIn", "Out"})
        QDir().mkpath(ServerBasePath + name);
    data.setParameter("SYSTEM", "COMM_ID", "ENG");
    auto *files = tabs.findChild<ModulePage *>("frmVexoFiles");
    files->open({});
    // From here on the colleague changes what the page has already read; saving must not write the
    // older values back.
    data.setParameter("SYSTEM", "COMM_ID", "BIG5");
    data.setParameter("AUTOMATION", "AUTOIMPORT", "TRUE");
    updateData("EMAILS", {{"EMAIL", "new@customs.example"}}, customs);
    updateData("SERVICES", {{"EXPORT_DIR", "Sent"}}, {{"SRVC_ID", "VEXO"}});
    // insert() writes at the cursor, here in front of In, which gives NewIn.
    files->findChild<QLineEdit *>("edtImportDir")->insert("New");
    files->validate();
    files->save({});
    EXPECT_EQ(data.parameters["SYSTEM/COMM_ID"] + data.parameters["AUTOMATION/AUTOIMPORT"], "BIG5TRUE");
    EXPECT_EQ(selectRow("EMAILS", customs).text("EMAIL"), "new@customs.example");
    // Both users have changed this one row, so the save may write the edited field but not the
    // whole row.
    const Row service = selectRow("SERVICES", {{"SRVC_ID", "VEXO"}});
    EXPECT_EQ(service.text("IMPORT_DIR") + " " + service.text("EXPORT_DIR"), "NewIn Sent");
    // common ends with this test, and the global pointer must not outlive it.
    aVexo_common = nullptr;
}

TEST_F(PortsPage, ExportsNeverGoWhereImportsComeFrom)
{
    data.setParameter("SYSTEM", "COMM_ID", "ENG");
    insertData("EMAILS", {{"SID", "GOVERNMENT"}, {"SRVC_ID", "VEXO"}, {"EMAIL", "a@customs.example"}});
    insertData("SERVICES", {{"SRVC_ID", "VEXO"}, {"IMPORT_DIR", "In"}, {"EXPORT_DIR", "Out"}, {"ERROR_DIR", "Out"}});
    for (const char *name : {"In/Done", "Out"})
        QDir().mkpath(ServerBasePath + name);
    ASSERT_TRUE(QFile::link(ServerBasePath + "In", ServerBasePath + "Link"));
    auto *files = tabs.findChild<ModulePage *>("frmVexoFiles");
    files->open({});
    // Replaces the whole text of the field, then answers true just for the error that speaks of
    // files coming in again.
    const auto isRefused = [&](const QString &folder) {
        auto *edit = files->findChild<QLineEdit *>("edtExportDir");
        edit->selectAll();
        edit->insert(folder);
        try {
            files->validate();
            return false;
        } catch (const Error &error) {
            return error.text().contains("would come in again");
        }
    };
    // Five spellings of the import folder, among them a link and a full path: what counts is the
    // folder they lead to, not the text.
    for (const QString &same : {QString("In"), QString("In/"), QString("./Out/../In"), QString("Link"), ServerBasePath + "In"})
        EXPECT_TRUE(isRefused(same)) << same.toStdString();
    // A folder below the import folder is allowed; the rule concerns that folder itself.
    for (const char *other : {"Out", "In/Done"})
        EXPECT_FALSE(isRefused(other)) << other;
}
