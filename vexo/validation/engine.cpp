/*
 * Judges one message by tables of rules and gathers the faults as lines of a log. A Run binds the
 * sections that concern the message's type to their rows, then walks the records from the head
 * inwards. At each record holds() decides a test, apply() turns a fault into a finding and write()
 * puts the headings above it, so a heading without findings doesn't show. Findings, progress and
 * the stop flag are kept in the Run and shared by these steps. The character map is read before
 * the walk, since checks of characters depend on it.
 */
#include "vexo/validation/engine.h"
#include "commkit/common.h"
#include "vexo/validation/formats.h"
#include "vexo_comm/vexo_common.h"

namespace rules {

namespace {

const Texts texts("vexo_validator.lng");

// Text that is blank, has a fraction or overflows 64 bits doesn't convert, so it is refused rather
// than read as 0: with `least` 2, both "1" and "" fail.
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
// The constructor of Run calls this, so an unknown type throws there, before execute() could turn
// it into a failure text.
const Kind &kindOf(const QString &type)
{
    for (const Kind &kind : kinds)
        if (type == kind.type)
            return kind;
    throw Error("There are no rules for " + type + ".");
}

// Returns a reference so that the caller can assign a level by its number, which must lie in 0 to
// 5.
int &outlineLevel(TNodePosData &position, int level)
{
    int *const levels[] {&position.L0, &position.L1, &position.L2, &position.L3, &position.L4, &position.L5};
    return *levels[level];
}

}

// Puts the number that the test compares with into the text, so the rule states its limit only
// once.
QVariantList limit(const Record &, const Rule &rule)
{
    return {rule.test.number};
}
QVariantList value(const Record &record, const Rule &rule)
{
    return {record.text(rule.field.text())};
}

// The nearest record that has the column decides, even if its value there is empty; a record
// without a row is passed over.
QString Record::text(ColumnName column) const
{
    for (const Record *record = this; record; record = record->outer)
        if (record->row.exists() && record->row.has(column))
            return record->row.text(column);
    return {};
}

// Members are initialised in the order of their declaration, and m_prefix is cut from
// m_type.table, so m_type must stay declared before it. "DELTA_X" would give "DELTA_".
Run::Run(const MessageKey &message, ValidationProgress progress)
    : who(kindOf(message.type).who), m_type(messageType(message.type)), m_prefix(QString(m_type.table).section('_', 0, 0) + "_"),
      m_own(message.where()), m_progress(std::move(progress))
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
    // A cancelled run hands over no findings, but one that ended in an Error still returns those
    // gathered before it, next to the failure.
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
    // The head's level is made here, its table named without the prefix. BoundLevel keeps a
    // pointer to its Level, so `head` must outlive `top`.
    const Level head {.who = who, .table = m_type.table + m_prefix.size()};
    const std::unique_ptr<BoundLevel> top = bind(head, nullptr);
    for (const Level &section : sections())
        if (section.who & who)
            top->inner.push_back(bind(section, top.get()));

    m_sinceProgress.start();
    Record record(*this);
    // Comes after the binding because read() sizes the texts by the fields bound so far.
    read(record, *top, top->rows.first());
    Node node;
    for (const auto &section : top->inner) {
        if (m_stopped)
            break;
        // Neighbours with one title are one section of the log.
        if (!node.level || QLatin1String(node.level->section) != QLatin1String(section->level->section))
            node = {.level = section->level};
        node.position.L0 = section->level->L0;
        examine(*section, record, node);
    }
}

// ---- What the rules' functions ask for

QString Run::say(const QString &key, const QVariantList &arguments) const
{
    // The lookup without arguments only tests whether the type's own file has the key; if not, the
    // manifest's text serves.
    QString file = kindOf(m_type.code).texts;
    if (Lang_XLat(gsUserLang, file, key).isEmpty())
        file = "vexo_vmcm.lng";
    return arguments.isEmpty() ? Lang_XLat(gsUserLang, file, key) : Lang_XLat(gsUserLang, file, key, arguments);
}

void Run::report(Node &node, const QString &text, const TNodePosData &position, int deeper)
{
    write(node);
    m_findings << Finding {node.depth + 1 + deeper, text, position};
}

// Writes the outer headings first and each one once. report() calls this before it adds its line,
// which keeps headings above their findings.
void Run::write(Node &node)
{
    if (node.written)
        return;
    if (node.outer)
        write(*node.outer);
    m_findings << Finding {node.depth, node.record ? node.level->caption(*node.record) : say(node.level->section), node.position};
    node.written = true;
}

// ---- The walk

void Run::step()
{
    ++m_done;
    if (!m_progress || m_sinceProgress.elapsed() < 50)
        return;
    // With 250 of 400 records done this passes 62. The product is taken in 64 bits so that large
    // counts don't overflow, and 99 is the most the walk reports. A callback that returns false
    // stops the loops at their next check.
    if (!m_progress(qMin(99, int(qint64(m_done) * 100 / qMax(1, m_total)))))
        m_stopped = true;
    m_sinceProgress.restart();
}

void Run::read(Record &record, const BoundLevel &level, const Row &row)
{
    record.row = row;
    record.texts.resize(level.fields.size());
    for (qsizetype i = 0; i < level.fields.size(); ++i) {
        QString &text = record.texts[i];
        // One Record serves all the rows of a level, so the text of the previous row must go
        // before the columns are joined.
        text.clear();
        for (const int column : level.fields.at(i))
            text += row.exists() ? row.text(column) : QString();
    }
}

