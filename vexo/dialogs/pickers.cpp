#include "commkit/common.h"
#include "commkit/picklist.h"
#include "vexo/dialogs/dialogs.h"
#include "vexo/dialogs/entrydialog.h"

#include <QPushButton>

namespace {

const Texts codeTexts("vexo_CodeSelect.lng");
const Texts forwarderTexts("vexo_fwdrSearch.lng");

constexpr Criterion begins(const char *control, const char *caption, const char *column, int length = 0, bool upperCase = false)
{
    return {control, caption, column, Find::Start, "", length, upperCase, length && length < 10 ? 4 : 6};
}

// One line for each code list; the columns of a place are the same for ports and airports.
struct CodeSource
{
    const char *table, *code, *description;
    bool personal; // only what the users have chosen for themselves, if they have
    Criterion criteria[2];
    GridColumn columns[2];
};
constexpr Criterion placeName = begins("edtLocation", "CAP_PORT_LOC", "LOCATION", 50),
                    placeCode = begins("edtPortCode", "CAP_PORT_CODE", "PORT", 5, true);
constexpr GridColumn placeColumns[] {{"LOCATION", "CAP_PORT_COL_LOCATION", 80}, {"PORT", "CAP_PORT_COL_PORT", 20}};
constexpr CodeSource codeSources[] {
    {"PORT", "PORT", "LOCATION", true, {placeName, placeCode}, {placeColumns[0], placeColumns[1]}},
    {"IATA", "PORT", "LOCATION", false, {placeName, placeCode}, {placeColumns[0], placeColumns[1]}},
    {"PACKAGE", "CODE", "DESCRIPTION", false,
        {begins("edtLocation", "CAP_PACK_DESC", "DESCRIPTION", 50), begins("edtPortCode", "CAP_PACK_CODE", "CODE", 5, true)},
        {{"DESCRIPTION", "CAP_PACKAGE_COL_DESCRIPTION", 80}, {"CODE", "CAP_PACKAGE_COL_CODE", 20}}},
};

// Codes in the user's language, and those that it lacks in English; a search finds the latter in any language.
void readCodes(DataSet &rows, const CodeSource &source, const Where &search)
{
    Where found = search;
    found.isNot(source.code, "");
    if (source.personal && countRows(source.table, {{"PERSONALIZED", true}}) > 0)
        found.is("PERSONALIZED", true);
    const Where own = Where({{"LANG_ID", gsUserLang}}).all(found);
    const QString select = QString("SELECT * FROM ") + source.table;
    const Where others =
        (search.isEmpty() ? Where {{"LANG_ID", "en"}} : Where().isNot("LANG_ID", gsUserLang))
            .all(found)
            .raw(QStringLiteral("%1 NOT IN (SELECT %1 FROM %2%3)").arg(source.code, source.table, own.clause()), own.values());
    rows.openSql(source.table,
        select + own.clause() + " UNION ALL " + select + others.clause() + " ORDER BY " + source.description,
        own.values() + others.values());
}

constexpr Criterion forwarderCriteria[] {
    begins("edtFwdrID", "COL_FWDR_ID", "FWDR_ID"), begins("edtFwdrName", "COL_FWDR_NAME", "FWDR_NAME")};
constexpr GridColumn forwarderColumns[] {
    {"FWDR_ID", "COL_FWDR_ID", 30}, {"FWDR_NAME", "COL_FWDR_NAME", 35}, {"FWDR_TEL", "COL_FWDR_TEL", 15}};
constexpr PickListSpec forwarderList {"frmFwdrSearch", "wgrdFwdrSearch", forwarderCriteria, forwarderColumns};

}

void pickCode(QAbstractButton *button, CodeTable table, const QString &current, TakeCode take)
{
    const CodeSource &source = codeSources[int(table)];
    auto *list = new PickList(
        button, {"frmVexoCodeSelect", "wdbgrdCode", source.criteria, source.columns}, codeTexts,
        [&source](DataSet &rows, const Where &where) { readCodes(rows, source, where); },
        [&source, take = std::move(take)](const DataSet &row) { take(row.text(source.code)); });
    list->open(source.code, current);
}

void pickForwarder(QAbstractButton *button, const DialogContext &context, const QString &current, TakeCode take)
{
    auto *list = new PickList(
        button, forwarderList, forwarderTexts,
        [context](DataSet &rows, const Where &where) { rows.open(context.table("FWDR"), context.message.where().all(where)); },
        [take = std::move(take)](const DataSet &row) { take(row.text("FWDR_ID")); });
    QPushButton *load = list->addButton("btbtnAdd");
    DialogContext above = context;
    above.owner = list;
    QObject::connect(load, &QPushButton::clicked, list, [list, above] {
        if (loadForwarders(above))
            list->reset();
    });
    if (context.readOnly) {
        list->setReadOnly();
        load->setEnabled(false);
    }
    list->open("FWDR_ID", current);
}
