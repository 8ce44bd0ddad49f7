// The menus of the message list, and the commands in them.
#include "commkit/captions.h"
#include "commkit/guard.h"
#include "platform/ui/icons.h"
#include "vexo/entry/messagegrid.h"
#include "vexo/entry/vexo_openform.h"
#include "vexo/reports/covers.h"
#include "vexo/reports/vexo_RptSelect.h"
#include "vexo/window/newmessage.h"

#include <QHeaderView>
#include <QMenu>

namespace {

const Texts texts("vexo_openform.lng");

// What can be done with the messages selected: a line for each command, in the order of the menu, and an empty one between its
// groups.
struct MessageCommand
{
    const char *name = "", *icon = ""; // the name's caption is in frmOpenVexoMsg.cap
    void (*run)(TfrmOpenVexoMsg &list) = nullptr;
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

// The parameter is the state that the message must be in already: the command that marks as
// replied takes false, the one that undoes it true. So a replied message gets HINT_REPLY_MARK from
// the first and no objection from the second. None or several selected fall through to
// unlessOne().
template <bool replied>
QString unlessReplied(const MessageType &type, const QList<Row> &selected)
{
    if (selected.size() == 1 && aVexo_common->IsVEXOStatus(esReplied, selected.first().toInt("STATUS")) != replied)
        return texts("HINT_REPLY_MARK");
    return unlessOne(type, selected);
}

// buildMenu(), popUp() and run() all work from this table. Names must be unique, as popUp() finds
// the actions by them. Commands with a button have no reason function: theirs comes from
// m_reasons. The empty entry at the end parts the commands from the submenus.
const MessageCommand messageCommands[] {
    {"mntmRcdNew", "new", [](auto &list) { list.newMessage(list.messageType()); }, {}, "",
        [](const MessageType &type, const QList<Row> &) {
            // The first hint that fits is given: a type without new messages gets HINT_NEW even if
            // it also comes in files.
            return !newMessageType(type.code) ? texts("HINT_NEW")
                : comesInFiles(type.code)     ? texts("HINT_FILES_ONLY")
                                              : QString();
        }},
    {"mntmRcdOpen", "open", [](auto &list) { list.openSelected(); }, Command::Open, "", nullptr,
        QKeySequence::InsertParagraphSeparator},
    {"mntmRcdPrint", "print", [](auto &list) { SelectReport(list.selected(), list.window()); }, Command::Print},
    {"mntmRcdPrintSDCover", "", [](auto &list) { CreateRptSDCover(list.selected(), list.window()); }, {}, "CM", unlessAny},
    {"mntmRcdPrintFaxCover", "", [](auto &list) { CreateRptFaxCover(list.selected(), list.window()); }, {}, "CM", unlessAny},
    {},
    {"mntmRcdReplied", "replied", [](auto &list) { list.markReplied(true); }, {}, "QU MD OA", unlessReplied<false>},
    {"mntmRcdNotReplied", "undo", [](auto &list) { list.markReplied(false); }, {}, "QU MD OA", unlessReplied<true>},
    {},
    {"mntmRcdDelete", "delete", [](auto &list) { list.deleteSelected(); }, Command::Delete, "", nullptr, QKeySequence::Delete},
    {},
    {"mntmRcdFind", "find", [](auto &list) { list.find(); }, Command::Find},
    {"mntmRcdSign", "sign", [](auto &list) { list.signSelected(); }, Command::Sign},
    {"mntmRcdDupCM", "duplicate", [](auto &list) { list.duplicateSelected(); }, {}, "CM", unlessReady<Act::Duplicate>},
    {"mntmRcdLoadFromXML", "imported", [](auto &list) { list.loadSelected(); }, {}, "CM",
        [](const MessageType &type, const QList<Row> &selected) {
            // Unlike unlessReady(), this turns down several messages, too, before reasonAgainst()
            // is asked.
            return selected.size() == 1 ? reasonAgainst(Act::Load, type, selected) : texts("HINT_ONE");
        }},
    {"mntmRcdExport", "export", [](auto &list) { list.exportSelected(); }, {}, "CM", unlessReady<Act::Export>},
    {},
    {"mntmRcdSelectAll", "", [](auto &list) { list.SelectAllRecord(); }, {}, "", nullptr, QKeySequence::SelectAll},
    {},
    {"mntmRcdAdvancedProperties", "settings", [](auto &list) { list.repairSelected(); }, {}, "CM MT DL CI QR DR", unlessOne},
    {},
};

// One item of the menu stands for all five house references.
QStringList columnsOf(const QString &messageType, const QString &field)
{
    // For EMCM01 a tick at HSE_REF2 shows or hides all five columns, for EMRV01 one at HSE_REF1.
    // Whether the item is ticked or enabled depends on that one field alone.
    if ((messageType == "EMCM01" && field == "HSE_REF2") || (messageType == "EMRV01" && field == "HSE_REF1"))
        return {"HSE_REF1", "HSE_REF2", "HSE_REF3", "HSE_REF4", "HSE_REF5"};
    return {field};
}

}

// Sets up what stays the same. What depends on the selection is left to popUp(), and the two
// submenus are filled anew whenever they open, because their columns change with the list.
void TfrmOpenVexoMsg::buildMenu()
{
    pmunRcd = named("pmunRcd", new QMenu(this));
    pmunRcd->setToolTipsVisible(true);
    for (const MessageCommand &command : messageCommands) {
        if (!*command.name) {
            pmunRcd->addSeparator();
            continue;
        }
        QAction *action = pmunRcd->addAction(icon(command.icon), QString());
        action->setObjectName(command.name);
        if (command.key != QKeySequence::UnknownKey)
            action->setShortcut(command.key);
        // The reference to the entry stays valid, since the table lives as long as the program.
        connect(action, &QAction::triggered, this, [this, &command] { guarded([&] { command.run(*this); }); });
    }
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
    // The fields are parted by blanks, and "|" stands for a separator: "UMR | STATUS" gives an
    // item, a line and another item.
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
        // A column without values in this list stays in the menu, greyed, with a hint that says
        // why; showColumns() would skip it.
        if (!list.hasValues(list.columnOf(field))) {
            action->setEnabled(false);
            action->setToolTip(texts("HINT_SEARCH_COLUMN"));
        }
        connect(action, &QAction::triggered, this,
            [this, field](bool shown) { wdbgrdOpenFrm->showColumns(columnsOf(messageType(), field), shown); });
    }
}

