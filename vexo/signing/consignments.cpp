/*
 * Writes one bill, its consignments and their cargo items as named lines for the translation. The
 * caller passes a bill, has its lines translated, then passes its consignments one at a time;
 * consignment() works down through places, texts, parties and quantities to the cargo items, which
 * it finds by key in the indexes. Repeated lines are counted from 1, and a count goes up only when
 * something is written under it, so the numbers have no gaps. m_full chooses between two sets of
 * line names and codes, and m_mode has a say in places and wagons.
 */
#include "vexo/signing/manifest.h"

// ---------------------------------------------------------------- bills

void Manifest::bill(const Row &bill)
{
    m_frame.step("ERR_SEGMENTCNI_MS");
    m_lines.put("MASTERITEMNO", bill.text("MASTER_ID"));
    // Only the end of the reference is trimmed, and only in full: "AB12  " goes out as "AB12"
    // there and as stored otherwise.
    m_lines.put("MASTERRN", m_full ? trimmedRight(bill.text("MASTER_REF")) : bill.text("MASTER_REF"));
    // A null is not sent as N: the line is left out, and the question stays unanswered.
    if (!bill.isNull("CONSOLIDATION"))
        m_lines.put("CONSOLIDATIONINDICATOR", yesNo(bill.toBool("CONSOLIDATION")));

    m_frame.step("ERR_SEGMENTFTX_MS_RMK");
    int t = 0;
    // The count goes up only after the blank check, and the second line reuses it, so code and
    // value share one number. With remarks, no answer to PART_SHIPMENT and an amendment, AAS takes
    // 1 and CHG takes 2.
    const auto put = [&](const char *code, const QString &value) {
        if (isBlank(value))
            return;
        m_lines.put("TXTCODE2", {++t}, code);
        m_lines.put("TXTIDENTIFICATN", {t}, value);
    };
    // At most 5 pieces of 70 are sent: of 400 characters the last 50 are dropped. The pieces
    // become MASLVLRMK1[1] to MASLVLRMK5[1], as the remarks come first and so have number 1.
    if (const QStringList remarks = cut(oneLine(bill.text("REMARKS")), 70, 5); !remarks.isEmpty()) {
        m_lines.put("TXTCODE2", {++t}, "AAS");
        m_lines.pieces("MASLVLRMK", {t}, remarks);
    }
    // For a null, yesNo gives an empty string, which put passes over without using up a number.
    put("ABG", yesNo(bill, "PART_SHIPMENT"));
    // The two forms read different columns: in full a flag turned into Y or N, otherwise the code
    // as it is stored.
    put("CHG", m_full ? yesNo(bill, "AMEND") : bill.text("AMEND_IND"));
    put("TRA", bill.text("TRAFFIC"));
}

// ---------------------------------------------------------------- consignments

void Manifest::consignment(const Row &consignment)
{
    m_frame.step("ERR_SEGMENTREF_MOA_LOC_CNSGNT");
    // Kept for two places, since the amount and its currency belong to different steps but must
    // come or stay away together. A null value drops both; a value of 0 is sent as 0.00 with its
    // currency.
    const bool valued = !consignment.isNull("GOODS_VALUE");
    if (!m_full)
        m_lines.put("REFQLFR2", "ZZZ");
    m_lines.put("CONSIGNMENTITEMNO", consignment.text("CON_ID"));
    if (valued) {
        m_lines.put("AmtIndType", "44");
        m_lines.put("GOODVALUE", fixed2(consignment.toDouble("GOODS_VALUE")));
    }
    // Names no step of its own, so a failure in there is told with the step set above.
    locations(consignment);

    m_frame.step("ERR_SEGMENTCUX_CNSGNT");
    if (valued) {
        m_lines.put("CurrencyInfo", "6");
        m_lines.put("CURRENCY", consignment.text("CURRENCY"));
    }
    consignmentTexts(consignment);

    m_frame.step("ERR_SEGMENTTDT_CNSGNT");
    m_lines.put("TxprtStageQlfr", {1}, "20");
    m_lines.put("TRANSHIPMENTINDICATOR", {1}, yesNo(consignment.toBool("TXSHIPMENT")));

    m_frame.step("ERR_SEGMENTMEA_CNSGNT");
    // A unit or a weight alone is enough for the qualifier; the fields below then leave out
    // whichever of the two is blank.
    if (present(consignment, "CON_WGTUNIT") || present(consignment, "CON_WGT"))
        m_lines.put("MeaPurposeQlfr", {1}, "WT");
    m_lines.fields(
        consignment, {1}, {{"BILLWEIGHTUNIT", "CON_WGTUNIT", Lines::Filled}, {"BILLWEIGHT", "CON_WGT", Lines::Filled}});

    consignmentParties(consignment);
    quantities(consignment);

    int number = 0;
    // The values must stand in the order of the index's columns, MASTER_ID before CON_ID. Cargo
    // numbers start at 1 again in each consignment, which works because write() has one
    // consignment translated, and the list emptied, before it begins the next.
    for (int at : m_cargoOf.find({consignment.value("MASTER_ID"), consignment.value("CON_ID")}))
        cargo(m_cargo.at(at), ++number);
}

