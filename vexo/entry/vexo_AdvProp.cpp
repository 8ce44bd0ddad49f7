/*
 * Lets a user override the stored state of one message: status bits, numbers, lock and a few
 * flags. CreateAdvProp() guards the way in, marks the message as in use, runs the dialog and takes
 * the mark away again. The dialog opens on a warning page and then shows tabs, whose edits stay in
 * the widgets and in m_status until apply(). apply() runs write() inside a transaction, and
 * write() compares the widgets with m_header, the row as last read, to decide what to store and
 * what to log. After a success m_header is read again, so that the next apply() starts from the
 * new state.
 */
#include "vexo/entry/vexo_AdvProp.h"
#include "commkit/captions.h"
#include "platform/data/messagerows.h"
#include "platform/ui/grid.h"
#include "vexo/entry/vexo_AdvPropRpt.h"
#include "vexo/message/msgcolumns.h"
#include "vexo/message/msgsubject.h"
#include "vexo/message/msgtrash.h"
#include "vexo/outline/records.h"
#include "vexo/window/msgopen.h"
#include "vexo_comm/action.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>
#include <QSpinBox>
#include <QStackedWidget>
#include <QTabWidget>

namespace {

const Texts texts("vexo_AdvProp.lng");

constexpr int lasting = 2; // in TOTALLOCK: a start lifts only what a program has locked for itself

// The fourth value names a code list, which the function given to the grid in logPage() supplies.
constexpr GridColumn logColumns[] {
    {"LOG_DATE", "CAP_COL_LOG_DATE", 20},
    {"UID", "CAP_COL_UID", 10},
    {"SEQ_NO", "CAP_COL_SEQ_NO", 8},
    {"MSG_FUNC", "CAP_COL_MSG_FUNC", 10, "FUNCTIONS"},
    {"REMARKS", "CAP_COL_REMARKS", 60},
};

// "1.5" is 1, as in fields, and so is "1,5"; without the sign between them it would be 15.
class WholeNumberBox : public QSpinBox
{
protected:
    QValidator::State validate(QString &text, int &caret) const override
    {
        // Intermediate lets the character stand while typing but is not accepted as a value. As
        // fixup() does nothing, leaving the box with "1,5" in it brings back the previous number.
        return text.contains('.') || text.contains(',') ? QValidator::Intermediate : QSpinBox::validate(text, caret);
    }
    void fixup(QString &) const override { } // Qt's takes the commas out
};

}

// clang-format off
const QList<StatusClick> statusClicks {
    // panel             types                 mask   value  clear  else clear, set
    {"pnlPrepared",    "CM MT DL CI QR DR", 0x001, 0x001, 0x00F, 0x000, 0x001},
    {"pnlCompleted",   "CM MT DL CI QR DR", 0x002, 0x002, 0x00E, 0x000, 0x003},
    {"pnlSigned",      "CM MT DL CI QR DR", 0x004, 0x004, 0x00C, 0x100, 0x007},
    {"pnlSent",        "CM MT DL CI QR DR", 0x008, 0x008, 0x038, 0x0F0, 0x00F},
    {"pnlMVProc",      "CM MT DL CI QR DR", 0x030, 0x010, 0x030, 0x0F0, 0x01F},
    {"pnlUndelivered", "CM MT DL CI QR DR", 0x030, 0x020, 0x030, 0x0FC, 0x020},
    {"pnlSE",          "CM MT DL CI QR DR", 0x0C0, 0x040, 0x0C0, 0x0FC, 0x040},
    {"pnlAE",          "CM MT DL CI QR DR", 0x0C0, 0x080, 0x0C0, 0x0FE, 0x080},
    {"pnlAck",         "CM MT DL",          0x0C0, 0x0C0, 0x0C0, 0x0FE, 0x0C0},
    {"pnlQueried",     "CM",                0x100, 0x100, 0x100, 0x002, 0x100},
    {"pnlDetained",    "CM",                0x200, 0x200, 0x200, 0x400, 0x200},
    {"pnlReleased",    "CM",                0x400, 0x400, 0x400, 0x002, 0x400},
};
// clang-format on

int clicked(const StatusClick &click, int status)
{
    // A panel counts as on when the masked bits equal its value, which also works for the two-bit
    // groups 0x030 and 0x0C0. A click on one that is on takes `clear` away; otherwise `clearFirst`
    // goes and `set` is added. pnlSigned turns 0x003 into 0x007, and a second click gives 0x003
    // again. pnlUndelivered turns 0x01F into 0x023: 0x0FC is cleared, leaving 0x003, then 0x020 is
    // added.
    return (status & click.mask) == click.value ? status & ~click.clear : (status & ~click.clearFirst) | click.set;
}

