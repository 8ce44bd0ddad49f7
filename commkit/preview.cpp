/*
 * Shows a finished report in a modal window, with a scrolling view of its pages under a toolbar,
 * and sends it from there to a printer or a PDF file. The view's scroll position decides which
 * page is current: the page box moves it, and the view reports back through pageChanged. Printing
 * and saving both end in write(), which runs the report's own print beside a progress display.
 * store() makes the PDF, also where the print dialog names a file. View and window only refer to
 * the report, so it must outlive them; preview() sees to that by returning after the window has
 * closed.
 */
#include "commkit/preview.h"
#include "commkit/captions.h"
#include "commkit/common.h"
#include "commkit/filedialog.h"
#include "commkit/guard.h"
#include "commkit/progress.h"
#include "platform/ui/icons.h"

#include <QAction>
#include <QBuffer>
#include <QDialog>
#include <QDir>
#include <QKeyEvent>
#include <QLabel>
#include <QPainter>
#include <QPdfWriter>
#include <QPrintDialog>
#include <QPrintEngine>
#include <QPrinter>
#include <QPrinterInfo>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QSettings>
#include <QSpinBox>
#include <QStandardPaths>
#include <QToolBar>
#include <QVBoxLayout>
#include <cmath>

std::function<void(const Report &)> previewer;

namespace {

const Texts texts("preview.lng");

constexpr int between = 12; // pixels around pages

// Draws the pages that are in sight, and only those: ten thousand open as fast as one.
class PageView : public QAbstractScrollArea
{
    Q_OBJECT
public:
    explicit PageView(const Report &report) : m_report(report)
    {
        viewport()->setBackgroundRole(QPalette::Dark);
        viewport()->setAutoFillBackground(true);
        setFocusPolicy(Qt::StrongFocus);
    }

    // The page that lies a third of the way down the window, not the one at its top edge. With a
    // step of 1000, a window 900 high and the bar at 800, (800 + 300) / 1000 gives 1, so it is
    // page 2. The limit holds in the space below the last sheet.
    int page() const
    {
        return qMin(m_report.pages(), int((verticalScrollBar()->value() + viewport()->height() / 3) / step()) + 1);
    }
    void showPage(int page) { verticalScrollBar()->setValue(int((page - 1) * step())); }
    void zoom(double factor) // 0: as wide as the window
    {
        // Any factor but 0 ends the fitting, so a later resize keeps the chosen scale.
        m_fits = factor == 0;
        setScale(m_fits ? 0 : qBound(0.25, m_scale * factor, 4.0));
    }

signals:
    void pageChanged(int page);

protected:
    void paintEvent(QPaintEvent *event) override
    {
        QPainter painter(viewport());
        const QSizeF size = m_report.paper() * m_scale;
        // Centred while the sheet is narrower than the window, else one gap from the left and
        // moved by the bar. In a window of 900, a sheet of 800 starts at 50, one of 1000 at 12.
        const double left = qMax((viewport()->width() - size.width()) / 2, double(between)) - horizontalScrollBar()->value();
        const int top = verticalScrollBar()->value();
        // Starts at the first page that can touch the area to be repainted: with a step of 1000
        // and that area beginning at 2500, this is page 3.
        for (int page = int((top + event->rect().top()) / step()) + 1; page <= m_report.pages(); ++page) {
            const QRectF sheet({std::round(left), std::round((page - 1) * step()) + between - top}, size);
            if (sheet.top() > event->rect().bottom())
                break;
            // Clip, offset and scale belong to one sheet; without save and restore they would add
            // up from page to page.
            painter.save();
            painter.fillRect(sheet, Qt::white);
            painter.setClipRect(sheet);
            painter.translate(sheet.topLeft());
            painter.scale(m_scale, m_scale);
            m_report.paint(painter, page);
            painter.restore();
        }
    }
    void resizeEvent(QResizeEvent *) override { setScale(m_fits ? 0 : m_scale); }
    void scrollContentsBy(int, int) override
    {
        // Comes for each move of a bar, whether by wheel, key or page box, so the page number is
        // kept up to date from here.
        viewport()->update();
        emit pageChanged(page());
    }
    void wheelEvent(QWheelEvent *event) override
    {
        if (event->modifiers() & Qt::ControlModifier)
            zoom(event->angleDelta().y() > 0 ? 1.1 : 1 / 1.1);
        else
            QAbstractScrollArea::wheelEvent(event);
    }
    void keyPressEvent(QKeyEvent *event) override
    {
        QScrollBar *bar = verticalScrollBar();
        switch (event->key()) {
        case Qt::Key_Home:
            return bar->setValue(0);
        case Qt::Key_End:
            return bar->setValue(bar->maximum());
        case Qt::Key_Space:
            return bar->triggerAction(QAbstractSlider::SliderPageStepAdd);
        default:
            QAbstractScrollArea::keyPressEvent(event);
        }
    }

private:
    // From the top of one sheet to the top of the next. Painting, page() and showPage() must all
    // use it, or they disagree about where a page is.
    double step() const { return m_report.paper().height() * m_scale + between; }
    void setScale(double scale)
    {
        // The position counted in pages, taken before the scale changes and before a smaller range
        // can cut the value. 1500 at a step of 1000 is 1.5, which becomes 1875 at a step of 1250.
        const double place = verticalScrollBar()->value() / step();
        // Without a scale the sheet fills the width less a gap on both sides, but is enlarged to
        // 1.5 at most.
        m_scale = scale > 0 ? scale : qMin(1.5, (viewport()->width() - 2 * between) / m_report.paper().width());
        const auto share = [](QScrollBar *bar, double whole, int shown) {
            bar->setRange(0, qMax(0, int(whole) - shown));
            bar->setPageStep(shown);
            bar->setSingleStep(40);
        };
        // Each step has one gap in it; the extra one leaves room below the last sheet.
        share(verticalScrollBar(), m_report.pages() * step() + between, viewport()->height());
        share(horizontalScrollBar(), m_report.paper().width() * m_scale + 2 * between, viewport()->width());
        verticalScrollBar()->setValue(int(place * step()));
        viewport()->update();
        // The page in sight can change while the bar's value stays the same, and then no scrolling
        // would report it.
        emit pageChanged(page());
    }

