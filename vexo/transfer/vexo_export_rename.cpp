/*
 * Asks for another file name when the one for an export is already taken. The window starts with
 * the taken name, and askExportName returns what was entered, or an empty string if it was
 * cancelled. Names that are blank or lead out of the folder keep the window open.
 */
#include "commkit/captions.h"
#include "commkit/common.h"
#include "commkit/CustDialogs.h"
#include "commkit/readingtime.h"
#include "vexo/transfer/vexo_export.h"
#include "vexo_comm/vexo_common.h"

#include <QDialogButtonBox>
#include <QLineEdit>
#include <QVBoxLayout>

namespace {

const Texts texts("vexo_export_rename.lng");

class TfrmVexo_Export_Rename : public QDialog
{
public:
    TfrmVexo_Export_Rename(const QString &name, QWidget *parent) : QDialog(parent), edtFilename(new QLineEdit(name))
    {
        setObjectName("frmVexo_Export_Rename");
        edtFilename->setObjectName("edtFilename");
        auto *title = new QLabel, *reason = new QLabel;
        title->setObjectName("Label2");
        reason->setObjectName("lblDesc");
        QFont bold = title->font();
        bold.setBold(true);
        title->setFont(bold);
        reason->setWordWrap(true);
        auto *buttons = new QDialogButtonBox;
        auto *ok = buttons->addButton("", QDialogButtonBox::AcceptRole);
        ok->setObjectName("btnOK");
        ok->setDefault(true);
        buttons->addButton("", QDialogButtonBox::RejectRole)->setObjectName("btnCancel");
        auto *layout = new QVBoxLayout(this);
        for (QWidget *widget : std::initializer_list<QWidget *> {title, reason, edtFilename, buttons})
            layout->addWidget(widget);
        setMinimumWidth(420);
        applyCaptions(this);
        // The explanation comes from the texts of the export window, loaded once on first use.
        static const Texts exported("vexo_export.lng");
        reason->setText(exported("STR_CAP_FILE_EXIST", name, ExportPath, name));
        // Selects the part before the last dot, so typing replaces the name and keeps the
        // extension: in "A1-2.xml" the dot is at 4 and "A1-2" is selected.
        edtFilename->setSelection(0, int(name.lastIndexOf('.')));
        connect(edtFilename, &QLineEdit::textChanged, ok, [ok](const QString &text) { ok->setEnabled(!isBlank(text)); });
        // QDialog::accept is virtual, so the signal reaches the check in the override below.
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    }
    // Both the check and the result use this stripped form, so what was checked is what the caller
    // gets.
    QString name() const { return strip(edtFilename->text()); }

    void accept() override
    {
        // A bare name: the file stays in the export folder.
        const bool leaves = name().contains('/') || name().contains('\\') || name() == "." || name() == "..";
        // A refusal shows its message and returns without closing, so the user can correct the
        // entry.
        if (name().isEmpty() || leaves)
            MessageDlgC(texts(leaves ? "MSG_BAD_FILENAME" : "MSG_BLANK_FILENAME"), mtInformation);
        else
            QDialog::accept();
    }

private:
    QLineEdit *edtFilename;
};

}

QString askExportName(const QString &name, QWidget *parent)
{
    TfrmVexo_Export_Rename dialog(name, parent);
    const ReadingTime reading(&dialog); // Enter replaces the file
    return dialog.exec() == QDialog::Accepted ? dialog.name() : QString();
}
