/*
 * Turns a table of field specs into labelled controls on a page and keeps them in step with the
 * current row of a DataSet. The constructor opens groups and calls add() for the other specs;
 * add() builds the widgets, fills drop-downs and, where the field takes input, ties the control to
 * the data through a Binding. Signals of the bindings and the data set then lead to counters, red
 * captions and the rules about shown and locked fields. Methods that take a control name look it
 * up in m_cells, while m_order keeps the table's order for flushing and focus. Before a save,
 * flush() must have run.
 */
#include "platform/ui/form.h"
#include "platform/ui/dateedit.h"
#include "platform/ui/flowgrid.h"
#include "platform/ui/groupbox.h"
#include "platform/ui/icons.h"
#include "platform/ui/memo.h"
#include "platform/ui/passwordedit.h"
#include "platform/ui/ticklabel.h"

#include <QAbstractItemView>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QShortcut>
#include <QToolButton>

// Read at the moment setMandatory() is called, so a translated text has to be set before that;
// fields already marked keep the old one.
QString mandatoryText = QStringLiteral("must be filled");

namespace {

// Starts from an empty palette, so passing false hands the colour back to what the widget
// inherits. Whatever palette the widget had before is replaced as a whole.
void redden(QWidget *widget, bool red)
{
    QPalette palette;
    if (red)
        palette.setColor(QPalette::WindowText, warningColour());
    widget->setPalette(palette);
}

QWidget *makeControl(const FieldSpec &spec, QWidget *parent)
{
    switch (spec.kind) {
    case FieldKind::Note:
    case FieldKind::Memo: {
        auto *memo = new Memo(spec.kind == FieldKind::Memo ? Memo::One : Memo::Several, parent, spec.wrap);
        // The height follows the font: 3 rows at a line spacing of 16 give 16 * 3 + 12 = 60
        // pixels.
        memo->setFixedHeight(memo->fontMetrics().lineSpacing() * spec.rows + 12);
        return memo;
    }
    case FieldKind::Choice:
    case FieldKind::Lookup: {
        auto *box = new QComboBox(parent);
        box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        box->setMaxVisibleItems(20);
        return box;
    }
    case FieldKind::Check:
        return new QCheckBox(parent);
    case FieldKind::Password:
        return new PasswordEdit(parent);
    case FieldKind::Grid: {
        auto *grid = new Grid(parent);
        // One row more than asked for leaves room for the titles, and height + 8 is the row height
        // that RowsView sets. With a font height of 16 and 5 rows this is 24 * 6 + 8 = 152 pixels.
        grid->setFixedHeight((grid->fontMetrics().height() + 8) * (spec.rows + 1) + 8);
        return grid;
    }
    case FieldKind::Date:
        return new DateEdit(parent);
    default: {
        auto *edit = new QLineEdit(parent);
        if (spec.kind == FieldKind::Text) {
            edit->setReadOnly(true);
            edit->setFrame(false);
            // Tab passes by a text that is only shown, but a click still gets into it, to select
            // and copy.
            edit->setFocusPolicy(Qt::ClickFocus);
            QPalette palette;
            palette.setColor(QPalette::Base, Qt::transparent);
            edit->setPalette(palette);
        }
        return edit;
    }
    }
}

QWidget *makeNote(const char *name, QWidget *parent)
{
    auto *note = new QLabel(parent);
    note->setObjectName(name);
    note->setWordWrap(true);
    return note;
}

}

Form::Form(QWidget *page, DataSet &data, std::span<const FieldSpec> fields, CodeLists lists)
    : QObject(page), m_data(data), m_lists(std::move(lists))
{
    if (!page->layout())
        new QVBoxLayout(page);
    QWidget *group = nullptr;
    for (const FieldSpec &spec : fields) {
        // Fields that stand before the first Group line go into a plain widget without a title.
        // For the lines A, Group G, B, field A lands in that widget and B in G.
        if (spec.kind == FieldKind::Group || !group) {
            const bool named = spec.kind == FieldKind::Group;
            group = named ? new GroupBox(page) : new QWidget(page);
            group->setObjectName(named ? spec.control : "");
            auto *flow = new FlowGrid(group);
            flow->setContentsMargins(named ? QMargins(8, 4, 8, 8) : QMargins());
            flow->setSpacing(8);
            page->layout()->addWidget(group);
            m_groups[group->objectName()] = group;
            if (named && *spec.note)
                flow->add(makeNote(spec.note, group), 12);
        }
        if (spec.kind != FieldKind::Group)
            add(spec, group);
    }
    // A row counts as another one when its bookmark differs from m_row; a closed data set counts
    // as 0. From 5 to 7 rowShown() forgets what the user did last, from 5 to 5 that is kept. It
    // has to come before loaded(): the page's rules answer that signal with setNeeded(), which
    // reads m_change.
    const auto shown = [this] {
        for (const Cell &cell : std::as_const(m_cells))
            count(cell);
        if (const qint64 row = m_data.isActive() ? m_data.bookmark() : 0; std::exchange(m_row, row) != row)
            rowShown(); // it is the same one after a save that failed
        emit loaded();
    };
    connect(&data, &DataSet::opened, this, shown);
    connect(&data, &DataSet::currentChanged, this, shown);
    connect(&data, &DataSet::fieldChanged, this, [this] { // by a rule too
        for (const Cell &cell : std::as_const(m_cells))
            count(cell);
    });
}

