/*
 * Describes the message lists as data and turns a row's fields into what their cells show.
 * listTypes() holds one entry for each message type; a column in it names a field and a function,
 * which gets the row and the field's number and returns a Cell. These functions share the text
 * helpers at the end, and keep nothing between calls. Captions are found by keys that are put
 * together from two letters of the type and the field.
 */
#include "vexo/message/msgcolumns.h"
#include "platform/ui/typedtext.h"
#include "vexo/message/msgstate.h"

#include <QDate>

namespace {

const Texts texts("vexo_openform.lng");
const Texts legend("frmVexo_CMStatusInfo.cap"); // what the status means

// Gives the text whose code equals this one; an unknown code gives an empty text, not an error.
QString coded(const QString &code, std::initializer_list<std::pair<const char *, const char *>> keys)
{
    for (const auto &[one, key] : keys)
        if (code == QLatin1String(one))
            return texts(key);
    return {};
}

// ---------------------------------------------------------------- cells

Cell text(const Row &row, int field)
{
    return {singleLine(row.text(field))};
}
Cell date(const Row &row, int field)
{
    return {dateText(row.value(field))};
}
Cell moment(const Row &row, int field)
{
    return {GetDateTime(row.value(field))};
}
Cell dateAndClock(const Row &row, int field)
{
    return {dateText(row.value(field)) + " " + clockText(row.value(field))};
}

Cell acknowledged(const Row &row, int field)
{
    // The field holds just the day; the time stands in a column of its own.
    return {dateText(row.value(field)) + " " + clockText(row.value("ACK_TIME"))};
}

// Goes by RELEASE_DATE and RELEASE_TIME, whichever field the column names.
Cell released(const Row &row, int)
{
    return {releaseText(row)};
}

Cell statement(const Row &row, int field)
{
    const QString code = row.text(field);
    // Any other code leaves the cell empty.
    return {code == "1" ? "I" : code == "2" ? "II" : ""};
}

Cell function(const Row &row, int field)
{
    return {functionText(row.text(field))};
}
Cell yesNo(const Row &row, int field)
{
    return {texts(row.value(field).toBool() ? "CAP_YES" : "CAP_NO")};
}
Cell modes(const Row &row, int)
{
    return {transportModes(row)};
}
Cell shipment(const Row &row, int field)
{
    return {shipmentText(row.text(field))};
}

Cell response(const Row &row, int field)
{
    // Only the first letter counts. Q has another text here than in the search's drop-down, which
    // takes CAP_RESPONSE_IND_Q1.
    return {
        coded(row.text(field).left(1), {{"M", "CAP_RESPONSE_IND_M"}, {"O", "CAP_RESPONSE_IND_O"}, {"Q", "CAP_RESPONSE_IND_Q2"}})};
}

// What the customs service has done with a manifest stands beside its reference.
Cell manifest(const Row &row, int field)
{
    const int value = row.toInt("STATUS");
    // The tip words the whole status, while the marks show two of its aspects at most.
    Cell cell {row.text(field), {}, {}, aVexo_common->GetGovtStatusDesc(value)};
    if (value & esQueried)
        cell.marks << statusIcons[siQueried];
    // Queried can stand beside either of these, but detained hides released when both bits are
    // set.
    if (value & (esDetained | esReleased))
        cell.marks << statusIcons[value & esDetained ? siDetained : siReleased];
    return cell;
}

Cell versioned(const Row &row, int field)
{
    // Without a reference the version is left out too, or the cell would read just " v.2".
    return {row.text(field).isEmpty() ? QString() : row.text(field) + versionText(row)};
}

Cell openAt(const Row &row, int field)
{
    const QString users = row.text(field);
    // Comes before the users: a row with TOTALLOCK set doesn't say who has it open.
    if (row.toBool("TOTALLOCK"))
        return {{}, statusIcons[siLocked], {}, texts("HINT_LOCKED")};
    // One user gives siInUse, two or more give siInUseMany; the tip names them in both cases.
    if (const int count = UserCount(users))
        return {{}, statusIcons[count > 1 ? siInUseMany : siInUse], {}, texts("HINT_OPEN_AT", userNames(users))};
    return {};
}

Cell origin(const Row &row, int field)
{
    // A duplicate that was also imported shows only as a duplicate, with the reference from
    // DUP_UMR in its tip.
    if (const QString original = row.text("DUP_UMR"); !original.isEmpty())
        return {{}, statusIcons[siDuplicate], {}, texts("HINT_DUPLICATE", original)};
    return row.value(field).toBool() ? Cell {{}, statusIcons[siImported], {}, texts("HINT_IMPORTED")} : Cell();
}

bool isReplied(const Row &row)
{
    return row.toInt("STATUS") & esReplied;
}
Cell replied(const Row &row, int)
{
    return isReplied(row) ? Cell {{}, statusIcons[siReplied], {}, texts("HINT_REPLIED")} : Cell();
}

// Without a date it is due at once.
Cell replyDue(const Row &row, int field)
{
    Cell cell = date(row, field);
    // An absent date is invalid and thus lower than today. A reply that is due today counts as
    // overdue already; once the message is replied to, the date no longer matters.
    if (!isReplied(row) && row.value(field).toDateTime().date() <= QDate::currentDate()) {
        // CellPainter gives the warning colour to a line that contains this text, so it must be
        // written just as that line has it. Where there is no date, the caption is what to look
        // for; whether the row has a column OMA_REF decides between the two captions.
        cell.overdue = cell.text.isEmpty() ? texts(row.has("OMA_REF") ? "CAP_REPLY_DT" : "CAP_DUE_DT", "") : cell.text;
        cell.icon = "overdue";
        cell.tip = texts("HINT_OVERDUE");
    }
    return cell;
}

// What to do about a message that was refused: it may validate without a finding.
QString whatToDo(int value, int icon)
{
    // Sent, undelivered and refused messages have a hint, those with other icons none. For a
    // refused one, the status decides between the syntax and the application text.
    if (icon == siSent)
        return texts("CAP_HINT");
    if (icon == siUndelivered)
        return legend("lblUndeliveredInfo");
    return icon != siError ? QString() : legend(IsGeneralStatus(gsSE, value) ? "lblSyntaxErrorInfo" : "lblApplicationErrorInfo");
}

// Values for ListColumn::visible in the tables below; a hidden column starts out of sight.
constexpr bool hidden = false, shown = true;

// Empty-container messages and deletions of a bill are listed alike.
const QList<ListColumn> deltaColumns {{"LOCK_USR", 3, openAt}, {"STATEMENT", 9, statement}, {"UMR", 19, versioned},
    {"IO_BOUND", 3, text}, {"MFT_REF_NO", 25, text}, {"SHIP_DATE", 23, date}, {"MODIFIEDUID", 20, text}, {"MODIFIEDDT", 20, date},
    {"CALL_SIGN", 20, text}, {"VESSEL_ID", 15, text}, {"VESSEL_NAME", 30, text}, {"STATUS", 12, statusCell, shown, 1},
    {"SID", 21, text, hidden}};
// SID is in the menu although its column starts hidden: here a user can bring it up.
constexpr char deltaMenu[] = "SID IO_BOUND MODIFIEDUID MODIFIEDDT LOCK_USR MFT_REF_NO SHIP_DATE STATEMENT UMR | CALL_SIGN "
                             "VESSEL_ID VESSEL_NAME | STATUS";

}

