/*
 * Shows and stores one record with the grids of rows that belong to it, as its RecordSpec
 * describes. The constructor builds the forms, grids and connections once; load() then points the
 * same datasets at another record, and m_ready keeps the rules still until the facts and the
 * datasets agree again. Edits stay in the datasets until save() writes them in one transaction or
 * cancel() drops them. The hooks of the spec run at fixed points between these steps, so their
 * order matters as much as that of the steps.
 */
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "platform/ui/reveal.h"
#include "vexo/window/page.h"

#include <QAction>
#include <QApplication>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

const Texts words("vexo_editor.lng");

// A spec without a table stands for the message's header, whose table depends on the type of the
// message.
const Table &tableOf(const MessageKey &message, const RecordSpec &spec)
{
    return Catalogue::instance().table(*spec.table ? message.table(spec.table) : QString(messageType(message.type).table));
}

// Check boxes don't count, nor do fields without a column: a row in which nothing but a box is
// ticked is still empty. Such rows are filled before a new one is added, deleted without a
// question and dropped by save().
bool isEmptyRow(const DataSet &rows, const DetailSpec &detail, int row)
{
    const auto blank = [&](const char *column) { return isBlank(rows.text(column, row)); };
    return std::all_of(detail.columns.begin(), detail.columns.end(), [&](const GridColumn &one) { return blank(one.column); })
        && std::all_of(detail.fields.begin(), detail.fields.end(),
            [&](const FieldSpec &one) { return !*one.column || one.kind == FieldKind::Check || blank(one.column); });
}

}

Where recordRow(const MessageKey &message, const QString &table, const QVariantList &numbers)
{
    const QStringList &key = Catalogue::instance().table(table).key;
    Where where = message.where();
    // The first key column belongs to the message itself, hence i + 1: the numbers 3 and 7 go to
    // the second and third key columns. No numbers leave the message's own condition, and there
    // must be fewer numbers than key columns.
    for (int i = 0; i < numbers.size(); ++i)
        where.is(key.at(i + 1), numbers.at(i));
    return where;
}

// The spec is kept by reference, and the connections below hold references to its commands and
// details, so it has to outlive the page.
RecordPage::RecordPage(MessageWindow &editor, const RecordSpec &spec) : EditorPage(editor, spec.name, spec.name), m_spec(spec)
{
    addSaveAndCancel();
    editor.addCommands(*this);
    for (const CommandSpec &further : spec.commands)
        command(further.verb, further.icon, [this, &further] {
            further.run(*this);
        })->setText(editor.texts(QStringLiteral("CAP_") + QString(further.verb).toUpper()));

    auto *sheet = new QWidget;
    auto *column = new QVBoxLayout(sheet);
    column->setContentsMargins(2, 2, 8, 8);
    column->setSpacing(8);
    const Table &table = tableOf(editor.message(), spec);
    QList<FieldSpec> fields; // columns that this kind of message lacks are left out
    for (const FieldSpec &field : spec.fields)
        if (!*field.column || table.has(field.column))
            fields << field;
    m_form = new Form(sheet, m_rows, fields, [&editor](const QString &list) { return editor.codes(list); });
    column->addStretch();
    addScrolled(sheet);
    // Reads the form at the moment a rule asks, so the facts needn't be refreshed when a field is
    // typed in.
    m_facts.text = [this](const char *control) { return m_form->text(control); };
    for (const DetailSpec &detail : spec.details)
        addDetail(detail);
    applyCaptions(this, editor.objectName());

    // Runs once the grids and their buttons exist, but before the main form's signals are
    // connected: what it does to that form sets off neither `typed` nor the rules.
    if (m_spec.made)
        m_spec.made(*this);
    connect(m_form, &Form::loaded, this, &RecordPage::applyRules);
    // `typed` comes first, because it may set further fields, and the rules have to judge the
    // values that result.
    connect(m_form, &Form::edited, this, [this](const QString &control) {
        if (m_spec.typed)
            m_spec.typed(*this, control);
        applyRules();
    });
    connect(m_form, &Form::left, this, &RecordPage::applyRules);
    watch(m_rows);
    connect(m_form, &Form::buttonClicked, this, [this](const QString &control) {
        if (m_spec.button)
            m_spec.button(*this, control);
    });
}

