/*
 * Writes an EDIFACT interchange from a map and a list of named values. FlatList keeps the values
 * as one text with an index by hash; EdiMap parses its lines into sections of items when it is
 * first asked for one. Encoder starts at the section MSG, fills the placeholders of the segment
 * templates and descends into groups and included maps, while the counters of the running items
 * complete the names it looks up. The number of values found at each level decides whether a
 * repetition goes on and whether a conditional part stays in the output.
 */
#include "commkit/Xlat_Ex.h"
#include "commkit/common.h"
#include "commkit/edifiles.h"

#include <algorithm>
#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QRegularExpression>
#include <QTextStream>

namespace {

// Takes a to z as capitals, so names that differ only in case share a hash. Different names may
// share one too, which is why value() compares the names as well.
quint64 nameHash(std::string_view name)
{
    quint64 hash = 14695981039346656037ull;
    for (const char c : name)
        hash = (hash ^ quint64(uchar(c >= 'a' && c <= 'z' ? c - 32 : c))) * 1099511628211ull;
    return hash;
}

const QByteArray byteOrderMark = "\xEF\xBB\xBF";

}

QByteArray readEdiFile(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        throw Error(QStringLiteral("%1: %2").arg(path, file.errorString()));
    return file.readAll();
}

QString includedMapName(std::string_view value)
{
    // The name comes from the data and becomes part of a path, so dots, slashes and an empty name
    // are refused. \z, unlike $, doesn't let a line break at the end pass.
    static const QRegularExpression plainName("\\A[A-Za-z0-9_-]+\\z");
    const QString name = QString::fromUtf8(value.data(), qsizetype(value.size()));
    if (!plainName.match(name).hasMatch())
        throw Error(QStringLiteral("\"%1\" is no name of a map.").arg(name));
    return name;
}

// ---------------------------------------------------------------- flat lines

void FlatList::put(std::string_view name, QStringView value)
{
    // Offsets, not pointers, because m_text may move as it grows. A name put twice is kept twice.
    Line line {nameHash(name), m_text.size(), m_text.size() + name.size(), 0};
    m_text.append(name) += '=';
    const QByteArray bytes = value.toUtf8();
    for (qsizetype i = 0; i < bytes.size(); ++i) {
        const char c = bytes[i];
        // A line break would end the line early in the file, so "a\r\nb" becomes "a b", with one
        // space for the pair.
        if (c == '\n' && i > 0 && bytes[i - 1] == '\r')
            continue;
        m_text += c == '\r' || c == '\n' ? ' ' : c;
    }
    line.end = m_text.size();
    m_text += "\r\n";
    m_lines.push_back(line);
    m_ordered = false;
}

// Sorts the index on the first lookup after a put, so even this const method changes the object.
// The sort is stable, which makes the first of several equal names win. A missing name and an
// empty value both give an empty view, and a view holds only until the next put() or clear().
std::string_view FlatList::value(std::string_view name) const
{
    if (!m_ordered)
        std::stable_sort(m_lines.begin(), m_lines.end(), [](const Line &a, const Line &b) { return a.hash < b.hash; });
    m_ordered = true;
    const quint64 hash = nameHash(name);
    auto line = std::lower_bound(m_lines.begin(), m_lines.end(), hash, [](const Line &a, quint64 b) { return a.hash < b; });
    for (; line != m_lines.end() && line->hash == hash; ++line)
        if (line->equals - line->from == name.size() && qstrnicmp(m_text.data() + line->from, name.data(), name.size()) == 0)
            return std::string_view(m_text).substr(line->equals + 1, line->end - line->equals - 1);
    return {};
}

void FlatList::clear()
{
    m_text.clear(); // keeps the memory for the next part
    m_lines.clear();
    m_ordered = true;
}

QByteArray FlatList::toFile() const
{
    // Sorting touches only the index, so the lines come out in the order in which they were put.
    return byteOrderMark + QByteArray::fromStdString(m_text);
}

