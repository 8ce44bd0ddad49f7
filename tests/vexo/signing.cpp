/*
 * Checks signing from the text of a single interchange up to whole runs of several messages, with
 * and without a user. Most tests share a fixture that holds one company with one key; they add
 * manifests, start a run, and then read the result from the rows, the application log and the work
 * folder. As the signing dialog is modal, a timer plays the user from inside its event loop, and a
 * second one can interfere during the first message. Signatures are verified by decrypting the
 * file and signing the same bytes again.
 */
#include "commkit/CustDialogs.h"
#include "commkit/secrets.h"
#include "host/security/installkeys.h"
#include "host/security/issuekeys.h"
#include "host/transport.h"
#include "platform/data/records.h"
#include "platform/service/commands.h"
#include "tests/support/database.h"
#include "tests/support/edifact.h"
#include "tests/support/openssl.h"
#include "vexo/entry/messagegrid.h"
#include "vexo/entry/vexo_openform.h"
#include "vexo/message/msgstate.h"
#include "vexo/signing/build.h"
#include "vexo/signing/outbox.h"
#include "vexo/signing/signature.h"
#include "vexo/signing/signdialog.h"
#include "vexo/signing/vexo_SignMsg.h"
#include "vexo_comm/vexo_common.h"

#include <QApplication>
#include <QComboBox>
#include <QDir>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QProcess>
#include <QPushButton>
#include <QTest>
#include <QTimer>

namespace {

// The STATUS that the tests give a message ready for signing. Success turns it into 0x07, which
// adds the bit 0x04; a failed run has to leave exactly 0x03.
constexpr int validated = 0x03;

// Fixture whose defaults the tests count on: the first reference drawn ends in 0000042 because
// ICR_SEQ starts at 42, and the pass phrase "secret" opens the only key. Tests for other
// companies, keys or counters change these rows themselves.
class SigningTest : public DatabaseTest
{
protected:
    SigningTest()
    {
        // The global takes the address of a member, so it is valid only while the fixture lives;
        // the destructor takes it back.
        aVexo_common = &common;
        Host::instance().security = &store;
        data.parameters["DEBUG/DEBUGMODE"] = "FALSE";
        // With this syntax the separators are the printable + and ', which lets the tests search
        // an interchange for texts such as 'USH+.
        data.parameters["SYNTAX/EMCM01"] = "UNOA:4";
        insertData("CMPY_C", {{"SID", "DEMO001"}, {"NAME", "Demo Lines"}, {"EMAIL", "ops@demo.example"}, {"ICR_SEQ", 42}});
        key = issueDemoKeys("DEMO001", "Ann Lee", "secret");
    }
    ~SigningTest() override { aVexo_common = nullptr; }

    // Inserts a validated header and one M_MASTER row, without which the message can't be built.
    // All manifests made here declare the same MFT_REF_NO, V1, so a test that wants different
    // voyages has to change it afterwards.
    MessageKey manifest(const QString &umr, const QString &company = "DEMO001")
    {
        insertData("M_CM", {{"UMR", umr}, {"SID", company}, {"STATUS", validated}, {"MFT_REF_NO", "V1"}, {"TXPRT_MODE", "1"}});
        insertData("M_MASTER", {{"UMR", umr}, {"MASTER_ID", 1}, {"MASTER_REF", "BL1"}});
        return {"EMCM01", {umr}};
    }

    // Runs signMessages() under attend(), since the call returns only when the dialog is closed.
    // An empty pass phrase stands for a user who cancels; then the results still have one entry
    // for each message, with the outcome Skipped.
    QList<SignResult> sign(
        const QList<MessageKey> &messages, const QString &passPhrase = "secret", std::function<void(SignDialog &)> meanwhile = {})
    {
        QList<SignResult> results;
        attend([&] { results = signMessages(messages, nullptr); }, passPhrase, meanwhile);
        return results;
    }

    // Signs as a user who types the pass phrase, or cancels when there is none. `meanwhile` happens during the first message.
    void attend(const std::function<void()> &run, const QString &passPhrase, std::function<void(SignDialog &)> meanwhile)
    {
        // Both timers fire only while run() lets an event loop turn, which the modal dialog does.
        // The slots capture locals by reference; that holds because the timers are destroyed with
        // them when this function returns.
        QTimer user;
        bool typed = false;
        QObject::connect(&user, &QTimer::timeout, [&] {
            // Null as long as no dialog is open, and also while another modal window, such as a
            // message box, lies on top. The next tick tries again.
            auto *dialog = qobject_cast<SignDialog *>(QApplication::activeModalWidget());
            if (!dialog)
                return;
            auto *button = dialog->findChild<QPushButton *>("btnCancel");
            // The pass phrase went in on an earlier tick. From now on the button is pressed only
            // when it reads Close or a problem is shown; pressing it in between would cancel a run
            // that is still going well.
            if (typed) {
                if (button->text() == "Close" || !dialog->findChild<QLabel *>("lblProblem")->text().isEmpty())
                    button->click(); // the failures were read, or no key was opened
                return;
            }
            // Set before the click, because signing may begin within click() and let this timer
            // fire again, which would type and click a second time.
            typed = true;
            // All fields get the same text. A test with companies whose pass phrases differ can't
            // use this helper for both at once.
            for (auto *edit : dialog->findChildren<QLineEdit *>())
                edit->setText(passPhrase);
            (passPhrase.isEmpty() ? button : dialog->findChild<QPushButton *>("btnSign"))->click();
        });
        user.start(1);
        QTimer during;
        QObject::connect(&during, &QTimer::timeout, [&] {
            auto *dialog = qobject_cast<SignDialog *>(QApplication::activeModalWidget());
            // A text in lblMessage tells that the run has reached a message. The timer stops
            // before the callback, so a callback that turns an event loop itself isn't entered
            // twice.
            if (dialog && !dialog->findChild<QLabel *>("lblMessage")->text().isEmpty()) {
                during.stop();
                meanwhile(*dialog);
            }
        });
        // An empty std::function throws when it is called, so the second timer starts only if
        // there is something to do.
        if (meanwhile)
            during.start(0);
        run();
    }

