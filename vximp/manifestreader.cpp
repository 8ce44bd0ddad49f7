/*
 * Turns the bytes of a manifest into the rows of a ManifestFile and collects what is wrong with
 * them as findings. The XML is read as a stream: a start tag is looked up among the layouts, its
 * attributes are tested and converted into cells, and the cells become a row whose key comes
 * partly from the row of the open parent. Order matters, as the rows, the names used in findings
 * and the tests of dates and amendments build on what stood further up in the file. Faults of
 * content become findings and reading goes on, while broken or excessive XML throws an
 * ImportRefusal.
 */
#include "vximp/manifestfile.h"

#include "vexo_comm/vexo_common.h"

#include <QBuffer>
#include <QXmlStreamReader>

#include <array>
#include <optional>

namespace {

const Texts texts("VXImp_Validate.lng");
const Texts files("VXImp_Import_vx.lng");

constexpr int deepestNesting = 32, mostAttributes = 500; // more than any manifest needs
constexpr int longestInteger = 9; // digits that both databases hold

// An attribute with its column looked up, once for all files.
struct Target
{
    const ManifestAttribute *attribute;
    int column; // -1: checked only
    // Null when column is -1. Otherwise it points into the catalogue's own column list, so that
    // list must stay as it is for as long as layouts() is used.
    const Column *definition;
};

struct Layout
{
    const ManifestElement *element;
    const Table *table;
    QList<Target> targets;
    bool named = false; // the file gives the key, such as a container's number
};

// Built at the first call and kept for the life of the program. The targets point into
// manifestElements(), which is what lets meet() and check() recognise an element's first attribute
// by its address.
const QList<Layout> &layouts()
{
    static const QList<Layout> all = [] {
        QList<Layout> made;
        for (const ManifestElement &element : manifestElements()) {
            Layout layout {&element, &Catalogue::instance().table(element.table), {}};
            for (const ManifestAttribute &attribute : element.attributes) {
                // An attribute with an empty column name gets -1: it is tested like the others but
                // leaves no cell.
                const int column = *attribute.column ? layout.table->indexOf(attribute.column) : -1;
                layout.targets << Target {&attribute, column, column < 0 ? nullptr : &layout.table->columns.at(column)};
                // One attribute that writes to a key column is enough, and keep() then watches the
                // element for repeated names.
                layout.named |= column >= 0 && layout.table->columns.at(column).key;
            }
            made << layout;
        }
        return made;
    }();
    return all;
}

// XML itself distinguishes case, but here "HEADER" and "Header" are the same element.
bool isNamed(QStringView name, const char *wanted)
{
    return name.compare(QLatin1String(wanted), Qt::CaseInsensitive) == 0;
}

bool hasAttribute(const QXmlStreamAttributes &attributes, const char *wanted)
{
    return std::any_of(attributes.begin(), attributes.end(), [&](const auto &one) { return isNamed(one.name(), wanted); });
}

QVariant flag(const QString &value, const ManifestAttribute &attribute)
{
    const QString letter = strip(value).toUpper();
    // Blank gives null, so "not stated" stays apart from "no". The whole text is compared with the
    // first flag letter: where that is Y, "y" gives true, while "N" and "YES" give false.
    return letter.isEmpty() ? QVariant() : letter == QChar(flagLetters(attribute)[0]);
}

QVariant stored(const QString &value, const ManifestAttribute &attribute, const Column &column)
{
    if (column.type == Type::Boolean)
        return flag(value, attribute);
    if (column.type == Type::DateTime) {
        const QDate date = fileDate(value);
        // The day that an export writes when there is none.
        return date.isValid() && date != QDate(1899, 12, 30) ? QVariant(clockTime(date)) : QVariant();
    }
    if (column.key && value.isEmpty()) // blanks alone, which the validation finds
        return QString("");
    switch (attribute.keep) {
    case Keep::Upper:
    case Keep::Capitals:
        return valueFromText(value.toUpper(), column.type);
    default:
        return valueFromText(value, column.type);
    }
}

class Reader
{
public:
    Reader(ManifestFile &file, Findings &findings) : m_file(file), m_findings(findings)
    {
        // Upper case, because check() looks the codes up in upper case.
        for (const Row code : selectRows("DC_TYPE", {}, {}, "CODE"))
            m_storeCodes.insert(code.text("CODE").toUpper());
    }

