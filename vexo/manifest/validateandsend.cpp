// The commands that hand the manifest as a whole to the validation and to the signing.
#include "commkit/common.h"
#include "vexo/manifest/vexo_main.h"
#include "vexo/message/msgstate.h"
#include "vexo/signing/vexo_SignMsg.h"
#include "vexo/transfer/vexo_export.h"
#include "vexo/transfer/vexo_manualImport.h"
#include "vexo/window/page.h"
#include "vexo/window/vexo_log_vmcm.h"

#include <QApplication>
#include <QProgressDialog>
#include <QScopedValueRollback>

namespace {

const Texts texts("vexo_main.lng");

// The declarations that are easily mixed up, explained after each validation of a manifest that has the second of them.
void AlertMsgForDeclCode()
{
    const Texts notice("vexo_DeclCodeAlert.lng");
    ConfirmDlg(notice("CAP_FORM"),
        QStringList {notice("CAP_HEADER"), "003: " + notice("CAP_003DESC"), "004: " + notice("CAP_004DESC"), notice("CAP_FOOTER")}
            .join("\n\n"),
        mbOK);
}

// What distinguishes one voyage from another may hardly change between two versions of a manifest.
QString changedKeys(const Row &now, const Row &before)
{
    QStringList changed;
    if (!sameText(now.text("TXPRT_MODE"), before.text("TXPRT_MODE")))
        changed << texts("STR_TXPRT_MODE");
    if (!sameText(now.text("IO_BOUND"), before.text("IO_BOUND")))
        changed << texts("STR_IO_BOUND");
    // Just the year counts: a move from 2 January to 30 December of the same year passes, one from
    // 31 December to 1 January is reported.
    if (now.toDateTime("SHIP_DATE").date().year() != before.toDateTime("SHIP_DATE").date().year())
        changed << texts("STR_YSHIP_DATE");
    return changed.join(texts("STR_AND"));
}

}

void TfrmCargoManifest::Validate()
{
    // The progress callback below lets events through, so a second click can arrive here during a
    // run; m_validating turns it away before anything is written.
    if (m_validating || !leavePage())
        return;
    if (isValidating()) {
        MessageDlgC(texts("MSG_VALIDATING2"), mtInformation);
        return;
    }
    const QScopedValueRollback validating(m_validating, true);
    if (frmLogvmcm)
        frmLogvmcm->close();
    const Where manifest = message().where();
    ValidationResult result;
    // Time and user of the last change, joined into one text for comparison. A save by somebody
    // during the run makes it differ from `examined`.
    const auto lastChange = [&] {
        const Row row = selectRow("M_CM", manifest);
        return row.text("MODIFIEDDT") + row.text("MODIFIEDUID");
    };
    QString examined;
    try {
        examined = lastChange();
        const int status = selectRow("M_CM", manifest).toInt("STATUS");
        // Completed is withdrawn before the examination and given back below for a clean result
        // alone, so a run that fails, is stopped or has findings leaves the manifest uncompleted.
        updateData(
            "M_CM", {{"STATUS", ResetGenStatus(gsCompleted, status)}, {"VALIDATING", true}, {"DUPLICATE", false}}, manifest);
        QProgressDialog progress(texts("CAP_VALIDATING"), texts("CAP_STOP"), 0, 100, this);
        progress.setWindowModality(Qt::ApplicationModal);
        progress.setMinimumDuration(300);
        result = validateManifest(umr(), [&](int percent) {
            // QProgressDialog resets and hides itself on reaching its maximum of 100. The cap at
            // 99 keeps it in place until validateManifest has returned.
            progress.setValue(qMin(percent, 99));
            // Lets a click on Stop arrive; the return value then passes it on to the validation,
            // where false means stop.
            QApplication::processEvents();
            return !progress.wasCanceled();
        });
    } catch (const Error &error) {
        // An Error thrown by the steps above ends in the same message as a failure that the
        // validation reports in its result.
        result.failure = error.text();
    }
    if (!result.failure.isEmpty()) {
        MessageDlgC(result.failure, mtError);
    } else if (result.clean) {
        ShowAlertMessages();
        // Whoever saved a change meanwhile has cleared the mark, and may have set it again by a validation of his own.
        const int status = selectRow("M_CM", manifest).toInt("STATUS");
        // The update isn't tried when the last change differs. Its condition on VALIDATING and on
        // the status just read also makes it miss a row that was altered between reading and
        // writing.
        const bool unchanged = lastChange() == examined
            && updateData("M_CM", {{"STATUS", SetGenStatus(gsCompleted, status)}, {"VALIDATING", false}},
                message().where().is("VALIDATING", true).is("STATUS", status));
        MessageDlgC(texts(unchanged ? "MSG_VALIDATE_COMPLETE" : "MSG_VALIDATE_CHANGED"), mtInformation);
    } else if (!result.cancelled) {
        showFindings(result.findings);
        ShowAlertMessages();
    }
    // Needed after a failed or stopped run too, since Completed may have been withdrawn by then.
    statusChanged();
}

