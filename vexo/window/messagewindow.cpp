/*
 * Runs the window of one message: saving or dropping its edits, validating, signing, printing and
 * closing. The right to edit is a mark in the row's LOCK_USR column: join() takes it,
 * requireMark() takes it again if it got lost, and closeEvent() gives it up. Since other users
 * work on the same rows, commands read the stored row again before they rely on it. m_header is
 * the window's copy of that row, from which showHeader() derives the title and the buttons.
 * FormWindow adds a single page, and start() has to follow its construction to take the mark and
 * load the data.
 */
#include "vexo/window/messagewindow.h"
#include "commkit/captions.h"
#include "commkit/guard.h"
#include "commkit/progress.h"
#include "platform/data/release.h"
#include "platform/ui/icons.h"
#include "vexo/dialogs/entrydialog.h"
#include "vexo/message/msgcolumns.h"
#include "vexo/message/msgstate.h"
#include "vexo/message/msgsubject.h"
#include "vexo/reports/vexo_RptSelect.h"
#include "vexo/signing/remarks.h"
#include "vexo/signing/vexo_SignMsg.h"
#include "vexo/window/page.h"
#include "vexo/window/vexo_log_vmcm.h"

#include <QAction>
#include <QApplication>
#include <QCloseEvent>
#include <QScopedValueRollback>
#include <QScreen>
#include <QSettings>
#include <QStatusBar>
#include <QToolBar>

namespace {
const Texts words("vexo_editor.lng");
}

MessageWindow::MessageWindow(const MessageKey &message, const Texts &texts, QWidget *parent)
    : QMainWindow(parent, Qt::Window), texts(texts), m_message(message)
{
    setAttribute(Qt::WA_DeleteOnClose);
    tlbrMain = addToolBar(QString());
    tlbrMain->setObjectName("tlbrMain");
    tlbrMain->setMovable(false);
    tlbrMain->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    // Only outgoing messages get these two. refresh() and showHeader() later take a null m_sign as
    // the sign of an incoming one.
    if (messageType(message.type).outgoing) {
        m_validate = command("tlbtnValidate", "validated", [this] { validate(); });
        m_sign = command("tlbtnSend", "sign", [this] { sign(); });
    }
    command("tlbtnPrint", "print", [this] { print(SelectReport); })->setShortcut(QKeySequence::Print);
    QAction *refresh = command("tlbtnRefresh", "reload", [this] { this->refresh(); });
    refresh->setShortcut(QKeySequence::Refresh);
    // Asks without a Cancel button before closing. closeEvent() calls leavePage() too, but that
    // asks only if the page still has changes.
    QAction *exit = command("tlbtnExit", "close", [this] {
        if (!m_busy && leavePage(true))
            close();
    });
    exit->setShortcut(QKeySequence::Close);
    // Commands added from here on go before Refresh, so Refresh and Exit stay at the end.
    m_last = refresh;
    applyCaptions(this, "MessageWindow");
    statusBar()->setObjectName("stsbrVexo");
}

QAction *MessageWindow::command(const char *name, const char *picture, std::function<void()> run)
{
    auto *action = named(name, new QAction(icon(picture), {}, this));
    if (run)
        connect(action, &QAction::triggered, this, std::move(run));
    tlbrMain->insertAction(m_last, action);
    return action;
}

void MessageWindow::print(void (*report)(const QList<MessageKey> &, QWidget *))
{
    if (leavePage())
        guarded([&] { report({printed()}, this); });
}

// ---- The page's edits

// A command may run while a cell is still being typed: its text reaches the row when the focus leaves.
static void finishTyping(const QWidget &page)
{
    const QPointer<QWidget> typing = QApplication::focusWidget();
    if (!typing || !page.isAncestorOf(typing))
        return;
    // Clearing the focus may delete the cell's editor, so both widgets are watched. The focus goes
    // back to the editor if it is still there and visible, otherwise to the widget around it.
    const QPointer<QWidget> around = typing->parentWidget();
    typing->clearFocus();
    if (QWidget *next = typing && typing->isVisible() ? typing : around)
        next->setFocus();
}

