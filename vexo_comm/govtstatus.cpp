// What customs want of a manifest ("Query outstanding", "Detained") follows from all that they have said about it and what was
// answered, in whatever order it came: signsOf() has the rules, shown() says what a user sees of it.
#include "vexo_comm/vexo_common.h"

namespace {

// What customs have said under one reference: a query, or a notice and its vouchers. They correct each of these by another one, and
// only the last holds.
struct Matter
{
    Row query, notice;
    QMap<QString, QDateTime> items; // of the notice, by their numbers: when customs have added them
    QMap<QString, Row> vouchers; // by their serial numbers
    QDateTime detained; // when the first notice came
};

// The signs that the messages about a manifest decide, and those of them that it has. One whose messages have all gone into the
// archive keeps what it has.
struct Signs
{
    int decided = 0, on = 0;
};

// A manifest, or a matter, of one company.
QString keyOf(const Row &message, const char *reference)
{
    return foldKey(message.text("SID") + '\t' + message.text(reference));
}

// The item of a notice's row, or the one that a voucher names: customs also write "001" for "1". Either may have none.
QString itemOf(const Row &message)
{
    QString item = foldKey(strip(message.text("ITEM")));
    while (item.size() > 1 && item.startsWith('0'))
        item.remove(0, 1);
    return item;
}

// A total release covers the item that it names. One that names none covers what the notice had when it came, and all of it where
// the files have changed places.
bool isReleased(const Matter &matter)
{
    const auto releases = [&](const Row &voucher, const QString &item) {
        const QDateTime released = voucher.toDateTime("RECEIVEDDT");
        const QString named = itemOf(voucher);
        return sameText(voucher.text("RELEASE_TYPE"), "T")
            && (named.isEmpty() || item.isEmpty() ? matter.items[item] <= released || released <= matter.detained
                                                  : named == item);
    };
    return std::all_of(matter.items.keyBegin(), matter.items.keyEnd(), [&](const QString &item) {
        return std::any_of(matter.vouchers.begin(), matter.vouchers.end(), [&](const Row &one) { return releases(one, item); });
    });
}

// The rules. Each message speaks of the manifest that it names itself.
QHash<QString, Signs> signsOf(const Rows &messages, const QHash<QString, Matter> &matters)
{
    QHash<QString, Signs> signs;
    const auto of = [&](const Row &message) -> Signs & { return signs[keyOf(message, "UMR")]; };
    for (const Row message : messages)
        of(message).decided |= message.text("KIND") == "query" ? esQueried | esReplied : esDetained | esReleased;
    for (const Matter &matter : matters) {
        const Row &query = matter.query, &notice = matter.notice;
        if (query.toInt("STATUS") & esReplied) // by a message of ours, or as a user knows
            of(query).on |= esReplied;
        else if (query.exists() && !query.toBool("DELETED")) // in the trash it wants nothing any more
            of(query).on |= esQueried;
        if (notice.exists() && !isReleased(matter))
            of(notice).on |= esDetained;
        for (const Row &voucher : matter.vouchers)
            of(notice.exists() ? notice : voucher).on |= esReleased;
    }
    return signs;
}

// "Replied" and "Acknowledged" would hide what customs want, and "Released" a query. Where they want nothing any more, the manifest
// is what it was.
int shown(int status)
{
    const int acknowledged = SetGenStatus(gsACK, SetGenStatus(gsPrepared, 0));
    if ((status & ~esState2Sent) == 0)
        return status | acknowledged;
    if ((status & (esQueried | esDetained | esReleased)) == 0)
        return status;
    if ((status & 0xFF) == acknowledged)
        status &= ~acknowledged;
    if ((status & (esQueried | esDetained)) == esQueried)
        status &= ~esReleased;
    return status & ~esReplied;
}

// All that customs have said under each reference under which they have ever named one of these manifests, the oldest first. A
// notice stands here with each of its items, and the moment at which that was added.
constexpr char whatWasSaid[] = R"(WITH MANIFEST AS (SELECT UMR FROM M_CM%1), MATTER (RID, REF) AS (
    SELECT RID, QUERY_REF_NO FROM M_GQUERY WHERE UMR IN (SELECT UMR FROM MANIFEST)
    UNION SELECT RID, DN_REFNO FROM M_DN WHERE UMR IN (SELECT UMR FROM MANIFEST)
    UNION SELECT RID, DN_REFNO FROM M_RV WHERE UMR IN (SELECT UMR FROM MANIFEST))
SELECT 'notice' AS KIND, N.RID AS SID, REF, ICR, N.UMR, RECEIVEDDT, STATUS, DELETED, '' AS SERIAL_NO, '' AS RELEASE_TYPE,
    SERIALNO AS ITEM, ADDEDDT
    FROM MATTER M JOIN M_DN N ON N.RID = M.RID AND N.DN_REFNO = M.REF
    LEFT JOIN M_DNDTL I ON I.RID = N.RID AND I.DN_REFNO = N.DN_REFNO
UNION ALL SELECT 'voucher', V.RID, REF, ICR, UMR, RECEIVEDDT, STATUS, DELETED, SERIAL_NO, RELEASE_TYPE, DN_SERIAL_NO, NULL
    FROM MATTER M JOIN M_RV V ON V.RID = M.RID AND V.DN_REFNO = M.REF
UNION ALL SELECT 'query', Q.RID, REF, ICR, UMR, RECEIVEDDT, STATUS, DELETED, '', '', '', NULL
    FROM MATTER M JOIN M_GQUERY Q ON Q.RID = M.RID AND Q.QUERY_REF_NO = M.REF
ORDER BY RECEIVEDDT NULLS FIRST, ICR)";

QHash<QString, Matter> mattersOf(const Rows &messages)
{
    QHash<QString, Matter> matters;
    for (const Row message : messages) {
        Matter &matter = matters[keyOf(message, "REF")];
        if (message.text("KIND") == "query") {
            matter.query = message;
        } else if (message.text("KIND") == "voucher") {
            matter.vouchers[foldKey(message.text("SERIAL_NO"))] = message;
        } else {
            if (!matter.notice.exists())
                matter.detained = message.toDateTime("RECEIVEDDT");
            matter.notice = message;
            matter.items[itemOf(message)] = message.toDateTime("ADDEDDT");
        }
    }
    return matters;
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
    const Where which = isManifest ? messages : namedBy(type, messages);
    Transaction transaction(Connection::instance(), Transaction::PartOfAnother);
    // Locked before the rest is read: who answers another query about one of them at this moment has to be heard, too.
    const Rows manifests = lockRows("M_CM", which, "UMR, SID, STATUS");
    const Rows said = Connection::instance().read(
        QString(whatWasSaid).arg(which.clause()), which.values(), {"M_GQUERY", "M_DN", "M_DNDTL", "M_RV"});
    const QHash<QString, Signs> signs = signsOf(said, mattersOf(said));
    QMap<int, QVariantList> changed; // by their new status
    for (const Row manifest : manifests) {
        const auto [decided, on] = signs.value(keyOf(manifest, "UMR"));
        const int status = manifest.toInt("STATUS"), now = shown((status & ~decided) | on);
        if (now != status)
            changed[now] << manifest.value("UMR");
    }
    for (const auto &[status, some] : changed.asKeyValueRange())
        updateData("M_CM", {{"STATUS", status}}, Where().in("UMR", some));
    transaction.commit();
}