// Works on a local Cell that enters m_cells only at the end. The slots therefore capture the name
// and look the cell up when they run, instead of holding a reference to the local one.
void Form::add(const FieldSpec &spec, QWidget *group)
{
    const QString name = spec.control;
    Cell cell {.spec = spec, .group = group};
    cell.box = new QWidget(group);
    auto *rows = new QVBoxLayout(cell.box);
    rows->setContentsMargins({});
    rows->setSpacing(2);
    auto *head = new QHBoxLayout;
    head->setSpacing(2);
    rows->addLayout(head);
    // A tick has its own text or a label beside it. One with a mark is the first of several, whose label stands above.
    const bool tick = spec.kind == FieldKind::Check, captioned = tick && *spec.label && !*spec.mark;
    cell.label = captioned ? new TickLabel(cell.box) : new QLabel(QStringLiteral(" "), cell.box);
    cell.label->setObjectName(spec.label);
    if (!captioned)
        head->addWidget(cell.label);
    cell.mark = new QLabel(QStringLiteral("*"), cell.box);
    cell.mark->setObjectName(spec.mark);
    redden(cell.mark, true);
    cell.mark->hide();
    head->addWidget(cell.mark);
    head->addStretch();

    // A note alone in its group needs no other title, and a tick has its text beside it.
    cell.label->setVisible(*spec.label || (spec.kind != FieldKind::Note && !tick));

    cell.control = makeControl(spec, cell.box);
    // eventFilter() finds the cell by this object name, so it must stay equal to the key in
    // m_cells; with another name cell() would throw there.
    cell.control->setObjectName(name);
    cell.label->setBuddy(cell.control);
    auto *line = new QHBoxLayout;
    line->setSpacing(captioned ? 6 : 2);
    rows->addLayout(line);
    line->addWidget(cell.control, !captioned);
    if (captioned)
        line->addWidget(cell.label, 1);
    if (*spec.button) {
        auto *button = new QToolButton(cell.box);
        button->setObjectName(spec.button);
        button->setText(QStringLiteral("..."));
        // Typing goes from field to field; Alt+Down opens what the button opens.
        if (spec.kind != FieldKind::Text)
            button->setFocusPolicy(Qt::NoFocus);
        auto *key = new QShortcut(QKeySequence("Alt+Down"), cell.control);
        // Works only while this control has the focus, so that the same keys can serve every field
        // with a button.
        key->setContext(Qt::WidgetShortcut);
        connect(key, &QShortcut::activated, button, &QToolButton::click);
        connect(button, &QToolButton::clicked, this, [this, name, control = cell.control] {
            control->setFocus(); // typing goes on here when what opens now is closed
            emit buttonClicked(name);
        });
        line->addWidget(button);
        cell.button = button;
    }
    if (*spec.note)
        rows->addWidget(makeNote(spec.note, cell.box));
    if (spec.kind == FieldKind::Memo) {
        cell.counter = new QLabel(cell.box);
        // Comes behind the stretch, which pushes the counter to the right end of the caption line.
        head->addWidget(cell.counter);
        connect(static_cast<QPlainTextEdit *>(cell.control), &QPlainTextEdit::textChanged, this,
            [this, name] { count(this->cell(name)); });
    }
    fillList(cell);
    // The cast relies on the constructor, which gives each group a FlowGrid as its layout.
    static_cast<FlowGrid *>(group->layout())->add(cell.box, spec.span, tick && !*spec.mark);
    // Only a Text or a Grid without a column goes without a Binding. Other fields without a column
    // need one all the same, for it reports what the user edits and leaves. Code that goes through
    // the cells must expect a null binding.
    if (*spec.column || (spec.kind != FieldKind::Text && spec.kind != FieldKind::Grid)) {
        cell.binding = new Binding(cell.control, m_data, spec);
        if (cell.button && !spec.details) // "Singapore" where a code has five characters: the search takes over
            connect(cell.binding, &Binding::exceeded, cell.button,
                [binding = cell.binding, button = static_cast<QToolButton *>(cell.button)] {
                    button->click();
                    if (button->isChecked()) // its list has the word now, and may be called off
                        binding->takeBack();
                });
        connect(cell.binding, &Binding::left, this, [this, name](bool isWhole) {
            // A field that a finding points at stays red even when its value is whole; only
            // markFinding() takes that away.
            point(name, !isWhole || name == m_finding);
            leave(name);
        });
        connect(cell.binding, &Binding::edited, this, [this, name] {
            count(this->cell(name));
            changed(name);
        });
        cell.control->installEventFilter(this);
    }
    // Names must be unique in the table: a second one would replace the first cell here and stand
    // twice in m_order. The hash has no order of its own, hence the separate list.
    m_cells.insert(name, cell);
    m_order << name;
}

