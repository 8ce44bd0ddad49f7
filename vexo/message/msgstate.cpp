/*
 * Decides whether an act on a message is refused, and finds the text that says why. A header row
 * is turned into a MessageState, and refusal() holds this against a table of rules, in which the
 * first rule that applies wins. Some functions read the header from the database first, others
 * judge the rows they are handed. Refusals gathers the reasons for many messages until tell()
 * shows them in one box, while commandsFor() turns the reasons for a selection into the commands
 * that are enabled.
 */
#include "vexo/message/msgstate.h"
#include "vexo/message/msgsubject.h"

namespace {

const Texts texts("vexo_openform.lng");

enum class Obstacle { NoRight, Deleted, TotalLock, AnyLock, OnItsWay, NotReady, NotValid, Signed };

// An obstacle without a rule for an act doesn't hinder that act: Print asks for the right alone,
// and Duplicate passes over locks.
struct Rule
{
    Act act;
    Obstacle obstacle;
    Refusal refusal;
};

// In the order in which the user hears of them.
// clang-format off
constexpr Rule rules[] {
    {Act::Open,   Obstacle::NoRight,   {"MSG_NO_RIGHT_OPEN", mtError}},
    {Act::Open,   Obstacle::Deleted,   {"MSG_DELETED1",      mtError}},
    {Act::Open,   Obstacle::TotalLock, {"MSG_LOCKED5",       mtError}},
    {Act::Open,   Obstacle::OnItsWay,  {"MSG_OPEN_SENDING",  mtWarning}},

    {Act::Delete, Obstacle::Deleted,   {"MSG_DELETED2",      mtError}},
    {Act::Delete, Obstacle::AnyLock,   {"MSG_CANT_DEL",      mtInformation}},
    {Act::Delete, Obstacle::OnItsWay,  {"MSG_DEL_SENDING",   mtInformation}},
    {Act::Delete, Obstacle::NoRight,   {"MSG_NO_RIGHT_DEL",  mtWarning}},

    {Act::Sign,   Obstacle::OnItsWay,  {"MSG_SIGN_SENT",     mtError}},
    {Act::Sign,   Obstacle::Deleted,   {"MSG_DELETED3",      mtError}},
    {Act::Sign,   Obstacle::NotReady,  {"MSG_INCOMPLETE1",   mtError}},
    {Act::Sign,   Obstacle::AnyLock,   {"MSG_LOCKED1",       mtError}},
    {Act::Sign,   Obstacle::NoRight,   {"MSG_NO_RIGHT_SIGN", mtError}},

    {Act::Export, Obstacle::NoRight,   {"MSG_NO_RIGHT_OPEN", mtError}},
    {Act::Export, Obstacle::Deleted,   {"MSG_DELETED3",      mtError}},
    {Act::Export, Obstacle::NotValid,  {"MSG_INCOMPLETE2",   mtError}},
    {Act::Export, Obstacle::AnyLock,   {"MSG_LOCKED2",       mtError}},

    {Act::Load,   Obstacle::NoRight,   {"MSG_NO_RIGHT_OPEN", mtError}},
    {Act::Load,   Obstacle::Deleted,   {"MSG_DELETED3",      mtError}},
    {Act::Load,   Obstacle::AnyLock,   {"MSG_LOCKED3",       mtError}},
    {Act::Load,   Obstacle::OnItsWay,  {"MSG_LOAD_SIGNED",   mtError}},
    {Act::Load,   Obstacle::Signed,    {"MSG_LOAD_SIGNED",   mtError}},

    {Act::Duplicate, Obstacle::Deleted, {"MSG_DELETED3",      mtError}},
    {Act::Duplicate, Obstacle::NoRight, {"MSG_NO_RIGHT_OPEN", mtError}},
    {Act::Print,     Obstacle::NoRight, {"MSG_NO_RIGHT_OPEN", mtError}},
};

// Exporting, loading, duplicating and printing need the same right as opening.
constexpr Right rightOf(Act act)
{
    return act == Act::Delete ? Right::Delete : act == Act::Sign ? Right::Sign : Right::OpenOrCreate;
}

// Types without sentIsFinal are never on their way in this sense, so having been sent stops
// neither their opening nor their deletion.
bool isOnItsWay(const MessageType &type, int status)
{
    return type.sentIsFinal && (IsGeneralStatus(gsSent, status) || IsGeneralStatus(gsMVProcessing, status));
}

bool stands(Obstacle obstacle, Act act, const MessageType &type, const MessageState &state)
{
    switch (obstacle) {
    case Obstacle::NoRight: return !Host::instance().data->accessAllowed("VEXO", state.party, rightOf(act));
    case Obstacle::Deleted: return state.deleted;
    case Obstacle::TotalLock: return state.totalLock;
    // Being in use doesn't stop Open, whose rules ask for TotalLock instead.
    case Obstacle::AnyLock: return state.totalLock || state.inUse;
    case Obstacle::OnItsWay: return isOnItsWay(type, state.status);
    case Obstacle::NotReady: return !IsGeneralStatus(gsCompleted, state.status);
    case Obstacle::NotValid: return !isExportable(state.status);
    case Obstacle::Signed: return IsGeneralStatus(gsSigned, state.status);
    }
    // Reached only by a value outside the enumeration, which then counts as an obstacle, so that
    // the act is refused.
    return true;
}
// clang-format on

}

