/*
 * Shows the settings of the whole installation on tabs and stores those that were changed. The
 * table of options ties each control to a section and ident, with a pair of functions that convert
 * between the stored text and the shown one; load() and values() both walk it, in opposite
 * directions. values() right after loading is the baseline, and changes() is what differs from it
 * later, for store() as well as for the log. Most of it goes to the database, the sections in
 * fileSections to dbsvr.ini. The rule tables say which controls are open, mandatory or wrong,
 * depending on what others hold.
 */
#include "profile/Options.h"
#include "commkit/captions.h"
#include "commkit/common.h"
#include "commkit/modulepage.h"
#include "commkit/sectionlist.h"
#include "platform/ui/typedtext.h"
#include "profile/languages.h"
#include "profile/tabwindow.h"

#include <QLabel>
#include <QRegularExpression>

namespace {

const Texts texts("Options.lng");

// ---- How a value is shown, and stored again

QString same(const QString &text)
{
    return text;
}

// A time of day: shown as "13:05", stored as "01:05PM", or as a part of the day for the database monitor.
QString timeShown(const QString &stored)
{
    return timeFromText(stored).toString("HH:mm");
}
QString timeStored(const QString &shown)
{
    // The C locale keeps AM and PM the same whatever language the user works in.
    return QLocale::c().toString(timeFromText(shown), "hh:mmAP");
}
QString dayPartShown(const QString &stored)
{
    // Rounded to whole minutes, because the stored fraction is cut to 12 digits: 0.333333333333 of
    // a day is 479.9999999995 minutes, which has to show as 08:00 and not as 07:59.
    return QTime::fromMSecsSinceStartOfDay(qRound(stored.toDouble() * 24 * 60) * 60000).toString("HH:mm");
}
QString dayPartStored(const QString &shown)
{
    return QString::number(timeFromText(shown).msecsSinceStartOfDay() / 86400000., 'g', 12);
}

// Days since then.
const QDate dayZero(1899, 12, 30);
QString dateShown(const QString &stored)
{
    // "2" shows as 1900/01/01. Zero, an empty text or one that is no number gives a null string,
    // so load() leaves the control alone.
    return stored.toInt() ? dayZero.addDays(stored.toInt()).toString("yyyy/MM/dd") : QString();
}
QString dateStored(const QString &shown)
{
    const QDate date = dateFromText(shown);
    return date.isValid() ? QString::number(dayZero.daysTo(date)) : QString();
}

// One of the days "1" (Monday) to "7": those that are ticked are stored together, "1,3,7".
template <char day>
QString dayShown(const QString &stored)
{
    // Looking for the digit is enough, as every day is a single one: in "1,3,7" day 3 is found and
    // day 2 is not.
    return stored.contains(day) ? "TRUE" : "FALSE";
}
template <char day>
QString dayStored(const QString &shown)
{
    // A day without a tick gives an empty text, which values() leaves out of the list together
    // with its comma.
    return shown == "TRUE" ? QString(day) : QString();
}

// One of two switches behind a choice: the one that is on shows its code.
template <const char *code>
QString choiceShown(const QString &stored)
{
    // The switch that is off answers with a null string, so it cannot overwrite what the other one
    // has set in the shared control. Were both on, the later row of the table would win.
    return isSwitchedOn(stored) ? QString(code) : QString();
}
template <const char *code>
QString choiceStored(const QString &shown)
{
    // Both switches are stored from the one control: "PROXY" gives TRUE for USE_PROXY and FALSE
    // for LEASE_LINE.
    return shown == QLatin1String(code) ? "TRUE" : "FALSE";
}
// These have to be named arrays, since a string literal cannot be a template argument.
constexpr char line[] = "ALWAYS", proxy[] = "PROXY";

// One row of the table below. A control may stand in several rows, as ComboBox1 does, whose
// language goes to the database and to the file; a key may do so too, as CONNECT_DAY does, and
// then its parts are joined.
struct Option
{
    const char *control, *section, *ident;
    QString (*shown)(const QString &stored) = same; // nothing leaves the control as it is
    QString (*stored)(const QString &shown) = same;
    const char *fallback = ""; // where nothing is stored; what other programs read stands in data/seed/SYSTEM_PARAM.tsv, too
    QString key() const { return QStringLiteral("%1/%2").arg(section, ident); }
};

// These sections stand in dbsvr.ini, where programs read them that start without the database.
constexpr const char *fileSections[] {"LANGUAGE", "DBDAEMON"};

// Rows of one control are applied in this order. The second row of ComboBox1 shows nothing, so the
// language on the screen comes from the database, yet it is stored in both places.
constexpr Option options[] {
    {"cmbxConnection", "CONNECTION", "USE_PROXY", choiceShown<proxy>, choiceStored<proxy>},
    {"cmbxConnection", "CONNECTION", "LEASE_LINE", choiceShown<line>, choiceStored<line>},
    {"edtProxy", "CONNECTION", "PROXY_ADDR"},
    {"edtSMTP", "SERVER", "SMTP_HOST"},
    {"edtSMTPPort", "SERVER", "SMTP_PORT"},
    {"cmbxSchedule", "CONNECT_SCHEDULE", "CONNECT_SCHEDULE", same, same, "1"},
    {"edtMin", "CONNECT_SCHEDULE", "CONNECT_MIN"},
    {"edtAt", "CONNECT_SCHEDULE", "CONNECT_AT", timeShown, timeStored},
    {"cmbxCycle", "CONNECT_SCHEDULE", "CONNECT_CYCLE", same, same, "1"},
    {"DTPickerDate", "CONNECT_SCHEDULE", "CONNECT_ON", dateShown, dateStored},
    {"chkDay1", "CONNECT_SCHEDULE", "CONNECT_DAY", dayShown<'1'>, dayStored<'1'>},
    {"chkDay2", "CONNECT_SCHEDULE", "CONNECT_DAY", dayShown<'2'>, dayStored<'2'>},
    {"chkDay3", "CONNECT_SCHEDULE", "CONNECT_DAY", dayShown<'3'>, dayStored<'3'>},
    {"chkDay4", "CONNECT_SCHEDULE", "CONNECT_DAY", dayShown<'4'>, dayStored<'4'>},
    {"chkDay5", "CONNECT_SCHEDULE", "CONNECT_DAY", dayShown<'5'>, dayStored<'5'>},
    {"chkDay6", "CONNECT_SCHEDULE", "CONNECT_DAY", dayShown<'6'>, dayStored<'6'>},
    {"chkDay7", "CONNECT_SCHEDULE", "CONNECT_DAY", dayShown<'7'>, dayStored<'7'>},
    {"rbgrpAction", "CONNECT_SCHEDULE", "ACTION_AFTER_CONNECT", same, same, "BOTH SEND AND RECEIVE"},
    {"cbxRefreshRt", "SYSTEM", "REFRESH_INTERVAL", same, same, "20000"},
    {"chkAutoSign", "AUTOMATION", "AUTOSIGN", same, same, "FALSE"},
    {"chkGB_Verify", "SECURITY", "GB_VERIFY", same, same, "FALSE"},
    {"ComboBox1", "LANG", "SYS_LANG", same, same, "en"},
    {"ComboBox1", "LANGUAGE", "SYS_LANG", [](const QString &) { return QString(); }},
    {"chkdaemon", "DBDAEMON", "ACTIVE", same, same, "0"},
    {"dtStartTime", "DBDAEMON", "STARTTIME", dayPartShown, dayPartStored, "0"},
    {"seDbSize", "DBDAEMON", "DBSIZE", same, same, "3"},
    {"dtExecTime", "DBDAEMON", "EXEUTIME", dayPartShown, dayPartStored, "0"},
};

// clang-format off
constexpr FieldSpec connectionFields[] = {
    {.control = "gpbxConnection", .kind = FieldKind::Group, .note = "lblReadByProvider"},
    {.control = "cmbxConnection", .kind = FieldKind::Choice, .span = 6, .items = "ALWAYS,PROXY", .label = "lblConnection", .mark = "lblMD_Connection"},
    {.control = "edtProxy", .span = 6, .maxLength = 15, .ascii = true, .label = "lblProxy", .mark = "lblMD_Proxy"},
    {.control = "tbshtServer", .kind = FieldKind::Group},
    {.control = "edtSMTP", .span = 9, .maxLength = 255, .ascii = true, .label = "lblSMTP", .mark = "lblMD_SMTP", .button = "btnDefault"},
    {.control = "edtSMTPPort", .maxLength = 5, .ascii = true, .label = "lblSMTPPort", .mark = "lblMD_SMTPPort"},
};
constexpr FieldSpec scheduleFields[] = {
    {.control = "cmbxSchedule", .kind = FieldKind::Choice, .span = 6, .items = "1,2,3", .chosen = true, .label = "lblSchedule", .note = "lblReadByProvider"},
    {.control = "edtMin", .maxLength = 3, .picture = "9(3)", .label = "lblMin", .mark = "lblMD_Min"},
    {.control = "edtAt", .maxLength = 7, .ascii = true, .label = "lblAt", .mark = "lblMD_At"},
    {.control = "cmbxCycle", .kind = FieldKind::Choice, .span = 6, .items = "1,2,3", .chosen = true, .label = "lblCycle"},
    {.control = "DTPickerDate", .kind = FieldKind::Date, .label = "lblDate", .mark = "lblMD_Date"},
    {.control = "gpbxDays", .kind = FieldKind::Group},
    {.control = "chkDay1", .kind = FieldKind::Check, .items = "TRUE,FALSE", .label = "lblDay1"},
    {.control = "chkDay2", .kind = FieldKind::Check, .items = "TRUE,FALSE", .label = "lblDay2"},
    {.control = "chkDay3", .kind = FieldKind::Check, .items = "TRUE,FALSE", .label = "lblDay3"},
    {.control = "chkDay4", .kind = FieldKind::Check, .items = "TRUE,FALSE", .label = "lblDay4"},
    {.control = "chkDay5", .kind = FieldKind::Check, .items = "TRUE,FALSE", .label = "lblDay5"},
    {.control = "chkDay6", .kind = FieldKind::Check, .items = "TRUE,FALSE", .label = "lblDay6"},
    {.control = "chkDay7", .kind = FieldKind::Check, .items = "TRUE,FALSE", .label = "lblDay7"},
    {.control = "gpbxAction", .kind = FieldKind::Group},
    {.control = "rbgrpAction", .kind = FieldKind::Choice, .span = 6, .items = "SEND ONLY,RECEIVE ONLY,BOTH SEND AND RECEIVE", .chosen = true, .label = "lblAction"},
};
constexpr FieldSpec automationFields[] = {
    {.control = "gpbxAutoSign", .kind = FieldKind::Group},
    {.control = "chkAutoSign", .kind = FieldKind::Check, .span = 12, .items = "TRUE,FALSE", .label = "lblAutoSign"},
    {.control = "wwgrdKeyInfo", .kind = FieldKind::Grid, .span = 12, .label = "lblKeyInfo", .rows = 5},
    {.control = "tbshtSecurity", .kind = FieldKind::Group, .note = "lblReadByProvider"},
    {.control = "chkGB_Verify", .kind = FieldKind::Check, .span = 12, .items = "TRUE,FALSE", .label = "lblGB_Verify"},
};
constexpr FieldSpec generalFields[] = {
    {.control = "tbshtSysLanguage", .kind = FieldKind::Group},
    {.control = "ComboBox1", .kind = FieldKind::Lookup, .span = 6, .list = "LANGUAGE", .chosen = true, .label = "lblSysLanguage"},
    {.control = "gpbxLists", .kind = FieldKind::Group},
    {.control = "cbxRefreshRt", .kind = FieldKind::Choice, .span = 6, .items = "0,20000,30000,60000,120000,300000,600000,1200000,1800000,3600000", .chosen = true, .label = "lblRefreshRt"},
    {.control = "gpbxDaemon", .kind = FieldKind::Group, .note = "lblReadByProvider"},
    {.control = "chkdaemon", .kind = FieldKind::Check, .span = 12, .items = "1,0", .label = "lblDaemon"},
    {.control = "dtStartTime", .span = 4, .maxLength = 7, .ascii = true, .label = "lblStartTime"},
    {.control = "seDbSize", .span = 4, .picture = "9(3)", .label = "lblDbSize"},
    {.control = "dtExecTime", .span = 4, .maxLength = 7, .ascii = true, .label = "lblExecTime"},
};

// ---- Rules

bool is(const TabWindow &w, const char *control, const char *code)
{
    return w.text(control) == QLatin1String(code);
}
bool always(const TabWindow &) { return true; }
bool throughProxy(const TabWindow &w) { return is(w, "cmbxConnection", proxy); }
// The codes of cmbxSchedule decide what else is asked for: "2" the interval in edtMin, "3" the
// time in edtAt and a cycle. Within "3", the cycle "2" wants a date and "3" wants weekdays.
bool atIntervals(const TabWindow &w) { return is(w, "cmbxSchedule", "2"); }
bool atATime(const TabWindow &w) { return is(w, "cmbxSchedule", "3"); }
// The schedule is asked as well, because the cycle keeps its code while it does not apply: a "2"
// left there must not demand a date.
bool onADate(const TabWindow &w) { return atATime(w) && is(w, "cmbxCycle", "2"); }
bool onWeekdays(const TabWindow &w) { return atATime(w) && is(w, "cmbxCycle", "3"); }

// Like the other fault functions here, this returns an empty text when all is well and the message
// when it is not.
QString timeFault(const TabWindow &w, const char *control)
{
    return timeFromText(w.text(control)).isValid() ? QString() : texts("MSG_INVALID_TIME");
}
QString proxyFault(const TabWindow &w)
{
    static const QRegularExpression address("\\A((25[0-5]|2[0-4]\\d|1?\\d?\\d)(\\.|\\z)){4}(?<!\\.)\\z");
    return address.match(w.text("edtProxy")).hasMatch() ? QString() : texts("MSG_INVALID_PROXY", w.text("edtProxy"));
}
QString daysFault(const TabWindow &w)
{
    for (const char *day : {"chkDay1", "chkDay2", "chkDay3", "chkDay4", "chkDay5", "chkDay6", "chkDay7"})
        if (is(w, day, "TRUE"))
            return {};
    return texts("MSG_EMPTY_DAY");
}

// The proxy is mandatory under the same condition that opens it, so nobody is asked for a value
// that cannot be entered. A new dependent control needs both conditions as well.
constexpr RuleOf<TabWindow> connectionRules[] = {
    {.control = "cmbxConnection", .mandatory = always, .missing = "MSG_EMPTY_CONNECTION"},
    {.control = "edtProxy", .mandatory = throughProxy, .open = throughProxy, .missing = "MSG_EMPTY_PROXY", .fault = proxyFault},
    {.control = "edtSMTP", .mandatory = always, .missing = "MSG_EMPTY_SMTP"},
    {.control = "edtSMTPPort", .mandatory = always, .missing = "MSG_EMPTY_SMTP_PORT", .fault = [](const TabWindow &w) { return portFault(w.text("edtSMTPPort")); }},
};
// daysFault() looks at all seven days and therefore stands at the first one only; at each day it
// would bring the same message again.
constexpr RuleOf<TabWindow> scheduleRules[] = {
    {.control = "edtMin", .mandatory = atIntervals, .open = atIntervals, .missing = "MSG_EMPTY_TIME_INTERVAL"},
    {.control = "edtAt", .mandatory = atATime, .open = atATime, .missing = "MSG_EMPTY_TIME_SCHEDULE", .fault = [](const TabWindow &w) { return timeFault(w, "edtAt"); }},
    {.control = "cmbxCycle", .open = atATime},
    {.control = "DTPickerDate", .mandatory = onADate, .open = onADate, .missing = "MSG_EMPTY_DATE"},
    {.control = "chkDay1", .open = onWeekdays, .fault = daysFault},
    {.control = "chkDay2", .open = onWeekdays},
    {.control = "chkDay3", .open = onWeekdays},
    {.control = "chkDay4", .open = onWeekdays},
    {.control = "chkDay5", .open = onWeekdays},
    {.control = "chkDay6", .open = onWeekdays},
    {.control = "chkDay7", .open = onWeekdays},
};
// No control here depends on another, so these rules are used by check() but not by arrange().
constexpr RuleOf<TabWindow> generalRules[] = {
    {.control = "dtStartTime", .fault = [](const TabWindow &w) { return timeFault(w, "dtStartTime"); }},
    {.control = "dtExecTime", .fault = [](const TabWindow &w) { return timeFault(w, "dtExecTime"); }},
};
// clang-format on

constexpr GridColumn keyColumns[] = {
    {"SID", "CAP_SID", 40}, {"SIGNCA", "CAP_SIGNCA", 10}, {"SIGNSN", "CAP_SIGNSN", 30}, {"SIGNPWD", "CAP_SIGNPWD", 20}};

using Values = QMap<QString, QString>; // by "SECTION/IDENT"

bool isInFile(const QString &section)
{
    return std::any_of(
        std::begin(fileSections), std::end(fileSections), [&](const char *one) { return section == QLatin1String(one); });
}

QString settingsFile()
{
    return ServerPath + "dbsvr.ini";
}

class TfrmOptions : public TabWindow
{
public:
    TfrmOptions();
    void accept() override;

protected:
    std::optional<GeneralRight> right() const override { return GeneralRight::Options; }
    void arrange() override;
    void edited(const QString &control) override;
    bool check() override;
    void store(Transaction &t) override;
    LogEntry logEntry() const override;

private:
    void load();
    void useDefaultServer();
    void followWeekdays();
    Values values() const; // as the controls say
    Values changes() const;

