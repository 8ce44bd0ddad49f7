// Takes this program's marks and locks out of the database: at once, or as soon as it works again. Nobody waits for a window
// that was closed while the server was away.
//
//     release([=] { updateData(table, {{"LOCK_USR", {}}}, row); });
#pragma once

#include <functional>

void release(std::function<void()> work);
// What is still to be released goes before a new mark is set, which would go with it. Throws Outage while that can't be.
void releaseRest();
