#include "host/security/installkeys.h"
#include "commkit/common.h"
#include "commkit/CustDialogs.h"
#include "commkit/rights.h"
#include "commkit/secrets.h"
#include "host/datamanager.h"
#include "host/security/keystore.h"
#include "host/security/openssl.h"
#include "host/setupfiles.h"
#include "platform/data/routines.h"

#include <QFileInfo>
#include <QUrl>

namespace {

const Texts texts("security.lng");

void writeFile(const QString &name, const QByteArray &content)
{
    makeFolder(KeyStore::folder());
    const QString file = KeyStore::folder() + name;
    if (const QString reason = saveFile(file, content, QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup);
        !reason.isEmpty())
        throw Error(file + ": " + reason);
}

QString serialNumberOf(const X509 *certificate)
{
    const Owned<BIGNUM, BN_free> number(ASN1_INTEGER_to_BN(X509_get0_serialNumber(certificate), nullptr));
    char *digits = BN_bn2hex(number.get());
    const QString text = QString::fromLatin1(digits);
    OPENSSL_free(digits);
    return text;
}

QString subjectOf(const X509 *certificate)
{
    return nameText(X509_get_subject_name(certificate));
}

// Says what was done, in the system log too.
template <typename... A>
InstalledKey installed(const KeyEntry &key, const char *text, const A &...arguments)
{
    HostData().log(texts.log(text, arguments...), {}, "SECURITY", true);
    return {key, texts(text, arguments...)};
}

Certificate certificateFrom(const QByteArray &bytes)
{
    Certificate certificate = readCertificate(bytes);
    if (!certificate)
        throw texts.error("ERR_DAMAGED");
    return certificate;
}

Certificate certificateOf(const Row &authority)
{
    QFile file(KeyStore::folder() + authority.text("FILENAME"));
    return file.open(QIODevice::ReadOnly) ? readCertificate(file.readAll()) : nullptr;
}

bool isSigner(const Row &authority, X509 *certificate)
{
    const Certificate own = certificateOf(authority);
    const bool is = own && X509_verify(certificate, X509_get0_pubkey(own.get())) == 1;
    ERR_clear_error();
    return is;
}

// Tells authorities apart: two may have one name, and one several certificates.
QString fingerprint(const Certificate &authority)
{
    QByteArray digest(EVP_MAX_MD_SIZE, 0);
    unsigned size = 0;
    if (authority)
        require(X509_pubkey_digest(authority.get(), EVP_sha256(), reinterpret_cast<unsigned char *>(digest.data()), &size) == 1);
    return QString::fromLatin1(digest.left(size).toHex());
}

// The authority that signed the certificate. Its name alone proves nothing, and it keeps that when it changes its key.
Row authorityOf(X509 *certificate)
{
    const QString issuer = nameText(X509_get_issuer_name(certificate));
    for (const Row authority : selectRows("CA_INFO", {{"DN", issuer}}))
        if (isSigner(authority, certificate))
            return authority;
    throw texts.error("ERR_NO_AUTHORITY", issuer);
}

// Lists a certificate under its authority's code and its own number; returns both. An earlier entry of the company is replaced,
// in the file that it has.
KeyEntry enter(X509 *certificate, const char *purpose, const QString &company, const QByteArray &content, const QString &ending)
{
    const Row authority = authorityOf(certificate);
    const KeyEntry entry {authority.text("CAID"), serialNumberOf(certificate), KeyPurpose::Signing, company,
        subjectOf(certificate), dateOf(X509_get0_notAfter(certificate))};
    const Where same {{"CAID", entry.authority}, {"SERIALNO", entry.serialNumber}, {"PURPOSE", purpose}, {"SID", company}};
    const QString former = QFileInfo(selectRow("SIGN_KEY", same).text("FILENAME")).fileName();
    const QString file = former.isEmpty() ? entry.name() + ending : former;
    writeFile(file, content);
    Transaction transaction;
    deleteData("SIGN_KEY", same);
    insertData("SIGN_KEY",
        {{"CAID", entry.authority}, {"SERIALNO", entry.serialNumber}, {"PURPOSE", purpose}, {"SID", company},
            {"DN", entry.subject}, {"FILENAME", file}, {"VALID_UNTIL", entry.until}});
    transaction.commit();
    return entry;
}

// Without a login there are no rights.
void requireOfUser(GeneralRight right)
{
    if (!sLoginID.isEmpty())
        requireRight(right);
}

bool agrees(const QString &question)
{
    if (MessageDlgC(question, mtConfirmation, mbYesNo) != mrYes)
        return false;
    requireOfUser(GeneralRight::Options); // it may have been withdrawn while the question was open
    return true;
}

// A company that signs by itself goes on with the new key of the same holder, if the folder's owner installs it: nobody else
// says what is signed unasked. Returns which key that is.
QString renewStoredKey(const KeyEntry &key, const QString &passPhrase)
{
    const Where own {{"SID", key.company}};
    const Row settings = selectRow("CMPY_C", own);
    const QString signer = KeyStore().signer(key.company, settings.text("SIGNCA"), settings.text("SIGNSN"));
    if (settings.text("SIGNPWD").isEmpty() || signer.isEmpty())
        return {};
    if (signer != key.holder() || !isOwner())
        return texts("SIGNS_STILL", signer);
    updateData(
        "CMPY_C", {{"SIGNCA", authorityOf(key.authority)}, {"SIGNSN", key.serialNumber}, {"SIGNPWD", Encrypt(passPhrase)}}, own);
    return texts("SIGNS_NOW");
}

// Signatures name an authority by its code, and so do the settings of the companies that sign: both follow its keys there.
void moveKeys(const Where &which, const QString &code)
{
    const QList<ColumnName> name {"CAID", "SERIALNO", "PURPOSE", "SID"};
    const Rows keys = selectRows("SIGN_KEY", which);
    const RowIndex moving(keys, name);
    const QList<KeyEntry> all = KeyStore().keys(KeyPurpose::Signing);
    QVariantList companies;
    for (const Row settings : selectRows("CMPY_C", Where().in("SIGNSN", keys.values("SERIALNO")))) {
        const QString company = settings.text("SID");
        for (const KeyEntry &key : copiesOf(all, company, settings.text("SIGNCA"), settings.text("SIGNSN")).mid(0, 1))
            if (moving.first({key.authority, key.serialNumber, "SIGN", key.company}).exists())
                companies << company;
    }
    updateData("CMPY_C", {{"SIGNCA", authorityOf(code)}}, Where().in("SID", companies));
    QList<QVariantList> present; // installed under both codes
    for (const Row key : selectRows("SIGN_KEY", {{"CAID", code}}))
        present << QVariantList {key.value("SERIALNO"), key.value("PURPOSE"), key.value("SID")};
    deleteData("SIGN_KEY", Where(which).isNot("CAID", code).in({"SERIALNO", "PURPOSE", "SID"}, present));
    updateData("SIGN_KEY", {{"CAID", code}, {"ISSUER", {}}}, which);
}

// For whom messages are encrypted.
QString customsName()
{
    return selectRow("EMAILS", {{"SID", "GOVERNMENT"}, {"SRVC_ID", "VEXO"}}).text("CERTDN");
}

}

