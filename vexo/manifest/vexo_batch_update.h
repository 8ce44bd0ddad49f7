// The cargo of a manifest with its supporting documents side by side: one number is added to many items, or replaced in them.
#pragma once

#include "vexo/dialogs/dialogs.h"

// Nobody else may have the manifest open. `amendment`: changed cargo is marked. True: something was saved.
bool updateDocuments(const DialogContext &manifest, bool amendment);
