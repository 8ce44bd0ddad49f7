// The window of one profile: a company, a trade partner, a user. It holds the row for its user or shows it read-only, asks
// before edits are lost, and writes everything in one transaction.
//
//     class TfrmUser : public ProfileWindow { ... }; // adds its tabs, then calls open()
//     show(TfrmUser(uid));
#pragma once

#include "commkit/action.h"
#include "commkit/fieldrules.h"
#include "commkit/recordlock.h"

#include <QDialog>
#include <optional>

class ModulePage;
class QDialogButtonBox;
class QPushButton;
class QTabWidget;

struct ProfileSpec
{
    const char *form; // object name, and the caption file
    const char *table, *key;
    const Texts &texts;
};

void requireRight(GeneralRight right); // throws Error when the user hasn't got it

class ProfileWindow : public QDialog
{
    Q_OBJECT
public:
    static constexpr bool optional = true; // for the rules: every field is shown

    QString text(const QString &control) const;
    bool filled(const char *control) const; // a stored password counts
    bool isNew() const { return m_id.isEmpty(); }
    const QString &id() const { return m_id; }

    void accept() override; // saves and closes
    void reject() override; // asks first

protected:
    explicit ProfileWindow(const ProfileSpec &spec);
    Form *addTab(const char *name, std::span<const FieldSpec> fields, CodeLists lists = {});
    void addPages(const char *window); // of the other modules, when all else has its captions
    void open(const QString &id); // empty: a new profile
    void setChanged(bool changed = true);
    bool isReadOnly() const { return m_lock && !m_lock->holder().isEmpty(); }

    virtual Fields newRow() const { return {}; } // what a new profile starts with
    virtual void loaded() { } // the row is shown
    virtual void arrange() { } // rules: after a load and after each change
    virtual void edited(const QString &) { } // the user changed this control
    virtual bool check() { return true; } // throws Error to refuse a save; false: the user thought better of it
    virtual void saving(const QString &) { } // before the row is written; the profile's id
    virtual void saved(const QString &, Transaction &) { } // what else belongs to it, in the same transaction
    virtual LogEntry logEntry(const QString &id) const = 0;
    virtual void applyReadOnly(bool) { } // to what isn't in a form

    const Texts &m_texts;
    DataSet m_row;
    QTabWidget *m_tabs;
    QList<Form *> m_forms;
    QList<ModulePage *> m_pages;
    QDialogButtonBox *m_buttons;
    QPushButton *m_another; // saves, then starts a new profile

private:
    bool save();
    const ProfileSpec &m_spec;
    QString m_id;
    std::optional<RecordLock> m_lock;
    bool m_changed = false;
};

// Until the user closes it. The main window then shows what has changed, in the language that they may have chosen.
void show(ProfileWindow &&window);
