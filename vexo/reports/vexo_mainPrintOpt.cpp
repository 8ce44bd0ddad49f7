/*
 * Asks what to print of a manifest or of an empty container message, then shows it. CreateRptCM
 * runs the dialog, whose choices are gathered in m_print, and accept() builds the report while the
 * dialog is still open, so that a failed or stopped attempt keeps the choices. Choosing a version
 * lists that version's bills anew; choosing a content shows or hides the options that apply to it.
 */
#include "vexo/reports/vexo_mainPrintOpt.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/guard.h"
#include "platform/ui/binding.h"
#include "vexo/message/msgsubject.h"
#include "vexo/reports/vexo_mainRpt.h"
#include "vexo/reports/vexo_RptCommon.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QRadioButton>

namespace {

const Texts texts("vexo_mainPrintOpt.lng");

// The position is also the button's id: adapt() takes 0 for the whole manifest and accept() finds
// the function by it. printManifest has to stay first, as empty containers use it too.
constexpr struct
{
    const char *button;
    bool (*print)(Report &out, const ManifestPrint &what);
} contents[] {{"rdbtnCM", printManifest}, {"rdbtnCM_DC", printPermits}, {"rdbtnCM_SD", printLicences}};

class TfrmPrintCM : public QDialog
{
public:
    TfrmPrintCM(const MessageKey &message, QWidget *parent);
    // Only for use after exec() has returned Accepted: until accept() makes a report the pointer
    // is null.
    const Report &report() const { return *m_report; }
    void accept() override; // stays open when the message can't be read, or the user stops it

private:
    void listBills();
    void adapt();

