#include "host/datamanager.h"
#include "commkit/common.h"
#include "commkit/secrets.h"
#include "commkit/sectionlist.h"
#include "platform/data/routines.h"

#include <QThread>

namespace {

// One character for each right; "0" withholds it.
bool withheld(const QString &rights, int right)
{
    return rights.size() >= right && rights.at(right - 1) == '0';
}

}

QString HostData::userId() const
{
    return sLoginID;
}

bool HostData::login(const QString &user, const QString &password, bool gateway)
{
    // An unknown user costs as much time as a wrong password, so that nobody can tell them apart.
    static const QString nobody = hashPassword("-");
    const Row row = selectRow("USR", {{"UID", user.trimmed()}});
    const bool matches = verifyPassword(password, row.exists() ? row.text("PWD") : nobody);
    if (!row.exists() || !matches)
        return false;
    IsGateway = gateway;
    return true;
}

void HostData::setUserLanguage(const QString &user, const QString &language)
{
    Transaction t;
    TSectionList settings(selectRow("USR", {{"UID", user}}).text("USR_CUST"));
    if (settings.ReadString("LANG", "UserLanguage", {}) == language)
        return;
    settings.WriteString("LANG", "UserLanguage", language);
    updateData("USR", {{"USR_CUST", settings.text()}}, {{"UID", user}});
    t.commit();
}

// One click asks for many messages, and each question would be a trip to the server. The next one hears of a right that was
// withdrawn meanwhile; so does each question of a command that runs without an event loop.
HostData::Rights HostData::rightsFor(const QString &service) const
{
    if (const auto known = m_rights.constFind(service); known != m_rights.constEnd())
        return *known;
    const Rows rows = selectRows("USR_RIGHT", {{"UID", userId()}, {"SRVC_ID", service}});
    const Rights rights {rows, RowIndex(rows, {"SID"})};
    if (QThread::currentThread()->loopLevel() > 0) {
        m_rights.insert(service, rights);
        QMetaObject::invokeMethod(
            &m_eventLoop, [this] { m_rights.clear(); }, Qt::QueuedConnection);
    }
    return rights;
}

bool HostData::accessAllowed(const QString &service, const QString &company, Right right) const
{
    const Row row = rightsFor(service).byCompany.first({company});
    const QString rights = row.text("ACCESSRIGHT");
    return !row.exists() || (rights.size() >= int(right) && !withheld(rights, int(right)));
}

bool HostData::generalAccessAllowed(GeneralRight right) const
{
    const Row user = selectRow("USR", {{"UID", userId()}});
    return user.exists() && !withheld(user.text("GEN_ACC_RIGHTS"), int(right));
}

QVariantList HostData::hiddenCompanies(const QString &service) const
{
    QVariantList hidden;
    for (const Row row : rightsFor(service).rows)
        if (row.text("ACCESSRIGHT").isEmpty())
            hidden << row.value("SID");
    return hidden;
}

QString HostData::parameter(const QString &section, const QString &ident) const
{
    return selectRow("SYSTEM_PARAM", {{"SECTION_ID", section}, {"IDENT", ident}}).text("PARAMS");
}

void HostData::setParameter(const QString &section, const QString &ident, const QString &value)
{
    Transaction t;
    if (updateData("SYSTEM_PARAM", {{"PARAMS", value}}, {{"SECTION_ID", section}, {"IDENT", ident}}) == 0)
        insertData("SYSTEM_PARAM", {{"SECTION_ID", section}, {"IDENT", ident}, {"PARAMS", value}});
    t.commit();
}

void HostData::log(const QString &text, const QString &service, const QString &category, bool success)
{
    // What was logged has happened: a log that can't be written must not make it look undone.
    try {
        std::optional<Transaction> within; // by itself it is one statement, which needs none
        if (Connection::instance().isInTransaction())
            within.emplace();
        insertData("SYS_LOG",
            {{"LOG_DATE", CurrentDT()}, {"UID", userId()}, {"SRVC_ID", service}, {"CATEGORY", category},
                {"RESULT", success ? "SUCCESS" : "FAILED"}, {"DESCRIPTION", text}});
        if (within)
            within->commit();
    } catch (const Error &error) {
        qWarning("The system log can't be written: %s", error.what());
    }
}
