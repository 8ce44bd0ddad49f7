#include "host/folderview.h"
#include "commkit/common.h"
#include "commkit/CustDialogs.h"
#include "commkit/guard.h"
#include "platform/data/routines.h"
#include "platform/ui/icons.h"
#include "vexo_comm/vexo_common.h"

#include <QAbstractTableModel>
#include <QFileInfo>
#include <QHeaderView>
#include <QLabel>
#include <QScrollArea>
#include <QScrollBar>
#include <QSortFilterProxyModel>
#include <QTableView>
#include <QVBoxLayout>

namespace {

const Texts texts("ovra.lng");
const Texts names("vexo_common.lng");

QString moment(const QVariant &value)
{
    return value.isNull() ? QString() : value.toDateTime().toString("yyyy/MM/dd HH:mm");
}

QString company(const Row &entry)
{
    return messageType(entry.text("MSG_ID")).outgoing ? entry.text("SID") : entry.text("RID");
}

QString reference(const Row &entry)
{
    const QString manifest = entry.text("UXR");
    return manifest.isEmpty() ? entry.text("REF_NO") : manifest;
}

struct FolderColumn
{
    const char *caption;
    int width; // in characters
    QString (*text)(const Row &entry);
};

const QList<FolderColumn> outboxColumns {
    {"COL_MESSAGE", 26, [](const Row &entry) { return names(entry.text("MSG_ID")); }},
    {"COL_SUBJECT", 50, [](const Row &entry) { return entry.text("SUBJECT"); }},
    {"COL_REFERENCE", 20, reference},
    {"COL_COMPANY", 16, company},
    {"COL_ICR", 18, [](const Row &entry) { return entry.text("ICR"); }},
};

const QList<FolderColumn> trashColumns {
    {"COL_MESSAGE", 26, [](const Row &entry) { return names(entry.text("MSG_ID")); }},
    {"COL_SUBJECT", 50, [](const Row &entry) { return entry.text("SUBJECT"); }},
    {"COL_REFERENCE", 20, reference},
    {"COL_COMPANY", 16, company},
    {"COL_DELETED_BY", 12, [](const Row &entry) { return entry.text("DEL_USERNAME"); }},
    {"COL_DELETED_ON", 18, [](const Row &entry) { return moment(entry.value("DEL_DATETIME")); }},
};

QString importState(const Row &entry)
{
    const int status = entry.toInt("STATUS");
    return texts(status == 4 ? "IMPORT_FAILED" : status == 1 ? "IMPORT_RUNNING" : "IMPORT_WAITING");
}

const QList<FolderColumn> importColumns {
    {"COL_FILE", 40, [](const Row &entry) { return QFileInfo(entry.text("FLATFILE")).fileName(); }},
    {"COL_STATE", 16, importState},
    {"COL_QUEUED_ON", 24, [](const Row &entry) { return moment(entry.value("PREPARE_DATE")); }},
    {"COL_QUEUED_BY", 12, [](const Row &entry) { return entry.text("UID"); }},
};

}

class FolderModel : public QAbstractTableModel
{
public:
    using QAbstractTableModel::QAbstractTableModel;

    void show(const QString &folder)
    {
        beginResetModel();
        columns = folder == "IMPORT" ? importColumns : folder == "TRASH" ? trashColumns : outboxColumns;
        if (folder == "IMPORT")
            rows = selectRows("IMPORT_Q", {{"SRVC_ID", "VEXO"}}, "PREPARE_DATE DESC, FLATFILE");
        else
            readMessages(folder);
        endResetModel();
    }