void Manifest::locations(const Row &consignment)
{
    // Filled by position, so the order must follow that of the members of PlaceLines.
    static constexpr PlaceLines names {"LOCIDENTIFICATN", "LOCNAME", "PORT", "AGENT", "COUNTRY", "CODELISTID", "AGENCYCODE"};
    static constexpr struct
    {
        // The order of the rows is the order in which the places are numbered. A blank port takes
        // no number: with only a load port and a destination, function 9 gets LOCFUN[1] and
        // function 7 gets LOCFUN[2].
        const char *function, *code, *name, *country;
    } ports[] {
        {"9", "LOAD_PORT", "LOAD_DESC", "LOAD_COUNTRY"},
        {"10", "REP_PORT", "REP_DESC", "REP_COUNTRY"},
        {"7", "DEST_PORT", "DEST_DESC", "DEST_COUNTRY"},
        {"11", "DSCRG_PORT", "DSCRG_DESC", "DSCRG_COUNTRY"},
    };
    int s = 0;
    for (const auto &port : ports)
        if (const QString code = consignment.text(port.code); !isBlank(code)) {
            m_lines.put("LOCFUN", {++s}, port.function);
            writePlace(m_lines, names, s, {code, consignment.text(port.name), consignment.text(port.country)}, m_mode, m_full);
        }
    // Numbered on from the ports: after four of them this place is 5, after none it is 1.
    if (const QString place = strip(consignment.text("HDL_LOC")); !place.isEmpty()) {
        m_lines.put("LOCFUN", {++s}, "200");
        m_lines.put("LOCIDENTIFICATN", {s}, place);
        // The description goes along only with the code XXXX, of four letters; writePlace, used
        // for the ports, looks for five.
        if (place == "XXXX")
            m_lines.put("LOCNAME", {s}, consignment.text("HDL_LOC_DESC"));
    }
    if (present(consignment, "CY_CFS")) {
        m_lines.put("LOCFUN", {++s}, "14");
        m_lines.put("LOCIDENTIFICATN", {s}, consignment.text("CY_CFS"));
    }
}

