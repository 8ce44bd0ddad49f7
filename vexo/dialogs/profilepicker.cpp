/*
 * Shows companies in two lists and lets the user move them between available and chosen. The lists
 * are the only record of the choice: each item carries its company's id and name, and takes them
 * along when it moves. Buttons and double clicks all end in move, which also restores focus,
 * current row and button states. A caller fills the lists with offer and reads the ids with
 * chosen, after takeSelected if a mere selection should count.
 */
#include "vexo/dialogs/profilepicker.h"
#include "commkit/buttons.h"
#include "platform/data/rows.h"

#include <QGridLayout>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>

namespace {

// Roles from Qt::UserRole on are free for the application. The name is stored apart because the
// visible text may have the id in front.
enum ItemData { Sid = Qt::UserRole, Name };

}

ProfilePicker::ProfilePicker(QWidget *parent) : QWidget(parent)
{
    auto *layout = new QGridLayout(this);
    const auto list = [&](const char *name, const char *caption, int column) {
        auto *label = new QLabel;
        label->setObjectName(caption);
        auto *items = new QListWidget;
        items->setObjectName(name);
        items->setSelectionMode(QAbstractItemView::ExtendedSelection);
        label->setBuddy(items);
        layout->addWidget(label, 0, column);
        layout->addWidget(items, 1, column);
        layout->setColumnStretch(column, 1);
        return items;
    };
    m_available = list("srclist", "lblSrcList", 0);
    m_chosen = list("DstList", "lblDstList", 2);

    m_none = new QLabel;
    m_none->setObjectName("lblNoProfiles");
    m_none->setWordWrap(true);
    layout->addWidget(m_none, 2, 0, 1, 3);

    auto *column = new QVBoxLayout;
    layout->addLayout(column, 1, 1);
    column->addStretch();
    const auto button = [&](const char *name, const char *sign, QListWidget *from, QListWidget *to, bool all) {
        auto *press = new QPushButton(sign);
        press->setObjectName(name);
        press->setFixedWidth(44);
        clickOnce(press);
        // The parameters are captured by value, since they are gone by the time the button is
        // pressed.
        connect(press, &QPushButton::clicked, this, [=, this] { move(from, to, all); });
        column->addWidget(press);
        return press;
    };
    m_include = {button("IncludeBtn", ">", m_available, m_chosen, false), button("IncAllBtn", ">>", m_available, m_chosen, true)};
    m_exclude = {button("ExcludeBtn", "<", m_chosen, m_available, false), button("ExAllBtn", "<<", m_chosen, m_available, true)};
    column->addStretch();
    // A double click moves the whole selection, just as the button with a single arrow does.
    connect(m_available, &QListWidget::itemDoubleClicked, this, [this] { move(m_available, m_chosen, false); });
    connect(m_chosen, &QListWidget::itemDoubleClicked, this, [this] { move(m_chosen, m_available, false); });
    setFocusProxy(m_available);
    updateButtons();
}

// Starts afresh: whatever had been chosen before is dropped.
void ProfilePicker::offer(const QList<Row> &companies)
{
    m_available->clear();
    m_chosen->clear();
    // The names are counted in a pass of their own, because the first of two equal names must
    // already show its id. Two companies "ABC" with ids A1 and A2 both do.
    QHash<QString, int> names;
    for (const Row &company : companies)
        ++names[foldKey(company.text("NAME"))];
    for (const Row &company : companies) {
        const QString sid = company.text("SID"), name = company.text("NAME");
        const bool told = !name.isEmpty() && names.value(foldKey(name)) == 1; // else the id tells them apart
        auto *item = new QListWidgetItem(told ? name : strip(sid + "  " + name), m_available);
        item->setToolTip(sid);
        item->setData(Sid, sid);
        item->setData(Name, name);
    }
    // In this selection mode the current row also becomes selected, so takeSelected would take the
    // first company if the user did nothing else.
    m_available->setCurrentRow(0);
    m_none->setVisible(companies.isEmpty());
    updateButtons();
}

void ProfilePicker::move(QListWidget *from, QListWidget *to, bool all)
{
    // The row numbers are collected before anything is taken out, since taking items changes both
    // numbers and selection.
    QList<int> rows;
    for (int row = 0; row < from->count(); ++row)
        if (all || from->item(row)->isSelected())
            rows << row;
    QList<QListWidgetItem *> moved;
    // Goes from the bottom up, so that the remaining numbers stay valid. For rows 1 and 3 it takes
    // 3, then 1, and prepending restores their order.
    for (auto row = rows.rbegin(); row != rows.rend(); ++row)
        moved.prepend(from->takeItem(*row));
    // takeItem gave up ownership of the item; addItem hands it to the other list.
    for (QListWidgetItem *item : moved)
        to->addItem(item);
    // An earlier move to the right left a row selected here. Without this, takeSelected would take
    // it after the user had emptied the chosen list.
    if (to == m_available)
        unmark();
    from->setFocus();
    // The row that moved up into the gap becomes current. If the last of three rows went, this is
    // qMin(2, 1), so row 1; an emptied list gets -1, which is no row.
    from->setCurrentRow(qMin(rows.value(0), from->count() - 1));
    updateButtons();
}

// Only the number of items matters, not the selection, so a single-arrow button can be enabled
// with nothing selected; move then transfers nothing.
void ProfilePicker::updateButtons()
{
    for (QPushButton *button : std::as_const(m_include))
        button->setEnabled(m_available->count());
    for (QPushButton *button : std::as_const(m_exclude))
        button->setEnabled(m_chosen->count());
}

void ProfilePicker::takeSelected()
{
    // Once something is chosen the selection is ignored, since move itself selects a row after
    // each transfer, without the user having asked for it.
    if (!m_chosen->count())
        move(m_available, m_chosen, false);
}

void ProfilePicker::unmark()
{
    m_available->clearSelection();
}

// The ids come back sorted by folded name, not in the order of choosing. Of chosen companies with
// equal names only the uppermost counts: "ABC" with A1 above "ABC" with A2 gives A1 alone.
QStringList ProfilePicker::chosen() const
{
    QMap<QString, QString> byName;
    for (int row = 0; row < m_chosen->count(); ++row)
        if (const QString name = foldKey(m_chosen->item(row)->data(Name).toString()); !byName.contains(name))
            byName.insert(name, m_chosen->item(row)->data(Sid).toString());
    return byName.values();
}