    // Turns the enumerators into int, so that a whole run compares with one list and a mismatch
    // prints as plain numbers.
    static QList<int> outcomes(const QList<SignResult> &results)
    {
        QList<int> list;
        for (const SignResult &result : results)
            list << result.outcome;
        return list;
    }

    // Names of the files in the work folder, without subfolders. Tests use it to prove that a
    // failed or cancelled run left nothing there.
    QStringList messageFiles() const { return QDir(WorkPath).entryList(QDir::Files); }
    // Counts locked manifests only; the tables of the other types aren't looked at.
    int locked() const { return countRows("M_CM", {{"TOTALLOCK", 1}}); }

    // What the customs service reads in the file of a line of the message log.
    QByteArray received(const Row &entry)
    {
        // Decryption works only if the file was encrypted for the certificate that belongs to
        // customs.key, so each caller checks the choice of the receiver as well.
        return openssl({"cms", "-decrypt", "-inkey", "customs.key"}, contentOf(entry.text("FILENAME")));
    }

    TVexo_common common;
    KeyStore store;
    // The key of DEMO001, kept to recompute signatures and to find its row in SIGN_KEY by serial
    // number.
    KeyEntry key;
};

}

TEST(SignatureTest, TagsCountAtTheStartOfASegmentOnly)
{
    const QByteArray text = "UNB+RUSH+1'UNH+?'USH+'USH+7'FTX+?'UST+?\?'UST+1'USR+X'UNT+9'";
    // The signed part begins with the tag USH and ends just before the tag UST, with the
    // terminator of the last segment included.
    EXPECT_EQ(signedPart(text), "USH+7'FTX+?'UST+?\?'");
    EXPECT_EQ(withSignature(text, "AB"), "UNB+RUSH+1'UNH+?'USH+'USH+7'FTX+?'UST+?\?'UST+1'USR+AB'UNT+9'");
    EXPECT_EQ(withSignature(text, ""), "");
    // Each of USH, UST and USR has to be there and USR has to be terminated; otherwise the result
    // is empty rather than a part of the text.
    for (const char *incomplete : {"", "USH+1'USR+X'", "UST+1'USR+X'", "USH+1'UST+1'", "USH+1'UST+1'USR+X"})
        EXPECT_EQ(signedPart(incomplete), "") << incomplete;

    // For readability ; stands for the terminator 0x1C and | for the separator 0x1D. In this
    // syntax the apostrophe, the plus and the question mark are plain data: USH+ is no tag,
    // 'UST+1' is text, and 7? ends its segment although a question mark comes before the
    // terminator.
    const QByteArray setC =
        QByteArray("UNB|UNOC:4;UNH|'USH+;USH|7?;FTX|'UST+1'?;UST|1;USR|X;UNT|9;").replace(';', '\x1C').replace('|', '\x1D');
    // The literals are split because a hex escape takes all hex digits that follow: "\x1D7" or
    // "\x1CF" would be read as one escape.
    EXPECT_EQ(signedPart(setC),
        "USH\x1D"
        "7?\x1C"
        "FTX\x1D'UST+1'?\x1C");
    EXPECT_EQ(withSignature(setC, "AB"),
        QByteArray(setC).replace("\x1DX",
            "\x1D"
            "AB"));
}

TEST_F(SigningTest, ReferencesCountAndWrap)
{
    // Behind MVE come the last digit of the year, the month as one hex digit, the day in two
    // digits and the counter in seven: 2024-11-05 with 42 gives 4, B, 05, 0000042.
    EXPECT_EQ(interchangeReference({2024, 11, 5}, 42), "MVE4B050000042");
    EXPECT_EQ(interchangeReference({2031, 1, 31}, 9999999), "MVE11319999999");
    // What ICR_SEQ holds, the digits issued for it and what it holds afterwards. Null, 0 and a
    // number of more than seven digits begin again at 1; 9999999 is still issued and then wraps to
    // 1.
    struct
    {
        QVariant stored;
        const char *issued;
        int next;
    } cases[] {{42, "0000042", 43}, {{}, "0000001", 2}, {0, "0000001", 2}, {9999999, "9999999", 1}, {123456789, "0000001", 2}};
    for (const auto &one : cases) {
        updateData("CMPY_C", {{"ICR_SEQ", one.stored}}, {{"SID", "DEMO001"}});
        // The first seven characters depend on today's date, so only the counter is compared.
        EXPECT_EQ(GetICRNo("DEMO001").mid(7), one.issued);
        EXPECT_EQ(selectRow("CMPY_C", {{"SID", "DEMO001"}}).toInt("ICR_SEQ"), one.next);
    }
    // The last case left the counter at 2, so this row occupies the very reference that comes
    // next. The draw then returns an empty text but still moves the counter on, and the following
    // one gets 3 instead of failing forever.
    insertData("MSG_LOG", {{"SID", "DEMO001"}, {"ICR", interchangeReference(QDate::currentDate(), 2)}});
    EXPECT_EQ(GetICRNo("DEMO001"), ""); // logged already
    EXPECT_EQ(GetICRNo("DEMO001").mid(7), "0000003");
    EXPECT_EQ(GetICRNo("NOBODY"), "");
}

// References count for each company: two of them may have the same on one day.
TEST_F(SigningTest, MailboxesTellCompaniesApart)
{
    EXPECT_EQ(mailbox("DEMO001"), "DEMO001");
    // Once a mail domain is set, it is cut off the end of the name, and a name without it gives an
    // empty mailbox instead of being taken as it is.
    data.parameters["SERVER/MAIL_DOMAIN"] = ".trade.example";
    EXPECT_EQ(mailbox("DEMO001.trade.example"), "DEMO001");
    EXPECT_EQ(mailbox("DEMO001"), "");
}

