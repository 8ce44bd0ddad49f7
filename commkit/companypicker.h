// Company profiles to choose from: all companies of the users, or every profile that has a role (a column of CMPY_ROLE).
#pragma once

#include "platform/data/routines.h"

class QAbstractButton;

Where companiesOf(const QString &role); // "Company", or a role
// Drops the list down below the button.
void pickCompany(QAbstractButton *button, const QString &role, std::function<void(const Row &company)> take);
