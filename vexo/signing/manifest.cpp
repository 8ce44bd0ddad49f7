/*
 * Writes a manifest message: the constructor reads the stored rows and indexes the lower levels by
 * the keys of those above, and write() puts out the parts in their fixed order. The manifest's own
 * data make part 4, a bill part 5, a consignment part 6 and the ship's stores part 7. Two flags
 * taken from the message type shape it: m_full for EMCM01 and m_deletion for EMDL01; with neither
 * set it takes the shorter form and leaves out what lies below bills marked as deleted. Lines
 * gather in the frame's list until the next translate(), so each method must run before the call
 * for its part.
 */
#include "vexo/signing/manifest.h"
#include "vexo_comm/vexo_common.h"

namespace {

// Lookups give their values in this same order, so the columns can't be swapped here alone.
const QList<ColumnName> consignmentKey {"MASTER_ID", "CON_ID"}, cargoKey {"MASTER_ID", "CON_ID", "CARGO_ID"};

constexpr Lines::ChannelNames channelNames {"CntFunc", "COMNO", "COMTYPE"};

}

void writeManifest(Frame &frame)
{
    Manifest(frame).write();
}

// Members are set up in the order in which the class declares them, not in that of this list.
// read() needs m_frame, and m_mode needs m_header, so the declarations must keep that order.
Manifest::Manifest(Frame &frame)
    : m_frame(frame), m_lines(frame.lines), m_full(frame.message.type == "EMCM01"), m_deletion(frame.message.type == "EMDL01"),
      m_header(read("CM").first()), m_mode(m_header.text("TXPRT_MODE")), m_bills(read("MASTER"))
{
    // A deletion only names its bills, so the tables below them are not read.
    if (m_deletion)
        return;
    m_consignments = read("CNSGNT");
    m_cargo = read("CARGO");
    m_equipment = read("EQPT");
    m_dutiable = read("DC");
    m_documents = read("SD");
    // The indexes give positions in these rows, so they are built once the rows are in place, and
    // the rows must not be replaced or reordered afterwards.
    m_consignmentsOf = RowIndex(m_consignments, {"MASTER_ID"});
    m_cargoOf = RowIndex(m_cargo, consignmentKey);
    m_equipmentOf = RowIndex(m_equipment, cargoKey);
    m_dutiableOf = RowIndex(m_dutiable, cargoKey);
    m_documentsOf = RowIndex(m_documents, cargoKey);
}

Rows Manifest::read(const char *table) const
{
    return selectRows(messageType(m_frame.message.type).tableOf(table), m_frame.message.where());
}

// A bill marked as deleted is named, but nothing below it is.
bool Manifest::sendsConsignments(const Row &bill) const
{
    // In full the mark D plays no part, and a deletion sends no consignments whatever the mark.
    // Only the third form looks at AMEND_IND.
    return m_full || (!m_deletion && !sameText(bill.text("AMEND_IND"), "D"));
}

bool Manifest::sendsGoods() const
{
    for (const Row &bill : m_bills)
        if (sendsConsignments(bill))
            return true;
    // Matters in full only when there are no bills, since any bill would have ended the loop. In
    // the short form, if all bills are marked D, forwarders and containers are left out as well.
    return m_full;
}

void Manifest::write()
{
    m_frame.open(m_header);
    head();
    references();
    parties();
    texts();
    transport();
    containers();
    // All that was written since open() goes out as one part; a method moved below this call would
    // have its lines translated with the first bill's map.
    m_frame.translate(4);

    m_frame.step("ERR_MASTER_INFO");
    // A manifest without bills fails here, whatever its type, and is told with the step just
    // named.
    if (m_bills.isEmpty())
        m_frame.stop();
    for (const Row &row : m_bills) {
        m_frame.envelope.progress();
        bill(row);
        // The bill is translated before its consignments, as they use another map.
        m_frame.translate(5);
        const bool withConsignments = sendsConsignments(row);
        for (int at : m_consignmentsOf.find({row.value("MASTER_ID")})) {
            m_frame.envelope.progress();
            // Stands after the call for progress, so consignments that are not sent still count as
            // steps done.
            if (!withConsignments)
                continue;
            consignment(m_consignments.at(at));
            // Translating here empties the list, so the next consignment can number its lines from
            // 1 again.
            m_frame.translate(6);
        }
    }
    // Part 7 is the stores only in full; for the other two types that number is already the
    // signature's. When stores() writes nothing, the translation does nothing either.
    if (m_full) {
        stores();
        m_frame.translate(7);
    }
    m_frame.close();
}

