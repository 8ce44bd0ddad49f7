/*
 * Turns rows of cells into A4 pages and paints, prints or reads them afterwards. A row is broken
 * into lines at once, but waits until setWaiting() knows what has to stay with it and whether the
 * page has room; turn() then ends the page and begins the next with header, footer and open
 * frames. A page is kept as words, rules and shades in pixels of 1/96 inch, so its breaks are the
 * same on each device. What reads pages closes the last one first, and a row that is added after
 * that begins a new page.
 */
#include "platform/ui/report.h"

#include <QGlyphRun>
#include <QPagedPaintDevice>
#include <QPageLayout>
#include <QPainter>
#include <QTextBoundaryFinder>
#include <QTextLayout>
#include <QVarLengthArray>
#include <cmath>

namespace {

// A look's size and weight in one number.
using Style = int;
// The index is a style divided by two: the size of the letters and the height of their line.
constexpr struct
{
    int pixels, line;
} sizes[] {{13, 16}, {16, 21}, {19, 25}};

// The lowest bit is the weight, the rest the size. Headings and titles are bold in any case: Bold
// alone gives 1, Heading 1 * 2 + 1 = 3, and Title, which goes before Heading, 5.
constexpr Style styleOf(unsigned look)
{
    const int size = look & Report::Title ? 2 : look & Report::Heading ? 1 : 0;
    return size * 2 + (look & (Report::Bold | Report::Heading | Report::Title) ? 1 : 0);
}
constexpr Style captionStyle = styleOf(Report::Bold);

int lineHeight(Style style)
{
    return sizes[style / 2].line;
}

QFont fontOf(Style style, int pixels)
{
    QFont font;
    font.setFamilies({"Liberation Sans", "Noto Sans CJK TC"});
    font.setBold(style & 1);
    font.setPixelSize(pixels);
    font.setKerning(false); // texts are as wide as their letters
    // Hinting would fit letters to whole pixels, and widths measured at 1000 pixels could no
    // longer be scaled down to 13.
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}

// The widths of a typeface's letters in parts of its size, each measured once.
class Letters
{
public:
    // A width of -1 isn't measured yet. Letters below 0x250 have their place in the list, all
    // others are looked up in the hash.
    explicit Letters(Style face) : m_metrics(fontOf(face, 1000)) { m_common.fill(-1, 0x250); }

    double width(const QString &text)
    {
        double sum = 0;
        for (qsizetype i = 0; i < text.size(); ++i) {
            const char16_t c = text.at(i).unicode();
            if (c < 0x250) {
                float &known = m_common[c];
                if (known < 0)
                    known = float(m_metrics.horizontalAdvance(text.at(i)) / 1000);
                // Both halves of a surrogate pair are one letter: i++ passes over the second. Half
                // a pair on its own is measured like any other character.
                sum += known;
            } else if (const bool pair = QChar::isHighSurrogate(c) && i + 1 < text.size(); pair) {
                sum += rare(text.mid(i++, 2));
            } else {
                sum += rare(text.at(i));
            }
        }
        return sum;
    }

private:
    double rare(const QString &letter)
    {
        const auto known = m_rare.constFind(letter);
        return known != m_rare.constEnd() ? *known : *m_rare.insert(letter, m_metrics.horizontalAdvance(letter) / 1000);
    }
    QFontMetricsF m_metrics;
    QList<float> m_common;
    QHash<QString, double> m_rare;
};

// One measurement serves all sizes: style 3 takes the bold face and 16 pixels, so a letter half as
// wide as its size counts 8. The faces are made at the first call, as fonts need a running
// application.
double widthOf(const QString &text, Style style)
{
    static Letters faces[] {Letters(0), Letters(1)};
    return faces[style % 2].width(text) * sizes[style / 2].pixels;
}

struct Line
{
    QString text;
    Style style;
    double width;
};

// The lines of a text that is at most so wide; a word that is wider breaks anywhere.
void wrap(const QString &text, Style style, double room, std::vector<Line> &lines)
{
    // Most short texts end here, without a search for places to break; blanks at their end stay.
    if (const double width = widthOf(text, style); width <= room && !text.contains('\n')) {
        lines.push_back({text, style, width});
        return;
    }
    for (const QString &paragraph : text.split('\n')) {
        qsizetype from = 0;
        // Runs at least once, so an empty paragraph still gives a line: "a\n\nb" takes three.
        do {
            qsizetype end = paragraph.size();
            if (widthOf(paragraph.mid(from), style) > room) {
                end = from;
                // Breaks between words come first. Only when not even the first piece fits does
                // end still equal from, and the search starts again letter by letter.
                for (const auto unit : {QTextBoundaryFinder::Line, QTextBoundaryFinder::Grapheme}) {
                    if (end > from)
                        break;
                    QTextBoundaryFinder finder(unit, paragraph);
                    finder.setPosition(from);
                    // At the end of the paragraph the finder returns -1, which ends the loop, too.
                    for (qsizetype next = finder.toNextBoundary(); next > from; next = finder.toNextBoundary()) {
                        // Blanks at a break don't count, as they are cut off below; otherwise a
                        // word that just fits would move to the next line.
                        if (widthOf(paragraph.mid(from, next - from).trimmed(), style) > room)
                            break;
                        end = next;
                    }
                }
                // Without at least one step forward the outer loop would never end.
                end = qMax(end, from + 1); // even where no letter fits
            }
            QString line = paragraph.mid(from, end - from);
            while (line.endsWith(' '))
                line.chop(1);
            lines.push_back({line, style, widthOf(line, style)});
            from = end;
        } while (from < paragraph.size());
    }
}

// Places are on the paper, margins included, so that painting needs nothing of the layout's state.
struct Page
{
    struct Word
    {
        float x, baseline;
        Style style;
        QString text;
    };
    struct Rule
    {
        float x, y, length;
        bool upright;
    };
    std::vector<Word> words;
    std::vector<Rule> rules;
    std::vector<QRectF> shades;

