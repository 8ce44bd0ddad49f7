/*
 * Drives the list window and its search panel as a user would, and checks what the list then
 * holds. A test fills tables, sets criteria by the names of their controls and emits asked, which
 * starts the search; closeAsked ends it and brings back the whole list. dckfrmSearch points to the
 * panel while it is open and is null afterwards. Results are read from the grid, from the host's
 * status text or, for the exports, from the saved file. Two tests skip the window and call
 * findMessages directly.
 */
#include "tests/vexo/explorer.h"
#include "vexo/entry/messagegrid.h"
#include "vexo/entry/vexo_openform.h"
#include "vexo/entry/vexo_searchform.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QDir>
#include <QFile>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QStringDecoder>
#include <QTimer>

namespace {

// Members are constructed before the body of the constructor runs, so the window exists before the
// user's row is inserted. The row is there by the time a test opens a panel.
class SearchTest : public ExplorerTest
{
protected:
    SearchTest() { insertData("USR", {{"UID", "U1"}}); }

    TfrmOpenVexoMsg explorer;

    // Shows the type before looking for the panel. An open panel is used again, so what a test
    // left in it still counts.
    TdckfrmSearch &panel(const char *type)
    {
        explorer.showMessages(type);
        if (!dckfrmSearch)
            explorer.find();
        return *dckfrmSearch;
    }
    // Runs one search and returns a column of the rows found, in the order of the list. A message
    // that stands there twice is returned twice.
    QString found(const char *type, const char *control, const QString &text, const char *column = "UMR")
    {
        TdckfrmSearch &search = panel(type);
        // Emptied first, so that what stands in it can't narrow the result. The caller's criterion
        // is set afterwards and may be this same box.
        search.setText(search.messageType() == "EMCM01" ? "cmbxCMModUID" : "cmbxGQRespUID", {});
        search.setText(control, text);
        emit search.asked();
        QStringList values;
        for (const Row row : explorer.findChild<MessageGrid *>()->list().messages())
            values << row.text(column);
        // Clears the criteria for the next call but leaves the rows in the list, where tests go on
        // working with them.
        search.reset();
        return values.join(' ');
    }
};

TEST_F(SearchTest, ManifestsAreFoundByTheStateThatTheUserSees)
{
    // The values combine a state with further bits: 259 is 256 + 3 and is found as 3, while 193 is
    // 192 + 1 and is found as 192. 256 is found as such only when it stands alone.
    insertRows("M_CM", {"UMR", "STATUS"}, {{"A", 3}, {"B", 259}, {"C", 256}, {"D", 193}});
    EXPECT_EQ(found("EMCM01", "cmbxCMStatus", "3"), "B A");
    EXPECT_EQ(found("EMCM01", "cmbxCMStatus", "256"), "C");
    EXPECT_EQ(found("EMCM01", "cmbxCMStatus", "192"), "D");
    EXPECT_EQ(found("EMCM01", "cmbxCMStatus", "512"), "");

    dckfrmSearch->setText("cmbxCMModUID", {});
    dckfrmSearch->setText("cmbxCMStatus", "3");
    emit dckfrmSearch->asked();
    // A no longer meets the criterion, so a refresh has to search again and not just read the old
    // rows anew; B is left.
    updateData("M_CM", {{"STATUS", 7}}, {{"UMR", "A"}});
    explorer.refresh();
    EXPECT_EQ(host.status, "Messages: 1");
    emit dckfrmSearch->closeAsked();
    EXPECT_EQ(host.status, "Messages: 4");
}

TEST_F(SearchTest, ManifestsAreFoundByWhatLiesBelowThem)
{
    insertRows("M_CM", {"UMR"}, {{"A"}, {"B"}, {"C"}});
    insertRows("M_MASTER", {"UMR", "MASTER_ID", "MASTER_REF"}, {{"A", 1, "BL1"}, {"B", 1, "BL2"}});
    // The references stand in the fourth column, and the search by "h1" has to find H1 there in
    // spite of its small letter.
    insertRows("M_CNSGNT", {"UMR", "MASTER_ID", "CON_ID", "HSE_REF4", "TXSHIPMENT"},
        {{"A", 1, 1, "H1", true}, {"B", 1, 1, "H2", false}});
    insertRows("M_CARGO", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID"}, {{"A", 1, 1, 1}, {"B", 1, 1, 1}});
    insertRows("M_DC", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "DC_ID", "PERMIT_NO"}, {{"B", 1, 1, 1, 1, "P_1"}});
    insertRows("M_CNTNR", {"UMR", "CNTNR_NO"}, {{"A", "ABCU1"}, {"A", "ABCU2"}});
    EXPECT_EQ(found("EMCM01", "edtMasterRef", "bl*"), "B A");
    EXPECT_EQ(found("EMCM01", "edtHseRef", "h1"), "A");
    // C has no consignment at all and isn't counted as one without transhipment.
    EXPECT_EQ(found("EMCM01", "cmbxTranshipment", "False"), "B");
    EXPECT_EQ(found("EMCM01", "edtPermitNo", "*_*"), "B");
    EXPECT_EQ(found("EMCM01", "edtPermitNo", "*"), "C B A"); // brings in the permits, no condition
    // A has two matching containers and takes two rows, one for each.
    EXPECT_EQ(found("EMCM01", "edtCntnrNo", "*U*"), "A A");
    explorer.SelectAllRecord();
    EXPECT_EQ(explorer.selected().size(), 1); // found twice, one message
    auto *grid = explorer.findChild<MessageGrid *>();
    // Both rows have the same key. After the refresh the second must be selected again, and
    // neither the first nor both.
    grid->selectRow(1);
    updateData("M_CM", {{"STATUS", 3}}, {{"UMR", "A"}});
    explorer.refresh();
    EXPECT_EQ(grid->selectionModel()->selectedRows().size(), 1);
    EXPECT_EQ(grid->currentIndex().row(), 1);
    emit dckfrmSearch->closeAsked();
    EXPECT_EQ(explorer.selected(), (QList<MessageKey> {{"EMCM01", {"A"}}})); // still, among all
}

TEST_F(SearchTest, QueriesAreFoundWithoutTheirReminders)
{
    // 4097 is 4096 + 1 and 4352 is 4096 + 256. The status 4096 finds the first two, and 0 the
    // third.
    insertRows("M_GQUERY", {"RID", "ICR", "QUERY_REF_NO", "STATUS"},
        {{"R", "1", "QRY0A", 4096}, {"R", "2", "QRY1A", 4097}, {"R", "3", "QR", 4352}});
    panel("EMQU01");
    EXPECT_EQ(host.status, "Messages: 3"); // nobody has answered them yet
    // QRY1A is left out as a reminder, and QR too, which is too short to tell.
    EXPECT_EQ(found("EMQU01", "cmbxQUReminder", "1", "QUERY_REF_NO"), "QRY0A");
    EXPECT_EQ(found("EMQU01", "cmbxQUReminder", "", "QUERY_REF_NO"), "QR QRY0A QRY1A");
    EXPECT_EQ(found("EMQU01", "cmbxQUStatus", "4096", "QUERY_REF_NO"), "QRY0A QRY1A");
    EXPECT_EQ(found("EMQU01", "cmbxQUStatus", "0", "QUERY_REF_NO"), "QR");
}

TEST_F(SearchTest, VouchersOfOneNoticeKeepTheirPlaces)
{
    // The three have the same DN_REFNO, by which they are sorted, so something else must settle
    // their order.
    insertRows("M_RV", {"RID", "ICR", "DN_REFNO"}, {{"S", "1", "D"}, {"S", "2", "D"}, {"S", "3", "D"}});
    for (const char *acknowledged : {"1", "2"}) {
        // Changing a row may change the order in which the database returns equal ones; the
        // vouchers must stay where they were.
        updateData("M_RV", {{"ACKSENT", "2026/05/14 13:45"}}, {{"ICR", acknowledged}});
        EXPECT_EQ(findMessages(messageType("EMRV01"), {}, "DN_REFNO").values("ICR"), QVariantList({"1", "2", "3"}));
    }
}

TEST_F(SearchTest, WhatIsFoundInOneManifestKeepsItsPlaces)
{
    insertData("M_CM", {{"UMR", "A"}});
    insertData("M_MASTER", {{"UMR", "A"}, {"MASTER_ID", 1}});
    insertData("M_CNSGNT", {{"UMR", "A"}, {"MASTER_ID", 1}, {"CON_ID", 1}});
    insertData("M_CARGO", {{"UMR", "A"}, {"MASTER_ID", 1}, {"CON_ID", 1}, {"CARGO_ID", 1}});
    // Both rows belong to the same manifest, so its key can't decide which comes first.
    insertRows("M_SD", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "SD_ID", "DOC_REF"},
        {{"A", 1, 1, 1, 1, "D2"}, {"A", 1, 1, 1, 2, "D1"}});
    EXPECT_EQ(found("EMCM01", "edtDocRef", "*", "DOC_REF"), "D1 D2");
}

