/*
 * Reads the module's settings, writes its log rows, turns status words and codes into texts and
 * icons, makes manifest references and keeps the versions that were sent. Constructing the object
 * fills the global folder paths. A status word has the general status in its low byte and the
 * government's bits above it, and most status methods look at the low byte first.
 * recordTransmission() copies a message to the history and then opens the live rows for the next
 * version; renewAmendments() later compares a manifest's live rows with that copy.
 */
#include "vexo_comm/vexo_common.h"
#include "platform/data/archive.h"
#include "platform/data/messagerows.h"
#include "vexo_comm/outline.h"

#include <QDir>
#include <QLibrary>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QSettings>

#include <filesystem>

TVexo_common *aVexo_common = nullptr;
QString ImportPath, ExportPath, ErrPath;

namespace {

const Texts texts("vexo_common.lng");

QString text(const char *key, bool sysLang)
{
    return sysLang ? texts.log(key) : texts(key);
}

struct CodeText
{
    const char *code, *key;
};

template <size_t N>
QString codeText(const CodeText (&table)[N], const QString &code, bool sysLang)
{
    // An unknown code falls through to an empty string, which GetEMMADetailsFromDataSet() relies
    // on to leave out a transport mode it can't name.
    for (const CodeText &one : table)
        if (code == QLatin1String(one.code))
            return text(one.key, sysLang);
    return {};
}

constexpr CodeText transportModes[] {{"1", "OCEAN"}, {"2", "RAIL"}, {"4", "AIR"}, {"8", "RIVER"}};
constexpr CodeText directions[] {{"I", "INBOUND"}, {"O", "OUTBOUND"}};
constexpr CodeText statements[] {{"1", "STATEMENT1_TEXT"}, {"2", "STATEMENT2_TEXT"}};

bool isTrue(const QString &section, const QString &ident)
{
    return Host::instance().data->parameter(section, ident) == "TRUE";
}

// The largest number that fits into the four base-36 digits NewUMRNo() gives it: 1679615.
constexpr int lastUmrNumber = 36 * 36 * 36 * 36 - 1;

}

TVexo_common::TVexo_common()
{
    ReadImportParam();
}

// ---------------------------------------------------------------- options

bool TVexo_common::GetOptionalFld(const QString &msgType) const
{
    // The setting says "hidden", so it is turned round here and in SetOptionalFld(). Without a
    // setting the fields are shown. Types other than EMCM01 share one setting.
    return !QSettings().value(msgType == "EMCM01" ? "Vexo/HIDE_CM" : "Vexo/HIDE_MA", false).toBool();
}

void TVexo_common::SetOptionalFld(const QString &msgType, bool show)
{
    QSettings().setValue(msgType == "EMCM01" ? "Vexo/HIDE_CM" : "Vexo/HIDE_MA", !show);
}

bool TVexo_common::GetDirectSubmit() const
{
    return isTrue("DIRECT_SUBMIT", "VEXO");
}

bool TVexo_common::GetNoFullManifest() const
{
    // Here VEXO is the section and the option its ident; in GetDirectSubmit() and GetDummyRef() it
    // is the other way round.
    return isTrue("VEXO", "NO_FULL_MANIFEST");
}

bool TVexo_common::GetDummyRef() const
{
    return isTrue("DUMMY_REF", "VEXO");
}

bool TVexo_common::AutoImport() const
{
    return isSwitchedOn(selectRow("SYSTEM_PARAM", {{"SECTION_ID", "AUTOMATION"}, {"IDENT", "AUTOIMPORT"}}).text("PARAMS"));
}

QString serviceFolder(QString stored)
{
    // The slashes are turned first, as the test for a closing "/" below knows no other kind. A
    // stored "in\new" becomes ServerBasePath + "in/new/". An empty value stays empty and doesn't
    // turn into the base folder itself.
    stored.replace('\\', '/');
    if (!stored.isEmpty() && QDir::isRelativePath(stored)) // to the data folder, which each workstation has its own way to
        stored.prepend(ServerBasePath);
    return stored.isEmpty() || stored.endsWith('/') ? stored : stored + "/";
}