    // What was added since moves down, as a footer does once its height is known.
    struct Mark
    {
        // The lists only grow while a page is written, so their lengths tell what came later.
        size_t words, rules, shades;
    };
    Mark mark() const { return {words.size(), rules.size(), shades.size()}; }
    void move(const Mark &from, double down)
    {
        for (size_t i = from.words; i < words.size(); ++i)
            words[i].baseline += float(down);
        for (size_t i = from.rules; i < rules.size(); ++i)
            rules[i].y += float(down);
        for (size_t i = from.shades; i < shades.size(); ++i)
            shades[i].translate(0, down);
    }
};

// An inch has 96 pixels and 25.4 millimetres: a sheet 210 millimetres wide has about 794.
constexpr double pixelsPerMillimetre = 96 / 25.4;
constexpr double side = 4, above = 2, below = 3; // between a box and its text
// Each frame moves its rows in by this much: with two around it a row begins at 24, and the
// frames' left sides stand at 0 and 12.
constexpr double frameWidth = 12;
constexpr int keptWhole = 6; // lines of a row that doesn't break

// The same text in the same font is laid out once for all pages.
const QList<QGlyphRun> &glyphs(const Page::Word &word)
{
    static QHash<std::pair<Style, QString>, QList<QGlyphRun>> known;
    // Emptied before the reference is taken, never after. What is returned holds only until the
    // next call, which may clear or rearrange the hash.
    if (known.size() > 20000)
        known.clear();
    QList<QGlyphRun> &runs = known[{word.style, word.text}];
    if (runs.isEmpty()) {
        QTextLayout layout(word.text, fontOf(word.style, sizes[word.style / 2].pixels));
        layout.beginLayout();
        const QTextLine line = layout.createLine();
        layout.endLayout();
        runs = layout.glyphRuns();
        // The layout counts from the top of the line, while paint() passes the baseline: the
        // ascent between them is taken off here.
        for (QGlyphRun &run : runs) { // from the baseline
            QList<QPointF> places = run.positions();
            for (QPointF &place : places)
                place.ry() -= line.ascent();
            run.setPositions(places);
        }
    }
    return runs;
}

}

struct Report::Pages
{
    Report &report;
    const QString title;
    const bool landscape;
    QSizeF paper;
    QRectF area; // within the margins
    Section section;
    int number = 1; // of the page as its section counts
    std::vector<Page> pages;

