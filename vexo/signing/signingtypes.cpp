/*
 * Holds what differs between the message types in one table: the tables for progress, the text
 * keys, the columns that fill them and a function for the outbox texts. The functions at the end
 * look up the row by the message's type and fill its texts from the header. Outbox texts are put
 * together in the system's language, while the others take the user's, the caller's or English. A
 * new type needs a row in the table, and an outbox function unless it can share one.
 */
#include "vexo/signing/signingtypes.h"
#include "vexo/message/msgstate.h"

namespace {

const Texts texts("vexo_SignMsg.lng");

// The text for a code, in the system's language; nothing for a code that has none.
QString textFor(const QString &code, std::initializer_list<std::pair<const char *, const char *>> keys)
{
    // Codes must match exactly, case included. An unknown one gives an empty string, so callers
    // can simply add the parts together.
    for (const auto &[value, key] : keys)
        if (code == QLatin1String(value))
            return texts.log(key);
    return {};
}

OutboxTexts manifestTexts(const MessageKey &, const Row &header)
{
    // Only the first character of either column counts.
    const QString mode = header.text("TXPRT_MODE").left(1), bound = header.text("IO_BOUND").left(1);
    OutboxTexts line;
    // MSG_FUNC 9 with STATEMENT 1 gives the text for a fresh manifest, the one for the first
    // statement, then the UMR. A code outside the lists adds nothing, and the UMR part is always
    // there.
    line.subject = textFor(header.text("MSG_FUNC"), {{"9", "STR_OB_SUBJ_FRESH_CM"}, {"4", "STR_OB_SUBJ_AMEND_CM"}})
        + textFor(header.text("STATEMENT"), {{"1", "STR_OB_SUBJ_STAT1"}, {"2", "STR_OB_SUBJ_STAT2"}})
        + texts.log("STR_OB_SUBJ_UMR", header.text("UMR"));

    const char *journey =
        byVehicle(mode, "STR_OB_DTL_VOYAGE", "STR_OB_DTL_TRAIN", "STR_OB_DTL_FLIGHT", "STR_OB_DTL_MAN_REF_NO");
    line.details = texts.log(journey) + header.text("MFT_REF_NO") + "\n";
    // Without a direction the whole line with the date is left out.
    if (!bound.isEmpty())
        line.details += textFor(bound, {{"I", "STR_OB_DTL_ARRIVAL"}, {"O", "STR_OB_DTL_DEPART"}})
            + header.toDateTime("SHIP_DATE").toString("yyyy/MM/dd") + "\n";
    // The ID goes before the name, and the call sign is given only beside the name. With neither
    // ID nor name the details end after the lines above.
    if (isShip(mode)) {
        if (!header.text("VESSEL_ID").isEmpty())
            line.details += texts.log("STR_OB_DTL_VESSEL_ID") + header.text("VESSEL_ID");
        else if (!header.text("VESSEL_NAME").isEmpty())
            line.details += texts.log("STR_OB_DTL_VESSEL_NAME") + header.text("VESSEL_NAME") + texts.log("STR_OB_DTL_CALL_SIGN")
                + header.text("CALL_SIGN");
    }
    return line;
}

OutboxTexts carrierTexts(const MessageKey &, const Row &header)
{
    return {textFor(header.text("MSG_FUNC"), {{"9", "STR_OB_SUBJ_FRESH_CI"}, {"4", "STR_OB_SUBJ_AMEND_CI"}}),
        texts.log("STR_OB_DTL_SID_CI") + header.text("SID") + texts.log("STR_OB_DTL_MSN_CI") + header.text("SEQUENCE")};
}

OutboxTexts responseTexts(const MessageKey &, const Row &header)
{
    // Stripped, so that a UMR of mere blanks adds no line below.
    const QString kind = header.text("RESPONSE_IND"), umr = strip(header.text("UMR"));
    OutboxTexts line;
    // Whatever is not 9 counts as an amendment here, while manifestTexts() and carrierTexts() ask
    // for 4.
    line.subject = texts.log(header.text("MSG_FUNC") == "9" ? "STR_OB_SUBJ_FRESH_QR" : "STR_OB_SUBJ_AMEND_QR")
        + textFor(kind, {{"M", "STR_OB_SUBJ_QR_MD"}, {"O", "STR_OB_SUBJ_QR_OMA"}, {"Q", "STR_OB_SUBJ_QR_GQ"}});
    const QString label =
        textFor(kind, {{"M", "STR_OB_DTL_QR_MD_REF_NO"}, {"O", "STR_OB_DTL_QR_OMA_REF_NO"}, {"Q", "STR_OB_DTL_QR_GQ_REF_NO"}});
    // The reference depends on its label: for a kind outside M, O and Q it is left out too.
    if (!label.isEmpty())
        line.details = label + header.text("REF_NO");
    if (!umr.isEmpty())
        line.details += "\r\n" + texts.log("STR_OB_DTL_QR_UMR") + umr;
    return line;
}

OutboxTexts receiptTexts(const MessageKey &, const Row &header)
{
    return {texts.log(header.text("MSG_FUNC") == "9" ? "STR_OB_SUBJ_FRESH_ACKDR" : "STR_OB_SUBJ_AMEND_ACKDR"),
        texts.log("STR_OB_DTL_MS_DN_REF_NO") + header.text("REF_NO")};
}

// The sender stands in a column of its own; the details begin behind it.
OutboxTexts amendmentTexts(const MessageKey &message, const Row &header)
{
    // Two types share this function, and the message's type alone decides between the wording for
    // a deletion and that for an amendment.
    const bool deletion = message.type == "EMDL01";
    // The flag asks for the system's language, as messageSubject() shows; the marker sought below
    // must be in the same language to be found.
    QString details = aVexo_common->GetEMMADetailsFromDataSet(header, true);
    const QString behindSender = texts.log("STR_OB_SUBJ_MT_REMOVE_SID");
    // Cuts what stands before the marker and keeps the marker itself. If it is missing (-1) or
    // already at the start (0), the details stay whole.
    if (const qsizetype at = details.indexOf(behindSender); at > 0)
        details.remove(0, at);
    return {texts.log(deletion ? "STR_OB_SUBJ_DELBL_UMR" : "STR_OB_SUBJ_MT_UMR") + header.text("UMR")
            + texts.log(deletion ? "STR_OB_SUBJ_DELBL_VERSION" : "STR_OB_SUBJ_MT_VERSION") + header.text("VERSION"),
        details};
}

// clang-format off
constexpr SigningType types[] {
    // code     progress counts                     in use              by              mail subject     by              related  reference     sent   declares
    {"EMCM01", {"M_MASTER", "M_CNSGNT"},            "MSG_CM_LOCKED",    "UMR",          "STR_CM_SUBJ",    "UMR",          "UMR",   "MFT_REF_NO", true,  true,  manifestTexts},
    {"EMMT01", {"DELTA_MASTER", "DELTA_CNSGNT"},    "MSG_MT_LOCKED",    "UMR",          "STR_MT_SUBJ",    "UMR,VERSION",  "UMR",   "ID",         false, true,  amendmentTexts},
    {"EMDL01", {"DELTA_MASTER"},                    "MSG_DELBL_LOCKED", "UMR",          "STR_BELBL_SUBJ", "UMR,VERSION",  "UMR",   "ID",         false, true,  amendmentTexts},
    {"EMCI01", {},                                  "MSG_CI_LOCKED",    "SID,SEQUENCE", "STR_CI_SUBJ",    "SID,SEQUENCE", "",      "SEQUENCE",   false, true,  carrierTexts},
    {"EMQR01", {},                                  "MSG_QR_LOCKED",    "REF_NO",       "STR_QR_SUBJ",    "REF_NO",       "UMR",   "REF_NO",     false, true,  responseTexts},
    {"EMDR01", {},                                  "MSG_ACKDR_LOCKED", "REF_NO",       "STR_ACKDR_SUBJ", "REF_NO",       "",      "REF_NO",     false, false, receiptTexts},
};
// clang-format on

QVariantList valuesOf(const Row &header, const char *columns)
{
    // "UMR,VERSION" gives two values in that order, which must be the order of the placeholders in
    // the text. The names are split at the bare comma, so the table must not put blanks around it.
    QVariantList values;
    for (const QString &column : QString(columns).split(','))
        values << header.value(column);
    return values;
}

}