bool isSameFolder(const QString &stored, const QString &other)
{
    const QString one = serviceFolder(stored), two = serviceFolder(other);
    std::error_code missing; // one of them may be made yet
    // Comparing the cleaned paths settles it for folders that don't exist yet. equivalent() asks
    // the file system and so also finds one folder behind two different paths; given an error
    // code, it answers false for a missing folder instead of throwing.
    return QDir::cleanPath(one) == QDir::cleanPath(two)
        || std::filesystem::equivalent(one.toStdString(), two.toStdString(), missing);
}

void TVexo_common::ReadImportParam()
{
    const Row service = selectRow("SERVICES", {{"SRVC_ID", "VEXO"}});
    ImportPath = serviceFolder(service.text("IMPORT_DIR"));
    ExportPath = serviceFolder(service.text("EXPORT_DIR"));
    ErrPath = serviceFolder(service.text("ERROR_DIR"));
}

// ---------------------------------------------------------------- message log

int TVexo_common::InsertMsgLog(
    const QString &SID, const QString &RID, const QString &MsgID, const QString &UXR, const QString &RefNo, const Fields &fields)
{
    return insertData("MSG_LOG",
        Fields {{"SID", SID}, {"RID", RID}, {"SRVC_ID", "VEXO"}, {"MSG_ID", MsgID}, {"UXR", UXR}, {"REF_NO", RefNo}} + fields)
        .toInt();
}

void TVexo_common::InsertMsgFldr(int UR, const QString &folder, const Fields &fields)
{
    insertData("MSG_FLDR", Fields {{"UR", UR}, {"FLDR_CODE", folder}} + fields);
}

void TVexo_common::UpdateMsgVexo(const QString &SID, const QString &UMR, const Fields &fields)
{
    updateData("MSG_VEXO", fields, {{"SID", SID}, {"UMR", UMR}});
}

QString TVexo_common::SetSysLogDesc(
    const QString &action, const QString &msgName, const QString &keyDesc, const QString &keyValue, const QString &extra) const
{
    // One arg() call with all four values fills the places in a single pass, so a "%1" inside a
    // value stays as it is.
    const QString plain = QStringLiteral("%1 %2 (%3 : %4)").arg(action, msgName, keyDesc, keyValue);
    return extra.isEmpty() ? plain : texts.log("SYS_LOG_DESC", plain, extra);
}

// ---------------------------------------------------------------- government status

static const char *govtStatusKey(int value)
{
    // The order decides: a reply hides all other bits, and a release that still has the detained
    // bit is a partial one. So 0x400 gives RELEASED, 0x600 P_RELEASED and 0x300 DETAINED.
    if (value & esReplied)
        return "REPLIED";
    if (value & esReleased)
        return value & esDetained ? "P_RELEASED" : "RELEASED";
    return value & esDetained ? "DETAINED" : value & esQueried ? "QU_OUTSTANDING" : "";
}

QString TVexo_common::GetGovtStatusDesc(int value) const
{
    const char *key = govtStatusKey(value);
    return *key ? texts(key) : QString();
}

QString TVexo_common::GetTrackingStatusKey(int value) const
{
    const QString general = GetGenStatusKey(value);
    return general.isEmpty() ? govtStatusKey(value) : general;
}

QString TVexo_common::GetTrackingStatusDesc(int value) const
{
    const QString general = GetGenStatusDesc(value);
    return general.isEmpty() ? GetGovtStatusDesc(value) : general;
}

// Indexed by StatusIcon, so the names must stand in the order of that enum; a new icon goes to the
// same place in both.
const char *const statusIcons[siCount] {"in-use", "locked", "in-use-many", "imported", "prepared", "validated", "queried",
    "released", "detained", "signed", "sent", "processing", "undelivered", "error", "acknowledged", "message", "replied",
    "duplicate"};

