// The export window: writes manifests into files of the export folder, one for each.
#pragma once

#include "vexo/transfer/manifestwriter.h"
#include "vexo_comm/messagelock.h"

#include <QCheckBox>
#include <QDialog>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>

// Shows the window and returns when it is closed. The manifests' TOTALLOCK is taken here and released on every path:
// callers don't set it, but check before that nobody else is working on them.
void exportManifests(const QStringList &umrs, QWidget *parent);

class TfrmVexo_Export : public QDialog
{
    Q_OBJECT
public:
    TfrmVexo_Export(const QStringList &umrs, QWidget *parent);

    void ProcessExport();
    void reject() override; // Cancel, Stop or Close, whichever fits

private:
    enum class State { Ready, Exporting, Finished };

    void FormatDescription(const QString &text, const QString &marks);
    bool exportOne(const QString &umr); // false: the user passed it over
    void setState(State state);
    void count(QLabel *label, int number) const { label->setText(QString::number(number)); }

    const QStringList m_umrs;
    MessageLocks m_locks; // of the manifests that are still to be written
    State m_state = State::Ready;
    bool m_stop = false;

    QLabel *rchDesc, *lblTotal, *lblSuccess, *lblFail, *lblProcess, *lblUMR, *lblExportedFile;
    QProgressBar *ProgressBar1;
    QWidget *pnlChkBox;
    QPushButton *btnOK, *btnCancel;
    QList<std::pair<QCheckBox *, Part>> m_boxes;
};

// Asks for the name of a file whose own is taken: the same one replaces it. Empty when the user cancels.
QString askExportName(const QString &name, QWidget *parent);
