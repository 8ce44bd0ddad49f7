/*
 * Checks how queued files are imported. The first test registers a service that records its calls
 * and lets the test decide when a file is done; the second uses the real service and files dropped
 * into the Import folder, which another process reads. In both, work() drives the queue and the
 * parameter AUTOMATION/AUTOIMPORT switches it on. Each test takes its service away at the end,
 * because the registration would outlive it.
 */
#include "host/importqueue.h"
#include "commkit/common.h"
#include "commkit/CustDialogs.h"
#include "host/datafolder.h"
#include "platform/data/routines.h"
#include "tests/support/database.h"
#include "vexo/entry/InitVexo.h"

#include <QApplication>
#include <QDialog>
#include <QPlainTextEdit>
#include <QScopedValueRollback>
#include <QTest>

using Imports = DatabaseTest;

namespace {

// A failing assertion leaves only this helper, not the test that called it. The file is closed,
// and so complete, on return.
void write(const QString &path, const QString &text)
{
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(text.toUtf8());
}

}

TEST_F(Imports, RunOneFileAtATimeAndOnlyWhenSwitchedOn)
{
    // Entered in reverse, to show that files are taken in the order of their paths: a.xml comes
    // first.
    for (const char *file : {"/in/b.xml", "/in/a.xml"})
        insertData("IMPORT_Q", {{"FLATFILE", file}, {"SRVC_ID", "VEXO"}, {"STATUS", 3}});
    QStringList asked;
    bool *done = nullptr;
    registerService("VEXO", [&](const QVariantList &arguments) {
        asked << arguments.first().toString() + arguments.value(1).toString();
        // The fifth argument points to the flag by which the service reports the end of an import.
        // The test keeps it to set it later.
        if (arguments.first() == "IMPORT_MSG")
            done = arguments.at(4).value<bool *>();
    });
    QProgressBar progress;
    auto *queue = new ImportQueue(&progress);
    queue->work();
    EXPECT_EQ(asked, QStringList());

    data.parameters["AUTOMATION/AUTOIMPORT"] = "true";
    queue->work();
    queue->work(); // the first file is still being read
    EXPECT_EQ(asked, QStringList({"UPDATE_QUEUE", "IMPORT_MSG/in/a.xml"}));
    // What a finished import leaves behind: no row in the queue, and the flag set.
    deleteData("IMPORT_Q", {{"FLATFILE", "/in/a.xml"}});
    *done = true;
    queue->work();
    EXPECT_EQ(asked.last(), "IMPORT_MSG/in/b.xml");
    // The service refers to local variables of this test, so it must not stay registered.
    registerService("VEXO", {});
}

// The program itself does it, in a process of its own.
TEST_F(Imports, GoOnBesideTheWindow)
{
    // The other process has to find the same database, so a server's port and name are written
    // where it looks for them.
    if (db.isServer())
        write(folder.filePath("dbsvr.ini"),
            QStringLiteral("[DB]\nPort=%1\nUser=postgres\nDatabase=%2\nTLS=no\n")
                .arg(qEnvironmentVariable("OVRA_TEST_SERVER").section(':', 1),
                    db.read("SELECT current_database() AS NAME").first().text("NAME")));
    setUpDatabase();
    insertData("CMPY_C", {{"SID", "ACME01"}, {"BRNO", "12345678-001"}, {"BRANCHNO", "1"}});
    // In capitals here and small in the test above: both switch the import on.
    data.parameters["AUTOMATION/AUTOIMPORT"] = "TRUE";
    registerService("VEXO", InitService);
    const auto drop = [&](const char *name, const char *carrier) {
        write(folder.filePath("Import/") + name,
            QStringLiteral("<?xml version=\"1.0\" encoding=\"UTF-8\"?><Manifest><Header manifestRefNo=\"V1\" ioBound=\"I\" "
                           "transportMode=\"1\" statement=\"1\" submissionType=\"F\" carrier=\"%1\"/></Manifest>")
                .arg(carrier));
    };
    makeFolder(folder.filePath("Import"));
    drop("a.xml", "ACME01");
    {
        // The bar is gone at once, like a window closed just after the start. Nothing is imported
        // by then, and a.xml is left for the next queue.
        QProgressBar closed;
        (new ImportQueue(&closed))->work();
    }
    EXPECT_EQ(countRows("M_CM"), 0);

    const QScopedValueRollback screen(messageResponder, {}); // windows open
    drop("b.xml", "NOBODY");
    QProgressBar progress;
    auto *queue = new ImportQueue(&progress);
    int imported = 0;
    QObject::connect(queue, &ImportQueue::imported, queue, [&] { ++imported; });
    QDialog question; // which the list of failures must not cover
    // open() makes the dialog modal but returns at once, so the test can go on beneath it.
    question.open();
    queue->work();
    EXPECT_FALSE(progress.isHidden());
    // Two files: a.xml, left over from above, and b.xml, whose carrier is unknown. The signal
    // comes for a failed file, too.
    EXPECT_TRUE(QTest::qWaitFor([&] { return imported == 2; }, 60000));
    const Row manifest = selectRow("M_CM", {});
    EXPECT_EQ(manifest.text("CREATEDUID"), "U1");
    EXPECT_FALSE(manifest.toBool("DELETED") || manifest.toBool("TOTALLOCK"));
    EXPECT_EQ(countRows("M_CM"), 1);

    QPlainTextEdit *failures = nullptr;
    for (QWidget *window : QApplication::topLevelWidgets())
        if (window->objectName() == "frmImportFailures")
            failures = window->findChild<QPlainTextEdit *>();
    ASSERT_TRUE(failures);
    EXPECT_TRUE(failures->toPlainText().contains("NOBODY")) << qPrintable(failures->toPlainText());
    // The list is filled already but waits until the modal dialog has closed.
    EXPECT_FALSE(failures->isVisible());
    question.close();
    EXPECT_TRUE(QTest::qWaitFor([&] { return failures->isVisible(); }));
    EXPECT_FALSE(QApplication::activeModalWidget());
    delete failures->window();
    registerService("VEXO", {});
}
