#include "platform/ui/binding.h"

#include <QAbstractItemView>
#include <QCheckBox>
#include <QComboBox>
#include <QDate>
#include <QDropEvent>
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
    static const QRegularExpression form("^(u?)9\\((\\d+)\\)(?:v(9+))?$");
    const auto match = form.match(picture);
    if (!match.hasMatch())
        return {};
    const qsizetype decimals = match.captured(3).size();
    return QRegularExpression(QStringLiteral("^%1\\d{0,%2}%3$")
                                  .arg(match.captured(1).isEmpty() ? "[+-]?" : "", match.captured(2),
                                      decimals ? QStringLiteral("(\\.\\d{0,%1})?").arg(decimals) : QString()));
}

// Without null characters and halves of others, which no database takes.
static QString storable(const QString &text)
{
    if (text.isValidUtf16() && !text.contains(QChar(0)))
        return text;
    QString whole;
    for (const uint c : text.toUcs4()) // a half becomes a replacement character
        if (c && c != QChar::ReplacementCharacter)
            whole += QChar::fromUcs4(c);
    return whole;
}

QString singleLine(const QString &text)
{
    static const QRegularExpression breaks("\\s*[\\r\\n\\t\\x{2028}\\x{2029}]\\s*");
    QString line = storable(text);
    return line.contains(breaks) ? line.replace(breaks, " ").trimmed() : line;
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
    : QObject(control), m_control(control), m_spec(spec), m_limit(spec.maxLength), m_picture(pictureExpression(spec.picture))
{
    if (auto *edit = qobject_cast<QLineEdit *>(control)) {
        connect(edit, &QLineEdit::textEdited, this, [this, edit](const QString &text) {
            if (edit->hasSelectedText() && !edit->isRedoAvailable())
                edit->deselect(); // Qt leaves a wrong selection when something is done again
            typed(text);
        });
        connect(edit, &QLineEdit::textChanged, this, [this, edit] { m_before = edit->text(); });
        connect(edit, &QLineEdit::cursorPositionChanged, this, [this] { m_point = -1; });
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
}

void Binding::setText(const QString &text)
{
    setUnfinished(false);
    show(text);
}

QString Binding::stored() const
{
    if (!m_data || !m_data->isActive() || !m_data->hasField(m_spec.column))
        return {};
    if (m_spec.words)
        return m_spec.words(*m_data, m_spec.column);
    if (m_spec.kind == FieldKind::Date)
        return m_data->toDateTime(m_spec.column).toString("yyyy/MM/dd");
    return padded(m_data->text(m_spec.column), m_spec.picture);
}

// A window without any focus has just lost it to a command that may yet be called off.
bool Binding::isTyping() const
{
    const QWidget *typing = m_control->window()->focusWidget();
    return qobject_cast<QLineEdit *>(m_control) && (!typing || typing == m_control);
}

void Binding::load()
{
    if (isFree())
        return applyReadOnly();
    const bool open = m_data && m_data->isActive() && m_data->hasField(m_spec.column);
    m_limit = m_spec.maxLength ? m_spec.maxLength : open ? m_data->width(m_spec.column) : 0;
    const QString text = stored();
    if (const qint64 row = open ? m_data->bookmark() : 0; std::exchange(m_row, row) != row) {
        forgetEdits();
        m_held = text;
    }
    // Typing goes on where it was, behind "Sun " and "12." too, which are stored already, but read otherwise.
    const bool replaces = m_unfinished;
    if (replaces || text != m_stored || !isTyping())
        show(text);
    setUnfinished(false);
    if (replaces) // what was wrong with the field isn't any more
        emit left(true);
    applyReadOnly();
}

// Undoing must not bring back what was typed into another row.
void Binding::forgetEdits()
{
    const QSignalBlocker quiet(m_control);
    if (auto *edit = qobject_cast<QLineEdit *>(m_control)) {
        const int caret = edit->cursorPosition();
        edit->setText(edit->text());
        edit->setCursorPosition(caret);
    } else if (auto *memo = qobject_cast<QPlainTextEdit *>(m_control)) {
        memo->document()->clearUndoRedoStacks();
    }
}

void Binding::show(const QString &text)
{
    const QSignalBlocker quiet(m_control);
    m_last = m_before = m_stored = text;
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
    if (!m_exceeding) // the list that takes over a word may take the focus at once
        m_held = text;
}

void Binding::takeBack()
{
    if (auto *edit = qobject_cast<QLineEdit *>(m_control)) {
        edit->setText(m_held);
        edit->selectAll(); // the next word replaces it
    } else {
        show(QString(m_held));
    }
}

// What nobody has changed stays as it is, and a search that takes over gets all that was typed.
QString Binding::bare(const QString &text) const
{
    return m_spec.kind != FieldKind::Edit || text == m_held || m_exceeding ? text : text.trimmed();
}

QString Binding::text() const
{
    if (const auto *edit = qobject_cast<QLineEdit *>(m_control))
        return bare(edit->text());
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
    m_last = m_before = before;
    typed(text);
}

// The texts from which the field's number can become; a text has none.
QRegularExpression Binding::numbers() const
{
    static const QRegularExpression whole("^[+-]?\\d{0,18}$"), decimal("^[+-]?\\d{0,15}(\\.\\d*)?$");
    if (!m_picture.pattern().isEmpty() || isFree() || !m_data || !m_data->isActive() || m_spec.kind != FieldKind::Edit)
        return m_picture;
    switch (m_data->fieldType(m_spec.column)) {
    case Type::Integer:
        return whole;
    case Type::Number:
    case Type::Real:
        return decimal;
    default:
        return {};
    }
}

bool Binding::exceeds(const QString &text, const QString &before) const
{
    const bool cuts = m_spec.kind == FieldKind::Edit || m_spec.kind == FieldKind::Password;
    return m_limit && cuts && text.size() > qMax(qsizetype(m_limit), before.size());
}

// How long the texts are that two share at their start and, behind it, at their end, without halves of characters.
static std::pair<int, int> shared(const QString &a, const QString &b)
{
    const auto [from, to] = std::mismatch(a.begin(), a.end(), b.begin(), b.end());
    const auto end = std::mismatch(a.rbegin(), std::reverse_iterator(from), b.rbegin(), std::reverse_iterator(to)).first;
    return {int(from - a.begin()) - (from != a.begin() && from[-1].isHighSurrogate()),
        int(end - a.rbegin()) - (end != a.rbegin() && end[-1].isLowSurrogate())};
}

// What was typed or pasted up to the caret, as one line. Blanks around what was pasted neither spoil a number nor push out the
// end of a text.
QString Binding::cleaned(const QString &before, const QString &text, int &caret) const
{
    const QString behind = before.endsWith(text.mid(caret)) ? text.mid(caret) : QString(); // else the program has set it
    QString now = singleLine(text.chopped(behind.size()));
    const int from = shared(before.chopped(behind.size()), now).first;
    const QString tight = now.trimmed();
    if (tight.size() > from && (!numbers().pattern().isEmpty() || exceeds(now + behind, before)))
        now = tight;
    caret = int(now.size());
    return now + behind;
}

// What a line holds after something was typed or pasted up to the caret. Above the limit a text loses the end of that, though
// it may stay as long as it was. A number takes all or nothing, except that "1,250" is 1250 and "12.5" is 12, never 125: a
// refused point takes along what is typed behind it.
QString Binding::taken(const QString &before, QString text, int &caret)
{
    const QRegularExpression form = numbers();
    const bool number = !form.pattern().isEmpty();
    const QString old = before.chopped(text.size() - caret), now = text.left(caret);
    const int from = shared(old, now).first;
    const QString piece = now.mid(from);
    if (m_spec.upperCase && text.toUpper().size() == text.size())
        text = text.toUpper();

    const auto fits = [&](const QString &one) { return !number || form.match(one).hasMatch(); };
    const bool goesOn = m_point == from && old.size() == from;
    const QString typed = text;
    m_point = -1;
    if (number) {
        static const QRegularExpression grouped("^[+-]?\\d{1,3}(,\\d{3})+(\\.\\d*)?$");
        if (grouped.match(text).hasMatch()) {
            caret -= int(text.left(caret).count(','));
            text.remove(',');
        }
        const int point = goesOn ? from : int(text.indexOf('.', from));
        if (point >= 0 && point < caret && (goesOn || !fits(text.left(point + 1) + text.mid(caret)))) {
            text.remove(point, caret - point);
            m_point = caret = point;
        }
    }
    const bool ascii = std::all_of(piece.begin(), piece.end(), [](QChar c) { return c.unicode() < 128; });
    const bool refused = (m_spec.ascii && !ascii) || (number && exceeds(text, before))
        || (!fits(text) && (!piece.isEmpty() || fits(before))); // of a stored one that doesn't fit, digits can be deleted
    if (refused || text != typed) {
        static const QRegularExpression digits("^\\d+$");
        const bool whole = m_point >= 0 && !fits("0."), tooMany = number && digits.match(piece).hasMatch();
        tell(userError(whole ? "NO_DECIMALS" : tooMany ? "TOO_MANY_DIGITS" : "NOT_TAKEN", {}).text());
    }
    if (refused) {
        caret = from < old.size() ? -1 : from; // what was selected is so again
        return before;
    }
    if (exceeds(text, before)) {
        int end = caret - int(text.size() - qMax(qsizetype(m_limit), before.size()));
        if (end > 0 && text.at(end - 1).isHighSurrogate())
            --end;
        text.remove(end, caret - end);
        caret = end;
    }
    return text;
}

QString Binding::wrapped(const QString &text) const
{
    if (!m_spec.wrap)
        return text;
    QStringList lines;
    for (qsizetype at = 0; at < text.size(); at += lines.last().size()) {
        lines << text.mid(at, m_spec.wrap);
        if (lines.last().back().isHighSurrogate() && lines.last().size() > 1)
            lines.last().chop(1);
    }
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

// What the user did and what becomes of it are one step when it is undone.
QString Binding::takeLine(QLineEdit &edit)
{
    const QString before = m_before, raw = edit.text();
    if (edit.isRedoAvailable()) { // the user has undone something: that stood there before, however long
        if (edit.cursorPosition() > raw.size()) // Qt can leave it there
            edit.end(false);
        return m_before = raw;
    }
    int caret = edit.cursorPosition();
    const QString line = cleaned(before, raw, caret);
    if (!m_exceeding && exceeds(line, before)) {
        const QScopedValueRollback once(m_exceeding, true); // a window that opens now takes the focus
        emit exceeded();
        if (edit.text() != raw) // taken back
            return m_before = edit.text();
    }
    const QString text = taken(before, line, caret);
    if (edit.text() != text)
        edit.undo();
    if (const QString undone = edit.text(); undone != text) {
        auto [from, behind] = shared(undone, text);
        if (edit.selectionStart() >= 0) { // undoing will select it again
            from = qMin(from, edit.selectionStart());
            behind = qBound(0, int(undone.size()) - edit.selectionEnd(), behind);
        }
        edit.setSelection(from, int(undone.size()) - behind - from);
        edit.insert(text.mid(from, text.size() - behind - from));
    }
    if (text != raw && caret >= 0)
        edit.setCursorPosition(caret);
    return m_before = text;
}

QString Binding::takeMemo(QPlainTextEdit &memo)
{
    static const QRegularExpression breaks("[\\r\\n\\t\\x{2028}\\x{2029}]");
    const auto line = [](const QString &lines) { return storable(lines).remove(breaks); };
    const QString raw = memo.toPlainText(), text = line(raw), shown = wrapped(text);
    if (shown == raw)
        return text;
    QTextCursor cursor = memo.textCursor();
    const QString ahead = line(raw.left(cursor.position()));
    memo.undo();
    const QString undone = memo.toPlainText();
    const auto [from, behind] = shared(undone, shown); // only what differs: that is where undoing leads back to
    cursor.setPosition(from);
    cursor.setPosition(int(undone.size()) - behind, QTextCursor::KeepAnchor);
    cursor.insertText(shown.mid(from, shown.size() - behind - from));
    cursor.setPosition(int(wrapped(ahead).size()));
    memo.setTextCursor(cursor);
    return text;
}

void Binding::typed(const QString &raw)
{
    const QSignalBlocker quiet(m_control);
    auto *edit = qobject_cast<QLineEdit *>(m_control);
    auto *memo = qobject_cast<QPlainTextEdit *>(m_control);
    const QString text = edit ? takeLine(*edit) : memo ? takeMemo(*memo) : raw;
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
        else // "30/1/2026" is no date, and not 2030/01/20, as which it began
            m_data->setText(m_spec.column, unfinished ? QString() : bare(text));
    } catch (const Error &) {
        unfinished = true;
    }
    m_stored = stored();
    setUnfinished(unfinished);
}

void Binding::setUnfinished(bool unfinished)
{
    m_unfinished = unfinished;
    if (m_data && !isFree()) // leaving the page must still ask
        m_data->setUnfinished(this, unfinished);
}

void Binding::tell(const QString &text)
{
    QToolTip::showText(m_control->mapToGlobal(QPoint(0, m_control->height() / 2)), text, m_control);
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
    const int chosen = best < 0 ? m_unsought : best;
    if (box->view()->isVisible()) { // its list is open: Enter takes what stands there
        box->view()->setCurrentIndex(box->model()->index(chosen, box->modelColumn()));
    } else {
        box->setCurrentIndex(chosen);
        this->typed(box->currentData().toString());
    }
    tell(best < 0 ? userError("NOT_LISTED", m_sought).text() : QString());
}

bool Binding::seeks(QComboBox *box, const QKeyEvent &key)
{
    const bool plain = !(key.modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier));
    const bool letter = plain && !key.text().isEmpty() && key.text().front().isPrint();
    if (!letter || (key.key() == Qt::Key_Space && !isSeeking()))
        return false;
    find(box, key.text());
    return true;
}

void Binding::catchUp()
{
    const auto *edit = qobject_cast<QLineEdit *>(m_control);
    if (!edit || edit->isReadOnly() || edit->text() == m_last)
        return;
    m_before = m_last;
    typed(edit->text());
}

void Binding::flush()
{
    catchUp();
    m_held = text(); // what is saved now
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
    auto *box = qobject_cast<QComboBox *>(m_control);
    if (object != m_control) // the open list of a drop-down
        return event->type() == QEvent::KeyPress && seeks(box, *static_cast<QKeyEvent *>(event));
    // Scrolling a page must not change the drop-downs that pass under the mouse.
    if (box && event->type() == QEvent::Wheel) {
        event->ignore();
        return true;
    }
    if (event->type() == QEvent::KeyPress) {
        const auto *key = static_cast<QKeyEvent *>(event);
        if (key->key() == Qt::Key_Backspace || key->key() == Qt::Key_Delete)
            m_point = -1; // what is typed behind a refused point ends here, even where nothing is left to delete
        if (box && !m_spec.chosen && (key->key() == Qt::Key_Delete || key->key() == Qt::Key_Backspace)) {
            box->setCurrentIndex(-1);
            m_pause.invalidate();
            typed({});
            return true;
        }
        if (box && seeks(box, *key))
            return true;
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
    if (event->type() == QEvent::Drop) { // stays where it came from, too: the field may take only a part of it
        object->event(event);
        static_cast<QDropEvent *>(event)->setDropAction(Qt::CopyAction);
        return true;
    }
    if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut)
        m_pause.invalidate(); // a word ends with the list in which it was typed, too
    if (event->type() == QEvent::FocusOut) {
        catchUp();
        if (!isTyping())
            m_point = -1;
        if (!m_unfinished && !isFree() && m_spec.kind != FieldKind::Memo && !box)
            load(); // "12." and "26/1/5" read as they are stored
        emit left(!m_unfinished);
        if (box && static_cast<QFocusEvent *>(event)->reason() == Qt::PopupFocusReason)
            box->view()->installEventFilter(this);
    }
    return QObject::eventFilter(object, event);
}
