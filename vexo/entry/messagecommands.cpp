// What the commands do with the messages that are selected in a list.
#include "commkit/progress.h"
#include "vexo/entry/messagegrid.h"
#include "vexo/entry/vexo_AdvProp.h"
#include "vexo/entry/vexo_openform.h"
#include "vexo/message/msgsubject.h"
#include "vexo/message/msgtrash.h"
#include "vexo/signing/vexo_SignMsg.h"
#include "vexo/transfer/vexo_DupManifest.h"
#include "vexo/transfer/vexo_export.h"
#include "vexo/transfer/vexo_manualImport.h"
#include "vexo/window/msgopen.h"
#include "vexo_comm/action.h"

namespace {

const Texts texts("vexo_openform.lng");

// Where in the message a search has found what it looked for.
TNodePosData itemFound(const Row &row)
{
    // A container goes first: with its number filled, the bill columns aren't looked at.
    if (row.has("CNTNR_NO") && !row.isNull("CNTNR_NO"))
        return {.L0 = Containers, .Action = FieldPlace::Container, .FieldName = row.text("CNTNR_NO")};
    const auto number = [&](const char *column) { return row.has(column) ? row.toInt(column) : 0; };
    const int bill = number("MASTER_ID"), consignment = number("CON_ID"), item = number("CARGO_ID");
    if (bill <= 0)
        return {};
    // The deepest level wins. MASTER_ID 3, CON_ID 2 and CARGO_ID 0 lead to consignment 2 of bill
    // 3, and CARGO_ID 7 would lead to item 7 there. Without either, it is the bill alone.
    if (item > 0)
        return {Master, bill, 0, consignment, 0, item};
    return consignment > 0 ? TNodePosData {Master, bill, 0, consignment} : TNodePosData {Master, bill};
}

}

void TfrmOpenVexoMsg::openSelected()
{
    const QList<int> rows = wdbgrdOpenFrm->selectedRows();
    if (rows.size() > 1) {
        MessageDlgC(texts("MSG_OPEN_MUTI"), mtInformation);
        return;
    }
    if (rows.isEmpty())
        return;
    // Read before refresh(), because a row number holds just for the list as it stands.
    const TNodePosData found = itemFound(wdbgrdOpenFrm->list().message(rows.first()));
    MessageWindow *window = openMessage(wdbgrdOpenFrm->list().key(rows.first()));
    refresh(); // a dialog may open now
    if (!window || found.L0 <= 0)
        return;
    window->showFinding(found);
    window->activateWindow(); // a box that says what is gone had the keyboard
}

void TfrmOpenVexoMsg::markReplied(bool replied)
{
    Refusals refusals;
    const QList<Row> headers = refusals.allowed(Act::Open, selected());
    // Refused messages are missing from headers, so a refusal and a wrong number selected both end
    // here, with nothing changed.
    if (headers.size() != 1) {
        refusals.tell();
        return refresh();
    }
    const MessageType &type = ::messageType(messageType());
    const Row &question = headers.first();
    const QString name = messageName(type.code, question, true);
    // Customs correct a question by another one under its reference. Those before it go along, but for what we have answered by a
    // message.
    const Where earlier = Where {{"RID", question.value("RID")}, {"ACKSENT", {}}}
                              .is(type.reference, question.value(type.reference))
                              .compare("RECEIVEDDT", "<", question.value("RECEIVEDDT"));
    // The message itself is found by its key, the earlier ones by RID and reference. Of three
    // questions with one reference, received at 9, 10 and 11 o'clock, marking the second takes the
    // first along, unless its ACKSENT is filled, and leaves the third. Emptying ACKSENT below
    // takes no row out of this condition, so the steps all meet the same messages.
    const Where which = Where().anyOf({MessageKey::of(type.code, question).where(), earlier});
    action({texts, replied ? "SYS_SET_REPLIED" : "SYS_SET_NOT_REPLIED", {name}}, [&](Transaction &) {
        TVexo_common::ChangeStatus(type.table, replied ? esReplied : SetGenStatus(gsPrepared, 0), replied ? 0 : esReplied, which);
        updateData(type.table, {{"ACKSENT", {}}}, which); // whatever becomes of what was sent
        TVexo_common::renewGovtStatus(type, which);
    });
    refresh();
}

void TfrmOpenVexoMsg::SelectAllRecord()
{
    wdbgrdOpenFrm->selectAll();
}

bool TfrmOpenVexoMsg::confirmDelete(const QList<MessageKey> &messages) const
{
    // Needs at least one message, as the question for a single one takes its name from the first
    // selected row; deleteSelected() sees to that.
    const int count = int(messages.size());
    QString question = count == 1 ? texts("MSG_CONFIRM_DEL1", messageName(messageType(), selectedRows().first()))
                                  : texts("MSG_CONFIRM_DEL", count);
    // Messages with partners get another question in place of the plain one, even when just one is
    // selected.
    if (!partnersOf(messages).isEmpty())
        question = messageType() == "EMRV01" ? texts("MSG_DEL_RV1", count) + "\n" + texts("MSG_DEL_RV2")
                                             : texts("MSG_DEL_DN1", count) + "\n" + texts("MSG_DEL_DN2");
    return MessageDlgC(question, mtConfirmation, mbYesNo) == mrYes;
}

