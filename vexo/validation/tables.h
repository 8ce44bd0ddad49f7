// The tables of rules, and the functions for what no table can say. sections.cpp puts them in order.
#pragma once

#include "vexo/validation/engine.h"

namespace rules {

extern const RuleList generalRules, generalCount; // general.cpp
extern const RuleList carrierRules, carrierCount, terminalRules, terminalCount; // carrier.cpp
extern const RuleList consignmentTotal, cargoTotal, billRules, billCount; // bills.cpp
extern const RuleList forwarderRules, forwarderCount, containerRules, containerCount; // declared.cpp
extern const RuleList consignmentRules, consignmentCount; // consignments.cpp
extern const RuleList placeRules; // places.cpp
extern const RuleList cargoRules, cargoCount; // cargo.cpp
extern const RuleList equipmentRules, equipmentCount, permitRules, permitCount, documentRules, documentCount;
extern const RuleList storesRules; // stores.cpp
extern const RuleList referenceRules, referenceCount, queryRules, queryCount, queryAnswers, declarationRules; // references.cpp

extern const RuleList carrierInfoRules, carrierInfoCount, ownCarrierRules, ownCarrierCount; // carrierinfo.cpp
extern const RuleList agentRules, agentCount;
extern const RuleList receiptRules, receiptCount; // answers.cpp
extern const RuleList responseRules, responseCount, responseContact, replyRules, replyCount, replyTexts;

// A manifest reference of 14 characters has an M in the second place and a check character in the last.
bool secondIsNoM(const Record &);
bool wrongCheckCharacter(const Record &);

// A missing reference is asked for in the words of the transport mode.
QVariantList billReference(const Record &, const Rule &);
QString consignmentCaption(const Record &);
QString equipmentCaption(const Record &);

bool compareForwarders(Group &); // consignments of a bill that share references but not the forwarder
bool examineStoresLoaded(Group &);
bool examineStoresHeld(Group &);
void locateStores(const Record &, TNodePosData &);
bool examineReferences(Group &);
void locateReference(const Record &, TNodePosData &);
void locateQuery(const Record &, TNodePosData &);

}
