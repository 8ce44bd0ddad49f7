/*
 * Lets the user pick criteria in a dialog, reads the matching entries together with their
 * manifests, and shows them as a paged report in the preview. Two constant records hold what
 * differs between the reports, from captions and SQL to the function that prints the rows, and one
 * window class serves both. Printing reads the rows, looks whether the archive holds more for the
 * same dates, sets up the page header and then hands the rows over. Both print functions find
 * their groups by comparing neighbouring rows, so they depend on the record's sort order. They
 * share one string with the page header, which must be set before a line is printed.
 */
#include "vexo/reports/activity.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/guard.h"
#include "commkit/preview.h"
#include "commkit/searchbox.h"
#include "platform/data/archive.h"
#include "platform/ui/typedtext.h"
#include "vexo_comm/codes.h"
#include "vexo_comm/vexo_common.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

const Texts texts("activity.lng");

struct Column
{
    const char *caption;
    // Header captions and body lines both take their widths from here, which keeps them in line.
    double width;
};

struct Activity
{
    const char *name; // what "%" stands for in those of its controls
    const char *window, *title, *none; // caption, heading, and what is said when nothing was found
    const char *dates; // caption of the first criterion
    const char *date; // its column
    // Has to end inside a WHERE clause, since print() appends the criteria with AND and the order
    // after them.
    const char *sql; // with the manifest's columns
    // Must bring the rows of a group together: by UMR for printSent, by RID for printAcknowledged.
    const char *order;
    // A SELECT that names its date HAPPENED, because reachesArchive wraps it and filters on that
    // column.
    const char *archived; // when that happened of which the archive knows
    QList<Column> columns;
    // Keeps in `overleaf` which manifest or company goes on, should the next line begin a page.
    void (*print)(Report &out, const Activity &activity, const Rows &rows, QString &overleaf);
};

// Year first, as the date fields are filled; printed dates go through day(), so 2024/03/05 here is
// 05/03/2024 on paper.
QString today()
{
    return QDate::currentDate().toString("yyyy/MM/dd");
}

QString day(const QVariant &moment)
{
    // A null moment becomes an invalid QDateTime, whose text is empty, so the cell stays blank.
    return moment.toDateTime().toString("dd/MM/yyyy");
}

// Values are matched to columns by position, so there may be fewer of them than columns but not
// more.
void printLine(Report &out, const Activity &activity, const QStringList &values, unsigned look = Report::Open)
{
    QList<Report::Cell> cells;
    for (qsizetype i = 0; i < values.size(); ++i)
        cells << Report::Cell {{}, values[i], activity.columns[i].width, look};
    out.row(cells);
}

QString vesselOf(const Row &row)
{
    return row.isNull("VESSEL_ID") ? row.text("VESSEL_NAME") : row.text("VESSEL_ID");
}

// The manifest's details stand in its first line, and every other manifest on grey.
void printSent(Report &out, const Activity &activity, const Rows &rows, QString &overleaf)
{
    QString umr;
    bool grey = false;
    for (const Row row : rows) {
        // Right only while the rows are sorted by UMR; a manifest whose rows were scattered would
        // be printed as several.
        const bool first = row.text("UMR") != umr;
        // The empty initial UMR keeps the first manifest plain: rows of A, A, B, C come out plain,
        // plain, grey, plain.
        if (first && !umr.isEmpty())
            grey = !grey;
        umr = row.text("UMR");
        // Set before the line is printed, as that line may start a page. A manifest's first line
        // shows its UMR itself and needs no reminder in the header.
        overleaf = first ? QString() : umr;
        // The third and fourth characters tell the type: "EMDR01" gives "DR".
        QStringList line {first ? umr : QString(), day(row.value("TXMISSIONDT")), row.text("MSG_ID").mid(2, 2)};
        if (first)
            line << row.text("MFT_REF_NO") << vesselOf(row) << row.text("IO_BOUND") << day(row.value("SHIP_DATE"))
                 << row.text("MODIFIEDUID");
        // A later line of a manifest has just three values; empty ones fill it up to the full
        // eight columns, so its shading spans the same width as the first line's.
        line.resize(activity.columns.size());
        printLine(out, activity, line, Report::Open | (grey ? Report::Shaded : Report::Plain));
    }
    // The totals belong to no manifest, should they land on a new page. The number counts
    // messages, not manifests.
    overleaf.clear();
    out.gap(8);
    out.row(
        {{{}, texts("CAP_TOT_SUBM", rows.size()), 1, Report::Open | Report::Bold}, {{}, texts("CAP_LEGEND"), 2, Report::Open}});
}

