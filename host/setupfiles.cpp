#include "host/setupfiles.h"
#include "commkit/common.h"
#include "commkit/secrets.h"
#include "platform/data/records.h"
#include "vexo_comm/outline.h"

#include <QFileInfo>

#include <unistd.h>

namespace {

const Texts texts("ovra.lng");

constexpr struct
{
    const char *table, *column;
    QString (*stored)(const QString &typed);
} secrets[] {
    {"USR", "PWD", hashPassword},
    {"CMPY", "POP3PWD", Encrypt},
    {"CMPY", "SIGNPWD", Encrypt},
    {"SIGN_KEY", "PWD", Encrypt},
};

void protect(std::vector<Record> &records)
{
    for (Record &record : records) {
        const QString &table = record.table->name;
        if (table == "USR" || table == "USR_RIGHT")
            requireOwner();
        for (const auto &secret : secrets)
            if (table == QLatin1String(secret.table) && record.has(secret.column)) {
                requireOwner();
                record.set(secret.column, secret.stored(record.value(secret.column).toString()));
            }
        protect(record.children);
    }
}

// Companies are known to customs by these numbers, and their manifests are numbered by them.
void checkCompanies()
{
    for (const Row company : selectRows("CMPY_C")) {
        if (!isRegistrationNo(company.text("BRNO")))
            throw texts.error("ERR_BRNO", company.text("SID"), company.text("BRNO"));
        if (!isBranchNo(company.text("BRANCHNO")))
            throw texts.error("ERR_BRANCHNO", company.text("SID"), company.text("BRANCHNO"));
    }
}

}

void writeSetupFiles(const QStringList &files)
{
    if (files.isEmpty())
        return;
    Transaction t;
    for (const QString &file : files)
        writeRecordsFile(file, protect);
    checkCompanies();
    buildMissingTrees();
    t.commit();
}

void requireOwner()
{
    const QFileInfo folder(ServerBasePath);
    if (geteuid() != 0 && geteuid() != folder.ownerId())
        throw texts.error("ERR_OWNER", folder.owner());
}
