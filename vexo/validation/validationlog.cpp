/*
 * Shows a flat list of findings as a tree in a dock, and signals when one is activated or the dock
 * is closed. An item carries the index of its finding in m_findings, so show() has to replace the
 * list and the tree together. Activating an item reads the position back through that index.
 */
#include "vexo/validation/validationlog.h"
#include "commkit/common.h"

#include <QAction>
#include <QCloseEvent>
#include <QTreeWidget>

namespace {
const Texts texts("vexo_log.lng");
}

ValidationLog::ValidationLog(QWidget *editor) : QDockWidget(texts("CAP_LOG"), editor), trvwVMErr(new QTreeWidget(this))
{
    setObjectName("frmLogvmcm");
    setFeatures(DockWidgetClosable | DockWidgetMovable | DockWidgetFloatable);
    trvwVMErr->setObjectName("trvwVMErr");
    trvwVMErr->setHeaderHidden(true);
    trvwVMErr->setUniformRowHeights(true);
    trvwVMErr->setExpandsOnDoubleClick(false);
    trvwVMErr->setContextMenuPolicy(Qt::ActionsContextMenu);
    const auto command = [this](const QString &text, auto run) {
        auto *action = new QAction(text, trvwVMErr);
        connect(action, &QAction::triggered, trvwVMErr, run);
        trvwVMErr->addAction(action);
    };
    command(texts("CAP_EXPAND_ALL"), &QTreeWidget::expandAll);
    command(texts("CAP_COLLAPSE_ALL"), &QTreeWidget::collapseAll);
    setWidget(trvwVMErr);
    connect(trvwVMErr, &QTreeWidget::itemActivated, this, [this](const QTreeWidgetItem *item) {
        const TNodePosData position = m_findings.value(item->data(0, Qt::UserRole).toInt()).position;
        if (position.L0 >= 0)
            // From the event loop: going there may ask to save the present page.
            QMetaObject::invokeMethod(
                this, [=, this] { emit findingOpened(position); }, Qt::QueuedConnection);
    });
    // Out of sight until show() brings it up with its findings.
    hide();
}

void ValidationLog::show(const QList<Finding> &findings)
{
    m_findings = findings;
    trvwVMErr->clear();
    QList<QTreeWidgetItem *> branch; // the last item at each depth
    int faults = 0;
    for (int i = 0; i < findings.size(); ++i) {
        const Finding &finding = findings.at(i);
        // A depth can be at most one more than that of the line before: after a line at 0, a 3
        // becomes 1. So branch.last() exists whenever depth isn't 0.
        const int depth = qBound(0, finding.depth, int(branch.size()));
        branch.resize(depth);
        auto *item = depth ? new QTreeWidgetItem(branch.last()) : new QTreeWidgetItem(trvwVMErr);
        item->setText(0, finding.text);
        item->setToolTip(0, finding.text);
        item->setData(0, Qt::UserRole, i);
        branch << item;
        // A line counts as a fault unless the next one is deeper, which makes it a heading. Depths
        // 0, 1, 1, 0, 1 give three.
        const bool last = i + 1 == findings.size() || findings.at(i + 1).depth <= finding.depth;
        faults += last;
    }
    trvwVMErr->expandAll();
    setWindowTitle(texts("CAP_LOG_COUNT", faults));
    setVisible(true);
    raise();
}

void ValidationLog::closeEvent(QCloseEvent *event)
{
    QDockWidget::closeEvent(event);
    emit closed();
}
