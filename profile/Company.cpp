#include "profile/Company.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/coderows.h"
#include "commkit/filedialog.h"
#include "commkit/guard.h"
#include "commkit/modulepage.h"
#include "commkit/secrets.h"
#include "platform/service/security.h"
#include "platform/ui/passwordedit.h"
#include "platform/ui/typedtext.h"
#include "commkit/checklist.h"
#include "profile/CmpyRpt.h"

#include <QInputDialog>
#include <QLabel>
#include <QPushButton>
#include <QRegularExpression>
#include <QTabWidget>
#include <QVBoxLayout>

namespace {

const Texts texts("Company.lng");

// clang-format off
constexpr FieldSpec generalFields[] = {
    {.control = "dbedtSID", .column = "SID", .span = 6, .maxLength = 35, .upperCase = true, .ascii = true, .label = "lblSID", .mark = "lblMD_SID", .note = "lblAddress"},
    {.control = "dbedtEGMSID", .column = "EGMSID", .span = 6, .maxLength = 35, .upperCase = true, .ascii = true, .label = "lblEGMSID", .mark = "lblMD_EGMSID"},
    {.control = "dbedtName", .column = "NAME", .span = 12, .maxLength = 35, .label = "lblName", .mark = "lblMD_Name"},
    {.control = "dbedtAddr1", .column = "ADDR1", .span = 6, .maxLength = 35, .label = "lblAddr1", .mark = "lblMD_Addr1"},
    {.control = "dbedtAddr2", .column = "ADDR2", .span = 6, .maxLength = 35, .label = "lblAddr2"},
    {.control = "dbedtAddr3", .column = "ADDR3", .span = 6, .maxLength = 35, .label = "lblAddr3"},
    {.control = "dbedtCity", .column = "CITY", .span = 6, .maxLength = 35, .label = "lblCity"},
    {.control = "CmbxCountry", .column = "COUNTRYCODE", .kind = FieldKind::Lookup, .span = 6, .list = "COUNTRY", .label = "lblCountry"},
    {.control = "dbedtTel", .column = "TEL", .maxLength = 15, .ascii = true, .label = "lblTel", .mark = "lblMD_Tel"},
    {.control = "dbedtFax", .column = "FAX", .maxLength = 15, .ascii = true, .label = "lblFax"},
    {.control = "edtBRNo", .column = "BRNO", .span = 6, .maxLength = 12, .upperCase = true, .ascii = true, .label = "lblBRNo", .mark = "lblMD_BRNo"},
    {.control = "dbedtBranchNo", .column = "BRANCHNO", .maxLength = 1, .upperCase = true, .ascii = true, .label = "lblBranchNo", .mark = "lblMD_BranchNo"},
    {.control = "chkVerMsg", .column = "VERMSG", .kind = FieldKind::Check, .span = 6, .label = "lblVerMsg", .note = "lblReadByProvider"},
};
constexpr FieldSpec mailFields[] = {
    {.control = "dbedtEmail", .column = "EMAIL", .span = 12, .ascii = true, .label = "lblEmail", .mark = "lblMD_Email"},
    {.control = "pnlMailServer", .kind = FieldKind::Group, .note = "lblReadByProvider"},
    {.control = "dbedtPOP3Server", .column = "POP3SERVER", .span = 9, .ascii = true, .label = "lblPOP3Server", .mark = "lblMD_POP3Server"},
    {.control = "dbedtPOP3Port", .column = "POP3PORT", .maxLength = 5, .ascii = true, .label = "lblPOP3Port", .mark = "lblMD_POP3Port"},
    {.control = "dbedtPOP3ACName", .column = "POP3ACNAME", .span = 6, .ascii = true, .label = "lblPOP3ACName", .mark = "lblMD_POP3ACName"},
    {.control = "edtPOP3Pwd", .kind = FieldKind::Password, .span = 6, .maxLength = 50, .ascii = true, .label = "lblPOP3Pwd"},
    {.control = "pnlKeyInfo", .kind = FieldKind::Group},
    {.control = "grdConfKey", .kind = FieldKind::Grid, .span = 12, .rows = 3},
};
constexpr GridColumn keyColumns[] = {{"DN", "CAP_KEY_DN", 60}, {"PWD", "CAP_KEY_STAT", 40}};
constexpr FieldSpec signFields[] = {
    {.control = "cbxCAID", .column = "SIGNCA", .kind = FieldKind::Lookup, .span = 12, .list = "CA", .label = "lblCAID", .mark = "lblMD_CAID"},
    {.control = "cbxSN", .column = "SIGNSN", .kind = FieldKind::Lookup, .span = 12, .list = "KEYS", .label = "lblSN", .mark = "lblMD_SN"},
    {.control = "edtSignPwd", .kind = FieldKind::Password, .span = 6, .maxLength = 50, .ascii = true, .label = "lblSignPwd", .mark = "lblMD_SignPwd"},
};
// clang-format on

using Window = TfrmContact;
bool always(const Window &)
{
    return true;
}
bool company(const Window &w)
{
    return w.isCompany();
}
bool partner(const Window &w)
{
    return !w.isCompany();
}
bool mustSign(const Window &w)
{
    return w.signsByItself() && !w.isNew(); // a key can be installed for a stored company only
}
bool signing(const Window &w)
{
    return mustSign(w) || w.hasSigningKey();
}

// Names what a telephone number can't have: "12!3$" says "!, $".
QString contactFault(const char *what, const QString &number)
{
    QStringList bad;
    for (const QChar c : number)
        if (!isTelephoneCharacter(c))
            bad << nameOf(c);
    return bad.isEmpty() ? QString() : texts("ERR_INVALID_CHAR", texts(what), bad.join(", "));
}

QString idFault(const Window &w)
{
    const QString sid = w.text("dbedtSID");
    return countRows("CMPY", {{"SID", sid}}) ? texts("ERR_SID_DUP", sid) : QString();
}

QString branchFault(const Window &w)
{
    static const QRegularExpression branch("\\A[0-9A-Z]\\z");
    return branch.match(w.text("dbedtBranchNo")).hasMatch() ? QString() : texts("ERR_BRANCH_INVALID");
}

// clang-format off
constexpr RuleOf<Window> generalRules[] = {
    {.control = "dbedtSID", .mandatory = always, .open = [](const Window &w) { return w.isNew(); }, .missing = "ERR_SID_EMPTY", .fault = idFault},
    {.control = "chkVerMsg", .shown = partner},
    {.control = "dbedtName", .mandatory = company, .missing = "ERR_CNAME_EMPTY"},
    {.control = "dbedtAddr1", .mandatory = company, .missing = "ERR_ADDR1_EMPTY"},
    {.control = "dbedtTel", .mandatory = company, .missing = "ERR_TEL_EMPTY", .fault = [](const Window &w) { return contactFault("TEL", w.text("dbedtTel")); }},
    {.control = "dbedtFax", .fault = [](const Window &w) { return contactFault("FAX", w.text("dbedtFax")); }},
    {.control = "edtBRNo", .mandatory = company, .missing = "ERR_BRNO_EMPTY",
        .fault = [](const Window &w) { return isRegistrationNo(w.text("edtBRNo")) ? QString() : texts("ERR_BRNO_INVALID"); }},
    {.control = "dbedtBranchNo", .shown = company, .mandatory = company, .missing = "ERR_BRANCH_EMPTY", .fault = branchFault},
    {.control = "dbedtEGMSID", .mandatory = company, .missing = "ERR_EGMSID_EMPTY"},
};
constexpr RuleOf<Window> mailRules[] = {
    {.control = "dbedtEmail", .mandatory = company, .missing = "ERR_EMAIL_EMPTY"},
    {.control = "dbedtPOP3Server", .mandatory = company, .missing = "ERR_POP3_EMPTY"},
    {.control = "dbedtPOP3Port", .mandatory = company, .missing = "ERR_PORT_EMPTY", .fault = [](const Window &w) { return portFault(w.text("dbedtPOP3Port")); }},
    {.control = "dbedtPOP3ACName", .mandatory = company, .missing = "ERR_EMAIL_ACC_EMPTY"},
};
constexpr RuleOf<Window> signRules[] = {
    // Who must have a key isn't told that he could do without.
    {.control = "cbxCAID", .mandatory = mustSign, .missing = "ERR_CA_NEEDED"},
    {.control = "cbxSN", .mandatory = mustSign, .missing = "ERR_SN_NEEDED"},
    {.control = "edtSignPwd", .mandatory = mustSign, .missing = "ERR_AUTH_PWD_NEEDED"},
    {.control = "cbxCAID", .mandatory = signing, .missing = "ERR_CA_EMPTY"},
    {.control = "cbxSN", .mandatory = signing, .missing = "ERR_SN_EMPTY"},
    {.control = "edtSignPwd", .mandatory = signing, .missing = "ERR_AUTH_PWD_EMPTY"},
};
// clang-format on

// Changes that the system log names for an existing company.
constexpr struct
{
    const char *control, *label;
} loggedFields[] = {{"dbedtEGMSID", "LOG_STR_EGMSID"}, {"dbedtEmail", "LOG_STR_EMAIL"}, {"dbedtPOP3ACName", "LOG_STR_EMAIL_ACC"},
    {"edtPOP3Pwd", "LOG_STR_EMAIL_PWD"}};

CodeList codes(const QString &list)
{
    CodeList codes;
    if (list == "COUNTRY")
        for (const Row country : codeRows("COUNTRY", {}, "DESCRIPTION"))
            codes << CodeItem {country.text("CODE"), country.text("DESCRIPTION")};
    if (list == "CA") // without those that only stand for a series of keys
        for (const Row authority : selectRows("CA_INFO", Where({{"TYPE", 1}}).notIn("CAID", {"D4", "D7", "DX"})))
            codes << CodeItem {authority.text("CAID"), authority.text("CANAME")};
    return codes;
}

PasswordEdit *password(const Form *form, const char *control)
{
    return dynamic_cast<PasswordEdit *>(form->control(control));
}

void keepPassword(const PasswordEdit *edit, DataSet &row, const char *column)
{
    const QString text = edit->text().trimmed();
    if (edit->isTouched())
        row.setText(column, text.isEmpty() ? QString() : Encrypt(text));
    else
        row.setValue(column, row.original(column)); // a save that was refused may have left another one there
}

constexpr ProfileSpec profile {"frmContact", "CMPY", "SID"};

}

