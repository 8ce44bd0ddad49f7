/*
 * Shows either the list of messages of one type or a summary, as two pages of a stack.
 * showMessages() is where a list is read: it opens the grid with the type, the search and the row
 * limit, then brings title, hints and status text in line with the result. Actions change m_search
 * or m_limit first and have the list read afterwards. Whenever the page or the selection changes,
 * OnSelectedStatusChange() works out the commands and hands them to the host.
 */
#include "vexo/entry/vexo_openform.h"
#include "commkit/captions.h"
#include "commkit/guard.h"
#include "vexo/entry/messagegrid.h"
#include "vexo/entry/summary.h"
#include "vexo/entry/vexo_searchform.h"
#include "vexo/message/changes.h"
#include "vexo/message/msgsubject.h"
#include "vexo/window/newmessage.h"

#include <QHeaderView>
#include <QLabel>
#include <QMenu>
#include <QStackedWidget>
#include <QVBoxLayout>

// A QPointer, so it turns null by itself when the window is destroyed.
QPointer<TfrmOpenVexoMsg> frmOpenVexoMsg;

namespace {

const Texts texts("vexo_openform.lng");
const Texts searchTexts("vexo_searchform.lng");

constexpr int firstRows = 10000; // of a list: more are read when the user asks for them

// May be null; whoever calls it here tests for that first.
Explorer *host()
{
    return Host::instance().explorer;
}

}

TfrmOpenVexoMsg::TfrmOpenVexoMsg(QWidget *parent) : QWidget(parent)
{
    setObjectName("frmOpenVexoMsg");
    lblTitle = named("lblTitle", new QLabel);
    lblTitle->setMargin(6);
    QFont bold = lblTitle->font();
    bold.setBold(true);
    bold.setPointSizeF(bold.pointSizeF() * 1.25);
    lblTitle->setFont(bold);

    wdbgrdOpenFrm = named("wdbgrdOpenFrm", new MessageGrid);
    auto *list = named("VexoMsg", new QWidget);
    lblMore = named("lblMore", new QLabel);
    lblMore->setMargin(6);
    lblMore->setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
    m_page = new QVBoxLayout(list);
    m_page->setContentsMargins({});
    m_page->setSpacing(0);
    // The title has to stay at index 0: openSearch() inserts the search bar at 1, between it and
    // lblMore.
    m_page->addWidget(lblTitle);
    m_page->addWidget(lblMore);
    m_page->addWidget(wdbgrdOpenFrm);

    m_summary = new SummaryPage;
    ntbkVexo = named("ntbkVexo", new QStackedWidget);
    ntbkVexo->addWidget(list);
    ntbkVexo->addWidget(m_summary);
    auto *whole = new QVBoxLayout(this);
    whole->setContentsMargins({});
    whole->addWidget(ntbkVexo);

    buildMenu();
    applyCaptions(this);
    // Zero means no limit. firstRows returns with another type, a new search or the end of the
    // search.
    connect(lblMore, &QLabel::linkActivated, this, [this] {
        m_limit = 0;
        guarded([this] { refresh(); });
    });
    connect(wdbgrdOpenFrm, &MessageGrid::openAsked, this, command(&TfrmOpenVexoMsg::openSelected));
    connect(wdbgrdOpenFrm, &MessageGrid::deleteAsked, this, command(&TfrmOpenVexoMsg::deleteSelected));
    connect(wdbgrdOpenFrm, &MessageGrid::reloadAsked, this, command(&TfrmOpenVexoMsg::refresh));
    // Only an Outage is dropped here. Other errors go on to guarded().
    connect(&messageChanges(), &MessageChanges::happened, this, [this] {
        guarded([this] {
            try {
                refresh();
            } catch (const Outage &) { // whoever did it has heard of that
            }
        });
    });
    connect(wdbgrdOpenFrm, &MessageGrid::selectionMoved, this, command(&TfrmOpenVexoMsg::OnSelectedStatusChange));
    connect(wdbgrdOpenFrm, &QWidget::customContextMenuRequested, this,
        [this](const QPoint &at) { guarded([&] { popUp(wdbgrdOpenFrm->viewport()->mapToGlobal(at)); }); });
    // Before a first list was read there is no type, and so no columns to choose from.
    connect(wdbgrdOpenFrm->horizontalHeader(), &QWidget::customContextMenuRequested, this, [this](const QPoint &at) {
        if (!messageType().isEmpty())
            m_columns->popup(wdbgrdOpenFrm->horizontalHeader()->mapToGlobal(at));
    });

    // Only types that newMessageType() accepts have their menu item set, by tag: "mntmNew" and the
    // tag make its name. The last argument tells apart those that come in files.
    for (const MessageType &type : messageTypes())
        if (const QString code = type.code; host() && newMessageType(code))
            host()->setMenuItem(QString("mntmNew") + type.tag, true, !comesInFiles(code));
}

