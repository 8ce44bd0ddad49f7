// Users, their rights, system parameters and the system log, as the database keeps them.
#pragma once

#include "platform/data/rows.h"
#include "platform/service/host.h"

#include <QObject>

class HostData : public DataManager
{
public:
    QString userId() const override; // whoever the login let in
    // Only checks; the login window decides whether the user may go on, and says who he is.
    bool login(const QString &user, const QString &password, bool gateway) override;
    void setUserLanguage(const QString &user, const QString &language) override;
    // Yes without a rights row for the company and service; otherwise what the row says at the right's position.
    bool accessAllowed(const QString &service, const QString &company, Right right) const override;
    bool generalAccessAllowed(GeneralRight right) const override; // yes, unless their text says no
    // Companies whose rights row for the service is empty: the user sees nothing of them.
    QVariantList hiddenCompanies(const QString &service) const override;
    QString parameter(const QString &section, const QString &ident) const override;
    void setParameter(const QString &section, const QString &ident, const QString &value) override;
    void log(const QString &text, const QString &service, const QString &category, bool success) override;

private:
    struct Rights
    {
        Rows rows;
        RowIndex byCompany;
    };
    Rights rightsFor(const QString &service) const;

    mutable QHash<QString, Rights> m_rights; // by service, until the event loop goes on
    mutable QObject m_eventLoop;
};
