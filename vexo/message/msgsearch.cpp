/*
 * Builds the search box of a message page and turns what is entered into a query. The criteria
 * table drives it: criteriaOf() picks a page's rows for the lists or the archive, codesOf() fills
 * the drop-downs and captionOf() names the fields. wanted() yields the conditions on columns and,
 * apart from them, the chosen state, because one state can stand for several STATUS numbers.
 * findMessages() translates the state into those numbers, joins the tables below a manifest that
 * the search needs, and orders and limits the rows.
 */
#include "vexo/message/msgsearch.h"
#include "commkit/Popup.h"
#include "vexo/message/msgcolumns.h"
#include "vexo_comm/codes.h"
#include "vexo_comm/statuslegend.h"

#include <QRegularExpression>
#include <QToolButton>

namespace {

const Texts texts("vexo_openform.lng");

// Where a criterion is offered. Valued: in both places, but in the archive "*" alone leaves out messages without a value.
enum Offered { Both, Valued, InLists, InArchive };

// One criterion over five columns, separated by commas; captionOf() takes the caption from the
// first.
constexpr char consignmentReferences[] =
    "M_CNSGNT.HSE_REF1,M_CNSGNT.HSE_REF2,M_CNSGNT.HSE_REF3,M_CNSGNT.HSE_REF4,M_CNSGNT.HSE_REF5";

// Captions are the names of the columns in the lists, or FIND_<column>. A drop-down without a column is that of the states.
struct MessageCriterion
{
    // The page is the two letters within the message type, CM for EMCM01; AK is a type by itself.
    // columns holds one column, several with commas, an SQL condition for Find::Condition, or
    // nothing for the state. A page can have one state at most, since the box keeps a single
    // m_state.
    const char *page, *control, *columns;
    Find find;
    Offered offered;
    const char *list = "";
};
// clang-format off
constexpr MessageCriterion criteria[] {
    {"CM", "edtCMUMR", "UMR", Find::Loose, Both},
    {"CM", "edtCMManifestRef", "MFT_REF_NO", Find::Loose, Both},
    {"CM", "edtCntnrNo", "M_CNTNR.CNTNR_NO", Find::Loose, InLists},
    {"CM", "edtMasterRef", "M_MASTER.MASTER_REF", Find::Loose, InLists},
    {"CM", "edtHseRef", consignmentReferences, Find::Loose, InLists},
    {"CM", "cmbxCMStatus", "", Find::Code, Both, "STATES_CM"},
    {"CM", "edtCnorName", "M_CNSGNT.CNOR_NAME", Find::Loose, InLists},
    {"CM", "edtCneeName", "M_CNSGNT.CNEE_NAME", Find::Loose, InLists},
    {"CM", "edtDocRef", "M_SD.DOC_REF", Find::Loose, InLists},
    {"CM", "edtPermitNo", "M_DC.PERMIT_NO", Find::Loose, InLists},
    {"CM", "cmbxTranshipment", "M_CNSGNT.TXSHIPMENT", Find::Code, InLists, "TXSHIPMENT"},
    {"CM", "edtCMSID", "SID", Find::Loose, Valued},
    {"CM", "edtCMVesselName", "VESSEL_NAME", Find::Loose, Both},
    {"CM", "edtCMCallSign", "CALL_SIGN", Find::Loose, Both},
    {"CM", "edtCMVesselID", "VESSEL_ID", Find::Loose, Both},
    {"CM", "cmbxCMTxprtmode", "TXPRT_MODE", Find::Code, Both, "TXPRT_MODE"},
    {"CM", "cmbxCMIOBound", "IO_BOUND", Find::Code, Both, "IO_BOUND"},
    {"CM", "cmbxCMStatement", "STATEMENT", Find::Code, Both, "STATEMENT"},
    {"CM", "dtmpkrCMShipDate", "SHIP_DATE", Find::Range, Both},
    {"CM", "dtmpkrCMModDate", "MODIFIEDDT", Find::Range, Both},
    {"CM", "cmbxCMModUID", "MODIFIEDUID", Find::Loose, InLists, "USERS"},
    {"CM", "cmbxAdvOpt", "DUPLICATE", Find::Code, InLists, "DUPLICATE"},
    {"MT", "edtMTSID", "SID", Find::Loose, Valued},
    {"MT", "edtMTUMR", "UMR", Find::Loose, Valued},
    {"MT", "edtMTManifestRef", "MFT_REF_NO", Find::Loose, Valued},
    {"MT", "edtMTVesselID", "VESSEL_ID", Find::Loose, Valued},
    {"MT", "edtMTCallSign", "CALL_SIGN", Find::Loose, Valued},
    {"MT", "edtMTVesselName", "VESSEL_NAME", Find::Loose, Valued},
    {"MT", "cmbxMTStatus", "", Find::Code, Both, "STATES_ACK"},
    {"MT", "cmbxMTStatement", "STATEMENT", Find::Code, Both, "STATEMENT"},
    {"MT", "cmbxMTTxprtMode", "TXPRT_MODE", Find::Code, Both, "TXPRT_MODE"},
    {"MT", "cmbxMTIOBound", "IO_BOUND", Find::Code, InLists, "IO_BOUND"},
    {"MT", "dtmpkrMTModDate", "MODIFIEDDT", Find::Range, Both},
    {"MT", "dtmpkrMTShipDate", "SHIP_DATE", Find::Range, Both},
    {"MT", "cmbxMTModUID", "MODIFIEDUID", Find::Loose, InLists, "USERS"},
    {"DL", "edtDLSID", "SID", Find::Loose, Valued},
    {"DL", "edtDLUMR", "UMR", Find::Loose, Valued},
    {"DL", "edtDLManifestRef", "MFT_REF_NO", Find::Loose, Valued},
    {"DL", "edtDLVesselID", "VESSEL_ID", Find::Loose, Valued},
    {"DL", "edtDLCallSign", "CALL_SIGN", Find::Loose, Valued},
    {"DL", "edtDLVesselName", "VESSEL_NAME", Find::Loose, Valued},
    {"DL", "cmbxDLStatus", "", Find::Code, Both, "STATES_ACK"},
    {"DL", "cmbxDLStatement", "STATEMENT", Find::Code, Both, "STATEMENT"},
    {"DL", "cmbxDLTxprtMode", "TXPRT_MODE", Find::Code, Both, "TXPRT_MODE"},
    {"DL", "cmbxDLIOBound", "IO_BOUND", Find::Code, InLists, "IO_BOUND"},
    {"DL", "dtmpckrDLModDate", "MODIFIEDDT", Find::Range, Both},
    {"DL", "dtmpckrDLShipDate", "SHIP_DATE", Find::Range, Both},
    {"DL", "cmbxDLModUID", "MODIFIEDUID", Find::Loose, InLists, "USERS"},
    {"CI", "edtCRName", "CR_NAME", Find::Loose, Valued},
    {"CI", "edtCISID", "SID", Find::Loose, Valued},
    {"CI", "edtCRID", "CR_ID", Find::Loose, Valued},
    {"CI", "edtCRBRNo", "CR_BRNO", Find::Loose, Valued},
    {"CI", "edtCREmail", "CR_EMAIL", Find::Loose, Valued},
    {"CI", "cmbxCIStatus", "", Find::Code, Both, "STATES"},
    {"CI", "cmbxCRIdtype", "CR_IDTYPE", Find::Code, Both, "CR_IDTYPE"},
    {"QR", "edtQRRefNo", "REF_NO", Find::Loose, Valued},
    {"QR", "edtQRSID", "SID", Find::Loose, Valued},
    {"QR", "edtQRUMR", "UMR", Find::Loose, Valued},
    {"QR", "cmbxQRStatus", "", Find::Code, Both, "STATES"},
    {"QR", "cmbxQRRespMsgType", "RESPONSE_IND", Find::Code, Both, "RESPONSE_IND"},
    {"QR", "dtmpckrQRMod", "MODIFIEDDT", Find::Range, Both},
    {"DR", "edtADRMasterDNRef", "REF_NO", Find::Loose, Valued},
    {"DR", "edtADRRVSerialNo", "RV_SERIAL", Find::Loose, Valued},
    {"DR", "edtADRSID", "SID", Find::Loose, Valued},
    {"DR", "cmbxADRStatus", "", Find::Code, Both, "STATES"},
    {"DR", "dtmpckrADRAckDate", "ACK_DATE", Find::Range, Both},
    {"QU", "edtGQRef", "QUERY_REF_NO", Find::Loose, Both},
    {"QU", "edtGQRID", "RID", Find::Loose, Both},
    {"QU", "edtGQUMR", "UMR", Find::Loose, Both},
    {"QU", "edtGQManifestRef", "MFT_REF_NO", Find::Loose, Both},
    {"QU", "edtGQVesselID", "VESSEL_ID", Find::Loose, Both},
    {"QU", "edtGQCallSign", "CALL_SIGN", Find::Loose, Both},
    {"QU", "edtGQVeselName", "VESSEL_NAME", Find::Loose, Both},
    {"QU", "cmbxQUStatus", "", Find::Code, InLists, "REPLIED"},
    {"QU", "cmbxGQTxprtmode", "TXPRT_MODE", Find::Code, Both, "TXPRT_MODE"},
    {"QU", "cmbxQUIOBound", "IO_BOUND", Find::Code, InLists, "IO_BOUND"},
    {"QU", "cmbxQUReminder", "SUBSTR(QUERY_REF_NO, 4, 1) = '0'", Find::Condition, InLists, "ORIGINALS"},
    {"QU", "dtmpkrGQShipDate", "SHIP_DATE", Find::Range, Both},
    {"QU", "dtmpkrGQDueDate", "DUE_DATE", Find::Range, Both},
    {"QU", "dtmpkrGQReceivedDate", "RECEIVEDDT", Find::Range, InLists},
    {"QU", "cmbxGQRespUID", "RESP_UID", Find::Loose, InLists, "USERS"},
    {"MD", "edtMDRID", "RID", Find::Loose, Both},
    {"MD", "edtMDRef", "DEMAND_NO", Find::Loose, Both},
    {"MD", "edtMDManifestRef", "MFT_REF_NO", Find::Loose, Both},
    {"MD", "edtMDVesselID", "VESSEL_ID", Find::Loose, Both},
    {"MD", "edtMDCallSign", "CALL_SIGN", Find::Loose, Both},
    {"MD", "edtMDVesselName", "VESSEL_NAME", Find::Loose, Both},
    {"MD", "cmbxMDStatus", "", Find::Code, InLists, "REPLIED"},
    {"MD", "cmbxMDIOBound", "IO_BOUND", Find::Code, InLists, "IO_BOUND"},
    {"MD", "cmbxMDReminder", "SUBSTR(DEMAND_NO, 4, 1) = '0'", Find::Condition, InLists, "ORIGINALS"},
    {"MD", "dtmpkrMDShipDate", "SHIP_DATE", Find::Range, Both},
    {"MD", "dtmpkrMDDemandDate", "DEMAND_DATE", Find::Range, Both},
    {"OA", "edtOMARID", "RID", Find::Loose, Valued},
    {"OA", "edtOMARef", "OMA_REF", Find::Loose, Valued},
    {"OA", "edtOMAManifestRef", "MFT_REF_NO", Find::Loose, Valued},
    {"OA", "edtOMACallSign", "CALL_SIGN", Find::Loose, Both},
    {"OA", "edtOMAVesselName", "VESSEL_NAME", Find::Loose, Both},
    {"OA", "edtOMAVesselID", "VESSEL_ID", Find::Loose, Both},
    {"OA", "cmbxOMAStatus", "", Find::Code, InLists, "REPLIED"},
    {"OA", "cmbxOMATxprtmode", "TXPRT_MODE", Find::Code, Both, "TXPRT_MODE"},
    {"OA", "cmbxOMAIOBound", "IO_BOUND", Find::Code, InLists, "IO_BOUND"},
    {"OA", "cmbxOMAReminder", "SUBSTR(OMA_REF, 4, 1) = '0'", Find::Condition, InLists, "ORIGINALS"},
    {"OA", "dtmpkrOMAShipDate", "SHIP_DT", Find::Range, Both},
    {"OA", "dtmpkrOMADueDate", "REPLY_DATE", Find::Range, Both},
    {"DN", "edtDNMasterDNRef", "DN_REFNO", Find::Loose, Valued},
    {"DN", "edtDNRID", "RID", Find::Loose, Valued},
    {"DN", "edtManifestDNRef", "MFT_REF_NO", Find::Loose, Valued},
    {"DN", "edtDNUMR", "UMR", Find::Loose, Valued},
    {"DN", "edtDNTxportl_no", "TXPORTL_NO", Find::Loose, Valued},
    {"DN", "dtmpckrDNArrivalDate", "ARRIVAL_DATE", Find::Range, Both},
    {"DN", "dtmpckrReceivedDate", "MSG_DT", Find::Range, Both},
    {"RV", "edtRVRID", "RID", Find::Loose, Valued},
    {"RV", "edtRVMasterDNRef", "DN_REFNO", Find::Loose, Valued},
    {"RV", "edtRVSerialNo", "SERIAL_NO", Find::Loose, Valued},
    {"RV", "edtRVManifestRef", "MFT_REF_NO", Find::Loose, Valued},
    {"RV", "edtRVTxportl_no", "TXPORTL_NO", Find::Loose, Valued},
    {"RV", "edtRVUMR", "UMR", Find::Loose, InLists},
    {"RV", "edtRVMasterRef", "MASTER_REF", Find::Loose, InLists},
    {"RV", "edtRVHseRef", "HSE_REF1,HSE_REF2,HSE_REF3,HSE_REF4,HSE_REF5", Find::Loose, InLists},
    {"RV", "dtmpckrRVArrivalDate", "ARRIVAL_DATE", Find::Range, Both},
    {"RV", "dtmpkrRVReleaseDate", "RELEASE_DATE", Find::Range, Both},
    {"AK", "edtAckUMR", "UMR", Find::Text, InArchive},
    {"AK", "edtAckRID", "RID", Find::Text, InArchive},
    {"AK", "dtmpkrACKReceivedDate", "ACK_DATE", Find::Range, InArchive},
};

// What lies below a manifest. A search reads the tables that it names, and those between.
constexpr Join manifestJoins[] {
    {"M_MASTER", "M_CM",     "UMR",                         "M_MASTER.MASTER_ID, M_MASTER.MASTER_REF"},
    {"M_CNSGNT", "M_MASTER", "UMR,MASTER_ID",               "M_CNSGNT.CON_ID, M_CNSGNT.HSE_REF1, M_CNSGNT.HSE_REF2, M_CNSGNT.HSE_REF3, M_CNSGNT.HSE_REF4, "
                                                            "M_CNSGNT.HSE_REF5, M_CNSGNT.TXSHIPMENT, M_CNSGNT.CNOR_NAME, M_CNSGNT.CNEE_NAME"},
    {"M_CARGO",  "M_CNSGNT", "UMR,MASTER_ID,CON_ID",          "M_CARGO.CARGO_ID, M_CARGO.GOOD_DESC"},
    {"M_DC",     "M_CARGO",  "UMR,MASTER_ID,CON_ID,CARGO_ID", "M_DC.PERMIT_NO"},
    {"M_SD",     "M_CARGO",  "UMR,MASTER_ID,CON_ID,CARGO_ID", "M_SD.DOC_REF"},
    {"M_CNTNR",  "M_CM",     "UMR",                         "M_CNTNR.CNTNR_NO"},
};

// Drop-downs whose codes have a text key each.
constexpr struct
{
    // Rows with the same list form one drop-down, in this order. The codes of REPLIED end up in
    // inState(), which takes only the number of esReplied for "replied".
    const char *list, *code, *key;
} words[] {
    {"DUPLICATE",    "True",  "FIND_DUPLICATES"},
    {"TXSHIPMENT",   "True",  "CAP_YES"},
    {"TXSHIPMENT",   "False", "CAP_NO"},
    {"RESPONSE_IND", "M",     "CAP_RESPONSE_IND_M"},
    {"RESPONSE_IND", "Q",     "CAP_RESPONSE_IND_Q1"},
    {"RESPONSE_IND", "O",     "CAP_RESPONSE_IND_O"},
    {"CR_IDTYPE",    "BR",    "FIND_ID_BR"},
    {"CR_IDTYPE",    "HK",    "FIND_ID_HK"},
    {"CR_IDTYPE",    "PS",    "FIND_ID_PS"},
    {"CR_IDTYPE",    "TD",    "FIND_ID_TD"},
    {"ORIGINALS",    "",      "FIND_ALL_REMINDERS"},
    {"ORIGINALS",    "1",     "FIND_NO_REMINDERS"},
    {"REPLIED",      "0",     "FIND_NOT_REPLIED"},
    {"REPLIED",      "4096",  "HINT_REPLIED"},
};
// clang-format on

// Status words, one for each state that a user sees: replies end before the acknowledgement, and only manifests have the rest.
constexpr int states[] {0x01, 0x03, 0x07, 0x0F, 0x1F, 0x20, 0x40, 0x80, 0xC0, 0x100, 0x200, 0x400, 0x600};

// A manifest's row is long; the list of all of them reads what it shows.
constexpr char manifestColumns[] = "CR_NAME, SID, IO_BOUND, IMPORT, DUPLICATE, MODIFIEDUID, MODIFIEDDT, TOTALLOCK, LOCK_USR, "
                                   "MFT_REF_NO, SHIP_DATE, STATEMENT, STATUS, UMR, CALL_SIGN, VESSEL_ID, VESSEL_NAME, MSG_FUNC, "
                                   "TXPRT_MODE, DECLARE_CODE, SEQUENCE, DUP_UMR, REFUSAL";

// Finds a drop-down's entries by the name of its list; an unknown name gives none. Users are read
// from the table USR at each call. States are cut from the front of one array: STATES takes 8, up
// to 0x80, STATES_ACK 9, up to 0xC0, and another name such as STATES_CM all 13, so a state
// inserted in the middle shifts these limits. Their codes are decimal: 0x0F is offered as "15",
// which wanted() turns back into a number.
CodeList codesOf(const QString &list)
{
    CodeList codes;
    if (list == "USERS")
        for (const Row user : selectRows("USR", {}, "UID", "UID"))
            codes << CodeItem {user.text("UID"), user.text("UID")};
    else if (list == "TXPRT_MODE")
        for (const char *mode : {"1", "8", "4", "2"})
            codes << CodeItem {mode, aVexo_common->GetTxprtText(mode)};
    else if (list == "IO_BOUND" || list == "STATEMENT")
        return voyageCodes(list);
    else if (list.startsWith("STATES"))
        for (const int state : std::span(states).first(list == "STATES" ? 8 : list == "STATES_ACK" ? 9 : std::size(states)))
            codes << CodeItem {QString::number(state), aVexo_common->GetTrackingStatusDesc(state)};
    else
        for (const auto &word : words)
            if (list == QLatin1String(word.list))
                codes << CodeItem {word.code, texts(word.key)};
    return codes;
}

const char *captionKey(const MessageCriterion &row)
{
    // A condition's columns are an SQL expression, so its list serves as the key, ORIGINALS
    // leading to FIND_ORIGINALS. The state names no column and takes the caption of STATUS.
    return row.find == Find::Condition ? row.list : *row.columns ? row.columns : "STATUS";
}

QString captionOf(const QString &page, const QString &key)
{
    // The key can be a whole list: of "M_CNSGNT.HSE_REF1,M_CNSGNT.HSE_REF2" this keeps HSE_REF1.
    // FIND_HSE_REF1 is tried first, then the name that the column has in the type's list.
    const QString column = key.section(',', 0, 0).section('.', -1), caption = texts("FIND_" + column);
    return caption.isEmpty() ? columnName("EM" + page + "01", column) : caption;
}

QList<Criterion> criteriaOf(const QString &page, MessageSearchBox::Place place)
{
    const bool archive = place == MessageSearchBox::Archive;
    QList<Criterion> fields;
    for (const MessageCriterion &row : criteria) {
        // Drops other pages' rows and those meant for the other place alone; Both and Valued pass
        // in either.
        if (page != QLatin1String(row.page) || row.offered == (archive ? InLists : InArchive))
            continue;
        Criterion field {row.control, captionKey(row), row.columns, row.find, row.list};
        // The only point where Valued differs from Both; in the lists the row's own way of finding
        // stays.
        if (archive && row.offered == Valued)
            field.find = Find::Text;
        field.span = row.find == Find::Range || QLatin1String(row.columns) == QLatin1String("UMR") ? 3 : 2; // 14 capitals
        // The state gets a button that explains it; the constructor looks for it by this name.
        if (!*row.columns) {
            field.button = "sbtnStatus";
            field.sign = "?";
        }
        fields << field;
    }
    return fields;
}

const char *tableOf(const QString &page)
{
    // AK is known by its two letters; another page's become a full code, DN giving EMDN01.
    return messageType(page == "AK" ? page : "EM" + page + "01").table;
}

// Customs' messages are replied to or not, whatever else their status says.
bool inState(const MessageType &type, int status, int state)
{
    // Different numbers with the same tracking key are one state to the user, so keys are
    // compared, not numbers.
    if (type.outgoing)
        return aVexo_common->GetTrackingStatusKey(status) == aVexo_common->GetTrackingStatusKey(state);
    // Both sides are a yes or no: a status of esReplied | 1 fits the state esReplied but not 0,
    // while a status of 1 fits 0.
    return (status == esReplied || status == (esReplied | 1)) == (state == esReplied);
}

// Columns without a table belong to `table`, or are among those that a search has joined.
QString orderBy(const QString &order, const Table &table, const QStringList &joined)
{
    // Puts the table before each column. Callers append tie-breakers that may repeat one, and the
    // first mention wins: for a table M_CM, "UMR DESC, UMR" leaves M_CM.UMR DESC. The direction is
    // recognised only as a final DESC in capitals.
    QStringList parts, named;
    for (const QString &part : order.split(',')) {
        const QString column = part.trimmed().section(' ', 0, 0);
        const bool down = part.trimmed().endsWith(" DESC");
        // The dot in the pattern keeps a column from matching a longer name that merely ends like
        // it.
        const QStringList others = joined.filter(QRegularExpression("\\." + column + "$"));
        const QString name = table.has(column) ? table.name + "." + column : others.value(0);
        // A column that neither the table nor the joins have would fail the whole query, so it is
        // dropped. An order by a cargo's column thus has no effect until a search joins the cargo.
        if (name.isEmpty() || named.contains(name))
            continue;
        named << name;
        // Rows without a value are the lowest, as they are when a list sorts itself.
        const bool filled = table.has(column) && table.column(column).key;
        // A key column holds no nulls and goes without the NULLS clause.
        parts << name + (down ? " DESC" : "") + (filled ? "" : down ? " NULLS LAST" : " NULLS FIRST");
    }
    return parts.isEmpty() ? QString() : " ORDER BY " + parts.join(", ");
}

}