void CreateAdvProp(const MessageKey &message, QWidget *owner)
{
    const MessageType &type = messageType(message.type);
    const QString name = aVexo_common->GetMsgName(message.type), key = message.text();
    const MessageWindow *window = openWindow(message.type);
    // A window of this program that has the same message open would go on with values that the
    // dialog changes beneath it, so this is refused before any lock is taken.
    if (window && window->message() == message)
        throw texts.error("MSG_OPEN_HERE", name);
    // Held until the function returns, so that a second dialog for the same message is turned away
    // for as long as this one is open.
    const Lock lock = Lock::take("_ADVP_" + (message.type == "EMCM01" ? "EMCM" : message.type) + "_" + key);
    if (!lock) {
        logAction({texts, "LOG_OPEN_ADVP", {messageName(message, message.header(), true)}}, false, texts.log("MSG_LOCK"));
        throw texts.error("MSG_LOCK");
    }
    // Has to come before the header is read; otherwise a lock left by a dead program would still
    // be in it and lead to the question below.
    aVexo_common->ReleaseAbandonedLocks(message); // nobody is asked because of a program that was killed
    const Row header = message.header();
    if (!header.exists())
        throw texts.error("ERR_FIND_MSG", name);
    if ((header.toBool("TOTALLOCK") || !header.text("LOCK_USR").isEmpty())
        && MessageDlgC(texts("CONFIRM_OPEN_ADVP"), mtConfirmation, mbYesNo) != mrYes)
        return;

    // Others see who works on the message, locked as it may be; whoever is in its outline stays there.
    const Where general = type.code == QLatin1String("EMCM01") ? outlineRow(message, {General}) : Where();
    const auto enter = [&](bool entering) {
        // The message and its outline row are marked, or released, together or not at all.
        Transaction transaction;
        aVexo_common->ChangeLockUsr(type.table, message.where(), entering);
        if (!general.isEmpty())
            aVexo_common->ChangeLockUsr("M_TREE", general, entering);
        transaction.commit();
    };
    // The header was read before this, so the mark set here cannot turn up in the dialog as a lock
    // that was there already.
    enter(true);
    TfrmAdvProp(message, header, owner).exec();
    enter(false);
}

TfrmAdvProp::TfrmAdvProp(const MessageKey &message, const Row &header, QWidget *parent)
    : QDialog(parent), m_message(message), m_type(messageType(message.type)), m_header(header), m_status(header.toInt("STATUS")),
      m_locked(header.toBool("TOTALLOCK") || !header.text("LOCK_USR").isEmpty())
{
    setObjectName("frmAdvProp");
    m_pages = new QStackedWidget;
    auto *properties = new QWidget;
    auto *rows = new QVBoxLayout(properties);
    auto *tabs = new QTabWidget;
    rows->addWidget(tabs);
    const auto add = [tabs](const char *name, QWidget *page) { tabs->addTab(named(name, page), {}); };
    add("tbshtMain", versionPage());
    add("tbshtStatus", statusPage());
    if (has("CM MT DL"))
        add("tbshtLog", logPage());

    auto *buttons = new QDialogButtonBox;
    m_apply = buttons->addButton(QDialogButtonBox::Apply);
    m_apply->setObjectName("btnApply");
    auto *ok = buttons->addButton(QDialogButtonBox::Ok);
    ok->setObjectName("btnOK");
    buttons->addButton(QDialogButtonBox::Cancel)->setObjectName("btnCancel");
    connect(m_apply, &QPushButton::clicked, this, &TfrmAdvProp::apply);
    connect(ok, &QPushButton::clicked, this, [this] {
        // Without pending changes OK just closes. With them it closes after a successful apply(),
        // and a failed one leaves the dialog open with its edits.
        if (!m_apply->isEnabled() || apply())
            accept();
    });
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    rows->addWidget(buttons);

    // The order matters: the warning is page 0 and shows first, and its button goes to page 1.
    m_pages->addWidget(warning());
    m_pages->addWidget(properties);
    (new QVBoxLayout(this))->addWidget(m_pages);
    // Tabs, buttons and check boxes were made without texts, so this has to wait until all of them
    // exist.
    applyCaptions(this);
    resize(640, 480);
    showValues();
    m_apply->setEnabled(false);
}

