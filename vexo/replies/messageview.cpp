/*
 * Shows one message as a form, with a list and a second form for its items where the type has
 * them, and holds several such views as tabs. A view is built once from its type's ViewSpec and
 * has no rows until reload() opens them. reload() fills the list through listNumbers; the line
 * chosen there moves m_item, arranges the item form and emits itemChosen, which MessagePages
 * passes on. showMessages decides which views are kept, added or dropped, and reloads those that
 * stay.
 */
#include "vexo/replies/messageview.h"
#include "commkit/captions.h"
#include "vexo_comm/hint.h"
#include "vexo_comm/questions.h"

#include <QDialog>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QListWidget>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <QScrollArea>

namespace {

const Texts texts("vexo_replies.lng");

// Notes may be longer than their place: a double click shows one whole.
class Notes : public QObject
{
public:
    using QObject::QObject;

private:
    // Installed on a note's viewport, which is where a scroll area gets its mouse events; the
    // viewport's parent is the edit itself, hence the cast. Returning true keeps the double click
    // from also selecting a word in the note.
    bool eventFilter(QObject *object, QEvent *event) override
    {
        if (event->type() != QEvent::MouseButtonDblClick)
            return false;
        auto *note = static_cast<QPlainTextEdit *>(object->parent());
        QDialog window(note->window());
        window.setObjectName("frmQryNotes");
        window.setWindowTitle(texts("CAP_NOTE"));
        auto *whole = named("wdbrchedtNotes", new QPlainTextEdit(note->toPlainText()));
        whole->setReadOnly(true);
        (new QVBoxLayout(&window))->addWidget(whole);
        window.resize(690, 460);
        window.exec();
        return true;
    }
};

}

// Restores the choice by number, or by row if that number is gone. With row 2 chosen and its
// number missing from two new rows, place stays 2 and is cut to 1, the last line. Without rows it
// becomes -1 and nothing is chosen.
void listNumbers(QListWidget &list, const DataSet &rows, const char *column, const char *caption)
{
    const QVariant chosen = list.currentItem() ? list.currentItem()->data(Qt::UserRole) : QVariant();
    int place = qMax(0, list.currentRow());
    QSignalBlocker blocker(list); // no line is left: what is typed beside it stays, with its cursor
    list.clear();
    for (int row = 0; row < rows.recordCount(); ++row) {
        const QString number = rows.text(column, row);
        auto *line = new QListWidgetItem(*caption ? texts(caption, number) : number, &list);
        line->setData(Qt::UserRole, number);
        if (chosen == number)
            place = row;
    }
    // The rebuilt list has no current line yet, so choosing one now reports it once, when all
    // lines are in.
    blocker.unblock();
    list.setCurrentRow(qMin(place, list.count() - 1));
    list.setFixedWidth(qMax(list.fontMetrics().averageCharWidth() * 14, list.sizeHintForColumn(0) + 40)); // a sign, a scroll bar
}

// The type fixes m_spec and the forms here for the life of the view, which is why setMessage must
// not bring a message of another type.
MessageView::MessageView(const MessageKey &message, QWidget *parent)
    : QWidget(parent), m_spec(viewSpec(message.type)), m_key(message)
{
    setObjectName(message.type);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(8, 4, 8, 8);
    column->setSpacing(8);
    m_form = new Form(this, m_message, m_spec.fields);
    // Comes after the message form, since spec.place counts groups already in the column, and
    // before the loop over the notes, so that those of the item form are found too.
    if (m_spec.items)
        addItems(*m_spec.items);
    column->addStretch();
    applyCaptions(this, "MessageView");
    for (QPlainTextEdit *note : findChildren<QPlainTextEdit *>()) {
        note->viewport()->installEventFilter(new Notes(this));
        // The title is copied just once, so applyCaptions has to run first.
        if (const auto *group = qobject_cast<QGroupBox *>(note->parentWidget()->parentWidget()))
            note->setAccessibleName(group->title());
    }
    showAddress("dbtxtCarrier", "CAP_CR_NAME", "CR_NAME", "CR_ADDR");
    if (message.type == "EMMD01")
        showAddress("dbtxtOfficeName", "CAP_OFFICER", "OFFICER_NAME", "CONTACT_ADDR");
}

