/*
 * Builds the dialog that precedes a new message and hands back what the user chose. The
 * constructor makes every field and hides the rows that the type doesn't ask for, so the other
 * methods can use the widgets without checking; choices() leaves out what wasn't asked. A change
 * of company runs companyChosen(), which proposes a transport, and a change in one of the three
 * boxes runs updateOK(). preset() may then replace these proposals, and accept() can still keep
 * the dialog open.
 */
#include "vexo/window/vexo_NewManifest.h"
#include "commkit/captions.h"
#include "commkit/CustDialogs.h"
#include "platform/ui/binding.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>

QPointer<TfrmNewManifest> frmNewManifest;

namespace {

const Texts texts("vexo_NewManifest.lng");

// In the order in which a company's usual transport is looked for.
constexpr struct
{
    // The column is a flag in CMPY_VEXO; the code is what the box keeps as item data and choices()
    // returns as TXPRT_MODE.
    const char *column, *code;
} modes[] {{"OCEAN_MODE", "1"}, {"RAIL_MODE", "2"}, {"AIR_MODE", "4"}, {"RIVER_MODE", "8"}};

}

// Keeps a reference to the type, not a copy, so the type must outlive the dialog.
TfrmNewManifest::TfrmNewManifest(const NewMessageType &type, QWidget *parent) : QDialog(parent), m_type(type)
{
    frmNewManifest = this;
    setObjectName("frmNewManifest");
    auto *form = new QFormLayout(this);
    const auto add = [&](const char *label, auto *field, const char *name, bool asked = true) {
        field->setObjectName(name);
        auto *caption = named(label, new QLabel);
        caption->setBuddy(field);
        form->addRow(caption, field);
        form->setRowVisible(field, asked);
        return field;
    };
    wlkpcmbSID = add("lblSID", new QComboBox, "wlkpcmbSID");
    cmbxStatement = add("lblStatement", new QComboBox, "cmbxStatement", type.asks.testFlag(Ask::Statement));
    cmbxTxportMode = add("lblTxportMode", new QComboBox, "cmbxTxportMode", type.asks.testFlag(Ask::Mode));
    for (const char *code : {"1", "2"})
        cmbxStatement->addItem(aVexo_common->GetStatementText(code), code);
    for (const auto &mode : modes)
        cmbxTxportMode->addItem(aVexo_common->GetTxprtText(mode.code), mode.code);
    for (QComboBox *box : {wlkpcmbSID, cmbxStatement, cmbxTxportMode}) {
        box->setPlaceholderText(texts("CAP_CHOOSE"));
        // A combo box may select its first item by itself when it is filled. Clearing it makes the
        // user choose.
        box->setCurrentIndex(-1);
        // Connected after the clearing above, since updateOK() uses btbtnOK, which isn't made
        // until further down.
        connect(box, &QComboBox::currentIndexChanged, this, &TfrmNewManifest::updateOK);
        new Binding(box, {.kind = FieldKind::Choice});
    }

    auto *directions = add("lblInOut", new QWidget, "pnlInOut", type.asks.testFlag(Ask::Direction));
    auto *row = new QHBoxLayout(directions);
    row->setContentsMargins({});
    rdgrpInOut = named("rdgrpInOut", new QButtonGroup(this));
    for (const char code : {'I', 'O'}) {
        auto *button = new QRadioButton(aVexo_common->GetIOBoundText(QChar(code)));
        button->setObjectName(code == 'I' ? "rdbtnInbound" : "rdbtnOutbound");
        // The letter is the button's id, 73 for 'I' and 79 for 'O'; choices() turns the checked id
        // back into the letter.
        rdgrpInOut->addButton(button, code);
        row->addWidget(button);
    }
    row->addStretch();
    // A direction is thus chosen from the start, which is why updateOK() doesn't ask about it.
    rdgrpInOut->button('I')->setChecked(true);

    chkbxOption = named("chkbxOption", new QCheckBox);
    // Set even if the row is hidden: showsOptionalFields() then answers with the stored setting.
    chkbxOption->setChecked(aVexo_common->GetOptionalFld(type.code));
    form->addRow(chkbxOption);
    form->setRowVisible(chkbxOption, type.asks.testFlag(Ask::OptionalFields));

    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    btbtnOK = buttons->button(QDialogButtonBox::Ok);
    btbtnOK->setObjectName("btbtnOK");
    buttons->button(QDialogButtonBox::Cancel)->setObjectName("btbtnCancel");
    connect(buttons, &QDialogButtonBox::accepted, this, &TfrmNewManifest::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &TfrmNewManifest::reject);
    form->addRow(buttons);

    applyCaptions(this);
    setWindowTitle(texts("CAP_TITLE", aVexo_common->GetMsgName(type.code)));
    // Connected before the list is filled, so that a sole company, selected there, brings its
    // usual transport along.
    connect(wlkpcmbSID, &QComboBox::currentIndexChanged, this, &TfrmNewManifest::companyChosen);
    fillCompanies();
    // With no company to list, no index changes and no signal comes, so OK has to be disabled
    // here.
    updateOK();
}

