/*
 * Builds a pop-up that explains status words, choosing the words by message type from a fixed
 * table. The labels start without text and only get object names made from the words;
 * applyCaptions() works on the finished window, so it comes after the last widget. The window is
 * returned without being shown.
 */
#include "vexo_comm/statuslegend.h"
#include "commkit/captions.h"
#include "commkit/Popup.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>

namespace {

// One line for each window; its texts are in <form>.cap: lblPrepared and lblPreparedInfo.
struct Legend
{
    const char *form, *types, *statuses;
};
// The last row must stay last: its empty types end the search in statusLegend(), and it serves
// each type that no other row lists.
constexpr Legend legends[] {
    {"frmVexo_CMStatusInfo", "EMCM01",
        "Prepared Validated Signed Sending Processing Acknowledged ApplicationError SyntaxError Undelivered Replied "
        "QueryOutstanding Detained PartialReleased Released"},
    {"frmVexo_MDOAQRStatusInfo", "EMMD01 EMOA01 EMQU01", "Replied NotReplied"},
    {"frmVexo_DRCIDLMTStatusInfo", "EMDL01 EMMT01",
        "Prepared Validated Signed Sending Processing ApplicationError SyntaxError Undelivered"},
    {"frmVexo_DRCIDLMTStatusInfo", "",
        "Prepared Validated Signed Sending Processing ApplicationError SyntaxError Undelivered Acknowledged"},
};

}

TPopForm *statusLegend(QWidget *owner, const QString &messageType)
{
    const Legend *legend = legends;
    // EMOA01, for example, isn't in the first row's types and stops at the second.
    while (*legend->types && !QString(legend->types).contains(messageType))
        ++legend;

    auto *window = new TPopForm(owner);
    window->setObjectName(legend->form);
    auto *layout = new QVBoxLayout(window);
    auto *box = named("grpbxStatus", new QGroupBox);
    layout->addWidget(box);
    auto *grid = new QGridLayout(box);
    grid->setHorizontalSpacing(18);
    for (const QString &status : QString(legend->statuses).split(' ')) {
        // Read once for each status, before its labels go in: after the first label rowCount()
        // would already give the next row.
        const int row = grid->rowCount();
        for (const char *suffix : {"", "Info"}) {
            auto *label = new QLabel;
            label->setObjectName("lbl" + status + suffix);
            QFont font = label->font();
            font.setBold(!*suffix);
            label->setFont(font);
            grid->addWidget(label, row, *suffix ? 1 : 0, Qt::AlignTop);
        }
    }
    auto *buttons = new QDialogButtonBox;
    auto *ok = buttons->addButton(QString(), QDialogButtonBox::AcceptRole);
    ok->setObjectName("btnOK");
    ok->setDefault(true);
    QObject::connect(buttons, &QDialogButtonBox::accepted, window, &QDialog::accept);
    layout->addWidget(buttons);
    applyCaptions(window);
    return window;
}
