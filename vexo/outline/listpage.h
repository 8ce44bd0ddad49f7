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
    // The record that the user leaves, with its caption in the outline: the next load() stands on it.
    void comeFrom(const NodePath &record, const QString &caption);

private:
    void remove();
    void applyReadOnly(bool readOnly) override;
    void showCommands(); // those that need a row
    bool showSaved(const std::optional<QString> &key); // reads the rows again and goes to that one; false when there is none
    void read();
    void endSearch(); // shows all rows

    ManifestEditor &m_outline;
    const ListSpec &m_spec;
    const int m_level; // of the records listed, or -1
    const QByteArray m_table;
    const QString m_key; // column that tells its rows apart
    NodePath m_node;
    QString m_place; // the row on which the user stands, or stood before a search that has found nothing
    DataSet m_rows;
    Grid *m_grid;
    SearchBox *m_search;
    QAction *m_open, *m_delete = nullptr;
    bool m_readOnly = false;
};
