// Errors of a command end here: the user sees the text, and the event loop never sees the exception.
#pragma once

#include "commkit/CustDialogs.h"
#include "platform/data/error.h"

// What a user may read of an exception of any class.
inline QString textOf(const std::exception &error)
{
    const auto *own = dynamic_cast<const Error *>(&error);
    return own ? own->text() : QString::fromUtf8(error.what());
}

template <typename Work>
bool guarded(Work work)
{
    try {
        work();
        return true;
    } catch (const std::exception &error) {
        MessageDlgC(textOf(error), mtError);
    }
    return false;
}
