// The parts of a message in the order in which they are examined, and the records that each holds.
#include "vexo/validation/tables.h"

namespace rules {

namespace {

// ---- Under a cargo item
constexpr Level equipment {
    .who = CM | MT,
    .table = "EQPT",
    .caption = equipmentCaption,
    .action = FieldPlace::Equipment,
    .control = "wdbgrdEQ",
    .count = &equipmentCount,
    .rules = {&equipmentRules},
};
// Without a section or an L0 of its own, as it is reached only through the inner levels of a cargo
// item. Equipment, permits and documents stand above the cargo level because that one takes their
// addresses.
constexpr Level permits {
    .who = CM | MT,
    .table = "DC",
    .caption = [](const Record &record) { return record.run.say("DC", {record.text("PERMIT_NO")}); },
    .action = FieldPlace::Commodity,
    .control = "wdbgrdDC",
    .count = &permitCount,
    .rules = {&permitRules},
};
// The third level under a cargo item, which fills the inner array of Level; a fourth would need a
// longer array in rule.h.
constexpr Level documents {
    .who = CM | MT,
    .table = "SD",
    .caption = [](const Record &record) { return record.run.say("SD", {record.text("DOC_REF")}); },
    .action = FieldPlace::Document,
    .control = "wdbgrdSD",
    .count = &documentCount,
    .rules = {&documentRules},
};

// ---- Under a bill
constexpr Level cargo {
    .who = CM | MT,
    .table = "CARGO",
    .caption = [](const Record &record) { return record.run.say("CARGO", {record.text("CARGO_ID").toInt()}); },
    .outline = 5,
    .count = &cargoCount,
    .rules = {&cargoRules},
    .inner = {&equipment, &permits, &documents},
};
// The middle of the chain from MASTER through CNSGNT and CARGO to EQPT, DC and SD. The outline
// keeps the numbers of the first three in its levels 1, 3 and 5. Here compareForwarders comes
// before the records and can have them left alone by returning false. Both places in rules are
// taken, so further rules for a consignment have to join one of the two lists. The lists are given
// by address, because a constexpr table can point to an object defined in another source file,
// such as placeRules, but can't read its value.
constexpr Level consignments {
    .who = CM | MT,
    .table = "CNSGNT",
    .caption = consignmentCaption,
    .outline = 3,
    .count = &consignmentCount,
    .before = compareForwarders,
    .rules = {&consignmentRules, &placeRules},
    .inner = {&cargo},
};

// A function with a name, unlike most captions here, because a manifest's queries and the replies
// of a query response share it.
QString queryItemCaption(const Record &record)
{
    return record.run.say("QRY_ITEM", {record.text("QUERY_ITEMNO")});
}

// ---- Under a reference
constexpr Level queries {
    .who = CM | MT,
    .table = "QRYDTL",
    .caption = queryItemCaption,
    .locate = locateQuery,
    .where = of("RESPONSE_IND", is("Q")),
    .count = &queryCount,
    .rules = {&queryRules},
    .after = &queryAnswers,
};

// ---- Under a query response: a query's items are numbered, other messages get one text.
constexpr Level replies(Check message, QString (*caption)(const Record &))
{
    // Only records whose SUBMITTED is "False" are taken, so the others are neither counted nor
    // examined at this level. The condition on RESPONSE_IND is about the response around them, not
    // about the reply itself. FieldName carries the item's number, since these levels name no
    // level of the outline that would hold it.
    return {
        .who = QR,
        .table = "QRDTL",
        .caption = caption,
        .locate = [](const Record &record, TNodePosData &position) { position.FieldName = record.text("QUERY_ITEMNO"); },
        .column = "SUBMITTED",
        .only = "False",
        .where = of("RESPONSE_IND", message),
        .count = &replyCount,
        .rules = {&replyRules},
        .after = &replyTexts,
    };
}
// The two conditions exclude each other, so a response has its replies examined by one level only.
// An empty RESPONSE_IND isn't "Q" and falls to the second, which has no caption, so that its
// findings join those of the section.
constexpr Level queryReplies = replies(is("Q"), queryItemCaption), otherReply = replies(isNot("Q"), nullptr);

// ---- The sections of the log
constexpr Level all[] {
    {.who = All, .section = "NODE_GENERAL", .table = "CM", .L0 = General, .count = &generalCount, .rules = {&generalRules}},
    {.who = CM, .section = "NODE_CARRIER", .table = "CM", .L0 = General, .count = &carrierCount, .rules = {&carrierRules}},
    {
        .who = CM | MT,
        .section = "NODE_FWDR",
        .table = "FWDR",
        .caption = [](const Record &record) { return record.run.say("FWDR", {record.text("FWDR_ID")}); },
        .L0 = Forwarders,
        .action = FieldPlace::Forwarder,
        .count = &forwarderCount,
        .rules = {&forwarderRules},
    },
    {
        .who = CM | MT,
        .section = "NODE_CNTNR",
        .table = "CNTNR",
        .caption = [](const Record &record) { return record.run.say("CNTNR", {record.text("CNTNR_NO")}); },
        .L0 = Containers,
        .action = FieldPlace::Container,
        .count = &containerCount,
        .rules = {&containerRules},
    },
    {
        .who = CM,
        .section = "NODE_TRMNL",
        .table = "TRMNL",
        .caption = [](const Record &record) { return record.run.say("TRMNL", {record.text("TERMINAL_NAME")}); },
        .L0 = TerminalOperator,
        .action = FieldPlace::TerminalOperator,
        .count = &terminalCount,
        .rules = {&terminalRules},
    },
    {.who = CM | MT, .section = "NODE_MANIFEST", .table = "CNSGNT", .count = &consignmentTotal},
    {.who = CM | MT, .section = "NODE_MANIFEST", .table = "CARGO", .count = &cargoTotal},
    {
        .who = CM | MT,
        .section = "NODE_MASTER",
        .table = "MASTER",
        .caption = [](const Record &record) { return record.text("MASTER_REF"); },
        .L0 = Master,
        .outline = 1,
        .count = &billCount,
        .rules = {&billRules},
        .inner = {&consignments},
    },
    {
        .who = MA,
        .section = "NODE_DEL_BL",
        .table = "MASTER",
        .caption = [](const Record &record) { return record.text("MASTER_REF"); },
        .L0 = Master,
        .outline = 1,
        .locate = [](const Record &record, TNodePosData &position) { position.FieldName = record.text("MASTER_REF"); },
        .count = &billCount,
        .rules = {&billRules},
    },
    {
        .who = CM,
        .section = "NODE_STR_LOAD",
        .table = "STRDTL",
        .L0 = StoresLoad,
        .locate = locateStores,
        .column = "GOOD_STATUS",
        .only = "E",
        .before = examineStoresLoaded,
        .rules = {&storesRules},
    },
    {
        .who = CM,
        .section = "NODE_STR_HELD",
        .table = "STRDTL",
        .L0 = StoresHeld,
        .locate = locateStores,
        .column = "GOOD_STATUS",
        .only = "S",
        .before = examineStoresHeld,
        .rules = {&storesRules},
    },
    {
        .who = CM | MT,
        .section = "NODE_REF_DTLS",
        .table = "REF",
        .caption = [](const Record &record) { return record.run.say("REF_NO", {record.text("REF_NO")}); },
        .L0 = ReferenceDetails,
        .locate = locateReference,
        .count = &referenceCount,
        .before = examineReferences,
        .rules = {&referenceRules},
        .inner = {&queries},
    },
    {.who = CM, .section = "NODE_DECL", .table = "CM", .L0 = Declaration, .rules = {&declarationRules}},

    {.who = CI, .section = "NODE_GENERAL", .table = "CI", .count = &carrierInfoCount, .rules = {&carrierInfoRules}},
    {.who = CI, .section = "NODE_CARRIER", .table = "CI", .count = &ownCarrierCount, .rules = {&ownCarrierRules}},
    {
        .who = CI,
        .section = "NODE_AGENT",
        .table = "AGENT",
        .caption = [](const Record &record) { return record.run.say("AGENT", {record.text("AGENT_NAME")}); },
        .locate = [](const Record &record, TNodePosData &position) { position.FieldName = record.text("AGENT_ITEM"); },
        .count = &agentCount,
        .rules = {&agentRules},
    },
    {.who = ACK, .section = "NODE_GENERAL", .table = "ACK_DR", .count = &receiptCount, .rules = {&receiptRules}},
    {
        .who = QR,
        .section = "NODE_GENERAL",
        .table = "QR",
        .count = &responseCount,
        .rules = {&responseRules},
        .inner = {&queryReplies, &otherReply},
        .after = &responseContact,
    },
};

}

// Gives the lines for all messages together; who tells which of them belong to one. A deletion of
// bill, for instance, has only NODE_GENERAL and NODE_DEL_BL, while an empty container message has
// NODE_GENERAL, NODE_FWDR, NODE_CNTNR, NODE_MANIFEST twice, NODE_MASTER and NODE_REF_DTLS. A table
// may serve several lines: STRDTL is split by GOOD_STATUS into "E" and "S", and CNSGNT and CARGO
// have lines of their own that only count, ahead of the examination of their records under the
// bills.
std::span<const Level> sections()
{
    // The array and the levels that it points to last as long as the program, so the span and
    // pointers to its elements may be kept.
    return all;
}

// Chooses one of four texts by which of the two numbers is there: neither gives EQPT1, the
// container alone EQPT2, the wagon alone EQPT3 and both EQPT4. It stands outside the unnamed
// namespace, so the table above relies on an earlier declaration.
QString equipmentCaption(const Record &record)
{
    const QString container = record.text("CONTAINER_NO"), wagon = record.text("WAGON_NO");
    // Asks for empty rather than blank, so a number of nothing but spaces counts as present and is
    // put into the caption.
    if (container.isEmpty())
        return wagon.isEmpty() ? record.run.say("EQPT1") : record.run.say("EQPT3", {wagon});
    // The order of the values matters, as they fill the text's placeholders: container first, then
    // wagon.
    return wagon.isEmpty() ? record.run.say("EQPT2", {container}) : record.run.say("EQPT4", {container, wagon});
}

}
