// What the header and the bills keep in dialogs: the carrier, and the values that decide the structure of the manifest.
#include "commkit/rowdialog.h"
#include "vexo/bills/pagerules.h"
#include "vexo/manifest/cargomanifest.h"
#include "vexo/outline/records.h"

#include <QComboBox>

using namespace pages;

namespace {

// Just the two hints on the statement choice come from these texts; refusals are worded by
// cargoManifest.texts.
const Texts settingTexts("vexo_chgkey.lng");

// Describes one dialog as data, so that carrier, settings and consolidation all run through
// show(). Both function pointers may stay null, and show() tests each before calling it.
struct SettingsSpec
{
    RowDialogSpec dialog;
    std::span<const FieldRule> rules = {};
    // Last touches before the row is written; throws Error to refuse the change.
    void (*saving)(ManifestEditor &editor, DataSet &row) = nullptr;
    void (*saved)(ManifestEditor &editor) = nullptr; // what else the change touches, in the same transaction
    bool enterCancels = false;
};

// ---- Carrier

// clang-format off
constexpr FieldSpec carrierFields[] = {
    {.control = "wdbedtCarrierName", .column = "CR_NAME", .span = 12, .label = "lbl_Name", .mark = "lblCI_CrName"},
    {.control = "wdbcmbxIDType", .column = "CR_IDTYPE", .kind = FieldKind::Choice, .span = 6, .items = "BR,HK,PS,TD", .label = "lbl_IDType", .mark = "lblCI_CarrierIDType"},
    {.control = "wdbedtCarrierID", .column = "CR_ID", .span = 6, .upperCase = true, .label = "lbl_ID", .mark = "lblCI_CrID"},
    {.control = "wdbedtBRNo", .column = "CR_BRNO", .span = 6, .upperCase = true, .label = "lbl_BR_No", .mark = "lblCI_CarrierBRNo"},
    {.control = "wdbedtCIAddr1", .column = "CR_ADDR1", .span = 12, .label = "lbl_Address", .mark = "lblCI_CRAddr"},
    {.control = "wdbedtCIAddr2", .column = "CR_ADDR2", .span = 12, .label = "lbl_Address2"},
    {.control = "wdbedtCIAddr3", .column = "CR_ADDR3", .span = 6, .label = "lbl_Address3"},
    {.control = "wdbedtCIAddr4", .column = "CR_ADDR4", .span = 6, .label = "lbl_Address4"},
    {.control = "wdbedtCarrierTel", .column = "CR_TEL", .span = 6, .label = "lbl_Tel"},
    {.control = "wdbedtCarrierFax", .column = "CR_FAX", .span = 6, .label = "lbl_Fax"},
    {.control = "wdbedtName1", .column = "CR_CONTACT1", .span = 6, .label = "lbl_1stContactName"},
    {.control = "wdbedtName2", .column = "CR_CONTACT2", .span = 6, .label = "lbl_2ndContactName"},
};
// Two of these rules build on each other. With STATEMENT 2 the ID type must be given, and once it
// is filled the ID must be given too; with another statement both may stay empty together.
constexpr FieldRule carrierRules[] = {
    {.control = "wdbedtCarrierName", .mandatory = always},
    {.control = "wdbcmbxIDType", .mandatory = [](const Facts &f) { return f.headerIs("STATEMENT", {"2"}); }},
    {.control = "wdbedtCarrierID", .mandatory = [](const Facts &f) { return f.filled("wdbcmbxIDType"); }},
    {.control = "wdbedtBRNo", .mandatory = always},
    {.control = "wdbedtCIAddr1", .mandatory = always},
};
// Without hooks the row is written as entered, and all that follows it is the status reset done by
// show().
constexpr SettingsSpec carrierDialog {
    .dialog = {.form = "frmManifestCI", .table = "M_CM", .fields = carrierFields, .log = "SYS_SAVE_CARRIER"}, .rules = carrierRules};

// ---- Settings of the whole manifest

constexpr FieldSpec settingFields[] = {
    {.control = "cmbxStatement", .column = "STATEMENT", .kind = FieldKind::Choice, .span = 12, .items = "1,2", .chosen = true, .label = "lblStatement"},
    {.control = "cmbxTxprtMode", .column = "TXPRT_MODE", .kind = FieldKind::Choice, .span = 6, .items = "1,2,4,8", .chosen = true, .label = "lblTxprtMode"},
    {.control = "cmbxIOBound", .column = "IO_BOUND", .kind = FieldKind::Choice, .span = 6, .items = "I,O", .chosen = true, .label = "lblIOBound"},
};
// clang-format on

void saveSettings(ManifestEditor &editor, DataSet &header)
{
    const Texts &texts = cargoManifest.texts;
    // Comes before the check below, which asks who holds LOCK_USR. That user is read from the
    // message's header, not from the row being saved, and if it is someone else the throw refuses
    // the change.
    aVexo_common->ReleaseAbandonedLocks(editor.message());
    if (aVexo_common->IsViewByOtherUsr(editor.message().header().text("LOCK_USR")))
        throw texts.error("MSG_VIEWBYOTHER2");
    // Written into the same row as the statement, so the two can't be stored apart. Under
    // statement 1 ACTEST keeps the value it had.
    if (header.text("STATEMENT") == "2")
        header.setText("ACTEST", "A"); // its date is always the actual one
}

// These three columns are also what storeSections() reads, so a change here can add or take away
// the pages for dutiable stores.
constexpr SettingsSpec settingsDialog {
    .dialog = {.form = "frmChgVexoKey", .table = "M_CM", .fields = settingFields, .log = "LOG_SAV_ADV_SETTING"},
    .saving = saveSettings,
    .enterCancels = true};

// ---- Consolidation of a bill

// clang-format off
constexpr FieldSpec consolidationFields[] = {
    {.control = "cmbxConsolid_Ind", .column = "CONSOLIDATION", .kind = FieldKind::Choice, .span = 12, .items = "True,False", .label = "lblConsolidation"},
};
// clang-format on

void saveConsolidation(ManifestEditor &editor, DataSet &bill)
{
    // Its consignments ask for other fields then, so nobody may be working in them.
    if (isInUse(editor.message(), outlineBranch(editor.message(), editor.node())))
        throw cargoManifest.texts.error("MSG_CANT_SAVE_MASTER", bill.text("MASTER_REF"));
    // Outside an amendment the flag is left as it is, not cleared.
    if (editor.isAmendment())
        bill.setValue("AMEND", true);
}

// Shares its form name and log key with settingsDialog, but works on the bill's row in M_MASTER.
// The saved hook renews the caption of the bill's node.
constexpr SettingsSpec consolidationDialog {
    .dialog = {.form = "frmChgVexoKey", .table = "M_MASTER", .fields = consolidationFields, .log = "LOG_SAV_ADV_SETTING"},
    .saving = saveConsolidation,
    .saved = [](ManifestEditor &editor) { updateCaption(editor.spec(), editor.message(), 0, editor.node().records()); },
    .enterCancels = true};

// Runs one dialog on the row that where selects, and ends without opening it if the page can't be
// left. The callbacks capture the editor, the spec and the facts by reference, which holds because
// exec() keeps this function running until the dialog is closed.
void show(RecordPage &page, const SettingsSpec &spec, const Where &where, const std::function<void(Form &)> &prepare = {})
{
    ManifestEditor &editor = editorOf(page);
    if (!editor.leavePage()) // the change lays the page out anew
        return;
    Facts facts {.header = editor.header()};
    RowContext context = editor.rowContext();
    // Binds the facts to the form that is passed in, so that a rule such as
    // filled("wdbcmbxIDType") sees what is entered in the dialog at that moment and not the stored
    // row. Tests on the header go to the editor's header instead, so they don't follow entries
    // made in the form.
    context.arrange = [&](Form &form) {
        facts.text = [&form](const char *control) { return form.text(control); };
        applyRules(form, spec.rules, facts);
    };
    context.saving = [&](DataSet &row, Transaction &) {
        if (spec.saving)
            spec.saving(editor, row);
    };
    // The spec's own hook runs first; the status is then reset for every one of these dialogs,
    // with or without a hook. It uses the transaction of the row, so that a changed row can't be
    // stored beside an outdated status.
    context.saved = [&](Transaction &t) {
        if (spec.saved)
            spec.saved(editor);
        editor.resetStatus(t);
    };
    context.enterCancels = spec.enterCancels;
    // Declared after facts and context, which its callbacks need, so it is destroyed before them.
    RowDialog dialog(spec.dialog, where, context);
    if (QWidget *found = editor.dialogContext().markFinding(dialog.form(), spec.dialog.form))
        found->setFocus();
    // Needs the finished controls and must precede exec(): editSettings() removes an item and sets
    // a hint here before the user can choose.
    if (prepare)
        prepare(dialog.form());
    // A cancelled dialog has written nothing, so the page needs no reload.
    if (dialog.exec() == QDialog::Accepted)
        editor.reload();
}

}

