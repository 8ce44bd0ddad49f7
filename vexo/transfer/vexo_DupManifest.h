// Starts a manifest as the copy of another one.
#pragma once

#include <QString>

// Copies the manifest under a new reference of its sender and returns that; empty when it failed, which the user has been
// told. What customs and the service provider said about the old one stays with it.
QString DupManifest(const QString &SID, const QString &UMR);
