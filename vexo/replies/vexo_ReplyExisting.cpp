#include "vexo/replies/vexo_ReplyExisting.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/guard.h"
#include "platform/ui/icons.h"
#include "vexo/message/msgsearch.h"
#include "vexo/message/msgsubject.h"
#include "vexo/replies/replies.h"
#include "vexo_comm/codes.h"

#include <QDialogButtonBox>
#include <QHeaderView>
#include <QLabel>
#include <QTableView>
#include <QVBoxLayout>

namespace {

const Texts texts("vexo_replies.lng");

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
                             "VESSEL_NAME, CALL_SIGN, ";

}

class TfrmReplyExisting::Candidates : public QAbstractTableModel
{
public:
    Candidates(const QString &type, QObject *parent) : QAbstractTableModel(parent), m_type(type) { }
    void setRows(const Rows &rows)
    {
        beginResetModel();
        m_rows = rows;
        endResetModel();
    }
    MessageKey message(int row) const { return MessageKey::of(m_type, m_rows.at(row)); }

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : m_rows.size(); }
    int columnCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : 3; }
    QVariant headerData(int section, Qt::Orientation, int role) const override
    {
        static constexpr const char *titles[] {"CAP_SENDER", "CAP_SUBJECT", "CAP_STATUS"};
        return role == Qt::DisplayRole ? texts(titles[section]) : QVariant();
    }
    QVariant data(const QModelIndex &index, int role) const override
    {
        const Row row = m_rows.at(index.row());
        if (role == Qt::DecorationRole && index.column() == 2)
            return icon(statusIcons[aVexo_common->GetStatusIcoIndex(row.toInt("STATUS"))]);
        if (role != Qt::DisplayRole)
            return {};
        if (index.column() != 1)
            return index.column() ? aVexo_common->GetTrackingStatusDesc(row.toInt("STATUS")) : row.text("SID");
        const MessageSubject subject = subjectOf(m_type, row);
        return subject.subject + "\n" + subject.details;
    }

private:
    const QString m_type;
    Rows m_rows;
};

TfrmReplyExisting::TfrmReplyExisting(const MessageKey &question, const QString &messageType, QWidget *parent)
    : QDialog(parent), m_question(question), m_type(messageType), m_found(new Candidates(messageType, this))
{
    setObjectName("frmReplyExisting");
    auto *column = new QVBoxLayout(this);
    m_search = new SearchBox(
        {.criteria = criteria, .table = ::messageType(m_type).table, .find = "btbtnFind", .reset = "btbtnReset"},
        [](const char *key) { return texts(key); }, voyageCodes, this);
    column->addWidget(m_search);
    m_list = named("wdbgrdReplyExisting", new QTableView);
    m_list->setModel(m_found);
    m_list->setSelectionBehavior(QAbstractItemView::SelectRows);
    m_list->verticalHeader()->hide();
    m_list->verticalHeader()->setDefaultSectionSize(m_list->fontMetrics().lineSpacing() * 5 + 6);
    m_list->horizontalHeader()->setSectionResizeMode(1, QHeaderView::Stretch);
    m_list->setColumnWidth(0, m_list->fontMetrics().averageCharWidth() * 18);
    m_list->setColumnWidth(2, m_list->fontMetrics().averageCharWidth() * 22);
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
    for (const auto &[control, field] : {std::pair {"edtCMManifestRef", "MFT_REF_NO"}, {"cmbxCMIO_Bound", "IO_BOUND"},
             {"edtCMVesselID", "VESSEL_ID"}, {"edtCMCallSign", "CALL_SIGN"}, {"edtCMVesselName", "VESSEL_NAME"},
             {"cmbxCMTxprtmode", "TXPRT_MODE"}, {"edtCMUMR", "UMR"}})
        if (question.has(field))
            m_search->setText(control, question.text(field));
    search();
    const char *shipDate = question.has("SHIP_DT") ? "SHIP_DT" : "SHIP_DATE";
    m_search->setText("dtmpkrCMShipDateFrom", question.toDateTime(shipDate).toString("yyyy/MM/dd"));
}

void TfrmReplyExisting::search()
{
    guarded([&] {
        const ::MessageType &type = ::messageType(m_type);
        const Where where = visibleMessages(type).all(m_search->search().where);
        const QString own = type.sharesTables() ? "ID, MSG_ID, VERSION, CR_BR" : "DUPLICATE, DUP_UMR";
        const Rows rows = selectRows(type.table, where, QString(type.key) + " DESC", shownColumns + own);
        m_found->setRows(rows);
        m_count->setText(rows.isEmpty() ? texts("CAP_FOUND_NONE") : texts("CAP_FOUND", rows.size()));
        if (!rows.isEmpty())
            m_list->selectRow(0);
    });
}

void TfrmReplyExisting::accept()
{
    const QModelIndexList chosen = m_list->selectionModel()->selectedRows();
    if (chosen.size() != 1)
        MessageDlgC(texts(chosen.isEmpty() ? "MSG_SELECT" : "MSG_MULTI"), mtInformation);
    else if (replyByExisting(m_question, m_found->message(chosen.first().row())))
        QDialog::accept();
}