// True means that the page may be left: there is none, nothing was changed, or the changes were
// saved or dropped. Cancel and a failed save give false, and the caller has to stop.
bool MessageWindow::leavePage(bool closing)
{
    EditorPage *left = page();
    if (!left)
        return true;
    // Has to come before isChanged(), which can't know of text that hasn't reached its row.
    finishTyping(*left);
    if (!left->isChanged())
        return true;
    const QString question = words("MSG_SAVE_CHANGES", left->alert());
    switch (MessageDlgC(question, mtConfirmation, closing ? mbYesNo : mbYesNoCancel, this)) {
    case mrYes:
        return left->save();
    case mrNo:
        left->cancel();
        return true;
    default:
        return false;
    }
}

bool MessageWindow::refresh()
{
    if (m_busy || !leavePage())
        return false;
    requireRight();
    // Makes showHeader() ask for the right to sign again, as it may have been granted or
    // withdrawn.
    m_maySign.reset();
    aVexo_common->ReleaseAbandonedLocks(m_message);
    if (m_reading && m_sign && opensAtOnce(m_message)) // whoever was first has left
        join();
    reload();
    // This window could write, but its mark is gone. join() tries to take it again, and the second
    // reload() shows the page as writable or not.
    if (m_sign && !m_reading && !hasMark(m_header) && !whatHappened(m_header)) {
        join();
        reload();
    }
    return true;
}

void MessageWindow::showChanges()
{
    // Qt shows the sign for unsaved changes in place of "[*]", and without it setWindowModified()
    // would have nothing to show.
    if (const QString mark = "[*]"; !windowTitle().contains(mark))
        setWindowTitle(windowTitle() + mark);
    setWindowModified(page() && page()->isChanged());
}

void MessageWindow::restoreSize(const QSize &first)
{
    // Without a stored geometry this fails, and the first size is used, cut to the screen: with
    // 800 available, the height is at most 740.
    if (!restoreGeometry(QSettings().value(m_message.type + "/geometry").toByteArray()))
        resize(first.boundedTo(screen()->availableSize() - QSize(0, 60)));
}

void MessageWindow::recordSaved()
{
    showChanges();
    statusBar()->showMessage(words("CAP_SAVED"), 3000);
}

bool MessageWindow::showFinding(const TNodePosData &position)
{
    raise();
    activateWindow();
    if (!page())
        return false;
    // Takes the mark off the field of the last finding first, so that it goes even if this one
    // names no control.
    page()->focusField({});
    return !position.Control.isEmpty() && page()->focusField(position.Control);
}

QVariantList MessageWindow::logArguments(const QVariantList &numbers) const
{
    QVariantList arguments;
    for (const QVariant &number : numbers)
        arguments << number.toString();
    return arguments + logWords(m_message);
}

DialogContext MessageWindow::dialogContext()
{
    // The functions in here use this window, so the context mustn't outlive it.
    return {.owner = this,
        .message = m_message,
        .readOnly = m_readOnly,
        .resetToPrepared = [this](Transaction &t) { resetStatus(t); },
        .focus = m_focus,
        .renamed =
            [this](FieldPlace list, const QString &from, const QString &to) {
                // Findings lead to their record by its name. Without this, those in an open log
                // would go on looking for the old one.
                if (m_findings)
                    m_findings->rename(list, from, to);
            }};
}

RowContext MessageWindow::rowContext()
{
    return {.owner = this,
        .service = "VEXO",
        .texts = texts,
        .logArguments = logArguments(),
        .codes = [this](const QString &list) { return codes(list); },
        .readOnly = m_readOnly,
        .saved = [this](Transaction &t) { resetStatus(t); }};
}

// ---- Its status

void MessageWindow::requireRight() const
{
    ::requireRight(m_header.text(messageType(m_message.type).party), Right::OpenOrCreate);
}