TEST_F(SearchTest, EveryCriterionMakesAQuery)
{
    for (const MessageType &type : archivedTypes())
        for (const auto place : {MessageSearchBox::Lists, MessageSearchBox::Archive}) {
            if (place == MessageSearchBox::Lists && QLatin1String(type.code) == QLatin1String("AK"))
                continue; // has no list
            MessageSearchBox box(type.tag, place);
            // Names with qt_ belong to edits inside Qt's own widgets and are no criteria. An edit
            // with a placeholder takes a date, the others a pattern.
            for (const auto *edit : box.findChildren<QLineEdit *>())
                if (!edit->objectName().startsWith("qt_"))
                    box.setText(edit->objectName(), edit->placeholderText().isEmpty() ? "*A" : "2026/12/24");
            // Takes the last entry, since the first may stand for no condition. An empty list
            // gives -1, which selects nothing.
            for (auto *list : box.findChildren<QComboBox *>())
                list->setCurrentIndex(list->count() - 1);
            for (const auto *label : box.findChildren<QLabel *>())
                EXPECT_FALSE(label->text().isEmpty()) << type.code;
            // The tables may be empty: what counts is that the database accepts the statement with
            // all criteria set at once.
            EXPECT_NO_THROW(findMessages(type, box.wanted(), QString(type.aged) + " DESC", 10)) << type.code;
        }
}