FlatList FlatList::fromFile(const QByteArray &content)
{
    FlatList list;
    // Lines without "=" are dropped. The first "=" divides, so a value may contain more of them.
    for (const QByteArray &line : (content.startsWith(byteOrderMark) ? content.mid(3) : content).split('\n'))
        if (const qsizetype equals = line.indexOf('='); equals >= 0)
            list.put(line.left(equals).toStdString(),
                QString::fromUtf8(line.mid(equals + 1, line.size() - equals - 1 - line.endsWith('\r'))));
    return list;
}

// ---------------------------------------------------------------- maps

namespace {

enum class BuiltIn { None, SegCount, Date8, Date6, Time4, CharSet, MsgNum, MsgCount };
const QHash<QByteArray, BuiltIn> builtIns {{"SEGCOUNT", BuiltIn::SegCount}, {"DATE8", BuiltIn::Date8}, {"DATE6", BuiltIn::Date6},
    {"TIME4", BuiltIn::Time4}, {"CHARSET", BuiltIn::CharSet}, {"MSGNUM", BuiltIn::MsgNum}, {"MSGCOUNT", BuiltIn::MsgCount}};

// A placeholder's name, cut where counters go in: COMNO[P,N] is "COMNO[" P "," N "]".
struct Name
{
    struct Part
    {
        std::string text;
        char counter = 0;
    };
    std::vector<Part> parts;
    BuiltIn builtIn = BuiltIn::None;

    Name() = default;
    // The table is asked for the name exactly as written, so a built-in counts only in capitals
    // and without an index.
    explicit Name(const QByteArray &written) : builtIn(builtIns.value(written))
    {
        const qsizetype bracket = written.endsWith(']') ? written.lastIndexOf('[') : -1;
        parts.push_back({(bracket < 0 ? written : written.left(bracket + 1)).toStdString(), 0});
        if (bracket < 0)
            return;
        // An index that starts with a digit is text, a single other character is a counter, and
        // anything longer adds nothing to the name.
        for (const QByteArray &index : written.mid(bracket + 1, written.size() - bracket - 2).split(',')) {
            if (parts.size() > 1)
                parts.push_back({",", 0});
            if (!index.isEmpty() && index.front() >= '0' && index.front() <= '9')
                parts.push_back({index.toStdString(), 0});
            else
                parts.push_back({{}, index.size() == 1 ? index.front() : '\0'});
        }
        parts.push_back({"]", 0});
    }
};

// A stretch of a segment template: a separator, a text as it stands, or a placeholder.
struct Piece
{
    enum Kind { Component, Data, Text, Value, Choice } kind;
    std::string text, otherwise; // the two texts of a choice
    Name name;
};

struct Item
{
    enum Kind { Segment, Group, Include } kind = Segment;
    char counter = '-';
    // conditional drops a part in which no value was found; mandatory lets the repetitions go on
    // past a round without values. An item can be both.
    bool conditional = false, mandatory = false;
    int count = 1;
    std::vector<Piece> pieces; // of a segment
    bool header = false; // the segment is UNH
    Name field; // of an include
    QByteArray section; // of a group or include
};

}

struct EdiMap::Section
{
    std::vector<Item> items;
};

struct EdiMap::Sections : QHash<QByteArray, Section>
{ };

