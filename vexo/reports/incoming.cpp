// What the customs service sends.

#include "vexo/reports/reports.h"
#include "vexo/reports/vexo_RptCommon.h"

namespace {

const Texts texts("vexo_RptCommon.lng");

void printNotice(Report &out, const Row &notice)
{
    // The two numbers also go into the foot text passed to printHead, besides the boxes below.
    const QString reference = notice.text("DN_REFNO"), umr = notice.text("UMR");
    printHead(out, "EMDN01", notice, texts("CAP_NOTICE_FOOT", reference, umr));
    out.row({{texts("CAP_DN_REFNO"), reference}, {texts("CAP_ARRIVAL"), dateWithHint(notice.value("ARRIVAL_DATE"))},
        {texts("CAP_ISSUED"), dateWithHint(notice.value("RECEIVEDDT"), dtDateTime), 1.2}});
    out.row({{texts("CAP_UMR"), umr}, {texts("CAP_ANY_VOYAGE"), notice.text("MFT_REF_NO")},
        {texts("CAP_ANY_VESSEL"), notice.text("TXPORTL_NO")}});
    printOfficer(out, texts("CAP_ISSUED_BY"), notice);
    out.row({{texts("CAP_SENT"), dateWithHint(notice.value("MSG_DT"), dtDateTime)}});
    // The block about the copy, its date included, depends on the recipient alone; without one the
    // heading is left out as well.
    if (const QString copy = notice.text("COPY_TO"); !copy.isEmpty()) {
        out.heading(texts("CAP_COPY"));
        out.row({{texts("CAP_SENT_TO"), copy, 1.6}, {texts("CAP_SENT"), dateWithHint(notice.value("COPY_DT"), dtDateTime)}});
    }
}

// Empty fields keep their boxes here, unlike several of a voucher's. The item's equipment is
// printed by the caller, who has it read for all notices at once.
void printDetained(Report &out, const Row &item)
{
    out.heading(texts("CAP_DETAINED"));
    out.row({{texts("CAP_DN_SERIAL"), item.text("SERIALNO")}, {texts("CAP_DN_TYPE"), item.text("DN_TYPE")},
        {texts("CAP_OWNER"), item.text("OWNER"), 1.4}});
    out.row({{texts("CAP_DESCRIPTION"), item.text("DESCRIPTION")}});
    out.row({{texts("CAP_MARKS"), item.text("MARKS")}});
    out.row({{texts("CAP_LOAD_PORTS"), item.text("LOAD_PORT")}});
    printBillReferences(out, item);
    out.row({{texts("CAP_DESIGNATED_LOC"), item.text("DESIGNATED_LOC")}, {texts("CAP_OCCUPIER"), item.text("OCCUPIER")}});
    out.row({{texts("CAP_REMARKS"), item.text("DN_REMARKS")}});
    out.row({{texts("CAP_STATEMENT_RMK"), item.text("STATEMENT_RMK")}});
}

// What a table has of these messages.
Rows detailsOf(const char *table, const Rows &messages)
{
    // The columns that tie the table to its messages. The messages must have them under the same
    // names, as their values are fetched by these.
    const QStringList link = Catalogue::instance().link(table);
    QList<QVariantList> wanted;
    for (const Row message : messages) {
        // One tuple for each message, its values in the order of the link columns, because the
        // condition pairs them by position. A single read then serves all messages, and the
        // callers sort the details out with RowsBelow.
        wanted.emplace_back();
        for (const QString &column : link)
            wanted.last() << message.value(column);
    }
    return selectRows(table, Where().in(link, wanted));
}

// Each detained item has the notice above it.
void printNoticePages(Report &out, const Rows &notices)
{
    const RowsBelow items(detailsOf("M_DNDTL", notices), {"RID", "DN_REFNO"});
    // An item's equipment is found by three columns; the keys passed to of() must follow the order
    // given here.
    const RowsBelow equipment(detailsOf("M_DNEQPT", notices), {"RID", "DN_REFNO", "SERIALNO"});
    for (const Row notice : notices) {
        const QVariantList reference {notice.value("RID"), notice.value("DN_REFNO")};
        // A notice with three items is printed three times, each time followed by another item and
        // that item's equipment.
        for (const Row &item : items.of(reference)) {
            printNotice(out, notice);
            printDetained(out, item);
            printEquipment(out, equipment.of(reference + QVariantList {item.value("SERIALNO")}));
        }
        // Without items the loop above prints nothing, so the notice is printed once on its own.
        if (items.of(reference).isEmpty())
            printNotice(out, notice);
    }
}

// Date and time stand in columns of their own.
QString released(const Row &voucher)
{
    // The date is taken from one column and the time from the other; whatever else the two hold is
    // ignored. A date of 5 March and a time of 14:30 become one moment, 5 March 14:30.
    const QDateTime day = voucher.toDateTime("RELEASE_DATE"), time = voucher.toDateTime("RELEASE_TIME");
    // With one of them missing there is no moment to build, so each is formatted by itself and the
    // one that is there still shows.
    if (!day.isValid() || !time.isValid())
        return dateWithHint(day) + dateWithHint(time, dtTime);
    return dateWithHint(clockTime(day.date(), time.time()), dtDateTime);
}

// Leaves out the equipment and the statement remarks: printVoucherPages adds them, in that order,
// after the officer.
void printVoucher(Report &out, const Row &voucher)
{
    printHead(out, "EMRV01", voucher, texts("CAP_RV_SERIAL") + " " + voucher.text("SERIAL_NO"));
    out.row({{texts("CAP_DN_REFNO"), voucher.text("DN_REFNO")}, {texts("CAP_RV_SERIAL"), voucher.text("SERIAL_NO")},
        ifFilled(texts("CAP_UMR"), voucher.text("UMR"))});
    // A type that doesn't begin with "P", an empty one included, gets the second text.
    const QString type = texts(voucher.text("RELEASE_TYPE").startsWith('P') ? "CAP_RELEASE_P" : "CAP_RELEASE_T");
    out.row({{texts("CAP_ISSUED"), dateWithHint(voucher.value("RECEIVEDDT"), dtDateTime), 1.2},
        {texts("CAP_ARRIVAL"), dateWithHint(voucher.value("ARRIVAL_DATE"))},
        {texts("CAP_RELEASED"), released(voucher) + "\n" + type, 1.2}});
    out.row({{texts("CAP_DESCRIPTION"), voucher.text("DESCRIPTION")}});
    out.row(
        {{texts("CAP_ANY_VESSEL"), voucher.text("TXPORTL_NO")}, ifFilled(texts("CAP_ANY_VOYAGE"), voucher.text("MFT_REF_NO"))});
    printBillReferences(out, voucher);
    // One filled field is enough for the line, so the other box may be blank.
    if (!voucher.isNull("DN_SERIAL_NO") || !voucher.isNull("DN_TYPE"))
        out.row({{texts("CAP_DN_SERIAL"), voucher.text("DN_SERIAL_NO")}, {texts("CAP_DN_TYPE"), voucher.text("DN_TYPE")}});
    printFilled(out, texts("CAP_GODOWN"), voucher.text("GODOWN"));
    out.row({{texts("CAP_CARRIER_NAME"), voucher.text("CR_NAME")}});
    printFilled(out, texts("CAP_INSTRUCTION"), voucher.text("INSTRUCTION"));
    printFilled(out, texts("CAP_RELEASE_RMK"), voucher.text("REMARKS"));
    printOfficer(out, texts("CAP_AUTHORISED_BY"), voucher);
}

void printVoucherPages(Report &out, const Rows &vouchers)
{
    // SERIAL_NO belongs to the key, since several vouchers may refer to one notice and each must
    // show its own equipment.
    const RowsBelow equipment(detailsOf("M_RVEQPT", vouchers), {"RID", "DN_REFNO", "SERIAL_NO"});
    for (const Row voucher : vouchers) {
        printVoucher(out, voucher);
        printEquipment(out, equipment.of({voucher.value("RID"), voucher.value("DN_REFNO"), voucher.value("SERIAL_NO")}));
        // Stands here and not in printVoucher because it has to follow the equipment.
        out.row({{texts("CAP_STATEMENT_RMK"), voucher.text("STATEMENT_RMK")}});
    }
}

// The notices or vouchers of the same references, which other companies may have as well.
Rows partners(const char *table, const Rows &messages)
{
    QList<QVariantList> references;
    // The reference counts only together with the company. Two vouchers for one notice list the
    // same pair twice, which still selects the notice once.
    for (const Row one : messages)
        references << QVariantList {one.value("RID"), one.value("DN_REFNO")};
    // Messages marked as deleted are not brought in as partners; those the caller passed itself
    // are printed without that test.
    return selectRows(table, Where().in({"RID", "DN_REFNO"}, references).is("DELETED", false));
}

// Ends with the query's opening text. Its items and closing text follow in printQueries, so that
// the items stand between the two.
void printQuery(Report &out, const Row &query)
{
    printHead(out, "EMQU01", query);
    out.row({{texts("CAP_QUERY_REF"), withReminder(query.text("QUERY_REF_NO"))},
        {texts("CAP_DUE"), dateWithHint(query.value("DUE_DATE"))},
        {texts("CAP_ISSUED"), dateWithHint(query.value("RECEIVEDDT"), dtDateTime), 1.2}});
    // The line appears just when the indicator is on; there is no counterpart for the other case.
    if (isSwitchedOn(query.text("REPLY_IND")))
        out.row({{{}, texts("CAP_FULL_MANIFEST"), 1, Report::Bold}});
    out.row({{texts("CAP_UMR"), query.text("UMR")}, {texts("CAP_MFT_VERSION"), query.text("VERSION")}});
    printVoyage(out, query);
    printVessel(out, query);
    printCarrier(out, query);
    printOfficer(out, texts("CAP_CONTACT"), query);
    out.row({{texts("CAP_QRY_HDR"), query.text("QRY_HDR")}});
}

void printQueryItem(Report &out, const Row &item)
{
    QString title = texts("CAP_QUERY_ITEM", item.text("QUERY_ITEMNO"));
    // Refers back to the earlier query and the item in it, when this item continues one.
    if (!item.isNull("PREV_QUERY_REF_NO"))
        title += " " + texts("CAP_PREVIOUS", item.text("PREV_QUERY_REF_NO"), item.text("PREV_ITEM_NO"));
    out.heading(title, Report::Bold | Report::Shaded);
    printBillReferences(out, item);
    // Left out when both numbers are zero; with one of them set, both boxes are printed.
    if (item.toInt("CONSIGN_ITEM_NO") || item.toInt("CARGO_ITEM_NO"))
        out.row(
            {{texts("CAP_CONSIGN_ITEM"), item.text("CONSIGN_ITEM_NO")}, {texts("CAP_CARGO_ITEM"), item.text("CARGO_ITEM_NO")}});
    out.row({{texts("CAP_DETAIL_RMK"), item.text("REMARKS")}});
}

}

