#include "host/datamanager.h"
#include "host/upgrade/steps.h"
#include "platform/data/routines.h"

// Manifests written before there was this parameter name no character set, and no window does.
void nameCharacterSets()
{
    updateData("M_CM", {{"COMM_AGREE", HostData().parameter("SYSTEM", "COMM_ID")}}, {{"COMM_AGREE", ""}});
}