    void readMessages(const QString &folder)
    {
        // In the trash an entry lies under the code of its message type.
        QVariantList codes;
        if (folder == "TRASH")
            for (const MessageType &type : messageTypes())
                codes << type.code;
        else
            codes << folder;
        QVariantList hidden;
        for (const QString &id : Host::instance().data->hiddenCompanies("VEXO"))
            hidden << id;
        const Where where = Where().in("F.FLDR_CODE", codes).notIn("L.SID", hidden).notIn("L.RID", hidden).raw("F.HIDDEN = 0");
        rows = Connection::instance().read(
            "SELECT L.*, F.FLDR_CODE, F.DEL_USERNAME, F.DEL_DATETIME FROM MSG_FLDR F JOIN MSG_LOG L ON L.UR = F.UR"
                + where.clause() + " ORDER BY L.UR DESC",
            where.values(), {"MSG_LOG", "MSG_FLDR"});
    }

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : rows.size(); }
    int columnCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(columns.size()); }
    QVariant data(const QModelIndex &index, int role) const override
    {
        return role == Qt::DisplayRole ? columns.at(index.column()).text(rows.at(index.row())) : QVariant();
    }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        return orientation == Qt::Horizontal && role == Qt::DisplayRole ? QVariant(texts(columns.at(section).caption))
                                                                        : QVariant();
    }

    Rows rows;
    QList<FolderColumn> columns = outboxColumns;
};

FolderView::FolderView(QWidget *parent) : QWidget(parent)
{
    m_model = new FolderModel(this);
    m_sorted = new QSortFilterProxyModel(this);
    m_sorted->setSourceModel(m_model);
    m_sorted->setSortCaseSensitivity(Qt::CaseInsensitive);

    m_title = new QLabel;
    m_title->setObjectName("lblTitle");
    m_title->setMargin(6);
    QFont large = m_title->font();
    large.setBold(true);
    large.setPointSizeF(large.pointSizeF() * 1.25);
    m_title->setFont(large);
    m_list = new QTableView;
    m_list->setObjectName("grdFolder");
    m_list->setModel(m_sorted);
    m_list->setSelectionBehavior(QAbstractItemView::SelectRows);
    m_list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    m_list->setSortingEnabled(true);
    m_list->sortByColumn(-1, Qt::AscendingOrder);
    m_list->setShowGrid(false);
    m_list->setAlternatingRowColors(true);
    m_list->setWordWrap(false);
    m_list->setHorizontalScrollMode(QAbstractItemView::ScrollPerPixel);
    m_list->verticalHeader()->hide();
    m_list->verticalHeader()->setDefaultSectionSize(m_list->fontMetrics().height() + 8);
    m_list->horizontalHeader()->setStretchLastSection(true);
    m_list->horizontalHeader()->setHighlightSections(false);
    m_list->horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    m_list->setContextMenuPolicy(Qt::ActionsContextMenu);
    m_empty = new QLabel(m_list);
    m_empty->setObjectName("lblEmpty");
    m_empty->setAlignment(Qt::AlignCenter);
    m_empty->setWordWrap(true);
    m_empty->setForegroundRole(QPalette::PlaceholderText);
    (new QVBoxLayout(m_list))->addWidget(m_empty);
    m_details = new QLabel;
    m_details->setObjectName("lblDetails");
    m_details->setTextInteractionFlags(Qt::TextSelectableByMouse);
    m_details->setAlignment(Qt::AlignTop | Qt::AlignLeft);
    m_details->setWordWrap(true);
    m_details->setMargin(8);
    m_bottom = new QScrollArea; // a manifest file may have hundreds of faults
    m_bottom->setWidgetResizable(true);
    m_bottom->setFrameShape(QFrame::NoFrame);
    m_bottom->setFixedHeight(m_details->fontMetrics().lineSpacing() * 8);
    m_bottom->setWidget(m_details);

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(m_title);
    layout->addWidget(m_list, 1);
    layout->addWidget(m_bottom);

    connect(m_list, &QTableView::activated, this, [this] { run(Command::Open); });
    connect(m_list->selectionModel(), &QItemSelectionModel::selectionChanged, this, [this] {
        showDetails();
        emit selectionChanged();
    });
}

