// Reads an interchange back into the lines from which the same map would write it.
#include "commkit/common.h"
#include "commkit/edifiles.h"
#include "commkit/Xlat_Ex.h"

#include <map>
#include <QFileInfo>

// The step that the decoder entered last. It isn't set back on return, so after a segment has been
// tried it says TrySeg until another step begins.
QString sProcess;

namespace {

// The byte-order mark and the carriage returns have to go, because section() compares whole lines
// with "[name]" and ends a section at an empty line.
QList<QByteArray> mapLines(const QString &path)
{
    QByteArray content = readEdiFile(path);
    if (content.startsWith("\xEF\xBB\xBF"))
        content.remove(0, 3);
    return content.replace('\r', "").split('\n');
}

// Makes comno[1] and COMNO[1] the same value, as FlatList does when it looks a name up.
struct ByName
{
    bool operator()(const QByteArray &a, const QByteArray &b) const { return a.compare(b, Qt::CaseInsensitive) < 0; }
};
using Values = std::map<QByteArray, QByteArray, ByName>;

// Walks map and data side by side: section() hands each item to section(), include() or segment(),
// and segment() lets matches() try a pattern at m_at. Only a match moves m_at for good, so a
// segment that no line takes stays in front of the lines that follow.
class Decoder
{
public:
    // A leading UNA segment is nine characters long. It is stepped over, not read: the separators
    // come from syntax.
    Decoder(const EdiSyntax &syntax, const QString &mapFile, const QByteArray &data)
        : m_syntax(syntax), m_folder(QFileInfo(mapFile).path()), m_map(mapLines(mapFile)), m_data(data),
          m_at(data.startsWith("UNA") ? 9 : 0)
    { }

    bool section(const QByteArray &name); // did anything match?
    const Values &values() const { return m_values; }

private:
    bool include(const QByteArray &body, int line);
    bool segment(int line);
    bool matches(const QByteArray &pattern, Values &found);
    QByteArray key(const QByteArray &name) const;
    int counter(char name) const;
    // Where an element ends: 1 at a component's separator, 2 at a data element's, 3 at the segment's end, 0 elsewhere.
    static int level(char c, const EdiSyntax &syntax)
    {
        return c == syntax.component ? 1 : c == syntax.data ? 2 : c == syntax.segment ? 3 : 0;
    }

