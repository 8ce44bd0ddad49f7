#include "commkit/progress.h"
#include "commkit/common.h"

#include <QApplication>
#include <QProgressDialog>

static constexpr int manySteps = 100;

Progress::Progress(const QString &text, qsizetype steps)
{
    // At once or never: the dialog's own timer might lay it over a box that waits for the user.
    if (steps < manySteps || !qobject_cast<QApplication *>(QCoreApplication::instance()))
        return;
    static const Texts texts("CustDialogs.lng");
    m_dialog = std::make_unique<QProgressDialog>(text, texts("STOP"), 0, int(steps), QApplication::activeWindow());
    m_dialog->setWindowModality(Qt::ApplicationModal);
    m_dialog->setMinimumDuration(0);
}

Progress::~Progress() = default;

bool Progress::step(int count)
{
    if (!m_dialog)
        return true;
    if (m_dialog->wasCanceled())
        return false;
    m_dialog->setValue(qMin(m_dialog->value() + count, m_dialog->maximum() - 1)); // at its end it would close
    return !m_dialog->wasCanceled();
}
