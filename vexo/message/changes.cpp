/*
 * Hands out one shared notifier, created at its first use.
 */
#include "vexo/message/changes.h"

MessageChanges &messageChanges()
{
    static MessageChanges changes;
    return changes;
}