void RecordPage::addDetail(const DetailSpec &detail)
{
    Grid *grid = m_form->grid(detail.grid);
    auto *details = new DataSet(DataSet::Writes::InBatch, this);
    grid->setRows(
        details, detail.columns, [this](const char *title) { return m_editor.title(title); },
        [this](const QString &list) { return m_editor.codes(list); });
    grid->setEditable(true);
    connect(grid, &Grid::appendRequested, this, [&, this] { appendDetail(detail); });
    connect(grid, &Grid::removeRequested, this, [&, this] { removeDetail(detail); });
    watch(*details);
    auto *buttons = new QHBoxLayout;
    constexpr std::pair<const char *, void (RecordPage::*)(const DetailSpec &)> verbs[] = {
        {"CAP_ADD_ITEM", &RecordPage::appendDetail}, {"CAP_REMOVE_ITEM", &RecordPage::removeDetail},
        {"CAP_REMOVE_ALL", &RecordPage::removeAllDetails}};
    // Names and verbs are matched by position: the first name becomes the add button, the second
    // remove, the third remove all. There can't be more than three names, and a list can't leave
    // out one in the middle.
    for (const auto *verb = verbs; const QString &name : QString(detail.buttons).split(',')) {
        auto *button = new QPushButton(words(verb->first), grid->parentWidget());
        button->setObjectName(name);
        button->setAutoDefault(false);
        button->setFocusPolicy(Qt::NoFocus); // Insert and Delete do the same from the grid
        clickOnce(button);
        connect(button, &QPushButton::clicked, this, [this, &detail, run = verb->second] { (this->*run)(detail); });
        buttons->addWidget(button);
        m_buttons << button;
        ++verb;
    }
    buttons->addStretch();
    static_cast<QVBoxLayout *>(grid->parentWidget()->layout())->addLayout(buttons);
    if (!detail.fields.empty())
        addDetailForm(detail);
    // Enter does what the add button does. The window is told of each change of the text because
    // isChanged() counts what stands in this field, though no dataset knows of it yet.
    if (*detail.entry) {
        auto *entry = static_cast<QLineEdit *>(m_form->control(detail.entry));
        connect(entry, &QLineEdit::returnPressed, this, [this, &detail] { appendDetail(detail); });
        connect(entry, &QLineEdit::textChanged, &m_editor, &MessageWindow::showChanges);
    }
}

void RecordPage::addDetailForm(const DetailSpec &detail)
{
    auto *sheet = new QWidget(m_form->grid(detail.grid)->parentWidget());
    sheet->parentWidget()->layout()->addWidget(sheet);
    auto *form = new Form(sheet, rowsOf(detail), detail.fields, [this](const QString &list) { return m_editor.codes(list); });
    // The rules of a detail form see the page's facts, but `text` reads the detail form's own
    // controls. The copy is made on each run, so a header or a record above that changed since is
    // taken along. While load() is under way nothing is done, since the facts may still be another
    // record's.
    const auto arrange = [this, form, &detail] {
        if (!m_ready)
            return;
        Facts facts = m_facts;
        facts.text = [form](const char *control) { return form->text(control); };
        ::applyRules(*form, detail.rules, facts);
    };
    connect(form, &Form::loaded, this, arrange);
    connect(form, &Form::edited, this, [this, arrange](const QString &control) {
        if (m_spec.typed)
            m_spec.typed(*this, control);
        arrange();
    });
    form->keepLockedEmpty();
    form->keepPlaces(); // nothing moves from row to row
    m_details << form;
}

void RecordPage::appendDetail(const DetailSpec &detail)
{
    DataSet &details = rowsOf(detail);
    Grid *grid = m_form->grid(detail.grid);
    // The grid's own request and Enter in the entry field lead here as well as the button, so a
    // disabled button alone wouldn't keep a locked page from getting new rows.
    if (!details.isActive() || !grid->model().editable)
        return;
    try {
        if (*detail.entry)
            return appendEntry(detail);
        // What is still being typed has to reach the dataset first; otherwise the last row could
        // look empty below and be taken for the new one.
        grid->flush();
        for (Form *form : std::as_const(m_details))
            form->flush();
        // Zero means no limit. With a limit of 5, the sixth row is refused: the error is caught
        // below and shown as a warning, and the focus stays where it was.
        if (detail.most && details.recordCount() >= detail.most)
            throw m_editor.texts.error(detail.full);
        // An empty row is filled first.
        if (details.isEmpty() || !isEmptyRow(details, detail, details.recordCount() - 1))
            details.append();
        details.last();
    } catch (const Error &error) {
        MessageDlgC(error.text(), mtWarning);
        return;
    }
    // Where the rows have a form of their own, typing starts there; otherwise the new row is
    // edited in the grid.
    for (Form *form : std::as_const(m_details))
        if (&form->data() == &details) {
            form->focusFirst();
            return reveal(QApplication::focusWidget());
        }
    grid->editRow(details.recNo());
}

