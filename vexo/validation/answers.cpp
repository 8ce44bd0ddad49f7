// Answers to the customs service: acknowledgements of its notices and vouchers, and query responses.
#include "vexo/validation/tables.h"

namespace rules {

namespace {

// Ties the format rules for CR_ID to one kind of identifier; for the other kinds the number only
// has to be there and pass the character test.
constexpr Check business = of("CR_IDTYPE", is("BR"));

// The test in a rule describes the fault, not the wanted state, and the conditions in braces say
// when it applies. A rule with orElse continues the chain of the rule before it: an empty APP_TYPE
// gives 1100 and not 1101 as well, while "XYZ" gives 1101.
constexpr Rule receipt[] {
    {ACK, "APP_TYPE", {}, blank, "1100"},
    {ACK, "APP_TYPE", {}, isNot("HAH"), "1101", {}, orElse},
    {ACK, "APP_TYPE", {}, english, "APP_TYPE"},
    {ACK, "MSG_FUNC", {}, blank, "1200"},
    {ACK, "MSG_FUNC", {}, isNot("9"), "1201", {}, orElse},
    {ACK, "MSG_FUNC", {}, english, "FUNC"},
    {ACK, "RV_SERIAL", {of("DN_SERIALS", blank)}, blank, "1501"},
    {ACK, "RV_SERIAL", {filled}, english, "RV_SERIAL_NO"},
    {ACK, "CR_ID", {of("CR_IDTYPE", is("HK|PS|TD"))}, blank, "2101"},
    {ACK, "CR_ID", {business}, fitsNot("NNNNNNNN-NNN"), "2102"},
    {ACK, "CR_ID", {business}, rejected, "2103", {}, orElse},
    {ACK, "CR_ID", {}, english, "OPERATION_ID"},
    {ACK, "CR_IDTYPE", {filled}, isNot("BR|HK|PS|TD"), "2151"},
    {ACK, "CR_IDTYPE", {}, english, "OPERATION_ID_TYPE"},
    {ACK, "CR_BRNO", {}, blank, "2200"},
    {ACK, "CR_BRNO", {}, fitsNot("NNNNNNNN-NNN"), "2201", {}, orElse},
    {ACK, "CR_BRNO", {}, rejected, "2202", {}, orElse},
    {ACK, "CR_BRNO", {}, english, "SENDER_BRNO"},
    {ACK, "SID", {}, blank, "2250"},
    {ACK, "CR_CONTACT", {}, blank, "2300"},
    {ACK, "CR_CONTACT", {}, unicode, "CONTACT_PERSON", {}, orElse},
    {ACK, "CR_TEL", {}, blank, "2350"},
    {ACK, "CR_TEL", {}, english, "CONTACT_TEL"},
    {ACK, "CR_TEL", {}, contact, "CONTACT_TEL"},
    {ACK, "REMARKS", {filled}, longerThan(350), "2400"},
    {ACK, "REMARKS", {filled}, unicode, "REMARKS"},
    {ACK, "ACK_DATE", {}, blank, "ACK_DATE_MISS"},
    {ACK, "ACK_TIME", {}, blank, "ACK_TIME_MISS"},
    {ACK, "RV_SERIAL", {of("DN_SERIALS", blank)}, blank, "SN_DETAILS_MISS"},
};
// These look at the number of records and so name no field: 0 gives 0700, 1 passes, 2 give
// OVER_1_TRANSACTION.
constexpr Rule receiptNumber[] {
    {ACK, "", {}, none, "0700"},
    {ACK, "", {}, moreThan(1), "OVER_1_TRANSACTION"},
};

// Rows that have been submitted count too.
bool tooManyReplies(const Record &record)
{
    // With 60 submitted rows and 40 new ones the total of 100 is too many; 99 still pass.
    return record.run.rows("QRDTL").size() > 99;
}
// Submitted rows are passed over even if they have a text, so an old reply can't stand in for a
// new one. Also true without a single row.
bool noReplyText(const Record &record)
{
    for (const Row reply : record.run.rows("QRDTL"))
        if (!reply.toBool("SUBMITTED") && !isBlank(reply.text("QRY_RESPONSE")))
            return false;
    return true;
}

// Kept apart because item numbers and 0903 hang on Q alone, while replies are required for Q and M
// alike.
constexpr Check query = of("RESPONSE_IND", is("Q")), queryOrDemand = of("RESPONSE_IND", is("Q|M"));

// UMR is tested in a chain from length to check character, so one of 13 characters is reported for
// its length only. UMR and SHIP_STATUS exclude each other, and both fields are reported if filled
// together (0902 and 2002). With O one of the two is enough; with Q it has to be the UMR, as 2001
// refuses a SHIP_STATUS.
constexpr Rule response[] {
    {QR, "APP_TYPE", {}, blank, "0800"},
    {QR, "APP_TYPE", {}, isNot("22"), "0801", {}, orElse},
    {QR, "APP_TYPE", {}, english, "APP_TYPE"},
    {QR, "UMR", {filled}, lengthIsNot(14), "UMR_LENGTH_NOT_14"},
    {QR, "UMR", {filled}, when(secondIsNoM), "UMR_2ND_DIGIT_WRONG", {}, orElse},
    {QR, "UMR", {filled}, when(wrongCheckCharacter), "0900", {}, orElse},
    {QR, "UMR", {filled}, english, "UMR"},
    {QR, "UMR", {of("SHIP_STATUS", filled)}, filled, "0902"},
    {QR, "UMR", {of("SHIP_STATUS", blank), query}, blank, "0903"},
    {QR, "UMR", {of("SHIP_STATUS", empty), of("RESPONSE_IND", is("O"))}, blank, "0904"},
    {QR, "MSG_FUNC", {}, blank, "1100"},
    {QR, "MSG_FUNC", {}, isNot("9"), "1101", {}, orElse},
    {QR, "MSG_FUNC", {}, english, "FUNC"},
    {QR, "RESPONSE_IND", {}, blank, "1150"},
    {QR, "RESPONSE_IND", {}, isNot("Q|M|O"), "1151", {}, orElse},
    {QR, "RESPONSE_IND", {}, english, "RESP_IND"},
    {QR, "REF_NO", {}, blank, "MSG_REF_NO_MISS"},
    {QR, "REF_NO", {}, english, "MSG_REF_NO"},
    {QR, "SHIP_STATUS", {queryOrDemand}, filled, "2001"},
    {QR, "SHIP_STATUS", {of("UMR", filled)}, filled, "2002"},
    {QR, "", {}, when(tooManyReplies), "QR_MAX_EXCEED"},
};
constexpr Rule responseNumber[] {
    {QR, "", {}, none, "0700"},
    {QR, "", {}, moreThan(1), "TRANSACTION_MISS"},
};

// The rules on replies lead to the same control, whichever column is at fault.
constexpr Focus answer = at("mQryResponse");
constexpr Rule replyNumber[] {
    {QR, "", {queryOrDemand}, none, "2801", answer},
};
// For Q a filled item number has to be whole and at least 1; for other indicators 1 is already a
// fault, while 0 passes.
constexpr Rule reply[] {
    {QR, "QUERY_ITEMNO", {query, filled}, notWholeFrom(1), "2901", answer},
    {QR, "QUERY_ITEMNO", {of("RESPONSE_IND", isNot("Q"))}, above(0), "2902", answer},
    {QR, "QUERY_ITEMNO", {}, english, "QRY_ITEM_NO", answer},
    {QR, "QRY_RESPONSE", {}, longerThan(5250), "QR_LENGTH_EXCEED", answer},
    {QR, "QRY_RESPONSE", {}, unicode, "QR", answer},
};
// Judges the replies together: one blank reply beside a new one with text is no fault.
constexpr Rule texts[] {
    {QR, "", {queryOrDemand}, when(noReplyText), "3400", answer},
};

// A telephone number needs a person with it, but a person without a number passes, and so do two
// blank fields.
constexpr Rule responseBy[] {
    {QR, "CONTACT_PERSON", {filled}, unicode, "CONTACT_PERSON"},
    {QR, "CONTACT_PERSON", {of("CONTACT_TEL", filled)}, blank, "CONTACT_PERSON_MISS"},
    {QR, "CONTACT_TEL", {filled}, english, "CONTACT_TEL"},
    {QR, "CONTACT_TEL", {filled}, contact, "CONTACT_TEL"},
};

}

const RuleList receiptRules = receipt, receiptCount = receiptNumber;
const RuleList responseRules = response, responseCount = responseNumber, responseContact = responseBy;
const RuleList replyRules = reply, replyCount = replyNumber, replyTexts = texts;

}