TfrmOpenVexoMsg::~TfrmOpenVexoMsg()
{
    // An exception that left a destructor would end the program at once, so saving the layouts
    // must not let an Error out.
    try {
        wdbgrdOpenFrm->saveLayouts();
    } catch (const Error &) {
        // The program is closing, and columns aren't worth a question.
    }
}

// What the user starts here ends here, errors included.
std::function<void()> TfrmOpenVexoMsg::command(void (TfrmOpenVexoMsg::*run)())
{
    // The method's pointer is copied into the lambda, so the result can be kept by a connection
    // after command() has returned.
    return [this, run] { guarded([&] { (this->*run)(); }); };
}

void TfrmOpenVexoMsg::showMessages(const QString &messageType, bool byUser)
{
    ntbkVexo->setCurrentIndex(0);
    // Limit and search belong to one type. With another type they start afresh, and an open search
    // bar is replaced by one for the new type, which sets m_search again.
    if (messageType != this->messageType()) {
        m_limit = firstRows;
        m_search = {};
        if (dckfrmSearch)
            openSearch(messageType);
    }
    // Everything below asks the grid for its list or its type, so it must come after this. If
    // open() throws, title and hints stay with the former list.
    wdbgrdOpenFrm->open(messageType, m_search, m_limit, byUser);
    const MessageList &list = wdbgrdOpenFrm->list();
    const int count = list.messageCount();
    lblTitle->setText(listTitle(messageType));
    lblMore->setText(searchTexts("CAP_MORE", QLocale().toString(list.rowCount())));
    lblMore->setVisible(!list.isWhole());
    wdbgrdOpenFrm->setEmptyText(count ? QString() : emptyText());
    // A list that was cut off shows its count with a plus, such as "10000+".
    if (host())
        host()->setStatusText(2, texts("SET_STAUS_TEXT", QString::number(count) + (list.isWhole() ? "" : "+")));
    OnSelectedStatusChange();
}

QString TfrmOpenVexoMsg::emptyText() const
{
    // With a search open, the search is to blame for an empty list, above all when it is limited
    // to one user. Without one, the text depends on how messages of this type come about, and the
    // first case that fits wins.
    if (dckfrmSearch) {
        const QString user = dckfrmSearch->user();
        return user.isEmpty() ? searchTexts("CAP_NOTHING_FOUND") : searchTexts("CAP_NOTHING_OF_YOURS", user);
    }
    const MessageType &type = ::messageType(messageType());
    return texts(!type.outgoing          ? "CAP_EMPTY_INCOMING"
            : !newMessageType(type.code) ? "CAP_EMPTY_REPLY"
            : comesInFiles(type.code)    ? "CAP_EMPTY_FILES"
                                         : "CAP_EMPTY_NEW");
}

void TfrmOpenVexoMsg::find()
{
    // With the bar already open nothing is read again; only the focus moves.
    if (!dckfrmSearch) {
        openSearch(messageType());
        refresh();
    }
    dckfrmSearch->focusFirst();
}

void TfrmOpenVexoMsg::openSearch(const QString &messageType)
{
    delete dckfrmSearch;
    dckfrmSearch = new TdckfrmSearch(messageType, this);
    dckfrmSearch->resize(width(), 0); // else the window would grow by what a narrow one needs
    m_page->insertWidget(1, dckfrmSearch);
    orderTabs(this);
    // Taken over at once, so that the next reading already follows what the new bar asks for.
    m_search = dckfrmSearch->wanted();
    connect(dckfrmSearch, &SearchBox::asked, this, [this] {
        guarded([this] {
            m_search = dckfrmSearch->wanted();
            m_limit = firstRows;
            refresh();
        });
    });
    connect(dckfrmSearch, &TdckfrmSearch::exportAsked, this, command(&TfrmOpenVexoMsg::saveList));
    connect(dckfrmSearch, &TdckfrmSearch::closeAsked, this, command(&TfrmOpenVexoMsg::closeSearch));
}

void TfrmOpenVexoMsg::showInLines(bool inLines)
{
    wdbgrdOpenFrm->setInLines(messageType(), inLines);
    refresh();
}