static void fill(QComboBox *box, const CodeList &codes, const FieldSpec &spec)
{
    box->clear();
    // Without this blank entry the user couldn't go back to no value; a field with `chosen` set
    // has to hold one of the codes.
    if (!spec.chosen)
        box->addItem(QString(), QString(""));
    for (const CodeItem &item : codes)
        box->addItem(item.text.isEmpty() ? item.code : item.code + "  " + item.text, item.code);
    // The minimum width stays between 4 and 12 characters: a longest entry of 7 gives 7, one of 16
    // gives 12, and an empty list gives 4.
    qsizetype longest = 4;
    for (int item = 0; item < box->count(); ++item)
        longest = qMax(longest, box->itemText(item).size());
    box->setMinimumContentsLength(int(qMin(longest, qsizetype(12)))); // in wide letters: some 16 others
    constexpr int widest = 100; // or the open list would cover the whole screen
    if (longest > widest)
        box->view()->parentWidget()->setMaximumWidth(box->fontMetrics().averageCharWidth() * widest);
}

// A Choice takes its codes from the spec, where "A,B,,C" gives A, B and C without texts. A Lookup
// asks m_lists, and without that function it gets no codes. Other controls are left alone.
void Form::fillList(const Cell &cell)
{
    auto *box = qobject_cast<QComboBox *>(cell.control);
    if (!box)
        return;
    CodeList codes;
    if (cell.spec.kind == FieldKind::Choice)
        for (const QString &item : QString(cell.spec.items).split(',', Qt::SkipEmptyParts))
            codes << CodeItem {item, {}};
    else if (m_lists)
        codes = m_lists(cell.spec.list);
    fill(box, codes, cell.spec);
}

void Form::setCodes(const QString &control, const CodeList &codes)
{
    const Cell &one = cell(control);
    // Taken before fill(), which clears the box and with it the choice. A field with a column is
    // loaded from the data again instead, as the stored value counts there.
    const QString shown = one.binding->text();
    fill(qobject_cast<QComboBox *>(one.control), codes, one.spec);
    if (*one.spec.column)
        one.binding->load();
    else
        one.binding->setText(shown);
}

// The limit of the spec goes before the width of the column; with neither, the counter is blank.
// At a limit of 70, 72 characters show "! 72 / 70" in red, while exactly 70 are still within it.
void Form::count(const Cell &cell)
{
    const auto *memo = qobject_cast<Memo *>(cell.control);
    if (!memo || !cell.counter)
        return;
    const bool bound = *cell.spec.column && m_data.isActive();
    const int limit = cell.spec.maxLength ? cell.spec.maxLength : bound ? m_data.width(cell.spec.column) : 0;
    const int length = int(memo->line().size());
    const bool above = limit && length > limit;
    cell.counter->setText(limit ? QStringLiteral("%1%2 / %3").arg(above ? "! " : "").arg(length).arg(limit) : QString());
    redden(cell.counter, above);
}

void Form::flush()
{
    flushFields();
    if (m_data.goToUnfinished()) // another row, whose text its field shows now
        flushFields();
    settle();
    // The parent is the page handed to the constructor, so the cast holds. An Error thrown further
    // up skips this step and settle().
    if (qobject_cast<QDialog *>(static_cast<QWidget *>(parent())->window())) // it closes now, with all marks
        for (const QString &name : std::as_const(m_order))
            if (Binding *binding = cell(name).binding)
                binding->requireWhole();
}

// Goes in table order, so the first field that refuses its text is the one the user hears of.
void Form::flushFields()
{
    for (const QString &name : std::as_const(m_order)) {
        const Cell &one = cell(name);
        if (auto *grid = qobject_cast<Grid *>(one.control))
            grid->finish();
        if (!one.binding)
            continue;
        // A half-typed text in a hidden or locked field is emptied, as flush() would otherwise
        // refuse what can't be reached. isOpen() still counts a locked field as open while the
        // user works in it, so there the text is kept and refused.
        if (one.binding->isUnfinished() && !(isOpen(one) && isShown(name))) // nobody could mend it
            one.binding->enter({});
        one.binding->flush();
    }
}