MessageState MessageState::of(const MessageType &type, const Row &header)
{
    MessageState state {.status = header.toInt("STATUS"), .party = header.text(type.party), .header = header};
    // A message that is gone counts as deleted. A listed row without a DELETED column counts as
    // not deleted.
    state.deleted = !header.exists() || (header.has("DELETED") && header.toBool("DELETED"));
    // For incoming types both locks stay false, so no lock rule can apply to them.
    if (type.outgoing) {
        state.totalLock = header.toBool("TOTALLOCK");
        state.inUse = !header.text("LOCK_USR").isEmpty();
    }
    return state;
}

MessageState MessageState::now(const MessageKey &message, bool opening)
{
    // headersNow() gives one row for each key, so first() has something to return.
    return of(messageType(message.type), headersNow({message}, opening).first());
}

QList<Row> headersNow(const QList<MessageKey> &messages, bool opening)
{
    if (messages.isEmpty())
        return {};
    // The first key decides the table and the key columns for the whole list, which must therefore
    // be of one type. first() needs an element, hence the early return above.
    const MessageType &type = messageType(messages.first().type);
    Rows rows = selectRows(type.table, MessageKey::anyOf(messages));
    // The rows in hand were read before the locks were released, so they are read again when that
    // changed something.
    if (type.outgoing && aVexo_common->ReleaseAbandonedLocks(type, rows, opening))
        rows = selectRows(type.table, MessageKey::anyOf(messages));
    QList<ColumnName> key;
    for (const QString &column : QString(type.key).split(','))
        key << column;
    // Rows are looked up by value, so the values of a MessageKey must stand in the order of the
    // columns in type.key.
    const RowIndex index(rows, key);
    QList<Row> headers;
    // The database may return rows in another order, or fewer. This loop restores the order asked
    // for, and callers rely on it to match header i with message i.
    for (const MessageKey &message : messages)
        headers << index.first(message.values);
    return headers;
}

// The order of the table decides what the user hears: deleting a message that is both deleted and
// locked gives MSG_DELETED2, not MSG_CANT_DEL. The pointer leads into the constant table, so it
// stays valid; iterating over copies would break that.
const Refusal *refusal(Act act, const MessageType &type, const MessageState &state)
{
    for (const Rule &rule : rules)
        if (rule.act == act && stands(rule.obstacle, act, type, state))
            return &rule.refusal;
    return nullptr;
}

QString userNames(const QString &list)
{
    // Empty parts are skipped, so "U1;U2;" becomes "U1, U2" without a trailing comma.
    return list.split(';', Qt::SkipEmptyParts).join(", ");
}

QString whoHasIt(const QString &users)
{
    return users.isEmpty() ? texts("CAP_LOCKED") : texts("CAP_USED_BY", userNames(users));
}

static QString textOf(const Refusal &refusal, const QString &name, const Row &header)
{
    // Without a LOCK_USR column nothing can be said about who has the message, so that part of the
    // text stays empty.
    return texts(refusal.key, name, header.has("LOCK_USR") ? whoHasIt(header.text("LOCK_USR")) : QString());
}

// Reasons add up over several calls on the same object. The result holds the headers of the
// allowed messages alone, so its positions don't match those of `messages`.
QList<Row> Refusals::allowed(Act act, const QList<MessageKey> &messages)
{
    QList<Row> headers;
    const QList<Row> stored = headersNow(messages);
    for (qsizetype i = 0; i < messages.size(); ++i) {
        const Row &header = stored.at(i);
        const MessageType &type = messageType(messages.at(i).type);
        const Refusal *reason = refusal(act, type, MessageState::of(type, header));
        if (!reason) {
            headers << header;
            continue;
        }
        // The same text is kept once, however many messages lead to it.
        if (const QString text = textOf(*reason, messageName(messages.at(i), header), header); !m_reasons.contains(text))
            m_reasons << text;
        // There is one box for all reasons, and its kind is that of the last refusal.
        m_box = reason->box;
    }
    return headers;
}

void Refusals::tell() const
{
    constexpr int readable = 10;
    QStringList reasons = m_reasons.mid(0, readable);
    // With 13 reasons, ten are shown and the last line counts 3 more; with exactly ten there is no
    // such line.
    if (const int more = int(m_reasons.size()) - readable; more > 0)
        reasons << texts("MSG_AND_MORE", more);
    if (!reasons.isEmpty())
        MessageDlgC(reasons.join('\n'), m_box);
}

