// Prints messages of one type: what lists and windows call. Manifests and empty containers ask first what to print of them.
//
//     SelectReport({message()}, this);
#pragma once

#include "vexo_comm/messagetypes.h"

class QWidget;

void SelectReport(const QList<MessageKey> &messages, QWidget *parent); // shown as one document, ordered by key