void Manifest::consignmentTexts(const Row &consignment)
{
    m_frame.step("ERR_SEGMENTFTX_CNSGNT");
    int f = 0;
    // This and the next helper share the count f, so coded texts and indicators form one series
    // under TXTCODE3. They differ in the line that takes the content: numbered pieces here, a
    // single value there.
    const auto text = [&](const char *code, const QStringList &pieces) {
        if (pieces.isEmpty())
            return;
        m_lines.put("TXTCODE3", {++f}, code);
        m_lines.pieces("TXTINFO", {f}, pieces);
    };
    const auto indicator = [&](const char *code, const QString &value) {
        if (isBlank(value))
            return;
        m_lines.put("TXTCODE3", {++f}, code);
        m_lines.put("TXTIDENTIFICATN2", {f}, value);
    };
    // With these limits up to 350 characters of remarks are sent, and 175 of the premise below.
    text("AAI", cut(oneLine(consignment.text("REMARKS")), 70, 5));
    text("AGW", cut(oneLine(consignment.text("PREMISE")), 35, 5));
    if (const QString request = consignment.text("HDL_REQ"); !isBlank(request)) {
        QStringList pieces {request};
        // The code itself is the first piece. The description is held to 100 characters before it
        // is split by 70, so one of 130 gives "O", a piece of 70 and a piece of 30. A blank
        // description gives no pieces, value(0) is then an empty string, and "O" goes out alone.
        if (request == "O") // another request than those with a code
            pieces += cut(cut(oneLine(consignment.text("HDL_REQDESC")), 100, 1).value(0), 70, 2);
        text("HAN", pieces);
    }
    indicator("PMT", consignment.text("FREIGHT_CHARGE"));
    if (m_full)
        indicator("CHG", yesNo(consignment, "AMEND"));
}

void Manifest::consignmentParties(const Row &consignment)
{
    // A null pointer means that this kind of party has no such line, and the loop passes over it.
    // Any row that names a phone column must name a phoneFunction too, since the loop writes it
    // without asking. The order of the rows decides the numbers.
    static constexpr struct
    {
        const char *role, *slot, *name;
        const char *contact = nullptr;
        // Always writes the contact's line even when the column is blank, as for P1 to P3; the
        // default leaves a blank one out, as for CN.
        Lines::When contactWhen = Lines::Filled;
        const char *address = nullptr, *country = nullptr, *phone = nullptr, *phoneFunction = nullptr, *reference = nullptr;
    } parties[] {
        {"CN", nullptr, "CNEE_NAME", "CNEE_BRNO", Lines::Filled, "CNEE_ADDR", "CNEE_COUNTRY", "CNEE_TEL", "CN"},
        {"CZ", nullptr, "CNOR_NAME", nullptr, Lines::Filled, "CNOR_ADDR", "CNOR_COUNTRY"},
        {.role = "FW", .slot = "F1", .name = "FWDR1", .reference = "HSE_REF1"},
        {.role = "FW", .slot = "F2", .name = "FWDR2", .reference = "HSE_REF2"},
        {.role = "FW", .slot = "F3", .name = "FWDR3", .reference = "HSE_REF3"},
        {.role = "FW", .slot = "F4", .name = "FWDR4", .reference = "HSE_REF4"},
        {.role = "FW", .slot = "F5", .name = "FWDR5", .reference = "HSE_REF5"},
        {"GG", nullptr, "GODOWN"},
        {"P1", nullptr, "NP1_NAME", "NP1_CONTACT", Lines::Always, "NP1_ADDR", "NP1_COUNTRY", "NP1_TEL", "ZZZ"},
        {"P2", nullptr, "NP2_NAME", "NP2_CONTACT", Lines::Always, "NP2_ADDR", "NP2_COUNTRY", "NP2_TEL", "ZZZ"},
        {"P3", nullptr, "NP3_NAME", "NP3_CONTACT", Lines::Always, "NP3_ADDR", "NP3_COUNTRY", "NP3_TEL", "ZZZ"},
    };
    m_frame.step("ERR_SEGMENTNAD_CNSGNT");
    int i = 0;
    for (const auto &party : parties) {
        const QString name = consignment.text(party.name);
        // The name decides for the whole party: without it the address, phone and reference are
        // not sent either, and no number is used. With only CNEE_NAME and FWDR2 filled, CN is 1
        // and the forwarder is 2, still marked as F2.
        if (isBlank(name))
            continue;
        m_lines.put("PARTYMEANING2", {++i}, party.role);
        if (party.slot)
            m_lines.put("FORWARDER", {i}, party.slot);
        m_lines.put("FORWARDERID", {i}, name);
        if (party.contact)
            m_lines.fields(consignment, {i}, {{"CNTCTWAY", party.contact, party.contactWhen}});
        if (party.address)
            m_lines.address("PARTYADDR", i, consignment, party.address);
        if (party.country)
            m_lines.fields(consignment, {i}, {{"COUNTRYCODE", party.country, Lines::Filled}});
        // The function and the kind of number make sense only with a number, so a blank phone
        // drops all three lines.
        if (party.phone && present(consignment, party.phone)) {
            m_lines.put("CONTACTFNCT", {i}, party.phoneFunction);
            m_lines.put("TELNO", {i}, consignment.text(party.phone));
            m_lines.put("TELNOINFO", {i}, "TE");
        }
        if (party.reference && present(consignment, party.reference)) {
            const QString reference = consignment.text(party.reference);
            // The qualifier's line has another name in each form, while HOUSERN is the same in
            // both; only the full form trims the end of the reference.
            m_lines.put(m_full ? "RefQlfr" : "RefQlfr3", {i}, "ABH");
            m_lines.put("HOUSERN", {i}, m_full ? trimmedRight(reference) : reference);
        }
    }
}

