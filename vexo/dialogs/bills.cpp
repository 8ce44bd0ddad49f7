/*
 * Asks two modal questions, one before a bill is added and one before a deletion. The first
 * collects reference and consolidation in a one-row dataset; accept refuses an empty or already
 * listed reference and keeps the dialog open, so askNewBill returns only values that passed. The
 * second shows the caller's question with a tick box and turns the answer into a number. Neither
 * writes to the database.
 */
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/common.h"
#include "commkit/CustDialogs.h"
#include "commkit/Popup.h"
#include "commkit/readingtime.h"
#include "platform/ui/form.h"
#include "platform/ui/icons.h"
#include "vexo/dialogs/dialogs.h"

#include <QCheckBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QVBoxLayout>
#include <array>

namespace {

const Texts texts("vexo_mstrKey.lng");

// clang-format off
constexpr FieldSpec billFields[] = {
    {.control = "grpbxMKey", .kind = FieldKind::Group},
    {.control = "edtMasterRef", .column = "MASTER_REF", .span = 7, .maxLength = 30, .label = "lblMasterRef", .mark = "lblMD_MasterRef"},
    {.control = "cmbxbxConsolidation", .column = "CONSOLIDATION", .kind = FieldKind::Choice, .span = 5, .items = "True,False", .label = "lblConsolidation"},
};
// clang-format on

class TfrmMstrKey : public QDialog
{
public:
    TfrmMstrKey(const DialogContext &context, const QString &caption, bool air);
    NewBill bill() const { return {m_bill.text("MASTER_REF"), m_bill.value("CONSOLIDATION")}; }
    void accept() override;

private:
    // Held by reference: the caller's context has to outlive the dialog.
    const DialogContext &m_context;
    QString m_caption;
    DataSet m_bill; // never written: the editor adds the bill
    QLineEdit *m_reference;
};

TfrmMstrKey::TfrmMstrKey(const DialogContext &context, const QString &caption, bool air)
    : QDialog(context.owner), m_context(context), m_caption(caption)
{
    setObjectName("frmMstrKey");
    auto *layout = new QVBoxLayout(this);
    auto *instruction = named("lblInstruction", new QLabel);
    layout->addWidget(instruction);
    auto fields = std::to_array(billFields);
    // Needs edtMasterRef to stay the second entry of billFields. The array is a copy, because
    // billFields itself is constant.
    fields[1].ascii = air; // the number of an air waybill is sent as plain characters
    auto *form = new Form(this, m_bill, fields);
    layout->addWidget(okAndCancel(this));
    applyCaptions(this);
    setWindowTitle(caption);
    // The caller's wording replaces what applyCaptions put there, so this has to come later.
    findChild<QLabel *>("lblMasterRef")->setText(caption);
    form->setMandatory("edtMasterRef", true);
    setMinimumWidth(460);

    // The condition matches no row, so the dataset starts empty; append then gives the fields one
    // blank row to work on.
    m_bill.open(context.table("MASTER"), Where().raw("1 = 0"));
    m_bill.append();
    m_reference = static_cast<QLineEdit *>(form->control("edtMasterRef"));
    m_reference->setFocus();
}

void TfrmMstrKey::accept()
{
    try {
        m_reference->findChild<Binding *>()->requireWhole();
        const QString reference = strip(m_reference->text());
        // bill() reads the dataset, not the field, so the stripped reference is put back there.
        m_bill.setText("MASTER_REF", reference);
        if (reference.isEmpty())
            throw texts.error("MSG_EMPTY_MASTER_REF", m_caption);
        // Looks only within this message; the same reference in another one is no obstacle.
        if (countRows(m_context.table("MASTER"), m_context.message.where().is("MASTER_REF", reference)))
            throw texts.error("MSG_MASTER_EXIST", m_caption, reference);
    } catch (const Error &error) {
        // Returning without QDialog::accept keeps the dialog open, with the whole reference
        // selected for retyping.
        MessageDlgC(error.text(), mtError);
        m_reference->setFocus();
        m_reference->selectAll();
        return;
    }
    QDialog::accept();
}

}

std::optional<NewBill> askNewBill(const DialogContext &context, const QString &caption, bool air)
{
    TfrmMstrKey dialog(context, caption, air);
    return dialog.exec() == QDialog::Accepted ? std::optional(dialog.bill()) : std::nullopt;
}

int AdvDeleteDlg(const QString &question)
{
    QDialog dialog(dialogOwner());
    dialog.setObjectName("frmAdvDeleteDlg");
    auto *layout = new QGridLayout(&dialog);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->setHorizontalSpacing(14);
    auto *image = named("imgConfirm", new QLabel);
    image->setPixmap(icon("box-question").pixmap({32, 32}, dialog.devicePixelRatioF()));
    layout->addWidget(image, 0, 0, Qt::AlignTop);
    constexpr int textWidth = 420;
    const auto text = [&](const char *name, int row) {
        auto *label = named(name, new QLabel);
        label->setTextFormat(Qt::PlainText);
        label->setWordWrap(true);
        label->setFixedWidth(textWidth);
        layout->addWidget(label, row, 1);
        return label;
    };
    auto *info = text("lblGeneralInfo", 0);
    auto *more = text("lblAdvanceInfo", 1);
    auto *option = named("chkAdvanceInfo", new QCheckBox);
    // Ticked to begin with, so a plain OK returns 2.
    option->setChecked(true);
    layout->addWidget(option, 2, 1);
    layout->addWidget(okAndCancel(&dialog, "btnOK", "btnCancel"), 3, 0, 1, 2);
    applyCaptions(&dialog);
    // Comes after applyCaptions, which fills in the other texts, and before the heights below,
    // which depend on the wording.
    info->setText(question);
    for (QLabel *label : {info, more}) // a window of fixed size doesn't ask for it
        label->setFixedHeight(label->heightForWidth(textWidth));
    const ReadingTime reading(&dialog);
    if (dialog.exec() != QDialog::Accepted)
        return 0;
    return option->isChecked() ? 2 : 1;
}
