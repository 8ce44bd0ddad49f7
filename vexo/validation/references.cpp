// The government messages that a manifest answers, and its declaration.
#include "vexo/validation/tables.h"

namespace rules {

namespace {

// A query must be answered in at least one of its items.
bool unanswered(const Record &record)
{
    const Rows &items = record.run.rows("QRYDTL");
    // The index gives positions in the rows of the same table, which is why they can be used on
    // items below.
    const QList<int> &own = record.run.index("QRYDTL", "QUERY_REF_NO").find({record.text("REF_NO")});
    // Blanks are no answer. A query without any items counts as unanswered too, since none_of
    // holds for an empty list.
    return std::none_of(own.begin(), own.end(), [&](int at) { return !isBlank(items.at(at).text("RESPONSE")); });
}

constexpr Rule referenceNumber[] {
    {CM | MT, "", {}, moreThan(9), "REF_DTLS_EXCEED"},
};
// An empty container message answers queries only: "M" passes in a cargo manifest but gives 1221
// there.
constexpr Rule reference[] {
    {CM | MT, "RESPONSE_IND", {}, blank, "1220"},
    {CM, "RESPONSE_IND", {}, isNot("Q|M|O"), "1221", {}, orElse},
    {MT, "RESPONSE_IND", {}, isNot("Q"), "1221", {}, orElse},
    {CM, "RESPONSE_IND", {}, english, "RESP_IND", {}, inSection},
    {CM | MT, "REF_NO", {}, blank, "1250"},
    {CM | MT, "REF_NO", {}, english, "GOV_REF_NO", {}, inSection},
};

constexpr Rule queryNumber[] {
    {CM | MT, "", {}, moreThan(99), "1260"},
};
// The two unicode rules differ only in their place: before the length test for an empty container
// message, after it for a cargo manifest.
constexpr Rule queryItem[] {
    {CM, "QUERY_ITEMNO", {}, blank, "QRY_ITEM_NO_MISS"},
    {MT, "RESPONSE", {}, unicode, "QRY_RESP", at("dbmQryResponse")},
    {CM | MT, "RESPONSE", {}, longerThan(700), "QRY_RESP_LENGTH_EXCEED", at("dbmQryResponse")},
    {CM, "RESPONSE", {}, unicode, "QRY_RESP", at("dbmQryResponse")},
};
constexpr Rule answers[] {
    {CM | MT, "", {}, when(unanswered), "1261"},
};

// The first three give one text at most. The last two stand apart, so a blank code with STATEMENT
// 1 gives 10300 and 10302.
constexpr Rule declaration[] {
    {CM, "DECLARE_CODE", {}, blank, "10300"},
    {CM, "DECLARE_CODE", {}, notIn(Declarations), "10301", {}, orElse},
    {CM, "DECLARE_CODE", {}, english, "DECL_CODE", {}, orElse},
    {CM, "DECLARE_CODE", {of("STATEMENT", is("1"))}, isNot("001"), "10302"},
    {CM, "DECLARE_CODE", {of("STATEMENT", is("2"))}, isNot("002|003|004"), "10303"},
};

// The outline numbers references in an order of its own; -1 when it doesn't show this one.
int outlineNumber(Run &run, const QString &columns, const QVariantList &key, const char *level)
{
    // The key's values must come in the order in which the columns are named.
    const Row row = run.index("TREE", columns).first(key);
    return row.exists() ? row.toInt(level) : -1;
}

}

const RuleList referenceRules = reference, referenceCount = referenceNumber;
const RuleList queryRules = queryItem, queryCount = queryNumber, queryAnswers = answers;
const RuleList declarationRules = declaration;

// A manifest answers queries, or one demand, or one advice.
bool examineReferences(Group &group)
{
    const RowIndex &byKind = group.run.index("REF", "RESPONSE_IND");
    // Counts the kinds that occur, not the records: three queries make 1, a query and a demand
    // make 2.
    int kinds = 0;
    for (const char *kind : {"Q", "O", "M"})
        kinds += !byKind.find({kind}).isEmpty();
    if (kinds > 1)
        group.run.report(group.node, group.run.say("REF_DTLS_DIFF_TYPE"), group.position);
    // Two records of kind M count as one kind and pass the test above, so they are caught here
    // with 1201.
    if (const QString first = group.rows.first().text("RESPONSE_IND"); (first == "M" || first == "O") && group.own.size() > 1)
        group.run.report(group.node, group.run.say("1201"), group.position);
    // The records are examined even when the mixture was reported.
    return true;
}

void locateReference(const Record &record, TNodePosData &position)
{
    position.L1 = outlineNumber(record.run, "L0,CAPTION", {int(ReferenceDetails), record.text("REF_NO")}, "L1");
}

void locateQuery(const Record &record, TNodePosData &position)
{
    // Searches below the L1 that locateReference finds, so the reference has to be located before
    // its items.
    position.L2 =
        outlineNumber(record.run, "L0,L1,CAPTION", {int(ReferenceDetails), position.L1, record.text("QUERY_ITEMNO")}, "L2");
}

}
