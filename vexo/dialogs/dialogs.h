// The entry dialogs of the manifest editors, and how an editor opens each of them. All of them work on cargo manifests
// (EMCM01) and empty-container messages (EMMT01) alike: the context says which.
//
//     const DialogContext context {this, {"EMCM01", {umr}}, readOnly, [=](Transaction &t) { resetToPrepared(t, umr); }};
//
//     // Container, Forwarder and Terminal Operator pages: the list reads its rows again and shows the one saved.
//     if (const auto key = editEntry(context, EntryList::Containers, "ABCU1234567")) refresh(*key);
//
//     // Small buttons beside fields: a list drops down and closes by itself; the choice comes to the function.
//     pickCode(button, CodeTable::Ports, cnsgnt.text("LOAD_PORT"), [&](const QString &code) { cnsgnt.setText("LOAD_PORT", code); });
//
// A dialog that a validation finding opens gets the finding's TFocusCtrl in context.focus, and marks that field.
#pragma once

#include "commkit/companypicker.h"
#include "platform/data/dataset.h"
#include "vexo_comm/messagetypes.h"
#include "vexo_comm/outline.h"

#include <optional>

class Form;
class QAbstractButton;
class QWidget;

struct DialogContext
{
    QWidget *owner = nullptr; // the editor
    MessageKey message; // {"EMCM01", {umr}} or {"EMMT01", {id}}
    bool readOnly = false; // the page is: rows are shown, nothing can be changed
    // Part of every change: its failure fails the change.
    std::function<void(Transaction &)> resetToPrepared;
    TFocusCtrl focus;
    // A row of a flat list has another key now, by which findings have to look for it.
    std::function<void(FieldPlace list, const QString &from, const QString &to)> renamed;
    const char *missing = "MSG_RECORD_DELETED"; // says that the row to edit isn't there

    QString table(const char *name) const; // "CNTNR" is M_CNTNR or DELTA_CNTNR
    // The field of the finding, marked, when this dialog holds it; else null.
    QWidget *markFinding(Form &form, const char *dialog) const;
};

// ---- Rows of the flat lists. Each function reads and writes the database, not the page's dataset. Add and edit return the
// key of the row saved last, or nothing: whoever only looks changes nothing. Of a row that isn't there any more, edit says so
// and returns its key: the list is out of date.
enum class EntryList { Containers, Forwarders, TerminalOperators };
std::optional<QString> addEntry(const DialogContext &context, EntryList list); // also from company profiles
std::optional<QString> editEntry(const DialogContext &context, EntryList list, const QString &key);
bool deleteEntries(const DialogContext &context, EntryList list, const QStringList &keys); // asks first

// ---- Bills
struct NewBill
{
    QString reference;
    QVariant consolidation; // true, false or null: not said
};
// Asks for the reference of a new bill, which must be new to the message. `caption` names it ("Bill of Lading No."); an
// air waybill takes 12 plain characters, others 30.
std::optional<NewBill> askNewBill(const DialogContext &context, const QString &caption, bool air);
// 0 cancelled, 1 delete, 2 delete and also remove the containers and forwarders that no bill uses any more.
int AdvDeleteDlg(const QString &question);

// ---- Pick lists and pop-ups beside a field. They open at the button, hold it down, and free themselves.
enum class CodeTable { Ports, Airports, Packages };
using TakeCode = std::function<void(const QString &code)>;
void pickCode(QAbstractButton *button, CodeTable table, const QString &current, TakeCode take);
// The message's forwarders; new ones can be loaded from company profiles. Flush and reload the page's forwarders in `take`.
void pickForwarder(QAbstractButton *button, const DialogContext &context, const QString &current, TakeCode take);

// ---- Parties of a consignment: name, address, contact. OK writes into the consignment's current row, which stays unsaved
// until the page is saved; flush the page's fields first.
enum class Party { Consignor, Consignee, Notify1, Notify2, Notify3 };
void editParty(QAbstractButton *button, const DialogContext &context, Party party, DataSet &consignment, bool required = false,
    std::function<void()> changed = {});
// What a tool tip says about them (see vexo_comm/hint.h); empty when there is nothing to say.
QString partyHint(Party party, const DataSet &consignment);
QString forwarderHint(const MessageKey &message, const QString &forwarder, int position); // 1 to 5
