/*
 * Holds the table of message types and derives from it the SQL conditions and keys by which single
 * messages are found. A message's values are matched by position to the comma-separated columns in
 * its type's key, so both must keep the same order. For MSG_LOG the same columns are first
 * translated by logColumn(). The type lists are static and constant, so references and pointers
 * into them stay valid while the program runs.
 */
#include "vexo_comm/messagetypes.h"

// Fields left out at the end of a line, such as indicator and due, become "" and not null;
// answeredType() relies on that when it reads the first character.
const QList<MessageType> &archivedTypes()
{
    // clang-format off
    static const QList<MessageType> types {
        // code    tag   out    table       key           party  reference       log UXR log reference   lock       creation    caption      final  EDIFACT   association partner   aged by       indicator  due
        {"EMCM01", "CM", true,  "M_CM",     "UMR",        "SID", "UMR",          "UMR",  "MFT_REF_NO",   "EMCM_",   "EMCM_NEW", "UMR",       true,  "CUSCAR", "EMCM01",   "",       "SHIP_DATE"},
        {"EMMT01", "MT", true,  "DELTA_CM", "ID",         "SID", "ID",           "UMR",  "ID",           "EMMT_",   "EMMT_NEW", "",          true,  "CUSCAR", "EMMA01",   "",       "MODIFIEDDT"},
        {"EMDL01", "DL", true,  "DELTA_CM", "ID",         "SID", "ID",           "UMR",  "ID",           "EMDL_",   "EMDL_NEW", "UMR",       true,  "CUSCAR", "EMMA01",   "",       "SHIP_DATE"},
        {"EMCI01", "CI", true,  "M_CI",     "SID",        "SID", "SID",          "",     "",             "EMCI_",   "EMCI_NEW", "SID",       false, "CALINF", "EMCI01",   "",       "MODIFIEDDT"},
        {"EMQR01", "QR", true,  "M_QR",     "REF_NO,SID", "SID", "REF_NO",       "UMR",  "REF_NO",       "EMQR_",   "EMQR_NEW", "REF",       false, "CUSCAR", "EMQR01",   "",       "MODIFIEDDT"},
        {"EMDR01", "DR", true,  "M_ACK_DR", "REF_NO,SID", "SID", "REF_NO",       "",     "REF_NO",       "EMDR_",   "EMDR_NEW", "DN_REF",    false, "CUSCAR", "EMDR01",   "",       "MODIFIEDDT"},
        {"EMQU01", "QU", false, "M_GQUERY", "RID,ICR",    "RID", "QUERY_REF_NO", "UMR",  "QUERY_REF_NO", "EMQU_",   "",         "QU_REF",    false, "",       "",         "",       "RECEIVEDDT", "Q",       "DUE_DATE"},
        {"EMMD01", "MD", false, "M_MD",     "RID,ICR",    "RID", "DEMAND_NO",    "",     "DEMAND_NO",    "EMMD_",   "",         "DEMAND_NO", false, "",       "",         "",       "RECEIVEDDT", "M"},
        {"EMOA01", "OA", false, "M_OMA",    "RID,ICR",    "RID", "OMA_REF",      "",     "OMA_REF",      "EMOA_",   "",         "OMA_REF",   false, "",       "",         "",       "RECEIVEDDT", "O",       "REPLY_DATE"},
        {"EMDN01", "DN", false, "M_DN",     "RID,ICR",    "RID", "DN_REFNO",     "",     "DN_REFNO",     "EMDNRV_", "",         "DN_REF",    false, "",       "",         "EMRV01", "RECEIVEDDT"},
        {"EMRV01", "RV", false, "M_RV",     "RID,ICR",    "RID", "DN_REFNO",     "",     "DN_REFNO",     "EMDNRV_", "",         "DN_REF",    false, "",       "",         "EMDN01", "RECEIVEDDT"},
        {"AK",     "AK", false, "M_ACK",    "RID,ICR",    "RID", "UMR",          "",     "",             "",        "",         "UMR",       false, "",       "",         "",       "ACK_DATE"},
    };
    // clang-format on
    return types;
}

