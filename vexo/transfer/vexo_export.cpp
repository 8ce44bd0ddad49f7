/*
 * Writes the given manifests to XML files in ExportPath, one after another, from a modal window.
 * The window moves from Ready through Exporting to Finished, and setState adapts the controls to
 * each step. ProcessExport runs the loop on the window's own thread and calls exportOne for each
 * manifest, so the events processed in between are what let the user stop it. The locks are
 * members: each is freed once its manifest has been dealt with, and the remaining ones after the
 * loop.
 */
#include "vexo/transfer/vexo_export.h"

#include "commkit/captions.h"
#include "commkit/readingtime.h"
#include "vexo/message/msgstate.h"

#include <QCoreApplication>
#include <QDialogButtonBox>
#include <QElapsedTimer>
#include <QGridLayout>
#include <QPointer>

QPointer<TfrmVexo_Export> frmVexo_Export;

namespace {

const Texts texts("vexo_export.lng");

// Ties the object name of each check box to the part it stands for. The order here is the order of
// the boxes from top to bottom, and a ticked box leaves its part out of the file.
constexpr struct
{
    const char *box;
    Part part;
} boxes[] {{"chkbox_RefDtl", Part::References}, {"chkbox_SupDoc", Part::Documents}, {"chkbox_DC", Part::Permits},
    {"chkbox_Store", Part::Stores}, {"chkbox_HouseFwdr", Part::HouseBills}, {"chkbox_Remarks", Part::Remarks},
    {"chkbox_Trmnl", Part::Terminals}};

QString FormatOrdinal(int number)
{
    // Numbers with a tens digit of 1 take the general ending: 112 gives 112 / 10 % 10 = 1, so last
    // is 0 and STR_TH is used, while 22 gives last = 2 and STR_ND.
    const int last = number / 10 % 10 == 1 ? 0 : number % 10;
    return texts(last == 1 ? "STR_ST" : last == 2 ? "STR_ND" : last == 3 ? "STR_RD" : "STR_TH", number);
}

void log(const QString &text, bool success)
{
    Host::instance().data->log(text, "VEXO", "EXPORT", success);
}

}

void exportManifests(const QStringList &umrs, QWidget *parent)
{
    if (frmVexo_Export)
        return frmVexo_Export->raise();
    TfrmVexo_Export window(umrs, parent);
    frmVexo_Export = &window;
    window.exec();
}

static QList<MessageKey> manifests(const QStringList &umrs)
{
    QList<MessageKey> keys;
    for (const QString &umr : umrs)
        keys << MessageKey {"EMCM01", {umr}};
    return keys;
}