void printAcknowledged(Report &out, const Activity &activity, const Rows &rows, QString &overleaf)
{
    // Lines printed for the current company; zero means that the next row opens a new one.
    int ofCompany = 0;
    for (int i = 0; i < rows.size(); ++i) {
        const Row row = rows[i];
        // The company table is joined with LEFT JOIN, so the name may be null; the ID then stands
        // in for it.
        const QString company = row.isNull("NAME") ? row.text("RID") : row.text("NAME");
        if (!ofCompany)
            out.heading(company, Report::Open | Report::Heading);
        // The old count decides: at 0 the heading has just named the company, from 1 on the page
        // header has to repeat it.
        overleaf = ofCompany++ ? company : QString();
        printLine(out, activity,
            {day(row.value("ACK_DATE")), row.text("UMR"), vesselOf(row), row.text("MFT_REF_NO"), row.text("IO_BOUND"),
                day(row.value("SHIP_DATE")), row.text("MODIFIEDUID")});
        // The end of the list is tested first, so that the row after the last is not touched.
        // Companies are told apart by RID, since two may share a name.
        if (i + 1 == rows.size() || rows[i + 1].text("RID") != row.text("RID")) {
            // Needed for a company with a single line too, whose subtotal may be the first thing
            // on a page.
            overleaf = company;
            // Hands out the count and sets it back to 0 in one step, which makes the next row
            // print a heading. RIDs X, X, Y give subtotals 2 and 1 and a total of 3.
            out.row(
                {{{}, texts("CAP_SUB_TOTAL", std::exchange(ofCompany, 0)), 1, Report::Open | Report::Bold | Report::Underlined}});
            overleaf.clear();
            out.gap(8);
        }
    }
    out.row({{{}, texts("CAP_TOTAL", rows.size()), 1, Report::Open | Report::Bold}});
}

// An acknowledgement without a company record stays in, one without its manifest drops out. The
// archive query therefore covers two cases: the acknowledgement itself is found only there, or it
// is still here but its manifest is only there.
const Activity transactions {"Txn", "CAP_VEXO_TRPT", "CAP_TXN_TITLE", "MSG_NO_REC", "CAP_TXN_DATE", "M_ACK.ACK_DATE",
    "SELECT M_ACK.RID, M_ACK.UMR, M_ACK.ACK_DATE, CMPY.NAME, M_CM.MFT_REF_NO, M_CM.VESSEL_ID, M_CM.VESSEL_NAME, M_CM.IO_BOUND,"
    " M_CM.SHIP_DATE, M_CM.MODIFIEDUID FROM M_ACK JOIN M_CM ON M_CM.UMR = M_ACK.UMR"
    " LEFT JOIN CMPY ON CMPY.SID = M_ACK.RID WHERE M_ACK.VERSION = 1",
    "M_ACK.RID, M_ACK.ACK_DATE, M_ACK.UMR",
    "SELECT ACK_DATE AS HAPPENED FROM ARCHIVE.M_ACK A"
    " WHERE VERSION = 1 AND NOT EXISTS (SELECT 1 FROM M_ACK WHERE M_ACK.RID = A.RID AND M_ACK.ICR = A.ICR)"
    " UNION ALL SELECT ACK_DATE FROM M_ACK JOIN ARCHIVE.M_CM C ON C.UMR = M_ACK.UMR"
    " WHERE M_ACK.VERSION = 1 AND NOT EXISTS (SELECT 1 FROM M_CM WHERE M_CM.UMR = C.UMR)",
    {{"CAP_TXN_DATE", 1.1}, {"CAP_UMR", 1.2}, {"CAP_VESSEL", 2.4}, {"CAP_MFT_REF_NO", 1.6}, {"CAP_IO_BOUND", 0.7},
        {"CAP_SHIP_DATE", 1}, {"CAP_USER", 1.2}},
    printAcknowledged};

