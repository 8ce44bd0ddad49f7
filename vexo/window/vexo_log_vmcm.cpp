/*
 * Shows the findings of a validation run as a tree in a dock widget and leads the user from a
 * finding to its place. The table of windows ties a message type to its object names, its file and
 * the pointer to its open log, which the constructor sets and closeEvent() clears. setFindings()
 * feeds the model, the tree and the title; load() goes through it too, while save() and print()
 * read the model. Activating a row emits locate() for the editor to act on.
 */
#include "vexo/window/vexo_log_vmcm.h"
#include "commkit/captions.h"
#include "commkit/common.h"
#include "commkit/preview.h"
#include "platform/ui/icons.h"
#include "vexo/window/findingsmodel.h"

#include <QAction>
#include <QFile>
#include <QHBoxLayout>
#include <QLabel>
#include <QToolButton>
#include <QTreeView>

QPointer<ValidationLog> frmLogvmcm, frmLogvmmt, frmLogvmma, frmLogvmci, frmLogvmack, frmlogvmqr;

namespace {

const Texts texts("vexo_log_vmcm.lng");

struct LogWindow
{
    const char *type, *form, *tree, *file; // the file may be empty
    // A reference to the global pointer itself, so an assignment through this constant table
    // changes what other modules see.
    QPointer<ValidationLog> &open;
};
const LogWindow windows[] {
    {"EMCM01", "frmLogvmcm", "trvwVMErr", "validLog", frmLogvmcm},
    {"EMMT01", "frmLogvmmt", "trvwVMMTErr", "validLogMT", frmLogvmmt},
    {"EMDL01", "frmLogvmma", "trvwVMMAErr", "", frmLogvmma},
    {"EMCI01", "frmLogvmci", "trvwVMCIErr", "", frmLogvmci},
    {"EMDR01", "frmLogvmack", "trvwVMACKErr", "", frmLogvmack},
    {"EMQR01", "frmlogvmqr", "trvwVMQRErr", "", frmlogvmqr},
};

const LogWindow &windowOf(const QString &messageType)
{
    // The type must be one of the table's, as the row found is dereferenced at once.
    return *std::find_if(
        std::begin(windows), std::end(windows), [&](const LogWindow &one) { return messageType == QLatin1String(one.type); });
}

constexpr int manyFindings = 2000; // opening more at once would only bury the user

}

ValidationLog::ValidationLog(const QString &messageType, const QString &reference, QWidget *editor)
    : QDockWidget(editor), m_type(messageType), m_reference(reference), m_model(new FindingsModel(this)), m_tree(new QTreeView),
      m_title(new QLabel)
{
    const LogWindow &window = windowOf(messageType);
    setObjectName(window.form);
    // Closing destroys the log, so showing the findings again takes a new object.
    setAttribute(Qt::WA_DeleteOnClose);
    window.open = this;

    m_tree->setObjectName(window.tree);
    m_tree->setModel(m_model);
    m_tree->setHeaderHidden(true);
    m_tree->setUniformRowHeights(true);
    // With this policy the context menu consists of the tree's own actions, which is why
    // menuItem() adds them to m_tree.
    m_tree->setContextMenuPolicy(Qt::ActionsContextMenu);
    setWidget(m_tree);
    setFocusProxy(m_tree);
    connect(m_tree, &QTreeView::activated, this, &ValidationLog::go);

    const auto menuItem = [&](const char *name, auto slot) {
        auto *action = named(name, new QAction(m_tree));
        m_tree->addAction(action);
        connect(action, &QAction::triggered, this, slot);
    };
    menuItem("ExpandAll1", [this] { m_tree->expandAll(); });
    menuItem("CollapseAll1", [this] { m_tree->collapseAll(); });
    menuItem("Print1", [this] { print(); });

    // One line in place of a title bar: the log has little height.
    auto *bar = new QWidget;
    auto *line = new QHBoxLayout(bar);
    line->setContentsMargins(8, 2, 2, 2);
    line->setSpacing(0);
    line->addWidget(m_title, 1);
    const auto button = [&](const char *name, const QIcon &icon, auto slot) {
        auto *button = named(name, new QToolButton);
        button->setIcon(icon);
        button->setAutoRaise(true);
        line->addWidget(button);
        connect(button, &QToolButton::clicked, this, slot);
        return button;
    };
    button("btnPrint", icon("print"), [this] { print(); });
    m_float = button("btnUp", icon("undock"), [this] { setFloating(true); });
    m_dock = button("btnDown", icon("dock"), [this] { setFloating(false); });
    button("btnClose", icon("close"), [this] { close(); });
    setTitleBarWidget(bar);
    m_dock->setEnabled(false);
    // Keeps the two buttons opposite to each other, also when the user drags the window. A log
    // without findings tries its file when it is docked again; for a kind without a file load()
    // just returns false.
    connect(this, &QDockWidget::topLevelChanged, this, [this](bool floating) {
        m_float->setEnabled(!floating);
        m_dock->setEnabled(floating);
        if (!floating && m_model->findings().isEmpty())
            load();
    });

    // The kinds share one set of captions, though their object names differ.
    applyCaptions(this, "frmLogvmcm");
    setTitle();
}

