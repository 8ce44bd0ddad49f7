/*
 * Picks the printing function by the type of the first message and gives it all headers in one
 * Report, while a type without an entry goes to CreateRptCM with the first message alone.
 */
#include "vexo/reports/vexo_RptSelect.h"
#include "vexo/message/msgsubject.h"
#include "vexo/reports/reports.h"
#include "vexo/reports/vexo_mainPrintOpt.h"
#include "vexo/reports/vexo_RptCommon.h"

void SelectReport(const QList<MessageKey> &messages, QWidget *parent)
{
    static const QHash<QString, void (*)(Report &, const Rows &)> reports {{"EMCI01", printCarriers}, {"EMDL01", printDeletions},
        {"EMQR01", printResponses}, {"EMDR01", printAcknowledgements}, {"EMQU01", printQueries}, {"EMMD01", printDemands},
        {"EMOA01", printAdvices}, {"EMDN01", printNotices}, {"EMRV01", printVouchers}};
    if (messages.isEmpty())
        return;
    const MessageType &type = messageType(messages.first().type);
    const auto print = reports.value(type.code);
    if (!print)
        return CreateRptCM(messages.first(), parent);
    const Rows headers = headersOf(messages);
    // Counted after headersOf has dropped duplicates, so one message listed twice still gets its
    // own title.
    Report report(headers.size() == 1 ? messageTitle(type.code, headers.first()) : aVexo_common->GetMsgName(type.code));
    print(report, headers);
    preview(report, parent);
}