// The folder is tested with EXISTS, not joined, so a message filed more than once still gives one
// row. Entries drop out when their manifest is in the archive alone, which is what the second
// query looks for.
const Activity auditLog {"Audit", "CAP_VEXO_ALOG", "CAP_LOG_TITLE", "MSG_NO_RECORD", "CAP_SENT_DATE", "MSG_LOG.TXMISSIONDT",
    "SELECT MSG_LOG.MSG_ID, MSG_LOG.TXMISSIONDT, M_CM.UMR, M_CM.MFT_REF_NO, M_CM.VESSEL_ID, M_CM.VESSEL_NAME, M_CM.IO_BOUND,"
    " M_CM.SHIP_DATE, M_CM.MODIFIEDUID FROM MSG_LOG JOIN M_CM ON M_CM.UMR = MSG_LOG.UXR"
    " WHERE EXISTS (SELECT 1 FROM MSG_FLDR WHERE MSG_FLDR.UR = MSG_LOG.UR AND FLDR_CODE = 'SENTBOX')",
    "M_CM.UMR, MSG_LOG.TXMISSIONDT",
    "SELECT TXMISSIONDT AS HAPPENED FROM MSG_LOG JOIN ARCHIVE.M_CM C ON C.UMR = MSG_LOG.UXR"
    " WHERE NOT EXISTS (SELECT 1 FROM M_CM WHERE M_CM.UMR = C.UMR)",
    {{"CAP_UMR", 1.2}, {"CAP_SENT_DATE", 1}, {"CAP_MSG_TYPE", 0.7}, {"CAP_MFT_REF_NO", 1.6}, {"CAP_VESSEL", 2.4},
        {"CAP_IO_BOUND", 0.7}, {"CAP_SHIP_DATE", 1}, {"CAP_USER", 1.2}},
    printSent};

// What lies in the archive alone is in none of these reports.
bool reachesArchive(const Activity &activity, const QDate &from, const QDate &to)
{
    if (!Archive::exists())
        return false;
    // Just the activity's own dates are applied, not the other criteria, so a hit means that the
    // archive has something from that time, not that it would match the search.
    const Where then = Where().compare("HAPPENED", ">=", clockTime(from)).until("HAPPENED", to);
    // The wrapping SELECT lets one condition cover both halves of a UNION; a single row is enough
    // for the answer.
    const QString sql = QStringLiteral("SELECT 1 FROM (%1) E").arg(activity.archived) + then.clause() + " LIMIT 1";
    try {
        const Archive archive;
        return !Connection::instance().read(sql, then.values()).isEmpty();
    } catch (const Error &) { // what can't be read isn't listed either
        return true;
    }
}

// Both windows ask the same, but for the first range of dates.
std::vector<Criterion> criteriaOf(const Activity &activity)
{
    // The "%" in each control is replaced by the activity's name in the window's constructor. A
    // range is reached through two controls with From and To added, as in "dtmpkrTxnDateFrom".
    return {
        {"dtmpkr%Date", activity.dates, activity.date, Find::Range, "", 0, false, 6},
        {"dtmpkr%ShipDate", "CAP_FIND_SHIP_DATE", "M_CM.SHIP_DATE", Find::Range, "", 0, false, 6},
        {"edt%SenderID", "CAP_SID", "M_CM.SID", Find::Pattern},
        {"edt%UMR", "CAP_UMR", "M_CM.UMR", Find::Pattern},
        {"cmbx%Statement", "CAP_STATEMENT", "M_CM.STATEMENT", Find::Code, "STATEMENT"},
        {"cmbx%TxprtMode", "CAP_TXPRT_MODE", "M_CM.TXPRT_MODE", Find::Code, "TXPRT_MODE"},
        {"edt%ManRefNo", "CAP_FIND_MFT_REF_NO", "M_CM.MFT_REF_NO", Find::Pattern},
        {"edt%VesselID", "CAP_VESSEL_ID", "M_CM.VESSEL_ID", Find::Pattern},
        {"edt%CallSign", "CAP_CALL_SIGN", "M_CM.CALL_SIGN", Find::Pattern},
        {"edt%VesselName", "CAP_VESSEL_NAME", "M_CM.VESSEL_NAME", Find::Pattern},
        {"cmbx%IOBound", "CAP_IO_BOUND", "M_CM.IO_BOUND", Find::Code, "IO_BOUND"},
    };
}

class ActivityWindow : public QDialog
{
public:
    ActivityWindow(const Activity &activity, QWidget *parent);

private:
    // For "Txn", "btn%RptPrint" becomes "btnTxnRptPrint".
    QString control(const char *pattern) const { return QString(pattern).replace('%', m_activity.name); }
    QString text(const char *field) const { return m_box->text(control(field)); }
    void reset();
    void print();

    // A reference, so the record must outlive the window; both records are constants of this file.
    const Activity &m_activity;
    QList<QByteArray> m_names; // of the fields, for as long as the box lives
    SearchBox *m_box;
};

