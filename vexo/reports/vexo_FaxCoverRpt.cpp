// The page that is faxed to the customs service before the papers of a manifest.

#include "commkit/captions.h"
#include "platform/ui/memo.h"
#include "vexo/reports/covers.h"
#include "vexo/reports/vexo_RptCommon.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QVBoxLayout>

namespace {

const Texts texts("vexo_FaxCoverRpt.lng");

// Control names are the only link to the code below: printSheet and CreateRptFaxCover read and
// fill fields by these strings, and the documents table repeats those of the check boxes. A
// renamed control has to be renamed there too. Given spans make up twelve in a line, as 8 + 4 or 4
// + 4 + 4.
constexpr FieldSpec fields[] = {
    {.control = "gpbxFrom", .kind = FieldKind::Group},
    {.control = "edtFrom", .kind = FieldKind::Text, .span = 8, .label = "lblFrom"},
    {.control = "edtUMR", .kind = FieldKind::Text, .span = 4, .label = "lblUMR"},
    {.control = "edtContact", .span = 6, .label = "lblContact"},
    {.control = "edtDept", .span = 6, .label = "lblDept"},
    {.control = "edtTel", .span = 4, .label = "lblTel"},
    {.control = "edtFax", .span = 4, .label = "lblFax"},
    {.control = "edtPage", .span = 4, .maxLength = 5, .label = "lblPage"},
    {.control = "gpbxTo", .kind = FieldKind::Group},
    {.control = "edtTo", .kind = FieldKind::Text, .span = 6, .label = "lblTo"},
    {.control = "edtCEDFax", .kind = FieldKind::Text, .label = "lblCEDFax"},
    {.control = "edtCEDTel", .kind = FieldKind::Text, .label = "lblCEDTel"},
    {.control = "gpbxDocuments", .kind = FieldKind::Group},
    {.control = "chkBill", .kind = FieldKind::Check, .span = 6},
    {.control = "chkPlan", .kind = FieldKind::Check, .span = 6},
    {.control = "chkBRN", .kind = FieldKind::Check, .span = 6},
    {.control = "chkPacking", .kind = FieldKind::Check, .span = 6},
    {.control = "chkAddrProof", .kind = FieldKind::Check, .span = 6},
    {.control = "chkOther", .kind = FieldKind::Check, .span = 6},
    {.control = "edtOther", .span = 12, .label = "lblOther"},
};

// Order here is the order on paper, two to a row. The number of entries has to stay even, because
// printSheet puts out a row only once it holds two cells. Each control must be of FieldKind::Check
// in fields.
constexpr std::pair<const char *, const char *> documents[] {{"chkBill", "CAP_BILL"}, {"chkPlan", "CAP_PLAN"},
    {"chkBRN", "CAP_BRN"}, {"chkPacking", "CAP_PACKING"}, {"chkAddrProof", "CAP_ADDR_PROOF"}, {"chkOther", "CAP_OTHER"}};

// The customs service's address is a site's own text.
QStringList addressee()
{
    // Up to five lines. Those that a site leaves empty drop out, so neither the printed box,
    // joined by line breaks, nor the dialog's field, joined by commas, has gaps.
    QStringList lines {texts("VALUE_TO1"), texts("VALUE_TO2"), texts("VALUE_TO3"), texts("VALUE_TO4"), texts("VALUE_TO5")};
    lines.removeAll("");
    return lines;
}

// Prints one manifest on a section of its own. UMR and carrier come from the manifest's row;
// contact, fax and page details come from the dialog and are therefore the same on the sheets of
// all chosen manifests.
void printSheet(Report &out, const Row &manifest, const CoverDialog &info, const QStringList &remarks)
{
    const auto box = [&](const char *caption, const char *control) -> Report::Cell {
        return {texts(caption), info.text(control)};
    };
    out.section({});
    out.row({{{}, texts("CAP_TITLE"), 1, Report::Title | Report::Open | Report::Centred | Report::Underlined}});
    out.row({{{}, texts("CAP_SUBTITLE"), 1, Report::Open | Report::Centred}});
    out.gap(12);
    out.row(
        {{texts("CAP_DATE"), CurrentDT().toString("dd/MM/yyyy")}, {texts("CAP_UMR"), manifest.text("UMR"), 1, Report::Heading}});
    // Taken from the manifest and addressee() rather than from edtFrom and edtTo, which only show
    // a shortened form in the dialog.
    out.row({{texts("CAP_FROM"), manifest.text("CR_NAME")}, {texts("CAP_TO"), addressee().join('\n')}});
    out.row({box("CAP_CONTACT", "edtContact"), box("CAP_CED_FAX", "edtCEDFax")});
    out.row({box("CAP_DEPT", "edtDept"), box("CAP_CED_TEL", "edtCEDTel")});
    out.row({box("CAP_TEL", "edtTel"), {texts("CAP_SIGNATURE"), {}}});
    out.row({box("CAP_FAX", "edtFax"), box("CAP_PAGES", "edtPage")});
    out.gap(16);

    out.row({{{}, texts("CAP_DOCUMENTS"), 1, Report::Open | Report::Heading}});
    QList<Report::Cell> row;
    for (const auto &[control, caption] : documents) {
        // The cast is unchecked and relies on fields declaring these controls as check boxes.
        const bool ticked = static_cast<const QCheckBox *>(info.form().control(control))->isChecked();
        row << Report::Cell {{}, texts(caption), 1, Report::Open | (ticked ? Report::Ticked : Report::Tick)};
        // std::exchange hands the full pair to the report and leaves row empty for the next one:
        // six documents give three rows.
        if (row.size() == 2)
            out.row(std::exchange(row, {}));
    }
    // The empty first cell moves the text to the right-hand column, under chkOther, which is the
    // second cell of the third row.
    out.row({{{}, {}, 1, Report::Open}, {{}, info.text("edtOther"), 1, Report::Open | Report::Blank}});
    out.gap(16);
    out.row({{{}, texts("CAP_REMARKS"), 1, Report::Open | Report::Heading}});
    for (const QString &line : remarks)
        out.row({{{}, line, 1, Report::Open | Report::Blank}});
}

}

