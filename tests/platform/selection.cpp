/*
 * Fills a table view anew and checks that selection, current row and scroll position are found
 * again by what the rows say, not by their numbers. Each case clicks its way to a selection,
 * scrolls, and builds a ListPlace before the model gets its new strings; restore() then runs on
 * the changed model. All results are compared as letters, so a row that has moved still counts as
 * the same one.
 */
#include "platform/ui/selection.h"

#include <QHeaderView>
#include <QScrollBar>
#include <QStringListModel>
#include <QTableView>
#include <QTest>
#include <gtest/gtest.h>

// Each row is a letter. The list shows four of them at once.
TEST(Selection, StaysOverAReload)
{
    const struct
    {
        const char *what;
        int top;
        const char *keys, *after; // clicked: "c" alone, "-f" with Shift, "+h" with Ctrl
        // Handed to restore(). When what was selected is gone, true selects a neighbour if there
        // is one ("c-d" taken leaves "e"), and false selects nothing ("d" taken leaves "").
        bool byUser;
        // The second one shows where the range is anchored: after "e-d" Shift+Down shrinks it to
        // "e", after "d-e" it grows to "def".
        const char *selected, *shifted; // by Shift+Down, which follows
        char current, first; // in sight
        char pointed = 0; // the mouse rests there
    } cases[] {
        {"rows come above", 2, "d-e", "xyabcdefghij", false, "de", "def", 'e', 'c'},
        {"the end of the range is taken", 2, "c-e", "abcdfghij", false, "cd", "cdf", 'd', 'c'},
        {"upwards", 2, "e-d", "abcdefghij", false, "de", "e", 'd', 'c'},
        {"others stay beside the range", 2, "a+d-e", "abcdefghij", false, "ade", "adef", 'e', 'c'},
        {"somebody takes what is selected", 2, "d", "abcefghij", false, "", "ef", 'e', 'c'},
        {"out of sight", 5, "b", "acdefghij", false, "", "cd", 'c', 'f'},
        {"the user takes it", 2, "c-d", "abefghij", true, "e", "ef", 'e', 'a'},
        {"the last", 6, "j", "abcdefghi", true, "i", "i", 'i', 'f'},
        {"all that was in sight", 3, "a", "abchijklmn", false, "a", "ab", 'a', 'h'},
        {"nothing is left", 0, "a", "", true, "", "", '-', '-'},
        {"the row under the mouse stays there", 3, "a", "abcdfghij", false, "a", "ab", 'a', 'c', 'f'},
    };
    for (const auto &one : cases) {
        const auto rows = [](const char *letters) { return QString(letters).split("", Qt::SkipEmptyParts); };
        QStringListModel model(rows("abcdefghij"));
        QTableView list;
        list.setModel(&model);
        list.setSelectionBehavior(QAbstractItemView::SelectRows);
        list.horizontalHeader()->hide();
        list.setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        list.verticalHeader()->setDefaultSectionSize(20);
        // Exactly four rows of 20 fit, as header and scroll bar are out of the way.
        list.setFixedSize(200, 4 * 20 + 2 * list.frameWidth());
        list.show();
        const auto letter = [&](int row) { return row < 0 ? QString("-") : model.index(row).data().toString(); };
        const auto selected = [&] {
            QString letters;
            for (const int row : rowsOf(list.selectionModel()->selection()))
                letters += letter(row);
            return letters;
        };
        // Stays in force for the letters that follow, until the next sign.
        Qt::KeyboardModifiers held;
        for (const char key : QByteArray(one.keys)) {
            const QModelIndex row = model.index(key - 'a');
            if (key == '-' || key == '+') {
                held = key == '-' ? Qt::ShiftModifier : Qt::ControlModifier;
                continue;
            }
            // A row out of sight has its rectangle outside the viewport, where the click would
            // miss it.
            list.scrollTo(row);
            QTest::mouseClick(list.viewport(), Qt::LeftButton, held, list.visualRect(row).center());
        }
        list.verticalScrollBar()->setValue(one.top);
        if (one.pointed) {
            const QPoint mouse = list.visualRect(model.index(one.pointed - 'a')).center();
            QTest::mouseMove(list.windowHandle(), list.viewport()->mapTo(&list, mouse));
            QCursor::setPos(list.viewport()->mapToGlobal(mouse));
            EXPECT_TRUE(QTest::qWaitFor([&] { return list.viewport()->underMouse(); }));
        }

        // Must come before the new strings: they reset the model, which drops selection and
        // current row.
        ListPlace place(list, letter);
        model.setStringList(rows(one.after));
        place.restore(one.byUser);
        EXPECT_EQ(selected(), one.selected) << one.what;
        EXPECT_EQ(letter(list.currentIndex().row()), QString(one.current)) << one.what;
        EXPECT_EQ(letter(list.rowAt(0)), QString(one.first)) << one.what;
        QTest::keyClick(&list, Qt::Key_Down, Qt::ShiftModifier);
        EXPECT_EQ(selected(), one.shifted) << one.what;
    }
}
