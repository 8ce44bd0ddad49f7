// What customs ask, as one text to compare: an answer keeps the question that it was typed to.
#pragma once

#include "vexo_comm/messagetypes.h"

// The words, and which bill, voyage or manifest they are about; not when, by whom and until when.
constexpr const char *partsOfQuestion[] {"UMR", "TXPRT_MODE", "IO_BOUND", "SHIP_DATE", "SHIP_DT", "MFT_REF_NO", "VESSEL_ID",
    "VESSEL_NAME", "CALL_SIGN", "DN_SERIAL_NO", "MASTER_REF", "HSE_REF1", "HSE_REF2", "HSE_REF3", "HSE_REF4", "HSE_REF5",
    "CONSIGN_ITEM_NO", "CARGO_ITEM_NO", "PREV_QUERY_REF_NO", "PREV_ITEM_NO", "REMARKS", "OMA_MSG"};

// What a row of that table says of it: a Row, a DataSet on it, or the Record that is to become one.
template <typename Values>
QString questionIn(const char *name, const Values &row)
{
    const Table &table = Catalogue::instance().table(name);
    QString question;
    for (const char *part : partsOfQuestion) {
        const QVariant value = table.has(part) ? row.value(part) : QVariant();
        const bool isDate = value.typeId() == QMetaType::QDateTime; // a ship that comes an hour later is the same
        if (const QString text = isDate ? value.toDate().toString(Qt::ISODate) : value.toString(); !text.isEmpty())
            question += part + (" " + text) + "\n";
    }
    return question;
}

// An item of a query, which may be about one manifest now and about another one later.
template <typename Query, typename Item>
QString questionOf(const Query &query, const Item &item)
{
    return questionIn("M_GQUERY", query) + questionIn("M_GQRMKS", item);
}
