#include "commkit/picklist.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/common.h"
#include "commkit/CustDialogs.h"
#include "platform/ui/typedtext.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QVBoxLayout>
#include <numeric>

namespace {

// Lists have most names in plain letters, "Goteborg" and "Kobenhavn", and some with a hyphen: "Saint-John".
QString plain(const QString &text)
{
    static const QRegularExpression accents("\\p{Mn}"), hyphen("(?<=\\w)-");
    QString letters = text;
    if (std::any_of(text.begin(), text.end(), [](QChar c) { return c.unicode() > 127; })) {
        letters = text.normalized(QString::NormalizationForm_D).remove(accents);
        for (const auto &[letter, plain] : {std::pair("ø", "o"), {"æ", "ae"}, {"œ", "oe"}, {"ß", "ss"}, {"ł", "l"}, {"đ", "d"},
                 {"ð", "d"}, {"þ", "th"}, {"ı", "i"}})
            letters.replace(letter, plain, Qt::CaseInsensitive);
    }
    return letters.contains('-') ? letters.replace(hyphen, " ") : letters;
}

// What begins so. "*" stands for any characters, "?" for one; at the end it is the last one.
QRegularExpression patternOf(const QString &text, const QString &end = {})
{
    const QString pattern = QRegularExpression::escape(plain(text)).replace("\\*", ".*").replace("\\?", ".");
    return QRegularExpression("^" + pattern + (text.endsWith('?') ? "$" : end),
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::DotMatchesEverythingOption);
}

// What may stand behind a name in lists of codes: "Jakarta, Java", "Saint Petersburg (ex Leningrad)". Where none has the name
// alone, words may too: "Frankfurt am Main" beside "Frankfurt/Oder". "Jakarta Pusat" is another name.
constexpr char behindName[] = "(?=\\s*[,(/]|\\s-|$)";
constexpr char behindAnyName[] = "(?=\\s*[,(/]|\\s(?-i:City|[^A-Z0-9])|$)";

// The user's. Codes that it lacks come in English, and in any language when they were searched for.
void keepOneLanguage(QList<Row> &rows, const char *code, bool searched)
{
    QSet<QString> own;
    for (const Row &row : std::as_const(rows))
        if (sameText(row.text("LANG_ID"), gsUserLang))
            own << row.text(code);
    rows.removeIf([&](const Row &row) {
        const QString language = row.text("LANG_ID");
        return !sameText(language, gsUserLang) && (own.contains(row.text(code)) || !(searched || sameText(language, "en")));
    });
}

}

PickList::PickList(QAbstractButton *button, const PickListSpec &spec, const Texts &texts, const QString &table, Read read,
    std::function<void(const DataSet &row)> take)
    : TPopForm(button->window()), m_spec(spec), m_table(table), m_read(std::move(read)), m_take(std::move(take))
{
    setObjectName(spec.form);
    auto *layout = new QVBoxLayout(this);
    const SearchSpec fields {spec.criteria, "", spec.searches ? "btnSearch" : ""};
    m_search = new SearchBox(fields, [&texts](const char *key) { return texts(key); });
    m_search->setObjectName("grpbxCriteria");
    layout->addWidget(m_search);
    connect(m_search, &SearchBox::asked, this, [this] {
        load(); // a colleague may have added what isn't found
        search();
    });
    for (const Criterion &criterion : spec.criteria) {
        auto *edit = m_search->findChild<QLineEdit *>(criterion.control);
        edit->installEventFilter(this);
        m_edits << edit;
        connect(edit, &QLineEdit::textEdited, this, [this, criterion] {
            if (m_spec.searches)
                search();
            else
                markFirst(criterion.columns, m_search->text(criterion.control));
        });
    }

    m_grid = new Grid;
    m_grid->setObjectName(spec.grid);
    m_grid->setSelectionMode(QAbstractItemView::SingleSelection);
    m_grid->setRows(
        &m_rows, spec.columns, [&texts](const char *title) { return texts(title); }, spec.lists);
    connect(m_grid, &Grid::opened, this, &PickList::accept);
    layout->addWidget(m_grid, 1);

    m_buttons = okAndCancel(this);
    m_ok = okButton(m_buttons);
    connect(m_grid->selectionModel(), &QItemSelectionModel::currentChanged, this, &PickList::showOk);
    layout->addWidget(m_buttons);

    applyCaptions(this);
    m_grid->setEmptyText(texts(spec.hint));
    setMinimumSize(560, 340);
    SetSpeedButton(button);
}

QPushButton *PickList::addButton(const char *name)
{
    QPushButton *button = ::addButton(m_buttons, name);
    applyCaptions(this);
    return button;
}

void PickList::open(const QString &column, const QString &text)
{
    reset();
    const QString name = singleLine(text).toLower(); // a field for codes makes capitals of what is typed
    const QString code = name.trimmed();
    const bool isLong = text.size() > m_rows.width(column); // more than a code: somebody is typing a name
    // GRAND is a code, but behind "Grand " he goes on with "Haven".
    const bool isName = isLong && !beginning(name, "", m_spec.criteria.front().columns, all()).isEmpty();
    // Half an id means the first that begins so, not a name that does.
    const bool isKnown = code.isEmpty() || (!isName && m_rows.locate({column}, {code}))
        || (!*m_spec.code && markFirst(column, code)) || findName(column, name);
    if (!isKnown && isLong) { // he can correct it
        m_edits.first()->setText(name);
        search();
    } else if (!isKnown) {
        markFirst(column, code);
    }
    m_edits.first()->setFocus();
    Show();
    m_edits.first()->end(false); // whoever was typing a name goes on
}

