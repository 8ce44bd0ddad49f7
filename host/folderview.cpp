/*
 * Shows one host folder at a time, driven entirely by its FolderType. open() chooses the type and
 * read() fetches its rows, which pass through FolderModel and a sorting proxy into the list.
 * Selected list rows go the opposite way through entryAt() to the unsorted rows, and run() hands
 * these to the type's own function before it reads the folder again. Until the first open() there
 * is no type, and the public methods then do nothing or return an empty answer.
 */
#include "host/folderview.h"
#include "commkit/common.h"
#include "host/folders.h"
#include "platform/ui/grid.h"
#include "platform/ui/selection.h"

#include <QAbstractTableModel>
#include <QHeaderView>
#include <QLabel>
#include <QScrollArea>
#include <QSortFilterProxyModel>
#include <QTableView>
#include <QVBoxLayout>

static const Texts texts("ovra.lng");

// Holds a folder's rows and columns and makes each cell's text on demand. Both are replaced
// together in show(), so that a column's function never meets rows of another folder.
class FolderModel : public QAbstractTableModel
{
public:
    using QAbstractTableModel::QAbstractTableModel;

    void show(const FolderType &folder, const Rows &read)
    {
        // A reset makes the view drop its selection, which is why read() notes the place
        // beforehand.
        beginResetModel();
        columns = folder.columns;
        rows = read;
        endResetModel();
    }

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : rows.size(); }
    int columnCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(columns.size()); }
    QVariant data(const QModelIndex &index, int role) const override
    {
        // The proxy sorts by this role too, hence by the text as shown: "10" comes before "9".
        return role == Qt::DisplayRole ? columns[size_t(index.column())].text(rows.at(index.row())) : QVariant();
    }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        return orientation == Qt::Horizontal && role == Qt::DisplayRole ? QVariant(texts(columns[size_t(section)].caption))
                                                                        : QVariant();
    }

    Rows rows;
    std::span<const FolderColumn> columns;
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
    m_trouble = new QLabel;
    m_trouble->setObjectName("lblTrouble");
    m_trouble->setWordWrap(true);
    m_trouble->setMargin(6);
    m_trouble->hide();
    m_list = new RowsView;
    m_list->setObjectName("grdFolder");
    m_list->setModel(m_sorted);
    m_list->setSortingEnabled(true);
    // Column -1 keeps the order in which the rows were read until the user clicks a header.
    m_list->sortByColumn(-1, Qt::AscendingOrder);
    m_list->setShowGrid(false);
    m_list->setHorizontalScrollMode(QAbstractItemView::ScrollPerPixel);
    m_list->horizontalHeader()->setStretchLastSection(true);
    m_list->setContextMenuPolicy(Qt::ActionsContextMenu);
    // A child of the list with a layout of its own, so it lies over the list instead of taking
    // space beside it.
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
    // Eight lines of text; longer details scroll within.
    m_bottom->setFixedHeight(m_details->fontMetrics().lineSpacing() * 8);
    m_bottom->setWidget(m_details);

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(m_title);
    layout->addWidget(m_trouble);
    layout->addWidget(m_list, 1);
    layout->addWidget(m_bottom);

    connect(m_list, &QTableView::activated, this, [this] { run(Command::Open); });
    // The selection model was created by setModel() above. Another setModel() would replace it,
    // and this connection would hear nothing more.
    connect(m_list->selectionModel(), &QItemSelectionModel::selectionChanged, this, [this] {
        showDetails();
        emit selectionChanged();
    });
}

