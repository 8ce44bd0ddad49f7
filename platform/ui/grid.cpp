#include "platform/ui/grid.h"
#include "platform/ui/binding.h"
#include "platform/ui/emptytext.h"
#include "platform/ui/icons.h"
#include "platform/ui/reveal.h"
#include "platform/ui/tabletext.h"

#include <QComboBox>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QScopedValueRollback>
#include <QShortcut>

QWidget *CellDelegate::createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &index) const
{
    const auto *model = static_cast<const GridModel *>(index.model());
    const GridColumn &column = model->column(index.column());
    if (const CodeList list = model->choicesAt(index); !list.isEmpty()) {
        auto *box = new QComboBox(parent);
        box->addItem(QString(), QString(""));
        for (const CodeItem &item : list)
            box->addItem(item.text.isEmpty() ? item.code : item.text, item.code);
        new Binding(box, {.kind = FieldKind::Choice});
        return box;
    }
    return line(parent, {.maxLength = column.maxLength, .upperCase = column.upperCase, .picture = column.picture});
}

QLineEdit *CellDelegate::line(QWidget *parent, const FieldSpec &spec)
{
    auto *edit = new QLineEdit(parent);
    edit->setFrame(false);
    new Binding(edit, spec);
    return edit;
}

void CellDelegate::setEditorData(QWidget *editor, const QModelIndex &index) const
{
    if (!m_writing) // else it holds that text, as it was typed
        editor->findChild<Binding *>()->setText(index.data(Qt::EditRole).toString());
}

void CellDelegate::setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const
{
    const QScopedValueRollback writing(m_writing, true);
    const auto *binding = editor->findChild<Binding *>();
    model->setData(index, binding->text(), binding->isUnfinished() ? int(GridModel::Unfinished) : int(Qt::EditRole));
    model->setData(index, binding->loss() ? userError(binding->loss(), {}).text() : QString(), GridModel::Loss);
}

bool CellDelegate::eventFilter(QObject *object, QEvent *event)
{
    auto *editor = static_cast<QWidget *>(object);
    auto *binding = editor->findChild<Binding *>();
    const QWidget *typing = editor->window()->focusWidget();
    // A click into the table comes yet: see Grid::focusInEvent(). Other tables close the cell.
    const bool isClicked = typing == parent() && qobject_cast<const Grid *>(typing) && event->type() == QEvent::FocusOut
        && static_cast<QFocusEvent *>(event)->reason() == Qt::MouseFocusReason;
    if (event->type() == QEvent::FocusOut && (isClicked || typing == editor || (!typing && !binding->text().isEmpty()))) {
        emit commitData(editor);
        return isClicked; // the line gets the focus back, and keeps what is selected in it
    }
    if (event->type() == QEvent::WindowActivate && typing != editor) { // a finding has led elsewhere meanwhile
        emit commitData(editor);
        emit closeEditor(editor);
    }
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
    if (key == Qt::Key_Escape) {
        binding->takeBack();
        emit commitData(editor);
    }
    if (key == Qt::Key_Return || key == Qt::Key_Enter) { // Qt would do it later, when a scanner has typed on already
        emit commitData(editor);
        emit closeEditor(editor, SubmitModelCache);
        goDown();
        return true;
    }
    return QStyledItemDelegate::eventFilter(object, event);
}

// Where the first column is fixed, so are the rows, and what comes next belongs into the one below. Behind the last one no cell
// is current: one number too many replaces none.
void CellDelegate::goDown() const
{
    auto *table = static_cast<QTableView *>(parent());
    const QModelIndex cell = table->currentIndex(), below = cell.siblingAtRow(cell.row() + 1);
    if (!cell.isValid() || cell.siblingAtColumn(0).flags() & Qt::ItemIsEditable)
        return;
    table->setCurrentIndex(below);
    if (below.isValid() && !table->indexWidget(below))
        table->edit(below);
}

