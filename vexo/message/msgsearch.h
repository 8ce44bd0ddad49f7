// How messages are searched, in their lists and in the archive: each type's criteria, and the query that they make.
//
//     auto *box = new MessageSearchBox("CM", MessageSearchBox::Lists);
//     const Rows found = findMessages(messageType("EMCM01"), box->wanted(), "SHIP_DATE DESC, UMR DESC", 10000);
#pragma once

#include "commkit/searchbox.h"
#include "vexo_comm/vexo_common.h"

#include <optional>

// What a user looks for; nothing finds every message of the type.
struct MessageSearch
{
    Search fields;
    std::optional<int> state; // a status word that the user sees in the same words
    QStringList columns() const; // that it names; with their table, but for those of the messages themselves
    bool operator==(const MessageSearch &) const = default;
};

class MessageSearchBox : public SearchBox
{
public:
    enum Place { Lists, Archive };
    // `page` is the tag of a message type, or "AK": acknowledgements, which only the archive shows.
    MessageSearchBox(const QString &page, Place place, QWidget *parent = nullptr);

    MessageSearch wanted() const; // throws Error when a text is no date
    QString user() const { return text(m_user); } // whose messages are wanted

private:
    QString m_state, m_user; // controls
};

// The columns that a search names, and those that it reads of what lies below the messages, without their tables.
QStringList searchedColumns(const MessageType &type, const MessageSearch &search);
// What tells apart the rows that a search finds in one message.
inline constexpr char partColumns[] = "MASTER_ID, CON_ID, CARGO_ID, PERMIT_NO, DOC_REF, CNTNR_NO";
// Neither deleted messages nor those of companies that the user may not see.
Where visibleMessages(const MessageType &type);
// Of these, one is there once for each bill, container and so on that the search names and finds. `schema` is the archive's,
// with none the live messages are searched.
Rows findMessages(
    const MessageType &type, const MessageSearch &search, const QString &order, int limit = 0, const QString &schema = {});
