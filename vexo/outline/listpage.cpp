#include "commkit/captions.h"
#include "platform/ui/flowgrid.h"
#include "vexo/outline/records.h"
#include "vexo/window/page.h"

#include <QAction>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QShortcut>
#include <QToolButton>
#include <QVBoxLayout>

namespace {
const Texts words("vexo_editor.lng");
}

ListPage::ListPage(ManifestEditor &editor, const ListSpec &spec)
    : EditorPage(editor, spec.name, spec.actions), m_spec(spec), m_grid(new Grid(this)), m_criteria(new QGroupBox(this))
{
    const bool records = spec.level >= 0;
    command(
        "Add", "new",
        [this, records] {
            if (records)
                m_editor.addRecord(m_spec.level);
            else
                showSaved(addEntry(m_editor.dialogContext(), m_spec.entries));
        },
        records ? Always : WhenEditable)
        ->setShortcut(QKeySequence::New);
    m_open = command(
        "Edit", "open", [this] { open(); }, Always);
    m_delete = command(
        "Delete", "delete", [this] { remove(); }, Always);
    command(
        "Find", "find",
        [this] {
            m_criteria->setVisible(!m_criteria->isVisible());
            if (auto *first = m_criteria->findChild<QLineEdit *>(); first && m_criteria->isVisible())
                first->setFocus();
        },
        Always)
        ->setShortcut(QKeySequence::Find);

    auto *flow = new FlowGrid(m_criteria);
    flow->setContentsMargins(8, 4, 8, 8);
    flow->setSpacing(8);
    for (const CriterionSpec &criterion : spec.criteria)
        flow->add(makeCriterion(criterion), 3);
    auto *buttons = new QWidget(m_criteria);
    auto *line = new QHBoxLayout(buttons);
    line->setContentsMargins({});
    auto *hint = new QLabel(words("CAP_WILDCARD"), buttons);
    line->addWidget(hint, 1);
    const auto button = [&](const char *name, const char *key, auto run) {
        auto *made = new QPushButton(words(key), buttons);
        made->setObjectName(name);
        connect(made, &QPushButton::clicked, this, run);
        line->addWidget(made);
    };
    button(spec.find, "CAP_SEARCH", [this] { search(); });
    button(spec.reset, "CAP_RESET", [this] {
        resetCriteria();
        search();
    });
    flow->add(buttons, 12);
    m_criteria->hide();
    m_body->addWidget(m_criteria);
    m_body->addWidget(m_grid, 1);
    m_grid->setObjectName(spec.grid);
    connect(m_grid, &Grid::opened, this, qOverload<>(&ListPage::open));
    connect(m_grid, &Grid::removeRequested, this, [this] {
        if (!m_editor.isReadOnly())
            remove();
    });
    applyCaptions(this, editor.objectName());
}

QWidget *ListPage::makeCriterion(const CriterionSpec &spec)
{
    auto *cell = new QWidget(m_criteria);
    auto *column = new QVBoxLayout(cell);
    column->setContentsMargins({});
    column->setSpacing(2);
    auto *label = new QLabel(m_editor.title(spec.label), cell);
    column->addWidget(label);
    QWidget *control;
    QLineEdit *edit = nullptr;
    if (*spec.items || *spec.condition) {
        auto *box = new QComboBox(cell);
        box->addItem({}, QString(""));
        for (const QString &item : QString(*spec.items ? spec.items : "1").split(','))
            box->addItem(item, item);
        for (const int key : {Qt::Key_Return, Qt::Key_Enter})
            new QShortcut(key, box, this, &ListPage::search, Qt::WidgetShortcut);
        for (const int key : {Qt::Key_Delete, Qt::Key_Backspace})
            new QShortcut(
                key, box, [box] { box->setCurrentIndex(0); }, Qt::WidgetShortcut);
        control = box;
    } else {
        control = edit = new QLineEdit(cell);
        connect(edit, &QLineEdit::returnPressed, this, &ListPage::search);
    }
    control->setObjectName(spec.control);
    label->setBuddy(control);
    auto *line = new QHBoxLayout;
    line->setSpacing(2);
    line->addWidget(control, 1);
    column->addLayout(line);
    if (edit && *spec.button) {
        auto *pick = new QToolButton(cell);
        pick->setObjectName(spec.button);
        pick->setText(QStringLiteral("..."));
        connect(pick, &QToolButton::clicked, edit, [=, codes = spec.codes] {
            edit->setFocus();
            pickCode(pick, codes, edit->text(), [edit](const QString &code) { edit->setText(code); });
        });
        line->addWidget(pick);
    }
    return cell;
}

QString ListPage::criterion(const CriterionSpec &spec) const
{
    if (const auto *box = findChild<QComboBox *>(spec.control))
        return box->currentData().toString();
    const auto *edit = findChild<QLineEdit *>(spec.control);
    return edit ? singleLine(edit->text()) : QString();
}

