// What customs ask, and about what, as one text to compare: an answer keeps the question that it was typed to.
#pragma once

#include "vexo_comm/messagetypes.h"

using ValueOf = std::function<QVariant(const char *column)>;
QString questionText(const char *table, const ValueOf &valueOf);

// What a row of that table says of it: a Row, the current one of a DataSet, or the Record that is to become one.
template <typename Values>
QString questionIn(const char *table, const Values &row)
{
    return questionText(table, [&](const char *column) { return row.value(column); });
}

// An item of a query, which may be about one manifest now and about another one later.
template <typename Query, typename Item>
QString questionOf(const Query &query, const Item &item)
{
    return questionIn("M_GQRMKS", item) + questionIn("M_GQUERY", query);
}
