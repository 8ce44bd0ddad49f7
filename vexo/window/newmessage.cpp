/*
 * Takes a message from the user's wish to a stored row and an open window. startMessage() asks in
 * a dialog, looks for a message that the company may have already, and hands over to
 * createMessage(), which checks the right and holds the creation lock while store() writes the
 * header row and outline. What differs between types stands in the table of kindOf(), from the
 * questions asked to the default columns. Errors are thrown up to createMessage(), which logs them
 * and passes them on; startMessage() shows them.
 */
#include "vexo/window/newmessage.h"
#include "commkit/guard.h"
#include "commkit/locks.h"
#include "vexo/message/msgsubject.h"
#include "vexo/window/msgopen.h"
#include "vexo/window/page.h"
#include "vexo/window/vexo_NewManifest.h"
#include "vexo_comm/action.h"
#include "vexo_comm/outline.h"

namespace {

const Texts texts("vexo_NewManifest.lng");

// `company` is a row of CMPY_C and `settings` one of CMPY_VEXO. The city takes the fourth address
// line.
Fields address(const Row &company, const Row &settings)
{
    return {{"CR_NAME", company.value("NAME")}, {"CR_BRNO", company.value("BRNO")}, {"CR_ADDR1", company.value("ADDR1")},
        {"CR_ADDR2", company.value("ADDR2")}, {"CR_ADDR3", company.value("ADDR3")}, {"CR_ADDR4", company.value("CITY")},
        {"CR_ID", settings.value("CARRIER_ID")}, {"CR_IDTYPE", settings.value("ID_TYPE")},
        {"CR_CONTACT1", settings.value("CONTACT1")}, {"CR_CONTACT2", settings.value("CONTACT2")}};
}

Fields manifestFields(const Row &company, const Row &settings)
{
    return address(company, settings) + Fields {{"CR_TEL", company.value("TEL")}, {"CR_FAX", company.value("FAX")}};
}

Fields deltaFields(const Row &company, const Row &)
{
    Fields fields {{"CR_BR", company.value("BRNO")}};
    // With this setting on, UMR starts as fourteen X; a UMR among the user's choices replaces it
    // in store().
    if (aVexo_common->GetDummyRef())
        fields << qMakePair(QString("UMR"), QVariant(QString(14, 'X')));
    return fields;
}

Fields carrierFields(const Row &company, const Row &settings)
{
    Fields fields = address(company, settings) + Fields {{"SRVC_BRCODE", "Morvane"}, {"SB_CODE", "MVN"}};
    for (const char *mode : {"OCEAN_MODE", "RAIL_MODE", "AIR_MODE", "RIVER_MODE"})
        fields << qMakePair(QString(mode), settings.value(mode));
    return fields;
}

Fields receiptFields(const Row &company, const Row &settings)
{
    return address(company, settings) + acknowledgedNow();
}

// A reference is made of both numbers, so they have to be what they claim.
void checkRegistration(const Row &company)
{
    if (const QString number = company.text("BRNO"); !isRegistrationNo(number))
        throw texts.error("MSG_INVAILD_BR", number);
    if (const QString number = company.text("BRANCHNO"); !isBranchNo(number))
        throw texts.error("MSG_INVALID_BRANCH", number);
}

// The settings may come into being with the company's first message.
Row settingsOf(const QString &SID)
{
    const Where company {{"SID", SID}};
    // Runs before store() begins its transaction, so the new settings row stays even when storing
    // the message fails.
    if (countRows("CMPY_VEXO", company) == 0)
        insertData("CMPY_VEXO", {{"SID", SID}});
    return selectRow("CMPY_VEXO", company);
}

// A company has one carrier information at the most. Where it exists, it is opened instead.
bool existsAlready(const MessageType &type, const QString &SID)
{
    if (!type.isOnePerCompany())
        return false;
    // Must match the key that store() builds, so a type with one message per company has SID as
    // its only key column.
    const MessageKey message {type.code, {SID}};
    const Row header = message.header();
    if (header.toBool("DELETED"))
        MessageDlgC(texts("MSG_CI_IN_TRASH1", SID) + "\n" + texts("MSG_CI_IN_TRASH2"), mtInformation);
    else if (header.exists()
        && MessageDlgC(texts("MSG_ASK_OPEN1", SID) + "\n" + texts("MSG_ASK_OPEN2"), mtConfirmation, mbYesNo) == mrYes)
        openMessage(message);
    // True also when the message is in the trash or the user declined to open it, because a second
    // one must not be created in either case.
    return header.exists();
}

MessageKey store(const NewMessageType &kind, const Row &company, const Fields &choices)
{
    const MessageType &type = messageType(kind.code);
    const QDateTime now = CurrentDT();
    const QString user = aVexo_common->GetUsrID();
    // Columns common to the types, whether or not a particular table has them; the filter below
    // drops those it lacks.
    Fields fields {{"SID", company.value("SID")}, {"MSG_ID", kind.code}, {"VERSION", kind.version}, {"SEQUENCE", kind.sequence},
        {"MSG_FUNC", kind.function}, {"APP_TYPE", kind.application}, {"ACTEST", "A"},
        {"COMM_AGREE", Host::instance().data->parameter("SYSTEM", "COMM_ID")}, {"STATUS", SetGenStatus(gsPrepared, 0)},
        {"CREATEDDT", now}, {"MODIFIEDDT", now}, {"CREATEDUID", user}, {"MODIFIEDUID", user}};
    fields += kind.defaults(company, settingsOf(company.text("SID")));
    const Table &table = Catalogue::instance().table(type.table);
    // Only defaults pass this filter. The choices are added after it, so each of them must be a
    // column of the table.
    fields.removeIf([&](const auto &field) { return !table.has(field.first); });
    // Removing the default first keeps a column from appearing twice in the insert: a chosen
    // ACTEST, for example, takes the place of "A".
    for (const auto &choice : choices) // each in place of its default
        fields.removeIf([&](const auto &field) { return field.first == choice.first; });
    fields += choices;
    // A number that was taken stays taken when storing fails: the next attempt must not meet it again.
    if (QLatin1String(type.key) == QLatin1String("UMR"))
        fields << qMakePair(QString("UMR"), QVariant(takeReference(company)));

    Transaction transaction; // without its outline a message could never be edited
    // Collects all values by column, with the ID from the insert, since a key may consist of any
    // of them.
    QHash<QString, QVariant> stored {{"ID", insertData(type.table, fields)}};
    for (const auto &[column, value] : fields)
        stored.insert(column, value);
    MessageKey message {kind.code, {}};
    // The values follow the order of the columns in type.key, and whoever builds a key by hand
    // must keep to it. A key of "SID" gives one value, the company's SID.
    for (const QString &column : QString(type.key).split(','))
        message.values << stored.value(column);
    // An outline of "" ends at its first character and is skipped; a null pointer would crash
    // here. The outline's rows hang on the first key value alone.
    if (*kind.outline)
        createOutline(kind.outline, type.key, message.values.first(), kind.without);
    transaction.commit();
    return message;
}

const NewMessageType *kindOf(const QString &messageType)
{
    // Each line follows the member order of NewMessageType. EMCM01, for example, is stored with
    // VERSION 1, SEQUENCE 0, MSG_FUNC "9" and APP_TYPE "785". The list is static because callers
    // keep pointers into it.
    static const QList<NewMessageType> types {
        {"EMCM01", Ask::Statement | Ask::Mode | Ask::Direction | Ask::OptionalFields, 1, 0, "9", "785", manifestFields, "M_TREE",
            {ReferenceDetails}},
        {"EMMT01", Ask::Mode | Ask::OptionalFields, 2, 1, "4", "785", deltaFields, "DELTA_TREE",
            {ReferenceDetails, StoresHeld, StoresLoad, TerminalOperator, Declaration}},
        {"EMDL01", {}, 2, 1, "4", "785", deltaFields, "", {}},
        {"EMCI01", {}, 0, 0, "9", "10", carrierFields, "", {}},
        {"EMQR01", {}, 0, 0, "9", "22", [](const Row &, const Row &) { return Fields(); }, "", {}, true},
        {"EMDR01", {}, 0, 0, "9", "HAH", receiptFields, "", {}, true},
    };
    for (const NewMessageType &one : types)
        if (messageType == QLatin1String(one.code))
            return &one;
    return nullptr;
}

}

