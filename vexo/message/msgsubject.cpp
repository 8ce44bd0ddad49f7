/*
 * Puts into words which message is meant, from the columns of its header row. messageName() and
 * messageTitle() give short names, and subjectOf() joins a subject with detail lines that a
 * function chosen by message type makes. These functions may return empty lines, which subjectOf()
 * drops at the end. partnersOf() stands apart: it queries the database for the messages of the
 * partner type that belong to the given ones.
 */
#include "vexo/message/msgsubject.h"
#include "platform/ui/typedtext.h"
#include "vexo/message/msgcolumns.h"

namespace {

const Texts texts("vexo_openform.lng");

// The ID goes before the name. With neither, the result is empty, and as a line of its own it is
// then dropped by subjectOf().
QString vessel(const Row &row)
{
    if (!row.text("VESSEL_ID").isEmpty())
        return texts("CAP_VESSEL_ID", row.text("VESSEL_ID"));
    return row.text("VESSEL_NAME").isEmpty() ? QString() : texts("CAP_VN1", row.text("VESSEL_NAME"), row.text("CALL_SIGN"));
}

// "Arrival: ", or what the date's qualifier says about it.
QString shipLabel(const Row &row, const QString &qualifier = {})
{
    const QString bound = row.text("IO_BOUND").left(1);
    const char *unknown = bound == "I" ? "CAP_ARR_DT1" : bound == "O" ? "CAP_DEP_DT1" : "";
    const char *key =
        byDateQualifier(qualifier, "CAP_EST_ARR_DT1", "CAP_EST_DEP_DT1", "CAP_ACT_ARR_DT1", "CAP_ACT_DEP_DT1", unknown);
    return *key ? texts(key) : QString();
}

QString journey(const Row &row)
{
    const char *key = byVehicle(row.text("TXPRT_MODE"), "CAP_VOYAGE_NO", "CAP_TRAIN_NO", "CAP_FLIGHT_NO", "CAP_VECHICLE_NO");
    return texts(key) + row.text("MFT_REF_NO");
}

// The journey must stay the first line, and must always be there: deltaLines() writes in front of
// it.
QStringList manifestLines(const Row &row)
{
    QStringList lines {journey(row)};
    if (!row.text("IO_BOUND").isEmpty())
        lines << shipLabel(row) + dateText(row.value("SHIP_DATE"));
    if (isShip(row.text("TXPRT_MODE")))
        lines << vessel(row);
    return lines;
}

QStringList deltaLines(const Row &row)
{
    QStringList lines = manifestLines(row);
    // The mode goes in before the carrier's line is put on top; afterwards first() would be that
    // line.
    if (const QString mode = aVexo_common->GetTxprtText(row.text("TXPRT_MODE")); !mode.isEmpty())
        lines.first().prepend(mode + "  ");
    return QStringList {texts("CAP_CARRIER_BR1", row.text("CR_BR"))} + lines;
}

QStringList queryLines(const Row &row)
{
    // The journey, date and vessel share one line here, so each part brings its own two spaces.
    QString voyage = journey(row);
    if (!row.text("IO_BOUND").isEmpty())
        voyage += "  " + shipLabel(row) + GetDateTime(row.value("SHIP_DATE"));
    if (isShip(row.text("TXPRT_MODE")))
        voyage += "  " + vessel(row);
    const QString received = texts("CAP_RECEIVED", GetDateTime(row.value("RECEIVEDDT")));
    return {texts("CAP_QU_REF_NO", row.text("QUERY_REF_NO")),
        "UMR : " + row.text("UMR") + versionText(row, " (Ver. %1)") + "  " + received,
        texts("CAP_DUE_DT", dateText(row.value("DUE_DATE"))), voyage};
}

QStringList demandLines(const Row &row)
{
    QStringList lines {texts("CAP_DEMAND_NO", row.text("DEMAND_NO")), texts("CAP_DEMAND_DT", dateText(row.value("DEMAND_DATE")))};
    if (!row.text("IO_BOUND").isEmpty())
        lines << shipLabel(row, row.text("SHIP_DATE_QLFR")) + dateText(row.value("SHIP_DATE"));
    // The vessel is added without asking for the transport mode, unlike in the functions above.
    return lines << vessel(row);
}

QStringList adviceLines(const Row &row)
{
    QStringList lines {texts("CAP_OMA_REF", row.text("OMA_REF")), texts("CAP_REPLY_DT", dateText(row.value("REPLY_DATE")))};
    if (!row.text("IO_BOUND").isEmpty())
        lines << shipLabel(row, row.text("DATE_QLFR")) + dateText(row.value("SHIP_DT")) + " " + clockText(row.value("SHIP_DT"));
    // SHIP_DT holds date and time in one column, so it is read twice, once for each half of the
    // text.
    if (isShip(row.text("TXPRT_MODE")))
        lines << vessel(row);
    return lines;
}

QStringList responseLines(const Row &row)
{
    // Another code than these three leaves `kind` empty, but the line with its caption stays.
    const QString code = row.text("RESPONSE_IND");
    const QString kind = code == "M" ? texts("CAP_RESPONSE_IND_M")
        : code == "O"                ? texts("CAP_RESPONSE_IND_O")
        : code == "Q"                ? texts("CAP_RESPONSE_IND_Q1")
                                     : QString();
    QStringList lines {texts("CAP_RESPONSE_IND", kind), texts("CAP_REF_NO1", row.text("REF_NO")), "UMR : " + row.text("UMR")};
    if (!row.text("SHIP_STATUS").isEmpty())
        lines << texts("CAP_SHIP_IND", shipmentText(row.text("SHIP_STATUS")));
    return lines;
}

QStringList noticeLines(const Row &row)
{
    QStringList lines {texts("CAP_DN_REF_NO", row.text("DN_REFNO")), texts("CAP_MSG_DT", GetDateTime(row.value("MSG_DT"))),
        texts("CAP_ARR_DT1") + dateText(row.value("ARRIVAL_DATE"))};
    // The caption is part of the text, so the line would not be empty without a value; it has to
    // be left out here, as subjectOf() would keep it.
    if (!row.text("COPY_TO").isEmpty())
        lines << texts("CAP_COPY_TO", row.text("COPY_TO"));
    return lines;
}

QStringList voucherLines(const Row &row)
{
    QStringList lines {texts("CAP_DN_REF_NO", row.text("DN_REFNO")), texts("CAP_SERIAL_NO1", row.text("SERIAL_NO")),
        texts("CAP_RELEASE_DT1", releaseText(row))};
    if (!row.text("GODOWN").isEmpty())
        lines << texts("CAP_GODOWN", row.text("GODOWN"));
    return lines;
}

QStringList receiptLines(const Row &row)
{
    // Date and time come from two columns here, ACK_DATE and ACK_TIME.
    return {texts("CAP_DN_REF_NO", row.text("REF_NO")), texts("CAP_SERIAL_NO1", row.text("RV_SERIAL")),
        texts("CAP_ACK_DT", dateText(row.value("ACK_DATE")) + "  " + clockText(row.value("ACK_TIME")))};
}

QStringList carrierLines(const Row &row)
{
    return {texts("CAP_CR_NAME", row.text("CR_NAME")), texts("CAP_TRANSPORT", transportModes(row)),
        texts("CAP_CR_ID", row.text("CR_ID")), texts("CAP_CR_EMAIL", row.text("CR_EMAIL"))};
}

QStringList acknowledgementLines(const Row &row)
{
    return {singleLine(row.text("ACK_DESC"))};
}

// Whatever type is given to subjectOf() needs an entry, since the function found is called without
// a test. "AK" stands among the message types for the acknowledgements.
const QHash<QString, QStringList (*)(const Row &)> detailLines {{"EMCM01", manifestLines}, {"EMMT01", deltaLines},
    {"EMDL01", deltaLines}, {"EMQU01", queryLines}, {"EMMD01", demandLines}, {"EMOA01", adviceLines}, {"EMQR01", responseLines},
    {"EMDN01", noticeLines}, {"EMRV01", voucherLines}, {"EMDR01", receiptLines}, {"EMCI01", carrierLines},
    {"AK", acknowledgementLines}};

QString manifestSubject(const Row &row)
{
    const QString function = row.text("MSG_FUNC"), statement = row.text("STATEMENT"), original = row.text("DUP_UMR");
    QStringList words {aVexo_common->GetMsgName("EMCM01")};
    // The function goes in front of the name and the statement behind it: "4" and "2" give the
    // amendment caption, the name and "II". Other values add nothing.
    if (function == "4" || function == "9")
        words.prepend(texts(function == "4" ? "CAP_AMENDMENT" : "CAP_ORIGINAL"));
    if (statement == "1" || statement == "2")
        words << (statement == "1" ? "I" : "II");
    // This comes last because it replaces all the words gathered so far. A duplicate without
    // DUP_UMR keeps the ordinary wording. The message's own UMR follows in both cases.
    if (row.toBool("DUPLICATE") && !original.isEmpty())
        words = {texts("CAP_CM_DUPLICATE1", original)};
    return words.join(' ') + "   UMR: " + row.text("UMR");
}

}

