#include "platform/ui/binding.h"
#include "platform/ui/input.h"
#include "platform/ui/reveal.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QScopedValueRollback>
#include <QToolTip>

// What the field says nothing of, its column does.
static LineRules rulesOf(const FieldSpec &spec, const DataSet *data)
{
    static const QRegularExpression whole("^[+-]?\\d{0,18}$"), decimal("^[+-]?\\d{0,15}(\\.\\d*)?$");
    LineRules rules {.upperCase = spec.upperCase, .ascii = spec.ascii, .number = pictureExpression(spec.picture)};
    if (spec.kind == FieldKind::Edit || spec.kind == FieldKind::Password)
        rules.limit = data && !spec.maxLength ? data->width(spec.column) : spec.maxLength;
    if (data && !rules.isNumber() && spec.kind == FieldKind::Edit) {
        const Type type = data->fieldType(spec.column);
        const bool isDecimal = type == Type::Number || type == Type::Real;
        rules.number = type == Type::Integer ? whole : isDecimal ? decimal : QRegularExpression();
    }
    return rules;
}

Binding::Binding(QWidget *control, DataSet &data, const FieldSpec &spec) : Binding(control, spec)
{
    m_data = &data;
    connect(&data, &DataSet::opened, this, &Binding::load);
    connect(&data, &DataSet::closed, this, &Binding::load);
    connect(&data, &DataSet::currentChanged, this, &Binding::load);
    connect(&data, &DataSet::fieldChanged, this, [this](const QString &column) {
        if (!m_storing && column.compare(QLatin1String(m_spec.column), Qt::CaseInsensitive) == 0)
            load();
    });
    load();
}

Binding::Binding(QWidget *control, const FieldSpec &spec)
    : QObject(control), m_control(control), m_input(*Input::of(control, spec)), m_spec(spec), m_rules(rulesOf(spec, nullptr))
{
    m_input.setRules(m_rules);
    connect(&m_input, &Input::typed, this, [this](const QString &text) {
        store(text);
        emit edited();
    });
    connect(&m_input, &Input::cutOff, this, [this](const char *reason) { m_loss = reason; });
    connect(&m_input, &Input::exceeded, this, [this] {
        if (m_exceeding)
            return;
        const QScopedValueRollback once(m_exceeding, true); // a window that opens now takes the focus
        emit exceeded();
    });
    if (spec.kind != FieldKind::Check) // nobody leaves a tick half made
        control->installEventFilter(this);
}

void Binding::setText(const QString &text)
{
    const bool was = isWhole();
    m_unfinished = false;
    m_loss = nullptr;
    show(text);
    if (!was)
        emit left(true);
}

QString Binding::stored() const
{
    if (!isOpen())
        return {};
    if (const QString typed = m_data->unfinished(m_spec.column); !typed.isEmpty())
        return typed;
    if (m_spec.words)
        return m_spec.words(*m_data, m_spec.column);
    if (m_spec.kind == FieldKind::Date)
        return m_data->toDateTime(m_spec.column).toString("yyyy/MM/dd");
    return padded(m_data->text(m_spec.column), m_spec.picture);
}

void Binding::load()
{
    if (isFree())
        return applyReadOnly();
    m_rules = rulesOf(m_spec, isOpen() ? m_data : nullptr);
    m_input.setRules(m_rules);
    const QString text = stored();
    const bool was = isWhole();
    if (text != m_stored)
        m_loss = nullptr;
    if (const qint64 row = isOpen() ? m_data->bookmark() : 0; std::exchange(m_row, row) != row) {
        m_input.forgetEdits(); // undoing must not bring back what was typed into another row
        m_held = text;
        m_loss = nullptr;
    }
    // Typing goes on where it was, behind "Sun " and "12." too, which are stored already, but read otherwise.
    m_unfinished = isOpen() && !m_data->unfinished(m_spec.column).isEmpty();
    if (text != m_stored || !m_input.isTyping())
        show(text);
    if (was != isWhole()) // what is wrong with the field belongs to its row
        emit left(isWhole());
    applyReadOnly();
}

void Binding::show(const QString &text)
{
    hold(text);
    m_input.show(text);
}

void Binding::hold(const QString &text)
{
    m_stored = text;
    if (!m_exceeding) // the list that takes over a word may take the focus at once
        m_held = text;
}

void Binding::takeBack()
{
    m_input.takeBack(m_held);
}

// What nobody has changed stays as it is, and a search that takes over gets all that was typed.
QString Binding::bare(const QString &text) const
{
    return m_spec.kind != FieldKind::Edit || text == m_held || m_exceeding ? text : m_rules.plain(text.trimmed());
}