void ValidationLog::closeEvent(QCloseEvent *event)
{
    windowOf(m_type).open = nullptr; // the next run may open its log before this one is freed
    QDockWidget::closeEvent(event);
}

void ValidationLog::setTitle()
{
    const int faults = m_model->faults();
    const QString title = faults == 1 ? texts("TITLE_ONE", m_reference) : texts("TITLE", m_reference, faults);
    m_title->setText(title);
    setWindowTitle(title);
}

void ValidationLog::setFindings(const QList<Finding> &findings)
{
    m_model->setFindings(findings);
    if (findings.size() <= manyFindings)
        m_tree->expandAll();
    // Follows the first child down to a row without children. An empty model gives an invalid
    // index with a row count of 0, so the loop ends at once.
    QModelIndex first = m_model->index(0, 0);
    while (m_model->rowCount(first) > 0)
        first = m_model->index(0, 0, first);
    m_tree->setCurrentIndex(first); // Enter leads to the first fault
    setTitle();
}

void ValidationLog::rename(FieldPlace list, const QString &from, const QString &to)
{
    m_model->rename(list, from, to);
}

void ValidationLog::go(const QModelIndex &index)
{
    const TNodePosData position = m_model->finding(index).position;
    // A row leads somewhere if its L0 is 0 or more or it names a Control. The position is copied
    // because the index may no longer be valid when the event loop gets to it; if the log is
    // destroyed before that, the call is dropped.
    if (position.L0 >= 0 || !position.Control.isEmpty())
        QMetaObject::invokeMethod(
            this, [this, position] { emit locate(position); }, Qt::QueuedConnection);
}

static QString fileOf(const QString &messageType)
{
    const QString name = windowOf(messageType).file;
    // An empty name stays empty, so that callers can tell it from a path. With the folder in front
    // it would look like a file.
    return name.isEmpty() ? name : LocalPath + name;
}

void ValidationLog::forget(const QString &messageType)
{
    // Searches by itself instead of calling windowOf(), which needs a type that is in the table.
    for (const LogWindow &one : windows) // messages of customs have none
        if (messageType == QLatin1String(one.type) && *one.file)
            QFile::remove(LocalPath + one.file);
}

bool ValidationLog::save() const
{
    const QString file = fileOf(m_type);
    return !file.isEmpty() && saveFile(file, ValidationResult {.findings = m_model->findings()}.log().toUtf8()).isEmpty();
}

bool ValidationLog::load()
{
    QFile log(fileOf(m_type));
    if (log.fileName().isEmpty() || !log.open(QIODevice::ReadOnly))
        return false;
    QList<Finding> findings;
    for (const QString &line : QString::fromUtf8(log.readAll()).split('\n')) {
        Finding finding;
        // Leading tabs are the depth: two tabs and "Text" become depth 2 with the text "Text".
        while (finding.depth < line.size() && line.at(finding.depth) == '\t')
            ++finding.depth;
        finding.text = line.mid(finding.depth);
        findings << finding;
    }
    // Two lines that each end in a line break split into three parts, the last one empty. An empty
    // file gives a single empty part, so there is something to remove here too.
    findings.removeLast(); // behind the last line's end
    setFindings(findings);
    return true;
}

void ValidationLog::print()
{
    Report report(m_title->text());
    report.section(numberedPages(m_title->text()));
    report.row({{{}, m_title->text(), 1, Report::Open | Report::Heading}});
    // An empty cell of depth * 0.04 goes before the text, 0.12 at depth 3, so that the nesting of
    // the tree shows on paper.
    for (const Finding &finding : m_model->findings())
        report.row({{{}, {}, finding.depth * 0.04, Report::Open}, {{}, finding.text, 1, Report::Open}});
    preview(report, this);
}