void GridModel::setRows(
    DataSet *rows, std::span<const GridColumn> columns, const QStringList &titles, const QList<CodeList> &lists)
{
    if (m_rows)
        m_rows->disconnect(this);
    beginResetModel();
    m_rows = rows;
    m_cut = {};
    m_columns = columns;
    m_titles = titles;
    m_lists = lists;
    endResetModel();
    if (!rows)
        return;
    connect(rows, &DataSet::opened, this, &GridModel::reset);
    connect(rows, &DataSet::closed, this, &GridModel::reset);
    connect(rows, &DataSet::rowsChanged, this, &GridModel::reset);
    connect(rows, &DataSet::fieldChanged, this, [this] {
        if (const int row = m_rows->recNo(); !m_writing && row >= 0 && row < rowCount())
            emit dataChanged(index(row, 0), index(row, columnCount() - 1));
    });
}

CodeList GridModel::choicesAt(const QModelIndex &index) const
{
    const CodeList &list = m_lists.at(index.column());
    return choices && !list.isEmpty() ? choices(*m_rows, m_columns[size_t(index.column())].column, index.row()) : list;
}

void GridModel::reset()
{
    beginResetModel();
    endResetModel();
}

int GridModel::rowCount(const QModelIndex &parent) const
{
    return parent.isValid() || !m_rows || !m_rows->isActive() ? 0 : m_rows->recordCount();
}

QVariant GridModel::data(const QModelIndex &index, int role) const
{
    if (!m_rows || !index.isValid() || index.row() >= rowCount())
        return {};
    const GridColumn &column = m_columns[size_t(index.column())];
    if (const QString typed = m_rows->hasField(column.column) ? m_rows->unfinished(column.column, index.row()) : QString();
        !typed.isEmpty()) {
        if (role == Qt::DisplayRole || role == Qt::EditRole)
            return role == Qt::EditRole ? typed : "! " + typed;
        if (role == Qt::ForegroundRole)
            return warningColour();
    }
    if (!m_cut.isEmpty() && m_rows->hasField(column.column))
        if (const QVariant mark =
                m_cut.data({m_rows->bookmark(index.row()), index.column()}, m_rows->text(column.column, index.row()), role);
            !mark.isNull())
            return mark;
    if (role != Qt::DisplayRole && role != Qt::EditRole)
        return decorate ? decorate(*m_rows, index.row(), role) : QVariant();
    if (role == Qt::DisplayRole && display)
        if (const QString text = display(*m_rows, column.column, index.row()); !text.isNull())
            return text;
    if (!m_rows->hasField(column.column))
        return {};
    const QString text = m_rows->text(column.column, index.row());
    if (role == Qt::DisplayRole)
        for (const CodeItem &item : m_lists.value(index.column()))
            if (sameText(item.code, text) && !item.text.isEmpty())
                return item.text;
    return text;
}

bool GridModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    if (!m_rows || index.row() >= rowCount())
        return false;
    if (role == Loss) {
        m_cut.set({m_rows->bookmark(index.row()), index.column()}, index.data(Qt::EditRole).toString(), value.toString());
        return true;
    }
    if (index.data(Qt::EditRole) == value)
        return false;
    const char *column = m_columns[size_t(index.column())].column;
    m_writing = true; // a view must not be reset while it writes a cell
    m_rows->setRecNo(index.row());
    try {
        role == Unfinished ? m_rows->setUnfinished(column, value.toString()) : m_rows->setText(column, value.toString());
    } catch (const Error &) {
        m_writing = false;
        return false;
    }
    m_writing = false;
    emit dataChanged(this->index(index.row(), 0), this->index(index.row(), columnCount() - 1));
    return true;
}

QVariant GridModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation == Qt::Horizontal && (role == Qt::DisplayRole || role == Qt::ToolTipRole))
        return m_titles.value(section);
    return QAbstractTableModel::headerData(section, orientation, role);
}

Qt::ItemFlags GridModel::flags(const QModelIndex &index) const
{
    const bool open = editable && index.isValid() && !m_columns[size_t(index.column())].fixed;
    return QAbstractTableModel::flags(index) | (open ? Qt::ItemIsEditable : Qt::NoItemFlags);
}

void GridModel::sort(int column, Qt::SortOrder order)
{
    if (!m_rows)
        return;
    if (column < 0)
        m_rows->sort({});
    else if (column < columnCount() && m_rows->hasField(m_columns[size_t(column)].column))
        m_rows->sort(m_columns[size_t(column)].column, order == Qt::DescendingOrder);
}

