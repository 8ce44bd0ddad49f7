/*
 * Builds the XML text of one manifest from the rows stored under its UMR. Writer first loads the
 * rows of each element, picks the columns that become attributes and indexes child rows by their
 * parent's key. Only then does it write, since the row counts gathered while loading are the total
 * that progress is measured against. Sections go through their rows, and element() and children()
 * call each other to descend from a bill to its cargo. All output collects in one byte array,
 * which is handed over at the end.
 */
#include "vexo/transfer/manifestwriter.h"

#include "commkit/common.h"
#include "platform/data/routines.h"

#include <array>

namespace {

const Texts texts("vexo_export.lng");

// Reserved characters become entities; control characters, which would make the file unreadable, stay out.
void appendEscaped(QByteArray &out, const QString &text)
{
    // Null lets a character through as it is, an empty string drops it, and anything else replaces
    // it. The table is built once, at the first call.
    static const auto entities = [] {
        std::array<const char *, 128> map {};
        for (int c = 0; c < ' '; ++c)
            map[c] = c == '\t' || c == '\n' || c == '\r' ? nullptr : "";
        map['&'] = "&amp;", map['<'] = "&lt;", map['>'] = "&gt;", map['"'] = "&quot;", map['\''] = "&apos;";
        return map;
    }();
    qsizetype from = 0;
    const auto flush = [&](qsizetype to) {
        if (to > from)
            out += QStringView(text).mid(from, to - from).toUtf8();
    };
    // Unchanged stretches are converted in one go: A&B flushes A, adds the entity, sets `from` to
    // 2 and leaves B to the last flush. Cuts fall only at ASCII characters or at U+FFFE and
    // U+FFFF, which XML forbids, so a surrogate pair is never split.
    for (qsizetype i = 0; i < text.size(); ++i)
        if (const ushort code = text.at(i).unicode(); (code < 128 && entities[code]) || code >= 0xFFFE) {
            flush(i);
            out += code < 128 ? entities[code] : "";
            from = i + 1;
        }
    flush(text.size());
}

// The rows of one element, with the columns that its attributes take.
struct Source
{
    struct Cell
    {
        const ManifestAttribute *attribute;
        // Is -1 for a value that doesn't come from the table.
        int column;
        Type type;
    };
    const ManifestElement *element = nullptr;
    Rows rows;
    RowIndex byParent;
    QList<Cell> cells;
};

class Writer
{
public:
    explicit Writer(const ManifestXml &order) : m_order(order) { }
    QByteArray write();

private:
    void load(Element id);
    void line(const char *text)
    {
        m_out += text;
        m_out += "\r\n";
    }
    void text(const char *element, const QString &value);
    void startTag(const Source &source, int row, const char *end);
    bool hasValues(const Source &source, int row) const;
    void section(const char *name, Element id);
    void stores();
    void element(Element id, int row);
    void children(Element id, const QVariantList &parentKey);
    bool wanted(Part part) const { return !m_order.leftOut.contains(part); }
    Source &of(Element id) { return m_sources[size_t(id)]; }

