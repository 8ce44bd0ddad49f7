// How often each click asks the database: over a network every statement is one trip to the server and back. That is exact and
// the same on every machine; the milliseconds are for whoever tries a slow one:
//
//     ./test --server && export OVRA_TEST_SERVER=$(bench/slow-network.py 127.0.0.1:PORT 3)

#include "bench/program.h"
#include "commkit/CustDialogs.h"
#include "host/datamanager.h"
#include "vexo/dialogs/dialogs.h"
#include "vexo/entry/vexo_openform.h"
#include "vexo/manifest/documents.h"
#include "vexo/manifest/vexo_main.h"
#include "vexo/message/msgtrash.h"
#include "vexo/outline/records.h"
#include "vexo/signing/vexo_SignMsg.h"
#include "vexo_comm/outline.h"

#include <QLineEdit>
#include <QTimer>
#include <QToolButton>

namespace {

// Plays a user's session and counts the statements that each click sends, against a limit. `click`
// does the counting, and one click over its limit makes the program return 1. The clicks are a
// sequence: they share the editor, the selection in the list and the trash, so one that is moved
// or left out changes what the later ones find. Work between them prepares the next one and isn't
// counted.
constexpr int manifests = 100;
// Goes from true to false only, so a later click within its limit can't hide an earlier one.
bool allWithin = true;

void makeManifest(const QString &umr, int bills, int items)
{
    insertData("M_CM",
        {{"UMR", umr}, {"SID", "S"}, {"STATEMENT", "1"}, {"TXPRT_MODE", "1"}, {"IO_BOUND", "I"}, {"STATUS", 3},
            {"MASTER_SEQ", bills + 1}});
    QList<QVariantList> masters, consignments, cargo, documents;
    for (int bill = 1; bill <= bills; ++bill) {
        masters << QVariantList {umr, bill, "BL" + QString::number(bill), 2};
        consignments << QVariantList {umr, bill, 1, "H" + QString::number(bill)};
        for (int item = 1; item <= items; ++item) {
            cargo << QVariantList {umr, bill, 1, item, 2};
            documents << QVariantList {umr, bill, 1, item, 1, "LIC" + QString::number(bill)};
        }
    }
    insertRows("M_MASTER", {"UMR", "MASTER_ID", "MASTER_REF", "CON_SEQ"}, masters);
    insertRows("M_CNSGNT", {"UMR", "MASTER_ID", "CON_ID", "HSE_REF1"}, consignments);
    insertRows("M_CARGO", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "SD_SEQ"}, cargo);
    insertRows("M_SD", {"UMR", "MASTER_ID", "CON_ID", "CARGO_ID", "SD_ID", "DOC_REF"}, documents);
    BuildManifestTree(umr);
}

// In the event loop, as the program has it: between two clicks the host forgets the user's rights.
void click(const char *name, int limit, const std::function<void()> &work)
{
    // The connection's counter runs on, so a click's trips are the difference.
    const int before = Connection::instance().statements();
    double took = 0;
    // Runs as soon as exec() below has started the loop. Capturing by reference is sound because
    // exec() doesn't return before qApp->exit().
    QTimer::singleShot(0, [&] {
        took = milliseconds(work, 1);
        qApp->exit();
    });
    QApplication::exec();
    const int trips = Connection::instance().statements() - before;
    allWithin &= trips <= limit;
    std::printf("%-40s %5d trips   limit %4d %-14s %8.0f ms\n", name, trips, limit, trips <= limit ? "" : "<-- too many", took);
}

QVariantList entries()
{
    return selectRows("MSG_LOG").values("UR");
}

}

