/*
 * Tests the message lists as a user meets them: which columns appear and how they are stored, what
 * stays selected and in sight after a reload, and what cells, tips and names say. Rows go into the
 * database first; then showMessages() of an explorer reads them, and the tests examine its
 * MessageGrid or trigger actions in its menus, after sending the menu its aboutToShow signal.
 * Where no window is needed, they use a MessageList or call functions such as messageName()
 * directly. Column layouts pass from one explorer to the next through USR_CUST in the USR row.
 */
#include "commkit/sectionlist.h"
#include "tests/vexo/explorer.h"
#include "vexo/entry/messagegrid.h"
#include "vexo/entry/vexo_openform.h"
#include "vexo/message/msgsubject.h"

#include <QAbstractItemView>
#include <QAction>
#include <QApplication>
#include <QHeaderView>
#include <QHelpEvent>
#include <QMenu>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QSignalSpy>
#include <QToolTip>

namespace {

TEST_F(ExplorerTest, ColumnsAreKeptForTheUser)
{
    // OTHER is no layout of a list; writing the layouts must leave such a section as it is.
    insertData("USR", {{"UID", "U1"}, {"USR_CUST", "[OTHER]\r\nA=1\r\n"}});
    insertData("M_QR", {{"SID", ""}, {"REF_NO", "Q1"}, {"UMR", "A1"}});
    const auto stored = [] { return TSectionList(selectRow("USR", {}).text("USR_CUST")); };
    {
        // The explorer ends with this block, so the checks below see what it has left in the
        // database.
        TfrmOpenVexoMsg explorer;
        explorer.showMessages("EMQR01");
        auto *columns = explorer.findChild<QMenu *>("mntmColumns");
        emit columns->aboutToShow();
        columns->findChild<QAction *>("miUMR")->trigger();
    }
    EXPECT_EQ(stored().ReadString("LANG", "UserLanguage", ""), "en");
    EXPECT_EQ(stored().ReadString("OTHER", "A", ""), "1");
    QStringList lines;
    // A stored line reads field=caption,width,shown,order. Captions may hold commas, so the last
    // three parts are counted from the right: a line for UMR that ends in ,18,False, becomes
    // UMR,18,False, with an empty order.
    for (const QString &line : stored().ReadSection("EMQR01"))
        lines << line.section('=', 0, 0) + "," + line.section(',', -3);
    EXPECT_EQ(lines,
        QStringList({"LOCK_USR,3,True,", "RESPONSE_IND,24,True,", "REF_NO,21,True,", "SID,21,True,", "STATUS,12,True,",
            "SHIP_STATUS,20,True,", "CONTACT_PERSON,16,True,", "UMR,18,False,"}));

    // Lists that weren't opened here get a section too. mid(1, 4) passes over the first heading
    // and takes the next four; splitting at \n leaves a \r on them, which is removed before the
    // comparison.
    const QStringList sections = selectRow("USR", {}).text("USR_CUST").split("\n").filter("[");
    EXPECT_EQ(sections.mid(1, 4).join("").remove('\r'), "[LANG][EMCI01][EMMD01][EMOA01]");

    // A caption that holds a comma doesn't shift what follows it; a width that is no number is forgotten.
    updateData("USR", {{"USR_CUST", "[EMQR01]\r\nREF_NO=Ref, no.,30,True,ASC\r\nSID=Company,x,True,\r\n"}}, {});
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMQR01");
    const auto *grid = explorer.findChild<MessageGrid *>();
    EXPECT_TRUE(grid->isColumnShown("REF_NO"));
    EXPECT_TRUE(grid->isColumnShown("SID"));
    EXPECT_FALSE(grid->isColumnShown("UMR"));
    // The comma in the caption of REF_NO makes five parts of its value instead of four; ASC
    // reaches the header if the last part is taken as the order.
    EXPECT_EQ(grid->horizontalHeader()->sortIndicatorOrder(), Qt::AscendingOrder);
}

// Switches a list between its usual columns and a layout of three columns with several lines to a
// cell. What the user has set up in the usual one must come back from the database unchanged.
TEST_F(ExplorerTest, MessagesStandInSeveralLinesWhereTheUserWantsIt)
{
    const QDate today = QDate::currentDate();
    insertData("USR", {{"UID", "U1"}});
    insertData("M_GQUERY",
        {{"RID", "R"}, {"ICR", "I1"}, {"UMR", "A1"}, {"VERSION", 2}, {"QUERY_REF_NO", "Q1"}, {"DUE_DATE", today},
            {"OFFICER_NAME", "Yip"}, {"TXPRT_MODE", "1"}, {"MFT_REF_NO", "V1"}, {"VESSEL_ID", "9"}});
    // The same action switches the layout on and, when triggered again, off.
    const auto choose = [](TfrmOpenVexoMsg &explorer) {
        auto *columns = explorer.findChild<QMenu *>("mntmColumns");
        emit columns->aboutToShow();
        columns->findChild<QAction *>("miInLines")->trigger();
    };
    const auto titleOf = [](TfrmOpenVexoMsg &explorer) {
        return explorer.findChild<MessageGrid *>()->model()->headerData(0, Qt::Horizontal).toString();
    };
    QString columns;
    {
        TfrmOpenVexoMsg explorer;
        explorer.showMessages("EMQU01");
        auto *grid = explorer.findChild<MessageGrid *>();
        grid->setColumnWidth(grid->list().columnOf("UMR"), 333);
        grid->showColumns({"RID"}, false); // the place of the subject
        grid->horizontalHeader()->moveSection(5, 0);
        grid->saveLayouts();
        // Taken before the switch, and compared once this explorer has gone and again after a
        // second one has switched back.
        columns = TSectionList(selectRow("USR", {}).text("USR_CUST")).ReadSection("EMQU01").join('\n');
        choose(explorer);
        // The other layout has just had one column hidden and its sixth moved to the front; these
        // three must be visible and in their own order all the same.
        for (const int column : {0, 1, 2}) {
            EXPECT_FALSE(grid->isColumnHidden(column)) << column;
            EXPECT_EQ(grid->horizontalHeader()->visualIndex(column), column);
        }
        grid->sortByColumn(0, Qt::AscendingOrder);
        const Cell party = grid->list().cell(grid->list().index(0, 0)), query = grid->list().cell(grid->list().index(0, 1));
        EXPECT_EQ(party.text, "R\nICR: I1");
        EXPECT_EQ(query.text.count('\n'), 3) << qPrintable(query.text);
        for (const char *part : {"Q1", "A1 (Ver. 2)", "V1", "9"})
            EXPECT_TRUE(query.text.contains(part)) << part;
        // A reply that is due today already counts as overdue. The cell names the part of its text
        // that this concerns, here the date alone.
        EXPECT_EQ(query.overdue, today.toString("yyyy/MM/dd"));
        EXPECT_EQ(query.marks, QStringList("overdue"));
        updateData("M_GQUERY", {{"DUE_DATE", {}}, {"VERSION", 0}, {"OFFICER_NAME", "Senior Superintendent Alexander Wong"}}, {});
        explorer.refresh();
        const QString officer = grid->list().cell(grid->list().index(0, 2)).text;
        // Lines break between words: the 24 characters of "Superintendent Alexander" still fit,
        // the 29 with "Wong" don't. section() keeps the first three lines and ignores what may
        // follow.
        EXPECT_EQ(officer.section('\n', 0, 2), "Officer: Senior\nSuperintendent Alexander\nWong");
        const Cell undated = grid->list().cell(grid->list().index(0, 1));
        EXPECT_TRUE(undated.text.contains("A1  Received")) << qPrintable(undated.text);
        // Without a date the label takes its place as the overdue part. It has to occur in the
        // text letter for letter.
        EXPECT_EQ(undated.overdue.trimmed(), "Reply due:");
        EXPECT_TRUE(undated.text.contains(undated.overdue));
    }
    EXPECT_EQ(TSectionList(selectRow("USR", {}).text("USR_CUST")).ReadSection("EMQU01").join('\n'), columns);
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMMD01");
    EXPECT_NE(titleOf(explorer), "Recipient");
    explorer.showMessages("EMQU01");
    EXPECT_EQ(titleOf(explorer), "Recipient");
    choose(explorer);
    EXPECT_NE(titleOf(explorer), "Recipient");
    // This explorer knows the width of 333, the hidden RID and the moved column from the database
    // alone, and must write the same section again.
    explorer.findChild<MessageGrid *>()->saveLayouts();
    EXPECT_EQ(TSectionList(selectRow("USR", {}).text("USR_CUST")).ReadSection("EMQU01").join('\n'), columns);
}

// The one menu item miHSE_REF1 governs five columns, which must come back in the order 1 to 5
// after being stored hidden.
TEST_F(ExplorerTest, HouseReferencesComeBackInTheirOrder)
{
    insertData("M_RV", {{"RID", "R"}, {"ICR", "I1"}, {"HSE_REF1", "A"}});
    QStringList references;
    for (const bool again : {false, true}) { // a new explorer reads what the other one has stored
        TfrmOpenVexoMsg explorer;
        explorer.showMessages("EMRV01");
        auto *grid = explorer.findChild<MessageGrid *>();
        auto *columns = explorer.findChild<QMenu *>("mntmColumns");
        // The first explorer shows the columns and hides them again before storing; the second has
        // to bring them back.
        for (const bool shown : again ? QList {true} : QList {true, false}) {
            emit columns->aboutToShow();
            if (auto *item = columns->findChild<QAction *>("miHSE_REF1"); item->isChecked() != shown)
                item->trigger();
        }
        grid->saveLayouts();
        const QHeaderView *header = grid->horizontalHeader();
        // Goes by place on the screen; logicalIndex() turns a place into the column's number in
        // the layout, which moving doesn't change. In the first round again is false, so nothing
        // is collected.
        for (int place = 0; again && place < header->count(); ++place)
            if (const QString field = grid->list().layout()->columns.at(header->logicalIndex(place)).field;
                field.startsWith("HSE_REF") && !header->isSectionHidden(header->logicalIndex(place)))
                references << field.right(1);
    }
    EXPECT_EQ(references.join(""), "12345");
}

// One of these four rows belongs in the list: A2 is another type of message, A3 has a hidden SID,
// and A4 is deleted.
TEST_F(ExplorerTest, ListsLeaveOutWhatIsElsewhere)
{
    insertRows("DELTA_CM", {"MSG_ID", "SID", "UMR", "DELETED"},
        {{"EMDL01", "S1", "A1", false}, {"EMMT01", "S1", "A2", false}, {"EMDL01", "S2", "A3", false},
            {"EMDL01", "S1", "A4", true}});
    data.hidden = {"S2"};
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMDL01");
    const MessageList &list = explorer.findChild<MessageGrid *>()->list();
    ASSERT_EQ(list.rowCount(), 1);
    EXPECT_EQ(list.message(0).text("UMR"), "A1");
    EXPECT_EQ(host.status, "Messages: 1");
}

TEST_F(ExplorerTest, AReloadKeepsWhatWasSelected)
{
    insertRows("M_QR", {"REF_NO", "UMR", "SID"}, {{"Q1", "A"}, {"Q2", "B"}, {"Q3", "C"}, {"Q4", "D"}});
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMQR01"); // by UMR, the last first
    auto *grid = explorer.findChild<MessageGrid *>();
    EXPECT_EQ(explorer.selected(), QList<MessageKey>({{"EMQR01", {"Q4", ""}}}));
    grid->select({MessageKey {"EMQR01", {"Q2", ""}}});
    // BB sorts between C and B, so Q2 moves from row 2 to row 3 and Q5 takes its old place; a
    // selection kept by row number would now be on Q5.
    insertData("M_QR", {{"SID", ""}, {"REF_NO", "Q5"}, {"UMR", "BB"}});
    explorer.refresh();
    EXPECT_EQ(explorer.selected(), QList<MessageKey>({{"EMQR01", {"Q2", ""}}}));
    grid->sortByColumn(grid->list().columnOf("REF_NO"), Qt::AscendingOrder);
    EXPECT_EQ(explorer.selected(), QList<MessageKey>({{"EMQR01", {"Q2", ""}}}));
    auto *sort = explorer.findChild<QMenu *>("mntmSort");
    emit sort->aboutToShow();
    sort->actions().at(2)->trigger(); // the reference again, the other way round
    EXPECT_EQ(grid->list().message(0).text("REF_NO"), "Q5");
    grid->sortByColumn(grid->list().columnOf("REF_NO"), Qt::AscendingOrder);
    // Its successor takes the place of a message that has gone.
    updateData("M_QR", {{"DELETED", true}}, {{"REF_NO", "Q2"}});
    explorer.refresh();
    EXPECT_EQ(explorer.selected(), QList<MessageKey>({{"EMQR01", {"Q3", ""}}}));
    // Where somebody else took it, a key that is pressed now would reach the wrong one.
    updateData("M_QR", {{"DELETED", true}}, {{"REF_NO", "Q3"}});
    // follow() clears the selection in the very case where refresh() has just moved it on to the
    // next message.
    explorer.follow();
    EXPECT_EQ(explorer.selected(), QList<MessageKey>());
}

TEST_F(ExplorerTest, WhatOthersDoComesIntoSight)
{
    QList<QVariantList> rows;
    for (int i = 100; i < 200; ++i)
        rows << QVariantList {QString::number(i), "S1"};
    insertRows("M_CM", {"UMR", "SID"}, rows);
    TfrmOpenVexoMsg explorer;
    explorer.resize(600, 300);
    explorer.show();
    explorer.showMessages("EMCM01");
    auto *grid = explorer.findChild<MessageGrid *>();
    // Created after showMessages(), so that the first reading isn't counted; from here on a reset
    // means that the list was read again.
    QSignalSpy read(grid->model(), &QAbstractItemModel::modelReset);
    explorer.follow();
    EXPECT_EQ(read.size(), 0); // nothing is new
    insertData("M_CM", {{"UMR", "200"}, {"SID", "S1"}});
    explorer.follow();
    // The highest UMR comes first, so 200 goes on top. A list that stands at its top stays there
    // and shows the new row, while the selection stays with 199, now in row 1.
    EXPECT_EQ(grid->verticalScrollBar()->value(), 0);
    EXPECT_EQ(explorer.selected(), QList<MessageKey>({{"EMCM01", {"199"}}}));

    grid->verticalScrollBar()->setValue(40); // who reads there stays there
    grid->selectRow(45);
    insertData("M_CM", {{"UMR", "201"}, {"SID", "S1"}});
    explorer.follow();
    // The new row on top pushes the others down by one, so the bar goes from 40 to 41 to keep the
    // same rows in sight.
    EXPECT_EQ(grid->verticalScrollBar()->value(), 41);
    explorer.find();
    insertData("M_CM", {{"UMR", "202"}, {"SID", "S1"}});
    // Taken after the insert but before follow(), so it is the old count, which must not grow
    // after find().
    const int found = grid->list().rowCount();
    explorer.follow();
    EXPECT_EQ(grid->list().rowCount(), found);
}

TEST_F(ExplorerTest, NamesLeaveOutWhatIsEmpty)
{
    insertData("DELTA_CM", {{"MSG_ID", "EMMT01"}, {"SID", "S1"}, {"CR_BR", "87654321-000"}, {"VERSION", 2}});
    // Version 2 isn't mentioned, as it goes with a UMR and there is none yet.
    EXPECT_EQ(messageName("EMMT01", selectRow("DELTA_CM", {})), "Empty Container Message: S1, carrier 87654321-000");
    for (const QString comma : {"，", "、", "،"}) { // as translations write it
        const QString language = QStringLiteral("comma%1").arg(comma.at(0).unicode());
        makeFolder(ServerBasePath + "Lang/" + language);
        // SEPARATOR tells where the pieces of KEY_DETAILS divide, and replace() puts the same
        // comma into both lines. Of the five pieces, the first and the carrier have a value; the
        // UMR piece and the last two drop out along with their commas.
        const QString keyDetails = QStringLiteral("KEY_DETAILS=: %s, UMR %s, carrier %s, %s, %s\nSEPARATOR=, \n");
        saveFile(ServerBasePath + "Lang/" + language + "/vexo_common.lng", QString(keyDetails).replace(",", comma).toUtf8());
        // Puts the former language back at the end of each round; the names after the loop are
        // expected in English.
        const QScopedValueRollback spoken(gsUserLang, language);
        EXPECT_EQ(messageName("EMMT01", selectRow("DELTA_CM", {})),
            QStringLiteral("Empty Container Message: S1%1 carrier 87654321-000").arg(comma));
    }
    updateData("DELTA_CM",
        {{"UMR", "A1"}, {"TXPRT_MODE", "1"}, {"MFT_REF_NO", "V7"}, {"IO_BOUND", "I"},
            {"SHIP_DATE", QDate(2026, 12, 24).startOfDay()}, {"VESSEL_NAME", "Star"}},
        {});
    EXPECT_EQ(messageName("EMMT01", selectRow("DELTA_CM", {})),
        "Empty Container Message: S1, UMR A1 version 2, carrier 87654321-000, Ocean, voyage V7, Inbound, arriving 2026/12/24, "
        "vessel Star");
    insertData("M_CM", {{"UMR", "A2"}, {"DUPLICATE", true}, {"DUP_UMR", "A1"}});
    EXPECT_EQ(subjectOf("EMCM01", manifest()).subject, "Copy of cargo manifest A1   UMR: A2");
    insertData("M_ACK", {{"RID", "S1"}, {"ICR", "1"}, {"UMR", "A1"}});
    EXPECT_EQ(messageName("AK", selectRow("M_ACK", {})), "Acknowledgement (UMR : A1)");
}

TEST_F(ExplorerTest, CellsSayWhatTheMessageIs)
{
    const QDateTime today = QDate::currentDate().startOfDay();
    const QString day = today.toString("yyyy/MM/dd");
    for (const char *lock : {"U2", "U3", "M_CI_TOTAL_S"})
        lockElsewhere(lock);
    insertData("M_CM",
        {{"UMR", "A1"}, {"STATEMENT", "2"}, {"MSG_FUNC", "4"}, {"SHIP_DATE", today}, {"STATUS", 0x300}, {"LOCK_USR", "U2;U3;"},
            {"IMPORT", true}, {"DUP_UMR", "A0"}});
    // The first query is due today and overdue, the second is due tomorrow and isn't yet, and the
    // third is due today but replied, so it has no icon there either. 34200 seconds after midnight
    // is 09:30.
    insertRows("M_GQUERY", {"RID", "ICR", "UMR", "VERSION", "DUE_DATE", "STATUS", "RECEIVEDDT"},
        {{"R", "1", "A1", 2, today, 0, today.addSecs(34200)}, {"R", "2", "A1", 0, today.addDays(1), 0, {}},
            {"R", "3", "A1", 0, today, esReplied, {}}});
    insertData("M_ACK_DR", {{"SID", ""}, {"REF_NO", "D1"}, {"STATUS", 7}});
    insertData("DELTA_CM", {{"MSG_ID", "EMDL01"}, {"SID", "S"}, {"STATUS", 1}, {"REFUSAL", "Bill 7"}}); // it is being corrected
    insertData(
        "M_QR", {{"SID", "S"}, {"REF_NO", "Q1"}, {"STATUS", SetGenStatus(gsUndelivered, 3)}, {"REFUSAL", "No such mailbox"}});
    // LOCK_USR names a user here too, but TOTALLOCK outranks it: the icon is locked.
    insertData("M_CI",
        {{"SID", "S"}, {"OCEAN_MODE", true}, {"AIR_MODE", true}, {"TOTALLOCK", true}, {"LOCK_USR", "U2;"},
            {"STATUS", SetGenStatus(gsSE, 3)}, {"REFUSAL", "Segment 7"}});
    const struct
    {
        const char *type;
        int row;
        const char *column;
        QString text;
        // An empty icon means that the cell must have none. The tip is a part to look for, and an
        // empty part is found in any text, so cases without one don't check the tip.
        const char *icon, *tip = "";
    } cases[] {
        {"EMCM01", 0, "STATEMENT", "II", ""},
        {"EMCM01", 0, "MSG_FUNC", "Amendment", ""},
        {"EMCM01", 0, "SHIP_DATE", day, ""},
        {"EMCM01", 0, "STATUS", "Detained", "detained"},
        {"EMCM01", 0, "LOCK_USR", "", "in-use-many"},
        {"EMCM01", 0, "IMPORT", "", "duplicate"},
        {"EMCM01", 0, "MODIFIEDDT", "", ""},
        {"EMQU01", 0, "UMR", "A1 v.2", ""},
        {"EMQU01", 0, "DUE_DATE", day, "overdue"},
        {"EMQU01", 0, "RECEIVEDDT", day + " (09:30)", ""},
        {"EMQU01", 1, "UMR", "A1", ""},
        {"EMQU01", 1, "DUE_DATE", today.addDays(1).toString("yyyy/MM/dd"), ""},
        {"EMQU01", 2, "STATUS", "", "replied"},
        {"EMQU01", 2, "DUE_DATE", day, ""},
        {"EMDR01", 0, "ACK_DATE", " (00:00)", ""},
        {"EMDR01", 0, "STATUS", "Signed", "signed"},
        {"EMQR01", 0, "STATUS", "Undelivered", "undelivered", "\nNo such mailbox"},
        {"EMCI01", 0, "STATUS", "Syntax error", "error", "sign it again.\nSegment 7"},
        {"EMDL01", 0, "STATUS", "Prepared", "prepared", "It came back: Bill 7"},
        {"EMCI01", 0, "OCEAN_MODE", "Ocean, Air", ""},
        {"EMCI01", 0, "LOCK_USR", "", "locked"},
    };
    MessageList list;
    for (const auto &one : cases) {
        if (list.messageType() != one.type)
            list.open(listType(one.type), {}, Qt::AscendingOrder);
        const Cell cell = list.cell(list.index(one.row, list.columnOf(one.column)));
        EXPECT_EQ(cell.text, one.text) << one.type << " " << one.column;
        EXPECT_EQ(cell.icon, one.icon) << one.type << " " << one.column;
        EXPECT_TRUE(cell.tip.contains(one.tip)) << qPrintable(cell.tip);
    }
    // The last case has left another list open. The row of A1 itself says nothing of queries; it
    // shares its UMR with the rows in M_GQUERY.
    list.open(listType("EMCM01"), {}, Qt::AscendingOrder);
    EXPECT_EQ(list.cell(list.index(0, list.columnOf("UMR"))).marks, QStringList({"queried", "detained"}));
}

TEST_F(ExplorerTest, FourLinesHoldWhatTheOtherLayoutShows)
{
    const QDateTime day = QDate(2026, 12, 24).startOfDay();
    // Date and time are two fields that must come out as one text: the day from RELEASE_DATE, and
    // 09:30 from the 34200 seconds in RELEASE_TIME.
    insertData("M_RV", {{"RID", "R"}, {"ICR", "1"}, {"RELEASE_DATE", day}, {"RELEASE_TIME", day.addSecs(34200)}});
    insertData("DELTA_CM", {{"MSG_ID", "EMDL01"}, {"SID", "S"}, {"TXPRT_MODE", "4"}, {"MFT_REF_NO", "CX1"}});
    insertData("M_CM", {{"UMR", "A"}, {"VESSEL_NAME", "Star\nof the\r\nSea"}});
    const auto details = [](const char *type) { return subjectOf(type, selectRow(messageType(type).table, {})).details; };
    EXPECT_TRUE(details("EMRV01").contains("2026/12/24 (09:30)")) << qPrintable(details("EMRV01"));
    EXPECT_TRUE(details("EMDL01").contains("Air  Flight: CX1")) << qPrintable(details("EMDL01"));
    MessageList list;
    list.open(listType("EMCM01"), {}, Qt::AscendingOrder);
    EXPECT_EQ(list.cell(list.index(0, list.columnOf("VESSEL_NAME"))).text, "Star of the Sea");
}

TEST_F(ExplorerTest, NoManifestIsBegunWhereTheyComeInFiles)
{
    // With both parameters set, a new message can't be begun in EMCM01 but still can in EMMT01.
    data.parameters = {{"DIRECT_SUBMIT/VEXO", "TRUE"}, {"VEXO/NO_FULL_MANIFEST", "TRUE"}};
    TfrmOpenVexoMsg explorer;
    explorer.show();
    for (const char *type : {"EMCM01", "EMMT01"}) {
        explorer.showMessages(type);
        emit explorer.findChild<MessageGrid *>()->customContextMenuRequested({});
        auto *menu = explorer.findChild<QMenu *>("pmunRcd");
        EXPECT_EQ(menu->findChild<QAction *>("mntmRcdNew")->isEnabled(), QLatin1String(type) != QLatin1String("EMCM01"));
        menu->close();
    }
}

TEST_F(ExplorerTest, TheMouseMayRestAnywhereInAList)
{
    insertData("M_CM", {{"UMR", "A1"}, {"LOCK_USR", "U2;"}});
    lockElsewhere("U2");
    TfrmOpenVexoMsg explorer;
    explorer.resize(900, 400);
    explorer.show();
    explorer.showMessages("EMCM01");
    auto *grid = explorer.findChild<MessageGrid *>();
    // The event goes to the viewport, as visualRect() counts in its coordinates. sendEvent()
    // returns when the event has been handled, so the tip can be read at once.
    const auto tipAt = [&](const QPoint &at) {
        QHelpEvent rest(QEvent::ToolTip, at, grid->viewport()->mapToGlobal(at));
        QApplication::sendEvent(grid->viewport(), &rest);
        return QToolTip::text();
    };
    EXPECT_NE(tipAt(grid->visualRect(grid->list().index(0, grid->list().columnOf("LOCK_USR"))).center()), "");
    // A single row leaves this corner empty, so there is no valid index under the mouse.
    EXPECT_NO_THROW(tipAt(grid->viewport()->rect().bottomRight())); // below the last row
}

TEST_F(ExplorerTest, ATextIsPaintedAlsoWhereTheFontHasGrownBeyondItsRow)
{
    for (const char *reference : {"Q1", "Q2", "Q3", "QQQQ"})
        insertData("M_QR", {{"SID", "S"}, {"REF_NO", reference}});
    TfrmOpenVexoMsg explorer;
    explorer.resize(900, 400);
    explorer.show();
    explorer.showMessages("EMQR01");
    auto *grid = explorer.findChild<MessageGrid *>();
    grid->setFont(QFont(grid->font().family(), 30));
    const auto picture = [&](int row) {
        return grid->viewport()->grab(grid->visualRect(grid->list().index(row, grid->list().columnOf("REF_NO")))).toImage();
    };
    // The two rows hold different references, so equal pictures would mean that no text was
    // painted.
    EXPECT_NE(picture(1), picture(3)); // both have the same background
}

TEST_F(ExplorerTest, EveryListNamesItsColumnsAndShowsItsCells)
{
    for (const ListType &list : listTypes()) {
        const Table &table = Catalogue::instance().table(messageType(list.code).table);
        // One row with a null for each column of the table, so show() is tried on empty values.
        const Rows rows(table, {QVariantList(table.columns.size())});
        for (const ListColumn &column : list.columns) {
            EXPECT_FALSE(columnName(list.code, column.field).isEmpty()) << list.code << " " << column.field;
            // A column that is no field of the table gives a negative index; its name is checked,
            // but it has no value to show.
            const int field = rows.indexOf(column.field);
            if (field >= 0) {
                EXPECT_NO_THROW(column.show(rows.at(0), field)) << list.code << " " << column.field;
            }
        }
        // The menu is a text of field names divided by spaces; a | among them is no field and
        // needs no name.
        for (const QString &field : QString(list.menu).split(' ', Qt::SkipEmptyParts))
            EXPECT_TRUE(field == "|" || !columnName(list.code, field).isEmpty()) << list.code << " " << qPrintable(field);
    }
}

}
