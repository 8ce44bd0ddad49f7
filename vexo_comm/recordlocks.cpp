// The marks of the users who have a message open, and the locks of whole messages.
#include "platform/data/messagerows.h"
#include "platform/data/release.h"
#include "vexo_comm/vexo_common.h"

namespace {
const Texts texts("vexo_common.lng");
}

QString TVexo_common::GetLockUsr(const QString &list) const
{
    return list.contains(';') ? list.section(';', 0, 0) : QString();
}

QString TVexo_common::RemoveLockUsr(const QString &list, const QString &user) const
{
    QStringList kept;
    for (const QString &entry : list.split(';', Qt::SkipEmptyParts))
        if (!sameText(entry, user))
            kept << entry + ";";
    return kept.join("");
}

bool TVexo_common::HasLockUsr(const QString &list, const QString &user) const
{
    return list.split(';').contains(user, Qt::CaseInsensitive);
}

bool TVexo_common::IsViewByOtherUsr(const QString &list) const
{
    return !RemoveLockUsr(list, GetUsrID()).isEmpty();
}

int UserCount(const QString &list)
{
    return int(list.count(';'));
}

// In one statement: of two users who come at once both count. Whoever is there already keeps their place, as the first one
// edits.
Rows TVexo_common::MoveLockUsr(const QString &table, const Where &from, const Where &to, const QString &other)
{
    const QString user = (other.isEmpty() ? GetUsrID() : other).toUpper() + ";";
    const QString list = "UPPER(COALESCE(LOCK_USR, ''))", others = "REPLACE(';' || " + list + ", ?, ';')";
    const QString without = "NULLIF(SUBSTR(" + others + ", 2), '')";
    const QString with = "CASE WHEN " + others + " = ';' || " + list + " THEN " + list + " || ? ELSE " + list + " END";
    QList<Where> rows;
    QString change = without;
    QVariantList values;
    if (!to.isEmpty()) {
        change = "CASE WHEN " + to.sql() + " THEN " + with + " ELSE " + without + " END";
        values = to.values() + QVariantList {";" + user, user};
        rows << to;
    }
    if (!from.isEmpty())
        rows << from;
    if (rows.isEmpty())
        return {};
    const Where all = Where().anyOf(rows);
    return Connection::instance().read("UPDATE " + table + " SET LOCK_USR = " + change + all.clause() + " RETURNING "
            + Catalogue::instance().table(table).names().join(", "),
        values + QVariantList {";" + user} + all.values(), {table});
}

QString TVexo_common::ChangeLockUsr(const QString &table, const Where &where, bool add)
{
    return MoveLockUsr(table, add ? Where() : where, add ? where : Where()).first().text("LOCK_USR");
}

// Whoever deletes or locks a message asks in the same way that nobody has it open: only one of both wins.
Row TVexo_common::SetLockUsr(const MessageKey &message)
{
    const MessageType &type = messageType(message.type);
    if (!type.outgoing)
        return message.header();
    releaseRest();
    const Row header = MoveLockUsr(type.table, {}, message.where().is("TOTALLOCK", 0).is("DELETED", 0)).first();
    if (!header.exists())
        throw texts.error("MSG_TAKEN_MEANWHILE", GetMsgName(message.type));
    return header;
}

void TVexo_common::ClearLockUsr(const MessageKey &message)
{
    if (const MessageType &type = messageType(message.type); type.outgoing)
        ChangeLockUsr(type.table, message.where(), false);
}

// Both kinds of amendment stand in one table, and so share their names.
static QString totalLockName(const MessageKey &message)
{
    return messageType(message.type).table + QStringLiteral("_TOTAL_") + message.text().toUpper();
}

void TVexo_common::SetTotalLock(const MessageKey &message, bool locked)
{
    const MessageType &type = messageType(message.type);
    if (!type.outgoing)
        return;
    if (!locked)
        return FreeTotalLocks({message});
    const QString name = totalLockName(message);
    m_totalLocks.insert(name, Lock::take(name, 1));
    updateData(type.table, {{"TOTALLOCK", true}}, message.where());
}

