#include "commkit/searchbox.h"
#include "commkit/common.h"
#include "platform/ui/binding.h"
#include "platform/ui/flowgrid.h"

#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QShortcut>
#include <QToolButton>

namespace {

const Texts words("searchbox.lng");

QDateTime dayOf(const QString &text)
{
    const QDate date = dateFromText(text);
    if (!date.isValid())
        throw Error(words("ERR_DATE", text));
    return date.startOfDay();
}

QString tableOf(const QString &column)
{
    return column.contains('.') ? column.section('.', 0, 0) : QString();
}

// SQLite finds the middle of a text fast only where it can look through an index alone.
Where likeByIndex(const QString &column, const QString &pattern)
{
    const Where found = Where().like(column, pattern);
    if (!pattern.startsWith('%') || Connection::instance().isServer())
        return found;
    return Where().raw(
        QStringLiteral("%1.rowid IN (SELECT rowid FROM %1%2)").arg(tableOf(column), found.clause()), found.values());
}

}

SearchBox::SearchBox(
    const SearchSpec &spec, const std::function<QString(const char *)> &texts, const CodeLists &lists, QWidget *parent)
    : QGroupBox(parent), m_spec(spec)
{
    auto *flow = new FlowGrid(this);
    flow->setContentsMargins(8, 4, 8, 8);
    flow->setSpacing(8);
    QHBoxLayout *line = nullptr;
    for (const Criterion &criterion : spec.criteria) {
        if (criterion.find != Find::To) {
            auto *cell = new QWidget(this);
            auto *column = new QVBoxLayout(cell);
            column->setContentsMargins({});
            column->setSpacing(2);
            auto *label = new QLabel(texts(criterion.caption), cell);
            column->addWidget(label);
            line = new QHBoxLayout;
            line->setSpacing(2);
            column->addLayout(line);
            flow->add(cell, criterion.span);
            QWidget *field = makeField(criterion, lists);
            label->setBuddy(field);
            line->addWidget(field, 1);
        } else {
            line->addWidget(new QLabel(QStringLiteral("–")));
            line->addWidget(makeField(criterion, lists), 1);
        }
        if (criterion.press) {
            auto *button = new QToolButton(this);
            button->setObjectName(criterion.button);
            button->setText(criterion.sign);
            line->addWidget(button);
            connect(button, &QToolButton::clicked, this,
                [this, button, criterion] { criterion.press(button, findChild<QWidget *>(criterion.control)); });
        }
    }
    if (*spec.find)
        addButtons(spec);
}

QWidget *SearchBox::makeField(const Criterion &criterion, const CodeLists &lists)
{
    QWidget *field;
    if (*criterion.list) {
        auto *box = new QComboBox(this);
        const CodeList codes = lists(criterion.list);
        const bool typed = criterion.find != Find::Code && criterion.find != Find::Condition;
        if (codes.isEmpty() || !codes.first().code.isEmpty())
            box->addItem({}, QString(""));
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
            for (const int key : {Qt::Key_Return, Qt::Key_Enter})
                new QShortcut(key, box, this, &SearchBox::asked, Qt::WidgetShortcut);
            for (const int key : {Qt::Key_Delete, Qt::Key_Backspace})
                new QShortcut(
                    key, box, [box] { box->setCurrentIndex(0); }, Qt::WidgetShortcut);
        }
        field = box;
    } else {
        auto *edit = new QLineEdit(this);
        if (criterion.maxLength)
            edit->setMaxLength(criterion.maxLength);
        if (criterion.upperCase)
            typeCapitals(edit);
        if (criterion.find == Find::From || criterion.find == Find::To)
            edit->setPlaceholderText(QStringLiteral("yyyy/mm/dd"));
        connect(edit, &QLineEdit::returnPressed, this, &SearchBox::asked);
        field = edit;
    }
    field->setObjectName(criterion.control);
    return field;
}

