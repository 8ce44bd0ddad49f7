#include "profile/CmpyRpt.h"
#include "commkit/common.h"
#include "commkit/modulepage.h"
#include "commkit/preview.h"
#include "profile/profilewindow.h"

namespace {

const Texts texts("CmpyRpt.lng");
const Texts captions("frmContact.cap"); // the fields are called as in the window

struct Line
{
    const char *label, *column;
    bool companyOnly = false;
};
constexpr Line lines[] = {{"lblSID", "SID"}, {"lblEGMSID", "EGMSID"}, {"lblAddr1", "ADDR1"}, {"lblAddr2", "ADDR2"},
    {"lblAddr3", "ADDR3"}, {"lblCity", "CITY"}, {"lblTel", "TEL"}, {"lblFax", "FAX"}, {"lblBRNo", "BRNO"},
    {"lblBranchNo", "BRANCHNO", true}, {"lblEmail", "EMAIL"}, {"lblPOP3Server", "POP3SERVER", true},
    {"lblPOP3ACName", "POP3ACNAME", true}, {"lblCAID", "SIGNCA", true}, {"lblSN", "SIGNSN", true}};

void print(const QString &sid, bool isCompany)
{
    requireRight(isCompany ? GeneralRight::Companies : GeneralRight::Partners);
    const Row company = selectRow("CMPY", {{"SID", sid}});
    if (!company.exists())
        throw texts.error("MSG_GONE", sid);
    Report report(texts(isCompany ? "CAP_CMPY" : "CAP_TP", company.text("NAME")));
    report.section(numberedPages(company.text("NAME")));
    report.headingRow({{{}, report.title(), 1, Report::Title | Report::Open},
        {{}, texts("CAP_PRINTED", CurrentDT().toString("yyyy/MM/dd")), 0, Report::Open}});
    QList<Report::Cell> row;
    for (const Line &line : lines)
        if (isCompany || !line.companyOnly) {
            row << Report::Cell {captions(line.label), company.text(line.column)};
            if (row.size() == 2)
                report.row(std::exchange(row, {}));
        }
    if (!isCompany)
        row << Report::Cell {captions("lblVerMsg"), texts(company.toBool("VERMSG") ? "CAP_VERMSG_ON" : "CAP_VERMSG_OFF")};
    if (!row.isEmpty())
        report.row(row);
    if (isCompany)
        printParts(report, sid);
    preview(report, Host::instance().explorer ? Host::instance().explorer->window() : nullptr);
}

}

void CreateCompanyRpt(const QString &sid)
{
    print(sid, true);
}

void CreateTradePartnerRpt(const QString &sid)
{
    print(sid, false);
}
