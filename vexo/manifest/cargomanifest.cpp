#include "vexo/manifest/cargomanifest.h"

namespace {

const Texts texts("vexo_main.lng");

constexpr LevelSpec levels[] = {
    {"MASTER", "Master", "CAP_A_MASTER",
        [](const Row &bill) {
            return billCaption(bill.toInt("MASTER_ID"), bill.text("MASTER_REF"), bill.text("CONSOLIDATION"));
        }},
    {"CNSGNT", "Consignment", "CAP_A_CNSGNT",
        [](const Row &row) {
            return consignmentCaption(row.toInt("CON_ID"),
                {row.text("HSE_REF1"), row.text("HSE_REF2"), row.text("HSE_REF3"), row.text("HSE_REF4"), row.text("HSE_REF5")});
        }},
    {"CARGO", "Cargo", "CAP_A_CARGO", [](const Row &cargo) { return cargoCaption(cargo.toInt("CARGO_ID")); }},
};

// Codes that a column holds and no table lists.
struct Word
{
    const char *list, *code, *key;
};
constexpr Word codeWords[] = {
    {"CONSOLIDATION", "True", "CAP_CONSOLIDATED"},
    {"CONSOLIDATION", "False", "CAP_NON_CONSOLIDATED"},
    {"PART_SHIPMENT", "True", "CAP_PART"},
    {"PART_SHIPMENT", "False", "CAP_NON_PART"},
    {"CONTAINERIZED", "True", "CONTAINERIZEDGETTEXT_TRUE"},
    {"CONTAINERIZED", "False", "CONTAINERIZEDGETTEXT_FALSE"},
    {"CNTNR_TYPE", "1", "CNTNR_TYPE_1"},
    {"CNTNR_TYPE", "2", "CNTNR_TYPE_2"},
    {"CNTNR_TYPE", "3", "CNTNR_TYPE_3"},
    {"CNTNR_TYPE", "4", "CNTNR_TYPE_4"},
    {"EMPTY", "True", "EMPTY_TRUE"},
    {"EMPTY", "False", "EMPTY_FALSE"},
    {"REFRIGERATOR", "True", "REFRIGERATOR_TRUE"},
    {"REFRIGERATOR", "False", "REFRIGERATOR_FALSE"},
    {"UNUSED", "1", "CAP_UNUSED"},
};

}

const EditorSpec cargoManifest {Master, texts, levels, manifestRecords, manifestLists};

CodeList manifestCodes(const QString &list)
{
    CodeList codes;
    for (const Word &word : codeWords)
        if (list == QLatin1String(word.list))
            codes << CodeItem {word.code, texts(word.key)};
    const bool units = list == "BW" || list == "GW" || list == "GV"; // of a consignment's weight, of gross weight, of volume
    return !codes.isEmpty() ? codes : codeList(units ? "MeasureCode:" + list : list);
}

QString documentName(const QString &transportMode, bool house)
{
    if (transportMode == "2")
        return texts(house ? "CAP_HOUSE_CARGO_RECEIPT" : "CAP_CARGO_RECEIPT");
    if (transportMode == "4")
        return texts(house ? "CAP_HOUSE_AIR_WAYBILL" : "CAP_AIR_WAYBILL");
    return texts(house ? "CAP_HOUSE_BL" : "CAP_BL");
}
