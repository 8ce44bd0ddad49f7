// Some columns of a record in a dialog of their own, for what belongs to a page but has no room on it.
#pragma once

#include "vexo/outline/editor.h"

#include <QDialog>

struct RowDialogSpec
{
    const char *form; // object name, and the caption file
    const char *table;
    std::span<const FieldSpec> fields;
    std::span<const FieldRule> rules = {};
    const char *log; // text key
    // Last touches before the row is written; throws Error to refuse the change.
    void (*saving)(ManifestEditor &editor, DataSet &row) = nullptr;
    void (*saved)(ManifestEditor &editor) = nullptr; // what else the change touches, in the same transaction
};

class RowDialog : public QDialog
{
public:
    RowDialog(ManifestEditor &editor, const RowDialogSpec &spec, const Where &where);
    Form &form() { return *m_form; }
    void accept() override;

private:
    void applyRules();

    ManifestEditor &m_editor;
    const RowDialogSpec &m_spec;
    DataSet m_row; // its own: a page may hold unsaved edits of the same record
    Form *m_form;
    Facts m_facts;
};
