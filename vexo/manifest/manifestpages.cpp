#include "vexo/manifest/cargomanifest.h"
#include "vexo/manifest/editor/page.h"
#include "vexo_comm/hint.h"

#include <QAbstractButton>
#include <QCompleter>
#include <QLineEdit>

PortLook portLook(const QString &code, bool air, bool hasCountry, bool hasPlace)
{
    const bool unlisted = sameText(code, "XXXXX");
    return {hasCountry || (unlisted && !air), unlisted && !air, hasPlace || unlisted, unlisted};
}

int rowsToShow(const QList<bool> &filled)
{
    return qMin(int(filled.size()), int(filled.lastIndexOf(true)) + 2);
}

namespace {

// ---- What the rules ask for

bool ocean(const Facts &f)
{
    return f.headerIs("TXPRT_MODE", {"1", "8"});
}
bool air(const Facts &f)
{
    return f.headerIs("TXPRT_MODE", {"4"});
}
bool rail(const Facts &f)
{
    return f.headerIs("TXPRT_MODE", {"2"});
}
bool inbound(const Facts &f)
{
    return f.headerIs("IO_BOUND", {"I"});
}
bool outbound(const Facts &f)
{
    return f.headerIs("IO_BOUND", {"O"});
}
bool always(const Facts &)
{
    return true;
}
bool never(const Facts &)
{
    return false;
}

// ---- Ports: one line for each, the same fields in all

struct PortFields
{
    const char *code, *country, *countryShown, *place, *placeShown;
    bool (*wanted)(const Facts &facts); // shown even when empty and the optional fields are not
};
constexpr PortFields headerPorts[] = {
    {"wLastPort", "wdblkpcmbxLastCountry", "edtLastCountry", "wdbedtLstPortDesc", "edtLastPortDesc", never},
    {"wNextPort", "wdblkpcmbxNextCountry", "edtNextCountry", "wdbedtNxtPortDesc", "edtNextPortDesc", never},
};
constexpr PortFields consignmentPorts[] = {
    {"wLoadPort", "wdblkpcmbxLoadCountry", "edtLoadCountry", "wdbedtLoadPortDesc", "edtLoadPortDesc", inbound},
    {"wReceiptPort", "wdblkpcmbxReceiptCountry", "edtReceiptCountry", "wdbedtReceiptPortDesc", "edtReceiptPortDesc", inbound},
    {"wDischargePort", "wdblkpcmbxDischargeCountry", "edtDischargeCountry", "wdbedtDischargePortDesc", "edtDischargePortDesc",
        outbound},
    {"wDestinationPort", "wdblkpcmbxDestinationCountry", "edtDestinationCountry", "wdbedtDestinationPortDesc",
        "edtDestinationPortDesc", outbound},
};

void arrangePorts(RecordPage &page, std::span<const PortFields> ports)
{
    Form &form = page.form();
    const Facts &f = page.facts();
    for (const PortFields &port : ports) {
        const QString code = form.text(port.code);
        const bool country = f.filled(port.country), place = f.filled(port.place);
        const bool shown = f.optional || !code.isEmpty() || country || place || port.wanted(f);
        const PortLook look = portLook(code, air(f), country, place);
        const Row listed = code.isEmpty() ? Row() : portOf(code, air(f));
        form.setText(port.countryShown, listed.exists() ? listed.text("COUNTRY") : QString());
        form.setText(port.placeShown, listed.exists() ? listed.text("LOCATION") : QString());
        form.setShown(port.code, shown);
        form.setShown(port.country, shown && look.countryTyped);
        form.setShown(port.countryShown, shown && !look.countryTyped);
        form.setShown(port.place, shown && look.placeTyped);
        form.setShown(port.placeShown, shown && !look.placeTyped);
        form.setMandatory(port.country, look.countryMandatory);
        form.setMandatory(port.place, look.placeMandatory);
    }
}

QAbstractButton *buttonOf(RecordPage &page, const QString &control)
{
    for (const FieldSpec &field : page.spec().fields)
        if (control == QLatin1String(field.control))
            return page.findChild<QAbstractButton *>(field.button);
    return nullptr;
}

void pickPort(RecordPage &page, const QString &control)
{
    pickCode(buttonOf(page, control), air(page.facts()) ? CodeTable::Airports : CodeTable::Ports, page.form().text(control),
        [&page, control](const QString &code) { page.form().enter(control, code); });
}

// ---- Header

// clang-format off
constexpr FieldSpec headerFields[] = {
    {.control = "gpbxVoyage", .kind = FieldKind::Group},
    {.control = "wRefNo", .column = "MFT_REF_NO", .maxLength = 12, .label = "lblMR", .mark = "lblMD_ManifestRef"},
    {.control = "wShipDate", .column = "SHIP_DATE", .kind = FieldKind::Date, .label = "lblTime", .mark = "lblMD_Shipdate"},
    {.control = "dbchxEstimate", .column = "ACTEST", .kind = FieldKind::Check, .span = 2, .items = "E,A"},
    {.control = "lblFTxtprtMode", .kind = FieldKind::Text, .span = 2, .label = "lblTxprtMode"},
    {.control = "lblFIOBound", .kind = FieldKind::Text, .span = 2, .label = "lblIOBound"},
    {.control = "gpbxVesselInfo", .kind = FieldKind::Group},
    {.control = "wdbedtCallSign", .column = "CALL_SIGN", .maxLength = 17, .label = "lblCallSign", .mark = "lblMD_CallSign"},
    {.control = "wdbedtVesselName", .column = "VESSEL_NAME", .maxLength = 35, .label = "lblVessel", .mark = "lblMD_VesselName"},
    {.control = "wdbedtVesselID", .column = "VESSEL_ID", .maxLength = 35, .label = "lblID", .mark = "lblMD_VesselID"},
    {.control = "dblkpcmbxVType", .column = "VESSEL_TYPE", .kind = FieldKind::Lookup, .list = "VESSEL_TYPE", .label = "lblType"},
    {.control = "grpbxPortcall", .kind = FieldKind::Group},
    {.control = "wLastPort", .column = "LST_PORT", .maxLength = 5, .upperCase = true, .label = "lblLastPort", .button = "spdbtnLastPort"},
    {.control = "wdblkpcmbxLastCountry", .column = "LST_COUNTRY", .kind = FieldKind::Lookup, .list = "COUNTRY", .label = "lblLastCountry", .mark = "lblMD_LastCountry"},
    {.control = "edtLastCountry", .kind = FieldKind::Text, .label = "lblLastCountry"},
    {.control = "wdbedtLstPortDesc", .column = "LST_PORT_DESC", .span = 6, .maxLength = 35, .label = "lblLastPortDesc", .mark = "lblMD_LastPortDesc"},
    {.control = "edtLastPortDesc", .kind = FieldKind::Text, .span = 6, .label = "lblLastPortDesc"},
    {.control = "wNextPort", .column = "NXT_PORT", .maxLength = 5, .upperCase = true, .label = "lblNextPort", .button = "spdbtnNextPort"},
    {.control = "wdblkpcmbxNextCountry", .column = "NXT_COUNTRY", .kind = FieldKind::Lookup, .list = "COUNTRY", .label = "lblNextCountry", .mark = "lblMD_NextCountry"},
    {.control = "edtNextCountry", .kind = FieldKind::Text, .label = "lblNextCountry"},
    {.control = "wdbedtNxtPortDesc", .column = "NXT_PORT_DESC", .span = 6, .maxLength = 35, .label = "lblNextPortDesc", .mark = "lblMD_NextPortDesc"},
    {.control = "edtNextPortDesc", .kind = FieldKind::Text, .span = 6, .label = "lblNextPortDesc"},
    {.control = "grpbxRemarks", .kind = FieldKind::Group},
    {.control = "dbmGlobal", .column = "REMARKS", .kind = FieldKind::Memo, .span = 12, .maxLength = 350, .label = "lblGlobal", .rows = 3},
    {.control = "dbmEmptyWagon", .column = "EMPTY_WAGON", .kind = FieldKind::Memo, .span = 12, .maxLength = 315, .label = "lblEmptyWagon", .rows = 3},
};
// clang-format on

// A ship is known by its number, or by call sign and name.
// clang-format off
constexpr FieldRule headerRules[] = {
    {.control = "wRefNo", .mandatory = always},
    {.control = "wShipDate", .mandatory = always},
    // Statement 2 always has the actual date; a tick from elsewhere can be taken away.
    {.control = "dbchxEstimate", .shown = [](const Facts &f) { return !f.headerIs("STATEMENT", {"2"}) || f.text("dbchxEstimate") == "E"; }},
    {.control = "wdbedtCallSign",
        .shown = [](const Facts &f) { return f.filled("wdbedtCallSign") || f.filled("wdbedtVesselName") || (ocean(f) && !f.filled("wdbedtVesselID")); },
        .mandatory = [](const Facts &f) { return ocean(f) && !f.filled("wdbedtVesselID"); }},
    {.control = "wdbedtVesselName",
        .shown = [](const Facts &f) { return f.filled("wdbedtCallSign") || f.filled("wdbedtVesselName") || (ocean(f) && !f.filled("wdbedtVesselID")); },
        .mandatory = [](const Facts &f) { return ocean(f) && !f.filled("wdbedtVesselID"); }},
    {.control = "wdbedtVesselID",
        .shown = [](const Facts &f) { return f.filled("wdbedtVesselID") || (ocean(f) && !f.filled("wdbedtCallSign") && !f.filled("wdbedtVesselName")); },
        .mandatory = [](const Facts &f) { return ocean(f) && !f.filled("wdbedtCallSign") && !f.filled("wdbedtVesselName"); }},
    {.control = "dblkpcmbxVType", .shown = [](const Facts &f) { return f.filled("dblkpcmbxVType") || (ocean(f) && f.optional); }},
    {.control = "dbmGlobal", .optional = "dbmGlobal"},
    {.control = "dbmEmptyWagon", .shown = [](const Facts &f) { return rail(f) || f.filled("dbmEmptyWagon"); }},
};
// clang-format on

void arrangeHeader(RecordPage &page)
{
    const Row &header = page.facts().header;
    page.form().setText("lblFTxtprtMode", aVexo_common->GetTxprtText(header.text("TXPRT_MODE")));
    page.form().setText("lblFIOBound", aVexo_common->GetIOBoundText(header.text("IO_BOUND")));
    const Texts &texts = cargoManifest.texts;
    page.form().setCaption("wRefNo",
        texts(rail(page.facts())    ? "CAP_TRAIN_NO"
                : air(page.facts()) ? "CAP_FLIGHT_NO"
                                    : "CAP_VOYAGE_NO"));
    const QString actual = page.facts().headerIs("STATEMENT", {"2"}) ? texts("CAP_ACTUAL") : QString();
    page.form().setCaption("wShipDate", texts(outbound(page.facts()) ? "CAP_DEPARTURE_DT" : "CAP_ARRIVAL_DT", actual));
    arrangePorts(page, headerPorts);
}

void saveHeader(RecordPage &page, Transaction &)
{
    if (page.facts().headerIs("STATEMENT", {"2"}) && page.rows().text("ACTEST") != "A")
        page.rows().setText("ACTEST", "A");
}

// ---- Bills, and what saving any record does

void markAmended(RecordPage &page)
{
    if (page.editor().isAmendment() && !page.rows().toBool("AMEND"))
        page.rows().setValue("AMEND", true);
}

void trim(DataSet &rows, const QString &column)
{
    QString text = rows.text(column);
    while (text.endsWith(' '))
        text.chop(1);
    if (text != rows.text(column))
        rows.setText(column, text);
}

// clang-format off
constexpr FieldSpec billFields[] = {
    {.control = "grpbxMstrRef", .kind = FieldKind::Group},
    {.control = "wdbedtMRefer", .column = "MASTER_REF", .span = 4, .maxLength = 30, .label = "lblMRefer", .mark = "lblMD_MasterRef"},
    {.control = "lblConsolidationInd", .kind = FieldKind::Text, .span = 4, .label = "lblConsolidation"},
    {.control = "wTraffic", .column = "TRAFFIC", .span = 4, .maxLength = 15, .label = "lblTraffic"},
    {.control = "wdbcmbxPartShipment", .column = "PART_SHIPMENT", .kind = FieldKind::Choice, .span = 4, .items = "True,False", .label = "lblPartShipment"},
    {.control = "grpbxMstrRemarks", .kind = FieldKind::Group},
    {.control = "dbmMstrRemarks", .column = "REMARKS", .kind = FieldKind::Memo, .span = 12, .maxLength = 350, .label = "lblMRemark", .rows = 4},
};
// clang-format on

// clang-format off
constexpr FieldRule billRules[] = {
    {.control = "wdbedtMRefer", .mandatory = always},
    {.control = "wTraffic", .shown = [](const Facts &f) { return f.filled("wTraffic") || (ocean(f) && f.optional); }},
    {.control = "wdbcmbxPartShipment", .shown = [](const Facts &f) { return f.filled("wdbcmbxPartShipment") || (air(f) && f.optional); }},
    {.control = "dbmMstrRemarks", .optional = "dbmMstrRemarks"},
};
// clang-format on

QString textOf(const CodeList &list, const QString &code)
{
    for (const CodeItem &item : list)
        if (sameText(item.code, code))
            return item.text;
    return {};
}

void arrangeBill(RecordPage &page)
{
    // An air waybill has 12 characters; a longer number that is there already can still be mended.
    page.form().setLimit("wdbedtMRefer", air(page.facts()) && page.form().text("wdbedtMRefer").size() <= 12 ? 12 : 30);
    page.form().setCaption("wdbedtMRefer", page.editor().title("CAP_MASTER_REF"));
    page.form().setText("lblConsolidationInd", textOf(manifestCodes("CONSOLIDATION"), page.rows().text("CONSOLIDATION")));
}

void saveBill(RecordPage &page, Transaction &)
{
    trim(page.rows(), "MASTER_REF");
    markAmended(page);
}

// ---- Consignments

// clang-format off
constexpr FieldSpec consignmentFields[] = {
    {.control = "grpbxHse", .kind = FieldKind::Group},
    {.control = "dbtCMReference", .kind = FieldKind::Text, .span = 6, .label = "lblMasterRef"},
    {.control = "lblShipTypeValue", .kind = FieldKind::Text, .span = 6, .label = "lblShipType"},
    {.control = "wdbedtHseRef1", .column = "HSE_REF1", .span = 6, .maxLength = 35, .label = "lblHse1", .mark = "lblMD_Hse1"},
    {.control = "wFwdr1", .column = "FWDR1", .span = 6, .maxLength = 35, .upperCase = true, .label = "lblFwdr1", .mark = "lblMD_Fwdr1", .button = "spdbtnFwdr"},
    {.control = "wdbedtHseRef2", .column = "HSE_REF2", .span = 6, .maxLength = 35, .label = "lblHse2"},
    {.control = "wFwdr2", .column = "FWDR2", .span = 6, .maxLength = 35, .upperCase = true, .label = "lblFwdr2", .mark = "lblMD_Fwdr2", .button = "spdbtnFwdr2"},
    {.control = "wdbedtHseRef3", .column = "HSE_REF3", .span = 6, .maxLength = 35, .label = "lblHse3"},
    {.control = "wFwdr3", .column = "FWDR3", .span = 6, .maxLength = 35, .upperCase = true, .label = "lblFwdr3", .mark = "lblMD_Fwdr3", .button = "spdbtnFwdr3"},
    {.control = "wdbedtHseRef4", .column = "HSE_REF4", .span = 6, .maxLength = 35, .label = "lblHse4"},
    {.control = "wFwdr4", .column = "FWDR4", .span = 6, .maxLength = 35, .upperCase = true, .label = "lblFwdr4", .mark = "lblMD_Fwdr4", .button = "spdbtnFwdr4"},
    {.control = "wdbedtHseRef5", .column = "HSE_REF5", .span = 6, .maxLength = 35, .label = "lblHse5"},
    {.control = "wFwdr5", .column = "FWDR5", .span = 6, .maxLength = 35, .upperCase = true, .label = "lblFwdr5", .mark = "lblMD_Fwdr5", .button = "spdbtnFwdr5"},
    {.control = "grpbxParties", .kind = FieldKind::Group},
    {.control = "wConsignor", .column = "CNOR_NAME", .span = 6, .maxLength = 35, .label = "lblConsignor", .mark = "lblMD_Consignor", .button = "spdbtnCnor", .details = true},
    {.control = "wConsignee", .column = "CNEE_NAME", .span = 6, .maxLength = 35, .label = "lblConsignee", .mark = "lblMD_Consignee", .button = "spdbtnCnee", .details = true},
    {.control = "wdbedtNotify1", .column = "NP1_NAME", .span = 4, .maxLength = 35, .label = "lblNotifyName1", .button = "spdbtnNotifyParty", .details = true},
    {.control = "wdbedtNotify2", .column = "NP2_NAME", .span = 4, .maxLength = 35, .label = "lblNotifyName2", .button = "spdbtnNotifyParty2", .details = true},
    {.control = "wdbedtNotify3", .column = "NP3_NAME", .span = 4, .maxLength = 35, .label = "lblNotifyName3", .button = "spdbtnNotifyParty3", .details = true},
    {.control = "grpbxPort", .kind = FieldKind::Group},
    {.control = "wLoadPort", .column = "LOAD_PORT", .maxLength = 5, .upperCase = true, .label = "lblLoading", .mark = "lblMD_Load", .button = "spdbtnLoadPort"},
    {.control = "wdblkpcmbxLoadCountry", .column = "LOAD_COUNTRY", .kind = FieldKind::Lookup, .list = "COUNTRY", .label = "lblLoadCountry", .mark = "lblMD_LoadCountry"},
    {.control = "edtLoadCountry", .kind = FieldKind::Text, .label = "lblLoadCountry"},
    {.control = "wdbedtLoadPortDesc", .column = "LOAD_DESC", .span = 6, .maxLength = 35, .label = "lblLoadDesc", .mark = "lblMD_LoadDesc"},
    {.control = "edtLoadPortDesc", .kind = FieldKind::Text, .span = 6, .label = "lblLoadDesc"},
    {.control = "wReceiptPort", .column = "REP_PORT", .maxLength = 5, .upperCase = true, .label = "lblReceipt", .mark = "lblMD_Receipt", .button = "spdbtnReceiptPort"},
    {.control = "wdblkpcmbxReceiptCountry", .column = "REP_COUNTRY", .kind = FieldKind::Lookup, .list = "COUNTRY", .label = "lblReceiptCountry", .mark = "lblMD_ReceiptCountry"},
    {.control = "edtReceiptCountry", .kind = FieldKind::Text, .label = "lblReceiptCountry"},
    {.control = "wdbedtReceiptPortDesc", .column = "REP_DESC", .span = 6, .maxLength = 35, .label = "lblReceiptDesc", .mark = "lblMD_ReceiptDesc"},
    {.control = "edtReceiptPortDesc", .kind = FieldKind::Text, .span = 6, .label = "lblReceiptDesc"},
    {.control = "wDischargePort", .column = "DSCRG_PORT", .maxLength = 5, .upperCase = true, .label = "lblDischarge", .mark = "lblMD_Discharge", .button = "spdbtnDischargePort"},
    {.control = "wdblkpcmbxDischargeCountry", .column = "DSCRG_COUNTRY", .kind = FieldKind::Lookup, .list = "COUNTRY", .label = "lblDischargeCountry", .mark = "lblMD_DischargeCountry"},
    {.control = "edtDischargeCountry", .kind = FieldKind::Text, .label = "lblDischargeCountry"},
    {.control = "wdbedtDischargePortDesc", .column = "DSCRG_DESC", .span = 6, .maxLength = 35, .label = "lblDishargeDesc", .mark = "lblMD_DischargeDesc"},
    {.control = "edtDischargePortDesc", .kind = FieldKind::Text, .span = 6, .label = "lblDishargeDesc"},
    {.control = "wDestinationPort", .column = "DEST_PORT", .maxLength = 5, .upperCase = true, .label = "lblDestination", .mark = "lblMD_Destination", .button = "spdbtnDestinationPort"},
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
    {.control = "wdbedtConQtyUnit", .column = "CON_QTYUNIT", .maxLength = 35, .label = "lblQtyUnit", .mark = "lblMD_QtyUnit"},
    {.control = "gpbxGodown", .kind = FieldKind::Group},
    {.control = "wdbedtGodown", .column = "GODOWN", .span = 4, .maxLength = 20, .label = "lblGodown"},
    {.control = "wdbedtcmbxCYCFS", .column = "CY_CFS", .kind = FieldKind::Choice, .span = 4, .items = "CY,CFS", .label = "lblCYCFS"},
    {.control = "wdbcmbxTranshipment", .column = "TXSHIPMENT", .kind = FieldKind::Choice, .span = 4, .items = "True,False", .label = "lblTranshipment"},
    {.control = "wdblkpcmbxCHL", .column = "HDL_LOC", .kind = FieldKind::Lookup, .span = 6, .list = "CHL", .label = "lblCargo1", .mark = "lblMD_CargoHdl"},
    {.control = "wdbedtCHLDesc", .column = "HDL_LOC_DESC", .span = 6, .maxLength = 50, .label = "lblCargoDesc1", .mark = "lblMD_CargoHdlDesc"},
    {.control = "edtCHLDesc", .kind = FieldKind::Text, .span = 6, .label = "lblCargoDesc1"},
    {.control = "wdbcmbxSHR", .column = "HDL_REQ", .kind = FieldKind::Choice, .span = 6, .items = "H,T,O", .label = "lblRequest"},
    {.control = "wdbedtSHRDesc", .column = "HDL_REQDESC", .span = 6, .maxLength = 100, .label = "lblSHRDesc", .mark = "lblMD_SHRDesc"},
    {.control = "grpbxConOthers", .kind = FieldKind::Group},
    {.control = "dbmStorage", .column = "PREMISE", .kind = FieldKind::Memo, .span = 12, .maxLength = 175, .label = "lblStorage"},
    {.control = "dbmConsRemarks", .column = "REMARKS", .kind = FieldKind::Memo, .span = 12, .maxLength = 350, .label = "lblConsRemarks", .rows = 3},
};
// clang-format on

// clang-format off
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
        .shown = [](const Facts &f) { return ocean(f) && f.headerIs("STATEMENT", {"2"}); },
        .mandatory = [](const Facts &f) { return ocean(f) && !f.headerIs("STATEMENT", {"1"}); }},
    {.control = "wdbcmbxSHR", .optional = "wdbcmbxSHR,wdbedtSHRDesc"},
    {.control = "wdbedtSHRDesc", .optional = "wdbcmbxSHR,wdbedtSHRDesc",
        .mandatory = [](const Facts &f) { return f.text("wdbcmbxSHR") == "O"; },
        .open = [](const Facts &f) { return f.text("wdbcmbxSHR") == "O" || f.filled("wdbedtSHRDesc"); }},
    {.control = "dbmStorage", .optional = "dbmStorage"},
    {.control = "dbmConsRemarks", .optional = "dbmConsRemarks"},
};
// clang-format on

