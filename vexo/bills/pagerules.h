// What the manifest's pages share: the voyages that their rules tell apart, ports, and the last touches before a save.
#pragma once

#include "vexo/bills/billeditor.h"
#include "vexo/window/page.h"
#include "vexo_comm/codes.h"

class QAbstractButton;

// How a port's fields look. A code that no list has is entered as XXXXX, with country and place typed by hand.
struct PortLook
{
    bool countryTyped, countryMandatory, placeTyped, placeMandatory;
    bool operator==(const PortLook &other) const = default;
};
PortLook portLook(const QString &code, bool air, bool hasCountry, bool hasPlace);
// Rows that grow as they are filled: one more than the last filled one.
int rowsToShow(const QList<bool> &filled);

namespace pages {

inline bool ocean(const Facts &f)
{
    return f.headerIs("TXPRT_MODE", {"1", "8"});
}
inline bool air(const Facts &f)
{
    return f.headerIs("TXPRT_MODE", {"4"});
}
inline bool rail(const Facts &f)
{
    return f.headerIs("TXPRT_MODE", {"2"});
}
inline bool inbound(const Facts &f)
{
    return f.headerIs("IO_BOUND", {"I"});
}
inline bool outbound(const Facts &f)
{
    return f.headerIs("IO_BOUND", {"O"});
}
inline bool emptyContainers(const Facts &f) // in place of a manifest
{
    return f.type == "EMMT01";
}
inline bool always(const Facts &)
{
    return true;
}
inline bool never(const Facts &)
{
    return false;
}

// The fields of a port, the same for each.
struct PortFields
{
    const char *code, *country, *countryShown, *place, *placeShown;
    bool (*wanted)(const Facts &facts); // shown even when empty and the optional fields are not
};
void nameVoyage(RecordPage &page); // what a header's voyage and date are called
void dropEstimate(RecordPage &page, Transaction &); // before a save: statement 2 always has the actual date
void arrangePorts(RecordPage &page, std::span<const PortFields> ports);
// Beside a code: what its list says, or a field for what is typed in place of that.
void showEither(Form &form, const QString &typed, const QString &listed, const QString &code, bool isTyped);
void pickPort(RecordPage &page, const QString &control);

QAbstractButton *buttonOf(RecordPage &page, const QString &control); // the "..." behind it
QString textOf(const CodeList &list, const QString &code);
void markAmended(RecordPage &page, Transaction &); // a changed record of an amendment

extern const RecordSpec billPage, consignmentPage, cargoPage;

}
