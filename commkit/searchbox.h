// The search box above a list: a table of criteria becomes its fields, what the user fills in becomes one condition.
//
//     constexpr Criterion criteria[] = {
//         {"edtNSContainer", "CNTNR_NO_DISPLAYLABEL", "CNTNR_NO"},
//         {"cmbxNSEmpty", "EMPTY_DISPLAYLABEL", "EMPTY", Find::Code, "EMPTY"},
//         {"edtLoaded", "CAP_LOADED", "LOAD_DATE", Find::Range}, // two fields: edtLoadedFrom, edtLoadedTo
//     };
//     auto *box = new SearchBox({criteria, "M_CNTNR"}, texts, codes);
//     connect(box, &SearchBox::asked, this, [=] { rows.open("M_CNTNR", box->search().where); });
#pragma once

#include "platform/data/routines.h"
#include "platform/ui/field.h"

#include <QGroupBox>
#include <span>

class QAbstractButton;
class QHBoxLayout;
class QPushButton;

enum class Find {
    Text, // "*" stands for any characters, alone for any text at all; without it the whole value must be equal
    Loose, // the same, but "*" alone sets no condition: it only brings in the columns of its table
    Pattern, // "*" stands for any characters, "?" for one
    Start, // what the value begins with; "*" stands for any characters, "?" for one: in pick lists, which search in memory
    From, // a date, or empty
    To, // the same, and takes in its whole day
    Range, // a From and a To in one
    Code, // one of a list
    Condition // a list whose only code adds a condition written by the program, in place of columns
};

struct Criterion
{
    const char *control; // object name; those of a range end in From and To
    const char *caption; // text key
    const char *columns; // one that matches is enough: "HSE_REF1,HSE_REF2"; without any the window asks for text()
    Find find = Find::Text;
    const char *list = ""; // the codes of a drop-down; a text with a list is chosen or typed
    int maxLength = 0;
    bool upperCase = false;
    int span = 3; // twelfths of the width
    const char *button = ""; // object name of a button behind the field
    void (*press)(QAbstractButton *button, QWidget *field) = nullptr; // what it does, unless the window connects it
    const char *sign = "..."; // on it
};

struct SearchSpec
{
    std::span<const Criterion> criteria;
    const char *table = ""; // that columns without a table belong to; needed for codes and where rows of others are joined
    const char *find = "btnSearch", *reset = "btnReset"; // object names of the buttons; without a name there are none
    QVariant subject = {}; // what each "?" of a Condition stands for: the message whose rows are listed
    bool everywhere = false; // through the joined tables whole, with their indexes, and not through one message's rows
};

// What the user asks for.
struct Search
{
    Where where;
    QStringList columns; // that it names: worth showing
    QStringList required; // tables beside the list's own in which a row must have a match
    bool operator==(const Search &) const = default;
};

class SearchBox : public QGroupBox
{
    Q_OBJECT
public:
    SearchBox(const SearchSpec &spec, const std::function<QString(const char *key)> &texts, const CodeLists &lists = {},
        QWidget *parent = nullptr);

    Search search() const; // throws Error when a text is no date
    void reset(); // empties every field or gives it its default, without a search
    void setDefault(const QString &control, const QString &text);
    QString text(const QString &control) const; // the code of a drop-down
    void setText(const QString &control, const QString &text);
    void focusFirst(); // typing replaces what it holds
    QPushButton *addButton(const char *name, const QString &text); // behind Search and Reset
    void addClose(const char *name); // the last one; Escape does the same

signals:
    void asked(); // by Enter, Search or Reset
    void closeAsked();

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    struct Field
    {
        QString name;
        Criterion criterion; // a range has two fields
        QString preset;
    };
    QWidget *addField(const QString &name, const Criterion &criterion, const CodeLists &lists);
    void addButtons(const SearchSpec &spec);
    Where condition(const Criterion &criterion, const QString &text) const;

    QList<Field> m_fields;
    const QString m_table;
    const bool m_everywhere;
    const QVariant m_subject;
    QHBoxLayout *m_buttons = nullptr;
    bool m_closes = false;
};

// A table whose rows a search may need beside those of the list; each hangs on the list's own or on one before it.
struct Join
{
    const char *table, *above;
    const char *keys; // the columns that both share
    const char *columns; // that the list can show then
};
// What follows the list's own table in the statement, and its columns in the selection: both empty without such criteria.
struct Joined
{
    QString tables, columns;
};
Joined joined(std::span<const Join> joins, const Search &search);
