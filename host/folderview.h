// The folders Outbox, Trash and Import: what lies in them, and taking it out again.
#pragma once

#include "platform/data/rows.h"
#include "platform/service/host.h"

#include <QWidget>

class FolderModel;
class QLabel;
class QScrollArea;
class QSortFilterProxyModel;
class QTableView;

class FolderView : public QWidget, public FolderManager
{
    Q_OBJECT
public:
    explicit FolderView(QWidget *parent = nullptr);

    void open(const QString &folder); // "OUTBOX", "TRASH" or "IMPORT"
    void refresh() override; // keeps the selection
    void run(Command command);
    // Open opens; Undelete restores; Delete takes the signature off in the outbox, deletes for good in the trash, and takes
    // manifest files out of the import queue.
    Commands enabledCommands() const;
    QString summary() const; // for the status line
    QTableView *list() const { return m_list; }

signals:
    void selectionChanged();

private:
    QList<Row> selection() const;
    void showDetails();
    void restore(const QList<Row> &entries);
    void deleteForGood(const QList<Row> &entries);
    void removeSignatures(const QList<Row> &entries);
    void removeFiles(const QList<Row> &entries);
    QString keyOf(const Row &entry) const;
    void openMessage(const Row &entry);

    QString m_folder;
    FolderModel *m_model;
    QSortFilterProxyModel *m_sorted;
    QTableView *m_list;
    QLabel *m_title, *m_details, *m_empty;
    QScrollArea *m_bottom;
};
