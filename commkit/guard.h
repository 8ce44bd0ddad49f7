// Errors of a command end here: the user sees the text, and the event loop never sees the exception.
#pragma once

#include "commkit/CustDialogs.h"
#include "platform/data/error.h"

template <typename Work>
bool guarded(Work work)
{
    try {
        work();
        return true;
    } catch (const std::exception &error) {
        MessageDlgC(QString::fromUtf8(error.what()), mtError);
    }
    return false;
}
