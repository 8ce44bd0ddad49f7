#include "platform/ui/binding.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDate>
#include <QEvent>
#include <QHelpEvent>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QScopedValueRollback>
#include <QSignalBlocker>
#include <QToolTip>

QDate dateFromText(const QString &text)
{
    static const QRegularExpression form("^\\s*(\\d{4}|\\d{2})([/.-]?)(\\d{1,2})\\2(\\d{1,2})\\s*$");
    const auto match = form.match(text);
    if (!match.hasMatch() || (match.captured(2).isEmpty() && strip(text).size() != 8))
        return {};
    int year = match.captured(1).toInt();
    if (year < 100)
        year += year < 50 ? 2000 : 1900;
    return QDate(year, match.captured(3).toInt(), match.captured(4).toInt());
}

QTime timeFromText(const QString &text)
{
    static const QRegularExpression form("^\\s*(\\d{1,2}):(\\d\\d)\\s*([AP]M)?\\s*$", QRegularExpression::CaseInsensitiveOption);
    const auto match = form.match(text);
    const int hour = match.captured(1).toInt(), minute = match.captured(2).toInt();
    if (!match.hasMatch() || (match.hasCaptured(3) && (hour < 1 || hour > 12)))
        return {};
    if (!match.hasCaptured(3))
        return QTime(hour, minute);
    return QTime(hour % 12 + (sameText(match.captured(3), "PM") ? 12 : 0), minute);
}

QRegularExpression pictureExpression(const QString &picture)
{
    static const QRegularExpression form("^9\\((\\d+)\\)(?:v(9+))?$");
    const auto match = form.match(picture);
    if (!match.hasMatch())
        return {};
    const qsizetype decimals = match.captured(2).size();
    return QRegularExpression(
        QStringLiteral("^[+-]?\\d{0,%1}%2$")
            .arg(match.captured(1), decimals ? QStringLiteral("(\\.\\d{0,%1})?").arg(decimals) : QString()));
}

void typeCapitals(QLineEdit *edit)
{
    QObject::connect(edit, &QLineEdit::textEdited, edit, [edit](const QString &text) {
        const int caret = edit->cursorPosition();
        edit->setText(text.toUpper());
        edit->setCursorPosition(caret);
    });
}

QString singleLine(const QString &text)
{
    static const QRegularExpression breaks("\\s*[\\r\\n\\t\\x{2028}\\x{2029}]\\s*");
    return text.contains(breaks) ? QString(text).replace(breaks, " ").trimmed() : text;
}

// A number under a picture has at least the picture's decimals: "1.5" reads "1.50".
static QString padded(const QString &number, const char *picture)
{
    const qsizetype decimals = QString(picture).section('v', 1).size();
    if (!decimals || number.isEmpty())
        return number;
    const QString whole = number.section('.', 0, 0), fraction = number.section('.', 1);
    return whole + "." + fraction.leftJustified(decimals, '0');
}

void RefusedTyping::refuse(QWidget &field, bool goesOn)
{
    if (goesOn)
        m_since.start();
    QToolTip::showText(field.mapToGlobal(QPoint(0, field.height() / 2)), userError("NOT_TAKEN", {}).text(), &field);
}

Binding::Binding(QWidget *control, DataSet &data, const FieldSpec &spec)
    : QObject(control), m_control(control), m_data(&data), m_spec(spec), m_picture(pictureExpression(spec.picture))
{
    if (auto *edit = qobject_cast<QLineEdit *>(control)) {
        connect(edit, &QLineEdit::textEdited, this, &Binding::typed);
        edit->installEventFilter(this);
    } else if (auto *memo = qobject_cast<QPlainTextEdit *>(control)) {
        memo->setTabChangesFocus(true);
        memo->installEventFilter(this);
        connect(memo, &QPlainTextEdit::textChanged, this, [this, memo] { typed(memo->toPlainText()); });
    } else if (auto *box = qobject_cast<QComboBox *>(control)) {
        box->installEventFilter(this);
        connect(box, &QComboBox::activated, this, [this, box] { typed(box->currentData().toString()); });
    } else if (auto *check = qobject_cast<QCheckBox *>(control)) {
        connect(check, &QCheckBox::clicked, this, [this] { typed(text()); });
    }
    connect(&data, &DataSet::opened, this, &Binding::load);
    connect(&data, &DataSet::closed, this, &Binding::load);
    connect(&data, &DataSet::currentChanged, this, &Binding::load);
    connect(&data, &DataSet::fieldChanged, this, [this](const QString &column) {
        if (!m_storing && column.compare(QLatin1String(m_spec.column), Qt::CaseInsensitive) == 0)
            load();
    });
    load();
}

