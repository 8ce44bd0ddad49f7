#include "host/upgrade/steps.h"
#include "vexo_comm/vexo_common.h"

// Earlier versions took the release of one item for that of all.
void renewReleases()
{
    TVexo_common::renewGovtStatus(messageType("EMRV01"), Where().isNot("DN_SERIAL_NO", ""));
}