int TVexo_common::GetStatusIcoIndex(int value) const
{
    static constexpr struct
    {
        TGenStatus status;
        StatusIcon icon;
    } general[] {{gsACK, siAcknowledged}, {gsAE, siError}, {gsSE, siError}, {gsUndelivered, siUndelivered},
        {gsMVProcessing, siProcessing}, {gsSent, siSent}, {gsSigned, siSigned}, {gsCompleted, siValidated},
        {gsPrepared, siPrepared}};
    // The first match wins, so the order of the table ranks the general states. The government's
    // bits are looked at only when none of them applies.
    for (const auto &one : general)
        if (IsGeneralStatus(one.status, value))
            return one.icon;
    // Detained comes before released, so a partial release (0x600) has the detained picture
    // although its text is P_RELEASED.
    if (IsVEXOStatus(esDetained, value))
        return siDetained;
    if (IsVEXOStatus(esReleased, value))
        return siReleased;
    return IsVEXOStatus(esQueried, value) ? siQueried : siPrepared;
}

void TVexo_common::ChangeStatus(const char *table, int on, int off, const Where &where)
{
    // The off bits are cleared before the on bits are set, so a bit named in both ends up set.
    // With on 0x400 and off 0x100, 0x304 becomes 0x604. The condition is added after arg() has
    // run, so its text isn't searched for places to fill.
    Connection::instance().run(
        QStringLiteral("UPDATE %1 SET STATUS = (STATUS & ~%2) | %3").arg(table).arg(off).arg(on) + where.clause(),
        where.values());
}

int TVexo_common::SetMsgFunction(const QString &msgType, const QString &UMR, const QString &statement) const
{
    return msgType == "EMCM01" ? functionOf(selectRow("M_CM", {{"UMR", UMR}}), statement) : 9;
}

int TVexo_common::functionOf(const Row &manifest, const QString &statement) const
{
    // Once statement 2 has been sent, everything later is a change, whatever statement is asked
    // for. Before that, version 3 gives 4 with statement 1 and 9 with statement 2; version 1 gives
    // 9 with either.
    if (manifest.toBool("STATEIISENT"))
        return 4;
    const QString wanted = statement.isEmpty() ? manifest.text("STATEMENT") : statement;
    return manifest.toInt("VERSION") <= 1 || wanted == "2" ? 9 : 4;
}

// ---------------------------------------------------------------- manifest references

QString TVexo_common::NewUMRNo(const QString &BRNo, const QString &branchNo, int seq) const
{
    bool ok = false;
    const qint64 number = BRNo.left(8).toLongLong(&ok);
    // The length is tested as well because a shorter number would convert without an error.
    // Characters after the eighth are ignored.
    if (!ok || BRNo.size() < 8)
        throw texts.error("MSG_NO_BRN", BRNo);
    if (!isBranchNo(branchNo)) // the reference would be too short
        throw texts.error("MSG_NO_BRANCH", branchNo);
    const QString year = QString::number(QDate::currentDate().year());
    // The registration number needs six base-36 digits, as five end at 60466175, below 99999999.
    // The check character is worked out over all that stands before it, so it has to come last.
    const QString reference = year.right(1) + "M" + base36(number, 6) + branchNo + base36(seq, 4);
    return reference + Modulus36(reference);
}

QString TVexo_common::TakeUMR(const QString &SID)
{
    const Row company = selectRow("CMPY_C", {{"SID", SID}});
    if (!company.exists())
        throw texts.error("MSG_NO_COMPANY", SID);
    const auto reference = [&](int number) { return NewUMRNo(company.text("BRNO"), company.text("BRANCHNO"), number); };
    reference(1); // refuses a company that can't have one before it takes a number
    const Where settings {{"SID", SID}};
    // The counter UMR_SEQ is a column of this row, so the row is made before nextNumber() is asked
    // for a number.
    if (countRows("CMPY_VEXO", settings) == 0)
        insertData("CMPY_VEXO", {{"SID", company.text("SID")}});
    // By itself: a workstation that vanishes in the middle of a transaction would keep all others from theirs.
    return reference(nextNumber("CMPY_VEXO", settings, "UMR_SEQ", lastUmrNumber));
}

