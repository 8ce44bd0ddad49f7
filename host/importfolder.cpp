// Manifest files on their way in. The main module takes them up.
#include "commkit/common.h"
#include "commkit/CustDialogs.h"
#include "host/folders.h"
#include "platform/service/commands.h"
#include "vexo_comm/vexo_common.h"

#include <QFileInfo>

namespace {

const Texts texts("ovra.lng");

// A status other than the three named ones reads as waiting, even an unknown number.
QString importState(const Row &entry)
{
    const int status = entry.toInt("STATUS");
    return texts(status == importFailed ? "IMPORT_FAILED"
            : status == importUnsigned  ? "IMPORT_UNSIGNED"
            : status == importRunning   ? "IMPORT_RUNNING"
                                        : "IMPORT_WAITING");
}

constexpr FolderColumn importColumns[] {
    {"COL_FILE", 40, [](const Row &entry) { return QFileInfo(entry.text("FLATFILE")).fileName(); }},
    {"COL_STATE", 16, importState},
    {"COL_QUEUED_ON", 24, [](const Row &entry) { return moment(entry.value("PREPARE_DATE")); }},
    {"COL_QUEUED_BY", 12, [](const Row &entry) { return entry.text("UID"); }},
};

// The command isn't looked at, because importCommands() offers nothing but Delete.
void removeFiles(Command, const QList<Row> &entries)
{
    // One question covers the whole selection; any answer but Yes leaves it alone.
    if (MessageDlgC(texts("ASK_REMOVE_FILES", int(entries.size())), mtConfirmation, mbYesNo) != mrYes)
        return;
    for (const Row &entry : entries)
        callService("VEXO", {"DEL_IMP_MSG", entry.text("FLATFILE")});
    // Once, after the last file, and not for each of them.
    callService("VEXO", {"UPDATE_QUEUE"});
}

// Depends on the module alone, not on the selection.
Commands importCommands(const QList<Row> &)
{
    return hasService("VEXO") ? Command::Delete : Commands();
}

// A network drive that is away, or a folder that somebody has moved: nothing comes in.
QString missingFolder()
{
    // An empty result means that the folder can be read. Asked at each call, so a drive that comes
    // back is noticed.
    return QFileInfo(ImportPath).isReadable() ? QString() : texts("EMPTY_IMPORT_NONE", ImportPath);
}

QString emptyText()
{
    // Comes first, since a folder out of reach explains the empty list whether or not the
    // automatic import is on.
    if (const QString missing = missingFolder(); !missing.isEmpty())
        return missing;
    return texts(isSwitchedOn(Host::instance().data->parameter("AUTOMATION", "AUTOIMPORT")) ? "EMPTY_IMPORT" : "EMPTY_IMPORT_OFF");
}

}

const FolderType importFolder {"IMPORT", messageCommands, importColumns, "FLATFILE",
    [] {
        // The newest come first; FLATFILE settles equal times.
        return selectRows("IMPORT_Q", {{"SRVC_ID", "VEXO"}}, "PREPARE_DATE DESC, WRITTEN DESC, FLATFILE DESC");
    },
    importCommands, removeFiles, "CAP_FILE_COUNT", "REMARKS", emptyText, {}, missingFolder};