// ---------------------------------------------------------------- the manifest itself

void Manifest::head()
{
    m_frame.step("ERR_BGM");
    m_lines.fields(m_header, {},
        {{"APPTYPE", "APP_TYPE"}, {"SPECIALSTATEMENT", "STATEMENT"}, {"UMR", "UMR"}, {"MANIFESTVERNO", "VERSION"},
            {"MSGFUNCTN", "MSG_FUNC"}});
    if (m_full)
        m_lines.put("DECDATE", date8(m_frame.envelope.declared));
}

// The queries that this manifest answers, with the answers.
void Manifest::references()
{
    if (m_deletion)
        return;
    m_frame.step("ERR_DATAREF_QRYDTL");
    const Rows answers = read("QRYDTL");
    const RowIndex answersOf(answers, {"QUERY_REF_NO"});
    int i = 0;
    for (const Row &reference : read("REF")) {
        // Counts the rows themselves, also one with neither number nor response, so here the
        // numbers may have gaps.
        ++i;
        const QString number = reference.text("REF_NO"), response = reference.text("RESPONSE_IND");
        if (!number.isEmpty()) {
            m_lines.put("REFQLFR", {i}, "GN");
            m_lines.put("REFNO", {i}, number);
        }
        if (!response.isEmpty())
            m_lines.put("RESPINDICATOR", {i}, response);
        // In full only the response Q brings answers along; in the short form any response that
        // isn't empty does.
        if (m_full ? response != "Q" : response.isEmpty())
            continue;
        int j = 0;
        for (int at : answersOf.find({number})) {
            const Row answer = answers.at(at);
            m_lines.put("SubIDQlfr", {i, ++j}, "15");
            m_lines.put("QRYITEMNO", {i, j}, answer.text("QUERY_ITEMNO"));
            int k = 0;
            // At most 10 pieces of 70 are sent, five to a block. An answer of 400 characters gives
            // 6 pieces, so block 1 has five and block 2 has one; k starts again at 1 for the next
            // answer.
            for (const QStringList &block : inBlocks(cut(oneLine(answer.text("RESPONSE")), 70, 10), 5)) {
                m_lines.put("TxtSubQlfr", {i, j, ++k}, "AAP");
                m_lines.put("TxtFunc", {i, j, k}, "6");
                m_lines.put("QRYRESP", {i, j, k}, QString::number(k));
                m_lines.pieces("QRYRESPLN", {i, j, k}, block);
            }
        }
    }
}

