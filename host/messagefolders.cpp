// Messages that wait to be sent, and those in the trash. The main module changes them.
#include "commkit/common.h"
#include "commkit/CustDialogs.h"
#include "commkit/guard.h"
#include "host/folders.h"
#include "platform/data/routines.h"
#include "platform/service/commands.h"
#include "vexo_comm/messagetypes.h"

namespace {

const Texts texts("ovra.lng");
const Texts names("vexo_common.lng");

// An outgoing message counts for SID, any other for RID. The lists show this company, and
// mayChange() asks for rights to it.
QString company(const Row &entry)
{
    return messageType(entry.text("MSG_ID")).outgoing ? entry.text("SID") : entry.text("RID");
}

// UXR is preferred wherever it is filled in.
QString reference(const Row &entry)
{
    const QString manifest = entry.text("UXR");
    return manifest.isEmpty() ? entry.text("REF_NO") : manifest;
}

constexpr FolderColumn outboxColumns[] {
    {"COL_MESSAGE", 26, [](const Row &entry) { return names(entry.text("MSG_ID")); }},
    {"COL_SUBJECT", 50, [](const Row &entry) { return entry.text("SUBJECT"); }},
    {"COL_REFERENCE", 20, reference},
    {"COL_COMPANY", 16, company},
    {"COL_ICR", 18, [](const Row &entry) { return entry.text("ICR"); }},
};

constexpr FolderColumn trashColumns[] {
    {"COL_MESSAGE", 26, [](const Row &entry) { return names(entry.text("MSG_ID")); }},
    {"COL_SUBJECT", 50, [](const Row &entry) { return entry.text("SUBJECT"); }},
    {"COL_REFERENCE", 20, reference},
    {"COL_COMPANY", 16, company},
    {"COL_DELETED_BY", 12, [](const Row &entry) { return entry.text("DEL_USERNAME"); }},
    {"COL_DELETED_ON", 18, [](const Row &entry) { return moment(entry.value("DEL_DATETIME")); }},
};

Rows readMessages(const QVariantList &codes)
{
    // A message is left out if either of its companies is hidden from the user, even when the
    // other one isn't.
    const QVariantList hidden = Host::instance().data->hiddenCompanies("VEXO");
    const Where where = Where().in("F.FLDR_CODE", codes).notIn("L.SID", hidden).notIn("L.RID", hidden).raw("F.HIDDEN = 0");
    // MSG_FLDR says where a message lies and who deleted it, MSG_LOG holds the message itself. The
    // text and the values of the condition must come from the same `where`, or they don't match.
    return Connection::instance().read(
        "SELECT L.*, F.FLDR_CODE, F.DEL_USERNAME, F.DEL_DATETIME FROM MSG_FLDR F JOIN MSG_LOG L ON L.UR = F.UR" + where.clause()
            + " ORDER BY L.UR DESC",
        where.values(), {"MSG_LOG", "MSG_FLDR"});
}

// In the trash an entry lies under the code of its message type.
Rows readTrash()
{
    // Taken from the list of types, so a type added there appears in the trash as well.
    QVariantList codes;
    for (const MessageType &type : messageTypes())
        codes << type.code;
    return readMessages(codes);
}

// The right that is asked of every company among them.
bool mayChange(const QList<Row> &entries, Right right)
{
    // One company without the right is enough to refuse the whole selection. An empty list gives
    // true.
    return std::all_of(entries.begin(), entries.end(),
        [right](const Row &entry) { return Host::instance().data->accessAllowed("VEXO", company(entry), right); });
}

bool mayOpen(const QList<Row> &entries)
{
    // Opening takes exactly one message, and another right than deleting.
    return entries.size() == 1 && mayChange(entries, Right::OpenOrCreate);
}

void send(const char *command, const QList<Row> &entries)
{
    // One call for the whole selection: "DEL_SIGN" for the messages 7 and 9 becomes {"DEL_SIGN",
    // 7, 9}.
    QVariantList arguments {command};
    for (const Row &entry : entries)
        arguments << entry.value("UR");
    guarded([&] { callService("VEXO", arguments); });
}

// `question` names the texts for one message and for several.
bool isSure(const QString &question, const QList<Row> &entries)
{
    // "ASK_DELETE" becomes "ASK_DELETE_ONE", with type and reference, or "ASK_DELETE_MANY", with
    // the number alone.
    const QString text = entries.size() == 1
        ? texts(question + "_ONE", names(entries.first().text("MSG_ID")), reference(entries.first()))
        : texts(question + "_MANY", int(entries.size()));
    return MessageDlgC(text, mtConfirmation, mbYesNo) == mrYes;
}

// The module looks at rights, locks and signatures itself, as it does for its own list.
void openMessage(const Row &entry)
{
    // EMCM01 is opened by its UXR, other types by REF_NO, which is passed along in either case.
    const QString type = entry.text("MSG_ID"), key = type == "EMCM01" ? entry.text("UXR") : entry.text("REF_NO");
    callService("VEXO",
        OpenCommand {entry.toInt("UR"), type, entry.text("SID"), entry.text("RID"), entry.text("ICR"), key, entry.text("REF_NO")}
            .pack());
}

Commands outboxCommands(const QList<Row> &entries)
{
    if (!hasService("VEXO"))
        return {};
    Commands commands;
    // Deleting here means taking back the signature, as runOutbox() does with "DEL_SIGN", so the
    // right to sign is asked for.
    commands.setFlag(Command::Delete, mayChange(entries, Right::Sign));
    commands.setFlag(Command::Open, mayOpen(entries));
    return commands;
}

// A message comes out of the trash to be opened.
Commands trashCommands(const QList<Row> &entries)
{
    // Without the right to delete not even opening is offered.
    if (!hasService("VEXO") || !mayChange(entries, Right::Delete))
        return {};
    return mayOpen(entries) ? Command::Delete | Command::Undelete | Command::Open : Command::Delete | Command::Undelete;
}

void runOutbox(Command command, const QList<Row> &entries)
{
    // What isn't Open must be Delete, since outboxCommands() enables nothing else.
    if (command == Command::Open)
        openMessage(entries.first());
    else if (isSure("ASK_UNSIGN", entries))
        send("DEL_SIGN", entries);
}

void runTrash(Command command, const QList<Row> &entries)
{
    // Undelete goes ahead without a question. What remains is Delete, which asks first.
    if (command == Command::Open)
        openMessage(entries.first());
    else if (command == Command::Undelete)
        send("UNDELETE_MSG", entries);
    else if (isSure("ASK_DELETE", entries))
        send("DELETE_TRASH_MSG", entries);
}

}

const FolderType outboxFolder {"OUTBOX", messageCommands, outboxColumns, "UR", [] { return readMessages({"OUTBOX"}); },
    outboxCommands, runOutbox, "CAP_MESSAGE_COUNT", "DETAILS"};
// Undelete is added to what the folder offers, because the main window hides a command that isn't
// among them.
const FolderType trashFolder {"TRASH", messageCommands | Command::Undelete, trashColumns, "UR", readTrash, trashCommands,
    runTrash, "CAP_MESSAGE_COUNT", "DETAILS"};
