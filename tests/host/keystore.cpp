/*
 * Checks the keys and certificates that messages are signed and encrypted with, using the openssl
 * program as a second opinion. KeyIssuer sets up an authority and issues keys and customs
 * certificates under it, the install functions bring in files as a user would, and KeyStore finds,
 * opens and uses what is there. They share the tables CA_INFO, SIGN_KEY, CMPY_C and EMAILS and the
 * files in the key folder, which the rows refer to by name. An authority must be installed before
 * anything it has signed.
 */
#include "commkit/CustDialogs.h"
#include "commkit/common.h"
#include "commkit/secrets.h"
#include "host/security/installkeys.h"
#include "host/security/issuekeys.h"
#include "tests/support/database.h"
#include "tests/support/openssl.h"

#include <QDir>
#include <QFile>

#include <sys/stat.h>

namespace {

class KeyStoreTest : public DatabaseTest
{
protected:
    // The name is relative to the key folder, as are the names given to openssl in the tests. A
    // short write counts as a failure.
    void write(const QString &name, const QByteArray &content)
    {
        QFile file(KeyStore::folder() + name);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
    }

    QString fileOf(const QString &name) { return selectRow("SIGN_KEY", {{"DN", name}}).text("FILENAME"); }

    KeyStore store;
    // Quotes, a lone line feed, a CR LF and a byte that isn't valid UTF-8: any conversion of text
    // or line ends on the way would change these bytes and be noticed.
    const QByteArray content = "USH+7'BGM'\nraw\r\nbytes \xff";
};

// Gives the text of the Error that the work throws, or an empty string if it succeeds, so
// comparing with "" means that it must work. Other exceptions pass through.
template <typename F>
QString errorOf(F work)
{
    try {
        work();
    } catch (const Error &error) {
        return error.text();
    }
    return {};
}

}

TEST_F(KeyStoreTest, OpensslVerifiesSignatures)
{
    KeyIssuer issuer;
    const KeyEntry key = issuer.signingKey("ACME", "Ann Lee", "pass \xc3\xa9");
    // Found under "acme", though issued for "ACME": the case of a company doesn't matter.
    EXPECT_EQ(store.keys(KeyPurpose::Signing, "acme"), QList {key});
    EXPECT_TRUE(store.keys(KeyPurpose::Signing, "OTHER").isEmpty());

    // opens() answers yes or no where open() throws. The é in the pass phrase takes two bytes in
    // UTF-8, and openssl must be able to use the same bytes below.
    EXPECT_TRUE(store.opens(key, "pass \xc3\xa9"));
    EXPECT_FALSE(store.opens(key, "pass"));
    EXPECT_EQ(errorOf([&] { store.open(key, ""); }), "The pass phrase is wrong.");

    const auto opened = store.open(key, "pass \xc3\xa9");
    EXPECT_EQ(opened->certificate().name, "Ann Lee");
    EXPECT_EQ(opened->certificate().authenticationId, "ACME");
    EXPECT_EQ(opened->certificate().issuerOrganisation, "Demo Certification Authority");
    EXPECT_TRUE(opened->certificate().issuer.contains("CN=Demo Certification Authority"));

    const QString signature = opened->sign(content);
    // 512 hexadecimal digits are 256 bytes, the length of a signature by a 2048-bit RSA key.
    EXPECT_EQ(signature.size(), 512);
    EXPECT_EQ(signature, signature.toUpper());
    write("content", content);
    write("signature", QByteArray::fromHex(signature.toLatin1()));
    // Takes the certificate out of the key file, and then the public key out of that, so openssl
    // checks the signature with nothing but what a receiver would have.
    openssl({"pkcs12", "-in", fileOf(key.subject), "-nokeys", "-passin", "pass:pass \xc3\xa9", "-out", "certificate"});
    write("public", openssl({"x509", "-in", "certificate", "-pubkey", "-noout"}));
    EXPECT_EQ(openssl({"dgst", "-sha256", "-verify", "public", "-signature", "signature", "content"}), "Verified OK\n");
}

