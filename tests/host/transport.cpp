/*
 * Passes messages to customs and back, and checks what each step leaves in the tables.
 * sendOutbox() hands over the signed files and marks what they answer; receiveFile() takes in
 * replies, queries, notices and vouchers and derives the status of the manifest from them. In the
 * fixture, file() puts a message into the outbox, send() and receive() run the two halves, and
 * answer() writes the reply to an ICR, which is what ties a reply to its message. The tests vary
 * the order of these calls and look at what a refusal, a correction or an interruption leaves
 * behind.
 */
#include "host/transport.h"
#include "commkit/common.h"
#include "platform/data/archive.h"
#include "platform/data/messagerows.h"
#include "platform/data/records.h"
#include "tests/support/database.h"
#include "vexo_comm/vexo_common.h"

#include <QDir>

namespace {

// The status of a message once it is handed over, and after an ACK when nothing else is open. One
// test below has a lambda named acknowledged, which hides the constant there.
constexpr int sent = 15, acknowledged = 193;

class Transport : public DatabaseTest
{
protected:
    // Members are initialised before this body runs, so out already has its value here, although
    // it is declared at the end of the class.
    Transport()
    {
        QDir().mkpath(WorkPath);
        QDir().mkpath(out);
    }

    // A message in the outbox, as signing leaves it.
    void file(const char *type, const QString &key, const char *icr, const QString &umr = {})
    {
        // The content of the file is its ICR, so a test can prepare a file that equals it or
        // differs from it. FILENAME names another folder than WorkPath, so sending succeeds only
        // if it goes by the file's name alone.
        const QString name = QString(icr) + ".MSG";
        EXPECT_EQ(saveFile(WorkPath + name, icr), "");
        const int UR = insertData("MSG_LOG",
            {{"SID", "S1"}, {"MSG_ID", type}, {"REF_NO", key}, {"UXR", umr}, {"ICR", icr}, {"FILENAME", "/elsewhere/" + name}})
                           .toInt();
        insertData("MSG_FLDR", {{"UR", UR}, {"FLDR_CODE", "OUTBOX"}});
        // Items that aren't submitted yet get this ICR, by which a later reply finds what it
        // covers; submitted ones keep theirs. There is no condition on REF_NO, so the open items
        // of other responses get it too, and the order of several file() calls matters.
        updateData("M_QRDTL", {{"ICR", icr}}, {{"SUBMITTED", false}});
    }
    bool send() { return sendOutbox(out, report); }
    bool receive(const QString &text)
    {
        lines.clear();
        const QString path = folder.filePath("received.txt");
        EXPECT_EQ(saveFile(path, text.toUtf8()), "");
        return receiveFile(path, report);
    }
    static QString answer(const char *icr, const char *type)
    {
        // A line with deeper indentation belongs to the row above it: for I1 this gives the reply
        // to I1 and, inside it, an M_ACK with the ICR GI1. Tests append lines with two blanks,
        // such as ACK_DESC, which then belong to the M_ACK.
        return QStringLiteral("MSG_LOG\n SID S1\n ICR %1\n RESPONSE_TYPE %2\n M_ACK\n  ICR G%1\n").arg(icr, type);
    }
    // Reads the row that selectRow() finds, so without a condition the table should hold a single
    // row.
    static int status(const char *table, const Where &where = {}) { return selectRow(table, where).toInt("STATUS"); }

    QString out = folder.filePath("out");
    // What was reported. receive() empties the list first and send() adds to it, so a test that
    // looks at the lines of a later send() clears them itself.
    QStringList lines;
    Output report = [this](const QString &line) { lines << line; };
};

}

TEST_F(Transport, AManifestGoesOutAndComesBackOpenForAnAmendment)
{
    insertData(
        "M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"STATEMENT", "1"}, {"MSG_FUNC", "9"}, {"STATUS", 7}, {"CR_SIGN_NAME", "Ann"}});
    insertData("M_MASTER", {{"UMR", "A1"}, {"MASTER_ID", 1}, {"AMEND", true}});
    file("EMCM01", "V1", "I1", "A1");
    EXPECT_FALSE(receive(answer("I1", "ACK"))); // a run was killed behind the hand-over: the next one ends its work first
    EXPECT_TRUE(send());
    EXPECT_EQ(status("M_CM"), sent);
    EXPECT_TRUE(QFile::exists(out + "/I1.MSG"));
    EXPECT_FALSE(QFile::exists(WorkPath + "I1.MSG"));
    EXPECT_EQ(countRows("MSG_FLDR", {{"FLDR_CODE", "SENTBOX"}}), 1);
    lines.clear();
    EXPECT_TRUE(send());
    EXPECT_EQ(lines, QStringList());

    // Interrupted at its last step, an answer counts when it is taken in again, and only then.
    refuse("INSERT", "M_MASTER_HISTORY");
    EXPECT_FALSE(receive(answer("I1", "ACK")));
    // The refused insert takes back whatever the answer had changed before it. The manifest is
    // still as sent, so the same answer can be taken in again.
    EXPECT_EQ(status("M_CM"), sent);
    allow("M_MASTER_HISTORY");
    // The same answer twice in one file is accepted and counts once: the version goes from 1 to 2,
    // not to 3.
    EXPECT_TRUE(receive(answer("I1", "ACK") + answer("I1", "ACK")));
    // What was sent is kept in the history as version 1 with MSG_FUNC 9. The open row goes on as
    // version 2 with MSG_FUNC 4, without the signer's name and without AMEND marks, while M_ACK
    // names the version that was acknowledged, 1.
    const Row now = selectRow("M_CM", {});
    EXPECT_EQ(now.toInt("VERSION"), 2);
    EXPECT_EQ(now.toInt("STATUS"), acknowledged);
    EXPECT_EQ(now.text("MSG_FUNC"), "4");
    EXPECT_TRUE(now.isNull("CR_SIGN_NAME"));
    EXPECT_FALSE(selectRow("M_MASTER", {}).toBool("AMEND"));
    EXPECT_EQ(selectRow("M_CM_HISTORY", {{"VERSION", 1}}).text("MSG_FUNC"), "9");
    EXPECT_EQ(selectRow("M_ACK", {}).toInt("VERSION"), 1);
}

TEST_F(Transport, NothingIsSentOverAnotherMessageOrTwice)
{
    // Four messages, each with its UMR as ICR and as content of its file. For A1 another file of
    // that name is in the way, for A2 the same file has arrived already, the file of A3 is missing
    // and that of A4 is empty. Only A2 may count as sent, and there is one line about each.
    for (const char *umr : {"A1", "A2", "A3", "A4"}) {
        insertData("M_CM", {{"UMR", umr}, {"SID", "S1"}, {"STATUS", 7}});
        file("EMCM01", "V1", umr, umr);
    }
    EXPECT_EQ(saveFile(out + "/A1.MSG", "last year's"), "");
    EXPECT_EQ(saveFile(out + "/A2.MSG", "A2"), ""); // a run was killed behind this copy
    // Hidden leavings of a copy that was broken off. They must neither stop A2 nor remain: the
    // listing at the end includes hidden files and finds the two messages alone.
    for (const char *left : {"/.A2.MSG", "/.A2.MSG.1f2e3d"})
        EXPECT_EQ(saveFile(out + left, "half"), "");
    EXPECT_TRUE(QFile::remove(WorkPath + "A3.MSG"));
    EXPECT_TRUE(QFile::resize(WorkPath + "A4.MSG", 0));
    EXPECT_FALSE(send());
    EXPECT_EQ(lines.size(), 4);
    EXPECT_EQ(status("M_CM", {{"UMR", "A1"}}), 7);
    EXPECT_EQ(status("M_CM", {{"UMR", "A2"}}), sent);
    for (const char *umr : {"A3", "A4"})
        EXPECT_EQ(status("M_CM", {{"UMR", umr}}), 7) << umr;
    EXPECT_EQ(QDir(out).entryList(QDir::Files | QDir::Hidden), QStringList({"A1.MSG", "A2.MSG"}));
}

TEST_F(Transport, AQueryStaysOpenUntilItsAnswerIsSent)
{
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"STATUS", acknowledged}});
    // The STATUS in the text isn't taken over: a received query starts at 0, whatever the file
    // says.
    const QString query = "M_GQUERY\n RID S1\n ICR G1\n QUERY_REF_NO Q1\n UMR A1\n STATUS 4096\n M_GQRMKS\n  QUERY_ITEMNO 1\n";
    EXPECT_TRUE(receive(query));
    EXPECT_EQ(status("M_CM"), esQueried);
    EXPECT_EQ(status("M_GQUERY"), 0);
    EXPECT_EQ(selectRow("MSG_LOG", {{"MSG_ID", "EMQU01"}}).text("UXR"), "A1");

    insertData("M_QR", {{"REF_NO", "Q1"}, {"SID", "S1"}, {"RESPONSE_IND", "Q"}, {"STATUS", 7}, {"CREATEDUID", "ANN"}});
    insertRows(
        "M_QRDTL", {"REF_NO", "SID", "QUERY_ITEMNO", "QRY_RESPONSE"}, {{"Q1", "S1", 1, "Nine"}, {"Q1", "S1", 2, QVariant()}});
    file("EMQR01", "Q1", "I1");
    EXPECT_TRUE(send());
    EXPECT_EQ(status("M_GQUERY"), esReplied);
    EXPECT_EQ(selectRow("M_GQUERY", {}).text("RESP_UID"), "ANN");
    EXPECT_EQ(status("M_CM"), esReplied);
    EXPECT_EQ(countRows("M_QRDTL", {{"SUBMITTED", true}}), 1); // without a text it is no answer
    // A query with the same ICR was received before, so it mustn't open the answered one again.
    EXPECT_TRUE(receive(query)); // once more
    EXPECT_EQ(status("M_GQUERY"), esReplied);

    // A refusal undoes what sending did: the response gets 67 and the reason, the query goes back
    // to 0, the manifest to esQueried, and the item no longer counts as submitted.
    EXPECT_TRUE(receive(answer("I1", "SE") + "  ACK_DESC No such query\n"));
    EXPECT_EQ(status("M_QR"), 67);
    EXPECT_EQ(selectRow("M_QR", {}).text("REFUSAL"), "No such query");
    EXPECT_EQ(status("M_GQUERY"), 0);
    EXPECT_EQ(status("M_CM"), esQueried);
    EXPECT_EQ(countRows("M_QRDTL", {{"SUBMITTED", true}}), 0);
}

