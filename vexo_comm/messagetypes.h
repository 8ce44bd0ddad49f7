// The eleven message types, one line each: everything in which they differ.
#pragma once

#include "platform/data/routines.h"

struct MessageType
{
    const char *code; // "EMCM01"
    const char *tag; // "CM": in text keys, label keys and file names
    bool outgoing;
    const char *table; // header rows
    const char *key; // columns that name one message, "RID,ICR"
    const char *party; // the company whose rights count
    const char *reference; // the column a user knows the message by
    const char *logUxr, *logReference; // columns that the message log keeps as UXR and REF_NO
    const char *lock; // lock file while the message is open: this and the reference (DL, MT: the id)
    const char *creationLock; // lock file while one is being created
    const char *keyCaption; // text key of the reference's caption
    bool sentIsFinal; // once sent it can be neither opened nor deleted
    const char *edifact, *association; // the interchange names it by these: "CUSCAR", "EMMA01"
    const char *partner; // the type whose messages have the same reference and are moved along
    const char *aged; // the date that says how old a message is
    const char *indicator = ""; // of the replies to it: "Q"
    const char *due = ""; // the last day to reply

    // Empty containers and deletions of bills lie in the same tables, told apart by MSG_ID. They are named by their details.
    bool isOnePerCompany() const { return QLatin1String(key) == QLatin1String(party); }
    bool sharesTables() const { return QLatin1String(table) == QLatin1String("DELTA_CM"); }
    Where rows() const; // of the header table that are of this type
    QString tableOf(const char *name) const; // "MASTER" gives M_MASTER or DELTA_MASTER
};

const QList<MessageType> &messageTypes(); // in the order of the main window's tree
const QList<MessageType> &archivedTypes(); // these and "AK", what the service provider has acknowledged
const MessageType &messageType(const QString &code); // throws Error for an unknown code
const MessageType *answeredType(const QString &indicator); // what a reply with that indicator answers; none for another one

// One message: its type and the values of its key columns.
struct MessageKey
{
    QString type;
    QVariantList values;

    // The header row of a DELTA_CM message is found by its id alone.
    Where where() const;
    Row header() const; // as it is stored now
    QString table(const char *name) const; // "MASTER": M_MASTER, or DELTA_MASTER where the header is DELTA_CM
    // "12345678-001;3": the values joined by ";".
    QString text() const;
    static MessageKey of(const QString &type, const Row &header);
    // Rows of MSG_LOG speak of a message by columns of their own.
    static MessageKey ofLog(const Row &entry);
    Where inLog() const { return inLog({*this}); }
    // Messages of one type.
    static Where inLog(const QList<MessageKey> &messages);
    static Where anyOf(const QList<MessageKey> &messages);
    bool operator==(const MessageKey &other) const = default;
};
