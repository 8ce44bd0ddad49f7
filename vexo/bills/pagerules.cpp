/*
 * Turns the facts of a manifest record into captions, visible port fields and the marks written
 * with a save. nameVoyage and arrangePorts read the page's facts and change only its form;
 * dropEstimate and markAmended take a transaction and change data. For each port, portLook decides
 * from plain values and arrangePorts carries the decision out through showEither. pickPort brings
 * a code chosen from a list back into the form.
 */
#include "vexo/bills/pagerules.h"

#include <QAbstractButton>

static const Texts words("vexo_editor.lng");

PortLook portLook(const QString &code, bool air, bool hasCountry, bool hasPlace)
{
    // Other than by air, XXXXX with nothing else filled in gives four times true. By air it leaves
    // both country values false and asks only for the place. With an ordinary code, a country or
    // place already there keeps its field in view without making it mandatory.
    const bool unlisted = sameText(code, "XXXXX");
    return {hasCountry || (unlisted && !air), unlisted && !air, hasPlace || unlisted, unlisted};
}

int rowsToShow(const QList<bool> &filled)
{
    // lastIndexOf gives -1 when nothing is filled, so + 2 then means one row. With rows 0 and 2 of
    // five filled the result is 4; with all five filled, 6 is cut to 5.
    return qMin(int(filled.size()), int(filled.lastIndexOf(true)) + 2);
}

namespace pages {

void nameVoyage(RecordPage &page)
{
    const Texts &texts = page.editor().texts;
    const Facts &f = page.facts();
    page.form().setCaption("wRefNo", texts(rail(f) ? "CAP_TRAIN_NO" : air(f) ? "CAP_FLIGHT_NO" : "CAP_VOYAGE_NO"));
    const QString actual = f.headerIs("STATEMENT", {"2"}) ? texts("CAP_ACTUAL") : QString();
    page.form().setCaption("wShipDate", texts(outbound(f) ? "CAP_DEPARTURE_DT" : "CAP_ARRIVAL_DT", actual));
    // Only a save takes the tick away: it is back with statement 1 when the user has merely passed by the other one.
    if (!actual.isEmpty() && (page.rows().original("STATEMENT") != "2" || page.rows().original("ACTEST") == "A"))
        page.form().setShown("dbchxEstimate", false);
}

void dropEstimate(RecordPage &page, Transaction &)
{
    if (page.rows().text("STATEMENT") != "2" || page.rows().text("ACTEST") == "A")
        return;
    page.rows().setText("ACTEST", "A");
    page.form().setShown("dbchxEstimate", false);
}

void showEither(Form &form, const QString &typed, const QString &listed, const QString &code, bool isTyped)
{
    const bool shown = form.isShown(code);
    form.setShown(typed, shown && isTyped);
    form.setShown(listed, shown && !form.isShown(typed)); // which stays while somebody works in it
}

void arrangePorts(RecordPage &page, std::span<const PortFields> ports)
{
    Form &form = page.form();
    const Facts &f = page.facts();
    for (const PortFields &port : ports) {
        const QString code = form.text(port.code);
        const bool country = f.filled(port.country), place = f.filled(port.place);
        // Anything already filled in keeps the port in view, even where the voyage doesn't ask for
        // it.
        const bool shown = f.optional || !code.isEmpty() || country || place || port.wanted(f);
        const PortLook look = portLook(code, air(f), country, place);
        const Row listed = code.isEmpty() ? Row() : portOf(code, air(f));
        form.setText(port.countryShown, listed.exists() ? listed.text("COUNTRY") : QString());
        form.setText(port.placeShown,
            listed.exists()      ? listed.text("LOCATION")
                : code.isEmpty() ? QString()
                                 : words("CAP_NO_PORT"));
        // showEither asks the form whether the code field is shown, so this has to come first.
        form.setNeeded(port.code, shown);
        showEither(form, port.country, port.countryShown, port.code, look.countryTyped);
        showEither(form, port.place, port.placeShown, port.code, look.placeTyped);
        form.setMandatory(port.country, look.countryMandatory);
        form.setMandatory(port.place, look.placeMandatory);
    }
}

QAbstractButton *buttonOf(RecordPage &page, const QString &control)
{
    for (const FieldSpec &field : page.spec().fields)
        if (control == QLatin1String(field.control))
            return page.findChild<QAbstractButton *>(field.button);
    return nullptr;
}

void pickPort(RecordPage &page, const QString &control)
{
    // page is captured by reference and has to outlive the list; control is copied, as the choice
    // can come after this function returns.
    pickCode(buttonOf(page, control), air(page.facts()) ? CodeTable::Airports : CodeTable::Ports, page.form().text(control),
        [&page, control](const QString &code) { page.form().enter(control, code); });
}

QString textOf(const CodeList &list, const QString &code)
{
    for (const CodeItem &item : list)
        if (sameText(item.code, code))
            return item.text;
    return {};
}

// Not among the page's own rows: a colleague who turns the manifest changes marks, too.
void markAmended(RecordPage &page, Transaction &)
{
    if (!page.editor().isAmendment())
        return;
    const MessageKey &message = page.editor().message();
    const QString table = message.table(page.spec().table);
    updateData(table, {{"AMEND", true}}, recordRow(message, table, page.numbers()));
}

}