TEST_F(SearchTest, ASearchShowsItsColumnsWithoutKeepingThem)
{
    insertRows("M_CM", {"UMR", "VESSEL_ID"}, {{"A", "V1"}});
    auto *grid = explorer.findChild<MessageGrid *>();
    panel("EMCM01").setText("cmbxCMModUID", {});
    dckfrmSearch->setText("edtCMVesselID", "V1");
    emit dckfrmSearch->asked();
    // The criterion brings in its column, so that the user sees why a row was found.
    EXPECT_TRUE(grid->isColumnShown("VESSEL_ID"));
    grid->setInLines("EMCM01", true);
    explorer.refresh();
    // With the rows in lines, a cell holds several fields below each other; the vessel is the
    // second line.
    EXPECT_EQ(grid->list().cell(grid->list().index(0, 1)).text.section('\n', 1, 1), "Vessel ID: V1");
    grid->setInLines("EMCM01", false);
    explorer.refresh();
    grid->horizontalHeader()->resizeSection(grid->list().columnOf("UMR"), 300); // the layout is kept now
    emit dckfrmSearch->closeAsked();
    // The width was stored while the extra column was shown, and the column must not have been
    // stored with it.
    EXPECT_FALSE(grid->isColumnShown("VESSEL_ID"));
}

