#include "host/upgrade/steps.h"
#include "platform/data/routines.h"

// Earlier versions kept refused manifests among those that customs have.
void renewReceipts()
{
    updateData("M_ACK", {{"VERSION", {}}},
        Where {{"VERSION", 1}}.raw("(UMR IN (SELECT UMR FROM M_CM WHERE VERSION = 1) OR (UMR, ACK_DATE) IN"
                                   " (SELECT UXR, RESPONSE_DATE FROM MSG_LOG WHERE RESPONSE_TYPE IN ('AE', 'SE', 'UD')))"));
}