    // What values() gave after loading, by the same keys. It holds the stored form of what the
    // controls showed, not the text that was read.
    Values m_loaded;
    DataSet m_companies;
};

TfrmOptions::TfrmOptions() : TabWindow("frmOptions", "pgeOptions", "btnOK", "btnCancel")
{
    // arrange(), check() and others reach the forms by their position, from 0 for the connection
    // to 3 for the general tab. A tab put in between would move the rules to the wrong form.
    Form *connection = addTab("tbshtConnection", connectionFields);
    connect(connection, &Form::buttonClicked, this, &TfrmOptions::useDefaultServer);
    addTab("tbshtSchedule", scheduleFields);
    Grid *keys = addTab("tbshtAutomation", automationFields)->grid("wwgrdKeyInfo");
    keys->setRows(&m_companies, keyColumns, [](const char *title) { return texts(title); });
    // A pass phrase shows as eight dots whatever its length. A null one gets no dots, so it can be
    // seen which company lacks it.
    keys->model().display = [](const DataSet &rows, const char *column, int row) {
        const bool secret = QLatin1String(column) == "SIGNPWD" && !rows.isNull(column, row);
        return secret ? QString(8, QChar(0x2022)) : QString();
    };
    addTab("tbshtGeneral", generalFields, languages);
    applyCaptions(this);
    addPages(optionPages);
    // Comes last because it fills the forms and opens the module pages, which must exist by then.
    load();
}

void TfrmOptions::load()
{
    const TSectionList file = TSectionList::ofFile(settingsFile());
    // The parameters are read once and indexed, so that the loop needs no query for each option.
    const RowIndex parameters(selectRows("SYSTEM_PARAM"), {"SECTION_ID", "IDENT"});
    for (const Option &option : options) {
        const QString stored = isInFile(option.section) ? file.ReadString(option.section, option.ident, {})
                                                        : parameters.first({option.section, option.ident}).text("PARAMS");
        // An empty stored value counts as none and takes the fallback. As the baseline is taken
        // afterwards, a fallback alone is no change and is not written until somebody picks
        // another value.
        const QString shown = option.shown(stored.isEmpty() ? option.fallback : stored);
        // An option does not say which tab its control is on, so each form is asked for it. A null
        // text means hands off, whereas an empty one does clear the control.
        for (Form *form : std::as_const(m_forms))
            if (form->control(option.control) && !shown.isNull())
                form->setText(option.control, shown);
    }
    m_companies.open("CMPY_C");
    for (ModulePage *page : std::as_const(m_pages))
        page->open({});
    // Taken from the controls, so that another spelling of the same value is no change: "0.5451"
    // shows as 13:05 and would be stored as 0.545138888889, but only differs from the baseline
    // once the time is edited.
    m_loaded = values();
    setChanged(false);
}

void TfrmOptions::useDefaultServer()
{
    // This only fills the two controls; the values are stored with the others when the window is
    // accepted.
    const DataManager &data = *Host::instance().data;
    m_forms.first()->enter("edtSMTP", data.parameter("SERVER", "DEFAULT_SMTP"));
    m_forms.first()->enter("edtSMTPPort", data.parameter("SERVER", "DEFAULT_SMTPPORT"));
}

void TfrmOptions::arrange()
{
    applyRules<TabWindow>(*m_forms.at(0), connectionRules, *this);
    applyRules<TabWindow>(*m_forms.at(1), scheduleRules, *this);
}

// Who has imports signed learns which companies have no key for it yet.
void TfrmOptions::edited(const QString &control)
{
    if (control != "chkAutoSign" || text(control) != "TRUE")
        return;
    QStringList without;
    // One missing value of the three is enough to be listed.
    for (int row = 0; row < m_companies.recordCount(); ++row)
        if (m_companies.isNull("SIGNCA", row) || m_companies.isNull("SIGNSN", row) || m_companies.isNull("SIGNPWD", row))
            without << m_companies.text("NAME", row);
    const QString names = without.isEmpty() ? QString() : "\n" + texts("MSG_SIGNATURE_INFO_2", without.join(", "));
    MessageDlgC(texts("MSG_SIGNATURE_INFO_1") + names, mtInformation);
}

// Each weekday is a choice of its own, though they are stored together: what a colleague has ticked meanwhile stays.
void TfrmOptions::followWeekdays()
{
    // A reference, so that the last line of this method moves the baseline itself. Say "1,3" was
    // loaded, the user ticked 2 and a colleague has stored "1,3,5": day 2 differs from the
    // baseline and stays, day 5 does not and follows, and "1,2,3,5" is stored.
    QString &before = m_loaded["CONNECT_SCHEDULE/CONNECT_DAY"];
    const QString now = Host::instance().data->parameter("CONNECT_SCHEDULE", "CONNECT_DAY");
    for (const Option &option : options)
        if (option.ident == QLatin1String("CONNECT_DAY") && text(option.control) == option.shown(before))
            m_forms.at(1)->setText(option.control, option.shown(now));
    // Only after the loop, which still compares with the old days. From here on changes() measures
    // against what the database holds now.
    before = now;
}

bool TfrmOptions::check()
{
    // Has to precede the rules, as it may set or clear the very days that daysFault() counts.
    followWeekdays();
    checkRules<TabWindow>(*m_forms.at(0), connectionRules, *this, texts);
    checkRules<TabWindow>(*m_forms.at(1), scheduleRules, *this, texts);
    checkRules<TabWindow>(*m_forms.at(3), generalRules, *this, texts);
    return true;
}

Values TfrmOptions::values() const
{
    Values values;
    for (const Option &option : options) {
        const QString value = option.stored(text(option.control));
        QString &all = values[option.key()];
        // Joins the rows of one key with commas, skipping empty parts: with days 1 and 3 ticked,
        // "1" comes first, day 2 adds nothing and day 3 makes it "1,3". With a single row the
        // value stays as it is.
        all += all.isEmpty() || value.isEmpty() ? value : "," + value;
    }
    return values;
}

Values TfrmOptions::changes() const
{
    Values changed = values();
    // The loop head has no step of its own, because erase() already returns the next entry.
    for (auto value = changed.begin(); value != changed.end();)
        value = m_loaded.value(value.key()) == *value ? changed.erase(value) : std::next(value);
    return changed;
}

void TfrmOptions::store(Transaction &t)
{
    const Values changed = changes();
    Values inFile;
    for (auto value = changed.begin(); value != changed.end(); ++value) {
        const QString section = value.key().section('/', 0, 0), ident = value.key().section('/', 1);
        if (isInFile(section))
            inFile[value.key()] = *value;
        else
            Host::instance().data->setParameter(section, ident, *value);
    }
    // The file cannot take part in the transaction, so it is left to this callback, and a failed
    // commit does not leave it ahead of the database. The language and the values are captured as
    // copies, since the callback should not depend on the controls.
    t.afterCommit([language = text("ComboBox1"), inFile] {
        gsSysLang = language;
        const auto write = [&](TSectionList &file) {
            for (auto value = inFile.begin(); value != inFile.end(); ++value)
                file.WriteString(value.key().section('/', 0, 0), value.key().section('/', 1), *value);
        };
        // With no change for the file it is not touched at all. A failure is only reported, for
        // the database part is done by then.
        if (const QString reason = inFile.isEmpty() ? QString() : TSectionList::changeFile(settingsFile(), write);
            !reason.isEmpty())
            MessageDlgC(texts("MSG_FILE", settingsFile()) + "\n" + reason, mtError);
    });
}

LogEntry TfrmOptions::logEntry() const
{
    QStringList changed;
    // Names just the changed options, for instance "SERVER/SMTP_PORT = 25". This relies on
    // m_loaded still being the old baseline, so store() must not renew it.
    const Values values = changes();
    for (auto value = values.begin(); value != values.end(); ++value)
        changed << value.key() + " = " + *value;
    return {texts, "SYS_MODIFY_OPTION", {changed.join(", ")}, "MAINTENANCE", mtError, texts("MSG_ERROR")};
}

void TfrmOptions::accept()
{
    TabWindow::accept();
    // The base class may leave the window open, so its result decides whether there is anything to
    // restart for.
    if (result() == Accepted)
        MessageDlgC(texts("MSG_RESTART_OVRA"), mtInformation);
}

}

void CreateOptions()
{
    // Asked before the window is built, because its constructor already loads the settings.
    requireRight(GeneralRight::Options);
    show(TfrmOptions());
}