void installAuthority(const QByteArray &bytes, const QString &code)
{
    const Certificate certificate = certificateFrom(bytes);
    const QString subject = subjectOf(certificate.get()), issuer = fingerprint(certificate);
    const QString file = "CA_" + code + serialNumberOf(certificate.get()) + ".pem"; // many an authority has the number 1
    QVariantList former; // codes under which it was installed by mistake
    QString displaced; // who had this one
    for (const Row authority : selectRows("CA_INFO", Where().isNot("FILENAME", ""))) {
        const QString other = fingerprint(certificateOf(authority));
        if (sameText(authority.text("CAID"), code))
            displaced = other == issuer ? QString() : other;
        else if (other == issuer)
            former << authority.value("CAID");
    }
    writeFile(file, bytes);
    Transaction transaction;
    // Whoever had the code may get it back, or another one: its keys wait for it.
    if (!displaced.isEmpty())
        updateData("SIGN_KEY", {{"ISSUER", displaced}}, {{"CAID", code}, {"ISSUER", ""}});
    // Unless one of the same name has it now: that is the authority with its new key, which customs know by the same code.
    const Where waiting =
        Where {{"ISSUER", issuer}}.raw("(CAID = ? OR CAID NOT IN (SELECT CAID FROM CA_INFO WHERE DN = ?))", {code, subject});
    moveKeys(Where().anyOf({waiting, Where {{"ISSUER", ""}}.in("CAID", former)}), code);
    updateData("CA_INFO", {{"DN", {}}, {"FILENAME", {}}}, Where().in("CAID", former));
    const Fields own {{"DN", subject}, {"FILENAME", file}};
    if (updateData("CA_INFO", own, {{"CAID", code}}) == 0)
        insertData("CA_INFO",
            own + Fields {{"CAID", code}, {"CANAME", nameEntry(X509_get_subject_name(certificate.get()), NID_commonName)}});
    transaction.commit();
}

