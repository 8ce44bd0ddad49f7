// The window of a message with an outline: it stands on the left, the page of its current node on the right.
//
// A subclass brings the tables (EditorSpec) and the few decisions that differ between messages.
#pragma once

#include "vexo/outline/outline.h"
#include "vexo/outline/spec.h"
#include "vexo/window/messagewindow.h"

class QLabel;
class QStackedWidget;

class ManifestEditor : public MessageWindow
{
    Q_OBJECT
public:
    ManifestEditor(const EditorSpec &spec, const MessageKey &message, QWidget *parent = nullptr);

    const EditorSpec &spec() const { return m_spec; }
    int levelOf(const char *table) const; // -1 when its rows are no records
    const NodePath &node() const { return m_node; }
    EditorPage *page() const override;
    EditorPage *findPage(const QString &name) const; // one that was shown before

    bool moveTo(const NodePath &node); // leaves the page first
    bool goTo(const NodePath &record); // the same for what a list or a search names: it is opened in the outline too
    void reload() override;
    void recordSaved() override;
    void showStatus(); // the current node, and what its page counts

    bool addRecord(int level); // below the current node's records
    bool deleteRecord(); // the one shown
    bool deleteRecords(int level, QList<int> numbers); // of a list; refused ones stay
    // Goes to a finding's node, marks the field and opens the dialog that holds it.
    bool showFinding(const TNodePosData &position) override;
    void addCommands(RecordPage &page) override;
    void storeCaption(const RecordPage &page, Transaction &t) override;

    // ---- What differs between messages
    virtual QString nodeText(const NodePath &node, const QString &caption) const = 0; // none: the node isn't shown

protected:
    void start(); // reads the outline and shows its first page
    void restart(); // when all rows of the message were replaced
    // What the message has besides the sections that all have; asked before the outline is read. Missing ones are added.
    struct FurtherSection
    {
        int number;
        const char *caption;
    };
    virtual QList<FurtherSection> furtherSections() { return {}; }
    virtual std::optional<Fields> askNew(int) { return Fields(); } // what a new record starts with; nothing: cancelled
    // Asks before records are deleted, and may leave some out. 0: cancelled; 2: what only they used goes too.
    virtual int askDeletion(int level, QList<int> &numbers);
    QString recordName(int level, int number) const; // as the outline shows it
    virtual void removeRecords(const QVariantList &above, const QVariantList &numbers); // with everything below them
    // Asked before a delete when the user wants it: removes, after it, what only the deleted records used.
    virtual std::function<void()> unusedRows() { return {}; }
    // Of a finding whose field a dialog holds: dialogContext() names the field meanwhile.
    virtual void openDialog(const TNodePosData &) { }
    void changeEvent(QEvent *event) override;
    void join() override;
    bool takeMark() override; // of the message and the current node
    void releaseUser() override; // from both

    QWidget *pnlGeneral; // above everything: what the message is

private:
    void readOutline();
    void showFirst();
    // The user's mark goes from one node to the next; either may be none. False: the next one is gone.
    bool moveUser(const NodePath &from, const NodePath &to);
    bool isTaken() const; // by somebody who came to the current node first
    QModelIndex findNode(const NodePath &node);
    bool enter(const NodePath &node, bool isHeaderFresh = false); // moves the user's mark and loads the page
    EditorPage *pageFor(const NodePath &node);
    bool loadPage(bool isHeaderFresh); // false: the user was told why it can't be shown
    void lookAgain();
    NodePath nodeLeft();
    void stayInSight();

    const EditorSpec &m_spec;
    NodePath m_node;
    OutlineModel *m_outline = nullptr;
    OutlineView *VSTree;
    QStackedWidget *ntbkManifest;
    QLabel *m_nodeText, *m_countText, *m_unread;
    QString m_users; // on the current node; the first one edits
    const QString m_table; // of the outline's rows
};

// Of a page that only windows with an outline have.
ManifestEditor &editorOf(const EditorPage &page);
