/*
 * Joins a tree of message types and folders to two views: a pane where the module docks its
 * window, and a list for the folders. The current node decides which of them is seen and who
 * carries out a command, the folder view or the module through callService(). What either can do
 * ends up in showCommands(), which sets the actions, their tips, Ctrl+N and the status line for
 * the node. Timers call follow() to bring in other people's changes, and an event filter holds
 * that back while the mouse is in use. After the constructor, start() has to be called to dock the
 * module and load the first list.
 */
#include "host/mainwindow.h"
#include "commkit/captions.h"
#include "commkit/common.h"
#include "commkit/CustDialogs.h"
#include "commkit/guard.h"
#include "commkit/rights.h"
#include "host/folders.h"
#include "host/folderview.h"
#include "host/help.h"
#include "host/importqueue.h"
#include "platform/data/routines.h"
#include "platform/ui/icons.h"
#include "vexo_comm/messagetypes.h"

#include <QAction>
#include <QApplication>
#include <QCloseEvent>
#include <QLabel>
#include <QMenuBar>
#include <QScreen>
#include <QSettings>
#include <QSplitter>
#include <QStackedWidget>
#include <QStatusBar>
#include <QTableView>
#include <QTimer>
#include <QToolBar>
#include <QToolButton>
#include <QTreeWidget>
#include <QVBoxLayout>
#include <QWindow>

// One line for each command of the toolbar and the menu.
struct CommandRow
{
    Command command;
    const char *name, *icon, *service, *shortcut; // `service` is what the manifest module is asked to do
    bool everywhere; // or does the shortcut belong to the list, because a text field needs the key?
};

namespace {

const Texts texts("ovra.lng");
const Texts names("vexo_common.lng");

// Undelete has no service, so run() passes over it unless a folder is shown.
constexpr CommandRow commandRows[] {
    {Command::Open, "OPEN", "open", "OPEN_CLICK", "Ctrl+O", true},
    {Command::Print, "PRINT", "print", "PRINT_CLICK", "Ctrl+P", true},
    {Command::Sign, "SIGN", "sign", "SIGN_CLICK", "Ctrl+G", true},
    {Command::Delete, "DELETE", "delete", "DELETE_CLICK", "Del", false},
    {Command::Undelete, "UNDELETE", "undelete", nullptr, "Ctrl+R", true},
    {Command::Find, "FIND", "find", "FIND_CLICK", "Ctrl+F", true},
};

// What is done in windows of a module: new profiles, and what there is once for each user or installation.
struct ProfileCommand
{
    const char *name, *icon, *service;
    const char *node = ""; // whose list the new profile is for
    std::optional<GeneralRight> right = {};
    const char *module = "ProfileMgr";
};
// A row with a node goes into the New menu, one without into the administration menu. A row
// without a right, such as MY_PROFILE, needs only its module.
constexpr ProfileCommand profileCommands[] {
    {"NEW_COMPANY", "company", "NEW_CMPY", "COMPANIES", GeneralRight::Companies},
    {"NEW_PARTNER", "partner", "NEW_TP", "PARTNERS", GeneralRight::Partners},
    {"NEW_USER", "in-use", "NEW_USER", "USERS", GeneralRight::Users},
    {"MY_PROFILE", "in-use", "CREATE_USER_FORM"},
    {"OPTIONS", "settings", "CREATE_OPTIONS", "", GeneralRight::Options},
    {"ARCHIVE", "trash", "CREATE_ARCHIVE", "", GeneralRight::Options},
    {"RESTORE", "undelete", "DO_RESTORE", "", {}, "VEXO"},
    {"UPGRADES", "reload", "CREATE_UPGRADE", "", GeneralRight::Upgrades},
};

// How wide the folders are, for each size of font: a larger one needs more.
QString splitterSetting(const QWidget &window)
{
    // A font 16 pixels high is kept under "MainWindow/splitter16". At 20 pixels another key is
    // read, so widths chosen for small letters don't cut off large ones.
    return QStringLiteral("MainWindow/splitter%1").arg(window.fontMetrics().height());
}

constexpr int nodeRole = Qt::UserRole;

// The status line: the user at its right end, and what a module says of its list.
constexpr int userPane = 1, listPane = 2;

}