TEST_F(SearchTest, TheOrderOfItsBillsAndContainersEndsWithASearch)
{
    // Each column gives another order: BAC by manifest reference, BCA by container and CAB by
    // consignor. The letters therefore tell by which one the list is sorted.
    insertRows("M_CM", {"UMR", "MFT_REF_NO"}, {{"A", "V2"}, {"B", "V1"}, {"C", "V3"}});
    insertRows("M_CNTNR", {"UMR", "CNTNR_NO"}, {{"A", "N3"}, {"B", "N1"}, {"C", "N2"}});
    insertRows("M_MASTER", {"UMR", "MASTER_ID"}, {{"A", 1}, {"B", 1}, {"C", 1}});
    insertRows("M_CNSGNT", {"UMR", "MASTER_ID", "CON_ID", "CNOR_NAME", "HSE_REF1"},
        {{"A", 1, 1, "P2", "H"}, {"B", 1, 1, "P3", "H"}, {"C", 1, 1, "P1", "H"}});
    auto *grid = explorer.findChild<MessageGrid *>();
    const auto shown = [&] {
        QString umrs;
        for (int row = 0; row < grid->list().rowCount(); ++row)
            umrs += grid->list().message(row).text("UMR");
        return umrs;
    };
    const auto sortBy = [&](const char *column) { grid->sortByColumn(grid->list().columnOf(column), Qt::AscendingOrder); };
    explorer.showMessages("EMCM01");
    sortBy("MFT_REF_NO");
    EXPECT_EQ(shown(), "BAC");
    panel("EMCM01").setText("cmbxCMModUID", {});
    dckfrmSearch->setText("edtCntnrNo", "N*");
    emit dckfrmSearch->asked();
    sortBy("CNTNR_NO");
    EXPECT_EQ(shown(), "BCA");
    // N0 goes before N1, so A now stands first and, with N3, last.
    insertData("M_CNTNR", {{"UMR", "A"}, {"CNTNR_NO", "N0"}});
    explorer.refresh();
    EXPECT_EQ(shown(), "ABCA");
    explorer.find(); // narrows it
    // Matches all three manifests, so a changed order could only come from losing the sort by
    // container.
    dckfrmSearch->setText("edtCMManifestRef", "V*");
    emit dckfrmSearch->asked();
    EXPECT_EQ(shown(), "ABCA");
    deleteData("M_CNTNR", {});
    explorer.refresh();
    EXPECT_TRUE(grid->isColumnShown("CNTNR_NO")); // for the click that sorts it the other way
    emit dckfrmSearch->closeAsked();
    // The container column goes with the search, and the sort chosen before it applies again.
    EXPECT_EQ(shown(), "BAC");
    panel("EMCM01").setText("cmbxCMModUID", {});
    dckfrmSearch->setText("edtCnorName", "P*");
    emit dckfrmSearch->asked();
    sortBy("CNOR_NAME");
    EXPECT_EQ(shown(), "CAB");
    dckfrmSearch->setText("edtCnorName", {});
    dckfrmSearch->setText("edtHseRef", "H"); // reads the consignors, too, but doesn't show them
    emit dckfrmSearch->asked();
    // Without the consignor column the list can't stay sorted by it and returns to the manifest
    // reference.
    EXPECT_EQ(shown(), "BAC");
    grid->saveLayouts();
    ListLayouts stored;
    stored.load();
    // Sorting by a column of the search must not reach the stored layout; only the first choice is
    // kept.
    for (const ColumnLine &line : stored.lines("EMCM01"))
        EXPECT_EQ(line.sort, line.field == "MFT_REF_NO" ? "ASC" : "") << qPrintable(line.field);
}

TEST_F(SearchTest, EscapeClosesWhatWasOpenedLast)
{
    // The popup and the key presses need a window that is shown.
    explorer.show();
    auto *states = panel("EMCM01").findChild<QComboBox *>("cmbxCMStatus");
    states->showPopup();
    QTest::keyClick(states->view(), Qt::Key_Escape);
    EXPECT_FALSE(states->view()->isVisible());
    // The first Escape is used up by the popup; the panel closes with the second.
    ASSERT_TRUE(dckfrmSearch);
    QTest::keyClick(states, Qt::Key_Escape);
    EXPECT_FALSE(dckfrmSearch);
}

TEST_F(SearchTest, AListIsSavedAsItIsShown)
{
    insertRows("M_CM", {"UMR", "STATEMENT", "IMPORT", "LOCK_USR", "VESSEL_NAME"}, {{"A", "2", true, "U2;", "Star; \"North\""}});
    // The delimiter is stored as the number of its character; 59 is the semicolon.
    data.parameters["EXPORT_OPTION/CSV_DELIMITER"] = "59";
    explorer.showMessages("EMCM01");
    auto &grid = *explorer.findChild<MessageGrid *>();
    const QString path = folder.filePath("list.csv");
    ExportSearchResult(grid, path);
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray bytes = file.readAll();
    // The byte order mark of UTF-16 in little endian. The decoder below drops it, so the first
    // line starts with its heading.
    EXPECT_TRUE(bytes.startsWith("\xff\xfe"));
    const QStringList lines = QString(QStringDecoder(QStringDecoder::Utf16LE)(bytes)).split("\r\n");
    EXPECT_TRUE(lines.at(0).startsWith("Function;Statement;UMR;")) << qPrintable(lines.at(0));
    EXPECT_TRUE(lines.at(1).startsWith(";II;A;")) << qPrintable(lines.at(1));
    // The name contains the delimiter and quotes, so the cell is quoted and the quotes in it are
    // doubled.
    EXPECT_TRUE(lines.at(1).contains("\"Star; \"\"North\"\"\""));
    EXPECT_THROW(ExportSearchResult(grid, folder.filePath("none/list.csv")), Error);
}

