// The list of users on paper.
#pragma once

#include "platform/data/rows.h"

void CreateUserRpt(const Rows &users);
QString maskedIdentity(const QString &number); // "A1234567" prints as "****4567"