TEST_F(KeyStoreTest, OnlyTheReceiverCanDecrypt)
{
    KeyIssuer issuer;
    // The comma and the ampersand test whether such a name survives its way into the database and
    // back to the search for the receiver.
    const QString customs = issuer.customs("Customs, Sea & Air");
    const QByteArray message = store.encrypt(content,
        {.receiver = customs, .from = "a@b.example", .to = "c@d.example", .subject = "One\r\nBcc: x@y.example", .tag = "T1"});
    EXPECT_TRUE(
        message.startsWith("From: a@b.example\r\nTo: c@d.example\r\nSubject: One  Bcc: x@y.example\r\nX-Message-Tag: T1\r\n"));
    EXPECT_FALSE(message.contains("'BGM'"));
    write("message", message);
    // customs.key is the private key that belongs to the certificate just issued. The result must
    // equal the content byte for byte.
    EXPECT_EQ(openssl({"cms", "-decrypt", "-in", "message", "-inkey", "customs.key"}), content);
    EXPECT_TRUE(openssl({"cms", "-cmsout", "-print", "-in", "message"}).contains("aes-256-cbc"));
}

TEST_F(KeyStoreTest, ReceiversThatCannotBeTrustedAreRefused)
{
    const auto refusal = [&](const QString &receiver) {
        return errorOf([&] { store.encrypt(content, {.receiver = receiver}); });
    };
    QString stranger;
    {
        // This authority is known while it issues the certificate. Its row is deleted afterwards,
        // so the certificate is left without anyone who vouches for it.
        KeyIssuer other("XX", "Nobody");
        stranger = other.customs("Customs");
    }
    deleteData("CA_INFO", {{"CAID", "XX"}});
    KeyIssuer issuer;
    // The -1 lets the certificate end yesterday.
    const QString expired = issuer.customs("Old office", -1), good = issuer.customs("Office");
    EXPECT_EQ(refusal(good), "");
    EXPECT_TRUE(refusal(expired).contains("expired"));
    issuer.customs("Old office"); // his new certificate
    // The variable holds the name of the receiver, not a certificate, so the same name works again
    // as soon as a valid one is there.
    EXPECT_EQ(refusal(expired), "");
    EXPECT_TRUE(refusal(stranger).contains("can't be trusted"));
    // Unlike companies, receivers are looked up with regard to case.
    EXPECT_TRUE(refusal(good.toUpper()).startsWith("There is no certificate"));
    EXPECT_TRUE(refusal("").startsWith("There is no certificate"));
}

// Customs must read what comes today, whenever which certificate was installed.
TEST_F(KeyStoreTest, TheNewestCertificateCountsThatIsValidToday)
{
    KeyIssuer issuer;
    // Returns what the user is told, be it success or the text of the error.
    const auto installAgain = [&] { // as a user does, from the file
        const QString file = KeyStore::folder() + fileOf("CN=Customs");
        try {
            return installKeyFile(file, {}, [] { return QString(); }).done;
        } catch (const Error &error) {
            return error.text();
        }
    };
    // The numbers are days from today: the first says when the certificate ends, the second how
    // long ago it began. This one began three days ago and ended yesterday.
    issuer.customs("Customs", -1, 3);
    EXPECT_TRUE(installAgain().startsWith("This certificate has expired."));
    deleteData("SIGN_KEY", {{"DN", "CN=Customs"}});
    // A negative age lies ahead: this one begins in two days.
    issuer.customs("Customs", 300, -2);
    EXPECT_TRUE(installAgain().contains("not yet valid"));

    // Three certificates valid today, begun 90, 5 and 60 days ago. The one begun last counts,
    // though it ends first and was installed neither first nor last.
    issuer.customs("Customs", 300, 90);
    issuer.customs("Customs", 30, 5);
    // The next certificate brings its own customs.key, so the key of the one expected to win is
    // put aside under another name.
    ASSERT_TRUE(QFile::rename(KeyStore::folder() + "customs.key", KeyStore::folder() + "newest.key"));
    issuer.customs("Customs", 300, 60);
    const QDate today = QDate::currentDate();
    // Whichever file is installed again, the message names the certificate in use: from 5 days ago
    // to 30 days ahead.
    EXPECT_EQ(installAgain(),
        QString("Messages are encrypted for CN=Customs, with the certificate that is valid from %1 to %2.")
            .arg(today.addDays(-5).toString("yyyy/MM/dd"), today.addDays(30).toString("yyyy/MM/dd")));
    write("message", store.encrypt(content, {.receiver = "CN=Customs"}));
    EXPECT_EQ(openssl({"cms", "-decrypt", "-in", "message", "-inkey", "newest.key"}), content);
}