bool TVexo_common::IsUMRUsed(const QString &UMR) const
{
    // The live table is asked first; the archive matters only when the reference isn't there.
    if (countRows("M_CM", {{"UMR", UMR}}))
        return true;
    if (!Archive::exists())
        return false;
    const Archive archive;
    return !Connection::instance().read("SELECT UMR FROM ARCHIVE.M_CM WHERE UMR = ?", {UMR}).isEmpty();
}

// A check that isn't there, or fails itself, has nothing against the number.
static bool passesOwnCheck(const QString &digits)
{
    QLibrary library(ProgramPath + "Regcheck");
    const auto unload = qScopeGuard([&] { library.unload(); }); // so that it can be replaced
    // resolve() loads the library itself and gives null when the library or the function is
    // missing; the test for null below then lets the number pass.
    const auto check = reinterpret_cast<unsigned char (*)(const char *)>(library.resolve("ChkBRN"));
    try {
        return !check || check(digits.toLatin1().constData());
    } catch (...) {
        return true;
    }
}

bool IsValidHKBRN(const QString &BRNo)
{
    const QString digits = BRNo.left(8);
    // Refused before the library is asked, so no site's rule can allow it.
    if (digits == "00000000")
        return false;
    if (passesOwnCheck(digits))
        return true;
    // Numbers reserved for special registrations stand outside the rule.
    static const QRegularExpression reserved("\\A(999998\\d\\d|999999\\d\\d|9999\\d[67]\\d\\d)\\z"), number("\\A\\d+\\z");
    // Reached only when the library refused. The rule is held against plain numbers alone, so text
    // with any other character in it passes, as do the reserved ranges: 99999812 by the first
    // pattern, 99991623 by the last.
    return !number.match(digits).hasMatch() || reserved.match(digits).hasMatch();
}

// ---------------------------------------------------------------- code texts

QString TVexo_common::GetMsgName(const QString &msgType, bool sysLang) const
{
    return sysLang ? texts.log(msgType) : texts(msgType);
}

QString TVexo_common::GetRefKeyDesc(const QString &msgType, bool sysLang) const
{
    // A type without a key caption is passed over, so its description comes out empty.
    for (const MessageType &type : archivedTypes())
        if (msgType == QLatin1String(type.code) && *type.keyCaption)
            return text(type.keyCaption, sysLang);
    return {};
}

QString TVexo_common::GetTxprtText(const QString &code, bool sysLang) const
{
    return codeText(transportModes, code, sysLang);
}

QString TVexo_common::GetIOBoundText(const QString &code, bool sysLang) const
{
    return codeText(directions, code, sysLang);
}

QString TVexo_common::GetStatementText(const QString &code) const
{
    return codeText(statements, code, false);
}

QString TVexo_common::GetCmpyName(const QString &SID) const
{
    return selectRow("CMPY", {{"SID", SID}}).text("NAME");
}

