// A page that lists records, or rows that dialogs edit, with a search.
#pragma once

#include "vexo/outline/editor.h"
#include "vexo/window/page.h"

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
    void goTo(const QString &key); // marks that row; a search that hides it ends
    // The record that the user leaves, by its number and its caption in the outline: the next load() stands on it.
    void comeFrom(int number, const QString &caption) { m_left = m_level < 0 ? caption : QString::number(number); }

private:
    void remove();
    void applyReadOnly(bool readOnly) override;
    void showCommands(); // those that need a row
    bool showSaved(const std::optional<QString> &key); // reads the rows again and goes to that one; false when there is none
    void endSearch(const QString &key); // shows all rows, and goes to that one
    void standOn(const QString &key);

    ManifestEditor &m_outline;
    const ListSpec &m_spec;
    const int m_level; // of the records listed, or -1
    const QByteArray m_table;
    const QString m_key; // column that tells its rows apart
    NodePath m_node;
    QString m_left; // key of a record
    bool m_isSearched = false; // not all rows are shown
    DataSet m_rows;
    Grid *m_grid;
    SearchBox *m_search;
    QAction *m_open, *m_delete = nullptr;
    bool m_readOnly = false;
};