TEST_F(Transport, CargoIsReleasedWhenEachOfItsNoticesIs)
{
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"STATUS", acknowledged}});
    // The number serves as the ICR and as the DN_REFNO, by which the vouchers refer to the notice.
    const auto notice = [](const char *number) {
        return QStringLiteral("M_DN\n RID S1\n ICR %1\n DN_REFNO %1\n UMR A1\n M_DNDTL\n  SERIALNO 1\n").arg(number);
    };
    const auto voucher = [](const char *number, const char *icr, const char *type) {
        return QStringLiteral("M_RV\n RID S1\n ICR %2\n DN_REFNO %1\n SERIAL_NO %2\n UMR A1\n RELEASE_TYPE %3\n M_RVEQPT\n"
                              "  CONTAINER_NO %2\n")
            .arg(number, icr, type);
    };
    EXPECT_TRUE(receive(notice("D1") + notice("D2")));
    EXPECT_EQ(status("M_CM"), esDetained);
    // D2 is released in full but D1 only in part, so the manifest is detained and released at
    // once. The total voucher R3 for D1 then leaves nothing detained.
    EXPECT_TRUE(receive(voucher("D1", "R1", "P") + voucher("D2", "R2", "T")));
    EXPECT_EQ(status("M_CM"), esDetained | esReleased);
    EXPECT_TRUE(receive(voucher("D1", "R3", "T")));
    EXPECT_EQ(status("M_CM"), esReleased);
    EXPECT_EQ(countRows("M_RVEQPT", {{"DN_REFNO", "D1"}}), 2);

    // Names item 1 of D1 and the voucher R3. Of the two notices and three vouchers, sending may
    // mark just that notice and that voucher with ACKSENT.
    insertData("M_ACK_DR", {{"REF_NO", "D1"}, {"SID", "S1"}, {"DN_SERIALS", "1\n"}, {"RV_SERIAL", "R3"}, {"STATUS", 7}});
    file("EMDR01", "D1", "I1");
    EXPECT_TRUE(send());
    EXPECT_EQ(countRows("M_DN", Where().isNot("ACKSENT", "")), 1);
    EXPECT_EQ(countRows("M_RV", Where().isNot("ACKSENT", "")), 1);

    // The acknowledgement is sent again, now naming R1 instead of R3. When the first one, I1, is
    // refused, R3 loses its mark. R1 keeps the one from I2, and so does the notice, which I2 names
    // as well.
    updateData("M_ACK_DR", {{"RV_SERIAL", "R1"}, {"STATUS", 7}}, {});
    file("EMDR01", "D1", "I2");
    EXPECT_TRUE(send());
    EXPECT_TRUE(receive(answer("I1", "AE")));
    EXPECT_EQ(selectRows("M_RV", Where().isNot("ACKSENT", "")).values("SERIAL_NO"), QVariantList({"R1"}));
    EXPECT_EQ(countRows("M_DN", Where().isNot("ACKSENT", "")), 1);
}

