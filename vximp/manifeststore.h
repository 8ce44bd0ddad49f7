// Stores a checked manifest file as a new manifest, or in the place of a stored one; whole or not at all.
#pragma once

#include "vximp/manifestfile.h"

// Returns the manifest's reference. Its row stays marked as deleted and validating until the caller clears both.
// Throws ImportRefusal when it can't be stored, Outage when it can't be stored now.
QString storeManifest(ManifestFile &file, const Row &replaced, const QString &user, const ImportProgress &progress = {});
