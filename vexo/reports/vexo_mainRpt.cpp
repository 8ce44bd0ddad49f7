/*
 * Lays out a cargo manifest or an empty-container message as headings and rows of a Report, or
 * prints plain lists of its licence or permit numbers. printManifest() makes one ManifestReport:
 * its constructor reads the header and the rows of bills, consignments, cargo and papers, and
 * run() then writes the parts from top to bottom. Bills enclose consignments and consignments
 * enclose cargo items, each level found in the rows already read by the key of the level above.
 * ManifestPrint::rows() decides for these reads whether live or stored tables are used and whether
 * one bill is enough. Most differences between the two messages hang on the flag "full", and many
 * others on the transport mode.
 */
#include "vexo/reports/vexo_mainRpt.h"
#include "commkit/progress.h"
#include "vexo/message/msgsubject.h"
#include "vexo/reports/vexo_RptCommon.h"
#include "vexo_comm/codes.h"

namespace {

// Captions return with every consignment: each is looked up once.
class ReportTexts
{
public:
    explicit ReportTexts(const char *file) : m_texts(file) { }
    // The result refers into the hash, where a later lookup may insert and move entries: copy it
    // to keep it.
    const QString &operator()(const char *key)
    {
        QString &text = m_known[key];
        // A new entry is a null string, which marks it as not looked up yet. A text that is empty
        // but not null counts as known.
        if (text.isNull())
            text = m_texts(key);
        return text;
    }

private:
    const Texts m_texts;
    // Keyed by the address of the key and not by its characters, so pass string literals only. A
    // buffer filled with another key at the same address would get the old text.
    QHash<const void *, QString> m_known;
};

// The same manifest is printed again after each amendment.
QString footOf(const ManifestPrint &what, const Row &cm)
{
    static const Texts texts("vexo_mainRpt.lng");
    const QString title = messageTitle(what.message.type, cm);
    return messageType(what.message.type).sharesTables() ? title : texts("CAP_FOOT", title, cm.text("VERSION")); // has it already
}

// Code "AB" with text "Crate" gives "AB - Crate"; a code without a text stands alone, with no dash
// behind it.
QString withText(const QString &code, const QString &text)
{
    return text.isEmpty() ? code : code + " - " + text;
}

using Cell = Report::Cell;
using Cells = QList<Report::Cell>;
using Words = QList<std::pair<const char *, const char *>>; // codes and text keys

// Used for the DC_TYPE of a cargo item and for the CLASS of stores. stores() goes through H, L, T
// and M only, so N can appear with cargo alone.
const Words dutiable {
    {"H", "CAP_DCTYPE_H"}, {"L", "CAP_DCTYPE_L"}, {"T", "CAP_DCTYPE_T"}, {"M", "CAP_DCTYPE_M"}, {"N", "CAP_DCTYPE_N"}};

// Made for one printing: the rows are read once, in the constructor. The Report is held by
// reference and must outlive it.
class ManifestReport
{
public:
    ManifestReport(Report &report, const ManifestPrint &print);
    bool run(); // false once the user has stopped it

private:
    void readPorts();
    void head();
    void carrier();
    void transport();
    void references();
    void bill(const Row &bill);
    void consignment(const Row &row, const Row &bill);
    void houseBills(const Row &row, const QString &consolidation);
    void parties(const Row &row);
    bool party(const Row &row, const QString &prefix, const char *heading, const Cells &contact = {});
    void goods(const Row &row);
    void cargo(const Row &item);
    void documents(const Row &item);
    void lists();
    void forwarders();
    void containers();
    void terminals();
    void stores(const char *status, const char *heading, const QString &declaration);

    QString word(const Row &row, const char *column, const Words &words); // for a code, if it is one of these
    QString answer(const Row &row, const char *column, const char *yes, const char *no); // to a question that may be open
    Cell port(const Row &row, const QString &prefix, const char *caption);
    Cell measure(const Row &row, const QString &column, const char *units, const char *caption);