RowsView::RowsView(QWidget *parent) : QTableView(parent)
{
    // Not the one cell in which the cursor stands.
    connect(new QShortcut(QKeySequence::Copy, this, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated, this,
        [this] { copyRows(*this); });
    setSelectionBehavior(QAbstractItemView::SelectRows);
    setSelectionMode(QAbstractItemView::ExtendedSelection);
    setAlternatingRowColors(true);
    setTabKeyNavigation(false);
    setWordWrap(false);
    verticalHeader()->hide();
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 8);
    horizontalHeader()->setHighlightSections(false);
    horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
}

QModelIndex RowsView::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers)
{
    if (action != MoveHome && action != MoveEnd)
        return QTableView::moveCursor(action, modifiers);
    return model()->index(action == MoveHome ? 0 : model()->rowCount() - 1, qMax(0, currentIndex().column()));
}

// Delete takes what is marked: a key that moves marks the row to which it moves, also with Ctrl.
QItemSelectionModel::SelectionFlags RowsView::selectionCommand(const QModelIndex &index, const QEvent *event) const
{
    if (!event || event->type() != QEvent::KeyPress || index.row() == currentIndex().row())
        return QTableView::selectionCommand(index, event);
    const auto &key = static_cast<const QKeyEvent &>(*event);
    const QKeyEvent plain(key.type(), key.key(), key.modifiers() & ~Qt::ControlModifier);
    return QTableView::selectionCommand(index, &plain);
}

Grid::Grid(QWidget *parent) : RowsView(parent), m_model(new GridModel(this))
{
    setModel(m_model);
    setItemDelegate(new CellDelegate(this));
    setEditable(false);
    connect(m_model, &GridModel::modelReset, this, &Grid::follow);
    connect(this, &QTableView::doubleClicked, this, [this] {
        if (!m_model->editable)
            emit opened();
    });
}

void Grid::setRows(DataSet *rows, std::span<const GridColumn> columns, const std::function<QString(const char *title)> &texts,
    const CodeLists &lists)
{
    if (m_rows)
        m_rows->disconnect(this);
    m_rows = rows;
    m_column = -1;
    if (rows) // before the model hears of it
        connect(rows, &DataSet::opened, this, [this] { m_column = -1; });
    QStringList titles;
    QList<CodeList> codes;
    for (const GridColumn &column : columns) {
        titles << texts(column.title);
        codes << (*column.list && lists ? lists(column.list) : CodeList());
    }
    m_model->setRows(rows, columns, titles, codes);
    if (rows)
        connect(rows, &DataSet::currentChanged, this, &Grid::follow);
    for (int i = 0; i < int(columns.size()); ++i) {
        bool shown = !columns[size_t(i)].spare;
        for (int row = 0; !shown && row < m_model->rowCount() && rows->hasField(columns[size_t(i)].column); ++row)
            shown = !rows->isNull(columns[size_t(i)].column, row);
        setColumnHidden(i, !shown);
    }
    share();
    follow();
}

QList<int> Grid::selectedRows() const
{
    QList<int> rows;
    for (const QModelIndex &index : selectionModel()->selectedRows())
        rows << index.row();
    if (rows.isEmpty() && m_rows && m_rows->recNo() >= 0)
        rows << m_rows->recNo();
    std::sort(rows.begin(), rows.end());
    return rows;
}

// Rows that are typed in place never move.
void Grid::setEditable(bool editable)
{
    m_model->editable = editable;
    if (isSortingEnabled() == editable) {
        sortByColumn(-1, Qt::AscendingOrder);
        setSortingEnabled(!editable);
    }
    setEditTriggers(editable ? DoubleClicked | EditKeyPressed | AnyKeyPressed | SelectedClicked : NoEditTriggers);
}

void Grid::showColumn(int column, bool shown)
{
    if (isColumnHidden(column) != shown)
        return;
    setColumnHidden(column, !shown);
    share();
}

void Grid::setEmptyText(const QString &text)
{
    m_emptyText = text;
    viewport()->update();
}

