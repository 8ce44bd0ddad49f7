// What a carrier writes, but for manifests and empty containers.

#include "vexo/reports/reports.h"
#include "vexo/reports/vexo_RptCommon.h"

namespace {

const Texts texts("vexo_RptCommon.lng");

// A response answers a message of one of three kinds, which it quotes.
struct Answered
{
    // The indicator is no text key but the value RESPONSE_IND has for this kind; printResponses
    // compares the two.
    const char *indicator, *caption, *note, *remarks; // text keys
    // The key column is matched with the response's REF_NO, and the text column holds the words
    // that are quoted.
    const char *table, *key, *text; // of the message, or of a query's items
};
// The first kind reads a table of items and may quote several rows for one reference; the other
// two read the table of the message itself. Since the indicators differ, a response fits one entry
// at most.
constexpr Answered answered[] {
    {"Q", "CAP_QUERY_REF", "CAP_REPLY_Q", "CAP_DETAIL_RMK", "M_GQRMKS", "QUERY_REF_NO", "REMARKS"},
    {"M", "CAP_DEMAND_NO", "CAP_REPLY_M", "CAP_DEMAND_RMK", "M_MD", "DEMAND_NO", "REMARKS"},
    {"O", "CAP_OMA_REF", "CAP_REPLY_O", "CAP_OMA_RMK", "M_OMA", "OMA_REF", "OMA_MSG"},
};

// An advice may be answered without a manifest: then the response says how things stand.
Report::Cell manifestOf(const Row &response)
{
    // The first letter of the status decides; whatever follows it is ignored.
    const QString umr = response.text("UMR"), status = response.text("SHIP_STATUS").left(1);
    // Outside the case of an advice without a manifest, the cell shows the UMR, or stays without a
    // caption when there is none.
    if (!umr.isEmpty() || response.text("RESPONSE_IND") != "O")
        return {umr.isEmpty() ? QString() : texts("CAP_UMR"), umr};
    // A status with another letter, or none, leaves the caption with an empty text.
    return {texts("CAP_SHIP_IND"),
        status == "N"       ? texts("CAP_SHIP_N")
            : status == "C" ? texts("CAP_SHIP_C")
            : status == "F" ? texts("CAP_SHIP_F")
                            : QString()};
}

// Quotes the message that is answered and puts the answers below it. For a query the two are
// paired by item number; for the other kinds the quoted text comes first and the answers after it.
void printResponse(Report &out, const Row &response, const Answered &message)
{
    printHead(out, "EMQR01", response);
    out.row({{texts(message.caption), response.text("REF_NO")}, {{}, texts(message.note)}});
    out.row({{texts("CAP_SENDER"), aVexo_common->GetCmpyName(response.text("SID"))}, manifestOf(response)});

    // The sender of the response is the one who received the message, so its SID is looked up in
    // the RID column.
    const Rows quoted = selectRows(message.table, {{"RID", response.value("SID")}, {message.key, response.value("REF_NO")}});
    const Rows answers = selectRows("M_QRDTL", MessageKey::of("EMQR01", response).where(), "QUERY_ITEMNO");
    const RowIndex answerTo(answers, {"QUERY_ITEMNO"});
    // Tested on the indicator's first character; it decides on the item headings and on where the
    // answers go.
    const bool items = *message.indicator == 'Q'; // each with an answer of its own
    for (const Row one : quoted) {
        if (items)
            out.heading(texts("CAP_QUERY_ITEM", one.text("QUERY_ITEMNO")), Report::Bold | Report::Shaded);
        out.row({{texts(message.remarks), one.text(message.text)}});
        if (items)
            out.row({{texts("CAP_RESPONSE"), answerTo.first({one.value("QUERY_ITEMNO")}).text("QRY_RESPONSE")}});
    }
    // Item numbers whose answers were printed above. The list stays empty for demands and advices,
    // whose answers are therefore all printed in the loop below.
    const QVariantList printed = items ? quoted.values("QUERY_ITEMNO") : QVariantList();
    for (const Row answer : answers) {
        const QVariant number = answer.value("QUERY_ITEMNO");
        // With items 1 and 2 quoted and answers to 1, 2 and 3, the first two are skipped here and
        // the third gets a heading of its own.
        if (printed.contains(number))
            continue;
        if (items) // its query was archived or deleted
            out.heading(texts("CAP_QUERY_ITEM", number), Report::Bold | Report::Shaded);
        out.row({{texts("CAP_RESPONSE"), answer.text("QRY_RESPONSE")}});
    }
    out.heading(texts("CAP_CONTACT"));
    out.row({{texts("CAP_NAME"), response.text("CONTACT_PERSON")}, {texts("CAP_TEL"), response.text("CONTACT_TEL")}});
}

// The number is the suffix of the column names: "2" reads CR_CONTACT2, CR_TITLE2, CR_TEL2 and
// CR_FAX2.
void printContact(Report &out, const QString &heading, const Row &carrier, const QString &number)
{
    const QStringList values {carrier.text("CR_CONTACT" + number), carrier.text("CR_TITLE" + number),
        carrier.text("CR_TEL" + number), carrier.text("CR_FAX" + number)};
    // The first contact is printed even when blank, a further one only when at least one of its
    // four fields is filled.
    if (number != "1" && values.join("").isEmpty())
        return;
    out.heading(heading, Report::Bold);
    out.row({{texts("CAP_NAME"), values[0]}, {texts("CAP_TITLE_OF"), values[1]}, {texts("CAP_TEL"), values[2]},
        {texts("CAP_FAX"), values[3]}});
}

void printAgent(Report &out, const Row &agent)
{
    // For a permanent agent the start and end dates are not shown, even if the row has them.
    const bool permanent = agent.toBool("PERMANENT_AGENT");
    out.heading(texts("CAP_AGENT"), Report::Bold | Report::Shaded);
    out.row({{texts("CAP_AGENT_NAME"), agent.text("AGENT_NAME")},
        {texts("CAP_VALID"),
            permanent ? texts("CAP_PERM")
                      : texts("CAP_FROM_TO", PrintDateTime(agent.value("START_DATE")), PrintDateTime(agent.value("END_DATE")))}});
    out.row({{texts("CAP_AGENT_ID"), agent.text("AGENT_ID")}, {texts("CAP_IDTYPE"), idTypeText(agent.text("AGENT_IDTYPE"))},
        {texts("CAP_CONTACT_NAME"), agent.text("AGENT_CONTACT_NAME")}});
    out.row({{texts("CAP_ADDRESS"), linesOf(agent, "AGENT_ADDR"), 2}, {texts("CAP_TEL"), agent.text("AGENT_TEL")}});
    out.row({{texts("CAP_REMARKS"), agent.text("REMARKS")}});
    const VoyageWords words(agent);
    out.row({{words.reference, agent.text("MFT_REF_NO")}, {texts("CAP_IO_BOUND"), words.bound},
        {texts("CAP_TXPRT_MODE"), words.mode}});
    // No vessel for modes "2" and "4", the codes that printCarriers pairs with rail and air. An
    // empty mode does print it.
    if (const QString mode = agent.text("TXPRT_MODE"); mode != "2" && mode != "4")
        printVessel(out, agent);
}

// Two in a line, by their number.
void printBills(Report &out, const QList<Row> &bills, const QString &mode)
{
    // The caption depends on the mode of transport, so one list serves for whatever kind of
    // reference the mode uses.
    const char *caption = byVehicle(mode, "CAP_BILL", "CAP_CARGO", "CAP_AIR_WB", "CAP_MAS_REF");
    if (!bills.isEmpty())
        out.heading(texts("CAP_DELETED_BILLS"));
    // Three bills make two lines: 1 and 2, then 3 beside an empty cell.
    for (qsizetype i = 0; i < bills.size(); i += 2) {
        const auto box = [&](qsizetype at) -> Report::Cell {
            // Positions count from 0 and the printed numbers from 1.
            return {texts(caption, int(at + 1)), bills[at].text("MASTER_REF")};
        };
        // The second bill is looked up only if there is one. Otherwise an open cell without text
        // takes its place, so that the last bill doesn't stretch over the whole line.
        out.row({box(i), i + 1 < bills.size() ? box(i + 1) : Report::Cell {{}, {}, 1, Report::Open}});
    }
}

}

