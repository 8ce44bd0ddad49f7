#include "vexo/transfer/vexo_Restore.h"
#include "commkit/captions.h"
#include "commkit/CustDialogs.h"
#include "commkit/guard.h"
#include "commkit/progress.h"
#include "platform/data/archive.h"
#include "platform/ui/icons.h"
#include "vexo/message/changes.h"
#include "vexo/message/msgcolumns.h"
#include "vexo/message/msgsearch.h"
#include "vexo/message/msgsubject.h"
#include "vexo/transfer/archiving.h"

#include <QAbstractTableModel>
#include <QApplication>
#include <QDialogButtonBox>
#include <QHeaderView>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QStyledItemDelegate>
#include <QTableView>
#include <QVBoxLayout>

QPointer<TfrmVexo_Restore> frmVexo_Restore;

namespace {

const Texts texts("vexo_Restore.lng");

constexpr int most = 10000, atOnce = 20;

enum { Party, Subject, State };

// The officer who sent it, and how to reach them.
QString officer(const Row &row)
{
    QStringList lines {texts("CAP_OFFICER", row.text("OFFICER_NAME"))};
    for (const char *phone : {"OFFICER_PHONE", "OFFICER_TEL", "CONTACT_TEL"})
        if (row.has(phone))
            lines << texts("CAP_PHONE", row.text(phone));
    return lines.join('\n');
}

// Signs stand at the first line, as texts do.
class TopDelegate : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    void initStyleOption(QStyleOptionViewItem *option, const QModelIndex &index) const override
    {
        QStyledItemDelegate::initStyleOption(option, index);
        option->decorationAlignment = Qt::AlignTop | Qt::AlignHCenter;
    }
};

}

// Who sent or got a message, what it is about in up to four lines, and its state or sender.
class ArchivedMessages : public QAbstractTableModel
{
public:
    using QAbstractTableModel::QAbstractTableModel;

    void show(const MessageType &type, const Rows &rows)
    {
        beginResetModel();
        m_type = &type;
        m_rows = rows;
        endResetModel();
    }
    const MessageType &type() const { return *m_type; }
    Row message(int row) const { return m_rows.at(row); }

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : m_rows.size(); }
    int columnCount(const QModelIndex &parent = {}) const override { return parent.isValid() || !m_type ? 0 : 3; }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        if (role != Qt::DisplayRole || orientation != Qt::Horizontal || !m_type)
            return {};
        const char *last = m_type->outgoing ? "CAP_STATUS" : hasOfficer() ? "CAP_SENDER" : "CAP_DATETIME";
        return texts(section == Party ? (m_type->outgoing ? "CAP_SENDER" : "CAP_RECIPIENT")
                : section == Subject  ? "CAP_SUBJECT"
                                      : last);
    }
    QVariant data(const QModelIndex &index, int role) const override
    {
        if (role == Qt::TextAlignmentRole)
            return int(Qt::AlignLeft | Qt::AlignTop);
        if (role != Qt::DisplayRole && role != Qt::DecorationRole)
            return {};
        const Row row = m_rows.at(index.row());
        const bool hasState = index.column() == State && m_type->outgoing;
        if (role == Qt::DecorationRole)
            return hasState ? icon(statusIcons[aVexo_common->GetStatusIcoIndex(row.toInt("STATUS"))]) : QVariant();
        if (hasState)
            return aVexo_common->GetTrackingStatusDesc(row.toInt("STATUS"));
        if (index.column() == State)
            return hasOfficer() ? officer(row) : row.toDateTime("ACK_DATE").toString("yyyy/MM/dd\nHH:mm:ss");
        if (index.column() == Party)
            return row.text(m_type->party) + (m_type->outgoing ? QString() : "\n" + texts("CAP_ICR", row.text("ICR")));
        const MessageSubject subject = subjectOf(m_type->code, row);
        return subject.subject + "\n" + subject.details;
    }

private:
    bool hasOfficer() const { return m_rows.indexOf("OFFICER_NAME") >= 0; }

    const MessageType *m_type = nullptr;
    Rows m_rows;
};

static QListWidget *typeList()
{
    auto *list = named("pgcResVEXO", new QListWidget);
    for (const MessageType &type : archivedTypes()) {
        auto *item = new QListWidgetItem(
            icon(type.table == QLatin1String("M_ACK") ? "acknowledged" : type.tag), aVexo_common->GetMsgName(type.code), list);
        item->setData(Qt::UserRole, type.code);
    }
    list->setSizeAdjustPolicy(QAbstractItemView::AdjustToContents);
    list->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Expanding);
    return list;
}

