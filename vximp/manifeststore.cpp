#include "vximp/manifeststore.h"

#include "platform/data/messagerows.h"
#include "vexo_comm/outline.h"
#include "vexo_comm/vexo_common.h"

namespace {

const Texts texts("VXImp_FileUpdate.lng");

constexpr int lastBillNumber = 9999;
constexpr int atOnce = 1000; // rows, between two signs of life

// Runs a step; its failure ends the import with the step's text.
void step(const QString &key, const std::function<void()> &work)
{
    try {
        work();
    } catch (const Outage &) {
        throw; // not the file's fault
    } catch (const ImportRefusal &) {
        throw; // it says what is wrong
    } catch (const Error &error) {
        throw ImportRefusal {key, worded(texts, key, {{error.text(), error.log()}})};
    }
}

QString newReference(const QString &carrier)
{
    try {
        QString umr;
        do
            umr = aVexo_common->TakeUMR(carrier);
        while (aVexo_common->IsUMRUsed(umr));
        return umr;
    } catch (const Outage &) {
        throw;
    } catch (const Error &error) {
        static const Texts common("VXImp_Common.lng");
        throw ImportRefusal {"CANT_GET_UMR", worded(common, "CANT_GET_UMR") + Wording(error.text(), error.log())};
    }
}

// Bills keep the number that they had in the version before; new ones go on after the last.
void continueBillNumbers(ManifestFile &file, const Row &replaced)
{
    const Where stored {{"UMR", replaced.value("UMR")}};
    Rows before = selectRows("M_MASTER_HISTORY", Where(stored).is("VERSION", replaced.toInt("VERSION") - 1), "MASTER_ID");
    if (before.isEmpty()) // nobody has kept them, as a user chose the version by hand
        before = selectRows("M_MASTER", stored, "MASTER_ID");
    QHash<QString, QList<int>> known; // numbers by reference; each is given once
    int last = 0;
    for (const Row bill : before)
        known[foldKey(bill.text("MASTER_REF"))] << (last = bill.toInt("MASTER_ID"));

    Records &bills = file.of("M_MASTER");
    QHash<int, int> numbers;
    for (int row = 0; row < bills.size(); ++row) {
        QList<int> &own = known[foldKey(bills.text(row, "MASTER_REF"))];
        numbers.insert(bills.value(row, "MASTER_ID").toInt(), own.isEmpty() ? ++last : own.takeFirst());
    }
    if (last > lastBillNumber)
        throw ImportRefusal {"MASTER_NO_EXCEED", worded(texts, "MASTER_NO_EXCEED", {QString::number(lastBillNumber)})};
    for (const char *table : {"M_MASTER", "M_CNSGNT", "M_CARGO", "M_EQPT", "M_DC", "M_SD"})
        for (int row = 0; row < file.of(table).size(); ++row)
            file.of(table).set(row, "MASTER_ID", numbers.value(file.of(table).value(row, "MASTER_ID").toInt()));
    file.of("M_CM").set(0, "MASTER_SEQ", last + 1);
}

// Where what customs have is kept nowhere, it is what the manifest holds unmarked.
void markUnknown(ManifestFile &file, const Row &replaced)
{
    for (const char *table : {"M_MASTER", "M_CNSGNT", "M_CARGO"}) {
        Records &records = file.of(table);
        const QStringList numbers = records.table().key.mid(1);
        const QList<ColumnName> key(numbers.begin(), numbers.end());
        const Where sent {{"UMR", replaced.value("UMR")}, {"AMEND", false}};
        const RowIndex known(selectRows(table, sent, {}, numbers.join(", ")), key);
        for (int row = 0; row < records.size(); ++row) {
            QVariantList own;
            for (const ColumnName &column : key)
                own << records.value(row, column);
            if (known.find(own).isEmpty())
                records.set(row, "AMEND", true);
        }
    }
}

// Every manifest lists each type of dutiable stores held on board, with nothing where the file has none.
void completeStores(Records &stores)
{
    QHash<QString, int> last;
    QSet<QString> held;
    for (int row = 0; row < stores.size(); ++row) {
        if (stores.value(row, "QTY").isNull())
            stores.set(row, "QTY", 0);
        int &number = last[stores.text(row, "CLASS")];
        number = qMax(number, stores.value(row, "STRDTL_ID").toInt());
        if (stores.text(row, "GOOD_STATUS") == "S")
            held << foldKey(stores.text(row, "TYPE_CODE"));
    }
    for (const Row type : selectRows("DC_TYPE", Where().in("CLASS", {"H", "L", "M", "T"}), "CLASS, CODE")) {
        const QString code = type.text("CODE"), group = type.text("CLASS").toUpper();
        if (held.contains(foldKey(code)))
            continue;
        held << foldKey(code);
        const int row = stores.append();
        stores.set(row, "CLASS", group);
        stores.set(row, "STRDTL_ID", ++last[group]);
        stores.set(row, "TYPE_CODE", code);
        stores.set(row, "GOOD_STATUS", "S");
        stores.set(row, "QTY", 0);
    }
}

// 9 a new statement, 4 a change of one that the customs service has.
const char *messageFunction(const Row &stored, const QString &statement)
{
    if (stored.toBool("STATEIISENT"))
        return "4";
    if (stored.toInt("VERSION") <= 1)
        return "9";
    if (stored.text("STATEMENT") == "1")
        return statement == "1" ? "4" : "9";
    return statement == "2" && stored.text("MSG_FUNC") == "9" ? "9" : "4";
}

QString responsibleUser(const QString &name, const QString &user)
{
    if (name.isEmpty())
        return user;
    if (countRows("USR", {{"UID", name}}))
        return name.toUpper();
    // Users of other systems, as the site has matched them to ours.
    QByteArray others;
    if (!ImportPath.isEmpty())
        readFile(ImportPath + "UID.ini", others);
    for (const QString &line : QString::fromUtf8(others).toUpper().split('\n'))
        if (line.section('=', 0, 0).trimmed() == name.toUpper() && !line.section('=', 1).trimmed().isEmpty())
            return line.section('=', 1).trimmed();
    return user;
}

void completeHeader(ManifestFile &file, const Row &stored, const QString &user)
{
    Records &manifest = file.of("M_CM");
    const auto set = [&](const char *column, const QVariant &value) { manifest.set(0, column, value); };
    const QString sid = manifest.text(0, "SID");
    const QDateTime now = CurrentDT();

    const Row company = selectRow("CMPY_C", {{"SID", sid}}), settings = selectRow("CMPY_VEXO", {{"SID", sid}});
    static constexpr std::pair<const char *, const char *> profile[] {{"CR_NAME", "NAME"}, {"CR_BRNO", "BRNO"},
        {"CR_ADDR1", "ADDR1"}, {"CR_ADDR2", "ADDR2"}, {"CR_ADDR3", "ADDR3"}, {"CR_ADDR4", "CITY"}, {"CR_TEL", "TEL"},
        {"CR_FAX", "FAX"}};
    static constexpr std::pair<const char *, const char *> carrier[] {
        {"CR_ID", "CARRIER_ID"}, {"CR_IDTYPE", "ID_TYPE"}, {"CR_CONTACT1", "CONTACT1"}, {"CR_CONTACT2", "CONTACT2"}};
    for (const auto &[column, source] : profile)
        set(column, company.text(source));
    for (const auto &[column, source] : carrier)
        set(column, settings.text(source));

    const bool replaces = stored.exists();
    int status = 0;
    if (replaces) {
        status = stored.toInt("STATUS");
        for (const TGenStatus past : {gsCompleted, gsUndelivered, gsACK})
            status = ResetGenStatus(past, status);
        set("SEQUENCE", stored.toInt("SEQUENCE"));
        set("STATEIISENT", stored.toBool("STATEIISENT"));
    }
    set("STATUS", SetGenStatus(gsPrepared, status));
    set("VERSION", replaces ? stored.toInt("VERSION") : 1);
    set("MSG_FUNC", replaces ? messageFunction(stored, manifest.text(0, "STATEMENT")) : "9");
    set("APP_TYPE", "785");
    set("COMM_AGREE", file.characterSet);
    set("CREATEDDT", stored.isNull("CREATEDDT") ? now : stored.toDateTime("CREATEDDT"));
    set("CREATEDUID", stored.text("CREATEDUID").isEmpty() ? user : stored.text("CREATEDUID"));
    set("MODIFIEDDT", now);
    const bool byItself = !file.chosen.exists() && !file.name.endsWith(']'); // a name in brackets was added by a user
    set("MODIFIEDUID", byItself ? responsibleUser(file.responsibleUser, user) : user);
    for (const char *column : {"STORE_HELD_DECLARE", "STORE_LOAD_DECLARE"})
        set(column, manifest.value(0, column).toBool());
    set("IMPORT", true);
    // A new manifest's own file may have been corrected after its amendments were written, and what a user loads has come from
    // anywhere.
    const bool isAmendment = replaces && !file.chosen.exists();
    set("WRITTEN", isAmendment ? file.written : stored.value("WRITTEN"));
    set("VALIDATING", !file.chosen.exists());
    set("DELETED", !file.chosen.exists());
    if (file.chosen.exists()) { // the user has it open and locked; both stay his
        set("LOCK_USR", stored.text("LOCK_USR"));
        set("TOTALLOCK", stored.toBool("TOTALLOCK"));
    }
}

// The replies in a manifest: each reference that it answers, and the answers by number and words. Files know no lines.
using Replies = QMap<QString, QSet<QString>>;

void addAnswer(Replies &replies, const QString &reference, const QString &number, const QString &answer)
{
    replies[foldKey(reference)] << number + " " + answer.simplified();
}

Replies repliesIn(const char *version, const Where &manifest)
{
    Replies replies;
    for (const Row reference : selectRows(QString("M_REF") + version, manifest))
        replies[foldKey(reference.text("REF_NO"))];
    for (const Row answer : selectRows(QString("M_QRYDTL") + version, manifest))
        addAnswer(replies, answer.text("QUERY_REF_NO"), answer.text("QUERY_ITEMNO"), answer.text("RESPONSE"));
    return replies;
}

// A reply that a user has begun stays, with all its answers, unless the file has a new one itself: an exported manifest may name
// only what is known. What stays takes its place in the file.
void keepReplies(ManifestFile &file, const Row &replaced)
{
    const Where manifest {{"UMR", replaced.value("UMR")}};
    const Replies now = repliesIn("", manifest), sent = repliesIn("_HISTORY", manifest),
                  last = repliesIn("_HISTORY", Where(manifest).is("VERSION", replaced.toInt("VERSION") - 1));
    const Records &references = file.of("M_REF"), &answers = file.of("M_QRYDTL");
    for (int row = 0; row < references.size(); ++row)
        if (const QString reference = foldKey(references.text(row, "REF_NO"));
            !sent.contains(reference) && !now.contains(reference))
            return;
    Replies written;
    for (int row = 0; row < answers.size(); ++row)
        if (const QString answer = answers.text(row, "RESPONSE"); !isBlank(answer))
            addAnswer(written, answers.text(row, "QUERY_REF_NO"), answers.text(row, "QUERY_ITEMNO"), answer);

    const auto stays = [&](const QString &reference) {
        const bool begun = now.contains(reference) && (!last.contains(reference) || last[reference] != now[reference]);
        return begun && (sent[reference] + now[reference]).contains(written[reference]);
    };
    for (const auto &[table, column] : {std::pair("M_REF", "REF_NO"), {"M_QRYDTL", "QUERY_REF_NO"}}) {
        Records &records = file.of(table);
        for (int row = records.size(); --row >= 0;)
            if (stays(foldKey(records.text(row, column))))
                records.remove(row);
        for (const Row row : selectRows(table, manifest))
            if (stays(foldKey(row.text(column))))
                records.append(row);
    }
}

}

