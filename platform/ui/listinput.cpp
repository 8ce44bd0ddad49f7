#include "platform/ui/listinput.h"
#include "platform/data/error.h"

#include <QAbstractItemView>
#include <QKeyEvent>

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

int ListInput::bestMatch() const
{
    int best = -1, rank = 4;
    for (int i = 0; i < m_box.count(); ++i) {
        const QString text = m_box.itemText(i), code = m_box.itemData(i).toString();
        const QString name = text.startsWith(code + "  ") ? text.mid(code.size() + 2) : text;
        const int match = !code.compare(m_word, Qt::CaseInsensitive) ? 0
            : code.startsWith(m_word, Qt::CaseInsensitive)           ? 1
            : name.startsWith(m_word, Qt::CaseInsensitive)           ? 2
            : name.contains(" " + m_word, Qt::CaseInsensitive)       ? 3
                                                                     : 4;
        if (match < rank) {
            best = i;
            rank = match;
        }
    }
    return best;
}

void ListInput::find(const QString &letters)
{
    if (!isSeeking()) {
        m_word.clear();
        m_before = m_box.currentIndex();
    }
    m_word += letters;
    m_pause.start();
    const int best = bestMatch(), chosen = best < 0 ? m_before : best; // what the list doesn't have changes nothing
    if (m_box.view()->isVisible()) { // its list is open: Enter takes what stands there
        m_box.view()->setCurrentIndex(m_box.model()->index(chosen, m_box.modelColumn()));
    } else {
        m_box.setCurrentIndex(chosen);
        take(text());
    }
    tell(best < 0 ? userError("NOT_LISTED", m_word).text() : QString());
}

bool ListInput::seeks(const QKeyEvent &key)
{
    const bool plain = !(key.modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier));
    const bool letter = plain && !key.text().isEmpty() && key.text().front().isPrint();
    if (!letter || (key.key() == Qt::Key_Space && !isSeeking()))
        return false;
    find(key.text());
    return true;
}

bool ListInput::eventFilter(QObject *object, QEvent *event)
{
    const auto *key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event) : nullptr;
    if (object != &m_box) // its open list
        return key && seeks(*key);
    switch (event->type()) {
    case QEvent::Wheel: // scrolling a page must not change the drop-downs that pass under the mouse
        event->ignore();
        return true;
    case QEvent::KeyPress:
        if (!m_canBeEmpty || (key->key() != Qt::Key_Delete && key->key() != Qt::Key_Backspace))
            return seeks(*key);
        m_box.setCurrentIndex(-1);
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