// Inserts no company of its own, so that the test run in the second process draws from the row
// that the first process has prepared.
class ReferenceTest : public DatabaseTest
{ };

// GoogleTest passes over names with DISABLED_ in a normal run. TwoWorkstationsNeverDrawTheSame
// starts this one by name in another process and reads what it prints.
TEST_F(ReferenceTest, DISABLED_DrawAHundred)
{
    // The line break in front puts each reference at the start of a line, whatever was printed
    // before it; the reader looks for lines that begin with MVE.
    for (int i = 0; i < 100; ++i)
        std::cout << "\n" << GetICRNo("DEMO001").toStdString() << std::endl;
}

TEST_F(ReferenceTest, TwoWorkstationsNeverDrawTheSame)
{
    insertData("CMPY_C", {{"SID", "DEMO001"}, {"ICR_SEQ", 42}});
    QProcess other;
    anotherProcess(other, "ReferenceTest.DISABLED_DrawAHundred");
    // Waits until the other process has drawn its first reference, so that the two loops overlap.
    // The check of the state ends the wait if that process stops without drawing.
    while (selectRow("CMPY_C", {}).toInt("ICR_SEQ") == 42 && other.state() != QProcess::NotRunning)
        QTest::qWait(1);
    // A set drops duplicates: 100 draws here and 100 there give 200 entries only if no two are
    // alike. The counter at 42 + 200 = 242 shows that each draw moved it by exactly one.
    QSet<QString> references;
    for (int i = 0; i < 100; ++i)
        references << GetICRNo("DEMO001");
    ASSERT_TRUE(other.waitForFinished());
    for (const QString &line : QString(other.readAllStandardOutput()).split('\n'))
        if (line.startsWith("MVE"))
            references << line;
    EXPECT_EQ(references.size(), 200);
    EXPECT_EQ(selectRow("CMPY_C", {}).toInt("ICR_SEQ"), 242);
}

TEST_F(SigningTest, SignedMessagesLieInTheOutboxForTheReceiver)
{
    MessageAnswers answers;
    EXPECT_EQ(outcomes(sign({manifest("A1")})), QList {int(SignResult::Signed)});
    EXPECT_EQ(answers.messages(),
        QStringList("Messages: 1\t\r\nSigned: 1\r\nFailed: 0\r\n"
                    "What is signed waits in the outbox and has not gone to customs yet."));

    const Row entry = selectRow("MSG_LOG", {});
    EXPECT_EQ(entry.text("ICR").mid(7), "0000042");
    // Three columns are compared as one text: the manifest's UMR A1, its MFT_REF_NO V1, and 0.
    EXPECT_EQ(entry.text("UXR") + entry.text("REF_NO") + entry.text("MSN"), "A1V10");
    EXPECT_EQ(countRows("MSG_FLDR", {{"UR", entry.toInt("UR")}, {"FLDR_CODE", "OUTBOX"}}), 1);
    const Row manifest = selectRow("M_CM", {{"UMR", "A1"}});
    EXPECT_EQ(manifest.text("CR_SIGN_NAME"), "Ann Lee");
    EXPECT_EQ(manifest.toInt("STATUS"), 0x07);
    EXPECT_FALSE(manifest.toBool("TOTALLOCK"));

    const QByteArray interchange = received(entry);
    EXPECT_EQ(findings(interchange), "");
    EXPECT_TRUE(interchange.contains(entry.text("ICR").toLatin1()));
    EXPECT_TRUE(interchange.endsWith("'\r\n"));
    // The search includes the terminator of the segment before, so that only a real tag matches;
    // adding 1 steps over it. The slice from header to trailer is then what signedPart()
    // describes: USH included, UST not.
    const qsizetype header = interchange.indexOf("'USH+") + 1, trailer = interchange.indexOf("'UST+") + 1;
    const QByteArray signature = interchange.mid(interchange.indexOf("'USR+") + 5, 512);
    // Signing the same bytes again has to give the same 512 characters, so this comparison relies
    // on a signature scheme without a random part.
    EXPECT_EQ(signature, store.open(key, "secret")->sign(interchange.mid(header, trailer - header)).toLatin1());
}