QString TVexo_common::GetEMMADetailsFromDataSet(const Row &header, bool sysLang) const
{
    const QString &language = sysLang ? gsSysLang : gsUserLang;
    const auto filled = [&](const char *key, const QVariant &argument) { return texts.in(language, key, {argument}); };
    // What is between two commas goes when its value is empty, whichever commas the language has.
    constexpr QChar hole(1);
    // The control character marks an empty value inside the finished text, so that its piece can
    // be found again after the translation has put everything in its place.
    const auto value = [&](const QString &text) { return text.isEmpty() ? QString(hole) : text; };

    const QString mode = header.text("TXPRT_MODE"), bound = header.text("IO_BOUND");
    const char *reference = byVehicle(mode, "VOYAGE_NO", "TRAIN_NO", "FLIGHT_NO", "MAN_REF");
    const QString voyage = value(GetTxprtText(mode, sysLang)) + text("SEPARATOR", sysLang) + text(reference, sysLang)
        + value(header.text("MFT_REF_NO"));

    const char *dateLabel = bound == "I" ? "ARRIVAL_DT" : bound == "O" ? "DEPARTURE_DT" : "SHIP_DT";
    // A missing date formats as an empty string and becomes a hole. An unknown direction isn't
    // wrapped in value(), so it only adds nothing and the date stays.
    QString ship =
        GetIOBoundText(bound, sysLang) + text(dateLabel, sysLang) + value(header.toDateTime("SHIP_DATE").toString("yyyy/MM/dd"));
    // The vessel's ID replaces name and call sign, which are used only when it is empty.
    if (!header.text("VESSEL_ID").isEmpty())
        ship += filled("VESSEL_ID", header.text("VESSEL_ID"));
    else
        for (const char *column : {"VESSEL_NAME", "CALL_SIGN"})
            if (const QString name = header.text(column); !name.isEmpty())
                ship += filled(column, name);

    const int version = header.toInt("VERSION");
    const QString umr = value(header.text("UMR")) + (version > 0 ? filled("VERSION", version) : QString());
    // The lookahead splits in front of a comma, so each comma stays with the piece it opens. "A 1,
    // B ?, C 3", with ? for the hole, gives "A 1", ", B ?" and ", C 3"; without the second it
    // reads "A 1, C 3". A comma inside a value is split too, but join() puts it back unchanged.
    static const QRegularExpression beforeComma(QStringLiteral("(?=[,，、،])"));
    QStringList pieces = texts.in(language, "KEY_DETAILS", {header.text("SID"), umr, value(header.text("CR_BR")), voyage, ship})
                             .split(beforeComma);
    pieces.removeIf([&](const QString &piece) { return piece.contains(hole); });
    return GetMsgName(header.text("MSG_ID"), sysLang) + pieces.join(QString());
}

bool isShip(const QString &transportMode)
{
    return transportMode == "1" || transportMode == "8";
}

const char *byVehicle(
    const QString &transportMode, const char *voyage, const char *train, const char *flight, const char *unknown)
{
    return isShip(transportMode) ? voyage : transportMode == "2" ? train : transportMode == "4" ? flight : unknown;
}

// Read in both directions: dateQualifier() goes from direction and kind to the code,
// byDateQualifier() back again. "O" and actual give 186, and 186 picks actualDeparture. Each code
// may therefore stand here only once.
static constexpr struct
{
    const char *bound;
    bool actual;
    const char *code;
} dateQualifiers[] {{"I", false, "132"}, {"O", false, "133"}, {"I", true, "178"}, {"O", true, "186"}};

const char *dateQualifier(const QString &bound, bool actual)
{
    for (const auto &one : dateQualifiers)
        if (bound == QLatin1String(one.bound) && actual == one.actual)
            return one.code;
    return "";
}

const char *byDateQualifier(const QString &qualifier, const char *estimatedArrival, const char *estimatedDeparture,
    const char *actualArrival, const char *actualDeparture, const char *unknown)
{
    for (const auto &one : dateQualifiers)
        if (qualifier == QLatin1String(one.code)) {
            const bool arrives = *one.bound == 'I';
            if (one.actual)
                return arrives ? actualArrival : actualDeparture;
            return arrives ? estimatedArrival : estimatedDeparture;
        }
    return unknown;
}

QString GetDateTime(const QVariant &moment)
{
    return moment.isNull() ? QString() : moment.toDateTime().toString("yyyy/MM/dd (HH:mm)");
}

Fields acknowledgedNow()
{
    return {{"ACK_DATE", QDate::currentDate()}, {"ACK_TIME", CurrentDT()}};
}

// ---------------------------------------------------------------- transmission history