    bool open = false; // the last page takes rows
    bool band = false; // a header or footer is being written
    // The next row begins at y. Rows may stand from top, below header and overleaf lines, to
    // bottom, above the footer.
    double y = 0, top = 0, bottom = 0; // in the area
    // From where to where that edge runs, and at which height; -1 if there is none to share.
    double ruledFrom = 0, ruledTo = 0, ruledAt = -1; // the last row's lower edge
    struct Frame
    {
        double from; // on this page
        QString overleaf;
        // Set by closeFrame() once the frame has drawn something; only then does its overleaf text
        // appear on the next page.
        bool begun = false; // on a page before
    };
    QList<Frame> frames;

    struct Box
    {
        double x, width;
        // Moves on as lines are written: after a page break the box goes on from here.
        size_t next, end; // its lines
        // Lines before this index belong to the caption, the others to the text.
        size_t captions;
    };
    struct Row
    {
        QList<Cell> cells;
        // The number of frames around it when it was added, which may be fewer than when it is
        // written.
        qsizetype depth;
        std::vector<Line> lines = {};
        QVarLengthArray<Box, 12> boxes = {};
        double height = 0; // of the lines that are left
    };
    std::vector<Row> waiting; // headings, for the row that follows

    Page &page() { return pages.back(); }

    void rule(double x, double at, double length, bool upright)
    {
        page().rules.push_back({float(area.x() + x), float(area.y() + at), float(length), upright});
    }

    void begin()
    {
        pages.emplace_back();
        open = true;
        y = 0;
        bottom = area.height();
        ruledAt = -1;
        const Band header = section.header, footer = section.footer;
        write(header);
        // The footer's height shows only when it is written, so it is written below the header
        // first and then moved. In an area 1000 high, with a header to 50 and a footer from there
        // to 80, it moves down by 920, and bottom becomes 970.
        const double after = y;
        const Page::Mark mark = page().mark();
        write(footer);
        page().move(mark, bottom - y);
        bottom -= y - after;
        y = after;
        // A copy, because write() empties frames while it runs.
        const QList<Frame> around = frames;
        for (const Frame &frame : around)
            if (frame.begun && !frame.overleaf.isEmpty())
                write([&](Report &band, int) { band.row({{{}, frame.overleaf, 1, Bold | Shaded}}); });
        top = y;
        // The footer's edges have moved away: a row that met their old height would leave out its
        // upper edge.
        ruledAt = -1;
        // Header and footer have had their number; from here on it is that of the page to come.
        ++number;
        for (Frame &frame : frames)
            frame.from = y;
        // closeFrame() draws only the sides and the lower edge, so frames that go on get their
        // upper one here.
        if (!frames.isEmpty())
            rule(0, y, area.width(), false);
    }

    void write(const Band &part)
    {
        if (!part)
            return;
        // A header or footer uses the same Report as the rows. The body's frames would indent it,
        // and the body's waiting headings would end up in it, so both are put aside until it is
        // done.
        auto outer = std::pair(std::exchange(frames, {}), std::exchange(waiting, {}));
        band = true;
        part(report, number);
        // Headings of its own that still wait must be written before the body's are back.
        setWaiting();
        band = false;
        std::tie(frames, waiting) = std::move(outer);
    }

    void end()
    {
        // The frames stay in the list, as begin() takes them up again on the next page.
        for (qsizetype i = 0; i < frames.size(); ++i)
            closeFrame(i);
        open = false;
    }

    void closeFrame(qsizetype at)
    {
        const double x = double(at) * frameWidth, from = frames.at(at).from;
        // A frame in which nothing was written on this page gets no lines and doesn't count as
        // begun.
        if (y > from) {
            rule(x, from, y - from, true);
            rule(area.width(), from, y - from, true);
            rule(x, y, area.width() - x, false);
            frames[at].begun = true;
        }
    }

    void finish()
    {
        setWaiting();
        if (open)
            end();
    }

