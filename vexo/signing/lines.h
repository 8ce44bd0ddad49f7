// Writes stored fields as the named lines that the map files read.
#pragma once

#include "commkit/Xlat_Ex.h"
#include "platform/data/rows.h"

QString withoutBreaks(const QString &text); // a blank for every line break
QString oneLine(const QString &text); // that, and without blanks around it
// Consecutive pieces of a text; what is longer than `count` pieces is not sent.
QStringList cut(const QString &text, int width, int count);
QList<QStringList> inBlocks(const QStringList &pieces, int size); // a segment holds only so many
QString trimmedRight(const QString &text);
QString date8(const QDateTime &moment); // 20241105
QString fixed2(double number); // 2.00
QString yesNo(bool yes);
QString yesNo(const Row &row, ColumnName column); // empty when unanswered
inline bool present(const Row &row, ColumnName column)
{
    return !isBlank(row.text(column));
}

class Lines
{
public:
    using Index = std::initializer_list<int>; // NAME[1,2]

    void setPrefix(const std::string &prefix) { m_prefix = prefix; } // of the lines that follow

    void put(const char *name, const QString &value) { put(name, {}, value); }
    void put(const char *name, Index index, const QString &value);

    // Stored fields under their lines' names. `Filled` ones are left out when they are blank.
    enum When { Always, Filled };
    struct Field
    {
        const char *name, *column;
        When when = Always;
    };
    void fields(const Row &row, Index index, std::initializer_list<Field> fields);

    // Pieces of a text under NAME1, NAME2, ...; `from` is the first number.
    void pieces(const char *name, Index index, const QStringList &pieces, int from = 1);
    // The four lines of an address under NAME1 to NAME4, closed up where some are blank.
    void address(const char *name, int party, const Row &row, const char *columns);

    // Ways to reach a party, in the order given: a line for the contact's function, the number and its kind.
    struct Channel
    {
        const char *column, *kind; // TE telephone, FX fax, EM mail, EI EDIFACT mailbox, AJ pager
    };
    struct ChannelNames
    {
        const char *function, *number, *kind;
    };
    void channels(const ChannelNames &names, int party, const Row &row, std::initializer_list<Channel> channels);

    const FlatList &list() const { return m_list; }
    void clear() { m_list.clear(); }

private:
    std::string m_prefix, m_name;
    FlatList m_list;
};

// How a vessel is named: by its id alone, or by call sign and name.
struct Vessel
{
    QString codeList, id, name; // the code list is empty when the vessel can't be named
};
Vessel vesselOf(const Row &row, bool named);