TfrmContact::TfrmContact(const QString &profileType, const QString &sid) : ProfileWindow(profile), m_type(profileType)
{
    addTab("TabGL", generalFields, codes);
    Grid *keys = addTab("TabMA", mailFields)->grid("grdConfKey");
    keys->setRows(&m_keys, keyColumns, [](const char *title) { return texts(title); });
    keys->model().display = [this](const DataSet &rows, const char *column, int row) {
        return QLatin1String(column) == "PWD" ? m_keyStates.value(rows.text("DN", row)) : QString();
    };
    if (isCompany()) {
        m_autoSign = isSwitchedOn(Host::instance().data->parameter("AUTOMATION", "AUTOSIGN"));
        addTab("TabSign", signFields, codes);
        addKeyButtons();
    }
    addRoles();
    m_print = addButton(m_buttons, "ToolButtonPrint");
    connect(m_print, &QPushButton::clicked, this, [this] {
        guarded([this] {
            if (isCompany())
                CreateCompanyRpt(id());
            else
                CreateTradePartnerRpt(id());
        });
    });
    applyCaptions(this);
    setWindowTitle(texts(isCompany() ? "CAP_CMPY" : "CAP_TP"));
    if (isCompany())
        addPages(companyPages);
    open(sid);
}

void TfrmContact::addKeyButtons()
{
    auto *column = static_cast<QVBoxLayout *>(static_cast<QWidget *>(m_forms.last()->parent())->layout());
    auto *note = new QLabel(texts("CAP_AUTO_SIGN_MEMO"));
    note->setWordWrap(true);
    column->insertWidget(0, note);
    auto *line = new QHBoxLayout;
    column->insertLayout(column->count() - 1, line);
    const auto button = [&](const char *name, void (TfrmContact::*run)()) {
        auto *made = named(name, new QPushButton);
        connect(made, &QPushButton::clicked, this, [this, run] { guarded([&] { (this->*run)(); }); });
        line->addWidget(made);
    };
    button("btnInstallKey", &TfrmContact::installKey);
    button("btnVerify", &TfrmContact::verifyKey);
    line->addStretch();
}