// Nobody signs or deletes what a colleague has open, unless his mark was taken away, or got lost while his computer slept.
const char *MessageWindow::whatHappened(const Row &stored) const
{
    const MessageType &type = messageType(m_message.type);
    const MessageState state = MessageState::of(type, stored);
    // Deletion goes first if both are true. Null means that the message is still there to be
    // worked on.
    return state.deleted ? "MSG_DELETED_MEANWHILE" : isHandedOver(type, state) ? "MSG_SIGNED_MEANWHILE" : nullptr;
}

bool MessageWindow::hasMark(const Row &stored) const
{
    return aVexo_common->HasLockUsr(stored.text("LOCK_USR"), aVexo_common->GetUsrID());
}

void MessageWindow::requireMark(const Row &stored)
{
    if (const char *event = whatHappened(stored))
        throw words.error(event);
    if (hasMark(stored))
        return;
    Transaction transaction; // whoever is refused leaves none
    // Works only while the stored row has the same last change as m_header. A window with old data
    // is refused, even if nobody has the message open now.
    if (!takeMark())
        throw words.error("MSG_TAKEN_MEANWHILE");
    transaction.commit();
}

void MessageWindow::resetStatus(Transaction &t)
{
    requireRight();
    const MessageType &type = messageType(m_message.type);
    // The row is locked in the caller's transaction before its status is read, so nobody can
    // change that status before the update below.
    const Row stored = lockRows(type.table, m_message.where()).first();
    requireMark(stored);
    const Row changed = updateRow(type.table,
        Fields {{"STATUS", statusAfterChange(type, stored.toInt("STATUS"))}, {"MODIFIEDDT", CurrentDT()},
            {"MODIFIEDUID", aVexo_common->GetUsrID()}}
            + statusColumns(stored, false),
        m_message.where());
    headerChanged(changed);
    // The window takes over the new header only after the commit. If the transaction is rolled
    // back, it goes on showing what is stored.
    t.afterCommit([this, changed] {
        m_header = changed;
        showHeader();
    });
}

void MessageWindow::statusChanged()
{
    m_header = m_message.header();
    showHeader();
}

// A command that can't be used says why.
static void offer(QAction &command, const QString &obstacle)
{
    command.setEnabled(obstacle.isEmpty());
    const QString hint = Lang_XLat(gsUserLang, "MessageWindow.cap", command.objectName() + ".hint");
    command.setToolTip(obstacle.isEmpty() ? tipOf(command, hint) : obstacle);
}

void MessageWindow::showHeader()
{
    if (!m_sign || !m_header.exists())
        return;
    setWindowTitle(messageTitle(m_message.type, m_header) + "[*]");
    const int status = m_header.toInt("STATUS");
    const bool completed = IsGeneralStatus(gsCompleted, status), sent = IsGeneralStatus(gsSent, status);
    // Asked once and then kept, because showHeader() runs after each change; refresh() clears it.
    if (!m_maySign)
        m_maySign = Host::instance().data->accessAllowed("VEXO", m_header.text("SID"), Right::Sign);
    const QString reading = m_reading ? whyReadOnly(aVexo_common->GetLockUsr(m_header.text("LOCK_USR"))) : QString();
    offer(*m_validate, reading);
    // The first obstacle that applies is the one shown: a sent message that the user has no right
    // to sign tells of the right, not of the sending.
    offer(*m_sign,
        m_reading         ? reading
            : !*m_maySign ? words("HINT_NO_SIGN_RIGHT")
            : sent        ? words(sendsAgain() ? "HINT_SENT_AGAIN" : "HINT_SENT")
            : !completed  ? words("MSG_VALIDATE_BEFORE_SIGN")
                          : QString());
    // As rich text a long tool tip is wrapped, and converting it keeps characters such as "<" from
    // being read as markup.
    if (const QString refusal = refusalText(m_header); !refusal.isEmpty())
        m_sign->setToolTip(Qt::convertFromPlainText(m_sign->toolTip() + "\n" + refusal, Qt::WhiteSpaceNormal));
}

