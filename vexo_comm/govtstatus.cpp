// What customs want of a manifest follows from all that they have said about it and what was answered, in whatever order it came.
#include "platform/data/archive.h"
#include "platform/data/messagerows.h"
#include "vexo_comm/vexo_common.h"

namespace {

// Customs correct a message by another one under its reference: only the last holds.
constexpr char whatHolds[] = R"(WITH
QUERY AS NOT MATERIALIZED (SELECT * FROM M_GQUERY A WHERE NOT EXISTS (SELECT 1 FROM M_GQUERY B
    WHERE B.RID = A.RID AND B.QUERY_REF_NO = A.QUERY_REF_NO AND (B.RECEIVEDDT, B.ICR) > (A.RECEIVEDDT, A.ICR))),
NOTICE AS NOT MATERIALIZED (SELECT * FROM M_DN A WHERE NOT EXISTS (SELECT 1 FROM M_DN B
    WHERE B.RID = A.RID AND B.DN_REFNO = A.DN_REFNO AND (B.RECEIVEDDT, B.ICR) > (A.RECEIVEDDT, A.ICR))),
VOUCHER AS NOT MATERIALIZED (SELECT * FROM M_RV A WHERE NOT EXISTS (SELECT 1 FROM M_RV B
    WHERE B.RID = A.RID AND B.DN_REFNO = A.DN_REFNO AND COALESCE(B.SERIAL_NO, '') = COALESCE(A.SERIAL_NO, '')
    AND (B.RECEIVEDDT, B.ICR) > (A.RECEIVEDDT, A.ICR)))
)";

constexpr int asked = esQueried | esReplied, held = esDetained | esReleased;

// When there are such rows, a manifest's status loses the first part and gets the second. So one whose messages have all gone
// into the archive keeps what it has.
constexpr struct
{
    int off, on;
    const char *rows;
} signs[] {
    {asked, 0, "M_GQUERY Q WHERE Q.RID = M_CM.SID AND Q.UMR = M_CM.UMR"},
    {0, esQueried, "QUERY Q WHERE Q.RID = M_CM.SID AND Q.UMR = M_CM.UMR AND (Q.STATUS & 4096) = 0 AND Q.DELETED = 0"}, // replied
    {0, esReplied, "QUERY Q WHERE Q.RID = M_CM.SID AND Q.UMR = M_CM.UMR AND (Q.STATUS & 4096) <> 0"},
    {held, 0, "M_DN N WHERE N.RID = M_CM.SID AND N.UMR = M_CM.UMR"},
    {held, 0, "M_RV V WHERE V.RID = M_CM.SID AND V.UMR = M_CM.UMR"},
    // A total release covers what the notice had when it came, and all of it where the files have changed places.
    {0, esDetained, R"(NOTICE N WHERE N.RID = M_CM.SID AND N.UMR = M_CM.UMR AND NOT EXISTS (SELECT 1 FROM VOUCHER V
        WHERE V.RID = N.RID AND V.DN_REFNO = N.DN_REFNO AND V.RELEASE_TYPE = 'T' AND NOT EXISTS (SELECT 1 FROM M_DNDTL ITEM
        WHERE ITEM.RID = N.RID AND ITEM.DN_REFNO = N.DN_REFNO AND ITEM.ADDEDDT > V.RECEIVEDDT AND V.RECEIVEDDT >
        (SELECT MIN(FIRST.RECEIVEDDT) FROM M_DN FIRST WHERE FIRST.RID = N.RID AND FIRST.DN_REFNO = N.DN_REFNO))))"},
    {0, esReleased, R"(NOTICE N JOIN VOUCHER V ON V.RID = N.RID AND V.DN_REFNO = N.DN_REFNO
        WHERE N.RID = M_CM.SID AND N.UMR = M_CM.UMR)"},
    {0, esReleased, R"(VOUCHER V WHERE V.RID = M_CM.SID AND V.UMR = M_CM.UMR AND NOT EXISTS (SELECT 1 FROM M_DN N
        WHERE N.RID = V.RID AND N.DN_REFNO = V.DN_REFNO))"},
};

// "Replied" and "Acknowledged" would hide what customs want, and "Released" a query. Where they want nothing any more, the manifest
// is what it was.
QString shown()
{
    const int acknowledged = SetGenStatus(gsACK, SetGenStatus(gsPrepared, 0));
    return QStringLiteral(
        "CASE WHEN (STATUS & ~%1) = 0 THEN STATUS | %2 WHEN (STATUS & %3) = 0 THEN STATUS ELSE STATUS & ~%4"
        " & ~CASE (STATUS & 255) WHEN %2 THEN %2 ELSE 0 END & ~CASE (STATUS & %5) WHEN %6 THEN %7 ELSE 0 END END")
        .arg(esState2Sent)
        .arg(acknowledged)
        .arg(esQueried | held)
        .arg(esReplied)
        .arg(esQueried | esDetained)
        .arg(esQueried)
        .arg(esReleased);
}

// The manifests that these messages name, or have named before customs corrected them.
Where namedBy(const MessageType &type, const Where &messages)
{
    const QString same =
        QStringLiteral("(RID, %1) IN (SELECT RID, %1 FROM %2").arg(type.reference, type.table) + messages.clause() + ")";
    QStringList named;
    QVariantList values;
    for (const char *code : {type.code, type.partner})
        if (*code) {
            named << QStringLiteral("SELECT UMR FROM %1 WHERE ").arg(messageType(code).table) + same;
            values += messages.values();
        }
    return Where().raw("UMR IN (" + named.join(" UNION ") + ")", values);
}

}

void TVexo_common::renewGovtStatus(const MessageType &type, const Where &messages)
{
    const bool isManifest = QLatin1String(type.code) == QLatin1String("EMCM01");
    if (!isManifest && (type.outgoing || !Catalogue::instance().table(type.table).has("UMR")))
        return; // demands and advices name no manifest
    const Where manifests = isManifest ? messages : namedBy(type, messages);
    QString status = "STATUS", gained;
    for (const auto &sign : signs) {
        const QString bits = QStringLiteral("CASE WHEN EXISTS (SELECT 1 FROM %1) THEN %2 ELSE 0 END").arg(sign.rows);
        if (sign.off)
            status += " & ~" + bits.arg(sign.off);
        else
            gained += " | " + bits.arg(sign.on);
    }
    Connection &connection = Connection::instance();
    connection.run(whatHolds + ("UPDATE M_CM SET STATUS = (" + status + ")" + gained) + manifests.clause(), manifests.values());
    connection.run("UPDATE M_CM SET STATUS = " + shown() + manifests.clause(), manifests.values());
}

void TVexo_common::restoreRelated(const MessageType &type, const QList<QVariantList> &references)
{
    for (const char *code : {type.code, type.partner}) {
        if (!*code)
            continue;
        const QString table = messageType(code).table;
        const Where missing = Where()
                                  .in({"RID", type.reference}, references)
                                  .raw("NOT EXISTS (SELECT 1 FROM " + table + " H WHERE H.RID = A.RID AND H.ICR = A.ICR)");
        QList<MessageKey> messages;
        for (const Row row : Connection::instance().read(
                 "SELECT RID, ICR FROM ARCHIVE." + table + " A" + missing.clause(), missing.values(), {table}))
            messages << MessageKey::of(code, row);
        if (messages.isEmpty())
            continue;
        const Where which = MessageKey::anyOf(messages);
        copyMessages({table, which}, {.archive = Archive::name}, {});
        updateData(table, {{"RESTOREDDT", CurrentDT()}}, which);
    }
}
