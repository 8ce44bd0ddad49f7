// Measures two ways to the same end in one run and prints their ratio, so that the machine's speed doesn't matter.
//
//     compare("read consignments", 1.5, [] { selectRows(...); }, "bare query", [] { ... });
#pragma once

#include "platform/data/schema.h"
#include "platform/service/host.h"
#include "platform/data/routines.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QTemporaryDir>
#include <cstdio>

// Windows are measured too, and no screen is needed for that.
inline const bool offscreen = qputenv("QT_QPA_PLATFORM", "offscreen");
inline const bool oneTimeZone = qputenv("TZ", ":/etc/localtime"); // as the program does

// The best of some runs: what the code costs, not what else the machine did.
inline double milliseconds(const std::function<void()> &work, int runs = 3, const std::function<void()> &prepare = {})
{
    double best = 1e12;
    for (int i = 0; i < runs; ++i) {
        if (prepare)
            prepare();
        QElapsedTimer clock;
        clock.start();
        work();
        best = qMin(best, double(clock.nsecsElapsed()) / 1e6);
    }
    return best;
}

inline void compare(const char *name, double limit, const std::function<void()> &ours, const char *bareName,
    const std::function<void()> &bare, int runs = 3, const std::function<void()> &prepare = {}) // `prepare` isn't timed
{
    const double mine = milliseconds(ours, runs, prepare), other = milliseconds(bare, runs);
    std::printf("%-44s %8.0f ms   %-28s %8.0f ms   ratio %5.2f   limit %.1f %s\n", name, mine, bareName, other, mine / other,
        limit, mine / other <= limit ? "" : "  <-- too slow");
}

// A database in a temporary folder; with OVRA_TEST_SERVER (HOST:PORT) set, one on that PostgreSQL server.
class BenchDatabase
{
public:
    BenchDatabase()
    {
        Connection &db = Connection::instance();
        const QStringList place = qEnvironmentVariable("OVRA_TEST_SERVER").split(':');
        if (place.size() == 2) {
            db.openServer({place.first(), place.last().toInt(), "postgres", "", "postgres"});
            db.run("DROP DATABASE IF EXISTS ovra_bench WITH (FORCE)");
            db.run("CREATE DATABASE ovra_bench");
            db.openServer({place.first(), place.last().toInt(), "postgres", "", "ovra_bench"});
        } else {
            db.openFile(m_folder.filePath("bench.db"));
        }
        createSchema(db);
    }
    ~BenchDatabase() { Connection::instance().close(); }
    QString folder() const { return m_folder.path() + "/"; }

private:
    QTemporaryDir m_folder;
};

// What the program's own ways are compared with.
inline QSqlQuery bareQuery(const QString &sql)
{
    QSqlQuery query(QSqlDatabase::database(QSqlDatabase::connectionNames().constFirst()));
    query.setForwardOnly(true);
    if (!query.prepare(sql))
        qFatal("%s", qPrintable(sql));
    return query;
}

inline void execute(QSqlQuery &query, const QVariantList &values = {})
{
    for (int i = 0; i < values.size(); ++i)
        query.bindValue(i, boundValue(values.at(i)));
    if (!query.exec())
        qFatal("%s", qPrintable(query.lastQuery()));
}

// A host that allows everything and counts how often it was asked.
class BenchHost : public DataManager
{
public:
    mutable int questions = 0;
    bool accessAllowed(const QString &, const QString &, Right) const override { return ++questions > 0; }

    QString userId() const override { return "U1"; }
    bool login(const QString &, const QString &, bool) override { return true; }
    void setUserLanguage(const QString &, const QString &) override { }
    bool generalAccessAllowed(GeneralRight) const override { return true; }
    QVariantList hiddenCompanies(const QString &) const override { return {}; }
    QString parameter(const QString &, const QString &) const override { return {}; }
    void setParameter(const QString &, const QString &, const QString &) override { }
    void log(const QString &, const QString &, const QString &, bool) override { }
};