QList<MessageKey> TVexo_common::TakeTotalLocks(const QList<MessageKey> &messages, bool refuseWhenOpen)
{
    const MessageType &type = messageType(messages.first().type);
    QList<MessageKey> left, taken;
    QHash<QString, Lock> locks;
    int tries = 3; // a program that starts may be looking whether a message's holder is dead
    for (const MessageKey &message : messages) {
        const QString name = totalLockName(message);
        if (const Lock lock = Lock::take(name, tries)) {
            locks.insert(name, lock);
            left << message;
        } else {
            tries = 1; // nobody waits for each of a hundred
        }
    }
    const auto take = [&] {
        if (left.isEmpty())
            return;
        Where free = MessageKey::anyOf(left).is("TOTALLOCK", 0);
        if (refuseWhenOpen)
            free.is("LOCK_USR", "");
        QSet<QString> locked;
        for (const Row row : Connection::instance().read(
                 QStringLiteral("UPDATE %1 SET TOTALLOCK = 1%2 RETURNING %3").arg(type.table, free.clause(), type.key),
                 free.values(), {type.table}))
            locked << totalLockName(MessageKey::of(type.code, row));
        for (const MessageKey &message : std::exchange(left, {}))
            (locked.contains(totalLockName(message)) ? taken : left) << message;
    };
    take();
    if (!left.isEmpty() && ReleaseAbandonedLocks(type, selectRows(type.table, MessageKey::anyOf(left))))
        take();
    for (const MessageKey &message : std::as_const(taken)) {
        const QString name = totalLockName(message);
        m_totalLocks.insert(name, locks.value(name));
    }
    return taken;
}

void TVexo_common::FreeTotalLocks(const QList<MessageKey> &messages)
{
    release([=, this] {
        updateData(messageType(messages.first().type).table, {{"TOTALLOCK", false}}, MessageKey::anyOf(messages));
        for (const MessageKey &message : messages)
            m_totalLocks.remove(totalLockName(message));
    });
}

void TVexo_common::ReleaseAbandonedLocks(bool starting)
{
    const Where locked = Where().anyOf({Where {{"TOTALLOCK", 1}}, Where().isNot("LOCK_USR", "")});
    for (const MessageType &type : messageTypes())
        if (type.outgoing)
            ReleaseAbandonedLocks(type, selectRows(type.table, locked), starting);
}

// The users in the lists of some rows, each once.
static QStringList listed(const Rows &rows)
{
    QStringList users;
    for (const Row row : rows)
        users += row.text("LOCK_USR").toUpper().split(';', Qt::SkipEmptyParts);
    users.removeDuplicates();
    return users;
}

bool TVexo_common::ReleaseAbandonedLocks(const MessageKey &message)
{
    const MessageType &type = messageType(message.type);
    if (!type.outgoing)
        return false;
    bool released = ReleaseAbandonedLocks(type, selectRows(type.table, message.where()));
    // A mark in the outline counts only while its user has the message open: when the answer to a commit gets lost, one stays.
    const Catalogue &tables = Catalogue::instance();
    const QString outline = message.table("TREE");
    if (tables.table(outline).family != tables.table(type.table).family)
        return released;
    const Where marked = message.where().isNot("LOCK_USR", "");
    const QStringList marks = listed(selectRows(outline, marked, {}, "LOCK_USR"));
    const QStringList present = listed(selectRows(type.table, marked, {}, "LOCK_USR")); // where they were first
    for (const QString &user : marks)
        if (!present.contains(user) && !sameText(user, GetUsrID())) { // who asks is there, also when he has lost his mark
            MoveLockUsr(outline, marked, {}, user);
            released = true;
        }
    return released;
}

// A program that was killed leaves its marks in the database, but neither its lock files nor its user's login.
bool TVexo_common::ReleaseAbandonedLocks(const MessageType &type, const Rows &headers, bool starting)
{
    const int total = headers.indexOf("TOTALLOCK"), users = headers.indexOf("LOCK_USR");
    bool released = false;
    QHash<QString, bool> gone {{GetUsrID().toUpper(), starting}};
    QList<MessageKey> abandoned; // there may be thousands
    QList<Lock> locks; // nobody takes one of them before its column says that it is free
    for (const Row row : headers) {
        if (row.value(total).toInt() == 1) {
            const MessageKey message = MessageKey::of(type.code, row);
            const QString name = totalLockName(message);
            if (const Lock lock = Lock::take(name, 1); lock && !m_totalLocks.contains(name)) {
                abandoned << message;
                locks << lock;
            }
        }
        for (const QString &entry : row.value(users).toString().split(';', Qt::SkipEmptyParts)) {
            const QString user = entry.toUpper();
            if (!gone.contains(user))
                gone[user] = bool(Lock::take(user, 1));
            if (gone[user])
                forgetUser(MessageKey::of(type.code, row), user);
            released |= gone[user];
        }
    }
    if (!abandoned.isEmpty())
        released |= updateData(type.table, {{"TOTALLOCK", false}}, MessageKey::anyOf(abandoned).is("TOTALLOCK", 1)) > 0;
    return released;
}

// An entry in a message's own list is followed by one in its outline.
void TVexo_common::forgetUser(const MessageKey &message, const QString &user)
{
    for (const Table *table : Catalogue::instance().family(messageType(message.type).table))
        if (table->has("LOCK_USR"))
            MoveLockUsr(table->name, message.where().isNot("LOCK_USR", ""), {}, user);
}
