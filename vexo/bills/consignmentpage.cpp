/*
 * Sets up the page for a CNSGNT record: house references with forwarders, parties, ports, goods
 * and storage. makeConsignment attaches the hints, loadConsignment gives the forwarder fields
 * their completion list, and arrangeConsignment fits rows, ports and handling place to the current
 * values, partly those of the bill above, for which the spec sets readsAbove. Buttons go through
 * consignmentButton to pickers whose callbacks write to the form or rearrange it. Numbered
 * controls are found by building their names, so the suffixes must match the field table.
 */
#include "vexo/bills/pagerules.h"
#include "vexo_comm/hint.h"

#include <QCompleter>
#include <QLineEdit>

using namespace pages;

namespace {

// Each entry names, in this order, the port's code field, the country as choice and as text, the
// description as entry and as text, and the direction it matters for. The names must match
// consignmentFields, and the direction agrees with the mandatory rule of the same port below.
constexpr PortFields consignmentPorts[] = {
    {"wLoadPort", "wdblkpcmbxLoadCountry", "edtLoadCountry", "wdbedtLoadPortDesc", "edtLoadPortDesc", inbound},
    {"wReceiptPort", "wdblkpcmbxReceiptCountry", "edtReceiptCountry", "wdbedtReceiptPortDesc", "edtReceiptPortDesc", inbound},
    {"wDischargePort", "wdblkpcmbxDischargeCountry", "edtDischargeCountry", "wdbedtDischargePortDesc", "edtDischargePortDesc",
        outbound},
    {"wDestinationPort", "wdblkpcmbxDestinationCountry", "edtDestinationCountry", "wdbedtDestinationPortDesc",
        "edtDestinationPortDesc", outbound},
};

// clang-format off
constexpr FieldSpec consignmentFields[] = {
    {.control = "grpbxHse", .kind = FieldKind::Group},
    {.control = "dbtCMReference", .kind = FieldKind::Text, .span = 6, .label = "lblMasterRef"},
    {.control = "lblShipTypeValue", .kind = FieldKind::Text, .span = 6, .label = "lblShipType"},
    {.control = "wdbedtHseRef1", .column = "HSE_REF1", .span = 6, .label = "lblHse1", .mark = "lblMD_Hse1"},
    {.control = "wFwdr1", .column = "FWDR1", .span = 6, .upperCase = true, .label = "lblFwdr1", .mark = "lblMD_Fwdr1", .button = "spdbtnFwdr", .readable = true},
    {.control = "wdbedtHseRef2", .column = "HSE_REF2", .span = 6, .label = "lblHse2"},
    {.control = "wFwdr2", .column = "FWDR2", .span = 6, .upperCase = true, .label = "lblFwdr2", .mark = "lblMD_Fwdr2", .button = "spdbtnFwdr2", .readable = true},
    {.control = "wdbedtHseRef3", .column = "HSE_REF3", .span = 6, .label = "lblHse3"},
    {.control = "wFwdr3", .column = "FWDR3", .span = 6, .upperCase = true, .label = "lblFwdr3", .mark = "lblMD_Fwdr3", .button = "spdbtnFwdr3", .readable = true},
    {.control = "wdbedtHseRef4", .column = "HSE_REF4", .span = 6, .label = "lblHse4"},
    {.control = "wFwdr4", .column = "FWDR4", .span = 6, .upperCase = true, .label = "lblFwdr4", .mark = "lblMD_Fwdr4", .button = "spdbtnFwdr4", .readable = true},
    {.control = "wdbedtHseRef5", .column = "HSE_REF5", .span = 6, .label = "lblHse5"},
    {.control = "wFwdr5", .column = "FWDR5", .span = 6, .upperCase = true, .label = "lblFwdr5", .mark = "lblMD_Fwdr5", .button = "spdbtnFwdr5", .readable = true},
    {.control = "grpbxParties", .kind = FieldKind::Group},
    {.control = "wConsignor", .column = "CNOR_NAME", .span = 6, .label = "lblConsignor", .mark = "lblMD_Consignor", .button = "spdbtnCnor", .details = true},
    {.control = "wConsignee", .column = "CNEE_NAME", .span = 6, .label = "lblConsignee", .mark = "lblMD_Consignee", .button = "spdbtnCnee", .details = true},
    {.control = "wdbedtNotify1", .column = "NP1_NAME", .span = 4, .label = "lblNotifyName1", .button = "spdbtnNotifyParty", .details = true},
    {.control = "wdbedtNotify2", .column = "NP2_NAME", .span = 4, .label = "lblNotifyName2", .button = "spdbtnNotifyParty2", .details = true},
    {.control = "wdbedtNotify3", .column = "NP3_NAME", .span = 4, .label = "lblNotifyName3", .button = "spdbtnNotifyParty3", .details = true},
    {.control = "grpbxPort", .kind = FieldKind::Group},
    {.control = "wLoadPort", .column = "LOAD_PORT", .upperCase = true, .label = "lblLoading", .mark = "lblMD_Load", .button = "spdbtnLoadPort"},
    {.control = "wdblkpcmbxLoadCountry", .column = "LOAD_COUNTRY", .kind = FieldKind::Lookup, .list = "COUNTRY", .label = "lblLoadCountry", .mark = "lblMD_LoadCountry"},
    {.control = "edtLoadCountry", .kind = FieldKind::Text, .label = "lblLoadCountry"},
    {.control = "wdbedtLoadPortDesc", .column = "LOAD_DESC", .span = 6, .maxLength = 35, .label = "lblLoadDesc", .mark = "lblMD_LoadDesc"},
    {.control = "edtLoadPortDesc", .kind = FieldKind::Text, .span = 6, .label = "lblLoadDesc"},
    {.control = "wReceiptPort", .column = "REP_PORT", .upperCase = true, .label = "lblReceipt", .mark = "lblMD_Receipt", .button = "spdbtnReceiptPort"},
    {.control = "wdblkpcmbxReceiptCountry", .column = "REP_COUNTRY", .kind = FieldKind::Lookup, .list = "COUNTRY", .label = "lblReceiptCountry", .mark = "lblMD_ReceiptCountry"},
    {.control = "edtReceiptCountry", .kind = FieldKind::Text, .label = "lblReceiptCountry"},
    {.control = "wdbedtReceiptPortDesc", .column = "REP_DESC", .span = 6, .maxLength = 35, .label = "lblReceiptDesc", .mark = "lblMD_ReceiptDesc"},
    {.control = "edtReceiptPortDesc", .kind = FieldKind::Text, .span = 6, .label = "lblReceiptDesc"},
    {.control = "wDischargePort", .column = "DSCRG_PORT", .upperCase = true, .label = "lblDischarge", .mark = "lblMD_Discharge", .button = "spdbtnDischargePort"},
    {.control = "wdblkpcmbxDischargeCountry", .column = "DSCRG_COUNTRY", .kind = FieldKind::Lookup, .list = "COUNTRY", .label = "lblDischargeCountry", .mark = "lblMD_DischargeCountry"},
    {.control = "edtDischargeCountry", .kind = FieldKind::Text, .label = "lblDischargeCountry"},
    {.control = "wdbedtDischargePortDesc", .column = "DSCRG_DESC", .span = 6, .maxLength = 35, .label = "lblDishargeDesc", .mark = "lblMD_DischargeDesc"},
    {.control = "edtDischargePortDesc", .kind = FieldKind::Text, .span = 6, .label = "lblDishargeDesc"},
    {.control = "wDestinationPort", .column = "DEST_PORT", .upperCase = true, .label = "lblDestination", .mark = "lblMD_Destination", .button = "spdbtnDestinationPort"},
    {.control = "wdblkpcmbxDestinationCountry", .column = "DEST_COUNTRY", .kind = FieldKind::Lookup, .list = "COUNTRY", .label = "lblDestinationCountry", .mark = "lblMD_DestinationCountry"},
    {.control = "edtDestinationCountry", .kind = FieldKind::Text, .label = "lblDestinationCountry"},
    {.control = "wdbedtDestinationPortDesc", .column = "DEST_DESC", .span = 6, .maxLength = 35, .label = "lblDestinationDesc", .mark = "lblMD_DestinationDesc"},
    {.control = "edtDestinationPortDesc", .kind = FieldKind::Text, .span = 6, .label = "lblDestinationDesc"},
    {.control = "gpbxGdDetails", .kind = FieldKind::Group},
    {.control = "wdbcmbxFreightPayment", .column = "FREIGHT_CHARGE", .kind = FieldKind::Choice, .items = "C,P", .label = "lblPayment"},
    {.control = "wdbedtTotalPkg", .column = "CON_PKG", .picture = "9(10)", .label = "lblTotalPkg"},
    {.control = "wdbedtGoodValue", .column = "GOODS_VALUE", .picture = "9(13)v99", .label = "lblGoodValue"},
    {.control = "wdbdlpcmbxCurrency", .column = "CURRENCY", .kind = FieldKind::Lookup, .list = "CURRENCY_UNIT", .label = "lblCurrency", .mark = "lblMD_Currency"},
    {.control = "wdbedtWeight", .column = "CON_WGT", .maxLength = 8, .label = "lblWeight"},
    {.control = "wdbcmbxWeightUnit", .column = "CON_WGTUNIT", .kind = FieldKind::Lookup, .list = "BW", .label = "lblWeightUnit", .mark = "lblMD_WeightUnit"},
    {.control = "wdbedtQty", .column = "CON_QTY", .maxLength = 6, .label = "lblQty"},
    {.control = "wdbedtConQtyUnit", .column = "CON_QTYUNIT", .label = "lblQtyUnit", .mark = "lblMD_QtyUnit"},
    {.control = "gpbxGodown", .kind = FieldKind::Group},
    {.control = "wdbedtGodown", .column = "GODOWN", .span = 4, .maxLength = 20, .label = "lblGodown"},
    {.control = "wdbedtcmbxCYCFS", .column = "CY_CFS", .kind = FieldKind::Choice, .span = 4, .items = "CY,CFS", .label = "lblCYCFS"},
    {.control = "wdbcmbxTranshipment", .column = "TXSHIPMENT", .kind = FieldKind::Choice, .span = 4, .items = "True,False", .label = "lblTranshipment"},
    {.control = "wdblkpcmbxCHL", .column = "HDL_LOC", .kind = FieldKind::Lookup, .span = 6, .list = "CHL", .label = "lblCargo1", .mark = "lblMD_CargoHdl"},
    {.control = "wdbedtCHLDesc", .column = "HDL_LOC_DESC", .span = 6, .maxLength = 50, .label = "lblCargoDesc1", .mark = "lblMD_CargoHdlDesc"},
    {.control = "edtCHLDesc", .kind = FieldKind::Text, .span = 6, .label = "lblCargoDesc1"},
    {.control = "wdbcmbxSHR", .column = "HDL_REQ", .kind = FieldKind::Choice, .span = 6, .items = "H,T,O", .label = "lblRequest"},
    {.control = "wdbedtSHRDesc", .column = "HDL_REQDESC", .span = 6, .label = "lblSHRDesc", .mark = "lblMD_SHRDesc"},
    {.control = "grpbxConOthers", .kind = FieldKind::Group},
    {.control = "dbmStorage", .column = "PREMISE", .kind = FieldKind::Memo, .span = 12, .label = "lblStorage"},
    {.control = "dbmConsRemarks", .column = "REMARKS", .kind = FieldKind::Memo, .span = 12, .label = "lblConsRemarks", .rows = 3},
};

// Fields that belong together name the same pair under optional, such as goods value and currency,
// and the unit points to its amount through unitOf. For the handling place by sea, empty
// containers make it both shown and mandatory; without them, STATEMENT 2 does the same and 1 makes
// neither condition true. wdbedtSHRDesc is demanded for request O, but stays open while it holds
// text, so that words left over from O can be cleared after another request is chosen.
constexpr FieldRule consignmentRules[] = {
    {.control = "wConsignor", .mandatory = always},
    {.control = "wConsignee", .mandatory = inbound},
    {.control = "wLoadPort", .mandatory = inbound},
    {.control = "wReceiptPort", .mandatory = inbound},
    {.control = "wDischargePort", .mandatory = outbound},
    {.control = "wDestinationPort", .mandatory = outbound},
    {.control = "wdbcmbxFreightPayment", .optional = "wdbcmbxFreightPayment"},
    {.control = "wdbedtTotalPkg", .optional = "wdbedtTotalPkg"},
    {.control = "wdbedtGoodValue", .optional = "wdbedtGoodValue,wdbdlpcmbxCurrency"},
    {.control = "wdbdlpcmbxCurrency", .optional = "wdbedtGoodValue,wdbdlpcmbxCurrency", .unitOf = "wdbedtGoodValue"},
    {.control = "wdbedtWeight", .optional = "wdbedtWeight,wdbcmbxWeightUnit"},
    {.control = "wdbcmbxWeightUnit", .optional = "wdbedtWeight,wdbcmbxWeightUnit", .unitOf = "wdbedtWeight"},
    {.control = "wdbedtQty", .optional = "wdbedtQty,wdbedtConQtyUnit"},
    {.control = "wdbedtConQtyUnit", .optional = "wdbedtQty,wdbedtConQtyUnit", .unitOf = "wdbedtQty"},
    {.control = "wdbedtGodown", .optional = "wdbedtGodown"},
    {.control = "wdbedtcmbxCYCFS", .optional = "wdbedtcmbxCYCFS"},
    {.control = "wdbcmbxTranshipment", .mandatory = always},
    {.control = "wdblkpcmbxCHL", .optional = "wdblkpcmbxCHL,wdbedtCHLDesc",
        .shown = [](const Facts &f) { return ocean(f) && (emptyContainers(f) || f.headerIs("STATEMENT", {"2"})); },
        .mandatory = [](const Facts &f) { return ocean(f) && (emptyContainers(f) || !f.headerIs("STATEMENT", {"1"})); }},
    {.control = "wdbcmbxSHR", .optional = "wdbcmbxSHR,wdbedtSHRDesc"},
    {.control = "wdbedtSHRDesc", .optional = "wdbcmbxSHR,wdbedtSHRDesc",
        .mandatory = [](const Facts &f) { return f.text("wdbcmbxSHR") == "O"; },
        .open = [](const Facts &f) { return f.text("wdbcmbxSHR") == "O" || f.filled("wdbedtSHRDesc"); }},
    {.control = "dbmStorage", .optional = "dbmStorage"},
    {.control = "dbmConsRemarks", .optional = "dbmConsRemarks"},
};
// clang-format on

constexpr int houseReferences = 5, notifyParties = 3;

// For example, wFwdr and 3 give wFwdr3. Numbers start at 1, while the lists filled from them start
// at 0, hence the n - 1 in the loops.
QString numbered(const char *name, int number)
{
    return QLatin1String(name) + QString::number(number);
}

// Decides how many pairs of house reference and forwarder are needed and which of their fields are
// locked or mandatory. The pairs are first looked at together, because the number of rows depends
// on which of them are filled.
void arrangeHouseReferences(RecordPage &page)
{
    constexpr const char *captions[] = {
        "CAP_1ST_HOUSE_REF", "CAP_2ND_HOUSE_REF", "CAP_3RD_HOUSE_REF", "CAP_4TH_HOUSE_REF", "CAP_5TH_HOUSE_REF"};
    Form &form = page.form();
    const QString consolidation = page.facts().above.text("CONSOLIDATION");
    QList<bool> filled;
    // Either half is enough for a pair to count as filled, so a forwarder without a reference
    // counts too.
    for (int n = 1; n <= houseReferences; ++n)
        filled << (!form.text(numbered("wdbedtHseRef", n)).isEmpty() || !form.text(numbered("wFwdr", n)).isEmpty());
    // A bill that isn't consolidated has no house bills.
    const bool wanted = page.facts().optional || emptyContainers(page.facts());
    // True shows the group. False hides it unless something was entered, so that old entries stay
    // in view and can be removed. With no answer yet, it appears when optional fields or empty
    // containers call for it. So False with no entries gives false even if optional fields are on,
    // because the last part excludes False.
    const bool group = consolidation == "True" || filled.contains(true) || (wanted && consolidation != "False");
    const int rows = group ? rowsToShow(filled) : 0;
    for (int n = 1; n <= houseReferences; ++n) {
        const QString reference = numbered("wdbedtHseRef", n), forwarder = numbered("wFwdr", n);
        form.setCaption(reference, page.editor().title(captions[n - 1]));
        form.setNeeded(reference, n <= rows);
        form.setNeeded(forwarder, n <= rows);
        // A forwarder opens once its pair holds something. Testing the pair and not just the
        // reference keeps a forwarder open after its reference was deleted, so that it can be
        // cleared.
        form.setLocked(forwarder, !filled.at(n - 1));
        // A reference calls for its forwarder: text in wdbedtHseRef3 makes wFwdr3 mandatory. On a
        // consolidated bill the first forwarder is demanded even while its reference is blank.
        form.setMandatory(forwarder, !form.text(reference).isEmpty() || (n == 1 && consolidation == "True"));
    }
    // A consolidated bill needs at least one house reference; the further ones stay voluntary.
    form.setMandatory("wdbedtHseRef1", consolidation == "True");
}

// Also handed to editParty as part of its callback, since the count of rows rests on the details
// of the parties and not just on the names in the form.
void arrangeNotifyParties(RecordPage &page)
{
    QList<bool> filled;
    for (int n = 1; n <= notifyParties; ++n) {
        bool any = false;
        // Column names are put together from number and suffix, so 2 and TEL give NP2_TEL. A party
        // with nothing but a telephone number counts as filled.
        for (const char *column : {"NAME", "CONTACT", "ADDR1", "ADDR2", "ADDR3", "ADDR4", "COUNTRY", "TEL"})
            any |= !page.rows().text(QStringLiteral("NP%1_%2").arg(n).arg(column)).isEmpty();
        filled << any;
    }
    // The whole or-expression is the condition: with optional fields off and no party filled, the
    // count is 0 and none of the three fields is needed.
    const int rows = page.facts().optional || filled.contains(true) ? rowsToShow(filled) : 0;
    for (int n = 1; n <= notifyParties; ++n)
        page.form().setNeeded(numbered("wdbedtNotify", n), n <= rows);
}

void arrangeConsignment(RecordPage &page)
{
    Form &form = page.form();
    const Row &bill = page.facts().above;
    // This control and lblShipTypeValue have no column, so their text has to be set here from the
    // bill above.
    form.setText("dbtCMReference", bill.text("MASTER_REF"));
    form.setCaption("dbtCMReference", page.editor().title("CAP_MASTER_REF"));
    form.setText("lblShipTypeValue", textOf(billCodes("CONSOLIDATION"), bill.text("CONSOLIDATION")));
    arrangeHouseReferences(page);
    arrangeNotifyParties(page);
    arrangePorts(page, consignmentPorts);

    // A place without a code is described in words.
    const QString place = form.text("wdblkpcmbxCHL");
    const bool unlisted = sameText(place, "XXXX");
    // The entry field is also chosen when a description stands beside a listed code; otherwise
    // that text would be out of sight while still in the record.
    showEither(form, "wdbedtCHLDesc", "edtCHLDesc", "wdblkpcmbxCHL", unlisted || !form.text("wdbedtCHLDesc").isEmpty());
    form.setMandatory("wdbedtCHLDesc", unlisted);
    // For XXXX or a blank there is nothing to look up. The empty list then clears both text and
    // tooltip, as value(0) of an empty list is an empty string.
    const QStringList places = unlisted || place.isEmpty() ? QStringList() : handlingPlaces(place);
    form.setText("edtCHLDesc", places.value(0));
    // At most ten places go into the tooltip: of twelve, the first ten are joined by slashes and
    // followed by /..., while exactly ten get no such ending.
    form.control("edtCHLDesc")->setToolTip(places.mid(0, 10).join("/") + (places.size() > 10 ? "/..." : ""));
}

// A name other than the consignor's or consignee's is taken for a notify party and must end in its
// number. wdbedtNotify3 gives Notify1 + 3 - 1, so Party has to list the notify parties one after
// another. Without a final digit the number would be 0 and the result the value before Notify1.
Party partyOf(const QString &control)
{
    return control == "wConsignor" ? Party::Consignor
        : control == "wConsignee"  ? Party::Consignee
                                   : Party(int(Party::Notify1) + control.right(1).toInt() - 1);
}

void makeConsignment(RecordPage &page)
{
    QStringList parties {"wConsignor", "wConsignee"};
    for (int n = 1; n <= notifyParties; ++n)
        parties << numbered("wdbedtNotify", n);
    // The hint is passed as a function, so it reads the row as it is at the time of the call. The
    // control's name is copied, because the loop is over by then.
    for (const QString &control : parties)
        showHint(page.form().control(control), [&page, control] { return partyHint(partyOf(control), page.rows()); });
    for (int n = 1; n <= houseReferences; ++n) {
        const QString control = numbered("wFwdr", n);
        showHint(page.form().control(control),
            [&page, control, n] { return forwarderHint(page.editor().message(), page.form().text(control), n); });
    }
}

// Typing the beginning of a forwarder that the manifest lists is enough.
void loadConsignment(RecordPage &page)
{
    QStringList forwarders;
    for (const Row row : selectRows(page.editor().message().table("FWDR"), page.editor().message().where()))
        forwarders << row.text("FWDR_ID");
    for (int n = 1; n <= houseReferences; ++n) {
        // The forwarder fields must be line edits, as the cast gives null for another kind of
        // widget.
        auto *edit = qobject_cast<QLineEdit *>(page.form().control(numbered("wFwdr", n)));
        // The edit owns its completer. QLineEdit deletes a completer it owns when a new one is
        // set, so loading again doesn't pile them up.
        auto *completer = new QCompleter(forwarders, edit);
        completer->setCaseSensitivity(Qt::CaseInsensitive);
        // Completes within the field instead of opening a list.
        completer->setCompletionMode(QCompleter::InlineCompletion);
        edit->setCompleter(completer);
    }
}

// The order of the tests sorts the fields that have a button: port codes end in Port, forwarders
// begin with wFwdr, and what remains are the parties that partyOf knows. A new button field that
// fits neither test would be taken for a notify party.
void consignmentButton(RecordPage &page, const QString &control)
{
    if (control.endsWith("Port")) {
        pickPort(page, control);
    } else if (control.startsWith("wFwdr")) {
        pickForwarder(buttonOf(page, control), page.editor().dialogContext(), page.form().text(control),
            [&page, control](const QString &forwarder) {
                loadConsignment(page); // it may be a new one
                // Entered after the reload, so that the completion list is up to date when the
                // field changes.
                page.form().enter(control, forwarder);
            });
    } else {
        // The dialog gets the row and not just the name, because a party is spread over several
        // columns. The callback counts the filled notify parties anew, since a new or emptied one
        // can change how many fields are needed.
        editParty(buttonOf(page, control), page.editor().dialogContext(), partyOf(control), page.rows(),
            page.form().isMandatory(control), [&page] { arrangeNotifyParties(page); });
    }
}

}

// clang-format off
constinit const RecordSpec pages::consignmentPage {.name = "ConsignmentSelect", .section = Master, .depth = 3, .table = "CNSGNT", .readsAbove = true, .alert = "ALERT_CONSIGNMENT", .log = "SYS_SAVE_CNSGNT",
    .fields = consignmentFields, .rules = consignmentRules, .made = makeConsignment, .loaded = loadConsignment, .arrange = arrangeConsignment, .saving = markAmended, .button = consignmentButton};
// clang-format on
