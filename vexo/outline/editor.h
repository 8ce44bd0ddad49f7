// The window in which a message is edited: its outline on the left, the page of the current node on the right.
//
// A subclass brings the tables (EditorSpec) and the few decisions that differ between messages. Whatever wants the page's
// edits saved first calls leavePage() and heeds its answer.
#pragma once

#include "vexo/outline/outline.h"
#include "vexo/window/spec.h"
#include "vexo_comm/action.h"

#include <QMainWindow>

class EditorPage;
class QLabel;
class QStackedWidget;
class QToolBar;

class ManifestEditor : public QMainWindow
{
    Q_OBJECT
public:
    ManifestEditor(const EditorSpec &spec, const MessageKey &message, QWidget *parent = nullptr);

    const EditorSpec &spec() const { return m_spec; }
    const MessageKey &message() const { return m_message; }
    const NodePath &node() const { return m_node; }
    const Row &header() const { return m_header; } // of the message, as it was when the page was loaded
    EditorPage *page() const;
    EditorPage *findPage(const QString &name) const; // one that was shown before
    bool isReadOnly() const { return m_readOnly; } // someone else works on the current node

    // Asks about unsaved edits, saves or drops them. False: the page stays, and so must whoever asked.
    bool leavePage(bool closing = false);
    bool moveTo(const NodePath &node); // leaves the page first
    bool refresh(); // reads everything shown anew, after leaving the page
    void reload(); // the same when the page was left already
    void recordSaved(); // says so; the current node's caption may be another
    void showStatus(); // the current node, and what its page counts

    bool addRecord(int level); // below the current node's records
    bool deleteRecord(); // the one shown
    bool deleteRecords(int level, const QList<int> &numbers); // of a list; refused ones stay
    // Goes to a finding's node, marks the field and opens the dialog that holds it.
    bool showFinding(const TNodePosData &position);

    DialogContext dialogContext();
    // Record numbers and what names the message, as the log texts take them.
    QVariantList logArguments(const QVariantList &numbers = {}) const;

    // ---- What differs between messages
    // Part of every change: the message must be validated again.
    virtual void resetStatus(Transaction &t) = 0;
    virtual void statusChanged() { } // commands may be allowed now that were not, and the other way round
    virtual bool isAmendment() const { return false; } // changed records are marked then
    virtual QString nodeText(const NodePath &node, const QString &caption) const = 0;
    virtual CodeList codes(const QString &list) const = 0;
    virtual QString title(const char *key) const { return m_spec.texts(key); } // of a column or criterion

protected:
    void start(); // reads the outline and shows its first page
    void restart(); // when all rows of the message were replaced
    virtual EditorPage *makePage(const NodePath &) { return nullptr; } // for nodes that no table names
    virtual std::optional<Fields> askNew(int) { return Fields(); } // what a new record starts with; nothing: cancelled
    virtual void removeRecord(int level, const QVariantList &numbers); // with everything below it
    // Asked before a delete when the user wants it: removes, after it, what only the deleted records used.
    virtual std::function<void()> unusedRows() { return {}; }
    // The user's mark goes from one node to the next; either may be none. Returns the users on the new one, the first edits.
    virtual QString moveUser(const NodePath &from, const NodePath &to);
    virtual bool mayClose() { return true; }
    virtual void closed() { }
    // Of a finding whose field a dialog holds: dialogContext() names the field meanwhile.
    virtual void openDialog(const TNodePosData &) { }
    void closeEvent(QCloseEvent *event) override;
    void changeEvent(QEvent *event) override;
    void releaseUser(); // from the current node and the message

    QToolBar *tlbrMain;
    QWidget *pnlGeneral; // above everything: what the message is

private:
    QModelIndex findNode(const NodePath &node);
    bool enter(const NodePath &node); // moves the user's mark and loads the page
    EditorPage *pageFor(const NodePath &node);
    bool loadPage(const NodePath &before = {}); // false: the user was told why it can't be shown
    void lookAgain();
    void stayInSight();

    const EditorSpec &m_spec;
    MessageKey m_message;
    NodePath m_node;
    Row m_header;
    OutlineModel *m_outline = nullptr;
    OutlineView *VSTree;
    QStackedWidget *ntbkManifest;
    QLabel *m_nodeText, *m_countText, *m_unread;
    QString m_users; // on the current node
    TFocusCtrl m_focus; // what the next dialog is to focus
    bool m_readOnly = false;
    bool m_moving = false;
};
