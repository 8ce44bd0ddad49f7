// Loads an amendment from a file into a manifest that the user has at hand.
#pragma once

#include <QString>

class QWidget;

// Asks for the file unless it is given, compares its keys with the manifest, and imports it in the manifest's place. True
// when the manifest was replaced: read it anew. TOTALLOCK is taken here and released on every path: callers don't set it,
// but save their edits and check before that nobody else is working on the manifest.
bool loadFromFile(const QString &umr, QWidget *parent, QString file = {});
