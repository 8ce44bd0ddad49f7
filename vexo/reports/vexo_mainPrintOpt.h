// What to print of a cargo manifest (EMCM01) or an empty-container message (EMMT01), then its preview.
#pragma once

#include "vexo_comm/messagetypes.h"

class QWidget;

void CreateRptCM(const MessageKey &message, QWidget *parent);