void editCarrier(RecordPage &page)
{
    show(page, carrierDialog, page.editor().message().where());
}

void editSettings(RecordPage &page)
{
    // Once statement 2 was sent, or an advice asked for it, there is no way back to statement 1.
    const Row header = page.facts().header;
    const Row reference = selectRow("M_REF", page.editor().message().where());
    show(page, settingsDialog, page.editor().message().where(), [&](Form &form) {
        auto *statement = qobject_cast<QComboBox *>(form.control("cmbxStatement"));
        // With either condition met just 2 is left in the list. If 1 isn't in it, findData() gives
        // -1 and removeItem() does nothing.
        if (header.toBool("STATEIISENT") || reference.text("RESPONSE_IND") == "O")
            statement->removeItem(statement->findData("1"));
        // Captures the pointer by value, because the connection calls it long after this function
        // for preparing the form has returned.
        const auto explain = [statement] {
            statement->setToolTip(settingTexts(statement->currentData() == "1" ? "CAP_STAT1_HINT" : "CAP_STAT2_HINT"));
        };
        // The signal comes only with a change, so the direct call below sets the hint for the
        // value the dialog opens with. Connecting after the removal above spares a needless
        // update.
        QObject::connect(statement, &QComboBox::currentIndexChanged, statement, explain);
        explain();
    });
}

// Opens even while others work in the bill's branch; saveConsolidation() looks for them when the
// change is saved.
void editConsolidation(RecordPage &page)
{
    show(page, consolidationDialog, recordRow(page.editor().message(), "M_MASTER", page.numbers()));
}