int Grid::firstColumn() const
{
    for (int i = 0; i < m_model->columnCount(); ++i)
        if (!isColumnHidden(i) && !m_model->column(i).fixed)
            return i;
    return 0;
}

void Grid::editRow(int row)
{
    open(m_model->index(row, firstColumn()));
}

void Grid::editCell(const QString &column)
{
    for (int i = 0; i < m_model->columnCount(); ++i)
        if (const QModelIndex cell = m_model->index(m_rows->recNo(), i);
            sameText(m_model->column(i).column, column) && cell.flags() & Qt::ItemIsEditable && !isColumnHidden(i)) {
            open(cell);
            reveal(openCell());
        }
}

void Grid::open(const QModelIndex &cell)
{
    setFocus();
    setCurrentIndex(cell);
    edit(cell);
    scrollTo(cell); // the view knows only now how far it reaches
}

// Typing replaces what the user has chosen, and nothing else.
bool Grid::edit(const QModelIndex &index, EditTrigger trigger, QEvent *event)
{
    if (trigger != SelectedClicked)
        stopWaiting();
    if (trigger != AnyKeyPressed || state() == EditingState)
        return QTableView::edit(index, trigger, event);
    if (m_model->editable && !m_model->column(0).fixed && !m_chosen)
        emit appendRequested();
    else if (!QTableView::edit(index, trigger, nullptr))
        return false;
    if (QWidget *cell = openCell()) // Qt would keep what a dead key has made from it
        QCoreApplication::sendEvent(cell, event);
    return true;
}

// Qt waits for the second click of a double click, and then opens the cell: it would lose what is typed meanwhile, or take the
// keyboard from another field.
void Grid::stopWaiting()
{
    QTableView::edit(currentIndex(), CurrentChanged, nullptr);
}

void Grid::flush()
{
    if (state() != EditingState)
        return;
    // The delegate writes the open cell when its editor loses the focus.
    if (QWidget *editor = openCell()) {
        commitData(editor);
        closeEditor(editor, QAbstractItemDelegate::NoHint);
    } else {
        setFocus();
    }
}

// What no column shows lies in a field beside the table, whose form refuses it.
void Grid::finish()
{
    flush();
    if (!m_rows || !m_rows->goToUnfinished())
        return;
    for (int i = 0; i < m_model->columnCount(); ++i)
        if (!m_rows->unfinished(m_model->column(i).column).isEmpty()) {
            open(m_model->index(m_rows->recNo(), i));
            reveal(openCell());
            m_rows->requireFinished();
        }
}

bool Grid::isTypedInto() const
{
    const QWidget *field = window()->focusWidget();
    return field && field != this && parentWidget()->isAncestorOf(field);
}

void Grid::keepTyping(const std::function<void()> &save)
{
    const bool isOpen = state() == EditingState;
    const QPointer<QWidget> field = window()->focusWidget();
    commitData(openCell());
    const auto *line = qobject_cast<QLineEdit *>(openCell());
    const QString typed = line ? line->text() : QString();
    const bool replaces = !line || line->selectedText() == typed;
    const int caret = line ? line->cursorPosition() : 0, column = currentIndex().column();
    const QVariant stored = currentIndex().data(Qt::EditRole);
    const qint64 row = m_rows->bookmark();
    save();
    if (const QWidget *now = window()->focusWidget(); now != this && now != field)
        return;
    if (row && !m_rows->goTo(row)) { // nothing was typed into it yet
        emit appendRequested();
        if (isOpen)
            goOnIn(m_model->index(m_rows->recNo(), column));
        else if (field)
            field->setFocus();
        return;
    }
    if (!isOpen || window()->focusWidget() != this)
        return;
    edit(currentIndex());
    auto *again = qobject_cast<QLineEdit *>(openCell());
    if (!again || replaces || currentIndex().data(Qt::EditRole) != stored)
        return;
    again->setText(typed); // "12." and the blank behind a word aren't stored, but typing goes on behind them
    again->setCursorPosition(caret);
}

void Grid::goOnIn(const QModelIndex &cell)
{
    if (QWidget *open = openCell()) {
        commitData(open);
        QTableView::closeEditor(open, QAbstractItemDelegate::NoHint);
    }
    setCurrentIndex(cell);
    edit(cell);
}

