#include "vexo/message/msgstate.h"
#include "vexo/message/msgsubject.h"

namespace {

enum class Obstacle { NoRight, Deleted, TotalLock, AnyLock, OnItsWay, NotReady, NotValid, Signed };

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

    {Act::Sign,   Obstacle::NotReady,  {"MSG_INCOMPLETE1",   mtError}},
    {Act::Sign,   Obstacle::AnyLock,   {"MSG_LOCKED1",       mtError}},
    {Act::Sign,   Obstacle::Deleted,   {"MSG_DELETED3",      mtError}},
    {Act::Sign,   Obstacle::NoRight,   {"MSG_NO_RIGHT_SIGN", mtError}},

    {Act::Export, Obstacle::NoRight,   {"MSG_NO_RIGHT_OPEN", mtError}},
    {Act::Export, Obstacle::NotValid,  {"MSG_INCOMPLETE2",   mtError}},
    {Act::Export, Obstacle::AnyLock,   {"MSG_LOCKED2",       mtError}},
    {Act::Export, Obstacle::Deleted,   {"MSG_DELETED3",      mtError}},

    {Act::Load,   Obstacle::NoRight,   {"MSG_NO_RIGHT_OPEN", mtError}},
    {Act::Load,   Obstacle::Deleted,   {"MSG_DELETED3",      mtError}},
    {Act::Load,   Obstacle::AnyLock,   {"MSG_LOCKED3",       mtError}},
    {Act::Load,   Obstacle::OnItsWay,  {"MSG_LOAD_SIGNED",   mtError}},
    {Act::Load,   Obstacle::Signed,    {"MSG_LOAD_SIGNED",   mtError}},

    {Act::Duplicate, Obstacle::NoRight, {"MSG_NO_RIGHT_OPEN", mtError}},
};

constexpr Right rightOf(Act act)
{
    return act == Act::Delete ? Right::Delete : act == Act::Sign ? Right::Sign : Right::OpenOrCreate;
}

bool stands(Obstacle obstacle, Act act, const MessageType &type, const MessageState &state, Rights &rights)
{
    const bool onItsWay =
        type.sentIsFinal && (IsGeneralStatus(gsSent, state.status) || IsGeneralStatus(gsMVProcessing, state.status));
    switch (obstacle) {
    case Obstacle::NoRight: return !rights.allow(state.party, rightOf(act));
    case Obstacle::Deleted: return state.deleted;
    case Obstacle::TotalLock: return state.totalLock;
    case Obstacle::AnyLock: return state.totalLock || state.inUse;
    case Obstacle::OnItsWay: return onItsWay;
    case Obstacle::NotReady: return onItsWay || !IsGeneralStatus(gsCompleted, state.status);
    case Obstacle::NotValid: return !IsGeneralStatus(gsCompleted, state.status) && !IsGeneralStatus(gsACK, state.status);
    case Obstacle::Signed: return IsGeneralStatus(gsSigned, state.status);
    }
    return true;
}
// clang-format on

}

MessageState MessageState::of(const MessageType &type, const Row &listed)
{
    MessageState state {.status = listed.toInt("STATUS"), .party = listed.text(type.party)};
    if (type.outgoing) {
        state.totalLock = listed.toBool("TOTALLOCK");
        state.inUse = !listed.text("LOCK_USR").isEmpty();
    }
    return state;
}

MessageState MessageState::now(const MessageKey &message)
{
    const MessageType &type = messageType(message.type);
    Rows rows = selectRows(type.table, message.where());
    if (type.outgoing && aVexo_common->ReleaseAbandonedLocks(type, rows))
        rows = selectRows(type.table, message.where());
    const Row row = rows.first();
    MessageState state = of(type, row);
    state.deleted = !row.exists() || row.toBool("DELETED");
    return state;
}

bool Rights::allow(const QString &party, Right right)
{
    const QString question = party + ";" + QString::number(int(right));
    const auto known = m_answers.constFind(question);
    return known != m_answers.constEnd()
        ? *known
        : *m_answers.insert(question, Host::instance().data->accessAllowed("VEXO", party, right));
}

const Refusal *refusal(Act act, const MessageType &type, const MessageState &state, Rights &rights)
{
    for (const Rule &rule : rules)
        if (rule.act == act && stands(rule.obstacle, act, type, state, rights))
            return &rule.refusal;
    return nullptr;
}

static QString reasonAgainst(Act act, const MessageKey &message, const MessageState &state)
{
    static const Texts texts("vexo_openform.lng");
    const MessageType &type = messageType(message.type);
    Rights rights;
    const Refusal *reason = refusal(act, type, state, rights);
    return reason ? texts(reason->key, messageName(message.type, message.header())) : QString();
}

QString refusalToOpen(const MessageKey &message)
{
    return reasonAgainst(Act::Open, message, MessageState::now(message));
}

QString refusalToSign(const MessageKey &message)
{
    MessageState state = MessageState::now(message);
    state.totalLock = state.inUse = false;
    return reasonAgainst(Act::Sign, message, state);
}

int statusAfterChange(const MessageType &type, int status)
{
    for (const TGenStatus part : {gsCompleted, gsACK, gsUndelivered, gsSE, gsAE})
        status = ResetGenStatus(part, status);
    return type.sentIsFinal ? SetGenStatus(gsPrepared, status) : ResetGenStatus(gsSigned, ResetGenStatus(gsSent, status));
}

Commands commandsFor(const MessageType &type, const QList<Row> &selected)
{
    if (selected.isEmpty())
        return {};
    Rights rights;
    Commands commands = Command::Find | Command::Delete;
    const bool single = selected.size() == 1;
    commands.setFlag(Command::Open, single);
    commands.setFlag(Command::Sign, type.outgoing);
    // Government queries are printed together, all else one by one.
    commands.setFlag(Command::Print, single || QLatin1String(type.code) == QLatin1String("EMQU01"));
    for (const Row &message : selected) {
        const MessageState state = MessageState::of(type, message);
        if (commands.testFlag(Command::Open) && refusal(Act::Open, type, state, rights))
            commands.setFlag(Command::Open, false);
        if (commands.testFlag(Command::Delete) && refusal(Act::Delete, type, state, rights))
            commands.setFlag(Command::Delete, false);
        if (commands.testFlag(Command::Sign)
            && (IsGeneralStatus(gsSent, state.status) || refusal(Act::Sign, type, state, rights)))
            commands.setFlag(Command::Sign, false);
        if (commands.testFlag(Command::Print) && !single && !rights.allow(state.party, Right::OpenOrCreate))
            commands.setFlag(Command::Print, false);
    }
    return commands;
}