MainWindow::MainWindow()
{
    setObjectName("frmMain");
    setWindowTitle(texts("CAP_MAIN", sLoginID));

    m_tree = named("treeServices", new QTreeWidget);
    m_tree->setHeaderHidden(true);
    m_tree->setMinimumWidth(180);
    m_tree->setIconSize({18, 18});
    m_tree->setIndentation(14);
    m_pane = named("pnlService", new QWidget);
    (new QVBoxLayout(m_pane))->setContentsMargins(0, 0, 0, 0);
    m_folders = named("pnlFolder", new FolderView);
    m_views = new QStackedWidget;
    m_views->addWidget(m_pane);
    m_views->addWidget(m_folders);

    auto *splitter = named("splitter", new QSplitter);
    splitter->addWidget(m_tree);
    splitter->addWidget(m_views);
    splitter->setStretchFactor(1, 1);
    splitter->setChildrenCollapsible(false);
    setCentralWidget(splitter);

    // The tree must exist by now: buildCommands() ends in showCommands(), which asks for the
    // current node.
    buildCommands();
    buildTree();
    // Taken as its base class, because QTreeView makes sizeHintForColumn() protected.
    const QAbstractItemView &nodes = *m_tree; // a large font needs more
    // At least 330 pixels, more if the widest entry needs it: a hint of 350 gives 374. Saved
    // widths, restored further down, replace this.
    splitter->setSizes({qMax(330, nodes.sizeHintForColumn(0) + 24), 1000});
    connect(m_folders, &FolderView::selectionChanged, this, &MainWindow::showCommands);
    // The shortcut of Delete works only in a widget that holds the action. Without this the Del
    // key would do nothing in the list.
    for (const Command command : {Command::Open, Command::Undelete, Command::Delete})
        m_folders->list()->addAction(m_commands.value(int(command)));
    setStatusText(userPane, texts("CAP_USER", sLoginID));
    auto *version = named("lblVersion", new QLabel(texts("CAP_VERSION", Local_Version)));
    statusBar()->addPermanentWidget(version);
    auto *progress = named("prgImport", new QProgressBar);
    progress->setMaximumWidth(160);
    statusBar()->addPermanentWidget(progress);
    // The progress bar is the queue's parent and deletes it.
    connect(new ImportQueue(progress), &ImportQueue::imported, this, &MainWindow::follow);

    m_putOff.setSingleShot(true);
    connect(&m_putOff, &QTimer::timeout, this, &MainWindow::follow);
    auto *refresh = new QTimer(this);
    connect(refresh, &QTimer::timeout, this, [this] {
        // An active m_putOff means that follow() is still being held back. Then the mouse's rest
        // period is dropped, as an empty deadline counts as expired, but not within three seconds
        // of a click: the next click may be on its way.
        if (m_putOff.isActive() && m_clicked.hasExpired()) // a mouse that never rests doesn't keep the news away for good
            m_mouseInUse = {};
        follow();
    });
    // Text that is no number gives 0, and the timer stays off. Then only a finished import, or an
    // attempt put off after it, calls follow().
    if (const int interval = Host::instance().data->parameter("SYSTEM", "REFRESH_INTERVAL").toInt(); interval > 0)
        refresh->start(interval);

    const QSettings settings;
    // Fails when nothing was saved yet. On a free area of 1280 by 800 the window then gets 1264 by
    // 740.
    if (!restoreGeometry(settings.value("MainWindow/geometry").toByteArray()))
        resize(QSize(1400, 820).boundedTo(screen()->availableSize() - QSize(16, 60))); // its frame and a panel need room, too
    splitter->restoreState(settings.value(splitterSetting(*this)).toByteArray());
    // windowHandle() is null until the native window exists. The class name is needed, because
    // create() of this class writes a message.
    QWidget::create();
    windowHandle()->installEventFilter(this); // hears of the mouse wherever it is in the window
}

