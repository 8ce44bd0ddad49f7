// Carrier information: who a carrier is, how it travels, and the agents that it names.

#include "platform/data/routines.h"
#include "vexo/signing/frame.h"

namespace {

// Shared by the carrier, its contacts and its agents, which all write their channels under these
// names.
constexpr Lines::ChannelNames channelNames {"CommCntc", "COMNO", "COMCODE"};

// "party" is a running number for the whole interchange: the carrier takes the first, its contacts
// the next, and the caller goes on from there with the agents. Each step() stands before the lines
// that it covers, so that a failure is reported under the right name.
void writeCarrier(Frame &frame, const Row &carrier, int &party)
{
    Lines &lines = frame.lines;
    frame.step("ERR_SEGMENTBGM");
    lines.fields(carrier, {}, {{"APPTYPE", "APP_TYPE"}, {"TRANSACTIONTYPE", "MSG_FUNC"}});
    frame.step("ERR_SEGMENTDTM");
    lines.put("DECDATE", date8(frame.envelope.declared));

    frame.step("ERR_SEGMENTFTX_CI");
    // Numbers the texts without gaps: the "AAP" text is number 1 when there are no remarks and
    // number 2 when there are.
    int f = 0;
    const auto text = [&](const char *code, const QStringList &pieces) {
        lines.put("INFOTYPE", {++f}, code);
        lines.pieces("CRRMKLN", {f}, pieces);
    };
    if (const QStringList remarks = cut(oneLine(carrier.text("CR_REMARKS")), 35, 4); !remarks.isEmpty())
        text("AAI", remarks);
    // Written even when it is empty, unlike the texts around it.
    text("AAP", {carrier.text("COMM_AGREE")});
    if (present(carrier, "DECLARE_CODE"))
        text("DCL", {carrier.text("DECLARE_CODE")});
    // One of the two codes is enough. The second belongs to the text just written, so it uses the
    // number that text() has just taken.
    if (present(carrier, "SRVC_BRCODE") || present(carrier, "SB_CODE")) {
        text("ZZZ", {carrier.text("SRVC_BRCODE")});
        lines.put("FTXIdent", {f}, carrier.text("SB_CODE"));
    }

    frame.step("ERR_SEGMENTREF_CI");
    // Two references are written: the carrier's own identification with its type, then the CR_BRNO
    // number under the fixed type "ZZZ".
    lines.fields(carrier, {1}, {{"CARRIERIDTYPE", "CR_IDTYPE"}, {"CARRIERID", "CR_ID"}});
    lines.put("CARRIERIDTYPE", {2}, "ZZZ");
    lines.put("CARRIERID", {2}, carrier.text("CR_BRNO"));

    frame.step("ERR_SEGMENTNAD_CI");
    lines.put("PARTYMEANING", {++party}, "CA");
    lines.fields(carrier, {party},
        {{"CARRIERNAME", "CR_NAME"}, {"CHINAME", "CR_CNAME", Lines::Filled}, {"ADDRLN1", "CR_ADDR1", Lines::Filled},
            {"ADDRLN2", "CR_ADDR2", Lines::Filled}, {"ADDRLN3", "CR_ADDR3", Lines::Filled},
            {"ADDRLN4", "CR_ADDR4", Lines::Filled}});
    lines.channels(channelNames, party, carrier, {{"CR_EMAIL", "EM"}});

    static constexpr struct
    {
        const char *role, *name, *title, *phone, *fax;
    } contacts[] {
        {"P1", "CR_CONTACT1", "CR_TITLE1", "CR_TEL1", "CR_FAX1"},
        {"P2", "CR_CONTACT2", "CR_TITLE2", "CR_TEL2", "CR_FAX2"},
    };
    // A contact counts by its name alone; without one, its telephone and fax are not written and
    // no number is used up. If only the second is named, "P2" becomes party 2.
    for (const auto &contact : contacts)
        if (present(carrier, contact.name)) {
            lines.put("PARTYMEANING", {++party}, contact.role);
            lines.fields(carrier, {party}, {{"CARRIERNAME", contact.name}, {"CNTCTTITLE", contact.title}});
            lines.channels(channelNames, party, carrier, {{contact.phone, "TE"}, {contact.fax, "FX"}});
        }
}

// All four modes are written, with yes or no for each, so they take transport numbers 1 to 4 and
// the agents begin at 5.
void writeModes(Lines &lines, const Row &carrier, int &transport)
{
    static constexpr struct
    {
        const char *code, *flag, *carrierCode;
    } modes[] {
        {"1", "OCEAN_MODE", "MD_CR_CODE"}, {"2", "RAIL_MODE", "KCRC_CR_CODE"}, {"4", "AIR_MODE", "AA_CR_CODE"},
        {"8", "RIVER_MODE", "MD_CR_CODE"}, // the marine authority has one code for sea and river
    };
    for (const auto &mode : modes) {
        lines.put("TRANSPORTDETAIL", {++transport}, "20");
        lines.put("TRANSPORTCODE", {transport}, mode.code);
        lines.put("TRANSPORTMODE", {transport}, yesNo(carrier.toBool(mode.flag)));
        lines.put("CARRIERCODE", {transport}, carrier.text(mode.carrierCode));
    }
}

// "number" counts the agents from 1, while "party" and "transport" go on from the carrier's. After
// a carrier with two contacts the first agent has number 1, party 4 and transport 5.
void writeAgent(Frame &frame, const Row &agent, int number, int party, int transport)
{
    Lines &lines = frame.lines;
    const bool permanent = agent.toBool("PERMANENT_AGENT");
    lines.put("PARTYMEANING", {party}, "VB");
    lines.put("TRANSACTIONCODE", {party}, QString::number(number));
    lines.fields(agent, {party},
        {{"CARRIERNAME", "AGENT_NAME"}, {"CNTCTTITLE", "AGENT_CONTACT_NAME"}, {"ADDRLN1", "AGENT_ADDR1", Lines::Filled},
            {"ADDRLN2", "AGENT_ADDR2", Lines::Filled}, {"ADDRLN3", "AGENT_ADDR3", Lines::Filled},
            {"ADDRLN4", "AGENT_ADDR4", Lines::Filled}});
    lines.channels(channelNames, party, agent, {{"AGENT_TEL", "TE"}});

    frame.step("ERR_SEGMENTTDT_AGENT");
    lines.put("TRANSPORTDETAIL", {transport}, "22");
    lines.fields(
        agent, {transport}, {{"MANIFESTRN", "MFT_REF_NO"}, {"TRANSPORTCODE", "TXPRT_MODE"}, {"MEANSIDENTIFY", "IO_BOUND"}});
    lines.put("MEANS", {transport}, yesNo(permanent));
    // The same number as in TRANSACTIONCODE above: it ties this transport entry to the agent's
    // party entry, as their own indexes differ.
    lines.put("CARRIERCODE", {transport}, QString::number(number));
    // Without a code list the vessel is left out altogether, and its name is written only if there
    // is one.
    if (const Vessel vessel = vesselOf(agent, !agent.text("VESSEL_NAME").isEmpty()); !vessel.codeList.isEmpty()) {
        lines.put("CODELISTQLFR", {transport}, vessel.codeList);
        lines.put("PARTYNAME", {transport}, vessel.id);
        if (!vessel.name.isEmpty())
            lines.put("TRANSPORTMEANSIDENTIFY", {transport}, vessel.name);
    }

    frame.step("ERR_SEGMENTREF_AGENT");
    lines.fields(agent, {transport}, {{"AGENTIDTYPE", "AGENT_IDTYPE"}, {"AGENTID", "AGENT_ID"}});

    frame.step("ERR_SEGMENTDTM_AGENT");
    // Counts only the dates that are written: an agent with just an end date has "206" as date 1.
    // A permanent agent has no dates, even if the columns are filled.
    int d = 0;
    for (const auto &[meaning, column] : {std::pair("194", "START_DATE"), std::pair("206", "END_DATE")})
        if (!permanent && !agent.isNull(column)) {
            lines.put("DATEMEANING", {transport, ++d}, meaning);
            lines.put("STARTENDDATE", {transport, d}, date8(agent.toDateTime(column)));
            lines.put("DateFrmt", {transport, d}, "102");
        }

    frame.step("ERR_SEGMENTFTX_AGENT");
    if (const QStringList remarks = cut(oneLine(agent.text("REMARKS")), 35, 4); !remarks.isEmpty()) {
        lines.put("TxtSubjectQlfr", {transport}, "TDT");
        lines.pieces("RMKLN", {transport}, remarks);
    }
}

}

// The three counters live here because the parts share them, so the carrier and the modes must be
// written before the agents. Agents are numbered in the order of their names. open() comes before
// all lines and close() after them.
void writeCarrierInformation(Frame &frame)
{
    const Row carrier = selectRow("M_CI", frame.message.where());
    frame.open(carrier);
    int party = 0, transport = 0, number = 0;
    writeCarrier(frame, carrier, party);
    writeModes(frame.lines, carrier, transport);
    for (const Row &agent : selectRows("M_AGENT", {{"SID", carrier.value("SID")}}, "AGENT_NAME"))
        writeAgent(frame, agent, ++number, ++party, ++transport);
    frame.close();
}