// The same as a click on the column's title, for the keyboard.
void TfrmOpenVexoMsg::buildSortMenu()
{
    m_sort->clear();
    const QHeaderView *header = wdbgrdOpenFrm->horizontalHeader();
    for (int place = 0; place < header->count(); ++place) {
        // place runs from left to right on the screen; column is the model's number, which stays
        // the same when the user moves columns. Sorting needs the latter.
        const int column = header->logicalIndex(place);
        if (header->isSectionHidden(column))
            continue;
        const bool sorted = column == header->sortIndicatorSection();
        // This is the direction that a pick will give. The sorted column flips, so one that is
        // descending becomes ascending and the next pick turns it back; an unsorted column starts
        // descending.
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
        if (!*command.name)
            continue;
        auto *action = pmunRcd->findChild<QAction *>(command.name);
        // A command with a button is barred when m_commands lacks its flag, with the stored reason
        // or else HINT_ANY. A reason that is still empty at the end enables the item.
        QString reason = command.reason ? command.reason(type, rows) : QString();
        if (command.button && !m_commands.testFlag(*command.button))
            reason = m_reasons.value(*command.button, texts("HINT_ANY"));
        // Whole tags are compared: with "QU MD OA", a type tagged MD has the command, while for
        // one tagged CM the item is hidden rather than greyed.
        action->setVisible(!*command.types || QString(command.types).split(' ').contains(type.tag));
        action->setEnabled(reason.isEmpty());
        action->setToolTip(reason);
    }
    pmunRcd->popup(at);
}

void TfrmOpenVexoMsg::run(Command button)
{
    // Entries without a button hold an empty optional, which equals no Command, so they can't be
    // started from here. A button that no entry names does nothing.
    for (const MessageCommand &command : messageCommands)
        if (command.button == button)
            command.run(*this);
}
