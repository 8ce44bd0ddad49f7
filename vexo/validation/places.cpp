// A consignment's places, goods, storage and handling.
#include "vexo/validation/tables.h"

namespace rules {

namespace {

// Port, description and country, four times over. "XXXXX" stands for a place without a code: then, and only then, its
// name and country are given.
struct Place
{
    // Stems that place() extends into names. For loading, "LOAD" gives the columns LOAD_PORT,
    // LOAD_DESC and LOAD_COUNTRY, "Load" gives the controls wLoadPort, wdbedtLoadPortDesc and
    // wdblkpcmbxLoadCountry, and the key begins texts such as LOAD_PORT_INV. Column and key may
    // differ, as DSCRG and DISCHG do. The results must fit in a Name: wdblkpcmbxDestinationCountry
    // takes 28 of its 31 characters.
    const char *column, *control, *key;
    // Bases to which the rules add a small number: 1, 2, 3 or 5 for the port, 1 or 2 for the
    // description, 1 to 4 for the country. With loading's 5900, a missing port gives "5901".
    int port, description, country; // numbers of the texts
    Check direction; // when the port must be given
    bool outward; // a port of discharge or destination lies abroad when the goods leave
    // Left as {}, either one is like an unused condition and restrains nothing. The first limits
    // only the cargo manifest's English test of the port; the second limits the look-up in
    // Countries.
    Check englishWhen, countryWhen;
};
// Not idle, though it lists all four modes: an empty TXPRT_MODE is none of the choices, so a rule
// with this condition doesn't apply until a mode is given.
constexpr Check anyMode = mode("1|2|4|8"), noCode = is("XXXXX");

// Builds the rules of one place, those of the port first, then the description's, then the
// country's. None of them has orElse, so each reports for itself and one entry may give several
// texts: by air, a loading country beside a coded port gives both 5932 and 5933.
constexpr auto place(const Place &p)
{
    const Name port = Name(p.column) + "_PORT", description = Name(p.column) + "_DESC", country = Name(p.column) + "_COUNTRY";
    const Name key = p.key;
    const Focus atPort = at(Name("w") + p.control + "Port"), atDescription = at(Name("wdbedt") + p.control + "PortDesc"),
                atCountry = at(Name("wdblkpcmbx") + p.control + "Country");
    // Both name the port column, because they serve rules whose own field is the description or
    // the country. An empty port isn't XXXXX and therefore counts as coded: a loading country
    // entered without any port gives 5933.
    const Check coded = of(port, isNot("XXXXX")), uncoded = of(port, noCode);
    // A rule for 0 belongs to no message. This switches off the two Hong Kong rules for loading
    // and receipt, while the array keeps the same length for every place. For discharge, outbound
    // by ocean, a port that starts with HK gives 6002; by air, HKG gives 6005.
    const unsigned ifOutward = p.outward ? CM | MT : 0;
    // Where the messages differ, a rule is there twice. Beside a coded port, a description of
    // nothing but blanks is a fault in a cargo manifest, which tests given, but not in an empty
    // container message, which tests filled. The last rule does the same for the country: it
    // catches only blanks, since the earlier rule with the same text takes every filled country.
    // XXXXX is spared the look-ups in Ports and AirPorts, and a cargo manifest looks up an air
    // port only while HSE_REF1 is blank.
    return std::array {
        Rule {CM | MT, port, {}, lowerCase, key + "_PORT_INV", atPort},
        Rule {CM | MT, port, {p.direction}, blank, Name() + (p.port + 1), atPort},
        Rule {ifOutward, port, {outbound, surface}, startsWith("HK"), Name() + (p.port + 2), atPort},
        Rule {ifOutward, port, {outbound, air}, is("HKG"), Name() + (p.port + 5), atPort},
        Rule {CM | MT, port, {surface, filled, isNot("XXXXX")}, notIn(Ports), Name() + (p.port + 3), atPort},
        Rule {CM, port, {air, filled, isNot("XXXXX"), of("HSE_REF1", blank)}, notIn(AirPorts), Name() + (p.port + 3), atPort},
        Rule {MT, port, {air, filled, isNot("XXXXX")}, notIn(AirPorts), Name() + (p.port + 3), atPort},
        Rule {CM, port, {p.englishWhen}, english, key + "_PORT", atPort},
        Rule {MT, port, {}, english, key + "_PORT", atPort},
        Rule {CM | MT, description, {uncoded}, blank, Name() + (p.description + 1), atDescription},
        Rule {CM, description, {coded}, given, Name() + (p.description + 2), atDescription},
        Rule {MT, description, {coded}, filled, Name() + (p.description + 2), atDescription},
        Rule {CM | MT, description, {}, unicode, key + "_PORT_DESC", atDescription},
        Rule {CM | MT, country, {uncoded, surface}, blank, Name() + (p.country + 1), atCountry},
        Rule {CM | MT, country, {air}, filled, Name() + (p.country + 2), atCountry},
        Rule {CM | MT, country, {coded}, filled, Name() + (p.country + 3), atCountry},
        Rule {CM | MT, country, {filled, p.countryWhen}, notIn(Countries), Name() + (p.country + 4), atCountry},
        Rule {CM | MT, country, {filled}, lowerCase, key + "_CNTRY_INV", atCountry},
        Rule {CM | MT, country, {filled}, english, key + "_CNTRY", atCountry},
        Rule {CM, country, {coded, given}, blank, Name() + (p.country + 3), atCountry},
    };
}

// The last condition has to name this place's own port column, as place() passes it on unchanged.
// Here a country is looked up only beside XXXXX.
constexpr Place loading {"LOAD", "Load", "LOAD", 5900, 5920, 5930, inbound, false, anyMode, of("LOAD_PORT", noCode)};
// With both conditions left open, a filled country is looked up even beside a coded port, so an
// unknown one there gives 6033 and 6034 together.
constexpr Place discharge {"DSCRG", "Discharge", "DISCHG", 6000, 6020, 6030, outbound, true, {}, {}};
constexpr Place destination {"DEST", "Destination", "DEST", 6100, 6120, 6130, outbound, true, anyMode, of("DEST_PORT", noCode)};
// The English test of the port doesn't depend on the transport mode here, unlike that of loading
// and destination.
constexpr Place receipt {"REP", "Receipt", "RCPT", 6170, 6180, 6190, inbound, false, {}, of("REP_PORT", noCode)};

// A rule and the orElse rules behind it give at most one text, so their order decides which: a
// blank TXSHIPMENT gives 6500 without 6501, and a CON_PKG of "12.5" gives PKG_NO_DEC. The English
// tests of CON_PKG, CON_QTY and CON_WGT belong to such a run in a cargo manifest; in an empty
// container message they stand alone and may add a second text. A CON_WGT of blanks needs no unit
// in a cargo manifest, but gives 6361 in the other. With MSG_FUNC 9, an AMEND of "True" passes two
// tests and gives 6692.
constexpr std::array goods {
    Rule {CM | MT, "CY_CFS", {given}, isNot("CY|CFS"), "6251", at("wdbedtcmbxCYCFS")},
    Rule {CM | MT, "CY_CFS", {}, english, "CY_CFS_IND", at("wdbedtcmbxCYCFS")},
    Rule {CM | MT, "CURRENCY", {of("GOODS_VALUE", filled)}, blank, "6301", at("wdbdlpcmbxCurrency")},
    Rule {CM | MT, "CURRENCY", {of("GOODS_VALUE", blank)}, filled, "6302", at("wdbdlpcmbxCurrency")},
    Rule {CM | MT, "CURRENCY", {filled}, lowerCase, "CUR_CODE_INV", at("wdbdlpcmbxCurrency")},
    Rule {CM | MT, "CURRENCY", {filled}, notIn(Currencies), "6304", at("wdbdlpcmbxCurrency"), orElse},
    Rule {CM | MT, "CURRENCY", {filled}, english, "CUR_CODE", at("wdbdlpcmbxCurrency")},
    Rule {CM | MT, "GOODS_VALUE", {filled}, notNumberFrom(0), "6310", at("wdbedtGoodValue")},
    Rule {CM | MT, "GOODS_VALUE", {filled}, fitsNot("9(13)v99"), "6310", at("wdbedtGoodValue"), orElse},
    Rule {CM | MT, "GOODS_VALUE", {filled}, english, "GOOD_VALUE", at("wdbedtGoodValue")},

    Rule {CM | MT, "CON_PKG", {filled}, longerThan(10), "6321", at("wdbedtTotalPkg")},
    Rule {CM | MT, "CON_PKG", {filled}, contains("."), "PKG_NO_DEC", at("wdbedtTotalPkg"), orElse},
    Rule {CM, "CON_PKG", {filled}, english, "PKG_NO", at("wdbedtTotalPkg"), orElse},
    Rule {CM | MT, "CON_PKG", {filled}, notNumberFrom(0), "PKG_NO_NEG", at("wdbedtTotalPkg"), orElse},
    Rule {MT, "CON_PKG", {filled}, english, "PKG_NO", at("wdbedtTotalPkg")},
    Rule {CM | MT, "CON_QTY", {filled}, longerThan(6), "QTY_LENGTH_EXCEED", at("wdbedtQty")},
    Rule {CM | MT, "CON_QTY", {filled}, notWholeFrom(0), "QTY_NEG", at("wdbedtQty"), orElse},
    Rule {CM, "CON_QTY", {filled}, english, "QTY", at("wdbedtQty"), orElse},
    Rule {MT, "CON_QTY", {filled}, english, "QTY", at("wdbedtQty")},
    Rule {CM | MT, "CON_QTYUNIT", {of("CON_QTY", filled)}, blank, "6341", at("wdbedtConQtyUnit")},
    Rule {CM | MT, "CON_QTYUNIT", {of("CON_QTY", blank)}, filled, "6342", at("wdbedtConQtyUnit")},
    Rule {CM | MT, "CON_QTYUNIT", {}, english, "QTY_UNIT", at("wdbedtConQtyUnit")},
    Rule {CM | MT, "CON_WGT", {filled}, longerThan(8), "WEIGHT_LENGTH_EXCEED", at("wdbedtWeight")},
    Rule {CM | MT, "CON_WGT", {filled}, notWholeFrom(0), "WEIGHT_NEG", at("wdbedtWeight"), orElse},
    Rule {CM, "CON_WGT", {filled}, english, "WEIGHT", at("wdbedtWeight"), orElse},
    Rule {MT, "CON_WGT", {filled}, english, "WEIGHT", at("wdbedtWeight")},
    Rule {CM, "CON_WGTUNIT", {of("CON_WGT", filled)}, blank, "6361", at("wdbcmbxWeightUnit")},
    Rule {CM, "CON_WGTUNIT", {of("CON_WGT", blank)}, filled, "6362", at("wdbcmbxWeightUnit")},
    Rule {CM, "CON_WGTUNIT", {given}, lowerCase, "6363", at("wdbcmbxWeightUnit")},
    Rule {CM, "CON_WGTUNIT", {given}, notIn(ConsignmentWeights), "6363", at("wdbcmbxWeightUnit"), orElse},
    Rule {MT, "CON_WGTUNIT", {of("CON_WGT", given)}, empty, "6361", at("wdbcmbxWeightUnit")},
    Rule {MT, "CON_WGTUNIT", {of("CON_WGT", empty)}, given, "6362", at("wdbcmbxWeightUnit")},
    Rule {MT, "CON_WGTUNIT", {given}, notIn(ConsignmentWeights), "6363", at("wdbcmbxWeightUnit")},
    Rule {CM | MT, "CON_WGTUNIT", {}, english, "WEIGHT_UNIT", at("wdbcmbxWeightUnit")},

    Rule {CM | MT, "FREIGHT_CHARGE", {given}, isNot("P|C"), "6371", at("wdbcmbxFreightPayment")},
    Rule {CM | MT, "FREIGHT_CHARGE", {}, english, "FREIGHT_CHG_IND", at("wdbcmbxFreightPayment")},
    Rule {CM, "GODOWN", {}, longerThan(20), "GODOWN_LENGTH_EXCEED", at("wdbedtGodown")},
    Rule {CM | MT, "GODOWN", {}, unicode, "GODOWN", at("wdbedtGodown")},
    Rule {CM | MT, "PREMISE", {}, lineFeed, "STR_PREMISE_ENTER", at("dbmStorage")},
    Rule {CM | MT, "PREMISE", {}, longerThan(175), "STR_PREMISE_LENGTH_EXCEED", at("dbmStorage")},
    Rule {CM | MT, "PREMISE", {}, unicode, "STR_PREMISE", at("dbmStorage")},
    Rule {CM | MT, "TXSHIPMENT", {}, blank, "6500", at("wdbcmbxTranshipment")},
    Rule {CM | MT, "TXSHIPMENT", {}, isNot("True|False"), "6501", at("wdbcmbxTranshipment"), orElse},
    Rule {CM, "TXSHIPMENT", {}, english, "TXSHIP_IND", at("wdbcmbxTranshipment")},

    Rule {CM, "HDL_LOC", {of("STATEMENT", is("2")), ship}, blank, "6551", at("wdblkpcmbxCHL")},
    Rule {MT, "HDL_LOC", {ship}, blank, "6551", at("wdblkpcmbxCHL")},
    Rule {CM | MT, "HDL_LOC", {filled}, lowerCase, "CARGO_HD_LOC_INV", at("wdblkpcmbxCHL")},
    Rule {CM | MT, "HDL_LOC", {filled}, notIn(HandlingLocations), "6552", at("wdblkpcmbxCHL"), orElse},
    Rule {CM | MT, "HDL_LOC", {filled}, english, "CARGO_HD_LOC", at("wdblkpcmbxCHL")},
    Rule {CM | MT, "HDL_LOC_DESC", {of("HDL_LOC", is("XXXX"))}, blank, "6561", at("wdbedtCHLDesc")},
    Rule {CM, "HDL_LOC_DESC", {of("HDL_LOC", isNot("XXXX"))}, given, "6562", at("wdbedtCHLDesc")},
    Rule {MT, "HDL_LOC_DESC", {of("HDL_LOC", isNot("XXXX"))}, filled, "6562", at("wdbedtCHLDesc")},
    Rule {CM | MT, "HDL_LOC_DESC", {}, unicode, "CARGO_HD_LOC_DESC", at("wdbedtCHLDesc")},
    Rule {CM | MT, "HDL_REQ", {filled}, isNot("H|T|O"), "6581", at("wdbcmbxSHR")},
    Rule {CM, "HDL_REQ", {filled}, english, "SPEC_HD_REQ", at("wdbcmbxSHR")},
    Rule {CM | MT, "HDL_REQDESC", {of("HDL_REQ", is("O"))}, blank, "6591", at("wdbedtSHRDesc")},
    Rule {CM, "HDL_REQDESC", {of("HDL_REQ", isNot("O"))}, given, "6592", at("wdbedtSHRDesc")},
    Rule {MT, "HDL_REQDESC", {of("HDL_REQ", isNot("O"))}, filled, "6592", at("wdbedtSHRDesc")},
    Rule {CM | MT, "HDL_REQDESC", {}, unicode, "SPEC_HD_REQ_DESC", at("wdbedtSHRDesc")},
    Rule {CM | MT, "REMARKS", {}, lineFeed, "CNSGNT_RMK_ENTER", at("dbmConsRemarks")},
    Rule {CM | MT, "REMARKS", {}, longerThan(350), "CNSGNT_RMK_LENGTH_EXCEED", at("dbmConsRemarks")},
    Rule {CM | MT, "REMARKS", {}, unicode, "CNSGNT_RMK", at("dbmConsRemarks")},
    Rule {CM, "AMEND", {}, blank, "6690"},
    Rule {CM, "AMEND", {}, isNot("True|False"), "6691", {}, orElse},
    Rule {CM, "AMEND", {of("MSG_FUNC", is("9"))}, isNot("False"), "6692", {}, orElse},
    Rule {CM, "AMEND", {}, english, "CNSGNT_AMEND_IND"},
};

// Each of these tables begins with a rule without orElse, so no run of alternatives reaches back
// into the table before it. A rule added at the front of one must keep to this.
constexpr auto all = joined(place(loading), place(discharge), place(destination), place(receipt), goods);

}

// Only a view of the table, which is never copied; it stays valid because the table lasts as long
// as the program.
const RuleList placeRules = all;

}