void MainWindow::buildCommands()
{
    auto *bar = addToolBar(texts("CAP_TOOLBAR"));
    bar->setObjectName("tlbrMain");
    bar->setMovable(false);
    bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    QMenu *messages = menuBar()->addMenu(texts("CAP_MESSAGES"));
    messages->setToolTipsVisible(true);

    m_new = messages->addMenu(icon("new"), texts("CAP_NEW"));
    m_new->menuAction()->setToolTip(texts("HINT_NEW"));
    m_new->setToolTipsVisible(true);
    // A type with an empty creationLock gets no entry in the New menu.
    for (const MessageType &type : messageTypes())
        if (*type.creationLock) {
            const QString code = type.code;
            QAction *action = m_new->addAction(icon(type.tag), names(code));
            action->setObjectName("mntmNew" + QString(type.tag));
            action->setData(code);
            connect(action, &QAction::triggered, this, [this, code] { this->create(code); });
            // Before setMenuItem(), which looks the name up here and ignores one it doesn't find.
            m_items.insert(action->objectName(), action);
            // The module enables what else it can write.
            setMenuItem(action->objectName(), true, hasService("VEXO") && code == "EMCM01");
        }
    bar->addAction(m_new->menuAction());
    // The menu's action does nothing by itself, so a click anywhere on the button has to open the
    // menu.
    if (auto *button = qobject_cast<QToolButton *>(bar->widgetForAction(m_new->menuAction())))
        button->setPopupMode(QToolButton::InstantPopup);

    for (const CommandRow &row : commandRows) {
        QAction *action = messages->addAction(icon(row.icon), texts(QString("CAP_") + row.name));
        action->setObjectName(QString("mntm") + row.name);
        action->setShortcut(QKeySequence(row.shortcut));
        if (!row.everywhere)
            action->setShortcutContext(Qt::WidgetShortcut);
        // `row` refers to an entry of the static table, so the handler can still use it after the
        // loop.
        connect(action, &QAction::triggered, this, [this, &row] { run(row); });
        bar->addAction(action);
        m_commands.insert(int(row.command), action);
    }
    messages->addSeparator();
    QAction *reload = messages->addAction(texts("CAP_RELOAD"));
    reload->setShortcut(QKeySequence::Refresh);
    // A click on the node that is current already doesn't send currentItemChanged; this reads its
    // list again all the same.
    connect(reload, &QAction::triggered, this, [this] { showNode(m_tree->currentItem()); });
    messages->addSeparator();
    QAction *exit = messages->addAction(texts("CAP_EXIT"), this, &QWidget::close);
    exit->setShortcut(QKeySequence::Quit);
    addProfileCommands();
    QAction *help = menuBar()->addMenu(texts("CAP_HELP"))->addAction(texts("CAP_HELP_PAGE"), this, showHelp);
    help->setShortcut(QKeySequence::HelpContents);
    help->setShortcutContext(Qt::ApplicationShortcut);
    // Comes last, since it runs showCommands(), which needs an action for each row and at least
    // one entry in the New menu.
    setEnabledCommands({});
}

void MainWindow::addProfileCommands()
{
    QMenu *administration = menuBar()->addMenu(texts("CAP_ADMINISTRATION"));
    administration->setToolTipsVisible(true);
    m_new->addSeparator();
    for (const ProfileCommand &row : profileCommands) {
        QAction *action = (*row.node ? m_new : administration)->addAction(icon(row.icon), texts(QString("CAP_") + row.name));
        action->setObjectName(QString("mntm") + row.name);
        action->setData(row.node);
        // The call may have changed the user's rights, so they are shown anew when it returns.
        connect(action, &QAction::triggered, this, [this, &row] {
            guarded([&] { callService(row.module, {row.service, sLoginID}); });
            showRights(*this);
        });
    }
    showRights(*this);
    // Each menu asks for the rights again whenever it opens, and only for its own entries.
    for (QMenu *menu : {m_new, administration})
        connect(menu, &QMenu::aboutToShow, this, [this, menu] {
            try {
                showRights(*menu);
            } catch (const Error &) { // it opens as it was
            }
        });
}

