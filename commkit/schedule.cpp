/*
 * Steps day by day from start, or from moment's date if later, to a matching day.
 */
#include "commkit/schedule.h"

Schedule Schedule::of(const Row &job)
{
    return {job.toInt("FREQ_TYPE"), job.toInt("FREQ_INTERVAL"), job.toDateTime("START_DATE")};
}

QDateTime Schedule::after(const QDateTime &moment) const
{
    const auto matches = [this](const QDate &day) {
        // Sunday is 7, and 7 % 7 = 0 gives 1; monthly 31 means April 30.
        return type == Weekly ? interval == 1 << (day.dayOfWeek() % 7) : day.day() == qMin(interval, day.daysInMonth());
    };
    QDateTime run = start;
    if (run.date() < moment.date())
        run.setDate(moment.date());
    for (int days = 0; days < 40 && (run <= moment || !matches(run.date())); ++days)
        run = run.addDays(1);
    return run;
}