void Run::examine(const BoundLevel &bound, const Record &outer, Node &node)
{
    const Level &level = *bound.level;
    // The condition is tested on the record around the level; if it fails, even the rules that
    // count records are skipped.
    if (level.where.kind != Check::None && !holds(bound.where, outer, 0, nullptr))
        return;
    QList<int> own;
    // Finds the rows that belong to the outer record. The values must be in the order of the
    // index: shared key columns first, then the value that `only` demands of `column`. Without
    // either, every row of the table belongs.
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
    // A level with outline 3 sets L2 to 0 here, and L3 to each record's own number in the loop.
    if (level.outline > 1)
        outlineLevel(position, level.outline - 1) = 0; // the folder that holds these records
    const int records = int(own.size());
    // Gets the full count, taken before the head is cut to one record, so a rule can still see
    // that there were too many.
    apply(bound.count, outer, node, position, records);
    if (bound.table == m_type.table && records > 1)
        own.resize(1); // a message has one head, whatever the table holds
    Group group {*this, outer, node, bound.rows, own, position};
    if (level.before && !level.before(group))
        return;

    const int keyColumn = bound.rows.indexOf(Catalogue::instance().table(bound.table).key.last());
    Record record(*this, &outer);
    for (const int at : own) {
        if (m_stopped)
            return;
        step();
        read(record, bound, bound.rows.at(at));
        if (level.outline)
            outlineLevel(position, level.outline) = record.row.value(keyColumn).toInt();
        // `position` lives on from record to record, so what locate() may have changed for the
        // last one is set anew.
        position.Action = level.action;
        if (level.action != FieldPlace::Page)
            position.FieldName = record.row.text(keyColumn);
        if (level.locate)
            level.locate(record, position);
        // With a caption each record has a heading of its own; without one its findings go
        // directly under the outer node.
        Node line {.outer = &node, .depth = node.depth + 1, .level = &level, .record = &record, .position = position};
        Node &place = level.caption ? line : node;
        if (apply(bound.rules, record, place, position))
            for (const auto &inner : bound.inner)
                examine(*inner, record, place);
        // Lines that apply() set aside for the section follow once the record and all inside it
        // are done; exchange() empties the list for the next record.
        if (!node.beside.isEmpty()) {
            write(node);
            m_findings += std::exchange(node.beside, {});
        }
    }
    apply(bound.after, outer, node, group.position, records);
}

// Four lines of an address are examined as one: the control of the first that has characters which can't be sent.
static QString controlAtFault(const Record &record, const Rule &rule)
{
    // For a field "ADDR1..4" with the control "wAddr1", a bad character in ADDR3 only gives
    // "wAddr3". Other rules keep the control they name.
    const QString control = rule.focus.formControl, lines = rule.field.text();
    if (rule.test.kind == Check::Unicode && lines.endsWith("1..4"))
        for (char line = '1'; line <= '4'; ++line)
            if (!ChkUnicode(record.text(lines.chopped(4) + line)).isEmpty()) {
                const QString found = control.chopped(1) + line;
                return found == "wFwdrAddr4" ? "wFwdrCity" : found; // only there the last line has a name of its own
            }
    return control;
}

bool Run::apply(const std::vector<BoundRule> &rules, const Record &record, Node &node, const TNodePosData &position, int records)
{
    // Once a rule of a chain has reported, the rest of that chain is skipped, until a rule marked
    // independent starts the next.
    bool reported = false;
    QString last; // field and text of the last finding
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
        place.Column = rule.field.text();
        // The rule's own control wins. Otherwise, on a window with one page, the first column of
        // the field serves: "ADDR1..4" gives "ADDR1".
        if (!rule.focus.control.isEmpty())
            place.Control = rule.focus.control.text();
        else if (place.L0 < 0) // the window has one page, which knows its columns
            place.Control = QString(rule.field.text()).section("..", 0, 0);
        if (rule.focus.action != FieldPlace::Page) {
            place.Action = rule.focus.action;
            place.Focus = {rule.focus.form, controlAtFault(record, rule)};
        }
        QString text = say(rule.text.key.text(), arguments);
        if (!message.isEmpty())
            text = texts("FIELD_AND_FAULT", text, message);
        // A telephone number has a rule for its letters and one for its form: both may refuse the same characters.
        const QString found = rule.field.text() + text;
        // Compares with the directly preceding finding alone, since exchange() replaces `last`
        // each time.
        if (std::exchange(last, found) == found)
            continue;
        // Needs a node that has an outer one; examine() adds these lines after the record.
        if (rule.order & inSection)
            node.outer->beside << Finding {node.depth, text, place};
        else
            report(node, text, place);
        // Makes examine() skip the levels inside this record as well as the remaining rules.
        if (rule.order & ends)
            return false;
    }
    return true;
}

bool Run::holds(const BoundCheck &bound, const Record &record, int records, QString *message) const
{
    // A place that isn't among the record's texts, such as a negative one cast to a huge size,
    // yields an empty text.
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
    // With 'M' an empty text matches no choice, so OneOf is false and NotOneOf true for it; rules
    // that allow an empty field need a condition of their own.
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
    // Text that is no number counts as 0 here and in Below, so an empty field is below 1 and not
    // above it.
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
    // The index holds the record itself, so only a second hit makes a duplicate.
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
    // The count reaches only the lists `count` and `after`; for a record's own rules apply()
    // passes 0.
    case Check::NoRecords:
        return records == 0;
    case Check::Records:
        return records > check.number;
    }
    return false;
}

}
