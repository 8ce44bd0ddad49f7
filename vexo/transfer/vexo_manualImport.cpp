/*
 * Replaces the manifest a user has at hand with the contents of an amendment file. loadFromFile()
 * takes the total lock, settles which file to use, reads the manifest's row and has
 * CheckImportKeyInfo() compare the two, which may end in a question to the user. Only after a yes
 * does Manual_import() run ImportFile() behind a modal progress window, log the outcome and show
 * it. The lock is held from before the file is asked for until the result has been shown. An Error
 * thrown on the way ends as a message box and false.
 */
#include "vexo/transfer/vexo_manualImport.h"

#include "commkit/captions.h"
#include "commkit/CustDialogs.h"
#include "commkit/filedialog.h"
#include "vexo/message/msgstate.h"
#include "vexo_comm/messagelock.h"
#include "vximp/VXImp_Init.h"

#include <QCoreApplication>
#include <QDialog>
#include <QFileInfo>
#include <QLabel>
#include <QProgressBar>
#include <QVBoxLayout>
#include <QXmlStreamReader>

namespace {

const Texts texts("vexo_manualImport.lng");

// What the file says of itself, by attribute name in small letters.
QHash<QString, QString> readKeys(const QString &path)
{
    const ManifestText text = manifestText(path);
    QXmlStreamReader xml(text.bytes);
    // Both elements fill one map, so an attribute name that occurs in Header and in TransportDtls
    // keeps the value read last.
    QHash<QString, QString> keys;
    // atEnd() also turns true on a parse error, so malformed XML ends the loop and is reported by
    // hasError() below; the keys gathered until then are dropped.
    while (!xml.atEnd())
        if (xml.readNext() == QXmlStreamReader::StartElement
            && (sameText(xml.name().toString(), "Header") || sameText(xml.name().toString(), "TransportDtls")))
            for (const QXmlStreamAttribute &attribute : xml.attributes()) {
                const QString name = attribute.name().toString().toLower();
                // An arrival and a departure date both land under "shipdate", the one name that
                // the comparison with SHIP_DATE knows.
                const bool isDate = name.endsWith("arrivaldate") || name.endsWith("departuredate");
                keys.insert(isDate ? "shipdate" : name, strip(attribute.value().toString()));
            }
    if (xml.hasError())
        throw ImportRefusal {"CANT_PARSE_FILE", worded(texts, "CANT_PARSE_FILE", {path, xmlFault(xml, text)})};
    return keys;
}

// False when the file isn't for this manifest, or the user doesn't want it there.
bool CheckImportKeyInfo(const QString &file, const Row &manifest)
{
    QHash<QString, QString> keys;
    try {
        keys = readKeys(file);
    } catch (const ImportRefusal &refusal) {
        // Only a file that can't be read is logged here; the refusals below are just shown.
        Host::instance().data->log(texts.log("FFILE_ERR", refusal.log()), "VEXO", "IMPORT", false);
        MessageDlgC(texts("FFILE_ERR", refusal.text()), mtError);
        return false;
    }
    const auto refuse = [](const QString &why) {
        MessageDlgC(why, mtInformation);
        return false;
    };
    // operator[] gives an empty string for an attribute the file lacks, so a missing submission
    // type is refused like a wrong one.
    if (!sameText(keys["submissiontype"], "A"))
        return refuse(texts("MSG_ONLY_AMEND"));
    if (!sameText(keys["carrier"], manifest.text("SID")))
        return refuse(texts("MSG_CARRIER", keys["carrier"]));
    // Names are in small letters, as readKeys() stores them. The first empty one ends the check,
    // so the comparisons below can count on these four having a value.
    static constexpr std::pair<const char *, const char *> needed[] {
        {"shipdate", "NO_SHIP_DT"}, {"manifestrefno", "NO_REFNO"}, {"iobound", "NO_IOBOUND"}, {"transportmode", "NO_TRANSPORT"}};
    for (const auto &[key, text] : needed)
        if (keys[key].isEmpty())
            return refuse(texts(text));

    const QString mode = manifest.text("TXPRT_MODE");
    const auto differs = [&](const char *key, const QString &own) { return !sameText(keys[key], own); };
    QStringList lines;
    // Where byVehicle() picks the empty text, the reference number isn't compared.
    const char *journey = byVehicle(mode, "VOYAGE", "TRAIN", "FLIGHT", "");
    if (*journey && differs("manifestrefno", manifest.text("MFT_REF_NO")))
        lines << texts(journey);
    if (differs("transportmode", mode))
        lines << texts("TRANSPORT");
    if (differs("iobound", manifest.text("IO_BOUND")))
        lines << texts("IOBOUND");
    // Only the day counts: a time of day in SHIP_DATE makes no difference.
    if (fileDate(keys["shipdate"]) != manifest.toDateTime("SHIP_DATE").date())
        lines << texts("SHIP_DT");
    // Chosen before the vessel is compared: MSG_DIFF_KEY2 introduces a list in which the vessel
    // alone differs, MSG_DIFF_KEY1 one with at least one of the keys above.
    const QString question = texts(lines.isEmpty() ? "MSG_DIFF_KEY2" : "MSG_DIFF_KEY1");
    if (isShip(mode) && isShip(keys["transportmode"])) {
        const QString name = manifest.text("VESSEL_NAME"), id = manifest.text("VESSEL_ID");
        // The manifest's vessel name decides if there is one; the id is compared only without a
        // name. With neither, the vessel in the file is accepted without a question.
        if (!name.isEmpty() ? differs("vesselname", name) : !id.isEmpty() && differs("vesselid", id))
            lines << texts(name.isEmpty() ? "VESSEL_ID" : "VESSEL_NAME");
    }
    return lines.isEmpty()
        || MessageDlgC(question + "\n" + lines.join("\n") + "\n\n" + texts("MSG_CONTINUE"), mtConfirmation, mbYesNo) == mrYes;
}

// Shows how far the import is. It can't be stopped: the manifest is replaced whole or not at all.
class TfrmManual_Import : public QDialog
{
public:
    TfrmManual_Import(const QString &file, QWidget *parent) : QDialog(parent), m_bar(new QProgressBar)
    {
        setObjectName("frmManual_Import");
        setWindowModality(Qt::ApplicationModal);
        setWindowFlag(Qt::WindowCloseButtonHint, false);
        m_bar->setObjectName("ProgressBar_Import");
        auto *title = new QLabel, *name = new QLabel(file);
        title->setObjectName("Label1");
        name->setObjectName("lblFileName");
        name->setWordWrap(true);
        auto *layout = new QVBoxLayout(this);
        for (QWidget *widget : std::initializer_list<QWidget *> {title, name, m_bar})
            layout->addWidget(widget);
        setMinimumWidth(440);
        // Comes last, as the labels and the bar become children of the dialog only when the layout
        // takes them in.
        applyCaptions(this);
    }
    // Escape ends up here, so doing nothing keeps the window open until Manual_import() destroys
    // it.
    void reject() override { }
    void advance(int percent)
    {
        m_bar->setValue(percent); // and paints itself
        // An event handler run in the middle of a transaction could do database work that would
        // become part of it. User input stays queued even outside one.
        if (!Connection::instance().isInTransaction())
            QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    }

private:
    QProgressBar *m_bar;
};

bool Manual_import(const QString &file, const Row &manifest, QWidget *parent)
{
    const QString umr = manifest.text("UMR");
    ImportResult result;
    {
        // Lives only in this block, so the application-modal window is gone before the message
        // boxes below open.
        TfrmManual_Import window(file, parent);
        window.show();
        window.advance(0);
        result =
            ImportFile(file, aVexo_common->GetUsrID(), umr, manifest.text("SID"), [&](int percent) { window.advance(percent); });
    }
    const QString name = QFileInfo(file).fileName();
    const QString entry = result.success ? texts.log("SYS_IMPORT_SUCCES", name, umr) : texts.log("SYS_IMPORT_FAIL", file);
    Host::instance().data->log(entry, "VEXO", "IMPORT", result.success);
    if (result.success) {
        MessageDlgC(texts("MSG_IMPORT_SUCCESS"), mtInformation);
        return true;
    }
    QString faults = faultsOf(result.errorLog, 8).join("\n");
    // The new place is named only if the file has left the old one; a file of that name from an
    // earlier failure isn't mistaken for this one.
    if (const QString moved = failedFilePath(file); !QFile::exists(file) && QFile::exists(moved))
        faults += "\n\n" + texts("FILE_MOVED", moved);
    MessageDlgC(texts("MSG_IMPORT_FAIL") + "\n\n" + faults, mtError);
    return false;
}

}

bool loadFromFile(const QString &umr, QWidget *parent, QString file)
{
    try {
        const MessageKey message {"EMCM01", {umr}};
        if (!aVexo_common->TakeTotalLock(message, false)) {
            MessageDlgC(texts("MSG_LOCKED"), mtInformation);
            return false;
        }
        // Stands after the test above, so a lock that wasn't obtained isn't given back; from here
        // on it covers each return and exception.
        const MessageLock lock(message);
        if (file.isEmpty())
            file = askForFile(parent, texts("CAP_OPEN"), ImportPath, texts("FILTER") + " (*.xml *.XML)");
        if (file.isEmpty())
            return false;
        // Read under the lock and after the file dialog, which may have stood open for long.
        const Row manifest = selectRow("MSG_VEXO", message.where());
        if (!CheckImportKeyInfo(file, manifest))
            return false;
        requireRight(manifest.text("SID"), Right::OpenOrCreate); // it may have been withdrawn meanwhile
        return Manual_import(file, manifest, parent);
    } catch (const Error &error) {
        MessageDlgC(error.text(), mtError);
        return false;
    }
}
