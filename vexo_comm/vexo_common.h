// What every window of the manifest module shares: options and rights, the message log, record locks, government status,
// manifest references and code texts.
#pragma once

#include "commkit/common.h"
#include "commkit/locks.h"
#include "platform/data/dataset.h"
#include "vexo_comm/messagetypes.h"

// The high bits of a status word: what the customs service has done with the message.
enum TVEXOStatus { esQueried = 0x100, esDetained = 0x200, esReleased = 0x400, esState2Sent = 0x800, esReplied = 0x1000 };

extern QString ImportPath, ExportPath, ErrPath; // from the module's SERVICES row; each ends in "/" unless empty

// A folder of that row with its whole path.
QString serviceFolder(QString stored);
// Both name one folder, however it is written: each exported manifest would come in again as a new one.
bool isSameFolder(const QString &stored, const QString &other);

class TVexo_common : public QObject
{
    Q_OBJECT
public:
    TVexo_common();

    // ---- Options and rights
    QString GetUsrID() const { return Host::instance().data->userId(); }
    bool GetOptionalFld(const QString &msgType) const; // the user's choice: are the optional fields shown?
    void SetOptionalFld(const QString &msgType, bool show);
    bool GetDirectSubmit() const;
    bool GetNoFullManifest() const;
    bool GetDummyRef() const;
    bool AutoImport() const; // the automatic import is on
    void ReadImportParam(); // ImportPath, ExportPath, ErrPath

    // ---- Message log and folders. Callers that change several rows do it in one Transaction.
    int InsertMsgLog(const QString &SID, const QString &RID, const QString &MsgID, const QString &UXR, const QString &RefNo,
        const Fields &fields = {}); // the new row's UR
    void InsertMsgFldr(int UR, const QString &folder, const Fields &fields = {});
    void UpdateMsgVexo(const QString &SID, const QString &UMR, const Fields &fields);
    QString SetSysLogDesc(const QString &action, const QString &msgName, const QString &keyDesc, const QString &keyValue,
        const QString &extra = {}) const;

    // ---- Record locks: the users who have a message open ("U1;U2;"), and the lock of the whole message
    // Adds the current user and returns the message's header; throws Error when it was deleted or locked.
    Row SetLockUsr(const MessageKey &message);
    void ClearLockUsr(const MessageKey &message); // removes him
    QString GetLockUsr(const QString &list) const; // the first one
    QString RemoveLockUsr(const QString &list, const QString &user) const;
    bool HasLockUsr(const QString &list, const QString &user) const; // as a whole entry
    bool IsViewByOtherUsr(const QString &list) const;
    // The same for any row with a LOCK_USR column, such as a node of the outline; returns the list as it is afterwards.
    QString ChangeLockUsr(const QString &table, const Where &where, bool add);
    // Takes the user out of the lists of some rows and into those of others; either may be none. The rows as they are then.
    Rows MoveLockUsr(const QString &table, const Where &from, const Where &to, const QString &user = {});
    // The whole message is locked as long as this program lives: should it be killed, the next start anywhere lifts the lock.
    void SetTotalLock(const MessageKey &message, bool locked);
    // Locks messages of one type, but none that is locked or, when nobody may have it open, in use. Returns those that it got.
    QList<MessageKey> TakeTotalLocks(const QList<MessageKey> &messages, bool refuseWhenOpen = true);
    void FreeTotalLocks(const QList<MessageKey> &messages); // at once, or as soon as the database is back
    bool TakeTotalLock(const MessageKey &message, bool refuseWhenOpen = true) // false: someone else was first
    {
        return !TakeTotalLocks({message}, refuseWhenOpen).isEmpty();
    }
    // Lifts the locks of programs that ended without doing so, and takes their users out of the lists; true when there were
    // any. At the user's start they have nothing open themselves, whatever an interrupted run left.
    void ReleaseAbandonedLocks(bool starting = false);
    bool ReleaseAbandonedLocks(const MessageType &type, const Rows &headers, bool starting = false);
    bool ReleaseAbandonedLocks(const MessageKey &message); // before somebody is refused because of them

    // ---- Government status
    bool IsVEXOStatus(TVEXOStatus status, int value) const { return value & status; }
    QString GetGovtStatusDesc(int value) const;
    QString GetTrackingStatusKey(int value) const; // tells the states apart that the next one names
    QString GetTrackingStatusDesc(int value) const; // the general status, else the government's
    int GetStatusIcoIndex(int value) const;
    // Users and other programs change a message's status too, so its bits are changed where they are.
    static void ChangeStatus(const char *table, int on, int off, const Where &where);
    // What customs want of the manifests that these queries, notices or vouchers name, or of these manifests themselves ("EMCM01").
    // To be called after any change to such messages.
    static void renewGovtStatus(const MessageType &type, const Where &messages);
    // What customs have said under one reference (company and number), corrections and a notice's vouchers, comes back together from
    // the archive, which must be at hand: the newest of it holds.
    static void restoreRelated(const MessageType &type, const QList<QVariantList> &references);
    int SetMsgFunction(const QString &msgType, const QString &UMR, const QString &statement = {}) const; // 9 new, 4 change
    int functionOf(const Row &manifest, const QString &statement = {}) const; // the same of a row that was read already