// Customs send a query, a notice (with an item) or a voucher (T total, P partial; its number; the item) about a manifest, and correct
// it by the same one again; "-" names none. "+" is the answer to a query that goes out, "-" its refusal.
TEST_F(Transport, AManifestTellsWhatCustomsWantOfItInWhateverOrderTheyWrite)
{
    // Runs on through all the cases, so each message from customs gets an ICR of its own, G00001,
    // G00002 and so on, and isn't taken for one that was received before.
    int number = 0;
    // Turns one event into a message. "T D1 A1 R1 2" becomes a voucher of type T for notice D1 and
    // manifest A1, with number R1 and item 2. An item that is left out is 1.
    const auto happens = [&](const QString &event) {
        const QStringList words = event.split(' ');
        const QString icr = QStringLiteral("G%1").arg(++number, 5, 10, QChar('0')), reference = words.value(1);
        const QString head = "\n RID S1\n ICR " + icr + (words.value(2) == "-" ? "" : "\n UMR " + words.value(2)) + "\n ";
        const Where response {{"REF_NO", reference}, {"SID", "S1"}};
        if (words[0] == "query") {
            // The remarks contain the ICR, so the same reference asked again is another question.
            // An answer sent before then no longer holds, and the manifest is back at esQueried.
            EXPECT_TRUE(
                receive("M_GQUERY" + head + "QUERY_REF_NO " + reference + "\n M_GQRMKS\n  QUERY_ITEMNO 1\n  REMARKS " + icr));
        } else if (words[0] == "notice") {
            EXPECT_TRUE(receive("M_DN" + head + "DN_REFNO " + reference + "\n M_DNDTL\n  SERIALNO " + words.value(3, "1")));
        } else if (words[0] == "+") {
            // The response is created at the first "+" of a case. A later one for the same
            // reference would sign the existing response again.
            if (!countRows("M_QR", response)) {
                insertData("M_QR", {{"REF_NO", reference}, {"SID", "S1"}, {"RESPONSE_IND", "Q"}});
                insertData("M_QRDTL", {{"REF_NO", reference}, {"SID", "S1"}, {"QUERY_ITEMNO", 1}, {"QRY_RESPONSE", "Nine"}});
            }
            updateData("M_QR", {{"STATUS", 7}}, response);
            file("EMQR01", reference, ("I" + reference).toLatin1());
            EXPECT_TRUE(send());
        } else if (words[0] == "-") {
            EXPECT_TRUE(receive(answer(("I" + reference).toLatin1(), "AE")));
        } else {
            // With "-" the voucher names no item and releases the whole notice, as the last case
            // shows: items 001 and 002 are both free after one voucher.
            const QString item = words.value(4) == "-" ? "" : "\n DN_SERIAL_NO " + words.value(4, "1");
            EXPECT_TRUE(receive(
                "M_RV" + head + "DN_REFNO " + reference + "\n SERIAL_NO " + words[3] + "\n RELEASE_TYPE " + words[0] + item));
        }
    };
    constexpr int partly = esDetained | esReleased;
    // An answer to QY20000001 leaves QY20000002 open, but one to QY22000001 settles QY20000001 and
    // QY21000001 too, which differ from it in the fourth character alone. A detention outranks a
    // reply. A notice sent again for another manifest leaves the first one. Items are compared as
    // numbers, so a voucher for 2 releases 002.
    const struct
    {
        const char *events;
        int first, second; // how A1 and A2 stand then
    } cases[] {
        {"query QY20000001 A1,query QY20000002 A1,+ QY20000001", esQueried, acknowledged},
        {"query QY20000001 A1,query QY20000002 A1,+ QY20000001,+ QY20000002", esReplied, acknowledged},
        {"query QY20000001 A1,query QY20000002 A1,+ QY20000001,+ QY20000002,- QY20000001", esQueried, acknowledged},
        {"query QY20000001 A1,+ QY20000001,query QY20000001 A1", esQueried, acknowledged},
        {"query QY20000001 A1,query QY21000001 A1,query QY22000001 A1,+ QY22000001", esReplied, acknowledged},
        {"query QY20000001 A1,+ QY20000001,query QY21000001 A1", esQueried, acknowledged},
        {"query QY20000001 A1,query QY20000001 A2", acknowledged, esQueried},
        {"query QY20000001 A1,query QY20000001 A2,+ QY20000001", acknowledged, esReplied},
        {"notice D1 A1,query QY20000001 A1,+ QY20000001", esDetained, acknowledged},
        {"query QY20000001 A1,+ QY20000001,notice D1 A1,notice D1 A2", esReplied, esDetained},
        {"notice D1 A1,T D1 A1 R1", esReleased, acknowledged},
        {"T D1 A1 R1,notice D1 A1", esReleased, acknowledged},
        {"notice D1 A1,T D1 A1 R1,notice D1 A1", esReleased, acknowledged},
        {"notice D1 A1,T D1 A1 R1,P D1 A1 R1", partly, acknowledged},
        {"notice D1 A1,P D1 A1 R1,T D1 A1 R2", esReleased, acknowledged},
        {"notice D1 A1,notice D2 A1,T D1 A1 R1", partly, acknowledged},
        {"notice D1 A1,notice D1 A2,T D1 A2 R1", acknowledged, esReleased},
        {"notice D1 A1,T D1 - R1", esReleased, acknowledged}, // names no manifest
        {"query QY20000001 A1,+ QY20000001,query QY20000001 -", esQueried, acknowledged},
        {"notice D1 A1 1,T D1 A1 R1 1,notice D1 A1 2", partly, acknowledged},
        {"notice D1 A1 1,T D1 A1 R1 1,notice D1 A1 2,T D1 A1 R2 2", esReleased, acknowledged},
        {"notice D1 A1 001,notice D1 A1 002,T D1 A1 R1 2", partly, acknowledged},
        {"notice D1 A1 001,notice D1 A1 002,T D1 A1 R1 2,T D1 A1 R2 1", esReleased, acknowledged},
        {"notice D1 A1 001,notice D1 A1 002,T D1 A1 R1 2,P D1 A1 R2 1", partly, acknowledged},
        {"T D1 A1 R1 2,notice D1 A1 001,notice D1 A1 002", partly, acknowledged},
        {"notice D1 A1 001,notice D1 A1 002,T D1 A1 R1 -", esReleased, acknowledged},
    };
    for (const auto &one : cases) {
        for (const char *table :
            {"M_CM", "M_GQUERY", "M_GQRMKS", "M_DN", "M_DNDTL", "M_RV", "M_QR", "M_QRDTL", "MSG_LOG", "MSG_FLDR"})
            deleteData(table, {});
        // A3 belongs to another company and is detained without having a notice. It would change
        // if a message for S1 reached beyond the manifests of S1.
        insertRows(
            "M_CM", {"UMR", "SID", "STATUS"}, {{"A1", "S1", acknowledged}, {"A2", "S1", acknowledged}, {"A3", "S2", esDetained}});
        for (const QString &event : QString(one.events).split(','))
            happens(event);
        EXPECT_EQ(status("M_CM", {{"UMR", "A1"}}), one.first) << one.events;
        EXPECT_EQ(status("M_CM", {{"UMR", "A2"}}), one.second) << one.events;
        EXPECT_EQ(status("M_CM", {{"UMR", "A3"}}), esDetained);
    }

    // What customs asked or detained may lie in the archive: then messages of the other kind leave that alone.
    for (const char *table : {"M_GQUERY", "M_DN", "M_RV"})
        deleteData(table, {});
    // The manifest is queried, yet there is no query in the tables, as if it had been put away.
    // The notice adds its own state and has to leave the other one.
    updateData("M_CM", {{"STATUS", esQueried}}, {{"UMR", "A1"}});
    happens("notice D1 A1");
    EXPECT_EQ(status("M_CM", {{"UMR", "A1"}}), esQueried | esDetained);
    deleteData("M_DN", {});
    // The same the other way round: now the notice is gone. The query comes and is answered, which
    // ends esQueried and leaves esDetained, as no voucher has released anything.
    happens("query QY20000001 A1");
    happens("+ QY20000001");
    EXPECT_EQ(status("M_CM", {{"UMR", "A1"}}), esDetained);
}

// Some files name the day only, or the minute.
TEST_F(Transport, WhatCustomsWriteAtOneTimeHoldsInTheOrderInWhichItComes)
{
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"STATUS", acknowledged}});
    // %2 is both the number of the notice and its time, so each time has a notice of its own. %1
    // is the ICR and also the item, so a notice with a new ICR brings a new item.
    const QString notice = "M_DN\n RID S1\n ICR %1\n DN_REFNO %2\n RECEIVEDDT %2\n UMR A1\n M_DNDTL\n  SERIALNO %1\n",
                  voucher = "M_RV\n RID S1\n ICR %1\n DN_REFNO %2\n RECEIVEDDT %2\n SERIAL_NO R1\n RELEASE_TYPE T\n";
    for (const char *time : {"2026/05/14", "2026/05/14 09:30"}) {
        for (const char *table : {"M_DN", "M_DNDTL", "M_RV"})
            deleteData(table, {});
        EXPECT_TRUE(receive(notice.arg("G1", time) + voucher.arg("G2", time)));
        EXPECT_EQ(status("M_CM"), esReleased) << time;
        // G3 adds an item to the notice, with the same time as the voucher before it. As it comes
        // later, the voucher doesn't cover it, and the manifest is detained again beside what was
        // released.
        EXPECT_TRUE(receive(notice.arg("G3", time)));
        EXPECT_EQ(status("M_CM"), esDetained | esReleased) << time;
    }
    // "DT D1" occurs in the line of RECEIVEDDT alone, so the date goes there and the notice stays
    // D1. G5 comes second with the earlier date, and both rows keep the date customs wrote, so G5
    // is sorted first.
    EXPECT_TRUE(receive(notice.arg("G4", "D1").replace("DT D1", "DT 2026/05/15")));
    EXPECT_TRUE(receive(notice.arg("G5", "D1").replace("DT D1", "DT 2026/05/14").replace("A1", "A2"))); // it was held up
    EXPECT_EQ(selectRows("M_DN", {{"DN_REFNO", "D1"}}, "RECEIVEDDT").values("ICR"), QVariantList({"G5", "G4"}));
}

