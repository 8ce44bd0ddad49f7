// Which fields of a form are shown, open and emptied. With each letter the page's rules say what they ask for: setNeeded(),
// setShown(), setLocked(). What becomes of it while the user works is decided here, and nowhere else.
#include "platform/data/error.h"
#include "platform/ui/form.h"

#include <QCheckBox>
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QToolButton>
#include <QToolTip>

// ---- Shown

// Where a field goes that the others make superfluous.
Form::Place Form::superfluous(const Cell &cell, bool isAllowed) const
{
    const Place now = cell.place,
                away = m_keepsPlaces && qobject_cast<QLineEdit *>(cell.control) ? Place::StaysClosed : Place::Gone;
    // Another row shows only what it needs.
    if (now == Place::Gone || m_change == Change::None)
        return away;
    // What the user has emptied, and what hangs on it, stays open until another row is shown: it may be typed anew. So does what
    // is allowed beside the text that he has typed: he may have both on his paper.
    if (now == Place::StaysOpen
        || (now == Place::Open && (m_change == Change::Emptied || (isAllowed && m_change == Change::Typed))))
        return Place::StaysOpen;
    // Nothing moves under the fingers of somebody who types. A choice or a tick takes away at once what it makes superfluous.
    return m_change == Change::Chosen ? away : Place::StaysClosed;
}

void Form::setNeeded(const QString &control, bool needed, bool isAllowed)
{
    Cell &one = cell(control);
    put(one, needed ? Place::Open : superfluous(one, isAllowed));
}

void Form::setShown(const QString &control, bool shown)
{
    if (QWidget *group = m_groups.value(control))
        group->setVisible(shown);
    else
        put(cell(control), shown ? Place::Open : Place::Gone);
}

void Form::put(Cell &cell, Place place)
{
    if (place <= Place::StaysOpen || !isWorkedIn(cell))
        cell.place = place;
    applyReadOnly(cell);
    cell.box->setVisible(cell.place != Place::Gone);
    cell.group->setVisible(std::any_of(m_cells.begin(), m_cells.end(),
        [&](const Cell &other) { return other.group == cell.group && other.place != Place::Gone; }));
}

bool Form::isShown(const QString &control) const
{
    const QWidget *group = m_groups.value(control);
    return group ? !group->isHidden() : cell(control).place <= Place::StaysOpen && !cell(control).group->isHidden();
}

// ---- Open

bool Form::isOpen(const Cell &cell) const
{
    return cell.place <= Place::StaysOpen && (!cell.locked || isWorkedIn(cell));
}

void Form::setLocked(const QString &control, bool locked)
{
    Cell &one = cell(control);
    one.locked = locked;
    applyReadOnly(one);
}

void Form::setReadOnly(bool readOnly)
{
    m_readOnly = readOnly;
    for (const Cell &cell : std::as_const(m_cells))
        applyReadOnly(cell);
}

void Form::applyReadOnly(const Cell &cell)
{
    const bool open = isOpen(cell), fixed = m_readOnly || !open;
    if (cell.binding)
        cell.binding->setReadOnly(fixed);
    else if (auto *grid = qobject_cast<Grid *>(cell.control))
        grid->setEditable(!fixed);
    if (cell.button)
        cell.button->setEnabled(cell.spec.details || cell.spec.readable ? open : !fixed);
    // Tab passes by what can't be filled yet, but not by what is superfluous: who types from a paper without a look at the screen
    // has that, too, and it would land in the next field.
    if (qobject_cast<QLineEdit *>(cell.control) && cell.spec.kind != FieldKind::Text)
        cell.control->setFocusPolicy(
            open || (cell.place == Place::StaysClosed && !cell.locked) ? Qt::StrongFocus : Qt::ClickFocus);
}

// Says why a superfluous field takes nothing.
bool Form::eventFilter(QObject *control, QEvent *event)
{
    const auto *key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event) : nullptr;
    const bool asks = key ? !key->text().isEmpty() && key->text().front().isPrint() : event->type() == QEvent::ToolTip;
    if (!asks || m_readOnly || cell(control->objectName()).place != Place::StaysClosed)
        return false;
    auto *field = static_cast<QWidget *>(control);
    QToolTip::showText(field->mapToGlobal(QPoint(0, field->height() / 2)), userError("SUPERFLUOUS", {}).text(), field);
    return true;
}

// ---- Emptied by the form: what a change has locked

void Form::emptyLocked()
{
    for (const QString &name : m_keepsLockedEmpty ? m_order : QStringList())
        if (cell(name).locked)
            enter(name, {});
}

void Form::settle()
{
    if (!m_worked.isEmpty())
        emptyLocked();
}

// ---- What the user does

static bool hasFocus(const QWidget *field) // also while another window is in front
{
    return field->window()->focusWidget() == field;
}

void Form::rowShown()
{
    m_change = Change::None;
    m_worked.clear();
}

void Form::changed(const QString &name)
{
    const bool isTick = qobject_cast<QCheckBox *>(control(name)), isChosen = isTick || qobject_cast<QComboBox *>(control(name));
    m_change = text(name).isEmpty() ? Change::Emptied : isChosen ? Change::Chosen : Change::Typed;
    if (!isTick && hasFocus(control(name)))
        m_worked = name;
    emit edited(name);
    if (name != m_worked) // one that is typed anew was empty for a moment only
        emptyLocked();
}

void Form::leave(const QString &name)
{
    if (name != m_worked || hasFocus(control(name)))
        return;
    m_worked.clear();
    applyReadOnly(cell(name));
    emit left(name);
    emptyLocked();
}
