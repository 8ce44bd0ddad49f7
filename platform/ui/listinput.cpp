#include "platform/ui/listinput.h"
#include "platform/data/error.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QRegularExpression>

ListInput::ListInput(QComboBox &box, bool canBeEmpty) : Input(box), m_box(box), m_canBeEmpty(canBeEmpty)
{
    connect(&box, &QComboBox::activated, this, [this] { take(text()); });
    box.installEventFilter(this);
}

void ListInput::display(const QString &text)
{
    int at = m_box.findData(text, Qt::UserRole, Qt::MatchFixedString);
    if (at < 0 && !text.isEmpty()) { // a code that the list doesn't know stays what it is
        m_box.addItem(text, text);
        at = m_box.count() - 1;
    }
    m_box.setCurrentIndex(at);
}

// Without accents, which not every keyboard has.
static QString unaccented(const QString &text)
{
    static const QRegularExpression marks("\\p{Mn}");
    return text.normalized(QString::NormalizationForm_D).remove(marks).toCaseFolded();
}

bool ListInput::showsCode(int line) const
{
    return m_box.itemText(line).startsWith(m_box.itemData(line).toString() + "  ");
}

// Two letters, where all codes that the list shows have two.
bool ListInput::isCode(const QString &word) const
{
    bool any = false;
    for (int i = 0; i < m_box.count() && word.size() == 2; ++i)
        if (showsCode(i)) {
            any = true;
            if (m_box.itemData(i).toString().size() != 2)
                return false;
        }
    return any;
}

int ListInput::lineOf(const QString &typed) const
{
    const bool accents = unaccented(typed) != typed.toCaseFolded(), isCode = this->isCode(typed);
    const auto read = [accents](const QString &text) { return accents ? text.toCaseFolded() : unaccented(text); };
    const QString word = read(typed), within = "(?<!\\w)" + QRegularExpression::escape(word);
    const QRegularExpression begun(within, QRegularExpression::UseUnicodePropertiesOption);
    const QRegularExpression whole(within + "(?!\\w)", QRegularExpression::UseUnicodePropertiesOption);
    constexpr int wholeWord = 4, none = 6;
    int best = None, rank = none, unseen = None;
    for (int i = 0; i < m_box.count(); ++i) {
        const QString text = read(m_box.itemText(i)), code = read(m_box.itemData(i).toString());
        const bool shown = showsCode(i);
        const QString name = shown ? text.mid(code.size() + 2) : text;
        const int fit = shown && code == word ? 0
            : shown && code.startsWith(word)  ? 1
            : name == word                    ? 2 // "United States" has islands, too
            : isCode                          ? (code == "gb" && word == "uk" ? 3 : none) // "ja" may be meant for Japan
            : name.startsWith(word)           ? 3
            : name.contains(whole)            ? wholeWord
            : name.contains(begun)            ? wholeWord + 1
                                              : none;
        if (fit < rank) {
            best = i;
            rank = fit;
        } else if (fit == rank && fit >= wholeWord && fit < none) {
            best = Several; // "Korea"
        }
        if (code == word && !text.isEmpty() && !text.front().isDigit()) // a number means one that can be seen
            unseen = i;
    }
    return best < 0 && unseen >= 0 ? unseen : best;
}

// A letter that is pressed again leads to the next line that begins with it.
int ListInput::nextLine() const
{
    const QString letter = m_word.left(1);
    if (!letter.front().isLetter() || m_word.count(letter, Qt::CaseInsensitive) < m_word.size())
        return None;
    QList<int> lines;
    for (int i = 0; i < m_box.count(); ++i)
        if (unaccented(m_box.itemText(i)).startsWith(unaccented(letter)))
            lines << i;
    return lines.isEmpty() ? None : lines.at((lines.indexOf(lineOf(letter)) + m_word.size() - 1) % lines.size());
}

void ListInput::find(const QString &word)
{
    m_word = word;
    m_pause.start();
    const int best = lineOf(word), line = best < 0 ? nextLine() : best;
    choose(line < 0 ? m_before : line); // what the list doesn't have changes nothing
    const char *reason = best == Several ? "SEVERAL_LISTED" : isCode(word) ? "NO_CODE" : "NOT_LISTED";
    tell(line >= 0 ? QString() : userError(reason, word).text());
}

void ListInput::choose(int line)
{
    if (m_box.view()->isVisible()) { // its list is open: Enter takes what stands there
        m_box.view()->setCurrentIndex(m_box.model()->index(line, m_box.modelColumn()));
    } else {
        m_box.setCurrentIndex(line);
        take(text());
    }
}

bool ListInput::seeks(const QKeyEvent &key)
{
    if (key.key() == Qt::Key_Backspace && isSeeking()) { // a slip of the finger
        if (m_word.size() > 1) {
            find(m_word.chopped(1));
        } else {
            m_pause.invalidate();
            choose(m_before);
        }
        return true;
    }
    if (key.key() >= Qt::Key_Home && key.key() <= Qt::Key_PageDown) // Backspace takes back letters, and no steps
        m_pause.invalidate();
    const bool plain = !(key.modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier));
    const bool letter = plain && !key.text().isEmpty() && key.text().front().isPrint();
    if (!letter || (key.key() == Qt::Key_Space && !isSeeking()))
        return false;
    if (!isSeeking()) {
        m_word.clear();
        m_before = m_box.view()->isVisible() ? m_box.view()->currentIndex().row() : m_box.currentIndex();
    }
    find(m_word + key.text());
    return true;
}

bool ListInput::eventFilter(QObject *object, QEvent *event)
{
    const auto *key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event) : nullptr;
    if (object != &m_box) { // its open list
        if (!key)
            return false;
        // Where nothing is chosen Qt stands on the first line and doesn't mark it: Down would pass by it.
        const bool isFarDown = key->key() == Qt::Key_End || key->key() == Qt::Key_PageDown; // from the first line
        if (QItemSelectionModel &lines = *m_box.view()->selectionModel(); !lines.hasSelection())
            lines.setCurrentIndex(
                isFarDown ? m_box.model()->index(0, m_box.modelColumn()) : QModelIndex(), QItemSelectionModel::NoUpdate);
        return seeks(*key);
    }
    switch (event->type()) {
    case QEvent::KeyPress:
        if (seeks(*key))
            return true;
        if (!m_canBeEmpty || (key->key() != Qt::Key_Delete && key->key() != Qt::Key_Backspace))
            return false;
        m_box.setCurrentIndex(m_box.findData(QString("")));
        m_pause.invalidate();
        take({});
        return true;
    case QEvent::FocusOut:
        if (static_cast<QFocusEvent *>(event)->reason() == Qt::PopupFocusReason)
            m_box.view()->installEventFilter(this);
        [[fallthrough]];
    case QEvent::FocusIn:
        m_pause.invalidate(); // a word ends with the list in which it was typed, too
        return false;
    default:
        return false;
    }
}