void SearchBox::addButtons(const SearchSpec &spec)
{
    auto *buttons = new QWidget(this);
    auto *line = new QHBoxLayout(buttons);
    line->setContentsMargins({});
    const bool starts = spec.criteria.front().find == Find::Start;
    line->addWidget(new QLabel(words(starts ? "HINT_START" : "HINT_WILDCARD"), buttons), 1);
    auto *find = new QPushButton(words("CAP_SEARCH"), buttons);
    find->setObjectName(spec.find);
    connect(find, &QPushButton::clicked, this, &SearchBox::asked);
    line->addWidget(find);
    auto *clear = new QPushButton(words("CAP_RESET"), buttons);
    clear->setObjectName(spec.reset);
    connect(clear, &QPushButton::clicked, this, [this] {
        reset();
        emit asked();
    });
    line->addWidget(clear);
    static_cast<FlowGrid *>(layout())->add(buttons, 12);
}

QString SearchBox::text(const QString &control) const
{
    if (const auto *box = findChild<QComboBox *>(control))
        return box->isEditable() ? singleLine(box->currentText()) : box->currentData().toString();
    const auto *edit = findChild<QLineEdit *>(control);
    return edit ? singleLine(edit->text()) : QString();
}

void SearchBox::setText(const QString &control, const QString &text)
{
    if (auto *box = findChild<QComboBox *>(control)) {
        box->setCurrentIndex(qMax(0, box->findData(text)));
        if (box->isEditable())
            box->setEditText(text);
    } else if (auto *edit = findChild<QLineEdit *>(control)) {
        edit->setText(text);
    }
}

void SearchBox::reset()
{
    for (const Criterion &criterion : m_spec.criteria)
        setText(criterion.control, {});
}

Where SearchBox::condition(const Criterion &criterion, const QString &text) const
{
    if (criterion.find == Find::Condition)
        return Where().raw(criterion.columns, everyMark(criterion.columns, m_spec.subject));
    QList<Where> alternatives;
    for (QString column : QString(criterion.columns).split(',')) {
        const bool joined = !tableOf(column).isEmpty();
        if (!joined && *m_spec.table)
            column = m_spec.table + ("." + column);
        Where one;
        switch (criterion.find) {
        case Find::From:
            one.compare(column, ">=", dayOf(text));
            break;
        case Find::To:
            one.compare(column, "<", dayOf(text).addDays(1));
            break;
        case Find::Code:
            one.is(column, valueFromText(text, Catalogue::instance().table(tableOf(column)).column(column.section('.', 1)).type));
            break;
        case Find::Pattern:
            one.like(column, likePattern(text, Wildcards::StarAndQuestion));
            break;
        case Find::Start:
            one.like(column, likePattern(text.endsWith('?') ? text : text + "*", Wildcards::StarAndQuestion));
            break;
        default:
            one = joined && m_spec.everywhere ? likeByIndex(column, likePattern(text)) : Where().like(column, likePattern(text));
        }
        alternatives << one;
    }
    return alternatives.size() == 1 ? alternatives.first() : Where().anyOf(alternatives);
}

Search SearchBox::search() const
{
    Search search;
    for (const Criterion &criterion : m_spec.criteria) {
        const QString text = this->text(criterion.control);
        if (text.isEmpty() || !*criterion.columns)
            continue;
        const bool free = criterion.find == Find::Loose && text == "*";
        if (!free)
            search.where.all(condition(criterion, text));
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
    for (auto join = joins.rbegin(); join != joins.rend(); ++join) {
        if (needed.contains(join->table))
            needed << join->above;
        if (required.contains(join->table))
            required << join->above;
    }
    Joined all;
    for (const Join &join : joins) {
        if (!needed.contains(join.table))
            continue;
        QStringList equal;
        for (const QString &key : QString(join.keys).split(','))
            equal << QStringLiteral("%1.%3 = %2.%3").arg(join.table, join.above, key);
        all.tables += QStringLiteral(" %1 %2 ON %3")
                          .arg(required.contains(join.table) ? "JOIN" : "LEFT JOIN", join.table, equal.join(" AND "));
        all.columns += QStringLiteral(", ") + join.columns;
    }
    return all;
}
