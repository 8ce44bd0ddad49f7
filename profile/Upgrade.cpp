/*
 * Lists the upgrades found in the UPGRADE table, takes new ones from a folder, and starts their
 * programs. Both ways end alike: the user agrees, the right is checked, a copy of the files is
 * made, and start() closes the main window and launches the copy. Two marks are kept apart for
 * each title: UPGRADED.INI says that an upgrade is done, while the user's settings say only that
 * it was started. The first can take it off the list, the second just moves it down.
 */
#include "profile/Upgrade.h"
#include "commkit/action.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/filedialog.h"
#include "commkit/guard.h"
#include "commkit/sectionlist.h"
#include "platform/data/routines.h"
#include "profile/DiskUpg.h"
#include "profile/tabwindow.h"

#include <QDialogButtonBox>
#include <QFileInfo>
#include <QLabel>
#include <QListWidget>
#include <QProcess>
#include <QPushButton>
#include <QSettings>
#include <QVBoxLayout>

namespace {

const Texts texts("Upgrade.lng");

// An upgrade of the workstation says so itself: one that was called off or has failed can be started again.
bool isDone(const QString &title)
{
    return !TSectionList::ofFile(ProgramPath + "UPGRADED.INI").ReadString("DONE", title, {}).isEmpty();
}

bool wasStarted(const QString &title)
{
    return QSettings().value("Upgrades/" + title).toBool();
}

// Whatever stays open in the main window keeps the upgrade from starting.
void start(const QString &program, const QString &title)
{
    // A main window that refuses to close ends the attempt before anything is launched, logged or
    // marked. Without an explorer there is nothing to close and the program starts at once.
    if (Explorer *explorer = Host::instance().explorer; explorer && !explorer->window()->close())
        return;
    // The program runs detached, so it outlives this process, and with its own folder as the
    // working directory. Failed starts are logged too, but only a successful one sets the mark
    // that wasStarted() reads.
    const bool started = QProcess::startDetached(program, {}, QFileInfo(program).path());
    logAction({}, {texts, "SYS_UPGRADE", {title}, "SYSTEM"}, started, program);
    if (started)
        QSettings().setValue("Upgrades/" + title, true);
    else
        MessageDlgC(texts("MSG_CANT_RUN", program), mtError);
}

bool agrees()
{
    return MessageDlgC(texts("MSG_LOGOUT"), mtConfirmation, mbOKCancel) == mrOk;
}

// Row i of the list widget belongs to entry i of m_upgrades. Whoever reorders or filters one must
// do the same to the other, since show() and run() look an upgrade up by its row number alone.
class TfrmUpgrade : public QDialog
{
public:
    TfrmUpgrade();

private:
    void list();
    void show(int row);
    void run();

    QList<Row> m_upgrades;
    QListWidget *olUpgrades = named("olUpgrades", new QListWidget);
    QLabel *lblEffDate = named("lblEffDate", new QLabel), *mmoDesc = named("mmoDesc", new QLabel);
    QPushButton *btnUpgrade, *btnDisk;
};

TfrmUpgrade::TfrmUpgrade() : QDialog(Host::instance().explorer ? Host::instance().explorer->window() : nullptr)
{
    setObjectName("frmUpgrade");
    auto *column = new QVBoxLayout(this);
    column->addWidget(olUpgrades, 1);
    column->addWidget(lblEffDate);
    mmoDesc->setWordWrap(true);
    mmoDesc->setTextInteractionFlags(Qt::TextSelectableByMouse);
    column->addWidget(mmoDesc, 1, Qt::AlignTop);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Close);
    buttons->button(QDialogButtonBox::Close)->setObjectName("btnClose");
    btnUpgrade = addButton(buttons, "btnUpgrade");
    btnDisk = addButton(buttons, "btnDisk");
    column->addWidget(buttons);
    applyCaptions(this);
    resize(560, 380);
    connect(olUpgrades, &QListWidget::currentRowChanged, this, &TfrmUpgrade::show);
    connect(olUpgrades, &QListWidget::itemActivated, this, &TfrmUpgrade::run);
    connect(btnUpgrade, &QPushButton::clicked, this, &TfrmUpgrade::run);
    connect(btnDisk, &QPushButton::clicked, this, [this] {
        const QString folder = askForFolder(this, texts("CAP_FOLDER"), {});
        if (!folder.isEmpty())
            upgradeFrom(folder);
        // The list is read again even after a cancelled choice, because upgradeFrom() may have
        // added a row or set the started mark.
        list();
    });
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    list();
}

void TfrmUpgrade::list()
{
    m_upgrades.clear();
    olUpgrades->clear();
    // Upgrades for the server stay in the list whatever this workstation has done. The others drop
    // out once they are done here, or when they have no path to copy from.
    for (const Row upgrade : selectRows("UPGRADE", {}, "EFFECTIVE_DT, TITLE"))
        if (upgrade.toBool("SERVER_ONLY") || (!isDone(upgrade.text("TITLE")) && !isBlank(upgrade.text("PATH"))))
            m_upgrades << upgrade;
    // The partition is stable, so each half keeps the order by date and title: with A started and
    // B and C not, A, B, C becomes B, C, A.
    std::stable_partition(m_upgrades.begin(), m_upgrades.end(), // what is new here comes first
        [](const Row &upgrade) { return !wasStarted(upgrade.text("TITLE")); });
    for (const Row &upgrade : std::as_const(m_upgrades))
        olUpgrades->addItem(upgrade.text("TITLE"));
    olUpgrades->setCurrentRow(0);
    // An empty list keeps row -1, and setCurrentRow() then gives no signal; the direct call makes
    // the label say that there is none and disables the button.
    show(olUpgrades->currentRow());
}