TEST_F(Transport, CustomsGoOnWithWhatLiesInTheArchive)
{
    insertRows("M_CM", {"UMR", "SID", "STATUS"}, {{"A1", "S1", acknowledged}, {"A2", "S1", acknowledged}});
    const QString query = "M_GQUERY\n RID S1\n ICR %1\n QUERY_REF_NO Q1\n UMR %2\n M_GQRMKS\n  QUERY_ITEMNO 1\n";
    // Copies the queries of S1 into the archive and then deletes them. The status of the manifest
    // isn't touched, so A1 still stands as queried when its query is gone from the tables.
    const auto putAway = [] {
        const Archive archive;
        copyMessages({"M_GQUERY", {{"RID", "S1"}}}, {}, {.archive = Archive::name});
        deleteMessages({"M_GQUERY", {{"RID", "S1"}}});
    };
    EXPECT_TRUE(receive(query.arg("G1", "A1")));
    putAway();
    EXPECT_EQ(status("M_CM", {{"UMR", "A1"}}), esQueried);
    // The same reference is now about A2. G1 is fetched back from the archive, hence the 2 rows,
    // and only by knowing it can A1 be set free, since the question has moved on to A2.
    EXPECT_TRUE(receive(query.arg("G2", "A2")));
    EXPECT_EQ(countRows("M_GQUERY"), 2);
    EXPECT_EQ(status("M_CM", {{"UMR", "A1"}}), acknowledged);
    EXPECT_EQ(status("M_CM", {{"UMR", "A2"}}), esQueried);

    // Both queries are answered and put away. When G2 comes once more, it must be recognised from
    // the archive and stay replied; as a new query it would start at 0.
    updateData("M_GQUERY", {{"STATUS", esReplied}}, {});
    putAway();
    EXPECT_TRUE(receive(query.arg("G2", "A2"))); // once more
    EXPECT_EQ(status("M_GQUERY", {{"ICR", "G2"}}), esReplied);
    if (Connection::instance().isServer())
        return;
    // An archive that can't be read doesn't keep a new query out: G3 is stored and A1 set to
    // queried, with one more line to tell of the fault.
    EXPECT_EQ(saveFile(Archive::fileBeside(Connection::instance().file()), "damaged"), "");
    EXPECT_TRUE(receive(query.arg("G3", "A1")));
    EXPECT_EQ(lines.size(), 2); // one says so
    EXPECT_EQ(status("M_CM", {{"UMR", "A1"}}), esQueried);
}

// Each version repeats the answers of those before it.
TEST_F(Transport, AnAmendmentAnswersWhatItSaysAnew)
{
    const QString query = "M_GQUERY\n RID S1\n ICR %1\n QUERY_REF_NO Q1\n UMR A1\n M_GQRMKS\n  QUERY_ITEMNO 1\n  REMARKS %1?\n";
    const QVariant id = insertData("DELTA_CM", {{"MSG_ID", "EMMT01"}, {"SID", "S1"}, {"VERSION", 1}});
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}});
    // Goes through the same course for a manifest and for a message in DELTA_CM. The entries name
    // the type, the tables for the header, the references and the items, and the key column with
    // its value.
    for (const auto &[type, header, reference, items, key] :
        {std::tuple("EMCM01", "M_CM", "M_REF", "M_QRYDTL", std::pair("UMR", QVariant("A1"))),
            {"EMMT01", "DELTA_CM", "DELTA_REF", "DELTA_QRYDTL", {"ID", id}}}) {
        deleteData("M_GQUERY", {});
        insertData(reference, {{key.first, key.second}, {"REF_NO", "Q1"}, {"RESPONSE_IND", "Q"}});
        insertData(items, {{key.first, key.second}, {"QUERY_REF_NO", "Q1"}, {"QUERY_ITEMNO", 1}, {"RESPONSE", "Nine"}});
        // Sends the message as signed and notes the status of the corrected query between sending
        // and the reply, as the reply may change it. In the first call that query isn't there yet,
        // and the result is left unused.
        const auto goesOut = [&](const QString &icr, const char *outcome) {
            updateData(header, {{"STATUS", 7}}, {});
            file(type, key.second.toString(), icr.toLatin1(), "A1");
            EXPECT_TRUE(send());
            const int replied = status("M_GQUERY", {{"ICR", "G2" + QString(type)}});
            EXPECT_TRUE(receive(answer(icr.toLatin1(), outcome)));
            return replied;
        };
        const QString name = type;
        const Where first {{"ICR", "G1" + name}}, corrected {{"ICR", "G2" + name}};
        EXPECT_TRUE(receive(query.arg("G1" + name)));
        goesOut("I1" + name, "ACK");
        EXPECT_EQ(status("M_GQUERY", first), esReplied) << type;
        // Customs ask again as G2, with other words. The next version still says "Nine", as the
        // one before did, so it doesn't count as an answer and G2 stays at 0.
        EXPECT_TRUE(receive(query.arg("G2" + name)));
        EXPECT_EQ(goesOut("I2" + name, "ACK"), 0) << type;
        // A changed text answers G2 as soon as it is sent. The UD takes that back, and the late
        // ACK for the same message restores it.
        updateData(items, {{"RESPONSE", "Ten"}}, {});
        EXPECT_EQ(goesOut("I3" + name, "UD"), esReplied) << type;
        EXPECT_EQ(status("M_GQUERY", corrected), 0) << type;
        EXPECT_TRUE(receive(answer(("I3" + name).toLatin1(), "ACK"))); // it has arrived after all
        EXPECT_EQ(status("M_GQUERY", corrected), esReplied) << type;
        // I4 repeats "Ten" and is refused. I3 was acknowledged with the same answer, so the query
        // stays replied.
        EXPECT_EQ(goesOut("I4" + name, "AE"), esReplied) << type;
        EXPECT_EQ(status("M_GQUERY", corrected), esReplied) << type;
    }
}

TEST_F(Transport, CustomsAnswerOnce)
{
    // The second reply to the same message is accepted when it repeats an ACK, which then changes
    // nothing, or when an ACK follows a UD. AE after ACK, ACK after AE and AE after UD are turned
    // away, and the status from the first reply stays. In the check of M_ACK, version - 1 is 1
    // after an ACK and 0 without one.
    const struct
    {
        const char *first, *second;
        bool taken;
        int status, version;
    } cases[] {{"ACK", "ACK", true, acknowledged, 2}, {"ACK", "AE", false, acknowledged, 2}, {"AE", "ACK", false, 129, 1},
        {"UD", "ACK", true, acknowledged, 2}, {"UD", "AE", false, 35, 1}};
    for (const auto &one : cases) {
        for (const char *table : {"M_CM", "M_CM_HISTORY", "M_ACK", "MSG_LOG", "MSG_FLDR"})
            deleteData(table, {});
        insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"STATUS", 7}});
        file("EMCM01", "V1", "I1", "A1");
        EXPECT_TRUE(send());
        EXPECT_TRUE(receive(answer("I1", one.first) + "  ACK_DESC Why\n"));
        EXPECT_EQ(receive(answer("I1", one.second)), one.taken) << one.first << one.second;
        EXPECT_EQ(selectRow("M_CM", {}).text("REFUSAL"), one.version == 1 ? "Why" : "") << one.first << one.second;
        EXPECT_EQ(status("M_CM"), one.status) << one.first << one.second;
        EXPECT_EQ(selectRow("M_CM", {}).toInt("VERSION"), one.version) << one.first << one.second;
        EXPECT_EQ(countRows("M_ACK", {{"VERSION", 1}}), one.version - 1) << one.first << one.second; // reports list it
    }
}

