/*
 * Sets up the page for a CARGO record: its fields, the rules that show or demand them, and grids
 * for documents, permits and equipment. Predicates such as packed and needsWeight work on Facts,
 * so the value of one field decides what others ask for. While the user types, describePackages
 * and typedCargo fill in dependent values, and arrangeCargo fits the equipment grid to the
 * transport. On saving, savedCargo adds missing container numbers to M_CNTNR, in transactions
 * apart from the cargo's own.
 */
#include "vexo/bills/pagerules.h"

using namespace pages;

namespace {

// clang-format off
constexpr FieldSpec cargoFields[] = {
    {.control = "grpbxCargoInfo", .kind = FieldKind::Group},
    {.control = "dbchkbxEmptyContainer", .column = "EMPTY_CNTNR", .kind = FieldKind::Check, .items = "True,False"},
    {.control = "wdbcmbxCntnrInd", .column = "CONTAINERIZED", .kind = FieldKind::Choice, .items = "True,False", .label = "lblContainerized", .mark = "lblMD_Containerized"},
    {.control = "wPackType", .column = "CAR_PKGTYPE", .span = 2, .upperCase = true, .label = "lblPType", .mark = "lblMD_PkgType", .button = "spdbtnPackType"},
    {.control = "wdbedtPackDesc", .column = "CAR_PKGDESC", .span = 2, .maxLength = 20, .label = "lblPDesc", .mark = "lblMD_PkgTypeDesc"},
    {.control = "wdbedtNOPackage", .column = "CAR_PKG", .span = 2, .picture = "9(7)", .label = "lblNOPackage", .mark = "lblMD_NoPkg"},
    {.control = "wdbedtGrossWeight", .column = "CAR_WGT", .span = 2, .maxLength = 8, .label = "lblGrossWgtNUnit", .mark = "lblMD_GrossWgtNUnit"},
    {.control = "wdbcmbxWgtUnit", .column = "CAR_WGTUNIT", .kind = FieldKind::Lookup, .span = 2, .list = "GW", .label = "lblWgtUnit", .mark = "lblMD_GrossWgtUnit"},
    {.control = "wdbedtGrossVolume", .column = "CAR_VOL", .span = 2, .maxLength = 8, .label = "lblGrossVolNUnit", .mark = "lblMD_GrossVolNUnit"},
    {.control = "wdbcmbxVolUnit", .column = "CAR_VOLUNIT", .kind = FieldKind::Lookup, .span = 2, .list = "GV", .label = "lblVolUnit", .mark = "lblMD_GrossVolUnit"},
    {.control = "wdbedtVolTEU", .column = "CAR_VOLTEU", .span = 2, .picture = "9(4)v99", .label = "lblTEU", .mark = "lblMD_VolTEU"},
    {.control = "wdbedtQtyCargo", .column = "CAR_QTY", .maxLength = 6, .label = "lblCargoQtyNUnit"},
    {.control = "wdbedtQtyUnit", .column = "CAR_QTYUNIT", .label = "lblQtyUnitCargo", .mark = "lblMD_CargoQtyUnit"},
    {.control = "wdbcmbxDCType", .column = "DC_TYPE", .kind = FieldKind::Choice, .items = "H,L,T,M,N", .label = "lblDutiable"},
    {.control = "wdbcmbxExemptArticle", .column = "ARTICLE", .kind = FieldKind::Choice, .items = "True,False", .label = "lblArticle"},
    {.control = "mCargoDesc", .column = "GOOD_DESC", .kind = FieldKind::Memo, .span = 8, .label = "lblCargoDesc", .mark = "lblMD_CargoDesc", .rows = 5, .wrap = 70},
    {.control = "dbmShipMarks", .column = "MARKS_NOS", .kind = FieldKind::Memo, .span = 4, .label = "lblMark", .mark = "lblMD_MarksNo", .rows = 5},
    {.control = "grpbxDocuments", .kind = FieldKind::Group},
    {.control = "wdbgrdSD", .kind = FieldKind::Grid, .span = 4, .label = "grpbxSD", .rows = 4},
    {.control = "wdbgrdDC", .kind = FieldKind::Grid, .span = 4, .label = "grpbxDC", .rows = 4},
    {.control = "wdbgrdEQ", .kind = FieldKind::Grid, .span = 4, .label = "grpbxEQ", .mark = "lblMD_Eqpt_no", .rows = 4},
};
// clang-format on

// Bulk cargo is neither counted nor marked; its quantity may be given instead.
bool packed(const Facts &f)
{
    // A blank type isn't in the list either, so a new record counts as packed and is asked for
    // number and marks. Entering VQ gives false, which drops both demands.
    return !QStringList {"VQ", "VG", "VL", "VY", "VR", "VO"}.contains(f.text("wPackType"));
}
bool hasQuantity(const Facts &f)
{
    // A quantity already entered keeps both fields in view, even after the type changes to a
    // packed one.
    return f.filled("wdbedtQtyCargo") || f.filled("wdbedtQtyUnit") || (f.optional && !packed(f));
}
bool shippedInContainer(const Facts &f)
{
    // An indicator not yet chosen doesn't count here, while arrangeCargo treats anything but False
    // as containers.
    return ocean(f) && f.text("wdbcmbxCntnrInd") == "True";
}
bool dutiable(const Facts &f)
{
    return f.headerIs("DECLARE_CODE", {"002"}) && !emptyContainers(f);
}
// By sea both are needed, by air and rail one of them.
bool needsWeight(const Facts &f)
{
    // By air with both blank, both are demanded. Once a volume is entered this turns false, while
    // needsVolume stays true. The two must remain mirror images, or a record could pass with
    // neither.
    return ocean(f) || !f.filled("wdbedtGrossVolume");
}
bool needsVolume(const Facts &f)
{
    return ocean(f) || !f.filled("wdbedtGrossWeight");
}

// clang-format off
constexpr FieldRule cargoRules[] = {
    {.control = "wdbcmbxCntnrInd", .mandatory = always},
    {.control = "wPackType", .mandatory = always},
    {.control = "wdbedtPackDesc", .mandatory = [](const Facts &f) { return f.text("wPackType") == "9G" || f.text("wPackType") == "NF"; }},
    {.control = "wdbedtNOPackage", .shown = [](const Facts &f) { return packed(f) || f.filled("wdbedtNOPackage"); }, .mandatory = packed},
    {.control = "wdbedtGrossWeight", .optional = "wdbedtGrossWeight,wdbcmbxWgtUnit", .shown = needsWeight, .mandatory = needsWeight},
    {.control = "wdbcmbxWgtUnit", .optional = "wdbedtGrossWeight,wdbcmbxWgtUnit", .shown = needsWeight, .unitOf = "wdbedtGrossWeight"},
    {.control = "wdbedtGrossVolume", .optional = "wdbedtGrossVolume,wdbcmbxVolUnit", .shown = needsVolume, .mandatory = needsVolume},
    {.control = "wdbcmbxVolUnit", .optional = "wdbedtGrossVolume,wdbcmbxVolUnit", .shown = needsVolume, .unitOf = "wdbedtGrossVolume"},
    {.control = "wdbedtVolTEU", .optional = "wdbedtVolTEU", .shown = shippedInContainer, .mandatory = shippedInContainer},
    {.control = "wdbedtQtyCargo", .shown = hasQuantity},
    {.control = "wdbedtQtyUnit", .shown = hasQuantity, .unitOf = "wdbedtQtyCargo"},
    {.control = "wdbcmbxDCType", .optional = "wdbcmbxDCType", .shown = dutiable, .mandatory = dutiable},
    {.control = "wdbcmbxExemptArticle", .optional = "wdbcmbxExemptArticle"},
    {.control = "mCargoDesc", .mandatory = always},
    {.control = "dbmShipMarks", .optional = "dbmShipMarks", .shown = packed, .mandatory = packed},
};
// clang-format on

// No longer than a manifest file may have them, or an exported manifest can't come back.
constexpr GridColumn documentColumns[] = {{.column = "DOC_REF", .title = "SD_DOC_REF_DISPLAYLABEL", .maxLength = 20}};
constexpr GridColumn dutiableColumns[] = {{.column = "PERMIT_NO", .title = "DC_PERMIT_NO_DISPLAYLABEL", .maxLength = 14}};
// arrangeCargo shows and hides these by position, 0 for the container and 1 for the wagon, so
// their order must not change alone.
constexpr GridColumn equipmentColumns[] = {
    {.column = "CONTAINER_NO", .title = "EQ_CONTAINER_NO_DISPLAYLABEL", .maxLength = 17, .upperCase = true},
    {.column = "WAGON_NO", .title = "EQ_WAGON_NO_DISPLAYLABEL", .maxLength = 35, .upperCase = true},
};
// clang-format off
constexpr DetailSpec cargoDetails[] = {
    {.grid = "wdbgrdSD", .table = "SD", .columns = documentColumns, .what = "CAP_SD_DOCDESC", .buttons = "btbtnSDAdd,btbtnSDDelete"},
    {.grid = "wdbgrdDC", .table = "DC", .columns = dutiableColumns, .what = "CAP_DC_DOCDESC", .buttons = "btbtnDCAdd,btbtnDCDelete"},
    {.grid = "wdbgrdEQ", .table = "EQPT", .columns = equipmentColumns, .what = "CAP_EQ_DOCDESC", .buttons = "btbtnEQAdd,btbtnEQDelete"},
};
// clang-format on

bool anyText(const DataSet &rows, const char *column)
{
    for (int row = 0; row < rows.recordCount(); ++row)
        if (!rows.text(column, row).isEmpty())
            return true;
    return false;
}

void arrangeCargo(RecordPage &page)
{
    const DataSet &equipment = *page.form().grid("wdbgrdEQ")->rows();
    // Until the equipment rows are open there is nothing to judge by, so the grid stays as it is.
    if (!equipment.isActive())
        return;
    // With False and a container number still in the grid, the column stays, so that the number
    // can be seen and removed.
    const bool containers = page.form().text("wdbcmbxCntnrInd") != "False" || anyText(equipment, "CONTAINER_NO");
    const bool wagons = rail(page.facts()) || anyText(equipment, "WAGON_NO");
    Grid *grid = page.form().grid("wdbgrdEQ");
    grid->showColumn(0, containers);
    grid->showColumn(1, wagons);
    page.form().setShown("wdbgrdEQ", containers || wagons);
    // Numbers left in the grid don't count here: by sea with False the grid may be shown for an
    // old number without being mandatory.
    page.form().setMandatory("wdbgrdEQ", rail(page.facts()) || page.form().text("wdbcmbxCntnrInd") != "False");
}

QString usualDescription(const QString &type)
{
    // Cut to the 20 characters that wdbedtPackDesc allows, as the text is written to the row and
    // not typed into that field.
    return textOf(billCodes("PACKAGE"), type).left(20);
}

// A type brings its usual description. What the user has written in its place comes back with the type that it describes: that
// one is typed over by the word that opens the list of packages, and stands there again when the list is called off.
void describePackages(RecordPage &page)
{
    struct Package
    {
        QString type, description;
    };
    // The handlers run after this function has returned, so they share the remembered pair through
    // copies of this pointer.
    const auto described = std::make_shared<Package>();
    const auto remember = [described, &page] { *described = {page.rows().text("CAR_PKGTYPE"), page.rows().text("CAR_PKGDESC")}; };
    // Loading replaces the pair, or a description from the previous record could turn up in the
    // next. With the page as context, the connections end when it is destroyed.
    QObject::connect(&page.form(), &Form::loaded, &page, remember);
    QObject::connect(&page.form(), &Form::edited, &page, [described, remember, &page](const QString &control) {
        if (control == "wdbedtPackDesc")
            remember();
        if (control != "wPackType")
            return;
        const QString type = page.rows().text("CAR_PKGTYPE");
        // Say 9G was described as Blue drums. Typing NF brings the usual text of NF and leaves the
        // remembered pair alone, so typing 9G again restores Blue drums. A remembered blank
        // doesn't count; the usual text is used then.
        const bool again = sameText(type, described->type) && !described->description.isEmpty();
        page.rows().setText("CAR_PKGDESC", again ? described->description : usualDescription(type));
    });
}

void typedCargo(RecordPage &page, const QString &control)
{
    // Clearing the tick leaves the values set below as they are.
    if (control != "dbchkbxEmptyContainer" || page.form().text(control) != "True")
        return;
    DataSet &cargo = page.rows();
    cargo.setText("CAR_PKGTYPE", "CN");
    cargo.setText("CAR_PKGDESC", usualDescription("CN"));
    cargo.setText("CONTAINERIZED", "True");
    cargo.setText("GOOD_DESC", "Empty Container");
}

// A container that the goods name belongs to the manifest's containers too. It can be listed by hand where that fails. Of
// empty containers, the list says which ones are meant: the validation compares both.
void savedCargo(RecordPage &page, Transaction &t)
{
    if (emptyContainers(page.facts()))
        return;
    const MessageWindow &editor = page.editor();
    const DataSet &equipment = *page.form().grid("wdbgrdEQ")->rows();
    if (!anyText(equipment, "CONTAINER_NO"))
        return;
    // Both sides are compared in upper case, so abc1 in the list and ABC1 in the grid are one
    // container.
    QSet<QString> listed;
    for (const Row row : selectRows("M_CNTNR", editor.message().where(), {}, "CNTNR_NO"))
        listed << row.text("CNTNR_NO").toUpper();
    for (int row = 0; row < equipment.recordCount(); ++row) {
        const QString container = equipment.text("CONTAINER_NO", row).toUpper();
        if (container.isEmpty() || listed.contains(container))
            continue;
        // Noted before the insert, so a number that stands in two rows is tried once, even if it
        // fails.
        listed << container;
        const LogEntry entry {editor.texts, "SYS_INSERT_EQ",
            {container, aVexo_common->GetMsgName(editor.message().type, true), editor.message().text()}};
        // Every container has a transaction of its own, and its Error is caught inside the loop,
        // so one failed insert doesn't keep the remaining numbers from being tried.
        try {
            Transaction one;
            insertData("M_CNTNR", {{"UMR", editor.message().values.first()}, {"CNTNR_NO", container}});
            one.commit();
            t.afterCommit([entry] { logAction(entry, true); });
        } catch (const Error &error) {
            // The reason is taken out now, because error is gone by the time the callback runs.
            t.afterCommit([entry, reason = error.log()] { logAction(entry, false, reason); });
        }
    }
}

void cargoButton(RecordPage &page, const QString &control)
{
    // Of cargoFields, wPackType alone names a button, so the code table is fixed here.
    pickCode(buttonOf(page, control), CodeTable::Packages, page.form().text(control),
        [&page, control](const QString &code) { page.form().enter(control, code); });
}

}

// clang-format off
constinit const RecordSpec pages::cargoPage {.name = "CargoSelect", .section = Master, .depth = 5, .table = "CARGO", .alert = "ALERT_CARGO", .log = "SYS_SAVE_CARGO",
    .fields = cargoFields, .rules = cargoRules, .details = cargoDetails, .made = describePackages, .arrange = arrangeCargo, .typed = typedCargo, .saving = markAmended, .saved = savedCargo, .button = cargoButton};
// clang-format on
