/*
 * Turns stored fields into named, numbered lines in a flat list and prepares the texts for them.
 * The class's writing methods all end in the put() that takes an index, which builds the name and
 * passes on any value, blank or not; the others decide which values get there and under which
 * number. The free functions clean, cut and format values and keep no state.
 */
#include "vexo/signing/lines.h"
#include "vexo_comm/vexo_common.h"

QString withoutBreaks(const QString &text)
{
    QString line = text;
    // The pair goes first, or a Windows line break would end up as two blanks.
    line.replace("\r\n", "\n").replace('\r', '\n');
    // Only one break is dropped: "A\n\n" becomes "A" and a blank.
    if (line.endsWith('\n')) // ends the last line, begins no other
        line.chop(1);
    return line.replace('\n', ' ');
}

QString oneLine(const QString &text)
{
    return withoutBreaks(strip(text));
}

QStringList cut(const QString &text, int width, int count)
{
    QStringList pieces;
    for (qsizetype from = 0; from < text.size() && pieces.size() < count;) {
        qsizetype end = qMin(from + width, text.size());
        // If the 70th unit begins such a pair, the piece has 71 units. An empty text gives no
        // pieces at all.
        if (end < text.size() && text.at(end - 1).isHighSurrogate())
            ++end; // two units, one character
        pieces << text.mid(from, end - from);
        from = end;
    }
    return pieces;
}

QList<QStringList> inBlocks(const QStringList &pieces, int size)
{
    QList<QStringList> blocks;
    // The size must be above 0, or the loop would not end. Nine pieces by 5 give blocks of 5 and
    // 4.
    for (qsizetype from = 0; from < pieces.size(); from += size)
        blocks << pieces.mid(from, size);
    return blocks;
}

QString trimmedRight(const QString &text)
{
    qsizetype end = text.size();
    // Takes tabs and other control characters along with blanks.
    while (end > 0 && text.at(end - 1).unicode() <= ' ')
        --end;
    return text.left(end);
}

QString date8(const QDateTime &moment)
{
    return moment.toString("yyyyMMdd");
}

QString fixed2(double number)
{
    return QString::number(number, 'f', 2);
}

QString yesNo(bool yes)
{
    return yes ? QStringLiteral("Y") : QStringLiteral("N");
}

QString yesNo(const Row &row, ColumnName column)
{
    return row.isNull(column) ? QString() : yesNo(row.toBool(column));
}

void Lines::put(const char *name, Index index, const QString &value)
{
    // With the prefix "1:" and the index {2, 3}, NAME becomes 1:NAME[2,3]; without an index there
    // are no brackets.
    m_name = m_prefix;
    m_name += name;
    char separator = '[';
    for (int number : index) {
        m_name += separator;
        m_name += std::to_string(number);
        separator = ',';
    }
    if (index.size())
        m_name += ']';
    m_list.put(m_name, value);
}

void Lines::fields(const Row &row, Index index, std::initializer_list<Field> fields)
{
    for (const Field &field : fields)
        if (const QString value = row.text(field.column); field.when == Always || !isBlank(value))
            put(field.name, index, value);
}

void Lines::pieces(const char *name, Index index, const QStringList &pieces, int from)
{
    for (const QString &piece : pieces)
        put((name + std::to_string(from++)).c_str(), index, piece);
}

void Lines::address(const char *name, int party, const Row &row, const char *columns)
{
    QStringList filled;
    for (char number = '1'; number <= '4'; ++number)
        if (const QString line = row.text(QString(columns) + number); !isBlank(line))
            filled << line;
    pieces(name, {party}, filled);
}

void Lines::channels(const ChannelNames &names, int party, const Row &row, std::initializer_list<Channel> channels)
{
    int number = 0;
    for (const Channel &channel : channels)
        if (present(row, channel.column)) {
            put(names.function, {party}, "IC");
            put(names.number, {party, ++number}, row.text(channel.column));
            put(names.kind, {party, number}, channel.kind);
        }
}

Vessel vesselOf(const Row &row, bool named)
{
    if (!isShip(row.text("TXPRT_MODE")))
        return {};
    // An id comes first unless the caller wants the name; after that, call sign and name are
    // needed together.
    if (present(row, "VESSEL_ID") && !named)
        return {"ZZZ", row.text("VESSEL_ID"), {}};
    if (present(row, "CALL_SIGN") && present(row, "VESSEL_NAME"))
        return {"103", row.text("CALL_SIGN"), row.text("VESSEL_NAME")};
    return {};
}