namespace {

// Cuts a template into pieces once, so that encoding needn't parse it for every repetition. The
// closing ' is left off, because the encoder ends the segment with the sign of its own syntax.
std::vector<Piece> segmentPieces(const QByteArray &body, int line)
{
    std::vector<Piece> pieces;
    const auto text = [&](char c) {
        if (pieces.empty() || pieces.back().kind != Piece::Text)
            pieces.push_back({Piece::Text, {}, {}, {}});
        pieces.back().text += c;
    };
    const qsizetype end = body.size() - body.endsWith('\'');
    for (qsizetype i = 0; i < end; ++i) {
        const char c = body.at(i);
        if (c == ':' || c == '+') {
            pieces.push_back({c == ':' ? Piece::Component : Piece::Data, {}, {}, {}});
        } else if (c == '%') {
            const qsizetype close = body.indexOf('%', i + 1);
            if (close < 0)
                throw ETransError(ETransError::OpenPlaceholder, line, QString::fromUtf8(body));
            const QByteArray name = body.mid(i + 1, close - i - 1);
            if (name.startsWith('#')) {
                // "#NAME#yes#no" splits into an empty text, NAME, yes and no, hence the indexes 1
                // to 3. The padding stands in for texts that were left out.
                const QList<QByteArray> texts = name.split('#') << QByteArray() << QByteArray();
                pieces.push_back({Piece::Choice, texts.at(2).toStdString(), texts.at(3).toStdString(), Name(texts.at(1))});
            } else {
                pieces.push_back({Piece::Value, {}, {}, Name(name)});
            }
            i = close;
        } else {
            text(c);
            // The ? stays in the text together with the character it releases, because texts of
            // the map are written as they stand.
            if (c == '?' && i + 1 < end && QByteArrayView("?+:'").contains(body.at(i + 1)))
                text(body.at(++i)); // released: it separates nothing
        }
    }
    return pieces;
}

// An item's line up to the third character of its body. Neighbours that agree in it are alternatives.
QByteArray variantOf(const QByteArray &line)
{
    return line.left(line.indexOf('=') + 4);
}

// In "P C 99=LIN+%NO%'" the counter is P, the status C and the count 99, which starts at the fifth
// character; hence "=" can't come before the sixth. The caller passes no empty line. A body that
// starts with a digit names a group, one with @ an include, and all else is a segment.
Item itemOf(const QList<QByteArray> &lines, int at)
{
    const QByteArray &line = lines.at(at);
    const qsizetype equals = line.indexOf('=');
    bool number = false;
    Item item;
    item.counter = line.front();
    item.count = line.mid(4, equals - 4).trimmed().toInt(&number);
    if (equals < 5 || !number)
        throw Error(QStringLiteral("Line %1 of the map has no count: %2").arg(at + 1).arg(QString::fromUtf8(line)));
    // The count has to be a number even here, though it isn't used.
    if (item.counter == '-')
        item.count = 1;
    const char status = line.at(2);
    item.mandatory = status == 'M' || status == 'm';
    // Alternatives are conditional whatever their status says, so that those without values
    // vanish.
    item.conditional = status == 'C' || status == 'c' || (at > 0 && variantOf(lines.at(at - 1)) == variantOf(line))
        || (at + 1 < lines.size() && variantOf(lines.at(at + 1)) == variantOf(line));

    const QByteArray body = line.mid(equals + 1);
    if (!body.isEmpty() && body.front() >= '0' && body.front() <= '9') {
        item.kind = Item::Group;
        item.section = body.toUpper();
    } else if (body.startsWith('@')) {
        const qsizetype second = body.indexOf('@', 1);
        if (second < 0)
            throw ETransError(ETransError::OpenInclude, at, QString::fromUtf8(body));
        item.kind = Item::Include;
        item.field = Name(body.mid(1, second - 1));
        item.section = body.mid(second + 1).toUpper();
    } else {
        item.pieces = segmentPieces(body, at);
        item.header = body.left(3).toUpper() == "UNH";
    }
    return item;
}

QStringList textLines(const QString &path)
{
    const QByteArray content = readEdiFile(path);
    QTextStream stream(content); // a byte-order mark decides, otherwise UTF-8
    QStringList lines;
    while (!stream.atEnd())
        lines << stream.readLine();
    return lines;
}

}

EdiMap::EdiMap(const QString &file) : m_file(file), m_folders {QFileInfo(file).path()} { }

