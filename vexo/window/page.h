// A page of the editor: a toolbar of commands above what the current node holds.
#pragma once

#include "vexo/outline/editor.h"

#include <QWidget>

class QAction;
class QVBoxLayout;

class EditorPage : public QWidget
{
    Q_OBJECT
public:
    EditorPage(ManifestEditor &editor, const QString &name, const QString &actions);

    virtual void load(const NodePath &node) = 0; // throws Error when the record is gone
    virtual bool isChanged() const { return false; }
    virtual bool save() { return true; } // false: nothing was stored, the edits are still there, and the user knows why
    virtual void cancel() { }
    virtual QString alert() const { return {}; } // what the save question calls the page
    virtual QString count() const { return {}; }
    virtual bool isShared() const { return false; } // several users may work here at once
    virtual void leave() { } // another page is shown next
    virtual void focusFirst() { } // where typing starts
    virtual QWidget *focusField(const QString &) { return nullptr; } // marks it; an empty name clears the mark

    void setReadOnly(bool readOnly, const QString &user);
    ManifestEditor &editor() const { return m_editor; }

protected:
    enum Allowed { WhenEditable, Always };
    QAction *command(const char *verb, const char *icon, std::function<void()> run, Allowed allowed = WhenEditable);
    void addScrolled(QWidget *sheet); // fills the page
    virtual void applyReadOnly(bool) { }

    ManifestEditor &m_editor;
    QVBoxLayout *m_body;
    QToolBar *m_bar;

private:
    QString m_actions;
    QLabel *m_locked;
    QList<QAction *> m_editing;
};

class RecordPage : public EditorPage
{
    Q_OBJECT
public:
    RecordPage(ManifestEditor &editor, const RecordSpec &spec);

    void load(const NodePath &node) override;
    bool isChanged() const override;
    bool save() override;
    void cancel() override;
    QString alert() const override;
    void focusFirst() override;
    QWidget *focusField(const QString &control) override;

    Form &form() { return *m_form; }
    DataSet &rows() { return m_rows; }
    const Facts &facts() const { return m_facts; }
    const RecordSpec &spec() const { return m_spec; }
    void applyRules();

private:
    void addDetail(const DetailSpec &detail);
    DataSet &rowsOf(const DetailSpec &detail) const { return *m_form->grid(detail.grid)->rows(); }
    void appendDetail(const DetailSpec &detail);
    void removeDetail(const DetailSpec &detail);
    void dropEmptyDetails(const DetailSpec &detail);
    void applyReadOnly(bool readOnly) override;

    const RecordSpec &m_spec;
    DataSet m_rows;
    Form *m_form;
    Facts m_facts;
    QVariantList m_numbers; // of the record
    bool m_ready = false; // the facts and all datasets are the record's
};

class ListPage : public EditorPage
{
    Q_OBJECT
public:
    ListPage(ManifestEditor &editor, const ListSpec &spec);

    void load(const NodePath &node) override;
    QString count() const override;
    bool isShared() const override { return m_spec.shared; }
    void leave() override;

    Grid &grid() { return *m_grid; }
    DataSet &rows() { return m_rows; }
    void search();
    void open(); // the current row
    bool open(const QString &key); // the row with this key, in its dialog

private:
    void remove();
    void applyReadOnly(bool readOnly) override;
    void showCommands(); // those that need a row
    bool showSaved(const std::optional<QString> &key); // reads the rows again and goes to that one; false when there is none

    const ListSpec &m_spec;
    NodePath m_node;
    DataSet m_rows;
    Grid *m_grid;
    SearchBox *m_search;
    QAction *m_open, *m_delete;
    bool m_readOnly = false;
};
