/*
 * Describes three flat lists by constant tables, so that one dialog can serve them, and gives the
 * calls that add, edit, load and delete their rows. Adding, editing and loading go through run,
 * which shows an EntryDialog and returns the key it saved; deletion needs no dialog, only a
 * question. The specs hold table stems, which DialogContext::table turns into the table of the
 * message's type. Queries on list rows add message.where(), so rows with the same key in another
 * message stay untouched.
 */
#include "vexo/dialogs/entrydialog.h"
#include "vexo_comm/action.h"
#include "vexo_comm/vexo_common.h"

namespace {

// clang-format off
constexpr FieldSpec containerFields[] {
    {.control = "wCntnrNo", .column = "CNTNR_NO", .span = 6, .upperCase = true, .label = "lblCntnrNo", .mark = "lblMD_CntnrNo"},
    {.control = "wSealNo", .column = "SEAL_NO", .span = 6, .label = "lblSealNo"},
    {.control = "wdbcmbxRefrigerator", .column = "REFRIGERATOR", .kind = FieldKind::Choice, .span = 4, .items = "True,False", .label = "lblRefrigerator", .mark = "lblMD_Refrigerator"},
    {.control = "wVol", .column = "VOL_TEU", .span = 4, .picture = "9(2)v99", .label = "lblVolTeu"},
    {.control = "wdbcmbxEmpty", .column = "EMPTY", .kind = FieldKind::Choice, .span = 4, .items = "True,False", .label = "lblEmpty"},
    {.control = "wType", .column = "CNTNR_TYPE", .kind = FieldKind::Choice, .span = 4, .items = "1,2,3,4", .label = "lblType"},
    {.control = "wDesc", .column = "CNTNR_DESC", .span = 8, .label = "lblDesc", .mark = "lblMD_TypeDesc"},
};
// clang-format on

constexpr FieldSpec forwarderFields[] {
    {.control = "wFwdrID", .column = "FWDR_ID", .span = 5, .upperCase = true, .label = "lblFwdrID", .mark = "lblMD_FwdrID"},
    {.control = "wFwdrName", .column = "FWDR_NAME", .span = 7, .label = "lblFwdrName", .mark = "Label1"},
    {.control = "wFwdrTel", .column = "FWDR_TEL", .span = 5, .label = "lblFwdrTel"},
    {.control = "wFwdrBRNo", .column = "FWDR_BRNO", .span = 7, .upperCase = true, .label = "lblFwdrBRNo"},
    {.control = "wFwdrAddr1", .column = "FWDR_ADDR1", .span = 6, .label = "lblFwdrAddress", .mark = "Label2"},
    {.control = "wFwdrAddr2", .column = "FWDR_ADDR2", .span = 6, .label = "lblFwdrAddr2"},
    {.control = "wFwdrAddr3", .column = "FWDR_ADDR3", .span = 6, .label = "lblFwdrAddr3"},
    {.control = "wFwdrCity", .column = "FWDR_ADDR4", .span = 6, .label = "lblFwdrCity"},
};

// No column here is forced to upper case, not even the key TERMINAL_NAME, whereas CNTNR_NO and
// FWDR_ID are.
constexpr FieldSpec operatorFields[] {
    {.control = "wdbedtTOName", .column = "TERMINAL_NAME", .span = 12, .label = "lblTOName", .mark = "lblMD_TrmnlName"},
    {.control = "wdbedtTOAddr1", .column = "TERMINAL_ADDR1", .span = 6, .label = "lblTOAddr"},
    {.control = "wdbedtTOAddr2", .column = "TERMINAL_ADDR2", .span = 6, .label = "lblTOAddr2"},
    {.control = "wdbedtTOAddr3", .column = "TERMINAL_ADDR3", .span = 6, .label = "lblTOAddr3"},
    {.control = "wdbedtTOAddr4", .column = "TERMINAL_ADDR4", .span = 6, .label = "lblTOAddr4"},
    {.control = "wdbedtTOEDI", .column = "TERMINAL_EDI_ADDR", .span = 12, .label = "lblTOEdi"},
    {.control = "wdbedtTOTel", .column = "TERMINAL_TEL", .span = 6, .label = "lblTOTel"},
    {.control = "wdbedtTOPager", .column = "TERMINAL_PAGER", .span = 6, .label = "lblTOPager"},
};

}

