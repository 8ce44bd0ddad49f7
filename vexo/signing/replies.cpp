// The carrier's answers: to a query, a demand or an advice, and to detention notices and release vouchers.

#include "platform/data/routines.h"
#include "vexo/signing/frame.h"

// One row of M_QR gives the head of the answer, and the rows of M_QRDTL found by the same
// condition give its texts. The blocks must keep their order, as the texts of both share one
// running number.
void writeQueryResponse(Frame &frame)
{
    const Row answer = selectRow("M_QR", frame.message.where());
    frame.open(answer);
    Lines &lines = frame.lines;
    // To whom it goes: Q a government query, M a manifest demand, O an advice of outstanding manifests.
    const QString stored = answer.text("RESPONSE_IND"), kind = stored.toUpper(), shipment = answer.text("SHIP_STATUS");

    frame.step("ERR_SEGMENTBGM");
    lines.put("APPTYPE", answer.text("APP_TYPE"));
    // A manifest demand gets no UMR here, and neither does a query or an advice once SHIP_STATUS
    // is filled: a Q with a blank status has it, the same Q with a status does not.
    if (isBlank(shipment) && (kind == "Q" || kind == "O"))
        lines.put("UMR", answer.text("UMR"));
    frame.step("ERR_SEGMENTDTM_QR");
    lines.put("DECDATE", date8(frame.envelope.declared));

    frame.step("ERR_SEGMENTREF_QR");
    lines.put("REFCODE", {1}, stored);
    lines.put("REFNO", {1}, answer.text("REF_NO"));
    lines.put("REFCODE", {2}, "ZZZ");
    lines.put("REFNO", {2}, answer.text("COMM_AGREE"));

    frame.step("ERR_SEGMENTNAD_QR");
    if (present(answer, "CONTACT_PERSON")) {
        lines.put("PartyQlfr", "CA");
        lines.put("CNTCTNAME", answer.text("CONTACT_PERSON"));
    }
    frame.step("ERR_SEGMENTCOM_QR");
    if (present(answer, "CONTACT_TEL")) {
        lines.put("CntcFunc", "IC");
        lines.put("CNTCTTELNO", answer.text("CONTACT_TEL"));
        lines.put("CommChannelQlfr", "TE");
    }

    frame.step("ERR_SEGMENTFTX_QR");
    // Counts the texts over both blocks below. It goes up with TXTTYPE, and the lines after it
    // reuse the number: with a DECLARE_CODE that one is text 1 and the first answer text 2,
    // without it the answers begin at 1.
    int j = 0;
    if (present(answer, "DECLARE_CODE")) {
        lines.put("TXTTYPE", {++j}, "DCL");
        lines.put("QRYRESP1", {j}, answer.text("DECLARE_CODE"));
    }
    frame.step("ERR_SEGMENTFTX_QRDTL");
    for (const Row &item : selectRows("M_QRDTL", frame.message.where())) {
        if (item.toBool("SUBMITTED")) // with an earlier response
            continue;
        // A long answer runs over several texts: twelve pieces make blocks of five, five and two,
        // so three numbers are used up for one item.
        for (const QStringList &block : inBlocks(cut(oneLine(item.text("QRY_RESPONSE")), 70, 75), 5)) {
            lines.put("TXTTYPE", {++j}, "AAP");
            if (stored == "Q")
                lines.put("QRYITEMNO", {j}, item.text("QUERY_ITEMNO"));
            lines.pieces("QRYRESP", {j}, block);
        }
    }

    frame.step("ERR_SEGMENTGIS");
    if (kind != "Q" && kind != "M" && !present(answer, "UMR"))
        lines.put("SHIPINDICATOR", shipment);
    frame.close();
}

// The references, moments, remarks and detention serials are each numbered by a counter that moves
// only when something is written, so an absent value leaves no gap.
void writeAcknowledgement(Frame &frame)
{
    const Row receipt = selectRow("M_ACK_DR", frame.message.where());
    frame.open(receipt);
    Lines &lines = frame.lines;

    frame.step("ERR_SEGMENTBGM");
    lines.fields(receipt, {}, {{"APPTYPE", "APP_TYPE"}, {"MDNR", "REF_NO"}});

    frame.step("ERR_SEGMENTREF_ACKDR");
    int i = 0;
    // The decisive column settles whether the reference is written, which need not be the column
    // that holds its number: CR_ID goes out when CR_IDTYPE is filled. The result tells the caller
    // whether i now stands for this reference.
    const auto reference = [&](const QString &code, const char *decisive, const char *number) {
        if (!present(receipt, decisive))
            return false;
        lines.put("REFCODE", {++i}, code);
        lines.put("REFNO", {i}, receipt.text(number));
        return true;
    };
    reference(receipt.text("CR_IDTYPE"), "CR_IDTYPE", "CR_ID");
    reference("RE", "RV_SERIAL", "RV_SERIAL");
    // Must stay the last reference: the moments below hang on i, which is still the number of this
    // one. Without CR_BRNO neither date nor time is written.
    if (reference("ZZZ", "CR_BRNO", "CR_BRNO")) {
        frame.step("ERR_SEGMENTDTM_ACKDR");
        int j = 0;
        // The second index counts the moments within the reference, so a time without a date
        // becomes number 1.
        const auto moment = [&](const char *column, const char *format, const char *formatCode) {
            if (receipt.isNull(column))
                return;
            lines.put("DATTIMQLFR", {i, ++j}, "137");
            lines.put("ACKDATTIM", {i, j}, receipt.toDateTime(column).toString(format));
            lines.put("DATTIMFRMT", {i, j}, formatCode);
        };
        moment("ACK_DATE", "yyyyMMdd", "102");
        moment("ACK_TIME", "HHmm", "401");
    }

    frame.step("ERR_SEGMENTNAD_ACKDR");
    lines.put("PARTYCODE", "CA");
    lines.fields(receipt, {}, {{"CMPYNAME", "CR_NAME"}, {"CNTCTNAME", "CR_CONTACT", Lines::Filled}});
    frame.step("ERR_SEGMENTCOM_ACKDR");
    if (present(receipt, "CR_TEL")) {
        lines.put("ContactFnct", "IC");
        lines.put("TELNO", receipt.text("CR_TEL"));
        lines.put("CommChanQlfr", "TE");
    }

    frame.step("ERR_SEGMENTFTX_ACKDR");
    // Remarks come first if there are any, so DECLARE_CODE is text 2 behind them and text 1
    // without them.
    int t = 0;
    if (const QStringList remarks = cut(oneLine(receipt.text("REMARKS")), 70, 5); !remarks.isEmpty()) {
        lines.put("TXTSUBJCODE", {++t}, "AAI");
        lines.pieces("RMK", {t}, remarks);
    }
    if (present(receipt, "DECLARE_CODE")) {
        lines.put("TXTSUBJCODE", {++t}, "DCL");
        lines.put("RMK1", {t}, receipt.text("DECLARE_CODE"));
    }

    frame.step("ERR_SEGMENTCNI_DNDTL");
    int k = 0;
    // Either kind of line end separates serials. "A\r\nB" splits into A, an empty part and B; the
    // empty part is skipped before k moves, so B is number 2.
    for (const QString &serial : receipt.text("DN_SERIALS").replace('\r', '\n').split('\n'))
        if (!isBlank(serial))
            lines.put("DETENTSN", {++k}, serial);
    frame.close();
}