EdiMap::EdiMap(const QString &name, const QStringList &folders) : m_file(name + ".MAP"), m_folders(folders)
{
    for (const QString &folder : folders) {
        // When no folder has the map, the last one tried stays in m_file, and the error on reading
        // names it.
        m_file = folder + '/' + name + ".MAP";
        if (QFile::exists(m_file))
            return;
    }
}

// Without a file there are no folders either, so included maps are looked for in the working
// directory.
EdiMap::EdiMap(const QStringList &lines) : m_lines(lines) { }

EdiMap EdiMap::included(const QString &name) const
{
    return {name, m_folders};
}

// Parses the whole map on the first call, so a fault in a section that is never used shows up too.
// m_sections is set only at the end: after a fault the next call parses again. The pointer lives
// as long as the parsed sections. Names must come in capitals, as the titles are stored.
const EdiMap::Section *EdiMap::section(const QByteArray &name) const
{
    if (!m_sections) {
        QList<QByteArray> lines;
        for (const QString &line : m_file.isEmpty() ? m_lines : textLines(m_file))
            lines << line.toUtf8();
        auto sections = std::make_shared<Sections>();
        Section *open = nullptr;
        for (int i = 0; i < lines.size(); ++i) {
            const QByteArray &line = lines.at(i);
            if (line.startsWith('[')) {
                const QByteArray title = line.mid(1, line.indexOf(']') - 1).toUpper();
                // An insertion may move the sections, but it happens only here, where open is set
                // anew. Lines under a repeated title are skipped unparsed.
                open = sections->contains(title) ? nullptr : &(*sections)[title]; // the first of a name counts
            } else if (line.isEmpty()) {
                open = nullptr;
            } else if (open) {
                open->items.push_back(itemOf(lines, i));
            }
        }
        m_sections = sections;
    }
    const auto found = m_sections->constFind(name);
    return found == m_sections->constEnd() ? nullptr : &*found;
}

// ---------------------------------------------------------------- encoding

namespace {

// Segments since the last UNH, and messages: what UNT and UNZ tell.
struct Tally
{
    int segments = 0, messages = 0;

    // A part that contains a UNH starts the count afresh: after UNH, BGM and DTM the count is 3,
    // and another UNH, added as one segment and one message, sets it back to 1.
    void add(const Tally &inner)
    {
        segments = inner.segments + (inner.messages ? 0 : segments);
        messages += inner.messages;
    }
};

class Encoder
{
public:
    // The lists behind lines and map are not copied and must outlive the encoder. For the sets A,
    // Y and C the separators are fixed, whatever syntax says.
    Encoder(const EdiSyntax &syntax, const EdiMap &map, const FlatList &lines) : m_syntax(syntax), m_lines(lines), m_maps {&map}
    {
        if (syntax.charSet == 'A' || syntax.charSet == 'Y')
            m_syntax.segment = '\'', m_syntax.component = ':', m_syntax.data = '+';
        if (syntax.charSet == 'C')
            m_syntax.segment = '\x1C', m_syntax.component = '\x1F', m_syntax.data = '\x1D';
    }

    // Everything below returns the number of values found in the lines.
    int group(const QByteArray &name, bool conditional, Tally &tally);
    const std::string &text() const { return m_out; }

private:
    int items(const EdiMap::Section &section, Tally &tally);
    int include(const Item &item, bool conditional, Tally &tally);
    int segment(const Item &item, bool conditional, Tally &tally);
    int value(const Name &name, const Tally &tally); // into m_value
    std::string builtIn(BuiltIn kind, const Tally &tally) const;
    char letter(char c) const { return m_syntax.charSet == 'A' && c >= 'a' && c <= 'z' ? c - 32 : c; } // set A has capitals only
    int counter(char name) const; // of the outermost item with this name; 0 when there is none