KeyEntry installSigningKey(const QByteArray &pkcs12, const QString &passPhrase, const QString &company)
{
    const std::optional<KeyPair> pair = readKey(pkcs12, passPhrase);
    if (!pair)
        throw texts.error("ERR_PASS_PHRASE");
    requireSigningKey(*pair);
    const QString ending = "_" + QUrl::toPercentEncoding(company) + ".p12"; // others may have the same key
    return enter(pair->certificate.get(), "SIGN", company, pkcs12, ending);
}

QString installCustoms(const QByteArray &bytes)
{
    const Certificate certificate = certificateFrom(bytes);
    const KeyEntry entry = enter(certificate.get(), "RECEIVE", {}, bytes, ".pem");
    if (updateData("EMAILS", {{"CERTDN", entry.subject}}, {{"SID", "GOVERNMENT"}, {"SRVC_ID", "VEXO"}}) == 0)
        insertData("EMAILS", {{"SID", "GOVERNMENT"}, {"SRVC_ID", "VEXO"}, {"CERTDN", entry.subject}});
    return entry.subject;
}

// The same for a file that a user chose: it is refused when messages couldn't be encrypted then. Says which certificate counts.
static InstalledKey changeCustoms(X509 *certificate, const QByteArray &bytes)
{
    if (X509_cmp_current_time(X509_get0_notAfter(certificate)) < 0)
        throw texts.error("ERR_EXPIRED_CUSTOMS");
    const auto install = [&](bool keep) {
        Transaction transaction;
        const Validity validity = receiverValidity(installCustoms(bytes));
        if (keep)
            transaction.commit();
        return validity;
    };
    const QString customs = subjectOf(certificate);
    const QString before = customsName();
    if (!before.isEmpty() && before != customs) {
        install(false); // nobody is asked about one that would be refused
        if (!agrees(texts("ASK_OTHER_CUSTOMS", before, customs)))
            return {{}, texts("KEPT_CUSTOMS", before)};
    }
    const Validity validity = install(true);
    return installed(
        {}, "INSTALLED_CUSTOMS", customs, validity.from.toString("yyyy/MM/dd"), validity.until.toString("yyyy/MM/dd"));
}

// Asks before an authority takes another one's place, and says when the customs service's certificate isn't trusted any more.
static InstalledKey changeAuthority(X509 *certificate, const QByteArray &bytes, const QString &code)
{
    const QString authority = subjectOf(certificate), before = selectRow("CA_INFO", {{"CAID", code}}).text("DN");
    if (!before.isEmpty() && before != authority && !agrees(texts("ASK_OTHER_AUTHORITY", before, code, authority)))
        return {{}, texts("KEPT_AUTHORITY", before, code)};
    installAuthority(bytes, code);
    InstalledKey result = installed({}, "INSTALLED_AUTHORITY", authority, code);
    try {
        if (const QString customs = customsName(); !customs.isEmpty())
            receiverValidity(customs);
    } catch (const Error &error) {
        result.done += "\n" + error.text() + " " + texts("NEEDS_CUSTOMS");
    }
    return result;
}

InstalledKey installKeyFile(const QString &path, const QString &name, const std::function<QString()> &askPassPhrase)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        throw texts.error("ERR_NO_FILE", path);
    const QByteArray bytes = file.readAll();
    const Certificate certificate = readCertificate(bytes);
    if (!certificate) {
        const Row company = selectRow("CMPY_C", {{"SID", name}});
        if (!company.exists())
            throw texts.error("ERR_NO_COMPANY", name);
        const QString passPhrase = askPassPhrase();
        requireOfUser(GeneralRight::Companies);
        const KeyEntry key = installSigningKey(bytes, passPhrase, company.text("SID"));
        const std::optional<KeyPair> pair = readKey(bytes, passPhrase);
        if (const ASN1_TIME *from = X509_get0_notBefore(pair->certificate.get()); X509_cmp_current_time(from) > 0)
            return installed({}, "INSTALLED_KEY_LATER", key.holder(), key.company, dateOf(from).toString("yyyy/MM/dd"));
        InstalledKey result = installed(key, "INSTALLED_KEY", key.holder(), key.company);
        if (sLoginID.isEmpty()) // else the company's profile is open, and has it entered
            result.done = QStringList {result.done, renewStoredKey(key, passPhrase)}.join(' ').trimmed();
        return result;
    }
    if (sLoginID.isEmpty())
        requireOwner();
    requireOfUser(GeneralRight::Options);
    if (X509_check_ca(certificate.get()) == 0)
        return changeCustoms(certificate.get(), bytes);
    if (name.size() != 2)
        throw texts.error("ERR_NO_CODE");
    return changeAuthority(certificate.get(), bytes, name.toUpper());
}