    // Places boxes and breaks their texts into lines.
    void arrange(Row &row) const
    {
        // Cells with a width share what the others leave, in proportion. In 700 pixels, a cell
        // without one whose text needs 100 leaves 600, which shares of 1 and 2 divide into 200 and
        // 400.
        const double left = double(row.depth) * frameWidth, most = mostOfOne(row.cells, area.width() - left);
        const auto own = [&](const Cell &cell) { return qMin(natural(cell), most); };
        double free = area.width() - left, shares = 0;
        for (const Cell &cell : row.cells)
            if (cell.width > 0)
                shares += cell.width;
            else
                free -= own(cell);
        double x = left, share = 0;
        for (const Cell &cell : row.cells) {
            // Calculated from the sums so far, exactly as the end of the box before: rounding
            // leaves no gap and no overlap.
            const double from = std::round(x + (shares > 0 ? free * share / shares : 0));
            if (cell.width > 0)
                share += cell.width;
            else
                x += own(cell);
            const double to = std::round(x + (shares > 0 ? free * share / shares : 0));
            const size_t first = row.lines.size();
            const double room = to - from - 2 * side;
            if (!cell.caption.isEmpty())
                wrap(cell.caption, captionStyle, room, row.lines);
            const size_t captions = row.lines.size();
            wrap(cell.text, styleOf(cell.look), room - tickWidth(cell), row.lines);
            row.boxes.append({from, to - from, first, row.lines.size(), captions});
        }
        measure(row);
    }

    // How wide a cell may be that is as wide as its text: each of the others keeps at least half of its place.
    static double mostOfOne(const QList<Cell> &cells, double room)
    {
        QVarLengthArray<double, 12> widths;
        for (const Cell &cell : cells)
            if (cell.width == 0)
                widths.append(natural(cell));
        // Of three cells in 600 pixels one has a share: 300 * 1 / 3 = 100 are kept for it, and 500
        // are left for the two others.
        room -= room / 2 * double(cells.size() - widths.size()) / double(cells.size());
        std::sort(widths.begin(), widths.end());
        double most = room;
        for (qsizetype i = 0; i < widths.size(); ++i) {
            // The narrowest come first, and what they don't need goes to the wider. With 500 for
            // texts of 100 and 450, the first is below 250 and leaves 400, which is then the most
            // for the second.
            most = room / double(widths.size() - i);
            if (widths[i] > most)
                break;
            room -= widths[i];
        }
        return most;
    }

    // As far as setText() moves the text in behind a tick box; both must change together.
    static double tickWidth(const Cell &cell) { return cell.look & (Tick | Ticked) ? 20 : 0; }

    static double natural(const Cell &cell)
    {
        const double text = widthOf(cell.text, styleOf(cell.look)) + tickWidth(cell);
        // Rounded up and with a pixel to spare, so that a text that should just fit doesn't break:
        // 50.2 gives 60, of which 52 are room.
        return std::ceil(qMax(text, widthOf(cell.caption, captionStyle))) + 2 * side + 1;
    }

    static void measure(Row &row)
    {
        // Counts only lines not yet written, so it gives the height of the rest after a page
        // break. Two lines of 16 make 37.
        row.height = 0;
        for (const Box &box : row.boxes) {
            double height = above + below;
            for (size_t i = box.next; i < box.end; ++i)
                height += lineHeight(row.lines[i].style);
            row.height = qMax(row.height, height);
        }
    }

    // Writes the lines that fit into the height; true when none are left.
    bool set(Row &row, double height)
    {
        bool done = true;
        double boxed = -1; // where a row of neighbouring boxes begins
        // The row above has drawn this edge already. The heights may be compared exactly, as y was
        // reached by the same addition. It is decided before the loop, which changes these values.
        const bool covered = ruledAt == y && ruledFrom <= row.boxes.first().x;
        for (qsizetype i = 0; i < row.boxes.size(); ++i) {
            Box &box = row.boxes[i];
            const unsigned look = row.cells.at(i).look;
            const double right = box.x + box.width;
            if (look & Shaded)
                page().shades.push_back({area.x() + box.x, area.y() + y, box.width, height});
            setText(row.lines, box, look, height);
            // setText() has moved next on by now.
            done &= box.next == box.end;
            // An open cell has no lines of its own and parts the boxes beside it into groups.
            if (look & Open)
                continue;
            if (boxed < 0) {
                boxed = box.x;
                rule(box.x, y, height, true);
            }
            rule(right, y, height, true);
            // The group ends here. Its sides are drawn, each shared one once; now its upper and
            // lower edges follow in one piece.
            if (i + 1 == row.boxes.size() || row.cells.at(i + 1).look & Open) {
                if (!covered || right > ruledTo)
                    rule(boxed, y, right - boxed, false);
                rule(boxed, y + height, right - boxed, false);
                // After the last group only that one is remembered: a row that begins further left
                // draws its upper edge itself.
                ruledFrom = boxed, ruledTo = right, ruledAt = y + height;
                boxed = -1;
            }
        }
        y += height;
        return done;
    }