// The reference is to the constant table, so it may be kept. An unknown code throws, and callers
// need no check of their own.
const SigningType &signingType(const QString &code)
{
    for (const SigningType &type : types)
        if (code == QLatin1String(type.code))
            return type;
    throw texts.error("ERR_ACCIGN_CODE", code);
}

QString lockedText(const MessageKey &message, const Row &header)
{
    const SigningType &type = signingType(message.type);
    // Whoever holds the lock comes after the columns: the third value for EMCI01, which has two,
    // and the second for the other types.
    return texts.in(gsUserLang, type.inUse, valuesOf(header, type.inUseBy) + QVariantList {whoHasIt(header.text("LOCK_USR"))});
}

QString messageSubject(const MessageKey &message, const Row &header, const QString &language)
{
    const SigningType &type = signingType(message.type);
    // Both amendment types are known by their shared function. Their subject in the table is not
    // used here, but mailSubject() does use it.
    if (type.outboxTexts == amendmentTexts)
        return aVexo_common->GetEMMADetailsFromDataSet(header, sameText(language, gsSysLang));
    return texts.in(language, type.subject, valuesOf(header, type.subjectBy));
}

QString mailSubject(const MessageKey &message, const Row &header)
{
    const SigningType &type = signingType(message.type);
    // English whatever the language of the user or the system, and from the table for amendments
    // as well.
    return texts.in("en", type.subject, valuesOf(header, type.subjectBy));
}
