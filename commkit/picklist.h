// A list that drops down beside a field: search texts above, rows below; OK, Enter or a double click takes the row.
//
// The rows are read once and searched in memory, so the list follows each letter over a slow network, too. While a search text
// has the focus, Up and Down move in the list, and Enter takes the row that is marked.
#pragma once

#include "commkit/Popup.h"
#include "commkit/searchbox.h"
#include "platform/ui/grid.h"

class QAbstractButton;
class QDialogButtonBox;
class QLineEdit;
class QPushButton;
class Texts;

struct PickListSpec
{
    const char *form; // object name, and the caption file with its texts
    const char *grid;
    std::span<const Criterion> criteria; // texts
    std::span<const GridColumn> columns;
    // Search: the texts are patterns that select rows. Without it, each moves to the first row that begins with it.
    bool searches = true;
    CodeList (*lists)(const QString &name) = nullptr; // those that the columns name
    const char *code = ""; // of rows in several languages: one language is shown of each
    const char *hint = "CAP_EMPTY"; // text key of what an empty list says
};

class PickList : public TPopForm
{
public:
    using Read = std::function<Rows()>; // all rows of the table that can be chosen, in their order

    PickList(QAbstractButton *button, const PickListSpec &spec, const Texts &texts, const QString &table, Read read,
        std::function<void(const DataSet &row)> take);

    // Reads the list and opens it on the row that has the text or, of ids that people choose, begins with it; else on those
    // whose names begin with it, or on one that does.
    void open(const QString &column, const QString &text);
    void reset(); // reads it anew and shows all
    void setReadOnly(); // rows can be looked at, not taken
    QPushButton *addButton(const char *name); // beside OK and Cancel

    void accept() override;

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void load();
    void search();
    QList<std::pair<const char *, QString>> typed() const; // for each column that is searched
    QList<Row> matching() const;
    QList<int> all() const; // that match
    // Which of these rows begin with the name, and go on in that way behind it.
    QList<int> beginning(const QString &name, const char *end, const char *column, QList<int> rows) const;
    int likeliest() const; // the row that Enter takes; -1: none
    void showOk();
    bool markFirst(const QString &column, const QString &text);
    bool findName(const QString &column, const QString &text);

    PickListSpec m_spec;
    const QString m_table;
    Read m_read;
    std::function<void(const DataSet &row)> m_take;
    Rows m_all;
    DataSet m_rows; // those that match
    Grid *m_grid;
    SearchBox *m_search;
    QList<QLineEdit *> m_edits;
    QDialogButtonBox *m_buttons;
    QPushButton *m_ok;
    bool m_readOnly = false;
};