TfrmVexo_Restore::TfrmVexo_Restore(QWidget *parent) : QDialog(parent)
{
    setObjectName("frmVexo_Restore");
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    pgcResVEXO = typeList();
    m_messages = new ArchivedMessages(this);
    wdbgrdRestoreVexo = named("wdbgrdRestoreVexo", new QTableView);
    wdbgrdRestoreVexo->setModel(m_messages);
    wdbgrdRestoreVexo->setItemDelegate(new TopDelegate(wdbgrdRestoreVexo));
    wdbgrdRestoreVexo->setSelectionBehavior(QAbstractItemView::SelectRows);
    wdbgrdRestoreVexo->setTabKeyNavigation(false);
    wdbgrdRestoreVexo->verticalHeader()->hide();
    wdbgrdRestoreVexo->horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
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

    connect(pgcResVEXO, &QListWidget::currentRowChanged, this, [this] { guarded([&] { showPage(); }); });
    connect(btnSelectAll, &QPushButton::clicked, wdbgrdRestoreVexo, &QTableView::selectAll);
    connect(btnRestore, &QPushButton::clicked, this, [this] { guarded([&] { restore(); }); });
    connect(wdbgrdRestoreVexo, &QTableView::doubleClicked, btnRestore, &QPushButton::click);
    connect(wdbgrdRestoreVexo->selectionModel(), &QItemSelectionModel::selectionChanged, this, &TfrmVexo_Restore::updateButtons);
    connect(close, &QPushButton::clicked, this, &QDialog::reject);
    resize(QSize(1100, 720));
    pgcResVEXO->setCurrentRow(0);
}

void TfrmVexo_Restore::showPage()
{
    const MessageType &type = messageType(pgcResVEXO->currentItem()->data(Qt::UserRole).toString());
    delete m_box;
    m_box = new MessageSearchBox(type.tag, MessageSearchBox::Archive);
    m_right->insertWidget(0, m_box);
    connect(m_box, &SearchBox::asked, this, [this] { guarded([&] { search(); }); });
    search();
}

void TfrmVexo_Restore::search()
{
    const MessageType &type = messageType(pgcResVEXO->currentItem()->data(Qt::UserRole).toString());
    Rows rows;
    if (Archive::exists()) {
        const Archive archive;
        rows = findMessages(type, m_box->wanted(), QString(type.aged) + " DESC", most, Archive::name);
    }
    m_messages->show(type, rows);
    wdbgrdRestoreVexo->horizontalHeader()->setSectionResizeMode(Subject, QHeaderView::Stretch);
    for (const int column : {Party, State})
        wdbgrdRestoreVexo->setColumnWidth(column, fontMetrics().averageCharWidth() * 28);
    const QAbstractItemView &view = *wdbgrdRestoreVexo;
    int height = 0; // of the tallest in sight: to measure all would take long
    for (int row = 0; row < qMin(rows.size(), 10); ++row)
        height = qMax(height, view.sizeHintForRow(row));
    wdbgrdRestoreVexo->verticalHeader()->setDefaultSectionSize(height);
    if (!rows.isEmpty())
        wdbgrdRestoreVexo->selectRow(0);
    lblFound->setText(rows.isEmpty() ? texts(Archive::exists() ? "CAP_NONE_FOUND" : "CAP_NO_ARCHIVE")
            : rows.size() == most    ? texts("CAP_MORE_FOUND", most)
                                     : texts("CAP_FOUND", rows.size()));
    updateButtons();
}

void TfrmVexo_Restore::updateButtons()
{
    btnSelectAll->setEnabled(m_messages->rowCount() > 0);
    btnRestore->setEnabled(wdbgrdRestoreVexo->selectionModel()->hasSelection());
}

void TfrmVexo_Restore::restore()
{
    QList<Row> rows;
    for (const QModelIndex &index : wdbgrdRestoreVexo->selectionModel()->selectedRows())
        rows << m_messages->message(index.row());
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
    for (Progress progress(texts("CAP_RESTORING"), selected); done < selected && progress.step(qMin(atOnce, selected - done));
         done = qMin(done + atOnce, selected))
        failures += restoreMessages(m_messages->type(), rows.mid(done, atOnce));
    emit messageChanges().happened();

    QStringList report {texts("SYS_RS_CM", done - failures.size(), selected)};
    if (!failures.isEmpty())
        report << texts("SYS_RF_CM", failures.size()) << failures.mid(0, 10);
    MessageDlgC(report.join('\n'), failures.isEmpty() ? mtInformation : mtWarning);
}

void RestoreVexoMsg()
{
    if (frmVexo_Restore)
        return frmVexo_Restore->raise();
    TfrmVexo_Restore window(QApplication::activeWindow());
    frmVexo_Restore = &window;
    window.exec();
}
