// The manifest module's door: the host and other modules ask by command, callService("VEXO", {"OPEN_CLICK"}).
#pragma once

#include <QVariantList>

void InitService(const QVariantList &arguments);

// Shows the messages of a type, or with "VEXO" the summary.
void ShowVexoOpenForm(const QString &messageType);