void Form::load()
{
    for (const Cell &cell : std::as_const(m_cells))
        if (cell.binding)
            cell.binding->load();
    // Unlike the signals of the data set, this forgets the user's last change even when the row is
    // the same.
    rowShown();
    emit loaded();
}

void Form::setMandatory(const QString &control, bool mandatory)
{
    const Cell &one = cell(control);
    one.mark->setVisible(mandatory);
    one.mark->setToolTip(mandatoryText);
    one.control->setAccessibleDescription(mandatory ? mandatoryText : QString());
}

bool Form::isMandatory(const QString &control) const
{
    // Asks isHidden() and not isVisible(), which would also be false while the page itself isn't
    // on the screen.
    return !cell(control).mark->isHidden();
}

// Passes by read-only lines, ticks, grids and fields that aren't shown. A drop-down has no
// read-only state in Qt, so being enabled decides. When nothing fits, the focus stays where it is.
void Form::focusFirst()
{
    for (const QString &name : std::as_const(m_order)) {
        QWidget *field = control(name);
        const auto *edit = qobject_cast<QLineEdit *>(field);
        const auto *memo = qobject_cast<QPlainTextEdit *>(field);
        const bool typed = edit ? !edit->isReadOnly()
            : memo              ? !memo->isReadOnly()
                                : qobject_cast<QComboBox *>(field) && field->isEnabled();
        if (!typed || !isShown(name))
            continue;
        if (memo) // where typing goes on; of a line it replaces the text
            static_cast<QPlainTextEdit *>(field)->moveCursor(QTextCursor::End);
        // With this reason a QLineEdit selects its whole text, so that typing replaces it.
        return field->setFocus(Qt::TabFocusReason);
    }
}

void Form::point(const QString &control, bool at)
{
    const auto cell = m_cells.constFind(control);
    // An empty or unknown name is passed over without an Error; markFinding() needs this when
    // there was no finding before or the new name is empty.
    if (cell == m_cells.constEnd())
        return;
    // What has no label is known by its own text, or by its group's title.
    const bool labelled = *cell->spec.label, tick = cell->spec.kind == FieldKind::Check;
    // In a plain group the cast gives null, and the label is marked instead.
    if (auto *group = labelled || tick ? nullptr : dynamic_cast<GroupBox *>(cell->group))
        return group->point(at);
    QWidget *caption = tick && !labelled ? cell->control : cell->label;
    redden(caption, at);
    QFont font = caption->font();
    font.setBold(at);
    caption->setFont(font);
}

void Form::markFinding(const QString &control)
{
    point(m_finding, false);
    m_finding = control;
    point(m_finding, true);
}

// A control without a binding that is no line, such as a grid, gives a null string.
QString Form::text(const QString &control) const
{
    const Cell &one = cell(control);
    if (one.binding)
        return one.binding->text();
    const auto *edit = qobject_cast<QLineEdit *>(one.control);
    return edit ? edit->text() : QString();
}

void Form::setText(const QString &control, const QString &text)
{
    if (Binding *binding = cell(control).binding) {
        binding->setText(text);
        count(cell(control));
    } else if (auto *edit = qobject_cast<QLineEdit *>(cell(control).control)) {
        edit->setText(text);
        // Shows the beginning of a text that is too long for the line; the tooltip has all of it.
        edit->setCursorPosition(0);
        edit->setToolTip(text);
    }
}

void Form::setCaption(const QString &control, const QString &caption)
{
    cell(control).label->setText(caption);
}

void Form::enter(const QString &control, const QString &text)
{
    Binding *binding = cell(control).binding;
    if (!binding)
        return;
    binding->enter(text);
    // The same rule as when the user leaves the field: red while the value isn't whole or a
    // finding points here.
    point(control, !binding->isWhole() || control == m_finding);
}

QWidget *Form::control(const QString &name) const
{
    const auto at = m_cells.constFind(name);
    return at == m_cells.constEnd() ? nullptr : at->control;
}

// The reference stays valid because cells are inserted only while the constructor runs. control()
// is the lookup for names that may be missing, as it gives null instead of throwing.
const Form::Cell &Form::cell(const QString &control) const
{
    const auto at = m_cells.constFind(control);
    if (at == m_cells.constEnd())
        throw Error(QStringLiteral("The form has no field %1.").arg(control));
    return *at;
}

Form::Cell &Form::cell(const QString &control)
{
    return const_cast<Cell &>(std::as_const(*this).cell(control));
}
