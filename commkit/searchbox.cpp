/*
 * Turns a table of criteria into input fields, and what they hold into one Where. The constructor
 * makes a cell for each criterion and records its fields in m_fields. search() reads the controls
 * back by object name, has condition() make the SQL for those that are filled in, and collects the
 * columns and tables concerned, from which joined() picks the joins for the statement. Enter,
 * Search and Reset merely emit asked(): whoever listens runs the search.
 */
#include "commkit/searchbox.h"
#include "commkit/common.h"
#include "platform/ui/binding.h"
#include "platform/ui/dateedit.h"
#include "platform/ui/flowgrid.h"
#include "platform/ui/typedtext.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QShortcut>
#include <QToolButton>

namespace {

const Texts words("searchbox.lng");

QDate dayOf(const QString &text)
{
    // Throws rather than returning an invalid date, so that a mistyped day stops the whole search
    // instead of quietly dropping out of it.
    const QDate date = dateFromText(text);
    if (!date.isValid())
        throw Error(words("ERR_DATE", text));
    return date;
}

QString tableOf(const QString &column)
{
    // "M_CNTNR.EMPTY" gives "M_CNTNR", plain "EMPTY" gives an empty text: the callers take that
    // for a column of the list's own table.
    return column.contains('.') ? column.section('.', 0, 0) : QString();
}

// SQLite finds parts of a text fast when it looks through an index alone. Where very many rows match, the first of them are
// found sooner on the way through the list.
Where likeByIndex(const QString &column, const QString &pattern)
{
    Connection &db = Connection::instance();
    const Where like = Where().like(column, pattern);
    if (db.isServer())
        return like;
    constexpr int many = 60000;
    const QString rows = " FROM " + tableOf(column) + like.clause();
    // The LIMIT inside ends the counting at 60000, so a pattern that matches a million rows costs
    // no more here. A count equal to the limit means that many or more.
    const QString count = QStringLiteral("SELECT COUNT(*) AS N FROM (SELECT 1%1 LIMIT %2)").arg(rows).arg(many);
    if (pattern.contains('%') && db.read(count, like.values()).first().toInt("N") == many)
        return Where().raw(QString(like.sql()).replace(column, "+" + column), like.values()); // an index isn't used then
    // An index on the column holds its values and the rowid, which is all the inner SELECT needs;
    // the rows themselves are then fetched by rowid.
    return Where().raw(tableOf(column) + ".rowid IN (SELECT " + tableOf(column) + ".rowid" + rows + ")", like.values());
}

}

SearchBox::SearchBox(
    const SearchSpec &spec, const std::function<QString(const char *)> &texts, const CodeLists &lists, QWidget *parent)
    : QGroupBox(parent), m_table(spec.table), m_everywhere(spec.everywhere), m_subject(spec.subject)
{
    auto *flow = new FlowGrid(this);
    flow->setContentsMargins(8, 4, 8, 8);
    flow->setSpacing(8);
    for (const Criterion &criterion : spec.criteria) {
        auto *cell = new QWidget(this);
        auto *column = new QVBoxLayout(cell);
        column->setContentsMargins({});
        column->setSpacing(2);
        auto *label = new QLabel(texts(criterion.caption), cell);
        column->addWidget(label);
        auto *line = new QHBoxLayout;
        line->setSpacing(2);
        column->addLayout(line);
        flow->add(cell, criterion.span);
        // A copy, because a range is stored as two criteria that differ from the given one in
        // find. The From half is added here; the To half takes the path of all other criteria
        // below, so a button behind a range gets the To field.
        Criterion one = criterion;
        QString name = criterion.control;
        if (criterion.find == Find::Range) {
            one.find = Find::From;
            QWidget *from = addField(name + "From", one, lists);
            label->setBuddy(from);
            line->addWidget(from, 1);
            line->addWidget(new QLabel(QStringLiteral("–")));
            one.find = Find::To;
            name += "To";
        }
        QWidget *field = addField(name, one, lists);
        // In the label "&" only marks the shortcut letter; it isn't part of the name.
        field->setAccessibleName(label->text().remove('&'));
        if (!label->buddy())
            label->setBuddy(field);
        line->addWidget(field, 1);
        if (*criterion.button) {
            auto *button = new QToolButton(this);
            button->setObjectName(criterion.button);
            button->setText(criterion.sign);
            line->addWidget(button);
            if (criterion.press)
                connect(button, &QToolButton::clicked, this, [button, field, press = criterion.press] { press(button, field); });
        }
    }
    // Without these buttons m_buttons stays null: addButton() and addClose() may not be called
    // then, and keyPressEvent() leaves Enter to the base class.
    if (*spec.find)
        addButtons(spec);
}

