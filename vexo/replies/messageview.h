// What a message of the customs service says: the body of its window, and the panes beside the reply to it.
//
//     auto *view = new MessageView({"EMMD01", {"HARBOURLINE", "G2600000402"}}, this);
//     view->reload();
#pragma once

#include "platform/ui/form.h"
#include "vexo_comm/vexo_common.h"

#include <QTabWidget>

class QListWidget;

// The parts that some messages have: items of a query, serial numbers of a notice. One is chosen in a list and shown beside it.
struct ItemSpec
{
    const char *table, *number;
    const char *list; // object name
    const char *caption = ""; // text key of an item's name; else it is the number alone
    int place; // below so many groups of the message
    std::span<const FieldSpec> fields;
    void (*arrange)(Form &form) = nullptr;
};

struct ViewSpec
{
    const char *type;
    std::span<const FieldSpec> fields;
    // Columns that messages before and after it share with it. Without a value in the last one it has none.
    const char *siblings = "";
    void (*arrange)(Form &form) = nullptr; // captions and fields that depend on the message
    const ItemSpec *items = nullptr;
};
const ViewSpec &viewSpec(const QString &messageType);

// Lists the rows' numbers, each of which is its line's Qt::UserRole; the number chosen stays so.
void listNumbers(QListWidget &list, const DataSet &rows, const char *number, const char *caption);

class MessageView : public QWidget
{
    Q_OBJECT
public:
    explicit MessageView(const MessageKey &message, QWidget *parent = nullptr);
    const MessageKey &message() const { return m_key; }
    void setMessage(const MessageKey &message) { m_key = message; } // another one of its type, with the next reload()
    void reload();

    QListWidget *items() const { return m_list; } // null for messages without
    const DataSet &itemRows() const { return m_item; } // in the list's order
    QString question() const; // that of the item chosen

signals:
    void itemChosen();

private:
    void addItems(const ItemSpec &spec);
    void showAddress(const char *control, const char *caption, const char *name, const QString &address);
    const ViewSpec &m_spec;
    MessageKey m_key;
    DataSet m_message, m_item;
    Form *m_form, *m_itemForm = nullptr;
    QListWidget *m_list = nullptr;
};

// One page for each message, of different types: a notice and its voucher, or the only one.
class MessagePages : public QTabWidget
{
    Q_OBJECT
public:
    explicit MessagePages(QWidget *parent = nullptr);
    MessageView *view(int page) const { return m_views.at(page); }
    void showMessages(const QList<MessageKey> &messages); // as they are now; a type that is shown keeps its page

signals:
    void itemChosen();

private:
    void addPage(int at, const MessageKey &message);
    QList<MessageView *> m_views;
};
