/*
 * Turns rows of messages into blocks of a printed page and codes into words. headersOf reads the
 * headers and refuses a list with a message that no longer exists. printTitle opens the section,
 * printHead calls it with the message's name, and the other printers add rows to the Report that
 * they are handed. Columns that only some message types have are asked for with Row::has, so that
 * one function serves tables of different shape.
 */
#include "vexo/reports/vexo_RptCommon.h"
#include "vexo/message/msgstate.h"
#include "vexo/message/msgsubject.h"

namespace {

const Texts texts("vexo_RptCommon.lng");

constexpr const char *layouts[] {"yyyy/MM/dd", "hh:mm", "yyyy/MM/dd hh:mm"}; // in the order of TDTType
// Indexed by TDTType like layouts, so a new kind needs an entry in both. The leading space
// separates the hint from the date that it is appended to.
constexpr const char *hints[] {" (YYYY/MM/DD)", " (hh:mm)", " (YYYY/MM/DD hh:mm)"};

}

// A null moment becomes an invalid QDateTime, whose text is empty; dateWithHint relies on that to
// leave out the hint.
QString PrintDateTime(const QVariant &moment, TDTType kind)
{
    return moment.toDateTime().toString(layouts[kind]);
}

QString dateWithHint(const QVariant &moment, TDTType kind)
{
    const QString text = PrintDateTime(moment, kind);
    return text.isEmpty() ? text : text + hints[kind];
}

// Needs at least one message: the first one's type decides the table whose columns are copied and
// the type of every key.
Rows headersOf(const QList<MessageKey> &messages)
{
    const Table &table = Catalogue::instance().table(messageType(messages.first().type).table);
    QList<QVariantList> headers;
    QSet<QString> printed; // a search may list one several times
    for (const Row &header : headersNow(messages)) {
        // One missing message stops the whole list, before a report is begun.
        if (!header.exists())
            throw texts.error("MSG_GONE");
        // The key is built from the header that was read, so A, B and A again give two rows, A and
        // B.
        const QString key = MessageKey::of(messages.first().type, header).text();
        if (printed.contains(key))
            continue;
        printed << key;
        // Values follow the order of table.columns, because Rows gets them without names, beside
        // the table that names them.
        QVariantList values;
        for (const Column &column : table.columns)
            values << header.value(column.name);
        headers << values;
    }
    return Rows(table, headers);
}

// The index gives positions in m_rows. Both are const and made from the same rows, so the
// positions stay valid. Values in above go in the order of the columns given to the constructor;
// no match gives an empty list.
QList<Row> RowsBelow::of(const QVariantList &above) const
{
    QList<Row> rows;
    for (const int i : m_index.find(above))
        rows << m_rows[i];
    return rows;
}

void printTitle(Report &out, const QString &title, const QString &subject)
{
    // Read once for both texts, so that date and time can't fall on different sides of midnight.
    const QDateTime now = CurrentDT();
    out.section(numberedPages(subject));
    out.row({{{}, title, 1, Report::Title | Report::Open},
        {{}, texts("CAP_PRINTED", now.toString("yyyy/MM/dd"), now.toString("hh:mm:ss")), 0, Report::Open}});
}

void printHead(Report &out, const char *messageType, const Row &message, const QString &subject)
{
    printTitle(out, texts("CAP_TITLE", aVexo_common->GetMsgName(messageType)),
        subject.isEmpty() ? messageTitle(messageType, message) : subject);
}

// TXPRT_MODE and ACTEST may be missing from a message's table: then the reference gets a general
// caption and the date's caption says neither estimated nor actual. IO_BOUND is read without such
// a check.
VoyageWords::VoyageWords(const Row &message)
{
    const QString code = message.has("TXPRT_MODE") ? message.text("TXPRT_MODE") : QString();
    reference = texts(
        message.has("TXPRT_MODE") ? byVehicle(code, "CAP_VOYAGE", "CAP_TRAIN", "CAP_FLIGHT", "CAP_MREF_NO") : "CAP_ANY_VOYAGE");
    mode = aVexo_common->GetTxprtText(code);
    bound = aVexo_common->GetIOBoundText(message.text("IO_BOUND"));
    // Whatever isn't "O", an empty bound included, is worded as an arrival.
    date = texts(message.text("IO_BOUND") == "O" ? "CAP_DEPARTURE" : "CAP_ARRIVAL");
    const QString certainty = message.has("ACTEST") ? message.text("ACTEST") : QString();
    // Wraps the caption chosen above, so that has to be set first: "E" puts the arrival or
    // departure caption into CAP_ESTIMATED. Other values leave it as it is.
    if (certainty == "E" || certainty == "A")
        date = texts(certainty == "E" ? "CAP_ESTIMATED" : "CAP_ACTUAL", date);
}

// date is the name of a column, not a value; its caption still follows from IO_BOUND and ACTEST.
void printVoyage(Report &out, const Row &message, const char *date, TDTType kind)
{
    const VoyageWords words(message);
    QList<Report::Cell> boxes {{words.reference, message.text("MFT_REF_NO")}};
    if (message.has("TXPRT_MODE"))
        boxes << Report::Cell {texts("CAP_TXPRT_MODE"), words.mode};
    out.row(boxes << Report::Cell {texts("CAP_IO_BOUND"), words.bound}
                  << Report::Cell {words.date, dateWithHint(message.value(date), kind), 1.2});
}

