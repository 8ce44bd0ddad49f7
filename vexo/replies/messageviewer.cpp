/*
 * The window for a received message: it shows the message with its partner, if there is one, and
 * offers the replies and steps that the type allows. The constructor creates the commands before
 * the first reload(), because filling the pages already emits currentChanged and so calls
 * updateCommands. reload() reads the header, rebuilds the pages and then sets m_turnsPage, which
 * decides whether the acknowledge button turns the page or opens the acknowledgement. step()
 * relies on the list of siblings that updateCommands stored last.
 */
#include "vexo/replies/messageviewer.h"
#include "commkit/buttons.h"
#include "commkit/captions.h"
#include "commkit/guard.h"
#include "vexo/message/msgsubject.h"
#include "vexo/replies/messageview.h"
#include "vexo/replies/replies.h"
#include "vexo/replies/vexo_ReplyExisting.h"
#include "vexo/window/msgopen.h"

#include <QAction>
#include <QListWidget>
#include <QMenu>
#include <QToolBar>

namespace {

const Texts words("vexo_replies.lng");

const auto open = [](const MessageKey &message, QWidget *parent) { return new MessageViewer(message, parent); };
// A type added here needs an entry in the constructor's names as well, or its window gets an empty
// object name.
const WindowType windows[] {{"EMQU01", open}, {"EMMD01", open}, {"EMOA01", open}, {"EMDN01", open}, {"EMRV01", open}};

// A notice and its newest voucher are shown together.
QList<MessageKey> pagesOf(const MessageKey &message, const Row &header)
{
    // The map sorts by type code, so EMDN01 precedes EMRV01 whichever of the two was opened. The
    // message itself is always in it, so there is at least one page and at most two.
    QMap<QString, MessageKey> pages {{message.type, message}}; // the notice comes first
    if (const char *other = messageType(message.type).partner; *other && header.exists())
        if (const Row partner = newest(
                messageType(other).table, {{"RID", header.value("RID")}, {"DN_REFNO", header.value("DN_REFNO")}, {"DELETED", 0}});
            partner.exists())
            pages.insert(other, MessageKey::of(other, partner));
    return pages.values();
}

bool isAnswered(const MessageKey &notice)
{
    // An acknowledgement is matched by the notice's reference and RID, which its table keeps as
    // REF_NO and SID.
    const Row header = notice.header();
    return countRows("M_ACK_DR", {{"REF_NO", header.value("DN_REFNO")}, {"SID", header.value("RID")}}) > 0;
}

}

MessageViewer::MessageViewer(const MessageKey &message, QWidget *parent) : MessageWindow(message, words, parent)
{
    static const QHash<QString, QString> names {
        {"EMQU01", "frmGovQuery"}, {"EMMD01", "frmMD"}, {"EMOA01", "frmOMA"}, {"EMDN01", "frmDNRV"}, {"EMRV01", "frmDNRV"}};
    setObjectName(names[message.type]);
    m_pages = new MessagePages(this);
    setCentralWidget(m_pages);
    addReplies();
    if (*viewSpec(message.type).siblings)
        addSteps();
    applyCaptions(this, "MessageViewer");
    // Any turn of the page counts, by tab or by button: from then on the button acknowledges.
    connect(m_pages, &QTabWidget::currentChanged, this, [this] {
        m_turnsPage = false;
        updateCommands();
    });
    // Both sides are in average character widths: at 7 pixels that makes 980 by 938.
    restoreSize(QSize(140, 134) * fontMetrics().averageCharWidth());
    join();
    reload();
    QWidget *items = m_pages->view(m_pages->currentIndex())->items();
    (items ? items : m_pages->currentWidget())->setFocus(); // the arrow keys choose or scroll
}

void MessageViewer::addReplies()
{
    const MessageType &type = messageType(message().type);
    // A type without an indicator can only be acknowledged. The others get a response button and a
    // menu of replies, and m_acknowledge is not set for them.
    if (!*type.indicator) {
        m_acknowledge = command("tlbtnAckToDN", "acknowledged", [this] { acknowledge(); });
        return;
    }
    command("tlbtnReponse", "QR", [this] { openResponse(message()); });
    auto *menu = new QMenu(this);
    const bool query = QLatin1String(type.indicator) == QLatin1String("Q");
    // The inner lambda outlives this call, so it copies to and run. The object name matters:
    // updateCommands finds the action by it. When run returns true, a window for the reply has to
    // be open.
    const auto reply = [&](const char *name, const char *to, bool (*run)(MessageViewer &, const char *)) {
        menu->addAction({}, this,
                [this, to, run] {
                    if (run(*this, to)) // with the dialog gone, this window has come before the reply
                        openWindow(to)->activateWindow();
                })
            ->setObjectName(name);
    };
    // This and byNew capture nothing, so that they convert to the function pointer that reply
    // takes.
    const auto byExisting = [](MessageViewer &viewer, const char *to) {
        return TfrmReplyExisting(viewer.message(), to, &viewer).exec() == QDialog::Accepted;
    };
    const auto byNew = [](MessageViewer &viewer, const char *to) { return replyByNew(viewer.message(), to, &viewer); };
    reply(query ? "mntmByExistCM" : "mntmByExist", "EMCM01", byExisting);
    reply(query ? "mntmByNewCM" : "mntmByNew", "EMCM01", byNew);
    if (query) {
        reply("mntmByExistMT", "EMMT01", byExisting);
        reply("mntmByNewMT", "EMMT01", byNew);
    }
    giveMenu(command("tlbtnManifest", "CM", {}), *tlbrMain, menu);
}