    EdiSyntax m_syntax;
    const FlatList &m_lines;
    QList<const EdiMap *> m_maps; // the map itself, then those it includes
    std::vector<std::pair<char, int>> m_counters;
    std::string m_out, m_key, m_value;
};

// Writes a section and takes it back if it is conditional and gave no values, fixed segments
// included. A section that none of the maps has writes nothing and counts as no values.
int Encoder::group(const QByteArray &name, bool conditional, Tally &tally)
{
    if (m_counters.size() > 100)
        throw Error("The map's sections contain each other.");
    // The map itself comes first, so its section wins over an included one of the same name.
    // items() may change m_maps, so the loop must not go on after it, and the return below sees to
    // that.
    for (const EdiMap *map : std::as_const(m_maps))
        if (const EdiMap::Section *section = map->section(name)) {
            const size_t start = m_out.size();
            // Counted apart, so that a group taken back leaves no trace in the totals. It also
            // means that SEGCOUNT and MSGCOUNT inside a group see only what that group has written
            // so far.
            Tally own;
            const int found = items(*section, own);
            if (found || !conditional)
                tally.add(own);
            else
                m_out.resize(start);
            return found;
        }
    return 0;
}

// Runs each item up to its count. With values for rounds 1 and 2 only, round 3 writes nothing and
// ends the item, since a round with values makes the later ones conditional. Without any values an
// unconditional item is still written once, or count times if it is mandatory.
int Encoder::items(const EdiMap::Section &section, Tally &tally)
{
    int found = 0;
    for (const Item &item : section.items) {
        m_counters.push_back({item.counter, 0});
        bool conditional = item.conditional;
        for (int k = 1; k <= item.count; ++k) {
            m_counters.back().second = k;
            const int values = item.kind == Item::Segment ? segment(item, conditional, tally)
                : item.kind == Item::Group                ? group(item.section, conditional, tally)
                                                          : include(item, conditional, tally);
            if (!values && !item.mandatory)
                break;
            conditional = conditional || values;
            found += values;
        }
        m_counters.pop_back();
    }
    return found;
}

int Encoder::include(const Item &item, bool conditional, Tally &tally)
{
    value(item.field, tally);
    if (m_value.empty())
        return 0;
    // Nested includes use the folders of the outermost map too. The object has to live until
    // group() returns, because m_maps holds only its address.
    const EdiMap included = m_maps.front()->included(includedMapName(m_value));
    m_maps << &included;
    const int found = group(item.section, conditional, tally);
    m_maps.removeLast();
    return found;
}

// With Q=137 and the rest empty, DTM+%Q%:%D%:%F% gives DTM+137; with F=102 as well it gives
// DTM+137::102. The tally grows only when the segment stays.
int Encoder::segment(const Item &item, bool conditional, Tally &tally)
{
    const size_t start = m_out.size();
    int found = 0, dataWaiting = 0, componentsWaiting = 0;
    bool placeholders = false;
    // Separators wait until a text follows them, so that empty elements at an end are never written.
    const auto text = [&](const std::string &written) {
        if (written.empty())
            return;
        m_out.append(std::exchange(dataWaiting, 0), m_syntax.data);
        m_out.append(std::exchange(componentsWaiting, 0), m_syntax.component);
        m_out.append(written);
    };
    for (const Piece &piece : item.pieces)
        switch (piece.kind) {
        case Piece::Component:
            ++componentsWaiting;
            break;
        case Piece::Data:
            // Component separators still waiting belong to the element that ends here, and are
            // dropped with it.
            ++dataWaiting, componentsWaiting = 0;
            break;
        case Piece::Text:
            text(piece.text);
            break;
        case Piece::Value:
            placeholders = true;
            // A built-in is written but counts as no value, so a date alone doesn't keep a
            // conditional segment.
            found += value(piece.name, tally);
            text(m_value);
            break;
        case Piece::Choice: {
            placeholders = true;
            std::string chosen = value(piece.name, tally) ? piece.text : piece.otherwise;
            // Here the text counts, not the value: a text for the missing case keeps the segment
            // as well.
            found += !chosen.empty();
            std::ranges::transform(chosen, chosen.begin(), [&](char c) { return letter(c); });
            text(chosen);
            break;
        }
        }
    // A segment without placeholders stays even if it is conditional; only its group can take it
    // back.
    if (conditional && placeholders && !found) {
        m_out.resize(start);
        return 0;
    }
    m_out += m_syntax.segment;
    tally.add({1, item.header});
    return found;
}

// Builds the name from its parts and the current counters, for example 2:COMNO[1] within the
// second message. A value in the lines goes before a built-in of the same name.
int Encoder::value(const Name &name, const Tally &tally)
{
    m_key.clear();
    if (const int message = counter('*'))
        m_key += std::to_string(message) + ':';
    for (const Name::Part &part : name.parts) {
        m_key += part.text;
        if (const int index = part.counter ? counter(part.counter) : 0)
            m_key += std::to_string(index);
    }
    const std::string_view stored = m_lines.value(m_key);
    m_value.clear();
    if (stored.empty()) {
        m_value = builtIn(name.builtIn, tally);
        return 0;
    }
    const bool releases = m_syntax.charSet != 'C'; // set C separates with control characters that no text may hold
    for (const char c : stored) {
        // With ? as release character, 5+3 becomes 5?+3. A repetition sign set to a space is not
        // in use, or every space would be released.
        const bool service = c == m_syntax.segment || c == m_syntax.component || c == m_syntax.data
            || (releases && (c == m_syntax.release || (c == m_syntax.repetition && c != ' ')));
        if (service && releases)
            m_value += m_syntax.release;
        m_value += service && !releases ? ' ' : letter(c);
    }
    return 1;
}

std::string Encoder::builtIn(BuiltIn kind, const Tally &tally) const
{
    const auto now = [](const char *format) { return QDateTime::currentDateTime().toString(format).toStdString(); };
    switch (kind) {
    case BuiltIn::SegCount:
        // One more for the segment being written, which enters the tally only when it is complete.
        return std::to_string(tally.segments + 1);
    case BuiltIn::Date8:
        return now("yyyyMMdd");
    case BuiltIn::Date6:
        return now("yyMMdd");
    case BuiltIn::Time4:
        return now("HHmm");
    case BuiltIn::CharSet:
        return std::string("UNO") + m_syntax.charSet;
    case BuiltIn::MsgNum:
        return counter('*') ? std::to_string(counter('*')) : std::string();
    case BuiltIn::MsgCount:
        return std::to_string(tally.messages);
    case BuiltIn::None:
        break;
    }
    return {};
}

int Encoder::counter(char name) const
{
    for (const auto &[counter, number] : m_counters)
        if (counter == name)
            return number;
    return 0;
}

}

// Appends to out, and only after the whole message has been made, so an exception leaves it as it
// was. The result is what SEGCOUNT would give next in MSG: the segments since the last UNH, plus
// one.
int EncodeEDI_EX(const EdiSyntax &syntax, const EdiMap &map, const FlatList &lines, QByteArray &out)
{
    Tally tally;
    Encoder encoder(syntax, map, lines);
    // Not conditional: the fixed parts of MSG are written even if the lines hold no value.
    encoder.group("MSG", false, tally);
    out.append(encoder.text().data(), encoder.text().size());
    return tally.segments + 1;
}

void EncodeEDI(const EdiSyntax &syntax, const QString &mapFile, const QString &flatFile, const QString &ediFile)
{
    QByteArray out;
    const EdiMap map(mapFile);
    map.section("MSG"); // a fault in the map is told before one in the data
    EncodeEDI_EX(syntax, map, FlatList::fromFile(readEdiFile(flatFile)), out);
    if (const QString reason = saveFile(ediFile, out); !reason.isEmpty())
        throw Error(ediFile + ": " + reason);
}
