// The sheets that go with the papers of manifests. Each asks what the sheet should say, and remembers it for the user.
#pragma once

#include "platform/ui/form.h"
#include "vexo_comm/messagetypes.h"

#include <QDialog>

void CreateRptFaxCover(const QList<MessageKey> &manifests, QWidget *parent);
void CreateRptSDCover(const QList<MessageKey> &manifests, QWidget *parent); // with supporting documents

// Of the preview and a saved file: with the reference when it is one sheet.
QString coverTitle(const QString &name, const Rows &manifests);

// What a dialog keeps between two sheets: its fields, and their names in a section of the user's settings file.
struct CoverSettings
{
    const char *section;
    QList<std::pair<const char *, const char *>> fields;
};

class CoverDialog : public QDialog
{
public:
    CoverDialog(const char *name, std::span<const FieldSpec> fields, const CoverSettings &settings, QWidget *parent);
    void accept() override;

    bool ask(); // false: cancelled
    QString text(const char *control) const { return m_form->text(control); }
    Form &form() const { return *m_form; }

private:
    const CoverSettings m_settings;
    DataSet m_none; // the fields keep their own texts
    Form *m_form;
};