TfrmVexo_Export::TfrmVexo_Export(const QStringList &umrs, QWidget *parent)
    : QDialog(parent), m_umrs(umrs), m_locks(manifests(umrs), false)
{
    setObjectName("frmVexo_Export");
    setWindowModality(Qt::ApplicationModal);
    const auto wrapped = [](const char *name) {
        auto *label = named(name, new QLabel);
        label->setWordWrap(true);
        return label;
    };
    rchDesc = wrapped("rchDesc");

    pnlChkBox = named("pnlChkBox", new QWidget);
    auto *choices = new QGridLayout(pnlChkBox);
    choices->setContentsMargins({});
    for (const auto &[name, part] : boxes) {
        m_boxes.append({named(name, new QCheckBox), part});
        // The size after appending, less one, is the row: the first box lands in row 0. The two
        // buttons below use the full size, which is the row after the last box.
        choices->addWidget(m_boxes.last().first, int(m_boxes.size()) - 1, 0, 1, 3);
    }
    const auto tickAll = [&](const char *name, bool tick, int column) {
        auto *button = named(name, new QPushButton);
        // Otherwise the button would become the default one while it has the focus, and Enter
        // would press it instead of OK.
        button->setAutoDefault(false);
        choices->addWidget(button, int(m_boxes.size()), column);
        // Captures tick by value, since the click comes long after the constructor's locals are
        // gone.
        connect(button, &QPushButton::clicked, this, [this, tick] {
            for (const auto &[box, part] : m_boxes)
                box->setChecked(tick);
        });
    };
    tickAll("btnSelectAll", true, 0);
    tickAll("btnDeselectAll", false, 1);
    choices->setColumnStretch(2, 1);

    auto *result = new QGridLayout;
    lblProcess = wrapped("lblProcess");
    lblUMR = named("lblUMR", new QLabel);
    lblExportedFile = wrapped("lblExportedFile");
    lblExportedFile->setTextInteractionFlags(Qt::TextSelectableByMouse);
    ProgressBar1 = named("ProgressBar1", new QProgressBar);
    result->addWidget(lblProcess, 0, 0, 1, 6);
    result->addWidget(lblUMR, 1, 0, 1, 6);
    result->addWidget(lblExportedFile, 2, 0, 1, 6);
    result->addWidget(ProgressBar1, 3, 0, 1, 6);
    int column = 0;
    for (const auto &[title, name, label] : {std::tuple("Label3", "lblTotal", &lblTotal),
             std::tuple("Label4", "lblSuccess", &lblSuccess), std::tuple("Label5", "lblFail", &lblFail)}) {
        result->addWidget(named(title, new QLabel), 4, column++);
        // Stores the new label in the member that the tuple points to. Titles take columns 0, 2
        // and 4 and numbers 1, 3 and 5, which alone stretch; hence the span of 6 above.
        result->addWidget(*label = named(name, new QLabel), 4, column++);
        result->setColumnStretch(column - 1, 1);
        count(*label, 0);
    }
    count(lblTotal, int(m_umrs.size()));

    auto *buttons = new QDialogButtonBox;
    btnOK = named("btnOK", buttons->addButton("", QDialogButtonBox::AcceptRole));
    btnCancel = named("btnCancel", buttons->addButton("", QDialogButtonBox::RejectRole));
    btnOK->setDefault(true);
    connect(btnOK, &QPushButton::clicked, this, &TfrmVexo_Export::ProcessExport);
    connect(btnCancel, &QPushButton::clicked, this, &TfrmVexo_Export::reject);

    auto *layout = new QVBoxLayout(this);
    layout->addWidget(rchDesc);
    layout->addWidget(pnlChkBox);
    layout->addSpacing(8);
    layout->addLayout(result);
    layout->addStretch(1);
    layout->addWidget(buttons);
    setMinimumWidth(520);
    applyCaptions(this);
    FormatDescription(texts("CAP_DESC"), texts("ARG_DESC"));
    setState(State::Ready);
}

// The marks are ranges "start,length|start,length" of the text that stand out.
void TfrmVexo_Export::FormatDescription(const QString &text, const QString &marks)
{
    // For "Leave out parts" with the marks "6,3|0,5", the first gives "Leave " and a bold "out",
    // and shown becomes 9; the second starts before 9 and is dropped. Marks must therefore ascend
    // without overlapping. A mark that isn't numeric has length 0 and is skipped.
    QString rich;
    qsizetype shown = 0;
    for (const QString &mark : marks.split('|'))
        if (const qsizetype from = mark.section(',', 0, 0).toInt(), length = mark.section(',', 1, 1).toInt();
            length > 0 && from >= shown) {
            // Escaped piece by piece, because the marks count characters of the plain text and
            // escaping would shift them.
            rich += text.mid(shown, from - shown).toHtmlEscaped() + "<b>" + text.mid(from, length).toHtmlEscaped() + "</b>";
            shown = from + length;
        }
    rchDesc->setText(rich + text.mid(shown).toHtmlEscaped());
}

void TfrmVexo_Export::setState(State state)
{
    m_state = state;
    ProgressBar1->setVisible(state == State::Exporting);
    if (state == State::Exporting) { // before OK is disabled: a second Enter shall not meet Cancel
        ProgressBar1->setFocus();
        btnCancel->setAutoDefault(false);
    }
    pnlChkBox->setEnabled(state == State::Ready);
    pnlChkBox->setVisible(state != State::Finished);
    // Outside an export an empty label is hidden, so the texts must be set before the state
    // changes.
    for (QLabel *label : {lblProcess, lblUMR, lblExportedFile})
        label->setVisible(state == State::Exporting || !label->text().isEmpty());
    btnOK->setEnabled(state == State::Ready);
    btnOK->setVisible(state != State::Finished);
    if (state != State::Ready)
        btnCancel->setText(texts(state == State::Exporting ? "CAP_CANCEL" : "CAP_CLOSE"));
    if (state == State::Finished) {
        // Lets the layout take in what was just hidden, so that adjustSize() shrinks the window to
        // what is left.
        layout()->activate();
        adjustSize();
        // A stop has disabled it in reject(), and now it is needed to close the window.
        btnCancel->setEnabled(true);
        btnCancel->setDefault(true);
        btnCancel->setFocus();
        new ReadingTime(this);
    }
}

