#include "host/demo.h"
#include "commkit/common.h"
#include "commkit/secrets.h"
#include "host/datafolder.h"
#include "platform/data/records.h"
#include "platform/data/routines.h"
#include "vexo_comm/outline.h"

#include <QDir>
#include <QFile>
#include <QUuid>

QString demoFolder()
{
    return usualDataFolder() + "-demo";
}

void fillDemo()
{
    if (countRows("CMPY") > 0)
        return;
    Transaction t;
    const QDir data(":/data/demo");
    for (const QString &name : data.entryList({"*.txt"}, QDir::Files, QDir::Name)) {
        QFile file(data.filePath(name));
        if (!file.open(QIODevice::ReadOnly))
            throw Error(QStringLiteral("%1 can't be read.").arg(name));
        try {
            writeRecords(QString::fromUtf8(file.readAll()));
        } catch (const Error &error) {
            throw Error(name + ": " + error.text());
        }
    }
    for (const Row &manifest : selectRows("M_CM"))
        BuildManifestTree(manifest.text("UMR"));
    QDir(ServerBasePath).mkpath("Import/Failed");
    QDir(ServerBasePath).mkpath("Export");
    updateData("SERVICES",
        {{"IMPORT_DIR", ServerBasePath + "Import/"}, {"EXPORT_DIR", ServerBasePath + "Export/"},
            {"ERROR_DIR", ServerBasePath + "Import/Failed/"}},
        {{"SRVC_ID", "VEXO"}});
    t.commit();
}

QString renewDemoPassword(const QString &user)
{
    const QString password = QUuid::createUuid().toString(QUuid::Id128);
    if (updateData("USR", {{"PWD", hashPassword(password)}}, {{"UID", user}}) == 0)
        createUser(user, password);
    return password;
}
