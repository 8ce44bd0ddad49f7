// The tab of a company's profile that holds its settings for cargo manifests.
#include "commkit/common.h"
#include "commkit/fieldrules.h"
#include "commkit/modulepage.h"
#include "platform/ui/report.h"

#include <QLabel>
#include <QSpinBox>
#include <QVBoxLayout>

namespace {

// Also read by the rules below, which are plain functions and have no page to ask.
const Texts texts("vexo_Cmpy.lng");

// clang-format off
constexpr FieldSpec fields[] = {
    {.control = "GroupBox1", .kind = FieldKind::Group},
    {.control = "wdbcmbxCRIDType", .column = "ID_TYPE", .kind = FieldKind::Choice, .span = 6, .items = "BR,HK,PS,TD", .label = "lblCRIDType"},
    {.control = "wdbedtCRID", .column = "CARRIER_ID", .span = 6, .maxLength = 20, .upperCase = true, .ascii = true, .label = "lblCRID", .mark = "lblMD_CRID"},
    {.control = "wedtContact1", .column = "CONTACT1", .span = 6, .maxLength = 35, .label = "lblContact1"},
    {.control = "wdbedtContact2", .column = "CONTACT2", .span = 6, .maxLength = 35, .label = "lblContact2"},
    {.control = "gpbxMode", .kind = FieldKind::Group},
    {.control = "dbchkbxOcean", .column = "OCEAN_MODE", .kind = FieldKind::Check, .label = "lblOcean"},
    {.control = "dbchkbxRiver", .column = "RIVER_MODE", .kind = FieldKind::Check, .label = "lblRiver"},
    {.control = "dbchkbxRail", .column = "RAIL_MODE", .kind = FieldKind::Check, .label = "lblRail"},
    {.control = "dbchkbxAir", .column = "AIR_MODE", .kind = FieldKind::Check, .label = "lblAir"},
};
// clang-format on

bool isRegistration(const FormFacts &f)
{
    // Only "BR" makes the number mandatory and has its form checked. With another type it may be
    // empty or anything the field accepts.
    return f.text("wdbcmbxCRIDType") == "BR";
}
// A missing and a malformed number give the same text, so the user reads one explanation for both.
constexpr RuleOf<FormFacts> rules[] = {
    {.control = "wdbedtCRID", .mandatory = isRegistration, .missing = "ERR_NOT_VALIDBRN", .fault = [](const FormFacts &f) {
         return isRegistration(f) && !isRegistrationNo(f.text("wdbedtCRID")) ? texts("ERR_NOT_VALIDBRN") : QString();
     }}};

// The company's manifest sequence in four digits of base 36. After ZZZZ it begins anew.
class SequenceBox : public QSpinBox
{
public:
    // The top is 36^4 - 1 = 1679615, which is ZZZZ. Zero is left out, so 0001 is the lowest
    // number.
    SequenceBox() { setRange(1, 36 * 36 * 36 * 36 - 1); }

protected:
    // Padded to four digits: 35 is shown as 000Z and 36 as 0010.
    QString textFromValue(int value) const override { return base36(value, 4); }
    // "0000" passes validate() but would be 0, below the range, so it is raised to 1.
    int valueFromText(const QString &text) const override { return qMax(1, int(Value36(text.toUpper()))); }
    QValidator::State validate(QString &text, int &) const override
    {
        // The text is changed in place, so small letters turn into capitals while the user types.
        // An empty text counts as all digits and comes out as Intermediate: the user can clear the
        // box before typing anew.
        text = text.toUpper();
        const bool digits = std::all_of(text.begin(), text.end(), [](QChar c) { return Get36(c) >= 0; });
        return !digits || text.size() > 4 ? QValidator::Invalid
            : text.isEmpty()              ? QValidator::Intermediate
                                          : QValidator::Acceptable;
    }
    // At the maximum QSpinBox would switch the step up off, and stepBy() would never get to begin
    // anew. Wrapping isn't turned on instead, since it would also lead from 0001 down to ZZZZ.
    StepEnabled stepEnabled() const override { return QSpinBox::stepEnabled() | StepUpEnabled; }
    // Only a step from ZZZZ itself begins anew. Ten steps up from ZZZX stop at ZZZZ, and the next
    // step gives 0001.
    void stepBy(int steps) override { value() == maximum() && steps > 0 ? setValue(minimum()) : QSpinBox::stepBy(steps); }
};

}

