#include "vexo/entry/vexo_openform.h"
#include "commkit/captions.h"
#include "commkit/guard.h"
#include "commkit/progress.h"
#include "platform/ui/icons.h"
#include "vexo/entry/messagegrid.h"
#include "vexo/entry/summary.h"
#include "vexo/entry/vexo_AdvProp.h"
#include "vexo/entry/vexo_searchform.h"
#include "vexo/message/changes.h"
#include "vexo/message/msgsubject.h"
#include "vexo/message/msgtrash.h"
#include "vexo/reports/covers.h"
#include "vexo/reports/vexo_RptSelect.h"
#include "vexo/signing/vexo_SignMsg.h"
#include "vexo/transfer/vexo_DupManifest.h"
#include "vexo/transfer/vexo_export.h"
#include "vexo/transfer/vexo_manualImport.h"
#include "vexo/window/msgopen.h"
#include "vexo/window/newmessage.h"
#include "vexo_comm/action.h"

#include <QHeaderView>
#include <QLabel>
#include <QMenu>
#include <QStackedWidget>
#include <QVBoxLayout>

QPointer<TfrmOpenVexoMsg> frmOpenVexoMsg;

namespace {

const Texts texts("vexo_openform.lng");
const Texts searchTexts("vexo_searchform.lng");

constexpr int firstRows = 10000; // of a list: more are read when the user asks for them

Explorer *host()
{
    return Host::instance().explorer;
}

// What can be done with the messages selected: a line for each command, in the order of the menu.
struct MessageCommand
{
    const char *name, *icon; // the name's caption is in frmOpenVexoMsg.cap
    void (*run)(TfrmOpenVexoMsg &list);
    std::optional<Command> button = {}; // of the main window, which does the same; message state and rights allow both
    const char *types = ""; // tags of the message types that have it; all without any
    QString (*reason)(const MessageType &type, const QList<Row> &selected) = nullptr; // why not; empty when it can be done
    QKeySequence::StandardKey key = QKeySequence::UnknownKey; // shown; the grid itself answers it
};

QString unlessAny(const MessageType &, const QList<Row> &selected)
{
    return selected.isEmpty() ? texts("HINT_ANY") : QString();
}

QString unlessOne(const MessageType &, const QList<Row> &selected)
{
    return selected.size() == 1 ? QString() : texts("HINT_ONE");
}

template <Act act>
QString unlessReady(const MessageType &type, const QList<Row> &selected)
{
    return selected.isEmpty() ? texts("HINT_ANY") : reasonAgainst(act, type, selected);
}

template <bool replied>
QString unlessReplied(const MessageType &type, const QList<Row> &selected)
{
    if (selected.size() == 1 && aVexo_common->IsVEXOStatus(esReplied, selected.first().toInt("STATUS")) != replied)
        return texts("HINT_REPLY_MARK");
    return unlessOne(type, selected);
}

const MessageCommand messageCommands[] {
    {"mntmRcdNew", "new", [](auto &list) { list.newMessage(list.messageType()); }, {}, "",
        [](const MessageType &type, const QList<Row> &) { return newMessageType(type.code) ? QString() : texts("HINT_NEW"); }},
    {"mntmRcdOpen", "open", [](auto &list) { list.openSelected(); }, Command::Open, "", nullptr,
        QKeySequence::InsertParagraphSeparator},
    {"mntmRcdPrint", "print", [](auto &list) { SelectReport(list.selected(), list.window()); }, Command::Print},
    {"mntmRcdPrintSDCover", "", [](auto &list) { CreateRptSDCover(list.selected(), list.window()); }, {}, "CM", unlessAny},
    {"mntmRcdPrintFaxCover", "", [](auto &list) { CreateRptFaxCover(list.selected(), list.window()); }, {}, "CM", unlessAny},
    {"mntmRcdDelete", "delete", [](auto &list) { list.deleteSelected(); }, Command::Delete, "", nullptr, QKeySequence::Delete},
    {"mntmRcdSign", "sign", [](auto &list) { list.signSelected(); }, Command::Sign},
    {"mntmRcdFind", "find", [](auto &list) { list.find(); }, Command::Find},
    {"mntmRcdExport", "export", [](auto &list) { list.exportSelected(); }, {}, "CM", unlessReady<Act::Export>},
    {"mntmRcdLoadFromXML", "imported", [](auto &list) { list.loadSelected(); }, {}, "CM",
        [](const MessageType &type, const QList<Row> &selected) {
            return selected.size() == 1 ? reasonAgainst(Act::Load, type, selected) : texts("HINT_ONE");
        }},
    {"mntmRcdDupCM", "duplicate", [](auto &list) { list.duplicateSelected(); }, {}, "CM", unlessReady<Act::Duplicate>},
    {"mntmRcdReplied", "replied", [](auto &list) { list.markReplied(true); }, {}, "QU MD OA", unlessReplied<false>},
    {"mntmRcdNotReplied", "undo", [](auto &list) { list.markReplied(false); }, {}, "QU MD OA", unlessReplied<true>},
    {"mntmRcdAdvProp", "settings", [](auto &list) { list.repairSelected(); }, {}, "CM MT DL CI QR DR", unlessOne},
    {"mntmRcdSelectAll", "", [](auto &list) { list.SelectAllRecord(); }, {}, "", nullptr, QKeySequence::SelectAll},
};

// One item of the menu stands for all five house references.
QStringList columnsOf(const QString &messageType, const QString &field)
{
    if ((messageType == "EMCM01" && field == "HSE_REF2") || (messageType == "EMRV01" && field == "HSE_REF1"))
        return {"HSE_REF1", "HSE_REF2", "HSE_REF3", "HSE_REF4", "HSE_REF5"};
    return {field};
}

// Where in the message a search has found what it looked for.
TNodePosData itemFound(const Row &row)
{
    const auto number = [&](const char *column) { return row.has(column) ? row.toInt(column) : 0; };
    if (const int bill = number("MASTER_ID"); bill > 0) {
        const int consignment = number("CON_ID"), item = number("CARGO_ID");
        if (item > 0)
            return {Master, bill, 0, consignment, 0, item};
        return consignment > 0 ? TNodePosData {Master, bill, 0, consignment} : TNodePosData {Master, bill};
    }
    return row.has("CNTNR_NO") && !row.isNull("CNTNR_NO") ? TNodePosData {Containers} : TNodePosData();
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
    m_page = new QVBoxLayout(list);
    m_page->setContentsMargins({});
    m_page->setSpacing(0);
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
    connect(lblMore, &QLabel::linkActivated, this, [this] {
        m_limit = 0;
        guarded([this] { refresh(); });
    });
    connect(wdbgrdOpenFrm, &MessageGrid::openAsked, this, command(&TfrmOpenVexoMsg::openSelected));
    connect(wdbgrdOpenFrm, &MessageGrid::deleteAsked, this, command(&TfrmOpenVexoMsg::deleteSelected));
    connect(wdbgrdOpenFrm, &MessageGrid::reloadAsked, this, command(&TfrmOpenVexoMsg::refresh));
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
    connect(wdbgrdOpenFrm->horizontalHeader(), &QWidget::customContextMenuRequested, this, [this](const QPoint &at) {
        if (!messageType().isEmpty())
            m_columns->popup(wdbgrdOpenFrm->horizontalHeader()->mapToGlobal(at));
    });

    // Who hands in manifests as files only has no use for new ones here.
    const bool filesOnly = aVexo_common->GetDirectSubmit() && aVexo_common->GetNoFullManifest();
    for (const MessageType &type : messageTypes())
        if (const QString code = type.code; host() && newMessageType(code))
            host()->setMenuItem(QString("mntmNew") + type.tag, true, !(filesOnly && code == "EMCM01"));
}

TfrmOpenVexoMsg::~TfrmOpenVexoMsg()
{
    try {
        wdbgrdOpenFrm->saveLayouts();
    } catch (const Error &) {
        // The program is closing, and columns aren't worth a question.
    }
}

// What the user starts here ends here, errors included.
std::function<void()> TfrmOpenVexoMsg::command(void (TfrmOpenVexoMsg::*run)())
{
    return [this, run] { guarded([&] { (this->*run)(); }); };
}

// ---------------------------------------------------------------- menus

void TfrmOpenVexoMsg::buildMenu()
{
    pmunRcd = named("pmunRcd", new QMenu(this));
    pmunRcd->setToolTipsVisible(true);
    for (const MessageCommand &command : messageCommands) {
        QAction *action = pmunRcd->addAction(icon(command.icon), QString());
        action->setObjectName(command.name);
        if (command.key != QKeySequence::UnknownKey)
            action->setShortcut(command.key);
        connect(action, &QAction::triggered, this, [this, &command] { guarded([&] { command.run(*this); }); });
    }
    pmunRcd->addSeparator();
    m_sort = pmunRcd->addMenu(texts("CAP_SORT"));
    m_sort->setObjectName("mntmSort");
    connect(m_sort, &QMenu::aboutToShow, this, &TfrmOpenVexoMsg::buildSortMenu);
    m_columns = pmunRcd->addMenu(texts("CAP_COLUMNS"));
    m_columns->setObjectName("mntmColumns");
    m_columns->setToolTipsVisible(true);
    connect(m_columns, &QMenu::aboutToShow, this, &TfrmOpenVexoMsg::buildColumnMenu);
}

void TfrmOpenVexoMsg::buildColumnMenu()
{
    m_columns->clear();
    QAction *inLines = m_columns->addAction(texts("CAP_IN_LINES"));
    inLines->setObjectName("miInLines");
    inLines->setCheckable(true);
    inLines->setChecked(wdbgrdOpenFrm->isInLines(messageType()));
    connect(inLines, &QAction::triggered, this, [this](bool wanted) { guarded([&] { showInLines(wanted); }); });
    if (inLines->isChecked())
        return;
    m_columns->addSeparator();
    for (const QString &field : QString(listType(messageType()).menu).split(' ', Qt::SkipEmptyParts)) {
        if (field == "|") {
            m_columns->addSeparator();
            continue;
        }
        QAction *action = m_columns->addAction(columnName(messageType(), field));
        action->setObjectName("mi" + field);
        action->setCheckable(true);
        action->setChecked(wdbgrdOpenFrm->isColumnShown(field));
        const MessageList &list = wdbgrdOpenFrm->list();
        if (!list.hasValues(list.columnOf(field))) {
            action->setEnabled(false);
            action->setToolTip(texts("HINT_SEARCH_COLUMN"));
        }
        connect(action, &QAction::triggered, this, [this, field](bool shown) {
            for (const QString &column : columnsOf(messageType(), field))
                wdbgrdOpenFrm->showColumn(column, shown);
        });
    }
}

// The same as a click on the column's title, for the keyboard.
void TfrmOpenVexoMsg::buildSortMenu()
{
    m_sort->clear();
    const QHeaderView *header = wdbgrdOpenFrm->horizontalHeader();
    for (int place = 0; place < header->count(); ++place) {
        const int column = header->logicalIndex(place);
        if (header->isSectionHidden(column))
            continue;
        const bool sorted = column == header->sortIndicatorSection();
        const bool up = sorted && header->sortIndicatorOrder() == Qt::DescendingOrder;
        QAction *action = m_sort->addAction(columnName(messageType(), wdbgrdOpenFrm->list().layout()->columns.at(column)));
        action->setCheckable(true);
        action->setChecked(sorted);
        connect(action, &QAction::triggered, this,
            [this, column, up] { wdbgrdOpenFrm->sortByColumn(column, up ? Qt::AscendingOrder : Qt::DescendingOrder); });
    }
}

void TfrmOpenVexoMsg::popUp(const QPoint &at)
{
    if (messageType().isEmpty())
        return;
    // The list may be old by now: the commands look at the messages again.
    const MessageType &type = ::messageType(messageType());
    const QList<Row> rows = selectedRows();
    for (const MessageCommand &command : messageCommands) {
        auto *action = pmunRcd->findChild<QAction *>(command.name);
        QString reason = command.reason ? command.reason(type, rows) : QString();
        if (command.button && !m_commands.testFlag(*command.button))
            reason = m_reasons.value(*command.button, texts("HINT_ANY"));
        action->setVisible(!*command.types || QString(command.types).split(' ').contains(type.tag));
        action->setEnabled(reason.isEmpty());
        action->setToolTip(reason);
    }
    pmunRcd->popup(at);
}

// ---------------------------------------------------------------- what is shown

void TfrmOpenVexoMsg::showMessages(const QString &messageType, bool byUser)
{
    ntbkVexo->setCurrentIndex(0);
    if (messageType != this->messageType()) {
        m_limit = firstRows;
        m_search = {};
        if (dckfrmSearch)
            openSearch(messageType);
    }
    wdbgrdOpenFrm->open(messageType, m_search, m_limit, byUser);
    const MessageList &list = wdbgrdOpenFrm->list();
    const int count = list.messageCount();
    lblTitle->setText(listTitle(messageType));
    lblMore->setText(searchTexts("CAP_MORE", QLocale().toString(list.rowCount())));
    lblMore->setVisible(!list.isWhole());
    wdbgrdOpenFrm->setEmptyText(emptyText());
    if (host())
        host()->setStatusText(2, texts("SET_STAUS_TEXT", QString::number(count) + (list.isWhole() ? "" : "+")));
    OnSelectedStatusChange();
}

QString TfrmOpenVexoMsg::emptyText() const
{
    if (dckfrmSearch) {
        const QString user = dckfrmSearch->user();
        return user.isEmpty() ? searchTexts("CAP_NOTHING_FOUND") : searchTexts("CAP_NOTHING_OF_YOURS", user);
    }
    const MessageType &type = ::messageType(messageType());
    return texts(!type.outgoing ? "CAP_EMPTY_INCOMING" : !newMessageType(type.code) ? "CAP_EMPTY_REPLY" : "CAP_EMPTY_NEW");
}

void TfrmOpenVexoMsg::find()
{
    if (dckfrmSearch)
        return closeSearch();
    openSearch(messageType());
    dckfrmSearch->focusFirst();
    refresh();
}

void TfrmOpenVexoMsg::openSearch(const QString &messageType)
{
    delete dckfrmSearch;
    dckfrmSearch = new TdckfrmSearch(messageType, this);
    dckfrmSearch->resize(width(), 0); // else the window would grow by what a narrow one needs
    m_page->insertWidget(1, dckfrmSearch);
    orderTabs(this);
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
    if (wdbgrdOpenFrm->list().isWhole() && !wdbgrdOpenFrm->isInLines(messageType()))
        return exportList(*wdbgrdOpenFrm, window());
    wdbgrdOpenFrm->saveLayouts();
    MessageGrid columns; // a cell of several lines would break the file
    columns.setInLines(messageType(), false);
    columns.open(messageType(), m_search);
    const QHeaderView *header = wdbgrdOpenFrm->horizontalHeader();
    if (const int sorted = header->sortIndicatorSection(); sorted >= 0)
        columns.sortByColumn(
            columns.list().columnOf(wdbgrdOpenFrm->list().layout()->columns.at(sorted).field), header->sortIndicatorOrder());
    exportList(columns, window());
}

void TfrmOpenVexoMsg::closeSearch()
{
    dckfrmSearch->hide();
    dckfrmSearch->deleteLater();
    dckfrmSearch = nullptr;
    m_search = {};
    m_limit = firstRows;
    wdbgrdOpenFrm->setFocus();
    refresh();
}

void TfrmOpenVexoMsg::showSummary()
{
    ntbkVexo->setCurrentWidget(m_summary);
    m_summary->refresh();
    OnSelectedStatusChange();
    if (host())
        host()->setStatusText(2, {});
}

void TfrmOpenVexoMsg::read(bool byUser)
{
    if (ntbkVexo->currentWidget() == m_summary)
        m_summary->refresh();
    else if (!messageType().isEmpty())
        showMessages(messageType(), byUser);
}

void TfrmOpenVexoMsg::follow()
{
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
    m_commands = {};
    m_reasons = {};
    if (ntbkVexo->currentIndex() == 0 && !messageType().isEmpty())
        m_commands = commandsFor(::messageType(messageType()), selectedRows(), m_reasons) | Command::Find;
    if (host())
        host()->setEnabledCommands(m_commands, m_reasons);
}

// ---------------------------------------------------------------- commands

void TfrmOpenVexoMsg::run(Command button)
{
    for (const MessageCommand &command : messageCommands)
        if (command.button == button)
            command.run(*this);
}

void TfrmOpenVexoMsg::openSelected()
{
    const QList<int> rows = wdbgrdOpenFrm->selectedRows();
    if (rows.size() > 1) {
        MessageDlgC(texts("MSG_OPEN_MUTI"), mtInformation);
        return;
    }
    if (rows.isEmpty())
        return;
    const TNodePosData found = itemFound(wdbgrdOpenFrm->list().message(rows.first()));
    MessageWindow *window = openMessage(wdbgrdOpenFrm->list().key(rows.first()));
    if (window && found.L0 > 0)
        window->showFinding(found);
    refresh();
}

void TfrmOpenVexoMsg::markReplied(bool replied)
{
    const MessageKey message = selected().first();
    const MessageType &type = ::messageType(message.type);
    const Row header = message.header();
    requireRight(header.text(type.party), Right::OpenOrCreate);
    const QString name = messageName(message.type, header, true);
    action({texts, replied ? "SYS_SET_REPLIED" : "SYS_SET_NOT_REPLIED", {name}}, [&](Transaction &) {
        TVexo_common::ChangeStatus(
            type.table, replied ? esReplied : SetGenStatus(gsPrepared, 0), replied ? 0 : esReplied, message.where());
    });
    refresh();
}

void TfrmOpenVexoMsg::SelectAllRecord()
{
    wdbgrdOpenFrm->selectAll();
}

void TfrmOpenVexoMsg::newMessage(const QString &messageType)
{
    if (const auto message = startMessage(messageType, window())) {
        showMessages(messageType);
        wdbgrdOpenFrm->select({*message});
        if (host())
            host()->locate(messageType);
    }
}

bool TfrmOpenVexoMsg::confirmDelete(const QList<MessageKey> &messages) const
{
    const int count = int(messages.size());
    QString question = count == 1 ? texts("MSG_CONFIRM_DEL1", messageName(messageType(), selectedRows().first()))
                                  : texts("MSG_CONFIRM_DEL", count);
    const QList<QList<MessageKey>> groups = withPartners(messages);
    if (std::any_of(groups.begin(), groups.end(), [](const QList<MessageKey> &group) { return group.size() > 1; }))
        question = messageType() == "EMRV01" ? texts("MSG_DEL_RV1", count) + "\n" + texts("MSG_DEL_RV2")
                                             : texts("MSG_DEL_DN1", count) + "\n" + texts("MSG_DEL_DN2");
    return MessageDlgC(question, mtConfirmation, mbYesNo) == mrYes;
}

void TfrmOpenVexoMsg::deleteSelected()
{
    const QList<MessageKey> messages = selected();
    if (messages.isEmpty() || !m_commands.testFlag(Command::Delete) || !confirmDelete(messages))
        return;
    Refusals refusals;
    DelMsgFromMsgFolder(messages, refusals);
    refresh();
    refusals.tell();
}

void TfrmOpenVexoMsg::exportSelected()
{
    Refusals refusals;
    QStringList umrs;
    for (const Row &header : refusals.allowed(Act::Export, selected()))
        umrs << header.text("UMR");
    refusals.tell();
    if (!umrs.isEmpty())
        exportManifests(umrs, window());
}

void TfrmOpenVexoMsg::duplicateSelected()
{
    Refusals refusals;
    const QList<Row> manifests = refusals.allowed(Act::Duplicate, selected());
    QMap<QString, QStringList> ofCompanies;
    for (const Row &manifest : manifests)
        ofCompanies[manifest.text("SID")] << manifest.text("UMR");
    QSet<QString> copied;
    QString last;
    {
        constexpr int atOnce = 20;
        Progress progress(texts("CAP_DUPLICATING"), manifests.size());
        bool goesOn = true; // else the others would fare no better
        for (const auto &[company, references] : ofCompanies.asKeyValueRange())
            for (qsizetype at = 0; goesOn && at < references.size(); at += atOnce) {
                const QStringList some = references.mid(at, atOnce);
                const QStringList copies = progress.step(int(some.size())) ? duplicateManifests(company, some) : QStringList();
                goesOn = !copies.isEmpty();
                if (goesOn) {
                    copied += QSet(some.begin(), some.end());
                    last = copies.last();
                }
            }
        progress.tellStop();
    }
    refresh();
    QList<MessageKey> next; // what is left to copy, else the last copy
    for (const Row &manifest : manifests)
        if (!copied.contains(manifest.text("UMR")))
            next << MessageKey::of(messageType(), manifest);
    if (next.isEmpty() && !last.isEmpty())
        next << MessageKey {messageType(), {last}};
    if (!next.isEmpty())
        wdbgrdOpenFrm->select(next);
    refusals.tell();
}

void TfrmOpenVexoMsg::repairSelected()
{
    const QList<MessageKey> messages = selected();
    if (messages.size() != 1)
        return;
    requireRight(MessageState::now(messages.first()).party, Right::OpenOrCreate);
    CreateAdvProp(messages.first(), window());
    refresh();
}

void TfrmOpenVexoMsg::loadSelected()
{
    const QList<MessageKey> messages = selected();
    if (messages.size() != 1)
        return;
    Refusals refusals;
    if (!refusals.allowed(Act::Load, messages).isEmpty())
        loadFromFile(messages.first().text(), window());
    refusals.tell();
    refresh();
}

void TfrmOpenVexoMsg::signSelected()
{
    const QList<MessageKey> messages = selected();
    if (messages.isEmpty())
        return;
    Refusals refusals;
    const QList<Row> headers = refusals.allowed(Act::Sign, messages);
    if (!refusals.isEmpty()) {
        refusals.tell();
        return refresh();
    }
    const bool signedBefore = std::any_of(headers.begin(), headers.end(), [](const Row &header) {
        return IsGeneralStatus(gsSigned, header.toInt("STATUS")) && !IsGeneralStatus(gsSent, header.toInt("STATUS"));
    });
    // The old signatures go when the new ones are there: a message that waits in the outbox stays there until then.
    if (!signedBefore || MessageDlgC(texts("MSG_DEL_SIGN"), mtConfirmation, mbYesNo) == mrYes)
        signMessages(messages, window());
}
