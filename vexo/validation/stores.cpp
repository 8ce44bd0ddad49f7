// Dutiable stores: what a ship or aircraft carries for its own use, and what it loads here.
#include "platform/service/host.h"
#include "vexo/validation/tables.h"
#include "vexo_comm/vexo_common.h"

#include <limits>

namespace rules {

namespace {

// Finds the DC_TYPE row for the record's type code through an index that the run provides. The
// quantity findings take their description from it, otherClass() the class.
Row storesTypeOf(const Record &record)
{
    return record.run.index("DC_TYPE", "CODE").first({record.text("TYPE_CODE")});
}
QVariantList storesType(const Record &record, const Rule &)
{
    return {storesTypeOf(record).text("DESCRIPTION")};
}
// Compares the class stored in the record with the one DC_TYPE gives its type: a row under "L"
// whose type belongs to "T" is true here.
bool otherClass(const Record &record)
{
    return storesTypeOf(record).text("CLASS") != record.text("CLASS");
}
// Class, type code and unit are looked up together, so a unit that DutiableCode lists only for
// another type doesn't count.
bool otherUnit(const Record &record)
{
    return record.run.index("DutiableCode", "CLASS,CODE,UNIT")
        .find({record.text("CLASS"), record.text("TYPE_CODE"), record.text("QTY_UNIT")})
        .isEmpty();
}

// held is everything but E, not just S: a row with status "X" meets the held rules and gets 9431
// as well.
constexpr Check loaded = of("GOOD_STATUS", is("E")), held = of("GOOD_STATUS", isNot("E"));
// As a lower bound this excludes no int, so the QTY rule that uses it asks only for a whole
// number. "-3" gets past it and is stopped by the next rule, which starts from 0.
constexpr int anyNumber = std::numeric_limits<int>::min();

// The description is asked for only once there is a permit: a row with status E and neither gets
// 9451 but not 9461.
constexpr Rule stores[] {
    {CM, "STRDTL_ID", {}, blank, "STR_ITEM_NO_MISS"},
    {CM, "TYPE_CODE", {held}, blank, "9200"},
    {CM, "TYPE_CODE", {held}, notIn(StoresTypes), "9201", {}, orElse},
    {CM, "TYPE_CODE", {held}, when(otherClass), "COMMOD_CLASS_INV", {}, orElse},
    {CM, "TYPE_CODE", {held}, english, "COMMOD_TYPE_CODE"},
    {CM, "QTY", {}, blank, {"9300A", storesType}},
    {CM, "QTY", {}, notWholeFrom(anyNumber), {"STR_QTY_INV", value}, {}, orElse},
    {CM, "QTY", {}, notWholeFrom(0), {"9301A", storesType}, {}, orElse},
    {CM, "QTY", {}, english, "STR_QTY", {}, orElse},
    {CM, "QTY", {of("QTY_UNIT", filled)}, is("0"), {"9401A", storesType}},
    {CM, "QTY_UNIT", {filled}, when(otherUnit), "9402"},
    {CM, "QTY_UNIT", {filled}, english, "QTY_UNIT"},
    {CM, "GOOD_STATUS", {}, isNot("E|S"), "9431"},
    {CM, "PERMIT", {loaded}, blank, "9451"},
    {CM, "PERMIT", {held}, filled, "STR_PERMIT_CANT_EXIST"},
    {CM, "PERMIT", {loaded}, english, "STR_PERMIT"},
    {CM, "GOOD_DESC", {of("PERMIT", filled)}, blank, "9461"},
    {CM, "GOOD_DESC", {loaded, of("PERMIT", filled)}, unicode, "STR_DESC"},
    {CM, "GOOD_DESC", {held}, unicode, "STR_DESC"},
};

// The first class of commodity without a row. Where both kinds of stores are declared, either may hold it.
bool classMissing(Group &group, const char *status, bool anyStatus)
{
    // One missing class is enough: with rows for H and T only, the search ends at L, and the
    // caller makes a single finding.
    for (const char *type : {"H", "L", "T", "M"})
        if (anyStatus ? group.run.index("STRDTL", "CLASS").find({type}).isEmpty()
                      : group.run.index("STRDTL", "CLASS,GOOD_STATUS").find({type, status}).isEmpty())
            return true;
    return false;
}

// MAX_STORES counts only if it reads as a number, and then even 0 is the limit. Without it, or
// without a data manager, ok stays false and the limit is the number of rows in DC_TYPE.
int storesLimit(Run &run)
{
    DataManager *data = Host::instance().data;
    bool ok = false;
    const int set = data ? data->parameter("VEXO", "MAX_STORES").toInt(&ok) : 0;
    return ok ? set : run.rows("DC_TYPE").size();
}

// Goes through the types of DC_TYPE, not through the declared rows, so that a type without any row
// is noticed too. With least and most both 1, no row and two rows are each a finding; with 0 and
// 10, only the eleventh row makes one.
void examineTypes(Group &group, const char *status, int least, int most, const char *text)
{
    const RowIndex &byType = group.run.index("STRDTL", "GOOD_STATUS,TYPE_CODE");
    for (const Row type : group.run.rows("DC_TYPE"))
        if (const qsizetype rows = byType.find({status, type.text("CODE")}).size(); rows < least || rows > most)
            group.run.report(group.node, group.run.say(text, {type.text("DESCRIPTION")}), group.position);
}

}

// The table itself is local to this file. This name is visible to others because tables.h declares
// it extern; a const without that would stay local too.
const RuleList storesRules = stores;

bool examineStoresLoaded(Group &group)
{
    Run &run = group.run;
    const QString mode = group.outer.text("TXPRT_MODE"), direction = group.outer.text("IO_BOUND");
    const QString statement = group.outer.text("STATEMENT");
    if (group.outer.text("STORE_LOAD_DECLARE") != "True")
        return false;
    // Only ships that leave, in their second statement, load stores.
    const char *refusal = statement == "1"     ? "STR_LOAD_CANT_EXIST1"
        : direction == "I"                     ? (QString("1248").contains(mode) && !mode.isEmpty() ? "STR_LOAD_CANT_EXIST3" : "")
        : mode == "2"                          ? "STR_LOAD_CANT_EXIST2"
        : statement != "2" || direction != "O" ? ""
        : mode == "4"                          ? "STR_LOAD_CANT_EXIST4"
        : !isShip(mode)                        ? ""
                                               : nullptr;
    // Null lets the examination go on, an empty text ends it silently, and a key ends it with a
    // finding. Statement 2, direction O and mode 4 give STR_LOAD_CANT_EXIST4. The test for an
    // empty mode above is needed because contains() is true for an empty string.
    if (refusal) {
        if (*refusal && !group.own.isEmpty())
            run.report(group.node, run.say(refusal), group.position);
        return false;
    }
    // With both kinds declared, examineStoresHeld() looks for the classes among rows of either
    // status. Whatever gets this far also passes the refusals there, so the check isn't lost.
    if (group.outer.text("STORE_HELD_DECLARE") != "True" && classMissing(group, "E", false))
        run.report(group.node, run.say("COMMOD_CLASS_MISS"), group.position);
    examineTypes(group, "E", 0, 10, "COMMOD_TYPE_CODE_MAX_EXCEED");
    // The total follows from ten rows for each type: with a limit of 12, 120 rows pass and 121
    // don't.
    if (const int most = 10 * storesLimit(run); group.own.size() > most)
        run.report(group.node, run.say("STR_LOAD_MAX_EXCEED", {most}), group.position);
    return true;
}

bool examineStoresHeld(Group &group)
{
    Run &run = group.run;
    const QString mode = group.outer.text("TXPRT_MODE"), statement = group.outer.text("STATEMENT");
    if (group.outer.text("STORE_HELD_DECLARE") != "True")
        return false;
    // Read like the refusal of loaded stores, but the direction doesn't matter here, and mode 4 is
    // admitted beside ships.
    const char *refusal = statement == "1" ? "STR_HELD_CANT_EXIST1"
        : statement != "2"                 ? ""
        : mode == "2"                      ? "STR_HELD_CANT_EXIST2"
        : !isShip(mode) && mode != "4"     ? ""
                                           : nullptr;
    if (refusal) {
        if (*refusal) // declaring them is the fault, whether there are any or not
            run.report(group.node, run.say(refusal), group.position);
        return false;
    }
    if (classMissing(group, "S", group.outer.text("STORE_LOAD_DECLARE") == "True"))
        run.report(group.node, run.say("COMMOD_CLASS_MISS"), group.position);
    // Exactly one row for each type, so a missing type and a doubled one give the same text. That
    // is why the total below has no factor of ten.
    examineTypes(group, "S", 1, 1, "COMMOD_TYPE_CODE_MISS");
    if (const int most = storesLimit(run); group.own.size() > most)
        run.report(group.node, run.say("STR_HELD_MAX_EXCEED", {most}), group.position);
    return true;
}

// Each class of commodity has a grid of its own. Where it has several rows of a type, the finding leads to none of them.
void locateStores(const Record &record, TNodePosData &position)
{
    static const QHash<QString, QString> grids {{"EH", "wgSSOil_Temp"}, {"EL", "wgSSLiquor_Temp"}, {"EM", "wgSSAlcohol_Temp"},
        {"ET", "wgSSTobacco_Temp"}, {"SH", "wgSOil"}, {"SL", "wgSLiquor"}, {"SM", "wgSAlcohol"}, {"ST", "wgSTobacco"}};
    const QString status = record.text("GOOD_STATUS"), type = record.text("TYPE_CODE");
    // The key is status and class, as in "EL". A pair that isn't in the table gives an empty
    // Control, so the finding names no grid.
    position.Control = grids.value((status + record.text("CLASS")).toUpper());
    if (record.run.index("STRDTL", "GOOD_STATUS,TYPE_CODE").find({status, type}).size() == 1) {
        position.Action = FieldPlace::Stores;
        position.FieldName = type;
    }
}

}
