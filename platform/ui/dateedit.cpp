#include "platform/ui/dateedit.h"
#include "platform/data/error.h"
#include "platform/ui/icons.h"
#include "platform/ui/typedtext.h"

#include <QAction>
#include <QApplication>
#include <QCalendarWidget>
#include <QMouseEvent>
#include <QScreen>
#include <QShortcut>
#include <QSpinBox>
#include <QStyle>
#include <QTableView>
#include <QTimer>

QLocale calendarLanguage;

namespace {

// Qt's month, in which Enter takes a day that can be seen, and one click takes a day also while a year is typed.
class Calendar : public QCalendarWidget
{
public:
    Calendar(QWidget &field, const QDate &day);

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void follow(int year, int month);
    void place(const QWidget &field);
    void typeOn(QLineEdit &field, QKeyEvent *key);
};

Calendar::Calendar(QWidget &field, const QDate &day) : QCalendarWidget(&field)
{
    setWindowFlag(Qt::Popup);
    setAttribute(Qt::WA_DeleteOnClose);
    setLocale(calendarLanguage);
    setFirstDayOfWeek(QLocale::system().firstDayOfWeek()); // the locale has brought its own
    for (const Qt::DayOfWeek day : {Qt::Saturday, Qt::Sunday})
        setWeekdayTextFormat(day, {}); // red can't be read on a dark desktop, and not all countries rest then
    setVerticalHeaderFormat(NoVerticalHeader);
    setDateEditEnabled(false); // digits would become a date that nobody has seen
    setMinimumDate(QDate(1900, 1, 1));
    setSelectedDate(day);
    setContentsMargins(1, 1, 1, 1); // through which the background shows as a frame
    setBackgroundRole(QPalette::Mid);

    auto *year = findChild<QSpinBox *>();
    year->installEventFilter(this);
    connect(year, &QSpinBox::valueChanged, this, [this](int year) { setCurrentPage(year, monthShown()); });
    connect(this, &QCalendarWidget::currentPageChanged, this, &Calendar::follow);
    for (const auto &[key, years] : {std::pair {"Ctrl+PgUp", -1}, {"Ctrl+PgDown", 1}})
        new QShortcut(QKeySequence(key), this, [this, years = years] { setSelectedDate(selectedDate().addYears(years)); });
    place(field);
    auto *days = findChild<QTableView *>();
    days->installEventFilter(this);
    days->setFocus(); // before it is shown, as a pop-up: see Binding::eventFilter()
    show();
}

void Calendar::follow(int year, int month)
{
    const QDate day = selectedDate(), first(year, month, 1);
    if (day.year() != year || day.month() != month)
        setSelectedDate(first.addDays(qMin(day.day(), first.daysInMonth()) - 1));
}

// Below the field or, where there is no room, above it.
void Calendar::place(const QWidget &field)
{
    adjustSize();
    const QRect room = field.screen()->availableGeometry();
    QPoint corner = field.mapToGlobal(QPoint(0, field.height()));
    if (corner.y() + height() > room.bottom())
        corner.ry() -= field.height() + height();
    move(qMax(room.left(), qMin(corner.x(), room.right() - width())), qMax(room.top(), corner.y()));
}

// The button lies where people click to go on behind a text. Who types then means the field; a whole date is replaced.
void Calendar::typeOn(QLineEdit &field, QKeyEvent *key)
{
    close();
    field.end(false);
    if (key->key() != Qt::Key_Backspace && dateFromText(field.text()).isValid())
        field.selectAll();
    QCoreApplication::sendEvent(&field, key);
}

bool Calendar::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::KeyPress && qobject_cast<QTableView *>(object)) {
        auto *key = static_cast<QKeyEvent *>(event);
        const bool typed = !key->text().isEmpty() && (key->text().front().isDigit() || key->text().front().isPunct());
        if (typed || key->key() == Qt::Key_Backspace) {
            typeOn(*static_cast<QLineEdit *>(parentWidget()), key);
            return true;
        }
    }
    const bool done = QCalendarWidget::eventFilter(object, event);
    if (event->type() == QEvent::Hide && isVisible() && qobject_cast<QSpinBox *>(object)) // the year is typed
        findChild<QTableView *>()->setFocus();
    return done && event->type() != QEvent::MouseButtonPress; // it has ended the typing, and means what it meets, too
}

// The second click of a double click on a day: it is the field's while the mouse stays there, not that of what lay below.
class SecondClick : public QObject
{
public:
    explicit SecondClick(QWidget &field) : QObject(&field), m_field(field)
    {
        field.installEventFilter(this);
        field.grabMouse();
        QTimer::singleShot(QApplication::doubleClickInterval(), this, &SecondClick::end);
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        const bool moved = (QCursor::pos() - m_place).manhattanLength() > QApplication::startDragDistance();
        if (event->type() == QEvent::MouseButtonRelease || (event->type() == QEvent::MouseMove && moved))
            end();
        return dynamic_cast<QMouseEvent *>(event);
    }

private:
    void end()
    {
        m_field.removeEventFilter(this);
        m_field.releaseMouse();
        deleteLater();
    }
    QWidget &m_field;
    const QPoint m_place = QCursor::pos();
};

}

DateEdit::DateEdit(QWidget *parent) : QLineEdit(parent), m_button(addAction(icon("calendar"), TrailingPosition))
{
    setPlaceholderText(QStringLiteral("yyyy/mm/dd"));
    m_button->setToolTip(userError("PICK_DATE", {}).text());
    m_button->setShortcuts({QKeySequence("Alt+Down"), QKeySequence("F4")});
    m_button->setShortcutContext(Qt::WidgetShortcut);
    connect(m_button, &QAction::triggered, this, &DateEdit::openCalendar);
}

QSize DateEdit::minimumSizeHint() const
{
    const int text = qMax(fontMetrics().horizontalAdvance("0000/00/00"), fontMetrics().horizontalAdvance(placeholderText()));
    const int button = style()->pixelMetric(QStyle::PM_LineEditIconSize, nullptr, this) + 6
        + style()->pixelMetric(QStyle::PM_LineEditIconMargin, nullptr, this);
    return {text + button + 16, QLineEdit::minimumSizeHint().height()};
}

bool DateEdit::event(QEvent *event)
{
    if (event->type() == QEvent::ReadOnlyChange)
        m_button->setVisible(!isReadOnly());
    return QLineEdit::event(event);
}

void DateEdit::openCalendar()
{
    setFocus(); // typing goes on here when it is closed
    const QDate date = dateFromText(text());
    auto *calendar = new Calendar(*this, date.isValid() ? date : QDate::currentDate());
    const auto pick = [this, calendar](const QDate &day) {
        if (const QString picked = day.toString("yyyy/MM/dd"); picked != text()) { // else there is nothing to undo
            selectAll();
            insert(picked); // as if it were typed
        }
        calendar->close();
    };
    connect(calendar, &QCalendarWidget::activated, this, pick);
    connect(calendar, &QCalendarWidget::clicked, this, [this, pick](const QDate &day) {
        pick(day);
        new SecondClick(*this);
    });
}
