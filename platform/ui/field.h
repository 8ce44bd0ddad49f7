// What a form is made of: one line for each field, in tab order.
//
//     constexpr FieldSpec fields[] = {
//         {.control = "gpbxVesselInfo", .kind = FieldKind::Group},
//         {.control = "wdbedtVesselName", .column = "VESSEL_NAME", .span = 4, .label = "lblVessel", .mark = "lblMD_VesselName"},
//         {.control = "wdbcmbxPartShipment", .column = "PART_SHIPMENT", .kind = FieldKind::Choice, .items = "True,False"},
//     };
//
// Texts come from the caption file by object name: "lblVessel=Vessel name", "wdbcmbxPartShipment.True=Yes".
#pragma once

#include <functional>
#include <QList>
#include <QString>

class DataSet;

enum class FieldKind {
    Group, // a box; the fields after it stand inside
    Edit,
    Password, // shows dots for a stored one: see passwordedit.h
    Memo, // one long text without line breaks, with a counter
    Choice, // a drop-down of `items`
    Lookup, // a drop-down of a code `list`, shown as code and description
    Date,
    Check,
    Text, // shown, never edited
    Note, // the same with its line breaks
    Grid // rows of another dataset: see Form::grid
};

struct FieldSpec
{
    const char *control = ""; // its object name, by which findings, captions and tests know it
    const char *column = ""; // empty: the control keeps its own text, which the window sets and reads
    FieldKind kind = FieldKind::Edit;
    int span = 3; // twelfths of the group's width
    int maxLength = 0; // typing stops here (a memo only marks the excess); 0 = the column's width
    bool upperCase = false;
    bool ascii = false; // other characters can't be typed: computers read this, not people
    const char *picture = ""; // of a number: "9(13)v99" takes 13 digits and 2 decimals, "u9(10)" no sign
    const char *items = ""; // codes of a Choice; the ticked and the unticked value of a Check, "E,A"
    const char *list = ""; // name of a Lookup's code list
    bool chosen = false; // a Choice or Lookup without an empty entry
    const char *label = ""; // object name of the caption above
    const char *mark = ""; // object name of the sign that the field must be filled
    const char *note = ""; // object name of a text below the control, or above the fields of a Group
    const char *button = ""; // object name of a "..." button behind the control
    bool details = false; // the button shows more of the field, also where nothing can be changed
    bool readable = false; // the button's list, too, opens where nothing can be changed
    int rows = 2; // height of a Memo or a Grid in lines
    // What a Text shows in place of the stored value.
    QString (*words)(const DataSet &row, const char *column) = nullptr;
    int wrap = 0; // a Memo shows lines of this many characters; the stored text has no line breaks
};

struct CodeItem
{
    QString code, text;
};
using CodeList = QList<CodeItem>;
using CodeLists = std::function<CodeList(const QString &list)>;