const QList<MessageType> &messageTypes()
{
    // Cuts off the last entry, so "AK" has to stay at the end of the table.
    static const QList<MessageType> types = archivedTypes().mid(0, archivedTypes().size() - 1);
    return types;
}

const MessageType &messageType(const QString &code)
{
    for (const MessageType &type : archivedTypes())
        if (code == QLatin1String(type.code))
            return type;
    throw Error(QStringLiteral("There is no message type %1.").arg(code));
}

Where MessageType::rows() const
{
    // EMMT01 and EMDL01 both lie in DELTA_CM and need the condition on MSG_ID; for the other types
    // it stays empty.
    return sharesTables() ? Where {{"MSG_ID", code}} : Where();
}

QString MessageType::tableOf(const char *name) const
{
    return QLatin1String(sharesTables() ? "DELTA_" : "M_") + name;
}

const MessageType *answeredType(const QString &indicator)
{
    // Without the test for a first character, an empty indicator would match EMCM01, the first
    // type that has none.
    for (const MessageType &type : messageTypes())
        if (*type.indicator && indicator == QLatin1String(type.indicator))
            return &type;
    return nullptr;
}

Where MessageKey::where() const
{
    // For "RID,ICR" the first value is compared with RID and the second with ICR. A value that is
    // absent is passed as an invalid QVariant, as value(i) does not fail beyond the end.
    const QStringList columns = QString(messageType(type).key).split(',');
    Where where;
    for (int i = 0; i < columns.size(); ++i)
        where.is(columns.at(i), values.value(i));
    return where;
}

Row MessageKey::header() const
{
    return selectRow(messageType(type).table, where());
}

QString MessageKey::table(const char *name) const
{
    return messageType(type).tableOf(name);
}

// The columns come from the first message alone, so the list must not be empty and its messages
// must have the same key columns.
Where MessageKey::anyOf(const QList<MessageKey> &messages)
{
    QList<QVariantList> keys;
    for (const MessageKey &message : messages)
        keys << message.values;
    return Where().in(QString(messageType(messages.first().type).key).split(','), keys);
}

// The names of total locks are built from this text, so programs exclude each other only while
// they all form it alike.
QString MessageKey::text() const
{
    QStringList texts;
    for (const QVariant &value : values)
        texts << value.toString();
    return texts.join(';');
}

// The row must carry the type's key columns; TakeTotalLocks therefore has its UPDATE return them.
MessageKey MessageKey::of(const QString &type, const Row &header)
{
    MessageKey key {type, {}};
    for (const QString &column : QString(messageType(type).key).split(','))
        key.values << header.value(column);
    return key;
}

// RID, ICR, SID and REF_NO have the same name in the log as in the header tables.
static QString logColumn(const QString &keyColumn)
{
    return keyColumn == "UMR" ? "UXR" : keyColumn == "ID" ? "REF_NO" : keyColumn;
}

MessageKey MessageKey::ofLog(const Row &entry)
{
    MessageKey key {entry.text("MSG_ID"), {}};
    for (const QString &column : QString(messageType(key.type).key).split(',')) {
        // An ID is read from the text in REF_NO: "42" becomes the number 42, and text that is no
        // number becomes 0.
        const QString text = entry.text(logColumn(column));
        key.values << (column == "ID" ? QVariant(text.toInt()) : QVariant(text));
    }
    return key;
}

Where MessageKey::inLog(const QList<MessageKey> &messages)
{
    QStringList columns {"MSG_ID"};
    for (const QString &column : QString(messageType(messages.first().type).key).split(','))
        columns << logColumn(column);
    // Each entry starts with the type to match MSG_ID, and the values follow as text: amendment 42
    // is sought as MSG_ID "EMMT01" and REF_NO "42".
    QList<QVariantList> logged;
    for (const MessageKey &message : messages) {
        logged << QVariantList {message.type};
        for (const QVariant &value : message.values)
            logged.last() << value.toString();
    }
    return Where().in(columns, logged);
}