// What can go wrong here stands before everything else.
QWidget *TfrmAdvProp::warning()
{
    auto *page = new QWidget;
    auto *rows = new QVBoxLayout(page);
    auto *text = named("lblWarning", new QLabel);
    text->setWordWrap(true);
    rows->addWidget(text);
    rows->addStretch();
    auto *buttons = new QDialogButtonBox;
    auto *next = buttons->addButton(QString(), QDialogButtonBox::AcceptRole);
    next->setObjectName("btnNext");
    connect(next, &QPushButton::clicked, this, [this] {
        m_pages->setCurrentIndex(1);
        findChild<QPushButton *>("btnOK")->setDefault(true);
    });
    buttons->addButton(QDialogButtonBox::Cancel)->setObjectName("btnCancel2");
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    rows->addWidget(buttons);
    return page;
}

QCheckBox *TfrmAdvProp::check(const char *name, bool on)
{
    auto *box = named(name, new QCheckBox);
    box->setChecked(on);
    // clicked, unlike toggled, is not emitted by setChecked(), so showing a value from code never
    // counts as a change by the user.
    connect(box, &QCheckBox::clicked, this, &TfrmAdvProp::change);
    return box;
}

QWidget *TfrmAdvProp::versionPage()
{
    auto *page = new QWidget;
    auto *form = new QFormLayout(page);
    const auto line = [form](const QString &caption, const QString &text) {
        auto *value = new QLabel(text);
        value->setTextInteractionFlags(Qt::TextSelectableByMouse);
        value->setWordWrap(true);
        auto *label = new QLabel(caption);
        label->setAlignment(Qt::AlignTop); // beside the first of several lines
        form->addRow(label, value);
    };
    line(aVexo_common->GetMsgName(m_type.code),
        has("MT DL") ? aVexo_common->GetEMMADetailsFromDataSet(m_header) : m_header.text(m_type.reference));
    line(texts("CAP_CREATED"), GetDateTime(m_header.value("CREATEDDT")) + " " + m_header.text("CREATEDUID"));
    // The column is looked for first, as not every header has it.
    if (const QString original = m_header.has("DUP_UMR") ? m_header.text("DUP_UMR") : QString(); !original.isEmpty())
        line(texts("CAP_DUP_UMR"), original);

    const auto number = [&](const char *name, const char *caption, int lowest, const char *column) {
        auto *box = named(name, new WholeNumberBox);
        // The upper end grows with the stored number. A sequence of 120 would otherwise be cut to
        // 99, and remarks() would report a change nobody made.
        box->setRange(lowest, qMax(99, m_header.toInt(column)));
        // Set before the signal is connected: valueChanged is also emitted for changes from code,
        // and change() needs m_apply, which is created after the pages.
        box->setValue(m_header.toInt(column));
        connect(box, &QSpinBox::valueChanged, this, &TfrmAdvProp::change);
        form->addRow(texts(caption), box);
        return box;
    };
    if (!has("MT DL"))
        m_sequence = number("wwDBSpinMSN", "CAP_SEQUENCE", 0, "SEQUENCE");
    if (has("CM"))
        m_version = number("wwDBSpinVersion", "CAP_VERSION", 1, "VERSION");
    if (has("CM MT")) {
        // This setting is read and stored by message type, not for the single message.
        m_optional = aVexo_common->GetOptionalFld(m_type.code);
        form->addRow(m_optionalFields = check("chkOptionalFld", m_optional));
    }
    form->addRow(m_lock = check("chkLockFld", m_locked));
    return page;
}

QWidget *TfrmAdvProp::statusPage()
{
    auto *page = new QWidget;
    auto *rows = new QVBoxLayout(page);
    for (const StatusClick &click : statusClicks) {
        auto *panel = named(click.panel, new QCheckBox);
        // Panels that don't suit the type are created too and merely hidden, because showValues()
        // matches m_panels and statusClicks by position.
        m_panels << panel;
        panel->setVisible(QString(click.types).contains(m_type.tag));
        // The reference to the entry stays good, as the table lives as long as the program. The
        // box has already flipped itself when this runs, so showValues() sets every panel anew
        // from m_status: a click on pnlSent from 0x000 gives 0x00F and ticks the three before it
        // as well.
        connect(panel, &QCheckBox::clicked, this, [this, &click] {
            m_status = clicked(click, m_status);
            showValues();
            change();
        });
        rows->addWidget(panel);
    }
    if (has("CM"))
        rows->addWidget(m_secondSent = check("pnlSentII", m_header.toBool("STATEIISENT")));
    if (has("CI"))
        rows->addWidget(m_amendment = check("pnlAmendment", m_header.text("MSG_FUNC") == "4"));
    rows->addStretch();
    return page;
}

