/*
 * Turns the user's column settings, one text with sections, into lines of columns for the message
 * lists and back. load() reads the text from the user's row, lines() parses a section or falls
 * back to the built-in columns, and the setters put new texts in m_changed, which goes before what
 * was loaded. The database gets them at save(); another load() before that drops them.
 */
#include "vexo/entry/listlayout.h"
#include "vexo/message/msgcolumns.h"

namespace {

constexpr char inLinesSection[] = "LIST_IN_LINES";

// "UMR=Manifest reference,20,True,DESC". The last three pieces are read from the end: a caption may hold a comma.
ColumnLine parsed(const QString &line, const ListType &type)
{
    // For the line above, fromEnd(3) is "20" and fromEnd(1) "DESC". A caption "Ref, own" makes
    // five pieces: the last three stay right, and the caption is cut to "Ref". Missing pieces read
    // as empty, which gives width 0 and a hidden column.
    const QStringList pieces = line.mid(line.indexOf('=') + 1).split(',');
    const auto fromEnd = [&](int place) { return pieces.value(pieces.size() - place); };
    ColumnLine column {line.section('=', 0, 0), pieces.first(), fromEnd(3).toInt(), fromEnd(2) == "True", fromEnd(1)};
    if (column.width <= 0)
        for (const ListColumn &known : type.columns)
            if (sameText(column.field, known.field))
                column.width = known.width;
    return column;
}

QString written(const ColumnLine &line)
{
    return QStringLiteral("%1=%2,%3,%4,%5")
        .arg(line.field, QString(line.caption).remove(','), QString::number(line.width), line.visible ? "True" : "False",
            line.sort);
}

QStringList builtIn(const ListType &type)
{
    QStringList lines;
    for (const ListColumn &column : type.columns) {
        // A title of 14 characters over a column of width 10 gives 14. MessageGrid::usualWidth()
        // has to reckon the same way to tell which widths the user has changed.
        const int title = int(columnCaption(type.code, column).size());
        lines << written({column.field, columnName(type.code, column), qMax(column.width, title), column.visible,
            column.field == QLatin1String(type.sort) ? "DESC" : ""});
    }
    return lines;
}

// A layout from before the query's date could be listed is replaced.
bool isOutdated(const QString &messageType, const QStringList &lines)
{
    return messageType == "EMQU01" && lines.filter("RECEIVEDDT=").isEmpty();
}

}

void ListLayouts::load()
{
    m_settings.SetText(selectRow("USR", {{"UID", aVexo_common->GetUsrID()}}).text("USR_CUST"));
    m_changed.clear();
}

void ListLayouts::save() const
{
    const Where user {{"UID", aVexo_common->GetUsrID()}};
    Transaction transaction;
    TSectionList settings(selectRow("USR", user).text("USR_CUST")); // another window may have changed the rest
    settings.WriteString("LANG", "UserLanguage", gsUserLang);
    QStringList sections;
    for (const ListType &type : listTypes())
        sections << type.code;
    // A section changed here wins as a whole; the others are written back as just read from the
    // row, not as they were at load().
    for (const QString &section : sections << inLinesSection)
        settings.WriteSection(section, m_changed.value(section, settings.ReadSection(section)));
    updateData("USR", {{"USR_CUST", settings.text()}}, user);
    transaction.commit();
}

ColumnLines ListLayouts::lines(const QString &messageType) const
{
    const ListType &type = listType(messageType);
    QStringList texts = section(messageType);
    if (texts.isEmpty() || isOutdated(messageType, texts))
        texts = builtIn(type);
    ColumnLines lines;
    for (const QString &line : texts)
        if (line.contains('='))
            lines << parsed(line, type);
    return lines;
}

void ListLayouts::setLines(const QString &messageType, const ColumnLines &lines)
{
    QStringList texts;
    for (const ColumnLine &line : lines)
        texts << written(line);
    m_changed[messageType] = texts;
}

bool ListLayouts::isInLines(const QString &messageType) const
{
    return section(inLinesSection).contains(messageType + "=True");
}

void ListLayouts::setInLines(const QString &messageType, bool inLines)
{
    QStringList types = section(inLinesSection);
    types.removeAll(messageType + "=True");
    if (inLines)
        types << messageType + "=True";
    m_changed[inLinesSection] = types;
}
