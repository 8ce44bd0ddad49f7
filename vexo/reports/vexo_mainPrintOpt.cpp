#include "vexo/reports/vexo_mainPrintOpt.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/guard.h"
#include "vexo/reports/vexo_mainRpt.h"
#include "vexo/reports/vexo_RptCommon.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QRadioButton>

namespace {

const Texts texts("vexo_mainPrintOpt.lng");

class TfrmPrintCM : public QDialog
{
public:
    TfrmPrintCM(const MessageKey &message, QWidget *parent);
    const Report &report() const { return *m_report; }
    void accept() override; // stays open when the message can't be read

private:
    void listBills();
    void adapt();

    ManifestPrint m_print;
    std::unique_ptr<Report> m_report;
    QFormLayout *m_layout;
    QComboBox *cmbxVERSION, *cmbxMaster;
    QRadioButton *rdbtnCM = nullptr, *rdbtnCM_SD = nullptr, *rdbtnCM_DC = nullptr; // of a manifest
    QList<std::pair<QCheckBox *, bool ManifestPrint::*>> m_sections;
};

TfrmPrintCM::TfrmPrintCM(const MessageKey &message, QWidget *parent)
    : QDialog(parent), m_print {message}, m_layout(new QFormLayout(this)), cmbxVERSION(named("cmbxVERSION", new QComboBox)),
      cmbxMaster(named("cmbxMaster", new QComboBox))
{
    const bool manifest = message.type == "EMCM01";
    setObjectName(manifest ? "frmPrintCM" : "frmPrintMT");
    const Row header = m_print.rows("CM").first();
    QString umr = header.text("UMR");
    if (header.has("ASSN_UMR") && !header.isNull("ASSN_UMR") && header.text("ASSN_UMR") != umr)
        umr += " (" + header.text("ASSN_UMR") + ")";
    m_layout->addRow(named("lblUMR", new QLabel), named("lblUMR2", new QLabel(umr)));
    if (manifest)
        for (QRadioButton **choice : {&rdbtnCM, &rdbtnCM_DC, &rdbtnCM_SD}) {
            const char *name = choice == &rdbtnCM ? "rdbtnCM" : choice == &rdbtnCM_DC ? "rdbtnCM_DC" : "rdbtnCM_SD";
            m_layout->addRow(choice == &rdbtnCM ? named("Label1", new QLabel) : nullptr, *choice = named(name, new QRadioButton));
            connect(*choice, &QRadioButton::toggled, this, [this] { adapt(); });
        }
    for (const auto &[name, box] : {std::pair {"lblVersion", cmbxVERSION}, {"lblMaster", cmbxMaster}}) {
        auto *label = named(name, new QLabel);
        label->setBuddy(box);
        m_layout->addRow(label, box);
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

    cmbxVERSION->addItem(texts("CAP_CURRENT"), 0);
    const QString history = messageType(message.type).table + QString("_HISTORY");
    for (const Row row : selectRows(history, message.where(), "VERSION", "VERSION"))
        cmbxVERSION->addItem(row.text("VERSION"), row.toInt("VERSION"));
    connect(cmbxVERSION, &QComboBox::currentIndexChanged, this, [this] { guarded([&] { listBills(); }); });
    listBills();
    applyCaptions(this, "frmPrintCM");
    if (manifest)
        rdbtnCM->setChecked(true);
}

void TfrmPrintCM::listBills()
{
    m_print.version = cmbxVERSION->currentData().toInt();
    m_print.bill = 0;
    cmbxMaster->clear();
    cmbxMaster->addItem(texts("CAP_ALL"), 0);
    for (const Row bill : m_print.rows("MASTER"))
        cmbxMaster->insertItem(m_print.version ? 1 : cmbxMaster->count(), bill.text("MASTER_REF"), bill.toInt("MASTER_ID"));
}

// The lists of licences and permits are always those of the whole manifest.
void TfrmPrintCM::adapt()
{
    m_layout->setRowVisible(cmbxMaster, rdbtnCM->isChecked());
    for (const auto &[box, part] : m_sections)
        m_layout->setRowVisible(box, rdbtnCM->isChecked());
    adjustSize();
}

void TfrmPrintCM::accept()
{
    const bool whole = !rdbtnCM || rdbtnCM->isChecked();
    m_print.bill = whole ? cmbxMaster->currentData().toInt() : 0;
    for (const auto &[box, part] : m_sections)
        m_print.*part = box->isChecked();
    const auto print = whole ? printManifest : rdbtnCM_SD->isChecked() ? printLicences : printPermits;
    const bool read = guarded([&] {
        m_report = std::make_unique<Report>(aVexo_common->GetMsgName(m_print.message.type));
        print(*m_report, m_print);
    });
    if (read)
        QDialog::accept();
}

}

void CreateRptCM(const MessageKey &message, QWidget *parent)
{
    TfrmPrintCM dialog(message, parent);
    if (dialog.exec() == QDialog::Accepted)
        preview(dialog.report(), parent);
}