void Manifest::parties()
{
    m_frame.step("ERR_SEGMENTNAD_CARRIER");
    // The carrier is party 1 in either form, and the count runs on through forwarders and
    // terminals: with two forwarders the first terminal is 4.
    int party = 1;
    m_lines.put("PARTYMEANING", {party}, "CA");
    if (m_full) {
        m_lines.fields(m_header, {party},
            {{"TRANSACTIONCODE", "CR_ID"}, {"CODELISTQLFR", "CR_IDTYPE"}, {"CARRIERNAME", "CR_NAME"}, {"FORWARDERBR", "CR_BRNO"},
                {"CNTCTPERSON1", "CR_CONTACT1"}, {"CNTCTPERSON2", "CR_CONTACT2"}});
        m_lines.address("ADDRLN", party, m_header, "CR_ADDR");
        m_lines.channels(channelNames, party, m_header, {{"CR_TEL", "TE"}, {"CR_FAX", "FX"}});
    } else {
        m_lines.put("TRANSACTIONCODE", {party}, m_header.text("CR_BR"));
    }

    // Forwarders go with the goods: where no bill sends consignments, the carrier is the only
    // party.
    if (!sendsGoods())
        return;
    m_frame.step("ERR_DATA_FWDR");
    for (const Row &forwarder : read("FWDR")) {
        m_lines.put("PARTYMEANING", {++party}, "AG");
        m_lines.fields(forwarder, {party},
            {{"TRANSACTIONCODE", "FWDR_ID"}, {m_full ? "CARRIERNAME" : "FORWARDERNAME", "FWDR_NAME"},
                {"FORWARDERBR", "FWDR_BRNO", Lines::Filled}});
        m_lines.address("ADDRLN", party, forwarder, "FWDR_ADDR");
        // The difference is in the index: channels() numbers each way to reach a party, giving
        // COMNO[2,1], while the short form has a single one under COMNO[2].
        if (m_full) {
            m_lines.channels(channelNames, party, forwarder, {{"FWDR_TEL", "TE"}});
        } else if (present(forwarder, "FWDR_TEL")) {
            m_lines.put("CntFunc", {party}, "IC");
            m_lines.put("COMNO", {party}, forwarder.text("FWDR_TEL"));
            m_lines.put("COMTYPE", {party}, "TE");
        }
    }

    if (!m_full)
        return;
    m_frame.step("ERR_DATA_TRMNL");
    for (const Row &terminal : read("TRMNL")) {
        m_lines.put("PARTYMEANING", {++party}, "TR");
        m_lines.put("CARRIERNAME", {party}, terminal.text("TERMINAL_NAME"));
        m_lines.address("ADDRLN", party, terminal, "TERMINAL_ADDR");
        m_lines.channels(
            channelNames, party, terminal, {{"TERMINAL_EDI_ADDR", "EI"}, {"TERMINAL_TEL", "TE"}, {"TERMINAL_PAGER", "AJ"}});
    }
}

void Manifest::texts()
{
    // The short form has one text, so its lines carry no index: TXTCODE here, TXTCODE[1] in full.
    if (!m_full) {
        m_frame.step("ERR_SEGMENTFTX_COMM_AGREE");
        if (present(m_header, "COMM_AGREE")) {
            m_lines.put("TXTCODE", "ZZZ");
            m_lines.put("COMMID", m_header.text("COMM_AGREE"));
        }
        return;
    }
    int t = 0;
    const auto put = [&](const char *code, const QStringList &pieces) {
        if (pieces.isEmpty())
            return;
        m_lines.put("TXTCODE", {++t}, code);
        m_lines.pieces("RMKLN", {t}, pieces);
    };
    m_frame.step("ERR_SEGMENTFTX_CM_RMK");
    put("AAI", cut(oneLine(m_header.text("REMARKS")), 70, 5));
    m_frame.step("ERR_SEGMENTFTX_CM_MT_WAGON");
    // Up to 9 pieces of 35, five to a block, and each block is a text of its own with its own AGK.
    // A list of 200 characters gives 6 pieces, so two texts, of five pieces and one.
    for (const QStringList &block : inBlocks(cut(oneLine(m_header.text("EMPTY_WAGON")), 35, 9), 5))
        put("AGK", block);
    for (const auto &[code, column] : {std::pair("ZZZ", "COMM_AGREE"), std::pair("DCL", "DECLARE_CODE")})
        if (present(m_header, column))
            put(code, {m_header.text(column)});
}

