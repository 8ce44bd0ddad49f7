/*
 * Ties the cargo manifest together for the editor: the three levels of its outline with their
 * captions, the pages that are not plain records, and the records and lists that other files
 * define. The tables hold functions rather than objects, so a page comes into being when its maker
 * is called with an editor window.
 */
#include "vexo/manifest/cargomanifest.h"
#include "vexo/bills/references.h"
#include "vexo/manifest/declaration.h"
#include "vexo/manifest/stores.h"

namespace {

const Texts texts("vexo_main.lng");

constexpr LevelSpec levels[] = {
    {"MASTER", "Master", "CAP_A_MASTER",
        [](const Row &bill) { return billCaption(bill.toInt("MASTER_ID"), bill.text("MASTER_REF"), bill.text("CONSOLIDATION")); },
        "MASTER_REF"},
    {"CNSGNT", "Consignment", "CAP_A_CNSGNT",
        [](const Row &row) {
            return consignmentCaption(row.toInt("CON_ID"),
                {row.text("HSE_REF1"), row.text("HSE_REF2"), row.text("HSE_REF3"), row.text("HSE_REF4"), row.text("HSE_REF5")});
        }},
    {"CARGO", "Cargo", "CAP_A_CARGO", [](const Row &cargo) { return cargoCaption(cargo.toInt("CARGO_ID")); }},
};

// One class serves both kinds of stores; the argument tells held from loaded.
constexpr OtherPage others[] = {
    {"Dutiable Stores Held", StoresHeld, 0,
        [](MessageWindow &editor) -> EditorPage * { return new StoresPage(editor, StoresPage::Held); }},
    {"Dutiable Stores Load", StoresLoad, 0,
        [](MessageWindow &editor) -> EditorPage * { return new StoresPage(editor, StoresPage::Loaded); }},
    {"Declaration", Declaration, 0, [](MessageWindow &editor) -> EditorPage * { return new DeclarationPage(editor); }},
    {"GovQueryItem", ReferenceDetails, 2, makeQueryItemPage},
};

}

const EditorSpec cargoManifest {Master, true, texts, levels, manifestRecords, manifestLists, others};