// An answer that is validated, but not signed yet, is to be looked at again.
TEST_F(Transport, WhatCustomsChangeTakesBackTheValidationOfItsAnswer)
{
    const QString query = "M_GQUERY\n RID S1\n ICR %1\n QUERY_REF_NO Q1\n UMR %2\n M_GQRMKS\n  QUERY_ITEMNO 1\n  REMARKS %3?\n";
    EXPECT_TRUE(receive(query.arg("G1", "A1", "Boxes")));
    insertData("M_QR", {{"REF_NO", "Q1"}, {"SID", "S1"}, {"UMR", "A1"}, {"RESPONSE_IND", "Q"}});
    insertData("M_QRDTL", {{"REF_NO", "Q1"}, {"SID", "S1"}, {"QUERY_ITEMNO", 1}, {"QRY_RESPONSE", "Nine"}});
    // The response begins each round validated, with status 3. G3 asks the same and leaves it so,
    // G4 changes the words, and G5 keeps the words but turns to another manifest; both set it back
    // to 1. The response follows the query to its manifest.
    for (const auto &[icr, umr, question, left] :
        {std::tuple("G3", "A1", "Boxes", 3), {"G4", "A1", "Crates", 1}, {"G5", "A2", "Crates", 1}}) {
        updateData("M_QR", {{"STATUS", 3}}, {});
        EXPECT_TRUE(receive(query.arg(icr, umr, question)));
        EXPECT_EQ(status("M_QR"), left) << icr;
        EXPECT_EQ(selectRow("M_QR", {}).text("UMR"), umr);
    }
    updateData("M_QR", {{"STATUS", 3}}, {});
    EXPECT_TRUE(receive(query.arg("G51", "A2", "Whose").replace("ITEMNO 1", "ITEMNO 2"))); // besides
    EXPECT_EQ(status("M_QR"), 1);
    updateData("M_QR", {{"STATUS", 7}}, {}); // it waits in the outbox
    file("EMQR01", "Q1", "I0");
    // The response was signed before the question changed, so it goes from 7 to 5 and still leaves
    // the outbox. It doesn't answer the new question: G55 stays at 0, and the response ends at 1
    // instead of at sent.
    EXPECT_TRUE(receive(query.arg("G55", "A1", "Pallets")));
    EXPECT_EQ(status("M_QR"), 5); // nor is it signed anew as it is
    EXPECT_TRUE(send());
    EXPECT_EQ(status("M_GQUERY", {{"ICR", "G55"}}), 0);
    EXPECT_EQ(status("M_QR"), 1);
}

// Customs ask once more, with a part of it changed.
TEST_F(Transport, AnAnswerHoldsForAsLongAsTheSameIsAsked)
{
    // Three kinds of question under the one reference Q1, so the same response row serves for each
    // of them. Every text contains the fields that decide whether a later message asks the same.
    const QString query = "M_GQUERY\n RID S1\n ICR G1\n QUERY_REF_NO Q1\n UMR A1\n MFT_REF_NO T812\n M_GQRMKS\n  QUERY_ITEMNO 1\n"
                          "  REMARKS Why not?\n  MASTER_REF BL1\n  CARGO_ITEM_NO 0\n",
                  demand = "M_MD\n RID S1\n ICR G1\n DEMAND_NO Q1\n MFT_REF_NO T812\n SHIP_DATE 2026/05/14 09:30\n"
                           " VESSEL_ID 9401233\n VESSEL_NAME Ever\n REMARKS Why not?\n",
                  advice = "M_OMA\n RID S1\n ICR G1\n OMA_REF Q1\n MFT_REF_NO T812\n SHIP_DT 2026/05/14 09:30\n TXPRT_MODE 2\n"
                           " OMA_MSG Why not?\n";
    // In the message asked, part is replaced by now; holds tells whether the answer still counts.
    // Case and blanks make no difference, nor does a reference that is left out, or a 0 against
    // nothing. Of the ship's date the day counts and not the time, and a changed ship's name
    // doesn't matter while VESSEL_ID stays the same.
    const struct
    {
        QString asked;
        const char *part, *now;
        bool holds;
    } cases[] {
        {query, "Why not?", "WHY  not ?", true},
        {query, "Why not?", "Why?", false},
        {query, "BL1", "bl1", true},
        {query, "BL1", "BL2", false},
        {query, "BL1", "BL1\n  PREV_QUERY_REF_NO QY2", true},
        {query, "  CARGO_ITEM_NO 0\n", "", true},
        {query, "CARGO_ITEM_NO 0", "CARGO_ITEM_NO 1", false},
        {query, "T812", "T814", false},
        {query, " MFT_REF_NO T812\n", "", true},
        {query, " UMR A1\n MFT_REF_NO T812\n", " UMR A2\n", false},
        {demand, "T812", "T 812", true},
        {demand, "T812", "T814", false},
        {demand, "09:30", "11:00", true},
        {demand, "05/14", "05/15", false},
        {demand, "Ever", "MS Ever", true},
        {demand, " VESSEL_ID 9401233\n VESSEL_NAME Ever\n", " VESSEL_NAME Never\n", false},
        {advice, "ICR G1", "ICR G1", true},
        {advice, "T812", "T814", false},
        {advice, "TXPRT_MODE 2", "TXPRT_MODE 4", false},
    };
    for (const auto &[asked, part, now, holds] : cases) {
        for (const char *table : {"M_GQUERY", "M_GQRMKS", "M_MD", "M_OMA", "M_QR", "M_QRDTL"})
            deleteData(table, {});
        EXPECT_TRUE(receive(asked));
        insertData("M_QR", {{"REF_NO", "Q1"}, {"SID", "S1"}, {"STATUS", 3}});
        insertData("M_QRDTL", {{"REF_NO", "Q1"}, {"SID", "S1"}, {"QUERY_ITEMNO", 1}, {"SUBMITTED", true}});
        // The ICR changes in every case, or the message would be passed over as one received
        // before and the comparison wouldn't take place.
        EXPECT_TRUE(receive(QString(asked).replace(part, now).replace("ICR G1", "ICR G2")));
        EXPECT_EQ(status("M_QR"), holds ? 3 : 1) << part << " " << now;
        EXPECT_EQ(selectRow("M_QRDTL", {}).toBool("SUBMITTED"), holds) << part << " " << now;
    }
}

TEST_F(Transport, AnAcknowledgementCoversWhatItNames)
{
    const QString notice = "M_DN\n RID S1\n ICR %1\n DN_REFNO D1\n M_DNDTL\n  SERIALNO %2\n";
    // DN_SERIALS holds the items that are acknowledged, each with a line break behind it. A notice
    // whose item isn't listed stays without ACKSENT.
    const auto acknowledge = [&](const char *items, const char *icr) {
        updateData("M_ACK_DR", {{"STATUS", 7}, {"DN_SERIALS", items}}, {});
        file("EMDR01", "D1", icr);
    };
    const auto acknowledged = [] { return selectRows("M_DN", Where().isNot("ACKSENT", "")).values("ICR"); };
    insertData("M_ACK_DR", {{"REF_NO", "D1"}, {"SID", "S1"}});
    EXPECT_TRUE(receive(notice.arg("G1", "001") + notice.arg("G2", "002")));
    acknowledge("001\n", "I1");
    EXPECT_TRUE(send());
    EXPECT_EQ(acknowledged(), QVariantList({"G1"}));
    acknowledge("001\n002\n", "I2");
    // G3 replaces the text for item 002 after I2 was signed. I2 can cover only what was known by
    // then, so G2 gets the mark and G3 has none.
    EXPECT_TRUE(receive(notice.arg("G3", "002"))); // in other words, when it was signed already
    EXPECT_TRUE(send());
    EXPECT_EQ(acknowledged(), QVariantList({"G1", "G2"}));
    // I2 named item 001 as well, but G1 had its mark from I1 already and keeps it. The refusal
    // takes back what I2 itself had added.
    EXPECT_TRUE(receive(answer("I2", "AE")));
    EXPECT_EQ(acknowledged(), QVariantList({"G1"}));
}

