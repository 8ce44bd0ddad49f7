/*
 * Lists rows of one table below the current node in a grid, with a search box and commands to add,
 * open and delete. With m_level >= 0 the rows are records of the outline, and the commands go
 * through the editor; otherwise the functions in ListSpec::rows do the work. load(), search() and
 * endSearch() all lead to read(), which builds the query. m_place carries the key of the current
 * row from one reading to the next, so that the user stays on it.
 */
#include "vexo/outline/listpage.h"
#include "commkit/captions.h"
#include "vexo/outline/records.h"

#include <QAction>
#include <QHeaderView>
#include <QVBoxLayout>

namespace {
const Texts words("vexo_editor.lng");
}

// The editor and the spec are kept by reference and have to outlive the page. A table that comes
// with a where function is named as it stands, any other through the message's table(). The search
// box gets a pointer into m_table, which is therefore declared before it and never changes.
ListPage::ListPage(ManifestEditor &editor, const ListSpec &spec)
    : EditorPage(editor, spec.name, spec.actions), m_outline(editor), m_spec(spec), m_level(editor.levelOf(spec.table)),
      m_table(spec.where ? QByteArray(spec.table) : editor.message().table(spec.table).toLatin1()),
      m_key(Catalogue::instance().table(m_table).key.last()), m_grid(new Grid(this)),
      m_search(new SearchBox(
          {spec.criteria, m_table.constData(), spec.find, spec.reset, editor.message().values.first()},
          [&editor](const char *key) { return editor.title(key); },
          [&editor](const QString &list) { return editor.codes(list); }))
{
    if (m_level >= 0)
        command(
            "Add", "new", [this] { m_outline.addRecord(m_level); }, UnlessReading)
            ->setShortcut(QKeySequence::New);
    else if (spec.rows.add)
        command("Add", "new", [this] {
            if (!showSaved(m_spec.rows.add(m_editor)))
                m_editor.reload(); // a colleague may have added what was looked for
        })->setShortcut(QKeySequence::New);
    // Open and Delete are registered as Always because showCommands() switches them itself; Open
    // stays usable while the page is read-only.
    m_open = command(
        "Edit", "open", [this] { open(); }, Always);
    if (m_level >= 0 || spec.rows.remove)
        m_delete = command(
            "Delete", "delete", [this] { remove(); }, Always);
    command(
        "Find", "find",
        [this] {
            m_search->show();
            m_search->focusFirst();
        },
        Always)
        ->setShortcut(QKeySequence::Find);
    for (const ListCommand &further : spec.commands)
        command(further.verb, further.icon, [&] {
            further.run(editor);
        })->setText(editor.texts(QStringLiteral("CAP_") + QString(further.verb).toUpper()));

    m_search->hide();
    m_search->addClose(spec.close);
    connect(m_search, &SearchBox::asked, this, &ListPage::search);
    connect(m_search, &SearchBox::closeAsked, this, [this] {
        endSearch();
        m_grid->setFocus();
    });
    // An empty result leaves m_place alone, so the row can be found again once the search ends.
    connect(&m_rows, &DataSet::currentChanged, this, [this] {
        if (!m_rows.isEmpty())
            m_place = m_rows.text(m_key);
    });
    m_body->addWidget(m_search);
    m_body->addWidget(m_grid, 1);
    m_grid->setObjectName(spec.grid);
    m_grid->setWordWrap(spec.wrap);
    if (spec.wrap)
        m_grid->verticalHeader()->setSectionResizeMode(QHeaderView::ResizeToContents);
    connect(m_grid, &Grid::opened, this, qOverload<>(&ListPage::open));
    // The grid's own request doesn't pass through the Delete command, so disabling that command
    // wouldn't stop it.
    connect(m_grid, &Grid::removeRequested, this, [this] {
        if (!m_editor.isReadOnly())
            remove();
    });
    applyCaptions(this, editor.objectName());
}

// With m_node set to the parent, the next load() of that parent sees no change of node and keeps
// m_place.
void ListPage::comeFrom(const NodePath &record, const QString &caption)
{
    m_node = record.parent();
    m_place = m_level < 0 ? caption : QString::number(record.number());
}

void ListPage::load(const NodePath &node)
{
    if (std::exchange(m_node, node) != node)
        m_place.clear();
    read();
}

