/*
 * Describes the manifest file as constant tables: an array of attributes for each element, with
 * the column, the way of keeping, the tests and the keys of their findings, and one table that
 * ties each array to its database table and parent. Nothing is read, checked or stored here;
 * callers get the tables through manifestElements() and work through them as data. Small functions
 * build the entries that recur, so a limit changed in one of them reaches each attribute built
 * with it. The arrays must stand before the table of elements that names them, and that table must
 * keep the order of Element.
 */
#include "vximp/manifestxml.h"

namespace {

using enum Keep;
using enum Empty;

// The letter test is skipped after a wrong length, so a bad value gives one finding although both
// tests carry the same key: "YES" fails by its length alone, "1" by its letter alone. By default
// an empty value passes; with Tested it fails exactly(1) and is reported under the attribute's own
// key.
constexpr ManifestAttribute yesOrNo(const char *name, const char *column, const char *key, Empty empty = Passes)
{
    // A blank is no answer, and 0 is No in other systems. Their 1 would be stored as No, too.
    return {name, column, AsWritten, empty, exactly(1), key, oneOf("YN0 ", false), key};
}

// An empty ioBound, transportMode, statement or submissionType is Tested, so it fails exactly(1)
// under its own key, while an empty manifestRefNo or carrier is Refused with HEADER_ATT_EMPTY. An
// ioBound of two letters gives the length finding only; the other three letter tests run even then
// and can add a second finding. submissionType has no column and is checked only. The columns of
// manifestRefNo, ioBound, transportMode and carrier are also search keys in matching.cpp, so a
// change to how they are kept affects which stored manifest is found.
constexpr ManifestAttribute header[] {
    {"manifestRefNo", "MFT_REF_NO", AsWritten, Refused, upTo(12), "HEADER_ATT_ILLEGAL"},
    {"ioBound", "IO_BOUND", Capitals, Tested, exactly(1), "HEADER_ATT_IOBOUND", oneOf("IO", false), "HEADER_ATT_INVAILD_IOBOUND"},
    {"transportMode", "TXPRT_MODE", AsWritten, Tested, exactly(1), "HEADER_ATT_TRANSPORT", oneOf("1248"),
        "HEADER_ATT_INVALID_TRANSPORT"},
    {"statement", "STATEMENT", AsWritten, Tested, exactly(1), "HEADER_ATT_STATEMENT", oneOf("12"),
        "HEADER_ATT_INVALID_STATEMENT"},
    {"submissionType", "", Upper, Tested, exactly(1), "HEADER_ATT_SUBMISSIONTYPE", oneOf("FA"),
        "HEADER_ATT_INVALID_SUBMISSIONTYPE"},
    {"carrier", "SID", Upper, Refused, upTo(35), "HEADER_ATT_ILLEGAL"},
};

// Four dates share the column SHIP_DATE. The letters given to shipDate() tell them apart: "AI" is
// actual and inward, "EO" estimated and outward. Of the four, actualArrivalDate alone has a length
// limit; at 11 characters it gets that finding and no date test. No attribute here is Refused when
// empty, so the element can do without an emptyKey; whoever makes one Refused must add a key
// there.
constexpr ManifestAttribute transportDtls[] {
    {"vesselID", "VESSEL_ID", AsWritten, Passes, upTo(35), "TRANSPORTDTLS_ATT_ILLEGAL"},
    {"vesselName", "VESSEL_NAME", AsWritten, Passes, upTo(35), "TRANSPORTDTLS_ATT_VESSEL"},
    {"vesselCallSign", "CALL_SIGN", AsWritten, Passes, upTo(17), "TRANSPORTDTLS_ATT_ILLEGAL"},
    {"vesselType", "VESSEL_TYPE", Upper, Passes, exactly(1), "TRANSPORTDTLS_ATT_VESSELTYPE"},
    {"actualArrivalDate", "SHIP_DATE", AsWritten, Passes, upTo(10), "TRANSPORTDTLS_ATT_ILLEGAL", shipDate("AI"),
        "TRANSPORTDTLS_ATT_DT_FORMAT"},
    {"estimateArrivalDate", "SHIP_DATE", AsWritten, Passes, {}, "", shipDate("EI"), "TRANSPORTDTLS_ATT_DT_FORMAT"},
    {"actualDepartureDate", "SHIP_DATE", AsWritten, Passes, {}, "", shipDate("AO"), "TRANSPORTDTLS_ATT_DT_FORMAT"},
    {"estimateDepartureDate", "SHIP_DATE", AsWritten, Passes, {}, "", shipDate("EO"), "TRANSPORTDTLS_ATT_DT_FORMAT"},
    {"codeOfLastPort", "LST_PORT", Upper, Passes, upTo(5), "TRANSPORTDTLS_ATT_LASTPORTCODE"},
    {"descOfLastPort", "LST_PORT_DESC", AsWritten, Passes, upTo(35), "TRANSPORTDTLS_ATT_ILLEGAL"},
    {"cntyOfLastPort", "LST_COUNTRY", Upper, Passes, exactly(2), "TRANSPORTDTLS_ATT_LASTPORTCNTY"},
    {"codeOfNextPort", "NXT_PORT", Upper, Passes, upTo(5), "TRANSPORTDTLS_ATT_NEXTPORTCODE"},
    {"descOfNextPort", "NXT_PORT_DESC", AsWritten, Passes, upTo(35), "TRANSPORTDTLS_ATT_ILLEGAL"},
    {"cntyOfNextPort", "NXT_COUNTRY", Upper, Passes, exactly(2), "TRANSPORTDTLS_ATT_NEXTPORTCNTY"},
};

// Tested, with neither a length nor a form, leaves nothing to fail: whatever the content, it
// passes, even when empty.
constexpr ManifestAttribute globalRemarks[] {{"content", "REMARKS"}};

// A list of whatever length passes. An empty one is reported with the emptyKey of the element, as
// this entry has no key of its own.
constexpr ManifestAttribute emptyWagon[] {{"wagonNos", "EMPTY_WAGON", AsWritten, Refused}};

// An empty rpseInd fails by its length and gives RPSE_ATT_RPSEIND, an empty rpseRefNo gives
// RPSE_ATT_EMPTY. The one character of rpseInd is not compared with a set of letters here.
constexpr ManifestAttribute rpse[] {
    {"rpseInd", "RESPONSE_IND", Upper, Tested, exactly(1), "RPSE_ATT_RPSEIND"},
    {"rpseRefNo", "REF_NO", AsWritten, Refused, upTo(15), "HRPSE_ATT_ILLEGAL"},
};

// The item number has no length limit, so digits is the one test a filled value must pass. content
// has no test, so an empty one passes although the element has an emptyKey.
constexpr ManifestAttribute rpseDtls[] {
    {"rpseToQryItemNo", "QUERY_ITEMNO", AsWritten, Refused, {}, "", digits, "REPSEDTLS_ATT_NUMBER"},
    {"content", "RESPONSE"},
};

// fwdrID is kept in capitals, as are fwdr1 to fwdr5 of a consignment, so the same code is spelled
// alike in both tables. A brn may be missing, but one that is given has exactly 12 characters.
// telephone is tested even after a wrong length, so a tel that is both too long and malformed
// gives two findings under one key, which ends in ILLEGAL and so is given the reason each time.
constexpr ManifestAttribute fwdr[] {
    {"fwdrID", "FWDR_ID", Upper, Refused, upTo(35), "FWDR_ATT_ILLEGAL"},
    {"name", "FWDR_NAME", AsWritten, Refused, upTo(35), "FWDR_ATT_ILLEGAL"},
    {"addrLine1", "FWDR_ADDR1", AsWritten, Refused, upTo(35), "FWDR_ATT_ILLEGAL"},
    {"addrLine2", "FWDR_ADDR2", AsWritten, Passes, upTo(35), "FWDR_ATT_ILLEGAL"},
    {"addrLine3", "FWDR_ADDR3", AsWritten, Passes, upTo(35), "FWDR_ATT_ILLEGAL"},
    {"addrLine4", "FWDR_ADDR4", AsWritten, Passes, upTo(35), "FWDR_ATT_ILLEGAL"},
    {"brn", "FWDR_BRNO", AsWritten, Passes, exactly(12), "FWDR_ATT_BRN"},
    {"tel", "FWDR_TEL", AsWritten, Passes, upTo(15), "FWDR_ATT_ILLEGAL", telephone, "FWDR_ATT_ILLEGAL"},
};

// emptyCntr takes E or L where other flags take Y or N. flagLetters() recognises it by the column
// name EMPTY, so renaming the column there or here alone would turn its letters into Y and N. An
// empty refrigerated is not let through: it fails exactly(1) under its own key. decimal(2) leaves
// two digits before the point and two behind it, so a volInTEU of 12.34 fits.
constexpr ManifestAttribute cntr[] {
    {"cntrNo", "CNTNR_NO", Upper, Refused, upTo(17), "CNTR_ATT_ILLEGAL"},
    {"emptyCntr", "EMPTY", AsWritten, Passes, exactly(1), "CNTR_ATT_EMPTYCNTR", oneOf("EL ", false), "CNTR_ATT_EMPTYCNTR"},
    yesOrNo("refrigerated", "REFRIGERATOR", "CNTR_ATT_REFRIGERATED", Tested),
    {"cntrType", "CNTNR_TYPE", AsWritten, Passes, exactly(1), "CNTR_ATT_CNTRTYPE"},
    {"cntrDesc", "CNTNR_DESC", AsWritten, Passes, upTo(35), "CNTR_ATT_CNTRDESC"},
    {"volInTEU", "VOL_TEU", AsWritten, Passes, {}, "", decimal(2), "CNTR_ATT_VOLINTEU"},
    {"sealNo", "SEAL_NO", AsWritten, Passes, upTo(20), "CNTR_ATT_SEALNO"},
};

// The name alone is required. tel and pager follow the rule of a forwarder's tel: at most 15
// characters, and the form is tested whatever the length.
constexpr ManifestAttribute trml[] {
    {"trmlName", "TERMINAL_NAME", AsWritten, Refused, upTo(35), "TERMINAL_ATT_TRMLNAME"},
    {"addrLine1", "TERMINAL_ADDR1", AsWritten, Passes, upTo(35), "TERMINAL_ATT_ADDRLINE"},
    {"addrLine2", "TERMINAL_ADDR2", AsWritten, Passes, upTo(35), "TERMINAL_ATT_ADDRLINE"},
    {"addrLine3", "TERMINAL_ADDR3", AsWritten, Passes, upTo(35), "TERMINAL_ATT_ADDRLINE"},
    {"addrLine4", "TERMINAL_ADDR4", AsWritten, Passes, upTo(35), "TERMINAL_ATT_ADDRLINE"},
    {"ediAddr", "TERMINAL_EDI_ADDR", AsWritten, Passes, upTo(35), "TERMINAL_ATT_ILLEGAL"},
    {"tel", "TERMINAL_TEL", AsWritten, Passes, upTo(15), "TERMINAL_ATT_ILLEGAL", telephone, "TERMINAL_ATT_ILLEGAL"},
    {"pager", "TERMINAL_PAGER", AsWritten, Passes, upTo(15), "TERMINAL_ATT_ILLEGAL", telephone, "TERMINAL_ATT_ILLEGAL"},
};

// The capitals that begin PermitNo and StoreDesc make no difference when a file is read, as names
// are found without regard to case. The digits of qty are tested only when its length is right: 11
// digits give DCTYPE_ATT_QTY alone, and 1.5 gives DCTYPE_ATT_NUMBER.
constexpr ManifestAttribute dcType[] {
    {"typeCode", "TYPE_CODE", Upper, Refused, upTo(4), "DCTYPE_ATT_ILLEGAL"},
    {"qty", "QTY", AsWritten, Refused, upTo(10), "DCTYPE_ATT_QTY", digits, "DCTYPE_ATT_NUMBER"},
    {"qtyUnit", "QTY_UNIT", Upper, Passes, upTo(3), "DCTYPE_ATT_ILLEGAL"},
    {"PermitNo", "PERMIT", AsWritten, Passes, upTo(14), "DCTYPE_ATT_ILLEGAL"},
    {"StoreDesc", "GOOD_DESC", AsWritten, Passes, upTo(70), "DCTYPE_ATT_STOREDESC"},
};

// itemNo may be empty here, unlike the item numbers of the elements below a master, but a filled
// one must be digits. masterRefNo is a Reference, so blanks alone count as none. amended is
// limited to one character and no more; which marks are allowed is decided by CheckAmend().
// remarks keeps the defaults for its tests, so it takes text of whatever length.
constexpr ManifestAttribute master[] {
    {"itemNo", "", AsWritten, Passes, {}, "", digits, "MASTER_ATT_NUMBER"},
    {"amended", "AMEND", AsWritten, Passes, upTo(1), "MASTER_ATT_AMENDED"},
    {"masterRefNo", "MASTER_REF", Reference, Refused, upTo(30), "MASTER_ATT_MASTERREFNO"},
    {"traffic", "TRAFFIC", AsWritten, Passes, upTo(15), "MASTER_ATT_TRAFFIC"},
    yesOrNo("consolidated", "CONSOLIDATION", "MASTER_ATT_CONSOLIDATED"),
    yesOrNo("partShipment", "PART_SHIPMENT", "MASTER_ATT_PARTSHIPMENT"),
    {.name = "remarks", .column = "REMARKS", .part = Part::Remarks},
};

// A house bill, and the forwarder who issued it.
constexpr ManifestAttribute house(const char *name, const char *column, Keep keep)
{
    // The Fwdr element has the same part, so an export without house bills leaves out the
    // forwarders' rows together with the references and codes in the consignments.
    return {name, column, keep, Passes, upTo(35), "CONSIGN_ATT_ILLEGAL", {}, "", Part::HouseBills};
}
constexpr ManifestAttribute line(const char *name, const char *column)
{
    // For address lines that may stay empty. The consignor's first line is required, so consign
    // writes that entry out in full.
    return {name, column, AsWritten, Passes, upTo(35), "CONSIGN_ATT_ADDRLINE"};
}
constexpr ManifestAttribute party(const char *name, const char *column)
{
    // For names that may be missing; cnorName is required and therefore written out as well.
    return {name, column, AsWritten, Passes, upTo(35), "CONSIGN_ATT_NAME"};
}
constexpr ManifestAttribute contact(const char *name, const char *column)
{
    // Differs from party() in the key alone, so that the finding tells a contact person from a
    // name.
    return {name, column, AsWritten, Passes, upTo(35), "CONSIGN_ATT_CONTACTPERSON"};
}
constexpr ManifestAttribute phone(const char *name, const char *column)
{
    // Both tests run and share one key: a text of 16 characters is still tested for its form.
    return {name, column, AsWritten, Passes, upTo(15), "CONSIGN_ATT_ILLEGAL", telephone, "CONSIGN_ATT_ILLEGAL"};
}
constexpr ManifestAttribute country(const char *name, const char *column, const char *key = "CONSIGN_ATT_CNTYCODE")
{
    // Empty, or exactly two characters: one or three both fail. Ports pass a key of their own, so
    // that a finding tells a port's country from a party's.
    return {name, column, Upper, Passes, exactly(2), key};
}
constexpr ManifestAttribute port(const char *name, const char *column)
{
    // Five characters are the most, not the rule; a shorter code passes too.
    return {name, column, Upper, Passes, upTo(5), "CONSIGN_ATT_PORTCODE"};
}
constexpr ManifestAttribute place(const char *name, const char *column)
{
    // This key ends in ILLEGAL, so the finding also carries the reason, which that of port() does
    // not.
    return {name, column, AsWritten, Passes, upTo(35), "CONSIGN_ATT_ILLEGAL"};
}

// Both item numbers are required, yet neither has a column. House bills and forwarders lie in five
// pairs of columns within the row, so a sixth pair would need new columns besides new entries.
// ttlPkgs, qty and wgt take digits only, so 12.5 is refused; gdsVal is the one decimal, with 13
// digits before its point. storagePremise and remarks have no test.
constexpr ManifestAttribute consign[] {
    {"M_itemNo", "", AsWritten, Refused, {}, "", digits, "CONSIGN_ATT_NUMBER"},
    {"itemNo", "", AsWritten, Refused, {}, "", digits, "CONSIGN_ATT_NUMBER"},
    {"amended", "AMEND", AsWritten, Passes, upTo(1), "CONSIGN_ATT_AMENDED"},
    house("hseRef1", "HSE_REF1", Reference),
    house("fwdr1", "FWDR1", Upper),
    house("hseRef2", "HSE_REF2", Reference),
    house("fwdr2", "FWDR2", Upper),
    house("hseRef3", "HSE_REF3", Reference),
    house("fwdr3", "FWDR3", Upper),
    house("hseRef4", "HSE_REF4", Reference),
    house("fwdr4", "FWDR4", Upper),
    house("hseRef5", "HSE_REF5", Reference),
    house("fwdr5", "FWDR5", Upper),
    {"cnorName", "CNOR_NAME", AsWritten, Refused, upTo(35), "CONSIGN_ATT_NAME"},
    {"cnorAddrLine1", "CNOR_ADDR1", AsWritten, Refused, upTo(35), "CONSIGN_ATT_ADDRLINE"},
    line("cnorAddrLine2", "CNOR_ADDR2"),
    line("cnorAddrLine3", "CNOR_ADDR3"),
    line("cnorAddrLine4", "CNOR_ADDR4"),
    country("cnorCntyCode", "CNOR_COUNTRY"),
    {"cneeBRN", "CNEE_BRNO", AsWritten, Passes, exactly(12), "CONSIGN_ATT_BRN"},
    party("cneeName", "CNEE_NAME"),
    line("cneeAddrLine1", "CNEE_ADDR1"),
    line("cneeAddrLine2", "CNEE_ADDR2"),
    line("cneeAddrLine3", "CNEE_ADDR3"),
    line("cneeAddrLine4", "CNEE_ADDR4"),
    country("cneeCntyCode", "CNEE_COUNTRY"),
    phone("cneeTel", "CNEE_TEL"),
    party("np1Name", "NP1_NAME"),
    line("np1AddrLine1", "NP1_ADDR1"),
    line("np1AddrLine2", "NP1_ADDR2"),
    line("np1AddrLine3", "NP1_ADDR3"),
    line("np1AddrLine4", "NP1_ADDR4"),
    country("np1CntyCode", "NP1_COUNTRY"),
    phone("np1Tel", "NP1_TEL"),
    contact("np1ContactPerson", "NP1_CONTACT"),
    party("np2Name", "NP2_NAME"),
    line("np2AddrLine1", "NP2_ADDR1"),
    line("np2AddrLine2", "NP2_ADDR2"),
    line("np2AddrLine3", "NP2_ADDR3"),
    line("np2AddrLine4", "NP2_ADDR4"),
    country("np2CntyCode", "NP2_COUNTRY"),
    phone("np2Tel", "NP2_TEL"),
    contact("np2ContactPerson", "NP2_CONTACT"),
    party("np3Name", "NP3_NAME"),
    line("np3AddrLine1", "NP3_ADDR1"),
    line("np3AddrLine2", "NP3_ADDR2"),
    line("np3AddrLine3", "NP3_ADDR3"),
    line("np3AddrLine4", "NP3_ADDR4"),
    country("np3CntyCode", "NP3_COUNTRY"),
    phone("np3Tel", "NP3_TEL"),
    contact("np3ContactPerson", "NP3_CONTACT"),
    port("loadPortCode", "LOAD_PORT"),
    place("loadPortDesc", "LOAD_DESC"),
    country("loadPortCnty", "LOAD_COUNTRY", "CONSIGN_ATT_PORTCNTY"),
    port("receiptPortCode", "REP_PORT"),
    place("receiptPortDesc", "REP_DESC"),
    country("receiptPortCnty", "REP_COUNTRY", "CONSIGN_ATT_PORTCNTY"),
    port("dischrgPortCode", "DSCRG_PORT"),
    place("dischrgPortDesc", "DSCRG_DESC"),
    country("dischrgPortCnty", "DSCRG_COUNTRY", "CONSIGN_ATT_PORTCNTY"),
    port("deliveryPortCode", "DEST_PORT"),
    place("deliveryPortDesc", "DEST_DESC"),
    country("deliveryPortCnty", "DEST_COUNTRY", "CONSIGN_ATT_PORTCNTY"),
    {"cy_CFS", "CY_CFS", Upper, Passes, upTo(3), "CONSIGN_ATT_ILLEGAL"},
    {"freightCharge", "FREIGHT_CHARGE", Upper, Passes, exactly(1), "CONSIGN_ATT_FREIGTHCHARGE"},
    {"goDown", "GODOWN", Upper, Passes, upTo(20), "CONSIGN_ATT_GODOWN"},
    {"ttlPkgs", "CON_PKG", AsWritten, Passes, upTo(10), "CONSIGN_ATT_TTLPKGS", digits, "CONSIGN_ATT_FORMAT"},
    {"storagePremise", "PREMISE"},
    yesOrNo("transhipment", "TXSHIPMENT", "CONSIGN_ATT_TRANSHIPMENT"),
    {"gdsVal", "GOODS_VALUE", AsWritten, Passes, {}, "", decimal(13), "CONSIGN_ATT_GDSVAL"},
    {"curCode", "CURRENCY", Upper, Passes, exactly(3), "CONSIGN_ATT_CURCODE"},
    {"qty", "CON_QTY", AsWritten, Passes, upTo(6), "CONSIGN_ATT_QTY", digits, "CONSIGN_ATT_FORMAT"},
    {"qtyUnit", "CON_QTYUNIT", Upper, Passes, upTo(35), "CONSIGN_ATT_ILLEGAL"},
    {"wgt", "CON_WGT", AsWritten, Passes, upTo(8), "CONSIGN_ATT_WGT", digits, "CONSIGN_ATT_FORMAT"},
    {"wgtUnit", "CON_WGTUNIT", Upper, Passes, exactly(3), "CONSIGN_ATT_FORMAT"},
    {"hdlLocCode", "HDL_LOC", Upper, Passes, upTo(4), "CONSIGN_ATT_ILLEGAL"},
    {"hdlLocDesc", "HDL_LOC_DESC", AsWritten, Passes, upTo(50), "CONSIGN_ATT_HDLLOCDESC"},
    {"spclReqCode", "HDL_REQ", Upper, Passes, upTo(1), "CONSIGN_ATT_ILLEGAL"},
    {"spclReqDesc", "HDL_REQDESC", AsWritten, Passes, upTo(100), "CONSIGN_ATT_SPCLREQDESC"},
    {.name = "remarks", .column = "REMARKS", .part = Part::Remarks},
};

// An empty cntrized or pkgType fails its length test under its own key, while an empty gdsDesc
// gets CARGO_ATT_EMPTY. volUnit has a true range: two or three characters pass, one or four fail.
// vol is a whole number of up to 8 digits, but volInTEU is a decimal with room for four digits
// before the point, two more than a container's.
constexpr ManifestAttribute cargo[] {
    {"M_itemNo", "", AsWritten, Refused, {}, "", digits, "CARGO_ATT_NUMBER"},
    {"C_itemNo", "", AsWritten, Refused, {}, "", digits, "CARGO_ATT_NUMBER"},
    {"itemNo", "", AsWritten, Refused, {}, "", digits, "CARGO_ATT_NUMBER"},
    {"amended", "AMEND", AsWritten, Passes, upTo(1), "CARGO_ATT_AMENDED"},
    yesOrNo("cntrized", "CONTAINERIZED", "CARGO_ATT_CNTRIZED", Tested),
    {"gdsDesc", "GOOD_DESC", AsWritten, Refused},
    {"dcType", "DC_TYPE", Upper, Passes, exactly(1), "CARGO_ATT_DCTYPE"},
    {"pkgType", "CAR_PKGTYPE", Upper, Tested, exactly(2), "CARGO_ATT_PKGTYPE"},
    {"pkgDesc", "CAR_PKGDESC", AsWritten, Passes, upTo(20), "CARGO_ATT_PKGDESC"},
    {"noOfPkgs", "CAR_PKG", AsWritten, Passes, upTo(7), "CARGO_ATT_NOOFPKGS", digits, "CARGO_ATT_FORMAT"},
    {"marksNos", "MARKS_NOS"},
    {"qty", "CAR_QTY", AsWritten, Passes, upTo(6), "CARGO_ATT_QTY", digits, "CARGO_ATT_FORMAT"},
    {"qtyUnit", "CAR_QTYUNIT", Upper, Passes, upTo(35), "CARGO_ATT_QTYUNIT"},
    {"wgt", "CAR_WGT", AsWritten, Passes, upTo(8), "CARGO_ATT_WGT", digits, "CARGO_ATT_FORMAT"},
    {"wgtUnit", "CAR_WGTUNIT", Upper, Passes, exactly(3), "CARGO_ATT_WGTUNIT"},
    {"vol", "CAR_VOL", AsWritten, Passes, upTo(8), "CARGO_ATT_VOL", digits, "CARGO_ATT_FORMAT"},
    {"volUnit", "CAR_VOLUNIT", Upper, Passes, {2, 3}, "CARGO_ATT_VOLUNIT"},
    {"volInTEU", "CAR_VOLTEU", AsWritten, Passes, {}, "", decimal(4), "CARGO_ATT_VOLINTEU"},
    yesOrNo("exempted", "ARTICLE", "CARGO_ATT_EXEMPTED"),
};

// cntrNo and wagonNo may both be empty; no test in this table asks for either. cntrNo has the same
// limit and capitals as in cntr, so that a container is spelled alike in M_EQPT and M_CNTNR.
// Change both together.
constexpr ManifestAttribute eqt[] {
    {"M_itemNo", "", AsWritten, Refused, {}, "", digits, "EQT_ATT_NUMBER"},
    {"C_itemNo", "", AsWritten, Refused, {}, "", digits, "EQT_ATT_NUMBER"},
    {"G_itemNo", "", AsWritten, Refused, {}, "", digits, "EQT_ATT_NUMBER"},
    {"cntrNo", "CONTAINER_NO", Upper, Passes, upTo(17), "EQT_ATT_ILLEGAL"},
    {"wagonNo", "WAGON_NO", AsWritten, Passes, upTo(35), "EQT_ATT_ILLEGAL"},
};

// The four item numbers are required, but permitNo is not, so an element without a permit passes
// these tests.
constexpr ManifestAttribute dc[] {
    {"M_itemNo", "", AsWritten, Refused, {}, "", digits, "DC_ATT_NUMBER"},
    {"C_itemNo", "", AsWritten, Refused, {}, "", digits, "DC_ATT_NUMBER"},
    {"G_itemNo", "", AsWritten, Refused, {}, "", digits, "DC_ATT_NUMBER"},
    {"itemNo", "", AsWritten, Refused, {}, "", digits, "DC_ATT_NUMBER"},
    {"permitNo", "PERMIT_NO", AsWritten, Passes, upTo(14), "DC_ATT_ILLEGAL"},
};

// Here the reference is required too: an empty refNo gives SD_ATT_EMPTY, one of 21 characters
// SD_ATT_ILLEGAL with the reason.
constexpr ManifestAttribute sd[] {
    {"M_itemNo", "", AsWritten, Refused, {}, "", digits, "SD_ATT_NUMBER"},
    {"C_itemNo", "", AsWritten, Refused, {}, "", digits, "SD_ATT_NUMBER"},
    {"G_itemNo", "", AsWritten, Refused, {}, "", digits, "SD_ATT_NUMBER"},
    {"itemNo", "", AsWritten, Refused, {}, "", digits, "SD_ATT_NUMBER"},
    {"refNo", "DOC_REF", AsWritten, Refused, upTo(20), "SD_ATT_ILLEGAL"},
};

// manifestElement() uses the Element as an index, so each row must stand at the place of its id:
// Master is 10 and stands eleventh. A new element goes into the enum and into this table at the
// same place. Element::None lies one past the end and must not be looked up; it marks an element
// without a parent. The first four elements share M_CM, so their column names must not clash. Each
// parent stands before its children here.
constexpr ManifestElement elements[] {
    {Element::Header, "Header", "M_CM", header, "HEADER_ATT_EMPTY", "ERR_GEN_HEADER"},
    {Element::TransportDtls, "TransportDtls", "M_CM", transportDtls, "", "ERR_GEN_TRANSDTLS"},
    {Element::GlobalRemarks, "GlobalRemarks", "M_CM", globalRemarks, "", "ERR_GEN_HEADER", Part::Remarks},
    {Element::EmptyWagon, "EmptyWagon", "M_CM", emptyWagon, "EMPTYWAGON_ATT_EMPTY", "ERR_GEN_HEADER"},
    {Element::Rpse, "Rpse", "M_REF", rpse, "RPSE_ATT_EMPTY", "ERR_GEN_RPSEREF", Part::References},
    {Element::RpseDtls, "RpseDtls", "M_QRYDTL", rpseDtls, "REPSEDTLS_ATT_EMPTY", "ERR_GEN_RPSEREF", Part::References,
        Element::Rpse},
    {Element::Fwdr, "Fwdr", "M_FWDR", fwdr, "FWDR_ATT_EMPTY", "ERR_GEN_FWDRS", Part::HouseBills},
    {Element::Cntr, "Cntr", "M_CNTNR", cntr, "CNTR_ATT_EMPTY", "ERR_GEN_CNTRS"},
    {Element::Trml, "Trml", "M_TRMNL", trml, "TERMINAL_ATT_EMPTY", "ERR_GEN_TRMLS", Part::Terminals},
    {Element::DcType, "DcType", "M_STRDTL", dcType, "DCTYPE_ATT_EMPTY", "ERR_GEN_STORES", Part::Stores},
    {Element::Master, "Master", "M_MASTER", master, "MASTER_ATT_EMPTY", "ERR_GEN_XML"},
    {Element::Consign, "Consign", "M_CNSGNT", consign, "CONSIGN_ATT_EMPTY", "ERR_GEN_CONSIGN", Part::Always, Element::Master},
    {Element::Cargo, "Cargo", "M_CARGO", cargo, "CARGO_ATT_EMPTY", "ERR_GEN_CARGO", Part::Always, Element::Consign},
    {Element::Eqt, "Eqt", "M_EQPT", eqt, "EQT_ATT_EMPTY", "ERR_GEN_EQPT", Part::Always, Element::Cargo},
    {Element::DC, "DC", "M_DC", dc, "DC_ATT_EMPTY", "ERR_GEN_DC", Part::Permits, Element::Cargo},
    {Element::SD, "SD", "M_SD", sd, "SD_ATT_EMPTY", "ERR_GEN_SD", Part::Documents, Element::Cargo},
};

}

// The array and the attribute arrays it points to live as long as the program, so a caller may
// keep the span or references into it.
std::span<const ManifestElement> manifestElements()
{
    return elements;
}
