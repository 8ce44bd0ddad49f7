/*
 * Prints a message's change log and ends in the preview. A header band, set on the numbered pages,
 * carries the column captions; then each log record gives one row of values, a row of remarks and
 * a gap. Header and value row repeat the same widths, 2, 3, 2, 5 and 2, so a column changed in one
 * has to be changed in the other.
 */
#include "vexo/entry/vexo_AdvPropRpt.h"
#include "commkit/preview.h"
#include "vexo/message/msgcolumns.h"

static const Texts texts("vexo_AdvPropRpt.lng");

void CreateRptLogst(const DataSet &log, const QString &umr, QWidget *owner)
{
    Report report((texts("CAP_TITLE") + " " + umr).trimmed(), true, {12.7, 12.7, 12.7, 12.7});
    Report::Section pages = numberedPages();
    // The time is taken once, when the lambda is made, so the header shows the same time however
    // often it is drawn.
    pages.header = [umr, printed = GetDateTime(CurrentDT())](Report &band, int) {
        band.row({{{}, texts("CAP_TITLE"), 2, Report::Heading | Report::Shaded},
            {{}, texts("CAP_PRINTED", printed), 1, Report::ToRight | Report::Shaded}});
        band.row({{{}, texts("CAP_LOG_DATE"), 2, Report::Bold}, {{}, texts("CAP_UID"), 3, Report::Bold},
            {{}, texts("CAP_SEQ_NO"), 2, Report::Bold}, {{}, texts("CAP_MSG_ID"), 5, Report::Bold},
            {{}, texts("CAP_MSG_FUNC"), 2, Report::Bold}});
        band.row({{{}, texts("CAP_UMR", umr), 1, Report::Open}});
    };
    report.section(pages);
    if (log.isEmpty())
        report.row({{{}, texts("CAP_EMPTY"), 1, Report::Open}});
    for (int row = 0; row < log.recordCount(); ++row) {
        report.row(
            {{{}, dateText(log.value("LOG_DATE", row)), 2}, {{}, log.text("UID", row), 3}, {{}, log.text("SEQ_NO", row), 2},
                {{}, aVexo_common->GetMsgName(log.text("MSG_ID", row)), 5}, {{}, functionText(log.text("MSG_FUNC", row)), 2}});
        report.row({{texts("CAP_REMARKS"), log.text("REMARKS", row)}});
        report.gap(6);
    }
    preview(report, owner);
}