// ---- Validation

ValidationResult MessageWindow::examine()
{
    Progress progress(words("CAP_VALIDATING"), 100);
    return validateMessage(m_message, [&](int percent) { return progress.reach(percent); });
}

void MessageWindow::validate()
{
    if (m_busy || !leavePage())
        return;
    if (isValidating()) {
        MessageDlgC(words("MSG_VALIDATING2"), mtInformation);
        return;
    }
    // Events are processed during the run. While this is set, refresh() and closeEvent() refuse,
    // so the window stays until the result has been dealt with.
    const QScopedValueRollback validating(m_busy, true);
    // Has to be asked before closeFindings(), which closes the log that may have the focus. The
    // new log gets it back below.
    const bool isInFindings = m_findings && m_findings->isAncestorOf(QApplication::focusWidget());
    closeFindings();
    const QString table = messageType(m_message.type).table;
    const auto stored = [&] { return selectRow(table, m_message.where()); };
    // Time and user together identify the last change. The run counts only if both are the same
    // before and after it.
    const auto lastChange = [](const Row &header) { return header.text("MODIFIEDDT") + header.text("MODIFIEDUID"); };
    ValidationResult result;
    QString examined;
    try {
        requireRight();
        const Row before = stored();
        requireMark(before);
        examined = lastChange(before);
        const int status = ResetGenStatus(gsCompleted, before.toInt("STATUS"));
        // The status is reset before the run, so a run that fails, is cancelled or has findings
        // doesn't leave the message completed from an earlier one.
        updateData(table, Fields {{"STATUS", status}} + statusColumns(before, true), m_message.where());
        result = examine();
    } catch (const Error &error) {
        result.failure = error.text();
    }
    if (!result.failure.isEmpty()) {
        MessageDlgC(result.failure, mtError);
    } else if (result.clean) {
        validated();
        // Where several users work on a message, whoever saved a change meanwhile has cleared the mark, and may have set it
        // again by a validation of their own.
        const Row after = stored();
        const int status = after.toInt("STATUS");
        // The row may still change between this reading and the update. With the status, and the
        // mark where the table has one, in the condition, the update then finds no row, and the
        // user hears that the message was changed.
        Where unchanged = m_message.where().is("STATUS", status);
        if (after.has("VALIDATING"))
            unchanged.is("VALIDATING", true);
        const QStringList remarks = remarksOn(m_message.type, {after}).first();
        const bool done = lastChange(after) == examined
            && updateData(table, Fields {{"STATUS", SetGenStatus(gsCompleted, status)}} + statusColumns(after, false), unchanged);
        const char *outcome = IsGeneralStatus(gsSent, status) ? "MSG_VALIDATE_SENT" : "MSG_VALIDATE_COMPLETE";
        MessageDlgC(
            done ? (words(outcome) + "\n\n" + remarks.join('\n')).trimmed() : words("MSG_VALIDATE_CHANGED"), mtInformation);
    } else if (!result.cancelled) {
        // A cancelled run gets here with nothing to show, and the old findings are closed by now.
        showFindings(result.findings);
        if (isInFindings)
            m_findings->setFocus();
        validated();
    }
    // Needed after a failure too, as the stored status may have been reset before it.
    statusChanged();
}

void MessageWindow::closeFindings()
{
    if (m_findings)
        m_findings->close();
}

void MessageWindow::showFindings(const QList<Finding> &findings)
{
    m_findings = new ValidationLog(m_message.type, messageTitle(m_message.type, m_header), this);
    addDockWidget(Qt::BottomDockWidgetArea, m_findings);
    resizeDocks({m_findings}, {150}, Qt::Vertical);
    connect(m_findings, &ValidationLog::locate, this, &MessageWindow::showFinding);
    connect(m_findings, &QDockWidget::visibilityChanged, this, [this](bool visible) {
        // isVisible() asks for the window itself, so the page is left alone when the log
        // disappears along with it.
        if (!visible && isVisible() && page())
            page()->focusField({}); // takes the mark off the last finding's field
    });
    m_findings->setFindings(findings);
    m_findings->save();
}

