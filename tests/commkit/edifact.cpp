/*
 * Tests the translation between flat KEY=value lists and EDIFACT interchanges, which is steered by
 * maps. Whole example files are encoded and compared byte for byte, and some are decoded and
 * encoded again; small maps written in the tests then pin down single rules: repetition, released
 * characters, counters and error codes. Most small cases go through encoded(), which puts the
 * [MSG] heading before the map's items and returns the bytes.
 */
#include "tests/support/edifact.h"
#include "commkit/Transdll_Ex.h"

#include <QDir>
#include <QTemporaryDir>

namespace {

// The colon makes this a path into Qt's compiled-in resources.
const QString maps = ":/data/maps/";
const QDir examples(QString(SOURCE_DIR) + "/tests/commkit/edifact");

FlatList linesOf(const QByteArray &text)
{
    return FlatList::fromFile(text);
}

QByteArray encoded(const QStringList &map, const QByteArray &lines, char charSet = 'A')
{
    QByteArray out;
    EncodeEDI_EX({.charSet = charSet}, EdiMap(QStringList {"[MSG]"} + map), linesOf(lines), out);
    return out;
}

TEST(Edifact, ExamplesComeOutByteForByte)
{
    const QStringList interchanges = examples.entryList({"*.edi"}, QDir::Files, QDir::Name);
    // Without a fixed number, a folder that is missing or empty would pass, as the loop would
    // compare nothing.
    ASSERT_EQ(interchanges.size(), 7);
    for (const QString &file : interchanges) {
        const QString name = file.chopped(4);
        // One buffer for all parts of an interchange; the numbers in the parts' names put them in
        // order.
        QByteArray out;
        const char charSet = contentOf(examples.filePath(file)).at(7); // UNB+UNOA
        for (const QString &part : examples.entryList({name + ".flat", name + ".*.flat"}, QDir::Files, QDir::Name)) {
            const QString map = part == name + ".flat" ? "INTRCHG" : part.section('.', 2, 2); // NAME.05.EMCM01_5.flat
            QString error;
            int segments = 0;
            EXPECT_EQ(ToEDI_EX({.charSet = charSet}, EdiMap(maps + map + ".MAP"), linesOf(contentOf(examples.filePath(part))),
                          out, error, segments),
                0)
                << part.toStdString() << error.toStdString();
        }
        EXPECT_EQ(out, contentOf(examples.filePath(file))) << name.toStdString();
        EXPECT_EQ(findings(out), "") << name.toStdString();
    }
}

// What was decoded makes the same interchange again.
TEST(Edifact, InterchangesAreReadBack)
{
    const QTemporaryDir folder;
    const QString flat = folder.filePath("back.flat"), again = folder.filePath("again.edi");
    for (const char *name : {"acknowledgement", "carrier-information", "query-response"}) {
        const QString original = examples.filePath(QString(name) + ".edi");
        const EdiSyntax syntax {.charSet = contentOf(original).at(7)};
        QString error;
        EXPECT_EQ(FromEDI(syntax, maps + "INTRCHG.MAP", flat, original, error), 0) << error.toStdString();
        // The same map serves both ways, so whatever decoding loses shows up as a difference from
        // the original.
        EXPECT_EQ(ToEDI(syntax, maps + "INTRCHG.MAP", flat, again, error), 0) << error.toStdString();
        EXPECT_EQ(contentOf(again), contentOf(original)) << name;
    }
    QString error;
    EXPECT_EQ(FromEDI({}, maps + "NONE.MAP", flat, again, error), 0x2000);
    EXPECT_TRUE(error.endsWith(":DecodeEDI")) << error.toStdString();
}

// An item reads: counter, M or C, highest number of repeats, then a segment or the name of a
// section. With M, empty segments are written until data turns up, and the first empty one after
// it ends the run: R[2]=b gives RFF+ON', then RFF+ON:B', and no third. With a blank the first is
// written even when empty, and the run ends there; with C an empty one isn't written at all.
TEST(Edifact, ItemsRepeatWhileTheyFindData)
{
    const struct
    {
        QStringList map;
        QByteArray lines, out;
    } cases[] {
        {{"A M 3=RFF+ON:%R[A]%'"}, "R[2]=b", "RFF+ON'RFF+ON:B'"},
        {{"A   3=RFF+ON:%R[A]%'"}, "R[2]=b", "RFF+ON'"},
        {{"A C 3=RFF+ON:%R[A]%'"}, "R[2]=b", ""},
        {{"A M 3=RFF+ON:%R[A]%'"}, "", "RFF+ON'RFF+ON'RFF+ON'"},
        {{"- C 3=RFF+ON:%R%'"}, "R=b", "RFF+ON:B'"},
        {{"- C 1=TDT+20'"}, "", "TDT+20'"}, // nothing to fill in: always written
        // neighbours for the same segment are alternatives
        {{"A M 1=NAD+CZ+%A%'", "A M 1=NAD+CN+%B%'"}, "B=x", "NAD+CN+X'"},
        {{"A M 1=NAD+CZ+%A%'", "B M 1=NAD+CN+%B%'"}, "B=x", "NAD+CZ'NAD+CN+X'"},
        // the outermost counter of a name counts
        {{"A C 2=1", "", "[1]", "A C 2=PAC+%P[A]%'"}, "P[1]=one\nP[2]=two", "PAC+ONE'PAC+ONE'PAC+TWO'PAC+TWO'"},
        {{"A C 9=1", "", "[1]", "- M 1=GID+%G[A]%'", "B C 9=PAC+%P[A,B,2]%'"}, "g[1]=1\np[1,1,2]=a\nP[1,2,2]=b\nG[2]=2",
            "GID+1'PAC+A'PAC+B'GID+2'"},
        {{"- C 1=1", "", "[1]", "- M 1=GID+0'", "- C 1=PAC+%P%'"}, "P=", ""}, // an empty value is none
        {{"- M 1=GID+%#A#yes#no%+%#B##0%'"}, "A=1", "GID+YES+0'"},
    };
    for (const auto &test : cases)
        EXPECT_EQ(encoded(test.map, test.lines), test.out)
            << test.map.join('|').toStdString() << " with " << test.lines.constData();
}

// Character sets differ in what they do to a value. A makes capitals and puts ? before separators,
// so O'Neil+Sons becomes O?'NEIL?+SONS. Y keeps small letters and also releases the asterisk. C
// separates by control characters instead: apostrophe and plus stay as they are, and a control
// character inside the value becomes a space.
TEST(Edifact, ValuesStayValuesAndEmptyElementsFallAway)
{
    const struct
    {
        QString item;
        QByteArray value, out;
        char charSet = 'A';
    } cases[] {
        {"FTX+%V%+'", "A+", "FTX+A?+'"},
        {"FTX+%V%+'", "A?",
            "FTX+A?"
            "?'"},
        {"LOC+9+HKHKG::+X:'", "", "LOC+9+HKHKG+X'"},
        {"NAD+CZ+%V%++'", "", "NAD+CZ'"},
        {"NAD+TEL ?+:%V%'", "", "NAD+TEL ?+'"}, // a separator that the map releases is text
        {"NAD+%V%'", "O'Neil+Sons", "NAD+O?'NEIL?+SONS'"},
        {"NAD+%V%'", "A'BGM+1", "NAD+A?'BGM?+1'", 'B'},
        {"NAD+%V%'", "a:b*c", "NAD+a?:b?*c'", 'Y'},
        {"NAD+%V%'", "\xE9\xBB\x83 a", "NAD+\xE9\xBB\x83 A'"},
        {"NAD+%V%:1'", "O'Neil+\x1D",
            "NAD\x1DO'Neil+ \x1F"
            "1\x1C",
            'C'},
    };
    for (const auto &test : cases)
        EXPECT_EQ(encoded({"- M 1=" + test.item}, "V=" + test.value, test.charSet), test.out) << test.item.toStdString();

    FlatList forged;
    // A line break inside a value would start a new line of the file, and SHIP=N would be read as
    // an entry of its own. Each break becomes one space, \r\n together as well.
    forged.put("NAME", u"A\r\nSHIP=N\nB\r");
    EXPECT_EQ(forged.toFile(), "\xEF\xBB\xBFNAME=A SHIP=N B \r\n");
}

TEST(Edifact, CountsSegmentsOfTheMessageAndMessagesOfTheInterchange)
{
    // The prefixes 1: and 2: assign values to the messages, and section [1] runs once for each.
    // UNT+3 counts UNH, BGM and UNT; the apostrophe in a'UNH is released and adds no segment.
    // UNZ+2 counts the messages.
    EXPECT_EQ(encoded({"- M 1=UNB+%CHARSET%'", "* M 2=1", "- M 1=UNZ+%MSGCOUNT%'", "", "[1]", "- M 1=UNH+%MSGNUM%'",
                          "- M 1=BGM+%V%'", "- M 1=UNT+%SEGCOUNT%'"},
                  "1:V=a'UNH\n2:V=b"),
        "UNB+UNOA'UNH+1'BGM+A?'UNH'UNT+3'UNH+2'BGM+B'UNT+3'UNZ+2'");
    QByteArray out = "earlier'";
    // The segment that was already in the buffer counts too: one earlier and two new ones make 3.
    EXPECT_EQ(EncodeEDI_EX({}, EdiMap(QStringList {"[MSG]", "- M 1=BGM'", "- M 1=DTM'"}), {}, out), 3);
}

TEST(Edifact, FailuresComeBackAsCodeAndText)
{
    const QTemporaryDir folder;
    const auto write = [&](const QString &name, const QByteArray &content) {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
    };
    // An item @V@BODY takes section BODY from the map that the value of V names, here SUB.MAP. X
    // has no value, and its item is optional, so it is passed over.
    write("flat", "V=SUB\r\nW=../SUB\r\n");
    write("SUB.MAP", "[BODY]\r\n- M 1=BGM+%V%'\r\n");
    const struct
    {
        QByteArray map;
        int code;
        QByteArray out;
    } cases[] {
        {"[MSG]\r\n- M 1=@V@BODY\r\n- C 1=@X@BODY", 0, "BGM+SUB'"},
        {"[MSG]\n- M 1=BGM+%V'", 0x2005, {}},
        {"[MSG]\n- M 1=@VBODY", 0x2006, {}},
        {"[MSG]\n- M x=BGM'", 0x2000, {}},
        {"[MSG]\n- M 1=@W@BODY", 0x2000, {}}, // maps lie beside each other, nowhere else
        {"[MSG]\n- M 1=1\n\n[1]\n- M 1=1", 0x2000, {}},
    };
    for (const auto &test : cases) {
        write("M.MAP", test.map);
        // What the case before has written must go, or the check for the file below would say
        // nothing about this run.
        QFile::remove(folder.filePath("edi"));
        // Old text shows whether the call clears it: only 0x2000 comes with a text, the other
        // codes and success leave it empty.
        QString error = "old";
        EXPECT_EQ(ToEDI({}, folder.filePath("M.MAP"), folder.filePath("flat"), folder.filePath("edi"), error), test.code)
            << test.map.constData();
        EXPECT_EQ(error.isEmpty(), test.code != 0x2000) << error.toStdString();
        EXPECT_EQ(QFile::exists(folder.filePath("edi")), test.code == 0);
        EXPECT_EQ(test.code ? QByteArray() : contentOf(folder.filePath("edi")), test.out);
    }
    // A site's own map counts before the program's, also as an include.
    QByteArray out;
    QDir(folder.path()).mkdir("site");
    write("M.MAP", "[MSG]\n- M 1=@V@BODY");
    write("site/SUB.MAP", "[BODY]\n- M 1=BGM+OWN'");
    // M.MAP lies only in the second folder, SUB.MAP in both. The include is looked up from the
    // first folder again, not beside the map that names it.
    EncodeEDI_EX({}, EdiMap("M", {folder.filePath("site"), folder.path()}), linesOf("V=SUB"), out);
    EXPECT_EQ(out, "BGM+OWN'");
    QString error;
    EXPECT_EQ(ToEDI({}, folder.filePath("none.MAP"), folder.filePath("flat"), folder.filePath("edi"), error), 0x2000);
    EXPECT_TRUE(error.endsWith(':')) << error.toStdString();

    int segments = 0;
    Flat2EDI_EX = [](auto &&...) { throw Error("The site's library is broken."); };
    // The hook's exception doesn't fail the call: it returns 0, and the text left by the call
    // before is cleared.
    EXPECT_EQ(ToEDI_EX({}, EdiMap(QStringList {"[MSG]", "- M 1=BGM'"}), {}, out, error, segments), 0);
    EXPECT_EQ(error, "");
    // The hook is global, so later tests would run into it.
    Flat2EDI_EX = nullptr;
}

}
