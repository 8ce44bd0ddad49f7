/*
 * Gives the pages of a message's window their common frame: a toolbar, a body below it, and the
 * ways to save, cancel, delete rows and lock. Commands that depend on editing go into a list when
 * they are made, and setReadOnly() later enables or disables them from it. Saving first lets a
 * grid that is being typed into finish, and deleting flushes the grid before it counts rows or
 * asks.
 */
#include "vexo/window/page.h"
#include "commkit/CustDialogs.h"
#include "platform/ui/grid.h"
#include "platform/ui/icons.h"
#include "platform/ui/reveal.h"

#include <QAction>
#include <QLabel>
#include <QResizeEvent>
#include <QScrollArea>
#include <QToolBar>
#include <QVBoxLayout>

namespace {

const Texts words("vexo_editor.lng");

// When it gets lower, as for the findings, the field with the keyboard stays in sight.
class Sheet : public QScrollArea
{
public:
    using QScrollArea::QScrollArea;

protected:
    void resizeEvent(QResizeEvent *event) override
    {
        // Whether the field was in sight is judged by the old size and before the base class lays
        // out the new one; afterwards the field may already be cut off, and nothing would tell
        // that it had been visible.
        QWidget *field = window()->focusWidget();
        const bool inSight = field && widget()->isAncestorOf(field)
            && QRect({}, event->oldSize()).intersects({field->mapTo(viewport(), QPoint()), field->size()});
        QScrollArea::resizeEvent(event);
        if (inSight)
            reveal(field);
    }
};

}

EditorPage::EditorPage(MessageWindow &editor, const QString &name, const QString &actions)
    : m_editor(editor), m_bar(new QToolBar(this)), m_actions(actions), m_locked(new QLabel)
{
    setObjectName(name);
    m_body = new QVBoxLayout(this);
    m_body->setContentsMargins(0, 0, 0, 0);
    m_bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    m_body->addWidget(m_bar);
    auto *gap = new QWidget;
    gap->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    m_bar->addWidget(gap);
    m_bar->addWidget(m_locked);
    m_locked->setObjectName("img" + actions + "LockUsr");
}

QAction *EditorPage::command(const char *verb, const char *picture, std::function<void()> run, Allowed allowed)
{
    auto *action = new QAction(icon(picture), words(QStringLiteral("CAP_") + QString(verb).toUpper()), this);
    action->setObjectName("actn" + m_actions + verb);
    if (run)
        connect(action, &QAction::triggered, this, std::move(run));
    // The bar's last two entries are the gap and the lock label, so size - 2 is the gap's place.
    // With two commands there are four entries, and a third goes in at index 2: commands keep the
    // order in which they were made, left of the gap.
    m_bar->insertAction(m_bar->actions().at(m_bar->actions().size() - 2), action);
    if (allowed != Always)
        m_editing << std::pair(action, allowed);
    return action;
}

void EditorPage::watch(const DataSet &rows)
{
    for (const auto change : {&DataSet::stateChanged, &DataSet::rowsChanged})
        connect(&rows, change, &m_editor, &MessageWindow::showChanges);
    connect(&rows, &DataSet::fieldChanged, &m_editor, &MessageWindow::showChanges);
}

void EditorPage::addSaveAndCancel()
{
    command("Save", "save", [this] { saveWhileTyping(); })->setShortcut(QKeySequence::Save);
    command("Cancel", "undo", [this] {
        cancel();
        m_editor.reload(); // what is stored may not be what was read
    });
}

void EditorPage::saveWhileTyping()
{
    // The save is handed to the grid as a callback, so the result of save() isn't known here. The
    // first grid that is typed into takes it, and the direct call below is then skipped.
    for (Grid *grid : findChildren<Grid *>())
        if (grid->isTypedInto())
            return grid->keepTyping([this] { save(); });
    save();
}

void EditorPage::focusFirst()
{
    if (auto *table = findChild<Grid *>())
        table->setFocus();
}

void EditorPage::addScrolled(QWidget *sheet)
{
    auto *scroll = new Sheet(this);
    scroll->setWidgetResizable(true);
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setWidget(sheet);
    scroll->setFocusPolicy(Qt::NoFocus); // Tab leads to fields only
    m_body->addWidget(scroll, 1);
}

bool EditorPage::removeSelected(Grid &grid, const char *what, const std::function<bool(int row)> &isEmpty)
{
    DataSet &rows = *grid.rows();
    const int before = rows.recordCount();
    grid.flush(); // takes out a new row by itself in which nothing was typed
    if (rows.recordCount() < before) {
        rows.last(); // the next number belongs behind it
        return false;
    }
    QList<int> selected = grid.selectedRows();
    // Empty rows aren't counted: three selected rows, one of them empty, ask about 2 items. With
    // one filled row the question names it, and with none no question is asked, so the search in
    // `question` finds a row whenever it runs.
    const auto filled = selected.size() - std::count_if(selected.begin(), selected.end(), isEmpty);
    const auto question = [&] {
        if (filled > 1)
            return m_editor.texts("MSG_DEL_ITEMS", QString::number(filled));
        const int row = *std::find_if_not(selected.begin(), selected.end(), isEmpty);
        QString name; // what stands first in the row
        for (int i = 0; i < grid.model().columnCount() && name.isEmpty(); ++i)
            name = grid.model().index(row, i).data().toString();
        return m_editor.texts("MSG_DEL_ITEM", m_editor.texts(what) + (name.isEmpty() ? "" : " (" + name + ")"));
    };
    if (filled && MessageDlgC(question(), mtConfirmation, mbYesNo) != mrYes)
        return false;
    // Rows are taken from the end of the list. With 2 and 5 selected in this order, 5 goes first
    // and 2 still means the same row; the other way round, 5 would have moved up to 4.
    for (; !selected.isEmpty(); rows.remove())
        rows.setRecNo(selected.takeLast());
    return true;
}

void EditorPage::setReadOnly(bool readOnly, const QString &reason)
{
    // Commands made with Always never got into this list. The remaining kind, UnlessReading,
    // ignores the lock and asks the editor instead.
    for (const auto &[action, allowed] : std::as_const(m_editing))
        action->setEnabled(allowed == WhenEditable ? !readOnly : !m_editor.isReading());
    m_locked->setText(readOnly ? reason : QString());
    m_locked->setToolTip(m_locked->text());
    applyReadOnly(readOnly);
}
