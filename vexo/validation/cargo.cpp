// Cargo items, and the equipment, permits and documents that belong to them.
#include "vexo/validation/tables.h"

namespace rules {

namespace {

constexpr const char *bulkTypes = "VQ|VG|VL|VY|VR|VO"; // gas, liquid and solid in bulk
// The two conditions part the rules for amounts. Items not in bulk need marks and a number of
// packages, and may not have a quantity; items in bulk may not have a number of packages.
constexpr Check bulk = of("CAR_PKGTYPE", is(bulkTypes)), notBulk = of("CAR_PKGTYPE", isNot(bulkTypes));

// Fills the texts of 7901A, 7902 and 7921 with the name of the package type, so the user doesn't
// have to know the code.
QVariantList packageType(const Record &record, const Rule &)
{
    const QString code = record.text("CAR_PKGTYPE");
    // Goes through the run's cached index, so a fault in thousands of items doesn't read the table
    // again each time.
    const QString name = record.run.index("PACKAGE", "CODE").first({code}).text("DESCRIPTION");
    // A code without a description is shown as it is, so the text has no gap.
    return {name.isEmpty() ? code : name};
}

// `given` and `blank` can hold together, for a value of spaces: such a GOOD_DESC gets
// GOOD_DESC_SPACE, an empty one 7600. Chains put the special case first: a missing CAR_PKG gets
// 7901A if the package type is known, and 7901 only otherwise, so their order matters. By ship
// both weight and volume are needed (7951, 8021), with modes 2 and 4 a weight only if there is no
// volume (7952). Each unit follows its amount: needed when that is filled, refused when it is
// blank.
constexpr Rule item[] {
    {CM | MT, "CARGO_ID", {}, blank, "CARGO_ITEM_NO_MISS"},
    {CM | MT, "GOOD_DESC", {given}, blank, "GOOD_DESC_SPACE", at("mCargoDesc")},
    {CM | MT, "GOOD_DESC", {}, empty, "7600", at("mCargoDesc")},
    {CM | MT, "GOOD_DESC", {filled}, startsBlank(70), "GOOD_DESC_SPACE", at("mCargoDesc")},
    {CM | MT, "GOOD_DESC", {filled}, lineFeed, "GOOD_DESC_ENTER", at("mCargoDesc")},
    {CM | MT, "GOOD_DESC", {filled}, longerThan(350), "GOOD_DESC_LENGTH_EXCEED", at("mCargoDesc")},
    {CM | MT, "GOOD_DESC", {}, unicode, "GOOD_DESC", at("mCargoDesc")},
    {CM | MT, "CONTAINERIZED", {}, blank, "CNTNR_IND_MISS", at("wdbcmbxCntnrInd")},
    {CM | MT, "CONTAINERIZED", {}, isNot("True|False"), "7611", at("wdbcmbxCntnrInd"), orElse},
    {CM, "CONTAINERIZED", {}, english, "CNTNR_IND", at("wdbcmbxCntnrInd")},
    {CM, "DC_TYPE", {of("DECLARE_CODE", is("002"))}, blank, "DC_TYPE_MISS", at("wdbcmbxDCType")},
    {CM | MT, "DC_TYPE", {given}, isNot("H|L|T|M|N"), "7651", at("wdbcmbxDCType")},
    {CM, "DC_TYPE", {}, english, "DC_TYPE", at("wdbcmbxDCType")},

    {CM | MT, "MARKS_NOS", {notBulk}, blank, "7701", at("dbmShipMarks")},
    {CM, "MARKS_NOS", {notBulk}, startsBlank(26), "MARK_NO_MISS", at("dbmShipMarks")},
    {MT, "MARKS_NOS", {filled}, startsBlank(26), "MARK_NO_MISS", at("dbmShipMarks")},
    {CM | MT, "MARKS_NOS", {bulk, given}, blank, "MARK_NO_SPACE", at("dbmShipMarks")},
    {CM | MT, "MARKS_NOS", {}, lineFeed, "MARK_NO_ENTER", at("dbmShipMarks")},
    {CM | MT, "MARKS_NOS", {}, longerThan(260), "MARK_NO_LENGTH_EXCEED", at("dbmShipMarks")},
    {CM | MT, "MARKS_NOS", {}, unicode, "MARK_NO", at("dbmShipMarks")},

    {CM | MT, "CAR_PKGTYPE", {}, lowerCase, "PKG_TYPE_INV", at("wPackType")},
    {CM | MT, "CAR_PKGTYPE", {}, blank, "7800", at("wPackType")},
    {CM | MT, "CAR_PKGTYPE", {}, notIn(PackageTypes), "7801", at("wPackType"), orElse},
    {CM | MT, "CAR_PKGTYPE", {}, english, "PKG_TYPE", at("wPackType"), orElse},
    {CM | MT, "CAR_PKGDESC", {of("CAR_PKGTYPE", is("9G"))}, blank, "7851", at("wdbedtPackDesc"), orElse},
    {CM | MT, "CAR_PKGDESC", {of("CAR_PKGTYPE", is("NF"))}, blank, "7852", at("wdbedtPackDesc"), orElse},
    {CM | MT, "CAR_PKGDESC", {of("CAR_PKGTYPE", is("9G|NF"))}, unicode, "PKG_TYPE_DESC", at("wdbedtPackDesc"), orElse},

    {CM | MT, "CAR_PKG", {notBulk, of("CAR_PKGTYPE", in(PackageTypes))}, blank, {"7901A", packageType}, at("wdbedtNOPackage")},
    {CM | MT, "CAR_PKG", {notBulk}, blank, "7901", at("wdbedtNOPackage"), orElse},
    {CM, "CAR_PKG", {notBulk}, english, "PKG", at("wdbedtNOPackage")},
    {CM | MT, "CAR_PKG", {bulk}, filled, {"7902", packageType}, at("wdbedtNOPackage")},
    {CM | MT, "CAR_PKG", {filled}, longerThan(7), "PKG_LENGTH_EXCEED", at("wdbedtNOPackage")},
    {CM | MT, "CAR_PKG", {filled}, notWholeFrom(1), "7903", at("wdbedtNOPackage")},
    {MT, "CAR_PKG", {}, english, "PKG", at("wdbedtNOPackage")},

    {CM | MT, "CAR_QTY", {filled}, longerThan(6), "CARGO_QTY_LENGTH_EXCEED", at("wdbedtQtyCargo")},
    {CM | MT, "CAR_QTY", {filled}, notWholeFrom(0), "CARGO_QTY_NEG", at("wdbedtQtyCargo"), orElse},
    {CM | MT, "CAR_QTY", {notBulk, of("CAR_PKGTYPE", given)}, filled, {"7921", packageType}, at("wdbedtQtyCargo")},
    {CM | MT, "CAR_QTY", {}, english, "CARGO_QTY", at("wdbedtQtyCargo")},
    {CM | MT, "CAR_QTYUNIT", {}, english, "CARGO_QTY_UNIT", at("wdbedtQtyUnit")},
    {CM | MT, "CAR_QTYUNIT", {of("CAR_QTY", filled)}, blank, "7931", at("wdbedtQtyUnit")},
    {CM | MT, "CAR_QTYUNIT", {of("CAR_QTY", blank)}, filled, "7932", at("wdbedtQtyUnit")},

    {CM | MT, "CAR_WGT", {filled}, longerThan(8), "GROSS_WGT_LENGTH_EXCEED", at("wdbedtGrossWeight")},
    {CM | MT, "CAR_WGT", {filled}, notWholeFrom(0), "GROSS_WGT_NEG", at("wdbedtGrossWeight"), orElse},
    {CM | MT, "CAR_WGT", {ship}, blank, "7951", at("wdbedtGrossWeight")},
    {CM | MT, "CAR_WGT", {mode("2|4"), of("CAR_VOL", blank)}, blank, "7952", at("wdbedtGrossWeight")},
    {CM | MT, "CAR_WGT", {}, english, "GROSS_WGT", at("wdbedtGrossWeight")},
    {CM | MT, "CAR_WGTUNIT", {of("CAR_WGT", filled)}, blank, "8001", at("wdbcmbxWgtUnit")},
    {CM | MT, "CAR_WGTUNIT", {of("CAR_WGT", blank)}, filled, "8002", at("wdbcmbxWgtUnit")},
    {CM | MT, "CAR_WGTUNIT", {given}, lowerCase, "8003", at("wdbcmbxWgtUnit")},
    {CM | MT, "CAR_WGTUNIT", {given}, notIn(CargoWeights), "8003", at("wdbcmbxWgtUnit"), orElse},
    {CM, "CAR_WGTUNIT", {}, english, "WGT_UNIT", at("wdbcmbxWgtUnit")},

    {CM | MT, "CAR_VOL", {filled}, longerThan(8), "GROSS_VOL_LENGTH_EXCEED", at("wdbedtGrossVolume")},
    {CM | MT, "CAR_VOL", {filled}, notWholeFrom(0), "GROSS_VOL_NEG", at("wdbedtGrossVolume"), orElse},
    {CM | MT, "CAR_VOL", {ship}, blank, "8021", at("wdbedtGrossVolume")},
    {CM, "CAR_VOL", {ship}, english, "GROSS_VOL", at("wdbedtGrossVolume")},
    {MT, "CAR_VOL", {}, english, "GROSS_VOL", at("wdbedtGrossVolume")},
    {CM | MT, "CAR_VOLUNIT", {of("CAR_VOL", filled)}, blank, "8031", at("wdbcmbxVolUnit")},
    {CM | MT, "CAR_VOLUNIT", {of("CAR_VOL", blank)}, filled, "8032", at("wdbcmbxVolUnit")},
    {CM | MT, "CAR_VOLUNIT", {given}, notExactlyIn(CargoVolumes), "8033", at("wdbcmbxVolUnit")},
    {CM | MT, "CAR_VOLUNIT", {}, english, "VOL_UNIT", at("wdbcmbxVolUnit")},

    {CM | MT, "CAR_VOLTEU", {of("CONTAINERIZED", is("True")), ship}, blank, "8201", at("wdbedtVolTEU")},
    {CM | MT, "CAR_VOLTEU", {filled}, longerThan(7), "CARGO_TEU_LENGTH_EXCEED", at("wdbedtVolTEU")},
    {CM | MT, "CAR_VOLTEU", {filled}, notNumberFrom(0), "CARGO_TEU_NEG", at("wdbedtVolTEU"), orElse},
    {CM | MT, "CAR_VOLTEU", {filled}, fitsNot("9(4)v99"), {"CARGO_TEU_INV", value}, at("wdbedtVolTEU"), orElse},
    {MT, "CAR_VOLTEU", {}, english, "CARGO_TEU", at("wdbedtVolTEU")},
    {CM | MT, "ARTICLE", {given}, isNot("True|False"), "8301", at("wdbcmbxExemptArticle")},
    {CM | MT, "ARTICLE", {of("TXSHIPMENT", is("True")), filled}, isNot("True"), "8302", at("wdbcmbxExemptArticle")},
    {CM, "ARTICLE", {of("TXSHIPMENT", is("True")), filled}, english, "EXEM_ART_IND", at("wdbcmbxExemptArticle")},
    {CM, "AMEND", {}, blank, "8320"},
    {CM, "AMEND", {}, isNot("True|False"), "8321", {}, orElse},
    {CM, "AMEND", {of("MSG_FUNC", is("9"))}, isNot("False"), "8322", {}, orElse},
};
// From 1 to 999 items pass. An empty list has a different number in CM and in MT, hence two rules.
constexpr Rule itemNumber[] {
    {CM, "", {}, none, "7400"},
    {MT, "", {}, none, "7402"},
    {CM | MT, "", {}, moreThan(999), "CARGO_CMAX_EXCEED"},
};

// A CONTAINERIZED that is blank or has another value meets neither, so the rules that depend on
// these two stay silent and the item's own rules report the wrong value.
constexpr Check containerized = of("CONTAINERIZED", is("True")), loose = of("CONTAINERIZED", is("False"));

// With mode 2 equipment is needed even for loose items, and orElse keeps a containerized one from
// getting 7351 twice. 7352 leaves mode 2 out, or a loose item there could satisfy neither rule.
// Loose with mode 2 and no equipment gives 7351; loose with mode 4 and one record gives 7352.
constexpr Rule equipmentNumber[] {
    {CM | MT, "", {containerized}, none, "7351"},
    {CM | MT, "", {mode("2")}, none, "7351", {}, orElse},
    {CM | MT, "", {loose, mode("1|4|8")}, moreThan(0), "7352"},
    {CM | MT, "", {}, moreThan(2000), "EQPT_MAX_EXCEED"},
};
// What a record has to name depends on the item and the mode: containerized with mode 1 needs a
// container and refuses a wagon, loose with mode 2 the reverse, and containerized with mode 2
// needs both. A container also has to be among those the message declares in CNTNR, or 7363 is
// reported.
constexpr Rule equipment[] {
    {CM | MT, "CONTAINER_NO", {containerized}, blank, "7361"},
    {CM | MT, "CONTAINER_NO", {loose}, filled, "7362"},
    {CM | MT, "CONTAINER_NO", {given}, notIn(DeclaredContainers), "7363"},
    {CM | MT, "CONTAINER_NO", {}, english, "CNTNR_NO"},
    {CM | MT, "WAGON_NO", {mode("2")}, blank, "7371"},
    {CM | MT, "WAGON_NO", {mode("1|4|8")}, filled, "7372"},
    {CM | MT, "WAGON_NO", {}, english, "WAGON_NO"},
};

// There is no lower limit, unlike for cargo items: none pass, and so do 99.
constexpr Rule permitNumber[] {
    {CM | MT, "", {}, moreThan(99), "DC_MAX_EXCEED"},
};
// The permit number is asked for only when DC_ID is above 0, so a row with a blank or zero DC_ID
// is reported for that first and not for the missing permit too.
constexpr Rule permit[] {
    {CM | MT, "DC_ID", {}, blank, "8360"},
    {CM | MT, "DC_ID", {}, notWholeFrom(1), "8361", {}, orElse},
    {CM, "DC_ID", {}, english, "DC_ITEM_NO"},
    {CM | MT, "PERMIT_NO", {of("DC_ID", above(0))}, blank, "DC_PERMIT_NO_MISS"},
    {CM | MT, "PERMIT_NO", {}, english, "DC_PERMIT_NO"},
};

// The same bounds as for permits: 0 to 99 documents.
constexpr Rule documentNumber[] {
    {CM | MT, "", {}, moreThan(99), "SD_MAX_EXCEED"},
};
// Unlike the permit number, the reference is needed whatever SD_ID holds: an empty row gets both
// 8450 and 8600.
constexpr Rule document[] {
    {CM | MT, "SD_ID", {}, blank, "8450"},
    {CM | MT, "SD_ID", {}, notWholeFrom(1), "8451", {}, orElse},
    {CM, "SD_ID", {}, english, "SD_ITEM_NO"},
    {CM | MT, "DOC_REF", {}, blank, "8600"},
    {CM | MT, "DOC_REF", {}, english, "SD_REF_NO"},
};

}

// The rules for a single record and those for the number of records are separate lists because
// Run::bind() looks up their columns differently: those of a record from its own level, those of a
// count from the level around it.
const RuleList cargoRules = item, cargoCount = itemNumber;
// The count rules can ask for CONTAINERIZED although that is a column of the cargo item: with no
// equipment there is no record to ask, only the item around it.
const RuleList equipmentRules = equipment, equipmentCount = equipmentNumber;
const RuleList permitRules = permit, permitCount = permitNumber;
const RuleList documentRules = document, documentCount = documentNumber;

}
