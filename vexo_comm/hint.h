// Tool tips in two columns: captions, and beside each its lines.
//
//     showHint(edit, [=] { return hintTable({{"Consignee", {name}}, {"Address", {line1, line2}}}); });
#pragma once

#include <functional>
#include <QStringList>

class QWidget;

struct HintRow
{
    QString caption;
    QStringList lines; // empty ones are left out
};
QString hintTable(const QList<HintRow> &rows);

// The tip's text is asked for when the pointer rests on the control; an empty one shows none.
void showHint(QWidget *control, std::function<QString()> text);
