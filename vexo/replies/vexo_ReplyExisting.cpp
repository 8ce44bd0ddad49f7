/*
 * Searches the messages of one type and answers a question with the one picked. The constructor
 * builds the search box from the criteria, fills it from the question and runs the first search;
 * later ones follow when the box asks. Accepting hands the single selected row to replyByExisting,
 * and the dialog closes only when that reports the reply open.
 */
#include "vexo/replies/vexo_ReplyExisting.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/guard.h"
#include "vexo/message/foundmessages.h"
#include "vexo/message/msgsearch.h"
#include "vexo/replies/replies.h"
#include "vexo_comm/codes.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QVBoxLayout>

namespace {

const Texts texts("vexo_replies.lng");

// fillCriteria addresses these controls by name, so a name changed here must change there too. The
// two ends of a period are separate entries on one column.
constexpr Criterion criteria[] = {
    {"edtCMUMR", "CAP_UMR", "UMR", Find::Text, "", 14, true},
    {"cmbxCMStatement", "CAP_STATEMENT", "STATEMENT", Find::Code, "STATEMENT", 0, false, 2},
    {"cmbxCMTxprtmode", "CAP_TRANSPORT", "TXPRT_MODE", Find::Code, "TXPRT_MODE", 0, false, 2},
    {"cmbxCMIO_Bound", "CAP_BOUND", "IO_BOUND", Find::Code, "IO_BOUND", 0, false, 2},
    {"edtCMManifestRef", "CAP_MREF", "MFT_REF_NO"},
    {"edtCMVesselID", "CAP_VESSEL_ID", "VESSEL_ID"},
    {"edtCMVesselName", "CAP_VESSEL_NAME", "VESSEL_NAME", Find::Text, "", 0, false, 4},
    {"edtCMCallSign", "CAP_CALL_SIGN", "CALL_SIGN", Find::Text, "", 0, false, 2},
    {"dtmpkrCMShipDateFrom", "CAP_SHIP_FROM", "SHIP_DATE", Find::From},
    {"dtmpkrCMShipDateTo", "CAP_UNTIL", "SHIP_DATE", Find::To},
    {"dtmpkrCMModDateFrom", "CAP_MODIFIED", "MODIFIEDDT", Find::From},
    {"dtmpkrCMModDateTo", "CAP_UNTIL", "MODIFIEDDT", Find::To},
};

// A company has thousands of manifests, and wide ones.
const QString shownColumns = "SID, UMR, STATUS, MSG_FUNC, STATEMENT, TXPRT_MODE, IO_BOUND, MFT_REF_NO, SHIP_DATE, VESSEL_ID, "
                             "VESSEL_NAME, CALL_SIGN, REFUSAL, ";

}

// The parameter messageType hides the function of that name, hence the :: before the call.
// fillCriteria comes last because it searches at once, which needs m_list and m_count.
TfrmReplyExisting::TfrmReplyExisting(const MessageKey &question, const QString &messageType, QWidget *parent)
    : QDialog(parent), m_question(question), m_type(messageType)
{
    setObjectName("frmReplyExisting");
    auto *column = new QVBoxLayout(this);
    m_search = new SearchBox(
        {.criteria = criteria, .table = ::messageType(m_type).table, .find = "btbtnFind", .reset = "btbtnReset"},
        [](const char *key) { return texts(key); }, voyageCodes, this);
    column->addWidget(m_search);
    m_list = named("wdbgrdReplyExisting", new FoundMessages);
    column->addWidget(m_list, 1);
    m_count = named("lblFound", new QLabel);
    column->addWidget(m_count);
    column->addWidget(okAndCancel(this));
    applyCaptions(this);
    setWindowTitle(texts(m_type == "EMCM01" ? "CAP_REPLY_EX_MAN" : "CAP_REPLY_EX_MT"));
    connect(m_search, &SearchBox::asked, this, &TfrmReplyExisting::search);
    connect(m_list, &QTableView::doubleClicked, this, &TfrmReplyExisting::accept);
    resize(860, 640);
    fillCriteria(question.header());
}

// The date of the ship is filled in for the next search: customs and carrier may have noted different ones.
void TfrmReplyExisting::fillCriteria(const Row &question)
{
    // The types of question differ in their columns; where one is missing, its criterion isn't
    // filled in.
    for (const auto &[control, field] : {std::pair {"edtCMManifestRef", "MFT_REF_NO"}, {"cmbxCMIO_Bound", "IO_BOUND"},
             {"edtCMVesselID", "VESSEL_ID"}, {"edtCMCallSign", "CALL_SIGN"}, {"edtCMVesselName", "VESSEL_NAME"},
             {"cmbxCMTxprtmode", "TXPRT_MODE"}, {"edtCMUMR", "UMR"}})
        if (question.has(field))
            m_search->setText(control, question.text(field));
    // Must stay ahead of the ship date below, or the first list would already be narrowed by it.
    search();
    // The ship date stands under one of two names, depending on the type of question.
    const char *shipDate = question.has("SHIP_DT") ? "SHIP_DT" : "SHIP_DATE";
    m_search->setText("dtmpkrCMShipDateFrom", question.toDateTime(shipDate).toString("yyyy/MM/dd"));
}

void TfrmReplyExisting::search()
{
    guarded([&] {
        const ::MessageType &type = ::messageType(m_type);
        const QVariant company = m_question.values.first(); // another one's message wouldn't count as an answer
        const Where where = visibleMessages(type).is(type.party, company).all(m_search->search().where);
        // Types that share tables need other columns than the rest. shownColumns ends in a comma,
        // so something must follow it.
        const QString own = type.sharesTables() ? "ID, MSG_ID, VERSION, CR_BR" : "DUPLICATE, DUP_UMR";
        const Rows rows = selectRows(type.table, where, QString(type.key) + " DESC", shownColumns + own);
        m_list->setMessages(type, rows);
        m_count->setText(rows.isEmpty() ? texts("CAP_FOUND_NONE") : texts("CAP_FOUND", rows.size()));
    });
}

void TfrmReplyExisting::accept()
{
    // With no row or several, the user gets a message and the list stays open; it also stays when
    // replyByExisting returns false, so another can be tried.
    const QList<Row> chosen = m_list->selected();
    if (chosen.size() != 1)
        MessageDlgC(texts(chosen.isEmpty() ? "MSG_SELECT" : "MSG_MULTI"), mtInformation);
    else if (replyByExisting(m_question, MessageKey::of(m_type, chosen.first())))
        QDialog::accept();
}