TEST_F(SigningTest, StatusWordsFollowTheType)
{
    // The manifest goes from 0x2B to 0x0F: it loses 0x20, keeps 0x08 and gains 0x04. The other
    // types go from 0x4B to 0x07, so they lose 0x40 and 0x08 as well. EMMT01 shares the DELTA_CM
    // row with EMDL01 and therefore starts from the 0x07 that the case before it left.
    insertData("M_CM", {{"UMR", "A1"}, {"STATUS", 0x2B}});
    insertData("M_QR", {{"SID", ""}, {"REF_NO", "Q1"}, {"STATUS", 0x4B}});
    insertRows("M_QRDTL", {"SID", "REF_NO", "QUERY_ITEMNO", "SUBMITTED"}, {{"", "Q1", 1, true}, {"", "Q1", 2, false}});
    insertData("M_ACK_DR", {{"SID", ""}, {"REF_NO", "D1"}, {"STATUS", 0x4B}});
    insertData("M_CI", {{"SID", "DEMO001"}, {"SEQUENCE", 3}, {"MSG_FUNC", "9"}, {"STATUS", 0x4B}});
    const int id =
        insertData("DELTA_CM", {{"UMR", "A1"}, {"SID", "DEMO001"}, {"MSG_ID", "EMDL01"}, {"VERSION", 2}, {"STATUS", 0x4B}})
            .toInt();
    struct
    {
        MessageKey message;
        int status;
        const char *related, *reference;
    } cases[] {{{"EMCM01", {"A1"}}, 0x0F, "A1", ""}, {{"EMQR01", {"Q1", ""}}, 0x07, "", "Q1"},
        {{"EMDR01", {"D1", ""}}, 0x07, "", "D1"}, {{"EMCI01", {"DEMO001", 3}}, 0x07, "", "3"}, {{"EMDL01", {id}}, 0x07, "A1", ""},
        {{"EMMT01", {id}}, 0x07, "A1", ""}};
    for (const auto &one : cases) {
        const auto read = [&] { return selectRow(messageType(one.message.type).table, one.message.where()); };
        // Filled in before each filing, so that the null found afterwards shows that filing
        // cleared it.
        updateData(messageType(one.message.type).table, {{"REFUSAL", "Segment 7"}}, one.message.where());
        fileInOutbox({.message = one.message,
            .company = "DEMO001",
            .reference = "R",
            .declared = CurrentDT(),
            .signer = "Ann",
            .status = read().toInt("STATUS")});
        // Read again, since the row has changed since its status was handed over for filing.
        const Row header = read();
        EXPECT_EQ(header.toInt("STATUS"), one.status) << one.message.type.toStdString();
        EXPECT_TRUE(header.isNull("REFUSAL"));
        const Row entry = selectRows("MSG_LOG", {{"MSG_ID", one.message.type}}).first();
        EXPECT_EQ(entry.text("UXR"), one.related);
        // The condition is the whole || expression. A type without a reference of its own is
        // logged under its row id; the manifest is the exception and stays empty, because this one
        // has no MFT_REF_NO.
        EXPECT_EQ(entry.text("REF_NO"), *one.reference || one.message.type == "EMCM01" ? one.reference : QString::number(id));
        EXPECT_FALSE(entry.text("SUBJECT").isEmpty());
    }
    EXPECT_TRUE(selectRow("MSG_LOG", {{"MSG_ID", "EMDL01"}}).text("DETAILS").startsWith("UMR A1"));
    // Item 1 was submitted before, so only item 2 gets the reference R.
    EXPECT_EQ(selectRows("M_QRDTL", {{"ICR", "R"}}).values("QUERY_ITEMNO"), QVariantList({2})); // the answer that it brings
}

// Out, back, changed and out again: the second version tells what is new in it, the first stays as it was.
TEST_F(SigningTest, AnAcknowledgedManifestIsAmended)
{
    const MessageKey message = manifest("A1");
    // Version 1 and function 9 are the starting point; the second interchange has to show version
    // 2 and function 4 in their place.
    updateData("M_CM", {{"STATEMENT", "1"}, {"MSG_FUNC", "9"}, {"VERSION", 1}}, {});
    insertData("M_MASTER", {{"UMR", "A1"}, {"MASTER_ID", 2}, {"MASTER_REF", "BL2"}});
    const MessageAnswers answers;
    sign({message});
    const auto report = [](const QString &) {};
    EXPECT_TRUE(sendOutbox(folder.path(), report));
    // Between sending and the answer the manifest can't be opened. The acknowledgement below is
    // matched by its ICR and opens it again.
    EXPECT_TRUE(refusalToOpen(message).contains("on its way"));
    const QString back = folder.filePath("back.txt"), icr = selectRow("MSG_LOG", {}).text("ICR");
    EXPECT_EQ(saveFile(back, QStringLiteral("MSG_LOG\n SID DEMO001\n ICR %1\n RESPONSE_TYPE ACK\n").arg(icr).toUtf8()), "");
    EXPECT_TRUE(receiveFile(back, report));
    EXPECT_EQ(refusalToOpen(message), "");

    // Only the second of the two bills is marked as amended. That is why a single FTX+CHG is
    // expected, and behind BL3.
    updateData("M_MASTER", {{"MASTER_REF", "BL3"}, {"AMEND", true}}, {{"MASTER_ID", 2}});
    // Puts the status back to validated by hand, as signing wouldn't take the manifest otherwise.
    updateData("M_CM", {{"STATUS", validated}}, {});
    sign({message});
    // The log now has an entry for each version; the highest UR is the newer one.
    const QByteArray interchange = received(selectRows("MSG_LOG", {}, "UR DESC").first());
    EXPECT_TRUE(interchange.contains("+A1:2+4'")) << interchange.toStdString();
    EXPECT_EQ(interchange.count("FTX+CHG++Y'"), 1);
    EXPECT_GT(interchange.indexOf("FTX+CHG++Y'"), interchange.indexOf("BL3"));
    EXPECT_EQ(selectRow("M_MASTER_HISTORY", {{"VERSION", 1}, {"MASTER_ID", 2}}).text("MASTER_REF"), "BL2");
}