constexpr int houseReferences = 5, notifyParties = 3;

QString numbered(const char *name, int number)
{
    return QLatin1String(name) + QString::number(number);
}

void arrangeHouseReferences(RecordPage &page)
{
    constexpr const char *captions[] = {
        "CAP_1ST_HOUSE_REF", "CAP_2ND_HOUSE_REF", "CAP_3RD_HOUSE_REF", "CAP_4TH_HOUSE_REF", "CAP_5TH_HOUSE_REF"};
    Form &form = page.form();
    const QString consolidation = page.facts().above.text("CONSOLIDATION");
    QList<bool> filled;
    for (int n = 1; n <= houseReferences; ++n)
        filled << (!form.text(numbered("wdbedtHseRef", n)).isEmpty() || !form.text(numbered("wFwdr", n)).isEmpty());
    // A bill that isn't consolidated has no house bills.
    const bool group = consolidation == "True" || filled.contains(true) || (page.facts().optional && consolidation != "False");
    const int rows = group ? rowsToShow(filled) : 0;
    for (int n = 1; n <= houseReferences; ++n) {
        const QString reference = numbered("wdbedtHseRef", n), forwarder = numbered("wFwdr", n);
        form.setCaption(reference, page.editor().title(captions[n - 1]));
        form.setShown(reference, n <= rows);
        form.setShown(forwarder, n <= rows);
        form.setLocked(forwarder, !filled.at(n - 1));
        form.setMandatory(forwarder, !form.text(reference).isEmpty() || (n == 1 && consolidation == "True"));
    }
    form.setMandatory("wdbedtHseRef1", consolidation == "True");
}