TEST_F(KeyStoreTest, OnlySoundKeysOpen)
{
    KeyIssuer issuer;
    EXPECT_TRUE(errorOf([&] { issuer.signingKey("ACME", "Ann", "p", -1); }).contains("expired"));
    const KeyEntry damaged = issuer.signingKey("ACME", "Bob", "p");
    // Only the file is spoilt; its row stays, so the key is still found but can't be read.
    write(fileOf(damaged.subject), "no key");
    EXPECT_TRUE(errorOf([&] { store.open(damaged, "p"); }).contains("damaged"));
    // A row can't lead out of the key folder.
    updateData("SIGN_KEY", {{"FILENAME", "../../etc/passwd"}}, {{"DN", damaged.subject}});
    // Of the path in the row only the last part, passwd, is used, and it is looked for in the key
    // folder.
    EXPECT_TRUE(errorOf([&] { store.open(damaged, "p"); }).endsWith("Keys/passwd can't be read."));
}

TEST_F(KeyStoreTest, CompaniesThatShareAKeyKeepTheirOwnPassPhrases)
{
    KeyIssuer issuer;
    const KeyEntry first = issuer.signingKey("ACME", "Ann", "a");
    // Writes the key without encryption, so that install() below can pack the same key and
    // certificate again under any pass phrase.
    openssl({"pkcs12", "-in", fileOf(first.subject), "-passin", "pass:a", "-nodes", "-out", "ann.pem"});
    const auto install = [&](const char *company, const char *passPhrase) {
        const QByteArray key = openssl({"pkcs12", "-export", "-in", "ann.pem", "-passout", QString("pass:") + passPhrase});
        return installSigningKey(key, passPhrase, company);
    };
    // The slash tests that a company's code can't become part of a path: its copy has to be among
    // the two files counted below.
    install("B/C", "b");
    EXPECT_EQ(install("ACME", "c").company, "ACME"); // again, under another one
    EXPECT_EQ(QDir(KeyStore::folder()).entryList({"*.p12"}).size(), 2);
    // Installing for ACME again replaced its copy, so the former pass phrase opens nothing any
    // more.
    EXPECT_FALSE(store.opens(first, "a"));

    const struct
    {
        // The last field names the company whose copy opens, and is empty if none does. B/C with
        // "c" is an example: its own copy opens only with "b", so the search goes on to that of
        // ACME.
        const char *company, *passPhrase, *opened;
    } cases[] {
        {"acme", "c", "ACME"},
        {"B/C", "b", "B/C"},
        {"B/C", "c", "ACME"}, // its settings are older than its own copy
        {"OTHER", "b", "B/C"}, // signs with another's
        {"OTHER", "c", "ACME"},
        {"B/C", "a", ""},
    };
    for (const auto &one : cases) {
        // The serial number is given in small letters, which must not matter.
        const auto key = store.signingKey(one.company, "DS", first.serialNumber.toLower(), one.passPhrase);
        // A key is returned even if the pass phrase fits no copy, as in the last case. Only an
        // unknown serial number gives none, as checked after the loop.
        ASSERT_TRUE(key);
        EXPECT_EQ(store.opens(*key, one.passPhrase) ? key->company : QString(), one.opened) << one.company << one.passPhrase;
    }
    EXPECT_FALSE(store.signingKey("ACME", "DS", "1", "c"));
    write(selectRow("SIGN_KEY", {{"SID", "ACME"}}).text("FILENAME"), "no key");
    // The copy of ACME is spoilt now. The search must pass over it and reach that of B/C instead
    // of failing.
    EXPECT_EQ(store.signingKey("OTHER", "DS", first.serialNumber, "b")->company, "B/C");
}

