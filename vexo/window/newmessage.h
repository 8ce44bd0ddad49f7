// Starts messages: what the user is asked for, the header row with its defaults, the reference and the outline.
#pragma once

#include "vexo_comm/vexo_common.h"

#include <optional>

class QWidget;

enum class Ask { Statement = 1, Mode = 2, Direction = 4, OptionalFields = 8 };
Q_DECLARE_FLAGS(Asks, Ask)
Q_DECLARE_OPERATORS_FOR_FLAGS(Asks)

struct NewMessageType
{
    const char *code;
    Asks asks; // besides the company
    int version, sequence;
    const char *function, *application;
    Fields (*defaults)(const Row &company, const Row &settings); // columns that only this type has
    const char *outline; // table; "" = the message has none
    QList<int> without; // sections that its outline leaves out
    bool isReply = false; // begun for a message of the customs service, never by itself
};
const NewMessageType *newMessageType(const QString &messageType); // none for messages that users don't start
bool comesInFiles(const QString &messageType); // who hands in manifests so has no use for new ones here

// The next manifest reference of a company, whose registration must be in order; throws Error. Take it under the lock for new
// manifests; it stays taken whatever becomes of the manifest.
QString takeReference(const Row &company);

// Creates the message under its lock and logs it; throws Error. `choices` are columns of the header row.
MessageKey createMessage(const QString &messageType, const QString &SID, const Fields &choices);

// Asks the user, creates the message and opens it. Answers with the message that its list is to show: the new one, or the one
// that the company has already.
std::optional<MessageKey> startMessage(const QString &messageType, QWidget *parent);
