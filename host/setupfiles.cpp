#include "host/setupfiles.h"
#include "commkit/common.h"
#include "commkit/secrets.h"
#include "platform/data/records.h"
#include "vexo_comm/outline.h"
#include "vexo_comm/vexo_common.h"

#include <QFileInfo>

#include <unistd.h>

namespace {

const Texts texts("ovra.lng");

// What the folder's owner alone may write: who gets in, whose certificates count, what is signed unasked, whose files are taken
// away, and secrets, in the form that is stored.
constexpr struct
{
    const char *table, *column; // "": all of them
    QString (*stored)(const QString &typed);
} guarded[] {
    {"USR", "", nullptr},
    {"USR_RIGHT", "", nullptr},
    {"CA_INFO", "", nullptr},
    {"EMAILS", "", nullptr},
    {"SIGN_KEY", "", nullptr},
    {"SYSTEM_PARAM", "", nullptr},
    {"SERVICES", "", nullptr},
    {"IMPORT_Q", "", nullptr},
    {"USR", "PWD", hashPassword},
    {"CMPY", "POP3PWD", Encrypt},
    {"CMPY", "SIGNPWD", Encrypt},
    {"SIGN_KEY", "PWD", Encrypt},
};

void protect(std::vector<Record> &records)
{
    for (Record &record : records) {
        for (const auto &[table, column, stored] : guarded)
            if (record.table->name == QLatin1String(table) && (!*column || record.has(column))) {
                requireOwner();
                if (stored)
                    record.set(column, stored(record.value(column).toString()));
            }
        protect(record.children);
    }
}

// Companies of neither type, which no list shows.
QStringList hiddenCompanies()
{
    QStringList hidden;
    for (const Row company : selectRows("CMPY", Where().notIn("PROFILETYPE", {"C", "T"}), {}, "SID"))
        hidden << company.text("SID");
    return hidden;
}

// Those of our own are known to customs by their numbers, and their manifests are numbered by them. Earlier versions took in
// hidden ones, which stand in nobody's way.
void checkCompanies(const QStringList &hiddenBefore)
{
    for (const QString &company : hiddenCompanies())
        if (!hiddenBefore.contains(company))
            throw texts.error("ERR_PROFILETYPE", company);
    for (const Row company : selectRows("CMPY_C")) {
        if (!isRegistrationNo(company.text("BRNO")))
            throw texts.error("ERR_BRNO", company.text("SID"), company.text("BRNO"));
        if (!isBranchNo(company.text("BRANCHNO")))
            throw texts.error("ERR_BRANCHNO", company.text("SID"), company.text("BRANCHNO"));
    }
}

bool importsItsExports()
{
    const Row service = selectRow("SERVICES", {{"SRVC_ID", "VEXO"}});
    const QString folder = service.text("IMPORT_DIR");
    return !folder.isEmpty() && isSameFolder(folder, service.text("EXPORT_DIR"));
}

}

void writeSetupFiles(const QStringList &files)
{
    if (files.isEmpty())
        return;
    Transaction t;
    const QStringList hidden = hiddenCompanies();
    const bool importedThem = importsItsExports(); // an earlier version let that pass: it keeps nothing else out
    for (const QString &file : files)
        writeRecordsFile(file, protect);
    checkCompanies(hidden);
    if (importsItsExports() && !importedThem)
        throw texts.error("ERR_SAME_FOLDER");
    buildMissingTrees();
    t.commit();
}

bool isOwner()
{
    return geteuid() == 0 || geteuid() == QFileInfo(ServerBasePath).ownerId();
}

void requireOwner()
{
    if (!isOwner())
        throw texts.error("ERR_OWNER", QFileInfo(ServerBasePath).owner());
}
