// A fresh database and data folder for each test, on SQLite or on the server that ./test names.
#pragma once

#include "platform/data/dataset.h"
#include "platform/service/host.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <QTemporaryDir>

class QProcess;

// A data manager without a host: every right is given, unless a test says otherwise.
class TestDataManager : public DataManager
{
public:
    QString user = "U1";
    QHash<QString, QString> parameters; // "SECTION/IDENT"
    QVariantList hidden;
    std::function<bool(const QString &company, Right right)> rights = [](const QString &, Right) { return true; };
    QStringList entries; // "CATEGORY SUCCESS text"

    QString userId() const override { return user; }
    bool login(const QString &, const QString &, bool) override { return true; }
    void setUserLanguage(const QString &, const QString &) override { }
    bool accessAllowed(const QString &, const QString &company, Right right) const override { return rights(company, right); }
    QList<GeneralRight> withheld;
    bool generalAccessAllowed(GeneralRight right) const override { return !withheld.contains(right); }
    QVariantList hiddenCompanies(const QString &) const override { return hidden; }
    QString parameter(const QString &section, const QString &ident) const override
    {
        return parameters.value(section + "/" + ident);
    }
    void setParameter(const QString &section, const QString &ident, const QString &value) override
    {
        parameters[section + "/" + ident] = value;
    }
    void log(const QString &text, const QString &, const QString &category, bool success) override
    {
        entries << category + (success ? " SUCCESS " : " FAILED ") + text;
    }
};

class DatabaseTest : public testing::Test
{
protected:
    DatabaseTest();
    ~DatabaseTest() override;

    // A second connection, as another workstation has it.
    Rows elsewhere(const QString &sql);
    // Starts one of this program's DISABLED_ tests on the database of this one, as another workstation's program.
    void anotherProcess(QProcess &process, const QString &test);
    // Makes the next such change fail: refuse("UPDATE", "M_CARGO"); allow("M_CARGO") lifts it. `when` spares other rows.
    void refuse(const QString &operation, const QString &table, const QString &when = "1 = 1");
    void allow(const QString &table);
    void setReadOnly(bool readOnly); // as when the database's disk is full

    // Another workstation holds this lock until the test ends: a user's id while they are logged in, "M_CM_TOTAL_<UMR>".
    void lockElsewhere(const QString &name);
    // Does this as a colleague who shares the folder. Only root can: for others it does nothing.
    static void asColleague(const std::function<void()> &work);

    QTemporaryDir folder; // ServerBasePath and the other paths lie here
    TestDataManager data;
    Connection &db = Connection::instance();

private:
    QList<int> m_locks;
};

// Readable values in failure messages.
inline void PrintTo(const QString &text, std::ostream *out)
{
    *out << '"' << text.toStdString() << '"';
}