QString takeReference(const Row &company)
{
    // Comes before TakeUMR(), so that a company with a faulty registration uses up no number.
    checkRegistration(company);
    const QString umr = aVexo_common->TakeUMR(company.text("SID"));
    if (aVexo_common->IsUMRUsed(umr))
        throw texts.error("MSG_INVALID_NEW_UMR", umr);
    return umr;
}

const NewMessageType *newMessageType(const QString &messageType)
{
    // Replies are held back here only; createMessage() asks kindOf() and so can create them too.
    const NewMessageType *kind = kindOf(messageType);
    return kind && !kind->isReply ? kind : nullptr;
}

bool comesInFiles(const QString &messageType)
{
    return messageType == "EMCM01" && aVexo_common->GetDirectSubmit() && aVexo_common->GetNoFullManifest();
}

MessageKey createMessage(const QString &messageType, const QString &SID, const Fields &choices)
{
    // Serves failures, when there may be no message to name yet. Success is logged with the name
    // of the stored message instead.
    const LogEntry entry {texts, "SYS_NEW", {aVexo_common->GetMsgName(messageType, true)}};
    try {
        const NewMessageType *kind = kindOf(messageType);
        const Row company = selectRow("CMPY_C", {{"SID", SID}});
        // An unknown type, an unknown company and a missing right all end in the same error.
        if (!kind || !company.exists() || !Host::instance().data->accessAllowed("VEXO", SID, Right::OpenOrCreate))
            throw texts.error("MSG_NOT_AUTHORIZED", SID);
        // Held across the count and the insert, so that two workstations can't both find no row
        // and each add one.
        const Lock lock = Lock::take(::messageType(messageType).creationLock);
        if (!lock)
            throw texts.error("SYS_BUSY");
        // Another workstation may have created the company's one carrier information since the user was asked.
        if (::messageType(messageType).isOnePerCompany() && countRows(::messageType(messageType).table, {{"SID", SID}}))
            throw texts.error("MSG_ASK_OPEN1", SID);
        const MessageKey message = store(*kind, company, choices);
        const Row header = message.header();
        logAction({texts, "SYS_NEW", {messageName(messageType, header, true)}}, true);
        return message;
    } catch (const Error &error) {
        logAction(entry, false, error.log());
        // Logged but not shown here: telling the user is left to the caller.
        throw;
    }
}