void Manifest::transport()
{
    m_frame.step("ERR_SEGMENTTDT_CM_MAN_RN");
    if (!m_full)
        m_lines.put("TRANSPORTQLFR", "20");
    m_lines.fields(m_header, {}, {{"MANIFESTRN", "MFT_REF_NO"}, {"TRANSPORTCODE", "TXPRT_MODE"}, {"TRANSPORTMODE", "IO_BOUND"}});
    if (m_full && isShip(m_mode))
        m_lines.fields(m_header, {}, {{"VESSELTYPE", "VESSEL_TYPE", Lines::Filled}});
    // Asking for the name when there is one means that VESSEL_ID is used only for a ship stored
    // without a name.
    const Vessel vessel = vesselOf(m_header, present(m_header, "VESSEL_NAME"));
    if (!vessel.codeList.isEmpty()) {
        m_lines.put("CODELISTQLFR", vessel.codeList);
        m_lines.put("VESSELID", vessel.id);
    }
    // Empty for a ship named by its id, which then has only the two lines above.
    if (!vessel.name.isEmpty()) {
        m_lines.put("TRANSPORTIDMEANS", "146");
        m_lines.put("VESSELNAME", vessel.name);
    }

    if (m_full) {
        m_frame.step("ERR_SEGMENTLOC_CM_PORT");
        static constexpr PlaceLines names {"PORTOFCALL", "PORTOFCALLDESC", "CODELISTID", "CODELISTAGENCY", "LASTORNEXTCOUNTRY",
            "CODELISTCOUNTRY", "CODELISTISO"};
        int s = 0;
        // Each prefix completes the three column names, as in LST_PORT, LST_PORT_DESC and
        // LST_COUNTRY. If only the next port is stored, it is number 1 with function 61.
        for (const auto &[function, column] : {std::pair("125", QString("LST_")), std::pair("61", QString("NXT_"))})
            if (present(m_header, column + "PORT")) {
                m_lines.put("NEXTORLAST", {++s}, function);
                writePlace(m_lines, names, s,
                    {m_header.text(column + "PORT"), m_header.text(column + "PORT_DESC"), m_header.text(column + "COUNTRY")},
                    m_mode, m_mode == "4");
            }
    }

    m_frame.step("ERR_SEGMENTDTM_ACT_EST");
    // Without a date the qualifier and the format are left out too.
    if (!m_header.isNull("SHIP_DATE")) {
        const bool actual = sameText(m_header.text("ACTEST"), "A");
        // The same three lines carry the index [1] in full and none in the short form.
        const auto put = [&](const char *name, const QString &value) {
            if (m_full)
                m_lines.put(name, {1}, value);
            else
                m_lines.put(name, value);
        };
        put("DATTIMQLFR", dateQualifier(m_header.text("IO_BOUND").toUpper(), actual));
        put("DATTIMVALUE", date8(m_header.toDateTime("SHIP_DATE")));
        put("DATTIMFRMT", "102");
    }
}

void Manifest::containers()
{
    if (!sendsGoods())
        return;
    m_frame.step("ERR_SEGMENTEQD_TSR_MEA_SEL");
    int e = 0;
    for (const Row &container : read("CNTNR")) {
        // Goes up for each row, even for a container without a number. No gap arises, since
        // REFRIGERATORINDICATOR is written for all of them.
        ++e;
        if (present(container, "CNTNR_NO"))
            m_lines.put("EquipQlfr", {e}, "CN");
        m_lines.fields(container, {e},
            {{"CONTAINERNO", "CNTNR_NO", Lines::Filled}, {"CONTAINERTYPE", "CNTNR_TYPE", Lines::Filled},
                {"CONTAINERTYPEDESC", "CNTNR_DESC", Lines::Filled}});
        // Empty or laden is told as E or L, not as Y or N, and a null writes no line.
        if (!container.isNull("EMPTY"))
            m_lines.put("EMPTYCONTAINERINDICATOR", {e}, container.toBool("EMPTY") ? "E" : "L");
        m_lines.put("REFRIGERATORINDICATOR", {e}, yesNo(container.toBool("REFRIGERATOR")));
        // A null leaves out all three lines, while a stored 0 is sent as 0.00.
        if (!container.isNull("VOL_TEU")) {
            m_lines.put("MeasurePurpose", {e}, "VOL");
            m_lines.put("MeasureUnit", {e}, "TEU");
            m_lines.put("VOLINTEU", {e}, fixed2(container.toDouble("VOL_TEU")));
        }
        m_lines.fields(container, {e}, {{"SEALNO", "SEAL_NO", Lines::Filled}});
    }
}

