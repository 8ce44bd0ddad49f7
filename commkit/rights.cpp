/*
 * Asks the host for a general right and answers a refusal with WHY_NOT_ALLOWED.
 */
#include "commkit/rights.h"
#include "commkit/common.h"

static const Texts texts("common.lng");

void requireRight(GeneralRight right)
{
    if (!Host::instance().data->generalAccessAllowed(right))
        throw texts.error("WHY_NOT_ALLOWED");
}

QString whyNotAllowed()
{
    return texts("WHY_NOT_ALLOWED");
}
