/*
 * Pins down which texts the value rules accept and what they say about the others. The first test
 * runs pictures such as 9(2)v99 or CCYYMMDD over lists of fitting and failing values, then tries
 * the choice lists. The second checks the wording for characters that can't be sent, and puts a
 * character map of its own into ServerPath for a while.
 */
#include "vexo/validation/formats.h"
#include "commkit/common.h"
#include "tests/support/database.h"

#include <QFile>

namespace {

TEST(FormatsTest, PicturesTakeWhatFitsWhole)
{
    struct
    {
        const char *picture;
        // A value has to fit from end to end: 9(2)v99 takes 12.34, but not 1.234 with its third
        // decimal, nor 12.34 with a line break behind it.
        QStringList fits, fails;
    } const cases[] {
        {"9(2)v99", {"", "+", ".", "12.34", "-1", ".5", "99.99", "12."},
            {"123", "1.234", "1,5", "|5", "1e+05", "12.34\n", "1.2.3"}},
        {"9(13)v99", {"1234567890123.99"}, {"12345678901234"}},
        {"9(5)", {"9(5)"}, {"12345"}},
        {"NNNNNNNN-NNN", {"12345678-A12", "12345678-001"}, {"12345678-a12", "12345678-A12\n", "1234567-001"}},
        {"N", {"a-"}, {"-", ""}},
        {"a*b", {"A/B", "ab"}, {"abc"}},
        {"[a-c]?[!0-9]", {"bxx", "C1z"}, {"dxx", "bx1"}},
        {"HHMM", {"2359", "0000"}, {"2400", "1960", "930"}},
        {"CCYYMMDD", {"20240229"}, {"20250229", "20250230", "2025022"}},
        {"YYMMDD", {"000229"}, {"0002290", "251301"}},
        {"MREFNO", {"AB-12345678"}, {"ABCD-12345678", "ab-12345678", "AB-1234567"}},
        {"AIR_MREFNO", {"A B-12345678", " AB-12345678"}, {"  B-12345678"}},
        {"NON_AIR_MREF", {"ABCDEFGHIJKLMNOPQRST"}, {"-"}},
        {"ChkLoCase", {"CNsHA"}, {"CNSHA", ""}},
        {"XXXXX", {"XXXXX"}, {"CNSHA", "../XX", "XXXX"}},
    };
    for (const auto &[picture, fits, fails] : cases) {
        for (const QString &value : fits)
            EXPECT_TRUE(MatchFormat(value, picture)) << picture << " " << qPrintable(value);
        for (const QString &value : fails)
            EXPECT_FALSE(MatchFormat(value, picture)) << picture << " " << qPrintable(value);
    }
    // An empty value passes with 'O' and fails with 'M'. Case counts, so "i" isn't the choice "I".
    EXPECT_TRUE(MatchChoices('O', "", {"I"}));
    EXPECT_FALSE(MatchChoices('M', "", {"I"}));
    EXPECT_FALSE(MatchChoices('O', "i", {"I"}));
}

TEST_F(DatabaseTest, TextChecksNameTheCharacters)
{
    const QString heading = " has characters that can't be sent: ";
    EXPECT_EQ(ChkEnglish(QString::fromUtf8("a\tbé")), "");
    EXPECT_EQ(ChkEnglish("a\r\nb\x07\n\x07"), heading + "line break, \x07, \x07");
    EXPECT_EQ(ChkEnglish(QString::fromUtf8("\x07 上海")), " must be in English letters");
    // A direction mark and a thin space would show as nothing in the message, so it gives their
    // code points.
    EXPECT_EQ(ChkEnglish(QString::fromUtf8("2345\u200e\u20096789")), heading + "U+200E, U+2009");
    EXPECT_EQ(ChkContactNo("+852 1234-5678 #9"), "");
    EXPECT_EQ(ChkContactNo("12_3?"), heading + "_, ?");

    readCharacterMap();
    EXPECT_EQ(ChkUnicode(QString::fromUtf8("Toys, 玩具。")), "");
    EXPECT_EQ(ChkUnicode("a\nb"), heading + "line break");
    EXPECT_EQ(ChkUnicode(QString::fromUtf8("Toys 🧸")), heading + QString::fromUtf8("🧸"));
    // The map lists code points in hexadecimal, 0041 for A and 0042 for B, so C alone is refused
    // in "ABC".
    QFile map(ServerPath + "vexo_char.map");
    ASSERT_TRUE(map.open(QIODevice::WriteOnly));
    map.write("0041\r\n0042\r\n");
    map.close();
    readCharacterMap();
    EXPECT_EQ(ChkUnicode("ABC"), heading + "C");
    // Read again without the file, or the two-letter map would stay loaded.
    map.remove();
    readCharacterMap();
}

}