// Hands the base class the page's criteria, then notes which controls hold the state and the user.
// The two lambdas copy the page's letters, because they can be called after the constructor's
// argument is gone.
MessageSearchBox::MessageSearchBox(const QString &page, Place place, QWidget *parent)
    : SearchBox(
        {.criteria = criteriaOf(page, place),
            .table = tableOf(page),
            .find = "btbtnFind",
            .reset = "btbtnReset",
            .everywhere = true},
        [page](const char *key) { return captionOf(page, key); }, codesOf, parent)
{
    for (const MessageCriterion &row : criteria) {
        if (page != QLatin1String(row.page))
            continue;
        if (!*row.columns)
            m_state = row.control;
        if (place == Lists && row.list == QLatin1String("USERS")) {
            m_user = row.control;
            if (QLatin1String(row.columns) != QLatin1String("RESP_UID")) // nobody has answered what still waits
                setDefault(m_user, aVexo_common->GetUsrID()); // a search begins with what the user has done
        }
    }
    // Not each page has a state to explain: DN, RV and AK have none, and so no button.
    if (auto *explain = findChild<QToolButton *>("sbtnStatus"))
        connect(explain, &QToolButton::clicked, this, [explain, page] {
            // The window is asked for at the click, as the box may be put into another one after
            // it is built.
            TPopForm *legend = statusLegend(explain->window(), "EM" + page + "01");
            legend->SetSpeedButton(explain);
            legend->Show();
        });
    // Comes last, when the defaults above are set.
    reset();
}

