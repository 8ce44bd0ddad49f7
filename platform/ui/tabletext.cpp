/*
 * Builds text from what the table shows: the header gives the columns, and one helper writes
 * titles and rows alike, with the same quoting. copyRows() feeds it the selected rows, split by
 * tabs and without titles.
 */
#include "platform/ui/tabletext.h"
#include "platform/ui/selection.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QHeaderView>
#include <QTableView>

QString tableText(const QTableView &table, const QList<int> &rows, QChar delimiter, bool titles)
{
    const QHeaderView *header = table.horizontalHeader();
    const QAbstractItemModel &model = *table.model();
    const auto title = [&](int column) { return model.headerData(column, Qt::Horizontal); };
    QList<int> columns;
    // Places are as on screen, where columns may have been moved; the model needs logical numbers.
    for (int place = 0; place < header->count(); ++place)
        if (const int column = header->logicalIndex(place);
            !header->isSectionHidden(column) && !title(column).toString().isEmpty())
            columns << column;
    const auto line = [&](const std::function<QVariant(int column)> &textAt) {
        QStringList texts;
        for (const int column : columns) {
            QString text = textAt(column).toString();
            // Quotes inside are doubled, so that 5" pipe becomes "5"" pipe".
            if (text.contains(delimiter) || text.contains('"') || text.contains('\n') || text.contains('\r'))
                text = '"' + text.replace('"', "\"\"") + '"';
            texts << text;
        }
        return texts.join(delimiter) + "\n";
    };
    QString text = titles ? line(title) : QString();
    for (const int row : rows)
        text += line([&](int column) { return model.index(row, column).data(); });
    return text;
}

void copyRows(const QTableView &table)
{
    // With nothing selected the clipboard keeps what it holds.
    if (const QList<int> rows = rowsOf(table.selectionModel()->selection()); !rows.isEmpty())
        QGuiApplication::clipboard()->setText(tableText(table, rows, '\t'));
}
