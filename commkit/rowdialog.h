// Some columns of one row in a dialog of their own, for what belongs to a window but has no room on it.
//
//     constexpr RowDialogSpec agentDialog {.form = "frmAgent", .table = "M_AGENT", .fields = agentFields, .log = "SYS_SAVE_AGENT"};
//     RowDialog dialog(agentDialog, {{"SID", company}}, {.owner = this, .service = "VEXO", .texts = texts});
//     if (dialog.exec() == QDialog::Accepted)
//         ... the row was stored
#pragma once

#include "commkit/common.h"
#include "platform/data/connection.h"
#include "platform/ui/form.h"

#include <QDialog>

struct RowDialogSpec
{
    const char *form; // object name, and the caption file
    const char *table;
    std::span<const FieldSpec> fields;
    const char *log; // text key of the entry in the system log
};

// What the window around it knows and does.
struct RowContext
{
    QWidget *owner = nullptr;
    QString service; // in the system log
    const Texts &texts; // of the log entry
    QVariantList logArguments = {};
    CodeLists codes = {};
    bool readOnly = false;
    bool enterCancels = false; // where a slip would change too much; what was changed isn't dropped without a question, though
    std::function<void(Form &form)> arrange = {}; // rules: at first, and after each change
    std::function<void(DataSet &row, Transaction &t)> saving = {}; // before the row is written; throws Error to refuse it
    std::function<void(Transaction &t)> saved = {}; // what else the change touches
};

class RowDialog : public QDialog
{
public:
    RowDialog(const RowDialogSpec &spec, const Where &where, RowContext context);
    Form &form() { return *m_form; }
    void accept() override;
    void reject() override;

private:
    const RowDialogSpec &m_spec;
    RowContext m_context;
    DataSet m_row; // its own: a page may hold unsaved edits of the same record
    Form *m_form;
};
