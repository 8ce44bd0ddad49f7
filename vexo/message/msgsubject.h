// Puts a message into words: its name for boxes and the log, and what the trash says about it.
#pragma once

#include "vexo_comm/vexo_common.h"

// "Cargo Manifest (UMR : 5M07CLZI10001A)", or the long form of the messages that have no reference of their own.
QString messageName(const QString &messageType, const Row &header, bool sysLang = false);
// The same by its key alone when it is gone.
QString messageName(const MessageKey &message, const Row &header, bool sysLang = false);
// What windows call it: "Cargo Manifest 5M07CLZI10001A".
QString messageTitle(const QString &messageType, const Row &header);
QString listTitle(const QString &messageType);

struct MessageSubject
{
    QString subject;
    QString details; // lines
};
MessageSubject subjectOf(const QString &messageType, const Row &header);

// A detention notice and the release vouchers of its reference are partners. Those in their list that go to the trash along with
// these messages of one type: none that another of that type still needs there.
Rows partnersOf(const QList<MessageKey> &messages);