void TfrmCargoManifest::showFindings(const QList<Finding> &findings)
{
    frmLogvmcm = new ValidationLog(LogKind::Manifest, umr(), this);
    addDockWidget(Qt::BottomDockWidgetArea, frmLogvmcm);
    resizeDocks({frmLogvmcm}, {150}, Qt::Vertical);
    // LocateCMTreeItem is overloaded, so the version that takes a finding's position has to be
    // named.
    connect(frmLogvmcm, &ValidationLog::locate, this, qOverload<const TNodePosData &>(&TfrmCargoManifest::LocateCMTreeItem));
    // A dock also reports itself invisible when its window is hidden. isVisible() asks the window,
    // so the page is left alone in that case.
    connect(frmLogvmcm, &QDockWidget::visibilityChanged, this, [this](bool visible) {
        if (!visible && isVisible() && page())
            page()->focusField({}); // takes the mark off the last finding's field
    });
    frmLogvmcm->setFindings(findings);
    frmLogvmcm->save();
}

void TfrmCargoManifest::ShowAlertMessages()
{
    const Row manifest = selectRow("M_CM", message().where());
    if (manifest.text("DECLARE_CODE") == "004")
        AlertMsgForDeclCode();
    if (const QDate shipped = manifest.toDateTime("SHIP_DATE").date(); shipped.isValid()) {
        // Positive for a date to come. On 1 March, a shipment on 16 March gives 15 and is
        // questioned, one on 15 March gives 14 and isn't.
        const qint64 ahead = QDate::currentDate().daysTo(shipped);
        if (!isAmendment() && ahead > 14)
            ConfirmDlg(texts("MSG_TITLE_CONFIRM_SHIPDATE"), texts("MSG_CONFIRM_SHIPDATE"), mbOK);
        // Asked for amendments as well: a shipment 365 days ago is questioned, one 364 days ago
        // isn't.
        if (-ahead > 364)
            ConfirmDlg(texts("MSG_TITLE_CONFIRM_SHIPDATE364"), texts("MSG_CONFIRM_SHIPDATE364"), mbOK);
    }
    if (!isAmendment())
        return;
    // Version 3 is compared with version 2 from the history. Without such a row no key counts as
    // changed and no message appears.
    const Row before = selectRow("M_CM_HISTORY", message().where().is("VERSION", manifest.toInt("VERSION") - 1));
    if (const QString keys = before.exists() ? changedKeys(manifest, before) : QString(); !keys.isEmpty())
        ConfirmDlg(texts("MSG_TITLE_CONFIRM_KEY_MODIFIED"), texts("MSG_CONFIRM_KEY_MODIFIED", keys), mbOK);
}

// Common gate of Send, Export and Import. `refusal` is the key of the text for a manifest that is
// locked; a running validation has its own message.
bool TfrmCargoManifest::mayHandOver(const char *refusal)
{
    if (isValidating()) {
        MessageDlgC(texts("MSG_VALIDATING2"), mtInformation);
        return false;
    }
    if (!leavePage())
        return false;
    const Row manifest = selectRow("M_CM", message().where());
    if (!aVexo_common->IsViewByOtherUsr(manifest.text("LOCK_USR")) && !manifest.toBool("TOTALLOCK"))
        return true;
    MessageDlgC(texts(refusal), mtInformation);
    return false;
}

void TfrmCargoManifest::Send()
{
    if (!mayHandOver("MSG_SIGN_LOCKED"))
        return;
    // What the button knew may be old: the manifest can have been changed or sent elsewhere, the right withdrawn.
    if (!IsGeneralStatus(gsCompleted, selectRow("M_CM", message().where()).toInt("STATUS"))) {
        MessageDlgC(texts("MSG_VALIDATE_BEFORE_SIGN"), mtInformation);
    } else if (const QString refusal = refusalToSign(message()); !refusal.isEmpty()) {
        MessageDlgC(refusal, mtInformation);
    } else {
        // Signing wants the manifest for itself, so the window goes first.
        const auto sign = [key = message()] {
            Explorer *explorer = Host::instance().explorer;
            signMessages({key}, explorer ? explorer->window() : nullptr);
        };
        // Queued to the application object, the signing starts after this method has returned to
        // the event loop and doesn't depend on the window. If the closing is refused, nothing is
        // signed.
        if (close())
            QMetaObject::invokeMethod(qApp, sign, Qt::QueuedConnection);
        return;
    }
    statusChanged();
}

void TfrmCargoManifest::Export()
{
    if (!mayHandOver("MSG_CANT_EXPORT"))
        return;
    const int status = selectRow("M_CM", message().where()).toInt("STATUS");
    // An acknowledged manifest may be exported too, also when it is no longer marked as completed.
    if (IsGeneralStatus(gsCompleted, status) || IsGeneralStatus(gsACK, status))
        exportManifests({umr()}, this);
    else
        MessageDlgC(texts("MSG_VALIDATE_BEFORE_EXPORT"), mtInformation);
}

void TfrmCargoManifest::Import()
{
    if (mayHandOver("MSG_CANT_LOAD_XML") && loadFromFile(umr(), this)) {
        statusChanged();
        restart();
    }
}
