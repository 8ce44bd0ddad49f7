// The window of one profile: a company, a trade partner, a user. It holds the row for its user, or shows it read-only.
//
//     class TfrmUser : public ProfileWindow { ... }; // adds its tabs, then calls open()
//     show(TfrmUser(uid));
#pragma once

#include "commkit/recordlock.h"
#include "profile/tabwindow.h"

#include <optional>

class QPushButton;

struct ProfileSpec
{
    const char *form; // object name, and the caption file
    const char *table, *key;
};

class ProfileWindow : public TabWindow
{
public:
    bool isNew() const { return m_id.isEmpty(); }

protected:
    explicit ProfileWindow(const ProfileSpec &spec);
    void open(const QString &id); // empty: a new profile
    bool isReadOnly() const { return m_lock && !m_lock->holder().isEmpty(); }

    virtual Fields newRow() const { return {}; } // what a new profile starts with
    virtual void loaded() { } // the row is shown
    virtual void saving() { } // before the row is written
    virtual void saved(Transaction &) { } // what else belongs to the profile
    virtual void applyReadOnly(bool) { } // to what isn't in a form

    QString id() const override; // a new profile's as it was typed
    void setChanged(bool changed = true) override;
    void store(Transaction &t) override;

    QPushButton *m_another; // saves, then starts a new profile

private:
    const ProfileSpec &m_spec;
    QString m_id;
    std::optional<RecordLock> m_lock;
};