// The sample company has messages of all six types.
TEST_F(SigningTest, EveryOutgoingMessageCanBeSigned)
{
    const QDir samples(":/data/demo");
    // Sorted by name, so the files are written in the order of their numbers.
    for (const QString &name : samples.entryList({"1*", "2*", "3*"}, QDir::Files, QDir::Name))
        writeRecords(contentOf(samples.filePath(name)));
    const QString company = "HARBOURLINE";
    const KeyEntry demo = issueDemoKeys(company, "Ann Lee", "secret");
    // The characters behind UNA are, in order, the component separator, the element separator, the
    // decimal mark, the release character, a reserved one and the terminator. The blank in fourth
    // place means that nothing is released.
    const QByteArray setC("UNA\x1F\x1D.  \x1C"); // tells the checker what separates there
    for (const MessageType &type : messageTypes())
        for (const char *syntax : {type.code == QString("EMCI01") ? "UNOY:4" : "UNOA:4", "UNOC:4"}) {
            if (!type.outgoing)
                continue;
            SCOPED_TRACE(QString("%1 %2").arg(type.code, syntax).toStdString());
            data.parameters[QString("SYNTAX/") + type.association] = syntax;
            // Makes the sample rows signable whatever state they are in. The second pass of the
            // loop needs it too, because the first has changed the status.
            updateData(type.table, {{"STATUS", validated}, {"DELETED", false}, {"LOCK_USR", ""}}, {{"SID", company}});
            Where ofType {{"SID", company}};
            // DELTA_CM holds rows of more than one type, so the company alone might pick a row of
            // the wrong one.
            if (type.table == QString("DELTA_CM"))
                ofType.is("MSG_ID", type.code);
            const MessageKey message = MessageKey::of(type.code, selectRow(type.table, ofType));
            MessageAnswers answers;
            EXPECT_EQ(sign({message}).first().reason, "");
            const Row entry = selectRows("MSG_LOG", {{"MSG_ID", type.code}}, "UR DESC").first();
            const QByteArray interchange = received(entry);
            EXPECT_TRUE(interchange.contains(entry.text("ICR").toLatin1()));
            const bool isSetC = interchange.startsWith("UNB\x1DUNOC");
            EXPECT_EQ(isSetC, syntax == QString("UNOC:4"));
            // The UNA segment is put in front for the checker only; the interchange itself begins
            // with UNB.
            EXPECT_EQ(findings((isSetC ? setC : QByteArray()) + interchange), "");
            const QByteArray begin = isSetC ? "\x1C" : "'", end = isSetC ? "\x1D" : "+";
            // Position of a tag at the start of a segment, with the separators of the syntax in
            // use. The 1 steps over the terminator before the tag; the 4 used for USR below steps
            // over the tag and its separator.
            const auto at = [&](const char *tag) { return interchange.indexOf(begin + tag + end) + 1; };
            EXPECT_EQ(interchange.mid(at("USR") + 4, 512),
                store.open(demo, "secret")->sign(interchange.mid(at("USH"), at("UST") - at("USH"))).toLatin1());
        }
}

// Whoever signs what was validated yesterday, or by an import, reads it first.
TEST_F(SigningTest, RemarksStandBesideTheKeys)
{
    const QList<MessageKey> messages {manifest("A1"), manifest("A2"), manifest("A3")};
    updateData("M_CM", {{"STATEMENT", "2"}, {"IO_BOUND", "O"}}, {});
    updateData("M_CM", {{"MFT_REF_NO", "V2"}}, {{"UMR", "A2"}});
    // A2 gets no stores, so that the list must name A1 and A3 and pass over the one between them.
    for (const char *umr : {"A1", "A3"})
        insertData("M_STRDTL", {{"UMR", umr}, {"CLASS", "L"}, {"STRDTL_ID", 1}, {"GOOD_STATUS", "S"}, {"QTY", 5}});
    MessageAnswers answers;
    QStringList remarks;
    // The list is read during the run because the dialog is gone once sign() returns. Only the
    // text before the first colon is kept, which is the message and the heading of its remark.
    sign(messages, "secret", [&](SignDialog &dialog) {
        auto *list = dialog.findChild<QListWidget *>("lstRemarks");
        EXPECT_TRUE(list->isHidden()); // they have been read
        for (int row = 0; row < list->count(); ++row)
            remarks << list->item(row)->text().section(':', 0, 0);
    });
    const QString stores = "\nDutiable stores held were entered, but aren't sent";
    EXPECT_EQ(remarks, QStringList({"Cargo manifest A1" + stores, "Cargo manifest A3" + stores}));
}

// Whatever goes wrong, the message is as it was, nothing is left in the work folder, and it can be signed again.
TEST_F(SigningTest, AFailureLeavesTheMessageAsItWas)
{
    MessageAnswers answers;
    const MessageKey message = manifest("A1");
    // Breaks one thing, expects the run to fail, mends it and then compares everything with the
    // state before. The log is cleared first, so that its first and last entries belong to this
    // run alone.
    const auto failsBy = [&](const char *what, std::function<void()> breakIt, std::function<void()> mendIt) {
        SCOPED_TRACE(what);
        data.entries.clear();
        breakIt();
        EXPECT_EQ(outcomes(sign({message})), QList {int(SignResult::Failed)});
        mendIt();
        const Row header = selectRow("M_CM", message.where());
        EXPECT_EQ(header.toInt("STATUS"), validated);
        EXPECT_TRUE(header.isNull("CR_SIGN_NAME"));
        EXPECT_EQ(countRows("MSG_LOG"), 0);
        EXPECT_EQ(messageFiles(), QStringList());
        EXPECT_EQ(locked(), 0);
        EXPECT_TRUE(data.entries.last().startsWith("SECURITY FAILED"));
    };
    // The folder row is refused by the database, so the row in MSG_LOG must not survive either.
    // The log begins with the failed operation and ends with the failed signing.
    failsBy(
        "outbox", [&] { refuse("INSERT", "MSG_FLDR"); },
        [&] {
            EXPECT_TRUE(data.entries.first().startsWith("OPER FAILED"));
            allow("MSG_FLDR");
        });
    failsBy(
        "builder", [&] { deleteData("M_MASTER", {}); },
        [&] {
            insertData("M_MASTER", {{"UMR", "A1"}, {"MASTER_ID", 1}, {"MASTER_REF", "BL1"}});
        });
    // The third break replaces the name of the receiver's certificate by one that nobody has. The
    // real name is read beforehand so that it can be put back.
    const Where customs {{"SID", "GOVERNMENT"}};
    const QVariant receiver = selectRow("EMAILS", customs).value("CERTDN");
    failsBy(
        "receiver",
        [&] {
            updateData("EMAILS", {{"CERTDN", "CN=Nobody"}}, customs);
        },
        [&] {
            updateData("EMAILS", {{"CERTDN", receiver}}, customs);
        });
    // The same message goes through after three failures, so none of them left a lock or a status
    // that stands in the way.
    EXPECT_EQ(outcomes(sign({message})), QList {int(SignResult::Signed)});
}

