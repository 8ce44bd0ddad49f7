// Code lists have rows for each language.
#pragma once

#include "platform/data/routines.h"

// In the user's language; codes that it lacks come in English, never a code in both.
Rows codeRows(const QString &table, const Where &where = {}, const QString &order = {});
