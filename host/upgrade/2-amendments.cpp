#include "host/upgrade/steps.h"
#include "vexo_comm/vexo_common.h"

// Earlier versions kept marks that files had set in new manifests, and set none on what was added to an amendment.
void renewAmendments()
{
    const Where fresh = Where({{"STATEIISENT", false}}).raw("(VERSION <= 1 OR STATEMENT = '2')");
    TVexo_common::clearAmendments(Where().raw("UMR IN (SELECT UMR FROM M_CM" + fresh.clause() + ")", fresh.values()));
    // What customs have acknowledged is as they have it; what was signed may be refused yet.
    const Where begun = Where().raw("NOT (" + fresh.sql() + ") AND STATUS % 256 BETWEEN 1 AND 191", fresh.values());
    for (const Row amendment : selectRows("M_CM", begun))
        TVexo_common::renewAmendments(amendment, 4);
}
