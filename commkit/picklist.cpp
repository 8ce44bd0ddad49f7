#include "commkit/picklist.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/common.h"
#include "commkit/CustDialogs.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

PickList::PickList(QAbstractButton *button, const PickListSpec &spec, const Texts &texts, Read read,
    std::function<void(const DataSet &row)> take)
    : TPopForm(button->window()), m_spec(spec), m_read(std::move(read)), m_take(std::move(take))
{
    setObjectName(spec.form);
    auto *layout = new QVBoxLayout(this);
    const SearchSpec search {spec.criteria, "", spec.searches ? "btnSearch" : ""};
    m_search = new SearchBox(search, [&texts](const char *key) { return texts(key); });
    m_search->setObjectName("grpbxCriteria");
    layout->addWidget(m_search);
    connect(m_search, &SearchBox::asked, this, &PickList::search);
    for (const Criterion &criterion : spec.criteria) {
        auto *edit = m_search->findChild<QLineEdit *>(criterion.control);
        edit->installEventFilter(this);
        m_edits << edit;
        connect(edit, &QLineEdit::textEdited, this, [this, criterion, edit] {
            m_fresh = !m_spec.searches;
            if (!m_spec.searches)
                moveTo(criterion.columns, edit->text());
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
    layout->addWidget(m_buttons);

    applyCaptions(this);
    m_grid->setEmptyText(texts("CAP_EMPTY"));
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
    if (!text.isEmpty() && m_rows.isActive() && !m_rows.locate({column}, {text.trimmed()}) && !findName(column, text)
        && !moveTo(column, text))
        m_grid->setCurrentIndex({}); // Enter takes no row that nobody chose
    m_edits.first()->setFocus();
    Show();
    m_edits.first()->end(false); // whoever was typing a name goes on
}

void PickList::setReadOnly()
{
    m_readOnly = true;
    m_ok->setEnabled(false);
}

void PickList::reset()
{
    m_search->reset();
    search();
}

void PickList::search()
{
    QApplication::setOverrideCursor(Qt::WaitCursor);
    QString failure;
    try {
        m_read(m_rows, m_search->search().where);
        m_fresh = true;
    } catch (const Error &error) {
        failure = error.text();
    }
    QApplication::restoreOverrideCursor();
    m_ok->setEnabled(!m_readOnly && m_rows.isActive() && !m_rows.isEmpty());
    if (!failure.isEmpty())
        MessageDlgC(failure, mtError);
}

bool PickList::moveTo(const QString &column, const QString &text)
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
    m_rows.setRecNo(found); // a miss leaves the list where it is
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
            if (m_rows.isActive() && !m_rows.isEmpty())
                return true;
        }
    reset();
    return false;
}

void PickList::accept()
{
    if (m_readOnly || !m_rows.isActive() || !m_grid->currentIndex().isValid())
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
            if (m_fresh)
                accept();
            else
                search();
            return true;
        default:
            break;
        }
    }
    return TPopForm::eventFilter(object, event);
}