void printVessel(Report &out, const Row &message)
{
    QList<Report::Cell> boxes;
    if (const QString id = message.text("VESSEL_ID"); !id.isEmpty())
        boxes << Report::Cell {texts("CAP_VESSEL_ID"), id};
    const QString name = message.text("VESSEL_NAME"), sign = message.text("CALL_SIGN");
    // Name and call sign go together: when one is filled, both boxes are printed, the other one
    // empty. The id stands or falls by itself.
    if (!name.isEmpty() || !sign.isEmpty())
        boxes << Report::Cell {texts("CAP_VESSEL_NAME"), name, 2} << Report::Cell {texts("CAP_CALL_SIGN"), sign};
    if (!boxes.isEmpty())
        out.row(boxes);
}

QString linesOf(const Row &row, const QString &column)
{
    QStringList lines;
    for (int i = 1; i <= 4; ++i)
        lines << row.text(column + QString::number(i));
    while (!lines.isEmpty() && lines.last().isEmpty())
        lines.removeLast();
    return lines.join('\n');
}

void printBillReferences(Report &out, const Row &row)
{
    const QStringList references {row.text("MASTER_REF"), row.text("HSE_REF1"), row.text("HSE_REF2"), row.text("HSE_REF3"),
        row.text("HSE_REF4"), row.text("HSE_REF5")};
    const QStringList captions {texts("CAP_MASTER_REF"), texts("CAP_HSE_REF1"), texts("CAP_HSE_REF2"), texts("CAP_HSE_REF3"),
        texts("CAP_HSE_REF4"), texts("CAP_HSE_REF5")};
    // Walks both lists in step, two at a time, so they need the same order and an even length. If
    // only HSE_REF3 is filled, the second pair alone is printed, with an empty box on its left.
    for (int i = 0; i < references.size(); i += 2)
        if (!references[i].isEmpty() || !references[i + 1].isEmpty())
            out.row({ifFilled(captions[i], references[i]), ifFilled(captions[i + 1], references[i + 1])});
}

void printCarrier(Report &out, const Row &message)
{
    out.heading(texts("CAP_CARRIER"));
    QList<Report::Cell> boxes {{texts("CAP_NAME"), message.text("CR_NAME")}, {texts("CAP_ADDRESS"), linesOf(message, "CR_ADDR")}};
    if (message.has("CR_BRNO"))
        boxes.prepend({texts("CAP_BRNO"), message.text("CR_BRNO"), 0.5});
    out.row(boxes);
}

void printOfficer(Report &out, const QString &heading, const Row &message)
{
    out.heading(heading);
    // Chosen by which column the table has, not by which is filled: an empty OFFICER_TEL is
    // printed empty and doesn't fall back to the next one.
    const char *phone = message.has("OFFICER_TEL") ? "OFFICER_TEL"
        : message.has("OFFICER_PHONE")             ? "OFFICER_PHONE"
                                                   : "CONTACT_TEL";
    out.row({{texts("CAP_OFFICER_NAME"), message.text("OFFICER_NAME")},
        {texts("CAP_OFFICER_TITLE"), message.text("OFFICER_TITLE")}, {texts("CAP_TEL"), message.text(phone)}});
    QList<Report::Cell> office {{texts("CAP_OFFICE_NAME"), message.text("OFFICE_NAME")}};
    if (message.has("DEPT_NAME"))
        office << Report::Cell {texts("CAP_DEPT_NAME"), message.text("DEPT_NAME")};
    out.row(office);
    // The fax column decides for the address too: a table without CONTACT_FAX gets neither.
    if (message.has("CONTACT_FAX"))
        out.row({{texts("CAP_ADDRESS"), linesOf(message, "CONTACT_ADDR"), 2}, {texts("CAP_FAX"), message.text("CONTACT_FAX")}});
}

void printEquipment(Report &out, const QList<Row> &equipment)
{
    if (!equipment.isEmpty())
        out.heading(texts("CAP_EQUIPMENT"));
    for (const Row &one : equipment)
        out.row({ifFilled(texts("CAP_CONTAINER_NO"), one.text("CONTAINER_NO")),
            ifFilled(texts("CAP_SEAL_NO"), one.text("SEAL_NO")), ifFilled(texts("CAP_WAGON_NO"), one.text("WAGON_NO"))});
}

QString withReminder(const QString &reference)
{
    // The fourth character tells: "XYZ0123" stays as it is, "XYZ1123" gets the reminder. The
    // length is tested first, as at(3) needs four characters.
    const bool reminder = reference.size() >= 4 && reference.at(3) != '0';
    return reminder ? reference + texts("CAP_REMINDER") : reference;
}

QString idTypeText(const QString &code)
{
    return code == "BR" ? texts("CAP_IDTYPE_BR")
        : code == "HK"  ? texts("CAP_IDTYPE_HK")
        : code == "PS"  ? texts("CAP_IDTYPE_PS")
        : code == "TD"  ? texts("CAP_IDTYPE_TD")
        : code == "OT"  ? texts("CAP_IDTYPE_OT")
                        : QString();
}

QString statementText(const QString &code)
{
    const QString department = code == "1" ? texts("CAP_DEPT1") : code == "2" ? texts("CAP_DEPT2") : QString();
    // trimmed() takes away the line break when the statement or the department is empty, as the
    // department is for codes other than 1 and 2.
    return (aVexo_common->GetStatementText(code) + "\n" + department).trimmed();
}

// The cell itself remains, so its neighbours keep their places in the row; printFilled leaves out
// the whole row instead.
Report::Cell ifFilled(const QString &caption, const QString &text)
{
    return {text.isEmpty() ? QString() : caption, text};
}

void printFilled(Report &out, const QString &caption, const QString &text)
{
    if (!text.isEmpty())
        out.row({{caption, text}});
}