    // The members from here on are initialised in the order in which they stand, whatever the
    // constructor's list says. "cm" must precede "mode", and "texts" and "m_bills" must precede
    // "m_progress", which takes a caption and a count from them.
    Report &out;
    const ManifestPrint what;
    ReportTexts texts {"vexo_mainRpt.lng"};
    const bool full; // a manifest; an empty-container message has fewer parts
    const Row cm;
    const QString mode;
    const Rows m_bills;
    Progress m_progress; // begins before the rest is read
    const RowsBelow m_consignments, m_cargo, m_permits, m_documents, m_equipment;
};

// documents() puts its values in this same order; change both together, or items lose their
// permits, documents and equipment.
const QList<ColumnName> itemKey {"MASTER_ID", "CON_ID", "CARGO_ID"};

// Any type other than EMCM01 is treated as an empty-container message. The progress has as many
// steps as there are bills, and run() takes one for each.
ManifestReport::ManifestReport(Report &report, const ManifestPrint &print)
    : out(report), what(print), full(print.message.type == "EMCM01"), cm(print.header()), mode(cm.text("TXPRT_MODE")),
      m_bills(print.rows("MASTER")), m_progress(texts("CAP_PREPARING"), m_bills.size()),
      m_consignments(print.rows("CNSGNT"), {"MASTER_ID"}), m_cargo(print.rows("CARGO"), {"MASTER_ID", "CON_ID"}),
      m_permits(print.rows("DC"), itemKey), m_documents(print.rows("SD"), itemKey), m_equipment(print.rows("EQPT"), itemKey)
{ }

// Gathers the port codes of all consignments before port() needs their texts. The set drops
// duplicates: 200 consignments between the same two ports ask for two codes. The call at the end
// needs its "::", since the plain name would find this method, which takes no arguments.
void ManifestReport::readPorts()
{
    QSet<QString> codes;
    for (const Row row : m_consignments.all())
        for (const char *port : {"LOAD_PORT", "REP_PORT", "DSCRG_PORT", "DEST_PORT"})
            if (const QString code = row.text(port); !code.isEmpty())
                codes << code;
    ::readPorts(codes.values(), mode == "4");
}

// The order of the calls is the order on paper. When the user stops, the parts written so far stay
// in the report and the lists are left out.
bool ManifestReport::run()
{
    readPorts(); // with one statement
    printHead(out, full ? "EMCM01" : "EMMT01", cm, footOf(what, cm));
    head();
    if (full)
        carrier();
    transport();
    references();
    for (const Row row : m_bills) {
        // Asked before the bill is written, so a stop never leaves half a bill.
        if (!m_progress.step())
            return false;
        bill(row);
    }
    lists();
    return true;
}

// What belongs to the whole manifest.
void ManifestReport::lists()
{
    // These lists depend on what the user chose to print. An empty-container message has at most
    // the first two of them.
    if (what.forwarders)
        forwarders();
    if (what.containers)
        containers();
    if (!full)
        return;
    if (what.terminals)
        terminals();
    // Stores without a declaration are printed too, unless the statement is "1" or the mode is
    // "2". With statement "1" and only STORE_HELD_DECLARE set, the held stores are printed and the
    // loaded ones are not.
    const bool always = cm.text("STATEMENT") != "1" && mode != "2";
    // An IO_BOUND other than "O", even an empty one, takes the CAP_DSH_I text. An undeclared list
    // passes an empty declaration, for which stores() prints no row.
    if (const bool declared = cm.toBool("STORE_HELD_DECLARE"); what.stores && (always || declared))
        stores("S", "CAP_STORES_HELD", declared ? texts(cm.text("IO_BOUND") == "O" ? "CAP_DSH_O" : "CAP_DSH_I") : QString());
    if (const bool declared = cm.toBool("STORE_LOAD_DECLARE"); what.stores && (always || declared))
        stores("E", "CAP_STORES_LOAD", declared ? texts("CAP_DSL") : QString());
    if (const QString code = cm.text("DECLARE_CODE"); !code.isEmpty()) {
        out.heading(texts("CAP_DECLARATION"));
        out.row({{{}, withText(code, codeText("DECLARATION", code))}});
    }
}

void ManifestReport::head()
{
    const QString umr = cm.text("UMR"), statement = statementText(cm.text("STATEMENT"));
    if (full) {
        out.row({{texts("CAP_UMR"), umr, 1.2, Report::Bold}, {texts("CAP_VERSION"), cm.text("VERSION"), 0.6},
            {texts("CAP_STATEMENT"), statement, 2}});
        return;
    }
    // The other reference goes in brackets on a second line, but only when it differs: "A1" with
    // "B2" prints "A1" above "(B2)", while "A1" with "A1" or with nothing prints "A1".
    const QString other = cm.text("ASSN_UMR");
    out.row({{texts("CAP_UMR"), other.isEmpty() || other == umr ? umr : umr + "\n(" + other + ")", 1.2, Report::Bold},
        {texts("CAP_VERSION"), cm.text("VERSION"), 0.6}, {texts("CAP_MSN"), cm.text("SEQUENCE"), 0.6},
        {texts("CAP_CARRIER_BR"), cm.text("CR_BR")}, {texts("CAP_STATEMENT"), statement, 1.4}});
}

void ManifestReport::carrier()
{
    out.heading(texts("CAP_CARRIER"));
    out.row({{texts("CAP_CARRIER_ID"), cm.text("CR_ID")}, {texts("CAP_IDTYPE"), idTypeText(cm.text("CR_IDTYPE"))},
        {texts("CAP_BRNO"), cm.text("CR_BRNO")}});
    out.row({{texts("CAP_NAME"), cm.text("CR_NAME")}, {texts("CAP_ADDRESS"), linesOf(cm, "CR_ADDR")}});
    // Trimming removes the line break that a missing first or second contact would leave as an
    // empty line.
    out.row({{texts("CAP_TEL"), cm.text("CR_TEL")}, {texts("CAP_FAX"), cm.text("CR_FAX")},
        {texts("CAP_CONTACT"), (cm.text("CR_CONTACT1") + "\n" + cm.text("CR_CONTACT2")).trimmed()}});
}

void ManifestReport::transport()
{
    out.heading(texts("CAP_TRANSPORT"));
    printVoyage(out, cm);
    // Mode "4" has no vessel row at all, and mode "2" has one only in an empty-container message.
    if (mode != "4" && (mode != "2" || !full)) {
        Cells vessel {{texts("CAP_VESSEL_NAME"), cm.text("VESSEL_NAME")}, {texts("CAP_CALL_SIGN"), cm.text("CALL_SIGN")},
            {texts("CAP_VESSEL_ID"), cm.text("VESSEL_ID")}};
        // The condition is "full" and not the type, so a manifest keeps this box even when its
        // type is empty. For the other message the column isn't read.
        if (const QString type = full ? cm.text("VESSEL_TYPE") : QString(); full)
            vessel << Cell {texts("CAP_VESSEL_TYPE"), withText(type, codeText("VESSEL_TYPE", type))};
        out.row(vessel);
    }
    if (!full)
        return;
    // The member itself is passed, not a copy: port() knows the header by its address.
    out.row({port(cm, "LST", "CAP_LST_PORT"), port(cm, "NXT", "CAP_NXT_PORT")});
    out.row({{texts("CAP_GLOBAL_RMK"), cm.text("REMARKS")}});
    if (!isShip(mode) && mode != "4")
        out.row({{texts("CAP_EMPTY_WAGON"), cm.text("EMPTY_WAGON")}});
}

void ManifestReport::references()
{
    // Answers are grouped by the reference that they belong to, so that each can be nested below
    // its own row further down.
    const RowsBelow answers(what.rows("QRYDTL"), {"QUERY_REF_NO"});
    const Rows references = what.rows("REF");
    if (!references.isEmpty())
        out.heading(texts("CAP_REFERENCES"));
    for (const Row one : references) {
        // One code chooses two texts: "Q" gives CAP_QUERY as the kind and CAP_QUERY_REF as the
        // caption of the number. With an unknown code both are empty, but the number is still
        // printed.
        out.row({{texts("CAP_RESPONSE_IND"), word(one, "RESPONSE_IND", {{"Q", "CAP_QUERY"}, {"M", "CAP_MD"}, {"O", "CAP_OMA"}})},
            {word(one, "RESPONSE_IND", {{"Q", "CAP_QUERY_REF"}, {"M", "CAP_MD_REF"}, {"O", "CAP_OMA_REF"}}),
                one.text("REF_NO")}});
        out.nest([&] {
            for (const Row &answer : answers.of({one.value("REF_NO")}))
                out.row({{texts("CAP_ITEM_NO"), answer.text("QUERY_ITEMNO"), 0.15},
                    {texts("CAP_RESPONSE"), answer.text("RESPONSE")}});
        });
    }
}

void ManifestReport::bill(const Row &bill)
{
    // The column is asked for first, and its value is read only from rows that have it. A deleted
    // bill is only marked in its title; its consignments are printed like those of the others.
    const bool deleted = bill.has("AMEND_IND") && bill.text("AMEND_IND") == "D";
    const QString title =
        texts("CAP_MASTER_REF") + " " + bill.text("MASTER_REF") + (deleted ? " " + texts("CAP_DELETED") : QString());
    out.heading(title, Report::Heading | Report::Shaded);
    // The part shipment box stays in the row but is left empty in an empty-container message,
    // except in mode "4". The traffic box, in contrast, is not added at all in modes "2" and "4".
    Cells boxes {{texts("CAP_CONSOLIDATION"), answer(bill, "CONSOLIDATION", "CAP_CONSOLIDATED", "CAP_NON_CONSOLIDATED")},
        {texts("CAP_PART_SHIPMENT"),
            full || mode == "4" ? answer(bill, "PART_SHIPMENT", "CAP_PART", "CAP_NON_PART") : QString()}};
    if (mode != "2" && mode != "4")
        boxes << Cell {texts("CAP_TRAFFIC"), bill.text("TRAFFIC")};
    out.headingRow(boxes);
    out.headingRow({{texts("CAP_REMARKS"), bill.text("REMARKS")}});
    out.nest(
        [&] {
            for (const Row &row : m_consignments.of({bill.value("MASTER_ID")}))
                consignment(row, bill);
        },
        title + " " + texts("CAP_GOES_ON"));
}

// Needs the bill as well, because whether house bills are to be expected is said there and not in
// the consignment. The cargo items are found by bill and consignment together, in the order of the
// columns given in the constructor.
void ManifestReport::consignment(const Row &row, const Row &bill)
{
    out.heading(texts("CAP_CONSIGNMENT"));
    houseBills(row, bill.text("CONSOLIDATION"));
    parties(row);
    out.row({port(row, "LOAD", "CAP_LOAD_PORT"), port(row, "REP", "CAP_REP_PORT")});
    out.row({port(row, "DSCRG", "CAP_DSCRG_PORT"), port(row, "DEST", "CAP_DEST_PORT")});
    goods(row);
    out.nest([&] {
        for (const Row &one : m_cargo.of({row.value("MASTER_ID"), row.value("CON_ID")}))
            cargo(one);
    });
}

void ManifestReport::houseBills(const Row &row, const QString &consolidation)
{
    // The columns and captions of one house bill stand side by side, so a row can't pair a
    // reference with the forwarder of another.
    static constexpr struct
    {
        const char *reference, *forwarder, *referenceCaption, *forwarderCaption;
    } houses[] {{"HSE_REF1", "FWDR1", "CAP_HSE_REF1", "CAP_FWDR1"}, {"HSE_REF2", "FWDR2", "CAP_HSE_REF2", "CAP_FWDR2"},
        {"HSE_REF3", "FWDR3", "CAP_HSE_REF3", "CAP_FWDR3"}, {"HSE_REF4", "FWDR4", "CAP_HSE_REF4", "CAP_FWDR4"},
        {"HSE_REF5", "FWDR5", "CAP_HSE_REF5", "CAP_FWDR5"}};
    // Tells after the loop whether a line saying that there are no references is due.
    bool any = false;
    for (const auto &house : houses) {
        const QString reference = row.text(house.reference), forwarder = row.text(house.forwarder);
        // An empty-container message lists all five, unless its bill has none.
        if (full ? reference.isEmpty() && forwarder.isEmpty() : consolidation == "False")
            continue;
        any = true;
        out.row({{texts(house.referenceCaption), reference}, {texts(house.forwarderCaption), forwarder}});
    }
    // Only a manifest says so, and only when its bill isn't marked as non-consolidated. References
    // that are filled in are printed by a manifest whatever the bill says.
    if (!any && full && consolidation != "False")
        out.row({{{}, texts("CAP_NO_HSE_REF")}});
}

// False when the manifest says nothing of this party; an empty-container message prints all of them.
bool ManifestReport::party(const Row &row, const QString &prefix, const char *heading, const Cells &contact)
{
    // The prefix chooses the columns: "NP1" reads NP1_NAME, the address lines that begin with
    // NP1_ADDR, and NP1_COUNTRY.
    const QString name = row.text(prefix + "_NAME"), address = linesOf(row, prefix + "_ADDR"),
                  country = row.text(prefix + "_COUNTRY");
    // The contact boxes count as well: a notify party of which only a telephone number is known is
    // still printed.
    const auto filled = [](const Cell &cell) { return !cell.text.isEmpty(); };
    if (full && (name + address + country).isEmpty() && std::none_of(contact.begin(), contact.end(), filled))
        return false;
    out.heading(texts(heading), Report::Bold);
    out.row(
        Cells {{texts("CAP_NAME"), name, 1.5}, {texts("CAP_ADDRESS"), address, 1.5}, {texts("CAP_COUNTRY"), countryText(country)}}
        + contact);
    return true;
}

// Each missing party of a manifest gets a line that says so. For an empty-container message
// party() always returns true, so these lines never appear there.
void ManifestReport::parties(const Row &row)
{
    const auto none = [&](const char *what) { out.row({{{}, texts(what)}}); };
    if (!party(row, "CNOR", "CAP_CONSIGNOR"))
        none("CAP_NO_CONSIGNOR");
    if (!party(
            row, "CNEE", "CAP_CONSIGNEE", {{texts("CAP_TEL"), row.text("CNEE_TEL")}, {texts("CAP_BRNO"), row.text("CNEE_BRNO")}}))
        none("CAP_NO_CONSIGNEE");
    // One line covers all three notify parties, and is printed only when none of them is there.
    // The "|=" below calls party() each time; "||" would skip the remaining parties after the
    // first one found.
    bool notified = false;
    for (const auto &[prefix, heading] : {std::pair {"NP1", "CAP_NOTIFY1"}, {"NP2", "CAP_NOTIFY2"}, {"NP3", "CAP_NOTIFY3"}})
        notified |= party(row, prefix, heading,
            {{texts("CAP_CONTACT"), row.text(QString(prefix) + "_CONTACT")},
                {texts("CAP_TEL"), row.text(QString(prefix) + "_TEL")}});
    if (!notified)
        none("CAP_NO_NOTIFY");
}

void ManifestReport::goods(const Row &row)
{
    // Amount and unit are joined with a space and trimmed, so "100" without a currency prints as
    // "100" and an empty pair as nothing.
    out.row({{texts("CAP_CY_CFS"), word(row, "CY_CFS", {{"CY", "CAP_CY"}, {"CFS", "CAP_CFS"}})},
        {texts("CAP_GOODS_VALUE"), (row.text("GOODS_VALUE") + " " + row.text("CURRENCY")).trimmed()},
        {texts("CAP_CON_PKG"), row.text("CON_PKG")},
        {texts("CAP_CON_QTY"), (row.text("CON_QTY") + " " + row.text("CON_QTYUNIT")).trimmed()}});
    out.row({{texts("CAP_TXSHIPMENT"), answer(row, "TXSHIPMENT", "CAP_TRANSHIPMENT", "CAP_NON_TRANSHIPMENT")},
        {texts("CAP_FREIGHT"), word(row, "FREIGHT_CHARGE", {{"P", "CAP_PREPAID"}, {"C", "CAP_COLLECTED"}})},
        {texts("CAP_GODOWN"), row.text("GODOWN")}, measure(row, "CON_WGT", "MeasureCode:BW", "CAP_CON_WGT")});
    // The place may come with a description of its own in the row, so both are handed to
    // handlingText().
    const QString place = row.text("HDL_LOC");
    out.row({{texts("CAP_PREMISE"), row.text("PREMISE")},
        {texts("CAP_HDL_LOC"), withText(place, handlingText(place, row.text("HDL_LOC_DESC")))},
        {texts("CAP_HDL_REQ"),
            (word(row, "HDL_REQ", {{"H", "CAP_HDLREQUEST_H"}, {"T", "CAP_HDLREQUEST_T"}, {"O", "CAP_HDLREQUEST_O"}}) + "\n"
                + row.text("HDL_REQDESC"))
                .trimmed()}});
    out.row({{texts("CAP_CON_RMK"), row.text("REMARKS")}});
}

void ManifestReport::cargo(const Row &item)
{
    out.heading(texts("CAP_CARGO"));
    out.row({{texts("CAP_GOOD_DESC"), item.text("GOOD_DESC")}});
    // For two of the package codes the row's own description is printed instead of the text of the
    // code list: "9G" described as "Odd crate" prints "9G - Odd crate".
    const QString package = item.text("CAR_PKGTYPE");
    const bool described = package == "9G" || package == "NF";
    out.row({{texts("CAP_CONTAINERIZED_IND"), answer(item, "CONTAINERIZED", "CAP_CONTAINERIZED", "CAP_NON_CONTAINERIZED")},
        {texts("CAP_DC_TYPE"), word(item, "DC_TYPE", dutiable)},
        {texts("CAP_ARTICLE"), answer(item, "ARTICLE", "CAP_EXEMPTED", "CAP_NON_EXEMPTED")}});
    out.row({{texts("CAP_CAR_PKG"), item.text("CAR_PKG")},
        {texts("CAP_PKGTYPE"), withText(package, described ? item.text("CAR_PKGDESC") : codeText("PACKAGE", package)), 2}});
    out.row({{texts("CAP_MARKS"), item.text("MARKS_NOS")}});
    out.row({measure(item, "CAR_WGT", "MeasureCode:GW", "CAP_CAR_WGT"), measure(item, "CAR_VOL", "MeasureCode:GV", "CAP_CAR_VOL"),
        {texts("CAP_CAR_VOLTEU"), item.text("CAR_VOLTEU")},
        {texts("CAP_CAR_QTY"), (item.text("CAR_QTY") + " " + item.text("CAR_QTYUNIT")).trimmed()}});
    documents(item);
}

// Numbers of permits, licences and equipment, each kind in a column that is there when it has any.
void ManifestReport::documents(const Row &item)
{
    // The values must follow the order of itemKey.
    const QVariantList key {item.value("MASTER_ID"), item.value("CON_ID"), item.value("CARGO_ID")};
    Cells columns;
    // A column is added only if at least one of its numbers isn't empty. Empty numbers among
    // filled ones keep their line: "A1", "", "B2" takes three lines.
    const auto column = [&](const QList<Row> &rows, const char *name, const char *caption) {
        QStringList numbers;
        for (const Row &row : rows)
            numbers << row.text(name);
        if (!numbers.join("").isEmpty())
            columns << Cell {texts(caption), numbers.join('\n')};
    };
    const QList<Row> equipment = m_equipment.of(key);
    column(m_permits.of(key), "PERMIT_NO", "CAP_PERMITS");
    column(m_documents.of(key), "DOC_REF", "CAP_DOCUMENTS");
    column(equipment, "CONTAINER_NO", "CAP_CONTAINER_NO");
    column(equipment, "WAGON_NO", "CAP_WAGON_NO");
    if (!columns.isEmpty())
        out.row(columns);
}

// Reads its rows only when the list was chosen, and leaves out the heading when there are none, as
// containers() and terminals() do.
void ManifestReport::forwarders()
{
    const Rows rows = what.rows("FWDR");
    if (!rows.isEmpty())
        out.heading(texts("CAP_FORWARDERS"), Report::Heading | Report::Shaded);
    for (const Row one : rows) {
        out.row({{texts("CAP_FWDR_ID"), one.text("FWDR_ID")}, {texts("CAP_NAME"), one.text("FWDR_NAME"), 2}});
        out.row({{texts("CAP_ADDRESS"), linesOf(one, "FWDR_ADDR"), 2}, {texts("CAP_TEL"), one.text("FWDR_TEL"), 0.5},
            {texts("CAP_BRNO"), one.text("FWDR_BRNO"), 0.5}});
    }
}

void ManifestReport::containers()
{
    const Rows rows = what.rows("CNTNR");
    if (!rows.isEmpty())
        out.heading(texts("CAP_CONTAINERS"), Report::Heading | Report::Shaded);
    for (const Row one : rows) {
        // The unit is added only to a volume that is there: "2" becomes "2 TEU", and an empty one
        // stays empty.
        const QString volume = one.text("VOL_TEU");
        out.row({{texts("CAP_CONTAINER_NO"), one.text("CNTNR_NO"), 1.2}, {texts("CAP_SEAL_NO"), one.text("SEAL_NO"), 2.4},
            {texts("CAP_REFRIGERATOR"), answer(one, "REFRIGERATOR", "CAP_REFRIGERATED", "CAP_NON_REFRIGERATED"), 1.3},
            {texts("CAP_VOLUME"), volume.isEmpty() ? volume : volume + " TEU", 0.8},
            {texts("CAP_EMPTY_IND"), answer(one, "EMPTY", "CAP_EMPTY", "CAP_LOADED"), 0.9},
            {texts("CAP_TYPE"),
                word(one, "CNTNR_TYPE",
                    {{"1", "CAP_CNTRTYPE_1"}, {"2", "CAP_CNTRTYPE_2"}, {"3", "CAP_CNTRTYPE_3"}, {"4", "CAP_CNTRTYPE_4"}}),
                0.7},
            {texts("CAP_CNTNR_DESC"), one.text("CNTNR_DESC"), 1.4}});
    }
}

void ManifestReport::terminals()
{
    const Rows rows = what.rows("TRMNL");
    if (!rows.isEmpty())
        out.heading(texts("CAP_TERMINALS"), Report::Heading | Report::Shaded);
    for (const Row one : rows) {
        out.row({{texts("CAP_NAME"), one.text("TERMINAL_NAME")}, {texts("CAP_ADDRESS"), linesOf(one, "TERMINAL_ADDR")}});
        out.row({{texts("CAP_EDI_ADDR"), one.text("TERMINAL_EDI_ADDR")}, {texts("CAP_TEL"), one.text("TERMINAL_TEL")},
            {texts("CAP_PAGER"), one.text("TERMINAL_PAGER")}});
    }
}

// Called once for each status, "S" or "E". Without rows of that status nothing is printed, not
// even the declaration.
void ManifestReport::stores(const char *status, const char *heading, const QString &declaration)
{
    const RowsBelow ofClass(what.rows("STRDTL"), {"GOOD_STATUS", "CLASS"});
    // Only stores with status "E" get the permit and description boxes.
    const bool loaded = *status == 'E';
    bool first = true;
    // The classes come in this fixed order, whatever the order of the rows, and a class without
    // stores is skipped.
    for (const char *letter : {"H", "L", "T", "M"}) {
        const QList<Row> stores = ofClass.of({status, letter});
        if (stores.isEmpty())
            continue;
        // The heading waits for the first class that has stores, and the declaration follows it
        // once.
        if (first)
            out.heading(texts(heading), Report::Heading | Report::Shaded);
        if (first && !declaration.isEmpty())
            out.row({{{}, declaration}});
        first = false;
        out.heading(word(stores.first(), "CLASS", dutiable), Report::Bold);
        for (const Row &one : stores) {
            // Units are listed by class and type: "H" and "01" ask for "DutiableCode:H:01". The
            // brackets are needed, since they make a QString first; two plain C strings can't be
            // added.
            const QString type = one.text("TYPE_CODE"),
                          unit = codeText("DutiableCode:" + (letter + (":" + type)), one.text("QTY_UNIT"));
            Cells boxes {{texts("CAP_STORE_CODE"), type, 0.5},
                {texts("CAP_STORE_TYPE"), codeText("DC_TYPE:" + QString(letter), type), 1.5},
                {texts("CAP_STORE_QTY"), one.text("QTY") + " " + unit}};
            if (loaded)
                boxes << Cell {texts("CAP_PERMIT_NO"), one.text("PERMIT")}
                      << Cell {texts("CAP_STORE_DESC"), one.text("GOOD_DESC"), 1.5};
            out.row(boxes);
        }
    }
}

// An empty or unknown code gives an empty text, so the box stays blank and the code itself is not
// shown.
QString ManifestReport::word(const Row &row, const char *column, const Words &words)
{
    const QString code = row.text(column);
    for (const auto &[known, key] : words)
        if (code == QLatin1String(known))
            return texts(key);
    return {};
}

// A null column is a question not yet answered and prints as blank, not as "no".
QString ManifestReport::answer(const Row &row, const char *column, const char *yes, const char *no)
{
    return row.isNull(column) ? QString() : texts(row.toBool(column) ? yes : no);
}

// The header and the consignments name the description differently: LST_PORT_DESC in the header,
// but LOAD_DESC in a consignment. Which one applies is decided by the address of the row, so a
// copy of the header would be read as a consignment.
Cell ManifestReport::port(const Row &row, const QString &prefix, const char *caption)
{
    const QString code = row.text(prefix + "_PORT");
    const QString description = row.text(prefix + (&row == &cm ? "_PORT_DESC" : "_DESC"));
    return {texts(caption), (code + "  " + portText(code, description, row.text(prefix + "_COUNTRY"), mode == "4")).trimmed()};
}

// The unit stands in a column named after the value's: CON_WGT is printed with the text for
// CON_WGTUNIT.
Cell ManifestReport::measure(const Row &row, const QString &column, const char *units, const char *caption)
{
    return {texts(caption), (row.text(column) + " " + codeText(units, row.text(column + "UNIT"))).trimmed()};
}

// All numbers of a kind, three in a line, below what the manifest is.
bool printNumbers(Report &out, const ManifestPrint &what, const char *title, const Rows &rows, const char *column)
{
    const Texts texts("vexo_mainRpt.lng");
    const Row cm = what.header();
    printTitle(out, texts(title), footOf(what, cm));
    out.row({{texts("CAP_UMR"), cm.text("UMR")}, {texts("CAP_VERSION"), cm.text("VERSION"), 0.6},
        {texts("CAP_STATEMENT"), statementText(cm.text("STATEMENT"))},
        {texts("CAP_CARRIER_NAME"), aVexo_common->GetCmpyName(cm.text("SID")), 2}});
    printVoyage(out, cm);
    if (isShip(cm.text("TXPRT_MODE")))
        printVessel(out, cm);
    // Counts the rows, including those whose number is empty.
    out.heading(texts("CAP_COUNT", rows.size()));
    // The last line is filled up with empty boxes so that the columns keep their places: seven
    // numbers make three lines, the third with one number and two empty boxes.
    for (int i = 0; i < rows.size(); i += 3) {
        QList<Cell> line;
        for (int k = i; k < i + 3; ++k)
            line << Cell {{}, k < rows.size() ? rows[k].text(column) : QString()};
        out.row(line);
    }
    // There is no progress here and so no way to stop: the result is true whenever no exception is
    // thrown.
    return true;
}

}

