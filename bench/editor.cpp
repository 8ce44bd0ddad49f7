// What opening a manifest, expanding a bill and moving through the outline cost, in a small manifest and a large one.

#include "bench/ratio.h"
#include "vexo/manifest/vexo_main.h"
#include "vexo/outline/records.h"

namespace {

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

void walk(const QString &umr)
{
    TfrmCargoManifest *editor = openCargoManifest(umr);
    for (int i = 0; i < 100; ++i)
        editor->moveTo(i % 2 ? NodePath {Master, 1 + i / 10} : NodePath {Master, 1 + i / 10, 0, 1 + i % 9});
}

}

int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    const BenchDatabase database;
    ServerBasePath = database.folder();
    BenchHost host;
    Host::instance().data = &host;
    TVexo_common common;
    aVexo_common = &common;
    gsUserLang = gsSysLang = "en";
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
            OutlineModel tree(
                "M_TREE", large.where(), [](const NodePath &, const QString &caption) { return caption; }, nullptr);
            tree.find({Master, 2500, 0, 1});
        },
        "read the bills and the bill's consignments",
        [&] {
            selectRows("M_TREE", large.where().is("L0", 2).compare("L1", ">=", 0).is("L2", -1), {}, "L1, CAPTION");
            selectRows("M_TREE", outlineBranch(large, {Master, 2500, 0}), {}, "L3, CAPTION");
        });
    walk("SMALL"); // the pages are made once
    compare(
        "move through 100 nodes of the large one", 1.5, [] { walk("LARGE"); }, "of the small one", [] { walk("SMALL"); });
    return 0;
}