TEST_F(SigningTest, MessagesInUseAreLeftOutAndNoLockRemains)
{
    const QList<MessageKey> messages {manifest("A1"), manifest("A2"), manifest("A3")};
    {
        MessageAnswers answers;
        // Cancelling skips all messages and shows no summary. Each block has its own
        // MessageAnswers, so the counts start from zero.
        EXPECT_EQ(outcomes(sign(messages, "")), (QList<int>(3, SignResult::Skipped))); // cancelled
        EXPECT_TRUE(answers.messages().isEmpty());
        EXPECT_EQ(locked(), 0);
    }
    {
        MessageAnswers answers;
        sign(messages + QList {manifest("B1", "NOBODY")});
        EXPECT_TRUE(answers.messages().value(0).contains("(NOBODY)"));
        EXPECT_EQ(locked(), 0);
    }
    {
        MessageAnswers answers;
        updateData("CMPY_C", {{"EMAIL", ""}}, {});
        EXPECT_EQ(outcomes(sign(messages)), (QList<int>(3, SignResult::Skipped))); // before any pass phrase is asked
        EXPECT_TRUE(answers.messages().value(0).contains("no email address"));
        EXPECT_EQ(answers.messages().size(), 1);
        updateData("CMPY_C", {{"EMAIL", "a@b"}}, {});
    }
    updateData("M_CM", {{"LOCK_USR", "U2;"}}, {{"UMR", "A1"}});
    lockElsewhere("U2");
    updateData("M_CM", {{"STATUS", 1}}, {{"UMR", "A2"}}); // changed by someone after it was selected
    MessageAnswers answers;
    // Each message is judged by itself: the one in use and the one that has lost its validation
    // are skipped, and the third is still signed.
    EXPECT_EQ(outcomes(sign(messages)), (QList<int> {SignResult::Skipped, SignResult::Skipped, SignResult::Signed}));
    EXPECT_EQ(answers.messages().size(), 3);
    EXPECT_EQ(answers.messages().first(), "Manifest A1 is in use by U2 and was left out. Sign it when it is free.");
    EXPECT_EQ(locked(), 0);
    EXPECT_TRUE(sign(messages.mid(0, 2)).at(1).reason.contains("it isn't validated"));
    EXPECT_EQ(answers.messages().last(), "There is nothing to sign.");
}

TEST_F(SigningTest, ACompanyWithoutAKeyKeepsNoOtherFromSigning)
{
    insertData("CMPY_C", {{"SID", "DEMO002"}, {"EMAIL", "b@b"}});
    const MessageAnswers answers;
    // The company without a key comes first on purpose: a run that gave up there would never reach
    // A1.
    const auto results = sign({manifest("B1", "DEMO002"), manifest("A1")});
    EXPECT_EQ(outcomes(results), (QList<int> {SignResult::Skipped, SignResult::Signed}));
    EXPECT_EQ(
        results.first().reason, "There is no signing key for DEMO002. Install one in the company's profile, on the tab Signing.");
}

TEST_F(SigningTest, ACompanySignsWithTheKeyOfAnotherThatItsSettingsName)
{
    // SIGNCA and SIGNSN point to the key of DEMO001, so DEMO002 signs without a key row of its
    // own.
    insertData("CMPY_C", {{"SID", "DEMO002"}, {"EMAIL", "b@b"}, {"SIGNCA", key.authority}, {"SIGNSN", key.serialNumber}});
    const MessageAnswers answers;
    EXPECT_EQ(outcomes(sign({manifest("B1", "DEMO002")})), QList<int> {SignResult::Signed});
    // A copy of its own opens with its own pass phrase.
    const QString file = selectRow("SIGN_KEY", {{"SID", "DEMO001"}}).text("FILENAME");
    // With -nodes the private key is written without encryption, so that the next call can pack
    // the same key under another pass phrase.
    openssl({"pkcs12", "-in", file, "-passin", "pass:secret", "-nodes", "-out", "key.pem"});
    installSigningKey(openssl({"pkcs12", "-export", "-in", "key.pem", "-passout", "pass:other"}), "other", "DEMO002");
    // Now the copy of DEMO002 comes first and "secret" doesn't open it. The message counts as
    // skipped, not failed, since signing never began.
    EXPECT_EQ(outcomes(sign({manifest("B2", "DEMO002")})), QList<int> {SignResult::Skipped});
    EXPECT_EQ(outcomes(sign({{"EMCM01", {"B2"}}}, "other")), QList<int> {SignResult::Signed});
    // Without the copy the settings lead to DEMO001 again. They still name the serial number of
    // the old key, yet the pass phrase of the newly issued one for the same person works.
    deleteData("SIGN_KEY", {{"SID", "DEMO002"}});
    KeyIssuer issuer;
    issuer.customs("Customs Manifest Office");
    issuer.signingKey("DEMO001", "Ann Lee", "renewed");
    EXPECT_EQ(outcomes(sign({manifest("B3", "DEMO002")}, "renewed")), QList<int> {SignResult::Signed});
}

