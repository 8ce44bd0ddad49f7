/*
 * Turns a manifest's records, or the template in TREE_SETUP, into the flat rows of an outline
 * table. Nesting is expressed by the levels alone: a child repeats its parent's levels and adds
 * one. Outline gathers the rows in memory and inserts them in one call. BuildManifestTree reads
 * all its data and completes the rows before it opens the transaction that replaces the old
 * outline.
 */
#include "vexo_comm/outline.h"

namespace {

// Collects the rows of an outline; levels that aren't given are -1.
struct Outline
{
    QVariant key;
    QList<QVariantList> rows;

    // The values must follow the order of the column names in write(): the key, seven levels, then
    // caption, child flag and icon. {Master, 7} is stored as 2, 7 and five times -1.
    void add(const QString &caption, const QList<int> &levels, bool hasChild, int icon)
    {
        QVariantList row;
        row.reserve(11);
        row << key;
        for (int i = 0; i < 7; ++i)
            row << levels.value(i, -1);
        row << caption << hasChild << icon;
        rows << std::move(row);
    }
    void write(const QString &table, const QString &keyColumn) const
    {
        insertRows(table, {keyColumn, "L0", "L1", "L2", "L3", "L4", "L5", "L6", "CAPTION", "HAS_CHILD", "ICON"}, rows);
    }
};

}

// The suffixes are data: the caption is stored with them, whatever language its reader has.
QString billCaption(int masterId, const QString &reference, const QString &consolidation)
{
    // The comparison is exact, so any other text gives no suffix. Bill 3 with "ABC" and "True"
    // becomes "[3] ABC (Consolidated Shipment)".
    const char *suffix = consolidation == "True" ? " (Consolidated Shipment)"
        : consolidation == "False"               ? " (Non-Consolidated Shipment)"
                                                 : "";
    return (masterId ? QStringLiteral("[%1] ").arg(masterId) : QString()) + reference + suffix;
}

QString joinReferences(QStringList references)
{
    // Gaps in the middle stay, so that "A", "", "B", "" becomes "A, , B".
    while (!references.isEmpty() && references.last().isEmpty())
        references.removeLast();
    return references.join(", ");
}

QString consignmentCaption(int consignmentId, const QStringList &references)
{
    return QStringLiteral("[%1] ").arg(consignmentId) + joinReferences(references);
}

QString cargoCaption(int number)
{
    return QStringLiteral("Item %1").arg(number);
}

void createOutline(const QString &table, const QString &keyColumn, const QVariant &key, const QList<int> &without)
{
    Outline outline {key, {}};
    for (const Row row : selectRows("TREE_SETUP", Where().compare("L0", ">", 0))) {
        if (without.contains(row.toInt("L0")))
            continue;
        QList<int> levels;
        // L6 is not read from the template; add() fills it with -1.
        for (const char *level : {"L0", "L1", "L2", "L3", "L4", "L5"})
            levels << row.toInt(level);
        outline.add(row.text("CAPTION"), levels, false, row.toInt("ICON"));
    }
    outline.write(table, keyColumn);
}