QWidget *SearchBox::addField(const QString &name, const Criterion &criterion, const CodeLists &lists)
{
    QWidget *field;
    if (*criterion.list) {
        auto *box = new QComboBox(this);
        const CodeList codes = lists(criterion.list);
        // Code and Condition accept nothing but an entry of the list. For the other kinds the list
        // is a suggestion, and the box can be typed in.
        const bool typed = criterion.find != Find::Code && criterion.find != Find::Condition;
        // The first entry has to be the empty one, since a field with an empty text sets no
        // condition. A list that brings its own empty code keeps its wording for it.
        if (codes.isEmpty() || !codes.first().code.isEmpty())
            box->addItem(QString(), QString(""));
        for (const CodeItem &item : codes)
            box->addItem(item.text, item.code);
        box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        box->setMinimumContentsLength(4);
        box->setMaxVisibleItems(20);
        if (typed) {
            box->setEditable(true);
            box->setInsertPolicy(QComboBox::NoInsert);
            connect(box->lineEdit(), &QLineEdit::returnPressed, this, &SearchBox::asked);
        } else {
            // A box without a line edit has no returnPressed, so shortcuts stand in for it:
            // Key_Enter is the one on the keypad. WidgetShortcut confines them to the box that has
            // the focus.
            for (const int key : {Qt::Key_Return, Qt::Key_Enter})
                new QShortcut(key, box, this, &SearchBox::asked, Qt::WidgetShortcut);
            new Binding(box, {.kind = FieldKind::Choice});
        }
        field = box;
    } else {
        const bool isDate = criterion.find == Find::From || criterion.find == Find::To;
        auto *edit = isDate ? new DateEdit(this) : new QLineEdit(this);
        new Binding(edit, {.maxLength = criterion.maxLength, .upperCase = criterion.upperCase});
        // Wide enough for maxLength zeros, but for no more than 14: a maxLength of 30 gets the
        // same minimum as 14, and 0 sets none.
        if (criterion.maxLength)
            edit->setMinimumWidth(edit->fontMetrics().horizontalAdvance('0') * qMin(criterion.maxLength, 14) + 16);
        connect(edit, &QLineEdit::returnPressed, this, &SearchBox::asked);
        field = edit;
    }
    field->setObjectName(name);
    // The criterion is copied, but not the texts that its pointers lead to: these must outlive the
    // box, as string literals do.
    m_fields << Field {name, criterion, {}};
    return field;
}

void SearchBox::addButtons(const SearchSpec &spec)
{
    auto *buttons = new QWidget(this);
    m_buttons = new QHBoxLayout(buttons);
    m_buttons->setContentsMargins({});
    // The first criterion decides on the hint for the whole box, so there must be at least one.
    const bool starts = spec.criteria.front().find == Find::Start;
    auto *hint = new QLabel(words(starts ? "HINT_START" : "HINT_WILDCARD"), buttons);
    hint->setWordWrap(true);
    m_buttons->addWidget(hint, 1);
    connect(addButton(spec.find, words("CAP_SEARCH")), &QPushButton::clicked, this, &SearchBox::asked);
    connect(addButton(spec.reset, words("CAP_RESET")), &QPushButton::clicked, this, [this] {
        reset();
        emit asked();
    });
    // Relies on the FlowGrid that the constructor has set as layout. Twelve twelfths give the
    // buttons the full width.
    static_cast<FlowGrid *>(layout())->add(buttons, 12);
}

void SearchBox::focusFirst()
{
    auto *first = findChild<QWidget *>(m_fields.first().name);
    first->setFocus();
    if (auto *edit = qobject_cast<QLineEdit *>(first))
        edit->selectAll();
}

// Enter has searched, or is meant for the button that has the focus: it mustn't press the default button of a dialog, too. A
// drop-down that is open takes Escape for itself.
void SearchBox::keyPressEvent(QKeyEvent *event)
{
    // Where the base class isn't called the event stays accepted and goes no further. Without
    // addClose() Escape is passed on, and a dialog around the box can close by it.
    if (m_closes && event->key() == Qt::Key_Escape)
        emit closeAsked();
    else if (!m_buttons || (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter))
        QGroupBox::keyPressEvent(event);
    else if (auto *button = qobject_cast<QPushButton *>(focusWidget()))
        button->click();
}

QPushButton *SearchBox::addButton(const char *name, const QString &text)
{
    auto *button = new QPushButton(text, this);
    button->setObjectName(name);
    button->setAutoDefault(false); // Enter in another field of a dialog doesn't search
    m_buttons->addWidget(button);
    return button;
}

void SearchBox::addClose(const char *name)
{
    connect(addButton(name, words("CAP_CLOSE")), &QPushButton::clicked, this, &SearchBox::closeAsked);
    m_closes = true;
}

