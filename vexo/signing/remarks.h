// What is no fault, but what a user wants to know before he signs: he hears it after the validation, and beside the keys once more.
#pragma once

#include "vexo_comm/messagetypes.h"

// Of messages of one type, by their headers as they are stored: what there is to say of each.
QList<QStringList> remarksOn(const QString &type, const QList<Row> &headers);
