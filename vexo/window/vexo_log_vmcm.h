// The validation log: the findings of a message's last run, docked below its pages while the user mends them.
#pragma once

#include "vexo/validation/validation.h"

#include <QDockWidget>
#include <QPointer>

class FindingsModel;
class QLabel;
class QToolButton;
class QTreeView;

//     auto *log = new ValidationLog("EMCM01", umr, this);
//     addDockWidget(Qt::BottomDockWidgetArea, log);
//     connect(log, &ValidationLog::locate, this, &MessageWindow::showFinding);
//     log->setFindings(result.findings);
//     log->save();
class ValidationLog : public QDockWidget
{
    Q_OBJECT
public:
    // The reference names the message in the title and on paper.
    ValidationLog(const QString &messageType, const QString &reference, QWidget *editor);

    void setFindings(const QList<Finding> &findings);
    void rename(FieldPlace list, const QString &from, const QString &to); // the key of a row that findings lead to
    // "validLog" and "validLogMT" in this workstation's folder; the other kinds aren't kept. What is read back has no
    // positions. False when there is no such file.
    bool save() const;
    bool load();
    static void forget(const QString &messageType); // removes the file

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

    const QString m_type;
    const QString m_reference;
    FindingsModel *m_model;
    QTreeView *m_tree;
    QLabel *m_title;
    QToolButton *m_float, *m_dock;
};

// The log that is open, of each kind.
extern QPointer<ValidationLog> frmLogvmcm, frmLogvmmt, frmLogvmma, frmLogvmci, frmLogvmack, frmlogvmqr;