// Turns the text of the entry field into a row of the plain list. Both appendDetail() and save()
// call it inside a try, so an Error from here ends as a warning. Text of nothing but blanks is
// cleared away without adding a row.
void RecordPage::appendEntry(const DetailSpec &detail)
{
    auto *entry = static_cast<QLineEdit *>(m_form->control(detail.entry));
    const QString text = strip(entry->text());
    if (entry->isReadOnly() || entry->text().isEmpty())
        return;
    // Stands before the clear, so that text refused with an Error is still in the field to be
    // corrected.
    entry->findChild<Binding *>()->requireWhole(); // the list doesn't say that an end is missing
    entry->clear();
    entry->setFocus();
    if (text.isEmpty())
        return;
    rowsOf(detail).append({{detail.columns.front().column, text}});
    rowsOf(detail).post();
}

void RecordPage::removeAllDetails(const DetailSpec &detail)
{
    DataSet &details = rowsOf(detail);
    if (details.isEmpty())
        return;
    // Nobody is asked here, unlike in removeDetail(). The rows leave the batch dataset, and
    // cancel() can still take that back until the page is saved.
    while (!details.isEmpty())
        details.remove();
    m_rows.touch();
}

void RecordPage::removeDetail(const DetailSpec &detail)
{
    const DataSet &details = rowsOf(detail);
    Grid &grid = *m_form->grid(detail.grid);
    if (!details.isActive() || details.isEmpty() || !grid.model().editable)
        return;
    // A plain list asks nothing: its entries are soon typed again. So none is marked then that the next key would take.
    const bool isPlain = *detail.entry;
    if (isPlain && !grid.selectionModel()->hasSelection())
        return;
    // For a plain list each row is passed off as empty. removeSelected() then counts no filled
    // rows and asks nothing.
    if (removeSelected(grid, detail.what, [&](int row) { return isPlain || isEmptyRow(details, detail, row); })) {
        m_rows.touch();
        if (grid.isTypedInto()) // its field shows another row now
            grid.setFocus();
    }
    if (isPlain)
        grid.clearSelection();
}

void RecordPage::openDetail(const DetailSpec &detail)
{
    const MessageKey &message = m_editor.message();
    DataSet &details = rowsOf(detail);
    const Table &own = Catalogue::instance().table(message.table(detail.table));
    const Where rows = recordRow(message, own.name, m_numbers);
    if (*detail.entry) {
        // Delete asks nothing in a plain list: only the entry that was marked is marked again.
        Grid &grid = *m_form->grid(detail.grid);
        const QString column = detail.columns.front().column;
        // The text is remembered, not the row or its number, since both may differ after the
        // reopening. If it can't be found again, the selection is cleared.
        const QString marked = grid.selectionModel()->hasSelection() ? details.text(column) : QString();
        details.open(own.name, rows, column);
        if (marked.isEmpty() || !details.locate({column}, {marked}))
            grid.clearSelection();
        return;
    }
    // Plain lists have returned above, so they get no numbering hook.
    details.open(own.name, rows);
    // A new row takes the record's key and the next number: of the record's own counter, where it has one.
    details.beforePost = [this, &details, &own] {
        // A row that has its number keeps it: the hook also runs when an existing row is edited,
        // and a new number would make it another row.
        const QString number = own.key.last(), counter = own.column(number).counter;
        if (details.toInt(number) > 0)
            return;
        for (int i = 0; i < own.key.size() - 1; ++i)
            details.setValue(own.key.at(i), m_rows.value(own.key.at(i)));
        // Without a counter, rows 1, 2 and 5 give the new one 6, and an empty grid starts at 1.
        // With a counter that says 4, the row gets 4 and the record's counter becomes 5; the loop
        // over the rows is skipped then. A counter of 0 counts as 1.
        int next = counter.isEmpty() ? 1 : qMax(1, m_rows.toInt(counter));
        for (int row = 0; row < details.recordCount() && counter.isEmpty(); ++row)
            next = qMax(next, details.value(number, row).toInt() + 1);
        details.setValue(number, next);
        if (!counter.isEmpty())
            m_rows.setValue(counter, next + 1);
    };
}