void TfrmContact::addRoles()
{
    auto *sheet = named("TabRole", new QWidget);
    m_tabs->addTab(sheet, QString());
    chklstRole = named("chklstRole", new CheckList('1'));
    (new QVBoxLayout(sheet))->addWidget(chklstRole);
    QStringList captions;
    for (const Column &column : Catalogue::instance().table("CMPY_ROLE").columns)
        if (!column.key) {
            m_roles << column.name;
            captions << GetCmpyRoleCaption(column.name);
        }
    chklstRole->setItems(captions);
    connect(chklstRole, &CheckList::edited, this, [this] { setChanged(); });
}

Fields TfrmContact::newRow() const
{
    Fields fields {{"PROFILETYPE", m_type}, {"VERMSG", true}};
    if (isCompany())
        fields += Fields {{"BRANCHNO", "0"}, {"POP3PORT", "110"}, {"ICR_SEQ", 0}};
    return fields;
}

void TfrmContact::loaded()
{
    m_modified.clear();
    password(m_forms.at(1), "edtPOP3Pwd")->setStored(!m_row.isNull("POP3PWD"));
    const Row roles = selectRow("CMPY_ROLE", {{"SID", id()}});
    QString ticks;
    for (const QString &role : std::as_const(m_roles))
        ticks += (isNew() ? isCompany() && role == "CARRIER" : roles.toBool(role)) ? '1' : '0';
    chklstRole->setValue(ticks);
    showKeys();
    if (!isCompany())
        return;
    if (const QString code = m_row.text("SIGNCA"); authorityOf(code) != code)
        m_row.setText("SIGNCA", authorityOf(code));
    password(m_forms.at(2), "edtSignPwd")->setStored(!m_row.isNull("SIGNPWD"));
    showSerialNumbers();
}