void FolderView::open(const QString &folder)
{
    if (folder == m_folder)
        return refresh();
    m_folder = folder;
    m_title->setText(texts("CAP_" + folder));
    const bool imports = folder == "IMPORT";
    const bool waits = imports && !isSwitchedOn(Host::instance().data->parameter("AUTOMATION", "AUTOIMPORT"));
    m_empty->setText(imports && !QFileInfo(ImportPath).isReadable() ? texts("EMPTY_IMPORT_NONE", ImportPath)
            : waits                                                 ? texts("EMPTY_IMPORT_OFF")
                                                                    : texts("EMPTY_" + folder));
    m_model->show(folder);
    for (int i = 0; i < m_model->columns.size(); ++i)
        m_list->setColumnWidth(i, m_model->columns.at(i).width * m_list->fontMetrics().averageCharWidth());
    if (!m_model->rows.isEmpty())
        m_list->selectRow(0);
    showDetails();
    emit selectionChanged();
}

void FolderView::refresh()
{
    if (m_folder.isEmpty())
        return;
    QSet<QString> selected;
    for (const Row &entry : selection())
        selected << keyOf(entry);
    const int place = m_list->currentIndex().row();
    const int fromTop = m_list->verticalScrollBar()->value(), fromLeft = m_list->horizontalScrollBar()->value();
    m_model->show(m_folder);
    QItemSelection again;
    for (int i = 0; i < m_sorted->rowCount(); ++i)
        if (selected.contains(keyOf(m_model->rows.at(m_sorted->mapToSource(m_sorted->index(i, 0)).row()))))
            again.select(m_sorted->index(i, 0), m_sorted->index(i, m_sorted->columnCount() - 1));
    if (!again.isEmpty())
        m_list->selectionModel()->setCurrentIndex(again.first().topLeft(), QItemSelectionModel::NoUpdate);
    m_list->selectionModel()->select(again, QItemSelectionModel::ClearAndSelect);
    if (again.isEmpty() && m_sorted->rowCount() > 0) // what was selected is gone: go on where it was
        m_list->selectRow(qBound(0, place, m_sorted->rowCount() - 1));
    // The list is read again at intervals: it must not move under a user who looks through it.
    m_list->verticalScrollBar()->setValue(fromTop);
    m_list->horizontalScrollBar()->setValue(fromLeft);
    showDetails();
    emit selectionChanged();
}

QList<Row> FolderView::selection() const
{
    QList<Row> entries;
    for (const QModelIndex &index : m_list->selectionModel()->selectedRows())
        entries << m_model->rows.at(m_sorted->mapToSource(index).row());
    return entries;
}

void FolderView::showDetails()
{
    m_empty->setVisible(m_model->rows.isEmpty());
    m_bottom->setVisible(!m_model->rows.isEmpty());
    const QList<Row> entries = selection();
    const QString text = entries.size() == 1 ? entries.first().text(m_folder == "IMPORT" ? "REMARKS" : "DETAILS") : QString();
    m_details->setText(QString(text).replace("\n\r", "\n"));
}

QString FolderView::keyOf(const Row &entry) const
{
    return entry.text(m_folder == "IMPORT" ? "FLATFILE" : "UR");
}

QString FolderView::summary() const
{
    return texts(m_folder == "IMPORT" ? "CAP_FILE_COUNT" : "CAP_MESSAGE_COUNT", m_model->rows.size());
}

