// The eleven message lists: their columns, and what each of their cells shows.
#pragma once

#include "vexo_comm/vexo_common.h"

// A list paints it, an export takes its text.
struct Cell
{
    QString text;
    QString icon; // of data/icons, before the text
    QStringList marks; // further icons, at the cell's end
    QString tip; // says in words what the icons show
    bool overdue = false;
};

struct ListColumn
{
    const char *field;
    int width; // in characters
    Cell (*show)(const Row &row, int field);
    bool visible = true; // until the user decides
    int icons = 0; // for which there is room beside the text; long texts take it too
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
const ListType &listType(const QString &messageType);

QString columnCaption(const QString &messageType, const QString &field); // short where the column is narrow
QString columnName(const QString &messageType, const QString &field); // for menus and tips

// Pieces that descriptions of a message share with its cells.
QString dateText(const QVariant &date); // "" when there is none
QString clockText(const QVariant &time); // "(09:30)"; midnight when there is none
QString shipmentText(const QString &code);
QString functionText(const QString &code); // fresh or an amendment
QString transportModes(const Row &carrier);
