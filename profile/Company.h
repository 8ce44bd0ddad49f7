// A company that the users write messages for, or a trade partner, which needs less: neither a mailbox nor a signing key.
#pragma once

#include "profile/profilewindow.h"

class CheckList;

class TfrmContact : public ProfileWindow
{
public:
    TfrmContact(const QString &profileType, const QString &sid); // "C" or "T"; an empty id: a new one
    bool isCompany() const { return m_type == "C"; }
    bool signsByItself() const { return m_autoSign; } // imported manifests are signed with the company's key
    bool hasSigningKey() const; // any of its three values is there

protected:
    std::optional<GeneralRight> right() const override { return isCompany() ? GeneralRight::Companies : GeneralRight::Partners; }
    Fields newRow() const override;
    void loaded() override;
    void arrange() override;
    void edited(const QString &control) override;
    bool check() override;
    void saving() override;
    void saved(Transaction &t) override;
    LogEntry logEntry() const override;
    void applyReadOnly(bool readOnly) override;

private:
    void addKeyButtons();
    void addRoles();
    void showKeys();
    void showSerialNumbers(); // of the chosen authority's keys
    void installKey();
    void verifyKey();
    bool opensKey() const; // throws Error when a value is missing or the pass phrase is wrong; false: there is no such key
    QString passPhrase() const;

    QString m_type;
    bool m_autoSign = false;
    QStringList m_roles; // their columns
    CheckList *chklstRole;
    QPushButton *m_print;
    DataSet m_keys;
    QHash<QString, QString> m_keyStates; // by subject
    QStringList m_modified; // what the system log names: text keys
};

void CreateCmpy(const QString &profileType, const QString &sid);