void TfrmNewManifest::fillCompanies()
{
    for (const Row company : selectRows("CMPY_C", {}, "NAME, SID"))
        if (const QString id = company.text("SID"); Host::instance().data->accessAllowed("VEXO", id, Right::OpenOrCreate))
            wlkpcmbSID->addItem(id + "  " + company.text("NAME"), id);
    wlkpcmbSID->setCurrentIndex(wlkpcmbSID->count() == 1 ? 0 : -1);
    if (wlkpcmbSID->count() == 0)
        wlkpcmbSID->setPlaceholderText(texts(countRows("CMPY_C") == 0 ? "CAP_NO_COMPANY" : "CAP_NO_RIGHT"));
}

void TfrmNewManifest::companyChosen()
{
    const Row settings = selectRow("CMPY_VEXO", {{"SID", SID()}});
    int usual = -1;
    // Runs backwards so that the earliest mode wins: with RAIL_MODE and RIVER_MODE set, usual
    // becomes 3, then 1. This is also the row in the box, which was filled from the same array.
    // With no flag set it stays -1 and the box is cleared.
    for (int i = int(std::size(modes)) - 1; i >= 0; --i)
        if (settings.toBool(modes[i].column))
            usual = i;
    cmbxTxportMode->setCurrentIndex(usual);
}

void TfrmNewManifest::updateOK()
{
    cmbxStatement->setToolTip(aVexo_common->GetStatementText(cmbxStatement->currentData().toString()));
    btbtnOK->setEnabled(wlkpcmbSID->currentIndex() >= 0
        && (cmbxStatement->currentIndex() >= 0 || !m_type.asks.testFlag(Ask::Statement))
        && (cmbxTxportMode->currentIndex() >= 0 || !m_type.asks.testFlag(Ask::Mode)));
}

void TfrmNewManifest::preset(const QString &SID, const Fields &choices)
{
    // Has to come first: a change of company runs companyChosen(), which would overwrite a
    // transport set earlier. A company that isn't in the list gives -1, and OK is disabled.
    wlkpcmbSID->setCurrentIndex(wlkpcmbSID->findData(SID));
    for (const auto &[column, value] : choices)
        if (column == "STATEMENT") {
            cmbxStatement->setCurrentIndex(cmbxStatement->findData(value));
            cmbxStatement->setEnabled(false); // what the manifest answers decides it
        } else if (column == "TXPRT_MODE")
            cmbxTxportMode->setCurrentIndex(cmbxTxportMode->findData(value));
        else if (column == "IO_BOUND" && value == "O")
            rdgrpInOut->button('O')->setChecked(true);
}

QString TfrmNewManifest::SID() const
{
    return wlkpcmbSID->currentData().toString();
}
bool TfrmNewManifest::showsOptionalFields() const
{
    return chkbxOption->isChecked();
}

Fields TfrmNewManifest::choices() const
{
    Fields fields;
    if (m_type.asks.testFlag(Ask::Statement))
        fields << qMakePair(QString("STATEMENT"), cmbxStatement->currentData());
    if (m_type.asks.testFlag(Ask::Mode))
        fields << qMakePair(QString("TXPRT_MODE"), cmbxTxportMode->currentData());
    if (m_type.asks.testFlag(Ask::Direction))
        fields << qMakePair(QString("IO_BOUND"), QVariant(QString(QChar(rdgrpInOut->checkedId()))));
    return fields;
}

void TfrmNewManifest::accept()
{
    const bool numbered = QLatin1String(messageType(m_type.code).key) == QLatin1String("UMR"); // from the registration number
    // Checked on OK, and only for types whose key is UMR. If the number is invalid,
    // QDialog::accept() isn't reached and the dialog stays open with its choices.
    if (numbered && !IsValidHKBRN(selectRow("CMPY_C", {{"SID", SID()}}).text("BRNO")))
        MessageDlgC(texts("MSG_INVALID_BRN"), mtError);
    else
        QDialog::accept();
}
