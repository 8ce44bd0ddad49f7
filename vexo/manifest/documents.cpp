/*
 * Keeps the document numbers of a whole manifest in memory and writes the changed bills back in
 * one go. The constructor reads the cargo items and their documents; find turns a key into an
 * item's position, which the editing methods take. Edits go through setNumber, which alone raises
 * the changed flag, and save works from those flags. Places in an item's list stay put meanwhile:
 * an emptied one is skipped when counting and saving, not removed.
 */
#include "vexo/manifest/documents.h"
#include "platform/data/routines.h"

#include <QMap>

namespace {

constexpr int atOnce = 1000; // bills or items that one statement names

std::array<int, 3> keyOf(const Row &row)
{
    return {row.toInt("MASTER_ID"), row.toInt("CON_ID"), row.toInt("CARGO_ID")};
}

template <typename Work>
void inParts(const QVariantList &values, const Work &work)
{
    for (qsizetype from = 0; from < values.size(); from += atOnce)
        work(values.mid(from, atOnce));
}

}

CargoDocuments::CargoDocuments(const QString &umr) : m_umr(umr)
{
    // The next free id lies above each stored one, even where SD_SEQ lags: with SD_SEQ 3 and a
    // stored id 5 it is 6.
    for (const Row row : selectRows("M_CARGO", {{"UMR", umr}}, {}, "MASTER_ID, CON_ID, CARGO_ID, SD_SEQ"))
        itemOf(keyOf(row)).next = qMax(1, row.toInt("SD_SEQ"));
    for (const Row row : selectRows("M_SD", {{"UMR", umr}})) {
        Item &item = itemOf(keyOf(row));
        item.documents << Document {row.toInt("SD_ID"), row.text("DOC_REF")};
        item.next = qMax(item.next, row.toInt("SD_ID") + 1);
    }
}

CargoDocuments::Item &CargoDocuments::itemOf(const Key &key)
{
    // emplace leaves a known key alone, so the position offered here counts only for a new one.
    // The reference returned holds until the next item is appended.
    const auto [at, isNew] = m_index.emplace(key, int(m_items.size()));
    return isNew ? m_items.emplaceBack(Item {key}) : m_items[at->second];
}

int CargoDocuments::find(int bill, int consignment, int cargo) const
{
    const auto at = m_index.find({bill, consignment, cargo});
    return at == m_index.end() ? -1 : at->second;
}

int CargoDocuments::count(int item) const
{
    const auto &documents = m_items.at(item).documents;
    return int(std::count_if(documents.begin(), documents.end(), [](const Document &one) { return !one.number.isEmpty(); }));
}

QString CargoDocuments::number(int item, int place) const
{
    // value gives an empty document for a place past the end, so callers need not know how long
    // the list is.
    return m_items.at(item).documents.value(place).number;
}

void CargoDocuments::setNumber(int item, int place, const QString &number)
{
    if (this->number(item, place) == number)
        return;
    Item &changed = m_items[item];
    // Places skipped over become empty documents with id 0. A document that is already there keeps
    // its id under the new number.
    if (changed.documents.size() <= place)
        changed.documents.resize(place + 1);
    changed.documents[place].number = number;
    changed.changed = true;
}

bool CargoDocuments::add(int item, const QString &number, int shown)
{
    if (count(item) >= most)
        return false;
    // With 10 places shown and the first 3 filled, place falls from 10 to 3 and the number goes
    // there. With the tenth filled it stays 10, and the number goes behind the whole list: to
    // place 12 if that holds 12.
    int place = shown;
    while (place > 0 && this->number(item, place - 1).isEmpty())
        --place;
    setNumber(item, place < shown ? place : qMax(shown, int(m_items.at(item).documents.size())), number);
    return true;
}

void CargoDocuments::replace(const QList<int> &items, const QString &before, const QString &after)
{
    for (const int item : items)
        for (int place = 0; place < m_items.at(item).documents.size(); ++place)
            if (!number(item, place).compare(before, Qt::CaseInsensitive))
                setNumber(item, place, after);
}

bool CargoDocuments::isChanged() const
{
    return std::any_of(m_items.begin(), m_items.end(), [](const Item &item) { return item.changed; });
}

QStringList CargoDocuments::changedItems() const
{
    QStringList keys;
    for (const Item &item : m_items)
        if (item.changed)
            keys << QStringLiteral("%1;%2;%3").arg(item.key[0]).arg(item.key[1]).arg(item.key[2]);
    return keys;
}

// The documents of changed bills are written anew: two statements for hundreds of documents, where changing each by its key
// would take one a document.
void CargoDocuments::save(bool amendment, const std::function<void(int percent)> &progress) const
{
    QMap<int, QList<QVariantList>> bills; // and the rows of each
    // Naming the key is enough to create an empty entry, so a bill that lost its last document
    // still has its old rows deleted below.
    for (const Item &item : m_items)
        if (item.changed)
            bills[item.key[0]];
    // Unchanged items of such a bill go along, as the delete takes the documents of the whole
    // bill.
    for (const Item &item : m_items) {
        const auto bill = bills.find(item.key[0]);
        if (bill == bills.end())
            continue;
        int next = item.next;
        for (const Document &document : item.documents)
            if (!document.number.isEmpty())
                *bill << QVariantList {
                    m_umr, item.key[0], item.key[1], item.key[2], document.id ? document.id : next++, document.number};
    }
    QVariantList numbers;
    for (const int bill : bills.keys())
        numbers << bill;
    qsizetype done = 0;
    inParts(numbers, [&](const QVariantList &some) {
        deleteData("M_SD", Where {{"UMR", m_umr}}.in("MASTER_ID", some));
        QList<QVariantList> rows;
        for (const QVariant &bill : some)
            rows += bills.value(bill.toInt());
        insertRows("M_SD", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "SD_ID", "DOC_REF"}, rows);
        done += some.size();
        progress(int(100 * done / numbers.size()));
    });

    // Raises SD_SEQ only where it has fallen behind: with 4 and a largest id of 6 it becomes 7.
    // Cargo without documents has no maximum, so the comparison does not hold and the row stays as
    // it is.
    const QString last = QStringLiteral("(SELECT MAX(SD_ID) FROM M_SD WHERE %1)").arg(documentsOfCargo);
    Connection::instance().run("UPDATE M_CARGO SET SD_SEQ = " + last + " + 1 WHERE UMR = ? AND SD_SEQ <= " + last, {m_umr});
    if (amendment)
        markCargo();
}

// Items with the same numbers below many bills, or many consignments of a bill, share a statement: whichever takes fewer.
void CargoDocuments::markCargo() const
{
    static constexpr const char *columns[] = {"MASTER_ID", "CON_ID", "CARGO_ID"};
    std::array<QMap<std::pair<int, int>, QVariantList>, 2> groups; // by the column that varies
    for (const Item &item : m_items)
        if (item.changed)
            for (size_t varies = 0; varies < 2; ++varies)
                groups[varies][{item.key[1 - varies], item.key[2]}] << item.key[varies];
    // A changed cargo item 1 of consignment 1 in each of 300 bills makes one group by bill but 300
    // by consignment, so the bills vary and one statement is enough.
    const size_t varies = groups[0].size() <= groups[1].size() ? 0 : 1;
    for (const auto &[fixed, values] : groups[varies].toStdMap())
        inParts(values, [&, fixed = fixed](const QVariantList &some) {
            updateData("M_CARGO", {{"AMEND", true}},
                Where {{"UMR", m_umr}, {columns[1 - varies], fixed.first}, {"CARGO_ID", fixed.second}}.in(columns[varies], some));
        });
}