// Given the window it covers all rows, given a menu just those inside it: findChild() doesn't find
// the others, and they are left as they are.
void MainWindow::showRights(const QObject &menu)
{
    for (const ProfileCommand &row : profileCommands) {
        auto *action = menu.findChild<QAction *>(QString("mntm") + row.name);
        if (!action)
            continue;
        const bool allowed = !row.right || Host::instance().data->generalAccessAllowed(*row.right);
        action->setEnabled(allowed && hasService(row.module));
        action->setToolTip(allowed ? tipOf(*action) : whyNotAllowed());
    }
}

void MainWindow::buildTree()
{
    const auto add = [this](QTreeWidgetItem *parent, const QString &text, const QString &name, const char *sign) {
        auto *item = parent ? new QTreeWidgetItem(parent) : new QTreeWidgetItem(m_tree);
        item->setText(0, text);
        item->setData(0, nodeRole, name);
        item->setIcon(0, icon(sign));
        return item;
    };
    // The module and its two groups share the name "VEXO"; locate() stops at the first, which is
    // the module.
    QTreeWidgetItem *module = add(nullptr, texts("CAP_VEXO"), "VEXO", "manifests");
    QTreeWidgetItem *outgoing = add(module, texts("CAP_OUTGOING"), "VEXO", "outgoing");
    QTreeWidgetItem *incoming = add(module, texts("CAP_INCOMING"), "VEXO", "incoming");
    for (const MessageType &type : messageTypes())
        add(type.outgoing ? outgoing : incoming, names(type.code), type.code, type.tag);
    add(nullptr, texts("CAP_OUTBOX"), "OUTBOX", "outbox");
    add(nullptr, texts("CAP_TRASH"), "TRASH", "trash");
    add(nullptr, texts("CAP_IMPORT"), "IMPORT", "imported");
    add(nullptr, texts("CAP_COMPANIES"), "COMPANIES", "company");
    add(nullptr, texts("CAP_PARTNERS"), "PARTNERS", "partner");
    add(nullptr, texts("CAP_USERS"), "USERS", "in-use");
    m_tree->expandAll();
    // Connected only now, so that filling the tree doesn't load a list.
    connect(m_tree, &QTreeWidget::currentItemChanged, this, &MainWindow::showNode);
}

void MainWindow::start()
{
    // The module needs the pane before showNode() can ask it for a list.
    guarded([&] {
        if (hasService("VEXO"))
            callService("VEXO", {"CREATE_OPEN_FORM", QVariant::fromValue(m_pane)});
    });
    // Without a company the program starts at the companies, otherwise at the first message type.
    // locate() selects the node with signals blocked, so the list has to be loaded by the call
    // after it.
    locate(countRows("CMPY_C") ? messageTypes().first().code : "COMPANIES"); // the first thing to do
    showNode(m_tree->currentItem());
    m_tree->setFocus();
}

QString MainWindow::node() const
{
    return m_tree->currentItem() ? m_tree->currentItem()->data(0, nodeRole).toString() : QString();
}

bool MainWindow::showsFolder() const
{
    return folderType(node());
}

void MainWindow::showNode(QTreeWidgetItem *item)
{
    if (!item)
        return;
    guarded([&] {
        m_views->setCurrentWidget(showsFolder() ? static_cast<QWidget *>(m_folders) : m_pane);
        if (showsFolder())
            m_folders->open(node());
        // After open(), because for a folder the commands depend on what the folder view now
        // holds.
        showCommands();
        if (!showsFolder() && hasService("VEXO"))
            callService("VEXO", {"REFRESH_CLICK", node()});
    });
}

