/*
 * Keeps a settings text as a plain list of lines and searches it afresh for each request, so there
 * is no parsed copy to keep in step. A section runs from its bracketed header to the next line
 * that begins with '[' or to the end; header() and end() find these bounds, and reading and
 * writing work between them. What comes from a file passes through written() first, which tidies
 * it for the same methods.
 */
#include "commkit/sectionlist.h"
#include "commkit/common.h"

#include <QStringDecoder>

static TSectionList written(const QByteArray &content)
{
    // Some editors write UTF-16, with a mark that says so.
    QStringDecoder decode(QStringConverter::encodingForData(content).value_or(QStringConverter::Utf8));
    const QString text = decode(content);
    QStringList lines;
    for (const QString &line : text.split('\n')) {
        const qsizetype sign = line.indexOf('=');
        // Only the first '=' divides: " a = b=c " becomes "a=b=c". Trimming also takes the '\r' of
        // Windows line ends.
        lines << (sign < 0 ? line.trimmed() : line.left(sign).trimmed() + "=" + line.mid(sign + 1).trimmed());
    }
    return TSectionList(lines.join('\n'), Qt::CaseInsensitive);
}

TSectionList TSectionList::ofFile(const QString &path)
{
    QFile file(path);
    return written(file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray());
}

QString TSectionList::changeFile(
    const QString &path, const std::function<void(TSectionList &)> &change, QFile::Permissions permissions)
{
    QByteArray content;
    // A file that doesn't exist yet counts as empty. One that can't be read ends the call here, or
    // saving would replace it with the changes alone.
    if (const QString reason = QFile::exists(path) ? readFile(path, content) : QString(); !reason.isEmpty())
        return reason;
    TSectionList settings = written(content);
    change(settings);
    // The whole file is written anew from the tidied lines, as UTF-8 even if it was UTF-16.
    return saveFile(path, settings.text().toUtf8(), permissions);
}

void TSectionList::SetText(const QString &text)
{
    QString lines = text;
    lines.replace("\r\n", "\n").replace('\r', '\n');
    // Just one line end goes, the one that text() puts back; empty lines before it stay.
    if (lines.endsWith('\n'))
        lines.chop(1);
    m_lines = lines.isEmpty() ? QStringList() : lines.split('\n');
}

QString TSectionList::text() const
{
    return m_lines.isEmpty() ? QString() : m_lines.join("\r\n") + "\r\n";
}

int TSectionList::header(const QString &section) const
{
    const QString wanted = "[" + section + "]";
    for (int i = 0; i < m_lines.size(); ++i)
        if (m_lines.at(i).compare(wanted, Qt::CaseInsensitive) == 0)
            return i;
    return -1;
}

int TSectionList::end(int header) const
{
    int at = header + 1;
    while (at < m_lines.size() && !m_lines.at(at).startsWith('['))
        ++at;
    // One past the section's last line: the next header, or the size of the list.
    return at;
}

QStringList TSectionList::ReadSection(const QString &section) const
{
    const int at = header(section);
    // With the header at 2 and the end at 5, this takes two lines, 3 and 4.
    return at < 0 ? QStringList() : m_lines.mid(at + 1, end(at) - at - 1);
}

QString TSectionList::ReadString(const QString &section, const QString &ident, const QString &fallback) const
{
    QString value = fallback;
    for (const QString &line : ReadSection(section))
        if (line.startsWith(ident + "=", m_idents))
            value = line.mid(ident.size() + 1);
    return value;
}

void TSectionList::DeleteSection(const QString &section)
{
    if (const int at = header(section); at >= 0)
        m_lines.remove(at, end(at) - at);
}

void TSectionList::WriteSection(const QString &section, const QStringList &lines)
{
    DeleteSection(section);
    m_lines << "[" + section + "]" << lines;
}

void TSectionList::WriteString(const QString &section, const QString &ident, const QString &value)
{
    const QString line = ident + "=" + value;
    const int at = header(section);
    if (at < 0) {
        m_lines << "[" + section + "]" << line;
        return;
    }
    bool replaced = false;
    const int last = end(at);
    for (int i = at + 1; i < last; ++i)
        if (m_lines.at(i).startsWith(ident + "=", m_idents)) {
            // No break here: doubles all get the new value.
            m_lines[i] = line;
            replaced = true;
        }
    if (!replaced)
        m_lines.insert(last, line);
}