// ---- Handing over

bool MessageWindow::mayHandOver(const QString &refusal)
{
    if (isValidating()) {
        MessageDlgC(words("MSG_VALIDATING2"), mtInformation);
        return false;
    }
    if (!leavePage())
        return false;
    aVexo_common->ReleaseAbandonedLocks(m_message);
    const Row stored = m_message.header();
    // A colleague's mark or a total lock ends the command with a message. Otherwise the window
    // must still have its own mark or get it back.
    if (!aVexo_common->IsViewByOtherUsr(stored.text("LOCK_USR")) && !stored.toBool("TOTALLOCK"))
        return guarded([&] { requireMark(stored); });
    tellInUse(refusal);
    return false;
}

void MessageWindow::tellInUse(const QString &refusal)
{
    // The user's own name is taken out, so that the message names only others.
    const QString others = aVexo_common->RemoveLockUsr(m_message.header().text("LOCK_USR"), aVexo_common->GetUsrID());
    MessageDlgC(words("MSG_IN_USE", whoHasIt(others)) + " " + refusal, mtInformation);
}

void MessageWindow::sign()
{
    if (!mayHandOver(words("MSG_SIGN_LOCKED")))
        return;
    // What the button knew may be old: the message can have been changed or sent elsewhere, the right withdrawn.
    const int status = m_message.header().toInt("STATUS");
    if (!IsGeneralStatus(gsCompleted, status)) {
        MessageDlgC(words("MSG_VALIDATE_BEFORE_SIGN"), mtInformation);
    } else if (const QString refusal = refusalToSign(m_message); !refusal.isEmpty()) {
        MessageDlgC(refusal, mtInformation);
    } else {
        // Signing wants the message for itself, so the window goes first.
        const auto sign = [key = m_message] {
            Explorer *explorer = Host::instance().explorer;
            signMessages({key}, explorer ? explorer->window() : nullptr);
        };
        // close() fails if the user cancels or the mark can't be released, and then nothing is
        // signed. The window deletes itself after closing, so the call is queued on the
        // application and has its own copy of the key.
        if (close())
            QMetaObject::invokeMethod(qApp, sign, Qt::QueuedConnection);
        return;
    }
    statusChanged();
}

// ---- Opening and closing

void MessageWindow::join()
{
    releaseRest();
    // Has to be read before takeMark(), which compares the stored row with it.
    m_header = m_message.header();
    // takeMark() comes last and is reached only for an outgoing message that isn't concluded, so
    // others are opened for reading without being marked.
    m_reading = m_readOnly =
        !messageType(m_message.type).outgoing || isConcluded(m_message.type, m_header.toInt("STATUS")) || !takeMark();
}

bool MessageWindow::takeMark()
{
    const char *table = messageType(m_message.type).table;
    // The conditions and the mark are one update, so of two users who try at once, only one
    // changes a row. Reading first and writing later would let both in.
    Where free = m_message.where().is("LOCK_USR", "").is("TOTALLOCK", 0).is("DELETED", 0);
    for (const char *column : {"MODIFIEDDT", "MODIFIEDUID"}) // what this window shows is what is stored
        free.is(column, m_header.value(column));
    const auto take = [&] { return updateData(table, {{"LOCK_USR", aVexo_common->GetUsrID() + ";"}}, free) == 1; };
    // The second attempt is made only if abandoned locks were released, as nothing else would have
    // changed.
    return take() || (aVexo_common->ReleaseAbandonedLocks(m_message) && take());
}