// As a hint beside the name.
void MessageView::showAddress(const char *control, const char *caption, const char *name, const QString &address)
{
    // Does nothing if the form lacks the control. The lambda reads m_message when it is run,
    // because no row is loaded yet at construction. "CR_ADDR" leads to the columns CR_ADDR1 to
    // CR_ADDR4.
    if (m_form->control(control))
        showHint(m_form->control(control), [=, this] {
            QStringList lines;
            for (int line = 1; line <= 4; ++line)
                lines << m_message.text(address + QString::number(line));
            return hintTable({{texts(caption), {m_message.text(name)}}, {texts("CAP_CR_ADDR"), lines}});
        });
}

void MessageView::addItems(const ItemSpec &spec)
{
    auto *row = new QHBoxLayout;
    static_cast<QVBoxLayout *>(layout())->insertLayout(spec.place, row);
    m_list = named(spec.list, new QListWidget);
    row->addWidget(m_list);
    auto *sheet = new QWidget;
    row->addWidget(sheet, 1);
    m_itemForm = new Form(sheet, m_item, spec.fields);
    sheet->layout()->setContentsMargins({});
    // spec is held by reference and must outlive the view. The record moves first, so that arrange
    // and the receivers of itemChosen find the new item. For row -1 arrange is skipped, but the
    // signal still goes out.
    connect(m_list, &QListWidget::currentRowChanged, this, [this, &spec](int row) {
        m_item.setRecNo(row);
        if (spec.arrange && row >= 0)
            spec.arrange(*m_itemForm);
        emit itemChosen();
    });
}

void MessageView::reload()
{
    const MessageType &type = messageType(m_key.type);
    // Read before open() replaces the rows; it is empty on the first load.
    const QString before = m_message.isActive() ? m_message.text(type.reference) : QString();
    m_message.open(type.table, m_key.where());
    if (m_spec.arrange && !m_message.isEmpty())
        m_spec.arrange(*m_form);
    if (!m_spec.items)
        return;
    const ItemSpec &spec = *m_spec.items;
    // An item belongs to the message if it has the same value in each column that the catalogue
    // links to the message's table.
    Where items;
    for (const QString &column : Catalogue::instance().link(type.table))
        items.is(column, m_message.value(column));
    m_item.open(spec.table, items, spec.number);
    // Done while the old lines are still there, as listNumbers takes the line to restore from the
    // current one.
    if (m_message.text(type.reference) != before) // a corrected query stays on the item
        m_list->setCurrentRow(0);
    // Line n of the list stands for record n of m_item, so both must come from the same open().
    listNumbers(*m_list, m_item, spec.number, spec.caption);
}

QString MessageView::question() const
{
    const char *table = messageType(m_key.type).table;
    return m_list ? questionOf(m_message, m_item) : questionIn(table, m_message);
}

MessagePages::MessagePages(QWidget *parent) : QTabWidget(parent)
{
    setObjectName("pgcntrlDNRV");
    setDocumentMode(true);
    setTabBarAutoHide(true);
    setFocusPolicy(Qt::NoFocus); // Tab would stop at a hidden bar
}

void MessagePages::addPage(int at, const MessageKey &message)
{
    // A view has the same index here as its tab. It is entered before insertTab, which can emit
    // currentChanged, so that view() already finds it then. The scroll area becomes the view's
    // parent and deletes it.
    m_views.insert(at, new MessageView(message));
    connect(m_views.at(at), &MessageView::itemChosen, this, &MessagePages::itemChosen);
    auto *scroll = new QScrollArea;
    scroll->setWidgetResizable(true);
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setFocusPolicy(Qt::NoFocus); // Tab leads to fields only
    scroll->setWidget(m_views.at(at));
    insertTab(at, scroll, aVexo_common->GetMsgName(message.type));
}

void MessagePages::showMessages(const QList<MessageKey> &messages)
{
    // Pages are matched by place: another type at a place gets a new page there and pushes the old
    // ones back, to be dropped below if they are too many.
    for (int page = 0; page < messages.size(); ++page) {
        const MessageKey &message = messages.at(page);
        if (page == m_views.size() || view(page)->message().type != message.type)
            addPage(page, message);
        else if (view(page)->message() != message)
            view(page)->setMessage(message);
        view(page)->reload();
    }
    // removeTab takes a page out without deleting it, so the scroll area is fetched and marked for
    // deletion first, while its index still holds.
    while (m_views.size() > messages.size()) {
        m_views.removeLast();
        widget(count() - 1)->deleteLater();
        removeTab(count() - 1);
    }
}
