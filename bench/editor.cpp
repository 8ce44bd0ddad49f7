// What opening a manifest, expanding a bill and moving through the outline cost, in a small manifest and a large one.

#include "bench/program.h"
#include "vexo/manifest/vexo_main.h"
#include "vexo/outline/records.h"
#include "vexo/window/msgopen.h"

namespace {

// Sets a large manifest against a small one, or one kind of message against another, so that the
// ratios show how much size or kind matters. makeManifest stores rows and then has the outline
// built from them, asEmptyContainers copies both into the other kind's tables, and walk opens a
// message and moves through it. A manifest must therefore be complete before it is copied.
void makeManifest(const QString &umr, int bills, int consignments)
{
    QList<QVariantList> billRows, consignmentRows;
    for (int bill = 1; bill <= bills; ++bill) {
        billRows << QVariantList {umr, bill, "BL" + QString::number(bill), consignments + 1};
        for (int id = 1; id <= consignments; ++id)
            consignmentRows << QVariantList {umr, bill, id, "H" + QString::number(id)};
    }
    insertData("M_CM",
        {{"UMR", umr}, {"SID", "S"}, {"STATEMENT", "1"}, {"TXPRT_MODE", "1"}, {"IO_BOUND", "I"}, {"MASTER_SEQ", bills + 1}});
    insertRows("M_MASTER", {"UMR", "MASTER_ID", "MASTER_REF", "CON_SEQ"}, billRows);
    insertRows("M_CNSGNT", {"UMR", "MASTER_ID", "CON_ID", "HSE_REF1"}, consignmentRows);
    BuildManifestTree(umr);
}

// A manifest's bills and consignments in a message of empty containers.
MessageKey asEmptyContainers(const QString &umr)
{
    // The new message's ID goes into the statements below as text, while the UMR is bound.
    const QString id =
        insertData("DELTA_CM", {{"MSG_ID", "EMMT01"}, {"SID", "S"}, {"TXPRT_MODE", "1"}, {"IO_BOUND", "I"}}).toString();
    // With ID 7 the first round reads INSERT INTO DELTA_MASTER (ID, MASTER_ID, ...) SELECT 7,
    // MASTER_ID, ... FROM M_MASTER. One list serves both sides, so the columns must have the same
    // names in both tables.
    for (const auto &[table, columns] : {std::pair {"MASTER", "MASTER_ID, MASTER_REF, CON_SEQ"},
             {"CNSGNT", "MASTER_ID, CON_ID, HSE_REF1"}, {"TREE", "L0, L1, L2, L3, L4, L5, L6, CAPTION, HAS_CHILD, ICON"}})
        Connection::instance().run(
            QStringLiteral("INSERT INTO DELTA_%1 (ID, %2) SELECT %3, %2 FROM M_%1 WHERE UMR = ?").arg(table, columns, id), {umr});
    return {"EMMT01", {id.toInt()}};
}

void walk(const MessageKey &message)
{
    // The cast isn't checked: only messages that open in a ManifestEditor may come here.
    auto *editor = static_cast<ManifestEditor *>(showMessage(message));
    // Stays within bills 1 to 10 and consignments 1 to 9, which the small manifest has as well. i
    // = 26 goes to consignment 9 of bill 3, i = 27 to bill 3 itself.
    for (int i = 0; i < 100; ++i)
        editor->moveTo(i % 2 ? NodePath {Master, 1 + i / 10} : NodePath {Master, 1 + i / 10, 0, 1 + i % 9});
}

}

int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    const BenchProgram program;
    makeManifest("SMALL", 10, 10);
    makeManifest("LARGE", 5000, 10);
    Connection::instance().run("ANALYZE"); // a server does so by itself, only later
    const MessageKey large {"EMCM01", {"LARGE"}};

    compare(
        "open 5,000 bills and 50,000 consignments", 2, [] { openCargoManifest("LARGE")->close(); }, "open 10 bills",
        [] { openCargoManifest("SMALL")->close(); });
    OutlineModel outline(
        "M_TREE", large.where(), [](const NodePath &, const QString &caption) { return caption; }, nullptr);
    compare(
        "expand a bill among 5,000", 2,
        [&] {
            // A new model in each run, so that none profits from what an earlier one has read.
            OutlineModel tree(
                "M_TREE", large.where(), [](const NodePath &, const QString &caption) { return caption; }, nullptr);
            tree.find({Master, 2500, 0, 1});
        },
        "read the bills and the bill's consignments",
        [&] {
            // L2 = -1 keeps to the bills themselves and leaves out what lies below them.
            selectRows("M_TREE", large.where().is("L0", 2).compare("L1", ">=", 0).is("L2", -1), {}, "L1, CAPTION");
            selectRows("M_TREE", outlineBranch(large, {Master, 2500, 0}), {}, "L3, CAPTION");
        });
    const MessageKey small {"EMCM01", {"SMALL"}};
    walk(small); // the pages are made once
    compare(
        "move through 100 nodes of the large one", 1.5, [&] { walk(large); }, "of the small one", [&] { walk(small); });

    // 99 times 303 makes 29,997 consignments.
    makeManifest("FULL", 99, 303); // as much as a message of empty containers may hold
    const MessageKey full {"EMCM01", {"FULL"}}, empty = asEmptyContainers("FULL");
    // Once more, because these rows came after the first ANALYZE.
    Connection::instance().run("ANALYZE");
    // Closing the window makes the next run open the message again instead of finding it open.
    const auto openAndWalk = [](const MessageKey &message) {
        walk(message);
        openWindow(message.type)->close();
    };
    compare(
        "open and move through 30,000 consignments of empty containers", 1.5, [&] { openAndWalk(empty); }, "of a manifest",
        [&] { openAndWalk(full); });
    return 0;
}