QString MessageWindow::whyReadOnly(const QString &first) const
{
    // A colleague's name comes before the state of the message. An empty answer, further down,
    // means that the window may write.
    if (!first.isEmpty() && !sameText(first, aVexo_common->GetUsrID()))
        return words(m_reading ? "CAP_READING" : "CAP_IN_USE", first);
    if (!m_reading && !whatHappened(m_header))
        return {};
    return words("CAP_STATE",
        m_header.toBool("DELETED")         ? words("CAP_DELETED")
            : m_header.toBool("TOTALLOCK") ? words("CAP_LOCKED")
                                           : GetGenStatusDesc(m_header.toInt("STATUS")));
}

void MessageWindow::releaseUser()
{
    aVexo_common->ClearLockUsr(m_message);
}

void MessageWindow::showOther(const MessageKey &message)
{
    m_message = message;
    reload();
}

void MessageWindow::closeEvent(QCloseEvent *event)
{
    // Refused until the end, so that each early return leaves the window open.
    event->ignore();
    if (m_busy)
        return;
    // The end of the session closes windows below their open dialogs too.
    for (const QWidget *dialog = QApplication::activeModalWidget(); dialog; dialog = dialog->parentWidget())
        if (dialog == this)
            return;
    {
        // Covers the questions below: a second attempt to close, while one is open, returns at
        // once.
        const QScopedValueRollback leaving(m_busy, true);
        if (!leavePage())
            return;
        try {
            releaseUser();
        } catch (const Error &error) {
            // Without its database the window could never be closed.
            if (MessageDlgC(error.text() + "\n\n" + words("MSG_CLOSE_ANYWAY"), mtError, mbYesNo, this) != mrYes)
                return;
            // Hands over the release with a copy of the key, because the window will be gone by
            // the time it runs.
            release([message = m_message] { aVexo_common->ClearLockUsr(message); });
        }
    }
    closeFindings();
    ValidationLog::forget(m_message.type);
    QSettings().setValue(m_message.type + "/geometry", saveGeometry());
    m_busy = true; // a page that was clicked shortly before would mark the message again
    event->accept();
    emit left();
}

// ---- A single page

FormWindow::FormWindow(const MessageKey &message, const Texts &texts, const RecordSpec &page, QWidget *parent)
    : MessageWindow(message, texts, parent)
{
    setObjectName(page.form);
    m_page = new RecordPage(*this, page);
    setCentralWidget(m_page);
    m_page->bar().setMovable(false);
    insertToolBar(tlbrMain, &m_page->bar()); // all commands in one line
    // Needed again, since the base class set its captions before the page and its widgets existed.
    applyCaptions(this);
    restoreSize({900, 880}); // most of a long form
}

void FormWindow::start()
{
    // Comes before reload(), which decides from m_reading whether the page may be edited.
    join();
    try {
        reload();
    } catch (...) {
        // The mark that join() may have taken would otherwise stay behind for a window that
        // couldn't load its message.
        releaseUser();
        throw;
    }
}

EditorPage *FormWindow::page() const
{
    return m_page;
}

bool FormWindow::sendsAgain() const
{
    return m_page->spec().resend;
}

bool FormWindow::showFinding(const TNodePosData &position)
{
    // The detail is chosen before the field, which then shows the right record. If it can't be
    // chosen, the user is told, and no field gets the focus.
    if (!position.FieldName.isEmpty() && !m_page->spec().details.empty() && !m_page->chooseDetail(position.FieldName)) {
        MessageDlgC(words("MSG_NO_DATA"), mtInformation);
        return false;
    }
    return MessageWindow::showFinding(position);
}

void FormWindow::reload()
{
    m_header = message().header();
    m_page->load({});
    // Worked out after loading, because isClosed() asks the page about its data. m_reading stays
    // as join() left it, while the other two can change with each reload.
    m_readOnly = m_reading || whatHappened(m_header) || m_page->isClosed();
    m_page->setReadOnly(m_readOnly, whyReadOnly(aVexo_common->GetLockUsr(m_header.text("LOCK_USR"))));
    showHeader();
}
