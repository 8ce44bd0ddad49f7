// The messages that the customs service sends: which of their columns are shown, and how they read.
#include "vexo/replies/messageview.h"

namespace {

// Shared by the functions below, which look their words up by key at the moment they are called.
const Texts texts("vexo_replies.lng");

// Has the form that `.words` of a field expects: it gets the whole row and the field's column, and
// returns the text to show. The whole row matters to releaseTime, which needs a second column.
QString date(const DataSet &row, const char *column)
{
    // The year comes first whatever the user's locale: 5 March 2024 reads 2024/03/05. An invalid
    // date gives an empty text.
    return row.toDateTime(column).toString("yyyy/MM/dd");
}

// For columns whose time of day matters too. The format is left to GetDateTime, which releaseTime
// also uses, so both read alike.
QString moment(const DataSet &row, const char *column)
{
    return GetDateTime(row.value(column));
}

QString direction(const DataSet &row, const char *column)
{
    const QString code = row.text(column), words = aVexo_common->GetIOBoundText(code);
    // A code without words is shown as it is, so the user still sees what customs sent.
    return words.isEmpty() ? code : words;
}

QString mode(const DataSet &row, const char *column)
{
    // Only the first character counts: "4A" is looked up as "4". An empty column passes an empty
    // text on.
    return aVexo_common->GetTxprtText(row.text(column).left(1));
}

// Customs send a reminder under the reference of the first message, but for its fourth character.
QString reference(const DataSet &row, const char *column)
{
    const QString number = row.text(column);
    // The length is tested first, because at(3) must not be called on a shorter number; such a
    // number is shown unchanged. "ABC0123" also stays as it is, while "ABC1123" gets the reminder
    // text. Nothing is put between the two, so any space has to be part of the text itself.
    return number.size() > 3 && number.at(3) != '0' ? number + texts("CAP_REMINDER") : number;
}

QString fullManifest(const DataSet &row, const char *column)
{
    // The field stays empty when the flag isn't set, rather than saying no.
    return row.toBool(column) ? texts("CAP_FULL_MAN") : QString();
}

// For messages that carry the carrier as an identifier in RID; the others bring its name in
// CR_NAME and need no lookup.
QString company(const DataSet &row, const char *column)
{
    return aVexo_common->GetCmpyName(row.text(column));
}

QString releaseType(const DataSet &row, const char *column)
{
    const QString code = row.text(column);
    // Any code but P and T gives an empty text, unlike direction, which falls back to the code.
    return code == "P" ? texts("CAP_PART_REL") : code == "T" ? texts("CAP_TOT_REL") : QString();
}

// The time may come with a date of its own.
QString releaseTime(const DataSet &row, const char *column)
{
    // The date is read from RELEASE_DATE, not from the field's own column, so this function suits
    // only rows that have both.
    const QDateTime time = row.toDateTime(column), day = row.toDateTime("RELEASE_DATE");
    // Without a usable time the date alone is shown, in the shorter format of `date`. If that is
    // invalid too, the field is empty.
    if (!time.isValid())
        return date(row, "RELEASE_DATE");
    // A year before 1900 means that the value holds just a clock time and its date is filler.
    // 1899-12-30 14:30 with a release date of 2024-05-06 becomes 2024-05-06 14:30, whereas
    // 2024-05-07 09:00 keeps its own date. Without a valid release date the value is passed on
    // unchanged.
    return GetDateTime(day.isValid() && time.date().year() < 1900 ? clockTime(day.date(), time.time()) : time);
}

// ---- Captions that say what a value is

QString shipDateCaption(const QString &bound, const QString &qualifier)
{
    // The direction decides only the last of the choices given to byDateQualifier: arrival for I,
    // departure for O, and a neutral ship date for anything else. The other four tell estimated
    // from actual and arrival from departure.
    const char *unknown = bound == "I" ? "CAP_ARRIVAL_DT" : bound == "O" ? "CAP_DEP_DT" : "CAP_SHIP_DT";
    return texts(byDateQualifier(qualifier, "CAP_EST_ARR_DT", "CAP_EST_DEP_DT", "CAP_ACT_ARR_DT", "CAP_ACT_DEP_DT", unknown));
}

QString voyageCaption(const QString &mode)
{
    // The same column holds a voyage, a train or a flight, so its caption has to follow the
    // transport mode of the row.
    return texts(byVehicle(mode, "CAP_VOYAGE", "CAP_TRAIN", "CAP_FLIGHT", "CAP_MREF"));
}

// Fits the caption to the row that the form holds, so it has to run again whenever that row
// changes. The control is found by its name, which must stay the same as in demandFields. The
// manifest reference keeps its fixed label, since this view has no transport mode.
void arrangeDemand(Form &form)
{
    form.setCaption("dbtxtShipDate", shipDateCaption(form.data().text("IO_BOUND"), form.data().text("SHIP_DATE_QLFR")));
}

// Like arrangeDemand, but the qualifier is in DATE_QLFR here, and the transport mode also decides
// what the manifest reference is called.
void arrangeAdvice(Form &form)
{
    form.setCaption("dbtxtShipDate", shipDateCaption(form.data().text("IO_BOUND"), form.data().text("DATE_QLFR")));
    form.setCaption("dbtxtManifestRef", voyageCaption(form.data().text("TXPRT_MODE")));
}

void arrangeQuery(Form &form)
{
    // The query passes no qualifier on, so only the direction is there to tell an arrival from a
    // departure.
    form.setCaption("dbtxtShipDate", shipDateCaption(form.data().text("IO_BOUND"), {}));
    // The control has another name than in the advice, though the column is the same; each of
    // these functions goes with its own table of fields.
    form.setCaption("DBManifestRefNo", voyageCaption(form.data().text("TXPRT_MODE")));
}

// House references up to the first empty one.
void arrangeItem(Form &form)
{
    // Starts as true for the second reference. The first isn't touched, so its field stays visible
    // even when it is empty.
    bool shown = true;
    for (int i = 2; i <= 5; ++i) {
        // Once false, it stays false. With references 2, 3 and 5 filled and 4 empty, fields 2 and
        // 3 are shown, and 5 is hidden along with 4.
        shown = shown && !form.data().text("HSE_REF" + QString::number(i)).isEmpty();
        // Set in both directions each time, because the same form shows one item after another and
        // a field hidden for the last one may be needed again.
        form.setShown("dbtxtHseRef" + QString::number(i), shown);
    }
    // A number of zero or less counts as not given and hides its field. Only the first pair names
    // its type: the list takes its element type from it, and the others are converted to that, so
    // one of the entries has to keep it.
    for (const auto &[control, column] : {std::pair("dbtxtConsignItem", "CONSIGN_ITEM_NO"), {"dbtxtCargoItem", "CARGO_ITEM_NO"},
             {"DBPrevQueryItemNo", "PREV_ITEM_NO"}})
        form.setShown(control, form.data().toInt(column) > 0);
    // Judged by its text and apart from the item number above, so either of the two can be shown
    // without the other.
    form.setShown("DBPrevQueryRefNo", !form.data().text("PREV_QUERY_REF_NO").isEmpty());
}

// clang-format off
constexpr FieldKind Group = FieldKind::Group, Text = FieldKind::Text, Note = FieldKind::Note;

// The order is the order on the page: a Group entry opens a box, and the fields up to the next one
// belong to it. The spans add up to 12 line by line, as in 4 + 3 + 5, so a field that is widened
// or added has to take its share from its neighbours. A field without `.words` shows its column as
// it is.
constexpr FieldSpec demandFields[] = {
    {.control = "pnlInfo", .kind = Group},
    {.control = "dbtxtDemandNo", .column = "DEMAND_NO", .kind = Text, .span = 4, .label = "lblDemandNo", .words = reference},
    {.control = "dbtxtDemandDate", .column = "DEMAND_DATE", .kind = Text, .span = 3, .label = "lblDemandDate", .words = date},
    {.control = "dbtxtCarrier", .column = "CR_NAME", .kind = Text, .span = 5, .label = "lblCarrier"},
    {.control = "grpbxTransportDetails", .kind = Group},
    {.control = "dbtxtManifestRef", .column = "MFT_REF_NO", .kind = Text, .span = 4, .label = "lblManifestRefNo"},
    {.control = "dbtxtShipmentType", .column = "IO_BOUND", .kind = Text, .span = 3, .label = "lblShipmentType", .words = direction},
    {.control = "dbtxtShipDate", .column = "SHIP_DATE", .kind = Text, .span = 5, .label = "lblShipDate", .words = date},
    {.control = "dbtxtVesselID", .column = "VESSEL_ID", .kind = Text, .span = 4, .label = "lblVesselID"},
    {.control = "dbtxtCallSign", .column = "CALL_SIGN", .kind = Text, .span = 3, .label = "lblCallSign"},
    {.control = "dbtxtVesselName", .column = "VESSEL_NAME", .kind = Text, .span = 5, .label = "lblVesselName"},
    {.control = "grpbxRemarks", .kind = Group},
    {.control = "dbRemarks", .column = "REMARKS", .kind = Note, .span = 12, .rows = 6},
    {.control = "grpbxContact", .kind = Group},
    {.control = "dbtxtOfficerName", .column = "OFFICER_NAME", .kind = Text, .span = 4, .label = "lblOfficerName"},
    {.control = "dbtxtOfficerTitle", .column = "OFFICER_TITLE", .kind = Text, .span = 3, .label = "lblOfficerTitle"},
    {.control = "dbtxtOfficerTel", .column = "CONTACT_TEL", .kind = Text, .span = 3, .label = "lblOfficerTel"},
    {.control = "dbtxtFax", .column = "CONTACT_FAX", .kind = Text, .span = 2, .label = "lblFax"},
    {.control = "dbtxtOfficeName", .column = "OFFICE_NAME", .kind = Text, .span = 4, .label = "lblOfficeName"},
    {.control = "dbtxtDeptName", .column = "DEPT_NAME", .kind = Text, .span = 8, .label = "lblDeptName"},
};

// Close to the demand, but not interchangeable with it: the ship date is in SHIP_DT and shown with
// its time, and the officer's telephone is in OFFICER_PHONE instead of CONTACT_TEL. dbtxtShipDate
// and dbtxtManifestRef are also named in arrangeAdvice.
constexpr FieldSpec adviceFields[] = {
    {.control = "pnlInfo", .kind = Group},
    {.control = "dbtxtOMARef", .column = "OMA_REF", .kind = Text, .span = 4, .label = "lblOMARef", .words = reference},
    {.control = "dbtxtReplyDueDate", .column = "REPLY_DATE", .kind = Text, .span = 3, .label = "lblReplyDueDate", .words = date},
    {.control = "dbtxtCarrier", .column = "CR_NAME", .kind = Text, .span = 5, .label = "lblCarrier"},
    {.control = "grpbxTransportDetails", .kind = Group},
    {.control = "dbtxtTransportMode", .column = "TXPRT_MODE", .kind = Text, .span = 2, .label = "lblTransportMode", .words = mode},
    {.control = "dbtxtManifestRef", .column = "MFT_REF_NO", .kind = Text, .span = 3, .label = "lblManifestRefNo"},
    {.control = "dbtxtShipmentType", .column = "IO_BOUND", .kind = Text, .span = 2, .label = "lblShipmentType", .words = direction},
    {.control = "dbtxtShipDate", .column = "SHIP_DT", .kind = Text, .span = 5, .label = "lblShipDate", .words = moment},
    {.control = "dbtxtVesselID", .column = "VESSEL_ID", .kind = Text, .span = 4, .label = "lblVesselID"},
    {.control = "dbtxtCallSign", .column = "CALL_SIGN", .kind = Text, .span = 3, .label = "lblCallSign"},
    {.control = "dbtxtVesselName", .column = "VESSEL_NAME", .kind = Text, .span = 5, .label = "lblVesselName"},
    {.control = "grpbxRemarks", .kind = Group},
    {.control = "dbGeneralRemarks", .column = "OMA_MSG", .kind = Note, .span = 12, .rows = 6},
    {.control = "grpbxContact", .kind = Group},
    {.control = "dbtxtOfficerName", .column = "OFFICER_NAME", .kind = Text, .span = 4, .label = "lblOfficerName"},
    {.control = "dbtxtOfficerTitle", .column = "OFFICER_TITLE", .kind = Text, .span = 3, .label = "lblOfficerTitle"},
    {.control = "dbtxtOfficerTel", .column = "OFFICER_PHONE", .kind = Text, .span = 5, .label = "lblOfficerTel"},
    {.control = "dbtxtOfficeName", .column = "OFFICE_NAME", .kind = Text, .span = 4, .label = "lblOfficeName"},
    {.control = "dbtxtDeptName", .column = "DEPT_NAME", .kind = Text, .span = 8, .label = "lblDeptName"},
};

// SHIP_DATE is shown with its time here, while the demand shows a column of the same name as a
// date only. REPLY_IND is a flag, which fullManifest turns into words. Header and footer share a
// line, 6 + 6.
constexpr FieldSpec queryFields[] = {
    {.control = "pnlInfo", .kind = Group},
    {.control = "dbtxtGQRef", .column = "QUERY_REF_NO", .kind = Text, .span = 3, .label = "lblQueryRef", .words = reference},
    {.control = "dbtxtReplyDueDate", .column = "DUE_DATE", .kind = Text, .span = 2, .label = "lblReplyDueDate", .words = date},
    {.control = "dbtxtReplyInd", .column = "REPLY_IND", .kind = Text, .span = 3, .label = "lblReplyInd", .words = fullManifest},
    {.control = "dbtxtCarrier", .column = "CR_NAME", .kind = Text, .span = 4, .label = "lblCarrier"},
    {.control = "grpbxQuery", .kind = Group},
    {.control = "wdbrchedtQryHeader", .column = "QRY_HDR", .kind = Note, .span = 6, .label = "lblQryHeader", .rows = 3},
    {.control = "wwdbrchedtQryFooter", .column = "QRY_FTR", .kind = Note, .span = 6, .label = "lblQryFooter", .rows = 3},
    {.control = "grpbxTransportDetails", .kind = Group},
    {.control = "DBUMR", .column = "UMR", .kind = Text, .span = 4, .label = "lblUMR"},
    {.control = "DBManifestVerNo", .column = "VERSION", .kind = Text, .span = 2, .label = "lblVersion"},
    {.control = "DBTXPrtMode", .column = "TXPRT_MODE", .kind = Text, .span = 2, .label = "lblTransportMode", .words = mode},
    {.control = "DBManifestRefNo", .column = "MFT_REF_NO", .kind = Text, .span = 2, .label = "lblManifestRefNo"},
    {.control = "dbtxtShipmentType", .column = "IO_BOUND", .kind = Text, .span = 2, .label = "lblShipmentType", .words = direction},
    {.control = "dbtxtShipDate", .column = "SHIP_DATE", .kind = Text, .span = 4, .label = "lblShipDate", .words = moment},
    {.control = "DBVesselID", .column = "VESSEL_ID", .kind = Text, .span = 2, .label = "lblVesselID"},
    {.control = "DBCallSign", .column = "CALL_SIGN", .kind = Text, .span = 2, .label = "lblCallSign"},
    {.control = "DBVesselName", .column = "VESSEL_NAME", .kind = Text, .span = 4, .label = "lblVesselName"},
    {.control = "grpbxContact", .kind = Group},
    {.control = "dbOfficerName", .column = "OFFICER_NAME", .kind = Text, .span = 4, .label = "lblOfficerName"},
    {.control = "dbOfficerTitle", .column = "OFFICER_TITLE", .kind = Text, .span = 4, .label = "lblOfficerTitle"},
    {.control = "DBPhoneNo", .column = "OFFICER_PHONE", .kind = Text, .span = 4, .label = "lblOfficerTel"},
    {.control = "dbtxtOfficeName", .column = "OFFICE_NAME", .kind = Text, .span = 4, .label = "lblOfficeName"},
    {.control = "dbtxtDeptName", .column = "DEPT_NAME", .kind = Text, .span = 8, .label = "lblDeptName"},
};

// arrangeItem hides some of these by name and builds dbtxtHseRef2 to dbtxtHseRef5 from a number,
// so a search for the full name won't find that use. Whoever renames a control or adds a sixth
// reference has to change the loop there too.
constexpr FieldSpec itemFields[] = {
    {.control = "grpbxItem", .kind = Group},
    {.control = "dbmRemarks", .column = "REMARKS", .kind = Note, .span = 12, .rows = 5},
    {.control = "dbtxtCargoItem", .column = "CARGO_ITEM_NO", .kind = Text, .span = 3, .label = "lblCargoItem"},
    {.control = "DBPrevQueryRefNo", .column = "PREV_QUERY_REF_NO", .kind = Text, .span = 5, .label = "lblPrevQueryRef"},
    {.control = "DBPrevQueryItemNo", .column = "PREV_ITEM_NO", .kind = Text, .span = 4, .label = "lblPrevQueryItem"},
    {.control = "grpbxConsignmentRef", .kind = Group},
    {.control = "dbtxtMasterRef", .column = "MASTER_REF", .kind = Text, .span = 6, .label = "lblMasterRef"},
    {.control = "dbtxtConsignItem", .column = "CONSIGN_ITEM_NO", .kind = Text, .span = 6, .label = "lblConsignItem"},
    {.control = "dbtxtHseRef1", .column = "HSE_REF1", .kind = Text, .span = 6, .label = "lblHse1"},
    {.control = "dbtxtHseRef2", .column = "HSE_REF2", .kind = Text, .span = 6, .label = "lblHse2"},
    {.control = "dbtxtHseRef3", .column = "HSE_REF3", .kind = Text, .span = 6, .label = "lblHse3"},
    {.control = "dbtxtHseRef4", .column = "HSE_REF4", .kind = Text, .span = 6, .label = "lblHse4"},
    {.control = "dbtxtHseRef5", .column = "HSE_REF5", .kind = Text, .span = 6, .label = "lblHse5"},
};
// arrangeItem is attached here and not to the view, because it reads columns of a single item;
// arrangeQuery works on the row of the query itself.
constexpr ItemSpec queryItems {.table = "M_GQRMKS", .number = "QUERY_ITEMNO", .list = "vsTree", .caption = "CAP_ITEM", .place = 2, .fields = itemFields, .arrange = arrangeItem};

// Has no function to arrange it: the date is the arrival date in every case and the captions are
// fixed. RID holds an identifier, so the carrier's name comes through `company`.
constexpr FieldSpec noticeFields[] = {
    {.control = "pnlInfo", .kind = Group},
    {.control = "dbtxtDNMasterDNRef", .column = "DN_REFNO", .kind = Text, .span = 4, .label = "lblDNRef"},
    {.control = "dbtxtReceivedTime", .column = "MSG_DT", .kind = Text, .span = 4, .label = "lblReceivedTime", .words = moment},
    {.control = "lblDNCompanyName", .column = "RID", .kind = Text, .span = 4, .label = "lblCarrier", .words = company},
    {.control = "grpbxTransportDetails", .kind = Group},
    {.control = "DBUMR", .column = "UMR", .kind = Text, .span = 3, .label = "lblUMR"},
    {.control = "dbtxtDNManifestRef", .column = "MFT_REF_NO", .kind = Text, .span = 3, .label = "lblManifestRefNo"},
    {.control = "dbtxtDNTxportl_no", .column = "TXPORTL_NO", .kind = Text, .span = 3, .label = "lblLicence"},
    {.control = "dbtxtDNArrivalDate", .column = "ARRIVAL_DATE", .kind = Text, .span = 3, .label = "lblArrivalDate", .words = date},
    {.control = "dbtForwardName", .column = "COPY_TO", .kind = Text, .span = 6, .label = "lblForwardName"},
    {.control = "dbtForwardTime", .column = "COPY_DT", .kind = Text, .span = 6, .label = "lblForwardTime", .words = moment},
    {.control = "grpbxContact", .kind = Group},
    {.control = "dbtxtDNOfficerName", .column = "OFFICER_NAME", .kind = Text, .span = 3, .label = "lblOfficerName"},
    {.control = "dbtxtDNOfficerTitle", .column = "OFFICER_TITLE", .kind = Text, .span = 3, .label = "lblOfficerTitle"},
    {.control = "dbtxtDNOfficerTel", .column = "OFFICER_TEL", .kind = Text, .span = 2, .label = "lblOfficerTel"},
    {.control = "dbtxtDNOfficeName", .column = "OFFICE_NAME", .kind = Text, .span = 4, .label = "lblOfficeName"},
};
// Each detail is one long text, so the note takes the full width of 12.
constexpr FieldSpec detailFields[] = {
    {.control = "grpbxFormDetails", .kind = Group},
    {.control = "wdbrchedtFormDetails", .column = "STATEMENT_RMK", .kind = Note, .span = 12, .rows = 10},
};
// Gives neither a caption nor a function to arrange the fields, so both keep the defaults of
// ItemSpec. There is nothing to hide in a form with a single note.
constexpr ItemSpec noticeDetails {.table = "M_DNDTL", .number = "SERIALNO", .list = "VSTreeFormDetail", .place = 1, .fields = detailFields};

// RELEASE_DATE has no field of its own, but the row still has to contain it: releaseTime reads it
// next to RELEASE_TIME.
constexpr FieldSpec voucherFields[] = {
    {.control = "pnlInfo", .kind = Group},
    {.control = "dbtxtRVMasterDNRef", .column = "DN_REFNO", .kind = Text, .span = 4, .label = "lblDNRef"},
    {.control = "dbtRVSerialNo", .column = "SERIAL_NO", .kind = Text, .span = 4, .label = "lblRVSerialNo"},
    {.control = "lblRVCompanyName", .column = "RID", .kind = Text, .span = 4, .label = "lblCarrier", .words = company},
    {.control = "grpbxRelease", .kind = Group},
    {.control = "dbtReleaseType", .column = "RELEASE_TYPE", .kind = Text, .span = 3, .label = "lblReleaseType", .words = releaseType},
    {.control = "dbtxtReleaseTime", .column = "RELEASE_TIME", .kind = Text, .span = 4, .label = "lblReleaseTime", .words = releaseTime},
    {.control = "dbtLocation", .column = "GODOWN", .kind = Text, .span = 5, .label = "lblLocation"},
    {.control = "grpbxTransportDetails", .kind = Group},
    {.control = "dbtxtRVManifestRef", .column = "MFT_REF_NO", .kind = Text, .span = 3, .label = "lblManifestRefNo"},
    {.control = "dbtxtRVTxportl_no", .column = "TXPORTL_NO", .kind = Text, .span = 2, .label = "lblLicence"},
    {.control = "dbtxtRVArrivalDate", .column = "ARRIVAL_DATE", .kind = Text, .span = 2, .label = "lblArrivalDate", .words = date},
    {.control = "dbtCRName", .column = "CR_NAME", .kind = Text, .span = 5, .label = "lblCRName"},
    {.control = "grpbxContact", .kind = Group},
    {.control = "dbtxtRVOfficerName", .column = "OFFICER_NAME", .kind = Text, .span = 3, .label = "lblOfficerName"},
    {.control = "dbtxtRVOfficerTitle", .column = "OFFICER_TITLE", .kind = Text, .span = 3, .label = "lblOfficerTitle"},
    {.control = "dbtxtRVOfficerTel", .column = "OFFICER_TEL", .kind = Text, .span = 2, .label = "lblOfficerTel"},
    {.control = "dbtxtRVOfficeName", .column = "OFFICE_NAME", .kind = Text, .span = 4, .label = "lblOfficeName"},
    {.control = "grpbxRemarks", .kind = Group},
    {.control = "wdbrchedtRemarks", .column = "STATEMENT_RMK", .kind = Note, .span = 12, .rows = 8},
};

// One entry for each message type. The columns in `siblings` are those of the type's own table,
// which is why the demand names SHIP_DATE and the advice SHIP_DT; they have to follow when a
// column is renamed. Only the query and the notice have items. The entries point to the constants
// above, which live as long as the program, so the pointers stay valid.
constexpr ViewSpec views[] = {
    {.type = "EMQU01", .fields = queryFields, .siblings = "UMR", .arrange = arrangeQuery, .items = &queryItems},
    {.type = "EMMD01", .fields = demandFields, .siblings = "RID,MFT_REF_NO,VESSEL_ID,CALL_SIGN,VESSEL_NAME,IO_BOUND,SHIP_DATE", .arrange = arrangeDemand},
    {.type = "EMOA01", .fields = adviceFields, .siblings = "RID,MFT_REF_NO,VESSEL_ID,CALL_SIGN,VESSEL_NAME,IO_BOUND,TXPRT_MODE,SHIP_DT", .arrange = arrangeAdvice},
    {.type = "EMDN01", .fields = noticeFields, .items = &noticeDetails},
    {.type = "EMRV01", .fields = voucherFields},
};
// clang-format on

}

// The reference is to an entry of the constant table, so callers may keep it and never own it.
const ViewSpec &viewSpec(const QString &messageType)
{
    // The type must be one of those in `views`, since the result of the search is used directly.
    // The comparison is exact, including upper and lower case: "EMQU01" is found, "emqu01" is not.
    // A new type of message needs its entry before it is asked for here.
    return *std::find_if(
        std::begin(views), std::end(views), [&](const ViewSpec &one) { return messageType == QLatin1String(one.type); });
}
