// A table over a dataset: its current row is the dataset's, several rows may be selected, titles sort.
//
//     constexpr GridColumn columns[] = {{"CNTNR_NO", "CAP_CNTNR_NO", 20}, {"SEAL_NO", "CAP_SEAL_NO", 15}};
//     Grid *grid = new Grid(page);
//     grid->setRows(&m_containers, columns, [](const char *title) { return texts(title); });
#pragma once

#include "platform/data/dataset.h"
#include "platform/ui/cutcells.h"
#include "platform/ui/field.h"

#include <QAbstractTableModel>
#include <QPointer>
#include <QStyledItemDelegate>
#include <QTableView>
#include <span>

class QLineEdit;

struct GridColumn
{
    const char *column;
    const char *title; // text key
    int share = 10; // of the grid's width, next to the other columns' shares
    const char *list = ""; // shown as a text of this code list; in an editable grid chosen from it
    int maxLength = 0;
    const char *picture = "";
    bool upperCase = false;
    bool fixed = false; // never typed into; where the first column is, so are the rows, or they come from a field or a dialog
    bool spare = false; // hidden while no row has a text in it
};

class GridModel : public QAbstractTableModel
{
    Q_OBJECT
public:
    using Display = std::function<QString(const DataSet &rows, const char *column, int row)>;

    explicit GridModel(QObject *parent) : QAbstractTableModel(parent) { }
    void setRows(DataSet *rows, std::span<const GridColumn> columns, const QStringList &titles, const QList<CodeList> &lists);

    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(m_columns.size()); }
    QVariant data(const QModelIndex &index, int role) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role) override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    void sort(int column, Qt::SortOrder order) override;

    const GridColumn &column(int at) const { return m_columns[size_t(at)]; }
    CodeList choicesAt(const QModelIndex &index) const; // what the cell may hold; none: any text
    void reset();
    enum {
        Unfinished = Qt::UserRole, // sets what the user has typed and what isn't a value
        Loss // sets why the end of it is missing, if it is
    };

    Display display; // shows a cell in words; an empty answer leaves it to the model
    std::function<QVariant(const DataSet &rows, int row, int role)> decorate; // colours, icons, tips of a whole row
    std::function<CodeList(const DataSet &rows, const char *column, int row)> choices; // where a row has fewer than its list
    bool editable = false;

private:
    QPointer<DataSet> m_rows;
    std::span<const GridColumn> m_columns;
    QStringList m_titles;
    QList<CodeList> m_lists;
    CutCells m_cut;
    bool m_writing = false;
};

// Edits a cell as the same field would be edited on a form. While another window is in front, or asks whether to go on, what
// was typed is stored, and the cell stays open.
class CellDelegate : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    void setEditorData(QWidget *editor, const QModelIndex &index) const override;
    void setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const override;

protected:
    static QLineEdit *line(QWidget *parent, const FieldSpec &spec);
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void goDown() const;
    mutable bool m_writing = false;
};

// What all lists share: whole rows are selected, a key that moves marks the row, Home and End go to the first and the last one,
// Tab leaves the list, and titles don't follow the selection.
class RowsView : public QTableView
{
public:
    explicit RowsView(QWidget *parent = nullptr);

protected:
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex &index, const QEvent *event) const override;
};

class Grid : public RowsView
{
    Q_OBJECT
public:
    explicit Grid(QWidget *parent = nullptr);

    void setRows(DataSet *rows, std::span<const GridColumn> columns, const std::function<QString(const char *title)> &texts,
        const CodeLists &lists = {});
    DataSet *rows() const { return m_rows; }
    GridModel &model() const { return *m_model; }
    QList<int> selectedRows() const; // without any the current one; rows of the dataset's view, ascending
    // Cells are typed in place, Insert (or Down behind the last row) adds a row, Delete asks for removal. In an empty grid a
    // click or Enter starts the first row. Typing replaces a cell that the user has chosen with a click or an arrow key; else it
    // begins a new row.
    void setEditable(bool editable);
    void showColumn(int column, bool shown); // the others share the width
    void setEmptyText(const QString &text); // what an empty list says
    using QTableView::edit;
    void editRow(int row); // in its first cell
    void editCell(const QString &column); // of the current row, if it can be typed into
    void flush(); // closes an open cell editor and keeps its text
    void finish(); // the same before a save: throws Error, with the cell open, when one holds no value
    bool isTypedInto() const; // in an open cell, or in the fields of the current row beside the grid
    // A save closes an open cell, and takes out an empty row: afterwards the cell is open as it was, or a row is new again. One
    // that was refused has led the user to what is wrong.
    void keepTyping(const std::function<void()> &save);
    void reset() override;

signals:
    void opened(); // double click or Enter on a row
    void appendRequested();
    void removeRequested();

protected:
    bool edit(const QModelIndex &index, EditTrigger trigger, QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex &index, const QEvent *event) const override;
    void closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint) override;
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;

private:
    QWidget *openCell() const { return indexWidget(currentIndex()); } // null: none is
    void follow(); // shows the dataset's current row as current
    int firstColumn() const; // where typing begins
    void open(const QModelIndex &cell); // in sight
    void goOnIn(const QModelIndex &cell); // of the same row, as Tab does: it stays, though it may still be empty
    void choose(int row); // of the current cell; -1: none
    void stopWaiting();
    void share();
    QPointer<DataSet> m_rows;
    GridModel *m_model;
    qint64 m_chosen = 0; // row whose current cell the user has chosen, with a click or an arrow key, until he goes elsewhere
    int m_column = -1; // of the current cell, also when other rows go
    QString m_emptyText;
    bool m_following = false;
};
