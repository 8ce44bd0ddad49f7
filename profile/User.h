// A user as the administrator sees them: also what they may not do, in general and for the messages of some companies.
#pragma once

#include "profile/OwnUser.h"

class CheckList;
class QCheckBox;
class QLabel;
class QListWidget;
class QToolButton;
class QVBoxLayout;

class TfrmUser : public TfrmOwnUser
{
public:
    explicit TfrmUser(const QString &uid); // empty: a new user

protected:
    std::optional<GeneralRight> right() const override { return GeneralRight::Users; }
    Fields newRow() const override;
    void loaded() override;
    void saving() override;
    void saved(Transaction &t) override;
    void applyReadOnly(bool readOnly) override;

private:
    void addRights();
    void addExceptions(QVBoxLayout *column);
    void addService(const QString &service, const QStringList &rights);
    void addItem(const QString &sid, const QString &name);
    void addCompany(const QString &sid, const QString &name);
    void removeCompany();
    void showRights(); // of the selected company
    void keepRights(); // as the tabs show them now
    QString company() const; // the selected one

    struct Service
    {
        QString id;
        QCheckBox *none; // the service is not allowed at all
        CheckList *rights;
    };
    QList<Service> m_services;
    QMap<QString, QHash<QString, QString>> m_exceptions; // rights by company and service; an empty text allows nothing
    CheckList *chklstGeneral;
    QListWidget *LstCmpy;
    QToolButton *btnAddCmpy, *SpeedButton1;
    QLabel *lbSrvcRights;
    QTabWidget *pgcRights;
};

// Opens the window that the logged-in user may have: without the right to manage users it is always their own profile.
void CreateUserForm(const QString &uid);
