// The response in words to a query, item by item, to a demand or to an advice.
#include "commkit/captions.h"
#include "platform/ui/icons.h"
#include "vexo/replies/messageview.h"
#include "vexo/replies/replies.h"
#include "vexo/replies/replywindow.h"
#include "vexo/window/msgopen.h"
#include "vexo/window/page.h"

#include <QLabel>
#include <QListWidget>
#include <QSplitter>
#include <QVBoxLayout>

namespace {

const Texts texts("vexo_replies.lng");

class TfrmQryResponse : public ReplyWindow
{
public:
    TfrmQryResponse(const MessageKey &response, QWidget *parent);

    void startTyping()
    {
        if (m_page->form().isMandatory("mQryResponse"))
            m_page->form().control("mQryResponse")->setFocus();
        else
            m_page->focusFirst();
    }
    void typed(); // into the answer
    void store();
    void lockAnswer(); // unless there is an item to answer
    void recordSaved() override;
    bool showFinding(const TNodePosData &position) override;

private:
    void readAnswers();
    void showAnswer(); // to the item chosen
    void showStates(); // of all items, and of the answer shown
    QListWidget *items() const; // null where the answer is one
    int item() const; // the one chosen, else 0
    bool isSubmitted(int row) const
    {
        return m_answers.value("SUBMITTED", row).toBool() && !m_typed.contains(m_answers.toInt("QUERY_ITEMNO", row));
    }

