/*
 * Sends lines of text through LineRules and compares what is left of them, then reads dates and
 * times from text. A typed or pasted line goes through cleaned() and taken(), which give a
 * TypedLine with its text, its caret and the reason for a refusal; plain() and fits() then tell
 * whether the text stands for a value. Input that can be read in two ways, such as 24,5 or a date
 * with the day first, has to come out as no value and never as a wrong one.
 */
#include "platform/ui/typedtext.h"
#include "tests/support/database.h"

TEST(TypedText, ALineTakesWhatItsRulesAllow)
{
    LineRules text {.limit = 5}, code {.limit = 5, .upperCase = true, .ascii = true}, whole, weight;
    // The picture has room for 15 digits, so here the limit of 8 characters refuses: 118250.25 has
    // nine. 18250.000 has nine as well, but fits once its zeros are dropped.
    LineRules kilos {.limit = 8, .number = pictureExpression("9(15)v999")};
    whole.number = pictureExpression("9(6)");
    weight.number = pictureExpression("9(5)v99");
    struct Case
    {
        const LineRules &rules;
        // The text that the field had, and the text that a key or a paste would make of it.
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
        {whole, "", "1,250|", "1,250|", ""},
        {whole, "", "1.250,00|", "1.250,00|", ""},
        {whole, "", "1 250|", "|", "NOT_TAKEN"},
        {whole, "12", "1a|2", "1a|2", ""},
        {whole, "12", "x|", "12", "NOT_TAKEN"},
        {whole, "12", "12.5|", "12|", "NO_DECIMALS"},
        {whole, "123456", "1234567|", "123456|", "TOO_MANY_DIGITS"},
        {weight, "", "11,200.5|", "11,200.5|", ""},
        {weight, "24", "24,5|", "24,5|", ""},
        {weight, "12.34", "12.345|", "12.345|", ""}, // twelve thousand?
        {weight, "0.25", "0.255|", "0.25|", "TOO_MANY_DIGITS"},
        {kilos, "2900", "18250.000|", "18250|", ""}, // pasted over it
        {kilos, "2900", "18250.500|", "18250.5|", ""},
        {kilos, "2900", "18,250.000|", "18,250|", ""},
        {kilos, "2900", "1,825,041.00|", "1825041|", ""},
        {kilos, "123456", "12345CARTONS|", "123456", "NOT_TAKEN"}, // pasted over the last digit
        {kilos, "2900", "118250.25|", "2900", "TOO_MANY_DIGITS"},
        {kilos, "2900", "18 041|", "2900", "NOT_TAKEN"},
        {kilos, "18250", "18250.755|", "18250|", "TOO_MANY_DIGITS"},
        {kilos, "18250", "1825041.00|", "18250|", "TOO_MANY_DIGITS"}, // perhaps pasted behind it
        {kilos, "18250.00", "18250.000|", "18250.00|", "TOO_MANY_DIGITS"}, // typed, and perhaps with a 5 to come
        {weight, "2", "1250.000|", "1250|", ""},
        {weight, "2", "12.500|", "12.500|", ""}, // twelve thousand?
        {weight, "9", "250.000|", "250|", ""},
        {weight, "1,250.50", "1,250.0|", "1,250.0|", ""}, // typed over the decimals, with a 5 to come
        {whole, "2", "1250.000|", "1250|", ""},
    };
    for (const Case &one : cases) {
        const QString before = QString::fromUtf8(one.before);
        QString now = QString::fromUtf8(one.now);
        // Counted while the bar is still in the text, since the bar's own place is the caret's; it
        // is removed only afterwards.
        const int caret = int(now.indexOf('|'));
        const TypedLine line = one.rules.taken(before, one.rules.cleaned(before, {now.remove('|'), caret}));
        // A caret below 0 stands for the former text being selected again, so no bar is put in.
        EXPECT_EQ(line.caret < 0 ? line.text : QString(line.text).insert(line.caret, '|'), one.taken) << one.now;
        EXPECT_STREQ(line.refusal ? line.refusal : "", one.refusal) << one.now;
    }
}