void printNotices(Report &out, const Rows &notices)
{
    // The notices asked for come first, then the vouchers with the same company and reference. The
    // page functions are called directly, because printNotices and printVouchers calling each
    // other would go round without end.
    printNoticePages(out, notices);
    printVoucherPages(out, partners("M_RV", notices));
}

void printVouchers(Report &out, const Rows &vouchers)
{
    // The same in reverse: the vouchers chosen by the user lead, and the notices they release from
    // follow with their items.
    printVoucherPages(out, vouchers);
    printNoticePages(out, partners("M_DN", vouchers));
}

void printDemands(Report &out, const Rows &demands)
{
    // A demand has no details in another table, so its own row fills the whole sheet.
    for (const Row demand : demands) {
        printHead(out, "EMMD01", demand);
        out.row({{texts("CAP_DEMAND_NO"), withReminder(demand.text("DEMAND_NO"))},
            {texts("CAP_DEMAND_DATE"), dateWithHint(demand.value("DEMAND_DATE"))},
            {texts("CAP_ISSUED"), dateWithHint(demand.value("RECEIVEDDT"), dtDateTime), 1.2}});
        out.row({{texts("CAP_DN_SERIAL"), demand.text("DN_SERIAL_NO")}});
        printVoyage(out, demand);
        printVessel(out, demand);
        printCarrier(out, demand);
        printOfficer(out, texts("CAP_CONTACT"), demand);
        out.row({{texts("CAP_REMARKS"), demand.text("REMARKS")}});
    }
}

