/*
 * Puts sample records into a data folder that has no company yet, signing keys included, and gives
 * the demo user a password. The records files come first, then the trees, the received file and
 * the keys. The commit stands last, so an error on the way skips it.
 */
#include "host/demo.h"
#include "commkit/common.h"
#include "host/datafolder.h"
#include "host/security/issuekeys.h"
#include "host/transport.h"
#include "platform/data/records.h"
#include "vexo_comm/outline.h"

#include <QRandomGenerator>
#include <QUuid>

namespace {

const Texts texts("ovra.lng");

// The pass phrase belongs to this folder alone; whoever may read it may sign for the sample company.
void makeKeys()
{
    // Two draws from 0 to 9999, each padded to four digits: 42 and 7130 give "0042-7130".
    const QString passPhrase = QStringLiteral("%1-%2")
                                   .arg(QRandomGenerator::system()->bounded(10000), 4, 10, QChar('0'))
                                   .arg(QRandomGenerator::system()->bounded(10000), 4, 10, QChar('0'));
    issueDemoKeys("HARBOURLINE", "Grace Lam", passPhrase);
    const QByteArray note = texts("DEMO_NOTE", passPhrase).toUtf8() + "\n";
    if (const QString reason = saveFile(demoNote(), note, QFile::ReadOwner | QFile::WriteOwner); !reason.isEmpty())
        throw Error(demoNote() + ": " + reason);
}

}

QString demoNote()
{
    return ServerBasePath + "signing.txt";
}

QString demoFolder()
{
    return usualDataFolder() + "-demo";
}

void fillDemo()
{
    // A single row in CMPY is enough, whichever company it belongs to.
    if (countRows("CMPY") > 0)
        return;
    Transaction t;
    for (const char *name : {"1-company", "2-manifests", "3-outgoing"})
        writeRecordsFile(QStringLiteral(":/data/demo/%1.txt").arg(name));
    buildMissingTrees();
    QStringList faults;
    if (!receiveFile(":/data/demo/4-received.txt", [&](const QString &line) { faults << line; }))
        throw Error(faults.join('\n'));
    // The note is a file outside the transaction, so it waits until the steps that may throw are
    // through.
    makeKeys();
    t.commit();
}

QString renewDemoPassword(const QString &user)
{
    const QString password = QUuid::createUuid().toString(QUuid::Id128);
    setPassword(user, password);
    return password;
}