// Built at the first call and kept for good, so references into it stay valid. It copies
// deltaColumns, which is set up when the program starts: a static initialiser elsewhere that
// called this earlier could get two lists without columns.
const QList<ListType> &listTypes()
{
    // The columns that a manifest's own row doesn't have appear with a search for cargo, bills or containers.
    static const QList<ListType> types {
        {"EMCI01", "CR_ID", "SID",
            {{"LOCK_USR", 3, openAt}, {"SID", 21, text}, {"CR_NAME", 25, text}, {"OCEAN_MODE", 17, modes}, {"CR_ID", 13, text},
                {"CR_EMAIL", 25, text}, {"STATUS", 12, statusCell, shown, 1}},
            ""},
        {"EMMD01", "DEMAND_NO", "RID",
            {{"STATUS", 3, replied}, {"RID", 21, text}, {"IO_BOUND", 3, text}, {"DEMAND_NO", 15, text}, {"DEMAND_DATE", 23, date},
                {"MFT_REF_NO", 25, text}, {"SHIP_DATE", 23, date}, {"CALL_SIGN", 20, text}, {"VESSEL_ID", 15, text},
                {"VESSEL_NAME", 30, text}, {"OFFICER_NAME", 20, text}, {"CONTACT_TEL", 16, text}, {"ICR", 17, text}},
            "STATUS RID IO_BOUND DEMAND_NO DEMAND_DATE MFT_REF_NO SHIP_DATE | CALL_SIGN VESSEL_ID VESSEL_NAME | OFFICER_NAME "
            "CONTACT_TEL ICR"},
        {"EMOA01", "OMA_REF", "RID",
            {{"STATUS", 3, replied}, {"RID", 21, text}, {"IO_BOUND", 3, text}, {"OMA_REF", 15, text},
                {"REPLY_DATE", 17, replyDue, shown, 1}, {"MFT_REF_NO", 25, text}, {"SHIP_DT", 23, dateAndClock},
                {"CALL_SIGN", 20, text}, {"VESSEL_ID", 15, text}, {"VESSEL_NAME", 30, text}, {"OFFICER_NAME", 14, text},
                {"OFFICER_PHONE", 12, text}, {"ICR", 18, text}},
            "STATUS RID IO_BOUND OMA_REF REPLY_DATE MFT_REF_NO SHIP_DT | CALL_SIGN VESSEL_ID VESSEL_NAME | OFFICER_NAME "
            "OFFICER_PHONE ICR"},
        {"EMCM01", "UMR DESC", "UMR",
            {{"LOCK_USR", 3, openAt}, {"IMPORT", 3, origin}, {"MSG_FUNC", 10, function}, {"STATEMENT", 9, statement},
                {"UMR", 20, manifest}, {"IO_BOUND", 3, text}, {"MFT_REF_NO", 25, text}, {"SHIP_DATE", 23, date},
                {"STATUS", 12, statusCell, shown, 3}, {"MODIFIEDUID", 19, text}, {"MODIFIEDDT", 22, date},
                {"CALL_SIGN", 20, text}, {"VESSEL_NAME", 30, text}, {"MASTER_REF", 17, text}, {"CON_ID", 22, text},
                {"CARGO_ID", 16, text}, {"GOOD_DESC", 50, text}, {"DOC_REF", 26, text}, {"PERMIT_NO", 15, text},
                {"CNTNR_NO", 10, text}, {"CR_NAME", 25, text, hidden}, {"SID", 21, text, hidden}, {"VESSEL_ID", 15, text, hidden},
                {"HSE_REF1", 21, text, hidden}, {"HSE_REF2", 21, text, hidden}, {"HSE_REF3", 21, text, hidden},
                {"HSE_REF4", 21, text, hidden}, {"HSE_REF5", 21, text, hidden}, {"TXSHIPMENT", 22, yesNo, hidden},
                {"CNOR_NAME", 30, text, hidden}, {"CNEE_NAME", 30, text, hidden}},
            "CR_NAME SID IO_BOUND IMPORT MODIFIEDUID MODIFIEDDT LOCK_USR MFT_REF_NO SHIP_DATE STATEMENT STATUS UMR MSG_FUNC | "
            "CALL_SIGN VESSEL_ID VESSEL_NAME | MASTER_REF | CON_ID HSE_REF1 HSE_REF2 TXSHIPMENT CNOR_NAME CNEE_NAME | CARGO_ID "
            "GOOD_DESC | DOC_REF PERMIT_NO | CNTNR_NO"},
        {"EMQU01", "QUERY_REF_NO", "RID",
            {{"STATUS", 3, replied}, {"RID", 21, text}, {"IO_BOUND", 3, text}, {"UMR", 21, versioned},
                {"DUE_DATE", 17, replyDue, shown, 1}, {"RECEIVEDDT", 17, moment}, {"MFT_REF_NO", 26, text},
                {"SHIP_DATE", 23, moment}, {"CALL_SIGN", 20, text}, {"VESSEL_ID", 15, text}, {"VESSEL_NAME", 30, text},
                {"QUERY_REF_NO", 17, text}, {"OFFICER_NAME", 19, text}, {"OFFICER_PHONE", 15, text}, {"ICR", 16, text}},
            "STATUS RID IO_BOUND UMR DUE_DATE RECEIVEDDT MFT_REF_NO SHIP_DATE | CALL_SIGN VESSEL_ID VESSEL_NAME | QUERY_REF_NO "
            "OFFICER_NAME OFFICER_PHONE ICR"},
        {"EMQR01", "REF_NO", "UMR",
            {{"LOCK_USR", 3, openAt}, {"RESPONSE_IND", 24, response}, {"REF_NO", 21, text}, {"UMR", 18, text}, {"SID", 21, text},
                {"STATUS", 12, statusCell, shown, 1}, {"SHIP_STATUS", 20, shipment}, {"CONTACT_PERSON", 16, text}},
            "LOCK_USR RESPONSE_IND REF_NO UMR SID STATUS SHIP_STATUS CONTACT_PERSON"},
        {"EMDN01", "DN_REFNO", "UMR",
            {{"MSG_DT", 22, moment}, {"RID", 21, text}, {"DN_REFNO", 22, text}, {"UMR", 17, text}, {"MFT_REF_NO", 25, text},
                {"TXPORTL_NO", 15, text}, {"ARRIVAL_DATE", 23, date}, {"OFFICER_NAME", 16, text}, {"OFFICER_TEL", 15, text},
                {"ICR", 17, text}},
            "MSG_DT RID DN_REFNO UMR MFT_REF_NO TXPORTL_NO ARRIVAL_DATE OFFICER_NAME OFFICER_TEL ICR"},
        {"EMRV01", "DN_REFNO", "UMR",
            {{"RELEASE_DATE", 18, released}, {"RID", 21, text}, {"DN_REFNO", 26, text}, {"SERIAL_NO", 28, text},
                {"UMR", 18, text}, {"MFT_REF_NO", 25, text}, {"ARRIVAL_DATE", 15, date}, {"TXPORTL_NO", 15, text},
                {"MASTER_REF", 23, text}, {"OFFICER_NAME", 16, text}, {"OFFICER_TEL", 15, text}, {"ICR", 17, text},
                {"HSE_REF1", 21, text, hidden}, {"HSE_REF2", 21, text, hidden}, {"HSE_REF3", 21, text, hidden},
                {"HSE_REF4", 21, text, hidden}, {"HSE_REF5", 21, text, hidden}, {"GODOWN", 20, text, hidden}},
            "RELEASE_DATE RID DN_REFNO SERIAL_NO UMR MFT_REF_NO ARRIVAL_DATE TXPORTL_NO MASTER_REF HSE_REF1 OFFICER_NAME "
            "OFFICER_TEL GODOWN ICR"},
        {"EMDR01", "REF_NO", "SID",
            {{"LOCK_USR", 3, openAt}, {"SID", 21, text}, {"REF_NO", 27, text}, {"RV_SERIAL", 16, text},
                {"ACK_DATE", 24, acknowledged}, {"CR_CONTACT", 17, text}, {"STATUS", 12, statusCell, shown, 1}},
            "LOCK_USR SID REF_NO RV_SERIAL ACK_DATE CR_CONTACT STATUS"},
        {"EMDL01", "SID, ID DESC", "UMR", deltaColumns, deltaMenu},
        {"EMMT01", "SID, ID DESC", "UMR", deltaColumns, deltaMenu},
    };
    return types;
}