// chosen must not be empty, as headersOf and the lines below use the first entry. Headers are read
// before the dialog opens, so a message that is gone stops everything before the user has typed
// anything.
void CreateRptFaxCover(const QList<MessageKey> &chosen, QWidget *parent)
{
    const Rows manifests = headersOf(chosen);
    CoverDialog info("frmFaxCoverInfo", fields,
        {"FAX_COVER_INFO", {{"edtContact", "CONTACT"}, {"edtDept", "DEPT"}, {"edtTel", "TEL"}, {"edtFax", "FAX"}}}, parent);
    const bool several = manifests.size() > 1; // each with as many pages as its papers have
    // With three manifests edtUMR shows the first UMR and ", ...". This never reaches the paper,
    // since printSheet reads UMR and CR_NAME from each manifest.
    const QString more = several ? ", ..." : "";
    info.form().setText("edtUMR", manifests.first().text("UMR") + more);
    info.form().setText("edtFrom", manifests.first().text("CR_NAME") + more);
    info.form().setText("edtTo", addressee().join(", "));
    // Unlike the address, these two numbers are read back from the dialog by printSheet, so they
    // have to be set here to be printed.
    info.form().setText("edtCEDFax", texts("VALUE_CED_FAX"));
    info.form().setText("edtCEDTel", texts("VALUE_CED_TEL"));
    info.form().setLocked("edtPage", several);
    // The memo isn't one of the fields, so its text is read through this pointer after ask(). It
    // belongs to the dialog once the group is in the layout, and info lives until the end of the
    // function.
    auto *remarks = named("edtRemarks", new Memo(Memo::Several));
    remarks->setMinimumHeight(remarks->fontMetrics().lineSpacing() * 2 + 12);
    auto *group = named("gpbxRemarks", new QGroupBox);
    (new QVBoxLayout(group))->addWidget(remarks);
    info.layout()->addWidget(group);
    info.setMinimumWidth(info.fontMetrics().averageCharWidth() * 90);
    info.form().control("edtContact")->setFocus();
    if (!info.ask())
        return;
    // An empty memo splits into one empty line and is widened to two; three typed lines stay
    // three.
    QStringList lines = remarks->toPlainText().split('\n');
    lines.resize(qMax(2, lines.size())); // the rest is filled in by hand
    Report report(coverTitle(texts("CAP_RPT_TITLE"), manifests));
    for (const Row manifest : manifests)
        printSheet(report, manifest, info, lines);
    preview(report, parent);
}