TEST_F(KeyStoreTest, ACompanyThatSignsByItselfGoesOnWithItsNewKey)
{
    insertData("CMPY_C", {{"SID", "ACME"}});
    insertData("CMPY_C", {{"SID", "OTHER"}}); // signs by hand
    // Sets ACME up to sign by itself, with this key and the pass phrase "first".
    const QString first = issueDemoKeys("ACME", "Ann", "first").serialNumber;
    KeyIssuer issuer;
    // The cases build on each other. ACME keeps its key when another person's arrives, and when
    // Ann's new one begins only in seven days. OTHER, which has no key in its settings, gets none.
    // Only Ann's key that is valid already replaces her old one.
    const struct
    {
        const char *company, *holder;
        int age; // days
        // The pass phrase found in the settings afterwards; empty if there is none.
        const char *says, *signsThen;
    } cases[] {
        {"ACME", "Bob", 1, "still signed with the key of Ann", "first"},
        {"ACME", "Ann", -7, "install it again then", "first"},
        {"OTHER", "Ann", 1, "can sign for OTHER.", ""},
        {"ACME", "Ann", 1, "signed with it, too", "new"},
    };
    for (const auto &one : cases) {
        const KeyEntry key = issuer.signingKey(one.company, one.holder, "new", 300, one.age);
        const QString file = selectRow("SIGN_KEY", {{"SERIALNO", key.serialNumber}}).text("FILENAME");
        const QString done = installKeyFile(KeyStore::folder() + file, one.company, [] { return "new"; }).done;
        EXPECT_TRUE(done.contains(one.says)) << done.toStdString();
        const Row company = selectRow("CMPY_C", {{"SID", one.company}});
        const QString passPhrase = company.text("SIGNPWD");
        EXPECT_EQ(passPhrase.isEmpty() ? passPhrase : Decrypt(passPhrase), one.signsThen);
        // The serial number must change together with the pass phrase: "new" goes with the key
        // just installed, "first" with the original one, and an empty pass phrase with no number.
        EXPECT_EQ(company.text("SIGNSN"),
            one.signsThen == QString("new") ? key.serialNumber
                : *one.signsThen            ? first
                                            : QString());
    }
}

// Every signature names the authority by its code.
TEST_F(KeyStoreTest, AnAuthorityUnderAWrongCodeTakesItsKeysAlongToTheRightOne)
{
    // Same name but different keys, so the two can only be told apart by their certificates.
    KeyIssuer other("D7"), issuer("D4"); // two of one name
    const KeyEntry key = issuer.signingKey("ACME", "Ann", "p"), others = other.signingKey("ACME", "Bob", "p");
    insertData("CMPY_C", {{"SID", "ACME"}, {"SIGNCA", "D4"}, {"SIGNSN", key.serialNumber}});
    // A serial number is unique only within one authority. This row has the same number under HT
    // and must be left alone.
    insertData("CMPY_C", {{"SID", "OTHER"}, {"SIGNCA", "HT"}, {"SIGNSN", key.serialNumber}}); // another authority's key
    QFile authority(KeyStore::folder() + selectRow("CA_INFO", {{"CAID", "D4"}}).text("FILENAME"));
    ASSERT_TRUE(authority.open(QIODevice::ReadOnly));
    // The certificate known as D4 is installed as DS. It moves instead of being doubled: D4 is
    // gone, and the key and the settings of ACME follow.
    installAuthority(authority.readAll(), "DS");
    EXPECT_EQ(selectRow("CA_INFO", {{"CAID", "D4"}}).text("DN"), "");
    EXPECT_EQ(selectRow("SIGN_KEY", {{"SERIALNO", key.serialNumber}}).text("CAID"), "DS");
    EXPECT_EQ(selectRow("CMPY_C", {{"SID", "ACME"}}).text("SIGNCA"), "DS");
    EXPECT_EQ(selectRow("CMPY_C", {{"SID", "OTHER"}}).text("SIGNCA"), "HT");
    // The authority of the same name keeps its code, and its key stays with it.
    EXPECT_EQ(selectRow("SIGN_KEY", {{"SERIALNO", others.serialNumber}}).text("CAID"), "D7");
    // The issuer was set up as D4, but its new key is filed under the code its certificate has
    // now.
    EXPECT_EQ(issuer.signingKey("ACME", "Eva", "p").authority, "DS");
}