// Compares the full code, such as EMCM01. The result points into the list that was passed, which
// must therefore outlive it; the default one does.
const ListType &listType(const QString &messageType, const QList<ListType> &types)
{
    for (const ListType &type : types)
        if (messageType == QLatin1String(type.code))
            return type;
    // There is no neutral entry to return a reference to, so an unknown code can't be passed over
    // quietly.
    throw Error(QStringLiteral("There is no list of %1.").arg(messageType));
}

QString columnCaption(const QString &messageType, const ListColumn &column)
{
    // UMR in EMCM01 gives the key CM_UMR; a column with a caption key of its own uses that
    // instead, whatever the type.
    return texts(*column.caption ? QString(column.caption) : messageType.mid(2, 2) + "_" + column.field);
}

QString columnName(const QString &messageType, const ListColumn &column)
{
    return *column.caption ? texts(column.caption) : columnName(messageType, QString(column.field));
}

QString columnName(const QString &messageType, const QString &field)
{
    // Tries CM_miUMR first and falls back to CM_UMR, the caption over the column, when the first
    // has no text.
    const QString tag = messageType.mid(2, 2), name = texts(tag + "_mi" + field);
    return name.isEmpty() ? texts(tag + "_" + field) : name;
}

Cell statusCell(const Row &row, int field)
{
    const int value = row.value(field).toInt();
    const int icon = aVexo_common->GetStatusIcoIndex(value);
    // For these two, whatToDo() fills the tip's first line and the bare reason follows. For a
    // prepared or validated message whatToDo() gives nothing, and refusalText() puts the reason
    // into a sentence; trimmed() then drops the leading line break.
    const bool cameBack = icon == siError || icon == siUndelivered; // as the first line says
    return {aVexo_common->GetTrackingStatusDesc(value), statusIcons[icon], {},
        (whatToDo(value, icon) + "\n" + (cameBack ? row.text("REFUSAL") : refusalText(row))).trimmed()};
}