// One key after the other, as a clerk does: what is refused of a whole number comes back when it was a grouped one.
TEST(TypedText, ANumberIsNeverAnotherOneThanWasTyped)
{
    struct Case
    {
        const char *picture, *typed, *shown;
        // Empty where the text stays in the field but is no value that fits.
        const char *value;
    };
    const Case cases[] = {
        {"9(6)", "1,250", "1,250", "1250"},
        {"9(6)", "1250,", "1250,", ""},
        {"9(6)", "12.5", "12", "12"},
        {"9(6)", "1.250", "1.250", ""},
        {"9(6)", "1.250,00", "1.250,00", ""},
        {"9(6)", "12.5,", "12.5,", ""},
        {"9(6)", "1,234,567", "1,234,567", ""}, // too many digits
        {"9(9)v99", "24,5", "24,5", ""},
        {"9(9)v99", "0,125", "0,125", ""},
        {"9(9)v99", "-1,250.5", "-1,250.5", "-1250.5"},
        {"9(9)v99", "12.345,60", "12.345,60", ""},
        {"9(9)v99", "1.250.000", "1.250.000", ""},
        {"9(2)v99", "1.255", "1.25", "1.25"}, // takes no thousands
        {"9(6)", "650 kg", "650kg", "650"},
        {"9(9)v99", "1,250.5 m3", "1,250.5m3", ""},
        {"9(6)", "1 250", "1250", "1250"},
        {"9(6)", "6p50", "6p50", ""},
        {"9(6)", "65o", "65o", ""},
        {"9(6)", "65I", "65I", ""},
        {"9(6)", "6p.5", "6p.5", ""},
        {"9(9)v99", "6k.50", "6k.50", ""},
        {"9(3)", "650kg", "650kg", "650"},
        {"9(6)", "6/50", "6/50", ""},
        {"9(6)", "x65", "65", "65"},
        {"9(6)", "l65", "l65", ""},
        {"9(6)", "12.5kg", "12", "12"},
    };
    for (const Case &one : cases) {
        const LineRules rules {.number = pictureExpression(one.picture)};
        TypedLine line;
        for (const QChar key : QString(one.typed)) {
            const QString before = line.text;
            // The cut of the last step is handed on, so that what was dropped can return. In 9(6),
            // "12.5" is shown as 12, and the comma of "12.5," brings back the point and the 5.
            line = rules.taken(before, {QString(before).insert(line.caret, key), line.caret + 1, line.cut});
        }
        EXPECT_EQ(line.text, one.shown) << one.typed;
        const QString value = rules.plain(line.text);
        EXPECT_EQ(rules.fits(value) ? value : QString(), one.value) << one.typed;
    }
}

TEST(Pictures, AllowWhatCanBecomeTheNumber)
{
    const auto picture = pictureExpression("9(4)v99");
    // A number is matched while it is being typed, so its beginnings must pass as well: a sign
    // alone, or a point without decimals yet.
    for (const char *good : {"", "-", "12", "1234.", "1234.56", "+.5"})
        EXPECT_TRUE(picture.match(good).hasMatch()) << good;
    for (const char *bad : {"12345", "1.234", "a", "1,5", "1e3"})
        EXPECT_FALSE(picture.match(bad).hasMatch()) << bad;
    // With the u the picture takes no sign, and without v no point either.
    EXPECT_TRUE(pictureExpression("u9(10)").match("1234567890").hasMatch());
    for (const char *bad : {"-3", "+3", "3.", "12345678901"})
        EXPECT_FALSE(pictureExpression("u9(10)").match(bad).hasMatch()) << bad;
}

TEST(Dates, ReadAsPeopleWriteThem)
{
    for (const char *text : {"2026/12/04", "2026-12-4", "20261204", "26/12/4", "2026.12.04"})
        EXPECT_EQ(dateFromText(text), QDate(2026, 12, 4)) << text;
    // Without a day to compare with, 50 falls into the last century, while 26 above is 2026.
    EXPECT_EQ(dateFromText("50/1/1"), QDate(1950, 1, 1));
    const QDate today(2026, 12, 25);
    for (const auto &[text, date] : {std::pair("26/12/24", QDate(2026, 12, 24)), {"26.12.27", QDate(2026, 12, 27)},
             {"27/01/05", QDate(2027, 1, 5)}, {"98/05/12", QDate(1998, 5, 12)}, {"2024.12.26", QDate(2024, 12, 26)}})
        EXPECT_EQ(dateFromText(text, today), date) << text;
    // 24.12.26 could be a day of 2024 or of 2026, so it is no date. With the year in four digits
    // the same day is taken above.
    for (const char *text : {"24.12.26", "25.12.26", "05.01.27", "12/05/26"}) // day first
        EXPECT_FALSE(dateFromText(text, today).isValid()) << text;
    // The span reaches from the end of 2024 to the end of 2028, so its years are written 24 to 28,
    // the very days that are left out.
    for (QDate date = today.addYears(-2); date < today.addYears(2); date = date.addDays(1))
        if (date.day() < 24 || date.day() > 28) { // else it may be a year
            EXPECT_EQ(dateFromText(date.toString("yy/MM/dd"), today), date);
        }
    for (const char *text : {"", "2026/13/01", "04/12/2026", "2026/12", "202612"})
        EXPECT_FALSE(dateFromText(text).isValid()) << text;
    // Twelve is the odd hour: 12:55AM becomes 0:55, and 12:55PM stays as it is.
    for (const auto &[text, time] : {std::pair("7:05", QTime(7, 5)), {"19:05", QTime(19, 5)}, {"07:05 pm", QTime(19, 5)},
             {"12:55AM", QTime(0, 55)}, {"12:55PM", QTime(12, 55)}})
        EXPECT_EQ(timeFromText(text), time) << text;
    // 13:00PM and 00:30AM name hours that a clock of twelve hours lacks, and "7:5" has too few
    // digits for its minutes.
    for (const char *text : {"", "7", "7:5", "24:00", "13:00PM", "00:30AM", "07:60"})
        EXPECT_FALSE(timeFromText(text).isValid()) << text;
}