void Binding::setText(const QString &text)
{
    setUnfinished(false);
    show(text);
}

void Binding::load()
{
    if (isFree()) {
        m_limit = m_spec.maxLength;
        return applyReadOnly();
    }
    setUnfinished(false);
    const bool open = m_data && m_data->isActive() && m_data->hasField(m_spec.column);
    const bool date = m_spec.kind == FieldKind::Date;
    m_limit = m_spec.maxLength ? m_spec.maxLength : open ? m_data->width(m_spec.column) : 0;
    show(!open             ? QString()
            : m_spec.words ? m_spec.words(*m_data, m_spec.column)
            : date         ? m_data->toDateTime(m_spec.column).toString("yyyy/MM/dd")
                           : padded(m_data->text(m_spec.column), m_spec.picture));
    applyReadOnly();
}

void Binding::show(const QString &text)
{
    const QSignalBlocker quiet(m_control);
    m_last = text;
    if (auto *edit = qobject_cast<QLineEdit *>(m_control)) {
        if (edit->text() != text) {
            edit->setText(text);
            edit->setCursorPosition(0);
        }
    } else if (auto *memo = qobject_cast<QPlainTextEdit *>(m_control)) {
        if (memo->toPlainText() != wrapped(text))
            memo->setPlainText(wrapped(text));
    } else if (auto *box = qobject_cast<QComboBox *>(m_control)) {
        int at = box->findData(text, Qt::UserRole, Qt::MatchFixedString);
        if (at < 0 && !text.isEmpty()) { // a code that the list doesn't know stays what it is
            box->addItem(text, text);
            at = box->count() - 1;
        }
        box->setCurrentIndex(at);
    } else if (auto *check = qobject_cast<QCheckBox *>(m_control)) {
        check->setChecked(sameText(text, *m_spec.items ? QString(m_spec.items).section(',', 0, 0) : "True"));
    } else if (auto *label = qobject_cast<QLabel *>(m_control)) {
        label->setText(text);
    }
    m_control->update();
}

QString Binding::text() const
{
    if (const auto *edit = qobject_cast<QLineEdit *>(m_control))
        return edit->text();
    if (const auto *memo = qobject_cast<QPlainTextEdit *>(m_control))
        return memo->toPlainText().remove('\n');
    if (const auto *box = qobject_cast<QComboBox *>(m_control))
        return box->currentData().toString();
    if (const auto *check = qobject_cast<QCheckBox *>(m_control))
        return (*m_spec.items ? QString(m_spec.items) : QStringLiteral("True,False"))
            .section(',', !check->isChecked(), !check->isChecked());
    const auto *label = qobject_cast<QLabel *>(m_control);
    return label ? label->text() : QString();
}

void Binding::enter(const QString &text)
{
    const QString before = m_last;
    show(text);
    m_last = before;
    typed(text);
}

// Whether a number can become of what is typed; else it would be saved as zero.
bool Binding::allows(const QString &text) const
{
    if (m_spec.ascii && std::any_of(text.begin(), text.end(), [](QChar c) { return c.unicode() > 127; }))
        return false;
    static const QRegularExpression whole("^[+-]?\\d*$"), decimal("^[+-]?\\d*(\\.\\d*)?$");
    if (!m_picture.pattern().isEmpty())
        return m_picture.match(text).hasMatch();
    const bool typed = !isFree() && m_data && m_data->isActive() && m_spec.kind == FieldKind::Edit;
    switch (typed ? m_data->fieldType(m_spec.column) : Type::Text) {
    case Type::Integer:
        return whole.match(text).hasMatch();
    case Type::Number:
    case Type::Real:
        return decimal.match(text).hasMatch();
    default:
        return true;
    }
}

bool Binding::exceeds(const QString &text) const
{
    const bool cuts = m_spec.kind == FieldKind::Edit || m_spec.kind == FieldKind::Password;
    return m_limit && cuts && text.size() > qMax(qsizetype(m_limit), m_last.size());
}

// What is above the limit goes from where the user types or pastes; a longer stored text may stay as long as it is.
QString Binding::limited(QString text, int &caret)
{
    if (m_spec.kind == FieldKind::Memo) {
        const QString before = text.left(caret);
        static const QRegularExpression breaks("[\\r\\n\\t\\x{2028}\\x{2029}]");
        caret -= int(before.count(breaks));
        return text.remove(breaks);
    }
    caret = int(singleLine(text.left(caret)).size());
    text = singleLine(text);
    if (m_spec.upperCase && text.toUpper().size() == text.size())
        text = text.toUpper();
    const bool goesOn = m_refused.goesOn() && text.size() > m_last.size();
    if (goesOn || !allows(text)) {
        m_refused.refuse(*m_control, goesOn || QString(".,").contains(text.mid(caret - 1, 1)));
        caret = qMax(0, caret - int(text.size() - m_last.size()));
        return m_last;
    }
    m_refused = {};
    if (exceeds(text)) {
        const qsizetype excess = text.size() - qMax(qsizetype(m_limit), m_last.size());
        const int from = qMax(0, caret - int(excess));
        text.remove(from, excess);
        caret = from;
    }
    return text;
}