    // ---- Manifest references
    QString NewUMRNo(const QString &BRNo, const QString &branchNo, int seq) const;
    // The company's next reference: takes the number, creating the company's settings row when there is none.
    QString TakeUMR(const QString &SID);
    bool IsUMRUsed(const QString &UMR) const; // here or in the archive: after ten years the same references come round again

    // ---- Code texts, in the user's language or the system's
    QString GetMsgName(const QString &msgType, bool sysLang = false) const;
    QString GetRefKeyDesc(const QString &msgType, bool sysLang = false) const;
    QString GetTxprtText(const QString &code, bool sysLang = false) const; // 1 ocean, 2 rail, 4 air, 8 river
    QString GetIOBoundText(const QString &code, bool sysLang = false) const;
    QString GetStatementText(const QString &code) const;
    QString GetCmpyName(const QString &SID) const;

    // ---- One line that names an empty-container or deletion-of-bill message
    QString GetEMMADetailsFromDataSet(const Row &deltaHeader, bool sysLang = false) const;

    // Nothing in the manifest counts as amended: customs have it as it is, or take it as a new one.
    static void clearAmendments(const Where &manifest);
    // In a new manifest (message function 9) nothing does. In an amendment (4) all that isn't as customs were sent it does, too.
    static void renewAmendments(const Row &manifest, int function);
    static bool isSentKept(const Row &manifest); // what customs have; not always, where only a user says so

    // The customs service has acknowledged the message: its rows go to the history, and it is open for an amendment. Types
    // without versions stay as they are.
    static void recordTransmission(const MessageKey &message);

    // ---- What other modules call, and nothing in this program: see offered.cpp
    void UpdateMsgFldr(int UR, const QString &folder, const Fields &fields);
    void DeleteMsgFldr(int UR, const QString &folder);
    int SetVEXOStatus(TVEXOStatus status, int value) const { return value | status; }
    int ResetVEXOStatus(TVEXOStatus status, int value) const { return value & ~status; }
    int ResetAllVEXOStatus(int value) const { return value & ~0x1F00; }
    QString GetRefKey(const QString &msgType, const QString &SID, const QString &UMR, const QString &refNo) const;
    QString GetEMMADetailsFromURNo(int UR, bool sysLang = false) const;
    QString GetTxprtCode(const QString &text, bool sysLang = false) const; // of GetTxprtText()'s text
    QString GetIOBoundCode(const QString &text, bool sysLang = false) const;
    // Throws Error when the number doesn't fit: with 4 and 2, "-1234.56" does where it may be negative.
    bool IsValidDecFormat(const QString &number, const QString &caption, int intDigits, int decDigits, bool allowNegative) const;

private:
    void forgetUser(const MessageKey &message, const QString &user);
    QHash<QString, Lock> m_totalLocks; // held beside the column, they end with the program
};

extern TVexo_common *aVexo_common;

// The pictures of data/icons for what GetStatusIcoIndex() gives, and for locks, imports, replies and duplicates.
enum StatusIcon {
    siInUse,
    siLocked,
    siInUseMany,
    siImported,
    siPrepared,
    siValidated,
    siQueried,
    siReleased,
    siDetained,
    siSigned,
    siSent,
    siProcessing,
    siUndelivered,
    siError,
    siAcknowledged,
    siMessage,
    siReplied,
    siDuplicate,
    siCount
};
extern const char *const statusIcons[siCount];

bool isShip(const QString &transportMode); // at sea or on a river
// What its journeys are called: the voyage's word for a ship, the train's, the flight's, or the last when it isn't known.
const char *byVehicle(
    const QString &transportMode, const char *voyage, const char *train, const char *flight, const char *unknown);

// What tells customs whether a ship's date is an arrival or a departure, estimated or actual.
const char *dateQualifier(const QString &bound, bool actual); // empty unless bound is "I" or "O"
const char *byDateQualifier(const QString &qualifier, const char *estimatedArrival, const char *estimatedDeparture,
    const char *actualArrival, const char *actualDeparture, const char *unknown);

QString GetDateTime(const QVariant &moment); // "yyyy/MM/dd (hh:mm)", or ""
Fields acknowledgedNow(); // the moment at which a notice or voucher is acknowledged
int UserCount(const QString &list);

// The registration-number check. The rule itself is a site's own: the function ChkBRN of a library Regcheck in ProgramPath gets
// the first eight digits. Without one every number but 00000000 is valid.
bool IsValidHKBRN(const QString &BRNo);

// ---- Also for other modules only
QString GetUMRCheckDigit(const QString &UMR); // another one than its last character
bool ChkAlphaNumberic(const QString &text, const QString &caption); // tells the user when its last character may not be there