    DataSet m_answers;
    QVariantList m_typed; // the items that were answered anew
    QWidget *m_gone; // in place of a query that is archived or deleted
    QListWidget *m_stored; // the items that were answered
};

TfrmQryResponse &windowOf(RecordPage &page)
{
    return static_cast<TfrmQryResponse &>(page.editor());
}

QString kind(const DataSet &row, const char *column)
{
    const MessageType *answered = answeredType(row.text(column));
    return answered ? aVexo_common->GetMsgName(answered->code) : QString();
}

// clang-format off
constexpr FieldSpec fields[] = {
    {.control = "pnlHeader", .kind = FieldKind::Group},
    {.control = "dbtxtReferenceNo", .column = "REF_NO", .kind = FieldKind::Text, .span = 5, .label = "lblReferenceNo"},
    {.control = "dbtxtResponseType", .column = "RESPONSE_IND", .kind = FieldKind::Text, .span = 7, .label = "lblResponseType", .words = kind},
    {.control = "wdbedtUMRNo", .column = "UMR", .span = 5, .upperCase = true, .label = "lblUMRNo", .mark = "lblMD_UMRNo"},
    {.control = "wdbcmbxShipstatus", .column = "SHIP_STATUS", .kind = FieldKind::Choice, .span = 7, .items = "N,C,F", .label = "lblShipstatus"},
    {.control = "grpbxResponse", .kind = FieldKind::Group},
    {.control = "mQryResponse", .kind = FieldKind::Memo, .span = 12, .maxLength = 5250, .label = "lblQryResponse", .mark = "lblMD_Response", .rows = 12},
    {.control = "grpbxContactInfo", .kind = FieldKind::Group},
    {.control = "wdbedtContactName", .column = "CONTACT_PERSON", .span = 7, .label = "lblContactName", .mark = "lblMD_ContactName"},
    {.control = "wdbedtTelNo", .column = "CONTACT_TEL", .span = 5, .label = "lblTelNo"},
};

// A manifest that was sent for the voyage, or the reason why there is none: one excludes the other.
constexpr FieldRule rules[] = {
    {.control = "wdbedtUMRNo",
     .mandatory = [](const Facts &f) { return !f.headerIs("RESPONSE_IND", {"M"}) && !f.filled("wdbcmbxShipstatus"); },
     .open = [](const Facts &f) { return !f.filled("wdbcmbxShipstatus"); }},
    {.control = "wdbcmbxShipstatus",
     .shown = [](const Facts &f) { return f.headerIs("RESPONSE_IND", {"O"}); },
     .open = [](const Facts &f) { return !f.filled("wdbedtUMRNo"); }},
    {.control = "mQryResponse", .mandatory = [](const Facts &f) { return !f.headerIs("RESPONSE_IND", {"O"}); }},
    {.control = "wdbedtContactName", .mandatory = [](const Facts &f) { return f.filled("wdbedtTelNo"); }},
};
// clang-format on

constexpr RecordSpec responsePage {.name = "QryResponse",
    .form = "frmQryResponse",
    .alert = "ALERT_QR",
    .log = "SYS_SAVE_QR",
    .fields = fields,
    .rules = rules,
    .arrange = [](RecordPage &page) { windowOf(page).lockAnswer(); },
    .typed =
        [](RecordPage &page, const QString &control) {
            if (control == "mQryResponse")
                windowOf(page).typed();
        },
    .saving = [](RecordPage &page, Transaction &) { windowOf(page).store(); }};

QList<MessageKey> answered(const MessageKey &response)
{
    const Row header = selectRow("M_QR", response.where());
    const MessageType *type = answeredType(header.text("RESPONSE_IND"));
    const Row question = type
        ? newest(type->table, Where().is(type->party, header.value("SID")).is(type->reference, header.value("REF_NO")))
        : Row();
    return question.exists() ? QList {MessageKey::of(type->code, question)} : QList<MessageKey>();
}

TfrmQryResponse::TfrmQryResponse(const MessageKey &response, QWidget *parent)
    : ReplyWindow(response, responsePage, answered, parent), m_gone(new QWidget), m_stored(named("lstAnswered", new QListWidget))
{
    auto *column = new QVBoxLayout(m_gone);
    auto *note = new QLabel(texts("CAP_QUERY_GONE"));
    note->setWordWrap(true);
    column->addWidget(note);
    column->addWidget(m_stored);
    static_cast<QSplitter *>(centralWidget())->insertWidget(0, m_gone);
    connect(&m_page->form(), &Form::loaded, this, [this] { // also when the user drops the edits
        if (!m_page->rows().isChanged()) // else they are to be saved yet
            readAnswers();
    });
    connect(m_answered, &MessagePages::itemChosen, this, &TfrmQryResponse::showAnswer);
    connect(m_stored, &QListWidget::currentRowChanged, this, &TfrmQryResponse::showAnswer);
}

QListWidget *TfrmQryResponse::items() const
{
    if (m_answered->count())
        return m_answered->view(0)->items();
    return header().text("RESPONSE_IND") == "Q" ? m_stored : nullptr;
}

int TfrmQryResponse::item() const
{
    const QListWidgetItem *chosen = items() ? items()->currentItem() : nullptr;
    return chosen ? chosen->data(Qt::UserRole).toInt() : 0;
}

void TfrmQryResponse::readAnswers()
{
    m_typed.clear();
    m_answers.open("M_QRDTL", message().where(), "QUERY_ITEMNO");
    m_gone->setVisible(items() == m_stored);
    listNumbers(*m_stored, m_answers, "QUERY_ITEMNO", "CAP_ITEM");
    for (int row = 0; items() && items() != m_stored && row < items()->count(); ++row)
        if (const QString question = m_answered->view(0)->itemRows().text("REMARKS", row); !question.isEmpty())
            items()->item(row)->setToolTip(Qt::convertFromPlainText(question, Qt::WhiteSpaceNormal));
    showAnswer();
}

void TfrmQryResponse::showAnswer()
{
    if (!m_answers.isActive()) // the question is read first
        return;
    const bool there = m_answers.locate({"QUERY_ITEMNO"}, {item()});
    m_page->form().setText("mQryResponse", there ? m_answers.text("QRY_RESPONSE") : QString());
    showStates();
}

void TfrmQryResponse::lockAnswer()
{
    m_page->form().setLocked("mQryResponse", items() && !items()->currentItem());
}

// An answer that was sent counts as a new one when its text changes, and as none without a text.
void TfrmQryResponse::typed()
{
    const int number = item();
    const QString answer = m_page->form().text("mQryResponse");
    const bool there = m_answers.locate({"QUERY_ITEMNO"}, {number});
    if (!isBlank(answer)) {
        if (!there)
            m_answers.append({{"REF_NO", message().values.first()}, {"SID", message().values.last()}, {"QUERY_ITEMNO", number}});
        m_answers.setText("QRY_RESPONSE", answer);
        if (m_answered->count())
            m_answers.setText("QUESTION", m_answered->view(0)->question());
        if (!m_typed.contains(number))
            m_typed << number;
    } else if (there) {
        m_answers.remove();
    }
    m_page->rows().touch();
    showStates();
}

// Customs get the one answer to a demand or an advice with every response, those to a query once each. They may acknowledge or
// refuse an earlier one, or ask in other words, while this window is open: what is noted of that isn't the user's edit.
void TfrmQryResponse::store()
{
    m_answers.updateBatch();
    const Where typed = message().where().in("QUERY_ITEMNO", m_typed);
    updateData("M_QRDTL", {{"SUBMITTED", false}, {"ICR", {}}}, typed); // what went out was another answer
    if (!items())
        updateData("M_QRDTL", {{"SUBMITTED", false}}, message().where());
}

void TfrmQryResponse::showStates()
{
    for (int row = 0; items() && row < items()->count(); ++row) {
        const int number = items()->item(row)->data(Qt::UserRole).toInt();
        const char *state = "queried";
        for (int i = 0; i < m_answers.recordCount(); ++i)
            if (m_answers.toInt("QUERY_ITEMNO", i) == number)
                state = isSubmitted(i) ? "sent" : "prepared";
        items()->item(row)->setIcon(icon(state));
    }
    const bool isSent = m_answers.locate({"QUERY_ITEMNO"}, {item()}) && isSubmitted(m_answers.recNo());
    m_page->form().setCaption("mQryResponse",
        (items() ? texts("CAP_ANSWER_ITEM", item()) : texts("CAP_ANSWER")) + (isSent ? " " + texts("CAP_SUBMITTED") : QString()));
}

void TfrmQryResponse::recordSaved()
{
    ReplyWindow::recordSaved();
    showStates();
}

bool TfrmQryResponse::showFinding(const TNodePosData &position)
{
    for (int row = 0; items() && row < items()->count(); ++row)
        if (items()->item(row)->data(Qt::UserRole).toString() == position.FieldName)
            items()->setCurrentRow(row);
    return ReplyWindow::showFinding(position);
}

const WindowType window("EMQR01", [](const MessageKey &message, QWidget *parent) {
    auto window = std::make_unique<TfrmQryResponse>(message, parent);
    window->start();
    window->startTyping();
    for (QListWidget *items : window->findChildren<QListWidget *>()) // the arrow keys go on in the list
        QObject::connect(items, &QListWidget::itemClicked, window.get(), [typed = window.get()] { typed->startTyping(); });
    return window.release();
});

}
