// The words in which the customs rules are written. A rule is one line of a table, and one engine runs them all:
//
//     {CM, "VESSEL_TYPE", {filled}, notIn(VesselTypes), "1902", at("dblkpcmbxVType")},
//
// reads: in a cargo manifest, a vessel type that was filled in and isn't in the list of vessel types gives the text
// 1902, which leads to the control of that name. Columns that a record doesn't have are those of the record around it:
// a cargo item's rule may ask for the consignment's transhipment flag and the manifest's transport mode.
#pragma once

#include "platform/data/rows.h"
#include "vexo_comm/outline.h"

#include <algorithm>
#include <array>
#include <span>

namespace rules {

// The messages that a rule belongs to: manifest, empty container, deletion of bill (the latter two come from the DELTA_
// tables), carrier information, acknowledgement, query response.
enum Who : unsigned { CM = 1, MT = 2, MA = 4, All = 7, Delta = 6, CI = 8, ACK = 16, QR = 32 };

// The name of a column or text, which a table may put together: Name("NP") + n + "_NAME".
class Name
{
public:
    constexpr Name(const char *text = "") { append(text); }
    constexpr Name operator+(const char *text) const
    {
        Name longer = *this;
        longer.append(text);
        return longer;
    }
    constexpr Name operator+(int number) const
    {
        const char digit[] = {char('0' + number % 10), 0};
        return (number > 9 ? *this + number / 10 : *this) + digit;
    }
    constexpr const char *text() const { return m_text; }
    constexpr bool isEmpty() const { return !m_size; }

private:
    constexpr void append(const char *text)
    {
        for (; *text; ++text)
            m_text[m_size++] = *text; // too long a name doesn't compile
    }
    char m_text[31] {};
    unsigned char m_size = 0;
};

// Code lists, and what a message declares and uses.
enum List {
    NoList,
    Ports,
    AirPorts,
    Countries,
    PartyCountries,
    Currencies,
    HandlingLocations,
    VesselTypes,
    PackageTypes,
    Declarations,
    StoresTypes,
    ConsignmentWeights,
    CargoWeights,
    CargoVolumes, // units of measure
    DeclaredForwarders,
    UsedForwarders,
    DeclaredContainers,
    UsedContainers
};

class Record;
struct Group;

// A statement about a field: a condition of a rule, or the fault that it looks for.
struct Check
{
    // clang-format off
    enum Kind {
        None, Blank, Filled, Empty, Given, OneOf, NotOneOf, Fits, FitsNot, English, Unicode, Contact, LongerThan, LengthNot,
        Contains, StartsWith, StartsBlank, InList, NotInList, NotInListExactly, NotWhole, NotDecimal, Above, Below,
        OneOfTwo, NotOneOfTwo, Same, Duplicate, Rejected, Function, NoRecords, Records
    } kind = None;
    // clang-format on
    const char *text = ""; // choices "A|B", a picture, another column
    int number = 0;
    List list = NoList;
    bool (*function)(const Record &) = nullptr;
    Name field; // empty: the rule's own
};

// clang-format off
// Blank is nothing but blanks, empty is no character at all.
constexpr Check blank {Check::Blank}, filled {Check::Filled}, empty {Check::Empty}, given {Check::Given};
// One of the choices "A|B" exactly; an empty value is none of them.
constexpr Check is(const char *choices) { return {Check::OneOf, choices}; }
constexpr Check isNot(const char *choices) { return {Check::NotOneOf, choices}; }
constexpr Check sameAs(const char *column) { return {Check::Same, column}; }
constexpr Check contains(const char *part) { return {Check::Contains, part}; }
constexpr Check startsWith(const char *part) { return {Check::StartsWith, part}; }
constexpr Check startsBlank(int length) { return {Check::StartsBlank, "", length}; }
constexpr Check longerThan(int length) { return {Check::LongerThan, "", length}; }
constexpr Check lengthIsNot(int length) { return {Check::LengthNot, "", length}; }
constexpr Check lineFeed = contains("\n");
// Pictures: see formats.h.
constexpr Check fits(const char *picture) { return {Check::Fits, picture}; }
constexpr Check fitsNot(const char *picture) { return {Check::FitsNot, picture}; }
constexpr Check lowerCase = fits("ChkLoCase");
constexpr Check rejected {Check::Rejected}; // by the registration-number check
// These three put their message behind the rule's text, which is the field's name.
constexpr Check english {Check::English}, unicode {Check::Unicode}, contact {Check::Contact};
// Code lists are searched without regard to letter case, but for one.
constexpr Check in(List list) { return {Check::InList, "", 0, list}; }
constexpr Check notIn(List list) { return {Check::NotInList, "", 0, list}; }
constexpr Check notExactlyIn(List list) { return {Check::NotInListExactly, "", 0, list}; }
// No number, or one that is too small.
constexpr Check notWholeFrom(int least) { return {Check::NotWhole, "", least}; }
constexpr Check notNumberFrom(int least) { return {Check::NotDecimal, "", least}; }
constexpr Check above(int number) { return {Check::Above, "", number}; }
constexpr Check below(int number) { return {Check::Below, "", number}; }
// One of the two is filled and the other blank; and its opposite, where blanks count as a text.
constexpr Check eitherThisOr(const char *column) { return {Check::OneOfTwo, column}; }
constexpr Check notEitherThisOr(const char *column) { return {Check::NotOneOfTwo, column}; }
// Another record has the same in the columns "A,B".
constexpr Check duplicate(const char *columns) { return {Check::Duplicate, columns}; }
constexpr Check when(bool (*function)(const Record &)) { return {Check::Function, "", 0, NoList, function}; }
// About the number of records, in a level's own rules.
constexpr Check none {Check::NoRecords};
constexpr Check moreThan(int records) { return {Check::Records, "", records}; }
// clang-format on

constexpr Check of(Name field, Check check)
{
    check.field = field;
    return check;
}
// Transport modes: 1 ocean, 2 rail, 4 air, 8 river.
constexpr Check mode(const char *choices)
{
    return of("TXPRT_MODE", is(choices));
}
constexpr Check ship = mode("1|8"), surface = mode("1|2|8"), air = mode("4");
constexpr Check inbound = of("IO_BOUND", is("I")), outbound = of("IO_BOUND", is("O"));

// A text's key, and what fills its placeholders.
struct Rule;
using Arguments = QVariantList (*)(const Record &, const Rule &);
struct Wording
{
    constexpr Wording(const char *key) : key(key) { }
    constexpr Wording(Name key = "", Arguments arguments = nullptr) : key(key), arguments(arguments) { }
    Name key;
    Arguments arguments = nullptr;
};
QVariantList limit(const Record &, const Rule &); // the number that the rule tests
QVariantList value(const Record &, const Rule &); // the field's text

// Where the fault is mended: a control of the page, or one in a dialog that an action of the editor opens.
struct Focus
{
    Name control;
    FieldPlace action = FieldPlace::Page;
    const char *form = "", *formControl = "";
};
constexpr Focus at(Name control)
{
    return {control};
}
constexpr Focus dialog(FieldPlace action, const char *form, const char *control)
{
    return {"", action, form, control};
}

enum Order : unsigned {
    orElse = 1, // only when no rule before it has reported, back to the last one without this word
    ends = 2, // when it reports, nothing more of the record is examined
    inSection = 4, // reported beside the record instead of under it
};

struct Rule
{
    unsigned who;
    Name field; // "CR_ADDR1..4": the four lines joined
    Check when[4]; // all of them must hold
    Check test; // the fault
    Wording text;
    Focus focus {};
    unsigned order = 0;
};
using RuleList = std::span<const Rule>;

// One table out of several, for groups of rules that recur with other names.
template <size_t... N>
constexpr auto joined(const std::array<Rule, N> &...parts)
{
    std::array<Rule, (N + ...)> all {};
    size_t at = 0;
    ((std::copy(parts.begin(), parts.end(), all.begin() + at), at += N), ...);
    return all;
}

// A kind of record and its place in the message and in the log.
struct Level
{
    unsigned who;
    const char *section = nullptr; // text of its section in the log; records inside others have none
    const char *table; // without the prefix M_ or DELTA_
    QString (*caption)(const Record &) = nullptr; // of a record's node in the log; without one its findings join the section's
    int L0 = -1; // section of the outline
    int outline = 0; // level of the outline that holds the record's number
    FieldPlace action = FieldPlace::Page; // opens the record's dialog or selects its row, found by the last part of its key
    const char *control = "";
    void (*locate)(const Record &, TNodePosData &) = nullptr; // where the outline doesn't hold the record's own number
    const char *column = nullptr, *only = nullptr; // takes just the records with this value in the column
    Check where {}; // about the record around: else there is nothing to examine
    const RuleList *count = nullptr; // rules about the number of records
    bool (*before)(Group &) = nullptr; // what no table can say; false: leave the records alone
    const RuleList *rules[2] {};
    const Level *inner[3] {};
    const RuleList *after = nullptr; // about all records, once they have been examined
};

std::span<const Level> sections(); // in the order of the log

}