// Whatever was installed under a wrong code, in whatever order that is put right.
TEST_F(KeyStoreTest, MistakesAboutAuthoritiesCanBeTakenBack)
{
    // Code and company are the right ones; certificate and serial number are filled in below.
    struct Authority
    {
        const char *code, *company;
        QByteArray certificate = {};
        QString serialNumber = {};
    } authorities[] {{"DS", "A"}, {"DZ", "B"}, {"HT", "C"}};
    for (Authority &one : authorities) {
        KeyIssuer issuer(one.code, one.company);
        one.serialNumber = issuer.signingKey(one.company, "Ann", "p").serialNumber;
        insertData("CMPY_C", {{"SID", one.company}, {"SIGNCA", one.code}, {"SIGNSN", one.serialNumber}});
        QFile file(KeyStore::folder() + selectRow("CA_INFO", {{"CAID", one.code}}).text("FILENAME"));
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        one.certificate = file.readAll();
    }
    std::array order {0, 1, 2};
    // A mistake is one of three certificates under one of three codes, so 9 choices, and two of
    // them in a row make 81. Some pairs happen to be right, which must do no harm.
    for (int mistakes = 0; mistakes < 81; ++mistakes) { // each two
        // Reads the choices as digits. For 14, the first is certificate 14 % 3 = 2 under code 14 /
        // 3 % 3 = 1, so that of C under DZ. Then 14 / 9 = 1 gives certificate 1 under code 0, that
        // of B under DS.
        for (int number = mistakes, i = 0; i < 2; ++i, number /= 9)
            installAuthority(authorities[number % 3].certificate, authorities[number / 3 % 3].code);
        // Goes through the six orders in turn and starts again after the last, so that the repairs
        // aren't always made in the same order.
        std::next_permutation(order.begin(), order.end());
        for (const int right : order)
            installAuthority(authorities[right].certificate, authorities[right].code);
        for (const Authority &one : authorities) {
            // Assertions that end the test, because each round starts from the state that the one
            // before has repaired.
            ASSERT_EQ(selectRow("CA_INFO", {{"CAID", one.code}}).text("DN").count(QString("CN=%1").arg(one.company)), 1)
                << mistakes;
            ASSERT_EQ(selectRows("SIGN_KEY", {{"SID", one.company}}).values("CAID"), QVariantList {one.code}) << mistakes;
            ASSERT_EQ(selectRow("CMPY_C", {{"SID", one.company}}).text("SIGNCA"), one.code) << mistakes;
        }
    }
}