void Manifest::quantities(const Row &consignment)
{
    m_frame.step("ERR_SEGMENTQTY_CNSGNT");
    // Shared by both quantities: with CON_PKG blank, CON_QTY moves up to QTYMEANING[1], and its
    // code 346 still tells what it is.
    int c = 0;
    if (present(consignment, "CON_PKG")) {
        m_lines.put("QTYMEANING", {++c}, "189");
        m_lines.put("QTYVALUE", {c}, consignment.text("CON_PKG"));
    }
    if (present(consignment, "CON_QTY")) {
        m_lines.put("QTYMEANING", {++c}, "346");
        m_lines.put("QTYVALUE", {c}, consignment.text("CON_QTY"));
        // Tied to the unit that follows: without a unit neither line is written.
        if (!m_full && present(consignment, "CON_QTYUNIT"))
            m_lines.put("SUBJQLFR", {c}, "ZZZ");
        m_lines.fields(consignment, {c}, {{"BILLQTYUNIT", "CON_QTYUNIT", Lines::Filled}});
    }
}

// ---------------------------------------------------------------- cargo items

void Manifest::cargo(const Row &item, int number)
{
    m_frame.step("ERR_SEGMENTGID_CAR");
    // These fields have no Filled, so blank columns are passed on as well.
    m_lines.fields(item, {number},
        {{"CARGOITEMNO", "CARGO_ID"}, {"NOPACKAGE", "CAR_PKG"}, {"PACKAGETYPE", "CAR_PKGTYPE"},
            {"PACKAGETYPEDESC", "CAR_PKGDESC"}, {"CARGOQTY", "CAR_QTY"}, {"CARGOQTYUNIT", "CAR_QTYUNIT"}});
    // The two codes are the same for any item and don't depend on what it holds.
    m_lines.put("CODEQLFR", {number}, "67");
    m_lines.put("AGENCYCODE2", {number}, "6");
    m_lines.put("CONTAINERIZEDINDICATOR", {number}, yesNo(item.toBool("CONTAINERIZED")));

    cargoTexts(item, number);
    measures(item, number);

    m_frame.step("ERR_SEGMENTPCI_CAR");
    // Unlike the remarks, the marks are not stripped, so blanks in front of them are kept.
    // "A\r\nB\r\n" becomes "A B", and at most 10 pieces of 26 are sent, 260 characters.
    m_lines.pieces("MARKNOLN", {number}, cut(withoutBreaks(item.text("MARKS_NOS")), 26, 10));

    m_frame.step("ERR_SEGMENTCST_CAR");
    // A null leaves out the indicator together with its code, so that no code stands without an
    // answer.
    if (!item.isNull("ARTICLE")) {
        m_lines.put("EXEMPTEDINDICATOR", {number}, yesNo(item.toBool("ARTICLE")));
        m_lines.put("EXEMPTEDINDICATORCODE", {number}, "188");
    }
    if (present(item, "DC_TYPE")) {
        m_lines.put("DUTIABLECOMMODITYTYPE", {number}, item.text("DC_TYPE"));
        m_lines.put("DUTIABLECOMMODITYTYPECODE", {number}, "122");
    }
    documents(item, number);
}

