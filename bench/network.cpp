// What the commands of every day cost over a network: how many statements each sends, and how long it takes. A statement is
// one trip to the server and back, or two when it is new.
//
//     ./test --server && export OVRA_TEST_SERVER=$(bench/slow-network.py 127.0.0.1:PORT 3)

#include "bench/program.h"
#include "commkit/CustDialogs.h"
#include "vexo/entry/vexo_openform.h"
#include "vexo/manifest/vexo_main.h"
#include "vexo/message/msgtrash.h"
#include "vexo_comm/outline.h"

namespace {

constexpr int manifests = 100;

void makeManifest(int number)
{
    const QString umr = QStringLiteral("M%1").arg(number, 3, 10, QChar('0'));
    insertData("M_CM",
        {{"UMR", umr}, {"SID", "S"}, {"STATEMENT", "1"}, {"TXPRT_MODE", "1"}, {"IO_BOUND", "I"}, {"STATUS", 3},
            {"MASTER_SEQ", 11}});
    QList<QVariantList> bills, consignments;
    for (int bill = 1; bill <= 10; ++bill) {
        bills << QVariantList {umr, bill, "BL" + QString::number(bill), 2};
        consignments << QVariantList {umr, bill, 1, "H" + QString::number(bill)};
    }
    insertRows("M_MASTER", {"UMR", "MASTER_ID", "MASTER_REF", "CON_SEQ"}, bills);
    insertRows("M_CNSGNT", {"UMR", "MASTER_ID", "CON_ID", "HSE_REF1"}, consignments);
    BuildManifestTree(umr);
}

void measure(const char *name, double limit, const std::function<void()> &work)
{
    const int before = Connection::instance().statements();
    const double took = milliseconds(work, 1);
    std::printf("%-44s %8.0f ms   %5d statements   limit %.0f ms %s\n", name, took, Connection::instance().statements() - before,
        limit, took <= limit ? "" : "  <-- too slow");
}

}

int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    const BenchProgram program;
    messageResponder = [](const QString &message, TMsgDlgButtons buttons) {
        std::printf("  box: %s\n", qPrintable(message));
        return buttons.testFlag(mbYes) ? int(mrYes) : int(mrOk);
    };
    for (int i = 0; i < manifests; ++i)
        makeManifest(i);

    TfrmOpenVexoMsg explorer;
    explorer.show();
    measure("list the manifests", 100, [&] { explorer.showMessages("EMCM01"); });
    measure("list them again", 100, [&] { explorer.refresh(); });
    TfrmCargoManifest *editor = nullptr;
    measure("open a manifest", 300, [&] { editor = openCargoManifest("M000"); });
    measure("go to a bill", 300, [&] { editor->moveTo({Master, 1}); });
    measure("go to the next", 150, [&] { editor->moveTo({Master, 2}); });
    measure("go to a consignment", 300, [&] { editor->moveTo({Master, 2, 0, 1}); });
    measure("go to the stores", 300, [&] { editor->moveTo({StoresHeld}); });
    measure("close it", 150, [&] { editor->close(); });
    measure("move 100 manifests to the trash", 10000, [&] {
        explorer.refresh();
        explorer.SelectAllRecord();
        explorer.deleteSelected();
    });
    measure("delete them for good", 5000, [] {
        QVariantList entries;
        for (const Row entry : selectRows("MSG_LOG"))
            entries << entry.value("UR");
        PhyDel_Msg(entries);
    });
    std::printf("left: %d\n", countRows("M_CM"));
}