std::optional<MessageKey> startMessage(const QString &messageType, QWidget *parent)
{
    const NewMessageType *kind = newMessageType(messageType);
    // Called without a wanted message, so any open window of this type ends the attempt, with a
    // warning.
    if (!kind || IsMsgAlreadyOpen(messageType))
        return {};
    // The dialog is gone before the message's window opens: else the main window would come before that one.
    auto dialog = std::make_unique<TfrmNewManifest>(*kind, parent);
    if (dialog->exec() != QDialog::Accepted)
        return {};
    // Copied out now, because the dialog is destroyed before the answers are used.
    const QString company = dialog->SID();
    const Fields choices = dialog->choices();
    const bool showsOptionalFields = dialog->showsOptionalFields();
    dialog.reset();
    try {
        // The existing message is the answer even if it wasn't opened, so that the list can show
        // it.
        if (existsAlready(::messageType(messageType), company))
            return MessageKey {messageType, {company}};
        // Set before the message is created, so the setting stays as chosen even if that fails.
        if (kind->asks.testFlag(Ask::OptionalFields))
            aVexo_common->SetOptionalFld(messageType, showsOptionalFields);
        const MessageKey message = createMessage(messageType, company, choices);
        guarded([&] { // the message is there, whatever becomes of its window
            // The window is null when the lock can't be had; the new message's key is returned all
            // the same.
            if (const MessageWindow *window = openNewMessage(message); window && window->page())
                window->page()->focusFirst();
        });
        return message;
    } catch (const Error &error) {
        MessageDlgC(error.text(), mtError);
        return {};
    }
}