QWidget *TfrmAdvProp::logPage()
{
    auto *page = new QWidget;
    auto *rows = new QVBoxLayout(page);
    readLog();
    auto *grid = named("grdLogst", new Grid);
    // The grid is given the address of m_log, so readLog() after an apply() refills the same
    // object.
    grid->setRows(&m_log, logColumns, texts, [](const QString &) {
        return CodeList {{"9", functionText("9")}, {"4", functionText("4")}};
    });
    grid->setEmptyText(texts("CAP_NO_LOG"));
    rows->addWidget(grid);
    auto *print = named("btnPrint", new QPushButton);
    connect(print, &QPushButton::clicked, this,
        [this] { CreateRptLogst(m_log, m_header.has("UMR") ? m_header.text("UMR") : m_message.text(), this); });
    rows->addWidget(print, 0, Qt::AlignRight);
    return page;
}

void TfrmAdvProp::readLog()
{
    m_log.open(m_message.table("LOGST"), m_message.where(), "LOG_DATE DESC");
}

void TfrmAdvProp::showValues()
{
    for (int i = 0; i < m_panels.size(); ++i)
        m_panels.at(i)->setChecked((m_status & statusClicks.at(i).mask) == statusClicks.at(i).value);
}

void TfrmAdvProp::change()
{
    m_apply->setEnabled(true);
}

QString TfrmAdvProp::remarks() const
{
    // Compares the widgets with m_header, so it has to run before apply() reads the header again.
    // An edit that was taken back leaves no entry.
    QStringList changes;
    const auto number = [&](const char *key, int before, int now) {
        if (before != now)
            changes << texts.log(key, before, now);
    };
    const auto choice = [&](const char *name, bool before, const QCheckBox *box) {
        // A box that the type doesn't have is null and is passed over.
        if (box && box->isChecked() != before)
            changes << texts.log(QString(before ? "SLOG_STR_RESET_" : "SLOG_STR_SET_") + name);
    };
    if (m_sequence)
        number("SLOG_STR_SEQUENCE", m_header.toInt("SEQUENCE"), m_sequence->value());
    if (m_version)
        number("SLOG_STR_VERSION", m_header.toInt("VERSION"), m_version->value());
    // Tested out here as well, because the argument would read STATEIISENT from the header before
    // choice() could see that there is no box.
    if (m_secondSent)
        choice("STATII", m_header.toBool("STATEIISENT"), m_secondSent);
    number("SLOG_STR_STATUS", m_header.toInt("STATUS"), m_status);
    choice("OPT_FLD", m_optional, m_optionalFields);
    choice("LOCK", m_locked, m_lock);
    return changes.join("; ");
}

bool TfrmAdvProp::apply()
{
    const LogEntry entry {texts, "LOG_APPLY_ADVP", {messageName(m_type.code, m_header, true)}};
    // On failure the header and the Apply button stay as they are, so the edits are still pending
    // and can be tried again.
    if (!action(entry, [this](Transaction &transaction) { write(transaction); }))
        return false;
    // The next write() looks for the row by the STATUS in m_header and would not find it with the
    // old one. The remembered lock and optional-fields choices move up for the same reason: later
    // changes are measured from here.
    m_header = m_message.header();
    m_locked = m_lock->isChecked();
    m_optional = m_optionalFields && m_optionalFields->isChecked();
    if (has("CM MT DL"))
        readLog();
    m_apply->setEnabled(false);
    return true;
}

// Another version, or a second statement that was sent or not, may make a new manifest of an amendment, or the reverse. Where only
// the user says that customs have the version before, it is what stands here, and nobody else keeps it.
void TfrmAdvProp::turnManifest()
{
    // Read after write() has updated the row, so `now` has the new version while m_header still
    // has the old one; the difference between the two decides `turns`.
    const Row now = m_message.header();
    const int version = now.toInt("VERSION"), function = aVexo_common->functionOf(now);
    const bool turns = function != aVexo_common->functionOf(m_header);
    // Applies from version 2 on, when the manifest has just become an amendment or its new status
    // is acknowledged, and no sent version is kept yet. Version 3 is then copied as version 2, and
    // the list of amendments starts empty against that copy.
    if (version > 1 && ((turns && function == 4) || IsGeneralStatus(gsACK, m_status)) && !TVexo_common::isSentKept(now)) {
        copyMessages({m_type.table, m_message.where()}, {}, {.version = version - 1});
        deleteData("M_QRYDTL_HISTORY", m_message.where().is("VERSION", version - 1)); // they go out with the next version
        TVexo_common::clearAmendments(m_message.where());
    }
    if (!turns)
        return;
    updateData("M_CM", {{"MSG_FUNC", function}}, m_message.where());
    // Comes after the copy and after clearAmendments(), so that the amendments are renewed from
    // the cleared state.
    TVexo_common::renewAmendments(now, function);
}