    void setText(const std::vector<Line> &lines, Box &box, unsigned look, double height)
    {
        double at = y + above;
        // A line is written whole or left for the next page; each box stops at its own.
        for (; box.next < box.end && at + lineHeight(lines[box.next].style) <= y + height; ++box.next) {
            const Line &line = lines[box.next];
            const int step = lineHeight(line.style);
            const bool caption = box.next < box.captions;
            const double baseline = at + step * 0.78, room = box.width - 2 * side;
            double x = box.x + side;
            if (!caption && look & (Tick | Ticked)) {
                // Only beside the first line of the text. wrap() gives at least one, so a cell
                // without text has its box, too.
                if (box.next == box.captions)
                    setTick(x, at + 2, look & Ticked);
                x += 20;
            } else if (!caption && look & (ToRight | Centred)) {
                x += (room - line.width) / (look & ToRight ? 1 : 2);
            }
            if (!line.text.isEmpty())
                page().words.push_back({float(area.x() + x), float(area.y() + baseline), line.style, line.text});
            // Underlined is as long as the text; Blank goes across the box even without any text,
            // as a line to write on.
            if (!caption && look & (Underlined | Blank))
                rule(look & Blank ? box.x + side : x, baseline + 3, look & Blank ? room : line.width, false);
            at += step;
        }
    }

    void setTick(double x, double at, bool ticked)
    {
        constexpr double size = 11;
        // Upper and left side first, then lower and right.
        for (const double way : {0.0, size}) {
            rule(x, at + way, size, false);
            rule(x + way, at, size, true);
        }
        if (ticked)
            page().words.push_back(
                {float(area.x() + x + 2), float(area.y() + at + size - 1), styleOf(Bold), QStringLiteral("\u221a")});
    }

    void turn()
    {
        if (open)
            end();
        // After end(), which marks the frames that go on.
        begin();
    }

    void add(const QList<Cell> &cells)
    {
        // The depth is fixed now: a heading that waits while a frame is opened still stands
        // outside it.
        Row &row = waiting.emplace_back(Row {cells, frames.size()});
        arrange(row);
    }

    // All that waits stays together; a high row may break, but not within its first lines.
    void setWaiting()
    {
        if (waiting.empty())
            return;
        // Six body lines make 2 + 3 + 6 * 16 = 101 pixels: a row up to that height moves to the
        // next page whole.
        const auto least = [](const Row &row) { return qMin(row.height, above + below + keptWhole * sizes[0].line); };
        // Taken out first, because turn() comes back here for the rows of header and footer.
        std::vector<Row> rows = std::exchange(waiting, {});
        double together = least(rows.back());
        for (size_t i = 0; i + 1 < rows.size(); ++i)
            together += rows[i].height;
        for (Row &row : rows) {
            // At the top of a page turning would gain no room and only leave an empty page. A band
            // never turns: it is written while a page begins.
            if (!band && (!open || (y + qMax(least(row), together) > bottom && y > top)))
                turn();
            // Counts for the first row only; the others have their room by then.
            together = 0;
            // Writes what fits, and the rest on as many further pages as it takes.
            while (!set(row, band ? row.height : qMin(row.height, bottom - y))) {
                turn();
                measure(row);
            }
            for (qsizetype i = row.depth; i < frames.size(); ++i)
                frames[i].from = y; // it stands above what is nested meanwhile
        }
    }
};

Report::Report(const QString &title, bool landscape, const QMarginsF &millimetres)
    : m_pages(new Pages {.report = *this, .title = title, .landscape = landscape})
{
    m_pages->paper = (landscape ? QSizeF(297, 210) : QSizeF(210, 297)) * pixelsPerMillimetre;
    m_pages->area = QRectF(QPointF(), m_pages->paper).marginsRemoved(millimetres * pixelsPerMillimetre);
}

Report::~Report() = default;

void Report::section(const Section &section)
{
    // The old section's last rows and page are finished before its header and footer are replaced.
    // The new section begins its page with its first row.
    m_pages->finish();
    m_pages->section = section;
    m_pages->number = section.firstPage;
}

