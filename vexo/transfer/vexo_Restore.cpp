/*
 * Shows a window that searches the archive for one type of message at a time and restores the
 * selected rows. Choosing a line in the type list builds a new search box for that type and
 * searches at once; asking in that box searches again. The rows found go to the grid, whose
 * selection is what restore() works on in batches. Both search() and restore() ask type() for the
 * current line, so the list needs a current item before either runs.
 */
#include "vexo/transfer/vexo_Restore.h"
#include "commkit/captions.h"
#include "commkit/CustDialogs.h"
#include "commkit/guard.h"
#include "commkit/Popup.h"
#include "commkit/progress.h"
#include "platform/data/archive.h"
#include "platform/ui/icons.h"
#include "vexo/message/changes.h"
#include "vexo/message/foundmessages.h"
#include "vexo/message/msgsearch.h"
#include "vexo/transfer/archiving.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

QPointer<TfrmVexo_Restore> frmVexo_Restore;

namespace {

const Texts texts("vexo_Restore.lng");

// The first limits the rows of a search, the second the messages handed to restoreMessages in one
// call.
constexpr int most = 10000, atOnce = 20;

QListWidget *typeList()
{
    auto *list = named("pgcResVEXO", new QListWidget);
    for (const MessageType &type : archivedTypes()) {
        auto *item = new QListWidgetItem(
            icon(type.table == QLatin1String("M_ACK") ? "acknowledged" : type.tag), aVexo_common->GetMsgName(type.code), list);
        // The code travels with the line, and type() looks the message type up by it, so the order
        // and captions of the lines don't matter.
        item->setData(Qt::UserRole, type.code);
    }
    list->setSizeAdjustPolicy(QAbstractItemView::AdjustToContents);
    list->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Expanding);
    return list;
}

}

TfrmVexo_Restore::TfrmVexo_Restore(QWidget *parent) : QDialog(parent)
{
    setObjectName("frmVexo_Restore");
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    pgcResVEXO = typeList();
    wdbgrdRestoreVexo = named("wdbgrdRestoreVexo", new FoundMessages);
    lblFound = named("lblFound", new QLabel);
    lblFound->setWordWrap(true);

    m_right = new QVBoxLayout;
    m_right->addWidget(wdbgrdRestoreVexo, 1);
    m_right->addWidget(lblFound);
    auto *above = new QHBoxLayout;
    above->addWidget(pgcResVEXO);
    above->addLayout(m_right, 1);
    auto *buttons = new QDialogButtonBox;
    btnSelectAll = named("btnSelectAll", buttons->addButton("", QDialogButtonBox::ActionRole));
    btnRestore = named("btnRestore", buttons->addButton("", QDialogButtonBox::AcceptRole));
    auto *close = named("btnClose", buttons->addButton("", QDialogButtonBox::RejectRole));
    auto *layout = new QVBoxLayout(this);
    layout->addLayout(above);
    layout->addWidget(buttons);
    applyCaptions(this);

    // Connected before the first row is set at the end of the constructor, as that change of row
    // is what creates the first search box.
    connect(pgcResVEXO, &QListWidget::currentRowChanged, this, [this] { guarded([&] { showPage(); }); });
    connect(btnSelectAll, &QPushButton::clicked, wdbgrdRestoreVexo, &QTableView::selectAll);
    connect(btnRestore, &QPushButton::clicked, this, [this] { guarded([&] { restore(); }); });
    connect(wdbgrdRestoreVexo, &QTableView::doubleClicked, btnRestore, &QPushButton::click);
    connect(wdbgrdRestoreVexo->selectionModel(), &QItemSelectionModel::selectionChanged, this, &TfrmVexo_Restore::updateButtons);
    connect(close, &QPushButton::clicked, this, &QDialog::reject);
    resize(QSize(1100, 720));
    pgcResVEXO->setCurrentRow(0);
}

const MessageType &TfrmVexo_Restore::type() const
{
    return messageType(pgcResVEXO->currentItem()->data(Qt::UserRole).toString());
}

void TfrmVexo_Restore::showPage()
{
    // The criteria belong to a type, so the box is replaced rather than cleared. On the first call
    // m_box is null and the delete does nothing.
    delete m_box;
    m_box = new MessageSearchBox(type().tag, MessageSearchBox::Archive);
    m_right->insertWidget(0, m_box);
    orderTabs(this);
    connect(m_box, &SearchBox::asked, this, [this] { guarded([&] { search(); }); });
    search();
}

void TfrmVexo_Restore::search()
{
    Rows rows;
    // The Archive object lives through findMessages, which is given its name; without an archive
    // the rows stay empty and the label says why.
    if (Archive::exists()) {
        const Archive archive;
        rows = findMessages(type(), m_box->wanted(), QString(type().aged) + " DESC", most, Archive::name);
    }
    wdbgrdRestoreVexo->setMessages(type(), rows);
    // Reaching the limit counts as having more: 9999 rows give the plain number, 10000 give
    // CAP_MORE_FOUND.
    lblFound->setText(rows.isEmpty() ? texts(Archive::exists() ? "CAP_NONE_FOUND" : "CAP_NO_ARCHIVE")
            : rows.size() == most    ? texts("CAP_MORE_FOUND", most)
                                     : texts("CAP_FOUND", rows.size()));
    // Called directly because btnSelectAll depends on the number of rows, which a change of
    // selection doesn't report.
    updateButtons();
}

void TfrmVexo_Restore::updateButtons()
{
    btnSelectAll->setEnabled(wdbgrdRestoreVexo->model()->rowCount() > 0);
    btnRestore->setEnabled(wdbgrdRestoreVexo->selectionModel()->hasSelection());
}

void TfrmVexo_Restore::restore()
{
    const QList<Row> rows = wdbgrdRestoreVexo->selected();
    const int selected = int(rows.size());
    if (selected == 0) {
        MessageDlgC(texts("MSG_NO_FOUND"), mtInformation);
        return;
    }
    if (MessageDlgC(texts("MSG_CONFIRM_RESTORE", selected) + "\n" + texts("MSG_CONFIRM_RESTORE2"), mtConfirmation, mbYesNo)
        != mrYes)
        return;

    QStringList failures;
    int done = 0;
    // With 45 selected the batches are 20, 20 and 5, and done goes 20, 40, 45. The step comes
    // before its batch, so when it returns false that batch isn't started and done still counts
    // just what was handled.
    for (Progress progress(texts("CAP_RESTORING"), selected); done < selected && progress.step(qMin(atOnce, selected - done));
         done = qMin(done + atOnce, selected))
        failures += restoreMessages(type(), rows.mid(done, atOnce));
    // Sent after a stop or failures too, since earlier batches may have brought messages back.
    emit messageChanges().happened();

    // Each entry in failures counts as one message: stopped after 40 of 45 with 3 failures, this
    // reports 37 of 45. The report below names no more than the first ten failures but gives their
    // full number.
    QStringList report {texts("SYS_RS_CM", done - failures.size(), selected)};
    if (!failures.isEmpty())
        report << texts("SYS_RF_CM", failures.size()) << failures.mid(0, 10);
    MessageDlgC(report.join('\n'), failures.isEmpty() ? mtInformation : mtWarning);
}

void RestoreVexoMsg()
{
    if (frmVexo_Restore)
        return frmVexo_Restore->raise();
    // The window lives on the stack and exec() blocks until it closes; the QPointer then becomes
    // null by itself, so the next call opens a new one.
    TfrmVexo_Restore window(dialogOwner());
    frmVexo_Restore = &window;
    window.exec();
}
