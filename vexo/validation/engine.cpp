#include "vexo/validation/engine.h"
#include "commkit/common.h"
#include "platform/data/routines.h"
#include "vexo/validation/formats.h"
#include "vexo_comm/vexo_common.h"

namespace rules {

namespace {

// Where the values of a list stand: a code table, or the message itself.
struct ListSource
{
    List list;
    const char *table, *column;
    const char *kindColumn = nullptr, *kind = nullptr;
};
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
    const qsizetype dots = field.indexOf("..");
    if (dots < 0)
        return {field};
    QStringList columns;
    for (char digit = field.at(dots - 1).toLatin1(); digit <= field.at(dots + 2).toLatin1(); ++digit)
        columns << field.left(dots - 1) + digit;
    return columns;
}

bool isWholeFrom(const QString &text, int least)
{
    bool ok = false;
    const qint64 number = strip(text).toLongLong(&ok);
    return ok && number >= least;
}

bool isNumberFrom(const QString &text, int least)
{
    bool ok = false;
    const double number = strip(text).toDouble(&ok);
    return ok && number >= least;
}

struct Kind
{
    const char *type;
    Who who;
    const char *texts; // those that differ from the manifest's
};
constexpr Kind kinds[] {
    {"EMCM01", CM, "vexo_vmcm.lng"},
    {"EMMT01", MT, "vexo_vmmt.lng"},
    {"EMDL01", MA, "vexo_vmma.lng"},
    {"EMCI01", CI, "vexo_vmci.lng"},
    {"EMDR01", ACK, "vexo_vmack.lng"},
    {"EMQR01", QR, "vexo_vmqr.lng"},
};
const Kind &kindOf(const QString &type)
{
    for (const Kind &kind : kinds)
        if (type == kind.type)
            return kind;
    throw Error("There are no rules for " + type + ".");
}

int &outlineLevel(TNodePosData &position, int level)
{
    int *const levels[] {&position.L0, &position.L1, &position.L2, &position.L3, &position.L4, &position.L5};
    return *levels[level];
}

}

QVariantList limit(const Record &, const Rule &rule)
{
    return {rule.test.number};
}
QVariantList value(const Record &record, const Rule &rule)
{
    return {record.text(rule.field.text())};
}

QString Record::text(ColumnName column) const
{
    for (const Record *record = this; record; record = record->outer)
        if (record->row.exists() && record->row.has(column))
            return record->row.text(column);
    return {};
}

Run::Run(const QString &messageType, QVariant key, ValidationProgress progress)
    : who(kindOf(messageType).who), m_type(::messageType(messageType)), m_prefix(QString(m_type.table).section('_', 0, 0) + "_"),
      m_key(std::move(key)), m_progress(std::move(progress))
{ }

ValidationResult Run::execute()
{
    ValidationResult result;
    try {
        examineAll();
    } catch (const Error &error) {
        result.failure = error.text();
    }
    result.cancelled = m_stopped;
    if (!m_stopped)
        result.findings = std::move(m_findings);
    for (Finding &finding : result.findings) // captions may quote what was pasted into a field
        finding.text = removeLFCR(finding.text).replace('\t', ' ');
    result.clean = !m_stopped && result.failure.isEmpty() && result.findings.isEmpty();
    return result;
}

void Run::examineAll()
{
    readCharacterMap();
    const Level head {.who = who, .table = m_type.table + m_prefix.size()};
    const std::unique_ptr<BoundLevel> top = bind(head, nullptr);
    for (const Level &section : sections())
        if (section.who & who)
            top->inner.push_back(bind(section, top.get()));

    m_sinceProgress.start();
    if (m_progress && !m_progress(0))
        m_stopped = true;
    Record record(*this);
    record.row = top->rows.first();
    for (const QList<int> &field : top->fields)
        record.texts.push_back(record.row.exists() ? record.row.text(field.first()) : QString());
    for (const auto &section : top->inner) {
        if (m_stopped)
            break;
        Node node {.level = section->level};
        node.position.L0 = section->level->L0;
        examine(*section, record, node);
    }
}

// ---- What the rules' functions ask for

QString Run::say(const QString &key, const QVariantList &arguments) const
{
    QString file = kindOf(m_type.code).texts;
    if (Lang_XLat(gsUserLang, file, key).isEmpty())
        file = "vexo_vmcm.lng";
    return arguments.isEmpty() ? Lang_XLat(gsUserLang, file, key) : Lang_XLat(gsUserLang, file, key, arguments);
}

QString Run::fullName(const QString &table) const
{
    const QString name = m_prefix + table;
    return Catalogue::instance().has(name) ? name : table;
}

const Rows &Run::rows(const QString &table)
{
    const QString name = fullName(table);
    if (const auto found = m_rows.find(name); found != m_rows.end())
        return found->second;
    const bool codes = Catalogue::instance().table(name).family == "codes";
    const Rows read = selectRows(name, {{codes ? "LANG_ID" : m_type.key, codes ? gsUserLang : m_key}});
    return m_rows.emplace(name, read).first->second;
}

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