// Others work too, and customs answer: the list shows it, but never changes under the user's hands. A new message would move
// the rows away from under the pointer, and a click take another one than was meant.
void MainWindow::follow()
{
    // Any one of these puts the attempt off by a second, and m_putOff comes back here until none
    // is left. A mouse last moved at second 0 holds it back until second 3.
    if (QApplication::activeModalWidget() || QApplication::activePopupWidget() || QApplication::mouseButtons()
        || !m_mouseInUse.hasExpired() || Connection::instance().isInTransaction())
        return m_putOff.start(1000);
    try {
        if (showsFolder())
            m_folders->follow();
        else if (hasService("VEXO"))
            callService("VEXO", {"FOLLOW_OTHERS"});
    } catch (const std::exception &) {
        // Whoever misses something reads the list again, and hears why it fails.
    }
}

bool MainWindow::eventFilter(QObject *, QEvent *event)
{
    // The native window gets the event before the widget under the pointer does, so one filter is
    // enough. Each event starts the three seconds anew.
    if (event->isPointerEvent())
        m_mouseInUse.setRemainingTime(3000);
    if (event->type() == QEvent::MouseButtonPress) // more may follow, as where many messages are selected one by one
        m_clicked = m_mouseInUse;
    return false;
}

void MainWindow::run(const CommandRow &row)
{
    guarded([&] {
        // The folder view gets the command itself, the module the name of its service.
        if (showsFolder()) {
            if (!m_folders->run(row.command)) // its button was enabled until then
                MessageDlgC(whyNotAllowed(), mtInformation);
        } else if (row.service && hasService("VEXO")) {
            callService("VEXO", {row.service});
        }
    });
}

void MainWindow::create(const QString &messageType)
{
    // For "EMCM01" the module is asked for "NEW_EMCM01".
    guarded([&] { callService("VEXO", {"NEW_" + messageType}); });
}

void MainWindow::setStatusText(int pane, const QString &text)
{
    // Labels are made up to the one asked for: a first call with pane 2 makes 0, 1 and 2. The
    // number must be known here, because only the user's label goes to the permanent side.
    while (m_status.size() <= pane) {
        m_status << new QLabel;
        if (m_status.size() - 1 == userPane)
            statusBar()->addPermanentWidget(m_status.last());
        else
            statusBar()->addWidget(m_status.last());
    }
    // Kept even while a folder's summary is shown in its place, so that the module's text is there
    // again when the user goes back to its list.
    if (pane == listPane)
        m_listText = text;
    const QString shown = pane == listPane && showsFolder() ? m_folders->summary() : text;
    m_status.at(pane)->setText(shown);
    m_status.at(pane)->setVisible(!shown.isEmpty());
}

void MainWindow::setEnabledCommands(Commands commands, const Reasons &reasons)
{
    m_enabled = commands;
    m_reasons = reasons;
    showCommands();
}

// A module may report a change of its list while a folder is shown, so what each view says is kept apart.
void MainWindow::showCommands()
{
    // Sends the kept text through once more, since the node may have changed and setStatusText()
    // chooses between it and the folder's summary.
    setStatusText(listPane, m_listText);
    const FolderType *folder = folderType(node());
    const bool allowed = !folder || m_folders->isAllowed();
    // A folder without the right to it offers nothing, whatever is selected.
    const Commands enabled = !folder ? m_enabled : allowed ? m_folders->enabledCommands() : Commands();
    // Ctrl+N writes what the list shows; where that can't be written, a manifest.
    const QList<QAction *> all = m_new->actions();
    // The first entry has Ctrl+N unless the loop finds a better one. At PARTNERS that is
    // NEW_PARTNER, whose data is that node.
    QAction *own = all.first();
    for (QAction *action : all) {
        // Taken from all of them, because Qt triggers neither of two enabled actions that share a
        // shortcut.
        action->setShortcut({});
        // A folder's own entry takes the key even while disabled, so Ctrl+N doesn't write a
        // manifest there instead. A message type's entry must be enabled to get it.
        if (action->data() == node() && (folder || action->isEnabled()))
            own = action;
    }
    own->setShortcut(QKeySequence::New);
    if (folder && own != all.first())
        own->setEnabled(allowed); // the user's rights may have changed
    for (const CommandRow &row : commandRows) {
        QAction *action = m_commands.value(int(row.command));
        // In the trash "CAP_DELETE_TRASH" is tried first, then "CAP_DELETE". An empty text means
        // that there is no special word.
        const auto text = [&](const QString &kind) {
            const QString own = texts(kind + row.name + "_" + node()); // a folder or a list may have another word for it
            return own.isEmpty() ? texts(kind + row.name) : own;
        };
        const bool on = enabled.testFlag(row.command);
        action->setText(text("CAP_"));
        action->setEnabled(on);
        // What a view doesn't offer at all is hidden; what it offers but can't do now stays
        // visible and disabled.
        action->setVisible((folder ? folder->offered : messageCommands).testFlag(row.command));
        const QString reason = !folder ? m_reasons.value(row.command) : allowed ? QString() : whyNotAllowed();
        // A disabled command gives the closest reason there is: the module's own or the missing
        // right, else the general text after the caption.
        action->setToolTip(on ? tipOf(*action) : reason.isEmpty() ? action->iconText() + ": " + text("WHY_") : reason);
    }
}

