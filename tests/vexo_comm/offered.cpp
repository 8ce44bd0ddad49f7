// What only other modules call, and the one thing that a site offers to this program.
#include "commkit/CustDialogs.h"
#include "tests/support/database.h"
#include "vexo_comm/vexo_common.h"

#include <QCoreApplication>
#include <QScopedValueRollback>

namespace {

// Checks functions that take a plain text and give back a code, a check digit or a verdict, where
// callers depend on the exact result. Two of them report a refusal in different ways: one throws
// an error whose text is compared, the other shows a message that is collected. The last test runs
// the same numbers with and without a site's own check, which is found through ProgramPath.
class OfferedTest : public DatabaseTest
{
protected:
    TVexo_common common;
};

TEST_F(OfferedTest, TextsAreWhatTheirCallersExpect)
{
    // Case counts: "ocean" gives no code, and a small m in place of the large one changes the
    // check digit from 7 to 9. A check digit can also be a letter.
    const std::pair<QString, const char *> cases[] {{common.GetTxprtCode("Ocean"), "1"}, {common.GetTxprtCode("River"), "8"},
        {common.GetTxprtCode("ocean"), ""}, {common.GetIOBoundCode("Inbound"), "I"}, {common.GetIOBoundCode("Outbound"), "O"},
        {common.GetIOBoundCode(""), ""}, {GetUMRCheckDigit("6M07CLZI10001"), "7"}, {GetUMRCheckDigit("6m07CLZI10001"), "9"},
        {GetUMRCheckDigit("00000000000009"), "B"}, {GetUMRCheckDigit("0000000000006"), "A"},
        {GetUMRCheckDigit("1000000000000"), "8"}};
    for (const auto &[text, expected] : cases)
        EXPECT_EQ(text, expected);
}

TEST_F(OfferedTest, NumbersFitTheirFormat)
{
    // Puts the three outcomes into one text: empty for accepted, the error's own words if it
    // throws, and "no reason" for a refusal without an error, which no case expects.
    const auto reason = [&](const char *number, bool allowNegative) {
        try {
            return common.IsValidDecFormat(number, "Weight", 4, 2, allowNegative) ? QString() : QString("no reason");
        } catch (const Error &error) {
            return error.text();
        }
    };
    for (const char *number : {"1234", "+1234.56", ".5", ""})
        EXPECT_EQ(reason(number, false), "") << number;
    // The sign takes none of the four places before the point: "-1234.5" fits, "-12345" doesn't.
    EXPECT_EQ(reason("-1234.5", true), "");
    for (const char *number : {"12345", "-1234.5", "12345.1", "1.234", "1.2.3", "1-", "+-1", "1,5"})
        EXPECT_EQ(reason(number, false), "'Weight' do not match format 9(4)v99") << number;
    EXPECT_NE(reason("-12345", true), "");

    const MessageAnswers said;
    for (const char *text : {"", "AB 1", "A-b", "A ", "Ä"})
        EXPECT_TRUE(ChkAlphaNumberic(QString::fromUtf8(text), "Name")) << text;
    EXPECT_FALSE(ChkAlphaNumberic("AB_", "Name"));
    // Exactly one message: the accepted texts before it must have said nothing.
    EXPECT_EQ(said.messages(), QStringList("'AB_': Name may have letters and digits only."));
}

// tests/support/regcheck.cpp rejects what begins with 999.
TEST_F(OfferedTest, ASitesOwnCheckDecidesOnRegistrationNumbers)
{
    const struct
    {
        const char *number;
        bool valid, validWithout;
    } cases[] {{"12345678-001", true, true}, {"00000000-001", false, false}, {"99912345-001", false, true},
        {"99993600-001", true, true}, {"99993799-001", true, true}, {"99993800-001", false, true}, {"99999799-001", true, true},
        {"99999800-001", true, true}, {"9991", false, true}, {"999-1234", true, true}};
    for (const auto &one : cases) {
        // Asked before ProgramPath is changed. The old path comes back at the end of each round,
        // so the next number again starts without the site's check: 99912345-001 is valid here and
        // refused below.
        EXPECT_EQ(IsValidHKBRN(one.number), one.validWithout) << one.number;
        const QScopedValueRollback own(ProgramPath, QCoreApplication::applicationDirPath() + "/../tests/");
        EXPECT_EQ(IsValidHKBRN(one.number), one.valid) << one.number;
    }
}

}
