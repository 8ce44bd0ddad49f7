/*
 * Shows each message of a table view as three cells of several lines: the party, the subject, and
 * a last one that depends on the kind of message. subjectColumns picks the function that fills
 * each cell, and subjectType puts these columns into a copy of the ordinary list types. The view's
 * own columns are not lost: addSigns gathers their marks and tips into the subject cell. addFound
 * works later on a finished subject cell, and keeps to the line count for which setUpSubjects
 * makes the rows high enough.
 */
#include "vexo/message/subjectcells.h"
#include "vexo/message/cells.h"
#include "vexo/message/msgsubject.h"

#include <QHeaderView>
#include <QRegularExpression>
#include <QTableView>

namespace {

constexpr int subjectLines = 4;
constexpr int fitted = 0; // a width: what the texts need

const Texts texts("vexo_openform.lng");

// What the message's other columns show by signs stands beside its subject.
void addSigns(Cell &cell, const MessageType &type, const Row &row)
{
    for (const ListColumn &column : type.code == QLatin1String("AK") ? QList<ListColumn>() : listType(type.code).columns) {
        // The status of an outgoing message has a column of its own here, so its sign would show
        // twice.
        if (!row.has(column.field) || (type.outgoing && column.field == QLatin1String("STATUS")))
            continue;
        const Cell own = column.show(row, row.indexOf(column.field));
        cell.marks << own.icon << own.marks;
        cell.tip += own.tip.isEmpty() ? own.tip : "\n" + own.tip;
        cell.overdue += own.overdue;
    }
    // A column without an icon has left an empty entry among the marks.
    cell.marks.removeAll({});
    // Each tip was added with a line break before it; the first of them goes here.
    cell.tip = cell.tip.trimmed();
}

Cell about(const MessageType &type, const Row &row)
{
    const MessageSubject subject = subjectOf(type.code, row);
    QStringList lines = QStringList {subject.subject} + subject.details.split('\n', Qt::SkipEmptyParts);
    // With four details there are five lines, so the first detail moves up behind the subject: S,
    // a, b, c, d becomes "S - a", b, c, d.
    if (lines.size() > subjectLines)
        lines[0] += " - " + lines.takeAt(1);
    Cell cell {lines.join('\n')};
    cell.flows = type.code == QLatin1String("AK"); // one long text
    addSigns(cell, type, row);
    return cell;
}

// The officer who sent it, and how to reach them.
Cell officer(const Row &row, int field)
{
    // Takes as many whole words as fit into 24 characters and breaks after them: words of 10, 10
    // and 8 letters give lines of 21 and 8. A single longer word stays whole. The break after the
    // last piece is trimmed off.
    static const QRegularExpression piece("(.{1,24})( |$)"); // a long name leaves the subject its room
    QStringList lines {texts("CAP_OFFICER", row.text(field)).replace(piece, "\\1\n").trimmed()};
    for (const char *phone : {"OFFICER_PHONE", "OFFICER_TEL", "CONTACT_TEL"})
        if (row.has(phone))
            lines << texts("CAP_PHONE", row.text(phone));
    return {lines.join('\n')};
}

Cell acknowledgedAt(const Row &row, int field)
{
    return {row.value(field).toDateTime().toString("yyyy/MM/dd\nHH:mm:ss")};
}

Cell sender(const Row &row, int field)
{
    return {row.text(field)};
}

Cell recipient(const Row &row, int field)
{
    return {row.text(field) + "\n" + texts("CAP_ICR", row.text("ICR"))};
}

}

// The subject has to stay second: subjectColumn and the stretched section in setUpSubjects count
// on it.
QList<ListColumn> subjectColumns(const MessageType &type)
{
    const char *subject = type.sharesTables() ? "UMR" : type.isOnePerCompany() ? "CR_NAME" : type.reference;
    const ListColumn party = type.outgoing ? ListColumn {type.party, fitted, sender, true, 0, "CAP_SENDER"}
                                           : ListColumn {type.party, fitted, recipient, true, 0, "CAP_RECIPIENT"};
    // The function keeps a reference to the type, so the type must outlive the columns. It reads
    // the whole row and ignores the field's index.
    const ListColumn what {subject, fitted, [&type](const Row &row, int) { return about(type, row); }, true, 0, "CAP_SUBJECT"};
    if (type.outgoing)
        return {party, what, {"STATUS", fitted, statusCell, true, 1, "CAP_STATUS"}};
    if (type.code == QLatin1String("AK"))
        return {party, what, {"ACK_DATE", fitted, acknowledgedAt, true, 0, "CAP_DATETIME"}};
    return {party, what, {"OFFICER_NAME", fitted, officer, true, 0, "CAP_SENDER"}};
}

const ListType &subjectType(const QString &messageType)
{
    // Built at the first call and then kept, so that the reference returned below stays valid.
    static const QList<ListType> types = [] {
        QList<ListType> types = listTypes();
        for (ListType &type : types)
            type.columns = subjectColumns(::messageType(type.code));
        return types;
    }();
    return listType(messageType, types);
}

void addFound(Cell &subject, const QString &messageType, const Row &row, const QStringList &searched)
{
    const MessageType &type = ::messageType(messageType);
    const Table &table = Catalogue::instance().table(type.table);
    QStringList below, own, others;
    for (const ListColumn &column : listType(messageType).columns) {
        // A field that the message's own table lacks was found in a table below it. Such a field
        // is shown even if the search didn't name it.
        const bool isBelow = !table.has(column.field), isSearched = searched.contains(column.field);
        if (!row.has(column.field) || column.field == QLatin1String(type.party) || (!isBelow && !isSearched))
            continue;
        const QString text = column.show(row, row.indexOf(column.field)).text;
        // What the subject already says is not repeated, unless it comes from below.
        if (!text.isEmpty() && (isBelow || !subject.text.contains(text)))
            (!isSearched ? others : isBelow ? below : own) << columnCaption(messageType, column) + ": " + text;
    }
    const QString found = (below + own + others).join("  ");
    if (found.isEmpty())
        return;
    QStringList lines = subject.text.split('\n');
    lines.insert(1, found);
    // One line too many: the last two are joined, so S, a, b, c becomes S, found, a, "b  c".
    if (lines.size() > subjectLines)
        lines[subjectLines - 1] += "  " + lines.takeLast();
    subject.text = lines.join('\n');
}

void setUpSubjects(QTableView &view)
{
    view.verticalHeader()->setDefaultSectionSize(CellPainter::rowHeight(view.fontMetrics(), subjectLines));
    QHeaderView *header = view.horizontalHeader();
    for (int column = 0; column < header->count(); ++column) { // the list's own columns may have been hidden or moved
        // Going from left to right, each section lands at its own index and the later moves leave
        // it there.
        header->moveSection(header->visualIndex(column), column);
        header->showSection(column);
    }
    header->setResizeContentsPrecision(0); // the rows in sight tell
    header->setSectionResizeMode(QHeaderView::ResizeToContents);
    // Must follow the line above, which sets the mode of all sections and would undo this one.
    header->setSectionResizeMode(1, QHeaderView::Stretch);
}