// The rows have changed under an open cell, which goes with its editor: the keyboard stays here.
void Grid::reset()
{
    const bool typing = state() == EditingState && isAncestorOf(window()->focusWidget());
    QTableView::reset();
    if (typing)
        setFocus();
}

void Grid::follow()
{
    if (m_following || !m_rows)
        return;
    if (m_chosen != m_rows->bookmark())
        m_chosen = 0;
    if (!m_rows->isActive() || m_rows->recNo() < 0 || m_rows->recNo() >= m_model->rowCount())
        return;
    if (currentIndex().row() == m_rows->recNo())
        return;
    m_following = true;
    const bool isNowhere = m_column < 0 || isColumnHidden(m_column);
    setCurrentIndex(m_model->index(m_rows->recNo(), isNowhere ? firstColumn() : m_column));
    if (selectionMode() == ExtendedSelection) // alone, also while Ctrl is held for Ctrl+S
        selectionModel()->select(currentIndex(), QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    m_following = false;
}

void Grid::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    QTableView::currentChanged(current, previous);
    if (current.isValid())
        m_column = current.column();
    if (m_following || !m_rows || !current.isValid() || current.row() == m_rows->recNo())
        return;
    m_following = true;
    try {
        m_rows->setRecNo(current.row());
    } catch (const Error &) { // the row being edited was refused: it stays the current one
    }
    m_following = false;
    follow();
}

void Grid::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key(), rows = m_model->rowCount();
    const bool enter = key == Qt::Key_Return || key == Qt::Key_Enter, last = currentIndex().row() == rows - 1;
    if (key == Qt::Key_Delete && !(event->modifiers() & ~Qt::ControlModifier)) {
        emit removeRequested();
    } else if (m_model->editable && (key == Qt::Key_Insert || (key == Qt::Key_Down && last) || (enter && !rows))) {
        emit appendRequested();
    } else if (!m_model->editable && enter && rows) {
        emit opened();
    } else if (key >= Qt::Key_Home && key <= Qt::Key_PageDown) { // all that lead to another cell
        flush();
        if (m_model->rowCount() == rows)
            QTableView::keyPressEvent(event);
        else // it has led out of a new row, which is gone, to the one above
            m_rows->last();
        if (key >= Qt::Key_Left && key <= Qt::Key_Down)
            choose(currentIndex().row());
    } else {
        QTableView::keyPressEvent(event);
    }
    if (key >= Qt::Key_Home && key <= Qt::Key_PageDown && !selectionModel()->hasSelection()) // there is no other row to go to
        selectionModel()->select(currentIndex(), QItemSelectionModel::Select | QItemSelectionModel::Rows);
}

// A click on a title, on the scroll bar or beside the rows leaves an open cell open, and typing goes on in it.
void Grid::focusInEvent(QFocusEvent *event)
{
    QTableView::focusInEvent(event);
    if (QWidget *cell = openCell(); cell && event->reason() == Qt::MouseFocusReason)
        cell->setFocus();
}

void Grid::focusOutEvent(QFocusEvent *event)
{
    stopWaiting();
    if (window()->focusWidget() != this) // to another field, not to another window
        m_chosen = 0;
    QTableView::focusOutEvent(event);
}

void Grid::choose(int row)
{
    m_chosen = m_rows && m_rows->recNo() == row ? m_rows->bookmark() : 0;
}

void Grid::mousePressEvent(QMouseEvent *event)
{
    const QModelIndex cell = indexAt(event->pos());
    const int row = cell.row(), column = cell.column(), rows = m_model->rowCount();
    QWidget *open = openCell();
    if (open && (!cell.isValid() || cell == currentIndex()))
        return;
    if (open && row == currentIndex().row() && cell.flags() & Qt::ItemIsEditable)
        return goOnIn(cell);
    flush();
    if (m_model->rowCount() == rows)
        QTableView::mousePressEvent(event);
    else // an empty row is gone, and others have moved below the mouse
        setCurrentIndex(m_model->index(row, column));
    choose(row);
}

