// The table that shows a list of messages: paints its cells, answers its keys, and keeps its place over a reload.
#pragma once

#include "platform/ui/grid.h"
#include "vexo/entry/listlayout.h"
#include "vexo/entry/msglist.h"

class MessageGrid : public RowsView
{
    Q_OBJECT
public:
    explicit MessageGrid(QWidget *parent = nullptr);

    // The same list keeps its selection, its current row and that row's place on the screen; another one starts at its top.
    // Columns that a search names are shown, whatever the user's layout says. At most `limit` rows are read; 0 = all.
    void open(const QString &messageType, const MessageSearch &search = {}, int limit = 0, bool byUser = true);
    const MessageList &list() const { return *m_list; }

    QList<int> selectedRows() const; // in the order of the list; a message found several times is there once
    void select(const QList<MessageKey> &messages); // and nothing else
    void setEmptyText(const QString &text) { m_emptyText = text; }

    bool isColumnShown(const QString &field) const;
    void showColumns(const QStringList &fields, bool shown);
    bool isInLines(const QString &messageType) const { return m_layouts.isInLines(messageType); }
    // From the next open() on.
    void setInLines(const QString &messageType, bool inLines) { m_layouts.setInLines(messageType, inLines); }
    void saveLayouts() const { m_layouts.save(); }

signals:
    void openAsked();
    void deleteAsked();
    void reloadAsked();
    void selectionMoved();

protected:
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) override;

private:
    bool showsLines() const; // now, whatever the next open() does
    bool isWanted(const QString &field) const; // by the user's layout
    void applyLayout();
    void keepLayout();
    int margin(int column) const;
    int widthOf(int column, int characters);
    int usualWidth(int column) const; // in characters, until the user changes it
    int characterWidth() const;
    int firstColumn() const; // that is shown
    int seekColumn(int former) const;

    MessageList *m_list;
    ListLayouts m_layouts;
    QHash<int, int> m_fitted; // widths of columns that are narrower than their layout says
    QStringList m_searched; // columns that only the search shows: they stand first
    bool m_repeats = false; // a message may be listed several times
    QString m_emptyText;
    bool m_loading = false; // what happens now isn't the user's doing
};
