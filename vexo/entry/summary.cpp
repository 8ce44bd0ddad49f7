/*
 * Counts what is still to be done and writes it into the labels of a page. The constructor builds
 * the headings, the lines and two report buttons; the count lines stay without text until
 * refresh() is called. refresh() queries the database anew each time, through countOpen() for
 * manifests and responses and through unacknowledged() for notices and vouchers. Nothing is cached
 * between calls, so the numbers are as old as the last refresh().
 */
#include "vexo/entry/summary.h"
#include "commkit/captions.h"
#include "commkit/guard.h"
#include "vexo/message/msgsearch.h"
#include "vexo/reports/activity.h"

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

const Texts texts("vexo_openform.lng");

constexpr int daysToHandIn = 14; // after the ship's date

QString plural(const QString &text, int count)
{
    // Zero takes the singular, as one does; `have` in refresh() draws the line at the same place.
    return count > 1 ? text + texts("SETPLURAL") : text;
}

// Counts messages whose most advanced state isn't one of those given.
int countOpen(const char *messageType, const Where &which, std::initializer_list<TGenStatus> done)
{
    const MessageType &type = ::messageType(messageType);
    const Where where = visibleMessages(type).all(which);
    int count = 0;
    // One row per STATUS value comes back, not one per message, so the state is worked out once
    // for each group.
    for (const Row row : Connection::instance().read(
             "SELECT STATUS, COUNT(*) AS MESSAGES FROM " + (type.table + where.clause()) + " GROUP BY STATUS", where.values())) {
        int state = gsACK;
        // Walks down from the most advanced state to the first that the status has reached. The
        // loop stops at gsPrepared without testing it, so a status that fits none counts as
        // prepared. This needs the values of TGenStatus to rise with progress.
        while (state > gsPrepared && !IsGeneralStatus(TGenStatus(state), row.toInt("STATUS")))
            --state;
        if (std::find(done.begin(), done.end(), state) == done.end())
            count += row.toInt("MESSAGES");
    }
    return count;
}

// First manifests of ships that arrived or left in these days, `until` not included.
int manifestsDue(const QDate &from, const QDate &until)
{
    Where where {{"VERSION", 1}, {"MSG_FUNC", "9"}};
    where.compare("SHIP_DATE", "<", until);
    // An invalid date leaves the range open at the start, which is how refresh() asks for
    // everything overdue.
    if (from.isValid())
        where.compare("SHIP_DATE", ">=", from);
    return countOpen("EMCM01", where, {gsACK, gsMVProcessing, gsSent});
}

// A notice or voucher is open until its acknowledgement has been sent.
int unacknowledged(const char *messageType)
{
    const MessageType &type = ::messageType(messageType);
    return countRows(type.table, visibleMessages(type).is("ACKSENT", ""));
}

}

SummaryPage::SummaryPage(QWidget *parent) : QWidget(parent)
{
    setObjectName("Summary");
    auto *page = new QVBoxLayout(this);
    page->setContentsMargins(24, 18, 24, 18);
    const auto heading = [&](const char *name, int scale) {
        auto *label = named(name, new QLabel);
        QFont font = label->font();
        font.setBold(true);
        // `scale` is in percent: 140 makes 14 points of 10.
        font.setPointSizeF(font.pointSizeF() * scale / 100);
        label->setFont(font);
        page->addSpacing(14);
        page->addWidget(label);
    };
    const auto line = [&](const char *name) {
        auto *label = named(name, new QLabel);
        label->setIndent(12);
        label->setWordWrap(true);
        page->addWidget(label);
        return label;
    };
    heading("Label8", 140);
    heading("Label1", 110);
    lblCMDue1 = line("lblCMDue1");
    lblCMDue2 = line("lblCMDue2");
    lblCMDue3 = line("lblCMDue3");
    heading("Label4", 110);
    lblQRDesc1 = line("lblQRDesc1");
    heading("Label5", 110);
    lblDRDesc1 = line("lblDRDesc1");

    heading("Label6", 110);
    auto *reports = new QHBoxLayout;
    reports->setContentsMargins(12, 4, 0, 0);
    page->addLayout(reports);
    for (const auto &[name, ask] : {std::pair {"btnTxnRpt", &askTransactions}, {"btnAuditLog", &askAuditLog}}) {
        auto *button = named(name, new QPushButton);
        reports->addWidget(button);
        // The init capture gives the handler its own copy of the function pointer, since the
        // loop's binding is gone when the button is clicked.
        connect(button, &QPushButton::clicked, this, [this, ask = ask] { guarded([&] { ask(window()); }); });
    }
    reports->addStretch();
    page->addStretch();
}

void SummaryPage::refresh()
{
    const QDate today = QDate::currentDate(), due = today.addDays(-daysToHandIn);
    const auto manifests = [](int count) { return plural(aVexo_common->GetMsgName("EMCM01"), count); };
    // The three ranges touch without overlapping. On 20 March `due` is 6 March: ships before the
    // 6th are late, those of the 6th are due now, those of the 7th and 8th come soon. The third
    // text names 23 March, the excluded end, 9 March, moved on by the 14 days.
    const int late = manifestsDue({}, due), now = manifestsDue(due, due.addDays(1)),
              soon = manifestsDue(due.addDays(1), due.addDays(3));
    lblCMDue1->setText(texts("CAP_CMDUE1", late, manifests(late)));
    lblCMDue2->setText(texts("CAP_CMDUE2", now, manifests(now)));
    lblCMDue3->setText(texts("CAP_CMDUE3", soon, manifests(soon), today.addDays(3).toString("yyyy/MM/dd")));

    const auto have = [](int count) { return texts(count > 1 ? "CAP_HAVE" : "CAP_HAS"); };
    const int responses = countOpen("EMQR01", {}, {gsSent});
    lblQRDesc1->setText(texts("CAP_QRDESC1", responses, plural(aVexo_common->GetMsgName("EMQR01"), responses), have(responses)));
    const int notices = unacknowledged("EMDN01") + unacknowledged("EMRV01");
    lblDRDesc1->setText(texts("CAP_DRDESC1", notices, have(notices)));
}