QString storeManifest(ManifestFile &file, const Row &replaced, const QString &user, const ImportProgress &progress)
{
    step("CMPY_ERR", [&] { completeHeader(file, replaced, user); });
    const int sentVersion = replaced.toInt("VERSION") - 1;
    const bool isUnknown = sentVersion > 0 && !TVexo_common::isSentKept(replaced); // a user chose the version by hand
    if (sentVersion > 0)
        step("GET_MASTER_CONSIGN_ERR", [&] {
            continueBillNumbers(file, replaced);
            if (isUnknown)
                markUnknown(file, replaced);
        });
    step("M_STRDTL_ERR", [&] { completeStores(file.of("M_STRDTL")); });

    // Taken before the long transaction, which would keep other workstations waiting for theirs.
    const QString umr = replaced.exists() ? replaced.text("UMR") : newReference(file.keys().sid);
    const Messages manifest {"M_CM", {{"UMR", umr}}};
    Transaction transaction;
    if (replaced.exists())
        step("DELETE_ERR", [&] {
            keepReplies(file, replaced);
            if (isUnknown) // so that what the file changes can be told
                copyMessages(manifest, {}, {.version = sentVersion});
            for (const Table *table : Catalogue::instance().family("M_CM"))
                if (table->history)
                    deleteData(table->name, manifest.which);
        });
    qsizetype stored = 0, all = 0;
    for (const auto &[table, records] : file.records)
        all += records.size();
    for (auto &[table, records] : file.records) {
        for (int row = 0; row < records.size(); ++row)
            records.set(row, 0, umr);
        for (int from = 0; from < records.size(); from += atOnce) {
            const QList<QVariantList> rows = records.rows().mid(from, atOnce);
            step(table + "_ERR", [&] { insertRows(table, records.columns(), rows); });
            stored += rows.size();
            if (progress)
                progress(int(stored * 100 / all));
        }
    }
    step("COMMIT_ERR", [&] {
        if (replaced.exists()) // the file says what has changed, but what isn't as customs have it is marked in any case
            TVexo_common::renewAmendments(replaced, aVexo_common->SetMsgFunction("EMCM01", umr));
        if (isUnknown)
            deleteMessages(manifest, {.version = sentVersion});
        BuildManifestTree(umr);
        // Should the program be killed from here on, the queue knows that the file is in.
        updateData("IMPORT_Q", {{"UMR", umr}, {"CONTENT", file.content}}, {{"FLATFILE", file.path}});
        transaction.commit();
    });
    return umr;
}
