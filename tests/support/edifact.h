// Interchanges in tests: read as segments, and checked against the message directory where it is at hand.
#pragma once

#include <gtest/gtest.h>
#include <QByteArray>
#include <QFile>
#include <QProcess>
#include <QTemporaryFile>

// What the directory's checker finds wrong with an interchange; empty when nothing is, or when the checker isn't there.
inline QByteArray findings(const QByteArray &interchange)
{
    QString checker;
    for (const char *folder : {"/../shared", "/../../shared", "/../../../shared"})
        if (checker.isEmpty() && QFile::exists(QString(SOURCE_DIR) + folder + "/edifact/check"))
            checker = QString(SOURCE_DIR) + folder + "/edifact/check";
    if (checker.isEmpty())
        return {};
    QTemporaryFile file;
    if (!file.open() || file.write(interchange) != interchange.size() || !file.flush())
        return "the interchange can't be written";
    QProcess process;
    process.start("python3", {checker, file.fileName()});
    if (!process.waitForFinished())
        return "the checker doesn't end";
    return process.exitCode() ? process.readAllStandardOutput() + process.readAllStandardError() : QByteArray();
}

inline QByteArray contentOf(const QString &path)
{
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << path.toStdString();
    return file.readAll();
}

inline void PrintTo(const QByteArray &bytes, std::ostream *out)
{
    *out << '"' << bytes.toStdString() << '"';
}