MessageSearch MessageSearchBox::wanted() const
{
    MessageSearch wanted {search(), {}};
    // No state means any state. That is not the same as 0, which asks for messages without a
    // reply.
    if (const QString state = text(m_state); !state.isEmpty())
        wanted.state = state.toInt();
    return wanted;
}

QStringList MessageSearch::columns() const
{
    // The state isn't among the fields' conditions, so its column is added here.
    return state ? fields.columns + QStringList("STATUS") : fields.columns;
}

QStringList searchedColumns(const MessageType &type, const MessageSearch &search)
{
    QStringList columns = search.columns();
    // A search inside a manifest brings the joined tables' columns too: one for a permit adds
    // PERMIT_NO and, as M_DC hangs below M_CARGO, those of cargo, consignment and bill.
    if (QLatin1String(type.code) == QLatin1String("EMCM01"))
        columns << joined(manifestJoins, search.fields).columns.split(", ");
    // A list's fields have no table in their names: M_CNSGNT.CNOR_NAME becomes CNOR_NAME.
    for (QString &column : columns)
        column = column.section('.', -1);
    return columns;
}

// Starts from the type's own conditions and takes away the companies that the host hides.
Where visibleMessages(const MessageType &type)
{
    // Joined tables have columns of the same name, such as UMR; without the prefix these would be
    // ambiguous.
    const QString prefix = type.table + QString(".");
    Where where = type.rows().notIn(prefix + type.party, Host::instance().data->hiddenCompanies("VEXO"));
    // Asking for a column that the table lacks would fail the query, so the catalogue decides.
    if (Catalogue::instance().table(type.table).has("DELETED"))
        where.is(prefix + "DELETED", 0);
    return where;
}