TEST_F(Transport, WhoGoesOnWithAMessageThatSeemedUndeliveredAmendsIt)
{
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"STATUS", 7}});
    EXPECT_TRUE(receive("M_GQUERY\n RID S1\n ICR G1\n QUERY_REF_NO Q1\n UMR A1\n"));
    insertData("M_MASTER", {{"UMR", "A1"}, {"MASTER_ID", 1}});
    file("EMCM01", "V1", "I1", "A1");
    EXPECT_TRUE(send());
    EXPECT_TRUE(receive(answer("I1", "UD")));
    // After the UD somebody went on with the manifest, validated it and wrote an answer to Q1. The
    // late ACK then closes version 1 as it was sent, and the changes become an amendment: version
    // 2 with status 1, not acknowledged, and its bill marked AMEND.
    updateData("M_CM", {{"STATUS", 3 | esQueried}}, {});
    insertData("M_REF", {{"UMR", "A1"}, {"REF_NO", "Q1"}, {"RESPONSE_IND", "Q"}});
    insertData("M_QRYDTL", {{"UMR", "A1"}, {"QUERY_REF_NO", "Q1"}, {"QUERY_ITEMNO", 1}, {"RESPONSE", "Nine"}});
    EXPECT_TRUE(receive(answer("I1", "ACK")));
    EXPECT_EQ(selectRow("M_CM", {}).toInt("VERSION"), 2);
    EXPECT_EQ(status("M_CM"), 1 | esQueried);
    EXPECT_TRUE(selectRow("M_MASTER", {}).toBool("AMEND"));
    EXPECT_EQ(status("M_GQUERY"), 0); // nobody has sent the answer yet
    updateData("M_CM", {{"STATUS", 7}}, {});
    file("EMCM01", "V1", "I2", "A1");
    EXPECT_TRUE(send());
    EXPECT_EQ(status("M_GQUERY"), esReplied);
}

TEST_F(Transport, WhatWasDeletedMeanwhileIsAnsweredAllTheSame)
{
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"STATUS", 7}});
    file("EMCM01", "V1", "I1", "A1");
    EXPECT_TRUE(send());
    EXPECT_TRUE(receive(answer("I1", "UD")));
    // The manifest is gone but the log entry of I1 remains. The late ACK finds its message there,
    // and the missing row mustn't turn it into an error, or the same answer would fail each time
    // it is taken in.
    deleteData("M_CM", {});
    EXPECT_TRUE(receive(answer("I1", "ACK")));
}

TEST_F(Transport, AnAnswerThatWasChangedSinceIsStillToBeSent)
{
    insertData("M_QR", {{"REF_NO", "Q1"}, {"SID", "S1"}, {"RESPONSE_IND", "Q"}, {"STATUS", 7}});
    for (int item : {1, 2})
        insertData("M_QRDTL", {{"REF_NO", "Q1"}, {"SID", "S1"}, {"QUERY_ITEMNO", item}, {"QRY_RESPONSE", "Nine"}});
    file("EMQR01", "Q1", "I1");
    EXPECT_TRUE(send());
    EXPECT_TRUE(receive(answer("I1", "UD")));
    updateData("M_QR", {{"STATUS", 3}}, {});
    // The changed item loses its ICR, so the late ACK for I1 covers item 2 alone. Item 1 stays
    // open, and the response keeps its status 3 instead of counting as done.
    updateData("M_QRDTL", {{"QRY_RESPONSE", "Ten"}, {"ICR", {}}}, {{"QUERY_ITEMNO", 1}}); // as its window does
    EXPECT_TRUE(receive(answer("I1", "ACK")));
    EXPECT_EQ(selectRows("M_QRDTL", {{"SUBMITTED", false}}).values("QUERY_ITEMNO"), QVariantList({1}));
    EXPECT_EQ(status("M_QR"), 3);
}

// Then two of one version are on their way: a person decides, and takes back the signature, for example.
TEST_F(Transport, WhoHasSignedAgainIsAskedWhatAnAcknowledgementMeans)
{
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"STATUS", 7}});
    file("EMCM01", "V1", "I1", "A1");
    EXPECT_TRUE(send());
    EXPECT_TRUE(receive(answer("I1", "UD")));
    // A second message for the same version is now in the log, so the ACK for I1 is turned away
    // without a row in M_ACK. Once the entry of I2 is gone, the same answer is accepted and the
    // version moves on to 2.
    file("EMCM01", "V1", "I2", "A1");
    EXPECT_FALSE(receive(answer("I1", "ACK")));
    EXPECT_EQ(countRows("M_ACK", {{"VERSION", 1}}), 0);
    deleteData("MSG_LOG", {{"ICR", "I2"}});
    EXPECT_TRUE(receive(answer("I1", "ACK")));
    EXPECT_EQ(selectRow("M_CM", {}).toInt("VERSION"), 2);
}

TEST_F(Transport, EmptyContainersMoveOnWithTheirBills)
{
    insertData("DELTA_CM", {{"MSG_ID", "EMMT01"}, {"SID", "S1"}, {"VERSION", 2}, {"STATUS", 7}});
    const QVariant id = selectRow("DELTA_CM", {}).value("ID");
    insertRows("DELTA_MASTER", {"ID", "MASTER_ID", "AMEND_IND"}, {{id, 1, "I"}, {id, 2, "D"}, {id, 3, "A"}});
    insertRows("DELTA_CNSGNT", {"ID", "MASTER_ID", "CON_ID"}, {{id, 1, 1}, {id, 2, 1}});
    // Both rows have L0 2, and the second has L1 2 as well. One of them is left after bill 2 is
    // deleted, so that removal can't go by L0, which would take both.
    insertRows("DELTA_TREE", {"ID", "L0", "L1"}, {{id, 2, 1}, {id, 2, 2}});
    file("EMMT01", id.toString(), "I1");
    EXPECT_TRUE(send());
    EXPECT_TRUE(receive("MSG_LOG\n SID S1\n ICR I1\n RESPONSE_TYPE ACK\n"));
    EXPECT_EQ(countRows("M_ACK", {{"ICR", "I1"}, {"VERSION", 2}}), 1); // for the reports, though customs wrote nothing in it
    EXPECT_EQ(selectRow("DELTA_CM", {}).toInt("VERSION"), 3);
    EXPECT_EQ(status("DELTA_CM"), acknowledged);
    EXPECT_EQ(countRows("DELTA_MASTER", {{"AMEND_IND", "A"}}), 2);
    for (const char *table : {"DELTA_MASTER", "DELTA_CNSGNT"})
        EXPECT_EQ(countRows(table, {{"MASTER_ID", 2}}), 0) << table;
    EXPECT_EQ(countRows("DELTA_TREE"), 1);
    EXPECT_EQ(countRows("DELTA_MASTER_HISTORY"), 3);
}

TEST_F(Transport, ADeletionIsNamedByItsManifest)
{
    const QVariant id =
        insertData("DELTA_CM", {{"MSG_ID", "EMDL01"}, {"SID", "S1"}, {"UMR", "A1"}, {"VERSION", 2}, {"STATUS", 7}});
    // REF_NO holds the ID of the row and UXR is empty, so the name A1 in the reported lines has to
    // come from the UMR of the row in DELTA_CM.
    file("EMDL01", id.toString(), "I1");
    EXPECT_TRUE(send());
    EXPECT_TRUE(lines.value(0).startsWith("EMDL01 A1: ")) << lines.value(0).toStdString();
    EXPECT_TRUE(receive("MSG_LOG\n SID S1\n ICR I1\n RESPONSE_TYPE ACK\n"));
    EXPECT_TRUE(lines.value(0).contains("EMDL01 A1 ")) << lines.value(0).toStdString();
}

