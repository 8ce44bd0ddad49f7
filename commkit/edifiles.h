// What the EDIFACT encoder and decoder share: how files are read, and which names an included map may have.
#pragma once

#include <QByteArray>
#include <QString>
#include <string_view>

QByteArray readEdiFile(const QString &path); // throws Error when it can't be read
// The value that names a map comes from the message: anything but a plain name, such as a path, throws Error.
QString includedMapName(std::string_view value);