void printResponses(Report &out, const Rows &responses)
{
    for (const Row response : responses)
        for (const Answered &message : answered)
            if (response.text("RESPONSE_IND") == QLatin1String(message.indicator))
                printResponse(out, response, message);
}

void printAcknowledgements(Report &out, const Rows &acknowledgements)
{
    for (const Row one : acknowledgements) {
        printHead(out, "EMDR01", one);
        // Put together from two columns, and used only if the date is filled; a row without
        // ACK_DATE says that it is not acknowledged, whatever its time column holds.
        const QString when = PrintDateTime(one.value("ACK_DATE")) + " " + PrintDateTime(one.value("ACK_TIME"), dtTime);
        out.row({{texts("CAP_DN_REFNO"), one.text("REF_NO")},
            {texts("CAP_ACKNOWLEDGED"), one.isNull("ACK_DATE") ? texts("CAP_NOT_ACK") : when + " (YYYY/MM/DD hh:mm)"}});
        out.heading(texts("CAP_CONTACT"));
        out.row({{texts("CAP_ID"), one.text("CR_ID")}, {texts("CAP_IDTYPE"), idTypeText(one.text("CR_IDTYPE"))},
            {texts("CAP_BRNO"), one.text("CR_BRNO")}});
        out.row({{texts("CAP_NAME"), one.text("CR_NAME")}, {texts("CAP_CONTACT_PERSON"), one.text("CR_CONTACT")},
            {texts("CAP_TEL"), one.text("CR_TEL")}});
        out.row({{texts("CAP_REMARKS"), one.text("REMARKS")}});
    }
}