    ManifestPrint m_print;
    std::unique_ptr<Report> m_report;
    QFormLayout *m_layout;
    QButtonGroup *m_contents; // of a manifest
    QComboBox *cmbxVERSION, *cmbxMaster;
    // Each check box with the member of ManifestPrint that accept() sets from it.
    QList<std::pair<QCheckBox *, bool ManifestPrint::*>> m_sections;
};

TfrmPrintCM::TfrmPrintCM(const MessageKey &message, QWidget *parent)
    : QDialog(parent), m_print {message}, m_layout(new QFormLayout(this)), m_contents(new QButtonGroup(this)),
      cmbxVERSION(named("cmbxVERSION", new QComboBox)), cmbxMaster(named("cmbxMaster", new QComboBox))
{
    const bool manifest = message.type == "EMCM01";
    setObjectName(manifest ? "frmPrintCM" : "frmPrintMT");
    const Row header = m_print.header();
    QString umr = header.text("UMR");
    // A second UMR follows in brackets only if the column exists, is filled and differs from the
    // first.
    if (header.has("ASSN_UMR") && !header.isNull("ASSN_UMR") && header.text("ASSN_UMR") != umr)
        umr += " (" + header.text("ASSN_UMR") + ")";
    m_layout->addRow(named("lblUMR", new QLabel), named("lblUMR2", new QLabel(umr)));
    // Empty containers get no buttons, so checkedId() stays -1 for them and adapt() is never
    // called.
    for (int i = 0; manifest && i < int(std::size(contents)); ++i) {
        auto *choice = named(contents[i].button, new QRadioButton);
        m_contents->addButton(choice, i);
        m_layout->addRow(i ? nullptr : named("Label1", new QLabel), choice);
    }
    connect(m_contents, &QButtonGroup::idToggled, this, [this] { adapt(); });
    for (const auto &[name, box] : {std::pair {"lblVersion", cmbxVERSION}, {"lblMaster", cmbxMaster}}) {
        auto *label = named(name, new QLabel);
        label->setBuddy(box);
        m_layout->addRow(label, box);
        new Binding(box, {.kind = FieldKind::Choice, .chosen = true});
    }
    const auto section = [&](const char *name, bool ManifestPrint::*part) {
        m_sections.append({named(name, new QCheckBox), part});
        m_sections.last().first->setChecked(true);
        m_layout->addRow(nullptr, m_sections.last().first);
    };
    section("chkbxFWDR", &ManifestPrint::forwarders);
    section("chkbxCNTNR", &ManifestPrint::containers);
    if (manifest) {
        section("chkbxTRMNL", &ManifestPrint::terminals);
        section("chkbxSTRDTL", &ManifestPrint::stores);
    }
    m_layout->addRow(okAndCancel(this, "tlbtnPrintCM", "tlbtnExitCM"));

    // 0 stands for the current version, both in m_print and in the test in listBills().
    cmbxVERSION->addItem(texts("CAP_CURRENT"), 0);
    const QString history = messageType(message.type).table + QString("_HISTORY");
    for (const Row row : selectRows(history, message.where(), "VERSION", "VERSION"))
        cmbxVERSION->addItem(row.text("VERSION"), row.toInt("VERSION"));
    // Connected after the versions are filled in, as the first item added would already change the
    // index. The list of bills is therefore filled once by hand below.
    connect(cmbxVERSION, &QComboBox::currentIndexChanged, this, [this] { guarded([&] { listBills(); }); });
    listBills();
    // Both kinds of dialog take their captions from frmPrintCM, whatever their object name.
    applyCaptions(this, "frmPrintCM");
    // Comes last: the signal has to be connected for adapt() to run, and the captions set for
    // adjustSize() to measure them.
    if (manifest)
        m_contents->button(0)->setChecked(true);
}

void TfrmPrintCM::listBills()
{
    m_print.version = cmbxVERSION->currentData().toInt();
    // Forgets a bill chosen in a stopped attempt, since it may not belong to the version now
    // chosen.
    m_print.bill = 0;
    cmbxMaster->clear();
    cmbxMaster->addItem(texts("CAP_ALL"), 0);
    // Bills of an older version are each put in right after "all", which turns their order round:
    // read as X, Y, Z they are listed Z, Y, X. Those of the current version are appended in the
    // order read.
    for (const Row bill : m_print.rows("MASTER"))
        cmbxMaster->insertItem(m_print.version ? 1 : cmbxMaster->count(), bill.text("MASTER_REF"), bill.toInt("MASTER_ID"));
}

// The lists of licences and permits are always those of the whole manifest.
void TfrmPrintCM::adapt()
{
    const bool whole = m_contents->checkedId() == 0;
    m_layout->setRowVisible(cmbxMaster, whole);
    for (const auto &[box, part] : m_sections)
        m_layout->setRowVisible(box, whole);
    adjustSize();
}

void TfrmPrintCM::accept()
{
    const int content = qMax(0, m_contents->checkedId()); // empty containers have no choice
    m_print.bill = content ? 0 : cmbxMaster->currentData().toInt();
    // Hidden boxes are read as well and keep the state that they had when last visible.
    for (const auto &[box, part] : m_sections)
        m_print.*part = box->isChecked();
    // Stays false when reading throws or the printing function returns false, and the dialog then
    // remains open.
    bool read = false;
    guarded([&] {
        const Row header = m_print.header();
        // The button's text serves as title without the "&" that marks its shortcut key.
        // checkedButton() is null for empty containers, but content is 0 for them and this branch
        // isn't taken.
        const QString list = content ? m_contents->checkedButton()->text().remove('&') + " " + header.text("UMR") : QString();
        // Made anew at each attempt, so no pages of a stopped one are left in it.
        m_report = std::make_unique<Report>(content ? list : messageTitle(m_print.message.type, header));
        read = contents[content].print(*m_report, m_print);
    });
    if (read)
        QDialog::accept();
}

}

void CreateRptCM(const MessageKey &message, QWidget *parent)
{
    // The report belongs to the dialog, which therefore has to outlive the call of preview.
    TfrmPrintCM dialog(message, parent);
    if (dialog.exec() == QDialog::Accepted)
        preview(dialog.report(), parent);
}