void arrangeNotifyParties(RecordPage &page)
{
    QList<bool> filled;
    for (int n = 1; n <= notifyParties; ++n) {
        bool any = false;
        for (const char *column : {"NAME", "CONTACT", "ADDR1", "ADDR2", "ADDR3", "ADDR4", "COUNTRY", "TEL"})
            any |= !page.rows().text(QStringLiteral("NP%1_%2").arg(n).arg(column)).isEmpty();
        filled << any;
    }
    const int rows = page.facts().optional || filled.contains(true) ? rowsToShow(filled) : 0;
    for (int n = 1; n <= notifyParties; ++n)
        page.form().setShown(numbered("wdbedtNotify", n), n <= rows);
}

void arrangeConsignment(RecordPage &page)
{
    Form &form = page.form();
    const Row &bill = page.facts().above;
    form.setText("dbtCMReference", bill.text("MASTER_REF"));
    form.setCaption("dbtCMReference", page.editor().title("CAP_MASTER_REF"));
    form.setText("lblShipTypeValue", textOf(manifestCodes("CONSOLIDATION"), bill.text("CONSOLIDATION")));
    arrangeHouseReferences(page);
    arrangeNotifyParties(page);
    arrangePorts(page, consignmentPorts);

    // A place without a code is described in words.
    const QString place = form.text("wdblkpcmbxCHL");
    const bool unlisted = sameText(place, "XXXX"), typed = unlisted || !form.text("wdbedtCHLDesc").isEmpty();
    form.setShown("wdbedtCHLDesc", form.isShown("wdblkpcmbxCHL") && typed);
    form.setShown("edtCHLDesc", form.isShown("wdblkpcmbxCHL") && !typed);
    form.setMandatory("wdbedtCHLDesc", unlisted);
    const QStringList places = unlisted || place.isEmpty() ? QStringList() : handlingPlaces(place);
    form.setText("edtCHLDesc", places.value(0));
    form.control("edtCHLDesc")->setToolTip(places.mid(0, 10).join("/") + (places.size() > 10 ? "/..." : ""));
}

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
    for (const Row row : selectRows("M_FWDR", page.editor().message().where()))
        forwarders << row.text("FWDR_ID");
    for (int n = 1; n <= houseReferences; ++n) {
        auto *edit = qobject_cast<QLineEdit *>(page.form().control(numbered("wFwdr", n)));
        auto *completer = new QCompleter(forwarders, edit);
        completer->setCaseSensitivity(Qt::CaseInsensitive);
        completer->setCompletionMode(QCompleter::InlineCompletion);
        edit->setCompleter(completer);
    }
}