// All that there is, not only what was read so far, in the order of the screen.
void TfrmOpenVexoMsg::saveList()
{
    // The grid on the screen will do only if it holds all rows and has one line to a cell. Else a
    // second grid, never shown, reads the list again without a limit.
    if (wdbgrdOpenFrm->list().isWhole() && !wdbgrdOpenFrm->isInLines(messageType()))
        return exportList(*wdbgrdOpenFrm, window());
    // Saved first, so that the second grid can open with the columns as the user has just arranged
    // them.
    wdbgrdOpenFrm->saveLayouts();
    MessageGrid columns; // a cell of several lines would break the file
    columns.setInLines(messageType(), false);
    columns.open(messageType(), m_search);
    const QHeaderView *header = wdbgrdOpenFrm->horizontalHeader();
    // The two grids may differ in their columns, so the sorted one is found by its field and not
    // by its index. Without a sorted column the index is -1, and the order is left as read.
    if (const int sorted = header->sortIndicatorSection(); sorted >= 0)
        columns.sortByColumn(
            columns.list().columnOf(wdbgrdOpenFrm->list().layout()->columns.at(sorted).field), header->sortIndicatorOrder());
    exportList(columns, window());
}

void TfrmOpenVexoMsg::closeSearch()
{
    // The bar's own signal leads here, so it mustn't be deleted before that signal has returned.
    // The null pointer tells the other methods at once that no search is open.
    dckfrmSearch->hide();
    dckfrmSearch->deleteLater();
    dckfrmSearch = nullptr;
    m_search = {};
    m_limit = firstRows;
    wdbgrdOpenFrm->setFocus();
    refresh();
}

// What the user has just made is in sight: a search that doesn't find it ends.
void TfrmOpenVexoMsg::showNew(const QList<MessageKey> &messages)
{
    wdbgrdOpenFrm->select(messages);
    // Nothing selected means that the search hides the new messages. closeSearch() reads the list
    // without it, and only then can they be selected.
    if (dckfrmSearch && selected().isEmpty()) {
        closeSearch();
        wdbgrdOpenFrm->select(messages);
    }
}

void TfrmOpenVexoMsg::showSummary()
{
    ntbkVexo->setCurrentWidget(m_summary);
    m_summary->refresh();
    // Must follow the change of page: away from the list it leaves no command enabled, not even
    // Find.
    OnSelectedStatusChange();
    if (host())
        host()->setStatusText(2, {});
}

void TfrmOpenVexoMsg::read(bool byUser)
{
    // Before a first list has been chosen, neither branch applies and nothing is read.
    if (ntbkVexo->currentWidget() == m_summary)
        m_summary->refresh();
    else if (!messageType().isEmpty())
        showMessages(messageType(), byUser);
}

void TfrmOpenVexoMsg::follow()
{
    // An open search keeps its result: the list isn't read again under the user's eyes. The
    // summary is refreshed in either case.
    if (ntbkVexo->currentWidget() == m_summary || !dckfrmSearch)
        read(false);
}

// The list's own type: after a failure to read another one, it still shows the former.
const QString &TfrmOpenVexoMsg::messageType() const
{
    return wdbgrdOpenFrm->list().messageType();
}

QList<MessageKey> TfrmOpenVexoMsg::selected() const
{
    QList<MessageKey> messages;
    // On the summary the grid keeps its selection, but it doesn't count there.
    if (ntbkVexo->currentIndex() == 0)
        for (const int row : wdbgrdOpenFrm->selectedRows())
            messages << wdbgrdOpenFrm->list().key(row);
    return messages;
}

QList<Row> TfrmOpenVexoMsg::selectedRows() const
{
    QList<Row> rows;
    for (const int row : wdbgrdOpenFrm->selectedRows())
        rows << wdbgrdOpenFrm->list().message(row);
    return rows;
}

void TfrmOpenVexoMsg::OnSelectedStatusChange()
{
    // Cleared first, so that the summary or a grid without a type leaves the host with no
    // commands. On a list, Find is added whatever is selected.
    m_commands = {};
    m_reasons = {};
    if (ntbkVexo->currentIndex() == 0 && !messageType().isEmpty())
        m_commands = commandsFor(::messageType(messageType()), selectedRows(), m_reasons) | Command::Find;
    if (host())
        host()->setEnabledCommands(m_commands, m_reasons);
}

void TfrmOpenVexoMsg::newMessage(const QString &messageType)
{
    // Nothing happens when no message was started. Else its list has to be shown before showNew()
    // can select it there.
    if (const auto message = startMessage(messageType, window())) {
        showMessages(messageType);
        showNew({*message});
        if (host())
            host()->locate(messageType);
    }
}