void ListPage::search()
{
    // read() hands m_place to the query. If another row becomes current instead, the
    // currentChanged handler overwrites it, and the difference shows that the old row is missing.
    const QString before = m_place;
    read();
    if (m_place != before) // it isn't among what was found
        m_rows.first();
}

void ListPage::read()
{
    const Table &table = Catalogue::instance().table(m_table);
    const Where rows =
        m_spec.where ? m_spec.where(m_editor, m_node) : recordRow(m_editor.message(), table.name, m_node.records());
    try {
        const Search wanted = m_search->search();
        // others.columns is used twice, after the star and at the end of ORDER BY, so it must be
        // empty or begin with a comma. The inner SELECT cuts the table down to this node's rows
        // before anything is joined, hence its values come before those of the search.
        const Joined others = joined(m_spec.joins, wanted);
        // What a search finds below one record comes in the order of its columns.
        m_rows.openSql(table.name,
            QStringLiteral("SELECT %1.*%2 FROM (SELECT * FROM %1%3) %1%4%5 ORDER BY %1.%6%2")
                .arg(table.name, others.columns, rows.clause(), others.tables, wanted.where.clause(), m_key),
            rows.values() + wanted.where.values(), m_place);
        m_grid->setEmptyText(wanted.where.isEmpty() ? m_editor.texts(m_spec.hint) : words("CAP_NOTHING_FOUND"));
        m_grid->setRows(
            &m_rows, m_spec.columns, [this](const char *key) { return m_editor.title(key); },
            [this](const QString &list) { return m_editor.codes(list); });
    } catch (const Error &error) {
        MessageDlgC(error.text(), mtWarning);
    }
    showCommands();
    m_outline.showStatus();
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
    if (m_delete)
        m_delete->setEnabled(rows && !m_readOnly);
}

QString ListPage::count() const
{
    return m_editor.texts(m_spec.count, QString::number(m_rows.recordCount()));
}

// Clears and hides the box without reading: the rows stay filtered until load() or search() runs.
void ListPage::leave()
{
    m_search->reset();
    m_search->hide();
}

void ListPage::endSearch()
{
    leave();
    search();
}

// Calls itself once at most: endSearch() hides the box, so a key that is still missing returns at
// the second check.
void ListPage::goTo(const QString &key)
{
    const bool isListed = m_rows.isActive() && m_rows.locate({m_key}, {key});
    if (isListed || m_search->isHidden())
        return;
    endSearch();
    goTo(key);
}

void ListPage::open()
{
    if (!m_rows.isActive() || m_rows.isEmpty())
        return;
    if (m_level < 0) {
        open(m_rows.text(m_key));
        return;
    }
    // With a search through the levels below, the record found there is what the user wants.
    QVariantList numbers = m_node.records() + QVariantList {m_rows.toInt(m_key)};
    // Example: in a list of level 0 the row has number 7, its level 1 column holds 3 and its level
    // 2 column 0. The loop adds 3 and stops at 0, so record 7, 3 is opened.
    const auto levels = m_outline.spec().levels;
    for (size_t level = size_t(m_level) + 1; level < levels.size(); ++level) {
        const QString number = Catalogue::instance().table(m_editor.message().table(levels[level].table)).key.last();
        if (!m_rows.hasField(number) || m_rows.toInt(number) <= 0)
            break;
        numbers << m_rows.toInt(number);
    }
    if (m_outline.goTo(nodeOf(m_outline.spec(), numbers)))
        m_outline.page()->focusFirst();
}

bool ListPage::open(const QString &key)
{
    return showSaved(m_spec.rows.open(m_editor, key));
}

bool ListPage::showSaved(const std::optional<QString> &key)
{
    if (!key)
        return false;
    // A new row isn't in m_rows until the rows are read again, so reload() has to come before
    // goTo().
    m_editor.reload();
    goTo(*key);
    return true;
}

void ListPage::remove()
{
    QStringList keys;
    QList<int> numbers;
    for (const int row : m_grid->selectedRows())
        if (const QString text = m_rows.text(m_key, row); !keys.contains(text)) { // a search may show a record twice
            keys << text;
            numbers << text.toInt();
        }
    if (keys.isEmpty())
        return;
    if (m_level >= 0)
        m_outline.deleteRecords(m_level, numbers);
    else if (m_spec.rows.remove && m_spec.rows.remove(m_editor, keys))
        m_editor.reload();
}
