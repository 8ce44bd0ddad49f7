/*
 * Joins key and argument untranslated until another function is put in its place.
 */
#include "platform/data/error.h"

static Error untranslated(const char *key, const QString &argument)
{
    return Error(QString(key) + " " + argument);
}

Error (*userError)(const char *key, const QString &argument) = untranslated;