void Report::row(const QList<Cell> &cells)
{
    m_pages->add(cells);
    m_pages->setWaiting();
}

void Report::headingRow(const QList<Cell> &cells)
{
    m_pages->add(cells);
}

void Report::heading(const QString &text, unsigned look)
{
    headingRow({{{}, text, 1, look}});
}

void Report::gap(double height)
{
    m_pages->setWaiting();
    // No gap at the top of a page, except within a header or footer. It ends at the bottom at the
    // latest, and the next row turns the page.
    if (m_pages->open && (m_pages->band || m_pages->y > m_pages->top))
        m_pages->y = qMin(m_pages->y + height, m_pages->bottom);
}

void Report::rule()
{
    m_pages->setWaiting();
    if (m_pages->open)
        m_pages->rule(0, m_pages->y, m_pages->area.width(), false);
}

void Report::nest(const std::function<void()> &rows, const QString &overleaf)
{
    Pages &m = *m_pages;
    m.frames.append({m.y, overleaf});
    rows();
    // Headings that still wait belong inside, so they are written before the frame is closed.
    m.setWaiting();
    m.closeFrame(m.frames.size() - 1);
    m.frames.removeLast();
}

const QString &Report::title() const
{
    return m_pages->title;
}

int Report::pages() const
{
    // Ends the open page, so this is to be asked when all rows are written.
    m_pages->finish();
    return int(m_pages->pages.size());
}

QSizeF Report::paper() const
{
    return m_pages->paper;
}

QStringList Report::texts() const
{
    m_pages->finish();
    QStringList texts;
    // Words come in the order of writing: header, footer, overleaf lines, then rows.
    for (const Page &page : m_pages->pages) {
        QStringList words;
        for (const Page::Word &word : page.words)
            words << word.text;
        texts << words.join('\n');
    }
    return texts;
}

void Report::paint(QPainter &painter, int page) const
{
    m_pages->finish();
    // Counted from 1 through all sections, whatever number the page shows; at() throws beyond the
    // last.
    const Page &what = m_pages->pages.at(size_t(page) - 1);
    // Rules are whole pixels of a screen: none vanishes, and all look alike.
    const double scale = painter.deviceTransform().m11(), thickness = qMax(1.0, std::floor(scale)) / scale;
    for (const QRectF &shade : what.shades)
        painter.fillRect(shade, QColor(238, 238, 238));
    QList<QRectF> rules;
    rules.reserve(qsizetype(what.rules.size()));
    // Longer by their thickness, so that corners close. At a scale of 1.5 a rule is one device
    // pixel thick, at 3.125 three.
    for (const Page::Rule &rule : what.rules)
        rules << QRectF(rule.x, rule.y, rule.upright ? thickness : rule.length + thickness,
            rule.upright ? rule.length + thickness : thickness);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Qt::black);
    painter.drawRects(rules);
    // Glyphs are drawn with the pen, which the filled rules had to do without.
    painter.setPen(Qt::black);
    for (const Page::Word &word : what.words)
        for (const QGlyphRun &run : glyphs(word))
            painter.drawGlyphRun(QPointF(word.x, word.baseline), run);
}

bool Report::print(QPagedPaintDevice &device, int first, int last, const std::function<bool(int)> &next) const
{
    // One by one: a printer that can't reach the edges refuses a whole layout without margins, and stays with its own.
    device.setPageSize(QPageSize(QPageSize::A4));
    device.setPageOrientation(m_pages->landscape ? QPageLayout::Landscape : QPageLayout::Portrait);
    // The margins are already in each place on the page.
    device.setPageMargins({});
    QPainter painter;
    if (!painter.begin(&device))
        return false;
    painter.scale(device.logicalDpiX() / 96.0, device.logicalDpiY() / 96.0);
    // A last page of 0 means up to the end.
    last = last ? qMin(last, pages()) : pages();
    // Backwards if last is before first: 5 to 3 prints 5, 4, 3.
    for (int page = first, step = last < first ? -1 : 1; page != last + step; page += step) {
        if ((page != first && !device.newPage()) || (next && !next(page)))
            return false;
        paint(painter, page);
    }
    return painter.end();
}
