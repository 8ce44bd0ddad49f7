// Checks a stored message against the customs rules, before it may be signed.
#pragma once

#include "vexo_comm/messagetypes.h"
#include "vexo_comm/outline.h"

#include <functional>

// A line of the validation log, and where the fault lies.
struct Finding
{
    int depth = 0; // in the log's tree: sections are at 0
    QString text;
    TNodePosData position;
};

struct ValidationResult
{
    bool clean = false; // examined to the end, and nothing found
    QList<Finding> findings; // the log, from top to bottom
    bool cancelled = false;
    QString failure; // why the message couldn't be examined to the end; empty when it could

    QString log() const; // as text, one tab for each depth
};

// Hears of the percentage done, every 50 ms or so, and answers whether to go on. It is the place to let the window
// process its events; the findings of a stopped run are dropped.
using ValidationProgress = std::function<bool(int percent)>;

// Any outgoing message. The system log hears of manifests that were examined, and of those that couldn't be.
ValidationResult validateMessage(const MessageKey &message, const ValidationProgress &progress = {});

// One run at a time: while it processes events, commands that would disturb it ask here and refuse.
bool isValidating();
