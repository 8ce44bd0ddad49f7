// What happens before the first record: tables and lists are read, and the columns that rules name are looked up.
#include "commkit/coderows.h"
#include "vexo/validation/engine.h"

namespace rules {

namespace {

// Where the values of a list stand: a code table, or the message itself.
struct ListSource
{
    List list;
    const char *table, *column;
    // If set, only rows with this kind in kindColumn count; null takes all rows.
    const char *kindColumn = nullptr, *kind = nullptr;
};
// Two lists may share a table: Countries takes all of COUNTRY, PartyCountries only the rows of
// type I. Tables of the message are named without its prefix, which fullName() adds.
constexpr ListSource listSources[] {
    {Ports, "PORT", "PORT"},
    {AirPorts, "IATA", "PORT"},
    {Countries, "COUNTRY", "CODE"},
    {PartyCountries, "COUNTRY", "CODE", "TYPE", "I"},
    {Currencies, "CURRENCY_UNIT", "CODE"},
    {HandlingLocations, "CHL", "CODE"},
    {VesselTypes, "VESSEL_TYPE", "CODE"},
    {PackageTypes, "PACKAGE", "CODE"},
    {Declarations, "DECLARATION", "DECLARE_CODE"},
    {StoresTypes, "DC_TYPE", "CODE"},
    {ConsignmentWeights, "MeasureCode", "UNIT", "CODE", "BW"},
    {CargoWeights, "MeasureCode", "UNIT", "CODE", "GW"},
    {CargoVolumes, "MeasureCode", "UNIT", "CODE", "GV"},
    {DeclaredForwarders, "FWDR", "FWDR_ID"},
    {UsedForwarders, "CNSGNT", "FWDR1..5"},
    {DeclaredContainers, "CNTNR", "CNTNR_NO"},
    {UsedContainers, "EQPT", "CONTAINER_NO"},
};

// "CR_ADDR1..4" stands for CR_ADDR1 to CR_ADDR4.
QStringList columnsOf(const QString &field)
{
    // For "FWDR1..5" the dots are at 5, the digits at 4 and 7, and the first four characters are
    // repeated with 1 to 5. Both bounds have to be single digits.
    const qsizetype dots = field.indexOf("..");
    if (dots < 0)
        return {field};
    QStringList columns;
    for (char digit = field.at(dots - 1).toLatin1(); digit <= field.at(dots + 2).toLatin1(); ++digit)
        columns << field.left(dots - 1) + digit;
    return columns;
}

bool isCodeList(const QString &table)
{
    return Catalogue::instance().table(table).family == "codes";
}

}

// Prefers the message's own table and falls back to the plain name, which is how shared tables
// such as PORT are found.
QString Run::fullName(const QString &table) const
{
    const QString name = m_prefix + table;
    return Catalogue::instance().has(name) ? name : table;
}

// Each table is read once and then served from m_rows. Code tables come from codeRows(), the
// others are limited to the rows of this message by m_own.
const Rows &Run::rows(const QString &table)
{
    const QString name = fullName(table);
    if (const auto found = m_rows.find(name); found != m_rows.end())
        return found->second;
    return m_rows.emplace(name, isCodeList(name) ? codeRows(name) : selectRows(name, m_own)).first->second;
}

// Bound checks keep pointers to these indexes, so none may be removed while rules are in use. The
// order of the columns is part of the name: "A,B" and "B,A" are two indexes.
const RowIndex &Run::index(const QString &table, const QString &columns)
{
    const QString name = table + ":" + columns;
    if (const auto found = m_indexes.find(name); found != m_indexes.end())
        return found->second;
    QList<ColumnName> names;
    for (const QString &column : columns.split(','))
        names << ColumnName(column);
    return m_indexes.emplace(name, RowIndex(rows(table), names)).first->second;
}

// There are thousands of places: only those are read that the message names.
Where Run::namedPlaces()
{
    constexpr int most = 1000; // so many names cost more than all places
    QSet<QString> codes;
    // The pointer is moved past the prefix because rows() puts it on again through fullName().
    for (const char *table : {m_type.table + m_prefix.size(), "CNSGNT"})
        for (const QString &column : rows(table).names())
            if (column.endsWith("_PORT"))
                for (const QVariant &code : rows(table).values(column))
                    codes << foldKey(code.toString());
    // An empty Where sets no condition, so beyond 1000 codes the whole table is read.
    return codes.size() > most ? Where() : Where().in("PORT", QVariantList(codes.begin(), codes.end()));
}

const CodeList &Run::list(List list)
{
    if (const auto found = m_lists.find(list); found != m_lists.end())
        return found->second;
    CodeList codes;
    for (const ListSource &source : listSources) {
        if (source.list != list)
            continue;
        const QString table = fullName(source.table);
        const Where wanted = list == Ports || list == AirPorts ? namedPlaces() : Where();
        // selectRows() needs the full name, while rows() gets the short one and completes it
        // itself.
        const Rows all = isCodeList(table) ? selectRows(table, wanted) : rows(source.table); // codes count in any language
        QList<int> columns;
        for (const QString &column : columnsOf(source.column))
            columns << all.indexOf(column);
        for (const Row row : all)
            if (!source.kind || sameText(row.text(source.kindColumn), source.kind))
                for (const int column : columns)
                    if (const QString code = row.text(column); !code.isEmpty()) {
                        // Both forms are kept, so one list serves checks that ignore the spelling
                        // and those that want it exact.
                        codes.folded << foldKey(code);
                        codes.exact << code;
                    }
    }
    return m_lists.emplace(list, codes).first->second;
}

// Searches from the given level outwards and takes the first that has the column, so an inner
// column hides an outer one of the same name. The result says how many levels to go out and which
// slot to read there. For a range such as "CR_ADDR1..4" only the first column is looked for.
Run::Place Run::place(const QString &field, BoundLevel *level)
{
    const QStringList columns = columnsOf(field);
    for (int outwards = 0; level; ++outwards, level = level->outer) {
        if (level->rows.indexOf(columns.first()) < 0)
            continue;
        int at = int(level->names.indexOf(field));
        // Rules that name the same field share one slot.
        if (at < 0) {
            at = int(level->names.size());
            level->names << field;
            QList<int> positions;
            for (const QString &column : columns)
                positions << level->rows.indexOf(column);
            level->fields << positions;
        }
        return {outwards, at};
    }
    // Thrown while binding, before a record is tested, so a misspelt column in a rule table shows
    // at once and not only with certain data.
    throw Error("No record has the column " + field + " that a rule asks for.");
}

Run::BoundCheck Run::bind(const Check &check, const Name &field, BoundLevel *level)
{
    BoundCheck bound {&check, {}, {}, {}};
    // A check without a field of its own tests that of its rule; conditions made with of() bring
    // their own.
    const QString name = check.field.isEmpty() ? field.text() : check.field.text();
    if (!name.isEmpty())
        bound.field = place(name, level);
    switch (check.kind) {
    case Check::OneOf:
    case Check::NotOneOf:
        bound.choices = QString(check.text).split('|');
        break;
    case Check::OneOfTwo:
    case Check::NotOneOfTwo:
    case Check::Same:
        // For these kinds the text is the name of another column, not a value.
        bound.other = place(check.text, level);
        break;
    case Check::InList:
    case Check::NotInList:
    case Check::NotInListExactly:
        bound.list = &list(check.list);
        break;
    case Check::Duplicate:
        // The positions are stored in the order of the index columns, so a record's values can be
        // looked up in it directly.
        bound.alike = &index(level->level->table, check.text);
        for (const QString &column : QString(check.text).split(','))
            bound.columns << level->rows.indexOf(column);
        break;
    default:
        break;
    }
    return bound;
}

std::vector<Run::BoundRule> Run::bind(const RuleList *rules, BoundLevel *level)
{
    std::vector<BoundRule> bound;
    // Stays true across skipped rules. If the rule that begins a chain is for another message, the
    // next orElse rule that is kept begins a chain itself instead of hanging on to the one before.
    // A kept rule resets it.
    bool independent = true; // rules of other messages separate chains too
    for (const Rule &rule : rules ? *rules : RuleList()) {
        independent |= !(rule.order & orElse);
        if (!(rule.who & who))
            continue;
        BoundRule one {&rule, {}, bind(rule.test, rule.field, level), std::exchange(independent, false)};
        for (const Check &condition : rule.when)
            if (condition.kind != Check::None)
                one.when.push_back(bind(condition, rule.field, level));
        bound.push_back(std::move(one));
    }
    return bound;
}

std::unique_ptr<Run::BoundLevel> Run::bind(const Level &level, BoundLevel *outer)
{
    // A false answer is only noted in m_stopped; binding goes on.
    if (m_progress && !m_progress(0)) // a large manifest takes its time to be read
        m_stopped = true;
    const Table &table = Catalogue::instance().table(fullName(level.table));
    auto bound = std::make_unique<BoundLevel>(BoundLevel {&level, outer, table.name, rows(level.table), {}, {}});
    // The outermost level only lends its columns to the others: its rules and inner levels aren't
    // bound here, nor are its rows counted in m_total.
    if (!outer)
        return bound;
    // A record's key begins with that of the record around it.
    QStringList shared;
    if (!level.section) {
        const QStringList &around = Catalogue::instance().table(outer->table).key;
        // Keys are paired by position from the second column on: under a key of (a, b, c) an inner
        // (a, b, c, d) is found by b and c. The inner key therefore has to be at least as long as
        // the outer one.
        for (qsizetype i = 1; i < around.size(); ++i) {
            shared << table.key.at(i);
            bound->key << outer->rows.indexOf(around.at(i));
        }
    }
    if (level.column)
        shared << level.column;
    if (!shared.isEmpty())
        bound->byOuter = index(level.table, shared.join(','));
    m_total += bound->rows.size();

    // These are bound to the outer level, as they are about the record around and not about a
    // single row of this level.
    bound->where = bind(level.where, {}, outer);
    bound->count = bind(level.count, outer);
    bound->after = bind(level.after, outer);
    // Each list is bound by a call of its own, so a chain never runs from one list into the next.
    for (const RuleList *rules : level.rules)
        for (BoundRule &rule : bind(rules, bound.get()))
            bound->rules.push_back(std::move(rule));
    // Inner levels keep a plain pointer to this one, which holds because the object stays where it
    // is when its unique_ptr is moved.
    for (const Level *inner : level.inner)
        if (inner && inner->who & who)
            bound->inner.push_back(bind(*inner, bound.get()));
    return bound;
}

}