QString Binding::wrapped(const QString &text) const
{
    if (!m_spec.wrap)
        return text;
    QStringList lines;
    for (qsizetype at = 0; at < text.size(); at += m_spec.wrap)
        lines << text.mid(at, m_spec.wrap);
    return lines.join('\n');
}

void Binding::stepOverBreak(int key)
{
    auto *memo = static_cast<QPlainTextEdit *>(m_control);
    QTextCursor cursor = memo->textCursor();
    if (cursor.hasSelection())
        return;
    if (key == Qt::Key_Backspace && cursor.atBlockStart())
        cursor.movePosition(QTextCursor::PreviousCharacter);
    else if (key == Qt::Key_Delete && cursor.atBlockEnd())
        cursor.movePosition(QTextCursor::NextCharacter);
    memo->setTextCursor(cursor);
}

// Only where the text differs: that is where undoing leads back to.
static void replace(QPlainTextEdit &memo, const QString &text)
{
    const QString before = memo.toPlainText();
    const auto [from, to] = std::mismatch(before.begin(), before.end(), text.begin(), text.end());
    const auto end = std::mismatch(before.rbegin(), std::reverse_iterator(from), text.rbegin(), std::reverse_iterator(to));
    QTextCursor cursor = memo.textCursor();
    cursor.setPosition(int(from - before.begin()));
    cursor.setPosition(int(end.first.base() - before.begin()), QTextCursor::KeepAnchor);
    cursor.insertText(QString(to, end.second.base() - to));
}

void Binding::typed(const QString &raw)
{
    QString text = raw;
    const QSignalBlocker quiet(m_control);
    if (auto *edit = qobject_cast<QLineEdit *>(m_control)) {
        if (!m_exceeding && exceeds(singleLine(raw))) {
            const QScopedValueRollback once(m_exceeding, true); // a window that opens now takes the focus
            emit exceeded();
        }
        int caret = edit->cursorPosition();
        text = limited(raw, caret);
        if (text != raw) {
            edit->setText(text);
            edit->setCursorPosition(caret);
        }
    } else if (auto *memo = qobject_cast<QPlainTextEdit *>(m_control)) {
        QTextCursor cursor = memo->textCursor();
        int caret = cursor.position();
        text = limited(raw, caret);
        if (const QString shown = wrapped(text); shown != raw) {
            memo->undo(); // what the user did and the breaks that move by it become one step
            replace(*memo, shown);
            if (m_spec.wrap && caret > 0)
                caret += (caret - 1) / m_spec.wrap;
            cursor.setPosition(qBound(0, caret, int(shown.size())));
            memo->setTextCursor(cursor);
        }
    }
    if (text == m_last && !qobject_cast<QCheckBox *>(m_control) && m_spec.kind != FieldKind::Password)
        return;
    m_last = text;
    store(text);
    emit edited();
}

void Binding::store(const QString &text)
{
    const QDate date = m_spec.kind == FieldKind::Date ? dateFromText(text) : QDate();
    bool unfinished = m_spec.kind == FieldKind::Date && !text.isEmpty() && !date.isValid();
    if (isFree())
        return setUnfinished(unfinished);
    if (!m_data || !m_data->isActive() || m_data->recNo() < 0)
        return;
    const QScopedValueRollback own(m_storing, true);
    try {
        if (date.isValid()) // the hour stays
            m_data->setValue(m_spec.column, QDateTime(date, m_data->original(m_spec.column).toDateTime().time()));
        else if (!unfinished)
            m_data->setText(m_spec.column, text);
    } catch (const Error &) {
        unfinished = true;
    }
    setUnfinished(unfinished);
}

void Binding::setUnfinished(bool unfinished)
{
    m_unfinished = unfinished;
    if (m_data && !isFree()) // leaving the page must still ask
        m_data->setUnfinished(this, unfinished);
}