Commands FolderView::enabledCommands() const
{
    const QList<Row> entries = selection();
    if (entries.isEmpty() || !hasService("VEXO"))
        return {};
    if (m_folder == "IMPORT")
        return Command::Delete;
    const DataManager &data = *Host::instance().data;
    const bool trash = m_folder == "TRASH";
    QHash<QString, bool> asked; // once for each company
    for (const Row &entry : entries)
        if (const QString id = company(entry); !asked.contains(id))
            asked[id] = data.accessAllowed("VEXO", id, trash ? Right::Delete : Right::Sign);
    const bool mayChange = !asked.values().contains(false);
    Commands commands;
    commands.setFlag(Command::Delete, mayChange);
    commands.setFlag(Command::Undelete, mayChange && trash);
    // A message comes out of the trash to be opened.
    commands.setFlag(Command::Open,
        entries.size() == 1 && (mayChange || !trash)
            && data.accessAllowed("VEXO", company(entries.first()), Right::OpenOrCreate));
    return commands;
}

void FolderView::run(Command command)
{
    if (!enabledCommands().testFlag(command))
        return;
    const QList<Row> entries = selection();
    if (command == Command::Open)
        openMessage(entries.first());
    else if (command == Command::Undelete)
        restore(entries);
    else if (m_folder == "TRASH")
        deleteForGood(entries);
    else if (m_folder == "IMPORT")
        removeFiles(entries);
    else
        removeSignatures(entries);
    refresh();
}

namespace {

void send(const char *command, const Row &entry)
{
    callService("VEXO",
        {command, entry.toInt("UR"), entry.text("MSG_ID"), entry.text("UXR"), "", entry.text("SID"), entry.text("RID"),
            entry.text("ICR"), entry.text("REF_NO")});
}

bool isFiled(const Row &entry)
{
    return countRows("MSG_FLDR", {{"UR", entry.value("UR")}}) > 0;
}

// What another workstation has taken out meanwhile needs no word, unless it was the only one. After two failures in a row
// the others would fare no better.
void sendEach(const char *command, const QList<Row> &entries)
{
    int failures = 0;
    for (const Row &entry : entries)
        if (failures < 2 && (entries.size() == 1 || isFiled(entry))) {
            guarded([&] { send(command, entry); });
            failures = isFiled(entry) ? failures + 1 : 0;
        }
}

}

void FolderView::restore(const QList<Row> &entries)
{
    sendEach("UNDELETE_MSG", entries);
}

void FolderView::deleteForGood(const QList<Row> &entries)
{
    const QString question = entries.size() == 1
        ? texts("ASK_DELETE_ONE", names(entries.first().text("MSG_ID")), reference(entries.first()))
        : texts("ASK_DELETE_MANY", int(entries.size()));
    if (MessageDlgC(question, mtConfirmation, mbYesNo) != mrYes)
        return;
    QVariantList command {"DELETE_TRASH_MSG"};
    for (const Row &entry : entries)
        command << entry.value("UR");
    guarded([&] { callService("VEXO", command); });
}

void FolderView::removeSignatures(const QList<Row> &entries)
{
    const QString question = entries.size() == 1
        ? texts("ASK_UNSIGN_ONE", names(entries.first().text("MSG_ID")), reference(entries.first()))
        : texts("ASK_UNSIGN_MANY", int(entries.size()));
    if (MessageDlgC(question, mtConfirmation, mbYesNo) != mrYes)
        return;
    sendEach("DEL_SIGN", entries);
}

void FolderView::removeFiles(const QList<Row> &entries)
{
    if (MessageDlgC(texts("ASK_REMOVE_FILES", int(entries.size())), mtConfirmation, mbYesNo) != mrYes)
        return;
    for (const Row &entry : entries)
        callService("VEXO", {"DEL_IMP_MSG", entry.text("FLATFILE")});
    callService("VEXO", {"UPDATE_QUEUE"});
}

// The module looks at rights, locks and signatures itself, as it does for its own list.
void FolderView::openMessage(const Row &entry)
{
    const QString type = entry.text("MSG_ID"), key = type == "EMCM01" ? entry.text("UXR") : entry.text("REF_NO");
    callService("VEXO",
        {"DIRECT_OPEN_MSG", entry.toInt("UR"), entry.text("ICR"), entry.text("SID"), key, entry.text("RID"), type, 0,
            entry.text("REF_NO"), type});
}