    // A reference, so the order must outlive the writer.
    const ManifestXml &m_order;
    std::array<Source, size_t(Element::None)> m_sources;
    QByteArray m_out;
    // The total starts at 1 for the header, which write() counts as a single step; load() adds the
    // rows of the other tables.
    int m_done = 0, m_total = 1;
};

// A failure names the way down to its table: bills, consignment, cargo item, equipment.
void Writer::load(Element id)
{
    const ManifestElement &element = manifestElement(id);
    Source &source = of(id);
    // Set even for a part that is left out: it then has no rows, and section() passes over it,
    // except that the bills keep their empty pair of tags.
    source.element = &element;
    if (!wanted(element.part) && id != Element::GlobalRemarks)
        return;
    try {
        // One query fetches an element's rows for the whole manifest. Which parent each belongs to
        // is looked up in memory later, instead of by a query for each parent.
        source.rows = selectRows(element.table, {{"UMR", m_order.umr}}, id == Element::DcType ? "STRDTL_ID, CLASS" : "");
    } catch (const Error &error) {
        QString text = texts(element.exportKey, error.text()), log = texts.log(element.exportKey, error.log());
        // Each step wraps the text so far, so the outermost ancestor ends up outermost in the
        // message. An ancestor with the same key as the failed element is skipped, or the same
        // phrase would appear twice.
        for (Element up = element.parent; up != Element::None; up = manifestElement(up).parent)
            if (const char *key = manifestElement(up).exportKey; QLatin1String(key) != QLatin1String(element.exportKey)) {
                text = texts(key, text);
                log = texts.log(key, log);
            }
        throw Error(text, {}, log);
    }
    // An attribute whose column the table lacks gets no cell and is simply not written;
    // submissionType alone is kept without one.
    for (const ManifestAttribute &attribute : element.attributes)
        if (const int column = source.rows.indexOf(attribute.column); column >= 0 && wanted(attribute.part))
            source.cells << Source::Cell {&attribute, column, source.rows.type(column)};
        else if (QLatin1String(attribute.name) == QLatin1String("submissionType"))
            source.cells << Source::Cell {&attribute, -1, Type::Text};
    // The columns must stand in the same order as the key values that element() passes to
    // children(), or no child is found. A response's details refer to the REF_NO of their parent
    // under another name, QUERY_REF_NO.
    static const QHash<Element, QList<ColumnName>> parents {{Element::RpseDtls, {"QUERY_REF_NO"}},
        {Element::Consign, {"MASTER_ID"}}, {Element::Cargo, {"MASTER_ID", "CON_ID"}},
        {Element::Eqt, {"MASTER_ID", "CON_ID", "CARGO_ID"}}, {Element::DC, {"MASTER_ID", "CON_ID", "CARGO_ID"}},
        {Element::SD, {"MASTER_ID", "CON_ID", "CARGO_ID"}}};
    if (element.parent != Element::None)
        source.byParent = RowIndex(source.rows, parents.value(id));
    // Must leave out the same rows as the count in element(), which skips DcType as well.
    if (QLatin1String(element.table) != QLatin1String("M_CM") && id != Element::DcType)
        m_total += source.rows.size();
}

void Writer::text(const char *element, const QString &value)
{
    m_out += QByteArray("<") + element + ">";
    appendEscaped(m_out, value);
    m_out += QByteArray("</") + element + ">\r\n";
}

// With ">" as `end` the element stays open for children and the caller has to close it; "/>"
// completes it.
void Writer::startTag(const Source &source, int row, const char *end)
{
    m_out += '<';
    m_out += source.element->name;
    m_out += ' ';
    const Row values = source.rows.at(row);
    // Dates are handled before the test for null, so an empty date that matches its letters is
    // still written, as 18991230, whereas other null cells yield no attribute.
    for (const auto &[attribute, column, type] : source.cells) {
        QString value;
        if (column < 0) {
            value = "F"; // an exported manifest is a fresh one wherever it goes
        } else if (attribute->form.kind == ValueForm::Date) {
            // The name tells whether the date is meant or met, and which way the ship goes.
            if (!sameText(values.text("ACTEST") + values.text("IO_BOUND"), attribute->form.letters))
                continue;
            const QDate date = values.value(column).toDate();
            value = date.isValid() ? date.toString("yyyyMMdd") : "18991230";
        } else if (const QVariant &cell = values.value(column); cell.isNull()) {
            continue;
        } else if (type == Type::Boolean) {
            const bool isMark = QLatin1String(attribute->column) == QLatin1String("AMEND"); // a fresh manifest has none
            // The first letter stands for true, the second for false. A null flag was passed over
            // above, so a missing attribute differs from a false one.
            value = cell.toBool() && !isMark ? flagLetters(*attribute)[0] : flagLetters(*attribute)[1];
        } else {
            value = type == Type::Text ? cell.toString() : valueText(cell, type);
            if (attribute->keep == Keep::Capitals)
                value = value.toUpper();
        }
        if (value.isEmpty())
            continue;
        m_out += attribute->name;
        m_out += "=\"";
        appendEscaped(m_out, value);
        m_out += "\" ";
    }
    line(end);
}

// Looks at the raw cells, before startTag() sorts out dates or turns flags into letters.
bool Writer::hasValues(const Source &source, int row) const
{
    return std::any_of(source.cells.begin(), source.cells.end(),
        [&](const Source::Cell &cell) { return !source.rows.at(row).value(cell.column).toString().isEmpty(); });
}

// The recursion ends at the elements whose case in element() asks for no children.
void Writer::children(Element id, const QVariantList &parentKey)
{
    const Source &source = of(id);
    for (const int row : source.byParent.find(parentKey))
        element(id, row);
}

void Writer::element(Element id, int row)
{
    const Source &source = of(id);
    const Row values = source.rows.at(row);
    const auto key = [&](std::initializer_list<const char *> columns) {
        QVariantList list;
        for (const char *column : columns)
            list << values.value(column);
        return list;
    };
    const auto close = [&] { line("</" + QByteArray(source.element->name) + ">"); };
    switch (id) {
    case Element::Rpse:
        startTag(source, row, ">");
        children(Element::RpseDtls, key({"REF_NO"}));
        close();
        break;
    case Element::Master:
        startTag(source, row, ">");
        children(Element::Consign, key({"MASTER_ID"}));
        close();
        break;
    case Element::Consign:
        startTag(source, row, ">");
        children(Element::Cargo, key({"MASTER_ID", "CON_ID"}));
        close();
        break;
    case Element::Cargo:
        startTag(source, row, ">");
        for (const Element part : {Element::Eqt, Element::DC, Element::SD})
            children(part, key({"MASTER_ID", "CON_ID", "CARGO_ID"}));
        close();
        break;
    case Element::Eqt:
    case Element::DC:
    case Element::SD:
        // This leaves only the switch: a row without values is not written but still counts as
        // done below.
        if (!hasValues(source, row))
            break;
        [[fallthrough]];
    default:
        startTag(source, row, "/>");
    }
    if (id != Element::DcType && m_order.progress)
        m_order.progress(++m_done, m_total);
}

void Writer::section(const char *name, Element id)
{
    // An empty section leaves no tags at all, but BillLads is written even without a bill.
    const Source &source = of(id);
    if (source.rows.isEmpty() && id != Element::Master)
        return;
    line("<" + QByteArray(name) + ">");
    for (int row = 0; row < source.rows.size(); ++row)
        element(id, row);
    line("</" + QByteArray(name) + ">");
}

void Writer::stores()
{
    const Source &source = of(Element::DcType);
    if (source.rows.isEmpty())
        return;
    line("<Stores>");
    // The rows are gone through once for each status, so each group stays together whatever their
    // order: E, S, E gives the second row under StoreProvision, then the first and third under
    // UnderStorePermit. Rows with another status are not written.
    for (const auto &[name, status] : {std::pair("StoreProvision", "S"), std::pair("UnderStorePermit", "E")}) {
        bool open = false;
        for (int row = 0; row < source.rows.size(); ++row) {
            if (source.rows.at(row).text("GOOD_STATUS") != QLatin1String(status))
                continue;
            // Opens the group at its first matching row only, so a group without rows gets no
            // tags.
            if (!std::exchange(open, true))
                line("<" + QByteArray(name) + ">");
            element(Element::DcType, row);
        }
        if (open)
            line("</" + QByteArray(name) + ">");
    }
    line("</Stores>");
}

QByteArray Writer::write()
{
    // The total grows with each table, so the callback sees 0 done of a rising number until
    // writing starts.
    for (const ManifestElement &element : manifestElements()) {
        load(element.id);
        if (m_order.progress)
            m_order.progress(0, m_total);
    }
    const Row manifest = of(Element::Header).rows.first();
    if (!manifest.exists())
        throw Error(texts.log("NO_MANIFEST", m_order.umr));

    // Keeps the month's name in English whatever the language of the workstation.
    const QLocale english(QLocale::English, QLocale::UnitedStates);
    const QTime time = m_order.written.time();
    line("<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"no\"?>");
    // The hours run to 23 and the suffix is merely added: four past three in the afternoon gives
    // 15:04:00 PM.
    line("<!-- Cargo Manifest XML generated on " + english.toString(m_order.written.date(), "dd MMM yyyy").toLatin1()
        + time.toString(" HH:mm:ss ").toLatin1() + (time.hour() < 12 ? "AM" : "PM") + "-->");
    line("<Manifest>");
    // Stays open around the elements up to the declaration; the closing tag below is spelled out,
    // so it has to match this element's name.
    startTag(of(Element::Header), 0, ">");
    startTag(of(Element::TransportDtls), 0, "/>");
    if (wanted(Part::Remarks) && !manifest.text("REMARKS").isEmpty())
        startTag(of(Element::GlobalRemarks), 0, "/>");
    if (!manifest.text("EMPTY_WAGON").isEmpty())
        startTag(of(Element::EmptyWagon), 0, "/>");
    line("<Declaration>");
    text("declarationCode", manifest.text("DECLARE_CODE"));
    line("</Declaration>");
    line("</Header>");
    if (m_order.progress)
        m_order.progress(++m_done, m_total);

    section("RpseRef", Element::Rpse);
    section("Fwdrs", Element::Fwdr);
    section("Cntrs", Element::Cntr);
    section("Trmls", Element::Trml);
    // Either value alone is enough to keep the stores out.
    if (manifest.text("TXPRT_MODE") != "2" && manifest.text("STATEMENT") != "1")
        stores();
    section("BillLads", Element::Master);
    if (const QString user = manifest.text("MODIFIEDUID"); !user.isEmpty()) {
        line("<OVRAInfo>");
        text("responsibleUser", user);
        line("</OVRAInfo>");
    }
    // isBeingWritten() takes a file for complete when it finds this tag in the last 200 bytes, so
    // nothing long may follow it.
    m_out += "</Manifest>";
    // A member isn't moved by a plain return. The writer is spent afterwards, so write() can be
    // called only once.
    return std::move(m_out);
}

}

QByteArray manifestXml(const ManifestXml &order)
{
    return Writer(order).write();
}
