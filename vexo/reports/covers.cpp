/*
 * Fills a cover sheet's dialog with the texts its user entered last time, and writes them back to
 * that user's settings file when the dialog is accepted.
 */
#include "vexo/reports/covers.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/common.h"
#include "commkit/guard.h"
#include "commkit/sectionlist.h"

#include <QDialogButtonBox>
#include <QScreen>
#include <QVBoxLayout>

namespace {

const Texts texts("covers.lng");

// On the shared folder: the user finds his texts at every workstation.
QString settingsFile()
{
    // A slash in the user's ID would otherwise be taken for a folder.
    return ServerPath + Host::instance().data->userId().replace('/', '_') + ".dat";
}

}

QString coverTitle(const QString &name, const Rows &manifests)
{
    return manifests.size() == 1 ? name + " " + manifests.first().text("UMR") : name;
}

CoverDialog::CoverDialog(const char *name, std::span<const FieldSpec> fields, const CoverSettings &settings, QWidget *parent)
    : QDialog(parent), m_settings(settings)
{
    setObjectName(name);
    m_form = new Form(this, m_none, fields);
    const TSectionList known = TSectionList::ofFile(settingsFile());
    for (const auto &[control, ident] : m_settings.fields)
        m_form->setText(control, known.ReadString(m_settings.section, ident, {}));
}

bool CoverDialog::ask()
{
    // Added here rather than in the constructor, so that the buttons come below whatever a derived
    // dialog has laid out by then.
    layout()->addWidget(okAndCancel(this, "btnOK", "btnCancel"));
    applyCaptions(this);
    resize(sizeHint().boundedTo(screen()->availableSize() - QSize(0, 60)));
    return exec() == Accepted;
}

void CoverDialog::accept()
{
    guarded([&] { // the sheet can be printed all the same
        const QString reason = TSectionList::changeFile(settingsFile(), [&](TSectionList &settings) {
            for (const auto &[control, ident] : m_settings.fields)
                settings.WriteString(m_settings.section, ident, text(control));
        });
        // Thrown inside guarded(), so a failed save is kept apart from the closing of the dialog
        // below, which still counts as accepted.
        if (!reason.isEmpty())
            throw texts.error("MSG_CANT_KEEP", reason);
    });
    QDialog::accept();
}
