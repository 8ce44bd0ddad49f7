#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/coderows.h"
#include "commkit/common.h"
#include "commkit/CustDialogs.h"
#include "commkit/Popup.h"
#include "platform/ui/form.h"
#include "vexo/dialogs/entrydialog.h"
#include "vexo_comm/hint.h"

#include <QAbstractButton>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

const Texts texts("vexo_npinfo.lng");
const Texts hintTexts("vexo_main.lng");

// One line for each party: its pop-up, the names of the pop-up's controls ("edtCneeTel"), its columns ("CNEE_TEL").
struct PartySpec
{
    const char *form, *tag, *prefix, *role;
    const char *title; // text key of the group; the caption file has it when empty
    const char *hint; // text key of the name in the tool tip
};
constexpr PartySpec parties[] {
    {"frmCnorInfo", "Cnor", "CNOR_", "CONSIGNOR", "", "CAP_CONSIGNOR_NAME"},
    {"frmCneeInfo", "Cnee", "CNEE_", "CONSIGNEE", "", "CAP_CONSIGNEE_NAME"},
    {"frmNPInfo", "NP", "NP1_", "NOTIFY_PARTY", "CAP_1ST_NP", "CAP_1ST_NP"},
    {"frmNPInfo", "NP", "NP2_", "NOTIFY_PARTY", "CAP_2ND_NP", "CAP_2ND_NP"},
    {"frmNPInfo", "NP", "NP3_", "NOTIFY_PARTY", "CAP_3RD_NP", "CAP_3RD_NP"},
};
enum { Cnor = 1, Cnee = 2, Notify = 4, All = 7 };

// One line for each field. "%" stands for the party's tag.
struct PartyField
{
    int parties;
    const char *control, *column, *label;
    int span;
    const char *profile; // column of CMPY
    const char *hint = ""; // text key of its caption in the tool tip; lines without one go on below the last caption
    bool upperCase = false;
};
constexpr PartyField fields[] {
    {All, "edt%Name", "NAME", "lblName", 12, "NAME", "CAP_NAME"},
    {Notify, "edt%Contact", "CONTACT", "lblContact", 6, "", "CAP_CONTACT_NAME"},
    {Cnee | Notify, "edt%Tel", "TEL", "lblTel", 6, "TEL", "CAP_TEL"},
    {Cnee, "edt%Br", "BRNO", "lblBr", 6, "BRNO", "", true},
    {All, "edt%Addr1", "ADDR1", "lblAddr", 6, "ADDR1", "CAP_ADDRESS"},
    {All, "edt%Addr2", "ADDR2", "lblAddr2", 6, "ADDR2"},
    {All, "edt%Addr3", "ADDR3", "lblAddr3", 6, "ADDR3"},
    {All, "edt%Addr4", "ADDR4", "lblAddr4", 6, "CITY"},
    {All, "wdblkupcmbx%Country", "COUNTRY", "lblCountry", 12, "COUNTRYCODE"},
};

int kindOf(Party party)
{
    return party == Party::Consignor ? Cnor : party == Party::Consignee ? Cnee : Notify;
}

// Parties live in fewer countries than ports do; the validation accepts no others.
CodeList countries(const QString &)
{
    CodeList list;
    for (const Row row : codeRows("COUNTRY", {{"TYPE", "I"}}, "CODE"))
        list << CodeItem {row.text("CODE"), row.text("DESCRIPTION")};
    return list;
}

class PartyPopup : public TPopForm
{
public:
    PartyPopup(QAbstractButton *button, const DialogContext &context, Party party, DataSet &consignment, bool required);
    void accept() override;

protected:
    bool isChanged() const override { return !m_readOnly && entered() != m_atStart; }
    bool leave() override;

private:
    QString control(const char *pattern) const { return QString(pattern).replace('%', m_spec.tag); }
    QString column(const char *name) const { return m_spec.prefix + QString(name); }
    void copyCompany(const Row &company);
    void fillFromProfile();
    QStringList entered() const;
    QVariantList place() const; // the key of the consignment's current row

    const PartySpec &m_spec;
    QList<const PartyField *> m_fields;
    QPointer<DataSet> m_consignment;
    QVariantList m_place;
    DataSet m_entry; // a row of its own, so that Cancel leaves the consignment alone
    QList<QByteArray> m_names; // of controls and columns, for as long as the form lives
    Form *m_form;
    bool m_readOnly;
    QStringList m_atStart;
};

