// A list that drops down beside a field: search texts above, rows below; OK, Enter or a double click takes the row.
//
// While a search text has the focus, Up and Down move in the list, and Enter searches first when the text is new.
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
};

class PickList : public TPopForm
{
public:
    // Reads the rows that meet the user's patterns; `where` is empty when there are none.
    using Read = std::function<void(DataSet &rows, const Where &where)>;

    PickList(QAbstractButton *button, const PickListSpec &spec, const Texts &texts, Read read,
        std::function<void(const DataSet &row)> take);

    // Reads the list and opens it on the row that has the text; else on those whose names begin with it, or on one that does.
    void open(const QString &column, const QString &text);
    void search();
    void reset();
    void setReadOnly(); // rows can be looked at, not taken
    QPushButton *addButton(const char *name); // beside OK and Cancel

    void accept() override;

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    bool moveTo(const QString &column, const QString &text);
    bool findName(const QString &column, const QString &text);

    PickListSpec m_spec;
    Read m_read;
    std::function<void(const DataSet &row)> m_take;
    DataSet m_rows;
    Grid *m_grid;
    SearchBox *m_search;
    QList<QLineEdit *> m_edits;
    QDialogButtonBox *m_buttons;
    QPushButton *m_ok;
    bool m_readOnly = false;
    bool m_fresh = true; // the rows are what the texts ask for
};