// A new row goes with what was typed into it, and another one takes its place: what is typed next must not hit that.
void RecordPage::leaveNewRows()
{
    for (const DetailSpec &detail : m_spec.details)
        if (Grid &grid = *m_form->grid(detail.grid); rowsOf(detail).isNew() && grid.isTypedInto())
            grid.setFocus();
}

void RecordPage::load(const NodePath &node)
{
    leaveNewRows();
    m_numbers = node.records();
    // Opening the datasets makes the forms load and ask for their rules. Until all belong to the
    // same record, those calls have to do nothing.
    m_ready = false;
    m_facts.header = m_editor.header();
    m_facts.type = m_editor.message().type;
    m_facts.optional = aVexo_common->GetOptionalFld(m_facts.type);
    const MessageKey &message = m_editor.message();
    const Table &table = tableOf(message, m_spec);
    // The record above has the same numbers without the last: for 3 and 7 it is 3.
    m_facts.above = m_spec.readsAbove
        ? selectRow(table.parent, recordRow(message, table.parent, m_numbers.mid(0, m_numbers.size() - 1)))
        : Row();
    // The old hooks take keys and counters from m_rows, which is about to show another record. A
    // row posted in between would get the wrong key, so they are taken off first and set again by
    // openDetail().
    for (const DetailSpec &detail : m_spec.details)
        rowsOf(detail).beforePost = nullptr;
    const Where record = recordRow(message, table.name, m_numbers);
    if (showsHeader() && m_editor.header().exists())
        m_rows.open(table.name, record, QList {m_editor.header()});
    else
        m_rows.open(table.name, record);
    for (const DetailSpec &detail : m_spec.details)
        openDetail(detail);
    // A record that is gone throws before m_ready is set, so the rules stay off until another load
    // succeeds.
    if (m_rows.isEmpty())
        throw m_editor.texts.error("MSG_CANT_LOCATE_" + table.name.section('_', 1));
    m_ready = true;
    // The hook may change fields, so it comes before the rules, and m_ready is set already so that
    // rules set off by it do run.
    if (m_spec.loaded)
        m_spec.loaded(*this);
    applyRules();
    // The detail forms loaded while m_ready was still false, and their rules were skipped then;
    // the signal is sent again to make up for it.
    for (Form *details : std::as_const(m_details))
        emit details->loaded();
}

Row RecordPage::record() const
{
    QVariantList values;
    for (const Column &column : m_rows.table()->columns)
        values << m_rows.value(column.name);
    return Rows(*m_rows.table(), {values}).first();
}

void RecordPage::applyRules()
{
    if (!m_ready) // the dataset shows another record already, the facts don't
        return;
    // The header's row is built anew from the fields on each run, so a code chosen a moment ago
    // already decides which other fields are shown. On other pages the header stays as load()
    // found it.
    if (!*m_spec.table && m_rows.recNo() >= 0) // what the header's fields say counts at once
        m_facts.header = record();
    ::applyRules(*m_form, m_spec.rules, m_facts);
    if (m_spec.arrange)
        m_spec.arrange(*this);
}

bool RecordPage::isChanged() const
{
    // Text in an entry field counts even before it is a row, since save() would add it.
    return m_rows.isChanged() || std::any_of(m_spec.details.begin(), m_spec.details.end(), [this](const DetailSpec &detail) {
        return rowsOf(detail).isChanged() || (*detail.entry && !m_form->text(detail.entry).isEmpty());
    });
}

bool RecordPage::save()
{
    try {
        for (Form *form : QList {m_form} + m_details)
            form->flush();
        // Comes before isChanged() is asked: text not added yet becomes a row, and rows left empty
        // are dropped instead of being stored.
        for (const DetailSpec &detail : m_spec.details) {
            if (*detail.entry) // typed, but not added yet
                appendEntry(detail);
            DataSet &details = rowsOf(detail);
            details.changeWhere([&](int row) { return isEmptyRow(details, detail, row); }, [&] { details.remove(); });
        }
    } catch (const Error &error) {
        MessageDlgC(error.text(), mtWarning);
        return false;
    }
    // Remembered before the transaction, which writes the batches; the log entry depends on it
    // further down. Without a change the save ends here as a success, unless the spec wants the
    // message prepared again.
    const bool changed = isChanged();
    if (!changed && !m_spec.resend)
        return true;
    LogEntry entry {m_editor.texts, m_spec.log, m_editor.logArguments(m_numbers)};
    const bool done = action(entry, [&](Transaction &t) {
        if (m_spec.saving)
            m_spec.saving(*this, t);
        // The rows of a plain list were written by `saving`, not from their dataset. They are read
        // again once the transaction is committed, so that the grid shows what is stored.
        for (const DetailSpec &detail : m_spec.details)
            if (*detail.entry)
                t.afterCommit([this, &detail] { openDetail(detail); });
            else
                rowsOf(detail).updateBatch();
        m_rows.updateBatch();
        if (m_spec.saved)
            m_spec.saved(*this, t);
        m_editor.storeCaption(*this, t);
        m_editor.resetStatus(t);
        // The arguments were first taken before anything was written; the hooks or the stored
        // fields may have changed what the message is called.
        entry.arguments = m_editor.logArguments(m_numbers); // as the message is called now
        if (!changed)
            entry.key = m_spec.resend;
    });
    if (done)
        m_editor.recordSaved();
    return done;
}

