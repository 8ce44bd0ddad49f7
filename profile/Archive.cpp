#include "profile/Archive.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/schedule.h"
#include "platform/ui/typedtext.h"
#include "profile/tabwindow.h"

#include <QComboBox>
#include <QLabel>
#include <QPushButton>
#include <QTabWidget>
#include <QVBoxLayout>

namespace {

const Texts texts("Archive.lng");

// Days of the week are 1 (Sunday), 2, 4, ... 64, and months have 30 days.
// clang-format off
constexpr FieldSpec scheduleFields[] = {
    {.control = "cbFrequency", .column = "FREQ_TYPE", .kind = FieldKind::Choice, .span = 4, .items = "8,16", .chosen = true, .label = "lblFrequency"},
    {.control = "cbWeekDay", .kind = FieldKind::Choice, .span = 4, .items = "1,2,4,8,16,32,64", .chosen = true, .label = "lblWeekDay"},
    {.control = "seMonthDay", .span = 4, .maxLength = 2, .picture = "9(2)", .label = "lblMonthDay", .mark = "lblMD_MonthDay"},
    {.control = "dtStartTime", .span = 4, .maxLength = 7, .ascii = true, .label = "lblStartTime", .mark = "lblMD_StartTime"},
    {.control = "dtStartDate", .kind = FieldKind::Date, .span = 4, .label = "lblStartDate", .mark = "lblMD_StartDate"},
    {.control = "edtNext", .kind = FieldKind::Text, .span = 4, .label = "lblNext"},
};
constexpr FieldSpec retentionFields[] = {
    {.control = "cbRetention", .kind = FieldKind::Choice, .span = 6, .items = "30,60,90,120,180,270,360,540,720,1080", .chosen = true, .label = "lblRetention"},
};

// What the choice means, with its text.
constexpr std::pair<const char *, const char *> explanations[] {
    {"lbMsg1", "CAP_MSG1"}, {"lbMsg2", "CAP_MSG2"}, {"lbMsg3", "CAP_MSG3"}, {"lbMsg4", "CAP_MSG4"}};

bool always(const TabWindow &) { return true; }
bool weekly(const TabWindow &w) { return w.text("cbFrequency") == "8"; }
bool monthly(const TabWindow &w) { return !weekly(w); }

constexpr RuleOf<TabWindow> rules[] = {
    {.control = "cbWeekDay", .shown = weekly},
    {.control = "seMonthDay", .shown = monthly, .mandatory = monthly, .missing = "MSG_MONTH_DAY",
        .fault = [](const TabWindow &w) { const int day = w.text("seMonthDay").toInt(); return day < 1 || day > 31 ? texts("MSG_MONTH_DAY") : QString(); }},
    {.control = "dtStartTime", .mandatory = always, .missing = "MSG_TIME",
        .fault = [](const TabWindow &w) { return timeFromText(w.text("dtStartTime")).isValid() ? QString() : texts("MSG_TIME"); }},
    {.control = "dtStartDate", .mandatory = always, .missing = "MSG_DATE"},
};
// clang-format on

class TfrmArchive : public TabWindow
{
public:
    TfrmArchive() : TabWindow("frmArchive", "pgeArchive", "btnOk", "btnCancel")
    {
        addTab("tsGen", scheduleFields);
        addTab("tsRetention", retentionFields);
        auto *sheet = static_cast<QVBoxLayout *>(m_tabs->widget(1)->layout());
        for (const auto &[name, text] : explanations) {
            auto *explanation = named(name, new QLabel);
            explanation->setWordWrap(true);
            sheet->insertWidget(sheet->count() - 1, explanation); // above the empty space
        }
        applyCaptions(this);
        load();
    }

protected:
    std::optional<GeneralRight> right() const override { return GeneralRight::Options; }
    void arrange() override
    {
        applyRules<TabWindow>(*m_forms.first(), rules, *this);
        const Schedule next = schedule();
        m_forms.first()->setText(
            "edtNext", next.start.isValid() && next.interval ? next.after(CurrentDT()).toString("yyyy/MM/dd HH:mm") : QString());
        const QString age = findChild<QComboBox *>("cbRetention")->currentText();
        for (const auto &[name, text] : explanations)
            findChild<QLabel *>(name)->setText(texts(text, age));
    }
    bool check() override
    {
        checkRules<TabWindow>(*m_forms.first(), rules, *this, texts);
        return true;
    }
    void store(Transaction &) override
    {
        const Schedule chosen = schedule();
        m_row.setValue("FREQ_INTERVAL", chosen.interval);
        m_row.setValue("START_DATE", chosen.start);
        m_row.setValue("LAST_RUN", CurrentDT()); // what a former schedule has missed isn't made up for
        m_row.updateBatch();
        Host::instance().data->setParameter("ARCHIVE", "RETENTION", text("cbRetention"));
    }
    LogEntry logEntry() const override
    {
        return {texts, "SYS_MODIFY_ARCHIVE", {text("cbRetention")}, "SYSTEM", mtError, texts("MSG_ERROR")};
    }

private:
    void load();
    Schedule schedule() const; // as the controls say
};

void TfrmArchive::load()
{
    m_row.open("SCHEDULED_JOB", {{"NAME", archiveJob}});
    const bool isNew = m_row.isEmpty();
    if (isNew)
        m_row.append({{"NAME", archiveJob}, {"FREQ_TYPE", 8}, {"FREQ_INTERVAL", 1}, {"START_DATE", QDate::currentDate()}});
    const bool byWeek = weekly(*this);
    const QDateTime start = m_row.toDateTime("START_DATE");
    Form *schedule = m_forms.first(), *retention = m_forms.last();
    schedule->setText("cbWeekDay", byWeek ? m_row.text("FREQ_INTERVAL") : "1");
    schedule->setText("seMonthDay", byWeek ? "1" : m_row.text("FREQ_INTERVAL"));
    schedule->setText("dtStartTime", start.toString("HH:mm"));
    schedule->setText("dtStartDate", start.toString("yyyy/MM/dd"));
    const QString days = Host::instance().data->parameter("ARCHIVE", "RETENTION");
    retention->setText("cbRetention", QString(retentionFields[0].items).split(',').contains(days) ? days : "180");
    setChanged(false);
    okButton(m_buttons)->setEnabled(isNew); // what is proposed can be saved as it is
}

Schedule TfrmArchive::schedule() const
{
    const QDate from = dateFromText(text("dtStartDate"));
    const QTime time = timeFromText(text("dtStartTime"));
    return {text("cbFrequency").toInt(), text(weekly(*this) ? "cbWeekDay" : "seMonthDay").toInt(),
        from.isValid() && time.isValid() ? clockTime(from, time) : QDateTime()};
}

}

void CreateArchive()
{
    requireRight(GeneralRight::Options);
    show(TfrmArchive());
}
