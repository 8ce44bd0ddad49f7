// The eleven message lists: their columns, and what each of their cells shows.
#pragma once

#include "vexo_comm/vexo_common.h"

#include <functional>

// A list paints it, an export takes its text.
struct Cell
{
    QString text;
    QString icon; // of data/icons, before the text
    QStringList marks; // further icons, at the cell's end
    QString tip; // says in words what the icons show
    QString overdue; // the date in the text that has passed: its line takes the warning colour
    bool flows = false; // what doesn't fit into a line goes on in the next
};

struct ListColumn
{
    const char *field;
    int width; // in characters
    std::function<Cell(const Row &row, int field)> show;
    bool visible = true; // until the user decides
    int icons = 0; // for which there is room beside the text; long texts take it too
    const char *caption = ""; // text key, where the type has no caption for the field
};

struct ListType
{
    const char *code; // of the message type
    const char *order; // of the rows that the sorting leaves equal
    const char *sort; // the column it opens sorted by, downwards
    QList<ListColumn> columns;
    const char *menu; // fields in the order of the menu that shows and hides them, "|" between groups; "" = no menu
};

const QList<ListType> &listTypes(); // in the order in which a user's settings keep them
const ListType &listType(const QString &messageType, const QList<ListType> &types = listTypes());

QString columnCaption(const QString &messageType, const ListColumn &column); // short where the column is narrow
QString columnName(const QString &messageType, const ListColumn &column); // for menus and tips
QString columnName(const QString &messageType, const QString &field);

// Pieces that descriptions of a message share with its cells.
Cell statusCell(const Row &row, int field); // of what goes out
QString refusalText(const Row &row); // why it came back, until it is signed again; "" when it didn't, or nobody says
QString dateText(const QVariant &date); // "" when there is none
QString clockText(const QVariant &time); // "(09:30)"; midnight when there is none
QString releaseText(const Row &voucher); // day and time; "" when there is none
QString versionText(const Row &row, const QString &form = " v.%1"); // "" when it has none
QString shipmentText(const QString &code);
QString functionText(const QString &code); // fresh or an amendment
QString transportModes(const Row &carrier);
