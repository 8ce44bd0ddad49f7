// Cargo manifests and empty-container messages on paper.
#pragma once

#include "platform/ui/report.h"
#include "vexo_comm/messagetypes.h"

struct ManifestPrint
{
    MessageKey message; // EMCM01 or EMMT01
    int version = 0; // 0: as it is now, else as it was sent
    int bill = 0; // 0: all; otherwise this one, with all that doesn't belong to bills
    bool forwarders = true, containers = true, terminals = true, stores = true;

    Rows rows(const char *level) const; // "MASTER": of M_MASTER or DELTA_MASTER, live or stored
    Row header() const; // throws Error when the message is gone
};
// Each returns false once the user has stopped it.
bool printManifest(Report &out, const ManifestPrint &what);
// The numbers of all supporting documents, or of all permits for dutiable commodities.
bool printLicences(Report &out, const ManifestPrint &what);
bool printPermits(Report &out, const ManifestPrint &what);
