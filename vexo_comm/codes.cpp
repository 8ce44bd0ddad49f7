/*
 * Reads code lists, ports and places of cargo handling from the database and forms the texts shown
 * for them. The answers stay in LookUps tables, so a repeated question needs no query; codeText()
 * builds its index from codeList(), and the functions for printed texts build on these look-ups. A
 * table notices a new language or a call of forgetCodes() in isUnknown() and then drops what it
 * holds.
 */
#include "vexo_comm/codes.h"
#include "commkit/coderows.h"
#include "commkit/common.h"
#include "vexo_comm/vexo_common.h"

#include <QElapsedTimer>

namespace {

int lists = 0; // counts how often they were changed

// T needs isEmpty(), which tells a miss from a find. value() checks neither age nor language, so
// isUnknown() has to be asked first, as portOf() does.
template <class T>
class LookUps
{
public:
    const T &operator()(const QString &key, const std::function<T()> &read)
    {
        if (isUnknown(key))
            set(key, read());
        return m_known.constFind(key)->found;
    }
    T value(const QString &key) const { return m_known.value(key).found; }
    void set(const QString &key, const T &found)
    {
        m_known[key].found = found;
        m_known[key].age.start();
    }
    bool isUnknown(const QString &key)
    {
        if (m_language != gsUserLang || m_lists != lists)
            m_known.clear();
        m_language = gsUserLang;
        m_lists = lists;
        const auto known = m_known.constFind(key);
        // An empty answer counts for 10'000 ms, after which the key is unknown again; one with
        // content has no such limit.
        return known == m_known.constEnd() || (known->found.isEmpty() && known->age.elapsed() > 10'000);
    }

private:
    struct Known
    {
        T found;
        QElapsedTimer age;
    };
    QHash<QString, Known> m_known;
    QString m_language;
    int m_lists = 0;
};

LookUps<QList<Row>> ports; // one or none

QString portKey(const QString &code, bool air)
{
    // The star keeps an airport apart from a port of the same code: "hkg" becomes "*HKG" by air
    // and "HKG" otherwise.
    return (air ? "*" : "") + code.toUpper();
}

// The values behind the table's name are those of its first key columns; the next one holds the codes.
CodeList readList(const QString &list)
{
    const QStringList parts = list.split(':');
    const Table &table = Catalogue::instance().table(parts.first());
    // For "MeasureCode:GW" the first key column must equal GW and the next one is the code.
    // LANG_ID is taken out so that it isn't mistaken for either. The text is the first column
    // outside the key or, where there is none, the last key column.
    QStringList keys = table.key;
    keys.removeOne("LANG_ID");
    Where where;
    for (const QString &value : parts.mid(1))
        where.is(keys.takeFirst(), value);
    const auto text = std::find_if(table.columns.begin(), table.columns.end(), [](const Column &column) { return !column.key; });
    return codesFrom(codeRows(table.name, where, table.has("ID") ? "ID" : keys.join(", ")), keys.first(),
        text == table.columns.end() ? keys.last() : text->name);
}

}

void forgetCodes()
{
    // Tables that are static inside functions can't be reached from here, so they compare this
    // count with their own when next asked.
    ++lists;
}

CodeList codesFrom(const Rows &rows, const QString &code, const QString &text)
{
    CodeList codes;
    // Rows A/x, A/y and B/z give A with "x / y" and B with "z". Equal codes that aren't neighbours
    // stay apart, so the order of the rows matters.
    for (const Row row : rows)
        if (codes.isEmpty() || !sameText(codes.last().code, row.text(code)))
            codes << CodeItem {row.text(code), row.text(text)};
        else
            codes.last().text += " / " + row.text(text);
    return codes;
}

CodeList voyageCodes(const QString &list)
{
    const TVexo_common &common = *aVexo_common;
    // Each character is one code, so "1248" makes four items. Another list's name gives none.
    const char *codes = list == "STATEMENT" ? "12" : list == "TXPRT_MODE" ? "1248" : list == "IO_BOUND" ? "IO" : "";
    CodeList items;
    for (const QChar code : QString(codes))
        items << CodeItem {code,
            list == "STATEMENT"      ? common.GetStatementText(code)
                : list == "IO_BOUND" ? common.GetIOBoundText(code)
                                     : common.GetTxprtText(code)};
    return items;
}

CodeList codeList(const QString &list)
{
    static LookUps<CodeList> known;
    return known(list, [&] { return readList(list); });
}

QString codeText(const QString &list, const QString &code)
{
    using Texts = QHash<QString, QString>;
    static LookUps<Texts> known;
    // The codes are folded here and in the question, so that they meet in the same form.
    return known(list, [&] {
        Texts texts;
        for (const CodeItem &item : codeList(list))
            texts.insert(foldKey(item.code), item.text);
        return texts;
    }).value(foldKey(code));
}

Row portOf(const QString &code, bool air)
{
    if (ports.isUnknown(portKey(code, air)))
        readPorts({code}, air);
    return ports.value(portKey(code, air)).value(0);
}

void readPorts(const QStringList &codes, bool air)
{
    const Where listed = Where().in("PORT", QVariantList(codes.begin(), codes.end()));
    // Marks the codes as missing before the rows found replace that. Without it, a code that isn't
    // listed would stay unknown and cost a query each time it is asked for.
    for (const QString &code : codes)
        ports.set(portKey(code, air), {});
    for (const Row port : codeRows(air ? "IATA" : "PORT", listed))
        ports.set(portKey(port.text("PORT"), air), {port});
}

QStringList handlingPlaces(const QString &code)
{
    static LookUps<QStringList> places;
    return places(code, [&] {
        QStringList names; // a code has several: all in one language
        // English is tried when the user's language has no names for the code.
        for (const QString &language : {gsUserLang, QString("en")})
            if (names.isEmpty())
                for (const Row row : selectRows("CHL", {{"LANG_ID", language}, {"CODE", code}}, "DESCRIPTION"))
                    names << row.text("DESCRIPTION");
        return names;
    });
}

QString countryText(const QString &code)
{
    const QString name = codeText("COUNTRY", code);
    return name.isEmpty() ? code : name + " (" + code + ")";
}

QString portText(const QString &code, const QString &description, const QString &country, bool air)
{
    if (code.isEmpty())
        return {};
    // Comes before the look-up, as this code stands for no listed port. The description and
    // country passed in are used in this case alone.
    if (code == "XXXXX")
        return country.isEmpty() ? description : description + " - " + countryText(country);
    const Row port = portOf(code, air);
    const QString of = port.text("COUNTRY");
    return port.exists() ? port.text("LOCATION") + " - " + codeText("COUNTRY", of) + " (" + of + ")" : QString();
}

QString handlingText(const QString &code, const QString &description)
{
    constexpr int most = 10;
    const QString place = strip(code);
    if (place == "XXXX")
        return description;
    const QStringList places = place.isEmpty() ? QStringList() : handlingPlaces(place);
    // Twelve places give the first ten and "/..."; an empty code gives an empty text.
    return places.mid(0, most).join('/') + (places.size() > most ? "/..." : "");
}