QString messageName(const QString &messageType, const Row &header, bool sysLang)
{
    // The parameter hides the function of the same name, hence the `::`.
    const MessageType &type = ::messageType(messageType);
    if (type.sharesTables())
        return aVexo_common->GetEMMADetailsFromDataSet(header, sysLang);
    // One arg() call with all three values fills the places in a single pass, so a "%1" inside a
    // reference is not taken for a place to fill.
    return QStringLiteral("%1 (%2 : %3)")
        .arg(aVexo_common->GetMsgName(messageType, sysLang), aVexo_common->GetRefKeyDesc(messageType, sysLang),
            header.text(type.reference));
}

// Also works for a message that is gone: without a header the name is made from the values of the
// key.
QString messageName(const MessageKey &message, const Row &header, bool sysLang)
{
    const MessageType &type = messageType(message.type);
    const QString name = aVexo_common->GetMsgName(message.type, sysLang);
    if (header.exists())
        return messageName(message.type, header, sysLang);
    if (type.sharesTables()) // an ID says nothing
        return name;
    // The order of the key values matters here: an outgoing message is known by its first value,
    // an incoming one by its last, shown as ICR.
    return type.outgoing ? QStringLiteral("%1 (%2 : %3)")
                               .arg(name, aVexo_common->GetRefKeyDesc(message.type, sysLang), message.values.first().toString())
                         : QStringLiteral("%1 (ICR : %2)").arg(name, message.values.last().toString());
}