// Who corrects it, and saves, reads on there what is left to be done.
QString refusalText(const Row &row)
{
    const int icon = aVexo_common->GetStatusIcoIndex(row.toInt("STATUS"));
    // Only with one of these four icons does REFUSAL count; with others it is ignored, even when
    // the column is filled.
    const bool isOpen = icon == siError || icon == siUndelivered || icon == siPrepared || icon == siValidated;
    const QString reason = isOpen ? row.text("REFUSAL") : QString();
    return reason.isEmpty() ? QString() : texts("CAP_CAME_BACK", reason);
}

QString dateText(const QVariant &date)
{
    // Other systems write "no date" as day zero of their calendar.
    static const QDate zero(1899, 12, 30);
    // No value gives an invalid date, which is lower than day zero, so one comparison drops both
    // kinds of "no date".
    const QDate day = date.toDateTime().date();
    return day > zero ? day.toString("yyyy/MM/dd") : QString();
}

QString clockText(const QVariant &time)
{
    // Seconds are cut off, not rounded: 09:30:59 gives "(09:30)".
    return "(" + (time.isNull() ? QTime(0, 0) : time.toDateTime().time()).toString("HH:mm") + ")";
}

QString releaseText(const Row &voucher)
{
    const QString day = dateText(voucher.value("RELEASE_DATE"));
    // Without a day the time is left out, or clockText() would add a midnight that says nothing.
    return day.isEmpty() ? day : day + " " + clockText(voucher.value("RELEASE_TIME"));
}