void TfrmAdvProp::write(Transaction &transaction)
{
    requireRight(m_header.text(m_type.party), Right::OpenOrCreate); // it may have been withdrawn meanwhile
    const int before = m_header.toInt("STATUS");
    Fields fields {{"STATUS", m_status}};
    if (m_sequence)
        fields << qMakePair("SEQUENCE", m_sequence->value());
    // One test is enough for both boxes, since each is created for CM alone.
    if (m_version)
        fields << qMakePair("VERSION", m_version->value()) << qMakePair("STATEIISENT", m_secondSent->isChecked());
    if (m_amendment)
        fields << qMakePair("MSG_FUNC", m_amendment->isChecked() ? "4" : "9");
    // Written on a change only: an untouched box leaves the value in TOTALLOCK as it is and
    // doesn't make a program's own lock a lasting one.
    if (m_lock->isChecked() != m_locked)
        fields << qMakePair("TOTALLOCK", m_lock->isChecked() ? lasting : 0);
    // The old status is part of the condition. If someone else has changed it since the header was
    // read, no row matches and the exception ends write() before anything else is stored.
    if (updateData(m_type.table, fields, m_message.where().is("STATUS", before)) != 1)
        throw texts.error("ERR_CHANGED");

    // Needs the new VERSION and STATEIISENT in the table, so it follows the update.
    if (has("CM"))
        turnManifest();

    // Unlocked, the message is only in use here.
    if (m_locked && !m_lock->isChecked()) {
        // The names are cleared first and the message is marked for this user afterwards; the
        // other way round, the clearing would wipe out the new mark. CreateAdvProp() removes that
        // mark when the dialog closes.
        updateData(m_type.table, {{"LOCK_USR", QVariant()}}, m_message.where());
        aVexo_common->SetLockUsr(m_message);
        if (has("CM MT"))
            updateData(m_message.table("TREE"), {{"LOCK_USR", QVariant()}}, m_message.where());
        if (has("CM"))
            aVexo_common->ChangeLockUsr("M_TREE", outlineRow(m_message, {General}), true);
    }
    // A message that loses its signature here must not go out any more, so it is taken from the
    // outbox in the same transaction.
    if (IsGeneralStatus(gsSigned, before) && !IsGeneralStatus(gsSigned, m_status))
        withdrawFromOutbox(transaction, m_message);
    if (has("QR") && IsGeneralStatus(gsSent, before) && !IsGeneralStatus(gsSent, m_status)) { // nor were its answers
        // The newest log entry tells which dispatch is being undone, and the answers with its ICR
        // become unsubmitted; those of earlier dispatches stay as they are.
        const Row last = selectRows("MSG_LOG", m_message.inLog(), "UR DESC").first();
        updateData("M_QRDTL", {{"SUBMITTED", false}}, m_message.where().is("ICR", last.value("ICR")));
    }
    if (m_optionalFields)
        aVexo_common->SetOptionalFld(m_type.code, m_optionalFields->isChecked());

    const QString remarks = this->remarks();
    // The other types have no log page, and an apply() that changed nothing worth a remark adds no
    // row.
    if (!has("CM MT DL") || remarks.isEmpty())
        return;
    // The row describes the message as it was before this change, hence the old sequence and
    // function. When the version changes, the function follows from the old version: going from 1
    // to 2 logs "9", from 2 to 3 logs "4".
    const bool renumbered = m_version && m_version->value() != m_header.toInt("VERSION");
    Fields row {{"UMR", m_header.text("UMR")}, {"LOG_DATE", CurrentDT()}, {"SEQ_NO", m_header.toInt("SEQUENCE")},
        {"MSG_ID", m_type.code}, {"UID", aVexo_common->GetUsrID()}, {"REMARKS", texts.log("SLOG_STR_ADVP") + remarks},
        {"MSG_FUNC",
            !renumbered                          ? m_header.text("MSG_FUNC")
                : m_header.toInt("VERSION") == 1 ? "9"
                                                 : "4"}};
    if (!has("CM"))
        row << qMakePair("ID", m_header.value("ID"));
    insertData(m_message.table("LOGST"), row);
}
