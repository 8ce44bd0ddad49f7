// Carrier information: the carrier itself, and the agents that it appoints.
#include "vexo/validation/tables.h"

namespace rules {

namespace {

// Both fields follow one pattern: blank first, then the permitted values as the alternative to it,
// then the characters. An empty field isn't among the permitted values either, so without orElse
// it would be reported twice.
constexpr Rule head[] {
    {CI, "APP_TYPE", {}, blank, "0800"},
    {CI, "APP_TYPE", {}, isNot("10"), "0801", {}, orElse},
    {CI, "APP_TYPE", {}, english, "APP_TYPE"},
    {CI, "MSG_FUNC", {}, blank, "1000"},
    {CI, "MSG_FUNC", {}, isNot("9|4"), "1001", {}, orElse},
    {CI, "MSG_FUNC", {}, english, "FUNC"},
};
// Together the two rules demand exactly one head: none gives 0700, and two or more give the other
// message.
constexpr Rule headNumber[] {
    {CI, "", {}, none, "0700"},
    {CI, "", {}, moreThan(1), "OVER_1_CARRIER_IN_CI"},
};

// carrier.cpp has a business and a carrier too. The unnamed namespace keeps the two pairs apart.
constexpr Check business = of("CR_IDTYPE", is("BR"));

// Each mode of transport brings its own duty: AIR_MODE asks for AA_CR_CODE and RAIL_MODE for
// KCRC_CR_CODE. Rule 2300 demands at least one mode: if river, air and rail are all something
// other than True, ocean must be True. The address needs no condition on its second rule, as it
// has in carrier.cpp, because orElse already leaves it to the case where some line is filled.
constexpr Rule carrier[] {
    {CI, "CR_ID", {of("CR_IDTYPE", is("HK|PS|TD"))}, blank, "2101"},
    {CI, "CR_ID", {business}, fitsNot("NNNNNNNN-NNN"), "2102"},
    {CI, "CR_ID", {business}, rejected, "2103", {}, orElse},
    {CI, "CR_ID", {}, english, "CARRIER_ID"},
    {CI, "CR_IDTYPE", {}, blank, "2120"},
    {CI, "CR_IDTYPE", {}, isNot("BR|HK|PS|TD"), "2121", {}, orElse},
    {CI, "CR_IDTYPE", {}, english, "CARRIER_TYPE"},
    {CI, "CR_BRNO", {}, blank, "2150"},
    {CI, "CR_BRNO", {}, fitsNot("NNNNNNNN-NNN"), "2151", {}, orElse},
    {CI, "CR_BRNO", {}, rejected, "2153", {}, orElse},
    {CI, "CR_BRNO", {}, english, "CARRIER_BRNO"},
    {CI, "MD_CR_CODE", {}, english, "CARRIER_CODE_MD"},
    {CI, "AA_CR_CODE", {of("AIR_MODE", is("True"))}, blank, "2241"},
    {CI, "AA_CR_CODE", {}, english, "CARRIER_CODE_AA"},
    {CI, "KCRC_CR_CODE", {of("RAIL_MODE", is("True"))}, blank, "2261"},
    {CI, "KCRC_CR_CODE", {}, english, "CARRIER_CODE_KCRC"},
    {CI, "OCEAN_MODE", {of("RIVER_MODE", isNot("True")), of("AIR_MODE", isNot("True")), of("RAIL_MODE", isNot("True"))},
        isNot("True"), "2300"},
    {CI, "CR_NAME", {}, blank, "2400"},
    {CI, "CR_NAME", {}, english, "CARRIER_NAME"},
    {CI, "CR_CNAME", {filled}, unicode, "CARRIER_CHI_NAME"},
    {CI, "CR_ADDR1..4", {}, blank, "2600"},
    {CI, "CR_ADDR1", {}, blank, "CARRIER_ADDR_MISS", {}, orElse},
    {CI, "CR_ADDR1", {}, unicode, "CARRIER_ADDR"},
    {CI, "CR_CONTACT1", {}, blank, "2700"},
    {CI, "CR_CONTACT1", {}, unicode, "1ST_CONTACT_NAME"},
    {CI, "CR_TITLE1", {filled}, unicode, "1ST_CONTACT_TITLE"},
    {CI, "CR_TEL1", {}, blank, "2900"},
    {CI, "CR_TEL1", {}, english, "1ST_CONTACT_TEL"},
    {CI, "CR_TEL1", {}, contact, "1ST_CONTACT_TEL"},
    {CI, "CR_FAX1", {}, english, "1ST_CONTACT_FAX"},
    {CI, "CR_FAX1", {}, contact, "1ST_CONTACT_FAX"},
    {CI, "CR_CONTACT2", {filled}, unicode, "2ND_CONTACT_NAME"},
    {CI, "CR_TITLE2", {filled}, unicode, "2ND_CONTACT_TITLE"},
    {CI, "CR_TEL2", {}, english, "2ND_CONTACT_TEL"},
    {CI, "CR_TEL2", {}, contact, "2ND_CONTACT_TEL"},
    {CI, "CR_FAX2", {}, english, "2ND_CONTACT_FAX"},
    {CI, "CR_FAX2", {}, contact, "2ND_CONTACT_FAX"},
    {CI, "CR_EMAIL", {filled}, unicode, "CONTACT_EMAIL"},
    {CI, "SRVC_BRCODE", {filled}, english, "SERVICE_BUREAU"},
    {CI, "SB_CODE", {filled}, english, "SB_CODE"},
    {CI, "CR_REMARKS", {filled}, longerThan(140), "REMARKS_TOO_LONG"},
    {CI, "CR_REMARKS", {}, lineFeed, "REMARKS_WITH_ENTER"},
};
// As with the head, there must be exactly one carrier record.
constexpr Rule carrierNumber[] {
    {CI, "", {}, none, "2000"},
    {CI, "", {}, moreThan(1), "CARRIER_DETAIL_MISS"},
};

bool carriersAddress(const Record &agent)
{
    // The carrier's columns are read from the agent's own record, so the query behind it has to
    // deliver CR_ADDR1 to CR_ADDR4 beside the agent's. The lines are compared exactly and each
    // with its counterpart: the same address split differently over the lines counts as another
    // one.
    for (int line = 1; line <= 4; ++line)
        if (agent.text((Name("AGENT_ADDR") + line).text()) != agent.text((Name("CR_ADDR") + line).text()))
            return false;
    // True is the bad case here, for when raises 4201 on it. Eight empty lines would also end up
    // here, but the rule for a blank AGENT_ADDR1 comes first and 4201 is only its alternative.
    return true;
}
bool carriersTelephone(const Record &agent)
{
    // Unlike the address, the numbers go through strip on both sides before they are compared.
    // This needs CR_TEL1 in the agent's record.
    return strip(agent.text("AGENT_TEL")) == strip(agent.text("CR_TEL1"));
}

// The two conditions exclude each other and leave no gap, since forATime takes whatever isn't
// True.
constexpr Check permanent = of("PERMANENT_AGENT", is("True")), forATime = of("PERMANENT_AGENT", isNot("True"));

// An agent must differ from the carrier in name, address and telephone. On a ship, exactly one of
// VESSEL_ID and VESSEL_NAME is filled: both or neither give 5001. With modes 2 and 4 both stay
// empty. Name and call sign go together, and each side reports the other's absence: a call sign
// without a name gives 5104 and 5202, a name without a call sign 5105 and 5201. A permanent agent
// has neither start nor end date, any other has both. Each pair of dates shares one number, with
// the second rule as the alternative to the first.
constexpr Rule agent[] {
    {CI, "AGENT_NAME", {}, blank, "4100"},
    {CI, "AGENT_NAME", {}, sameAs("CR_NAME"), "4101", {}, orElse},
    {CI, "AGENT_NAME", {}, english, "AGENT_NAME"},
    {CI, "AGENT_ADDR1", {}, blank, "4200"},
    {CI, "AGENT_ADDR1", {}, when(carriersAddress), "4201", {}, orElse},
    {CI, "AGENT_ADDR1", {}, english, "AGENT_ADDR1"},
    {CI, "AGENT_ADDR2", {}, english, "AGENT_ADDR2"},
    {CI, "AGENT_ADDR3", {}, english, "AGENT_ADDR3"},
    {CI, "AGENT_ADDR4", {}, english, "AGENT_ADDR4"},
    {CI, "AGENT_CONTACT_NAME", {}, blank, "4300"},
    {CI, "AGENT_CONTACT_NAME", {}, unicode, "AGENT_CONTACT_NAME"},
    {CI, "AGENT_TEL", {}, blank, "4400"},
    {CI, "AGENT_TEL", {}, english, "AGENT_TEL"},
    {CI, "AGENT_TEL", {}, contact, "AGENT_TEL"},
    {CI, "AGENT_TEL", {}, when(carriersTelephone), "4401"},
    {CI, "AGENT_ID", {}, english, "AGENT_ID"},
    {CI, "AGENT_ID", {filled, of("AGENT_IDTYPE", is("BR"))}, fitsNot("NNNNNNNN-NNN"), "4501"},
    {CI, "AGENT_ID", {filled, of("AGENT_IDTYPE", is("BR"))}, rejected, "4502", {}, orElse},
    {CI, "AGENT_IDTYPE", {}, english, "AGENT_ID_TYPE"},
    {CI, "AGENT_IDTYPE", {of("AGENT_ID", filled)}, blank, "4601"},
    {CI, "AGENT_IDTYPE", {of("AGENT_ID", blank)}, filled, "4602"},
    {CI, "TXPRT_MODE", {}, blank, "4700"},
    {CI, "TXPRT_MODE", {}, isNot("1|2|4|8"), "4701", {}, orElse},
    {CI, "TXPRT_MODE", {}, english, "TRANSPORT_MODE"},
    {CI, "IO_BOUND", {}, blank, "4800"},
    {CI, "IO_BOUND", {}, isNot("I|O"), "4801", {}, orElse},
    {CI, "IO_BOUND", {}, english, "IOBOUND_IND"},
    {CI, "MFT_REF_NO", {filled}, longerThan(12), "MANIFEST_REF_NO_TOO_LONG"},
    {CI, "MFT_REF_NO", {filled}, unicode, "MANIFEST_REF_NO"},
    {CI, "VESSEL_ID", {}, english, "VESSEL_ID"},
    {CI, "VESSEL_ID", {ship, of("VESSEL_NAME", filled)}, filled, "5001"},
    {CI, "VESSEL_ID", {ship, of("VESSEL_NAME", blank)}, blank, "5001", {}, orElse},
    {CI, "VESSEL_ID", {mode("2|4")}, filled, "5002"},
    {CI, "VESSEL_NAME", {mode("2|4")}, filled, "5002", {}, orElse},
    {CI, "VESSEL_ID", {of("VESSEL_NAME", filled)}, filled, "5003"},
    {CI, "VESSEL_ID", {of("CALL_SIGN", filled)}, filled, "5004"},
    {CI, "VESSEL_NAME", {of("CALL_SIGN", filled)}, blank, "5104"},
    {CI, "VESSEL_NAME", {of("CALL_SIGN", filled)}, unicode, "VESSEL_NAME", {}, orElse},
    {CI, "VESSEL_NAME", {of("CALL_SIGN", blank)}, filled, "5105"},
    {CI, "CALL_SIGN", {}, english, "CALL_SIGN"},
    {CI, "CALL_SIGN", {of("VESSEL_NAME", filled)}, blank, "5201"},
    {CI, "CALL_SIGN", {of("VESSEL_NAME", blank)}, filled, "5202"},
    {CI, "START_DATE", {permanent}, filled, "5501"},
    {CI, "END_DATE", {permanent}, filled, "5501", {}, orElse},
    {CI, "START_DATE", {forATime}, blank, "5502"},
    {CI, "END_DATE", {forATime}, blank, "5502", {}, orElse},
    {CI, "REMARKS", {filled}, longerThan(140), "AGENT_REMARKS_TOO_LONG"},
    {CI, "REMARKS", {filled}, lineFeed, "AGENT_REMARKS_WITH_ENTER"},
    {CI, "REMARKS", {filled}, unicode, "AGENT_REMARKS"},
};
// Nine agents pass and a tenth is reported. A carrier may appoint none at all.
constexpr Rule agentNumber[] {
    {CI, "", {}, moreThan(9), "AGENT_MAX_EXCEED"},
};

}

// Each pair holds the rules for the fields of a record and those for the number of records. The
// tables have different lengths, which RuleList hides from its users.
const RuleList carrierInfoRules = head, carrierInfoCount = headNumber;
const RuleList ownCarrierRules = carrier, ownCarrierCount = carrierNumber;
const RuleList agentRules = agent, agentCount = agentNumber;

}
