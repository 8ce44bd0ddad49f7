#include "vexo/entry/InitVexo.h"
#include "commkit/CustDialogs.h"
#include "commkit/guard.h"
#include "platform/service/commands.h"
#include "vexo/entry/vexo_openform.h"
#include "vexo/message/msgtrash.h"
#include "vexo/transfer/archivejob.h"
#include "vexo/transfer/vexo_import.h"
#include "vexo/transfer/vexo_Restore.h"
#include "vexo/window/msgopen.h"

#include <QLayout>
#include <QProgressBar>
#include <iostream>

namespace {

const Texts texts("vexo_openform.lng");
const Service service("VEXO", InitService);

// The first call of the host comes when the database is open, which the shared object needs.
void createSharedObject()
{
    static std::unique_ptr<TVexo_common> common;
    if (!aVexo_common) {
        common = std::make_unique<TVexo_common>();
        aVexo_common = common.get();
        common->ReleaseAbandonedLocks();
    }
}

void createExplorer(const QVariantList &arguments)
{
    if (frmOpenVexoMsg)
        return;
    guarded([] { aVexo_common->ReleaseAbandonedLocks(true); }); // who can't write may still read
    auto *pane = arguments.value(1).value<QWidget *>();
    frmOpenVexoMsg = new TfrmOpenVexoMsg(pane);
    if (pane && pane->layout())
        pane->layout()->addWidget(frmOpenVexoMsg);
}

void followOthers(const QVariantList &)
{
    if (frmOpenVexoMsg)
        frmOpenVexoMsg->follow();
}

void closeAll(const QVariantList &)
{
    closeMessageWindows();
    delete frmOpenVexoMsg;
}

// Answers through a pointer whether the user may open or delete a message of a company.
void accessAllowed(const QVariantList &arguments)
{
    const QString action = arguments.value(1).toString();
    if (action != "OPEN" && action != "DELETE")
        return;
    const bool outgoing = messageType(arguments.value(4).toString()).outgoing;
    const QString party = arguments.value(outgoing ? 2 : 3).toString();
    *arguments.value(5).value<bool *>() =
        Host::instance().data->accessAllowed("VEXO", party, action == "OPEN" ? Right::OpenOrCreate : Right::Delete);
}

void deleteSettings(const QVariantList &arguments)
{
    const QStringList companies = arguments.value(1).toString().split(',');
    deleteData("CMPY_VEXO", Where().in("SID", QVariantList(companies.begin(), companies.end())));
}

// The outbox and the trash name a message by what the message log keeps of it. What lies in the trash has to come out
// before it is opened: nobody should work on a message that no list shows.
void openDirectly(const QVariantList &arguments)
{
    const auto command = OpenCommand::of(arguments);
    const MessageType &type = messageType(command.type);
    MessageKey message {type.code, {}};
    for (const QString &column : QString(type.key).split(',')) {
        const QHash<QString, QString> texts {{"UMR", command.umr}, {"ICR", command.icr}, {"RID", command.rid},
            {"SID", command.sid}, {"REF_NO", command.reference}};
        message.values << (column == "ID" ? QVariant(command.reference.toInt()) : QVariant(texts.value(column)));
    }
    if (message.header().toBool("DELETED")) {
        if (IsMsgAlreadyOpen(type.code, message) || MessageDlgC(texts("MSG_OPEN_TRASH"), mtConfirmation, mbYesNo) != mrYes
            || !RestoreMsgFromTrashBox({command.entry}))
            return;
    }
    openMessage(message);
}

template <Command button>
void click(const QVariantList &)
{
    if (frmOpenVexoMsg)
        frmOpenVexoMsg->run(button);
}

template <auto command>
void entries(const QVariantList &arguments)
{
    command(arguments.mid(1));
}

void newMessage(const QVariantList &arguments)
{
    if (frmOpenVexoMsg)
        frmOpenVexoMsg->newMessage(arguments.first().toString().mid(4));
}

void importFile(const QVariantList &arguments)
{
    const auto command = ImportCommand::of(arguments);
    ImportMsg(command.file, command.user, qobject_cast<QProgressBar *>(command.progress), command.sign, command.done);
}

void importQueued(const QVariantList &arguments)
{
    importQueuedFile(arguments.value(1).toString(), arguments.value(2).toBool());
}

void importAll(const QVariantList &arguments)
{
    *arguments.value(1).value<bool *>() = runImportQueue([](const QString &line) { std::cout << qPrintable(line) << std::endl; });
}

void archiveAll(const QVariantList &arguments)
{
    *arguments.value(1).value<bool *>() = archiveNow([](const QString &line) { std::cout << qPrintable(line) << std::endl; });
}

// clang-format off
const QHash<QString, void (*)(const QVariantList &)> commands {
    {"CREATE_OPEN_FORM", createExplorer}, // the widget that it is docked in
    {"REFRESH_CLICK", [](const QVariantList &arguments) { ShowVexoOpenForm(arguments.value(1).toString()); }},
    {"FOLLOW_OTHERS", followOthers}, // at intervals: reads again what is shown
    {"FREE_OPEN_FORM", closeAll},
    {"OPEN_CLICK", click<Command::Open>},
    {"PRINT_CLICK", click<Command::Print>},
    {"SIGN_CLICK", click<Command::Sign>},
    {"DELETE_CLICK", click<Command::Delete>},
    {"FIND_CLICK", click<Command::Find>},
    {"NEW_EMCM01", newMessage},
    {"NEW_EMCI01", newMessage},
    {"NEW_EMDL01", newMessage},
    {"NEW_EMMT01", newMessage},
    // Entries of the outbox and the trash, any number of them, as the message log numbers them.
    {"UNDELETE_MSG", entries<RestoreMsgFromTrashBox>},
    {"DELETE_TRASH_MSG", entries<PhyDel_Msg>},
    {"DEL_SIGN", entries<Delete_Outbox>},
    {"DIRECT_OPEN_MSG", openDirectly}, // OpenCommand
    {"UPDATE_QUEUE", [](const QVariantList &) { UpdateImportQ(); }},
    {"LEFT_TO_SIGN", [](const QVariantList &arguments) { *arguments.value(1).value<QVariantList *>() = leftToSign(); }},
    {"IMPORT_MSG", importFile}, // ImportCommand, in a process of its own
    {"IMPORT_QUEUED", importQueued}, // what it does there: the file, and whether to sign the manifest
    {"IMPORT_ALL", importAll}, // without a screen, one line for each file; bool * for whether all went well
    {"NEED_RESTORE", [](const QVariantList &arguments) { *arguments.value(1).value<bool *>() = true; }}, // bool *
    {"DO_RESTORE", [](const QVariantList &) { RestoreVexoMsg(); }},
    {"ARCHIVE_MSGS", archiveAll}, // what has grown old, one line for each type; bool * for whether all went well
    {"ARCHIVE_WHEN_DUE", [](const QVariantList &) { archiveWhenDue(); }}, // asked every minute
    {"ARCHIVE_DUE", [](const QVariantList &) { archiveIfDue(); }}, // in a process of its own
    {"DEL_IMP_MSG", [](const QVariantList &arguments) { DeleteImportMsg(arguments.value(1).toString()); }},
    {"DELETE_CMPY", deleteSettings}, // of companies that are gone: "ACME,BOLT"
    {"SRVC_ACCESS_ALLOW", accessAllowed}, // "OPEN" or "DELETE", SID, RID, type, bool * for the answer
};
// clang-format on

}

void InitService(const QVariantList &arguments)
{
    createSharedObject();
    if (const auto command = commands.value(arguments.value(0).toString()))
        command(arguments);
}

void ShowVexoOpenForm(const QString &messageType)
{
    if (!frmOpenVexoMsg)
        return;
    frmOpenVexoMsg->show();
    if (messageType == "VEXO")
        frmOpenVexoMsg->showSummary();
    else
        frmOpenVexoMsg->showMessages(messageType);
}