// Shows one row of CMPY_VEXO. The Form handles what is listed in fields; the sequence has a box of
// its own, which the constructor ties to the same DataSet. open() comes first, and save() writes
// whatever both have put there.
class TfrmVexo_Cmpy : public ModulePage
{
public:
    TfrmVexo_Cmpy()
    {
        setObjectName("frmVexo_Cmpy");
        m_form = new Form(this, m_settings, fields);
        edtUMRSeq->setObjectName("edtUMRSeq");
        auto *label = new QLabel;
        label->setObjectName("lblUMRSeq");
        label->setBuddy(edtUMRSeq);
        auto *line = new QHBoxLayout;
        line->addWidget(label);
        line->addWidget(edtUMRSeq);
        line->addStretch();
        static_cast<QVBoxLayout *>(layout())->addLayout(line);
        static_cast<QVBoxLayout *>(layout())->addStretch();
        connect(m_form, &Form::edited, this, [this] {
            // Choosing another type can make the number mandatory or optional, so the rules are
            // applied after every edit.
            applyRules<FormFacts>(*m_form, rules, {*m_form});
            emit changed();
        });
        connect(edtUMRSeq, &QSpinBox::valueChanged, this, [this](int value) {
            if (value == m_settings.toInt("UMR_SEQ")) // Enter changes nothing, though the box says so
                return;
            m_settings.setValue("UMR_SEQ", value);
            emit changed();
        });
    }

    void open(const QString &sid) override
    {
        m_settings.open("CMPY_VEXO", {{"SID", sid}});
        // A company without settings gets a row in memory that begins at 1. It has no SID until
        // save() sets it.
        if (m_settings.isEmpty())
            m_settings.append({{"UMR_SEQ", 1}});
        // Blocked also because the box corrects what is out of range: a stored 0 becomes 1, and
        // the handler would take that for the user's change.
        const QSignalBlocker quiet(edtUMRSeq); // colleagues take numbers meanwhile: it is written only when the user changes it
        edtUMRSeq->setValue(m_settings.toInt("UMR_SEQ"));
        applyRules<FormFacts>(*m_form, rules, {*m_form});
    }

    void validate() override
    {
        m_form->flush();
        checkRules<FormFacts>(*m_form, rules, {*m_form}, texts);
    }

    void save(const QString &sid) override
    {
        // Needed for the row that open() appended, which knows no company yet.
        m_settings.setText("SID", sid);
        m_settings.updateBatch();
    }

private:
    DataSet m_settings;
    Form *m_form;
    SequenceBox *edtUMRSeq = new SequenceBox;
};

static const PageType page(companyPages, "VEXO", [] { return new TfrmVexo_Cmpy; });

// Reads the table itself and not the page's DataSet, so what is printed is what is stored, without
// edits still open in the window.
static const ReportPart reportPart([](Report &report, const QString &sid) {
    const Texts captions("frmVexo_Cmpy.cap");
    const Row settings = selectRow("CMPY_VEXO", {{"SID", sid}});
    // The caption is looked up by type, as "wdbcmbxCRIDType.BR" for BR. A type without a caption
    // is printed as its bare code.
    const QString type = settings.text("ID_TYPE").toUpper(), name = captions("wdbcmbxCRIDType." + type);
    report.heading(captions("frmVexo_Cmpy"));
    report.row({{captions("lblContact1"), settings.text("CONTACT1")}, {captions("lblContact2"), settings.text("CONTACT2")}});
    report.row({{captions("lblCRIDType"), name.isEmpty() ? type : name}, {captions("lblCRID"), settings.text("CARRIER_ID")}});
});
