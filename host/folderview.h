// The lists of the host's own: see folders.h for what there is.
#pragma once

#include "platform/data/rows.h"
#include "platform/service/host.h"

#include <QWidget>

class FolderModel;
struct FolderType;
class QLabel;
class QScrollArea;
class QSortFilterProxyModel;
class QTableView;

class FolderView : public QWidget, public FolderManager
{
    Q_OBJECT
public:
    explicit FolderView(QWidget *parent = nullptr);

    void open(const QString &folder); // "OUTBOX", "COMPANIES", ...
    void refresh() override { read(true); } // keeps the selection, or goes on where it was
    void follow() { read(false); } // at intervals: what somebody else took away has no successor
    bool run(Command command); // false: the user has lost the right to it
    Commands enabledCommands() const;
    bool isAllowed() const; // false: the user lacks the right that the commands need
    QString summary() const; // for the status line
    QTableView *list() const { return m_list; }

signals:
    void selectionChanged();

private:
    void read(bool byUser);
    QList<Row> selection() const;
    Row entryAt(int row) const; // as it is sorted
    void showState(bool isEmpty);
    void showDetails();
    QString keyOf(const Row &entry) const;

    const FolderType *m_type = nullptr;
    FolderModel *m_model;
    QSortFilterProxyModel *m_sorted;
    QTableView *m_list;
    QLabel *m_title, *m_trouble, *m_details, *m_empty;
    QScrollArea *m_bottom;
};