void TfrmContact::arrange()
{
    applyRules<Window>(*m_forms.at(0), generalRules, *this);
    applyRules<Window>(*m_forms.at(1), mailRules, *this);
    m_forms.at(1)->setShown("pnlMailServer", isCompany());
    if (isCompany())
        applyRules<Window>(*m_forms.at(2), signRules, *this);
}

void TfrmContact::edited(const QString &control)
{
    if (control == "cbxCAID")
        showSerialNumbers();
    for (const auto &field : loggedFields)
        if (control == field.control && !m_modified.contains(field.label))
            m_modified << field.label;
}

bool TfrmContact::check()
{
    static const QRegularExpression unbroken("\\A(\\d{8})([0-9A-Z]\\d\\d)\\z");
    m_row.setText("BRNO", m_row.text("BRNO").trimmed().replace(unbroken, "\\1-\\2"));
    checkRules<Window>(*m_forms.at(0), generalRules, *this, texts);
    checkRules<Window>(*m_forms.at(1), mailRules, *this, texts);
    return !isCompany() || opensKey()
        || MessageDlgC(texts("ERR_AUTH_INVALID") + "\n" + texts("MSG_WARN_AUTH_SIGN"), mtWarning, mbYesNo) == mrYes;
}

void TfrmContact::saving()
{
    keepPassword(password(m_forms.at(1), "edtPOP3Pwd"), m_row, "POP3PWD");
    if (isCompany())
        keepPassword(password(m_forms.at(2), "edtSignPwd"), m_row, "SIGNPWD");
}

void TfrmContact::saved(Transaction &)
{
    Fields ticks;
    const QString value = chklstRole->value();
    for (int i = 0; i < m_roles.size(); ++i)
        ticks << qMakePair(m_roles.at(i), QVariant(value.at(i) == '1'));
    if (updateData("CMPY_ROLE", ticks, {{"SID", id()}}) == 0)
        insertData("CMPY_ROLE", ticks + Fields {{"SID", id()}});
}

LogEntry TfrmContact::logEntry() const
{
    const char *kind = isCompany() ? "MSG_TYPE_CMPY" : "MSG_TYPE_TP";
    QVariantList arguments {texts.log(kind), id(), texts.log(isNew() ? "LOG_ACTION_APPEND" : "LOG_ACTION_MOD")};
    QStringList labels;
    for (const QString &label : m_modified)
        labels << texts.log(label);
    const bool named = isCompany() && !isNew() && !labels.isEmpty();
    if (named)
        arguments << labels.join(", ");
    return {texts, named ? "LOG_PROFILE_MAINT_MODFIELD" : "LOG_PROFILE_MAINT", arguments, "MAINTENANCE", mtError,
        texts("ERR_PROFILE_SAVE", texts(kind))};
}

void TfrmContact::applyReadOnly(bool readOnly)
{
    chklstRole->setEnabled(!readOnly);
    m_print->setEnabled(!isNew());
    if (auto *install = m_tabs->findChild<QPushButton *>("btnInstallKey")) {
        install->setEnabled(!readOnly && !isNew());
        install->setToolTip(isNew() ? texts("WHY_INSTALL") : QString());
    }
}