// The position of an entry is the value of its EntryList, so a new list must go in at the place
// that its enum value has.
const EntryListSpec &entryListSpec(EntryList list)
{
    // Static, because EntryDialog keeps a reference to its entry for as long as it lives.
    static const EntryListSpec specs[] {
        {
            .form = "frmNewCntnr",
            .unit = "vexo_NewCntnr.lng",
            .table = "CNTNR",
            .key = "CNTNR_NO",
            .keyControl = "wCntnrNo",
            .place = FieldPlace::Container,
            .exactKey = false,
            .missing = "MSG_NULL_CNTR_NO",
            .exists = "MSG_CNTR_EXIST",
            .fields = containerFields,
            .mandatory = {"wCntnrNo", "wdbcmbxRefrigerator"},
            .applyRules = [](Form &form) { form.setMandatory("wDesc", form.text("wType") == "4"); }, // "Others"
            .deletion = "CNTR",
        },
        {
            .form = "frmNewFwdr",
            .unit = "vexo_NewFwdr.lng",
            .table = "FWDR",
            .key = "FWDR_ID",
            .keyControl = "wFwdrID",
            .place = FieldPlace::Forwarder,
            .exactKey = true,
            .missing = "MSG_FWDR_ID_NULL",
            .exists = "MSG_FWDR_ID_EXIST",
            .fields = forwarderFields,
            .mandatory = {"wFwdrID", "wFwdrName", "wFwdrAddr1"},
            .deletion = "FWDR",
            .copied = "SYS_INSERT_FWDR",
            .role = "FORWARDER",
            .known = "FWDR_NAME",
            .profile = {{"FWDR_ID", "SID"}, {"FWDR_NAME", "NAME"}, {"FWDR_BRNO", "BRNO"}, {"FWDR_ADDR1", "ADDR1"},
                {"FWDR_ADDR2", "ADDR2"}, {"FWDR_ADDR3", "ADDR3"}, {"FWDR_ADDR4", "CITY"}, {"FWDR_TEL", "TEL"}},
            .tabs = "pgctlFwdr",
            .entryPage = "tbshtNewFwdr",
            .profilePage = "tbshtLdProfile",
        },
        {
            .form = "frmNewTOperator",
            .unit = "vexo_NewTrmnl.lng",
            .table = "TRMNL",
            .key = "TERMINAL_NAME",
            .keyControl = "wdbedtTOName",
            .place = FieldPlace::TerminalOperator,
            .exactKey = false,
            .missing = "MSG_TERMINAL_NULL",
            .exists = "MSG_TERMINAL_EXIST",
            .fields = operatorFields,
            .mandatory = {"wdbedtTOName"},
            .deletion = "TERMINAL",
            .namesMessage = false,
            .role = "TERMINAL_OPERATOR",
            .known = "TERMINAL_NAME",
            .profile = {{"TERMINAL_NAME", "NAME"}, {"TERMINAL_ADDR1", "ADDR1"}, {"TERMINAL_ADDR2", "ADDR2"},
                {"TERMINAL_ADDR3", "ADDR3"}, {"TERMINAL_ADDR4", "CITY"}, {"TERMINAL_TEL", "TEL"}, {"TERMINAL_EDI_ADDR", "SID"}},
            .tabs = "pgcntrlNOperator",
            .entryPage = "tbshtNOperator",
            .profilePage = "tbshtLdTOProfile",
        },
    };
    return specs[int(list)];
}

// Knows two editors. EMMT01 gets the second entry, and whatever other type comes in gets the
// first.
const EditorTexts &editorTexts(const MessageKey &message)
{
    static const EditorTexts types[] {
        {"EMCM01", "2", "MSG_ADVDEL_", Texts("vexo_main.lng")},
        {"EMMT01", "1", "MSG_DEL_", Texts("vexo_mtcontainer.lng")},
    };
    // The comparison is used as the index: false is 0 and true is 1. A third type would need a
    // real search here.
    return types[message.type == types[1].type];
}

// Takes the stem from EntryListSpec::table, such as "CNTNR", and not a complete table name, since
// the message type supplies the rest.
QString DialogContext::table(const char *name) const
{
    return messageType(message.type).tableOf(name);
}

// Returns the marked control so that the caller can give it the focus, as PartyPopup does. Null
// tells the caller to keep its own first control.
QWidget *DialogContext::markFinding(Form &form, const char *dialog) const
{
    // A finding counts only when it was made for this dialog. One for another form leaves the
    // pointer null, and nothing is marked.
    QWidget *control = focus.form == QLatin1String(dialog) ? form.control(focus.control) : nullptr;
    if (control)
        form.markFinding(focus.control);
    return control;
}