namespace {

// The next version is an amendment: SetMsgFunction() says the same of it.
void openManifest(const Row &header, int next)
{
    const Where manifest {{"UMR", header.value("UMR")}};
    // STATEIISENT stays set once it is, and is set when the version just sent carried statement 2;
    // functionOf() then answers 4 from here on. Signer and declaration date belong to the version
    // already in the history, so the new one starts without them.
    updateData("M_CM",
        {{"VERSION", next}, {"MSG_FUNC", "4"}, {"STATEIISENT", header.toBool("STATEIISENT") || header.text("STATEMENT") == "2"},
            {"CR_SIGN_NAME", {}}, {"CR_SIGN_ID", {}}, {"DECLARE_DATE", {}}},
        manifest);
    TVexo_common::clearAmendments(manifest);
}

// Customs know its new bills from now on, and those that it deleted are gone.
void openEmptyContainers(const Row &header, int next)
{
    const QVariant id = header.value("ID");
    updateData("DELTA_CM", {{"VERSION", next}}, {{"ID", id}});
    updateData("DELTA_MASTER", {{"AMEND_IND", "A"}}, {{"ID", id}, {"AMEND_IND", "I"}});
    QVariantList deleted;
    // The bills' numbers are read before anything is deleted, as the deletes below go through
    // other tables that know a bill only by its MASTER_ID.
    for (const Row bill : selectRows("DELTA_MASTER", {{"ID", id}, {"AMEND_IND", "D"}}))
        deleted << bill.value("MASTER_ID");
    if (deleted.isEmpty())
        return;
    for (const Table *table : Catalogue::instance().family("DELTA_CM"))
        if (table->has("MASTER_ID"))
            deleteData(table->name, Where {{"ID", id}}.in("MASTER_ID", deleted));
    deleteData("DELTA_TREE", Where {{"ID", id}, {"L0", Master}}.in("L1", deleted));
    // After the last bill has gone, the outline's node above the bills would otherwise still claim
    // to have children.
    if (countRows("DELTA_MASTER", {{"ID", id}}) == 0)
        updateData("DELTA_TREE", {{"HAS_CHILD", false}}, {{"ID", id}, {"L0", Master}});
}

}

void TVexo_common::clearAmendments(const Where &manifest)
{
    for (const char *table : {"M_MASTER", "M_CNSGNT", "M_CARGO"})
        updateData(table, {{"AMEND", false}}, Where(manifest).is("AMEND", true));
}

// The SQL for what customs read of a row besides these numbers. What comes back from a manifest file reads the same: it has
// blanks for line breaks, as customs do, none at the end, and some columns in capitals.
static QString asSent(const Table &table, const QStringList &numbers)
{
    // The unsent columns may differ without customs seeing it, so a change in them must not mark a
    // row.
    static const QStringList unsent {"UMR", "AMEND", "EMPTY_CNTNR", "EQPT_ID"}, capitals {"GODOWN", "CON_QTYUNIT", "CAR_QTYUNIT"};
    QStringList columns;
    // Null and empty come out alike, and adding '' makes text of a number. "ab" with blanks or
    // line breaks after it equals "ab", and "a", line break, "b" equals "a b".
    for (const Column &column : table.columns)
        if (!numbers.contains(column.name) && !unsent.contains(column.name) && !column.name.endsWith("_SEQ")) {
            // As it is spelled: in a column "a" is "A".
            const QString text = "RTRIM(COALESCE(" + column.name + " || '', ''), ' \n')";
            columns << (capitals.contains(column.name) ? "UPPER(" + text + ")" : text);
        }
    // The tab keeps neighbouring columns apart: without it "ab" and "c" would equal "a" and "bc".
    return "REPLACE(" + columns.join(" || '\t' || ") + ", '\n', ' ')";
}

