// The findings of a validation, as a tree that docks below an editor's pages or floats. A double click goes to the field.
//
//     auto *log = new ValidationLog(this); // a QMainWindow
//     addDockWidget(Qt::BottomDockWidgetArea, log);
//     connect(log, &ValidationLog::findingOpened, this, &Editor::goTo);
//     log->show(result.findings);
#pragma once

#include "vexo/validation/validation.h"

#include <QDockWidget>

class QTreeWidget;

class ValidationLog : public QDockWidget
{
    Q_OBJECT
public:
    explicit ValidationLog(QWidget *editor);
    void show(const QList<Finding> &findings);

signals:
    void findingOpened(const TNodePosData &position);
    void closed();

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    QTreeWidget *trvwVMErr;
    QList<Finding> m_findings;
};