    const Report &m_report;
    double m_scale = 1;
    bool m_fits = true;
};

// Qt leaves the order of the pages to programs. The print server knows it better: it turns the pages after it has chosen the odd
// or even ones, and whole sheets where they are printed on both sides. Qt's dialog hands it the other options in the same list
// of names and values, which has no public name.
void turnAround(QPrinter &printer)
{
    constexpr auto serverOptions = QPrintEngine::PrintEnginePropertyKey(0xfe00);
    // The list is written back whole, so what the dialog has put there is read first and kept.
    const QStringList options = printer.printEngine()->property(serverOptions).toStringList();
    printer.printEngine()->setProperty(serverOptions, options + QStringList {"outputorder", "reverse"});
}

class TfrmPreview : public QDialog
{
public:
    TfrmPreview(const Report &report, QWidget *parent);

private:
    void print();
    void save(const QString &title);
    bool write(QPagedPaintDevice &device, int first = 1, int last = 0);
    void store(const QString &path, int first = 1, int last = 0);

    const Report &m_report;
    PageView *m_view;
    QLabel *m_result;
};

TfrmPreview::TfrmPreview(const Report &report, QWidget *parent)
    : QDialog(parent), m_report(report), m_view(new PageView(report)), m_result(new QLabel)
{
    setObjectName("frmPreview");
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    auto *bar = new QToolBar;
    bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    const auto command = [&](const char *name, const char *picture, const QKeySequence &keys, std::function<void()> run) {
        QAction *action = bar->addAction(icon(picture), QString());
        action->setObjectName(name);
        action->setShortcut(keys);
        connect(action, &QAction::triggered, this, [run] { guarded(run); });
        return action;
    };
    command("actnPrint", "print", QKeySequence::Print, [this] { print(); });
    command("actnSave", "save", QKeySequence::Save, [this] { save(texts("CAP_SAVE")); });
    bar->addSeparator();
    auto *page = named("spnPage", new QSpinBox);
    page->setRange(1, qMax(1, report.pages()));
    page->setSuffix(texts("CAP_OF", report.pages()));
    // Reports a number when it is complete: typing 12 doesn't go to page 1 on the way.
    page->setKeyboardTracking(false);
    bar->addWidget(page);
    connect(page, &QSpinBox::valueChanged, m_view, [this](int to) {
        // Going to the page already in sight would jerk it back to its top.
        if (to != m_view->page())
            m_view->showPage(to);
    });
    connect(m_view, &PageView::pageChanged, page, [page](int now) {
        const QSignalBlocker quiet(page);
        page->setValue(now);
    });
    for (QAction *action : {command("actnZoomOut", "zoom-out", QKeySequence::ZoomOut, [this] { m_view->zoom(1 / 1.25); }),
             command("actnZoomIn", "zoom-in", QKeySequence::ZoomIn, [this] { m_view->zoom(1.25); }),
             command("actnZoomFit", "find", Qt::CTRL | Qt::Key_0, [this] { m_view->zoom(0); })})
        action->setPriority(QAction::LowPriority); // without a text
    m_result->setMargin(6);
    m_result->setTextInteractionFlags(Qt::TextSelectableByMouse);
    bar->addWidget(m_result);

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(bar);
    layout->addWidget(m_view);
    applyCaptions(this);
    setWindowTitle(report.title());
    resize(QSize(900, 1000).boundedTo(screen()->availableSize() - QSize(0, 60)));
    // Home, End and Space then scroll the pages at once instead of going to the page box.
    m_view->setFocus();
}

// A last page of 0 means the report's last. A first page above the last asks for descending order,
// which is why distances are counted without sign: from 10 to 7 makes 4 steps, and page 8 is
// reached with 2 done. False means that the user stopped it.
bool TfrmPreview::write(QPagedPaintDevice &device, int first, int last)
{
    last = last ? last : m_report.pages();
    Progress progress(texts("CAP_WRITING"), qAbs(last - first) + 1);
    return m_report.print(device, first, last, [&](int page) { return progress.reach(qAbs(page - first)); });
}

// Into memory first: a PDF writer doesn't tell that a disk is full.
void TfrmPreview::store(const QString &path, int first, int last)
{
    QBuffer content;
    content.open(QIODevice::WriteOnly);
    {
        // The writer lives in this block only, so it has finished with the buffer before the
        // content is saved. Stopping returns from inside, and a file already at the path stays
        // untouched.
        QPdfWriter writer(&content);
        writer.setTitle(m_report.title());
        writer.setCreator("OVRA");
        if (!write(writer, first, last))
            return m_result->setText(texts("MSG_STOPPED"));
    }
    // The error leaves through save() or print() and arrives at the guarded call around the
    // toolbar command.
    if (const QString reason = saveFile(path, content.data()); !reason.isEmpty())
        throw texts.error("MSG_CANT_SAVE", path, reason);
    m_result->setText(texts("MSG_SAVED", QDir::toNativeSeparators(path)));
}

void TfrmPreview::save(const QString &title)
{
    QSettings settings;
    const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    // Each run of other characters becomes a space, and simplified() joins the spaces: "List
    // 12/34: open" is offered as "List 12 34 open.pdf". With Unicode properties, accented letters
    // count as letters and stay.
    static const QRegularExpression unfit("[^\\w\\-. ]+", QRegularExpression::UseUnicodePropertiesOption);
    const QString name = QString(m_report.title()).replace(unfit, " ").simplified() + ".pdf";
    const QString path =
        askForNewFile(this, title, settings.value("Preview/Folder", documents).toString(), name, texts("CAP_PDF_FILES"));
    if (path.isEmpty())
        return;
    settings.setValue("Preview/Folder", QFileInfo(path).path());
    store(path);
}

void TfrmPreview::print()
{
    QPrinter printer(QPrinter::HighResolution);
    printer.setDocName(m_report.title());
    // Without a printer the report can still be saved; the file dialog bears the reason as its
    // title.
    if (QPrinterInfo::availablePrinterNames().isEmpty()) {
        m_result->setText(texts("CAP_NO_PRINTER"));
        return save(texts("CAP_NO_PRINTER"));
    }
    QPrintDialog dialog(&printer, this);
    dialog.setMinMax(1, m_report.pages());
    dialog.setOption(QAbstractPrintDialog::PrintCurrentPage);
    for (const char *name : {"pagesRadioButton", "pagesLineEdit"}) // Qt 6.4 refuses whatever is entered there
        if (auto *pages = dialog.findChild<QWidget *>(name))
            pages->hide();
    if (dialog.exec() != QDialog::Accepted)
        return;
    int first = 1, last = m_report.pages();
    if (printer.printRange() == QPrinter::CurrentPage)
        first = last = m_view->page();
    else if (printer.printRange() == QPrinter::PageRange)
        first = printer.fromPage(), last = printer.toPage();
    const bool backwards = printer.pageOrder() == QPrinter::LastPageFirst;
    // Output to a file goes through store() like any PDF, and no print server can turn its pages.
    // So they are written in descending order: 2 to 5 becomes 5 to 2. For a printer they go out
    // ascending, and the server is asked to turn them.
    if (const QString file = printer.outputFileName(); !file.isEmpty())
        return backwards ? store(file, last, first) : store(file, first, last);
    printer.setFullPage(true); // the report has margins of its own
    if (backwards)
        turnAround(printer);
    if (!write(printer, first, last))
        m_result->setText(texts("MSG_STOPPED"));
}

}

Report::Section numberedPages(const QString &subject)
{
    // The subject is captured by value, because the footer is drawn long after this function has
    // returned.
    return {.footer = [subject](Report &band, int page) {
        band.rule();
        band.row({{{}, subject, 1, Report::Open}, {{}, texts("CAP_PAGE", page), 0, Report::Open}});
    }};
}

void preview(const Report &report, QWidget *parent)
{
    // Comes before the test hook, so that doesn't get an empty report either, and the window can
    // count on a first page.
    if (!report.pages())
        return;
    if (previewer)
        return previewer(report);
    TfrmPreview(report, parent).exec();
}

#include "preview.moc"
