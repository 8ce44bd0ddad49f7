/*
 * Edits one row of USR in a window that is built from tables: the field list lays out the tab and
 * the rule list decides what is open, mandatory or refused. The constructor taking a uid builds
 * everything first and opens the row last. After that, loaded() fills what has no column of its
 * own, check() judges the input, saving() puts the password hash into the row, and saved() writes
 * the language in the same transaction. Password and language bypass the column binding, which is
 * why they need these extra steps.
 */
#include "profile/OwnUser.h"
#include "commkit/captions.h"
#include "commkit/secrets.h"
#include "platform/ui/passwordedit.h"
#include "profile/languages.h"

#include <QPushButton>
#include <QTabWidget>

namespace {

const Texts texts("User.lng");

// clang-format off
constexpr FieldSpec fields[] = {
    {.control = "GroupBox1", .kind = FieldKind::Group},
    {.control = "dbedtUID", .column = "UID", .span = 4, .maxLength = 50, .upperCase = true, .ascii = true, .label = "lblUID", .mark = "lblMD_UID"},
    {.control = "dbedtName", .column = "NAME", .span = 8, .maxLength = 35, .label = "lblName"},
    {.control = "dbedtJobT", .column = "JOBTITLE", .span = 8, .maxLength = 70, .label = "lblJobT"},
    {.control = "dbedtHKID", .column = "HKID", .span = 4, .upperCase = true, .ascii = true, .label = "lblHKID"},
    {.control = "cbxLanguage", .kind = FieldKind::Lookup, .span = 6, .list = "LANGUAGE", .chosen = true, .label = "lblLanguage"},
    {.control = "GroupBox3", .kind = FieldKind::Group},
    {.control = "dbedtUPwd", .kind = FieldKind::Password, .span = 6, .maxLength = 50, .ascii = true, .label = "lblUPwd", .mark = "lblMD_UPwd"},
    {.control = "edtVPwd", .kind = FieldKind::Password, .span = 6, .maxLength = 50, .ascii = true, .label = "lblVPwd", .mark = "lblMD_VPwd"},
};
// clang-format on

QString checkId(const ProfileWindow &window)
{
    // Letters are tested before the table is asked, and the first bad one is reported: "AB-1" is
    // refused with "-". Only A to Z and 0 to 9 pass, so accented letters and spaces fail too. The
    // lookup would also find an existing user's own row, so it suits only an id that is still new.
    const QString id = window.text("dbedtUID");
    for (const QChar c : id)
        if (!(c >= 'A' && c <= 'Z') && !(c >= '0' && c <= '9'))
            return texts("MSG_INVALID_UID", QString(c));
    return countRows("USR", {{"UID", id}}) ? texts("MSG_DUPLICATED_UID", id) : QString();
}

bool isNew(const ProfileWindow &window)
{
    return window.isNew();
}

// The id is open and mandatory only while the user is new, since it is the key of the row. Both
// password fields are mandatory every time; for an existing user loaded() marks them as stored.
constexpr RuleOf<ProfileWindow> rules[] = {
    {.control = "dbedtUID", .mandatory = isNew, .open = isNew, .missing = "MSG_EMPTY_UID", .fault = checkId},
    {.control = "dbedtUPwd", .mandatory = [](const ProfileWindow &) { return true; }, .missing = "MSG_EMPTY_PWD"},
    {.control = "edtVPwd", .mandatory = [](const ProfileWindow &) { return true; }},
};

constexpr ProfileSpec ownUser {"frmOwnUser", "USR", "UID"};

}

TfrmOwnUser::TfrmOwnUser(const ProfileSpec &spec) : ProfileWindow(spec)
{
    addTab("TabUser", fields, languages);
}

// Delegates to the constructor that only builds the tab, so captions and tab settings are in place
// before open() loads the row.
TfrmOwnUser::TfrmOwnUser(const QString &uid) : TfrmOwnUser(ownUser)
{
    applyCaptions(this);
    m_another->hide();
    m_tabs->setTabBarAutoHide(true);
    m_tabs->setFocusPolicy(Qt::NoFocus); // else Tab and Enter would stop there
    open(uid);
}

// No right is needed for the logged-in user's own id; another id, such as SYSTEM, needs the right
// to manage users.
std::optional<GeneralRight> TfrmOwnUser::right() const
{
    return sameText(id(), Host::instance().data->userId()) ? std::nullopt : std::optional(GeneralRight::Users);
}

void TfrmOwnUser::loaded()
{
    for (const char *control : {"dbedtUPwd", "edtVPwd"})
        dynamic_cast<PasswordEdit *>(m_forms.first()->control(control))->setStored(!isNew());
    m_forms.first()->setText("cbxLanguage", languageOf(m_row.text("USR_CUST")));
}

void TfrmOwnUser::arrange()
{
    applyRules<ProfileWindow>(*m_forms.first(), rules, *this);
}

// Typing in either field counts, so that changing just one of them still leads to the comparison
// in check().
bool TfrmOwnUser::isTouched() const
{
    const auto touched = [this](const char *control) {
        return dynamic_cast<PasswordEdit *>(m_forms.first()->control(control))->isTouched();
    };
    return touched("dbedtUPwd") || touched("edtVPwd");
}

bool TfrmOwnUser::check()
{
    checkRules<ProfileWindow>(*m_forms.first(), rules, *this, texts);
    if (isTouched() && !isSamePassword(text("dbedtUPwd"), text("edtVPwd")))
        refuse(m_forms.first()->control("dbedtUPwd"), texts("MSG_INVALID_PWD"));
    return true;
}

void TfrmOwnUser::saving()
{
    if (isTouched())
        m_row.setText("PWD", hashPassword(text("dbedtUPwd")));
    else
        m_row.setValue("PWD", m_row.original("PWD")); // a save that was refused may have left another one there
}

void TfrmOwnUser::saved(Transaction &t)
{
    // The box shows the system's language when none was chosen, so the comparison uses
    // languageOf() again and not the raw setting. With "en" as the system's and nothing chosen,
    // saving "en" writes nothing, while "fr" is stored.
    const QString language = text("cbxLanguage");
    if (language != languageOf(m_row.text("USR_CUST"))) // else it goes on following the system's
        Host::instance().data->setUserLanguage(id(), language);
    // Only a change to the logged-in user's own profile switches the running program, and only
    // once the transaction has been committed. The language is captured by value because the
    // callback runs after this method has ended.
    if (sameText(id(), sLoginID) && language != gsUserLang)
        t.afterCommit([language] {
            gsUserLang = language;
            ReadLangXML();
        });
}

LogEntry TfrmOwnUser::logEntry() const
{
    return {texts, isNew() ? "SYS_INSERT_USER" : "SYS_MODIFY_USER", {id()}, "MAINTENANCE", mtError, texts("MSG_MODIFY_FAIL")};
}