// The length of the result depends on the type, so callers that want one word for the message take
// the last, as deleteEntries does.
QVariantList logWords(const MessageKey &message)
{
    // Types that share tables are described by one text, made from their row in DELTA_CM.
    if (messageType(message.type).sharesTables())
        return {aVexo_common->GetEMMADetailsFromDataSet(selectRow("DELTA_CM", message.where()), true)};
    // The other types give three words: name, description of the reference key, and its first
    // value. The message must therefore have at least one key value.
    return {
        aVexo_common->GetMsgName(message.type, true), aVexo_common->GetRefKeyDesc(message.type, true), message.values.first()};
}

QString profileText(const Row &company, const char *source, const Table &table, const QString &column)
{
    const QString text = company.text(source);
    // A width of 0 means that no limit is known, and the text stays whole. With a width of 35, a
    // name of 50 characters keeps its first 35.
    const int width = table.column(column).width;
    return width ? text.left(width) : text;
}

namespace {

// The outcome is read from savedKey and not from what exec returns: a user may save one row, go on
// to another and cancel that, and the first still counts.
std::optional<QString> run(const DialogContext &context, EntryList list, EntryDialog::Mode mode, const QString &key = {})
{
    EntryDialog dialog(context, list, mode, key);
    dialog.exec();
    return dialog.savedKey();
}

}

std::optional<QString> addEntry(const DialogContext &context, EntryList list)
{
    // In a read-only context no dialog opens, and the caller gets the same empty result as when
    // the user saved nothing.
    return context.readOnly ? std::nullopt : run(context, list, EntryDialog::Mode::Add);
}

// The result has a value when a row was saved or when the row is gone, and is empty when the
// dialog closed without saving.
std::optional<QString> editEntry(const DialogContext &context, EntryList list, const QString &key)
{
    const EntryListSpec &spec = entryListSpec(list);
    // The row may have been deleted since the caller read its list, so it is looked up before the
    // dialog opens on it.
    if (!countRows(context.table(spec.table), context.message.where().is(spec.key, key))) {
        MessageDlgC(editorTexts(context.message).texts(context.missing), mtWarning);
        // The old key goes back although nothing was saved, so the caller can't tell this from an
        // edit that kept the key.
        return key;
    }
    return run(context, list, EntryDialog::Mode::Edit, key);
}

bool loadForwarders(const DialogContext &context)
{
    // Whether a key was saved is all that counts here; pickForwarder reads its list anew on true.
    return run(context, EntryList::Forwarders, EntryDialog::Mode::ProfilesOnly).has_value();
}

// False covers a read-only context, an empty selection and a refused question alike; otherwise the
// result is that of action.
bool deleteEntries(const DialogContext &context, EntryList list, const QStringList &keys)
{
    const EntryListSpec &spec = entryListSpec(list);
    const EditorTexts &editor = editorTexts(context.message);
    if (context.readOnly || keys.isEmpty())
        return false;
    // For a container in an EMCM01 message this gives "MSG_ADVDEL_" and "CNTR", so
    // MSG_ADVDEL_CNTR; in an EMMT01 message it gives MSG_DEL_CNTR.
    const QString ask = QString(editor.ask) + spec.deletion;
    // One key uses the text ending in "1", which names the key itself. Three keys use the text
    // without the digit, which gets the number "3".
    const QString question =
        keys.size() == 1 ? editor.texts(ask + "1", keys.first()) : editor.texts(ask, QString::number(keys.size()));
    if (MessageDlgC(question, mtConfirmation, mbOKCancel) != mrOk)
        return false;
    // The log gets the keys as one text, such as "A,B", and then the last of the message's words,
    // which exists for both shapes of logWords.
    const QVariantList words {keys.join(','), logWords(context.message).last()};
    return action(
        {editor.texts, QString("SYS_DEL_") + spec.deletion, words, "OPERATION", mtWarning}, [&](Transaction &transaction) {
            // The rows go first. If that throws, the message isn't reset to prepared. The callback
            // is optional, hence the test before the call.
            deleteData(context.table(spec.table), context.message.where().in(spec.key, QVariantList(keys.begin(), keys.end())));
            if (context.resetToPrepared)
                context.resetToPrepared(transaction);
        });
}