void FolderView::open(const QString &folder)
{
    const FolderType *type = folderType(folder);
    // Each type is one global object, so comparing addresses is enough. Opening the same folder
    // again keeps column widths and selection.
    if (type == m_type)
        return refresh();
    m_type = type;
    m_title->setText(texts("CAP_" + folder));
    m_empty->clear();
    m_trouble->hide();
    m_model->show(*type, {}); // the former folder's rows go, even when this one can't be read
    const QHeaderView &titles = *m_list->horizontalHeader();
    // Widths are given in characters: 20 at an average of 7 pixels make 140, unless the title
    // needs more.
    for (int i = 0; i < int(type->columns.size()); ++i)
        m_list->setColumnWidth(
            i, qMax(titles.sectionSizeHint(i), type->columns[size_t(i)].width * m_list->fontMetrics().averageCharWidth()));
    m_list->scrollToTop();
    refresh();
}

void FolderView::read(bool byUser)
{
    if (!m_type)
        return;
    const Rows rows = m_type->read();
    showState(rows.isEmpty());
    // Equal rows leave the model alone. Without this, each follow() would reset the list under the
    // user's hands.
    if (rows == m_model->rows) {
        emit selectionChanged(); // the user's rights may have changed
        return;
    }
    // Has to be made before show() while the old rows can still be asked for their keys. Row
    // numbers wouldn't do, since they shift when entries come or go.
    ListPlace place(*m_list, [this](int row) { return keyOf(entryAt(row)); });
    m_model->show(*m_type, rows);
    place.restore(byUser);
    // A reset clears the selection without a signal, so details and listeners are brought up to
    // date here.
    showDetails();
    emit selectionChanged();
}

// It may change while the list stays as it is: the import folder's drive goes away.
void FolderView::showState(bool isEmpty)
{
    if (isEmpty)
        m_empty->setText(m_type->empty ? m_type->empty() : texts(QString("EMPTY_") + m_type->name));
    m_trouble->setText(isEmpty || !m_type->trouble ? QString() : m_type->trouble());
    m_trouble->setHidden(m_trouble->text().isEmpty());
}

QList<Row> FolderView::selection() const
{
    QList<Row> entries;
    for (const int row : rowsOf(m_list->selectionModel()->selection()))
        entries << entryAt(row);
    return entries;
}

Row FolderView::entryAt(int row) const
{
    // The list counts rows as sorted, the model as read: when source row 5 is shown first,
    // entryAt(0) returns rows.at(5).
    return m_model->rows.at(m_sorted->mapToSource(m_sorted->index(row, 0)).row());
}

void FolderView::showDetails()
{
    // A type without a details column has "" there, whose first character is the terminating zero
    // and counts as false.
    const bool wanted = m_type && *m_type->details;
    m_empty->setVisible(m_model->rows.isEmpty());
    m_bottom->setVisible(wanted && !m_model->rows.isEmpty());
    const QList<Row> entries = selection();
    // Details belong to exactly one entry; with none or several selected the text is empty.
    const QString text = wanted && entries.size() == 1 ? entries.first().text(m_type->details) : QString();
    m_details->setText(QString(text).replace("\n\r", "\n"));
}

QString FolderView::keyOf(const Row &entry) const
{
    return entry.text(m_type->key);
}

QString FolderView::summary() const
{
    return m_type ? texts(m_type->count, m_model->rows.size()) : QString();
}

Commands FolderView::enabledCommands() const
{
    const QList<Row> entries = selection();
    return m_type && !entries.isEmpty() ? m_type->enabled(entries) : Commands();
}

bool FolderView::isAllowed() const
{
    // A type without a right of its own is open to everybody. Otherwise the user's rights are
    // asked anew at each call.
    return !m_type || !m_type->right || Host::instance().data->generalAccessAllowed(*m_type->right);
}

bool FolderView::run(Command command)
{
    // Checked again at this moment, because rights and selection may have changed since the
    // commands were last shown as enabled. Activating a row comes here directly as well.
    const bool allowed = isAllowed() && enabledCommands().testFlag(command);
    if (allowed)
        m_type->run(command, selection());
    // Also after a refusal, so that the list and whoever listens to selectionChanged() catch up
    // with the present state.
    refresh();
    return allowed;
}
