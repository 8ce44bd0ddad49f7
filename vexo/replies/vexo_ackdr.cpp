// The acknowledgement of a detention notice and of the voucher that releases its cargo.
#include "vexo/replies/replies.h"
#include "vexo/replies/replywindow.h"
#include "vexo/window/msgopen.h"
#include "vexo/window/page.h"

namespace {

// clang-format off
constexpr FieldSpec fields[] = {
    {.control = "pnlHeader", .kind = FieldKind::Group},
    {.control = "dbtxtMasterDNRef", .column = "REF_NO", .kind = FieldKind::Text, .span = 6, .label = "lblMasterDNRef"},
    {.control = "dbtxtRVSerialNo", .column = "RV_SERIAL", .kind = FieldKind::Text, .span = 6, .label = "lblRVSerialNo"},
    {.control = "lblCompanyName", .column = "SID", .kind = FieldKind::Text, .span = 12, .label = "lblSender",
     .words = [](const DataSet &row, const char *column) { return aVexo_common->GetCmpyName(row.text(column)); }},
    {.control = "grpbxContactInfo", .kind = FieldKind::Group},
    {.control = "wdbedtContactPerson", .column = "CR_CONTACT", .span = 7, .label = "lblContactPerson", .mark = "lblMD_ContactPerson"},
    {.control = "wdbedtContactPhone", .column = "CR_TEL", .span = 5, .label = "lblContactPhone", .mark = "lblMD_ContactPhone"},
    {.control = "grpbxAckDR", .kind = FieldKind::Group},
    {.control = "dbmRemarks", .column = "REMARKS", .kind = FieldKind::Memo, .span = 12, .label = "lblRemarks", .rows = 6},
};
// clang-format on

constexpr FieldRule::Test always = [](const Facts &) { return true; };
// Both hold whatever the record contains; the remarks have no rule and may stay empty.
constexpr FieldRule rules[] = {
    {.control = "wdbedtContactPerson", .mandatory = always},
    {.control = "wdbedtContactPhone", .mandatory = always},
};

constexpr RecordSpec receiptPage {.name = "AckDR",
    .form = "frmAckDR",
    .alert = "ALERT_ACKDR",
    .log = "LOG_ACKDR_SAVE",
    .resend = "",
    .fields = fields,
    .rules = rules};

// The notice, and the voucher that is acknowledged with it.
QList<MessageKey> acknowledged(const MessageKey &receipt)
{
    // The notice comes before the voucher, and the order counts: ReplyWindow compares this list
    // with the one shown before to notice a correction.
    const Row header = selectRow("M_ACK_DR", receipt.where());
    // The receipt's SID and REF_NO are called RID and DN_REFNO in the tables of notice and
    // voucher.
    const Where notice {{"RID", header.value("SID")}, {"DN_REFNO", header.value("REF_NO")}};
    QList<MessageKey> messages;
    if (const Row row = newest("M_DN", notice); row.exists())
        messages << MessageKey::of("EMDN01", row);
    // Without a serial number the receipt acknowledges the notice alone, even if a voucher has
    // arrived under the same reference.
    if (header.text("RV_SERIAL").isEmpty())
        return messages;
    // Searched by serial number too: only a message with the same one corrects this voucher, while
    // another serial is another voucher.
    if (const Row row = newest("M_RV", Where(notice).is("SERIAL_NO", header.value("RV_SERIAL"))); row.exists())
        messages << MessageKey::of("EMRV01", row);
    return messages;
}

// Adds to ReplyWindow only how the answered messages are found and which columns are filled in
// beside the user's own.
class TfrmAckDR : public ReplyWindow
{
public:
    explicit TfrmAckDR(const MessageKey &receipt, QWidget *parent) : ReplyWindow(receipt, receiptPage, acknowledged, parent) { }

protected:
    // The carrier goes by what its profile says today, and the items by what customs have added to the notice. What was signed stays
    // until it is changed.
    Fields statusColumns(const Row &stored, bool) const override
    {
        // With no fields returned, carrier data and serials remain as they were signed.
        if (IsGeneralStatus(gsSigned, stored.toInt("STATUS")))
            return {};
        const Where own {{"SID", stored.value("SID")}};
        const Row company = selectRow("CMPY_C", own), settings = selectRow("CMPY_VEXO", own);
        const Fields items = itemsSince(stored);
        // The carrier's columns are returned whether they changed or not, but acknowledgedNow only
        // along with a changed list. With "1\n" stored and items 1 and 2 in the notice, both are
        // renewed; with equal lists neither is.
        return Fields {{"CR_ID", settings.value("CARRIER_ID")}, {"CR_IDTYPE", settings.value("ID_TYPE")},
                   {"CR_BRNO", company.value("BRNO")}, {"CR_NAME", company.value("NAME")}}
        + (items.isEmpty() ? items : items + acknowledgedNow());
    }
};

// The unique_ptr deletes the window if start throws; release hands it over only once it is ready.
const WindowType window("EMDR01", [](const MessageKey &message, QWidget *parent) {
    auto window = std::make_unique<TfrmAckDR>(message, parent);
    window->start();
    window->page()->focusFirst();
    return window.release();
});

}
