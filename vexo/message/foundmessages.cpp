/*
 * Shows the rows of a search as a table to pick from. setMessages() gives the nested model a
 * message type and its rows, the model derives the columns from the type, and CellPainter draws
 * the cell that a column makes of a row. selected() goes the other way, from the marked lines back
 * to the rows.
 */
#include "vexo/message/foundmessages.h"
#include "platform/ui/selection.h"
#include "vexo/message/cells.h"
#include "vexo/message/subjectcells.h"

#include <QHeaderView>

class FoundMessages::Model : public CellModel
{
public:
    using CellModel::CellModel;
    void show(const MessageType &type, const Rows &rows)
    {
        // Type, columns and rows change together: a column's number means something only within
        // its own type.
        beginResetModel();
        m_type = type.code;
        m_columns = subjectColumns(type);
        m_rows = rows;
        endResetModel();
    }
    const Rows &rows() const { return m_rows; }

    Cell cell(const QModelIndex &index) const override
    {
        const ListColumn &column = m_columns.at(index.column());
        // The field's number is looked up by name in these rows, so the order of their columns
        // doesn't matter.
        return column.show(m_rows.at(index.row()), m_rows.indexOf(column.field));
    }
    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : m_rows.size(); }
    int columnCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(m_columns.size()); }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        const bool isTitle = role == Qt::DisplayRole && orientation == Qt::Horizontal && section < m_columns.size();
        return isTitle ? columnCaption(m_type, m_columns.at(section)) : QVariant();
    }

private:
    QString m_type;
    QList<ListColumn> m_columns;
    Rows m_rows;
};

FoundMessages::FoundMessages(QWidget *parent) : RowsView(parent), m_found(new Model(this))
{
    setModel(m_found);
    setItemDelegate(new CellPainter(m_found, this));
    setShowGrid(false);
}

void FoundMessages::setMessages(const MessageType &type, const Rows &rows)
{
    m_found->show(type, rows);
    setUpSubjects(*this);
    if (!rows.isEmpty())
        selectRow(0);
}

QList<Row> FoundMessages::selected() const
{
    QList<Row> rows;
    // No proxy sorts the view, so a line's number is also the row's place in the list.
    for (const int row : rowsOf(selectionModel()->selection()))
        rows << m_found->rows().at(row);
    return rows;
}