void TfrmOpenVexoMsg::deleteSelected()
{
    const QList<MessageKey> messages = selected();
    // The Delete key gets here without the menu and its disabled items, so m_commands is tested
    // again. The question comes last, when there is something that may be deleted.
    if (messages.isEmpty() || !m_commands.testFlag(Command::Delete) || !confirmDelete(messages))
        return;
    Refusals refusals;
    DelMsgFromMsgFolder(messages, refusals);
    refresh();
    // Told after refresh(), when the list no longer shows the state from before the deletion.
    refusals.tell();
}

void TfrmOpenVexoMsg::exportSelected()
{
    Refusals refusals;
    QStringList umrs;
    for (const Row &header : refusals.allowed(Act::Export, selected()))
        umrs << header.text("UMR");
    refusals.tell();
    if (!umrs.isEmpty())
        exportManifests(umrs, window());
}

void TfrmOpenVexoMsg::duplicateSelected()
{
    Refusals refusals;
    const QList<Row> manifests = refusals.allowed(Act::Duplicate, selected());
    // duplicateManifests() takes one company at a time, hence the groups by SID. The map runs
    // through them in the order of SID, not of the selection.
    QMap<QString, QStringList> ofCompanies;
    for (const Row &manifest : manifests)
        ofCompanies[manifest.text("SID")] << manifest.text("UMR");
    QSet<QString> copied;
    QString last;
    {
        constexpr int atOnce = 20;
        Progress progress(texts("CAP_DUPLICATING"), manifests.size());
        bool goesOn = true; // else the others would fare no better
        // 45 references of one company go in calls of 20, 20 and 5. When progress.step() says no
        // or a call returns no copies, goesOn ends this loop and keeps the loops for the remaining
        // companies from starting.
        for (const auto &[company, references] : ofCompanies.asKeyValueRange())
            for (qsizetype at = 0; goesOn && at < references.size(); at += atOnce) {
                const QStringList some = references.mid(at, atOnce);
                const QStringList copies = progress.step(int(some.size())) ? duplicateManifests(company, some) : QStringList();
                goesOn = !copies.isEmpty();
                if (goesOn) {
                    copied += QSet(some.begin(), some.end());
                    last = copies.last();
                }
            }
        progress.tellStop();
    }
    refresh();
    QList<MessageKey> next; // what is left to copy, else the last copy
    // Manifests without a copy are selected, so the command can be repeated for them after a stop.
    // When all are copied, the last copy is shown instead.
    for (const Row &manifest : manifests)
        if (!copied.contains(manifest.text("UMR")))
            next << MessageKey::of(messageType(), manifest);
    if (next.isEmpty() && !last.isEmpty())
        next << MessageKey {messageType(), {last}};
    if (!next.isEmpty())
        showNew(next);
    refusals.tell();
}

void TfrmOpenVexoMsg::repairSelected()
{
    const QList<MessageKey> messages = selected();
    if (messages.size() != 1)
        return;
    requireRight(MessageState::now(messages.first()).party, Right::OpenOrCreate);
    CreateAdvProp(messages.first(), window());
    refresh();
}

void TfrmOpenVexoMsg::loadSelected()
{
    const QList<MessageKey> messages = selected();
    if (messages.size() != 1)
        return;
    Refusals refusals;
    if (!refusals.allowed(Act::Load, messages).isEmpty())
        loadFromFile(messages.first().text(), window());
    refusals.tell();
    refresh();
}

void TfrmOpenVexoMsg::signSelected()
{
    const QList<MessageKey> messages = selected();
    if (messages.isEmpty())
        return;
    Refusals refusals;
    const QList<Row> headers = refusals.allowed(Act::Sign, messages);
    // One refusal holds up the whole run. With five selected and two refused, nothing is signed,
    // and the other three become the selection.
    if (!refusals.isEmpty()) { // the others can be signed at the next try
        refresh();
        QList<MessageKey> others;
        for (const Row &header : headers)
            others << MessageKey::of(messageType(), header);
        if (!others.isEmpty())
            wdbgrdOpenFrm->select(others);
        return refusals.tell();
    }
    // Signed but not yet sent: one such message is enough for the question below, and those
    // already sent don't count.
    const bool signedBefore = std::any_of(headers.begin(), headers.end(), [](const Row &header) {
        return IsGeneralStatus(gsSigned, header.toInt("STATUS")) && !IsGeneralStatus(gsSent, header.toInt("STATUS"));
    });
    // The old signatures go when the new ones are there: a message that waits in the outbox stays there until then.
    if (signedBefore && MessageDlgC(texts("MSG_DEL_SIGN"), mtConfirmation, mbYesNo) != mrYes)
        return;
    // Whatever has another outcome than Signed stays selected for a new try; if all are signed,
    // the selection isn't touched.
    QList<MessageKey> next; // what is left to sign
    for (const SignResult &result : signMessages(messages, window()))
        if (result.outcome != SignResult::Signed)
            next << result.message;
    if (!next.isEmpty())
        wdbgrdOpenFrm->select(next);
}