static QString reasonAgainst(Act act, const MessageKey &message, const MessageState &state)
{
    const Refusal *reason = refusal(act, messageType(message.type), state);
    return reason ? textOf(*reason, messageName(message, state.header), state.header) : QString();
}

QString refusalToOpen(const MessageKey &message)
{
    return reasonAgainst(Act::Open, message, MessageState::now(message));
}

bool opensAtOnce(const MessageKey &message)
{
    const MessageState state = MessageState::now(message);
    // Both questions are put to the same state, so they can't be answered from two different
    // readings.
    return !state.isSigned() && !refusal(Act::Open, messageType(message.type), state);
}

QString refusalToSign(const MessageKey &message)
{
    return refusalToSign(message, headersNow({message}).first());
}

QString refusalToSign(const MessageKey &message, const Row &header)
{
    MessageState state = MessageState::of(messageType(message.type), header);
    // With both locks cleared MSG_LOCKED1 can't come up. Being on its way, deleted, not completed
    // or without the right still counts.
    state.totalLock = state.inUse = false;
    return reasonAgainst(Act::Sign, message, state);
}

void requireRight(const QString &company, Right right)
{
    if (!Host::instance().data->accessAllowed("VEXO", company, right))
        throw texts.error(right == Right::OpenOrCreate ? "MSG_NO_RIGHT_OPEN" : "MSG_NO_RIGHT");
}

bool isExportable(int status)
{
    // The last part accepts a status that is not zero but has an empty low byte: 0x300 passes,
    // while 0 and 0x301 don't pass by it.
    return IsGeneralStatus(gsCompleted, status) || IsGeneralStatus(gsACK, status) || (status && !(status & 0xFF));
}

bool isConcluded(const QString &messageType, int status)
{
    return messageType == "EMDL01" && IsGeneralStatus(gsACK, status);
}

bool isHandedOver(const MessageType &type, const MessageState &state)
{
    return state.isSigned() || isOnItsWay(type, state.status) || isConcluded(type.code, state.status);
}

int statusAfterChange(const MessageType &type, int status)
{
    // ResetGenStatus() takes the status and returns the new one, so each round must work on the
    // result of the one before.
    for (const TGenStatus part : {gsCompleted, gsACK, gsUndelivered, gsSE, gsAE})
        status = ResetGenStatus(part, status);
    // Where sentIsFinal holds, gsSent is not reset here, which keeps the sending known. Other
    // types lose gsSent and gsSigned, and so can go through signing again.
    return type.sentIsFinal ? SetGenStatus(gsPrepared, status) : ResetGenStatus(gsSigned, ResetGenStatus(gsSent, status));
}

// Judges the rows as they were listed, without reading the database again. The first message with
// an obstacle gives the reason, even if a later one has an obstacle that stands higher in the
// table.
QString reasonAgainst(Act act, const MessageType &type, const QList<Row> &listed)
{
    for (const Row &message : listed)
        if (const Refusal *reason = refusal(act, type, MessageState::of(type, message)))
            return textOf(*reason, messageName(type.code, message), message);
    return {};
}

static QString reasonAgainstSigning(const MessageType &type, const QList<Row> &listed)
{
    if (!type.outgoing)
        return texts("MSG_SIGN_INCOMING");
    // The rules know a sent message only by isOnItsWay(), which needs sentIsFinal; this loop
    // refuses sent messages of the other types too. It goes through the whole selection before any
    // other obstacle is looked for.
    for (const Row &message : listed)
        if (IsGeneralStatus(gsSent, message.toInt("STATUS")))
            return texts("MSG_SIGN_SENT", messageName(type.code, message));
    return reasonAgainst(Act::Sign, type, listed);
}

Commands commandsFor(const MessageType &type, const QList<Row> &selected, Reasons &reasons)
{
    reasons.clear();
    // With nothing selected no command is enabled, not even Find, and `reasons` stays empty.
    if (selected.isEmpty())
        return {};
    const QString several = selected.size() > 1 ? texts("MSG_OPEN_MUTI") : QString();
    // Government queries are printed together, all else one by one.
    const bool together = QLatin1String(type.code) == QLatin1String("EMQU01");
    // Several messages can't be opened at once, so that reason comes before the rules for Open.
    // Several can be deleted or signed if none of them is refused.
    reasons = {{Command::Find, {}}, {Command::Open, several.isEmpty() ? reasonAgainst(Act::Open, type, selected) : several},
        {Command::Delete, reasonAgainst(Act::Delete, type, selected)}, {Command::Sign, reasonAgainstSigning(type, selected)},
        {Command::Print, together && !several.isEmpty() ? reasonAgainst(Act::Print, type, selected) : several}};
    Commands commands;
    // A command is enabled exactly when its reason is empty, so a new command needs an entry in
    // `reasons` to appear at all.
    for (auto one = reasons.cbegin(); one != reasons.cend(); ++one)
        commands.setFlag(one.key(), one->isEmpty());
    return commands;
}