TEST_F(SearchTest, AListIsSavedWhole)
{
    constexpr int more = 10001; // than a list shows at first
    QList<QVariantList> rows;
    for (int n = 0; n < more; ++n)
        rows << QVariantList {n};
    insertRows("M_CM", {"UMR"}, rows);
    ExportPath = folder.path() + "/";
    explorer.showMessages("EMCM01");
    auto *grid = explorer.findChild<MessageGrid *>();
    grid->setInLines("EMCM01", true); // which would break the file
    panel("EMCM01").setText("cmbxCMModUID", {});
    emit dckfrmSearch->asked();
    const MessageAnswers answers;
    QTimer::singleShot(0, qApp, [] {
        auto *dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
        dialog->findChild<QLineEdit *>("fileNameEdit")->setText("whole.csv");
        dialog->accept();
    });
    emit dckfrmSearch->exportAsked();
    QFile file(folder.filePath("whole.csv"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    // The heading and 10001 rows each end with one line break. Cells with several lines would
    // raise the count.
    EXPECT_EQ(QString(QStringDecoder(QStringDecoder::Utf16LE)(file.readAll())).count("\r\n"), 1 + more);
    EXPECT_EQ(grid->model()->columnCount(), 3); // the list itself stays so
    // Saving reads the missing row for the file alone; the list still shows its 10000.
    EXPECT_EQ(grid->list().rowCount(), more - 1);
    emit dckfrmSearch->closeAsked();
    // Follows the link that loads the rest. The new manifest then makes 10002 rows, so the list
    // isn't cut back when it follows.
    emit explorer.findChild<QLabel *>("lblMore")->linkActivated({});
    insertData("M_CM", {{"UMR", more}});
    explorer.follow();
    EXPECT_EQ(grid->list().rowCount(), more + 1);
    // The path outlives the test and would lead later ones to a folder that is gone.
    ExportPath.clear();
}

TEST_F(SearchTest, AListGetsAFreeNameAndItsEnding)
{
    ExportPath = folder.filePath("out/");
    QDir().mkpath(ExportPath);
    const QString today = "CM" + QDate::currentDate().toString("yyyyMMdd");
    // Takes the numbers 01 to 09, so the next name proposed ends in 0A.
    for (int n = 1; n <= 9; ++n)
        saveFile(ExportPath + today + "0" + QString::number(n) + ".csv", "before");
    explorer.showMessages("EMCM01");
    const MessageAnswers answers;
    // The first round removes the folder while the dialog is open, so saving fails. The second
    // finds no folder, gets 01 proposed again, and must create the folder to save.
    for (const bool lost : {true, false}) {
        QString proposed;
        QTimer::singleShot(0, qApp, [&] {
            auto *dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            auto *name = dialog->findChild<QLineEdit *>("fileNameEdit");
            proposed = name->text();
            name->setText("report.txt");
            dialog->accept();
            if (lost)
                QDir(ExportPath).removeRecursively();
        });
        exportList(*explorer.findChild<MessageGrid *>(), &explorer);
        EXPECT_EQ(proposed, today + (lost ? "0A.csv" : "01.csv"));
        // The ending is added to a name that has another one, not put in its place.
        const QString file = ExportPath + "report.txt.csv";
        EXPECT_TRUE(answers.messages().last().startsWith("The list was " + QString(lost ? "not " : "") + "saved as " + file));
        EXPECT_EQ(QFile::exists(file), !lost);
    }
    ExportPath.clear();
}

}
