/*
 * Opens pick lists for codes and for a message's forwarders, and hands the key of the row taken to
 * the caller's callback rather than returning it. Both functions give a PickList its constant
 * description, a function that reads the rows and one that passes on the choice. Codes come from
 * tables common to all messages, forwarders from the rows of one message, to which the user can
 * add from company profiles while the list is open.
 */
#include "commkit/common.h"
#include "commkit/picklist.h"
#include "vexo/dialogs/dialogs.h"
#include "vexo/dialogs/entrydialog.h"
#include "vexo_comm/codes.h"

#include <QPushButton>

namespace {

const Texts codeTexts("vexo_CodeSelect.lng");
const Texts forwarderTexts("vexo_fwdrSearch.lng");

constexpr Criterion begins(const char *control, const char *caption, const char *column, int length = 0, bool upperCase = false)
{
    // The last value is 4 for lengths 1 to 9 and otherwise 6: a port code of length 5 gets 4,
    // while a location of 50, or a criterion without a length, gets 6.
    return {control, caption, column, Find::Start, "", length, upperCase, length && length < 10 ? 4 : 6};
}

// One line for each code list; places have the same criteria and columns by sea and by air.
struct CodeSource
{
    const char *table, *code, *description, *hint;
    bool personal; // only what the users have chosen for themselves, if they have
    std::span<const Criterion> criteria;
    std::span<const GridColumn> columns;
};
constexpr Criterion placeCriteria[] {
    begins("edtLocation", "CAP_PORT_LOC", "LOCATION", 50), begins("edtPortCode", "CAP_PORT_CODE", "PORT", 5, true)};
constexpr GridColumn placeColumns[] {{"LOCATION", "CAP_PORT_COL_LOCATION", 55},
    {"COUNTRY", "CAP_PORT_COL_COUNTRY", 28, "COUNTRY"}, {"PORT", "CAP_PORT_COL_PORT", 17}};
// The control names are those of the places because one form serves all the code lists; here
// edtLocation searches DESCRIPTION and edtPortCode searches CODE.
constexpr Criterion packageCriteria[] {
    begins("edtLocation", "CAP_PACK_DESC", "DESCRIPTION", 50), begins("edtPortCode", "CAP_PACK_CODE", "CODE", 5, true)};
constexpr GridColumn packageColumns[] {{"DESCRIPTION", "CAP_PACKAGE_COL_DESCRIPTION", 80}, {"CODE", "CAP_PACKAGE_COL_CODE", 20}};
constexpr CodeSource codeSources[] {
    {"PORT", "PORT", "LOCATION", "CAP_NO_PORT", true, placeCriteria, placeColumns},
    {"IATA", "PORT", "LOCATION", "CAP_NO_AIRPORT", false, placeCriteria, placeColumns},
    {"PACKAGE", "CODE", "DESCRIPTION", "CAP_NO_PACKAGE", false, packageCriteria, packageColumns},
};

// In every language.
Rows readCodes(const CodeSource &source)
{
    // A row without a code would leave the caller with nothing to take.
    Where where = Where().isNot(source.code, "");
    // The count comes first because the filter alone would leave the list empty where nobody has
    // chosen anything.
    if (source.personal && countRows(source.table, {{"PERSONALIZED", true}}) > 0)
        where.is("PERSONALIZED", true);
    // The code is the second sort key, so that rows with equal descriptions keep a fixed order.
    return Connection::instance().read(QStringLiteral("SELECT * FROM %1%2 ORDER BY %3, %4")
                                           .arg(source.table, where.clause(), peopleOrder(source.description), source.code),
        where.values(), {source.table});
}

constexpr Criterion forwarderCriteria[] {
    begins("edtFwdrID", "COL_FWDR_ID", "FWDR_ID"), begins("edtFwdrName", "COL_FWDR_NAME", "FWDR_NAME")};
constexpr GridColumn forwarderColumns[] {
    {"FWDR_ID", "COL_FWDR_ID", 30}, {"FWDR_NAME", "COL_FWDR_NAME", 35}, {"FWDR_TEL", "COL_FWDR_TEL", 15}};
constexpr PickListSpec forwarderList {"frmFwdrSearch", "wgrdFwdrSearch", forwarderCriteria, forwarderColumns};

}

void pickCode(QAbstractButton *button, CodeTable table, const QString &current, TakeCode take)
{
    // The entry is a constant of the program, so the functions below may hold it by reference even
    // after pickCode has returned. The order of codeSources must follow CodeTable.
    const CodeSource &source = codeSources[int(table)];
    auto *list = new PickList(
        button, {"frmVexoCodeSelect", "wdbgrdCode", source.criteria, source.columns, true, codeList, source.code, source.hint},
        codeTexts, source.table, [&source] { return readCodes(source); },
        [&source, take = std::move(take)](const DataSet &row) { take(row.text(source.code)); });
    list->open(source.code, current);
}

void pickForwarder(QAbstractButton *button, const DialogContext &context, const QString &current, TakeCode take)
{
    // The context is copied into the reading function, so that a later read doesn't depend on the
    // caller's object.
    auto *list = new PickList(
        button, forwarderList, forwarderTexts, context.table("FWDR"),
        [context] { return selectRows(context.table("FWDR"), context.message.where(), "FWDR_ID"); },
        [take = std::move(take)](const DataSet &row) { take(row.text("FWDR_ID")); });
    QPushButton *load = list->addButton("btbtnAdd");
    // A copy with the list as owner, so that the profile dialog belongs to the list from which it
    // was opened.
    DialogContext above = context;
    above.owner = list;
    QObject::connect(load, &QPushButton::clicked, list, [list, above] {
        // When nothing was copied the list is left as it stands.
        if (loadForwarders(above))
            list->reset();
    });
    // The button has to be disabled here, since loadForwarders doesn't test readOnly itself.
    if (context.readOnly) {
        list->setReadOnly();
        load->setEnabled(false);
    }
    list->open("FWDR_ID", current);
}
