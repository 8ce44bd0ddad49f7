// What is signed in an interchange, and where the signature goes.
#pragma once

#include <QByteArray>

// From the security header up to the security trailer, the message's body between them; empty when either is missing.
QByteArray signedPart(const QByteArray &interchange);

// The interchange with the signature as the content of its USR segment; empty when there is no place for it.
QByteArray withSignature(const QByteArray &interchange, const QByteArray &signature);