void TfrmVexo_Export::reject()
{
    // Escape and the title bar's close button arrive here as well, so during an export they stop
    // it instead of closing the window under the running loop.
    if (m_state != State::Exporting)
        return QDialog::reject();
    m_stop = true; // the manifest in progress is finished first
    btnCancel->setEnabled(false);
}

void TfrmVexo_Export::ProcessExport()
{
    setState(State::Exporting);
    int exported = 0, failed = 0;
    QStringList problems;
    // Without a folder the loop is skipped: nothing counts as failed, and all manifests are
    // reported as left.
    const bool hasFolder = !ExportPath.isEmpty() && makeFolder(ExportPath);
    if (!hasFolder) {
        log(texts.log("LOG_ERR_EXPORT", QString(), ExportPath), false);
        problems << texts("ERR_FOLDER", ExportPath);
    }
    for (int i = 0; i < m_umrs.size() && hasFolder && !m_stop; ++i) {
        const QString &umr = m_umrs.at(i);
        lblUMR->setText(texts("CAP_UMR", umr));
        lblProcess->setText(texts("CAP_PROCESS", FormatOrdinal(i + 1)));
        try {
            // False adds 0, so a manifest that the user passed over is neither a success nor a
            // failure.
            exported += exportOne(umr);
        } catch (const Error &error) {
            ++failed;
            problems << umr + ": " + error.text();
            log(texts.log("LOG_EXPORT_FAIL", umr, error.log()), false);
        }
        count(lblSuccess, exported);
        count(lblFail, failed);
        // Freed after a failure too, so others needn't wait for the rest of the list.
        m_locks.free({"EMCM01", {umr}});
        QCoreApplication::processEvents();
    }
    // Covers the manifests that the loop didn't reach, after a stop or for want of a folder.
    m_locks.freeAll();
    // Of 5 manifests with 3 exported, 1 failed and 1 passed over, 1 is left. Those not reached
    // after a stop are counted here as well.
    const int left = int(m_umrs.size()) - exported - failed;
    lblProcess->setText(left ? texts("CAP_PROCESSED", left) : texts("CAP_ALL_PROCESSED"));
    lblUMR->clear();
    lblExportedFile->setText(exported ? texts("CAP_FOLDER", ExportPath) : QString());
    // Escaping comes first, or the line breaks added for the label would be escaped and shown as
    // text.
    rchDesc->setText(problems.join("\n").toHtmlEscaped().replace("\n", "<br>"));
    rchDesc->setVisible(!problems.isEmpty());
    setState(State::Finished);
}

bool TfrmVexo_Export::exportOne(const QString &umr)
{
    // A manifest whose lock isn't held fails here, before it is read, and the loop goes on with
    // the next.
    if (!m_locks.contains({"EMCM01", {umr}}))
        throw texts.error("ERR_IN_USE");
    const Row manifest = selectRow("MSG_VEXO", {{"UMR", umr}});
    requireRight(manifest.text("SID"), Right::OpenOrCreate);
    QString name = umr + "-" + manifest.text("SEQUENCE") + ".xml";
    if (QFile::exists(ExportPath + name)) {
        // The answer may be the same name, which then replaces the existing file.
        name = askExportName(name, this);
        if (name.isEmpty())
            return false;
    }
    const QString file = ExportPath + name;
    lblExportedFile->setText(file);
    ManifestXml order {.umr = umr};
    for (const auto &[box, part] : m_boxes)
        if (box->isChecked())
            order.leftOut << part;
    QElapsedTimer painted;
    painted.start();
    ProgressBar1->setValue(0);
    // Holds references to locals of this function, which is fine as long as it is called only
    // while manifestXml runs below.
    order.progress = [&](int done, int total) {
        // Repaints at most every 50 ms, as processing events for each step would slow the writing;
        // the last step, done == total, is shown in any case.
        if (done < total && painted.elapsed() < 50)
            return;
        // Set before the value, because a progress bar ignores a value above its maximum.
        ProgressBar1->setMaximum(total);
        ProgressBar1->setValue(done);
        QCoreApplication::processEvents(); // only Stop is enabled
        painted.restart();
    };
    // The file that is there stays whole until the new one is.
    if (const QString reason = saveFile(file, manifestXml(order)); !reason.isEmpty())
        throw texts.error("ERR_WRITE", file, reason);
    log(texts.log("LOG_EXPORT_SUCCESS", umr, file), true);
    return true;
}