void MessageViewer::addSteps()
{
    m_previous = command("tlbtnPrevious", "previous", [this] { step(-1); });
    m_next = command("tlbtnNext", "next", [this] { step(1); });
}

MessageKey MessageViewer::printed() const
{
    // The page in front may be the partner, so this can differ from message().
    return m_pages->view(m_pages->currentIndex())->message();
}

void MessageViewer::reload()
{
    // Read first, as the title and the search for the partner both depend on it.
    m_header = message().header();
    setWindowTitle(messageName(message().type, m_header));
    const int before = m_pages->count();
    const QList<MessageKey> pages = pagesOf(message(), m_header);
    for (const MessageKey &page : pages) // its own window would say the same
        if (MessageWindow *other = openWindow(page.type); other && other != this && other->message() == page)
            other->close();
    m_pages->showMessages(pages);
    // Only the first load picks the page, so a voucher opened by itself starts on its own page,
    // behind the notice. Later loads leave the user where they are.
    if (!before)
        m_pages->setCurrentIndex(int(pages.indexOf(message())));
    // Must follow showMessages and setCurrentIndex, whose currentChanged clears the flag. Going
    // from 0 or 1 pages to 2 sets it unless the notice is answered; a reload with 2 pages before
    // and after leaves it alone.
    if (m_pages->count() > qMax(before, 1)) // the user is to see them all
        m_turnsPage = !isAnswered(message());
    updateCommands();
}

void MessageViewer::showCorrection(const MessageKey &correction)
{
    if (correction == message())
        return;
    // The correction takes this window over only if party and reference agree with the message
    // shown, and the serial number too where its row has one.
    const Row now = correction.header();
    const MessageType &type = messageType(correction.type);
    const auto isSame = [&](const char *column) { return sameText(now.text(column), header().text(column)); };
    if (isSame(type.party) && isSame(type.reference) && (!now.has("SERIAL_NO") || isSame("SERIAL_NO"))) // a notice has several
        showOther(correction);
}

// ---- The messages before and after

QList<MessageKey> MessageViewer::siblings() const
{
    const MessageType &type = messageType(message().type);
    const QStringList shared = QString(viewSpec(type.code).siblings).split(',', Qt::SkipEmptyParts);
    // The last shared column decides: if it is empty, the message has no siblings, even if the
    // other columns are filled.
    if (shared.isEmpty() || header().text(shared.last()).isEmpty())
        return {};
    Where where {{"DELETED", 0}};
    for (const QString &column : shared)
        where.is(column, header().value(column));
    QList<MessageKey> all;
    // The order by reference, then ICR, is what previous and next go by. Messages of parties that
    // the user has no right to are left out, so stepping passes over them.
    for (const Row row : selectRows(type.table, where, QString(type.reference) + ", ICR"))
        if (Host::instance().data->accessAllowed("VEXO", row.text(type.party), Right::OpenOrCreate))
            all << MessageKey::of(type.code, row);
    return all;
}

// Messages come and go at other workstations. From one that is gone it goes on from where it stood.
void MessageViewer::step(int by)
{
    // If the message shown is gone from the fresh list, the stored one still tells its place. With
    // A, B, C, D stored, B shown, and B and C gone, a step forward starts at 2, skips C and ends
    // at D.
    const QList<MessageKey> now = siblings(), &all = now.contains(message()) ? now : m_siblings;
    qsizetype at = all.indexOf(message()) + by;
    while (at >= 0 && at < all.size() && !now.contains(all.at(at)))
        at += by;
    // Nothing is left in that direction, so only the buttons are brought up to date.
    if (at < 0 || at >= all.size())
        return updateCommands();
    // A copy, since all may refer to m_siblings, which updateCommands replaces.
    const MessageKey target = all.at(at);
    showOther(target);
    logAction({words, by > 0 ? "LOG_OPEN_NEXT" : "LOG_OPEN_PREVIOUS", {header().text(messageType(target.type).reference)}}, true);
}

void MessageViewer::updateCommands()
{
    if (m_acknowledge)
        setCommand(*m_acknowledge, words(m_turnsPage ? "CAP_NEXT" : "CAP_ACK"));
    // Both step buttons are created together, so one test covers them. Of three siblings, the
    // first has only next and the last only previous; a message not in the list has index -1 and
    // gets neither.
    if (m_next) {
        m_siblings = siblings();
        const qsizetype at = m_siblings.indexOf(message());
        m_previous->setEnabled(at > 0);
        m_next->setEnabled(at >= 0 && at < m_siblings.size() - 1);
    }
    const bool mayCreate = Host::instance().data->accessAllowed("VEXO", header().text("RID"), Right::OpenOrCreate);
    const bool manifests = message().type != "EMQU01" || !aVexo_common->GetNoFullManifest();
    const bool direct = aVexo_common->GetDirectSubmit();
    // Names that this window's menu lacks are skipped. mntmByExist is not listed and stays as it
    // was created.
    for (const auto &[name, enabled, shown] :
        {std::tuple {"mntmByNew", mayCreate, true}, {"mntmByNewCM", mayCreate && manifests, true},
            {"mntmByExistCM", manifests, true}, {"mntmByNewMT", mayCreate, direct}, {"mntmByExistMT", true, direct}})
        if (auto *action = findChild<QAction *>(name)) {
            action->setEnabled(enabled);
            action->setVisible(shown);
        }
}

void MessageViewer::acknowledge()
{
    // Subtracting from 1 swaps pages 0 and 1, which is enough as the flag is set only with two
    // pages. The turn clears the flag through currentChanged, so the next click opens the
    // acknowledgement.
    if (m_turnsPage)
        m_pages->setCurrentIndex(1 - m_pages->currentIndex());
    else
        openAcknowledgement(message());
}
