/*
 * Looks through messages of one type and gathers, for each, remarks on what its reader may have
 * overlooked, such as bills left out or questions that changed. The headers become a list of
 * messages, and each check that is registered for the type gets that whole list. A check typically
 * reads its rows for all messages at once, hands them out by key through a RowIndex and appends to
 * the remarks of the message concerned. The checks only read the database and don't depend on one
 * another. A failed read ends the whole run with its error, except for the archive, which a check
 * can do without.
 */
#include "vexo/signing/remarks.h"
#include "platform/data/archive.h"
#include "vexo/signing/manifest.h"
#include "vexo_comm/questions.h"
#include "vexo_comm/vexo_common.h"

namespace {

const Texts texts("vexo_SignMsg.lng"), replies("vexo_replies.lng");

struct Message
{
    MessageKey key;
    Row header;
    QStringList remarks = {};
};
using Messages = QList<Message>; // of one type; each remark reads what it needs of all of them together

// Goes by the first message, so the list must hold at least one and the others must share its
// type.
const MessageType &typeOf(const Messages &messages)
{
    return messageType(messages.first().key.type);
}

// One condition for all keys lets a check read its rows in a single query, however many messages
// there are.
Where anyOf(const Messages &messages)
{
    QList<MessageKey> keys;
    for (const Message &message : messages)
        keys << message.key;
    return MessageKey::anyOf(keys);
}

// As many as can be read at a glance.
QString listed(const QStringList &names)
{
    constexpr int readable = 10;
    // Of 12 names ten are shown and the text gets the 2 left over; ten or fewer are joined as they
    // are.
    const int more = int(names.size()) - readable;
    return more > 0 ? texts("REMARK_MORE", names.mid(0, readable).join(", "), more) : names.join(", ");
}

// ---------------------------------------------------------------- dutiable stores

// Each manifest has a row for all that a ship may hold; only ships that leave load some.
void lookAtStores(Messages &messages)
{
    if (std::none_of(messages.begin(), messages.end(), [](const Message &one) { return takesStores(one.header); }))
        return;
    // Drops the rows that only stand there because each possible store has one, so that they don't
    // count below.
    const Rows stores = selectRows("M_STRDTL",
        anyOf(messages).raw("(GOOD_STATUS = 'E' OR QTY > 0 OR COALESCE(PERMIT, '') <> '' OR COALESCE(GOOD_DESC, '') <> '')"));
    const RowIndex storesOf(stores, {"UMR"});
    for (auto &[key, manifest, remarks] : messages) {
        if (!takesStores(manifest))
            continue;
        const bool loads = isShip(manifest.text("TXPRT_MODE")) && manifest.text("IO_BOUND") == "O";
        int held = 0, loaded = 0, withoutType = 0;
        for (const int at : storesOf.find(key.values)) {
            const Row store = stores.at(at);
            // A store raises one of the three counts at most: undeclared it is either held or
            // loaded, declared it counts only for want of a type. An undeclared store with status
            // E on an arriving ship counts nowhere.
            const bool isHeld = store.text("GOOD_STATUS") == "S", declared = isDeclared(manifest, store);
            held += isHeld && !declared;
            loaded += !isHeld && !declared && loads;
            withoutType += declared && !hasType(store);
        }
        if (held)
            remarks << texts("REMARK_STORES_HELD");
        if (loaded)
            remarks << texts("REMARK_STORES_LOADED");
        if (withoutType)
            remarks << texts("REMARK_STORES_TYPE", withoutType);
    }
}

// ---------------------------------------------------------------- bills that customs were to delete

// The deletions that are signed at least, the last one first.
Rows deletionsOf(const Messages &messages, const QString &place = {})
{
    QVariantList manifests;
    for (const Message &message : messages)
        manifests << message.header.value("UMR");
    // Either bit of 12 is enough, but 192 needs both of its own: a status of 4 or 192 passes, 64
    // alone doesn't.
    const Where standing = Where()
                               .is("D.MSG_ID", "EMDL01")
                               .in("D.UMR", manifests)
                               .raw("((D.STATUS & 12) <> 0 OR (D.STATUS & 192) = 192)"); // signed, sent or acknowledged
    // The order matters: callers take the first row found for a manifest and bill as its latest
    // deletion. The place goes before both table names and is empty for the current tables.
    return Connection::instance().read(
        QStringLiteral("SELECT D.UMR, D.DECLARE_DATE, B.MASTER_REF FROM %1DELTA_CM D JOIN %1DELTA_MASTER B ON B.ID = D.ID")
                .arg(place)
            + standing.clause() + " ORDER BY D.DECLARE_DATE DESC",
        standing.values(), {"DELTA_CM", "DELTA_MASTER"});
}

// The bills that customs have got, and when they got each of them last.
Rows sentBills(const MessageType &type, const Where &which)
{
    // Bills are joined to the message version they went out with, then grouped: one that was sent
    // in versions 1 and 3 gives a single row with the later date. The bills keep the order in
    // which they first stood.
    const QString bills = type.tableOf("MASTER"), key = type.key;
    return Connection::instance().read(
        QStringLiteral(
            "SELECT %1, MASTER_REF, MAX(DECLARE_DATE) AS DECLARE_DATE FROM %2_HISTORY JOIN %3_HISTORY USING (%1, VERSION)")
                .arg(key, bills, type.table)
            + which.clause() + " GROUP BY " + key + ", MASTER_REF ORDER BY MIN(MASTER_ID)",
        which.values(), {type.table, bills});
}

bool isTakenBack(const Row &sent, const Row &deletion)
{
    // Without a deletion nothing is taken back. Equal times count as taken back, hence the negated
    // comparison. A bill sent on the 3rd and deleted on the 5th is gone; sent again on the 6th, it
    // isn't.
    return deletion.exists() && !(sent.toDateTime("DECLARE_DATE") > deletion.toDateTime("DECLARE_DATE"));
}

// What customs got anew after the deletion isn't worth a word any more.
void lookAtDeletedBills(Messages &messages)
{
    const Rows deleted = deletionsOf(messages);
    if (deleted.isEmpty())
        return;

    const MessageType &type = typeOf(messages);
    const QString key = type.key;
    // Deletions go by UMR whatever the type, the message's own tables by the key of the type. That
    // is why the lookups below take one value from the header and the other from the message key.
    const Where same = anyOf(messages).in("MASTER_REF", deleted.values("MASTER_REF"));
    const Rows declared = selectRows(type.tableOf("MASTER"), same), sent = sentBills(type, same);
    const RowIndex declaredBy(declared, {key}), deletionOf(deleted, {"UMR", "MASTER_REF"}), lastOf(sent, {key, "MASTER_REF"});
    for (auto &[message, header, remarks] : messages) {
        QStringList again;
        for (const int at : declaredBy.find(message.values)) {
            const QString bill = declared.at(at).text("MASTER_REF");
            const Row deletion = deletionOf.first({header.value("UMR"), bill}),
                      last = lastOf.first({message.values.first(), bill});
            // Where the table has no AMEND_IND, each bill counts as going. Where it has one, D
            // means that the message itself deletes the bill, so there is nothing to remark.
            const bool goes = !declared.at(at).has("AMEND_IND") || declared.at(at).text("AMEND_IND") != "D";
            if (goes && isTakenBack(last, deletion))
                again << bill;
        }
        if (!again.isEmpty())
            remarks << texts("REMARK_DELETED", listed(again));
    }
}

// An amendment takes no bill back by its silence. Empty containers name those that go.
void lookAtMissingBills(Messages &messages)
{
    if (std::none_of(messages.begin(), messages.end(), [](const Message &one) { return one.header.toInt("VERSION") > 1; }))
        return;
    const Where manifests = anyOf(messages);
    const QString bills = "SELECT UMR, MASTER_REF FROM %1" + manifests.clause();
    // The inner condition leaves bills that the history has and the current manifest lacks. The
    // clause on the manifests stands once outside and twice inside, so its values have to be bound
    // three times.
    const Rows missing = sentBills(typeOf(messages),
        Where(manifests).raw("(UMR, MASTER_REF) IN (" + bills.arg("M_MASTER_HISTORY") + " EXCEPT " + bills.arg("M_MASTER") + ")",
            manifests.values() + manifests.values()));
    if (missing.isEmpty())
        return;
    const QList<ColumnName> bill {"UMR", "MASTER_REF"};
    RowIndex deletionOf(deletionsOf(messages), bill), archivedOf;
    // A deletion may lie in the archive by now. If that can't be read, archivedOf stays empty, as
    // if nothing had been deleted there.
    if (Archive::exists())
        try {
            const Archive archive;
            archivedOf = RowIndex(deletionsOf(messages, QStringLiteral("%1.").arg(Archive::name)), bill);
        } catch (const Error &) { // then the remark may name a bill too many
        }
    const RowIndex missingIn(missing, {"UMR"});
    for (auto &[key, manifest, remarks] : messages) {
        QStringList kept;
        for (const int at : missingIn.find(key.values)) {
            const Row sent = missing.at(at);
            const QVariantList name {sent.value("UMR"), sent.value("MASTER_REF")};
            // Either place can show that the bill is gone. Sent on the 2nd, deleted on the 4th and
            // absent from the amendment, it gets no remark; without that deletion, or with one
            // from the 1st, it is named.
            if (!isTakenBack(sent, deletionOf.first(name)) && !isTakenBack(sent, archivedOf.first(name)))
                kept << sent.text("MASTER_REF");
        }
        if (!kept.isEmpty())
            remarks << texts("REMARK_MISSING", listed(kept));
    }
}

// ---------------------------------------------------------------- journeys that are declared already

// What the import knows a manifest by, too.
QString journeyOf(const Row &manifest)
{
    const QString mode = manifest.text("TXPRT_MODE"), name = manifest.text("VESSEL_NAME");
    // The line breaks keep neighbouring values from running together when they are joined. The
    // date is cut to the day, so a different hour doesn't make another journey.
    QStringList journey {manifest.text("SID"), mode, manifest.text("IO_BOUND"), manifest.text("MFT_REF_NO"),
        manifest.toDateTime("SHIP_DATE").toString("yyyyMMdd")};
    // Only ships add a name, or their id when the name is blank; for other modes the values above
    // decide alone.
    if (isShip(mode))
        journey << (isBlank(name) ? manifest.text("VESSEL_ID") : name);
    return foldKey(journey.join('\n'));
}

// A file that came in twice makes two manifests. An amendment declares nothing anew.
void lookAtJourneys(Messages &messages)
{
    QVariantList fresh, numbers;
    for (const auto &[key, manifest, remarks] : std::as_const(messages))
        if (manifest.toInt("VERSION") <= 1) {
            fresh << manifest.value("UMR");
            numbers << manifest.value("MFT_REF_NO");
        }
    if (fresh.isEmpty())
        return;
    const Where declared = Where().raw("((STATUS & 12) <> 0 OR VERSION > 1)"); // signed, sent or acknowledged
    // The query narrows by manifest number, and journeyOf compares the rest. Fresh manifests are
    // read whatever their status, so that two copies handled in one go find each other.
    const Rows manifests =
        selectRows("M_CM", Where().in("MFT_REF_NO", numbers).anyOf({declared, Where().in("UMR", fresh)})); // or about to be
    QHash<QString, QStringList> declaring;
    for (const Row manifest : manifests)
        declaring[journeyOf(manifest)] << manifest.text("UMR");
    for (auto &[key, manifest, remarks] : messages) {
        // A fresh manifest finds itself under its own journey and has to be taken out. If A and B
        // share one, A gets a remark that names B, and B one that names A. An amendment can be
        // named to others but gets no remark itself.
        QStringList others = declaring.value(journeyOf(manifest));
        others.removeOne(manifest.text("UMR"));
        if (manifest.toInt("VERSION") <= 1 && !others.isEmpty())
            remarks << texts("REMARK_JOURNEY", listed(others));
    }
}

// ---------------------------------------------------------------- parties without a name

// The name says whether a party is sent.
void lookAtParties(Messages &messages)
{
    const MessageType &type = typeOf(messages);
    const QString consignments = type.tableOf("CNSGNT"), bills = type.tableOf("MASTER"), key = type.key;
    QStringList nameless;
    for (const char *party : {"CNEE_", "NP1_", "NP2_", "NP3_"}) {
        QStringList details;
        // The columns come from the catalogue, so a detail added to the table is covered without a
        // change here. A single NULL would make the whole joined text NULL and hide the other
        // details, hence COALESCE. The name is joined too, but is blank wherever this half
        // decides.
        for (const QString &column : Catalogue::instance().table(consignments).names())
            if (column.startsWith(party))
                details << "COALESCE(" + column + ", '')";
        nameless << QStringLiteral("(TRIM(COALESCE(%1NAME, '')) = '' AND TRIM(%2) <> '')").arg(party, details.join(" || "));
    }
    const Where which = anyOf(messages).raw("(" + nameless.join(" OR ") + ")");
    const Rows found = Connection::instance().read(
        QStringLiteral("SELECT %1, MASTER_REF, CON_ID FROM %2 JOIN %3 USING (%1, MASTER_ID)").arg(key, consignments, bills)
            + which.clause() + " ORDER BY MASTER_ID, CON_ID",
        which.values(), {consignments, bills});
    const RowIndex foundIn(found, {key});
    for (auto &[message, header, remarks] : messages) {
        QStringList places;
        // One entry for each consignment, however many of its parties lack a name: "B17 [2]" is
        // consignment 2 of bill B17.
        for (const int at : foundIn.find(message.values))
            places << QStringLiteral("%1 [%2]").arg(found.at(at).text("MASTER_REF"), found.at(at).text("CON_ID"));
        if (!places.isEmpty())
            remarks << texts("REMARK_PARTIES", listed(places));
    }
}

constexpr const char *parties[] {"CNOR_", "CNEE_", "NP1_", "NP2_", "NP3_"};

// Its name, telephone, registration number and address.
QStringList partyOf(const Row &consignment, const QString &party)
{
    // A column that the table lacks reads like an empty field, so types with fewer details can use
    // the same comparison.
    const auto text = [&](const char *detail) {
        return consignment.has(party + detail) ? foldKey(consignment.text(party + detail)) : QString();
    };
    // renamedParties relies on this order: 0 is the name, 1 to 3 are the details. The address
    // lines are joined, so text that merely moves to the next line can still compare equal.
    return {text("NAME"), text("TEL"), text("BRNO"), text("ADDR1") + text("ADDR2") + text("ADDR3") + text("ADDR4")};
}

// "Lucky (Sun)" where Lucky goes out under what customs know of Sun.
QStringList renamedParties(const Row &now, const Row &sent, const QSet<QStringList> &known)
{
    QStringList names;
    for (const QString party : parties) {
        const QStringList own = partyOf(now, party), former = partyOf(sent, party);
        // An empty detail never counts as kept; otherwise two parties without a telephone would
        // seem to share one.
        const auto isKept = [&](int detail) { return !own[detail].isEmpty() && own[detail] == former[detail]; };
        const bool isRenamed = !own[0].isEmpty() && !former[0].isEmpty() && own[0] != former[0];
        // Sun with telephone 555 that becomes Lucky with 555 is named. Not so if Lucky with
        // exactly these details is among the known parties, as it was then moved rather than typed
        // over. A rename that changes all details as well passes without a remark.
        if (isRenamed && !known.contains(own) && (isKept(1) || isKept(2) || isKept(3)))
            names << QStringLiteral("%1 (%2)").arg(now.text(party + "NAME"), sent.text(party + "NAME"));
    }
    return names;
}

// The page shows names alone: who types another company over one may leave it the former one's address and numbers.
void lookAtRenamedParties(Messages &messages)
{
    const MessageType &type = typeOf(messages);
    QVariantList amendments;
    QList<QVariantList> versions; // that customs have
    for (const auto &[key, header, remarks] : std::as_const(messages))
        if (const int version = header.toInt("VERSION"); version > 1) {
            amendments << key.values.first();
            // An amendment at version 3 is compared with version 2 from the history.
            versions << QVariantList {key.values.first(), version - 1};
        }
    if (amendments.isEmpty())
        return;
    const Table &table = Catalogue::instance().table(type.tableOf("CNSGNT"));
    // The key columns come first because the lookup below takes values 0 to 2 of a row as its key,
    // so the key must have three columns. Changes in columns that aren't selected don't make a row
    // differ.
    const QStringList key = table.key, columns = key + table.names().filter(QRegularExpression("_(NAME|TEL|BRNO|ADDR\\d)$"));
    const QString consignments = "SELECT " + columns.join(", ") + " FROM " + table.name;
    const Where ours = Where().in(type.key, amendments), theirs = Where().in({type.key, "VERSION"}, versions);
    const QString now = consignments + ours.clause(), sent = consignments + "_HISTORY" + theirs.clause();
    // Leaves the former rows without an exact twin now, so unchanged consignments drop out. The
    // values are bound in the order of the two halves and therefore swap places in the reverse
    // query.
    const Rows before = Connection::instance().read(
        sent + " EXCEPT " + now + " ORDER BY " + key.join(", "), theirs.values() + ours.values(), {table.name});
    if (before.isEmpty())
        return;
    // The reverse difference holds consignments as they stand now, altered or added. It is spared
    // when no former row differs, since an added consignment has no former name to compare.
    const Rows changed = Connection::instance().read(now + " EXCEPT " + sent, ours.values() + theirs.values(), {table.name});
    const RowIndex beforeIn(before, {type.key}), changedTo(changed, {key.begin(), key.end()});
    for (auto &[message, header, remarks] : messages) {
        const QList<int> own = beforeIn.find(message.values);
        QSet<QStringList> known; // a file numbers consignments anew: their parties have only moved then
        for (const int at : own)
            for (const char *party : parties)
                known << partyOf(before.at(at), party);
        QStringList names;
        for (const int at : own) {
            const Row former = before.at(at);
            names += renamedParties(changedTo.first({former.value(0), former.value(1), former.value(2)}), former, known);
        }
        // The same renaming in several consignments is named once.
        names.removeDuplicates();
        if (!names.isEmpty())
            remarks << texts("REMARK_RENAMED", listed(names));
    }
}

void lookAtContacts(Messages &messages)
{
    // The three details are joined, so one of them under a blank name is enough for the remark.
    for (auto &[key, carrier, remarks] : messages)
        if (isBlank(carrier.text("CR_CONTACT2"))
            && !isBlank(carrier.text("CR_TITLE2") + carrier.text("CR_TEL2") + carrier.text("CR_FAX2")))
            remarks << texts("REMARK_CONTACT");
}

// ---------------------------------------------------------------- questions of customs

bool isResponse(const Messages &messages)
{
    return QLatin1String(typeOf(messages).code) == QLatin1String("EMQR01");
}

// Those that each message answers: a response has one, which it is called by. A manifest names what it answers with each version
// anew, also what is done.
QList<QStringList> queriesOf(const Messages &messages)
{
    // Holds one entry for each message, empty where it answers nothing, because lookAtAnswers
    // pairs the two lists by position.
    QList<QStringList> queries;
    if (isResponse(messages)) {
        for (const Message &message : messages)
            queries << (message.header.text("RESPONSE_IND") == "Q" ? QStringList {message.header.text("REF_NO")} : QStringList());
        return queries;
    }
    const MessageType &type = typeOf(messages);
    // Keeps only queries that are on file without the esReplied bit, or a manifest would get
    // remarks on questions that are settled.
    const QString open =
        QStringLiteral("EXISTS (SELECT 1 FROM M_GQUERY WHERE QUERY_REF_NO = REF_NO AND (STATUS & %1) = 0)").arg(esReplied);
    const Rows references = selectRows(type.tableOf("REF"), anyOf(messages).is("RESPONSE_IND", "Q").raw(open), "REF_NO");
    const RowIndex index(references, {type.key});
    for (const Message &message : messages) {
        queries << QStringList();
        for (const int at : index.find(message.key.values))
            queries.last() << references.at(at).text("REF_NO");
    }
    return queries;
}

// Each answer keeps the question that it was written to.
void lookAtAnswers(Messages &messages)
{
    const QList<QStringList> queries = queriesOf(messages);
    QVariantList references;
    for (const QStringList &own : queries)
        references += QVariantList(own.begin(), own.end());
    if (references.isEmpty())
        return;
    const bool response = isResponse(messages);
    // Answers lie in another table and column for a response than for the other types. Their key
    // differs in its middle part as well: SID for a response, the query for the rest.
    const QString table = typeOf(messages).tableOf(response ? "QRDTL" : "QRYDTL"), text = response ? "QRY_RESPONSE" : "RESPONSE";
    const QStringList key = Catalogue::instance().table(table).key;
    const RowIndex answers(selectRows(table, anyOf(messages)), {key.begin(), key.end()});
    const Rows items = selectRows("M_GQRMKS", Where().in("QUERY_REF_NO", references), "QUERY_ITEMNO");
    const Rows asking = selectRows("M_GQUERY", Where().in("QUERY_REF_NO", references), "RECEIVEDDT DESC, ICR DESC");
    // The rows were selected by reference alone, so RID must be in the index to keep apart parties
    // with the same reference.
    const RowIndex itemsOf(items, {"RID", "QUERY_REF_NO"}), newestOf(asking, {"RID", "QUERY_REF_NO"});
    for (qsizetype i = 0; i < messages.size(); ++i) {
        auto &[message, header, remarks] = messages[i];
        for (const QString &query : queries.at(i)) {
            const QVariantList name {header.value("SID"), query};
            const QList<int> asked = itemsOf.find(name);
            int answered = 0;
            QStringList changed;
            bool closes = response; // not by what stands there as it did before customs changed the query
            for (const int at : asked) {
                const Row item = items.at(at);
                const Row answer = answers.first(
                    {message.values.first(), response ? header.value("SID") : QVariant(query), item.value("QUERY_ITEMNO")});
                if (isBlank(answer.text(text)))
                    continue;
                ++answered;
                // One answer that differs from its OUTDATED text is enough. A response starts out
                // as true, so REMARK_OPEN can only come up for the other types.
                closes = closes || answer.text("OUTDATED") != answer.text(text);
                const QString question = answer.text("QUESTION"); // earlier versions kept the words alone
                // The kept question may be the bare words or the fuller form from questionOf;
                // matching either means that nothing changed. Without a kept question no change
                // can be told.
                if (!question.isEmpty() && question != item.text("REMARKS") && question != questionOf(newestOf.first(name), item))
                    changed << replies("CAP_ITEM", item.text("QUERY_ITEMNO"));
            }
            const auto say = [&](const QString &remark) {
                // The query is named only where the message answers several; otherwise it is plain
                // which one is meant.
                remarks << (queries.at(i).size() > 1 ? texts("REMARK_QUERY", query, remark) : remark);
            };
            // Three items with two answers give 2 and 3 for the text. A query without items
            // compares 0 with 0 and gets no remark.
            if (answered < asked.size())
                say(replies("CAP_ANSWERED", answered, int(asked.size())));
            if (!changed.isEmpty())
                say(texts("REMARK_CHANGED", listed(changed)));
            // With no answer at all the count above has said enough.
            if (answered && !closes)
                say(texts("REMARK_OPEN"));
        }
    }
}

// A demand or an advice has one answer to all of it, which only a response keeps.
void lookAtDemands(Messages &messages)
{
    for (const char *code : {"EMMD01", "EMOA01"}) {
        // Table, columns and indicator come from the type, so one loop body serves both kinds. A
        // response is looked at only for the kind that its RESPONSE_IND names.
        const MessageType &type = messageType(code);
        QVariantList references;
        for (const Message &message : std::as_const(messages))
            if (message.header.text("RESPONSE_IND") == type.indicator)
                references << message.header.value("REF_NO");
        if (references.isEmpty())
            continue;
        const Rows asking = selectRows(type.table, Where().in(type.reference, references), "RECEIVEDDT DESC, ICR DESC");
        const RowIndex askedBy(asking, {type.party, type.reference}), // the newest first
            answers(selectRows("M_QRDTL", anyOf(messages)), {"SID", "REF_NO"});
        for (auto &[message, response, remarks] : messages) {
            const QVariantList name {response.value("SID"), response.value("REF_NO")};
            const Row answer = answers.first(name), now = askedBy.first(name);
            QString question = answer.text("QUESTION");
            // The rows come newest first and the first text found stays, so this is the latest one
            // received up to the response's last change. With texts from the 1st and the 9th and a
            // change on the 5th, the one from the 1st is compared with the one from the 9th.
            if (!answer.exists()) // a manifest or a reason alone, chosen when they asked what they did then
                for (const int at : askedBy.find(name))
                    if (question.isEmpty() && asking.at(at).toDateTime("RECEIVEDDT") <= response.toDateTime("MODIFIEDDT"))
                        question = questionIn(type.table, asking.at(at));
            // An answer that exists but kept no question can't be compared and gets no remark.
            if (response.text("RESPONSE_IND") == type.indicator && now.exists() && !question.isEmpty()
                && question != questionIn(type.table, now))
                remarks << texts("REMARK_CHANGED", response.text("REF_NO"));
        }
    }
}

// ---------------------------------------------------------------- detained cargo

// What was sent or validated stays as it is when customs add items to the notice.
void lookAtItems(Messages &messages)
{
    QVariantList notices;
    for (const Message &message : std::as_const(messages))
        notices << message.header.value("REF_NO");
    const Rows items = selectRows("M_DNDTL", Where().in("DN_REFNO", notices), "SERIALNO");
    const RowIndex itemsOf(items, {"RID", "DN_REFNO"});
    for (auto &[message, receipt, remarks] : messages) {
        // The receipt keeps its serial numbers one to a line. If it has 1 and 2 and the notice now
        // has 1, 2 and 3, the remark names 3. Whole entries are compared, so 12 doesn't stand in
        // for 1.
        const QStringList named = receipt.text("DN_SERIALS").split('\n');
        QStringList missing;
        for (const int at : itemsOf.find({receipt.value("SID"), receipt.value("REF_NO")}))
            if (const QString item = items.at(at).text("SERIALNO"); !named.contains(item))
                missing << item;
        if (!missing.isEmpty())
            remarks << texts("REMARK_ITEMS", listed(missing));
    }
}

struct Remark
{
    // Codes parted by blanks. remarksOn looks for the type as a substring, so no code may be part
    // of another.
    const char *types;
    void (*look)(Messages &);
};
// The order here is the order of the remarks on a message. A check entered for several types has
// to take key and table names from the type, as these differ.
constexpr Remark all[] {
    {"EMCM01", lookAtStores},
    {"EMCM01 EMMT01", lookAtDeletedBills},
    {"EMCM01", lookAtMissingBills},
    {"EMCM01", lookAtJourneys},
    {"EMCM01 EMMT01", lookAtParties},
    {"EMCM01 EMMT01", lookAtRenamedParties},
    {"EMCI01", lookAtContacts},
    {"EMCM01 EMMT01 EMQR01", lookAtAnswers},
    {"EMQR01", lookAtDemands},
    {"EMDR01", lookAtItems},
};

}

// Returns one list for each header, in the order given and empty where nothing was found, so
// callers can pair them by position. All headers must be of the given type.
QList<QStringList> remarksOn(const QString &type, const QList<Row> &headers)
{
    Messages messages;
    for (const Row &header : headers)
        messages << Message {MessageKey::of(type, header), header};
    for (const Remark &remark : all)
        if (QLatin1String(remark.types).contains(type))
            remark.look(messages);
    QList<QStringList> remarks;
    for (const Message &message : std::as_const(messages))
        remarks << message.remarks;
    return remarks;
}
