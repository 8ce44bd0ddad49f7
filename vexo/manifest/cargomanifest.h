// The cargo manifest as the editor sees it: its levels, pages, fields, rules and lists.
#pragma once

#include "vexo/outline/spec.h"
#include "vexo_comm/codes.h"

extern const EditorSpec cargoManifest;

// Its pages, each with its rules.
extern const std::span<const RecordSpec> manifestRecords;
extern const std::span<const ListSpec> manifestLists;

// codeList(), and the words for codes that no table holds.
CodeList manifestCodes(const QString &list);
// What a bill is called in this mode of transport: "Bill of Lading", "Air Waybill"; the same for house bills.
QString documentName(const QString &transportMode, bool house = false);

// Rows of a manifest's lists that no bill uses, for a search or a deletion in M_CNTNR and M_FWDR.
inline constexpr char unusedContainers[] =
    "NOT EXISTS (SELECT 1 FROM M_EQPT E WHERE E.UMR = M_CNTNR.UMR AND E.CONTAINER_NO = M_CNTNR.CNTNR_NO)";
inline constexpr char unusedForwarders[] = "NOT EXISTS (SELECT 1 FROM M_CNSGNT C WHERE C.UMR = M_FWDR.UMR"
                                           " AND M_FWDR.FWDR_ID IN (C.FWDR1, C.FWDR2, C.FWDR3, C.FWDR4, C.FWDR5))";

// What pages keep in dialogs of their own.
void editCarrier(RecordPage &page);
void editSettings(RecordPage &page); // statement, mode of transport, direction
void editConsolidation(RecordPage &page); // of a bill

// How a port's fields look. A code that no list has is entered as XXXXX, with country and place typed by hand.
struct PortLook
{
    bool countryTyped, countryMandatory, placeTyped, placeMandatory;
    bool operator==(const PortLook &other) const = default;
};
PortLook portLook(const QString &code, bool air, bool hasCountry, bool hasPlace);
// Rows that grow as they are filled: one more than the last filled one.
int rowsToShow(const QList<bool> &filled);
