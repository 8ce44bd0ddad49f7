// The head of a message: its identification, then its transport.
#include "vexo/validation/tables.h"
#include "vexo_comm/vexo_common.h"

namespace rules {

namespace {

// Sends the user to a control in a settings dialog instead of one on the page. The rules for cargo
// manifests use it for fields such as STATEMENT, for which the Delta rules name a control on the
// page with at().
constexpr Focus advanced(const char *control)
{
    return dialog(FieldPlace::Settings, "frmChgVexoKey", control);
}

// The answer comes from the first row of the message's REF table, not from the record, which only
// leads to the run. It is therefore the same wherever a rule asks, and anything but exactly "O"
// counts as no.
bool answersAdvice(const Record &record)
{
    return record.run.rows("REF").first().text("RESPONSE_IND") == "O";
}

// Fourteen X stand for a manifest reference that isn't known yet, where the site allows that.
bool dummyAllowed(const Record &)
{
    // Without the common object there is no setting to ask, so the dummy isn't allowed and a
    // reference is held to all the rules for real ones.
    return aVexo_common && aVexo_common->GetDummyRef();
}
// The text must be exactly fourteen capital X: thirteen of them count as a real reference and fail
// the rule on length. Where the site doesn't allow the dummy, even fourteen are checked like any
// other reference.
bool dummyReference(const Record &record)
{
    return record.text("UMR") == QString(14, 'X') && dummyAllowed(record);
}
// Supplies the word that the text "MANDATORY" is completed with, so one rule serves all modes of
// transport. Mode "4" asks for the caption FLIGHT and mode "2" for TRAIN; an empty or unknown mode
// falls back on the key MRN. The keys go through say(), so the word comes in the user's language.
QVariantList voyage(const Record &record, const Rule &)
{
    static const QHash<QString, QString> captions {{"1", "VOYAGE"}, {"8", "VOYAGE"}, {"2", "TRAIN"}, {"4", "FLIGHT"}};
    return {record.run.say(captions.value(record.text("TXPRT_MODE"), "MRN"))};
}

// Exactly one of these two applies to a record. An empty field counts as not sent, because only
// the text "True" satisfies the first.
constexpr Check sent = of("STATEIISENT", is("True")), notSent = of("STATEIISENT", isNot("True"));
// Says only that the reference isn't the dummy, so it holds for an empty one too. The rules on the
// form of a reference therefore ask for `filled` beside it.
constexpr Check knownReference = when([](const Record &record) { return !dummyReference(record); });

// A row gives the messages it is for, the field, the conditions, the test that describes the
// fault, the text and the control. Order matters: orElse makes a rule wait for silence from the
// one before, and so UMR is known to have 14 characters before single ones are looked at. For an
// unsent manifest with VERSION 2, STATEMENT 2 demands function 9 and STATEMENT 1 demands 4.
// VERSION 1 meets neither above(1) nor below(1), so those rules leave it alone, while an empty
// VERSION counts as 0 and demands 9.
constexpr Rule general[] {
    // ---- Cargo manifests
    {CM, "STATEMENT", {sent}, isNot("2"), "STAT_2_REQUIRED", advanced("cmbxStatement")},
    {CM, "MSG_FUNC", {sent}, isNot("4"), "AMENDMENT_REQUIRED"},
    {CM, "MSG_FUNC", {notSent, of("VERSION", above(1)), of("STATEMENT", is("2"))}, isNot("9"), "FRESH_REQUIRED"},
    {CM, "MSG_FUNC", {notSent, of("VERSION", above(1)), of("STATEMENT", is("1"))}, isNot("4"), "AMENDMENT_REQUIRED"},
    {CM, "MSG_FUNC", {notSent, of("VERSION", below(1))}, isNot("9"), "FRESH_REQUIRED"},
    {CM, "STATEMENT", {when(answersAdvice)}, isNot("2"), "STAT_2_REQUIRED_OMA", advanced("cmbxStatement")},
    {CM, "COMM_AGREE", {}, blank, "0650"},
    {CM, "COMM_AGREE", {filled}, isNot("BIG5|GBK|GB2312|UNICODE|ENG"), "0651"},
    {CM, "APP_TYPE", {}, blank, "0800"},
    {CM, "APP_TYPE", {filled}, isNot("785"), "0801"},
    {CM, "APP_TYPE", {}, english, "APP_TYPE"},
    {CM, "UMR", {}, blank, "UMR_MISS"},
    {CM, "MSG_FUNC", {}, blank, "1000"},
    {CM, "MSG_FUNC", {filled}, isNot("9|4"), "1001"},
    {CM, "MSG_FUNC", {}, english, "FUNC"},
    {CM, "STATEMENT", {}, blank, "1050", advanced("cmbxStatement")},
    {CM, "STATEMENT", {filled}, isNot("1|2"), "1051", advanced("cmbxStatement")},

    // ---- Empty containers and deletions of bills, which refer to a manifest
    {Delta, "APP_TYPE", {}, blank, "0800"},
    {Delta, "APP_TYPE", {filled}, isNot("785"), "0801"},
    {Delta, "APP_TYPE", {}, english, "APP_TYPE"},
    {Delta, "UMR", {}, blank, "0900", at("wdbedtUMRNo")},
    {Delta, "TXPRT_MODE", {when(dummyReference)}, isNot("1|8"), "0904", at("wdbcmbxTransport")},
    {Delta, "UMR", {filled, knownReference}, lengthIsNot(14), "UMR_LENGTH_NOT_14", at("wdbedtUMRNo")},
    {Delta, "UMR", {filled, knownReference}, when(secondIsNoM), "UMR_2ND_DIGIT_WRONG", at("wdbedtUMRNo"), orElse},
    {Delta, "UMR", {filled, knownReference}, when(wrongCheckCharacter), "0901", at("wdbedtUMRNo"), orElse},
    {Delta, "UMR", {filled, knownReference}, english, "UMR", at("wdbedtUMRNo")},
    {MA, "VERSION", {}, blank, "0950", at("wdbspnedtVersion")},
    {Delta, "VERSION", {}, notWholeFrom(2), "0951", at("wdbspnedtVersion"), orElse},
    {Delta, "MSG_FUNC", {}, blank, "1000"},
    {Delta, "MSG_FUNC", {filled}, isNot("4"), "1001"},
    {Delta, "MSG_FUNC", {}, english, "FUNC"},
    {Delta, "STATEMENT", {}, blank, "1050", at("wdbcmbxStatement")},
    {Delta, "STATEMENT", {filled}, isNot("1|2"), "1051", at("wdbcmbxStatement")},
    {Delta, "SEQUENCE", {}, blank, "1100", at("wdbspnedtMSN")},
    {Delta, "SEQUENCE", {}, notWholeFrom(1), "MSN_ZERO", at("wdbspnedtMSN"), orElse},
    {Delta, "CR_BR", {}, blank, "1400", at("wdbedtCRBRNo")},
    {Delta, "CR_BR", {filled}, fitsNot("NNNNNNNN-NNN"), "1401", at("wdbedtCRBRNo")},
    {Delta, "CR_BR", {}, english, "CARRIER_BRNO", at("wdbedtCRBRNo")},

    // ---- Transport
    {All, "MFT_REF_NO", {}, blank, {"MANDATORY", voyage}, at("wRefNo")},
    {All, "MFT_REF_NO", {filled, surface}, longerThan(12), "MRN_LENGTH_EXCEED", at("wRefNo")},
    {All, "MFT_REF_NO", {}, unicode, "MRN", at("wRefNo")},
    // A ship is known by its id alone, or by its name with its call sign.
    {All, "VESSEL_ID", {ship}, notEitherThisOr("VESSEL_NAME"), "1703", at("wdbedtVesselID")},
    {All, "VESSEL_ID", {ship, of("CALL_SIGN", given)}, given, "1614", at("wdbedtVesselID")},
    {All, "VESSEL_NAME", {ship, of("VESSEL_ID", blank)}, blank, "1611", at("wdbedtVesselName")},
    {All, "VESSEL_ID", {ship}, english, "VESSEL_ID", at("wdbedtVesselID")},
    {All, "VESSEL_ID", {ship, of("VESSEL_NAME", blank)}, blank, "1701", at("wdbedtVesselID")},
    {All, "VESSEL_NAME", {ship}, unicode, "VESSEL_NAME", at("wdbedtVesselName")},
    {All, "VESSEL_ID", {mode("2|4")}, filled, "1612", at("wdbedtVesselID")},
    {All, "VESSEL_NAME", {mode("2|4")}, filled, "1702", at("wdbedtVesselName")},
    {CM, "VESSEL_TYPE", {mode("2|4")}, filled, "1901", at("dblkpcmbxVType")},
    {CM, "VESSEL_TYPE", {filled}, notIn(VesselTypes), "1902", at("dblkpcmbxVType")},
    {CM, "VESSEL_TYPE", {}, lowerCase, "TYPE_VESSELS_INV", at("dblkpcmbxVType")},
    {CM, "VESSEL_TYPE", {}, english, "TYPE_VESSELS", at("dblkpcmbxVType")},
    {All, "CALL_SIGN", {}, eitherThisOr("VESSEL_NAME"), "1801", at("wdbedtCallSign")},
    {All, "CALL_SIGN", {ship}, notEitherThisOr("VESSEL_ID"), "CALL_SIGN_MISS", at("wdbedtCallSign")},
    {All, "CALL_SIGN", {}, english, "CALL_SIGN", at("wdbedtCallSign")},
    // Only ships have a call sign: trains and aircraft must not be asked for one.
    {Delta, "CALL_SIGN", {ship, when(dummyAllowed)}, blank, "1804", at("wdbedtCallSign")},
    {CM, "IO_BOUND", {}, blank, "1950", advanced("cmbxIOBound")},
    {Delta, "IO_BOUND", {}, blank, "1950", at("wdbcmbxIOBound")},
    {CM, "IO_BOUND", {filled}, isNot("I|O"), "1951", advanced("cmbxIOBound")},
    {Delta, "IO_BOUND", {filled}, isNot("I|O"), "1951", at("wdbcmbxIOBound")},
    {All, "SHIP_DATE", {}, blank, "2000", at("wShipDate")},
    {CM, "ACTEST", {of("STATEMENT", is("2"))}, isNot("A"), "2002", at("dbchxEstimate")},
    {CM, "ACTEST", {of("STATEMENT", isNot("2"))}, isNot("A|E"), "SHIP_DATE_IND_INV", at("dbchxEstimate")},

    {CM, "LST_PORT", {surface, filled, isNot("XXXXX")}, notIn(Ports), "2401", at("wLastPort")},
    {CM, "LST_PORT", {air, filled, isNot("XXXXX")}, notIn(AirPorts), "2401", at("wLastPort")},
    {CM, "LST_PORT", {}, english, "LAST_PORT", at("wLastPort")},
    {CM, "LST_PORT", {}, lowerCase, "LAST_PORT_INV", at("wLastPort"), orElse},
    {CM, "LST_COUNTRY", {}, lowerCase, "LAST_CNTRY_INV", at("wdblkpcmbxLastCountry")},
    {CM, "LST_PORT_DESC", {of("LST_PORT", isNot("XXXXX"))}, filled, "2451", at("wdbedtLstPortDesc")},
    {CM, "LST_PORT_DESC", {of("LST_PORT", isNot("XXXXX"))}, unicode, "LAST_PORT_DESC", at("wdbedtLstPortDesc")},
    {CM, "LST_COUNTRY", {of("LST_PORT", isNot("XXXXX"))}, filled, "2461", at("wdblkpcmbxLastCountry")},
    {CM, "LST_PORT_DESC", {of("LST_PORT", is("XXXXX"))}, blank, "2452", at("wdbedtLstPortDesc")},
    {CM, "LST_PORT_DESC", {of("LST_PORT", is("XXXXX"))}, unicode, "LAST_PORT_DESC", at("wdbedtLstPortDesc")},
    {CM, "LST_COUNTRY", {of("LST_PORT", is("XXXXX")), surface}, blank, "2463", at("wdblkpcmbxLastCountry")},
    {CM, "LST_COUNTRY", {air}, filled, "2462", at("wdblkpcmbxLastCountry")},
    {CM, "LST_COUNTRY", {of("TXPRT_MODE", isNot("4")), filled}, notIn(Countries), "2464", at("wdblkpcmbxLastCountry")},
    {CM, "LST_COUNTRY", {}, english, "LAST_CNTRY", at("wdblkpcmbxLastCountry")},

    {CM, "NXT_PORT", {surface, filled, isNot("XXXXX")}, notIn(Ports), "2501", at("wNextPort")},
    {CM, "NXT_PORT", {air, filled, isNot("XXXXX")}, notIn(AirPorts), "2501", at("wNextPort")},
    {CM, "NXT_PORT", {}, english, "NEXT_PORT_OF_CALL", at("wNextPort")},
    {CM, "NXT_PORT", {}, lowerCase, "NEXT_PORT_INV", at("wNextPort"), orElse},
    {CM, "NXT_COUNTRY", {}, lowerCase, "NEXT_CNTRY_INV", at("wdblkpcmbxNextCountry")},
    {CM, "NXT_PORT_DESC", {of("NXT_PORT", isNot("XXXXX"))}, filled, "2601", at("wdbedtNxtPortDesc")},
    {CM, "NXT_COUNTRY", {of("NXT_PORT", isNot("XXXXX"))}, filled, "2651", at("wdblkpcmbxNextCountry")},
    {CM, "NXT_PORT_DESC", {of("NXT_PORT", is("XXXXX"))}, blank, "2602", at("wdbedtNxtPortDesc")},
    {CM, "NXT_COUNTRY", {of("NXT_PORT", is("XXXXX")), surface}, blank, "2653", at("wdblkpcmbxNextCountry")},
    {CM, "NXT_COUNTRY", {air}, filled, "2652", at("wdblkpcmbxNextCountry")},
    {CM, "NXT_COUNTRY", {of("TXPRT_MODE", isNot("4")), filled}, notIn(Countries), "2654", at("wdblkpcmbxNextCountry")},
    {CM, "NXT_PORT_DESC", {}, unicode, "NEXT_PORT", at("wdbedtNxtPortDesc")},
    {CM, "NXT_COUNTRY", {}, english, "NEXT_CNTRY", at("wdblkpcmbxNextCountry")},

    {CM, "REMARKS", {}, lineFeed, "GLOBAL_RMK_ENTER", at("dbmGlobal")},
    {CM, "REMARKS", {}, longerThan(350), "GLOBAL_RMK_LENGTH_EXCEED", at("dbmGlobal")},
    {CM, "REMARKS", {}, unicode, "GLOBAL_RMK", at("dbmGlobal"), orElse},
    {CM, "EMPTY_WAGON", {mode("1|4|8")}, filled, "MT_WAGON_CANT_EXIST", at("dbmEmptyWagon")},
    {CM, "EMPTY_WAGON", {}, english, "MT_WAGON", at("dbmEmptyWagon")},
    {CM, "EMPTY_WAGON", {}, longerThan(315), "MT_WAGON_LENGTH_EXCEED", at("dbmEmptyWagon"), orElse},
    {CM, "TXPRT_MODE", {}, blank, "2700", advanced("cmbxTxprtMode")},
    {Delta, "TXPRT_MODE", {}, blank, "2700", at("wdbcmbxTransport")},
    {CM, "TXPRT_MODE", {filled}, isNot("1|2|4|8"), "2701", advanced("cmbxTxprtMode")},
    {Delta, "TXPRT_MODE", {filled}, isNot("1|2|4|8"), "2701", at("wdbcmbxTransport")},
    {CM, "TXPRT_MODE", {}, english, "TRANSPORT_MODE", advanced("cmbxTxprtMode")},
};

// Names no field because it judges the number of records instead. Such a rule works only in a list
// that apply() is given the count for, which is why it stands apart from the rules on a single
// record.
constexpr Rule missing[] {
    {All, "", {}, none, "0700"},
};

}

// The text must have at least two characters, since at() doesn't allow an index beyond the end.
// The table ensures this with `filled` and with the rule on length, which comes first in the same
// chain.
bool secondIsNoM(const Record &record)
{
    return record.text("UMR").at(1) != 'M';
}
// Needs all 14 characters, as the last one, at index 13, is the check character. Two ways of
// calculating it are accepted, and the reference is wrong only if it agrees with neither. A caller
// outside the table must test the length first, as the chain of UMR rules does.
bool wrongCheckCharacter(const Record &record)
{
    const QString umr = record.text("UMR");
    return umr.at(13) != Modulus11(umr) && umr.at(13) != Modulus36(umr);
}

// The arrays are local to this file, so other tables and the engine reach them through these two
// names. A const at namespace scope is itself local unless it was declared extern before, so that
// declaration must stay in an included header. The rules in `general` look at a record, the one in
// `missing` at how many there are.
const RuleList generalRules = general, generalCount = missing;

}