const CodeList &Run::list(List list)
{
    if (const auto found = m_lists.find(list); found != m_lists.end())
        return found->second;
    CodeList codes;
    for (const ListSource &source : listSources) {
        if (source.list != list)
            continue;
        const Rows &all = rows(source.table);
        QList<int> columns;
        for (const QString &column : columnsOf(source.column))
            columns << all.indexOf(column);
        for (const Row row : all)
            if (!source.kind || sameText(row.text(source.kindColumn), source.kind))
                for (const int column : columns)
                    if (const QString code = row.text(column); !code.isEmpty()) {
                        codes.folded << foldKey(code);
                        codes.exact << code;
                    }
    }
    return m_lists.emplace(list, codes).first->second;
}

void Run::report(Node &node, const QString &text, const TNodePosData &position, int deeper)
{
    write(node);
    m_findings << Finding {node.depth + 1 + deeper, text, position};
}

void Run::write(Node &node)
{
    if (node.written)
        return;
    if (node.outer)
        write(*node.outer);
    m_findings << Finding {node.depth, node.record ? node.level->caption(*node.record) : say(node.level->section), node.position};
    node.written = true;
}

// ---- Columns and lists are looked up once, before the first record

Run::Place Run::place(const QString &field, BoundLevel *level)
{
    const QStringList columns = columnsOf(field);
    for (int outwards = 0; level; ++outwards, level = level->outer) {
        if (level->rows.indexOf(columns.first()) < 0)
            continue;
        int at = int(level->names.indexOf(field));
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
    throw Error("No record has the column " + field + " that a rule asks for.");
}

Run::BoundCheck Run::bind(const Check &check, const Name &field, BoundLevel *level)
{
    BoundCheck bound {&check, {}, {}, {}};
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
        bound.other = place(check.text, level);
        break;
    case Check::InList:
    case Check::NotInList:
    case Check::NotInListExactly:
        bound.list = &list(check.list);
        break;
    case Check::Duplicate:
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
    const Table &table = Catalogue::instance().table(fullName(level.table));
    auto bound = std::make_unique<BoundLevel>(BoundLevel {&level, outer, table.name, rows(level.table), {}, {}});
    if (!outer)
        return bound;
    // A record's key begins with that of the record around it.
    QStringList shared;
    if (!level.section) {
        const QStringList &around = Catalogue::instance().table(outer->table).key;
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

    bound->where = bind(level.where, {}, outer);
    bound->count = bind(level.count, outer);
    bound->after = bind(level.after, outer);
    for (const RuleList *rules : level.rules)
        for (BoundRule &rule : bind(rules, bound.get()))
            bound->rules.push_back(std::move(rule));
    for (const Level *inner : level.inner)
        if (inner && inner->who & who)
            bound->inner.push_back(bind(*inner, bound.get()));
    return bound;
}

// ---- The walk

void Run::step()
{
    ++m_done;
    if (!m_progress || m_sinceProgress.elapsed() < 50)
        return;
    if (!m_progress(qMin(99, int(qint64(m_done) * 100 / qMax(1, m_total)))))
        m_stopped = true;
    m_sinceProgress.restart();
}

void Run::examine(const BoundLevel &bound, const Record &outer, Node &node)
{
    const Level &level = *bound.level;
    if (level.where.kind != Check::None && !holds(bound.where, outer, 0, nullptr))
        return;
    QList<int> own;
    if (!bound.key.isEmpty() || level.column) {
        QVariantList key;
        for (const int column : bound.key)
            key << outer.row.value(column);
        if (level.column)
            key << QString(level.only);
        own = bound.byOuter.find(key);
    } else {
        own.resize(bound.rows.size());
        std::iota(own.begin(), own.end(), 0);
    }

    TNodePosData position = node.position;
    position.Control = level.control;
    if (level.outline > 1)
        outlineLevel(position, level.outline - 1) = 0; // the folder that holds these records
    const int records = int(own.size());
    apply(bound.count, outer, node, position, records);
    if (bound.table == m_type.table && records > 1)
        own.resize(1); // a message has one head, whatever the table holds
    Group group {*this, outer, node, bound.rows, own, position};
    if (level.before && !level.before(group))
        return;

    const QString ownKey = Catalogue::instance().table(bound.table).key.last();
    const int keyColumn = bound.rows.indexOf(ownKey);
    Record record(*this, &outer);
    record.texts.resize(bound.fields.size());
    for (const int at : own) {
        if (m_stopped)
            return;
        step();
        record.row = bound.rows.at(at);
        for (qsizetype i = 0; i < bound.fields.size(); ++i) {
            QString &text = record.texts[i];
            text.clear();
            for (const int column : bound.fields.at(i))
                text += record.row.text(column);
        }
        if (level.outline)
            outlineLevel(position, level.outline) = record.row.value(keyColumn).toInt();
        position.Action = level.action;
        if (level.action)
            position.FieldName = record.row.text(keyColumn);
        if (level.locate)
            level.locate(record, position);
        Node own {.outer = &node, .depth = node.depth + 1, .level = &level, .record = &record, .position = position};
        Node &place = level.caption ? own : node;
        if (apply(bound.rules, record, place, position))
            for (const auto &inner : bound.inner)
                examine(*inner, record, place);
        if (!node.beside.isEmpty()) {
            write(node);
            m_findings += std::exchange(node.beside, {});
        }
    }
    apply(bound.after, outer, node, group.position, records);
}

bool Run::apply(const std::vector<BoundRule> &rules, const Record &record, Node &node, const TNodePosData &position, int records)
{
    bool reported = false;
    for (const BoundRule &bound : rules) {
        const Rule &rule = *bound.rule;
        if (bound.independent)
            reported = false;
        const auto applies = [&](const BoundCheck &condition) { return holds(condition, record, records, nullptr); };
        QString message;
        if (reported || !std::all_of(bound.when.begin(), bound.when.end(), applies)
            || !holds(bound.test, record, records, &message))
            continue;
        reported = true;
        const QVariantList arguments = rule.text.arguments ? rule.text.arguments(record, rule) : QVariantList();
        TNodePosData place = position;
        if (!rule.focus.control.isEmpty())
            place.Control = rule.focus.control.text();
        if (rule.focus.action) {
            place.Action = rule.focus.action;
            place.Focus = {rule.focus.form, rule.focus.formControl};
        }
        const QString text = say(rule.text.key.text(), arguments) + message;
        if (rule.order & inSection)
            node.outer->beside << Finding {node.depth, text, place};
        else
            report(node, text, place);
        if (rule.order & ends)
            return false;
    }
    return true;
}

bool Run::holds(const BoundCheck &bound, const Record &record, int records, QString *message) const
{
    const auto textOf = [&](const Place &place) -> const QString & {
        static const QString nothing;
        const Record *at = &record;
        for (int i = 0; i < place.outwards; ++i)
            at = at->outer;
        return size_t(place.at) < at->texts.size() ? at->texts[place.at] : nothing;
    };
    const auto faulty = [&](const QString &found) {
        if (message)
            *message = found;
        return !found.isEmpty();
    };
    const Check &check = *bound.check;
    const QString &text = textOf(bound.field);
    switch (check.kind) {
    case Check::None:
        return true;
    case Check::Blank:
        return isBlank(text);
    case Check::Filled:
        return !isBlank(text);
    case Check::Empty:
        return text.isEmpty();
    case Check::Given:
        return !text.isEmpty();
    case Check::OneOf:
        return MatchChoices('M', text, bound.choices);
    case Check::NotOneOf:
        return !MatchChoices('M', text, bound.choices);
    case Check::Fits:
        return MatchFormat(text, check.text);
    case Check::FitsNot:
        return !MatchFormat(text, check.text);
    case Check::English:
        return faulty(ChkEnglish(text));
    case Check::Unicode:
        return faulty(ChkUnicode(text));
    case Check::Contact:
        return faulty(ChkContactNo(text));
    case Check::LongerThan:
        return text.size() > check.number;
    case Check::LengthNot:
        return text.size() != check.number;
    case Check::Contains:
        return text.contains(QLatin1String(check.text));
    case Check::StartsWith:
        return text.startsWith(QLatin1String(check.text));
    case Check::StartsBlank:
        return isBlank(text.left(check.number));
    case Check::InList:
        return bound.list->folded.contains(foldKey(text));
    case Check::NotInList:
        return !bound.list->folded.contains(foldKey(text));
    case Check::NotInListExactly:
        return !bound.list->exact.contains(text);
    case Check::NotWhole:
        return !isWholeFrom(text, check.number);
    case Check::NotDecimal:
        return !isNumberFrom(text, check.number);
    case Check::Above:
        return text.toDouble() > check.number;
    case Check::Below:
        return text.toDouble() < check.number;
    case Check::OneOfTwo:
        return isBlank(text) != isBlank(textOf(bound.other));
    case Check::NotOneOfTwo:
        return text.isEmpty() == textOf(bound.other).isEmpty();
    case Check::Same:
        return text == textOf(bound.other);
    case Check::Duplicate: {
        QVariantList key;
        for (const int column : bound.columns)
            key << record.row.value(column);
        return bound.alike->find(key).size() > 1;
    }
    case Check::Rejected:
        return !IsValidHKBRN(text);
    case Check::Function:
        return check.function(record);
    case Check::NoRecords:
        return records == 0;
    case Check::Records:
        return records > check.number;
    }
    return false;
}

}
