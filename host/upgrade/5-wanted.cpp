#include "host/upgrade/steps.h"
#include "vexo_comm/vexo_common.h"

// Earlier versions let "Query outstanding" and "Detained" stand for good.
void renewWhatCustomsWant()
{
    const Where wanted = Where().raw(QStringLiteral("(STATUS & %1) <> 0").arg(esQueried | esDetained));
    constexpr int atOnce = 500;
    for (QVariantList left = selectRows("M_CM", wanted, {}, "UMR").values("UMR"); !left.isEmpty(); left = left.mid(atOnce))
        TVexo_common::renewGovtStatus(messageType("EMCM01"), Where().in("UMR", left.mid(0, atOnce)));
}