    void read(const ManifestText &text, const ImportProgress &progress);

private:
    void startElement(const QXmlStreamReader &xml);
    void endElement(QStringView name);
    void readElement(const Layout &layout, const QXmlStreamAttributes &attributes);
    bool check(const Layout &layout, const ManifestAttribute &attribute, QStringView written, const QString &value);
    bool checkDate(const Layout &layout, const ManifestAttribute &attribute, QStringView written, const QString &value);
    void meet(const Layout &layout, const ManifestAttribute &attribute, const QString &value);
    void keep(const Layout &layout);
    void checkHeader(const QXmlStreamAttributes &attributes);
    void checkMatch();
    void finding(const char *key, const QList<Wording> &arguments, const Wording &more = {})
    {
        // m_line is 0 once the whole file has been read, and the finding then carries no line
        // number.
        const Wording text = worded(texts, key, arguments) + more;
        m_findings.add(key, m_line ? worded(files, "IN_LINE", {QString::number(m_line), text}) : text);
    }
    Wording context(Element element) const;

    ManifestFile &m_file;
    Findings &m_findings;
    Row m_stored; // the manifest that an amendment replaces
    // Once set, startElement() ignores all further elements, though the XML is still read to its
    // end and can still be refused as malformed.
    bool m_lost = false; // the file can't be stored, and nothing further down can be judged
    bool m_headerFound = false, m_manifestFound = false, m_submissionGiven = false;
    qint64 m_line = 0; // that is being read

    QString m_text; // inside declarationCode and responsibleUser
    bool m_inText = false;
    QString m_section, m_goodStatus; // of the stores
    QSet<QString> m_storeCodes, m_usedCodes, m_names;
    QHash<QString, int> m_storeNumbers; // by class

    // 0 means that no row is open, hence the offset: row 0 is held as 1. keep() sets it and
    // endElement() clears it.
    std::array<int, size_t(Element::None)> m_open {}; // the row of each open element, from 1
    QList<std::pair<int, QVariant>> m_cells; // of the element being read