void PickList::setReadOnly()
{
    m_readOnly = true;
    showOk();
}

void PickList::showOk()
{
    m_ok->setEnabled(!m_readOnly && m_grid->currentIndex().isValid());
}

void PickList::reset()
{
    m_search->reset();
    load();
    search();
}

void PickList::load()
{
    QApplication::setOverrideCursor(Qt::WaitCursor);
    QString failure;
    try {
        m_all = m_read();
    } catch (const Error &error) {
        m_all = {};
        failure = error.text();
    }
    QApplication::restoreOverrideCursor();
    if (!failure.isEmpty())
        MessageDlgC(failure, mtError);
}

void PickList::search()
{
    m_rows.open(m_table, {}, matching());
    m_grid->setCurrentIndex(m_grid->model().index(likeliest(), 0));
    showOk();
}

QList<std::pair<const char *, QString>> PickList::typed() const
{
    QList<std::pair<const char *, QString>> typed;
    for (const Criterion &criterion : m_spec.criteria)
        if (const QString text = m_search->text(criterion.control); !text.isEmpty())
            typed.emplace_back(criterion.columns, text);
    return typed;
}

QList<Row> PickList::matching() const
{
    QList<std::pair<int, QRegularExpression>> wanted;
    for (const auto &[column, text] : typed())
        wanted.emplace_back(m_all.indexOf(column), patternOf(text));
    QList<Row> rows;
    for (const Row row : m_all)
        if (std::all_of(wanted.begin(), wanted.end(),
                [&](const auto &one) { return one.second.match(plain(row.text(one.first))).hasMatch(); }))
            rows << row;
    if (*m_spec.code)
        keepOneLanguage(rows, m_spec.code, !wanted.isEmpty());
    return rows;
}

QList<int> PickList::all() const
{
    QList<int> rows(m_rows.recordCount());
    std::iota(rows.begin(), rows.end(), 0);
    return rows;
}

QList<int> PickList::beginning(const QString &name, const char *end, const char *column, QList<int> rows) const
{
    const QRegularExpression pattern = patternOf(name, end);
    rows.removeIf([&](int row) { return !pattern.match(plain(m_rows.text(column, row))).hasMatch(); });
    return rows;
}

// The row with the whole name goes before those that only begin so. Where several have it, as London does in two countries, the
// user chooses.
int PickList::likeliest() const
{
    QList<int> rows = all();
    for (const auto &[column, text] : typed()) {
        const bool isAlone = !beginning(text, "$", column, rows).isEmpty();
        const char *end = !*m_spec.code ? "$" : isAlone ? behindName : behindAnyName;
        if (const QList<int> whole = beginning(text, end, column, rows); !whole.isEmpty())
            rows = whole;
    }
    // Half a word stands for the first that begins so, unless others go on behind it: Shanghai has two airports.
    const char *end = *m_spec.code ? "\\b" : "$";
    for (const auto &[column, text] : typed()) {
        const QString first = plain(m_rows.text(column, rows.value(0)));
        const QString words = first.left(first.indexOf(QRegularExpression(end), text.size()));
        if (beginning(words, end, column, rows).size() > 1)
            return -1;
    }
    return rows.value(0);
}

// The row that has the text, else the first that begins with it. Without one, Enter takes no row that nobody chose.
bool PickList::markFirst(const QString &column, const QString &text)
{
    int found = -1;
    for (int row = 0; row < m_rows.recordCount(); ++row) {
        const QString candidate = m_rows.text(column, row);
        if (sameText(candidate, text)) {
            found = row;
            break;
        }
        if (found < 0 && candidate.startsWith(text, Qt::CaseInsensitive))
            found = row;
    }
    m_grid->setCurrentIndex(m_grid->model().index(found, 0));
    return found >= 0;
}

bool PickList::findName(const QString &column, const QString &text)
{
    if (!m_spec.searches)
        return false;
    for (const Criterion &criterion : m_spec.criteria)
        if (criterion.columns != column) {
            m_search->setText(criterion.control, text);
            search();
            if (!m_rows.isEmpty())
                return true;
        }
    m_search->reset();
    search();
    return false;
}

void PickList::accept()
{
    if (!m_ok->isEnabled())
        return;
    TPopForm::accept();
    try {
        m_take(m_rows);
    } catch (const Error &error) {
        MessageDlgC(error.text(), mtError);
    }
}

bool PickList::eventFilter(QObject *object, QEvent *event)
{
    if (event->type() == QEvent::KeyPress && m_edits.contains(object)) {
        switch (static_cast<QKeyEvent *>(event)->key()) {
        case Qt::Key_Up:
        case Qt::Key_Down:
        case Qt::Key_PageUp:
        case Qt::Key_PageDown:
            QCoreApplication::sendEvent(m_grid, event);
            return true;
        case Qt::Key_Return:
        case Qt::Key_Enter:
            accept();
            return true;
        default:
            break;
        }
    }
    return TPopForm::eventFilter(object, event);
}
