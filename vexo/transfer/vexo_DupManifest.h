// Starts manifests as the copies of others.
#pragma once

#include <QStringList>

// Copies manifests of one sender, each under a new reference, and returns these; none when it failed, which the user has been
// told. What customs and the service provider said about the old ones stays with them.
QStringList duplicateManifests(const QString &SID, const QStringList &UMRs);
QString DupManifest(const QString &SID, const QString &UMR);
