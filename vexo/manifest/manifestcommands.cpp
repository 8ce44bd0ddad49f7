// What follows a validation, and the commands that write the manifest to a file and load it from one.
#include "commkit/common.h"
#include "vexo/manifest/vexo_batch_update.h"
#include "vexo/manifest/vexo_main.h"
#include "vexo/message/msgstate.h"
#include "vexo/transfer/vexo_export.h"
#include "vexo/transfer/vexo_manualImport.h"
#include "vexo_comm/messagelock.h"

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
    if (now.toDateTime("SHIP_DATE").date().year() != before.toDateTime("SHIP_DATE").date().year())
        changed << texts("STR_YSHIP_DATE");
    return changed.join(texts("STR_AND"));
}

}

// What the user should think of once more, right or wrong as it may be.
void TfrmCargoManifest::validated()
{
    BillEditor::validated();
    const Row manifest = message().header();
    if (manifest.text("DECLARE_CODE") == "004")
        AlertMsgForDeclCode();
    if (const QDate shipped = manifest.toDateTime("SHIP_DATE").date(); shipped.isValid()) {
        const qint64 ahead = QDate::currentDate().daysTo(shipped);
        if (!isAmendment() && ahead > 14)
            ConfirmDlg(texts("MSG_TITLE_CONFIRM_SHIPDATE"), texts("MSG_CONFIRM_SHIPDATE"), mbOK);
        if (-ahead > 364)
            ConfirmDlg(texts("MSG_TITLE_CONFIRM_SHIPDATE364"), texts("MSG_CONFIRM_SHIPDATE364"), mbOK);
    }
    if (!isAmendment())
        return;
    const Row before = selectRow("M_CM_HISTORY", message().where().is("VERSION", manifest.toInt("VERSION") - 1));
    if (const QString keys = before.exists() ? changedKeys(manifest, before) : QString(); !keys.isEmpty())
        ConfirmDlg(texts("MSG_TITLE_CONFIRM_KEY_MODIFIED"), texts("MSG_CONFIRM_KEY_MODIFIED", keys), mbOK);
}

void TfrmCargoManifest::Export()
{
    if (!mayHandOver(texts("MSG_CANT_EXPORT")))
        return;
    if (isExportable(message().header().toInt("STATUS")))
        exportManifests({umr()}, this);
    else
        MessageDlgC(texts("MSG_VALIDATE_BEFORE_EXPORT"), mtInformation);
}

void TfrmCargoManifest::Import()
{
    if (mayHandOver(texts("MSG_CANT_LOAD_XML")) && loadFromFile(umr(), this))
        restart();
}

void TfrmCargoManifest::updateDocuments()
{
    const QString refusal = texts("MSG_CANT_BATCH_UPDATE");
    if (!mayHandOver(refusal))
        return;
    if (aVexo_common->TakeTotalLock(message(), false)) {
        const MessageLock lock(message());
        // A colleague may have come just before the lock.
        if (!aVexo_common->IsViewByOtherUsr(message().header().text("LOCK_USR"))) {
            if (::updateDocuments(dialogContext(), isAmendment()))
                reload(); // the page may show one of these items
            return;
        }
    }
    tellInUse(refusal);
}