QString messageTitle(const QString &messageType, const Row &header)
{
    const ::MessageType &type = ::messageType(messageType);
    const QString name = aVexo_common->GetMsgName(messageType);
    // Types that share tables are titled by their UMR, and they alone get the version behind it.
    // If the column is empty, the title is the bare name.
    const QString reference = header.text(type.sharesTables() ? "UMR" : type.reference); // an ID says nothing
    if (reference.isEmpty())
        return name;
    return name + " " + reference + (type.sharesTables() ? versionText(header) : QString());
}

QString listTitle(const QString &messageType)
{
    return messageType == "EMDR01" ? texts("CAP_DR") : aVexo_common->GetMsgName(messageType);
}

MessageSubject subjectOf(const QString &messageType, const Row &header)
{
    QString subject = listTitle(messageType);
    // EMCM01 is asked for first, as its subject has a wording of its own and shows the UMR even
    // when that is empty. For the others the UMR is added only when there is one.
    if (messageType == "EMCM01")
        subject = manifestSubject(header);
    else if ((::messageType(messageType).sharesTables() || messageType == "AK") && !header.text("UMR").isEmpty())
        subject += " UMR : " + header.text("UMR") + versionText(header);
    QStringList details = detailLines[messageType](header);
    // Null and empty strings compare equal, so both go. A ship with neither ID nor name thus
    // leaves no blank line in the text.
    details.removeAll({});
    return {subject, details.join('\n')};
}

// The list must not be empty, and its messages must be of one type, as the first one decides the
// tables.
Rows partnersOf(const QList<MessageKey> &messages)
{
    const MessageType &type = messageType(messages.first().type);
    // An empty partner means that the type has none, and no query is made.
    if (!*type.partner)
        return {};
    const QString partner = messageType(type.partner).table, own = type.table;
    const Where these = MessageKey::anyOf(messages);
    // A partner is found if it isn't deleted, shares RID and DN_REFNO with one of these messages,
    // and no other undeleted message of their type has the same pair. If A and B share a pair, A
    // alone doesn't find the partner, but A and B together do, and so does A once B is deleted.
    // The condition for these messages stands in the query twice, so its values are passed twice,
    // each time with the part that needs them.
    return selectRows(partner,
        Where {{"DELETED", 0}}
            .raw("(RID, DN_REFNO) IN (SELECT RID, DN_REFNO FROM " + own + these.clause() + ")", these.values())
            .raw("NOT EXISTS (SELECT 1 FROM " + own + " M WHERE M.RID = " + partner + ".RID AND M.DN_REFNO = " + partner
                    + ".DN_REFNO AND M.DELETED = 0 AND NOT (" + these.sql() + "))",
                these.values()));
}