void TfrmUpgrade::show(int row)
{
    // value() gives an empty Row for -1 or any other row out of range, so no bounds check is
    // needed here.
    const Row upgrade = m_upgrades.value(row);
    const QDate from = upgrade.toDateTime("EFFECTIVE_DT").date();
    // The first match wins: a started upgrade says so even when it has a valid date, and the date
    // is shown only for one not yet started.
    lblEffDate->setText(!upgrade.exists()       ? texts("CAP_NONE")
            : wasStarted(upgrade.text("TITLE")) ? texts("CAP_STARTED")
            : from.isValid()                    ? texts("CAP_FROM", from.toString("yyyy/MM/dd"))
                                                : texts("CAP_EFF_DT"));
    mmoDesc->setText(upgrade.text("DESCRIPTION"));
    // A missing date doesn't hold an upgrade back, and one dated today can already run. The
    // started mark plays no part, so a failed upgrade can be tried again.
    btnUpgrade->setEnabled(upgrade.exists() && (!from.isValid() || from <= QDate::currentDate()));
}

void TfrmUpgrade::run()
{
    const Row upgrade = m_upgrades.value(olUpgrades->currentRow());
    // Double-clicking or pressing Enter in the list gets here without the button, so the button's
    // state is asked again; otherwise an upgrade could start before its date.
    if (!btnUpgrade->isEnabled() || !agrees())
        return;
    QString program;
    const bool copied = guarded([&] {
        requireRight(GeneralRight::Upgrades); // it may have been withdrawn meanwhile
        program = ownCopy(sharedUpgrade(QFileInfo(upgrade.text("PATH")).path()));
    });
    if (copied)
        start(program, upgrade.text("TITLE"));
}

// Whether the list offers it to all workstations, with the files that the folder has.
bool isListed(const UpgradeFile &upgrade, const QString &folder)
{
    const Row row = selectRow("UPGRADE", {{"TITLE", upgrade.title}, {"ID", upgrade.id}});
    return row.exists() && isShared(QFileInfo(row.text("PATH")).path(), folder);
}

// Throws Error when it can't be installed today.
UpgradeFile readInstallable(const QString &folder)
{
    // An invalid QDate sorts before every valid one, so an upgrade without a date passes the next
    // test.
    const UpgradeFile upgrade = readUpgrade(folder);
    if (upgrade.effective > QDate::currentDate())
        throw texts.error("MSG_NOT_EFF", upgrade.effective.toString("yyyy/MM/dd"));
    if (upgrade.isForServer && isListed(upgrade, folder)) // nobody installs it twice without knowing
        throw texts.error("MSG_INVAILD_VER", upgrade.title);
    if (!upgrade.isForServer && isDone(upgrade.title))
        throw texts.error("MSG_ALREADY_RUN", upgrade.title);
    return upgrade;
}

}

void upgradeFrom(const QString &folder)
{
    UpgradeFile upgrade;
    QString program;
    // Reading and judging the folder comes before the questions, so nobody is asked to confirm an
    // upgrade that can't be installed today.
    if (!guarded([&] { upgrade = readInstallable(folder); }))
        return;
    const QString details = texts(upgrade.isForServer ? "DP_SERVER" : "DP_WS", upgrade.title) + "\n\n" + upgrade.description;
    if (MessageDlgC(details, mtConfirmation, mbOKCancel) != mrOk || !agrees())
        return;
    const bool copied = action({}, {texts, "SYS_BY_DISK", {upgrade.title}, "SYSTEM"}, [&](Transaction &) {
        requireRight(GeneralRight::Upgrades);
        program = ownCopy(folder);
        // This return leaves only the lambda: the action still counts as done and the program is
        // started from the copy just made. The table already offers the same files, so they are
        // not shared a second time.
        if (isListed(upgrade, folder)) // by another workstation, or before it was called off here
            return;
        const QString path = shareUpgrade(upgrade.id);
        // A row with the same title and id may exist with other files behind it. It is removed
        // first, so that the insert replaces it and doesn't add a second one.
        deleteData("UPGRADE", {{"TITLE", upgrade.title}, {"ID", upgrade.id}});
        insertData("UPGRADE",
            {{"TITLE", upgrade.title}, {"ID", upgrade.id}, {"SERVER_ONLY", upgrade.isForServer}, {"PATH", path},
                {"DESCRIPTION", upgrade.description}, {"FILE_DT", upgrade.made}, {"EFFECTIVE_DT", upgrade.effective}});
    });
    if (copied)
        start(program, upgrade.title);
}

void CreateUpgrade()
{
    requireRight(GeneralRight::Upgrades);
    TfrmUpgrade().exec();
}