// For "CARGO" with version 2 and bill 7 this reads the _HISTORY table of cargo where VERSION is 2
// and MASTER_ID is 7. With both at 0 it reads all live rows of the message.
Rows ManifestPrint::rows(const char *level) const
{
    const QString table = message.table(level) + (version ? "_HISTORY" : "");
    Where where = message.where();
    if (version)
        where.is("VERSION", version);
    // Only tables that have the column are narrowed to the bill; the others are read whole, and a
    // condition on a missing column would make the statement fail.
    if (bill && Catalogue::instance().table(table).has("MASTER_ID"))
        where.is("MASTER_ID", bill);
    return selectRows(table, where);
}

// The live header is read first even when a stored version is wanted, so an old version can be
// printed only while the message itself is still there.
Row ManifestPrint::header() const
{
    const Row now = headersOf({message}).first();
    return version ? rows("CM").first() : now;
}

bool printManifest(Report &out, const ManifestPrint &what)
{
    return ManifestReport(out, what).run();
}

// Takes the same rows and column as documents() does for each item, but in one list, narrowed to
// one bill when "bill" is set.
bool printLicences(Report &out, const ManifestPrint &what)
{
    return printNumbers(out, what, "CAP_LICENCES", what.rows("SD"), "DOC_REF");
}

bool printPermits(Report &out, const ManifestPrint &what)
{
    return printNumbers(out, what, "CAP_PERMIT_LIST", what.rows("DC"), "PERMIT_NO");
}