void MainWindow::setPrintEnabled(bool enabled)
{
    // Only this flag changes; the other commands and the reasons stay as the module last gave
    // them.
    m_enabled.setFlag(Command::Print, enabled);
    showCommands();
}

void MainWindow::setMenuItem(const QString &name, bool shown, bool enabled)
{
    // The toolbar's pop-up and the menu bar show one action; modules know both names.
    QString key = name;
    // replace() changes `key` itself, hence the copy. A name that isn't among the items is passed
    // over.
    if (QAction *action = m_items.value(key.replace("pmtm", "mntm"))) {
        action->setVisible(shown);
        action->setEnabled(enabled);
        // The last two characters choose the text, so an item's name must have at least two.
        const QString why = texts("WHY_NEW_" + key.last(2)); // a type may have its own reason
        action->setToolTip(enabled ? action->text() : why.isEmpty() ? texts("WHY_NEW") : why);
    }
}

void MainWindow::locate(const QString &messageType)
{
    // Selects without loading: with the signals blocked showNode() isn't called, so view and
    // commands are set here. If no node bears the name, nothing changes.
    QTreeWidgetItemIterator all(m_tree);
    for (; *all; ++all)
        if ((*all)->data(0, nodeRole).toString() == messageType) {
            const QSignalBlocker quiet(m_tree); // the module shows it already
            m_tree->setCurrentItem(*all);
            m_views->setCurrentWidget(showsFolder() ? static_cast<QWidget *>(m_folders) : m_pane);
            showCommands();
            return;
        }
}

QWidget *MainWindow::pane() const
{
    return m_pane;
}

void MainWindow::closeEvent(QCloseEvent *event)
{
    // Editors come first: one that keeps its edits open keeps the program open.
    for (QWidget *other : QApplication::topLevelWidgets())
        if (other != this && other->isVisible() && other->isWindow() && !other->close())
            return event->ignore();
    // Only when no other window has refused. Earlier, the program might stay open with its docked
    // window gone.
    guarded([&] {
        if (hasService("VEXO"))
            callService("VEXO", {"FREE_OPEN_FORM"});
    });
    QSettings settings;
    settings.setValue("MainWindow/geometry", saveGeometry());
    // The key is made from the font as it is now, the same way as when the widths are read.
    settings.setValue(splitterSetting(*this), findChild<QSplitter *>("splitter")->saveState());
    event->accept();
}

void MainWindow::languageChanged()
{
    // Closing the last window would otherwise end the event loop with code 0, and `restart` might
    // not get through. If an editor refuses to close, the program goes on and the setting is put
    // back.
    QApplication::setQuitOnLastWindowClosed(false);
    if (close())
        QApplication::exit(restart);
    QApplication::setQuitOnLastWindowClosed(true);
}