QString Binding::text() const
{
    return isGone() ? QString() : bare(m_input.text());
}

void Binding::enter(const QString &text)
{
    hold(text);
    m_input.enter(text);
}

void Binding::store(const QString &text)
{
    const QDate date = m_spec.kind == FieldKind::Date ? dateFromText(text) : QDate();
    const QString value = bare(text);
    m_unfinished = m_spec.kind == FieldKind::Date ? !text.isEmpty() && !date.isValid() : !m_rules.fits(value);
    if (isFree() || !hasRow())
        return;
    const QScopedValueRollback own(m_storing, true);
    try {
        if (m_unfinished) // "30/1/2026" is no date, and not 2030/01/20, as which it began
            m_data->setUnfinished(m_spec.column, text);
        else if (date.isValid()) // the hour stays
            m_data->setValue(m_spec.column, clockTime(date, m_data->original(m_spec.column).toDateTime().time()));
        else
            m_data->setText(m_spec.column, value);
    } catch (const Error &) { // a sign alone
        m_unfinished = true;
        m_data->setUnfinished(m_spec.column, text);
    }
    m_stored = stored();
}

void Binding::flush()
{
    m_input.catchUp();
    if (!m_unfinished) {
        if (const QString least = stored(); m_rules.isNumber() && text().isEmpty() && !least.isEmpty()) { // its default
            show(least);
            if (m_input.isTyping())
                m_input.takeBack(least); // the next digit replaces it
        }
        m_held = text(); // what is saved now
        return;
    }
    const bool isDate = m_spec.kind == FieldKind::Date;
    if (isDate || !m_rules.fits(text())) {
        reveal(m_control);
        m_control->setFocus();
        static const QRegularExpression numbers("(?<!\\d)\\d");
        if (auto *line = qobject_cast<QLineEdit *>(m_control)) // half a date goes on, "30" replaces "24,5"
            text().count(numbers) < 3 && isDate ? line->end(false) : line->selectAll();
        throw userError(isDate ? "NO_DATE" : "NO_NUMBER", text());
    }
    m_data->setText(m_spec.column, "0");
    load();
    m_input.takeBack(text()); // the next digit replaces the 0
}

void Binding::requireWhole()
{
    if (!m_loss)
        return;
    const Error error = userError(std::exchange(m_loss, nullptr), {});
    reveal(m_control);
    m_control->setFocus();
    throw error;
}

void Binding::setReadOnly(bool readOnly)
{
    m_readOnly = readOnly;
    applyReadOnly();
}

void Binding::applyReadOnly()
{
    const bool isShownOnly = m_spec.kind == FieldKind::Text || m_spec.kind == FieldKind::Note;
    const bool fixed = m_readOnly || isShownOnly || (!isFree() && !hasRow());
    if (m_shownFixed == fixed)
        return;
    m_shownFixed = fixed;
    m_input.setReadOnly(fixed);
    QPalette palette;
    if (fixed)
        palette.setColor(QPalette::Base, m_spec.kind == FieldKind::Text ? Qt::transparent : palette.color(QPalette::Window));
    m_control->setPalette(palette);
}

// Alt with a letter is a command, also while it can't be given. Qt would type the letter.
static bool isCommand(const QKeyEvent &key)
{
    return (key.modifiers() & ~Qt::ShiftModifier) == Qt::AltModifier && !key.text().isEmpty() && key.text().front().isPrint();
}

bool Binding::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::KeyPress)
        return isCommand(*static_cast<QKeyEvent *>(event));
    if (event->type() == QEvent::ToolTip && m_loss) {
        QToolTip::showText(static_cast<QHelpEvent *>(event)->globalPos(), userError(m_loss, {}).text(), m_control);
        return true;
    }
    const bool enters = event->type() == QEvent::FocusIn;
    if ((!enters && event->type() != QEvent::FocusOut) || isGone())
        return false;
    if (m_spec.kind == FieldKind::Date && static_cast<QFocusEvent *>(event)->reason() == Qt::PopupFocusReason) {
        if (enters && !m_unfinished) // a day that was picked is whole, and to open the calendar is not to leave the field
            emit left(true);
        return false;
    }
    if (enters) {
        const Qt::FocusReason reason = static_cast<QFocusEvent *>(event)->reason();
        if (reason != Qt::ActiveWindowFocusReason && reason != Qt::PopupFocusReason) // else he was here already
            m_loss = nullptr;
        return false;
    }
    m_input.catchUp();
    if (m_input.isRewritten() && !m_unfinished && !isFree())
        load();
    else if (isFree() && m_rules.isNumber() && !m_unfinished && !m_input.isTyping())
        m_input.show(text());
    emit left(isWhole());
    return false;
}