// Marks the bills, consignments and cargo items that aren't what customs were sent last. A cargo item's documents belong to it.
static void markChanged(const Row &manifest)
{
    // With no sent version to compare with, every row would look new, so the marks are left as
    // they are.
    if (!TVexo_common::isSentKept(manifest))
        return;
    // openManifest() raised the live version after the copy was made, so live version 4 is
    // compared with version 3 in the history.
    const Where now {{"UMR", manifest.value("UMR")}}, sent = Where(now).is("VERSION", manifest.toInt("VERSION") - 1);
    for (const char *name : {"M_MASTER", "M_CNSGNT", "M_CARGO"}) {
        // The first key column is dropped because both queries are already limited to one
        // manifest; the rest tells its rows apart.
        const QStringList key = Catalogue::instance().table(name).key.mid(1);
        const QString numbers = key.join(", ");
        QStringList differing;
        QVariantList values;
        for (const Table *table : Catalogue::instance().family("M_CM")) {
            // A table is compared together with those children that have no AMEND of their own, so
            // a change in such a child marks the row it belongs to. A child that has the column
            // gets its own mark in its own round.
            if (table->name != name && (table->parent != name || table->has("AMEND")))
                continue;
            const QString select = "SELECT " + numbers + ", " + asSent(*table, key) + " FROM " + table->name;
            const QString ours = select + now.clause(), theirs = select + "_HISTORY" + sent.clause();
            // Both directions are needed: the first finds rows that are new or altered, the second
            // those that were sent and are gone. A removed child row is found only by the second,
            // and marks its parent.
            differing << "SELECT " + numbers + " FROM (" + ours + " EXCEPT " + theirs + ") CHANGED"
                      << "SELECT " + numbers + " FROM (" + theirs + " EXCEPT " + ours + ") GONE";
            // The values follow the order of the conditions in the two queries above: ours,
            // theirs, theirs, ours. A change to one needs the same change to the other.
            values += now.values() + sent.values() + sent.values() + now.values();
        }
        // Marks are only set here; one that is already there stays even if the row now equals what
        // was sent.
        updateData(name, {{"AMEND", true}}, Where(now).raw("(" + numbers + ") IN (" + differing.join(" UNION ") + ")", values));
    }
}

void TVexo_common::renewAmendments(const Row &manifest, int function)
{
    if (function == 9)
        clearAmendments({{"UMR", manifest.value("UMR")}});
    else
        markChanged(manifest);
}

bool TVexo_common::isSentKept(const Row &manifest)
{
    // recordTransmission() refuses versions below 1, so for a manifest still at version 1 it has
    // kept nothing that this could find.
    return countRows("M_CM_HISTORY", {{"UMR", manifest.value("UMR")}, {"VERSION", manifest.toInt("VERSION") - 1}});
}

void TVexo_common::recordTransmission(const MessageKey &message)
{
    const MessageType &type = messageType(message.type);
    if (!Catalogue::instance().table(type.table).history)
        return;
    // Read once, before anything changes: the steps below need the version and statement that were
    // sent.
    const Row header = message.header();
    const int version = header.toInt("VERSION");
    if (version < 1)
        throw texts.error("MSG_NO_VERSION", message.text());
    Transaction transaction;
    // The copy comes first, because the steps after it change the status, empty the signature and
    // delete bills, all of which the history has to keep as sent. One transaction holds them
    // together, so that a version isn't opened without its copy.
    copyMessages({type.table, message.where()}, {}, {.version = version});
    // Clears the general status and keeps the government's bits. A value of 0x1200, replied and
    // detained, loses the reply and ends as 0x200, for which govtStatusKey() gives DETAINED. With
    // neither a query nor a detention, the word is set to prepared and acknowledged instead.
    int status = header.toInt("STATUS") & ~0xFF;
    if (status & (esQueried | esDetained)) // "Acknowledged" would hide what the customs service still wants, as "Replied" would
        status &= ~esReplied;
    else
        status = SetGenStatus(gsACK, SetGenStatus(gsPrepared, status));
    updateData(type.table, {{"STATUS", status}}, message.where());
    if (message.type == "EMCM01")
        openManifest(header, version + 1);
    else if (message.type == "EMMT01")
        openEmptyContainers(header, version + 1);
    transaction.commit();
}
