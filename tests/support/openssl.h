// The openssl program, which reads what the program signs and encrypts without sharing its code.
#pragma once

#include "host/security/keystore.h"

#include <gtest/gtest.h>
#include <QProcess>

// Runs it in the key folder and returns what it writes.
inline QByteArray openssl(const QStringList &arguments, const QByteArray &input = {})
{
    QProcess process;
    process.setWorkingDirectory(KeyStore::folder());
    process.start("openssl", arguments);
    process.write(input);
    process.closeWriteChannel();
    process.waitForFinished();
    EXPECT_EQ(process.exitCode(), 0) << process.readAllStandardError().toStdString();
    return process.readAllStandardOutput();
}