TEST_F(SigningTest, ARenewedKeySignsAtOnce)
{
    const MessageAnswers answers;
    KeyIssuer issuer;
    issuer.customs("Customs Manifest Office");
    issuer.signingKey("DEMO001", "Bob", "bob");
    const KeyEntry renewed = issuer.signingKey("DEMO001", "Ann Lee", "new");
    int number = 0;
    const auto signs = [&](const char *passPhrase) {
        // Each call makes a manifest with a new number, because one that is signed already would
        // blur what the next attempt shows.
        return outcomes(sign({manifest(QString::number(++number))}, passPhrase)) == QList<int> {SignResult::Signed};
    };
    // Returns the holder shown as current, followed by the name of each key in the list, so the
    // size is one more than the number of keys: three keys give 4, and 3 once one of them has
    // expired.
    const auto offered = [&] { // the first is the one that is chosen
        const SignDialog dialog({"DEMO001"}, 1, nullptr);
        const auto *list = dialog.findChild<QComboBox *>();
        QStringList names {list->currentText().section(',', 0, 0)};
        for (int i = 0; i < list->count(); ++i)
            names << list->itemData(i).toString();
        return names;
    };
    EXPECT_TRUE(signs("secret"));
    // Bob's key is valid and in the list, but his pass phrase is tried only against the person who
    // is chosen, Ann Lee; it does open either of her two keys.
    EXPECT_FALSE(signs("bob")); // nobody has chosen him
    EXPECT_TRUE(signs("new"));
    EXPECT_TRUE(signs("secret")); // both are valid

    const auto expire = [&](const QVariant &until) {
        updateData("SIGN_KEY", {{"VALID_UNTIL", until}}, {{"SERIALNO", key.serialNumber}});
    };
    EXPECT_EQ(offered().size(), 4);
    expire(QDate::currentDate().addDays(-1));
    EXPECT_EQ(offered().size(), 3);
    EXPECT_FALSE(offered().contains(key.name()));
    expire({}); // as a former version left it
    EXPECT_TRUE(signs("new"));
    EXPECT_EQ(offered().first(), "Ann Lee");
    EXPECT_TRUE(signs("secret"));
    // The date that was null is filled in again and equals the end of the key's validity.
    EXPECT_EQ(selectRow("SIGN_KEY", {{"SERIALNO", key.serialNumber}}).toDateTime("VALID_UNTIL").date(), key.until);
}

TEST_F(SigningTest, AfterAFailureTheUserMayStop)
{
    const QList<MessageKey> messages {manifest("A1"), manifest("A2"), manifest("A3")};
    deleteData("M_MASTER", {{"UMR", "A1"}}); // it can't be built
    // The first answer declines to go on after the failure of A1, the second closes the summary.
    // A2 and A3 therefore count as not signed rather than failed.
    MessageAnswers answers {mrNo, mrOk};
    EXPECT_EQ(outcomes(sign(messages)), (QList<int> {SignResult::Failed, SignResult::Skipped, SignResult::Skipped}));
    EXPECT_EQ(answers.messages().last(), "Messages: 3\t\r\nSigned: 0\r\nFailed: 1\r\nNot signed: 2");
    EXPECT_EQ(locked(), 0);

    MessageAnswers others;
    // Closes the dialog during the first message. That message is still finished; only those
    // behind it are skipped.
    const auto stop = [](SignDialog &dialog) {
        EXPECT_EQ(dialog.findChildren<QLineEdit *>().size(), 1) << "both are the same company's";
        dialog.close();
    };
    EXPECT_EQ(outcomes(sign(messages.mid(1), "secret", stop)), (QList<int> {SignResult::Signed, SignResult::Skipped}));
    // A2 is signed by now, so its status is put back to let the explorer start with both.
    updateData("M_CM", {{"STATUS", validated}}, {});
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMCM01");
    explorer.findChild<MessageGrid *>()->select(messages.mid(1));
    // The explorer starts the run itself, so attend() is used directly instead of sign(). A2 is
    // signed and leaves the selection; A3 stays in it.
    attend([&] { explorer.signSelected(); }, "secret", stop);
    ASSERT_EQ(explorer.selected().size(), 1); // the next click signs what is left
    EXPECT_EQ(explorer.selected().first().header().toInt("STATUS"), validated);
}

TEST_F(SigningTest, WhatCannotBeSignedLeavesTheSelection)
{
    const MessageAnswers answers;
    const QList<MessageKey> messages {manifest("A1"), manifest("A2"), manifest("A3")};
    updateData("M_CM", {{"STATUS", 1}}, messages.at(1).where());
    TfrmOpenVexoMsg explorer;
    explorer.showMessages("EMCM01");
    explorer.findChild<MessageGrid *>()->select(messages);
    // Called without attend(), so nobody would type a pass phrase: the call has to end after its
    // one message. The unvalidated manifest leaves the selection and the other two stay.
    explorer.signSelected();
    EXPECT_EQ(answers.messages().size(), 1);
    EXPECT_EQ(explorer.selected().size(), 2);
    EXPECT_FALSE(explorer.selected().contains(messages.at(1)));
}

TEST_F(SigningTest, ASecondEnterBehindThePassPhraseStopsNothing)
{
    MessageAnswers answers;
    // The keys go to the window and so to whatever has the focus at that moment, as with a user
    // who presses Enter once too often. They must not trigger the button that stops the run.
    const auto pressOn = [](SignDialog &dialog) {
        for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Space})
            QTest::keyClick(dialog.windowHandle(), key);
    };
    const QList<MessageKey> messages {manifest("A1"), manifest("A2")};
    EXPECT_EQ(outcomes(sign(messages, "secret", pressOn)), (QList<int> {SignResult::Signed, SignResult::Signed}));
}

// What waits in the outbox stays there until there is something better.
TEST_F(SigningTest, SigningAgainReplacesTheOldSignature)
{
    MessageAnswers answers;
    const MessageKey message = manifest("A1");
    // Checks that there is exactly one log entry, one outbox row and one file, which belong
    // together, and returns the last digit of the reference to tell which signature it is.
    const auto inOutbox = [&] {
        const Row entry = selectRow("MSG_LOG", {});
        EXPECT_EQ(countRows("MSG_LOG"), 1);
        EXPECT_EQ(countRows("MSG_FLDR", {{"FLDR_CODE", "OUTBOX"}}), 1);
        EXPECT_EQ(messageFiles(), QStringList(QFileInfo(entry.text("FILENAME")).fileName()));
        return entry.text("ICR").right(1);
    };
    sign({message});
    EXPECT_EQ(inOutbox(), "2");
    sign({message}, ""); // cancelled
    EXPECT_EQ(inOutbox(), "2");
    refuse("INSERT", "MSG_FLDR");
    EXPECT_EQ(outcomes(sign({message})), QList {int(SignResult::Failed)});
    allow("MSG_FLDR");
    EXPECT_EQ(inOutbox(), "2");
    EXPECT_EQ(selectRow("M_CM", message.where()).toInt("STATUS"), 0x07);
    EXPECT_EQ(outcomes(sign({message})), QList {int(SignResult::Signed)});
    // The digits show who drew a number: 42 went to the first signature, none to the cancelled
    // run, 43 to the refused one and 44 to this one. Until then the old entry and its file stayed
    // as they were.
    EXPECT_EQ(inOutbox(), "4");
}

