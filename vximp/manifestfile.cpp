/*
 * Loads a manifest file and holds its rows until they are stored. readManifestFile gets bytes,
 * fingerprint and character set from manifestText, notes an unknown set and passes the text on to
 * readManifest. Records keeps the rows compact by giving a column its place when its first value
 * arrives. keys and matches then look up stored manifests by the one row of M_CM, so they tell
 * something once the file has been read.
 */
#include "vximp/manifestfile.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <QStringDecoder>
#include <QXmlStreamReader>

namespace {

const Texts files("VXImp_Import_vx.lng");

// More than any manifest needs; what goes beyond is no manifest.
constexpr qint64 largestFile = 128 * 1024 * 1024;
constexpr qsizetype longestTag = 150000;

// Finds the character set in the file's first line, and lets that name what the file was really written in.
void recogniseCharacterSet(ManifestText &text)
{
    // The declaration is looked for in the first 1024 bytes. A byte order mark or the byte pattern
    // of "<" tells UTF-16 and UTF-32; otherwise Latin-1 serves, which turns any byte into a
    // character and so can't fail on the ASCII declaration.
    const QByteArray start = text.bytes.left(1024);
    const auto mark = QStringConverter::encodingForData(start, u'<');
    QStringDecoder decoder(mark.value_or(QStringConverter::Latin1));
    const QString head = decoder.decode(start);
    static const QRegularExpression declaration("<\\?xml[^>]*?encoding\\s*=\\s*(['\"])\\s*(.*?)\\s*\\1");
    text.declared = declaration.match(head).captured(2).toUpper();

    // Under some names files hold more than those sets do: addresses in Hong Kong, the euro sign.
    struct CharacterSet
    {
        const char *stored = "", *read = "";
    };
    // The first name is stored, the second is what the bytes are read in: ISO-8859-1 is stored as
    // "ENG" and read as windows-1252. Without a second name the declared one holds.
    static const QHash<QString, CharacterSet> known {{"BIG5", {"BIG5", "Big5-HKSCS"}}, {"GB2312", {"GB2312", "GBK"}},
        {"ISO-8859-1", {"ENG", "windows-1252"}}, {"GBK", {"GBK"}}, {"ASCII", {"ENG"}}, {"US-ASCII", {"ENG"}},
        {"UTF-8", {"UNICODE"}}, {"UTF-16", {"UNICODE"}}, {"ISO-10646-UCS-2", {"UNICODE"}}, {"ISO-10646-UCS-4", {"UNICODE"}}};
    const CharacterSet found = known.value(text.declared);
    text.characterSet = found.stored;
    const QByteArray read = mark == QStringConverter::Utf8 ? "UTF-8" : found.read; // a mark tells the truth
    // What the bytes themselves show goes first, then the replacement from the table, then the
    // declared name.
    text.encoding = mark ? QByteArray(QStringConverter::nameForEncoding(*mark))
        : read.isEmpty() ? text.declared.toLatin1()
                         : read;
    // The XML reader goes by the declaration inside the bytes, so the name is exchanged there,
    // too. toUpper keeps the length of a byte array, so the position found fits the original
    // bytes.
    if (!read.isEmpty() && !text.declared.isEmpty())
        text.bytes.replace(start.toUpper().indexOf(text.declared.toLatin1()), text.declared.size(), read);
}

}

// ---------------------------------------------------------------- records

Records::Records(const Table &table) : m_table(&table), m_place(table.columns.size(), -1), m_columns(table.columns.first().name)
{
    // Its place is fixed at 0, and append() gives each row an empty cell for it.
    m_place[0] = 0; // the manifest's reference, which is known last
}

int Records::append()
{
    QVariantList row;
    row.reserve(m_columns.size());
    row.append(QVariant());
    m_rows.append(std::move(row));
    return int(m_rows.size()) - 1;
}

void Records::append(const Row &stored)
{
    const int row = append();
    for (int i = 0; i < m_table->columns.size(); ++i)
        set(row, i, stored.value(m_table->columns.at(i).name));
}

void Records::set(int row, int column, const QVariant &value)
{
    // A reference, so that the place given below is remembered. If column 5 gets the first value
    // it takes place 1, and column 2 coming later takes place 2; m_columns follows the same order.
    int &place = m_place[column];
    if (place < 0) {
        if (value.isNull())
            return;
        place = int(m_columns.size());
        m_columns << m_table->columns.at(column).name;
    }
    QVariantList &cells = m_rows[row];
    // A null needs no cell beyond the row's end, since value() reads a missing cell as null.
    // Within the row it must be written, to clear an older value.
    if (cells.size() <= place) {
        if (value.isNull())
            return;
        cells.resize(place + 1);
    }
    cells[place] = value;
}

QVariant Records::value(int row, int column) const
{
    return m_place.at(column) < 0 ? QVariant() : m_rows.at(row).value(m_place.at(column));
}

// ---------------------------------------------------------------- file

ManifestFile::ManifestFile(const QString &path) : path(path), name(QFileInfo(path).fileName())
{
    // Elements may share a table; try_emplace then keeps the Records that is already there.
    for (const ManifestElement &element : manifestElements())
        records.try_emplace(element.table, Catalogue::instance().table(element.table));
    // keys() reads row 0 without asking whether it exists.
    of("M_CM").append();
}