TEST_F(Transport, ACorrectionTakesThePlaceOfWhatCustomsSaidBefore)
{
    const QString query = "M_GQUERY\n RID S1\n ICR %1\n QUERY_REF_NO Q1\n UMR A1\n M_GQRMKS\n  QUERY_ITEMNO 1\n  REMARKS %2\n";
    EXPECT_TRUE(receive(query.arg("G1", "How many boxes?")));
    insertData("M_QRDTL", {{"SID", "S1"}, {"REF_NO", "Q1"}, {"QUERY_ITEMNO", 1}, {"QRY_RESPONSE", "Nine"}, {"SUBMITTED", true}});
    // G7 repeats the question in the same words under a new ICR, so the item still counts as
    // submitted.
    EXPECT_TRUE(receive(query.arg("G7", "How many boxes?"))); // by when, for example
    EXPECT_EQ(countRows("M_QRDTL", {{"SUBMITTED", true}}), 1);
    EXPECT_TRUE(receive(query.arg("G2", "How many crates?") + " M_GQRMKS\n  QUERY_ITEMNO 2\n  REMARKS Whose?\n"));
    // G1 is known already. Taken in again it would bring back the old words for item 1, although
    // G2 has replaced them since.
    EXPECT_TRUE(receive(query.arg("G1", "How many boxes?"))); // received before
    EXPECT_EQ(selectRow("M_GQRMKS", {{"QUERY_ITEMNO", 1}}).text("REMARKS"), "How many crates?");
    EXPECT_EQ(countRows("M_GQRMKS"), 2);
    EXPECT_EQ(selectRow("M_QRDTL", {{"SUBMITTED", false}}).text("QRY_RESPONSE"), "Nine"); // to another question
    updateData("M_QRDTL", {{"SUBMITTED", true}}, {});
    for (const char *table : {"M_GQUERY", "M_GQRMKS"}) // they go into the archive
        deleteData(table, {});
    // The question that was answered is no longer in the tables, and G8 asks something else. The
    // item has to count as not submitted, though there is no earlier text beside it to compare
    // with.
    EXPECT_TRUE(receive(query.arg("G8", "How many pallets?")));
    EXPECT_EQ(countRows("M_QRDTL", {{"SUBMITTED", false}}), 1);

    const QString notice = "M_DN\n RID S1\n ICR %1\n DN_REFNO D1\n M_DNDTL\n  SERIALNO 1\n",
                  voucher = "M_RV\n RID S1\n ICR %1\n DN_REFNO D1\n SERIAL_NO R1\n", box = "M_DNEQPT\n   CONTAINER_NO ";
    // G4 names the same item of D1, so its list of containers replaces the whole list from G3: C1
    // and C2 go and C3 remains. The voucher that comes twice must likewise not double its
    // container.
    EXPECT_TRUE(receive(notice.arg("G3") + "  " + box + "C1\n  " + box + "C2\n" + notice.arg("G4") + "  " + box + "C3\n"));
    EXPECT_EQ(countRows("M_DNEQPT"), 1);
    EXPECT_EQ(selectRow("M_DNEQPT", {}).text("CONTAINER_NO"), "C3");
    const QString released = " M_RVEQPT\n  CONTAINER_NO C3\n";
    EXPECT_TRUE(receive(voucher.arg("G5") + released + voucher.arg("G6") + released));
    EXPECT_EQ(countRows("M_RVEQPT"), 1);
}

TEST_F(Transport, DetailsBelongToTheirCompanyAndVoucher)
{
    // Two companies get the same ICR, reference and item. OWNER and REMARKS hold the company's own
    // RID, so a row that was overwritten by the other company's would show the wrong one.
    const QString notice = "M_DN\n RID %1\n ICR 1\n DN_REFNO D1\n M_DNDTL\n  SERIALNO 1\n  OWNER %1\n",
                  query = "M_GQUERY\n RID %1\n ICR 1\n QUERY_REF_NO Q1\n M_GQRMKS\n  QUERY_ITEMNO 1\n  REMARKS %1\n",
                  voucher = "M_RV\n RID S1\n ICR %1\n DN_REFNO D1\n%2", box = " M_RVEQPT\n  CONTAINER_NO %1\n  SEAL_NO %2\n";
    EXPECT_TRUE(receive(notice.arg("S1") + notice.arg("S2") + query.arg("S1") + query.arg("S2")));
    EXPECT_EQ(selectRow("M_DNDTL", {{"RID", "S1"}}).text("OWNER"), "S1");
    EXPECT_EQ(selectRow("M_GQRMKS", {{"RID", "S1"}}).text("REMARKS"), "S1");
    EXPECT_FALSE(receive("M_DN\n RID S1\n ICR 2\n DN_REFNO D1\n M_DNDTL\n  OWNER NOBODY\n")); // which item is it?
    EXPECT_EQ(selectRow("M_DNDTL", {{"RID", "S1"}}).text("OWNER"), "S1");

    // Four vouchers for D1: R1, R2, one without a number, and R1 again. The last renews C1 of R1
    // and leaves C2, which it doesn't name. C1 under R2 and under the voucher without a number is
    // a row of its own and stays.
    EXPECT_TRUE(receive(voucher.arg("2", " SERIAL_NO R1\n") + box.arg("C1", "OLD") + box.arg("C2", "OLD")
        + voucher.arg("3", " SERIAL_NO R2\n") + box.arg("C1", "OTHER") + voucher.arg("4", "") + box.arg("C1", "NONE")
        + voucher.arg("5", " SERIAL_NO R1\n") + box.arg("C1", "NEW")));
    QStringList boxes;
    for (const Row row : selectRows("M_RVEQPT", {}, "SERIAL_NO,CONTAINER_NO"))
        boxes << row.text("SERIAL_NO") + " " + row.text("CONTAINER_NO") + " " + row.text("SEAL_NO");
    EXPECT_EQ(boxes, QStringList({" C1 NONE", "R1 C1 NEW", "R1 C2 OLD", "R2 C1 OTHER"}));
}