// The second click means the cell of the first one, whatever lies below the mouse now.
void Grid::mouseDoubleClickEvent(QMouseEvent *event)
{
    if (!m_chosen || event->button() != Qt::LeftButton || !edit(currentIndex(), DoubleClicked, event))
        QTableView::mouseDoubleClickEvent(event);
}

// A drag that begins beside an open cell would end its editing, but leave its editor there.
void Grid::mouseMoveEvent(QMouseEvent *event)
{
    if (state() != EditingState)
        QTableView::mouseMoveEvent(event);
}

void Grid::mouseReleaseEvent(QMouseEvent *event)
{
    QTableView::mouseReleaseEvent(event);
    if (m_model->editable && !m_model->rowCount() && event->button() == Qt::LeftButton)
        emit appendRequested();
}

// Tab goes to the next cell that can be typed into; without one this is the present cell.
QModelIndex Grid::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers)
{
    if (action != MoveNext && action != MovePrevious) {
        const bool isTypedInto = m_model->index(0, firstColumn()).flags() & Qt::ItemIsEditable;
        return isTypedInto ? QTableView::moveCursor(action, modifiers) : RowsView::moveCursor(action, modifiers);
    }
    const int columns = m_model->columnCount(), cells = columns * m_model->rowCount(), step = action == MoveNext ? 1 : -1;
    for (int at = currentIndex().row() * columns + currentIndex().column() + step; at >= 0 && at < cells; at += step)
        if (const QModelIndex cell = m_model->index(at / columns, at % columns);
            cell.flags() & Qt::ItemIsEditable && !isColumnHidden(cell.column()))
            return cell;
    return currentIndex();
}

// A click beside the rows leaves them selected: what can be done to the current row would be done to it all the same.
QItemSelectionModel::SelectionFlags Grid::selectionCommand(const QModelIndex &index, const QEvent *event) const
{
    const bool clicked = event && (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonRelease);
    return clicked && !index.isValid() ? QItemSelectionModel::NoUpdate : RowsView::selectionCommand(index, event);
}

// Behind the last cell Tab goes on to the next field. A new row in which nothing was typed goes. Escape leads back to where it
// was begun, and so does flush(), as another may begin at once. Else the user stays at the end, where the next number belongs.
void Grid::closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint)
{
    const bool next = hint == QAbstractItemDelegate::EditNextItem, previous = hint == QAbstractItemDelegate::EditPreviousItem;
    const bool leaves = (next || previous) && moveCursor(next ? MoveNext : MovePrevious, Qt::NoModifier) == currentIndex();
    QTableView::closeEditor(editor, leaves ? QAbstractItemDelegate::NoHint : hint);
    if (state() == EditingState || !m_rows)
        return;
    choose(hint == QAbstractItemDelegate::RevertModelCache ? currentIndex().row() : -1);
    bool empty = m_rows->state() == DataSet::State::Insert;
    for (int i = 0; empty && i < m_model->columnCount(); ++i)
        empty = m_model->index(m_rows->recNo(), i).data(Qt::EditRole).toString().isEmpty();
    const bool isFlushed = hint == QAbstractItemDelegate::NoHint && !leaves && window()->focusWidget() == this;
    if (empty && (isFlushed || hint == QAbstractItemDelegate::RevertModelCache))
        m_rows->cancel();
    else if (empty)
        m_rows->remove();
    if (leaves)
        focusNextPrevChild(next);
}

void Grid::share()
{
    int total = 0;
    for (int i = 0; i < m_model->columnCount(); ++i)
        total += isColumnHidden(i) ? 0 : m_model->column(i).share;
    const int room = viewport()->width() - 1;
    for (int i = 0; i < m_model->columnCount(); ++i)
        if (!isColumnHidden(i)) // no narrower than its title
            setColumnWidth(i, qMax(horizontalHeader()->sectionSizeHint(i), room * m_model->column(i).share / qMax(1, total)));
}

void Grid::resizeEvent(QResizeEvent *event)
{
    QTableView::resizeEvent(event);
    share();
}

void Grid::paintEvent(QPaintEvent *event)
{
    QTableView::paintEvent(event);
    if (!m_model->rowCount())
        paintEmptyText(*this, m_emptyText);
}
