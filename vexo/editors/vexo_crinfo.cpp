/*
 * Shows the address and numbers of one company, read only, in a pop-up that belongs to the window
 * of the button pressed. The form is bound to a data set that the pop-up itself owns, and is
 * filled when the query for the SID opens.
 */
#include "vexo/editors/vexo_crinfo.h"
#include "commkit/captions.h"
#include "commkit/Popup.h"
#include "platform/ui/form.h"

#include <QAbstractButton>
#include <QDialogButtonBox>
#include <QVBoxLayout>

namespace {

constexpr FieldSpec fields[] = {
    {.control = "wdbedtCRID", .column = "CARRIER_ID", .span = 4, .label = "lblCRID"},
    {.control = "wdbedtCRName", .column = "NAME", .span = 8, .label = "lblCRName"},
    {.control = "wdbedtAddr1", .column = "ADDR1", .span = 6, .label = "lblAddr1"},
    {.control = "wdbedtAddr2", .column = "ADDR2", .span = 6, .label = "lblAddr2"},
    {.control = "wdbedtAddr3", .column = "ADDR3", .span = 6, .label = "lblAddr3"},
    {.control = "wdbedtCity", .column = "CITY", .span = 6, .label = "lblCity"},
    {.control = "wdbedtBRNo", .column = "BRNO", .span = 4, .label = "lblBRNo"},
    {.control = "wdbedtTelNo", .column = "TEL", .span = 4, .label = "lblTelNo"},
    {.control = "wdbedtFaxNo", .column = "FAX", .span = 4, .label = "lblFaxNo"},
};

class TfrmCarrierInfo : public TPopForm
{
public:
    TfrmCarrierInfo(QAbstractButton *button, const QString &SID) : TPopForm(button->window())
    {
        setObjectName("frmCarrierInfo");
        auto *layout = new QVBoxLayout(this);
        auto *sheet = new QWidget;
        layout->addWidget(sheet);
        // Bound while the data set is still closed; the query below fills it.
        auto *form = new Form(sheet, m_company, fields);
        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Close);
        // Close has the reject role in Qt, so it is rejected, not accepted, that ends the dialog.
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        layout->addWidget(buttons);
        applyCaptions(this);
        // The left join keeps a company without settings in CMPY_VEXO; only its CARRIER_ID is
        // empty then.
        m_company.openSql("CMPY",
            "SELECT CMPY.*, CARRIER_ID FROM CMPY LEFT JOIN CMPY_VEXO ON CMPY_VEXO.SID = CMPY.SID WHERE CMPY.SID = ?", {SID});
        form->setReadOnly(true);
        setMinimumWidth(480);
        SetSpeedButton(button);
    }

private:
    // A member, so it exists before the constructor's body hands it to the form.
    DataSet m_company;
};

}

void showCarrierDetails(QAbstractButton *button, const QString &SID)
{
    (new TfrmCarrierInfo(button, SID))->Show();
}