TEST_F(Transport, WhatARefusalCoversIsSentAgainAndNoMore)
{
    insertData("M_QR", {{"REF_NO", "Q1"}, {"SID", "S1"}, {"RESPONSE_IND", "Q"}, {"STATUS", 7}});
    const auto answerItem = [](int item) {
        insertData("M_QRDTL", {{"REF_NO", "Q1"}, {"SID", "S1"}, {"QUERY_ITEMNO", item}, {"QRY_RESPONSE", "Nine"}});
    };
    answerItem(1);
    file("EMQR01", "Q1", "I1");
    EXPECT_TRUE(send());
    EXPECT_TRUE(receive(answer("I1", "ACK")));
    updateData("M_QRDTL", {{"ICR", {}}}, {}); // as an earlier version left it
    answerItem(2);
    updateData("M_QR", {{"STATUS", 7}}, {});
    file("EMQR01", "Q1", "I2");
    EXPECT_TRUE(send());
    // Item 2 carries I2 and is opened again by the refusal. Item 1 was acknowledged before and has
    // no ICR, so nothing ties it to I2, and it stays submitted.
    EXPECT_TRUE(receive(answer("I2", "AE")));
    EXPECT_TRUE(selectRow("M_QRDTL", {{"QUERY_ITEMNO", 1}}).toBool("SUBMITTED"));
    EXPECT_FALSE(selectRow("M_QRDTL", {{"QUERY_ITEMNO", 2}}).toBool("SUBMITTED"));

    updateData("M_QR", {{"STATUS", 7}}, {});
    file("EMQR01", "Q1", "I3");
    EXPECT_TRUE(send());
    // The response is being changed when the UD comes. Its item 2 has to be opened all the same,
    // or it would be missing from the next message.
    updateData("M_QR", {{"STATUS", 1}}, {}); // changed before the answer came
    EXPECT_TRUE(receive(answer("I3", "UD")));
    EXPECT_EQ(selectRow("M_QRDTL", {{"SUBMITTED", false}}).toInt("QUERY_ITEMNO"), 2);

    // What is refused while the next response waits in the outbox isn't in that one.
    updateData("M_QR", {{"STATUS", 7}}, {});
    file("EMQR01", "Q1", "I4");
    EXPECT_TRUE(send());
    EXPECT_EQ(status("M_QR"), sent);
    answerItem(3);
    updateData("M_QR", {{"STATUS", 7}}, {});
    // Item 2 counts as submitted with I4 when this is signed, so I5 takes item 3 alone. The
    // refusal of I4 opens item 2 again, and sending I5 mustn't mark it as submitted. The response
    // ends at 1, since something is left to send.
    file("EMQR01", "Q1", "I5");
    EXPECT_TRUE(receive(answer("I4", "AE")));
    EXPECT_TRUE(send());
    EXPECT_EQ(selectRows("M_QRDTL", {{"SUBMITTED", false}}).values("QUERY_ITEMNO"), QVariantList({2}));
    EXPECT_EQ(status("M_QR"), 1);
}

TEST_F(Transport, WhatALaterResponseSaysAnewStaysAnswered)
{
    EXPECT_TRUE(receive("M_GQUERY\n RID S1\n ICR G1\n QUERY_REF_NO Q1\n M_GQRMKS\n  QUERY_ITEMNO 1\n"
                        "M_OMA\n RID S1\n ICR G2\n OMA_REF O1\n OMA_MSG Where is it?\n"));
    // O1 has no row in M_QRDTL, so whether it is answered can't be read from items as for Q1; it
    // has to follow from the messages themselves.
    insertRows("M_QR", {"REF_NO", "SID", "RESPONSE_IND"}, {{"Q1", "S1", "Q"}, {"O1", "S1", "O"}}); // the latter without words
    insertData("M_QRDTL", {{"REF_NO", "Q1"}, {"SID", "S1"}, {"QUERY_ITEMNO", 1}, {"QRY_RESPONSE", "Nine"}});
    const auto respond = [&](const char *toQuery, const char *toAdvice) {
        updateData("M_QR", {{"STATUS", 7}}, {});
        updateData("M_QRDTL", {{"SUBMITTED", false}}, {});
        // The order matters: file() gives its ICR to every open item, whatever the reference. The
        // one for Q1 comes last, so the item ends with the ICR of the message that contains it.
        file("EMQR01", "O1", toAdvice);
        file("EMQR01", "Q1", toQuery);
        EXPECT_TRUE(send());
    };
    const auto expectAnswered = [](bool answered) {
        for (const char *table : {"M_GQUERY", "M_OMA"})
            EXPECT_EQ(status(table), answered ? esReplied : 0) << table;
        EXPECT_EQ(countRows("M_QRDTL", {{"SUBMITTED", answered}}), 1);
    };
    respond("I1", "I2");
    respond("I3", "I4");
    respond("I5", "I6");
    // The first round is refused when the third is already on its way with the same answers, and
    // the second is acknowledged. The late refusals mustn't open what a later message has
    // answered.
    EXPECT_TRUE(receive(answer("I1", "AE") + answer("I2", "AE") + answer("I3", "ACK") + answer("I4", "ACK")));
    expectAnswered(true);
    const auto changeBeforeAnswers = [&](const QString &answers, bool answered) {
        updateData("M_QR", {{"STATUS", 1}}, {});
        EXPECT_TRUE(receive(answers));
        expectAnswered(answered);
    };
    changeBeforeAnswers(answer("I5", "ACK") + answer("I6", "ACK"), true);
    // Here the refused messages are the latest ones and nothing was sent after them, so both
    // questions and the item are open again, although the response was being changed meanwhile.
    respond("I7", "I8");
    changeBeforeAnswers(answer("I7", "AE") + answer("I8", "AE"), false);
}

TEST_F(Transport, AFaultCostsItsOwnMessageOnly)
{
    const QString demand = "M_MD\n RID S1\n ICR %1\n DEMAND_NO %1\n DEMAND_DATE %2\n REMARKS Please send it.\n";
    EXPECT_FALSE(receive(demand.arg("G1", "2026/05/14") + demand.arg("G2", "2026/02/31") + "NO_TABLE\n ICR G3\n"
        + demand.arg("G4", "2026/05/14")));
    EXPECT_EQ(countRows("M_MD", Where().in("ICR", {"G1", "G4"})), 2);
    EXPECT_EQ(countRows("M_MD"), 2);
    ASSERT_EQ(lines.size(), 4);
    EXPECT_TRUE(lines[1].startsWith(folder.filePath("received.txt: M_MD G2: Line 11: "))) << lines[1].toStdString();
    lines.clear();
    EXPECT_FALSE(receiveFile(folder.filePath("none.txt"), report));
    EXPECT_TRUE(lines.value(0).contains("none.txt"));
    // An empty file, one with nothing but a comment, and one whose text isn't valid UTF-8. They
    // are written directly because receive() would encode the text as UTF-8 first.
    for (const char *text : {"", "\n# to come\n", "M_MD\n RID S1\n ICR G5\n DEMAND_NO D5\n REMARKS Caf\xe9\n"}) {
        const QString path = folder.filePath("received.txt");
        EXPECT_EQ(saveFile(path, text), "");
        EXPECT_FALSE(receiveFile(path, report)) << text;
    }
    EXPECT_EQ(countRows("M_MD"), 2);
}

// What a file says of itself is not believed: it holds received messages, or nothing.
TEST_F(Transport, AFileWritesReceivedMessagesAlone)
{
    insertData("USR", {{"UID", "ANN"}, {"PWD", "secret"}});
    insertData("M_CM", {{"UMR", "A1"}, {"SID", "S1"}, {"VERSION", 0}, {"STATUS", sent}});
    insertData("MSG_LOG", {{"SID", "S1"}, {"MSG_ID", "EMCM01"}, {"UXR", "A1"}, {"ICR", "I1"}});
    // In turn: a table that is no message, a foreign table inside a demand, a demand without its
    // number, a foreign table inside a reply, a reply to an unknown ICR, an unknown kind of reply,
    // and a proper ACK for a manifest whose version is 0.
    for (const QString &text :
        {QString("USR\n UID ANN\n PWD x\n"), QString("M_MD\n RID S1\n ICR G1\n DEMAND_NO D1\n USR\n  UID BOB\n"),
            QString("M_MD\n RID S1\n ICR G1\n"), QString("MSG_LOG\n SID S1\n ICR I1\n RESPONSE_TYPE ACK\n USR\n  UID BOB\n"),
            answer("I2", "ACK"), answer("I1", "YES"), answer("I1", "ACK")}) // without a version there is nothing to keep
        EXPECT_FALSE(receive(text)) << text.toStdString();
    EXPECT_EQ(selectRow("USR", {}).text("PWD"), "secret");
    EXPECT_EQ(countRows("USR") + countRows("M_CM"), 2);
    // The second text begins with a demand that would be complete without the USR row in it. None
    // is stored, so a message is taken whole or not at all. For the same reason the log entry of
    // I1 still has no RESPONSE_TYPE.
    EXPECT_EQ(countRows("M_MD") + countRows("M_ACK"), 0);
    EXPECT_TRUE(selectRow("MSG_LOG", {}).isNull("RESPONSE_TYPE"));
}
