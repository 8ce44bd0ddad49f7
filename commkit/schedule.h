// When a job runs again: once a week or once a month, always at the same time of day.
//
//     const Schedule schedule {Schedule::Weekly, 1 << 6, start}; // on Saturdays
//     if (schedule.after(lastRun) <= now) ...
#pragma once

#include "platform/data/rows.h"

struct Schedule
{
    enum Type { Weekly = 8, Monthly = 16 };
    int type = Weekly;
    int interval = 1; // weekly: 1 for Sunday, 2 for Monday, 4 ... 64; monthly: the day, or the last where a month is shorter
    QDateTime start; // its time is that of every run

    static Schedule of(const Row &job); // of SCHEDULED_JOB
    QDateTime after(const QDateTime &moment) const; // the first run later than that
};

constexpr char archiveJob[] = "OVRA_Schedule_Archive"; // the NAME of its row
