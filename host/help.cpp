/*
 * Builds one HTML page from numbered texts and from the menus' own shortcuts, and shows it in a
 * dialog that blocks nothing. The table of keys is read when the dialog is made, so it follows the
 * actions and not a second list. The dialog belongs to the active modal dialog if there is one,
 * else to the main window; asked for again under the same owner, it is only raised.
 */
#include "host/help.h"
#include "commkit/common.h"
#include "platform/service/host.h"

#include <QAction>
#include <QApplication>
#include <QDialog>
#include <QMainWindow>
#include <QMenu>
#include <QMenuBar>
#include <QTextBrowser>
#include <QVBoxLayout>

namespace {

const Texts texts("help.lng");

QString page(const QMainWindow *mainWindow) // which isn't there yet when the first user is asked for
{
    QString html;
    // The numbers must have no gap: with PAGE_1, PAGE_2 and PAGE_4 the loop ends at 3.
    for (int i = 1; !texts(QStringLiteral("PAGE_%1").arg(i)).isEmpty(); ++i)
        html += texts(QStringLiteral("PAGE_%1").arg(i));
    html += "<table cellpadding=3>";
    const auto line = [&](const QString &keys, const QString &text) {
        html += "<tr><td><b>" + keys.toHtmlEscaped() + "</b></td><td>" + text.toHtmlEscaped() + "</td></tr>";
    };
    // Entries of submenus aren't read.
    for (const QAction *menu : mainWindow ? mainWindow->menuBar()->actions() : QList<QAction *>())
        for (const QAction *action : menu->menu()->actions())
            if (!action->shortcut().isEmpty())
                line(action->shortcut().toString(QKeySequence::NativeText), action->iconText());
    // Only the first bar divides: "A|B|C" gives the keys "A" and the text "B|C".
    for (int i = 1; !texts(QStringLiteral("KEY_%1").arg(i)).isEmpty(); ++i)
        line(texts(QStringLiteral("KEY_%1").arg(i)).section('|', 0, 0), texts(QStringLiteral("KEY_%1").arg(i)).section('|', 1));
    return html + "</table>";
}

}

void showHelp()
{
    auto *mainWindow = Host::instance().explorer ? qobject_cast<QMainWindow *>(Host::instance().explorer->window()) : nullptr;
    QWidget *dialog = QApplication::activeModalWidget(); // it blocks all windows but its own
    QWidget *owner = dialog ? dialog : mainWindow;
    auto *window = owner ? owner->findChild<QDialog *>("frmHelp", Qt::FindDirectChildrenOnly) : nullptr;
    if (!window) {
        window = new QDialog(owner);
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