void printCarriers(Report &out, const Rows &carriers)
{
    // The agents of all carriers are read at once and in the order of their item numbers, then
    // handed out by SID in the loop.
    const RowsBelow agents(selectRows("M_AGENT", Where().in("SID", carriers.values("SID")), "AGENT_ITEM"), {"SID"});
    for (const Row carrier : carriers) {
        printHead(out, "EMCI01", carrier);
        out.heading(texts("CAP_GENERAL"));
        out.row({{texts("CAP_SID"), carrier.text("SID")}, {texts("CAP_EMAIL"), carrier.text("CR_EMAIL")}});
        out.row({{texts("CAP_ENGLISH_NAME"), carrier.text("CR_NAME")}, {texts("CAP_CHINESE_NAME"), carrier.text("CR_CNAME")}});
        out.row({{texts("CAP_CARRIER_ID"), carrier.text("CR_ID")}, {texts("CAP_IDTYPE"), idTypeText(carrier.text("CR_IDTYPE"))},
            {texts("CAP_BRNO"), carrier.text("CR_BRNO")}});
        out.row({{texts("CAP_ADDRESS"), linesOf(carrier, "CR_ADDR")}});
        // The caption takes the first cell of the line, and the four modes follow as boxes.
        QList<Report::Cell> modes {{{}, texts("CAP_TXPRT_MODE"), 1.4, Report::Bold}};
        for (const auto &[column, code] :
            {std::pair {"OCEAN_MODE", "1"}, {"RIVER_MODE", "8"}, {"AIR_MODE", "4"}, {"RAIL_MODE", "2"}})
            modes << Report::Cell {
                {}, aVexo_common->GetTxprtText(code), 1, carrier.toBool(column) ? Report::Ticked : Report::Tick};
        out.row(modes);
        out.heading(texts("CAP_CARRIER_CODES"), Report::Bold);
        out.row({{texts("CAP_MD_CODE"), carrier.text("MD_CR_CODE")}, {texts("CAP_AA_CODE"), carrier.text("AA_CR_CODE")},
            {texts("CAP_KCRC_CODE"), carrier.text("KCRC_CR_CODE")}});
        out.row({{texts("CAP_REMARKS"), carrier.text("CR_REMARKS")}});
        printContact(out, texts("CAP_CONTACT1"), carrier, "1");
        printContact(out, texts("CAP_CONTACT2"), carrier, "2");
        // The agents come last, after both contacts; a carrier without agents ends there.
        for (const Row &agent : agents.of({carrier.value("SID")}))
            printAgent(out, agent);
    }
}

void printDeletions(Report &out, const Rows &deletions)
{
    // Found by the deletion's ID and sorted by MASTER_ID, which settles the numbers that
    // printBills gives them.
    const RowsBelow bills(selectRows("DELTA_MASTER", Where().in("ID", deletions.values("ID")), "MASTER_ID"), {"ID"});
    for (const Row deletion : deletions) {
        printHead(out, "EMDL01", deletion);
        out.row({{texts("CAP_UMR"), deletion.text("UMR")}, {texts("CAP_VERSION"), deletion.text("VERSION")},
            {texts("CAP_MSN"), deletion.text("SEQUENCE")},
            {texts("CAP_STATEMENT"), statementText(deletion.text("STATEMENT")), 3}});
        out.heading(texts("CAP_CARRIER"));
        out.row({{texts("CAP_CARRIER_NAME"), aVexo_common->GetCmpyName(deletion.text("SID")), 2},
            {texts("CAP_CARRIER_ID"), deletion.text("SID")}, {texts("CAP_BRNO"), deletion.text("CR_BR")}});
        printVoyage(out, deletion);
        printVessel(out, deletion);
        // The mode goes along because it decides how the bills are captioned. Without bills
        // nothing is added, not even the heading.
        printBills(out, bills.of({deletion.value("ID")}), deletion.text("TXPRT_MODE"));
    }
}