// Keys that open what is encrypted for the company, and whether their stored pass phrases do.
void TfrmContact::showKeys()
{
    m_keyStates.clear();
    m_keys.open("SIGN_KEY", {{"SID", id()}, {"PURPOSE", "CONF"}});
    SecurityManager &security = *Host::instance().security;
    for (const KeyEntry &key : m_keys.isEmpty() ? QList<KeyEntry>() : security.keys(KeyPurpose::Confidentiality, id()))
        try {
            const Row stored = selectRow(
                "SIGN_KEY", {{"CAID", key.authority}, {"SERIALNO", key.serialNumber}, {"PURPOSE", "CONF"}, {"SID", id()}});
            const bool opens = security.opens(key, Decrypt(stored.text("PWD")));
            m_keyStates[key.subject] = texts(opens ? "CAP_KEY_OK" : "CAP_KEY_PWD_ERR");
        } catch (const Error &error) {
            m_keyStates[key.subject] = error.text();
        }
    m_forms.at(1)->setShown("pnlKeyInfo", !m_keys.isEmpty());
}

// ---- The key that signs by itself

bool TfrmContact::hasSigningKey() const
{
    return filled("cbxCAID") || filled("cbxSN") || filled("edtSignPwd");
}

void TfrmContact::showSerialNumbers()
{
    const QStringList authorities = keyCodes(text("cbxCAID"));
    CodeList list;
    for (const KeyEntry &key : Host::instance().security->keys(KeyPurpose::Signing))
        if (authorities.contains(key.authority)
            && (list.isEmpty() || list.last().code != key.serialNumber)) // several may have it
            list << CodeItem {key.serialNumber, key.holder()};
    m_forms.at(2)->setCodes("cbxSN", list);
}

QString TfrmContact::passPhrase() const
{
    const PasswordEdit *edit = password(m_forms.at(2), "edtSignPwd");
    const QString stored = m_row.original("SIGNPWD").toString();
    return edit->isTouched() || stored.isEmpty() ? edit->text().trimmed() : Decrypt(stored);
}

bool TfrmContact::opensKey() const
{
    checkRules<Window>(*m_forms.at(2), signRules, *this, texts);
    if (!hasSigningKey())
        return true;
    SecurityManager &security = *Host::instance().security;
    const auto key = security.signingKey(id(), text("cbxCAID"), text("cbxSN"), passPhrase());
    if (key && !security.opens(*key, passPhrase()))
        refuse(m_forms.at(2)->control("edtSignPwd"), texts("ERR_KEY_INVALID"));
    return key.has_value();
}

void TfrmContact::verifyKey()
{
    if (!opensKey())
        MessageDlgC(texts("ERR_AUTH_INVALID") + "\n" + texts("REA_SN_PWD_INVALID"), mtError);
    else
        MessageDlgC(texts(hasSigningKey() ? "MSG_VER_SUCCESS" : "ERR_INFO_MISSING"), mtInformation);
}

void TfrmContact::installKey()
{
    const QString file = askForFile(this, texts("CAP_KEY_FILE"), {}, texts("FILTER_KEY_FILE"));
    if (file.isEmpty())
        return;
    bool asked = true; // false: the user thought better of it
    QString passPhrase;
    try {
        const InstalledKey installed = Host::instance().security->install(file, id(), [&] {
            passPhrase = singleLine(
                QInputDialog::getText(this, texts("CAP_KEY_FILE"), texts("ASK_PASS_PHRASE"), QLineEdit::Password, {}, &asked));
            return passPhrase;
        });
        showSerialNumbers();
        const KeyEntry &key = installed.key;
        const QString signer = Host::instance().security->signer(id(), text("cbxCAID"), text("cbxSN"));
        const bool staysSigner = !key.company.isEmpty() && !signer.isEmpty() && signer != key.holder();
        MessageDlgC(staysSigner ? installed.done + " " + texts("SIGNS_STILL", signer) : installed.done, mtInformation);
        if (key.company.isEmpty() || staysSigner)
            return; // nothing signs with it, at least today
        m_forms.at(2)->enter("cbxCAID", authorityOf(key.authority));
        m_forms.at(2)->enter("cbxSN", key.serialNumber);
        auto *edit = password(m_forms.at(2), "edtSignPwd");
        edit->selectAll();
        edit->insert(passPhrase); // as if it were typed
    } catch (const Error &) {
        if (asked)
            throw;
    }
}

void CreateCmpy(const QString &profileType, const QString &sid)
{
    requireRight(profileType == "C" ? GeneralRight::Companies : GeneralRight::Partners);
    show(TfrmContact(profileType, sid));
}
