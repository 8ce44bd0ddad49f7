#include "host/help.h"
#include "commkit/common.h"

#include <QAction>
#include <QDialog>
#include <QMainWindow>
#include <QMenu>
#include <QMenuBar>
#include <QPointer>
#include <QTextBrowser>
#include <QVBoxLayout>

namespace {

const Texts texts("help.lng");

QString page(const QMainWindow *mainWindow)
{
    QString html;
    for (int i = 1; !texts(QStringLiteral("PAGE_%1").arg(i)).isEmpty(); ++i)
        html += texts(QStringLiteral("PAGE_%1").arg(i));
    html += "<table cellpadding=3>";
    const auto line = [&](const QString &keys, const QString &text) {
        html += "<tr><td><b>" + keys.toHtmlEscaped() + "</b></td><td>" + text.toHtmlEscaped() + "</td></tr>";
    };
    for (const QAction *menu : mainWindow->menuBar()->actions())
        for (const QAction *action : menu->menu()->actions())
            if (!action->shortcut().isEmpty())
                line(action->shortcut().toString(QKeySequence::NativeText), action->iconText());
    for (int i = 1; !texts(QStringLiteral("KEY_%1").arg(i)).isEmpty(); ++i)
        line(texts(QStringLiteral("KEY_%1").arg(i)).section('|', 0, 0), texts(QStringLiteral("KEY_%1").arg(i)).section('|', 1));
    return html + "</table>";
}

}

void showHelp(QMainWindow *mainWindow)
{
    static QPointer<QDialog> window;
    if (!window) {
        window = new QDialog(mainWindow);
        window->setObjectName("frmHelp");
        window->setWindowTitle(texts("CAP_FORM"));
        window->setAttribute(Qt::WA_DeleteOnClose);
        auto *browser = new QTextBrowser;
        browser->setContextMenuPolicy(Qt::NoContextMenu);
        browser->setHtml(page(mainWindow));
        (new QVBoxLayout(window))->addWidget(browser);
        window->resize(680, 640);
    }
    window->show();
    window->raise();
    window->activateWindow();
}
