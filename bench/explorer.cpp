// What it costs to show 100,000 manifests, and to select all of them.

#include "bench/program.h"
#include "vexo/entry/messagegrid.h"
#include "vexo/entry/vexo_openform.h"

// Fills the list with 100,000 manifests of 20 companies and times opening, sorting, selecting and
// reloading it. The first two are set against loops over comparable queries; the last two are only
// printed, with the number of rights asked. The steps share one window and build on each other:
// sorting needs the opened list, and the reload needs the selection.
int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    BenchProgram program;

    QList<QVariantList> rows;
    const QDateTime day = QDateTime::fromString("2026-01-01T00:00:00", Qt::ISODate);
    // i = 42 gives UMR 6M07CLZI100042, COMPANY2 and a ship's date of 12 February 2026. Five digits
    // are just enough for 99999.
    for (int i = 0; i < 100000; ++i)
        rows << QVariantList {QString("6M07CLZI1%1").arg(i, 5, 10, QChar('0')), QString("COMPANY%1").arg(i % 20), 3,
            "V" + QString::number(i), "Northern Star", "9401233", "1", "I", "1", "9", day.addDays(i % 365), day.addSecs(i * 60),
            "U1"};
    insertRows("M_CM",
        {"UMR", "SID", "STATUS", "MFT_REF_NO", "VESSEL_NAME", "VESSEL_ID", "STATEMENT", "IO_BOUND", "TXPRT_MODE", "MSG_FUNC",
            "SHIP_DATE", "MODIFIEDDT", "MODIFIEDUID"},
        rows);

    Connection::instance().run("ANALYZE"); // a server does so by itself, only later
    TfrmOpenVexoMsg explorer;
    explorer.resize(1000, 700);
    explorer.show();
    compare(
        "open the list of 100,000 manifests", 2,
        [&] {
            // grab() below draws the window into an image, so painting counts as well as reading.
            explorer.showMessages("EMCM01");
            explorer.grab();
        },
        "loop over its query",
        [] {
            QSqlQuery query = bareQuery(
                "SELECT CR_NAME, SID, IO_BOUND, IMPORT, DUPLICATE, MODIFIEDUID, MODIFIEDDT, "
                "TOTALLOCK, LOCK_USR, MFT_REF_NO, SHIP_DATE, STATEMENT, STATUS, UMR, CALL_SIGN, VESSEL_ID, VESSEL_NAME, "
                "MSG_FUNC, "
                "TXPRT_MODE, DECLARE_CODE, SEQUENCE, DUP_UMR FROM M_CM WHERE DELETED = 0 ORDER BY UMR DESC");
            execute(query);
            // 22 is the number of columns named in the query; the two must change together.
            while (query.next())
                for (int i = 0; i < 22; ++i)
                    query.value(i);
        });

    auto *grid = explorer.findChild<MessageGrid *>("wdbgrdOpenFrm");
    const auto sortBy = [grid](const char *field) { grid->sortByColumn(grid->list().columnOf(field), Qt::DescendingOrder); };
    // Sorting by UMR before each run isn't timed. Without it the second run would find the list
    // already sorted by date.
    compare(
        "sort them by the ship's date", 3, [&] { sortBy("SHIP_DATE"); }, "loop over the sorted query",
        [] {
            // About 274 manifests share a date, and UMR settles their order.
            QSqlQuery query =
                bareQuery("SELECT * FROM M_CM WHERE DELETED = 0 ORDER BY SHIP_DATE DESC NULLS LAST, UMR DESC LIMIT 10000");
            execute(query);
            while (query.next())
                for (int i = 0; i < 22; ++i)
                    query.value(i);
        },
        3, [&] { sortBy("UMR"); });

    // Opening and sorting may have asked already. From zero, and with a single run, the count
    // belongs to this one selection.
    program.host.questions = 0;
    const double select = milliseconds([&] { explorer.SelectAllRecord(); }, 1);
    std::printf(
        "%-44s %8.0f ms   rights asked %d times for 20 companies\n", "select all of them", select, program.host.questions);
    std::printf("%-44s %8.0f ms\n", "reload with all of them selected", milliseconds([&] { explorer.refresh(); }, 1));
}
