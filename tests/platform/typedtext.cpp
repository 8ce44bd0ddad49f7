#include "platform/ui/typedtext.h"
#include "tests/support/database.h"

TEST(TypedText, ALineTakesWhatItsRulesAllow)
{
    LineRules text {.limit = 5}, code {.limit = 5, .upperCase = true, .ascii = true}, whole, weight;
    whole.number = pictureExpression("9(6)");
    weight.number = pictureExpression("9(5)v99");
    struct Case
    {
        const LineRules &rules;
        const char *before, *now; // "|" is the caret
        const char *taken; // without one what was selected is so again
        const char *refusal;
    };
    const Case cases[] = {
        {text, "", "abcdefg|", "abcde|", "TOO_LONG"},
        {text, "abce", "abcde|e", "abcd|e", "TOO_LONG"},
        {text, "a", "a \tb\n|", "a b|", ""},
        {text, "longer", "longx|er", "long|er", "TOO_LONG"},
        {text, "abcd", "abcd  e  |", "abcd |", "TOO_LONG"},
        {text, "abcde", "abcde |", "abcde|", ""},
        {text, "5", "\u202a12\u200b34\ufeff|5", "1234|5", ""}, // pasted with what nobody sees
        {code, "", "nl\u200er|", "NLR|", ""},
        {whole, "", "12\u200e|", "12|", ""},
        {code, "nl", "nlr|", "NLR|", ""},
        {code, "NL", "NL\u00e9|", "NL|", "NOT_TAKEN"},
        {whole, "", " 7 |", "7|", ""},
        {whole, "", "1,250|", "1250|", "NOT_TAKEN"},
        {whole, "12", "1a|2", "1|2", "NOT_TAKEN"},
        {whole, "12", "x|", "12", "NOT_TAKEN"},
        {whole, "12", "12.5|", "12|", "NO_DECIMALS"},
        {whole, "123456", "1234567|", "123456|", "TOO_MANY_DIGITS"},
        {weight, "", "11,200.5|", "11200.5|", "NOT_TAKEN"},
        {weight, "1.25", "1.255|", "1.25|", "TOO_MANY_DIGITS"},
    };
    for (const Case &one : cases) {
        const QString before = QString::fromUtf8(one.before);
        QString now = QString::fromUtf8(one.now);
        const int caret = int(now.indexOf('|'));
        const TypedLine line = one.rules.taken(before, one.rules.cleaned(before, {now.remove('|'), caret}));
        EXPECT_EQ(line.caret < 0 ? line.text : QString(line.text).insert(line.caret, '|'), one.taken) << one.now;
        EXPECT_STREQ(line.refusal ? line.refusal : "", one.refusal) << one.now;
    }
    const TypedLine line = whole.taken("12", {"12.", 3}); // 5 typed behind the refused point doesn't make 125
    EXPECT_EQ(whole.taken("12", {"125", 3, line.point}).text, "12");
}

TEST(Pictures, AllowWhatCanBecomeTheNumber)
{
    const auto picture = pictureExpression("9(4)v99");
    for (const char *good : {"", "-", "12", "1234.", "1234.56", "+.5"})
        EXPECT_TRUE(picture.match(good).hasMatch()) << good;
    for (const char *bad : {"12345", "1.234", "a", "1,5", "1e3"})
        EXPECT_FALSE(picture.match(bad).hasMatch()) << bad;
    EXPECT_TRUE(pictureExpression("u9(10)").match("1234567890").hasMatch());
    for (const char *bad : {"-3", "+3", "3.", "12345678901"})
        EXPECT_FALSE(pictureExpression("u9(10)").match(bad).hasMatch()) << bad;
}

TEST(Dates, ReadAsPeopleWriteThem)
{
    for (const char *text : {"2026/12/04", "2026-12-4", "20261204", "26/12/4", "2026.12.04"})
        EXPECT_EQ(dateFromText(text), QDate(2026, 12, 4)) << text;
    EXPECT_EQ(dateFromText("50/1/1"), QDate(1950, 1, 1));
    for (const char *text : {"", "2026/13/01", "04/12/2026", "2026/12", "202612"})
        EXPECT_FALSE(dateFromText(text).isValid()) << text;
    for (const auto &[text, time] : {std::pair("7:05", QTime(7, 5)), {"19:05", QTime(19, 5)}, {"07:05 pm", QTime(19, 5)},
             {"12:55AM", QTime(0, 55)}, {"12:55PM", QTime(12, 55)}})
        EXPECT_EQ(timeFromText(text), time) << text;
    for (const char *text : {"", "7", "7:5", "24:00", "13:00PM", "00:30AM", "07:60"})
        EXPECT_FALSE(timeFromText(text).isValid()) << text;
}