int main(int argc, char **argv)
{
    QApplication app(argc, argv);
    const BenchProgram program;
    // Answers Yes where that is offered and OK otherwise, so that no question waits for a user.
    messageResponder = [](const QString &, TMsgDlgButtons buttons) { return buttons.testFlag(mbYes) ? int(mrYes) : int(mrOk); };
    // Takes the place of the BenchHost that BenchProgram has set, whose answers are constants and
    // cost no trips. It must therefore come after `program`.
    HostData host;
    Host::instance().data = &host;
    sLoginID = "U1";
    insertData("USR_RIGHT", {{"UID", sLoginID}, {"SID", "S"}, {"SRVC_ID", "VEXO"}, {"ACCESSRIGHT", "111"}});
    insertData("CMPY_C", {{"SID", "S"}, {"BRNO", "12345678-001"}, {"BRANCHNO", "1"}});
    // M000 to M099; with LARGE there are the 101 manifests that the later clicks name.
    for (int i = 0; i < manifests; ++i)
        makeManifest(QStringLiteral("M%1").arg(i, 3, 10, QChar('0')), 10, 1);
    makeManifest("LARGE", 5000, 4);

    TfrmOpenVexoMsg explorer;
    explorer.show();
    // Reloads and selects everything again before a click that works on the selection, outside the
    // count.
    const auto listAll = [&] {
        explorer.refresh();
        explorer.SelectAllRecord();
    };
    click("list the manifests", 2, [&] { explorer.showMessages("EMCM01"); });
    click("search an exact UMR", 2, [] {
        findMessages(messageType("EMCM01"), {{Where().like("M_CM.UMR", likePattern("M007")), {}}, {}}, "UMR DESC", 10000);
    });

    TfrmCargoManifest *editor = nullptr;
    click("open a small manifest", 8, [&] { editor = openCargoManifest("M000"); });
    // Asks for the page at each use, since moving in the outline may show another one.
    const auto page = [&] { return qobject_cast<RecordPage *>(editor->page()); };
    click("save its first page", 7, [&] {
        page()->form().enter("wRefNo", "V7");
        page()->save();
    });
    // Not counted: the click below shall cost the step from bill 1 to bill 2 alone.
    editor->moveTo({Master, 1});
    click("move to the next bill", 2, [&] { editor->moveTo({Master, 2}); });
    click("go to a bill that a list names", 3, [&] { editor->goTo({Master, 3}); });
    // The events are handled inside the click, so that work which expanding puts off is counted
    // too.
    click("open its branch in the outline again", 1, [&] {
        auto *outline = editor->findChild<OutlineView *>("VSTree");
        outline->collapse(outline->currentIndex());
        outline->expand(outline->currentIndex());
        QApplication::processEvents();
    });

    QList<QVariantList> ports;
    for (int i = 0; i < 28000; ++i)
        ports << QVariantList {"en", QStringLiteral("P%1").arg(i), QStringLiteral("Port %1").arg(i)};
    insertRows("PORT", {"LANG_ID", "PORT", "LOCATION"}, ports);
    auto *button = new QToolButton(editor);
    click("open the list of 28,000 ports", 2, [&] { pickCode(button, CodeTable::Ports, {}, [](const QString &) {}); });
    // Ten letters go in one by one, as if typed, and the limit of 0 demands that narrowing the
    // list doesn't ask the database at all.
    click("type a name in it", 0, [&] {
        for (const QChar letter : QStringLiteral("Port 27999"))
            editor->findChild<QLineEdit *>("edtLocation")->insert(letter);
    });
    editor->close();
    // The empty condition means every manifest, LARGE too.
    updateData("M_CM", {{"STATUS", 3}, {"TOTALLOCK", true}}, {}); // all can be signed, but a program that was killed held them
    click("list 101 manifests that are left locked", 4, [&] { explorer.refresh(); });

    listAll();
    click("sign 101 messages, until the dialog", 10, [&] { explorer.signSelected(); });
    listAll();
    click("duplicate 101 manifests", 101 * 7, [&] { explorer.duplicateSelected(); });
    listAll();
    // The 101 duplicates have joined the list, hence 202. A limit of 60 rules out even one
    // statement for each manifest.
    click("move 202 manifests to the trash", 3 * 20, [&] { explorer.deleteSelected(); });
    // entries() is read inside the click, so its own query counts towards the limit.
    click("take them out again", 3 * 15, [] { RestoreMsgFromTrashBox(entries()); });
    listAll();
    // Fills the trash again, uncounted, for the click that empties it.
    explorer.deleteSelected();
    click("delete them for good", 3 * 60, [] { PhyDel_Msg(entries()); });

    makeManifest("DOCS", 5000, 4);
    // Loading the documents counts as well. 170 trips for 20,000 of them means 118 or more to a
    // trip on average, so saving them one by one would go far over.
    click("save 20,000 changed document numbers", 170, [] {
        CargoDocuments documents("DOCS");
        for (int bill = 1; bill <= 5000; ++bill)
            for (int item = 1; item <= 4; ++item)
                documents.setNumber(documents.find(bill, 1, item), 0, "NEW" + QString::number(bill));
        Transaction transaction;
        documents.save(true);
        transaction.commit();
    });
    return allWithin ? 0 : 1;
}