// Returns the rows with the joined columns behind their own. Nothing groups them, so a manifest
// comes once for each joined row that matches. The type's key and the part columns end the order
// to settle ties, and a limit of 0 means none.
Rows findMessages(const MessageType &type, const MessageSearch &search, const QString &order, int limit, const QString &schema)
{
    const Table &table = Catalogue::instance().table(type.table);
    // Only FROM names the schema; conditions and columns go on using the bare table name.
    const QString from = (schema.isEmpty() ? QString() : schema + ".") + table.name, prefix = table.name + ".";
    Where where = visibleMessages(type);
    if (search.state) {
        // Whether a number fits a state is decided by inState(), not in SQL. So the numbers that
        // occur in the table are read first, and those that fit go into the condition.
        QVariantList statuses;
        for (const Row row : Connection::instance().read("SELECT DISTINCT STATUS FROM " + from))
            if (inState(type, row.toInt("STATUS"), *search.state))
                statuses << row.value("STATUS");
        where.in(prefix + "STATUS", statuses);
    }
    where.all(search.fields.where);

    const bool manifests = QLatin1String(type.code) == QLatin1String("EMCM01");
    // For other types this stays empty and adds nothing to the query. The SELECT puts its columns
    // straight behind the manifest's own, so they have to bring the separating comma with them.
    const Joined below = manifests ? joined(manifestJoins, search.fields) : Joined();
    // "CR_NAME, SID" becomes "M_CM.CR_NAME, M_CM.SID". The replacement looks for a comma and one
    // blank, so manifestColumns must be written just that way. Other types read their whole row.
    const QString columns = manifests ? prefix + QString(manifestColumns).replace(", ", ", " + prefix) : prefix + "*";
    // Without declared types, dates stay texts until a cell shows them: most never do.
    return Connection::instance().read("SELECT " + columns + below.columns + " FROM " + from + below.tables + where.clause()
            + orderBy(order + ", " + type.key + ", " + partColumns, table, below.columns.split(", "))
            + (limit ? " LIMIT " + QString::number(limit) : QString()),
        where.values());
}