void ListPage::resetCriteria()
{
    for (const CriterionSpec &spec : m_spec.criteria) {
        if (auto *box = findChild<QComboBox *>(spec.control))
            box->setCurrentIndex(0);
        if (auto *edit = findChild<QLineEdit *>(spec.control))
            edit->clear();
    }
}

void ListPage::load(const NodePath &node)
{
    m_node = node;
    search();
}

// Without "*" a criterion must match the whole value; every other character stands for itself.
void ListPage::search()
{
    const Table &table = Catalogue::instance().table(m_spec.table);
    const Where rows = recordRow(m_editor.message(), table.name, m_node.records());
    Where wanted;
    m_joins = 0;
    for (const CriterionSpec &spec : m_spec.criteria) {
        const QString text = criterion(spec);
        if (text.isEmpty())
            continue;
        m_joins = qMax(m_joins, spec.join);
        if (*spec.condition) {
            wanted.raw(spec.condition);
            continue;
        }
        if (spec.join && text == "*") // only widens the list
            continue;
        QList<Where> alternatives;
        for (const QString &column : QString(spec.columns).split(',')) {
            const bool code = *spec.items;
            const int known = table.indexOf(column);
            alternatives << (code
                    ? Where().is(column, known < 0 ? QVariant(text) : valueFromText(text, table.columns.at(known).type))
                    : Where().like(column, likePattern(text)));
        }
        wanted.anyOf(alternatives);
    }
    m_grid->setEmptyText(wanted.isEmpty() ? m_editor.spec().texts(m_spec.hint) : words("CAP_NOTHING_FOUND"));
    const auto titles = [this](const char *key) { return m_editor.title(key); };
    const auto codes = [this](const QString &list) { return m_editor.codes(list); };
    try {
        if (m_joins) {
            QString columns = table.name + ".*", from = "(SELECT * FROM " + table.name + rows.clause() + ") " + table.name;
            for (int i = 0; i < m_joins; ++i) {
                columns += QStringLiteral(", ") + m_spec.joins[size_t(i)].columns;
                from += QStringLiteral(" ") + m_spec.joins[size_t(i)].sql;
            }
            const QString order = " ORDER BY " + table.name + "." + table.key.last();
            m_rows.openSql(
                table.name, "SELECT " + columns + " FROM " + from + wanted.clause() + order, rows.values() + wanted.values());
        } else {
            m_rows.open(table.name, Where(rows).all(wanted));
        }
        m_grid->setRows(&m_rows, m_spec.columns, titles, codes);
    } catch (const Error &error) {
        MessageDlgC(error.text(), mtWarning);
    }
    showCommands();
    m_editor.showStatus();
}

void ListPage::applyReadOnly(bool readOnly)
{
    m_readOnly = readOnly;
    showCommands();
}

void ListPage::showCommands()
{
    const bool rows = m_rows.isActive() && !m_rows.isEmpty();
    m_open->setEnabled(rows);
    m_delete->setEnabled(rows && !m_readOnly);
}

QString ListPage::count() const
{
    return m_editor.spec().texts(m_spec.count, QString::number(m_rows.recordCount()));
}

void ListPage::leave()
{
    resetCriteria();
    m_criteria->hide();
}

void ListPage::open()
{
    if (!m_rows.isActive() || m_rows.isEmpty())
        return;
    if (m_spec.level < 0) {
        open(m_rows.text(m_rows.table()->key.last()));
        return;
    }
    // With a search through the levels below, the record found there is what the user wants.
    QVariantList numbers = m_node.records() + QVariantList {m_rows.toInt(m_rows.table()->key.last())};
    const auto levels = m_editor.spec().levels;
    for (size_t level = size_t(m_spec.level) + 1; level < levels.size() && m_joins; ++level) {
        const QString number = Catalogue::instance().table(levels[level].table).key.last();
        if (!m_rows.hasField(number) || m_rows.toInt(number) <= 0)
            break;
        numbers << m_rows.toInt(number);
    }
    m_editor.moveTo(nodeOf(m_editor.spec(), numbers));
}

bool ListPage::open(const QString &key)
{
    return showSaved(editEntry(m_editor.dialogContext(), m_spec.entries, key));
}

bool ListPage::showSaved(const std::optional<QString> &key)
{
    if (!key)
        return false;
    m_editor.reload();
    if (m_rows.isActive())
        m_rows.locate({m_rows.table()->key.last()}, {*key});
    return true;
}

void ListPage::remove()
{
    const QString key = m_rows.isActive() ? m_rows.table()->key.last() : QString();
    QStringList keys;
    QList<int> numbers;
    for (const int row : m_grid->selectedRows())
        if (const QString text = m_rows.text(key, row); !keys.contains(text)) { // a search may show a record twice
            keys << text;
            numbers << text.toInt();
        }
    if (keys.isEmpty())
        return;
    if (m_spec.level >= 0)
        m_editor.deleteRecords(m_spec.level, numbers);
    else if (deleteEntries(m_editor.dialogContext(), m_spec.entries, keys))
        m_editor.reload();
}
