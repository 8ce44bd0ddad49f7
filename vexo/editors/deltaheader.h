// The header of empty-container messages and of deletions of bills: it names the voyage, and a manifest sent before.
//
//     constexpr auto fields = join(deltaHeaderFields, moreFields);
#pragma once

#include "vexo/bills/pagerules.h"

#include <array>

// clang-format off
inline constexpr FieldSpec deltaHeaderFields[] = {
    {.control = "gpbxManifest", .kind = FieldKind::Group},
    {.control = "lblCRName", .kind = FieldKind::Text, .span = 8, .label = "lblFrom", .button = "spdbtnCarrier", .details = true},
    {.control = "wdbedtCRBRNo", .column = "CR_BR", .span = 4, .upperCase = true, .label = "lblCRBRNo", .mark = "lblMD_CRBRNo"},
    {.control = "wdbedtUMRNo", .column = "UMR", .span = 4, .upperCase = true, .label = "lblUMR", .mark = "lblMD_UMR"},
    {.control = "wdbspnedtVersion", .column = "VERSION", .span = 2, .picture = "9(2)", .label = "lblVersion", .mark = "lblMD_Version"},
    {.control = "wdbspnedtMSN", .column = "SEQUENCE", .span = 2, .picture = "9(2)", .label = "lblMSN", .mark = "lblMD_MSN"},
    {.control = "wdbcmbxStatement", .column = "STATEMENT", .kind = FieldKind::Choice, .span = 4, .items = "1,2", .label = "lblStatement", .mark = "lblMD_Statement"},
    {.control = "gpbxVoyage", .kind = FieldKind::Group},
    {.control = "wdbcmbxTransport", .column = "TXPRT_MODE", .kind = FieldKind::Choice, .items = "4,1,2,8", .label = "lblTxprtMode", .mark = "lblMD_Transport"},
    {.control = "wdbcmbxIOBound", .column = "IO_BOUND", .kind = FieldKind::Choice, .items = "I,O", .label = "lblIOBound", .mark = "lblMD_IOBound"},
    {.control = "wRefNo", .column = "MFT_REF_NO", .span = 2, .maxLength = 12, .label = "lblMR", .mark = "lblMD_ManifestRef"},
    {.control = "wShipDate", .column = "SHIP_DATE", .kind = FieldKind::Date, .span = 2, .label = "lblTime", .mark = "lblMD_ShipDate"},
    {.control = "dbchxEstimate", .column = "ACTEST", .kind = FieldKind::Check, .span = 2, .items = "E,A"},
    {.control = "wdbedtVesselID", .column = "VESSEL_ID", .label = "lblID", .mark = "lblMD_VesselID"},
    {.control = "wdbedtCallSign", .column = "CALL_SIGN", .label = "lblCallSign", .mark = "lblMD_CallSign"},
    {.control = "wdbedtVesselName", .column = "VESSEL_NAME", .label = "lblVessel", .mark = "lblMD_VesselName"},
};
// clang-format on

extern const std::span<const FieldRule> deltaHeaderRules;
// Fills lblCRName, which has no column of its own, with the company name that belongs to the SID
// of the page's row. Each page that uses these fields has to name it as its loaded step, or the
// sender stays blank.
void loadDeltaHeader(RecordPage &page);
// Finds the button by its control name and opens the details of the page's company beside it. It
// doesn't look at which button was pressed; among these fields only lblCRName has one.
void showSender(RecordPage &page, const QString &control);

// Both sizes are deduced, so it takes real arrays, not pointers. The 16 header fields and the 3 of
// the deletion of bills give an array of 19, the header first.
template <size_t N, size_t M>
constexpr std::array<FieldSpec, N + M> join(const FieldSpec (&first)[N], const FieldSpec (&second)[M])
{
    // Starts without values of its own; the copies below write all N + M elements.
    std::array<FieldSpec, N + M> fields;
    // The inner copy runs first and returns the place after its last element, where the second
    // array goes on.
    std::copy(second, second + M, std::copy(first, first + N, fields.begin()));
    return fields;
}
