// What only other modules call.
#include "commkit/offered.h"
#include "tests/support/database.h"
#include "tests/support/edifact.h"

#include <QDir>
#include <QImage>
#include <QPainter>
#include <QRegularExpression>
#include <QTest>
#include <sys/stat.h>

namespace {

class OfferedTest : public DatabaseTest
{ };

TEST_F(OfferedTest, TextsAreWhatTheirCallersExpect)
{
    const QString list = "a;b;c", marked = "Total {B,9}12{} items";
    // Titles are counted from 1, so title 2 of a;b;c is b. Past the end NewUserTitle falls back to
    // the last title, while AssignUserTitle leaves the list as it was. PadL also shortens: 12345
    // in 3 places loses its right end and becomes 123.
    const std::pair<QString, const char *> cases[] {{PadR("AB", 4), "AB  "}, {PadL("12345", 3), "123"},
        {PadLChar("7", '0', 3), "007"}, {FillStr("1.234.567", '.', ','), "1,234,567"}, {UserTitle(list, ';', 2), "b"},
        {NewUserTitle(list, ';', 2), "b"}, {NewUserTitle(list, ';', 5), "c"}, {AssignUserTitle(list, "X", ';', 2), "a;X;c"},
        {AssignUserTitle(list, "X", ';', 4), "a;b;c"}, {MyTextOutOrgText(marked), "Total 12 items"}};
    for (const auto &[text, expected] : cases)
        EXPECT_EQ(text, expected);
}

TEST_F(OfferedTest, MarkedTextStaysInItsCell)
{
    // The image is larger than the cell on all four sides, so text that runs over the cell's edge
    // still lands on pixels that extent() looks at.
    const QRect cell(20, 10, 160, 40);
    // Paints one text on a fresh white image with a blue pen, so that unmarked text comes out
    // blue. The pen has to be blue again afterwards, whatever colour the marks used.
    const auto paint = [&](const QString &marked, int line, bool plain = true) {
        QImage image(200, 60, QImage::Format_RGB32);
        image.fill(Qt::white);
        QPainter painter(&image);
        painter.setPen(Qt::blue);
        MyTextOut(painter, cell, line, marked, plain, false);
        EXPECT_EQ(painter.pen().color(), QColor(Qt::blue));
        return image;
    };
    // The columns in which something is red or blue: "first-last".
    const auto extent = [&](const QImage &image, bool red) {
        // 0 stands for "no such colour". It can't be mistaken for a real column, because the cell
        // starts at 20 and a pixel outside it fails the check below.
        int first = 0, last = 0;
        for (int x = 0; x < image.width(); ++x)
            for (int y = 0; y < image.height(); ++y)
                if (const QColor c = image.pixelColor(x, y); c != Qt::white && (red ? c.red() > c.blue() : c.blue() > c.red())) {
                    EXPECT_TRUE(cell.contains(x, y)) << x << " " << y;
                    first = first ? first : x;
                    last = x;
                }
        return std::pair(first, last);
    };
    // The mark covers just the 12, so the red columns must lie between the blue of "Total" and the
    // blue of "items".
    const QImage total = paint("Total {9}12{} items", 1);
    const auto red = extent(total, true), blue = extent(total, false);
    EXPECT_LT(blue.first, red.first);
    EXPECT_LT(red.first, red.second);
    EXPECT_LT(red.second, blue.second);
    // A brace that starts no mark takes up no room: both texts end in the same column, give or
    // take one pixel.
    EXPECT_NEAR(extent(paint("Total { 12", 1), false).second, extent(paint("Total  12", 1), false).second, 1); // no mark
    EXPECT_GT(extent(paint("{B,9}Total", 1), true).second, extent(paint("{9}Total", 1), true).second);
    EXPECT_EQ(paint("Total", 0, false), paint("{B,12}Total", 0));
    // Both halves together are too wide for the cell. The first must still be drawn past the
    // middle instead of being dropped as a whole.
    const auto cut = extent(paint(QString(15, 'M') + "{9}" + QString(15, 'M'), 1), false);
    EXPECT_GT(cut.second, cell.center().x());
    // Fifty letters fill the cell, so nothing of the marked M after them may show, and extent()
    // finds no red.
    EXPECT_EQ(extent(paint(QString(50, 'M') + "{9}M", 1), true).first, 0);
}

TEST_F(OfferedTest, FilesAreCopiedWholeAndDeletedWithoutTheirLinksTargets)
{
    const QString base = folder.filePath("base/"), from = GetTmpDir("from", base), to = GetTmpDir("to", base);
    EXPECT_TRUE(QRegularExpression("/base/from\\d{5}$").match(from).hasMatch()) << from.toStdString();
    // Nobody but the owner may list or enter the new folder.
    EXPECT_FALSE(QFile::permissions(from) & (QFile::ReadGroup | QFile::ExeGroup | QFile::ReadOther | QFile::ExeOther));
    EXPECT_TRUE(GetTmpDir("x", "").startsWith(GetTempDirectory()));

    const auto write = [](const QString &path, const char *text) { EXPECT_EQ(saveFile(path, text), ""); };
    for (const char *name : {"/one", "/two", "/.hidden"})
        write(from + name, "new");
    write(to + "/one", "old");
    EXPECT_TRUE(QDir(from).mkdir("sub"));
    // With true, a file that is already in the target stays and the copying still succeeds: "one"
    // keeps "old". Hidden files are copied, subfolders aren't.
    EXPECT_TRUE(CopyAllFiles(from, to, true));
    EXPECT_EQ(contentOf(to + "/one") + contentOf(to + "/two") + contentOf(to + "/.hidden"), "oldnewnew");
    EXPECT_FALSE(QFile::exists(to + "/sub"));
    // Here the last argument means the reverse of the one in CopyAllFiles: true replaces an
    // existing file, false refuses.
    EXPECT_FALSE(CopyAFile(from + "/one", to + "/one", false));
    EXPECT_TRUE(CopyAFile(from + "/one", to + "/one", true));
    EXPECT_EQ(contentOf(to + "/one"), "new");
    // One link leads to a folder and one to a file, both outside the tree that is deleted below.
    // Their targets have to outlive it.
    EXPECT_TRUE(QFile::link(to, from + "/sub/link") && QFile::link(to + "/one", from + "/three"));
    EXPECT_FALSE(CopyAllFiles(from, to)); // whose file it is nobody knows

    QString error;
    const QString kept = from + "/sub/kept";
    write(kept, "");
    // A file that its owner can't write stops the deletion, and the error names it.
    QFile::setPermissions(kept, QFile::ReadOwner);
    DeleteTree(from, error);
    EXPECT_EQ(error, "Error in deleting file " + kept);
    QFile::setPermissions(kept, QFile::ReadOwner | QFile::WriteOwner);
    // With a slash at its end the path leads through the link into the target folder. The last
    // check shows that the files there survive this call too.
    DeleteTree(from + "/sub/link/", error);
    DeleteTree(from, error);
    DeleteTree(from, error); // there is nothing left
    EXPECT_EQ(error, "");
    EXPECT_FALSE(QFile::exists(from));
    EXPECT_EQ(QDir(to).entryList(QDir::Files), QStringList({"one", "two"}));
}

TEST_F(OfferedTest, ProgramsAreStartedWithoutAShell)
{
    // A shell would replace $HOME even inside the double quotes. The file appears under exactly
    // this name only if the command is split without one.
    const QString text = folder.filePath("text"), made = folder.filePath("a b; $HOME");
    // It may be executed but is neither a binary nor a script with a "#!" line, so the system
    // refuses to run it.
    saveFile(text, "no program", QFile::ReadOwner | QFile::ExeOwner);
    const struct
    {
        QString command;
        int result;
        QString error;
    } cases[] {{"touch \"" + made + "\"", 33, "as before"}, {folder.filePath("none") + " x", 2, "The program wasn't found."},
        {folder.filePath("none/none"), 3, "The program's folder wasn't found."},
        {text, 11, "The file is no program that can run here."}, {folder.path(), 5, "The program can't be started (error 5)."}};
    for (const auto &one : cases) {
        // A start that succeeds must leave the caller's text alone, which is why the first case
        // expects "as before".
        QString error = "as before";
        EXPECT_EQ(RunExec(one.command, error), one.result) << one.command.toStdString();
        EXPECT_EQ(error, one.error);
    }
    // RunExec doesn't wait for the program to end, so the file may turn up a little later.
    EXPECT_TRUE(QTest::qWaitFor([&] { return QFile::exists(made); }));

    const QScopedValueRollback program(ProgramPath, folder.filePath("program/"));
    makeFolder(ProgramPath);
    QString error;
    // ProgramPath holds no QUICKFIX.EXE yet, so the result 2 shows that the one in ServerPath is
    // not used in its place.
    saveFile(ServerPath + "QUICKFIX.EXE", "#!/bin/sh\n", QFile::ReadOwner | QFile::ExeOwner); // where colleagues can write
    EXPECT_EQ(RunQuickfix("1", "2", "3", error), 2);
    // The script makes a file named after its own path, the number of its arguments and the second
    // of them. "QUICKFIX.EXE 3two words" therefore proves that three arguments arrived and that
    // the blank split none.
    saveFile(text, "#!/bin/sh\ntouch \"$0 $#$2\"\n", QFile::ReadOwner | QFile::ExeOwner);
    EXPECT_TRUE(CopyAFile(text, ProgramPath + "QUICKFIX.EXE", false));
    EXPECT_GT(RunQuickfix("1", "two words", "3", error), 30);
    EXPECT_TRUE(QTest::qWaitFor([&] { return QFile::exists(ProgramPath + "QUICKFIX.EXE 3two words"); }));
    EXPECT_NE(GetOSPlatform(), "");
}

}