ActivityWindow::ActivityWindow(const Activity &activity, QWidget *parent) : QDialog(parent), m_activity(activity)
{
    setObjectName("frmActivity");
    setWindowTitle(texts(activity.window));
    auto *layout = new QVBoxLayout(this);
    std::vector<Criterion> criteria = criteriaOf(activity);
    // The criterion holds a bare pointer to the name, so the bytes are kept in m_names. The list
    // may grow meanwhile: moving a QByteArray leaves its buffer in place.
    for (Criterion &criterion : criteria)
        criterion.control = m_names.emplace_back(control(criterion.control).toLatin1()).constData();
    m_box = new SearchBox({.criteria = criteria, .find = "", .reset = ""}, texts, voyageCodes);
    layout->addWidget(m_box);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Close);
    buttons->button(QDialogButtonBox::Close)->setObjectName(control("btn%RptClose"));
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    const auto button = [&](const char *name, auto run) {
        QPushButton *button = addButton(buttons, control(name).toLatin1());
        // The member pointer is captured by value, because the click comes long after the
        // constructor's locals are gone.
        connect(button, &QPushButton::clicked, this, [this, run] { guarded([&] { (this->*run)(); }); });
        return button;
    };
    QPushButton *print = button("btn%RptPrint", &ActivityWindow::print);
    button("btn%RptReset", &ActivityWindow::reset);
    layout->addWidget(buttons);
    print->setDefault(true); // Enter in a field prints
    setMinimumWidth(620);
    applyCaptions(this);
    reset();
}

void ActivityWindow::reset()
{
    // Comes first, so that today's dates are still in the fields afterwards.
    m_box->reset();
    for (const char *date : {"dtmpkr%DateFrom", "dtmpkr%DateTo"})
        m_box->setText(control(date), today());
}

void ActivityWindow::print()
{
    for (const char *date : {"dtmpkr%DateFrom", "dtmpkr%DateTo"}) // the one range that is always asked for
        if (text(date).isEmpty())
            m_box->setText(control(date), today());
    // Read after the empty dates were filled, so that the defaults become part of the condition.
    // Hidden companies are left out whatever sender was asked for.
    const Where where = m_box->search().where.notIn("M_CM.SID", Host::instance().data->hiddenCompanies("VEXO"));
    const auto date = [this](const char *field) { return dateFromText(text(field)); };
    const QDate from = date("dtmpkr%DateFrom"), to = date("dtmpkr%DateTo"), shipTo = date("dtmpkr%ShipDateTo");
    // An invalid QDate sorts before any valid one, so an open start of the shipping range passes.
    // With just an earlier end given for the first range, its start has become today and the range
    // is refused.
    if (from > to || (shipTo.isValid() && date("dtmpkr%ShipDateFrom") > shipTo))
        return ShowMessageC(texts("MSG_INV_DATE_RANGE"));
    // The date range is filled in by now, so there is a condition to follow the AND.
    const Rows rows = Connection::instance().read(m_activity.sql + (" AND " + where.sql()) + " ORDER BY " + m_activity.order,
        where.values(), {"M_CM", "M_ACK", "MSG_LOG", "CMPY"});
    const QString left = reachesArchive(m_activity, from, to) ? texts("MSG_ARCHIVED") : QString();
    // Trimming removes the line break when there is nothing to say about the archive.
    if (rows.isEmpty())
        return ShowMessageC((texts(m_activity.none) + "\n" + left).trimmed());

    // Declared before the report, whose header function refers to it, so that it is destroyed
    // after the report.
    QString overleaf;
    Report report(texts(m_activity.window), true, {10, 10, 10, 10});
    Report::Section section = numberedPages();
    section.header = [&](Report &band, int) {
        band.row({{{}, texts(m_activity.title, day(from), day(to)), 1, Report::Open | Report::Heading},
            {{}, texts("CAP_PRINTED", day(QDate::currentDate())), 0, Report::Open}});
        QStringList captions;
        for (const Column &column : m_activity.columns)
            captions << texts(column.caption);
        printLine(band, m_activity, captions, Report::Open | Report::Bold | Report::Underlined);
        if (!overleaf.isEmpty())
            band.row({{{}, texts("CAP_GOES_ON", overleaf), 1, Report::Open | Report::Bold}});
    };
    // The header has to be in place before the first row is printed.
    report.section(section);
    m_activity.print(report, m_activity, rows, overleaf);
    if (!left.isEmpty())
        report.row({{{}, left, 1, Report::Open}});
    preview(report, this);
}

}

void askTransactions(QWidget *parent)
{
    // The temporary window lives until exec() returns. Printing doesn't close it, so several
    // reports can be made with changed criteria.
    ActivityWindow(transactions, parent).exec();
}

void askAuditLog(QWidget *parent)
{
    ActivityWindow(auditLog, parent).exec();
}
