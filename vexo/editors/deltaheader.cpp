#include "vexo/editors/deltaheader.h"
#include "vexo/editors/vexo_crinfo.h"

using namespace pages;

namespace {

// A ship is known by its number, or by call sign and name. A message that names no manifest needs the latter in any case.
bool namedByNumber(const Facts &f)
{
    return f.filled("wdbedtVesselID") && !aVexo_common->GetDummyRef();
}
bool needsName(const Facts &f)
{
    return ocean(f) && !namedByNumber(f);
}
bool showsName(const Facts &f)
{
    return f.filled("wdbedtCallSign") || f.filled("wdbedtVesselName") || needsName(f);
}
bool needsNumber(const Facts &f)
{
    return ocean(f) && !f.filled("wdbedtCallSign") && !f.filled("wdbedtVesselName");
}

// What a train or an aircraft got by mistake can be taken out. While no mode is chosen, it may still become a ship.
bool namesShip(const Facts &f)
{
    return !(rail(f) || air(f)) || f.filled("wdbedtVesselID") || showsName(f);
}

// Where a site allows it, a ship's message may do without a manifest. Trains and aircraft must name theirs.
bool namesManifest(const Facts &f)
{
    return rail(f) || air(f) || !aVexo_common->GetDummyRef() || f.text("wdbedtUMRNo") != "XXXXXXXXXXXXXX";
}

// clang-format off
constexpr FieldRule rules[] = {
    {.control = "wdbedtUMRNo", .mandatory = always, .open = namesManifest},
    {.control = "wdbspnedtVersion", .mandatory = always},
    {.control = "wdbspnedtMSN", .mandatory = always},
    {.control = "wdbedtCRBRNo", .mandatory = always},
    {.control = "wdbcmbxStatement", .mandatory = always},
    {.control = "wdbcmbxTransport", .mandatory = always},
    {.control = "wdbcmbxIOBound", .mandatory = always},
    {.control = "wRefNo", .mandatory = always},
    {.control = "wShipDate", .mandatory = always},
    // Statement 2 always has the actual date; a tick from elsewhere can be taken away.
    {.control = "dbchxEstimate", .shown = [](const Facts &f) { return !f.headerIs("STATEMENT", {"2"}) || f.text("dbchxEstimate") == "E"; }},
    {.control = "wdbedtVesselID", .shown = [](const Facts &f) { return f.filled("wdbedtVesselID") || needsNumber(f); }, .mandatory = needsNumber, .open = namesShip},
    {.control = "wdbedtCallSign", .shown = showsName, .mandatory = needsName, .open = namesShip},
    {.control = "wdbedtVesselName", .shown = showsName, .mandatory = needsName, .open = namesShip},
};
// clang-format on

}

const std::span<const FieldRule> deltaHeaderRules = rules;

void loadDeltaHeader(RecordPage &page)
{
    page.form().setText("lblCRName", aVexo_common->GetCmpyName(page.rows().text("SID")));
}

void showSender(RecordPage &page, const QString &control)
{
    showCarrierDetails(buttonOf(page, control), page.rows().text("SID"));
}