void consignmentButton(RecordPage &page, const QString &control)
{
    if (control.endsWith("Port")) {
        pickPort(page, control);
    } else if (control.startsWith("wFwdr")) {
        pickForwarder(buttonOf(page, control), page.editor().dialogContext(), page.form().text(control),
            [&page, control](const QString &forwarder) {
                loadConsignment(page); // it may be a new one
                page.form().enter(control, forwarder);
            });
    } else {
        page.form().flush();
        editParty(buttonOf(page, control), page.editor().dialogContext(), partyOf(control), page.rows(),
            page.form().isMandatory(control), [&page] { arrangeNotifyParties(page); });
    }
}

void saveConsignment(RecordPage &page, Transaction &)
{
    for (int n = 1; n <= houseReferences; ++n)
        trim(page.rows(), numbered("HSE_REF", n));
    markAmended(page);
}

// ---- Cargo items

// clang-format off
constexpr FieldSpec cargoFields[] = {
    {.control = "grpbxCargoInfo", .kind = FieldKind::Group},
    {.control = "dbchkbxEmptyContainer", .column = "EMPTY_CNTNR", .kind = FieldKind::Check, .items = "True,False"},
    {.control = "wdbcmbxCntnrInd", .column = "CONTAINERIZED", .kind = FieldKind::Choice, .items = "True,False", .label = "lblContainerized", .mark = "lblMD_Containerized"},
    {.control = "wPackType", .column = "CAR_PKGTYPE", .span = 2, .maxLength = 2, .upperCase = true, .label = "lblPType", .mark = "lblMD_PkgType", .button = "spdbtnPackType"},
    {.control = "wdbedtPackDesc", .column = "CAR_PKGDESC", .span = 2, .maxLength = 20, .label = "lblPDesc", .mark = "lblMD_PkgTypeDesc"},
    {.control = "wdbedtNOPackage", .column = "CAR_PKG", .span = 2, .picture = "9(7)", .label = "lblNOPackage", .mark = "lblMD_NoPkg"},
    {.control = "wdbedtGrossWeight", .column = "CAR_WGT", .span = 2, .maxLength = 8, .label = "lblGrossWgtNUnit", .mark = "lblMD_GrossWgtNUnit"},
    {.control = "wdbcmbxWgtUnit", .column = "CAR_WGTUNIT", .kind = FieldKind::Lookup, .span = 2, .list = "GW", .label = "lblWgtUnit", .mark = "lblMD_GrossWgtUnit"},
    {.control = "wdbedtGrossVolume", .column = "CAR_VOL", .span = 2, .maxLength = 8, .label = "lblGrossVolNUnit", .mark = "lblMD_GrossVolNUnit"},
    {.control = "wdbcmbxVolUnit", .column = "CAR_VOLUNIT", .kind = FieldKind::Lookup, .span = 2, .list = "GV", .label = "lblVolUnit", .mark = "lblMD_GrossVolUnit"},
    {.control = "wdbedtVolTEU", .column = "CAR_VOLTEU", .span = 2, .picture = "9(4)v99", .label = "lblTEU", .mark = "lblMD_VolTEU"},
    {.control = "wdbedtQtyCargo", .column = "CAR_QTY", .maxLength = 6, .label = "lblCargoQtyNUnit"},
    {.control = "wdbedtQtyUnit", .column = "CAR_QTYUNIT", .maxLength = 35, .label = "lblQtyUnitCargo", .mark = "lblMD_CargoQtyUnit"},
    {.control = "wdbcmbxDCType", .column = "DC_TYPE", .kind = FieldKind::Choice, .items = "H,L,T,M,N", .label = "lblDutiable"},
    {.control = "wdbcmbxExemptArticle", .column = "ARTICLE", .kind = FieldKind::Choice, .items = "True,False", .label = "lblArticle"},
    {.control = "mCargoDesc", .column = "GOOD_DESC", .kind = FieldKind::Memo, .span = 8, .maxLength = 350, .label = "lblCargoDesc", .mark = "lblMD_CargoDesc", .rows = 5, .wrap = 70},
    {.control = "dbmShipMarks", .column = "MARKS_NOS", .kind = FieldKind::Memo, .span = 4, .maxLength = 260, .label = "lblMark", .mark = "lblMD_MarksNo", .rows = 5},
    {.control = "grpbxDocuments", .kind = FieldKind::Group},
    {.control = "wdbgrdSD", .kind = FieldKind::Grid, .span = 4, .label = "grpbxSD", .rows = 4},
    {.control = "wdbgrdDC", .kind = FieldKind::Grid, .span = 4, .label = "grpbxDC", .rows = 4},
    {.control = "wdbgrdEQ", .kind = FieldKind::Grid, .span = 4, .label = "grpbxEQ", .mark = "lblMD_Eqpt_no", .rows = 4},
};
// clang-format on

