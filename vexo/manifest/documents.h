// The supporting documents of all cargo of a manifest, in memory: changed as often as a user likes, then written at once.
//
//     CargoDocuments documents(umr);
//     const int item = documents.find(3, 1, 2); // bill 3, consignment 1, cargo item 2
//     documents.add(item, "LIC-7", 10);
//     documents.replace({item}, "lic-6", "LIC-8");
//     documents.save(isAmendment);
#pragma once

#include <QList>
#include <QString>
#include <array>
#include <functional>
#include <map>

// Joins the rows of M_SD to those of M_CARGO.
inline constexpr char documentsOfCargo[] = "M_SD.UMR = M_CARGO.UMR AND M_SD.MASTER_ID = M_CARGO.MASTER_ID"
                                           " AND M_SD.CON_ID = M_CARGO.CON_ID AND M_SD.CARGO_ID = M_CARGO.CARGO_ID";

class CargoDocuments
{
public:
    static constexpr int most = 99; // that one cargo item may have

    explicit CargoDocuments(const QString &umr);

    int find(int bill, int consignment, int cargo) const; // -1: there is no such item
    int count(int item) const; // of its numbers
    QString number(int item, int place) const; // "" where there is none
    void setNumber(int item, int place, const QString &number); // an empty one deletes the document

    // Puts the number behind the last of the first `shown` places that is filled, else behind all. False: it has the most.
    bool add(int item, const QString &number, int shown);
    // Wherever the old number stands in these items, in any letter case.
    void replace(const QList<int> &items, const QString &before, const QString &after);

    bool isChanged() const;
    QStringList changedItems() const; // "3;1;2"
    // Writes what has changed, in the caller's transaction. Documents keep their ids; in an amendment the cargo is marked.
    void save(
        bool amendment, const std::function<void(int percent)> &progress = [](int) {}) const;

private:
    using Key = std::array<int, 3>; // bill, consignment, cargo item
    struct Document
    {
        int id = 0; // 0: not stored yet
        QString number;
    };
    struct Item
    {
        Key key;
        int next = 1; // free document id
        QList<Document> documents;
        bool changed = false;
    };
    Item &itemOf(const Key &key);
    void markCargo() const;

    QString m_umr;
    QList<Item> m_items;
    std::map<Key, int> m_index;
};
