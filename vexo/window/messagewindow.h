// The window of one message: who has it open, its unsaved edits, validation and its findings, signing, closing. Every editor
// and viewer of messages stands on it; msgopen.h says how a message type gets its window.
//
// Whatever wants the page's edits saved first calls leavePage() and heeds its answer.
#pragma once

#include "commkit/rowdialog.h"
#include "vexo/validation/validation.h"
#include "vexo/window/spec.h"
#include "vexo_comm/action.h"

#include <QMainWindow>
#include <QPointer>

class EditorPage;
class QAction;
class QToolBar;
class ValidationLog;

class MessageWindow : public QMainWindow
{
    Q_OBJECT
public:
    MessageWindow(const MessageKey &message, const Texts &texts, QWidget *parent = nullptr);

    const Texts &texts; // of this kind of message; what all windows say is in vexo_editor.lng
    const MessageKey &message() const { return m_message; }
    const Row &header() const { return m_header; } // of the message, as it was after this window's last change or refresh
    virtual EditorPage *page() const = 0; // the one shown
    bool isReadOnly() const { return m_readOnly; } // customs sent it, or someone else works on what is shown
    bool isReading() const { return m_reading; } // the whole message: someone else had it first

    // Asks about unsaved edits, saves or drops them. False: the page stays, and so must whoever asked.
    bool leavePage(bool closing = false); // the command Close offers Yes and No alone
    bool refresh(); // reads everything shown anew, after leaving the page
    virtual void reload() = 0; // the same when the page was left already
    virtual void recordSaved(); // says so
    void showChanges(); // the title tells whether something is unsaved
    void restoreSize(const QSize &first); // as the user left the last window of this kind
    // Goes to a finding's field and marks it.
    virtual bool showFinding(const TNodePosData &position);

    void validate(); // saves, examines, and shows the findings below the pages
    void sign(); // closes the window first
    void print(void (*report)(const QList<MessageKey> &messages, QWidget *parent)); // SelectReport, or a cover
    // Part of every change: the message must be validated again. Once that is committed, the window shows it.
    void resetStatus(Transaction &t);
    void statusChanged(); // elsewhere: commands may be allowed now that were not, and the other way round

    DialogContext dialogContext(); // for containers, forwarders, parties
    RowContext rowContext(); // for a dialog with some columns of a row; a change resets the status
    // Record numbers and what names the message, as the log texts take them.
    QVariantList logArguments(const QVariantList &numbers = {}) const;

    // ---- What differs between messages
    virtual bool isAmendment() const { return false; } // changed records are marked then
    virtual CodeList codes(const QString &) const { return {}; } // of a drop-down
    virtual QString title(const char *key) const { return texts(key); } // of a column or criterion
    virtual void addCommands(RecordPage &) { } // an outline: Add and Delete
    virtual void storeCaption(const RecordPage &, Transaction &) { } // an outline: the text of the record's node

signals:
    void left(); // it has released its message; the object lives on for a moment

protected:
    // A further command of the window, between those that every window has.
    QAction *command(const char *name, const char *icon, std::function<void()> run);
    // Saves the page's edits. A message is handed over as a whole only while nobody else works on it.
    bool mayHandOver(const QString &refusal);
    void tellInUse(const QString &refusal); // and by whom
    virtual void join(); // the first user edits the message until they close it, whoever comes later reads it
    virtual bool takeMark(); // as the one who edits; false when somebody else was first, or has changed what is shown
    // What keeps an open message from being changed all the same, as a text's key; null when nothing does.
    const char *whatHappened(const Row &stored) const;
    // Beside the commands of a page that can only be read: `first` is the user who edits it, or none.
    QString whyReadOnly(const QString &first) const;
    virtual MessageKey printed() const { return m_message; }
    virtual void releaseUser();
    void requireRight() const;
    void showOther(const MessageKey &message); // in place of this one, which nobody edits
    virtual void showHeader(); // title, commands and what else tells of it
    // Columns that go with the status: a change sets them back, a validation marks the message while it runs.
    virtual Fields statusColumns(const Row &, bool) const { return {}; }
    virtual void headerChanged(const Row &) { } // part of each change, which header() doesn't tell of yet
    virtual bool sendsAgain() const { return false; } // what was sent: after a save, whether or not anything has changed
    virtual void validated() { } // a run has come to its end, whatever it found
    void closeFindings(); // what they speak of may be gone
    void closeEvent(QCloseEvent *event) override;

    QToolBar *tlbrMain;
    QAction *m_last = nullptr; // further commands stand before it
    Row m_header;
    TFocusCtrl m_focus; // what the next dialog is to focus
    bool m_readOnly = false;
    bool m_reading = false;
    bool m_busy = false; // on the way to another page, or validating

private:
    bool hasMark(const Row &stored) const;
    void requireMark(const Row &stored); // takes a lost one again; throws Error when nothing may be written any more
    ValidationResult examine(); // with progress and a way to stop it
    void showFindings(const QList<Finding> &findings);

    MessageKey m_message;
    QPointer<ValidationLog> m_findings;
    std::optional<bool> m_maySign; // the user's right, asked once
    QAction *m_validate = nullptr, *m_sign = nullptr; // outgoing messages only
};

// A window with a single page: the message's header and the rows that belong to it.
class FormWindow : public MessageWindow
{
public:
    FormWindow(const MessageKey &message, const Texts &texts, const RecordSpec &page, QWidget *parent = nullptr);
    void start(); // loads the message; call it when the window is complete
    EditorPage *page() const override;
    void reload() override;
    bool showFinding(const TNodePosData &position) override;

protected:
    bool sendsAgain() const override;
    RecordPage *m_page;
};
