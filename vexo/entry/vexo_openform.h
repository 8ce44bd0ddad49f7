// The explorer: the list of the messages of one type, with what can be done to them, and the summary of what is due. Its menus
// are in listmenus.cpp, what their commands do in messagecommands.cpp.
#pragma once

#include "vexo/message/msgsearch.h"
#include "vexo/message/msgstate.h"

#include <QPointer>
#include <QWidget>

class MessageGrid;
class QLabel;
class QMenu;
class QStackedWidget;
class QVBoxLayout;
class SummaryPage;

class TfrmOpenVexoMsg : public QWidget
{
    Q_OBJECT
public:
    explicit TfrmOpenVexoMsg(QWidget *parent = nullptr);
    ~TfrmOpenVexoMsg() override; // the columns stay as the user left them

    void showMessages(const QString &messageType) { showMessages(messageType, true); }
    void showSummary();
    void refresh() { read(true); } // the list again
    void follow(); // the same at intervals: leaves alone who searches

    const QString &messageType() const;
    QList<MessageKey> selected() const;

    void run(Command button); // of the main window
    void openSelected();
    void deleteSelected();
    void signSelected();
    void find(); // in the search panel, which it opens
    void exportSelected(); // manifests, into files
    void duplicateSelected(); // manifests, each under a new reference
    void loadSelected(); // an amendment from a file, in the manifest's place
    void markReplied(bool replied); // what customs asked, whatever was sent
    void repairSelected(); // one message, in Advanced Properties
    void SelectAllRecord();
    void newMessage(const QString &messageType);

private:
    std::function<void()> command(void (TfrmOpenVexoMsg::*run)());
    void showMessages(const QString &messageType, bool byUser);
    void read(bool byUser);
    void openSearch(const QString &messageType);
    void showInLines(bool inLines);
    void saveList();
    void closeSearch();
    void showNew(const QList<MessageKey> &messages);
    QString emptyText() const;
    void buildMenu();
    void buildColumnMenu();
    void buildSortMenu();
    void popUp(const QPoint &at);
    void OnSelectedStatusChange();
    QList<Row> selectedRows() const;
    bool confirmDelete(const QList<MessageKey> &messages) const;

    Commands m_commands; // that the selection allows
    Reasons m_reasons; // and why not the others
    QStackedWidget *ntbkVexo;
    QLabel *lblTitle, *lblMore;
    QVBoxLayout *m_page; // of the list
    MessageSearch m_search; // that the list shows
    int m_limit = 0; // of rows; 0 = all
    MessageGrid *wdbgrdOpenFrm;
    SummaryPage *m_summary;
    QMenu *pmunRcd, *m_sort, *m_columns;
};

extern QPointer<TfrmOpenVexoMsg> frmOpenVexoMsg;