// The code is always written; the rest depends on mode and code. In mode 1, XXXXX brings its name,
// list 139 with agency 6, and the country with 162 and 5. In mode 4 with `air` set, a known port
// brings only list 145 with agency 3. If both `surface` and `air` hold, `surface` wins; if neither
// does, no list is named.
void writePlace(Lines &lines, const PlaceLines &names, int number, const Place &place, const QString &mode, bool air)
{
    const bool known = place.code != "XXXXX", surface = mode == "1" || mode == "2" || mode == "8";
    lines.put(names.code, {number}, place.code);
    if (!known)
        lines.put(names.name, {number}, place.name);
    if (surface || air) {
        lines.put(names.list, {number}, surface ? "139" : "145");
        lines.put(names.agency, {number}, surface ? "6" : "3");
    }
    if (surface && !known) {
        lines.put(names.country, {number}, place.country);
        lines.put(names.countryList, {number}, "162");
        lines.put(names.countryAgency, {number}, "5");
    }
}

// ---------------------------------------------------------------- ship's stores

bool takesStores(const Row &manifest)
{
    return manifest.text("STATEMENT") != "1" && manifest.text("TXPRT_MODE") != "2";
}

bool isDeclared(const Row &manifest, const Row &store)
{
    const QString status = store.text("GOOD_STATUS"); // S held, E loaded under a permit
    const bool held = manifest.toBool("STORE_HELD_DECLARE"), loaded = manifest.toBool("STORE_LOAD_DECLARE");
    // Equal answers settle it for all stores: both yes takes each of them, both no takes none.
    // Otherwise the status must match the one that is declared: with held yes and loaded no, S is
    // sent and E is not.
    return held == loaded ? held : status == (held ? "S" : "E");
}

bool hasType(const Row &store)
{
    // Held stores may lack a type; others are passed over without one.
    return store.text("GOOD_STATUS") == "S" || present(store, "TYPE_CODE");
}

void Manifest::stores()
{
    // Asked before the table is read, so a manifest that declares no stores costs no query.
    if (!takesStores(m_header) || (!m_header.toBool("STORE_HELD_DECLARE") && !m_header.toBool("STORE_LOAD_DECLARE")))
        return;
    m_frame.step("ERR_SEGMENTCST_STRDTL");
    int k = 0;
    for (const Row &store : read("STRDTL")) {
        if (!isDeclared(m_header, store) || !hasType(store))
            continue;
        m_lines.fields(
            store, {++k}, {{"STOREITEMNO", "STRDTL_ID"}, {"COMMODITYCLASSCODE", "CLASS"}, {"COMMODITYTYPECODE", "TYPE_CODE"}});
        m_lines.put("QtyQlfr", {k}, "346");
        m_lines.fields(store, {k}, {{"QTYVALUE2", "QTY"}});
        // The quantity itself is passed on even when it is 0 or blank, but its unit only when it
        // is above 0.
        if (store.toDouble("QTY") > 0)
            m_lines.put("QTYUNIT", {k}, store.text("QTY_UNIT"));
        m_lines.put("TxtSubQlfr2", {k}, "AAA");
        m_lines.fields(store, {k},
            {{"GOODSTATUS", "GOOD_STATUS", Lines::Filled}, {"SHIPSTORESPERMITNO", "PERMIT", Lines::Filled},
                {"STOREDESC", "GOOD_DESC", Lines::Filled}});
    }
}