TEST_F(SigningTest, WhatChangesMeanwhileIsNotFiled)
{
    MessageAnswers answers;
    const MessageKey message = manifest("A1");
    const auto results = sign({message}, "secret", [&](SignDialog &) {
        EXPECT_EQ(messageFiles(), QStringList()); // a run that is killed now leaves nothing behind
        // The status changes after the run has taken up the message, so the finished signature no
        // longer fits the row. It is dropped and the outcome is Failed.
        updateData("M_CM", {{"STATUS", 1}}, {});
    });
    EXPECT_EQ(outcomes(results), QList {int(SignResult::Failed)});
    EXPECT_EQ(countRows("MSG_LOG"), 0);
    EXPECT_EQ(messageFiles(), QStringList());
    // Both values have the bit 0x08 on top of 0x07. With a user such a message is skipped; the
    // unattended call reports the same case as a failure.
    for (const int sent : {0x0F, 0x1F}) { // by another workstation, after it was selected here
        updateData("M_CM", {{"STATUS", sent}}, {});
        EXPECT_EQ(outcomes(sign({message})), QList {int(SignResult::Skipped)});
        EXPECT_EQ(signUnattended(message).outcome, SignResult::Failed);
    }
    EXPECT_EQ(countRows("MSG_LOG"), 0);
}

TEST_F(SigningTest, ARightThatIsWithdrawnMeanwhileSignsNothing)
{
    const MessageAnswers answers;
    // The right is taken away during the first message, after the run was allowed to start. Both
    // messages fail, so the right is asked for again with each of them and not just at the
    // beginning.
    const auto results = sign({manifest("A1"), manifest("A2")}, "secret",
        [&](SignDialog &) { data.rights = [](const QString &, Right right) { return right != Right::Sign; }; });
    EXPECT_EQ(outcomes(results), (QList<int> {SignResult::Failed, SignResult::Failed}));
    EXPECT_TRUE(results.last().reason.contains("no longer have the right"));
    EXPECT_EQ(countRows("MSG_LOG"), 0);
}

TEST_F(SigningTest, ASecondStartIsRefused)
{
    const QList<MessageKey> messages {manifest("A1"), manifest("A2")};
    MessageAnswers answers;
    SignResult imported; // the import queue wakes up while the user signs
    // Both further starts happen inside the event loop of the first run. The unattended one
    // reports the refusal in its result, the other shows it as a message, and neither files
    // anything or disturbs the first.
    const auto results = sign(messages.mid(0, 1), "secret", [&](SignDialog &) {
        imported = signUnattended(messages.at(1));
        signMessages(messages, nullptr);
    });
    EXPECT_EQ(results.first().outcome, SignResult::Signed);
    EXPECT_EQ(imported.outcome, SignResult::Failed);
    EXPECT_TRUE(imported.reason.contains("being signed already"));
    EXPECT_TRUE(answers.messages().first().contains("being signed already"));
    EXPECT_EQ(countRows("MSG_LOG"), 1);
    EXPECT_EQ(locked(), 0);
}

TEST_F(SigningTest, ImportedManifestsAreSignedWithTheStoredKey)
{
    const MessageKey message = manifest("A1"), other = manifest("A2");
    for (const MessageKey &waiting : {message, other}) // for somebody who may sign
        insertData("IMPORT_Q", {{"FLATFILE", waiting.text()}, {"STATUS", importUnsigned}, {"UMR", waiting.text()}});
    // Success also removes the waiting IMPORT_Q row of this manifest, while that of A2 stays.
    EXPECT_EQ(signUnattended(message).reason, "");
    EXPECT_EQ(selectRow("M_CM", message.where()).toInt("STATUS"), 0x07);
    EXPECT_EQ(selectRows("IMPORT_Q").values("UMR"), QVariantList {"A2"});
    // A3 declares the same V1 as A1. There is nobody to ask here, so the remark goes into the log
    // and the manifest is signed all the same.
    const MessageKey copy = manifest("A3"); // what a user would hear stands in the log
    EXPECT_EQ(signUnattended(copy).reason, "");
    EXPECT_TRUE(data.entries.join('\n').contains(
        "SECURITY SUCCESS Manifest A3 is signed automatically. Another manifest declares the same voyage, train or flight: A1."));

    // Unattended signing takes the pass phrase from the company's row, where it is stored
    // encrypted; this one decrypts to a text that doesn't open the key.
    updateData("CMPY_C", {{"SIGNPWD", Encrypt("wrong")}}, {});
    const SignResult failed = signUnattended(other);
    EXPECT_EQ(failed.reason, "Manifest A2 was not signed: The pass phrase is wrong.");
    EXPECT_TRUE(data.entries.last().startsWith("SECURITY FAILED"));
    // The reason itself says that the pass phrase "is wrong", so the search includes a closing
    // quote to find only the pass phrase as a quoted value.
    EXPECT_FALSE(data.entries.join("").contains("wrong\""));
    EXPECT_EQ(locked(), 0);
    // A query isn't signed unattended: it is skipped, which callers can tell from a failure.
    EXPECT_EQ(signUnattended({"EMQR01", {"Q1", ""}}).outcome, SignResult::Skipped);
}
