// What is offered to other modules, and nothing in this program calls.
#include "commkit/CustDialogs.h"
#include "vexo_comm/vexo_common.h"

#include <QRegularExpression>

static const Texts texts("vexo_common.lng");

void TVexo_common::UpdateMsgFldr(int UR, const QString &folder, const Fields &fields)
{
    updateData("MSG_FLDR", fields, {{"UR", UR}, {"FLDR_CODE", folder}});
}

void TVexo_common::DeleteMsgFldr(int UR, const QString &folder)
{
    deleteData("MSG_FLDR", {{"UR", UR}, {"FLDR_CODE", folder}});
}

// The two types whose key is ID get an empty string, as no id is among the arguments.
QString TVexo_common::GetRefKey(const QString &msgType, const QString &SID, const QString &UMR, const QString &refNo) const
{
    if (msgType == "EMCM01")
        return UMR;
    if (msgType == "EMCI01")
        return SID;
    return msgType == "EMMT01" || msgType == "EMDL01" ? QString() : refNo;
}

QString TVexo_common::GetEMMADetailsFromURNo(int UR, bool sysLang) const
{
    // For EMMT01 and EMDL01 the log keeps the DELTA_CM id in REF_NO, so UR should name an entry of
    // one of these.
    const Row entry = selectRow("MSG_LOG", {{"UR", UR}});
    return GetEMMADetailsFromDataSet(selectRow("DELTA_CM", {{"ID", entry.text("REF_NO").toInt()}}), sysLang);
}

QString TVexo_common::GetTxprtCode(const QString &text, bool sysLang) const
{
    // Searches backwards by producing the text of each code, so sysLang must be the same as when
    // the text was made. An unknown text gives an empty code.
    for (const char *code : {"1", "2", "4", "8"})
        if (text == GetTxprtText(code, sysLang))
            return code;
    return {};
}

QString TVexo_common::GetIOBoundCode(const QString &text, bool sysLang) const
{
    for (const char *code : {"O", "I"})
        if (text == GetIOBoundText(code, sysLang))
            return code;
    return {};
}

bool TVexo_common::IsValidDecFormat(
    const QString &number, const QString &caption, int intDigits, int decDigits, bool allowNegative) const
{
    // With 3 and 2 digits "123.45", ".5", "5." and an empty text pass, while "1234" and "1.234" do
    // not. A mismatch throws, so the function never returns false.
    const QString format = QStringLiteral("\\A[+%1]?\\d{0,%2}(\\.\\d{0,%3})?\\z");
    if (!QRegularExpression(format.arg(allowNegative ? "-" : "").arg(intDigits).arg(decDigits)).match(number).hasMatch())
        throw texts.error("MSG_DEC_FORMAT", caption, intDigits, QString(decDigits, '9'));
    return true;
}

// The first 13 characters are weighted from 14 down to 2. A sum of 25 leaves 3 and gives "8";
// remainders 0 and 1 would give 11 and 10, so letters stand for them.
QString GetUMRCheckDigit(const QString &UMR)
{
    int sum = 0;
    for (int i = 0; i < qMin<qsizetype>(13, UMR.size()); ++i)
        sum += Get36(UMR.at(i)) * (14 - i);
    const int rest = sum % 11;
    return rest == 0 ? "B" : rest == 1 ? "A" : QString::number(11 - rest);
}

bool ChkAlphaNumberic(const QString &text, const QString &caption)
{
    // A blank stands in for an empty text, because back() needs a character.
    const QChar last = text.isEmpty() ? QChar(' ') : text.back();
    if (last == ' ' || last.unicode() > 127 || last.isLetterOrNumber())
        return true;
    MessageDlgC(texts("MSG_INVALID_ALPHANUM", "'" + text + "'", caption), mtError);
    return false;
}