QString versionText(const Row &row, const QString &form)
{
    // VERSION 2 gives " v.2", ready to follow a reference; 0 or less gives nothing. Another form
    // needs its own %1.
    return row.toInt("VERSION") > 0 ? form.arg(row.toInt("VERSION")) : QString();
}

QString shipmentText(const QString &code)
{
    // Only the first letter is compared, so a code with more behind it finds its text too.
    return coded(code.left(1), {{"C", "CAP_SHIP_C"}, {"F", "CAP_SHIP_F"}, {"N", "CAP_SHIP_N"}});
}

QString functionText(const QString &code)
{
    return coded(code, {{"4", "CAP_AMENDMENT"}, {"9", "CAP_FRESH"}});
}

QString transportModes(const Row &carrier)
{
    // Pairs a yes-or-no column with the code that GetTxprtText() takes. A carrier with OCEAN_MODE
    // and AIR_MODE set gets the texts of 1 and 4, in the order of this table.
    static constexpr std::pair<const char *, const char *> modes[] {
        {"OCEAN_MODE", "1"}, {"RAIL_MODE", "2"}, {"AIR_MODE", "4"}, {"RIVER_MODE", "8"}};
    QStringList list;
    for (const auto &[column, mode] : modes)
        if (carrier.toBool(column))
            list << aVexo_common->GetTxprtText(mode);
    return list.join(", ");
}
