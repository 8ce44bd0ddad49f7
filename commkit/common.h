// What every module shares: texts by key, installation paths, status bits, base-36 numbers, small text helpers.
#pragma once

#include "platform/data/error.h"
#include "platform/service/host.h"

#include <QFile>
#include <QString>
#include <QVariantList>

// ---- Settings that the host sets before it loads the modules. Folders end in "/".
extern QString ProgramPath; // what is installed: bin/, lib/, and the maker's key for upgrades
extern QString ServerPath; // the program's shared folder
extern QString ServerBasePath; // shared data: Lang/, Temp/ (locks)
extern QString LocalPath; // this workstation's folder: validation logs
extern QString WorkPath; // where messages are built
extern QString Local_Version;
extern QString CompuName;
extern QString oVRA_SQAID;
extern QString sSMTPHost;
extern bool IsGateway;
// Set by the login.
extern QString sLoginID;
extern QString gsUserLang; // language folder of the texts that users see
extern QString gsSysLang; // and of those in the system log
extern QString gsLng_Font;
extern int gsLng_FontSize;
extern QString gsDateTimeFormat;

// ---- Texts: <ServerBasePath>Lang/<language>/<unit>.lng, for keys that it lacks the file that came with the program, then
// the English one
QString Lang_XLat(const QString &language, const QString &file, const QString &key);
// Fills %s, %d and their kin; throws Error "<language> <file> <key> entry error!" when they don't fit.
QString Lang_XLat(const QString &language, const QString &file, const QString &key, const QVariantList &arguments);
QString formatText(const QString &pattern, const QVariantList &arguments);
QString GetCmpyRoleCaption(const QString &role);
void ReadLangXML();
QStringList installedLanguages();

// A unit's texts. Name the keys literally, so that a test can check each against the language files:
//
//     static const Texts texts("vexo_main.lng");
//     texts("MSG_SAVED", umr)         in the user's language
//     texts.log("SYS_SAVE", umr)      in the system's
//     throw texts.error("MSG_GONE");  in both
class Texts
{
public:
    explicit Texts(const char *file) : m_file(file) { }
    template <typename... A>
    QString operator()(const QString &key, const A &...arguments) const
    {
        return in(gsUserLang, key, {QVariant(arguments)...});
    }
    template <typename... A>
    QString log(const QString &key, const A &...arguments) const
    {
        return in(gsSysLang, key, {QVariant(arguments)...});
    }
    template <typename... A>
    Error error(const QString &key, const A &...arguments) const
    {
        return Error((*this)(key, arguments...), {}, log(key, arguments...));
    }
    QString in(const QString &language, const QString &key, const QVariantList &arguments) const
    {
        return arguments.isEmpty() ? Lang_XLat(language, m_file, key) : Lang_XLat(language, m_file, key, arguments);
    }

private:
    const char *m_file;
};

// ---- General status: the low byte of a message's status word
enum TGenStatus { gsPrepared, gsCompleted, gsSigned, gsSent, gsMVProcessing, gsUndelivered, gsSE, gsAE, gsACK };
bool IsStatus(int value, int pattern, int mask);
bool IsGeneralStatus(TGenStatus status, int value);
int SetGenStatus(TGenStatus status, int value);
int ResetGenStatus(TGenStatus status, int value);
QString GetGenStatusKey(int value); // of the most advanced one's text; empty when there is none
QString GetGenStatusDesc(int value); // that text

// ---- Base 36 and the check characters of manifest references
int Get36(QChar digit); // -1 when it is none
QString mod36(qint64 number);
QString base36(qint64 number, int width); // filled with "0" on the left
double Value36(const QString &text);
QChar Modulus36(const QString &text);
QChar Modulus11(const QString &text);

// ---- Text helpers
bool isRegistrationNo(const QString &text); // a business registration: "12345678-001"
bool isBranchNo(const QString &text); // one letter or digit
bool isTelephoneCharacter(QChar c); // may stand in a telephone, fax or pager number
// Nothing, or what looks like a plain blank: marks for the direction of writing, narrow blanks and the like.
bool isUnseen(QChar c);
QString nameOf(QChar c); // in a message: itself, or the code of one that nobody sees, "U+200E"
bool isSwitchedOn(const QString &parameter); // "TRUE" in any letter case, 1 or -1
bool ChkFormat(const QString &text, const QString &pattern, const QString &extra = {});
QDateTime CurrentDT(); // now, in whole seconds

// Makes the folder and those above it. What is made in a shared folder belongs to all who share it: its group may do there
// what it may do in the folder, and nobody else anything.
bool makeFolder(const QString &path);
void shareWithGroup(const QString &path); // a new file or folder
// A new folder for the files of an upgrade: UPGRADE/<name> in the shared data, or in that the first free one of 1 to 999. Empty
// when none can be made, or the name leads elsewhere.
QString CreateUpgradePath(const QString &name);
// Writes the file whole, or leaves what was there and returns the reason. A file that is replaced keeps its group and, unless
// others are given, its permissions. Neither this nor readFile() follows a link in the file's place: a colleague who may write
// to the folder could lead it to what is this user's alone.
QString saveFile(const QString &path, const QByteArray &content, QFile::Permissions permissions = {});
QString readFile(const QString &path, QByteArray &content); // the reason when it can't
// Creates an empty file named after the moment and returns its path. Two workstations never get the same one.
QString GetTemporaryFile(const QString &folder, const QString &extension);