MatchKeys ManifestFile::keys() const
{
    const Records &manifest = records.at("M_CM");
    return {manifest.text(0, "SID"), manifest.text(0, "MFT_REF_NO"), manifest.text(0, "IO_BOUND"), manifest.text(0, "TXPRT_MODE"),
        manifest.text(0, "VESSEL_NAME"), manifest.text(0, "VESSEL_ID"), manifest.value(0, "SHIP_DATE").toDate()};
}

Rows ManifestFile::matches() const
{
    // Read afresh by its reference, so the result is empty if the chosen manifest has gone
    // meanwhile.
    if (chosen.exists())
        return selectRows("M_CM", {{"UMR", chosen.text("UMR")}});
    const Rows found = matchingManifests(keys());
    return found.isEmpty() ? matchingManifests(keys(), true) : found;
}

bool liesInImportFolder(const QString &path)
{
    // Compares the folder itself: a file in a subfolder doesn't lie in the import folder.
    return !ImportPath.isEmpty() && QFileInfo(path).absoluteDir() == QDir(ImportPath);
}

// Tells two failures apart: ImportRefusal blames the file, which may then be moved away, while
// Outage leaves it for another try. The size is checked before reading, so that a huge file
// doesn't fill the memory.
ManifestText manifestText(const QString &path)
{
    const auto refuse = [&](const QString &reason) {
        throw ImportRefusal {"PARSE_ERR", worded(files, "PARSE_ERR", {path, reason})};
    };
    const QFileInfo source(path);
    if (source.size() > largestFile)
        refuse(files("TOO_LARGE"));
    ManifestText text;
    // A link in the import folder may be a colleague's, to what this user alone can read.
    const QString reason = readFile(liesInImportFolder(path) ? path : source.canonicalFilePath(), text.bytes);
    if (!reason.isEmpty() && source.isSymLink())
        refuse(reason);
    // A size other than the one seen before reading means that the file changed meanwhile, for
    // instance because it is still being copied.
    if (!reason.isEmpty() || text.bytes.size() != source.size())
        throw Outage(files("PARSE_ERR", path, reason));
    const QByteArray &bytes = text.bytes;
    // An XML reader's work grows with the square of a tag's attributes. "<" stands nowhere else, in any character set.
    for (qsizetype from = 0, next = 0; next >= 0; from = next) {
        next = bytes.indexOf('<', from + 1);
        // Measured from one "<" to the next or to the end, so the text after a tag counts as well.
        if ((next < 0 ? bytes.size() : next) - from > longestTag)
            refuse(files("TOO_LONG"));
    }
    // Must precede recogniseCharacterSet, which may change the bytes: isAnother compares this with
    // the hash of the file on disk.
    text.fingerprint = QCryptographicHash::hash(bytes, QCryptographicHash::Sha1).toHex();
    // One from a clock that is ahead mustn't keep later ones out.
    text.written = inUtc(qMin(source.lastModified(), QDateTime::currentDateTime()));
    recogniseCharacterSet(text);
    return text;
}

Wording xmlFault(const QXmlStreamReader &xml, const ManifestText &file)
{
    QStringDecoder decode(file.encoding.isEmpty() ? "UTF-8" : file.encoding.constData());
    // Decoded once more from the start, because the end of what was read shows which character
    // stopped the reader.
    const QString text = decode(file.bytes), read = text.left(xml.characterOffset());
    const QString named = file.declared.isEmpty() ? "UTF-8" : file.declared;
    const auto at = [](qint64 line, const Wording &reason) { return worded(files, "AT_LINE", {QString::number(line), reason}); };
    // Goes first, since bytes from another set can cause any of the later faults. The line is the
    // number of line feeds before the first lost character, plus one.
    if (const qsizetype lost = text.indexOf(QChar::ReplacementCharacter); decode.hasError() && lost >= 0)
        return at(text.left(lost).count('\n') + 1, worded(files, "OTHER_SET", {named}));
    // Both patterns must reach the end of the text read: "Smith & " ends in an ampersand and one
    // more character, "a < " likewise in a less-than sign.
    static const QRegularExpression ampersand("&[#\\w]*.?\\z"), lessThan("<.?\\z");
    if (read.contains(ampersand))
        return at(xml.lineNumber(), worded(files, "AMPERSAND"));
    return at(xml.lineNumber(), read.contains(lessThan) ? worded(files, "LESS_THAN") : Wording(xml.errorString()));
}

// SHA-1 in hex as in manifestText, so that the two can be compared.
QString fingerprint(const QString &path)
{
    QFile file(path);
    QCryptographicHash hash(QCryptographicHash::Sha1);
    return file.open(QIODevice::ReadOnly) && hash.addData(&file) ? QString::fromLatin1(hash.result().toHex()) : QString();
}

void readManifestFile(ManifestFile &file, Findings &findings, const ImportProgress &progress)
{
    static const Texts texts("VXImp_Init.lng");
    const ManifestText text = manifestText(file.path);
    // Kept before parsing, which may throw: ImportFile needs it afterwards to see whether the file
    // has been replaced.
    file.content = text.fingerprint;
    file.written = text.written;
    file.characterSet = text.characterSet;
    // A fault of the character set doesn't end the reading, so the user learns of the other faults
    // in the same run.
    if (text.declared.isEmpty())
        findings.add("XML_ENCODE", worded(texts, "XML_ENCODE", {file.name}));
    else if (text.characterSet.isEmpty())
        findings.add("XML_ENCODE_SUPPORT", worded(texts, "XML_ENCODE_SUPPORT", {file.name, text.declared}));
    readManifest(file, text, findings, progress);
}