    EdiSyntax m_syntax;
    QString m_folder;
    QList<QByteArray> m_map;
    QByteArray m_data;
    qsizetype m_at;
    Values m_values;
    QList<QPair<char, int>> m_counters;
};

QByteArray bodyOf(const QByteArray &line)
{
    return line.mid(line.indexOf('=') + 1);
}

// Repeats each item while it matches, up to its count, with the round as its counter. With a count
// of 9 and two fitting segments, rounds 1 and 2 store values and round 3 ends the item. A section
// that the map lacks matches nothing.
bool Decoder::section(const QByteArray &name)
{
    sProcess = "EDI2AP";
    // Each level adds a counter, so this stops a section that reaches itself before any data is
    // read.
    if (m_counters.size() > 100)
        throw Error("The map's sections contain each other.");
    int at = 0;
    while (at < m_map.size() && m_map.at(at).compare("[" + name + "]", Qt::CaseInsensitive) != 0)
        ++at;
    bool any = false;
    QByteArray tag;
    for (++at; at < m_map.size() && !m_map.at(at).isEmpty() && !m_map.at(at).startsWith('['); ++at) {
        // body has to be a copy: include() still reads it after appending to m_map.
        const QByteArray line = m_map.at(at), body = bodyOf(line);
        if (body.left(3) == tag)
            continue; // an alternative, which the first of its kind has tried
        tag = body.left(3);
        bool number = false;
        const int most = line.mid(4, line.indexOf('=') - 4).trimmed().toInt(&number);
        if (!number)
            throw Error(QStringLiteral("Line %1 of the map has no count: %2").arg(at + 1).arg(QString::fromUtf8(line)));
        m_counters << qMakePair(line.front(), 0);
        bool matched = true;
        for (int k = 1; k <= most && matched; ++k) {
            m_counters.last().second = k;
            matched = !body.isEmpty() && body.front() >= '0' && body.front() <= '9' ? section(body)
                : body.startsWith('@')                                              ? include(body, at)
                                                                                    : segment(at);
            any |= matched;
        }
        m_counters.removeLast();
    }
    return any;
}

bool Decoder::include(const QByteArray &body, int line)
{
    sProcess = "ProcessExternal";
    const qsizetype second = body.indexOf('@', 1);
    if (second < 0)
        throw ETransError(ETransError::OpenInclude, line, QString::fromUtf8(body));
    const auto field = m_values.find(key(body.mid(1, second - 1)));
    if (field == m_values.end())
        return false;
    const QString name = includedMapName({field->second.constData(), size_t(field->second.size())});
    const qsizetype own = m_map.size();
    // The empty line ends the last section above, which would otherwise run on into the included
    // map. The search starts at the top, so a section above wins over one of the same name here.
    m_map << QByteArray() << mapLines(m_folder + '/' + name + ".MAP");
    const bool matched = section(body.mid(second + 1));
    m_map.resize(own);
    return matched;
}

// Tries the line and the neighbours below it with the same tag; the first that fits wins. Values
// gather in found and m_at goes back after a miss, so a half-matched pattern leaves no trace.
bool Decoder::segment(int line)
{
    sProcess = "ProcessSeg";
    const QByteArray tag = bodyOf(m_map.at(line)).left(3);
    for (; line < m_map.size() && m_map.at(line).contains('=') && bodyOf(m_map.at(line)).left(3) == tag; ++line) {
        const qsizetype start = m_at;
        Values found;
        if (matches(bodyOf(m_map.at(line)), found)) {
            for (const auto &[name, value] : found)
                m_values.insert_or_assign(name, value);
            return true;
        }
        m_at = start;
    }
    return false;
}

bool Decoder::matches(const QByteArray &pattern, Values &found)
{
    sProcess = "TrySeg";
    if (m_data.size() - m_at < 3 || m_data.mid(m_at, 3).compare(pattern.left(3), Qt::CaseInsensitive) != 0)
        return false;
    static constexpr EdiSyntax written; // the service characters of map files
    for (qsizetype i = 0; i < pattern.size(); ++i) {
        QByteArray wanted;
        for (bool inside = false; i < pattern.size() && (inside || !level(pattern.at(i), written)); ++i) {
            inside ^= pattern.at(i) == '%';
            if (pattern.at(i) == written.release && !inside && i + 1 < pattern.size())
                ++i;
            wanted += pattern.at(i);
        }
        QByteArray piece;
        for (; m_at < m_data.size() && !level(m_data.at(m_at), m_syntax); ++m_at) {
            if (m_data.at(m_at) == m_syntax.release && m_at + 1 < m_data.size())
                ++m_at;
            piece += m_data.at(m_at);
        }
        if (m_at >= m_data.size())
            return false;
        if (wanted.startsWith("%#")) {
            // %#NAME#yes#no% becomes NAME, yes, no; the padding supplies texts that the map leaves
            // out. NAME counts as found only if an earlier element of this segment gave it.
            const QList<QByteArray> choice = wanted.mid(2, wanted.size() - 3).split('#') << QByteArray() << QByteArray();
            if (piece != choice.at(found.contains(key(choice.at(0))) ? 1 : 2))
                return false;
        } else if (wanted.startsWith('%')) {
            if (!piece.isEmpty())
                found[key(wanted.mid(1, wanted.indexOf('%', 1) - 1))] = piece;
        } else if (piece != wanted) {
            return false;
        }
        // Pattern DTM+%Q%:%D%:%F% against DTM+137': Q asks for 1 and meets 3, so m_at stays at the
        // segment's end, D and F read as empty, and F, asking for 3, steps over it. A lower level
        // in the data means that it has parts the pattern doesn't know.
        const int asked = i < pattern.size() ? level(pattern.at(i), written) : 3, given = level(m_data.at(m_at), m_syntax);
        if (given < asked)
            return false;
        m_at += given == asked; // an element that ended early stays ended for the pieces that follow
    }
    return true;
}

// COMNO[P,N] with P at 2 and N at 1 is COMNO[2,1]; within a repeated message its number goes first.
QByteArray Decoder::key(const QByteArray &name) const
{
    QByteArray key = counter('*') ? QByteArray::number(counter('*')) + ':' : QByteArray();
    const qsizetype bracket = name.endsWith(']') ? name.lastIndexOf('[') : -1;
    if (bracket < 0)
        return key + name;
    QList<QByteArray> indexes = name.mid(bracket + 1, name.size() - bracket - 2).split(',');
    for (QByteArray &index : indexes)
        if (const int number = index.size() == 1 ? counter(index.front()) : 0)
            index = QByteArray::number(number);
    return key + name.left(bracket + 1) + indexes.join(',') + ']';
}

int Decoder::counter(char name) const
{
    for (const auto &[counter, number] : m_counters)
        if (counter == name)
            return number;
    return 0;
}

}

void DecodeEDI(const EdiSyntax &syntax, const QString &mapFile, const QString &flatFile, const QString &ediFile)
{
    sProcess = "DecodeEDI";
    Decoder decoder(syntax, mapFile, readEdiFile(ediFile));
    const auto write = [&] { // also what was read before a failure
        FlatList lines;
        for (const auto &[name, value] : decoder.values())
            lines.put(name.toStdString(), QString::fromUtf8(value));
        if (const QString reason = saveFile(flatFile, lines.toFile()); !reason.isEmpty())
            throw Error(flatFile + ": " + reason);
    };
    try {
        // The result isn't looked at: data that fits nothing gives a flat file without lines.
        decoder.section("MSG");
    } catch (const std::exception &) {
        write();
        // Passed on as it came, so that HandleErr can still tell an ETransError and its code.
        throw;
    }
    write();
}
