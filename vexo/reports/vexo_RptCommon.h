// What printed messages have in common: their head, dates, captions of a voyage, and the boxes that several of them have.
#pragma once

#include "commkit/preview.h"
#include "vexo_comm/vexo_common.h"

enum TDTType { dtDate, dtTime, dtDateTime };
QString PrintDateTime(const QVariant &moment, TDTType kind = dtDate); // "2026/03/01 09:30"
// The same followed by "(YYYY/MM/DD hh:mm)", which forms of the customs service carry; nothing when there is no date.
QString dateWithHint(const QVariant &moment, TDTType kind = dtDate);

// The header rows of some messages of one type, in the order of their keys. Throws Error when one of them is gone.
Rows headersOf(const QList<MessageKey> &messages);

// Rows found by what they belong to: for (const Row &item : items.of({reference})) ...
class RowsBelow
{
public:
    RowsBelow(const Rows &rows, const QList<ColumnName> &above) : m_rows(rows), m_index(rows, above) { }
    const Rows &all() const { return m_rows; }
    QList<Row> of(const QVariantList &above) const;

private:
    const Rows m_rows;
    const RowIndex m_index;
};

// Begins a page with the message's name, or a title, and the time of printing. At the foot of its pages stands the subject, or
// what windows call the message: loose sheets are told apart by it.
void printHead(Report &out, const char *messageType, const Row &message, const QString &subject = {});
void printTitle(Report &out, const QString &title, const QString &subject);

// What a voyage is called: "Flight No.:", "Air", "Inbound", "Estimated Arrival Date:".
struct VoyageWords
{
    explicit VoyageWords(const Row &message);
    QString reference, mode, bound, date;
};
void printVoyage(Report &out, const Row &message, const char *date = "SHIP_DATE", TDTType kind = dtDate);
void printVessel(Report &out, const Row &message); // as far as the message names one

// linesOf(row, "CR_ADDR"): CR_ADDR1 to CR_ADDR4, one a line.
QString linesOf(const Row &row, const QString &column);
// A master bill and its five house references in pairs, as far as there are any.
void printBillReferences(Report &out, const Row &row);
void printCarrier(Report &out, const Row &message);
void printOfficer(Report &out, const QString &heading, const Row &message);
void printEquipment(Report &out, const QList<Row> &equipment);
QString withReminder(const QString &reference); // says so when the customs service asks once more
QString idTypeText(const QString &code); // BR, HK, PS, TD, OT
QString statementText(const QString &code); // and the department that it is for, where a site names them
Report::Cell ifFilled(const QString &caption, const QString &text); // a box without a text has no caption either
void printFilled(Report &out, const QString &caption, const QString &text); // a box that is there when it has a text