void Manifest::cargoTexts(const Row &item, int number)
{
    m_frame.step("ERR_SEGMENTFTX_CAR");
    // Runs through the description, the amendment and the equipment alike, as second index after
    // the item's number. In full, item 2 with a description and an answer to AMEND has its first
    // equipment at TXTCODE4[2,3].
    int n = 0;
    if (const QString description = item.text("GOOD_DESC"); !description.isEmpty()) {
        m_lines.put("TXTCODE4", {number, ++n}, "AAA");
        m_lines.pieces("GOODDESC", {number, n}, cut(withoutBreaks(description), 70, 5));
    }
    if (m_full && !item.isNull("AMEND")) {
        m_lines.put("TXTCODE4", {number, ++n}, "CHG");
        m_lines.put("CARGOINFOINDICATOR", {number, n}, yesNo(item.toBool("AMEND")));
    }
    const bool containerized = item.toBool("CONTAINERIZED");
    for (int at : m_equipmentOf.find({item.value("MASTER_ID"), item.value("CON_ID"), item.value("CARGO_ID")})) {
        const Row equipment = m_equipment.at(at);
        m_lines.put("TXTCODE4", {number, ++n}, "AGK");
        if (containerized)
            m_lines.put(m_full ? "CargoInfoIndicator" : "CntnrNo", {number, n}, equipment.text("CONTAINER_NO"));
        // Stands under the same number as the container, so one piece of equipment can bring both.
        if (m_mode == "2")
            m_lines.put("GOODDESC1", {number, n}, equipment.text("WAGON_NO"));
    }
}

void Manifest::measures(const Row &item, int number)
{
    m_frame.step("ERR_SEGMENTMEA_CAR");
    int m = 0;
    const auto put = [&](const char *kind, const QString &unit, const QString &value) {
        // The value decides: a unit without a value is dropped, but a value without a unit is sent
        // with a blank unit.
        if (isBlank(value))
            return;
        m_lines.put("MEASURE", {number, ++m}, kind);
        m_lines.put("MEASUREUNIT", {number, m}, unit);
        m_lines.put("MEASUREVALUE", {number, m}, value);
    };
    put("VOL", item.text("CAR_VOLUNIT"), item.text("CAR_VOL"));
    put("WT", item.text("CAR_WGTUNIT"), item.text("CAR_WGT"));
    // The null has to be caught here, because fixed2 returns a text for any number and put would
    // not see it as blank. A stored 0 is sent as 0.00.
    if (!item.isNull("CAR_VOLTEU"))
        put("ZZZ", "TEU", fixed2(item.toDouble("CAR_VOLTEU")));
}

// Permits of dutiable commodities, then supporting documents, under one count.
void Manifest::documents(const Row &item, int number)
{
    // One key serves both lookups, as both indexes are built over the same three columns in this
    // order.
    const QVariantList key {item.value("MASTER_ID"), item.value("CON_ID"), item.value("CARGO_ID")};
    int d = 0;
    // The count d lies outside the helper and runs on between its two calls: after two permits the
    // first supporting document is number 3 of the item.
    const auto put = [&](const Rows &rows, const RowIndex &rowsOf, const char *list, const char *id, const char *reference) {
        for (int at : rowsOf.find(key)) {
            const Row row = rows.at(at);
            m_lines.put("ProcessInd", {number, ++d}, "ZZZ");
            m_lines.put("CODELISTQLFY", {number, d}, list);
            m_lines.put("SOMEITEMNO", {number, d}, row.text(id));
            // The list code is repeated under its second name only together with a reference; a
            // row without one still has its first three lines.
            if (present(row, reference)) {
                m_lines.put("122OR210", {number, d}, list);
                m_lines.put("SUCHRN", {number, d}, row.text(reference));
            }
        }
    };
    m_frame.step("ERR_SEGMENTGIS_CAR");
    put(m_dutiable, m_dutiableOf, "122", "DC_ID", "PERMIT_NO");
    m_frame.step("ERR_SEGMENTDOC_SD");
    put(m_documents, m_documentsOf, "210", "SD_ID", "DOC_REF");
}
