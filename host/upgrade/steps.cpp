#include "host/upgrade/steps.h"
#include "host/datamanager.h"

#include <iterator>

// A folder remembers how many of them it has gone through: a new one goes to the end, and none is ever taken out.
static constexpr void (*steps[])() {
    nameCharacterSets,
    renewAmendments,
    noteFormerReplies,
    renewReceipts,
    renewWhatCustomsWant,
    renewReleases,
};

int upgradeSteps()
{
    return int(std::size(steps));
}

void goThroughSteps()
{
    HostData host;
    int done = host.parameter("SYSTEM", "UPGRADE_STEPS").toInt();
    while (done < upgradeSteps())
        steps[done++]();
    host.setParameter("SYSTEM", "UPGRADE_STEPS", QString::number(done));
}