// Customs go on to know it by its code. Its former certificate may be needed beside the new one, or be the right one after all.
TEST_F(KeyStoreTest, AnAuthorityWithANewKeyKeepsItsCode)
{
    // Reads the certificate that DS has at the moment, so it must be called before the next issuer
    // takes over the code.
    const auto certificate = [] {
        QFile file(KeyStore::folder() + selectRow("CA_INFO", {{"CAID", "DS"}}).text("FILENAME"));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    KeyIssuer issuer("DS");
    const KeyEntry key = issuer.signingKey("ACME", "Ann", "p");
    insertData("CMPY_C", {{"SID", "ACME"}, {"SIGNCA", "DS"}, {"SIGNSN", key.serialNumber}});
    const QByteArray first = certificate();
    // Same code and name, but a new key: DS now stands for this certificate, while the key issued
    // before was signed by the former one.
    KeyIssuer another("DS");
    const QByteArray second = certificate();
    const struct
    {
        const QByteArray &certificate;
        // In the first step the former certificate goes beside the new one as D2. The key it has
        // signed stays under DS all the same, and so do the settings of the company, in this and
        // each later step.
        const char *code;
    } steps[] {{first, "D2"}, {second, "DS"}, {first, "D2"}, {first, "DS"}, {second, "DS"}, {second, "HT"}, {first, "DS"}};
    for (const auto &[authority, code] : steps) {
        installAuthority(authority, code);
        EXPECT_EQ(selectRow("SIGN_KEY", {{"SERIALNO", key.serialNumber}}).text("CAID"), "DS");
        EXPECT_EQ(selectRow("CMPY_C", {}).text("SIGNCA"), "DS");
    }
}

// What a file holds is found out from the file.
TEST_F(KeyStoreTest, FilesAreInstalledInTheOrderOfTrust)
{
    insertData("CMPY_C", {{"SID", "ACME"}});
    QDir().mkpath(KeyStore::folder() + "in");
    // Splits at blanks, so no single argument may contain one.
    const auto make = [&](const QString &command) { openssl(command.split(' ')); };
    // A self-signed certificate, the authority for the two that follow.
    make("req -x509 -newkey rsa:2048 -nodes -keyout in/ca.key -out in/ca.pem -subj /CN=Trust");
    for (const QString name : {"customs", "ann"}) {
        make(QString("req -newkey rsa:2048 -nodes -keyout in/%1.key -out in/%1.csr -subj /CN=%1").arg(name));
        make(QString("x509 -req -in in/%1.csr -CA in/ca.pem -CAkey in/ca.key -CAcreateserial -outform DER -out in/%1.der")
                 .arg(name));
    }
    make("x509 -inform DER -in in/ann.der -out in/ann.pem");
    // The older encryption of such files, which users may still bring and which must open as well.
    make("pkcs12 -export -legacy -inkey in/ann.key -in in/ann.pem -out in/ann.p12 -passout pass:p");

    // The name is a company for a key, a code for an authority, and empty for a customs
    // certificate.
    const auto install = [&](const QString &file, const QString &name, const QString &passPhrase = "p") {
        return errorOf([&] { installKeyFile(KeyStore::folder() + "in/" + file, name, [&] { return passPhrase; }); });
    };
    // The order matters: before its authority is known, even a good key is refused.
    EXPECT_TRUE(install("ann.p12", "ACME").contains("Install that authority's own certificate first"));
    EXPECT_TRUE(install("ca.pem", "").contains("code of two characters"));
    // Given in small letters, but kept as DZ, as the end of the test shows.
    EXPECT_EQ(install("ca.pem", "dz"), "");
    EXPECT_EQ(install("ann.p12", "ACME", "q"), "The pass phrase is wrong.");
    EXPECT_TRUE(install("ann.p12", "ACM").contains("no company profile"));
    EXPECT_TRUE(install("ca.key", "ACME").contains("damaged"));
    // A longer key than the 2048 bits that signing works with, refused although nothing else is
    // wrong with it.
    make("req -x509 -newkey rsa:3072 -nodes -keyout in/long.key -out in/long.pem -subj /CN=long");
    make("pkcs12 -export -legacy -inkey in/long.key -in in/long.pem -out in/long.p12 -passout pass:p");
    EXPECT_TRUE(install("long.p12", "ACME").contains("2048-bit"));
    // Installing the same files twice must neither fail nor leave a second key, which is counted
    // at the end.
    for (int again = 0; again < 2; ++again) {
        EXPECT_EQ(install("ann.p12", "acme"), "");
        EXPECT_EQ(install("customs.der", ""), "");
    }
    data.withheld = {GeneralRight::Companies, GeneralRight::Options};
    sLoginID = "BOB";
    for (const auto &[file, name] : {std::pair("ann.p12", "ACME"), {"customs.der", ""}, {"ca.pem", "DZ"}})
        EXPECT_TRUE(install(file, name).contains("no right")) << file;
    // The rights stay withheld for the rest of the test, and yet installing works again: with
    // nobody logged in, none is asked for.
    sLoginID.clear();
    // Who signs here isn't the customs service, and only a user who says so puts another in its place.
    EXPECT_TRUE(install("ann.pem", "").contains("has a key here"));
    make("req -newkey rsa:2048 -nodes -keyout in/other.key -out in/other.csr -subj /CN=other");
    make("x509 -req -in in/other.csr -CA in/ca.pem -CAkey in/ca.key -CAcreateserial -out in/other.pem");
    const auto customs = [] { return selectRow("EMAILS", {}).text("CERTDN"); };
    // Starts with CN=customs. The other certificate is offered and declined, offered again and
    // accepted, and then the first one is taken back. Declining is no error, so install() returns
    // an empty text each time.
    for (const auto &[answer, then] :
        {std::pair(mrNo, "CN=customs"), std::pair(mrYes, "CN=other"), std::pair(mrYes, "CN=customs")}) {
        const MessageAnswers asked {answer};
        EXPECT_EQ(install(customs() == "CN=customs" ? "other.pem" : "customs.der", ""), "");
        EXPECT_EQ(asked.messages().size(), 1);
        EXPECT_EQ(customs(), then);
    }
    // Nor does another authority, whose certificate was installed in the wrong line. All signed by the former one is void then.
    make("req -x509 -newkey rsa:2048 -nodes -keyout in/wrong.key -out in/wrong.pem -subj /CN=Wrong");
    const auto authority = [] { return selectRow("CA_INFO", {{"CAID", "DZ"}}).text("DN"); };
    // An answer of 0 means that no question may come, as the same certificate is there already.
    // Once CN=Wrong has taken the code, the message must warn that nothing can be signed, and the
    // warning must be gone when CN=Trust is back.
    for (const auto &[file, answer, then] : {std::tuple("ca.pem", 0, "CN=Trust"), {"wrong.pem", mrNo, "CN=Trust"},
             {"wrong.pem", mrYes, "CN=Wrong"}, {"ca.pem", mrYes, "CN=Trust"}}) {
        const MessageAnswers asked {answer};
        // Certificates have no pass phrase, so there is no function to ask for one.
        const QString done = installKeyFile(KeyStore::folder() + "in/" + file, "dz", {}).done;
        EXPECT_EQ(asked.messages().size(), answer ? 1 : 0);
        EXPECT_EQ(authority(), then);
        EXPECT_EQ(done.contains("No message can be signed"), authority() == "CN=Wrong") << done.toStdString();
    }
    EXPECT_GT(countRows("SYS_LOG", {{"CATEGORY", "SECURITY"}, {"RESULT", "SUCCESS"}}), 4);
    for (const QString &path : {folder.path(), KeyStore::folder()})
        ASSERT_EQ(chmod(qPrintable(path), 0711), 0);
    asColleague([&] {
        const QString refusal = install("customs.der", "");
        EXPECT_TRUE(refusal.contains("the owner of the data folder")) << refusal.toStdString();
    });

    // A name is no proof.
    make("req -x509 -newkey rsa:2048 -nodes -keyout in/false.key -out in/false.pem -subj /CN=Trust");
    // The same request as before, signed by an authority that has the name of the right one but
    // another key. Its signature doesn't fit, so it counts as unknown.
    make("x509 -req -in in/customs.csr -CA in/false.pem -CAkey in/false.key -CAcreateserial -out in/false-customs.pem");
    EXPECT_TRUE(install("false-customs.pem", "").contains("Install that authority's own certificate first"));

    // After all the refusals and changes, there is one key under the right code, and both signing
    // and encrypting still work.
    const QList<KeyEntry> keys = store.keys(KeyPurpose::Signing, "ACME");
    ASSERT_EQ(keys.size(), 1);
    EXPECT_EQ(keys.first().authority, "DZ");
    EXPECT_EQ(store.open(keys.first(), "p")->certificate().name, "ann");
    EXPECT_FALSE(store.encrypt(content, {.receiver = selectRow("EMAILS", {}).text("CERTDN")}).isEmpty());
}
