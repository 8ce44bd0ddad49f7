/*
 * Claims a row by conditional updates of LOCK_USR, so that of two users who come at once the
 * database lets one through; the destructor hands the opposite update to release().
 */
#include "commkit/recordlock.h"
#include "commkit/locks.h"
#include "platform/data/release.h"
#include "platform/service/host.h"

RecordLock::RecordLock(const QString &table, const Where &row) : m_table(table), m_row(row)
{
    releaseRest();
    const QString user = Host::instance().data->userId();
    const auto takeFrom = [&](const QString &holder) {
        return updateData(table, {{"LOCK_USR", user}}, Where(row).is("LOCK_USR", holder)) > 0;
    };
    // Empty means free. The user's own name counts too, so they aren't shut out by themselves.
    if (takeFrom({}) || takeFrom(user))
        return;
    m_holder = selectRow(table, row).text("LOCK_USR");
    // A program that was killed leaves its user's name behind, but not their login.
    if (!m_holder.isEmpty() && Lock::take(m_holder, 1) && takeFrom(m_holder))
        m_holder.clear();
}

RecordLock::~RecordLock()
{
    if (!m_holder.isEmpty())
        return;
    release([table = m_table, own = Where(m_row).is("LOCK_USR", Host::instance().data->userId())] {
        updateData(table, {{"LOCK_USR", {}}}, own);
    });
}