void printAdvices(Report &out, const Rows &advices)
{
    for (const Row advice : advices) {
        printHead(out, "EMOA01", advice);
        out.row({{texts("CAP_OMA_REF"), withReminder(advice.text("OMA_REF"))},
            {texts("CAP_DUE"), dateWithHint(advice.value("REPLY_DATE"))},
            {texts("CAP_ISSUED"), dateWithHint(advice.value("RECEIVEDDT"), dtDateTime), 1.2}});
        // An advice has its voyage date in SHIP_DT and shows the time with it, where demands and
        // queries leave both to the defaults of printVoyage.
        printVoyage(out, advice, "SHIP_DT", dtDateTime);
        printVessel(out, advice);
        printCarrier(out, advice);
        printOfficer(out, texts("CAP_CONTACT"), advice);
        out.row({{texts("CAP_REMARKS"), advice.text("OMA_MSG")}});
    }
}

void printQueries(Report &out, const Rows &queries)
{
    // Read once for all queries, then picked out by company and query number in the loop.
    const RowsBelow items(detailsOf("M_GQRMKS", queries), {"RID", "QUERY_REF_NO"});
    for (const Row query : queries) {
        printQuery(out, query);
        for (const Row &item : items.of({query.value("RID"), query.value("QUERY_REF_NO")}))
            printQueryItem(out, item);
        // Printed after the last item, and also for a query that has none.
        out.row({{texts("CAP_QRY_FTR"), query.text("QRY_FTR")}});
    }
}