PartyPopup::PartyPopup(QAbstractButton *button, const DialogContext &context, Party party, DataSet &consignment, bool required)
    : TPopForm(button->window()), m_spec(parties[int(party)]), m_consignment(&consignment), m_readOnly(context.readOnly)
{
    setObjectName(m_spec.form);
    const auto kept = [this](const QString &name) { return m_names.emplace_back(name.toLatin1()).constData(); };
    QList<FieldSpec> specs;
    Fields stored;
    for (const PartyField &field : fields) {
        if (!(field.parties & kindOf(party)))
            continue;
        const bool country = QLatin1String(field.column) == QLatin1String("COUNTRY");
        specs << FieldSpec {.control = kept(control(field.control)),
            .column = kept(column(field.column)),
            .kind = country ? FieldKind::Lookup : FieldKind::Edit,
            .span = field.span,
            .upperCase = field.upperCase,
            .list = "COUNTRY",
            .label = field.label,
            .mark = field.label == QLatin1String("lblName") ? "lblMD_Name" : "lblMD_Addr"};
        stored << qMakePair(column(field.column), consignment.value(column(field.column)));
        m_fields << &field;
    }

    auto *layout = new QVBoxLayout(this);
    auto *box = named("grpbxParty", new QGroupBox);
    layout->addWidget(box);
    m_form = new Form(box, m_entry, specs, countries);
    QDialogButtonBox *buttons = okAndCancel(this);
    okButton(buttons)->setEnabled(!m_readOnly);
    QPushButton *lookup = addButton(buttons, "spdbtnLookup");
    lookup->setEnabled(!m_readOnly);
    connect(lookup, &QPushButton::clicked, this, [this, lookup, buttons] {
        pickCompany(lookup, m_spec.role, [this, buttons](const Row &company) {
            copyCompany(company);
            okButton(buttons)->setFocus(); // Enter goes on, and not back into the list
        });
    });
    layout->addWidget(buttons);
    applyCaptions(this);
    if (*m_spec.title)
        box->setTitle(texts(m_spec.title));

    m_entry.open(consignment.table()->name, Where().raw("1 = 0"));
    m_entry.append(stored);
    if (kindOf(party) != Notify && !m_readOnly)
        fillFromProfile();
    m_atStart = entered();
    m_place = place();
    m_form->setReadOnly(m_readOnly);
    m_form->setMandatory(control("edt%Name"), required);
    m_form->setMandatory(control("edt%Addr1"), required);
    setMinimumWidth(560);

    // The page mostly has the name already: the user comes for the details.
    const PartyField *wanted = m_fields.at(m_atStart.first().isEmpty() ? 0 : 1);
    QWidget *first = m_readOnly ? buttons->button(QDialogButtonBox::Cancel) : m_form->control(control(wanted->control));
    if (QWidget *found = context.markFinding(*m_form, m_spec.form))
        first = found;
    first->setFocus();
    // A finding opens the pop-up from the validation's window: it must not close when that comes to the front again.
    setModal(!context.focus.form.isEmpty());
    SetSpeedButton(button);
}

QStringList PartyPopup::entered() const
{
    QStringList texts;
    for (const PartyField *field : m_fields)
        texts << m_entry.text(column(field->column));
    return texts;
}

QVariantList PartyPopup::place() const
{
    QVariantList key;
    if (m_consignment && m_consignment->isActive())
        for (const QString &column : m_consignment->table()->key)
            key << m_consignment->value(column);
    return key;
}

void PartyPopup::copyCompany(const Row &company)
{
    for (const PartyField *field : std::as_const(m_fields))
        if (*field->profile)
            m_entry.setText(column(field->column), profileText(company, field->profile, *m_entry.table(), column(field->column)));
}

// A party of which only the name is known takes the rest from the company profile of that name.
void PartyPopup::fillFromProfile()
{
    const QStringList known = entered();
    if (known.first().isEmpty() || !known.mid(1).join("").isEmpty())
        return;
    if (const Row company = selectRow("CMPY", {{"NAME", known.first()}}); company.exists())
        copyCompany(company);
}

void PartyPopup::accept()
{
    if (m_readOnly)
        return;
    try {
        if (place() != m_place) // what was typed stays readable, and reaches no other consignment
            throw texts.error("MSG_CNSGNT_LEFT");
        m_form->flush();
        for (const PartyField *field : std::as_const(m_fields))
            m_consignment->setText(column(field->column), m_entry.text(column(field->column)));
    } catch (const Error &error) {
        MessageDlgC(error.text(), mtError);
        return;
    }
    TPopForm::accept();
}

bool PartyPopup::leave()
{
    const int answer = MessageDlgC(texts("MSG_KEEP_CHANGES"), mtConfirmation, mbYesNoCancel);
    if (answer == mrYes)
        accept();
    return answer == mrNo;
}

}

void editParty(QAbstractButton *button, const DialogContext &context, Party party, DataSet &consignment, bool required,
    std::function<void()> changed)
{
    if (!consignment.isActive() || consignment.recNo() < 0)
        return;
    auto *popup = new PartyPopup(button, context, party, consignment, required);
    if (changed)
        QObject::connect(popup, &QDialog::accepted, button, changed);
    popup->Show();
}

QString partyHint(Party party, const DataSet &consignment)
{
    const PartySpec &spec = parties[int(party)];
    QList<HintRow> rows;
    bool known = false;
    for (const PartyField &field : fields) {
        const bool address = QString(field.column).startsWith("ADDR");
        if (!(field.parties & kindOf(party)) || !(*field.hint || address))
            continue;
        const QString text = consignment.text(spec.prefix + QString(field.column));
        if (*field.hint)
            rows << HintRow {rows.isEmpty() ? hintTexts(spec.hint) : hintTexts(field.hint), {}};
        rows.last().lines << text;
        // A consignee's telephone number alone says nothing.
        known = known || (!text.isEmpty() && (kindOf(party) == Notify || field.hint != QLatin1String("CAP_TEL")));
    }
    return known ? hintTable(rows) : QString();
}

QString forwarderHint(const MessageKey &message, const QString &forwarder, int position)
{
    static const char *const titles[] {
        "CAP_1ST_FWDR_ID", "CAP_2ND_FWDR_ID", "CAP_3RD_FWDR_ID", "CAP_4TH_FWDR_ID", "CAP_5TH_FWDR_ID"};
    if (forwarder.isEmpty())
        return {};
    const Row row = selectRow(DialogContext {.message = message}.table("FWDR"), message.where().is("FWDR_ID", forwarder));
    return hintTable({{hintTexts(titles[position - 1]), {forwarder}}, {hintTexts("CAP_NAME"), {row.text("FWDR_NAME")}},
        {hintTexts("CAP_TEL"), {row.text("FWDR_TEL")}},
        {hintTexts("CAP_ADDRESS"),
            {row.text("FWDR_ADDR1"), row.text("FWDR_ADDR2"), row.text("FWDR_ADDR3"), row.text("FWDR_ADDR4")}}});
}
