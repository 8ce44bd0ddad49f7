#include "host/importqueue.h"
#include "platform/data/routines.h"
#include "tests/support/database.h"

#include <QCoreApplication>

using Imports = DatabaseTest;

TEST_F(Imports, RunOneFileAtATimeAndOnlyWhenSwitchedOn)
{
    for (const char *file : {"/in/b.xml", "/in/a.xml"})
        insertData("IMPORT_Q", {{"FLATFILE", file}, {"SRVC_ID", "VEXO"}, {"STATUS", 3}});
    QStringList asked;
    bool *done = nullptr;
    registerService("VEXO", [&](const QVariantList &arguments) {
        asked << arguments.first().toString() + arguments.value(1).toString();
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
    deleteData("IMPORT_Q", {{"FLATFILE", "/in/a.xml"}});
    *done = true;
    queue->work();
    EXPECT_EQ(asked.last(), "IMPORT_MSG/in/b.xml");
    registerService("VEXO", {});
}
