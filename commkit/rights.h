// What users may manage for everybody: companies, options, other users.
#pragma once

#include "platform/service/host.h"

void requireRight(GeneralRight right); // throws Error when the user hasn't got it
QString whyNotAllowed(); // what such a user is told
