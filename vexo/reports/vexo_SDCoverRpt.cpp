// The declaration that goes with licences, notifications and other documents of a manifest.

#include "vexo/reports/covers.h"
#include "vexo/reports/vexo_RptCommon.h"

namespace {

const Texts texts("vexo_SDCoverRpt.lng");

constexpr FieldSpec fields[] = {
    {.control = "edtName", .span = 12, .maxLength = 70, .label = "lblName"},
    {.control = "edtPosition", .span = 12, .maxLength = 70, .label = "lblPosition"},
};

// Styles of nearly all cells here: line for fixed wording, filled for a value or for a place left
// empty to be written in.
constexpr unsigned line = Report::Open, filled = Report::Open | Report::Blank;

// Each row has three cells, 1, 1.6 and 1 wide, the last one empty, so that captions and values
// stand in the same columns.
void printShipment(Report &out, const Row &manifest)
{
    const QString mode = manifest.text("TXPRT_MODE"), reference = manifest.text("MFT_REF_NO");
    const bool ship = isShip(mode);
    const auto row = [&](const QString &caption, const QString &value) {
        out.row({{{}, caption, 1, line}, {{}, value, 1.6, filled}, {{}, {}, 1, line}});
    };
    if (ship)
        row(texts("CAP_VESSEL_NAME"), manifest.text("VESSEL_NAME"));
    // The last caption is for modes that are neither ship, train nor flight; here it is the same
    // as for a flight.
    row(texts(byVehicle(mode, "CAP_VOYAGE", "CAP_WAGON", "CAP_FLIGHT", "CAP_FLIGHT")), reference);
    // Whatever isn't "I" is worded as a departure.
    row(texts(manifest.text("IO_BOUND") == "I" ? "CAP_ARRIVAL" : "CAP_DEPARTURE"), PrintDateTime(manifest.value("SHIP_DATE")));
}

// Brings together four sources: the manifest, its acknowledgement for the date, the company's
// name, and the dialog for the official, who is the same on all sheets.
void printSheet(Report &out, const Row &manifest, const Row &acknowledgement, const QString &company, const CoverDialog &official)
{
    out.section({});
    QStringList address;
    for (const QString &part : {texts("VALUE_TO1"), texts("VALUE_TO2"), texts("VALUE_TO3"), texts("VALUE_TO4")})
        if (!part.isEmpty())
            address << part;
    // The parameter is a negative one: switched on, it takes the label away.
    const bool listed = !isSwitchedOn(Host::instance().data->parameter("VEXO", "NOATTLABEL"));
    out.row({{{}, texts("CAP_TO"), 0, line}, {{}, address.join('\n'), 1.6, line}, {{}, texts("CAP_DATE"), 0, line},
        {{}, {}, 1, filled}});
    out.gap(8);
    if (listed)
        out.row({{{}, {}, 2, line}, {{}, texts("CAP_ATTACHED_LIST"), 1, Report::Centred}});
    out.gap(16);
    out.row({{{}, texts("CAP_HEADING"), 1, line | Report::Heading | Report::Centred | Report::Underlined}});
    out.gap(16);

    out.row({{{}, texts("CAP_CERTIFY"), 1, line}});
    // Report::Tick is the box without a mark, where the fax cover has Ticked for a chosen one.
    // These are marked on paper.
    for (const QString &what : {texts("CAP_LICENCES"), texts("CAP_NOTIFICATIONS"), texts("CAP_REQUIRED")})
        out.row({{{}, {}, 0.2, line}, {{}, what, 3, line | Report::Tick}});
    out.row({{{}, texts("CAP_DELIVERED"), 1, line}});
    printShipment(out, manifest);
    out.gap(12);
    out.row({{{}, texts("CAP_ELECTRONIC"), 0, line}, {{}, PrintDateTime(acknowledgement.value("ACK_DATE")), 1, filled}});
    out.row({{{}, texts("CAP_UNDER_UMR"), 0, line}, {{}, manifest.text("UMR"), 0, filled | Report::Heading}});
    out.gap(12);

    out.row({{{}, texts("CAP_CONFIRM"), 1, line}});
    out.row({{{}, {}, 0.2, line}, {{}, texts("CAP_FIRST"), 3, line | Report::Tick}});
    out.row({{{}, {}, 0.2, line}, {{}, texts("CAP_BEFORE"), 3, line | Report::Tick}});
    // Both filled cells are empty on purpose of the form: date and reference are written in by
    // hand.
    out.row({{{}, {}, 0.4, line}, {{}, texts("CAP_DATED"), 0, line}, {{}, {}, 1, filled}, {{}, texts("CAP_WITH_REF"), 0, line},
        {{}, {}, 1, filled}, {{}, texts("CAP_AVAILABLE"), 0, line}});
    out.gap(24);
    // The first entry spells out std::pair, which gives the bare braces after it their type. The
    // signature has an empty value and so leaves room to sign.
    for (const auto &[caption, value] : {std::pair {texts("CAP_COMPANY"), company}, {texts("CAP_SIGNATURE"), QString()},
             {texts("CAP_OFFICIAL"), official.text("edtName")}, {texts("CAP_POSITION"), official.text("edtPosition")}}) {
        out.row({{{}, caption, 1, line}, {{}, value, 1.6, filled}, {{}, {}, 0.4, line}});
        out.gap(8);
    }
    out.row({{{}, {}, 1, line}, {{}, texts("CAP_CHOP"), 2, line}});
    out.gap(24);
    out.row({{{}, texts("CAP_NOTES"), 1, line | Report::Bold}});
    for (const QString &note : {texts("CAP_NOTE1"), texts("CAP_NOTE2"), texts("CAP_NOTE3")})
        out.row({{{}, note, 1, line}});
}

}

// chosen must not be empty, as headersOf needs a first message. The official is asked for once,
// and the other tables are read only after the dialog is confirmed.
void CreateRptSDCover(const QList<MessageKey> &chosen, QWidget *parent)
{
    const Rows manifests = headersOf(chosen);
    CoverDialog official(
        "frmOfficialInfo", fields, {"SD_COVER_OFFICIAL", {{"edtName", "NAME"}, {"edtPosition", "POSITION"}}}, parent);
    official.setMinimumWidth(official.fontMetrics().averageCharWidth() * 60);
    if (!official.ask())
        return;
    // One query covers all manifests, and the index then finds the row of each by UMR. Only
    // acknowledgements of version 1 are considered, and a sheet uses just the first one found for
    // its UMR.
    const RowIndex acknowledgements(
        selectRows("M_ACK", Where {{"VERSION", 1}}.in("UMR", manifests.values("UMR")), "ACK_DATE"), {"UMR"});
    // Manifests with the same SID share one company row.
    const RowIndex companies(selectRows("CMPY", Where().in("SID", manifests.values("SID"))), {"SID"});
    Report report(coverTitle(texts("CAP_RPT_TITLE"), manifests));
    for (const Row manifest : manifests)
        printSheet(report, manifest, acknowledgements.first({manifest.value("UMR")}),
            companies.first({manifest.value("SID")}).text("NAME"), official);
    preview(report, parent);
}