void RecordPage::cancel()
{
    leaveNewRows();
    for (const DetailSpec &detail : m_spec.details) {
        Grid &grid = *m_form->grid(detail.grid);
        // Has to be found out before the batch is cancelled: a new row vanishes with it, and the
        // selection would pass to a row that the user never marked.
        const bool isMarked = grid.selectionModel()->hasSelection() && !rowsOf(detail).isNew();
        rowsOf(detail).cancelBatch();
        if (!*detail.entry)
            continue;
        m_form->setText(detail.entry, {});
        if (!isMarked) // Delete asks nothing in a plain list
            grid.clearSelection();
    }
    m_rows.cancelBatch();
    // The forms load after all batches are cancelled, so their rules see old values throughout and
    // no mixture.
    for (Form *form : QList {m_form} + m_details)
        form->load();
}

QString RecordPage::alert() const
{
    return m_editor.texts(m_spec.alert);
}

void RecordPage::applyReadOnly(bool readOnly)
{
    m_form->setReadOnly(readOnly);
    for (Form *details : std::as_const(m_details))
        details->setReadOnly(readOnly);
    for (QPushButton *button : std::as_const(m_buttons))
        button->setEnabled(!readOnly);
    // appendEntry() looks at this state, so Enter in a locked entry field adds nothing.
    for (const DetailSpec &detail : m_spec.details)
        if (*detail.entry)
            static_cast<QLineEdit *>(m_form->control(detail.entry))->setReadOnly(readOnly);
}

void RecordPage::focusFirst()
{
    m_form->focusFirst();
    reveal(m_editor.focusWidget()); // the page may still stand where another record was left
}

// A plain list is numbered anew by each save: what was typed names its rows. A row that isn't saved yet may have the number of
// one that was removed.
bool RecordPage::chooseDetail(const QString &key)
{
    for (const DetailSpec &detail : m_spec.details) {
        DataSet &details = rowsOf(detail);
        const QString column = *detail.entry ? detail.columns.front().column : details.table()->key.last();
        // The details are searched in the order of the spec, and the first match wins. For a
        // numbered grid the key "3" means the row whose last key column says 3, wherever it
        // stands.
        for (int row = 0; row < details.recordCount(); ++row)
            if (sameText(details.text(column, row), key) && (*detail.entry || !details.isNew(row))) {
                for (Form *form : std::as_const(m_details))
                    form->settle();
                details.setRecNo(row);
                reveal(m_form->grid(detail.grid));
                return true;
            }
    }
    return false;
}

QWidget *RecordPage::focusField(const QString &wanted)
{
    // A name that is no column is taken for a control's. The search doesn't stop at a match, so
    // where a column occurs more than once the last field found counts, and those of the details
    // come after the page's own.
    QString control = wanted;
    const auto find = [&](std::span<const FieldSpec> fields) {
        for (const FieldSpec &one : fields)
            if (*one.column && wanted == QLatin1String(one.column))
                control = one.control;
    };
    find(m_spec.fields);
    for (const DetailSpec &detail : m_spec.details)
        find(detail.fields);
    QWidget *field = nullptr;
    // All forms are told, even after the field was found, so that a mark left in another form by
    // an earlier call doesn't stay.
    for (Form *form : QList {m_form} + m_details) {
        form->markFinding(control);
        if (!field)
            field = form->control(control);
    }
    // A field that the rules hide can't take the keyboard; null tells the caller that nothing was
    // focused.
    if (!field || !field->isVisible())
        return nullptr;
    field->setFocus();
    if (auto *memo = qobject_cast<QPlainTextEdit *>(field))
        memo->selectAll();
    else if (auto *edit = qobject_cast<QLineEdit *>(field))
        edit->selectAll();
    reveal(field);
    return field;
}
