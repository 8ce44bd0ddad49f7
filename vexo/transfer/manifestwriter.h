// Writes a stored manifest in the form that the import reads back.
#pragma once

#include "vximp/manifestxml.h"

#include <QDateTime>
#include <QSet>

#include <functional>

using Parts = QSet<Part>;

struct ManifestXml
{
    QString umr;
    Parts leftOut = {};
    QDateTime written = QDateTime::currentDateTime();
    std::function<void(int done, int total)> progress = {}; // in rows
};

// The whole file, in UTF-8. Throws Error.
QByteArray manifestXml(const ManifestXml &order);