// Bulk cargo is neither counted nor marked; its quantity may be given instead.
bool packed(const Facts &f)
{
    return !QStringList {"VQ", "VG", "VL", "VY", "VR", "VO"}.contains(f.text("wPackType"));
}
bool hasQuantity(const Facts &f)
{
    return f.filled("wdbedtQtyCargo") || f.filled("wdbedtQtyUnit") || (f.optional && !packed(f));
}
bool shippedInContainer(const Facts &f)
{
    return ocean(f) && f.text("wdbcmbxCntnrInd") == "True";
}
bool dutiable(const Facts &f)
{
    return f.headerIs("DECLARE_CODE", {"002"});
}
// By sea both are needed, by air and rail one of them.
bool needsWeight(const Facts &f)
{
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

constexpr GridColumn documentColumns[] = {{.column = "DOC_REF", .title = "SD_DOC_REF_DISPLAYLABEL", .maxLength = 35}};
constexpr GridColumn dutiableColumns[] = {{.column = "PERMIT_NO", .title = "DC_PERMIT_NO_DISPLAYLABEL", .maxLength = 35}};
constexpr GridColumn equipmentColumns[] = {
    {.column = "CONTAINER_NO", .title = "EQ_CONTAINER_NO_DISPLAYLABEL", .maxLength = 17, .upperCase = true},
    {.column = "WAGON_NO", .title = "EQ_WAGON_NO_DISPLAYLABEL", .maxLength = 17, .upperCase = true},
};
constexpr DetailSpec cargoDetails[] = {
    {"wdbgrdSD", "M_SD", &TVexo_common::adsM_SD, documentColumns, "CAP_SD_DOCDESC"},
    {"wdbgrdDC", "M_DC", &TVexo_common::adsM_DC, dutiableColumns, "CAP_DC_DOCDESC"},
    {"wdbgrdEQ", "M_EQPT", &TVexo_common::adsM_EQPT, equipmentColumns, "CAP_EQ_DOCDESC"},
};

bool anyText(const DataSet &rows, const char *column)
{
    for (int row = 0; row < rows.recordCount(); ++row)
        if (!rows.text(column, row).isEmpty())
            return true;
    return false;
}

void arrangeCargo(RecordPage &page)
{
    const DataSet &equipment = aVexo_common->adsM_EQPT;
    if (!equipment.isActive())
        return;
    const bool containers = page.form().text("wdbcmbxCntnrInd") != "False" || anyText(equipment, "CONTAINER_NO");
    const bool wagons = rail(page.facts()) || anyText(equipment, "WAGON_NO");
    Grid *grid = page.form().grid("wdbgrdEQ");
    grid->showColumn(0, containers);
    grid->showColumn(1, wagons);
    page.form().setShown("wdbgrdEQ", containers || wagons);
    page.form().setMandatory("wdbgrdEQ", rail(page.facts()) || page.form().text("wdbcmbxCntnrInd") != "False");
}

void typedCargo(RecordPage &page, const QString &control)
{
    DataSet &cargo = page.rows();
    const bool emptyContainer = control == "dbchkbxEmptyContainer" && page.form().text(control) == "True";
    if (emptyContainer) {
        cargo.setText("CAR_PKGTYPE", "CN");
        cargo.setText("CONTAINERIZED", "True");
        cargo.setText("GOOD_DESC", "Empty Container");
    }
    if (emptyContainer || control == "wPackType") {
        const QString code = cargo.text("CAR_PKGTYPE");
        const bool own = code == "9G" || code == "NF"; // neither says what it is
        cargo.setText("CAR_PKGDESC", own ? cargoManifest.texts("9G_NG_DESC") : textOf(manifestCodes("PACKAGE"), code).left(20));
    }
}

void saveCargo(RecordPage &page, Transaction &)
{
    markAmended(page);
}

// A container that the goods name belongs to the manifest's containers too. It can be listed by hand where that fails.
void savedCargo(RecordPage &page, Transaction &t)
{
    const ManifestEditor &editor = page.editor();
    QSet<QString> listed;
    for (const Row row : selectRows("M_CNTNR", editor.message().where(), {}, "CNTNR_NO"))
        listed << row.text("CNTNR_NO").toUpper();
    const DataSet &equipment = aVexo_common->adsM_EQPT;
    for (int row = 0; row < equipment.recordCount(); ++row) {
        const QString container = equipment.text("CONTAINER_NO", row).toUpper();
        if (container.isEmpty() || listed.contains(container))
            continue;
        listed << container;
        const LogEntry entry {editor.spec().texts, "SYS_INSERT_EQ",
            {container, aVexo_common->GetMsgName(editor.message().type, true), editor.message().text()}};
        try {
            Transaction one;
            insertData("M_CNTNR", {{"UMR", editor.message().values.first()}, {"CNTNR_NO", container}});
            one.commit();
            t.afterCommit([entry] { logAction(entry, true); });
        } catch (const Error &error) {
            t.afterCommit([entry, reason = error.text()] { logAction(entry, false, reason); });
        }
    }
}

void cargoButton(RecordPage &page, const QString &control)
{
    pickCode(buttonOf(page, control), CodeTable::Packages, page.form().text(control),
        [&page, control](const QString &code) { page.form().enter(control, code); });
}

constexpr CommandSpec headerCommands[] = {
    {"EditCarrierInformation", "CI", editCarrier},
    {"Advanced", "settings", editSettings},
};
constexpr CommandSpec billCommands[] = {{"Advanced", "settings", editConsolidation}};

// clang-format off
constexpr RecordSpec records[] = {
    {.name = "General", .section = General, .depth = 0, .level = -1, .alert = "ALERT_GENERAL", .log = "SYS_SAVE_GENERAL", .rows = &TVexo_common::adsM_CM,
        .fields = headerFields, .rules = headerRules, .commands = headerCommands, .arrange = arrangeHeader, .saving = saveHeader, .button = pickPort},
    {.name = "MasterSelect", .section = Master, .depth = 1, .level = 0, .alert = "ALERT_MASTER", .log = "SYS_SAVE_MASTER", .rows = &TVexo_common::adsM_MASTER,
        .fields = billFields, .rules = billRules, .commands = billCommands, .arrange = arrangeBill, .saving = saveBill},
    {.name = "ConsignmentSelect", .section = Master, .depth = 3, .level = 1, .alert = "ALERT_CONSIGNMENT", .log = "SYS_SAVE_CNSGNT", .rows = &TVexo_common::adsM_CNSGNT,
        .fields = consignmentFields, .rules = consignmentRules, .made = makeConsignment, .loaded = loadConsignment, .arrange = arrangeConsignment, .saving = saveConsignment, .button = consignmentButton},
    {.name = "CargoSelect", .section = Master, .depth = 5, .level = 2, .alert = "ALERT_CARGO", .log = "SYS_SAVE_CARGO", .rows = &TVexo_common::adsM_CARGO,
        .fields = cargoFields, .rules = cargoRules, .details = cargoDetails, .arrange = arrangeCargo, .typed = typedCargo, .saving = saveCargo, .saved = savedCargo, .button = cargoButton},
};
// clang-format on

}

const std::span<const RecordSpec> manifestRecords = records;
