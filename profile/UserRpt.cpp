/*
 * Lays out the given users as a table, one row for each, with a count at the end, and shows it in
 * the preview. The title and column heads are made by a callback of the section, which has to be
 * set before the section is added.
 */
#include "profile/UserRpt.h"
#include "commkit/common.h"
#include "commkit/preview.h"

QString maskedIdentity(const QString &number)
{
    // The result starts with four asterisks whatever the length. For a number of four characters
    // or fewer mid() returns nothing, so "AB12" and an empty number both print as "****".
    return "****" + number.mid(4);
}

void CreateUserRpt(const Rows &users)
{
    static const Texts texts("UserRpt.lng");
    if (users.isEmpty())
        return;
    Report report(texts("CAP_RPT_TITLE"), true);
    Report::Section section = numberedPages(CurrentDT().toString("yyyy/MM/dd HH:mm:ss"));
    section.header = [](Report &band, int) {
        band.row({{{}, texts("CAP_RPT_TITLE"), 1, Report::Title | Report::Open}});
        band.row({{{}, texts("CAP_UID"), 2, Report::Shaded | Report::Bold},
            {{}, texts("CAP_NAME"), 4, Report::Shaded | Report::Bold}, {{}, texts("CAP_HKID"), 2, Report::Shaded | Report::Bold},
            {{}, texts("CAP_JOBTITLE"), 4, Report::Shaded | Report::Bold}});
    };
    report.section(section);
    // The widths 2, 4, 2 and 4 must match those of the column heads above, or the columns no
    // longer line up.
    for (const Row user : users)
        report.row({{{}, user.text("UID"), 2}, {{}, user.text("NAME"), 4}, {{}, maskedIdentity(user.text("HKID")), 2},
            {{}, user.text("JOBTITLE"), 4}});
    report.row({{{}, texts("CAP_COUNT", users.size()), 1, Report::Open}});
    preview(report, Host::instance().explorer ? Host::instance().explorer->window() : nullptr);
}
