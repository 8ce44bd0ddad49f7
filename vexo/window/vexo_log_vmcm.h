// The validation log: the findings of a message's last run, docked below its pages while the user mends them.
#pragma once

#include "vexo/validation/validation.h"

#include <QDockWidget>
#include <QPointer>

class FindingsModel;
class QLabel;
class QToolButton;
class QTreeView;

// One window for each kind of message that is validated.
enum class LogKind { Manifest, EmptyContainer, DeletionOfBill, Carrier, Acknowledgement, QueryResponse };

//     frmLogvmcm = new ValidationLog(LogKind::Manifest, umr, this);
//     addDockWidget(Qt::BottomDockWidgetArea, frmLogvmcm);
//     connect(frmLogvmcm, &ValidationLog::locate, this, &TfrmCargoManifest::LocateCMTreeItem);
//     frmLogvmcm->setFindings(result.findings);
//     frmLogvmcm->save();
class ValidationLog : public QDockWidget
{
    Q_OBJECT
public:
    // The reference names the message in the title and on paper.
    ValidationLog(LogKind kind, const QString &reference, QWidget *editor);

    void setFindings(const QList<Finding> &findings);
    // "validLog" and "validLogMT" in this workstation's folder; the other kinds aren't kept. What is read back has no
    // positions. False when there is no such file.
    bool save() const;
    bool load();

public slots:
    void print();

signals:
    // The user wants to go to the finding: double click or Enter. It comes from the event loop, so dialogs may open.
    void locate(const TNodePosData &position);

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    void setTitle();
    void go(const QModelIndex &index);
    QString file() const; // empty when the log isn't kept

    const LogKind m_kind;
    const QString m_reference;
    FindingsModel *m_model;
    QTreeView *m_tree;
    QLabel *m_title;
    QToolButton *m_float, *m_dock;
};

// The log that is open, of each kind.
extern QPointer<ValidationLog> frmLogvmcm, frmLogvmmt, frmLogvmma, frmLogvmci, frmLogvmack, frmlogvmqr;
