// A page of a message's window: a toolbar of commands above what it shows.
#pragma once

#include "vexo/window/messagewindow.h"
#include "vexo/window/node.h"

class Grid;
class QLabel;
class QPushButton;
class QVBoxLayout;

class EditorPage : public QWidget
{
    Q_OBJECT
public:
    EditorPage(MessageWindow &editor, const QString &name, const QString &actions);

    // `node` is the record's place in the outline; the header has none. Throws Error when the record is gone.
    virtual void load(const NodePath &node) = 0;
    virtual bool isChanged() const { return false; }
    virtual bool save() { return true; } // false: nothing was stored, the edits are still there, and the user knows why
    virtual void cancel() { }
    virtual QString alert() const { return {}; } // what the save question calls the page
    virtual QString count() const { return {}; }
    virtual bool showsHeader() const { return false; } // columns of the message's own row
    virtual bool isShared() const { return false; } // several users may work here at once
    virtual bool isClosed() const { return false; } // nobody may change what it shows
    virtual void leave() { } // another page is shown next
    virtual void focusFirst(); // where typing starts: in a table, unless a page knows better
    virtual QWidget *focusField(const QString &) { return nullptr; } // marks it; an empty name clears the mark

    void setReadOnly(bool readOnly, const QString &reason);
    MessageWindow &editor() const { return m_editor; }
    QToolBar &bar() const { return *m_bar; }

    enum Allowed { WhenEditable, UnlessReading, Always }; // what a colleague works on can't be changed, but something else added
    QAction *command(const char *verb, const char *icon, std::function<void()> run, Allowed allowed = WhenEditable);

protected:
    void watch(const DataSet &rows); // the title tells of their changes
    void addSaveAndCancel();
    void addScrolled(QWidget *sheet); // fills the page
    // Takes the selected rows out of a grid that is typed in place. Asks before, unless all of them are empty; `what` is the
    // text key of what one is called.
    bool removeSelected(Grid &grid, const char *what, const std::function<bool(int row)> &isEmpty);
    virtual void applyReadOnly(bool) { }

    MessageWindow &m_editor;
    QVBoxLayout *m_body;
    QToolBar *m_bar;

private:
    void saveWhileTyping();

    QString m_actions;
    QLabel *m_locked;
    QList<std::pair<QAction *, Allowed>> m_editing;
};

class RecordPage : public EditorPage
{
    Q_OBJECT
public:
    RecordPage(MessageWindow &editor, const RecordSpec &spec);

    void load(const NodePath &node) override;
    bool isChanged() const override;
    bool save() override;
    void cancel() override;
    QString alert() const override;
    bool showsHeader() const override { return !*m_spec.table; }
    bool isClosed() const override { return m_spec.closed && m_spec.closed(m_rows); }
    void focusFirst() override;
    QWidget *focusField(const QString &wanted) override; // a control or its column
    bool chooseDetail(const QString &key); // the row that a finding speaks of; false: it isn't there any more

    Form &form() { return *m_form; }
    DataSet &rows() { return m_rows; }
    const Facts &facts() const { return m_facts; }
    const QVariantList &numbers() const { return m_numbers; }
    Row record() const; // as the fields say now
    const RecordSpec &spec() const { return m_spec; }
    void applyRules();

private:
    void addDetail(const DetailSpec &detail);
    void addDetailForm(const DetailSpec &detail);
    DataSet &rowsOf(const DetailSpec &detail) const { return *m_form->grid(detail.grid)->rows(); }
    void openDetail(const DetailSpec &detail);
    void appendDetail(const DetailSpec &detail);
    void removeDetail(const DetailSpec &detail);
    void removeAllDetails(const DetailSpec &detail);
    void appendEntry(const DetailSpec &detail);
    void leaveNewRows();
    void applyReadOnly(bool readOnly) override;

    const RecordSpec &m_spec;
    DataSet m_rows;
    Form *m_form;
    QList<Form *> m_details; // of their current rows
    QList<QPushButton *> m_buttons; // below their grids
    Facts m_facts;
    QVariantList m_numbers; // of the record
    bool m_ready = false; // the facts and all datasets are the record's
};
