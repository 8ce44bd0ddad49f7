/*
 * Builds a form over one row from a spec and writes the row back on OK. accept() flushes the
 * controls into m_row, then runs saving, the update and saved in this order with the same
 * transaction.
 */
#include "commkit/rowdialog.h"
#include "commkit/action.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

static const Texts texts("common.lng");

RowDialog::RowDialog(const RowDialogSpec &spec, const Where &where, RowContext context)
    : QDialog(context.owner), m_spec(spec), m_context(std::move(context))
{
    setObjectName(spec.form);
    auto *layout = new QVBoxLayout(this);
    auto *note = named("lblNote", new QLabel(this));
    note->setWordWrap(true);
    layout->addWidget(note);
    auto *sheet = new QWidget(this);
    layout->addWidget(sheet);
    m_form = new Form(sheet, m_row, spec.fields, m_context.codes);
    QDialogButtonBox *buttons = okAndCancel(this);
    layout->addWidget(buttons);
    applyCaptions(this);
    note->setVisible(!note->text().isEmpty());

    m_row.open(spec.table, where);
    // edited reports later changes only, so the rules are applied once by hand, as soon as the row
    // is there to judge by.
    if (m_context.arrange) {
        connect(m_form, &Form::edited, this, [this] { m_context.arrange(*m_form); });
        m_context.arrange(*m_form);
    }
    m_form->setReadOnly(m_context.readOnly);
    okButton(buttons)->setEnabled(!m_context.readOnly);
    if (m_context.enterCancels) // unless OK has the focus
        buttons->button(QDialogButtonBox::Cancel)->setDefault(true);
    setMinimumWidth(560);
    m_form->control(spec.fields.front().control)->setFocus();
}

void RowDialog::accept()
{
    try {
        m_form->flush();
    } catch (const Error &error) {
        MessageDlgC(error.text(), mtWarning);
        return;
    }
    // Ends as Rejected, so that the caller doesn't take an untouched row for a stored one.
    if (!m_row.isChanged())
        return QDialog::reject();
    const bool done = action(m_context.service, {m_context.texts, m_spec.log, m_context.logArguments}, [this](Transaction &t) {
        if (m_context.saving)
            m_context.saving(m_row, t);
        m_row.updateBatch();
        if (m_context.saved)
            m_context.saved(t);
    });
    // When the action fails, the dialog stays open with what the user entered.
    if (done)
        QDialog::accept();
}

void RowDialog::reject()
{
    // Without enterCancels the answer is No from the start. Cancel matches neither branch and
    // leaves the dialog open.
    const bool asks = m_context.enterCancels && m_row.isChanged();
    const int answer = asks ? MessageDlgC(texts("MSG_SAVE_CHANGES"), mtConfirmation, mbYesNoCancel) : int(mrNo);
    if (answer == mrYes)
        accept();
    else if (answer == mrNo)
        QDialog::reject();
}