// A code or, where no code begins so, a name: "Sing" is Singapore, though "SI" is a code. What the list doesn't have leaves
// the box as it was before the word.
void Binding::find(QComboBox *box, const QString &typed)
{
    if (!isSeeking()) {
        m_sought.clear();
        m_unsought = box->currentIndex();
    }
    m_sought += typed;
    m_pause.start();
    int best = -1, rank = 4;
    for (int i = 0; i < box->count(); ++i) {
        const QString text = box->itemText(i), code = box->itemData(i).toString();
        const QString name = text.startsWith(code + "  ") ? text.mid(code.size() + 2) : text;
        const int match = !code.compare(m_sought, Qt::CaseInsensitive) ? 0
            : code.startsWith(m_sought, Qt::CaseInsensitive)           ? 1
            : name.startsWith(m_sought, Qt::CaseInsensitive)           ? 2
            : name.contains(" " + m_sought, Qt::CaseInsensitive)       ? 3
                                                                       : 4;
        if (match < rank) {
            best = i;
            rank = match;
        }
    }
    box->setCurrentIndex(best < 0 ? m_unsought : best);
    this->typed(box->currentData().toString());
    QToolTip::showText(
        box->mapToGlobal(QPoint(0, box->height() / 2)), best < 0 ? userError("NOT_LISTED", m_sought).text() : QString(), box);
}

void Binding::catchUp()
{
    const auto *edit = qobject_cast<QLineEdit *>(m_control);
    if (edit && !edit->isReadOnly() && edit->text() != m_last)
        typed(edit->text());
}

void Binding::flush()
{
    catchUp();
    if (!m_unfinished)
        return;
    if (m_spec.kind == FieldKind::Date) {
        m_control->setFocus();
        throw userError("NO_DATE", text());
    }
    if (m_data->fieldType(m_spec.column) != Type::Text)
        m_data->setText(m_spec.column, "0");
    load();
}

void Binding::setReadOnly(bool readOnly)
{
    m_readOnly = readOnly;
    applyReadOnly();
}

void Binding::applyReadOnly()
{
    const bool noRow = !isFree() && (!m_data || !m_data->isActive() || m_data->recNo() < 0);
    const bool fixed = m_readOnly || isShownOnly() || noRow;
    if (m_shownFixed == fixed)
        return;
    m_shownFixed = fixed;
    // A text that can't be changed can still be read and copied.
    if (auto *edit = qobject_cast<QLineEdit *>(m_control))
        edit->setReadOnly(fixed);
    else if (auto *memo = qobject_cast<QPlainTextEdit *>(m_control))
        memo->setReadOnly(fixed);
    else if (!qobject_cast<QLabel *>(m_control))
        m_control->setEnabled(!fixed);
    QPalette palette;
    if (fixed)
        palette.setColor(QPalette::Base, m_spec.kind == FieldKind::Text ? Qt::transparent : palette.color(QPalette::Window));
    if (!qobject_cast<QLabel *>(m_control))
        m_control->setPalette(palette);
}

bool Binding::eventFilter(QObject *object, QEvent *event)
{
    auto *box = qobject_cast<QComboBox *>(object);
    // Scrolling a page must not change the drop-downs that pass under the mouse.
    if (box && event->type() == QEvent::Wheel) {
        event->ignore();
        return true;
    }
    if (event->type() == QEvent::KeyPress) {
        const auto *key = static_cast<QKeyEvent *>(event);
        if (box && !m_spec.chosen && (key->key() == Qt::Key_Delete || key->key() == Qt::Key_Backspace)) {
            box->setCurrentIndex(-1);
            m_pause.invalidate();
            typed({});
            return true;
        }
        const bool plain = !(key->modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier));
        const bool letter = plain && !key->text().isEmpty() && key->text().front().isPrint();
        if (box && letter && (key->key() != Qt::Key_Space || isSeeking())) {
            find(box, key->text());
            return true;
        }
        if (m_spec.kind == FieldKind::Memo && (key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter))
            return true;
        if (m_spec.wrap && (key->key() == Qt::Key_Backspace || key->key() == Qt::Key_Delete))
            stepOverBreak(key->key());
    }
    // A text that is longer than its field shows whole.
    if (const auto *edit = qobject_cast<QLineEdit *>(object); edit && event->type() == QEvent::ToolTip
        && edit->echoMode() == QLineEdit::Normal
        && edit->fontMetrics().horizontalAdvance(edit->text()) > edit->contentsRect().width() - 8) {
        QToolTip::showText(static_cast<QHelpEvent *>(event)->globalPos(), Qt::convertFromPlainText(edit->text()), m_control);
        return true;
    }
    if (event->type() == QEvent::FocusOut) {
        catchUp();
        m_pause.invalidate();
    }
    if (event->type() == QEvent::FocusOut && !m_unfinished && m_spec.kind != FieldKind::Memo && !box)
        load(); // "12." and "26/1/5" read as they are stored
    if (event->type() == QEvent::FocusOut)
        emit left(!m_unfinished);
    return QObject::eventFilter(object, event);
}