QString SearchBox::text(const QString &control) const
{
    if (control.isEmpty()) // would find any
        return {};
    // A box that can be typed in gives what it shows, any other the code behind the entry. A name
    // that no control has gives an empty text, just like a field that isn't filled in.
    if (const auto *box = findChild<QComboBox *>(control))
        return box->isEditable() ? singleLine(box->currentText()).trimmed() : box->currentData().toString();
    const auto *edit = findChild<QLineEdit *>(control);
    return edit ? singleLine(edit->text()).trimmed() : QString();
}

void SearchBox::setText(const QString &control, const QString &text)
{
    if (auto *box = findChild<QComboBox *>(control)) {
        // findData() gives -1 for a code that isn't in the list, which becomes 0, the first entry.
        // An editable box then shows the text all the same.
        box->setCurrentIndex(qMax(0, box->findData(text)));
        if (box->isEditable())
            box->setEditText(text);
    } else if (auto *edit = findChild<QLineEdit *>(control)) {
        edit->setText(text);
    }
}

void SearchBox::reset()
{
    for (const Field &field : std::as_const(m_fields))
        setText(field.name, field.preset);
}

void SearchBox::setDefault(const QString &control, const QString &text)
{
    // Counts from the next reset() on; what the field holds now is left alone.
    for (Field &field : m_fields)
        if (field.name == control)
            field.preset = text;
}

Where SearchBox::condition(const Criterion &criterion, const QString &text) const
{
    // Here columns is SQL and the text is of no use: search() comes this far only when the entry
    // with a code is chosen.
    if (criterion.find == Find::Condition)
        return Where().raw(criterion.columns, everyMark(criterion.columns, m_subject));
    QList<Where> alternatives;
    for (QString column : QString(criterion.columns).split(',')) {
        // Has to be asked before the list's table is put in front, because after that every column
        // would look like one of a joined table.
        const bool joined = !tableOf(column).isEmpty();
        if (!joined && !m_table.isEmpty())
            column = m_table + "." + column;
        Where one;
        switch (criterion.find) {
        case Find::From:
            one.compare(column, ">=", dayOf(text));
            break;
        case Find::To:
            one.until(column, dayOf(text));
            break;
        case Find::Code:
            // The code arrives as text but is compared in the type that the catalogue has for the
            // column, so the column needs its table's name by now.
            one.is(column, valueFromText(text, Catalogue::instance().table(tableOf(column)).column(column.section('.', 1)).type));
            break;
        case Find::Pattern:
            one.like(column, likePattern(text, Wildcards::StarAndQuestion));
            break;
        default:
            one = joined && m_everywhere ? likeByIndex(column, likePattern(text)) : Where().like(column, likePattern(text));
        }
        alternatives << one;
    }
    return alternatives.size() == 1 ? alternatives.first() : Where().anyOf(alternatives);
}

Search SearchBox::search() const
{
    Search search;
    for (const auto &[name, criterion, preset] : m_fields) {
        const QString text = this->text(name);
        if (text.isEmpty() || !*criterion.columns)
            continue;
        // A lone "*" in a Loose field still names its columns, so joined() brings in their table
        // by LEFT JOIN and rows without a match stay. Any other text also makes the table
        // required, which turns this into a JOIN.
        const bool free = criterion.find == Find::Loose && text == "*";
        if (!free)
            search.where.all(condition(criterion, text));
        // Its columns are SQL and mustn't be split into names.
        if (criterion.find == Find::Condition)
            continue;
        const QStringList columns = QString(criterion.columns).split(',');
        search.columns += columns;
        if (const QString table = tableOf(columns.first()); !free && !table.isEmpty())
            search.required << table;
    }
    return search;
}

Joined joined(std::span<const Join> joins, const Search &search)
{
    // From the innermost outwards: each brings in the one that it hangs on.
    QStringList needed, required = search.required;
    for (const QString &column : search.columns)
        needed << tableOf(column);
    // A join hangs only on an earlier one, so a single pass backwards is enough: with B above C
    // and the list above B, a needed C adds B, and B then adds the list's table, which no join
    // answers to.
    for (auto join = joins.rbegin(); join != joins.rend(); ++join) {
        if (needed.contains(join->table))
            needed << join->above;
        if (required.contains(join->table))
            required << join->above;
    }
    Joined all;
    // Forwards this time: a table has to stand in the statement before the ON of another can name
    // it.
    for (const Join &join : joins) {
        if (!needed.contains(join.table))
            continue;
        QStringList equal;
        // Keys "SID,NO" of C above B give "C.SID = B.SID AND C.NO = B.NO".
        for (const QString &key : QString(join.keys).split(','))
            equal << QStringLiteral("%1.%3 = %2.%3").arg(join.table, join.above, key);
        all.tables += QStringLiteral(" %1 %2 ON %3")
                          .arg(required.contains(join.table) ? "JOIN" : "LEFT JOIN", join.table, equal.join(" AND "));
        all.columns += QStringLiteral(", ") + join.columns;
    }
    return all;
}
