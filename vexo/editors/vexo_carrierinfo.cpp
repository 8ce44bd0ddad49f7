// Carrier information: who a carrier is, and the agents that act for it.
#include "vexo/bills/pagerules.h"
#include "vexo/window/msgopen.h"
#include "vexo/window/page.h"

namespace {

const Texts texts("vexo_carrierinfo.lng");

// clang-format off
constexpr FieldSpec fields[] = {
    {.control = "dbtxtSID", .column = "SID", .kind = FieldKind::Text, .label = "lblFrom"},
    {.control = "lblMsgFunction", .kind = FieldKind::Text, .label = "lblFunction"},
    {.control = "grpbxCarrier", .kind = FieldKind::Group},
    {.control = "wdbedtEngName", .column = "CR_NAME", .span = 6, .label = "lblEngName", .mark = "lblMD_EngName"},
    {.control = "wdbedtChinName", .column = "CR_CNAME", .span = 6, .label = "lblChinName"},
    {.control = "wdbcmbxIDType", .column = "CR_IDTYPE", .kind = FieldKind::Choice, .items = "BR,HK,PS,TD", .label = "lblIDType", .mark = "lblMD_IDType"},
    {.control = "wdbedtCarrierID", .column = "CR_ID", .label = "lblCrID", .mark = "lblMD_CrID"},
    {.control = "wdbedtBRNo", .column = "CR_BRNO", .upperCase = true, .label = "lblBRNo", .mark = "lblMD_BRNo"},
    {.control = "wdbedtEmail", .column = "CR_EMAIL", .maxLength = 35, .label = "lblEmail"},
    {.control = "wdbedtCIAddr1", .column = "CR_ADDR1", .span = 6, .label = "lblAddr1", .mark = "lblMD_Addr"},
    {.control = "wdbedtCIAddr2", .column = "CR_ADDR2", .span = 6, .label = "lblAddr2"},
    {.control = "wdbedtCIAddr3", .column = "CR_ADDR3", .span = 6, .label = "lblAddr3"},
    {.control = "wdbedtCIAddr4", .column = "CR_ADDR4", .span = 6, .label = "lblAddr4"},
    {.control = "grpbxModes", .kind = FieldKind::Group},
    {.control = "dbchkbxOcean", .column = "OCEAN_MODE", .kind = FieldKind::Check, .label = "lblTxprtMode", .mark = "lblMD_TxprtMode"},
    {.control = "dbchkbxRiver", .column = "RIVER_MODE", .kind = FieldKind::Check},
    {.control = "dbchkbxAir", .column = "AIR_MODE", .kind = FieldKind::Check},
    {.control = "dbchkbxRail", .column = "RAIL_MODE", .kind = FieldKind::Check},
    {.control = "wdbedtMarineCarrierCode", .column = "MD_CR_CODE", .span = 4, .label = "lblMarineCarrierCode"},
    {.control = "wdbedtAirportCarrierCode", .column = "AA_CR_CODE", .span = 4, .label = "lblAirportCarrierCode", .mark = "lblMD_AirAuthority"},
    {.control = "wdbedtKCRCCarrierCode", .column = "KCRC_CR_CODE", .span = 4, .label = "lblKCRCCarrierCode", .mark = "lblMD_KCRC"},
    {.control = "grpbxContacts", .kind = FieldKind::Group},
    {.control = "wdbedtName1", .column = "CR_CONTACT1", .span = 4, .label = "lblName1", .mark = "lblMD_Name1"},
    {.control = "wdbedtTitle1", .column = "CR_TITLE1", .maxLength = 20, .label = "lblTitle1"},
    {.control = "wdbedtTelNo1", .column = "CR_TEL1", .label = "lblTelNo1", .mark = "lblMD_TelNo1"},
    {.control = "wdbedtFax1", .column = "CR_FAX1", .span = 2, .label = "lblFax1"},
    {.control = "wdbedtName2", .column = "CR_CONTACT2", .span = 4, .label = "lblName2"},
    {.control = "wdbedtTitle2", .column = "CR_TITLE2", .maxLength = 20, .label = "lblTitle2"},
    {.control = "wdbedtTelNo2", .column = "CR_TEL2", .label = "lblTelNo2"},
    {.control = "wdbedtFax2", .column = "CR_FAX2", .span = 2, .label = "lblFax2"},
    {.control = "dbmRemarks", .column = "CR_REMARKS", .kind = FieldKind::Memo, .span = 12, .label = "lblRemarks"},
    {.control = "grpbxAgents", .kind = FieldKind::Group},
    {.control = "wdbgrdAgent", .kind = FieldKind::Grid, .span = 12, .rows = 4},
};
using pages::always;

// Rules find their fields by control name, which the compiler can't check: a control renamed above
// must be renamed here too. Check boxes are compared with the text "True", so an empty one makes
// no carrier code mandatory.
constexpr FieldRule rules[] = {
    {.control = "wdbedtEngName", .mandatory = always},
    {.control = "wdbcmbxIDType", .mandatory = always},
    {.control = "wdbedtCarrierID", .mandatory = [](const Facts &f) { return f.filled("wdbcmbxIDType"); }},
    {.control = "wdbedtBRNo", .mandatory = always},
    {.control = "wdbedtCIAddr1", .mandatory = always},
    {.control = "dbchkbxOcean", .mandatory = always}, // one of the modes
    {.control = "wdbedtAirportCarrierCode", .mandatory = [](const Facts &f) { return f.text("dbchkbxAir") == "True"; }},
    {.control = "wdbedtKCRCCarrierCode", .mandatory = [](const Facts &f) { return f.text("dbchkbxRail") == "True"; }},
    {.control = "wdbedtName1", .mandatory = always},
    {.control = "wdbedtTelNo1", .mandatory = always},
};

// ---- Agents. Each is permanent or appointed between two dates; at sea a vessel is named by its ID, or by name and call sign.

constexpr GridColumn agentColumns[] = {
    {.column = "AGENT_NAME", .title = "COL_AGENT_INFO", .share = 36, .fixed = true},
    {.column = "AGENT_TEL", .title = "COL_AGENT_TEL", .share = 18, .fixed = true},
    {.column = "PERMANENT_AGENT", .title = "COL_VALID_PERIOD", .share = 24, .fixed = true},
};
// The conditions below and agentRules refer to these controls by name. Permanent, the two dates,
// the mode and the three vessel fields depend on each other there, so a change to one of them has
// to be followed through all of these conditions.
constexpr FieldSpec agentFields[] = {
    {.control = "grpbxAgent", .kind = FieldKind::Group},
    {.control = "wdbedtAgentName", .column = "AGENT_NAME", .span = 6, .label = "lblAgentName", .mark = "lblMD_AgentName"},
    {.control = "wdbedtAgentID", .column = "AGENT_ID", .label = "lblAgentID"},
    {.control = "wdbcmbxAgentIDType", .column = "AGENT_IDTYPE", .kind = FieldKind::Choice, .items = "BR,HK,PS,TD,OT", .label = "lblAgentIDType", .mark = "lblMD_AgentIDType"},
    {.control = "wdbedtAgentContact", .column = "AGENT_CONTACT_NAME", .span = 6, .label = "lblAgentContact", .mark = "lblMD_AgentContact"},
    {.control = "wdbedtAgentTel", .column = "AGENT_TEL", .span = 6, .label = "lblAgentTel", .mark = "lblMD_AgentTel"},
    {.control = "wdbedtAGAddr1", .column = "AGENT_ADDR1", .span = 6, .label = "lblAGAddr1", .mark = "lblMD_AGAddr"},
    {.control = "wdbedtAGAddr2", .column = "AGENT_ADDR2", .span = 6, .label = "lblAGAddr2"},
    {.control = "wdbedtAGAddr3", .column = "AGENT_ADDR3", .span = 6, .label = "lblAGAddr3"},
    {.control = "wdbedtAGAddr4", .column = "AGENT_ADDR4", .span = 6, .label = "lblAGAddr4"},
    {.control = "dbchkbxPermanent", .column = "PERMANENT_AGENT", .kind = FieldKind::Check, .span = 4, .label = "lblValidPeriod", .mark = "lblMD_ValidPeriod"},
    {.control = "dtmpckrStartDate", .column = "START_DATE", .kind = FieldKind::Date, .span = 4, .label = "lblStartDate", .mark = "lblMD_StartDate"},
    {.control = "dtmpckrEndDate", .column = "END_DATE", .kind = FieldKind::Date, .span = 4, .label = "lblEndDate", .mark = "lblMD_EndDate"},
    {.control = "dbrdgrpTxprtMode", .column = "TXPRT_MODE", .kind = FieldKind::Choice, .span = 4, .items = "1,2,4,8", .label = "lblAgentTxprtMode", .mark = "lblMD_AgentTxprtMode"},
    {.control = "dbrdgrpShipType", .column = "IO_BOUND", .kind = FieldKind::Choice, .span = 4, .items = "I,O", .label = "lblShipType", .mark = "lblMD_ShipType"},
    {.control = "wdbManifestRef", .column = "MFT_REF_NO", .span = 4, .maxLength = 12, .label = "lblManifestRef"},
    {.control = "wdbedtVesselID", .column = "VESSEL_ID", .span = 4, .label = "lblVesselID", .mark = "lblMD_VesselID"},
    {.control = "wdbedtVesselName", .column = "VESSEL_NAME", .span = 4, .label = "lblVesselName", .mark = "lblMD_VesselName"},
    {.control = "wdbedtCallsign", .column = "CALL_SIGN", .span = 4, .label = "lblCallsign", .mark = "lblMD_Callsign"},
    {.control = "dbmAgentRemarks", .column = "REMARKS", .kind = FieldKind::Memo, .span = 12, .label = "lblAgentRemarks"},
};

// The type of an ID makes sense only with an ID: without one it is neither mandatory nor open.
bool hasID(const Facts &f) { return f.filled("wdbedtAgentID"); }
// Whatever isn't "True" counts as limited, also a box that was never touched. The list shows such
// an agent with its dates, and save() stores false for it, so all three agree.
bool forATime(const Facts &f) { return f.text("dbchkbxPermanent") != "True"; }
// An empty mode is left to isShip(); maybeAtSea() looks for it separately.
bool atSea(const Facts &f) { return isShip(f.text("dbrdgrpTxprtMode")); }
bool hasVesselID(const Facts &f) { return f.filled("wdbedtVesselID"); }
// One of the two is enough to count as a name, so that a half-typed one keeps both fields in view.
bool hasName(const Facts &f) { return f.filled("wdbedtVesselName") || f.filled("wdbedtCallsign"); }
// Says when the ID is mandatory. With nothing filled in, byID() and byName() both hold at sea, and
// both ways are asked for. An ID alone ends byName(). A vessel name alone ends byID(), but
// byName() goes on, so the call sign is still asked for. With an ID and a name neither holds.
bool byID(const Facts &f) { return atSea(f) && !hasName(f); }
// The counterpart of byID(): it looks at the ID only, not at the name, so it asks for name and
// call sign together until there is an ID.
bool byName(const Facts &f) { return atSea(f) && !hasVesselID(f); }
// What is there already can be taken out.
bool maybeID(const Facts &f) { return hasVesselID(f) || byID(f); }
// Keeps a name in view that is filled in beside an ID, or left over from a ship after the mode was
// changed, since a hidden field couldn't be emptied.
bool maybeName(const Facts &f) { return hasName(f) || byName(f); }
// Opens the vessel fields before the mode is known, so that the order of entry doesn't matter. As
// soon as a mode other than a ship's is chosen, they close.
bool maybeAtSea(const Facts &f) { return atSea(f) || !f.filled("dbrdgrpTxprtMode"); } // while no mode is chosen

// Shown, mandatory and open are asked separately. For a vessel field of an agent by rail, an old
// value keeps it shown, nothing makes it mandatory, and the mode closes it.
constexpr FieldRule agentRules[] = {
    {.control = "wdbedtAgentName", .mandatory = always},
    {.control = "wdbcmbxAgentIDType", .mandatory = hasID, .open = hasID},
    {.control = "wdbedtAgentContact", .mandatory = always},
    {.control = "wdbedtAgentTel", .mandatory = always},
    {.control = "wdbedtAGAddr1", .mandatory = always},
    {.control = "dtmpckrStartDate", .mandatory = forATime, .open = forATime},
    {.control = "dtmpckrEndDate", .mandatory = forATime, .open = forATime},
    {.control = "dbrdgrpTxprtMode", .mandatory = always},
    {.control = "dbrdgrpShipType", .mandatory = always},
    {.control = "wdbedtVesselID", .shown = maybeID, .mandatory = byID, .open = maybeAtSea},
    {.control = "wdbedtVesselName", .shown = maybeName, .mandatory = byName, .open = maybeAtSea},
    {.control = "wdbedtCallsign", .shown = maybeName, .mandatory = byName, .open = maybeAtSea},
};
// Ties the grid to its table, its columns, and the fields and rules for a single agent. A carrier
// has at most 9 agents; the text under full is for one more.
constexpr DetailSpec agents[] = {
    {.grid = "wdbgrdAgent", .table = "AGENT", .columns = agentColumns, .what = "STR_AGENT", .fields = agentFields, .rules = agentRules, .buttons = "btbtnAgentAdd,btbtnAgentDelete", .most = 9, .full = "ERR_AGENT_MAX_EXCEED"},
};
// clang-format on

void made(RecordPage &page)
{
    // Only the column of PERMANENT_AGENT gets a text made here, because it stands for three
    // columns: the flag and both dates. For the others the answer is an empty string.
    page.form().grid("wdbgrdAgent")->model().display = [](const DataSet &agent, const char *column, int row) {
        if (QLatin1String(column) != QLatin1String("PERMANENT_AGENT"))
            return QString();
        // A flag that is null reads as false here, so such an agent is shown with its dates.
        if (agent.value("PERMANENT_AGENT", row).toBool())
            return texts("CAP_PERM_AGENT_Y");
        // An agent from 1 March to 31 May shows both dates with " - " between them; while neither
        // is filled in, only the dash is left.
        return agent.text("START_DATE", row) + " - " + agent.text("END_DATE", row);
    };
}

// lblMsgFunction has no column, so its text is set here from the header: function 4 is an
// amendment, whatever else is there counts as a fresh message.
void arrange(RecordPage &page)
{
    page.form().setText("lblMsgFunction", texts(page.facts().headerIs("MSG_FUNC", {"4"}) ? "CAP_AMEND" : "CAP_FRESH"));
}

// Who acts for a carrier is worth an entry of its own. A new agent may have the number of one that was removed, whose findings
// lead nowhere from now on.
void logAgents(const DataSet &agents, MessageWindow &editor, Transaction &t)
{
    // Compares the rows in the grid with those stored in M_AGENT. With 1, 2 and 3 stored, and 1, 3
    // and a new agent in the grid, kept is {1, 3}, the new name goes to added and the name of 2 to
    // removed.
    QStringList added, removed;
    // Numbers of agents that were stored before and are still in the grid. New rows stay out: one
    // of them may have the number of a removed agent, which would then seem to be kept.
    QSet<int> kept;
    for (int row = 0; row < agents.recordCount(); ++row)
        if (agents.isNew(row))
            added << agents.text("AGENT_NAME", row);
        else
            kept << agents.toInt("AGENT_ITEM", row);
    // Reads the agents as they are stored, so it has to run before the changes of the grid are
    // written to M_AGENT. After that the removed ones could no longer be found, nor their names.
    for (const Row agent : selectRows("M_AGENT", editor.message().where(), "AGENT_ITEM"))
        if (!kept.contains(agent.toInt("AGENT_ITEM"))) {
            // The name comes from the stored row, as the grid no longer has one for this agent.
            removed << agent.text("AGENT_NAME");
            // Waits for the commit: if the transaction fails, the agent is still there and its
            // findings must still lead to it. The function and the number are copied into the
            // lambda, since it runs when this loop is long over.
            t.afterCommit([renamed = editor.dialogContext().renamed, number = agent.text("AGENT_ITEM")] {
                renamed(FieldPlace::Page, number, "0");
            });
        }
    // Writes at most one entry for the added and one for the removed agents, with the names joined
    // by commas as the first argument, before those of the editor. No names, no entry. Each entry
    // is built now but logged only after the commit, so that the log tells of nothing that was
    // rolled back.
    for (const auto &[key, names] : {std::pair("LOG_INS_AGENT", added), std::pair("LOG_DEL_AGENT", removed)})
        if (!names.isEmpty())
            t.afterCommit([entry = LogEntry {texts, key, QVariantList {names.join(", ")} + editor.logArguments()}] {
                logAction(entry, true);
            });
}

// Runs as the saving step of the page, within its transaction. It completes the rows in the grid
// first and then compares them with the stored ones for the log.
void save(RecordPage &page, Transaction &t)
{
    // A reference to the grid's own rows, not a copy: what is changed here is what the grid holds.
    DataSet &agents = *page.form().grid("wdbgrdAgent")->rows();
    // A box that the user never touched leaves null. It becomes false, which the rules and the
    // list take it for already.
    agents.changeWhere(
        [&](int row) { return agents.isNull("PERMANENT_AGENT", row); }, [&] { agents.setValue("PERMANENT_AGENT", false); });
    logAgents(agents, page.editor(), t);
}

// Brings the fields, rules, agents and steps above together for the window. A first save and a
// resend share one log text.
const RecordSpec page {.name = "Carrier",
    .form = "frmCarrierInformation",
    .alert = "STR_CARRIER",
    .log = "LOG_SAVE_CARRIER",
    .resend = "LOG_SAVE_CARRIER",
    .fields = fields,
    .rules = rules,
    .details = agents,
    .made = made,
    .arrange = arrange,
    .saving = save};
// Uses texts and page, so it has to stay below both: objects at this level are initialised in the
// order in which they are defined in the file.
const WindowType window("EMCI01", texts, page);

}
