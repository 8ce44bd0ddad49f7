/*
 * Builds a dialog over some columns of one table row and writes them back when it is accepted. The
 * constructor makes the form, opens the row and applies the spec's rules, which run again after
 * each edit. accept() flushes the form, and if the row changed, runs the saving hook, the update,
 * the saved hook and the status reset in one transaction. Editor and spec are kept by reference
 * and must outlive the dialog.
 */
#include "vexo/manifest/rowdialog.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

RowDialog::RowDialog(ManifestEditor &editor, const RowDialogSpec &spec, const Where &where)
    : QDialog(&editor), m_editor(editor), m_spec(spec)
{
    setObjectName(spec.form);
    auto *layout = new QVBoxLayout(this);
    auto *note = new QLabel(this);
    note->setObjectName("lblNote");
    note->setWordWrap(true);
    layout->addWidget(note);
    auto *sheet = new QWidget(this);
    layout->addWidget(sheet);
    m_form = new Form(sheet, m_row, spec.fields, [&editor](const QString &list) { return editor.codes(list); });
    QDialogButtonBox *buttons = okAndCancel(this);
    layout->addWidget(buttons);
    applyCaptions(this);
    // Must follow applyCaptions(), which may fill the note; an empty one would still take up
    // space.
    note->setVisible(!note->text().isEmpty());

    m_facts.text = [this](const char *control) { return m_form->text(control); };
    m_facts.header = editor.header();
    connect(m_form, &Form::edited, this, &RowDialog::applyRules);
    m_row.open(spec.table, where);
    applyRules();
    m_form->setReadOnly(editor.isReadOnly());
    okButton(buttons)->setEnabled(!editor.isReadOnly());
    setMinimumWidth(560);

    QWidget *found = editor.dialogContext().markFinding(*m_form, spec.form);
    (found ? found : m_form->control(spec.fields.front().control))->setFocus();
}

void RowDialog::applyRules()
{
    ::applyRules(*m_form, m_spec.rules, m_facts);
}

void RowDialog::accept()
{
    try {
        m_form->flush();
    } catch (const Error &error) {
        MessageDlgC(error.text(), mtWarning);
        return;
    }
    if (!m_row.isChanged())
        return QDialog::reject();
    const bool done = action({m_editor.spec().texts, m_spec.log, m_editor.logArguments()}, [this](Transaction &t) {
        if (m_spec.saving)
            m_spec.saving(m_editor, m_row);
        m_row.updateBatch();
        if (m_spec.saved)
            m_spec.saved(m_editor);
        m_editor.resetStatus(t);
    });
    // After a failed save the dialog stays open with its entries.
    if (done)
        QDialog::accept();
}