void BuildManifestTree(const QString &umr)
{
    const Where manifest {{"UMR", umr}};
    const Rows bills = selectRows("M_MASTER", manifest, {}, "MASTER_ID, MASTER_REF, CONSOLIDATION");
    const Rows consignments =
        selectRows("M_CNSGNT", manifest, {}, "MASTER_ID, CON_ID, HSE_REF1, HSE_REF2, HSE_REF3, HSE_REF4, HSE_REF5");
    const Rows cargo = selectRows("M_CARGO", manifest, {}, "MASTER_ID, CON_ID, CARGO_ID");
    const Rows references = selectRows("M_REF", manifest), queries = selectRows("M_QRYDTL", manifest);
    // The indexes spare a search through all rows for each bill and consignment. They give
    // positions, which have to be looked up in the same Rows they were built from.
    const RowIndex consignmentsOf(consignments, {"MASTER_ID"}), cargoOf(cargo, {"MASTER_ID", "CON_ID"});
    const RowIndex itemsOf(queries, {"QUERY_REF_NO"});

    Outline outline {umr, {}};
    outline.add("General", {General}, false, folderIcon);
    outline.add("Master", {Master}, !bills.isEmpty(), folderIcon);
    for (const Row bill : bills) {
        const int id = bill.toInt("MASTER_ID");
        const QList<int> &own = consignmentsOf.find({id});
        outline.add(
            billCaption(id, bill.text("MASTER_REF"), bill.text("CONSOLIDATION")), {Master, id}, !own.isEmpty(), recordIcon);
        // The folders "Consignment" and "Cargo" take a level of their own, with the number 0.
        // Cargo 9 in consignment 5 of bill 2 thus lies at 2, 2, 0, 5, 0, 9.
        if (!own.isEmpty())
            outline.add("Consignment", {Master, id, 0}, true, folderIcon);
        for (const int at : own) {
            const Row consignment = consignments.at(at);
            const int con = consignment.toInt("CON_ID");
            const QList<int> &items = cargoOf.find({id, con});
            // Consignment 5 is shown as "[5] H1, H2" under a consolidated bill, otherwise as "[5]"
            // when it has cargo and as "5" when it has none.
            QString caption = QString::number(con); // without house bills there is nothing to name
            if (bill.toBool("CONSOLIDATION")) {
                QStringList houses {consignment.text("HSE_REF1"), consignment.text("HSE_REF2"), consignment.text("HSE_REF3"),
                    consignment.text("HSE_REF4"), consignment.text("HSE_REF5")};
                // Here gaps in the middle go too, unlike in joinReferences(), which drops only
                // empty references at the end.
                houses.removeAll(QString());
                caption = consignmentCaption(con, houses);
            } else if (!items.isEmpty()) {
                caption = "[" + caption + "]";
            }
            outline.add(caption, {Master, id, 0, con}, !items.isEmpty(), recordIcon);
            if (!items.isEmpty())
                outline.add("Cargo", {Master, id, 0, con, 0}, true, folderIcon);
            // The caption counts anew from 1 in each consignment, while the level keeps the stored
            // CARGO_ID: ids 4 and 7 appear as "Item 1" and "Item 2".
            int number = 0;
            for (const int item : items)
                outline.add(cargoCaption(++number), {Master, id, 0, con, 0, cargo.at(item).toInt("CARGO_ID")}, false, recordIcon);
        }
    }
    outline.add("Terminal Operator", {TerminalOperator}, false, folderIcon);
    outline.add("Dutiable Stores Held", {StoresHeld}, false, folderIcon);
    outline.add("Dutiable Stores Load", {StoresLoad}, false, folderIcon);
    outline.add("Container", {Containers}, false, folderIcon);
    outline.add("Forwarder", {Forwarders}, false, folderIcon);

    if (!references.isEmpty()) {
        // The groups are collected apart, because the heading has to precede them and its child
        // flag depends on whether there are any.
        Outline groups {umr, {}};
        int group = 0;
        for (const Row reference : references) {
            const QString number = reference.text("REF_NO");
            const QList<int> &items = itemsOf.find({number});
            // Skipping before the counter rises keeps the group numbers without gaps.
            if (!sameText(reference.text("RESPONSE_IND"), "Q") || items.isEmpty())
                continue;
            // The second level is this running number and not the reference: item 3 of the second
            // group lies at 8, 2, 3.
            groups.add(number, {ReferenceDetails, ++group}, true, folderIcon);
            for (const int at : items) {
                const int item = queries.at(at).toInt("QUERY_ITEMNO");
                groups.add(QString::number(item), {ReferenceDetails, group, item}, false, recordIcon);
            }
        }
        outline.add("Reference Details", {ReferenceDetails}, group > 0, folderIcon);
        outline.rows += groups.rows;
    }
    outline.add("Declaration", {Declaration}, false, folderIcon);

    // Deleting must come first, since it removes every row of this UMR; the commit is reached only
    // after both steps.
    Transaction transaction;
    deleteData("M_TREE", manifest);
    outline.write("M_TREE", "UMR");
    transaction.commit();
}

void buildMissingTrees()
{
    // M_TREE must hold no null UMR, as NOT IN would then be true for no manifest at all.
    for (const Row manifest : selectRows("M_CM", Where().raw("UMR NOT IN (SELECT UMR FROM M_TREE)"), {}, "UMR"))
        BuildManifestTree(manifest.text("UMR"));
}