    // What findings call the element by: known only once the naming attribute was read.
    std::optional<QString> m_label, m_bill;
    // Positions for the findings, counted from 1. The consignment count starts again with each
    // master and the item count with each consignment.
    int m_consignment = 0, m_item = 0;
    QList<std::pair<int, QString>> m_houses;
};

void Reader::read(const ManifestText &text, const ImportProgress &progress)
{
    QBuffer device;
    device.setData(text.bytes);
    device.open(QIODevice::ReadOnly);
    QXmlStreamReader xml(&device);
    int depth = 0, percent = 0;
    const auto refuse = [&](const QString &reason) {
        const Wording where = worded(files, "AT_LINE", {QString::number(xml.lineNumber()), reason});
        throw ImportRefusal {"PARSE_ERR", worded(files, "PARSE_ERR", {m_file.path, where})};
    };
    // A full list of findings ends the reading early, so the rest of the file is then neither
    // tested nor turned into rows.
    while (!xml.atEnd() && !m_findings.isFull()) {
        const QXmlStreamReader::TokenType token = xml.readNext();
        m_line = xml.lineNumber();
        switch (token) {
        // A DTD is tolerated as long as it declares no entities, since nested entities could make
        // a small file expand enormously.
        case QXmlStreamReader::DTD:
            if (!xml.entityDeclarations().isEmpty())
                refuse(files("NO_ENTITIES"));
            break;
        case QXmlStreamReader::EntityReference:
            refuse(files("NO_ENTITIES"));
            break;
        case QXmlStreamReader::StartElement:
            // The root counts as 1, so 32 levels pass and the 33rd is refused. The end tag takes
            // its level off again.
            if (++depth > deepestNesting)
                refuse(files("TOO_DEEP"));
            if (xml.attributes().size() > mostAttributes)
                refuse(files("TOO_LONG"));
            // A decoder puts U+FFFD where bytes make no character in the file's encoding. The
            // original text is gone by then, so the file is refused rather than stored with the
            // mark in it.
            for (const QXmlStreamAttribute &attribute : xml.attributes())
                if (attribute.value().contains(QChar::ReplacementCharacter))
                    refuse(files("LOST_CHARACTER", attribute.name().toString()));
            startElement(xml);
            break;
        case QXmlStreamReader::EndElement:
            --depth;
            endElement(xml.name());
            break;
        case QXmlStreamReader::Characters:
            // The reader may deliver one text in several pieces, so they are joined here and used
            // at the end tag.
            if (m_inText)
                m_text += xml.text();
            break;
        default:
            break;
        }
        // Reported when the whole percentage has grown, not for every token. The qMax keeps an
        // empty file from dividing by zero.
        if (const int now = int(device.pos() * 100 / qMax<qint64>(1, device.size())); progress && now > percent)
            progress(percent = now);
    }
    // Malformed XML also ends the loop, so it shows up here. It overrides the findings collected
    // so far, because the rows are incomplete.
    if (xml.hasError())
        throw ImportRefusal {"PARSE_ERR", worded(files, "PARSE_ERR", {m_file.path, xmlFault(xml, text)})};
    m_line = 0;
    // At most one of these three is reported. The last concerns an amendment for which no manifest
    // was chosen and whose keys stayed incomplete, so that checkMatch() had nothing to search by;
    // it is left out when there are other findings.
    if (!m_headerFound)
        finding("NO_HEADER", {m_file.name});
    else if (!m_submissionGiven && !m_lost)
        finding("HEADER_ATT_SUBMISSIONTYPE", {m_file.name, QStringLiteral("submissionType")});
    else if (m_findings.isEmpty() && m_file.submissionType == "A" && !m_file.chosen.exists() && !m_file.keys().complete())
        finding("AMEND_WHICH", {m_file.name});
}

void Reader::startElement(const QXmlStreamReader &xml)
{
    if (m_lost)
        return;
    const QStringView name = xml.name();
    // exchange() returns the old value while setting the new one: false at the first Manifest or
    // Header, true at the second, which is thereby noticed.
    if ((isNamed(name, "Manifest") && std::exchange(m_manifestFound, true))
        || (isNamed(name, "Header") && std::exchange(m_headerFound, true))) {
        m_lost = true;
        return finding("SECOND_MANIFEST", {m_file.name});
    }
    // Decided anew at each start tag, so an element nested inside one of these two stops the
    // collecting.
    m_inText = isNamed(name, "declarationCode") || isNamed(name, "responsibleUser");
    m_text.clear();
    const bool held = isNamed(name, "StoreProvision");
    if (held || isNamed(name, "UnderStorePermit")) {
        // A non-empty m_goodStatus also serves as the sign that a stores section is open. Merely
        // having the section sets the declaration flag, even if no stores follow in it.
        m_section = held ? "StoreProvision" : "UnderStorePermit";
        m_goodStatus = held ? "S" : "E";
        m_file.of("M_CM").set(0, held ? "STORE_HELD_DECLARE" : "STORE_LOAD_DECLARE", true);
    }
    // Elements without a layout are passed over without a finding; their children are still looked
    // up.
    for (const Layout &layout : layouts())
        if (isNamed(name, layout.element->name))
            return readElement(layout, xml.attributes());
}

void Reader::endElement(QStringView name)
{
    if (m_inText && isNamed(name, "responsibleUser"))
        m_file.responsibleUser = strip(m_text);
    if (m_inText && isNamed(name, "declarationCode")) {
        // Three characters are stored; with four or more there is a finding and the column stays
        // untouched.
        const QString code = strip(m_text);
        if (code.size() > 3)
            finding("DECLCODE_ILLEGAL", {m_file.name, tooLong(3)});
        else
            m_file.of("M_CM").set(0, "DECLARE_CODE", code);
    }
    m_inText = false;
    if (isNamed(name, "StoreProvision") || isNamed(name, "UnderStorePermit"))
        m_goodStatus.clear();
    // With the row closed, a child that comes later is reported as misplaced instead of being
    // attached to the wrong parent.
    for (const Layout &layout : layouts())
        if (isNamed(name, layout.element->name))
            m_open[size_t(layout.element->id)] = 0;
}

void Reader::readElement(const Layout &layout, const QXmlStreamAttributes &attributes)
{
    const ManifestElement &element = *layout.element;
    const bool lostStore = element.id == Element::DcType && m_goodStatus.isEmpty();
    // A parent counts as open only if keep() gave it a row, so children of an element that was
    // skipped there are reported too. The return comes before the counting, so misplaced elements
    // don't shift the positions of the others.
    if (lostStore || (element.parent != Element::None && !m_open[size_t(element.parent)])) {
        const char *parent = lostStore ? "StoreProvision" : manifestElement(element.parent).name;
        return finding("ELEMENT_PLACE", {m_file.name, QString(element.name), QString(parent)});
    }
    m_label.reset();
    m_cells.clear();
    if (element.id == Element::Master) {
        m_bill.reset();
        m_consignment = 0;
    } else if (element.id == Element::Consign) {
        m_houses.clear();
        ++m_consignment;
        m_item = 0;
    } else if (element.id == Element::Cargo) {
        ++m_item;
    }

    QString amended;
    int dates = 0;
    // The search goes on behind the last match and wraps round. With three targets and next at 1,
    // an unknown attribute tries all three and leaves next at 4, which is position 1 again, so
    // nothing is skipped for the following one.
    qsizetype next = 0; // attributes mostly come in the table's order
    for (const QXmlStreamAttribute &written : attributes) {
        for (qsizetype tried = 0; tried < layout.targets.size(); ++tried, ++next) {
            const Target &target = layout.targets.at(next % layout.targets.size());
            if (!isNamed(written.name(), target.attribute->name))
                continue;
            // check() gets the text as written, with its trailing blanks, while the names and the
            // stored cell use the shortened one.
            const QString value = written.value().toString();
            const QString kept = withoutTrailingBlanks(value); // systems with fixed widths fill each text up
            if (std::string_view(target.attribute->column) == "AMEND")
                amended = value;
            // Equality with 2 reports a surplus of dates once, however many more follow.
            if (target.attribute->form.kind == ValueForm::Date && ++dates == 2)
                finding("MUTIPLE_SHIP_DT", {});
            meet(layout, *target.attribute, kept);
            // check() must stand first: attributes without a column have to be tested as well.
            if (check(layout, *target.attribute, written.name(), value) && target.column >= 0)
                m_cells.append({target.column, stored(kept, *target.attribute, *target.definition)});
            ++next;
            break;
        }
    }
    // Before checkMatch(), which depends on the submission type taken here.
    if (element.id == Element::Header)
        checkHeader(attributes);
    // This finds attributes that are absent altogether; those that are present but empty are left
    // to check().
    for (const Target &target : layout.targets) // what names a row can't be left out
        if (target.definition && target.definition->key && !hasAttribute(attributes, target.attribute->name))
            finding(element.emptyKey, {context(element.id), QString(target.attribute->name)});
    // keep() must run before checkMatch(), which reads the statement from the manifest's row, and
    // after the loop, which gathers the cells.
    keep(layout);
    if (element.id == Element::Header || element.id == Element::TransportDtls)
        checkMatch();
    if (layout.table->has("AMEND")) {
        // m_stored is what checkMatch() found, so it is filled only if the matching elements came
        // earlier in the file.
        const Amendment amendment {m_file.submissionType, m_file.of("M_CM").text(0, "STATEMENT"), m_stored};
        if (const Wording reason = CheckAmend(amended, amendment); !reason.isEmpty()) {
            const char *key = element.id == Element::Master ? "MASTER_ATT_CHECKAMEND"
                : element.id == Element::Consign            ? "CONSIGN_ATT_CHECKAMEND"
                                                            : "CARGO_ATT_CHECKAMEND";
            finding(key, {context(element.id), amended, reason});
        }
    }
}

// Takes note of what the element is called by, before its tests speak of it.
void Reader::meet(const Layout &layout, const ManifestAttribute &attribute, const QString &value)
{
    const ManifestElement &element = *layout.element;
    if (element.id == Element::Consign && attribute.keep == Keep::Reference) {
        if (!value.isEmpty())
            m_houses.append({attribute.name[6] - '0', value}); // hseRef1 to hseRef5
    } else if (element.id == Element::Master && attribute.keep == Keep::Reference) {
        // Kept until the next master, since consignments and cargo further down are described by
        // it. An empty reference is noted as well, which differs from one not yet read.
        m_bill = value;
    } else if (&attribute == &element.attributes.front()) {
        m_label = value;
    }
}

// Returns whether the value may become a cell. A finding doesn't always mean false: some dates are
// reported and kept nonetheless.
bool Reader::check(const Layout &layout, const ManifestAttribute &attribute, QStringView written, const QString &value)
{
    const Element id = layout.element->id;
    // A reference made of blanks counts as empty; in other attributes blanks are content and go
    // through the tests below.
    const bool empty = (attribute.keep == Keep::Reference ? withoutTrailingBlanks(value) : value).isEmpty();
    if (empty && attribute.empty == Empty::Refused)
        finding(layout.element->emptyKey, {context(id), written.toString()});
    // Refused gives false after its finding, Passes gives true without one, and Tested sends the
    // empty value through the length and form tests.
    if (empty && attribute.empty != Empty::Tested)
        return attribute.empty == Empty::Passes;

    if (attribute.form.kind == ValueForm::Date)
        return checkDate(layout, attribute, written, value);
    const auto [least, most] = attribute.length;
    // A greatest length of 0 means that there is no upper limit.
    const bool wrongLength = value.size() < least || (most && value.size() > most);
    if (wrongLength) {
        QList<Wording> arguments {context(id), written.toString()};
        // The ending of the key tells whether its text has a place for the greatest length.
        if (QLatin1String(attribute.lengthKey).endsWith(QLatin1String("ILLEGAL")))
            arguments << tooLong(most);
        finding(attribute.lengthKey, arguments);
        // Forms marked "always" are tested as well, so one value can give two findings; the last
        // line still returns false for it.
        if (!attribute.form.always)
            return false;
    }

    const ValueForm &form = attribute.form;
    const auto refuse = [&](const char *key, const QList<Wording> &more = {}) {
        finding(key, QList<Wording> {context(id), written.toString()} + more);
        return false;
    };
    switch (form.kind) {
    case ValueForm::Any:
        break;
    case ValueForm::Digits:
        // Nine digits reach 999999999, which fits a 32-bit integer, while ten may exceed its
        // 2147483647. The limit applies to stored numbers that have no greatest length of their
        // own.
        if (!isDigits(value) || (*attribute.column && !most && value.size() > longestInteger))
            return refuse(attribute.formKey);
        break;
    case ValueForm::Decimal:
        if (!fitsDecimal(value, form.whole, 2))
            return refuse(attribute.formKey, {value});
        break;
    case ValueForm::Telephone:
        if (const Wording reason = refusedCharacters(value); !reason.isEmpty())
            return refuse(attribute.formKey, {reason});
        break;
    case ValueForm::OneOf:
        if (value.size() != 1 || !QLatin1String(form.letters).contains(value.at(0), Qt::CaseInsensitive))
            return refuse(attribute.formKey);
        break;
    case ValueForm::Date:
        break;
    }
    // Each type code is declared once among the stores held; codes outside the list aren't watched.
    const QString code = withoutTrailingBlanks(value).toUpper();
    const bool isType = id == Element::DcType && &attribute == &layout.element->attributes.front();
    // Under an UnderStorePermit the status is "E", so the same code may be repeated there. Case
    // and trailing blanks don't make a code different.
    if (isType && m_goodStatus == "S" && m_storeCodes.contains(code)) {
        if (m_usedCodes.contains(code))
            return refuse("DCTYPE_ATT_DCTYPE", {value});
        m_usedCodes.insert(code);
    }
    return !wrongLength;
}

// A valid date names the manifest even when it stands under the wrong name.
bool Reader::checkDate(const Layout &layout, const ManifestAttribute &attribute, QStringView written, const QString &value)
{
    const Element id = layout.element->id;
    // The form's two letters are the kind of date, which goes to ACTEST, and the direction, which
    // must equal the manifest's IO_BOUND.
    const char kind = attribute.form.letters[0], direction = attribute.form.letters[1];
    const int most = attribute.length.most; // where there is one, the first fault ends the tests
    Records &manifest = m_file.of("M_CM");
    manifest.set(0, "ACTEST", QString(QChar(kind)));
    // Without a greatest length the tests go on after this finding, and a valid date is still
    // stored.
    if (manifest.text(0, "IO_BOUND") != QChar(direction)) {
        finding("TRANSPORTDTLS_ATT_DT_IOBOUND", {context(id), written.toString()});
        if (most)
            return false;
    }
    if (most && value.size() > most) {
        finding(attribute.lengthKey, {context(id), written.toString(), tooLong(most)});
        return false;
    }
    // Reported without ending the tests, so the date still counts towards finding the stored
    // manifest.
    if (kind == 'E' && manifest.text(0, "STATEMENT") == "2")
        finding("TRANSPORTDTLS_ATT_EST_DT", {context(id), written.toString()});
    if (fileDate(value).isValid())
        return true;
    finding(attribute.formKey, {context(id), written.toString(), worded(texts, "DATE_EXPECTED")});
    return false;
}

// Built from the outside in: cargo asks for its consignment, which asks for its master. The third
// item of the second consignment thus names the bill, the consignment, its house references and
// item 3. Elements named by an attribute give an empty text until that attribute has been met.
Wording Reader::context(Element element) const
{
    switch (element) {
    case Element::Fwdr:
        return !m_label ? Wording() : worded(texts, "FWDR_ID", {*m_label});
    case Element::Cntr:
        return !m_label ? Wording() : worded(texts, "CNTR_ATT_CNTRNO", {m_file.name, *m_label});
    case Element::Trml:
        return !m_label ? Wording() : worded(texts, "TRMLNAME", {*m_label});
    case Element::DcType:
        return !m_label ? Wording() : Wording("[" + m_file.name + "] In " + m_section + ", ");
    case Element::Master:
        return !m_bill ? Wording() : worded(texts, "MASTERREFNO", {m_file.name, *m_bill});
    case Element::Consign: {
        static constexpr const char *keys[] {"HSEREF1_INFO", "HSEREF2_INFO", "HSEREF3_INFO", "HSEREF4_INFO", "HSEREF5_INFO"};
        Wording text = worded(texts, "CONSIGN_INFO", {context(Element::Master), ordinal(m_consignment)});
        for (const auto &[number, reference] : m_houses)
            text = worded(texts, keys[number - 1], {text, reference});
        return text;
    }
    case Element::Cargo:
    case Element::Eqt:
    case Element::SD:
    case Element::DC:
        return worded(texts, "CARGO_INFO", {context(Element::Consign), QString::number(m_item)});
    default:
        return m_file.name;
    }
}

// Adds the element's row, or completes the manifest's own.
void Reader::keep(const Layout &layout)
{
    const ManifestElement &element = *layout.element;
    Records &records = m_file.of(element.table), &manifest = m_file.of("M_CM");
    int row = 0;
    if (&records != &manifest) {
        // Equipment, permits and documents without a number leave no row, nor do stores without a type.
        const auto isEmpty = [](const auto &cell) { return cell.second.isNull(); };
        // An element under cargo whose cells are all null, or that has none, is dropped here,
        // before it uses up a number of its parent's counter.
        if (element.id == Element::DcType
                ? !m_label
                : element.parent == Element::Cargo && std::all_of(m_cells.begin(), m_cells.end(), isEmpty))
            return;
        row = records.append();
        m_open[size_t(element.id)] = row + 1;
        const bool top = element.parent == Element::None;
        Records &parent = top ? manifest : m_file.of(manifestElement(element.parent).table);
        const int parentRow = top ? 0 : m_open[size_t(element.parent)] - 1;
        // Walks the leading key columns. The first one is filled in by storeManifest() when the
        // rows are stored.
        for (int i = 0; i < layout.table->columns.size(); ++i) {
            const Column &column = layout.table->columns.at(i);
            if (!column.key)
                break; // the key comes first
            if (!column.counter.isEmpty()) {
                // The parent's row holds the next free number. An unset counter gives 1 and is
                // left at 2, so the third child gets 3 and leaves 4.
                const int id = qMax(1, parent.value(parentRow, column.counter).toInt());
                records.set(row, i, id);
                parent.set(parentRow, column.counter, id + 1);
            } else if (!top && parent.table().has(column.name)) {
                // Key columns shared by name are copied from the parent, which links the rows from
                // level to level.
                records.set(row, i, parent.value(parentRow, column.name));
            }
        }
        // The reference has another name in this table, so the loop above can't copy it.
        if (element.id == Element::RpseDtls)
            records.set(row, "QUERY_REF_NO", parent.value(parentRow, "REF_NO"));
        if (element.id == Element::DcType) {
            const QString type = m_label.value_or("").left(1).toUpper();
            records.set(row, "CLASS", type);
            // Numbered within the class, which is the first letter of the type: classes H, L, H
            // get 1, 1, 2. completeStores() continues after the highest.
            records.set(row, "STRDTL_ID", ++m_storeNumbers[type]);
            records.set(row, "GOOD_STATUS", m_goodStatus);
        }
    }
    // Written last, so a value from the file replaces one that was derived above for the same
    // column.
    for (const auto &[column, value] : std::as_const(m_cells))
        records.set(row, column, value);
    if (!layout.named)
        return;
    QStringList key;
    // Column 0 is left out, as it is the manifest's own key and tells nothing apart within one
    // file.
    for (int i = 1; i < layout.table->columns.size() && layout.table->columns.at(i).key; ++i)
        key << records.value(row, i).toString();
    const QString name = element.name + QStringLiteral(" ") + key.join(" / ");
    // The element's name is part of the text, so equal numbers in different kinds of element don't
    // clash. A repeated row stays among the records; the finding is what marks it.
    if (m_names.contains(foldKey(name)))
        finding("REPEATED", {m_file.name, name});
    m_names << foldKey(name);
}

void Reader::checkHeader(const QXmlStreamAttributes &attributes)
{
    Records &manifest = m_file.of("M_CM");
    for (const QXmlStreamAttribute &attribute : attributes)
        if (isNamed(attribute.name(), "submissionType")) {
            m_file.submissionType = attribute.value().toString().toUpper();
            m_submissionGiven = true;
        }
    // A carrier that is given, even an empty one, is judged by the attribute tests and not
    // replaced from default.id.
    if (hasAttribute(attributes, "carrier"))
        return;
    // Files of a single sender may leave the carrier out.
    QByteArray sender;
    if (!ImportPath.isEmpty())
        readFile(ImportPath + "default.id", sender);
    // The first line within the first 200 bytes counts; split() returns at least one part, so
    // first() is valid for an empty file too.
    const QString id = strip(QString::fromUtf8(sender.left(200).split('\n').first()));
    if (id.isEmpty())
        finding("INVALID_CARRIER", {m_file.name});
    else
        manifest.set(0, "SID", id.toUpper());
}

// Finds the stored manifest as soon as the file has told enough, normally with the ship date.
void Reader::checkMatch()
{
    // Called after the header and after the transport details, and does nothing until the keys are
    // complete.
    const MatchKeys keys = m_file.keys();
    if (!keys.complete())
        return;
    const QString statement = m_file.of("M_CM").text(0, "STATEMENT");
    const auto report = [&](const char *key, const Rows &found) {
        finding(key, {m_file.name}, Wording(QStringLiteral("\r\n")) + ShowMatchInfo(keys, found));
    };
    if (m_file.submissionType == "F") {
        // A fresh manifest may repeat a stored one unless the parameter is TRUE, and a manifest
        // chosen by the user is exempt from the test.
        if (Host::instance().data->parameter("VEXO", "REJDUPVEXO").toUpper() != "TRUE" || m_file.chosen.exists())
            return;
        if (const Rows found = matchingManifests(keys); !found.isEmpty())
            report("FRESH_DUPLICATED", found);
    } else if (m_file.submissionType == "A" && !statement.isEmpty()) {
        const Rows found = m_file.matches();
        m_stored = found.first();
        // With no match or several, it is unknown which manifest is amended, so the elements that
        // follow are skipped.
        m_lost = found.size() != 1;
        // The archive is searched only when nothing matched, and at most one finding of this chain
        // is given. The last one concerns a single match beyond version 1 whose stored statement
        // is "2" while the file brings "1"; reading goes on after it.
        if (const Rows archived = found.isEmpty() ? archivedManifests(keys) : Rows(); !archived.isEmpty())
            report("AMEND_ARCHIVED", archived);
        else if (found.isEmpty())
            report("AMEND_NO_MATCH", found);
        else if (found.size() > 1)
            report("AMEND_MUTIPLE_MATCH", found);
        else if (m_stored.text("STATEMENT") == "2" && statement == "1" && m_stored.toInt("VERSION") > 1)
            finding("NOT_ALLOW_AMEND", {m_file.name});
    }
}

}

// A new Reader for each file, so that counters, names and used codes start empty. An ImportRefusal
// passes through to the caller, with the file's records possibly half filled.
void readManifest(ManifestFile &file, const ManifestText &text, Findings &findings, const ImportProgress &progress)
{
    Reader(file, findings).read(text, progress);
}
